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
#include "platform/base/text.h"

namespace tavro {
namespace {

// Text that stands on a picture, such as a title on a banner or a name on a signature. Labels of a figure are short.
bool IsOnPicture(const TextInside& text, const DrawnGroup& group) {
    constexpr size_t kMostLines = 5, kMostShapes = 3, kLeastLetters = 6;
    return group.images > 0 && group.shapes <= kMostShapes && text.words > 0 && text.lines <= kMostLines &&
           text.letters >= kLeastLetters * text.lines;
}

// What lies behind a text has lines running over its sides, as the drawn letters of a watermark or a pale photo do.
bool IsBehindText(const std::vector<Rect>& lines, const DrawnGroup& group) {
    constexpr double kLeast = 0.5;  // of the line's height, at both sides of an edge
    constexpr std::ptrdiff_t kLeastLines = 2;
    const Rect& box = group.box;
    const auto runsOver = [&](const Rect& line) {
        const double least = kLeast * line.Height(), middle = (line.y0 + line.y1) / 2;
        const auto isOver = [&](double x) { return line.x0 < x - least && line.x1 > x + least; };
        return middle > box.y0 && middle < box.y1 && (isOver(box.x0) || isOver(box.x1));
    };
    return !group.isDiagram && std::ranges::count_if(lines, runsOver) >= kLeastLines;
}

// Words that are no part of a text in the box, whose line they would touch.
bool HasOtherTextBeside(const PageSheet& sheet, const Rect& box) {
    constexpr double kNear = 1.5;  // of the size of letters
    bool isThere = false;
    for (const SheetWord& word : sheet.words) {
        const Point middle = MiddleOfWord(word);
        if (middle.y < box.y0 || middle.y > box.y1 || box.Contains(middle)) continue;
        isThere = true;
        if (std::max(word.left - box.x1, box.x0 - word.right) < kNear * word.size) return false;
    }
    return isThere;
}

// The ground of a few words within a text, as manuals have it behind the names of keys and commands. Its corners may be
// round.
bool IsBehindWords(const PageSheet& sheet, const std::vector<Rect>& lines, const Rect& shape) {
    constexpr double kHighest = 2.2, kFilled = 0.5;  // of the size of letters, and of its width
    double left = HUGE_VAL, right = -HUGE_VAL, y = 0, size = 0;
    for (const SheetWord& word : sheet.words) {
        if (!shape.Contains(MiddleOfWord(word))) continue;
        if (size > 0 && std::abs(word.y - y) > size / 2) return false;
        left = std::min<double>(left, word.left);
        right = std::max<double>(right, word.right);
        size = word.size;
        y = word.y;
    }
    return size > 0 && shape.Height() < kHighest * size && right - left > kFilled * shape.Width() &&
           IsInRunningText(lines, shape);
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
    constexpr double kTouch = 3;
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
        const bool hasTextBetween = std::ranges::any_of(sheet.words, [&](const SheetWord& word) {
            const Point middle = MiddleOfWord(word);
            return group.box.Contains(middle) &&
                   std::ranges::none_of(parts, [&](const DrawnGroup& part) { return part.box.Contains(middle); });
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
        const double gap = std::max(one.x0, other.x0) - std::min(one.x1, other.x1);
        const Rect both = one.United(other);
        return shared > kSameRow * std::min(one.Height(), other.Height()) && gap < kFarthest * sheet.width &&
               std::ranges::none_of(sheet.rules,
                                    [&](const Rect& rule) {
                                        const double x = (rule.x0 + rule.x1) / 2;
                                        return rule.Height() > rule.Width() && x > std::min(one.x1, other.x1) - 1 &&
                                               x < std::max(one.x0, other.x0) + 1 && rule.y0 < both.y1 &&
                                               rule.y1 > both.y0;
                                    }) &&
               std::ranges::none_of(sheet.words, [&](const SheetWord& word) {
                   const Point middle = MiddleOfWord(word);
                   return both.Contains(middle) && !one.Contains(middle) && !other.Contains(middle);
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
    size_t all = 0, invisible = 0;
    for (const SheetWord& word : sheet.words) {
        if (!box.Contains(MiddleOfWord(word))) continue;
        ++all;
        invisible += word.isInvisible;
    }
    return 2 * invisible > all;
}

// Whether images leave next to nothing of a page.
bool CoverPage(const PageSheet& sheet, const std::vector<Rect>& images) {
    constexpr int32_t kSamples = 24;
    constexpr double kLeast = 0.8;
    int32_t covered = 0;
    for (int32_t i = 0; i < kSamples * kSamples; ++i) {
        const Point point{sheet.width * (i % kSamples + 0.5) / kSamples,
                          sheet.height * (i / kSamples + 0.5) / kSamples};
        covered += std::ranges::any_of(images, [&](const Rect& image) { return image.Contains(point); });
    }
    return covered >= kLeast * kSamples * kSamples;
}

// Makes one picture of the page, with what is written across it.
void MakeWhole(PageSheet& sheet) {
    sheet.pictures = {{{0, 0, sheet.width, sheet.height}, sheet.look == PageSheet::Look::Scan}};
    std::erase_if(sheet.grounds, [&](const SheetGround& ground) {
        if (ground.watermark.text.empty()) return false;
        AddWordsTo(sheet.pictures[0], ground.watermark.text);
        return true;
    });
}

}  // namespace

bool IsMostlyColoured(const PageSheet& sheet) {
    constexpr int32_t kSamples = 24;
    constexpr uint32_t kLightest = 500;  // of the three colours together
    int32_t dark = 0;
    for (int32_t i = 0; i < kSamples * kSamples; ++i) {
        const Point point{sheet.width * (i % kSamples + 0.5) / kSamples,
                          sheet.height * (i / kSamples + 0.5) / kSamples};
        const SheetArea* const top = AreaAt(sheet, point);
        if (!top) continue;
        dark += (top->color & 0xFF) + (top->color >> 8 & 0xFF) + (top->color >> 16 & 0xFF) < kLightest;
    }
    return 2 * dark > kSamples * kSamples;
}

std::vector<Rect> HollowBoxes(const PageSheet& sheet, const std::vector<Rect>& boxes) {
    constexpr size_t kMost = 3000, kLongestLabel = 12;
    if (boxes.size() > kMost) return boxes;
    std::set<std::pair<int64_t, int64_t>> columns, rows;  // the sides of those with words
    const auto sides = [](double from, double to) { return std::pair(std::llround(from), std::llround(to)); };
    std::vector<Rect> hollow, labelled;
    for (const Rect& box : boxes) {
        size_t letters = 0;
        for (const SheetWord& word : sheet.words)
            letters += box.Contains(MiddleOfWord(word)) ? word.end - word.start : 0;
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
    const auto isOver = [&](const Rect& box) {
        return std::ranges::any_of(hollow, [&](const Rect& other) { return Overlap(box, other, -1); });
    };
    std::erase_if(labelled, [&](const Rect& box) { return !isOver(box); });
    hollow.insert(hollow.end(), labelled.begin(), labelled.end());
    return hollow;
}

std::vector<Rect> BoxesOfDrawings(const PageSheet& sheet, const std::vector<Rect>& boxes,
                                  const std::vector<Rect>& shapes) {
    constexpr double kLeastSide = 60, kLargest = 0.8, kPlot = 0.2, kMostText = 0.2;  // of the page, and of the box
    constexpr double kLongLabel = 0.55;                                              // of its width
    constexpr size_t kLeastShapes = 3, kMost = 3000;  // the lines of a chart with an axis may be one or two
    constexpr std::ptrdiff_t kMostLong = 1;           // as a title
    std::vector<Rect> drawings, frames = FindClosedBoxes(sheet);
    frames.insert(frames.end(), boxes.begin(), boxes.end());
    if (frames.size() > kMost) return drawings;
    const std::vector<Rect> lines = LinesOfText(sheet);
    std::vector<Rect> around = frames;  // a number
    around.insert(around.end(), shapes.begin(), shapes.end());
    for (const Rect& box : frames) {
        const double area = box.Width() * box.Height();
        if (std::min(box.Width(), box.Height()) < kLeastSide || area > kLargest * sheet.width * sheet.height) continue;
        DrawnGroup plot;
        for (const Rect& shape : shapes) {
            if (IsWithin(shape, box)) plot.Add({shape, 0, 1});
        }
        if (plot.box.Width() < kPlot * box.Width() || plot.box.Height() < kPlot * box.Height()) continue;
        std::vector<const SheetWord*> words;
        for (const SheetWord& word : sheet.words) {
            if (box.Contains(MiddleOfWord(word))) words.push_back(&word);
        }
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

void AddWordsTo(SheetPicture& picture, std::u16string_view words) {
    if (!picture.words.empty()) picture.words += u' ';
    std::ranges::remove_copy(words, std::back_inserter(picture.words), kNoLetter);
}

void FindPictures(PageSheet& sheet, const std::vector<Rect>& images, const std::vector<Rect>& shapes,
                  const std::vector<Rect>& boxes, const std::vector<Rect>& formulas, const std::vector<Rect>& fields) {
    constexpr double kLeastSide = 4, kWholePage = 0.8;
    const double pageArea = sheet.width * sheet.height;
    std::vector<Rect> photos, strokes = shapes;
    bool hasBackground = false;
    for (const Rect& image : images) {
        if (std::max(image.Width(), image.Height()) < kLeastSide) continue;
        if (image.Width() * image.Height() >= kWholePage * pageArea) {
            hasBackground = true;
        } else {
            photos.push_back(image);
        }
    }
    // Words over a scan may be what was recognised on it, or stand on it as on any other paper. It may be in strips.
    const bool areRecognised = AreRecognised(sheet, {0, 0, sheet.width, sheet.height});
    hasBackground |= areRecognised && CoverPage(sheet, images);
    if (hasBackground && (areRecognised || sheet.words.empty())) sheet.look = PageSheet::Look::Scan;
    // Texts of a slide that stand on what is drawn for them
    const bool isSlide = hasBackground && sheet.width > sheet.height && (!shapes.empty() || !sheet.areas.empty());
    if (sheet.look == PageSheet::Look::Text && (isSlide || IsMostlyColoured(sheet)))
        sheet.look = PageSheet::Look::Tangled;
    const Rect page{0, 0, sheet.width, sheet.height};
    if (sheet.look != PageSheet::Look::Text) {
        return MakeWhole(sheet);
    }
    if (hasBackground) {
        sheet.grounds.push_back({page, true});
        photos.clear();  // they are on it
    }
    TakePageFrames(sheet);
    // Backgrounds of the whole page
    std::erase_if(strokes, [&](const Rect& shape) { return shape.Width() * shape.Height() >= kWholePage * pageArea; });

    std::vector<size_t> lineOfWords;
    const std::vector<Rect> lines = LinesOfText(sheet, &lineOfWords);
    constexpr size_t kMostShapes = 500;
    if (strokes.size() < kMostShapes)
        std::erase_if(strokes, [&](const Rect& shape) { return IsBehindWords(sheet, lines, shape); });
    std::vector<DrawnGroup> groups = FindDrawnGroups(sheet, photos, strokes, boxes, lines);
    PartPhotos(sheet, photos, groups);
    // Plans and posters may have their letters drawn, each by itself.
    constexpr size_t kMostPictures = 12, kPicturesOfWord = 4;
    if (groups.size() > kMostPictures && kPicturesOfWord * sheet.words.size() < groups.size()) {
        sheet.look = PageSheet::Look::Tangled;
        return MakeWhole(sheet);
    }
    constexpr size_t kMostLines = 12;  // of a text that needn't be one of the page's column
    for (const DrawnGroup& group : groups) {
        const TextInside text = TextIn(sheet, group.box);
        const double area = group.box.Width() * group.box.Height();
        if (std::max(group.box.Width(), group.box.Height()) < 2 * kLeastSide && !group.images) continue;
        const bool isFrame = !group.images && group.shapes <= 3 && text.words > 0 && text.area > 0.08 * area;
        const bool hasOwnText = IsFramedText(text, area) || isFrame || IsOnPicture(text, group);
        const bool isBehindText =
            IsBehindText(lines, group) ||
            (!group.isDiagram && hasOwnText && !(text.lines <= kMostLines && HasOtherTextBeside(sheet, group.box)));
        if (isBehindText && !AreRecognised(sheet, group.box)) {
            constexpr double kLine = 1;  // that surrounds it
            const Rect& box = group.box;
            sheet.grounds.push_back({Around(box, kLine).Intersected(page)});
            continue;
        }
        // A stroke by itself, such as a curved line below a heading.
        if (!group.images && std::min(group.box.Width(), group.box.Height()) < kLeastSide) continue;
        sheet.pictures.push_back({group.box.Intersected(page), group.shapes == 0});
    }
    for (const Rect& box : FindEmptyBoxes(sheet, fields)) {
        constexpr double kLine = 1;
        if (std::ranges::none_of(sheet.pictures, [&](const SheetPicture& one) { return Overlap(one.box, box); }))
            sheet.pictures.push_back({Around(box, kLine), false, -1, true});
    }
    JoinRows(sheet);
    std::vector<Rect> written;
    for (Rect formula : formulas) {
        // What is drawn of it, such as its brackets, but no picture beside it.
        bool isBeside = false;
        std::erase_if(sheet.pictures, [&](const SheetPicture& picture) {
            if (!Overlap(picture.box, formula)) return false;
            if (picture.box.Height() > 1.5 * formula.Height()) return !(isBeside = true);
            formula = formula.United(picture.box);
            return true;
        });
        if (!isBeside) written.push_back(formula);
    }
    for (const Rect& formula : written) sheet.pictures.push_back({formula});
    std::ranges::stable_sort(sheet.pictures, {}, [](const SheetPicture& picture) { return picture.box.y0; });
    const auto isInPicture = [&](Point point) {
        return std::ranges::any_of(sheet.pictures, [&](const SheetPicture& one) { return one.box.Contains(point); });
    };
    std::erase_if(sheet.words, [&](const SheetWord& word) {
        const Point middle = MiddleOfWord(word);
        const auto picture =
            std::ranges::find_if(sheet.pictures, [&](const SheetPicture& one) { return one.box.Contains(middle); });
        // A picture may reach over the end of a line that runs beside it, but a formula has what stands in it.
        const Rect& line = lines[lineOfWords[static_cast<size_t>(&word - sheet.words.data())]];
        if (picture == sheet.pictures.end() ||
            (!picture->box.Contains({MiddleOf(line).x, middle.y}) && std::ranges::count(written, picture->box) == 0))
            return false;
        AddWordsTo(*picture, std::u16string_view(sheet.text).substr(word.start, word.end - word.start));
        sheet.drawnWords.push_back(word);
        sheet.drawnWords.back().picture = static_cast<int32_t>(picture - sheet.pictures.begin());
        return true;
    });
    // The line of a cell runs past what stands in that.
    std::erase_if(sheet.rules, [&](const Rect& rule) {
        constexpr double kFrame = 3;
        return std::ranges::any_of(sheet.pictures,
                                   [&](const SheetPicture& one) { return IsWithin(rule, Around(one.box, kFrame)); });
    });
    std::erase_if(sheet.areas, [&](const SheetArea& area) { return isInPicture(MiddleOf(area.box)); });
}

}  // namespace tavro
