#include "app/reading_aids/magnifying/loupe.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "app/chrome/theme.h"
#include "app/reading_aids/view_font.h"
#include "app/shell/package.h"
#include "app/shell/services/reading_aids.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::reading_aids {
namespace {

constexpr SIZE kLoupeSize{480, 360}, kMagnifierSize{320, 220};
constexpr int kFromCorner = 16, kFromPointer = 24, kCrossArm = 8;
constexpr float kFactorStep = 0.5f, kLeastFactor = 1.5f, kGreatestFactor = 8;

// Behind the pointer, or before it where the window ends.
int BesidePointer(int pointer, int size, int end) {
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
    const RECT area = DocumentArea();
    const SIZE size = Size();
    POINT corner{std::max(area.left, area.right - Scaled(kFromCorner) - size.cx),
                 std::max(area.top, area.bottom - Scaled(kFromCorner) - size.cy)};
    if (mode_ == Mode::Off || (mode_ == Mode::Magnifier && !PtInRect(&area, point_))) return Hide();
    if (mode_ == Mode::Magnifier)
        corner = {BesidePointer(point_.x, size.cx, area.right), BesidePointer(point_.y, size.cy, area.bottom)};
    Place({corner.x, corner.y, corner.x + size.cx, corner.y + size.cy});
}

void Loupe::Tick() {
    // The main window hears nothing of a pointer that has left it, or that is over the magnifier itself.
    if (const POINT pointer = PointerInWindow();
        mode_ == Mode::Magnifier && (pointer.x != point_.x || pointer.y != point_.y))
        OnMove(pointer);
    if (rendering_.valid()) {
        if (rendering_.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return;
        image_ = rendering_.get();
        Repaint();
    }
    if (std::exchange(dirty_, false)) StartRendering();
}

void Loupe::StartRendering() {
    const RECT area = DocumentArea();
    const int32_t page = PageAtPoint(point_.x - area.left, point_.y - area.top);
    const std::optional<RECT> shown = PageRectInClient(page);
    if (!shown) {
        image_ = {};
        return Repaint();
    }
    const auto magnified = [this](int pixels) {
        return static_cast<int>(std::min(std::round(static_cast<double>(pixels) * Factor()), 1e9));
    };
    const int left = magnified(point_.x - shown->left) - Size().cx / 2,
              top = magnified(point_.y - shown->top) - Size().cy / 2;
    const RegionRequest request{ActiveDocument(),
                                page,
                                ViewZoom() * Factor(),
                                ViewRotation(),
                                {left, top, left + Size().cx, top + Size().cy},
                                View().Store()->RenderFlags()};
    cancel_ = false;
    rendering_ = std::async(std::launch::async, [this, request] {
        PageRegion region = RenderPageRegion(request, &cancel_);
        OffsetRect(&region.place, -request.region.left, -request.region.top);
        return region;
    });
}

void Loupe::StopRendering() {
    cancel_ = true;
    if (rendering_.valid()) rendering_.get();
}

void Loupe::OnMove(POINT point) {
    if (mode_ == Mode::Off || frozen_ || (mode_ == Mode::Loupe && !IsInDocumentArea(point.x, point.y))) return;
    point_ = point;
    dirty_ = true;
    if (mode_ == Mode::Magnifier) LayOut();
}

bool Loupe::OnLeftDown(POINT point) {
    if (mode_ != Mode::Loupe) return false;
    frozen_ = !frozen_;
    OnMove(point);
    Repaint();
    return true;
}

bool Loupe::OnKey(int key) {
    const bool up = key == VK_ADD || key == VK_OEM_PLUS, down = key == VK_SUBTRACT || key == VK_OEM_MINUS;
    if (mode_ == Mode::Off || !(up || down)) return false;
    ChangeFactor(up);
    return true;
}

void Loupe::ChangeFactor(bool up) {
    Factor() = std::clamp(Factor() + (up ? kFactorStep : -kFactorStep), kLeastFactor, kGreatestFactor);
    dirty_ = true;
}

std::optional<LRESULT> Loupe::OnMessage(UINT message, WPARAM wParam, LPARAM) {
    if (message != WM_MOUSEWHEEL) return std::nullopt;
    ChangeFactor(GET_WHEEL_DELTA_WPARAM(wParam) > 0);
    return 0;
}

void Loupe::Paint(HDC dc) {
    const Painter painter(dc, WindowDpi());
    const RECT client = ClientRect();
    painter.Fill(client, BasePalette().accent);  // beside the page
    if (!image_.pixels.empty()) {
        const RECT& place = image_.place;
        const auto width = static_cast<DWORD>(place.right - place.left),
                   height = static_cast<DWORD>(place.bottom - place.top);
        BITMAPINFO info;
        info.bmiHeader.biWidth = place.right - place.left;
        info.bmiHeader.biHeight = place.top - place.bottom;
        SetDIBitsToDevice(dc, place.left, place.top, width, height, 0, 0, 0, height, image_.pixels.data(), &info,
                          DIB_RGB_COLORS);
        TintPage(dc, place);
    }
    const int x = client.right / 2, y = client.bottom / 2, arm = Scaled(kCrossArm);
    painter.Fill({x - arm, y, x + arm + 1, y + 1}, kAidColour);
    painter.Fill({x, y - arm, x + 1, y + arm + 1}, kAidColour);
    painter.Frame(client, 0, BasePalette().secondaryText);

    const std::u16string label =
        u" " + base::FixedToWide(Factor(), 1) + u"x" +
        (frozen_ ? u"  frozen -- click the page to follow " : u"  + / - : factor, Esc closes ");
    const HFONT font = ViewFont(kLabelPoints);
    const RECT box{Scaled(4), Scaled(3), Scaled(6) + TextWidth(label, font), Scaled(20)};
    painter.Fill(box, RGB(255, 255, 255));
    painter.Text(label, box, font, RGB(26, 26, 28));
}

}  // namespace rireriredor::reading_aids
