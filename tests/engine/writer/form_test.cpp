/*
 * Opens a small form, changes it through the field functions and checks both the state in memory
 * and the file that is saved. Form builds the source as text and Filled wraps the opened document
 * with short helpers, of which FillAll gives each field a new value. Most checks then read the
 * saved bytes through SavedFile. Undo and restore are tested by comparing the digest from Objects
 * before and after. The FormData tests feed FDF text to the same form and check what it takes,
 * refuses or leaves alone.
 */
#include "engine/annots/fields/fdf_import.h"
#include "engine/annots/fields/field_creation.h"
#include "engine/api/contents.h"
#include "engine/api/fields.h"
#include "engine/api/page_assembly.h"
#include "engine/api/templates.h"
#include "engine/document/records/form_records.h"
#include "engine/document/values/pdf_text.h"
#include "opened_pdf.h"
#include "saved_file.h"
#include "small_pdf.h"

namespace tavro {
namespace {

// Page 1: a text field two levels deep in two places, a password, a check box and a list. Page 2: radio buttons.
std::string Form(const std::string& settings = "") {
    // Objects are numbered by their order below, from 1: 5 and 6 are person and town, 7 and 8 the
    // town's widgets, 9 to 11 the pin, the box and the list, 12 the radio field with its buttons
    // 13 and 14, and 15 a stream that serves as every existing appearance. The tests count on
    // details: the default \240 is the euro sign in PDFDocEncoding, 8192 marks a password, 2097152
    // a list with several choices, and 49152 is 32768 + 16384, radio buttons that can't all be
    // switched off.
    const std::string widget = "<</Subtype/Widget/F 4/Rect[0 0 100 40]";
    return SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[5 0 R 9 0 R 10 0 R 11 0 R 12 0 R]/XFA 15 0 R/DA(/Own 9 Tf)"
         "/DR<</Font<</Own<</Type/Font/Subtype/Type1/BaseFont/Courier>>>>>>" +
             settings + ">>>>",
         "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Annots[7 0 R 8 0 R 9 0 R 10 0 R 11 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Rotate 90/Annots[13 0 R 14 0 R]>>",
         "<</T(person)/FT/Tx/Kids[6 0 R]>>",
         "<</T(town)/Parent 5 0 R/V(Ulm)/DV(\\240)/RV(<p>Ulm</p>)/Kids[7 0 R 8 0 R]>>",
         widget + "/Parent 6 0 R/AP<</N 15 0 R/D 15 0 R>>>>", widget + "/Parent 6 0 R/V(own)>>",
         widget + "/T(pin)/FT/Tx/Ff 8192/V(old)>>", widget + "/T(box)/FT/Btn/DA(/ZaDb 0 Tf)>>",
         widget + "/T(list)/FT/Ch/Ff 2097152/Opt[[(a)(Alpha)][(b)(Beta)](c)]/DV[(a)(c)]>>",
         "<</T(radio)/FT/Btn/Ff 49152/V/0/DV/m#E4/Kids[13 0 R 14 0 R]>>",
         widget + "/Parent 12 0 R/AS/0/AP<</N<</0 15 0 R>>>>>>",
         widget + "/Parent 12 0 R/AS/Off/AP<</N<</m#E4 15 0 R>>>>>>",
         PdfStreamText("/Tx BMC EMC", "/Subtype/Form/BBox[0 0 100 40]")});
}

// An opened form with shortcuts for the tests. Fields go by their full name, and their numbers
// stay valid as long as the document is open.
struct Filled : OpenedPdf {
    explicit Filled(const std::string& bytes = Form()) : OpenedPdf(bytes) {}
    int32_t Field(const char16_t* name) const { return pdfFindField(document, name); }
    // Without a kid this describes the field itself. With one it looks up the field first and then
    // replaces the result with that of the widget at this index, counted from 0; an index beyond
    // the kids throws.
    TFieldInfo Info(const char16_t* name, int kid = -1) const {
        TFieldInfo info;
        pdfGetFieldInfo(document, Field(name), &info);
        if (kid >= 0) pdfGetFieldInfoByHandle(info.kids.at(static_cast<size_t>(kid)), &info);
        return info;
    }
    // The catalog is imported before each save, since the form's own dictionary hangs there. The
    // bytes are copied into a string, so an earlier result can be compared with a later one.
    std::string Bytes() const {
        pdfImportCatalog(document);
        uint64_t length = 0;
        const void* bytes = pdfSaveCopyToMemory(document, &length);
        return {static_cast<const char*>(bytes), length};
    }
    // The fields are pasted into object 1, which is also the root. Further objects go into more
    // and have to be numbered from 2.
    bool Import(const std::string& fields, const std::string& more = "") const {
        return ImportFormData(*DocFromHandle(document), "%FDF-1.2\n1 0 obj <</FDF<</Fields[" + fields +
                                                            "]>>>> endobj\n" + more + "trailer <</Root 1 0 R>>\n%%EOF");
    }
    // Changes all five fields. The town is set through its second widget, which must change the
    // value for both places. The list has the options 0 to 2, so 7 has to be ignored, and the
    // order 2, 1 has to come out sorted. The state -1 switches a button on.
    void FillAll() const {
        EXPECT_TRUE(pdfSetFieldValue(document, Info(u"person.town", 1).number, u"K\u00F6ln"));
        EXPECT_TRUE(pdfSetFieldValue(document, Field(u"pin"), u"secret"));
        EXPECT_TRUE(pdfSetCheckBoxState(document, Field(u"box"), -1));
        EXPECT_TRUE(pdfSelectFieldOptions(document, Field(u"list"), {2, 1, 7}));
        EXPECT_TRUE(pdfSetCheckBoxState(document, Info(u"radio", 1).number, -1));
    }
};

// Without what differs from save to save.
std::string Objects(const std::string& file) {
    // A digest of the form for comparing two saves. It covers the form dictionary, the town, the
    // radio field with its first button, and the keys of the annotations on page 1 that filling
    // can change.
    SavedFile saved(file);
    std::string all;
    for (const char* path : {"AcroForm", "AcroForm/Fields/0/Kids/0", "AcroForm/Fields/4", "page 2/Annots/0"}) {
        all += saved.Text(path);
    }
    for (const char* annotation : {"0", "1", "2", "3", "4"}) {
        const IPtr<IPdfDict> dict = AsDict(saved.At(std::string("page 1/Annots/") + annotation));
        for (const std::string key : {"T", "V", "I", "AS", "AP"}) {
            // A missing key or annotation leaves a dash, so that an entry which moves to another
            // place changes the digest.
            all += dict && dict->Has(key) ? key + saved.Text("page 1/Annots/" + (annotation + ("/" + key))) : "-";
        }
    }
    // The limit of object numbers is part of the digest, so an undo that left an extra object
    // behind would show.
    return all + std::to_string(saved.Reader().ObjectNumberLimit());
}

TEST(Forms, TellWhatTheirFieldsAre) {
    const Filled form;
    EXPECT_TRUE(pdfHasFormFields(form.document));
    // The parent "person" doesn't count: the five are town, pin, box, list and radio.
    EXPECT_EQ(pdfGetFieldNumbers(form.document).size(), 5u);
    const TFieldInfo town = form.Info(u"person.town"), second = form.Info(u"radio", 1);
    // The four texts are joined: the full name, the last part of it, the value and the default.
    EXPECT_EQ(town.name + town.partialName + town.value + town.defaultValue, u"person.towntownUlm\u20AC");
    // The town itself has no page, although both of its widgets are on page 1.
    EXPECT_EQ(town.page, -1);
    // Neither the widget nor its parents name a font, so the 9 comes from the DA of the whole
    // form.
    EXPECT_EQ(form.Info(u"person.town", 0).fontSize, 9);
    EXPECT_EQ(std::tuple(second.type, second.page, second.isOn, second.field),
              std::tuple(kFieldRadioButton, 2, false, form.Field(u"radio")));
    // The name is written as m#E4 in the file. The single byte E4 is not valid UTF-8 and has to be
    // read as the letter it is in Latin-1.
    EXPECT_EQ(pdfGetFieldStateName(form.document, second.number), u"m\u00E4");

    TFieldInfo third;
    // The call below takes no page and works on the open one. Its index counts from 0, and the two
    // widgets of the town come before the pin.
    EditPage(form.document, 1);
    ASSERT_TRUE(pdfGetPageFieldInfo(form.document, 2, &third));
    EXPECT_EQ(third.name, u"pin");
}

TEST(Forms, AreSavedWithValuesAndAppearances) {
    const Filled form;
    // A password that was in the file and was not touched stays as it was. Once it is filled in,
    // the save further down must drop it.
    EXPECT_EQ(SavedFile(form.Bytes()).Text("page 1/Annots/2/V"), "(old)");
    // The box asks for ZaDb, but the form's resources have just the font Own, so the save has to
    // add it.
    EXPECT_EQ(SavedFile(form.Bytes()).Text("AcroForm/DR/Font/ZaDb/BaseFont"), "/ZapfDingbats");
    form.FillAll();
    // A refused value must leave the field ready for the one that FillAll gave it.
    EXPECT_FALSE(pdfSetFieldValue(form.document, form.Field(u"radio"), u"no such state"));
    EXPECT_EQ(form.Info(u"pin").value, u"secret");

    SavedFile saved(form.Bytes());
    EXPECT_EQ(PdfTextToWide(GetStringBytes(saved.At("AcroForm/Fields/0/Kids/0/V"))), u"K\u00F6ln");
    // What no longer fits the new values has to go: the XFA form, the rich text, the pressed look
    // and the stray value of the second widget. The list stores the export value "b" and the
    // indexes 1 and 2. The box had no appearance to name its state, so it becomes Yes.
    const std::pair<const char*, const char*> entries[] = {
        {"AcroForm/XFA", ""},           {"AcroForm/Fields/0/Kids/0/RV", ""},
        {"page 1/Annots/0/AP/D", ""},   {"page 1/Annots/1/V", ""},
        {"page 1/Annots/2/V", ""},      {"page 1/Annots/3/V", "/Yes"},
        {"page 1/Annots/3/AS", "/Yes"}, {"page 1/Annots/4/V/0", "(b)"},
        {"page 1/Annots/4/I/1", "2"},   {"AcroForm/Fields/4/V", "/m#E4"},
        {"page 2/Annots/0/AS", "/Off"}, {"page 2/Annots/1/AS", "/m#E4"},
    };
    for (const auto& [path, text] : entries) EXPECT_EQ(saved.Text(path), text) << path;
    // The texts are hexadecimal: 4B F6 6C 6E is "Köln" and 42 65 74 61 is "Beta", the label that
    // the list shows for its value "b". The check mark is drawn with lines and ends in a stroke.
    const std::pair<const char*, const char*> contents[] = {
        {"page 1/Annots/0/AP/N", "<4BF66C6E>"},
        {"page 1/Annots/1/AP/N", "<4BF66C6E>"},
        {"page 1/Annots/3/AP/N/Yes", "l\nS"},
        {"page 1/Annots/4/AP/N", "<42657461>"},
    };
    for (const auto& [path, text] : contents) EXPECT_NE(saved.Data(path).find(text), std::string::npos) << path;
    EXPECT_EQ(saved.Data("page 1/Annots/2/AP/N").find("Tj"), std::string::npos) << "no stars without their password";
}

TEST(Forms, TakeChangesBackWithoutATrace) {
    const Filled form(Form("/NeedAppearances true"));
    const std::string before = Objects(form.Bytes());
    // All changes between the two calls count as one step, so a single undo has to take back all
    // five fields.
    pdfBeginFieldChanges(form.document);
    form.FillAll();
    const int32_t step = pdfEndFieldChanges(form.document);
    // This save takes place between the changes and the undo, and must not make the new values
    // permanent.
    const std::string after = Objects(form.Bytes());

    ASSERT_TRUE(pdfUndoFieldChanges(form.document, step));
    // A step can be undone once; after that it waits for a redo.
    EXPECT_FALSE(pdfUndoFieldChanges(form.document, step));
    EXPECT_EQ(form.Info(u"pin").value, u"old");
    EXPECT_EQ(Objects(form.Bytes()), before);
    ASSERT_TRUE(pdfRedoFieldChanges(form.document, step));
    EXPECT_EQ(Objects(form.Bytes()), after);
}

TEST(Forms, ThatAskForAppearancesGetThemAll) {
    const Filled form(Form("/NeedAppearances true"));
    // The town is not touched here. That it still gets an appearance is due to the flag alone.
    pdfSetCheckBoxState(form.document, form.Field(u"box"), -1);
    SavedFile saved(form.Bytes());
    EXPECT_EQ(saved.Text("AcroForm/NeedAppearances"), "");
    // 55 6C 6D is "Ulm". The stream in the source draws no text, so this has to be newly made.
    EXPECT_NE(saved.Data("page 1/Annots/0/AP/N").find("<556C6D>"), std::string::npos);
}

// The flag would have other readers draw the document's own fields anew as well.
TEST(Forms, ThatAskForAppearancesGetThemWhenTheyAreInserted) {
    const Filled form(Form(""));
    const std::string asking = Form("/NeedAppearances true");
    // The flag is set in the inserted file alone, so its wish has to be met during the insertion
    // or the save and can't be passed on to the joined form.
    ASSERT_GT(pdfInsertPagesOfBuffer(form.document, asking.data(), asking.size(), 1), 0);
    SavedFile saved(form.Bytes());
    EXPECT_EQ(saved.Text("AcroForm/NeedAppearances"), "");
    EXPECT_NE(saved.Data("page 1/Annots/0/AP/N").find("<556C6D>"), std::string::npos);
}

TEST(Forms, ThatAskForAppearancesKeepACheckMarkOnlyIfItHasItsFont) {
    // The resources have ZaDb in both runs. With "/" the content selects a font of empty name that
    // they don't have, so the mark couldn't be shown and has to be drawn with lines instead.
    for (const std::string font : {"/ZaDb", "/"}) {
        const Filled form(SmallPdf(
            {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]/NeedAppearances true>>>>",
             "<</Type/Pages/Count 1/Kids[3 0 R]>>", "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Annots[4 0 R]>>",
             "<</Subtype/Widget/Rect[0 0 12 12]/T(box)/FT/Btn/AS/Off/AP<</N<</Yes 5 0 R>>>>>>",
             PdfStreamText("BT " + font + " 12 Tf (4) Tj ET",
                           "/Subtype/Form/BBox[0 0 12 12]/Resources<</Font<</ZaDb<</Type/Font/Subtype/Type1"
                           "/BaseFont/ZapfDingbats>>>>>>")}));
        ASSERT_TRUE(pdfSetCheckBoxState(form.document, form.Field(u"box"), -1));
        SavedFile saved(form.Bytes());
        const std::string mark = saved.Data("page 1/Annots/0/AP/N/Yes");
        EXPECT_NE(mark.find(font == "/" ? " l\nS" : "(4) Tj"), std::string::npos) << mark;
    }
}

// Some programs don't follow a reference to a table of appearances, and show no tick.
TEST(Forms, HaveTheirTablesOfAppearancesInTheFields) {
    const Filled form(
        SmallPdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]>>>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                  "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Annots[4 0 R]>>",
                  "<</Subtype/Widget/Rect[0 0 12 12]/T(box)/FT/Btn/AS/Off/AP<</N 5 0 R/D 6 0 R>>>>", "<</Yes 6 0 R>>",
                  PdfStreamText("0 0 9 9 re f", "/Subtype/Form/BBox[0 0 12 12]")}));
    ASSERT_TRUE(pdfSetCheckBoxState(form.document, form.Field(u"box"), -1));
    SavedFile saved(form.Bytes());
    const IPtr<IPdfDict> looks = AsDict(saved.At("page 1/Annots/0/AP"));
    ASSERT_TRUE(looks);
    // The source refers to the table as object 5. RefObjNum gives 0 for a value that is not a
    // reference, so the table now has to stand in the field itself.
    EXPECT_EQ(RefObjNum(looks->Get("N")), 0);
    // The look of the state must still be the original stream, not a new drawing.
    EXPECT_EQ(saved.Data("page 1/Annots/0/AP/N/Yes"), "0 0 9 9 re f");
    EXPECT_NE(RefObjNum(looks->Get("D")), 0) << "a stream has to be an object";
}

TEST(Forms, GoBackToTheirDefaults) {
    const Filled form;
    form.FillAll();
    // FillAll chose the second button, which is also the default. Choosing the first makes sure
    // that the reset has something to change.
    pdfSetCheckBoxState(form.document, form.Info(u"radio", 0).number, -1);
    for (const int32_t field : pdfGetFieldNumbers(form.document)) EXPECT_TRUE(pdfResetField(form.document, field));
    // The town returns to the euro sign. The pin and the box have no default, so one becomes empty
    // and the other Off.
    EXPECT_EQ(form.Info(u"person.town").value + form.Info(u"pin").value + form.Info(u"box").value, u"\u20ACOff");
    EXPECT_TRUE(form.Info(u"radio", 1).isOn);
    // The default of the list is "a" and "c", the options 0 and 2.
    const std::vector<TFieldOption> options = pdfGetFieldOptions(form.document, form.Field(u"list"));
    EXPECT_TRUE(options.at(0).isSelected && !options.at(1).isSelected && options.at(2).isSelected);
}

TEST(Forms, LoseAFieldAndGetItBack) {
    const Filled form;
    const std::string before = Objects(form.Bytes());
    const int32_t town = form.Field(u"person.town");
    ASSERT_TRUE(pdfDeleteField(form.document, town));
    // The number of a deleted field accepts no value, but it is still what the restore below
    // needs.
    EXPECT_FALSE(pdfSetFieldValue(form.document, town, u"x"));
    EXPECT_EQ(pdfFieldCount(form.document), 4);
    SavedFile saved(form.Bytes());
    // The parent "person" has no fields left and goes too, and both widgets leave the page. The
    // pin is therefore first in the form and on the page.
    EXPECT_EQ(saved.Text("AcroForm/Fields/0/T") + saved.Text("page 1/Annots/0/T"), "(pin)(pin)");
    ASSERT_TRUE(pdfRestoreField(form.document, town));
    EXPECT_EQ(Objects(form.Bytes()), before);
}

TEST(Forms, GetNewFieldsOfEveryKind) {
    const Filled form;
    EXPECT_EQ(pdfCreateFormField(form.document, "b", u"", -1, 0, 0, 50, 20), 0) << "no page is open";
    EditPage(form.document, 2);
    // With a page open the result for a button only 3 units high is -1, which differs from the 0
    // for a closed page.
    EXPECT_EQ(pdfCreateFormField(form.document, "b", u"", -1, 0, 0, 50, 3), -1);
    // The name is taken by the password, so the button is created as pin_1.
    const int32_t button = pdfCreateFormField(form.document, "pin", u"Go", -1, 10, 10, 50, 20);
    const char bitmap[] = "GIF89a\1\0\1\0\x80\0\0\xFF\0\0\0\0\0,\0\0\0\0\1\0\1\0\0\2\2D\1\0;";
    // Data that is no image is refused, and the button can still get its picture afterwards.
    EXPECT_FALSE(SetButtonImage(form.document, button, kButtonIconNormal, nullptr, "nothing", 7));
    EXPECT_TRUE(SetButtonImage(form.document, button, kButtonIconNormal, nullptr, bitmap, sizeof bitmap));
    const int32_t signature = pdfAddSignatureField(form.document, "Signature1", 0, 10, 50, 90, 30);
    // Page 2 is turned by 90 degrees. To stand upright, the appearance swaps its sides, so the
    // height of 30 becomes its width. The call opens a template that has to be ended before other
    // work on the page.
    EXPECT_EQ(pdfTemplateWidth(form.document, pdfBeginFieldAppearance(form.document, signature)), 30) << "upright";
    pdfEndTemplate(form.document);
    TTavroPdfDoc& doc = *DocFromHandle(form.document);
    // Four fields ask for the same name and have to become new, new_1, new_2 and new_3. The letter
    // is outside Latin-1, so it also tests how states and options are stored.
    for (const TFieldType type : {kFieldCheckBox, kFieldComboBox, kFieldListBox, kFieldText}) {
        const int32_t field =
            AddField(doc, {type, u"new", 0, 0, u"\u0416", {{u"\u0416", u""}}}, *doc.PageAt(1), {0, 0, 40, 20});
        EXPECT_TRUE(pdfSetFieldValue(form.document, field, u"\u0416"));
    }
    // For radio buttons an equal name means the same group: the second call adds a button instead
    // of a field called group_1.
    for (const char16_t* state : {u"x", u"y"}) {
        AddField(doc, {kFieldRadioButton, u"group", 0, 0, state, {}}, *doc.PageAt(1), {0, 0, 9, 9});
    }
    EXPECT_TRUE(pdfSetFieldValue(form.document, form.Field(u"group"), u"y"));
    pdfCloseOpenPage(form.document);

    const std::string bytes = form.Bytes();
    const Filled again(bytes);
    for (const char16_t* name : {u"new", u"new_1", u"new_2", u"new_3"}) EXPECT_EQ(again.Info(name).value, u"\u0416");
    // The call took a corner and a size, but the rectangle holds two corners: 10 + 50 is 60 and 10
    // + 20 is 30.
    EXPECT_EQ(again.Info(u"pin_1").rect, (Rect{10, 10, 60, 30}));
    EXPECT_EQ(again.Info(u"Signature1").type, kFieldSignature);
    EXPECT_TRUE(again.Info(u"group", 1).isOn);
    SavedFile saved(bytes);
    // 3 is 1 + 2, the PDF flags for a form that has signature fields and a file that is to be
    // changed by appending.
    EXPECT_EQ(saved.Text("AcroForm/SigFlags"), "3");
    // The icon must be stored once and shared by the button's settings and its appearance.
    EXPECT_TRUE(saved.IsSame("page 2/Annots/2/MK/I", "page 2/Annots/2/AP/N/Resources/XObject/Icon"));
    EXPECT_EQ(saved.Text("page 2/Annots/3/AP/N/Resources/Font/Helv/BaseFont"), "/Helvetica");
}

TEST(FormData, FillsTheFieldsThatItNames) {
    const Filled form;
    // Object 2 lists itself as its kid, so the reader has to stop at a loop. "Alpha" is a label
    // and has to be turned into the value "a". The later Off must not clear the radio buttons, a
    // string has to do for the name of the box's state, "town" without its parent names no field,
    // and the pin without a value keeps its old one.
    ASSERT_TRUE(
        form.Import("<</T(person)/Kids[2 0 R]>> <</T(list)/V[(c)(Alpha)]>> <</T(radio)/V/m#E4>> "
                    "<</T(radio)/V/Off>> <</T(box)/V(Yes)>> <</T(town)/V(wrong)>> <</T(pin)>>",
                    "2 0 obj <</T(town)/V 3 0 R/Kids[2 0 R]>> endobj 3 0 obj <FEFF0416> endobj\n"));
    EXPECT_EQ(form.Info(u"person.town").value + form.Info(u"list").value + form.Info(u"pin").value, u"\u0416aold");
    EXPECT_TRUE(form.Info(u"radio", 1).isOn && form.Info(u"box").isOn);
}

TEST(FormData, IsReadInTheEncodingThatItNames) {
    const Filled form;
    TTavroPdfDoc& doc = *DocFromHandle(form.document);
    // Bytes that are not valid UTF-8 are still read, one letter per byte. A byte order mark
    // outweighs the named encoding. In the last case the language code between the two escape
    // characters is not part of the text; the lengths are given because these strings contain zero
    // bytes.
    const struct {
        std::string encoding, bytes;
        std::u16string text;
    } cases[] = {
        {"/Encoding/utf_8", "M\xC3\xBCller \xE2\x82\xAC", u"M\u00FCller \u20AC"},
        {"/Encoding/utf_8", "M\xFCller", u"M\u00FCller"},
        {"/Encoding/Shift-JIS", "\x93\xFA\x96\x7B", u"\u65E5\u672C"},
        {"/Encoding/Shift_JIS", "\x93\xFA\x96\x7B", u"\u65E5\u672C"},
        {"/Encoding/ISO-8859-2", "\xA3\xF3", u"\u0141\u00F3"},
        {"/Encoding/PDFDocEncoding", "\xA0", u"\u20AC"},
        {"/Encoding/GBK", "\xD6\xD0", u"\u4E2D"},
        {"/Encoding/utf_8", std::string("\xFE\xFF\x04\x16", 4), u"\u0416"},
        {"", "\xFC", u"\u00FC"},
        {"",
         std::string("\xFE\xFF\0\x1B"
                     "deDE\0\x1B\0H\0i",
                     14),
         u"Hi"},
    };
    for (const auto& c : cases) {
        ASSERT_TRUE(ImportFormData(doc, "%FDF-1.2\n1 0 obj <</FDF<<" + c.encoding + "/Fields[<</T(pin)/V(" + c.bytes +
                                            ")>>]>>>> endobj\ntrailer <</Root 1 0 R>>\n%%EOF"));
        EXPECT_EQ(form.Info(u"pin").value, c.text) << c.encoding;
    }
}

TEST(FormData, LeavesAloneWhatAFieldDoesNotOffer) {
    const Filled form;
    // The fields start with known values, so a refused one that cleared its field would be
    // noticed.
    form.FillAll();
    const std::string fdf =
        "%FDF-1.2\n1 0 obj <</FDF<</Fields[<</T(list)/V(Plum)>><</T(radio)/V/maybe>><</T(box)/V/Yes>><</T(else)/V(x)>>"
        "<</T(other)/V/Off>>]>>>> endobj\ntrailer <</Root 1 0 R>>\n%%EOF";
    TImportedData data;
    ASSERT_TRUE(ImportFormData(*DocFromHandle(form.document), fdf, &data));
    using Values = std::vector<std::pair<std::u16string, std::u16string>>;
    // A known field with a value that it doesn't offer is reported as refused, a name that the
    // form lacks as unknown. The Off for "other" is in neither list, since it carries no data.
    EXPECT_EQ(data.refused, (Values{{u"list", u"Plum"}, {u"radio", u"maybe"}}));
    EXPECT_EQ(data.unknown, (Values{{u"else", u"x"}}));
    // Just the box takes its value, even though it was on already.
    EXPECT_EQ(data.fieldCount, 1);
    EXPECT_TRUE(form.Info(u"radio", 1).isOn);
    EXPECT_EQ(form.Info(u"list").value, u"b");
}

TEST(FormData, ThatIsBrokenChangesNothing) {
    const Filled form;
    TTavroPdfDoc& doc = *DocFromHandle(form.document);
    // The first name is no encoding, and the bytes don't fit the second. Unlike with utf_8, there
    // is no other way to read them.
    for (const std::string encoding : {"Klingon", "Shift_JIS"}) {
        EXPECT_FALSE(
            ImportFormData(doc, "%FDF-1.2\n1 0 obj <</FDF<</Encoding/" + encoding +
                                    "/Fields[<</T(pin)/V(\xFF\xFF\x81)>>]>>>> endobj\ntrailer <</Root 1 0 R>>"));
    }
    EXPECT_FALSE(ImportFormData(doc, "%FDF-1.2\n1 0 obj <</FDF<</Fields[<</T(pin)/V(cut"));
    // A whole PDF with a form is not form data, even though it has fields.
    EXPECT_FALSE(ImportFormData(doc, Form()));
    EXPECT_FALSE(ImportFDF(form.document, u"/no/such/file"));
    std::string references;
    // Each reference is short, but it stands for a string of 1 << 20 bytes. Written out, 1000 of
    // them would need about a gigabyte, so the value has to be refused.
    for (int i = 0; i < 1000; ++i) references += "2 0 R ";
    EXPECT_FALSE(
        form.Import("<</T(pin)/V[" + references + "]>>", "2 0 obj (" + std::string(1 << 20, 'x') + ") endobj "));
    // One check after all the failures: none of them may have marked the form as changed.
    EXPECT_FALSE(doc.forms->valuesChanged);
}

}  // namespace
}  // namespace tavro
