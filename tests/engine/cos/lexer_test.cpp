/*
 * Checks how the lexer cuts bytes into tokens, and how tokens can be given back. Tokens reads a
 * text to its end and joins what Describe makes of each token, so that a whole sequence is
 * compared as one string. The kind shows in the brackets or prefix, which tells a real number from
 * a keyword that only looks like one.
 */
#include "engine/cos/lexer.h"

#include <gtest/gtest.h>

namespace tavro {
namespace {

// One letter for each kind, with the value behind it.
std::string Describe(const CosToken& token) {
    switch (token.kind) {
        case CosTokenKind::End:
            return "end";
        case CosTokenKind::Error:
            return "error:" + token.text;
        case CosTokenKind::Name:
            return "/" + token.text;
        case CosTokenKind::Integer:
            return std::to_string(token.intValue);
        case CosTokenKind::Real:
            return "real:" + std::to_string(token.realValue);
        case CosTokenKind::LiteralString:
            return "(" + token.text + ")";
        case CosTokenKind::HexString:
            return "<" + token.text + ">";
        case CosTokenKind::DictOpen:
            return "<<";
        case CosTokenKind::DictClose:
            return ">>";
        case CosTokenKind::ArrayOpen:
            return "[";
        case CosTokenKind::ArrayClose:
            return "]";
        case CosTokenKind::Keyword:
            return token.text;
    }
    return "?";
}

std::string Tokens(const std::string& text) {
    CosLexer lexer(NewMemoryPdfStreamFromString(text));
    std::string result;
    // An error is a token like others and does not end the loop; only End does.
    for (CosToken token = lexer.Next(); token.kind != CosTokenKind::End; token = lexer.Next()) {
        result += (result.empty() ? "" : " ") + Describe(token);
    }
    return result;
}

// What is no proper number becomes a keyword with its text unchanged. 9223372036854775808 is one
// more than a signed 64-bit integer holds, while its negative just fits. A vertical tab does not
// separate tokens.
TEST(Lexer, CutsBytesIntoTokens) {
    // An octal escape takes at most three digits, so "\0619" is "1" and then "9". Hex strings skip
    // blanks and wrong letters, and fill up an odd digit with 0: "414" gives "A@". In names, "#"
    // without two hex digits stays as it is.
    const struct {
        std::string text, tokens;
    } cases[] = {
        {"<<>>", "<< >>"},
        {"/a/b[1]", "/a /b [ 1 ]"},
        {"% comment\n12", "12"},
        {"1\v2", "1\v2"},
        {") {x", ") {x"},
        // Numbers
        {"+.5 5. -0.25 1e5 1.5E-1", "real:0.500000 real:5.000000 real:-0.250000 real:100000.000000 real:0.150000"},
        {"0x1F +$FF -9223372036854775808", "31 255 -9223372036854775808"},
        {"9223372036854775808 --5 + . 1.2.3 12abc", "9223372036854775808 --5 + . 1.2.3 12abc"},
        // Strings
        {"(a(b)c)", "(a(b)c)"},
        {"(a\\\nb)", "(ab)"},
        {"(\\101\\0619\\q\\))", "(A19q))"},
        {"(abc", "error:abc"},
        {"<> < 4 1 > <414> <4G1>", "<> <A> <A@> <A>"},
        {"<41", "error:A"},
        {">", "error:>"},
        // Names
        {"/A#42#20#23 /", "/AB # /"},
        {"/A#zzB /C#/D#1 5 /A#4", "/A#zzB /C# /D#1 5 /A#4"},
    };
    for (const auto& [text, tokens] : cases) EXPECT_EQ(Tokens(text), tokens) << text;
}

TEST(Lexer, GivesBackTwoTokensAndKnowsTheirPlaces) {
    CosLexer lexer(NewMemoryPdfStreamFromString("  1 22 333"));
    const CosToken first = lexer.Next(), second = lexer.Next();
    EXPECT_EQ(first.position, 2);
    EXPECT_EQ(second.position, 4);
    // The token read last goes back first, so that they come out again in their old order. There
    // is room for two, and a third throws.
    lexer.Unget(second);
    lexer.Unget(first);
    EXPECT_THROW(lexer.Unget(first), std::logic_error);
    EXPECT_EQ(lexer.Next().intValue, 1);
    EXPECT_EQ(lexer.Peek().intValue, 22);
    EXPECT_EQ(lexer.Next().intValue, 22);
    EXPECT_EQ(lexer.Next().intValue, 333);
    // Positions count bytes from the start, so a token's position can be used to read it again.
    lexer.Seek(4);
    EXPECT_EQ(lexer.Next().intValue, 22);
}

}  // namespace
}  // namespace tavro
