#pragma once

#include <cstdint>
#include <string_view>

#include "engine/api/annotation_codes.h"

namespace rireriredor::tools {

enum class ToolKind : int32_t {
    None = 0,
    Typewriter,
    Textbox,
    Callout,
    AddText,
    Highlight,
    Underline,
    Strikeout,
    Squiggly,
    AreaHighlight,
    ReplaceText,
    InsertText,
    Note,
    FileAttachment,
    Rectangle,
    Oval,
    Polygon,
    Cloud,
    Arrow,
    Line,
    PolyLine,
    Arc,
    Pencil,
    Eraser,
    Distance,
    Perimeter,
    AreaPolygon,
    AreaCircle,
    Stamp,
    CustomStamp,
    FsText,  // Fill & Sign
    FsCheck,
    FsCross,
    FsDot,
    FsSignType,
    FsSignDraw,
    FsLine,
    FsRect,
    FsRoundRect,
    FsSignSaved,
    SelectAnnot
};

enum class Gesture : int32_t { Click, Drag, Vertices, Freehand };

// Which geometry a shape carries.
enum class ShapeType : int32_t {
    None = 0,
    BoxShape,      // the first of `rects`; a callout's tip is the first of `points`
    DotShape,      // the first of `rects`
    SegmentShape,  // two `points`
    FigureShape,   // the first of `rects`, and the figure's `points`
    MarkupShape,   // one of `rects` and four `points` for each line of text, as a TextQuad has them
    IconShape,     // the first of `rects`
    InkShape,      // `points`; once it is written also their box in `rects`
    CaretShape,    // the first of `rects`
    StampShape,    // the first of `rects`
    OutlineShape,  // `points` or the first of `rects`
    PictureShape   // a picture that is kept: the first of `rects` is all that is known of it
};

const char16_t* ToolKindName(ToolKind kind);  // "Tool" for none
Gesture GestureOf(ToolKind kind);
ShapeType ShapeTypeOfKind(ToolKind kind);
tavro::TAnnotType AnnotTypeOfKind(ToolKind kind);
ToolKind KindLike(tavro::TAnnotType type);  // the plainest tool whose annotations are of that type
// The word by which a file remembers the tool. It never changes.
std::u16string_view ToolKindTag(ToolKind kind);
ToolKind ToolKindOfTag(std::u16string_view tag);

constexpr bool IsKindIn(ToolKind kind, ToolKind first, ToolKind last) {
    return kind >= first && kind <= last;
}
constexpr bool IsTextKind(ToolKind kind) {
    return IsKindIn(kind, ToolKind::Typewriter, ToolKind::AddText) || kind == ToolKind::FsText;
}
constexpr bool IsFillSignKind(ToolKind kind) {
    return IsKindIn(kind, ToolKind::FsCheck, ToolKind::FsSignSaved);
}
constexpr bool IsMeasureKind(ToolKind kind) {
    return IsKindIn(kind, ToolKind::Distance, ToolKind::AreaCircle);
}
constexpr bool IsOutlineKind(ToolKind kind) {
    return IsKindIn(kind, ToolKind::Rectangle, ToolKind::Arc) || IsMeasureKind(kind);
}
// Highlights, lines along text and the marks of a corrector.
constexpr bool IsMarkupKind(ToolKind kind) {
    return IsKindIn(kind, ToolKind::Highlight, ToolKind::InsertText);
}
constexpr bool MarksText(ToolKind kind) {  // the lines that a stroke goes over
    return IsMarkupKind(kind) && kind != ToolKind::AreaHighlight && kind != ToolKind::InsertText;
}
constexpr bool IsStampKind(ToolKind kind) {
    return kind == ToolKind::Stamp || kind == ToolKind::CustomStamp;
}
constexpr size_t AnnotCountOfKind(ToolKind kind) {
    return kind == ToolKind::FsCross || kind == ToolKind::ReplaceText ? 2 : 1;
}
constexpr bool ToolUsesFormatPanel(ToolKind kind) {
    return IsTextKind(kind) || IsFillSignKind(kind) || IsMeasureKind(kind) ||
           IsKindIn(kind, ToolKind::Note, ToolKind::Pencil);
}

}  // namespace rireriredor::tools
