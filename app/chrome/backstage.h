#pragma once

#include <memory>

#include "app/chrome/host.h"
#include "app/chrome/icon_cache.h"
#include "platform/ui/window.h"

namespace rireriredor {

// The File view: a window over everything below the tabs, with its pages at the left and the chosen one beside them.
class Backstage {
  public:
    Backstage();
    ~Backstage();

    void Init(HWND main, ui::BackstageHost* host, IconCache* icons, ui::Host* commands);
    void SetDpi(int dpi);
    void SetRect(const RECT& rect);
    void Show(bool show, const RECT& rect);  // with its first page chosen
    void ShowProperties();                   // once it is shown
    void OnDocumentChanged();                // before the next Refresh
    bool IsVisible() const;
    HWND Window() const;
    void Refresh();  // raised and repainted when it is visible

  private:
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace rireriredor
