#include <algorithm>
#include <iterator>
#include <memory>
#include <utility>

#include "engine/api/page_blocks.h"
#include "engine/blocks/document/page_writer.h"
#include "engine/blocks/document/whole_text.h"
#include "engine/blocks/drawings/editable_picture_texts.h"
#include "engine/blocks/heads/texts_beside.h"
#include "engine/blocks/pages/facing_pages.h"
#include "engine/blocks/pages/page_columns.h"
#include "engine/blocks/paragraphs/text_habits.h"
#include "engine/blocks/sheet/lined_forms.h"
#include "engine/blocks/sheet/sheet_tags.h"

namespace tavro {
namespace {

// The order of all steps. `faults` are the pages that have lost or doubled words: one of the guesses about them was
// wrong.
DocumentBlocks Arrange(std::vector<PageSheet> sheets, const std::vector<ContentTag>& tags,
                       const std::vector<PageWay>& ways, std::vector<WordLedger::Pages>& faults) {
    DocumentBlocks document;
    KnownPages pages;
    WordLedger ledger(sheets);

    // How the text is written
    ApplyTags(sheets, tags);
    pages.numberedLines = TakeLineNumbers(sheets, document, ledger);
    const std::shared_ptr<const TextHabits> habits = FindTextHabits(sheets);
    DocumentMeasures measures = MeasureLetters(sheets, habits->pitches);
    MeasureLetterSpacing(sheets);
    document.areLettersSpaced = AreLettersSpaced(sheets);
    document.areLettersKerned = AreLettersKerned(sheets);
    for (const PageSheet& sheet : sheets)
        std::ranges::move(DrawnTextsOf(sheet), std::back_inserter(document.drawnTexts));

    // What stands around it
    pages.heads = TakeRunningHeads(sheets, measures.bodySize, ledger);
    document.areEvenOthers = pages.heads.areEvenOthers;
    for (PageSheet& sheet : sheets) TakeMarginNotes(sheet);
    TakeSideTexts(sheets);
    for (size_t page = 0; page < sheets.size(); ++page) {
        if (!sheets[page].words.empty() || !sheets[page].pictures.empty()) pages.withContent = page + 1;
    }

    // Between which margins it runs
    pages.evenShift = FaceMargins(sheets, pages.heads.areEven);
    document.areMarginsFacing = pages.evenShift != 0;
    measures.columnStarts = FindCommonColumns(sheets);
    pages.papers = MeasureMargins(sheets, pages.heads.kinds, measures);
    document.arePagesWhole = pages.papers[0].arePagesWhole;
    if (document.arePagesWhole) std::ranges::fill(pages.heads.starts, PageStart::Other);

    // How wide a form is doesn't tell how wide the text may be.
    for (PageSheet& sheet : sheets) std::ranges::move(FindLinedForms(sheet), std::back_inserter(sheet.pictureRows));

    // Page by page
    std::vector<std::pair<int32_t, SheetComment>> comments;  // by their pages
    PageWriter writer(document, pages, tags, ledger);
    for (size_t page = 0; page < sheets.size(); ++page) {
        writer.Write(sheets[page], ways[page]);
        for (SheetComment& comment : sheets[page].comments)
            comments.emplace_back(sheets[page].page, std::move(comment));
        sheets[page] = {};
    }
    writer.Close();
    faults = ledger.FindFaults();

    // What only the whole text tells
    SettleDividedWords(document);
    FindBody(document, habits->pitches);
    FindHeadings(document);
    FindLooksOfHeadings(document);
    SetAlignOfShortTexts(document);
    SetDirections(document);
    CountLists(document);
    LinkPlaces(document, std::move(comments));
    return document;
}

// Pages that were joined come apart first. False when nothing is left to try.
bool MakePlainer(const std::vector<WordLedger::Pages>& faults, std::vector<PageWay>& ways) {
    const std::vector<PageWay> before = ways;
    for (const auto& [first, end] : faults) {
        for (size_t page = first; page < end; ++page)
            ways[page] = ways[page] == PageWay::Usual && end - first > 1 ? PageWay::Apart : PageWay::ByLine;
    }
    return ways != before;
}

}  // namespace

DocumentBlocks ArrangeSheets(std::vector<Sheet> read, const std::vector<ContentTag>& tags) {
    constexpr int kMostTries = 4;  // a page that is plainer may change those behind it
    std::vector<PageSheet> sheets;
    for (Sheet& sheet : read) sheets.emplace_back(std::move(sheet));
    read.clear();
    std::vector<PageWay> ways(sheets.size());
    for (int tries = 1;; ++tries) {
        std::vector<WordLedger::Pages> faults;
        DocumentBlocks document = Arrange(sheets, tags, ways, faults);
        if (tries < kMostTries && MakePlainer(faults, ways)) continue;
        for (const auto& [first, end] : faults) {
            for (size_t page = first; page < end; ++page) document.flawedPages.push_back(sheets[page].page);
        }
        return document;
    }
}

}  // namespace tavro
