#pragma once

#include <cstdint>
#include <string>

#include "engine/api/handles.h"

namespace rireriredor {

// Sets one column of Helvetica on numbered A4 pages of a new document. Lengths are points.
class ManualWriter {
  public:
    struct Style {
        double size = 10, indent = 12;
        bool bold = false;
        int32_t colour = 0;  // 0x00BBGGRR
    };

    explicit ManualWriter(tavro::Handle document);

    void NewPage();
    void WriteParagraph(std::u16string text, const Style& style);
    // A term, and beside it a paragraph that begins `termWidth` further right.
    void WriteEntry(const std::u16string& term, const Style& ofTerm, double termWidth, const std::u16string& text,
                    const Style& style);
    void Heading(const std::u16string& text);  // with its bookmark
    void Skip(double height) { y_ += height; }
    bool Finish();  // false when a page could not be made

  private:
    void Select(const Style& style) const;
    void MakeRoomForLine(const Style& style);
    size_t FittingLength(const std::u16string& text, double width) const;

    const tavro::Handle document_;
    double y_ = 0;  // of the next baseline, from the top
    int32_t pages_ = 0;
    bool ok_ = true;
};

}  // namespace rireriredor
