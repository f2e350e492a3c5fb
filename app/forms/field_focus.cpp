/*
 * Keeps track of which field of each document has the focus, and moves it with Tab, arrows and
 * Space. The number of the focused field and the mark that it was left are separate: a field that
 * was left gets no keys, but Tab still goes on from it. Fields with states are pressed here
 * through the form's scripts, the others are handed to the field editor. When that closes, it
 * calls back to leave the field or to go on to the next.
 */
#include "app/forms/field_focus.h"

#include <algorithm>
#include <map>
#include <set>
#include <utility>

#include "app/forms/active_form.h"
#include "app/forms/field_editor.h"
#include "app/rendering/document_view.h"
#include "app/shell/package.h"
#include "app/shell/services/tools.h"
#include "engine/api/fields.h"

namespace rireriredor::forms {
namespace {

PerDocument<int32_t> focused;  // its number; 0 for none
PerDocument<bool> isLeft;

// Drops numbers that the model doesn't know, so the callers can use what FindField returns for the
// rest without a check.
std::vector<int32_t> FillableInOrder(FormModel& model, int32_t page) {
    std::vector<int32_t> numbers = tavro::pdfGetTabOrder(model.document, page);
    std::erase_if(numbers, [&](int32_t number) {
        const FormField* field = FindField(model, number);
        return !field || !field->IsFillable();
    });
    return numbers;
}

// The buttons of a group share one list; null for any other field.
const std::vector<size_t>* GroupOf(const FormModel& model, const FormField& field) {
    // The address of that list stands for the group: two buttons belong together when their
    // pointers are equal.
    return field.type == tavro::kFieldRadioButton ? &Namesakes(model, field) : nullptr;
}

// A group of radio buttons is one stop of the Tab key on its page: the button that is on, or else the first.
std::vector<int32_t> StopsInOrder(FormModel& model, int32_t page, const FormField* from) {
    std::vector<int32_t> stops = FillableInOrder(model, page);
    std::map<const std::vector<size_t>*, int32_t> stopOf;
    for (const int32_t number : stops) {
        const FormField& field = *FindField(model, number);
        const auto* group = GroupOf(model, field);
        // The first button met becomes the stop, and a later one replaces it if it is on. Fields
        // outside a group share the null entry, which isn't used below.
        int32_t& stop = stopOf.try_emplace(group, number).first->second;
        // In the group that has the focus, the focused button is the stop, or FocusNextField
        // wouldn't find its place in the list. Of buttons 5, 6 and 7 with 6 on, the stop is 6, but
        // 7 when coming from 7.
        const bool comesFromHere = from && group == GroupOf(model, *from);
        if (comesFromHere ? number == from->number : field.isOn) stop = number;
    }
    std::erase_if(stops, [&](int32_t number) {
        const auto* group = GroupOf(model, *FindField(model, number));
        return group && stopOf.at(group) != number;
    });
    return stops;
}

// A field that only peeps in could not be read while it is filled.
void ShowWhole(const FormField& field) {
    BringIntoView(field.page, field.rect);
    const std::optional<RECT> rect = FieldWindowRect(field);
    const RECT view = DocumentArea();
    if (!rect) return;
    // Measured after BringIntoView, so this moves only what still sticks out. Sideways the field
    // goes to the middle; its top goes a third down the view, at 300 of a view from 0 to 900.
    if (rect->left < view.left || rect->right > view.right)
        ScrollToX(View().ScrollX() + (rect->left + rect->right - view.left - view.right) / 2);
    if (rect->top < view.top || rect->bottom > view.bottom)
        ScrollToY(ScrollY() + rect->top - (2 * view.top + view.bottom) / 3);
}

// Round and round, on all pages that have a button of the group.
const FormField& NextInGroup(FormModel& model, const FormField& from, std::ptrdiff_t step) {
    // `from` has to be a radio button, as its group is used without a check. The set visits each
    // page once, in ascending order.
    std::set<int32_t> pages;
    for (const size_t index : *GroupOf(model, from)) pages.insert(model.fields[index].page);
    std::vector<int32_t> buttons;
    for (const int32_t page : pages) {
        for (const int32_t number : FillableInOrder(model, page)) {
            if (GroupOf(model, *FindField(model, number)) == GroupOf(model, from)) buttons.push_back(number);
        }
    }
    const std::ptrdiff_t place = std::ranges::find(buttons, from.number) - buttons.begin(), count = std::ssize(buttons);
    // Adding `count` keeps the sum from going below zero: of three buttons, one step back from the
    // first is (0 - 1 + 3) % 3 = 2, the last.
    return *FindField(model, buttons[static_cast<size_t>((place + step + count) % count)]);
}

// Null when keys are for something else.
const FormField* SeenFieldInHand() {
    // An open editor or a selected shape gets the keys itself. A field out of view gets none
    // either, so Space can't change a box that nobody sees.
    FormModel* model = FieldInHand() && !EditedField() && !tools::SelectedShapeHandle() ? KnownFormModel() : nullptr;
    const FormField* field = model ? FindField(*model, FieldInHand()) : nullptr;
    return field && IsInView(field->page, field->rect) ? field : nullptr;
}

void EnterField(const FormField& field) {
    features::DropSelection();  // or the next key would be for a comment
    ShowWhole(field);
    NoteFocus(field);
    // A field with states has no editor, so the pages take the keyboard and its keys arrive in
    // OnKeyInField.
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
    *isLeft = false;
    TellScreenReaders();
}

void LeaveField() {
    // Redraws only the first time. The number stays as the place to go on from.
    if (!std::exchange(*isLeft, true)) InvalidateDocumentArea();
}

void ForgetFocus() {
    if (std::exchange(*focused, 0)) InvalidateDocumentArea();
    TellScreenReaders();
}

void TellScreenReaders() {
    // Only fields with states are told as a box; for any other field, or one without a place in
    // the window, the last box is taken back. A number other than 0 also means that the model is
    // there.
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
        // Only pages with something to fill, in ascending order and without duplicates.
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
    // The first such page from `start` on. With pages 2 and 5, page 3 leads to 5, and page 6 wraps
    // around to 2.
    std::ptrdiff_t at = (std::ranges::lower_bound(pages, start) - pages.begin()) % count;
    // One round more than there are pages, so the first page comes again at the end, this time
    // from its edge. With a single page, Tab on its last field thus reaches its first.
    for (std::ptrdiff_t tried = 0; tried <= count; ++tried, at = (at + step + count) % count) {
        const std::vector<int32_t> fields = StopsInOrder(*model, pages[static_cast<size_t>(at)], from);
        // Looked up in the first round only; later rounds enter a page at its first or last stop,
        // depending on the direction.
        const auto last = tried == 0 && from ? std::ranges::find(fields, from->number) : fields.end();
        std::ptrdiff_t next = step > 0 ? 0 : std::ssize(fields) - 1;
        if (last != fields.end()) next = last - fields.begin() + step;
        // Beyond either end of the page, or a page without stops: the next page is tried.
        if (next < 0 || next >= std::ssize(fields)) continue;
        EnterField(*FindField(*model, fields[static_cast<size_t>(next)]));
        return true;
    }
    return false;
}

int32_t FieldInHand() {
    return *isLeft ? 0 : *focused;
}

int32_t FocusedBox() {
    FormModel* model = FieldInHand() ? KnownFormModel() : nullptr;
    const FormField* field = model ? FindField(*model, FieldInHand()) : nullptr;
    return field && field->HasStates() ? field->number : 0;
}

// True when the key is used up here. Space in a field without states isn't a press and falls to
// the last branch.
bool OnKeyInField(int key) {
    const FormField* field = SeenFieldInHand();
    if (!field) return false;
    const bool isBack = key == kKeyLeft || key == kKeyUp, isArrow = isBack || key == kKeyRight || key == kKeyDown;
    if (key == kKeySpace && field->HasStates()) {
        PressBox(*field);
    } else if (isArrow && GroupOf(*KnownFormModel(), *field)) {
        // An arrow key moves to the next button and turns it on in one go.
        const FormField& next = NextInGroup(*KnownFormModel(), *field, isBack ? -1 : 1);
        ShowWhole(next);
        PressBox(next);
    } else {
        // What writes turns no page and changes no zoom, nor does it in a box.
        return IsWritingKey(key);
    }
    return true;
}

bool OnCharacterInField(char16_t unit) {
    const FormField* field = SeenFieldInHand();
    // The first character typed on a text field that has the focus but no editor opens one and is
    // added to its text.
    return field && !field->HasStates() && TypeInField(*field, unit);
}

void PressBox(const FormField& field) {
    NoteFocus(field);
    std::u16string refusal;
    EditForm(u"Check field", field.page, [&](FormModel&, FieldScripts& scripts) {
        // A radio button is only ever turned on, so pressing one that is on doesn't clear it. Any
        // other box changes to its opposite.
        return scripts.CommitState(field, field.type == tavro::kFieldRadioButton || !field.isOn, refusal);
    });
    // Told again after the edit, as the scripts decide whether the box is on now, and before a
    // warning comes up.
    TellScreenReaders();
    if (!refusal.empty()) Warn(refusal, kFormFieldTitle);
}

}  // namespace rireriredor::forms
