#include "app/forms/active_form.h"
#include "paging.h"

namespace rireriredor {
namespace {

// Two summands and their total, from the top down, as another program has filled them.
std::string SumForm(int a, int b, const std::string& calculation, const std::string& documentScript = "") {
    const auto field = [](int top, const std::string& name, int value, const std::string& more = "") {
        return "<</Subtype/Widget/FT/Tx/F 4/T(" + name + ")/V(" + std::to_string(value) + ")/Rect[72 " +
               std::to_string(top - 20) + " 172 " + std::to_string(top) + "]" + more + ">>";
    };
    const std::string names =
        documentScript.empty() ? ""
                               : "/Names<</JavaScript<</Names[(own)<</S/JavaScript/JS(" + documentScript + ")>>]>>>>";
    return SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R 5 0 R 6 0 R]/CO[6 0 R]/DA(/Helv 10 Tf 0 g)>>" + names +
             ">>",
         "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Annots[4 0 R 5 0 R 6 0 R]>>", field(720, "a", a),
         field(680, "b", b), field(640, "total", a + b, "/AA<</C<</S/JavaScript/JS(" + calculation + ")>>>>")});
}

class InsertedForms : public Paging {
  protected:
    // Of all fields, in the order of their names.
    static std::string Values() {
        forms::FormModel& model = *forms::EnsureFormModel();
        std::string values;
        for (const auto& [name, records] : std::map(model.byName.begin(), model.byName.end())) {
            values += base::EncodeUtf8(name) + "=" +
                      base::EncodeUtf8(forms::FieldValueText(model, model.fields[records.front()])) + " ";
        }
        return values;
    }
    static void Type(int page, int top, const std::string& value) {
        Run({"page " + std::to_string(page) + " click 100 " + std::to_string(top - 10), "key Ctrl+A", "type " + value,
             "key Enter"});
    }
};

TEST_F(InsertedForms, EachCopyOfAFormCalculatesWithItsOwnFields) {
    const char* calculations[][2] = {
        {"AFSimple_Calculate\\('SUM', new Array\\('a', 'b'\\)\\);", ""},
        {"var s = 0; for \\(var i = 0; i < 2; ++i\\) s += getField\\(['a', 'b'][i]\\).value; event.value = s;", ""},
        {"event.value = all\\(\\);",
         "function all\\(\\) { return getField\\('a'\\).value + getField\\('b'\\).value; }"},
    };
    for (const auto& [calculation, script] : calculations) {
        SCOPED_TRACE(calculation);
        Restart();
        Write("second.pdf", SumForm(10, 20, calculation, script));
        Open(SumForm(1, 2, calculation, script));
        Run({"command f-pages-insert-file", "file " + Path("second.pdf"), "press Insert"});
        for (const bool isReopened : {false, true}) {
            Type(1, 720, "5");
            EXPECT_EQ(Values(), "a=5 a_1=10 b=2 b_1=20 total=7 total_1=30 ");
            Type(2, 720, "50");
            EXPECT_EQ(Values(), "a=5 a_1=50 b=2 b_1=20 total=7 total_1=70 ");
            if (isReopened) break;
            Run({"command f-edit-undo", "command f-file-save"});
        }
    }
}

TEST_F(InsertedForms, TheFunctionsThatAFormCallsComeAlong) {
    const std::string calculation =
        "event.value = dbl\\(getField\\('a'\\).value\\) + dbl\\(getField\\('b'\\).value\\);";
    const std::string form = SumForm(10, 20, calculation, "function dbl\\(x\\) { return 2 * x; }");
    Write("form.pdf", form);
    // The other document means something else by the same name.
    Open(SumForm(1, 2, calculation, "function dbl\\(x\\) { return 100 * x; }"));
    Run({"command f-pages-insert-file", "file " + Path("form.pdf"), "press Insert"});
    Type(2, 720, "50");
    EXPECT_EQ(Values(), "a=1 a_1=50 b=2 b_1=20 total=300 total_1=140 ");
    Run({"command f-edit-undo", "command f-edit-undo"});
    EXPECT_EQ(Judge({"qpdf", "--qdf", "--object-streams=disable", Saved(), "-"}).find("return 2 * x"),
              std::string::npos);
}

TEST_F(InsertedForms, TheOpenDocumentKeepsTheNamesOfItsFields) {
    const std::string calculation = "AFSimple_Calculate\\('SUM', 'a, b'\\);";
    Write("second.pdf", SumForm(10, 20, calculation));
    Open(SumForm(1, 2, calculation));
    // The click needs the fields of page 2 before those of page 1 were looked at.
    Run({"command f-pages-insert-file", "file " + Path("second.pdf"), "press Insert", "page 2 click 100 710",
         "key Escape", "command f-edit-undo"});
    EXPECT_EQ(PageCount(), 1);
    Type(1, 720, "4");
    EXPECT_EQ(Values(), "a=4 b=2 total=6 ");
}

}  // namespace
}  // namespace rireriredor
