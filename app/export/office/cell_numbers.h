#pragma once

#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "app/export/office/page_layout.h"
#include "engine/api/handles.h"

namespace rireriredor::exports {

struct CellNumber {
    std::string value;   // as XML writes it: "-1200.5"
    std::string format;  // that shows it as the page does: "#,##0.00" (ECMA-376 part 1, 18.8.31)
};

// What cells say about how numbers are written: those of a column, a page or a document.
struct NumberHabits {
    int certain[2] = {}, likely[2] = {};  // votes for "." and "," before the decimals
    int prices[2] = {}, wholes[2] = {};   // such as "$1,200", and "1,200": they may be written either way
    int words[2] = {};                    // of languages that have "." there, and ","
    int numbers = 0, plain = 0, powers = 0;
    int codes = 0;     // digits that are no number
    int lettered = 0;  // sums that a letter touches
    int inBrackets = 0, groupedByBlanks = 0;

    void Add(std::u16string_view text);

  private:
    void AddWordsOf(std::u16string_view text);
};

// How a document writes its numbers, by all of them, its currencies and its language. That is found out when somebody
// asks, which only takes a while then.
class DocumentNumbers {
  public:
    static constexpr int32_t kManyPages = 100, kFewPages = 10;  // the latter take no time that is felt
    explicit DocumentNumbers(tavro::Handle document, int32_t mostPages = kManyPages)
        : document_(document), mostPages_(mostPages) {}

    const NumberHabits& Habits() const;
    char16_t PointOfLanguage() const;  // "." or ","; 0 when nothing tells

  private:
    const tavro::Handle document_;
    const int32_t mostPages_;
    mutable std::optional<NumberHabits> habits_;
};

// Tells the numbers of a page from its texts. "1,200" can mean two numbers. Numbers that can be read in one way only
// decide, the nearest first: those of its column, its table, its page, the document. Where there are none, its currency
// does, and at last its language.
class NumberReader {
  public:
    // All pages that belong together, if there are more, tell better how they write numbers.
    explicit NumberReader(const PageTextLayout& page, std::span<PageTextLayout* const> around = {},
                          const DocumentNumbers* document = nullptr);

    // Nothing unless the cell is a number and nothing else; currencies, signs, per cent and the marks of footnotes
    // belong to it.
    std::optional<CellNumber> Read(const PageTextRow& row, const PageTextCell& cell) const;

  private:
    struct Column {
        NumberHabits all;
        NumberHabits below;  // its first cell, which may be a heading, and days at its head
    };
    using Place = std::pair<int32_t, int32_t>;  // table and column

    char16_t DecimalPointOf(const NumberHabits& column, int32_t table, bool isUnclear) const;
    bool CountsColumns(const PageTextRow& row) const;

    std::map<Place, Column> columns_;
    std::map<int32_t, NumberHabits> tables_;
    NumberHabits page_;
    const DocumentNumbers* document_;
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
