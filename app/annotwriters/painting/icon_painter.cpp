/*
 * Plays small drawing programs written with PDF-like operators and paints them through a Painter.
 * DrawIconProgram fits the icon into a rectangle, DrawIconStream splits the program at blanks, and
 * IconPlayer takes the tokens one by one. Operands come before their operator, so numbers wait in
 * operands_ until a word uses them. Points are converted to pixels as the path is built, while
 * colors and pen width stay in force from one figure to the next.
 */
#include "app/annotwriters/painting/icon_painter.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "app/annotwriters/painting/figures.h"
#include "platform/base/numbers.h"

namespace rireriredor::tools {
namespace {

constexpr std::string_view kBlanks = " \n\r\t";
constexpr double kThinnestPen = 0.75;

class IconPlayer {
  public:
    IconPlayer(const Painter& painter, const tavro::Matrix& toPixels, int32_t color, double opacity)
        : painter_(painter), toPixels_(toPixels), color_(color), opacity_(opacity) {}

    // Numbers are stored, and any other token is run as an operator. Numbers beyond the eighth are
    // dropped.
    void Take(std::string_view token) {
        if (const std::optional<double> number = base::ParseReal(token)) {
            if (count_ < operands_.size()) operands_[count_++] = *number;
            return;
        }
        // The first group that knows the name takes it. An unknown word changes nothing, but still
        // uses up the operands before it.
        if (!BuildPath(token) && !PaintPath(token)) SetState(token);
        // Clearing the values as well as the count makes an operand that the next operator lacks
        // read as 0.
        operands_ = {};
        count_ = 0;
    }
    bool HasPainted() const { return hasPainted_; }

  private:
    PdfPt PointAt(size_t operand) const { return toPixels_.Apply(PdfPt{operands_[operand], operands_[operand + 1]}); }

    // Operands from 0 to 1 become a 0x00BBGGRR color: 1, 0.5, 0 gives levels 255, 128, 0 and so
    // 0x0080FF. Values outside the range are clamped.
    int32_t ColorOf(size_t red, size_t green, size_t blue) const {
        const auto level = [&](size_t i) {
            return static_cast<int32_t>(std::lround(std::clamp(operands_[i], 0.0, 1.0) * 255));
        };
        return level(red) | level(green) << 8 | level(blue) << 16;
    }

    bool BuildPath(std::string_view name) {
        // Worked out before the name is known; operators with fewer operands ignore the spare
        // points, which come from zeros.
        const PdfPt a = PointAt(0), b = PointAt(2), c = PointAt(4);
        if (name == "m")
            path_.MoveTo(a.x, a.y);
        else if (name == "l")
            path_.LineTo(a.x, a.y);
        else if (name == "c")
            path_.CurveTo(a.x, a.y, b.x, b.y, c.x, c.y);
        else if (name == "v")
            path_.CurveTo(path_.End().x, path_.End().y, a.x, a.y, b.x, b.y);
        else if (name == "y")
            path_.CurveTo(a.x, a.y, b.x, b.y, b.x, b.y);
        else if (name == "h")
            path_.Close();
        else
            return false;
        return true;
    }

    bool PaintPath(std::string_view name) {
        // The starred forms are painted just like the plain ones.
        if (name.size() == 2 && name.back() == '*') name.remove_suffix(1);
        const auto isOneOf = [&](std::string_view letters) {
            return name.size() == 1 && letters.find(name) != name.npos;
        };
        if (!isOneOf("fSsbBn")) return false;
        // Stroking does not close a figure by itself, so s and b need this; for f the filled area
        // is the same either way.
        if (isOneOf("fsb")) path_.Close();
        if (isOneOf("fbB")) painter_.Fill(path_, static_cast<COLORREF>(fill_), opacity_);
        // Runs after the fill, so that the fill does not cover the inner half of the line. The pen
        // width is in icon units and is scaled to pixels, but never goes below kThinnestPen, so
        // small icons keep their lines.
        if (isOneOf("SsbB"))
            painter_.Stroke(path_,
                            RoundPenOf(stroke_, std::max(width_ * toPixels_.MeanScale(), kThinnestPen), opacity_));
        hasPainted_ |= name != "n";
        // Each painting operator ends the path, even n, which drops it unpainted and does not
        // count as painting.
        path_ = {};
        return true;
    }

    void SetState(std::string_view name) {
        // The caller's color replaces the fill alone; strokes keep the color that G or RG set, or
        // black.
        if (name == "%C%") fill_ = color_;
        // Gray uses its one operand for all three levels: 0.5 gives 0x808080.
        if (name == "g") fill_ = ColorOf(0, 0, 0);
        if (name == "G") stroke_ = ColorOf(0, 0, 0);
        if (name == "rg") fill_ = ColorOf(0, 1, 2);
        if (name == "RG") stroke_ = ColorOf(0, 1, 2);
        if (name == "w") width_ = operands_[0];
    }

    const Painter& painter_;
    VectorPath path_;
    tavro::Matrix toPixels_;
    int32_t color_, fill_ = 0xFFFFFF, stroke_ = 0;
    double opacity_, width_ = 1;
    std::array<double, 8> operands_{};
    size_t count_ = 0;
    bool hasPainted_ = false;
};

}  // namespace

bool DrawIconStream(const Painter& painter, const tavro::Matrix& toPixels, std::string_view program, int32_t color,
                    double opacity) {
    IconPlayer player(painter, toPixels, color, opacity);
    for (size_t start = program.find_first_not_of(kBlanks); start != program.npos;) {
        const size_t end = program.find_first_of(kBlanks, start);
        // At the last token end is npos; substr then stops at the end of the program, and the next
        // search returns npos and ends the loop.
        player.Take(program.substr(start, end - start));
        start = program.find_first_not_of(kBlanks, end);
    }
    return player.HasPainted();
}

void DrawIconProgram(const Painter& painter, const RECT& within, const tavro::IconProgram& icon, int32_t color,
                     double opacity) {
    const double width = within.right - within.left, height = within.bottom - within.top;
    const double scale = std::min(width / icon.width, height / icon.height);
    // Icon y runs up and pixel y runs down, hence the negative scale and the offset from the
    // bottom. A 20 by 20 icon in a rectangle 40 wide and 30 high gets scale 1.5 and a left margin
    // of 5: its lower left corner lands at (5, 30), its upper right at (35, 0).
    const tavro::Matrix toPixels{scale,
                                 0,
                                 0,
                                 -scale,
                                 within.left + (width - scale * icon.width) / 2,
                                 within.bottom - (height - scale * icon.height) / 2};
    DrawIconStream(painter, toPixels, icon.program, color, opacity);
}

const tavro::IconProgram& NoteIconProgram(int32_t icon) {
    return tavro::NoteIconPrograms[std::clamp<int32_t>(icon, tavro::kNoteComment, tavro::kNoteParagraph)];
}

const tavro::IconProgram& AttachmentIconProgram(int32_t icon) {
    return tavro::AttachmentIconPrograms[std::clamp<int32_t>(icon, tavro::kAttachGraph, tavro::kAttachTag)];
}

}  // namespace rireriredor::tools
