/*
 * Compares the exact text that objects are written as, alone and as indirect objects, with and
 * without encryption. TextOf serializes an object by itself, while Indirect goes through
 * WriteIndirectObject, which supplies the object number that encryption needs. The encryptor is
 * set for the whole program, so the tests that use it hold an Encryptor, which removes it again at
 * the end of their scope.
 */
#include "engine/cos/serialize.h"

#include <gtest/gtest.h>

#include <limits>

#include "string_stream.h"

namespace tavro {
namespace {

std::string TextOf(const IPtr<IPdfObj>& object) {
    const IPtr<StringStream> out(new StringStream);
    object->Serialize(out);
    return out->text;
}

std::string Indirect(uint32_t objNum, const IPtr<IPdfObj>& object) {
    const IPtr<StringStream> out(new StringStream);
    WriteIndirectObject(out, objNum, 0, object);
    return out->text;
}

IPtr<IPdfStreamObj> StreamOf(const std::string& data) {
    const IPtr<IPdfStreamObj> stream = NewPdfStreamObj();
    stream->SetData(data.data(), data.size());
    return stream;
}

// Marks what it was given, so that a test sees what passed through.
std::string Mark(void*, std::string_view plain, uint32_t objNum, uint16_t) {
    // Three characters longer than the data for a one-digit number, so a /Length taken from the
    // plain data would show.
    return std::to_string(objNum) + "<" + std::string(plain) + ">";
}

// The destructor also runs when a check ends the test early, so later tests write plain text
// again.
struct Encryptor {
    Encryptor() { SetStringEncryptor(Mark, nullptr); }
    ~Encryptor() { SetStringEncryptor(nullptr, nullptr); }
};

// PDF numbers have no exponent, so small reals are written out in digits, and infinity, which has
// no form at all, becomes 0. Strings with a zero byte are given with their length, as a plain
// literal would end there: 8 bytes become 15 with the escapes and parentheses.
TEST(Serialize, SingleValues) {
    const struct {
        IPtr<IPdfObj> object;
        std::string text;
    } cases[] = {
        {NewPdfNull(), "null"},
        {NewPdfBool(true), "true"},
        {NewPdfInt(INT64_MIN), "-9223372036854775808"},
        {NewPdfReal(612), "612"},
        {NewPdfReal(-0.0), "0"},
        {NewPdfReal(-2147483648.0), "-2147483648.0"},
        {NewPdfReal(-0.75), "-0.75"},
        {NewPdfReal(0.000000244), "0.000000244"},
        {NewPdfReal(0.00048828125), "0.00048828125"},
        {NewPdfReal(1.2345678), "1.2345678"},
        {NewPdfReal(std::numeric_limits<double>::infinity()), "0"},
        {NewPdfLitStr(""), "()"},
        {NewPdfLitStr(std::string("a\r\n()\\\0\xFF", 8)), std::string("(a\\r\\n\\(\\)\\\\\0\xFF)", 15)},
        {NewPdfHexStr("\x01\xAB"), "<01AB>"},
        {NewPdfName(""), "/"},
        {NewPdfName("A#B c\xE4"), "/A#23B#20c#E4"},
        {NewPdfRef(7, 2), "7 2 R"},
        {NewPdfArray(), "[]"},
        {NewPdfDict(), "<< >>"},
    };
    for (const auto& c : cases) EXPECT_EQ(TextOf(c.object), c.text);
}

TEST(Serialize, Containers) {
    const IPtr<IPdfArray> inner = NewPdfArray(), outer = NewPdfArray();
    inner->Append(NewPdfInt(2));
    inner->Append(NewPdfInt(3));
    outer->Append(NewPdfInt(1));
    outer->Append(inner);
    outer->Append(NewPdfName("N"));
    const IPtr<IPdfDict> dict = NewPdfDict();
    dict->Set("Type", NewPdfName("Page"));
    dict->Set("A b", outer);
    dict->Set("Empty", NewPdfDict());
    // Entries come in the order they were set, not sorted, and the space in the key becomes #20.
    EXPECT_EQ(TextOf(dict), "<< /Type /Page\n/A#20b [1 [2 3] /N]\n/Empty << >>\n>>");
    EXPECT_EQ(Indirect(3, StreamOf("hello")), "3 0 obj\n<< /Length 5\n>>\nstream\nhello\nendstream\nendobj\n");
}

TEST(Serialize, NestingNeedsNoStack) {
    IPtr<IPdfObj> object = NewPdfInt(1);
    std::vector<IPtr<IPdfObj>> levels;  // released one by one
    for (int i = 0; i < 200000; ++i) {
        const IPtr<IPdfArray> array = NewPdfArray();
        array->Append(object);
        levels.push_back(object);
        object = array;
    }
    // 200000 opening brackets, the 1, and 200000 closing ones.
    EXPECT_EQ(TextOf(object).size(), 400001u);
    // Each step frees just the outermost array, as `levels` still holds the one inside. Dropped
    // all at once, the chain would be released by nested destructor calls, one per level.
    while (!levels.empty()) {
        object = levels.back();
        levels.pop_back();
    }
}

TEST(Serialize, EncryptsStringsAndDataOfTheCurrentObject) {
    const Encryptor encryptor;
    ExcludeObjectFromEncryption(9);
    const IPtr<IPdfStreamObj> stream = StreamOf("data");
    stream->Set("S", NewPdfLitStr("text"));
    const std::string plain = "<< /Length 4\n/S (text)\n>>\nstream\ndata\nendstream";
    // /Length is 7, the size of "5<data>", not the 4 bytes of the plain data.
    EXPECT_EQ(Indirect(5, stream), "5 0 obj\n<< /Length 7\n/S (5<text>)\n>>\nstream\n5<data>\nendstream\nendobj\n");
    EXPECT_EQ(Indirect(9, stream), "9 0 obj\n" + plain + "\nendobj\n");
    // Outside an indirect object, and after an encrypted write, the object is what it was.
    EXPECT_EQ(TextOf(stream), plain);
}

TEST(Serialize, LeavesSignaturesAndIdentityStreamsPlain) {
    const Encryptor encryptor;
    const IPtr<IPdfDict> signature = NewPdfDict();
    signature->Set("ByteRange", NewPdfArray());
    signature->Set("Contents", NewPdfHexStr("\x30\x82"));
    signature->Set("M", NewPdfLitStr("now"));
    // /Contents stays plain in a dictionary with /ByteRange, while /M beside it is encrypted.
    EXPECT_EQ(Indirect(4, signature), "4 0 obj\n<< /ByteRange []\n/Contents <3082>\n/M (4<now>)\n>>\nendobj\n");

    const IPtr<IPdfStreamObj> stream = StreamOf("xmp");
    // A Crypt filter without parameters means Identity, so the data must come out without a mark.
    stream->Set("Filter", NewPdfName("Crypt"));
    EXPECT_NE(Indirect(4, stream).find("\nstream\nxmp\nendstream"), std::string::npos);
}

}  // namespace
}  // namespace tavro
