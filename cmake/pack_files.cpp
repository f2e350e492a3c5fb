// pack_files MANIFEST OUT: packs the files that the manifest names (a name, a tab and a path on each line) into one.
//
// The result begins with the size of a list, so that finding a file touches no other. For each file the list has the
// length of its name (one byte), the name, the size of its content and the size of its packed content. The contents
// follow, each a zlib stream by itself. Numbers have four bytes, the highest first. Where the two sizes are equal the
// content is stored as it is.

#include <zlib.h>

#include <cstdint>
#include <fstream>
#include <iostream>
#include <iterator>
#include <string>

namespace {

std::string Number(size_t value) {
    std::string bytes;
    for (int shift = 24; shift >= 0; shift -= 8) bytes.push_back(static_cast<char>(value >> shift));
    return bytes;
}

std::string Pack(const std::string& content) {
    std::string packed(compressBound(content.size()), '\0');
    uLongf size = packed.size();
    if (compress2(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(content.data()),
                  content.size(), Z_BEST_COMPRESSION) != Z_OK) {
        return {};
    }
    packed.resize(size);
    return packed.size() < content.size() ? packed : content;
}

// A page needs a few glyphs of a font. Unpacking all of it would take longer than drawing the page.
bool IsReadInPlace(const std::string& path) {
    return path.ends_with(".ttf");
}

int Fail(const std::string& what) {
    std::cerr << "pack_files: " << what << "\n";
    return 1;
}

}  // namespace

int main(int count, char** arguments) {
    if (count != 3) return Fail("usage: pack_files MANIFEST OUT");
    std::ifstream manifest(arguments[1]);
    std::string list, contents, line;
    while (std::getline(manifest, line)) {
        const size_t tab = line.find('\t');
        if (tab == std::string::npos || tab > 255) return Fail("no name in: " + line);
        std::ifstream file(line.substr(tab + 1), std::ios::binary);
        const std::string content{std::istreambuf_iterator<char>(file), {}};
        const std::string packed = IsReadInPlace(line) ? content : Pack(content);
        if (!file || content.empty() || packed.empty()) return Fail("cannot pack " + line.substr(tab + 1));
        list += static_cast<char>(tab) + line.substr(0, tab) + Number(content.size()) + Number(packed.size());
        contents += packed;
    }
    std::ofstream out(arguments[2], std::ios::binary);
    out << Number(list.size()) << list << contents;
    out.close();
    return out && !list.empty() ? 0 : Fail(std::string("cannot write ") + arguments[2]);
}
