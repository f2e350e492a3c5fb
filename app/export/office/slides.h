#pragma once

#include "app/export/office/office_package.h"
#include "app/export/office/page_pictures.h"

namespace rireriredor::exports {

// A slide for each page, of the first one's size: its picture, described by the beginning of its text. The resolution
// is kept within 36 and 300. A page that cannot be drawn ends the export.
ExportResult WritePptx(tavro::Handle document, const std::u16string& path, int32_t dpi, const PageProgress& goOn = {});

}  // namespace rireriredor::exports
