#pragma once

#include <array>
#include <vector>

#include "engine/blocks/heads/running_heads.h"
#include "engine/blocks/paragraphs/paragraphs.h"

namespace tavro {

// Where text begins and ends on pages of one kind; 0 where that isn't known.
struct PageBounds {
    double top = 0, bottom = 0;
};

// What all pages of one paper have in common: the size and the distances of their lines, their margins and columns.
struct DocumentMeasures {
    Span sides;                        // between which text runs on a page with one column
    double hair = 0;                   // by which those are wider than the text, so that all of its lines are inside
    double width = 0, height = 0;      // of the pages for which that holds
    std::vector<double> columnStarts;  // where columns begin that several pages have
    double bodySize = 10;              // of the letters that most of the text has
    double pitch = 12;                 // of their lines
    double top = 0, bottom = 0;        // where their text begins and ends
    std::array<PageBounds, 4> bounds;  // by PageKind
    double usualTop = 0;               // where most pages begin, if they do
    size_t pages = 0;                  // that aren't empty
    bool arePagesWhole = false;        // each begins with something new
};

// Knows only the letters and their lines. Once heads and notes are out of the sheets, MeasureMargins tells the rest.
DocumentMeasures MeasureLetters(const std::vector<PageSheet>& sheets, const LinePitches& pitches);
// The measures of each paper, first those of the one that most pages have.
std::vector<DocumentMeasures> MeasureMargins(const std::vector<PageSheet>& sheets, const std::vector<PageKind>& kinds,
                                             const DocumentMeasures& letters);

// Whether so many letters are the text of a document, however long the programs are that it shows.
bool IsTextBesidePrograms(double letters, double lettersOfPrograms);

}  // namespace tavro
