/*
 * Gives back one placed picture of a page as RGB bytes, at its own pixel size. The stretch of page
 * content that draws it is cut out and must hold exactly one operator; it then becomes the whole
 * content of a new page, behind a matrix that fits picture and page together. The new page keeps
 * the resources of the old one, so names in the drawing still lead to their objects. Its pixels
 * are gathered strip by strip, three bytes each, and a check that fails gives an empty picture.
 */
#include "engine/api/placed_pictures.h"

#include <cmath>

#include "engine/content/operators/content_ops.h"
#include "engine/cos/number_format.h"
#include "engine/document/api/api_frame.h"
#include "engine/document/pages/page_content.h"
#include "engine/render/page_renderer.h"
#include "engine/render/raster/pixel_ops.h"

namespace tavro {
namespace {

constexpr double kMostPixels = 1 << 28;

// Leads from the unit square to a page that the picture fills pixel by pixel, lying as it does on its own page, of
// which only quarter turns and mirrors are taken over. Returns that page's size too.
std::pair<Matrix, Point> PlaceAlone(const Matrix& unitToShown, double width, double height) {
    const Matrix m = unitToShown * Matrix{1, 0, 0, -1, 0, 0};
    const auto along = [](double direction, double length) { return direction < 0 ? -length : length; };
    const auto start = [](double extent) { return extent < 0 ? -extent : 0; };
    // The larger pair tells whether the picture stands upright or lies on its side. Lying with b
    // above and c below zero, a picture of 300 by 200 gets {0, 300, -200, 0, 200, 0} on a page of
    // 200 by 300; the shift of 200 brings it back onto the page.
    if (std::abs(m.a) + std::abs(m.d) >= std::abs(m.b) + std::abs(m.c)) {
        const double x = along(m.a, width), y = along(m.d, height);
        return {{x, 0, 0, y, start(x), start(y)}, {width, height}};
    }
    const double x = along(m.c, height), y = along(m.b, width);
    return {{0, y, x, 0, start(x), start(y)}, {height, width}};
}

TPicture DrawAlone(PageContent page, const TPlacedImage& placed) {
    if (placed.end > page.content.size() || placed.start >= placed.end) return {};
    const std::string drawing = page.content.substr(placed.start, placed.end - placed.start);
    const std::shared_ptr<const PsrContent> content = ParseContentOps(drawing);
    if (content->ops.size() != 1) return {};
    const PsrOp& op = content->ops.front();
    const IPtr<IPdfDict> image =
        op.op == PsrOperator::InlineImage
            ? IPtr<IPdfDict>(InlineImageObject(op))
            : page.source.ResolveKeyDict(page.source.ResolveKeyDict(page.resources, "XObject"), placed.name.c_str());
    const double width = page.source.RealKey(image, "Width", 0), height = page.source.RealKey(image, "Height", 0);
    // Written as a negation so that NaN is turned down as well.
    if (!(width >= 1 && height >= 1 && width * height <= kMostPixels)) return {};

    // Needs the old geometry, so it comes before page.geometry is replaced.
    const auto [place, size] = PlaceAlone(placed.toUser * page.geometry.UserToShown(), width, height);
    page.content.clear();
    for (const double number : {place.a, place.b, place.c, place.d, place.e, place.f})
        page.content += FormatReal(number) + ' ';
    page.content += "cm " + drawing;
    page.geometry = PageGeometry({0, 0, size.x, size.y}, {}, 0);

    TPicture picture{static_cast<int32_t>(size.x), static_cast<int32_t>(size.y), {}};
    picture.pixels.reserve(static_cast<size_t>(3 * width * height));
    RenderOptions options = OptionsForDpi(page.geometry, 72);
    options.exactEdges = true;
    options.stripDone = [&](const Bitmap& strip) {
        // Bytes are appended without a look at the strip's box, so strips have to come from the
        // top down.
        for (const Pixel pixel : strip.pixels) {
            for (int channel = 0; channel < 3; ++channel)
                picture.pixels.push_back(static_cast<uint8_t>(Channel(pixel, channel)));
        }
    };
    RenderCache cache(0);  // nobody will ask for it again at this size
    Bitmap unused;
    return RenderContentToRgb(page, options, cache, unused) ? picture : TPicture();
}

}  // namespace

TPicture pdfReadPlacedImage(Handle document, int32_t page, const TPlacedImage& image) {
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        PageContent content;
        return page > 0 && PageContentOf(doc, page - 1, content) ? DrawAlone(std::move(content), image) : TPicture();
    });
}

}  // namespace tavro
