#include "app/tools/stamps/stamp_gallery.h"

#include <algorithm>
#include <utility>

#include "app/chrome/painter.h"
#include "app/chrome/theme.h"
#include "app/shell/package.h"
#include "app/tools/settings/tool_settings.h"

namespace rireriredor::tools {
namespace {

constexpr int kColumns = 4;
// Pixels at 96 dpi.
constexpr int kMargin = 10, kGap = 12, kCellWidth = 172, kCellHeight = 46, kHeaderHeight = 24, kHoverMargin = 4;

}  // namespace

void StampGallery::Show(POINT at, std::vector<CustomStamp> customStamps, PickCallback onPick) {
    Close();
    customStamps_ = std::move(customStamps);
    onPick_ = std::move(onPick);
    hover_ = -1;
    scrollY_ = 0;
    Build();
    Open(at, size_);
    clock_.Start(1000, [this] { RefreshClocks(); });
}

void StampGallery::OnClosed() {
    clock_.Stop();
    cells_.clear();
}

// ---- Layout

void StampGallery::Build() {
    cells_.clear();
    sections_.clear();
    for (const StampSpec& spec : StandardStamps()) cells_.push_back({{}, spec, spec.text, nullptr});
    for (const CustomStamp& stamp : customStamps_) {
        const std::u16string name = stamp.kind == CustomStamp::Image ? FileNameOfPath(stamp.text) : stamp.text;
        cells_.push_back({{}, CustomStampSpec(stamp), (stamp.favorite ? u"\u2605 " : u"") + name, nullptr});
    }
    size_ = {2 * Scaled(kMargin) + kColumns * Scaled(kCellWidth) + (kColumns - 1) * Scaled(kGap), Scaled(6)};
    for (int32_t first = 0, end = 0; first < std::ssize(cells_); first = end) {
        while (end < std::ssize(cells_) && StampGroupOf(end) == StampGroupOf(first)) ++end;
        AddSection(StampGroupOf(first), {cells_.begin() + first, cells_.begin() + end});
    }
    size_.cy += Scaled(4);
}

void StampGallery::AddSection(StampGroup group, std::span<Cell> cells) {
    sections_.push_back({{0, size_.cy, size_.cx, size_.cy + Scaled(kHeaderHeight)}, StampGroupName(group)});
    const int firstRow = sections_.back().rect.bottom + Scaled(kMargin);
    int place = 0;
    for (Cell& cell : cells) {
        const int left = Scaled(kMargin) + place % kColumns * (Scaled(kCellWidth) + Scaled(kGap));
        const int top = firstRow + place++ / kColumns * (Scaled(kCellHeight) + Scaled(kGap));
        cell.rect = {left, top, left + Scaled(kCellWidth), top + Scaled(kCellHeight)};
    }
    size_.cy = cells.back().rect.bottom + Scaled(kMargin);
}

RECT StampGallery::Shown(RECT rect, int margin) const {
    OffsetRect(&rect, 0, -scrollY_);
    InflateRect(&rect, Scaled(margin), Scaled(margin));
    return rect;
}

int StampGallery::HitTest(POINT point) const {
    const RECT client = ClientRect();
    const auto cell = std::ranges::find_if(cells_, [&](const Cell& each) {
        const RECT reach = Shown(each.rect, kHoverMargin);
        return PtInRect(&reach, point) && PtInRect(&client, point);
    });
    return cell == cells_.end() ? -1 : static_cast<int>(cell - cells_.begin());
}

// ---- Painting

void StampGallery::Paint(const Painter& painter) {
    const ChromeColours& colours = CurrentChromeColours();
    const RECT client = ClientRect();
    painter.Fill(client, colours.window);
    for (const Section& section : sections_) {
        RECT rect = Shown(section.rect);
        painter.Fill(rect, colours.band);
        rect.left += Scaled(kMargin);
        painter.Text(section.title, rect, ChromeFont(12, painter.Dpi(), kSemibold), colours.text);
    }
    if (hover_ >= 0)
        painter.Rounded(Shown(cells_[static_cast<size_t>(hover_)].rect, kHoverMargin), 6, colours.hover,
                        colours.accent);
    for (Cell& cell : cells_) {
        const RECT rect = Shown(cell.rect);
        if (!painter.IsVisible(rect)) continue;
        if (!cell.picture)
            cell.picture = std::make_unique<StampPicture>(
                cell.spec, SecondLineNow(cell.spec, CurrentToolStyle().author), kCellWidth, kCellHeight);
        // A signature is mostly dark ink on nothing.
        if (cell.spec.style == StampStyle::Image) painter.Rounded(rect, 2, RGB(255, 255, 255));
        cell.picture->Draw(painter, rect);
    }
    painter.Frame(client, 0, colours.separator);
}

void StampGallery::RepaintCell(int cell) const {
    if (cell >= 0) Repaint(Shown(cells_[static_cast<size_t>(cell)].rect, kHoverMargin + 1));
}

void StampGallery::RefreshClocks() {
    for (size_t i = 0; i < cells_.size(); ++i) {
        if (!cells_[i].spec.dynamic) continue;
        cells_[i].picture.reset();
        RepaintCell(static_cast<int>(i));
    }
}

// ---- Input

void StampGallery::Hover(int cell) {
    if (cell == hover_) return;
    RepaintCell(std::exchange(hover_, cell));
    RepaintCell(cell);
    if (cell < 0) return ShowTip({}, {});
    const Cell& hovered = cells_[static_cast<size_t>(cell)];
    ShowTip(Shown(hovered.rect), hovered.label);
}

void StampGallery::ScrollBy(int pixels) {
    Hover(-1);
    scrollY_ = std::clamp(scrollY_ + pixels, 0, std::max(size_.cy - ClientRect().bottom, 0));
    Repaint();
}

void StampGallery::Pick(int cell) {
    if (cell < 0) return;
    const PickCallback onPick = std::move(onPick_);
    const std::vector<CustomStamp> customStamps = std::move(customStamps_);
    Close();
    if (cell < StandardStampCount()) return onPick(cell, nullptr);
    onPick(-1, &customStamps[static_cast<size_t>(cell - StandardStampCount())]);
}

void StampGallery::OnMouse(const MouseInput& mouse) {
    if (mouse.action == MouseAction::Press) Pick(HitTest(mouse.at));
    if (mouse.action == MouseAction::Move) Hover(HitTest(mouse.at));
    if (mouse.action == MouseAction::Wheel) ScrollBy(wheel_.Pixels(mouse.wheel, Scaled(kCellHeight + kGap)));
}

}  // namespace rireriredor::tools
