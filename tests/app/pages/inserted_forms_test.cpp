/*
 * Checks what becomes of form fields when pages of one PDF file are inserted into another,
 * extracted or deleted. The tests build small PDF files as text, write the one to insert to disk,
 * open the other and drive the program with commands. They then compare the field values from the
 * form model of the active document, or search the saved file after qpdf has spelled it out. Where
 * names clash, the inserted fields are expected under a prefix such as "Form2.", while scripts,
 * actions and locks keep to the fields of their own form. The scripts stand inside PDF strings in
 * parentheses, which is why their own parentheses carry backslashes.
 */
#include "app/forms/active_form.h"
#include "paging.h"

#include <tuple>

namespace rireriredor {
namespace {

// Two summands and their total, from the top down, as another program has filled them.
std::string SumForm(int a, int b, const std::string& calculation, const std::string& documentScript = "") {
    // The top edge fixes the whole box: field(720, "a", 1) gives /Rect[72 700 172 720], 100 wide
    // and 20 high. Type() relies on this when it clicks at x 100 and 10 below the top. What is
    // passed as "more" lands inside the dictionary, before its end.
    const auto field = [](int top, const std::string& name, int value, const std::string& more = "") {
        return "<</Subtype/Widget/FT/Tx/F 4/T(" + name + ")/V(" + std::to_string(value) + ")/Rect[72 " +
               std::to_string(top - 20) + " 172 " + std::to_string(top) + "]" + more + ">>";
    };
    // Without a document script the catalog gets no /Names at all. Otherwise the script goes into
    // the JavaScript name tree, where a calculation can call its functions.
    const std::string names =
        documentScript.empty() ? ""
                               : "/Names<</JavaScript<</Names[(own)<</S/JavaScript/JS(" + documentScript + ")>>]>>>>";
    // Objects count from 1 in the order of this list, so the fields are 4, 5 and 6, and the
    // references must change if an entry is moved. /CO names the total as the field to calculate.
    // Its first value is the sum made here and not by the script, so it only shows what the script
    // does once something has been typed.
    return SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R 5 0 R 6 0 R]/CO[6 0 R]/DA(/Helv 10 Tf 0 g)>>" + names +
             ">>",
         "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Annots[4 0 R 5 0 R 6 0 R]>>", field(720, "a", a),
         field(680, "b", b), field(640, "total", a + b, "/AA<</C<</S/JavaScript/JS(" + calculation + ")>>>>")});
}

// Two texts, and a field that does something to them.
std::string FormWithButton(const std::string& button) {
    // The third field has no /FT of its own: the caller's text must bring the type along with the
    // action or lock, since the same place serves buttons and signatures.
    return SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R 5 0 R 6 0 R]>>>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Annots[4 0 R 5 0 R 6 0 R]>>",
         "<</Subtype/Widget/FT/Tx/T(a)/Rect[9 9 99 29]>>", "<</Subtype/Widget/FT/Tx/T(b)/Rect[9 39 99 59]>>",
         "<</Subtype/Widget/T(button)/Rect[9 69 99 89]" + button + ">>"});
}

// What the tests of forms need on top of the paging commands: Values() puts the state of all
// fields into one line to compare, and Type() answers a field the way a user does, so that
// calculations run as they would for one.
class InsertedForms : public Paging {
  protected:
    // Of all fields, in the order of their names.
    static std::string Values() {
        forms::FormModel& model = *forms::EnsureFormModel();
        std::string values;
        // Copying into a std::map sorts the names, so the expected texts don't depend on the order
        // inside the model. Capitals come before small letters, which is why "Form2.a" stands
        // before "a". A name that several records share appears once, with the value of the first.
        for (const auto& [name, records] : std::map(model.byName.begin(), model.byName.end())) {
            values += base::EncodeUtf8(name) + "=" +
                      base::EncodeUtf8(forms::FieldValueText(model, model.fields[records.front()])) + " ";
        }
        return values;
    }
    // Expects the top edge that was given to SumForm: for 720 it clicks at 100, 710, the middle of
    // the box. Ctrl+A selects the old value first, so that the new one replaces it instead of
    // being added to it.
    static void Type(int page, int top, const std::string& value) {
        Run({"page " + std::to_string(page) + " click 100 " + std::to_string(top - 10), "key Ctrl+A", "type " + value,
             "key Enter"});
    }
};

TEST_F(InsertedForms, EachCopyOfAFormCalculatesWithItsOwnFields) {
    // The same sum, reached in ways that name the fields differently: in a list, by a computed
    // name, in a document function, by the name of the target, through a copy of getField and by
    // counting all fields. The last one shows a mix-up most clearly: if it counted both copies,
    // the first answer would give 5 + 2 + 10 + 20 = 37 instead of 7.
    const char* calculations[][2] = {
        {"AFSimple_Calculate\\('SUM', new Array\\('a', 'b'\\)\\);", ""},
        {"var s = 0; for \\(var i = 0; i < 2; ++i\\) s += getField\\(['a', 'b'][i]\\).value; event.value = s;", ""},
        {"event.value = all\\(\\);",
         "function all\\(\\) { return getField\\('a'\\).value + getField\\('b'\\).value; }"},
        {"if \\(event.target.name == 'total'\\) AFSimple_Calculate\\('SUM', ['a', 'b']\\);", ""},
        {"var f = this.getField; event.value = f\\('a'\\).value + f\\('b'\\).value;", ""},
        {"var s = 0; for \\(var i = 0; i < numFields; ++i\\) { var n = getNthFieldName\\(i\\); "
         "if \\(!/total/.test\\(n\\)\\) s += getField\\(n\\).value; } event.value = s;",
         ""},
    };
    for (const auto& [calculation, script] : calculations) {
        SCOPED_TRACE(calculation);
        Restart();
        Write("second.pdf", SumForm(10, 20, calculation, script));
        Open(SumForm(1, 2, calculation, script));
        Run({"command f-pages-insert-file", "file " + Path("second.pdf"), "press Insert"});
        // Both rounds expect the same values, the second after an undo and a save. The one undo
        // must therefore bring Form2 back from 50 and 70 to 10 and 30, the answer together with
        // its total.
        for (const bool isReopened : {false, true}) {
            Type(1, 720, "5");
            EXPECT_EQ(Values(), "Form2.a=10 Form2.b=20 Form2.total=30 a=5 b=2 total=7 ");
            Type(2, 720, "50");
            EXPECT_EQ(Values(), "Form2.a=50 Form2.b=20 Form2.total=70 a=5 b=2 total=7 ");
            if (isReopened) break;
            Run({"command f-edit-undo", "command f-file-save"});
        }
    }
}

// Whoever has signed off a form finds it as it was, also when somebody's name is corrected beside it.
TEST_F(InsertedForms, OnlyAnAnswerChangesAFormAndNoOther) {
    // The total is set to 77 although 1 + 2 is 3, so any calculation that nobody asked for shows
    // at once. The patterns include the old values for a reason: with form("b", "c", "z") the
    // first field is already called b when the second replacement runs, and only /V(2) keeps it
    // from being renamed again.
    const auto form = [](const std::string& a, const std::string& b, const std::string& total) {
        std::string text = SumForm(1, 2, "AFSimple_Calculate\\('SUM', '" + a + ", " + b + "'\\);");
        text = std::regex_replace(text, std::regex("/T.a./V.1."), "/T(" + a + ")/V(1)");
        text = std::regex_replace(text, std::regex("/T.b./V.2."), "/T(" + b + ")/V(2)");
        return std::regex_replace(text, std::regex("/T.total./V.3."), "/T(" + total + ")/V(77)");
    };
    // Three degrees of clash. The same names put the inserted form below Form2, and wholly
    // different names leave it as it is. A single shared name, here "b", is enough to move the
    // entire form, with "c" and "z" too, so that its fields stay together.
    const struct {
        std::string file, untouched, answered;
    } cases[] = {
        {form("a", "b", "total"), "Form2.a=1 Form2.b=2 Form2.total=77 a=1 b=2 total=77 ",
         "Form2.a=1 Form2.b=2 Form2.total=77 a=5 b=2 total=7 "},
        {form("x", "y", "z"), "a=1 b=2 total=77 x=1 y=2 z=77 ", "a=5 b=2 total=7 x=1 y=2 z=77 "},
        {form("b", "c", "z"), "Form2.b=1 Form2.c=2 Form2.z=77 a=1 b=2 total=77 ",
         "Form2.b=1 Form2.c=2 Form2.z=77 a=5 b=2 total=7 "},
    };
    for (const auto& [file, untouched, answered] : cases) {
        Restart();
        Write("second.pdf", file);
        Open(form("a", "b", "total"));
        // Inserting a form, inserting a blank page, deleting page 3 and saving all change the
        // document but answer nothing, so both totals must still be 77 afterwards.
        Run({"command f-pages-insert-file", "file " + Path("second.pdf"), "press Insert",
             "command f-pages-insert-blank", "press Insert", "command f-pages-delete", "set Pages = 3", "press Delete",
             "press Yes", "command f-file-save"});
        EXPECT_EQ(Values(), untouched);
        // The answer is given in the saved file, so what ties a calculation to its own form must
        // have been written there. Typing 5 makes the first total 5 + 2 = 7, while the other form
        // keeps its 77.
        Open(Read("document.pdf"), "again.pdf");
        Type(1, 720, "5");
        EXPECT_EQ(Values(), answered);
    }
}

TEST_F(InsertedForms, FormsThatWereJoinedBeforeStayApart) {
    const std::string sum = "var s = 0; for \\(const n of ['a', 'b']\\) s += getField\\(n\\).value; ";
    const std::pair<std::string, std::string> calculations[] = {
        {sum + "event.value = s;", ""},
        {"event.value = all\\(\\);", "function all\\(\\) { " + sum + "return s; }"},
        {"var s = 0; for \\(var i = 0; i < numFields; ++i\\) { var f = getField\\(getNthFieldName\\(i\\)\\); "
         "if \\(f.name != 'total'\\) s += f.value; } event.value = s;",
         ""},
    };
    for (const auto& [calculation, script] : calculations) {
        SCOPED_TRACE(calculation);
        Restart();
        // This form is used three times: as the file to insert, as the document it is joined to,
        // and as the document that later receives the joined file.
        const std::string form = SumForm(1, 2, calculation, script);
        Write("form.pdf", form);
        Open(form, "joined.pdf");
        Run({"command f-pages-insert-file", "file " + Path("form.pdf"), "press Insert", "command f-file-save"});
        Open(form);
        // The joined file has two pages. Its first copy takes pages 2 and 3, and the second,
        // inserted after typing on page 3, takes 4 and 5.
        for (const int page : {2, 4}) {
            Run({"command f-pages-insert-file", "file " + Path("joined.pdf"), "press Insert"});
            Type(page, 720, "5");
            Type(page + 1, 720, "50");
        }
        // Prefixes nest: the form that was Form2 in the joined file becomes Form3.Form2 and
        // Form4.Form2. In each copy the outer total is 5 + 2 = 7 and the inner one 50 + 2 = 52,
        // and the form on page 1 keeps its 3.
        EXPECT_EQ(Values(),
                  "Form3.Form2.a=50 Form3.Form2.b=2 Form3.Form2.total=52 Form3.a=5 Form3.b=2 Form3.total=7 "
                  "Form4.Form2.a=50 Form4.Form2.b=2 Form4.Form2.total=52 Form4.a=5 Form4.b=2 Form4.total=7 "
                  "a=1 b=2 total=3 ");
    }
}

TEST_F(InsertedForms, FieldsWithoutANameKeepTheirAnswers) {
    const std::string form = SumForm(1, 2, "");
    // Takes /T away from the second and third field, while "a" keeps its name and still clashes
    // with the open form.
    Write("second.pdf", std::regex_replace(form, std::regex("/T.(b|total)."), ""));
    Open(form);
    Run({"command f-pages-insert-file", "file " + Path("second.pdf"), "press Insert"});
    Type(2, 680, "20");
    Run({"command f-file-save"});
    Open(Read("document.pdf"), "again.pdf");
    // The numbers in the made-up names are of no interest and are blanked out. This happens after
    // sorting, so the 20 that was typed still has to come before the 3 of the former total.
    EXPECT_EQ(std::regex_replace(Values(), std::regex("Unnamed[0-9]+"), "?"),
              "Form2.?=20 Form2.?=3 Form2.a=1 a=1 b=2 total=3 ");
}

TEST_F(InsertedForms, AScriptThatAsksForAnotherPageMeansThatOfItsOwnForm) {
    const std::string calculation = "AFSimple_Calculate\\('SUM', 'a, row2'\\);";
    // The field "a" of this file becomes "row2", which the script of the open form asks for but
    // its own form doesn't have. "b" and "total" still clash, so the inserted fields go below
    // Form2.
    Write("rows.pdf", std::regex_replace(SumForm(10, 20, ""), std::regex("/T.a."), "/T(row2)"));
    Open(SumForm(1, 2, calculation));
    Run({"command f-pages-insert-file", "file " + Path("rows.pdf"), "press Insert"});
    Type(1, 720, "5");
    // The total is 5, from "a" alone, as the open form has no "row2". If the script reached into
    // the inserted form it would be 5 + 10 = 15.
    EXPECT_EQ(Values(), "Form2.b=20 Form2.row2=10 Form2.total=30 a=5 b=2 total=5 ");
}

// Their proper place for "p.a" would be a field "a" below a field "p".
TEST_F(InsertedForms, FieldsWithWholeNamesAreCountedInTheirOwnCopy) {
    const auto form = [](int a, int b) {
        const std::string plain = SumForm(
            a, b, "var s = 0; for \\(const n of ['a', 'b']\\) s += getField\\('p.' + n\\).value; event.value = s;");
        // The dot is written into /T itself, so "p.a" is the name of one field without a parent.
        // The script puts the same name together from 'p.' and a letter, so it can't be found by
        // searching for the whole name in its text.
        return std::regex_replace(plain, std::regex("/T.([ab])."), "/T(p.$1)");
    };
    Write("second.pdf", form(10, 20));
    Open(form(1, 2));
    Run({"command f-pages-insert-file", "file " + Path("second.pdf"), "press Insert"});
    Type(2, 720, "50");
    EXPECT_EQ(Values(), "Form2.p.a=50 Form2.p.b=20 Form2.total=70 p.a=1 p.b=2 total=3 ");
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
    // With the function of its own file the total is 2 * 50 + 2 * 20 = 140; with that of the open
    // document it would be 7000. The open form still shows 3, where its own function would give
    // 300, so it hasn't been calculated again.
    EXPECT_EQ(Values(), "Form2.a=50 Form2.b=20 Form2.total=140 a=1 b=2 total=3 ");
    // The first undo takes back the answer and the second the insertion. The function that came
    // along must leave the file with it.
    Run({"command f-edit-undo", "command f-edit-undo"});
    EXPECT_EQ(Judge({"qpdf", "--qdf", "--object-streams=disable", Saved(), "-"}).find("return 2 * x"),
              std::string::npos);
}

// Whatever names a field: what a button empties, sends and hides, and what a signature protects. "All" means those of
// the same form.
TEST_F(InsertedForms, ActionsAndSignaturesMeanTheFieldsOfTheirOwnForm) {
    // In an action, /Flags 1 turns the list into one of exceptions, as Exclude does in a lock.
    // Such a list has to grow by the fields of the open document, or the inserted button would
    // reach them too. A missing list and the lock "All" become (Form2), the parent that stands for
    // every field below it. The Hide case looks at the second action, so the chain through /Next
    // must be followed.
    const std::pair<std::string, std::string> cases[] = {
        {"/FT/Btn/Ff 65536/A<</S/ResetForm/Fields[(a)(b)]>>", "/Fields [ (Form2.a) (Form2.b) ]"},
        {"/FT/Btn/Ff 65536/A<</S/ResetForm/Fields[(b)]/Flags 1>>", "/Fields [ (Form2.b) (a) (b) (button) ]"},
        {"/FT/Btn/Ff 65536/A<</S/ResetForm>>", "/Fields [ (Form2) ]"},
        {"/FT/Btn/Ff 65536/AA<</U<</S/SubmitForm/F(x:y)/Fields[(b)]>>>>", "/Fields [ (Form2.b) ]"},
        {"/FT/Btn/Ff 65536/A<</S/Hide/T(a)/Next<</S/Hide/T[(b)]>>>>", "/T [ (Form2.b) ]"},
        {"/FT/Sig/Lock<</Type/SigFieldLock/Action/Include/Fields[(a)]>>", "/Fields [ (Form2.a) ]"},
        {"/FT/Sig/Lock<</Type/SigFieldLock/Action/Exclude/Fields[(a)]>>", "/Fields [ (Form2.a) (a) (b) (button) ]"},
        {"/FT/Sig/Lock<</Type/SigFieldLock/Action/All>>", "/Fields [ (Form2) ]"},
    };
    for (const auto& [button, named] : cases) {
        SCOPED_TRACE(button);
        Restart();
        const std::string form = FormWithButton(button);
        // Some files list their fields on their pages alone.
        Write("third.pdf", std::regex_replace(form, std::regex("/Fields.4 0 R 5 0 R 6 0 R."), "/Fields[]"));
        Write("second.pdf", form);
        Open(form);
        for (const char* file : {"second.pdf", "third.pdf"}) {
            Run({"command f-pages-insert-file", "file " + Path(file), "press Insert"});
            const std::string text = Judge({"qpdf", "--qdf", "--object-streams=disable", Saved(), "-"});
            // qpdf spreads arrays over several lines, so runs of spaces and line breaks are made
            // into one space before comparing.
            EXPECT_PRED_FORMAT2(testing::IsSubstring, named, std::regex_replace(text, std::regex("[ \n]+"), " "));
            // Without this the third file would meet the second one's fields and couldn't be
            // expected under Form2 as well.
            Undo();
        }
    }
}

// Many files keep a signature field apart from the place where it shows.
TEST_F(InsertedForms, ASignatureFieldAboveItsWidgetLocksItsOwnFormAlone) {
    const std::string form =
        SmallPdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]>>>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                  "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Annots[5 0 R]>>",
                  "<</FT/Sig/T(sign)/Kids[5 0 R]/Lock<</Type/SigFieldLock/Action/All>>>>",
                  "<</Subtype/Widget/Parent 4 0 R/Rect[9 9 99 29]>>"});
    Write("second.pdf", form);
    Open(form);
    Run({"command f-pages-insert-file", "file " + Path("second.pdf"), "press Insert"});
    const std::string text = Judge({"qpdf", "--qdf", "--object-streams=disable", Saved(), "-"});
    const std::string line = std::regex_replace(text, std::regex("[ \n]+"), " ");
    // Both forms had "All" in their locks, and each must now name its own fields. The list in
    // /AcroForm holds references, so a name in parentheses can only come from a lock.
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "/Fields [ (sign) ]", line);
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "/Fields [ (Form2) ]", line);
}

TEST_F(InsertedForms, AButtonForAllFieldsMeansThoseThatWereThereBefore) {
    // The open document's own button has to go on meaning what it did. "All" is spelled out as the
    // fields there were, a list of exceptions gains (Form2), and a script gets the names as an
    // argument. References stay references, and since their numbers may differ in the output, only
    // the end of that list is compared.
    const std::pair<std::string, std::string> cases[] = {
        {"/ResetForm", "/Fields [ (a) (b) (button) ]"},
        {"/SubmitForm/F(x:y)/Fields[(b)]/Flags 1", "/Fields [ (b) (Form2) ]"},
        {"/ResetForm/Fields[5 0 R]/Flags 1", " 0 R (Form2) ]"},
        {"/JavaScript/JS(this.resetForm\\(\\);)", "this.resetForm\\([\"a\", \"b\", \"button\"]\\)"},
    };
    for (const auto& [action, named] : cases) {
        SCOPED_TRACE(action);
        Restart();
        const std::string form = FormWithButton("/FT/Btn/Ff 65536/A<</S" + action + ">>");
        Write("second.pdf", SumForm(1, 2, ""));
        Open(form);
        // Saves and reads the file anew at each call, so the same question can be asked after
        // inserting and again after undoing, when the action must have its old text back.
        const auto isNamed = [&] {
            const std::string text = Judge({"qpdf", "--qdf", "--object-streams=disable", Saved(), "-"});
            return std::regex_replace(text, std::regex("[ \n]+"), " ").find(named) != std::string::npos;
        };
        Run({"command f-pages-insert-file", "file " + Path("second.pdf"), "press Insert"});
        EXPECT_TRUE(isNamed());
        Undo();
        EXPECT_FALSE(isNamed());
    }
}

// A page that has nothing but links is left in its file, unless they do something to fields.
TEST_F(InsertedForms, ALinkOnAPageOfItsOwnMeansTheFieldsOfItsForm) {
    const std::string form = SmallPdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[5 0 R]>>>>",
                                       "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>",
                                       "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Annots[5 0 R]>>",
                                       "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Annots[6 0 R]>>",
                                       "<</Subtype/Widget/FT/Tx/T(a)/Rect[9 9 99 29]>>",
                                       "<</Subtype/Link/Rect[9 9 99 29]/A<</S/ResetForm/Fields[(a)]>>>>"});
    Write("second.pdf", form);
    Open(form);
    Run({"command f-pages-insert-file", "file " + Path("second.pdf"), "press Insert"});
    const std::string text = Judge({"qpdf", "--qdf", "--object-streams=disable", Saved(), "-"});
    // The link of the open document still says (a), so the prefix can only come from the inserted
    // one.
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "/Fields [ (Form2.a) ]",
                        std::regex_replace(text, std::regex("[ \n]+"), " "));
}

TEST_F(InsertedForms, AFieldOnNoPageComesWithItsFormOrWithAScriptThatNamesIt) {
    const auto form = [](const std::string& script) {
        return SmallPdf(
            {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[5 0 R 6 0 R 7 0 R]>>>>",
             "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>",
             "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Annots[5 0 R]>>",
             "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Annots[6 0 R]>>",
             "<</Subtype/Widget/FT/Tx/T(one)/Rect[9 9 99 29]>>",
             "<</Subtype/Widget/FT/Tx/T(two)/Rect[9 9 99 29]/AA<</C<</S/JavaScript/JS(" + script + ")>>>>>>",
             "<</FT/Tx/T(price)/V(secret)>>"});
    };
    // The field "price" has no widget, so no page brings it along. Page 2 alone gives one field,
    // both pages give the whole form with its three, and page 2 with a script that asks for the
    // price gives two.
    const std::tuple<std::string, std::string, size_t> cases[] = {
        {"", "2", 1}, {"", "1-2", 3}, {"event.value = getField\\('price'\\).value", "2", 2}};
    for (const auto& [script, pages, count] : cases) {
        Restart();
        Write("form.pdf", form(script));
        Open(NumberedPdf("A", 1));
        Run({"command f-pages-insert-file", "file " + Path("form.pdf"), "set Pages of the file = " + pages,
             "press Insert"});
        EXPECT_EQ(tavro::pdfGetFieldNumbers(ActiveDocument()).size(), count) << script << pages;
        const std::string text = Judge({"qpdf", "--qdf", "--object-streams=disable", Saved(), "-"});
        // The value must be absent when the field isn't needed: in the first case nothing of
        // "price" may get into the file, not even unused.
        EXPECT_EQ(text.find("(secret)") != text.npos, count > 1);
    }
}

// A box that was ticked on a deleted page, and the fonts of a form that has gone.
TEST_F(InsertedForms, NothingOfADeletedPageStaysInTheFile) {
    const auto box = [](const std::string& state) {
        return "<</Subtype/Widget/Parent 5 0 R/Rect[9 9 29 29]/AS/Off/AP<</N<</" + state + " 8 0 R/Off 8 0 R>>>>>>";
    };
    Open(SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[5 0 R]>>>>", "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Annots[6 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Annots[7 0 R]>>", "<</FT/Btn/T(choice)/Kids[6 0 R 7 0 R]>>",
         box("c1"), box("c2"), PdfStreamText("", "/Subtype/Form/BBox[0 0 20 20]")}));
    Write("form.pdf", SmallPdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]/DR<</Font<</Own 5 0 R>>>>>>>>",
                                "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                                "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Annots[4 0 R]>>",
                                "<</Subtype/Widget/FT/Tx/T(a)/Rect[9 9 99 29]/DA(/Own 9 Tf)>>",
                                "<</Type/Font/Subtype/Type1/BaseFont/SomebodysOwn>>"}));
    // The click hits the middle of the box on page 2, which sets the value of the shared field to
    // /c2. The inserted form brings its font in through /DR.
    Run({"page 2 click 19 19", "command f-pages-insert-file", "file " + Path("form.pdf"), "press Insert"});
    const auto has = [this](const std::string& part) {
        return Judge({"qpdf", "--qdf", "--object-streams=disable", Saved(), "-"}).find(part) != std::string::npos;
    };
    EXPECT_TRUE(has("/V /c2") && has("SomebodysOwn"));
    Run({"command f-pages-delete", "set Pages (e.g. 1-3,7) = 2,3", "press Delete", "press Yes"});
    // The field lives on with its box on page 1, but neither its value nor an appearance may
    // mention c2 any more. The font has to go with the last form that used it, and the undo below
    // brings both back.
    EXPECT_FALSE(has("/c2") || has("SomebodysOwn"));
    Run({"key Ctrl+Z"});
    EXPECT_TRUE(has("/V /c2") && has("SomebodysOwn"));

    // Of boxes without a look only /AS tells which one is ticked.
    const std::string bare = "<</Subtype/Widget/Parent 5 0 R/Rect[9 9 29 29]/AS";
    Open(SmallPdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[5 0 R]>>>>",
                   "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>",
                   "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Annots[6 0 R]>>",
                   "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Annots[7 0 R]>>",
                   "<</FT/Btn/Ff 49152/T(choice)/V/c1/Kids[6 0 R 7 0 R]>>", bare + "/c1>>", bare + "/Off>>"}),
         "bare.pdf");
    Run({"command f-pages-delete", "set Pages (e.g. 1-3,7) = 2", "press Delete", "press Yes"});
    // The ticked box is on page 1, which stays. The value may not be dropped just because the
    // boxes have no appearances that would list their states.
    EXPECT_TRUE(has("/V /c1"));
}

// A signature covers its own file alone. Whoever signs its empty field elsewhere would lose what it showed.
TEST_F(InsertedForms, WhatASignatureShowedIsAPartOfItsPageInAnotherFile) {
    const std::string value = "/V<</Type/Sig/Filter/Own/Contents(Signed by the tenant)/ByteRange[0 1 2 3]>>",
                      look = "/F 132/AP<</N 12 0 R>>/Rect[9 9 99 29]";
    // Five signatures with a value, in different shapes: field and widget in one, field above its
    // widget, a widget that doesn't name its parent, one with an empty box, and one on no page.
    // The first three have a look to keep. The field "tenant" has no value and must remain a field
    // that can be signed.
    const std::string form = SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R/AcroForm<</SigFlags 3/Fields[4 0 R 5 0 R 6 0 R 9 0 R 10 0 R 11 0 R]>>>>",
         "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Annots[4 0 R 7 0 R 8 0 R 9 0 R 11 0 R]>>",
         "<</Subtype/Widget/FT/Sig/T(plain)" + look + value + ">>", "<</FT/Sig/T(above)/Kids[7 0 R]" + value + ">>",
         "<</FT/Sig/T(unnamed)/Kids[8 0 R]" + value + ">>", "<</Subtype/Widget/Parent 5 0 R" + look + ">>",
         "<</Subtype/Widget" + look + ">>", "<</Subtype/Widget/FT/Sig/T(invisible)/Rect[0 0 0 0]" + value + ">>",
         "<</FT/Sig/T(nowhere)" + value + ">>", "<</Subtype/Widget/FT/Sig/T(tenant)/Rect[9 99 99 129]>>",
         PdfStreamText("0 0 90 20 re f", "/Subtype/Form/BBox[0 0 90 20]")});
    Write("form.pdf", form);
    const auto expectPictures = [this](const std::string& path) {
        const std::string text = Judge({"qpdf", "--qdf", "--object-streams=disable", path, "-"});
        const auto count = [&](const std::string& part) {
            const std::regex pattern(part);
            return std::distance(std::sregex_iterator(text.begin(), text.end(), pattern), std::sregex_iterator());
        };
        // The three looks become part of the page content, not stamps. The one signature field
        // left is the empty one, and nothing of the old signatures' values remains.
        EXPECT_EQ(count("/Stamp"), 0);
        EXPECT_EQ(count("/Signature[0-9] Do"), 3);
        EXPECT_EQ(count("/FT /Sig"), 1);
        EXPECT_EQ(count("/T \\(tenant"), 1);
        EXPECT_EQ(count("ByteRange"), 0);
    };
    Open(NumberedPdf("A", 1));
    Run({"command f-pages-insert-file", "file " + Path("form.pdf"), "expect without 5 digital signatures",
         "press Insert"});
    expectPictures(Saved());
    Open(form, "signed.pdf");
    Run({"command f-pages-extract", "press Extract"});
    expectPictures(Path("signed_extract.pdf"));
    // The three looks share the box from 9, 9 to 99, 29, and their drawing is 90 by 20, so
    // together they must look like this one rectangle.
    Write("bare.pdf", PagesPdf({{"9 9 90 20 re f"}}));
    EXPECT_EQ(PictureOf(Path("signed_extract.pdf"), 1), PictureOf(Path("bare.pdf"), 1));
    // The open document's own look is not on the layer of its field.
    Open(std::regex_replace(form, std::regex("/T.plain."), "/T(plain)/OC<</Type/OCG/Name(own)>>"), "layer.pdf");
    Run({"command f-pages-extract", "press Extract"});
    const std::string text = Judge({"qpdf", "--qdf", "--object-streams=disable", Saved(), "-"});
    EXPECT_NE(text.find("/OC "), std::string::npos);
    // The first and last place being equal means there is exactly one /OC, that of the field. The
    // widgets share one look, and extracting must not write a layer onto it in the open document.
    EXPECT_EQ(text.find("/OC "), text.rfind("/OC "));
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
