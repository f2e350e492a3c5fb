#pragma once

namespace rireriredor {

// While a DocumentIsBusy lives, another thread may hold the active document for as long as a slow disk takes. Whoever
// asked the engine would wait for that, so the main window keeps its last picture, and timers and RunLater wait.
class DocumentIsBusy {
  public:
    DocumentIsBusy();
    ~DocumentIsBusy();
    DocumentIsBusy(const DocumentIsBusy&) = delete;
    DocumentIsBusy& operator=(const DocumentIsBusy&) = delete;
};

}  // namespace rireriredor
