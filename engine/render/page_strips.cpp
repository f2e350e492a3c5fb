#include "engine/render/page_strips.h"

#include <algorithm>
#include <utility>

namespace tavro {

PageStrips::PageStrips(const TTavroPdfDoc& doc, int32_t pageIndex, int32_t width, int32_t height, PageParts parts)
    : doc_(doc), pageIndex_(pageIndex), width_(width), height_(height), parts_(std::move(parts)) {
    // 48 MB. The usual paper at 300 dpi is one strip: each strip goes through the page's content again.
    constexpr int64_t kStripPixels = 12'000'000;
    const int64_t strips = std::clamp<int64_t>((int64_t{width} * height - 1) / kStripPixels + 1, 1, height);
    rows_ = static_cast<int32_t>((height - 1) / strips + 1);
}

Bitmap* PageStrips::Draw(int32_t top, int32_t bottom) {
    const auto place = [&](const PageGeometry& page) {
        RenderOptions options = OptionsForSize(page, width_, height_);
        options.area.y0 = top;
        options.area.y1 = std::min(bottom, height_);
        return options;
    };
    return DrawDocumentPage(doc_, pageIndex_, parts_, place, strip_) ? &strip_ : nullptr;
}

}  // namespace tavro
