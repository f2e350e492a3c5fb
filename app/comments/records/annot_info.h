#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/api/annotations.h"

// A comment is an annotation that carries a remark: not a link, a form field or a pop-up.
namespace rireriredor::comments {

constexpr int32_t kNoComment = -1;

// A comment as the engine described it when it was read. Positions are in its page's default user space.
struct AnnotInfo : tavro::TAnnotationInfo {
    int32_t id = kNoComment;  // its handle

    bool HasColor() const { return color != tavro::kNoColor; }
    bool IsHidden() const { return hiding != tavro::kAnnotShown; }
    bool IsReply() const { return type == tavro::kTypeText && inReplyTo > 0; }  // it has no icon on the page
    // Whether this is one comment with `inReplyTo`, as the strikeout of a replaced text is with the caret that says by
    // what. Other members of a group are comments of their own when they have words.
    bool IsPart() const { return isGrouped && (contents.empty() || tavro::IsTextMarkupType(type)); }
};

// False for a handle that names nothing, and for an annotation that is on no page.
bool ReadAnnotation(tavro::Handle document, int32_t handle, AnnotInfo& record);
// The comments of a page from the bottom to the top. What has no name is listed with its stand-in
// (engine/api/annotation_names.h).
std::vector<AnnotInfo> ReadPageComments(tavro::Handle document, int32_t page);

// Among the comments of one page, the smallest that is to be seen at the point or within two points of it; or null.
const AnnotInfo* HitTestComment(std::span<const AnnotInfo> records, tavro::Point point);

const char16_t* AnnotTypeName(int32_t type);
const char* CommentIconName(int32_t type);
std::string NoteIconName(const AnnotInfo& note);  // the /Name that it has or amounts to

}  // namespace rireriredor::comments
