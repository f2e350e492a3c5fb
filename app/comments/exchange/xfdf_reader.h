#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "app/comments/records/comment_spec.h"
#include "engine/api/page_fingerprints.h"

namespace rireriredor::comments {

// The comments of an XFDF document that can be made here, in its order; `leftOut` gets a line about each of the others,
// and `pages` those of the PDF file, when it names them. When the document cannot be read at all there are none, and
// `error` says why in a few words.
std::vector<CommentSpec> ParseCommentsXfdf(std::string_view text, std::u16string& error,
                                           std::vector<std::u16string>* leftOut = nullptr,
                                           std::vector<tavro::TPageFingerprint>* pages = nullptr);

}  // namespace rireriredor::comments
