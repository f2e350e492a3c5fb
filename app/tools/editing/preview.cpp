#include "app/tools/editing/preview.h"

#include <algorithm>
#include <map>
#include <memory>
#include <set>
#include <utility>

#include "app/annotwriters/geometry/plane.h"
#include "app/annotwriters/geometry/shape_frames.h"
#include "app/annotwriters/painting/annot_painter.h"
#include "app/annotwriters/writers/write_shape.h"
#include "app/shell/package.h"
#include "app/tools/controller/page_view.h"
#include "engine/api/annotations.h"
#include "engine/api/documents.h"
#include "engine/api/loose_annotations.h"
#include "engine/api/pages.h"

namespace rireriredor::tools {
namespace {

// Copies of a shape's annotations in a document of their own, on which a change is tried out.
class Draft {
  public:
    explicit Draft(const Created& shape) : page_(ActivePage(shape.page)), original_(shape) {
        const tavro::Handle source = std::exchange(page_.document, tavro::pdfNewPDF());
        page_.number = 1;
        tavro::pdfCreateNewPDF(page_.document, nullptr);
        tavro::pdfAppendPage(page_.document);
        tavro::pdfCloseOpenPage(page_.document);
        tavro::pdfSetPageRotation(tavro::GetPageHandle(page_.document, 1), page_.rotation);
        for (int32_t& handle : original_.handles) {
            tavro::TAnnotationInfo info;
            tavro::pdfGetAnnotInfo(source, handle, &info);
            handle = tavro::pdfPasteAnnot(page_.document, tavro::pdfCopyAnnot(source, handle), 1, info.rect.x0,
                                          info.rect.y0);
            snapshots_.push_back(tavro::pdfSnapshotAnnot(page_.document, handle));
        }
    }
    ~Draft() { tavro::pdfDeleteDocument(page_.document); }
    Draft(const Draft&) = delete;
    Draft& operator=(const Draft&) = delete;

    void Become(Created edited) {
        for (const tavro::AnnotSnapshot& snapshot : snapshots_)
            tavro::pdfRestoreAnnotSnapshot(page_.document, snapshot);
        edited.handles = original_.handles;
        ChangeShape(page_, original_, edited);
    }
    tavro::Handle Document() const { return page_.document; }
    const std::vector<int32_t>& Handles() const { return original_.handles; }

  private:
    AnnotPage page_;
    Created original_;
    std::vector<tavro::AnnotSnapshot> snapshots_;
};

struct Preview {
    Created edited;
    tavro::Matrix moved;           // in page space, when the annotation itself can stand for the change
    std::unique_ptr<Draft> draft;  // when a move cannot stand for the change
};

struct LooseAnnots {
    std::map<int32_t, Preview> previews;           // by the shape's handle
    std::map<int32_t, std::set<int32_t>> awaited;  // by page: the annotations that its picture may still lack
    // What is painted in place of some annotations.
    std::map<int32_t, std::function<void(const Painter& painter, const tavro::Matrix& toView)>> likenesses;
};
PerDocument<LooseAnnots> loose;

std::optional<tavro::Matrix> AsMovement(const Created& shape, const Created& edited) {
    if (shape.style != edited.style || shape.text != edited.text || shape.stamp != edited.stamp) return std::nullopt;
    if (shape.type == tavro::kTypeStamp) return StretchMatrix(shape.Box(), edited.Box());
    const std::optional<PdfPt> offset = OffsetBetween(shape, edited);
    return offset ? std::optional(tavro::Matrix::Translate(offset->x, offset->y)) : std::nullopt;
}

void Lift(const Created& shape, bool lifted) {
    EditScope scope(u"Preview", shape.page);
    scope.KeepClean();
    for (const int32_t handle : shape.handles) {
        tavro::pdfLiftAnnot(ActiveDocument(), handle, lifted);
        loose->awaited[shape.page].erase(handle);
        loose->likenesses.erase(handle);
    }
    if (!lifted) PaintUntilPageHolds(shape.page, shape.handles);
}

void PaintAnnotOf(const Painter& painter, const PageView& view, tavro::Handle document, int32_t handle,
                  const tavro::Matrix& moved = {}) {
    const AnnotPage page = ActivePage(view.page);
    tavro::TAnnotationInfo info;
    if (!tavro::pdfGetAnnotInfo(document, handle, &info) || info.deleted) return;
    const tavro::Matrix toPage = page.fromUser * moved;
    const PdfRect onPage = Grown(toPage.Apply(info.rect), 1 / view.Zoom()).Intersected(page.bounds);
    if (!onPage.IsEmpty()) PaintAnnot(painter, view.ToView(onPage), document, handle, toPage * view.toView);
}

}  // namespace

void PreviewEdit(const Created& shape, const Created& edited) {
    const auto [entry, isNew] = loose->previews.try_emplace(shape.Handle());
    Preview& preview = entry->second;
    preview.edited = edited;
    const std::optional<tavro::Matrix> movement = preview.draft ? std::nullopt : AsMovement(shape, edited);
    if (movement) {
        preview.moved = *movement;
    } else {
        if (!preview.draft) preview.draft = std::make_unique<Draft>(shape);
        preview.draft->Become(edited);
    }
    if (isNew) Lift(preview.edited, true);
    InvalidateDocumentArea();
}

void EndPreview() {
    const std::map<int32_t, Preview> previews = std::exchange(loose->previews, {});
    if (previews.empty()) return;
    EditScope once(u"Preview", previews.begin()->second.edited.page);
    once.KeepClean();
    for (const auto& [handle, preview] : previews) Lift(preview.edited, false);
}

const Created& AsShown(const Created& shape) {
    const auto preview = loose->previews.find(shape.Handle());
    return preview == loose->previews.end() ? shape : preview->second.edited;
}

void PaintUntilPageHolds(int32_t page, const std::vector<int32_t>& handles) {
    loose->awaited[page].insert(handles.begin(), handles.end());
}

void PaintInsteadOf(int32_t handle, std::function<void(const Painter& painter, const tavro::Matrix& toView)> paint) {
    loose->likenesses[handle] = std::move(paint);
}

void PaintLooseAnnots(const Painter& painter) {
    std::erase_if(loose->awaited, [](const auto& entry) { return IsPictureCurrent(entry.first); });
    if (loose->awaited.empty()) loose->likenesses.clear();
    for (const auto& [page, handles] : loose->awaited) {
        const std::optional<PageView> view = ViewOfPage(page);
        for (const int32_t handle : handles) {
            const auto likeness = loose->likenesses.find(handle);
            if (!view) continue;
            likeness != loose->likenesses.end() ? likeness->second(painter, view->toView)
                                                : PaintAnnotOf(painter, *view, ActiveDocument(), handle);
        }
    }
    for (const auto& [first, preview] : loose->previews) {
        const std::optional<PageView> view = ViewOfPage(preview.edited.page);
        if (!view) continue;
        if (preview.draft) {
            for (const int32_t handle : preview.draft->Handles())
                PaintAnnotOf(painter, *view, preview.draft->Document(), handle);
        } else {
            for (const int32_t handle : preview.edited.handles)
                PaintAnnotOf(painter, *view, ActiveDocument(), handle, preview.moved);
        }
    }
}

}  // namespace rireriredor::tools
