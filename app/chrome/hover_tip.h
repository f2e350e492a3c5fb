#pragma once

#include <string>

#include "platform/ui/controls.h"

namespace rireriredor {

// One tooltip that goes wherever the pointer is.
class HoverTip {
  public:
    void Create(HWND main);
    void Set(const RECT& rect, const std::u16string& text) const;  // no text: no tip
    void Clear() const { Set({}, {}); }

  private:
    HWND main_ = nullptr, window_ = nullptr;
};

}  // namespace rireriredor
