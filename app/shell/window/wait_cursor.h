#pragma once

struct IconObject;

namespace rireriredor {

// While a WaitCursor lives, the pointer shows that the program is busy.
class WaitCursor {
  public:
    WaitCursor();
    ~WaitCursor();
    WaitCursor(const WaitCursor&) = delete;
    WaitCursor& operator=(const WaitCursor&) = delete;

  private:
    IconObject* const before_;
};

}  // namespace rireriredor
