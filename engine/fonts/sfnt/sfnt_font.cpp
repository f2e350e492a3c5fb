/*
 * Splits a font file into views of its tables and answers questions about glyphs from them:
 * outline, advance, name and code. SfntTables reads the directory once and keeps a record for each
 * entry; SfntFont builds on it, fills its glyf fields, then looks for a CFF program and last picks
 * the best cmap. When a valid CFF program is found, outlines and names come from it, else from the
 * glyf and post tables. All is read in the constructors except the post names, which wait for the
 * first question about them.
 */
#include "engine/fonts/sfnt/sfnt_font.h"

#include <algorithm>

#include "engine/fonts/cff/cff_font.h"
#include "engine/fonts/encoding/glyph_encodings.h"

namespace tavro {

namespace {

constexpr uint32_t kCollection = base::FourCharacterTag("ttcf");
constexpr uint32_t kMaxTables = 256;
constexpr uint32_t kHeadMagic = 0x5F0F3CF5;

// How well an encoding serves for any character.
int CmapRank(const CmapSubtable& cmap) {
    // The full Unicode range comes first, then its first 65,536 characters, then other Unicode
    // labels, symbol codes and Mac Roman. Since every Unicode subtable ranks 3 or more, the winner
    // is a Unicode one whenever the font has one.
    if (cmap.Platform() == 3 && cmap.Encoding() == 10) return 5;
    if (cmap.Platform() == 3 && cmap.Encoding() == 1) return 4;
    if (cmap.IsUnicode()) return 3;
    if (cmap.IsSymbol()) return 2;
    return cmap.Platform() == 1 && cmap.Encoding() == 0 ? 1 : 0;
}

}  // namespace

SfntTables::SfntTables(std::string_view data, uint32_t collectionIndex) : data_(data) {
    base::BigEndianReader reader(data);
    version_ = reader.U32();
    if (version_ == kCollection) {
        // A collection starts with 12 bytes and then a four-byte offset for each font, so index 2
        // is read at byte 20. The 64-bit product keeps a large index from wrapping round to a low
        // position.
        reader.Seek(12 + uint64_t{4} * collectionIndex);
        reader.Seek(reader.U32());
        version_ = reader.U32();
    }
    const uint32_t count = std::min<uint32_t>(reader.U16(), kMaxTables);
    // Passes the three search fields, which the linear search in Find does not need.
    reader.Skip(6);
    for (uint32_t i = 0; i < count; ++i) {
        const std::string_view tag = reader.Bytes(4);
        reader.Skip(4);
        const uint32_t offset = reader.U32(), length = reader.U32();
        // A directory that breaks off keeps the records read before the break.
        if (reader.Short()) break;
        // The start is held within the file because substr throws beyond its end; substr itself
        // shortens the length. In a file of 100 bytes, a table at 90 with length 20 becomes a view
        // of 10 bytes and is not whole.
        const size_t start = std::min<size_t>(offset, data.size());
        records_.push_back({tag, data.substr(start, length), length <= data.size() - start});
    }
}

// Finds a table. Of those that are listed twice, an empty one does not count.
const SfntTables::Record* SfntTables::Find(std::string_view tag) const {
    const Record* found = nullptr;
    for (const Record& record : records_) {
        if (record.tag != tag) continue;
        if (!record.data.empty()) return &record;
        // An empty table is remembered while the search goes on for one with data. One that is
        // empty because it was cut off entirely is not remembered, so Has() denies it.
        if (record.isWhole) found = &record;
    }
    return found;
}

std::string_view SfntTables::Table(std::string_view tag) const {
    const Record* record = Find(tag);
    return record ? record->data : std::string_view();
}

bool SfntTables::IsWhole(std::string_view tag) const {
    const Record* record = Find(tag);
    return record && record->isWhole;
}

bool SfntTables::IsWhole() const {
    // Also true when there are no records at all.
    return std::all_of(records_.begin(), records_.end(), [](const Record& record) { return record.isWhole; });
}

std::string_view SfntTables::Room(std::string_view tag) const {
    const std::string_view table = Table(tag);
    if (table.empty()) return table;
    const char* end = data_.data() + data_.size();
    // Looks for the nearest non-empty table that starts at or after the end of this one; without
    // one, the room reaches to the end of the file. A table at 100 with length 50 and a neighbour
    // at 160 gets 60 bytes. Tables that overlap this one do not limit it. The pointers can be
    // compared because all records are views of the same data.
    for (const Record& other : records_) {
        if (!other.data.empty() && other.data.data() >= table.data() + table.size()) {
            end = std::min(end, other.data.data());
        }
    }
    return {table.data(), end};
}

bool SfntHasGlyf(const SfntTables& font) {
    return font.Has("glyf") && !font.Table("loca").empty();
}

void SfntFont::ReadGlyfTables() {
    glyf_.glyf = tables_.Room("glyf");
    glyf_.loca = tables_.Table("loca");
    glyf_.hmtx = tables_.Table("hmtx");
    // A long metric takes four bytes, so the count in hhea is held to what hmtx can contain.
    glyf_.longMetrics =
        std::min<uint32_t>(tables_.Reader("hhea", 34).U16(), static_cast<uint32_t>(glyf_.hmtx.size() / 4));
    glyf_.glyphCount = tables_.Reader("maxp", 4).U16();

    // The length of the loca table tells its format better than the head table does.
    const size_t places = glyf_.glyphCount + size_t{1}, size = glyf_.loca.size();
    // There is one place more than there are glyphs. Ten glyphs make 11 places: 22 bytes mean the
    // short format and 44 the long one. With another size, or with no more than two places, the
    // head table decides.
    const bool sizeTells = places > 2 && (size == 2 * places || size == 4 * places);
    glyf_.longLoca = sizeTells ? size == 4 * places : tables_.Reader("head", 50).U16() != 0;
    const size_t placeSize = glyf_.longLoca ? 4 : 2;
    if (glyf_.glyphCount == 0) {
        // Without a count in maxp, the places are counted instead: 44 bytes of short places are
        // 22, which makes 21 glyphs. The lower bound of 1 keeps the subtraction from wrapping when
        // loca is empty.
        glyf_.glyphCount = static_cast<uint32_t>(std::clamp<size_t>(size / placeSize, 1, 65536)) - 1;
    } else if (size < places * placeSize && tables_.Room("loca").size() >= places * placeSize) {
        // A loca table too short for its glyphs is extended only if the bytes up to the next table
        // are enough for all places.
        glyf_.loca = tables_.Room("loca");
    }
}

SfntFont::SfntFont(std::string_view data, uint32_t collectionIndex) : tables_(data, collectionIndex) {
    unitsPerEm_ = tables_.Reader("head", 18).U16();
    // Advance and GlyphOutline divide by this, so it must not stay zero.
    if (unitsPerEm_ == 0) unitsPerEm_ = 1000;
    ReadGlyfTables();
    if (const std::string_view cff = tables_.Room("CFF "); !cff.empty()) {
        cff_ = std::make_unique<CffFont>(cff, unitsPerEm_);
        if (!cff_->IsValid()) cff_.reset();
        // Must follow ReadGlyfTables, which would otherwise overwrite the count of the CFF
        // program. A program that is not valid has been dropped by now, and the font falls back to
        // glyf.
        if (cff_) glyf_.glyphCount = cff_->GlyphCount();
    }

    cmaps_ = ReadCmapTable(tables_.Table("cmap"));
    for (const CmapSubtable& cmap : cmaps_) {
        // Of equal ranks the first stays. The pointer leads into cmaps_, which must not change
        // from here on; the once_flag member keeps the font from being copied, which would leave
        // the pointer aimed at the old vector.
        if (!bestCmap_ || CmapRank(cmap) > CmapRank(*bestCmap_)) bestCmap_ = &cmap;
    }
    if (bestCmap_ && bestCmap_->IsUnicode()) unicodeCmap_ = bestCmap_;
}

// Defined here, where cff_font.h is included, because unique_ptr needs the complete type to delete
// the CFF program.
SfntFont::~SfntFont() = default;

bool SfntFont::IsValid() const {
    if (cff_) return true;
    // A head table that is wrong throughout says that the tables do not stand where the directory has them.
    const bool isMisplaced = tables_.Has("head") && tables_.Reader("head", 12).U32() != kHeadMagic &&
                             (unitsPerEm_ < 16 || unitsPerEm_ > 16384 || tables_.Reader("head", 50).U16() > 1);
    // A wrong magic number alone does not condemn the font; the units or the loca format must be
    // out of range as well.
    return SfntHasGlyf(tables_) && !isMisplaced;
}

const CmapSubtable* SfntFont::Cmap(uint16_t platform, uint16_t encoding) const {
    for (const CmapSubtable& cmap : cmaps_) {
        if (cmap.Platform() == platform && cmap.Encoding() == encoding) return &cmap;
    }
    return nullptr;
}

uint32_t SfntCmapLookup(const SfntFont& font, uint32_t code) {
    const CmapSubtable* cmap = font.BestCmap();
    if (!cmap) return 0;
    const uint32_t glyph = cmap->LookupCmap(code);
    // Symbol fonts often keep their codes at U+F000 and up, so 0x41 is tried again as 0xF041. Only
    // the low byte is kept for this second try.
    return glyph == 0 && cmap->IsSymbol() ? cmap->LookupCmap(0xF000 | (code & 0xFF)) : glyph;
}

bool SfntFont::GlyphOutline(uint32_t glyph, base::GlyphOutline& outline) const {
    if (cff_) return cff_->GlyphOutline(glyph, outline);
    outline.verbs.clear();
    outline.points.clear();
    // The scale turns font units into parts of an em.
    return GetTrueTypeGlyphOutline(glyf_, glyph, 1.0 / unitsPerEm_, outline);
}

double SfntFont::Advance(uint32_t glyph) const {
    // A CFF program gives the advance only where hmtx has no usable metrics. Otherwise the result
    // is in ems: 1024 units of 2048 give 0.5.
    if (cff_ && glyf_.longMetrics == 0) return cff_->Advance(glyph);
    return glyf_.AdvanceWidth(GlyphOfMetrics(glyf_, glyph)) / static_cast<double>(unitsPerEm_);
}

const SfntFont::PostNames& SfntFont::LoadedNames() const {
    // Several threads may ask for names through const methods; call_once lets one of them fill the
    // lists while the others wait.
    std::call_once(namesOnce_, [this] {
        base::BigEndianReader post = tables_.Reader("post");
        const uint32_t version = post.U32();
        if (version == 0x00010000) {
            for (uint32_t i = 0; !MacGlyphName(i).empty(); ++i) names_.names.push_back(MacGlyphName(i));
        } else if (version == 0x00020000) {
            post.Seek(32);
            // The index of each glyph comes first, then the font's own names, each with its length
            // in a byte before it. All indices must be read before the names can be reached.
            std::vector<uint16_t> indices(post.U16());
            for (uint16_t& index : indices) index = post.U16();
            std::vector<std::string_view> own;
            while (!post.AtEnd()) own.push_back(post.Bytes(post.U8()));
            for (uint16_t index : indices) {
                // Indices below 258 mean the standard Mac names, later ones the font's own: 260 is
                // own[2]. For a small index the subtraction wraps, which does no harm because the
                // next line tests the index first.
                const size_t ownIndex = index - size_t{258};
                names_.names.push_back(index >= 258 && ownIndex < own.size() ? own[ownIndex] : MacGlyphName(index));
            }
        }
        for (uint32_t glyph = 0; glyph < names_.names.size(); ++glyph) {
            // emplace keeps the first glyph when several have the same name.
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
    // names_ may be read directly here because LoadedNames() has already run in the condition.
    return glyph < LoadedNames().names.size() ? names_.names[glyph] : std::string_view();
}

int32_t SfntFont::GlyphByCode(uint8_t code) const {
    // Symbol fonts keep their codes in one of these pages of the private area, some of them under the label of Unicode.
    static constexpr uint32_t kPages[] = {0xF000, 0, 0xF100, 0xF200};
    const auto find = [code](const CmapSubtable& cmap) {
        // A symbol subtable is asked for the private page first, so code 0x41 is tried as 0xF041,
        // 0x0041, 0xF141 and 0xF241. Any other subtable is asked for the plain code before the
        // pages.
        uint32_t glyph = cmap.IsSymbol() ? 0 : cmap.LookupCmap(code);
        for (uint32_t page : kPages) glyph = glyph ? glyph : cmap.LookupCmap(page + code);
        return glyph;
    };
    uint32_t glyph = 0;
    // The symbol and Mac subtables go before the best one because their codes are bytes, as the
    // argument is. The remaining subtables are tried last, and glyph 0 counts as not found
    // throughout.
    for (const CmapSubtable* cmap : {Cmap(3, 0), Cmap(1, 0), bestCmap_}) {
        if (glyph == 0 && cmap) glyph = find(*cmap);
    }
    for (const CmapSubtable& cmap : cmaps_) glyph = glyph ? glyph : find(cmap);
    return glyph ? static_cast<int32_t>(glyph) : -1;
}

std::string_view SfntFont::NameOfCode(uint8_t code) const {
    return cff_ ? cff_->NameOfCode(code) : std::string_view();
}

}  // namespace tavro
