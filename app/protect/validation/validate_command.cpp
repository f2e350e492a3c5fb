/*
 * Checks the signatures in the active document's file and shows the outcome in a window with a
 * summary, a table and details. ValidateSignatures has CheckActiveFile do the reading, and hands
 * the results to ValidationWindow only if there are any. There, Show derives everything visible
 * from the same results: RowOf words a table row, Details a paragraph and Summary the line for the
 * whole file. Trusting a signer leads through the same path again, with a fresh check and another
 * call of Show. The file on disk is what gets checked, so the summary points out unsaved changes
 * and signatures that still wait.
 */
#include "app/protect/validation/validate_command.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "app/protect/certificates/certificate_window.h"
#include "app/protect/pending_protection.h"
#include "app/protect/validation/change_texts.h"
#include "app/shell/dialogs/dialog.h"
#include "app/shell/dialogs/list_view.h"
#include "app/shell/dialogs/progress.h"
#include "app/shell/documents/saving/saving.h"
#include "app/shell/documents/tabs/file_on_disk.h"
#include "app/shell/package.h"
#include "app/shell/services/panels.h"
#include "app/shell/shown_names.h"
#include "app/shell/trace_log.h"
#include "engine/api/signatures.h"
#include "platform/base/foreign_text.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::protect {
namespace {

using panels::ValidationRow;
using tavro::SignatureCheckResult;
using tavro::Verdict;
using Results = std::vector<SignatureCheckResult>;

constexpr char16_t kTitle[] = u"Validate Signatures";

std::u16string OrElse(const std::u16string& text, const char16_t* otherwise) {
    return text.empty() ? otherwise : text;
}

// The good word is left to the caller, as a signature is "Valid" but a certificate chain is
// "Trusted".
const char16_t* VerdictText(Verdict verdict, const char16_t* good) {
    return verdict == Verdict::Valid ? good : verdict == Verdict::Invalid ? u"Invalid" : u"Unknown";
}

// Whether the document is still what was signed. Only a signature that verifies can vouch for that.
const char16_t* ModifiedText(const SignatureCheckResult& result) {
    // A field without a signature has nothing that could have been changed, so it gets a dash
    // before any verdict is looked at.
    if (!result.hasValue) return u"-";
    if (result.modifiedSince || result.verdict == Verdict::Invalid) return u"Yes";
    if (result.verdict != Verdict::Valid) return u"Unknown";
    // The column has room for one answer, so the first that applies wins: with both overwritten
    // values and new comments it says "Other values". "Signed again" is left for pages that none
    // of the earlier cases explain.
    return !result.overwrittenSince.empty() ? u"Other values"
           : result.otherCommentsSince      ? u"Other comments"
           : !result.presetSince.empty()    ? u"Preset values"
           : !result.filledInSince.empty()  ? u"Filled in"
           : result.commentedSince          ? u"Comments"
           : !result.pagesSince.empty()     ? u"Signed again"
                                            : u"No";
}

// Only an unknown verdict is excused this way. A time stamp found to be invalid still counts and
// shows as invalid.
bool IsTimeStamp(const SignatureCheckResult& result) {
    return result.hasValue && result.verdict == Verdict::Unknown && result.subFilter == u"ETSI.RFC3161";
}

// Anybody can make a certificate with any name in it.
bool IsOfStranger(const SignatureCheckResult& result) {
    return result.verdict == Verdict::Valid && result.chainVerdict != Verdict::Valid;
}

ValidationRow RowOf(const SignatureCheckResult& result) {
    const bool isOutdated = result.verdict == Verdict::Valid && result.modifiedSince;
    // The order decides which status is seen. A signature that is both outdated and of a stranger
    // reads "Valid, then changed", and the chain column still tells about its certificate.
    return {.field = result.fieldName,
            .status = !result.hasValue       ? u"Not signed"
                      : isOutdated           ? u"Valid, then changed"
                      : IsOfStranger(result) ? u"Valid, name unproven"
                      : IsTimeStamp(result)  ? u"Time stamp"
                                             : VerdictText(result.verdict, u"Valid"),
            .signer = OrElse(result.signer, u"(unknown)"),
            .chain = result.hasValue ? VerdictText(result.chainVerdict, u"Trusted") : u"-",
            .time = OrElse(result.signingTime, u"-"),
            .modified = ModifiedText(result)};
}

std::u16string Counts(const Results& results) {
    if (results.empty()) return u"The document is not signed.";
    const auto count = [&](bool hasValue, Verdict verdict) {
        return std::ranges::count_if(
            results, [&](const auto& result) { return result.hasValue == hasValue && result.verdict == verdict; });
    };
    // Outdated signatures stay in the valid count, since they do hold for the earlier state. Three
    // valid ones, one of them outdated, read "3 signatures: 3 valid, but the document was changed
    // after 1 of them".
    const auto valid = count(true, Verdict::Valid), outdated = std::ranges::count_if(results, [](const auto&result) {
                                                        return result.verdict == Verdict::Valid && result.modifiedSince;
                                                    });
    const auto made = std::ranges::count_if(results, &SignatureCheckResult::hasValue);
    std::u16string text = made ? base::IntToWide(made) + (made == 1 ? u" signature: " : u" signatures: ") +
                                     base::IntToWide(valid) + u" valid"
                               : u"No signature";
    // Both numbers are also equal when they are zero, and then nothing must be said about changes.
    if (outdated == valid && outdated) {
        text += u", but the document was changed afterwards";
    } else if (outdated) {
        text += u", but the document was changed after " + base::IntToWide(outdated) + u" of them";
    }
    const auto stamps = std::ranges::count_if(results, IsTimeStamp);
    // Time stamps are taken out of the unknown ones, as IsTimeStamp picks them from there and they
    // would be counted twice. Kinds with a count of zero are left out. The first pair is spelled
    // out because the type of the braced ones follows from it.
    for (const auto& [number, kind] : {std::pair(count(true, Verdict::Invalid), u" INVALID"),
                                       {count(true, Verdict::Unknown) - stamps, u" unknown"},
                                       {stamps, u" time stamp(s), not checked"},
                                       {std::ssize(results) - made, u" unsigned field(s)"}}) {
        if (number) text += u", " + base::IntToWide(number) + kind;
    }
    return text + (std::ranges::any_of(results, IsOfStranger) ? u".  Nobody vouches for the name of a signer." : u".");
}

// Whether nothing else speaks against an unknown certificate.
bool CanTrust(const SignatureCheckResult& result) {
    return result.verdict == Verdict::Valid && !result.unknownCertificate.empty();
}

// The unsaved changes and waiting signatures are looked up at each call, so the same results can
// give another text later.
std::u16string Summary(const Results& results, bool isOfShownFile) {
    std::u16string text = Counts(results);
    if (!isOfShownFile)
        text += u"  (Another program has changed the file since it was opened: this is NOT about the pages shown.)";
    if (IsDocumentDirty()) text += u"  (Unsaved changes are not part of the file's signatures.)";
    if (!ActiveProtection().signatures.empty())
        text += u"  (Signatures that wait for the next save are not in the file yet.)";
    return text;
}

std::u16string Details(const SignatureCheckResult& result, const Results& all) {
    const ValidationRow row = RowOf(result);
    std::u16string text = row.field + u": ";
    // Strangers come first here, unlike in RowOf, because a paragraph has room for both facts: the
    // change afterwards is told further down.
    if (IsOfStranger(result)) {
        text += u"Valid, but nobody vouches that the signer is " + row.signer + u".";
        if (!result.unknownCertificate.empty())
            text += u" If you know that the certificate is theirs, select the signature and press \"Trust Signer...\".";
    } else {
        text += row.status + (result.hasValue ? u". Signed by " + row.signer + u"." : u".");
    }
    if (result.verdict == Verdict::Valid && result.modifiedSince) {
        text += u" The document was changed afterwards: what was signed is its earlier state." +
                (result.modification.empty() ? u"" : u' ' + result.modification);
    }
    // What came later is only told for a signature that verifies, as any other cannot vouch for
    // the state it is compared with.
    if (result.verdict == Verdict::Valid) text += ChangesSince(result, all);
    if (!result.signingTime.empty()) text += u" Signed on " + result.signingTime + u".";
    if (!result.reason.empty()) text += u" Reason: " + result.reason + u".";
    if (!result.location.empty()) text += u" Location: " + result.location + u".";
    // The file's own texts must not begin a line that reads like a verdict.
    text = base::OneLine(text, text.size());
    // Added after the text was put on one line, so that this line break stays. The indent sets it
    // apart from the lines that begin with a field's name.
    return result.details.empty() ? text : text + u"\n    " + result.details;
}

void Log(const ValidationRow& row) {
    static const TraceLog log("TR_TOOLS_LOG");
    const std::u16string line = u"Validate field='" + row.field + u"' status=" + row.status + u" signer='" +
                                row.signer + u"' chain=" + row.chain + u" modified=" + row.modified;
    // The line contains names from the file, so it is passed as an argument: a percent sign in a
    // field's name must not be read as a format.
    log("%s", base::EncodeUtf8(line).c_str());
}

// Two failures have to be told apart: without isOver the user left, and with isOver but no results
// the file could not be read.
struct Checked {
    bool isOver = false;  // else the user has given up
    std::optional<Results> results;
};

// The disk may be slow, or never answer.
Checked CheckActiveFile() {
    const WaitCursor wait;
    // The check shares this object and has its own copies of path and password, so it refers to
    // nothing on this stack if it goes on after the user has left. The result is moved out only
    // once the check is over.
    const auto checked = std::make_shared<Checked>();
    const auto check = [checked, path = ActivePath(), password = OpenPassword()](Progress&) {
        checked->results = tavro::pdfVerifySignatures(path.c_str(), password.c_str());
    };
    if (!RunOrLeave(kTitle, u"Checking the signatures of " + ActiveFileName() + u"...", check,
                    Appears::WhenItTakesLong))
        return {};
    checked->isOver = true;
    return std::move(*checked);
}

// Show fills its cells from the same kValidationColumns, which keeps titles and cells in the same
// order.
std::vector<ListView::Column> Columns() {
    std::vector<ListView::Column> columns;
    for (const panels::ValidationColumn& column : panels::kValidationColumns)
        columns.push_back({column.title, column.width});
    return columns;
}

// The constructor does all the work: it fills the members, builds the dialog and runs it.
class ValidationWindow {
  public:
    explicit ValidationWindow(Results results) {
        Show(std::move(results));
        dialog_.Status(summary_).Id(238);
        dialog_.Table({}, list_).Id(239);
        dialog_.TextArea(u"Details", details_, 9).Id(240).LabelAbove().ReadOnly();
        // The selection is tested first, because Chosen() throws when no row is selected: -1
        // becomes a huge index for at().
        dialog_.Action(u"Trust Signer...", [this] { TrustSigner(); }).EnabledIf([this] {
            return list_.Chosen() >= 0 && CanTrust(Chosen());
        });
        dialog_.Buttons(u"Close", {});
        dialog_.Run();
    }

  private:
    const SignatureCheckResult& Chosen() const { return results_.at(static_cast<size_t>(list_.Chosen())); }

    void Show(Results results) {
        // The results are stored before the loop, as Details looks up the signers of later
        // signatures in the whole list.
        results_ = std::move(results);
        std::vector<ValidationRow> rows;
        std::vector<ListView::Row> cells;
        details_.clear();
        for (const SignatureCheckResult& result : results_) {
            const ValidationRow& row = rows.emplace_back(RowOf(result));
            ListView::Row& texts = cells.emplace_back();
            for (const panels::ValidationColumn& column : panels::kValidationColumns) texts.push_back(row.*column.text);
            details_ += (details_.empty() ? u"" : u"\n") + Details(result, results_);
            Log(row);
        }
        // The function is handed on to the panels, so it owns a copy of the results and does not
        // refer to this window. Whether the file was unchanged is settled now, as it belongs to
        // this check.
        const auto summary = [results = results_, isOfShownFile = IsActiveFileUnchanged()] {
            return Summary(results, isOfShownFile);
        };
        summary_ = summary();
        panels::RememberSignatureValidation(summary, rows);
        list_.SetRows(std::move(cells));
        // The first signature whose certificate could be trusted is selected, so that "Trust
        // Signer..." can be pressed at once.
        const auto stranger = std::ranges::find_if(results_, CanTrust);
        if (stranger != results_.end()) list_.Choose(static_cast<int>(stranger - results_.begin()));
    }

    void TrustSigner() {
        const std::vector<crypto::Certificate> certificates = crypto::ReadCertificates(Chosen().unknownCertificate);
        if (certificates.empty() || !TrustCertificate(certificates.front())) return;
        // The verdicts on the chains date from before the certificate was trusted, so the file is
        // checked again. If that is given up or fails, the old results stay in view.
        if (std::optional<Results> results = CheckActiveFile().results) Show(std::move(*results));
    }

    // The dialog is declared last and so destroyed first, while the texts and the list it was
    // given still exist.
    Results results_;
    std::u16string summary_, details_;
    ListView list_{Columns()};
    Dialog dialog_{kTitle};
};

}  // namespace

// Fields for signatures are enough, even if none is signed. FileOf is asked only when there is a
// document.
bool FileCarriesSignatures() {
    return HasDocument() && FileOf().hasSignatureFields;
}

// Giving up ends without a message. An unreadable file and one without signatures each get their
// own, so the window never opens empty.
void ValidateSignatures() {
    auto [isOver, results] = CheckActiveFile();
    if (!isOver) return;
    if (!results) return Warn(u"The file could not be read:\n" + ActivePath(), kTitle);
    if (results->empty()) return Inform(u"The file has no signatures any more:\n" + ActivePath(), kTitle);
    ValidationWindow window(std::move(*results));
}

}  // namespace rireriredor::protect
