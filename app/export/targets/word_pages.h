#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "app/export/office/page_pictures.h"

namespace rireriredor::exports {

// A page of the PDF file that LibreOffice has read.
struct SourcePage {
    PageSize size = {};
    double left = 0, top = 0;  // where the page begins that is shown, within all of the sheet
};

// LibreOffice Writer reads a PDF file as shapes that stand "on page N", which Word's formats cannot say: there they
// would all go to the first page. This gives each page a paragraph, and hangs its shapes on that. Both documents are
// flat OpenDocument text. Empty when the first is none.
std::string HangShapesOnTheirPages(std::string_view document, const std::vector<SourcePage>& pages);

}  // namespace rireriredor::exports
