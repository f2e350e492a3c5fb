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
    SvgConverter(const std::vector<SvgNode>& nodes, const Rect& rootBox, const SvgHost& host);

    // The whole drawing. `toContent` leads from the root's user space to the content.
    void DrawRoot(const Matrix& toContent);
    const std::string& Content() const { return content_; }

  private:
    using Drawing = std::function<void(const SvgStyle&)>;

    void DrawElement(const SvgNode& node, const SvgStyle& parent);
    void DrawChildren(const SvgNode& node, const SvgStyle& style);
    void DrawNestedSvg(const SvgNode& node, const SvgStyle& parent);
    void DrawUse(const SvgNode& node, const SvgStyle& parent);
    void DrawReferenced(const SvgNode& target, const SvgNode& use, const SvgStyle& style);
    // An element that holds others, in a graphics state of its own; `origin` is where they lie in it.
    void DrawGroup(const SvgNode& node, const SvgStyle& parent, Point origin, const Drawing& draw);
    void DrawComposited(SvgStyle style, const Drawing& draw);
    bool IsReusedTooMuch(const SvgNode& node);

    void PaintShape(const SvgNode& node, const SvgStyle& style, const SvgPathWriter& path);
    void WriteOpacity(double fillOpacity, double strokeOpacity, int32_t blendMode);
    void WriteStroke(const SvgStyle& style, const SvgPaint& paint);

    const std::vector<SvgNode>& nodes_;
    const std::unordered_map<std::string_view, int32_t> idIndex_;
    const SvgHost& host_;
    const SvgStyleContext styles_;

    std::string content_;
    Rect bounds_ = kSvgNowhere;  // of what was drawn, strokes included
    int depth_ = 0;
    std::vector<const SvgNode*> useStack_;
    size_t reusedBytes_ = 0;
};

}  // namespace tavro
