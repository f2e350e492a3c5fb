/*
 * Fills the engine's record structures directly, saves, and compares the dictionaries that the
 * writer makes from them. The records refer to pages, fields, layers and annotations by number or
 * handle, so much of the checking concerns references: they must follow pages that move, vanish
 * with pages that are deleted, and be left out when they point to nothing. The tests start either
 * from an empty authored document or from the small file below, whose link, field and three pages
 * serve as targets.
 */
#include "complete_pdf.h"
#include "engine/document/catalog.h"
#include "engine/document/fields.h"
#include "engine/document/layers.h"
#include "engine/document/records/action_records.h"
#include "engine/document/records/authoring_records.h"
#include "small_pdf.h"

namespace tavro {
namespace {

// A link and a field with an action of its own on the first of three pages.
const std::string kFile = SmallPdf(
    {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[6 0 R]>>>>", "<</Type/Pages/Count 3/Kids[3 0 R 4 0 R 5 0 R]>>",
     "<</Type/Page/Parent 2 0 R/Annots[<</Subtype/Link/Rect[0 0 9 9]>>7 0 R]>>", "<</Type/Page/Parent 2 0 R>>",
     "<</Type/Page/Parent 2 0 R>>", "<</T(a)/Kids[7 0 R]>>",
     "<</Subtype/Widget/FT/Tx/T(b)/Parent 6 0 R/Rect[0 0 9 9]/AA<</K<</S/JavaScript/JS(old)>>>>>>"});

// Pending pages are processed first so that the annotation list is filled. The link comes first in
// the first page's Annots, hence index 0.
int32_t LinkHandle(TTavroPdfDoc& doc) {
    ProcessPendingPages(doc);
    return (*doc.annots)[0].handle;
}

TEST(Actions, EachTypeHasItsDictionary) {
    // Several rows hold odd input on purpose. Page 9 is beyond the three pages and leaves 0 in the
    // destination. The UTF-8 bytes C3 BC come out as the single byte FC. Movie operation 2.7 is
    // cut to 2, which is Pause in PDF's order Play, Stop, Pause, Resume; rounding would give
    // Resume.
    const struct {
        ActionRecord action;
        // The text that follows /S in the saved action. Empty means that no action may be written
        // at all.
        std::string_view entries;
    } cases[] = {
        {{kActionGoTo, 9, kFitXYZ, 1, 0, 0, 0, "", ""}, "/GoTo /D [0 /XYZ 1 0 0]"},
        {{kActionJavaScript, 0, 0, 0, 0, 0, 0, "x='\xC3\xBC'", ""}, "/JavaScript /JS (x='\xFC')"},
        {{kActionNamed, 0, 0, 0, 0, 0, 0, "Print", ""}, "/Named /N /Print"},
        {{kActionUri, 0, 0, 0, 0, 0, 0, "", ""}, "/URI /URI ()"},
        {{kActionGoToR, -1, kFitR, 1, 2, 3, 4, "b.pdf", ""}, "/GoToR /F (b.pdf) /D [0 /XYZ 1 2 3]"},
        {{kActionLaunch, 0, 0, 1, 0, 0, 0, "c", ""}, "/Launch /F (c) /NewWindow true"},
        {{kActionHide, 999, 0, 1, 0, 0, 0, "", ""}, "/Hide /H true /T (a.b)"},
        {{kActionSubmitForm, 4, 0, 0, 0, 0, 0, "u", ""},
         "/SubmitForm /F << /FS /URL /F (u) >> /Fields [(a.b)] /Flags 4"},
        {{kActionResetForm, 4, 0, 0, 0, 0, 0, "", ""}, "/ResetForm /Fields [(a.b)]"},
        {{kActionImportData, 0, 0, 1, 0, 0, 0, "d", ""}, "/ImportData /F (d)"},
        {{kActionOther, 0, 0, 0, 0, 0, 0, "", ""}, ""},
        {{kActionGoToE, 2, 0, 0, 0, 0, 0, "e", ""}, "/GoToE /T << /R /C /N (e) >> /D 2"},
        {{kActionSetOcgState, 0, 0, 0, 0, 0, 0, "", ""}, "/SetOCGState /State []"},
        {{kActionMovie, 0, 0, 2.7, 0, 0, 0, "", ""}, "/Movie /Operation /Pause"},
        {{kActionGoTo3DView, 0, 3, 0, 0, 0, 0, "m", ""}, "/GoTo3DView /TA (m) /V 3"},
    };
    for (const auto& c : cases) {
        // A fresh document for each case, so that the action pushed below is the one that the open
        // action refers to.
        const CompletePdf opened(kFile);
        TTavroPdfDoc& doc = *DocFromHandle(opened.document);
        const int32_t field = FindFieldByName(doc, "a.b");
        doc.actions->actions.push_back(c.action);
        // Field lists run parallel to the actions by index. Filling them all gives the Hide,
        // SubmitForm and ResetForm cases their target a.b.
        doc.actions->fieldLists.assign(doc.actions->actions.size(), {field});
        // Actions are referred to by a number counted from 1, so the size after push_back is the
        // number of the action just added.
        doc.actions->openAction = static_cast<int32_t>(doc.actions->actions.size());
        EXPECT_EQ(SavedFile(SavedFile::Save(opened.document)).Text("OpenAction"),
                  c.entries.empty() ? "" : "<< /Type /Action /S " + std::string(c.entries) + " >>");
    }
}

TEST(Actions, ReachTheirOwnersAndFollowTheirPages) {
    const CompletePdf opened(kFile);
    TTavroPdfDoc& doc = *DocFromHandle(opened.document);
    const int32_t field = FindFieldByName(doc, "a.b"), bookmark = AddBookmark(doc, u"x", 0, 1, true);
    doc.actions->actions.push_back({kActionGoTo, 3, kFitPage, 0, 0, 0, 0, "", ""});
    const auto action = static_cast<int32_t>(doc.actions->actions.size());
    // The link gets a format event as well, which belongs to form fields. It must not be written,
    // as the empty AA of the link shows below.
    for (const ActionLink& link : {ActionLink{kOwnerAnnotationToo, LinkHandle(doc), kEventActivate, action},
                                   {kOwnerAnnotation, LinkHandle(doc), kEventFormat, action},
                                   {kOwnerField, field, kEventFormat, action},
                                   {kOwnerPage, 2, kEventPageClosed, action},
                                   {kOwnerDocument, 0, kEventWillPrint, action},
                                   {kOwnerOutlineEntry, bookmark, 0, action}}) {
        doc.actions->links.push_back(link);
    }
    // The action's target moves from page 3 to page 2, and the page that owns the close event
    // moves from 2 to 3. Both the destination and the owner have to follow.
    MovePage(doc, 3, 2);
    SavedFile file(SavedFile::Save(opened.document));
    for (const std::string owner :
         {"page 1/Annots/0/A", "page 1/Annots/1/AA/F", "page 3/AA/C", "AA/WP", "Outlines/First/A"}) {
        EXPECT_TRUE(file.IsSame(owner + "/D/0", "page 2")) << owner;
    }
    // The field's own keystroke script from the file survives next to the format action added to
    // the same AA dictionary.
    ExpectEntries(file, {{"page 1/Annots/1/AA/K/JS", "(old)"}, {"page 1/Annots/0/AA", ""}});

    // Page 2 is now the target, so the actions leading there disappear from their owners, and a
    // dictionary left empty goes too.
    DeletePage(doc, 2);
    SavedFile without(SavedFile::Save(opened.document));
    ExpectEntries(without, {{"page 1/Annots/0/A", ""}, {"page 1/Annots/1/AA/F", ""}, {"AA", ""}});
}

TEST(Layers, AreWrittenWithOrderConfigurationsAndUsage) {
    AuthoredPdf doc;
    // Layers a to d get the indexes 0 to 3, and b alone starts switched off.
    for (const char* name : {"a", "b", "c", "d"}) AddLayer(doc, name, *name != 'b');
    LayerRecords& records = *doc.layers;
    records.layers[0].printState = 0;
    records.layers[0].usageEvents = 2;
    records.layers[0].userNames = {"me"};
    records.layers[1].locked = true;
    records.layers[3].listed = false;
    // The label is UTF-16 with a byte order mark and contains a zero byte. The explicit length 4
    // is needed, as the string would otherwise end before the G. The last entry is marked by its
    // final true and must not be written.
    records.order = {{std::string("\xFE\xFF\0G", 4), 0, -1}, {"", 2, 0}, {"", 0, 1}, {"", 1, 2}, {"gone", 3, -1, true}};
    // There is no layer 9. The first group shrinks to one member, and the second, left with none,
    // is not written.
    records.radioGroups = {{1, 9}, {9}};
    // The pair {0, 1} is a state per layer, not a list of indexes: b is expected as the first
    // entry of ON, not a.
    doc.authoring->layerConfigurations = {{"dark", "", 2, true, {0, 1}, {}, {}}};
    const int32_t both = AddMembership(doc, {{0, 1}, 1});
    doc.actions->actions = {{kActionSetOcgState, 0, 0, 0, 0, 0, 0, "", ""}};
    // Only the middle list is filled, so State begins with /OFF and no heading appears for the
    // empty lists. The membership made above follows it, while 77 matches nothing and is dropped.
    doc.actions->ocgStates = {{{}, {both, 77}, {}}};
    doc.actions->openAction = 1;

    SavedFile file(doc.Bytes());
    ExpectEntries(
        file, {{"OCProperties/D/Order/0/0", "(G)"},
               {"OCProperties/D/Order/0/1/Name", "(b)"},
               {"OCProperties/D/Order/0/2/0/Name", "(a)"},
               {"OCProperties/D/Order/1/Name", "(c)"},
               {"OCProperties/D/Order/2", ""},
               {"OCProperties/D/OFF/0/Name", "(b)"},
               {"OCProperties/D/Locked/0/Name", "(b)"},
               {"OCProperties/D/RBGroups/0/1", ""},
               {"OCProperties/D/RBGroups/1", ""},
               {"OCProperties/D/AS/0/Category", "[/Print]"},
               {"OCProperties/Configs/0/Intent", "/Design"},
               {"OCProperties/Configs/0/ON/0/Name", "(b)"},
               {"OCProperties/OCGs/0/Usage", "<< /Print << /PrintState /OFF >> /User << /Type /Ind /Name [(me)] >> >>"},
               {"OpenAction/State/0", "/OFF"},
               {"OpenAction/State/1/P", "/AllOn"},
               {"OpenAction/State/1/OCGs/1/Name", "(b)"},
               {"OpenAction/State/2", ""}});
}

TEST(Collections, DescribeTheirFiles) {
    AuthoredPdf doc;
    // The folder is cut from the name, leaving b.XML. No MIME type is given, so text/xml must be
    // derived from the extension whatever its case; the slash is written as #2F inside a PDF name.
    AddEmbeddedFile(doc, "C:\\docs\\b.XML", "", "<a/>");
    AddEmbeddedFile(doc, "a", "", "");
    doc.catalog->embeddedFiles[0].relationship = "Data";
    // The items belong to file 1, which is b.XML. The text with the prefix "Re: " needs a
    // dictionary with /D and /P, while the number without a prefix is written as a bare 2.5.
    // Column type 9 ends up as plain text, /S.
    doc.authoring->collection = {true,
                                 1,
                                 2,
                                 2,
                                 false,
                                 {{4, 1, "Size", "", false}, {9, 2, "Topic", "t", true, true}},
                                 {{1, "t", false, "tax", 0, "Re: "}, {1, "n", true, "", 2.5, ""}}};
    SavedFile file(doc.Bytes());
    // Embedded files are sorted by name, so index 1 of Names is the file a, added second, which
    // has no items. AF/0 is b.XML, the file given a relationship.
    ExpectEntries(file, {{"Collection",
                          "<< /D (b.XML) /Schema << /Size << /Subtype /Size /N (Size) /O 1 /V false >> "
                          "/t << /Subtype /S /N (Topic) /E true /O 2 >> >> /Sort << /S /t /A [false] >> /View /T >>"},
                         {"Names/EmbeddedFiles/Names/1/CI", ""},
                         {"AF/0/CI", "<< /t << /D (tax) /P (Re: ) >> /n 2.5 >>"},
                         {"AF/0/EF/F/Subtype", "/text#2Fxml"}});
}

TEST(Structure, LeadsFromPagesAndAnnotationsToItsElements) {
    const CompletePdf opened(kFile);
    TTavroPdfDoc& doc = *DocFromHandle(opened.document);
    StructureRecords& structure = doc.authoring->structure;
    // After the type come the marked content number, the page index from 0 and the parent element.
    // The link has -1 because it owns an annotation instead of marked content. The last element
    // lies on the third page, so its text must be gone from the bytes once that page is deleted.
    structure.elements = {{"Document"}, {"P", 2, 1, 0}, {"P", 0, 1, 0}, {"Link", -1, 0, 0}, {"P", 0, 2, 0, "secret"}};
    // The IDs run against the element order. The ID tree has to be sorted, so its first entry is
    // a, whose content number is 0.
    structure.elements[1].id = "b";
    structure.elements[2].id = "a";
    structure.objects = {{3, LinkHandle(doc)}};
    structure.roles = {{"Title", "H1"}};
    structure.classes = {{"Wide", "Layout", "TextAlign", "Justify"}};
    DeletePage(doc, 3);
    const std::string bytes = SavedFile::Save(opened.document);
    EXPECT_EQ(bytes.find("secret"), bytes.npos);
    SavedFile file(bytes);
    // Nums alternates keys and values. Key 0 is page 1 with an empty array at index 1. Key 1 is
    // page 2 at index 3, where contents 0 and 2 are used and the gap at 1 is filled with null. Key
    // 2 is the link annotation, which makes 3 the next free key.
    ExpectEntries(file, {{"MarkInfo/Marked", "true"},
                         {"page 2/StructParents", "1"},
                         {"page 1/Annots/0/StructParent", "2"},
                         {"StructTreeRoot/ParentTreeNextKey", "3"},
                         {"StructTreeRoot/ParentTree/Nums/1", "[]"},
                         {"StructTreeRoot/ParentTree/Nums/3/1", "null"},
                         {"StructTreeRoot/ParentTree/Nums/3/2/K", "2"},
                         {"StructTreeRoot/IDTree/Names/1/K", "0"},
                         {"StructTreeRoot/RoleMap/Title", "/H1"},
                         {"StructTreeRoot/ClassMap/Wide", "<< /O /Layout /TextAlign /Justify >>"}});
    EXPECT_TRUE(file.IsSame("StructTreeRoot/K/0/K/2/K/0/Obj", "page 1/Annots/0"));
    EXPECT_TRUE(file.IsSame("StructTreeRoot/K/0/K/0/Pg", "page 2"));
}

TEST(Catalog, TakesWhatWasSetForTheDocumentAndItsPages) {
    AuthoredPdf doc(2);
    CatalogRecords& records = *doc.catalog;
    // A custom Pages entry must not displace the page tree, and the language set below wins over
    // the custom Lang. Own collides with nothing and is written.
    records.customEntries = {{"Pages", "no"}, {"Lang", "xx"}, {"Own", "yes"}};
    records.customInfo = {{"Producer", "other"}};
    records.language = "de";
    records.tabOrder = "R";
    records.userUnit = 2;
    records.trapped = records.showsAttachments = true;
    records.headerFooterData = u"data";
    // Given out of order on purpose: a number tree needs ascending keys, so the label for page
    // index 0 must come first.
    records.pageLabels = {{1, 1, "", 1}, {0, 0, "", 1}};
    // The line break would end the comment and let the rest pass for an object. Only "note" may be
    // written, and the next byte is already the 2 that starts an object number.
    doc.output->headerComments = {"note\n1 0 obj"};
    doc.PageAt(0)->thumbnail = {1, 1, "rgb"};
    // The empty entry is skipped, so the saved array holds one object.
    doc.PageAt(0)->privateObjects = {"", "<</A 1>>"};
    const std::string bytes = doc.Bytes();
    EXPECT_EQ(bytes.substr(15, 7), "%note\n2");
    SavedFile file(bytes);
    ExpectEntries(file, {{"Lang", "(de)"},
                         {"Own", "(yes)"},
                         {"PageMode", "/UseAttachments"},
                         {"PageLabels/Nums/0", "0"},
                         {"PieceInfo/TavroHeaderFooter/Private", "(data)"},
                         {"page 2/Tabs", "/R"},
                         {"page 2/UserUnit", "2"},
                         {"page 1/TavroPageObjects", "[<< /A 1 >>]"},
                         {"trailer/Info", "<< /Producer (other) /Trapped /True >>"}});
    EXPECT_EQ(file.Data("page 1/Thumb"), "rgb");
}

}  // namespace
}  // namespace tavro
