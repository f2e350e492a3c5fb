/*
 * Tests the reading of TrueType, CFF and Type 1 programs and the drawing of their glyphs. The
 * platform's font library reads the same bytes as a judge, and the outlines of both are reduced to
 * the area and bounds of each contour before they are compared. Programs with known faults are
 * compared with the sound ones they were made from instead. Further tests check limits: recursion
 * must end, random damage must not stop the reader, and each cmap format must map just the codes
 * it holds. FontProgram measures in ems, the judge in font units.
 */
#include "engine/fonts/font_program.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "engine/data/builtin_fonts.h"
#include "engine/fonts/cff/cff_font.h"
#include "engine/fonts/cff/type2_charstring.h"
#include "engine/fonts/sfnt/sfnt_font.h"
#include "engine/fonts/type1/type1_font.h"
#include "font_samples.h"

namespace {

using namespace tavro;
using namespace std::string_literals;

// What a contour covers, whichever point it starts at.
struct ContourShape {
    // The box starts inside out, so the first point sets all four sides. The area keeps its sign,
    // which shows the direction of the contour.
    double area = 0, left = 1e9, bottom = 1e9, right = -1e9, top = -1e9;
    bool operator<(const ContourShape& o) const {
        // Left sides within 0.003 em are a tie that the bottom decides, as two readers may round
        // differently.
        return std::abs(left - o.left) > 0.003 ? left < o.left : bottom < o.bottom;
    }
};

// Turns an outline into one shape per contour, measured in ems. Half the sum of x * toY - toX * y
// over the edges is the area: the unit square gives 1 when run counterclockwise and -1 when run
// clockwise. The first verb must be a Move, because lineTo writes to the last shape.
std::vector<ContourShape> ShapesOf(const base::GlyphOutline& outline, double unitsPerEm) {
    std::vector<ContourShape> shapes;
    double startX = 0, startY = 0, x = 0, y = 0;
    const auto lineTo = [&](double toX, double toY) {
        ContourShape& s = shapes.back();
        s.area += (x * toY - toX * y) / 2;
        s.left = std::min(s.left, toX);
        s.right = std::max(s.right, toX);
        s.bottom = std::min(s.bottom, toY);
        s.top = std::max(s.top, toY);
        x = toX;
        y = toY;
    };
    const double* p = outline.points.data();
    const auto next = [&] { return *p++ / unitsPerEm; };
    for (base::OutlineVerb verb : outline.verbs) {
        if (verb == base::OutlineVerb::Move) {
            // The area is right only for a closed contour, so the way back to the start is added
            // before the next one begins, and once more after the loop for the last.
            if (!shapes.empty()) lineTo(startX, startY);
            shapes.emplace_back();
            x = startX = next();
            y = startY = next();
            lineTo(x, y);
            continue;
        }
        double c[6] = {};
        const int count = verb == base::OutlineVerb::Line ? 1 : verb == base::OutlineVerb::Quad ? 2 : 3;
        for (int i = 0; i < 2 * count; ++i) c[i] = next();
        // lineTo moves x and y, so the starting point of the segment has to be kept for all eight
        // steps.
        const double x0 = x, y0 = y;
        // Eight chords stand for each segment, and at i = 8 the last one ends exactly on the end
        // point. Both outlines are flattened alike, so for equal segments the error of the chords
        // cancels out.
        for (int i = 1; i <= 8; ++i) {
            const double t = i / 8.0, u = 1 - t;
            if (count == 1) {
                lineTo(x0 * u + c[0] * t, y0 * u + c[1] * t);
            } else if (count == 2) {
                lineTo(u * u * x0 + 2 * u * t * c[0] + t * t * c[2], u * u * y0 + 2 * u * t * c[1] + t * t * c[3]);
            } else {
                lineTo(u * u * u * x0 + 3 * u * u * t * c[0] + 3 * u * t * t * c[2] + t * t * t * c[4],
                       u * u * u * y0 + 3 * u * u * t * c[1] + 3 * u * t * t * c[3] + t * t * t * c[5]);
            }
        }
    }
    if (!shapes.empty()) lineTo(startX, startY);
    // Single points are marks for hinting, and not every reader keeps them.
    std::erase_if(shapes, [](const ContourShape& s) { return s.right - s.left < 1e-6 && s.top - s.bottom < 1e-6; });
    std::sort(shapes.begin(), shapes.end());
    return shapes;
}

// The system's own font library is the judge.
void ExpectSameGlyph(const FontProgram& font, uint32_t glyph, const base::FontFace& judge, uint32_t judgeGlyph) {
    SCOPED_TRACE("glyph " + std::to_string(glyph));
    base::GlyphOutline own, other;
    ASSERT_TRUE(font.GlyphOutline(glyph, own));
    judge.Outline(judgeGlyph, other);
    const std::vector<ContourShape> a = ShapesOf(own, 1), b = ShapesOf(other, judge.UnitsPerEm());
    ASSERT_EQ(a.size(), b.size());
    for (size_t i = 0; i < a.size(); ++i) {
        EXPECT_NEAR(a[i].area, b[i].area, 0.002);
        EXPECT_NEAR(a[i].left, b[i].left, 0.002);
        EXPECT_NEAR(a[i].right, b[i].right, 0.002);
        EXPECT_NEAR(a[i].bottom, b[i].bottom, 0.002);
        EXPECT_NEAR(a[i].top, b[i].top, 0.002);
    }
}

void ExpectSameAdvance(const FontProgram& font, uint32_t glyph, const base::FontFace& judge) {
    EXPECT_NEAR(font.Advance(glyph), judge.Advance(glyph) / judge.UnitsPerEm(), 0.001) << glyph;
}

TEST(FontProgram, DrawsTrueTypeGlyphs) {
    for (const char* family : {"Arial", "Times New Roman", "Calibri"}) {
        const std::string_view data = LoadBuiltinFont(family, kStyleItalic);
        const auto font = FontProgram::OpenInPlace(data);
        const auto judge = base::FontFace::FromMemory(std::string(data));
        ASSERT_TRUE(font && judge) << family;
        for (uint32_t glyph = 0; glyph < font->GlyphCount(); glyph += 5) {
            ExpectSameGlyph(*font, glyph, *judge, glyph);
            ExpectSameAdvance(*font, glyph, *judge);
        }
        for (char32_t c : {U'A', U'\u00E9', U'\u0416', U'\uFB01'}) {
            EXPECT_EQ(SfntCmapLookup(*font->AsSfnt(), c), judge->GlyphForCharacter(c));
        }
    }
}

TEST(FontProgram, RunsEveryType2Operator) {
    const std::string data = Fixture("operators.cff");
    const auto font = FontProgram::Open(data);
    const auto judge = base::FontFace::FromMemory(data);
    ASSERT_TRUE(font && judge);
    ASSERT_EQ(font->GlyphCount(), 17u);
    for (uint32_t glyph = 0; glyph < font->GlyphCount(); ++glyph) {
        ExpectSameGlyph(*font, glyph, *judge, glyph);
        ExpectSameAdvance(*font, glyph, *judge);
    }
    EXPECT_EQ(font->GlyphByName("eacute"), 16);
    EXPECT_EQ(font->GlyphByCode('A'), 2);
    EXPECT_EQ(font->GlyphByName("missing"), -1);
}

TEST(FontProgram, FindsGlyphsOfCidKeyedFonts) {
    const std::string data = Fixture("cids.cff");
    const auto font = FontProgram::Open(data);
    const auto judge = base::FontFace::FromMemory(data);  // names the glyphs of such fonts by CID
    ASSERT_TRUE(font && judge);
    // CID 7 lies in a gap, 301 is past the last one and 70000 does not fit 16 bits. None of them
    // may fall back to glyph 0, which is a real glyph.
    const struct {
        uint32_t cid;
        int32_t glyph;
    } rows[] = {{0, 0}, {5, 1}, {6, 2}, {300, 3}, {7, -1}, {301, -1}, {70000, -1}};
    for (const auto& row : rows) {
        EXPECT_EQ(font->AsCff()->CidToGlyph(row.cid), row.glyph) << row.cid;
        if (row.glyph >= 0) ExpectSameGlyph(*font, static_cast<uint32_t>(row.glyph), *judge, row.cid);
    }
    EXPECT_DOUBLE_EQ(font->Advance(1), 0.7);
    EXPECT_DOUBLE_EQ(font->Advance(2), 907 * 0.0005);  // has a matrix and a width of its own
}

// The same program as PDF files hold it, in PFB segments, and with its encrypted part in hexadecimal.
TEST(FontProgram, ReadsType1InEveryShape) {
    const std::string plain = Fixture("steps.pfa");
    const size_t start = plain.find("eexec\n") + 6, end = plain.find("\n000000");
    const std::string clear = plain.substr(0, start), cipher = plain.substr(start, end - start),
                      rest = plain.substr(end);
    // A PFB segment begins with 0x80, a type and a length of four bytes, lowest first. Only the
    // two low bytes are filled in, so a segment made here must stay below 65,536 bytes.
    const auto segment = [](char type, const std::string& bytes) {
        const size_t n = bytes.size();
        return "\x80"s + type + static_cast<char>(n) + static_cast<char>(n >> 8) + "\0\0"s + bytes;
    };
    std::string hex;
    for (char c : cipher) {
        // The cast keeps bytes from 0x80 up from becoming negative indexes. High digits are
        // written small and low ones as capitals, so the reader has to take both.
        hex += "0123456789abcdef"[static_cast<uint8_t>(c) >> 4];
        hex += "0123456789ABCDEF"[c & 15];
        // A line is 64 digits and its line end, 65 characters together.
        if (hex.size() % 65 == 64) hex += '\n';
    }
    const auto judge = base::FontFace::FromMemory(plain);
    ASSERT_TRUE(judge);
    for (const std::string& data :
         {plain, segment(1, clear) + segment(2, cipher) + segment(1, rest) + "\x80\x03", clear + hex + rest}) {
        const auto font = FontProgram::Open(data);
        ASSERT_TRUE(font);
        ASSERT_EQ(font->GlyphCount(), 8u);
        for (uint32_t glyph = 0; glyph < 8; ++glyph) {
            ExpectSameGlyph(*font, glyph, *judge, glyph);
            ExpectSameAdvance(*font, glyph, *judge);
        }
        EXPECT_EQ(font->GlyphByCode('A'), font->GlyphByName("A"));
        EXPECT_EQ(font->NameOfCode('B'), "B");  // written to the base 8
        EXPECT_EQ(font->NameOfCode('C'), "");
    }
}

std::string Replaced(std::string text, std::string_view from, std::string_view to) {
    // The text to replace must occur: otherwise find gives npos and replace throws
    // std::out_of_range.
    return text.replace(text.find(from), from.size(), to);
}

// Faults that programs in real files have. The "A" must come out as it does from the sound program.
TEST(FontProgram, ForgivesCommonFaults) {
    const std::string trueType = Fixture("instructed.ttf"), cff = Fixture("operators.cff"),
                      type1 = Fixture("steps.pfa");
    const auto changed = [&](const char* tag, size_t place, uint32_t value) {
        std::string table(SfntTables(trueType).Table(tag));
        base::StoreBigEndian(table, place, value, 2);
        return WithTable(trueType, tag, table);
    };
    const auto withLength = [&](const char* tag, uint32_t length) {
        std::string font = trueType;
        // The first place of the tag is its entry in the table directory, where tag, checksum and
        // offset, four bytes each, come before the length. The table itself stays whole; only its
        // stated length is wrong.
        base::StoreBigEndian(font, font.find(tag) + 12, length, 4);
        return font;
    };
    const size_t start = type1.find("eexec\n") + 6;
    const std::string clear = type1.substr(0, start);
    // Other random bytes in front, which happen to be encrypted to blanks.
    std::string blankFirst = Type1Decrypt(type1.substr(start), kType1EexecKey, 0);
    uint16_t key = kType1EexecKey;
    // Each key depends on the cipher bytes before it, so after changing the first two, all that
    // follows has to be encrypted anew. A reader that skipped these blanks as space after eexec
    // would go on with the wrong key.
    for (size_t i = 0; i < blankFirst.size(); ++i) {
        blankFirst[i] = i < 2 ? ' ' : static_cast<char>(blankFirst[i] ^ key >> 8);
        key = static_cast<uint16_t>((static_cast<uint8_t>(blankFirst[i]) + key) * 52845u + 22719u);
    }
    // Each row pairs a faulty program with the sound one it was made from. In the last row the
    // second segment states its length as 0, 0, 1, 0, lowest byte first, which is 65,536 bytes.
    const struct {
        const char* what;
        const std::string& sound;
        std::string data;
    } rows[] = {
        {"unknown version", trueType, "\0\2\0\0"s + trueType.substr(4)},
        {"said to be CFF", trueType, "OTTO" + trueType.substr(4)},
        {"line end in front", trueType, "\r\n" + trueType},
        {"no magic number", trueType, changed("head", 12, 0)},
        {"wrong format of places", trueType, changed("head", 50, 1)},
        {"no glyph count", trueType, WithTable(trueType, "maxp", {})},
        {"no head", trueType, WithTable(trueType, "head", {})},
        {"no metrics", trueType, WithTable(trueType, "hmtx", {})},
        {"glyphs said to be shorter", trueType, withLength("glyf", 4)},
        {"glyphs said to be endless", trueType, withLength("glyf", 0xFFFFFFFF)},
        {"places said to be fewer", trueType, withLength("loca", 2)},
        {"bytes in front", cff, "\0\n"s + cff},
        {"no size of offsets", cff, "\1\0\4\0"s + cff.substr(4)},
        {"wrong size of the header", cff, "\1\0\x20\1"s + cff.substr(4)},
        {"in a TrueType wrapper", cff, AssembleSfnt(0x00010000, {{"CFF ", cff}})},
        {"keys named before they are set", type1,
         Replaced(type1, "11 dict", "dup /Encoding known {/FontMatrix get} if % eexec below\n11 dict")},
        {"no encoding", type1, Replaced(type1, "/Encoding", "/Nothing")},
        {"no comment in front", type1, type1.substr(type1.find('\n'))},
        {"encrypted blanks", type1, clear + blankFirst},
        {"segment longer than the file", type1,
         "\x80\1"s + static_cast<char>(start) + static_cast<char>(start >> 8) + "\0\0"s + clear + "\x80\2\0\0\1\0"s +
             type1.substr(start)},
    };
    // CFF programs are asked for "A" by name, the others by code. A program that cannot be opened
    // gives no points.
    const auto letterOf = [](const std::string& data) {
        base::GlyphOutline outline;
        const auto font = FontProgram::OpenInPlace(data);
        if (font)
            font->GlyphOutline(static_cast<uint32_t>(font->AsCff() ? font->GlyphByName("A") : font->GlyphByCode('A')),
                               outline);
        return outline.points;
    };
    for (const auto& row : rows) {
        // Without this, two programs that both fail would compare as equal.
        ASSERT_FALSE(letterOf(row.sound).empty());
        EXPECT_EQ(letterOf(row.data), letterOf(row.sound)) << row.what;
    }
}

TEST(FontProgram, KnowsThePredefinedCharsets) {
    // Three blank glyphs; the Top DICT has the number of the charset and the place of the charstrings.
    const auto font = [](int charset) {
        // A DICT holds a small whole number n as the byte 139 + n, so charsets 0 to 2 become 139
        // to 141. The place of the charstrings counts from the start of the data and changes with
        // anything put in before them.
        return "\1\0\4\1\0\1\1\1\2X\0\1\1\1\5"s + static_cast<char>(139 + charset) +
               "\x0F\xA2\x11\0\0\0\0\0\3\1\1\2\3\4\x0E\x0E\x0E"s;
    };
    const std::string_view names[] = {"exclam", "exclamsmall", "dollaroldstyle"};
    for (int charset = 0; charset < 3; ++charset) {
        const std::string data = font(charset);
        // Glyph 1 is the space in all three charsets, so glyph 2 is the first to tell them apart.
        EXPECT_EQ(CffFont(data).GlyphName(2), names[charset]);
    }
}

// A subroutine that draws a line and calls itself eight times.
TEST(FontProgram, EndsSubroutinesThatCallThemselves) {
    const auto routine = [](char number) {
        std::string code = "\x8C\x06";
        for (int i = 0; i < 8; ++i) code += {number, '\x0A'};
        return code;
    };
    base::GlyphOutline outline;
    CharstringPen pen(Matrix(), outline);
    const std::string type1[] = {routine('\x8B')};
    RunType1Charstring(type1[0], {type1, {}}, pen);
    // Type 2 adds 107 to subroutine numbers in a small index: byte 0x20 means 32 - 139 = -107 and
    // so calls number 0, as 0x8B does in Type 1. The 0x13 is the offset just past the 18 bytes of
    // the routine, counted from 1, and must follow its length.
    const std::string index = "\0\1\1\1\x13"s + routine('\x20');
    CffIndex type2;
    ASSERT_TRUE(ReadCffIndex(index, 0, type2));
    RunType2Charstring(type2[0], {}, type2, pen);
    // Both runs draw into this one outline. A limit on depth alone would not do: ten levels of
    // eight calls each are over a billion lines.
    EXPECT_GT(outline.verbs.size(), 1000u);
    EXPECT_LT(outline.verbs.size(), 100000u);
}

// Whatever is done to a program, reading it ends soon and stays inside the data.
TEST(FontProgram, SurvivesDamage) {
    std::string trueType(LoadBuiltinFont("Courier New", 0).substr(0, 60000));
    // A fixed start makes every run damage the same bytes, so a failure can be repeated.
    uint32_t random = 1;
    for (const std::string& whole : {Fixture("operators.cff"), Fixture("cids.cff"), Fixture("steps.pfa"), trueType}) {
        for (int round = 0; round < 400; ++round) {
            std::string data = whole;
            for (int i = 0; i < 3; ++i) {
                random = random * 1664525 + 1013904223;
                // Changes only the first 3000 bytes at most, where the headers and directories of
                // these formats begin.
                data[(random >> 8) % std::min<size_t>(data.size(), 3000)] = static_cast<char>(random >> 24);
            }
            // Every fourth round also cuts the data, to between 0 and 255 parts in 256 of its
            // size.
            if (round % 4 == 0) data.resize(data.size() * (random >> 16 & 0xFF) / 256);
            const auto font = FontProgram::Open(data);
            if (!font) continue;
            base::GlyphOutline outline;
            for (uint32_t glyph = 0; glyph < std::min(font->GlyphCount(), 40u); ++glyph)
                font->GlyphOutline(glyph, outline);
            font->GlyphByName("A");
            font->GlyphByCode('A');
        }
    }
}

// One encoding in each format that fonts use; code 0x41 has glyph 5 and 0x42 glyph 6.
TEST(SfntCmap, ReadsEveryFormat) {
    std::string format0 = Words({0, 262, 0}) + std::string(256, '\0');
    format0[6 + 0x41] = 5;
    format0[6 + 0x42] = 6;
    // Behind 6 bytes of header and 512 of keys, the subheader covers two codes from 0x41. Its
    // difference of 4 is added to the listed 1 and 2, which gives glyphs 5 and 6.
    std::string format2 = Words({2, 0, 0}) + std::string(512, '\0') + Words({0x41, 2, 4, 2, 1, 2});
    // Segments in format 4 add their difference modulo 65,536: 0x41 + (5 - 0x41) is 5. With a
    // list, the offset 4 counts from its own place and skips two words, to the entries 4 and 5, to
    // which 1 is added.
    const struct {
        const char* what;
        std::string data;
    } rows[] = {
        {"bytes", format0},
        {"mixed", format2},
        {"segments by difference", Words({4, 32, 0, 4, 0, 0, 0, 0x42, 0xFFFF, 0, 0x41, 0xFFFF, 5 - 0x41, 1, 0, 0})},
        {"segments by list", Words({4, 36, 0, 4, 0, 0, 0, 0x42, 0xFFFF, 0, 0x41, 0xFFFF, 1, 1, 4, 0, 4, 5})},
        {"unsorted segments", Words({4, 32, 0, 4, 0, 0, 0, 0xFFFF, 0x42, 0, 0xFFFF, 0x41, 1, 5 - 0x41, 0, 0})},
        {"trimmed", Words({6, 14, 0, 0x41, 2, 5, 6})},
        {"trimmed, 32 bits", Words({10, 0, 0, 24, 0, 0, 0, 0x41, 0, 2, 5, 6})},
        {"groups", Words({12, 0, 0, 28, 0, 0, 0, 1, 0, 0x41, 0, 0x42, 0, 5})},
    };
    for (const auto& r : rows) {
        SCOPED_TRACE(r.what);
        const CmapSubtable cmap(3, 1, r.data);
        EXPECT_EQ(cmap.LookupCmap(0x41), 5u);
        EXPECT_EQ(cmap.LookupCmap(0x42), 6u);
        // The neighbours on both sides catch ranges that are off by one; 0 is the missing glyph.
        EXPECT_EQ(cmap.LookupCmap(0x40), 0u);
        EXPECT_EQ(cmap.LookupCmap(0x43), 0u);
        std::vector<uint32_t> codes;
        cmap.ForEach([&](uint32_t code, uint32_t) { codes.push_back(code); });
        // Codes with glyph 0 and the closing 0xFFFF segment must not be reported.
        EXPECT_EQ(codes, (std::vector<uint32_t>{0x41, 0x42}));
    }
}

}  // namespace
