/*
 * Turns annotations into Created records in page space, in one of three ways. An annotation whose
 * name and type agree on a tool is read by ReadToolShape as that tool's shape. If something it
 * needs is gone, ReadAnyShape begins again with the nearest kind, and if the geometry cannot be
 * read either, the shape becomes a picture in the annotation's rectangle. ReadGeometry serves the
 * first two ways and needs the kind that BeginShape has set.
 */
#include "app/annotwriters/document/read_shape.h"

#include <algorithm>
#include <utility>

#include "app/annotwriters/document/shape_names.h"
#include "app/annotwriters/geometry/plane.h"
#include "app/annotwriters/geometry/shape_frames.h"
#include "app/annotwriters/stamps/stamp_shapes.h"
#include "app/annotwriters/writers/annot_style.h"
#include "engine/api/annotations.h"
#include "engine/api/free_text.h"

namespace rireriredor::tools {
namespace {

using namespace tavro;

bool IsShape(const TAnnotationInfo& info) {
    constexpr TAnnotType kNoShapes[] = {kTypeFileLink, kTypePageLink, kTypeWebLink, kTypePopup, kTypeWidget};
    const bool isReply = info.type == kTypeText && info.inReplyTo;
    // ReadShape makes an AnnotPage from info.page right after this test, so a page number of 0 has
    // to fail here.
    return !info.deleted && info.page > 0 && !isReply && !std::ranges::count(kNoShapes, info.type);
}

// The tool whose annotations are most like this one.
ToolKind NearestKind(const TAnnotationInfo& info, bool isMeasured) {
    constexpr ToolKind kMeasures[] = {ToolKind::Distance, ToolKind::Perimeter, ToolKind::AreaPolygon,
                                      ToolKind::AreaCircle};
    if (info.type == kTypeFreeText && !info.vertices.empty()) return ToolKind::Callout;
    // A measured polygon goes on to the next test even with a border effect, so that it can still
    // be matched with a measuring tool.
    if (info.type == kTypePolygon && info.borderEffect && !isMeasured) return ToolKind::Cloud;
    // The row is searched by the annotation type that its kinds draw, and the first match wins.
    if (const auto measure = std::ranges::find(kMeasures, info.type, AnnotTypeOfKind);
        isMeasured && measure != std::end(kMeasures))
        return *measure;
    return KindLike(info.type);
}

// The second annotation of a shape was made right after the first, but may have moved in /Annots since.
int32_t FindSecondPart(const AnnotPage& page, int32_t first, const std::u16string& name, TAnnotationInfo& info) {
    std::vector<int32_t> handles = pdfGetPageAnnots(page.document, page.number);
    // The search begins at the first part and wraps round: with handles 4, 7, 9, 12 and a first
    // part 9 it runs 9, 12, 4, 7.
    std::rotate(handles.begin(), std::ranges::find(handles, first), handles.end());
    // `info` is overwritten at each step, so it describes the second part only if a handle is
    // found.
    const auto second = std::ranges::find_if(handles, [&, wanted = SecondPartName(name)](int32_t handle) {
        return pdfGetAnnotInfo(page.document, handle, &info) && info.name == wanted;
    });
    return second == handles.end() ? 0 : *second;
}

void ReadFreeText(const AnnotPage& page, const TAnnotationInfo& info, Created& shape) {
    TFreeTextStyle style;
    PdfRect box = info.box;
    pdfGetFreeTextStyle(page.document, shape.Handle(), &style, &box);
    ReadFreeTextStyle(style, shape.style);
    shape.rects = {page.fromUser.Apply(box)};
    shape.points = page.FromUser(info.vertices);
    // Only the first vertex is kept. The minimum keeps a text box without vertices from gaining an
    // invented point.
    shape.points.resize(std::min<size_t>(shape.points.size(), 1));
}

bool ReadInk(const AnnotPage& page, const TAnnotationInfo& info, Created& shape) {
    for (const std::vector<float>& stroke : info.strokes) {
        const std::vector<PdfPt> points = page.FromUser(stroke);
        shape.points.insert(shape.points.end(), points.begin(), points.end());
        // Strokes of 12 and 5 points give 17 points and the sizes 12 and 5; a single stroke leaves
        // the sizes empty.
        if (info.strokes.size() > 1) shape.strokeSizes.push_back(points.size());
    }
    // A checkmark's points do not reach the top and bottom of its box, so the box is worked out
    // from them instead of taken as their bounds.
    shape.rects = {shape.kind == ToolKind::FsCheck ? CheckmarkBox(shape.points) : BoundsOf(shape.points)};
    if (shape.kind == ToolKind::FsCheck) shape.style.rotation = 90 * CheckmarkTurns(shape.points);
    if (shape.kind == ToolKind::FsCross) RebuildFsMark(shape);
    return shape.points.size() >= 2;
}

bool ReadMarkup(const AnnotPage& page, const TAnnotationInfo& info, Created& shape) {
    const std::vector<PdfPt> p = page.FromUser(info.quadPoints);
    std::vector<TextQuad> lines;
    // Four points, which are eight numbers, make one line; an incomplete group at the end is
    // dropped.
    for (size_t i = 0; i + 3 < p.size(); i += 4) lines.push_back({p[i], p[i + 1], p[i + 2], p[i + 3]});
    SetMarkupLines(shape, lines);
    return !lines.empty();
}

// False when the annotation no longer has the geometry that its tool gave it.
bool ReadGeometry(const AnnotPage& page, const TAnnotationInfo& info, Created& shape) {
    switch (info.type) {
        case kTypeFreeText:
            ReadFreeText(page, info, shape);
            return true;
        case kTypeSquare:
        case kTypeCircle:
            // Half the border is taken off at each side, which leads to the middle of a stroke
            // drawn inside the box. A border wider than the box turns the edges round, as 0 to 2
            // with a border of 4 becomes 2 to 0, and normalising puts them in order again.
            shape.rects = {Grown(page.fromUser.Apply(info.box), -info.borderWidth / 2.0).Normalised()};
            return true;
        case kTypeLine:
        case kTypePolygon:
        case kTypePolyLine:
            shape.points = page.FromUser(info.vertices);
            if (shape.points.size() < 2) return false;
            if (shape.kind == ToolKind::Arc) {
                // The turn has to be read before the next line moves the points out. An arc is
                // kept as a box and a rotation, without points.
                shape.style.rotation = 90 * ArcTurns(shape.points);
                shape.rects = {BoundsOf(std::exchange(shape.points, {}))};
            }
            return true;
        case kTypeInk:
            return ReadInk(page, info, shape);
        default:
            if (IsTextMarkupType(info.type)) return ReadMarkup(page, info, shape);
            shape.rects = {page.fromUser.Apply(info.rect)};
            if (info.type == kTypeStamp) ReadStampShape(page, info, shape);
            return true;
    }
}

Created BeginShape(int32_t handle, const TAnnotationInfo& info, ToolKind kind) {
    Created shape = NewShape(kind, info.page, {});
    shape.handles = {handle};
    shape.type = info.type;
    // Any way of being hidden counts here, while IsHiddenInItsFile asks for the annotation's own
    // flag alone.
    shape.hidden = info.hiding != kAnnotShown;
    shape.locked = info.flags & kAnnotLocked;
    shape.textLocked = IsTextLocked(info);
    shape.text = info.contents;
    ReadAnnotStyle(info, kind, shape.style);
    return shape;
}

std::optional<Created> ReadToolShape(const AnnotPage& page, int32_t handle, const TAnnotationInfo& info) {
    const std::optional<ToolKind> kind = KindOfName(info.name);
    // ReadGeometry chooses its case by the type but its details by the kind, so a name that fits
    // another type of annotation cannot be used.
    if (!kind || AnnotTypeOfKind(*kind) != info.type) return std::nullopt;
    Created shape = BeginShape(handle, info, *kind);
    if (AnnotCountOfKind(shape.kind) > 1) {
        TAnnotationInfo second;
        // A missing second part gives handle 0, and the shape is given up rather than kept with
        // half its handles.
        if (!shape.handles.emplace_back(FindSecondPart(page, handle, info.name, second))) return std::nullopt;
        if (shape.kind == ToolKind::ReplaceText) shape.text = second.contents;
    }
    if (TAnnotMeasurement measurement; IsMeasureKind(shape.kind)) {
        if (!pdfGetAnnotMeasurement(page.document, handle, &measurement)) return std::nullopt;
        // SetMeasureUnit multiplies by userUnit, so the style has to have it before a unit is set.
        shape.style.userUnit = page.userUnit;
        ReadMeasurement(measurement, shape.style);
    }
    if (!ReadGeometry(page, info, shape)) return std::nullopt;
    // The size is the height of the box, which stands only after ReadGeometry has succeeded.
    if (IsFillSignKind(shape.kind) && !shape.rects.empty()) shape.style.fsSize = shape.Box().Height();
    return shape;
}

Created ReadAnyShape(const AnnotPage& page, int32_t handle, const TAnnotationInfo& info) {
    // What a stamp was drawn from stands in its record.
    const bool isPicture = info.type != kTypeStamp && pdfIsAnnotPicture(page.document, handle);
    if (std::optional<Created> shape = isPicture ? std::nullopt : ReadToolShape(page, handle, info))
        return std::move(*shape);
    TAnnotMeasurement measurement;
    const bool isMeasured = pdfGetAnnotMeasurement(page.document, handle, &measurement);
    Created shape = BeginShape(handle, info, NearestKind(info, isMeasured));
    shape.isPicture = isPicture;
    shape.style.userUnit = page.userUnit;
    if (IsMeasureKind(shape.kind)) ReadMeasurement(measurement, shape.style);
    const bool isDrawing = isPicture && shape.type != kTypeFreeText && shape.shape != ShapeType::IconShape;
    // For a drawing ReadGeometry is not even called. Where it was called and failed, it may have
    // left points or stroke sizes behind, so these are cleared before the rectangle takes their
    // place.
    if (isDrawing || shape.kind == ToolKind::None || !ReadGeometry(page, info, shape)) {
        shape.shape = ShapeType::PictureShape;
        shape.points.clear();
        shape.strokeSizes.clear();
        shape.rects = {page.fromUser.Apply(info.rect)};
    }
    return shape;
}

}  // namespace

std::optional<Created> ReadShape(Handle document, int32_t handle) {
    TAnnotationInfo info;
    if (!pdfGetAnnotInfo(document, handle, &info) || !IsShape(info)) return std::nullopt;
    return ReadAnyShape(AnnotPage(document, info.page), handle, info);
}

std::vector<Created> ReadPageShapes(const AnnotPage& page) {
    std::vector<Created> shapes;
    if (pdfHasOnlyPendingLinks(page.document, page.number)) return shapes;
    std::vector<int32_t> secondParts;
    for (const int32_t handle : pdfGetPageAnnots(page.document, page.number)) {
        TAnnotationInfo info;
        if (!pdfGetAnnotInfo(page.document, handle, &info) || !IsShape(info)) continue;
        const Created& shape = shapes.emplace_back(ReadAnyShape(page, handle, info));
        // A second part is also read as a shape of its own, because KindOfName refuses its name.
        // It may come before its first part in the list, so it is removed only after the loop; one
        // that no first part claims stays.
        if (shape.handles.size() > 1) secondParts.push_back(shape.handles.back());
    }
    std::erase_if(shapes, [&](const Created& shape) { return std::ranges::count(secondParts, shape.Handle()); });
    return shapes;
}

}  // namespace rireriredor::tools
