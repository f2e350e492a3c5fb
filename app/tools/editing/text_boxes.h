#pragma once

#include <vector>

#include "app/annotwriters/records/shape.h"
#include "engine/api/free_text.h"

// The boxes of texts on a page. What is written is seen whole and on its page, whatever is done to the text or its box.
// A box keeps the width that somebody gave it, and only its height follows its lines. Text that was clicked onto the
// page goes on in its line.
namespace rireriredor::tools {

constexpr double kEndless = 1e7;  // a width in which no line is broken
constexpr double kSmallestTextBox = 8;

tavro::TFreeTextLayout LayoutOf(const Created& shape, double width);
bool GoesOnInLine(const Created& shape);  // nobody has given the box its width

// What was done to `before` has made `shape` of it, which gets the box that its text needs now.
void KeepTextWhole(Created& shape, const Created& before);
// Called after KeepTextWhole: tells the user when fewer lines are seen than before, since the page is too small for
// them.
void TellOfLinesLost(const std::vector<Created>& before);
// Tells which letters and lines of a text its page can't show, if there are any.
void TellWhatIsNotSeen(const Created& shape);

// The steps of KeepTextWhole. The box's top left corner stays where it is seen.
void ResizeBox(Created& shape, double width, double height);
void MoveAsItReads(Created& shape, PdfPt way);
void Widen(Created& shape, double width);     // the side stays at which its lines begin
void FitToLines(Created& shape);              // as far as its page goes on
void MakeRoomForLines(Created& shape);        // downwards
bool BreaksTypedWords(const Created& shape);  // that were clicked onto the page, at its edge
bool LiesOnPage(const Created& shape);

}  // namespace rireriredor::tools
