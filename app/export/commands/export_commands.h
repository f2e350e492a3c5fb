#pragma once

#include <cstdint>
#include <string>

#include "engine/api/handles.h"

// The exports of the active document, from the questions before to the message after. They never change it.
// TR_OFFICE_TARGET names the file to write: then nothing is asked about it, and only failures are shown.
namespace rireriredor::exports {

enum class OfficeTarget : uint32_t { Word, Word97, Excel, XmlSpreadsheet2003, PowerPoint, Xps };

void ExportToOffice(OfficeTarget kind);
void EvernoteCommand();
void OneNoteCommand();

// A path in the document's folder, with the document's name and the target's extension.
std::u16string DefaultExportFileName(const std::u16string& path, OfficeTarget kind);

// Whether the file does not say which characters much of the text on its first pages is.
bool LacksTextMapping(tavro::Handle document, int32_t pageLimit);

}  // namespace rireriredor::exports
