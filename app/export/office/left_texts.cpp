/*
 * Finds cells that stay text in table columns that also hold numbers, and words a notice about
 * them. AddPage first sorts the cells of a page by table and column, and only then decides which
 * texts count, as that depends on how many numbers their column has. It names the first few and
 * just counts the others. Advice builds its sentence from both and joins neighbours of the same
 * page, so the cells of a page should be added together.
 */
#include "app/export/office/left_texts.h"

#include <algorithm>
#include <map>
#include <set>
#include <string_view>
#include <utility>

#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::exports {
namespace {

// "was 1,299.00", "65,00 € a night"
bool HasAmount(std::u16string_view text) {
    for (size_t start = 0, end = 0; start < text.size(); start = end + 1) {
        end = std::min(text.find(u' ', start), text.size());
        const std::optional<NumberCell> number = ParseNumberCell(text.substr(start, end - start));
        if (number && number->HasSeparators()) return true;
    }
    return false;
}

// The same, and "<0.5", "99¢", "1.50 M"
bool ShowsAmount(std::u16string_view text) {
    constexpr ptrdiff_t kLongestUnit = 3;
    constexpr std::u16string_view kDigits = u"0123456789";
    const size_t first = text.find_first_of(kDigits), last = text.find_last_of(kDigits);
    // "1.50 M" has one letter and is cut to "1.50", which is parsed; "12 apples" has six letters
    // and shows no amount. The cut also drops signs around the digits, such as "<".
    return HasAmount(text) || (first != text.npos && std::ranges::count_if(text, base::IsLetter) <= kLongestUnit &&
                               ParseNumberCell(text.substr(first, last - first + 1)));
}

}  // namespace

std::string ColumnLetters(int32_t column) {
    std::string letters;
    // No letter stands for zero, hence the minus one: column 26 starts as 27, which gives "A" and
    // leaves 1 for another "A", so "AA".
    for (int32_t rest = column + 1; rest > 0; rest = (rest - 1) / 26) {
        letters.insert(0, 1, static_cast<char>('A' + (rest - 1) % 26));
    }
    return letters;
}

void LeftTexts::AddPage(int32_t page, const PageTextLayout& layout, const NumberReader& numbers) {
    constexpr size_t kMostNamed = 6, kFew = 2;
    struct Text {
        std::string name;
        bool isNumber;  // and nothing else, as it is written
    };
    struct Column {
        size_t numbers = 0;
        std::vector<Text> texts = {};
    };
    std::map<std::pair<int32_t, int32_t>, Column> columns;  // by their table
    std::set<int32_t> begun;                                // tables below their headings
    for (size_t row = 0; row < layout.rows.size(); ++row) {
        const int32_t table = layout.rows[row].table;
        if (table < 0) continue;
        for (const PageTextCell& cell : layout.rows[row].cells) {
            // The first column is passed over entirely: a number in it does not begin the table
            // either.
            if (cell.column == 0) continue;
            Column& column = columns[{table, cell.column}];
            if (numbers.Read(layout.rows[row], cell)) {
                ++column.numbers;
                // Later cells of this same row already count as below the headings.
                begun.insert(table);
                continue;
            }
            const std::optional<NumberCell> number = ParseNumberCell(cell.text);
            const bool areParts =
                cell.isPart && (HasAmount(cell.text) || std::ranges::none_of(cell.text, base::IsLetter));
            // "(1)" may stand above a column.
            const bool isBegun = begun.contains(table);
            const bool isNumber = areParts || (number && (isBegun || !number->written.isInBrackets));
            if (isNumber || (isBegun && ShowsAmount(cell.text)))
                column.texts.push_back(
                    {ColumnLetters(cell.column) + base::FormatInt(static_cast<int64_t>(row) + 1), isNumber});
        }
    }
    for (auto& [place, column] : columns) {
        if (column.numbers == 0) continue;
        // Among few numbers "A4" is a name.
        if (column.numbers < std::max(kFew, column.texts.size()))
            std::erase_if(column.texts, [](const Text& text) { return !text.isNumber; });
        // With 3 numbers and 4 texts, only texts that are numbers as written are left here; with 3
        // and 3, all are.
        count_ += column.texts.size();
        for (const Text& text : column.texts) {
            if (cells_.size() < kMostNamed) cells_.push_back({page, text.name});
        }
    }
}

std::u16string LeftTexts::Advice() const {
    if (count_ == 0) return {};
    std::u16string text =
        u"Sums leave out what stays text among numbers, because the page does not say which number it is: ";
    for (size_t i = 0; i < cells_.size(); ++i) {
        // The last name is compared with count_, so it gets its "and" only where no cell goes
        // unnamed: "C5, C9 on page 1 and D2 on page 2." With eight cells, six are named and "and 2
        // more." ends the sentence.
        const bool isLast = i + 1 == count_, endsPage = i + 1 == cells_.size() || cells_[i + 1].page != cells_[i].page;
        text += (i == 0 ? u"" : isLast ? u" and " : u", ") + base::DecodeUtf8(cells_[i].name);
        if (endsPage) text += u" on page " + base::IntToWide(cells_[i].page);
    }
    const auto others = static_cast<int32_t>(count_ - cells_.size());
    return text + (others > 0 ? u" and " + base::IntToWide(others) + u" more." : u".");
}

}  // namespace rireriredor::exports
