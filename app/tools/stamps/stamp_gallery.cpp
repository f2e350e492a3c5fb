#include "app/tools/stamps/stamp_gallery.h"

#include <algorithm>
#include <utility>

#include "app/chrome/painter.h"
#include "app/chrome/theme.h"
#include "app/shell/paths.h"

namespace rireriredor::tools {
namespace {

constexpr char16_t kClassName[] = u"TavroStampGallery";
constexpr UINT_PTR kClockTimer = 7;
constexpr int kColumns = 4;
// Pixels at 96 dpi.
constexpr int kMargin = 10, kGap = 12, kCellWidth = 172, kCellHeight = 46, kHeaderHeight = 24, kHoverMargin = 4;

RECT ClientRectOf(HWND window) {
    RECT client;
    GetClientRect(window, &client);
    return client;
}

}  // namespace

void StampGallery::Show(HWND owner, POINT at, int dpi, std::vector<CustomStamp> customStamps, PickCallback onPick) {
    if (IsOpen()) return Close();
    WNDCLASSEXW windowClass;
    windowClass.style = CS_DROPSHADOW | CS_SAVEBITS | CS_HREDRAW | CS_VREDRAW;
    windowClass.lpfnWndProc = StampGalleryWndProc;
    windowClass.hCursor = LoadCursorW(nullptr, IDC_ARROW);
    windowClass.lpszClassName = kClassName;
    RegisterClassExW(&windowClass);

    owner_ = owner;
    dpi_ = dpi > 0 ? dpi : 96;
    customStamps_ = std::move(customStamps);
    onPick_ = std::move(onPick);
    hover_ = -1;
    scrollY_ = 0;
    Build();
    const RECT place = PlaceAt(at);
    window_ =
        CreateWindowExW(WS_EX_NOACTIVATE | WS_EX_TOOLWINDOW, kClassName, u"Stamps", WS_POPUP, place.left, place.top,
                        place.right - place.left, place.bottom - place.top, owner, nullptr, nullptr, nullptr);
    if (!window_) return;
    SetWindowLongPtrW(window_, GWLP_USERDATA, reinterpret_cast<LONG_PTR>(this));
    SetWindowSubclass(owner, OwnerProcedure, 0, reinterpret_cast<DWORD_PTR>(this));
    tip_.Create(window_);
    ShowWindow(window_, SW_SHOWNOACTIVATE);
    SetCapture(window_);
    SetTimer(window_, kClockTimer, 1000, nullptr);
}

void StampGallery::Close() {
    const HWND window = std::exchange(window_, nullptr);
    if (!window) return;
    SetWindowLongPtrW(window, GWLP_USERDATA, 0);
    RemoveWindowSubclass(owner_, OwnerProcedure, 0);
    if (GetCapture() == window) ReleaseCapture();
    DestroyWindow(window);
    cells_.clear();
    InvalidateRect(owner_, nullptr, FALSE);
}

// ---- Layout

int StampGallery::Px(int length) const {
    return ScaleToDpi(length, dpi_);
}

void StampGallery::Build() {
    cells_.clear();
    sections_.clear();
    for (const StampSpec& spec : StandardStamps()) cells_.push_back({{}, spec, spec.text, nullptr});
    for (const CustomStamp& stamp : customStamps_) {
        const std::u16string name = stamp.kind == CustomStamp::Image ? FileNameOfPath(stamp.text) : stamp.text;
        cells_.push_back({{}, CustomStampSpec(stamp), (stamp.favorite ? u"\u2605 " : u"") + name, nullptr});
    }
    size_ = {2 * Px(kMargin) + kColumns * Px(kCellWidth) + (kColumns - 1) * Px(kGap), Px(6)};
    for (int32_t first = 0, end = 0; first < std::ssize(cells_); first = end) {
        while (end < std::ssize(cells_) && StampGroupOf(end) == StampGroupOf(first)) ++end;
        AddSection(StampGroupOf(first), {cells_.begin() + first, cells_.begin() + end});
    }
    size_.cy += Px(4);
}

void StampGallery::AddSection(StampGroup group, std::span<Cell> cells) {
    sections_.push_back({{0, size_.cy, size_.cx, size_.cy + Px(kHeaderHeight)}, StampGroupName(group)});
    const int firstRow = sections_.back().rect.bottom + Px(kMargin);
    int place = 0;
    for (Cell& cell : cells) {
        const int left = Px(kMargin) + place % kColumns * (Px(kCellWidth) + Px(kGap));
        const int top = firstRow + place++ / kColumns * (Px(kCellHeight) + Px(kGap));
        cell.rect = {left, top, left + Px(kCellWidth), top + Px(kCellHeight)};
    }
    size_.cy = cells.back().rect.bottom + Px(kMargin);
}

RECT StampGallery::PlaceAt(POINT at) const {
    MONITORINFO monitor;
    GetMonitorInfoW(MonitorFromPoint(at, MONITOR_DEFAULTTONEAREST), &monitor);
    const RECT& work = monitor.rcWork;
    const int height = std::min(size_.cy, work.bottom - work.top);
    if (at.x + size_.cx > work.right) at.x = std::max(work.right - size_.cx, work.left);
    at.y = std::min(at.y, work.bottom - height);
    return {at.x, at.y, at.x + size_.cx, at.y + height};
}

RECT StampGallery::Shown(RECT rect, int margin) const {
    OffsetRect(&rect, 0, -scrollY_);
    InflateRect(&rect, Px(margin), Px(margin));
    return rect;
}

int StampGallery::HitTest(POINT point) const {
    const RECT client = ClientRectOf(window_);
    const auto cell = std::ranges::find_if(cells_, [&](const Cell& each) {
        const RECT reach = Shown(each.rect, kHoverMargin);
        return PtInRect(&reach, point) && PtInRect(&client, point);
    });
    return cell == cells_.end() ? -1 : static_cast<int>(cell - cells_.begin());
}

// ---- Painting

void StampGallery::Paint(HDC dc) {
    const ChromeColours& colours = CurrentChromeColours();
    const Painter painter(dc, dpi_);
    const RECT client = ClientRectOf(window_);
    painter.Fill(client, colours.window);
    for (const Section& section : sections_) {
        RECT rect = Shown(section.rect);
        painter.Fill(rect, colours.band);
        rect.left += Px(kMargin);
        painter.Text(section.title, rect, ChromeFont(12, dpi_, kSemibold), colours.text);
    }
    if (hover_ >= 0)
        painter.Rounded(Shown(cells_[static_cast<size_t>(hover_)].rect, kHoverMargin), 6, colours.hover,
                        colours.accent);
    for (Cell& cell : cells_) {
        const RECT rect = Shown(cell.rect);
        if (!painter.IsVisible(rect)) continue;
        if (!cell.picture)
            cell.picture = std::make_unique<StampPicture>(cell.spec, SecondLineNow(cell.spec), kCellWidth, kCellHeight);
        // A signature is mostly dark ink on nothing.
        if (cell.spec.style == StampStyle::Image) painter.Rounded(rect, 2, RGB(255, 255, 255));
        cell.picture->Draw(painter, rect);
    }
    painter.Frame(client, 0, colours.separator);
}

void StampGallery::InvalidateCell(int cell) const {
    if (cell < 0) return;
    const RECT rect = Shown(cells_[static_cast<size_t>(cell)].rect, kHoverMargin + 1);
    InvalidateRect(window_, &rect, FALSE);
}

void StampGallery::Tick() {
    for (size_t i = 0; i < cells_.size(); ++i) {
        if (!cells_[i].spec.dynamic) continue;
        cells_[i].picture.reset();
        InvalidateCell(static_cast<int>(i));
    }
}

// ---- Input

void StampGallery::Hover(int cell) {
    if (cell == hover_) return;
    InvalidateCell(std::exchange(hover_, cell));
    InvalidateCell(cell);
    if (cell < 0) return tip_.Clear();
    const Cell& hovered = cells_[static_cast<size_t>(cell)];
    tip_.Set(Shown(hovered.rect), hovered.label);
}

void StampGallery::ScrollBy(int pixels) {
    Hover(-1);
    scrollY_ = std::clamp(scrollY_ + pixels, 0, std::max(size_.cy - ClientRectOf(window_).bottom, 0));
    InvalidateRect(window_, nullptr, FALSE);
}

void StampGallery::Pick(int cell) {
    if (cell < 0) return;
    const PickCallback onPick = std::move(onPick_);
    const std::vector<CustomStamp> customStamps = std::move(customStamps_);
    Close();
    if (cell < StandardStampCount()) return onPick(cell, nullptr);
    onPick(-1, &customStamps[static_cast<size_t>(cell - StandardStampCount())]);
}

bool StampGallery::OnMessage(UINT message, WPARAM wParam, LPARAM lParam) {
    const POINT point{GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)};
    switch (message) {
        case WM_PAINT: {
            PAINTSTRUCT paint;
            Paint(BeginPaint(window_, &paint));
            return EndPaint(window_, &paint);
        }
        case WM_LBUTTONDOWN:
        case WM_RBUTTONDOWN:
        case WM_MBUTTONDOWN:
            if (const RECT client = ClientRectOf(window_); !PtInRect(&client, point)) {
                Close();
            } else if (message == WM_LBUTTONDOWN) {
                Pick(HitTest(point));
            }
            return true;
        case WM_MOUSEMOVE:
            Hover(HitTest(point));
            return true;
        case WM_MOUSEWHEEL:
            ScrollBy(-GET_WHEEL_DELTA_WPARAM(wParam) * Px(kCellHeight + kGap) / WHEEL_DELTA);
            return true;
        case WM_TIMER:
            Tick();
            return true;
        case WM_KEYDOWN:
            if (wParam == VK_ESCAPE) Close();
            return wParam == VK_ESCAPE;
        case WM_CAPTURECHANGED:
            Close();
            return true;
        default:
            return false;
    }
}

LRESULT StampGallery::StampGalleryWndProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    auto* gallery = reinterpret_cast<StampGallery*>(GetWindowLongPtrW(window, GWLP_USERDATA));
    return gallery && gallery->OnMessage(message, wParam, lParam) ? 0 : DefWindowProcW(window, message, wParam, lParam);
}

// Only the owner hears that the user has turned to another program.
LRESULT StampGallery::OwnerProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam, UINT_PTR,
                                     DWORD_PTR data) {
    const LRESULT answer = DefSubclassProc(window, message, wParam, lParam);
    auto* gallery = reinterpret_cast<StampGallery*>(data);
    if (message == WM_ACTIVATE && LOWORD(wParam) == WA_INACTIVE && GetForegroundWindow() != gallery->window_)
        gallery->Close();
    return answer;
}

}  // namespace rireriredor::tools
