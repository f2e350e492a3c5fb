#pragma once

#include <vector>

#include "app/comments/records/comment_spec.h"
#include "engine/api/page_fingerprints.h"

namespace rireriredor {
class Progress;
}

namespace rireriredor::comments {

// The fingerprints of all pages; fewer when the user does not wait for them.
std::vector<tavro::TPageFingerprint> ReadFingerprints(tavro::Handle document, Progress& progress);

// A file of comments knows its pages by their numbers, and pages may have come, gone or moved since. Its comments get
// the numbers that their pages have now. What tells, the strongest first: what the page draws, when the file names all
// its pages (`theirs`); a text that one page alone has; a text that was changed, near the place where the pages around
// it say that it is; for files of other programs the comments that the document has as well, and the words that are
// marked. Where none of these decides and pages have come or gone, comments have `isPageUnsure`. False when the user
// does not wait for it.
bool FollowMovedPages(std::vector<CommentSpec>& specs, const std::vector<tavro::TPageFingerprint>& theirs);

}  // namespace rireriredor::comments
