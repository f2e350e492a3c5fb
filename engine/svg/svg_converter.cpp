#include "engine/svg/svg_converter.h"

#include <algorithm>

#include "engine/cos/number_format.h"
#include "engine/svg/svg_syntax.h"
#include "platform/base/numbers.h"

namespace tavro {
namespace {

constexpr int kDeepestElement = 256;
constexpr size_t kDeepestUse = 32;
constexpr size_t kMostReusedBytes = size_t{32} << 20;  // a few elements that use each other can stand for billions

constexpr std::string_view kGroups[] = {"g", "a", "switch"};
// These are drawn where others refer to them, if at all.
constexpr std::string_view kNonRendering[] = {"defs",   "symbol", "pattern",  "marker", "clippath",
                                              "mask",   "title",  "metadata", "style",  "lineargradient",
                                              "script", "desc",   "filter",   "font",   "radialgradient"};

template <size_t N>
bool IsAmong(const std::string_view (&names)[N], std::string_view name) {
    return std::find(std::begin(names), std::end(names), name) != std::end(names);
}

// A side of a nested viewport; percentages count as missing.
double ViewportSide(const SvgNode& node, std::string_view name) {
    const double side = ParseSvgLength(GetSvgAttribute(node, name).value_or("")).value_or(0);
    return side > 0 ? side : 100;
}

std::string Coordinates(Point p) {
    return FormatRealDecimals(p.x, 3) + ' ' + FormatRealDecimals(p.y, 3);
}

}  // namespace

SvgConverter::SvgConverter(const std::vector<SvgNode>& nodes, const Rect& rootBox, const SvgHost& host)
    : nodes_(nodes),
      idIndex_(BuildSvgIdIndex(nodes)),
      host_(host),
      styles_{nodes_, idIndex_, std::hypot(rootBox.Width(), rootBox.Height()) / std::sqrt(2.0), host.currentColor} {}

void SvgConverter::DrawRoot(const Matrix& toContent) {
    SvgStyle style;
    style.transform = toContent;
    const SvgNode& root = nodes_.front();
    DrawGroup(root, style, {}, [&](const SvgStyle& inside) { DrawChildren(root, inside); });
}

void SvgConverter::DrawElement(const SvgNode& node, const SvgStyle& parent) {
    if (depth_ >= kDeepestElement || IsAmong(kNonRendering, node.name) || IsReusedTooMuch(node)) return;
    ++depth_;
    if (node.name == "use") {
        DrawUse(node, parent);
    } else if (node.name == "svg") {
        DrawNestedSvg(node, parent);
    } else if (IsAmong(kGroups, node.name)) {
        DrawGroup(node, parent, {}, [&](const SvgStyle& style) { DrawChildren(node, style); });
    } else {
        SvgStyle style = parent;
        ApplyPresentationAttributes(styles_, node, style);
        SvgPathWriter path(style.transform);
        if (WriteSvgShape(node, path)) {
            PaintShape(node, style, path);
        } else {
            DrawChildren(node, parent);
        }
    }
    --depth_;
}

void SvgConverter::DrawChildren(const SvgNode& node, const SvgStyle& style) {
    for (const int32_t child : node.children) DrawElement(nodes_[static_cast<size_t>(child)], style);
}

bool SvgConverter::IsReusedTooMuch(const SvgNode& node) {
    if (useStack_.empty()) return false;
    reusedBytes_ += sizeof node;
    for (const auto& [name, value] : node.attributes) reusedBytes_ += value.size();
    return reusedBytes_ > kMostReusedBytes;
}

void SvgConverter::DrawNestedSvg(const SvgNode& node, const SvgStyle& parent) {
    const double width = ViewportSide(node, "width"), height = ViewportSide(node, "height");
    const Point origin{GetSvgNumberAttribute(node, "x"), GetSvgNumberAttribute(node, "y")};
    DrawGroup(node, parent, origin, [&](const SvgStyle& style) {
        if (!base::EqualsNoCaseAsciiCStr(TrimSvg(GetSvgAttribute(node, "overflow").value_or("")), "visible")) {
            SvgPathWriter viewport(style.transform);
            viewport.WriteRoundedRect({0, 0, width, height}, 0, 0);
            content_ += viewport.Text() + "h W n\n";
        }
        SvgStyle inside = style;
        inside.transform =
            SvgViewBoxTransform(node, width, height, ReadSvgViewBox(node).value_or(Rect())).matrix * style.transform;
        DrawChildren(node, inside);
    });
}

void SvgConverter::DrawUse(const SvgNode& node, const SvgStyle& parent) {
    const auto href = GetSvgAttribute(node, "href");
    const std::string_view reference = TrimSvg(href ? *href : GetSvgAttribute(node, "xlink:href").value_or(""));
    const auto found = reference.starts_with('#') ? idIndex_.find(reference.substr(1)) : idIndex_.end();
    if (found == idIndex_.end() || useStack_.size() >= kDeepestUse) return;
    const SvgNode& target = nodes_[static_cast<size_t>(found->second)];
    if (std::find(useStack_.begin(), useStack_.end(), &target) != useStack_.end()) return;

    useStack_.push_back(&target);
    const Point origin{GetSvgNumberAttribute(node, "x"), GetSvgNumberAttribute(node, "y")};
    DrawGroup(node, parent, origin, [&](const SvgStyle& style) { DrawReferenced(target, node, style); });
    useStack_.pop_back();
}

void SvgConverter::DrawReferenced(const SvgNode& target, const SvgNode& use, const SvgStyle& style) {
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
    style.transform = Matrix::Translate(origin.x, origin.y) * style.transform;
    content_ += "q\n";
    DrawComposited(style, draw);
    content_ += "Q\n";
}

// Opacity and blend mode hold for the group as a whole. Without a host that makes groups they hold for each thing in
// it.
void SvgConverter::DrawComposited(SvgStyle style, const Drawing& draw) {
    if (!host_.MakeGroup || (style.opacity >= 0.999 && style.blendMode == 0)) return draw(style);
    const double opacity = std::exchange(style.opacity, 1);
    const int32_t blendMode = std::exchange(style.blendMode, 0);

    std::string outside = std::exchange(content_, {});
    const Rect boundsOutside = std::exchange(bounds_, kSvgNowhere);
    draw(style);
    const std::string inside = std::exchange(content_, std::move(outside));
    const Rect box = std::exchange(bounds_, boundsOutside.United(bounds_));
    if (box.IsEmpty()) return;
    const std::string group = host_.MakeGroup(inside, box, opacity, blendMode);
    content_ += group.empty() ? inside : group;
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
    const Rect box = ReadSvgViewBox(nodes.front()).value_or(Rect{0, 0, length("width", 100), length("height", 100)});
    if (box.IsEmpty()) return std::nullopt;
    RootSize size{box, length("width", 0), length("height", 0)};
    if (!(size.width > 0)) size.width = box.Width();
    if (!(size.height > 0)) size.height = box.Height();
    const double larger = std::max(size.width, size.height);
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
    const std::vector<SvgNode> nodes = ReadSvgElements(svg);
    const std::optional<RootSize> root = SvgIntrinsicSize(nodes);
    if (!root) return false;
    if (!(width > 0)) width = height > 0 ? root->width * height / root->height : root->width;
    if (!(height > 0)) height = root->height * width / root->width;

    const SvgViewBoxFit fit = SvgViewBoxTransform(nodes.front(), width, height, root->box);
    SvgConverter converter(nodes, root->box, host);
    converter.DrawRoot(fit.matrix * Matrix{1, 0, 0, -1, x, y + height});
    content = "q\n0 j 0 J\n";
    if (fit.clips) content += Coordinates({x, y}) + ' ' + Coordinates({width, height}) + " re W n\n";
    content += "4 M\n" + converter.Content() + "Q\n";
    return true;
}

bool GetSvgInfo(std::string_view svg, double& width, double& height) {
    const std::optional<RootSize> root = SvgIntrinsicSize(ReadSvgElements(svg));
    width = root ? root->width : 0;
    height = root ? root->height : 0;
    return root.has_value();
}

}  // namespace tavro
