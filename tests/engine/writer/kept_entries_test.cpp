/*
 * Saves small PDFs and reads the results back, to check that entries survive a save and that links
 * and structure follow the pages when these are deleted, moved or picked. A source is written as a
 * list of object texts, passes through the engine by `Resave`, `SavedFile::Save` or
 * `SaveCopyToMemory`, and is then looked up in a `SavedFile` by path. `Text` compares what an
 * entry says, `IsSame` whether two paths end at one object. `FullFile` is the shared source for
 * the broad tests, while `OnePage` wraps the narrow cases in a minimal document.
 */
#include "complete_pdf.h"
#include "small_pdf.h"

namespace tavro {
namespace {

// One file with something of every kind, most of which no record of the document holds.
const std::string& FullFile() {
    // References count on the place of each object in this list: the catalog is 1, the page tree
    // 2, the pages 3 and 4, the info dictionary 21. An object put in between would shift all later
    // numbers, so a new one belongs at the end. Some objects are reached in several ways on
    // purpose: stream 5 is the metadata, the content of page 1 and an entry of the `AP` name tree
    // at once.
    static const std::string file = SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R/Lang(de)/MarkInfo<</Marked true/Suspects true>>/OpenAction[4 0 R/FitH 70]"
         "/OutputIntents[<</S/GTS_PDFA1>>]/PieceInfo<</Own<</Private(x)>>>>/Metadata 5 0 R"
         "/ViewerPreferences<</Direction/R2L/FitWindow true>>/Outlines 6 0 R/Dests<</old[3 0 R/Fit]>>"
         "/Names<</Dests<</Names[(new)[4 0 R/XYZ 1 2 3]]>>/EmbeddedFiles<</Names[(a)8 0 R]>>"
         "/JavaScript<</Names[(js)<</S/JavaScript/JS(f\\(\\))>>]>>/AP<</Names[(ap)5 0 R]>>>>"
         "/PageLabels<</Nums[0<</S/r>>1<</P(A-)/St 5>>]>>/StructTreeRoot 10 0 R/AcroForm 13 0 R"
         "/OCProperties<</OCGs[16 0 R 17 0 R]/D<</Name(d)/OFF[17 0 R]/Order[(Head)[16 0 R]]/Locked[16 0 R]>>>>"
         "/Threads[18 0 R]/AF[8 0 R]>>",
         "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]/MediaBox[0 0 100 200]/Resources<</ProcSet[/PDF]/Properties<</L 16 0 "
         "R>>>>>>",
         "<</Type/Page/Parent 2 0 R/UserUnit 2.5/Group<</S/Transparency>>/Trans<</S/Wipe>>/Tabs/S/StructParents 0"
         "/AA<</O<</S/GoTo/D[4 0 R/Fit]>>>>/Contents 5 0 R/Rotate 450/Annots[12 0 R 14 0 R 15 0 R]>>",
         "<</Type/Page/Parent 2 0 R/CropBox[10 10 500 90]>>",
         PdfStreamText("4c47>", "/Filter/ASCIIHexDecode"),
         "<</First 7 0 R/Last 7 0 R/Count 1>>",
         "<</Title(Web)/Parent 6 0 R/A<</S/URI/URI(http://x)>>/C[1 0 0]/F 2>>",
         "<</Type/Filespec/F(a.txt)/EF<</F 9 0 R>>/AFRelationship/Data>>",
         PdfStreamText("hello", "/Type/EmbeddedFile"),
         "<</Type/StructTreeRoot/K 11 0 R/ParentTree<</Nums[0[11 0 R]]>>>>",
         "<</S/Link/P 10 0 R/Pg 3 0 R/K[0<</Type/OBJR/Obj 12 0 R>>]>>",
         "<</Type/Annot/Subtype/Link/Rect[1 2 3 4]/P 3 0 R/Dest[4 0 R/Fit]/StructParent 1/OC 17 0 R>>",
         "<</XFA 9 0 R/Fields[19 0 R]/NeedAppearances true/DA(/F 0 "
         "Tf)/DR<</Font<</F<</Type/Font>>>>/XObject<<>>>>/CO[14 0 R]>>",
         "<</Type/Annot/Subtype/Widget/Rect[0 0 9 9]/P 3 0 R/Parent 19 0 R/T(x)/V(one)>>",
         "<</Type/Annot/Subtype/Widget/Rect[0 9 9 9]/P 3 0 R/Parent 19 0 R/T(y)>>",
         "<</Type/OCG/Name(on)>>",
         "<</Type/OCG/Name(off)/Usage<</Print<</PrintState/OFF>>>>>>",
         "<</I<</Title(t)>>/F 20 0 R>>",
         "<</T(form)/FT/Tx/Kids[14 0 R 15 0 R]>>",
         "<</T 18 0 R/N 20 0 R/V 20 0 R/P 4 0 R/R[1 2 11 22]>>",
         "<</Title(T)/Trapped/True/Own(mine)>>"},
        "/Info 21 0 R");
    return file;
}

TEST(Save, LosesNothing) {
    // A path starts at the catalog unless it begins with `trailer` or with a page, counted from 1.
    // It goes on by key, or by index from 0 in an array: `PageLabels/Nums/3` is the value of the
    // second pair, after key, value and key. Two texts differ from the source. `/Rotate 450` loses
    // a full turn and becomes 90, and the crop box, 500 wide, is cut to the 100 of the media box
    // that page 2 inherits.
    constexpr struct {
        const char *path, *text;
    } kKept[] = {
        {"Lang", "(de)"},
        {"MarkInfo/Suspects", "true"},
        {"OpenAction/1", "/FitH"},
        {"OutputIntents/0/S", "/GTS_PDFA1"},
        {"PieceInfo/Own/Private", "(x)"},
        {"ViewerPreferences/Direction", "/R2L"},
        {"ViewerPreferences/FitWindow", "true"},
        {"Names/EmbeddedFiles/Names/1/AFRelationship", "/Data"},
        {"Names/JavaScript/Names/1/JS", "(f\\(\\))"},
        {"Names/AP/Names/0", "(ap)"},
        {"Names/Dests/Names/1/3", "2"},
        {"PageLabels/Nums/1/S", "/r"},
        {"PageLabels/Nums/3/St", "5"},
        {"Outlines/First/A/URI", "(http://x)"},
        {"Outlines/First/C", "[1 0 0]"},
        {"Outlines/First/F", "2"},
        {"OCProperties/D/Name", "(d)"},
        {"OCProperties/D/OFF/0/Name", "(off)"},
        {"OCProperties/D/OFF/0/Usage/Print/PrintState", "/OFF"},
        {"OCProperties/D/Order/0", "(Head)"},
        {"AcroForm/NeedAppearances", "true"},
        {"AcroForm/DA", "(/F 0 Tf)"},
        {"AcroForm/DR/Font/F/Type", "/Font"},
        {"AcroForm/Fields/0/Kids/0/V", "(one)"},
        {"Threads/0/I/Title", "(t)"},
        {"page 1/UserUnit", "2.5"},
        {"page 1/Group/S", "/Transparency"},
        {"page 1/Trans/S", "/Wipe"},
        {"page 1/Tabs", "/S"},
        {"page 1/StructParents", "0"},
        {"page 1/Rotate", "90"},
        {"page 1/Resources/ProcSet/0", "/PDF"},
        {"page 2/MediaBox", "[0 0 100 200]"},
        {"page 2/CropBox", "[10 10 100 90]"},  // what was visible of it
        {"trailer/Info/Title", "(T)"},
        {"trailer/Info/Trapped", "/True"},
        {"trailer/Info/Own", "(mine)"},
    };
    // Equal text would not tell one shared object from two copies of it, so identity has a table
    // of its own. `page 2/B/0` asks for more than the source says: page 2 has no `/B` there, only
    // the bead, object 20, names the page in its `/P`.
    constexpr const char* kSameObjects[][2] = {
        {"OpenAction/0", "page 2"},
        {"Dests/old/0", "page 1"},
        {"Names/Dests/Names/1/0", "page 2"},
        {"page 1/AA/O/D/0", "page 2"},
        {"page 1/Annots/0/Dest/0", "page 2"},
        {"page 1/Annots/0/OC", "OCProperties/D/OFF/0"},
        {"StructTreeRoot/K/K/1/Obj", "page 1/Annots/0"},
        {"StructTreeRoot/K/Pg", "page 1"},
        {"StructTreeRoot/ParentTree/Nums/1/0", "StructTreeRoot/K"},
        {"AcroForm/Fields/0/Kids/1", "page 1/Annots/2"},
        {"AF/0", "Names/EmbeddedFiles/Names/1"},
        {"AcroForm/XFA", "AF/0/EF/F"},
        {"AcroForm/CO/0", "page 1/Annots/1"},
        {"OCProperties/D/Order/1/0", "OCProperties/OCGs/0"},
        {"page 2/Resources/Properties/L", "OCProperties/OCGs/0"},
        {"page 2/B/0", "Threads/0/F"},
        {"Threads/0/F/P", "page 2"},
    };
    // What was saved once is saved again without a change.
    const std::string once = Resave(FullFile()), twice = Resave(once);
    // The second round starts from the engine's own output, so it also shows that what the writer
    // produces is read back in full.
    for (const std::string& bytes : {once, twice}) {
        SavedFile file(bytes);
        ASSERT_EQ(file.Reader().GetPageCount(), 2);
        EXPECT_FALSE(file.Reader().repairMode);
        for (const auto& [path, text] : kKept) EXPECT_EQ(file.Text(path), text) << path;
        for (const auto& [a, b] : kSameObjects) EXPECT_TRUE(file.IsSame(a, b)) << a << " and " << b;
        EXPECT_EQ(file.StoredData("page 1/Contents"), "4c47>");  // not even decoded
        // This is the stream whose stored form was compared above: the hex digits 4c and 47 stand
        // for `L` and `G`.
        EXPECT_EQ(file.Data("Metadata"), "LG");
        EXPECT_EQ(file.Data("Names/EmbeddedFiles/Names/1/EF/F"), "hello");
    }
    // An entry or object added anew by each save would make the second file longer. Only the
    // lengths are compared, not the bytes.
    EXPECT_EQ(once.size(), twice.size());
}

// The sign of `/Count` holds the state of a bookmark: negative is closed, positive is open, and
// the number tells how many entries show once it is open. Both bookmarks have one child, so only
// the sign tells them apart, and a count worked out from the children alone would lose it.
TEST(Save, AClosedBookmarkStaysClosed) {
    SavedFile file(Resave(SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R/Outlines 4 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R>>", "<</First 5 0 R/Last 7 0 R>>",
         "<</Title(closed)/Parent 4 0 R/First 6 0 R/Last 6 0 R/Count -1/Next 7 0 R>>", "<</Title(in it)/Parent 5 0 R>>",
         "<</Title(open)/Parent 4 0 R/First 8 0 R/Last 8 0 R/Count 1/Prev 5 0 R>>",
         "<</Title(in it)/Parent 7 0 R>>"})));
    EXPECT_EQ(file.Text("Outlines/First/Count"), "-1");
    EXPECT_EQ(file.Text("Outlines/Last/Count"), "1");
}

// Large streams that are the same twice are written once.
TEST(Save, StreamsThatDifferInOneByteStayTwo) {
    // The size matches the picture below: 50 by 100 pixels of one gray byte each are 5000 bytes.
    // Only byte 30 differs, so a comparison by length, dictionary or the first few bytes would
    // wrongly merge the two.
    std::string one(5000, 'a'), other = one;
    other[30] = 'b';
    const std::string picture = "/Subtype/Image/Width 50/Height 100/BitsPerComponent 8/ColorSpace/DeviceGray";
    SavedFile file(
        Resave(SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                         "<</Type/Page/Parent 2 0 R/Resources<</XObject<</A 4 0 R/B 5 0 R/C 6 0 R>>>>>>",
                         PdfStreamText(one, picture), PdfStreamText(other, picture), PdfStreamText(one, picture)})));
    EXPECT_EQ(file.Data("page 1/Resources/XObject/A"), one);
    EXPECT_EQ(file.Data("page 1/Resources/XObject/B"), other);
    // In the source these are objects 4 and 6. That they end up as one shows that streams are
    // joined by content and not by number.
    EXPECT_TRUE(file.IsSame("page 1/Resources/XObject/A", "page 1/Resources/XObject/C"));
}

// Deletes each page of the full file in turn, in two separate documents. First the references to
// the lost page must go, then the things that lay on it.
TEST(Save, NothingLeadsToADeletedPage) {
    const CompletePdf opened(FullFile());
    EXPECT_EQ(pdfDeletePage(opened.document, 2), 1);
    SavedFile file(SavedFile::Save(opened.document));
    EXPECT_EQ(file.Reader().GetPageCount(), 1);
    // All of these lead to page 2 in the source, or would come from its bead. `Names/Dests` is
    // missed as a whole because its one destination pointed there. A missing path gives an empty
    // text.
    for (const char* path : {"OpenAction", "page 1/Annots/0/Dest", "Names/Dests", "Threads", "page 1/B"}) {
        EXPECT_EQ(file.Text(path), "") << path;
    }
    // This destination leads to the page that stays, so removing the others must not take it
    // along.
    EXPECT_TRUE(file.IsSame("Dests/old/0", "page 1"));

    // What lay on the page is gone too, though the structure tree still asks for it.
    const CompletePdf other(FullFile());
    EXPECT_EQ(pdfDeletePage(other.document, 1), 1);
    const std::string bytes = SavedFile::Save(other.document);
    // `(one)` is the value of a field whose widget lay on page 1. The field is still listed in the
    // form, which must not bring the widget back.
    EXPECT_EQ(bytes.find("(one)"), std::string::npos);
    // The structure element has `/S/Link` too, so the search includes the `/Rect` that follows in
    // the annotation. It relies on the writer putting each entry on a line of its own and has to
    // change with that layout.
    EXPECT_EQ(bytes.find("/Link\n/Rect"), std::string::npos);
}

TEST(Save, PagesWithoutFieldsTakeNoFormAlong) {
    const CompletePdf opened(FullFile());
    // Pages are counted from 0 here, unlike in the paths and in `pdfDeletePage`. Both widgets lie
    // on the first page, so only its excerpt needs the form with its fonts.
    for (const int32_t page : {0, 1}) {
        SavedFile excerpt(*SaveCopyToMemory(*DocFromHandle(opened.document), {.pages = {page}}));
        EXPECT_EQ(excerpt.Text("AcroForm/DR/Font/F/Type"), page == 0 ? "/Font" : "");
        EXPECT_EQ(excerpt.At("AcroForm") != nullptr, page == 0);
    }
}

// Makes a document of one page. `catalog` and `page` are entries added to those dictionaries, and
// `more` holds further objects. As three objects are put in front, the first of `more` is `4 0 R`,
// and the page is always `3 0 R`.
std::string OnePage(const std::string& catalog, const std::string& page, std::vector<std::string> more = {},
                    const std::string& trailer = "") {
    more.insert(more.begin(), {"<</Type/Catalog/Pages 2 0 R" + catalog + ">>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                               "<</Type/Page/Parent 2 0 R" + page + ">>"});
    return SmallPdf(more, trailer);
}

// The comment names its font only inside the `/DA` string, as `/Own`, and that name is looked up
// in the resources of the form. The form has no fields here, so a rule that looked for widgets
// alone would drop it and leave the name without a font.
TEST(Save, CommentsTakeTheFontsOfTheFormAlong) {
    const OpenedPdf opened(OnePage("/AcroForm<</Fields[]/DR<</Font<</Own 4 0 R>>>>>>",
                                   "/Annots[<</Subtype/FreeText/Rect[0 0 90 20]/DA(/Own 9 Tf)>>]",
                                   {"<</Type/Font/Subtype/Type1/BaseFont/Courier>>"}));
    SavedFile excerpt(*SaveCopyToMemory(*DocFromHandle(opened.document), {.pages = {0}}));
    EXPECT_EQ(excerpt.Text("AcroForm/DR/Font/Own/BaseFont"), "/Courier");
}

// A 0 is the edge of the page, a null leaves the view as it is.
TEST(Save, KeepsDestinationsAsTheyAre) {
    SavedFile file(Resave(OnePage(
        "/Dests<</a[3 0 R/XYZ 0 0 null]/b<</D[3 0 R/FitH null]/Own 1>>>>/Outlines<</First 4 0 R>>/OpenAction[0/Fit]",
        "",
        {"<</Title(a)/Dest/a/Own 2/First 5 0 R/Count 2>>",
         "<</Title(b)/A<</S/GoTo/D/b/Next<</S/Named/N/Print>>>>/First 6 0 R/Count 1>>",
         "<</Title(c)/A<</S/GoToR/F(x.pdf)/D[0/Fit]>>>>"})));
    // The bookmarks lie three deep and are all open. The root has no count in the source and gets
    // 3: its one entry and the 2 that show below it. In the last bookmark the 0 is a page number
    // in another file, so it must stay a number and must not become a destination in this one.
    ExpectEntries(file, {{"Dests/a/2", "0"},
                         {"Dests/a/4", "null"},
                         {"Dests/b/D/2", "null"},
                         {"Dests/b/Own", "1"},
                         {"Outlines/Count", "3"},
                         {"Outlines/First/Count", "2"},
                         {"Outlines/First/Dest/3", "0"},
                         {"Outlines/First/Own", "2"},
                         {"Outlines/First/First/A/Next/N", "/Print"},
                         {"Outlines/First/First/First/A/D/0", "0"},
                         {"Outlines/First/First/First/Dest", ""}});
    // The source gives the page as the number 0, and the saved file refers to the page object
    // instead.
    EXPECT_TRUE(file.IsSame("OpenAction/0", "page 1"));
}

TEST(Save, KeepsWhatNoRecordHasAFieldFor) {
    // `more` starts at object 4, so 4 is the thread, 5 its bead, 6 the attached data and 7 the
    // info dictionary. The second attachment has no `/EF`, and `/Tabs` is a string where a name is
    // due.
    const std::string bytes =
        Resave(OnePage("/Version/2.0/ViewerPreferences<</PickTrayByPDFSize false>>/Threads[4 0 R]/Own<</Data 1 0 R>>"
                       "/Names<</EmbeddedFiles<</Names[(<1>a)<</F(b.txt)/EF<</F 6 0 R>>>>(far)<</F(c.txt)>>]>>"
                       "/JavaScript<</Names[(js)<</S/JavaScript/JS(1)/Next<</S/Named>>>>]>>>>",
                       "/Tabs(S)/Annots[<</Subtype/Link/A<</S/Thread/D 4 0 R/B 5 0 R>>>>]",
                       {"<</I<</Author(me)>>/F 5 0 R>>", "<</T 4 0 R/N 5 0 R/P 3 0 R/R[0 0 1 1]>>",
                        PdfStreamText("data"), "<</Pages 7/Words[(a)]>>"},
                       "/Info 7 0 R"));
    // The version stands only in the catalog of the source, and the header of the saved file has
    // to follow it.
    EXPECT_TRUE(bytes.starts_with("%PDF-2.0"));
    SavedFile file(bytes);
    ExpectEntries(file, {{"ViewerPreferences/PickTrayByPDFSize", "false"},
                         {"Names/EmbeddedFiles/Names/0", "(<1>a)"},  // the folder of a portfolio
                         {"Names/EmbeddedFiles/Names/3/F", "(c.txt)"},
                         {"Names/JavaScript/Names/1/Next/S", "/Named"},
                         {"Threads/0/I/Author", "(me)"},
                         {"page 1/Tabs", "/S"},
                         {"trailer/Info/Pages", "7"},
                         {"trailer/Info/Words/0", "(a)"}});
    // The action refers to the thread and the bead as objects. Copies of them would read the same
    // but would no longer be the thread that the catalog lists.
    EXPECT_TRUE(file.IsSame("page 1/Annots/0/A/D", "Threads/0"));
    EXPECT_TRUE(file.IsSame("page 1/Annots/0/A/B", "Threads/0/F"));
    // `/Own/Data` points back to the catalog that holds it. A copy that followed references
    // without noting what it has already written would not end, or would write a second catalog.
    EXPECT_TRUE(file.IsSame("Own/Data", "trailer/Root"));
}

// Fields keep the order of `/Fields`, though the page lists the widgets the other way round and
// has only two of the four. Object 4 is a widget that no page shows, and object 6 has no widget at
// all.
TEST(Save, KeepsEveryFieldInItsPlace) {
    SavedFile file(
        Resave(OnePage("/AcroForm<</Fields[4 0 R 5 0 R 6 0 R 7 0 R]>>", "/Annots[7 0 R 5 0 R]",
                       {"<</Subtype/Widget/T(off the page)/V(1)>>", "<</Subtype/Widget/T(second)>>",
                        "<</T(hidden)/V(2)>>", "<</Subtype/Widget/Parent 8 0 R>>", "<</T(without kids)>>"})));
    ExpectEntries(file, {{"AcroForm/Fields/0/V", "(1)"},
                         {"AcroForm/Fields/1/T", "(second)"},
                         {"AcroForm/Fields/2/V", "(2)"},
                         {"AcroForm/Fields/3/T", "(without kids)"}});
    // The source lists the widget itself and its parent has no `/Kids`. The saved form lists the
    // parent, with the widget as its kid, so the tree can be walked from both ends.
    EXPECT_TRUE(file.IsSame("AcroForm/Fields/3/Kids/0", "page 1/Annots/0"));

    // No page has a widget here, so the form must not depend on finding one.
    SavedFile bare(Resave(OnePage("/AcroForm<</Fields[4 0 R]>>", "", {"<</T(hidden)/V(2)>>"})));
    EXPECT_EQ(bare.Text("AcroForm/Fields/0/V"), "(2)");
}

TEST(Save, StructureLosesWhatStoodOnADeletedPage) {
    // Page 1 is object 3 and page 2 is object 4. The section, object 6, has only content of page
    // 1. The paragraph, object 8, gives page 1 as its own but has one piece of content on each
    // page.
    const CompletePdf opened(
        SmallPdf({"<</Type/Catalog/Pages 2 0 R/StructTreeRoot 5 0 R>>", "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>",
                  "<</Type/Page/Parent 2 0 R/StructParents 0>>", "<</Type/Page/Parent 2 0 R/StructParents 1>>",
                  "<</K[6 0 R 8 0 R]/ParentTree<</Nums[0[7 0 R]1[8 0 R]]>>/IDTree<</Names[(id)7 0 R]>>>>",
                  "<</S/Sect/P 5 0 R/K[7 0 R<</S/TD/Pg 3 0 R>>]>>", "<</S/Figure/P 6 0 R/Pg 3 0 R/K 0/Alt(secret)>>",
                  "<</S/P/P 5 0 R/Pg 3 0 R/K[1<</Type/MCR/Pg 4 0 R/MCID 0>>]>>"}));
    pdfDeletePage(opened.document, 1);
    const std::string bytes = SavedFile::Save(opened.document);
    EXPECT_EQ(bytes.find("secret"), std::string::npos);
    SavedFile file(bytes);
    // The section is left empty and goes, so the paragraph moves up to `K/0` and keeps only its
    // piece on the second page. The number tree keeps key 1 without renumbering, which is why the
    // remaining page still says `/StructParents 1`. The identifier led to the deleted figure and
    // goes with it.
    ExpectEntries(file, {{"StructTreeRoot/K/0/K/0/MCID", "0"},
                         {"StructTreeRoot/K/0/K/1", ""},
                         {"StructTreeRoot/K/1", ""},
                         {"StructTreeRoot/ParentTree/Nums/0", "1"},
                         {"StructTreeRoot/IDTree/Names/0", ""},
                         {"page 1/StructParents", "1"}});
}

// A page that is taken out of a file goes without what belongs to the whole of it.
TEST(Save, APageAloneBringsNoAttachments) {
    const std::string source = FullFile();
    const OpenedPdf opened(source);
    // The same source as in the tests above, but opened by `OpenedPdf` instead of `CompletePdf`.
    // That difference alone decides whether attachments, structure and `/XFA` come along.
    SavedFile file(SavedFile::Save(opened.document));
    EXPECT_EQ(file.Text("Names/EmbeddedFiles"), "");
    EXPECT_EQ(file.Text("StructTreeRoot"), "");
    EXPECT_EQ(file.Text("AF"), "");
    EXPECT_EQ(file.Text("AcroForm/XFA"), "");
    // The value of a field belongs to a widget on the page, so it is kept even here.
    EXPECT_EQ(file.Text("AcroForm/Fields/0/Kids/0/V"), "(one)");
}

// After the move the old page 2 is page 1. A reference tied to the page number would now lead to
// the wrong page, so each check uses the new number for the old target.
TEST(Save, ReferencesFollowAPageThatMoved) {
    const CompletePdf opened(FullFile());
    EXPECT_EQ(pdfMovePage(opened.document, 2, 1), -1);
    SavedFile file(SavedFile::Save(opened.document));
    EXPECT_EQ(file.Text("page 2/UserUnit"), "2.5");
    EXPECT_TRUE(file.IsSame("OpenAction/0", "page 1"));
    EXPECT_TRUE(file.IsSame("page 2/Annots/0/Dest/0", "page 1"));
    EXPECT_TRUE(file.IsSame("page 2/Annots/0/P", "page 2"));
    EXPECT_TRUE(file.IsSame("Threads/0/F/P", "page 1"));
}

// It has all that was deleted since.
TEST(Save, LeavesOutTheDocumentThatTheFileWasMadeFrom) {
    // The trailer holds the source document as a stream next to its media type, in which `#2F` is
    // an escaped slash. `/Own` is there to show that other entries of the trailer are still kept.
    const std::string source =
        SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                  "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]>>", PdfStreamText("the secret price")},
                 "/AdditionalStreams[/application#2Fvnd.oasis.opendocument.text 4 0 R]/DocChecksum/12/Own(mine)");
    const std::string bytes = SavedFile::Save(CompletePdf(source).document);
    EXPECT_EQ(bytes.find("secret"), bytes.npos);
    EXPECT_EQ(bytes.find("DocChecksum"), bytes.npos);
    EXPECT_NE(bytes.find("(mine)"), bytes.npos);
}

}  // namespace
}  // namespace tavro
