/*
 * Finds a CMap's text in the packed data under the "cmap/" prefix.
 */
#include "engine/data/predefined_cmaps.h"

#include <string>

#include "engine/data/packed_data.h"

namespace tavro {

std::string_view LoadPredefinedCMapText(std::string_view name) {
    return PackedFile("cmap/" + std::string(name));
}

}  // namespace tavro
