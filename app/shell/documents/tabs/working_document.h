#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "app/shell/documents/tabs/accept.h"
#include "app/shell/documents/tabs/file_on_disk.h"
#include "engine/api/handles.h"

namespace rireriredor {

// An opened PDF: an engine document into which all pages of the file were imported; the file itself is never changed.
// Copies share the engine's handles, and one CloseWorking releases them.
struct WorkingDocument {
    tavro::Handle document = nullptr;
    uint64_t serial = 0;                // see DocumentSerial
    tavro::Handle viewCache = nullptr;  // page geometry of the document view
    tavro::Handle hostCache = nullptr;  // page geometry of the window chrome
    int32_t pageCount = 1;
    std::vector<tavro::Handle> pageHandles;  // after the last edit, to see which pages the next one moves
    bool singlePage = false;
    FileOnDisk file;
};

enum class OpenResult {
    Opened,
    Missing,
    IsFolder,
    NotAllowed,
    Unreachable,
    NotAPdf,
    Picture,
    NoPages,
    PasswordRefused,
    NeedsCertificate,
    Damaged,
    Cancelled
};
std::u16string WhyNotOpened(OpenResult result);  // a sentence for the user
// Whether there is a file that can be read; Opened when there is. Its disk may take its time.
OpenResult LookForFile(const std::string& path);
// What is missing of the file behind an opened document: the end of a sentence that says it is damaged. Nothing of
// most.
std::u16string DamageOf(const WorkingDocument& record);
std::u16string CountedPages(int32_t count);  // "1 page", "2 pages"

// Closes what the record held before, also when it fails. With `bytes` the document comes from memory and the path only
// names it. Asks the password hook for an encrypted file that `password` does not open. Shows how far it is when it
// takes long.
OpenResult OpenWorking(const std::u16string& path, bool singlePage, WorkingDocument& record,
                       const std::string* bytes = nullptr, std::string password = {}, Accept accept = Accept::Anything);
// Reads the file that OpenWorking will be asked for first, while the program still makes its window.
void BeginOpening(const std::u16string& path);
void CloseWorking(WorkingDocument& record);

std::u16string EngineLastMessage(tavro::Handle document);  // to put behind the text of a failure

// Answers false when the user gave up. `attempt` counts from 0.
using PasswordHook = std::function<bool(const std::u16string& path, int32_t attempt, std::string& password)>;
void SetOpenPasswordHook(PasswordHook hook);

// Imported pages get their annotations when those are needed, or through the functions below.
bool HasPendingPages(tavro::Handle document);
void FlushPendingPages(tavro::Handle document);
// How many still wait. Does nothing while the document is in use.
int32_t TryDrainPendingPages(tavro::Handle document, int32_t pages);

}  // namespace rireriredor
