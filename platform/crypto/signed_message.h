#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/crypto/digest.h"
#include "platform/crypto/digital_id.h"

struct CMS_ContentInfo_st;

// CMS SignedData (RFC 5652).
namespace crypto {

enum class MessageKind {
    Plain,  // with the present time
    Cades   // names the signer's certificate among what is signed, and leaves the time to the document (EN 319 142-1)
};
// A detached signature over what the digest has taken, in DER, with all certificates of the ID. Empty on failure, and
// when what was made does not verify.
std::string CryptSignMessage(const DigitalId& id, const Digest& data, MessageKind kind = MessageKind::Plain);

// Whether documents can be signed with the kind of key that an ID has.
bool CanSign(const DigitalId& id);

enum class MessageError { None, HashValue, WeakDigest, UnknownAlgorithm, BadSignature, BadEncoding, NoSigner };
const char* Explanation(MessageError error);  // a sentence for the user

// A message from outside. Where it has several signers, the first one is meant.
class SignedMessage {
  public:
    explicit SignedMessage(std::string_view bytes);  // what follows the message is passed over

    // Whether the signature is the signer's, and over these very bytes. Whether the signer is to be trusted is another
    // question (chain.h).
    MessageError CryptVerifyDetachedMessageSignature(std::span<const std::string_view> pieces) const;
    // Verifies a message that holds its content.
    MessageError CryptVerifyMessageSignature(std::string& content) const;

    bool RestsOnSha1() const;  // which is no longer considered safe, and which all older documents have
    std::optional<Certificate> Signer() const;
    std::vector<Certificate> Certificates() const;
    std::optional<int64_t> SigningTime() const;  // as the signer claims it, in seconds since 1970

    CMS_ContentInfo_st* Native() const { return native_.get(); }  // null when the bytes are no such message

  private:
    std::shared_ptr<CMS_ContentInfo_st> native_;
};

}  // namespace crypto
