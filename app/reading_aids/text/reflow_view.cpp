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

Font BodyFont() {
    return ViewFont(std::clamp((11 * ShownZoomPercent() + 50) / 100, 8, 40));
}

}  // namespace

void ReflowView::Reload() {
    if (std::exchange(page_, CurrentPage()) != CurrentPage()) scroll_ = 0;
    paragraphs_ = ParagraphsOf(ActiveDocument(), page_);
    LayoutReflow();
}

void ReflowView::FollowView() {
    if (page_ != CurrentPage()) Reload();
    if (font_ != BodyFont()) LayoutReflow();
}

void ReflowView::LayoutReflow() {
    font_ = BodyFont();
    lineHeight_ = LineHeight(font_) + Scaled(kLineSpacing);
    const int width = std::max(ClientRect().right - 2 * Scaled(kMargin), kLeastWidth);
    lines_ =
        BuildReflowLines(paragraphs_, width, [this](const std::u16string& text) { return TextWidth(text, font_); });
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
    SetScroll({.content = totalHeight_, .position = scroll_, .line = lineHeight_, .staysShown = true});
    Repaint();
}

bool ReflowView::ScrollWithinPage(int delta) {
    if (delta > 0 ? scroll_ >= LastScroll() : scroll_ == 0) return false;
    ScrollReflowTo(scroll_ + delta);
    return true;
}

void ReflowView::TurnReflowPage(int32_t delta) {
    const int32_t target = CurrentPage() + delta;
    if (target < 1 || target > PageCount()) return;
    GoToPage(target);
    Reload();
    if (delta < 0) ScrollReflowTo(totalHeight_);
}

bool ReflowView::OnKey(const KeyPress& press) {
    const int key = press.key, screen = ClientRect().bottom - lineHeight_;
    if (key == kKeyPageUp || key == kKeyPageDown || key == kKeySpace) {
        const bool isBack = key == kKeyPageUp;
        if (!ScrollWithinPage(isBack ? -screen : screen)) TurnReflowPage(isBack ? -1 : 1);
    } else if (key == kKeyLeft || key == kKeyRight) {
        TurnReflowPage(key == kKeyLeft ? -1 : 1);
    } else if (key == kKeyUp || key == kKeyDown) {
        ScrollReflowTo(scroll_ + (key == kKeyUp ? -lineHeight_ : lineHeight_));
    } else if (key == kKeyHome || key == kKeyEnd) {
        ScrollReflowTo(key == kKeyHome ? 0 : totalHeight_);
    } else {
        return false;
    }
    return true;
}

bool ReflowView::OnMouse(const MouseInput& mouse) {
    if (mouse.action == MouseAction::Press) TakeFocus();
    if (mouse.action != MouseAction::Wheel || mouse.control) return false;
    wheel_.Scroll(
        mouse.wheel, lineHeight_ * kWheelLines, [this](int pixels) { return ScrollWithinPage(pixels); },
        [this](int direction) { TurnReflowPage(direction); });
    return true;
}

void ReflowView::Paint(const Painter& painter) {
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
