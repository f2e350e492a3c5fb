#include "platform/base/encodings.h"

#include <iconv.h>

#include <bit>
#include <cstdint>

namespace base {

std::optional<std::u16string> DecodeText(std::string_view bytes, const char* encoding) {
    const char* own = std::endian::native == std::endian::little ? "UTF-16LE" : "UTF-16BE";
    const iconv_t converter = iconv_open(own, encoding);
    if (converter == reinterpret_cast<iconv_t>(intptr_t{-1})) return {};
    std::u16string text(2 * bytes.size(), u'\0');  // no character of any encoding takes more
    char *in = const_cast<char*>(bytes.data()), *out = reinterpret_cast<char*>(text.data());
    size_t inLeft = bytes.size(), outLeft = text.size() * sizeof(char16_t);
    const bool isDecoded = iconv(converter, &in, &inLeft, &out, &outLeft) != static_cast<size_t>(-1) && inLeft == 0;
    iconv_close(converter);
    if (!isDecoded) return {};
    text.resize(text.size() - outLeft / sizeof(char16_t));
    return text;
}

}  // namespace base
