#pragma once

#include <string>
#include <string_view>

// Changes to a finished CMS signature (RFC 5652). Both concern its first signer, pass over what follows the signature,
// and answer with nothing when it cannot be read.
namespace tavro {

// The signer's signature value, which a signature time stamp covers.
std::string ExtractSignatureValue(std::string_view cms);
// The signature with the token as its last unsigned attribute (RFC 3161, appendix A).
std::string AddTimeStampToken(std::string_view cms, std::string_view token);

}  // namespace tavro
