#include <gtest/gtest.h>

#include <cstring>

#include "engine/api/page_objects.h"
#include "engine/api/text.h"
#include "engine/content/editing/line_shift.h"
#include "engine/content/editing/object_edits.h"
#include "engine/content/editing/shown_texts.h"
#include "engine/content/editing/text_replacement.h"
#include "engine/data/builtin_fonts.h"
#include "text_page.h"

namespace tavro {
namespace {

using namespace std::string_literals;

std::string Edited(const PsrContent& content, std::vector<ContentChange> changes) {
    EXPECT_TRUE(SortChanges(changes));
    return SerializeContentOps(content, changes);
}

// The content with the first of each text replaced, or "refused".
std::string Replaced(const TextPage& page, std::initializer_list<std::pair<const char*, const char*>> replacements,
                     const TextEncoder& encode = EncodeTextForFont, const OtherFontEncoder& encodeInOther = {}) {
    const TextFlow flow = JoinTextRuns(*page.text, ReadableRuns(*page.text));
    std::vector<StringEdit> all;
    for (const auto& [wanted, by] : replacements) {
        const std::u16string text = base::DecodeUtf8(wanted);
        const size_t at = flow.text.find(text);
        if (at == std::u16string::npos) return "not found";
        const auto edits = ReplaceText(*page.ops, *page.text, flow, TableCellsOf(*page.text, flow),
                                       {at, at + text.size()}, base::DecodeUtf8(by), encode, encodeInOther);
        if (!edits) return "refused";
        all.insert(all.end(), edits->begin(), edits->end());
    }
    const auto changes = SpliceStrings(*page.ops, *page.text, all);
    return changes ? Edited(*page.ops, *changes) : "refused";
}

TEST(TextReplacement, ChangesOnlyTheStringThatIsMeant) {
    const struct {
        const char *content, *wanted, *by, *expected;
    } cases[] = {
        {"BT /F1 9 Tf (one) Tj 0 -20 Td (one) Tj ET % one", "one", "two",
         "BT /F1 9 Tf (two) Tj 0 -20 Td (one) Tj ET % one"},
        {"BT /F1 9 Tf [(He) 20 (llo)]TJ ET", "Hello", "Hallo", "BT /F1 9 Tf [(Ha) 20 (llo)]TJ ET"},
        {"BT /F1 9 Tf [(He) 20 (llo)]TJ ET", "Hello", "Hi", "BT /F1 9 Tf [(Hi) ()]TJ ET"},
        {"BT /F1 9 Tf <616263> Tj ET", "b", "xy", "BT /F1 9 Tf <61787963> Tj ET"},
        {"BT /F1 9 Tf (a\\)b) Tj ET", "b", "(\\", "BT /F1 9 Tf (a\\)\\(\\\\) Tj ET"},
        {"BT /F1 9 Tf (one two) Tj ET", " two", "", "BT /F1 9 Tf (one) Tj ET"},
        // A blank that only the distance makes has no letters to give way.
        {"BT /F1 9 Tf (foo) Tj 20 0 Td (bar) Tj ET", "foo bar", "foo my bar",
         "BT /F1 9 Tf (foo) Tj 20 0 Td (my bar) Tj ET"},
        {"BT /F1 9 Tf 1 2 (abc) \" ET", "b", "x", "BT /F1 9 Tf 1 2 (axc) \" ET"},
        // The right end of such a line stays where it is.
        {"BT /He 9 Tf (cba) Tj ET", "אב", "אדב", "BT /He 9 Tf [500(cbda)] TJ ET"},
        {"BT /F1 9 Tf [(foo) -300 (bar)] TJ ET", "foo bar", "foobar", "BT /F1 9 Tf [(foo) (bar)] TJ ET"},
        {"BT /He 9 Tf (FX) Tj ET", "i", "Y", "refused"},
        {"BT /He 9 Tf (XFX) Tj ET", "Xfi", "fi", "BT /He 9 Tf (FX) Tj ET"},
        {"BT /F1 9 Tf [(f\\250) 500 (ur)] TJ ET", "fu\u0308r", "far", "BT /F1 9 Tf [(f) (ar)] TJ ET"},
        {"BT /F1 9 Tf (bold) Tj .2 0 Td (bold) Tj ET", "bold", "bald", "BT /F1 9 Tf (bald) Tj .2 0 Td (bald) Tj ET"},
        {"BT /F1 9 Tf /S <</MCID 1/ActualText (fi)>> BDC [(#)(#)] TJ EMC (n) Tj ET", "fin", "fun",
         "BT /F1 9 Tf /S <</MCID 1>> BDC [(fu)()] TJ EMC (n) Tj ET"},
        // Small capitals; what only moves keeps its text.
        {"BT /F1 9 Tf (A) Tj /S <</ActualText (b)>> BDC (B) Tj EMC /S <</ActualText (c)>> BDC 9 0 Td (C) Tj EMC ET",
         "Abc", "Ad\303\251c",
         "BT /F1 9 Tf (A) Tj /S <<>> BDC (D\311) Tj EMC /S <</ActualText (c)>> BDC 9 0 Td [-500(C)] TJ EMC ET"},
        {"BT /F1 9 Tf /S <</ActualText (one)>> BDC (one) Tj EMC ET", "one", "ore",
         "BT /F1 9 Tf /S <<>> BDC (ore) Tj EMC ET"},
        {"BI /W 5 /H 1 /BPC 8 /CS /G ID (one) EI BT /F1 9 Tf (one) Tj ET", "one", "two",
         "BI /W 5 /H 1 /BPC 8 /CS /G ID (one) EI BT /F1 9 Tf (two) Tj ET"},
        {"BT /He 9 Tf (c 12 ba) Tj ET", "ב 1", "", "BT /He 9 Tf [-1500(c 2a)] TJ ET"},
        {"BT /F1 9 Tf (one) Tj ET", "one", "\xD7\x90", "refused"},
    };
    for (const auto& c : cases) EXPECT_EQ(Replaced(TextPage(c.content), {{c.wanted, c.by}}), c.expected) << c.content;
}

TEST(TextReplacement, WhatTouchesTheNewTextMovesAlongAndNothingElse) {
    const struct {
        const char *content, *wanted, *by, *expected;  // of a font whose letters are 5 points wide
    } cases[] = {
        {"(walk) Tj 20 0 Td (ing on) Tj", "walking", "going", "(go) Tj 20 0 Td [1000(ing on)] TJ"},
        // Bold words and others in one line, each placed by itself; then the next line and the next column
        {"(A ) Tj 10 0 Td (bold ) Tj 25 0 Td (word) Tj 25 0 Td (is) Tj -60 -12 Td (next) Tj 200 12 Td (far) Tj", "bold",
         "brave",
         "(A ) Tj 10 0 Td (brave ) Tj 25 0 Td [-500(word)] TJ 25 0 Td [-500(is)] TJ -60 -12 Td (next) Tj "
         "200 12 Td (far) Tj"},
        // The cells of a table, in one operation
        {"[(Jan) -5000 (12)] TJ", "Jan", "June", "[(June) -5000 500(12)] TJ"},
        {"(foo) Tj 20 0 Td (bar) Tj", "foo bar", "foobar", "(foo) Tj 20 0 Td [500(bar)] TJ"},
        // A quotation mark that is lowered to open the quotation
        {"(ist ) Tj 20 -5.9 Td (\\224) Tj 5 5.9 Td (Ja) Tj", "ist", "waren",
         "(waren ) Tj 20 -5.9 Td [-1000(\224)] TJ 5 5.9 Td [-1000(Ja)] TJ"},
        {"(ist ) Tj 20 -5.9 Td (\") Tj 5 5.9 Td (Ja) Tj", "ist", "waren",
         "(waren ) Tj 20 -5.9 Td [-1000(\")] TJ 5 5.9 Td [-1000(Ja)] TJ"},
        {"(ab) Tj (cd) Tj", "ab", "", "() Tj (cd) Tj"},
        // Character spacing as the gap between two words
        {"3 Tc (eo) Tj", "e", "", "3 Tc [-300(o)] TJ"},
        {"3 Tc (eo) Tj", "e", "ab", "3 Tc [(a)300(bo)] TJ"},
        // A new first letter belongs to the text that got it.
        {"(ab ) Tj (cd) Tj", "cd", "xcd", "(ab ) Tj (xcd) Tj"},
        {"/He 10 Tf (fed) Tj 15 0 Td (cba) Tj", "אבג", "אבבג", "/He 10 Tf [500(fed)] TJ 15 0 Td [500(cbba)] TJ"},
        // A word in front of a number stands between the two.
        {"/He 10 Tf (12 ) Tj 15 0 Td (cba) Tj", "אבג 12", "אבג הו 12", "/He 10 Tf [1500(12 fe )] TJ 15 0 Td (cba) Tj"},
        // A vowel sign that is drawn by itself, high above the line, is in the way of nothing.
        {"/He 10 Tf (fe ) Tj 14 6 Td (^) Tj 1 -6 Td (dc) Tj", "ג", "גא",
         "/He 10 Tf [500(fe )] TJ 14 6 Td [500(^)] TJ 1 -6 Td [500(dac)] TJ"},
        // Amounts end below one another, whatever their length; years begin so.
        {"100 700 Td (120) Tj -5 -12 Td (3120) Tj 10 -12 Td (no) Tj", "120", "4120",
         "100 700 Td [500(4120)] TJ -5 -12 Td (3120) Tj 10 -12 Td (no) Tj"},
        {"100 700 Td (2026) Tj 0 -12 Td (31.12.2026) Tj 0 -12 Td (always) Tj", "2026", "12.2026",
         "100 700 Td (12.2026) Tj 0 -12 Td (31.12.2026) Tj 0 -12 Td (always) Tj"},
        {"100 700 Td 50 Tz [(30)(.7)] TJ -2.5 -12 Td (312.7) Tj", ".7", "7",
         "100 700 Td 50 Tz [-500(30)(7)] TJ -2.5 -12 Td (312.7) Tj"},
        // Behind a full stop a justified line has a wider gap, which is none between columns.
        {"(bis) Tj 20 0 Td (15.) Tj 24.5 0 Td (Mai) Tj", "bis", "until",
         "(until) Tj 20 0 Td [-1000(15.)] TJ 24.5 0 Td [-1000(Mai)] TJ"},
        // The first letter is lent by a font that has no others.
        {"/He 10 Tf (F) Tj /F1 10 Tf 5 0 Td (rst) Tj", "first", "second",
         "/He 10 Tf () Tj /F1 10 Tf 5 0 Td [500(second)] TJ"},
        // Small capitals
        {"(T) Tj /F1 8 Tf 5 0 Td (OM) Tj", "TOM", "THOM", "(T) Tj /F1 8 Tf 5 0 Td (HOM) Tj"},
        {"(T) Tj /F1 8 Tf 5 0 Td (OM) Tj", "TOM", "ANN 1",
         "[(A)] TJ /F1 8 Tf [(NN)] TJ /F1 10 Tf [( 1)] TJ /F1 8 Tf 5 0 Td () Tj"},
        {"(T) Tj /F1 8 Tf 5 0 Td (OM) Tj", "TOM", "ATOM",
         "[(A)] TJ /F1 8 Tf [(TO)] TJ /F1 10 Tf [()] TJ /F1 8 Tf 5 0 Td [-1000(M)] TJ"},
        {"(T) Tj /F1 8 Tf 5 0 Td (OM) Tj", "TOM", "OM", "(O) Tj /F1 8 Tf 5 0 Td (M) Tj"},
        // The next column gives way only to a text that would run into it.
        {"(Net) Tj 25 0 Td (Tax) Tj", "Net", "Nett", "(Nett) Tj 25 0 Td (Tax) Tj"},
        {"(Net) Tj 25 0 Td (Tax) Tj", "Net", "Gross", "(Gross) Tj 25 0 Td [-250(Tax)] TJ"},
        // An empty paragraph, whose text is the end of its line, joins the lines around it to one in the page's text.
        {"9 90 Td (abc) Tj 0 -12 Td /Span<</ActualText(\\n)>>BDC ( ) Tj EMC 0 -12 Td (def) Tj 20 0 Td (g) Tj", "def",
         "abcd",
         "9 90 Td (abc) Tj 0 -12 Td /Span<</ActualText(\\n)>>BDC ( ) Tj EMC 0 -12 Td (abcd) Tj 20 0 Td [-500(g)] TJ"},
        // The kerning of two letters is none of a third one's.
        {"[(2 V)100(oda)] TJ", "Voda", "oda", "[(2 )100 -100(oda)] TJ"},
        {"[(W)80(o)] TJ", "Wo", "Wio", "[(Wi)80 -80(o)] TJ"},
        {"[(a )17(W)80(o)] TJ", "Wo", "o", "[(a )17()80 -80(o)] TJ"},
        {"3 Tc (,r) Tj 0 Tc 13 0 Td (es) Tj", "res", "rues", "3 Tc [(,r)300(u)300()] TJ 0 Tc 13 0 Td [-500(es)] TJ"},
        // Recognised words stay over their pictures, and a longer one is pressed together.
        {"3 Tr (modem ) Tj 30 0 Td (age) Tj", "modem", "modern",
         "3 Tr [(m)83.333(o)83.333(d)83.333(e)83.333(r)83.333(n)83.333( )] TJ 30 0 Td (age) Tj"},
        // It does not fill the gap that stands for a blank.
        {"3 Tr (modem) Tj 30 0 Td (age) Tj", "modem", "modern",
         "3 Tr [(m)100(o)100(d)100(e)100(r)100(n)] TJ 30 0 Td (age) Tj"},
        // A shorter one does not fall into letters.
        {"3 Tr (code) Tj 30 0 Td (age) Tj", "code", "cod", "3 Tr [(c)-80(o)-80(d)-340()] TJ 30 0 Td (age) Tj"},
    };
    for (const auto& c : cases) {
        const std::string start = "BT /F1 10 Tf ";
        EXPECT_EQ(Replaced(TextPage(start + c.content + " ET"), {{c.wanted, c.by}}), start + c.expected + " ET");
    }
}

TEST(TextReplacement, WhatStandsInAnotherColumnStaysThere) {
    const struct {
        const char *content, *wanted, *by, *expected;  // of a font whose letters are 5 points wide
    } cases[] = {
        // Columns as wide as their longest entry
        {"(Saw) Tj 17 0 Td (3) Tj -17 -12 Td (Nut) Tj 17 0 Td (4) Tj -17 -12 Td (Tub) Tj 17 0 Td (5) Tj "
         "0 -20 Td (a b c d e f g h i j k l m n o p) Tj",
         "Saw", "S",
         "(S) Tj 17 0 Td (3) Tj -17 -12 Td (Nut) Tj 17 0 Td (4) Tj -17 -12 Td (Tub) Tj 17 0 Td (5) Tj "
         "0 -20 Td (a b c d e f g h i j k l m n o p) Tj"},
        // A row in one string, filled up with blanks
        {"(Oak      1 250.00) Tj 0 -12 Td (Tin          9.50) Tj", "Oak", "Oaks",
         "(Oaks     1 250.00) Tj 0 -12 Td (Tin          9.50) Tj"},
        {"(Oak      1 250.00) Tj 0 -12 Td (Tin          9.50) Tj", "250", "50",
         "[(Oak      )-500(1 50.00)] TJ 0 -12 Td (Tin          9.50) Tj"},
        {"(Oak      1 250.00) Tj 0 -12 Td (Tin          9.50) Tj", "250", "8250",
         "(Oak     1 8250.00) Tj 0 -12 Td (Tin          9.50) Tj"},
        // What comes in front of a number isn't in the column before, whose text ends with a blank.
        {"[(Oak ) -5000 (52 )] TJ 0 -12 Td [(Tin ) -5000 (17 )] TJ", "Oak 52", "Oak 352",
         "[(Oak ) -5000 500(352 )] TJ 0 -12 Td [(Tin ) -5000 (17 )] TJ"},
        {"[(Oak ) -5000 (52 )] TJ 0 -12 Td [(Tin ) -5000 (17 )] TJ", "Oak 52", "Oak -52",
         "[(Oak ) -5000 500(-52 )] TJ 0 -12 Td [(Tin ) -5000 (17 )] TJ"},
        // Numbers of one length below their heading
        {"(Count) Tj 15 -12 Td (17) Tj 40 0 Td (a) Tj -40 -12 Td (12) Tj 40 0 Td (b) Tj", "17", "117",
         "(Count) Tj 15 -12 Td [500(117)] TJ 40 0 Td (a) Tj -40 -12 Td (12) Tj 40 0 Td (b) Tj"},
        // A date behind a tab, at the right margin
        {"(To Ann) Tj 100 0 Td (Date 12.3.2026) Tj -100 -30 Td (a b c d e f g h i j) Tj", "12", "2",
         "(To Ann) Tj 100 0 Td [-500(Date 2.3.2026)] TJ -100 -30 Td (a b c d e f g h i j) Tj"},
        // In the middle of their column
        {"(abcd) Tj 60 0 Td (x) Tj -55 -12 Td (ef) Tj 55 0 Td (x) Tj -60 -12 Td (ghij) Tj 60 0 Td (x) Tj", "ef", "efgh",
         "(abcd) Tj 60 0 Td (x) Tj -55 -12 Td [500(efgh)] TJ 55 0 Td (x) Tj -60 -12 Td (ghij) Tj 60 0 Td (x) Tj"},
        // Half a line higher, in a cell of two lines: a letter of its own
        {"(10) Tj 60 6 Td [(B)1(ox)] TJ 0 -12 Td [(e)1(s)] TJ -60 -6 Td (20) Tj 60 0 Td (Tin) Tj", "10", "0",
         "(0) Tj 60 6 Td [(B)1(ox)] TJ 0 -12 Td [(e)1(s)] TJ -60 -6 Td (20) Tj 60 0 Td (Tin) Tj"},
        // A box beside a paragraph, whose lines are hardly lower
        {"(so we went on and) Tj 120 -4 Td (see page 4) Tj -120 -8 Td (on until we were) Tj 120 -4 Td (and page 9) Tj "
         "-120 -8 Td (there) Tj",
         "went", "go",
         "(so we go on and) Tj 120 -4 Td (see page 4) Tj -120 -8 Td (on until we were) Tj 120 -4 Td (and page 9) Tj "
         "-120 -8 Td (there) Tj"},
        // A negative number of a Hebrew table is read from its sign, which stands behind it.
        {"/He 10 Tf (345-) Tj 60 0 Td (a) Tj -60 -12 Td (89) Tj 60 0 Td (b) Tj", "345", "35",
         "/He 10 Tf (35-) Tj 60 0 Td (a) Tj -60 -12 Td (89) Tj 60 0 Td (b) Tj"},
        // Dots give way on either side, and come where there is room for them.
        {"(One) Tj 15 0 Td (........) Tj 40 0 Td (12) Tj", "One", "Only",
         "(Only) Tj 15 0 Td [-500(.......)] TJ 40 0 Td (12) Tj"},
        {"(One) Tj 15 0 Td (........) Tj 40 0 Td (12) Tj", "One", "O",
         "(O) Tj 15 0 Td [1000(..........)] TJ 40 0 Td (12) Tj"},
        {"(One) Tj 15 0 Td (........) Tj 40 0 Td (12) Tj", "12", "112",
         "(One) Tj 15 0 Td (.......) Tj 40 0 Td [500(112)] TJ"},
        {"(One........12) Tj", "One", "Only", "(Only.......12) Tj"},
        // A heading that stands close above
        {"/F1 36 Tf (OAK) Tj /F1 10 Tf 20 -15 Td (1 Creek) Tj", "1", "14",
         "/F1 36 Tf (OAK) Tj /F1 10 Tf 20 -15 Td (14 Creek) Tj"},
    };
    for (const auto& c : cases) {
        const std::string start = "BT /F1 10 Tf 50 700 Td ";
        EXPECT_EQ(Replaced(TextPage(start + c.content + " ET"), {{c.wanted, c.by}}), start + c.expected + " ET");
    }
}

TEST(ShownTexts, AreWhatPeopleTakeForOneText) {
    const struct {
        const char* content;
        std::vector<std::string> texts;
    } cases[] = {
        // Vowel signs that are drawn by themselves
        {"/He 10 Tf 100 700 Td (fe d) Tj 20 4 Td (^) Tj 0 -4 Td (c) Tj 5 -2 Td (^) Tj 0 2 Td (b) Tj 0 -30 Td (a) Tj",
         {"ב\u05B8ג\u05B8ד הו", "א"}},
        // A number within a line that is read from the right, also one in another font
        {"/He 10 Tf 130 700 Td (cba) Tj -10 0 Td (12) Tj -10 0 Td (fe) Tj", {"אבג12הו"}},
        {"/He 10 Tf 130 700 Td (cba) Tj /F1 10 Tf -10 0 Td (12) Tj /He 10 Tf -10 0 Td (fe) Tj", {"אבג12הו"}},
        {"/He 10 Tf 130 700 Td (cba) Tj -40 0 Td (12) Tj", {"אבג", "12"}},
        // What goes back to a place of its own
        {"/F1 10 Tf 100 700 Td [(Rent ) -5000 (8.00) 7000 ($)] TJ", {"Rent 8.00"}},
        // Small capitals
        {"/F1 10 Tf 100 700 Td (M) Tj /He 8 Tf 5 0 Td (OTION) Tj /F1 10 Tf 20 0 Td (: a fence) Tj",
         {"MOTION: a fence"}},
        // A unit, and a large initial
        {"/F1 10 Tf 100 700 Td (0.3) Tj /He 8 Tf 15 0 Td (XX) Tj", {"0.3", "XX"}},
        {"/F1 24 Tf 100 700 Td (O) Tj /F1 10 Tf 12 0 Td (nce) Tj", {"O", "nce"}},
        // A number whose point has another font, numbers that are links, an interval, and what stands behind an
        // exponent
        {"/F1 10 Tf 100 700 Td (is 0) Tj /He 11 Tf 20 0 Td (.) Tj /F1 10 Tf 5.5 0 Td (01) Tj", {"is 0.01"}},
        {"/F1 10 Tf 100 700 Td 1 0 0 rg (1) Tj 0 g (-) Tj 1 0 0 rg (3) Tj", {"1", "-", "3"}},
        {"/F1 10 Tf 100 700 Td ([0) Tj /He 11 Tf 10 0 Td (,) Tj /F1 10 Tf 6.6 0 Td (1]) Tj", {"[0", ",", "1]"}},
        {"/F1 8 Tf 100 704 Td (2) Tj /He 11 Tf 4 -4 Td (/) Tj /F1 10 Tf 5.5 0 Td (2) Tj", {"2", "/", "2"}},
        // An index, a list in code, and a volume with its pages
        {"/F1 10 Tf 100 700 Td (b) Tj /F1 7 Tf 5 -2 Td (1) Tj /He 8 Tf 3.5 0 Td (,) Tj /F1 7 Tf 4 0 Td (2) Tj",
         {"b", "1", ",", "2"}},
        {"/F1 10 Tf 100 700 Td 1 0 0 rg (3) Tj 0 g (,) Tj 1 0 0 rg (1) Tj", {"3", ",", "1"}},
        {"/F1 11 Tf 100 700 Td (25) Tj /F1 10 Tf 11 0 Td (:64) Tj", {"25", ":64"}},
        // On a page that is turned
        {"/F1 10 Tf -1 0 0 -1 300 400 Tm (Rent ) Tj (is due) Tj", {"Rent is due"}},
        {"/F1 10 Tf 0 -1 1 0 300 400 Tm (Rent ) Tj (is due) Tj", {"Rent is due"}},
        // The currency is drawn into the room that the number leaves for it.
        {"/F1 10 Tf 100 700 Td [(-) -500 (5.00)] TJ /He 10 Tf 5 0 Td ($) Tj", {"-$5.00"}},
    };
    for (const auto& [content, texts] : cases) {
        const TextPage page("BT " + std::string(content) + " ET");
        const TextFlow flow = JoinTextRuns(*page.text, ReadableRuns(*page.text));
        const DisplayList objects = InterpretGraphicsOps(*page.ops, *page.text, kPsrLoadMeasureText);
        std::vector<std::string> found;
        for (const ShownText& text : FindShownTexts(*page.ops, *page.text, flow, objects).texts) {
            found.push_back(
                base::EncodeUtf8(flow.text.substr(text.stretch.start, text.stretch.end - text.stretch.start)));
        }
        EXPECT_EQ(found, texts) << content;
    }
}

TEST(TextReplacement, DigitsGoToTheirNumberInALineThatIsReadFromTheRight) {
    const TextPage page("BT /He 10 Tf 130 700 Td (cba) Tj -10 0 Td (12) Tj -10 0 Td (fe) Tj ET");
    for (const auto& [by, shown] : {std::pair("אבג312הו", "(312)"), {"אבג123הו", "(123)"}, {"אבג-12הו", "(-cba)"}}) {
        std::string edited = Replaced(page, {{"אבג12הו", by}});
        EXPECT_NE(edited.find(shown), std::string::npos) << edited;
    }
}

// LaTeX shows each letter three times, the last one in the string of the next.
TEST(TextReplacement, BoldChineseGoesWithAllItsCopies) {
    const TextPage page("BT /G gs [(a) 580 (a) 580 (ab) 580 (b) 580 (b)] TJ ET",
                        {"<</Type/Font/Subtype/Type1/BaseFont/Courier/ToUnicode 10 0 R>>",
                         PdfStreamText("1 beginbfrange <61> <63> <4E00> endbfrange")},
                        "/ExtGState<</G<</Font[9 0 R 10]>>>>");
    const std::string edited = Replaced(page, {{"一丁", ""}});
    EXPECT_EQ(edited.find_first_of("ab"), std::string::npos) << edited;
}

TEST(TextReplacement, ALetterOfAnotherFontLendsItToNoWord) {
    const TextPage page("BT /F1 10 Tf (the ) Tj /G gs (a) Tj ET", {"<</Type/Font/Subtype/Type1/BaseFont/Symbol>>"},
                        "/ExtGState<</G<</Font[9 0 R 10]>>>>");
    EXPECT_EQ(Replaced(page, {{"the α", "the big α"}}), "BT /F1 10 Tf (the big ) Tj /G gs (a) Tj ET");
}

TEST(TextReplacement, SlantedTextClosesItsGapsToo) {
    const TextPage page("BT /F1 10 Tf .8 .6 -.6 .8 300 400 Tm (one new word) Tj ET");
    EXPECT_EQ(Replaced(page, {{"one new word", "one word"}}), "BT /F1 10 Tf .8 .6 -.6 .8 300 400 Tm (one word) Tj ET");
}

// The file says of no letter how wide it is, which makes each as wide as an ideograph.
TEST(TextReplacement, LettersThatArePlacedOneByOneTakeTheRoomTheyNeed) {
    const auto line = [](const std::string& codes) {
        std::string text = "BT /G gs";
        for (size_t i = 0; i < codes.size(); ++i) {
            text += " 1 0 0 1 " + std::to_string(100 + 6 * i) + " 700 Tm <004" + codes[i] + "> Tj";
        }
        return text + " ET";
    };
    const std::vector<std::string> font = {
        "<</Type/Font/Subtype/Type0/BaseFont/X/Encoding/Identity-H/ToUnicode 10 0 R/DescendantFonts[<</Type/Font"
        "/Subtype/CIDFontType2/BaseFont/X/CIDToGIDMap/Identity/FontDescriptor<</FontFile2 11 0 R/Flags 4>>>>]>>",
        PdfStreamText("1 beginbfrange <0044> <0048> <0061> endbfrange"),
        PdfStreamText(std::string(LoadBuiltinFont("Courier New", 0)))};
    const TextPage page(line("456"), font, "/ExtGState<</G<</Font[9 0 R 10]>>>>");
    const TextPage edited(Replaced(page, {{"abc", "abec"}}), font, "/ExtGState<</G<</Font[9 0 R 10]>>>>");
    EXPECT_EQ(edited.Runs(), "a 100 700 10 10; b 106 700 10 10; e 112.001 700 10 10; c 118.001 700 10 10; ");
}

TEST(TextReplacement, UnderlinesGoWithTheirText) {
    // Letters are 5 points wide: "on" from 0 to 10, "two" from 15 to 30.
    const std::string text = "BT /F1 10 Tf (on ) Tj (two) Tj ET ";
    const struct {
        const char *rule, *wanted, *by;
        double x0, x1;
        const char* below = "";
    } cases[] = {
        {"0 -1 m 10 -1 l S", "on", "once", 0, 20},
        {"15 -1 m 30 -1 l S", "on", "once", 25, 40},
        {"0 -1 m 10 -1 l S", "two", "2", 0, 10},
        {"15 -1 m 30 -1 l S", "two", "2", 15, 20},
        {"15 -2 15 9 re f", "two", "x two", 15, 40},  // a background
        {"0 -1 m 90 -1 l S", "on", "once", 0, 90},
        {"15 -9 m 30 -9 l S", "on", "once", 15, 30},  // the border of a table
        // The backgrounds of two cells, which reach a little beyond their text
        {"14.2 -2 16.6 9 re f 14.2 9 16.6 9 re f", "two", "2", 14.2, 30.8},
        // A highlight, which comes before its text, and a box that may hide something
        {"", "two", "2", 15, 20, "15 -2 15 9 re f "},
        {"", "two", "2", 15, 30, "BT /F1 10 Tf 15 3 Td (old) Tj ET 15 -2 15 9 re f "},
        {"", "on", "o", 0, 10, "BI /W 1 /H 1 /BPC 1 /CS /G ID 0 EI 0 -2 10 9 re f "},
        {"", "two", "2", 15, 20, "BI /W 1 /H 1 /BPC 1 /CS /G ID 0 EI 15 -2 15 9 re f "},  // stands elsewhere
    };
    for (const auto& c : cases) {
        const TextPage page(c.below + text + c.rule);
        const TextFlow flow = JoinTextRuns(*page.text, ReadableRuns(*page.text));
        const size_t at = flow.text.find(base::DecodeUtf8(c.wanted));
        MovedLine moved;
        ASSERT_TRUE(ReplaceText(*page.ops, *page.text, flow, TableCellsOf(*page.text, flow),
                                {at, at + std::strlen(c.wanted)}, base::DecodeUtf8(c.by), EncodeTextForFont, {},
                                &moved));
        const DisplayList objects = InterpretGraphicsOps(*page.ops, *page.text, 0);
        const auto edited = ParseContentOps(Edited(*page.ops, MoveRulesOfLine(*page.ops, *page.text, objects, moved)));
        const DisplayList list = InterpretGraphicsOps(*edited, *page.text, 0);
        Matrix ctm;
        for (const PsrCommand& command : list.commands) {
            if (command.kind == kPsrConcat) {
                const auto* m = static_cast<const float*>(command.data);
                ctm = {m[0], m[1], m[2], m[3], m[4], m[5]};
            }
            if (command.kind != kPsrPath) continue;
            const auto* path = static_cast<const PsrPathRecord*>(command.data);
            EXPECT_NEAR(ctm.Apply(Point{path->x0, 0}).x, c.x0, 0.01) << c.below << c.rule << c.by;
            EXPECT_NEAR(ctm.Apply(Point{path->x1, 0}).x, c.x1, 0.01) << c.below << c.rule << c.by;
        }
    }
}

TEST(TextReplacement, WhatALineIsClippedToGrowsWithIt) {
    // "on", from 0 to 10, becomes "once", which needs 10 points more. "two" stands from 15 to 30.
    const struct {
        const char *before, *clip, *behind;
        double x0, x1;
    } cases[] = {
        {"", "0 -5 12 20 re W n", "", 0, 22},
        {"", "0 -5 m 12 -5 l 12 15 l 0 15 l h W* n", "", 0, 22},
        {"2 0 0 2 0 0 cm", "0 -2.5 6 10 re W* n", ".5 0 0 .5 0 0 cm", 0, 11},
        {"", "14 -5 17 20 re W n", "", 14, 41},   // moves with its word
        {"", "0 -400 34 800 re W n", "", 0, 41},  // also of other lines
        {"", "0 -5 22 20 re W n", "", 0, 32},     // what was hidden stays so
        {"", "0 -5 90 20 re W n", "", 0, 90},
        {"q", "0 -5 12 20 re W n", "Q", 0, 12},
        {"", "0 -5 22 40 re W n", ".8 .6 -.6 .8 0 0 cm", -19.2, 43.12},       // upright, also where the text isn't
        {"", "0 -5 m 6 9 l 12 -5 l 12 15 l 6 11 l 0 15 l h W n", "", 0, 12},  // no box
    };
    for (const auto& c : cases) {
        const TextPage page(c.before + " "s + c.clip + " " + c.behind + " BT /F1 10 Tf (on ) Tj (two) Tj ET");
        const TextFlow flow = JoinTextRuns(*page.text, ReadableRuns(*page.text));
        MovedLine moved;
        ASSERT_TRUE(ReplaceText(*page.ops, *page.text, flow, TableCellsOf(*page.text, flow), {0, 2}, u"once",
                                EncodeTextForFont, {}, &moved));
        const DisplayList objects = InterpretGraphicsOps(*page.ops, *page.text, 0);
        const auto edited = ParseContentOps(Edited(*page.ops, WidenClipsOfLine(*page.ops, *page.text, objects, moved)));
        for (const PsrCommand& command : InterpretGraphicsOps(*edited, *page.text, 0).commands) {
            if (command.kind != kPsrClip) continue;
            const auto* clip = static_cast<const PsrPathRecord*>(command.data);
            EXPECT_NEAR(clip->x0, c.x0, 0.01) << c.clip;
            EXPECT_NEAR(clip->x1, c.x1, 0.01) << c.clip;
        }
    }
}

TEST(TextReplacement, ChangesOneStringSeveralTimes) {
    const TextPage page("BT /F1 9 Tf (one two three) Tj ET");
    EXPECT_EQ(Replaced(page, {{"three", "3"}, {"one", "1"}}), "BT /F1 9 Tf (1 two 3) Tj ET");
    EXPECT_EQ(Replaced(page, {{"one two", "1"}, {"two", "2"}}), "refused");
}

TEST(TextReplacement, LeavesAGapWhereTheFontHasNoBlank) {
    const auto withoutBlank = [](const RunFont& font, std::u16string_view text, std::string& bytes) {
        return text.find(u' ') == text.npos && EncodeTextForFont(font, text, bytes);
    };
    EXPECT_EQ(Replaced(TextPage("BT /F1 9 Tf [(ab) 9 (c)] TJ ET"), {{"b", "x y"}}, withoutBlank),
              "BT /F1 9 Tf [(ax)-300(y) 9 (c)] TJ ET");
    EXPECT_EQ(Replaced(TextPage("BT /F1 9 Tf (ab) ' ET"), {{"ab", "a b"}}, withoutBlank),
              "BT /F1 9 Tf T* [(a)-300(b)] TJ ET");
    // Or where word spacing makes it as wide as between columns
    EXPECT_EQ(Replaced(TextPage("BT /F1 9 Tf 50 Tw (ab cd) Tj ET"), {{"cd", "x y"}}),
              "BT /F1 9 Tf 50 Tw [(ab x)-300(y)] TJ ET");
    EXPECT_EQ(Replaced(TextPage("BT /F1 9 Tf 50 Tw (ab cd) Tj ET"), {{"ab cd", "x y"}}),
              "BT /F1 9 Tf 50 Tw (x y) Tj ET");
}

TEST(TextReplacement, GoesToAnotherFontAndBackForLettersThatAreMissing) {
    const auto inOther = [](const RunFont&, std::u16string_view text, std::vector<CodePiece>& codes) {
        for (char16_t unit : text) codes.push_back({{static_cast<char>(unit)}, "X"});
        return true;
    };
    const struct {
        const char *content, *by, *expected;
    } cases[] = {
        {"/F1 9 Tf [(abc) 9 (d)] TJ", "ЖЗ x", "/F1 9 Tf [(a)] TJ /X 9 Tf [<1617>] TJ /F1 9 Tf [( xc) 9 (d)] TJ"},
        {"/F#31 -9 Tf (ab) '", "bЖ", "/F#31 -9 Tf T* [(ab)] TJ /X -9 Tf [<16>] TJ /F1 -9 Tf [()] TJ"},
        // No Tf could lead back to the font of a graphics state.
        {"/He 9 Tf /G gs (ab) Tj", "Ж", "refused"},
    };
    for (const auto& c : cases) {
        const TextPage page(std::string("99 99 Td ") + c.content, {}, "/ExtGState<</G<</Font[5 0 R 9]>>>>");
        const std::string edited = Replaced(page, {{"b", c.by}}, EncodeTextForFont, inOther);
        EXPECT_TRUE(edited.ends_with(c.expected)) << edited;
    }
    const TextPage capitals("/G gs (T) Tj /F1 7 Tf 4.5 0 Td (OM) Tj", {}, "/ExtGState<</G<</Font[5 0 R 9]>>>>");
    EXPECT_EQ(Replaced(capitals, {{"TOM", "ANN"}}), "/G gs (ANN) Tj /F1 7 Tf 4.5 0 Td () Tj");
}

TEST(TextReplacement, JoinedLettersHaveTheFormsThatTheirNeighboursAskFor) {
    // "i", "m", "f" and "s" all mean "ب": at the beginning of a word, in the middle, at the end and alone.
    const TextPage page("BT /G gs 100 700 Td (fmi) Tj 50 0 Td (s) Tj 50 0 Td (fi) Tj ET",
                        {"<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding/FirstChar 32"
                         "/Widths 8 0 R/ToUnicode 10 0 R>>",
                         PdfStreamText("4 beginbfchar <66> <0628> <69> <0628> <6D> <0628> <73> <0628> endbfchar")},
                        "/ExtGState<</G<</Font[9 0 R 10]>>>>");
    const auto shown = [&](const char* by) {
        const std::string edited = Replaced(page, {{"ببب", by}});
        const size_t start = edited.find('(');
        return edited.substr(start, edited.find(')', start) + 1 - start);
    };
    EXPECT_EQ(shown("بب"), "(fi)");
    EXPECT_EQ(shown("ب"), "(s)");
    EXPECT_EQ(shown("ببببب"), "(fmmmi)");
    EXPECT_EQ(shown("ب بب"), "(fi s)");
    EXPECT_EQ(Replaced(page, {{"ببب", "ببت"}}), "refused");
}

TEST(TextReplacement, AColumnSetCharacterByCharacterClosesItsGaps) {
    const TextPage page("BT /F1 10 Tf /G gs 100 700 Td (a) Tj 0 -10 Td (b) Tj 0 -10 Td (c) Tj 0 -10 Td (b) Tj ET",
                        {"<</Type/Font/Subtype/Type1/BaseFont/Courier/FirstChar 32/Widths 8 0 R/ToUnicode 10 0 R>>",
                         PdfStreamText("1 beginbfrange <61> <63> <4E00> endbfrange")},
                        "/ExtGState<</G<</Font[9 0 R 10]>>>>");
    EXPECT_EQ(Replaced(page, {{"丁丂", "一"}}),
              "BT /F1 10 Tf /G gs 100 700 Td (a) Tj 0 -10 Td (a) Tj 0 -10 Td [-500()] TJ 0 -10 Td "
              "[()] TJ 10 Ts [(b)] TJ 0 Ts [()] TJ ET");
}

TEST(TextReplacement, TracesItselfWhenAsked) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");  // a new process, since the variable is read once
    const auto traced = [] {
        setenv("TAVRO_PSR_DEBUG", "", 1);
        Replaced(TextPage("BT /F1 9 Tf [(ok) -300 (ok)] TJ ET"), {{"ok ok", "ok oh"}});
        std::_Exit(0);
    };
    EXPECT_EXIT(traced(), testing::ExitedWithCode(0),
                testing::Eq("[psr] multi: runs 0..1 old='ok ok' new='ok oh'\n"
                            "[psr]   run 1 OpSeq=1 alias=F1 text='ok' raw=6f6b -> 'oh'\n"
                            "[psr]   splice k=1 occ=2 cntK=1 newB.len=2\n"));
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
        {"0 0 m 1 0 0 RG 9 9 l S", 0, 3, " 1 0 0 RG "},
        {"0 0 9 9 re W n", 0, 2, ""},
        // What follows on the line stays where it was.
        {"BT /F1 10 Tf 50 Tz (ab) Tj (c) Tj ET", 3, 3, "BT /F1 10 Tf 50 Tz [-1000] TJ (c) Tj ET"},
        {"BT /F1 -10 Tf [100 (ab) 50] TJ [30 (c)] TJ ET", 2, 2, "BT /F1 -10 Tf [-850] TJ [30 (c)] TJ ET"},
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
        {"BT 1 2 (a) \" 3 Tw ET", 1, 1, "q\n1 0 0 1 10 20 cm\nBT 1 2 (a) \" 3 Tw ET\nQ\n2 Tc\n3 Tw\n"},
        {"BT 1 g /A cs 1 sc 0 G 0 sc (a) Tj ET", 6, 6,
         "q\n1 0 0 1 10 20 cm\nBT 1 g /A cs 1 sc 0 G 0 sc (a) Tj ET\nQ\n/A cs\n0 G\n0 sc\n"},
        // Paths that some producers draw within a text object leave its text in place.
        {"BT 0 0 m 9 9 l S 1 2 3 4 re f (a) Tj ET", 1, 3, "BT 10 20 m 19 29 l S 1 2 3 4 re f (a) Tj ET"},
        {"BT 1 2 3 4 re f (a) Tj ET", 1, 2, "BT 11 22 m 14 22 l 14 26 l 11 26 l h f (a) Tj ET"},
        {"0 0 9 9 re W f", 0, 2, "q\n1 0 0 1 10 20 cm\n0 0 9 9 re W f\nQ\n0 0 9 9 re\nW\nn\n"},
    };
    for (const auto& c : cases) {
        const auto ops = ParseContentOps(c.content);
        EXPECT_EQ(Edited(*ops, TransformOperations(*ops, {c.first, c.last}, move)), c.expected) << c.content;
    }
    for (const char* content : {"BT 7 Tr (a) Tj ET", "q BT (a) Tj Q ET", "BT q (a) Tj ET Q"}) {
        EXPECT_TRUE(TransformOperations(*ParseContentOps(content), {2, 2}, move).empty()) << content;
    }
}

}  // namespace
}  // namespace tavro
