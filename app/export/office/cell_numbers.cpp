#include "app/export/office/cell_numbers.h"

#include <algorithm>
#include <cstdlib>

#include "app/export/office/page_pictures.h"
#include "engine/api/imports.h"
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

// Where the votes leave no doubt. A page may quote another language.
char16_t WinnerOf(const int (&votes)[2], int most = 0) {
    if (votes[0] == votes[1] || std::min(votes[0], votes[1]) > most) return 0;
    return votes[0] > votes[1] ? u'.' : u',';
}

// "en-US" has "." before the decimals, "de" has ",".
char16_t PointOfLanguageCode(std::string_view code) {
    constexpr std::string_view kWithComma[] = {"af", "be", "bg", "bs", "ca", "cs", "da", "de", "el", "es", "et",
                                               "eu", "fi", "fr", "gl", "hr", "hu", "id", "is", "it", "ka", "kk",
                                               "lt", "lv", "mk", "nb", "nl", "nn", "no", "pl", "pt", "ro", "ru",
                                               "sk", "sl", "sq", "sr", "sv", "tr", "uk", "vi"};
    constexpr std::string_view kCountriesWithPoint[] = {"CH", "LI", "MX", "US", "PR", "GT",
                                                        "HN", "NI", "PA", "PE", "SV", "DO"};
    if (code.size() < 2) return 0;
    const size_t dash = code.find_last_of("-_");
    const std::string_view country = dash == code.npos ? "" : code.substr(dash + 1);
    return std::ranges::count(kWithComma, code.substr(0, 2)) && !std::ranges::count(kCountriesWithPoint, country)
               ? u','
               : u'.';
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

// "640,82" in a scan whose points mostly were read as such. "12.05" and "12,05" may be a day, or two numbers.
bool IsSumAlone(const WrittenNumber& number, const std::optional<DigitsReading>& only) {
    constexpr size_t kCents = 2, kLongestDay = 2;
    return only && only->decimals.size() == kCents &&
           (number.hasCurrency || number.sign != WrittenNumber::Sign::None || only->whole.size() > kLongestDay);
}

// "10" with a raised 6
bool IsPower(const WrittenNumber& number) {
    const bool isRaised = !number.behind.empty() && number.behind[0] != u'*' &&
                          !base::IsNumberBlank(number.behind[0]) &&
                          std::u16string_view(u"⁰¹²³⁴⁵⁶⁷⁸⁹").find(number.behind[0]) != std::u16string_view::npos;
    return isRaised && number.digits == u"10";
}

// Of a price such as "1.19 A", how long its number is. Receipts have a letter for its tax there. 0 for other texts.
size_t LengthOfTaxedPrice(std::u16string_view text) {
    constexpr size_t kCents = 3;
    if (text.empty() || text.back() < u'A' || text.back() > u'Z') return 0;
    size_t length = text.size() - 1;
    while (length > 0 && base::IsNumberBlank(text[length - 1])) --length;
    const bool hasCents = length > kCents && (text[length - kCents] == u'.' || text[length - kCents] == u',') &&
                          std::ranges::all_of(text.substr(length - kCents + 1, kCents - 1), base::IsDigit);
    return hasCents ? length : 0;
}

std::optional<WrittenNumber> ParseTaxedPrice(std::u16string_view text) {
    const size_t length = LengthOfTaxedPrice(text);
    std::optional<WrittenNumber> number = base::ParseWrittenNumber(text.substr(0, length));
    if (number) number->behind += text.substr(length);
    return number;
}

// "05  12  19  26" heads the columns of a plan, below its months.
bool AreDays(const PageTextRow& row) {
    constexpr ptrdiff_t kLeastDays = 3;
    ptrdiff_t days = 0, padded = 0;
    for (const PageTextCell& cell : row.cells) {
        if (!std::ranges::all_of(cell.text, base::IsDigit)) continue;
        if (cell.text.size() != 2) return false;
        ++days;
        padded += cell.text[0] == u'0';
    }
    return padded > 0 && days >= kLeastDays;
}

}  // namespace

void NumberHabits::Add(std::u16string_view text) {
    std::optional<WrittenNumber> number = base::ParseWrittenNumber(text);
    if (!number && (number = ParseTaxedPrice(text))) lettered += number->behind.size() == 1;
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
        // No price has three decimals.
        const bool hasComma = readings.comma->decimals.empty();
        if (readings.point->whole.front() != '0' && readings.comma->whole.front() != '0')
            ++(number->hasCurrency ? prices : wholes)[hasComma];
    } else if (!readings.point || !readings.comma) {
        constexpr size_t kCents = 2;
        const bool isPrice = number->hasCurrency && readings.Any()->decimals.size() == kCents;
        if (isPrice || IsCertain(*readings.Any())) ++certain[!readings.point];
        ++likely[!readings.point];
    }
}

// A number within a text counts when it leaves no doubt.
void NumberHabits::AddWordsOf(std::u16string_view text) {
    while (!text.empty()) {
        const size_t end = std::min(text.find(u' '), text.size());
        const std::u16string_view word = text.substr(0, end);
        text.remove_prefix(std::min(end + 1, text.size()));
        for (const size_t i : {0, 1}) words[i] += std::ranges::count(kCommonWords[i], word) > 0;
        const std::optional<WrittenNumber> number =
            base::ParseWrittenNumber(word.substr(0, word.find_last_not_of(u".,;:") + 1));
        const Readings readings(number ? number->digits : std::u16string());
        if (readings.Any() && !(readings.point && readings.comma) && IsCertain(*readings.Any()))
            ++certain[!readings.point];
    }
}

const NumberHabits& DocumentNumbers::Habits() const {
    if (!habits_) {
        habits_.emplace();
        ForEachPage(document_, {.withText = true, .mostPages = mostPages_}, {}, [&](const ExportedPage& page) {
            for (const PageTextRow& row : page.text.rows) {
                for (const PageTextCell& cell : row.cells) habits_->Add(cell.text);
            }
            return true;
        });
    }
    return *habits_;
}

char16_t DocumentNumbers::PointOfLanguage() const {
    return PointOfLanguageCode(tavro::pdfImportLanguage(document_));
}

NumberReader::NumberReader(const PageTextLayout& page, std::span<PageTextLayout* const> around,
                           const DocumentNumbers* document)
    : document_(document) {
    for (const PageTextLayout* other : around) {
        for (const PageTextRow& row : other->rows) {
            for (const PageTextCell& cell : row.cells) page_.Add(cell.text);
        }
    }
    for (const PageTextRow& row : page.rows) {
        const bool areDays = AreDays(row);
        for (const PageTextCell& cell : row.cells) {
            const auto [column, isFirst] = columns_.try_emplace({row.table, cell.column});
            column->second.all.Add(cell.text);
            if (areDays) {
                column->second.below = {};
            } else if (!isFirst) {
                column->second.below.Add(cell.text);
            }
            tables_[row.table].Add(cell.text);
            if (around.empty()) page_.Add(cell.text);
        }
    }
}

char16_t NumberReader::DecimalPointOf(const NumberHabits& column, int32_t table, bool isUnclear) const {
    constexpr int kFewWords = 1, kLeastWholes = 3;
    const NumberHabits& inTable = tables_.at(table);
    const NumberHabits* document = isUnclear && document_ ? nullptr : &page_;
    for (const auto votes : {&NumberHabits::certain, &NumberHabits::likely}) {
        for (const NumberHabits* habits : {&column, &inTable, &page_}) {
            if (const char16_t point = WinnerOf(habits->*votes)) return point;
        }
        if (!document) document = &document_->Habits();
        constexpr int kFew = 5;  // of a hundred
        const auto& all = document->*votes;
        if (const char16_t point = WinnerOf(all, kFew * std::max(all[0], all[1]) / 100)) return point;
    }
    if (const char16_t point = WinnerOf(document->prices)) return point;
    const int(&words)[2] = document->words;
    const char16_t ofWords = std::abs(words[0] - words[1]) > kFewWords ? (words[0] > words[1] ? u'.' : u',') : u'\0';
    const char16_t ofCode = isUnclear && document_ ? document_->PointOfLanguage() : u'\0';
    if (ofWords && (!ofCode || ofCode == ofWords)) return ofWords;
    if (ofCode && !ofWords) return ofCode;
    // Decimals would hardly be three each time.
    const char16_t ofWholes =
        document->wholes[0] + document->wholes[1] < kLeastWholes ? u'\0' : WinnerOf(document->wholes);
    return ofWholes ? ofWholes : ofWords;
}

// "(1)  (2)  (3)" above numbers.
bool NumberReader::CountsColumns(const PageTextRow& row) const {
    int last = -1, counted = 0;
    for (const PageTextCell& cell : row.cells) {
        const std::optional<WrittenNumber> number = base::ParseWrittenNumber(cell.text);
        if (!number || !number->isInBrackets) continue;
        int value = 0;
        for (const char16_t unit : number->digits) {
            if (!base::IsDigit(unit) || value > kMostColumns) return false;
            value = 10 * value + (unit - u'0');
        }
        if (last >= 0 && value != last + 1) return false;
        last = value;
        ++counted;
    }
    return counted > 1;
}

std::optional<CellNumber> NumberReader::Read(const PageTextRow& row, const PageTextCell& cell) const {
    const auto& [column, below] = columns_.at({row.table, cell.column});
    std::optional<WrittenNumber> number = base::ParseWrittenNumber(cell.text);
    // "10.25A" above "10.25B" are names.
    if (!number && column.numbers > std::max(column.lettered, 1)) number = ParseTaxedPrice(cell.text);
    if (!number) return {};
    const Readings readings(number->digits);
    const char16_t point = DecimalPointOf(column, row.table, readings.Differ());
    if (readings.Differ() && !point) return {};
    const std::optional<DigitsReading>& wanted = point == u'.'   ? readings.point
                                                 : point == u',' ? readings.comma
                                                                 : readings.Any();
    const std::optional<DigitsReading>& reading =
        wanted || !IsSumAlone(*number, readings.Any()) ? wanted : readings.Any();
    if (!reading) return {};
    const bool hasSeparators = reading->groups || !reading->decimals.empty();
    const bool isDressed = number->isPercent || number->hasCurrency || (reading->groups && !reading->decimals.empty());
    if (!isDressed && column.codes >= column.numbers && below.codes >= below.numbers) return {};
    if (IsPower(*number) && column.powers == column.numbers) return {};
    if (reading->groupedByBlanks && reading->decimals.empty() && column.groupedByBlanks < 2 &&
        page_.groupedByBlanks < 2)
        return {};
    if (number->isInBrackets && !hasSeparators && !number->isPercent &&
        ((!column.plain && !page_.inBrackets) || CountsColumns(row)))
        return {};
    return CellNumber{ValueOf(*number, *reading), FormatOf(*number, *reading)};
}

int64_t NumberFormats::IndexOf(const std::string& format) {
    const auto place = std::ranges::find(formats_, format);
    const int64_t index = place - formats_.begin() + 1;
    if (place == formats_.end()) formats_.push_back(format);
    return index;
}

}  // namespace rireriredor::exports
