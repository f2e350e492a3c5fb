#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "engine/document/document.h"
#include "engine/document/records/catalog_records.h"

namespace tavro {

// Functions that add a record return how many there are, which is the new one's number; 0 when it was refused.

int32_t AddBookmark(TTavroPdfDoc& doc, const std::u16string& title, int32_t parent, int32_t page, bool open);
int32_t AddNamedDest(TTavroPdfDoc& doc, const NamedDest& dest);  // not without a name
int32_t AddPageLabel(TTavroPdfDoc& doc, const PageLabelRecord& label);
int32_t AddDocumentScript(TTavroPdfDoc& doc, const DocumentScript& script);  // replaces one of the same name
// Keeps only the last part of a path.
int32_t AddEmbeddedFile(TTavroPdfDoc& doc, std::string_view path, const std::string& description, std::string data);

// The key in the information dictionary; empty for codes that have none.
std::string_view InfoKeyName(int32_t key);
int32_t InfoKeyFromName(std::string_view name);  // kInfoUnnamed when it has no code
// `value` is a PDF text string.
bool SetDocInfo(TTavroPdfDoc& doc, int32_t key, const std::string& value);
std::string GetInfoEntry(const TTavroPdfDoc& doc, int32_t key);
// The document was changed now: in its information dictionary and, where that has such dates, in its XMP packet.
bool RenewModificationDate(TTavroPdfDoc& doc);

// Embedded files count from 1; false when there is none. Its name is a PDF string.
bool GetEmbeddedFileName(const TTavroPdfDoc& doc, uint32_t number, std::string& name);
bool GetEmbeddedFileData(const TTavroPdfDoc& doc, uint32_t number, std::string& data);
// The size of a file that a document holds: as stated, or else counted if it is small. Counting is taken off `budget`,
// in bytes.
std::optional<uint64_t> EmbeddedFileSize(const ObjectSource& source, const IPtr<IPdfObj>& stream, uint64_t& budget);

void SetPageLayout(TTavroPdfDoc& doc, int32_t layout);
void SetPageMode(TTavroPdfDoc& doc, int32_t mode);
void AddViewerPreferences(TTavroPdfDoc& doc, int32_t flags);  // as in ViewerPreferences; none is cleared
void SetDocFlags(TTavroPdfDoc& doc, uint32_t flags);

}  // namespace tavro
