/*
 * Turns the text of table cells into numbers for a workbook, each with a value and a format that
 * shows it as the page does. PageNumbers sorts a page's rows into tables and columns, NumberHabits
 * gathers what the pages say about separators and brackets, and NumberReader weighs both when Read
 * is asked about a cell. Read gives nothing where the sign or a separator stays in doubt, and the
 * cell remains a text. For lists that go on over several pages, ShareCodes belongs before Read,
 * since it changes what their columns take for codes.
 */
#include "app/export/office/cell_numbers.h"

#include <algorithm>
#include <iterator>
#include <set>
#include <tuple>
#include <utility>

#include "app/export/office/page_pictures.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::exports {
namespace {

using base::DigitsReading, base::WrittenNumber;
using Sign = WrittenNumber::Sign;
using Meaning = SeparatorProof::Meaning;

// ---- How a number is written down

// "$" and the like are quoted, but a quoted per cent sign would not be one.
std::string Shown(std::u16string_view around) {
    std::string format;
    // Other characters collect here until a sign or the end comes, so "(€" gives a bare bracket
    // and then a quoted "€". Blanks alone need no quotes. The minus sign U+2212 and the dashes
    // from U+2010 to U+2013 all become "-".
    std::u16string quoted;
    const auto endQuote = [&] {
        const bool isBlank = quoted.find_first_not_of(u' ') == quoted.npos;
        if (!quoted.empty()) format += isBlank ? base::EncodeUtf8(quoted) : '"' + base::EncodeUtf8(quoted) + '"';
        quoted.clear();
    };
    for (const char16_t unit : around) {
        const bool isMinus = unit == 0x2212 || (unit >= 0x2010 && unit <= 0x2013);
        if (isMinus || std::u16string_view(u"+-()%").find(unit) != std::u16string_view::npos) {
            endQuote();
            format += isMinus ? '-' : static_cast<char>(unit);
        } else {
            quoted += base::IsNumberBlank(unit) ? u' ' : unit;
        }
    }
    endQuote();
    return format;
}

std::string FormatOf(const WrittenNumber& number, const DigitsReading& reading, Sign sign) {
    std::string digits = reading.groups ? "#,##0" : reading.whole.empty() ? "#" : "0";
    if (!reading.decimals.empty()) digits += '.' + std::string(reading.decimals.size(), '0');
    const std::string shown = Shown(number.before) + digits + Shown(number.behind);
    if (sign == Sign::None) return shown;
    const std::string other =
        Shown(base::WithOtherSign(number.before, true)) + digits + Shown(base::WithOtherSign(number.behind, false));
    if (sign == Sign::Plus) return shown + ';' + other;
    // The positive section has to come first, so a negative number puts its own form second, as in
    // "0.00;(0.00)". Where the two differ by a leading minus alone, the positive one will do: a
    // spreadsheet then adds the minus itself.
    return shown == '-' + other ? other : other + ';' + shown;
}

std::string ValueOf(const WrittenNumber& number, const DigitsReading& reading, Sign sign) {
    constexpr size_t kHundredth = 2;
    std::string whole = reading.whole, decimals = reading.decimals;
    if (number.isPercent) {
        // Moves the point two places by shifting digits, so that nothing is rounded. For 5.25 %
        // the whole part "5" is padded to "05", the decimals become "0525" and the whole part
        // empty, which gives "0.0525". For 100 % the decimals "00" are stripped to nothing, and
        // "1" is left.
        whole.insert(0, whole.size() < kHundredth ? kHundredth - whole.size() : 0, '0');
        decimals.insert(0, whole.substr(whole.size() - kHundredth));
        whole.resize(whole.size() - kHundredth);
        decimals.erase(decimals.find_last_not_of('0') + 1);
    }
    return (sign == Sign::Minus ? "-" : "") + (whole.empty() ? "0" : whole) + (decimals.empty() ? "" : '.' + decimals);
}

// ---- Rows

bool HasDigits(std::u16string_view text) {
    return std::ranges::any_of(text, base::IsDigit);
}

// A text, a date, or "(1)" above the first column.
bool IsHeading(const PageTextCell& cell) {
    constexpr size_t kLongestCount = 4;
    const std::u16string_view text = cell.text;
    const bool isCount = text.starts_with(u'(') && text.size() <= kLongestCount;
    return !HasDigits(text) || isCount || IsDate(text) ||
           (std::ranges::any_of(text, base::IsLetter) && !ParseNumberCell(text));
}

bool HasNumber(const PageTextRow& row) {
    return std::ranges::any_of(row.cells, [](const auto& cell) { return ParseNumberCell(cell.text).has_value(); });
}

// The words of a table's first row, but for those that the next one has, too.
class Heading {
  public:
    // Whether a row has some of them. The rows come from the top.
    bool Repeats(const PageTextRow& row) {
        // The count needs every row of the table: the first one fills words_, the second takes out
        // what both have, and only from the third on can a row repeat the heading.
        ++rows_;
        bool repeats = false;
        for (const PageTextCell& cell : row.cells) {
            const std::u16string_view text = base::TrimmedNumber(cell.text);  // the first column may be indented
            if (rows_ == 1 && std::ranges::any_of(text, base::IsLetter)) words_.insert(text);
            if (rows_ == 2) words_.erase(text);
            repeats |= rows_ > 2 && words_.contains(text);
        }
        return repeats;
    }

  private:
    // Views and not copies: the text they point to must outlive this object.
    std::set<std::u16string_view> words_;
    size_t rows_ = 0;
};

// Brackets alone say something about the row above them.
bool HasMoreThanBrackets(const PageTextRow& row) {
    return std::ranges::any_of(row.cells, [](const PageTextCell& cell) {
        const std::optional<NumberCell> number = ParseNumberCell(cell.text);
        return number ? !number->written.isInBrackets : std::ranges::any_of(cell.text, base::IsLetterOrDigit);
    });
}

// "(1)  (2)  (3)" above numbers
bool CountsColumns(const PageTextRow& row) {
    int64_t last = 0, counted = 0;
    for (const PageTextCell& cell : row.cells) {
        const std::optional<NumberCell> number = ParseNumberCell(cell.text);
        if (!number || !number->written.isInBrackets) continue;
        const std::string& digits = number->Any().whole;
        // Three digits at most also keep std::stoll from overflowing.
        if (number->HasSeparators() || digits.size() > 3) return false;
        const int64_t value = std::stoll(digits);
        // The run may begin anywhere, but has to rise by one: "(4)  (5)  (6)" counts three, while
        // "(12)  (14)" fails at the second. One number alone is no run.
        if (counted++ > 0 && value != last + 1) return false;
        last = value;
    }
    return counted > 1;
}

}  // namespace

// ---- Pages and documents

PageNumbers::PageNumbers(const PageTextLayout& page) {
    // Rows wait here until their table begins a new part or the page ends, and then go to AddPart
    // together.
    std::map<int32_t, std::vector<const PageTextRow*>> parts;  // of tables, below their headings
    // Repeats has to count every row, so it stands before beginsPart in the condition below:
    // behind it, || would skip some calls.
    std::map<int32_t, Heading> headings;
    for (const PageTextRow& row : page.rows) {
        // Another table may follow without any white between them.
        if (headings[row.table].Repeats(row) || row.beginsPart) AddPart(std::exchange(parts[row.table], {}));
        // Headings stand only at the top of a part. Once one row of a part is kept, all that
        // follow are kept, too, even if they hold nothing but text.
        const bool mayBeHeading = row.table >= 0 && parts[row.table].empty();
        if (!mayBeHeading || !std::ranges::all_of(row.cells, IsHeading)) {
            parts[row.table].push_back(&row);
        } else if (row.cells.size() > 1) {
            // A lower heading row replaces what a higher one left for the same column; a row with
            // a single cell, such as a title, sets nothing.
            for (const PageTextCell& cell : row.cells) headings_[{row.table, cell.column}] = cell.text;
        }
    }
    for (const auto& [table, rows] : parts) AddPart(rows);
}

void PageNumbers::AddPart(const std::vector<const PageTextRow*>& rows) {
    if (rows.empty()) return;
    std::map<int32_t, NumberColumn>& columns = tables_[rows[0]->table];
    lists_[rows[0]->table] = rows[0]->list;
    for (auto& [index, column] : columns) column.BeginPart();
    // Rows without a number are left out, lest a line of text above or below pass for the first or
    // the last. A single row with numbers is both.
    std::vector<const PageTextRow*> numbers;
    std::ranges::copy_if(rows, std::back_inserter(numbers), [](const auto* row) { return HasNumber(*row); });
    for (const PageTextRow* row : rows) {
        // The first and the last numbers may say for how many years, or how many were asked.
        const bool isInside = row->table >= 0 && !numbers.empty() && row != numbers.front() && row != numbers.back();
        for (const PageTextCell& cell : row->cells) {
            if (!cell.isPart) columns[cell.column].Add(cell, isInside);
        }
    }
}

const NumberColumn& PageNumbers::ColumnOf(const PageTextRow& row, const PageTextCell& cell) const {
    // An unknown table or column gives this shared empty one, so callers need no check.
    static const NumberColumn kNone;
    const auto table = tables_.find(row.table);
    if (table == tables_.end()) return kNone;
    const auto column = table->second.find(cell.column);
    return column == table->second.end() ? kNone : column->second;
}

SeparatorProof PageNumbers::BesideColumn(const PageTextRow& row, const PageTextCell& cell, ProofOf proof) const {
    SeparatorProof result;
    const auto table = tables_.find(row.table);
    if (table == tables_.end()) return result;
    for (const auto& [index, column] : table->second) {
        if (index != cell.column) result.Add(proof(column.Separators()));
    }
    return result;
}

void NumberHabits::Add(const PageTextLayout& page, const PageNumbers& numbers) {
    for (const auto& [table, columns] : numbers.tables_) {
        // Beside sums without brackets they may be those of last year.
        const bool hasPlainSums =
            std::ranges::any_of(columns, [](const auto& column) { return column.second.HasPlainSums(); });
        for (const auto& [index, column] : columns) {
            separators.Add(column.Separators().ForOtherColumns());
            separators.Add(column.Separators().ByWholeNumbers());
            // Plain numbers in the same column are enough for its sums in brackets to count;
            // without them, one column with plain sums rules them out.
            hasSumsInBrackets |= column.HasSumsInBrackets() && (column.HasPlainNumbers() || !hasPlainSums);
        }
    }
    for (const PageTextRow& row : page.rows) {
        for (const PageTextCell& cell : row.cells) AddText(cell.text);
    }
}

void NumberHabits::AddText(std::u16string_view text) {
    constexpr std::u16string_view kBrackets[] = {
        u"brackets", u"parenth",  u" klammer", u"(klammer", u"eingeklammer", u"parentes", u"parênt",
        u"parént",   u"parantez", u"haakjes",  u"nawias",   u"závor",        u"скобк",    u"скоби",
        u"дужк",     u"zárójel",  u"sulku",    u"suluis",   u"zagrad",       u"括号",     u"括弧",
        u"カッコ",   u"괄호",     u"סוגריים",  u"أقواس",    u"قوسين",        u"()",       u"( )"};
    // Where that is the minus, they tell a part of the sum above.
    explainsBrackets |= text.starts_with(u'△') && ParseNumberCell(text);
    if (std::ranges::none_of(text, base::IsLetter)) return;
    constexpr std::u16string_view kNegative[] = {u"negativ", u"négativ", u"negatív", u"negatief", u"minus",
                                                 u"ujemn",   u"отрицат", u"від'ємн", u"负",       u"マイナス"};
    const std::u16string folded = u' ' + base::Folded(text);  // "Klammern", and not "Büroklammern"
    // "Last year in brackets, a minus is a loss" says two things.
    for (size_t start = 0, end = 0; start < folded.size(); start = end + 1) {
        // Each clause is judged alone. In the example above, the first has a word for brackets and
        // none for negative, so it sets explainsBrackets; the second does not mention brackets and
        // sets nothing. "Brackets are negative" would set areBracketsNegative.
        end = std::min(folded.find_first_of(u".,;:，。、；：", start), folded.size());
        const std::u16string_view part = std::u16string_view(folded).substr(start, end - start);
        const auto isIn = [&](std::u16string_view word) { return part.find(word) != part.npos; };
        if (std::ranges::any_of(kBrackets, isIn))
            (std::ranges::any_of(kNegative, isIn) ? areBracketsNegative : explainsBrackets) = true;
    }
    // A number within a text counts when it leaves no doubt.
    for (size_t start = 0, end = 0; start < text.size(); start = end + 1) {
        end = std::min(text.find(u' ', start), text.size());
        std::u16string_view word = text.substr(start, end - start);
        // Cuts off the end of a sentence: "1,234.56." becomes "1,234.56". If there is nothing but
        // punctuation, npos + 1 is 0, and the empty word is dropped below for want of digits.
        word = word.substr(0, word.find_last_not_of(u".,;:") + 1);
        if (!HasDigits(word)) continue;
        const std::optional<NumberCell> number = ParseNumberCell(word);
        if (!number || number->UnclearSeparator() || number->Any().decimals.empty()) continue;
        // Decimals alone prove too little, as "3.14" may be a section: it takes a group of
        // thousands, as in "1,234.56", or a currency.
        if (number->Any().groups > 0 || !number->written.currency.empty()) separators.AddClear(*number);
    }
}

const NumberHabits& DocumentNumbers::Habits() const {
    if (isComplete_) return habits_;
    ForEachPage(document_, {.withText = true, .mostPages = mostPages_}, {}, [&](const ExportedPage& page) {
        habits_.Add(page.text, PageNumbers(page.text));
        return true;
    });
    isComplete_ = true;
    return habits_;
}

// ---- One number

NumberReader::NumberReader(const PageTextLayout& page, const DocumentNumbers* document)
    : page_(page), document_(document) {
    habits_.Add(page, page_);
}

void NumberReader::ShareCodes(std::span<NumberReader> pages) {
    // By list, column, and what stands above it: on the next page another table may have columns of the same widths.
    std::map<std::tuple<int32_t, int32_t, std::u16string>, ListCodes> codes;
    const auto forEachColumn = [&](const auto& take) {
        // Starts empty in each pass, so that both build the same keys for codes. A page without a
        // heading of its own uses the last one seen for that list and column, so the pages must
        // come in their order.
        std::map<std::pair<int32_t, int32_t>, std::u16string> headings;  // which not all pages repeat
        for (NumberReader& reader : pages) {
            for (auto& [table, columns] : reader.page_.tables_) {
                const int32_t list = reader.page_.lists_[table];
                if (list < 0) continue;
                for (auto& [index, column] : columns) {
                    std::u16string& heading = headings[{list, index}];
                    const auto own = reader.page_.headings_.find({table, index});
                    if (own != reader.page_.headings_.end()) heading = own->second;
                    take(column.Names(), codes[{list, index, heading}], index == 0);
                }
            }
        }
    };
    // Two passes, since a later page may hold the sure codes that an earlier one needs.
    forEachColumn([](ColumnNames& names, ListCodes& all, bool isFirst) { all.Add(names.SureCodes(isFirst)); });
    forEachColumn([](ColumnNames& names, const ListCodes& all, bool) { names.SetCodes(all); });
}

const NumberHabits& NumberReader::Habits() const {
    if (document_ && !hasAsked_) {
        const NumberHabits& all = document_->Habits();
        habits_.separators.Add(all.separators);
        habits_.explainsBrackets |= all.explainsBrackets;
        habits_.areBracketsNegative |= all.areBracketsNegative;
        habits_.hasSumsInBrackets |= all.hasSumsInBrackets;
        hasAsked_ = true;
    }
    return habits_;
}

std::optional<CellNumber> NumberReader::Read(const PageTextRow& row, const PageTextCell& cell) const {
    const std::optional<NumberCell> number = ParseNumberCell(cell.text);
    const NumberColumn& column = page_.ColumnOf(row, cell);
    if (!number || cell.isPart || !column.IsNumber(*number)) return {};
    // Brackets overrule the sign that the column suggests: such a cell is either negative or a
    // text, but never a positive number.
    std::optional<Sign> sign = column.Signs().Of(*number);
    if (number->written.isInBrackets)
        sign = AreBracketsMinus(*number, row, column) ? std::optional(Sign::Minus) : std::nullopt;
    const std::optional<DigitsReading> digits = sign ? DigitsOf(*number, row, cell) : std::nullopt;
    if (!digits) return {};
    return CellNumber{ValueOf(number->written, *digits, *sign), FormatOf(number->written, *digits, *sign)};
}

std::optional<DigitsReading> NumberReader::DigitsOf(const NumberCell& number, const PageTextRow& row,
                                                    const PageTextCell& cell) const {
    const NumberColumn& column = page_.ColumnOf(row, cell);
    if (const char16_t separator = number.UnclearSeparator()) {
        const Meaning meaning = MeaningOf(separator, column.Separators().ByClearNumbers(), row, cell);
        if (meaning != Meaning::Thousands && meaning != Meaning::Decimals) return {};
        // With number.point the point is the decimal mark, with number.comma the comma. For
        // "1.234" and a point that means Thousands, the test is false == true and the comma
        // reading, 1234, is taken; with Decimals it is false == false, and the point reading gives
        // 1.234.
        return (separator == u',') == (meaning == Meaning::Thousands) ? number.point : number.comma;
    }
    const bool isSure = number.IsClear() && !number.IsPair() && !column.Separators().IsMisprint(number);
    if (number.Any().decimals.empty() || isSure) return number.Any();
    // "1.1" may be a section, and "10.12" a day, where decimals have a comma.
    const SeparatorProof ofColumn = column.Separators().ForOtherColumns();
    // The decimal mark is looked up as if it were in doubt: where nearby numbers such as
    // "1.234,56" use the point for thousands, "10.12" can hardly have decimals and stays a text.
    const bool isName = MeaningOf(number.point ? u'.' : u',', ofColumn, row, cell) == Meaning::Thousands;
    return isName ? std::nullopt : std::optional(number.Any());
}

// The nearest numbers that say something decide.
Meaning NumberReader::MeaningOf(char16_t separator, const SeparatorProof& ofColumn, const PageTextRow& row,
                                const PageTextCell& cell) const {
    const ColumnSeparators& column = page_.ColumnOf(row, cell).Separators();
    SeparatorProof near = page_.BesideColumn(row, cell, [](const auto& other) { return other.ForOtherColumns(); });
    near.Add(column.ByWholeNumbers());
    const SeparatorProof beside =
        page_.BesideColumn(row, cell, [](const auto& other) { return other.ByWholeNumbers(); });
    // The first proof that is not Open ends the search, even if later ones say otherwise.
    for (const SeparatorProof& proof : {ofColumn, near, beside}) {
        if (const Meaning meaning = proof.Of(separator); meaning != Meaning::Open) return meaning;
    }
    // A loop of its own, because making this list calls Habits, which may have to read the
    // document's pages: that cost is due only when the table itself is silent.
    for (const SeparatorProof& proof : {Habits().separators, column.ByCurrency()}) {
        if (const Meaning meaning = proof.Of(separator); meaning != Meaning::Open) return meaning;
    }
    return column.ByDoubtfulNumbers().Of(separator);
}

bool NumberReader::AreBracketsMinus(const NumberCell& number, const PageTextRow& row,
                                    const NumberColumn& column) const {
    // The order of these tests matters. A currency within the brackets means minus whatever the
    // text explains, and an explanation outweighs words that call brackets negative. Without any
    // words, brackets are a minus only in a column that has no minus sign, and only beside plain
    // numbers or where sums in brackets were found.
    if (!HasMoreThanBrackets(row) || CountsColumns(row)) return false;
    if (number.written.isCurrencyInBrackets) return true;
    if (Habits().explainsBrackets) return false;
    return Habits().areBracketsNegative ||
           (!column.Signs().HasMinus() && (column.HasPlainNumbers() || Habits().hasSumsInBrackets));
}

int64_t NumberFormats::IndexOf(const std::string& format) {
    const auto place = std::ranges::find(formats_, format);
    // Worked out before push_back, which may invalidate place. For a new format, the distance to
    // the end plus one is the index that it is about to get: 3 after two others.
    const int64_t index = place - formats_.begin() + 1;
    if (place == formats_.end()) formats_.push_back(format);
    return index;
}

}  // namespace rireriredor::exports
