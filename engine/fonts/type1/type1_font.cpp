#include "engine/fonts/type1/type1_font.h"

#include <algorithm>
#include <charconv>
#include <optional>
#include <utility>

#include "engine/fonts/encoding/glyph_encodings.h"
#include "platform/base/numbers.h"

namespace tavro {

namespace {

constexpr size_t kMaxSubrs = 65536;
constexpr size_t kMaxMasters = 16;

// Cuts PostScript text into words, as far as font programs need it.
class Words {
  public:
    explicit Words(std::string_view text, size_t position = 0) : text_(text), position_(position) {}

    static bool IsBlank(char c) { return c == ' ' || c == '\t' || c == '\n' || c == '\r' || c == '\f' || c == '\0'; }
    static bool IsBracket(char c) { return c == '[' || c == ']' || c == '{' || c == '}'; }

    // A name keeps its "/"; brackets stand alone. Empty at the end.
    std::string_view Next() {
        while (position_ < text_.size() && (IsBlank(text_[position_]) || text_[position_] == '%')) {
            position_ = text_[position_] == '%' ? std::min(text_.find_first_of("\r\n", position_), text_.size())
                                                : position_ + 1;
        }
        const size_t start = position_;
        while (position_ < text_.size()) {
            const char c = text_[position_];
            if (IsBlank(c) || (position_ > start && (c == '/' || IsBracket(c) || c == '('))) break;
            ++position_;
            if (IsBracket(c)) break;
        }
        return text_.substr(start, position_ - start);
    }
    // Bytes behind the one blank that ends the word before.
    std::string_view Binary(size_t count) {
        if (position_ >= text_.size() || count > text_.size() - position_ - 1) {
            position_ = text_.size();
            return {};
        }
        const std::string_view bytes = text_.substr(position_ + 1, count);
        position_ += 1 + count;
        return bytes;
    }

  private:
    std::string_view text_;
    size_t position_;
};

// Reads a number, also with its base as in "8#101". -1 when it is none.
int ParseCode(std::string_view word) {
    int radix = 10, value = -1;
    if (const size_t mark = word.find('#'); mark != word.npos) {
        std::from_chars(word.data(), word.data() + mark, radix);
        if (radix < 2 || radix > 36) return -1;
        word.remove_prefix(mark + 1);
    }
    const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), value, radix);
    return error == std::errc() && end == word.data() + word.size() ? value : -1;
}

// Calls `read` with the words behind each place where a key stands, until it has found the value there: programs also
// name their keys in code that only looks at them.
template <class Read>
bool ReadKey(std::string_view text, std::string_view key, Read read) {
    constexpr int kMostPlaces = 16;
    size_t at = 0;
    for (int i = 0; i < kMostPlaces && (at = text.find(key, at)) != text.npos; ++i) {
        at += key.size();
        if (Words words(text, at); read(words)) return true;
    }
    return false;
}

// What a key like "/FontMatrix" has behind it, in brackets or alone.
std::vector<double> NumbersOf(std::string_view text, std::string_view key, size_t limit) {
    std::vector<double> numbers;
    ReadKey(text, key, [&](Words& words) {
        std::string_view word = words.Next();
        const bool isList = !word.empty() && Words::IsBracket(word[0]);
        if (isList) word = words.Next();
        for (; numbers.size() < (isList ? limit : 1); word = words.Next()) {
            const std::optional<double> number = base::ParseReal(word);
            if (!number) break;
            numbers.push_back(*number);
        }
        return !numbers.empty();
    });
    return numbers;
}

std::string Type1FontName(std::string_view text) {
    std::string_view word;
    const bool isNamed =
        ReadKey(text, "/FontName", [&](Words& words) { return (word = words.Next()).starts_with('/'); });
    return std::string(isNamed ? word.substr(1) : "");
}

using GlyphNames = std::array<std::string, 256>;

void FillStandardEncoding(GlyphNames& names) {
    const EncodingNames& standard = NamesOfEncoding(NamedEncoding::Standard);
    for (size_t code = 0; code < names.size(); ++code) {
        if (names[code].empty()) names[code] = standard[code];
    }
}

// A known encoding, an array of names, or a list of "dup 65 /A put".
bool ParseType1Encoding(Words& words, GlyphNames& names) {
    std::string_view word = words.Next();
    if (word == "ISOLatin1Encoding") {
        const EncodingNames& latin = NamesOfEncoding(NamedEncoding::WinAnsi);
        std::copy(latin.begin() + 160, latin.end(), names.begin() + 160);
    }
    if (word == "ISOLatin1Encoding" || word == "StandardEncoding") {
        FillStandardEncoding(names);
    } else if (word == "[") {
        for (size_t code = 0; code < names.size() && (word = words.Next()).starts_with('/'); ++code) {
            if (word != "/.notdef") names[code] = word.substr(1);
        }
    } else if (ParseCode(word) < 0) {
        return false;
    }
    for (; !word.empty() && word != "def" && word != "readonly"; word = words.Next()) {
        if (word != "dup") continue;
        const int code = ParseCode(words.Next());
        word = words.Next();
        if (code >= 0 && code < 256 && word.starts_with('/')) names[static_cast<size_t>(code)] = word.substr(1);
    }
    return true;
}

// The word between a charstring's length and its bytes; fonts may choose their own.
bool CanStartBinary(std::string_view word) {
    constexpr std::string_view kNever[] = {"", "def", "dict", "array", "put", "index", "dup"};
    return word.substr(0, 1) != "/" && std::find(std::begin(kNever), std::end(kNever), word) == std::end(kNever);
}

// A charstring or subroutine: its length, a word, one blank and the bytes. Takes nothing when there is none.
bool ReadBinary(Words& words, std::string_view& bytes) {
    Words ahead = words;
    const int length = ParseCode(ahead.Next());
    if (length < 0 || !CanStartBinary(ahead.Next())) return false;
    bytes = ahead.Binary(static_cast<size_t>(length));
    words = ahead;
    return true;
}

// The place behind the word that switches to the encrypted part; npos when there is none.
size_t BehindEexec(std::string_view data) {
    constexpr std::string_view kWord = "eexec", kUsual = "currentfile eexec";
    if (const size_t at = data.find(kUsual); at != data.npos) return at + kUsual.size();
    for (size_t at = data.find(kWord); at != data.npos; at = data.find(kWord, at)) {
        at += kWord.size();
        if (at < data.size() && Words::IsBlank(data[at])) return at;
    }
    return data.npos;
}

bool IsHexText(std::string_view bytes) {
    return bytes.substr(0, 4).find_first_not_of("0123456789abcdefABCDEF") == bytes.npos;
}

}  // namespace

Type1Font::Type1Font(std::string_view data) {
    Type1Segments segments;
    if (data.starts_with('\x80')) PfbToSegments(data, segments);
    if (!segments.program.empty()) data = segments.program;

    // Blanks stand in front of the encrypted part, but its own first bytes may look like blanks too.
    constexpr size_t kMostTries = 8;
    const size_t clearEnd = std::min(BehindEexec(data), data.size());
    size_t start = clearEnd;
    while (start < data.size() && Words::IsBlank(data[start])) ++start;
    for (size_t back = 0; back < kMostTries && start - back >= clearEnd && start < data.size(); ++back) {
        const std::string_view cipher = data.substr(start - back);
        const std::string binary = IsHexText(cipher) ? DecodeType1Hex(cipher) : std::string(cipher);
        if (ReadPrivateText(Type1Decrypt(binary, kType1EexecKey, 4))) break;
    }
    if (glyphs_.empty() && !ReadPrivateText(std::string(data))) return;  // some programs are not encrypted at all

    // What belongs in the clear text stands in the other part now and then.
    const std::string_view clear = data.substr(0, clearEnd);
    fontName_ = Type1FontName(clear);
    weightVector_ = NumbersOf(clear, "/WeightVector", kMaxMasters);
    std::vector<double> m = NumbersOf(clear, "/FontMatrix", 6);
    if (m.empty()) m = NumbersOf(privateText_, "/FontMatrix", 6);
    if (m.size() == 6) {
        const Matrix matrix{m[0], m[1], m[2], m[3], m[4], m[5]};
        if (matrix.IsInvertible()) matrix_ = matrix;
    }
    const auto readEncoding = [&](Words& words) { return ParseType1Encoding(words, encoding_); };
    if (!ReadKey(clear, "/Encoding", readEncoding) && !ReadKey(privateText_, "/Encoding", readEncoding)) {
        FillStandardEncoding(encoding_);
    }
}

bool Type1Font::ReadPrivateText(std::string text) {
    privateText_ = std::move(text);
    ParseType1CharStrings();
    if (glyphs_.empty()) return false;
    if (const std::vector<double> lenIV = NumbersOf(privateText_, "/lenIV", 1); !lenIV.empty()) {
        lenIV_ = static_cast<int>(std::clamp(lenIV[0], -1.0, 255.0));
    }
    ParseType1Subrs();
    return true;
}

void Type1Font::ParseType1Subrs() {
    ReadKey(privateText_, "/Subrs", [&](Words& words) {
        for (std::string_view word = words.Next(); !word.empty() && word[0] != '/'; word = words.Next()) {
            if (word != "dup") continue;
            const auto index = static_cast<size_t>(ParseCode(words.Next()));
            std::string_view bytes;
            if (!ReadBinary(words, bytes) || index >= kMaxSubrs) continue;
            if (index >= subrs_.size()) subrs_.resize(index + 1);
            subrs_[index] = Decrypted(bytes);
        }
        return !subrs_.empty();
    });
}

void Type1Font::ParseType1CharStrings() {
    ReadKey(privateText_, "/CharStrings", [&](Words& words) {
        for (std::string_view word = words.Next(); !word.empty(); word = words.Next()) {
            if (word == "end" && !glyphs_.empty()) break;
            std::string_view bytes;
            if (word[0] == '/' && ReadBinary(words, bytes)) glyphs_.push_back({word.substr(1), bytes});
        }
        return !glyphs_.empty();
    });
    // Composite fonts count glyphs from .notdef on.
    const auto notdef = std::find_if(glyphs_.begin(), glyphs_.end(), [](auto& g) { return g.name == ".notdef"; });
    if (notdef != glyphs_.end()) std::iter_swap(glyphs_.begin(), notdef);
    for (uint32_t glyph = 0; glyph < glyphs_.size(); ++glyph) glyphsByName_.emplace(glyphs_[glyph].name, glyph);
}

// A negative lenIV says that charstrings are not encrypted.
std::string Type1Font::Decrypted(std::string_view charstring) const {
    if (lenIV_ < 0) return std::string(charstring);
    return Type1Decrypt(charstring, kType1CharstringKey, static_cast<size_t>(lenIV_));
}

int32_t Type1Font::GlyphByName(std::string_view name) const {
    const auto found = name.empty() ? glyphsByName_.end() : glyphsByName_.find(name);
    return found == glyphsByName_.end() ? -1 : static_cast<int32_t>(found->second);
}

CharstringGlyph Type1Font::Type1GlyphOutline(uint32_t glyph, Point origin, base::GlyphOutline& outline) const {
    CharstringPen pen(matrix_, outline, origin);
    return RunType1Charstring(Decrypted(glyphs_[glyph].charstring), {subrs_, weightVector_}, pen);
}

bool Type1Font::GlyphOutline(uint32_t glyph, base::GlyphOutline& outline) const {
    return BuildSeacGlyph(*this, glyph, outline,
                          [&](uint32_t part, Point origin) { return Type1GlyphOutline(part, origin, outline); });
}

double Type1Font::Advance(uint32_t glyph) const {
    base::GlyphOutline outline;
    return glyph < GlyphCount() ? Type1GlyphOutline(glyph, {}, outline).width * matrix_.a : 0;
}

}  // namespace tavro
