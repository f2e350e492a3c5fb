#pragma once

#include <vector>

#include "app/comments/records/comment_spec.h"

namespace rireriredor::comments {

// A file of comments knows its pages by their numbers alone, and pages may have come or gone since. The comments that
// the document has as well show where each of its pages stands now, and so do marked words: all comments of the file
// get that number. Where a page is not sure, its comments have `isPageUnsure`.
void FollowMovedPages(std::vector<CommentSpec>& specs);

}  // namespace rireriredor::comments
