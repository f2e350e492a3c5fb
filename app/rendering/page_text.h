#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/api/text.h"

// The text of pages and where it stands. Positions are in the page's user space: PageMapping leads to the view.
namespace rireriredor {

// A line of text, or the part of one that is selected or was found.
struct SelectionRect {
    int32_t page;
    float minX, minY, maxX, maxY;
    std::optional<tavro::TTextQuad> quad = {};  // its corners, in the direction of the text
    bool goesOn = false;                        // on the baseline of the one before: told of TextPiece::boxes

    tavro::Rect Box() const { return {minX, minY, maxX, maxY}; }
    bool Leans() const;  // the box also covers parts of others then
};

struct TextPiece {
    std::u16string text;
    std::vector<SelectionRect> lines;  // to be painted
    std::vector<SelectionRect> boxes;  // of selected text: one for each of its lines
};

// The text of one page, read when the object is made. For one thread at a time.
class PageText {
  public:
    PageText(tavro::Handle document, int32_t page);
    ~PageText();
    PageText(const PageText&) = delete;
    PageText& operator=(const PageText&) = delete;

    // What a drag takes between two points, each x and y. Null is the beginning and the end of the page; without any
    // point that is all that the page shows, with comments and fields.
    TextPiece Between(const float* from, const float* to) const;
    TextPiece RunningText() const;  // what a drag takes of a page that it goes over as a whole
    std::vector<TextPiece> FindAll(const std::u16string& text, bool matchCase) const;
    std::vector<tavro::TTextQuad> LineQuads() const;  // all its lines, each with its direction
    // The whole text, with a blank line before what stands apart: headings, captions, notes, running titles.
    std::u16string Blocks() const;

  private:
    TextPiece PieceOf(const tavro::PsrFindResult& match) const;
    TextPiece Select(const float* from, const float* to, bool isDragged) const;

    tavro::Handle document_, context_;
    int32_t page_;
    bool loaded_ = false;
};

// A page's text in reading order, with spaces and line feeds. Only one thread at a time may ask this of a document.
std::u16string PageTextOf(tavro::Handle document, int32_t page);

// ---- Selections, for the thread of the window. What they read of a document is kept until ForgetPageText.

// A point on a page: it stays where it is when the view scrolls, zooms or turns.
struct PagePoint {
    int32_t page = 0;
    float x = 0, y = 0;
    friend bool operator==(const PagePoint&, const PagePoint&) = default;
};
// A coordinate that stands for the beginning of the page's text as a start, and for its end as an end.
constexpr float kBeyondPage = 1e9f;

// The text between two points, line by line in its own order. Appends to `rects`; false when there is nothing.
bool SelectionRects(tavro::Handle document, const PagePoint& start, const PagePoint& end,
                    std::vector<SelectionRect>* rects);
// The text between two points, with CR LF between the lines. `boxes` get one for each line.
std::u16string TextBetween(tavro::Handle document, const PagePoint& start, const PagePoint& end,
                           std::vector<SelectionRect>* boxes = nullptr);
const std::vector<SelectionRect>& PageLineBoxes(tavro::Handle document, int32_t page);
// Has to be called whenever pages have changed or another document is shown.
void ForgetPageText();

}  // namespace rireriredor
