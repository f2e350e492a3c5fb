/*
 * Turns paths into single-line text for display through base::OneLine, either as the bare file
 * name or as the path with its own length limit.
 */
#include "app/shell/shown_names.h"

#include "app/shell/paths.h"
#include "platform/base/foreign_text.h"

namespace rireriredor {

std::u16string ShownName(const std::u16string& path) {
    return base::OneLine(FileNameOfPath(path));
}

std::u16string ShownPath(const std::u16string& path) {
    constexpr size_t kLongestPath = 1000;
    return base::OneLine(path, kLongestPath);
}

}  // namespace rireriredor
