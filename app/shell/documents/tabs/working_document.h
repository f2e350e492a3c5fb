#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "engine/api/handles.h"
#include "platform/base/file_version.h"

namespace rireriredor {

// An opened PDF: an engine document into which all pages of the file were imported; the file itself is never changed.
// Copies share the engine's handles, and one CloseWorking releases them.
struct WorkingDocument {
    tavro::Handle document = nullptr;
    uint64_t serial = 0;                // see DocumentSerial
    tavro::Handle viewCache = nullptr;  // page geometry of the document view
    tavro::Handle hostCache = nullptr;  // the same for the window chrome
    int32_t pageCount = 1;
    std::vector<tavro::Handle> pageHandles;  // after the last edit, to see which pages the next one moves
    bool singlePage = false;
    std::string pathUtf8;
    mutable base::FileVersion version;  // of the file that was read or written last; see KnownVersion
    bool hasOutline = false;
};

enum class OpenResult { Opened, Missing, NotAPdf, NoPages, PasswordRefused, NeedsCertificate, Damaged, Cancelled };
std::u16string WhyNotOpened(OpenResult result);  // a sentence for the user
enum class Accept {
    Anything,
    Unasked,   // no question for a password
    OnlyWhole  // no file that had to be repaired, and no question for a password
};

// Closes what the record held before, also when it fails. With `bytes` the document comes from memory and the path only
// names it. Asks the password hook for an encrypted file that `password` does not open. Shows how far it is when it
// takes long.
OpenResult OpenWorking(const std::u16string& path, bool singlePage, WorkingDocument& record,
                       const std::string* bytes = nullptr, std::string password = {}, Accept accept = Accept::Anything);
void CloseWorking(WorkingDocument& record);
const base::FileVersion& KnownVersion(const WorkingDocument& record);
bool IsFileUnchanged(const WorkingDocument& record);  // its content, since it was opened or saved

std::u16string EngineLastMessage(tavro::Handle document);  // to put behind the text of a failure

// What a save has to know about the file that a document came from. Kept as long as the document is open.
struct DocumentFacts {
    bool encrypted = false;
    int32_t cipher = 0;  // as pdfGetImportEncryption tells it
    uint32_t deniedPermissions = 0;
    std::string password;               // that opened it, in UTF-8
    bool signedFile = false;            // it has signatures that a rewrite breaks
    bool hasLockedAttachments = false;  // and a rewrite would lose them
    bool catalogPending = true;         // pdfImportCatalog has still to run before the first save
    int32_t missingPages = 0;           // pages of the file that could not be imported: a save would lose them
    bool isCutOff = false;              // there may have been more pages, but nothing tells how many
};
void StoreDocumentFacts(tavro::Handle document, const DocumentFacts& facts);
DocumentFacts* FindDocumentFacts(tavro::Handle document);  // null for a document that is not open

// Answers false when the user gave up. `attempt` counts from 0.
using PasswordHook = std::function<bool(const std::u16string& path, int32_t attempt, std::string& password)>;
void SetOpenPasswordHook(PasswordHook hook);

// Imported pages get their annotations when those are needed, or through the functions below.
bool HasPendingPages(tavro::Handle document);
void FlushPendingPages(tavro::Handle document);
int32_t DrainPendingPages(tavro::Handle document, int32_t pages);     // how many still wait
int32_t TryDrainPendingPages(tavro::Handle document, int32_t pages);  // does nothing while the document is in use

}  // namespace rireriredor
