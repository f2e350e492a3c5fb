#pragma once

#include <cstdint>
#include <functional>
#include <vector>

namespace rireriredor {

// What the hands hold of a package in the document that is shown. The answer puts back what was taken from them since,
// if anything, also into a document that was opened anew. Packages name theirs in their init hooks.
using HoldHook = std::function<std::function<void()>()>;
void HoldWith(HoldHook hold);

// Stands round whatever would take the hands' work from them: a save, a change to another tab, a file that is opened
// anew. What they hold is the field or note that is being typed in, the corners of a half-drawn shape, a selection.
// At the end, or else when the tab is shown again, packages put back what is missing of it (HoldWith).
class HeldWork {
  public:
    // Whether the text that is being typed goes on behind it, and takes what is typed while a message is read.
    enum class Text : uint8_t { GoesOn, Ends };

    explicit HeldWork(Text text = Text::GoesOn);
    ~HeldWork();
    HeldWork(const HeldWork&) = delete;
    HeldWork& operator=(const HeldWork&) = delete;

    void Forget() { putBack_ = nullptr; }

  private:
    const uint64_t tab_, textAround_;
    std::function<void()> putBack_;
};

// The tab whose text is being typed, also while it is held; 0: none.
uint64_t TabOfText();

// While packages hear that no document is shown: whether that is only for a moment, as when another tab is chosen.
bool IsAnotherDocumentComing();

// Called by packages that could not commit what is typed into the active tab. It is put back when the tab is shown
// again, which does not close without that.
void KeepHalfTyped();

// Called when a tab is shown again.
void PutBackHeldWork();

}  // namespace rireriredor
