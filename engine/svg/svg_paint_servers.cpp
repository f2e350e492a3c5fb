/*
 * Turns a paint into the content operators that select it, for filling or for stroking.
 * SelectPaint writes a plain colour itself; for a gradient or pattern it collects the href chain
 * and has BuildGradientPaint or BuildPatternPaint ask the host for a named pattern. Attributes are
 * looked up along that chain, so an element can borrow what it does not say. An empty name, and
 * then empty operators, mean that there is nothing to paint with, and PaintShape tests for that.
 */
#include <algorithm>

#include "engine/svg/svg_converter.h"
#include "engine/svg/svg_syntax.h"
#include "platform/base/numbers.h"
#include "platform/base/text_fields.h"

namespace tavro {
namespace {

constexpr double kSmallestTile = 0.001;  // in the content

bool AreSound(std::span<const double> numbers) {
    // The comparison is false for NaN and for infinity, so they fail here just like numbers that
    // are too large.
    return std::ranges::all_of(numbers, [](double number) { return std::abs(number) < 1e9; });
}

bool IsSound(const Matrix& m) {
    return m.IsInvertible() && AreSound(std::array{m.a, m.b, m.c, m.d, m.e, m.f});
}

// Without userSpaceOnUse the callers measure in the box of the shape, which is the SVG default for
// gradients and pattern tiles.
bool CountsInUserSpace(const SvgTree::Chain& chain, std::string_view units) {
    return IsSvgKeyword(ChainAttribute(chain, units), "userSpaceOnUse");
}

SvgColor Clamped(SvgColor color) {
    for (double& part : color) part = std::clamp(part, 0.0, 1.0);
    return color;
}

// The stops of the first gradient of the chain that has any.
SvgTree::Chain CollectGradientStops(const SvgTree& tree, const SvgTree::Chain& chain) {
    SvgTree::Chain stops;
    // Ends at the first link that has stops, so the stops of two gradients are never mixed.
    for (size_t i = 0; i < chain.size() && stops.empty(); ++i) {
        for (const int32_t child : chain[i]->children) {
            if (tree.At(child).name == "stop") stops.push_back(&tree.At(child));
        }
    }
    return stops;
}

SvgColor StopColor(const SvgNode& stop, const SvgColor& currentColor) {
    return Clamped(
        ParseSvgColor(ReadSvgProperty(stop, "stop-color").value_or(""), currentColor).value_or(SvgPaint()).color);
}

double MeanOpacity(const SvgTree::Chain& stops) {
    double sum = 0;
    for (const SvgNode* stop : stops) {
        // A stop without a readable opacity counts as 1: a stop of 0.5 and one that says nothing
        // give 1.5 / 2 = 0.75.
        sum += base::ParseReal(base::TrimString(ReadSvgProperty(*stop, "stop-opacity").value_or(""))).value_or(1);
    }
    return sum > 0 ? std::min(sum / static_cast<double>(stops.size()), 1.0) : 0;
}

// With a whole of 1, a linear gradient runs by default from (0, 0) to (1, 0), and a radial one has
// its centre and radius at 0.5. The radial order is focus, a first radius of 0, centre, last
// radius; the focus falls back to the centre.
std::vector<double> GradientCoordinates(const SvgTree::Chain& chain, bool radial, double whole) {
    const auto length = [&](const char* name, double fallback) { return ChainLength(chain, name, fallback, whole); };
    if (!radial) return {length("x1", 0), length("y1", 0), length("x2", whole), length("y2", 0)};
    const double x = length("cx", whole / 2), y = length("cy", whole / 2);
    return {length("fx", x), length("fy", y), 0, x, y, std::abs(length("r", whole / 2))};
}

}  // namespace

SvgConverter::Ink SvgConverter::SelectPaint(const SvgPaint& paint, bool forStroke, const Rect& box,
                                            const Matrix& userSpace) {
    Ink ink;
    if (paint.kind == SvgPaintKind::Color) {
        const SvgColor color = Clamped(paint.color);
        ink.operators = SvgOperands({color[0], color[1], color[2]}) + (forStroke ? "RG\n" : "rg\n");
    }
    if (paint.kind != SvgPaintKind::Server) return ink;
    FollowReference(paint.server, [&] {
        const SvgTree::Chain chain = tree_.CollectHrefChain(*paint.server);
        // The chain starts with the server itself, so begin() + 1 is valid and Affords is asked
        // here about the borrowed links alone. A refusal leaves the ink without operators.
        if (!std::all_of(chain.begin() + 1, chain.end(), [&](const SvgNode* link) { return Affords(*link); })) return;
        const std::string name = paint.server->name == "pattern"
                                     ? BuildPatternPaint(chain, box, userSpace)
                                     : BuildGradientPaint(chain, box, userSpace, ink.opacity);
        if (!name.empty())
            ink.operators = forStroke ? "/Pattern CS /" + name + " SCN\n" : "/Pattern cs /" + name + " scn\n";
    });
    return ink;
}

// A gradient runs from its first stop to its last; the opacities of its stops become one for the whole shape.
std::string SvgConverter::BuildGradientPaint(const SvgTree::Chain& chain, const Rect& box, const Matrix& userSpace,
                                             double& opacity) {
    const SvgTree::Chain stops = CollectGradientStops(tree_, chain);
    if (stops.empty() || !host_.MakeShadingPattern) return {};
    if (!std::ranges::all_of(stops, [&](const SvgNode* stop) { return Affords(*stop); })) return {};
    const bool inUserSpace = CountsInUserSpace(chain, "gradientUnits");
    Gradient gradient;
    // The element that is referred to decides the kind, even when its stops come from a gradient
    // of the other kind.
    gradient.radial = chain.front()->name == "radialgradient";
    gradient.coords = GradientCoordinates(chain, gradient.radial, inUserSpace ? styles_.diagonal : 1);
    gradient.startColor = StopColor(*stops.front(), styles_.currentColor);
    gradient.endColor = StopColor(*stops.back(), styles_.currentColor);
    // A box without height, such as that of a level line, still gives the pattern a space.
    const Rect extent{box.x0, box.y0, box.Width() > 0 ? box.x1 : box.x0 + 1, box.Height() > 0 ? box.y1 : box.y0 + 1};
    // Factors apply from left to right: the gradient's own transform, then the box, then user
    // space to content.
    const Matrix matrix = ParseSvgTransform(ChainAttribute(chain, "gradientTransform")) *
                          (inUserSpace ? Matrix() : BoundingBoxSpace(extent)) * userSpace;
    if (!IsSound(matrix) || !AreSound(gradient.coords)) return {};
    // Set only after the checks, so that a rejected gradient leaves the caller's opacity as it
    // was.
    opacity = MeanOpacity(stops);
    return host_.MakeShadingPattern(gradient, matrix);
}

// SVG 1.1, 13.3. The tile is the pattern's cell, drawn at the size that it has in the content so that its numbers keep
// their precision.
std::string SvgConverter::BuildPatternPaint(const SvgTree::Chain& chain, const Rect& box, const Matrix& userSpace) {
    // Children are taken from one link as a whole: the nearest pattern that has any.
    const auto owner = std::ranges::find_if(chain, [](const SvgNode* link) { return !link->children.empty(); });
    if (owner == chain.end() || !host_.MakeTilingPattern) return {};
    const bool inUserSpace = CountsInUserSpace(chain, "patternUnits");
    const auto length = [&](const char* name) {
        return ChainLength(chain, name, 0, inUserSpace ? styles_.diagonal : 1);
    };
    Rect tile{length("x"), length("y"), length("x") + length("width"), length("y") + length("height")};
    if (tile.IsEmpty()) return {};
    // In box units a width of 0.25 on a box 100 wide becomes a tile 25 wide.
    if (!inUserSpace) tile = BoundingBoxSpace(box).Apply(tile);

    const Matrix toContent =
        Matrix::Translate(tile.x0, tile.y0) * ParseSvgTransform(ChainAttribute(chain, "patternTransform")) * userSpace;
    // A tile 10 wide in content at twice the size gets a cell 20 wide, and the matrix shrinks by
    // 1/2 first, so the cell still lands on the same area.
    const double scale = toContent.MeanScale(), width = tile.Width() * scale, height = tile.Height() * scale;
    const Matrix matrix = Matrix::Scale(1 / scale, 1 / scale) * toContent;
    // Written as a negation so that NaN is rejected too; a scale of 0 gives a width of 0 and also
    // ends here.
    if (!(width >= kSmallestTile && height >= kSmallestTile) || !AreSound(std::array{width, height}) ||
        !IsSound(matrix))
        return {};

    // A view box takes precedence over patternContentUnits. With neither, the content keeps user
    // units, counted from the corner of the tile.
    Matrix toTile;
    if (const std::optional<Rect> viewBox = ParseSvgViewBox(ChainAttribute(chain, "viewBox"))) {
        toTile = SvgViewBoxTransform(*chain.front(), tile.Width(), tile.Height(), *viewBox).matrix;
    } else if (IsSvgKeyword(ChainAttribute(chain, "patternContentUnits"), "objectBoundingBox")) {
        toTile = Matrix::Scale(box.Width(), box.Height());
    }
    // The same scale that enlarged the cell has to enlarge its content, or the drawing would not
    // fill it.
    const Drawn cell =
        CaptureContent({}, [&] { DrawChildren(**owner, SvgStyle::In(toTile * Matrix::Scale(scale, scale))); });
    return host_.MakeTilingPattern(cell.content, width, height, matrix);
}

}  // namespace tavro
