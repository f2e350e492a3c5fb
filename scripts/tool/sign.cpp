#include <cstdio>

#include "engine/api/signatures.h"
#include "opened_file.h"
#include "verbs.h"

using namespace tavro;

void Sign(Arguments arguments) {
    const OpenedFile file(arguments[0], nullptr);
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

void Verify(Arguments arguments) {
    const auto results =
        pdfVerifySignatures(base::DecodeUtf8(arguments[0]).c_str(), arguments.size() > 1 ? arguments[1] : nullptr);
    if (!results) throw ToolError("the file cannot be opened");
    const auto word = [](Verdict verdict) {
        return verdict == Verdict::Valid ? "valid" : verdict == Verdict::Invalid ? "invalid" : "unknown";
    };
    for (const SignatureCheckResult& result : *results) {
        std::printf("%s\t%s\tchain %s\t%s\t%s\t%s\n", base::EncodeUtf8(result.fieldName).c_str(),
                    result.hasValue ? word(result.verdict) : "empty", word(result.chainVerdict),
                    result.modifiedSince                                            ? "modified"
                    : !result.overwrittenSince.empty() || result.otherCommentsSince ? "other values"
                    : !result.filledInSince.empty()                                 ? "filled in"
                    : result.commentedSince                                         ? "commented"
                                                                                    : "last",
                    base::EncodeUtf8(result.signer).c_str(), base::EncodeUtf8(result.details).c_str());
    }
}
