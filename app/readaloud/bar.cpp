#include "app/readaloud/bar.h"

#include <utility>

#include "app/chrome/icon_cache.h"
#include "app/chrome/painter.h"
#include "app/chrome/theme.h"
#include "app/shell/window/bands.h"
#include "platform/ui/controls.h"

namespace rireriredor::readaloud {
namespace {

constexpr int kLeastWidth = 725, kWidth = 840, kHeight = 44, kMargin = 16, kCorner = 6, kPadding = 8;
constexpr int kButton = 28, kButtonStep = 32, kCloseButton = 20, kIcon = 20, kTextSize = 12;
constexpr int kSeparator = 140, kFirstSlider = 149, kSliderStep = 120, kTrackbarIndent = 24, kTrackbarWidth = 88,
              kTrackbarHeight = 24;
constexpr double kGreyed = 0.35;

// A box at 96 dpi, in the middle of the bar's height.
RECT Box(int x, int width, int height) {
    const int top = (Scaled(kHeight) - Scaled(height)) / 2;
    return {Scaled(x), top, Scaled(x) + Scaled(width), top + Scaled(height)};
}

int SliderLeft(size_t slider) {
    return kFirstSlider + static_cast<int>(slider) * kSliderStep;
}

void PaintIcon(HDC dc, const char* name, const RECT& within) {
    Painter(dc, WindowDpi()).Icon(AppIcons().GetIcon(name, Scaled(kIcon)), within, Scaled(kIcon));
}

}  // namespace

ReadAloudBar::ReadAloudBar(Content content) : ChildWindow(u"RirerIredorReadBar"), content_(std::move(content)) {
    for (const Slider& slider : content_.sliders) {
        const HWND trackbar =
            CreateWindowExW(0, u"msctls_trackbar32", u"", WS_CHILD | WS_VISIBLE | TBS_BOTH | TBS_NOTICKS, 0, 0, 10, 10,
                            Window(), MenuId(static_cast<int>(trackbars_.size()) + 1), nullptr, nullptr);
        SendMessageW(trackbar, TBM_SETRANGEMAX, 0, slider.most - slider.least);
        SendMessageW(trackbar, TBM_SETPAGESIZE, 0, slider.pageSize);
        trackbars_.push_back(trackbar);
    }
}

void ReadAloudBar::Show(bool shown) const {
    const RECT area = DocumentArea();
    const int height = Scaled(kHeight), margin = Scaled(kMargin);
    const int width = std::clamp(area.right - area.left - 2 * margin, Scaled(kLeastWidth), Scaled(kWidth));
    if (!shown || width + margin >= area.right - area.left || 3 * height >= area.bottom - area.top) return Hide();
    const int left = (area.left + area.right - width) / 2;
    Place({left, area.bottom - margin - height, left + width, area.bottom - margin});
    for (size_t i = 0; i < trackbars_.size(); ++i) {
        const RECT box = Box(SliderLeft(i) + kTrackbarIndent, kTrackbarWidth, kTrackbarHeight);
        MoveWindow(trackbars_[i], box.left, box.top, box.right - box.left, box.bottom - box.top, 1);
    }
    Update();
}

void ReadAloudBar::Update() const {
    for (size_t i = 0; i < trackbars_.size(); ++i) {
        SendMessageW(trackbars_[i], TBM_SETPOS, 1, content_.sliders[i].value() - content_.sliders[i].least);
    }
    Repaint();
}

RECT ReadAloudBar::ButtonRect(int button) const {
    if (button != CloseButton()) return Box(kPadding + button * kButtonStep, kButton, kButton);
    RECT box = Box(-kPadding - kCloseButton, kCloseButton, kCloseButton);
    OffsetRect(&box, ClientRect().right, 0);
    return box;
}

int ReadAloudBar::ItemAt(POINT point) const {
    for (int button = 0; button <= CloseButton(); ++button) {
        if (const RECT box = ButtonRect(button); PtInRect(&box, point)) return button;
    }
    return -1;
}

bool ReadAloudBar::IsEnabled(int button) const {
    return button == CloseButton() || (button >= 0 && content_.buttons[static_cast<size_t>(button)].enabled());
}

void ReadAloudBar::OnClick(int button) {
    if (!IsEnabled(button)) return;
    button == CloseButton() ? content_.close() : content_.buttons[static_cast<size_t>(button)].click();
    Update();
}

std::optional<LRESULT> ReadAloudBar::OnMessage(UINT message, WPARAM wParam, LPARAM lParam) {
    if (message != WM_HSCROLL) return std::nullopt;
    const auto trackbar = reinterpret_cast<HWND>(lParam);
    for (size_t i = 0; i < trackbars_.size(); ++i) {
        const Slider& slider = content_.sliders[i];
        if (trackbars_[i] == trackbar)
            slider.set(slider.least + static_cast<int>(SendMessageW(trackbar, TBM_GETPOS, 0, 0)));
    }
    Update();
    if (LOWORD(wParam) == SB_THUMBPOSITION || LOWORD(wParam) == SB_ENDSCROLL) SetFocus(MainWindow());
    return 0;
}

void ReadAloudBar::Paint(HDC dc) {
    const Painter painter(dc, WindowDpi());
    const Palette& colours = BasePalette();
    const HFONT font = ChromeFont(kTextSize, WindowDpi());
    painter.Fill(ClientRect(), colours.background);
    painter.Frame(ClientRect(), Scaled(kCorner) / 2, colours.separator);
    if (IsEnabled(HoveredItem())) painter.Fill(ButtonRect(HoveredItem()), colours.hoverFill);
    for (int i = 0; i < CloseButton(); ++i) {
        const char* icon = content_.buttons[static_cast<size_t>(i)].icon();
        PaintWithOpacity(dc, ButtonRect(i), IsEnabled(i) ? 1 : kGreyed,
                         [&](HDC faint) { PaintIcon(faint, icon, ButtonRect(i)); });
    }
    painter.Text(u"\u2715", ButtonRect(CloseButton()), font, colours.text, TextAlign::Centre);
    painter.Fill(Box(kSeparator, 1, kHeight - 2 * kPadding), colours.border);
    for (size_t i = 0; i < trackbars_.size(); ++i)
        PaintIcon(dc, content_.sliders[i].icon, Box(SliderLeft(i), kIcon, kIcon));
    const int statusLeft = SliderLeft(trackbars_.size());
    painter.Text(content_.status(), {Scaled(statusLeft), 0, ButtonRect(CloseButton()).left, Scaled(kHeight)}, font,
                 colours.text);
}

}  // namespace rireriredor::readaloud
