#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/api/signatures.h"

namespace tavro {

// Checks every signature field of a file against the file's bytes. Nothing when they cannot be opened.
std::optional<std::vector<SignatureCheckResult>> VerifySignatureFields(std::string bytes, const std::string& password,
                                                                       CheckDepth depth);

}  // namespace tavro
