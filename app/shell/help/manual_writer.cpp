/*
 * Lays out text line by line on the pages of a PDF, keeping the next baseline in y_ and starting a
 * page when a line would not fit. WriteParagraph does the breaking: for each line it calls
 * MakeRoomForLine, then measures with FittingLength, writes and moves y_ down. Entries and
 * headings are built on it. Create the writer on an open document and call Finish once at the end,
 * as that closes the last page.
 */
#include "app/shell/help/manual_writer.h"

#include "engine/api/drawing.h"
#include "engine/api/fonts.h"
#include "engine/api/outline.h"
#include "engine/api/pages.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor {
namespace {

constexpr double kPageWidth = 595, kPageHeight = 842;
constexpr double kTop = 56, kBottom = 800, kLeft = 56, kWidth = 483, kFooterLine = 812;
constexpr double kLeading = 1.45;
constexpr int32_t kFromTopLeft = 1;
constexpr ManualWriter::Style kFooter{.size = 8, .indent = 0, .colour = 0x808080};
constexpr ManualWriter::Style kHeading{.size = 14, .indent = 0, .bold = true, .colour = 0xED3A7C};

}  // namespace

ManualWriter::ManualWriter(tavro::Handle document) : document_(document) {
    tavro::pdfSetOrigin(document, kFromTopLeft);
    NewPage();
}

void ManualWriter::Select(const Style& style) const {
    tavro::SetFont(document_, u"Helvetica", style.bold ? tavro::kFontBold : 0, style.size, 0);
    tavro::pdfSetFillColor(document_, style.colour);
}

void ManualWriter::NewPage() {
    // The first call has no page to close; the increment also makes the footer count from 1.
    if (pages_++ && !tavro::pdfCloseOpenPage(document_)) ok_ = false;
    if (!tavro::pdfAppendPage(document_)) ok_ = false;
    tavro::pdfSetPageWidth(document_, kPageWidth);
    tavro::pdfSetPageHeight(document_, kPageHeight);
    y_ = kTop;
    Select(kFooter);
    const std::u16string footer = base::DecodeUtf8("RirerIredor User Manual  -  page " + base::FormatInt(pages_));
    tavro::pdfWriteText(document_, kLeft, kFooterLine, footer.c_str());
}

void ManualWriter::MakeRoomForLine(const Style& style) {
    if (y_ + 1.5 * style.size > kBottom) NewPage();
    // Comes after NewPage, which leaves the footer's font and colour selected. FittingLength also
    // measures with the font chosen here.
    Select(style);
}

// How much of a text fits into a line: up to a blank where there is one, and at least one character.
size_t ManualWriter::FittingLength(const std::u16string& text, double width) const {
    std::u16string line = text;
    while (line.size() > 1 && tavro::pdfTextWidth(document_, line.c_str()) > width) {
        const size_t blank = line.rfind(u' ');
        // Drops the last word, or one character where no blank is left but a leading one. The
        // length stays at least 1 that way, so WriteParagraph always gets on.
        line.resize(blank && blank != std::u16string::npos ? blank : line.size() - 1);
    }
    return line.size();
}

void ManualWriter::WriteParagraph(std::u16string text, const Style& style) {
    while (!text.empty()) {
        MakeRoomForLine(style);
        const size_t length = FittingLength(text, kWidth - style.indent);
        tavro::pdfWriteText(document_, kLeft + style.indent, y_, text.substr(0, length).c_str());
        y_ += kLeading * style.size;
        // Skips the blanks at the break, so the next line doesn't begin with them. At the end of
        // the text find_first_not_of gives npos, and everything is erased.
        text.erase(0, text.find_first_not_of(u' ', length));
    }
}

void ManualWriter::WriteEntry(const std::u16string& term, const Style& ofTerm, double termWidth,
                              const std::u16string& text, const Style& style) {
    Style ofText = style;
    ofText.indent += termWidth;
    MakeRoomForLine(ofTerm);
    tavro::pdfWriteText(document_, kLeft + ofTerm.indent, y_, term.c_str());
    // Begins on the term's baseline, because writing the term left y_ alone. With a larger size
    // than the term's, the text could be moved to a new page without it.
    WriteParagraph(text, ofText);
}

void ManualWriter::Heading(const std::u16string& text) {
    // 6 * 14 = 84 points, so a heading that would start below 716 goes to a new page.
    constexpr double kWithFirstLines = 6 * kHeading.size;  // a heading never ends a page
    if (y_ + kWithFirstLines > kBottom) NewPage();
    y_ += (y_ > kTop ? 1.2 : 0.4) * kHeading.size;
    WriteParagraph(text, kHeading);
    tavro::pdfAddBookmark(document_, text.c_str(), 0, pages_, 0);
}

bool ManualWriter::Finish() {
    // Closes the page even after an earlier failure, since ok_ is tested second.
    return tavro::pdfCloseOpenPage(document_) && ok_;
}

}  // namespace rireriredor
