#include "engine/content/reading/amounts.h"

#include <optional>

#include "platform/base/text.h"
#include "platform/base/written_numbers.h"

namespace tavro {

using base::IsDigit;

bool IsAmount(std::u16string_view text) {
    if (const std::optional<base::WrittenNumber> number = base::ParseWrittenNumber(text)) {
        return base::ReadDigits(number->digits, u'.') || base::ReadDigits(number->digits, u',');
    }
    return false;
}

bool HasCents(std::u16string_view text) {
    const size_t length = text.find_last_of(u"0123456789") + 1;
    return length > 3 && length + 1 >= text.size() && IsDigit(text[length - 2]) && IsDigit(text[length - 4]) &&
           (text[length - 3] == u'.' || text[length - 3] == u',');
}

}  // namespace tavro
