#include "app/annotwriters/writers/write_shape.h"

#include <algorithm>

#include "app/annotwriters/document/shape_names.h"
#include "app/annotwriters/geometry/plane.h"
#include "app/annotwriters/geometry/shape_frames.h"
#include "app/annotwriters/stamps/stamp_shapes.h"
#include "app/annotwriters/writers/annot_style.h"
#include "engine/api/annotation_details.h"
#include "engine/api/annotations.h"
#include "engine/api/free_text.h"
#include "platform/base/files.h"
#include "platform/base/text.h"

namespace rireriredor::tools {
namespace {

using namespace tavro;
using Handles = std::vector<int32_t>;

constexpr double kSmallestBox = 1, kSmallestTextBox = 4;
constexpr float kCalloutKnee = 20;

int32_t PointCount(const std::vector<float>& coordinates) {
    return static_cast<int32_t>(coordinates.size() / 2);
}

const char16_t* SubjectOf(const Created& shape, const AnnotStyle& look) {
    switch (shape.kind) {
        case ToolKind::Line:
        case ToolKind::Arrow:
            return look.endings.end == kEndingNone ? u"Line" : u"Arrow";
        case ToolKind::FsDot:
            return u"Oval";
        default:
            return ToolKindName(shape.kind);
    }
}

// The points of one of the shape's annotations; of ink, those of its first stroke.
std::vector<PdfPt> PointsOf(const Created& shape, size_t part) {
    if (shape.kind == ToolKind::Arc) return ArcPoints(shape.Box(), QuarterTurns(shape.style.rotation));
    if (shape.kind != ToolKind::FsCross) return {shape.Strokes().front().begin(), shape.Strokes().front().end()};
    const std::vector<PdfPt> diagonals = CrossPoints(shape.Box());
    return {diagonals[2 * part], diagonals[2 * part + 1]};
}

bool HasUsableGeometry(const Created& shape) {
    switch (shape.type) {
        case kTypeFreeText:
            return !shape.rects.empty() && (shape.kind != ToolKind::Callout || !shape.points.empty());
        case kTypePolygon:
            return shape.points.size() >= 3;
        case kTypeLine:
        case kTypePolyLine:
        case kTypeInk:
            if (shape.kind != ToolKind::Arc) return shape.points.size() >= 2;
            break;
        default:
            if (IsTextMarkupType(shape.type) && shape.kind != ToolKind::AreaHighlight) return shape.points.size() >= 4;
    }
    return shape.Box().Width() >= kSmallestBox && shape.Box().Height() >= kSmallestBox;
}

PdfRect TextBoxOf(const Created& shape) {
    const PdfRect box = shape.Box();
    return {box.x0, box.y0, std::max(box.x1, box.x0 + kSmallestTextBox), std::max(box.y1, box.y0 + kSmallestTextBox)};
}

// The middle of the stroke lies on the shape's box, and an annotation's border inside its rectangle.
PdfRect BorderBoxOf(const Created& shape, const AnnotStyle& look) {
    return Grown(shape.Box(), look.width / 2);
}

bool SetFreeText(const AnnotPage& page, int32_t handle, const Created& shape) {
    const TFreeTextStyle style = FreeTextStyleOf(shape.kind, shape.style);
    const PdfRect box = page.toUser.Apply(TextBoxOf(shape));
    return pdfSetFreeTextStyle(page.document, handle, &style, &box);
}

bool SetCalloutLine(const AnnotPage& page, int32_t handle, const Created& shape, int32_t ending) {
    const PdfPt tip = page.toUser.Apply(shape.points.front());
    return pdfSetFreeTextCallout(page.document, handle, tip.x, tip.y, kCalloutKnee, ending);
}

bool SetStrokes(const AnnotPage& page, int32_t handle, const Created& shape) {
    std::vector<std::vector<float>> strokes;
    for (const std::span<const PdfPt> stroke : shape.Strokes()) strokes.push_back(page.ToUser(stroke));
    return pdfSetInkStrokes(page.document, handle, strokes);
}

bool SetQuadPoints(const AnnotPage& page, int32_t handle, const Created& shape) {
    const std::vector<float> points = page.ToUser(shape.points);
    return pdfSetAnnotQuadPoints(page.document, handle, points.data(), PointCount(points));
}

bool SetMeasurement(const AnnotPage& page, int32_t handle, const Created& shape) {
    TAnnotMeasurement measurement = MeasurementOf(shape.kind, shape.style);
    measurement.factor = shape.style.scaleRatio / 72 * page.userUnit;
    return pdfSetAnnotMeasurement(page.document, handle, &measurement);
}

// ---- Making them

int32_t WriteCaret(const AnnotPage& page, const Created& shape, const PdfRect& caret, int turns) {
    const PdfRect r = page.toUser.Apply(caret);
    const int32_t handle = pdfCaretAnnot(page.document, r.x0, r.y0, r.Width(), r.Height(), shape.style.strokeColor, 0,
                                         shape.style.author, ToolKindName(shape.kind), shape.text);
    return handle > 0 && turns && !pdfSetAnnotTurns(page.document, handle, turns) ? 0 : handle;
}

int32_t WriteAttachment(const AnnotPage& page, const Created& shape, int32_t icon) {
    constexpr double kLeastScale = 1.5;  // those of other programs stand in boxes that are a little larger
    if (!shape.attachment || shape.attachment->empty()) return 0;
    const std::u16string& name = shape.attachmentName;
    const double scale = shape.Box().Height() / AttachmentBox({}, icon).Height();
    const PdfRect r = page.toUser.Apply(shape.Box());
    return pdfFileAttachAnnot(page.document, r.x0, r.y0, icon, name, shape.style.author, name, shape.attachment->data(),
                              shape.attachment->size(), scale < kLeastScale ? 1 : scale);
}

// The engine call that creates the annotation; Complete sets what that call has no argument for.
int32_t Create(const AnnotPage& page, const Created& shape, const AnnotStyle& look, size_t part) {
    const Handle document = page.document;
    const std::u16string &author = shape.style.author, &contents = shape.text;
    const char16_t* subject = SubjectOf(shape, look);
    const std::vector<float> p = page.ToUser(PointsOf(shape, part));
    const auto [start, end] = look.endings;
    switch (shape.type) {
        case kTypeSquare:
        case kTypeCircle: {
            const PdfRect r = page.toUser.Apply(BorderBoxOf(shape, look));
            return (shape.type == kTypeSquare ? pdfSquareAnnot : pdfCircleAnnot)(
                document, r.x0, r.y0, r.Width(), r.Height(), look.width, look.fillColor, look.color, 0, author, subject,
                contents);
        }
        case kTypeLine:
            return pdfLineAnnot(document, p[0], p[1], p[2], p[3], look.width, start, end, kNoColor, look.color, 0,
                                author, subject, contents);
        case kTypePolygon:
            return pdfPolygonAnnot(document, p.data(), PointCount(p), look.width, look.fillColor, look.color, 0, author,
                                   subject, contents);
        case kTypePolyLine:
            return pdfPolyLineAnnot(document, p.data(), PointCount(p), look.width, start, end, kNoColor, look.color, 0,
                                    author, subject, contents);
        case kTypeInk:
            return pdfInkAnnot(document, p.data(), PointCount(p), look.width, look.color, 0, author, subject, contents);
        case kTypeFreeText: {
            // The text comes last, so that it is laid out once.
            const PdfRect r = page.toUser.Apply(TextBoxOf(shape));
            return pdfFreeTextAnnot(document, r.x0, r.y0, r.Width(), r.Height(), author, nullptr, kFreeTextLeft);
        }
        case kTypeText: {
            const PdfRect r = page.toUser.Apply(shape.Box());
            return pdfTextAnnot(document, r.x0, r.y0, r.Width(), r.Height(), author, contents, look.icon, 0);
        }
        case kTypeFileAttachment:
            return WriteAttachment(page, shape, look.icon);
        case kTypeCaret:
            return WriteCaret(page, shape, shape.Box(), QuarterTurns(shape.style.rotation));
        case kTypeStamp:
            return WriteStampShape(page, shape);
        default: {
            if (part > 0) return WriteCaret(page, shape, CaretBehindText(shape), TurnsOfText(shape));
            const PdfRect r = page.toUser.Apply(BoundsOf(shape.points));
            if (shape.kind == ToolKind::ReplaceText) subject = ToolKindName(ToolKind::Strikeout);
            return HighlightAnnot(document, shape.type, r.x0, r.y0, r.Width(), r.Height(), look.color, author, subject,
                                  shape.kind == ToolKind::ReplaceText ? u"" : contents);
        }
    }
}

// An attachment takes its icon's size, which the page's rotation may have put elsewhere.
bool HangIcon(const AnnotPage& page, int32_t handle, const PdfRect& box) {
    TAnnotationInfo info;
    if (!pdfGetAnnotInfo(page.document, handle, &info)) return false;
    const PdfRect seen = page.fromUser.Apply(info.rect);
    const PdfPt offset{box.x0 - seen.x0, box.y1 - seen.y1};
    return PointDistance(offset, {}) < 1e-3 || MoveAnnot(page, handle, offset);
}

bool Complete(const AnnotPage& page, int32_t handle, const Created& shape, const AnnotStyle& look, size_t part) {
    if (shape.type == kTypeStamp) return true;
    AnnotStyle made = look;
    made.opacity = 1;
    made.dashes.clear();
    if (tavro::IsLineType(shape.type)) made.fillColor = kNoColor;
    if (shape.shape == ShapeType::IconShape) made.color = kNoColor;
    if (!RestyleAnnot(page.document, handle, made, look)) return false;
    if (shape.type == kTypeFreeText) {
        const bool isCallout = shape.kind == ToolKind::Callout;
        return SetFreeText(page, handle, shape) &&
               (!isCallout || SetCalloutLine(page, handle, shape, kEndingOpenArrow)) &&
               pdfSetAnnotString(page.document, handle, kAnnotContents, shape.text);
    }
    if (IsTextMarkupType(shape.type)) return part > 0 || SetQuadPoints(page, handle, shape);
    if (IsMeasureKind(shape.kind)) return SetMeasurement(page, handle, shape);
    if (shape.kind == ToolKind::Cloud) return pdfSetAnnotBorderEffect(page.document, handle, 2);
    if (shape.type == kTypeInk) return shape.strokeSizes.empty() || SetStrokes(page, handle, shape);
    return shape.kind != ToolKind::FileAttachment || HangIcon(page, handle, shape.Box());
}

// ---- Changing them

bool Stretch(const AnnotPage& page, int32_t handle, const TAnnotationInfo& info, const tavro::Matrix& stretch) {
    return SetAnnotRect(page, handle, stretch.Apply(page.fromUser.Apply(info.rect)));
}

// A measurement's label may stick out of the circle.
bool SetBorderBox(const AnnotPage& page, int32_t handle, const PdfRect& box) {
    TAnnotationInfo info;
    return pdfGetAnnotInfo(page.document, handle, &info) &&
           Stretch(page, handle, info, StretchMatrix(page.fromUser.Apply(info.box), box));
}

// An arc keeps its direction on a page that was turned since.
bool StretchArc(const AnnotPage& page, int32_t handle, const PdfRect& box) {
    TAnnotationInfo info;
    if (!pdfGetAnnotInfo(page.document, handle, &info)) return false;
    std::vector<PdfPt> points = page.FromUser(info.vertices);
    const tavro::Matrix stretch = StretchMatrix(BoundsOf(points), box);
    for (PdfPt& point : points) point = stretch.Apply(point);
    const std::vector<float> p = page.ToUser(points);
    return pdfSetAnnotVertices(page.document, handle, p.data(), PointCount(p));
}

bool SetGeometry(const AnnotPage& page, int32_t handle, const Created& shape, size_t part) {
    if (shape.shape == ShapeType::PictureShape) return SetAnnotRect(page, handle, shape.Box());
    const std::vector<float> p = page.ToUser(PointsOf(shape, part));
    switch (shape.type) {
        case kTypeSquare:
        case kTypeCircle:
            return SetBorderBox(page, handle, BorderBoxOf(shape, AnnotStyleOf(shape)));
        case kTypeLine:
        case kTypePolygon:
        case kTypePolyLine:
            if (shape.kind == ToolKind::Arc) return StretchArc(page, handle, shape.Box());
            return pdfSetAnnotVertices(page.document, handle, p.data(), PointCount(p));
        case kTypeInk:
            return shape.strokeSizes.empty() ? pdfSetInkStroke(page.document, handle, 0, p.data(), PointCount(p)) != 0
                                             : SetStrokes(page, handle, shape);
        default:
            if (IsTextMarkupType(shape.type)) return part > 0 || SetQuadPoints(page, handle, shape);
            return SetAnnotRect(page, handle, shape.Box());
    }
}

bool ChangeFreeText(const AnnotPage& page, const Created& before, const Created& after, bool reshaped) {
    const int32_t handle = before.Handle();
    const bool restyled = FreeTextStyleOf(before.kind, before.style) != FreeTextStyleOf(after.kind, after.style);
    TAnnotationInfo info;
    if (reshaped && !restyled && before.isPicture && before.text == after.text) {
        const PdfRect from = BoundsOf(TextBoxCorners(before)), to = BoundsOf(TextBoxCorners(after));
        return pdfGetAnnotInfo(page.document, handle, &info) && Stretch(page, handle, info, StretchMatrix(from, to));
    }
    return (!(reshaped || restyled) || SetFreeText(page, handle, after)) &&
           (!(reshaped && HasMovableTip(after)) ||
            (pdfGetAnnotInfo(page.document, handle, &info) && SetCalloutLine(page, handle, after, info.startEnding))) &&
           (after.style.opacity == before.style.opacity ||
            pdfSetAnnotOpacity(page.document, handle, std::clamp(after.style.opacity, 0.0, 1.0)));
}

bool ChangeDrawing(const AnnotPage& page, const Created& before, const Created& after, bool reshaped, size_t part) {
    const int32_t handle = before.handles[part];
    const AnnotStyle oldLook = AnnotStyleOf(before), look = AnnotStyleOf(after);
    const bool isDrawnHere = after.shape != ShapeType::PictureShape;
    const bool borderGrows =
        isDrawnHere && (after.type == kTypeSquare || after.type == kTypeCircle) && look.width != oldLook.width;
    return RestyleAnnot(page.document, handle, oldLook, look) &&
           (!(reshaped || borderGrows) || SetGeometry(page, handle, after, part)) &&
           (!IsMeasureKind(after.kind) ||
            MeasurementOf(after.kind, after.style) == MeasurementOf(before.kind, before.style) ||
            SetMeasurement(page, handle, after));
}

bool ChangePart(const AnnotPage& page, const Created& before, const Created& after, size_t part) {
    const int32_t handle = before.handles[part];
    const std::optional<PdfPt> offset = OffsetBetween(before, after);
    if (offset && PointDistance(*offset, {}) > 1e-6 && !MoveAnnot(page, handle, *offset)) return false;
    if (after.shape == ShapeType::StampShape) {
        return (offset || SetGeometry(page, handle, after, part)) &&
               ((after.stamp == before.stamp && after.text == before.text) || RedrawStampShape(page, after));
    }
    const bool changed = after.type == kTypeFreeText ? ChangeFreeText(page, before, after, !offset)
                                                     : ChangeDrawing(page, before, after, !offset, part);
    return changed && (after.text == before.text || handle != after.NoteHandle() ||
                       pdfSetAnnotString(page.document, handle, kAnnotContents, after.text));
}

}  // namespace

Handles WriteShape(const AnnotPage& page, const Created& shape) {
    if (ShapeTypeOfKind(shape.kind) == ShapeType::None || !HasUsableGeometry(shape)) return {};
    const PageEditGuard guard(page);
    if (!guard.IsOpen()) return {};
    const AnnotStyle look = AnnotStyleOf(shape);
    const std::u16string name = NewShapeName(shape.kind);
    Handles handles;
    for (size_t part = 0; part < AnnotCountOfKind(shape.kind); ++part) {
        const int32_t handle = handles.emplace_back(Create(page, shape, look, part));
        if (handle > 0 && Complete(page, handle, shape, look, part) &&
            pdfSetAnnotString(page.document, handle, kAnnotName, part ? SecondPartName(name) : name))
            continue;
        for (const int32_t made : handles) pdfDeleteAnnot(page.document, made);
        return {};
    }
    if (shape.kind == ToolKind::ReplaceText) pdfGroupAnnot(page.document, handles.front(), handles.back());
    return handles;
}

bool ChangeShape(const AnnotPage& page, const Created& before, const Created& after) {
    const bool isTooSmall = after.shape == ShapeType::PictureShape
                                ? after.Box().Width() < kSmallestBox || after.Box().Height() < kSmallestBox
                                : !HasUsableGeometry(after);
    if (before.handles.empty() || (isTooSmall && !OffsetBetween(before, after))) return false;
    for (size_t part = 0; part < before.handles.size(); ++part) {
        if (!ChangePart(page, before, after, part)) return false;
    }
    return true;
}

}  // namespace rireriredor::tools
