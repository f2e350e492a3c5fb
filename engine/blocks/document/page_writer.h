#pragma once

#include <vector>

#include "engine/blocks/document/block_joiner.h"
#include "engine/blocks/document/note_writer.h"
#include "engine/blocks/heads/line_numbers.h"
#include "engine/blocks/heads/running_heads.h"

namespace tavro {

// How a page goes out. Apart, nothing goes on over its ends; line by line, it has no columns and notes either.
enum class PageWay : uint8_t { Usual, Apart, ByLine };

// What is known of all pages before one is written.
struct KnownPages {
    std::vector<DocumentMeasures> papers;  // for that of most pages, and for others
    HeadsOfPages heads;
    std::vector<NumberedLines> numberedLines;
    size_t withContent = 0;  // up to the last one that has some
    double evenShift = 0;    // by which the sheets of even pages were moved to the left
};

// Writes pages into the sections of a document, one behind the other.
class PageWriter {
  public:
    PageWriter(DocumentBlocks& document, KnownPages& pages, const std::vector<ContentTag>& tags, WordLedger& ledger)
        : document_(document),
          pages_(pages),
          joiner_(document, measures_, tags, ledger),
          notes_(document, joiner_, ledger) {}

    void Write(const PageSheet& sheet, PageWay way);
    void Close() { joiner_.Close(); }

  private:
    std::vector<FlowBand> Arrange(const PageSheet& sheet, PageWay way);
    void KeepEmptyPage(std::vector<FlowBand>& bands);
    void HangMargins(const PageSheet& sheet, std::vector<FlowBand>& bands);
    void WriteBands(const PageSheet& sheet, std::vector<FlowBand>& bands);

    DocumentSection& SectionFor(const PageSheet& sheet, const FlowBand& band, bool hasNewHeads, bool beginsPage);
    void AddHeads(DocumentSection& section);
    bool BeginsPart();

    DocumentBlocks& document_;
    KnownPages& pages_;
    DocumentMeasures measures_ = pages_.papers.at(0);  // for the paper of the page
    Span sides_ = {};                                  // between which the text of the page runs
    BlockJoiner joiner_;
    NoteWriter notes_;
    size_t page_ = 0;  // from 0
    PageWay lastWay_ = PageWay::Usual;
    std::vector<Span> columns_;  // with which the last page ended
    size_t part_ = SIZE_MAX;     // of the pages' heads, that the last section has
    bool hasHeads_ = false;      // it has some
    bool isPicture_ = false;     // its pages are pictures
};

}  // namespace tavro
