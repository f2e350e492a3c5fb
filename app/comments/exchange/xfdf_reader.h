#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "app/comments/records/comment_spec.h"

namespace rireriredor::comments {

// The comments of an XFDF document that can be made here, in its order; `leftOut` gets a line about each of the others.
// When the document cannot be read at all there are none, and `error` says why in a few words.
std::vector<CommentSpec> ParseCommentsXfdf(std::string_view text, std::u16string& error,
                                           std::vector<std::u16string>* leftOut = nullptr);

}  // namespace rireriredor::comments
