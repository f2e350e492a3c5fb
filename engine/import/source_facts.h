#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/document/document.h"

namespace tavro {

// What the opened file says about itself. Without an import source most answers are kNoImportFile.

constexpr uint32_t kAllPermissions = 0xF3C;  // the bits of /P that deny or allow something

struct ImportEncryption {
    bool encrypted = false;
    int32_t cipher = 0;  // 0 RC4, 1 RC4 128, 3 AES 128, 4 AES 256 of the first kind, 5 AES 256
    uint32_t deniedPermissions = 0;
};

int32_t ImportPageCount(const TTavroPdfDoc& doc);
int32_t ImportStatedPageCount(const TTavroPdfDoc& doc);  // /Count; 0 without a source
// Pages, from 1, whose content or pictures a damaged file has lost. They are blank, or look whole without them.
std::vector<int32_t> ImportPagesWithLosses(const TTavroPdfDoc& doc);
int32_t ImportObjectCount(const TTavroPdfDoc& doc);  // 0 without a source
int32_t ImportPdfVersion(const TTavroPdfDoc& doc);   // 0 to 7 for 1.0 to 1.7, 20 for 2.x, -1 for no header
int32_t ImportPermissions(const TTavroPdfDoc& doc);  // /P; 0 when the file is not encrypted
int32_t ImportIsPortfolio(const TTavroPdfDoc& doc);
int32_t ImportIsEncrypted(const TTavroPdfDoc& doc);  // 0 without a source
int32_t ImportIsSigned(const TTavroPdfDoc& doc);
int32_t ImportIsTagged(const TTavroPdfDoc& doc);
int32_t ImportHasXfa(const TTavroPdfDoc& doc);
bool ImportIsLinearized(const TTavroPdfDoc& doc);
ImportEncryption GetImportEncryption(const TTavroPdfDoc& doc);
bool ImportHasOwnerPassword(const TTavroPdfDoc& doc, const std::string& password);
bool ImportHasOpenPassword(const TTavroPdfDoc& doc, const std::string& password);
std::string ImportLanguage(const TTavroPdfDoc& doc);     // of the catalog: "en-US"
std::string GetImportMetadata(const TTavroPdfDoc& doc);  // as it stands in the file, filters not undone
// An entry of the information dictionary; nothing without one, and for a key that is not asked of files.
std::optional<std::string> GetImportInfo(const TTavroPdfDoc& doc, int32_t key);
std::string GetObjectText(const TTavroPdfDoc& doc, int32_t objectNumber);

// Copies the information dictionary; `keepExisting` leaves entries alone that the document has.
bool ImportDocInfo(TTavroPdfDoc& doc, bool keepExisting);
// Copies the XMP packet, whatever a producer got wrong in compressing it.
bool ImportXmpPacket(TTavroPdfDoc& doc);

}  // namespace tavro
