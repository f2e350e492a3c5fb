#pragma once

#include <string>

#include "engine/api/signatures.h"
#include "engine/cos/object_source.h"

namespace tavro {

// What the author of a form asks of the signature that goes into a field (ISO 32000-2, 12.7.5.5).
struct SigningTerms {
    std::string subFilter = "adbe.pkcs7.detached";  // the kind of signature
    TSigningTerms forSigner;
    IPtr<IPdfDict> lock;  // null when the signature locks no fields
};
SigningTerms ReadSigningTerms(const ObjectSource& file, const IPtr<IPdfDict>& field);

// The /Reference of a signature dictionary that tells all readers of the locked fields (12.8.2.4).
IPtr<IPdfArray> LockReference(const IPtr<IPdfDict>& lock, const IPtr<IPdfObj>& catalog);

}  // namespace tavro
