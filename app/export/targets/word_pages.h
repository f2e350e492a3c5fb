#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "app/export/office/page_pictures.h"
#include "engine/api/geometry.h"

namespace rireriredor::exports {

// A word of a page; its baseline counts from the top left corner of the sheet, y down.
struct SourceWord {
    std::u16string text;
    tavro::Point start, end;
    bool followsBlank = false, isInvisible = false;
    double size = 0;  // of its letters

    tavro::Point Middle() const { return {(start.x + end.x) / 2, (start.y + end.y) / 2}; }
};

// A page of the PDF file that LibreOffice has read.
struct SourcePage {
    PageSize size = {};
    double left = 0, top = 0;            // where the page begins that is shown, within all of the sheet
    std::vector<SourceWord> words = {};  // in the order of reading
    // The words, by index and from left to right, that stand on one line and in one column.
    std::vector<std::vector<int32_t>> lines = {};
};

enum class WordFormat { Docx, Doc };

// LibreOffice Writer reads a PDF file as shapes that stand "on page N", which Word's formats cannot say: there they
// would all go to the first page. This gives each page a paragraph, and hangs its shapes on that. Both documents are
// flat OpenDocument text. Empty when the first is none.
//
// It also makes visible shapes of the invisible text over the picture of a scan, one for each word. Those of a line
// become one that is invisible again, where the format can say so.
// Each line of text becomes one shape with the page's own words. `pagesOutOfOrder` gets the numbers of pages where that
// failed for text that reads to the left.
std::string HangShapesOnTheirPages(std::string_view document, const std::vector<SourcePage>& pages,
                                   WordFormat format = WordFormat::Docx,
                                   std::vector<int32_t>* pagesOutOfOrder = nullptr);

}  // namespace rireriredor::exports
