/*
 * Draws a bar along the bottom of the main window for paging, page layout and zoom: painted
 * buttons around two edit boxes and a slider, which are child windows. What the user does goes to
 * the host, and what the bar shows comes back from the host's state, which Refresh compares with
 * the copy it kept last time. The timer calls Refresh for changes made elsewhere, and the bar's
 * own actions call it directly. LayOut decides where the buttons stand, and painting and hit
 * testing both read its list. Init has to come first, as Refresh and LayOut need the host and the
 * controls.
 */
#include "app/chrome/status_bar.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>
#include <vector>

#include "app/chrome/command_menu.h"
#include "app/chrome/commands.h"
#include "app/chrome/control_input.h"
#include "app/chrome/edit_box.h"
#include "app/chrome/hover_tip.h"
#include "app/chrome/painter.h"
#include "app/chrome/theme.h"
#include "platform/base/digits.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/ui/dialogs.h"

namespace rireriredor {
namespace {

constexpr int kPageId = 30022, kZoomId = 30023, kSliderId = 30024;

// Measures at 96 dpi.
constexpr int kHeight = 30, kButton = 26, kIcon = 16, kMargin = 6, kCorner = 4, kTextSize = 12;
// The last one is no measure of the slider but the width of the bar below which the slider is left
// out.
constexpr int kBoxHeight = 22, kPageBox = 40, kZoomBox = 58, kSlider = 136, kGroupGap = 14, kNarrowSlider = 520;

struct BarButton {
    int32_t command;
    const char* icon;
};
// The order counts: LayOut puts the first two before the page box and the last two after it.
constexpr BarButton kPageButtons[] = {{cmd::kFirstPage, "first-page"},
                                      {cmd::kPreviousPage, "previous-page"},
                                      {cmd::kNextPage, "next-page"},
                                      {cmd::kLastPage, "last-page"}};
constexpr BarButton kLayoutButtons[] = {
    {cmd::kSinglePage, "single-page"}, {cmd::kContinuous, "continuous"}, {cmd::kViewFacing, "facing"}};
constexpr BarButton kZoomButtons[] = {{cmd::kZoomOut, "minus"}, {cmd::kZoomIn, "plus"}};

// The slider is logarithmic: 10 % to 1000 %, with 100 % in the middle.
constexpr int kSliderSteps = 200;
constexpr double kLeastZoom = 10, kZoomSpan = 100;

// The inverse of ZoomOfSlider: 100 % gives 100 and 150 % gives 118. Zooms beyond the ends stop
// there, and the lower bound of 1 keeps the logarithm defined.
int SliderOfZoom(int percent) {
    const double way = std::log(std::max(percent, 1) / kLeastZoom) / std::log(kZoomSpan);
    return std::clamp(static_cast<int>(std::lround(way * kSliderSteps)), 0, kSliderSteps);
}

int ZoomOfSlider(int position) {
    const double percent = kLeastZoom * std::pow(kZoomSpan, static_cast<double>(position) / kSliderSteps);
    // Snaps to 100 % near the middle, which would be hard to hit otherwise: step 101 is 102.3 %
    // and becomes 100, step 102 is 104.7 % and becomes 105.
    return std::abs(percent - 100) < 3 ? 100 : static_cast<int>(std::lround(percent));
}

// "150", "150%" or "150 %".
std::optional<int> ParsePercent(std::u16string text) {
    // Removed wherever they stand, the no-break space too, so "1 50 %" also reads as 150.
    std::erase_if(text, [](char16_t c) { return c == u' ' || c == u'%' || c == u'\u00A0'; });
    const std::optional<int64_t> value = base::ParseInteger(base::EncodeUtf8(base::PlainDigits(text)));
    // The upper bound also makes the cast to int harmless. How far the zoom really goes is for the
    // host to decide.
    if (!value || *value <= 0 || *value > 100000) return {};
    return static_cast<int>(*value);
}

}  // namespace

struct StatusBar::State {
    struct Placed {
        // Points into the constant tables above, so it stays valid and comparable after the list
        // is built anew. The hovered and pressed buttons are remembered this way for the same
        // reason.
        const BarButton* button;
        RECT rect;
    };

    HWND main = nullptr, slider = nullptr;
    HoverTip tip;
    ui::Host* host = nullptr;
    IconCache* icons = nullptr;
    int dpi = 96;
    bool visible = true, suppressed = false;
    RECT band{}, count{};
    EditBox page, zoom;
    std::vector<Placed> placed;
    const BarButton* hovered = nullptr;
    const BarButton* pressed = nullptr;
    // Refresh measures changes against this copy, and the texts and the count are drawn from it
    // and not from the host.
    ui::HostState shown;  // as painted last
    const BarButton* shownLayout = nullptr;

    int Px(int length) const { return ScaleToDpi(length, dpi); }
    bool IsShown() const { return visible && !suppressed; }
    int ZoomPercent() const { return static_cast<int>(std::lround(shown.zoom * 100)); }
    std::u16string CountText() const { return base::DecodeUtf8("/ " + base::FormatInt(shown.pageCount)); }

    // A row of buttons from `x` on; returns its right edge.
    int Place(const BarButton* buttons, int number, int x) {
        const int top = band.top + (band.bottom - band.top - Px(kButton)) / 2;
        for (int i = 0; i < number; ++i, x += Px(kButton)) {
            placed.push_back({buttons + i, {x, top, x + Px(kButton), top + Px(kButton)}});
        }
        return x;
    }

    RECT Box(int left, int width) const {
        const int top = band.top + (band.bottom - band.top - Px(kBoxHeight)) / 2;
        return {left, top, left + width, top + Px(kBoxHeight)};
    }

    void LayOut() {
        // Emptied before the return for a hidden bar, so At finds no button there.
        placed.clear();
        for (const EditBox* box : {&page, &zoom}) box->Show(IsShown());
        const bool hasSlider = band.right - band.left >= Px(kNarrowSlider);
        ShowWindow(slider, IsShown() && hasSlider ? SW_SHOWNOACTIVATE : SW_HIDE);
        if (!IsShown()) return;

        int x = Place(kPageButtons, 2, Px(kMargin));
        page.Place(Box(x + Px(4), Px(kPageBox)), Px(4), Px(4), dpi);
        x += Px(4) + Px(kPageBox) + Px(6);
        // Measured and not fixed, since the count can have any number of digits; that is why
        // Refresh lays out again when it changes.
        const int countWidth = TextWidth(CountText(), ChromeFont(kTextSize, dpi)) + Px(2);
        count = {x, band.top, x + countWidth, band.bottom};
        const int left = Place(kPageButtons + 2, 2, x + countWidth + Px(6));

        // From here on things are placed from the right edge inwards. In a bar 800 wide at 96 dpi
        // the zoom box starts at 730, plus at 700, the slider at 564, minus at 538 and the layout
        // buttons at 446.
        int right = band.right - Px(12) - Px(kZoomBox);
        zoom.Place(Box(right, Px(kZoomBox)), Px(4), Px(4), dpi);
        right -= Px(4) + Px(kButton);
        Place(kZoomButtons + 1, 1, right);
        if (hasSlider) {
            right -= Px(kSlider);
            SetWindowPos(slider, nullptr, right, band.top + Px(3), Px(kSlider), band.bottom - band.top - Px(6),
                         SWP_NOZORDER | SWP_NOACTIVATE);
        }
        right -= Px(kButton);
        Place(kZoomButtons, 1, right);
        right -= Px(kGroupGap) + 3 * Px(kButton);
        // The layout buttons go when they would come too close to the page buttons, as the
        // commands in the middle are the first to give way.
        if (right > left + Px(kGroupGap)) Place(kLayoutButtons, 3, right);
    }

    const Placed* At(int x, int y) const {
        for (const Placed& item : placed) {
            if (PtInRect(&item.rect, {x, y})) return &item;
        }
        return nullptr;
    }

    bool Hover(const Placed* item) {
        const BarButton* button = item ? item->button : nullptr;
        // Compares the buttons and not their places, so a new layout under a resting mouse isn't
        // taken for a move.
        if (button == hovered) return false;
        hovered = button;
        InvalidateRect(main, &band, FALSE);
        tip.Set(item ? item->rect : RECT{}, button ? CommandTip(button->command) : u"");
        return true;
    }

    void Refresh() {
        const ui::HostState now = host->GetState();
        const bool hasOtherCount = now.pageCount != shown.pageCount;
        // When none is checked this is the end of the table. It is only compared with the last one
        // and never read.
        const BarButton* layout = std::ranges::find_if(
            kLayoutButtons, [this](const BarButton& button) { return host->IsChecked(button.command); });
        const bool changed = hasOtherCount || now.currentPage != shown.currentPage || now.zoom != shown.zoom ||
                             now.hasDocument != shown.hasDocument || layout != shownLayout;
        shown = now;
        shownLayout = layout;
        // Has to follow the assignment to shown, from which CountText takes the number to be
        // measured.
        if (hasOtherCount) LayOut();
        // A box that has the keyboard is left alone, or the timer would overwrite what is being
        // typed.
        if (GetFocus() != page.Window()) page.SetText(PageText());
        if (GetFocus() != zoom.Window()) zoom.SetText(ZoomText());
        for (const HWND control : {page.Window(), zoom.Window(), slider}) EnableWindow(control, shown.hasDocument);
        if (!changed) return;
        // Moves the slider without a scroll message in return, so this doesn't set the zoom again.
        SendMessageW(slider, TBM_SETPOS, TRUE, SliderOfZoom(ZoomPercent()));
        if (IsShown()) InvalidateRect(main, &band, FALSE);
    }

    std::u16string PageText() const {
        const int32_t number = shown.typedPage > 0 ? shown.typedPage : shown.currentPage;
        return shown.hasDocument ? base::IntToWide(number) : u"";
    }
    std::u16string ZoomText() const {
        return shown.hasDocument ? base::DecodeUtf8(base::FormatInt(ZoomPercent()) + " %") : u"";
    }

    void EnterPage(const std::u16string& text) {
        const std::optional<int64_t> wanted = base::ParseInteger(base::EncodeUtf8(text));
        if (wanted && shown.pageCount > 0) {
            // A number past the end goes to the last page: 500 in a document of 20 pages leads to
            // page 20, and 0 to page 1.
            host->GoToPage(static_cast<int32_t>(std::clamp<int64_t>(*wanted, 1, shown.pageCount)));
        }
        // The keyboard has to leave the box before Refresh, which skips a box that has it and
        // would leave the typed text standing.
        SetFocus(main);
        Refresh();
    }

    void EnterZoom(const std::u16string& text) {
        const std::optional<int> percent = ParsePercent(text);
        if (percent) host->SetZoomPercent(*percent);
        SetFocus(main);
        Refresh();
        // Refresh has just fetched the zoom that the host accepted. If it isn't the one typed, a
        // limit was met, and the message names it. Text that is no number gets no message; the box
        // simply shows the old zoom again.
        if (!percent || !shown.hasDocument || *percent == ZoomPercent()) return;
        const std::u16string limit = u"The zoom goes no further than " + ZoomText() + u".";
        MessageBoxW(main, limit.c_str(), u"RirerIredor", MB_OK | MB_ICONINFORMATION);
    }

    void PaintButton(const Painter& painter, const Placed& item) const {
        const ChromeColours& colours = CurrentChromeColours();
        const int32_t command = item.button->command;
        const bool enabled = host->IsEnabled(command);
        RECT inner = item.rect;
        InflateRect(&inner, -Px(1), -Px(1));
        // A button that is held down looks pressed only while the mouse is over it, which shows
        // that letting go elsewhere won't run it.
        if (enabled && (host->IsChecked(command) || (item.button == pressed && item.button == hovered))) {
            painter.Rounded(inner, kCorner, colours.pressed);
        } else if (enabled && item.button == hovered) {
            painter.Rounded(inner, kCorner, colours.hover);
        }
        painter.Icon(icons->GetIcon(item.button->icon, Px(kIcon), enabled ? colours.picture : colours.disabledText),
                     item.rect, Px(kIcon));
    }
};

StatusBar::StatusBar() : state_(std::make_unique<State>()) {}
StatusBar::~StatusBar() = default;

void StatusBar::Init(HWND main, ui::Host* host, IconCache* icons) {
    State& s = *state_;
    s.main = main;
    s.host = host;
    s.icons = icons;
    s.page.Create(main, kPageId, ES_CENTER | ES_NUMBER);
    s.zoom.Create(main, kZoomId, ES_CENTER);
    // The state is captured by reference, which holds because it lives on the heap for as long as
    // the bar and its boxes do.
    s.page.onEnter = [&s](const std::u16string& text, bool) { s.EnterPage(text); };
    s.zoom.onEnter = [&s](const std::u16string& text, bool) { s.EnterZoom(text); };
    s.slider = CreateWindowExW(0, u"msctls_trackbar32", u"", WS_CHILD | WS_VISIBLE | TBS_BOTH | TBS_NOTICKS, 0, 0, 10,
                               10, main, MenuId(kSliderId), nullptr, nullptr);
    LendKeyboardTo(s.slider);
    SetAccessibleName(s.page.Window(), u"Page");
    SetAccessibleName(s.zoom.Window(), u"Zoom");
    SetAccessibleName(s.slider, u"Zoom");
    SendMessageW(s.slider, TBM_SETRANGE, TRUE, MAKELPARAM(0, kSliderSteps));
    SendMessageW(s.slider, TBM_SETPAGESIZE, 0, kSliderSteps / 20);
    s.tip.Create(main);
}

void StatusBar::SetDpi(int dpi) {
    state_->dpi = dpi;
    state_->LayOut();
}

void StatusBar::SetVisible(bool visible) {
    state_->visible = visible;
    // Shows or hides the controls within the old band. Height has changed as well, so SetRect has
    // to follow for the band to fit.
    state_->LayOut();
}
bool StatusBar::IsVisible() const {
    return state_->visible;
}
void StatusBar::SetSuppressed(bool suppressed) {
    if (state_->suppressed == suppressed) return;
    state_->suppressed = suppressed;
    state_->LayOut();
}
int StatusBar::Height() const {
    return state_->IsShown() ? state_->Px(kHeight) : 0;
}

void StatusBar::SetRect(const RECT& client) {
    // Height is 0 for a hidden bar, which leaves an empty band at the bottom.
    state_->band = {client.left, client.bottom - Height(), client.right, client.bottom};
    state_->LayOut();
}

void StatusBar::Paint(HDC dc, const RECT&) {
    const State& s = *state_;
    if (!s.IsShown()) return;
    const ChromeColours& colours = CurrentChromeColours();
    const Painter painter(dc, s.dpi);
    painter.Fill(s.band, colours.band);
    painter.Fill({s.band.left, s.band.top, s.band.right, s.band.top + 1}, colours.border);
    for (const State::Placed& item : s.placed) s.PaintButton(painter, item);
    s.page.Paint(painter);
    s.zoom.Paint(painter);
    if (s.shown.hasDocument) painter.Text(s.CountText(), s.count, ChromeFont(kTextSize, s.dpi), colours.secondaryText);
}

void StatusBar::FocusPageBox() {
    if (state_->IsShown()) state_->page.FocusAndSelect();
}

HWND StatusBar::PageBox() const {
    return state_->page.Window();
}
HWND StatusBar::ZoomBox() const {
    return state_->zoom.Window();
}

void StatusBar::OnTimer() {
    state_->Refresh();
}

bool StatusBar::OnCommand(int id, int notification) {
    if (id != kPageId && id != kZoomId) return false;
    // By now the focus is elsewhere, so Refresh may write to the box again.
    if (notification == EN_KILLFOCUS) state_->Refresh();  // what was typed and not entered is dropped
    return true;
}

bool StatusBar::OnHScroll(HWND control, int code, int) {
    State& s = *state_;
    if (control != s.slider) return false;
    // Asked of the slider itself, because the message carries a position only for some codes,
    // those of the thumb, and not for keys or clicks beside it.
    const int percent = ZoomOfSlider(static_cast<int>(SendMessageW(s.slider, TBM_GETPOS, 0, 0)));
    if (code == SB_THUMBTRACK) {
        // While the thumb is dragged the zoom is only previewed; its release comes with another
        // code and sets it for good.
        s.host->PreviewZoomPercent(percent);
    } else if (code != SB_ENDSCROLL) {
        s.host->SetZoomPercent(percent);
    }
    if (code == SB_ENDSCROLL) {
        SetFocus(s.main);  // the arrow keys are for the document
    } else {
        s.Refresh();
    }
    return true;
}

bool StatusBar::OnMouseMove(int x, int y) {
    return state_->Hover(state_->At(x, y));
}

bool StatusBar::OnLButtonDown(int x, int y) {
    State& s = *state_;
    if (!s.IsShown() || !PtInRect(&s.band, {x, y})) return false;
    const State::Placed* item = s.At(x, y);
    // Only remembered here. The command runs on release, so the user can still move away.
    s.pressed = item ? item->button : nullptr;
    InvalidateRect(s.main, &s.band, FALSE);
    return true;
}

bool StatusBar::OnLButtonUp(int x, int y) {
    State& s = *state_;
    // Cleared before the command runs, so the button isn't left pressed if that command opens a
    // dialog and messages come in meanwhile.
    const BarButton* pressed = std::exchange(s.pressed, nullptr);
    if (!pressed) return false;
    InvalidateRect(s.main, &s.band, FALSE);
    const State::Placed* item = s.At(x, y);
    const int32_t command = pressed->command;
    // Runs only if the mouse is let go over the same button, and asks again whether it is enabled,
    // since that may have changed since the press.
    if (item && item->button == pressed && s.host->IsEnabled(command)) s.host->Execute(command, 0);
    s.Refresh();
    return true;
}

void StatusBar::OnMouseLeave() {
    state_->Hover(nullptr);
}

}  // namespace rireriredor
