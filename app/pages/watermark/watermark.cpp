#include "app/pages/watermark/watermark.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <utility>

#include "app/pages/common/page_edits.h"
#include "app/shell/package.h"
#include "engine/api/drawing.h"
#include "engine/api/fonts.h"
#include "engine/api/geometry.h"
#include "engine/api/templates.h"
#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "platform/base/system.h"
#include "platform/base/text.h"

namespace rireriredor::pages {
namespace {

using namespace tavro;

// In the tab's file it tells the watermarks that were added here from those that came with the file. It outlives a
// save.
const std::string& MarkOfTab() {
    static PerTab<std::string> mark;
    if (mark->empty()) {
        mark->resize(16);
        if (!base::RandomBytes(mark->data(), mark->size())) *mark = base::FormatInt(static_cast<int64_t>(TabSerial()));
        for (char& byte : *mark) byte = static_cast<char>('a' + (static_cast<unsigned char>(byte) & 0xF));
    }
    return *mark;
}

// How much smaller something has to be drawn so that it fits on the page, turned as it is.
double ScaleToFit(double width, double height, double angle, Point page) {
    const double turn = angle * std::numbers::pi / 180, along = std::abs(std::cos(turn)),
                 across = std::abs(std::sin(turn));
    return std::min({1.0, page.x / (width * along + height * across), page.y / (width * across + height * along)});
}

// No paper is larger than A0. A page that is comes from a scan without its resolution, and its points are no measure:
// text has to look there as it does on a sheet of A4.
double ScaleOfPaper(Point middle) {
    constexpr double kA0 = 3371, kA4 = 842;
    const double side = 2 * std::max(middle.x, middle.y);
    return side > kA0 ? side / kA4 : 1;
}

// Draws a watermark once for each size of page.
class WatermarkTemplates {
  public:
    WatermarkTemplates(Handle document, const WatermarkSettings& settings) : document_(document), settings_(settings) {}

    bool ReadImage() {
        image_ = base::ReadWholeFile(base::EncodeUtf8(settings_.imagePath)).value_or("");
        return GetImageBufferInfo(document_, image_.data(), ImageLength(), 0, &columns_, &rows_, nullptr, nullptr) &&
               columns_ > 0 && rows_ > 0;
    }

    // 0 when it cannot be drawn.
    int32_t For(double width, double height) {
        int32_t& handle = templates_[{std::lround(width * 100), std::lround(height * 100)}];
        if (!handle) handle = Draw(width, height);
        return handle;
    }

  private:
    uint32_t ImageLength() const { return static_cast<uint32_t>(image_.size()); }

    int32_t Draw(double width, double height) {
        const int32_t handle = pdfBeginTemplate(document_, width, height);
        if (handle <= 0) return 0;
        const Point middle{width / 2, height / 2};
        pdfSaveGraphicsState(document_);
        SetOpacity();
        pdfSetFillColor(document_, settings_.colour);
        pdfRotateCoords(document_, settings_.angle, middle.x, middle.y);
        const bool isDrawn = image_.empty() ? DrawText(middle) : DrawImage(middle, settings_.scale * width);
        pdfRestoreGraphicsState(document_);
        pdfEndTemplate(document_);
        return isDrawn && pdfMarkWatermarkTemplate(document_, handle, MarkOfTab().c_str()) ? handle : 0;
    }

    void SetOpacity() {
        if (settings_.opacity >= 1) return;
        if (state_ <= 0) {
            TExtGStateParams params;
            pdfInitExtGState(&params);
            params.fillAlpha = params.strokeAlpha = static_cast<float>(settings_.opacity);
            state_ = pdfCreateExtGState(document_, &params);
        }
        pdfSetExtGState(document_, state_);
    }

    bool DrawText(Point middle) const {
        constexpr double kHalfCapitalHeight = 0.35, kPartForText = 0.96;
        const char16_t* text = settings_.text.c_str();
        const auto setFont = [&](double size) {
            return SetFont(document_, u"Helvetica", 700u << kFontWeightShift, size, true) > 0;
        };
        double size = settings_.fontSize * ScaleOfPaper(middle);
        if (!setFont(size)) return false;
        const Point room{2 * kPartForText * middle.x, 2 * kPartForText * middle.y};
        size *= ScaleToFit(pdfTextWidth(document_, text), size, settings_.angle, room);
        return setFont(size) && pdfWriteText(document_, middle.x - pdfTextWidth(document_, text) / 2,
                                             middle.y - kHalfCapitalHeight * size, text);
    }

    bool DrawImage(Point middle, double width) const {
        width *= ScaleToFit(width, width * rows_ / columns_, settings_.angle, {2 * middle.x, 2 * middle.y});
        const double height = width * rows_ / columns_;
        return PlaceImageBuffer(document_, middle.x - width / 2, middle.y - height / 2, width, height, image_.data(),
                                ImageLength()) > 0;
    }

    const Handle document_;
    const WatermarkSettings& settings_;
    std::string image_;
    int32_t columns_ = 0, rows_ = 0, state_ = 0;
    std::map<std::pair<long, long>, int32_t> templates_;  // by hundredths of points
};

}  // namespace

int32_t ApplyWatermark(Handle document, const WatermarkSettings& settings, std::u16string& error) {
    WatermarkTemplates templates(document, settings);
    if (!settings.imagePath.empty() && !templates.ReadImage()) {
        error = u"Could not read the image " + settings.imagePath;
        return 0;
    }
    int32_t count = 0;
    PageSteps steps(u"Watermark", settings.pages.size());
    for (const int32_t page : settings.pages) {
        if (!steps.Next()) {
            error = u"You have stopped it. All pages are as they were.";
            return 0;
        }
        const PageGeometry shown = GeometryOf(document, page);
        const int32_t handle = templates.For(shown.Width(), shown.Height());
        if (!handle) continue;
        const PageDrawing drawing(document, page);
        count += drawing.IsOpen() && pdfPlaceTemplate(document, handle, 0, 0, shown.Width(), shown.Height());
    }
    if (count == 0) error = u"No page could take the watermark";
    return count;
}

int32_t RemoveAddedWatermarks(Handle document) {
    constexpr int32_t kEveryPage = -1;
    return pdfRemoveWatermark(document, kEveryPage, MarkOfTab().c_str());
}

}  // namespace rireriredor::pages
