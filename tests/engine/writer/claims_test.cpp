/*
 * Saves small documents and reads them back to see which claims of conformance end up in the
 * metadata, the output intent, the info dictionary and the pages. New documents come from
 * AuthoredPdf, whose records are set directly before saving. Opened files are built as text by
 * FileWith or SmallPdf and go through CompletePdf, so that a claim also has to fit imported
 * content. SavedFile looks entries up by a path such as OutputIntents/0/S, in which array indexes
 * count from 0 but pages from 1.
 */
#include "engine/authoring/conformance/claims.h"
#include "complete_pdf.h"
#include "engine/authoring/conformance/checker.h"
#include "engine/authoring/conformance/srgb_profile.h"
#include "engine/authoring/conformance/xmp.h"
#include "engine/authoring/document_parts.h"
#include "engine/document/catalog.h"
#include "engine/document/records/authoring_records.h"
#include "engine/document/structure.h"
#include "engine/generate/document_fonts.h"
#include "engine/generate/text_writing.h"
#include "platform/base/xml.h"
#include "small_pdf.h"

namespace tavro {
namespace {

bool Has(const std::string& text, std::string_view part) {
    return text.find(part) != text.npos;
}

// Both pages are written from the same text, so a resource passed in appears on each of them.
// Objects are numbered by their place in the list: 5 is the content, 6 a form with a transparency
// group and 7 an image with an LZW filter. Tests refer to 6 and 7 by number, so a new object
// belongs at the end. The arguments are pasted into open dictionaries and must be whole pairs of
// key and value.
std::string FileWith(const std::string& catalog, const std::string& resources, const std::string& content = "") {
    const std::string page =
        "<</Type/Page/Parent 2 0 R/Contents 5 0 R/Group<</S/Transparency>>/Resources<<" + resources + ">>>>";
    return SmallPdf({"<</Type/Catalog/Pages 2 0 R" + catalog + ">>", "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>", page,
                     page, PdfStreamText(content), PdfStreamText("", "/Subtype/Form/Group<</S/Transparency>>"),
                     PdfStreamText("", "/Subtype/Image/Filter[/ASCIIHexDecode/LZWDecode]")});
}

TEST(Claims, AreIdentifiedInWellFormedMetadata) {
    const struct {
        // The values go by position: the PDF/A level first, then the PDF/X and the PDF/VT version.
        // Rows for PDF/X set the level to -1 and name a version instead. The version <forged/> has
        // to come out escaped, or it would add an element to the packet.
        ConformanceRecords claims;
        std::vector<std::string_view> there;
        std::string_view intent;
    } cases[] = {
        {{kPdfA1a, "", "", false, {}, false, false, {}},
         {"<pdfaid:part>1</pdfaid:part>\n   <pdfaid:conformance>A<"},
         "/GTS_PDFA1"},
        {{kPdfA4, "", "", true, {}, false, false, {}},
         {"<pdfaid:part>4</pdfaid:part>\n   <pdfaid:rev>2020<", "<pdfuaid:part>1<", ">R&amp;D \xC3\xBC<"},
         "/GTS_PDFA1"},
        {{17, "", "", false, {}, false, false, {}},
         {"<pdfaid:part>3<", "<fx:ConformanceLevel>XRECHNUNG<", ">xrechnung.xml<", "<pdfaSchema:prefix>fx<"},
         "/GTS_PDFA1"},
        {{-1, "PDF/X-3:2002", "", false, {}, false, false, {}},
         {"<pdfxid:GTS_PDFXConformance>PDF/X-3:2002<", "<xmp:CreateDate>20", "<pdf:Trapped>False<", "<dc:title>"},
         "/GTS_PDFX"},
        {{-1, "<forged/>", "PDF/VT-1", false, {}, false, false, {}},
         {"&lt;forged/&gt;", "GTS_PDFVTVersion>PDF/VT-1<"},
         "/GTS_PDFX"},
    };
    for (const auto& c : cases) {
        AuthoredPdf doc;
        *doc.conformance = c.claims;
        // The title is one Latin-1 byte per character here. In the packet the ampersand has to be
        // escaped and FC has to become the UTF-8 pair C3 BC.
        SetDocInfo(doc, kInfoTitle, "R&D \xFC");
        SetFont(doc, "Times-Italic", 0, 12, false);
        WriteText(doc, 9, 9, u"text");
        // This result is dropped on purpose: the checks look at a second save, which must not
        // suffer from what the first one did to the document.
        doc.Bytes();
        SavedFile file(doc.Bytes());
        const std::string packet = file.StoredData("Metadata");
        EXPECT_TRUE(base::ParseXml(packet)) << packet;
        for (const std::string_view part : c.there) EXPECT_TRUE(Has(packet, part)) << part << packet;
        EXPECT_EQ(file.Text("OutputIntents/0/S"), c.intent);
        EXPECT_EQ(file.Data("OutputIntents/0/DestOutputProfile"), SrgbProfile());
        // One intent is enough for all rows; a second could be left over from the first save.
        EXPECT_FALSE(file.At("OutputIntents/1"));
        EXPECT_EQ(file.Text("page 1/Resources/Font/F1/Widths/0"), "250");
        // 98 is 2 + 32 + 64, the PDF flags for a serif, a nonsymbolic and an italic font.
        EXPECT_EQ(file.Text("page 1/Resources/Font/F1/FontDescriptor/Flags"), "98");
        // A plain PDF may name Times-Italic without its font program, but a file with these claims
        // has to embed it.
        EXPECT_TRUE(file.At("page 1/Resources/Font/F1/FontDescriptor/FontFile2"));
        // TrimBox and Trapped are tied to PDF/X, so the rows with the PDF/A intent must have
        // neither.
        EXPECT_EQ(bool(file.At("page 1/TrimBox")), c.intent == "/GTS_PDFX");
        EXPECT_EQ(file.Text("trailer/Info/Trapped"), c.intent == "/GTS_PDFX" ? "/False" : "");
    }
}

TEST(Claims, StandOnlyWhenImportedContentAllowsThem) {
    const std::string veil = "/ExtGState<</G<</ca .5>>>>", files = "/Names<</EmbeddedFiles<</Names[]>>>>";
    const struct {
        int32_t level;
        std::string catalog, resources;
        // The codes expected for the imported content, in order. An empty list means that the
        // claim may stand.
        std::vector<int32_t> obstacles;
    } cases[] = {
        {kPdfA1b, "", "/Font<</F<</Subtype/Type0/DescendantFonts[<</FontDescriptor<</FontFile2 6 0 R>>>>]>>>>", {}},
        {kPdfA1a, "", veil, {kFindingTransparency}},
        {kPdfA2b, files, veil, {}},
        {kPdfA1b, files, "", {kFindingEmbeddedFiles}},
        {kPdfA3b, "/Names<</JavaScript<<>>>>", "", {kFindingJavaScript}},
        {kPdfA2b, "", "/XObject<</I 7 0 R>>", {kFindingLzw}},
        {kPdfA2b, "", "/Font<</F<</Subtype/Type1/BaseFont/Courier>>>>", {kFindingFont, kFindingFont}},
    };
    for (const auto& c : cases) {
        // The claim must come out the same when the source file was closed before saving.
        for (const bool isSourceOpen : {true, false}) {
            SCOPED_TRACE(c.catalog + c.resources);
            const CompletePdf opened(FileWith(c.catalog, c.resources));
            TTavroPdfDoc& doc = *DocFromHandle(opened.document);
            doc.conformance->ConformanceLevel = c.level;
            // Three findings come before those about the row's content. A row without obstacles
            // therefore gives 3, and the one with the LZW image gives 4, with its code at index 3.
            EXPECT_EQ(CheckPdfAConformance(doc, c.level), 3 + static_cast<int32_t>(c.obstacles.size()));
            for (size_t i = 0; i < c.obstacles.size(); ++i)
                EXPECT_EQ(doc.conformance->ConformanceFindings.at(3 + i).code, c.obstacles[i]);
            // The direct check above may have left its verdict here. Clearing it makes the save
            // start from unverified content.
            doc.conformance->ImportedContentVerified = false;
            if (!isSourceOpen) CloseImportFile(opened.document);
            SavedFile file(SavedFile::Save(opened.document));
            EXPECT_EQ(Has(file.Data("Metadata"), "pdfaid"), c.obstacles.empty());
            EXPECT_EQ(Has(doc.messages.Last(), "claim withheld"), !c.obstacles.empty());
            // Withholding the claim affects the saved file alone; the level that was asked for
            // stays in the record.
            EXPECT_EQ(doc.conformance->ConformanceLevel, c.level);
        }
    }
}

TEST(Claims, ForPrintingAllowNoRgb) {
    // The first rg stands inside a string that is shown as text, so it sets no color. A plain
    // search for the letters would refuse this page wrongly. RG in the second content is a real
    // operator for an RGB stroke.
    for (const auto& [content, isAllowed] : {std::pair{"0 0 0 1 k (1 0 0 rg ) Tj", true}, {"1 0 0 RG", false}}) {
        const CompletePdf opened(FileWith("", "", content));
        EXPECT_EQ(VerifyImportedPages(*DocFromHandle(opened.document), kPdfX4), isAllowed);
    }
}

TEST(Claims, ThePdfAOfPart1HasNoTransparencyGroups) {
    // The same file is saved at both levels. Part 1 must lose the group of the page and that of
    // the form it draws, while part 2 keeps both.
    for (const int32_t level : {kPdfA1b, kPdfA2b}) {
        const CompletePdf opened(FileWith("", "/XObject<</X 6 0 R>>", "/X Do"));
        DocFromHandle(opened.document)->conformance->ConformanceLevel = level;
        SavedFile file(SavedFile::Save(opened.document));
        EXPECT_EQ(bool(file.At("page 1/Group")), level == kPdfA2b);
        EXPECT_EQ(bool(file.At("page 1/Resources/XObject/X/Group")), level == kPdfA2b);
    }
}

TEST(Claims, AnEditedFileNoLongerSaysThatItConforms) {
    // The third description binds the PDF/A namespace to the prefix a, with one property as an
    // attribute and one as an element. Removal has to go by namespace: the prefix ab begins with
    // the same letter and the note contains "a: b", yet both must survive.
    const std::string packet = XmpPacketFrame(
        BuildPdfABlock(2, "B") + BuildPdfUABlock() +
        "<rdf:Description xmlns:a = 'http://www.aiim.org/pdfa/ns/id/' a:part='1' xmlns:ab='urn:own' ab:kept='yes'>"
        "<a:amd/><ab:note>a: b</ab:note></rdf:Description>");
    SavedFile file(
        Resave(SmallPdf({"<</Type/Catalog/Pages 2 0 R/Metadata 4 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                         "<</Type/Page/Parent 2 0 R>>", PdfStreamText(packet)})));
    const std::string left = file.Data("Metadata");
    EXPECT_TRUE(base::ParseXml(left)) << left;
    // The namespace declarations have to go along with the properties, hence the search for aiim.
    for (const char* gone : {"aiim", "pdfaid", "pdfuaid", "part", "amd"}) EXPECT_FALSE(Has(left, gone)) << left;
    EXPECT_TRUE(Has(left, "<rdf:Description xmlns:ab='urn:own' ab:kept='yes'><ab:note>a: b</ab:note>")) << left;
}

TEST(Claims, AnEditedFileForPrintingLosesItsClaimAndGetsNone) {
    SavedFile file(Resave(
        SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>", "<</Type/Page/Parent 2 0 R>>",
                  "<</GTS_PDFXVersion(PDF/X-1a:2001)/GTS_PDFXConformance(PDF/X-1a:2001)/Trapped/False"
                  "/CreationDate(D:20010203)/GTS_PDFVTVersion(PDF/VT-1)>>"},
                 "/Info 4 0 R")));
    // The keys that claim PDF/X and PDF/VT are gone, while the date and Trapped, which claim
    // nothing, stay. No metadata stream is made up for a file that had none.
    ExpectEntries(file, {{"trailer/Info", "<< /CreationDate (D:20010203) /Producer (RirerIredor) /Trapped /False >>"},
                         {"Metadata", ""}});
}

TEST(DocumentParts, AreObjectsUnderPdfVTAndOneValueElse) {
    AuthoredPdf doc(3);
    DocumentParts& parts = doc.authoring->parts;
    // There is no root yet, so no part can be added and the result is 0. Later calls pass 0 as the
    // parent to mean the root itself.
    EXPECT_EQ(AddDocumentPart(parts, 0, 0, 0, ""), 0);
    SetDocumentPartRoot(parts, {"Job"}, 1);
    const int32_t letter = AddDocumentPart(parts, 0, 0, 2, "letter");
    AddDocumentPart(parts, letter, 0, 0, "");
    AddDocumentPart(parts, letter, 1, 2, "");
    AddDocumentPart(parts, 0, 0, 0, "");
    // A removed part keeps its node in the list, so the save has to skip it.
    parts.nodes.back().removed = true;
    // Without PDF/VT the tree is nested in one value and pages are plain numbers from 0: Start 1
    // and End 2 are pages 2 and 3. Pages don't point back to their part.
    SavedFile direct(doc.Bytes());
    ExpectEntries(direct, {{"DPartRoot/DPartRootNode/DParts/0/DParts/1", "<< /Type /DPart /DPM () /Start 1 /End 2 >>"},
                           {"DPartRoot/DPartRootNode/DParts/1", ""},
                           {"page 1/DPart", ""}});

    // The same records now have to be written as objects that refer to each other and to the
    // pages. The names beyond the given Job are filled in by level.
    doc.conformance->PdfVTVersion = "PDF/VT-1";
    SavedFile file(doc.Bytes());
    // The first part covers page 1 alone and so has no End. The second runs from page 2 to page 3,
    // and its End is the page object itself.
    ExpectEntries(file, {{"DPartRoot/NodeNameList", "[/Job /Level2 /Level3]"},
                         {"page 1/DPart/End", ""},
                         {"page 2/DPart/Parent/DPM", "(letter)"}});
    // Here DParts holds arrays of parts, so the path needs two indexes per level where the direct
    // form needs one.
    EXPECT_TRUE(file.IsSame("page 3/DPart", "DPartRoot/DPartRootNode/DParts/0/0/DParts/0/1"));
    EXPECT_TRUE(file.IsSame("page 2/DPart/End", "page 3"));
}

}  // namespace
}  // namespace tavro
