/*
 * Parses a Type 1 font program and draws its glyphs. The constructor splits the data at "eexec",
 * reads name, matrix, weights and encoding from the clear text, then decrypts the rest and
 * collects subroutines and charstrings from it. Subroutines are decrypted while loading,
 * charstrings each time a glyph is drawn. Outline and Advance both go through DrawGlyph, which
 * runs the charstring and, for accented glyphs, draws the two parts by name.
 */
#include "engine/fonts/type1_font.h"

#include <algorithm>
#include <charconv>
#include <optional>

#include "engine/fonts/glyph_encodings.h"
#include "platform/base/numbers.h"

namespace tavro {

namespace {

// Bounds how far an index read from the font can grow the subroutine table.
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
        // A comment runs to the end of its line, or to the end of the text if no line break
        // follows.
        while (position_ < text_.size() && (IsBlank(text_[position_]) || text_[position_] == '%')) {
            position_ = text_[position_] == '%' ? std::min(text_.find_first_of("\r\n", position_), text_.size())
                                                : position_ + 1;
        }
        const size_t start = position_;
        while (position_ < text_.size()) {
            const char c = text_[position_];
            // A slash, bracket or parenthesis ends a word only when it is not its first character,
            // so "/A/B[" gives "/A", "/B" and "[".
            if (IsBlank(c) || (position_ > start && (c == '/' || IsBracket(c) || c == '('))) break;
            ++position_;
            if (IsBracket(c)) break;
        }
        return text_.substr(start, position_ - start);
    }
    // Bytes behind the one blank that ends the word before.
    std::string_view Binary(size_t count) {
        // The first test keeps the subtraction from wrapping. With 10 bytes and position 4, a
        // count of 5 just fits behind the blank. A longer one moves to the end, so that the next
        // word is empty and the caller's loop stops.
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

// Also "8#101": a number with its base. -1 when it is none.
int ParseCode(std::string_view word) {
    // For "8#101" the radix becomes 8 and "101" is left, which gives 65.
    int radix = 10, value = -1;
    if (const size_t mark = word.find('#'); mark != word.npos) {
        std::from_chars(word.data(), word.data() + mark, radix);
        if (radix < 2 || radix > 36) return -1;
        word.remove_prefix(mark + 1);
    }
    const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), value, radix);
    // The whole word must be used up, so "12a" is no number.
    return error == std::errc() && end == word.data() + word.size() ? value : -1;
}

// What a key like "/FontMatrix" has behind it, in brackets or alone.
std::vector<double> NumbersOf(std::string_view text, std::string_view key, size_t limit) {
    std::vector<double> numbers;
    const size_t found = text.find(key);
    if (found == text.npos) return numbers;
    Words words(text, found + key.size());
    std::string_view word = words.Next();
    const bool isList = !word.empty() && Words::IsBracket(word[0]);
    if (isList) word = words.Next();
    // A list ends at the limit or at the first word that is no number, usually the closing
    // bracket; a value without a bracket ends after one.
    for (; numbers.size() < limit; word = words.Next()) {
        const std::optional<double> number = base::ParseReal(word);
        if (!number) break;
        numbers.push_back(*number);
        if (!isList) break;
    }
    return numbers;
}

// The word between a charstring's length and its bytes; fonts may choose their own.
bool CanStartBinary(std::string_view word) {
    // These words follow a number in ordinary definitions. "/lenIV 4 def" must not be read as a
    // glyph with four bytes of data.
    constexpr std::string_view kNever[] = {"", "def", "dict", "array", "put", "index", "dup"};
    return word.substr(0, 1) != "/" && std::find(std::begin(kNever), std::end(kNever), word) == std::end(kNever);
}

// Where the encrypted part begins; npos when there is none.
size_t EncryptedStart(std::string_view data) {
    // The word may also occur inside other text, so an occurrence counts only with a blank and
    // some data behind it. A zero byte is not skipped, but taken as the first encrypted byte.
    for (size_t at = data.find("eexec"); at != data.npos; at = data.find("eexec", at + 5)) {
        size_t start = at + 5;
        while (start < data.size() && Words::IsBlank(data[start]) && data[start] != '\0') ++start;
        if (start > at + 5 && start < data.size()) return start;
    }
    return data.npos;
}

// Four characters decide: if they are all hexadecimal digits, the encrypted part is taken as text.
bool IsHexText(std::string_view bytes) {
    return bytes.substr(0, 4).find_first_not_of("0123456789abcdefABCDEF") == bytes.npos;
}

}  // namespace

Type1Font::Type1Font(std::string_view data) : encoding_(256) {
    Type1Segments segments;
    // From here on data may point into segments, which therefore has to live until the constructor
    // ends.
    if (!data.empty() && data[0] == '\x80' && PfbToSegments(data, segments)) data = segments.program;
    const size_t start = EncryptedStart(data);
    // Without an encrypted part start is npos, and substr gives the whole data as clear text.
    ReadClearText(data.substr(0, start));
    if (start != data.npos) {
        std::string_view cipher = data.substr(start);
        Type1Segments decoded;
        // If the conversion fails, the cipher is decrypted as it stands. The view set here points
        // into decoded, so that must outlive the decryption.
        if (IsHexText(cipher) && PfaToSegments(data, decoded)) {
            cipher = std::string_view(decoded.program).substr(decoded.length1, decoded.length2);
        }
        privateText_ = Type1Decrypt(cipher, kType1EexecKey, 4);
        ReadPrivateText();
    }
    // An empty glyph list is the sign that decryption gave nothing usable; the same parser then
    // runs over the raw data.
    if (glyphs_.empty()) {  // some programs are not encrypted at all
        privateText_ = data;
        ReadPrivateText();
    }
}

void Type1Font::ReadClearText(std::string_view text) {
    if (const size_t name = text.find("/FontName"); name != text.npos) {
        const std::string_view word = Words(text, name + 9).Next();
        if (word.substr(0, 1) == "/") fontName_ = word.substr(1);
    }
    // A matrix is taken only with all six numbers and an inverse; otherwise the one already set
    // remains.
    if (const std::vector<double> m = NumbersOf(text, "/FontMatrix", 6); m.size() == 6) {
        const Matrix matrix{m[0], m[1], m[2], m[3], m[4], m[5]};
        if (matrix.IsInvertible()) matrix_ = matrix;
    }
    weightVector_ = NumbersOf(text, "/WeightVector", kMaxMasters);
    if (const size_t encoding = text.find("/Encoding"); encoding != text.npos) ReadEncoding(text.substr(encoding + 9));
}

// "StandardEncoding def", a list of "dup 65 /A put", or an array of names.
void Type1Font::ReadEncoding(std::string_view text) {
    Words words(text);
    std::string_view word = words.Next();
    if (word == "StandardEncoding") {
        const EncodingNames& standard = NamesOfEncoding(NamedEncoding::Standard);
        encoding_.assign(standard.begin(), standard.end());
        return;
    }
    if (word == "[") {
        // The position in the array is the code. ".notdef" leaves its entry untouched but still
        // uses up a code, and the first word that is no name ends the list.
        for (std::string& name : encoding_) {
            word = words.Next();
            if (word.substr(0, 1) != "/") break;
            if (word != "/.notdef") name = word.substr(1);
        }
        return;
    }
    // Words before the first "dup", such as the loop that fills the array with .notdef, are passed
    // over. "dup 65 /A put" then sets entry 65 to "A". Codes outside 0..255 are ignored.
    for (; !word.empty() && word != "def" && word != "readonly"; word = words.Next()) {
        if (word != "dup") continue;
        const int code = ParseCode(words.Next());
        word = words.Next();
        if (code >= 0 && code < 256 && word.substr(0, 1) == "/") encoding_[static_cast<size_t>(code)] = word.substr(1);
    }
}

void Type1Font::ReadPrivateText() {
    const std::string_view text = privateText_;
    // Has to come before the subroutines, because Decrypted uses lenIV_ as the number of leading
    // bytes to drop.
    if (const std::vector<double> lenIV = NumbersOf(text, "/lenIV", 1); !lenIV.empty()) {
        lenIV_ = static_cast<int>(std::clamp(lenIV[0], -1.0, 255.0));
    }
    // A charstring or subroutine: its length, a word, one blank and the bytes.
    const auto readBinary = [](Words& words, std::string_view& bytes) {
        const int length = ParseCode(words.Next());
        if (length < 0 || !CanStartBinary(words.Next())) return false;
        // Jumping over the bytes by their length keeps binary data from being cut into words.
        bytes = words.Binary(static_cast<size_t>(length));
        return true;
    };

    if (const size_t subrs = text.find("/Subrs"); subrs != text.npos) {
        Words words(text, subrs + 6);
        // The next name ends the table, since entries begin with "dup". A damaged entry ends it
        // too, and those read before it are kept.
        for (std::string_view word = words.Next(); !word.empty() && word[0] != '/'; word = words.Next()) {
            if (word != "dup") continue;
            const int index = ParseCode(words.Next());
            std::string_view bytes;
            if (index < 0 || static_cast<size_t>(index) >= kMaxSubrs || !readBinary(words, bytes)) break;
            // Entries may come in any order or leave gaps; skipped indices stay empty.
            if (static_cast<size_t>(index) >= subrs_.size()) subrs_.resize(static_cast<size_t>(index) + 1);
            subrs_[static_cast<size_t>(index)] = Decrypted(bytes);
        }
    }

    // Goes on to the next "/CharStrings" as long as no glyph has been found, since the key can
    // also appear where no charstrings follow.
    for (size_t at = text.find("/CharStrings"); at != text.npos && glyphs_.empty();
         at = text.find("/CharStrings", at)) {
        at += 12;
        Words words(text, at);
        for (std::string_view word = words.Next(); !word.empty(); word = words.Next()) {
            // An "end" counts only after the first glyph; one that comes earlier does not close
            // the dictionary.
            if (word == "end" && !glyphs_.empty()) break;
            std::string_view bytes;
            if (word[0] == '/' && readBinary(words, bytes)) glyphs_.push_back({word.substr(1), bytes});
        }
    }
    // emplace keeps the first entry, so of two glyphs with the same name the earlier one is found
    // by name.
    for (uint32_t glyph = 0; glyph < glyphs_.size(); ++glyph) glyphsByName_.emplace(glyphs_[glyph].name, glyph);
}

// A negative lenIV says that charstrings are not encrypted.
std::string Type1Font::Decrypted(std::string_view charstring) const {
    if (lenIV_ < 0) return std::string(charstring);
    return Type1Decrypt(charstring, kType1CharstringKey, static_cast<size_t>(lenIV_));
}

int32_t Type1Font::GlyphByName(std::string_view name) const {
    const auto found = glyphsByName_.find(name);
    return found == glyphsByName_.end() ? -1 : static_cast<int32_t>(found->second);
}

// Adds a glyph to the outline from the given start and returns its advance. The index must be
// below GlyphCount(), as it is not checked here.
double Type1Font::DrawGlyph(uint32_t glyph, double dx, double dy, bool accentsAllowed,
                            base::GlyphOutline& outline) const {
    CharstringPen pen(matrix_, outline);
    pen.x = dx;
    pen.y = dy;
    const Type1Result result = RunType1Charstring(Decrypted(glyphs_[glyph].charstring), {subrs_, weightVector_}, pen);
    if (result.accented && accentsAllowed) {
        const AccentedGlyph& a = *result.accented;
        const EncodingNames& names = NamesOfEncoding(NamedEncoding::Standard);
        const auto draw = [&](int code, double x, double y) {
            // Parts are given as codes of the standard encoding, whatever encoding the font itself
            // has. A part the font lacks is left out.
            const int32_t part = code >= 0 && code < 256 ? GlyphByName(names[static_cast<size_t>(code)]) : -1;
            // Passing false limits the recursion to one level, so a glyph that names itself as a
            // part cannot loop. The widths of the parts are ignored.
            if (part >= 0) DrawGlyph(static_cast<uint32_t>(part), x, y, false, outline);
        };
        draw(a.baseCode, 0, 0);
        draw(a.accentCode, a.accentX, a.accentY);
    }
    // The width is in charstring units; with a matrix scale of 0.001, 600 becomes 0.6.
    return result.width * matrix_.a;
}

bool Type1Font::Outline(uint32_t glyph, base::GlyphOutline& outline) const {
    // Cleared before the index is checked, so a failed call leaves an empty outline, not the
    // previous glyph.
    outline.verbs.clear();
    outline.points.clear();
    if (glyph >= GlyphCount()) return false;
    DrawGlyph(glyph, 0, 0, true, outline);
    return true;
}

double Type1Font::Advance(uint32_t glyph) const {
    base::GlyphOutline outline;
    // The width comes from running the charstring, so a scratch outline takes the drawing. Accents
    // are turned off because the parts do not affect the width.
    return glyph < GlyphCount() ? DrawGlyph(glyph, 0, 0, false, outline) : 0;
}

}  // namespace tavro
