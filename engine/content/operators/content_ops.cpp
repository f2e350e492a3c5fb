/*
 * Turns the bytes of a content stream into a flat list of operations with typed operands, and
 * turns operands and inline images back into document objects. ParseContentOps moves the text into
 * a PsrContent and runs one ContentParser over it. The parser gathers operands on a stack,
 * pending_, until a keyword arrives; AddOperation then moves them into the memory of the content.
 * Names and strings that need no decoding remain views into the text, so the text must stay
 * unchanged while operands are in use. Inline images take a path of their own, because their
 * sample bytes are not tokens.
 */
#include "engine/content/operators/content_ops.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>

#include "engine/cos/number_format.h"

namespace tavro {

namespace {

// Value and Container call each other, so this bounds the use of the stack, and with it the
// recursion of OperandToObject and ExpandNames over the finished operands.
constexpr int kMaxDepth = 100;  // of arrays and dictionaries in each other

struct OperatorRow {
    PsrOperator op;
    std::string_view keyword;
};

// Fill has two rows, and OperatorKeyword takes the first match, so "f" has to stay before "F". The
// rows also feed kOperatorHash.
constexpr OperatorRow kOperators[] = {
    {PsrOperator::Save, "q"},
    {PsrOperator::Restore, "Q"},
    {PsrOperator::Concat, "cm"},
    {PsrOperator::LineWidth, "w"},
    {PsrOperator::LineCap, "J"},
    {PsrOperator::LineJoin, "j"},
    {PsrOperator::MiterLimit, "M"},
    {PsrOperator::Dash, "d"},
    {PsrOperator::RenderingIntent, "ri"},
    {PsrOperator::Flatness, "i"},
    {PsrOperator::ExtGState, "gs"},
    {PsrOperator::MoveTo, "m"},
    {PsrOperator::LineTo, "l"},
    {PsrOperator::CurveTo, "c"},
    {PsrOperator::CurveToV, "v"},
    {PsrOperator::CurveToY, "y"},
    {PsrOperator::ClosePath, "h"},
    {PsrOperator::Rectangle, "re"},
    {PsrOperator::Stroke, "S"},
    {PsrOperator::CloseStroke, "s"},
    {PsrOperator::Fill, "f"},
    {PsrOperator::Fill, "F"},
    {PsrOperator::FillEvenOdd, "f*"},
    {PsrOperator::FillStroke, "B"},
    {PsrOperator::FillStrokeEvenOdd, "B*"},
    {PsrOperator::CloseFillStroke, "b"},
    {PsrOperator::CloseFillStrokeEvenOdd, "b*"},
    {PsrOperator::EndPath, "n"},
    {PsrOperator::Clip, "W"},
    {PsrOperator::ClipEvenOdd, "W*"},
    {PsrOperator::StrokeColorSpace, "CS"},
    {PsrOperator::FillColorSpace, "cs"},
    {PsrOperator::StrokeColor, "SC"},
    {PsrOperator::StrokeColorN, "SCN"},
    {PsrOperator::FillColor, "sc"},
    {PsrOperator::FillColorN, "scn"},
    {PsrOperator::StrokeGray, "G"},
    {PsrOperator::FillGray, "g"},
    {PsrOperator::StrokeRgb, "RG"},
    {PsrOperator::FillRgb, "rg"},
    {PsrOperator::StrokeCmyk, "K"},
    {PsrOperator::FillCmyk, "k"},
    {PsrOperator::BeginText, "BT"},
    {PsrOperator::EndText, "ET"},
    {PsrOperator::CharSpacing, "Tc"},
    {PsrOperator::WordSpacing, "Tw"},
    {PsrOperator::HorizontalScaling, "Tz"},
    {PsrOperator::Leading, "TL"},
    {PsrOperator::Font, "Tf"},
    {PsrOperator::TextRenderMode, "Tr"},
    {PsrOperator::TextRise, "Ts"},
    {PsrOperator::MoveText, "Td"},
    {PsrOperator::MoveTextSetLeading, "TD"},
    {PsrOperator::TextMatrix, "Tm"},
    {PsrOperator::NextLine, "T*"},
    {PsrOperator::ShowText, "Tj"},
    {PsrOperator::ShowTextArray, "TJ"},
    {PsrOperator::NextLineShow, "'"},
    {PsrOperator::NextLineShowSpaced, "\""},
    {PsrOperator::Type3Width, "d0"},
    {PsrOperator::Type3WidthBox, "d1"},
    {PsrOperator::Shading, "sh"},
    {PsrOperator::XObject, "Do"},
    {PsrOperator::MarkPoint, "MP"},
    {PsrOperator::MarkPointProperties, "DP"},
    {PsrOperator::BeginMarked, "BMC"},
    {PsrOperator::BeginMarkedProperties, "BDC"},
    {PsrOperator::EndMarked, "EMC"},
    {PsrOperator::BeginCompat, "BX"},
    {PsrOperator::EndCompat, "EX"},
};

// Keywords have up to three bytes; three of them packed into a number find their operator in a small hash table.
constexpr uint32_t PackKeyword(std::string_view keyword) {
    // The first byte ends up highest: "cm" gives 0x636D.
    uint32_t packed = 0;
    for (char c : keyword) packed = packed << 8 | static_cast<uint8_t>(c);
    return packed;
}
constexpr size_t HashSlot(uint32_t packed) {
    // The 32-bit product wraps, and dropping 23 bits leaves its top 9. That gives a slot from 0 to
    // 511, so the shift and the 512 rows of kOperatorHash must change together.
    return (packed * 2654435761u) >> 23;
}

// A packed value of 0 marks an empty row. No keyword can have it, since a zero byte is a blank and
// ends the word.
struct HashRow {
    uint32_t packed = 0;
    PsrOperator op = PsrOperator::Unknown;
};

// A keyword whose slot is taken moves on to the next free one, wrapping from 511 to 0, and
// FindOperator probes in the same order. Some rows must stay empty, as they are what ends the
// search for an unknown word.
constexpr auto kOperatorHash = [] {
    std::array<HashRow, 512> table{};
    for (const OperatorRow& row : kOperators) {
        const uint32_t packed = PackKeyword(row.keyword);
        size_t slot = HashSlot(packed);
        while (table[slot].packed) slot = (slot + 1) % table.size();
        table[slot] = {packed, row.op};
    }
    return table;
}();

PsrOperator FindOperator(std::string_view keyword) {
    if (keyword.size() > 3) return PsrOperator::Unknown;
    const uint32_t packed = PackKeyword(keyword);
    for (size_t slot = HashSlot(packed); kOperatorHash[slot].packed; slot = (slot + 1) % kOperatorHash.size()) {
        if (kOperatorHash[slot].packed == packed) return kOperatorHash[slot].op;
    }
    return PsrOperator::Unknown;
}

enum CharClass : uint8_t { kRegular, kSpace, kDelimiter };

// kRegular is 0, so every byte not named here is regular, those above 127 included. ClassOf casts
// to an unsigned byte, as such a char could otherwise be a negative index.
constexpr auto kCharClasses = [] {
    std::array<CharClass, 256> table{};
    for (int c : {0, 9, 10, 12, 13, 32}) table[static_cast<size_t>(c)] = kSpace;
    for (char c : std::string_view("()<>[]{}/%")) table[static_cast<uint8_t>(c)] = kDelimiter;
    return table;
}();

CharClass ClassOf(char c) {
    return kCharClasses[static_cast<uint8_t>(c)];
}
bool IsDigit(char c) {
    return c >= '0' && c <= '9';
}

// Content lies in memory and holds millions of small tokens, so it is cut here without a copy of any of them.
class ContentParser {
  public:
    // Offsets in operations and operands are 32 bits wide, so nothing beyond UINT32_MAX bytes is
    // parsed.
    explicit ContentParser(PsrContent& content)
        : content_(content), text_(content.text.data()), size_(std::min<size_t>(content.text.size(), UINT32_MAX)) {
        pending_.reserve(64);
        // More than most pages need, but memory that is not touched costs nothing, and growing leaves copies behind.
        content.ops.reserve(std::min<size_t>(size_ / 6, 1 << 22));
    }

    void Run() {
        while (SkipBlanks()) {
            const char c = text_[next_];
            // Set only while no operand waits, so an operation spans its first operand through its
            // keyword: "1 0 0 RG" starts at the 1. Operands left at the end without a keyword give
            // no operation.
            if (pending_.empty()) opStart_ = next_;
            if (ClassOf(c) == kRegular && !StartsNumber()) {
                Keyword();
            } else {
                Value(0);
            }
        }
    }

  private:
    using Kind = PsrOperandKind;

    // False at the end of the text.
    bool SkipBlanks() {
        while (next_ < size_) {
            if (text_[next_] == '%') {
                while (next_ < size_ && text_[next_] != '\n' && text_[next_] != '\r') ++next_;
            } else if (ClassOf(text_[next_]) == kSpace) {
                ++next_;
            } else {
                return true;
            }
        }
        return false;
    }

    // Tells numbers from words that begin with a sign or point: "-.5" and "--5" reach a digit and
    // are numbers, whereas "-x" is a word.
    bool StartsNumber() const {
        const char c = text_[next_];
        if (IsDigit(c)) return true;
        if (c != '-' && c != '+' && c != '.') return false;
        for (size_t i = next_ + 1; i < size_ && ClassOf(text_[i]) == kRegular; ++i) {
            if (IsDigit(text_[i])) return true;
            if (text_[i] != '-' && text_[i] != '.') return false;
        }
        return true;  // a lone "-" or "." counts as 0
    }

    std::string_view RegularCharacters() {
        const size_t start = next_;
        while (next_ < size_ && ClassOf(text_[next_]) == kRegular) ++next_;
        return {text_ + start, next_ - start};
    }

    // next_ must already stand behind the value, as it becomes the end of the source range.
    void PushOperand(PsrOperand operand, size_t start) {
        operand.start = static_cast<uint32_t>(start);
        operand.end = static_cast<uint32_t>(next_);
        pending_.push_back(operand);
        CountItem();
    }

    // A few compressed bytes can stand for gigabytes of operations. The text ends where no real page gets.
    void CountItem() {
        // Moving size_ back to next_ makes the loops see the end of the text, so parsing winds
        // down as usual and keeps what it has read. The second limit is for operands that pile up
        // with no operator to take them.
        constexpr size_t kMaxItems = 16'000'000, kMaxPending = 2'000'000;
        if (++itemCount_ > kMaxItems || pending_.size() > kMaxPending) [[unlikely]]
            size_ = next_;
    }

    // Moves the values from `first` on out of the pending ones into lasting memory.
    std::span<const PsrOperand> Keep(size_t first) {
        // Operands in pending_ move when it grows and vanish when it shrinks, so a lasting span
        // cannot point there. What an outer container has gathered below `first` stays on the
        // stack.
        const size_t count = pending_.size() - first;
        if (count == 0) return {};
        auto* kept =
            static_cast<PsrOperand*>(content_.memory.allocate(count * sizeof(PsrOperand), alignof(PsrOperand)));
        std::uninitialized_copy(pending_.begin() + static_cast<ptrdiff_t>(first), pending_.end(), kept);
        pending_.resize(first);
        return {kept, count};
    }

    // For decoded text: scratch_ is overwritten by the next string, so an operand cannot point
    // into it.
    std::string_view KeepText(std::string_view text) {
        if (text.empty()) return {};
        char* kept = static_cast<char*>(content_.memory.allocate(text.size(), 1));
        std::copy(text.begin(), text.end(), kept);
        return {kept, text.size()};
    }

    void AddOperation(PsrOperator op, size_t keywordSize) {
        PsrOp& added = content_.ops.emplace_back();
        added.op = op;
        // Of a longer word, PsrContent::Keyword later gives only the last 65,535 bytes.
        added.keywordSize = static_cast<uint16_t>(std::min<size_t>(keywordSize, UINT16_MAX));
        // The exchange hands a noted MCID to one operation only; -1 stands for none.
        added.mcid = std::exchange(pendingMcid_, -1);
        added.start = static_cast<uint32_t>(opStart_);
        added.end = static_cast<uint32_t>(next_);
        added.operands = Keep(0);
        CountItem();
    }

    void Keyword() {
        const size_t start = next_;
        const std::string_view keyword = RegularCharacters();
        // Constants look like operators but are operands, so they are tried before the word may
        // close an operation.
        if (PushConstant(keyword, start)) return;
        if (keyword == "BI") {
            ReadInlineImageData();
        } else {
            AddOperation(FindOperator(keyword), keyword.size());
        }
    }

    // The caller has already moved next_ behind the word, so after a false result it is consumed
    // with nothing pushed.
    bool PushConstant(std::string_view keyword, size_t start) {
        if (keyword == "true" || keyword == "false") {
            PushOperand(PsrOperand::OfBool(keyword == "true"), start);
        } else if (keyword == "null") {
            PushOperand({}, start);
        } else {
            return false;
        }
        return true;
    }

    // Pushes the value that begins here; a stray bracket and unknown words inside an array are passed over.
    void Value(int depth) {
        const size_t start = next_;
        const char c = text_[next_];
        // Every branch moves next_ forward; the loops in Run, Container and ReadInlineImageData
        // rely on that to end.
        switch (c) {
            case '/':
                ++next_;
                return Name(start);
            case '(':
                return LiteralString();
            case '[':
                ++next_;
                return Container(Kind::Array, start, depth);
            case '<':
                if (next_ + 1 < size_ && text_[next_ + 1] == '<') {
                    next_ += 2;
                    return Container(Kind::Dictionary, start, depth);
                }
                return HexString();
            default:
                if (ClassOf(c) == kDelimiter) {
                    ++next_;
                } else if (StartsNumber()) {
                    Number();
                } else {
                    PushConstant(RegularCharacters(), start);
                }
        }
    }

    // Producers write "--5", "5-3" and "1.2.3" too: the number is what stands before the sign or point too many.
    void Number() {
        // Digits are gathered as one integer and scaled at the end: "12.50" gives 1250 with two
        // decimals, then 1250 / 100 = 12.5. One minus among the leading signs is enough, so "--5"
        // is -5.
        const size_t start = next_;
        bool negative = false;
        while (next_ < size_ && (text_[next_] == '-' || text_[next_] == '+')) negative |= text_[next_++] == '-';
        double value = 0;
        uint64_t digits = 0;
        int decimals = 0, count = 0;
        bool point = false;
        for (; next_ < size_; ++next_) {
            const char c = text_[next_];
            if (IsDigit(c)) {
                // Eighteen digits fit in 64 bits. Leading zeros do not count towards them: 0.001
                // has one digit and three decimals. Further digits before the point only raise the
                // power of ten, so a 20-digit integer becomes its first 18 digits times 100;
                // further decimals are dropped.
                if (count < 18) {
                    digits = digits * 10 + static_cast<uint64_t>(c - '0');
                    if (digits) ++count;
                    decimals += point;
                } else if (!point) {
                    --decimals;
                }
            } else if (c == '.' && !point) {
                point = true;
            } else {
                break;
            }
        }
        static constexpr double kPowers[] = {1,    1e1,  1e2,  1e3,  1e4,  1e5,  1e6,  1e7,  1e8,  1e9,  1e10, 1e11,
                                             1e12, 1e13, 1e14, 1e15, 1e16, 1e17, 1e18, 1e19, 1e20, 1e21, 1e22};
        value = static_cast<double>(digits);
        // Powers of ten up to 1e22 are exact in a double, so the division adds a single rounding,
        // where pow with a negative exponent would bring an error of its own.
        if (decimals > 0) value = decimals <= 22 ? value / kPowers[decimals] : value * std::pow(10.0, -decimals);
        if (decimals < 0) value *= std::pow(10.0, -decimals);
        if (next_ < size_ && (text_[next_] | 0x20) == 'e') value *= Exponent();
        while (next_ < size_ && (IsDigit(text_[next_]) || text_[next_] == '.' || text_[next_] == '-')) ++next_;
        // next_ is behind the skipped tail by now, so the source range of "5-3" covers all three
        // characters while its value is 5.
        PushOperand(PsrOperand::OfNumber(negative ? -value : value), start);
    }

    // Not allowed in PDF, but written: 1.5e-05. Anything else behind a number is the operator.
    double Exponent() {
        size_t at = next_ + 1;
        const bool negative = at < size_ && text_[at] == '-';
        if (negative || (at < size_ && text_[at] == '+')) ++at;
        // Without a digit the letter belongs to an operator: "5EMC" is 5 and EMC. next_ stays
        // where it is, and the factor 1 changes nothing.
        if (at >= size_ || !IsDigit(text_[at])) return 1;
        int exponent = 0;
        // The cap keeps the int from overflowing on a long run of digits, and 10 to the -400 is
        // already 0 in a double. Upwards the limit is 30, so 1e99 is read as 1e30.
        for (; at < size_ && IsDigit(text_[at]); ++at) exponent = std::min(exponent * 10 + (text_[at] - '0'), 400);
        next_ = at;
        return std::pow(10.0, negative ? -exponent : std::min(exponent, 30));
    }

    void Name(size_t start) {
        const std::string_view raw = RegularCharacters();
        if (raw.find('#') == std::string_view::npos) return PushOperand(PsrOperand::OfText(Kind::Name, raw), start);
        scratch_.clear();
        for (size_t i = 0; i < raw.size(); ++i) {
            // "A#42" becomes "AB"; a "#" without two hex digits behind it stays as it is.
            if (raw[i] == '#' && i + 2 < raw.size() && HexDigitValue(raw[i + 1]) >= 0 &&
                HexDigitValue(raw[i + 2]) >= 0) {
                scratch_ += static_cast<char>(HexDigitValue(raw[i + 1]) << 4 | HexDigitValue(raw[i + 2]));
                i += 2;
            } else {
                scratch_ += raw[i];
            }
        }
        PushOperand(PsrOperand::OfText(Kind::Name, KeepText(scratch_)), start);
    }

    void LiteralString() {
        // Parentheses may nest, so the string ends where their count falls to 0. This pass only
        // finds the end and notes whether a backslash or carriage return calls for decoding.
        const size_t start = next_++;
        bool escaped = false;
        int open = 1;
        for (; next_ < size_; ++next_) {
            const char c = text_[next_];
            if (c == '\\') {
                escaped = true;
                // Steps over the escaped byte, so that "\)" does not close the string. A backslash
                // at the very end leaves next_ beyond size_, which the std::min below corrects.
                ++next_;
            } else if (c == '\r') {
                escaped = true;  // an end of line of any kind counts as one line feed
            } else if (c == '(') {
                ++open;
            } else if (c == ')' && --open == 0) {
                break;
            }
        }
        next_ = std::min(next_, size_);
        std::string_view bytes(text_ + start + 1, next_ - start - 1);
        // Passes the closing parenthesis; an unclosed string has none and takes the rest of the
        // text.
        if (next_ < size_) ++next_;
        if (escaped) bytes = UnescapeLiteralBytes(bytes);
        PushOperand(PsrOperand::OfText(Kind::String, bytes), start);
    }

    std::string_view UnescapeLiteralBytes(std::string_view raw) {
        scratch_.clear();
        for (size_t i = 0; i < raw.size(); ++i) {
            char c = raw[i];
            if (c == '\r') {
                if (i + 1 < raw.size() && raw[i + 1] == '\n') ++i;
                c = '\n';
            } else if (c == '\\') {
                if (++i >= raw.size()) break;
                c = raw[i];
                // Up to three octal digits: "\053" runs through 0, 5 and 43, which is "+". A code
                // above 255 loses its high bits in the cast.
                if (c >= '0' && c <= '7') {
                    int code = c - '0';
                    for (int n = 0; n < 2 && i + 1 < raw.size() && raw[i + 1] >= '0' && raw[i + 1] <= '7'; ++n) {
                        code = code * 8 + (raw[++i] - '0');
                    }
                    c = static_cast<char>(code);
                } else if (c == '\r' || c == '\n') {  // the string goes on in the next line
                    if (c == '\r' && i + 1 < raw.size() && raw[i + 1] == '\n') ++i;
                    continue;
                } else {
                    // A letter finds its control character at the same position in the second
                    // list: "t" is third and gives a tab. Other characters, such as a parenthesis
                    // or backslash, stand for themselves.
                    static constexpr std::string_view kLetters = "nrtbf", kMeanings = "\n\r\t\b\f";
                    const size_t letter = kLetters.find(c);
                    if (letter != std::string_view::npos) c = kMeanings[letter];
                }
            }
            scratch_ += c;
        }
        return KeepText(scratch_);
    }

    void HexString() {
        const size_t start = next_++;
        scratch_.clear();
        // Holds the first digit of a pair, or -1 between pairs. Characters that are not hex digits
        // are skipped, and an odd last digit counts as if 0 followed: <901FA> gives the bytes 90
        // 1F A0.
        int high = -1;
        for (; next_ < size_ && text_[next_] != '>'; ++next_) {
            const int digit = HexDigitValue(text_[next_]);
            if (digit < 0) continue;
            if (high < 0) {
                high = digit;
            } else {
                scratch_ += static_cast<char>(high << 4 | digit);
                high = -1;
            }
        }
        if (high >= 0) scratch_ += static_cast<char>(high << 4);
        if (next_ < size_) ++next_;
        PushOperand(PsrOperand::OfText(Kind::String, KeepText(scratch_)), start);
    }

    // The values up to the closing bracket. What lies deeper than the limit is read and dropped.
    void Container(Kind kind, size_t start, int depth) {
        // Items land on the shared stack above those of the outer container. For [1 [2 3]] the
        // inner call has `first` = 1, keeps 2 and 3, and leaves 1 and an array for the outer call
        // to keep.
        const size_t first = pending_.size();
        if (depth >= kMaxDepth) return SkipContainers();
        while (SkipBlanks()) {
            if (text_[next_] == ']' && kind == Kind::Array) {
                ++next_;
                break;
            }
            if (text_[next_] == '>' && kind == Kind::Dictionary) {
                // A single ">" closes the dictionary too, so that a missing second one does not
                // draw the following operations into it.
                next_ += next_ + 1 < size_ && text_[next_ + 1] == '>' ? 2 : 1;
                break;
            }
            Value(depth + 1);
        }
        // Has to come before Keep, which takes the items off pending_. An MCID in a nested
        // dictionary is not noted.
        if (kind == Kind::Dictionary && depth == 0) NoteMcid(first);
        PushOperand(PsrOperand::OfItems(kind, Keep(first)), start);
    }

    void SkipContainers() {
        size_t open = 1;
        while (open && SkipBlanks()) {
            const char c = text_[next_];
            if (c == '[' || c == '<') ++open;
            if (c == ']' || c == '>') --open;
            // Brackets inside a string are text and must not be counted, so the string is read as
            // a whole and the operand it pushed is taken off again.
            if (c == '(') {
                LiteralString();
                pending_.pop_back();
            } else {
                ++next_;
            }
        }
    }

    void NoteMcid(size_t first) {
        // Keys and values alternate. A value written with a point, such as 3.0, is passed over,
        // and of several usable ones the last wins.
        for (size_t i = first; i + 1 < pending_.size(); i += 2) {
            const double id = pending_[i + 1].Number(-1);
            if (pending_[i].Text() != "MCID" || id < 0 || id > INT32_MAX) continue;
            if (content_.Source(pending_[i + 1]).find('.') == std::string_view::npos)
                pendingMcid_ = static_cast<int32_t>(id);
        }
    }

    void ReadInlineImageData() {
        // Operands left in front of BI would otherwise end up in the image dictionary, since
        // Keep(0) takes everything pending.
        pending_.clear();
        pendingMcid_ = -1;
        const size_t dictStart = next_;
        while (SkipBlanks()) {
            if (ClassOf(text_[next_]) == kRegular && !StartsNumber()) {
                const size_t start = next_;
                const std::string_view keyword = RegularCharacters();
                if (keyword == "ID") break;
                PushConstant(keyword, start);
            } else {
                Value(0);
            }
        }
        // A dictionary among the values may have noted an MCID through Value(0), which must not
        // reach the image.
        pendingMcid_ = -1;
        PushOperand(PsrOperand::OfItems(Kind::Dictionary, Keep(0)), dictStart);
        if (next_ < size_) ++next_;  // the blank behind ID
        const size_t dataStart = next_;
        // Keep(0) emptied the stack, so the dictionary just pushed is at index 0.
        const size_t dataEnd = FindImageEnd(pending_[0]);
        next_ = dataEnd;
        PushOperand(PsrOperand::OfText(Kind::String, {text_ + dataStart, dataEnd - dataStart}), dataStart);
        // The data operand ends with the samples, but the operation reaches past EI, whose two
        // bytes are the keyword size.
        next_ = std::min(size_, imageClose_);
        AddOperation(PsrOperator::InlineImage, 2);
    }

    static std::string_view FilterName(const PsrOperand& dict) {
        // The short key is tried first. Of several filters the first counts, as its encoding is
        // the one the bytes in the text have.
        const PsrOperand* filter = dict.Value("F");
        if (!filter) filter = dict.Value("Filter");
        if (filter && !filter->Items().empty()) filter = &filter->Items()[0];
        return filter ? filter->Text() : std::string_view();
    }

    // How many bytes an image without filters has; 0 when that cannot be told from its dictionary alone.
    static uint64_t PlainDataSize(const PsrOperand& dict) {
        const auto value = [&](const char* abbreviated, const char* full) {
            const PsrOperand* found = dict.Value(abbreviated);
            return found ? found : dict.Value(full);
        };
        const auto number = [&](const char* abbreviated, const char* full) -> uint64_t {
            const PsrOperand* found = value(abbreviated, full);
            const double n = found ? found->Number() : 0;
            // The bound keeps the size within 64 bits: at most 1e6 * 4e6 / 8 * 1e6 = 5e17. A
            // missing, zero or negative number leads to a size of 0.
            return n > 0 && n < 1e6 ? static_cast<uint64_t>(n) : 0;
        };
        uint64_t bits = number("BPC", "BitsPerComponent");
        const PsrOperand* mask = value("IM", "ImageMask");
        if (mask && mask->Bool()) {
            bits = 1;
        } else {
            const PsrOperand* space = value("CS", "ColorSpace");
            const std::string_view name = space ? space->Text() : std::string_view();
            if (name == "RGB" || name == "DeviceRGB") {
                bits *= 3;
            } else if (name == "CMYK" || name == "DeviceCMYK") {
                bits *= 4;
            } else if (name != "G" && name != "DeviceGray" && !(space && space->kind == Kind::Array)) {
                // Other named colour spaces, or none at all, leave the number of components
                // unknown. An array passes with one component per pixel, which fits an indexed
                // space.
                return 0;
            }
        }
        // Rows are padded to whole bytes: 10 RGB pixels of 8 bits are 240 bits or 30 bytes, and 10
        // pixels of a mask take (10 + 7) / 8 = 2 bytes.
        return (number("W", "Width") * bits + 7) / 8 * number("H", "Height");
    }

    bool IsEndMark(size_t at) const {
        return at + 1 < size_ && text_[at] == 'E' && text_[at + 1] == 'I' &&
               (at + 2 == size_ || ClassOf(text_[at + 2]) != kRegular);
    }

    // Sample data may hold "EI" by chance; behind the real one stands more content, which is text.
    bool TextFollows(size_t at) const {
        // Looks at twelve bytes, or fewer at the end of the text. A zero byte is a blank to
        // ClassOf but points to sample data here, so it is ruled out separately.
        for (size_t i = at; i < size_ && i < at + 12; ++i) {
            const auto c = static_cast<uint8_t>(text_[i]);
            if (c > 126 || (c < 32 && ClassOf(text_[i]) != kSpace) || c == 0) return false;
        }
        return true;
    }

    // The end of the sample bytes; sets imageClose_ behind the EI that closes them.
    size_t FindImageEnd(const PsrOperand& dict) {
        const std::string_view filter = FilterName(dict);
        size_t from = next_;
        if (filter.empty()) {
            // The computed size counts only if EI stands behind it, perhaps after blanks. The
            // samples then end exactly there, and last bytes that look like blanks are kept. When
            // the size is 0 or too large, `at` becomes size_ and the search below decides.
            const uint64_t plain = PlainDataSize(dict);
            size_t at = plain && plain < size_ - next_ ? next_ + static_cast<size_t>(plain) : size_;
            const size_t end = at;
            while (at < size_ && ClassOf(text_[at]) == kSpace) ++at;
            if (IsEndMark(at)) return imageClose_ = at + 2, end;
        } else if (filter.front() == 'A') {  // the ASCII filters end their data with ">"
            // A position still ahead is used again for the next image. npos is never below next_,
            // so once nothing is found the search is not repeated.
            if (nextAngle_ < next_) nextAngle_ = std::string_view(text_, size_).find('>', next_);
            if (nextAngle_ != std::string_view::npos) from = nextAngle_ + 1;
        }
        // 0 can mean none, because BI stands before any match.
        size_t unspaced = 0;
        for (size_t at = from; at < size_; ++at) {
            const auto* found = static_cast<const char*>(std::memchr(text_ + at, 'E', size_ - at));
            if (!found) break;
            at = static_cast<size_t>(found - text_);
            if (!IsEndMark(at) || !TextFollows(at + 2)) continue;
            const bool spaced = at > next_ && ClassOf(text_[at - 1]) == kSpace;
            // A blank in front settles the match, and that one blank is left out of the data. A
            // match right at `from` is taken as well. Any other is only remembered, since a spaced
            // one may follow.
            if (spaced || at == from || unspacedEnds_) {
                imageClose_ = at + 2;
                return spaced ? at - 1 : at;
            }
            if (!unspaced) unspaced = at;
        }
        if (unspaced) {  // this producer writes no blank before EI: from now on the first one counts
            unspacedEnds_ = true;
            imageClose_ = unspaced + 2;
            return unspaced;
        }
        // Without a closing EI the rest of the text is data, and parsing ends.
        return imageClose_ = size_;
    }

    PsrContent& content_;
    const char* text_;
    size_t size_;
    size_t itemCount_ = 0;  // operations and operands
    size_t next_ = 0;
    size_t opStart_ = 0;
    size_t imageClose_ = 0;
    size_t nextAngle_ = 0;  // so that many images without one do not each look through the rest
    int32_t pendingMcid_ = -1;
    bool unspacedEnds_ = false;
    std::vector<PsrOperand> pending_;
    std::string scratch_;
};

struct Abbreviation {
    std::string_view shortName, fullName;
};

constexpr Abbreviation kImageKeys[] = {
    {"BPC", "BitsPerComponent"}, {"CS", "ColorSpace"}, {"D", "Decode"},
    {"DP", "DecodeParms"},       {"F", "Filter"},      {"H", "Height"},
    {"IM", "ImageMask"},         {"I", "Interpolate"}, {"W", "Width"},
};
// This table cannot be merged with the keys: "I" is Interpolate as a key but Indexed as a colour
// space.
constexpr Abbreviation kColorSpaces[] = {
    {"G", "DeviceGray"}, {"RGB", "DeviceRGB"}, {"CMYK", "DeviceCMYK"}, {"I", "Indexed"}};
constexpr Abbreviation kFilters[] = {
    {"AHx", "ASCIIHexDecode"}, {"A85", "ASCII85Decode"},  {"LZW", "LZWDecode"}, {"Fl", "FlateDecode"},
    {"RL", "RunLengthDecode"}, {"CCF", "CCITTFaxDecode"}, {"DCT", "DCTDecode"},
};

std::string Expand(std::span<const Abbreviation> table, std::string_view name) {
    // A name without a row, such as one already written in full, comes back unchanged.
    const auto row = std::ranges::find(table, name, &Abbreviation::shortName);
    return std::string(row == table.end() ? name : row->fullName);
}

// Reaches into arrays, so [/A85 /Fl] becomes ASCII85Decode and FlateDecode. Names inside a
// dictionary are not expanded, as it goes straight to OperandToObject.
IPtr<IPdfObj> ExpandNames(std::span<const Abbreviation> table, const PsrOperand& value) {
    if (value.kind == PsrOperandKind::Name) return NewPdfName(Expand(table, value.Text()));
    if (value.kind != PsrOperandKind::Array) return OperandToObject(value);
    IPtr<IPdfArray> array = NewPdfArray();
    for (const PsrOperand& item : value.Items()) array->Append(ExpandNames(table, item));
    return array;
}

}  // namespace

// The first match wins, and a last key without a value is ignored. The result points into the
// items and lives only as long as they do.
const PsrOperand* PsrOperand::Value(std::string_view key) const {
    if (kind != PsrOperandKind::Dictionary) return nullptr;
    const std::span<const PsrOperand> items = Items();
    for (size_t i = 0; i + 1 < items.size(); i += 2) {
        if (items[i].kind == PsrOperandKind::Name && items[i].Text() == key) return &items[i + 1];
    }
    return nullptr;
}

PsrOperand PsrOperand::OfNumber(double value) {
    PsrOperand operand;
    operand.kind = PsrOperandKind::Number;
    operand.number_ = value;
    return operand;
}

PsrOperand PsrOperand::OfBool(bool value) {
    PsrOperand operand;
    operand.kind = PsrOperandKind::Boolean;
    // The truth value is kept in size_, as 1 or 0.
    operand.size_ = value;
    return operand;
}

// Stores pointer and length without a copy, so the bytes must come from the content's text or from
// KeepText, not straight from scratch_.
PsrOperand PsrOperand::OfText(PsrOperandKind kind, std::string_view text) {
    PsrOperand operand;
    operand.kind = kind;
    operand.size_ = static_cast<uint32_t>(text.size());
    operand.text_ = text.data();
    return operand;
}

// Copies nothing either; the items have to lie in lasting memory, as those from Keep do.
PsrOperand PsrOperand::OfItems(PsrOperandKind kind, std::span<const PsrOperand> items) {
    PsrOperand operand;
    operand.kind = kind;
    operand.size_ = static_cast<uint32_t>(items.size());
    operand.items_ = items.data();
    return operand;
}

// An operation ends with its keyword, so it is cut from the back: "10 w" ends at 4 with a keyword
// of one byte, which gives "w". Unknown operators work the same way.
std::string_view PsrContent::Keyword(const PsrOp& op) const {
    if (op.op == PsrOperator::InlineImage) return "INLINE_IMAGE";
    return std::string_view(text).substr(op.end - op.keywordSize, op.keywordSize);
}

// Empty for operators without a row, such as Unknown and InlineImage.
std::string_view OperatorKeyword(PsrOperator op) {
    const auto row = std::ranges::find(kOperators, op, &OperatorRow::op);
    return row == std::end(kOperators) ? std::string_view() : row->keyword;
}

std::shared_ptr<const PsrContent> ParseContentOps(std::string text) {
    auto content = std::make_shared<PsrContent>();
    // The text must be in place before the parser takes its pointer. The content is then shared by
    // pointer and not moved, which matters for a short string, whose bytes may lie inside the
    // object itself.
    content->text = std::move(text);
    ContentParser(*content).Run();
    return content;
}

IPtr<IPdfObj> OperandToObject(const PsrOperand& operand) {
    switch (operand.kind) {
        case PsrOperandKind::Number: {
            const double value = operand.Number();
            // Numbers are all parsed as doubles, so 3 and 3.0 both become the integer 3. Below
            // 1e15 whole numbers are exact and fit the cast; larger ones, infinity included, stay
            // real.
            if (value == std::floor(value) && std::abs(value) < 1e15) return NewPdfInt(static_cast<int64_t>(value));
            return NewPdfReal(value);
        }
        case PsrOperandKind::String:
            // Hex strings arrive here too, as bytes already decoded by the parser.
            return NewPdfLitStr(std::string(operand.Text()));
        case PsrOperandKind::Name:
            return NewPdfName(std::string(operand.Text()));
        case PsrOperandKind::Boolean:
            return NewPdfBool(operand.Bool());
        case PsrOperandKind::Null:
            return NewPdfNull();
        case PsrOperandKind::Array: {
            IPtr<IPdfArray> array = NewPdfArray();
            for (const PsrOperand& item : operand.Items()) array->Append(OperandToObject(item));
            return array;
        }
        case PsrOperandKind::Dictionary: {
            IPtr<IPdfDict> dict = NewPdfDict();
            const auto items = operand.Items();
            for (size_t i = 0; i + 1 < items.size(); i += 2) {
                dict->Set(std::string(items[i].Text()), OperandToObject(items[i + 1]));
            }
            return dict;
        }
    }
    return NewPdfNull();
}

IPtr<IPdfStreamObj> InlineImageObject(const PsrOp& op) {
    IPtr<IPdfStreamObj> image = NewPdfStreamObj();
    // ReadInlineImageData pushes the dictionary first and the samples second. Any other operation
    // gives a new stream object with nothing set.
    if (op.op != PsrOperator::InlineImage || op.operands.size() < 2) return image;
    const auto items = op.operands[0].Items();
    for (size_t i = 0; i + 1 < items.size(); i += 2) {
        const std::string key = Expand(kImageKeys, items[i].Text());
        // The choice rests on the expanded key, so "CS" and "ColorSpace" act alike. Other keys get
        // an empty table, which leaves their names as they are.
        const std::span<const Abbreviation> names = key == "ColorSpace" ? std::span<const Abbreviation>(kColorSpaces)
                                                    : key == "Filter"   ? std::span<const Abbreviation>(kFilters)
                                                                        : std::span<const Abbreviation>();
        image->Set(key, ExpandNames(names, items[i + 1]));
    }
    const std::string_view data = op.operands[1].Text();
    // The samples are still encoded as in the text; the expanded Filter entry names the way to
    // decode them.
    image->SetData(data.data(), data.size());
    return image;
}

}  // namespace tavro
