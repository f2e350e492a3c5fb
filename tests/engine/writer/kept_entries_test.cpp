#include "engine/api/outline.h"
#include "opened_pdf.h"
#include "saved_file.h"
#include "small_pdf.h"

namespace tavro {
namespace {

// A document as it is when the reader saves it.
struct CompletePdf : OpenedPdf {
    explicit CompletePdf(const std::string& file) : OpenedPdf(file) {
        pdfImportBookmarks(document);
        pdfImportDocInfo(document);
        pdfImportCatalog(document);
    }
};

std::string Resave(const std::string& file) {
    const CompletePdf opened(file);
    return SavedFile::Save(opened.document);
}

// One file with something of every kind, most of which no record of the document holds.
const std::string& FullFile() {
    static const std::string file = SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R/Lang(de)/MarkInfo<</Marked true/Suspects true>>/OpenAction[4 0 R/FitH 70]"
         "/OutputIntents[<</S/GTS_PDFA1>>]/PieceInfo<</Own<</Private(x)>>>>/Metadata 5 0 R"
         "/ViewerPreferences<</Direction/R2L/FitWindow true>>/Outlines 6 0 R/Dests<</old[3 0 R/Fit]>>"
         "/Names<</Dests<</Names[(new)[4 0 R/XYZ 1 2 3]]>>/EmbeddedFiles<</Names[(a)8 0 R]>>"
         "/JavaScript<</Names[(js)<</S/JavaScript/JS(f\\(\\))>>]>>/AP<</Names[(ap)5 0 R]>>>>"
         "/PageLabels<</Nums[0<</S/r>>1<</P(A-)/St 5>>]>>/StructTreeRoot 10 0 R/AcroForm 13 0 R"
         "/OCProperties<</OCGs[16 0 R 17 0 R]/D<</Name(d)/OFF[17 0 R]/Order[(Head)[16 0 R]]/Locked[16 0 R]>>>>"
         "/Threads[18 0 R]>>",
         "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]/MediaBox[0 0 100 200]/Resources<</ProcSet[/PDF]>>>>",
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
         "<</Fields[19 0 R]/NeedAppearances true/DA(/F 0 Tf)/DR<</Font<</F<</Type/Font>>>>/XObject<<>>>>/CO[14 0 R]>>",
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
        {"Names/Dests/Names/1/3", "2."},
        {"PageLabels/Nums/1/S", "/r"},
        {"PageLabels/Nums/3/St", "5"},
        {"Outlines/First/A/URI", "(http://x)"},
        {"Outlines/First/C", "[1. 0. 0.]"},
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
        {"page 2/MediaBox", "[0. 0. 100. 200.]"},
        {"page 2/CropBox", "[10. 10. 100. 90.]"},  // what was visible of it
        {"trailer/Info/Title", "(T)"},
        {"trailer/Info/Trapped", "/True"},
        {"trailer/Info/Own", "(mine)"},
    };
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
        {"AcroForm/CO/0", "page 1/Annots/1"},
        {"OCProperties/D/Order/1/0", "OCProperties/OCGs/0"},
        {"page 2/B/0", "Threads/0/F"},
        {"Threads/0/F/P", "page 2"},
    };
    // What was saved once is saved again without a change.
    const std::string once = Resave(FullFile()), twice = Resave(once);
    for (const std::string& bytes : {once, twice}) {
        SavedFile file(bytes);
        ASSERT_EQ(file.Reader().GetPageCount(), 2);
        EXPECT_FALSE(file.Reader().repairMode);
        for (const auto& [path, text] : kKept) EXPECT_EQ(file.Text(path), text) << path;
        for (const auto& [a, b] : kSameObjects) EXPECT_TRUE(file.IsSame(a, b)) << a << " and " << b;
        EXPECT_EQ(file.StoredData("page 1/Contents"), "4c47>");  // not even decoded
        EXPECT_EQ(file.Data("Metadata"), "LG");
        EXPECT_EQ(file.Data("Names/EmbeddedFiles/Names/1/EF/F"), "hello");
    }
    EXPECT_EQ(once.size(), twice.size());
}

TEST(Save, NothingLeadsToADeletedPage) {
    const CompletePdf opened(FullFile());
    EXPECT_EQ(pdfDeletePage(opened.document, 2), 1);
    SavedFile file(SavedFile::Save(opened.document));
    EXPECT_EQ(file.Reader().GetPageCount(), 1);
    for (const char* path : {"OpenAction", "page 1/Annots/0/Dest", "Names/Dests", "Threads/0/F/P", "page 1/B"}) {
        EXPECT_EQ(file.Text(path), "") << path;
    }
    EXPECT_TRUE(file.IsSame("Dests/old/0", "page 1"));

    // What lay on the page is gone too, though the structure tree still asks for it.
    const CompletePdf other(FullFile());
    EXPECT_EQ(pdfDeletePage(other.document, 1), 1);
    const std::string bytes = SavedFile::Save(other.document);
    EXPECT_EQ(bytes.find("(one)"), std::string::npos);
    EXPECT_EQ(bytes.find("/Link\n/Rect"), std::string::npos);
}

// A page that is taken out of a file goes without what belongs to the whole of it.
TEST(Save, APageAloneBringsNoAttachments) {
    const std::string source = FullFile();
    const OpenedPdf opened(source);
    SavedFile file(SavedFile::Save(opened.document));
    EXPECT_EQ(file.Text("Names/EmbeddedFiles"), "");
    EXPECT_EQ(file.Text("StructTreeRoot"), "");
    EXPECT_EQ(file.Text("AcroForm/Fields/0/Kids/0/V"), "(one)");
}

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

}  // namespace
}  // namespace tavro
