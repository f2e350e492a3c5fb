/*
 * Whatever names a page has to follow it when pages are moved, added, deleted or restored.
 * NumbersOf imports what is still waiting and reduces a document to one list of numbers, which the
 * tests compare with the list expected after an edit. The import may come before or after the
 * edit, and both orders have to give the same list.
 */
#include "engine/import/page_links.h"

#include "engine/document/annotations.h"
#include "engine/document/records/catalog_records.h"
#include "opened_document.h"

namespace tavro {
namespace {

// Four pages; whatever can name a page names one or two of them.
std::string FourPages() {
    // Left open, so that each page can add its own keys before the closing brackets.
    const std::string page = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 100 100]";
    return SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R/Outlines 7 0 R/Dests<</two[4 0 R/Fit]/four[6 0 R/FitH 9]>>"
         "/PageLabels<</Nums[0<</S/r>>2<</S/D/P(A-)>>]>>/Threads[<</F 9 0 R>>]>>",
         "<</Type/Pages/Count 4/Kids[3 0 R 4 0 R 5 0 R 6 0 R]>>",
         page + "/Annots[<</Subtype/Link/Rect[0 0 9 9]/Dest[3/Fit]>>]>>", page + ">>",
         page + "/Annots[<</Subtype/Text/Rect[0 0 9 9]/Contents(third)>>]>>", page + ">>", "<</First 8 0 R>>",
         "<</Title(last)/Dest(four)>>", "<</P 6 0 R/R[0 0 1 1]/N 9 0 R>>"});
}

// The pages of bookmark, destinations, bead, link and note, then the starts of the labels.
using Numbers = std::vector<int32_t>;

// The list mixes two ways of counting. Bookmark, destinations and link count pages from 1 and show
// a lost page as 0; bead, note and label starts count from 0, with -1 for a lost bead. In the
// untouched file the fourth page is thus 4 for the bookmark and 3 for the bead.
Numbers NumbersOf(TTavroPdfDoc& doc) {
    ImportAllAnnotations(doc);
    ImportCatalog(doc);
    Numbers result{
        ResolveBookmarkPage(doc, 1), 0, 0, std::max(doc.catalog->threads.at(0).beads.at(0).pageIndex, -1), 0, 0};
    for (const NamedDest& dest : doc.catalog->namedDests) result[dest.name == "two" ? 1 : 2] = std::max(dest.page, 0);
    for (const AnnotRecord& annot : *doc.annots) {
        if (annot.page && AnnotSubtype(doc, annot) == "Link")
            result[4] = PageLinks(doc, annot.PageIndex() + 1).at(0).page;
        if (annot.page && AnnotSubtype(doc, annot) == "Text") result[5] = annot.PageIndex();
    }
    for (const PageLabelRecord& label : doc.catalog->pageLabels) result.push_back(label.firstPage);
    return result;
}

// Deleting page 2 turns 4 into 3, sets the destination two to 0 and moves the second label range
// from index 2 to 1. Deleting page 4 leaves 0 for bookmark, destination and link, and -1 for the
// bead.
TEST(PageNumbers, FollowWhenPagesMoveOrGo) {
    const struct {
        const char* what;
        void (*edit)(TTavroPdfDoc&);
        Numbers after;
    } kCases[] = {
        {"nothing", [](TTavroPdfDoc&) {}, {4, 2, 4, 3, 4, 2, 0, 2}},
        {"delete the second", [](TTavroPdfDoc& doc) { DeletePage(doc, 2); }, {3, 0, 3, 2, 3, 1, 0, 1}},
        {"delete the last", [](TTavroPdfDoc& doc) { DeletePage(doc, 4); }, {0, 2, 0, -1, 0, 2, 0, 2}},
        {"last to the front", [](TTavroPdfDoc& doc) { MovePage(doc, 4, 1); }, {1, 3, 1, 0, 1, 3, 0, 3}},
        {"first to the end", [](TTavroPdfDoc& doc) { MovePage(doc, 1, 4); }, {3, 1, 3, 2, 3, 1, 0, 1}},
        {"new page in front", [](TTavroPdfDoc& doc) { MovePage(doc, AddPage(doc), 1); }, {5, 3, 5, 4, 5, 3, 0, 3}},
    };
    for (const auto& test : kCases) {
        SCOPED_TRACE(test.what);
        // It must not matter whether things were imported before the pages changed.
        OpenedDocument late(FourPages()), early(FourPages());
        test.edit(late);
        EXPECT_EQ(NumbersOf(late), test.after);
        // Called for its side effect: everything is read before the edit.
        NumbersOf(early);
        test.edit(early);
        EXPECT_EQ(NumbersOf(early), test.after);
    }
}

bool Restore(TTavroPdfDoc& doc, std::vector<TTavroPdfDoc::PagePlace> pages) {
    return doc.RestorePages(pages);
}

TEST(PageNumbers, AreAsBeforeWhenDeletionsAndMovesAreTakenBack) {
    const Numbers before{4, 2, 4, 3, 4, 2, 0, 2};
    for (const bool isImportedBetween : {false, true}) {
        OpenedDocument doc(FourPages());
        TTavroPdfPage *second = doc.PageAt(1), *third = doc.PageAt(2), *last = doc.PageAt(3);
        // Each number refers to the pages still left: this takes the last, the second and then the
        // third, which has become page 2.
        for (const int32_t page : {4, 2, 2}) DeletePage(doc, page);
        if (isImportedBetween) CompleteImport(doc);
        for (TTavroPdfPage* page : {third, second, last}) ASSERT_TRUE(Restore(doc, {{page}}));
        // A page that is already back in its place cannot be restored again.
        EXPECT_FALSE(Restore(doc, {{last}}));
        EXPECT_EQ(NumbersOf(doc), before);
        MovePage(doc, 3, 1);
        MovePage(doc, 1, 3);
        EXPECT_EQ(NumbersOf(doc), before);
        doc.MovePages(2, 2, 0);
        doc.MovePages(0, 2, 2);
        EXPECT_EQ(NumbersOf(doc), before);
        const std::vector<int32_t> pages = {1, 2, 4};
        EXPECT_EQ(DeletePages(doc, pages), 1);
        TTavroPdfPage* first = doc.RemovedPages().at(0).get();
        EXPECT_FALSE(Restore(doc, {{first, 0}, {first, 1}}));
        // Places count from 0 in the finished document: third was kept and ends up at index 2,
        // between second and last.
        ASSERT_TRUE(Restore(doc, {{first, 0}, {second, 1}, {last, 3}}));
        EXPECT_EQ(NumbersOf(doc), before);
    }
}

TEST(PageNumbers, WhatWasReadBeforeAPageWentLeadsToItWhenItIsBack) {
    for (int32_t page = 1; page <= 4; ++page) {
        OpenedDocument doc(FourPages());
        const Numbers before = NumbersOf(doc);
        TTavroPdfPage* deleted = doc.PageAt(page - 1);
        DeletePage(doc, page);
        ASSERT_TRUE(Restore(doc, {{deleted}}));
        EXPECT_EQ(NumbersOf(doc), before) << page;
    }
}

TEST(PageNumbers, AnotherFileBetweenLeavesTheFirstOnesIntact) {
    OpenedDocument doc(FourPages());
    const std::string other = SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R/Lang(xx)/PageLabels<</Nums[0<</S/A>>]>>>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 7 7]/Contents 4 0 R>>", PdfStreamText("q Q")});
    doc.import->flags = kImportAsPages;
    Open(doc, other);
    CloseImportFile(doc);
    MovePage(doc, 5, 1);

    // The same list as for a new page in front: the label range of the second file adds no entry.
    EXPECT_EQ(NumbersOf(doc), (Numbers{5, 3, 5, 4, 5, 3, 0, 3}));
    LoadAllImportedContent(doc);
    EXPECT_FALSE(doc.catalog->catalog);
    EXPECT_EQ(doc.PageAt(0)->writer->text, "q Q\n");
}

}  // namespace
}  // namespace tavro
