#pragma once

#include <cstdint>
#include <string_view>

#include "app/shell/services/comments.h"

// The commands that take the active document's comments into files, and out of them.
namespace rireriredor::comments {

constexpr int32_t kExportSelected = 1, kExportHighlightedText = 2;  // anything else exports all
void ExportComments(int32_t kind);
void EmailCommentsXfdf();
void ImportComments();
ImportedComments ImportCommentsOfFile(std::string_view file);
void SummarizeComments();
void RemoveOldSummaries();

}  // namespace rireriredor::comments
