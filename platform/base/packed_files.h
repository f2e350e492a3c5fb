#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <string>
#include <string_view>

// Files that were packed into the program when it was built, by pack_files() of the build.

// Puts a file between two symbols, NAMEBegin and NAMEEnd. At namespace scope, outside any function.
#define EMBED_FILE(NAME, PATH)                                                                                       \
    asm(".section .rodata\n.balign 16\n.globl " #NAME "Begin\n.globl " #NAME "End\n" #NAME "Begin:\n.incbin \"" PATH \
        "\"\n" #NAME "End:\n.previous\n");                                                                           \
    extern "C" const char NAME##Begin[], NAME##End[]

namespace base {

class PackedFiles {
  public:
    PackedFiles(const char* begin, const char* end);

    // A file by the name that it got; empty when there is none. Unpacked when it is first asked for, by whichever
    // thread comes first, and valid as long as this object.
    std::string_view Find(std::string_view name);

  private:
    struct File {
        std::string_view packed;
        uint32_t size = 0;
        std::once_flag unpacking;
        std::string content;
    };
    std::map<std::string_view, File> files_;
};

}  // namespace base
