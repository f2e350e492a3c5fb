#pragma once

#include "app/shell/window/controls.h"

namespace rireriredor::reading_aids {

// The text of all pages, to be selected and copied.
class TextViewer final : public ChildWindow {
  public:
    TextViewer();

    void FillTextViewer() const;

  private:
    void Paint(const Painter&) override {}  // the text covers it
    void OnResize() override { text_.Place(ClientRect()); }
    void OnFocus() override { text_.TakeFocus(); }

    TextArea text_;
};

}  // namespace rireriredor::reading_aids
