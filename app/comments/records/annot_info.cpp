#include "app/comments/records/annot_info.h"

#include <algorithm>
#include <unordered_map>
#include <utility>

#include "app/annotwriters/document/shape_names.h"
#include "app/annotwriters/geometry/plane.h"
#include "engine/api/annotation_names.h"

namespace rireriredor::comments {
namespace {

using namespace tavro;

// The kinds of annotations in the order of TAnnotType. Those with an icon of their own are the comments.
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

// Whether a comment is seen at a point in default user space. What has lines or strokes encloses much that is not its
// own: a highlight that goes on in the next column covers the page.
bool IsSeenAt(const AnnotInfo& record, Point point) {
    constexpr double kMargin = 2, kReach = 4;
    const auto isIn = [&](const Rect& r) { return tools::Grown(r, kMargin).Contains(point); };
    const auto isOn = [&](const std::vector<float>& coordinates) {
        const std::vector<Point> line = tools::PointsOf(coordinates);
        return tools::PointPolylineDistance(point, line, false) <= kReach + record.borderWidth / 2;
    };
    if (!isIn(record.rect)) return false;
    if (!record.quadPoints.empty()) {
        const std::vector<Point> corners = tools::PointsOf(record.quadPoints);
        for (size_t i = 0; i + 4 <= corners.size(); i += 4) {
            if (isIn(tools::BoundsOf(std::span(corners).subspan(i, 4)))) return true;
        }
        return false;
    }
    if (!record.strokes.empty()) return std::ranges::any_of(record.strokes, isOn);
    if (record.type == kTypeFreeText && !record.vertices.empty()) return isIn(record.box) || isOn(record.vertices);
    return true;
}

// The second stroke of a cross is only known by its name. What the file groups stays as it is.
void TieSecondParts(std::vector<AnnotInfo>& records) {
    std::unordered_map<std::u16string, int32_t> firstParts;  // by the names of the second ones
    for (const AnnotInfo& record : records) {
        if (!record.isGrouped && tools::KindOfName(record.name))
            firstParts.emplace(tools::SecondPartName(record.name), record.id);
    }
    for (AnnotInfo& record : records) {
        const auto first = record.inReplyTo ? firstParts.end() : firstParts.find(record.name);
        if (first == firstParts.end()) continue;
        record.inReplyTo = first->second;
        record.isGrouped = true;
    }
}

// Parts two comments that are each a part of the other: both would be left out. The one with words of its own is the
// whole.
void OpenCircles(std::vector<AnnotInfo>& records) {
    for (AnnotInfo& record : records) {
        const auto other =
            record.isGrouped ? std::ranges::find(records, record.inReplyTo, &AnnotInfo::id) : records.end();
        if (other == records.end() || !other->isGrouped || other->inReplyTo != record.id) continue;
        AnnotInfo& whole = record.contents.empty() ? *other : record;
        whole.inReplyTo = 0;
        whole.isGrouped = false;
    }
}

}  // namespace

bool ReadAnnotation(Handle document, int32_t handle, AnnotInfo& record) {
    record.id = handle;
    return pdfGetAnnotInfo(document, handle, &record) && !record.deleted;
}

std::vector<AnnotInfo> ReadPageComments(Handle document, int32_t page) {
    std::vector<AnnotInfo> records;
    if (pdfHasOnlyPendingLinks(document, page)) return records;
    const std::vector<int32_t> handles = pdfGetPageAnnots(document, page);
    std::vector<std::u16string> names;  // read when one has none of its own
    for (size_t i = 0; i < handles.size(); ++i) {
        AnnotInfo record;
        if (!NamesOf(pdfGetAnnotType(document, handles[i])).icon || !ReadAnnotation(document, handles[i], record))
            continue;
        if (record.type == kTypeUnknown && record.author.empty() && record.contents.empty()) continue;
        if (record.name.empty()) {
            if (names.empty()) names = pdfGetPageAnnotNames(document, page);
            if (i < names.size()) record.name = names[i];
        }
        record.page = page;  // one annotation may be listed by several pages
        records.push_back(std::move(record));
    }
    TieSecondParts(records);
    OpenCircles(records);
    return records;
}

const AnnotInfo* HitTestComment(std::span<const AnnotInfo> records, Point point) {
    const AnnotInfo* hit = nullptr;
    double smallest = 0;
    for (const AnnotInfo& record : records) {
        if (record.IsHidden() || record.IsReply() || !IsSeenAt(record, point)) continue;
        const double area = record.rect.Width() * record.rect.Height();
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

std::string NoteIconName(const AnnotInfo& note) {
    return !note.iconName.empty() ? note.iconName : note.icon == kNoteNote ? "Note" : "Comment";
}

}  // namespace rireriredor::comments
