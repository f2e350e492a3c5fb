/*
 * Turns PDF objects into their text and hands it to a stream, encrypting strings and stream data
 * on the way when an encryptor is set. SetStringEncryptor has to come before
 * ExcludeObjectFromEncryption, since it clears the exclusions. WriteIndirectObject keeps the
 * object's number in a thread-local context while it runs, and EncryptForCurrentObject reads it
 * there. Outside such a call the number is 0 and everything comes out plain. Text gathers in
 * memory and goes out before the data of a stream and at the end.
 */
#include "engine/cos/serialize.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <vector>

#include "engine/cos/security.h"
#include "engine/cos/stream.h"

namespace tavro {
namespace {

// What is being encrypted: one for each thread, so that two documents can be written at once.
struct ThreadEncryptionContext {
    uint32_t objNum = 0;  // 0: nothing is being written, and nothing is encrypted
    uint16_t generation = 0;
    StringEncryptFn callback = nullptr;
    void* userData = nullptr;
    uint32_t excluded[4] = {};

    // Unused slots of excluded hold 0. They cannot match by accident, because the number 0 is
    // ruled out first.
    bool IsActive() const {
        return callback && objNum != 0 &&
               std::find(std::begin(excluded), std::end(excluded), objNum) == std::end(excluded);
    }
};
thread_local ThreadEncryptionContext encryption;

constexpr char kHexDigits[] = "0123456789ABCDEF";

// The longest int64_t takes 20 characters with its sign, so to_chars cannot run out of room here.
void AppendInteger(std::string& text, int64_t value) {
    char digits[24];
    text.append(digits, std::to_chars(digits, digits + sizeof digits, value).ptr);
}

// The shortest digits that read back as the very same number, however small: maps and drawings have matrices of a
// millionth. PDF knows no exponents.
void AppendReal(std::string& text, double value) {
    // Whole numbers beyond this get a point: 2147483647 stays bare, 2147483648 becomes
    // 2147483648.0.
    constexpr double kLargestInteger = INT32_MAX;
    // Negative zero equals 0 too and loses its sign. PDF cannot express infinity or NaN, so they
    // also become 0.
    if (value == 0 || !std::isfinite(value)) {
        text += '0';
        return;
    }
    char digits[400];  // the smallest number has 324 decimals
    text.append(digits, std::to_chars(digits, std::end(digits), value, std::chars_format::fixed).ptr);
    // Without a point it would be an integer, which other programs refuse when it is so large.
    if (std::abs(value) > kLargestInteger && value == std::floor(value)) text += ".0";
}

// Bytes that would end the name, and those outside printable ASCII, become # and two hex digits:
// "A B" is written /A#20B. The # itself is escaped as well, or a reader would take it for the
// start of such a code.
void AppendName(std::string& text, std::string_view name) {
    text += '/';
    for (const char c : name) {
        const uint8_t byte = static_cast<uint8_t>(c);
        if (byte <= 0x20 || byte >= 0x7F || std::string_view("#%()/<>[]{}").find(c) != std::string_view::npos) {
            text += '#';
            text += kHexDigits[byte >> 4];
            text += kHexDigits[byte & 15];
        } else {
            text += c;
        }
    }
}

void AppendLiteralString(std::string& text, std::string_view bytes) {
    // The two strings run in parallel: a byte found at index 2, the line feed, is written as a
    // backslash and the letter at index 2. They must keep the same order and length.
    constexpr std::string_view kEscaped = "\b\t\n\f\r()\\";
    constexpr std::string_view kLetters = "btnfr()\\";
    text += '(';
    for (const char c : bytes) {
        const size_t at = kEscaped.find(c);
        if (at != std::string_view::npos) text += '\\';
        text += at != std::string_view::npos ? kLetters[at] : c;
    }
    text += ')';
}

void AppendHexString(std::string& text, std::string_view bytes) {
    text += '<';
    for (const char c : bytes) {
        // Where char is signed, a byte such as 0xE9 would shift as a negative number and give a
        // negative index; hence the cast.
        text += kHexDigits[static_cast<uint8_t>(c) >> 4];
        text += kHexDigits[c & 15];
    }
    text += '>';
}

// Walks an object with its own stack: a value may be nested to any depth. The text is collected and handed out in large
// pieces.
class Serializer {
  public:
    explicit Serializer(const IPtr<IPdfStream>& out) : out_(out) {}

    std::string& Text() { return text_; }
    void Flush() {
        if (!text_.empty()) out_->Write(text_.data(), text_.size());
        text_.clear();
    }

    // Begin writes a simple value whole, but of an array or dictionary just the opening, and
    // pushes a container for the rest. Each round advances the innermost container by one step,
    // until it reports its end and the outer one goes on.
    void Write(const IPtr<IPdfObj>& object) {
        Begin(object, false);
        while (!open_.empty()) {
            Container& container = open_.back();
            // The call may push onto open_ and move its elements, so the reference is not used
            // afterwards. On false nothing was pushed, and the last element is still this
            // container.
            if (container.array ? !NextElement(container) : !NextEntry(container)) open_.pop_back();
        }
    }

  private:
    // An open array or dictionary and the place reached in it. The pointers own nothing: the
    // object must stay alive and unchanged until the walk is over.
    struct Container {
        const IPdfArray* array = nullptr;
        const IPdfDict* dict = nullptr;
        const IPdfStreamObj* stream = nullptr;
        uint32_t next = 0;
        bool isSignature = false;
        bool hasLength = false;
        bool isEncrypted = false;
        std::string encrypted = {};
        StreamBytes plain = {};

        std::string_view Data() const { return isEncrypted ? std::string_view(encrypted) : plain.View(); }
    };

    void Begin(const IPtr<IPdfObj>& object, bool keepPlain) {
        switch (object->Type()) {
            case kPdfNull:
                text_ += "null";
                break;
            case kPdfBool:
                text_ += GetBoolOr(object, false) ? "true" : "false";
                break;
            case kPdfInt:
                AppendInteger(text_, GetIntOr(object, 0));
                break;
            case kPdfReal:
                AppendReal(text_, GetRealOr(object, 0));
                break;
            case kPdfName:
                AppendName(text_, GetNameStr(object));
                break;
            case kPdfString: {
                const IPdfStrVal& value = dynamic_cast<const IPdfStrVal&>(*object);
                // Encryption comes before escaping, because a reader undoes the escapes first and
                // decrypts what is left.
                const std::string bytes = keepPlain ? value.Get() : EncryptForCurrentObject(value.Get());
                value.IsHex() ? AppendHexString(text_, bytes) : AppendLiteralString(text_, bytes);
                break;
            }
            // The target is not visited, so objects that refer to each other cannot make the walk
            // endless.
            case kPdfRef: {
                const IPdfRefNums& reference = dynamic_cast<const IPdfRefNums&>(*object);
                AppendInteger(text_, reference.ObjNum());
                text_ += ' ';
                AppendInteger(text_, reference.Gen());
                text_ += " R";
                break;
            }
            case kPdfArray:
                text_ += '[';
                open_.push_back({.array = AsArray(object).get()});
                break;
            default:
                BeginDict(*AsDict(object), AsStream(object).get());
                break;
        }
    }

    void BeginDict(const IPdfDict& dict, const IPdfStreamObj* stream) {
        text_ += "<< ";
        Container container{.dict = &dict, .stream = stream};
        // PDF leaves the Contents of a signature unencrypted; NextEntry needs this to spot them.
        container.isSignature = encryption.IsActive() && IsSignatureDictionary(dict);
        if (container.stream && encryption.IsActive() && !HasIdentityCryptFilter(dict)) {
            // Encrypted before any entry is written, because Length stands ahead of the data and
            // must give its final size.
            container.encrypted = EncryptForCurrentObject(StreamBytes(*stream).View());
            container.isEncrypted = true;
        } else if (stream) {
            container.plain = StreamBytes(*stream);
        }
        open_.push_back(std::move(container));
    }

    bool NextElement(Container& container) {
        if (container.next >= container.array->Size()) {
            text_ += ']';
            return false;
        }
        if (container.next > 0) text_ += ' ';
        Begin(container.array->Get(container.next++), false);
        return true;
    }

    // Writes one entry for each call. A dictionary of two comes out as "<< /A 1", "/B 2" and ">>"
    // on three lines, an empty one as "<< >>".
    bool NextEntry(Container& container) {
        // The entry before ended with its value; the line ends here.
        if (container.next > 0) text_ += '\n';
        if (container.next >= container.dict->Count()) {
            if (container.stream && !container.hasLength) {
                AppendLength(container);
                text_ += '\n';
            }
            text_ += ">>";
            if (container.stream) WriteData(container);
            return false;
        }
        const uint32_t index = container.next++;
        const std::string key = container.dict->KeyAt(index);
        // The entry's own value is passed over, even when it refers to another object.
        if (container.stream && key == "Length") {
            AppendLength(container);
            return true;
        }
        AppendName(text_, key);
        text_ += ' ';
        const bool keepPlain = container.isSignature && key == "Contents";
        // This may push a container and invalidate the reference, so next was advanced before.
        Begin(container.dict->ValueAt(index), keepPlain);
        return true;
    }

    // The length of the data that is written counts, not the entry: encryption changes it, and the object stays as it
    // is.
    void AppendLength(Container& container) {
        container.hasLength = true;
        text_ += "/Length ";
        AppendInteger(text_, static_cast<int64_t>(container.Data().size()));
    }

    void WriteData(const Container& container) {
        text_ += "\nstream\n";
        if (const std::string_view data = container.Data(); !data.empty()) {
            // The data goes past the buffer, so the text collected so far has to be written first,
            // or it would land behind the data.
            Flush();
            out_->Write(data.data(), data.size());
        }
        text_ += "\nendstream";
    }

    const IPtr<IPdfStream>& out_;
    std::string text_;
    std::vector<Container> open_;
};

}  // namespace

void SerializeObject(const IPdfObj& object, const IPtr<IPdfStream>& out) {
    Serializer serializer(out);
    serializer.Write(IPtr<IPdfObj>(const_cast<IPdfObj*>(&object)));
    serializer.Flush();
}

std::string SerializedText(const IPtr<IPdfObj>& object) {
    const IPtr<IPdfStream> text = NewMemoryPdfStream();
    if (object) SerializeObject(*object, text);
    return {reinterpret_cast<const char*>(MemoryStreamBytes(text)), static_cast<size_t>(text->Size())};
}

void WriteIndirectObject(const IPtr<IPdfStream>& out, uint32_t objNum, uint16_t generation,
                         const IPtr<IPdfObj>& object) {
    // The destructor clears the number on every way out, also when the stream throws. A number
    // left behind would make later plain writing pass through the encryptor.
    struct CurrentObject {
        CurrentObject(uint32_t number, uint16_t gen) {
            encryption.objNum = number;
            encryption.generation = gen;
        }
        ~CurrentObject() {
            encryption.objNum = 0;
            encryption.generation = 0;
        }
    } current(objNum, generation);

    Serializer serializer(out);
    AppendInteger(serializer.Text(), objNum);
    serializer.Text() += ' ';
    AppendInteger(serializer.Text(), generation);
    serializer.Text() += " obj\n";
    // A null pointer still gives a complete numbered object, with the PDF null as its value.
    serializer.Write(object ? object : NewPdfNull());
    serializer.Text() += "\nendobj\n";
    serializer.Flush();
}

void WritePlainObject(const IPtr<IPdfStream>& out, uint32_t objNum, uint16_t generation, const IPtr<IPdfObj>& object) {
    WriteToStream(out, std::to_string(objNum) + ' ' + std::to_string(generation) + " obj\n");
    // No number is set for the encryptor, so strings pass unchanged as long as this is not called
    // from within WriteIndirectObject.
    SerializeObject(*object, out);
    WriteToStream(out, "\nendobj\n");
}

void WriteToStream(const IPtr<IPdfStream>& out, const std::string& text) {
    if (!text.empty()) out->Write(text.data(), text.size());
}

void SetStringEncryptor(StringEncryptFn callback, void* userData) {
    encryption = ThreadEncryptionContext();
    encryption.callback = callback;
    encryption.userData = userData;
}

void ExcludeObjectFromEncryption(uint32_t objNum) {
    uint32_t* free = std::find(std::begin(encryption.excluded), std::end(encryption.excluded), 0u);
    // With all four slots taken, a further number is not recorded.
    if (free != std::end(encryption.excluded)) *free = objNum;
}

std::string EncryptForCurrentObject(std::string_view bytes) {
    if (!encryption.IsActive()) return std::string(bytes);
    return encryption.callback(encryption.userData, bytes, encryption.objNum, encryption.generation);
}

}  // namespace tavro
