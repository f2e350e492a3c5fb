#pragma once

#include <string>
#include <vector>

#include "engine/api/signatures.h"

// What came to a document after a signature, in sentences.
namespace rireriredor::protect {

// What has changed since a signature that holds, with all those of its file. What came is named with its page, and what
// it covers with the covered words: whoever reads these knows whether honest people did it.
std::u16string ChangesSince(const tavro::SignatureCheckResult& signature,
                            const std::vector<tavro::SignatureCheckResult>& all);

// "Place, date" in quotation marks, or what else it was.
std::u16string CoveredWords(const std::u16string& words);

// A list of names, no more of them than one can take in.
std::u16string Listed(const std::vector<std::u16string>& names);

}  // namespace rireriredor::protect
