/*
 * Asks for everything a signature needs: the digital ID, reason, location and contact, and either
 * a waiting field or the appearance of a new box. The controls write into members of SignDialog or
 * into the caller's placement. When the user accepts, the dialog's check runs TakeSignature and
 * then TakeAppearance, which test the input and fill the caller's objects. The terms of a field
 * are looked up when the dialog opens and again on acceptance, as another field may be chosen in
 * between.
 */
#include "app/protect/signing/sign_dialog.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "app/protect/certificates/certificate_window.h"
#include "app/protect/certificates/digital_ids.h"
#include "app/protect/saving/engine_document.h"
#include "app/protect/signing/signature_canvas.h"
#include "app/protect/validation/change_texts.h"
#include "app/shell/dialogs/dialog.h"
#include "app/shell/documents/foreign_file.h"
#include "app/shell/package.h"
#include "app/shell/settings/settings.h"
#include "engine/api/fields.h"
#include "engine/api/signatures.h"
#include "engine/api/templates.h"
#include "platform/base/text.h"

namespace rireriredor::protect {
namespace {

// Returns false so that a check can warn and fail in one statement.
bool Refuse(const std::u16string& text) {
    Warn(text, u"Sign");
    return false;
}

// Tries the image on an engine document of its own, which lives until the end of the expression,
// so the active document is not touched. A width of 0 counts as unreadable.
bool IsPicture(const std::u16string& path) {
    int32_t width = 0;
    std::u16string unused;
    return CanReadForeignFile(path, unused) &&
           tavro::GetImageFileInfo(EngineDocument().handle, path.c_str(), &width, nullptr, nullptr, nullptr) &&
           width > 0;
}

// Holds the state of one run. The signature and the placement belong to the caller and have to
// outlive it; a null placement means that no new box is to be signed.
class SignDialog {
  public:
    SignDialog(SignatureSettings& signature, SignaturePlacement* placement)
        : signature_(signature), placement_(placement), dialog_(placement ? u"Place Signature" : u"Sign Document") {}

    SignAnswer Run() {
        // A field that refuses signatures is reported before the user fills in anything.
        if (!CanSign(signature_.field)) return SignAnswer::Cancel;
        AddDigitalId();
        // Where the field prescribes reasons the user picks one from a list, else the reason is
        // typed.
        reasons_ = TermsOf(signature_.field).reasons;
        (reasons_.empty() ? dialog_.Text(u"Reason:", reason_) : dialog_.Choice(u"Reason:", reasons_, chosenReason_))
            .Id(222);
        dialog_.Text(u"Location:", location_).Id(223);
        dialog_.Text(u"Contact:", contact_).Id(224);
        // A new box and a choice of waiting fields exclude each other: with a placement fields_
        // keeps its single 0.
        placement_ ? AddAppearance() : AddFields();
        dialog_
            .Note(
                u"\"Sign on Save\" records the signature for the next Save; \"Sign and Save Copy As...\" writes a "
                u"signed copy now.")
            .Id(235);
        dialog_.Answer(static_cast<int>(SignAnswer::SaveCopy), u"Sign and Save Copy As...");
        dialog_.Buttons(u"Sign on Save");
        // The order matters: TakeAppearance falls back on the signer's name, which TakeSignature
        // has just set.
        dialog_.check = [this] { return TakeSignature() && (!placement_ || TakeAppearance()); };
        return static_cast<SignAnswer>(dialog_.Run());
    }

  private:
    enum Source { kStore, kFile };

    // Field 0 has no terms, which means no refusal and no prescribed reasons.
    static tavro::TSigningTerms TermsOf(int32_t field) {
        return field ? tavro::pdfGetSigningTerms(ActiveDocument(), field) : tavro::TSigningTerms();
    }
    static bool CanSign(int32_t field) {
        const std::u16string refusal = TermsOf(field).refusal;
        return refusal.empty() || Refuse(u"This field cannot be signed here. " + refusal);
    }

    // Fields that wait for a signature. Each may wait for somebody else, so the user has to choose.
    void AddFields() {
        // names and fields_ run in step: entry 0 is "None" and stands for field 0.
        Dialog::Texts names = {u"None: an invisible signature"};
        for (const int32_t number : WaitingFields()) {
            tavro::TFieldInfo field;
            tavro::pdfGetFieldInfo(ActiveDocument(), number, &field);
            // Taken before the push, the size is the index that this field is about to get; for
            // the first waiting field that is 1.
            if (number == signature_.field) field_ = static_cast<int>(fields_.size());
            fields_.push_back(number);
            names.push_back(field.name);
        }
        if (fields_.size() > 1) dialog_.Choice(u"Field:", names, field_).Id(241);
    }

    void AddDigitalId() {
        // Reads source_ at each call, so the controls follow the radio buttons.
        const auto isFile = [this] { return source_ == kFile; };
        dialog_.BeginGroup(u"Digital ID");
        dialog_.Radio(u"Personal certificate store:", source_, kStore).Id(215);
        dialog_.Status(storeName_).Id(216).Beside();
        dialog_.Button(u"Choose...", [this] { ChooseFromStore(); }).Id(217).Beside().EnabledIf([=] {
            return !isFile();
        });
        dialog_.Radio(u"PKCS#12 file (.pfx / .p12):", source_, kFile).Id(218);
        DialogControl file =
            dialog_.Path({}, path_, PathKind::Open, Pkcs12FileRequest()).Id(219).Beside().EnabledIf(isFile);
        // Where a path is remembered only the password is left to enter, so it gets the focus;
        // otherwise the file does.
        DialogControl password = dialog_.Password(u"File password:", password_).Id(221).Indent().EnabledIf(isFile);
        (path_.empty() ? file : password).Focused();
        dialog_.EndGroup();
    }

    void AddAppearance() {
        // Refers to the caller's placement, so the lambdas below can still read it after this
        // method has returned. Each new dialog starts with the typed name.
        int& appearance = placement_->appearance = kTypedName;
        const FileRequest pictures{.title = u"Choose a signature image",
                                   .types = {{u"Images (*.png;*.jpg;*.jpeg;*.bmp;*.gif;*.tif)",
                                              u"*.png;*.jpg;*.jpeg;*.bmp;*.gif;*.tif;*.tiff"},
                                             {u"All files", u"*.*"}}};
        dialog_.BeginGroup(u"Appearance");
        dialog_.Radio(u"Standard box", appearance, kStandardBox).Id(225);
        dialog_.Radio(u"Typed name:", appearance, kTypedName).Id(226);
        dialog_.Text({}, typedName_).Id(227).Beside().EnabledIf([&] { return appearance == kTypedName; });
        dialog_.Radio(u"Image:", appearance, kPicture).Id(228);
        dialog_.Path({}, placement_->imagePath, PathKind::Open, pictures).Id(229).Beside().EnabledIf([&] {
            return appearance == kPicture;
        });
        dialog_.Check(u"Add a drawn signature (draw below):", isDrawn_).Id(231);
        dialog_.Button(u"Clear", [this] { canvas_.strokes.clear(); }).Id(233).Beside();
        dialog_
            .Canvas(
                {}, 470, 90, [this](const Painter& painter, const RECT& canvas) { canvas_.Paint(painter, canvas); },
                [this](const MouseInput& mouse, const RECT& canvas) {
                    // Who draws wants the drawing; it would be left out without the tick.
                    if (mouse.action == MouseAction::Press && !std::exchange(isDrawn_, true)) dialog_.Refresh();
                    canvas_.OnMouse(mouse, canvas);
                })
            .Id(232);
        dialog_.EndGroup();
    }

    void ChooseFromStore() {
        const std::optional<crypto::StoredCertificate> chosen = ChooseDigitalId();
        const std::optional<SignatureSettings> unlocked = chosen ? UnlockStoredId(*chosen) : std::nullopt;
        // A cancelled choice, or an ID that could not be unlocked, leaves the earlier one in
        // place.
        if (!unlocked) return;
        stored_ = unlocked;
        storeName_ = stored_->signerName;
    }

    bool TakeSignature() {
        if (source_ == kStore) {
            if (!stored_) return Refuse(u"Choose a certificate from the store first.");
            // Replaces the whole signature, including its field, so field, reason, location and
            // contact are set again below.
            signature_ = *stored_;
        } else {
            if (path_.empty()) return Refuse(u"Choose the file with your digital ID. Its name ends with .pfx or .p12.");
            std::u16string error;
            // The file is opened at each acceptance, so a wrong password or path is reported here.
            // Of several IDs in it the first is used.
            const std::vector<crypto::DigitalId> ids = ReadPkcs12File(path_, base::EncodeUtf8(password_), error);
            if (ids.empty()) return Refuse(error);
            signature_ = SettingsFor(ids[0], AbsolutePath(path_), base::EncodeUtf8(password_));
            WriteSettingPath(u"SignPfxPath", AbsolutePath(path_));
        }
        signature_.field = fields_[static_cast<size_t>(field_)];
        // The user may have switched to another field than the one tested when the dialog opened.
        if (!CanSign(signature_.field)) return false;
        const Dialog::Texts wanted = TermsOf(signature_.field).reasons;
        signature_.reason = reasons_.empty() ? reason_ : reasons_[static_cast<size_t>(chosenReason_)];
        if (!wanted.empty() && !std::ranges::count(wanted, signature_.reason)) {
            return Refuse(wanted[0].empty() ? u"The signature in this field is to have no reason."
                                            : u"The reason for the signature in this field has to be one of these: " +
                                                  Listed(wanted) + u".");
        }
        // Asked after the other tests, so the user decides on a doubt only once the rest is in
        // order.
        if (!signature_.doubt.empty() &&
            !Ask(signature_.doubt + u" Whoever checks the signature will be told so.\n\nSign with it all the same?",
                 u"Sign", Tone::Warning, Enter::Declines)) {
            return false;
        }
        // Only a typed reason is remembered; one picked from a field's list would replace the
        // user's own default.
        if (reasons_.empty()) WriteSettingString(u"SignReason", reason_);
        WriteSettingString(u"SignLocation", signature_.location = location_);
        WriteSettingString(u"SignContact", signature_.contact = contact_);
        return true;
    }

    bool TakeAppearance() {
        const bool isTyped = placement_->appearance == kTypedName;
        // The signer's name stands in for an empty typed name and serves the other appearances. It
        // is set for a picture too, because the field is named after it.
        placement_->text = isTyped && !typedName_.empty() ? typedName_ : signature_.signerName;
        if (isTyped) WriteSettingString(u"SignTypedName", typedName_);  // none: who signs next has a name too
        if (placement_->appearance == kPicture) {
            if (placement_->imagePath.empty()) return Refuse(u"Choose the image for the signature appearance.");
            if (!IsPicture(placement_->imagePath))
                return Refuse(u"The image for the signature appearance could not be read.");
        }
        // Without the tick the strokes stay on the canvas but are left out of the signature.
        placement_->strokes = isDrawn_ ? canvas_.strokes : std::vector<Stroke>();
        return true;
    }

    SignatureSettings& signature_;
    SignaturePlacement* const placement_;
    int source_ = kFile;
    std::optional<SignatureSettings> stored_;
    std::u16string storeName_ = u"(none chosen)", path_ = ReadSettingPath(u"SignPfxPath"), password_;
    std::u16string reason_ = ReadSettingString(u"SignReason", u"I approve this document");
    std::u16string location_ = ReadSettingString(u"SignLocation", u""),
                   contact_ = ReadSettingString(u"SignContact", u"");
    std::u16string typedName_ = ReadSettingString(u"SignTypedName", u"");
    Dialog::Texts reasons_;  // to choose from, where the field's author gives some
    int chosenReason_ = 0;
    // The leading 0 makes index 0 valid even when no field waits.
    std::vector<int32_t> fields_ = {0};
    int field_ = 0;
    bool isDrawn_ = false;
    SignatureCanvas canvas_;
    // Declared last, so it is destroyed before the members that its controls and lambdas refer to.
    Dialog dialog_;
};

}  // namespace

// The check may have filled the signature in part before it refused, so after Cancel the contents
// are not to be used.
SignAnswer RunSignDialog(SignatureSettings& signature, SignaturePlacement* placement) {
    return SignDialog(signature, placement).Run();
}

}  // namespace rireriredor::protect
