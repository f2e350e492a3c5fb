#include "app/forms/hooks.h"

#include <algorithm>

#include "app/chrome/command_names.h"
#include "app/chrome/painter.h"
#include "app/forms/active_form.h"
#include "app/forms/data/data_commands.h"
#include "app/forms/field_editor.h"
#include "app/forms/model/field_values.h"
#include "app/shell/services/forms.h"
#include "app/shell/settings/settings.h"
#include "engine/api/fields.h"

namespace rireriredor::forms {
namespace {

constexpr char16_t kHighlightSetting[] = u"FormsHighlightFields";
bool highlightFields = true;

void ToggleHighlight() {
    highlightFields = !highlightFields;
    WriteSettingBool(kHighlightSetting, highlightFields);
    InvalidateWindow();
}

void ResetForm() {
    CloseFieldEditor();
    EditForm(u"Reset Form", 0, [](FormModel& model, FieldScripts&) { return ResetFormFields(model) > 0; });
}

void Init() {
    highlightFields = ReadSettingBool(kHighlightSetting, true);
    ImportFormData.Offer(ImportFormDataFdf);
}

// The form is read once the first page is up, and not while the document opens.
void OnTimer() {
    EnsureFormModel();
    RepositionFieldEditor();
}

bool OnKey(const KeyPress& press) {
    if (press.key != kKeyEscape || !EditedField()) return false;
    CloseFieldEditor();
    return true;
}

bool OnMouse(const MouseInput& mouse) {
    const auto [x, y] = mouse.at;
    if (mouse.action != MouseAction::Press || !HasDocument()) return false;
    const bool isInDocument = IsInDocumentArea(x, y), isRead = KnownFormModel();
    FormsLog("forms::OnMouse LBUTTONDOWN (%d,%d) inDoc=%d needModel=%d modelValid=%d", x, y, isInDocument,
             !isRead && HasFormFields(), isRead);
    if (!isInDocument || !EnsureFormModel()) return false;
    if (!EndFieldEdit()) return true;
    if (features::IsToolActive()) return false;  // the box of a signature or a snapshot may begin on a field
    const FormField* field = FieldAtPoint(x, y);
    if (!field) return false;
    if (field->HasStates()) {
        std::u16string refusal;
        EditForm(u"Check field", field->page, [&](FormModel&, FieldScripts& scripts) {
            const bool isPressed = field->type == tavro::kFieldRadioButton || !field->isOn;
            return scripts.CommitState(*field, isPressed, refusal);
        });
        if (!refusal.empty()) Warn(refusal, kFormFieldTitle);
    } else {
        OpenFieldEditor(*field);
    }
    return true;
}

// The values are the engine's to draw; this is only what belongs to the screen.
void PaintOverlay(const Painter& painter) {
    constexpr COLORREF kHighlight = RGB(204, 215, 255), kEditFrame = RGB(232, 98, 12);
    constexpr double kOpacity = 96 / 255.0;
    const FormModel* model = KnownFormModel();
    if (!model) return;
    const std::vector<int32_t> pages = VisiblePages();
    const RECT area = DocumentArea();
    const int32_t edited = EditedField();
    for (const FormField& field : model->fields) {
        if (!field.IsFillable() || std::ranges::find(pages, field.page) == pages.end()) continue;
        std::optional<RECT> rect = FieldWindowRect(field);
        RECT shown;
        if (!rect || !IntersectRect(&shown, &*rect, &area)) continue;
        if (highlightFields) {
            painter.WithOpacity(shown, kOpacity, [&](const Painter& layer) { layer.Fill(shown, kHighlight); });
        }
        if (field.number != edited) continue;
        InflateRect(&*rect, 1, 1);
        painter.Frame(*rect, 0, kEditFrame);
    }
    if (edited) RunLater(RepositionFieldEditor);  // the page may have moved under it
}

}  // namespace

FeatureHooks Hooks() {
    return {
        .name = "forms",
        .commands =
            {
                {cmd::kFormReset, ResetForm, HasFormFields},
                {cmd::kFormToSheetAppend, AppendFormToSheet, HasFormFields},
                {cmd::kFormToSheetCombine, CombineFormsToSheet, HasFormFields},
                {cmd::kFormImport, ImportFormDataCommand, HasFormFields},
                {cmd::kFormExportFile, ExportFormDataToFile, HasFormFields},
                {cmd::kFormExportEmail, ExportFormDataByMail, HasFormFields},
                {cmd::kFormHighlightFields, ToggleHighlight, HasDocument, [] { return highlightFields; }},
            },
        .init = Init,
        .onDocChanged = [] { RunLater(RepositionFieldEditor); },
        .onEdited = [](const EditedPages&) { FollowEdit(); },
        .onLayout = [] { RunLater(RepositionFieldEditor); },
        .onTimer = OnTimer,
        .paintOverlay = PaintOverlay,
        .onDestroy = CloseFieldEditor,
        .onKey = OnKey,
        .onMouse = OnMouse,
        .isTyping = IsFieldEditorChanged,
        .commitTyping = EndFieldEdit,
    };
}

}  // namespace rireriredor::forms
