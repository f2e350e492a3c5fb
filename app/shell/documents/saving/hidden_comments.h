#pragma once

#include <cstdint>
#include <span>
#include <string>

namespace rireriredor {

// Hiding comments is a way to look at a document: its file and its copies have them all the same. Whoever hands one out
// may not think of that, and is asked. False when he would rather not. Without any pages all of them count.
bool MayHandOutComments(std::span<const int32_t> tabs, const std::u16string& caption,
                        std::span<const int32_t> pages = {});

}  // namespace rireriredor
