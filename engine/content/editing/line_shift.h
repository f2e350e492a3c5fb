#pragma once

#include <optional>
#include <span>
#include <vector>

#include "engine/content/editing/display_list.h"
#include "engine/content/editing/edited_cell.h"
#include "engine/content/editing/text_replacement.h"
#include "engine/content/operators/text_state.h"

namespace tavro {

// What gives way to a new text on one line.
struct ReplacedPart {
    int32_t run = 0;            // one of that line
    double start = 0, end = 0;  // along the line, on the page
    double width = 0;  // less than its extent where other text stands within it, as in lines of both directions
    EditedCell cell = {};
    bool isInvisible = false;  // laid over a picture, whose words do not move
};

// Where the glyph begins whose code stands at a byte, along the run; the end of the run behind its last one.
double PlaceOfByte(const TextRun& run, size_t byte);
// How far codes move on the text behind them, along the run.
double WidthOfCodes(const TextRun& run, const TextParameters& state, std::span<const CodePiece> codes);

// Numbers in front of strings, so that the new text touches what it touched before. What stands in its cell moves, and
// all other text keeps its place unless the cell runs into it. The dots that lead to a number give way. The new text is
// in the first of the edits.
std::vector<StringEdit> MoveRestOfLine(const PsrContent& content, const PageText& page, const ReplacedPart& part,
                                       std::span<const StringEdit> edits, MovedLine& moved);

// What lies within the line goes with the text: it moves, and becomes longer or shorter.
class LineShift {
  public:
    LineShift(const PageText& page, const MovedLine& line);
    // How something moves on the page. Where its text has gone, that leads to a narrow place between the letters beside
    // it.
    struct Way {
        Matrix matrix;
        bool isTextGone = false;
    };
    // Of what has this box in the line's own directions; nothing when it stays as it is. A box without a width is a
    // place between letters.
    std::optional<Way> Of(const Rect& boxAlongLine) const;
    std::optional<Way> OfPageBox(const Rect& box) const { return Of(toLine_.Apply(box)); }
    const Matrix& ToLine() const { return toLine_; }

  private:
    std::optional<Way> Along(double way) const;
    double At(double place) const;

    MovedLine line_;
    Matrix toLine_;
    double baseline_ = 0, size_ = 0;
};
// Underlines and backgrounds
std::vector<ContentChange> MoveRulesOfLine(const PsrContent& content, const PageText& page, const DisplayList& objects,
                                           const MovedLine& line);
// The boxes that a line is clipped to, such as a cell of a sheet, go with its text and only get wider.
std::vector<ContentChange> WidenClipsOfLine(const PsrContent& content, const PageText& page, const DisplayList& objects,
                                            const MovedLine& line);

}  // namespace tavro
