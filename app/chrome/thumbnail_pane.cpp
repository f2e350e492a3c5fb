/*
 * Shows a scrollable strip of page thumbnails that a background thread draws. The window's side
 * keeps the layout and the scroll position: ScrollTo sends the wanted view to the Worker, which
 * draws it with its own page cache, stores the picture and posts a message, and Paint then takes
 * the picture and lays frames and page numbers over it. Both sides give their caches the same view
 * size, so a scroll position means the same place in each. Pause returns once drawing has ceased,
 * and Resume passes on which pages changed; StopWorker hands back a function that waits for the
 * thread to end.
 */
#include "app/chrome/thumbnail_pane.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

#include "app/chrome/control_input.h"
#include "app/chrome/painter.h"
#include "app/chrome/sidebar.h"
#include "app/chrome/theme.h"
#include "app/chrome/window_numbers.h"
#include "app/rendering/page_store.h"
#include "app/rendering/thumb_view.h"
#include "engine/api/render.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/ui/controls.h"
#include "platform/ui/gdi.h"

namespace rireriredor {
namespace {

constexpr int kBarId = 30026;
constexpr double kNightShade = 0.4;  // over white pages in a dark window
constexpr char16_t kKeyClass[] = u"RirerIredorThumbnailKeys";
constexpr int kSideMargin = 22, kScrollBar = 12, kWheelStep = 90, kLabelSize = 12;  // at 96 dpi

// A width of 0 stands for no request. The comparison tells the worker whether the last drawing
// still matches what is wanted, so the background belongs here as well.
struct Wanted {
    int width = 0, height = 0, gap = 0, scroll = 0;
    COLORREF background = 0;
    friend bool operator==(const Wanted&, const Wanted&) = default;
};

// Keeps the scroll position it was drawn at, so that it can be painted shifted after the strip has
// moved on. No stride is kept: rows are taken to be width * 4 bytes.
struct Picture {
    std::vector<uint8_t> pixels;  // 32 bits, rows from the top
    int width = 0, height = 0, scroll = 0;
};

// Draws what was asked for last, on a thread and a page cache of its own.
class Worker {
  public:
    explicit Worker(HWND main) : main_(main) {}
    ~Worker() { Stop(); }

    // After Stop no other thread runs, so the fields are set without the lock. Clearing drawn_
    // makes a request that was asked for earlier count as not yet drawn.
    void Start(tavro::Handle document) {
        Stop();
        stop_ = giveUp_ = false;
        changed_.clear();
        drawn_ = {};
        thread_ = std::thread([this, document] { Run(document); });
    }

    void RequestStop() {
        {
            // Set under the lock, or the worker could miss the wake-up between testing its
            // condition and going to sleep.
            const std::lock_guard guard(lock_);
            stop_ = giveUp_ = true;
        }
        wake_.notify_all();
    }

    // May be called again after the thread has ended, as the destructor does; joinable is false by
    // then.
    void Stop() {
        RequestStop();
        if (thread_.joinable()) thread_.join();
    }

    // On return no drawing is under way, and none begins until Resume, because the worker's wait
    // tests giveUp_ too. Waiting releases the lock, which the worker needs to finish.
    void Pause() {
        std::unique_lock guard(lock_);
        giveUp_ = true;
        wake_.wait(guard, [this] { return !isDrawing_; });
    }

    void Resume(const std::vector<int32_t>& changedPages) {
        {
            const std::lock_guard guard(lock_);
            // Appended, not replaced: pages from an earlier call may not have been redrawn yet.
            changed_.insert(changed_.end(), changedPages.begin(), changedPages.end());
            // A worker that was told to stop stays stopped.
            giveUp_ = stop_;
        }
        wake_.notify_all();
    }

    // Keeps just the latest request. Positions passed during fast scrolling are skipped, and a
    // drawing under way is finished before the new request is looked at.
    void Ask(const Wanted& wanted) {
        {
            const std::lock_guard guard(lock_);
            wanted_ = wanted;
        }
        wake_.notify_all();
    }

    // The latest picture, when there is a new one.
    bool Take(Picture& picture) {
        const std::lock_guard guard(lock_);
        if (!isNew_) return false;
        // Swapping avoids a copy under the lock and gives the old buffer back for the next picture
        // to fill.
        std::swap(picture, ready_);
        isNew_ = false;
        return true;
    }

  private:
    void Run(tavro::Handle document) {
        tavro::Handle cache = tavro::CreatePageCache(document, 2, kThumbMarginX, kThumbMarginY, 0x808080);
        // The thread ends here without ever setting isDrawing_, so Pause doesn't hang; the strip
        // then gets no pictures.
        if (!cache) return;
        std::unique_ptr<ThumbView> view;
        std::unique_lock guard(lock_);
        COLORREF background = 0;
        for (;;) {
            wake_.wait(guard, [this] {
                return stop_ || (!giveUp_ && wanted_.width > 0 && (wanted_ != drawn_ || !changed_.empty()));
            });
            if (stop_) break;
            const Wanted wanted = wanted_;
            // The background is given to a view when it is created, so another colour needs a new
            // view. The test for no view covers the first round, when the colour may equal the
            // initial 0.
            if (std::exchange(background, wanted.background) != wanted.background || !view) {
                view = ThumbView::Create(cache, ThumbPixels::Bgra, background);
            }
            // The list is emptied while the lock is held, so pages reported later stay for the
            // next round.
            for (const int32_t page : std::exchange(changed_, {})) view->Forget(page);
            // Set before the lock is released, so that Pause can't slip in between and believe the
            // worker idle. Draw must run unlocked, since it takes the same lock to store its
            // picture.
            isDrawing_ = true;
            guard.unlock();
            Draw(cache, *view, wanted);
            guard.lock();
            isDrawing_ = false;
            // A drawing that was cut short doesn't count. The empty Wanted differs from any
            // request with a width, so the same view is drawn again after Resume.
            drawn_ = giveUp_ ? Wanted() : wanted;
            // For Pause, which waits on the same condition variable until isDrawing_ is false.
            wake_.notify_all();
        }
        guard.unlock();
        // The view was made on the cache, so it goes first.
        view.reset();
        tavro::DeletePageCache(&cache);
    }

    void Draw(tavro::Handle cache, ThumbView& view, const Wanted& wanted) {
        ThumbSetViewSize(cache, wanted.width, wanted.height, wanted.gap);
        int32_t x = 0, y = wanted.scroll;
        ThumbFrame frame;
        if (!view.SetFrameSize(wanted.width, wanted.height) || !view.Paint(&x, &y, &frame, &giveUp_) || giveUp_) return;
        {
            const std::lock_guard guard(lock_);
            const size_t size = static_cast<size_t>(frame.stride) * static_cast<size_t>(frame.height);
            ready_.pixels.assign(frame.pixels, frame.pixels + size);
            ready_.width = frame.width;
            ready_.height = frame.height;
            // Paint gets y by pointer, so the position is stored as Paint leaves it, not as it was
            // asked for.
            ready_.scroll = y;
            isNew_ = true;
        }
        // Posted after the lock is released, and not sent: a sent message would wait for the
        // window's thread, which may itself be waiting for this one in Pause or Stop.
        PostMessageW(main_, kSidebarRepaintMessage, 0, 0);
    }

    const HWND main_;
    std::mutex lock_;
    std::condition_variable wake_;
    std::thread thread_;
    bool stop_ = true, isDrawing_ = false;
    std::atomic<bool> giveUp_{true};  // stopped or paused
    std::vector<int32_t> changed_;
    Wanted wanted_, drawn_;
    Picture ready_;
    bool isNew_ = false;
};

}  // namespace

struct ThumbnailPane::State {
    HWND main = nullptr, bar = nullptr, keys = nullptr;
    ui::DocHost* host = nullptr;
    std::unique_ptr<Worker> worker;
    // followed is the page last brought into view. It lets the user scroll away from the current
    // page without being pulled back.
    int dpi = 96, scroll = 0, followed = 0;
    bool visible = false, running = false, paused = false;
    RECT rect{};
    Picture picture;
    uint64_t pictured = 0;  // the tab that it shows

    // Rounds to the nearest pixel: 22 at 120 dpi is (2640 + 48) / 96 = 28.
    int Px(int length) const { return ScaleToDpi(length, dpi); }
    // The pages' part of the pane.
    RECT Strip() const {
        RECT strip = rect;
        strip.left += Px(kSideMargin);
        // In a pane narrower than both margins the strip gets no width, and CanDraw then says no.
        strip.right = std::max(strip.right - Px(kSideMargin), strip.left);
        return strip;
    }
    int Gap() const { return Px(kThumbMarginY); }
    int Height() const { return rect.bottom - rect.top; }
    bool CanDraw() const { return visible && host->HasDocument() && Height() > 0 && Strip().right > Strip().left; }

    // Draws only while the strip can be seen; the worker starts when it is needed first.
    void Update() {
        if (!host || !CanDraw()) {
            if (bar) ShowWindow(bar, SW_HIDE);
            return;
        }
        const RECT strip = Strip();
        // PageRect, the labels and the scroll range read their layout from the host's cache, so
        // this must come before ScrollTo.
        ThumbSetViewSize(host->GetPageCache(), strip.right - strip.left, Height(), Gap());
        // No worker starts during a pause; Resume makes up for it through Restart.
        if (!running && !paused) {
            // Another tab drops the old picture and goes back to the top. A restart for the same
            // tab keeps both, so the strip doesn't go blank meanwhile.
            if (std::exchange(pictured, host->TabSerial()) != host->TabSerial()) {
                picture = {};
                scroll = followed = 0;
            }
            worker->Start(host->GetDocument());
            running = true;
        }
        ScrollTo(scroll);
    }

    // Takes positions outside the range as well: what is kept is the position that ThumbScrollInfo
    // returns. An unchanged request is harmless, as the worker compares it with what it drew last.
    void ScrollTo(int position) {
        const ThumbScrollRange range = ThumbScrollInfo(host->GetPageCache(), position);
        scroll = range.position;
        SCROLLINFO info;
        info.fMask = SIF_RANGE | SIF_PAGE | SIF_POS;
        info.nMax = range.maximum;
        info.nPage = static_cast<UINT>(std::max(range.page, 0));
        info.nPos = scroll;
        SetScrollInfo(bar, SB_CTL, &info, TRUE);
        // The maximum is itself part of the range: with a page of 600, a maximum of 599 hides the
        // bar and 600 shows it.
        ShowWindow(bar, range.maximum >= range.page ? SW_SHOWNOACTIVATE : SW_HIDE);
        const RECT strip = Strip();
        worker->Ask({strip.right - strip.left, Height(), Gap(), scroll, CurrentChromeColours().window});
        InvalidateRect(main, &rect, FALSE);
    }

    // In the main window's coordinates, and possibly outside the pane. Empty when the cache has no
    // information on the page.
    RECT PageRect(int32_t page) const {
        tavro::TPageInfo info{};
        const tavro::Handle cache = host->GetPageCache();
        if (!tavro::PageCacheGetPageInfo(cache, page, &info)) return {};
        const RECT strip = Strip();
        const int left = strip.left + std::max((strip.right - strip.left - info.width) / 2, kThumbMarginX);
        const int top = rect.top + tavro::PageCacheGetPageOffset(cache, 1, page) - scroll;
        return {left, top, left + info.width, top + info.height};
    }

    // A picture for another place or width is still better than none until the next one comes.
    void PaintPicture(HDC dc) const {
        if (picture.pixels.empty()) return;
        const RECT strip = Strip();
        const int width = strip.right - strip.left;
        // The picture is scaled by width. One of 200 by 600 drawn at scroll 400 covers 300 by 900
        // in a strip 300 wide, and its top then belongs at scroll 600.
        const int height = MulDiv(picture.height, width, picture.width);
        const int top = rect.top + MulDiv(picture.scroll, width, picture.width) - scroll;
        BITMAPINFO info;
        info.bmiHeader.biWidth = picture.width;
        // A negative height says that the rows run from the top down.
        info.bmiHeader.biHeight = -picture.height;
        StretchDIBits(dc, strip.left, top, width, height, 0, 0, picture.width, picture.height, picture.pixels.data(),
                      &info, DIB_RGB_COLORS, SRCCOPY);
    }

    bool OnKey(int key) {
        // Page Up and Page Down move by the pane's height over two wheel steps, at least 1: 900
        // pixels at 96 dpi give 900 / 180 = 5 pages.
        const int32_t now = host->CurrentPage(), seen = std::max(Height() / std::max(Px(kWheelStep) * 2, 1), 1);
        const std::pair<int, int32_t> targets[] = {{VK_UP, now - 1},       {VK_DOWN, now + 1},
                                                   {VK_PRIOR, now - seen}, {VK_NEXT, now + seen},
                                                   {VK_HOME, 1},           {VK_END, host->PageCount()}};
        const auto* target = std::ranges::find(targets, key, &std::pair<int, int32_t>::first);
        if (target == std::end(targets)) return false;
        // The inner max keeps the upper bound at 1 or more, as clamp needs, when there are no
        // pages.
        host->GoToPage(std::clamp(target->second, 1, std::max(host->PageCount(), 1)));
        TellPage();
        return true;
    }

    // The current one, to screen readers.
    void TellPage() const {
        const int32_t page = host->CurrentPage();
        const std::u16string name = u"Page " + base::IntToWide(page);
        PAINTEDCONTROL told{page, name.c_str(), PaintedRole::Row, true, PageRect(page)};
        // PageRect counts from the main window, while SetRect puts the key window at the pane's
        // corner.
        OffsetRect(&told.rect, -rect.left, -rect.top);
        SetPaintedFocus(keys, &told);
    }

    static LRESULT KeyProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        auto* self = reinterpret_cast<State*>(GetWindowLongPtrW(window, GWLP_USERDATA));
        // Messages that arrive while the window is being created come before Init has stored the
        // State.
        if (!self) return DefWindowProcW(window, message, wParam, lParam);
        // The focus frame is drawn by Paint on the main window, so that is what has to be
        // repainted.
        if (message == WM_SETFOCUS || message == WM_KILLFOCUS) InvalidateRect(self->main, &self->rect, FALSE);
        if (message == WM_KILLFOCUS) SetPaintedFocus(window, nullptr);
        if (message != WM_KEYDOWN) return DefWindowProcW(window, message, wParam, lParam);
        if (wParam == VK_ESCAPE) SetFocus(self->main);
        return wParam == VK_ESCAPE || self->OnKey(static_cast<int>(wParam)) ? 0 : PassKeyOn(self->main, wParam, lParam);
    }

    void PaintLabels(const Painter& painter) const {
        const ChromeColours& colours = CurrentChromeColours();
        const RECT strip = Strip();
        const int32_t current = host->CurrentPage();
        const tavro::Handle cache = host->GetPageCache();
        const int32_t count = host->PageCount(), lastSeen = ThumbPageAtY(cache, count, scroll + Height());
        for (const ThumbLabel& label :
             ThumbLabelRects(cache, count, scroll, strip.right - strip.left, Height(), Gap())) {
            // The page at the lower edge gets its frame even when its label isn't visible.
            if (!label.visible && label.page != lastSeen) continue;
            const bool chosen = label.page == current;
            RECT page = PageRect(label.page);
            if (chosen) InflateRect(&page, Px(2), Px(2));
            painter.Frame(page, 0, chosen ? colours.accent : colours.separator, chosen ? Px(2) : 1);
            const RECT place{strip.left + label.left, rect.top + label.top, strip.left + label.right,
                             rect.top + label.bottom - Px(4)};  // nearer to its own page than to the next
            painter.Text(base::IntToWide(label.page), place, ChromeFont(kLabelSize, dpi, chosen ? kSemibold : kRegular),
                         chosen ? colours.accent : colours.secondaryText, TextAlign::Centre);
        }
    }
};

ThumbnailPane::ThumbnailPane() : state_(std::make_unique<State>()) {}
ThumbnailPane::~ThumbnailPane() = default;

void ThumbnailPane::Init(HWND main, ui::DocHost* host) {
    State& s = *state_;
    s.main = main;
    s.host = host;
    s.worker = std::make_unique<Worker>(main);
    // A window class is registered once per process, however many panes are made.
    static const bool isRegistered = [] {
        WNDCLASSEXW type;
        type.lpfnWndProc = State::KeyProcedure;
        type.lpszClassName = kKeyClass;
        return RegisterClassExW(&type) != 0;
    }();
    (void)isRegistered;
    // One pixel in size: it is there to hold the keyboard focus and to tell screen readers the
    // page, while the strip is painted on the main window.
    s.keys = CreateWindowExW(0, kKeyClass, u"Pages", WS_CHILD, 0, 0, 1, 1, main, nullptr, nullptr, nullptr);
    SetWindowLongPtrW(s.keys, GWLP_USERDATA, reinterpret_cast<LONG_PTR>(&s));
    s.bar = CreateWindowExW(0, u"SCROLLBAR", u"", WS_CHILD | SBS_VERT, 0, 0, 10, 10, main, MenuId(kBarId), nullptr,
                            nullptr);
}

void ThumbnailPane::SetDpi(int dpi) {
    state_->dpi = dpi;
}

// ScrollTo reads the window colour anew; a different one makes the request differ, so the worker
// draws again.
void ThumbnailPane::ApplyTheme() {
    state_->Update();
}

void ThumbnailPane::SetRect(const RECT& rect) {
    State& s = *state_;
    if (EqualRect(&s.rect, &rect)) return;
    s.rect = rect;
    SetWindowPos(s.keys, nullptr, rect.left, rect.top, 1, 1, SWP_NOZORDER | SWP_NOACTIVATE);
    SetWindowPos(s.bar, nullptr, rect.right - s.Px(kScrollBar), rect.top, s.Px(kScrollBar), s.Height(),
                 SWP_NOZORDER | SWP_NOACTIVATE);
    s.Update();
}

void ThumbnailPane::SetVisible(bool visible) {
    State& s = *state_;
    if (s.visible == visible) return;
    s.visible = visible;
    // Done before the key window is hidden, so that the focus isn't left on a window that can't be
    // seen.
    if (!visible && GetFocus() == s.keys) SetFocus(s.main);
    ShowWindow(s.keys, visible ? SW_SHOWNOACTIVATE : SW_HIDE);
    s.Update();
}

void ThumbnailPane::Paint(HDC dc) {
    State& s = *state_;
    if (!s.CanDraw()) return;
    s.worker->Take(s.picture);
    const int saved = SaveDC(dc);
    IntersectClipRect(dc, s.rect.left, s.rect.top, s.rect.right, s.rect.bottom);
    s.PaintPicture(dc);
    // Shaded before the labels are painted, so that frames and numbers keep their full colour.
    if (IsDarkMode()) {
        const Painter painter(dc, s.dpi);
        painter.WithOpacity(s.rect, kNightShade,
                            [&](const Painter& shade) { shade.Fill(s.rect, CurrentChromeColours().window); });
    }
    s.PaintLabels(Painter(dc, s.dpi));
    if (GetFocus() == s.keys) {
        Painter(dc, s.dpi).Frame(s.rect, 0, CurrentChromeColours().accent, s.Px(2));
        // Told again on each paint with the focus here, as the current page can change by other
        // means than these keys.
        s.TellPage();
    }
    RestoreDC(dc, saved);
}

HWND ThumbnailPane::KeyWindow() const {
    return state_->keys;
}

void ThumbnailPane::Restart() {
    if (const std::function<void()> wait = StopWorker()) wait();
    state_->Update();
}

// Puts a fresh Worker in place at once and leaves the wait to the caller. The old one may use the
// document until the returned function has run. It is shared because std::function needs a
// copyable callable; if the function is dropped uncalled, the Worker's destructor waits instead.
// Empty when nothing ran.
std::function<void()> ThumbnailPane::StopWorker() {
    if (!std::exchange(state_->running, false)) return {};
    const std::shared_ptr<Worker> old = std::exchange(state_->worker, std::make_unique<Worker>(state_->main));
    old->RequestStop();
    return [old] { old->Stop(); };
}

void ThumbnailPane::Pause() {
    // Set even with no worker running, so that Update can't start one in the meantime.
    state_->paused = true;
    if (state_->running) state_->worker->Pause();
}

void ThumbnailPane::Resume(const PageChanges& changes) {
    State& s = *state_;
    s.paused = false;
    if (changes.all || !s.running) return Restart();
    // Comes before the worker resumes, so that the new layout and the changed pages are drawn in
    // one go.
    if (!changes.pages.empty()) s.Update();  // a page may have another size
    s.worker->Resume(changes.pages);
}

void ThumbnailPane::OnLButtonDown(int x, int y) {
    State& s = *state_;
    if (!s.CanDraw() || !PtInRect(&s.rect, {x, y})) return;
    const int32_t page = ThumbPageAtY(s.host->GetPageCache(), s.host->PageCount(), y - s.rect.top + s.scroll);
    // Set before ChoosePage, so that FollowCurrentPage finds nothing to do and the strip stays
    // still under the mouse.
    s.followed = page;  // it is in sight already
    s.host->ChoosePage(page);
    InvalidateRect(s.main, &s.rect, FALSE);
}

void ThumbnailPane::OnMouseWheel(int delta) {
    State& s = *state_;
    // A positive delta scrolls up: one notch of 120 at 96 dpi takes 400 to 310.
    if (s.CanDraw()) s.ScrollTo(s.scroll - MulDiv(delta, s.Px(kWheelStep), WHEEL_DELTA));
}

bool ThumbnailPane::OnVScroll(HWND control, int code, int) {
    State& s = *state_;
    if (control != s.bar) return false;
    if (const auto position = WantedScrollPosition(s.bar, code, s.Px(kWheelStep))) s.ScrollTo(*position);
    return true;
}

void ThumbnailPane::FollowCurrentPage() {
    State& s = *state_;
    if (!s.CanDraw() || s.host->CurrentPage() == s.followed) return;
    s.followed = s.host->CurrentPage();
    const RECT page = s.PageRect(s.followed);
    // Scrolls just far enough to leave one gap at the edge: at scroll 500, a page starting 100
    // above the pane with a gap of 10 gives 390.
    if (page.top < s.rect.top) {
        s.ScrollTo(s.scroll + page.top - s.rect.top - s.Gap());
    } else if (page.bottom + s.Gap() > s.rect.bottom) {
        s.ScrollTo(s.scroll + page.bottom + s.Gap() - s.rect.bottom);
    }
    // Needed even without scrolling, because the frame of the chosen page moves.
    InvalidateRect(s.main, &s.rect, FALSE);
}

}  // namespace rireriredor
