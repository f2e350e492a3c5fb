#include "app/comments/records/annot_info.h"

#include <utility>

namespace rireriredor::comments {
namespace {

using namespace tavro;

// In the order of TAnnotType. Those with an icon of their own are the comments.
constexpr struct TypeNames {
    const char16_t* name;
    const char* icon = nullptr;
} kTypes[] = {{u"Caret", "insert-text"},
              {u"Oval", "oval"},
              {u"File Link"},
              {u"Text Box", "textbox"},
              {u"Highlight", "highlight"},
              {u"Pencil", "pencil"},
              {u"Line", "line-annotation"},
              {u"Link"},
              {u"Polygon", "polygon"},
              {u"Polyline", "polyline"},
              {u"Popup"},
              {u"Rectangle", "rectangle"},
              {u"Squiggly", "squiggly-underline"},
              {u"Stamp", "stamp"},
              {u"Strikeout", "strikeout"},
              {u"Note", "note"},
              {u"Underline", "underline"},
              {u"Web Link"},
              {u"Form Field"},
              {u"3D"},
              {u"Sound", "audio-annotation"},
              {u"File Attachment", "file-attachment-annotation"},
              {u"Redaction", "redact-text"},
              {u"Watermark"},
              {u"Annotation", "comment"},
              {u"Movie"},
              {u"Printer Mark"},
              {u"Projection"},
              {u"Rich Media"},
              {u"Screen"},
              {u"Trap Net"}};
static_assert(std::size(kTypes) == kTypeTrapNet + 1);

const TypeNames& NamesOf(int32_t type) {
    return kTypes[type >= 0 && type <= kTypeTrapNet ? type : kTypeUnknown];
}

}  // namespace

bool ReadAnnotation(Handle document, int32_t handle, AnnotInfo& record) {
    record.id = handle;
    return pdfGetAnnotInfo(document, handle, &record) && !record.deleted;
}

std::vector<AnnotInfo> ReadPageComments(Handle document, int32_t page) {
    std::vector<AnnotInfo> records;
    if (pdfHasOnlyPendingLinks(document, page)) return records;
    for (const int32_t handle : pdfGetPageAnnots(document, page)) {
        AnnotInfo record;
        if (!NamesOf(pdfGetAnnotType(document, handle)).icon || !ReadAnnotation(document, handle, record)) continue;
        if (record.type == kTypeUnknown && record.author.empty() && record.contents.empty()) continue;
        record.page = page;  // one annotation may be listed by several pages
        records.push_back(std::move(record));
    }
    return records;
}

const AnnotInfo* HitTestComment(std::span<const AnnotInfo> records, Point point) {
    constexpr double kMargin = 2;
    const AnnotInfo* hit = nullptr;
    double smallest = 0;
    for (const AnnotInfo& record : records) {
        const Rect& r = record.rect;
        const Rect reach{r.x0 - kMargin, r.y0 - kMargin, r.x1 + kMargin, r.y1 + kMargin};
        if (record.IsHidden() || record.IsReply() || !reach.Contains(point)) continue;
        const double area = reach.Width() * reach.Height();
        if (hit && (area > smallest || (area == smallest && record.id < hit->id))) continue;
        hit = &record;
        smallest = area;
    }
    return hit;
}

const char16_t* AnnotTypeName(int32_t type) {
    return NamesOf(type).name;
}

const char* CommentIconName(int32_t type) {
    return NamesOf(type).icon ? NamesOf(type).icon : kTypes[kTypeUnknown].icon;
}

}  // namespace rireriredor::comments
