#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

namespace rireriredor {

namespace write {

// A change of the document that can be taken back. Its functions run inside an edit scope of the entry's label.
struct UndoEntry {
    std::u16string label;
    std::function<bool()> undo, redo;
    int32_t page = 0;  // brought into view afterwards; 0 for none
};

}  // namespace write

using write::UndoEntry;

// The limit of a document's history.
constexpr size_t kUndoSteps = 200;
void PushUndo(UndoEntry entry);  // after a successful change
bool Undo();
bool Redo();
bool CanUndo();
bool CanRedo();

}  // namespace rireriredor
