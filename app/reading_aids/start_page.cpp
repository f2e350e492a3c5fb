/*
 * Shows a grid of tiles in the document area, from which a file can be opened. Show() reads the
 * recent files when the page appears, and layout, clicks and painting then work from that list.
 * Tile 0 opens the file prompt, and tile n stands for entry n - 1 of the list. Positions are
 * worked out from the client area at each use, so the grid follows the window's width without any
 * stored layout.
 */
#include "app/reading_aids/start_page.h"

#include <algorithm>

#include "app/chrome/icon_cache.h"
#include "app/chrome/theme.h"
#include "app/reading_aids/view_font.h"
#include "app/shell/package.h"
#include "app/shell/shown_names.h"

namespace rireriredor::reading_aids {
namespace {

constexpr int kMargin = 32, kTileWidth = 300, kTileHeight = 64, kGap = 12, kFirstRow = 96, kMostRows = 4;
constexpr int kIcon = 28, kIconLeft = 12, kTextLeft = 52, kTextRight = 8;

}  // namespace

void StartPage::Show(bool shown) {
    if (!shown) return Hide();
    // The list is read only when the page comes up; further calls while it is shown just fit it to
    // the area. FinishOpening() has to come first, or the files opened last would be missing.
    if (!IsShown()) {
        FinishOpening();  // notes the files that were opened last
        recent_ = ReadRecentFiles();
    }
    Place(DocumentArea(), Order::Bottom);
    Repaint();
}

int StartPage::Columns() const {
    // An unscaled width of 1000 gives (1000 - 48) / 312 = 3 columns. At least one is kept in a
    // narrow window, as TileRect() divides by this number.
    return std::max(1, (ClientRect().right - Scaled(48)) / (Scaled(kTileWidth) + Scaled(kGap)));
}

int StartPage::TileCount() const {
    // One more than the recent files, for tile 0. Three columns allow 12 tiles, so at most 11
    // recent files are shown.
    return std::min(kMostRows * Columns(), static_cast<int>(recent_.size()) + 1);
}

// Tiles fill row by row. With three columns, tile 4 is in the second column of the second row, at
// 32 + 312 = 344 and 96 + 76 = 172 before scaling.
RECT StartPage::TileRect(int tile) const {
    const int left = Scaled(kMargin) + tile % Columns() * (Scaled(kTileWidth) + Scaled(kGap));
    const int top = Scaled(kFirstRow) + tile / Columns() * (Scaled(kTileHeight) + Scaled(kGap));
    return {left, top, left + Scaled(kTileWidth), top + Scaled(kTileHeight)};
}

int StartPage::ItemAt(POINT point) const {
    for (int tile = 0; tile < TileCount(); ++tile) {
        if (const RECT box = TileRect(tile); PtInRect(&box, point)) return tile;
    }
    return -1;
}

void StartPage::OnClick(int tile) {
    FocusPages();
    if (tile == 0) PromptOpenDocument();
    // The path is copied, so that it does not depend on recent_, which Show() replaces. A tile of
    // -1 opens nothing.
    if (tile > 0) OpenDocument(std::u16string(recent_[static_cast<size_t>(tile) - 1]));
}

void StartPage::PaintTile(const Painter& painter, int tile) const {
    const Palette& colours = BasePalette();
    const RECT box = TileRect(tile);
    const std::u16string path = tile > 0 ? recent_[static_cast<size_t>(tile) - 1] : u"";
    painter.Rounded(box, Scaled(4), tile == HoveredItem() ? colours.hoverFill : colours.background, colours.separator);
    painter.Icon(AppIcons().GetIcon(tile > 0 ? "document-properties" : "open-file", Scaled(kIcon)),
                 {box.left + Scaled(kIconLeft), box.top, box.left + Scaled(kIconLeft + kIcon), box.bottom},
                 Scaled(kIcon));
    RECT line{box.left + Scaled(kTextLeft), box.top + Scaled(10), box.right - Scaled(kTextRight), box.top + Scaled(32)};
    painter.Text(tile > 0 ? ShownName(path) : u"Open a file...", line, ViewFont(11, true), colours.text);
    // The second line keeps the sides of the first, but its height comes from the font.
    line = {line.left, box.top + Scaled(34), line.right, box.top + Scaled(34) + LineHeight(ViewFont(9))};
    painter.Text(tile > 0 ? path : u"Ctrl+O", line, ViewFont(9), colours.secondaryText, TextAlign::Left,
                 TextCut::InFolder);
}

void StartPage::Paint(const Painter& painter) {
    const auto row = [this](int top, int bottom) {
        return RECT{Scaled(kMargin), Scaled(top), ClientRect().right - Scaled(kMargin), Scaled(bottom)};
    };
    painter.Fill(ClientRect(), BasePalette().background);
    painter.Text(u"RirerIredor", row(24, 66), ViewFont(22, true), BasePalette().text);
    painter.Text(recent_.empty() ? u"No recent files yet -- open one, or drop a PDF here." : u"Recent files",
                 row(66, 90), ViewFont(9), BasePalette().secondaryText);
    // Tile 0 is there even without recent files, so the loop always paints at least one.
    for (int tile = 0; tile < TileCount(); ++tile) PaintTile(painter, tile);
}

}  // namespace rireriredor::reading_aids
