/*
 * Shows a piece of the page around a point at a larger zoom, in a child window that stands in a
 * corner or beside the pointer. Moves and changes of factor only mark the image as dirty; Tick
 * collects a finished rendering and starts the next one, so no two run at once. The drawing thread
 * works on its own copy of the request and shares just cancel_ with the window, while its result
 * comes back through the future and becomes image_ in Tick.
 */
#include "app/reading_aids/magnifying/loupe.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "app/chrome/theme.h"
#include "app/reading_aids/magnifying/seen_pages.h"
#include "app/reading_aids/view_font.h"
#include "app/rendering/document_view.h"
#include "app/shell/package.h"
#include "app/shell/services/reading_aids.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::reading_aids {
namespace {

constexpr SIZE kLoupeSize{480, 360}, kMagnifierSize{320, 220};
constexpr int kFromCorner = 16, kFromPointer = 24, kCrossArm = 8;
constexpr float kFactorStep = 0.5f, kLeastFactor = 1.5f, kGreatestFactor = 8;

// Where the loupe stands: behind the pointer, or before it where the window ends.
int BesidePointer(int pointer, int size, int end) {
    // With a gap of 24, a size of 320 and an end of 1000, a pointer at 100 gives 124, while one at
    // 900 would reach 1244 and so gives 900 - 24 - 320 = 556.
    const int gap = Scaled(kFromPointer);
    return pointer + gap + size <= end ? pointer + gap : std::max(0, pointer - gap - size);
}

}  // namespace

void Loupe::SetMode(Mode mode) {
    StopRendering();
    mode_ = mode;
    frozen_ = false;
    dirty_ = true;
    point_ = PointerInWindow();
    image_ = {};
    LayOut();
}

SIZE Loupe::Size() const {
    const SIZE size = mode_ == Mode::Loupe ? kLoupeSize : kMagnifierSize;
    return {Scaled(size.cx), Scaled(size.cy)};
}

void Loupe::LayOut() {
    const RECT area = DocumentArea(), all = DocumentAreaWithScrollBars();
    const SIZE size = Size();
    // In an area smaller than the loupe, the corner stays at the area's left or top edge instead
    // of moving out beyond it.
    POINT corner{std::max(area.left, area.right - Scaled(kFromCorner) - size.cx),
                 std::max(area.top, area.bottom - Scaled(kFromCorner) - size.cy)};
    if (mode_ == Mode::Off || (mode_ == Mode::Magnifier && !PagesSeenAt(point_))) return Hide();
    if (mode_ == Mode::Magnifier)
        corner = {BesidePointer(point_.x, size.cx, all.right), BesidePointer(point_.y, size.cy, all.bottom)};
    Place({corner.x, corner.y, corner.x + size.cx, corner.y + size.cy});
}

void Loupe::Tick() {
    // The main window hears nothing of a pointer that has left it, or that is over the magnifier itself.
    if (const POINT pointer = PointerInWindow();
        mode_ == Mode::Magnifier && (pointer.x != point_.x || pointer.y != point_.y))
        OnMove(pointer);
    // A wait of zero seconds only asks, so the window never stalls on a drawing. While one runs,
    // dirty_ stays set, and many moves end in a single new rendering at the latest point.
    if (rendering_.valid()) {
        if (rendering_.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return;
        image_ = rendering_.get();
        Repaint();
    }
    if (std::exchange(dirty_, false)) StartRendering();
}

void Loupe::StartRendering() {
    const std::optional<SeenPages> seen = PagesSeenAt(point_);
    if (!seen || !seen->page) {
        image_ = {};
        return Repaint();
    }
    // The point's distance from the page's edge grows by the factor, and half the window is taken
    // off to put it in the middle: 100 pixels at factor 3 in a window 480 wide give 300 - 240 =
    // 60, so the region runs from 60 to 540. The limit of 1e9 keeps the cast within an int.
    const auto magnified = [this](int pixels) {
        return static_cast<int>(std::min(std::round(static_cast<double>(pixels) * Factor()), 1e9));
    };
    const int left = magnified(point_.x - seen->shownAt.left) - Size().cx / 2,
              top = magnified(point_.y - seen->shownAt.top) - Size().cy / 2;
    const RegionRequest request{ActiveDocument(),
                                seen->page,
                                ViewZoom() * Factor(),
                                ViewRotation(),
                                {left, top, left + Size().cx, top + Size().cy},
                                View().Store()->RenderFlags()};
    // StopRendering leaves the flag raised. It can be lowered here because Tick has already
    // collected the previous thread's result.
    cancel_ = false;
    rendering_ = std::async(std::launch::async, [this, request] {
        PageRegion region = RenderPageRegion(request, &cancel_);
        // From pixels of the page to pixels of this window: a region that begins at -40 puts the
        // page's edge at 40.
        OffsetRect(&region.place, -request.region.left, -request.region.top);
        return region;
    });
}

void Loupe::StopRendering() {
    // The flag goes up before get(), which blocks until the thread has returned; only then may the
    // document or this object go away.
    cancel_ = true;
    if (rendering_.valid()) rendering_.get();
}

void Loupe::OnMove(POINT point) {
    // Beside the pages the loupe keeps its last point, but the magnifier takes the new one, so
    // that LayOut can hide it.
    if (mode_ == Mode::Off || frozen_ || (mode_ == Mode::Loupe && !PagesSeenAt(point))) return;
    point_ = point;
    dirty_ = true;
    if (mode_ == Mode::Magnifier) LayOut();
}

bool Loupe::OnLeftDown(POINT point) {
    if (mode_ != Mode::Loupe) return false;
    // Switched before OnMove, which ignores a frozen loupe: a freezing click keeps the point, and
    // a releasing one jumps to where it was clicked.
    frozen_ = !frozen_;
    OnMove(point);
    Repaint();
    return true;
}

bool Loupe::ZoomByKey(int key) {
    const bool up = key == kKeypadPlus || key == kKeyPlus, down = key == kKeypadMinus || key == kKeyMinus;
    if (mode_ == Mode::Off || !(up || down)) return false;
    ChangeFactor(up);
    return true;
}

void Loupe::ChangeFactor(bool up) {
    Factor() = std::clamp(Factor() + (up ? kFactorStep : -kFactorStep), kLeastFactor, kGreatestFactor);
    dirty_ = true;
}

bool Loupe::OnMouse(const MouseInput& mouse) {
    if (mouse.action != MouseAction::Wheel) return false;
    // Counts towards zero from either side; negative notches enlarge, so -2 takes a factor of 3 to
    // 4.
    for (int notches = wheel_.Notches(mouse.wheel); notches; notches += notches < 0 ? 1 : -1) ChangeFactor(notches < 0);
    return true;
}

void Loupe::Paint(const Painter& painter) {
    const RECT client = ClientRect();
    painter.Fill(client, BasePalette().accent);  // beside the page
    if (!image_.pixels.empty()) {
        painter.Picture(image_.place, image_.pixels.data());
        TintPage(painter, image_.place);
    }
    const int x = client.right / 2, y = client.bottom / 2, arm = Scaled(kCrossArm);
    painter.Fill({x - arm, y, x + arm + 1, y + 1}, kAidColour);
    painter.Fill({x, y - arm, x + 1, y + arm + 1}, kAidColour);
    painter.Frame(client, 0, BasePalette().secondaryText);

    const std::u16string label =
        u" " + base::FixedToWide(Factor(), 1) + u"x" +
        (frozen_ ? u"  frozen -- click the page to follow " : u"  + / - : factor, Esc closes ");
    const Font font = ViewFont(kLabelPoints);
    const RECT box{Scaled(4), Scaled(3), Scaled(6) + TextWidth(label, font), Scaled(20)};
    painter.Fill(box, RGB(255, 255, 255));
    painter.Text(label, box, font, RGB(26, 26, 28));
}

}  // namespace rireriredor::reading_aids
