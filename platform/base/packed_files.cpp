/*
 * Serves files from one packed block, unpacking them with zlib on first use.
 */
#include "platform/base/packed_files.h"

#include <zlib.h>

#include "platform/base/byte_order.h"

namespace base {

// The block starts with the length of its list. Each entry holds a name, the full size and the
// packed size; the data follows the list in the same order.
PackedFiles::PackedFiles(const char* begin, const char* end) {
    BigEndianReader contents(std::string_view(begin, static_cast<size_t>(end - begin)));
    for (BigEndianReader list(contents.Bytes(contents.U32())); !list.AtEnd();) {
        File& file = files_[list.Bytes(list.U8())];
        file.size = list.U32();
        file.packed = contents.Bytes(list.U32());
    }
}

std::string_view PackedFiles::Find(std::string_view name) {
    const auto found = files_.find(name);
    if (found == files_.end()) return {};
    File& file = found->second;
    // Equal sizes mean that the file was stored as it is.
    if (file.packed.size() == file.size) return file.packed;
    std::call_once(file.unpacking, [&file] {
        file.content.resize(file.size);
        uLongf size = file.size;
        uncompress(reinterpret_cast<Bytef*>(file.content.data()), &size,
                   reinterpret_cast<const Bytef*>(file.packed.data()), file.packed.size());
    });
    return file.content;
}

}  // namespace base
