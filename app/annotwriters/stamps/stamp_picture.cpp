/*
 * Makes a picture of a stamp by writing it as an annotation into a small document and letting the
 * annotation painter draw that. The constructor does all the writing, so drawing changes nothing
 * and can be repeated at different sizes. An image whose file cannot be had or drawn is replaced
 * by a text stamp with the file's name. The destructor deletes the document.
 */
#include "app/annotwriters/stamps/stamp_picture.h"

#include <algorithm>
#include <cmath>

#include "app/annotwriters/geometry/plane.h"
#include "app/annotwriters/painting/annot_painter.h"
#include "app/annotwriters/stamps/stamp_appearance.h"
#include "app/annotwriters/stamps/stamp_catalogue.h"
#include "engine/api/annotations.h"
#include "engine/api/pages.h"
#include "platform/base/disk_answer.h"
#include "platform/base/files.h"
#include "platform/base/text.h"

namespace rireriredor::tools {
namespace {

PdfRect FittedInto(const PdfRect& box, double width, double height) {
    // Halved because it is measured from the centre to both sides. An image of 200 by 100 in a box
    // of 100 by 100 gets 0.25, and so reaches 50 to the left and right and 25 up and down.
    const double scale = std::min(box.Width() / width, box.Height() / height) / 2;
    const PdfPt centre = CentreOf(box);
    return {centre.x - scale * width, centre.y - scale * height, centre.x + scale * width, centre.y + scale * height};
}

// Whether a picture can be read at once: this paints, and its disk may not answer.
bool IsAtHand(const std::u16string& picture) {
    const std::string path = base::EncodeUtf8(picture);
    // The task holds its own copy of the path, not a reference to the local one.
    return base::AskDisk(path, [path] { base::ReadWholeFile(path); });
}

StampSpec PlaceholderFor(const StampSpec& image) {
    StampSpec spec = TextStampSpec(base::DecodeUtf8(base::FileName(base::EncodeUtf8(image.imagePath))), false);
    spec.fillColor = 0xF0F0F0;
    spec.textColor = 0x404040;
    // Replaces the 1.5 that StampBorderWidth gives a text stamp without a width.
    spec.lineWidth = 1;
    spec.bold = false;
    return spec;
}

}  // namespace

StampPicture::StampPicture(const StampSpec& spec, const std::u16string& dynamicLine, double width, double height)
    : box_{0, 0, width, height} {
    tavro::pdfCreateNewPDF(document_, nullptr);
    tavro::pdfAppendPage(document_);
    if (spec.style != StampStyle::Image) {
        Write(spec, dynamicLine, box_);
    } else if (!IsAtHand(spec.imagePath) || !Write(spec, {}, FittedInto(box_, spec.width, spec.height))) {
        // The placeholder fills the whole box instead of keeping the image's proportions. If a
        // failed image left an annotation behind, it is not painted, since annotation_ now names
        // this one.
        Write(PlaceholderFor(spec), {}, box_);
    }
    tavro::pdfCloseOpenPage(document_);
}

StampPicture::~StampPicture() {
    tavro::pdfDeleteDocument(document_);
}

bool StampPicture::Write(const StampSpec& spec, const std::u16string& dynamicLine, const PdfRect& place) {
    // The size of 1 by 1 is provisional; the next call sets the real place, before the appearance
    // is drawn.
    annotation_ = tavro::pdfStampAnnot(document_, tavro::kStampOtherName, 0, 0, 1, 1, nullptr, nullptr, nullptr);
    return tavro::pdfSetAnnotRect(document_, annotation_, place.x0, place.y0, place.Width(), place.Height()) &&
           DrawStampAppearance(document_, annotation_, spec, dynamicLine);
}

void StampPicture::Draw(const Painter& painter, const PdfRect& box, const tavro::Matrix& toPixels) const {
    // Clamped because converting a double that an int32_t cannot hold is undefined.
    const auto pixel = [](double value) { return static_cast<int32_t>(std::clamp(value, -1e8, 1e8)); };
    // One pixel more on each side, so that the dropped fractions cut nothing off at the edges.
    const PdfRect seen = Grown(toPixels.Apply(box), 1);
    PaintAnnot(painter, {pixel(seen.x0), pixel(seen.y0), pixel(seen.x1), pixel(seen.y1)}, document_, annotation_,
               StretchMatrix(box_, box) * toPixels);
}

void StampPicture::Draw(const Painter& painter, const RECT& target) const {
    const double left = target.left, bottom = target.bottom;
    // Turns y round, as it points down in the target. For left 10, top 20, right 110 and bottom 70
    // the box is 100 by 50; its corner (0, 0) goes to (10, 70) and (100, 50) to (110, 20).
    Draw(painter, {0, 0, target.right - left, bottom - target.top}, {1, 0, 0, -1, left, bottom});
}

}  // namespace rireriredor::tools
