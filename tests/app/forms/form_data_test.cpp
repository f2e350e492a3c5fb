/*
 * Runs the form commands for export, import, mailing and gathering in sheets through scripted
 * steps, then compares the written files or field values with exact expected text. A test usually
 * opens a form, fills it by clicks and keys, and hands Run a command followed by the answers to
 * its dialogs, in the order in which those appear. The header and the two rows below are the
 * shared yardstick for CSV output. Imports are also judged by undo, which has to take back a whole
 * import in one step.
 */
#include "app/forms/data/form_data.h"

#include "app/shell/dialogs/progress.h"
#include "app/shell/package.h"
#include "sample_form.h"
#include "stand_in_programs.h"

namespace rireriredor::forms {
namespace {

using FormData = FormTest;

// One column per field under its full dotted name, in the order of the rows below. The pin field
// that the XFDF test looks for has no column here either.
const std::string kHeader = "buyer.name,price,count,size,extras,notes,gift,post,total\r\n";
// The two chosen extras share one cell, which needs quotes because a comma joins them. The notes
// are quoted for their line break, and their inner quotes are doubled.
const std::string kFilledRow = "Zo\u00EB \u0416\u0443\u043A,1000.5,2,l,\"a,b\",\"one (1)\n\"\"two\"\"\",Yes,0,2006\r\n";
// An untouched form is not blank: count starts at 2 and both buttons read Off. The total stays
// empty until a field is committed; tests that type and press Tab see 0 instead.
const std::string kEmptyRow = ",,2,,,,Off,Off,\r\n";

TEST_F(FormData, TheTypedExtensionDecidesTheFormat) {
    Open(OrderForm());
    // The upper-case FDF shows that the extension is matched without regard to case.
    const std::pair<std::string, std::string> beginnings[] = {
        {"a.csv", kHeader}, {"a.FDF", "%FDF"}, {"a.xfdf", "<?xml"}};
    for (const auto& [name, beginning] : beginnings) {
        Run({"command f-form-export-file", "file " + Path(name)});
        EXPECT_TRUE(Read(name).starts_with(beginning)) << name;
    }
    // An unknown extension is kept and .xfdf is added after it, so the date in the name survives.
    Run({"command f-form-export-file", "file " + Path("a 31.03.2026")});  // which is no ending
    EXPECT_TRUE(Read("a 31.03.2026.xfdf").starts_with("<?xml"));
}

TEST_F(FormData, HasOneValueForEachNameAndNoPassword) {
    Open(OrderForm());
    FillAll();
    Run({"command f-form-export-file", "file " + Path("data")});
    const std::string xfdf = Read("data.xfdf"), fdf = WriteFormsFdf(*EnsureFormModel(), u"a.pdf");
    // XFDF splits the dotted name, so buyer.name becomes a name field nested in a buyer field,
    // while the FDF below keeps the full name in one /T. Several choices become several value
    // elements.
    for (const char* part : {"  <f href=\"document.pdf\"/>\n  <fields>\n    <field name=\"buyer\">\n"
                             "      <field name=\"name\">\n        <value>Zo\u00EB \u0416\u0443\u043A</value>\n",
                             "<value>a</value>\n      <value>b</value>", "<value>one (1)\n&quot;two&quot;</value>",
                             "\"post\">\n      <value>0</value>\n    </field>"}) {
        EXPECT_NE(xfdf.find(part), xfdf.npos) << part << " in " << xfdf;
    }
    EXPECT_EQ(xfdf.find("pin"), xfdf.npos);
    // The buyer's name goes beyond ASCII and is therefore written as UTF-16 in hex behind the mark
    // FEFF: 005A is Z, 006F is o. The other texts stay literal, with parentheses and the line
    // break escaped. Button states are names such as /Yes, and the extras are an array.
    EXPECT_EQ(fdf,
              "%FDF-1.2\n1 0 obj\n<< /FDF << /Fields [\n<< /T (buyer.name) /V <FEFF005A006F00EB002004160443043A> >>\n"
              "<< /T (price) /V (1000.5) >>\n<< /T (count) /V (2) >>\n<< /T (size) /V (l) >>\n"
              "<< /T (extras) /V [(a) (b) ] >>\n<< /T (notes) /V (one \\(1\\)\\n\"two\") >>\n<< /T (gift) /V /Yes >>\n"
              "<< /T (post) /V /0 >>\n<< /T (total) /V (2006) >>\n]\n/F (a.pdf)\n>> >>\nendobj\n"
              "trailer\n<< /Root 1 0 R >>\n%%EOF\n");

    Write("data.fdf", fdf);
    // 150 bytes end right behind the entry for count, so three entries are complete but the array
    // is never closed. The file has to be refused as a whole, without importing those three.
    Write("cut.fdf", fdf.substr(0, 150));
    Open(OrderForm(), "second.pdf");
    Run({"command f-form-import", "file " + Path("cut.fdf"), "expect could not be read as FDF", "press OK"});
    EXPECT_FALSE(IsDocumentDirty());
    Run({"command f-form-import", "file " + Path("data.fdf")});
    EXPECT_EQ(CsvValueRow(*EnsureFormModel(), *EnsureFormModel()), kFilledRow);
    // A single undo empties all the imported fields, so the import must be one undo step. It also
    // leaves an empty form for the XFDF import that follows.
    Run({"key Ctrl+Z"});
    EXPECT_EQ(CsvValueRow(*EnsureFormModel(), *EnsureFormModel()), kEmptyRow);
    Run({"command f-form-import", "file " + Path("data.xfdf")});
    EXPECT_EQ(CsvValueRow(*EnsureFormModel(), *EnsureFormModel()), kFilledRow);
}

TEST_F(FormData, IsMailedWithWhatIsBeingTyped) {
    const StandInPrograms programs;
    // Copies each argument that is an existing file, so the attachment can be read back whatever
    // its place among the arguments.
    programs.Add("xdg-email", R"(for each; do [ -f "$each" ] && cp "$each" "$HERE"; done; exit 0)");
    Open(OrderForm());
    // No Tab follows the typing, so the text is still in the open editor when the command runs and
    // has to be committed first.
    Run({"page 1 click 100 280", "type O'Neil", "command f-form-export-email"});
    const std::string sent = base::ReadWholeFile(programs.Path("document.xfdf")).value_or("");
    EXPECT_NE(sent.find("<value>O'Neil</value>"), sent.npos) << sent;
}

TEST_F(FormData, GathersInSheets) {
    const std::string path = Open(OrderForm());
    const std::vector<driver::Step> append{"command f-form-to-sheet-append", "file " + Path("sheet.csv")};
    // The sheet does not exist yet, so this first append creates it with a header line.
    Run(append);
    EXPECT_EQ(Read("sheet.csv"), kHeader + kEmptyRow);
    FillAll();
    // The only line has no line end and no heading that matches a field. It counts as the header,
    // gets the form's columns added, and the new row starts with an empty cell under it.
    Write("sheet.csv", "by hand");
    Run(append);
    EXPECT_EQ(Read("sheet.csv"), "by hand," + kHeader + "," + kFilledRow);

    Write("a,b.pdf", OrderForm());
    Write("plain.pdf", ThreePages());
    Write("broken.pdf", "nothing");
    Run({"command f-form-to-sheet-combine",
         "file \"" + Path("a,b.pdf") + "\" \"" + path + "\" \"" + Path("broken.pdf") + "\" \"" + Path("plain.pdf") +
             "\"",
         "file " + Path("all.csv"), "expect broken.pdf: it could not be opened", "expect plain.pdf: it has no form",
         "press OK"});
    // The active document leads although it was chosen second, and it appears once. The form
    // without fields still gets a row, with its buttons as Off but no count; the unreadable file
    // gets none.
    EXPECT_EQ(Read("all.csv"), "File," + kHeader + "document.pdf," + kFilledRow + "\"a,b.pdf\"," + kEmptyRow +
                                   "plain.pdf,,,,,,,Off,Off,\r\n");
}

TEST_F(FormData, IsNotPutOverASheetThatAnotherProgramHasWrittenMeanwhile) {
    Open(OrderForm());
    Write("b.pdf", OrderForm());
    for (const std::string command : {"f-form-to-sheet-append", "f-form-to-sheet-combine"}) {
        SCOPED_TRACE(command);
        Write("sheet.csv", "old\r\n");
        std::vector<driver::Step> steps{"command " + command, "file " + Path("sheet.csv"),
                                        "expect sheet.csv has been changed by another program", "press OK"};
        // Combining asks for the source files before the target, so its extra file step must come
        // directly after the command.
        if (command == "f-form-to-sheet-combine") steps.insert(steps.begin() + 1, "file " + Path("b.pdf"));
        // Plays the other program by overwriting the sheet while the command is at work. Its text
        // must survive, and the command must report the change.
        SetWorkProbe([&] { Write("sheet.csv", "another program's"); });
        Run(steps);
        // The probe refers to this test object and would overwrite the sheet again in later
        // commands if it stayed set.
        SetWorkProbe({});
        EXPECT_EQ(Read("sheet.csv"), "another program's");
    }
}

TEST_F(FormData, OfDifferentFormsHasTheColumnsOfAll) {
    // Each field holds its own name plus 1, so a value in a wrong column shows at once.
    const auto form = [](const std::string& first, const std::string& second) {
        return FormOfRows({Text(first, "", "/V(" + first + "1)"), Text(second, "", "/V(" + second + "1)")});
    };
    Write("a.pdf", form("name", "town"));
    Write("b.pdf", form("town", "size"));
    Write("c.pdf", form("Name", "Town"));
    const std::string files = "file \"" + Path("a.pdf") + "\" \"" + Path("b.pdf") + "\" \"" + Path("c.pdf") + "\"";
    // The message lists, for each file, the columns that the files before it lacked. Names are
    // compared by case, so Name and Town become columns of their own beside name and town.
    Run({"command f-form-to-sheet-combine", files, "file " + Path("all.csv"), "expect b.pdf: size",
         "expect c.pdf: Name, Town", "press OK"});
    EXPECT_EQ(Read("all.csv"),
              "File,name,town,size,Name,Town\r\na.pdf,name1,town1,,,\r\nb.pdf,,town1,size1,,\r\n"
              "c.pdf,,,,Name1,Town1\r\n");
}

TEST_F(FormData, FillsNoCellThatASpreadsheetRuns) {
    // A cell that starts with =, @, + or - gets an apostrophe unless it reads as a number or a
    // phone number; a leading space does not hide the sign. So +49 30 1234 stays, while +1+2
    // becomes '+1+2. The apostrophe goes in before the quoting, as =A1,2 shows. Semicolons are
    // quoted too, since a sheet may be separated by them.
    const std::pair<const char16_t*, const char*> cells[] = {{u"=1+1", "'=1+1"},
                                                             {u"=A1,2", "\"'=A1,2\""},
                                                             {u"@SUM(A1)", "'@SUM(A1)"},
                                                             {u" -2+3", "' -2+3"},
                                                             {u"-1.5", "-1.5"},
                                                             {u"-1.234,5", "\"-1.234,5\""},
                                                             {u"+49 30 1234", "+49 30 1234"},
                                                             {u"a=b", "a=b"},
                                                             {u"a;b", "\"a;b\""},
                                                             {u"-", "-"},
                                                             {u"- none", "'- none"},
                                                             {u"+49 (0)30 123-456", "+49 (0)30 123-456"},
                                                             {u"+43/1/588 01-0", "+43/1/588 01-0"},
                                                             {u"+1+2", "'+1+2"},
                                                             {u"+49*123456", "'+49*123456"}};
    for (const auto& [text, cell] : cells) EXPECT_EQ(CsvCell(text), cell);

    Open(OrderForm());
    // Two semicolons against one comma in the header make the semicolon the separator, so b,c is a
    // single heading. The new row thus has five empty cells before count: three for the sheet's
    // own columns, then name and price. Existing lines keep their line ends and are not padded.
    Write("sheet.csv", "a;b,c;d\nx;y;z\n");
    Run({"command f-form-to-sheet-append", "file " + Path("sheet.csv")});
    EXPECT_EQ(Read("sheet.csv"),
              "a;b,c;d;buyer.name;price;count;size;extras;notes;gift;post;total\nx;y;z\n;;;;;2;;;;Off;Off;\r\n");
}

TEST_F(FormData, StandsUnderTheHeadingsOfTheSheet) {
    Open(OrderForm());
    Run({"page 1 click 100 280", "type Ann", "key Tab"});
    // Values go under matching headings whatever their order, and quoted headings match as well.
    // File takes the document's name, the unknown heading stays empty, and only missing fields are
    // added at the right.
    Write("sheet.csv", "File;notes;\"buyer.name\";\"a \"\"b\"\"\";size;extras\n");
    Run({"command f-form-to-sheet-append", "file " + Path("sheet.csv")});
    EXPECT_EQ(Read("sheet.csv"),
              "File;notes;\"buyer.name\";\"a \"\"b\"\"\";size;extras;price;count;gift;post;total\n"
              "document.pdf;;Ann;;;;;2;Off;Off;0\r\n");
}

TEST_F(FormData, WritesDecimalsAsTheSheetDoes) {
    Open(OrderForm());
    Run({"page 1 click 100 250", "type 1234.5", "key Tab"});
    // The decimal mark follows the numbers already in the sheet. In the last case the comma is
    // both separator and decimal mark, so 1234,5 needs quotes. The total is 1234.5 times the
    // default count of 2.
    const std::pair<std::string, std::string> sheets[] = {{"price;total\n1,5;10,00\n", "1234,5;2469\r\n"},
                                                          {"price;total\n1.5;10.00\n", "1234.5;2469\r\n"},
                                                          {"price,total\n\"1,5\",2\n", "\"1234,5\",2469\r\n"}};
    for (const auto& [sheet, row] : sheets) {
        // The header line grows, so the new row is found by searching for the unchanged text from
        // the first line break on and reading what follows it.
        const std::string rest = sheet.substr(sheet.find('\n'));
        Write("sheet.csv", sheet);
        Run({"command f-form-to-sheet-append", "file " + Path("sheet.csv")});
        const std::string cells = Read("sheet.csv").substr(Read("sheet.csv").find(rest) + rest.size());
        // The row goes on with the columns added for the other fields, so the expected text is
        // compared without its final CR and LF.
        EXPECT_TRUE(cells.starts_with(row.substr(0, row.size() - 2))) << cells;
    }
    // The header's bytes are not valid UTF-8 and must come back unchanged. The literal is split
    // because the e would otherwise be read as another hex digit of \xDF.
    Write("sheet.csv",
          "Gr\xF6\xDF"
          "e;price\nL;1,5\n");
    Run({"command f-form-to-sheet-append", "file " + Path("sheet.csv")});
    EXPECT_EQ(Read("sheet.csv")
                  .find("Gr\xF6\xDF"
                        "e;price;buyer.name"),
              0u)
        << Read("sheet.csv");
    // The length is given because the text contains zero bytes, at which a plain literal would
    // end.
    const std::string workbook = std::string("PK\3\4\0\0", 6) + "table";
    Write("table.xlsx", workbook);
    Run({"command f-form-to-sheet-append", "file " + Path("table.xlsx"), "expect table.xlsx is no sheet of text",
         "press OK"});
    EXPECT_EQ(Read("table.xlsx"), workbook);
    Write("plain.pdf", "%PDF-1.4\n%%EOF\n");
    Run({"command f-form-to-sheet-append", "file " + Path("plain.pdf"), "expect plain.pdf is no sheet of text",
         "press OK"});
    EXPECT_EQ(Read("plain.pdf"), "%PDF-1.4\n%%EOF\n");
}

TEST_F(FormData, OfTwoHalvesComesTogether) {
    Open(OrderForm());
    // Only the notes are filled, so the file carries empty values for the other two fields
    // compared below.
    Run({"page 1 click 100 60", "type theirs", "key Tab", "command f-form-export-file", "file " + Path("half.xfdf")});
    Open(OrderForm(), "own.pdf");
    const auto values = [] { return Value(u"buyer.name") + " " + Value(u"extras") + " " + Value(u"notes"); };
    // The name and the extras are filled here but empty in the file, hence the 2 in the question.
    // No keeps them and still takes the notes; Yes empties them, leaving just the two joining
    // spaces before theirs.
    Run({"page 1 click 100 280", "type mine", "key Tab", "page 1 click 60 130", "key Enter", "command f-form-import",
         "file " + Path("half.xfdf"), "expect 2 field(s) are filled in here and empty in the file.", "press No"});
    EXPECT_EQ(values(), "mine a theirs");
    Run({"command f-form-import", "file " + Path("half.xfdf"), "press Yes"});
    EXPECT_EQ(values(), "  theirs");
    Run({"key Ctrl+Z"});
    EXPECT_EQ(values(), "mine a theirs");
}

TEST_F(FormData, ComesWithTheCommentsOfItsFile) {
    // XFDF counts pages from 0, so this comment is looked up on page 1 below. The 0 for gift is
    // not its checked state and leaves it Off.
    Write("both.xfdf",
          "<xfdf><fields><field name='notes'><value>new</value></field>"
          "<field name='gift'><value>0</value></field></fields>"
          "<annots><text page='0' rect='200,240,220,260' name='n1'/></annots></xfdf>");
    // Either command has to bring in both fields and comments, as one undo step: after a single
    // Ctrl+Z nothing is left to undo.
    for (const char* command : {"command f-form-import", "command f-comments-import"}) {
        Open(OrderForm(), std::string(command).substr(8) + ".pdf");
        Run({command, "file " + Path("both.xfdf"), "expect 1 comment(s) imported.", "press OK"});
        EXPECT_EQ(Value(u"notes") + Value(u"gift"), "newOff");
        EXPECT_EQ(tavro::pdfGetAnnotType(ActiveDocument(), tavro::pdfGetPageAnnots(ActiveDocument(), 1).back()),
                  tavro::kTypeText);
        Run({"key Ctrl+Z"});
        EXPECT_EQ(Value(u"notes"), "");
        EXPECT_FALSE(CanUndo());
    }
}

TEST_F(FormData, OfOpenTabsGathersAsTheyAreShown) {
    const std::string other = Open(OrderForm(), "other.pdf");
    Run({"page 1 click 100 60", "type new", "key Tab"});
    Open(OrderForm());
    // The text in other.pdf has been typed but not saved, so the row must come from the open tab
    // and not from the file on disk.
    Run({"command f-form-to-sheet-combine", "file " + other, "file " + Path("all.csv")});
    EXPECT_EQ(Read("all.csv"), "File," + kHeader + "document.pdf," + kEmptyRow + "other.pdf,,,2,,,new,Off,Off,0\r\n");
}

// As TeX makes radio buttons. Other programs read the value of the first.
TEST_F(FormData, IsTheSameInAllFieldsOfOneName) {
    // Makes a separate field for each button, both named class but with different checked states,
    // instead of two widgets under one parent.
    const auto button = [](const char* state, const char* rect) {
        return std::string("<</Subtype/Widget/F 4/FT/Btn/Ff 49152/T(class)/V/Off/AP<</N<</") + state +
               " 6 0 R>>>>/Rect[" + rect + "]>>";
    };
    Open(SmallPdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</DA(/Helv 10 Tf 0 g)/Fields[4 0 R 5 0 R]>>>>",
                   "<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 300 300]>>",
                   "<</Type/Page/Parent 2 0 R/Annots[4 0 R 5 0 R]>>", button("first", "20 20 40 40"),
                   button("second", "60 20 80 40"), PdfStreamText("0 0 9 9 re f", "/Subtype/Form/BBox[0 0 20 20]")}));
    // Saves the document, has qpdf write it out as plain text and joins what follows each indented
    // /V. Two fields thus give two values in a row, and a field left behind would show.
    const auto savedValues = [this] {
        Run({"command save-as", "file " + Path("out.pdf")});
        const std::string saved = Judge({"qpdf", "--qdf", "--object-streams=disable", Path("out.pdf"), "-"});
        std::string values;
        for (size_t at = 0; (at = saved.find("  /V ", at)) != saved.npos; ++at)
            values += saved.substr(at + 5, saved.find('\n', at) - at - 5);
        return values;
    };
    Run({"page 1 click 70 30"});
    EXPECT_EQ(savedValues(), "/second/second");
    // One entry for the name must set both fields, not just the first one found.
    Write("data.fdf", "%FDF-1.2\n1 0 obj<</FDF<</Fields[<</T(class)/V/first>>]>>>>endobj\ntrailer<</Root 1 0 R>>");
    Run({"command f-form-import", "file " + Path("data.fdf")});
    EXPECT_EQ(savedValues(), "/first/first");
    EXPECT_EQ(Value(u"class"), "first");
}

TEST_F(FormData, SaysWhatTheFormDoesNotTake) {
    // Puts the command and file steps in front of the given ones, so callers list only the dialogs
    // they expect.
    const auto import = [&](const std::string& fields, std::vector<driver::Step> then) {
        Write("data.fdf", "%FDF-1.2\n1 0 obj<</FDF<</Fields[" + fields + "]>>>>endobj\ntrailer<</Root 1 0 R>>\n%%EOF");
        then.insert(then.begin(), {"command f-form-import", "file " + Path("data.fdf")});
        Run(then);
    };
    Open(OrderForm());
    import("<</T(surname)/V(x)>>", {"expect No value was imported", "press OK"});
    EXPECT_FALSE(IsDocumentDirty() || CanUndo());
    import("<</T(size)/V(Plum)>><</T(notes)/V(x)>>", {"expect size: Plum", "press OK"});
    EXPECT_EQ(Value(u"size") + Value(u"notes"), "x");
    import("<</T(extras)/V[(a)(plum)]>>", {"expect extras: a, plum", "press OK"});
    import("<</T(size)/V(Large)>>", {});
    EXPECT_EQ(Value(u"size"), "l");
    // The field takes 5 characters and the imported code has 7, so it is reported under a heading
    // of its own.
    Open(FormOfRows({Text("code", "", "/MaxLen 5/Ff 16777216")}), "boxes.pdf");
    import("<</T(code)/V(7654321)>>", {"expect Longer than the boxes of their fields:\n  code: 7654321", "press OK"});
}

}  // namespace
}  // namespace rireriredor::forms
