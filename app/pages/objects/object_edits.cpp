#include "app/pages/objects/object_edits.h"

#include <algorithm>
#include <functional>
#include <optional>
#include <vector>

#include "app/pages/common/page_edits.h"
#include "app/shell/package.h"
#include "engine/api/annotations.h"
#include "engine/api/form_texts.h"
#include "engine/api/text.h"
#include "platform/base/text.h"

namespace rireriredor::pages {
namespace {

using tavro::Handle;
using tavro::PsrFindResult;

constexpr uint32_t kAllKinds = 0;

bool ChangePage(const std::u16string& label, int32_t page,
                const std::function<bool(Handle document, PageObjectList& list)>& change, uint64_t series = 0,
                const std::optional<tavro::Point>& inForm = {}) {
    EditScope scope(label, page);
    if (!scope.IsOpen()) return false;
    const KeptContent before({page});
    PageObjectList list;
    const bool isOnPage = !inForm || tavro::pdfUnfoldFormAt(ActiveDocument(), page, inForm->x, inForm->y);
    if (!isOnPage || !LoadPageObjects(ActiveDocument(), list, page, kAllKinds) || !change(ActiveDocument(), list)) {
        before.PutBack();
        scope.Cancel();
        return false;
    }
    before.PushUndo(label, series);
    return true;
}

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

// Links and marks of a text. They stay with it when its line moves.
class MarksOfLine {
  public:
    // Comes after the edit, while the context still knows the line as it was.
    void Move(Handle document, Handle context, int32_t page) {
        for (const int32_t annot : tavro::pdfGetPageAnnots(document, page)) {
            const tavro::AnnotSnapshot before = tavro::pdfSnapshotAnnot(document, annot);
            if (!MoveOne(document, context, annot)) continue;
            before_.push_back(before);
            after_.push_back(tavro::pdfSnapshotAnnot(document, annot));
        }
    }

    void PushUndo(const std::u16string& label, int32_t page) const {
        if (before_.empty()) return;
        const auto restore = [](const std::vector<tavro::AnnotSnapshot>& snapshots) {
            return [snapshots] {
                return std::ranges::count_if(snapshots, [](const auto& snapshot) {
                           return !tavro::pdfRestoreAnnotSnapshot(ActiveDocument(), snapshot);
                       }) == 0;
            };
        };
        rireriredor::PushUndo({.label = label, .undo = restore(before_), .redo = restore(after_), .page = page});
    }

  private:
    static bool MoveOne(Handle document, Handle context, int32_t annot) {
        tavro::TAnnotationInfo info;
        if (!tavro::pdfGetAnnotInfo(document, annot, &info)) return false;
        constexpr tavro::TAnnotType kLinks[] = {tavro::kTypeFileLink, tavro::kTypePageLink, tavro::kTypeWebLink};
        if (!std::ranges::count(kLinks, info.type) && !tavro::IsTextMarkupType(info.type)) return false;
        tavro::Matrix shift;
        const auto hasToMove = [&](const tavro::Rect& box) {
            return tavro::pdfPSRShiftOf(context, &box, &shift) && shift.IsInvertible();  // else its text is gone
        };
        if (info.quadPoints.empty()) {
            if (!hasToMove(info.rect)) return false;
            const tavro::Rect rect = shift.Apply(info.rect);
            return tavro::pdfSetAnnotRect(document, annot, rect.x0, rect.y0, rect.Width(), rect.Height());
        }
        constexpr size_t kNumbersOfQuad = 8;
        std::vector<float>& points = info.quadPoints;
        bool isMoved = false;
        for (size_t quad = 0; quad + kNumbersOfQuad <= points.size(); quad += kNumbersOfQuad) {
            tavro::Rect box{points[quad], points[quad + 1], points[quad], points[quad + 1]};
            for (size_t i = quad; i < quad + kNumbersOfQuad; i += 2) {
                box = box.United({points[i], points[i + 1], points[i], points[i + 1]});
            }
            if (!hasToMove(box)) continue;
            isMoved = true;
            for (size_t i = quad; i < quad + kNumbersOfQuad; i += 2) {
                const tavro::Point moved = shift.Apply(tavro::Point{points[i], points[i + 1]});
                points[i] = static_cast<float>(moved.x);
                points[i + 1] = static_cast<float>(moved.y);
            }
        }
        return isMoved &&
               tavro::pdfSetAnnotQuadPoints(document, annot, points.data(), static_cast<int32_t>(points.size() / 2));
    }

    std::vector<tavro::AnnotSnapshot> before_, after_;
};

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
    constexpr double kHalfLetter = 4;  // points
    const float from[] = {static_cast<float>(point.x - kHalfLetter), static_cast<float>(point.y)},
                to[] = {static_cast<float>(point.x + kHalfLetter), static_cast<float>(point.y)};
    PsrFindResult match{};
    tavro::TTextQuad quad{};
    if (!tavro::pdfPSRSelectText(list.context, from, to, &match) || !tavro::pdfPSRMatchLineQuad(&match, 0, &quad)) {
        return false;
    }
    const auto [left, right] = std::minmax({quad.points[0], quad.points[2], quad.points[4], quad.points[6]});
    const auto [bottom, top] = std::minmax({quad.points[1], quad.points[3], quad.points[5], quad.points[7]});
    return point.x >= left && point.x <= right && point.y >= bottom && point.y <= top;
}

std::pair<size_t, size_t> WordInText(const PageObjectList& list, const PageObject& object, tavro::Point point) {
    const std::u16string text = ObjectText(list, object);
    const std::optional<PsrFindResult> found = TextOf(list, object);
    if (!found) return {0, text.size()};
    const float to[] = {static_cast<float>(point.x), static_cast<float>(point.y)};
    PsrFindResult before{};  // nothing when the point is on the page's first letter
    const int32_t caret = tavro::pdfPSRSelectText(list.context, nullptr, to, &before) ? before.end : 0;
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
        return text[place] == u' ' || text[place] == u'\u00A0' || (end > place && end - from >= kLeastDots);
    };
    const size_t place = static_cast<size_t>(std::clamp(caret - found->start, 0, static_cast<int32_t>(text.size())));
    size_t start = place, end = place;
    while (start > 0 && !isBetweenWords(start - 1)) --start;
    while (end < text.size() && !isBetweenWords(end)) ++end;
    while (start < end && isSign(start)) ++start;
    while (start < end && isSign(end - 1)) --end;
    return start < end ? std::pair(start, end) : std::pair(size_t{0}, text.size());
}

bool TransformObjectCommand(const std::u16string& label, int32_t page, PageObject object, const tavro::Matrix& matrix,
                            uint64_t series, const std::optional<tavro::Point>& inForm) {
    const auto transform = [&](Handle document, PageObjectList& list) {
        if (object.kind != PageObjectKind::Text) {
            return TransformPageObject(document, list, object.kind, object.ordinal, matrix, kAllKinds);
        }
        // Only the text in the frame, not all that the file happens to have in one block with it.
        return tavro::pdfPSRTransformShownText(list.context, object.record, &matrix) &&
               tavro::pdfPSRWriteBack(document, list.context, 0, 0);
    };
    return ChangePage(label, page, transform, series, inForm);
}

bool ReplaceObjectText(int32_t page, PageObject object, const std::u16string& newText,
                       const std::optional<tavro::Point>& inForm) {
    constexpr char16_t kLabel[] = u"Edit text";
    const UndoStep step(kLabel);
    MarksOfLine marks;
    const auto replace = [&](Handle document, PageObjectList& list) {
        const std::optional<PsrFindResult> text = TextOf(list, object);
        if (!text || !ReplaceMatch(document, list.context, *text, newText) ||
            !tavro::pdfPSRWriteBack(document, list.context, 0, 0)) {
            return false;
        }
        marks.Move(document, list.context, page);
        return true;
    };
    const bool isDone = ChangePage(kLabel, page, replace, 0, inForm);
    marks.PushUndo(kLabel, page);
    return isDone;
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

bool DeletePageObject(int32_t page, PageObject object) {
    return ChangePage(u"Delete object", page, [&](Handle document, PageObjectList& list) {
        return tavro::pdfPSRDeleteObject(list.context, object.record) &&
               tavro::pdfPSRWriteBack(document, list.context, 0, 0);
    });
}

}  // namespace rireriredor::pages
