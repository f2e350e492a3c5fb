/*
 * Embeds the packed files and finds them by name through one shared, lazily built reader.
 */
#include "engine/data/packed_data.h"

#include "platform/base/packed_files.h"

EMBED_FILE(packedData, PACKED_FILES);

namespace tavro {

std::string_view PackedFile(std::string_view name) {
    static base::PackedFiles files(packedDataBegin, packedDataEnd);
    return files.Find(name);
}

}  // namespace tavro
