/*
 * Decides in which scale the next shape is measured and remembers the scales for each tab.
 * UseScaleOf goes from the nearest source to the farthest and writes the result into the current
 * style; KeepScaleOf records the scale of a finished shape, with undo. A scale chosen by the user
 * goes before all others until KeepScaleOf or ForgetChosenScale lifts that.
 */
#include "app/tools/settings/measure_scale.h"

#include <map>
#include <memory>
#include <optional>
#include <ranges>
#include <utility>

#include "app/annotwriters/geometry/measuring.h"
#include "app/shell/package.h"
#include "app/tools/controller/controller.h"
#include "app/tools/controller/page_view.h"
#include "platform/base/system.h"

namespace rireriredor::tools {
namespace {

struct Scale {
    std::u16string unit;
    double unitsPerInch;
    friend bool operator==(const Scale&, const Scale&) = default;
};
struct Scales {
    // An empty value means that none was set there; a mere lookup with [] leaves such entries too.
    std::map<PageId, std::optional<Scale>> ofPages;  // those that were set there last
    std::optional<Scale> last;                       // that was used or chosen
    bool isForNextShape = false;                     // whatever has been measured on its page
    bool hasSearched = false;                        // the other pages
};
PerTab<Scales> scales;

std::optional<Scale> ScaleOfMeasurements(int32_t page) {
    // From the back, so the last measurement in the page's list decides.
    for (const Created& shape : ShapesOnPage(page) | std::views::reverse) {
        if (IsMeasureKind(shape.kind)) return Scale{shape.style.measureUnit, shape.style.scaleRatio};
    }
    return std::nullopt;
}

// The scale of the nearest measurement, as far as the pages are at hand and nobody has to wait.
std::optional<Scale> ScaleOfMeasurements() {
    constexpr uint64_t kMilliseconds = 50;
    const uint64_t end = base::MonotonicMilliseconds() + kMilliseconds;
    const int32_t current = CurrentPage(), count = PageCount();
    std::optional<Scale> scale = ScaleOfMeasurements(current);
    for (int32_t away = 1; !scale && away < count && base::MonotonicMilliseconds() < end; ++away) {
        // From page 5 this tries 4 and 6, then 3 and 7, and the lower page wins. The time is
        // checked between distances only.
        for (const int32_t page : {current - away, current + away}) {
            const bool isAtHand = page >= 1 && page <= count && AreShapesAtHand(page);
            if (!scale && isAtHand) scale = ScaleOfMeasurements(page);
        }
    }
    return scale ? scale : ScaleOfMeasurements(1);
}

}  // namespace

void UseScaleOf(int32_t page) {
    std::optional<Scale> scale = scales->isForNextShape ? scales->last : scales->ofPages[IdOfPage(page)];
    if (!scale) scale = ScaleOfMeasurements(page);
    // The exchange is reached only when nothing else is known, so the search runs once until
    // ForgetChosenScale permits it again.
    if (!scale && !scales->last && !std::exchange(scales->hasSearched, true)) scales->last = ScaleOfMeasurements();
    if (!scale) scale = scales->last;
    ToolStyle& style = CurrentToolStyle();
    // Without a scale the unit stays and the ratio is passed as 0.
    scale ? SetMeasureUnit(style, scale->unit, scale->unitsPerInch) : SetMeasureUnit(style, style.measureUnit, 0);
}

void KeepScaleOf(const Created& shape) {
    if (!IsMeasureKind(shape.kind)) return;
    const Scale scale{shape.style.measureUnit, shape.style.scaleRatio};
    // A chosen scale has now served its shape, so later ones follow their page again.
    ForgetChosenScale();
    scales->last = scale;
    const PageId page = IdOfPage(shape.page);
    if (scales->ofPages[page] == scale) return;
    // One swap serves undo and redo, which share the other value. If the page had A and gets B,
    // the first call leaves B on the page and A in other; undo swaps them back, redo swaps again.
    // The last scale used is not undone.
    const auto exchange = [page, other = std::make_shared<std::optional<Scale>>(scale)] {
        std::swap(scales->ofPages[page], *other);
        return true;
    };
    exchange();
    PushUndo({.label = u"Scale", .undo = exchange, .redo = exchange, .page = shape.page, .keepsClean = true});
}

void KeepScaleForNextShape() {
    const ToolStyle& style = CurrentToolStyle();
    if (!HasDocument()) return;
    scales->last = Scale{style.measureUnit, style.scaleRatio};
    scales->isForNextShape = true;
}

void ForgetChosenScale() {
    scales->isForNextShape = scales->hasSearched = false;
}

Created NewMeasurable(ToolKind kind, int32_t page) {
    Created shape = NewShapeOn(kind, page);
    shape.style.userUnit = ActivePage(page).userUnit;
    shape.style.rotation = ViewRotation();
    SetMeasureUnit(shape.style, shape.style.measureUnit, shape.style.scaleRatio);
    shape.style.measureLabelSize *= UsualScaleOn(page);
    shape.style.leaderLength *= UsualScaleOn(page);
    return shape;
}

}  // namespace rireriredor::tools
