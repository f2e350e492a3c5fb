/*
 * Works four separate reading aids: scrolling by itself, colouring the pages, hiding the status
 * bar, and going back and forward between places. Scrolling, status bar and history advance
 * through repeated calls of Step(), Tick() and Watch(). The history holds one current place
 * between a back and a forward list: Record() decides whether a new place replaces it or first
 * sends it to the back list, and Move() carries places from one list to the other.
 */
#include "app/reading_aids/reading/reading_aids.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>

#include "app/chrome/command_names.h"
#include "app/chrome/theme.h"
#include "app/rendering/document_view.h"
#include "app/shell/package.h"
#include "app/shell/window/window_chrome.h"
#include "platform/base/system.h"

namespace rireriredor::reading_aids {
namespace {

constexpr int kFastest = 9;
constexpr double kPixelsPerStep = 1.5;
// PageTint::Tint indexes these rows, so both must keep the same order. The first is white, which
// leaves a colour as it is.
constexpr std::array<uint32_t, 3> kTintColours[] = {{255, 255, 255}, {205, 236, 210}, {244, 232, 200}};
constexpr int kStatusBarReach = 34;
constexpr uint64_t kStatusBarStays = 1500;  // milliseconds
constexpr int kTicksToRest = 2;
constexpr size_t kLongestHistory = 100;

// Multiplies each channel by the tint and rounds to the nearest value; the top byte is kept. A
// channel of 200 under 205 gives (41000 + 127) / 255 = 161.
uint32_t Tinted(uint32_t pixel, const std::array<uint32_t, 3>& tint) {
    const auto channel = [&](int shift, uint32_t by) { return ((pixel >> shift & 255) * by + 127) / 255 << shift; };
    return (pixel & 0xFF000000) | channel(16, tint[0]) | channel(8, tint[1]) | channel(0, tint[2]);
}

// A page that is fitted anew when its window changes has not been zoomed.
bool HasSameZoom(const DocumentPlace& a, const DocumentPlace& b) {
    // The tolerance is for zooms that differ only by rounding; places with the same fit match
    // whatever their zoom is.
    return (a.fit && a.fit == b.fit) || std::abs(a.zoom - b.zoom) <= 0.0005f;
}

}  // namespace

void AutoScroll::Step() {
    // The fraction is carried to the next step, since the view scrolls by whole pixels. Speed 3
    // asks for 4.5 pixels, so the steps are 4, 5, 4, 5. The cast cuts towards zero, which makes
    // upward scrolling work alike.
    remainder_ += speed_ * kPixelsPerStep;
    const auto pixels = static_cast<int32_t>(remainder_);
    remainder_ -= pixels;
    const int32_t before = ScrollY(), page = CurrentPage();
    ScrollToY(before + pixels);
    if (ScrollY() != before) {
        atEdge_ = 0;
        return;
    }
    // The foot of a page that is shown alone stays in sight for as long as it would take to scroll through it.
    const bool isLastPage = View().Mode() != LayoutMode::SinglePage || page == (speed_ > 0 ? PageCount() : 1);
    atEdge_ += std::abs(pixels);
    // With an area 900 pixels high and speed 3, the page is turned after 200 steps at its edge.
    if (!isLastPage && atEdge_ < DocumentArea().bottom - DocumentArea().top) return;
    atEdge_ = 0;
    if (!isLastPage) ScrollBy(pixels);
    // On the last page nothing was scrolled, so the page is the same and scrolling ends. It also
    // ends if ScrollBy() did not lead to another page.
    running = CurrentPage() != page;
}

bool AutoScroll::OnKey(int key) {
    if (!running || (key != kKeyUp && key != kKeyDown)) return false;
    const int step = key == kKeyUp ? 1 : -1;
    // Zero is stepped over, as it would stand still while running: from 1 the down key leads to
    // -1, and from -1 the up key leads to 1.
    speed_ = speed_ + step == 0 ? step : std::clamp(speed_ + step, -kFastest, kFastest);
    return true;
}

bool PageTint::IsChosen(Tint tint) const {
    return tint_.Value() == tint && !IsDarkMode();
}

void PageTint::Toggle(Tint tint) {
    // Worked out before day mode comes on, because IsChosen() depends on dark mode. A tint stored
    // while it is dark counts as not chosen, so asking for it leaves dark mode and sets it instead
    // of taking it off.
    const Tint wanted = IsChosen(tint) ? None : tint;
    if (IsDarkMode()) RunCommand(cmd::kDayMode);  // which takes every tint off
    tint_.Set(wanted);
    InvalidateWindow(Repainted::WithChildren);  // panes and the loupe too
}

bool PageTint::Inverts() const {
    return IsDarkMode() && nightInvert_.IsOn();
}

COLORREF PageTint::Shown(COLORREF colour) const {
    if (Inverts()) return colour ^ 0xFFFFFF;
    const auto [red, green, blue] = kTintColours[tint_.Value()];
    return Tinted(colour, {blue, green, red});  // in a COLORREF, red comes last
}

// Inversion goes before a tint; the two are not combined. Shown() follows the same order, so
// single colours match the page.
void PageTint::Paint(const Painter& painter, const RECT& page) const {
    const bool inverts = Inverts();
    if (!inverts && !tint_.IsOn()) return;
    const auto tinted = [tint = kTintColours[tint_.Value()]](uint32_t pixel) { return Tinted(pixel, tint); };
    painter.ChangePixels(page, [&](const RECT& part, uint32_t* first) {
        const std::span pixels(
            first, static_cast<size_t>(part.right - part.left) * static_cast<size_t>(part.bottom - part.top));
        if (inverts) {
            for (uint32_t& pixel : pixels) pixel ^= 0xFFFFFF;
        } else {
            std::ranges::transform(pixels, pixels.begin(), tinted);
        }
        return true;
    });
}

void StatusBarAutoHide::Toggle() {
    on_.Toggle();
    // Starts the delay afresh, so the bar does not vanish at the moment hiding is switched on.
    lastNear_ = base::MonotonicMilliseconds();
    if (!IsOn() && !chrome::IsStatusBarShown()) chrome::ShowStatusBar(true);
}

void StatusBarAutoHide::TakeOff() {
    if (IsOn()) on_.Toggle();
}

void StatusBarAutoHide::Tick() {
    if (!IsOn() || IsFullScreen()) return;
    RECT band = WindowArea();
    band.top = band.bottom - Scaled(kStatusBarReach);
    // Keyboard focus in the bar counts as the pointer being near, so the bar is not hidden while
    // it is in use.
    if (PtInRect(&band, PointerInWindow()) || chrome::HasStatusBarFocus()) lastNear_ = base::MonotonicMilliseconds();
    const bool wanted = base::MonotonicMilliseconds() - lastNear_ <= kStatusBarStays;
    if (wanted != chrome::IsStatusBarShown()) chrome::ShowStatusBar(wanted);
}

void ViewHistory::Watch(const DocumentPlace& place) {
    const bool rests = lastSeen_ && lastSeen_->page == place.page && lastSeen_->intoPage == place.intoPage &&
                       lastSeen_->zoom == place.zoom;
    lastSeen_ = place;
    // The count goes 0, 1, 2, 3 and then stays at 3, so it equals kTicksToRest once per rest and
    // the place is recorded once. Any movement sets it back to 0.
    stableTicks_ = rests ? std::min(stableTicks_, kTicksToRest) + 1 : 0;
    if (stableTicks_ == kTicksToRest || !current_) Record(place);
}

void ViewHistory::Record(const DocumentPlace& place) {
    // The old page is looked up by its id, so pages inserted or removed before it do not count as
    // a move. Going from page 3 to 4 just replaces the current place; going on from 4 to 9 puts
    // page 4 on the back list.
    if (current_ && (!HasSameZoom(current_->place, place) || std::abs(PageWithId(current_->page) - place.page) > 1))
        KeepCurrent();
    current_ = {place, IdOfPage(place.page)};
}

void ViewHistory::KeepCurrent() {
    back_.push_back(*current_);
    if (back_.size() > kLongestHistory) back_.erase(back_.begin());
    // A new step makes the places ahead unreachable, as in a browser.
    forward_.clear();
}

void ViewHistory::Leave(const DocumentPlace& place) {
    Record(place);
    KeepCurrent();
    // With no current place, the next Watch() records where the link led at once, without waiting
    // for a rest.
    current_.reset();
}

bool ViewHistory::IsAnyThere(const std::vector<Rest>& rests) {
    return std::ranges::any_of(rests, [](const Rest& rest) { return PageWithId(rest.page) > 0; });
}

// Needs a current place and, in `from`, at least one place whose page still exists, which
// CanGoBack() and CanGoForward() tell; otherwise the loop would run past the end of the list.
// Places on deleted pages are carried over to `to` as well.
DocumentPlace ViewHistory::Move(std::vector<Rest>& from, std::vector<Rest>& to) {
    do {
        to.push_back(*current_);
        current_ = from.back();
        from.pop_back();
    } while (!PageWithId(current_->page));
    DocumentPlace place = current_->place;
    // The page may have another number by now: a place kept on page 12 is on page 10 once two
    // pages before it are gone.
    place.page = PageWithId(current_->page);
    return place;
}

DocumentPlace ViewHistory::Back(const DocumentPlace& place) {
    // After a rest on page 5 and a jump to page 20, this puts page 5 on the back list even if page
    // 20 has not rested, so Move() returns to 5 and keeps 20 for Forward().
    Record(place);
    return Move(back_, forward_);
}

DocumentPlace ViewHistory::Forward() {
    // A current place is sure to be set if there is anything ahead: Back() sets one, and Leave(),
    // which clears it, empties the forward list too.
    return Move(forward_, back_);
}

}  // namespace rireriredor::reading_aids
