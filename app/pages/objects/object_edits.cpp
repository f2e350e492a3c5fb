#include "app/pages/objects/object_edits.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "app/pages/common/page_edits.h"
#include "app/shell/package.h"
#include "engine/api/annotation_names.h"
#include "engine/api/annotations.h"
#include "engine/api/form_texts.h"
#include "engine/api/text.h"
#include "platform/base/text.h"
#include "platform/base/text_breaks.h"

namespace rireriredor::pages {
namespace {

using tavro::Handle;
using tavro::PsrFindResult;

std::optional<PsrFindResult> TextOf(const PageObjectList& list, const PageObject& object) {
    PsrFindResult match{};
    int32_t first = 0;
    const bool isFound = tavro::pdfPSRObjectText(list.context, object.record, &match, &first);
    return isFound ? std::optional(match) : std::nullopt;
}

// Replaces in the text's own font where possible; else with other fonts for the glyphs that it lacks.
bool ReplaceMatch(Handle document, Handle context, const PsrFindResult& match, const std::u16string& text) {
    const auto replace = [&] {
        return tavro::pdfPSRReplaceText(document, context, 0, &match, text.data(), static_cast<int32_t>(text.size()));
    };
    if (replace()) return true;
    for (const char16_t* family : {u"Arial", u"Times New Roman", u"Courier New", u"Calibri"}) {
        tavro::pdfPSRAddFontName(document, context, family, nullptr, 0, 0, 0);
    }
    return replace();
}

// A link, the lines of text that an annotation marks, or a caret between its letters.
struct Mark {
    int32_t annotation;
    tavro::TAnnotationInfo info;
    std::vector<tavro::Rect> boxes;  // of its lines; of a link that has none its own, and of a caret its middle
};
constexpr size_t kNumbersOfQuad = 8;

bool IsLink(const Mark& mark) {
    constexpr tavro::TAnnotType kLinks[] = {tavro::kTypeFileLink, tavro::kTypePageLink, tavro::kTypeWebLink};
    return std::ranges::count(kLinks, mark.info.type) > 0;
}

tavro::Point MiddleOf(const tavro::Rect& box) {
    return {(box.x0 + box.x1) / 2, (box.y0 + box.y1) / 2};
}

std::vector<Mark> MarksOfPage(Handle document, int32_t page) {
    std::vector<Mark> marks;
    for (const int32_t annotation : tavro::pdfGetPageAnnots(document, page)) {
        Mark mark{annotation, {}, {}};
        if (!tavro::pdfGetAnnotInfo(document, annotation, &mark.info)) continue;
        const bool isCaret = mark.info.type == tavro::kTypeCaret;
        if (!IsLink(mark) && !tavro::IsTextMarkupType(mark.info.type) && !isCaret) continue;
        if (isCaret) {
            const auto [x, y] = MiddleOf(mark.info.rect);
            mark.boxes.push_back({x, y, x, y});
        }
        const std::vector<float>& points = mark.info.quadPoints;
        for (size_t quad = 0; quad + kNumbersOfQuad <= points.size(); quad += kNumbersOfQuad) {
            tavro::Rect box{points[quad], points[quad + 1], points[quad], points[quad + 1]};
            for (size_t i = quad; i < quad + kNumbersOfQuad; i += 2) {
                box = box.United({points[i], points[i + 1], points[i], points[i + 1]});
            }
            mark.boxes.push_back(box);
        }
        if (mark.boxes.empty()) mark.boxes.push_back(mark.info.rect);
        marks.push_back(std::move(mark));
    }
    return marks;
}

// What only its user deletes.
bool IsSomebodysWork(Handle document, const Mark& mark) {
    if (IsLink(mark)) return false;
    const bool isLocked = mark.info.flags & tavro::kAnnotLocked;
    if (!mark.info.contents.empty() || isLocked || mark.info.type == tavro::kTypeCaret) return true;
    return std::ranges::any_of(tavro::pdfGetPageAnnots(document, mark.info.page), [&](int32_t other) {
        tavro::TAnnotationInfo info;
        return tavro::pdfGetAnnotInfo(document, other, &info) && info.inReplyTo == mark.annotation;
    });
}

// How one of a mark's boxes has to move. One whose text has gone goes, too, unless nothing else is left of a mark that
// has to stay.
struct Way {
    tavro::Matrix matrix;
    bool isTextGone = false;
};
using WayOf = std::function<std::optional<Way>(size_t box)>;  // nothing for those that stay as they are

// False when all do. A mark without boxes is gone.
bool Shift(Mark& mark, const WayOf& wayOf, bool keepsGone = false) {
    const std::vector<float> points = std::exchange(mark.info.quadPoints, {});
    const std::vector<tavro::Rect> boxes = std::exchange(mark.boxes, {});
    bool isMoved = false;
    for (size_t box = 0; box < boxes.size(); ++box) {
        const std::optional<Way> shift = wayOf(box);
        isMoved |= shift.has_value();
        if (shift && shift->isTextGone && !keepsGone) continue;
        const tavro::Matrix way = shift.value_or(Way()).matrix;
        mark.boxes.push_back(way.Apply(boxes[box]));
        if (mark.info.type == tavro::kTypeCaret) {  // which keeps its size
            const tavro::Point from = MiddleOf(boxes[box]), to = MiddleOf(mark.boxes.back());
            mark.info.rect = tavro::Matrix::Translate(to.x - from.x, to.y - from.y).Apply(mark.info.rect);
        } else if (points.empty()) {
            mark.info.rect = way.Apply(mark.info.rect);
        }
        for (size_t i = box * kNumbersOfQuad; i < std::min((box + 1) * kNumbersOfQuad, points.size()); i += 2) {
            const tavro::Point moved = way.Apply(tavro::Point{points[i], points[i + 1]});
            mark.info.quadPoints.push_back(static_cast<float>(moved.x));
            mark.info.quadPoints.push_back(static_cast<float>(moved.y));
        }
    }
    return isMoved;
}

void SetPlace(Handle document, const Mark& mark) {
    const std::vector<float>& points = mark.info.quadPoints;
    const tavro::Rect& rect = mark.info.rect;
    if (points.empty()) {
        tavro::pdfSetAnnotRect(document, mark.annotation, rect.x0, rect.y0, rect.Width(), rect.Height());
    } else {
        tavro::pdfSetAnnotQuadPoints(document, mark.annotation, points.data(), static_cast<int32_t>(points.size() / 2));
    }
}

// Moves marks, or takes them away, and remembers what they were.
class MovedMarks {
  public:
    void Move(Handle document, const Mark& mark, const WayOf& wayOf) {
        Mark moved = mark;
        if (!Shift(moved, wayOf)) return;
        if (moved.boxes.empty() && IsSomebodysWork(document, mark)) Shift(moved = mark, wayOf, true);
        if (moved.boxes == mark.boxes) return;
        if (moved.boxes.empty()) {
            if (tavro::pdfDeleteAnnot(document, mark.annotation)) gone_.push_back(mark.annotation);
            return;
        }
        annotations_.push_back(mark.annotation);
        before_.push_back(tavro::pdfSnapshotAnnot(document, mark.annotation));
        SetPlace(document, moved);
    }

    // Swaps the marks with what they were, for undo and redo alike.
    std::function<bool()> Exchange() const {
        if (before_.empty() && gone_.empty()) return {};
        return [marks = annotations_, kept = std::make_shared<std::vector<tavro::AnnotSnapshot>>(before_), gone = gone_,
                isGone = std::make_shared<bool>(true)] {
            bool isDone = true;
            for (size_t i = 0; i < marks.size(); ++i) {
                const tavro::AnnotSnapshot present = tavro::pdfSnapshotAnnot(ActiveDocument(), marks[i]);
                isDone &= tavro::pdfRestoreAnnotSnapshot(ActiveDocument(), std::exchange((*kept)[i], present)) != 0;
            }
            for (const int32_t mark : gone) {
                isDone &= (*isGone ? tavro::pdfRestoreAnnot(ActiveDocument(), mark)
                                   : tavro::pdfDeleteAnnot(ActiveDocument(), mark)) != 0;
            }
            *isGone = !*isGone;
            return isDone;
        };
    }

  private:
    std::vector<int32_t> annotations_, gone_;
    std::vector<tavro::AnnotSnapshot> before_;
};

// Takes the marks to another page that lie on nothing but the text that goes there. The answer is for undo and redo.
std::function<bool()> TakeToPage(const MarksOfObject& marks, int32_t from, int32_t page, const tavro::Matrix& way) {
    const Handle document = ActiveDocument();
    std::vector<int32_t> gone, shown;
    for (const Mark& mark : marks.lines.empty() ? std::vector<Mark>() : MarksOfPage(document, from)) {
        const auto own = marks.lines.find(mark.annotation);
        if (own == marks.lines.end() || own->second.size() != mark.boxes.size()) continue;
        if (marks.lines.contains(mark.info.inReplyTo)) continue;  // it comes with that one
        const tavro::Rect there = way.Apply(mark.info.rect);
        const int32_t copy = tavro::pdfMoveAnnotToPage(document, tavro::pdfCopyAnnot(document, mark.annotation), page,
                                                       there.x0, there.y0);
        if (copy <= 0) continue;
        gone.push_back(mark.annotation);
        shown.push_back(copy);
        tavro::pdfDeleteAnnot(document, gone.back());
    }
    if (gone.empty()) return {};
    return [kept = std::make_shared<std::pair<std::vector<int32_t>, std::vector<int32_t>>>(gone, shown)] {
        bool isDone = true;
        for (const int32_t mark : kept->second) isDone &= tavro::pdfDeleteAnnot(ActiveDocument(), mark) != 0;
        for (const int32_t mark : kept->first) isDone &= tavro::pdfRestoreAnnot(ActiveDocument(), mark) != 0;
        std::swap(kept->first, kept->second);
        return isDone;
    };
}

using Change =
    std::function<bool(Handle document, const PageObjectList& list, const PageObject& object, MovedMarks& marks)>;
bool ChangeObject(const std::u16string& label, const PickedObject& picked, const Change& change, uint64_t series = 0,
                  const std::optional<tavro::Point>& inForm = {}) {
    const int32_t page = picked.list->page;
    EditScope scope(label, page);
    if (!scope.IsOpen()) return false;
    const KeptContent before({page});
    MovedMarks marks;
    const Handle document = ActiveDocument();
    PageObjectList list;
    const bool isOnPage = !inForm || tavro::pdfUnfoldFormAt(document, page, inForm->x, inForm->y);
    const bool isLoaded =
        isOnPage && LoadPageObjects(document, list, page, static_cast<uint32_t>(picked.object.kind), picked.list.get());
    const PageObject* object = isLoaded ? FollowPageObject(list, picked.object) : nullptr;
    if (!object || !change(document, list, *object, marks)) {
        before.PutBack();
        scope.Cancel();
        return false;
    }
    before.PushUndo(label, series, marks.Exchange());
    return true;
}

// Turns the page until a text that runs along one of its edges reads from left to right; nothing for slanted text.
std::optional<tavro::Matrix> TurnToLevel(const PageObject& text) {
    constexpr tavro::Matrix kClockwise[] = {{}, {0, -1, 1, 0, 0, 0}, {-1, 0, 0, -1, 0, 0}, {0, 1, -1, 0, 0, 0}};
    constexpr double kTolerance = 0.5;  // degrees
    const double quarters = std::round(text.angle / 90.0);
    if (std::abs(text.angle - 90 * quarters) > kTolerance) return {};
    return kClockwise[(static_cast<int>(quarters) % 4 + 4) % 4];
}

// Whether a line belongs to a table, a form or a frame: it reaches beyond the words, and as far as one of
// another row, or stands against an upright line.
bool IsOfCell(const tavro::Rect& rule, const tavro::Rect& words, const std::vector<tavro::Rect>& paths) {
    constexpr double kSame = 0.3, kTouching = 1;  // points
    if (rule.x0 > words.x0 - kSame && rule.x1 < words.x1 + kSame) return false;
    return std::ranges::any_of(paths, [&](const tavro::Rect& path) {
        const bool isInOtherRow = path.y0 > rule.y1 - kSame || path.y1 < rule.y0 + kSame,
                   isAsWide = std::abs(path.x0 - rule.x0) < kSame && std::abs(path.x1 - rule.x1) < kSame,
                   isUpright = path.Width() < kTouching && 2 * path.Height() > words.Height();
        const double away = std::min(std::abs(path.x0 - rule.x0), std::abs(path.x1 - rule.x1));
        return isUpright ? away < kTouching && path.y0 < rule.y1 + kTouching && path.y1 > rule.y0 - kTouching
                         : isInOtherRow && isAsWide;
    });
}

// Lines of the page's content that are drawn through a text or right beneath it. They reach no further than its words.
// A box behind it may cover something, and stays.
std::vector<tavro::Rect> RulesOf(const PickedObject& text) {
    constexpr double kThickest = 0.15, kShortest = 0.3, kOverhang = 0.25, kLowest = -0.2,
                     kHighest = 0.7;  // of the height of the words
    PageObjectList paths;
    const std::optional<tavro::Matrix> toLevel = TurnToLevel(text.object);
    if (text.object.kind != PageObjectKind::Text || !toLevel ||
        !LoadPageObjects(ActiveDocument(), paths, text.list->page, static_cast<uint32_t>(PageObjectKind::Path))) {
        return {};
    }
    std::vector<tavro::Rect> boxes, rules;
    for (const PageObject& path : paths.objects) boxes.push_back(toLevel->Apply(BoxOf(path)));
    const tavro::Rect words = toLevel->Apply(BoxOf(text.object));
    const double height = words.Height();
    for (size_t i = 0; i < boxes.size(); ++i) {
        const tavro::Rect& rule = boxes[i];
        const double above = ((rule.y0 + rule.y1) / 2 - words.y0) / height, thickness = rule.Height() / height;
        const bool isLine = thickness <= kThickest && above > kLowest && above < kHighest;
        if (isLine && rule.Width() >= kShortest * height && rule.x0 >= words.x0 - kOverhang * height &&
            rule.x1 <= words.x1 + kOverhang * height && !IsOfCell(rule, words, boxes)) {
            rules.push_back(BoxOf(paths.objects[i]));
        }
    }
    return rules;
}

// Changes drawn lines one by one. Each change makes a new content of the page, in which the next one is found by its
// place.
void ForEachRule(Handle document, int32_t page, const std::vector<tavro::Rect>& rules,
                 const std::function<bool(const PageObjectList&, const PageObject&)>& change) {
    constexpr double kSame = 0.05;  // points
    for (const tavro::Rect& rule : rules) {
        PageObjectList paths;
        if (!LoadPageObjects(document, paths, page, static_cast<uint32_t>(PageObjectKind::Path))) return;
        const auto found = std::ranges::find_if(paths.objects, [&](const PageObject& path) {
            const tavro::Rect box = BoxOf(path);
            return std::abs(box.x0 - rule.x0) + std::abs(box.y0 - rule.y0) + std::abs(box.x1 - rule.x1) +
                       std::abs(box.y1 - rule.y1) <
                   kSame;
        });
        if (found != paths.objects.end()) change(paths, *found);
    }
}

// The part of a marked line that lies on a text. The matrix makes both level.
std::optional<tavro::Rect> PartOnText(const tavro::Rect& marked, const PageObject& text, const tavro::Matrix& toLevel) {
    constexpr double kLeast = 1;  // point
    const tavro::Rect line = toLevel.Apply(marked), common = toLevel.Apply(BoxOf(text)).Intersected(line);
    const bool isOnLine =
        text.kind == PageObjectKind::Text && common.Width() > kLeast && 2 * common.Height() > line.Height();
    return isOnLine ? std::optional(common) : std::nullopt;
}

// What stays of a marked line when its text goes: the part on other words.
Way WithoutText(const PickedObject& gone, const tavro::Rect& marked) {
    const tavro::Matrix toLevel = TurnToLevel(gone.object).value_or(tavro::Matrix());
    const tavro::Rect line = toLevel.Apply(marked);
    std::optional<tavro::Rect> rest;
    for (const PageObject& other : gone.list->objects) {
        if (other.record == gone.object.record) continue;
        if (const auto part = PartOnText(marked, other, toLevel)) rest = rest ? rest->United(*part) : part;
    }
    if (!rest) return {{}, true};
    const double scale = rest->Width() / line.Width();
    return {toLevel * tavro::Matrix{scale, 0, 0, 1, rest->x0 - scale * line.x0, 0} * toLevel.Inverted()};
}

// Removes what lies on a text that goes.
void RemoveMarks(const PickedObject& text, const MarksOfObject& marks, MovedMarks& changed) {
    const Handle document = ActiveDocument();
    const int32_t page = text.list->page;
    ForEachRule(document, page, marks.rules, [&](const PageObjectList& rules, const PageObject& rule) {
        return tavro::pdfPSRDeleteObject(rules.context, rule.record) &&
               tavro::pdfPSRWriteBack(document, rules.context, 0, 0);
    });
    for (const Mark& mark : marks.lines.empty() ? std::vector<Mark>() : MarksOfPage(document, page)) {
        const auto own = marks.lines.find(mark.annotation);
        if (own == marks.lines.end()) continue;
        changed.Move(document, mark, [&](size_t box) {
            return std::ranges::count(own->second, box) ? std::optional(WithoutText(text, mark.boxes[box]))
                                                        : std::nullopt;
        });
    }
}

// Whether two boxes have one place, as a link has that of its picture.
bool HaveOnePlace(const tavro::Rect& one, const tavro::Rect& other) {
    constexpr double kLeast = 0.7;
    const auto area = [](const tavro::Rect& box) { return box.Width() * box.Height(); };
    const tavro::Rect common = one.Intersected(other);
    return common.Width() > 0 && common.Height() > 0 && area(common) >= kLeast * std::max(area(one), area(other));
}

// A link that fills a button, which the page draws around or below a text, stays with it when the text goes.
class LinksOfButtons {
  public:
    explicit LinksOfButtons(const PickedObject& text) : text_(text) {}

    bool Have(const Mark& mark, const tavro::Rect& box) const {
        if (!IsLink(mark)) return false;
        constexpr uint32_t kAll = 0;
        if (!objects_.context) LoadPageObjects(ActiveDocument(), objects_, text_.list->page, kAll);
        return std::ranges::any_of(objects_.objects, [&](const PageObject& object) {
            return object.kind != PageObjectKind::Text && HaveOnePlace(box, BoxOf(object));
        });
    }

  private:
    const PickedObject& text_;
    mutable PageObjectList objects_;
};

// Whether what is marked is a text's: its middle lies on one of the text's lines, and it isn't there for much around
// it, as a link is that covers a page.
bool IsOnText(const PageObjectList& list, const PageObject& text, const tavro::Rect& marked) {
    constexpr double kHighest = 3;  // times the text
    constexpr double kBeside = 1;   // point: where a caret stands behind the last word
    const tavro::Point middle = MiddleOf(marked);
    const tavro::Matrix toLevel = TurnToLevel(text).value_or(tavro::Matrix());
    const tavro::Rect words = toLevel.Apply(BoxOf(text)), box = toLevel.Apply(marked);
    const tavro::Rect near{box.x0 - kBeside, box.y0 - kBeside, box.x1 + kBeside, box.y1 + kBeside};
    if (words.Intersected(near).IsEmpty() || box.Height() > kHighest * words.Height()) return false;
    const std::optional<PsrFindResult> match = TextOf(list, text);
    tavro::TTextQuad quad{};
    for (int32_t line = 0; match && tavro::pdfPSRMatchLineQuad(&*match, line, &quad); ++line) {
        const float* p = quad.points;  // from the top left corner clockwise
        const tavro::Matrix toPage{p[4] - p[6], p[5] - p[7], p[0] - p[6], p[1] - p[7], p[6], p[7]};
        const double beside = kBeside / std::hypot(toPage.a, toPage.b);
        if (toPage.IsInvertible() && tavro::Rect{-beside, 0, 1 + beside, 1}.Contains(toPage.Inverted().Apply(middle)))
            return true;
    }
    return false;
}

// The letter on one side of the place between two letters that is nearest to the point: that whose other end is nearer.
size_t LetterAt(const PageObjectList& list, const PageObject& object, tavro::Point point, size_t place) {
    const auto placeAt = [&](double way) {  // to the right, or down where text is written so
        const tavro::Point beside{point.x + way, point.y - way};
        int32_t found = 0;
        return tavro::pdfPSRPlaceInText(list.context, object.record, &beside, &found) ? static_cast<size_t>(found)
                                                                                      : place;
    };
    constexpr double kStep = 0.5, kFarthest = 50;  // points
    for (double way = kStep; way < kFarthest; way += kStep) {
        if (placeAt(way) > place) return place;
        if (placeAt(-way) < place) return place - 1;
    }
    return place;
}

// Whether a fixed blank parts the thousands of a number, "1 250,00", and not a telephone number or two numbers.
bool IsWithinNumber(std::u16string_view text, size_t blank) {
    constexpr char16_t kBlank = u'\u00A0';
    const auto isOfNumber = [&](size_t i) { return i < text.size() && (base::IsDigit(text[i]) || text[i] == kBlank); };
    size_t from = blank, to = blank;
    while (isOfNumber(from - 1)) --from;
    while (isOfNumber(to)) ++to;
    while (from < blank && text[from] == kBlank) ++from;
    while (to > blank && text[to - 1] == kBlank) --to;
    const bool isDecimal =
        from > 1 && (text[from - 1] == u',' || text[from - 1] == u'.') && base::IsDigit(text[from - 2]);
    if (from == blank || to == blank || text[from] == u'0' || isDecimal) return false;
    for (size_t i = from; i < to; ++i) {
        if ((text[i] == kBlank) != ((to - i) % 4 == 0)) return false;
    }
    return true;
}

// Whether a bracket parts a number from the name in front of it and from what comes behind: "Fax(030)", "f(2)=4".
bool IsAroundNumber(std::u16string_view text, size_t place) {
    if (text[place] != u'(' && text[place] != u')') return false;
    const size_t open = text.rfind(u'(', place);
    return open != text.npos && open > 0 && base::IsLetter(text[open - 1]) && open + 1 < text.size() &&
           base::IsDigit(text[open + 1]);
}

}  // namespace

tavro::Rect BoxOf(const PageObject& object) {
    return {object.minX, object.minY, object.maxX, object.maxY};
}

tavro::Point MiddleOf(const PageObject& object) {
    return {(object.minX + object.maxX) / 2, (object.minY + object.maxY) / 2};
}

std::u16string ObjectText(const PageObjectList& list, const PageObject& object) {
    const std::optional<PsrFindResult> text = TextOf(list, object);
    return text ? std::u16string(text->matchText, static_cast<size_t>(text->matchLength)) : std::u16string();
}

bool HasTextAt(const PageObjectList& list, tavro::Point point) {
    constexpr double kHalfLetter = 4, kLargest = 256, kStep = 1.25;  // points
    constexpr double kWidest = 0.6;                                  // of the height of its line
    const auto isInTextTo = [&](double x, double y) {
        const float from[] = {static_cast<float>(point.x), static_cast<float>(point.y)},
                    to[] = {static_cast<float>(point.x + x), static_cast<float>(point.y + y)};
        PsrFindResult match{};
        tavro::TTextQuad quad{};
        if (!tavro::pdfPSRSelectText(list.context, from, to, &match) || !tavro::pdfPSRMatchLineQuad(&match, 0, &quad)) {
            return false;  // less than half of a letter
        }
        const auto [left, right] = std::minmax({quad.points[0], quad.points[2], quad.points[4], quad.points[6]});
        const auto [bottom, top] = std::minmax({quad.points[1], quad.points[3], quad.points[5], quad.points[7]});
        const double reach = std::abs(x + y), height = y == 0 ? top - bottom : right - left;
        return (reach <= kHalfLetter || reach <= kWidest * height) &&
               tavro::Rect{left, bottom, right, top}.Contains(point);
    };
    for (double reach = kHalfLetter; reach <= kLargest; reach *= kStep) {
        // Some lines run along the sides of the page.
        if (isInTextTo(reach, 0) || isInTextTo(-reach, 0) || isInTextTo(0, reach) || isInTextTo(0, -reach)) return true;
    }
    return false;
}

std::pair<size_t, size_t> WordInText(const PageObjectList& list, const PageObject& object, tavro::Point point) {
    const std::u16string text = ObjectText(list, object);
    int32_t caret = 0;
    if (!tavro::pdfPSRPlaceInText(list.context, object.record, &point, &caret)) return {0, text.size()};
    const auto isSign = [&](size_t place) { return !base::IsLetterOrDigit(text[place]); };
    // Dots that lead from a heading to its page number part them like blanks.
    constexpr size_t kLeastDots = 4;
    const auto isDot = [&](size_t place) {
        return std::u16string_view(u".\u00B7\u2024\u2026").find(text[place]) != std::u16string_view::npos;
    };
    const auto isBetweenWords = [&](size_t place) {
        size_t from = place, end = place;
        while (from > 0 && isDot(from - 1)) --from;
        while (end < text.size() && isDot(end)) ++end;
        return text[place] == u' ' || (text[place] == u'\u00A0' && !IsWithinNumber(text, place)) ||
               IsAroundNumber(text, place) || (end > place && end - from >= kLeastDots);
    };
    const size_t place = std::min(static_cast<size_t>(caret), text.size());
    size_t start = place, end = place;
    while (start > 0 && !isBetweenWords(start - 1)) --start;
    while (end < text.size() && !isBetweenWords(end)) ++end;
    if (std::any_of(text.begin() + static_cast<ptrdiff_t>(start), text.begin() + static_cast<ptrdiff_t>(end),
                    base::IsOfUnspacedWords)) {
        const base::TextBreaks words(text, base::TextBreaks::Kind::Word);
        const size_t letter = std::clamp(LetterAt(list, object, point, place), start, end - 1);
        start = std::max(start, words.LastUpTo(letter));
        end = std::min(end, words.FirstFrom(letter + 1));
    }
    while (start < end && isSign(start)) ++start;
    while (start < end && isSign(end - 1)) --end;
    return start < end ? std::pair(start, end) : std::pair(size_t{0}, text.size());
}

MarksOfObject MarksOn(const PickedObject& picked) {
    MarksOfObject marks;
    marks.rules = RulesOf(picked);
    PageObjectList texts;
    const LinksOfButtons buttons(picked);
    const auto isOn = [&](const Mark& mark, const tavro::Rect& box) {
        if (picked.object.kind == PageObjectKind::Text)
            return IsOnText(*picked.list, picked.object, box) && !buttons.Have(mark, box);
        if (!IsLink(mark) || !HaveOnePlace(box, BoxOf(picked.object))) return false;
        // Words in a frame keep their link.
        constexpr auto kTexts = static_cast<uint32_t>(PageObjectKind::Text);
        if (!texts.context) LoadPageObjects(ActiveDocument(), texts, picked.list->page, kTexts);
        return std::ranges::none_of(texts.objects, [&](const PageObject& text) { return IsOnText(texts, text, box); });
    };
    for (const Mark& mark : MarksOfPage(ActiveDocument(), picked.list->page)) {
        std::vector<size_t> lines;
        for (size_t i = 0; i < mark.boxes.size(); ++i) {
            if (isOn(mark, mark.boxes[i])) lines.push_back(i);
        }
        if (!lines.empty()) marks.lines[mark.annotation] = std::move(lines);
    }
    return marks;
}

namespace {

// The words of a scan are still seen without the text that was recognised on them, and so are the marks on them.
MarksOfObject MarksThatGoWith(const PickedObject& picked) {
    const bool isText = picked.object.kind == PageObjectKind::Text;
    if (isText && tavro::pdfPSRIsTextUnseen(picked.list->context, picked.object.record)) return {};
    MarksOfObject marks = MarksOn(picked);
    if (!isText) return marks;
    // A line that is marked together with other texts loses its part on this one.
    const tavro::Matrix toLevel = TurnToLevel(picked.object).value_or(tavro::Matrix());
    const LinksOfButtons buttons(picked);
    for (const Mark& mark : MarksOfPage(ActiveDocument(), picked.list->page)) {
        for (size_t i = 0; i < mark.boxes.size(); ++i) {
            const tavro::Rect& box = mark.boxes[i];
            if (!PartOnText(box, picked.object, toLevel) || WithoutText(picked, box).isTextGone ||
                buttons.Have(mark, box)) {
                continue;
            }
            std::vector<size_t>& lines = marks.lines[mark.annotation];
            if (!std::ranges::count(lines, i)) lines.push_back(i);
        }
    }
    return marks;
}

// Where a caret stands on its line: its middle may be as near to the line above. One that is not high hangs around it.
// Insert Text puts its foot where somebody clicked, while all others reach below their line.
tavro::Rect PlaceOfCaret(const Mark& caret, const std::vector<Mark>& marks, const PageObject& text) {
    constexpr double kHeightOfOwn = 14, kRounding = 0.1;  // points
    constexpr double kAboveFoot = 0.2;                    // of its height
    const tavro::Matrix toLevel = TurnToLevel(text).value_or(tavro::Matrix());
    tavro::Rect box = toLevel.Apply(caret.info.rect);
    if (box.Height() <= box.Width()) return caret.boxes[0];
    const auto isReplaced = [&](const Mark& mark) { return mark.info.inReplyTo == caret.annotation; };
    const bool isInserted =
        std::abs(box.Height() - kHeightOfOwn) < kRounding && std::ranges::none_of(marks, isReplaced);
    box.x0 = box.x1 = (box.x0 + box.x1) / 2;
    box.y0 = box.y1 = box.y0 + (isInserted ? 0 : kAboveFoot * box.Height());
    return toLevel.Inverted().Apply(box);
}

}  // namespace

bool TransformObjectCommand(const std::u16string& label, const PickedObject& picked, const tavro::Matrix& matrix,
                            const MarksOfObject& marks, uint64_t series, const std::optional<tavro::Point>& inForm) {
    const auto transform = [&](Handle document, const PageObjectList& list, const PageObject& object,
                               MovedMarks& moved) {
        if (!TransformPageObject(document, list, object, matrix)) return false;
        ForEachRule(document, list.page, marks.rules, [&](const PageObjectList& rules, const PageObject& rule) {
            return TransformPageObject(document, rules, rule, matrix);
        });
        for (const Mark& mark : marks.lines.empty() ? std::vector<Mark>() : MarksOfPage(document, list.page)) {
            const auto own = marks.lines.find(mark.annotation);
            if (own == marks.lines.end()) continue;
            moved.Move(document, mark, [&](size_t box) {
                return std::ranges::count(own->second, box) ? std::optional(Way{matrix}) : std::nullopt;
            });
        }
        return true;
    };
    return ChangeObject(label, picked, transform, series, inForm);
}

bool MoveObjectToPage(const PickedObject& picked, int32_t page, const tavro::Matrix& way) {
    constexpr char16_t kLabel[] = u"Move object";
    const int32_t from = picked.list->page;
    EditScope scope(kLabel, from);
    if (!scope.IsOpen()) return false;
    scope.AddPage(page);
    const KeptContent before({from, page});
    const Handle document = ActiveDocument();
    const MarksOfObject marks = MarksOn(picked);
    ForEachRule(document, from, marks.rules, [&](const PageObjectList& rules, const PageObject& rule) {
        return tavro::pdfPSRMoveObjectToPage(document, rules.context, rule.record, page, &way) != 0;
    });  // first, since each comes to lie above the others
    PageObjectList list;
    const bool isLoaded =
        LoadPageObjects(document, list, from, static_cast<uint32_t>(picked.object.kind), picked.list.get());
    const PageObject* object = isLoaded ? FollowPageObject(list, picked.object) : nullptr;
    if (!object || !tavro::pdfPSRMoveObjectToPage(document, list.context, object->record, page, &way)) {
        before.PutBack();
        scope.Cancel();
        return false;
    }
    before.PushUndo(kLabel, 0, TakeToPage(marks, from, page, way));
    return true;
}

bool ReplaceObjectText(const PickedObject& text, const std::u16string& newText,
                       const std::optional<tavro::Point>& inForm, size_t rest) {
    const bool goes = std::ranges::all_of(newText, [](char16_t unit) { return unit == u' '; });
    const MarksOfObject own = goes ? MarksThatGoWith(text) : MarksOfObject();
    const auto replace = [&](Handle document, const PageObjectList& list, const PageObject& object, MovedMarks& marks) {
        std::optional<PsrFindResult> match = TextOf(list, object);
        if (match) match->end -= static_cast<int32_t>(rest);
        if (!match || !ReplaceMatch(document, list.context, *match, newText.substr(0, newText.size() - rest)) ||
            !tavro::pdfPSRWriteBack(document, list.context, 0, 0)) {
            return false;
        }
        if (goes) RemoveMarks(text, own, marks);
        // The context still knows the line as it was.
        const std::vector<Mark> all = MarksOfPage(document, list.page);
        for (const Mark& mark : all) {
            if (own.lines.contains(mark.annotation)) continue;
            marks.Move(document, mark, [&](size_t box) -> std::optional<Way> {
                Way way;
                int32_t isTextGone = 0;
                const bool isCaret = mark.info.type == tavro::kTypeCaret;
                const tavro::Rect place = isCaret ? PlaceOfCaret(mark, all, text.object) : mark.boxes[box];
                if (!tavro::pdfPSRShiftOf(list.context, &place, &way.matrix, &isTextGone)) return {};
                way.isTextGone = isTextGone != 0;
                return way;
            });
        }
        return true;
    };
    return ChangeObject(u"Edit text", text, replace, 0, inForm);
}

bool FindTextOfForm(int32_t page, tavro::Point point, PageObjectList& list) {
    EditScope scope(u"Edit text", page);
    if (!scope.IsOpen()) return false;
    const KeptContent before({page});
    const bool isFound = tavro::pdfUnfoldFormAt(ActiveDocument(), page, point.x, point.y) &&
                         LoadPageObjects(ActiveDocument(), list, page, static_cast<uint32_t>(PageObjectKind::Text));
    before.PutBack();
    scope.Cancel();
    return isFound;
}

bool DeletePageObject(const PickedObject& picked) {
    const MarksOfObject own = MarksThatGoWith(picked);
    const auto remove = [&](Handle document, const PageObjectList& list, const PageObject& object, MovedMarks& marks) {
        if (!tavro::pdfPSRDeleteObject(list.context, object.record) ||
            !tavro::pdfPSRWriteBack(document, list.context, 0, 0)) {
            return false;
        }
        RemoveMarks(picked, own, marks);
        return true;
    };
    return ChangeObject(u"Delete object", picked, remove);
}

}  // namespace rireriredor::pages
