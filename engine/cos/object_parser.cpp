#include "engine/cos/object_parser.h"

#include <algorithm>
#include <optional>

namespace tavro {
namespace {

// Far beyond what real files nest, and small enough for the walks over parsed objects to recurse.
constexpr int kMaxNesting = 500;

constexpr std::string_view kEndstream = "endstream";

bool IsKeyword(const CosToken& token, std::string_view text) {
    return token.kind == CosTokenKind::Keyword && token.text == text;
}

// A container that is still open here was never closed.
bool EndsObject(const CosToken& token) {
    if (token.kind == CosTokenKind::End) return true;
    constexpr std::string_view kOutside[] = {"endobj", "obj", "endstream", "trailer", "startxref"};
    return token.kind == CosTokenKind::Keyword &&
           std::find(std::begin(kOutside), std::end(kOutside), token.text) != std::end(kOutside);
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

    IPtr<IPdfObj> Object() {
        const CosToken token = lexer_.Next();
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
                return Nested(&ObjectParser::DictOrStream);
            case CosTokenKind::ArrayOpen:
                return Nested(&ObjectParser::Array);
            case CosTokenKind::Keyword:
                if (token.text == "null") return NewPdfNull();
                if (token.text == "true" || token.text == "false") return NewPdfBool(token.text == "true");
                return {};
            default:
                return {};
        }
    }

  private:
    IPtr<IPdfObj> Nested(IPtr<IPdfObj> (ObjectParser::*parse)()) {
        if (nesting_ == kMaxNesting) return {};
        ++nesting_;
        IPtr<IPdfObj> result = (this->*parse)();
        --nesting_;
        return result;
    }

    IPtr<IPdfObj> IntegerOrReference(const CosToken& first) {
        if (lexer_.Peek().kind == CosTokenKind::Integer) {
            CosToken second = lexer_.Next();
            if (IsKeyword(lexer_.Peek(), "R")) {
                lexer_.Next();
                return NewPdfRef(static_cast<int32_t>(first.intValue), static_cast<uint16_t>(second.intValue));
            }
            lexer_.Unget(std::move(second));
        }
        return NewPdfInt(first.intValue);
    }

    IPtr<IPdfObj> Array() {
        IPtr<IPdfArray> array = NewPdfArray();
        while (true) {
            const CosToken next = lexer_.Peek();
            if (next.kind == CosTokenKind::DictClose || EndsObject(next)) return array;
            if (next.kind == CosTokenKind::ArrayClose) {
                lexer_.Next();
                return array;
            }
            if (const IPtr<IPdfObj> element = Object()) array->Append(element);
        }
    }

    IPtr<IPdfObj> DictOrStream() {
        const IPtr<IPdfDict> dict = NewPdfDict();
        while (!EndsObject(lexer_.Peek())) {
            const CosToken key = lexer_.Next();
            if (key.kind == CosTokenKind::DictClose) break;
            if (key.kind != CosTokenKind::Name) continue;
            // A key without a value must not swallow the end of its dictionary.
            const CosToken next = lexer_.Peek();
            if (next.kind == CosTokenKind::DictClose || EndsObject(next)) continue;
            if (const IPtr<IPdfObj> value = Object()) dict->Set(key.text, value);
        }
        if (!IsKeyword(lexer_.Peek(), "stream")) return dict;
        lexer_.Next();
        return StreamWithData(*dict);
    }

    IPtr<IPdfObj> StreamWithData(const IPdfDict& dict) {
        SkipLineEnd();
        const int64_t start = lexer_.Reader().Position();
        const int64_t size = DataSize(dict, start);
        const IPtr<IPdfStreamObj> stream = NewPdfStreamObj();
        for (uint32_t i = 0; i < dict.Count(); ++i) stream->Set(dict.KeyAt(i), dict.ValueAt(i));
        AttachData(*stream, start, size);
        lexer_.Seek(start + size);
        if (IsKeyword(lexer_.Peek(), kEndstream)) lexer_.Next();
        return stream;
    }

    // The one behind the keyword "stream". Some producers put blanks before it.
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
            if (byte != ' ') break;
        }
        reader.Seek(start);
    }

    int64_t DataSize(const IPdfDict& dict, int64_t start) {
        const int64_t left = std::max<int64_t>(0, lexer_.Reader().Stream()->Size() - start);
        const int64_t declared = DeclaredLength(dict);
        if (declared >= 0 && declared <= left && EndstreamFollows(start + declared)) return declared;
        if (const std::optional<int64_t> end = FindEndstream(start, left)) return WithoutLineEnd(start, *end) - start;
        return declared >= 0 ? std::min(declared, left) : left;
    }

    int64_t DeclaredLength(const IPdfDict& dict) {
        const IPtr<IPdfObj> length = dict.Get("Length");
        if (const int32_t objNum = RefObjNum(length)) return lengths_.IndirectLength(objNum);
        return GetIntOr(length, -1);
    }

    // A stream's /Length is often wrong. It counts only when the end of the stream, or of its object, really follows.
    bool EndstreamFollows(int64_t end) {
        char text[16];
        const std::string_view bytes = ReadAt(end, text, sizeof text);
        const size_t first = bytes.find_first_not_of(std::string_view("\0\t\n\f\r ", 6));
        if (first == std::string_view::npos) return false;
        return bytes.substr(first).starts_with(kEndstream) || bytes.substr(first).starts_with("endobj");
    }

    std::optional<int64_t> FindEndstream(int64_t start, int64_t left) {
        if (!lengths_.searchesForEnd) return {};
        std::string window(64 * 1024, '\0');
        const int64_t step = static_cast<int64_t>(window.size() - kEndstream.size());
        for (int64_t done = 0; done < left; done += step) {
            if ((lengths_.budget -= step) < 0) return {};
            const size_t found = ReadAt(start + done, window.data(), window.size()).find(kEndstream);
            if (found != std::string_view::npos) return start + done + static_cast<int64_t>(found);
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

IPtr<IPdfObj> ParseCosToken(CosLexer& lexer, const CosToken& token) {
    StreamLengthSource lengths;
    return ObjectParser(lexer, lengths).FromToken(token);
}

bool ParseIndirectObject(CosLexer& lexer, ParsedIndirectObject& result, StreamLengthSource& lengths) {
    result = {};
    if (lengths.budget < 0) return false;
    const BudgetedRead read(lexer, lengths);
    const CosToken number = lexer.Next();
    if (number.kind != CosTokenKind::Integer) return false;
    const CosToken generation = lexer.Next();
    if (generation.kind != CosTokenKind::Integer) return false;
    const CosToken keyword = lexer.Next();
    if (!IsKeyword(keyword, "obj")) return false;
    result.objNum = static_cast<int32_t>(number.intValue);
    result.generation = static_cast<uint16_t>(generation.intValue);
    result.position = keyword.position;
    result.object = ObjectParser(lexer, lengths).Object();
    if (IsKeyword(lexer.Peek(), "endobj")) lexer.Next();
    return true;
}

}  // namespace tavro
