#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "app/export/office/page_layout.h"

namespace rireriredor::exports {

struct CellNumber {
    std::string value;   // as XML writes it: "-1200.5"
    std::string format;  // that shows it as the page does: "#,##0.00" (ECMA-376 part 1, 18.8.31)
};

// Tells the numbers of a page from its texts. "1,200" can mean two numbers: the others on the page decide, or else its
// language, and where neither does, it is none.
class NumberReader {
  public:
    explicit NumberReader(const PageTextLayout& page);

    // Nothing unless the text is a number and nothing else; a currency sign and a per cent sign belong to it.
    std::optional<CellNumber> Read(std::u16string_view text) const;

  private:
    char16_t decimalPoint_ = 0;         // 0 when the page does not say
    bool groupsByBlanks_ = false;       // "1 200"
    bool hasLossesInBrackets_ = false;  // "(117)"
};

// The number formats of a workbook, each once.
class NumberFormats {
  public:
    int64_t IndexOf(const std::string& format);  // from 1
    const std::vector<std::string>& All() const { return formats_; }

  private:
    std::vector<std::string> formats_;
};

}  // namespace rireriredor::exports
