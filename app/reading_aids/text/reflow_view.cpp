#include "app/reading_aids/text/reflow_view.h"

#include <algorithm>
#include <utility>

#include "app/chrome/theme.h"
#include "app/reading_aids/view_font.h"
#include "app/shell/package.h"
#include "platform/base/text.h"

namespace rireriredor::reading_aids {
namespace {

constexpr int kMargin = 28, kHeaderTop = 12, kHeaderHeight = 20, kFirstLine = 44, kLineSpacing = 2, kLeastWidth = 40;
constexpr int kHeaderPoints = 9, kWheelLines = 3;

HFONT BodyFont() {
    return ViewFont(std::clamp((11 * ShownZoomPercent() + 50) / 100, 8, 40));
}

}  // namespace

void ReflowView::Reload() {
    if (std::exchange(page_, CurrentPage()) != CurrentPage()) scroll_ = 0;
    text_ = PageTextOf(ActiveDocument(), page_);
    LayoutReflow();
}

void ReflowView::FollowView() {
    if (page_ != CurrentPage()) Reload();
    if (font_ != BodyFont()) LayoutReflow();
}

void ReflowView::LayoutReflow() {
    font_ = BodyFont();
    const HDC dc = GetDC(Window());
    SelectObject(dc, font_);
    TEXTMETRICW metrics{};
    GetTextMetricsW(dc, &metrics);
    ReleaseDC(Window(), dc);
    lineHeight_ = metrics.tmHeight + metrics.tmExternalLeading + Scaled(kLineSpacing);
    const int width = std::max(ClientRect().right - 2 * Scaled(kMargin), kLeastWidth);
    lines_ = BuildReflowLines(text_, width, [this](const std::u16string& text) { return TextWidth(text, font_); });
    totalHeight_ = Scaled(kFirstLine) + Scaled(kMargin);
    for (const ReflowLine& line : lines_) totalHeight_ += LineStep(line);
    ScrollReflowTo(scroll_);
}

int ReflowView::LastScroll() const {
    return std::max(0, totalHeight_ - ClientRect().bottom);
}

void ReflowView::ScrollReflowTo(int position) {
    scroll_ = std::clamp(position, 0, LastScroll());
    // The bar stays when it is not needed, or its coming and going would wrap the lines anew.
    const SCROLLINFO info{.fMask = SIF_RANGE | SIF_PAGE | SIF_POS | SIF_DISABLENOSCROLL,
                          .nMax = totalHeight_ - 1,
                          .nPage = static_cast<UINT>(ClientRect().bottom),
                          .nPos = scroll_};
    SetScrollInfo(Window(), SB_VERT, &info, TRUE);
    Repaint();
}

void ReflowView::ScrollOrTurn(int delta) {
    if (delta > 0 && scroll_ >= LastScroll()) return TurnReflowPage(1);
    if (delta < 0 && scroll_ == 0) return TurnReflowPage(-1);
    ScrollReflowTo(scroll_ + delta);
}

void ReflowView::TurnReflowPage(int32_t delta) {
    const int32_t target = CurrentPage() + delta;
    if (target < 1 || target > PageCount()) return;
    GoToPage(target);
    Reload();
    if (delta < 0) ScrollReflowTo(totalHeight_);
}

bool ReflowView::OnKey(WPARAM key) {
    const int screen = ClientRect().bottom - lineHeight_;
    if (key == VK_PRIOR || key == VK_NEXT || key == VK_SPACE) {
        ScrollOrTurn(key == VK_PRIOR ? -screen : screen);
    } else if (key == VK_LEFT || key == VK_RIGHT) {
        TurnReflowPage(key == VK_LEFT ? -1 : 1);
    } else if (key == VK_UP || key == VK_DOWN) {
        ScrollReflowTo(scroll_ + (key == VK_UP ? -lineHeight_ : lineHeight_));
    } else if (key == VK_HOME || key == VK_END) {
        ScrollReflowTo(key == VK_HOME ? 0 : totalHeight_);
    } else {
        return false;
    }
    return true;
}

void ReflowView::OnScrollBar(int code) {
    SCROLLINFO info{.fMask = SIF_TRACKPOS};
    GetScrollInfo(Window(), SB_VERT, &info);
    const int screen = ClientRect().bottom;
    const std::pair<int, int> targets[] = {{SB_LINEUP, scroll_ - lineHeight_},
                                           {SB_LINEDOWN, scroll_ + lineHeight_},
                                           {SB_PAGEUP, scroll_ - screen},
                                           {SB_PAGEDOWN, scroll_ + screen},
                                           {SB_THUMBPOSITION, info.nTrackPos},
                                           {SB_THUMBTRACK, info.nTrackPos},
                                           {SB_TOP, 0},
                                           {SB_BOTTOM, totalHeight_}};
    for (const auto& [known, position] : targets) {
        if (known == code) ScrollReflowTo(position);
    }
}

std::optional<LRESULT> ReflowView::OnMessage(UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_SIZE:
            LayoutReflow();
            return 0;
        case WM_LBUTTONDOWN:
            SetFocus(Window());
            return 0;
        case WM_KEYDOWN:
            // A key for the main window may close this view, so no member is touched after the call.
            return OnKey(wParam) ? 0 : SendMessageW(MainWindow(), message, wParam, lParam);
        case WM_VSCROLL:
            OnScrollBar(LOWORD(wParam));
            return 0;
        case WM_MOUSEWHEEL:
            if (wParam & MK_CONTROL) return SendMessageW(MainWindow(), message, wParam, lParam);  // zooms
            ScrollOrTurn(-GET_WHEEL_DELTA_WPARAM(wParam) * lineHeight_ * kWheelLines / WHEEL_DELTA);
            return 0;
        default:
            return std::nullopt;
    }
}

void ReflowView::Paint(HDC dc) {
    const Painter painter(dc, WindowDpi());
    const RECT client = ClientRect();
    const auto row = [&](int top, int height) {
        return RECT{Scaled(kMargin), top, client.right - Scaled(kMargin) / 2, top + height};
    };
    const COLORREF ink = IsDarkMode() ? RGB(230, 230, 234) : RGB(20, 20, 22);
    painter.Fill(client, IsDarkMode() ? RGB(30, 30, 34) : RGB(255, 255, 255));
    const std::string header = "Reflow  --  page " + std::to_string(page_) + " of " + std::to_string(PageCount()) +
                               "   (wheel or PgUp/PgDn at the ends turns the page, Esc closes)";
    painter.Text(base::DecodeUtf8(header), row(Scaled(kHeaderTop) - scroll_, Scaled(kHeaderHeight)),
                 ViewFont(kHeaderPoints), BasePalette().secondaryText);
    if (lines_.empty())
        painter.Text(u"This page has no extractable text.", row(Scaled(60), Scaled(30)), ViewFont(kHeaderPoints), ink);
    int y = Scaled(kFirstLine) - scroll_;
    for (auto line = lines_.begin(); line != lines_.end() && y < client.bottom; y += LineStep(*line++)) {
        if (y + lineHeight_ >= 0) painter.Text(line->text, row(y, lineHeight_), font_, ink);
    }
}

}  // namespace rireriredor::reading_aids
