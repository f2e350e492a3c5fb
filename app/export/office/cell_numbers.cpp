#include "app/export/office/cell_numbers.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>

#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::exports {
namespace {

constexpr size_t kMostDigits = 15;  // that a spreadsheet keeps
constexpr std::u16string_view kCurrencies = u"$€£¥", kMinuses = u"-−–", kBlanks = u" \u00A0\u2009\u202F";

bool IsDigit(char16_t unit) {
    return unit >= u'0' && unit <= u'9';
}
bool IsOneOf(std::u16string_view set, char16_t unit) {
    return set.find(unit) != std::u16string_view::npos;
}

// A text without the signs around its digits.
struct NumberText {
    std::u16string_view digits;     // with what separates them
    std::u16string before, behind;  // currency and per cent signs with their blanks
    bool isNegative = false, isPositive = false, hasMinusBehind = false, isInBrackets = false;
    bool IsPercent() const { return behind.ends_with(u'%'); }
};

class TextTaker {
  public:
    explicit TextTaker(std::u16string_view text) : rest(text) {}

    bool Front(std::u16string_view set) { return Take(set, rest.empty() ? u'\0' : rest.front(), true); }
    bool Back(std::u16string_view set) { return Take(set, rest.empty() ? u'\0' : rest.back(), false); }

    std::u16string_view rest;

  private:
    bool Take(std::u16string_view set, char16_t unit, bool front) {
        if (unit == 0 || !IsOneOf(set, unit)) return false;
        front ? rest.remove_prefix(1) : rest.remove_suffix(1);
        return true;
    }
};

std::optional<NumberText> Undressed(std::u16string_view text) {
    NumberText number;
    TextTaker taker(text);
    while (taker.Front(kBlanks)) {
    }
    while (taker.Back(kBlanks)) {
    }
    number.isInBrackets = taker.rest.size() > 2 && taker.rest.front() == u'(' && taker.rest.back() == u')';
    if (number.isInBrackets) taker.rest = taker.rest.substr(1, taker.rest.size() - 2);
    number.isNegative = number.isInBrackets || taker.Front(kMinuses);
    if (!taker.rest.empty() && IsOneOf(kCurrencies, taker.rest.front())) {
        number.before = taker.rest.front();
        taker.rest.remove_prefix(1);
        if (taker.Front(kBlanks)) number.before += u' ';
    }
    if (!number.isNegative) number.isNegative = taker.Front(kMinuses);
    if (!number.isNegative) number.isPositive = taker.Front(u"+");
    if (!number.isNegative && !number.isPositive) number.isNegative = number.hasMinusBehind = taker.Back(kMinuses);
    if (!taker.rest.empty() && IsOneOf(u"%€£$", taker.rest.back()) && number.before.empty()) {
        number.behind = taker.rest.back();
        taker.rest.remove_suffix(1);
        if (taker.Back(kBlanks)) number.behind.insert(0, 1, u' ');
    }
    number.digits = taker.rest;
    const bool isNumber = !number.digits.empty() && IsDigit(number.digits.back());
    return isNumber ? std::optional(number) : std::nullopt;
}

// Digits with one meaning of their separators.
struct Reading {
    std::string whole, decimals;
    size_t groups = 0;  // of three behind the first
    bool groupedByBlanks = false;
};

std::optional<Reading> ReadDigits(std::u16string_view digits, char16_t decimalPoint) {
    Reading reading;
    const size_t point = digits.find(decimalPoint);
    std::u16string_view whole = digits.substr(0, point);
    if (point != digits.npos) reading.decimals = base::EncodeUtf8(digits.substr(point + 1));
    if (!std::ranges::all_of(reading.decimals, [](char c) { return c >= '0' && c <= '9'; })) return {};
    char16_t separator = 0;
    size_t length = 0;  // of the group that is being read
    for (const char16_t unit : whole) {
        if (IsDigit(unit)) {
            reading.whole += static_cast<char>(unit);
            ++length;
            continue;
        }
        const char16_t kind = IsOneOf(kBlanks, unit) ? u' ' : unit;
        const bool separates =
            kind == u' ' || kind == u'\'' || kind == u'’' || kind == (decimalPoint == u'.' ? u',' : u'.');
        const bool isComplete = separator ? length == 3 : length >= 1 && length <= 3;
        if (!separates || !isComplete || (separator && separator != kind)) return {};
        separator = kind;
        length = 0;
        ++reading.groups;
    }
    if (separator && (length != 3 || reading.whole.front() == '0')) return {};
    reading.groupedByBlanks = separator == u' ';
    // "007" is a name, and so is what has more digits than a number keeps.
    if (reading.whole.size() > 1 && reading.whole.front() == '0') return {};
    if (reading.whole.empty() && reading.decimals.empty()) return {};
    if (reading.whole.size() + reading.decimals.size() > kMostDigits) return {};
    return reading;
}

struct Readings {
    std::optional<Reading> point, comma;  // by what stands before the decimals

    explicit Readings(std::u16string_view digits) : point(ReadDigits(digits, u'.')), comma(ReadDigits(digits, u',')) {}

    bool Differ() const { return point && comma && point->decimals != comma->decimals; }
    // What only one of them can read; 0 when both or none can.
    char16_t DecimalPoint() const { return point && !comma ? u'.' : comma && !point ? u',' : u'\0'; }
};

// Each as often as it is said on every page: of languages with "." before the decimals, and with ",".
constexpr std::u16string_view kCommonWords[2][12] = {
    {u"the", u"of", u"and", u"for", u"to", u"from", u"with", u"by", u"is", u"at", u"year", u"other"},
    {u"der", u"und", u"für", u"von", u"aus", u"des", u"les", u"et", u"por", u"los", u"di", u"het"}};

// What a page says about how it writes its numbers.
struct Votes {
    int certain[2] = {}, likely[2] = {}, words[2] = {};  // for "." and ","

    void AddWord(std::u16string_view word) {
        for (const size_t i : {0, 1}) words[i] += std::ranges::find(kCommonWords[i], word) != std::end(kCommonWords[i]);
    }

    void Add(const Readings& readings, bool isNumberAlone) {
        const char16_t point = readings.DecimalPoint();
        if (!point) return;
        const Reading& reading = point == u'.' ? *readings.point : *readings.comma;
        // "3.2" may be a section and "12.05" a day; "1,200.75" and "1,200,300" are numbers.
        const bool isCertain = reading.groups > 1 || (reading.groups == 1 && !reading.decimals.empty());
        if (isCertain && !reading.groupedByBlanks) ++certain[point == u','];
        if (isNumberAlone) ++likely[point == u','];
    }
    char16_t Decide() const {
        for (const auto* votes : {certain, likely}) {
            if (votes[0] && votes[1]) return 0;
            if (votes[0] || votes[1]) return votes[0] ? u'.' : u',';
        }
        // An annual report may have nothing but thousands, "48,217" and "45,903".
        constexpr int kFewWords = 1;
        if (std::abs(words[0] - words[1]) <= kFewWords) return 0;
        return words[0] > words[1] ? u'.' : u',';
    }
};

std::string Quoted(std::u16string_view text) {
    return text.empty() ? "" : '"' + base::EncodeUtf8(text) + '"';
}

std::string FormatOf(const NumberText& text, const Reading& reading) {
    std::string format = reading.groups ? "#,##0" : reading.whole.empty() ? "#" : "0";
    if (!reading.decimals.empty()) format += '.' + std::string(reading.decimals.size(), '0');
    format = Quoted(text.before) + format;
    format += text.IsPercent() ? base::EncodeUtf8(text.behind) : Quoted(text.behind);
    if (text.isInBrackets) return format + ";(" + format + ')';
    if (text.hasMinusBehind) return format + ';' + format + '-';
    return text.isPositive ? '+' + format + ";-" + format : format;
}

}  // namespace

NumberReader::NumberReader(const PageTextLayout& page) {
    Votes votes;
    for (const PageTextRow& row : page.rows) {
        for (const PageTextCell& cell : row.cells) {
            if (const std::optional<NumberText> number = Undressed(cell.text)) {
                const Readings readings(number->digits);
                votes.Add(readings, true);
                const std::optional<Reading>& reading = readings.point ? readings.point : readings.comma;
                if (!reading) continue;
                const bool hasSeparators = reading->groups || !reading->decimals.empty();
                groupsByBlanks_ |= reading->groupedByBlanks && (reading->groups > 1 || !reading->decimals.empty());
                hasLossesInBrackets_ |= number->isInBrackets && hasSeparators;
                continue;
            }
            std::u16string_view rest = cell.text;
            while (!rest.empty()) {
                const size_t end = std::min(rest.find(u' '), rest.size());
                const std::u16string_view word = rest.substr(0, end);
                const std::optional<NumberText> number = Undressed(word.substr(0, word.find_last_not_of(u".,;:") + 1));
                if (number) votes.Add(Readings(number->digits), false);
                votes.AddWord(word);
                rest.remove_prefix(std::min(end + 1, rest.size()));
            }
        }
    }
    decimalPoint_ = votes.Decide();
}

std::optional<CellNumber> NumberReader::Read(std::u16string_view text) const {
    const std::optional<NumberText> number = Undressed(text);
    if (!number) return {};
    const Readings readings(number->digits);
    if (readings.Differ() && !decimalPoint_) return {};
    const std::optional<Reading>& reading = decimalPoint_ == u'.'   ? readings.point
                                            : decimalPoint_ == u',' ? readings.comma
                                            : readings.point        ? readings.point
                                                                    : readings.comma;
    if (!reading) return {};
    const bool hasSeparators = reading->groups || !reading->decimals.empty();
    if (reading->groupedByBlanks && reading->decimals.empty() && !groupsByBlanks_) return {};
    if (number->isInBrackets && !hasSeparators && !hasLossesInBrackets_) return {};

    CellNumber result{.value = number->isNegative ? "-" : "", .format = FormatOf(*number, *reading)};
    result.value += (reading->whole.empty() ? "0" : reading->whole);
    if (!reading->decimals.empty()) result.value += '.' + reading->decimals;
    if (number->IsPercent()) {
        double value = 0;
        std::from_chars(result.value.data(), result.value.data() + result.value.size(), value);
        result.value = base::FormatShortest(value / 100);
    }
    return result;
}

int64_t NumberFormats::IndexOf(const std::string& format) {
    const auto place = std::ranges::find(formats_, format);
    const int64_t index = place - formats_.begin() + 1;
    if (place == formats_.end()) formats_.push_back(format);
    return index;
}

}  // namespace rireriredor::exports
