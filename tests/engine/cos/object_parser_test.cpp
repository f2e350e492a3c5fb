/*
 * Feeds well-formed and broken object text to the parser and checks what it makes of it. Simple
 * cases are parsed, serialized and compared with the result of a cleaner spelling, while streams
 * and large dictionaries are examined through their objects. For indirect stream lengths the
 * parser asks a StreamLengthSource, which the tests supply themselves.
 */
#include "engine/cos/object_parser.h"

#include <gtest/gtest.h>

#include "engine/cos/serialize.h"
#include "string_stream.h"

namespace tavro {
namespace {

std::string Written(const IPtr<IPdfObj>& object) {
    if (!object) return "nothing";
    const IPtr<StringStream> out(new StringStream);
    SerializeObject(*object, out);
    return out->text;
}

// Both sides of a comparison pass through here, so the tests need not know the serializer's
// spacing or line ends.
std::string Reread(const std::string& text) {
    CosLexer lexer(NewMemoryPdfStreamFromString(text));
    return Written(ParseCosObject(lexer));
}

// Unknown words and stray values are dropped without losing their neighbours: in "[1 0 S]" the two
// integers stay as they are, because no R made them a reference. Containers that are cut off end
// where the text ends.
TEST(ObjectParser, ReadsWhatIsThereAndLeavesOutTheRest) {
    const struct {
        std::string text, sameAs;
    } cases[] = {
        {"[1 0 R 2]", "[1 0 R 2]"},
        {"[1 0 S]", "[1 0]"},
        {"[1 2 3 R]", "[1 2 3 R]"},
        {"[/A (x) <41> true null 2.5]", "[/A(x)<41>true null 2.5]"},
        {"[1 2", "[1 2]"},
        {"[1 >>", "[1]"},
        {"<< /A 1 2 /B 3 >>", "<</A 1/B 3>>"},
        {"<< /A 1 /A 2 >>", "<</A 2>>"},
        {"[<< /A 1 /B >> 7]", "[<</A 1>>7]"},  // a key without a value
        {"<< /A [1 2 endobj 5 0 obj << /C 3 >>", "<</A [1 2]>>"},
        {"foo", "nothing"},
        {"[3 0 R4 0R]", "[3 0 R 4 0 R]"},
        {"<</A 1 0 Rendobj", "<</A 1 0 R>>"},
        {"[--5 1.5.2 0.0-7 612pt - 7]", "[-5. 1.5 0. 612. 0. 7]"},  // the last stays the sixth
        {"<</A<</B 1>>stream\nx\nendstream", "<</A<</B 1>>>>stream\nx\nendstream"},
        {"<</A 1>>>>streamx\nendstream", "<</A 1>>stream\nx\nendstream"},
    };
    for (const auto& [text, sameAs] : cases) EXPECT_EQ(Reread(text), Reread(sameAs)) << text;
    // The table compares "[1 0 R 2]" with itself, which would also hold if the R were lost on both
    // sides. This line rules that out.
    EXPECT_NE(Reread("[1 0 R 2]"), Reread("[1 0 2]"));
}

// A million open brackets must not become a million levels. The loop goes down through the first
// elements and counts arrays until it meets something else.
TEST(ObjectParser, EndlessNestingEndsAtALimit) {
    const std::string open(1'000'000, '[');
    CosLexer lexer(NewMemoryPdfStreamFromString(open + "1"));
    int depth = 0;
    for (IPtr<IPdfObj> object = ParseCosObject(lexer); AsArray(object); object = AsArray(object)->Get(0)) ++depth;
    EXPECT_GE(depth, 100);
    EXPECT_LE(depth, 1000);
}

// Knows the length of object 8 alone; -1 tells the parser that a length cannot be had, as for "9 0
// R" below.
class Lengths : public StreamLengthSource {
    int64_t IndirectLength(int32_t objNum) override { return objNum == 8 ? 6 : -1; }
};

// The data is six bytes long and itself ends in line ends. Where Length is no help, the search for
// endstream must therefore take off exactly one line end, or the data would come out shorter.
TEST(ObjectParser, FindsTheEndOfStreamData) {
    const struct {
        const char* what;
        std::string length, keyword, data;
    } cases[] = {
        {"exact", "6", "stream\r\n", "a\nb\r\n\n"},
        {"line feed before", "6", "stream\n", "a\nb\r\n\n"},
        {"blanks behind the keyword", "6", "stream  \n", "a\nb\r\n\n"},
        {"a blank in place of the line end", "6", "stream ", "a\nb\r\n\n"},
        {"indirect: trailing line ends are data", "8 0 R", "stream\n", "a\nb\r\n\n"},
        {"indirect without its object", "9 0 R", "stream\n", "a\nb\r\n\n"},
        {"too small", "2", "stream\n", "a\nb\r\n\n"},
        {"too large", "7000", "stream\n", "a\nb\r\n\n"},
        {"negative", "-1", "stream\n", "a\nb\r\n\n"},
        {"missing", "null", "stream\n", "a\nb\r\n\n"},
    };
    for (const auto& test : cases) {
        const std::string text =
            "12 3 obj<</Length " + test.length + "/K 1>>" + test.keyword + test.data + "\nendstream\nendobj 5";
        CosLexer lexer(NewMemoryPdfStreamFromString(text));
        ParsedIndirectObject parsed;
        Lengths lengths;
        ASSERT_TRUE(ParseIndirectObject(lexer, parsed, lengths)) << test.what;
        EXPECT_EQ(parsed.objNum, 12);
        EXPECT_EQ(parsed.generation, 3);
        const IPtr<IPdfStreamObj> stream = AsStream(parsed.object);
        ASSERT_TRUE(stream) << test.what;
        EXPECT_EQ(StreamBytes(stream).View(), test.data) << test.what;
        // Length reads as a plain 6 afterwards, even where the text had a reference or a wrong
        // number.
        EXPECT_EQ(GetIntOr(stream->Get("Length"), 0), 6) << test.what;
        // The lexer must stand behind endobj, so that the next token is the 5 at the end of the
        // text.
        EXPECT_EQ(lexer.Next().intValue, 5) << test.what;
    }
}

// The data ends before "7 0 obj" or before a bare endobj, whichever the text has. Otherwise the
// endstream of object 7 would be taken and that object swallowed. The endobj within the
// parentheses is data and does not count.
TEST(ObjectParser, AStreamWithoutItsKeywordEndsWithItsObject) {
    for (const char* text : {"<</Length 10>>stream\n(endobj)Tj\n7 0 obj<<>>stream\nx\nendstream",
                             "<<>>stream\n(endobj)Tj\nendobj\n7 0 obj<<>>stream\nx\nendstream"}) {
        EXPECT_EQ(Reread(text), "<< /Length 10\n>>\nstream\n(endobj)Tj\nendstream");
    }
}

TEST(ObjectParser, ReadsDictionariesOfAnySize) {
    constexpr int kKeys = 200'000;
    std::string text = "<<";
    for (int i = 0; i < kKeys; ++i) text += "/K" + std::to_string(i) + " " + std::to_string(i);
    CosLexer lexer(NewMemoryPdfStreamFromString(text + "/K7 -7>>"));
    const IPtr<IPdfDict> dict = AsDict(ParseCosObject(lexer));
    // Removing K5 moves K7 from index 7 to 6, and setting K5 again puts it last. The second K7 in
    // the text replaced the first one's value in its place, so the count is still kKeys.
    dict->Remove("K5");
    dict->Set("K5", NewPdfInt(-5));
    ASSERT_EQ(dict->Count(), uint64_t{kKeys});
    EXPECT_EQ(dict->KeyAt(6), "K7");
    EXPECT_EQ(dict->KeyAt(kKeys - 1), "K5");
    for (const auto& [key, value] : {std::pair{"K4", 4}, {"K5", -5}, {"K7", -7}, {"K199999", 199999}, {"K", 0}}) {
        EXPECT_EQ(GetIntOr(dict->Get(key), 0), value);
    }
}

// No text gets as far as a stream, so the base class serves as the length source.
TEST(ObjectParser, RejectsWhatIsNoIndirectObject) {
    for (const char* text : {"12 0 5", "12 obj", "/A", ""}) {
        CosLexer lexer(NewMemoryPdfStreamFromString(text));
        ParsedIndirectObject parsed;
        StreamLengthSource lengths;
        EXPECT_FALSE(ParseIndirectObject(lexer, parsed, lengths)) << text;
    }
}

}  // namespace
}  // namespace tavro
