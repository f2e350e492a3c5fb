#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "app/comments/records/comment_spec.h"
#include "engine/api/page_fingerprints.h"

namespace rireriredor::comments {

struct XfdfReport {
    int32_t written = 0, skipped = 0;      // comments; what is a part of one does not count
    int32_t plain = 0;                     // of the written ones: without their pictures, which would be too much
    std::vector<std::u16string> messages;  // why, for each that was skipped
};

// The whole document in UTF-8. `fileName` is that of the PDF file that the comments belong to, or empty; `pages` are
// all that it has, so that they are known where pages have come or gone.
std::string WriteCommentsXfdf(std::span<const CommentSpec> records, const std::u16string& fileName, XfdfReport& report,
                              std::span<const tavro::TPageFingerprint> pages = {});

std::string FormatXfdfNumber(double value);
std::string FormatXfdfColor(int32_t color);

}  // namespace rireriredor::comments
