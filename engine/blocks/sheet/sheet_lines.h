#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/blocks/sheet/sheet_places.h"
#include "engine/content/reading/sentences.h"

namespace tavro {

// Stands in a sheet's text for what is drawn there and means nothing.
constexpr char16_t kNoLetter = 0xFFFF;
// Signs that stand for what is drawn in front of a text.
constexpr char16_t kBullet = 0x2022, kEmptyBox = 0x2610, kTickedBox = 0x2612, kFilledBox = 0x25A0;

constexpr double kWordGap = 0.12;  // the least between two words, of the size of letters

// Lines from the top, of the words with these indices.
std::vector<SheetLine> LinesOfWords(const PageSheet& sheet, WordIndices words);
SheetLine LineOfWords(const PageSheet& sheet, WordIndices words);  // of words that are known to stand on one

inline std::u16string_view TextOfWord(const PageSheet& sheet, const SheetWord& word) {
    return std::u16string_view(sheet.text).substr(word.start, word.end - word.start);
}
inline std::u16string_view TextOfWord(const PageSheet& sheet, uint32_t word) {
    return TextOfWord(sheet, sheet.words[word]);
}
inline const SheetWord& WordAt(const PageSheet& sheet, const SheetLine& line, size_t place) {
    return sheet.words[line.words[place]];
}
// What its first and its last word say.
inline std::u16string_view FirstWord(const PageSheet& sheet, const SheetLine& line) {
    return TextOfWord(sheet, line.words.front());
}
inline std::u16string_view LastWord(const PageSheet& sheet, const SheetLine& line) {
    return TextOfWord(sheet, line.words.back());
}
// How wide the gap in front of one of its words is.
inline double GapBefore(const PageSheet& sheet, const SheetLine& line, size_t place) {
    return WordAt(sheet, line, place).left - WordAt(sheet, line, place - 1).right;
}
const BlockLook& LookOfWord(const PageSheet& sheet, uint32_t word);  // that of its first character
const BlockLook& LookAt(const PageSheet& sheet, uint32_t unit);
std::u16string TextOfLine(const PageSheet& sheet, const SheetLine& line);
// The words of a line between its wide gaps.
std::vector<std::span<const uint32_t>> PartsOfLine(const SheetLine& line);
// The row of dots that leads to a number at the end of a line, by places in its words; empty without one.
struct Leader {
    size_t first = 0, end = 0;
    bool IsEmpty() const { return first == end; }
};
Leader LeaderOf(const PageSheet& sheet, const SheetLine& line);
// Whether a line has nothing but one sign, over and over, as "=====" between the rows of a typed list.
bool IsTypedRule(const PageSheet& sheet, const SheetLine& line);
// Whether a line is there to write on: nothing but dots, or letters that are drawn as a line.
bool IsToWriteOn(const PageSheet& sheet, const SheetLine& line);
// Whether the gap in front of a word is blanks alone, in a font whose letters and blanks are equally wide: there they
// put words below each other, as tab stops do elsewhere.
bool AreBlanksTyped(const PageSheet& sheet, uint32_t word);
// Whether a line ends with a part of a word; `next` is the line below, if there is one.
bool IsWordDivided(const PageSheet& sheet, const SheetLine& line, const SheetLine* next);
bool IsWholeBold(const PageSheet& sheet, const SheetLine& line);
// Where a line ends without a comma or a full stop behind ideographs: those may stand in the margin. So may pictures.
double RightOfText(const PageSheet& sheet, const SheetLine& line);

// How an item of a list begins.
struct ListMark {
    enum class Kind : uint8_t { Bullet, Number, Letter, Roman, WideNumber, Ideograph, Circled } kind = Kind::Bullet;
    int32_t value = 0;
};
std::optional<ListMark> ParseListMark(std::u16string_view word);
// What letters mean as a Roman number, in whatever order they stand; 0 if one of them is no digit.
int64_t RomanValue(std::u16string_view text);
// The length of the mark that a word begins with when the text of the item touches it; or 0.
size_t MarkLengthOf(std::u16string_view word);
bool IsWebAddress(std::u16string_view word);
// Whether a text is what stands in front of an item or a section: "a)", "1.1", "§ 7", "Sec. 7".
bool IsLabel(std::u16string_view text);

// Words in the order in which they are read become the pieces of a paragraph.
class PieceWriter {
  public:
    PieceWriter(const PageSheet& sheet, std::vector<BlockPiece>& pieces) : sheet_(sheet), pieces_(pieces) {}

    // `first` leaves out the words before it. Behind another line words that were divided become whole.
    void AddLine(const SheetLine& line, size_t first = 0);
    void AddWord(uint32_t word, size_t blanks);
    void AddText(char16_t unit);  // in the look of what stands before it
    // In a line that is a paragraph by itself typed blanks keep words below those of other lines.
    void KeepBlanks() { keepsBlanks_ = true; }
    bool KeepsBlanks(const SheetLine& line, size_t word) const;  // in front of that word

  private:
    const PageSheet& sheet_;
    std::vector<BlockPiece>& pieces_;
    bool keepsBlanks_ = false;
    bool endsWithBlank_ = false;  // the last line, in a document where that tells something
};
// Puts one text behind another as if a line ended between them.
void JoinPieces(std::vector<BlockPiece>& pieces, std::vector<BlockPiece> next);

}  // namespace tavro
