#pragma once

#include <memory>

#include "app/view/page_store.h"
#include "engine/tavro.h"
#include "platform/ui/types.h"

// A page store ends when its threads have finished the render that they are in. That wait goes to a thread of its own,
// which tells the window when it is over.
namespace rireriredor {

constexpr UINT StoreParkedMessage = 0x8002;

// A document that is put away, in a tab that nobody looks at, also gives back what the engine keeps for drawing it.
enum class Parking { ForAMoment, PutAway };
void ParkPageStore(std::unique_ptr<PageStore> store, tavro::Handle document, Parking parking, HWND window);
void ReapParkedStores();  // frees those that have ended
// Waits until nothing renders the document any more. Before it changes or closes.
void JoinParkedStores(tavro::Handle document);
void JoinAllParkedStores();

}  // namespace rireriredor
