/*
 * Draws a text or an image as a template and places it on pages, then finds and takes off such
 * templates again by a mark stored with them. ApplyWatermark asks WatermarkTemplates for a
 * template of each page's size, so pages of equal size share one. MarkFor writes the settings into
 * the mark, and ReadMark gets them back when PresentWatermarks gathers what a document holds. The
 * mark is also the identity of a watermark: RemoveWatermarks takes it to tell which one goes, so
 * writer and reader have to keep the same order of parts.
 */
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
#include "engine/api/pages.h"
#include "engine/api/templates.h"
#include "platform/base/files.h"
#include "platform/base/hash.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/base/text_fields.h"

namespace rireriredor::pages {
namespace {

using namespace tavro;

// The settings as they are written into the file, with the watermark. The text is the last of them: it may hold
// anything.
constexpr std::string_view kMarkVersion = "1", kTextMark = "text", kImageMark = "image", kBetween = ";";

// Gives for instance "1;48;255;0.3;45;0.5;text;DRAFT" for red text. The pages are not in it, so
// the same settings applied twice to different pages count as one watermark. An image is told by
// the hash of its bytes, not by its path.
std::string MarkFor(const WatermarkSettings& settings, std::string_view image) {
    std::string mark(kMarkVersion);
    // ReadMark reads these by position. A change of their order or number needs a new version, or
    // marks in existing files would be misread.
    for (const double number :
         {settings.fontSize, static_cast<double>(settings.colour), settings.opacity, settings.angle, settings.scale}) {
        mark.append(kBetween).append(base::FormatShortest(number));
    }
    mark.append(kBetween).append(image.empty() ? kTextMark : kImageMark).append(kBetween);
    return mark + (image.empty() ? base::EncodeUtf8(settings.text) : base::HashText(image));
}

// Each TakeUpTo cuts one part off the front, so what is left at the end is the whole text, even if
// that holds a semicolon. Another version, or a number that cannot be read, gives no settings; the
// mark itself still serves to find and remove the watermark.
std::optional<WatermarkSettings> ReadMark(std::string_view mark) {
    if (base::TakeUpTo(mark, kBetween) != kMarkVersion) return {};
    double numbers[5];
    for (double& number : numbers) {
        const std::optional<double> read = base::ParseReal(base::TakeUpTo(mark, kBetween));
        // NaN would pass through the clamp below, and casting it to an integer is undefined.
        if (!read || !std::isfinite(*read)) return {};
        number = *read;
    }
    const bool isText = base::TakeUpTo(mark, kBetween) == kTextMark;
    return WatermarkSettings{.text = isText ? base::DecodeUtf8(mark) : u"",
                             .fontSize = numbers[0],
                             .colour = static_cast<int32_t>(std::clamp(numbers[1], 0.0, double{0xFFFFFF})),
                             .opacity = numbers[2],
                             .angle = numbers[3],
                             .scale = numbers[4],
                             .imageHash = isText ? "" : std::string(mark)};
}

// How much smaller something has to be drawn so that it fits on the page, turned as it is.
double ScaleToFit(double width, double height, double angle, Point page) {
    // The box around a turned rectangle is width * along + height * across wide. At 45 degrees,
    // 1000 by 48 needs about 741 points each way, so a page 595 wide gives a scale of about 0.80.
    // The 1.0 keeps small things from being enlarged.
    const double turn = angle * std::numbers::pi / 180, along = std::abs(std::cos(turn)),
                 across = std::abs(std::sin(turn));
    return std::min({1.0, page.x / (width * along + height * across), page.y / (width * across + height * along)});
}

// No paper is larger than A0. A page that is comes from a scan without its resolution, and its points are no measure:
// text has to look there as it does on a sheet of A4.
double ScaleOfPaper(Point middle) {
    constexpr double kA0 = 3371, kA4 = 842;
    // The middle is half the page, so this is the longer side. A page 8420 points long gives 10,
    // and text of 48 points is drawn at 480; up to and including A0 the size stays as set.
    const double side = 2 * std::max(middle.x, middle.y);
    return side > kA0 ? side / kA4 : 1;
}

// Draws a watermark once for each size of page.
class WatermarkTemplates {
  public:
    // Keeps a reference to the settings, which have to outlive this object.
    WatermarkTemplates(Handle document, const WatermarkSettings& settings) : document_(document), settings_(settings) {}

    // Has to succeed before For is called for an image: an empty image_ is what makes Draw and
    // MarkFor take the text. The check for positive columns also keeps DrawImage from dividing by
    // zero.
    bool ReadImage() {
        image_ = base::ReadWholeFile(base::EncodeUtf8(settings_.imagePath)).value_or("");
        return GetImageBufferInfo(document_, image_.data(), ImageLength(), 0, &columns_, &rows_, nullptr, nullptr) &&
               columns_ > 0 && rows_ > 0;
    }

    // 0 when it cannot be drawn.
    int32_t For(double width, double height) {
        // A new entry starts as 0, which also stands for a failed drawing, so the next page of
        // that size tries again. Rounding to hundredths lets sizes that differ only by noise share
        // a template.
        int32_t& handle = templates_[{std::lround(width * 100), std::lround(height * 100)}];
        if (!handle) handle = Draw(width, height);
        return handle;
    }

  private:
    uint32_t ImageLength() const { return static_cast<uint32_t>(image_.size()); }

    // Where a group is needed, the text is drawn at full strength into an inner template, and an
    // outer one places that with the opacity. At 0.3, an overlap of two letters would otherwise
    // come out at 1 - 0.7 * 0.7 = 0.51.
    int32_t Draw(double width, double height) {
        // Joined letters overlap, as in Arabic, and would be darker there if each had the opacity.
        const bool isInGroup = image_.empty() && settings_.opacity < 1;
        int32_t handle =
            isInGroup ? pdfBeginGroupTemplate(document_, width, height) : pdfBeginTemplate(document_, width, height);
        if (handle <= 0) return 0;
        const Point middle{width / 2, height / 2};
        // Saved so that rotation, colour and opacity end with the drawing. The restore and the end
        // of the template also run when drawing fails, to keep the calls paired.
        pdfSaveGraphicsState(document_);
        if (!isInGroup) SetOpacity();
        pdfSetFillColor(document_, settings_.colour);
        pdfRotateCoords(document_, settings_.angle, middle.x, middle.y);
        bool isDrawn = image_.empty() ? DrawText(middle) : DrawImage(middle, settings_.scale * width);
        pdfRestoreGraphicsState(document_);
        pdfEndTemplate(document_);
        if (isDrawn && isInGroup) {
            // From here `handle` is the outer template. It is the one that is marked and returned,
            // as it is the one that pages place.
            const int32_t group = std::exchange(handle, pdfBeginTemplate(document_, width, height));
            if (handle <= 0) return 0;
            SetOpacity();
            isDrawn = pdfPlaceTemplate(document_, group, 0, 0, width, height);
            pdfEndTemplate(document_);
        }
        return isDrawn && pdfMarkWatermarkTemplate(document_, handle, MarkFor(settings_, image_).c_str()) ? handle : 0;
    }

    void SetOpacity() {
        if (settings_.opacity >= 1) return;
        // Made once and shared by the templates of all sizes, since the opacity is the same for
        // them.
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
        // The font has to be set before the width can be measured. The measured width gives the
        // scale, then the font is set again, and the text is centred by its width at the final
        // size.
        double size = settings_.fontSize * ScaleOfPaper(middle);
        if (!setFont(size)) return false;
        const Point room{2 * kPartForText * middle.x, 2 * kPartForText * middle.y};
        size *= ScaleToFit(pdfTextWidth(document_, text), size, settings_.angle, room);
        // Text is placed by its baseline, so it starts below the middle by half the height of a
        // capital: 16.8 points at size 48.
        return setFont(size) && pdfWriteText(document_, middle.x - pdfTextWidth(document_, text) / 2,
                                             middle.y - kHalfCapitalHeight * size, text);
    }

    bool DrawImage(Point middle, double width) const {
        // The height follows from the proportions of the image. At half of a page 595 wide, an
        // image of 2000 by 1000 is 297.5 by 148.75 points before it is fitted.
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
        // Pages done before the stop keep their watermark here. The message holds only because the
        // caller puts the content back when it gets 0.
        if (!steps.Next()) {
            error = u"You have stopped it. All pages are as they were.";
            return 0;
        }
        const PageGeometry shown = GeometryOf(document, page);
        const int32_t handle = templates.For(shown.Width(), shown.Height());
        // A page whose template failed is skipped without being opened, and does not count.
        if (!handle) continue;
        const PageDrawing drawing(document, page);
        count += drawing.IsOpen() && pdfPlaceTemplate(document, handle, 0, 0, shown.Width(), shown.Height());
    }
    if (count == 0) error = u"No page could take the watermark";
    return count;
}

std::vector<PresentWatermark> PresentWatermarks(Handle document) {
    std::vector<PresentWatermark> present;
    for (int32_t page = 1; page <= pdfPageCount(document); ++page) {
        for (const std::string& mark : pdfGetWatermarks(document, page)) {
            auto known = std::ranges::find(present, mark, &PresentWatermark::mark);
            if (known == present.end()) known = present.insert(known, {mark, {}, ReadMark(mark)});
            // Pages are visited in ascending order, so looking at the last one is enough to list a
            // page once when it has the same mark twice. The lists stay sorted, which a binary
            // search in the commands relies on.
            if (known->pages.empty() || known->pages.back() != page) known->pages.push_back(page);
        }
    }
    return present;
}

std::vector<PresentWatermark> WatermarksToChange(Handle document, int32_t page) {
    std::vector<PresentWatermark> present = PresentWatermarks(document);
    std::vector<PresentWatermark> onPage;
    const std::vector<std::string> marks = pdfGetWatermarks(document, page);
    // Goes backwards to have the topmost first. Each match is moved out of `present` and erased,
    // so a second copy of its mark finds nothing: marks A, B, A give A, B.
    for (auto mark = marks.rbegin(); mark != marks.rend(); ++mark) {
        const auto found = std::ranges::find(present, *mark, &PresentWatermark::mark);
        if (found == present.end()) continue;  // a page may have one twice
        onPage.push_back(std::move(*found));
        present.erase(found);
    }
    // With nothing on the page nothing was moved out, so `present` is still the whole list of the
    // document.
    return onPage.empty() ? present : onPage;
}

int32_t RemoveWatermarks(Handle document, const PageList& pages, const std::string* mark) {
    int32_t count = 0;
    for (const int32_t page : pages)
        count += std::max(pdfRemoveWatermark(document, page, mark ? mark->c_str() : nullptr), 0);
    return count;
}

}  // namespace rireriredor::pages
