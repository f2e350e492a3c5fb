#pragma once

#include <functional>
#include <memory>

#include "app/rendering/page_store.h"
#include "app/rendering/text_search.h"
#include "app/shell/documents/tabs/working_document.h"
#include "engine/api/handles.h"
#include "platform/ui/types.h"

// A page store or a search ends when its threads have finished the page that they are in. That wait goes to a thread of
// its own, which tells the window when it is over.
namespace rireriredor {

// The document, which nobody looks at any more, also gives back what the engine keeps for drawing it.
void ParkPageStore(std::unique_ptr<PageStore> store, tavro::Handle document, HWND window);
void ParkSearch(std::unique_ptr<TextSearch> search, HWND window);
// Parks any other reader; `stop` waits for its end.
void ParkReader(tavro::Handle document, std::function<void()> stop, HWND window);
// Closes the document at once, or when the last thread that reads it has ended.
void CloseWhenIdle(WorkingDocument document);

void ReapParkedStores();  // frees those that have ended
// Waits until no thread reads the document any more. To be called before the document changes.
void JoinParkedStores(tavro::Handle document);
void JoinAllParkedStores();
// Called at the end of the program. A disk that does not answer keeps its threads, and nobody waits for those.
void LeaveParkedStores();

}  // namespace rireriredor
