#include "app/annotwriters/stamps/stamp_shapes.h"

namespace rireriredor::tools {

int32_t WriteStampShape(const AnnotPage& page, const Created& shape) {
    const PdfRect box = page.toUser.Apply(shape.Box());
    return tavro::pdfStampAnnot(page.document, shape.stamp.stampNameIndex, box.x0, box.y0, box.Width(), box.Height(),
                                shape.style.author, shape.stamp.text, nullptr);
}

void ReadStampShape(const AnnotPage&, const tavro::TAnnotationInfo& info, Created& shape) {
    shape.stamp.text = info.subject;
}

bool RedrawStampShape(const AnnotPage&, const Created&) {
    return false;
}

}  // namespace rireriredor::tools
