/*
 * Turns PDF bytes into tokens. Next and Peek fall back on Scan when no token is pending; Scan
 * skips white space and comments, chooses a reader by the first byte, and that reader consumes the
 * rest and fills in the token. The readers share one ByteReader with the lexer, so its position is
 * already behind a token that has been peeked at or given back. Words that look like numbers but
 * do not parse stay keywords, with their raw text kept.
 */
#include "engine/cos/lexer.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <limits>
#include <stdexcept>

#include "engine/cos/number_format.h"

namespace tavro {
namespace {

enum ByteClass : uint8_t { kRegular, kSpace, kDelimiter };

// Entries that are not set stay zero, which is kRegular, so letters, digits and bytes from 128 up
// need no listing.
constexpr std::array<ByteClass, 256> kByteClasses = [] {
    std::array<ByteClass, 256> classes{};
    for (char byte : {'\0', '\t', '\n', '\f', '\r', ' '}) classes[static_cast<uint8_t>(byte)] = kSpace;
    for (char byte : {'%', '(', ')', '/', '<', '>', '[', ']', '{', '}'})
        classes[static_cast<uint8_t>(byte)] = kDelimiter;
    return classes;
}();

constexpr bool IsDigit(char c) {
    return c >= '0' && c <= '9';
}

constexpr auto IsRegular = [](uint8_t byte) { return kByteClasses[byte] == kRegular; };

// Decimal, or hexadecimal behind "$" or "0x".
bool ParseTokenInteger(std::string_view text, int64_t& value) {
    // The sign is taken off here because from_chars accepts none for an unsigned type; a second
    // one, as in "--5", therefore fails.
    const bool negative = !text.empty() && text[0] == '-';
    if (negative || (!text.empty() && text[0] == '+')) text.remove_prefix(1);
    int base = 10;
    if (text.starts_with('$')) {
        base = 16;
        text.remove_prefix(1);
    } else if (text.starts_with("0x") || text.starts_with("0X")) {
        base = 16;
        text.remove_prefix(2);
    }
    uint64_t magnitude = 0;
    const char* const end = text.data() + text.size();
    const auto [stop, error] = std::from_chars(text.data(), end, magnitude, base);
    if (error != std::errc() || stop != end) return false;
    // One more is allowed below zero, so -9223372036854775808 still fits. Hexadecimal skips this
    // check and keeps its 64-bit pattern: a magnitude of sixteen F digits becomes -1.
    const uint64_t largest = static_cast<uint64_t>(std::numeric_limits<int64_t>::max()) + negative;
    if (base == 10 && magnitude > largest) return false;
    // Negating while still unsigned avoids signed overflow for the smallest int64_t.
    value = static_cast<int64_t>(negative ? 0 - magnitude : magnitude);
    return true;
}

// `first` has been consumed by Scan already, so a token is at least one byte long and the lexer
// always moves on. The token starts as a keyword and is changed, with its text dropped, only after
// a number has parsed completely.
void ReadWord(ByteReader& reader, uint8_t first, CosToken& token) {
    token.kind = CosTokenKind::Keyword;
    token.text.push_back(static_cast<char>(first));
    reader.TakeWhile(IsRegular, token.text);
    if (!IsDigit(static_cast<char>(first)) && first != '+' && first != '-' && first != '.') return;
    const bool isReal = std::ranges::any_of(token.text, [](char c) { return c == '.' || c == 'e' || c == 'E'; });
    if (isReal ? !IsNumberSyntax(token.text, token.realValue) : !ParseTokenInteger(token.text, token.intValue)) return;
    token.kind = isReal ? CosTokenKind::Real : CosTokenKind::Integer;
    token.text.clear();
}

// The byte behind a backslash. False at the end of the data.
bool ReadEscape(ByteReader& reader, std::string& text) {
    uint8_t byte;
    if (!reader.Get(byte)) return false;
    if (byte == '\r' || byte == '\n') {  // the line goes on
        // CR LF counts as one line end, so the LF must go too or it would land in the string.
        uint8_t next;
        if (byte == '\r' && reader.Peek(next) && next == '\n') reader.Get(next);
        return true;
    }
    constexpr std::string_view kLetters = "nrtbf", kMeanings = "\n\r\t\b\f";
    if (const size_t letter = kLetters.find(static_cast<char>(byte)); letter != std::string_view::npos) {
        text.push_back(kMeanings[letter]);
        return true;
    }
    if (byte < '0' || byte > '7') {
        text.push_back(static_cast<char>(byte));
        return true;
    }
    // One to three octal digits: "\53" gives 43, a plus sign, while "\0053" gives byte 5 and then
    // an ordinary "3". The loop peeks first so that the byte ending the number stays unread.
    int code = byte - '0';
    for (int digits = 1; digits < 3 && reader.Peek(byte) && byte >= '0' && byte <= '7'; ++digits) {
        reader.Get(byte);
        code = code * 8 + (byte - '0');
    }
    // Three digits can reach 511; the cast keeps the low eight bits, so "\400" becomes 0.
    text.push_back(static_cast<char>(code));
    return true;
}

// Balanced parentheses belong to the text, so "(a(b)c)" yields "a(b)c"; only the one that brings
// the depth to zero closes the string. Escaped ones go through ReadEscape and do not count.
void ReadLiteralString(ByteReader& reader, CosToken& token) {
    token.kind = CosTokenKind::LiteralString;
    int depth = 1;
    uint8_t byte;
    while (reader.Get(byte)) {
        if (byte == '\\') {
            if (!ReadEscape(reader, token.text)) return;
            continue;
        }
        if (byte == '(') ++depth;
        if (byte == ')' && --depth == 0) return;
        token.text.push_back(static_cast<char>(byte));
    }
    token.kind = CosTokenKind::Error;
}

void ReadHexString(ByteReader& reader, CosToken& token) {
    token.kind = CosTokenKind::HexString;
    // The first digit of a pair waits here; -1 means none is waiting. At ">" a lone digit is
    // completed with zero, so "<90F>" gives the bytes 90 and F0. Other characters that are not
    // digits are skipped.
    int high = -1;
    uint8_t byte;
    while (reader.Get(byte)) {
        if (byte == '>') {
            if (high >= 0) token.text.push_back(static_cast<char>(high << 4));
            return;
        }
        const int digit = HexDigitValue(static_cast<char>(byte));
        if (digit < 0) continue;
        if (high < 0) {
            high = digit;
        } else {
            token.text.push_back(static_cast<char>(high << 4 | digit));
            high = -1;
        }
    }
    token.kind = CosTokenKind::Error;
}

// A "#" without two hexadecimal digits is an ordinary character, as it was before PDF 1.2.
void ReadName(ByteReader& reader, CosToken& token) {
    token.kind = CosTokenKind::Name;
    std::string& text = token.text;
    reader.TakeWhile(IsRegular, text);
    // Decoding runs in place from the first "#": `length` is the write position and never passes
    // `at`, since three characters shrink to one. "A#42" becomes "AB".
    size_t length = std::min(text.find('#'), text.size());
    for (size_t at = length; at < text.size(); ++at) {
        // At the end of the text this reads the string's terminating zero, which is allowed. The
        // second digit is looked at only after a valid first one, so the index never goes beyond
        // that zero.
        const int high = text[at] == '#' ? HexDigitValue(text[at + 1]) : -1;
        const int low = high >= 0 ? HexDigitValue(text[at + 2]) : -1;
        text[length++] = low >= 0 ? static_cast<char>(high << 4 | low) : text[at];
        if (low >= 0) at += 2;
    }
    text.resize(length);
}

// The first byte that is neither white space nor part of a comment.
bool SkipSpace(ByteReader& reader, uint8_t& byte) {
    while (reader.Get(byte)) {
        if (byte == '%') {
            while (reader.Get(byte) && byte != '\n' && byte != '\r') {
            }
        } else if (kByteClasses[byte] != kSpace) {
            return true;
        }
    }
    return false;
}

// Peeks before taking, so a byte that does not match is left for the next token.
bool TakeIf(ByteReader& reader, uint8_t wanted) {
    uint8_t byte;
    return reader.Peek(byte) && byte == wanted && reader.Get(byte);
}

}  // namespace

bool IsPdfSpace(uint8_t byte) {
    return kByteClasses[byte] == kSpace;
}
bool IsPdfDelimiter(uint8_t byte) {
    return kByteClasses[byte] == kDelimiter;
}

// `value` is written only on success. Just one sign is accepted, and the whole text has to be
// consumed.
bool IsNumberSyntax(const std::string& text, double& value) {
    const char* start = text.data();
    const char* const end = start + text.size();
    const bool negative = start != end && *start == '-';
    if (start != end && (*start == '+' || *start == '-')) ++start;
    // from_chars reads "inf" and "nan" as well.
    if (start == end || !(IsDigit(*start) || *start == '.')) return false;
    double magnitude = 0;
    const auto [stop, error] = std::from_chars(start, end, magnitude);
    if (stop != end || error == std::errc::invalid_argument) return false;
    // from_chars leaves the magnitude alone here, so the text has to tell too small from too
    // large: "1e-400" becomes 0 and "1e400" infinity, and both count as numbers.
    if (error == std::errc::result_out_of_range) {
        const size_t exponent = text.find_first_of("eE");
        const bool tiny = exponent == std::string::npos ? *start == '0' || *start == '.' : text[exponent + 1] == '-';
        magnitude = tiny ? 0 : std::numeric_limits<double>::infinity();
    }
    value = negative ? -magnitude : magnitude;
    return true;
}

CosLexer::CosLexer(const IPtr<IPdfStream>& stream) : reader_(stream) {}

CosToken CosLexer::Next() {
    if (pendingCount_ == 0) return Scan();
    // pending_[0] is the token to come next; a second one moves up behind it.
    CosToken token = std::move(pending_[0]);
    if (--pendingCount_ > 0) pending_[0] = std::move(pending_[1]);
    return token;
}

const CosToken& CosLexer::Peek() {
    if (pendingCount_ == 0) {
        pending_[0] = Scan();
        pendingCount_ = 1;
    }
    return pending_[0];
}

// The given token goes in front of one already pending, which is why two tokens have to come back
// last one first.
void CosLexer::Unget(CosToken token) {
    if (pendingCount_ == 2) throw std::logic_error("CosLexer.Unget: pushback buffer overflow (max 2)");
    if (pendingCount_ == 1) pending_[1] = std::move(pending_[0]);
    pending_[0] = std::move(token);
    ++pendingCount_;
}

void CosLexer::Seek(int64_t position) {
    reader_.Seek(position);
    pendingCount_ = 0;
}

CosToken CosLexer::Scan() {
    CosToken token;
    uint8_t byte;
    // At the end of the data the token keeps its default kind, End, and its position is where the
    // reader stopped.
    if (!SkipSpace(reader_, byte)) {
        token.position = reader_.Position();
        return token;
    }
    // SkipSpace has consumed the first byte, so the token starts one before the reader.
    token.position = reader_.Position() - 1;
    switch (byte) {
        case '/':
            ReadName(reader_, token);
            break;
        case '(':
            ReadLiteralString(reader_, token);
            break;
        case '[':
            token.kind = CosTokenKind::ArrayOpen;
            break;
        case ']':
            token.kind = CosTokenKind::ArrayClose;
            break;
        case '<':
            if (TakeIf(reader_, '<')) {
                token.kind = CosTokenKind::DictOpen;
            } else {
                ReadHexString(reader_, token);
            }
            break;
        case '>':
            token.kind = TakeIf(reader_, '>') ? CosTokenKind::DictClose : CosTokenKind::Error;
            if (token.kind == CosTokenKind::Error) token.text.push_back('>');
            break;
        default:
            ReadWord(reader_, byte, token);
            break;
    }
    return token;
}

}  // namespace tavro
