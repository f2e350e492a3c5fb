/*
 * Cuts a TrueType program down to chosen glyphs in two ways: one keeps the glyph indices and
 * blanks the rest, the other packs the kept glyphs and renumbers them. Both check the font with
 * CanSubset, widen the list with ClosedOverComponents, write glyf and loca through GlyfWriter and
 * end in AssembleSfnt. With stable indices the tables that go by glyph number can be copied; after
 * renumbering, hmtx, cmap, the counts and the references inside composite glyphs are written anew.
 */
#include "engine/fonts/sfnt/truetype_subset.h"

#include <algorithm>

#include "engine/fonts/sfnt/font_rewriting.h"
#include "engine/fonts/sfnt/sfnt_font.h"
#include "engine/fonts/sfnt/sfnt_writer.h"

namespace tavro {

namespace {

constexpr size_t kLocaFormat = 50;  // in the head table

// Each glyph must lie behind the one before it, inside the table.
bool IsLocaSound(const GlyfTables& tables) {
    const unsigned size = tables.longLoca ? 4 : 2;
    base::BigEndianReader reader(tables.loca);
    uint64_t last = 0;
    // Loca has one entry more than there are glyphs, since a glyph ends where the next one starts.
    for (uint32_t i = 0; i <= tables.glyphCount; ++i) {
        // Short entries hold half the offset: a stored 100 means byte 200.
        const uint64_t offset = uint64_t{reader.Uint(size)} * (tables.longLoca ? 1 : 2);
        // Equal offsets pass, as they mark a blank glyph. A loca that ends too early fails.
        if (reader.Short() || offset < last || offset > tables.glyf.size()) return false;
        last = offset;
    }
    return true;
}

// A glyph count of 0 in maxp rules the font out, although SfntFont can then work out a count from
// loca. The size of head is checked because HeadForLongLoca writes two bytes at kLocaFormat.
bool CanSubset(const SfntFont& font) {
    const SfntTables& tables = font.Tables();
    for (const char* tag : {"head", "maxp", "loca", "glyf"}) {
        if (!tables.IsWhole(tag)) return false;
    }
    return tables.IsTrueType() && tables.Table("head").size() >= kLocaFormat + 2 &&
           tables.Reader("maxp", 4).U16() > 0 && IsLocaSound(font.Glyf());
}

uint16_t ComponentAt(std::string_view glyphData, size_t place) {
    return base::BigEndianReader(glyphData, place).U16();
}

// The wanted glyphs with all that they are made of, in ascending order.
std::vector<uint16_t> ClosedOverComponents(const GlyfTables& tables, std::vector<uint16_t> waiting) {
    // The flags keep a glyph from being handled twice, so the loop ends even where composites
    // contain each other. If 7 is made of 3 and 5, asking for {7} gives 0, 3, 5, 7.
    std::vector<bool> used(tables.glyphCount);
    waiting.push_back(0);
    while (!waiting.empty()) {
        const uint16_t glyph = waiting.back();
        waiting.pop_back();
        if (glyph >= tables.glyphCount || used[glyph]) continue;
        used[glyph] = true;
        const std::string_view data = tables.GlyphData(glyph);
        for (size_t place : ComponentPlaces(data)) waiting.push_back(ComponentAt(data, place));
    }
    std::vector<uint16_t> result;
    // Walking the flags sorts the result. SubsetTrueType relies on that order, and glyph 0 comes
    // first, so it is still 0 after renumbering.
    for (uint32_t glyph = 0; glyph < tables.glyphCount; ++glyph) {
        if (used[glyph]) result.push_back(static_cast<uint16_t>(glyph));
    }
    return result;
}

// Call Add once for each glyph in index order, then Finish once for the closing entry of loca.
struct GlyfWriter {
    std::string glyf, loca;

    void Add(std::string_view data) {
        base::AppendBigEndian(loca, static_cast<uint32_t>(glyf.size()), 4);
        glyf += data;
        if (glyf.size() % 2) glyf += '\0';
    }
    void Finish() {
        base::AppendBigEndian(loca, static_cast<uint32_t>(glyf.size()), 4);
        // Comes after the last offset, so loca still calls each glyph blank.
        if (glyf.empty()) glyf.resize(4);  // many readers take an empty table for a missing one
    }
};

std::string Copy(const SfntTables& tables, std::string_view tag) {
    return std::string(tables.Table(tag));
}

// What both kinds of subsets take over as it is, where the font has it.
bool AddCopies(const SfntTables& source, std::initializer_list<std::string_view> tags, std::vector<SfntTable>& tables) {
    // An absent table is no failure, but a cut-off one is. On false, `tables` may already hold
    // some copies, and the callers drop it.
    for (std::string_view tag : tags) {
        if (!source.Has(tag)) continue;
        if (!source.IsWhole(tag)) return false;
        tables.push_back({std::string(tag), Copy(source, tag)});
    }
    return true;
}

// Advance and left side bearing, as a long entry of the hmtx table.
std::string GlyphHorMetrics(const GlyfTables& source, uint16_t glyph) {
    int32_t bearing = 0;
    source.LeftBearing(glyph, bearing);
    std::string entry;
    base::AppendBigEndian(entry, source.AdvanceWidth(glyph), 2);
    // A negative bearing goes in as two's complement: -20 becomes 0xFFEC.
    base::AppendBigEndian(entry, static_cast<uint32_t>(bearing), 2);
    return entry;
}

// GlyfWriter writes offsets of four bytes whatever the source had, so the format in head must say
// long.
std::string HeadForLongLoca(const SfntTables& tables) {
    std::string head = Copy(tables, "head");
    base::StoreBigEndian(head, kLocaFormat, 1, 2);
    return head;
}

}  // namespace

std::string MakeSubsetTag(const std::vector<uint16_t>& glyphs) {
    std::string bytes;
    // Order and repeats count: {3, 5} and {5, 3} give different bytes.
    for (uint16_t glyph : glyphs) base::AppendLittleEndian(bytes, glyph, 2);
    return MakeNameTag(bytes);
}

std::string SubsetTrueType(std::string_view data, const std::vector<uint16_t>& glyphs) {
    const SfntFont font(data);
    if (!CanSubset(font)) return {};
    const GlyfTables& source = font.Glyf();
    const std::vector<uint16_t> kept = ClosedOverComponents(source, glyphs);
    GlyfWriter result;
    auto next = kept.begin();
    for (uint32_t glyph = 0; glyph < source.glyphCount; ++glyph) {
        // `kept` ascends, so one iterator beside the counter is enough. With 0 and 3 kept, 1 and 2
        // get empty data and thus no length in loca.
        const bool isKept = next != kept.end() && *next == glyph;
        result.Add(isKept ? source.GlyphData(glyph) : std::string_view());
        if (isKept) ++next;
    }
    result.Finish();

    const SfntTables& tables = font.Tables();
    std::vector<SfntTable> output{
        {"head", HeadForLongLoca(tables)}, {"glyf", std::move(result.glyf)}, {"loca", std::move(result.loca)}};
    if (!AddCopies(tables, {"hhea", "hmtx", "maxp", "cmap", "cvt ", "fpgm", "prep", "gasp", "post", "OS/2", "name"},
                   output)) {
        return {};
    }
    return AssembleSfnt(tables.Version(), std::move(output));
}

std::string SubsetTrueTypeRenumbered(std::string_view data, const std::vector<uint16_t>& glyphs,
                                     std::vector<uint16_t>& map) {
    map.clear();
    const SfntFont font(data);
    const SfntTables& tables = font.Tables();
    const std::string_view name = tables.Table("name");
    // hhea must reach byte 36, because the new count is stored at 34. Only a name table of format
    // 0 with its six bytes of header is taken.
    if (!CanSubset(font) || !tables.IsWhole("hhea") || !tables.IsWhole("hmtx") || !tables.IsWhole("name") ||
        tables.Table("hhea").size() < 36 || font.Glyf().longMetrics == 0 || name.size() < 6 ||
        base::BigEndianReader(name).U16() != 0) {
        return {};
    }
    const GlyfTables& source = font.Glyf();
    const std::vector<uint16_t> kept = ClosedOverComponents(source, glyphs);
    std::vector<uint16_t> newIndices(source.glyphCount);
    // With 0, 3 and 7 kept, 3 becomes 1 and 7 becomes 2; glyphs that are gone stay at 0.
    for (size_t i = 0; i < kept.size(); ++i) newIndices[kept[i]] = static_cast<uint16_t>(i);

    GlyfWriter result;
    std::string hmtx;
    for (uint16_t glyph : kept) {
        std::string outline(source.GlyphData(glyph));
        for (size_t place : ComponentPlaces(outline)) {
            const uint16_t component = ComponentAt(outline, place);
            // Parts inside the font were kept by the closure, so they have a new index. It takes
            // the same two bytes, which leaves the other places valid.
            if (component < newIndices.size()) base::StoreBigEndian(outline, place, newIndices[component], 2);
        }
        result.Add(outline);
        hmtx += GlyphHorMetrics(source, glyph);
    }
    result.Finish();

    const auto count = static_cast<uint32_t>(kept.size());
    std::string hhea = Copy(tables, "hhea"), maxp = Copy(tables, "maxp"), post = Copy(tables, "post");
    // hmtx now has a long entry for each glyph, so the number of long metrics equals the glyph
    // count.
    base::StoreBigEndian(hhea, 34, count, 2);
    base::StoreBigEndian(maxp, 4, count, 2);
    // Cuts off what follows the header, or fills up with zeros where post is short or absent.
    post.resize(32);
    base::StoreBigEndian(post, 0, 0x00030000, 4);  // without glyph names
    std::vector<SfntTable> output{{"head", HeadForLongLoca(tables)},
                                  {"hhea", std::move(hhea)},
                                  {"maxp", std::move(maxp)},
                                  {"hmtx", std::move(hmtx)},
                                  {"loca", std::move(result.loca)},
                                  {"glyf", std::move(result.glyf)},
                                  {"cmap", PrivateUseCmap(count)},
                                  {"post", std::move(post)},
                                  {"name", RewriteNameTable(name, MakeSubsetTag(glyphs))}};
    if (!AddCopies(tables, {"OS/2", "cvt ", "fpgm", "prep", "gasp"}, output)) return {};
    // Handed over only after the last early return, so those leave the map empty as it was
    // cleared.
    map = std::move(newIndices);
    return AssembleSfnt(tables.Version(), std::move(output));
}

}  // namespace tavro
