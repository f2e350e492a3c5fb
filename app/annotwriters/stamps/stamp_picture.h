#pragma once

#include <string>

#include "app/annotwriters/records/shape.h"
#include "app/chrome/painter.h"
#include "engine/api/documents.h"
#include "engine/api/geometry.h"

namespace rireriredor::tools {

// A stamp that is on no page yet, for the gallery and under the pointer. It is written into a document of its own and
// drawn by the engine, so it looks as it will on the page. An image that cannot be read is a grey box with its name.
class StampPicture {
  public:
    // Laid out for a box of these proportions, in whose middle an image keeps its own.
    StampPicture(const StampSpec& spec, const std::u16string& dynamicLine, double width, double height);
    ~StampPicture();
    StampPicture(const StampPicture&) = delete;
    StampPicture& operator=(const StampPicture&) = delete;

    void Draw(const Painter& painter, const PdfRect& box, const tavro::Matrix& toPixels) const;
    void Draw(const Painter& painter, const RECT& target) const;

  private:
    bool Write(const StampSpec& spec, const std::u16string& dynamicLine, const PdfRect& place);

    const tavro::Handle document_ = tavro::pdfNewPDF();
    const PdfRect box_;
    int32_t annotation_ = 0;
};

}  // namespace rireriredor::tools
