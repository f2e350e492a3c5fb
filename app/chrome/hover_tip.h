#pragma once

#include <string>

#include "platform/base/geometry.h"

struct WindowHandle;

namespace rireriredor {

// One tooltip that goes wherever the pointer is.
class HoverTip {
  public:
    void Create(WindowHandle* main);
    void Set(const RECT& rect, const std::u16string& text) const;  // no text: no tip
    void Clear() const { Set({}, {}); }

  private:
    WindowHandle *main_ = nullptr, *window_ = nullptr;
};

}  // namespace rireriredor
