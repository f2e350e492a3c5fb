#pragma once

#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "app/export/office/page_layout.h"

namespace rireriredor::exports {

struct CellNumber {
    std::string value;   // as XML writes it: "-1200.5"
    std::string format;  // that shows it as the page does: "#,##0.00" (ECMA-376 part 1, 18.8.31)
};

// Tells the numbers of a page from its texts. "1,200" can mean two numbers: the others in its column decide, then those
// of its table and of the page, or else the page's language, and where nothing does, it is none.
class NumberReader {
  public:
    // All pages that belong together, if there are more, tell better how they write numbers.
    explicit NumberReader(const PageTextLayout& page, std::span<PageTextLayout* const> around = {});

    // Nothing unless the cell is a number and nothing else; currencies, signs, per cent and the marks of footnotes
    // belong to it.
    std::optional<CellNumber> Read(const PageTextRow& row, const PageTextCell& cell) const;

  private:
    struct Habits {                           // of a column, a table or the page
        int certain[2] = {}, likely[2] = {};  // votes for "." and "," before the decimals
        int thousands = 0;                    // like "1,200", which may be written either way
        int numbers = 0, plain = 0, powers = 0;
        int codes = 0;  // digits that are no number
        int inBrackets = 0, groupedByBlanks = 0;

        void Add(std::u16string_view text);
        void AddWordsOf(std::u16string_view text);
        char16_t DecimalPoint() const;
    };
    using Place = std::pair<int32_t, int32_t>;  // table and column

    char16_t DecimalPointOf(const Habits& column, int32_t table) const;

    std::map<Place, Habits> columns_;
    std::map<int32_t, Habits> tables_;
    Habits page_;
    char16_t pointOfLanguage_ = 0;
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
