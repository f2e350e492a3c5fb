#include "engine/cos/object_parser.h"

#include <algorithm>
#include <optional>

namespace tavro {
namespace {

// Far beyond what real files nest, and small enough for the walks over parsed objects to recurse.
constexpr int kMaxNesting = 500;
constexpr int kMaxValues = 4'000'000;  // in one object; each takes some fifty bytes

constexpr std::string_view kEndstream = "endstream", kEndobj = "endobj", kStream = "stream";
constexpr std::string_view kSpaces("\0\t\n\f\r ", 6), kDigits = "0123456789";
constexpr size_t kLookAhead = 64;  // bytes that tell what follows a stream's data

bool IsKeyword(const CosToken& token, std::string_view text) {
    return token.kind == CosTokenKind::Keyword && token.text == text;
}

// A container that is still open here was never closed.
bool EndsObject(const CosToken& token) {
    if (token.kind == CosTokenKind::End) return true;
    constexpr std::string_view kOutside[] = {kEndobj, "obj", kStream, kEndstream, "trailer", "startxref"};
    return token.kind == CosTokenKind::Keyword && std::ranges::find(kOutside, token.text) != std::end(kOutside);
}

// Takes the leading bytes that are of the given kind; false without any.
bool Skip(std::string_view& text, std::string_view kind) {
    const size_t count = std::min(text.find_first_not_of(kind), text.size());
    text.remove_prefix(count);
    return count > 0;
}

// "12 0 obj", or what stands behind the last object of a file.
bool StartsNextObject(std::string_view text) {
    Skip(text, kSpaces);
    if (text.starts_with("xref") || text.starts_with("trailer")) return true;
    if (!Skip(text, kDigits) || !Skip(text, kSpaces) || !Skip(text, kDigits)) return false;
    Skip(text, kSpaces);
    return text.starts_with("obj");
}

// Where the first of two words ends that were written without a blank between them: "0obj", "R4", "nullendobj". 0 for
// any other keyword.
size_t GluedWordLength(std::string_view text) {
    if (text.size() > kStream.size() && text.starts_with(kStream)) return kStream.size();
    if (text.size() > 40) return 0;  // the rest is read again, and again if it is of the same make
    constexpr std::string_view kWords[] = {"R", "obj", kEndobj, kEndstream, "null", "true", "false"};
    const auto startsText = [&](std::string_view word) { return text.starts_with(word); };
    const auto* word = std::ranges::find_if(kWords, startsText);
    const size_t length = word != std::end(kWords) ? word->size() : text.find_first_not_of("+-.0123456789");
    if (length >= text.size()) return 0;
    text.remove_prefix(length);
    return std::ranges::any_of(kWords, startsText) || Skip(text, kDigits) ? length : 0;
}

// "--5", "1.5.2", "0.0-12", "612pt": left out, such a number would move all that follow it in its array.
std::optional<double> MalformedNumber(std::string_view text) {
    const bool negative = text.starts_with('-');
    const bool hasSign = Skip(text, "+-");
    std::string_view rest = text;
    Skip(rest, kDigits);
    if (rest.starts_with('.')) rest.remove_prefix(1);
    Skip(rest, kDigits);
    double value = 0;
    if (IsNumberSyntax(std::string(text.substr(0, text.size() - rest.size())), value)) return negative ? -value : value;
    return rest.empty() && (hasSign || !text.empty()) ? std::optional(0.0) : std::nullopt;
}

// Takes what the lexer reads meanwhile off the budget.
class BudgetedRead {
  public:
    BudgetedRead(CosLexer& lexer, StreamLengthSource& lengths)
        : lexer_(lexer), lengths_(lengths), start_(lexer.Reader().Position()) {}
    BudgetedRead(const BudgetedRead&) = delete;
    BudgetedRead& operator=(const BudgetedRead&) = delete;
    ~BudgetedRead() { lengths_.budget -= lexer_.Reader().Position() - start_; }

  private:
    CosLexer& lexer_;
    StreamLengthSource& lengths_;
    const int64_t start_;
};

class ObjectParser {
  public:
    ObjectParser(CosLexer& lexer, StreamLengthSource& lengths) : lexer_(lexer), lengths_(lengths) {}

    bool IndirectObject(ParsedIndirectObject& result) {
        const CosToken number = Next();
        if (number.kind != CosTokenKind::Integer) return false;
        const CosToken generation = Next();
        if (generation.kind != CosTokenKind::Integer || !IsKeyword(Peek(), "obj")) return false;
        result.objNum = static_cast<int32_t>(number.intValue);
        result.generation = static_cast<uint16_t>(generation.intValue);
        result.position = Next().position;
        if (!EndsObject(Peek())) {
            result.object = Object();
            if (!result.object && SkipToFirstKey()) result.object = Nested(&ObjectParser::ParseDictOrStream);
        }
        Take(kEndobj);
        return true;
    }

    IPtr<IPdfObj> Object() {
        ++values_;
        const CosToken token = Next();
        return token.kind == CosTokenKind::Integer ? IntegerOrReference(token) : FromToken(token);
    }

    IPtr<IPdfObj> FromToken(const CosToken& token) {
        switch (token.kind) {
            case CosTokenKind::Name:
                return NewPdfName(token.text);
            case CosTokenKind::Integer:
                return NewPdfInt(token.intValue);
            case CosTokenKind::Real:
                return NewPdfReal(token.realValue);
            case CosTokenKind::LiteralString:
                return NewPdfLitStr(token.text);
            case CosTokenKind::HexString:
                return NewPdfHexStr(token.text);
            case CosTokenKind::DictOpen:
                return Nested(&ObjectParser::ParseDictOrStream);
            case CosTokenKind::ArrayOpen:
                return Nested(&ObjectParser::Array);
            case CosTokenKind::Keyword:
                if (token.text == "null") return NewPdfNull();
                if (token.text == "true" || token.text == "false") return NewPdfBool(token.text == "true");
                if (const std::optional<double> number = MalformedNumber(token.text)) return NewPdfReal(*number);
                return {};
            default:
                return {};
        }
    }

  private:
    // The lexer's next token; of two that are glued together the first.
    const CosToken& Peek() {
        const CosToken& token = lexer_.Peek();
        const size_t length = token.kind == CosTokenKind::Keyword ? GluedWordLength(token.text) : 0;
        if (length == 0) return token;
        CosToken first = CosLexer(NewMemoryPdfStreamFromBytes(token.text.data(), length)).Next();
        first.position = token.position;
        lexer_.Seek(first.position + static_cast<int64_t>(length));
        lexer_.Unget(std::move(first));
        return lexer_.Peek();
    }
    CosToken Next() {
        Peek();
        return lexer_.Next();
    }
    bool Take(std::string_view keyword) {
        if (!IsKeyword(Peek(), keyword)) return false;
        lexer_.Next();
        return true;
    }

    // An object that starts with nonsense and goes on with a name is a dictionary whose "<<" was overwritten.
    bool SkipToFirstKey() {
        uint8_t byte;
        for (int i = 0; i < 4 && lexer_.Reader().Peek(byte); ++i) {
            if (byte == '/') return true;
            lexer_.Reader().Get(byte);
        }
        return false;
    }

    IPtr<IPdfObj> Nested(IPtr<IPdfObj> (ObjectParser::*parse)()) {
        if (nesting_ == kMaxNesting) return {};
        ++nesting_;
        IPtr<IPdfObj> result = (this->*parse)();
        --nesting_;
        return result;
    }

    IPtr<IPdfObj> IntegerOrReference(const CosToken& first) {
        if (Peek().kind == CosTokenKind::Integer) {
            CosToken second = lexer_.Next();
            if (Take("R")) {
                return NewPdfRef(static_cast<int32_t>(first.intValue), static_cast<uint16_t>(second.intValue));
            }
            lexer_.Unget(std::move(second));
        }
        return NewPdfInt(first.intValue);
    }

    bool EndsDict() {
        const CosToken& next = Peek();
        lengths_.hasCutObject |= values_ > kMaxValues;
        return next.kind == CosTokenKind::DictClose || EndsObject(next) || values_ > kMaxValues;
    }

    IPtr<IPdfObj> Array() {
        const IPtr<IPdfArray> array = NewPdfArray();
        while (!EndsDict()) {
            if (lexer_.Peek().kind == CosTokenKind::ArrayClose) {
                lexer_.Next();
                break;
            }
            if (const IPtr<IPdfObj> element = Object()) array->Append(element);
        }
        return array;
    }

    IPtr<IPdfObj> ParseDictOrStream() {
        const IPtr<IPdfDict> dict = NewPdfDict();
        while (!EndsDict()) {
            const CosToken key = lexer_.Next();
            // A key without a value must not swallow the end of its dictionary.
            if (key.kind != CosTokenKind::Name || EndsDict()) continue;
            if (const IPtr<IPdfObj> value = Object()) dict->Set(key.text, value);
        }
        if (lexer_.Peek().kind == CosTokenKind::DictClose) lexer_.Next();
        if (nesting_ > 1) return dict;
        if (Peek().kind == CosTokenKind::DictClose) lexer_.Next();  // one too many
        return Take(kStream) ? ReadStreamData(*dict) : IPtr<IPdfObj>(dict);
    }

    IPtr<IPdfObj> ReadStreamData(const IPdfDict& dict) {
        SkipLineEnd();
        const int64_t start = lexer_.Reader().Position();
        const int64_t size = DataSize(dict, start);
        const IPtr<IPdfStreamObj> stream = NewPdfStreamObj();
        for (uint32_t i = 0; i < dict.Count(); ++i) stream->Set(dict.KeyAt(i), dict.ValueAt(i));
        AttachData(*stream, start, size);
        lexer_.Seek(start + size);
        Take(kEndstream);
        return stream;
    }

    // Skips the line end behind the keyword "stream". Some producers put blanks before it, or a blank in its place.
    void SkipLineEnd() {
        ByteReader& reader = lexer_.Reader();
        const int64_t start = reader.Position();
        uint8_t byte;
        while (reader.Get(byte)) {
            if (byte == '\n') return;
            if (byte == '\r') {
                if (reader.Peek(byte) && byte == '\n') reader.Get(byte);
                return;
            }
            if (byte != ' ' && byte != '\t') break;
        }
        reader.Seek(start);
        if (reader.Peek(byte) && byte == ' ') reader.Get(byte);
    }

    // A stream's /Length is often wrong. It counts only when the end of the stream, or of its object, really follows.
    int64_t DataSize(const IPdfDict& dict, int64_t start) {
        const int64_t left = std::max<int64_t>(0, lexer_.Reader().Stream()->Size() - start);
        const int64_t declared = DeclaredLength(dict);
        if (declared >= 0 && declared <= left && EndFollows(start + declared)) return declared;
        if (const std::optional<int64_t> end = FindEndstream(start, left)) return WithoutLineEnd(start, *end) - start;
        return declared >= 0 ? std::min(declared, left) : left;
    }

    int64_t DeclaredLength(const IPdfDict& dict) {
        const IPtr<IPdfObj> length = dict.Get("Length");
        if (const int32_t objNum = RefObjNum(length)) return lengths_.IndirectLength(objNum);
        return GetIntOr(length, -1);
    }

    bool EndFollows(int64_t end) {
        char buffer[kLookAhead];
        std::string_view text = ReadAt(end, buffer, sizeof buffer);
        Skip(text, kSpaces);
        return text.starts_with("ends") || text.starts_with(kEndobj) || StartsNextObject(text);  // "endsteam" too
    }

    // Finds the end of a stream's data, or the end of the object, where the keyword is missing. Most streams are short,
    // so the window starts small.
    std::optional<int64_t> FindEndstream(int64_t start, int64_t left) {
        if (!lengths_.searchesForEnd) return {};
        std::string window;
        for (int64_t done = 0, step = 1024; done < left; done += step, step = std::min<int64_t>(step * 2, 1 << 16)) {
            if ((lengths_.budget -= step) < 0) return {};
            window.resize(static_cast<size_t>(step) + kLookAhead);
            const std::string_view text = ReadAt(start + done, window.data(), window.size());
            for (size_t at = text.find("end"); at < static_cast<size_t>(step); at = text.find("end", at + 3)) {
                const std::string_view rest = text.substr(at);
                if (rest.starts_with(kEndstream) ||
                    (rest.starts_with(kEndobj) && StartsNextObject(rest.substr(kEndobj.size(), kLookAhead)))) {
                    return start + done + static_cast<int64_t>(at);
                }
            }
        }
        return {};
    }

    // One line end before "endstream" belongs to the keyword, any other to the data.
    int64_t WithoutLineEnd(int64_t start, int64_t end) {
        char text[2] = {};
        const int64_t from = std::max(start, end - 2);
        const std::string_view last = ReadAt(from, text, static_cast<size_t>(end - from));
        if (last.ends_with("\r\n")) return end - 2;
        return last.ends_with('\n') || last.ends_with('\r') ? end - 1 : end;
    }

    void AttachData(IPdfStreamObj& object, int64_t start, int64_t size) {
        const IPtr<IPdfStream>& source = lexer_.Reader().Stream();
        const auto count = static_cast<uint64_t>(size);
        if (const uint8_t* bytes = MemoryStreamBytes(source)) {
            const auto keepAlive = std::make_shared<IPtr<IPdfStream>>(source);
            object.SetSharedData({keepAlive, bytes + start}, count);
            return;
        }
        std::shared_ptr<uint8_t[]> bytes(new uint8_t[count]);
        source->Seek(start, 0);
        const uint64_t read = source->Read(bytes.get(), count);
        object.SetSharedData(std::move(bytes), read);
    }

    std::string_view ReadAt(int64_t position, char* target, size_t size) {
        const IPtr<IPdfStream>& source = lexer_.Reader().Stream();
        source->Seek(position, 0);
        return {target, static_cast<size_t>(source->Read(target, size))};
    }

    CosLexer& lexer_;
    StreamLengthSource& lengths_;
    int nesting_ = 0;
    int values_ = 0;
};

}  // namespace

IPtr<IPdfObj> ParseCosObject(CosLexer& lexer) {
    StreamLengthSource lengths;
    return ParseCosObject(lexer, lengths);
}

IPtr<IPdfObj> ParseCosObject(CosLexer& lexer, StreamLengthSource& lengths) {
    if (lengths.budget < 0) return {};
    const BudgetedRead read(lexer, lengths);
    return ObjectParser(lexer, lengths).Object();
}

bool ParseIndirectObject(CosLexer& lexer, ParsedIndirectObject& result, StreamLengthSource& lengths) {
    result = {};
    if (lengths.budget < 0) return false;
    const BudgetedRead read(lexer, lengths);
    return ObjectParser(lexer, lengths).IndirectObject(result);
}

}  // namespace tavro
