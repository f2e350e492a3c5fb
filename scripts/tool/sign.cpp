/*
 * Signs a copy of a document, or prints one tab-separated line for each signature field of a file.
 * Signing works on an opened document whose flags are set before the save. Verifying hands the
 * path straight to the engine and only puts its results into words: InWords describes what came to
 * one page after a signature, and Verify joins these phrases into the last column.
 */
#include <algorithm>
#include <cstdio>
#include <utility>

#include "engine/api/signatures.h"
#include "opened_file.h"
#include "platform/base/numbers.h"
#include "verbs.h"

using namespace tavro;

void Sign(Arguments arguments) {
    const OpenedFile file(arguments[0], nullptr);
    // A signature covers the bytes of the file as they stood when it was made, so a full rewrite
    // would break it. The flag is added to those already set and makes the new signature an update
    // behind the old content.
    if (pdfImportSignatureCount(file.document)) {
        pdfSetDocFlags(file.document, static_cast<uint32_t>(pdfGetDocFlags(file.document)) | kDocSignIncrementally);
    }
    const TSigning signing{.certificatePath = base::DecodeUtf8(arguments[2]),
                           .certificatePassword = arguments[3],
                           .timeStampServer = arguments.size() > 4 ? arguments[4] : ""};
    const TSaveOptions options{.keepProtection = 1};
    if (!pdfSaveSignedCopy(file.document, base::DecodeUtf8(arguments[1]).c_str(), signing, &options)) {
        throw ToolError(pdfLastMessage(file.document));
    }
}

// What came to a page: "page 2: Bob in "Place, date", 2 comments; covers "Place""
static std::string InWords(const LaterOnPage& page) {
    std::u16string text = u"page " + base::IntToWide(page.page) + u": ";
    bool isFirst = true;
    // The exchange gives true once, so the first item follows the colon directly and each later
    // one gets a comma.
    const auto add = [&](const std::u16string& what) { text += (std::exchange(isFirst, false) ? u"" : u", ") + what; };
    for (const auto& [field, lines] : page.signatures) {
        add(field);
        // The lines "Place" and "date" come out as: in "Place" and "date".
        for (size_t i = 0; i < lines.size(); ++i) text += (i ? u" and \"" : u" in \"") + lines[i] + u'"';
    }
    for (const std::u16string& field : page.fields) add(field);
    if (page.comments) add(base::IntToWide(page.comments) + u" comments");
    return base::EncodeUtf8(text + (page.isCovered ? u"; covers \"" + page.coveredWords + u'"' : u""));
}

void Verify(Arguments arguments) {
    const auto results =
        pdfVerifySignatures(base::DecodeUtf8(arguments[0]).c_str(), arguments.size() > 1 ? arguments[1] : nullptr);
    if (!results) throw ToolError("the file cannot be opened");
    const auto word = [](Verdict verdict) {
        return verdict == Verdict::Valid ? "valid" : verdict == Verdict::Invalid ? "invalid" : "unknown";
    };
    for (const SignatureCheckResult& result : *results) {
        const std::vector<LaterOnPage>& pages = result.pagesSince;
        std::string seen;
        for (const LaterOnPage& page : pages) seen += (seen.empty() ? "" : "; ") + InWords(page);
        // The status column shows the first case that holds, so the order ranks the changes: a
        // file with both filled fields and comments reads "filled in", and "last" remains only
        // when nothing came after the signature.
        std::printf("%s\t%s\tchain %s\t%s\t%s\t%s\t%s\n", base::EncodeUtf8(result.fieldName).c_str(),
                    result.hasValue ? word(result.verdict) : "empty", word(result.chainVerdict),
                    result.modifiedSince                                            ? "modified"
                    : !result.overwrittenSince.empty() || result.otherCommentsSince ? "other values"
                    : std::ranges::any_of(pages, &LaterOnPage::isCovered)           ? "hides"
                    : !result.filledInSince.empty()                                 ? "filled in"
                    : result.commentedSince                                         ? "commented"
                    : !pages.empty()                                                ? "signed again"
                                                                                    : "last",
                    base::EncodeUtf8(result.signer).c_str(), base::EncodeUtf8(result.details).c_str(), seen.c_str());
    }
}
