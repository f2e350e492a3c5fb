#include "app/protect/validation/validate_command.h"

#include <algorithm>

#include "app/protect/pending_protection.h"
#include "app/protect/signing/placed_fields.h"
#include "app/shell/dialogs/dialog.h"
#include "app/shell/dialogs/list_view.h"
#include "app/shell/documents/saving.h"
#include "app/shell/package.h"
#include "app/shell/services/panels.h"
#include "app/shell/trace_log.h"
#include "engine/api/imports.h"
#include "engine/api/signatures.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::protect {
namespace {

using panels::ValidationRow;
using tavro::SignatureCheckResult;
using tavro::Verdict;
using Results = std::vector<SignatureCheckResult>;

constexpr char16_t kTitle[] = u"Validate Signatures";

PerDocument<std::optional<bool>> carriesSignatures;

std::u16string OrElse(const std::u16string& text, const char16_t* otherwise) {
    return text.empty() ? otherwise : text;
}

const char16_t* VerdictText(Verdict verdict, const char16_t* good) {
    return verdict == Verdict::Valid ? good : verdict == Verdict::Invalid ? u"Invalid" : u"Unknown";
}

ValidationRow RowOf(const SignatureCheckResult& result) {
    return {.field = result.fieldName,
            .status = result.hasValue ? VerdictText(result.verdict, u"Valid") : u"Not signed",
            .signer = OrElse(result.signer, u"(unknown)"),
            .chain = result.hasValue ? VerdictText(result.chainVerdict, u"Trusted") : u"-",
            .time = OrElse(result.signingTime, u"-"),
            .modified = !result.hasValue       ? u"-"
                        : result.modifiedSince ? u"Yes"
                                               : u"No"};
}

std::u16string Counts(const Results& results) {
    if (results.empty()) return u"The document is not signed.";
    const auto count = [&](bool hasValue, Verdict verdict) {
        return std::ranges::count_if(
            results, [&](const auto& result) { return result.hasValue == hasValue && result.verdict == verdict; });
    };
    std::u16string text = base::IntToWide(std::ssize(results)) +
                          (results.size() == 1 ? u" signature: " : u" signatures: ") +
                          base::IntToWide(count(true, Verdict::Valid)) + u" valid";
    for (const auto& [number, kind] : {std::pair(count(true, Verdict::Invalid), u" INVALID"),
                                       {count(true, Verdict::Unknown), u" unknown"},
                                       {count(false, Verdict::Unknown), u" unsigned field(s)"}}) {
        if (number) text += u", " + base::IntToWide(number) + kind;
    }
    return text + u".";
}

std::u16string Summary(const Results& results) {
    std::u16string text = Counts(results);
    if (!IsActiveFileUnchanged())
        text += u"  (Another program has changed the file since it was opened: this is NOT about the pages shown.)";
    if (IsDocumentDirty()) text += u"  (Unsaved changes are not part of the file's signatures.)";
    if (ActiveProtection().signature || !ActivePlacements().empty())
        text += u"  (A pending signature will be applied on Save.)";
    return text;
}

// Only a signature that verifies can vouch for the document not having changed.
const char16_t* ModificationText(const SignatureCheckResult& result) {
    if (result.modifiedSince) return u"; the document WAS modified after this signature (incremental update).";
    return result.verdict == Verdict::Valid ? u"; the document has not been modified since this signature."
                                            : u"; no later revision follows this signature.";
}

std::u16string Details(const SignatureCheckResult& result) {
    const ValidationRow row = RowOf(result);
    std::u16string text = row.field + u": " + row.status;
    if (result.hasValue) {
        text += u" -- signed by " + row.signer + (result.signingTime.empty() ? u"" : u" on " + result.signingTime) +
                u"; sub-filter " + OrElse(result.subFilter, u"(none)") + u"; certificate chain " + row.chain +
                ModificationText(result);
        if (!result.reason.empty()) text += u" Reason: " + result.reason + u".";
        if (!result.location.empty()) text += u" Location: " + result.location + u".";
        const auto& range = result.byteRange;
        text += u" ByteRange [" + base::IntToWide(range[0]) + u' ' + base::IntToWide(range[1]) + u' ' +
                base::IntToWide(range[2]) + u' ' + base::IntToWide(range[3]) + u"], file " +
                base::IntToWide(result.fileSize) + u" bytes.";
    }
    // The file's own texts must not begin a line that reads like a verdict.
    std::ranges::replace_if(
        text, [](char16_t unit) { return unit < u' ' || unit == u'\u2028' || unit == u'\u2029'; }, u' ');
    return result.details.empty() ? text : text + u"\n    " + result.details;
}

void Log(const ValidationRow& row) {
    static const TraceLog log("TR_TOOLS_LOG");
    const std::u16string line = u"Validate field='" + row.field + u"' status=" + row.status + u" signer='" +
                                row.signer + u"' chain=" + row.chain + u" modified=" + row.modified;
    log("%s", base::EncodeUtf8(line).c_str());
}

std::optional<Results> CheckActiveFile() {
    const WaitCursor wait;
    std::optional<Results> results = tavro::pdfVerifySignatures(ActivePath().c_str(), OpenPassword().c_str());
    if (results && results->empty() && FileCarriesSignatures()) {
        results->emplace_back().fieldName = u"Signature field";
        results->back().details =
            u"The document has a signature field but no signature value: it is prepared for signing, not signed.";
    }
    return results;
}

}  // namespace

bool FileCarriesSignatures() {
    if (!HasDocument()) return false;
    std::optional<bool>& known = *carriesSignatures;
    if (!known)
        known = tavro::pdfImportIsSigned(ActiveDocument()) > 0 || tavro::pdfImportSignatureCount(ActiveDocument()) > 0;
    return *known;
}

void ValidateSignatures() {
    const std::optional<Results> results = CheckActiveFile();
    if (!results) return Warn(u"The file could not be read:\n" + ActivePath(), kTitle);
    std::vector<ValidationRow> rows;
    std::vector<ListView::Row> cells;
    std::u16string details;
    for (const SignatureCheckResult& result : *results) {
        const ValidationRow& row = rows.emplace_back(RowOf(result));
        cells.push_back({row.field, row.status, row.signer, row.chain, row.time, row.modified});
        details += (details.empty() ? u"" : u"\n") + Details(result);
        Log(row);
    }
    panels::RememberSignatureValidation(ActivePath(), rows);

    ListView list({{u"Field", 120},
                   {u"Signature", 88},
                   {u"Signer", 175},
                   {u"Certificate chain", 115},
                   {u"Signed", 152},
                   {u"Modified since", 110}});
    list.SetRows(std::move(cells));
    Dialog dialog(kTitle);
    dialog.Note(Summary(*results)).Id(238);
    dialog.Table({}, list).Id(239);
    dialog.TextArea(u"Details", details, 9).Id(240).LabelAbove().ReadOnly();
    dialog.Buttons(u"Close", {});
    dialog.Run();
}

}  // namespace rireriredor::protect
