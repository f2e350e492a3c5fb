#pragma once

#include <string>
#include <vector>

#include "platform/base/files.h"
#include "platform/base/text.h"

namespace tavro {

// Everyday lines with Hebrew and Arabic words among numbers, signs and Latin letters.
struct MixedLine {
    std::u16string typed, fromLeft;  // in the order in which its characters stand on the page
};

inline std::vector<MixedLine> RightToLeftLines() {
    std::u16string file = base::DecodeUtf8(
        base::ReadWholeFile(TEST_DATA "/../../generate/data/right_to_left_lines.tsv").value_or(std::string()));
    std::vector<MixedLine> lines;
    for (size_t start = file.find(u'\n') + 1, end; start < file.size(); start = end + 1) {  // behind the header
        end = std::min(file.find(u'\n', start), file.size());
        const size_t tab = file.find(u'\t', start);
        lines.push_back({file.substr(start, tab - start), file.substr(tab + 1, end - tab - 1)});
    }
    return lines;
}

}  // namespace tavro
