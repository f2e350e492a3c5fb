#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "app/annotwriters/records/tool_kinds.h"
#include "app/annotwriters/records/tool_style.h"
#include "app/annotwriters/stamps/stamp_spec.h"
#include "engine/api/annotation_codes.h"
#include "engine/api/geometry.h"

namespace rireriredor::tools {

// Page space: points from the lower left corner of the page as it is shown, y up. Whatever the page's crop box and
// rotation, "up" and "left" mean here what they mean to its reader. AnnotPage leads to the engine's user space.
using PdfPt = tavro::Point;
using PdfRect = tavro::Rect;

// A shape: an annotation in the terms of the tool that draws it. The annotation is the truth; this is either what is
// about to be written, or what was read from it and holds until the document changes.
struct Created {
    int32_t page = 0;
    // The shape's annotations; none before it is written. A cross and a replaced text have two, all else one.
    std::vector<int32_t> handles;
    ShapeType shape = ShapeType::None;
    // For another program's annotation, the tool that makes the like, if there is one: it says which fields of the
    // style count.
    ToolKind kind = ToolKind::None;
    tavro::TAnnotType type = tavro::kTypeUnknown;
    bool isPicture = false;  // its appearance shows more than its entries say, and stays as it is
    bool hidden = false, locked = false, textLocked = false;

    std::vector<PdfPt> points;
    std::vector<size_t> strokeSizes;  // of ink with several strokes: how many of the points each has
    std::vector<PdfRect> rects;       // with their corners in order
    ToolStyle style;
    std::u16string text;  // of a text box, a note or a mark; the second line of a stamp

    StampSpec stamp;
    // The file that is about to be attached.
    std::u16string attachmentName;
    std::shared_ptr<const std::string> attachment;

    int32_t Handle() const { return handles.empty() ? 0 : handles.front(); }
    // The annotation that carries the text: the caret of a replaced text, whose other one is the strikeout.
    int32_t NoteHandle() const { return kind == ToolKind::ReplaceText && !handles.empty() ? handles.back() : Handle(); }
    PdfRect Box() const { return rects.empty() ? PdfRect{} : rects.front(); }
    int32_t Color() const { return style.*ColorFieldOf(kind); }
    std::vector<std::span<const PdfPt>> Strokes() const;
};

inline std::vector<std::span<const PdfPt>> Created::Strokes() const {
    if (strokeSizes.empty()) return {points};
    std::vector<std::span<const PdfPt>> strokes;
    for (std::span<const PdfPt> rest = points; const size_t size : strokeSizes) {
        strokes.push_back(rest.first(size));
        rest = rest.subspan(size);
    }
    return strokes;
}

// A shape that has no annotation yet.
inline Created NewShape(ToolKind kind, int32_t page, const ToolStyle& style) {
    Created shape;
    shape.page = page;
    shape.shape = ShapeTypeOfKind(kind);
    shape.kind = kind;
    shape.type = AnnotTypeOfKind(kind);
    shape.style = style;
    if (kind == ToolKind::Arrow) GiveHead(shape.style);
    return shape;
}

}  // namespace rireriredor::tools
