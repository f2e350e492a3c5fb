#include <gtest/gtest.h>

#include "engine/content/object_edits.h"
#include "engine/content/text_replacement.h"
#include "text_page.h"

namespace tavro {
namespace {

std::string Edited(const PsrContent& content, std::vector<ContentChange> changes) {
    EXPECT_TRUE(SortChanges(changes));
    return ApplyChanges(content.text, changes);
}

// The content with the first `wanted` of the page replaced, or "refused".
std::string Replaced(const std::string& content, const char* wanted, const char* by) {
    const TextPage page(content);
    const TextFlow flow = FlowText(*page.text, ReadableRuns(*page.text));
    const std::u16string text = base::DecodeUtf8(wanted);
    const size_t at = flow.text.find(text);
    if (at == std::u16string::npos) return "not found";
    const auto ops = ParseContentOps(content);
    const auto changes =
        ReplaceText(*ops, *page.text, text, std::span(flow.places).subspan(at, text.size()), base::DecodeUtf8(by));
    return changes ? Edited(*ops, *changes) : "refused";
}

TEST(TextReplacement, ChangesOnlyTheStringThatIsMeant) {
    const struct {
        const char *content, *wanted, *by, *expected;
    } cases[] = {
        {"BT /F1 9 Tf (one) Tj 0 -20 Td (one) Tj ET % one", "one", "two",
         "BT /F1 9 Tf (two) Tj 0 -20 Td (one) Tj ET % one"},
        {"BT /F1 9 Tf [(He) 20 (llo)]TJ ET", "Hello", "Hallo", "BT /F1 9 Tf [(Ha) 20 (llo)]TJ ET"},
        {"BT /F1 9 Tf [(He) 20 (llo)]TJ ET", "Hello", "Hi", "BT /F1 9 Tf [(Hi) 20 ()]TJ ET"},
        {"BT /F1 9 Tf <616263> Tj ET", "b", "xy", "BT /F1 9 Tf <61787963> Tj ET"},
        {"BT /F1 9 Tf (a\\)b) Tj ET", "b", "(\\", "BT /F1 9 Tf (a\\)\\(\\\\) Tj ET"},
        {"BT /F1 9 Tf (one two) Tj ET", " two", "", "BT /F1 9 Tf (one) Tj ET"},
        // A blank that only the distance makes has no letters to give way.
        {"BT /F1 9 Tf (foo) Tj 20 0 Td (bar) Tj ET", "foo bar", "foo my bar",
         "BT /F1 9 Tf (foo) Tj 20 0 Td (my bar) Tj ET"},
        {"BT /F1 9 Tf 1 2 (abc) \" ET", "b", "x", "BT /F1 9 Tf 1 2 (axc) \" ET"},
        {"BT /He 9 Tf (cba) Tj ET", "אב", "אדב", "BT /He 9 Tf (cbda) Tj ET"},
        {"BT /F1 9 Tf (one) Tj ET", "one", "\xD7\x90", "refused"},
    };
    for (const auto& c : cases) EXPECT_EQ(Replaced(c.content, c.wanted, c.by), c.expected) << c.content;
}

TEST(ObjectEdits, DeleteAnObjectAndNothingElse) {
    const struct {
        const char* content;
        int32_t first, last;
        const char* expected;
    } cases[] = {
        {"BT /F1 9 Tf (a)Tj ET", 2, 2, "BT /F1 9 Tf  ET"},
        {"1 g 0 0 m 9 0 l h f 2 w", 1, 4, "1 g  2 w"},
        {"q 0 0 9 9 re W f (x) Unknown Q", 1, 3, "q 0 0 9 9 re W n (x) Unknown Q"},
        // What follows on the line stays where it was.
        {"BT /F1 10 Tf 50 Tz (ab) Tj (c) Tj ET", 3, 3, "BT /F1 10 Tf 50 Tz [-1000] TJ (c) Tj ET"},
        {"BT /F1 10 Tf 1 2 (ab) \" (c) Tj ET", 2, 2, "BT /F1 10 Tf 1 Tw 2 Tc T* [-1400] TJ (c) Tj ET"},
    };
    for (const auto& c : cases) {
        const TextPage page(c.content);
        const auto ops = ParseContentOps(c.content);
        EXPECT_EQ(Edited(*ops, DeleteOperations(*ops, *page.text, {c.first, c.last})), c.expected) << c.content;
    }
}

TEST(ObjectEdits, TransformKeepsClipsAndSettings) {
    const Matrix move = Matrix::Translate(10, 20);
    const struct {
        const char* content;
        int32_t first, last;
        const char* expected;
    } cases[] = {
        {"/Im1 Do", 0, 0, "q\n1 0 0 1 10 20 cm\n/Im1 Do\nQ\n"},
        {"0 g BT /F1 9 Tf 2 Tc 3 Tc (a) Tj ET 1 g", 5, 5,
         "0 g q\n1 0 0 1 10 20 cm\nBT /F1 9 Tf 2 Tc 3 Tc (a) Tj ET\nQ\n/F1 9 Tf\n3 Tc\n 1 g"},
        {"0 0 9 9 re W f", 0, 2, "q\n1 0 0 1 10 20 cm\n0 0 9 9 re W f\nQ\n0 0 9 9 re\nW\nn\n"},
    };
    for (const auto& c : cases) {
        const auto ops = ParseContentOps(c.content);
        EXPECT_EQ(Edited(*ops, TransformOperations(*ops, {c.first, c.last}, move)), c.expected) << c.content;
    }
    const auto clipping = ParseContentOps("BT 7 Tr (a) Tj ET");
    EXPECT_TRUE(TransformOperations(*clipping, {2, 2}, move).empty());
}

}  // namespace
}  // namespace tavro
