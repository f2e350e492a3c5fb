#pragma once

#include <cstddef>
#include <cstdint>

#include "engine/api/handles.h"

// The flat API: plain functions over handles. Truth values are -1 and 0; a handle that is unknown or of another kind
// gives 0 or null unless a function says otherwise. Pages, bookmarks, layers and files count from 1. Texts that are
// handed out belong to the document and hold until the same function is called for it again.
namespace tavro {

Handle pdfNewPDF();
int32_t pdfDeleteDocument(Handle document);  // no other thread may be using it
const char* pdfEngineVersion();

// Starts an empty document. It goes to `path` when it is closed, or into memory without one.
int32_t pdfCreateNewPDF(Handle document, const char16_t* path);
int32_t pdfCreateNewPDF(Handle document, const char* path);
int32_t pdfCreateNewPDF(Handle document, std::nullptr_t);
int32_t pdfHasDocument(Handle document);  // whether one was started and not closed yet
int32_t SetOutputFile(Handle document, const char16_t* path);
int32_t DiscardDocument(Handle document);

constexpr uint32_t kDocSignIncrementally = 0x100;
constexpr uint32_t kDocLazyContent = 0x40000000;      // page content and bookmark targets stay in the file
constexpr uint32_t kDocLazyAnnotations = 0x80000000;  // annotations and fields wait for ProcessPendingPages
constexpr uint32_t kDocumentOnDemand = kDocLazyContent | kDocLazyAnnotations;
int32_t pdfGetDocFlags(Handle document);
int32_t pdfSetDocFlags(Handle document, uint32_t flags);

// The keys of the document information.
enum InfoKey : int32_t {
    kInfoAuthor = 0,
    kInfoCreator = 1,
    kInfoKeywords = 2,
    kInfoProducer = 3,
    kInfoSubject = 4,
    kInfoTitle = 5,
    kInfoCompany = 6,
    kInfoPdfXVersion = 7,
    kInfoUnnamed = 8,  // never written
    kInfoPdfXConformance = 9,
    kInfoCreationDate = 10,
    kInfoModDate = 11
};
int32_t pdfSetDocInfo(Handle document, uint32_t key, const char16_t* value);

int32_t pdfSetModifiedNow(Handle document);  // there and in the XMP packet

// The XMP packet with which the document is written, as it is; none for null or no length.
int32_t pdfSetXmpMetadata(Handle document, const void* bytes, uint32_t length);
int32_t pdfSetMetadata(Handle document, int32_t reserved, int32_t reserved2, const void* bytes, uint32_t length);

// The callback gets the user pointer, the code, the text and the flags, on the thread that reports.
using ErrorCallback = int32_t (*)(void* userData, int32_t code, const char* text, uint32_t flags);
int32_t SetErrorCallback(Handle document, void* userData, ErrorCallback callback);

constexpr uint32_t kMessageNeedsPassword = 0x40;      // of an import: encrypted, and the password does not open it
constexpr uint32_t kMessageUnknownProtection = 0x80;  // of an import: encrypted, but not with a password
struct TPdfMessage {
    uint32_t structSize;  // 48, set by the caller
    const char* text;
    uint64_t reserved[2];
    uint32_t reserved2;
    int32_t code;
    uint32_t flags;
};
static_assert(sizeof(TPdfMessage) == 48);
int32_t pdfMessageCount(Handle document);
int32_t pdfGetMessage(Handle document, int32_t index, TPdfMessage* message);  // from 0
const char* pdfLastMessage(Handle document);

}  // namespace tavro
