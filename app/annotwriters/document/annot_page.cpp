/*
 * Converts between the engine's user space and a page space that has the page's rotation worked
 * in, and changes annotations across that border. AnnotPage works out both matrices once; callers
 * give boxes and offsets in page space, and SetAnnotRect and MoveAnnot turn them into user space
 * just before the engine call. Those two do not ask whether an annotation is locked or hidden:
 * WhyUntouchable and TakeOutUntouchable only report, so a caller has to ask them first.
 */
#include "app/annotwriters/document/annot_page.h"

#include "engine/api/pages.h"
#include "engine/api/render.h"

namespace rireriredor::tools {

tavro::Matrix UserToPageSpace(const tavro::PageGeometry& geometry) {
    // /UserUnit is not applied: line widths and font sizes are in the page's own units too.
    const double unit = geometry.UserToShown().MeanScale();
    // The left matrix is applied first. The second one takes out the scale and makes y run
    // upwards: at a unit of 2 and a height of 1684, a shown y of 200 becomes (1684 - 200) / 2 =
    // 742.
    return geometry.UserToShown() * tavro::Matrix{1 / unit, 0, 0, -1 / unit, 0, geometry.Height() / unit};
}

AnnotPage::AnnotPage(tavro::Handle ofDocument, int32_t pageNumber) : document(ofDocument), number(pageNumber) {
    tavro::PageGeometry geometry;
    tavro::GetPageGeometry(document, number, &geometry);
    rotation = geometry.Rotate();
    userUnit = geometry.UserToShown().MeanScale();
    // The order counts: the inverse and the bounds are both made from fromUser.
    fromUser = UserToPageSpace(geometry);
    toUser = fromUser.Inverted();
    bounds = fromUser.Apply(geometry.VisibleBox());
}

std::vector<float> AnnotPage::ToUser(std::span<const PdfPt> points) const {
    std::vector<float> coordinates;
    for (const PdfPt& point : points) {
        const PdfPt user = toUser.Apply(point);
        coordinates.insert(coordinates.end(), {static_cast<float>(user.x), static_cast<float>(user.y)});
    }
    return coordinates;
}

std::vector<PdfPt> AnnotPage::FromUser(std::span<const float> coordinates) const {
    std::vector<PdfPt> points;
    // A last number without a partner is dropped, so five floats give two points.
    for (size_t i = 0; i + 1 < coordinates.size(); i += 2)
        points.push_back(fromUser.Apply(PdfPt{coordinates[i], coordinates[i + 1]}));
    return points;
}

PageEditGuard::PageEditGuard(const AnnotPage& page) : document_(page.document) {
    if (!document_ || page.number < 1) return;
    // A page that is open already is closed first, and is not opened again when the guard ends.
    if (tavro::pdfHasOpenPage(document_)) tavro::pdfCloseOpenPage(document_);
    open_ = tavro::EditPage(document_, page.number);
}

PageEditGuard::~PageEditGuard() {
    if (open_) tavro::pdfCloseOpenPage(document_);
}

bool IsHiddenInItsFile(const tavro::TAnnotationInfo& info) {
    const bool isReply = info.type == tavro::kTypeText && info.inReplyTo;
    return info.hiding == tavro::kHiddenByFlags && !isReply;
}

const char16_t* WhyUntouchable(const tavro::TAnnotationInfo& info) {
    if (info.hiding == tavro::kHiddenWithComments)
        return u"All comments are hidden. Show them before you change or delete one.";
    if (info.hiding == tavro::kHiddenByLayer)
        return u"This annotation lies on a layer that is hidden. Show the layer before you change or delete it.";
    // The first reason found wins, so a locked annotation that its own flag hides as well is
    // reported as locked.
    if (info.flags & tavro::kAnnotLocked) return kLockedWarning;
    if (IsHiddenInItsFile(info))
        return u"This annotation is hidden in its file. Choose Comment, Show / Hide, Show All before you change or "
               u"delete it.";
    return nullptr;
}

bool IsTextLocked(const tavro::TAnnotationInfo& info) {
    constexpr int32_t kBoth = tavro::kAnnotLocked | tavro::kAnnotLockedContents;
    return info.flags & (info.type == tavro::kTypeFreeText ? kBoth : tavro::kAnnotLockedContents);
}

std::u16string TakeOutUntouchable(tavro::Handle document, std::vector<int32_t>& handles) {
    const char16_t* why = nullptr;
    const size_t kept = std::erase_if(handles, [&](int32_t handle) {
        tavro::TAnnotationInfo info;
        // A handle whose annotation cannot be read gives no reason and stays in the list.
        const char16_t* reason = tavro::pdfGetAnnotInfo(document, handle, &info) ? WhyUntouchable(info) : nullptr;
        if (reason) why = reason;
        return reason != nullptr;
    });
    if (!kept) return {};
    // With one of three handles erased the general sentence is returned; with none left, the
    // reason that was found last.
    return handles.empty() ? why : u"Some of these are locked or hidden. They were not deleted.";
}

bool SetAnnotRect(const AnnotPage& page, int32_t handle, const PdfRect& rect) {
    const PdfRect user = page.toUser.Apply(rect);
    return tavro::pdfSetAnnotRect(page.document, handle, user.x0, user.y0, user.Width(), user.Height());
}

bool MoveAnnot(const AnnotPage& page, int32_t handle, PdfPt offset) {
    tavro::TAnnotationInfo info;
    // An offset is a direction and not a place, so the matrix's translation must stay out of it;
    // otherwise the annotation would also jump by the page's origin.
    const PdfPt by = page.toUser.ApplyVector(offset);
    return tavro::pdfGetAnnotInfo(page.document, handle, &info) &&
           tavro::pdfSetAnnotRect(page.document, handle, info.rect.x0 + by.x, info.rect.y0 + by.y, info.rect.Width(),
                                  info.rect.Height());
}

}  // namespace rireriredor::tools
