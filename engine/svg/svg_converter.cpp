/*
 * Walks a parsed drawing from its root and turns the elements into page content.
 * ConvertSvgToContent reads the text, settles the size and starts the walk; styles pass down from
 * parent to child, while operators and bounds gather in drawn_. CaptureContent swaps drawn_ for an
 * empty one, so that a part can be wrapped in a group, clip or mask before Place puts it back.
 * Depth, the stack of open references and a byte budget bound the work for drawings that refer to
 * themselves or multiply through references.
 */
#include "engine/svg/svg_converter.h"

#include <algorithm>

#include "engine/svg/svg_syntax.h"

namespace tavro {
namespace {

constexpr int kDeepestElement = 256;
constexpr size_t kDeepestReference = 32;
// A few elements that refer to each other can stand for billions. What is read and written through references is paid
// for in bytes, and each element costs some of its own. A long drawing may spend more: a plot has a short "use" for
// each of its points, and a page of text one for each letter.
constexpr size_t kLeastBudget = size_t{16} << 20, kBudgetPerSourceByte = 64, kLargestBudget = size_t{128} << 20;
constexpr size_t kElementCost = 256;

constexpr std::string_view kGroups[] = {"g", "a", "switch"};
constexpr std::string_view kShapes[] = {"path", "rect", "circle", "ellipse", "line", "polyline", "polygon"};
// Names stand in lower case because the element reader stores them so: "clipPath" arrives as
// "clippath".
constexpr std::string_view kNonRendering[] = {"defs",   "symbol", "pattern",  "marker", "clippath",
                                              "mask",   "title",  "metadata", "style",  "lineargradient",
                                              "script", "desc",   "filter",   "font",   "radialgradient"};

template <size_t N>
bool IsAmong(const std::string_view (&names)[N], std::string_view name) {
    return std::find(std::begin(names), std::end(names), name) != std::end(names);
}

// Whether an element is drawn only where others refer to it, if at all.
bool IsNonRendering(const SvgNode& node) {
    return IsAmong(kNonRendering, node.name);
}

// A side of a nested viewport; percentages count as missing.
double ViewportSide(const SvgNode& node, std::string_view name) {
    // Zero and negative sides also become 100, so a nested viewport always has an area.
    const double side = ParseSvgLength(GetSvgAttribute(node, name).value_or("")).value_or(0);
    return side > 0 ? side : 100;
}

}  // namespace

// The budget grows with the source: 1 MiB of text gives 16 + 64 = 80 MiB, and from 1.75 MiB on the
// limit of 128 MiB holds. The diagonal is divided by the root of 2, so a root box of 100 by 100
// gives 100.
SvgConverter::SvgConverter(const SvgTree& tree, const Rect& rootBox, size_t sourceSize, const SvgHost& host)
    : tree_(tree),
      host_(host),
      styles_{tree, std::hypot(rootBox.Width(), rootBox.Height()) / std::sqrt(2.0), host.currentColor},
      budget_(std::min(kLeastBudget + kBudgetPerSourceByte * sourceSize, kLargestBudget)) {}

// The root goes straight to DrawGroup, not through DrawElement, which would treat it as a nested
// viewport; its view box is already part of `toContent`. The content is moved out at the end, so a
// converter serves for one drawing.
std::string SvgConverter::DrawRoot(const Matrix& toContent) {
    const SvgNode& root = tree_.Root();
    DrawGroup(root, SvgStyle::In(toContent), {}, [&](const SvgStyle& inside) { DrawChildren(root, inside); });
    return std::move(drawn_.content);
}

// Depth and kind are tested first, so an element refused for them costs nothing. One hidden by
// "display" has been charged already.
bool SvgConverter::Admits(const SvgNode& node) {
    if (depth_ >= kDeepestElement || IsNonRendering(node)) return false;
    return Affords(node) && !IsSvgKeyword(ReadSvgProperty(node, "display").value_or(""), "none");
}

bool SvgConverter::Affords(const SvgNode& node) {
    // Outside references everything is free, so the budget never cuts a plain drawing short.
    // Within one, the test comes before the charge, so the last element admitted may take spent_
    // past the budget.
    if (references_.empty() || spent_ > budget_) return references_.empty();
    spent_ += kElementCost + node.text.size() + node.children.size();
    for (const auto& [name, value] : node.attributes) {
        spent_ += name.size() + (node.name == "image" && name.ends_with("href") ? 0 : value.size());  // decoded once
    }
    return true;
}

void SvgConverter::Write(std::string_view operators) {
    // Captured content is charged again when Place writes it within a reference, since it is
    // copied again.
    if (!references_.empty()) spent_ += operators.size();
    drawn_.content += operators;
}

void SvgConverter::FollowReference(const SvgNode* target, const std::function<void()>& draw) {
    if (!target || references_.size() >= kDeepestReference || std::ranges::count(references_, target)) return;
    // The target goes on the stack before Affords looks, so that it counts as drawn through a
    // reference and is charged.
    references_.push_back(target);
    if (Affords(*target)) draw();
    references_.pop_back();
}

SvgConverter::Drawn SvgConverter::CaptureContent(const Matrix& userSpace, const std::function<void()>& draw) {
    // Captures nest, because each keeps the outer drawing in this local until its own is finished.
    Drawn outside = std::exchange(drawn_, {});
    drawn_.toUserSpace = userSpace.Inverted();
    draw();
    return std::exchange(drawn_, std::move(outside));
}

// `reach` is added after the transform, so it is in units of the content. It widens only the
// painted area, not the object box.
void SvgConverter::ExtendBounds(const Rect& box, const Matrix& userSpace, double reach) {
    const Rect painted = userSpace.Apply(box);
    drawn_.painted =
        drawn_.painted.United({painted.x0 - reach, painted.y0 - reach, painted.x1 + reach, painted.y1 + reach});
    // The product leads to the content and from there back to the captured element's user space. A
    // child scaled by 2 turns a box of 0 to 10 into 0 to 20, whatever scale the page adds.
    drawn_.objectBox = drawn_.objectBox.United((userSpace * drawn_.toUserSpace).Apply(box));
}

void SvgConverter::Place(const Drawn& captured, std::string_view content) {
    Write(content);
    // Nothing was outlined, so the bounds stay as they are; the operators are written all the
    // same.
    if (captured.objectBox == kSvgNowhere) return;
    // Inverting toUserSpace gives back the matrix that the capture began with, which leads its box
    // to the content.
    ExtendBounds(captured.objectBox, captured.toUserSpace.Inverted());
    drawn_.painted = drawn_.painted.United(captured.painted);
}

void SvgConverter::DrawElement(const SvgNode& node, const SvgStyle& parent) {
    if (!Admits(node)) return;
    ++depth_;
    if (node.name == "use") {
        DrawUse(node, parent);
    } else if (node.name == "svg") {
        DrawNestedSvg(node, parent);
    } else if (IsAmong(kGroups, node.name)) {
        DrawGroup(node, parent, {}, [&](const SvgStyle& style) { DrawChildren(node, style); });
    } else if (IsAmong(kShapes, node.name)) {
        DrawLeaf(node, parent, &SvgConverter::DrawShape);
    } else if (node.name == "text") {
        DrawLeaf(node, parent, &SvgConverter::WriteText);
    } else if (node.name == "image") {
        DrawLeaf(node, parent, &SvgConverter::WriteImage);
    } else {
        // An unknown element adds no style or transform of its own, but what it holds is still
        // drawn.
        DrawChildren(node, parent);
    }
    --depth_;
}

void SvgConverter::DrawChildren(const SvgNode& node, const SvgStyle& style) {
    for (const int32_t child : node.children) DrawElement(tree_.At(child), style);
}

void SvgConverter::DrawLeaf(const SvgNode& node, const SvgStyle& parent, LeafDrawing draw) {
    SvgStyle style = parent;
    ApplyPresentationAttributes(styles_, node, style);
    // Visibility is asked only of leaves, not of groups, so a visible child of a hidden group can
    // still show.
    if (style.visible) DrawMaskedAndClipped(node, style, [&] { (this->*draw)(node, style); });
}

void SvgConverter::DrawNestedSvg(const SvgNode& node, const SvgStyle& parent) {
    const double width = ViewportSide(node, "width"), height = ViewportSide(node, "height");
    const Point origin{GetSvgNumberAttribute(node, "x"), GetSvgNumberAttribute(node, "y")};
    DrawGroup(node, parent, origin, [&](const SvgStyle& style) {
        // The clip comes before the view box is applied, since width and height count in the units
        // outside it.
        ClipToViewport(node, width, height, style.transform);
        SvgStyle inside = style;
        inside.transform =
            SvgViewBoxTransform(node, width, height, ReadSvgViewBox(node).value_or(Rect())).matrix * style.transform;
        DrawChildren(node, inside);
    });
}

void SvgConverter::DrawUse(const SvgNode& node, const SvgStyle& parent) {
    const SvgNode* target = tree_.HrefTarget(node);
    const Point origin{GetSvgNumberAttribute(node, "x"), GetSvgNumberAttribute(node, "y")};
    FollowReference(target, [&] {
        DrawGroup(node, parent, origin, [&](const SvgStyle& style) { DrawReferenced(*target, node, style); });
    });
}

void SvgConverter::DrawReferenced(const SvgNode& target, const SvgNode& use, const SvgStyle& style) {
    // A symbol would be refused by DrawElement as non-rendering, and a referenced "svg" would take
    // its size from itself. Both get their viewport from the "use" instead.
    if (target.name != "symbol" && target.name != "svg") return DrawElement(target, style);
    const Rect viewBox = ReadSvgViewBox(target).value_or(Rect());
    SvgStyle inside = style;
    ApplyPresentationAttributes(styles_, target, inside);
    inside.transform =
        SvgViewBoxTransform(target, ViewportSide(use, "width"), ViewportSide(use, "height"), viewBox).matrix *
        inside.transform;
    DrawChildren(target, inside);
}

void SvgConverter::DrawGroup(const SvgNode& node, const SvgStyle& parent, Point origin, const Drawing& draw) {
    SvgStyle style = parent;
    ApplyPresentationAttributes(styles_, node, style);
    // The translation stands on the left, so it acts before the transform already in the style: x
    // = 10 under a scale of 2 moves the content by 20.
    style.transform = Matrix::Translate(origin.x, origin.y) * style.transform;
    Write("q\n");
    DrawMaskedAndClipped(node, style, [&] { DrawComposited(style, draw); });
    Write("Q\n");
}

// Opacity and blend mode hold for the group as a whole. Without a host that makes groups they hold for each thing in
// it.
void SvgConverter::DrawComposited(SvgStyle style, const Drawing& draw) {
    if (!host_.MakeGroup || (style.opacity >= 0.999 && style.blendMode == 0)) return draw(style);
    // From here on the group carries opacity and blend mode. If they stayed in the style, an
    // opacity of 0.5 would be applied again to the things inside, leaving 0.25.
    const double opacity = std::exchange(style.opacity, 1);
    const int32_t blendMode = std::exchange(style.blendMode, 0);
    const Drawn inside = CaptureContent(style.transform, [&] { draw(style); });
    if (!inside.painted.IsEmpty()) Place(inside, AsGroup(inside, opacity, blendMode));
}

std::string SvgConverter::AsGroup(const Drawn& captured, double opacity, int32_t blendMode) const {
    const std::string group =
        host_.MakeGroup ? host_.MakeGroup(captured.content, captured.painted, opacity, blendMode) : "";
    // With no group to show, the plain content is used, so the element does not vanish.
    return group.empty() ? captured.content : group;
}

namespace {

struct RootSize {
    Rect box;              // the root's user space
    double width, height;  // what the drawing asks for by itself
};

std::optional<RootSize> SvgIntrinsicSize(const std::vector<SvgNode>& nodes) {
    if (nodes.empty()) return std::nullopt;
    const auto length = [&](std::string_view name, double fallback) {
        return ParseSvgLength(GetSvgAttribute(nodes.front(), name).value_or("")).value_or(fallback);
    };
    // The view box decides the user space; width and height stand in only when there is none.
    const Rect box = ReadSvgViewBox(nodes.front()).value_or(Rect{0, 0, length("width", 100), length("height", 100)});
    if (box.IsEmpty()) return std::nullopt;
    RootSize size{box, length("width", 0), length("height", 0)};
    // Written as a negation so that NaN is replaced as well.
    if (!(size.width > 0)) size.width = box.Width();
    if (!(size.height > 0)) size.height = box.Height();
    const double larger = std::max(size.width, size.height);
    // A drawing of 24 by 12 gets the factor 72 / 24 = 3 and becomes 72 by 36. The box keeps its
    // units.
    if (larger < 72) {
        size.width *= 72 / larger;
        size.height *= 72 / larger;
    }
    return size;
}

}  // namespace

bool ConvertSvgToContent(std::string_view svg, double x, double y, double width, double height, const SvgHost& host,
                         std::string& content) {
    content.clear();
    std::vector<SvgNode> nodes = ReadSvgElements(svg);
    const std::optional<RootSize> root = SvgIntrinsicSize(nodes);
    if (!root) return false;
    // For a drawing of 200 by 100, a height of 50 alone gives a width of 100, and a width of 300
    // alone a height of 150. With neither, its own size is used.
    if (!(width > 0)) width = height > 0 ? root->width * height / root->height : root->width;
    if (!(height > 0)) height = root->height * width / root->width;

    // The size has to be read before this, as the elements move into the tree here.
    const SvgTree tree(std::move(nodes));
    const SvgViewBoxFit fit = SvgViewBoxTransform(tree.Root(), width, height, root->box);
    // Sets the initial stroke values of SVG, whatever is in force on the page: miter joins, butt
    // caps and, below, a miter limit of 4, where PDF starts with 10.
    content = "q\n0 j 0 J\n";
    if (fit.clips) content += SvgOperands({x, y, width, height}) + "re W n\n";
    // SVG counts y downwards, so the last matrix flips it: with y = 100 and height = 50, the top
    // edge lands at 150 and the bottom edge at 100.
    content +=
        "4 M\n" +
        SvgConverter(tree, root->box, svg.size(), host).DrawRoot(fit.matrix * Matrix{1, 0, 0, -1, x, y + height}) +
        "Q\n";
    return true;
}

bool GetSvgInfo(std::string_view svg, double& width, double& height) {
    const std::optional<RootSize> root = SvgIntrinsicSize(ReadSvgElements(svg));
    width = root ? root->width : 0;
    height = root ? root->height : 0;
    return root.has_value();
}

}  // namespace tavro
