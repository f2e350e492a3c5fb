/*
 * Converts the two file formats of Type 1 fonts into one program string with the lengths of its
 * three parts, and undoes the font encryption. A PFB is walked header by header and its data
 * joined; a PFA is cut around its hexadecimal part, which is turned into bytes. The encrypted part
 * stays encrypted in both cases, so a reader has to pass it through the decryption afterwards.
 */
#include <algorithm>

#include "engine/cos/number_format.h"
#include "engine/fonts/type1/type1_font.h"

namespace tavro {

namespace {

// Behind the encrypted part stand 512 zeros; a few of them may be missing.
constexpr size_t kFewestTrailerZeros = 128;

bool IsBlank(char c) {
    return c == '\0' || c == '\t' || c == '\n' || c == '\r' || c == ' ';
}

}  // namespace

// The key stream depends on the cipher bytes, not the plain ones, so decryption must start at the
// first byte even though the leading ones are dropped. A drop beyond the end gives an empty
// string.
std::string Type1Decrypt(std::string_view cipher, uint16_t key, size_t drop) {
    std::string plain(cipher.size(), '\0');
    uint16_t r = key;
    for (size_t i = 0; i < cipher.size(); ++i) {
        const auto c = static_cast<uint8_t>(cipher[i]);
        plain[i] = static_cast<char>(c ^ (r >> 8));
        // The unsigned constants make the product wrap without overflow, and the cast keeps the
        // low 16 bits as the next state.
        r = static_cast<uint16_t>((c + r) * 52845u + 22719u);
    }
    plain.erase(0, drop);
    return plain;
}

std::string DecodeType1Hex(std::string_view text) {
    std::string bytes;
    // Holds the first digit of a pair until its partner comes, -1 between pairs. "4 1" gives 0x41;
    // a digit left over at the end is dropped.
    int high = -1;
    for (char c : text) {
        const int digit = HexDigitValue(c);
        if (digit < 0) continue;
        if (high >= 0) bytes += static_cast<char>(high << 4 | digit);
        high = high < 0 ? digit : -1;
    }
    return bytes;
}

bool PfbToSegments(std::string_view file, Type1Segments& segments) {
    constexpr int kMarker = 0x80, kText = 1, kBinary = 2, kEnd = 3;
    segments = {};
    // Each segment has a marker, a type and four length bytes; the end segment has only the first
    // two, hence the smaller check here.
    for (size_t at = 0; at + 2 <= file.size();) {
        const int type = static_cast<uint8_t>(file[at + 1]);
        if (static_cast<uint8_t>(file[at]) != kMarker || type < kText || type > kEnd) return false;
        if (type == kEnd) break;
        if (at + 6 > file.size()) return false;
        uint32_t length = 0;  // little-endian
        for (size_t i = 0; i < 4; ++i) length |= uint32_t{static_cast<uint8_t>(file[at + 2 + i])} << (8 * i);
        at += 6;
        // Appended before the length is checked, so a truncated segment still leaves its bytes in
        // the program when this fails.
        segments.program += file.substr(at, length);
        if (length > file.size() - at) return false;
        // Text counts towards the first part until binary data has been seen, and towards the
        // trailer after that. Several segments of one kind add up.
        uint32_t& part = type == kBinary         ? segments.length2
                         : segments.length2 == 0 ? segments.length1
                                                 : segments.length3;
        part += length;
        at += length;
    }
    return segments.length1 > 0 && segments.length2 > 0;
}

bool PfaToSegments(std::string_view file, Type1Segments& segments) {
    segments = {};
    const size_t keyword = file.find("eexec");
    if (file.size() < 8 || file[0] != '%' || keyword == file.npos) return false;
    size_t start = keyword + 5;
    while (start < file.size() && IsBlank(file[start])) ++start;
    // Without "cleartomark" the search gives npos, and the end of the file is taken instead.
    size_t end = std::min(file.find("cleartomark", start), file.size());
    size_t zeros = 0, last = end;
    // Walks back over zeros and blanks, counting just the zeros. Too few of them are taken for
    // encrypted data, and the end stays where it was.
    for (; last > start && (file[last - 1] == '0' || IsBlank(file[last - 1])); --last) zeros += file[last - 1] == '0';
    if (zeros >= kFewestTrailerZeros) end = last;
    // The last byte's second digit may be a zero too.
    const std::string_view text = file.substr(start, end - start);
    // If the data ends in "A0", the walk back also took that 0 and left an odd number of digits.
    // One zero is then given back to the encrypted part.
    if (std::count_if(text.begin(), text.end(), [](char c) { return HexDigitValue(c) >= 0; }) % 2 &&
        end < file.size()) {
        end += file[end] == '0';
    }

    segments.program = std::string(file.substr(0, start)) + DecodeType1Hex(file.substr(start, end - start));
    // The first part includes "eexec" and the blanks behind it, so the second begins exactly at
    // the first decoded byte.
    segments.length1 = static_cast<uint32_t>(start);
    segments.length2 = static_cast<uint32_t>(segments.program.size() - start);
    segments.length3 = static_cast<uint32_t>(file.size() - end);
    segments.program += file.substr(end);
    return segments.length1 > 0 && segments.length2 > 0;
}

}  // namespace tavro
