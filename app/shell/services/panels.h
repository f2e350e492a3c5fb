#pragma once

#include <string>
#include <vector>

#include "app/shell/services/service.h"

namespace rireriredor::panels {

// One signature field as validation has found it, in the words that the user reads.
struct ValidationRow {
    std::u16string field, status, signer, chain, time, modified;
};
// For the Digital Signatures panel, which shows them at once, and for as long as the file stays as it is. The summary
// is one sentence.
inline Service<void(const std::u16string& path, const std::u16string& summary, const std::vector<ValidationRow>& rows)>
    RememberSignatureValidation;

}  // namespace rireriredor::panels
