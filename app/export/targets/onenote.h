#pragma once

#include "app/export/office/office_package.h"
#include "app/export/targets/outside_targets.h"

namespace rireriredor::exports {

struct PageImage {
    std::string png;
    int32_t width, height;  // points
};

// A page in OneNote's schema of 2013: the PDF file as an attachment, then the pictures.
std::string BuildOneNotePageXml(const std::u16string& pageId, const std::u16string& title,
                                const std::u16string& pdfPath, const std::vector<PageImage>& images);

// Sends the document as a new page of the unfiled notes; where that fails, through a OneNote printer.
ExportResult SendToOneNote(tavro::Handle document, const std::u16string& pdfPath, const std::u16string& title,
                           const OfficeTargetAvailability& targets = ProbeOfficeTargets());

}  // namespace rireriredor::exports
