#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "engine/api/geometry.h"
#include "engine/api/handles.h"
#include "engine/api/span.h"

// Where the text of a page stands: in rows and cells, and in the columns of its tables. Positions are in points, y up,
// on the page turned so that most of its text reads from left to right.
namespace tavro {

struct ContentTag;

// A cell of a table that lines or tags tell, the way in which To Word has it.
struct KnownCell {
    int32_t table = 0;  // from 1; 0 for text that stands in none
    int32_t row = 0, column = 0, columns = 1;
    int32_t allColumns = 0;      // that the table has
    double left = 0, right = 0;  // how far it reaches
    friend bool operator==(const KnownCell&, const KnownCell&) = default;
};

struct PageTextItem {
    double left, right, y, height;  // y of the baseline, height of the letters
    std::u16string text;            // a word without blanks
    bool followsBlank = false;      // however narrow that is
    int32_t order = 0;              // in which the page is read
    int32_t blanks = 0;             // that are drawn in front of it
    double blankWidth = 0;          // of all of them
    bool opensCell = false;         // surely
    bool isRaised = false;          // a mark or an exponent that belongs to what it touches
    bool isMirrored = false;        // it is placed from where lines begin, which is at the right
    Point middle = {};              // of its baseline, in the page's user space
    int32_t cell = 0;               // words with the same one share a cell, others don't; 0 where nothing tells
    KnownCell known = {};
    int32_t source = 0;  // the operator of the page that shows it
};
// An upright line, or the side of a background.
struct UprightRule {
    double x, bottom, top;
};
struct PageTextItems {
    std::vector<PageTextItem> words = {};  // in the order of reading
    Matrix turn = {};                      // that levelled them, from the page's user space
    std::vector<UprightRule> rules = {};
    bool hasGraphics = false;            // there is more to see than text and straight rules
    int32_t glyphs = 0, unreadable = 0;  // as TShownPage has them
};

// What the page shows, annotations and fields included. Pages count from 1. Any number of threads may ask at once.
// `tags` are those of pdfReadTags, if it is worth while to read them.
int32_t pdfReadTextItems(Handle document, int32_t page, PageTextItems* items,
                         const std::vector<ContentTag>* tags = nullptr);

// Mirrors a page that is mostly Hebrew or Arabic: its first column is the one at the right. Returns whether it is so.
bool MirrorForReading(PageTextItems& items);

struct PageTextCell {
    std::u16string text;  // never empty; in the first column with blanks in front where it is indented
    double left = 0, right = 0;
    int32_t column = 0;
    std::vector<int32_t> words = {};  // by their order
    Span room = {};                   // between the lines beside it, or else as wide as its text
    KnownCell known = {};
    bool isPart = false;  // perhaps: of a number that goes on below it, or above
};

struct PageTextRow {
    double y = 0, height = 0;
    std::vector<PageTextCell> cells = {};  // at least one, in rising columns
    int32_t table = -1;                    // counted over the page; -1 for text that belongs to none
    int32_t list = -1;                     // the same for a table that ShareColumns has found on several pages
    bool beginsPart = false;               // of the table: white or a text stands above it
};

struct PageTextLayout {
    std::vector<PageTextRow> rows = {};  // from the top
    int32_t columnCount = 0;
    std::vector<std::vector<Span>> tables = {};  // how far the cells of their columns reach, from left to right
    size_t knownTables = 0;                      // the last ones, whose columns lines or tags tell
    bool isMirrored = false;                     // the first column stands at the right
};

constexpr int32_t kMostColumns = 16384;  // of a spreadsheet

// Puts the words of a page into rows, cells and columns. This is the one place that decides where columns begin. The
// dots of leaders are left out.
PageTextLayout ArrangeTextItems(PageTextItems items);

// Whether a table of a page goes on on the next one.
bool HasTableOverBreak(const PageTextLayout& page, const PageTextLayout& next);
// Gives tables that go on over page breaks the same columns on all the pages, which follow each other.
void ShareColumns(std::span<PageTextLayout* const> pages);

}  // namespace tavro
