/*
 * Checks which cells of a table are read as numbers, with which value and format, and which are
 * left as texts. Short lines with "|" between the cells become the rows of a page, and the reader
 * is made from that whole page, since the meaning of a point, a sign or brackets is often settled
 * by other cells or by text beside the table. ReadAll then asks for the cells one by one and joins
 * the answers to a single string, which the tests compare. The last test goes one step further and
 * looks at the advice about texts left among numbers.
 */
#include "app/export/office/cell_numbers.h"
#include "app/export/office/left_texts.h"

#include <gtest/gtest.h>

#include "platform/base/text.h"

using namespace rireriredor::exports;

namespace {

// An empty piece counts as a column but makes no cell, so "|(180)" is a single cell in column 1. A
// line must not be taken for more cells than it has: a bar at its end adds nothing.
PageTextRow RowOf(std::u16string_view line, int32_t table) {
    PageTextRow row{.cells = {}, .table = table};
    for (int32_t column = 0; !line.empty(); ++column) {
        // Without another bar find returns npos, which is cut down to the rest of the line.
        const size_t end = std::min(line.find(u'|'), line.size());
        if (end > 0) row.cells.push_back({.text = std::u16string(line.substr(0, end)), .column = column});
        // Skips the bar as well. After the last cell there is none, and removing more than is left
        // would be undefined.
        line.remove_prefix(std::min(end + 1, line.size()));
    }
    return row;
}

// Rows of a table, and behind "#" a text beside it. What became of each cell that has digits, row by row.
std::string ReadAll(const std::vector<std::u16string>& lines, bool withFormats = false) {
    PageTextLayout page;
    for (const std::u16string_view line : lines) {
        // Looks at the first character, so no line may be empty. Text beside the table gets -1 and
        // all other rows get table 0, also in the cases that speak of another table above: there
        // the rows themselves have to show where one ends.
        page.rows.push_back(line[0] == u'#' ? RowOf(line.substr(1), -1) : RowOf(line, 0));
    }
    // Made when all rows are in place, as later rows can decide about earlier ones.
    const NumberReader numbers(page);
    std::string result;
    for (const PageTextRow& row : page.rows) {
        for (const PageTextCell& cell : row.cells) {
            // Labels without digits and texts beside the table leave no trace in the result,
            // though the reader knows them. That is why "a|12" gives one entry and "1.1|12" gives
            // two.
            if (row.table < 0 || std::ranges::none_of(cell.text, base::IsDigit)) continue;
            const std::optional<CellNumber> number = numbers.Read(row, cell);
            // A number is its value, with a blank and the format if asked for, and anything else
            // is "text". So "42 0 | " means the value 42 with the format 0.
            result += (number ? number->value + (withFormats ? " " + number->format : "") : "text") + " | ";
        }
    }
    return result;
}

struct Case {
    const char* what;
    std::vector<std::u16string> lines;
    const char* expected;
};
// Compares values without formats, and names the case when one fails.
void Expect(std::initializer_list<Case> cases) {
    for (const auto& [what, lines, expected] : cases) EXPECT_EQ(ReadAll(lines), expected) << what;
}

}  // namespace

TEST(CellNumbers, LookAsTheyDidOnThePage) {
    // The value is written with a point and without separators, whatever the page has, and the
    // format brings the look back. "12.5 %" is 0.125, as a format with % shows a hundredfold.
    // "850,75-" is -850.75, and the part behind the semicolon, which spreadsheets use for negative
    // numbers, puts the minus at the end again. The long fraction keeps its 15 significant digits,
    // as many as a spreadsheet holds.
    const struct {
        std::u16string cell;
        const char* expected;
    } cases[] = {
        {u"  42", "42 0 | "},
        {u"☒ 42", "42 \"☒ \"0 | "},
        {u"\u2212117", "-117 0 | "},
        {u"△12.5", "-12.5 0.0;\"△\"0.0 | "},
        {u".5", "0.5 #.0 | "},
        {u"$ 1,200.50", "1200.50 \"$ \"#,##0.00 | "},
        {u"S/. 1,200.50", "1200.50 \"S/. \"#,##0.00 | "},
        {u"-$5.25", "-5.25 \"$\"0.00 | "},
        {u"12.5 %", "0.125 0.0 % | "},
        {u"+3.0", "3.0 +0.0;-0.0 | "},
        {u"850,75-", "-850.75 0.00;0.00- | "},
        {u"(€2.25)", "-2.25 \"€\"0.00;(\"€\"0.00) | "},
        {u"12 345,50", "12345.50 #,##0.00 | "},
        {u"0.00909297426825682", "0.00909297426825682 0.00000000000000000 | "},
    };
    // The label makes the cell the second of its row. With no other number on the page, its own
    // form has to be enough.
    for (const auto& [cell, expected] : cases) EXPECT_EQ(ReadAll({u"Item|" + cell}, true), expected);
}

// Something beside the digits is dropped only where it is clear that it does not change the
// number. The same sign can go either way: the star of "987.5*" is a footnote, while "4*" among
// other stars says what kind of hotel it is.
TEST(CellNumbers, AreOneNumberAndNothingElse) {
    // "CR" depends on its company. With a "DR" on the page it marks the positive side, and "120.50
    // DR" becomes -120.50. Alone among plain numbers, or in all of them, it is not explained, and
    // the cell stays text. Raised digits are a footnote behind "1,234.5" but cents behind "$12",
    // where dropping them would change the price. Sixteen digits are more than a spreadsheet
    // keeps, so such a number is left as text too.
    Expect({
        {"other texts",
         {u"a|007", u"b|12.", u"c|12/5", u"d|A 5", u"e|1234567890123456", u"f|5 kg"},
         "text | text | text | text | text | text | "},
        {"digits to fill in", {u"a|☐ 7 ☐", u"b|12"}, "text | 12 | "},
        {"marks of footnotes",
         {u"a|1,234.5¹", u"b|987.5*", u"c|2,345.0", u"d|12.5", u"e|7.5"},
         "1234.5 | 987.5 | 2345.0 | 12.5 | 7.5 | "},
        {"stars of most numbers", {u"a|0.523***", u"b|-0.034*", u"c|1.2"}, "0.523 | -0.034 | 1.2 | "},
        {"classes of hotels", {u"a|4*", u"b|3*", u"c|5*"}, "text | text | text | "},
        {"cents and powers", {u"a|$12⁹⁹", u"b|$3⁴⁹", u"c|$8⁵⁰"}, "text | text | text | "},
        {"raised cents of a single price", {u"a|$12", u"b|$3", u"c|$8⁵⁰"}, "12 | 3 | text | "},
        {"the tax of a receipt", {u"a|1.19 A", u"b|1,240.50 B", u"c|3.00"}, "1.19 | 1240.50 | 3.00 | "},
        {"other letters behind a number", {u"a|1.50 M", u"b|900.00 K", u"c|2.00"}, "text | text | 2.00 | "},
        {"names with a letter", {u"a|10.25A", u"b|10.25B"}, "text | text | "},
        {"debit and credit", {u"a|120.50 DR", u"b|200.00 CR"}, "-120.50 | 200.00 | "},
        {"the same in German", {u"a|600,00 S", u"b|1.250,00 H"}, "-600.00 | 1250.00 | "},
        {"credits of a card", {u"a|45.20", u"b|500.00 CR", u"c|61.00"}, "45.20 | text | 61.00 | "},
        {"a page of them", {u"a|1,500.00 CR", u"b|79.95 CR"}, "text | text | "},
        {"tens of millions of rupees", {u"a|₹ 1.20 Cr", u"b|₹ 3.75 Cr"}, "text | text | "},
        {"small coins", {u"a|99¢", u"b|$4.50"}, "text | 4.50 | "},
        {"days of the week", {u"Do 19.12|7,50", u"Fr 20.12|8,00"}, "text | 7.50 | text | 8.00 | "},
    });
}

// A sign is taken over only if the page leaves one meaning for it; otherwise the cell stays text,
// since a wrong sign would spoil a sum unnoticed. Brackets are the main case: they mean a negative
// number, last year's figure, a share or the number of a column.
TEST(CellNumbers, HaveASignThatIsSure) {
    // "(950)" is -950 beside plain numbers. Next to "-650.0" it is text, as the page already has a
    // minus, unless a text says that brackets are negative. In a column of brackets,
    // (6,463,728.18) is negative beside 45.21, but text beside 7,463,728.18, which looks like the
    // same sum of another year. The dash of "–.90" stands for missing francs if "28.–" shows that
    // habit, ".52" makes "-.25" a true minus, and with "1.52" alone it could be either.
    Expect({
        {"a minus at the left edge", {u"a|-    4,500.25", u"b|-£    12.50", u"c|7.00"}, "-4500.25 | -12.50 | 7.00 | "},
        {"behind sums", {u"a|850,00-", u"b|2.450,00+", u"c|54,20-"}, "-850.00 | 2450.00 | -54.20 | "},
        {"credits of a card", {u"a|45,20", u"b|500,00+", u"c|23,10"}, "45.20 | text | 23.10 | "},
        {"marks at school", {u"Anna|2-", u"Ben|3+", u"Cem|1"}, "text | text | 1 | "},
        {"sizes", {u"100-|12", u"100-499|45", u"500+|7"}, "text | 12 | text | 45 | text | 7 | "},
        {"a dash for no francs", {u"a|–.90", u"b|1.10", u"c|28.–"}, "0.90 | 1.10 | 28 | "},
        {"no such dash", {u"a|-.25", u"b|.52"}, "-0.25 | 0.52 | "},
        {"either", {u"a|-.25", u"b|1.52"}, "text | 1.52 | "},
        {"brackets", {u"Sales|300", u"Cost|(950)", u"Net|$(650)"}, "300 | -950 | -650 | "},
        {"beside a minus", {u"Sales|300.5", u"Cost|(950.5)", u"Net|-650.0"}, "300.5 | text | -650.0 | "},
        {"last year's, in a row of their own",
         {u"Members|250", u"|(180)", u"Towns|85", u"|(79)"},
         "250 | text | 85 | text | "},
        {"what the text explains", {u"#Last year in brackets", u"Sales|300", u"Cost|(950)"}, "300 | text | "},
        {"what it only seems to explain", {u"#Büroklammern", u"Sales|300", u"Cost|(950)"}, "300 | -950 | "},
        {"what it says is negative",
         {u"#Figures in brackets are negative.", u"Sales|300.5", u"Cost|(950.5)", u"Net|-650.0"},
         "300.5 | -950.5 | -650.0 | "},
        {"beside a triangle, which is the minus in Japan",
         {u"会費|300|△50", u"特定資産|(120)|(30)"},
         "300 | -50 | text | text | "},
        {"not where a triangle is a mark", {u"#△ not audited", u"Sales|300.5", u"Cost|(950.5)"}, "300.5 | -950.5 | "},
        {"not by a triangle behind a price, which went up",
         {u"a|12.50 △", u"b|1,145.00 △", u"c|7.10"},
         "text | text | 7.10 | "},
        {"a minus that says something else",
         {u"#Last year in brackets, a minus is a loss", u"Sales|300", u"Cost|(950)"},
         "300 | text | "},
        {"a column of brackets", {u"Male|45|(52.3%)", u"Female|41|(47.7%)"}, "45 | text | 41 | text | "},
        {"a column of costs",
         {u"A|45.21|(6,463,728.18)", u"B|30.18|(1,605,700.47)"},
         "45.21 | -6463728.18 | 30.18 | -1605700.47 | "},
        {"last year's sums",
         {u"A|7,463,728.18|(6,463,728.18)", u"B|1,605.70|(1,705.47)"},
         "7463728.18 | text | 1605.70 | text | "},
        {"the numbers of columns", {u"Item|(1)|(2)", u"A|45|12"}, "text | text | 45 | 12 | "},
    });
}

// Three digits behind a single separator can be thousands or decimals: "12.400" is 12400 or 12.4.
// Such a cell becomes a number only if something else on the page decides it, and stays text if
// nothing does or if two witnesses contradict each other.
TEST(CellNumbers, HaveASeparatorWhoseMeaningIsProven) {
    // "3.25" shows that the point is for decimals, so "1,200" is 1200. With both "300.25" and
    // "300,25" it remains open. A plain 950 in a column speaks for whole numbers and makes
    // "48.217" 48217, but years, amounts to buy, notes and rows of a table above are no such
    // witness. Currencies help as well: several prices like "12.400 €" are whole euros, while
    // "1,789 €" beside "120 €" may be a price per litre and is left alone.
    Expect({
        {"by nothing", {u"a|12.400", u"b|1.850"}, "text | text | "},
        {"by other decimals", {u"a|1,200", u"b|3.25"}, "1200 | 3.25 | "},
        {"by two kinds of separators", {u"a|1.200", u"b|1.234,50"}, "1200 | 1234.50 | "},
        {"by both, which is neither", {u"a|1,200", u"b|300.25", u"c|300,25"}, "text | 300.25 | 300.25 | "},
        {"by another column", {u"Fuel|1,789 €|71,56 €"}, "1.789 | 71.56 | "},
        {"not by a section", {u"1.1|48.217", u"1.2|12.400"}, "1.1 | text | 1.2 | text | "},
        {"by a whole number",
         {u"1.1|a|48.217", u"1.10|b|950", u"1.11|c|1.020"},
         "text | 48217 | text | 950 | text | 1020 | "},
        {"by a whole number of another column",
         {u"a|48,217|1,210", u"b|950|2,200", u"c|1,020|1,100"},
         "48217 | 1210 | 950 | 2200 | 1020 | 1100 | "},
        {"not by years above them, or by how many were asked",
         {u"Years|5|10", u"Rate|5.125%|5.375%", u"Fee|1.245|1.312", u"N|45|44"},
         "5 | 10 | text | text | text | text | 45 | 44 | "},
        {"not by another table right above",
         {u"Item|Plan", u"Rent|52", u"Food|950", u"Wood|33", u"Item|5", u"Rate|7.125", u"Length|1.875"},
         "52 | 950 | 33 | 5 | text | text | "},
        {"not for a rate among them",
         {u"Years|30", u"Payments|12", u"Rate|5.125%", u"Fee|950", u"Days|14"},
         "30 | 12 | text | 950 | 14 | "},
        {"not by another table right above, which is indented",
         {u" Item|Plan", u" Rent|52", u" Food|950", u" Wood|33", u"Item|5", u"Rate|7.125", u"Length|1.875"},
         "52 | 950 | 33 | 5 | text | text | "},
        {"in rows that are alike",
         {u"Rent|12,400|paid", u"Food|8,250|paid", u"Wood|950|paid", u"Wine|1,050|paid"},
         "12400 | 8250 | 950 | 1050 | "},
        {"not by how many one has to buy",
         {u"Part|10|100|1,000", u"a|1,250|1,125|1,050"},
         "10 | 100 | text | text | text | text | "},
        {"not by two notes", {u"Sales|5,6|1,250", u"Cost|7|980"}, "5.6 | text | 7 | 980 | "},
        {"by a text", {u"#due: $4,321.00.", u"a|1,200"}, "1200 | "},
        {"a blank never stands before decimals", {u"a|12 400 €", u"b|9 850 €"}, "12400 | 9850 | "},
        {"cents that are none", {u"a|1.299,- €", u"b|CHF 1'250.–"}, "1299 | 1250 | "},
        {"the Indian way", {u"a|12,50,000", u"b|85,000"}, "1250000 | 85000 | "},
        {"whole euros", {u"a|12.400 €", u"b|148.000 €", u"c|36.500 €"}, "12400 | 148000 | 36500 | "},
        {"dollars", {u"a|$52,500", u"b|$7,450"}, "52500 | 7450 | "},
        {"a sign at the other side", {u"a|€12,400", u"b|EUR 12.400"}, "text | text | "},
        {"litres and gallons", {u"a|1,789 €", u"b|1,659 €", u"c|$3.459"}, "text | text | text | "},
        {"litres and tyres", {u"a|1,789 €", u"b|120 €", u"c|1,659 €", u"d|89 €"}, "text | 120 | text | 89 | "},
        {"euros in English", {u"a|€410", u"b|€620", u"c|€1,350", u"d|€1,150"}, "410 | 620 | 1350 | 1150 | "},
        {"what is traded", {u"a|€31.450", u"b|€98.125", u"c|€110.350"}, "text | text | text | "},
    });
    // Eleven cells that agree are not overturned by one that does not fit. ",291" would make the
    // comma a decimal one, and "4,2910" has four digits behind it. Only the odd cell becomes text,
    // and 950 and the last 4,291 are still read.
    std::vector<std::u16string> many(11, u"a|4,291");
    std::string expected;
    for (size_t i = 0; i < many.size(); ++i) expected += "4291 | ";
    for (const std::u16string misprint : {u"b|,291", u"b|4,2910"}) {
        std::vector<std::u16string> lines = many;
        // The 950 belongs to the case: it is the whole number that speaks for thousands.
        lines.insert(lines.end(), {misprint, u"c|950", u"d|4,291"});
        EXPECT_EQ(ReadAll(lines), expected + "text | 950 | 4291 | ");
    }
    // Here no whole number is present, so ".998" is not the odd one but the proof that all the
    // others are decimals, and 1.034 keeps its point.
    many.assign(11, u"a|1.034");
    many.emplace_back(u"b|.998");
    expected.clear();
    // Starts at 1 because the list has twelve entries by now and the last one is expected
    // separately.
    for (size_t i = 1; i < many.size(); ++i) expected += "1.034 | ";
    EXPECT_EQ(ReadAll(many), expected + "0.998 | ") << "nothing else says that this is a misprint";
}

// Groups of digits may also be names, which nobody adds up. A column is judged as a whole here, so
// one cell that can only be a name takes the others with it.
TEST(CellNumbers, AreNoNames) {
    // "+48 603 456 789" shows that "601 234 567" is a phone number as well, and "118 76", whose
    // second part is no group of three, does the same for "125 101". In 2.8, 2.9, 2.10 the part
    // behind the point counts on, which decimals do not. Among the addresses, 1.250 is still read
    // as a decimal, because 0.125 cannot have thousands. A date above or among sums stays text
    // without harming them, so 12.400 is 12400 beside 950.
    Expect({
        {"phone numbers", {u"a|601 234 567|5,50", u"b|602 345 678|6,50"}, "text | 5.50 | text | 6.50 | "},
        {"with the code of a country", {u"a|601 234 567", u"b|+48 603 456 789"}, "text | text | "},
        {"articles", {u"a|104.567.890", u"b|203.456.781"}, "text | text | "},
        {"addresses", {u"a|192.168.178.101|1.250", u"b|192.168.178.1|0.125"}, "text | 1.250 | text | 0.125 | "},
        {"two numbers in a cell", {u"a|118 76", u"b|125 101"}, "text | text | "},
        {"postcodes", {u"a|125 101", u"b|140 110"}, "text | text | "},
        {"days", {u"10.12|3,50", u"11.12|4,75"}, "text | 3.50 | text | 4.75 | "},
        {"sections", {u"2.8|5", u"2.9|12", u"2.10|48"}, "text | 5 | text | 12 | text | 48 | "},
        {"versions, the newest first", {u"2.10|5", u"2.9|12"}, "text | 5 | text | 12 | "},
        {"people", {u"a|3,677,472", u"b|1,563,290"}, "3677472 | 1563290 | "},
        {"a date above sums",
         {u"Item|31.12.2024", u"Cash|12.400", u"Bank|950", u"All|13.350"},
         "text | 12400 | 950 | 13350 | "},
        {"an account among sums", {u"Old|45.20", u"Account|8500 1234 5678", u"Due|97.95"}, "45.20 | text | 97.95 | "},
        {"a date among sums", {u"Day|12.05.2024", u"Sum|1.250,00 €", u"Tax|237,50 €"}, "text | 1250.00 | 237.50 | "},
    });
}

// A sum passes over them without a word.
TEST(CellNumbers, TextsAmongThemAreTold) {
    // Cells are named as in a spreadsheet, so the second row of the second column is B2. An empty
    // expectation means that no advice is given: a column without any number has nothing to add
    // up, and names, dates and dashes are not missed in a sum.
    const struct {
        const char* what;
        std::vector<std::u16string> lines;
        const char* expected;
    } cases[] = {
        {"one of many", {u"a|45.20", u"b|500.00 CR", u"c|61.00"}, "B2"},
        {"more than there are numbers, the first above them", {u"a|5.00 CR", u"b|45.20", u"c|7.00 CR"}, "B1 and B3"},
        {"with their words", {u"a|99.00", u"b|from 79.00", u"c|49.00"}, "B2"},
        {"a column without numbers", {u"Item|Sum", u"a|12.400", u"b|1.850"}, ""},
        {"names, dates and nothing", {u"a|A4", u"b|A3", u"c|12", u"d|15.01.2025", u"e|-"}, ""},
    };
    for (const auto& [what, lines, expected] : cases) {
        PageTextLayout page;
        for (const std::u16string_view line : lines) page.rows.push_back(RowOf(line, 0));
        LeftTexts texts;
        // The reader is made from the same page that is added, so both see the same rows and
        // tables.
        texts.AddPage(1, page, NumberReader(page));
        const std::string advice = base::EncodeUtf8(texts.Advice());
        // An expected text that is empty demands an empty advice. The search below cannot tell
        // that, since an empty text is found everywhere.
        EXPECT_EQ(advice.empty(), !*expected) << what << advice;
        EXPECT_NE(advice.find(expected), advice.npos) << what << advice;
    }
}
