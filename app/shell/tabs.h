#pragma once

#include <cstdint>
#include <string>

#include "app/shell/state.h"

// One tab for each open document. Only the active one's is bound: it has a running page store and a view.
namespace rireriredor {

// In a new tab, or the tab that shows it already. Says why when it cannot be opened.
bool OpenDocument(const std::u16string& path);
bool PromptOpenDocument(const std::u16string& folder = {});  // whether one was opened
// What can wait until the pages are to be seen.
void FinishOpening();
bool ActivateTab(int32_t index);
void ActivateNextTab(int32_t step);
void CloseTab(int32_t index);  // asks whether to save
// False when the user wants to stop, or when saving failed.
bool AskSaveTab(int32_t index);

int32_t TabCount();
const TabRecord& TabAt(int32_t index);

// Starts and ends the rendering of the active document, which stays open. Binding tells everybody that shows something
// of the document.
bool BindActive();
bool InitView();  // again when its colours change
void UnbindActive();
// Ends the rendering only; BindActive begins it again.
void ParkActiveStore();

}  // namespace rireriredor
