#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

namespace rireriredor {

// A change of the document that can be taken back. Its functions run inside an edit scope of the entry's label and
// page; they open one of their own to name more pages. The history goes when the tab's file is opened anew.
struct UndoEntry {
    std::u16string label;
    std::function<bool()> undo, redo;
    int32_t page = 0;  // drawn anew and brought into view; 0 or less for the whole document
    // Entries of one series, not 0, that follow each other are one step: the first stays and has to take back all.
    uint64_t series = 0;
    bool keepsClean = false;  // as the change itself: EditScope::KeepClean
    uint64_t number = 0;      // given when it is pushed
};

// The limits of a document's history: its steps, and what they keep of the pages' content.
constexpr size_t kUndoSteps = 200;
constexpr uint64_t kUndoBytes = uint64_t{256} << 20;
void PushUndo(UndoEntry entry);  // after a successful change
void LeaveToLastStep();          // instead, when the step that was pushed last takes this change back too

// What is pushed while one stands is one step of the history, however many changes a gesture or a command makes. Of
// steps within each other the outermost counts.
//
//     UndoStep step(u"Move");
//     for (int32_t shape : selected) MoveShape(shape);
class UndoStep {
  public:
    explicit UndoStep(std::u16string label);
    ~UndoStep();
    UndoStep(const UndoStep&) = delete;
    UndoStep& operator=(const UndoStep&) = delete;
};

bool Undo();
bool Redo();
bool CanUndo();
bool CanRedo();

// Makes a change that Esc gives up, and undoes it, so that Redo has what was typed.
void MakeAndUndo(const std::function<void()>& change);
uint64_t LastStep();  // its number; 0 without one
void UndoForGood();   // the last step, of which nothing is worth to be done again

}  // namespace rireriredor
