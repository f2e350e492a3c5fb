#pragma once

#include <map>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "app/export/office/number_columns.h"
#include "app/export/office/page_layout.h"
#include "engine/api/handles.h"

namespace rireriredor::exports {

struct CellNumber {
    std::string value;   // as XML writes it: "-1200.5"
    std::string format;  // that shows it as the page does: "#,##0.00" (ECMA-376 part 1, 18.8.31)
};

// The columns of a page's tables, with what their numbers say about each other.
class PageNumbers {
  public:
    explicit PageNumbers(const PageTextLayout& page);

    const NumberColumn& ColumnOf(const PageTextRow& row, const PageTextCell& cell) const;
    // What the other columns of a table prove.
    using ProofOf = SeparatorProof (*)(const ColumnSeparators& column);
    SeparatorProof BesideColumn(const PageTextRow& row, const PageTextCell& cell, ProofOf proof) const;

  private:
    void AddPart(const std::vector<const PageTextRow*>& rows);  // of a table

    friend struct NumberHabits;
    friend class NumberReader;
    std::map<int32_t, std::map<int32_t, NumberColumn>> tables_;
    std::map<int32_t, int32_t> lists_;                                // those that they are parts of
    std::map<std::pair<int32_t, int32_t>, std::u16string> headings_;  // by table and column
};

// What all pages together say about the way in which numbers are written there.
struct NumberHabits {
    SeparatorProof separators = {};
    bool explainsBrackets = false;     // as last year's figures, say
    bool areBracketsNegative = false;  // it says so itself
    bool hasSumsInBrackets = false;    // such as "(6,463,728.18)", which are negative

    void Add(const PageTextLayout& page, const PageNumbers& numbers);

  private:
    void AddText(std::u16string_view text);
};

// The habits of a document, which are found out when somebody asks: that takes a while.
class DocumentNumbers {
  public:
    static constexpr int32_t kManyPages = 100, kFewPages = 10;  // the latter take no time that is felt
    explicit DocumentNumbers(tavro::Handle document, int32_t mostPages = kManyPages)
        : document_(document), mostPages_(mostPages) {}

    // A page that may stand behind these.
    void Add(const PageTextLayout& page) { habits_.Add(page, PageNumbers(page)); }
    const NumberHabits& Habits() const;

  private:
    const tavro::Handle document_;
    const int32_t mostPages_;
    mutable NumberHabits habits_;
    mutable bool isComplete_ = false;
};

// Tells the numbers of a page from its texts. A wrong number looks like all others, and a text among them is seen: so a
// cell is a number only where the document proves which one.
class NumberReader {
  public:
    explicit NumberReader(const PageTextLayout& page, const DocumentNumbers* document = nullptr);

    // Lets pages that follow each other take the same for codes in the lists that go on over them.
    static void ShareCodes(std::span<NumberReader> pages);

    // The number that a cell holds; nothing for a text.
    std::optional<CellNumber> Read(const PageTextRow& row, const PageTextCell& cell) const;

  private:
    std::optional<base::DigitsReading> DigitsOf(const NumberCell& number, const PageTextRow& row,
                                                const PageTextCell& cell) const;
    SeparatorProof::Meaning MeaningOf(char16_t separator, const SeparatorProof& ofColumn, const PageTextRow& row,
                                      const PageTextCell& cell) const;
    bool AreBracketsMinus(const NumberCell& number, const PageTextRow& row, const NumberColumn& column) const;
    const NumberHabits& Habits() const;

    PageNumbers page_;
    const DocumentNumbers* document_;
    mutable NumberHabits habits_;  // of the page, and of its document where somebody has asked
    mutable bool hasAsked_ = false;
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
