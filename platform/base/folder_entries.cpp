/*
 * Lists the paths of a folder's entries; a failure to open it or to step on ends the walk, and the
 * paths found until then are still returned.
 */
#include "platform/base/folder_entries.h"

#include <filesystem>
#include <system_error>

namespace base {

std::vector<std::string> EntriesOf(const std::string& folder, int* error) {
    std::vector<std::string> paths;
    std::error_code problem;
    for (std::filesystem::directory_iterator entry(folder, problem), end; !problem && entry != end;
         entry.increment(problem)) {
        paths.push_back(entry->path().native());
    }
    if (error) *error = problem.value();
    return paths;
}

}  // namespace base
