#include "app/pages/objects/object_edits.h"

#include <cmath>
#include <limits>
#include <numbers>
#include <optional>

#include "app/pages/common/page_edits.h"
#include "app/shell/package.h"
#include "engine/api/text.h"

namespace rireriredor::pages {
namespace {

using tavro::Handle;
using tavro::PsrFindResult;

constexpr uint32_t kAllKinds = 0;

enum class Undoable { No, Yes };

bool ChangePage(const std::u16string& label, int32_t page, Undoable undoable,
                const std::function<bool(Handle document, PageObjectList& list)>& change, uint64_t series = 0) {
    EditScope scope(label, page);
    if (!scope.IsOpen()) return false;
    const KeptContent before({page});
    PageObjectList list;
    if (!LoadPageObjects(ActiveDocument(), list, page, kAllKinds) || !change(ActiveDocument(), list)) {
        before.PutBack();
        scope.Cancel();
        return false;
    }
    if (undoable == Undoable::Yes) {
        before.PushUndo(label, series);
    } else {
        DropUndoHistory();  // an older step would put the content back as it was without this change
    }
    return true;
}

// The half of a text's box that has its baseline. Lines that are set closely begin within the other half.
tavro::Rect LowerHalf(const PageObject& object) {
    constexpr double kAlongAnAxis = 0.999;
    const double angle = object.angle * std::numbers::pi / 180;
    const tavro::Point middle = MiddleOf(object), up{-std::sin(angle), std::cos(angle)};
    tavro::Rect box = BoxOf(object);
    if (std::abs(up.y) > kAlongAnAxis) (up.y > 0 ? box.y1 : box.y0) = middle.y;
    if (std::abs(up.x) > kAlongAnAxis) (up.x > 0 ? box.x1 : box.x0) = middle.x;
    return box;
}

tavro::Rect Grown(const tavro::Rect& box) {
    return {box.x0 - 1, box.y0 - 1, box.x1 + 1, box.y1 + 1};
}

std::u16string TextBeginningIn(Handle context, const tavro::Rect& box) {
    const auto [x0, y0, x1, y1] = Grown(box);
    const float area[] = {static_cast<float>(x0), static_cast<float>(y0), static_cast<float>(x1),
                          static_cast<float>(y1)};
    const char16_t* units = nullptr;
    int32_t length = 0;
    if (!tavro::pdfPSRRunsInRect(ActiveDocument(), context, tavro::kRunsAsGiven, area, &units, &length)) return {};
    std::u16string text(units, static_cast<size_t>(length));
    text.erase(text.find_last_not_of(u"\r\n ") + 1);
    return text.erase(0, text.find_first_not_of(u"\r\n "));
}

tavro::Rect BoxOfMatch(const PsrFindResult& match) {
    tavro::TTextQuad quad{};
    if (!tavro::pdfPSRMatchLineQuad(&match, 0, &quad)) return {};
    const float* corners = quad.points;
    const tavro::Rect one{corners[0], corners[1], corners[4], corners[5]},
        other{corners[2], corners[3], corners[6], corners[7]};
    return one.Normalised().United(other.Normalised());
}

// A match elsewhere on the page is another text, however alike.
std::optional<PsrFindResult> NearestMatch(Handle document, Handle context, const std::u16string& text,
                                          const PageObject& object) {
    const tavro::Point middle = MiddleOf(object);
    std::optional<PsrFindResult> nearest;
    double least = std::numeric_limits<double>::max();
    PsrFindResult match{};
    match.recordSize = sizeof match;
    for (const PsrFindResult* previous = nullptr;
         tavro::pdfPSRFindText(document, context, 0, tavro::kFindIgnoreCase, previous, text.data(),
                               static_cast<int32_t>(text.size()), &match);
         previous = &match) {
        const tavro::Rect box = BoxOfMatch(match);
        const double distance = std::hypot((box.x0 + box.x1) / 2 - middle.x, (box.y0 + box.y1) / 2 - middle.y);
        if (distance >= least || box.Intersected(Grown(BoxOf(object))).IsEmpty()) continue;
        nearest = match;
        least = distance;
    }
    return nearest;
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

bool TransformText(Handle context, const PageObject& text, const tavro::Matrix& matrix) {
    const tavro::Matrix toPage{text.a, text.b, text.c, text.d, text.e, text.f};
    const tavro::Matrix own = toPage * matrix * toPage.Inverted();
    return toPage.IsInvertible() && tavro::pdfPSRTransformShownText(context, text.record, &own);
}

}  // namespace

tavro::Rect BoxOf(const PageObject& object) {
    return {object.minX, object.minY, object.maxX, object.maxY};
}

tavro::Point MiddleOf(const PageObject& object) {
    return {(object.minX + object.maxX) / 2, (object.minY + object.maxY) / 2};
}

std::u16string ObjectText(const PageObjectList& list, const PageObject& object) {
    const std::u16string text = TextBeginningIn(list.context, LowerHalf(object));
    return text.empty() ? TextBeginningIn(list.context, BoxOf(object)) : text;  // mirrored text hangs the other way
}

bool TransformObjectCommand(const std::u16string& label, int32_t page, PageObject object, const tavro::Matrix& matrix,
                            int32_t furtherRecords, uint64_t series) {
    const auto transform = [&](Handle document, PageObjectList& list) {
        if (object.kind != PageObjectKind::Text) {
            return TransformPageObject(document, list, object.kind, object.ordinal, matrix, kAllKinds);
        }
        // Only the text in the frame, not all that the file happens to have in one block with it.
        for (const PageObject& part : list.objects) {
            const bool isPart = part.kind == PageObjectKind::Text && part.record >= object.record &&
                                part.record <= object.record + furtherRecords;
            if (isPart && !TransformText(list.context, part, matrix)) return false;
        }
        return tavro::pdfPSRWriteBack(document, list.context, 0, 0) != 0;
    };
    return ChangePage(label, page, Undoable::Yes, transform, series);
}

std::optional<int32_t> ReplaceObjectText(int32_t page, PageObject object, const std::u16string& oldText,
                                         const std::u16string& newText) {
    int32_t gainedRecords = 0;
    const bool isReplaced = ChangePage(u"Edit text", page, Undoable::Yes, [&](Handle document, PageObjectList& list) {
        const std::optional<PsrFindResult> match = NearestMatch(document, list.context, oldText, object);
        const int32_t records = list.recordCount;
        if (!match || !ReplaceMatch(document, list.context, *match, newText) ||
            !tavro::pdfPSRWriteBack(document, list.context, 0, 0) ||
            !LoadPageObjects(document, list, page, kAllKinds)) {
            return false;
        }
        gainedRecords = list.recordCount - records;
        return true;
    });
    return isReplaced ? std::optional(gainedRecords) : std::nullopt;
}

bool DeletePageObject(int32_t page, PageObject object) {
    return ChangePage(u"Delete object", page, Undoable::No, [&](Handle document, PageObjectList& list) {
        return tavro::pdfPSRDeleteObject(list.context, object.record) &&
               tavro::pdfPSRWriteBack(document, list.context, 0, 0);
    });
}

}  // namespace rireriredor::pages
