#include "engine/data/packed_data.h"

#include <zlib.h>

#include <functional>
#include <map>
#include <mutex>
#include <string>

#include "platform/base/byte_order.h"

asm(R"(
    .section .rodata
    .balign 16
    .globl packedDataBegin
    .globl packedDataEnd
packedDataBegin:
    .incbin ")" PACKED_DATA_FILE R"("
packedDataEnd:
    .previous
)");

extern "C" const char packedDataBegin[], packedDataEnd[];

namespace tavro {
namespace {

struct File {
    std::string_view packed;
    uint32_t size = 0;
    std::once_flag unpacking;
    std::string content;
};

std::map<std::string_view, File> ReadFiles() {
    std::map<std::string_view, File> files;
    const std::string_view data(packedDataBegin, static_cast<size_t>(packedDataEnd - packedDataBegin));
    base::BigEndianReader reader(data);
    for (uint32_t left = reader.U32(); left > 0; --left) {
        File& file = files[reader.Bytes(reader.U8())];
        file.size = reader.U32();
        file.packed = reader.Bytes(reader.U32());
    }
    return files;
}

void Unpack(File& file) {
    file.content.resize(file.size);
    uLongf size = file.size;
    uncompress(reinterpret_cast<Bytef*>(file.content.data()), &size, reinterpret_cast<const Bytef*>(file.packed.data()),
               file.packed.size());
}

}  // namespace

std::string_view PackedFile(std::string_view name) {
    static std::map<std::string_view, File> files = ReadFiles();
    const auto found = files.find(name);
    if (found == files.end()) return {};
    std::call_once(found->second.unpacking, Unpack, std::ref(found->second));
    return found->second.content;
}

}  // namespace tavro
