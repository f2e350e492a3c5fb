/*
 * Draws an SVG picture into pixels that the caller owns. The picture is first turned into the
 * content of a page of exactly width by height points, and that page is rendered at 72 dpi, so
 * that one point becomes one pixel. The caller's pixels are written only after the rendering, with
 * two colour channels changing places.
 */
#include "engine/api/pictures.h"

#include <algorithm>

#include "engine/document/api/api_frame.h"
#include "engine/render/page_renderer.h"
#include "engine/render/raster/pixel_ops.h"
#include "engine/svg/svg_resources.h"

namespace tavro {
namespace {

constexpr int32_t kLargestSide = 4096;

// A page in memory that shows the drawing.
std::optional<PageContent> PicturePage(std::string_view svg, uint32_t color, int32_t width, int32_t height) {
    SvgResources resources({});
    SvgHost host = resources.Host();
    // The lowest byte comes first: 0x0000FF gives 1, 0, 0.
    for (uint32_t i = 0; i < 3; ++i) host.currentColor[i] = (color >> (8 * i) & 255) / 255.0;
    PageContent page;
    if (!ConvertSvgToContent(svg, 0, 0, width, height, host, page.content)) return std::nullopt;
    page.resources = resources.UsedIn(page.content);
    page.geometry = PageGeometry({0, 0, double(width), double(height)}, {}, 0);
    return page;
}

// Keeps bits 8 to 15 and 24 to 31, while channels 0 and 2 go to bits 16 and 0.
Pixel WithRedLast(Pixel p) {
    return (p & 0xFF00FF00) | Channel(p, 0) << 16 | Channel(p, 2);
}

}  // namespace

int32_t RenderSvgPicture(const char* svg, size_t length, uint32_t color, int32_t width, int32_t height,
                         uint32_t* pixels) try {
    if (!svg || !pixels || width < 1 || height < 1 || width > kLargestSide || height > kLargestSide) return 0;
    const std::optional<PageContent> page = PicturePage({svg, length}, color, width, height);
    if (!page) return 0;

    // Kept for its working memory: the objects of a picture are not seen again.
    static RenderCache cache(size_t{1} << 20);
    RenderOptions options = OptionsForDpi(page->geometry, 72);
    options.background = 0;
    options.exactEdges = true;
    Bitmap bitmap;
    RenderContentToRgb(*page, options, cache, bitmap);
    // The caller must have room for width times height pixels.
    std::transform(bitmap.pixels.begin(), bitmap.pixels.end(), pixels, WithRedLast);
    return -1;
} catch (...) {
    ReportException(nullptr);
    return 0;
}

}  // namespace tavro
