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
};

// A page of the PDF file that LibreOffice has read.
struct SourcePage {
    PageSize size = {};
    double left = 0, top = 0;            // where the page begins that is shown, within all of the sheet
    std::vector<SourceWord> words = {};  // none when all of them can be seen
};

enum class WordFormat { Docx, Doc };

// LibreOffice Writer reads a PDF file as shapes that stand "on page N", which Word's formats cannot say: there they
// would all go to the first page. This gives each page a paragraph, and hangs its shapes on that. Both documents are
// flat OpenDocument text. Empty when the first is none.
//
// It also makes visible shapes of the invisible text over the picture of a scan, one for each word. Those of a line
// become one that is invisible again, where the format can say so.
std::string HangShapesOnTheirPages(std::string_view document, const std::vector<SourcePage>& pages,
                                   WordFormat format = WordFormat::Docx);

}  // namespace rireriredor::exports
