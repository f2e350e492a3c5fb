#include "app/export/office/cell_numbers.h"

#include <algorithm>
#include <cstdlib>

#include "platform/base/text.h"
#include "platform/base/written_numbers.h"

namespace rireriredor::exports {
namespace {

using base::DigitsReading, base::WrittenNumber;

struct Readings {
    std::optional<DigitsReading> point, comma;  // by what stands before the decimals

    explicit Readings(std::u16string_view digits)
        : point(base::ReadDigits(digits, u'.')), comma(base::ReadDigits(digits, u',')) {}

    bool Differ() const { return point && comma && point->decimals != comma->decimals; }
    const std::optional<DigitsReading>& Any() const { return point ? point : comma; }
};

// Each as often as it is said on every page: of languages with "." before the decimals, and with ",".
constexpr std::u16string_view kCommonWords[2][12] = {
    {u"the", u"of", u"and", u"for", u"to", u"from", u"with", u"by", u"is", u"at", u"year", u"other"},
    {u"der", u"und", u"für", u"von", u"aus", u"des", u"les", u"et", u"por", u"los", u"di", u"het"}};

// A language says it when the numbers don't.
char16_t PointOfLanguage(const PageTextLayout& page) {
    constexpr int kFewWords = 1;
    int votes[2] = {};
    for (const PageTextRow& row : page.rows) {
        for (const PageTextCell& cell : row.cells) {
            for (std::u16string_view rest = cell.text; !rest.empty();) {
                const size_t end = std::min(rest.find(u' '), rest.size());
                for (const size_t i : {0, 1}) {
                    votes[i] += std::ranges::find(kCommonWords[i], rest.substr(0, end)) != std::end(kCommonWords[i]);
                }
                rest.remove_prefix(std::min(end + 1, rest.size()));
            }
        }
    }
    if (std::abs(votes[0] - votes[1]) <= kFewWords) return 0;
    return votes[0] > votes[1] ? u'.' : u',';
}

// "$" and the like are quoted, but a quoted per cent sign would not be one.
std::string Shown(std::u16string_view around) {
    std::string format;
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

std::string FormatOf(const WrittenNumber& number, const DigitsReading& reading) {
    std::string digits = reading.groups ? "#,##0" : reading.whole.empty() ? "#" : "0";
    if (!reading.decimals.empty()) digits += '.' + std::string(reading.decimals.size(), '0');
    const std::string shown = Shown(number.before) + digits + Shown(number.behind);
    if (number.sign == WrittenNumber::Sign::None) return shown;
    const std::string other =
        Shown(base::WithOtherSign(number.before, true)) + digits + Shown(base::WithOtherSign(number.behind, false));
    if (number.sign == WrittenNumber::Sign::Plus) return shown + ';' + other;
    return shown == '-' + other ? other : other + ';' + shown;
}

std::string ValueOf(const WrittenNumber& number, const DigitsReading& reading) {
    constexpr size_t kHundredth = 2;
    std::string whole = reading.whole, decimals = reading.decimals;
    if (number.isPercent) {
        whole.insert(0, whole.size() < kHundredth ? kHundredth - whole.size() : 0, '0');
        decimals.insert(0, whole.substr(whole.size() - kHundredth));
        whole.resize(whole.size() - kHundredth);
        decimals.erase(decimals.find_last_not_of('0') + 1);
    }
    return (number.sign == WrittenNumber::Sign::Minus ? "-" : "") + (whole.empty() ? "0" : whole) +
           (decimals.empty() ? "" : '.' + decimals);
}

// "3.2" may be a section and "12.05" a day; "1,200.75" and "1,200,300" are numbers.
bool IsCertain(const DigitsReading& reading) {
    return !reading.groupedByBlanks && (reading.groups > 1 || (reading.groups == 1 && !reading.decimals.empty()));
}

// "10" with a raised 6
bool IsPower(const WrittenNumber& number) {
    const bool isRaised = !number.behind.empty() && number.behind[0] != u'*' &&
                          !base::IsNumberBlank(number.behind[0]) &&
                          std::u16string_view(u"⁰¹²³⁴⁵⁶⁷⁸⁹").find(number.behind[0]) != std::u16string_view::npos;
    return isRaised && number.digits == u"10";
}

}  // namespace

void NumberReader::Habits::Add(std::u16string_view text) {
    const std::optional<WrittenNumber> number = base::ParseWrittenNumber(text);
    const Readings readings(number ? number->digits : std::u16string());
    if (!readings.Any()) {
        // Such as versions and phone numbers; a time can't be taken for a number.
        codes += text.find_first_of(u"0123456789") != text.npos &&
                 text.find_first_not_of(u"0123456789.,+ \u00A0") == text.npos;
        AddWordsOf(text);
        return;
    }
    ++numbers;
    plain += !number->isInBrackets;
    powers += IsPower(*number);
    inBrackets += number->isInBrackets && (readings.Any()->groups || !readings.Any()->decimals.empty());
    // "1 200" may be two numbers, unless there are more of its kind.
    const bool isClear = readings.Any()->groups > 1 || !readings.Any()->decimals.empty();
    if (readings.Any()->groupedByBlanks) groupedByBlanks += isClear ? 2 : 1;
    if (readings.Differ()) {
        thousands += readings.point->whole.front() != '0' && readings.comma->whole.front() != '0';
    } else if (!readings.point || !readings.comma) {
        if (IsCertain(*readings.Any())) ++certain[!readings.point];
        ++likely[!readings.point];
    }
}

// A number within a text counts when it leaves no doubt.
void NumberReader::Habits::AddWordsOf(std::u16string_view text) {
    while (!text.empty()) {
        const size_t end = std::min(text.find(u' '), text.size());
        const std::u16string_view word = text.substr(0, end);
        text.remove_prefix(std::min(end + 1, text.size()));
        const std::optional<WrittenNumber> number =
            base::ParseWrittenNumber(word.substr(0, word.find_last_not_of(u".,;:") + 1));
        const Readings readings(number ? number->digits : std::u16string());
        if (readings.Any() && !(readings.point && readings.comma) && IsCertain(*readings.Any()))
            ++certain[!readings.point];
    }
}

char16_t NumberReader::Habits::DecimalPoint() const {
    for (const auto* votes : {certain, likely}) {
        if (votes[0] && votes[1]) return 0;
        if (votes[0] || votes[1]) return votes[0] ? u'.' : u',';
    }
    return 0;
}

NumberReader::NumberReader(const PageTextLayout& page, std::span<PageTextLayout* const> around)
    : pointOfLanguage_(PointOfLanguage(around.empty() ? page : *around[0])) {
    for (const PageTextLayout* other : around) {
        for (const PageTextRow& row : other->rows) {
            for (const PageTextCell& cell : row.cells) page_.Add(cell.text);
        }
    }
    for (const PageTextRow& row : page.rows) {
        for (const PageTextCell& cell : row.cells) {
            columns_[{row.table, cell.column}].Add(cell.text);
            tables_[row.table].Add(cell.text);
            if (around.empty()) page_.Add(cell.text);
        }
    }
}

char16_t NumberReader::DecimalPointOf(const Habits& column, int32_t table) const {
    for (const Habits* habits : {&column, &tables_.at(table), &page_}) {
        if (const char16_t point = habits->DecimalPoint()) return point;
    }
    return pointOfLanguage_;
}

std::optional<CellNumber> NumberReader::Read(const PageTextRow& row, const PageTextCell& cell) const {
    const std::optional<WrittenNumber> number = base::ParseWrittenNumber(cell.text);
    if (!number) return {};
    const Readings readings(number->digits);
    const Habits& column = columns_.at({row.table, cell.column});
    const char16_t point = DecimalPointOf(column, row.table);
    if (readings.Differ() && !point) return {};
    const std::optional<DigitsReading>& reading = point == u'.'   ? readings.point
                                                  : point == u',' ? readings.comma
                                                                  : readings.Any();
    if (!reading) return {};
    const bool hasSeparators = reading->groups || !reading->decimals.empty();
    const bool isDressed = number->isPercent || number->hasCurrency || (reading->groups && !reading->decimals.empty());
    if (!isDressed && column.codes >= column.numbers) return {};
    if (IsPower(*number) && column.powers == column.numbers) return {};
    if (reading->groupedByBlanks && reading->decimals.empty() && column.groupedByBlanks < 2 &&
        page_.groupedByBlanks < 2)
        return {};
    if (number->isInBrackets && !hasSeparators && !number->isPercent && !column.plain && !page_.inBrackets) return {};
    return CellNumber{ValueOf(*number, *reading), FormatOf(*number, *reading)};
}

int64_t NumberFormats::IndexOf(const std::string& format) {
    const auto place = std::ranges::find(formats_, format);
    const int64_t index = place - formats_.begin() + 1;
    if (place == formats_.end()) formats_.push_back(format);
    return index;
}

}  // namespace rireriredor::exports
