/*
 * Reads the table directory of an SFNT file and answers questions about its glyphs: outlines,
 * names and the glyph for a code. SfntTables finds the tables and hands them out as views;
 * SfntFont gathers the sizes, counts and cmaps from them when it is built. A valid CFF table takes
 * precedence over glyf and post for outlines and names. The names in post are read only when one
 * is first asked for.
 */
#include "engine/fonts/sfnt_font.h"

#include <algorithm>

#include "engine/fonts/cff_font.h"
#include "engine/fonts/glyph_encodings.h"

namespace tavro {

namespace {

constexpr uint32_t kCollection = 0x74746366;  // "ttcf"
constexpr uint32_t kMaxTables = 256;
constexpr uint32_t kHeadMagic = 0x5F0F3CF5;

// Tags are compared as numbers: "glyf" is 0x676C7966.
uint32_t TagValue(std::string_view tag) {
    return base::BigEndianReader(tag).U32();
}

// How well an encoding serves for any character.
int CmapRank(const CmapSubtable& cmap) {
    // Windows tables for full Unicode come before those for its first 65536 characters, and Mac
    // Roman comes near the end. A table of rank 0 can still be chosen if there is no better one.
    if (cmap.Platform() == 3 && cmap.Encoding() == 10) return 5;
    if (cmap.Platform() == 3 && cmap.Encoding() == 1) return 4;
    if (cmap.Platform() == 0) return 3;
    if (cmap.IsSymbol()) return 2;
    return cmap.Platform() == 1 && cmap.Encoding() == 0 ? 1 : 0;
}

}  // namespace

SfntTables::SfntTables(std::string_view data, uint32_t collectionIndex) : data_(data) {
    base::BigEndianReader reader(data);
    version_ = reader.U32();
    if (version_ == kCollection) {
        // The offsets of the fonts start at byte 12, four bytes each, so font 2 has its own at 20.
        // The sum is made in 64 bits so that a large index can't wrap.
        reader.Seek(12 + uint64_t{4} * collectionIndex);
        reader.Seek(reader.U32());
        version_ = reader.U32();
    }
    const uint32_t count = std::min<uint32_t>(reader.U16(), kMaxTables);
    reader.Skip(6);
    for (uint32_t i = 0; i < count; ++i) {
        const uint32_t tag = reader.U32();
        reader.Skip(4);
        const uint32_t offset = reader.U32(), length = reader.U32();
        // A directory that ends early keeps the records read so far.
        if (reader.Short()) break;
        // Find returns only records that start inside the data. Table and IsWhole depend on it:
        // substr would throw on a larger offset, and the subtraction would wrap.
        if (offset < data.size()) records_.push_back({tag, offset, length});
    }
}

const SfntTables::Record* SfntTables::Find(std::string_view tag) const {
    const uint32_t value = TagValue(tag);
    // Of records with the same tag the first counts.
    const auto found = std::find_if(records_.begin(), records_.end(), [&](const Record& r) { return r.tag == value; });
    return found == records_.end() ? nullptr : &*found;
}

std::string_view SfntTables::Table(std::string_view tag) const {
    const Record* record = Find(tag);
    // A table that runs past the end is cut there. With 1000 bytes of data, offset 900 and length
    // 200, this gives 100 bytes and IsWhole says false.
    return record ? data_.substr(record->offset, record->length) : std::string_view();
}

bool SfntTables::IsWhole(std::string_view tag) const {
    const Record* record = Find(tag);
    return record && record->length <= data_.size() - record->offset;
}

SfntFont::SfntFont(std::string_view data, uint32_t collectionIndex) : tables_(data, collectionIndex) {
    base::BigEndianReader head = tables_.Reader("head", 12);
    // A head table too short to hold the number doesn't count as misplaced.
    misplaced_ = head.U32() != kHeadMagic && !head.Short();
    head.Seek(18);
    unitsPerEm_ = head.U16();
    // Also keeps Outline from dividing by zero.
    if (unitsPerEm_ == 0) unitsPerEm_ = 1000;
    head.Seek(50);
    glyf_.longLoca = head.U16() != 0;
    glyf_.glyf = tables_.Table("glyf");
    glyf_.loca = tables_.Table("loca");
    glyf_.hmtx = tables_.Table("hmtx");
    // hhea may promise more than hmtx holds: 500 entries with 800 bytes become 200.
    glyf_.longMetrics =
        std::min<uint32_t>(tables_.Reader("hhea", 34).U16(), static_cast<uint32_t>(glyf_.hmtx.size() / 4));
    glyf_.glyphCount = tables_.Reader("maxp", 4).U16();
    if (glyf_.glyphCount == 0 && HasGlyf()) {
        // Loca has one place more than glyphs: 400 bytes of long offsets are 100 places and 99
        // glyphs. The lower bound of 1 keeps the subtraction from wrapping when there are none.
        const size_t places = glyf_.loca.size() / (glyf_.longLoca ? 4 : 2);
        glyf_.glyphCount = static_cast<uint32_t>(std::clamp<size_t>(places, 1, 65536)) - 1;
    }

    if (const std::string_view cff = tables_.Table("CFF "); !cff.empty()) {
        cff_ = std::make_unique<CffFont>(cff);
        // A broken CFF table is dropped, which leaves glyf and the count from above in use.
        if (!cff_->IsValid()) cff_.reset();
        if (cff_) glyf_.glyphCount = cff_->GlyphCount();
    }

    cmaps_ = ReadCmapTable(tables_.Table("cmap"));
    for (const CmapSubtable& cmap : cmaps_) {
        // Among equals the first stays. The pointer goes into `cmaps_`, which must not change from
        // here on.
        if (!bestCmap_ || CmapRank(cmap) > CmapRank(*bestCmap_)) bestCmap_ = &cmap;
    }
    if (bestCmap_ && bestCmap_->IsUnicode()) unicodeCmap_ = bestCmap_;
}

SfntFont::~SfntFont() = default;

const CmapSubtable* SfntFont::Cmap(uint16_t platform, uint16_t encoding) const {
    for (const CmapSubtable& cmap : cmaps_) {
        if (cmap.Platform() == platform && cmap.Encoding() == encoding) return &cmap;
    }
    return nullptr;
}

uint32_t SfntFont::CmapLookup(uint32_t code) const {
    if (!bestCmap_) return 0;
    const uint32_t glyph = bestCmap_->Glyph(code);
    // Symbol fonts may keep their characters from 0xF000 on, so when 0x41 finds nothing, 0xF041 is
    // tried.
    return glyph == 0 && bestCmap_->IsSymbol() ? bestCmap_->Glyph(0xF000 | (code & 0xFF)) : glyph;
}

bool SfntFont::Outline(uint32_t glyph, base::GlyphOutline& outline) const {
    if (cff_) return cff_->Outline(glyph, outline);
    // Cleared before the test, so that a font without outlines leaves nothing of an earlier glyph
    // behind.
    outline.verbs.clear();
    outline.points.clear();
    return HasGlyf() && ReadGlyfOutline(glyf_, glyph, 1.0 / unitsPerEm_, outline);
}

const SfntFont::PostNames& SfntFont::LoadedNames() const {
    // Filled under call_once, so several threads may ask for names of the same font.
    std::call_once(namesOnce_, [this] {
        base::BigEndianReader post = tables_.Reader("post");
        const uint32_t version = post.U32();
        if (version == 0x00010000) {
            for (uint32_t i = 0; !MacGlyphName(i).empty(); ++i) names_.names.push_back(MacGlyphName(i));
        } else if (version == 0x00020000) {
            // After the header come the number of glyphs, an index for each, and then the font's
            // own names, each with its length in front.
            post.Seek(32);
            std::vector<uint16_t> indices(post.U16());
            for (uint16_t& index : indices) index = post.U16();
            std::vector<std::string_view> own;
            while (!post.AtEnd()) own.push_back(post.Bytes(post.U8()));
            for (uint16_t index : indices) {
                // Indices below 258 mean the standard Mac names; 260 is the third of the font's
                // own. For small ones the subtraction wraps, which does no harm as the next line
                // tests the index first.
                const size_t ownIndex = index - size_t{258};
                names_.names.push_back(index >= 258 && ownIndex < own.size() ? own[ownIndex] : MacGlyphName(index));
            }
        }
        for (uint32_t glyph = 0; glyph < names_.names.size(); ++glyph) {
            // If two glyphs share a name, emplace keeps the first.
            if (!names_.names[glyph].empty()) names_.glyphs.emplace(names_.names[glyph], glyph);
        }
    });
    return names_;
}

int32_t SfntFont::GlyphByName(std::string_view name) const {
    if (cff_) return cff_->GlyphByName(name);
    const auto& glyphs = LoadedNames().glyphs;
    const auto found = glyphs.find(name);
    return found == glyphs.end() ? -1 : static_cast<int32_t>(found->second);
}

std::string_view SfntFont::GlyphName(uint32_t glyph) const {
    if (cff_) return cff_->GlyphName(glyph);
    // The call in the condition fills `names_`, so it has to come before the direct access.
    return glyph < LoadedNames().names.size() ? names_.names[glyph] : std::string_view();
}

int32_t SfntFont::GlyphByCode(uint8_t code) const {
    // Symbol fonts keep their codes in one of these pages of the private area.
    constexpr uint32_t kPages[] = {0xF000, 0, 0xF100, 0xF200};
    // Glyph 0 counts as not found. Code 0x41 is looked up as 0xF041, 0x41, 0xF141 and 0xF241
    // before the other tables get their turn.
    if (const CmapSubtable* symbol = Cmap(3, 0)) {
        for (uint32_t page : kPages) {
            if (const uint32_t glyph = symbol->Glyph(page + code)) return static_cast<int32_t>(glyph);
        }
    }
    for (const CmapSubtable* cmap : {Cmap(1, 0), bestCmap_}) {
        if (const uint32_t glyph = cmap ? cmap->Glyph(code) : 0) return static_cast<int32_t>(glyph);
    }
    return -1;
}

}  // namespace tavro
