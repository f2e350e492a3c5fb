/*
 * Turns a line of text into pieces of one font each, with their glyphs from left to right, and
 * writes a piece as PDF text operators. The line is cut by direction first and then by the font
 * that covers each character; the glyphs come from shaping, a plain lookup, a one-byte encoding or
 * a CMap. A glyph carries the text that its font gives for it and, where that differs, the meaning
 * it has here. The writer compares the two and puts differing glyphs into ActualText spans, so
 * that the page reads as it was typed.
 */
#include "engine/generate/text_pieces.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <span>
#include <unordered_map>

#include "engine/content/reading/characters.h"
#include "engine/cos/number_format.h"
#include "engine/document/records/font_records.h"
#include "engine/fonts/cmap/to_unicode.h"
#include "engine/fonts/encoding/glyph_encodings.h"
#include "engine/fonts/encoding/glyph_names.h"
#include "engine/fonts/system/standard_fonts.h"
#include "engine/generate/document_fonts.h"
#include "platform/base/byte_order.h"
#include "platform/base/text.h"
#include "platform/base/text_direction.h"
#include "platform/base/text_shaping.h"

namespace tavro {
namespace {

constexpr char16_t kNonJoiner = 0x200C, kJoiner = 0x200D, kLeftToRightMark = 0x200E, kRightToLeftMark = 0x200F;

// Characters that steer joining, direction or the shape of the one before them, and show nothing themselves.
bool IsFormatCharacter(char32_t c) {
    // In order: the zero-width space, joiners and direction marks, the embeddings and overrides,
    // the word joiner, the variation selectors and the byte order mark.
    return (c >= 0x200B && c <= 0x200F) || (c >= 0x202A && c <= 0x202E) || c == 0x2060 ||
           (c >= 0xFE00 && c <= 0xFE0F) || c == 0xFEFF;
}

using CodeByChar = std::unordered_map<char32_t, uint8_t>;

template <class Names>
CodeByChar CodesOf(const Names& names) {
    CodeByChar codes;
    for (size_t code = 0; code < 256; ++code) {
        const uint32_t character = GlyphNameToUnicode(names[code]);
        // Names from the dingbats are tried only where the usual lookup gives 0. A name that
        // neither knows gets no entry.
        const uint32_t dingbat = character ? character : DingbatToUnicode(names[code]);
        // The codes are tried upwards and the first one stays, so a character that stands at two
        // codes gets the lower.
        if (dingbat) codes.try_emplace(dingbat, static_cast<uint8_t>(code));
    }
    return codes;
}

// How a font with codes of one byte takes its text.
struct ByteFont {
    CodeByChar codes;
    // In ems, so that they only need to be multiplied by the font size.
    std::array<double, 256> advances{};
};

ByteFont Type1ByteFont(const Type1FontInfo& info) {
    ByteFont result{CodesOf(info.encoding), {}};
    // Negative widths count as 0; a width of 600 becomes 0.6.
    for (size_t i = 0; i < 256; ++i) result.advances[i] = std::max(info.widths[i], 0) / 1000.0;
    return result;
}

const ByteFont& StandardByteFont(StandardFace face) {
    // Built once for all faces, at the first call. The size of the array relies on ZapfDingbats
    // being the last face of the enumeration.
    static const auto all = [] {
        std::array<ByteFont, static_cast<size_t>(StandardFace::ZapfDingbats) + 1> fonts;
        for (size_t i = 0; i < fonts.size(); ++i) {
            const auto each = static_cast<StandardFace>(i);
            const NamedEncoding encoding = each == StandardFace::Symbol         ? NamedEncoding::Symbol
                                           : each == StandardFace::ZapfDingbats ? NamedEncoding::ZapfDingbats
                                                                                : NamedEncoding::WinAnsi;
            fonts[i].codes = CodesOf(NamesOfEncoding(encoding));
            for (size_t code = 0; code < 256; ++code) {
                fonts[i].advances[code] = StandardFontWidth(each, static_cast<uint8_t>(code)) / 1000.0;
            }
        }
        return fonts;
    }();
    return all[static_cast<size_t>(face)];
}

std::vector<TextPiece::Glyph> ByteGlyphs(const ByteFont& font, std::u16string_view text) {
    std::vector<TextPiece::Glyph> glyphs;
    // NextCodePoint moves end behind the character, by two units for a surrogate pair, so start
    // and end enclose what was typed.
    for (size_t end = 0; end < text.size();) {
        const size_t start = end;
        const char32_t character = base::NextCodePoint(text, end);
        if (IsFormatCharacter(character)) continue;
        const auto code = font.codes.find(character);
        const bool isMissing = code == font.codes.end();
        // What the font lacks is drawn as a question mark but keeps its own character as the
        // meaning, so it can still be read from the page.
        const uint8_t byte = isMissing ? uint8_t{'?'} : code->second;
        std::u16string typed(text.substr(start, end - start));
        glyphs.push_back({.code = byte,
                          .advance = font.advances[byte],
                          .text = isMissing ? u"?" : typed,
                          .meaning = isMissing ? typed : u"",
                          .width = font.advances[byte]});
    }
    return glyphs;
}

// Gives each glyph the character that it stands for by itself, and the first of the others what is left. The glyphs are
// in the order of the text.
void ShareText(const TrueTypeFontInfo& program, std::u16string_view text, std::span<TextPiece::Glyph*> glyphs) {
    // For an "ffi" ligature no letter has the glyph as its own, so all three gather here and go to
    // that glyph together. A letter and a mark with a glyph each get one character apiece, and
    // nothing is left.
    std::u16string left;
    for (size_t start = 0, end = 0; end < text.size(); start = end) {
        const uint16_t plain = program.GlyphForCharacter(base::NextCodePoint(text, end));
        // A glyph that has its text already is passed over, so two equal characters go to two
        // equal glyphs.
        const auto own = std::ranges::find_if(glyphs, [&](const TextPiece::Glyph* each) {
            return each->code == program.CidOfGlyph(plain) && each->text.empty();
        });
        (own == glyphs.end() ? left : (*own)->text) += text.substr(start, end - start);
    }
    // Some glyph must take the rest, or those characters would be lost to a reader; if all have
    // text, the first gets it as well.
    const auto first = std::ranges::find_if(glyphs, [](const TextPiece::Glyph* each) { return each->text.empty(); });
    (first == glyphs.end() ? glyphs.front() : *first)->text += left;
}

// Several marks on one letter come in the order in which they are stacked, and are read as they were typed.
void SortMarks(std::u16string_view text, std::span<TextPiece::Glyph*> glyphs) {
    // A mark is known by its advance of 0, not by its character.
    const auto isMark = [](const TextPiece::Glyph* each) { return each->advance == 0 && !each->text.empty(); };
    // The group ends at a glyph that is no mark, and the step jumps over that one.
    for (size_t from = 0, to = 0; from < glyphs.size(); from = ++to) {
        while (to < glyphs.size() && isMark(glyphs[to])) ++to;
        for (size_t i = from; i < to; ++i) {
            // An insertion sort by where the texts occur in what was typed. Whole glyphs are
            // swapped, so codes and offsets move along with their text.
            for (size_t k = i; k > from && text.find(glyphs[k]->text) < text.find(glyphs[k - 1]->text); --k)
                std::swap(*glyphs[k], *glyphs[k - 1]);
        }
    }
    // A letter may bring one of its marks along, which was typed behind the other.
    const bool isPointed = glyphs.size() == 2 && glyphs[0]->text.size() > 1 && isMark(glyphs[1]) &&
                           std::ranges::all_of(text.substr(1), base::IsMark);
    // Say a letter L with marks a and b was typed as "Lab", and one glyph shows L with b, the
    // other a. Read in turn they give "Lba", so the first glyph is made to mean "L" and the second
    // "ab".
    if (!isPointed || glyphs[0]->text + glyphs[1]->text == text) return;
    glyphs[0]->meaning = text.substr(0, 1);
    glyphs[1]->meaning = text.substr(1);
}

// A font says what a glyph shows wherever it stands: a bracket the character that looks like it from left to right, and
// the glyph for all that the font lacks nothing that could be read.
void NameByShape(const TrueTypeFontInfo& program, TextPiece::Glyph& glyph) {
    // Moves the present text into the meaning, so what was typed is kept when the font's own
    // reading takes its place.
    const auto rename = [&](std::u16string text) { glyph.meaning = std::exchange(glyph.text, std::move(text)); };
    const auto isGlyphOf = [&](char32_t character) {
        return program.CidOfGlyph(program.GlyphForCharacter(character)) == glyph.code;
    };
    if (glyph.code == 0) return rename(u"\uFFFD");
    if (glyph.text.size() != 1) return;
    const char16_t character = glyph.text[0], mirrored = base::Mirrored(character);
    // In right-to-left text a typed "(" is drawn with the glyph of ")": the text becomes ")" and
    // the meaning "(".
    if (mirrored != character && isGlyphOf(mirrored)) rename({mirrored});
    if (IsFormatCharacter(character) && isGlyphOf(u' ')) rename(u" ");
}

// Of the characters that show nothing, those between letters that do not join belong to the text.
bool IsSilent(const TextPiece::Glyph& glyph) {
    // The meaning comes first, because NameByShape may have moved the format character there and
    // put a blank into the text.
    const std::u16string& text = glyph.meaning.empty() ? glyph.text : glyph.meaning;
    return text.size() == 1 && IsFormatCharacter(text[0]) && text[0] != kNonJoiner && text[0] != kJoiner;
}

// Programs that read the page sort right-to-left text by where its glyphs stand, take one that is drawn above or below
// the line for another line, and turn the letters of a ligature around. So each letter gets a place of its own on the
// line, with a glyph that shows nothing where there is none.
std::vector<TextPiece::Glyph> LetterByLetter(std::vector<TextPiece::Glyph> glyphs, uint16_t invisible) {
    std::vector<TextPiece::Glyph> result;
    for (TextPiece::Glyph& glyph : glyphs) {
        const std::u16string letters = glyph.Meaning();
        // Only joiners are left here, since IsSilent took out the other format characters. They
        // are replaced by a glyph without an advance.
        if (letters.size() == 1 && IsFormatCharacter(letters[0])) glyph = {.code = invisible, .meaning = letters};
        if ((glyph.x != 0 || glyph.y != 0) && !letters.empty()) {
            // A glyph off its place is not read itself: its letters go to invisible glyphs on the
            // line, the last one first, as the result runs from left to right in right-to-left
            // text.
            for (size_t i = letters.size(); i-- > 0;)
                result.push_back({.code = invisible, .meaning = letters.substr(i, 1)});
            // Keeps the drawn glyph within the ActualText span of the invisible one before it, so
            // that it isn't read a second time.
            glyph.belongsToLast = true;
            result.push_back(std::move(glyph));
            // With offsets of 0, this brings the text back to the line while the span is still
            // open.
            result.push_back({.code = invisible, .belongsToLast = true});
        } else if (letters.size() > 1 && glyph.code != 0) {
            // From the left: the marks on its last letter, that letter, and those before it.
            size_t shown = letters.size() - 1;
            while (shown > 0 && base::IsMark(letters[shown])) --shown;
            // For two letters and a mark, "abm", the result from the left is an invisible glyph
            // for m, the drawn glyph for b and an invisible one for a. Only the drawn one has an
            // advance.
            for (size_t i = letters.size(); i-- > 0;) {
                if (i == shown) {
                    glyph.meaning = letters.substr(i, 1);
                    result.push_back(std::move(glyph));
                } else {
                    result.push_back({.code = invisible, .meaning = letters.substr(i, 1)});
                }
            }
        } else {
            result.push_back(std::move(glyph));
        }
    }
    return result;
}

std::vector<TextPiece::Glyph> ShapedGlyphs(const base::TextShaper& shaper, const TrueTypeFontInfo& program,
                                           std::u16string_view text, bool rightToLeft) {
    std::vector<base::ShapedGlyph> shaped = shaper.Shape(text, rightToLeft);
    std::vector<TextPiece::Glyph> glyphs;
    const double em = program.unitsPerEm;
    for (const base::ShapedGlyph& each : shaped) {
        // The advance is the shaper's and the width the font's own; ShownGlyphs makes up the
        // difference between them with adjustments.
        glyphs.push_back({.code = program.CidOfGlyph(each.glyph),
                          .advance = each.advance / em,
                          .x = each.x / em,
                          .y = each.y / em,
                          .width = program.AdvanceForGlyph(each.glyph) / em});
    }
    // What several glyphs show together is shared out among them.
    std::vector<TextPiece::Glyph*> inOrder;
    // These are pointers into glyphs, which must not grow or shrink until the sharing is done.
    for (TextPiece::Glyph& each : glyphs) inOrder.push_back(&each);
    if (rightToLeft) {
        // Both lists are turned together, so that they stay parallel and the starts rise in the
        // order of the text.
        std::ranges::reverse(inOrder);
        std::ranges::reverse(shaped);
    }
    // Glyphs with one start show a stretch of text together, which reaches to the next start. With
    // starts 0, 0 and 2 in three units, the first two share units 0 and 1, and the third has unit
    // 2.
    for (size_t first = 0, next = 0; first < shaped.size(); first = next) {
        while (next < shaped.size() && shaped[next].start == shaped[first].start) ++next;
        const size_t start = shaped[first].start, end = next < shaped.size() ? shaped[next].start : text.size();
        const std::u16string_view own = text.substr(start, end - start);
        const auto group = std::span(inOrder).subspan(first, next - first);
        ShareText(program, own, group);
        SortMarks(own, group);
    }
    // Has to follow the sharing, as it works on the text of each glyph, and precede the removal,
    // which looks at the meaning it leaves.
    for (TextPiece::Glyph& each : glyphs) NameByShape(program, each);
    std::erase_if(glyphs, [](const TextPiece::Glyph& each) { return IsSilent(each); });
    // Without an invisible glyph there is nothing to give the letters a place with, so the shaped
    // glyphs stay as they are.
    const uint16_t invisible = rightToLeft ? shaper.InvisibleGlyph() : uint16_t{0};
    return invisible ? LetterByLetter(std::move(glyphs), program.CidOfGlyph(invisible)) : glyphs;
}

std::vector<TextPiece::Glyph> PlainGlyphs(const TrueTypeFontInfo& program, std::u16string_view text, bool vertical) {
    std::vector<TextPiece::Glyph> glyphs;
    glyphs.reserve(text.size());
    for (size_t start = 0, end = 0; end < text.size(); start = end) {
        const char32_t character = base::NextCodePoint(text, end);
        if (IsFormatCharacter(character)) continue;
        const uint16_t glyph = program.GlyphForCharacter(character);
        // Downwards it is the height that counts, which AdvanceOrEm gives.
        const double units = vertical ? program.AdvanceOrEm(glyph) : program.AdvanceForGlyph(glyph);
        const double advance = units / program.unitsPerEm;
        TextPiece::Glyph& shown = glyphs.emplace_back();
        shown.code = program.CidOfGlyph(glyph);
        shown.advance = shown.width = advance;
        shown.text = text.substr(start, end - start);
        // Glyph 0 is still drawn; its text says that it shows no known character, and what was
        // typed becomes the meaning.
        if (!glyph) shown.meaning = std::exchange(shown.text, u"\uFFFD");
    }
    return glyphs;
}

// Text from right to left in a font without rules for it.
template <class MakeGlyphs>
std::vector<TextPiece::Glyph> Turned(std::u16string_view text, MakeGlyphs makeGlyphs) {
    // The typed "(a" is looked up as ")a" and then turned, so "a" stands left of ")". That glyph
    // keeps ")" as its text and gets "(" as its meaning.
    std::u16string mirrored(text);
    std::ranges::transform(mirrored, mirrored.begin(), base::Mirrored);
    std::vector<TextPiece::Glyph> glyphs = makeGlyphs(mirrored);
    for (TextPiece::Glyph& each : glyphs) {
        const bool isMirrored = each.text.size() == 1 && base::Mirrored(each.text[0]) != each.text[0];
        if (isMirrored) each.meaning = {base::Mirrored(each.text[0])};
    }
    std::ranges::reverse(glyphs);
    return glyphs;
}

// A standard font with other glyphs at some codes.
ByteFont RenamedByteFont(const FontRecord& record) {
    const ByteFont& usual = StandardByteFont(ClassifyStandardFont(record.fontName));
    ByteFont font = usual;
    // The usual characters of renamed codes go first; afterwards this would remove the new entries
    // as well.
    std::erase_if(font.codes, [&](const auto& code) { return record.glyphNames.contains(code.second); });
    for (const auto& [code, name] : record.glyphNames) {
        const char32_t character = GlyphNameToUnicode(name);
        font.codes[character] = code;
        // The width is that of the same character at its usual code. If the standard font doesn't
        // have the character, the code keeps the width it had.
        if (usual.codes.contains(character)) font.advances[code] = usual.advances[usual.codes.at(character)];
    }
    return font;
}

// Empty when the CMap has no code for the character.
const std::string& CMapCodeOf(CMapFontRecord& font, char32_t character) {
    const auto [known, isNew] = font.knownCodes.try_emplace(character);
    std::string& bytes = known->second;
    // An empty result is remembered too, so a character that the CMap lacks is looked up only
    // once.
    if (!isNew) return bytes;
    std::u16string text;
    base::AppendCodePoint(text, character);
    if (font.codesAreUtf16) {
        // A character beyond the first plane takes both halves of its pair: U+1F600 gives the code
        // D83DDE00, written as four bytes.
        const uint32_t code = text.size() == 1 ? text[0] : uint32_t{text[0]} << 16 | text[1];
        if (font.cmap->CodeToCid(code) >= 0) base::AppendBigEndian(bytes, code, 2 * static_cast<unsigned>(text.size()));
    } else if (const auto texts = LoadToUnicodeCMap(font.cmap->ordering)) {
        // Here the way is from the text to CIDs and back to a code. Several CIDs may stand for one
        // character, and the first that the CMap can reach is taken.
        for (const uint32_t cid : texts->CodesOf(text)) {
            if (font.cmap->AppendCodeOf(cid, bytes)) break;
        }
    }
    return bytes;
}

std::vector<TextPiece::Glyph> CMapGlyphs(FontRecords& fonts, CMapFontRecord& font, std::u16string_view text) {
    const TrueTypeFontInfo* program =
        font.programIndex < 0 ? nullptr : &fonts.programs[static_cast<size_t>(font.programIndex)];
    std::vector<TextPiece::Glyph> glyphs;
    for (size_t start = 0, end = 0; end < text.size(); start = end) {
        const char32_t character = base::NextCodePoint(text, end);
        const std::string& code = CMapCodeOf(font, character);
        const uint16_t glyph =
            program && !font.cmap->IsVertical() ? program->GlyphForCharacter(character) : uint16_t{0};
        // Without a program to ask, or when writing downwards, a character takes a whole em.
        const double advance = glyph ? static_cast<double>(program->AdvanceForGlyph(glyph)) / program->unitsPerEm : 1;
        // Unlike in a one-byte font, a character without a code gives no glyph at all.
        if (code.empty()) continue;
        glyphs.push_back({.advance = advance,
                          .text = std::u16string(text.substr(start, end - start)),
                          .cmapCode = code,
                          .width = advance});
    }
    return glyphs;
}

struct LineRun {
    std::u16string text;
    uint8_t level = 0;
    // followsDeeper tells that the character typed just before the run has a higher level,
    // endsLine that the run holds the last character typed, which need not be the rightmost.
    bool rightToLeft = false, followsDeeper = false, endsLine = false;
};

// In a line of level 0, a blank typed after a right-to-left word of level 1 starts a run that
// follows a deeper one.
LineRun RunOf(std::u16string_view line, std::span<const uint8_t> levels, const base::DirectedRun& run) {
    return {Composed(line.substr(run.start, run.end - run.start)), run.level, run.RightToLeft(),
            run.start > 0 && levels[run.start - 1] > run.level, run.end == line.size()};
}

// Programs that read the page see only where blanks and signs stand, and count those beside a number or a word that
// runs the other way with it. Marks that show nothing say where they belong.
void MarkSides(const LineRun& run, std::vector<TextPiece>& pieces) {
    // Needs the pieces in typed order: only the glyphs within a right-to-left piece are turned
    // back here. The pointers then run as the text is read, across pieces.
    std::vector<TextPiece::Glyph*> glyphs;  // as they are read
    for (TextPiece& piece : pieces) {
        const size_t first = glyphs.size();
        for (TextPiece::Glyph& glyph : piece.glyphs) glyphs.push_back(&glyph);
        if (run.rightToLeft) std::reverse(glyphs.begin() + static_cast<ptrdiff_t>(first), glyphs.end());
    }
    std::u16string typed;  // the first character of each
    // A glyph without a meaning is entered as 0, so that the positions in typed match those in
    // glyphs; isSign passes over it.
    for (const TextPiece::Glyph* glyph : glyphs) typed += glyph->Meaning().empty() ? u'\0' : glyph->Meaning()[0];
    const auto isSign = [&](size_t i) { return i < typed.size() && typed[i] && base::HasNoDirection(typed[i]); };
    const bool isFirstMarked = run.followsDeeper && isSign(0);
    if (!run.rightToLeft) {
        if (isFirstMarked) glyphs[0]->meaning = kLeftToRightMark + glyphs[0]->Meaning();
        return;
    }
    for (size_t i = 0; i < glyphs.size(); ++i) {
        if (!isSign(i)) continue;
        const bool isLast = i + 1 == glyphs.size();
        // Such a sign is marked when it ends the run or another sign follows.
        const bool isCountedWithNumbers = base::IsOfNumbers(typed[i]) && (isLast || isSign(i + 1));
        std::u16string meaning = glyphs[i]->Meaning();
        if (isCountedWithNumbers || (isLast && run.endsLine)) meaning.insert(0, 1, kRightToLeftMark);
        if (i == 0 && isFirstMarked) meaning += kRightToLeftMark;
        // A meaning is stored only where a mark was added, so other glyphs need no span of their
        // own.
        if (meaning != glyphs[i]->Meaning()) glyphs[i]->meaning = std::move(meaning);
    }
}

// Whether a glyph stands for another text here than its font says.
bool SaysOtherwise(const FontRecord& font, const TextPiece::Glyph& glyph) {
    // In a font with a program, the glyph's recorded text counts and not the one found now. If one
    // glyph serves two characters and was recorded for the first, the second needs a span.
    const auto used = font.HasProgram() ? font.usedGlyphs.find(glyph.code) : font.usedGlyphs.end();
    return glyph.Meaning() != (used == font.usedGlyphs.end() ? glyph.text : used->second);
}

// Gathers pieces from left to right, so runs have to be added in that order too.
class Cutter {
  public:
    explicit Cutter(TTavroPdfDoc& doc) : doc_(doc) {}

    void Add(const LineRun& run, int32_t font) {
        std::vector<TextPiece> pieces;
        for (size_t start = 0; start < run.text.size();) {
            size_t end = start;
            const int32_t chosen = FontFor(base::NextCodePoint(run.text, end), font);
            // end moves on only past characters that are accepted; the one that needs another font
            // starts the next piece.
            for (size_t next = end; next < run.text.size(); end = next) {
                const char32_t character = base::NextCodePoint(run.text, next);
                // Format characters stay with the piece before them, so a joiner doesn't cut a
                // word. The others are compared by the font asked for, not the last one chosen, so
                // the text returns to it as soon as it can.
                if (!IsFormatCharacter(character) && FontFor(character, font) != chosen) break;
            }
            pieces.push_back(
                PieceOf(chosen, std::u16string_view(run.text).substr(start, end - start), run.rightToLeft));
            pieces.back().level = run.level;
            start = end;
        }
        // Must come before the pieces are reversed, as it expects them in the order of the text.
        if (run.rightToLeft || run.followsDeeper) MarkSides(run, pieces);
        if (run.rightToLeft) std::ranges::reverse(pieces);
        std::ranges::move(pieces, std::back_inserter(result));
    }

    std::vector<TextPiece> result;

  private:
    const FontRecord& Record(int32_t font) const { return doc_.fonts->fonts[static_cast<size_t>(font)]; }

    const ByteFont& Bytes(int32_t font) {
        const FontRecord& record = Record(font);
        // Unchanged standard fonts share one table; the others get theirs once per Cutter.
        // References to either stay good, as the map doesn't move its elements when it grows.
        if (record.IsStandard() && record.glyphNames.empty())
            return StandardByteFont(ClassifyStandardFont(record.fontName));
        const auto [known, isNew] = byteFonts_.try_emplace(font);
        if (isNew) {
            known->second = record.IsStandard()
                                ? RenamedByteFont(record)
                                : Type1ByteFont(doc_.fonts->type1Fonts[static_cast<size_t>(record.type1Index)]);
        }
        return known->second;
    }

    CMapFontRecord* CMapOf(int32_t font) {
        const int32_t index = Record(font).cmapIndex;
        return index < 0 ? nullptr : &doc_.fonts->cmapFonts[static_cast<size_t>(index)];
    }

    int32_t FontFor(char32_t character, int32_t font) {
        // Another font would not write downwards.
        if (IsFormatCharacter(character) || IsVerticalFont(doc_, font)) return font;
        // A font with a program is not tested here but handed to FontCoveringChar, as is a
        // character that the CMap or the byte codes lack.
        if (CMapFontRecord* codes = CMapOf(font)) {
            if (!CMapCodeOf(*codes, character).empty()) return font;
        } else if (!Record(font).HasProgram() && Bytes(font).codes.count(character)) {
            return font;
        }
        return FontCoveringChar(doc_, character, font);
    }

    TextPiece PieceOf(int32_t font, std::u16string_view text, bool rightToLeft) {
        if (Record(font).HasProgram()) return ProgramPiece(font, text, rightToLeft);
        const auto glyphsOf = [&](std::u16string_view part) {
            CMapFontRecord* codes = CMapOf(font);
            return codes ? CMapGlyphs(*doc_.fonts, *codes, part) : ByteGlyphs(Bytes(font), part);
        };
        return {.font = font, .glyphs = rightToLeft ? Turned(text, glyphsOf) : glyphsOf(text)};
    }

    TextPiece ProgramPiece(int32_t font, std::u16string_view text, bool rightToLeft) {
        const int32_t index = Record(font).programIndex;
        const TrueTypeFontInfo& program = doc_.fonts->programs[static_cast<size_t>(index)];
        const bool vertical = Record(font).vertical;
        TextPiece piece{.font = font};
        for (std::u16string_view rest = text; !rest.empty();) {
            // Vertical text is taken whole and without shaping.
            const base::ScriptPart part = vertical ? base::ScriptPart{rest.size()} : base::FirstScriptPart(rest);
            const std::u16string_view own = rest.substr(0, part.length);
            std::vector<TextPiece::Glyph> glyphs;
            // From right to left even a script that needs no shaping goes through the shaper,
            // which also puts the glyphs in order.
            if (part.isShaped || (rightToLeft && !vertical)) {
                // The shaper is kept with the document under the program's index, so it is made
                // once and serves later lines as well.
                const base::TextShaper& shaper = doc_.fonts->shapers.try_emplace(index, program.fontData).first->second;
                glyphs = ShapedGlyphs(shaper, program, own, rightToLeft);
            } else {
                glyphs = PlainGlyphs(program, own, vertical);
            }
            if (piece.glyphs.empty()) {
                piece.glyphs = std::move(glyphs);
            } else {
                // The parts come as typed, and the glyphs of a piece stand from left to right: in
                // right-to-left text a later part belongs in front.
                piece.glyphs.insert(rightToLeft ? piece.glyphs.begin() : piece.glyphs.end(),
                                    std::make_move_iterator(glyphs.begin()), std::make_move_iterator(glyphs.end()));
            }
            // When glyphs change places, no single one can say what was typed there. The whole
            // text of the piece, not only of this part, is then given at once.
            if (part.isReordered) piece.composed = text;
            rest.remove_prefix(part.length);
        }
        return piece;
    }

    TTavroPdfDoc& doc_;
    std::unordered_map<int32_t, ByteFont> byteFonts_;
};

}  // namespace

// Counts the advances wanted by the layout, without any word spacing.
double TextPiece::Width(double size) const {
    return size * std::accumulate(glyphs.begin(), glyphs.end(), 0.0,
                                  [](double sum, const Glyph& glyph) { return sum + glyph.advance; });
}

std::vector<TextPiece> CutIntoPieces(TTavroPdfDoc& doc, std::u16string_view text, int32_t font,
                                     std::span<const uint8_t> levels) {
    std::u16string line(text);
    // Control characters become blanks one for one, so that the levels given for the text still
    // fit the line.
    std::ranges::replace_if(
        line, [](char16_t c) { return c < ' '; }, u' ');
    Cutter cutter(doc);
    if (!base::MayRunRightToLeft(line) && levels.empty()) {
        // The other fields of the run keep their defaults: level 0, from left to right, with no
        // sides to mark.
        cutter.Add({Composed(line)}, font);
        return std::move(cutter.result);
    }
    // levels is only a view, so the computed ones need an owner that lasts through the loop.
    const std::vector<uint8_t> own = levels.empty() ? base::DirectionLevels(line) : std::vector<uint8_t>();
    if (levels.empty()) levels = own;
    for (const base::DirectedRun& run : base::RunsFromLeft(levels)) cutter.Add(RunOf(line, levels, run), font);
    return std::move(cutter.result);
}

bool NeedsFontRules(std::u16string_view text) {
    if (base::MayRunRightToLeft(text)) return true;
    while (!text.empty()) {
        const base::ScriptPart part = base::FirstScriptPart(text);
        if (part.isShaped) return true;
        text.remove_prefix(part.length);
    }
    return false;
}

std::string ShownGlyphs(const FontRecord& font, const TextPiece& piece, double size, double wordSpacing) {
    // In ems: a shift of less than 0.05 thousandths is not written.
    constexpr double kNothing = 5e-5;
    std::string text;
    const auto beginSpan = [&](std::u16string_view meaning) {
        text += "/Span <</ActualText <FEFF";
        // The text follows as UTF-16 with the high byte first, which the FEFF in front announces.
        for (const char16_t unit : meaning) AppendHex(text, unit, 4);
        text += ">>> BDC\n";
    };
    if (!piece.composed.empty()) beginSpan(piece.composed);
    text += "[<";
    bool isInSpan = false;
    double at = 0, place = 0, up = 0;  // where the next glyph would be drawn, and where it belongs
    const auto moveTo = [&](double wanted) {
        // Numbers in a TJ array are thousandths of an em and move to the left. From 0.5 to 0.6 em
        // the number is -100.
        if (std::abs(wanted - at) > kNothing) text += "> " + FormatRealDecimals(1000 * (at - wanted), 2) + " <";
        at = wanted;
    };
    for (const TextPiece::Glyph& glyph : piece.glyphs) {
        // A piece with a composed text is in one span already, so its glyphs get none of their
        // own.
        const bool isOther = piece.composed.empty() && SaysOtherwise(font, glyph);
        // Operators can't stand inside an array, so the TJ is finished before the span ends and a
        // new one is begun.
        if (isInSpan && !glyph.belongsToLast) text += std::exchange(isInSpan, false) ? ">] TJ\nEMC\n[<" : "";
        // The rise is in units of text space, not in thousandths like the shifts, hence the
        // product with the size.
        if (glyph.y != up) text += ">] TJ " + FormatRealDecimals(glyph.y * size, 3) + " Ts [<";
        up = glyph.y;
        moveTo(place + glyph.x);
        if (isOther && !isInSpan) {
            text += ">] TJ\n";
            beginSpan(glyph.Meaning());
            text += "[<";
            isInSpan = true;
        }
        // Fonts with a program take two bytes for a glyph and the others one. Codes from a CMap
        // bring their own length.
        if (glyph.cmapCode.empty()) AppendHex(text, glyph.code, font.HasProgram() ? 4 : 2);
        for (const char byte : glyph.cmapCode) AppendHex(text, static_cast<uint8_t>(byte), 2);
        // at follows what a viewer does, which advances by the font's width; place follows the
        // layout. Their difference becomes the next shift.
        at += glyph.width;
        // The spacing is in text units and place in ems: 3 at size 12 adds 0.25 em behind a blank,
        // written as -250.
        place += glyph.advance + (glyph.IsBlank() ? wordSpacing / size : 0);
    }
    if (isInSpan) text += ">] TJ\nEMC\n[<";
    // Also makes up for the last glyph, so the position after the piece is where its advances end.
    moveTo(place);
    text += ">] TJ\n";
    // The rise is part of the text state and would otherwise lift what is written next.
    if (up != 0) text += "0 Ts\n";
    if (!piece.composed.empty()) text += "EMC\n";
    return text;
}

// What is returned opens marked content, so a caller that gets more than an empty text has to
// write the EMC behind the line.
std::string_view BeginMixedLine(std::span<const TextPiece> line) {
    if (line.empty()) return {};
    // The lowest level is taken as the direction of the whole line, odd meaning right to left:
    // levels 1, 2, 1 give RlTb, and 0, 1 give LrTb. Pieces of a single level need no span.
    const uint8_t lowest = std::ranges::min_element(line, {}, &TextPiece::level)->level;
    if (std::ranges::all_of(line, [lowest](const TextPiece& piece) { return piece.level == lowest; })) return {};
    return lowest % 2 ? "/Span <</WritingMode /RlTb>> BDC\n" : "/Span <</WritingMode /LrTb>> BDC\n";
}

double WidthOf(const std::vector<TextPiece>& pieces, double size) {
    return std::accumulate(pieces.begin(), pieces.end(), 0.0,
                           [&](double sum, const TextPiece& piece) { return sum + piece.Width(size); });
}

}  // namespace tavro
