#pragma once

#include <atomic>
#include <future>

#include "app/reading_aids/magnifying/page_region.h"
#include "app/shell/window/child_window.h"
#include "app/shell/window/wheel.h"

namespace rireriredor::reading_aids {

// The loupe stays in a corner of the document area, the magnifier travels with the pointer. Both show the page around
// the pointer, drawn anew at the larger zoom on a thread of their own.
class Loupe final : public ChildWindow {
  public:
    enum class Mode { Off, Loupe, Magnifier };

    Loupe() : ChildWindow(u"TavroViewLoupe") {}
    ~Loupe() override { StopRendering(); }

    Mode CurrentMode() const { return mode_; }
    void SetMode(Mode mode);  // Off also lets go of the document
    void MarkDirty() { dirty_ = true; }
    void LayOut();
    void Tick();  // some thirty times a second while it is on

    void OnMove(POINT point);
    bool OnLeftDown(POINT point);  // freezes the loupe, or lets it follow again
    bool ZoomByKey(int key);

  private:
    SIZE Size() const;
    float& Factor() { return mode_ == Mode::Loupe ? loupeFactor_ : magnifierFactor_; }
    void ChangeFactor(bool up);
    void StartRendering();
    void StopRendering();
    void Paint(const Painter& painter) override;
    bool OnMouse(const MouseInput& mouse) override;

    Mode mode_ = Mode::Off;
    float loupeFactor_ = 3, magnifierFactor_ = 2.5f;
    bool frozen_ = false, dirty_ = false;
    POINT point_{-1, -1};  // in the main window
    Wheel wheel_;
    PageRegion image_;  // its place is in this window
    std::future<PageRegion> rendering_;
    std::atomic<bool> cancel_ = false;
};

}  // namespace rireriredor::reading_aids
