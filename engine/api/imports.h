#pragma once

#include <cstdint>
#include <string>

#include "engine/api/handles.h"
#include "engine/api/permissions.h"

// A document reads PDF files by importing from them: one is its import source at a time.
namespace tavro {

// 0 on success, -1 on failure; pdfLastMessage says why. A null path fails.
int32_t OpenImportFile(Handle document, const char16_t* path, int32_t reserved, const char* password);
int32_t OpenImportBuffer(Handle document, const void* bytes, uint32_t length);
int32_t CloseImportFile(Handle document);

// What an import takes.
constexpr uint32_t kImportOutline = 0x8;
constexpr uint32_t kImportThreads = 0x10;
constexpr uint32_t kImportPageLabels = 0x20;
constexpr uint32_t kImportStructure = 0x400;
constexpr uint32_t kImportScripts = 0x2000;
constexpr uint32_t kImportDocInfo = 0x8000;
constexpr uint32_t kImportAnnotations = 0x9F0000;  // any of these bits
constexpr uint32_t kImportEmbeddedFiles = 0x200000;
constexpr uint32_t kImportFields = 0x01000000;   // fields get handles
constexpr uint32_t kImportAsPages = 0x80000000;  // else as templates
// All that a file can hold, but for the outline and the document information, which have calls of their own.
constexpr uint32_t kImportForEditing = kImportAsPages | kImportFields | kImportEmbeddedFiles | kImportAnnotations |
                                       kImportScripts | kImportStructure | kImportPageLabels | kImportThreads;
int32_t pdfSetImportFlags(Handle document, uint32_t flags);

int32_t pdfImportPage(Handle document, int32_t page);  // the new page's number; 0 on failure
// Every page; returns how many came. Without kImportAsPages each becomes a template on a new page, which
// leaves the structure of a tagged file behind.
int32_t ImportPDFFile(Handle document);
int32_t pdfImportBookmarks(Handle document);
int32_t pdfImportCatalog(Handle document);
int32_t pdfImportDocInfo(Handle document);
// Takes over the XMP packet, to be written with every save. 0 when there is none that can be read.
int32_t pdfImportXmpPacket(Handle document);

// Imports the annotations of pages that wait for it: at most `limit` pages, 0 for all. A negative limit only counts;
// with kDontWait in it, it gives up when the document is in use. Returns how many still wait.
constexpr int32_t kDontWait = 0x40000000;
int32_t pdfProcessPendingPages(Handle document, int32_t limit);

// Facts about the file. Without an import source the answer is kNoImportFile where it says so.
constexpr int32_t kNoImportFile = static_cast<int32_t>(0xBFFFFF45);
int32_t pdfImportPageCount(Handle document);    // or kNoImportFile
int32_t pdfImportPdfVersion(Handle document);   // or kNoImportFile; 0 to 7 for 1.x, 20 for 2.x, -1 unknown
int32_t pdfImportPermissions(Handle document);  // or kNoImportFile; the bits of /P
int32_t pdfImportIsPortfolio(Handle document);  // or kNoImportFile, as the following; 1 or 0
int32_t pdfImportIsSigned(Handle document);
int32_t pdfImportIsTagged(Handle document);
int32_t pdfImportHasXfa(Handle document);
int32_t pdfImportIsEncrypted(Handle document);
int32_t pdfImportHasLockedAttachments(Handle document);  // nothing else is encrypted, and no password was given
int32_t pdfImportObjectCount(Handle document);
// base::ContentDigest's of the file that the document came from. 0 while a large file is still being read.
int32_t pdfImportDigest(Handle document, uint64_t* digest);
// A file that is not small is read to its end in the background, when nobody else waits for its disk.
int32_t pdfImportIsBeingRead(Handle document);
// Waits until that has ended, which may be never; holds no lock meanwhile.
int32_t pdfImportFinishReading(Handle document);
// Whether parts of the file are read from its disk when they are needed.
int32_t pdfImportIsOnDisk(Handle document);
// Returns once that disk has answered, which may be never; holds no lock meanwhile.
int32_t pdfImportAskDisk(Handle document);
// How many pages the file says it has: more than pdfImportPageCount when some are lost. 0 when it does not say.
int32_t pdfImportStatedPageCount(Handle document);
int32_t pdfGetRepairMode(Handle document);
// Whether the file breaks off or has lost the root of its pages, so that nothing tells how many there were.
int32_t pdfImportIsCutOff(Handle document);
// Whether the file is laid out for showing its first page while the rest is still coming ("Fast Web View").
int32_t pdfImportIsLinearized(Handle document);

struct TImportEncryption {
    uint32_t structSize;
    int32_t cipher;  // 0 RC4, 1 RC4 128, 3 AES 128, 4 and 5 AES 256
    int32_t reserved;
    int32_t encrypted;
    uint32_t deniedPermissions;  // DeniedPermission
    int32_t reserved2[2];
};
static_assert(sizeof(TImportEncryption) == 28);
int32_t pdfGetImportEncryption(Handle document, TImportEncryption* encryption);
// Whether a password is the permissions password of the file; in UTF-8.
int32_t pdfImportIsOwnerPassword(Handle document, const char* password);
int32_t pdfImportIsOpenPassword(Handle document, const char* password);  // whether it is the one for opening the file

// The XMP packet as it stands in the file, perhaps compressed.
int32_t pdfGetImportMetadata(Handle document, int32_t reserved, const void** bytes, uint32_t* length);
// A value of the information dictionary, a character for each byte; returns the length.
int32_t pdfGetImportInfo(Handle document, int32_t key, const char16_t** text);
// A value of the information dictionary, decoded as a text string (ISO 32000-2, 7.9.2.2); empty when it is missing.
std::u16string pdfGetImportInfoText(Handle document, int32_t key);
const char* GetObjectText(Handle document, int32_t objectNumber);
// In which language the file says it is written, as "en-US"; empty when it doesn't.
std::string pdfImportLanguage(Handle document);

// Links of a page of the document, from 0: where they stand and the page that they lead to, 0 for none.
int32_t pdfImportLinkCount(Handle document, int32_t page);
int32_t pdfGetImportLink(Handle document, int32_t page, int32_t index, double* x1, double* y1, double* x2, double* y2,
                         int32_t* destinationPage);

// All links of a page at once, which is much quicker than one by one. Returns how many were filled in.
struct TPageLink {
    double x1, y1, x2, y2;
    double destinationTop;    // height in that page's user space; 0 when the link names only the page
    int32_t destinationPage;  // 0 for none
};
int32_t pdfGetImportLinks(Handle document, int32_t page, TPageLink* links, int32_t capacity);

}  // namespace tavro
