#include "app/forms/field_focus.h"

#include <algorithm>
#include <set>
#include <utility>

#include "app/forms/active_form.h"
#include "app/forms/field_editor.h"
#include "app/rendering/document_view.h"
#include "app/shell/package.h"
#include "engine/api/fields.h"

namespace rireriredor::forms {
namespace {

PerDocument<int32_t> focused;  // its number; 0 for none

std::vector<int32_t> FillableInOrder(FormModel& model, int32_t page) {
    std::vector<int32_t> numbers = tavro::pdfGetTabOrder(model.document, page);
    std::erase_if(numbers, [&](int32_t number) {
        const FormField* field = FindField(model, number);
        return !field || !field->IsFillable();
    });
    return numbers;
}

// A field that only peeps in could not be read while it is filled.
void ShowWhole(const FormField& field) {
    BringIntoView(field.page, field.rect);
    const std::optional<RECT> rect = FieldWindowRect(field);
    const RECT view = DocumentArea();
    if (!rect) return;
    if (rect->left < view.left || rect->right > view.right)
        ScrollToX(View().ScrollX() + (rect->left + rect->right - view.left - view.right) / 2);
    if (rect->top < view.top || rect->bottom > view.bottom)
        ScrollToY(ScrollY() + rect->top - (2 * view.top + view.bottom) / 3);
}

void EnterField(const FormField& field) {
    ShowWhole(field);
    NoteFocus(field);
    if (field.HasStates()) {
        FocusPages();
        InvalidateDocumentArea();
    } else {
        OpenFieldEditor(field);
    }
}

}  // namespace

void NoteFocus(const FormField& field) {
    *focused = field.number;
    TellScreenReaders();
}

void ForgetFocus() {
    if (std::exchange(*focused, 0)) InvalidateDocumentArea();
    TellScreenReaders();
}

void TellScreenReaders() {
    const int32_t number = FocusedBox();
    const FormField* field = number ? FindField(*KnownFormModel(), number) : nullptr;
    const std::optional<RECT> rect = field ? FieldWindowRect(*field) : std::nullopt;
    if (!rect) return TellFocusedBox(std::nullopt);
    BoxOnPage box{number, field->SpokenName(), field->type == tavro::kFieldRadioButton, field->isOn, *rect};
    // The buttons of a group share its name.
    if (box.isRadioButton) box.name += u", " + field->onStateExport;
    TellFocusedBox(box);
}

int32_t FocusedField() {
    return *focused;
}

bool FocusNextField(int step) {
    FormModel* model = EnsureFormModel();
    std::vector<int32_t> pages;
    if (model) {
        std::set<int32_t> found;
        for (const FormField& field : model->fields) {
            if (field.IsFillable()) found.insert(field.page);
        }
        pages.assign(found.begin(), found.end());
    }
    if (pages.empty()) return false;
    const FormField* from = *focused ? FindField(*model, *focused) : nullptr;
    const int32_t start = from ? from->page : CurrentPage();
    const std::ptrdiff_t count = std::ssize(pages);
    std::ptrdiff_t at = (std::ranges::lower_bound(pages, start) - pages.begin()) % count;
    for (std::ptrdiff_t tried = 0; tried <= count; ++tried, at = (at + step + count) % count) {
        const std::vector<int32_t> fields = FillableInOrder(*model, pages[static_cast<size_t>(at)]);
        const auto last = tried == 0 && from ? std::ranges::find(fields, from->number) : fields.end();
        std::ptrdiff_t next = step > 0 ? 0 : std::ssize(fields) - 1;
        if (last != fields.end()) next = last - fields.begin() + step;
        if (next < 0 || next >= std::ssize(fields)) continue;
        EnterField(*FindField(*model, fields[static_cast<size_t>(next)]));
        return true;
    }
    return false;
}

int32_t FocusedBox() {
    FormModel* model = *focused ? KnownFormModel() : nullptr;
    const FormField* field = model ? FindField(*model, *focused) : nullptr;
    return field && field->HasStates() ? field->number : 0;
}

bool PressFocusedBox() {
    if (!FocusedBox()) return false;
    PressBox(*FindField(*KnownFormModel(), FocusedBox()));
    return true;
}

void PressBox(const FormField& field) {
    NoteFocus(field);
    std::u16string refusal;
    EditForm(u"Check field", field.page, [&](FormModel&, FieldScripts& scripts) {
        return scripts.CommitState(field, field.type == tavro::kFieldRadioButton || !field.isOn, refusal);
    });
    TellScreenReaders();
    if (!refusal.empty()) Warn(refusal, kFormFieldTitle);
}

}  // namespace rireriredor::forms
