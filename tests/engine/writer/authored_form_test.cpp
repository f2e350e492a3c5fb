/*
 * Builds forms through the engine and judges them by the bytes that come out of a save. A test
 * fills a document with fields, groups or XFA packets, saves it, and follows paths such as
 * AcroForm/Fields/0 through the result with SavedFile. Where the reader's view matters, the same
 * bytes are loaded again and queried by full field name. Several tests then edit the document that
 * is still in memory and save once more, so the order of edits and saves is part of what they
 * check.
 */
#include "complete_pdf.h"
#include "engine/annots/fields/field_creation.h"
#include "engine/document/fields.h"
#include "small_pdf.h"

namespace tavro {
namespace {

constexpr Rect kBox{10, 10, 110, 30};

TNewField Named(TFieldType type, const char16_t* name, const char16_t* onState = u"") {
    return {type, name, 0, 0, onState, {}};
}

// Uses EXPECT because gtest's fatal ASSERT macros work only in functions that return void. A
// missing field is reported and the calling test goes on.
TFieldInfo InfoOf(Handle document, const char16_t* name) {
    TFieldInfo info;
    EXPECT_TRUE(pdfGetFieldInfo(document, pdfFindField(document, name), &info));
    return info;
}

TEST(AuthoredFields, OfEveryKindShowOneValueInAllTheirWidgets) {
    for (const TFieldType type : {kFieldPushButton, kFieldCheckBox, kFieldRadioButton, kFieldComboBox, kFieldListBox,
                                  kFieldText, kFieldSignature}) {
        SCOPED_TRACE(type);
        const bool hasStates = type == kFieldCheckBox || type == kFieldRadioButton;
        const bool hasValue = type != kFieldPushButton && type != kFieldSignature;
        AuthoredPdf doc(2);
        TNewField field = Named(type, u"f");
        if (type == kFieldComboBox || type == kFieldListBox) field.options = {{u"Ulm", u""}};
        const int32_t group = AddFieldGroup(doc, field);
        const int32_t first = AddWidget(doc, group, *doc.PageAt(0), kBox, u"Ulm");
        // The value is set while the field has one widget, so the widget added next must take it
        // over. Push buttons and signatures hold no value, and the call has to return 0 for them.
        EXPECT_EQ(pdfSetFieldValue(&doc, first, u"Ulm") != 0, hasValue);
        // The second radio button has a different on state, so the value Ulm leaves it /Off. The
        // second check box shares the state Ulm and must be on as well.
        AddWidget(doc, group, *doc.PageAt(1), kBox, type == kFieldRadioButton ? u"Bonn" : u"Ulm");

        const std::string bytes = doc.Bytes();
        SavedFile file(bytes);
        // Both texts must be empty: the form has one root field, and the widget on page 2 has no
        // name of its own, which would make it a separate field.
        EXPECT_EQ(file.Text("AcroForm/Fields/1") + file.Text("page 2/Annots/0/T"), "");
        EXPECT_TRUE(file.IsSame("AcroForm/Fields/0/Kids/1", "page 2/Annots/0"));
        EXPECT_TRUE(file.IsSame("page 1/Annots/0/Parent", "AcroForm/Fields/0"));
        if (hasStates) {
            EXPECT_EQ(file.Text("page 2/Annots/0/AS"), type == kFieldCheckBox ? "/Ulm" : "/Off");
        } else if (hasValue) {
            // 556C6D is Ulm in hexadecimal character codes, so the value was really drawn into the
            // second widget's appearance.
            EXPECT_NE(file.Data("page 2/Annots/0/AP/N").find("<556C6D>"), std::string::npos);
        }
        const TFieldInfo info = InfoOf(OpenedPdf(bytes).document, u"f");
        EXPECT_EQ(std::tuple(info.type, info.kids.size(), info.value), std::tuple(type, 2u, hasValue ? u"Ulm" : u""));
    }
}

TEST(AuthoredFields, StandInsideGroupsAndGoWithTheirPages) {
    AuthoredPdf doc(2);
    const int32_t person = AddFieldGroup(doc, Named(kFieldOther, u"person"));
    const int32_t address = AddFieldGroup(doc, Named(kFieldOther, u"address"), person);
    // A pure group cannot carry a widget, and 77 in the next call is no existing parent. Both
    // calls return 0 and add nothing, as the list of names below confirms.
    EXPECT_EQ(AddWidget(doc, address, *doc.PageAt(0), kBox), 0);
    EXPECT_EQ(AddField(doc, Named(kFieldText, u"lost"), *doc.PageAt(0), kBox, 77), 0);
    AddField(doc, Named(kFieldText, u"town"), *doc.PageAt(0), kBox);
    // The same name twice under one parent makes two text fields, the second renamed to town_1.
    // The town at the root does not clash, because its full name differs.
    for (int i = 0; i < 2; ++i) AddField(doc, Named(kFieldText, u"town"), *doc.PageAt(1), kBox, address);
    // Radio buttons of one name are joined instead: states a and b become two widgets of the
    // single field person.title.
    for (const char16_t* state : {u"a", u"b"}) {
        AddField(doc, Named(kFieldRadioButton, u"title", state), *doc.PageAt(0), kBox, person);
    }

    const OpenedPdf again(doc.Bytes());
    std::u16string names;
    for (const int32_t field : pdfGetFieldNumbers(again.document)) {
        names += FullFieldName(*DocFromHandle(again.document), *FindFieldEntry(*DocFromHandle(again.document), field));
        names += u' ';
    }
    EXPECT_EQ(names, u"town person.title person.address.town person.address.town_1 ");
    EXPECT_EQ(FieldCount(doc), 4);

    // Page 2 held both fields of person.address. With them gone the empty group is not written
    // either, so person keeps title as its sole kid.
    pdfDeletePage(&doc, 2);
    SavedFile file(doc.Bytes());
    ExpectEntries(file, {{"AcroForm/Fields/0/Kids/0/T", "(title)"}, {"AcroForm/Fields/0/Kids/1", ""}});
}

TEST(AuthoredFields, ThatGetKidsKeepTheirWidgetValueAndHistory) {
    AuthoredPdf doc;
    TTavroPdfPage& page = *doc.PageAt(0);
    const int32_t outer = AddField(doc, {kFieldText, u"a", kFieldFlagMultiline, 0, {}, {}}, page, kBox);
    pdfBeginFieldChanges(&doc);
    pdfSetFieldValue(&doc, outer, u"Ulm");
    const int32_t step = pdfEndFieldChanges(&doc);
    // The text field a already has a widget and now becomes a parent too. Its widget must move to
    // a kid of its own, since a widget annotation cannot also hold the child fields.
    const int32_t inner = AddField(doc, Named(kFieldText, u"b"), page, kBox, outer);
    AddField(doc, Named(kFieldCheckBox, u"c"), page, kBox, inner);

    const std::string bytes = doc.Bytes();
    SavedFile file(bytes);
    EXPECT_TRUE(file.IsSame("AcroForm/Fields/0/Kids/0", "page 1/Annots/0"));
    EXPECT_TRUE(file.IsSame("AcroForm/Fields/0/Kids/1/Kids/1", "page 1/Annots/2"));
    ExpectEntries(file, {{"AcroForm/Fields/1", ""}, {"AcroForm/Fields/0/Kids/2", ""}, {"page 1/Annots/0/Kids", ""}});
    const OpenedPdf again(bytes);
    EXPECT_EQ(InfoOf(again.document, u"a").value, u"Ulm");
    const TFieldInfo kid = InfoOf(again.document, u"a.b");
    // Values and flags are inheritable in PDF, so a's text and its multiline flag must not show up
    // in b.
    EXPECT_EQ(std::tuple(kid.value, kid.flags), std::tuple(u"", 0));
    EXPECT_EQ(InfoOf(again.document, u"a.b.c").type, kFieldCheckBox);

    // The step was recorded before a had kids, yet undoing it must still find the widget and clear
    // the text from its appearance.
    ASSERT_TRUE(pdfUndoFieldChanges(&doc, step));
    SavedFile undone(doc.Bytes());
    ExpectEntries(undone, {{"AcroForm/Fields/0/V", ""}, {"AcroForm/Fields/0/AP", ""}, {"AcroForm/Fields/0/T", "(a)"}});
    EXPECT_EQ(undone.Data("page 1/Annots/0/AP/N").find("<556C6D>"), std::string::npos);
}

TEST(XfaPackets, MakeAFormByThemselves) {
    AuthoredPdf doc;
    SetXfaPacket(doc, {"template", "old"});
    SetXfaPacket(doc, {"datasets", "<data/>"});
    // Setting template again replaces its content and keeps its place. The array alternates names
    // and streams, so the names stand at 0 and 2 and nothing follows at 4.
    SetXfaPacket(doc, {"template", "<template/>"});
    SavedFile file(doc.Bytes());
    ExpectEntries(file, {{"AcroForm/Fields", "[]"},
                         {"AcroForm/DR", ""},
                         {"AcroForm/XFA/0", "(template)"},
                         {"AcroForm/XFA/2", "(datasets)"},
                         {"AcroForm/XFA/4", ""}});
    EXPECT_EQ(file.StoredData("AcroForm/XFA/1") + file.StoredData("AcroForm/XFA/3"), "<template/><data/>");
}

TEST(XfaPackets, ReplaceThoseOfTheFileAndHoldUntilAValueChanges) {
    const CompletePdf opened(
        SmallPdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]/XFA 5 0 R>>>>",
                  "<</Type/Pages/Count 1/Kids[3 0 R]>>", "<</Type/Page/Parent 2 0 R/Annots[4 0 R]>>",
                  "<</Subtype/Widget/FT/Tx/T(a)/Rect[0 0 90 20]>>", PdfStreamText("<stale/>")}));
    TTavroPdfDoc& doc = *DocFromHandle(opened.document);
    const int32_t field = pdfFindField(&doc, u"a");
    pdfSetFieldValue(&doc, field, u"one");
    // The file's single XFA stream gives way to a list of packets. The value was set before the
    // packet, so the packet stays; the change to "two" further down comes after it and drops the
    // whole XFA entry.
    SetXfaPacket(doc, {"datasets", "<one/>"});
    const std::string bytes = *SaveCopyToMemory(doc, {});
    EXPECT_EQ(SavedFile(bytes).Data("AcroForm/XFA/1"), "<one/>");
    EXPECT_EQ(bytes.find("<stale/>"), std::string::npos);
    pdfSetFieldValue(&doc, field, u"two");
    EXPECT_EQ(SavedFile(*SaveCopyToMemory(doc, {})).Text("AcroForm/XFA"), "");
}

}  // namespace
}  // namespace tavro
