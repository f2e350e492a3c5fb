/*
 * Reads a CFF font and gives its glyphs' outlines, widths, names and numbers. The constructor
 * reads the indexes and the records with matrix, widths and local subroutines; charset and
 * encoding are noted as positions and read at the first lookup. Drawing picks the record of a
 * glyph and runs its charstring with the global and local subroutines. Lookups by CID, name or
 * code go through tables that LoadedCharset fills once, with -1 for no glyph.
 */
#include "engine/fonts/cff/cff_font.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "engine/fonts/cff/type2_charstring.h"
#include "engine/fonts/encoding/glyph_encodings.h"
#include "platform/base/byte_order.h"

namespace tavro {

namespace {

constexpr uint32_t kCustomStrings = 391;  // where a font's own strings begin

// Both ends belong to the range.
struct SidRange {
    uint16_t first, last;
};
// The charsets that a font names by number, glyph 0 left out.
constexpr SidRange kExpert[] = {{1, 1},     {229, 238}, {13, 15},   {99, 99},   {239, 248}, {27, 28},
                                {249, 266}, {109, 110}, {267, 318}, {158, 158}, {155, 155}, {163, 163},
                                {319, 326}, {150, 150}, {164, 164}, {169, 169}, {327, 378}};
constexpr SidRange kExpertSubset[] = {{1, 1},     {231, 232}, {235, 238}, {13, 15},   {99, 99},   {239, 248},
                                      {27, 28},   {249, 251}, {253, 266}, {109, 110}, {267, 270}, {272, 272},
                                      {300, 302}, {305, 305}, {314, 315}, {158, 158}, {155, 155}, {163, 163},
                                      {320, 326}, {150, 150}, {164, 164}, {169, 169}, {327, 346}};

std::optional<Matrix> ReadMatrix(const CffDict& dict) {
    const std::vector<double>* m = FindCffOperands(dict, kCffFontMatrix);
    if (!m || m->size() < 6) return std::nullopt;
    const Matrix read{(*m)[0], (*m)[1], (*m)[2], (*m)[3], (*m)[4], (*m)[5]};
    // A matrix that cannot be inverted counts as absent, so the caller's fallback applies.
    return read.IsInvertible() ? std::optional(read) : std::nullopt;
}

// The matrix of a Font DICT and the Top DICT: exactly one should scale down to the em. Some writers do so in both, some
// in none.
Matrix CombinedMatrix(const std::optional<Matrix>& own, const std::optional<Matrix>& top, const Matrix& usual) {
    constexpr double kSmallestScale = 1e-5, kLargestScale = 0.1;
    // With 0.001 in both, the product of 0.000001 is too small and the font's own matrix stands
    // alone; with 0.001 and an identity the product is right.
    if (own && top) return (*own * *top).MeanScale() < kSmallestScale ? *own : *own * *top;
    const Matrix only = own ? *own : top.value_or(usual);
    // A lone identity matrix has not scaled to the em yet, so the usual scale is added.
    return only.MeanScale() > kLargestScale ? only * usual : only;
}

}  // namespace

CffFont::CffFont(std::string_view data, uint32_t unitsPerEm) : data_(data) {
    constexpr uint64_t kUsualHeaderSize = 4;
    // The third byte states the size of the header. When no font can be read behind it, the usual
    // size gets a try.
    if (!ParseCffFont(base::BigEndianReader(data, 2).U8(), unitsPerEm)) ParseCffFont(kUsualHeaderSize, unitsPerEm);
}

bool CffFont::ParseCffFont(uint64_t headerSize, uint32_t unitsPerEm) {
    CffIndex names, topDicts;
    // The indexes have no offsets of their own: names, Top DICTs, strings and global subroutines
    // follow one another, so each starts where the one before ends.
    if (!ReadCffIndex(data_, headerSize, names) || !ReadCffIndex(data_, names.End(), topDicts)) return false;
    // Without strings and subroutines much can still be drawn.
    if (ReadCffIndex(data_, topDicts.End(), strings_)) ReadCffIndex(data_, strings_.End(), globalSubrs_);
    const CffDict top = ParseCffDict(topDicts[0]);
    const uint64_t charStrings = CffOffset(top, kCffCharStrings);
    if (charStrings == 0 || !ReadCffIndex(data_, charStrings, charStrings_) || !IsValid()) return false;
    charsetPosition_ = CffOffset(top, kCffCharset);
    encodingPosition_ = CffOffset(top, kCffEncoding);
    isCidKeyed_ = FindCffOperands(top, kCffRos) != nullptr;

    const Matrix usual = Matrix::Scale(1.0 / unitsPerEm, 1.0 / unitsPerEm);
    const std::optional<Matrix> topMatrix = ReadMatrix(top);
    if (CffIndex fonts;
        isCidKeyed_ && CffOffset(top, kCffFdArray) && ReadCffIndex(data_, CffOffset(top, kCffFdArray), fonts)) {
        fdSelectPosition_ = CffOffset(top, kCffFdSelect);
        // FontDictOf reads the number of a record from one byte, so more than 256 could not be
        // chosen.
        for (uint32_t i = 0; i < std::min(fonts.Size(), 256u); ++i) {
            const CffDict font = ParseCffDict(fonts[i]);
            CffFdRecord record = ReadPrivate(font);
            record.matrix = CombinedMatrix(ReadMatrix(font), topMatrix, usual);
            fdRecords_.push_back(record);
        }
    }
    // Fonts that are not CID-keyed, or whose Font DICTs cannot be read, get one record from the
    // Top DICT. DrawGlyph relies on there being a record 0.
    if (fdRecords_.empty()) {
        fdRecords_.push_back(ReadPrivate(top));
        fdRecords_[0].matrix = topMatrix.value_or(usual);
    }
    return true;
}

CffFdRecord CffFont::ReadPrivate(const CffDict& dict) const {
    CffFdRecord record;
    const std::vector<double>* place = FindCffOperands(dict, kCffPrivate);  // size, offset
    // Without a usable place the record keeps its initial values.
    if (!place || place->size() < 2 || (*place)[0] < 0 || (*place)[1] < 1) return record;
    const auto inside = [&](double at) {
        // Limited while still a double, because converting one that does not fit the integer is
        // undefined.
        return static_cast<uint64_t>(std::min(at, static_cast<double>(data_.size())));
    };
    const uint64_t offset = inside((*place)[1]);
    base::BigEndianReader reader(data_, offset);
    const CffDict own = ParseCffDict(reader.Bytes(std::min(inside((*place)[0]), reader.Left())));
    record.defaultWidthX = CffNumber(own, kCffDefaultWidthX, 0);
    record.nominalWidthX = CffNumber(own, kCffNominalWidthX, 0);
    const double subrs = CffNumber(own, kCffSubrs, 0);  // negative when they stand in front
    // The offset counts from the start of the Private DICT, not of the file: 50 in a dictionary at
    // 1000 leads to 1050. Zero means that there are no local subroutines.
    if (const double at = static_cast<double>(offset) + subrs; subrs != 0 && at > 0) {
        ReadCffIndex(data_, inside(at), record.localSubrs);
    }
    return record;
}

uint32_t CffFont::FontDictOf(uint32_t glyph) const {
    if (fdRecords_.size() < 2 || fdSelectPosition_ == 0) return 0;
    uint32_t fd = 0;
    base::BigEndianReader reader(data_, fdSelectPosition_);
    const uint8_t format = reader.U8();
    // Format 0 holds one byte for each glyph.
    if (format == 0) {
        reader.Skip(glyph);
        fd = reader.U8();
    } else if (format == 3) {
        uint32_t low = 0, high = reader.U16();  // the last range that begins at the glyph or before
        const uint64_t ranges = reader.Position();
        // Ranges take three bytes, the first glyph and the record. With starts at 0, 10 and 30,
        // glyph 12 moves `low` to 1, then `high` to 2, and the record of range 1 is read.
        while (low + 1 < high) {
            const uint32_t middle = (low + high) / 2;
            reader.Seek(ranges + uint64_t{3} * middle);
            (reader.U16() <= glyph ? low : high) = middle;
        }
        reader.Seek(ranges + uint64_t{3} * low + 2);
        fd = reader.U8();
    }
    // A record that does not exist falls back to the first, which keeps the index in DrawGlyph
    // within bounds.
    return fd < fdRecords_.size() ? fd : 0;
}

const CffFont::Charset& CffFont::LoadedCharset() const {
    // Lookups are const and may come from several threads; call_once lets one fill the tables
    // while the others wait.
    std::call_once(charsetOnce_, [this] {
        // Comes first, since the tables below are made from the ids.
        ReadCharset(charset_);
        charset_.glyphsByCode.fill(-1);
        if (isCidKeyed_) {
            const uint16_t largest =
                charset_.ids.empty() ? 0 : *std::max_element(charset_.ids.begin(), charset_.ids.end());
            charset_.cidToGid.assign(size_t{largest} + 1, -1);
            // Goes backwards, so that the lowest glyph wins when a CID occurs twice. CID 0 thus
            // stays with glyph 0, although ReadCharset may fill the end with zeros.
            for (size_t glyph = charset_.ids.size(); glyph-- > 0;) {
                charset_.cidToGid[charset_.ids[glyph]] = static_cast<int32_t>(glyph);
            }
            return;
        }
        for (size_t glyph = 0; glyph < charset_.ids.size(); ++glyph) {
            const std::string_view name = StringOf(charset_.ids[glyph]);
            // emplace keeps the first glyph of a name that occurs twice.
            if (!name.empty()) charset_.glyphsByName.emplace(name, glyph);
        }
        // Needs glyphsByName, through which it finds the glyphs of named codes.
        ParseCffEncoding(charset_);
    });
    return charset_;
}

void CffFont::ReadCharset(Charset& charset) const {
    const uint32_t count = GlyphCount();
    std::vector<uint16_t>& ids = charset.ids;
    ids.reserve(count);
    // Glyph 0 is not stored in a charset.
    ids.push_back(0);
    const auto addRange = [&](uint32_t first, uint32_t last) {
        // `id` is wider than 16 bits, so a range up to 65535 comes to an end; the count of glyphs
        // cuts longer ones short.
        for (uint32_t id = first; id <= last && ids.size() < count; ++id) ids.push_back(static_cast<uint16_t>(id));
    };
    // 0, 1 and 2 name built-in charsets and are no positions. A CID-keyed font gets its glyph
    // numbers as CIDs here, so glyph 5 has CID 5.
    if (charsetPosition_ <= 2) {
        if (isCidKeyed_ || charsetPosition_ == 0) {
            addRange(1, 65535);
        } else if (charsetPosition_ == 1) {
            for (const SidRange& range : kExpert) addRange(range.first, range.last);
        } else {
            for (const SidRange& range : kExpertSubset) addRange(range.first, range.last);
        }
    } else {
        base::BigEndianReader reader(data_, charsetPosition_);
        const uint8_t format = reader.U8();
        while (format <= 2 && ids.size() < count) {
            const uint32_t first = reader.U16();
            // Format 0 lists single ids; 1 and 2 give ranges, whose number of further ids takes
            // one byte or two. First 10 with 3 more stands for 10 to 13.
            const uint32_t more = format == 0 ? 0 : format == 1 ? reader.U8() : reader.U16();
            if (reader.Short()) break;
            addRange(first, first + more);
        }
    }
    ids.resize(count);  // what a damaged charset leaves open is .notdef
}

void CffFont::ParseCffEncoding(Charset& charset) const {
    const auto glyphOfName = [&](std::string_view name) {
        const auto found = charset.glyphsByName.find(name);
        return found == charset.glyphsByName.end() ? -1 : found->second;
    };
    // 0 and 1 name built-in encodings, which lead to glyphs by name.
    if (encodingPosition_ <= 1) {
        const EncodingNames& names =
            NamesOfEncoding(encodingPosition_ == 0 ? NamedEncoding::Standard : NamedEncoding::CffExpert);
        for (size_t code = 0; code < 256; ++code) {
            if (!names[code].empty()) charset.glyphsByCode[code] = glyphOfName(names[code]);
        }
        return;
    }
    base::BigEndianReader reader(data_, encodingPosition_);
    const uint8_t format = reader.U8();
    // The low seven bits are the format, and the highest bit tells that a supplement follows.
    const uint32_t count = (format & 0x7F) <= 1 ? reader.U8() : 0;
    uint32_t glyph = 1;
    for (uint32_t i = 0; i < count; ++i) {
        const uint32_t first = reader.U8(), more = (format & 0x7F) == 1 ? reader.U8() : 0;
        if (reader.Short()) return;
        // Codes are given to the glyphs in order from 1: a first range of 65 with 2 more gives
        // codes 65 to 67 to glyphs 1 to 3. Codes above 255 are not stored, but still use up a
        // glyph.
        for (uint32_t code = first; code <= first + more; ++code, ++glyph) {
            if (code < 256 && glyph < GlyphCount()) charset.glyphsByCode[code] = static_cast<int32_t>(glyph);
        }
    }
    if (!(format & 0x80)) return;
    // The supplement gives further codes to glyphs, by the string number of their names.
    for (uint32_t extra = reader.U8(); extra > 0; --extra) {
        const uint8_t code = reader.U8();
        const uint16_t sid = reader.U16();
        if (reader.Short()) return;
        charset.glyphsByCode[code] = glyphOfName(StringOf(sid));
    }
}

std::string_view CffFont::StringOf(uint32_t sid) const {
    // The font's own strings are counted on from the standard ones, so 391 is the first of its
    // index.
    return sid < kCustomStrings ? CffStandardString(sid) : strings_[sid - kCustomStrings];
}

int32_t CffFont::CidToGlyph(uint32_t cid) const {
    const std::vector<int32_t>& glyphs = LoadedCharset().cidToGid;
    return cid < glyphs.size() ? glyphs[cid] : -1;
}

std::string_view CffFont::GlyphName(uint32_t glyph) const {
    const Charset& charset = LoadedCharset();
    // In a CID-keyed font the ids are CIDs and not string numbers, so its glyphs have no names.
    return isCidKeyed_ || glyph >= charset.ids.size() ? std::string_view() : StringOf(charset.ids[glyph]);
}

int32_t CffFont::GlyphByName(std::string_view name) const {
    const auto& glyphs = LoadedCharset().glyphsByName;
    const auto found = glyphs.find(name);
    return found == glyphs.end() ? -1 : found->second;
}

int32_t CffFont::GlyphByCode(uint8_t code) const {
    return LoadedCharset().glyphsByCode[code];
}

std::string_view CffFont::NameOfCode(uint8_t code) const {
    const int32_t glyph = GlyphByCode(code);
    return glyph < 0 ? std::string_view() : GlyphName(static_cast<uint32_t>(glyph));
}

CharstringGlyph CffFont::DrawGlyph(uint32_t glyph, Point origin, base::GlyphOutline& outline) const {
    const CffFdRecord& record = fdRecords_[FontDictOf(glyph)];
    CharstringPen pen(record.matrix, outline, origin);
    const Type2Result result = RunType2Charstring(charStrings_[glyph], globalSubrs_, record.localSubrs, pen);
    // A charstring states its width as a difference from the nominal one, or not at all when it is
    // the default: 20 with a nominal 500 and a scale of 0.001 gives 0.52.
    return {(result.width ? record.nominalWidthX + *result.width : record.defaultWidthX) * record.matrix.a,
            result.accented};
}

bool CffFont::GlyphOutline(uint32_t glyph, base::GlyphOutline& outline) const {
    // The callback draws one part at its origin into the shared outline, so that a glyph can be
    // put together from others.
    return BuildSeacGlyph(*this, glyph, outline,
                          [&](uint32_t part, Point origin) { return DrawGlyph(part, origin, outline); });
}

double CffFont::Advance(uint32_t glyph) const {
    base::GlyphOutline outline;
    // The width stands in the charstring, so the glyph is drawn into an outline that is thrown
    // away. Glyphs beyond the count have width 0.
    return glyph < GlyphCount() ? DrawGlyph(glyph, {}, outline).width : 0;
}

}  // namespace tavro
