/*
 * Shows the password security dialog and turns its answers into encryption settings. PasswordForm
 * is the state behind it: it is filled from the present settings, the controls work directly on
 * its fields, and Settings() reads the result back out. Rights are kept as bits that deny, and
 * each line of the two lists of rights stands for one combination of them. A change of method runs
 * FitMethod, which cuts the lists down to what the method can hold, and Problem() has to find
 * nothing wrong before the form is accepted.
 */
#include "app/protect/passwords/password_dialog.h"

#include <algorithm>
#include <span>

#include "app/shell/dialogs/dialog.h"
#include "app/shell/documents/tabs/active.h"
#include "engine/api/permissions.h"
#include "engine/api/save.h"
#include "platform/base/text.h"

namespace rireriredor::protect {
namespace {

using namespace tavro;

// A line of a list. In kPrinting and kChanges the value is a mask of denied rights, in kMethods it
// is a key strength.
struct Choice {
    const char16_t* text;
    int32_t value;
    bool isFine = false;  // too fine for RC4 with 40 bits, which has four rights only
};
// What may be allowed, from the strictest on; the values are what they deny.
constexpr Choice kPrinting[] = {{u"None", kDenyPrinting | kDenyFinePrinting},
                                {u"Low resolution (150 dpi)", kDenyFinePrinting, true},
                                {u"High resolution", 0}};
// The order counts: the first line whose rights are all denied is the one shown. The last line
// denies nothing and so matches anything.
constexpr Choice kChanges[] = {
    {u"None", kDenyChanging | kDenyCommenting | kDenyFormFilling | kDenyAssembly},
    {u"Filling in form fields and signing", kDenyChanging | kDenyCommenting | kDenyAssembly, true},
    {u"Commenting, filling in form fields and signing", kDenyChanging | kDenyAssembly},
    {u"Inserting, deleting and rotating pages", kDenyChanging | kDenyCommenting | kDenyFormFilling, true},
    {u"Any except extracting pages", 0}};
constexpr Choice kMethods[] = {{u"AES 256-bit (PDF 2.0, R6)", kAes256},
                               {u"AES 128-bit", kAes128},
                               {u"RC4 128-bit", kRc4},
                               {u"RC4 40-bit", kRc4Short}};

Dialog::Texts TextsOf(std::span<const Choice> choices) {
    Dialog::Texts texts;
    for (const Choice& choice : choices) texts.push_back(choice.text);
    return texts;
}

// The choices that a method can hold, and which of them is chosen.
struct Offer {
    // `chosen` is an index into `texts`. At first this agrees with `choices`, as every text is
    // there, but after FitTo the two can differ.
    Offer(std::span<const Choice> every, int index) : choices(every), texts(TextsOf(every)), chosen(index) {}

    // What the method cannot hold gives way to the strictest choice.
    void FitTo(bool isCoarse) {
        // Copied before the list is cleared, since the choice is found again by its text.
        const std::u16string before = texts[static_cast<size_t>(chosen)];
        texts.clear();
        for (const Choice& choice : choices) {
            if (!isCoarse || !choice.isFine) texts.push_back(choice.text);
        }
        const auto same = std::ranges::find(texts, before);
        // With RC4 40-bit, "High resolution" moves from index 2 to 1 and stays chosen, while "Low
        // resolution" is dropped and the choice falls to 0, "None". Going back to a finer method
        // restores the line but not the earlier choice.
        chosen = same == texts.end() ? 0 : static_cast<int>(same - texts.begin());
    }
    int32_t Denied() const {
        // Looks up by text, as the index may belong to a shortened list. The search cannot fail,
        // because every text comes from `choices`.
        return std::ranges::find(choices, texts[static_cast<size_t>(chosen)], &Choice::text)->value;
    }

    std::span<const Choice> choices;
    Dialog::Texts texts;
    int chosen;
};

// The first choice whose value passes, or else the first of all.
template <class Test>
int IndexOf(std::span<const Choice> choices, Test passes) {
    const auto found = std::ranges::find_if(choices, passes, &Choice::value);
    return found == choices.end() ? 0 : static_cast<int>(found - choices.begin());
}

// One password of the form, with its checkbox and its confirmation. The confirmation starts as a
// copy of the text, so a password that is already known need not be typed again.
struct TypedPassword {
    bool isWanted;
    std::u16string text;
    bool isUnknown;  // the document has one that was never given here: without a new one it stays
    std::u16string confirmation = text;

    // Typing into either field ends the keeping, so a lone confirmation is reported as a missing
    // password.
    bool IsKept() const { return isWanted && isUnknown && text.empty() && confirmation.empty(); }
    // Text left in a field whose box is not ticked does not count.
    std::string Utf8() const { return isWanted ? base::EncodeUtf8(text) : ""; }
};

struct PasswordForm {
    explicit PasswordForm(const EncryptionSettings& settings)
        : open{!settings.openPassword.empty() || settings.keepsOpenPassword, base::DecodeUtf8(settings.openPassword),
               settings.keepsOpenPassword},
          permissions{!settings.permissionsPassword.empty() || settings.keepsPermissionsPassword ||
                          (settings.deniedPermissions & ~kMetadataInClear),
                      base::DecodeUtf8(settings.permissionsPassword), settings.keepsPermissionsPassword} {
        const int32_t denied = settings.deniedPermissions;
        const auto isDenied = [&](int32_t rights) { return (denied & rights) == rights; };
        printing.chosen = denied & kDenyPrinting ? 0 : IndexOf(kPrinting, isDenied);
        changes.chosen = IndexOf(kChanges, isDenied);
        // A strength that is not in the list selects the first method, AES 256-bit.
        method = IndexOf(kMethods, [&](int32_t strength) { return strength == settings.keyStrength; });
        copying = !isDenied(kDenyCopying);
        accessibility = !isDenied(kDenyAccessibility);
        encryptsMetadata = !isDenied(kMetadataInClear);
        FitMethod();
    }

    // Must run after each change of `method` or `copying`, and at the end of the constructor. RC4
    // 40-bit has no separate right for accessibility, so that box follows copying, and the dialog
    // disables it.
    void FitMethod() {
        printing.FitTo(IsCoarse());
        changes.FitTo(IsCoarse());
        if (IsCoarse()) accessibility = copying;
    }
    bool IsCoarse() const { return kMethods[method].value == kRc4Short; }

    // Relies on the engine's constants being in order, with both AES strengths at or above kAes128
    // and RC4 below.
    bool IsAes() const { return kMethods[method].value >= kAes128; }

    // The first thing that keeps the form from being accepted, or null when nothing does. The
    // simple tests come first, so that the engine is asked only about passwords that are complete
    // and confirmed.
    const char16_t* Problem() const {
        if (!open.isWanted && !permissions.isWanted) {
            return u"Choose at least one: a password to open the document, or restrictions with a permissions "
                   u"password.";
        }
        if (open.isWanted && open.text.empty() && !open.IsKept())
            return u"Enter the password required to open the document.";
        if (open.isWanted && open.text != open.confirmation) return u"The open passwords do not match.";
        if (permissions.isWanted && permissions.text.empty() && !permissions.IsKept())
            return u"Enter the permissions password (it unlocks the restrictions).";
        if (permissions.isWanted && permissions.text != permissions.confirmation)
            return u"The permissions passwords do not match.";
        if (open.isWanted && permissions.isWanted && open.text == permissions.text && !open.text.empty())
            return u"The open and permissions passwords must differ.";
        const EncryptionSettings settings = Settings();
        // Different texts can still be the same password to the file: before AES 256-bit only the
        // first 32 bytes count, so two long ones that differ later are equal.
        if (!settings.openPassword.empty() && !settings.permissionsPassword.empty() &&
            pdfAreSamePasswords(ForEngine(settings))) {
            return u"The open and permissions passwords must differ at their beginning: this kind of encryption "
                   u"counts no more than that.";
        }
        // The engine decides whether a password that is unknown here can be kept with the new
        // settings. When the open password is a kept one, it is the one the message names.
        if (pdfCanProtect(ActiveDocument(), ForEngine(settings))) return nullptr;
        return open.IsKept() ? u"The document's open password is not known here, and cannot be kept with this kind of "
                               u"encryption. Enter it, or a new one."
                             : u"The document's permissions password is not known here, and cannot be kept with "
                               u"another open password or kind of encryption. Enter it, or a new one.";
    }

    EncryptionSettings Settings() const {
        // Filled by position, so this order has to match the fields of EncryptionSettings.
        return {open.Utf8(),   permissions.Utf8(),  kMethods[method].value, PermissionsFromChoices(),
                open.IsKept(), permissions.IsKept()};
    }

    int32_t PermissionsFromChoices() const {
        // Clear metadata is an option of AES only; with RC4 the box is disabled and its state is
        // ignored.
        const int32_t metadata = IsAes() && !encryptsMetadata ? kMetadataInClear : 0;
        // Without a permissions password nothing is denied, whatever the disabled lists still
        // show.
        if (!permissions.isWanted) return metadata;
        return metadata | printing.Denied() | changes.Denied() | (copying ? 0 : kDenyCopying) |
               (accessibility ? 0 : kDenyAccessibility);
    }

    TypedPassword open, permissions;
    Offer printing{kPrinting, 0}, changes{kChanges, 0};
    int method;
    bool copying, accessibility, encryptsMetadata;
};

// Uses three control ids in a row: 201 gives 201 to 203, and the next block starts at 204. The
// lambda and the controls refer to `password` itself, which therefore has to outlive the dialog.
void AddPassword(Dialog& dialog, const std::u16string& box, const std::u16string& label, TypedPassword& password,
                 int firstId) {
    const auto isWanted = [&] { return password.isWanted; };
    dialog.Check(box, password.isWanted).Id(firstId);
    dialog.Password(label, password.text).Id(firstId + 1).Indent().EnabledIf(isWanted);
    dialog.Password(u"Confirm:", password.confirmation).Id(firstId + 2).Beside().EnabledIf(isWanted);
    if (password.isUnknown)
        dialog.Note(u"The document has one that is not known here. It stays unless you enter another.").Indent();
}

}  // namespace

// `settings` is overwritten on every answer, Cancel included, so the caller has to look at the
// answer before using it.
PasswordAnswer RunPasswordDialog(const std::u16string& summary, bool canRemove, EncryptionSettings& settings) {
    // Built before the dialog, whose controls and callbacks refer to its fields.
    PasswordForm form(settings);
    const auto isRestricted = [&] { return form.permissions.isWanted; };
    Dialog dialog(u"Password Security");
    dialog.BeginGroup(u"Current document");
    dialog.Note(summary).Id(200);
    dialog.EndGroup();
    AddPassword(dialog, u"Require a password to open the document", u"Document open password:", form.open, 201);
    AddPassword(dialog, u"Restrict editing and printing (needs a permissions password to change)",
                u"Permissions password:", form.permissions, 204);
    // The texts are passed by pointer, since FitMethod changes the list while the dialog is open.
    dialog.Choice(u"Printing allowed:", &form.printing.texts, form.printing.chosen)
        .Id(207)
        .Indent()
        .EnabledIf(isRestricted);
    dialog.Choice(u"Changes allowed:", &form.changes.texts, form.changes.chosen)
        .Id(208)
        .Indent()
        .EnabledIf(isRestricted);
    dialog.Check(u"Enable copying of text, images and other content", form.copying)
        .Id(209)
        .Indent()
        .EnabledIf(isRestricted)
        .OnChange([&] { form.FitMethod(); });
    dialog.Check(u"Enable text access for screen reader devices for the visually impaired", form.accessibility)
        .Id(210)
        .Indent()
        .EnabledIf([&] { return form.permissions.isWanted && !form.IsCoarse(); });
    dialog.Choice(u"Encryption:", TextsOf(kMethods), form.method).Id(211).OnChange([&] { form.FitMethod(); });
    dialog.Check(u"Encrypt document metadata (AES only)", form.encryptsMetadata).Id(212).Indent().EnabledIf([&] {
        return form.IsAes();
    });
    dialog.Answer(static_cast<int>(PasswordAnswer::SaveCopy), u"Save Encrypted Copy As...");
    // Removing uses nothing from the form, so an incomplete form need not hold it up.
    dialog.Answer(static_cast<int>(PasswordAnswer::RemoveSecurity), u"Remove Security...").Unchecked().EnabledIf([=] {
        return canRemove;
    });
    dialog.Buttons(u"Apply on Save");
    dialog.check = [&] { return !form.Problem() || dialog.Refuse(form.Problem()); };

    const auto answer = static_cast<PasswordAnswer>(dialog.Run());
    // Read before the next line overwrites it. If the document was opened with its owner password,
    // its open password is unknown and kept. Should the user then untick the restrictions,
    // Settings() would leave no password known here, so the former permissions password is put
    // back, with no rights denied.
    const std::string former = settings.permissionsPassword;
    settings = form.Settings();
    // Somebody has to know one password of the new file.
    if (settings.keepsOpenPassword && !form.permissions.isWanted) settings.permissionsPassword = former;
    return answer;
}

}  // namespace rireriredor::protect
