#pragma once

#include <optional>
#include <vector>

#include "engine/api/signatures.h"

namespace rireriredor::protect {

// A save can leave signatures valid, and whoever validates them is told all the same that the document was changed.
using SpoiledSignatures = std::vector<tavro::SpoiledSignature>;
// Finds the signatures that a save would spoil so; nothing when the user does not want to wait for it.
std::optional<SpoiledSignatures> FindSpoiledSignatures(tavro::Handle document, const tavro::TSigning& signing);
// Asks where there are any, and once for the same. False when the user does not want that.
bool ConfirmSpoiledSignatures(const SpoiledSignatures& spoiled, const char16_t* title);

}  // namespace rireriredor::protect
