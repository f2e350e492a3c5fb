/*
 * Draws and lays out the floating bar with the read-aloud controls, knowing nothing of speech
 * itself. Button states, slider values and the status come from the callbacks in its content and
 * are asked for anew on an update or a paint, so no copy can go stale. Show settles the width and
 * how many sliders fit, and Paint works out the same number from that width. Clicks and slider
 * moves run a callback first and then Update, which shows what really came of it.
 */
#include "app/readaloud/bar.h"

#include <utility>

#include "app/chrome/icon_cache.h"
#include "app/chrome/painter.h"
#include "app/chrome/theme.h"
#include "app/shell/window/bands.h"

namespace rireriredor::readaloud {
namespace {

constexpr int kWidth = 840, kHeight = 44, kMargin = 16, kCorner = 6, kPadding = 8;
constexpr int kButton = 28, kButtonStep = 32, kCloseButton = 20, kIcon = 20, kTextSize = 12;
constexpr int kSeparator = 140, kFirstSlider = 149, kSliderStep = 120, kTrackbarIndent = 24, kTrackbarWidth = 88,
              kTrackbarHeight = 24;
constexpr double kGreyed = 0.35;

// A box at 96 dpi, in the middle of the bar's height.
RECT Box(int x, int width, int height) {
    // Width and height are scaled by themselves, so a box keeps its size wherever it stands. At 96
    // dpi a button of 28 in the bar of 44 starts at 8.
    const int top = (Scaled(kHeight) - Scaled(height)) / 2;
    return {Scaled(x), top, Scaled(x) + Scaled(width), top + Scaled(height)};
}

int SliderLeft(size_t slider) {
    return kFirstSlider + static_cast<int>(slider) * kSliderStep;
}

// How wide the bar is with so many sliders and no status.
int WidthWith(size_t sliders) {
    return Scaled(SliderLeft(sliders) + kCloseButton + kPadding);
}

void PaintIcon(const Painter& painter, const char* name, const RECT& within) {
    painter.Icon(AppIcons().GetIcon(name, Scaled(kIcon)), within, Scaled(kIcon));
}

}  // namespace

ReadAloudBar::ReadAloudBar(Content content) : ChildWindow(u"RirerIredorReadBar"), content_(std::move(content)) {
    for (const SliderContent& slider : content_.sliders) {
        // The callback keeps a reference into content_.sliders. It stays valid because content_ is
        // const and, being declared before trackbars_, outlives them.
        trackbars_.emplace_back(*this, slider.range, [this, &slider](int value, bool isReleased) {
            slider.set(value);
            Update();
            if (isReleased) FocusPages();
        });
    }
}

void ReadAloudBar::Show(bool shown) const {
    const RECT area = DocumentArea();
    const int height = Scaled(kHeight), margin = Scaled(kMargin), room = area.right - area.left;
    size_t sliders = trackbars_.size();
    while (sliders && WidthWith(sliders) > room) --sliders;
    // At 96 dpi with two sliders, a room of 500 gives a width of 468, while 430 gives 417 and the
    // margins shrink. In a room of 400 only one slider is kept. std::clamp needs its lower bound
    // to stay within kWidth, which five sliders (777) still do and six (897) do not.
    const int width = std::clamp(room - 2 * margin, WidthWith(sliders), Scaled(kWidth));
    if (!shown || width > room || 3 * height >= area.bottom - area.top) return Hide();
    const int left = (area.left + area.right - width) / 2;
    Place({left, area.bottom - margin - height, left + width, area.bottom - margin});
    for (size_t i = 0; i < trackbars_.size(); ++i) {
        const RECT place = Box(SliderLeft(i) + kTrackbarIndent, kTrackbarWidth, kTrackbarHeight);
        // A slider without room is moved outside the client area, and comes back with the next
        // Show that has room for it.
        trackbars_[i].Place(i < sliders ? place : RECT{-1, -1, 0, 0});
    }
    Update();
}

void ReadAloudBar::Update() const {
    for (size_t i = 0; i < trackbars_.size(); ++i) trackbars_[i].SetValue(content_.sliders[i].value());
    Repaint();
}

RECT ReadAloudBar::ButtonRect(int button) const {
    if (button != CloseButton()) return Box(kPadding + button * kButtonStep, kButton, kButton);
    // The cross is measured from the right edge: in a client area 468 wide it spans 440 to 460 at
    // 96 dpi.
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
    // ItemAt gives -1 between the buttons, which has to fail here before it is used as an index.
    return button == CloseButton() || (button >= 0 && content_.buttons[static_cast<size_t>(button)].enabled());
}

void ReadAloudBar::OnClick(int button) {
    if (!IsEnabled(button)) return;
    button == CloseButton() ? content_.close() : content_.buttons[static_cast<size_t>(button)].click();
    // The bar is still used after the callback, so a click may hide it but must not destroy it.
    Update();
}

void ReadAloudBar::Paint(const Painter& painter) {
    const Palette& colours = BasePalette();
    const Font font = ChromeFont(kTextSize, WindowDpi());
    painter.Fill(ClientRect(), colours.background);
    painter.Frame(ClientRect(), Scaled(kCorner) / 2, colours.separator);
    if (IsEnabled(HoveredItem())) painter.Fill(ButtonRect(HoveredItem()), colours.hoverFill);
    for (int i = 0; i < CloseButton(); ++i) {
        const char* icon = content_.buttons[static_cast<size_t>(i)].icon();
        painter.WithOpacity(ButtonRect(i), IsEnabled(i) ? 1 : kGreyed,
                            [&](const Painter& faint) { PaintIcon(faint, icon, ButtonRect(i)); });
    }
    painter.Text(u"\u2715", ButtonRect(CloseButton()), font, colours.text, TextAlign::Centre);
    painter.Fill(Box(kSeparator, 1, kHeight - 2 * kPadding), colours.border);
    // The width is no less than what the kept sliders need and no more than the room that refused
    // the next one, so this test finds the sliders that Show placed.
    for (size_t i = 0; i < trackbars_.size() && WidthWith(i + 1) <= ClientRect().right; ++i)
        PaintIcon(painter, content_.sliders[i].icon, Box(SliderLeft(i), kIcon, kIcon));
    // Counted behind all sliders, even those left out. In a bar 417 wide with two sliders the
    // status would run from 389 to 389 and has no width left.
    const int statusLeft = SliderLeft(trackbars_.size());
    painter.Text(content_.status(), {Scaled(statusLeft), 0, ButtonRect(CloseButton()).left, Scaled(kHeight)}, font,
                 colours.text);
}

}  // namespace rireriredor::readaloud
