#include "engine/blocks/drawings/page_pictures.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <numeric>
#include <set>
#include <utility>

#include "engine/blocks/drawings/charts.h"
#include "engine/blocks/drawings/drawing_groups.h"
#include "engine/blocks/sheet/sheet_lines.h"
#include "engine/blocks/sheet/table_rules.h"
#include "platform/base/median.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// Text that stands on a picture, such as a title on a banner, a name on a signature or a programme on a badge. Labels
// of a figure are short, and stand anywhere.
bool IsOnPicture(const TextInside& text, const DrawnGroup& group) {
    constexpr size_t kMostLines = 5, kMostShapes = 3, kLeastLetters = 6;
    const bool isList = group.images == 1 && group.shapes == 0 && 2 * text.listed > text.lines;
    return group.images > 0 && group.shapes <= kMostShapes && text.words > 0 && (text.lines <= kMostLines || isList) &&
           text.letters >= kLeastLetters * text.lines;
}

// What lies behind a text has lines running over its sides, as the drawn letters of a watermark or a pale photo do.
bool IsBehindText(const std::vector<Rect>& lines, const DrawnGroup& group) {
    constexpr double kLeast = 0.5;  // of the line's height, at both sides of an edge
    constexpr std::ptrdiff_t kLeastLines = 2;
    const Rect& box = group.box;
    const auto runsOver = [&](const Rect& line) {
        const double least = kLeast * line.Height(), middle = MiddleOf(line).y;
        const auto isOver = [&](double x) { return line.x0 < x - least && line.x1 > x + least; };
        return middle > box.y0 && middle < box.y1 && (isOver(box.x0) || isOver(box.x1));
    };
    return !group.isDiagram && std::ranges::count_if(lines, runsOver) >= kLeastLines;
}

// The ground of a few words in one line. Its corners may be round.
bool FitsWords(const PageSheet& sheet, const Rect& shape) {
    constexpr double kHighest = 2.2, kFilled = 0.5;  // of the size of letters, and of its width
    Span sides = kNowhere;
    double y = 0, size = 0;
    for (const SheetWord& word : WordsIn(sheet, shape)) {
        if (size > 0 && std::abs(word.y - y) > size / 2) return false;
        sides = sides.United({word.left, word.right});
        size = word.size;
        y = word.y;
    }
    return size > 0 && shape.Height() < kHighest * size && sides.Width() > kFilled * shape.Width();
}

// Within a text, as manuals have it behind the names of keys and commands.
bool IsBehindWords(const PageSheet& sheet, const std::vector<Rect>& lines, const Rect& shape) {
    if (!FitsWords(sheet, shape) || !IsInRunningText(lines, shape)) return false;
    const SheetWord own = WordsIn(sheet, shape).back();
    return std::ranges::any_of(sheet.words, [&](const SheetWord& word) {
        return std::abs(word.y - own.y) < own.size / 2 && !shape.Contains(MiddleOfWord(word));
    });
}

// A photo within a line may be a small formula, and touch one in the next line.
bool StandsBetweenWords(const PageSheet& sheet, const Rect& photo) {
    constexpr double kLowest = 0.8, kHighest = 1.6, kNear = 1.5;  // of the size of letters
    bool hasBefore = false, hasBehind = false;
    for (const SheetWord& word : sheet.words) {
        const double y = MiddleOfWord(word).y, height = photo.Height() / word.size;
        if (y < photo.y0 || y > photo.y1 || height < kLowest || height > kHighest) continue;
        const double before = photo.x0 - word.right, behind = word.left - photo.x1, near = kNear * word.size;
        hasBefore |= std::abs(before) < near;
        hasBehind |= std::abs(behind) < near;
    }
    return hasBefore && hasBehind;
}

// Photos that touch are one picture, unless text stands in the corner between them or around each.
void PartPhotos(const PageSheet& sheet, const std::vector<Rect>& photos, std::vector<DrawnGroup>& groups) {
    std::vector<DrawnGroup> parted;
    std::erase_if(groups, [&](const DrawnGroup& group) {
        if (group.images < 2 || group.shapes > 0) return false;
        std::vector<DrawnGroup> parts, inLines;
        for (const Rect& photo : photos) {
            if (!group.box.Contains(MiddleOf(photo))) continue;
            DrawnGroup part{photo, 1, 0};
            if (StandsBetweenWords(sheet, photo)) {
                inLines.push_back(part);
                continue;
            }
            std::erase_if(parts, [&](const DrawnGroup& other) {
                const bool isOver = Overlap(part.box, other.box, -kTouch);
                if (isOver) part.Add(other);
                return isOver;
            });
            parts.push_back(part);
        }
        const bool hasTextBetween = std::ranges::any_of(WordsIn(sheet, group.box), [&](const SheetWord& word) {
            const Point middle = MiddleOfWord(word);
            return std::ranges::none_of(parts, [&](const DrawnGroup& part) { return part.box.Contains(middle); });
        });
        if (inLines.empty() && (parts.size() < 2 || !hasTextBetween)) return false;
        std::ranges::move(parts, std::back_inserter(parted));
        std::ranges::move(inLines, std::back_inserter(parted));
        return true;
    });
    std::ranges::move(parted, std::back_inserter(groups));
}

// Pictures in a row, with neither text nor the line of a table between them, stay one beside the other.
void JoinRows(PageSheet& sheet) {
    constexpr double kSameRow = 0.6, kFarthest = 0.3;  // of the lower one's height, and of the page
    std::vector<SheetPicture>& pictures = sheet.pictures;
    const auto areRow = [&](const Rect& one, const Rect& other) {
        const double shared = std::min(one.y1, other.y1) - std::max(one.y0, other.y0);
        const double end = std::min(one.x1, other.x1), next = std::max(one.x0, other.x0);
        const Rect both = one.United(other);
        const auto parts = [&](const Rect& rule) {
            const double x = MiddleOf(rule).x;
            return !IsLevel(rule) && x > end - 1 && x < next + 1 && rule.y0 < both.y1 && rule.y1 > both.y0;
        };
        return shared > kSameRow * std::min(one.Height(), other.Height()) && next - end < kFarthest * sheet.width &&
               std::ranges::none_of(sheet.rules, parts) &&
               std::ranges::all_of(WordsIn(sheet, both), [&](const SheetWord& word) {
                   return IsInOneOf({one, other}, MiddleOfWord(word));
               });
    };
    for (size_t i = 0; i < pictures.size(); ++i) {
        for (size_t k = i + 1; k < pictures.size(); ++k) {
            if (!areRow(pictures[i].box, pictures[k].box)) continue;
            pictures[i].box = pictures[i].box.United(pictures[k].box);
            pictures[i].isPhoto &= pictures[k].isPhoto;
            pictures[i].isBox &= pictures[k].isBox;
            pictures.erase(pictures.begin() + static_cast<ptrdiff_t>(k));
            k = i;
        }
    }
}

void TakePageFrames(PageSheet& sheet) {
    for (const Rect& frame : FindPageFrames(sheet)) {
        double thickness = HUGE_VAL;
        const int64_t color = ColorOfLines(sheet, frame);
        std::erase_if(sheet.rules, [&](const Rect& rule) {
            if (!IsSideOf(frame, rule)) return false;
            thickness = std::min({thickness, rule.Width(), rule.Height()});
            return true;
        });
        sheet.grounds.push_back(
            {.box = frame, .frame = {thickness, static_cast<uint32_t>(std::max<int64_t>(color, 0))}});
    }
}

// Whether most words in a box were recognised on an image, which shows them.
bool AreRecognised(const PageSheet& sheet, const Rect& box) {
    return AreMostly(WordsIn(sheet, box), &SheetWord::isInvisible);
}

// Whether words are there only so that others can be found, whose letters are drawn as shapes.
bool AreOverDrawnLetters(const PageSheet& sheet, const DrawnBoxes& drawn) {
    if (std::max(sheet.words.size(), drawn.shapes.size()) > kMostCompared) return false;
    const auto isOverShape = [&](const SheetWord& word) {
        return word.isInvisible && !IsInOneOf(drawn.images, MiddleOfWord(word)) &&
               std::ranges::any_of(drawn.shapes, [&](const Rect& shape) {
                   return Overlap(BoxOfWord(word), shape) && !CoversPage(sheet, shape);
               });
    };
    return AreMostly(sheet.words, isOverShape);
}

// How much of a page a test holds for, as far as a few hundred points tell.
template <class Test>
double ShareOfPage(const PageSheet& sheet, const Test& holds) {
    constexpr int32_t kSide = 24;
    int32_t count = 0;
    for (int32_t i = 0; i < kSide * kSide; ++i)
        count += holds(Point{sheet.width * (i % kSide + 0.5) / kSide, sheet.height * (i / kSide + 0.5) / kSide});
    return static_cast<double>(count) / (kSide * kSide);
}

// Makes one picture of the page, with what is written across it.
void MakeWhole(PageSheet& sheet, bool hasPhoto) {
    sheet.pictures = {{{0, 0, sheet.width, sheet.height}, hasPhoto || sheet.look == PageSheet::Look::Scan}};
    std::erase_if(sheet.grounds, [&](const SheetGround& ground) {
        if (ground.watermark.text.empty()) return false;
        AddWordsTo(sheet.pictures[0].words, ground.watermark.text);
        return true;
    });
}

// Whether a page shows several slides and hardly anything else, as handouts do.
bool HasSlides(const PageSheet& sheet, std::vector<Rect> boxes) {
    constexpr double kNarrowest = 0.2;                  // of the page
    constexpr size_t kMostInside = 2;                   // lines: tables have more
    constexpr ptrdiff_t kFewest = 3, kMostOthers = 12;  // slides, and words as of a head and a foot
    constexpr size_t kMostLines = 300;                  // more texts can't stand on a picture
    constexpr size_t kLinesOfCard = 4;                  // at most: slides have more
    std::ranges::move(FindClosedBoxes(sheet, kMostInside), std::back_inserter(boxes));
    for (const SheetArea& area : sheet.areas) boxes.push_back(area.box);
    std::erase_if(boxes, [&](const Rect& box) {
        return box.Width() < kNarrowest * sheet.width || !IsScreen(box.Width(), box.Height()) ||
               std::ranges::all_of(WordsIn(sheet, box), &SheetWord::isInvisible);
    });
    if (boxes.size() < 2 || boxes.size() > kMostCompared) return false;
    const size_t lines = LinesOfText(sheet).size();
    if (lines > kMostLines) return false;
    return std::ranges::any_of(boxes, [&](const Rect& slide) {
        std::vector<Rect> alike;
        for (const Rect& box : boxes) {
            const auto touches = [&](const Rect& other) { return Overlap(other, box, kTouch); };
            if (AreAtOnePlace(box.Width(), slide.Width()) && AreAtOnePlace(box.Height(), slide.Height()) &&
                std::ranges::none_of(alike, touches))
                alike.push_back(box);
        }
        const auto isOther = [&](const SheetWord& word) { return !IsInOneOf(alike, MiddleOfWord(word)); };
        // The last page may have but the first row.
        const bool isRow = alike.size() == 2 && AreAtOnePlace(alike[0].y0, alike[1].y0);
        return (std::ssize(alike) >= kFewest || isRow) && lines > kLinesOfCard * alike.size() &&
               std::ranges::count_if(sheet.words, isOther) <= kMostOthers;
    });
}

class PictureFinder {
  public:
    PictureFinder(PageSheet& sheet, const DrawnBoxes& drawn)
        : sheet_(sheet), drawn_(drawn), page_{0, 0, sheet.width, sheet.height} {}

    void Find() {
        SortImages();
        FindLook();
        if (sheet_.look != PageSheet::Look::Text) return MakeWhole(sheet_, hasBackground_);
        if (hasBackground_) {
            sheet_.grounds.push_back({page_, true});
            photos_.clear();  // they are on it
        }
        TakePageFrames(sheet_);
        lines_ = LinesOfText(sheet_, &lineOfWords_);
        const std::vector<DrawnGroup> groups = Groups();
        if (AreMostlyLetters(groups)) {
            sheet_.look = PageSheet::Look::Tangled;
            return MakeWhole(sheet_, hasBackground_);
        }
        for (const DrawnGroup& group : groups) Add(group);
        AddEmptyBoxes();
        // Short words whose letters are drawn belong to what stands beside them. By themselves they are no picture.
        for (const Rect& word : shortWords_) sheet_.pictures.push_back({word});
        JoinRows(sheet_);
        std::erase_if(sheet_.pictures,
                      [&](const SheetPicture& picture) { return std::ranges::count(shortWords_, picture.box) > 0; });
        AddFormulas();
        std::ranges::stable_sort(sheet_.pictures, {}, [](const SheetPicture& picture) { return picture.box.y0; });
        TakeWhatIsInPictures();
    }

  private:
    static constexpr double kLeastSide = 4, kLine = 1;  // points: of a picture, and what surrounds a drawn box

    void SortImages() {
        for (const Rect& image : drawn_.images) {
            if (std::max(image.Width(), image.Height()) < kLeastSide) continue;
            if (CoversPage(sheet_, image)) {
                hasBackground_ = true;
            } else {
                photos_.push_back(image);
            }
        }
    }

    void FindLook() {
        // Words over a scan may be what was recognised on it, or stand on it as on any other paper. It may be in
        // strips.
        const bool areRecognised = AreRecognised(sheet_, page_);
        constexpr double kCovered = 0.8;
        const auto isOnImage = [&](Point point) { return IsInOneOf(drawn_.images, point); };
        hasBackground_ |= areRecognised && ShareOfPage(sheet_, isOnImage) >= kCovered;
        if ((hasBackground_ && (areRecognised || sheet_.words.empty())) || AreOverDrawnLetters(sheet_, drawn_))
            sheet_.look = PageSheet::Look::Scan;
        // Texts of a slide that stand on what is drawn for them
        const bool isSlide =
            hasBackground_ && sheet_.width > sheet_.height && (!drawn_.shapes.empty() || !sheet_.areas.empty());
        // Light letters on a photo are lost where they come on white paper.
        const bool isOnPhoto = hasBackground_ && drawn_.areWordsLight;
        if (sheet_.look == PageSheet::Look::Text &&
            (isSlide || isOnPhoto || IsMostlyColoured(sheet_) || HasSlides(sheet_, drawn_.images)))
            sheet_.look = PageSheet::Look::Tangled;
    }

    std::vector<DrawnGroup> Groups() const {
        std::vector<Rect> strokes = drawn_.shapes;
        std::erase_if(strokes, [&](const Rect& shape) { return CoversPage(sheet_, shape); });
        if (strokes.size() < kMostCompared)
            std::erase_if(strokes, [&](const Rect& shape) { return IsBehindWords(sheet_, lines_, shape); });
        std::vector<DrawnGroup> groups = FindDrawnGroups(sheet_, photos_, strokes, drawn_.boxes, lines_);
        PartPhotos(sheet_, photos_, groups);
        return groups;
    }

    // Plans and posters may have their letters drawn, each by itself.
    bool AreMostlyLetters(const std::vector<DrawnGroup>& groups) const {
        constexpr size_t kMostPictures = 12, kPicturesOfWord = 4;
        return groups.size() > kMostPictures && kPicturesOfWord * sheet_.words.size() < groups.size();
    }

    // A picture, or what lies behind a text.
    void Add(const DrawnGroup& group) {
        const Rect& box = group.box;
        if (std::max(box.Width(), box.Height()) < 2 * kLeastSide && !group.images) {
            // What touches a line of text, such as a raised sign behind a word, belongs to that.
            const Rect reach{box.x0 - kTouch, box.y0, box.x1 + kTouch, box.y1};
            const auto touches = [&](const Rect& line) { return Overlap(line, reach); };
            if (box.Height() > kLeastSide && std::ranges::none_of(lines_, touches))
                shortWords_.push_back(box.Intersected(page_));
            return;
        }
        if (IsGround(group) && !AreRecognised(sheet_, box)) {
            sheet_.grounds.push_back({Around(box, kLine).Intersected(page_)});
            return;
        }
        // A stroke by itself, such as a curved line below a heading.
        if (!group.images && std::min(box.Width(), box.Height()) < kLeastSide) return;
        sheet_.pictures.push_back({box.Intersected(page_), group.shapes == 0});
    }

    bool IsGround(const DrawnGroup& group) const {
        constexpr size_t kMostLines = 12;  // of a text that needn't be one of the page's column
        if (std::ranges::count(drawn_.codes, group.box) > 0) return false;  // whatever digits it has
        if (IsBehindText(lines_, group)) return true;
        const TextInside text = TextIn(sheet_, group.box);
        const double area = AreaOf(group.box);
        const bool isFrame = !group.images && group.shapes <= 3 && text.words > 0 && text.area > 0.08 * area;
        // A card on which a number has its own ground is a drawing.
        const auto isGroundOnIt = [&](const Rect& shape) {
            return IsWithin(shape, group.box) && FitsWords(sheet_, shape);
        };
        const bool hasOwnText = IsFramedText(text, area) || isFrame ||
                                (IsOnPicture(text, group) && std::ranges::none_of(drawn_.shapes, isGroundOnIt));
        return !group.isDiagram && hasOwnText && !(text.lines <= kMostLines && HasOtherTextBeside(sheet_, group.box));
    }

    void AddEmptyBoxes() {
        for (const Rect& box : FindEmptyBoxes(sheet_, drawn_.fields)) {
            if (std::ranges::none_of(sheet_.pictures, [&](const SheetPicture& one) { return Overlap(one.box, box); }))
                sheet_.pictures.push_back({Around(box, kLine), false, -1, true});
        }
    }

    // With what is drawn of each, such as its brackets, but no picture beside it.
    void AddFormulas() {
        for (Rect formula : drawn_.formulas) {
            bool isBeside = false;
            std::erase_if(sheet_.pictures, [&](const SheetPicture& picture) {
                if (!Overlap(picture.box, formula)) return false;
                if (picture.box.Height() > 1.5 * formula.Height()) return !(isBeside = true);
                formula = formula.United(picture.box);
                return true;
            });
            if (!isBeside) formulas_.push_back(formula);
        }
        for (const Rect& formula : formulas_) sheet_.pictures.push_back({formula});
    }

    void TakeWhatIsInPictures() {
        std::erase_if(sheet_.words, [&](const SheetWord& word) {
            const Point middle = MiddleOfWord(word);
            SheetPicture* const picture = PictureAround(sheet_, middle);
            if (!picture) return false;
            // A picture may reach over the end of a line that runs beside it, but a formula has what stands in it.
            const Rect& line = lines_[lineOfWords_[static_cast<size_t>(&word - sheet_.words.data())]];
            if (!picture->box.Contains({MiddleOf(line).x, middle.y}) &&
                std::ranges::count(formulas_, picture->box) == 0)
                return false;
            AddWordsTo(picture->words, TextOfWord(sheet_, word));
            sheet_.drawnWords.push_back(word);
            sheet_.drawnWords.back().picture = static_cast<int32_t>(picture - sheet_.pictures.data());
            return true;
        });
        // The line of a cell runs past what stands in that.
        std::erase_if(sheet_.rules, [&](const Rect& rule) {
            return std::ranges::any_of(
                sheet_.pictures, [&](const SheetPicture& one) { return IsWithin(rule, Around(one.box, kTouch)); });
        });
        std::erase_if(sheet_.areas,
                      [&](const SheetArea& area) { return PictureAround(sheet_, MiddleOf(area.box)) != nullptr; });
    }

    PageSheet& sheet_;
    const DrawnBoxes& drawn_;
    const Rect page_;
    std::vector<Rect> photos_, formulas_, shortWords_;
    bool hasBackground_ = false;
    std::vector<Rect> lines_;          // of text
    std::vector<size_t> lineOfWords_;  // which of them each word stands on
};

// Upright bars side by side. Some are longer, and have digits between their ends.
struct RowOfBars {
    Rect box{HUGE_VAL, HUGE_VAL, -HUGE_VAL, -HUGE_VAL};
    double end = HUGE_VAL;  // of the shortest one
    std::vector<double> widths = {};

    bool Fits(const Rect& bar) const {
        constexpr double kShared = 0.75;
        const auto [least, most] = std::minmax({bar.Height(), box.Height()});
        return std::abs(bar.y0 - box.y0) < kTouch && least > kShared * most;
    }
    void Add(const Rect& bar) {
        box = box.United(bar);
        end = std::min(end, bar.y1);
        widths.push_back(bar.Width());
    }
    bool IsCode(const PageSheet& sheet) const {
        constexpr size_t kLeastBars = 15;
        constexpr double kLeastInk = 0.3;  // of its width
        return widths.size() >= kLeastBars && Ink() > kLeastInk && !AreCells() &&
               !HasWords(sheet, {box.x0, box.y0, box.x1, end});
    }
    // The first digit stands in front of the bars.
    Rect WithDigits(const PageSheet& sheet) const {
        constexpr double kNear = 12;
        Rect code = box;
        for (const SheetWord& word : WordsIn(sheet, {box.x0 - kNear, end, box.x1 + kNear, box.y1 + kTouch}))
            code = code.United(BoxOfWord(word));
        return code;
    }

  private:
    double Ink() const { return std::accumulate(widths.begin(), widths.end(), 0.0) / box.Width(); }
    // The cells of a plan are areas, too: they are all alike, or stand between thin lines.
    bool AreCells() const {
        constexpr double kThickestLine = 3, kLeastRatio = 1.4, kMostRatio = 5;
        std::vector<double> sorted = widths;
        std::ranges::sort(sorted);
        const double thin = sorted[sorted.size() / 4], thick = sorted.back();  // a frame may have thinner lines
        return thick > kThickestLine && (thick < kLeastRatio * thin || thick > kMostRatio * thin);
    }
};

// Whether nearly all places are whole steps from each other, as those of a code's squares.
bool AreInSteps(std::vector<double> places) {
    constexpr double kHair = 0.3, kNear = 0.15, kMostOthers = 0.2;  // points, of a step, and of them all
    std::ranges::sort(places);
    std::vector<double> gaps;
    for (size_t i = 1; i < places.size(); ++i) {
        if (const double gap = places[i] - places[i - 1]; gap > kHair) gaps.push_back(gap);
    }
    if (gaps.empty()) return false;
    const double length = places.back() - places.front(), step = length / std::round(length / base::MedianOf(gaps));
    const auto isOther = [&](double place) {
        return std::abs(std::remainder(place - places.front(), step)) > kNear * step;
    };
    return static_cast<double>(std::ranges::count_if(places, isOther)) <
           kMostOthers * static_cast<double>(places.size());
}

// What a code may be made of: scanners see the dark parts alone.
std::vector<Rect> DarkParts(const PageSheet& sheet) {
    constexpr uint32_t kLight = 0xC0C0C0;
    std::vector<Rect> parts = sheet.rules;
    for (const SheetArea& area : sheet.areas) {
        if ((area.color & kLight) == 0) parts.push_back(area.box);
    }
    return parts;
}

void TakePartsOf(const std::vector<Rect>& codes, PageSheet& sheet, std::initializer_list<std::vector<Rect>*> others) {
    const auto isOfCode = [&](const Rect& part) { return IsWithinOneOf(codes, part, 1); };
    std::erase_if(sheet.rules, isOfCode);
    std::erase_if(sheet.areas, [&](const SheetArea& area) { return isOfCode(area.box); });
    for (std::vector<Rect>* const parts : others) std::erase_if(*parts, isOfCode);
}

}  // namespace

bool IsMostlyColoured(const PageSheet& sheet) {
    constexpr uint32_t kLightest = 500;  // of the three colours together
    const auto isColoured = [&](Point point) {
        const SheetArea* const top = AreaAt(sheet, point);
        return top && LightOf(top->color) < kLightest;
    };
    return 2 * ShareOfPage(sheet, isColoured) > 1;
}

std::vector<Rect> TakeBarcodes(PageSheet& sheet) {
    constexpr double kWidestGap = 8, kLeastHeight = 8;
    std::vector<Rect> bars = DarkParts(sheet), codes;
    std::erase_if(bars, [&](const Rect& bar) { return bar.Height() <= std::max(kLeastHeight, bar.Width()); });
    std::ranges::sort(bars, {}, &Rect::x0);
    std::vector<RowOfBars> open;
    const auto close = [&](double x) {
        std::erase_if(open, [&](const RowOfBars& row) {
            const bool ends = x - row.box.x1 >= kWidestGap;
            if (ends && row.IsCode(sheet)) codes.push_back(row.WithDigits(sheet));
            return ends;
        });
    };
    for (const Rect& bar : bars) {
        close(bar.x0);
        AlikeOrNew(open, [&](const RowOfBars& one) { return one.Fits(bar); }, {}).Add(bar);
    }
    close(HUGE_VAL);
    if (codes.empty()) return codes;
    TakePartsOf(codes, sheet, {});
    for (const Rect& frame : FindClosedBoxes(sheet)) {
        const auto code = std::ranges::find_if(codes, [&](const Rect& one) { return IsWithin(one, frame); });
        if (code != codes.end() && !HasWords(sheet, frame)) *code = Around(frame, 1);
    }
    return codes;
}

std::vector<Rect> TakeSquareCodes(PageSheet& sheet, std::initializer_list<std::vector<Rect>*> marks) {
    constexpr size_t kLeastParts = 50;
    constexpr double kLongest = 60, kLeastSide = 15, kLeastInk = 0.25;  // the last one of the code
    std::vector<Rect> parts = DarkParts(sheet), codes;
    std::ranges::copy(**marks.begin(), std::back_inserter(parts));
    std::erase_if(parts, [](const Rect& part) { return std::max(part.Width(), part.Height()) > kLongest; });
    if (parts.size() < kLeastParts) return codes;
    for (const DrawnGroup& group : GroupsOf(sheet, {}, parts)) {
        const Rect& box = group.box;
        if (group.shapes < kLeastParts || std::min(box.Width(), box.Height()) < kLeastSide) continue;
        double ink = 0;
        std::vector<double> lefts, tops;
        for (const Rect& part : parts) {
            if (!IsWithin(part, box)) continue;
            ink += AreaOf(part);
            lefts.push_back(part.x0);
            tops.push_back(part.y0);
        }
        if (ink > kLeastInk * AreaOf(box) && AreInSteps(std::move(lefts)) && AreInSteps(std::move(tops)) &&
            !HasWords(sheet, box))
            codes.push_back(box);
    }
    if (!codes.empty()) TakePartsOf(codes, sheet, marks);
    return codes;
}

std::vector<Rect> HollowBoxes(const PageSheet& sheet, const std::vector<Rect>& boxes) {
    constexpr size_t kLongestLabel = 12;
    if (boxes.size() > kMostCompared) return boxes;
    std::set<std::pair<int64_t, int64_t>> columns, rows;  // the sides of those with words
    const auto sides = [](double from, double to) { return std::pair(std::llround(from), std::llround(to)); };
    std::vector<Rect> hollow, labelled;
    for (const Rect& box : boxes) {
        size_t letters = 0;
        for (const SheetWord& word : WordsIn(sheet, box)) letters += word.end - word.start;
        if (letters == 0) {
            hollow.push_back(box);
            continue;
        }
        if (letters <= kLongestLabel) labelled.push_back(box);
        columns.insert(sides(box.x0, box.x1));
        rows.insert(sides(box.y0, box.y1));
    }
    std::erase_if(hollow, [&](const Rect& box) {
        return columns.contains(sides(box.x0, box.x1)) || rows.contains(sides(box.y0, box.y1));
    });
    // The parts of a drawing lie over each other, as cells never do.
    std::erase_if(labelled, [&](const Rect& box) {
        return std::ranges::none_of(hollow, [&](const Rect& other) { return Overlap(box, other, -1); });
    });
    hollow.insert(hollow.end(), labelled.begin(), labelled.end());
    return hollow;
}

std::vector<Rect> BoxesOfDrawings(const PageSheet& sheet, const std::vector<Rect>& boxes,
                                  const std::vector<Rect>& shapes) {
    constexpr double kLeastSide = 60, kPlot = 0.2, kMostText = 0.2;  // of the page, and of the box
    constexpr double kLongLabel = 0.55;                              // of its width
    constexpr size_t kLeastShapes = 3;       // the lines of a chart with an axis may be one or two
    constexpr std::ptrdiff_t kMostLong = 1;  // as a title
    std::vector<Rect> drawings, frames = FindClosedBoxes(sheet);
    frames.insert(frames.end(), boxes.begin(), boxes.end());
    if (frames.size() > kMostCompared) return drawings;
    const std::vector<Rect> lines = LinesOfText(sheet);
    std::vector<Rect> around = frames;  // a number
    around.insert(around.end(), shapes.begin(), shapes.end());
    for (const Rect& box : frames) {
        const double area = AreaOf(box);
        if (std::min(box.Width(), box.Height()) < kLeastSide || CoversPage(sheet, box)) continue;
        DrawnGroup plot;
        for (const Rect& shape : shapes) {
            if (IsWithin(shape, box)) plot.Add({shape, 0, 1});
        }
        if (plot.box.Width() < kPlot * box.Width() || plot.box.Height() < kPlot * box.Height()) continue;
        std::vector<const SheetWord*> words;
        for (const SheetWord& word : WordsIn(sheet, box)) words.push_back(&word);
        if ((plot.shapes < kLeastShapes || HasTextApart(sheet, box, {plot.box})) && !HasAxis(sheet, words, around))
            continue;
        const auto isLong = [&](const Rect& line) {
            return line.Width() > kLongLabel * box.Width() && box.Contains(MiddleOf(line));
        };
        if (std::ranges::count_if(lines, isLong) <= kMostLong && TextIn(sheet, box).area < kMostText * area)
            drawings.push_back(box);
    }
    return drawings;
}

void AddWordsTo(std::u16string& shown, std::u16string_view words) {
    if (!shown.empty()) shown += u' ';
    std::ranges::remove_copy(words, std::back_inserter(shown), kNoLetter);
}

void FindPictures(PageSheet& sheet, const DrawnBoxes& drawn) {
    PictureFinder(sheet, drawn).Find();
}

}  // namespace tavro
