// Reads any bytes as DER, as a CMS signature, as a time-stamp server's answer, as certificates and as a signed file.

#include "engine/sign/encoding/cms.h"
#include "engine/sign/encoding/der.h"
#include "engine/sign/encoding/time_stamp.h"
#include "engine/sign/reading/validation.h"
#include "platform/crypto/chain.h"

using namespace tavro;

namespace {

void Walk(const DerElement& element, int depth) {
    // Every level of nesting costs a call, so the depth is bounded; otherwise deeply nested input
    // could use up the stack.
    if (depth == 0) return;
    for (const DerElement& child : DerChildren(element)) Walk(child, depth - 1);
}

void ReadMessage(std::string_view bytes) {
    const std::string stamped = AddTimeStampToken(bytes, EncodeDerTlv(kDerSequence, "token"));
    // An empty result means that no token was added. Otherwise the signature value has to be the
    // same as before, and the trap makes any difference a crash that the fuzzer reports.
    if (!stamped.empty() && ExtractSignatureValue(stamped) != ExtractSignatureValue(bytes)) __builtin_trap();

    const crypto::SignedMessage message(bytes);
    // The signed content in two pieces. The results of the checks are not looked at, since
    // arbitrary bytes may well fail them.
    const std::string_view pieces[] = {"signed", "bytes"};
    std::string content;
    message.CryptVerifyDetachedMessageSignature(pieces);
    message.CryptVerifyMessageSignature(content);
    AnswersRequest(content, "digest", "nonce");
    if (const auto signer = message.Signer()) {
        signer->DisplayName();
        signer->Subject();
        CertGetCertificateChain(*signer, message, message.SigningTime(), {});
    }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
    const std::string_view data(reinterpret_cast<const char*>(bytes), size);
    if (const auto element = ReadDerHeader(data)) Walk(*element, 32);
    ReadMessage(data);
    AnswersRequest(data, "digest", "nonce");
    // The token inside an answer is a message too and takes the same way as the whole input.
    if (const auto response = ParseTimeStampResponse(data)) ReadMessage(response->token);
    crypto::ReadCertificates(data);
    // Only input that begins like a PDF goes through the check of signature fields.
    if (data.starts_with("%PDF")) VerifySignatureFields(std::string(data), "", CheckDepth::Pages);
    return 0;
}
