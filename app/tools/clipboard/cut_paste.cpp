#include "app/tools/clipboard/cut_paste.h"

#include <algorithm>

#include "app/annotwriters/document/read_shape.h"
#include "app/annotwriters/document/shape_names.h"
#include "app/annotwriters/geometry/plane.h"
#include "app/chrome/command_names.h"
#include "app/shell/package.h"
#include "app/shell/services/tools.h"
#include "app/tools/controller/controller.h"
#include "app/tools/controller/page_view.h"
#include "app/tools/editing/shape_edits.h"
#include "engine/api/annotations.h"

namespace rireriredor::tools {
namespace {

using namespace tavro;

constexpr double kPickMargin = 2, kPasteShift = 12;

struct ClipShape {
    struct Piece {
        AnnotCopy copy;
        PdfRect box;  // where it stood, in page space
    };
    std::vector<Piece> pieces;       // a cross has two
    ToolKind tool = ToolKind::None;  // the tool that drew the annotation, if any
};
std::vector<ClipShape> clipboard;

struct LastClick {
    int32_t page = 0;
    PdfPt point;
    int32_t picked = 0;  // the annotation under it
};
PerDocument<LastClick> lastClick;

bool IsClipAnnotType(TAnnotType type) {
    return IsTextMarkupType(type) || type == kTypeCircle || type == kTypeSquare || type == kTypeInk ||
           type == kTypeText;
}

TAnnotationInfo InfoOf(int32_t handle) {
    TAnnotationInfo info;
    pdfGetAnnotInfo(ActiveDocument(), handle, &info);
    return info;
}

// The smallest annotation under the point, so that one within another can be picked too; 0 for none.
int32_t HitTestAnnot(int32_t pageNumber, PdfPt point) {
    const AnnotPage page = ActivePage(pageNumber);
    int32_t smallest = 0;
    double smallestArea = HUGE_VAL;
    for (const Created& shape : ShapesOnPage(pageNumber)) {
        if (!IsClipAnnotType(shape.type)) continue;
        const PdfRect box = page.fromUser.Apply(InfoOf(shape.Handle()).rect);
        if (!Grown(box, kPickMargin).Contains(point) || box.Width() * box.Height() >= smallestArea) continue;
        smallest = shape.Handle();
        smallestArea = box.Width() * box.Height();
    }
    return smallest;
}

std::vector<Created> ShapesToCut() {
    std::vector<Created> shapes = SelectedShapes();
    if (shapes.empty() && lastClick->picked) {
        std::optional<Created> picked = ReadShape(ActiveDocument(), lastClick->picked);
        if (picked && IsClipAnnotType(picked->type)) shapes.push_back(std::move(*picked));
    }
    std::erase_if(shapes, [](const Created& shape) { return shape.hidden || shape.locked; });
    return shapes;
}

std::optional<ClipShape> CopyOf(const Created& shape) {
    ClipShape copy;
    if (KindOfName(InfoOf(shape.Handle()).name)) copy.tool = shape.kind;
    for (const int32_t handle : shape.handles) {
        copy.pieces.push_back(
            {pdfCopyAnnot(ActiveDocument(), handle), ActivePage(shape.page).fromUser.Apply(InfoOf(handle).rect)});
        if (!copy.pieces.back().copy) return std::nullopt;
    }
    return copy;
}

// Whether there is something to be copied and all of it was.
bool CopyShapes(const std::vector<Created>& shapes) {
    std::vector<ClipShape> copies;
    for (const Created& shape : shapes) {
        std::optional<ClipShape> copy = CopyOf(shape);
        if (!copy) return false;
        copies.push_back(std::move(*copy));
    }
    if (!copies.empty()) clipboard = std::move(copies);
    return !shapes.empty();
}

void CutAnnotations() {
    const std::vector<Created> shapes = ShapesToCut();
    if (!CopyShapes(shapes)) return;
    std::vector<int32_t> handles;
    for (const Created& shape : shapes) handles.insert(handles.end(), shape.handles.begin(), shape.handles.end());
    const int32_t page = PageOfAll(shapes);
    ClearShapeSelection();
    DeleteAnnots(shapes.size() == 1 ? u"Cut annotation" : u"Cut annotations", page, std::move(handles));
    lastClick->picked = 0;
}

// The copies go onto the click, or without one a little beside their old place; within the page as far as they fit.
PdfPt PasteOffset(const AnnotPage& page) {
    PdfRect box = clipboard.front().pieces.front().box;
    for (const ClipShape& shape : clipboard) box = box.United(shape.pieces.front().box);
    PdfPt corner{box.x0 + kPasteShift, box.y0 - kPasteShift};
    if (lastClick->page == page.number)
        corner = {lastClick->point.x - box.Width() / 2, lastClick->point.y - box.Height() / 2};
    return {std::max(0.0, std::min(corner.x, page.bounds.x1 - box.Width())) - box.x0,
            std::max(0.0, std::min(corner.y, page.bounds.y1 - box.Height())) - box.y0};
}

// The handles of the new annotations. After a failure there are none, and nothing is left behind.
std::vector<int32_t> CreateFromClipboard(const AnnotPage& page) {
    const PdfPt offset = PasteOffset(page);
    std::vector<int32_t> handles;
    for (const ClipShape& shape : clipboard) {
        const std::u16string name = NewShapeName(shape.tool);
        for (const ClipShape::Piece& piece : shape.pieces) {
            const PdfRect place = (Matrix::Translate(offset.x, offset.y) * page.toUser).Apply(piece.box);
            const int32_t handle = pdfPasteAnnot(page.document, piece.copy, page.number, place.x0, place.y0);
            if (handle <= 0) {
                for (const int32_t made : handles) pdfDeleteAnnot(page.document, made);
                return {};
            }
            const bool isFirst = &piece == &shape.pieces.front();
            if (shape.tool != ToolKind::None)
                pdfSetAnnotString(page.document, handle, kAnnotName, isFirst ? name : SecondPartName(name));
            handles.push_back(handle);
        }
    }
    return handles;
}

void PasteAnnotation() {
    constexpr char16_t kLabel[] = u"Paste annotation";
    const int32_t page = lastClick->page >= 1 && lastClick->page <= PageCount() ? lastClick->page : CurrentPage();
    ClearShapeSelection();
    EditScope scope(kLabel, page);
    const std::vector<int32_t> handles = CreateFromClipboard(ActivePage(page));
    if (handles.empty()) return scope.Cancel();
    RecordCreation(kLabel, page, handles);
    lastClick->picked = handles.front();
}

}  // namespace

void OfferCopying() {
    CanCopyAnnotations.Offer([] { return HasDocument() && !ShapesToCut().empty(); });
    CopyAnnotations.Offer([] { CopyShapes(ShapesToCut()); });
}

std::vector<PackageCommand> CutPasteCommands() {
    return {{cmd::kCut, CutAnnotations, [] { return CanCopyAnnotations(); }},
            {cmd::kPaste, PasteAnnotation, [] { return HasDocument() && !clipboard.empty(); }}};
}

void RememberClick(int x, int y) {
    if (IsToolActive() && Controller().toolKind != ToolKind::SelectAnnot) {
        lastClick->picked = 0;
    } else if (const std::optional<PageView> view = ViewAtPoint(x, y)) {
        *lastClick = {view->page, view->ToPage(x, y), HitTestAnnot(view->page, view->ToPage(x, y))};
    }
}

void ForgetClick() {
    lastClick->picked = 0;
}

void EmptyAnnotClipboard() {
    clipboard.clear();
}

}  // namespace rireriredor::tools
