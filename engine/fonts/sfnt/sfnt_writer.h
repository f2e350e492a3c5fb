#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace tavro {

class SfntTables;

struct SfntTable {
    std::string tag;  // four characters
    std::string data;
};

// A complete TrueType or OpenType file, its directory, padding and checksums included.
std::string AssembleSfnt(uint32_t version, std::vector<SfntTable> tables);

// Empty when they lie over each other so often that the copies would be far larger than the file.
std::vector<SfntTable> CopyTables(const SfntTables& font);

// One font of a collection as a file of its own. What is no collection comes back as it is; empty when there is no such
// font.
std::string FontOfCollection(std::string data, uint32_t index);

}  // namespace tavro
