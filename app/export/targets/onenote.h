#pragma once

#include "app/export/office/office_package.h"
#include "app/export/office/page_pictures.h"
#include "app/export/targets/outside_targets.h"

namespace rireriredor::exports {

struct PageImage {
    std::string png;
    int32_t width, height;  // points
};

// A page in OneNote's schema of 2013: the PDF file as an attachment, then the pictures.
std::string BuildOneNotePageXml(const std::u16string& pageId, const std::u16string& title,
                                const std::u16string& pdfPath, const std::vector<PageImage>& images);

// Prints the document through a OneNote printer; in the fake mode it writes the page instead.
ExportResult SendToOneNote(tavro::Handle document, const std::u16string& pdfPath, const std::u16string& title,
                           const PageProgress& goOn = {},
                           const OfficeTargetAvailability& targets = ProbeOfficeTargets());

}  // namespace rireriredor::exports
