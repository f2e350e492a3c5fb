#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "app/chrome/painter.h"
#include "app/reading_aids/view_settings.h"
#include "app/shell/navigation/page_ids.h"
#include "app/shell/settings/remembered.h"

namespace rireriredor::reading_aids {

class AutoScroll {
  public:
    bool running = false;

    void Step();  // some thirty times a second; it stops at either end of the document
    bool OnKey(int key);

  private:
    int speed_ = 3;  // -9 to 9, never 0
    double remainder_ = 0;
    int atEdge_ = 0;  // pixels that it would have scrolled on since it came to the foot of a page
};

class PageTint {
  public:
    enum Tint : int32_t { None, EyeComfort, Sepia };

    bool IsChosen(Tint tint) const;
    bool IsOn() const { return tint_.IsOn(); }
    void Toggle(Tint tint);
    void TakeOff() { tint_.Set(None); }
    void Paint(const Painter& painter, const RECT& page) const;
    COLORREF Shown(COLORREF colour) const;

  private:
    bool Inverts() const;

    Setting tint_{u"view.tint", None, Sepia}, nightInvert_{u"view.nightInvert", 1};
};

class StatusBarAutoHide {
  public:
    bool IsOn() const { return on_.IsOn(); }
    void Toggle();
    void TakeOff();  // the bar stays as it is
    void Tick();

  private:
    Setting on_{u"view.statusBarAutoHide", 0};
    uint64_t lastNear_ = 0;
};

// The places at which the view has rested. Scrolling within a page or to its neighbour makes no history, a link does.
// Places on pages that are deleted by now are passed over.
class ViewHistory {
  public:
    void Watch(const DocumentPlace& place);  // at every tick of the timer
    void Leave(const DocumentPlace& place);  // by a link, however near it leads
    bool CanGoBack() const { return IsAnyThere(back_); }
    bool CanGoForward() const { return IsAnyThere(forward_); }
    // Goes back from `place`, which need not have rested yet.
    DocumentPlace Back(const DocumentPlace& place);
    DocumentPlace Forward();

  private:
    struct Rest {
        DocumentPlace place;
        PageId page;
    };
    static bool IsAnyThere(const std::vector<Rest>& rests);
    void Record(const DocumentPlace& place);
    void KeepCurrent();
    DocumentPlace Move(std::vector<Rest>& from, std::vector<Rest>& to);

    std::vector<Rest> back_, forward_;  // oldest first
    std::optional<Rest> current_;
    std::optional<DocumentPlace> lastSeen_;
    int stableTicks_ = 0;
};

}  // namespace rireriredor::reading_aids
