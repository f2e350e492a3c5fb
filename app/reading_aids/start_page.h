#pragma once

#include <string>
#include <vector>

#include "app/shell/window/child_window.h"

namespace rireriredor::reading_aids {

// What the document area shows without a document: a tile that opens a file, and one for each recent file.
class StartPage final : public ChildWindow {
  public:
    StartPage() : ChildWindow(u"TavroViewStart") {}

    void Show(bool shown);  // over the document area

  private:
    int Columns() const;
    int TileCount() const;
    RECT TileRect(int tile) const;
    void PaintTile(HDC dc, int tile) const;
    int ItemAt(POINT point) const override;
    void OnClick(int tile) override;
    void Paint(HDC dc) override;

    std::vector<std::u16string> recent_;
};

}  // namespace rireriredor::reading_aids
