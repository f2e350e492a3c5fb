/*
 * Keeps what is fixed about each tool in one table: its stored tag, its shown name, its gesture,
 * and the shape and annotation type it makes. The getters go through RowOf, which uses the
 * ToolKind value as the row number, so table and enum must keep the same order. Two searches lead
 * back to a tool: KindLike from an annotation type, and ToolKindOfTag from a stored tag. A value
 * or tag that is not known ends at ToolKind::None.
 */
#include "app/annotwriters/records/tool_kinds.h"

#include <algorithm>
#include <iterator>

namespace rireriredor::tools {
namespace {

using enum Gesture;
using enum ShapeType;

// The tag differs in every row and can identify the tool. The name is for display and may repeat:
// both AreaPolygon and AreaCircle are "Area", so never search by it.
struct KindRow {
    std::u16string_view tag;
    const char16_t* name;
    Gesture gesture;
    ShapeType shape;
    tavro::TAnnotType type;
};

// The tools in the order of ToolKind.
constexpr KindRow kKinds[] = {
    {u"None", u"Tool", Drag, None, tavro::kTypeUnknown},
    {u"Typewriter", u"Typewriter", Click, BoxShape, tavro::kTypeFreeText},
    {u"Textbox", u"Textbox", Drag, BoxShape, tavro::kTypeFreeText},
    {u"Callout", u"Callout", Drag, BoxShape, tavro::kTypeFreeText},
    {u"AddText", u"Add Text", Click, BoxShape, tavro::kTypeFreeText},
    {u"Highlight", u"Highlight", Drag, MarkupShape, tavro::kTypeHighlight},
    {u"Underline", u"Underline", Drag, MarkupShape, tavro::kTypeUnderline},
    {u"Strikeout", u"Strikeout", Drag, MarkupShape, tavro::kTypeStrikeOut},
    {u"Squiggly", u"Squiggly", Drag, MarkupShape, tavro::kTypeSquiggly},
    {u"AreaHighlight", u"Area Highlight", Drag, MarkupShape, tavro::kTypeHighlight},
    {u"ReplaceText", u"Replace Text", Drag, MarkupShape, tavro::kTypeStrikeOut},
    {u"InsertText", u"Insert Text", Click, CaretShape, tavro::kTypeCaret},
    {u"Note", u"Note", Click, IconShape, tavro::kTypeText},
    {u"FileAttachment", u"File attachment", Click, IconShape, tavro::kTypeFileAttachment},
    {u"Rectangle", u"Rectangle", Drag, OutlineShape, tavro::kTypeSquare},
    {u"Oval", u"Oval", Drag, OutlineShape, tavro::kTypeCircle},
    {u"Polygon", u"Polygon", Vertices, OutlineShape, tavro::kTypePolygon},
    {u"Cloud", u"Cloud", Vertices, OutlineShape, tavro::kTypePolygon},
    {u"Arrow", u"Arrow", Drag, OutlineShape, tavro::kTypeLine},
    {u"Line", u"Line", Drag, OutlineShape, tavro::kTypeLine},
    {u"PolyLine", u"PolyLine", Vertices, OutlineShape, tavro::kTypePolyLine},
    {u"Arc", u"Arc", Drag, OutlineShape, tavro::kTypePolyLine},
    {u"Pencil", u"Pencil", Freehand, InkShape, tavro::kTypeInk},
    {u"Eraser", u"Erase", Freehand, None, tavro::kTypeUnknown},
    {u"Distance", u"Distance", Drag, OutlineShape, tavro::kTypeLine},
    {u"Perimeter", u"Perimeter", Vertices, OutlineShape, tavro::kTypePolyLine},
    {u"AreaPolygon", u"Area", Vertices, OutlineShape, tavro::kTypePolygon},
    {u"AreaCircle", u"Area", Drag, OutlineShape, tavro::kTypeCircle},
    {u"Stamp", u"Stamp", Drag, StampShape, tavro::kTypeStamp},
    {u"CustomStamp", u"Custom stamp", Drag, StampShape, tavro::kTypeStamp},
    {u"FsText", u"Add Text", Click, BoxShape, tavro::kTypeFreeText},
    {u"FsCheck", u"Checkmark", Click, InkShape, tavro::kTypeInk},
    {u"FsCross", u"Cross", Click, FigureShape, tavro::kTypeInk},
    {u"FsDot", u"Dot", Click, DotShape, tavro::kTypeCircle},
    {u"FsSignType", u"Signature", Click, BoxShape, tavro::kTypeFreeText},
    {u"FsSignDraw", u"Signature", Freehand, InkShape, tavro::kTypeInk},
    {u"FsLine", u"Line", Drag, SegmentShape, tavro::kTypeLine},
    {u"FsRect", u"Rectangle", Drag, BoxShape, tavro::kTypeSquare},
    {u"FsRoundRect", u"Rounded rectangle", Drag, FigureShape, tavro::kTypeInk},
    {u"FsSignSaved", u"Signature", Click, InkShape, tavro::kTypeInk},
    {u"SelectAnnot", u"Select Annotation", Drag, None, tavro::kTypeUnknown},
};
// Catches a tool added without its row, as long as SelectAnnot stays last. It does not notice two
// rows in the wrong order, which would give both tools each other's properties.
static_assert(std::size(kKinds) == static_cast<size_t>(ToolKind::SelectAnnot) + 1);

const KindRow& RowOf(ToolKind kind) {
    // The unsigned cast turns a negative value into a huge one, so the single comparison below
    // covers both ends of the range and sends bad values to the row of None.
    const auto index = static_cast<size_t>(kind);
    return kKinds[index < std::size(kKinds) ? index : 0];
}

}  // namespace

const char16_t* ToolKindName(ToolKind kind) {
    return RowOf(kind).name;
}

// Tools that make no shape have a gesture as well: the eraser is Freehand, and SelectAnnot is
// Drag.
Gesture GestureOf(ToolKind kind) {
    return RowOf(kind).gesture;
}

// None for the eraser and SelectAnnot, which create nothing. No tool gives PictureShape.
ShapeType ShapeTypeOfKind(ToolKind kind) {
    return RowOf(kind).shape;
}

// Several tools can share a type, so this cannot simply be reversed. ReplaceText has two
// annotations, and the type here is that of the strikeout, not of the caret.
tavro::TAnnotType AnnotTypeOfKind(ToolKind kind) {
    return RowOf(kind).type;
}

ToolKind KindLike(tavro::TAnnotType type) {
    // Searching kKinds itself would return the first tool of a type, Typewriter for free text and
    // Arrow for a line. This list names one tool per type, Textbox and Line in those cases. A type
    // that is not listed gives None.
    constexpr ToolKind kPlainKinds[] = {
        ToolKind::Textbox,    ToolKind::Highlight, ToolKind::Underline,      ToolKind::Strikeout, ToolKind::Squiggly,
        ToolKind::InsertText, ToolKind::Note,      ToolKind::FileAttachment, ToolKind::Rectangle, ToolKind::Oval,
        ToolKind::Polygon,    ToolKind::Line,      ToolKind::PolyLine,       ToolKind::Pencil,    ToolKind::Stamp};
    // The projection compares each tool's annotation type from the table with the wanted one, so
    // the list needs no types of its own.
    const auto kind = std::ranges::find(kPlainKinds, type, AnnotTypeOfKind);
    return kind == std::end(kPlainKinds) ? ToolKind::None : *kind;
}

std::u16string_view ToolKindTag(ToolKind kind) {
    return RowOf(kind).tag;
}

// The match is exact, case included. The row's distance from the start of the table is the enum
// value, which again relies on the order of the rows.
ToolKind ToolKindOfTag(std::u16string_view tag) {
    const auto row = std::ranges::find(kKinds, tag, &KindRow::tag);
    return row == std::end(kKinds) ? ToolKind::None : static_cast<ToolKind>(row - kKinds);
}

}  // namespace rireriredor::tools
