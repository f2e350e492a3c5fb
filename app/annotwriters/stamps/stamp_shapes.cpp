#include "app/annotwriters/stamps/stamp_shapes.h"

#include <algorithm>
#include <cmath>

#include "app/annotwriters/stamps/stamp_appearance.h"
#include "app/annotwriters/stamps/stamp_catalogue.h"
#include "app/annotwriters/stamps/stamp_record.h"
#include "engine/api/annotation_details.h"

namespace rireriredor::tools {
namespace {

using namespace tavro;

constexpr double kSmallestStandardStamp = 4, kSmallestCustomStamp = 2;

std::u16string ContentsOf(const Created& shape) {
    return shape.text.empty() ? shape.stamp.text : shape.stamp.text + u'\n' + shape.text;
}

// The engine raises a stamp that is too flat, which would distort a picture.
int32_t WritePlainStamp(const AnnotPage& page, const Created& shape) {
    const PdfRect r = page.toUser.Apply(shape.Box());
    const int32_t handle = pdfStampAnnot(page.document, shape.stamp.stampNameIndex, r.x0, r.y0, r.Width(), r.Height(),
                                         shape.style.author, shape.stamp.text, ContentsOf(shape));
    if (handle <= 0) return 0;
    if (shape.stamp.stampNameIndex < 0) pdfSetAnnotIconName(page.document, handle, "Custom");
    SetAnnotRect(page, handle, shape.Box());
    pdfSetAnnotTurns(page.document, handle, static_cast<int32_t>(std::lround(shape.style.rotation / 90)));
    return handle;
}

bool Draw(const AnnotPage& page, int32_t handle, const Created& shape) {
    const StampSpec& spec = shape.stamp;
    return (spec.borderColor == kNoStampColor ||
            pdfSetAnnotColor(page.document, handle, kAnnotBorderColor, 0, spec.borderColor)) &&
           DrawStampAppearance(page.document, handle, spec, shape.text) &&
           pdfSetAnnotPrivateText(page.document, handle, EncodeStampRecord({spec, shape.text}));
}

int32_t WriteStampWithAppearance(const AnnotPage& page, const Created& shape) {
    const int32_t handle = WritePlainStamp(page, shape);
    if (!handle || Draw(page, handle, shape)) return handle;
    pdfDeleteAnnot(page.document, handle);
    return 0;
}

int32_t WriteTextStampFallback(const AnnotPage& page, const Created& shape) {
    constexpr int32_t kRed = 0x0000FF;
    constexpr double kSmallestTextBox = 4;
    const PdfRect r = page.toUser.Apply(shape.Box());
    const int32_t handle = pdfFreeTextAnnot(page.document, r.x0, r.y0, std::max(r.Width(), kSmallestTextBox),
                                            std::max(r.Height(), kSmallestTextBox), shape.style.author,
                                            ContentsOf(shape), kFreeTextCenter);
    if (handle <= 0) return 0;
    pdfSetAnnotSubject(page.document, handle, u"Stamp");
    pdfSetAnnotBorderWidth(page.document, handle, 2);
    pdfSetAnnotColor(page.document, handle, kAnnotTextColor, 0, kRed);
    return handle;
}

// A stamp without its StampRecord is a mere picture: its opacity can change, but it is never drawn anew.
StampRecord RecordOf(const AnnotPage& page, int32_t handle) {
    return DecodeStampRecord(pdfGetAnnotPrivateText(page.document, handle))
        .value_or(StampRecord{ImageStampSpec({}, 0, 0), {}});
}

}  // namespace

int32_t WriteStampShape(const AnnotPage& page, const Created& shape) {
    const StampSpec& spec = shape.stamp;
    const double least = shape.kind == ToolKind::Stamp ? kSmallestStandardStamp : kSmallestCustomStamp;
    if (shape.Box().Width() < least || shape.Box().Height() < least) return 0;
    if (const int32_t drawn = WriteStampWithAppearance(page, shape); drawn || spec.style == StampStyle::Image)
        return drawn;
    const bool engineKnowsIt = spec.stampNameIndex >= 0 && !spec.dynamic;
    const int32_t handle = engineKnowsIt ? WritePlainStamp(page, shape) : WriteTextStampFallback(page, shape);
    pdfSetAnnotOpacity(page.document, handle, spec.opacity);
    return handle;
}

void ReadStampShape(const AnnotPage& page, const TAnnotationInfo&, Created& shape) {
    StampRecord record = RecordOf(page, shape.Handle());
    shape.stamp = std::move(record.spec);
    shape.stamp.opacity = static_cast<float>(shape.style.opacity);
    shape.text = std::move(record.secondLine);
}

bool RedrawStampShape(const AnnotPage& page, const Created& shape) {
    StampRecord drawn = RecordOf(page, shape.Handle());
    drawn.spec.opacity = shape.stamp.opacity;
    const bool onlyFades = drawn.spec.style == StampStyle::Image || drawn == StampRecord{shape.stamp, shape.text};
    return onlyFades ? pdfSetAnnotOpacity(page.document, shape.Handle(), shape.stamp.opacity) != 0
                     : Draw(page, shape.Handle(), shape);
}

}  // namespace rireriredor::tools
