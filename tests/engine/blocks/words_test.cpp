/*
 * Checks how letters on a page become words, lines and looks: where hyphens, blanks and line ends
 * join or part, how spacing, stretch and size are measured, and what slanted scans, clips and odd
 * fonts may not spoil. Most tests write a content stream and compare what Described or BlocksOf
 * makes of it. Others fill a sheet by hand and give it to ArrangeSheets or PieceWriter, or read a
 * file of their own with pdfReadSheet. Positions are mostly worked out from Courier, whose letters
 * are 6 points wide at size 10.
 */
#include <algorithm>
#include <cmath>

#include "engine/api/text.h"
#include "engine/blocks/sheet/sheet_lines.h"
#include "engine/data/builtin_fonts.h"
#include "small_documents.h"

namespace tavro {

TEST(Blocks, HyphensStayUnlessTheyDivideAWord) {
    // Four of these lines end within a word, which shows that this text divides words.
    // "temperatures" also stands whole in the fifth.
    const std::vector<Line> usual{{72, 700, "It was shown by the tempera-"}, {72, 688, "ture that there were commit-"},
                                  {72, 676, "tees for many of the resi-"},   {72, 664, "dents, in trains and by sta-"},
                                  {72, 652, "tions where the temperatures"}, {72, 640, "of all trains were measured."}};
    // With `isAmongDivided` the lines above come before the two of the case. In the last two cases
    // \255 is octal for 173, the code that the encoding of F gives to the soft hyphen.
    const struct {
        const char* what;
        bool isAmongDivided;
        const char *first, *second, *text;
    } cases[] = {
        {"nothing tells", false, "Some of the disks are non-", "bootable.", "non-bootable."},
        {"another form of the word is there", false, "By measuring it was mea-", "sured.", "was measured."},
        {"words are divided here", true, "Some of the disks are boot-", "able.", "bootable."},
        {"an address", true, "It has been put on black-", "box.example.org.", "black-box.example.org."},
        {"an abbreviation", true, "All of that has to be TIM-", "based.", "TIM-based."},
        {"a capital", true, "We have seen a new Linux-", "System.", "Linux-System."},
        {"two words with a slash, and the number of a note", true, "All of that is measured by in-",
         "put/output1 here.", "input/output1 here."},
        {"its first part is used so", true, "A self-made and self-employed man is self-", "reliant.", "self-reliant."},
        {"a soft hyphen", false, "Some of the disks are boot\\255", "able.", "bootable."},
        {"soft hyphens that are seen", false, "Self\\255made and non\\255", "bootable.", "Self-made and non-bootable."},
    };
    // The joined word is looked for anywhere in the result, so it doesn't matter which paragraph
    // it ends up in.
    for (const auto& [what, isAmongDivided, first, second, text] : cases) {
        std::vector<Line> lines = isAmongDivided ? usual : std::vector<Line>();
        lines.insert(lines.end(), {{72, 600, first}, {72, 588, second}});
        const std::string described = Described({ShownLines(lines)});
        EXPECT_NE(described.find(text), described.npos) << what << ": " << described;
    }
    // Where a program divides words, it happens on each page.
    std::vector<Line> lines = usual;
    // The same two lines gave "bootable." above, where the page was the whole document. Here three
    // full pages without a single divided word follow, and the hyphen has to stay.
    lines.insert(lines.end(), {{72, 600, "Some of the disks are boot-"}, {72, 588, "able."}});
    const std::string page = ShownLines(TextFrom(700, 50)), longText = Described({ShownLines(lines), page, page, page});
    EXPECT_NE(longText.find("boot-able"), longText.npos);
}

// Among Arabic letters "3 001" would be "001 3" with another blank.
TEST(Blocks, TheBlankBetweenThousandsKeepsThemTogether) {
    // Filled by hand, so that the writer of pieces is tested without a file or the arranging of
    // lines.
    PageSheet sheet;
    sheet.isMirrored = true;
    sheet.looks = {{.font = u"Arial", .size = 10}};
    sheet.lookStarts = {{0, 0}};
    sheet.text = u"3\u00A0001\u00A0\u05D0";
    // Start and end within the text, the end not included: "3" is 0 to 1, "001" is 2 to 5 and the
    // Hebrew letter 6 to 7. The blanks at 1 and 5 belong to no word.
    const std::pair<uint32_t, uint32_t> words[] = {{0, 1}, {2, 5}, {6, 7}};
    for (const auto& [start, end] : words) {
        SheetWord& word = sheet.words.emplace_back();
        word.start = start;
        word.end = end;
        word.followsBlank = start > 0;
    }
    SheetLine line;
    line.words = {0, 1, 2};
    std::vector<BlockPiece> pieces;
    PieceWriter(sheet, pieces).AddLine(line);
    // One look for the whole text means one piece. In it the blank between the digits stays
    // U+00A0, while the one before the letter becomes a plain blank.
    ASSERT_EQ(pieces.size(), 1u);
    EXPECT_EQ(pieces[0].text, u"3\u00A0001 \u05D0");
}

// No hyphen shows it.
TEST(Blocks, WordsThatANarrowCellBreaksAreWhole) {
    std::vector<Line> lines;
    std::string rules;
    // `y` belongs to the lambda and keeps its value between calls. The words are placed from the
    // top of the row before `y` falls by 30 for the rule below it, so the rows begin at 680, 650,
    // 620 and 590.
    auto addRow = [&, y = 680.0](const char* first, const char* second, const char* beside) mutable {
        lines.insert(lines.end(), {{76, y - 12, first}, {76, y - 24, second}, {140, y - 12, beside}});
        rules += Rule(72, y -= 30, 220, 0.5);
    };
    // The first column runs from 72 to 136. Nine letters from 76 on end at 130, so these first
    // lines fill their cell. What follows below is the rest of the word, except for "feature",
    // which is a word of its own and keeps its blank.
    addRow("16.09.201", "8", "The compressor works");
    addRow("compresso", "r", "Graphite is there");
    addRow("graphites", "feature", "It is none");
    addRow("10791083.", "67", "It has a sum");
    for (const double x : {72, 136, 292}) rules += Rule(x, 560, 0.5, 120);
    // The rows draw the rule below them, so the one at the top is added here.
    EXPECT_EQ(Described({ShownLines(lines) + rules + Rule(72, 680, 220, 0.5)}),
              "|16.09.2018|The compressor works|\n|compressor|Graphite is there|\n|graphites feature|It is none|\n"
              "|10791083.67|It has a sum|\n");
}

TEST(Blocks, WordsThatAreEquallyLongMayStandInTheMiddle) {
    std::string rules;
    // Two rows of 60 points and two columns of 100.
    for (const double y : {560, 620, 680}) rules += Rule(72, y, 200, 0.5);
    for (const double x : {72, 172, 272}) rules += Rule(x, 560, 0.5, 120);
    std::vector<Line> lines{{76, 600, "Feature"}, {176, 600, "The lamps"}, {76, 660, "Mode"}};
    // Five letters are 30 points wide, so from 207 on they end at 237. Their middle, 222, is that
    // of the cell from 172 to 272. As the words are equally long, their left edges are in line too
    // and could pass for text that is aligned to the left.
    for (int i = 0; i < 3; ++i) lines.push_back({207, 660.0 - 12 * i, i == 0 ? "Squid" : i == 1 ? "Trans" : "Proxy"});
    const DocumentBlocks document = BlocksOf({ShownLines(lines) + rules});
    const auto& table = std::get<TableBlock>(document.sections.at(0).blocks.at(0));
    const ParagraphBlock& text = table.rows.at(0).cells.at(1).paragraphs.at(0);
    EXPECT_EQ(TextOf(text), "Squid Trans Proxy");
    EXPECT_EQ(text.align, ParagraphBlock::Align::Center);
    // The distance from the sides comes from the alignment and must not be kept as an indent as
    // well.
    EXPECT_LT(text.start + text.end, 1);
}

TEST(Blocks, TextBelowALargeLetterIsNoMarkOfIt) {
    // The baseline of the small text is 20 points below that of the letter, little beside a size
    // of 120. Taken for a lowered mark, it would get the look of the large letter.
    const DocumentBlocks document = BlocksOf({ShownLines({{72, 560, "H", 120}, {72, 540, "harbours and lakes"}})});
    for (const DocumentBlock& block : document.sections.at(0).blocks) {
        for (const BlockPiece& piece : std::get<ParagraphBlock>(block).pieces) {
            // The limits lie just above the true sizes, 120 and 10. A piece that holds the letter
            // together with other text would fail at 11.
            EXPECT_LT(piece.look.size, piece.text == u"H" ? 121 : 11) << base::EncodeUtf8(piece.text);
        }
    }
}

TEST(Blocks, WordsBelowLargeLettersAreAnotherLine) {
    // In the first three cases small text stands 12 to 20 points below large text and must become
    // a line of its own. In the last one a small letter stands 14 below a sign in the font CMSY10,
    // and there both stay on one line with the words behind them.
    const struct {
        std::vector<Line> lines;
        const char* text;
    } cases[] = {{{{72, 600, "25", 40}, {74, 588, "lamps"}, {232, 600, "70", 40}, {234, 588, "boats"}},
                  "H1 25\t70\nlamps\tboats\n"},
                 {{{180, 600, "4", 50}, {96, 580, "How boats are built", 18}}, "4\nHow boats are built\n"},
                 {{{72, 600, "INVOICE", 36}, {72, 580, "# 1024", 12}}, "INVOICE\n# 1024\n"},
                 {{{72, 600, "u", 36, "M"}, {80, 586, "n", 12}, {96, 600, "lamps", 18}}, "un lamps\n"}};  // a formula
    for (const auto& c : cases) EXPECT_EQ(Described({ShownLines(c.lines)}), c.text);
}

// Word processors take paper of up to 1584 points a side. Text of a long page goes on on the next one.
TEST(Blocks, LargePagesAreReadSmaller) {
    // The longer side is brought down to 1584: 1584 / 1920 is 0.825, and 1080 times that is 891. A
    // user unit of 2 doubles the scale to 1.65, since 960 units are 1920 points. The page of 600
    // by 6000 keeps its size.
    const struct {
        const char* page;
        double width, height, scale;
    } cases[] = {{"/MediaBox[0 0 1920 1080]", 1584, 891, 0.825},
                 {"/MediaBox[0 0 960 540]/UserUnit 2", 1584, 891, 1.65},
                 {"/MediaBox[0 0 1000 2000]", 792, 1584, 0.792},
                 {"/MediaBox[0 0 600 6000]", 600, 6000, 1}};
    for (const auto& c : cases) {
        const OpenedPdf opened(SmallPdf(
            {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
             "<</Type/Page/Parent 2 0 R/Contents 5 0 R/Resources<</Font<</F 4 0 R>>>>"
             "/Annots[<</Type/Annot/Subtype/Text/Contents(Which?)/Rect[200 300 220 320]>>]" +
                 std::string(c.page) + ">>",
             "<</Type/Font/Subtype/Type1/BaseFont/Courier>>", PdfStreamText(Line{200, 300, "lamps", 40}.Shown())}));
        // Read without arranging, as the scale has to be in the sheet already: in its sides, its
        // words, its looks and its comments alike.
        Sheet sheet;
        ASSERT_EQ(pdfReadSheet(opened.document, 1, &sheet), -1);
        EXPECT_NEAR(sheet.width, c.width, 0.01) << c.page;
        EXPECT_NEAR(sheet.height, c.height, 0.01) << c.page;
        EXPECT_NEAR(sheet.words.at(0).left, 200 * c.scale, 0.01) << c.page;
        EXPECT_NEAR(sheet.words[0].size, 40 * c.scale, 0.01) << c.page;
        // The size of a look is rounded to half points, that of a word isn't. At a scale of 0.792
        // the word has 31.68 and the look 31.5.
        EXPECT_EQ(sheet.looks.at(sheet.lookStarts.at(0).look).size, std::round(80 * c.scale) / 2) << c.page;
        EXPECT_NEAR(sheet.comments.at(0).place.x, 200 * c.scale, 0.01) << c.page;
    }
}

// "9" below "123659.7" may be another number, and so may be what has a label.
TEST(Blocks, ANumberThatCantBeOneByItselfGoesOnBelow) {
    // Gives the rows of a table without rules. The label and the numbers of the third row vary,
    // and what is below it may be its rest or a row of its own.
    const auto described = [](const std::string& label, const std::vector<std::string>& first) {
        std::vector<Line> lines;
        const auto addRow = [&](double y, const std::string& name, const std::vector<std::string>& numbers) {
            if (!name.empty()) lines.push_back({72, y, name});
            for (size_t i = 0; i < numbers.size(); ++i) {
                // Numbers end at 240, 315 and 390, whatever their length: "9.79" begins at 216 and
                // "1,123,65" at 192. An empty one leaves a gap but still counts as a column.
                const double end = 240 + 75 * static_cast<double>(i);
                if (!numbers[i].empty())
                    lines.push_back({end - 6 * static_cast<double>(numbers[i].size()), y, numbers[i]});
            }
        };
        addRow(600, "Lamps", {"1,080.76", "418.18", "1,085.32"});
        addRow(585, "Benches", {"351.65", "310.93", "356.21"});
        addRow(570, "Boats", first);
        // This row is 13 points below the one before, the others 15.
        addRow(557, label, {"9.79", "", "5.15"});
        addRow(542, "Harbour", {"12.50", "13.25", "14.75"});
        return Described({ShownLines(lines)});
    };
    const std::string before = "|Lamps|1,080.76|418.18|1,085.32|\n|Benches|351.65|310.93|356.21|\n",
                      behind = "|Harbour|12.50|13.25|14.75|\n";
    // "1,123,65" ends with a group of two digits, so it can't be a whole number, and "9.79"
    // completes it to 1,123,659.79. The number in the middle is complete and has nothing below it.
    EXPECT_EQ(described("", {"1,123,65", "96,677.74", "1,126,88"}),
              before + "|Boats|1,123,659.79|96,677.74|1,126,885.15|\n" + behind);
    // With a label the same numbers are a row of their own, and the gap in it becomes an empty
    // cell.
    EXPECT_EQ(described("Rafts", {"1,123,65", "96,677.74", "1,126,88"}),
              before + "|Boats|1,123,65|96,677.74|1,126,88|\n|Rafts|9.79||5.15|\n" + behind);
}

// Addresses, paths and commands have signs behind which a line may end.
TEST(Blocks, LinesEndWithinWhatHasNoBlank) {
    // The cases come in pairs that end with the same sign, or stand alone: "?" may be followed by
    // the rest of an address or by a new sentence, and "--" by the name of an option or by a
    // blank.
    const struct {
        const char *first, *second, *text;
    } cases[] = {
        {"at https://example.org/plan?", "page=7 for all to see.", "org/plan?page=7 for"},
        {"the library of the harbour?", "nobody knows where it is.", "harbour? nobody"},
        {"to C:/disks\\134", "plans of the harbour.", "disks\\plans of"},
        {"is shown by it as $", "{HARBOUR} or another one.", "${HARBOUR} or"},
        {"one begins the program with --", "help and reads.", "--help and"},
        {"one has no library, but many --", "that of the north.", "-- that"},
    };
    for (const auto& [first, second, text] : cases) {
        const std::string end = first;
        // The escape \134 takes four letters in the source and shows one backslash, so three are
        // taken off.
        const double letters = static_cast<double>(end.size()) - (end.ends_with("134") ? 3 : 0);
        const bool hasOptions = std::string_view(text).starts_with("--help");
        std::vector<Line> lines = TextFrom(624, 1);
        // All of them end at the side.
        lines.push_back({72, 612, "The committee"});
        // Ends at 426, where the line of 59 letters above ends too. With 30 letters it begins at
        // 72 + 6 * 29 = 246. A line that ended earlier would have had room for more, which would
        // tell something else about its end.
        lines.push_back({72 + 6 * (59 - letters), 612, end});
        lines.push_back({72, 600, second});
        // Far below, another line shows how this document uses "--": directly before a word, or
        // between blanks.
        lines.push_back({72, 500, hasOptions ? "It knows --quiet and --all." : "The town -- it is small -- is old."});
        const std::string described = Described({ShownLines(lines)});
        EXPECT_NE(described.find(text), described.npos) << described;
    }
}

// Programs draw them by themselves, one below the other where lines are justified.
TEST(Blocks, HyphensBelowEachOtherAreNoColumn) {
    // The first three lines have 59 letters and end at 426 within a word. Their hyphens aren't
    // part of them.
    std::vector<Line> lines{{72, 600, "The committee of the town met in the library to hear commit"},
                            {72, 580, "tees that had met in all of the other towns with their resi"},
                            {72, 560, "dents and with those of all harbours about trains and a sta"},
                            {72, 540, "tion. Nobody went."},
                            {72, 440, "Harbours"},
                            {300, 440, "Trains"}};
    // Drawn at 426.8, just behind the last letters, and one below the other at the heights of the
    // three lines. Read as a column of their own, they would leave "resi" and "dents" apart.
    for (int i = 0; i < 3; ++i) lines.push_back({72 + 59 * 6 + 0.8, 600.0 - 20 * i, "-"});
    const std::string text = Described({ShownLines(lines)});
    EXPECT_NE(text.find("their residents and"), text.npos) << text;
}

// A page that is read by itself has often but one.
TEST(Blocks, OneHyphenAloneDividesAWordInJustifiedText) {
    // The width to which lines are stretched, and that of a letter at size 10.
    constexpr double kWidth = 360, kLetter = 6;
    const std::vector<std::string> lines{"The committee met in the library to hear what the",
                                         "residents want. Most came to see the long red cur-",
                                         "tains that had been given to the town on Saturday,",
                                         "and those who live there stayed until the evening", "came."};
    // The same words twice, first with both edges even and then with a ragged right edge. The
    // hyphen may go in the first case alone.
    for (const bool isJustified : {true, false}) {
        std::string content;
        for (size_t i = 0; i < lines.size(); ++i) {
            // The first line has 49 letters, 294 points, so 66 are missing. Its nine blanks get 66
            // / 9 = 7.33 points more, which Tw adds to a blank. The last line of a paragraph isn't
            // stretched.
            const double missing = kWidth - kLetter * static_cast<double>(lines[i].size());
            const auto blanks = static_cast<double>(std::ranges::count(lines[i], ' '));
            const double stretch = isJustified && i + 1 < lines.size() ? missing / blanks : 0;
            content +=
                std::to_string(stretch) + " Tw " + Line{72, 600 - 12.0 * static_cast<double>(i), lines[i]}.Shown();
        }
        const std::string described = Described({content});
        // Joined if and only if the text is justified: "cur-tains" must be missing in one case and
        // there in the other.
        EXPECT_EQ(described.find("cur-tains") == described.npos, isJustified) << described;
    }
}

// Fonts of ornaments have letters that fill a part of their size alone.
TEST(Blocks, ALargeLetterBeginsItsWord) {
    // The first letter is a little more than three lines high, or ten.
    for (const double size : {38.0, 120.0}) {
        std::vector<Line> lines = TextFrom(620, 8);
        // The first three lines begin where the letter ends: at 94.8 for a size of 38, at 144 for
        // 120. The other five begin at the margin below it.
        for (size_t i = 0; i < 3; ++i) lines[i].x = 72 + 0.6 * size;
        lines.insert(lines.begin(), {72, 600, "W", size});
        // Fifteen letters are the W and the first three words, with no blank behind the W. The
        // letter comes first although the baselines of two lines are higher than its own.
        EXPECT_EQ(Described({ShownLines(lines)}).substr(0, 15), "Wabcd abcd abcd") << size;
    }
}

// In a text with changes, what was taken out touches what came for it, and the line below that goes on under the blank.
TEST(Blocks, LettersOfAWordMayBeStruckOrUnderlinedAlone) {
    // "units" runs from 102 to 132 and has a rule 2.5 points above its baseline. "new lamps"
    // begins right there and ends at 186, but the rule below it goes on to 192, under the blank.
    const DocumentBlocks document = BlocksOf(
        {ShownLines({{72, 600, "Both unitsnew lamps stay."}}) + Rule(102, 602.5, 30, 0.5) + Rule(132, 598, 60, 0.5)});
    std::u16string struck, underlined;
    for (const BlockPiece& piece : std::get<ParagraphBlock>(document.sections.at(0).blocks.at(0)).pieces) {
        // Collected over the pieces, as the looks change within "unitsnew". The blank behind
        // "lamps" must not show up as underlined.
        if (piece.look.isStruck) struck += piece.text;
        if (piece.look.isUnderlined) underlined += piece.text;
    }
    EXPECT_EQ(struck, u"units");
    EXPECT_EQ(underlined, u"new lamps");
}

TEST(Blocks, BlanksMayBeUnderlinedBetweenWords) {
    // One rule of 120 points, as wide as 20 letters, runs below both words and the blanks between
    // them. The blanks must not part it into two.
    const DocumentBlocks document =
        BlocksOf({ShownLines({{72, 600, "Name            Date"}}) + Rule(72, 598, 120, 0.5)});
    const auto& text = std::get<ParagraphBlock>(document.sections.at(0).blocks.at(0));
    EXPECT_TRUE(text.pieces.at(0).look.isUnderlined);
}

// Behind a vector in high brackets the text goes on as it was.
TEST(Blocks, TextBehindHighBracketsIsNotRaised) {
    // The matrix makes the brackets 2.4 times as high and puts them at 596, 4 points below the
    // baseline of the text. Measured from there, the text behind them would seem to be raised.
    const auto high = [](const char* x, const char* bracket) {
        return std::string("BT /F 10 Tf 1 0 0 2.4 ") + x + " 596 Tm (\\" + bracket + ") Tj ET\n";
    };
    // From left to right: text up to 132, a bracket at 138, the two zeros one above the other at
    // 144, a bracket at 150, and from 162 on the text at its old height of 600.
    const std::string line = Line{72, 600, "The vector"}.Shown() + high("138", "(") + Line{144, 606, "0"}.Shown() +
                             Line{144, 594, "0"}.Shown() + high("150", ")") +
                             Line{162, 600, ", which is a unit for them."}.Shown();
    const DocumentBlocks document = BlocksOf({line});
    for (const DocumentBlock& block : document.sections.at(0).blocks) {
        for (const BlockPiece& piece : std::get<ParagraphBlock>(block).pieces)
            EXPECT_FALSE(piece.look.isRaised && piece.text.find(u"unit") != piece.text.npos);
    }
}

// Each line of a text is as long as it was, in whatever font.
TEST(Blocks, LettersKeepTheirDistances) {
    // The settings come before the lines and hold for all three, as each sets its font and place
    // but not its spacing.
    const auto spacingOf = [](const std::string& settings) {
        const DocumentBlocks document = BlocksOf({settings + ShownLines(TextFrom(600, 3))});
        return document.body.spacing;
    };
    EXPECT_EQ(spacingOf(""), 0);
    EXPECT_NEAR(spacingOf("0.3 Tc "), 0.3, 0.06);
    EXPECT_NEAR(spacingOf("-0.2 Tc "), -0.2, 0.06);
    // Stretching widens the letters themselves, so it must not be taken for room between them.
    EXPECT_EQ(spacingOf("150 Tz "), 0);  // stretched letters

    // Far apart, they are told from those of a wider font by the narrow ones.
    const std::string apart =
        "1.5 Tc " + Line{72, 600, "Willi summons little women with million commas till", 10, "H"}.Shown();
    // Room between letters adds as much to an "l" as to an "m", while a wider font adds less to
    // the narrow one. The line mixes both kinds in Helvetica.
    EXPECT_NEAR(BlocksOf({apart}).body.spacing, 1.5, 0.2);

    // A title has no others to tell it by.
    for (const auto& [settings, spacing] : {std::pair{"", 0.0}, {"4 Tc ", 4.0}, {"150 Tz ", 0.0}}) {
        // The settings are reset behind the title, so they can't show in the text below. Therefore
        // the look of the title is checked and not that of the body.
        const DocumentBlocks document = BlocksOf(
            {settings + Line{72, 640, "Statutes", 20, "B"}.Shown() + "0 Tc 100 Tz " + ShownLines(TextFrom(600, 3))});
        const auto& title = std::get<ParagraphBlock>(document.sections.at(0).blocks.at(0));
        EXPECT_NEAR(title.pieces.at(0).look.spacing, spacing, 0.05) << settings;
    }
}

// Also when the letters are others than ours. Some typewriter fonts are an eighth narrower, and blanks are as wide as
// their font likes: word processors space them like letters.
TEST(Blocks, LinesStayAsLongInOurLetters) {
    constexpr double kSize = 10, kOurs = 0.6 * kSize;
    // Makes a sheet of 40 words, ten on each of four lines. `advance` is the width of a letter on
    // the page and `blank` that of a blank. Every second word is narrower by `kerning`.
    const auto sheetOf = [](const BlockLook& look, const std::u16string& text, double advance, double blank,
                            double kerning = 0) {
        Sheet sheet;
        sheet.page = 1;
        sheet.width = 595;
        sheet.height = 842;
        sheet.looks.push_back(look);
        sheet.lookStarts.push_back({0, 0});
        const double width = static_cast<double>(text.size()) * advance;
        for (int i = 0; i < 40; ++i) {
            SheetWord word;
            word.start = static_cast<uint32_t>(sheet.text.size());
            sheet.text += text;
            word.end = static_cast<uint32_t>(sheet.text.size());
            word.left = static_cast<float>(72 + i % 10 * (width + blank));
            word.right = static_cast<float>(word.left + width - i % 2 * kerning);
            word.y = static_cast<float>(100 + i / 10 * 12);
            word.size = static_cast<float>(kSize);
            word.followsBlank = i % 10 > 0;
            // One blank before a word, none at the beginning of a line.
            word.blanks = word.followsBlank;
            word.blankWidth = static_cast<float>(word.followsBlank ? blank : 0);
            sheet.words.push_back(word);
        }
        return sheet;
    };
    const BlockLook typed{.font = u"Courier New", .size = kSize}, serif{.font = u"Times New Roman", .size = kSize};
    // 5.25 on the page against 6 in Courier New: the letters move closer by 0.75.
    EXPECT_NEAR(ArrangeSheets({sheetOf(typed, u"lamp", 5.25, 5.25)}).body.spacing, 5.25 - kOurs, 0.13);
    // The blank counts like a letter: five letters of 6.4 and a blank of 5 are 37 points for six
    // places, or 6.17 each, 0.17 more than ours.
    EXPECT_NEAR(ArrangeSheets({sheetOf(typed, u"lamps", 6.4, 5)}).body.spacing, (5 * 6.4 + 5) / 6 - kOurs, 0.06);

    // Letters of other fonts are stretched. On the page these and the blank are a fifth and a tenth wider.
    const Sheet wide = sheetOf(serif, u"lamp", 6, 2.75);
    // A word with its blank takes 4 * 6 + 2.75 = 26.75 points here and 20 + 2.5 = 22.5 in the
    // usual width, and 26.75 / 22.5 is 1.19. The widening goes into the stretch, and nothing may
    // be left for the spacing.
    EXPECT_NEAR(ArrangeSheets({wide}).body.stretch, 1.19, 0.001);
    EXPECT_EQ(ArrangeSheets({wide}).body.spacing, 0);
    // Ideographs of the same font are as wide as they are high.
    EXPECT_EQ(ArrangeSheets({wide, sheetOf(serif, u"\u6E2F", 10, 2.75)}).body.stretch, 1);
    // Those that stand apart on the page do so in any font, also where some are kerned.
    Sheet apart = wide;
    // The reader of the page has found the room between these letters itself. The same widths as
    // before must now give spacing instead of stretch.
    for (size_t i = 1; i < apart.words.size(); ++i) apart.words[i].letterSpacing = 1;
    EXPECT_NEAR(ArrangeSheets({apart}).body.spacing, 1, 0.2);
    // Those of the same font aren't, be they kerned or beside others that it stands for.
    const Sheet same = sheetOf(serif, u"lamp", 5, 2.5), kerned = sheetOf(serif, u"lamp", 5, 2.5, 0.6);
    EXPECT_EQ(ArrangeSheets({kerned}).body.stretch, 1);
    Sheet other = wide;
    other.looks[0].standsFor = "Wide";
    // Two sheets in the usual width outweigh one whose look stands for another font.
    EXPECT_EQ(ArrangeSheets({same, same, other}).body.stretch, 1);
    // Letters of several widths are of one size, or most of a text would be headings above its small print.
    Sheet wider = sheetOf(serif, u"lamp", 7, 3);
    wider.looks[0].standsFor = "Wider";
    const Sheet small = sheetOf({.font = u"Times New Roman", .size = kSize - 1}, u"lamp", 4.5, 2.25);
    // Three sheets have size 10 in three widths, and two have size 9. Counted by width, each of
    // the three would have 40 words against 80 small ones. Together they have 120, so the body is
    // 10.
    EXPECT_EQ(ArrangeSheets({same, other, wider, small, small}).body.size, kSize);
}

TEST(Blocks, BlanksBehindASentenceStay) {
    // Two blanks stay behind a full stop, a colon or a bracket that closes a sentence, but become
    // one behind "No". Four stay between sentences too, but behind a number such as "D5." or
    // between the parts of a row they become a tab.
    const char* const kCases[][2] = {
        {"A lamp.  No  light:  night.", "A lamp.  No light:  night.\n"},
        {"It is a lamp.    It has \\(so they say.\\)  no light.",
         "It is a lamp.    It has (so they say.)  no light.\n"},
        {"D5.    The lamps have no light at all.", "D5.\tThe lamps have no light at all.\n"},
        {"The lamps    Light \\(min.\\)    Oil", "The lamps\tLight (min.)\tOil\n"},
    };
    for (const auto& [shown, text] : kCases) EXPECT_EQ(Described({Line{72, 600, shown, 10, "H"}.Shown()}), text);
}

// In typewriter text blanks put words below each other. It is neither a table nor two columns.
TEST(Blocks, WordsStayWhereTypedBlanksPutThem) {
    // The first three lines look like a table of three columns, the others like two columns, code
    // and remarks. Both are kept apart by blanks alone.
    const std::vector<std::string> lines{
        "Place       Lamps   Keeper",
        "Quay            9   Hugo",
        "Long mole      12   Anna",
        "int lamps;            // those that are lit at night",
        "int keepers;          // who count them in the morning",
        "string place;         // where the next ones will stand",
        "double height;        // above the water at high tide",
        "bool isLit;           // unless the moon is seen there",
        "bool isKnown;         // to the masters of most ships",
    };
    std::string shown, expected;
    for (size_t i = 0; i < lines.size(); ++i) {
        shown += Line{72, 600 - 12 * static_cast<double>(i), lines[i]}.Shown();
        // The expected text is made of the same lines, so each blank has to come back and each
        // line has to stay a paragraph.
        expected += lines[i] + '\n';
    }
    EXPECT_EQ(Described({shown}), expected);
}

// It isn't one that anybody has typed, and a word processor leaves it again.
TEST(Blocks, TheRoomBesideIdeographsIsNoBlank) {
    // `room` is the distance between words as a part of their size: 0.2 leaves 2 points at size
    // 10.
    const auto textWith = [](double room) {
        Sheet sheet;
        sheet.page = 1;
        sheet.width = 595;
        sheet.height = 842;
        sheet.looks.push_back({.font = u"SimSun", .size = 10});
        sheet.lookStarts.push_back({0, 0});
        float left = 90;
        for (const std::u16string_view text : {u"2007", u"\u5E74", u"11", u"\u6708"}) {
            SheetWord& word = sheet.words.emplace_back();
            word.start = static_cast<uint32_t>(sheet.text.size());
            sheet.text += text;
            word.end = static_cast<uint32_t>(sheet.text.size());
            word.left = left;
            word.right = left + 10;
            word.y = 100;
            word.size = 10;
            // The sheet reports a blank before the later words in both cases, so the width of the
            // room alone decides whether it is written.
            word.followsBlank = word.start > 0;
            left = word.right + static_cast<float>(10 * room);
        }
        return TextOf(std::get<ParagraphBlock>(ArrangeSheets({sheet}).sections.at(0).blocks.at(0)));
    };
    // The limit lies between a fifth of the size, which is dropped, and three tenths, which is a
    // blank.
    EXPECT_EQ(textWith(0.2), "2007\u5E7411\u6708");
    EXPECT_EQ(textWith(0.3), "2007 \u5E74 11 \u6708");
}

TEST(Blocks, WordsOfLettersThatStandApartAreNoCells) {
    // With 2.5 points more behind each letter, a letter takes 8.5 instead of 6, and blanks grow as
    // well. Three lines of three words each could then pass for a table of three columns.
    const std::string text = "BT /F 10 Tf 2.5 Tc 1 0 0 1 72 ";
    EXPECT_EQ(Described({text + "640 Tm (Lamps and people) Tj ET\n" + text + "610 Tm (Quays and houses) Tj ET\n" +
                         text + "580 Tm (Ports and lights) Tj ET\n"}),
              "Lamps and people\nQuays and houses\nPorts and lights\n");
}

// Word makes a blank in a mark's look as small as that.
TEST(Blocks, BlanksBehindMarksAreThoseOfTheText) {
    // "the water" ends at 126, where the mark begins, 2 points lower and in size 7. It ends at
    // 130.2, and the text goes on at 136, so there is a blank between them that has to belong to
    // one look or the other.
    const DocumentBlocks document =
        BlocksOf({ShownLines({{72, 600, "the water"}, {126, 598, "0", 7}, {136, 600, "and the harbour"}})});
    std::string marks;
    for (const BlockPiece& piece : std::get<ParagraphBlock>(document.sections.at(0).blocks.at(0)).pieces) {
        // The brackets show where a lowered piece begins and ends. A blank in the look of the mark
        // would give "[0 ]".
        if (piece.look.isLowered) marks += '[' + base::EncodeUtf8(piece.text) + ']';
    }
    EXPECT_EQ(marks, "[0]");
}

TEST(Blocks, ARaisedNumberBelongsToTheCloserWord) {
    // The first bracket ends at 90 and the raised 1 begins at 92.5. It is 3.6 wide, so it ends at
    // 96.1, exactly where "It" begins. The 2 is placed in the same way before "So". Each number
    // thus goes without a blank to the word behind it.
    const std::vector<Line> lines{{72, 600, "\\(1\\)"},
                                  {92.5, 604, "1", 6},
                                  {96.1, 600, "It is cold."},
                                  {164.5, 604, "2", 6},
                                  {168.1, 600, "So it goes."}};
    EXPECT_EQ(Described({ShownLines(lines)}), "(1) 1It is cold. 2So it goes.\n");
}

// Programs stretch Arabic words by a sign of which they don't say what it is: "8" is only its code.
TEST(Blocks, StretchedWordsAreWhole) {
    // What the codes mean: 01, 02 and 04 are Arabic letters, 03 is the digit 1, 05 is U+0640, the
    // sign that stretches a word, and 06 is a blank. Code 38 has no entry, so nothing is said of
    // it.
    const std::string meanings =
        "1 begincodespacerange <00> <FF> endcodespacerange 6 beginbfchar <01> <0628> <02> <0643> <03> <0031> "
        "<04> <0647> <05> <0640> <06> <0020> endbfchar";
    std::string widths;
    for (int i = 0; i < 64; ++i) widths += "600 ";
    // `codes` are in hexadecimal, two digits a letter, in the order in which they stand on the
    // page from left to right.
    const auto file = [&](const std::string& codes) {
        return SmallPdf(
            {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
             "<</Type/Page/Parent 2 0 R/MediaBox[0 0 504 700]/Resources<</Font<</F 4 0 R>>>>/Contents 5 0 R>>",
             "<</Type/Font/Subtype/TrueType/BaseFont/Courier/FirstChar 0/LastChar 63/Widths[" + widths +
                 "]/ToUnicode 6 0 R>>",
             PdfStreamText("BT /F 10 Tf 72 600 Td <" + codes + "> Tj ET"), PdfStreamText(meanings)});
    };
    // Arranges without tags and without AdaptToWordProcessors, and describes the first block
    // alone.
    const auto read = [&](const std::string& codes) {
        const OpenedPdf opened(file(codes));
        std::vector<Sheet> sheets(1);
        EXPECT_EQ(pdfReadSheet(opened.document, 1, &sheets[0]), -1);
        const DocumentBlocks document = ArrangeSheets(std::move(sheets), {});
        return Describe(document.sections.at(0).blocks.at(0));
    };
    // From the left, as they stand on the page
    EXPECT_EQ(read("0238380102"), "\u0643\u0628\u0643\n");
    // The sign is dropped between letters as well when the file does say what it is.
    EXPECT_EQ(read("02050102"), "\u0643\u0628\u0643\n");
    EXPECT_EQ(read("02030102"),
              "\u0643\u0628"
              "1\u0643\n")
        << "a digit that is said to be one";
    // The codes have no entry in the table here either, but no Arabic letter is beside them, so a
    // doubled one stays.
    EXPECT_EQ(read("41424243"), "ABBC\n") << "no Arabic";
    // At the end of a word the sign joins nothing and is kept. On the page it stands left of its
    // letter, in the text behind it.
    EXPECT_EQ(read("0504"), "\u0647\u0640\n") << "an abbreviation";

    // To find and to copy; 29 is the code of a bracket.
    const OpenedPdf opened(file("0229290102"));
    // Set by the call below, together with the length.
    const char16_t* text = nullptr;
    uint32_t length = 0;
    ASSERT_EQ(pdfExtractShownText(opened.document, 1, &text, &length), -1);
    // For copying the stretching signs are kept, both of them, as U+0640 and not as brackets. The
    // search in the next line still finds the word without them.
    EXPECT_EQ(std::u16string_view(text, length).substr(0, 5), u"\u0643\u0628\u0640\u0640\u0643");
    EXPECT_EQ(pdfFindPageWithText(opened.document, 1, 0, u"\u0643\u0628\u0643", 3), 1);
}

// The file says of no letter how wide it is, which makes each as wide as an ideograph.
TEST(Blocks, LettersThatArePlacedOneByOneAreNoWiderThanTheyAre) {
    // Both names have four letters, so the replacement below moves nothing within the program.
    // "hmtx" leaves it as it was, and "none" hides the table with the widths.
    const struct {
        const char *widths, *letters, *expected;  // the table of the program with its widths
    } cases[] = {
        {"hmtx", "<0044> Tj 6 0 Td <0003> Tj 3 0 Td <0045> Tj 6 0 Td <0046> Tj", "a bc\n"},
        {"none", "<0044> Tj 10 0 Td <0045> Tj 10 0 Td <0046> Tj", "abc\n"},
    };
    for (const auto& [widths, letters, expected] : cases) {
        // A copy, as the name of a table is changed in it. If the program had no "hmtx", replace()
        // would throw.
        std::string program(LoadBuiltinFont("Courier New", 0));
        program.replace(program.find("hmtx"), 4, widths);
        // The font gives neither W nor DW, so by the rules of PDF a letter counts as 1000 units,
        // 10 points at this size. In the first case the letters are set 6 and 3 points apart and
        // would overlap by that width. In the second they are 10 apart, and this must not become
        // blanks.
        const OpenedPdf opened(SmallPdf(
            {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
             "<</Type/Page/Parent 2 0 R/MediaBox[0 0 504 700]/Resources<</Font<</F 4 0 R>>>>/Contents 5 0 R>>",
             "<</Type/Font/Subtype/Type0/BaseFont/X/Encoding/Identity-H/ToUnicode 6 0 R/DescendantFonts[<</Type/Font"
             "/Subtype/CIDFontType2/BaseFont/X/CIDToGIDMap/Identity/FontDescriptor<</FontFile2 7 0 R/Flags 4>>>>]>>",
             PdfStreamText("BT /F 10 Tf 72 600 Td " + std::string(letters) + " ET"),
             PdfStreamText("1 beginbfrange <0044> <0048> <0061> endbfrange 1 beginbfchar <0003> <0020> endbfchar"),
             PdfStreamText(program)}));
        std::vector<Sheet> sheets(1);
        ASSERT_EQ(pdfReadSheet(opened.document, 1, &sheets[0]), -1);
        EXPECT_EQ(Describe(ArrangeSheets(std::move(sheets), {}).sections.at(0).blocks.at(0)), expected) << widths;
    }
}

// What was typed into a page has no clip of its content, whatever that ends with.
TEST(Blocks, CommentsStayBehindAClip) {
    // The last thing on the page is drawn within a clip from 36 to 50, far below the comment at
    // 400 to 420.
    const std::string text =
        Line{72, 600, "Name:"}.Shown() + "q 70 36 200 14 re W n " + Line{72, 40, "Form 12"}.Shown() + "Q\n";
    const DocumentBlocks document = BlocksOf(
        {text}, {}, "<</Subtype/FreeText/Rect[120 400 300 420]/DA(/Cour 10 Tf 0 g)/Contents(Call before noon)>>");
    std::string found;
    // Looked for in all blocks of the section, as its place among them isn't what is tested.
    for (const DocumentBlock& block : document.sections.at(0).blocks) found += Describe(block);
    EXPECT_NE(found.find("Call before noon"), std::string::npos) << found;
}

// Spreadsheets print each cell in a clip, and word processors their text boxes.
TEST(Blocks, UnderlinedCellsAreNoFormulas) {
    // The clip ends before the rule is drawn, so the underline isn't in the same clip as its text.
    const std::string cell = "q 70 596 200 16 re W n " + Line{72, 600, "Guest list"}.Shown() + "Q\n";
    EXPECT_EQ(Described({cell + Rule(72, 598, 60, 0.6) + Line{72, 500, "We end at noon."}.Shown()}),
              "Guest list\nWe end at noon.\n");
    // Both lines are centred on 300 within one clip, with a rule between them that is as wide as
    // the upper one. This is also the shape of a fraction.
    const auto box = [](const std::string& above, const std::string& below) {
        const double left = 300 - 3 * static_cast<double>(above.size()), width = 6 * static_cast<double>(above.size());
        return Described({"q 72 580 430 40 re W n " + Line{left, 600, above}.Shown() + Rule(left, 598, width, 0.6) +
                          Line{300 - 3 * static_cast<double>(below.size()), 588, below}.Shown() + "Q\n"});
    };
    EXPECT_EQ(box("PROGRAMME", "Music and games"), "PROGRAMME\nMusic and games\n");
    // Numbers above and below the rule are a formula, which becomes a picture within the text,
    // written as "*".
    EXPECT_EQ(box("120", "60"), "*\n") << "a fraction";
}

TEST(Blocks, TextThatClipsHideStaysOut) {
    // The clip reaches from 560 to 620, so of its three lines the one at 600 is seen. The last
    // line comes behind Q and has no clip.
    const std::string content = "q 60 560 400 60 re W n\n" +
                                ShownLines({{72, 640, "Scrolled away."}, {72, 600, "In sight."}, {72, 500, "Below."}}) +
                                "Q\n" + ShownLines({{72, 400, "Not clipped."}});
    EXPECT_EQ(Described({content}), "In sight.\nNot clipped.\n");
    const OpenedPdf opened(DocumentOf({content}));
    Sheet sheet;
    // With the last argument the hidden words are read too: two, two and one within the clip and
    // two behind it.
    EXPECT_EQ(pdfReadSheet(opened.document, 1, &sheet, true), -1);
    EXPECT_EQ(sheet.words.size(), 7u);

    // The clip of a form ends with it, also where no path follows.
    const std::string page = "/Form Do 60 560 400 60 re f\n" + ShownLines({{72, 400, "Still there."}});
    const OpenedPdf withForm(SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 504 700]/Resources<</Font<</F 4 0 R>>/XObject<</Form 6 0 R>>>>"
         "/Contents 5 0 R>>",
         "<</Type/Font/Subtype/Type1/BaseFont/Courier/Encoding<</Differences[173/sfthyphen]>>>>", PdfStreamText(page),
         "<</Type/XObject/Subtype/Form/BBox[0 0 9 9]/Length 2>>stream\nW \nendstream"}));
    EXPECT_EQ(pdfReadSheet(withForm.document, 1, &sheet), -1);
    // The sheet is used again, so this also shows that reading replaces the seven words from
    // before.
    EXPECT_EQ(sheet.words.size(), 2u);
}

// Without, lines would be longer than they are.
TEST(Blocks, LettersThatFitIntoEachOtherStandCloserWhereTheyDid) {
    // In TJ the number moves the next letter back by thousandths of the size: 110 at size 10
    // brings the "o" 1.1 points closer to the "T".
    const auto areKernedWith = [](const char* shown) {
        std::string page;
        for (int i = 0; i < 8; ++i)
            page += "BT /H 10 Tf 1 0 0 1 72 " + std::to_string(600 - 12 * i) + " Tm [" + shown + "] TJ ET\n";
        return BlocksOf({page}).areLettersKerned;
    };
    EXPECT_TRUE(areKernedWith("(T)110(oday we take lamps)"));
    EXPECT_FALSE(areKernedWith("(Today we take lamps)"));
}

// Its letters have no shapes, the height of their line, and the width that their word asks for.
TEST(Blocks, RecognisedTextIsAsLargeAsItIsWide) {
    // Rendering mode 3 draws nothing, as in text laid over a scan. The sizes are 15 and 12, but
    // the letters are equally wide: 9 * 0.6 and 7.2 * 0.75 are both 5.4 points. Therefore both
    // lines must come out in the same size.
    const std::string larger = Line{72, 600, "The temperature of the harbour was measured by a committee", 15}.Shown(),
                      smaller = Line{72, 588, "of residents.", 12}.Shown();
    const DocumentBlocks document = BlocksOf({"3 Tr 60 Tz " + larger + "75 Tz " + smaller});
    for (const DocumentBlock& block : document.sections.at(0).blocks) {
        const BlockLook& look = std::get<ParagraphBlock>(block).pieces.at(0).look;
        EXPECT_EQ(look.font, u"Arial");
        EXPECT_NEAR(look.size, 12, 0.5);
    }
}

TEST(Blocks, TextThatWasScannedAskewHasWholeLines) {
    // Two points down for every hundred to the right. A line from 72 to 426 falls by about 7, more
    // than half the distance of 12 between lines.
    constexpr double kSlope = 0.02;
    std::string content, text;
    for (const Line& line : TextFrom(600, 4)) {
        // Each word is drawn by itself and level, only placed lower the further right it begins.
        // Behind the last word find() gives npos, which is cut to the length of the line.
        for (size_t first = 0, end = 0; end < line.text.size(); first = end + 1) {
            end = std::min(line.text.find(' ', first), line.text.size());
            const double x = line.x + 6 * static_cast<double>(first);
            content += Line{x, line.y - kSlope * x, line.text.substr(first, end - first)}.Shown();
        }
        text += line.text + ' ';
    }
    // The four lines make one paragraph, so blanks join them and the last one gives way to the
    // line break.
    text.back() = '\n';
    EXPECT_EQ(Described({content}), text);
}

// Gives the words of a page as they were read, before any lines are made of them, so that their
// heights can be checked.
std::vector<SheetWord> WordsOn(const std::string& content) {
    const OpenedPdf opened(DocumentOf({content}));
    Sheet sheet;
    EXPECT_EQ(pdfReadSheet(opened.document, 1, &sheet), -1);
    return sheet.words;
}

TEST(Blocks, ATableThatWasScannedAskewHasLevelRows) {
    // Once painted and once invisible, as in recognised text.
    for (const char* paint : {"", "3 Tr "}) {
        std::string content = paint;
        for (int y = 600; y > 400; y -= 20) {
            for (const double x : {72, 180, 270, 360}) content += Line{x, y - 0.02 * x, "1234"}.Shown();
        }
        const std::vector<SheetWord> words = WordsOn(content);
        // Ten rows of four. The comparison below counts on this order.
        ASSERT_EQ(words.size(), 40u);
        // i - i % 4 is the first word of the row: for word 6 it is word 4. On the page the fourth
        // column is 5.76 points lower than the first, and hardly anything of that may be left.
        for (size_t i = 0; i < words.size(); ++i) EXPECT_NEAR(words[i].y, words[i - i % 4].y, 0.1) << paint;
    }
}

TEST(Blocks, AFewWordsOfAPageTellNoSlope) {
    // First five pairs in which the left word is 5 points higher than the price, then five words
    // and a single price, 1 point lower. Neither is enough to take the page for slanted.
    for (const double down : {5, 1}) {
        std::string content;
        for (int y = 600; y > 300; y -= 60) {
            content += Line{72, y + down, "Soup", 18}.Shown();
            // y + 0.0 makes a double of the number, as braces don't allow an int to be narrowed to
            // one.
            if (down > 1 || y == 600) content += Line{300, y + 0.0, "4,50", 18}.Shown();
        }
        // The words were placed at whole points. If a slope had been taken out, their heights
        // would have fractions.
        for (const SheetWord& word : WordsOn(content)) EXPECT_FLOAT_EQ(word.y, std::round(word.y)) << down;
    }
}

}  // namespace tavro
