#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "app/comments/records/annot_info.h"

// What a comment says, as panel, pop-up, tip and summary show it.
namespace rireriredor::comments {

// Producers end lines with CR, LF or both.
std::u16string WithLineBreaks(std::u16string_view text, std::u16string_view lineBreak);
// A text of at most `longest` units, of which the last are `mark` when there were more.
std::u16string Shortened(std::u16string text, size_t longest, std::u16string_view mark);

std::u16string AuthorText(const std::u16string& author);  // also for none

// "31/01/2026 11:59:59 PM" from "D:20260131235959", or from "D:20260131225959Z" an hour east of Greenwich; empty when
// not even the day is there.
std::u16string FormatPdfDate(std::string_view date);
std::u16string AnnotDateText(const AnnotInfo& record);  // in the time of this place; empty when it has none

}  // namespace rireriredor::comments
