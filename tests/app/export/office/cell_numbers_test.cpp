#include "app/export/office/cell_numbers.h"

#include <gtest/gtest.h>

#include "platform/base/text.h"

using namespace rireriredor::exports;

namespace {

std::string ReadAll(const std::vector<std::u16string>& cells) {
    PageTextLayout page;
    for (const std::u16string& text : cells) page.rows.push_back({.cells = {{.text = text}}});
    const NumberReader numbers(page);
    std::string result;
    for (const PageTextRow& row : page.rows) {
        const std::optional<CellNumber> number = numbers.Read(row, row.cells[0]);
        result += (number ? number->value + " " + number->format : "text") + " | ";
    }
    return result;
}

}  // namespace

TEST(CellNumbers, AreWhatIsNothingButANumber) {
    const struct {
        const char* what;
        std::vector<std::u16string> cells;
        const char* expected;
    } cases[] = {
        {"plain",
         {u"0", u"  42", u"-117", u"\u2212117", u"0.003", u".5"},
         "0 0 | 42 0 | -117 0 | -117 0 | 0.003 0.000 | 0.5 #.0 | "},
        {"signs",
         {u"$ 1,200.50", u"-$5.25", u"12.5 %", u"+3.0", u"7.5-", u"(2.25)", u"5 €"},
         "1200.50 \"$ \"#,##0.00 | -5.25 \"$\"0.00 | 0.125 0.0 % | 3.0 +0.0;-0.0 | -7.5 0.0;0.0- | -2.25 0.00;(0.00) | "
         "5 0\" €\" | "},
        {"texts",
         {u"007", u"12.", u"1.2.3", u"12/5", u"A 5", u"1,20,300", u"1234567890123456", u"-", u"%", u"(1)", u"1 200"},
         "text | text | text | text | text | text | text | text | text | text | text | "},
        {"prices with a letter for their tax",
         {u"1.19 A", u"1,240.50 B", u"3.00"},
         "1.19 0.00\" A\" | 1240.50 #,##0.00\" B\" | 3.00 0.00 | "},
        {"names with a letter", {u"10.25A", u"10.25B"}, "text | text | "},
        {"fifteen digits that count", {u"0.00909297426825682"}, "0.00909297426825682 0.00000000000000000 | "},
        {"undecided", {u"1,200", u"345"}, "text | 345 0 | "},
        {"points for decimals", {u"1,200", u"3.25"}, "1200 #,##0 | 3.25 0.00 | "},
        {"commas for decimals", {u"1.200", u"3,25", u"1,200"}, "1200 #,##0 | 3.25 0.00 | 1.200 0.000 | "},
        {"a number with both decides", {u"1.200", u"1.234,50", u"12.05"}, "1200 #,##0 | 1234.50 #,##0.00 | text | "},
        {"so does one in a text", {u"1,200", u"due: $4,321.00."}, "1200 #,##0 | text | "},
        {"so does the language when the numbers do not",
         {u"Cost of sales", u"48,217", u"(29,884)", u"for the year"},
         "text | 48217 #,##0 | -29884 #,##0;(#,##0) | text | "},
        {"and the other way round",
         {u"Umsatz für Waren und Dienste", u"48.217", u"1,250"},
         "text | 48217 #,##0 | 1.250 0.000 | "},
        {"no price has three decimals", {u"$200", u"$1,200", u"2,700"}, "200 \"$\"0 | 1200 \"$\"#,##0 | 2700 #,##0 | "},
        {"the page contradicts itself", {u"1,200", u"3.25", u"3,25"}, "text | 3.25 0.00 | 3.25 0.00 | "},
        {"blanks between thousands",
         {u"1 200", u"12 345,50", u"(117)", u"(3,5)"},
         "1200 #,##0 | 12345.50 #,##0.00 | -117 0;(0) | -3.5 0.0;(0.0) | "},
    };
    for (const auto& [what, cells, expected] : cases) EXPECT_EQ(ReadAll(cells), expected) << what;
}
