#pragma once

#include "app/export/office/office_package.h"
#include "app/export/office/page_pictures.h"
#include "engine/api/handles.h"

namespace rireriredor::exports {

// The document as one to work in (ECMA-376, WordprocessingML): its paragraphs, headings, lists, tables, footnotes and
// pictures in the order in which they are read, on paper of its size.
ExportResult WriteWordDocument(tavro::Handle document, const std::u16string& path, const PageProgress& goOn = {});

}  // namespace rireriredor::exports
