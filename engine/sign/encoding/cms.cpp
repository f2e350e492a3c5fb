/*
 * Finds the first signer of a CMS signature, then either copies out its signature value or builds
 * a new signature with a time stamp token added. Both entry points rely on LocateSignerInfo, which
 * walks down from the outermost SEQUENCE and keeps the chain of elements that it passed.
 * AddTimeStampToken climbs that chain back up to encode it anew. The located elements are views,
 * so the caller's bytes must stay in place until the result is built.
 */
#include "engine/sign/encoding/cms.h"

#include "engine/sign/encoding/der.h"

namespace tavro {
namespace {

constexpr const char* kTimeStampTokenAttribute = "1.2.840.113549.1.9.16.2.14";

struct SignerInfoLocation {
    std::vector<DerElement> path;  // from the ContentInfo down to the SignerInfo
    DerElement signature;
    std::optional<DerElement> unsignedAttrs;
};

std::optional<DerElement> LastChild(const DerElement& parent, DerTag tag) {
    std::optional<DerElement> last;
    for (const DerElement& child : DerChildren(parent)) {
        if (child.tag == tag) last = child;
    }
    return last;
}

std::optional<SignerInfoLocation> LocateSignerInfo(std::string_view cms) {
    const auto contentInfo = ReadDerHeader(cms, kDerSequence);
    if (!contentInfo || !ReadDerHeader(contentInfo->content, kDerOid)) return std::nullopt;
    const auto content = LastChild(*contentInfo, kDerContext0);
    const auto signedData = content ? ReadDerHeader(content->content, kDerSequence) : std::nullopt;
    // The digest algorithms are a SET as well and come earlier, so the last SET is the one with
    // the signers.
    const auto signerInfos = signedData ? LastChild(*signedData, kDerSet) : std::nullopt;
    const auto signerInfo = signerInfos ? ReadDerHeader(signerInfos->content, kDerSequence) : std::nullopt;
    const auto signature = signerInfo ? LastChild(*signerInfo, kDerOctetString) : std::nullopt;
    if (!signature) return std::nullopt;
    // A signature was found, so every step before it succeeded and can be dereferenced.
    return SignerInfoLocation{{*contentInfo, *content, *signedData, *signerInfos, *signerInfo},
                              *signature,
                              LastChild(*signerInfo, kDerContext1)};
}

}  // namespace

std::string ExtractSignatureValue(std::string_view cms) {
    const std::optional<SignerInfoLocation> location = LocateSignerInfo(cms);
    return std::string(location ? location->signature.content : "");
}

std::string AddTimeStampToken(std::string_view cms, std::string_view token) {
    const std::optional<SignerInfoLocation> location = LocateSignerInfo(cms);
    if (!location || token.empty()) return {};
    const auto& [path, signature, older] = *location;
    const std::string attribute =
        EncodeDerTlv(kDerSequence, EncodeDerOid(kTimeStampTokenAttribute) + EncodeDerTlv(kDerSet, token));

    // Every element around the change gets a new length, from the inside out.
    std::string changed = EncodeDerTlv(kDerContext1, std::string(older ? older->content : "") + attribute);
    // Without older attributes this is an empty view at the end of the SignerInfo's content. It
    // must point there, because ReplaceInDerElement takes the offset from its address.
    std::string_view replaced = older ? older->whole : path.back().content.substr(path.back().content.size());
    for (auto around = path.rbegin(); around != path.rend(); ++around) {
        changed = ReplaceInDerElement(*around, replaced, changed);
        // The next element out still holds this one in its old form, so its old bytes are the span
        // to exchange there.
        replaced = around->whole;
    }
    return changed;
}

}  // namespace tavro
