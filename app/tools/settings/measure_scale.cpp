#include "app/tools/settings/measure_scale.h"

#include <optional>
#include <ranges>
#include <utility>

#include "app/annotwriters/geometry/measuring.h"
#include "app/shell/package.h"
#include "app/tools/controller/controller.h"
#include "app/tools/controller/page_view.h"

namespace rireriredor::tools {
namespace {

struct Scale {
    std::u16string unit;
    double unitsPerInch;
};
PerDocument<std::optional<Scale>> chosen;

std::optional<Scale> ScaleOfMeasurements() {
    for (const int32_t page : {CurrentPage(), 1}) {
        for (const Created& shape : ShapesOnPage(page) | std::views::reverse) {
            if (IsMeasureKind(shape.kind)) return Scale{shape.style.measureUnit, shape.style.scaleRatio};
        }
    }
    return std::nullopt;
}

}  // namespace

void UseScaleOfDocument() {
    if (!HasDocument()) return;
    if (!*chosen) *chosen = ScaleOfMeasurements();
    ToolStyle& style = CurrentToolStyle();
    const Scale scale = chosen->value_or(Scale{style.measureUnit, 0});
    SetMeasureUnit(style, scale.unit, scale.unitsPerInch);
}

void KeepScaleForDocument() {
    if (HasDocument()) *chosen = Scale{CurrentToolStyle().measureUnit, CurrentToolStyle().scaleRatio};
}

Created NewMeasurable(ToolKind kind, int32_t page) {
    Created shape = NewShapeOn(kind, page);
    shape.style.userUnit = ActivePage(page).userUnit;
    SetMeasureUnit(shape.style, shape.style.measureUnit, shape.style.scaleRatio);
    shape.style.measureLabelSize *= UsualScaleOn(page);
    shape.style.leaderLength *= UsualScaleOn(page);
    return shape;
}

}  // namespace rireriredor::tools
