/*
 * Lays out a stamp in its own points, with the origin at the lower left, and hands the parts to a
 * sink. PlayStamp chooses the layout by the stamp's style; those with text draw the frame first,
 * so that the rest lies on top of it. Texts are measured by the same sink that draws them, and
 * letters are made smaller where a text is wider than its room. An image has no frame and takes up
 * the whole stamp. The dynamic line is used by the Dynamic and CustomText styles only.
 */
#include "app/annotwriters/stamps/stamp_playback.h"

#include <algorithm>

#include "app/annotwriters/geometry/plane.h"
#include "app/annotwriters/stamps/stamp_catalogue.h"

namespace rireriredor::tools {
namespace {

// An estimate that serves for all fonts; the baselines are placed by it.
constexpr double kCapitalHeight = 0.72;                                // of the font size
constexpr double kFrameInset = 1, kFrameRadius = 5, kLeastMargin = 2;  // of text, from the sides

int32_t Tint(int32_t color) {
    int32_t tint = 0;
    for (const int shift : {0, 8, 16}) {
        const int32_t level = color >> shift & 0xFF;
        // Moves a channel 42% of the way to white: 46 becomes 46 + 87 = 133. It cannot pass 255,
        // so no channel spills into the next.
        tint |= (level + static_cast<int32_t>(static_cast<float>(255 - level) * 0.42f)) << shift;
    }
    return tint;
}

std::vector<std::u16string> SplitStampLines(const StampSpec& spec) {
    // Starts with one line, so even an empty text has one. Carriage returns are dropped, which
    // makes a CR LF pair a single break.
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

// Keeps references to the spec and the sink, so it must not outlive the call that made it.
class StampPlayer {
  public:
    StampPlayer(const StampSpec& spec, StampSink& sink)
        : spec_(spec), sink_(sink), box_{0, 0, spec.width, spec.height} {}

    void PlayDynamic(const std::u16string& dynamicLine) {
        constexpr double kMargin = 9, kAbove = 8, kLineSize = 8.5;
        DrawStampFrame(kFrameInset, kFrameRadius);
        const double room = box_.x1 - 2 * kMargin;
        const StampFont title = Fitting(spec_.text, Font(SizeOr(12.5), spec_.bold), room);
        // Puts the tops of the capitals 8 points below the upper edge: at a height of 52 and a
        // size of 12.5 the baseline is at 52 - 8 - 9 = 35.
        sink_.Text({kMargin, box_.y1 - kAbove - kCapitalHeight * title.size}, spec_.text, title, spec_.textColor);
        if (dynamicLine.empty()) return;
        const StampFont font = Fitting(dynamicLine, Font(kLineSize, false), room);
        sink_.Text({kMargin, kMargin}, dynamicLine, font, spec_.textColor);
    }

    void PlayStandard() {
        constexpr double kInnerInset = 4.5, kInnerRadius = 3, kIconLeft = 12, kIconSize = 22, kTextLeft = 44;
        DrawStampFrame(kFrameInset, kFrameRadius);
        sink_.Box(Grown(box_, -kInnerInset), kInnerRadius, {.stroke = Tint(spec_.fillColor), .width = 0.8});
        // The text starts at 44 even when the stamp has no icon.
        DrawStampIcon(spec_.icon, {kIconLeft, (box_.y1 - kIconSize) / 2}, kIconSize, spec_.textColor, sink_);
        const StampFont font =
            Fitting(spec_.text, Font(SizeOr(14), spec_.bold), box_.x1 - kTextLeft - kInnerInset - kLeastMargin);
        sink_.Text({kTextLeft, MiddleBaseline(font)}, spec_.text, font, spec_.textColor);
    }

    void PlaySignHere() {
        DrawStampFrame(kFrameInset, kFrameRadius);
        // Fitted before it is placed, as both the left edge and the baseline depend on the final
        // size.
        const StampFont font = Fitting(spec_.text, Font(SizeOr(14), spec_.bold), box_.x1 - 2 * kLeastMargin);
        sink_.Text({CentredLeft(spec_.text, font), MiddleBaseline(font)}, spec_.text, font, spec_.textColor);
    }

    void PlayCustomText(const std::u16string& dynamicLine) {
        constexpr double kInset = 0.75, kRadius = 2, kLineStep = 1.2, kDynamicShare = 0.8;
        constexpr double kSmallest = 2, kSizeStep = 0.5;
        DrawStampFrame(kInset, kRadius);
        const std::vector<std::u16string> given = SplitStampLines(spec_);
        const size_t dynamicLines = dynamicLine.empty() ? 0 : 1;
        const double room = box_.x1 - 2 * kLeastMargin;
        // Without a size of its own the text starts at 12 points, or at 10 from three lines up,
        // the dynamic one included.
        double size = SizeOr(given.size() + dynamicLines > 2 ? 10 : 12);
        // A long text goes on in another line, and gets smaller letters when there is no room for that.
        std::vector<std::u16string> lines = given;
        // Each try also wraps the text anew into lines, which the code below goes on to use. The
        // width is checked as well as the height, because a single word longer than the room
        // cannot be broken.
        const auto fits = [&] {
            lines = Wrapped(given, Font(size, spec_.bold), room);
            return kLineStep * size * static_cast<double>(lines.size() + dynamicLines) <= box_.y1 - 2 * kInset &&
                   std::ranges::all_of(lines, [&](const std::u16string& line) {
                       return sink_.MeasureText(line, Font(size, spec_.bold)) <= room;
                   });
        };
        while (!fits() && size > kSmallest) size -= kSizeStep;
        // When no line had to be broken, only the first is bold, as a heading. Otherwise all of
        // them are, as the heading may run over several. This has to be counted before the dynamic
        // line is added.
        const size_t boldLines = lines.size() > given.size() ? lines.size() : 1;
        if (dynamicLines) lines.push_back(dynamicLine);
        const double pitch = kLineStep * size;
        // Centres the block, whose last line has no gap below it. For three lines of size 10 in a
        // height of 54 the baselines are at 36.8, 24.8 and 12.8.
        double y = (static_cast<double>(lines.size()) * pitch + box_.y1 - (pitch - size)) / 2 - kCapitalHeight * size;
        for (size_t i = 0; i < lines.size(); ++i) {
            const bool isDynamic = dynamicLines && i + 1 == lines.size();
            StampFont font = Font(isDynamic ? kDynamicShare * size : size, spec_.bold && !isDynamic && i < boldLines);
            // The loop above reserved height for this line but did not measure its width.
            if (isDynamic) font = Fitting(lines[i], font, room);
            // A line too wide for the stamp starts at the margin instead of left of the edge.
            sink_.Text({std::max(CentredLeft(lines[i], font), kLeastMargin), y}, lines[i], font, spec_.textColor);
            y -= pitch;
        }
    }

  private:
    void DrawStampFrame(double inset, double radius) {
        const double width = StampBorderWidth(spec_);
        // The dash lengths depend on the border's width, so both use the same one.
        sink_.Box(Grown(box_, -inset), radius,
                  {spec_.fillColor, spec_.borderColor, width, DashPattern(spec_.dashStyle, width)});
    }
    double SizeOr(double ofStyle) const { return spec_.fontSize > 0 ? spec_.fontSize : ofStyle; }
    StampFont Font(double size, bool bold) const {
        return {spec_.fontName, size, bold, spec_.italic, spec_.outlineText};
    }
    // A font with smaller letters where the text is wider than its room.
    StampFont Fitting(const std::u16string& text, StampFont font, double room) {
        const double width = sink_.MeasureText(text, font);
        // Shrinks in proportion: a text 200 wide at size 14 gets size 7 in a room of 100. With no
        // room at all the size is left alone, as it would become zero or negative.
        if (width > room && room > 0) font.size *= room / width;
        return font;
    }
    // Breaks lines at their blanks.
    std::vector<std::u16string> Wrapped(const std::vector<std::u16string>& given, const StampFont& font, double room) {
        std::vector<std::u16string> lines;
        for (const std::u16string& line : given) {
            lines.emplace_back();
            for (size_t start = 0, end = 0; start < line.size(); start = end) {
                // A word takes the blanks before it along: "AB  CD" gives "AB" and "  CD". If only
                // blanks are left, the search finds nothing and the rest of the line is the last
                // word.
                end = std::min(line.find(u' ', line.find_first_not_of(u' ', start)), line.size());
                const std::u16string word = line.substr(start, end - start);
                // A word is put on an empty line without measuring, so one that is too long gets a
                // line to itself.
                if (!lines.back().empty() && sink_.MeasureText(lines.back() + word, font) > room) {
                    // The blanks at the break are dropped; inside a line they stay.
                    lines.push_back(word.substr(std::min(word.find_first_not_of(u' '), word.size())));
                } else {
                    lines.back() += word;
                }
            }
        }
        return lines;
    }
    // Centres the capitals, not the whole line: size 14 in a height of 41 gives (41 - 10.08) / 2 =
    // 15.46.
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
