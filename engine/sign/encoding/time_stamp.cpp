/*
 * Obtains a time stamp token for a digest and checks it before handing it out. FetchTimeStampToken
 * leads through the steps: it makes a nonce, builds and posts the query, parses the answer,
 * verifies the token's signature, and compares the signed content with what was asked. Parsing and
 * comparing report failure by their return values, which FetchTimeStampToken turns into
 * exceptions. The same digest and nonce must go into the request and the comparison, or a good
 * answer is refused.
 */
#include "engine/sign/encoding/time_stamp.h"

#include <algorithm>
#include <stdexcept>

#include "engine/cos/security.h"
#include "engine/sign/encoding/der.h"
#include "platform/base/byte_order.h"
#include "platform/crypto/signed_message.h"
#include "platform/http/http.h"

namespace tavro {
namespace {

constexpr const char* kSha256 = "2.16.840.1.101.3.4.2.1";
constexpr uint32_t kGrantedWithModifications = 1;

std::string NewNonce() {
    std::string nonce = RandomBytes16().substr(0, 8);
    // The first octet ends up between 40 and 7F: 00 becomes 40, and FF becomes 7F. With the top
    // bit clear, no zero is put in front; as it is not zero itself, a server that encodes the
    // number anew has nothing to strip. AnswersRequest can therefore compare octets.
    nonce[0] = static_cast<char>((nonce[0] & 0x3F) | 0x40);  // so that the integer has only one encoding
    return nonce;
}

std::string SendTimeStampRequest(const std::string& url, std::string query, const std::function<bool()>& isCancelled) {
    constexpr int kHttpOk = 200;
    http::Response response = http::Post({.url = url,
                                          .contentType = "application/timestamp-query",
                                          .body = std::move(query),
                                          .userAgent = "TavroPDF-TSA/1.0",
                                          .isCancelled = isCancelled});
    // A failed transfer is told apart from an answer with another status than 200, so that the
    // first can pass on its cause.
    if (!response.error.empty()) throw std::runtime_error("No time stamp from " + url + ": " + response.error);
    if (response.status != kHttpOk) throw std::runtime_error("No time stamps are to be had from " + url);
    return std::move(response.body);
}

}  // namespace

// RFC 3161, 2.4.1
std::string BuildTimeStampRequest(std::string_view digest, std::string_view nonce) {
    const std::string algorithm = EncodeDerTlv(kDerSequence, EncodeDerOid(kSha256) + EncodeDerTlv(kDerNull, ""));
    const std::string imprint = EncodeDerTlv(kDerSequence, algorithm + EncodeDerTlv(kDerOctetString, digest));
    // The order of the members is fixed by the standard: version 1, imprint, nonce, and the wish
    // for the certificate. DER writes true as FF.
    return EncodeDerTlv(kDerSequence, EncodeDerInteger("\1") + imprint +
                                          (nonce.empty() ? "" : EncodeDerInteger(nonce)) +
                                          EncodeDerTlv(kDerBoolean, "\xFF"));
}

// RFC 3161, 2.4.2
std::optional<TimeStampResponse> ParseTimeStampResponse(std::string_view response) {
    const auto whole = ReadDerHeader(response, kDerSequence);
    const std::vector<DerElement> members = whole ? DerChildren(*whole) : std::vector<DerElement>();
    // The status and the token are both SEQUENCEs, and the token may be absent after a refusal.
    if (members.empty() || std::ranges::any_of(members, [](const DerElement& m) { return m.tag != kDerSequence; })) {
        return std::nullopt;
    }
    const auto status = ReadDerHeader(members[0].content, kDerInteger);
    // Up to four octets fit the result. They are read as unsigned, so a negative status such as FF
    // becomes 255 and does not pass for a grant.
    if (!status || status->content.empty() || status->content.size() > sizeof(uint32_t)) return std::nullopt;
    return TimeStampResponse{base::BigEndianReader(status->content).Uint(static_cast<unsigned>(status->content.size())),
                             std::string(members.size() > 1 ? members[1].whole : "")};
}

bool AnswersRequest(std::string_view info, std::string_view digest, std::string_view nonce) {
    // After version, policy, imprint, serial number and time, the nonce is the only integer.
    constexpr size_t kImprint = 2, kFixedMembers = 5;
    const auto whole = ReadDerHeader(info, kDerSequence);
    const std::vector<DerElement> members = whole ? DerChildren(*whole) : std::vector<DerElement>();
    if (members.size() < kFixedMembers) return false;
    const std::vector<DerElement> imprint = DerChildren(members[kImprint]);
    // The algorithm is compared by its start, because the NULL parameters after the identifier may
    // be left out by the server.
    if (imprint.size() != 2 || !imprint[0].content.starts_with(EncodeDerOid(kSha256)) || imprint[1].content != digest) {
        return false;
    }
    // The search begins after the fixed members, since a serial number that happens to equal the
    // nonce must not count. If a nonce was sent and none came back, the range holds no match and
    // the answer is refused.
    return nonce.empty() || std::any_of(members.begin() + kFixedMembers, members.end(), [&](const DerElement& member) {
               return member.whole == EncodeDerInteger(nonce);
           });
}

std::string FetchTimeStampToken(const std::string& url, std::string_view digest,
                                const std::function<bool()>& isCancelled) {
    const std::string nonce = NewNonce();
    // The answer's bytes are gone after this statement. The parsed response keeps its own copy of
    // the token, header included.
    const auto response =
        ParseTimeStampResponse(SendTimeStampRequest(url, BuildTimeStampRequest(digest, nonce), isCancelled));
    if (!response) throw std::runtime_error("The server's answer is no time stamp");
    if (response->status > kGrantedWithModifications || response->token.empty())
        throw std::runtime_error("The time stamp server refused the request. Try again later, or choose another one");
    std::string info;
    // On success, info holds the content that was signed. The comparison below uses this and not
    // the unsigned wrapping of the answer.
    if (crypto::SignedMessage(response->token).CryptVerifyMessageSignature(info) != crypto::MessageError::None) {
        throw std::runtime_error("The server's signature on the time stamp is not valid");
    }
    // A valid signature does not tell what was stamped. Without this check, a token for another
    // digest or for an earlier request would be accepted.
    if (!AnswersRequest(info, digest, nonce))
        throw std::runtime_error("The server stamped something else than it was sent");
    return response->token;
}

}  // namespace tavro
