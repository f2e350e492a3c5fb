#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "app/comments/records/comment_spec.h"

namespace rireriredor::comments {

struct MergedComments {
    bool isCancelled = false;        // by the user: nothing has changed
    std::vector<int32_t> added{};    // their handles
    std::vector<int32_t> renewed{};  // those of the document that the file has in a newer version
    std::vector<std::pair<int32_t, std::u16string>> replaced{};  // of these, with the words that they had before
    std::vector<int32_t> movedThere{};  // those of the document that the file has, in a newer version, elsewhere
    int32_t known = 0;                  // how many the document had already
    std::vector<int32_t> differing{};   // that say something else in the file, but not in a newer version
    std::vector<int32_t> absent{};      // those of the document that the file lacks
    std::vector<int32_t> unsure{};      // new ones that may belong on another page
    std::vector<std::pair<int32_t, std::u16string>> marks{};  // new ones, with the words that they are meant for
    int32_t refused = 0;                                      // too small to be made, or with a damaged picture
};

// Brings comments of a file into the active document, as one step of undo. One that the document has already comes in
// once: the newer version wins. Replies join the threads that they answer.
MergedComments MergeComments(const std::u16string& label, std::vector<CommentSpec> specs);

}  // namespace rireriredor::comments
