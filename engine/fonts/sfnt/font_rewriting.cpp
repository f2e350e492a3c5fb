/*
 * Rewrites the name and cmap tables of a TrueType program and puts the program together again
 * around the new table. ReplaceNameTable and ReplaceCmapTable look at the old table, build a new
 * one as a byte string and hand it to WithTable, which swaps it in. When there is nothing to
 * change, or the table or program does not allow it, the bytes come back unaltered, so callers
 * need no error path. The other functions read names and encodings or make the parts.
 */
#include "engine/fonts/sfnt/font_rewriting.h"

#include <algorithm>
#include <map>
#include <tuple>
#include <vector>

#include "engine/fonts/sfnt/sfnt_font.h"
#include "engine/fonts/sfnt/sfnt_writer.h"

namespace tavro {
namespace {

constexpr uint32_t kWindows = 3, kMacintosh = 1, kEnglishUs = 0x0409;

bool IsOneOf(uint32_t value, std::initializer_list<uint32_t> list) {
    return std::find(list.begin(), list.end(), value) != list.end();
}

void AppendWords(std::string& target, std::initializer_list<size_t> words) {
    for (size_t word : words) base::AppendBigEndian(target, static_cast<uint32_t>(word), 2);
}

// Only a program that holds all that its directory promises is put together again.
std::string WithTable(std::string_view font, SfntTable replacement) {
    const SfntTables source(font);
    if (font.starts_with("ttcf") || !source.Has("head") || !source.IsWhole()) return std::string(font);
    std::vector<SfntTable> tables = CopyTables(source);
    if (tables.empty()) return std::string(font);
    // The old table goes first, so that the directory does not list the same tag twice.
    std::erase_if(tables, [&](const SfntTable& table) { return table.tag == replacement.tag; });
    tables.push_back(std::move(replacement));
    return AssembleSfnt(source.Version(), std::move(tables));
}

// Format 4 with one segment of private codes: they reach the listed glyphs or, without a list, the first ones.
std::string PrivateUseSubtable(uint32_t firstCode, uint32_t count, const std::vector<uint32_t>& glyphs) {
    const uint32_t first = kPrivateUseCodes + firstCode;
    std::string table;
    // The length is 32 bytes of fixed parts plus two for each listed glyph. The 4 after the
    // language is twice the number of segments: the private codes and the closing 0xFFFF that the
    // format demands.
    AppendWords(table, {4, 32 + 2 * glyphs.size(), 0, 4, 4, 1, 0});
    AppendWords(table, {first + count - 1, 0xFFFF, 0, first, 0xFFFF});
    // Without a list the delta takes the first code to glyph 0: for 0xF000 it is 0x1000, and
    // 0xF005 wraps round to 5. With a list the delta is 0, and the offset of 4 bytes, counted from
    // its own place, skips the second offset and lands on the list. The closing segment's delta of
    // 1 takes 0xFFFF to glyph 0.
    AppendWords(table, {glyphs.empty() ? 0x10000 - first : 0, 1, glyphs.empty() ? 0u : 4u, 0});
    for (uint32_t glyph : glyphs) AppendWords(table, {glyph});
    return table;
}

// Empty when no code has a glyph.
std::string PrivateUseSubtable(const std::vector<CmapSubtable>& encodings) {
    std::vector<uint32_t> glyphs(256);
    for (uint32_t code = 0; code < glyphs.size(); ++code) {
        for (const CmapSubtable& encoding : encodings) {
            // The first encoding that knows a code wins; later ones fill in what is still 0.
            if (glyphs[code] == 0) glyphs[code] = encoding.LookupCmap(code);
        }
    }
    while (!glyphs.empty() && glyphs.back() == 0) glyphs.pop_back();
    if (glyphs.empty()) return {};
    // Codes without a glyph are cut off at both ends, while gaps between stay as 0. If codes 32 to
    // 126 have glyphs, the segment runs from 0xF020 to 0xF07E with 95 entries.
    const auto first = std::find_if(glyphs.begin(), glyphs.end(), [](uint32_t glyph) { return glyph != 0; });
    const auto firstCode = static_cast<uint32_t>(first - glyphs.begin());
    glyphs.erase(glyphs.begin(), first);
    return PrivateUseSubtable(firstCode, static_cast<uint32_t>(glyphs.size()), glyphs);
}

std::string CmapWithWindowsSubtable(const std::vector<CmapSubtable>& encodings, const std::string& subtable) {
    // Places count from the start of the table: 4 bytes of header and 8 for each record, the new
    // one included. With one old encoding the subtables begin at 20.
    const size_t start = 4 + 8 * (encodings.size() + 1);
    std::vector<std::tuple<uint32_t, uint32_t, size_t>> records;  // platform, encoding, place
    std::map<const char*, size_t> places;                         // encodings may share a subtable
    std::string subtables;
    for (const CmapSubtable& encoding : encodings) {
        // Encodings that share a subtable have the same data pointer, so its bytes are copied once
        // and both records point there.
        const auto [place, isNew] = places.try_emplace(encoding.Bytes().data(), start + subtables.size());
        if (isNew) subtables += encoding.Bytes();
        records.emplace_back(encoding.Platform(), encoding.Encoding(), place->second);
    }
    records.emplace_back(kWindows, 1, start + subtables.size());
    // The format wants its records in order of platform and encoding. The new subtable may still
    // stand last, as records find it by its place.
    std::sort(records.begin(), records.end());
    std::string cmap;
    AppendWords(cmap, {0, records.size()});
    for (const auto& [platform, encoding, place] : records) {
        AppendWords(cmap, {platform, encoding, place >> 16, place});
    }
    return cmap + subtables + subtable;
}

}  // namespace

std::string MakeNameTag(std::string_view bytes) {
    uint32_t hash = 0x811C9DC5;
    // Equal bytes give equal tags, and the order of the bytes counts. Different bytes can still
    // meet in the same tag.
    for (char byte : bytes) hash = (hash ^ static_cast<uint8_t>(byte)) * 0x01000193;
    std::string tag;
    for (int i = 0; i < 6; ++i, hash = hash / 26 + 7) tag += static_cast<char>('A' + hash % 26);
    return tag;
}

std::string RewriteNameTable(std::string_view name, std::string_view tag) {
    constexpr uint32_t kFamily = 1, kStyle = 2, kUniqueId = 3, kFullName = 4, kPostScriptName = 6;
    base::BigEndianReader reader(name);
    // Other formats carry more after the records, which this rewriting would lose.
    if (reader.U16() != 0) return std::string(name);
    const uint32_t count = reader.U16(), strings = reader.U16();
    std::string records, storage;
    for (uint32_t i = 0; i < count; ++i) {
        const uint32_t platform = reader.U16(), encoding = reader.U16(), language = reader.U16(), id = reader.U16();
        const uint32_t length = reader.U16(), offset = reader.U16();
        const std::string_view text = base::BigEndianReader(name, uint64_t{strings} + offset).Bytes(length);
        if (reader.Short() || text.size() != length) return std::string(name);
        const bool isWindows = platform == kWindows && encoding == 1 && language == kEnglishUs;
        const bool isMac = platform == kMacintosh && encoding == 0 && language == 0;
        if ((!isWindows && !isMac) || !IsOneOf(id, {kFamily, kStyle, kUniqueId, kFullName, kPostScriptName})) continue;

        const size_t start = storage.size();
        if (IsOneOf(id, {kFamily, kFullName, kPostScriptName})) {
            // Windows strings have two bytes per character and Macintosh ones a single byte, so a
            // tag of six letters with its plus sign adds 14 or 7 bytes.
            for (char c : std::string(tag) + '+')
                base::AppendBigEndian(storage, static_cast<uint8_t>(c), isMac ? 1 : 2);
        }
        storage += text;
        // Lengths and offsets in the records are 16 bits wide. A storage that outgrows them gives
        // the old table back rather than a damaged one.
        if (storage.size() > 0xFFFF) return std::string(name);
        for (uint32_t value : {platform, encoding, language, id, static_cast<uint32_t>(storage.size() - start),
                               static_cast<uint32_t>(start)}) {
            base::AppendBigEndian(records, value, 2);
        }
    }
    if (records.empty()) return std::string(name);
    std::string result;
    // Format, number of records of 12 bytes, and where the strings begin: 8 records take 96 bytes,
    // so the strings start at 102.
    for (size_t value : {size_t{0}, records.size() / 12, 6 + records.size()}) {
        base::AppendBigEndian(result, static_cast<uint32_t>(value), 2);
    }
    return result + records + storage;
}

std::string ReplaceNameTable(std::string_view font, std::string_view tag) {
    const std::string_view name = SfntTables(font).Table("name");
    std::string tagged = RewriteNameTable(name, tag);
    return tagged == name ? std::string(font) : WithTable(font, {"name", std::move(tagged)});
}

std::string SfntFamilyName(std::string_view font) {
    const std::string_view name = SfntTables(font).Table("name");
    base::BigEndianReader reader(name, 2);
    const uint32_t count = reader.U16(), strings = reader.U16();
    std::string family;
    for (uint32_t i = 0; i < count && !reader.Short(); ++i) {
        const uint32_t platform = reader.U16();
        reader.Skip(4);
        const uint32_t id = reader.U16(), length = reader.U16(), offset = reader.U16();
        const std::string_view text = base::BigEndianReader(name, uint64_t{strings} + offset).Bytes(length);
        if (id != 1 || text.empty()) continue;
        // A Macintosh name is kept for the time being; the first Windows name, of whatever
        // language, replaces it and ends the search.
        if (platform == kMacintosh && family.empty()) family = text;
        if (platform != kWindows) continue;
        family.clear();
        // Characters are two bytes with the high one first, so the odd places hold the low bytes:
        // 00 41 00 72 gives "Ar".
        for (size_t at = 1; at < text.size(); at += 2) family += text[at];
        break;
    }
    return family;
}

bool SelectMsCmapSubtable(std::string_view font) {
    const std::vector<CmapSubtable> encodings = ReadCmapTable(SfntTables(font).Table("cmap"));
    return std::any_of(encodings.begin(), encodings.end(),
                       [](const CmapSubtable& each) { return each.Platform() == kWindows && each.IsUnicode(); });
}

std::string ReplaceCmapTable(std::string_view font) {
    const SfntTables tables(font);
    const uint32_t glyphCount = tables.Reader("maxp", 4).U16();
    // This also keeps PrivateUseCmap from being called with no glyphs, for which its segment would
    // end before it starts.
    if (glyphCount == 0) return std::string(font);
    if (!tables.Has("cmap")) return WithTable(font, {"cmap", PrivateUseCmap(glyphCount)});
    const std::vector<CmapSubtable> encodings = ReadCmapTable(tables.Table("cmap"));
    const bool hasWindows = std::any_of(encodings.begin(), encodings.end(),
                                        [](const CmapSubtable& each) { return each.Platform() == kWindows; });
    // Any Windows encoding, Unicode or not, leaves the program as it is. So does a cmap in which
    // none of the first 256 codes has a glyph.
    const std::string subtable = hasWindows ? std::string() : PrivateUseSubtable(encodings);
    if (subtable.empty()) return std::string(font);
    return WithTable(font, {"cmap", CmapWithWindowsSubtable(encodings, subtable)});
}

std::string PrivateUseCmap(uint32_t glyphCount) {
    constexpr uint32_t kMostGlyphs = 224;
    // The codes end at 0xF0DF at the latest, and sooner in a font with fewer than 224 glyphs.
    return CmapWithWindowsSubtable({}, PrivateUseSubtable(0, std::min(glyphCount, kMostGlyphs), {}));
}

}  // namespace tavro
