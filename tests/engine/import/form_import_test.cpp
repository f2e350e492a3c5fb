/*
 * Builds small PDFs in memory, opens them and compares the tree of form fields that import makes:
 * full names, kids, inherited values, calculation order. Several tests then delete or restore
 * pages and fields, or open a second file, because the tree has to follow each change. Object
 * numbers in the strings are positions in the list handed to SmallPdf, counted from 1, so an
 * inserted object shifts the references after it.
 */
#include "engine/annots/fields/field_creation.h"
#include "engine/annots/fields/tab_order.h"
#include "engine/document/annotations.h"
#include "engine/document/fields.h"
#include "engine/document/objects.h"
#include "engine/document/records/action_records.h"
#include "engine/document/records/catalog_records.h"
#include "opened_document.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// A radio button group with one button on each of two pages, a text field two levels deep that inherits its type, a
// field that shows nowhere, and a top-level text field.
std::string Form(const std::string& name = "name") {
    // The group's kids are [6 7], but page 1 shows object 7 and page 2 shows object 6, so the two
    // orders differ. Object 10 has no /FT and gets its type from object 8 by way of object 9.
    // Object 12 stands in /Fields but in no /Annots.
    return SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[5 0 R 8 0 R 12 0 R 11 0 R]/CO[11 0 R 10 0 R]"
         "/DA(/F1 0 Tf)/DR<</Font<</F1<</Subtype/Type1/BaseFont/Courier>>>>>>>>>>",
         "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Annots[7 0 R 10 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Annots[6 0 R 11 0 R]>>",
         "<</FT/Btn/Ff 49152/T(choice)/V/b/Opt[(first)(second)]/Kids[6 0 R 7 0 R]>>",
         "<</Subtype/Widget/Parent 5 0 R/Rect[0 0 1 1]/AS/Off>>", "<</Subtype/Widget/Parent 5 0 R/Rect[0 0 1 1]/AS/b>>",
         "<</T(person)/FT/Tx/Kids[9 0 R]>>", "<</T(address)/Parent 8 0 R/Kids[10 0 R]>>",
         "<</Subtype/Widget/Parent 9 0 R/T(town)/Rect[0 0 1 1]/AA<</V<</S/JavaScript/JS(check\\(\\))>>>>>>",
         "<</Subtype/Widget/FT/Tx/T(" + name + ")/Rect[0 0 1 1]/V(x)>>", "<</FT/Tx/T(hidden)/V(42)>>"});
}

// Sorted full names let a test compare a whole tree at once, without depending on the order of the
// handles.
std::vector<std::string> FieldNames(TTavroPdfDoc& doc) {
    std::vector<std::string> names;
    for (const int32_t handle : FieldHandles(doc)) {
        names.push_back(base::EncodeUtf8(FullFieldName(doc, *FindFieldEntry(doc, handle))));
    }
    std::sort(names.begin(), names.end());
    return names;
}

using Names = std::vector<std::string>;

TEST(FormImport, KeepsTheTreeOfFields) {
    OpenedDocument doc(Form());
    // The two buttons count as the one field choice, and person and address show up just as parts
    // of the name of town, which makes four.
    EXPECT_EQ(FieldNames(doc), (Names{"choice", "hidden", "name", "person.address.town"}));
    EXPECT_EQ(FieldCount(doc), 4);

    const int32_t town = FindFieldByName(doc, "town"), choice = FindFieldByName(doc, "choice");
    EXPECT_EQ(FindFieldByName(doc, "person.address.town"), town);
    EXPECT_EQ(FindFieldByName(doc, "other.town"), 0);
    EXPECT_EQ(GetNameStr(GetInheritedFieldValue(doc, town, "FT")), "Tx");
    EXPECT_EQ(GetNameStr(GetInheritedFieldValue(doc, FindFieldEntry(doc, choice)->KidHandles.at(0), "V")), "b");
    EXPECT_EQ(doc.forms->CalculationOrder, (std::vector<int32_t>{FindFieldByName(doc, "name"), town}));
    ASSERT_EQ(doc.forms->defaults.fonts->Count(), 1u);
    EXPECT_EQ(doc.forms->defaults.fonts->KeyAt(0), "F1");

    ASSERT_EQ(doc.actions->links.size(), 1u);
    EXPECT_EQ(doc.actions->links[0].ownerId, town);
    EXPECT_EQ(doc.actions->links[0].event, kEventValidate);
    EXPECT_EQ(doc.actions->actions[0].text1, "check()");
}

// The buttons of a group belong to its options by their order in the file, not by the order of pages.
TEST(FormImport, KidsOfAFieldStayInOrderAndGoWithTheirPages) {
    // Reads the kids from the dictionaries that PruneFields puts into saved, not from KidHandles.
    // Each reference is matched by object number with an imported annotation, whose /AS stands for
    // it in the result; a kid without such an annotation adds nothing.
    const auto kidsOf = [](TTavroPdfDoc& doc, const char* name) {
        ObjectChanges saved;
        PruneFields(doc, PageChoice(doc.PageCount()), saved);
        std::string marks;
        const FormFieldEntry* field = FindFieldEntry(doc, FindFieldByName(doc, name));
        const IPtr<IPdfArray> kids =
            field ? AsArray(AsDict(saved.at(field->SourceObjectNumber))->Get("Kids")) : IPtr<IPdfArray>();
        for (uint32_t i = 0; kids && i < kids->Size(); ++i) {
            for (const AnnotRecord& annot : *doc.annots) {
                if (annot.object == RefObjNum(kids->Get(i))) marks += GetNameStr(annot.dict->Get("AS")) + " ";
            }
        }
        return marks;
    };
    OpenedDocument doc(Form());
    // Annotations are imported lazily, and kidsOf recognises a kid by its record in doc.annots.
    ProcessPendingPages(doc);
    // Object 6 (Off) comes before object 7 (b); in page order this would be "b Off ".
    EXPECT_EQ(kidsOf(doc, "choice"), "Off b ");
    DeletePage(doc, 1);
    EXPECT_EQ(kidsOf(doc, "choice"), "Off ");
    // Page 1 takes town and the button b with it. The field hidden stays, since it had no page to
    // lose.
    EXPECT_EQ(FieldNames(doc), (Names{"choice", "hidden", "name"}));
    EXPECT_EQ(FieldCount(doc), 3);

    // Fields come back with their page.
    ImportPage(doc, 1);
    EXPECT_EQ(FieldNames(doc), (Names{"choice", "hidden", "name", "person.address.town"}));
    EXPECT_EQ(kidsOf(doc, "choice"), "Off b ");
    EXPECT_EQ(GetNameStr(GetInheritedFieldValue(doc, FindFieldByName(doc, "town"), "FT")), "Tx");
    EXPECT_EQ(FieldCount(doc), 4);
}

TEST(FormImport, DeletionsOfAGroupAndOfItsButtonAreTakenBackOneByOne) {
    OpenedDocument doc(Form());
    const int32_t group = FindFieldByName(doc, "choice");
    const std::vector<int32_t> buttons = FindFieldEntry(doc, group)->KidHandles;
    // The button goes first and on its own, then the group with the button that is left.
    ASSERT_TRUE(DeleteField(doc, buttons[0]) && DeleteField(doc, group));
    EXPECT_FALSE(DeleteField(doc, buttons[1]));
    // A button cannot come back while its group is gone, whether it was deleted by itself or with
    // the group.
    EXPECT_FALSE(RestoreField(doc, buttons[0]));
    EXPECT_FALSE(RestoreField(doc, buttons[1]));
    EXPECT_EQ(FieldCount(doc), 3);

    ASSERT_TRUE(RestoreField(doc, group));
    // Restoring the group brings back what went with it, which is buttons[1]; buttons[0] was
    // deleted earlier and needs a call of its own.
    EXPECT_FALSE(FindFieldEntry(doc, buttons[0]));
    EXPECT_TRUE(FindFieldEntry(doc, buttons[1]));
    EXPECT_TRUE(RestoreField(doc, buttons[0]));
    EXPECT_EQ(PageOfField(doc, *FindFieldEntry(doc, buttons[0])), 0);
}

TEST(FormImport, OnlyFieldsOfDifferentFilesGetDifferentNames) {
    OpenedDocument doc(Form("unlike"));
    ProcessPendingPages(doc);
    Open(doc, Form("name"));
    // A clash puts the whole second form below Form2: even name, which the first file lacks, gets
    // the prefix. The fields of the first file keep their names.
    EXPECT_EQ(FieldNames(doc), (Names{"Form2.choice", "Form2.hidden", "Form2.name", "Form2.person.address.town",
                                      "choice", "hidden", "person.address.town", "unlike"}));
}

TEST(FormImport, TheFieldAboveAnInsertedFormHasANameOfItsOwn) {
    const auto form = [](const std::string& first, const std::string& second) {
        return SmallPdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R 5 0 R]>>>>",
                         "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Annots[4 0 R 5 0 R]>>",
                         "<</Subtype/Widget/FT/Tx/Rect[0 0 1 1]/T(" + first + ")>>",
                         "<</Subtype/Widget/FT/Tx/Rect[2 2 3 3]/T(" + second + ")>>"});
    };
    OpenedDocument doc(form("a", "Form2"));
    ProcessPendingPages(doc);
    Open(doc, form("a", "Form3"));
    // The shared name a forces a parent. Form2 is taken by the first file and Form3 by a field of
    // the second itself, so the parent becomes Form4.
    EXPECT_EQ(FieldNames(doc), (Names{"Form2", "Form4.Form3", "Form4.a", "a"}));

    // The name of a deleted field that was made here is free.
    TNewField made;
    made.name = u"c";
    ASSERT_TRUE(DeleteField(doc, AddFieldGroup(doc, made)));
    Open(doc, form("c", "d"));
    // The group c was deleted, so neither c nor d clashes and the third form comes in without a
    // prefix.
    EXPECT_EQ(FieldNames(doc), (Names{"Form2", "Form4.Form3", "Form4.a", "a", "c", "d"}));
}

TEST(FormImport, AListOfKidsHasOneParent) {
    OpenedDocument doc(SmallPdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R 5 0 R]>>>>",
                                 "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                                 "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Annots[7 0 R 8 0 R]>>",
                                 "<</FT/Tx/T(a)/Kids 6 0 R>>", "<</FT/Tx/T(b)/Kids 6 0 R>>", "[7 0 R 8 0 R]",
                                 "<</Subtype/Widget/Parent 4 0 R>>", "<</Subtype/Widget/Parent 5 0 R>>"}));
    EXPECT_EQ(FieldNames(doc), (Names{"a", "b"}));
    // Both fields point to the list in object 6. The first in /Fields keeps it and b loses its
    // /Kids, though b is still a field; otherwise both would claim widgets 7 and 8.
    EXPECT_TRUE(FindFieldEntry(doc, FindFieldByName(doc, "a"))->FieldDict->Has("Kids"));
    EXPECT_FALSE(FindFieldEntry(doc, FindFieldByName(doc, "b"))->FieldDict->Has("Kids"));
}

TEST(FormImport, AParentThatStandsInItsWidgetBecomesOneWithIt) {
    OpenedDocument doc(SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                                 "<</Type/Page/Annots[<</Subtype/Widget/Q 1/Parent<</FT/Tx/T(name)/V(x)/Q 2>>>>]>>"}));
    const int32_t field = FindFieldByName(doc, "name");
    EXPECT_EQ(GetStringBytes(GetInheritedFieldValue(doc, field, "V")), "x");
    // Where widget and parent both have a key the widget's wins: /Q is 1, not 2.
    EXPECT_EQ(GetIntOr(GetInheritedFieldValue(doc, field, "Q"), 0), 1);
}

TEST(FormImport, FindsTheWayUpThatAFileLeavesOut) {
    // The widgets have no /Parent, so the link upwards has to come from the /Kids of object 4.
    // Their repeated /T must not lead to choice.choice.
    OpenedDocument doc(
        SmallPdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]>>>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                  "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Annots[5 0 R 6 0 R]>>",
                  "<</FT/Btn/T(choice)/V/b/Kids[5 0 R 6 0 R]>>", "<</Subtype/Widget/FT/Btn/T(choice)/AS/Off>>",
                  "<</Subtype/Widget/FT/Btn/T(choice)/AS/b>>"}));
    EXPECT_EQ(FieldNames(doc), Names{"choice"});
    const FormFieldEntry& field = *FindFieldEntry(doc, FindFieldByName(doc, "choice"));
    ASSERT_EQ(field.KidHandles.size(), 2u);
    EXPECT_EQ(GetNameStr(GetInheritedFieldValue(doc, field.KidHandles[0], "V")), "b");
}

// The structure comes into the document with the rest of the catalogue.
TEST(FormImport, TabFollowsTheStructureFromTheStart) {
    // /Annots has last before first while the structure tree refers to object 5 and then to 4, so
    // the two orders can be told apart; /Tabs/S asks for that of the structure.
    OpenedDocument doc(SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R 5 0 R]>>/StructTreeRoot 6 0 R>>",
         "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Tabs/S/Annots[4 0 R 5 0 R]>>",
         "<</Subtype/Widget/FT/Tx/T(last)/Rect[0 0 1 1]>>", "<</Subtype/Widget/FT/Tx/T(first)/Rect[0 0 1 1]>>",
         "<</Type/StructTreeRoot/K<</S/Form/P 6 0 R/K[<</Type/OBJR/Obj 5 0 R>><</Type/OBJR/Obj 4 0 R>>]>>>>"}));
    ProcessPendingPages(doc);
    const std::vector<int32_t> order = {FindFieldByName(doc, "first"), FindFieldByName(doc, "last")};
    EXPECT_EQ(WidgetsInTabOrder(doc, 0), order);
    ImportCatalog(doc);
    EXPECT_NE(doc.catalog->structTreeRoot, 0);
    EXPECT_EQ(WidgetsInTabOrder(doc, 0), order);
}

}  // namespace
}  // namespace tavro
