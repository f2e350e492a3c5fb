#pragma once

#include <span>
#include <string>

#include "app/comments/records/annot_info.h"
#include "app/shell/dialogs/progress.h"

// Reports on the comments of a document. The records come in the order of their pages; lines end with CR LF.
namespace rireriredor::comments {

std::u16string BuildCommentsSummaryText(std::span<const AnnotInfo> records, const std::u16string& documentName);
bool WriteCommentsSummaryPdf(std::span<const AnnotInfo> records, const std::u16string& documentName,
                             const std::u16string& path, const Progress& progress = Progress());

// The words of marks that have the words which they mark for their contents; empty when there are none.
std::u16string BuildHighlightedText(std::span<const AnnotInfo> records, const std::u16string& documentName);

std::string Utf8TextFile(const std::u16string& text);  // with a byte order mark
bool WriteUtf8TextFile(const std::u16string& path, const std::u16string& text);

}  // namespace rireriredor::comments
