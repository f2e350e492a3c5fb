#pragma once

#include <QScrollBar>
#include <QWheelEvent>
#include <functional>

#include "platform/ui/controls.h"

namespace desktop {

// A scroll bar that only reports what the user wants; the position is its window's decision.
class ScrollBar final : public QScrollBar {
  public:
    ScrollBar(Qt::Orientation orientation, QWidget* parent);
    int Set(const SCROLLINFO& info);  // the position
    void Get(SCROLLINFO& info) const;
    std::function<void(int code, int position)> report;  // SB_...

  protected:
    void mouseReleaseEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override { event->ignore(); }

  private:
    int minimum_ = 0, maximum_ = 0, position_ = 0, track_ = 0;
    UINT page_ = 0;
    bool dragged_ = false;
};

}  // namespace desktop
