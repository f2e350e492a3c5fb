#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "app/shell/documents/tabs/accept.h"
#include "engine/api/handles.h"

// One tab for each open document. Only the active one's is bound: it has a running page store and a view.
namespace rireriredor {

// Opens a document in a new tab, or in the one that shows it already. Says why when it can't. A password that does not
// fit is asked for; without one that of the active document is tried first, since its copies have it too.
bool OpenDocument(const std::u16string& path, std::string password = {});
bool PromptOpenDocument(const std::u16string& folder = {});  // whether one was opened
// Reads the active tab's document anew from the file, after a save or to revert, without changes and history; it keeps
// its place. When that fails the tab stays as it is, and it is the caller's to say so.
bool ReopenActive(const std::u16string& path, const std::string& password = {}, Accept accept = Accept::Anything);
// Called before something is written behind the file as it was saved, such as a signature. Where that is no longer the
// file that the document was opened from, the document is opened anew; whoever asks has no handles of it yet.
void ReadSavedFile();
// Does what can wait until the pages are to be seen.
void FinishOpening();
bool ActivateTab(int32_t index);
void ActivateNextTab(int32_t step);
void CloseTab(int32_t index);  // asks whether to save
// False when the user wants to stop, or when saving failed.
bool AskSaveTab(int32_t index);

struct TabInfo {
    std::u16string path;
    tavro::Handle document = nullptr;  // of a tab that is not the active one: only to be read
    int32_t pageCount = 0;
    bool dirty = false;
    uint64_t serial = 0;  // see TabSerial
};
std::vector<TabInfo> Tabs();  // from left to right
int32_t TabCount();
int32_t ActiveTab();  // from 0; -1 for none

}  // namespace rireriredor
