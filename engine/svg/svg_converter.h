#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/svg/svg.h"
#include "engine/svg/svg_elements.h"
#include "engine/svg/svg_path.h"
#include "engine/svg/svg_style.h"

namespace tavro {

// One conversion: walks the elements and writes what they draw. Every coordinate is written as it lies in the content,
// so no matrix stands there.
class SvgConverter {
  public:
    SvgConverter(const SvgTree& tree, const Rect& rootBox, size_t sourceSize, const SvgHost& host);

    // The content of the whole drawing. `toContent` leads from the root's user space to the content.
    std::string DrawRoot(const Matrix& toContent);

  private:
    using Drawing = std::function<void(const SvgStyle&)>;
    using LeafDrawing = void (SvgConverter::*)(const SvgNode&, const SvgStyle&);

    // Content, and how far it reaches.
    struct Drawn {
        std::string content;
        Rect painted = kSvgNowhere;    // in the content, strokes included
        Rect objectBox = kSvgNowhere;  // of the outlines, in the user space of the element that is being captured
        Matrix toUserSpace;
    };

    // The walk: svg_converter.cpp
    bool Admits(const SvgNode& node);
    bool Affords(const SvgNode& node);
    void Write(std::string_view operators);
    // Runs `draw` unless there is no target, it is being drawn already, or the drawing has had enough references.
    void FollowReference(const SvgNode* target, const std::function<void()>& draw);
    // Draws aside. Place() then puts content that shows what was captured into the drawing.
    Drawn CaptureContent(const Matrix& userSpace, const std::function<void()>& draw);
    void Place(const Drawn& captured, std::string_view content);
    std::string AsGroup(const Drawn& captured, double opacity, int32_t blendMode) const;
    void ExtendBounds(const Rect& box, const Matrix& userSpace, double reach = 0);
    void DrawElement(const SvgNode& node, const SvgStyle& parent);
    void DrawChildren(const SvgNode& node, const SvgStyle& style);
    void DrawLeaf(const SvgNode& node, const SvgStyle& parent, LeafDrawing draw);
    void DrawNestedSvg(const SvgNode& node, const SvgStyle& parent);
    void DrawUse(const SvgNode& node, const SvgStyle& parent);
    void DrawReferenced(const SvgNode& target, const SvgNode& use, const SvgStyle& style);
    // An element that holds others, in a graphics state of its own; `origin` is where they lie in it.
    void DrawGroup(const SvgNode& node, const SvgStyle& parent, Point origin, const Drawing& draw);
    void DrawComposited(SvgStyle style, const Drawing& draw);

    // svg_clipping.cpp
    void DrawMaskedAndClipped(const SvgNode& node, const SvgStyle& style, const std::function<void()>& draw);
    void ApplyMask(const SvgNode& mask, const SvgStyle& style, const Drawn& element);
    void ApplyClipPath(const SvgNode& node, const Matrix& userSpace, const std::function<void()>& draw);
    void WriteClipPath(const SvgNode& clipPath, const Matrix& space);
    void WriteClipShape(const SvgNode& node, const Matrix& parent, bool& evenOdd);
    void ClipToViewport(const SvgNode& node, double width, double height, const Matrix& space);

    // svg_painting.cpp
    void DrawShape(const SvgNode& node, const SvgStyle& style);
    void PaintShape(const SvgNode& node, const SvgStyle& style, const SvgPathWriter& path);
    void WriteOpacity(double fillOpacity, double strokeOpacity, int32_t blendMode);
    void WriteStroke(const SvgStyle& style);
    void DrawMarkers(const SvgStyle& style, const std::vector<MarkerVertex>& vertices);
    void DrawMarker(const SvgNode& marker, const MarkerVertex& vertex, const SvgStyle& style, bool isStart);

    // svg_paint_servers.cpp
    struct Ink {
        std::string operators;  // that select it; empty when nothing is to be painted
        double opacity = 1;
    };
    Ink SelectPaint(const SvgPaint& paint, bool forStroke, const Rect& box, const Matrix& userSpace);
    std::string BuildGradientPaint(const SvgTree::Chain& chain, const Rect& box, const Matrix& userSpace,
                                   double& opacity);
    std::string BuildPatternPaint(const SvgTree::Chain& chain, const Rect& box, const Matrix& userSpace);

    // svg_text_and_images.cpp
    void WriteText(const SvgNode& node, const SvgStyle& style);
    void WriteImage(const SvgNode& node, const SvgStyle& style);

    const SvgTree& tree_;
    const SvgHost& host_;
    const SvgStyleContext styles_;
    const size_t budget_;  // for what is drawn through references

    Drawn drawn_;
    int depth_ = 0;
    std::vector<const SvgNode*> references_;  // the targets that are being drawn
    size_t spent_ = 0;
    std::unordered_map<const SvgNode*, std::string> imageNames_;
};

// Leads from the unit square to a box, for lengths in "objectBoundingBox" units.
inline Matrix BoundingBoxSpace(const Rect& box) {
    constexpr double kThinnest = 1e-6;
    return {std::max(box.Width(), kThinnest), 0, 0, std::max(box.Height(), kThinnest), box.x0, box.y0};
}

}  // namespace tavro
