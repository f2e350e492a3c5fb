/*
 * Takes a written number apart in two steps. ParseWrittenNumber cuts the text at its first and
 * last digit and lets one AroundDigits walk over both sides, which fills in the WrittenNumber and
 * gives up at the first thing it does not know. ReadDigits then checks the digits for one given
 * decimal point, because "1.234" can be read with either. WithOtherSign works on the text around
 * the digits alone and shares the tables of currencies, minuses and sides with the parser.
 */
#include "platform/base/written_numbers.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "platform/base/text.h"

namespace base {
namespace {

constexpr size_t kMostDigits = 15;  // that a spreadsheet keeps
constexpr std::u16string_view kBlanks = u" \t\u00A0\u2002\u2003\u2004\u2005\u2006\u2007\u2008\u2009\u200A\u202F";
// Japanese accounts have "△" in front of a number for a minus. Behind a price it says that this went up.
constexpr std::u16string_view kMinuses = u"-\u2010\u2011\u2012\u2013\u2212\u25B3", kApostrophes = u"'’‘ʼ´`′";

// The first that fits is taken, so a longer name has to stand before its own beginning: with "Fr"
// before "Fr." the point would be left over, and with "Kč" before "Kčs" the "s".
constexpr std::u16string_view kCurrencies[] = {
    u"US$", u"HK$", u"NZ$", u"AU$", u"CA$", u"A$", u"C$", u"R$", u"S$", u"$", u"€", u"£", u"¥", u"\uFFE5", u"円", u"₹",
    u"₽", u"₺", u"₩", u"₪", u"₴", u"₦", u"฿", u"₫", u"₱", u"¢", u"SFr.", u"sFr.", u"Fr.", u"Fr", u"Rs.", u"Rs",
    u"Kčs", u"Kč", u"kr.", u"kr", u"Kr.", u"Kr", u"zł", u"Ft", u"lei", u"лв.", u"руб.", u"Eur", u"Euro", u"AED", u"ARS",
    u"AUD", u"BGN", u"BRL", u"CAD", u"CHF", u"CLP", u"CNY", u"COP", u"CZK", u"DKK", u"EGP", u"EUR", u"GBP", u"HKD",
    u"HRK", u"HUF", u"IDR", u"ILS", u"INR", u"ISK", u"JPY", u"KRW", u"MAD", u"MXN", u"MYR", u"NGN", u"NOK", u"NZD",
    u"PHP", u"PKR", u"PLN", u"RON", u"RSD", u"RUB", u"SAR", u"SEK", u"SGD", u"THB", u"TRY", u"TWD", u"UAH", u"USD",
    u"VND", u"ZAR", u"S/.", u"S/",
    // From before the euro
    u"DM", u"DEM", u"ATS", u"BEF", u"ESP", u"FRF", u"ITL", u"NLG"};

// What tells a debit from a credit behind a sum. The first of a pair is taken off. A balance that is not overdrawn
// ("OD") has nothing there.
constexpr std::u16string_view kDebits[][2] = {
    {u"S", u"H"}, {u"DR", u"CR"}, {u"Dr.", u"Cr."}, {u"Dr", u"Cr"}, {u"OD", u""}};

bool IsOneOf(std::u16string_view set, char16_t unit) {
    return set.find(unit) != std::u16string_view::npos;
}

// "*" and "¹" behind a number lead to a footnote.
bool IsMark(char16_t unit) {
    return IsOneOf(u"*†‡§¹²³⁰", unit) || (unit >= 0x2074 && unit <= 0x2079);
}

// The length of the currency that the text begins with, or 0. A letter behind the name rules it
// out only when the name itself ends in a plain letter, so "€" may be followed by anything.
size_t CurrencyAt(std::u16string_view text) {
    const auto found = std::ranges::find_if(kCurrencies, [&](std::u16string_view name) {
        if (!text.starts_with(name)) return false;
        // "EUR" does not begin "EURO".
        return text.size() == name.size() ||
               !IsOneOf(u"abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZč", text[name.size()]) ||
               name.back() < u'A' || name.back() > u'z';
    });
    return found == std::end(kCurrencies) ? 0 : found->size();
}

// The sign for debit or credit that the text begins with, and the other of its pair.
std::pair<std::u16string_view, std::u16string_view> SideAt(std::u16string_view text) {
    // A side counts only at the end of the text or before a blank: "S *" begins with one, "SEK"
    // does not. The empty partner of "OD" is never found, but is given back as the other of the
    // pair.
    for (const auto& pair : kDebits) {
        for (const size_t i : {0, 1}) {
            const std::u16string_view side = pair[i];
            if (!side.empty() && text.starts_with(side) &&
                (text.size() == side.size() || IsOneOf(kBlanks, text[side.size()])))
                return {side, pair[1 - i]};
        }
    }
    return {};
}

// Walks over what stands on one side of the digits.
class AroundDigits {
  public:
    // One object has to read both sides, the front first: a bracket that opens there is closed
    // behind, and signs and currencies are counted over both.
    AroundDigits(WrittenNumber& number, bool hasCents) : number_(number), hasCents_(hasCents) {}

    bool Read(std::u16string_view text, bool isBefore) {
        constexpr std::u16string_view kBoxes = u"☐☑☒";  // to tick; several stand for digits to fill in
        // Each turn takes one unit unless a branch sets a greater length. Signs, currencies,
        // percent signs and boxes may come once in all, so "-5-" and "€ 5 €" fail.
        for (size_t length = 0; !text.empty(); text.remove_prefix(length)) {
            length = 1;
            const char16_t unit = text.front();
            if (IsOneOf(kBlanks, unit)) continue;
            if (IsOneOf(kBoxes, unit)) {
                if (std::exchange(hasBox_, true)) return false;
            } else if (unit == (isBefore ? u'(' : u')') && (isBefore || isOpen_)) {
                // A second "(" finds isOpen_ set already and fails. A ")" gets here only while a
                // bracket is open.
                if (std::exchange(isOpen_, isBefore) == isBefore) return false;
                number_.isInBrackets = true;
            } else if (unit == u'+' || (IsOneOf(kMinuses, unit) && (isBefore || unit != u'△'))) {
                if (number_.sign != WrittenNumber::Sign::None) return false;
                number_.sign = unit == u'+' ? WrittenNumber::Sign::Plus : WrittenNumber::Sign::Minus;
                number_.isSignBehind = !isBefore;
            } else if (const size_t currency = CurrencyAt(text)) {
                if (!number_.currency.empty()) return false;
                number_.currency = text.substr(0, currency);
                // True for "(€ 5)", but not for "€ (5)" or "(5) €", where no bracket is open at
                // the currency.
                number_.isCurrencyInBrackets = isOpen_;
                length = currency;
            } else if (isBefore) {
                // Percent signs, sides, missing cents and marks are known only behind the digits.
                return false;
            } else if (unit == u'%') {
                if (std::exchange(number_.isPercent, true)) return false;
            } else if (const size_t side = TakeSide(text)) {
                length = side;
            } else if (const size_t round = RoundAt(text)) {
                // The comma comes first and takes its dashes along, so the one in "12,-" is never
                // seen as a minus.
                length = round;
            } else if (IsMark(unit) || (unit == u')' && !number_.note.empty())) {
                // A ")" that closes no bracket belongs to the mark before it: "12*)" has the note
                // "*)".
                number_.note += unit;
            } else {
                return false;
            }
        }
        return true;
    }
    // Brackets stand for a sign themselves, so "(-5)" is turned away, as is "(5" for want of its
    // end.
    bool IsClosed() const { return !isOpen_ && !(number_.isInBrackets && number_.sign != WrittenNumber::Sign::None); }

  private:
    // "S" and "H" may be sizes, but not behind cents.
    size_t TakeSide(std::u16string_view text) {
        // "600,00 S" has a side. For "600 S" this gives 0, no later branch takes the "S", and Read
        // fails.
        const std::u16string_view side = SideAt(text).first;
        if (!hasCents_ || side.empty() || !number_.side.empty()) return 0;
        number_.side = side;
        return side.size();
    }

    // "12,-" and "5.--" have no cents.
    static size_t RoundAt(std::u16string_view text) {
        if (text.size() < 2 || !IsOneOf(u",.", text[0])) return 0;
        size_t end = 1;
        while (end < text.size() && end < 3 && IsOneOf(u"-–—", text[end])) ++end;
        // A comma or point without a dash is not enough, so "12," is no number.
        return end > 1 ? end : 0;
    }

    WrittenNumber& number_;
    bool hasCents_, isOpen_ = false, hasBox_ = false;
};

// A point or comma third from the end, with something before it: "600,00" has cents, "1.5" and
// ",50" have none.
bool HasCents(std::u16string_view digits) {
    const size_t length = digits.size();
    return length > 3 && IsOneOf(u".,", digits[length - 3]) && IsDigit(digits[length - 2]);
}

}  // namespace

bool IsNumberBlank(char16_t unit) {
    return IsOneOf(kBlanks, unit);
}

std::u16string_view TrimmedNumber(std::u16string_view text) {
    while (!text.empty() && IsOneOf(kBlanks, text.front())) text.remove_prefix(1);
    while (!text.empty() && IsOneOf(kBlanks, text.back())) text.remove_suffix(1);
    return text;
}

bool IsCurrency(std::u16string_view text) {
    // CurrencyAt gives 0 for an empty text too, which would equal its size.
    return !text.empty() && CurrencyAt(text) == text.size();
}

std::optional<WrittenNumber> ParseWrittenNumber(std::u16string_view text) {
    constexpr size_t kLongest = 60;
    text = TrimmedNumber(text);
    const auto firstDigit = static_cast<size_t>(std::ranges::find_if(text, IsDigit) - text.begin());
    if (firstDigit == text.size() || text.size() > kLongest) return {};
    const size_t end = text.find_last_of(u"0123456789") + 1;
    // The point of "Fr.5" is none of its decimals.
    const bool hasPoint = firstDigit > 0 && IsOneOf(u".,", text[firstDigit - 1]);
    // The point is first left to what stands in front, then to the digits. "Fr.5" succeeds at once
    // with "5"; ".5" fails with "." in front and succeeds as ".5". Each try needs a new
    // WrittenNumber, since a failed Read leaves it half filled.
    for (const size_t start : {firstDigit, firstDigit - hasPoint}) {
        WrittenNumber number{.digits = std::u16string(text.substr(start, end - start)),
                             .before = std::u16string(text.substr(0, start)),
                             .behind = std::u16string(text.substr(end))};
        AroundDigits around(number, HasCents(number.digits));
        if (!around.Read(number.before, true) || !around.Read(number.behind, false) || !around.IsClosed()) continue;
        return number;
    }
    return {};
}

std::u16string WithOtherSign(std::u16string_view around, bool isBefore) {
    std::u16string other;
    for (size_t i = 0; i < around.size(); ++i) {
        const std::u16string_view rest = around.substr(i);
        // Currencies are copied whole, or the last letter of "ILS" would be taken for a side and
        // become "H".
        if (const size_t currency = CurrencyAt(rest)) {
            other += rest.substr(0, currency);
            i += currency - 1;
            continue;
        }
        // Sides are swapped only behind the number, "DR" for "CR"; "OD" just goes. Minuses and
        // brackets are left out, and a plus becomes a minus.
        const auto [side, otherSide] = isBefore ? std::pair<std::u16string_view, std::u16string_view>() : SideAt(rest);
        if (!side.empty()) {
            other += otherSide;
            i += side.size() - 1;
        } else if (rest[0] == u'+') {
            other += u'-';
        } else if (!IsOneOf(kMinuses, rest[0]) && rest[0] != u'(' && rest[0] != u')') {
            other += rest[0];
        }
    }
    return other;
}

std::optional<DigitsReading> ReadDigits(std::u16string_view digits, char16_t decimalPoint) {
    constexpr size_t kThousand = 3, kLakh = 2;
    DigitsReading reading;
    const size_t point = digits.find(decimalPoint);
    const std::u16string_view whole = digits.substr(0, point);
    // Without a point this is empty. A second point is no digit and ends the reading, so "1.2.3"
    // fails.
    for (const char16_t unit : digits.substr(point == digits.npos ? digits.size() : point + 1)) {
        if (!IsDigit(unit)) return {};
        reading.decimals += static_cast<char>(unit);
    }
    char16_t separator = 0;
    // One count for each run of digits: "1,234,567" gives 1, 3, 3.
    std::vector<size_t> groups(1);  // how long they are
    for (const char16_t unit : whole) {
        if (IsDigit(unit)) {
            reading.whole += static_cast<char>(unit);
            ++groups.back();
            continue;
        }
        // Blanks of different widths count as one kind, and so do the apostrophes. Two kinds in
        // one number, as in "1,234 567", fail.
        const char16_t kind = IsOneOf(kBlanks, unit) ? u' ' : IsOneOf(kApostrophes, unit) ? u'\'' : unit;
        const bool separates = kind == u' ' || kind == u'\'' || kind == (decimalPoint == u'.' ? u',' : u'.');
        if (!separates || (separator && separator != kind)) return {};
        separator = kind;
        groups.push_back(0);
    }
    reading.groups = groups.size() - 1;
    if (separator) {
        const auto are = [&](size_t length) {
            // Looks only at the groups between the first and the last. There are at least two once
            // a separator was found, which keeps this range valid.
            return std::all_of(groups.begin() + 1, groups.end() - 1, [=](size_t group) { return group == length; });
        };
        // "12,34,567" has the groups 2, 2, 3 and passes; "123,45,678" fails, as its first is too
        // long.
        const bool isIndian = separator == u',' && are(kLakh) && groups[0] <= kLakh;
        if (groups[0] < 1 || groups[0] > kThousand || groups.back() != kThousand || !(are(kThousand) || isIndian))
            return {};
    }
    reading.separator = separator;
    // "007" is a name, and so is what has more digits than a number keeps.
    if (reading.whole.size() > 1 && reading.whole.front() == '0') return {};
    if (reading.whole.empty() && reading.decimals.empty()) return {};
    const std::string kept = reading.whole + reading.decimals;
    // Zeros in front do not count: 0.00012 is kept as "000012" and has two digits. For nothing but
    // zeros the search finds no place, and the smaller value makes the count 0.
    if (kept.size() - std::min(kept.find_first_not_of('0'), kept.size()) > kMostDigits) return {};
    return reading;
}

}  // namespace base
