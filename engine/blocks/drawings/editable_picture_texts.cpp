#include "engine/blocks/drawings/editable_picture_texts.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <utility>

#include "engine/blocks/drawings/charts.h"
#include "engine/blocks/drawings/page_pictures.h"
#include "engine/blocks/paragraphs/line_boxes.h"
#include "engine/blocks/paragraphs/line_starts.h"
#include "engine/blocks/sheet/sheet_lines.h"
#include "engine/blocks/sheet/sheet_places.h"
#include "engine/content/reading/amounts.h"
#include "engine/fonts/system/substitute_font.h"
#include "platform/base/text.h"
#include "platform/base/written_numbers.h"

namespace tavro {
namespace {

// Words that are read together: those of a line without wide gaps, and the lines below each other. What is drawn
// between them parts them.
class TextGrouper {
  public:
    TextGrouper(std::vector<SheetWord>& words, const std::vector<Rect>& lines) : words_(words), lines_(lines) {}

    // Numbers the texts from 1 on.
    void Group() {
        int32_t count = 0;
        for (SheetWord& first : words_) {
            if (first.drawnText > 0) continue;
            first.drawnText = ++count;
            for (std::vector<const SheetWord*> open{&first}; !open.empty();) {
                const SheetWord& word = *open.back();
                open.pop_back();
                for (SheetWord& other : words_) {
                    if (other.drawnText > 0 || !AreTogether(word, other)) continue;
                    other.drawnText = count;
                    open.push_back(&other);
                }
            }
        }
    }

  private:
    bool AreTogether(const SheetWord& one, const SheetWord& other) const {
        constexpr double kWidestGap = 0.9, kLowest = 0.8, kHighest = 1.7, kSameSize = 0.3;
        const double size = std::max(one.size, other.size), down = std::abs(one.y - other.y);
        const double gap = std::max(one.left, other.left) - std::min(one.right, other.right);
        if (one.picture != other.picture || std::abs(one.size - other.size) > kSameSize * size) return false;
        const bool isLine = AreOnOneLine(one, other) && gap < kWidestGap * size;
        const bool isBelow =
            down > kLowest * size && down < kHighest * size && gap < 0 && one.isPaintedOver == other.isPaintedOver;
        return (isLine || isBelow) && !IsLineBetween(MiddleOfWord(one), MiddleOfWord(other), isLine);
    }
    bool IsLineBetween(Point one, Point other, bool isLine) const {
        const auto [left, right] = std::minmax(one.x, other.x);
        const auto [top, bottom] = std::minmax(one.y, other.y);
        return std::ranges::any_of(lines_, [&](const Rect& line) {
            const auto [x, y] = MiddleOf(line);
            return isLine ? !IsLevel(line) && x > left && x < right && line.y0 < top && line.y1 > bottom
                          : line.Width() > line.Height() && y > top && y < bottom && line.x0 < right && line.x1 > left;
        });
    }

    std::vector<SheetWord>& words_;
    const std::vector<Rect>& lines_;
};

// Whether words say little without their picture: the numbers of an axis, the many small names of a map.
bool IsChartOrMap(const PageSheet& sheet, const std::vector<const SheetWord*>& words, const std::vector<Rect>& frames) {
    constexpr float kSmallest = 5;  // letters that people read
    const auto isSmall = [](const SheetWord* word) { return word->size < kSmallest; };
    return AreMostly(words, isSmall) || HasAxis(sheet, words, frames);
}

// Whether words are more than the labels of a drawing: sentences, or as many as a table has.
bool AreMoreThanLabels(const PageSheet& sheet, const std::vector<const SheetWord*>& words) {
    constexpr size_t kMostLabels = 500, kLongLine = 5, kMostLines = 2;  // such as a title
    constexpr double kWidestGap = 0.9;                                  // of the size of letters
    size_t lines = 0, length = 0;
    for (size_t i = 0; i < words.size(); ++i) {
        const bool goesOn = i > 0 && AreOnOneLine(*words[i], *words[i - 1]) &&
                            std::abs(words[i]->left - words[i - 1]->right) < kWidestGap * words[i]->size;
        if (!goesOn) length = 0;
        const auto text = std::u16string_view(sheet.text).substr(words[i]->start, words[i]->end - words[i]->start);
        length += std::ranges::any_of(text, base::IsLetter);
        lines += length == kLongLine;
    }
    return words.size() > kMostLabels || lines > kMostLines;
}

constexpr char16_t kUnknownSign = 0xFFFD;  // nothing but its font can show it

// Words that lie under others can't be seen.
bool LieOverEachOther(const SheetWord& one, const SheetWord& other) {
    constexpr float kLeast = 0.5F;     // of the shorter one, and of the size of letters
    constexpr uint32_t kShortest = 3;  // single signs may be drawn close to each other
    const float shared = std::min(one.right, other.right) - std::max(one.left, other.left);
    const float width = std::min(one.right - one.left, other.right - other.left);
    return std::min(one.end - one.start, other.end - other.start) >= kShortest && shared > kLeast * width &&
           std::abs(one.y - other.y) < kLeast * std::min(one.size, other.size);
}
bool LieOverEachOther(const std::vector<const SheetWord*>& words) {
    for (size_t i = 0; i < words.size(); ++i) {
        for (size_t k = i + 1; k < words.size(); ++k) {
            if (LieOverEachOther(*words[i], *words[k])) return true;
        }
    }
    return false;
}

// The texts with words that lie over others or below the longest paper, can't be seen or read, or are part of what
// isn't only text.
std::set<int32_t> TextsInPictureAlone(const PageSheet& sheet, const std::vector<Rect>& others) {
    const std::vector<SheetWord>& words = sheet.words;
    std::set<int32_t> texts;
    for (const SheetWord& word : words) {
        const auto isInIt = [&](const Rect& box) { return Overlap(BoxOfWord(word), box); };
        const bool isKnown = TextOfWord(sheet, word).find(kUnknownSign) == std::u16string_view::npos;
        if (word.isInvisible || !isKnown || word.y > kMostPaper || std::ranges::any_of(others, isInIt))
            texts.insert(word.drawnText);
        for (const SheetWord* other = &word + 1; other != words.data() + words.size(); ++other) {
            if (LieOverEachOther(word, *other)) texts.insert({word.drawnText, other->drawnText});
        }
    }
    return texts;
}

// A sheet with nothing but the words in its pictures, and what they look like.
PageSheet WordsAlone(const PageSheet& sheet) {
    PageSheet words;
    words.page = sheet.page;
    words.width = sheet.width;
    words.height = sheet.height;
    words.isMirrored = sheet.isMirrored;
    words.text = sheet.text;
    words.looks = sheet.looks;
    words.lookStarts = sheet.lookStarts;
    words.habits = std::make_shared<const TextHabits>(TextHabits{.pitches = sheet.habits->pitches});
    words.words = sheet.drawnWords;
    for (SheetWord& word : words.words) word.picture = -1;
    return words;
}

double WidthOfFirstWord(const PageSheet& sheet, const SheetLine& line) {
    const SheetWord& word = WordAt(sheet, line, 0);
    return word.right - word.left;
}

bool BeginsItem(const PageSheet& sheet, const SheetLine& line) {
    const std::optional<ListMark> mark = ParseListMark(FirstWord(sheet, line));
    return mark && mark->kind == ListMark::Kind::Number;
}

// Whether two lines are of a program. Running text in such a font has words where its lines end and begin.
bool AreOfProgram(const PageSheet& sheet, const SheetLine& before, const SheetLine& line) {
    const char16_t last = LastWord(sheet, before).back(), first = FirstWord(sheet, line)[0];
    const bool runOn = (base::IsLetter(last) || last == u',' || last == u'-') && base::IsLetter(first);
    return !runOn && IsOfFixedWidth(sheet, before) && IsOfFixedWidth(sheet, line);
}

// Lines behind which the next word would have had room are whole, as in a list of names. So are the end of one before
// the next number, and the lines of a program on a page that is laid.
std::vector<std::vector<SheetLine>> PartBehindShortLines(const PageSheet& sheet, std::vector<SheetLine> lines,
                                                         double width, bool isLaid) {
    std::vector<std::vector<SheetLine>> parts;
    double last = -HUGE_VAL;
    for (SheetLine& line : lines) {
        if (last + kUsualBlank * line.size + WidthOfFirstWord(sheet, line) < width || BeginsItem(sheet, line) ||
            (isLaid && AreOfProgram(sheet, parts.back().back(), line)))
            parts.emplace_back();
        last = line.Width();
        parts.back().push_back(std::move(line));
    }
    return parts;
}

// Whether most lines have amounts beside them, as dishes have their prices.
bool AreBesideAmounts(const PageSheet& sheet, const std::vector<SheetLine>& lines) {
    const auto isBesideAmount = [&](const SheetLine& line) {
        const SheetWord* next = nullptr;
        for (const SheetWord& word : sheet.words) {
            const bool isBehind = word.left > line.right && AreOnOneLine(word, WordAt(sheet, line, 0));
            if (isBehind && (!next || word.left < next->left)) next = &word;
        }
        return next && (IsAmount(TextOfWord(sheet, *next)) || base::IsCurrency(TextOfWord(sheet, *next)));
    };
    return AreMostly(lines, isBesideAmount);
}

// Such as the entries of a legend: one of three lines of a text that runs on mostly begins with a small letter.
bool AreLabels(const PageSheet& sheet, const std::vector<SheetLine>& lines) {
    constexpr size_t kFewest = 3;
    return lines.size() >= kFewest && std::ranges::none_of(lines, [&](const SheetLine& line) {
               return base::IsLowerCase(FirstWord(sheet, line)[0]);
           });
}

// Dishes with their prices, or prices alone.
bool EndWithAmounts(const PageSheet& sheet, const std::vector<SheetLine>& lines) {
    return std::ranges::all_of(lines, [&](const SheetLine& line) { return IsAmount(LastWord(sheet, line)); });
}

// Such as an address at the right side of a letter, or amounts below each other, which may all be as wide.
bool AreAtRight(const PageSheet& sheet, const std::vector<SheetLine>& lines, const Span& sides) {
    const auto beginsAtLeft = [&](const SheetLine& line) {
        return AreAtOnePlace(line.left, sides.left) && !IsAmount(FirstWord(sheet, line));
    };
    return !AreMostly(lines, beginsAtLeft) && std::ranges::all_of(lines, [&](const SheetLine& line) {
        return AreAtOnePlace(line.right, sides.right) && line.tabs.empty();
    });
}

// Such as the dates of a flyer. Lines that are all as long as each other say nothing.
bool AreCentered(const std::vector<SheetLine>& lines, const Span& sides) {
    const double middle = sides.Middle();
    return std::ranges::any_of(lines, [&](const SheetLine& line) { return !AreAtOnePlace(line.left, sides.left); }) &&
           std::ranges::all_of(lines, [&](const SheetLine& line) {
               return AreAtOnePlace((line.left + line.right) / 2, middle) && line.tabs.empty();
           });
}

// By how much a text may become wider on each side so that no word goes up into the line above.
double RoomBeside(const PageSheet& sheet, const std::vector<SheetLine>& part, double width) {
    constexpr double kUsual = 0.1, kPart = 0.4;
    double room = kUsual * width;
    for (size_t i = 1; i < part.size(); ++i)
        room = std::min(room, kPart * (part[i - 1].Width() + WidthOfFirstWord(sheet, part[i]) - width));
    return room;
}

struct FreeSide {
    double room;
    const SheetWord* end = nullptr;  // what is written there
};

// How much room there is at the left and the right of a text until something else is written there.
std::pair<FreeSide, FreeSide> FreeBeside(const PageSheet& sheet, const Rect& box, int32_t text) {
    constexpr double kGap = 1;
    FreeSide left{box.x0}, right{sheet.width - box.x1};
    for (const SheetWord& word : sheet.words) {
        const Rect other = BoxOfWord(word);
        const bool isBeside = other.x0 >= box.x1 || other.x1 <= box.x0;
        if (word.drawnText == text || !isBeside || MiddleOf(other).y > box.y1 || MiddleOf(other).y < box.y0) continue;
        FreeSide& side = MiddleOf(other).x < MiddleOf(box).x ? left : right;
        const double room = std::max(std::max(other.x0 - box.x1, box.x0 - other.x1) - kGap, 0.0);
        if (room < side.room) side = {room, &word};
    }
    return {left, right};
}

// How much room there is below a text until the next one.
double FreeBelow(const PageSheet& sheet, const Rect& box, int32_t text) {
    double free = sheet.height - box.y1;
    for (const SheetWord& word : sheet.words) {
        const Rect other = BoxOfWord(word);
        if (word.drawnText != text && other.x0 < box.x1 && other.x1 > box.x0 && MiddleOf(other).y > box.y1)
            free = std::min(free, other.y0 - box.y1);
    }
    return free;
}

// A line by itself stands where others begin or end, else its middle stays.
ParagraphBlock::Align AlignOfLine(const PageSheet& sheet, const Rect& box, int32_t text) {
    size_t begin = 0, end = 0;
    for (size_t i = 0; i < sheet.words.size(); ++i) {
        const SheetWord& word = sheet.words[i];
        if (word.drawnText == text) continue;
        const bool isFirst = i == 0 || sheet.words[i - 1].drawnText != word.drawnText || !word.followsBlank;
        const bool isLast = i + 1 == sheet.words.size() || sheet.words[i + 1].drawnText != word.drawnText ||
                            !sheet.words[i + 1].followsBlank;
        begin += isFirst && AreAtOnePlace(word.left, box.x0);
        end += isLast && AreAtOnePlace(word.right, box.x1);
    }
    using Align = ParagraphBlock::Align;
    return begin + end == 0 ? Align::Center : begin > end ? Align::Start : Align::End;
}

// How wide a text is in the font that there is for it.
double WidthOfText(const ParagraphBlock& text) {
    double width = 0;
    for (const BlockPiece& piece : text.pieces) {
        const BlockLook& look = piece.look;
        const auto font = SubstituteFont::For({base::EncodeUtf8(look.font), look.isBold, look.isItalic, ""});
        for (size_t i = 0; i < piece.text.size();)
            width += look.size * look.stretch * font->Advance(base::NextCodePoint(piece.text, i)) + look.spacing;
    }
    return width;
}

// Makes letters narrower that would take more room than there is, as those of another font may.
void Narrow(ParagraphBlock& text, double room) {
    constexpr double kHair = 0.02, kNarrowest = 0.6, kStep = 0.01;
    const double width = WidthOfText(text);
    if (width <= (1 + kHair) * room) return;
    const double scale = std::max(room / width, kNarrowest);
    for (BlockPiece& piece : text.pieces)
        piece.look.stretch = std::max(std::floor(piece.look.stretch * scale / kStep), 1.0) * kStep;
}

// The room in which a text that runs on has its lines.
double RoomOfLines(const PageSheet& sheet, const PlacedParagraph& text) {
    double room = 0;
    for (const SheetLine& line : LinesOfWords(sheet, text.words))
        room += line.Width() + (room > 0 ? kUsualBlank * line.size : 0);
    return room;
}

// Gives a text of lines that are whole more room, as far as there is any: another font may be wider.
void GiveRoomBeside(const PageSheet& sheet, int32_t number, double size, DrawnText& text) {
    using Align = ParagraphBlock::Align;
    constexpr double kMore = 0.5, kLetters = 4;  // of its width, and of its letters' size, for a price with more digits
    constexpr double kFilled = 0.95;             // programs measure narrow letters roughly
    if (text.paragraphs.size() == 1) text.paragraphs[0].align = AlignOfLine(sheet, text.box, number);
    const Align align = text.paragraphs[0].align;
    const bool isSame = std::ranges::all_of(text.paragraphs, [&](const auto& one) { return one.align == align; });
    const double more = std::max(kMore * text.box.Width(), kLetters * size);
    const auto isPrice = [&](const SheetWord& end) {
        return std::ranges::any_of(sheet.words, [&](const SheetWord& word) {
            return word.drawnText == end.drawnText && IsAmount(TextOfWord(sheet, word));
        });
    };
    // A dish may become as long as the lines of its page are before it breaks, and moves those below. What has other
    // texts beside it may stand in a panel.
    const auto growth = [&](const FreeSide& side, double toLongest) {
        const bool isAlone = !side.end || isPrice(*side.end);
        return isSame ? std::min(side.room, isAlone ? std::max(more, toLongest) : more) : 0;
    };
    const auto [left, right] = FreeBeside(sheet, text.box, number);
    const Span all = SidesAround(sheet.words);
    Span free{growth(left, text.box.x0 - all.left), growth(right, all.right - text.box.x1)};
    if (align == Align::Center) free.left = free.right = std::min(free.left, free.right);
    if (align != Align::Start) text.box.x0 -= free.left;
    if (align != Align::End) text.box.x1 += free.right;
    for (ParagraphBlock& paragraph : text.paragraphs) Narrow(paragraph, kFilled * text.box.Width());
}

// `laidText` is the number of one that stands on a page as a whole, or 0.
DrawnText TextOf(const PageSheet& sheet, const Rect& picture, const WordIndices& indices, int32_t laidText) {
    using Align = ParagraphBlock::Align;
    std::vector<SheetLine> lines = LinesOfWords(sheet, indices);
    const Span sides = SidesAround(lines);
    const double width = sides.Width(), size = lines.back().size;
    const bool isLine = lines.size() == 1, isAtRight = !isLine && AreAtRight(sheet, lines, sides);
    const bool areCentered = laidText > 0 && AreCentered(lines, sides);
    const bool isList =
        laidText > 0 && (AreBesideAmounts(sheet, lines) || AreLabels(sheet, lines) || EndWithAmounts(sheet, lines));
    const size_t count = lines.size();
    std::vector<PlacedParagraph> placed;
    double room = HUGE_VAL;
    for (const std::vector<SheetLine>& part :
         PartBehindShortLines(sheet, std::move(lines), isAtRight || isList ? HUGE_VAL : width, laidText > 0)) {
        room = std::min(room, RoomBeside(sheet, part, width));
        std::ranges::move(ParagraphsOf(sheet, part, sides), std::back_inserter(placed));
    }
    const bool areWhole = laidText > 0 && placed.size() == count;
    DrawnText text;
    double bottom = -HUGE_VAL;
    for (PlacedParagraph& paragraph : placed) {
        ParagraphBlock& block = paragraph.block;
        // Nothing says how far a single line would be from the next one.
        if (paragraph.lines == 1) {
            block.pitch = paragraph.tightest;
            paragraph.first.SetHeight(paragraph.tightest);
        }
        // Lines that are closer than their letters ask for would come lower and lower beside their prices.
        const LineBox tight = BoxOfTightLineAbove(paragraph.top - bottom);
        if (laidText > 0 && paragraph.lines == 1 && tight.above < paragraph.first.above &&
            tight.Height() > kClosestLines * paragraph.size) {
            paragraph.first = paragraph.last = tight;
            block.pitch = tight.Height();
            block.isPitchExact = true;
        }
        const double top = paragraph.top - paragraph.first.above;
        if (text.paragraphs.empty()) {
            text.box = {sides.left, top, sides.right, top};
        } else {
            block.before = std::max(top - bottom, 0.0);
        }
        bottom = paragraph.bottom + paragraph.last.below;
        // Wider letters of whole lines may take some room beside them, but prices stay below each other.
        constexpr double kLonger = 1.08;
        if (laidText > 0) Narrow(block, (areWhole ? kLonger : 1) * RoomOfLines(sheet, paragraph));
        if (block.kind == ParagraphBlock::Kind::Item) block.markColor = LookOfWord(sheet, paragraph.words[0]).color;
        // The sides are its own, so that lines that are nearly as long as each other say nothing.
        if (isLine) block.align = Align::Center;
        if (isAtRight || areCentered) {
            block.align = isAtRight ? Align::End : Align::Center;
            block.indent = block.start = block.end = 0;
        }
        if (block.align == Align::Justify) block.align = Align::Start;
        text.paragraphs.push_back(std::move(block));
    }
    // Letters may be a little larger in another font, and more may be written, as far as the picture has room for it.
    constexpr double kLeast = 1, kLeastBelow = 0.3;  // points, and of the size of letters
    text.box.y1 = bottom;
    if (areWhole) {
        GiveRoomBeside(sheet, laidText, size, text);
    } else {
        const bool isAtStart = text.paragraphs[0].align == Align::Start;
        room = std::min(room, picture.x1 - sides.right);
        if (!isAtStart) room = std::min(room, sides.left - picture.x0);
        room = std::max(room, kLeast);
        if (!isAtRight) text.box.x1 += room;
        if (!isAtStart) text.box.x0 -= room;
    }
    const double below = laidText > 0 ? FreeBelow(sheet, text.box, laidText) : std::min(picture.y1 - bottom, size);
    text.box.y1 += std::max(below, kLeastBelow * size);
    return text;
}

}  // namespace

void FindDrawnTexts(PageSheet& sheet, const std::vector<Rect>& lines, const std::vector<Rect>& frames,
                    const std::vector<Rect>& others) {
    constexpr size_t kMostTexts = 300;
    std::vector<SheetWord>& words = sheet.drawnWords;
    const bool areTooMany = std::max(words.size(), lines.size()) > kMostCompared;
    if (!areTooMany) TextGrouper(words, lines).Group();
    for (size_t i = 0; i < sheet.pictures.size(); ++i) {
        SheetPicture& picture = sheet.pictures[i];
        std::vector<const SheetWord*> own;
        std::set<int32_t> texts;
        for (const SheetWord& word : words) {
            if (word.picture != static_cast<int32_t>(i)) continue;
            own.push_back(&word);
            texts.insert(word.drawnText);
        }
        const auto isInvisible = [](const SheetWord* word) { return word->isInvisible; };
        const auto isInside = [&](const Rect& box) { return picture.box.Contains(MiddleOf(box)); };
        if (own.empty()) continue;
        const auto isIt = [&](const Rect& formula) {
            return isInside(formula) && 2 * AreaOf(formula) > AreaOf(picture.box);
        };
        const bool isPaper = AreMoreThanLabels(sheet, own) && std::ranges::none_of(others, isIt);
        const bool mayStandOnIt = !areTooMany && std::ranges::none_of(own, isInvisible) && texts.size() <= kMostTexts &&
                                  !LieOverEachOther(own) && std::ranges::none_of(others, isInside);
        picture.hasTexts = mayStandOnIt && (isPaper || !IsChartOrMap(sheet, own, frames));
        picture.hasTextsBelow = isPaper && !picture.hasTexts;
    }
    std::erase_if(words, [&](const SheetWord& word) {
        const SheetPicture& picture = *PictureOf(sheet, word);
        return !picture.hasTexts && !picture.hasTextsBelow;
    });
}

void LayTexts(PageSheet& sheet, const std::vector<Rect>& lines, const std::vector<Rect>& others) {
    constexpr int32_t kMostTexts = 300;
    std::vector<SheetWord>& words = sheet.words;
    SheetPicture& page = sheet.pictures.at(0);
    const auto isShown = [&](const SheetWord& word) {
        AddWordsTo(page.words, TextOfWord(sheet, word));
        return true;
    };
    std::erase_if(words, [&](const SheetWord& word) {
        const bool isSign = TextOfWord(sheet, word).find_first_not_of(kUnknownSign) == std::u16string_view::npos;
        return (isSign || word.turn != TextTurn::None) && isShown(word);
    });
    if (words.empty() || std::max(words.size(), lines.size()) > kMostCompared) return;
    TextGrouper(words, lines).Group();
    if (std::ranges::max(words, {}, &SheetWord::drawnText).drawnText > kMostTexts) return;
    const std::set<int32_t> alone = TextsInPictureAlone(sheet, others);
    std::set<int32_t> seen;
    for (const SheetWord& word : words) {
        if (!word.isPaintedOver) seen.insert(word.drawnText);
    }
    std::erase_if(words, [&](const SheetWord& word) {
        if (!seen.contains(word.drawnText)) return isShown(word);
        if (alone.contains(word.drawnText)) return false;
        sheet.drawnWords.push_back(word);
        sheet.drawnWords.back().picture = 0;
        return isShown(word);
    });
    page.hasTexts = !sheet.drawnWords.empty();
}

std::vector<DrawnText> DrawnTextsOf(const PageSheet& sheet) {
    std::vector<DrawnText> texts;
    if (sheet.drawnWords.empty()) return texts;
    const PageSheet words = WordsAlone(sheet);
    std::map<std::pair<int32_t, int32_t>, WordIndices> groups;  // by picture and text
    for (uint32_t i = 0; i < words.words.size(); ++i) {
        const SheetWord& word = sheet.drawnWords[i];
        if (!PictureOf(sheet, word)->hasTextsBelow) groups[{word.picture, word.drawnText}].push_back(i);
    }
    for (const auto& [key, indices] : groups) {
        const Rect& picture = sheet.pictures[static_cast<size_t>(key.first)].box;
        DrawnText& text =
            texts.emplace_back(TextOf(words, picture, indices, sheet.look == PageSheet::Look::Text ? 0 : key.second));
        text.page = sheet.page;
        text.picture = key.first;
        text.box = Matrix::Translate(-picture.x0, -picture.y0).Apply(text.box);
        if (sheet.isMirrored)
            text.box = {picture.Width() - text.box.x1, text.box.y0, picture.Width() - text.box.x0, text.box.y1};
    }
    return texts;
}

std::vector<PlacedParagraph> TextsBelow(const PageSheet& sheet, size_t picture) {
    const PageSheet words = WordsAlone(sheet);
    WordIndices own;
    for (uint32_t i = 0; i < words.words.size(); ++i) {
        if (sheet.drawnWords[i].picture == static_cast<int32_t>(picture)) own.push_back(i);
    }
    if (own.empty()) return {};
    const std::vector<SheetLine> lines = LinesOfWords(words, own);
    return ParagraphsOf(words, lines, SidesAround(lines));
}

}  // namespace tavro
