/*
 * Copies the entries of a signature dictionary into a flat record, following references on the
 * way, and tells whether that record holds a value at all. It passes no verdict: an odd entry is
 * stored as a fallback number, which the validation can then refuse.
 */
#include "engine/sign/reading/signature_info.h"

#include <algorithm>

#include "engine/document/values/pdf_text.h"

namespace tavro {

TSigFieldInfo ReadSignatureDictionary(const ObjectSource& source, const IPtr<IPdfDict>& signature) {
    const auto text = [&](const char* key) { return PdfTextToWide(GetStringBytes(source.ResolveKey(signature, key))); };
    const auto integer = [&](const char* key, int32_t fallback) {
        return static_cast<int32_t>(source.IntKey(signature, key, fallback));
    };
    TSigFieldInfo info;
    info.Filter = source.NameKey(signature, "Filter");
    info.SubFilter = source.NameKey(signature, "SubFilter");
    info.PropAuthType = source.NameKey(signature, "Prop_AuthType");
    info.Name = text("Name");
    info.Reason = text("Reason");
    info.Location = text("Location");
    info.ContactInfo = text("ContactInfo");
    info.SigningTime = text("M");
    info.Contents = GetStringBytes(source.ResolveKey(signature, "Contents"));
    // A negative revision of whatever size becomes -1, the same as a missing /R.
    info.Revision = std::max(integer("R", -1), -1);
    info.Version = integer("V", 0);
    info.PropAuthTime = integer("Prop_AuthTime", 0);

    const IPtr<IPdfArray> chain = source.ResolveKeyArray(signature, "Cert");
    info.Cert = GetStringBytes(source.Resolve(chain ? chain->Get(0) : signature->Get("Cert")));
    const IPtr<IPdfArray> range = source.ResolveKeyArray(signature, "ByteRange");
    // A /ByteRange entry that is no integer becomes a number that no range can have.
    for (uint32_t i = 0; range && i < range->Size(); ++i)
        info.ByteRange.push_back(GetIntOr(source.Resolve(range->Get(i)), -1));
    const IPtr<IPdfArray> changes = source.ResolveKeyArray(signature, "Changes");
    // The record's places bound the loop, not the array, so surplus entries are dropped.
    for (uint32_t i = 0; changes && i < info.Changes.size(); ++i) {
        info.Changes[i] = static_cast<int32_t>(GetIntOr(source.Resolve(changes->Get(i)), 0));
    }
    return info;
}

// Sixteen bytes or fewer, or nothing but zero bytes, count as no value. A range of six numbers
// passes here, but PiecesOf wants exactly four, so such a field is reported as invalid and not as
// unsigned.
bool HasSignatureValue(const TSigFieldInfo& info) {
    constexpr size_t kShortestValue = 17;
    return info.ByteRange.size() >= 4 && info.Contents.size() >= kShortestValue &&
           info.Contents.find_first_not_of('\0') != std::string::npos;
}

}  // namespace tavro
