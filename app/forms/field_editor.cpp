/*
 * Keeps one in-place editor and its state in a single file-wide object, and carries text and
 * choices between that control and the form model. Opening ends an earlier edit first, then hands
 * the control a request whose callbacks lead back here: a change is cut to what fits and goes on
 * as a choice or a keystroke, accepting commits it, and closing moves the focus on. The field is
 * looked up by its number each time it is needed, as the scripts that run in between can change
 * it. For work that has to interrupt an edit, HoldPlaceInForm returns a function that restores the
 * editor later.
 */
#include "app/forms/field_editor.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <numbers>

#include "app/forms/active_form.h"
#include "app/forms/active_script_host.h"
#include "app/forms/field_focus.h"
#include "app/forms/model/field_values.h"
#include "app/forms/notice.h"
#include "app/shell/dialogs/in_place_editor.h"
#include "app/shell/documents/tabs/held_work.h"
#include "app/shell/package.h"
#include "engine/api/fields.h"
#include "platform/base/numbers.h"

namespace rireriredor::forms {
namespace {

using Kind = InPlaceEditor::Kind;

constexpr int kEditId = 0x7851, kComboId = 0x7852, kListId = 0x7853;
constexpr int kLeastWidth = 24, kLeastHeight = 16;  // in pixels; on a smaller field the editor sticks out

// What became of a text that HoldWith keeps.
struct HeldText {
    std::optional<std::u16string> refused;  // or not committed yet
    std::optional<std::u16string> value;    // that the field was given for it
};

// One object serves every field in turn. The number means something only together with the
// document's serial, so both are compared before the field is used.
struct FieldEditor {
    InPlaceEditor control;
    int32_t number = 0;
    uint64_t document = 0;                           // its serial
    // While this is empty, the control's own flag tells whether there is anything to commit.
    std::optional<InPlaceEditor::Result> committed;  // last, since it opened
    bool isChanged = false;
    std::vector<std::u16string> items;  // that can be chosen
    // The text against which the next change is measured. It has to follow whatever is put in the
    // control, or the next keystroke would be told with wrong places.
    std::u16string typed;               // so far
    bool isFull = false;                // the field must not scroll, and something was left out
    int fontPixels = 0;
    // Shared with the function that HoldPlaceInForm returns, so what a later commit writes here is
    // seen there.
    std::shared_ptr<HeldText> held;
    // True only while SetFieldEditAside runs. A refusal is then noted in `held` instead of being
    // shown.
    bool isSetAside = false;
} editor;

// Null when another document has become active or the form model isn't there. Fetch it again after
// scripts have run instead of keeping the pointer.
const FormField* Field() {
    FormModel* model = editor.document == DocumentSerial() ? KnownFormModel() : nullptr;
    return model ? FindField(*model, editor.number) : nullptr;
}

// The editor's rectangle; nothing when too little of the widget is visible. It waits out of sight then.
std::optional<RECT> EditorRect(const FormField& field) {
    std::optional<RECT> rect = FieldWindowRect(field);
    const RECT area = DocumentArea();
    RECT shown;
    if (!rect || !IntersectRect(&shown, &*rect, &area)) return {};
    const int width = rect->right - rect->left, height = rect->bottom - rect->top;
    // A wide widget has to show at least 12 pixels of its width, a narrower one its whole width:
    // of one 8 pixels wide, all 8.
    if (shown.right - shown.left < std::min(width, kLeastWidth / 2)) return {};
    // Each side gets half of what is lacking, rounded up: a width of 9 grows by 8 on both sides to
    // 25, and one of 24 or more stays.
    InflateRect(&*rect, std::max(0, kLeastWidth - width + 1) / 2, std::max(0, kLeastHeight - height + 1) / 2);
    return rect;
}

InPlaceEditor::Font FieldFont(const FormField& field) {
    constexpr int kLeastPixels = 8, kMostPixels = 1000;
    // In a widget turned by a quarter, the lines run along its height, so its width is what limits
    // the letters.
    const double height = field.rotation % 180 ? field.rect.Width() : field.rect.Height();
    const bool hasLines = field.type == tavro::kFieldListBox || field.flags & tavro::kFieldFlagMultiline;
    // Without a size of its own, a field with several lines gets 12 and one with a single line a
    // size made from its height: 20 high gives (20 - 4) * 0.72 = 11.52.
    const double size = field.fontSize > 0 ? field.fontSize
                        : hasLines         ? 12
                                           : std::clamp((height - 4) * 0.72, 4.0, 40.0);
    const std::optional<PageMapping> mapping = ClientMapping(field.page);
    // While the page has no mapping to the window, the zoom of the view stands in for its scale.
    const double pixels = size * (mapping ? mapping->UserToView().MeanScale() : ViewZoom());
    return {.pixels = static_cast<int>(std::lround(std::clamp<double>(pixels, kLeastPixels, kMostPixels)))};
}

// A combo box that can't be edited only offers its options. What is neither combo box nor list box
// gets a text editor.
Kind KindOf(const FormField& field) {
    if (field.type == tavro::kFieldComboBox) return field.flags & tavro::kFieldFlagEdit ? Kind::Combo : Kind::Choice;
    if (field.type == tavro::kFieldListBox)
        return field.flags & tavro::kFieldFlagMultiSelect ? Kind::MultiList : Kind::List;
    // A password gets a single line even when the field also asks for several.
    const bool hasLines = field.flags & tavro::kFieldFlagMultiline && !(field.flags & tavro::kFieldFlagPassword);
    return hasLines ? Kind::Lines : Kind::Line;
}

std::u16string WithLineFeeds(std::u16string text) {
    for (size_t place = 0; (place = text.find(u'\r', place)) != text.npos;) {
        // A pair of carriage return and line feed becomes one line feed, and so does a lone
        // carriage return: "a\r\nb\rc" becomes "a\nb\nc". At the end of the text compare() sees
        // just the one character that is left, so this doesn't reach beyond it.
        text.replace(place, text.compare(place, 2, u"\r\n") == 0 ? 2 : 1, u"\n");
    }
    return text;
}

// Once something has been committed, only a difference from that counts. Typing a letter and
// deleting it again leaves nothing to commit.
bool IsNew(const InPlaceEditor::Result& content) {
    if (!editor.committed) return content.changed;
    return content.text != editor.committed->text || content.chosen != editor.committed->chosen;
}

// False when the editor has to stay open.
bool CommitFieldEditor(const InPlaceEditor::Result& content) {
    const FormField* field = Field();
    // With no field or nothing new there is nothing to refuse, so the editor may close.
    if (!field || !IsNew(content)) return true;
    // Noted before the scripts run, so that the same content, should it come here again meanwhile,
    // counts as done. A refusal puts the earlier one back.
    const auto before = std::exchange(editor.committed, content);
    editor.isChanged = false;
    std::u16string refusal;
    EditForm(u"Fill field", field->page, [&](FormModel&, FieldScripts& scripts) {
        // In a list box, choosing nothing is a choice too, so its type decides. A combo box
        // without a chosen option holds typed text, which is committed as a value.
        const bool isChosen = field->type == tavro::kFieldListBox || !content.chosen.empty();
        return isChosen ? scripts.CommitOptions(*field, content.chosen, refusal)
                        : scripts.CommitFieldValue(*field, content.text, refusal);
    });
    if (refusal.empty()) {
        if (editor.held) editor.held->refused.reset();
        // Read back from the field, as a script may have made something else of the text.
        // HoldPlaceInForm compares this value when it returns to the field.
        if (const FormField* filled = Field(); filled && editor.held) editor.held->value = TextToEdit(*filled);
        return true;
    }
    // With the earlier commit back in place, the refused content is still new, and the next
    // attempt to end the editor tries it again.
    editor.committed = before;
    editor.isChanged = true;
    // Set aside, the refused text waits in `held` and the editor may close without a warning.
    if (editor.isSetAside && editor.held) {
        editor.held->refused = content.text;
        KeepHalfTyped();
        return true;
    }
    Warn(refusal, kFormFieldTitle);
    return false;
}

// The places of the selected options, in ascending order. They are also the places in the
// control's items, as TextsOf keeps the order of the options.
std::vector<int> ChosenOptions(const FormField& field) {
    std::vector<int> chosen;
    for (int i = 0; i < std::ssize(field.options); ++i) {
        if (field.options[static_cast<size_t>(i)].isSelected) chosen.push_back(i);
    }
    return chosen;
}

std::vector<std::u16string> TextsOf(const std::vector<tavro::TFieldOption>& options) {
    std::vector<std::u16string> texts;
    for (const tavro::TFieldOption& option : options) texts.push_back(option.displayText);
    return texts;
}

// A choice counts at once. When a script refuses it or makes another one of it, the control shows that.
void CommitChoice(const InPlaceEditor::Result& content) {
    // The answer isn't needed: after a refusal, the field's own selection differs from the
    // content, and the comparison below finds that.
    CommitFieldEditor(content);
    const FormField* field = Field();
    if (field && TextsOf(field->options) != editor.items) {  // a script has made another list of it
        // The places in the old items no longer fit the field's options. Until the delayed close,
        // this content counts as committed, so it isn't tried against the new list.
        editor.committed = content;
        return RunLater(CloseFieldEditor);
    }
    // Without a field both lists are equal and the next line returns, so `field` can be used below
    // it.
    const std::vector<int> chosen = field ? ChosenOptions(*field) : content.chosen;
    if (chosen == content.chosen) return;
    InPlaceEditor::Result kept = content;
    kept.chosen = chosen;
    const bool isList = field->type == tavro::kFieldListBox;
    kept.text = isList           ? u""
                : chosen.empty() ? field->value
                                 : field->options[static_cast<size_t>(chosen[0])].displayText;
    // What the control now shows is also noted as committed, so the next choice is compared with
    // the field's real state.
    editor.control.SetContent(kept.text, chosen, 0);
    editor.committed = std::move(kept);
    editor.isChanged = false;
}

// What has come in place of the characters from `start` to `end`.
struct Change {
    std::u16string text;
    size_t start = 0, end = 0;
};
// Skips what both texts have in common at the start, then at the end, and takes what is left as
// the change: from "abc" to "abXc" it is "X" with start and end 2. The second loop stops at
// `shorter - start`, or the two common parts could overlap, as from "aa" to "aaa".
Change ChangeOf(const std::u16string& before, const std::u16string& text) {
    const size_t shorter = std::min(before.size(), text.size());
    size_t start = 0, rest = 0;
    while (start < shorter && before[start] == text[start]) ++start;
    while (rest < shorter - start && before[before.size() - rest - 1] == text[text.size() - rest - 1]) ++rest;
    return {text.substr(start, text.size() - rest - start), start, before.size() - rest};
}

// Tells the field's script what has been typed since the last time. What it refuses is taken back.
void PassKeystrokeOn(const std::u16string& text) {
    const std::u16string before = std::exchange(editor.typed, text);
    const auto [typed, start, end] = ChangeOf(before, text);
    const FieldScripts::Keystroke keystroke{before, typed, start, end};

    const FormField* field = Field();
    // In an optional, so that the host can end before the control and the form are changed below,
    // while `scripts` stays for its messages.
    std::optional<ActiveScriptHost> host(std::in_place);
    FieldScripts scripts(*KnownFormModel(), *host);
    const FieldScripts::KeystrokeAnswer answer = scripts.Type(*field, keystroke);
    host.reset();
    // A refusal puts the replaced characters back. If "x" has replaced the "2" of "12", start is 1
    // and end is 2, so "2" returns and the caret goes behind it.
    const std::u16string change = answer.isTaken ? answer.change : before.substr(start, keystroke.end - start);
    // When the script leaves the change as it is, the control already shows it and isn't touched.
    if (change != keystroke.change) {
        editor.typed = before.substr(0, start) + change + before.substr(keystroke.end);
        editor.control.SetContent(editor.typed, {}, start + change.size());
    }
    // These are applied as an edit of the form right away, while the text itself waits for its
    // commit.
    if (!answer.effects.empty()) {
        EditForm(u"Fill field", field->page,
                 [&](FormModel&, FieldScripts& others) { return others.Apply(answer.effects); });
    }
    if (!scripts.Messages().empty()) Inform(scripts.Messages(), kFormFieldTitle);
}

void TellThatFull() {
    const FormField* field = Field();
    if (!field) return;
    // In a field that must not scroll, the box may be full before the limit is reached, so the
    // number of characters is named only for the others.
    const bool hasLimit = field->maxLength > 0 && !(field->flags & tavro::kFieldFlagDoNotScroll);
    const std::u16string limit = u"This field takes " + base::IntToWide(field->maxLength) + u" characters";
    ShowNotice((hasLimit ? limit : u"This field is full") + u". The rest was left out.", field->number);
}

// A field that must not scroll takes what its box shows. Of what was just typed or pasted, the rest goes again.
std::u16string WhatFits(const FormField& field, const std::u16string& text) {
    const std::u16string& before = editor.typed;
    const auto fits = [&](const std::u16string& all) { return DoesFitItsBoxes(*KnownFormModel(), field, all); };
    const bool mayScroll = field.type != tavro::kFieldText || !(field.flags & tavro::kFieldFlagDoNotScroll);
    const Change change = ChangeOf(before, text);
    // The sum exceeds the new length just when characters were deleted or replaced: "abc" to "abX"
    // gives 3 + 1 > 3.
    if (before.size() + change.text.size() > text.size()) editor.isFull = false;  // what went has made room
    // A text that hasn't grown is never cut. Once the field is full, even a text that would fit
    // goes on to the cut.
    if (mayScroll || text.size() <= before.size() || (!editor.isFull && fits(text))) return text;
    // The new text with only the first `count` of the changed characters; what stood behind them
    // stays.
    const auto with = [&](size_t count) {
        return text.substr(0, change.start + count) + text.substr(change.start + change.text.size());
    };
    // A narrower letter may still fit, but not behind one that is missing.
    size_t least = 0, most = std::exchange(editor.isFull, true) ? 0 : change.text.size();
    // Halves the range between a count that is kept and one that is too many. If 3 of 5 pasted
    // characters fit, it tries 2, 3 and 4 and ends with 3. If the field was full already, `most`
    // is 0 and none of them stays.
    while (least + 1 < most) {
        const size_t middle = (least + most) / 2;
        (fits(with(middle)) ? least : most) = middle;
    }
    // A cut in the middle of a surrogate pair would leave half a character, so its first half goes
    // too.
    const bool isHalf = least > 0 && (change.text[least - 1] & 0xFC00) == 0xD800;
    const std::u16string kept = with(isHalf ? least - 1 : least);
    editor.control.SetContent(kept, {}, change.start + least);
    TellThatFull();
    return kept;
}

void OnChange(const InPlaceEditor::Result& changed) {
    InPlaceEditor::Result content = changed;
    const FormField* field = Field();
    // Only typed text is cut to the box. The cut text is what the rest of this function works
    // with.
    if (field && content.chosen.empty()) content.text = WhatFits(*field, content.text);
    editor.isChanged = IsNew(content);
    if (!field) return;
    if (!EditorRect(*field)) {  // nobody types blindly
        BringIntoView(field->page, field->rect);
        RunLater(RepositionFieldEditor);
    }
    // A list box comes here even with nothing chosen, a combo box only with a chosen option. Text
    // typed in a combo box is treated as keystrokes.
    if (field->type == tavro::kFieldListBox || !content.chosen.empty()) {
        editor.control.StayOpenFor([&] { CommitChoice(content); });
    } else if (content.text != editor.typed && FieldScripts::HearsKeystrokes(*KnownFormModel(), *field)) {
        editor.control.StayOpenFor([&] { PassKeystrokeOn(content.text); });
    } else {
        // No script listens, or the text is what was known already. The text is still noted, as
        // WhatFits measures the next change from it.
        editor.typed = content.text;
    }
}

// Keeps words for Redo. What a script of the field has to check stays out, as it may say aloud what it thinks of it.
void KeepWords(const InPlaceEditor::Result& content) {
    const FormField* field = Field();
    if (!field || field->type != tavro::kFieldText || field->flags & tavro::kFieldFlagPassword) return;
    const FormModel& model = *KnownFormModel();
    const bool isChecked =
        FindScript(model, *field, tavro::kFieldKeystroke) || FindScript(model, *field, tavro::kFieldValidation);
    // Committing and undoing at once leaves the field as it was, with the cancelled text as the
    // step to redo.
    if (!isChecked && !content.text.empty()) MakeAndUndo([&] { CommitFieldEditor(content); });
}

void OnClose(const InPlaceEditor::Result& content) {
    using enum InPlaceEditor::Ending;
    InvalidateDocumentArea();
    if (content.ending == Cancelled) KeepWords(content);
    // After Enter the field stays in hand. Leaving keeps its number, so FocusNextField can still
    // start from it.
    if (content.ending != Enter) LeaveField();
    if (content.ending == Tab || content.ending == BackTab) FocusNextField(content.ending == Tab ? 1 : -1);
}

// Whether the page shows the widget's text upright.
bool IsUpright(const FormField& field) {
    // Follows the direction of the text from the page into the window. It counts as upright within
    // 45 degrees of pointing right, so the rotations of field and page may cancel each other out.
    const double turn = field.rotation * std::numbers::pi / 180;
    const std::optional<PageMapping> mapping = ClientMapping(field.page);
    if (!mapping) return false;
    const tavro::Point line = mapping->UserToView().ApplyVector({std::cos(turn), std::sin(turn)});
    return line.x > std::abs(line.y);
}

// The rows stand where the page shows them.
void PlaceRows(const FormField& field, InPlaceEditor::Request& request) {
    tavro::TListRows rows;
    if (!IsUpright(field) || !tavro::pdfGetListRows(ActiveDocument(), field.number, &rows)) {
        request.click.reset();  // they stand elsewhere, so the user has not clicked one of them
        return;
    }
    // IsUpright has just found the mapping, so it is there.
    const double scale = ClientMapping(field.page)->UserToView().MeanScale();
    request.rowHeight = static_cast<int>(std::lround(rows.height * scale));
    request.firstRow = rows.first;
    if (request.click) request.click->y -= static_cast<int>(std::lround(rows.inset * scale));
}

// Goes on with the text as it was left, whatever a script has made of it since, such as a whole date of a half one.
void GoOnTyping(const std::u16string& text) {
    // Whether the text counts as changed or committed is left to the caller.
    editor.control.SetContent(text, {}, 0);
    editor.typed = text;
}

}  // namespace

void OpenFieldEditor(const FormField& field, std::optional<POINT> click) {
    // When a script refuses the earlier value, that editor stays and this field isn't opened. The
    // state below must not be set before this, as the earlier edit still needs its own.
    if (!EndFieldEdit()) return;
    InPlaceEditor::Request request;
    request.kind = KindOf(field);
    request.name = field.SpokenName();
    // An empty box for a field out of view; RepositionFieldEditor gives it a real one later.
    request.box = EditorRect(field).value_or(RECT());
    request.area = DocumentArea();
    request.id = field.type == tavro::kFieldText ? kEditId : field.type == tavro::kFieldComboBox ? kComboId : kListId;
    request.items = editor.items = TextsOf(field.options);
    request.chosen = ChosenOptions(field);
    // A combo box with a chosen option gets no text, as the choice already says what to show.
    if (field.type == tavro::kFieldText || (request.kind == Kind::Combo && request.chosen.empty())) {
        request.text = WithLineFeeds(TextToEdit(field));
    }
    request.font = FieldFont(field);
    request.align = static_cast<InPlaceEditor::Align>(field.alignment);
    request.limit = field.maxLength;
    request.masked = field.flags & tavro::kFieldFlagPassword;
    request.selectAll = request.tabCommits = true;
    request.click = click;
    if (field.type == tavro::kFieldListBox) PlaceRows(field, request);
    request.onChange = OnChange;
    request.onFull = TellThatFull;
    request.accept = CommitFieldEditor;
    request.onClose = OnClose;

    // Set before Open, so that the callbacks find the new field. The text and font size have to be
    // copied here too, as the request is moved away.
    editor.number = field.number;
    editor.document = DocumentSerial();
    editor.committed.reset();
    editor.isChanged = editor.isFull = false;
    editor.typed = request.text;
    editor.fontPixels = request.font.pixels;
    editor.control.Open(std::move(request));
    InvalidateDocumentArea();
}

bool TypeInField(const FormField& field, char16_t unit) {
    OpenFieldEditor(field);
    if (!EditedField()) return false;
    const int end = static_cast<int>(editor.control.Text().size());
    // The editor opens with all its text selected, and without this the character would replace
    // it.
    editor.control.Select({end, end});
    editor.control.Type(unit);
    return true;
}

int32_t EditedField() {
    return editor.control.IsOpen() && editor.document == DocumentSerial() ? editor.number : 0;
}

bool IsFieldEditorChanged() {
    return editor.control.IsOpen() && editor.isChanged;
}

bool EndFieldEdit() {
    return editor.control.Commit();
}

// HoldPlaceInForm has to come first: without its holder, a refused text would bring up the warning
// as usual and keep the editor open.
void SetFieldEditAside() {
    editor.isSetAside = true;
    EndFieldEdit();
    editor.isSetAside = false;
}

void CloseFieldEditor() {
    // With the number gone, Field() finds nothing while the control closes, so KeepWords doesn't
    // keep the text for Redo.
    editor.number = 0;
    editor.control.Cancel();
}

std::function<void()> HoldPlaceInForm() {
    FormModel* model = KnownFormModel();
    // The field being edited goes before the one that merely has the focus.
    const FormField* field = model ? FindField(*model, EditedField() ? EditedField() : FocusedField()) : nullptr;
    if (!field) return nullptr;
    std::optional<InPlaceEditor::Selection> selected;
    if (EditedField()) selected = editor.control.Selected();
    std::optional<std::u16string> typed;
    if (EditedField() && field->type == tavro::kFieldText) typed = editor.control.Text();
    const auto outcome = editor.held = std::make_shared<HeldText>();
    // A text not committed yet counts as refused until a commit succeeds and clears it.
    if (typed && editor.isChanged) outcome->refused = typed;
    if (typed && !editor.isChanged) outcome->value = TextToEdit(*field);
    // A file that was opened anew numbers its fields anew.
    return [selected, typed, outcome, document = DocumentSerial(), held = *field, isInHand = FieldInHand() != 0] {
        // If another field is being edited by then, it isn't disturbed.
        FormModel* now = EditedField() ? nullptr : EnsureFormModel();
        if (!now) return;
        // In the same document the number is enough. In one opened anew, name, page and a corner
        // less than 1 unit away have to agree: a shift of 0.3 and 0.4 is 0.5 and still matches.
        const auto isHeld = [&](const FormField& each) {
            return document == DocumentSerial()
                       ? each.number == held.number
                       : each.name == held.name && each.page == held.page &&
                             std::hypot(each.rect.x0 - held.rect.x0, each.rect.y0 - held.rect.y0) < 1;
        };
        const auto again = std::ranges::find_if(now->fields, isHeld);
        if (again == now->fields.end() || !again->IsFillable()) return;
        NoteFocus(*again);
        if (!isInHand) LeaveField();
        if (!selected) return InvalidateDocumentArea();
        // In a document opened anew, the typed text returns only if the field still has the value
        // noted for it. Otherwise the value from the file stays.
        const bool isAsLeft = document == DocumentSerial() || outcome->value == TextToEdit(*again);
        OpenFieldEditor(*again);
        if (!EditedField()) return;
        if (outcome->refused) {
            GoOnTyping(*outcome->refused);
            // Still to be committed, so ending the editor asks the scripts again.
            editor.isChanged = true;
        } else if (typed && typed != editor.control.Text() && isAsLeft) {
            GoOnTyping(*typed);
            // Counts as committed, so closing without further typing doesn't write the raw text
            // over what a script has made of it.
            editor.committed.emplace().text = *typed;
        }
        // Last, as GoOnTyping puts the caret at the start.
        editor.control.Select(*selected);
    };
}

void RepositionFieldEditor() {
    if (!editor.control.IsOpen()) return;
    const FormField* field = Field();
    if (!field) return CloseFieldEditor();
    // Out of view the editor gets an empty box and keeps its text. OnChange brings the field back
    // as soon as something is typed.
    editor.control.Move(EditorRect(*field).value_or(RECT()), DocumentArea());
    const InPlaceEditor::Font font = FieldFont(*field);
    // Scrolling alone leaves the font as it is; only another size in pixels, as after zooming,
    // sets it anew.
    if (std::exchange(editor.fontPixels, font.pixels) != font.pixels) {
        editor.control.SetLook(font, RGB(0, 0, 0), RGB(255, 255, 255));
    }
}

}  // namespace rireriredor::forms
