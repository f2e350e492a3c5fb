#pragma once

#include <deque>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "app/shell/dialogs/list_view.h"
#include "app/shell/window/controls.h"

namespace rireriredor::panels {

using PanelRow = ListView::Row;

// A panel of the sidebar: a list, with a row of buttons above it where it has some. The list is filled only while it is
// to be seen.
class NavigationPanel : public ChildWindow {
  public:
    NavigationPanel(std::vector<ListView::Column> columns, ListView::Options options = {});

    void AddToSidebar(const char* icon, const std::u16string& title);
    void TakeSidebarSlot(int32_t index);

    bool IsActive() const;
    void Toggle();
    void MarkStale() { stale_ = true; }
    void RefillIfStale();
    void Layout();

  protected:
    virtual void Fill() = 0;
    void ShowRows(std::vector<PanelRow> rows);    // the same rows stay as they are, with what is chosen and in sight
    void ShowSentence(std::u16string_view text);  // that there is nothing to list
    static Font RowFont();
    // A text in lines of at most so many pixels; those behind the first begin with `indent` blanks.
    static std::vector<std::u16string> Wrapped(std::u16string_view text, int room, size_t indent = 0);
    void AddButton(const std::u16string& text, std::function<void()> run);
    void EnableButtons(bool enabled) const;

    ListView list_;

  private:
    void Paint(const Painter& painter) override;
    void OnResize() override { Layout(); }
    void OnFocus() override { list_.TakeFocus(); }

    std::deque<PushButton> buttons_;
    int32_t sidebarIndex_ = -1;
    bool stale_ = true;
};

}  // namespace rireriredor::panels
