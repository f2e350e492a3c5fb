#pragma once

#include <optional>

#include "engine/document/document.h"

namespace tavro {

// Where drawing goes, and how what is drawn there lies in the content. Coordinates are given in points from the page's
// lower left corner, or from its upper left one with y down, as the document's origin says.
class ContentBuilder {
  public:
    ContentBuilder(TTavroPdfPage& page, ContentStreamWriter& content, double heightFromTop);

    TTavroPdfPage& page;
    ContentStreamWriter& content;

    Point At(double x, double y) const { return {x, fromTop_ ? height_ - y : y}; }
    // The box that has its origin's corner at x and y; its sizes may be negative.
    Rect BoxAt(double x, double y, double width, double height) const;
    // A transformation of the coordinates that are given, as one of those in the content.
    Matrix InContent(const Matrix& matrix) const;
    void Concat(const Matrix& matrix);  // in the content's coordinates
    // Draws a form or an image so that `bbox` of it fills the box.
    void DrawXObjectMatrix(const std::string& name, const Rect& bbox, const Rect& box, const Matrix& turn = {});

  private:
    const bool fromTop_;
    const double height_;
};

// The template that is open for drawing, else the open page; nothing when there is neither. What a page has from its
// file is copied first, and kept as it is: new content comes behind it and starts with a clean state.
std::optional<ContentBuilder> CurrentContentBuilder(TTavroPdfDoc& doc);

// Brackets content that comes from a file: it may end with another scale, a clip or colours of its own.
void SetApart(ContentStreamWriter& content);
// Lets content that is appended to the page's text begin in its user space with a clean state, and likewise what is
// drawn after that.
void BeginApart(TTavroPdfPage& page);

}  // namespace tavro
