#include "app/forms/data/form_data.h"

#include "app/shell/package.h"
#include "sample_form.h"
#include "stand_in_programs.h"

namespace rireriredor::forms {
namespace {

using FormData = FormTest;

const std::string kHeader = "buyer.name,price,count,size,extras,notes,gift,post,total\r\n";
const std::string kFilledRow = "Zo\u00EB \u0416\u0443\u043A,1000.5,2,l,\"a,b\",\"one (1)\n\"\"two\"\"\",Yes,0,2006\r\n";
const std::string kEmptyRow = ",,2,,,,Off,Off,\r\n";

TEST_F(FormData, TheTypedExtensionDecidesTheFormat) {
    Open(OrderForm());
    const std::pair<std::string, std::string> beginnings[] = {
        {"a.csv", kHeader}, {"a.FDF", "%FDF"}, {"a.xfdf", "<?xml"}, {"a.txt", "<?xml"}};
    for (const auto& [name, beginning] : beginnings) {
        Run({"command f-form-export-file", "file " + Path(name)});
        EXPECT_TRUE(Read(name).starts_with(beginning)) << name;
    }
}

TEST_F(FormData, HasOneValueForEachNameAndNoPassword) {
    Open(OrderForm());
    FillAll();
    Run({"command f-form-export-file", "file " + Path("data")});
    const std::string xfdf = Read("data.xfdf"), fdf = WriteFormsFdf(*EnsureFormModel(), u"a.pdf");
    for (const char* part : {"  <f href=\"document.pdf\"/>\n  <fields>\n    <field name=\"buyer\">\n"
                             "      <field name=\"name\">\n        <value>Zo\u00EB \u0416\u0443\u043A</value>\n",
                             "<value>a</value>\n      <value>b</value>", "<value>one (1)\n&quot;two&quot;</value>",
                             "\"post\">\n      <value>0</value>\n    </field>"}) {
        EXPECT_NE(xfdf.find(part), xfdf.npos) << part << " in " << xfdf;
    }
    EXPECT_EQ(xfdf.find("pin"), xfdf.npos);
    EXPECT_EQ(fdf,
              "%FDF-1.2\n1 0 obj\n<< /FDF << /Fields [\n<< /T (buyer.name) /V <FEFF005A006F00EB002004160443043A> >>\n"
              "<< /T (price) /V (1000.5) >>\n<< /T (count) /V (2) >>\n<< /T (size) /V (l) >>\n"
              "<< /T (extras) /V [(a) (b) ] >>\n<< /T (notes) /V (one \\(1\\)\\n\"two\") >>\n<< /T (gift) /V /Yes >>\n"
              "<< /T (post) /V /0 >>\n<< /T (total) /V (2006) >>\n]\n/F (a.pdf)\n>> >>\nendobj\n"
              "trailer\n<< /Root 1 0 R >>\n%%EOF\n");

    Write("data.fdf", fdf);
    Write("cut.fdf", fdf.substr(0, 150));
    Open(OrderForm(), "second.pdf");
    Run({"command f-form-import", "file " + Path("cut.fdf"), "expect could not be read as FDF", "press OK"});
    EXPECT_FALSE(IsDocumentDirty());
    Run({"command f-form-import", "file " + Path("data.fdf")});
    EXPECT_EQ(CsvValueRow(*EnsureFormModel(), *EnsureFormModel()), kFilledRow);
    Run({"key Ctrl+Z"});
    EXPECT_EQ(CsvValueRow(*EnsureFormModel(), *EnsureFormModel()), kEmptyRow);
}

TEST_F(FormData, IsMailedWithWhatIsBeingTyped) {
    const StandInPrograms programs;
    programs.Add("xdg-email", R"(for each; do [ -f "$each" ] && cp "$each" "$HERE"; done; exit 0)");
    Open(OrderForm());
    Run({"page 1 click 100 280", "type O'Neil", "command f-form-export-email"});
    const std::string sent = base::ReadWholeFile(programs.Path("document.xfdf")).value_or("");
    EXPECT_NE(sent.find("<value>O'Neil</value>"), sent.npos) << sent;
}

TEST_F(FormData, GathersInSheets) {
    const std::string path = Open(OrderForm());
    const std::vector<driver::Step> append{"command f-form-to-sheet-append", "file " + Path("sheet.csv")};
    Run(append);
    EXPECT_EQ(Read("sheet.csv"), kHeader + kEmptyRow);
    FillAll();
    Write("sheet.csv", "by hand");
    Run(append);
    EXPECT_EQ(Read("sheet.csv"), "by hand\r\n" + kFilledRow);

    Write("a,b.pdf", OrderForm());
    Write("plain.pdf", ThreePages());
    Write("broken.pdf", "nothing");
    Run({"command f-form-to-sheet-combine",
         "file \"" + Path("a,b.pdf") + "\" \"" + path + "\" \"" + Path("broken.pdf") + "\" \"" + Path("plain.pdf") +
             "\"",
         "file " + Path("all.csv"), "expect were skipped", "press OK"});
    EXPECT_EQ(Read("all.csv"), "File," + kHeader + "document.pdf," + kFilledRow + "\"a,b.pdf\"," + kEmptyRow +
                                   "plain.pdf,,,,,,,Off,Off,\r\n");
}

}  // namespace
}  // namespace rireriredor::forms
