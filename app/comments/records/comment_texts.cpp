/*
 * Turns what a comment record holds into the text that windows show: line ends, shortening, author
 * and date. A date with a zone is first rewritten as local digits in the PDF layout, so that one
 * set of offsets reads both kinds. The functions share no state.
 */
#include "app/comments/records/comment_texts.h"

#include <algorithm>
#include <charconv>
#include <cstdio>

#include "platform/base/foreign_text.h"
#include "platform/base/numbers.h"
#include "platform/base/pdf_date.h"
#include "platform/base/system.h"
#include "platform/base/text.h"

namespace rireriredor::comments {
namespace {

std::string LocalDate(const base::LocalTime& time) {
    char text[80];
    std::snprintf(text, sizeof text, "%04d%02d%02d%02d%02d%02d", time.year, time.month, time.day, time.hour,
                  time.minute, time.second);
    return text;
}

}  // namespace

// A LF right behind a CR is its second half and adds nothing: "a\r\n\nb" gets two breaks, not
// three.
std::u16string WithLineBreaks(std::u16string_view text, std::u16string_view lineBreak) {
    std::u16string result;
    char16_t before = 0;
    for (const char16_t unit : text) {
        if (unit != u'\r' && unit != u'\n') {
            result += unit;
        } else if (unit == u'\r' || before != u'\r') {
            result += lineBreak;
        }
        before = unit;
    }
    return result;
}

std::u16string Shortened(std::u16string text, size_t longest, std::u16string_view mark) {
    if (text.size() <= longest) return text;
    // `longest` must be at least the length of `mark`, or this difference wraps around.
    text.resize(longest - mark.size());
    if (!text.empty() && (text.back() & 0xFC00) == 0xD800) text.pop_back();  // half a surrogate pair
    return text.append(mark);
}

std::u16string AuthorText(const std::u16string& author) {
    return author.empty() ? u"(no author)" : base::OneLine(author);
}

std::u16string FormatPdfDate(std::string_view date) {
    constexpr size_t kSecondDigits = 14;
    if (date.starts_with("D:")) date.remove_prefix(2);
    if (date.size() < 8) return {};
    // `date` is only a view, so the local digits need an owner that lives until the end.
    std::string here;
    // Text behind the 14 digits is a zone; a date without one is shown as it stands.
    const std::optional<int64_t> seconds = date.size() > kSecondDigits ? base::PdfDateToSeconds(date) : std::nullopt;
    if (seconds) date = here = LocalDate(base::LocalTimeOf(*seconds));
    const auto field = [date](size_t at, size_t digits) {
        unsigned value = 0;
        // Digits that are missing read as 0, so a bare day is shown with 12:00:00 AM.
        if (at + digits <= date.size()) std::from_chars(date.data() + at, date.data() + at + digits, value);
        return value;
    };
    const unsigned month = field(4, 2), day = field(6, 2), hour = field(8, 2);
    if (month < 1 || month > 12 || day < 1 || day > 31) return {};  // some programs write zeros for no date
    char text[64];
    std::snprintf(text, sizeof text, "%02u/%02u/%04u %u:%02u:%02u %s", day, month, field(0, 4),
                  hour % 12 ? hour % 12 : 12, field(10, 2), field(12, 2), hour < 12 ? "AM" : "PM");
    return base::DecodeUtf8(text);
}

std::u16string AnnotDateText(const AnnotInfo& record) {
    const std::u16string changed = FormatPdfDate(record.modificationDate);
    // The creation date also steps in when the other one is there but cannot be read.
    return changed.empty() ? FormatPdfDate(record.creationDate) : changed;
}

}  // namespace rireriredor::comments
