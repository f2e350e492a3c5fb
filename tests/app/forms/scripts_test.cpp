/*
 * Opens small PDF forms with JavaScript in their fields, fills them in by clicks and keys, and
 * checks what the scripts have made of the values. A typical test builds a page with FormOfRows,
 * opens it, runs its steps and compares Values(), one cell for each field from the top down. Steps
 * with "expect" name a message and those with "press" answer it, so their order has to follow the
 * scripts. Some tests also save the form, to look at the text of its pages or to open it again.
 */
#include <chrono>

#include "app/forms/data/form_data.h"
#include "app/shell/package.h"
#include "opened_pdf.h"
#include "sample_form.h"

namespace rireriredor::forms {
namespace {

using FormScripts = FormTest;

// Each option is a pair, the exported value before the shown one: choosing Pear stores p2. The
// entries stay open at the end so that a case can add its scripts.
const std::string kFruit = "/FT/Ch/Ff 131072/Opt[[(p1)(Apple)][(p2)(Pear)]]/T(fruit)";
// With this style a point parts thousands and a comma the decimals: 1.500,50 is kept as 1500.50.
const std::string kEuropean = Script("F", "AFNumber_Format(3, 2, 0, 0, '', true);");

std::string Values() {
    std::string row = CsvValueRow(*EnsureFormModel(), *EnsureFormModel());
    // The last two characters are the line break of the row.
    return row.substr(0, row.size() - 2);
}

TEST_F(FormScripts, DoWhatTheirAuthorMeant) {
    const struct {
        std::vector<std::string> fields;
        // In the case with the keystroke script, "ac" becomes AC, and after Left the b goes
        // between them: ABC. The x is refused, d follows the B, and the result is ABDC.
        // AFMergeChange already counts the character being typed, so the size is 4.
        std::vector<driver::Step> steps;
        // As in a CSV export, a choice appears by its export value: p2 for Pear, although the
        // validation script sees "Pear" and looks up the price 20 by it. 9 / 8 is stored as
        // 1.1250, with a fourth decimal, since 1.125 could also be read as 1125. The sum comes out
        // as 1.125.
        const char* values;
    } cases[] = {
        // Typed as the form's format writes numbers, and kept as plain ones although there is no keystroke script.
        {{Text("a", kEuropean), Text("b", kEuropean), Text("sum", Script("C", "AFSimple_Calculate('SUM', 'a, b')"))},
         {"page 1 click 100 280", "type 1.500,50", "key Tab", "page 1 click 100 250", "type 1.500", "key Tab"},
         "1500.50,1500,3000.5"},
        // Edited as the page shows it.
        {{Text("rate", kEuropean + Script("K", "AFNumber_Keystroke(3, 2, 0, 0, '', true);"), "/V(2.125)")},
         {"page 1 click 100 280", "key End", "key Backspace", "type 6", "key Enter"},
         "2.126"},
        {{Text("born", Script("F", "AFDate_FormatEx('mm/dd/yyyy');")),
          Text("year", Script("C", "event.value = getField('born').value.substr(6)"))},
         {"page 1 click 100 280", "type 2/3/84", "key Enter"},
         "02/03/1984,1984"},
        {{kFruit + "/AA<<" + Script("V", "getField('price').value = {Apple: 10, Pear: 20}[event.value]") +
              Script("K", "if (!event.willCommit) getField('seen').value = event.change + event.changeEx") + ">>",
          Text("price"), Text("seen")},
         {"page 1 click 100 280", "key Down", "key Down", "key Enter"},
         "p2,20,Pearp2"},
        {{kFruit + "/AA<<" + Script("V", "event.rc = event.value != 'Pear'") + ">>"},
         {"key Tab", "key Down", "key Down", "expect rejected", "press OK", "key Enter"},
         "p1"},
        {{"/FT/Btn/T(gift)/AA<<" + Script("V", "getField('wrap').value = event.value") + ">>", Text("wrap")},
         {"page 1 click 100 280"},
         "Yes,Yes"},
        {{Text("land",
               Script("V", "event.value = event.value.toUpperCase(); resetForm(['town']); app.alert('Which town?')")),
          Text("town", "", "/V(Paris)/DV(?)")},
         {"page 1 click 100 280", "type fr", "key Enter", "expect Which town?", "press OK"},
         "FR,?"},
        {{Text("a", Script("F", "getField('b').value = event.value + '!'; event.value = 'shown'")),
          Text("b", Script("F", "event.value = 'also'"))},
         {"page 1 click 100 280", "type x", "key Enter"},
         "x,x!"},
        // What a script gives to a field without a format is no thousand, either.
        {{Text("a", Script("V", "getField('b').value = event.value / 8")), Text("b"),
          Text("sum", Script("C", "AFSimple_Calculate('SUM', 'b')") + kEuropean)},
         {"page 1 click 100 280", "type 9", "key Enter"},
         "9,1.1250,1.125"},
        // Which event it is, and whose answer has set it off.
        {{Text("a", Script("V", "print(); getField('b').value = event.name")), Text("b"),
          Text("by", Script("C", "event.value = event.name + event.source.name + event.source.page"))},
         {"page 1 click 100 280", "type x", "key Enter"},
         "x,Validate,Calculatea0"},
        // While it is typed: refused, changed, and with a message that leaves the editor open.
        {{Text("code", Script("K",
                              "if (event.change == 'x') { app.alert('no x'); event.rc = false; }"
                              "event.change = event.change.toUpperCase();"
                              "if (!event.willCommit) getField('size').value = AFMergeChange().length")),
          Text("size")},
         {"page 1 click 100 280", "type ac", "key Left", "type b", "type x", "expect no x", "press OK", "type d",
          "key Enter"},
         "ABDC,4"},
    };
    for (const auto& c : cases) {
        // The place of the case in the table gives each form a file name of its own, which also
        // tells in a failure which case it was.
        const std::string name = "case" + std::to_string(&c - cases) + ".pdf";
        Open(FormOfRows(c.fields), name);
        // Values after a failed step would mean nothing, so the whole test ends here.
        ASSERT_TRUE(Run(c.steps)) << name;
        EXPECT_EQ(Values(), c.values) << name;
    }
}

TEST_F(FormScripts, ShowAndLockAFieldWithItsValue) {
    // The script hides the total while it is zero. This needs the sum to be a number: in
    // JavaScript !0 is true, but !'0' is false.
    const std::string script =
        "AFSimple_Calculate('SUM', ['a']); event.target.hidden = !event.value; event.target.readonly = true";
    Open(FormOfRows({Text("a"), Text("total", Script("C", script), "/F 6")}));
    Run({"page 1 click 100 280", "type 12.5", "key Enter"});
    // Returns a copy from the current model at each call, so a change by later steps is seen.
    const auto total = [] { return EnsureFormModel()->fields.at(1); };
    EXPECT_TRUE(!total().isHidden && total().flags & tavro::kFieldFlagReadOnly);
    Run({"command save-as", "file " + Path("shown.pdf")});
    const std::string shown = TextOfPdf(Path("shown.pdf"));
    // The number must be on the page twice, in `a` and in the total. Text without it fails as
    // well, because both searches then give npos.
    EXPECT_NE(shown.find("12.5"), shown.rfind("12.5")) << shown;

    Run({"page 1 click 100 280", "key Ctrl+A", "type 0", "key Enter"});
    EXPECT_TRUE(total().isHidden);
    // One undo has to bring back the value and the visibility together, although a script has set
    // the second.
    Run({"key Ctrl+Z"});
    EXPECT_TRUE(!total().isHidden && total().value == u"12.5");
}

// As forms for taxes do.
TEST_F(FormScripts, ShowATotalInItsValidation) {
    // The loose comparison with 0 holds for the number as well as for the text "0". The script
    // runs on a value that was calculated, not typed, and passes it on to a third field.
    const std::string validation =
        "event.target.hidden = event.value == '' || event.value == 0; getField('copy').value = event.value";
    Open(FormOfRows({Text("a"),
                     Text("total", Script("C", "AFSimple_Calculate('SUM', ['a'])") + Script("V", validation), "/F 6"),
                     Text("copy")}));
    Run({"page 1 click 100 280", "type 12", "key Enter"});
    // The value goes from `a` to the total by calculation, and from there to the copy by the
    // validation of the total.
    EXPECT_EQ(Values(), "12,12,12");
    EXPECT_FALSE(EnsureFormModel()->fields.at(1).isHidden);
    Run({"page 1 click 100 280", "key Ctrl+A", "type 0", "key Enter"});
    EXPECT_TRUE(EnsureFormModel()->fields.at(1).isHidden);
}

// An import brings its value along, but not that it is shown.
TEST_F(FormScripts, ShowATotalThatWasImported) {
    const std::string form = FormOfRows({Text("a"), Text("total",
                                                         Script("C", "AFSimple_Calculate('SUM', ['a'])") +
                                                             Script("V", "event.target.hidden = event.value == 0"),
                                                         "/F 6")});
    // The total in the data is already the sum of `a`, so calculating it changes nothing. Its
    // validation has to run all the same, or the field would stay hidden.
    Write("data.xfdf",
          "<xfdf><fields><field name='a'><value>5</value></field>"
          "<field name='total'><value>5</value></field></fields></xfdf>");
    Open(form);
    // The first round starts from the file, where the total is hidden by its flags; the second
    // from a reset, where the script has hidden it.
    for (int run = 0; run < 2; ++run) {
        Run({"command f-form-import", "file " + Path("data.xfdf")});
        EXPECT_EQ(Values(), "5,5");
        EXPECT_FALSE(EnsureFormModel()->fields.at(1).isHidden) << run;
        Run({"command f-form-reset"});
        EXPECT_TRUE(EnsureFormModel()->fields.at(1).isHidden);
    }
}

TEST_F(FormScripts, OfferTheTownsOfTheCountry) {
    // A plain entry is shown and exported alike, a pair gives the shown text first: Ulm is
    // exported as u.
    const std::string towns = "getField('town').setItems(event.value == 'Germany' ? ['Bonn', ['Ulm', 'u']] : ['Graz'])";
    const auto options = [] {
        std::u16string all;
        for (const tavro::TFieldOption& option : EnsureFormModel()->fields.at(1).options)
            all += option.displayText + u"=" + option.exportValue + u" ";
        return base::EncodeUtf8(all);
    };
    Open(FormOfRows({"/FT/Ch/Ff 131072/Opt[(Austria)(Germany)]/T(land)/AA<<" + Script("V", towns) + ">>",
                     "/FT/Ch/Ff 131072/Opt[(Paris)]/V(Paris)/T(town)"}));
    Run({"page 1 click 100 280", "type Germany", "key Enter"});
    // Paris isn't among the new towns, so the field loses its value when the list changes.
    EXPECT_EQ(Values() + " of " + options(), "Germany, of Bonn=Bonn Ulm=u ");
    Run({"page 1 click 100 250", "type Ulm", "key Enter", "command save-as", "file " + Path("out.pdf")});
    EXPECT_EQ(Values(), "Germany,u");
    // Opened again without any typing, so the list has to come from the saved file.
    Open(base::ReadWholeFile(Path("out.pdf")).value(), "again.pdf");
    EXPECT_EQ(Values() + " of " + options(), "Germany,u of Bonn=Bonn Ulm=u ");
    Run({"page 1 click 100 280", "type Austria", "key Enter"});
    EXPECT_EQ(Values() + " of " + options(), "Austria, of Graz=Graz ");
    // The change of the country also replaced the list and emptied the town. A single undo
    // restores all three.
    Run({"key Esc", "key Ctrl+Z"});
    EXPECT_EQ(Values() + " of " + options(), "Germany,u of Bonn=Bonn Ulm=u ");
}

// The open list would go on with the old places.
TEST_F(FormScripts, OfferAnotherListWhereOneIsOpen) {
    Open(FormOfRows(
        {"/FT/Ch/Ff 131072/Opt[(a)(b)(c)]/T(k)/AA<<" + Script("V", "event.target.setItems(['c', 'b', 'a'])") + ">>"}));
    Run({"key Tab", "key Down", "key Esc"});
    EXPECT_EQ(Values(), "a");
    // The first Down chose `a`, and its validation turned the list round to c, b, a. Now `a` is
    // the last entry and Down has nowhere to go; in the old order it would lead to b.
    Run({"key Tab", "key Down", "key Esc"});
    EXPECT_EQ(Values(), "a");
}

TEST_F(FormScripts, WaitForAnAnswer) {
    // The alert offers Yes and No and returns 4 for Yes. With any other answer the script refuses
    // the value and leaves b alone.
    const std::string question =
        "if (app.alert('Clear b?', 2, 2) == 4) getField('b').value = ''; else event.rc = false";
    Open(FormOfRows({Text("a", Script("V", question)), Text("b", "", "/V(old)")}));
    // No leads to the refusal, which has a message of its own to be closed with OK. Esc then gives
    // up the typed x.
    Run({"page 1 click 100 280", "type x", "key Enter", "expect The form asks: Clear b?", "press No", "press OK",
         "key Esc"});
    EXPECT_EQ(Values(), ",old");
    Run({"page 1 click 100 280", "type x", "key Enter", "press Yes"});
    EXPECT_EQ(Values(), "x,");
}

// Each of them would take less than its own limit.
TEST_F(FormScripts, CanBeStoppedTogether) {
    std::vector<std::string> fields{Text("a")};
    // Seven loops of 1.9 seconds make 13.3 seconds in all, well above the 8 allowed below. So the
    // test fails if Cancel ends just the script that is running and the others still follow.
    for (int i = 0; i < 7; ++i) {
        fields.push_back(Text("t" + std::to_string(i),
                              Script("C", "for (const end = Date.now() + 1900; Date.now() < end;); event.value = 1")));
    }
    Open(FormOfRows(fields));
    const auto start = std::chrono::steady_clock::now();
    Run({"page 1 click 100 280", "type x", "key Enter", "expect The scripts of this form are running", "press Cancel",
         "expect did not finish and was stopped", "press OK"});
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(8));
    // What was typed stays, and the last calculation has not set its value.
    EXPECT_TRUE(Value(u"a") == "x" && Value(u"t6").empty());
}

TEST_F(FormScripts, TellOfATotalThatIsLongerThanItsBoxes) {
    Open(FormOfRows(
        {Text("a"), Text("total", Script("C", "event.value = getField('a').value"), "/MaxLen 5/Ff 16777216")}));
    // Seven digits for five boxes: the user is told, and the total is still written in full.
    Run({"page 1 click 100 280", "type 7654321", "key Enter", "expect total is longer than its boxes: 7654321",
         "press OK", "command save-as", "file " + Path("out.pdf")});
    const std::string shown = TextOfPdf(Path("out.pdf"));
    // Two different places mean that both `a` and the total show all digits.
    EXPECT_NE(shown.find("7654321"), shown.rfind("7654321")) << shown;
}

TEST_F(FormScripts, FormatWhatAServerHasFilledIn) {
    Open(
        FormOfRows({Text("amount", Script("F", "AFNumber_Format(2, 0, 0, 0, '$', true)"), "/V(1234.5)"), Text("other")},
                   "/NeedAppearances true"));
    EnsureFormModel();
    // Formatting the value on opening is no edit by the user, so the document must not count as
    // changed.
    EXPECT_FALSE(IsDocumentDirty());
    // There is no Enter after the x: saving comes while the field is still being edited. The
    // amount itself is never touched.
    Run({"page 1 click 100 250", "type x", "command save-as", "file " + Path("out.pdf")});
    EXPECT_NE(TextOfPdf(Path("out.pdf")).find("$1,234.50"), std::string::npos);
}

// Three buttons that export "Yes", "No" and "Maybe", in states that are only numbered.
TEST_F(FormScripts, SeeWhatAButtonExports) {
    // The state of a button is named by its place, 0 to 2, and its export value stands at the same
    // place in /Opt. All three share the appearance in object 9.
    const auto button = [](int place) {
        const std::string left = std::to_string(20 + 40 * place);
        return "<</Subtype/Widget/Parent 4 0 R/AS/Off/F 4/Rect[" + left + " 10 " + left + "0 30]/AP<</N<</" +
               std::to_string(place) + " 9 0 R>>>>>>";
    };
    Open(SmallPdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</DA(/Helv 10 Tf 0 g)/Fields[4 0 R 8 0 R]/CO[8 0 R]>>>>",
                   "<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 300 300]>>",
                   "<</Type/Page/Parent 2 0 R/Annots[5 0 R 6 0 R 7 0 R 8 0 R]>>",
                   "<</FT/Btn/Ff 49152/T(answer)/Opt[(Yes)(No)(Maybe)]/Kids[5 0 R 6 0 R 7 0 R]>>", button(0), button(1),
                   button(2),
                   "<</Subtype/Widget/F 4/Rect[20 270 180 290]/FT/Tx/T(fee)/AA<<" +
                       Script("V", "getField('answer').value = event.value") +
                       Script("C", "if (getField('answer').isBoxChecked(0)) event.value = 100") + ">>>>",
                   PdfStreamText("", "/Subtype/Form/BBox[0 0 20 20]")}));
    // The first button exports "Yes", and its box being checked makes the calculation set the fee
    // to 100.
    Run({"page 1 click 25 20"});
    EXPECT_EQ(Values(), "Yes,100");
    // Here the validation of the fee chooses the button by its export value. Box 0 is then no
    // longer checked, so the calculation leaves the typed text alone.
    Run({"page 1 click 100 280", "key Ctrl+A", "type Maybe", "key Enter"});
    EXPECT_EQ(Values(), "Maybe,Maybe");
    // No button exports "nobody", so the choice stays at Maybe.
    Run({"page 1 click 100 280", "key Ctrl+A", "type nobody", "key Enter"});
    EXPECT_EQ(Values(), "Maybe,nobody");
    // The export must carry the value "Maybe", not the state's number 2.
    EXPECT_NE(WriteFormsFdf(*EnsureFormModel(), u"").find("/T (answer) /V /Maybe"), std::string::npos);
}

// As viewers leave it that run no scripts.
TEST_F(FormScripts, CountWhatWasTypedElsewhereAsItsFieldWritesNumbers) {
    const std::string german = "AFNumber_Format(2, 2, 0, 0, ' \\\\u20ac', false)", weight = "AFNumber_Format(3, 2)",
                      english = "AFNumber_Format(2, 0)", percent = "AFPercent_Format(1, 2)";
    const struct {
        const char* value;
        const std::string& format;
        // Always the value plus the 50 typed into b. With the German format 12.500 is 12500, which
        // gives 12550, but 12.50 and 0.125 can't be groups of thousands and are decimals. The
        // weight has three decimals itself, so its 1.500 is 1.5. One decimal of a percentage is
        // the third of the plain number, so 1.125 stays as it is.
        const char* sum;
    } cases[] = {
        {"12.500", german, "12550"}, {"2.000,50 EUR", german, "2050.5"}, {"89,90", german, "139.9"},
        {"12.50", german, "62.5"},   {"0.125", german, "50.125"},        {"1.500", weight, "51.5"},
        {"12.500", english, "62.5"}, {"12,500", english, "12550"},       {"1.125", percent, "51.125"},
        {"-1.500", german, "-1450"}, {"12.1250", german, "62.125"},      {"1.200.500", german, "1200550"},
    };
    for (const auto& c : cases) {
        const std::string name = "case" + std::to_string(&c - cases) + ".pdf";
        Open(FormOfRows({Text("a", Script("F", c.format), std::string("/V(") + c.value + ")"), Text("b"),
                         Text("sum", Script("C", "AFSimple_Calculate('SUM', 'a, b')"))}),
             name);
        // Typing into b sets off the calculation; `a` keeps what the file holds.
        Run({"page 1 click 100 250", "type 50", "key Enter"});
        EXPECT_EQ(Value(u"sum"), c.sum) << c.value << " " << c.format;
    }
}

// Other programs keep more decimals than they show. Here such a value can't be taken for thousands.
TEST_F(FormScripts, GoByThePageWhereAnAmountMayBeTwo) {
    const std::string format = "/AA<<" + Script("F", "AFNumber_Format(2, 2)") + ">>";
    // The appearance is written by hand, so that what the page shows can differ from what the
    // value alone would suggest.
    const auto form = [&](const std::string& shown, const std::string& value = "12.125") {
        return SmallPdf(
            {"<</Type/Catalog/Pages 2 0 R/AcroForm<</DA(/Helv 10 Tf 0 g)/Fields[4 0 R]>>>>",
             "<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 300 300]>>", "<</Type/Page/Parent 2 0 R/Annots[4 0 R]>>",
             "<</Subtype/Widget/F 4/FT/Tx/T(a)/V(" + value + ")/Rect[20 270 180 290]/AP<</N 5 0 R>>" + format + ">>",
             PdfStreamText("BT /F 12 Tf 2 5 Td (" + shown + ") Tj ET",
                           "/Subtype/Form/BBox[0 0 160 20]/Resources<</Font<</F<</Type/Font/Subtype/Type1"
                           "/BaseFont/Courier>>>>>>")});
    };
    // The stored value is 12.125 each time. A page with 12,13 shows it rounded to two decimals, so
    // it is an amount of twelve; 12.125 and 12.125,00 show thousands. The fourth decimal in
    // 12.1250 keeps it from being taken for thousands later.
    for (const auto& [shown, value] : {std::pair("12,13", "12.1250"), {"12.125", "12125"}, {"12.125,00", "12125"}}) {
        Open(form(shown), std::string(shown) + ".pdf");
        EXPECT_EQ(Value(u"a"), value) << shown;
    }
    Open(form("12,13", "-12.125"), "red.pdf");
    EXPECT_EQ(Value(u"a"), "-12.1250") << "red digits without a minus";
    Open(FormOfRows({"/FT/Tx/T(a)" + format}), "typed.pdf");
    Run({"page 1 click 100 280", "type 12,125", "key Enter", "command save-as", "file " + Path("again.pdf")});
    // This time the page was written by the program itself, and the typed three decimals must
    // survive saving and opening.
    Open(base::ReadWholeFile(Path("again.pdf")).value(), "again.pdf");
    EXPECT_EQ(Value(u"a"), "12.1250");
    // Backspace has to remove the 5, not the 0 that was added for storing, or the result would be
    // 12.1256.
    Run({"page 1 click 100 280", "key End", "key Backspace", "type 6", "key Enter"});
    EXPECT_EQ(Value(u"a"), "12.1260") << "edited as it was typed";
    // The row of values drops the added 0.
    EXPECT_EQ(Values(), "12.126");
}

}  // namespace
}  // namespace rireriredor::forms
