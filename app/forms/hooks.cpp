/*
 * Ties form filling to the shell: Hooks returns the table of commands and callbacks, and Init
 * offers further functions for others to call. A press, from OnMouse or PressFieldAt, needs the
 * form model and the end of any open edit before PressField switches a box or opens the editor.
 * Keys go through OnKey to the functions that keep the focus. The timer and presses may read the
 * model, while painting takes the one that is known and draws no fields without it.
 */
#include "app/forms/hooks.h"

#include <algorithm>

#include "app/chrome/command_names.h"
#include "app/chrome/painter.h"
#include "app/forms/active_form.h"
#include "app/forms/data/data_commands.h"
#include "app/forms/field_editor.h"
#include "app/forms/field_focus.h"
#include "app/forms/model/field_values.h"
#include "app/forms/notice.h"
#include "app/shell/documents/tabs/held_work.h"
#include "app/shell/services/forms.h"
#include "app/shell/settings/settings.h"
#include "engine/api/fields.h"

namespace rireriredor::forms {
namespace {

constexpr char16_t kHighlightSetting[] = u"FormsHighlightFields";
// Shared by the command, the state it reports and PaintFields; Init replaces this value with the
// stored setting.
bool highlightFields = true;

void ToggleHighlight() {
    highlightFields = !highlightFields;
    WriteSettingBool(kHighlightSetting, highlightFields);
    InvalidateWindow();
}

void ResetForm() {
    if (!EndFieldEdit()) return;  // what was being typed comes back when the reset is undone
    EditForm(u"Reset Form", 0, [](FormModel& model, FieldScripts&) { return ResetFormFields(model) > 0; });
}

// Expects that the model is read and no edit is open. The focus goes even when the press hits no
// field, so that keys are for the page again.
bool PressField(POINT at) {
    const FormField* field = FieldAtPoint(at.x, at.y);
    ForgetFocus();
    if (!field) return false;
    if (field->HasStates()) {
        PressBox(*field);
    } else {
        NoteFocus(*field);
        OpenFieldEditor(*field, at);
    }
    return true;
}

void Init() {
    highlightFields = ReadSettingBool(kHighlightSetting, true);
    HoldWith(HoldPlaceInForm);
    ImportFormData.Offer(ImportFormDataFdf);
    CalculatesElsewhere.Offer(AreCalculatedElsewhere);
    SayInPassing.Offer([](const std::u16string& text) { ShowNotice(text); });
    FieldAt.Offer([](POINT at) -> std::optional<tavro::Rect> {
        const FormField* field = EnsureFormModel() ? FieldAtPoint(at.x, at.y) : nullptr;
        return field ? std::optional(field->rect) : std::nullopt;
    });
    // Notes the number of the edited field now and looks it up again when the returned function
    // runs, as a pointer into the model might not last. The focus comes back only if a field was
    // edited, none is by then, and the field can still be filled.
    HoldField.Offer([]() -> std::function<void()> {
        return [number = EditedField()] {
            FormModel* model = number && !EditedField() ? EnsureFormModel() : nullptr;
            const FormField* field = model ? FindField(*model, number) : nullptr;
            if (field && field->IsFillable()) NoteFocus(*field);
        };
    });
    // Asking has an effect: it ends the edit, and true means that the edit could not be ended.
    StaysInField.Offer([] { return !EndFieldEdit(); });
    PressFieldAt.Offer([](POINT at) { return EnsureFormModel() && EndFieldEdit() && PressField(at); });
}

// The form is read once the first page is up, and not while the document opens.
void OnTimer() {
    EnsureFormModel();
    RepositionFieldEditor();
    DropOldNotice();
    TellScreenReaders();
}

bool OnKey(const KeyPress& press) {
    if (!HasDocument() || press.control) return false;
    if (press.key == kKeyTab) return FocusNextField(press.shift ? -1 : 1);
    if (press.key != kKeyEscape) return OnKeyInField(press.key);
    // Has to be read before the two calls below clear it. Escape with no field in hand returns
    // false and is left to others.
    const bool isInField = EditedField() || FieldInHand();
    CloseFieldEditor();
    ForgetFocus();
    return isInField;
}

bool OnMouse(const MouseInput& mouse) {
    const auto [x, y] = mouse.at;
    if (mouse.action != MouseAction::Press || !HasDocument()) return false;
    const bool isInDocument = IsInDocumentArea(x, y), isRead = KnownFormModel();
    FormsLog("forms::OnMouse LBUTTONDOWN (%d,%d) inDoc=%d needModel=%d modelValid=%d", x, y, isInDocument,
             !isRead && HasFormFields(), isRead);
    if (!isInDocument || !EnsureFormModel()) return false;
    // An edit that can't be ended claims the press, so no other field opens over it.
    if (!EndFieldEdit()) return true;
    if (features::IsToolActive()) return false;  // the box of a signature or a snapshot may begin on a field
    return PressField(mouse.at);
}

// Highlights a field as a marker does on paper: what is black stays black.
void Highlight(const Painter& painter, const RECT& rect) {
    constexpr uint32_t kTint = 0xEBF0FF;
    painter.ChangePixels(rect, [](const RECT& part, uint32_t* pixels) {
        // Takes the pixels of a part as rows that follow each other without a gap.
        const size_t count = static_cast<size_t>(part.right - part.left) * static_cast<size_t>(part.bottom - part.top);
        for (size_t i = 0; i < count; ++i) {
            uint32_t tinted = pixels[i] & 0xFF000000;  // some desktops show what lies behind the window there
            // Each channel is multiplied by that of the tint: white turns into the tint, and gray
            // 0x808080 into 0x757880, since 128 * 235 / 255 is 117, 128 * 240 / 255 is 120, and
            // the blue of 255 changes nothing.
            for (const int shift : {0, 8, 16})
                tinted |= (pixels[i] >> shift & 0xFF) * (kTint >> shift & 0xFF) / 0xFF << shift;
            pixels[i] = tinted;
        }
        return true;
    });
}

// The values are the engine's to draw; this is only what belongs to the screen.
void PaintFields(const Painter& painter) {
    constexpr COLORREF kEditFrame = RGB(232, 98, 12);
    const FormModel* model = KnownFormModel();
    if (!model) return;
    const std::vector<int32_t> pages = VisiblePages();
    const RECT area = DocumentArea();
    // The edited field takes the frame before a box or closed field that keys are for.
    const int32_t edited = EditedField(), framed = edited ? edited : FieldInHand();
    for (const FormField& field : model->fields) {
        if (!field.IsFillable() || std::ranges::find(pages, field.page) == pages.end()) continue;
        std::optional<RECT> rect = FieldWindowRect(field);
        RECT shown;
        // No overlap with the document area means nothing to draw. The tint covers the overlap,
        // the frame goes around the whole field.
        if (!rect || !IntersectRect(&shown, &*rect, &area)) continue;
        if (highlightFields) Highlight(painter, shown);
        if (field.number != framed) continue;
        InflateRect(&*rect, 1, 1);
        painter.Frame(*rect, 0, kEditFrame);
    }
    if (edited) RunLater(RepositionFieldEditor);  // the page may have moved under it
}

// Notices are told of documents without a form, too.
void PaintOverlay(const Painter& painter) {
    PaintFields(painter);
    PaintNotice(painter);
}

}  // namespace

FeatureHooks Hooks() {
    // Designated initializers have to keep the order in which FeatureHooks declares its members.
    return {
        .name = "forms",
        .commands =
            {
                {cmd::kFormReset, ResetForm, HasFormFields},
                {cmd::kFormToSheetAppend, AppendFormToSheet, HasFormFields},
                {cmd::kFormToSheetCombine, CombineFormsToSheet, Always},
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
        .onCharacter = OnCharacterInField,
        .onMouse = OnMouse,
        .isTyping = IsFieldEditorChanged,
        .commitTyping = EndFieldEdit,
        .setTypingAside = SetFieldEditAside,
        .deselectAll = LeaveField,  // or what is typed for another tool would change the field
        .dropSelection = LeaveField,
    };
}

}  // namespace rireriredor::forms
