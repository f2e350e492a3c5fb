#include "app/annotwriters/stamps/stamp_playback.h"

#include <algorithm>

#include "app/annotwriters/geometry/plane.h"
#include "app/annotwriters/stamps/stamp_catalogue.h"

namespace rireriredor::tools {
namespace {

constexpr double kCapitalHeight = 0.72;  // of the font size
constexpr double kFrameInset = 1, kFrameRadius = 5;

int32_t Tint(int32_t color) {
    int32_t tint = 0;
    for (const int shift : {0, 8, 16}) {
        const int32_t level = color >> shift & 0xFF;
        tint |= (level + static_cast<int32_t>(static_cast<float>(255 - level) * 0.42f)) << shift;
    }
    return tint;
}

std::vector<std::u16string> SplitStampLines(const StampSpec& spec) {
    std::vector<std::u16string> lines(1);
    for (const char16_t unit : spec.text) {
        if (unit == u'\n') {
            lines.emplace_back();
        } else if (unit != u'\r') {
            lines.back() += unit;
        }
    }
    return lines;
}

class StampPlayer {
  public:
    StampPlayer(const StampSpec& spec, StampSink& sink)
        : spec_(spec), sink_(sink), box_{0, 0, spec.width, spec.height} {}

    void PlayDynamic(const std::u16string& dynamicLine) {
        constexpr double kMargin = 9, kAbove = 8, kLineSize = 8.5;
        DrawStampFrame(kFrameInset, kFrameRadius);
        const StampFont title = Font(SizeOr(12.5), spec_.bold);
        sink_.Text({kMargin, box_.y1 - kAbove - kCapitalHeight * title.size}, spec_.text, title, spec_.textColor);
        if (!dynamicLine.empty()) sink_.Text({kMargin, kMargin}, dynamicLine, Font(kLineSize, false), spec_.textColor);
    }

    void PlayStandard() {
        constexpr double kInnerInset = 4.5, kInnerRadius = 3, kIconLeft = 12, kIconSize = 22, kTextLeft = 44;
        DrawStampFrame(kFrameInset, kFrameRadius);
        sink_.Box(Grown(box_, -kInnerInset), kInnerRadius, {.stroke = Tint(spec_.fillColor), .width = 0.8});
        DrawStampIcon(spec_.icon, {kIconLeft, (box_.y1 - kIconSize) / 2}, kIconSize, spec_.textColor, sink_);
        const StampFont font = Font(SizeOr(14), spec_.bold);
        sink_.Text({kTextLeft, MiddleBaseline(font)}, spec_.text, font, spec_.textColor);
    }

    void PlaySignHere() {
        DrawStampFrame(kFrameInset, kFrameRadius);
        const StampFont font = Font(SizeOr(14), spec_.bold);
        sink_.Text({CentredLeft(spec_.text, font), MiddleBaseline(font)}, spec_.text, font, spec_.textColor);
    }

    void PlayCustomText(const std::u16string& dynamicLine) {
        constexpr double kInset = 0.75, kRadius = 2, kLeastLeft = 2, kDynamicShare = 0.8;
        DrawStampFrame(kInset, kRadius);
        std::vector<std::u16string> lines = SplitStampLines(spec_);
        if (!dynamicLine.empty()) lines.push_back(dynamicLine);
        const double size = SizeOr(lines.size() > 2 ? 10 : 12), pitch = 1.2 * size;
        double y = (static_cast<double>(lines.size()) * pitch + box_.y1 - (pitch - size)) / 2 - kCapitalHeight * size;
        for (const std::u16string& line : lines) {
            const bool isDynamic = !dynamicLine.empty() && &line == &lines.back();
            const StampFont font = Font(isDynamic ? kDynamicShare * size : size, spec_.bold && &line == &lines.front());
            sink_.Text({std::max(CentredLeft(line, font), kLeastLeft), y}, line, font, spec_.textColor);
            y -= pitch;
        }
    }

  private:
    void DrawStampFrame(double inset, double radius) {
        const double width = StampBorderWidth(spec_);
        sink_.Box(Grown(box_, -inset), radius,
                  {spec_.fillColor, spec_.borderColor, width, DashPattern(spec_.dashStyle, width)});
    }
    double SizeOr(double ofStyle) const { return spec_.fontSize > 0 ? spec_.fontSize : ofStyle; }
    StampFont Font(double size, bool bold) const {
        return {spec_.fontName, size, bold, spec_.italic, spec_.outlineText};
    }
    double MiddleBaseline(const StampFont& font) const { return (box_.y1 - kCapitalHeight * font.size) / 2; }
    double CentredLeft(const std::u16string& text, const StampFont& font) {
        return (box_.x1 - sink_.MeasureText(text, font)) / 2;
    }

    const StampSpec& spec_;
    StampSink& sink_;
    const PdfRect box_;
};

}  // namespace

void PlayStamp(const StampSpec& spec, const std::u16string& dynamicLine, StampSink& sink) {
    StampPlayer player(spec, sink);
    switch (spec.style) {
        case StampStyle::Dynamic:
            return player.PlayDynamic(dynamicLine);
        case StampStyle::Standard:
            return player.PlayStandard();
        case StampStyle::SignHere:
            return player.PlaySignHere();
        case StampStyle::CustomText:
            return player.PlayCustomText(dynamicLine);
        case StampStyle::Image:
            return sink.Image({0, 0, spec.width, spec.height}, spec.imagePath);
    }
}

}  // namespace rireriredor::tools
