#pragma once

#include <vector>

#include "app/comments/records/comment_spec.h"

namespace rireriredor::comments {

// A file of comments knows its pages by their numbers, and pages may have come, gone or moved since. Its comments get
// the numbers that their pages have now: these are known by their text, or else by the comments that the document has
// as well and by the words that are marked there. Where a page is not sure, its comments have `isPageUnsure`. False
// when the user does not wait for it.
bool FollowMovedPages(std::vector<CommentSpec>& specs);

}  // namespace rireriredor::comments
