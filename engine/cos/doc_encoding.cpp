#include "engine/cos/doc_encoding.h"

namespace tavro {
namespace {

// Where PDFDocEncoding leaves Latin-1. 0 marks codes that it does not define; they stay as they are.
constexpr char16_t kFrom18[] = {0x02D8, 0x02C7, 0x02C6, 0x02D9, 0x02DD, 0x02DB, 0x02DA, 0x02DC};
constexpr char16_t kFrom80[] = {0x2022, 0x2020, 0x2021, 0x2026, 0x2014, 0x2013, 0x0192, 0x2044, 0x2039, 0x203A, 0x2212,
                                0x2030, 0x201E, 0x201C, 0x201D, 0x2018, 0x2019, 0x201A, 0x2122, 0xFB01, 0xFB02, 0x0141,
                                0x0152, 0x0160, 0x0178, 0x017D, 0x0131, 0x0142, 0x0153, 0x0161, 0x017E, 0,      0x20AC};

}  // namespace

char16_t DocEncodingUnit(uint8_t code) {
    const char16_t other = code >= 0x18 && code < 0x20    ? kFrom18[code - 0x18]
                           : code >= 0x80 && code <= 0xA0 ? kFrom80[code - 0x80]
                                                          : char16_t{0};
    return other ? other : char16_t{code};
}

}  // namespace tavro
