/*
 * Appends the values of small made-up forms to the text of a spreadsheet file and checks the text
 * that comes out. Form builds a model from a few answers, Added passes it with a sheet to
 * SheetWithRow and reduces the result to its text, and the tables of cases hold the sheet before
 * and the row that must follow. The last test also changes LC_ALL for the whole process, so it has
 * to put it back before it ends.
 */
#include "app/forms/data/kept_sheet.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "app/forms/model/form_model.h"

namespace rireriredor::forms {
namespace {

struct Answer {
    const char16_t *name, *value;
    bool isAmount = false;
};

FormModel Form(const std::vector<Answer>& answers) {
    FormModel form;
    for (const auto& [name, value, isAmount] : answers) {
        FormField& field = form.fields.emplace_back();
        field.type = tavro::kFieldText;
        field.name = name;
        field.value = value;
        if (isAmount) field.numberFormat = NumberFormat{.decimals = 2, .style = 2, .currency = u""};
        // The map holds places in `fields`, so it stays valid while the vector grows. The field is
        // already in, hence size - 1.
        form.byName[field.name].push_back(form.fields.size() - 1);
    }
    return form;
}

// A refusal becomes the text "refused", so a case can expect it and any other comparison fails
// without an exception.
std::string Added(const std::string& sheet, const FormModel& form) {
    return SheetWithRow(sheet, form, u"form.pdf").value_or(GrownSheet{"refused"}).text;
}

const FormModel kPerson = Form({{u"Text1", u"Smith"}, {u"Text2", u"Jane"}, {u"Text3", u"Vienna"}});
const FormModel kFruit = Form({{u"1", u"3"}, {u"2", u"4"}});
const FormModel kStay =
    Form({{u"Date", u"24.12"}, {u"Room", u"2.14"}, {u"Amount", u"12.5", true}, {u"- of which paid", u"3", true}});

TEST(KeptSheet, TellsWhichHeadingsAreNew) {
    EXPECT_EQ(SheetWithRow("Text1,Name\r\n", kPerson, u"")->newHeadings,
              (std::vector<std::u16string>{u"Text2", u"Text3"}));
    // No name matches, but there are as many headings as fields, so the values go by place and
    // nothing is new.
    EXPECT_TRUE(SheetWithRow("A,B,C\r\n", kPerson, u"")->newHeadings.empty());
}

TEST(KeptSheet, HasEachValueBelowItsHeadingOrOneOfItsOwn) {
    const struct {
        std::string sheet, result;
        const FormModel& form;
    } cases[] = {
        {"File,Surname,First name,Town\nold.pdf,Adler,Eva,Bonn\n", "form.pdf,Smith,Jane,Vienna\r\n", kPerson},
        {"Datei;Name;Vorname;Ort\r\nalt.PDF;Adler;Eva;Bonn\r\n", "form.pdf;Smith;Jane;Vienna\r\n", kPerson},
        {"Surname\tFirst name\tTown\r\nAdler, E.\tEva\tBonn", "\r\nSmith\tJane\tVienna\r\n", kPerson},
        {"sep=;\r\nText3;Text2;Text1\r\n", "Vienna;Jane;Smith\r\n", kPerson},
        {"Members of 2024;;\r\n;;\r\nText3;Text1;Text2\r\n", "Vienna;Smith;Jane\r\n", kPerson},
        {"Text3;\"Text1\";Note;Text2\r\n\"a \"\"b\"\"\r\nc\";1;2;3\r\n", "Vienna;Smith;;Jane\r\n", kPerson},
        {"Date;Room;Amount;'- of which paid\n", "24.12;2.14;12,5;3\r\n", kStay},
        {"TEXT3; text1 ;Text2\r\n", "Vienna;Smith;Jane\r\n", kPerson},
        {"Apples;Pears\r\n2;1\r\n", "3;4\r\n", kFruit},
    };
    for (const auto& c : cases) EXPECT_EQ(Added(c.sheet, c.form), c.sheet + c.result);
    // Four headings for three fields and no match: three columns are added. The old row isn't
    // padded, and the new one starts with four empty cells.
    EXPECT_EQ(Added("Town,Year,Note,Name\nBonn,1,2,3\n", kPerson),
              "Town,Year,Note,Name,Text1,Text2,Text3\nBonn,1,2,3\n,,,,Smith,Jane,Vienna\r\n");
    EXPECT_EQ(Added("Text2;Phone\nEva;1\n", kPerson), "Text2;Phone;Text1;Text3\nEva;1\nJane;;Smith;Vienna\r\n");
    // The old row is one cell longer than its headings. That column gets an empty heading, or
    // "paid" would stand below Text1.
    EXPECT_EQ(Added("Text2,Text3\nEva,Bonn,paid\n", kPerson),
              "Text2,Text3,,Text1\nEva,Bonn,paid\nJane,Vienna,,Smith\r\n");
    EXPECT_EQ(Added("", kPerson), "Text1,Text2,Text3\r\nSmith,Jane,Vienna\r\n");
}

// A text stays as it was typed, whatever the rows look like.
TEST(KeptSheet, HasAmountsAsItsOtherRowsWriteThem) {
    // The amount column decides: 1.200 has a point between thousands, so 12.5 becomes 12,5, while
    // 1200.50 keeps the point even beside a room written 1,07.
    const std::pair<std::string, std::string> rows[] = {
        {"Date;Room;Amount\n3.11.;1.07;1.200,50\n", "24.12;2.14;12,5"},
        {"Date;Room;Amount\n3.11.;1,07;1200.50\n", "24.12;2.14;12.5"},
        {"Date;Room;Amount\n3.11.;107;1.200\n", "24.12;2.14;12,5"},
        {"Date\tRoom\tAmount\n3.11.\t107\t99,90 \xE2\x82\xAC\n", "24.12\t2.14\t12,5"},
        {"Date,Room,Amount\n3.11.,1.07,\"1.200,50\"\n", "24.12,2.14,\"12,5\""},
        {"Date,Room,Amount\n3.11.,1.07,\"1,200\"\n", "24.12,2.14,12.5"},
    };
    for (const auto& [sheet, row] : rows) {
        const std::string result = Added(sheet, kStay);
        // Starting the search before the final line break finds the one ahead of the last row.
        // Just its beginning is compared, because "- of which paid" has no heading here and adds a
        // cell.
        EXPECT_EQ(result.substr(result.rfind('\n', result.size() - 2) + 1, row.size()), row) << sheet;
    }
}

TEST(KeptSheet, KeepsItsBytesAndItsCodePage) {
    // The literals are split because a hex escape takes in all hex digits behind it, such as the
    // "a" after \xB3. In `mixed`, one name is UTF-8 and the other has a single byte for its
    // umlaut.
    const std::string polish =
                          "Name;City\r\nStanis\xB3"
                          "aw;\xA3\xF3"
                          "d\x9F\r\n",
                      mixed = "Name;City\r\nJ\xC3\xBCrgen;Wien\r\nJ\xF6rg;Wien\r\n";
    const FormModel anna = Form({{u"Name", u"Anna"}, {u"City", u"Graz"}}),
                    lech = Form({{u"Name", u"Wa\u0142\u0119sa"}, {u"City", u"Gda\u0144sk"}}),
                    rene = Form({{u"Name", u"Ren\u00E8"}, {u"City", u"Lyon"}});
    const struct {
        const char* desktop;
        const std::string& sheet;
        const FormModel& form;
        // Empty where the sheet must be refused because a letter can't be written in its code
        // page.
        std::string row;
    } cases[] = {
        {"C.UTF-8", polish, anna, "Anna;Graz\r\n"},
        {"pl_PL.UTF-8", polish, lech, "Wa\xB3\xEAsa;Gda\xF1sk\r\n"},
        {"pl_PL.UTF-8", polish, rene, ""},
        {"de_AT.UTF-8", polish, lech, ""},
        {"C.UTF-8", polish, lech, ""},
        {"C.UTF-8", mixed, rene, "Ren\xC3\xA8;Lyon\r\n"},
    };
    const char* const before = std::getenv("LC_ALL");
    // Copied before the loop, since setenv may invalidate what getenv has returned. Later `before`
    // just tells whether there was a value.
    const std::string kept = before ? before : "";
    for (const auto& c : cases) {
        setenv("LC_ALL", c.desktop, 1);
        EXPECT_EQ(Added(c.sheet, c.form), c.row.empty() ? "refused" : c.sheet + c.row) << c.desktop;
    }
    before ? setenv("LC_ALL", kept.c_str(), 1) : unsetenv("LC_ALL");
}

}  // namespace
}  // namespace rireriredor::forms
