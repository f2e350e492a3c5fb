/*
 * Checks how lines that were drawn at fixed places become paragraphs, titles, items and lines with
 * tabs. Tests compose lines whose letters have a known width, so that their lengths decide whether
 * a further word would have fitted, and convert them through BlocksOf or Described. Some compare
 * the whole text, in which a line break ends a block and a tab stands for a tab stop; others read
 * the align, indent, pitch and tabs of the paragraphs. For ideographs and for text that runs to
 * the left, the sheets are filled by hand and go to ArrangeSheets.
 */
#include <algorithm>

#include "small_documents.h"

namespace tavro {

// Each case is a page of its own. A line goes on in the next one if that one's first word had no
// room. In the first case the first line has 59 letters and "want." would not have fitted, so they
// are joined. Behind "want." there was room for "Nobody", so that a paragraph ends there.
TEST(Blocks, LinesBecomeParagraphs) {
    // The cases are read by their order: what, lines, blocks. Many come in pairs that pull in
    // opposite directions, such as hyphens that vanish and hyphens that stay, so a rule that is
    // changed for one should be tried on all.
    const struct {
        // Says what the case is about, and is printed when it fails.
        const char* what;
        // Lines are listed as they are drawn, which need not be how they are read. In one case the
        // line to fill in comes last: it begins at 138 and takes twelve letters of 6 points up to
        // 210, while the comma behind it begins at 209.95. Answers are typed one point above their
        // line: "Ida Roth" at 140 lies on the one that begins at 72 + 11 * 6 = 138.
        std::vector<Line> lines;
        // Each line break ends a block, and cells stand between bars. At the end of a line the
        // hyphen goes from "commit-" and "tee", but stays in "Nord-Bahn", where a capital follows,
        // and in "self-employed", which the same text has elsewhere in one piece.
        const char* blocks;
    } cases[] = {
        {"the next word would still have fitted",
         {{72, 600, "The committee met in the library to hear what the residents"},
          {72, 588, "want."},
          {72, 576, "Nobody came, so that it closed after no more than an hour."}},
         "The committee met in the library to hear what the residents want.\n"
         "Nobody came, so that it closed after no more than an hour.\n"},
        {"several blanks between answers were typed so",
         {{72, 600, "Lamps lit:   yes   no", 10, "H"}},
         "Lamps lit:   yes   no\n"},
        {"the days over a plan stand over their columns, and other words in equal steps; the letters of boxes don't",
         {{72, 600, "Name"},
          {160, 600, "7"},
          {172, 600, "8"},
          {184, 600, "9"},
          {196, 600, "10"},
          {214, 600, "11"},
          {72, 585, "Ida Roth"},
          {72, 560, "May"},
          {106, 560, "June"},
          {140, 560, "July"},
          {174, 560, "Aug"},
          {208, 560, "Sept"},
          {72, 535, "D"},
          {90, 535, "E"},
          {108, 535, "8"},
          {126, 535, "9"},
          {144, 535, "3"}},
         "Name\t7\t8\t9\t10\t11\nIda Roth\nMay\tJune\tJuly\tAug\tSept\nD E 8 9 3\n"},
        {"a title of full lines is no part of the smaller text below it",
         {{72, 600, "The lamps of the harbour", 25},
          {72, 570, "and those of the library", 25},
          {72, 548, "and what the committee has learned", 17}},
         "The lamps of the harbour and those of the library\nand what the committee has learned\n"},
        {"lines to fill in move with the sentence that they stand in",
         {{72, 600, "The tenant ____________ lives in ____________ and rents"},
          {72, 588, "the lamp of ____________ from the committee for a year,"},
          {72, 576, "and pays ____________ on Saturdays."}},
         "The tenant ____________ lives in ____________ and rents the lamp of ____________ from the committee for a "
         "year, and pays ____________ on Saturdays.\n"},
        {"answers that were typed on them stand in their sentence",
         {{72, 600, "The tenant ____________ lives in ____________ and rents"},
          {72, 588, "the lamp of ____________ from the committee for a year."},
          {140, 601, "Ida Roth"},
          {274, 601, "Riga"},
          {134, 589, "Basel"}},
         "The tenant Ida Roth ____________ lives in Riga ____________ and rents the lamp of Basel ____________ from "
         "the committee for a year.\n"},
        {"so do those on dots, and sums at the end of theirs",
         {{72, 600, "The tenant ............ lives in ............, and rents"},
          {72, 588, "its lamps for ............ crowns in each of the years."},
          {72, 576, "The committee sends them to ....................... of Riga"},
          {72, 564, "on the first of May."},
          {140, 601, "Ida Roth"},
          {274, 601, "Riga"},
          {196, 589, "12.50"},
          {244, 577, "Hanna Weber"}},
         "The tenant Ida Roth ............ lives in Riga ............, and rents its lamps for ............ "
         "12.50 crowns in each of the years. The committee sends them to Hanna Weber ....................... of Riga "
         "on the first of May.\n"},
        {"dots lead to what stands at the end of their line, unless others before them wait for answers",
         {{72, 600, "Lamps and oil ................................ 21.00"},
          {72, 588, "Tea ........................................... 4.00"},
          {72, 564, "Name: .............................."},
          {72, 540, "Phone: ............,"},
          {252, 540, "Age: ............"},
          {300, 601, "sold out"},
          {112, 565, "Ida Roth"},
          {118, 541, "555 12"},
          {286, 541, "41"}},
         "Lamps and oil\tsold out 21.00\nTea\t4.00\nName:\tIda Roth\nPhone: 555 12\t,\tAge: 41\t\n"},
        {"what is typed on them is no part of a price, however long it is",
         {{72, 600, "Lamps and oil .............................................. 21.00"},
          {72, 588, "Tea ......................................................... 4.00"},
          {72, 576, "The rent from ............ to .................................. of 12"},
          {72, 564, "months is due on the first of May."},
          {170, 601, "not on Saturdays"},
          {255, 577, "the end of the year"}},
         "Lamps and oil not on Saturdays\t21.00\nTea\t4.00\nThe rent from ............ to "
         "the end of the year .................................. of 12 months is due on the first of May.\n"},
        {"so do those behind a tab stop; lines wait for answers as dots do, and sums end their dots",
         {{72, 600, "12"},
          {100, 600, "Lamps and oil ........................... 21.00"},
          {72, 576, "Name: ____________"},
          {250, 576, "Age: ............"},
          {72, 552, "Rent: ............"},
          {250, 552, "Oil: ............"},
          {200, 601, "new"},
          {112, 577, "Ida"},
          {276, 577, "41"},
          {154, 553, "12.50"},
          {330, 553, "4.00"}},
         "12\tLamps and oil new\t21.00\nName: Ida\t\tAge: 41\t\nRent: \t12.50\tOil: \t4.00\n"},
        {"what follows a line to fill in may touch it, and be drawn before it",
         {{72, 600, "The tenant"},
          {209.95, 600, ", who lives in the harbour, rents"},
          {72, 588, "the lamp of the committee for a year."},
          {138, 600, "____________"}},
         "The tenant ____________, who lives in the harbour, rents the lamp of the committee for a year.\n"},
        {"divided words become whole, others keep their hyphens",
         {{72, 600, "The temperature of the harbour was measured by a commit-"},
          {72, 588, "tee of residents, who went there on Saturdays and by Nord-"},
          {72, 576, "Bahn, for morning- and evening trains are full of commut-"},
          {72, 564, "ers."}},
         "The temperature of the harbour was measured by a committee of residents, who went there on Saturdays and by "
         "Nord-Bahn, for morning- and evening trains are full of commuters.\n"},
        {"a divided word goes on, whatever room is left behind it",
         {{72, 600, "The temperature of the harbour was mea-"},
          {72, 588, "sured by a committee, which has measured that of the town."}},
         "The temperature of the harbour was measured by a committee, which has measured that of the town.\n"},
        {"the number of a formula ends its line, and so does a date behind a title",
         {{72, 600, "The temperature of the harbour was measured by a committee,"},
          {72, 588, "and that of the library, which nobody has measured, follows"},
          {102, 572, "a + b = c"},
          {408, 572, "\\(1\\)"},
          {72, 560, "where a is that of the harbour, and b is what the residents"},
          {72, 548, "have told the committee, which went there on many Saturdays"},
          {72, 536, "and has asked everybody who was there."}},
         "The temperature of the harbour was measured by a committee, and that of the library, which nobody has "
         "measured, follows\na + b = c\t(1)\nwhere a is that of the harbour, and b is what the residents have told "
         "the committee, which went there on many Saturdays and has asked everybody who was there.\n"},
        {"indents begin a paragraph where no room does",
         {{90, 600, "The temperature of the harbour was measured by the whole"},
          {72, 588, "committee of residents, who went there on many a Saturday."},
          {90, 576, "The temperature of the library was measured by nobody at"},
          {72, 564, "all, and so it went on until the end of the longest year."}},
         "The temperature of the harbour was measured by the whole committee of residents, who went there on many a "
         "Saturday.\nThe temperature of the library was measured by nobody at all, and so it went on until the end of "
         "the longest year.\n"},
        {"an indented line that is as short at its end is not centred",
         {{90, 600, "The temperature of the harbour was measured by others"},
          {72, 588, "that went there by trains on every Saturday of last Winter,"},
          {72, 576, "though nobody had asked them to do it and the trains had by"},
          {72, 564, "then ceased to run from the town."}},
         "The temperature of the harbour was measured by others that went there by trains on every Saturday of "
         "last Winter, though nobody had asked them to do it and the trains had by then ceased to run from the "
         "town.\n"},
        {"uneven lines that are narrower than others, and break early",
         {{72, 640, "The heading of this paper runs over the width of all of it."},
          {72, 600, "the temperature of the harbour was measured"},
          {72, 588, "by a committee of residents, who went there on"},
          {72, 576, "many a Saturday by the trains from the town"},
          {72, 564, "that went there, though nobody had ever asked"},
          {72, 552, "them to do so and there was nothing to pay"},
          {72, 540, "for it but time."}},
         "The heading of this paper runs over the width of all of it.\n"
         "the temperature of the harbour was measured by a committee of residents, who went there on many a Saturday "
         "by the trains from the town that went there, though nobody had ever asked them to do so and there was "
         "nothing to pay for it but time.\n"},
        {"a line is ended where the blank is missing that the others are wrapped at, however long the next word is",
         {{72, 640, "The harbour was measured by a committee of those residents "},
          {72, 628, "who went there on all Saturdays when the trains/ "},
          {72, 616, "Notwithstanding that, nobody measured the library of the "},
          {72, 604, "town, as it had closed by then for the whole of winter"},
          {72, 592, "Temperatures of libraries are known to nobody who has not "},
          {72, 580, "been there with a committee and its instruments, and they "},
          {72, 568, "are of no use to those who live at the harbour."},
          {72, 556, "Notwithstanding that, the trains went there for some hours "},
          {72, 544, "and came back empty."},
          {72, 532, "Nobody knows why."}},
         "The harbour was measured by a committee of those residents who went there on all Saturdays when the trains/ "
         "Notwithstanding that, nobody measured the library of the town, as it had closed by then for the whole "
         "of winter\nTemperatures of libraries are known to nobody who has not been there with a committee and its "
         "instruments, and they are of no use to those who live at the harbour.\nNotwithstanding that, the trains went "
         "there for some hours and came back empty.\nNobody knows why.\n"},
        {"lines that have tab stops, of which the first has no room for the next word",
         {{72, 640, "The heading of this paper runs over the width of all of it."},
          {72, 600, "Phone 1555 at Bristol"},
          {252, 600, "Fax 1556 or by a letter"},
          {72, 588, "Notwithstanding 1557"},
          {222, 588, "Fax 1558"},
          {330, 588, "at noon"}},
         "The heading of this paper runs over the width of all of it.\nPhone 1555 at Bristol\tFax 1556 or by a letter\n"
         "Notwithstanding 1557\tFax 1558\tat noon\n"},
        {"entries of an index begin small, also where their first word would hardly have fitted above",
         {{72, 640, "The harbour was measured by all of the residents who had a"},
          {72, 628, "train to it on that Saturday, and so was the old library of"},
          {72, 616, "the town, which the committee had visited on an evening and"},
          {72, 604, "found closed."},
          {72, 580, "lamps of the harbour, 12"},
          {72, 568, "libraries, 14"},
          {72, 556, "residents who went to many a harbour on a Saturday, 25"},
          {72, 544, "sea, 27"},
          {72, 532, "trains, 31"}},
         "The harbour was measured by all of the residents who had a train to it on that Saturday, and so was the old "
         "library of the town, which the committee had visited on an evening and found closed.\n"
         "lamps of the harbour, 12\nlibraries, 14\nresidents who went to many a harbour on a Saturday, 25\nsea, 27\n"
         "trains, 31\n"},
        {"raised letters make room above their line",
         {{72, 640, "The fields of all of the magnets were measured by residents"},
          {72, 628, "who went there on trains, and the unit of them is a tesla."},
          {72, 614.4, "Another common unit is the gauss, of which a tesla has 10"},
          {414, 618, "4", 6},
          {72, 602.4, "and the harbour less than one."}},
         "The fields of all of the magnets were measured by residents who went there on trains, and the unit of them "
         "is "
         "a tesla. Another common unit is the gauss, of which a tesla has 104 and the harbour less than one.\n"},
        {"poems keep their lines",
         {{72, 640, "The heading of this paper runs over the width of all of it."},
          {72, 600, "The harbour lay as cold as lead and slate,"},
          {72, 588, "And nobody would measure it by night;"},
          {72, 576, "The trains had left the town a little late"},
          {72, 564, "With people who had never seen the light,"},
          {72, 552, "And so the water waited for the end"}},
         "The heading of this paper runs over the width of all of it.\n"
         "The harbour lay as cold as lead and slate,\nAnd nobody would measure it by night;\n"
         "The trains had left the town a little late\nWith people who had never seen the light,\n"
         "And so the water waited for the end\n"},
        {"a number at the right above a title",
         {{390, 600, "No. 63"},
          {198, 588, "THE HARBOUR COURT"},
          {72, 576, "The temperature of the harbour was measured by the whole ci"},
          {72, 564, "ty."}},
         "No. 63\nTHE HARBOUR COURT\nThe temperature of the harbour was measured by the whole ci ty.\n"},
        {"lines further apart than those of a table on the same page",
         {{72, 600, "The temperature of the harbour was measured by the whole"},
          {72, 582, "committee of residents, who went there on many a Saturday."},
          {72, 558, "Nobody came, so that it closed after no more than an hour,"},
          {72, 540, "and the trains went on."},
          {72, 500, "Place"},
          {200, 500, "Degrees"},
          {300, 500, "Hour"},
          {72, 488, "Harbour"},
          {200, 488, "5"},
          {300, 488, "9:30"},
          {72, 476, "Library"},
          {200, 476, "20"},
          {300, 476, "9:50"}},
         "The temperature of the harbour was measured by the whole committee of residents, who went there on many a "
         "Saturday.\nNobody came, so that it closed after no more than an hour, and the trains went on.\n"
         "|Place|Degrees|Hour|\n|Harbour|5|9:30|\n|Library|20|9:50|\n"},
        {"justified text, whose last lines may be nearly full",
         {{72, 600, "The temperature of the harbour was measured by one committee"},
          {72, 588, "of residents, who went there on the trains of a few Saturdays"},
          {72, 576, "when nobody came and the library had closed for the day."},
          {72, 564, "Measuring takes an hour at the harbour and two more of them a"},
          {72, 552, "t the library, where it is done by others who also have to be"},
          {72, 540, "there."}},
         "The temperature of the harbour was measured by one committee of residents, who went there on the trains of "
         "a few Saturdays when nobody came and the library had closed for the day.\n"
         "Measuring takes an hour at the harbour and two more of them a t the library, where it is done by others who "
         "also have to be there.\n"},
        {"an item may go on below its number",
         {{72, 600, "1."},
          {100, 600, "The temperature of the harbour is measured on Saturdays"},
          {72, 588, "by the committee. Nobody else is allowed to go there alone."},
          {72, 576, "2."},
          {100, 576, "The library is closed whenever that is done, and for an"},
          {72, 564, "hour more."}},
         "1. The temperature of the harbour is measured on Saturdays by the committee. Nobody else is allowed to go "
         "there alone.\n2. The library is closed whenever that is done, and for an hour more.\n"},
        {"lines to write on",
         {{72, 600, "Name: __________________________________________________"},
          {72, 582, "city: __________________________________________________"},
          {72, 564, "year: __________________________________________________"}},
         "Name: \t\ncity: \t\nyear: \t\n"},
        {"lines to write on with a gap between them are two, and words keep their blanks beside them",
         {{72, 600, "________________"},
          {272, 600, "________________"},
          {72, 570, "Name: ____________ Town: ____________"}},
         "\t\t\t\nName: \t Town: \t\n"},
        {"what is typed on a line to write on stands there and on no other, wherever it begins and ends",
         {{72, 600, "Name: __________________ Date: __________________"},
          {72, 580, "Name: __________________ Date: __________________"},
          {72, 560, "Town: ______ Year: __________________"},
          {72, 540, "Name: __________________"},
          {110, 601, "Hanna Weber"},
          {260, 581, "3 May"},
          {110, 581, "Hanna Weber"},
          {110, 561, "Riga and Basel"},
          {200, 561, "1987"},
          {84, 541, "Hanna Weber"}},
         "Name: Hanna Weber\t Date: \t\nName: Hanna Weber\t Date: 3 May\t\nTown: Riga and Basel Year: 1987\t\n"
         "Name: Hanna Weber\t\n"},
        {"a label that was written after its line",
         {{108, 600, "__________________"}, {72, 600, "Name:"}, {110, 601, "Hanna Weber"}},
         "Name: Hanna Weber\t\n"},
        {"hyphens that belong to their words, as other lines show",
         {{72, 600, "The self-employed have gone to the harbour, and who is self-"}, {72, 588, "employed stays."}},
         "The self-employed have gone to the harbour, and who is self-employed stays.\n"},
        {"compounds of words that a short text has",
         {{72, 600, "The value of the float is known, and there is the value-"},
          {72, 588, "constraint, which has nothing to say to it, and a double-"},
          {72, 576, "float."}},
         "The value of the float is known, and there is the value-constraint, which has nothing to say to it, and a "
         "double-float.\n"},
        {"several blanks behind the sentences of a text",
         {{72, 600, "It is cold."},
          {180, 600, "The harbour is closed, and so is all of the old"},
          {72, 588, "town."},
          {126, 588, "Nobody knows why."},
          {252, 588, "The trains had left long before it was"},
          {72, 576, "open again."}},
         "It is cold.\tThe harbour is closed, and so is all of the old town.\tNobody knows why.\tThe trains had left "
         "long before it was open again.\n"},
        {"justified text, of which an address runs into the margin",
         {{72, 600, "The committee has put the numbers of the library on"},
          {72, 588, "one page, where all of the residents may look at th"},
          {72, 576, "em: https://harbour.example.org/papers/of-committee-2026/all"},
          {72, 564, "as they have been measured by trains on most of the"},
          {72, 552, "days of last year, and by nobody else who had asked"},
          {72, 540, "for it."}},
         "The committee has put the numbers of the library on one page, where all of the residents may look at th em: "
         "https://harbour.example.org/papers/of-committee-2026/all as they have been measured by trains on most of the "
         "days of last year, and by nobody else who had asked for it.\n"},
        {"parts of an enumeration, each as long as its line",
         {{72, 600, "On Saturdays they measure:"},
          {72, 588, "the harbour with each of the libraries that belong to it;"},
          {72, 576, "the trains that leave the old town for it in the morning;"},
          {72, 564, "the town."}},
         "On Saturdays they measure:\nthe harbour with each of the libraries that belong to it;\n"
         "the trains that leave the old town for it in the morning;\nthe town.\n"},
        {"an address on a line by itself",
         {{72, 600, "The temperature of the harbour was measured by a committee,"},
          {72, 588, "whose papers are here:"},
          {72, 576, "https://harbour.example.org/papers/of-committee"},
          {72, 564, "https://harbour.example.org/papers/of-the-train"}},
         "The temperature of the harbour was measured by a committee, whose papers are here:\n"
         "https://harbour.example.org/papers/of-committee\nhttps://harbour.example.org/papers/of-the-train\n"},
        {"labels, behind which there is no room for the next one",
         {{72, 600, "Measured: at the harbour, by all of the residents of Bristol"},
          {72, 588, "Published: on the trains that leave the town in the morning"}},
         "Measured: at the harbour, by all of the residents of Bristol\n"
         "Published: on the trains that leave the town in the morning\n"},
        {"a number that is too long to count on from",
         {{72, 600, "The temperature of the harbour was measured by number"}, {72, 588, "9999999999999999999 alone."}},
         "The temperature of the harbour was measured by number 9999999999999999999 alone.\n"},
        {"dots that lead to no number",
         {{72, 600, "It says that the city shall measure it ........!"}},
         "It says that the city shall measure it ........!\n"},
    };
    // Each case is converted alone, so that no page can tell anything about the lines of another.
    for (const auto& [what, lines, blocks] : cases) EXPECT_EQ(Described({ShownLines(lines)}), blocks) << what;
}

// Which words end no sentence, the rest of the text tells.
TEST(Blocks, ASentenceGoesOnBehindItsSmallWords) {
    std::vector<Line> lines;
    // Eight full lines of 60 letters. Each of them has "the" within a sentence, and no line ends
    // with it.
    for (int i = 0; i < 8; ++i)
        lines.push_back({72, 680.0 - 12 * i, "The trains of the town go to the harbour of the city by sea."});
    // "inn" is as long as "the" but stands nowhere else on the page, so that the text doesn't show
    // it to be a small word.
    for (const char* end : {"the", "inn"}) {
        std::vector<Line> page = lines;
        // With its last word this line has 46 letters. A blank and "residents" make 56, which
        // would have fitted into 60, so the room alone would end the paragraph here.
        page.push_back({72, 560, std::string("On Saturdays they have left the library to ") + end});
        page.push_back({72, 548, "residents of Bristol."});
        const std::string text = Described({ShownLines(page)});
        // One check for both words: the lines have to be joined behind "the", and must not be
        // behind "inn".
        EXPECT_EQ(text.ends_with("the residents of Bristol.\n"), std::string(end) == "the") << text;
    }
    // Also near paragraphs that begin with small letters.
    lines.push_back({72, 560, "On Saturdays all have left the old library of the"});
    // This line is indented by 18 points, as the beginning of a paragraph would be, and there was
    // room for its first word above. The small word "the" has to count for more than both.
    lines.push_back({90, 548, "residents of Bristol."});
    // Six short entries with small first letters. They show that a small letter alone doesn't mean
    // that a sentence goes on.
    for (int i = 0; i < 6; ++i) lines.push_back({72, 530.0 - 12 * i, "lamps, " + std::to_string(10 + i)});
    const std::string text = Described({ShownLines(lines)});
    // find returns npos if the words were not joined.
    EXPECT_NE(text.find("of the residents of Bristol."), std::string::npos) << text;
}

// Names in programs are long, so that a line may have much room and none for the next one.
TEST(Blocks, StatementsOfProgramsKeepTheirLines) {
    std::vector<Line> lines;
    // Ordinary sentences in another font give the page a usual width that the statements can be
    // compared with.
    for (int i = 0; i < 6; ++i)
        lines.push_back({72, 680.0 - 12 * i, "The harbour will still need all of these lamps.", 10, "H"});
    // The first line of each program is long and the second begins with a long name, so the second
    // could be taken for the rest of the first.
    const std::vector<std::string> programs[] = {
        {"lamp.light = harbour.lights.of_the_library_at_night;", "harbour.measure_temperature();"},
        {"<lamp kind=\"harbour\" colour=\"yellow\" number=\"twelve\">", "<temperature>5</temperature>"},
        {"lamps_of_harbour/first_in_the_library_of_residents.txt", "lamps_of_harbour/last.txt"},
    };
    for (const std::vector<std::string>& program : programs) {
        std::vector<Line> page = lines;
        std::string text;
        for (size_t i = 0; i < program.size(); ++i) {
            page.push_back({72, 580 - 12 * static_cast<double>(i), program[i]});
            // Each line is expected with a break before it, the first one as well. So it may not
            // be joined to the sentences above either.
            text += '\n' + program[i];
        }
        const std::string found = Described({ShownLines(page)});
        EXPECT_TRUE(found.ends_with(text + '\n')) << found;
    }
    // One that is too long goes on at the side, further out than it began.
    lines.push_back({120, 580, "harbour.lamps = days +"});
    lines.push_back({72, 568, "residents_of_the_library + all"});
    const std::string found = Described({ShownLines(lines)});
    EXPECT_TRUE(found.ends_with("days + residents_of_the_library + all\n")) << found;
}

TEST(Blocks, LinesEndWhereTheNextWordHadNoRoom) {
    // Others on the page are longer: there a further word would go up.
    std::vector<Line> lines = TextFrom(640, 6);
    // A short last line ends the paragraph above, so that the narrower text below isn't joined to
    // it.
    lines.back().text = "End.";
    // These lines have 55, 54 and 52 letters before the last one. That is less than the page
    // allows, so the paragraph needs an end of its own.
    const std::vector<std::string> words{"The ship that came in over the bar on the last tide was",
                                         "an old one with a mast of pine and sails that had been",
                                         "in use for as long as her men could remember it all,", "they said."};
    for (size_t i = 0; i < words.size(); ++i) lines.push_back({72, 540 - 12.0 * static_cast<double>(i), words[i]});
    const DocumentBlocks document = BlocksOf({ShownLines(lines)});
    const DocumentSection& section = document.sections.at(0);
    const auto& text = std::get<ParagraphBlock>(section.blocks.back());
    ASSERT_TRUE(TextOf(text).ends_with("they said.")) << TextOf(text);
    // What is left of the paper's width between the margins of the section and the paragraph's own
    // indents.
    const double room = section.width - section.start - section.end - text.start - text.end, letter = 6;
    // The longest line has 55 letters and has to fit: the room must be more than 330 points.
    EXPECT_GT(room, letter * static_cast<double>(words[0].size()));
    // The second line has 54 letters, and a blank and "in" would make 57. The room must be less
    // than 342 points, or that word would go up.
    EXPECT_LT(room, letter * static_cast<double>(words[1].size() + 3));
}

TEST(Blocks, AGroundBehindOneLineDoesNotEndItsText) {
    std::vector<Line> lines = TextFrom(600, 2);
    // Two short lines that could be one sentence, as the second begins with a small letter.
    lines.insert(lines.end(), {{72, 560, "Measure --harbour --degrees"}, {72, 548, "library"}});
    // A grey ground just as wide as each line: 27 letters make 162 points and 7 make 42. The last
    // "0 g" sets the colour back to black for the text.
    const std::string grounds = "0.8 g 72 558 162 10 re f 72 546 42 10 re f 0 g\n";
    const std::string text = Described({grounds + ShownLines(lines)});
    EXPECT_TRUE(text.ends_with("\nMeasure --harbour --degrees\nlibrary\n")) << text;

    // Pieces of a border beside the lines are no keys of a legend.
    std::string border = "0 .4 0 rg ";
    // Thirty squares at 300 to 648, each touching the next, in one colour. They end at 64, left of
    // the text at 72.
    for (int y = 300; y < 660; y += 12) border += "52 " + std::to_string(y) + " 12 12 re f ";
    const std::string plain = ShownLines(TextFrom(600, 6));
    // The border must change nothing: the text has to be the same as without it.
    EXPECT_EQ(Described({border + "0 g " + plain}), Described({plain}));
    // The colours of a map's legend may touch.
    std::string legend;
    // Three squares with a green part of .8, .6 and .4, each beside one line. They touch, but
    // unlike the border they differ in colour.
    for (int i = 0; i < 3; ++i)
        legend += "1 ." + std::to_string(8 - 2 * i) + " 0 rg 52 " + std::to_string(597 - 12 * i) + " 12 12 re f ";
    const std::string keys = Described({legend + "0 g " + ShownLines(TextFrom(600, 3))});
    // One line break for each key, so the three lines stay apart even though they are full.
    EXPECT_EQ(std::ranges::count(keys, '\n'), 3) << keys;
}

// In TeX's text one that can't be divided.
TEST(Blocks, ALineThatIsTooLongLeavesTheOthersTheirSide) {
    std::vector<Line> lines = TextFrom(620, 26);
    const std::string page = ShownLines(lines);
    // Ten letters more on one line of the second page, 60 points beyond the side of the others.
    lines[8].text += "-bcdefghij";
    const DocumentBlocks document = BlocksOf({page, ShownLines(lines), page, page});
    // The end of each paragraph has to stay at the section's side. If the long line set that side,
    // the others would end 60 points before it.
    for (const DocumentBlock& block : document.sections.at(0).blocks)
        EXPECT_NEAR(std::get<ParagraphBlock>(block).end, 0, 1);
}

// Whoever reads them may expect that the sentence goes on.
TEST(Blocks, LinesOfATitlePageAreNoSentence) {
    // Two of the lines seem to be open: one ends with "the" and the next begins with a small
    // letter, and another ends with "that". They differ in size or stand far apart, though.
    const std::string page = ShownLines({{110, 600, "Certificate of the", 30},
                                         {187, 570, "this is to certify that", 12},
                                         {219, 400, "Ann Baker", 14},
                                         {72, 200, "harbour of Trieste", 12}});
    // The line of 30 points is a heading of the first level and that of 14 one of the second. The
    // two of 12 points stay plain text.
    EXPECT_EQ(Described({page}), "H1 Certificate of the\nthis is to certify that\nH2 Ann Baker\nharbour of Trieste\n");
}

// The line below a title is as wide as the text, of which no other line reaches its side.
TEST(Blocks, LinesBelowTitlesShowHowWideTheTextIs) {
    // The title has seven letters of 12 points and reaches from 210 to 294. Its middle at 252 is
    // that of the rule, which goes from 72 to 432. The longest text has 44 letters and ends at
    // 336.
    const std::string page = ShownLines({{210, 640, "Minutes", 20},
                                         {72, 600, "Here: Ann, Ben and the people of the harbour"},
                                         {72, 580, "Chair: Ann"}}) +
                             Rule(72, 630, 360, 1);
    const DocumentBlocks document = BlocksOf({page});
    const auto& title = std::get<ParagraphBlock>(document.sections.at(0).blocks.at(0));
    EXPECT_TRUE(title.lineBelow);
    // The title is only centred if the text is as wide as the rule. Measured by the lines of text
    // it would stand far to the right.
    EXPECT_EQ(title.align, ParagraphBlock::Align::Center);
    // The end of the section comes from the rule at 432, as no text gets there.
    EXPECT_NEAR(document.sections[0].end, 72, 2);
}

// So does the room around it, above its upper edge and below its lower one.
TEST(Blocks, APictureNarrowsTheLinesNearIt) {
    // Two lines are full, six are narrow and the last is full again. The narrow ones still belong
    // to one sentence, though each would have had room for a further word without the picture.
    const std::vector<std::string> texts{"The lamps of the harbour were counted again by all of those",
                                         "masters who had come there with their own ships in May, and",
                                         "who went to the long mole at",
                                         "night, when the wind was low,",
                                         "to see which ones were lit at",
                                         "the quay and which ones among",
                                         "them had gone out because the",
                                         "keepers slept, who had to be",
                                         "there until the morning came, although nobody had told them"};
    std::string shown, expected;
    for (size_t i = 0; i < texts.size(); ++i) {
        // The lines stand at 640, 628 and so on, the narrow ones from 616 to 556.
        shown += Line{72, 640 - 12 * static_cast<double>(i), texts[i]}.Shown();
        expected += (i > 0 ? " " : "") + texts[i];
    }
    // The picture takes 262 to 426 and 586 to 608, so only the lines at 604 and 592 are right
    // beside it. Those above and below its edges are narrow as well, and have to be joined all the
    // same. The picture comes before the text.
    EXPECT_EQ(Described({shown + Image(262, 586, 164, 22)}), "picture\n" + expected + "\n");
}

// As in dictionaries, where they are short and begin with small letters.
TEST(Blocks, ParagraphsBeginWhereThoseAroundThemDo) {
    const char* const kNames[] = {"array", "binary", "cell", "dial"};
    std::vector<Line> lines;
    std::string expected;
    // The line's height follows from the number of lines so far, so the order of the calls is the
    // order on the page. A line at 96 begins a paragraph, and one at 72 goes on with a blank
    // before it.
    const auto add = [&](double x, const std::string& text) {
        lines.push_back({x, 650 - 12 * static_cast<double>(lines.size()), text});
        expected += (x > 72 ? "" : " ") + text;
    };
    for (const char* name : kNames) {
        add(96, std::string(name) + " is explained here with as many words as it takes");
        add(72, "until they have gone on for one further line and then end at");
        // It begins like an item of a list, but it stands where the lines of the paragraph go on,
        // and so has to stay in it.
        add(72, "2. this.");
        expected += '\n';
    }
    // This one is as far from both sides.
    add(96, "engine has a line that ends, and ends as it pleases.");
    expected += '\n';
    add(96, "extension has one.");
    expected += '\n';
    const DocumentBlocks document = BlocksOf({ShownLines(lines)});
    std::string found;
    for (const DocumentBlock& block : document.sections.at(0).blocks) {
        found += Describe(block);
        const auto& text = std::get<ParagraphBlock>(block);
        // The paragraph itself begins at the side, and only its first line is further in, by 96 -
        // 72 = 24. This has to hold for the entries of a single line as well.
        EXPECT_EQ(text.start, 0);
        EXPECT_NEAR(text.indent, 24, 0.5);
    }
    EXPECT_EQ(found, expected);
}

// A long entry goes on in a second line, where its dots are. A short line is the title of the next ones.
TEST(Blocks, ListsOfContentsHaveTitlesAndLongEntries) {
    // "Pictures" has neither dots nor a number, so it is no part of the entry below it. The fourth
    // line has none either, but it is full and begins the entry that ends with 6.
    EXPECT_EQ(Described({ShownLines({{72, 640, "Harbours of the north ................................. 4"},
                                     {72, 628, "Pictures"},
                                     {72, 616, "Lamps by night ........................................ 5"},
                                     {72, 604, "Boats of the old fishermen who have left the harbour and"},
                                     {72, 592, "never came back ....................................... 6"}})}),
              "Harbours of the north\t4\nPictures\nLamps by night\t5\n"
              "Boats of the old fishermen who have left the harbour and never came back\t6\n");
}

// Such entries have no dots, and those of an index may have many numbers.
TEST(Blocks, EntriesMayFillTheirLines) {
    // The second entry is too long for dots, and one blank is all that is before its number. It
    // must neither get a tab nor draw in the next entry.
    EXPECT_EQ(Described({ShownLines({{72, 640, "Harbours of the north ................................ 14"},
                                     {72, 628, "Pictures of the old fishermen who have left their town 15"},
                                     {72, 616, "Lamps by night ....................................... 16"}})}),
              "Harbours of the north\t14\nPictures of the old fishermen who have left their town 15\n"
              "Lamps by night\t16\n");
    // A text above them may end there with a year.
    EXPECT_EQ(Described({ShownLines({{72, 652, "The commission has met at an old harbour since March 2026"},
                                     {72, 640, "and wrote this."},
                                     {72, 628, "Harbours of the north ................................ 14"},
                                     {72, 616, "Lamps by night ....................................... 16"}})}),
              "The commission has met at an old harbour since March 2026 and wrote this.\n"
              "Harbours of the north\t14\nLamps by night\t16\n");
    // The comma behind 17 shows that the numbers go on in the next line. There, 19 and 20 would
    // otherwise look like an entry without a title.
    EXPECT_EQ(Described({ShownLines({{72, 640, "Harbours ............. 14"},
                                     {72, 628, "Lakes ........... 14, 17,"},
                                     {72, 616, "19, 20"},
                                     {72, 604, "Libraries ............ 16"}})}),
              "Harbours\t14\nLakes\t14, 17, 19, 20\nLibraries\t16\n");
}

TEST(Blocks, LinesKeepTheirDistances) {
    // Takes a copy of the paragraphs, because the document is gone when the lambda returns.
    const auto blocksOf = [](std::vector<Line> lines) {
        std::vector<ParagraphBlock> texts;
        const DocumentBlocks document = BlocksOf({ShownLines(lines)});
        for (const DocumentBlock& block : document.sections.at(0).blocks)
            texts.push_back(std::get<ParagraphBlock>(block));
        return texts;
    };
    // Between texts of one size, whatever stands there
    std::vector<Line> lines = TextFrom(600, 3);
    // The heading is 30 points below the text that ends at 576 and 36 above the one that begins at
    // 510.
    lines.push_back({72, 546, "Harbours", 20, "B"});
    for (const Line& line : TextFrom(510, 3)) lines.push_back(line);
    const std::vector<ParagraphBlock> texts = blocksOf(lines);
    ASSERT_EQ(texts.size(), 3u);
    // How the room is shared between the heading and the text below it is left open. Together they
    // have to make up the 66 points between the two lines of usual size, or everything below would
    // move.
    EXPECT_NEAR(texts[1].before + texts[1].pitch + texts[2].before + texts[2].pitch, 576 - 510, 0.1);
    EXPECT_FALSE(texts[2].isPitchExact);

    // To a hair: on a page of single lines it would add up to another one.
    lines.clear();
    // Each line is a paragraph of its own because of its full stop and its length, so the pitch
    // can't come from lines within one paragraph.
    for (int i = 0; i < 12; ++i) lines.push_back({72, 600 - 13.6 * i, "Lake " + std::to_string(i) + "."});
    // The error of each line adds up: 0.1 points too many would make 5 on a page of 50 lines.
    for (const ParagraphBlock& text : blocksOf(lines)) EXPECT_NEAR(text.pitch, 13.6, 0.02);

    // Closer than the font asks for
    lines = TextFrom(600, 4);
    // The lines keep their texts but are set 9.5 points apart, less than the 10 of their letters.
    for (size_t i = 0; i < lines.size(); ++i) lines[i].y = 600 - 9.5 * static_cast<double>(i);
    const std::vector<ParagraphBlock> tight = blocksOf(lines);
    ASSERT_EQ(tight.size(), 1u);
    // A pitch below the height that the font asks for has to be exact. Taken as a least height, it
    // would let the lines move apart again.
    EXPECT_TRUE(tight[0].isPitchExact);
    EXPECT_NEAR(tight[0].pitch, 9.5, 0.01);
}

// Two lines hardly tell whether they are justified: the long texts around them do.
TEST(Blocks, ShortTextsAreSetAsTheLongOnes) {
    // The width that stretched lines are brought to.
    constexpr double kWidth = 60;  // letters
    // Tw widens each blank by the given points and stays on until it is set back, hence the "0 Tw"
    // behind the line. The first line has 55 letters and 9 blanks, so that each blank gets 6 * 5 /
    // 9 = 3.33 points. A line without a blank would divide by zero.
    const auto stretched = [](const Line& line) {
        const auto blanks = static_cast<double>(std::ranges::count(line.text, ' '));
        const double room = 6 * (kWidth - static_cast<double>(line.text.size())) / blanks;
        return std::to_string(room) + " Tw " + line.Shown() + "0 Tw ";
    };
    const std::vector<Line> text{{72, 600, "The committee met in the library to hear what residents"},
                                 {72, 588, "want. Nobody came, so that it closed after not more than one"},
                                 {72, 576, "hour. On Saturday it has counted all lamps of the harbour"},
                                 {72, 564, "instead, and found that three of them are missing."}};
    // This first line is stretched in both runs, so the short paragraph looks the same each time.
    // Only the long text above it differs.
    const Line first{72, 540, "Whoever has seen one of them tells the harbour's master,"}, last{72, 528, "or us."};
    for (const bool areEven : {false, true}) {
        std::string page;
        // The last line of a justified paragraph is never stretched. It is found by its address,
        // which needs the loop to go by reference.
        for (const Line& line : text) page += areEven && &line != &text.back() ? stretched(line) : line.Shown();
        const DocumentBlocks document = BlocksOf({page + stretched(first) + last.Shown()});
        ASSERT_EQ(document.sections.at(0).blocks.size(), 2U);
        // Both paragraphs have to be set alike: the short one follows the long one, even where its
        // own full line would say otherwise.
        for (const DocumentBlock& block : document.sections[0].blocks)
            EXPECT_EQ(std::get<ParagraphBlock>(block).align,
                      areEven ? ParagraphBlock::Align::Justify : ParagraphBlock::Align::Start);
    }
}

// Also where the widest line of the text reaches a little further.
TEST(Blocks, ALineAtTheEndIsNoneThatBeginsThere) {
    const std::string wide = "The quay has nine lamps, and the master counts them each night, as";
    // The line has 66 letters, so the side is at 72 + 396 = 468.
    const double right = 72 + 6 * static_cast<double>(wide.size());
    // The nine letters of "Plaintiff" begin at 413.5 and end at 467.5, half a point before the
    // side. The word stands at the right end of its line and isn't a text that begins in the
    // middle of the page.
    const DocumentBlocks document = BlocksOf({ShownLines({{72, 600, wide},
                                                          {72, 588, "he always did."},
                                                          {right - 6 * 9 - 0.5, 576, "Plaintiff"},
                                                          {72, 564, "and the others."}})});
    std::string found;
    for (const DocumentBlock& block : document.sections.at(0).blocks) found += Describe(block);
    // The word has to stay a paragraph of its own between the two texts, although what follows
    // begins with a small letter.
    EXPECT_EQ(found, wide + " he always did.\nPlaintiff\nand the others.\n");
}

TEST(Blocks, TwoLinesOfATitleAreSetToTheRight) {
    const std::string wide = "The quay has nine lamps, and the master counts them each night, as", rest = "Coast Ports";
    // The side is again at 468, from the 66 letters of the text below the title.
    const double right = 72 + 6 * static_cast<double>(wide.size());
    // Letters of 24 points are 14.4 wide, so a line has to begin that much times its length before
    // the side to end there.
    const auto shown = [&](double y, const std::string& text) {
        return Line{right - 14.4 * static_cast<double>(text.size()), y, text, 24, "B"};
    };
    // The second one is as wide as the text.
    for (const std::string title : {"The Lamps and Lights of", "The Lamps and Lights of Our"}) {
        const DocumentBlocks document = BlocksOf({ShownLines({shown(640, title), shown(612, rest), {72, 580, wide}})});
        const auto& block = std::get<ParagraphBlock>(document.sections.at(0).blocks.at(0));
        EXPECT_EQ(Describe(block), "H1 " + title + " " + rest + "\n");
        EXPECT_EQ(block.align, ParagraphBlock::Align::End) << title;
    }
}

// Wherever that is
TEST(Blocks, LinesThatAllEndAtOnePlaceAreSetToTheRight) {
    std::vector<Line> lines;
    // Each text ends at 220, wherever it begins. That is far from the side of the page.
    const auto add = [&](double y, const std::string& text) {
        lines.push_back({220 - 6 * static_cast<double>(text.size()), y, text});
    };
    // Three pairs of lines, 12 points apart within a pair and 28 between them.
    for (int i = 0; i < 3; ++i) {
        add(640 - 40 * i, "Skills with ropes and");
        add(628 - 40 * i, "languages");
    }
    add(500, "Licence");
    // The second page has usual lines, so that 220 is not the side of the whole section.
    const DocumentBlocks document = BlocksOf({ShownLines(lines), ShownLines(TextFrom(640, 12))});
    for (size_t i = 0; i < 4; ++i) {
        const auto& text = std::get<ParagraphBlock>(document.sections.at(0).blocks.at(i));
        EXPECT_EQ(TextOf(text), i < 3 ? "Skills with ropes and languages" : "Licence");
        EXPECT_EQ(text.align, ParagraphBlock::Align::End);
        // Counted from the left edge of the paper, the paragraph has to end where its lines did,
        // at 220. Setting it to the right side of the section would move it across the page.
        EXPECT_NEAR(document.sections[0].width - document.sections[0].end - text.end, 220, 0.5);
    }
}

// A full line may stand above a short one in bold letters. The last words of a sentence may be bold, too.
TEST(Blocks, ABoldLineByItselfIsNotTheEndOfTheTextAboveIt) {
    // Returns what comes behind the full line that ends with "if": a line break if the bold line
    // is a block of its own, and a blank if it was joined.
    const auto found = [](const std::string& bold) {
        std::vector<Line> lines = TextFrom(660, 6);
        const size_t full = lines[0].text.size();
        // The words before and behind the filling take 29 + 3 = 32 letters, so the line is exactly
        // as long as the other full ones. No word would have fitted behind it.
        lines.push_back({72, 588, "The lamps are lit each night " + std::string(full - 32, 'x') + " if"});
        lines.push_back({72, 576, bold, 10, "B"});
        lines.push_back({90, 564, "How many lamps there may be."});
        const std::string text = Described({ShownLines(lines)});
        return text.substr(text.find(" if") + 3);
    };
    // The open "if" and the full line both speak for a sentence that goes on, and still the bold
    // line is a heading.
    EXPECT_EQ(found("LAMPLIMIT <number>"), "\nH1 LAMPLIMIT <number>\nHow many lamps there may be.\n");
    // Bold words with a full stop end the sentence that was open. The indented line behind them
    // begins a new paragraph.
    EXPECT_EQ(found("Hugo comes."), " Hugo comes.\nHow many lamps there may be.\n");
}

// Lines of ideographs, with so much room behind each.
Sheet SheetOfIdeographs(const std::vector<std::u16string>& lines, double size, double spacing) {
    // The left side of the text in points; the paper is 595 wide.
    constexpr double kSide = 90;
    Sheet sheet;
    sheet.page = 1;
    sheet.width = 595;
    sheet.height = 842;
    sheet.looks.push_back({.font = u"SimSun", .size = size});
    // One look from the first letter on, which holds for the whole text.
    sheet.lookStarts.push_back({0, 0});
    for (const std::u16string& line : lines) {
        SheetWord word;
        // Start and end count the units of the text, so the start has to be taken before the line
        // is added and the end after it.
        word.start = static_cast<uint32_t>(sheet.text.size());
        sheet.text += line;
        word.end = static_cast<uint32_t>(sheet.text.size());
        word.left = static_cast<float>(kSide);
        // The spacing follows each sign but the last. 42 signs of 9 points with 0.75 between them
        // reach 42 * 9.75 - 0.75 = 408.75 points, up to 498.75.
        word.right = static_cast<float>(kSide + static_cast<double>(line.size()) * (size + spacing) - spacing);
        // The words so far give the height: the first line is at 100 and each further one 15
        // lower. This relies on the word being added only at the end of the loop.
        word.y = static_cast<float>(100 + 15 * sheet.words.size());
        word.size = static_cast<float>(size);
        sheet.words.push_back(word);
    }
    return sheet;
}

// Chinese has no blanks: its lines end where the next sign has no room, and a comma behind the last one stands in the
// margin.
TEST(Blocks, LinesOfIdeographsHoldAsManyAsTheyDid) {
    constexpr double kSpacing = 0.75, kSize = 9;
    std::vector<std::u16string> lines;
    // Three paragraphs of four lines with 42, 43, 42 and 12 signs. The second line's additional
    // sign is the comma that hangs in the margin.
    for (int i = 0; i < 12; ++i) {
        const bool isLast = i % 4 == 3, hangs = i % 4 == 1;
        const size_t count = isLast ? 12 : hangs ? 43 : 42;
        // A line is filled with one sign of its own and ends with a comma if it hangs or is the
        // last, and with an ideograph otherwise.
        lines.push_back(std::u16string(count - 1, static_cast<char16_t>(0x4E00 + i)) +
                        (hangs || isLast ? u'\uFF0C' : u'\u4E8C'));
    }
    const DocumentBlocks document = ArrangeSheets({SheetOfIdeographs(lines, kSize, kSpacing)});
    // The spacing has to be found from the widths, since a sheet gives only where a line begins
    // and ends.
    EXPECT_NEAR(document.body.spacing, kSpacing, 0.03);
    const DocumentSection& section = document.sections.at(0);
    const double width = section.width - section.start - section.end;
    // The width has to hold 42 signs, 408.75 points, but not 43, which take 418.5. The first limit
    // keeps full lines whole, and the second keeps a sign of the next line from coming up.
    EXPECT_GT(width, 42 * (kSize + kSpacing) - kSpacing);
    EXPECT_LT(width, 43 * (kSize + kSpacing) - kSpacing);
}

// Most titles of a list leave room for two ideographs more, or for three. Only those that are full may go on.
TEST(Blocks, ShortLinesOfIdeographsStayLines) {
    // Sixteen titles, each made of one sign that no other has.
    std::vector<std::u16string> titles;
    // The longest have 17 signs. Those of 14 and 15 leave room for three or two more, so that a
    // missing sign or two is no proof that a line was full.
    for (const size_t count : {14, 15, 17, 14, 15, 11, 14, 15, 17, 15, 14, 10, 17, 14, 15, 14})
        titles.emplace_back(count, static_cast<char16_t>(0x4E00 + titles.size()));
    const DocumentBlocks document = ArrangeSheets({SheetOfIdeographs(titles, 10.5, 0)});
    const auto full = static_cast<size_t>(std::ranges::count(titles, 17u, &std::u16string::size));
    // Three titles have 17 signs, so at least 13 blocks have to be there. A full one may be joined
    // to the next, as nothing tells that it ended.
    EXPECT_GE(document.sections.at(0).blocks.size(), titles.size() - full);
}

// Headings stand as far from each other as the words of a stretched line, but not all alike.
TEST(Blocks, WordsFarFromEachOtherHaveTabs) {
    // The gaps are 104, 60 and 56 points: uneven, as columns with words of various lengths have
    // them.
    EXPECT_EQ(Described({ShownLines({{72, 640, "Plan"}, {200, 640, "Basic"}, {290, 640, "Plus"}, {370, 640, "Best"}})}),
              "Plan\tBasic\tPlus\tBest\n");
    // Here each gap is 46 points, as in a line that was stretched to its side. Such words are a
    // sentence and have plain blanks.
    EXPECT_EQ(Described({ShownLines({{72, 640, "lamp"}, {142, 640, "that"}, {212, 640, "will"}, {282, 640, "last"}})}),
              "lamp that will last\n");
}

// Between words and behind them, in items as well. Below several blanks one is drawn in pieces.
// References: each line may end with a full stop or begin with an address.
TEST(Blocks, EntriesThatHangAreOneParagraphEach) {
    std::vector<Line> lines;
    std::string entries;
    double y = 640;
    // The loop makes a string from each literal, so that it can be added to the others below.
    for (const std::string name : {"Archer, P. (2018). Lessons for adults who read by lamplight.",
                                   "Berg, M. (2011). Games for the youngest of all the harbours.",
                                   "Seo, J. (2019). Is the open workshop open to everyone there?"}) {
        // The first line begins at 72 and the further two at 96. The name ends with a full stop or
        // a question mark and the address begins a line, but the indent shows that all three are
        // one entry.
        lines.insert(lines.end(), {{72, y, name},
                                   {96, y - 12, "Journal of Evening Schools, 2(2)."},
                                   {96, y - 24, "https://www.example.org/schools/journal/reading"}});
        entries += name + " Journal of Evening Schools, 2(2). https://www.example.org/schools/journal/reading\n";
        // Three lines of 12 points each, so that no room is left between the entries to tell them
        // apart.
        y -= 36;
    }
    EXPECT_EQ(Described({ShownLines(lines)}), entries);
}

TEST(Blocks, LinesOfAFormAreThereToWriteOn) {
    // Writes each paragraph with its tab stops: "_" stands for a tab with a line and a blank for
    // one without, followed by the rounded position. A "-" in front means a line above the
    // paragraph.
    const auto found = [](const std::string& page) {
        std::string text;
        const DocumentBlocks document = BlocksOf({page});
        const DocumentSection& section = document.sections.at(0);
        for (const DocumentBlock& block : section.blocks) {
            const auto& paragraph = std::get<ParagraphBlock>(block);
            text += (paragraph.lineAbove ? "-" : "") + TextOf(paragraph);
            for (const TabStop& tab : paragraph.tabs) {
                text += (tab.hasLine ? '_' : ' ') + std::to_string(std::lround(tab.position));
                // A tab stop at or beyond the side has no room for its line in the text, so each
                // position is compared with the width between the margins.
                EXPECT_LT(tab.position, section.width - section.start - section.end) << "no room for the line";
            }
            text += '\n';
        }
        return text;
    };
    const std::vector<Line> lines{
        {72, 640, "Account"}, {260, 640, "at the"}, {72, 610, "Signed:"}, {72, 580, "No line"}, {260, 580, "here"}};
    // Positions count from the text's side at 72. The first rule leads to "at the" at 260, hence
    // 188, and the second ends at 118 + 200 = 318, hence 246. "No line" is as far from its
    // neighbour but has no rule, so its tab has no line.
    EXPECT_EQ(found(ShownLines(lines) + Rule(118, 638, 138, 0.5) + Rule(118, 608, 200, 0.5)),
              "Account\tat the_188\nSigned:\t_246\nNo line\there 188\n");

    const std::vector<Line> items{{72, 640, "1."}, {90, 640, "Sum"}, {72, 628, "2."}, {90, 628, "Other"}};
    // The first two rules overlap by half a point and count as one, which ends at 197.5. That is
    // 125.5 from the side, rounded to 126. The tabs of an item count from 72, too, and not from
    // its text at 90.
    EXPECT_EQ(found(ShownLines(items) + Rule(112, 638, 6, 0.5) + Rule(117.5, 638, 80, 0.5) + Rule(124, 626, 176, 0.5)),
              "Sum\t_126\nOther\t_228\n");

    // All begin at one place, or a little above the foot of their labels. Those below are for notes.
    const std::vector<Line> labels{{72, 640, "Name:"}, {72, 610, "Street and town"}, {72, 580, "Age:"}};
    // A rule that begins away from its label needs two stops, one for where it begins and one for
    // where it ends: 200 to 400 gives 128 and 328. The last two rules reach from 40 to 440, beyond
    // the text on both sides, and are cut to its width of 360.
    EXPECT_EQ(found(ShownLines(labels) + Rule(200, 638, 200, 0.5) + Rule(200, 608, 90, 0.5) + Rule(300, 608, 100, 0.5) +
                    Rule(98, 581, 100, 0.5) + Rule(40, 540, 400, 0.5) + Rule(40, 520, 400, 0.5)),
              "Name:\t\t 128_328\nStreet and town\t\t\t\t 128_218 228_328\nAge:\t_126\n\t_360\n\t_360\n");
    // They reach farther than the text does, and no further than the side.
    const std::string form = ShownLines(TextFrom(680, 5)) + ShownLines({{72, 590, "Name:"}, {72, 566, "Age:"}});
    // The rules end at 431, almost at the side of the text. The lines must come close to it
    // without reaching it, as found checks for each tab.
    const std::string wide = found(form + Rule(102, 588, 329, 0.5) + Rule(102, 564, 329, 0.5));
    EXPECT_EQ(wide.substr(wide.find("Name")), "Name:\t_358\nAge:\t_358\n");
    const std::vector<Line> questions{{72, 640, "1."}, {90, 640, "Who?"}, {72, 580, "2."}, {90, 580, "When?"}};
    // These rules stand below their questions and not beside them, so they get paragraphs of their
    // own. From 90 to 420 on paper means 18 to 348 here.
    EXPECT_EQ(found(ShownLines(questions) + Rule(90, 616, 330, 0.5) + Rule(90, 556, 330, 0.5)),
              "Who?\n\t\t 18_348\nWhen?\n\t\t 18_348\n");
    std::string pairs;
    // Three rows with the same two labels, each with a line behind it. Together they are a table,
    // and the lines stay in its cells as tabs.
    for (const double y : {640, 620, 600})
        pairs +=
            ShownLines({{72, y, "Name:"}, {260, y, "Date:"}}) + Rule(104, y - 2, 140, 0.5) + Rule(292, y - 2, 120, 0.5);
    EXPECT_EQ(Described({pairs}), "|Name:\t|Date:\t|\n|Name:\t|Date:\t|\n|Name:\t|Date:\t|\n");

    // Drawings may be made of strips.
    const std::vector<Line> list{{72, 640, "Supper"}, {72, 628, "Choir"}, {72, 616, "Market:"}, {72, 604, "Garden"}};
    std::string strips;
    // Forty rules one point high, each on top of the other, make a filled area of 60 by 40 points.
    // It stands beside "Market:", which could be a label with a line behind it.
    for (int i = 0; i < 40; ++i) strips += Rule(200, 606 + i, 60, 1);
    // No tab may come of the strips.
    EXPECT_EQ(found(ShownLines(list) + strips), "Supper\nChoir\nMarket:\nGarden\n");
}

// Those of the numbers in front of titles as well
TEST(Blocks, DotsOfContentsAreTabs) {
    std::vector<Line> lines;
    // The number and the title are drawn apart, at 72 and 93, as a word processor sets an item.
    for (int i = 0; i < 4; ++i) {
        lines.push_back({72, 640.0 - 14 * i, std::to_string(i + 1) + "."});
        lines.push_back({93, 640.0 - 14 * i, "Lakes " + std::string(45, '.') + " 12"});
    }
    const DocumentBlocks document = BlocksOf({ShownLines(lines)});
    for (const DocumentBlock& block : document.sections.at(0).blocks) {
        const auto& title = std::get<ParagraphBlock>(block);
        EXPECT_EQ(title.kind, ParagraphBlock::Kind::Item);
        // The number in front is left to the item, and the 45 dots and the blanks around them have
        // become one tab.
        EXPECT_EQ(TextOf(title), "Lakes\t12");
        // The order matters: back() may only be called once the tabs are known not to be empty.
        EXPECT_TRUE(!title.tabs.empty() && title.tabs.back().hasDots);
    }
}

TEST(Blocks, LinesForNotesAreAsFarApartAsOnPaper) {
    std::string page = ShownLines(TextFrom(680, 3));
    // Three lines for notes, 22 points apart, which is nearly twice the pitch of the text.
    for (const double y : {630, 608, 586}) page += Rule(72, y, 360, 0.5);
    const DocumentBlocks document = BlocksOf({page});
    const auto& last = std::get<ParagraphBlock>(document.sections.at(0).blocks.back());
    // The room before the line and its pitch have to add up to the distance on paper, however they
    // share it.
    EXPECT_NEAR(last.before + last.pitch, 22, 0.1);
    EXPECT_GE(last.pitch, 11.5) << "tabs are no lower than the usual letters";
}

// Word processors draw the dots by themselves, right behind the text.
TEST(Blocks, AFullStopBeforeDotsOfContentsStays) {
    std::vector<Line> lines;
    // The twelve letters of the text end at 72 + 72 = 144, where the dots begin, and forty dots
    // end at 384, where the number is. So nothing but its place tells the full stop from the dots
    // behind it.
    for (const double y : {640, 626, 612})
        lines.insert(lines.end(), {{72, y, "The harbour."}, {144, y, std::string(40, '.')}, {384, y, "12"}});
    // An entry without a full stop, to show that none is added: nine letters end at 126, and 43
    // dots reach 384 again.
    lines.insert(lines.end(), {{72, 598, "The lakes"}, {126, 598, std::string(43, '.')}, {384, 598, "14"}});
    EXPECT_EQ(Described({ShownLines(lines)}), "The harbour.\t12\nThe harbour.\t12\nThe harbour.\t12\nThe lakes\t14\n");
}

// Also those that a chapter has, which counts like an item and comes without dots.
TEST(Blocks, NumbersOfContentsStandAtTheEnd) {
    // The text at 500 is drawn first though it stands below the entries. In the document it comes
    // after them.
    std::vector<Line> lines = TextFrom(500, 6);
    for (int i = 0; i < 4; ++i) {
        const std::string number = std::to_string(i + 1);
        lines.push_back({72, 640.0 - 14 * i, number + "."});
        // Every other title has dots, and those between have nothing but room before their
        // numbers.
        lines.push_back({98, 640.0 - 14 * i, i % 2 ? "Lakes ...................." : "Harbours"});
        lines.push_back({394, 640.0 - 14 * i, number});
    }
    const DocumentBlocks document = BlocksOf({ShownLines(lines)});
    for (size_t i = 0; i < 4; ++i) {
        const auto& text = std::get<ParagraphBlock>(document.sections.at(0).blocks.at(i));
        EXPECT_EQ(TextOf(text), (i % 2 ? "Lakes\t" : "Harbours\t") + std::to_string(i + 1));
        ASSERT_EQ(text.tabs.size(), 1u);
        // The tab is set to the right in both kinds of entries, and has dots only where the paper
        // had them.
        EXPECT_TRUE(text.tabs[0].isRight && text.tabs[0].hasDots == (i % 2 == 1));
        // The number is one letter wide and ends at 394 + 6 = 400, which is 328 from the side.
        EXPECT_NEAR(text.tabs[0].position, 328, 1);
    }
}

// Lines of school tests and forms stay as long as they are, and gaps within their sentences.
TEST(Blocks, WhatIsThereToWriteOnStaysInItsPlace) {
    std::vector<Line> lines = TextFrom(680, 2);
    const char* const people[] = {"Ann", "The keeper", "We", "Ben Meyer", "You"};
    std::string sentences;
    double y = 640;
    for (const std::string name : people) {
        // The gap has words on both sides and so belongs to its sentence.
        const std::string gap = "................", rest = "mended the lamp.";
        lines.push_back({72, y, name + " " + gap + " " + rest});
        // The dots are expected as they were typed. As a tab they would push the rest of the
        // sentence to another place.
        sentences += name + " " + gap + " " + rest + "\n";
        y -= 16;
    }
    // Fifty letters make a line of 300 points below the question. It has no words, and a second
    // one follows 16 points lower.
    lines.insert(lines.end(), {{72, y, "Why did they do so?"}, {72, y - 16, std::string(50, '_')}});
    lines.push_back({72, y - 32, std::string(50, '_')});
    const DocumentBlocks document = BlocksOf({ShownLines(lines)});
    std::string text;
    for (const DocumentBlock& block : document.sections.at(0).blocks) text += Describe(block);
    // Both lines for the answer are paragraphs with a single tab. They must not be joined to each
    // other or to the question.
    EXPECT_TRUE(text.ends_with(sentences + "Why did they do so?\n\t\n\t\n")) << text;
    EXPECT_TRUE(std::get<ParagraphBlock>(document.sections[0].blocks.back()).tabs.at(0).hasLine);
}

// Else the second name would go over to the next line.
TEST(Blocks, SignaturesMayReachOutOfTheText) {
    // The second name begins at 360 and its fourteen letters end at 444, 12 points beyond the side
    // of the text at 432.
    const DocumentBlocks document =
        BlocksOf({ShownLines(TextFrom(640, 20)) +
                  ShownLines({{72, 300, "The president", 10}, {360, 300, "The instructor", 10}})});
    // A negative end lets the line reach out of the text. More than the 12 points that it needs is
    // asked for, so that somewhat wider letters still find room.
    EXPECT_LT(std::get<ParagraphBlock>(document.sections.at(0).blocks.back()).end, -20);
}

// Between Arabic texts an English one has its full stop at the right.
TEST(Blocks, ATextMayRunTheOtherWayThanItsPage) {
    // On a mirrored sheet the places count from the right edge.
    Sheet sheet{.page = 1, .width = 500, .height = 700, .isMirrored = true};
    sheet.looks = {{.font = u"Arial", .size = 10}};
    sheet.lookStarts = {{0, 0}};
    for (const std::u16string text : {u"\u0643\u062A\u0627\u0628", u"Lamps.", u"\u0628\u0644\u062F"}) {
        // The reference holds only until the next word is added, so the word is filled at once.
        SheetWord& word = sheet.words.emplace_back();
        // The Arabic words begin 50 points from the right edge. The English one reaches from 400
        // to 450, which on paper is 50 to 100 from the left.
        word.left = text[0] == u'L' ? 400 : 50;
        word.right = word.left + 50;
        // The word has already been added, so the first one counts as 1 and stands at 100.
        word.y = static_cast<float>(100 * sheet.words.size());
        word.size = 10;
        word.start = static_cast<uint32_t>(sheet.text.size());
        sheet.text += text;
        word.end = static_cast<uint32_t>(sheet.text.size());
    }
    const std::vector<DocumentBlock> blocks = ArrangeSheets({sheet}).sections.at(0).blocks;
    ASSERT_EQ(blocks.size(), 3u);
    for (size_t i = 0; i < blocks.size(); ++i) {
        // Only the English text in the middle runs to the right.
        EXPECT_EQ(std::get<ParagraphBlock>(blocks[i]).readsLeft, i != 1);
        // Start means the side where a paragraph begins reading: the right for the Arabic ones and
        // the left for the English one. So the same value is right for all three.
        EXPECT_EQ(std::get<ParagraphBlock>(blocks[i]).align, ParagraphBlock::Align::Start);
    }
}

// Such a text may lie over its own lines to write on: those stay, and where they are.
TEST(Blocks, LinesToWriteOnStayInTextsThatRunToTheLeft) {
    // A word with its two sides and its height, from which the sheet's words are filled below.
    struct Word {
        std::u16string text;
        float left, right, y;
    };
    // In the first case the sheet is mirrored, and the line from 60 to 95 lies within the first
    // word and also below the last one; it becomes a tab between them. In the second the places
    // count from the left, a longer line above has the width of the text, and "7" lies on the line
    // from 120 to 197.
    const struct {
        bool isMirrored;
        std::vector<Word> words;
        const char* text;
    } cases[] = {
        {true,
         {{u"\u05E9\u05DD", 50, 100, 100}, {u"______", 60, 95, 100}, {u"\u05D2\u05E8", 90, 98, 100}},
         "\u05E9\u05DD \t \u05D2\u05E8"},
        // Somebody has typed "7" on the line.
        {false,
         {{u"\u05D0\u05D1", 50, 300, 88},
          {u"\u05E9\u05DD", 200, 300, 100},
          {u"______", 120, 197, 100},
          {u"\u05D2\u05E8", 50, 117, 100},
          {u"7", 150, 160, 100}},
         "\u05D0\u05D1 \u05E9\u05DD ______ \u05D2\u05E8 7"},
    };
    for (const auto& [isMirrored, words, expected] : cases) {
        // Each case has a sheet of its own, so no words are left over from the case before.
        Sheet sheet{.page = 1, .width = 500, .height = 700, .isMirrored = isMirrored};
        sheet.looks = {{.font = u"Arial", .size = 10}};
        sheet.lookStarts = {{0, 0}};
        for (const auto& [text, left, right, y] : words) {
            SheetWord& word = sheet.words.emplace_back();
            word.left = left;
            word.right = right;
            word.y = y;
            word.size = 10;
            // Each word is said to have a blank before it. The sides can't show this, as some of
            // the words overlap.
            word.followsBlank = true;
            word.start = static_cast<uint32_t>(sheet.text.size());
            sheet.text += text;
            word.end = static_cast<uint32_t>(sheet.text.size());
        }
        const std::vector<DocumentBlock> blocks = ArrangeSheets({sheet}).sections.at(0).blocks;
        // The first block has to hold all words of the case. The second case keeps its line as it
        // was typed, and "7" is expected behind the last word.
        EXPECT_EQ(TextOf(std::get<ParagraphBlock>(blocks.at(0))), expected);
    }
}

}  // namespace tavro
