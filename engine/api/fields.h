#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "engine/api/geometry.h"
#include "engine/api/handles.h"

// Form fields. A field has a number, from 1, that stays the same while the document is open. A field that is shown in
// several places, or is a group of radio buttons, has kids: widgets with numbers of their own. Every function takes
// either; the value is always the field's. A change makes the appearance that screen, print and file show.
namespace tavro {

enum TFieldType : int32_t {
    kFieldPushButton = 0,
    kFieldCheckBox = 1,
    kFieldRadioButton = 2,
    kFieldComboBox = 3,
    kFieldListBox = 4,
    kFieldText = 5,
    kFieldSignature = 6,
    kFieldOther = 7
};

// ISO 32000-2, 12.7.4 and 12.7.5
enum TFieldFlag : int32_t {
    kFieldFlagReadOnly = 1 << 0,
    kFieldFlagRequired = 1 << 1,
    kFieldFlagNoExport = 1 << 2,
    kFieldFlagMultiline = 1 << 12,
    kFieldFlagPassword = 1 << 13,
    kFieldFlagNoToggleToOff = 1 << 14,
    kFieldFlagRadio = 1 << 15,
    kFieldFlagPushButton = 1 << 16,
    kFieldFlagCombo = 1 << 17,
    kFieldFlagEdit = 1 << 18,
    kFieldFlagMultiSelect = 1 << 21,
    kFieldFlagDoNotScroll = 1 << 23,  // it takes no more text than its box shows
    kFieldFlagComb = 1 << 24,
    kFieldFlagRadiosInUnison = 1 << 25
};

// Where a field is to be seen, as form scripts number it.
enum TFieldVisibility : int32_t { kFieldVisible = 0, kFieldHidden = 1, kFieldNotPrinted = 2, kFieldOnlyPrinted = 3 };

struct TFieldInfo {
    int32_t number = 0;
    int32_t field = 0;  // of a kid, the field that it shows; else `number`
    TFieldType type = kFieldOther;
    int32_t flags = 0;
    int32_t form = 0;     // what came with one insertion is a form of its own; 0 for the document's
    std::u16string name;  // fully qualified: "form.address.zip"
    std::u16string partialName, alternateName, exportName;
    // The first of several; of check boxes and radio buttons, the name of a state.
    std::u16string value, defaultValue;
    bool isTypedPassword = false;  // the value is held in memory only, and belongs in no file
    int32_t maxLength = 0, optionCount = 0;
    std::vector<Handle> kids;    // for pdfGetFieldInfoByHandle
    Handle signature = nullptr;  // of a field that is signed

    // What a widget has. A field with kids has none of these.
    int32_t page = -1;                    // from 1
    Rect rect;                            // in default user space, normalised
    bool isOn = false, isHidden = false;  // hidden on the screen
    TFieldVisibility visibility = kFieldVisible;
    std::string onStateBytes;      // pdfGetFieldStateName as the file spells it
    std::u16string onStateExport;  // what stands for that state in data: the same, or an entry of /Opt
    bool needsAppearance = false;  // the file leaves the drawing of its value to the reader
    double fontSize = 12;          // 0: as large as fits
    int32_t alignment = 0;         // 0 left, 1 centre, 2 right
    int32_t rotation = 0;          // of its content, in degrees counter-clockwise
};

struct TFieldOption {
    std::u16string displayText, exportValue;
    bool isSelected = false, isDefault = false;
};

// Whether there are form fields, without importing the annotations of every page, as pdfFieldCount has to. Until then
// it goes by what the file says.
int32_t pdfHasFormFields(Handle document);
int32_t pdfFieldCount(Handle document);
int32_t pdfPageFieldCount(Handle document);  // field widgets on the open page
// The pdfFieldCount fields of the document, without their kids.
std::vector<int32_t> pdfGetFieldNumbers(Handle document);
int32_t pdfFindField(Handle document, const char16_t* name);  // 0 when there is none
int32_t pdfGetFieldInfo(Handle document, int32_t field, TFieldInfo* info);
int32_t pdfGetFieldInfoByHandle(Handle kid, TFieldInfo* info);
int32_t pdfGetPageFieldInfo(Handle document, int32_t widget, TFieldInfo* info);  // of the open page, from 0
std::vector<int32_t> pdfGetCalculationOrder(Handle document);
std::vector<int32_t> pdfGetTabOrder(Handle document, int32_t page);  // the widgets on a page, as Tab reaches them
// The rows of a list box, as its page shows it: the height of one in points, and the option in the uppermost one.
struct TListRows {
    double height = 0, inset = 0;  // the first row begins that far below the upper edge
    int32_t first = 0;
};
int32_t pdfGetListRows(Handle document, int32_t widget, TListRows* rows);
std::vector<TFieldOption> pdfGetFieldOptions(Handle document, int32_t field);
// Whether the box of a text field shows all of a text, in the smallest letters that the field may use.
int32_t pdfDoesTextFitField(Handle document, int32_t widget, const char16_t* text);
// The state in which a check box or radio button is on.
std::u16string pdfGetFieldStateName(Handle document, int32_t widget);

// Gives a field its value. Of a check box or a group of radio buttons, the text names the state.
int32_t pdfSetFieldValue(Handle document, int32_t field, const char16_t* text);
int32_t pdfSetFieldValue(Handle document, int32_t field, const char* utf8);
// Shows another text in place of the value, as a format script has made it, until the value changes.
int32_t pdfSetFieldDisplay(Handle document, int32_t field, const char16_t* text);
// Switches a check box or radio button. The other buttons of a group go off when one goes on.
int32_t pdfSetCheckBoxState(Handle document, int32_t widget, int32_t on);
// For files that have several fields of one name: the buttons of `field` go off, and it takes the value of `pressed`.
int32_t pdfReleaseButtonsFor(Handle document, int32_t field, int32_t pressed);
int32_t pdfSelectFieldOption(Handle document, int32_t field, int32_t option, int32_t asValue, int32_t asDefault);
// Options that the field doesn't have are passed over; none at all clears it.
int32_t pdfSelectFieldOptions(Handle document, int32_t field, const std::vector<int32_t>& options);
// What can be chosen in a drop-down or list. A value that was chosen stays when it is offered again, and is cleared
// when it isn't.
int32_t pdfSetFieldOptions(Handle document, int32_t field, const std::vector<TFieldOption>& options);
int32_t pdfResetField(Handle document, int32_t field);  // to its default; 0 for buttons and signatures
// Sets the values of the fields that the file names. When it can't be read, the answer is 0 and nothing is set.
struct TImportedData {
    bool isFdf = false;      // and not XFDF
    int32_t fieldCount = 0;  // that have got their value
    // Texts that were left out, by the fields' names: what a field does not offer, and what is meant for fields that
    // the form does not have.
    std::vector<std::pair<std::u16string, std::u16string>> refused, unknown;
    // Fields that somebody has filled here, with their values, for which the file has an empty one.
    std::vector<std::pair<std::u16string, std::u16string>> filled;
};
enum TImportOfEmptyValues : int32_t { kEmptyWhatIsFilled, kLeaveWhatIsFilled };
int32_t ImportFDF(Handle document, const char16_t* path, TImportedData* result = nullptr,
                  TImportOfEmptyValues emptyValues = kEmptyWhatIsFilled);

// Everything that changes values between beginning and end is one step. The end tells its number, from 1; 0 when
// nothing was set.
int32_t pdfBeginFieldChanges(Handle document);
int32_t pdfEndFieldChanges(Handle document);
// Put back the very values and appearances that the fields had before the step, or after it.
int32_t pdfUndoFieldChanges(Handle document, int32_t step);
int32_t pdfRedoFieldChanges(Handle document, int32_t step);

// New fields stand on the open page, placed as annotations are. Each function gives the field's number, 0 when no
// page is open and -1 for a box that is too small. A name that is taken gets a number behind it.
int32_t pdfCreateFormField(Handle document, const char* name, const char16_t* caption, int32_t reserved, double x,
                           double y, double width, double height);  // a push button
int32_t pdfAddSignatureField(Handle document, const char* name, int32_t reserved, double x, double y, double width,
                             double height);  // invisible without a size

enum TButtonIcon : int32_t { kButtonIconNormal = 0, kButtonIconDown = 1, kButtonIconRollover = 2 };
// The picture fills the button in place of its face. Formats as PlaceImageBuffer takes them.
int32_t SetButtonImage(Handle document, int32_t field, int32_t icon, const char* reserved, const void* bytes,
                       uint32_t length);
int32_t pdfSetFieldBorderWidth(Handle document, int32_t field, double width);
int32_t pdfSetFieldFlags(Handle document, int32_t field, int32_t flags, int32_t replace);  // else adds them
int32_t pdfSetFieldVisibility(Handle document, int32_t field, TFieldVisibility visibility);
// Opens a template of the field's size as its appearance, with the frame and word of an empty signature field in it;
// pdfEndTemplate closes it. The template's handle.
int32_t pdfBeginFieldAppearance(Handle document, int32_t field);
// Opens a template for the appearance of a signature field whose box shows a name or a picture, and not the word of an
// empty one. It stands upright in a view that is turned by 0, 90, 180 or 270 on top of the page's own rotation.
int32_t pdfBeginSignatureAppearance(Handle document, int32_t field, int32_t viewRotation = 0);

// Holds back a box that shows a signature before it is made: from now on no print has the field, and no file but the
// one in which it is signed.
int32_t pdfHoldBackField(Handle document, int32_t field);

int32_t pdfDeleteField(Handle document, int32_t field);   // with its widgets
int32_t pdfRestoreField(Handle document, int32_t field);  // as it was and where it was

enum TFieldEvent : int32_t { kFieldKeystroke = 9, kFieldFormat = 10, kFieldCalculation = 11, kFieldValidation = 12 };
struct TFieldScript {
    int32_t field = 0;  // or widget
    TFieldEvent event = kFieldKeystroke;
    std::string text;  // UTF-8
};
std::vector<TFieldScript> pdfGetFieldScripts(Handle document);

// What the form's scripts see of its fields: a JSON object of them by name. It holds until the next one. Each field is
// its value, or an object: "value" (a text or several), "initial" (the default), "type" (but for text fields),
// "display" (a TFieldVisibility), "readonly", "isCalculated"; "style", the first argument of its number format that is
// not the count of decimals; "items" of what can be chosen, each [export value, text], or "buttons", what each widget
// exports, with the places of those that are "on". `path` is the document's own, for scripts that print its name.
int32_t pdfSetFormScriptValues(Handle document, const char* values, const char* path = "");

// A script's question to the user, with the numbers that scripts have for icons, buttons and answers.
enum TFormIcon : int32_t { kFormError = 0, kFormWarning = 1, kFormQuestion = 2, kFormStatus = 3 };
enum TFormButtons : int32_t { kFormOk = 0, kFormOkCancel = 1, kFormYesNo = 2, kFormYesNoCancel = 3 };
enum TFormAnswer : int32_t { kFormAnswerOk = 1, kFormAnswerCancel = 2, kFormAnswerNo = 3, kFormAnswerYes = 4 };
struct TFormQuestion {
    std::u16string text;
    TFormIcon icon = kFormError;
    TFormButtons buttons = kFormOkCancel;
};
// Who is asked while a script runs, on the thread that runs it. Either may be missing.
struct TFormScriptHost {
    std::function<bool()> mayGoOn{};  // some twenty times a second; false stops the script
    std::function<TFormAnswer(const TFormQuestion&)> ask{};
};

// Runs a script of the form: the text of its last expression, or "JSERROR" and what went wrong; null for no text. It
// holds until the next run. `changes` is a JSON object of the fields that have changed since the last run, also where
// that script has done it itself; all texts are UTF-8. A script reaches nothing but the host, and is stopped after
// three seconds or 64 MiB.
const char* pdfRunFormScript(Handle document, const char* script, const char* changes,
                             const TFormScriptHost* host = nullptr);
int32_t pdfWasFormScriptStopped(Handle document);  // the last one
// What the last run of a script did to fields, also when it has failed, as JSON arrays of texts: [name, "value",
// text...], [name, "choose", place...], [name, "display", number], [name, "readonly", "true"], [name, "items", export
// value, text, ...], [name, "reset"]; [name, "missed"] for one that it has asked for and that isn't there; and the
// messages that it had for the user.
const char* pdfGetFormScriptFields(Handle document);
const char* pdfGetFormScriptAlerts(Handle document);

}  // namespace tavro
