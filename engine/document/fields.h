#pragma once

#include <cstdint>
#include <string>

#include "engine/document/document.h"
#include "engine/document/objects.h"
#include "engine/document/pages/page_choice.h"

namespace tavro {

// Adds a field that came from a file and gives it its handle; 0 without a dictionary. Of `entry` the caller fills what
// says where the field stands.
int32_t RegisterImportedField(TTavroPdfDoc& doc, FormFieldEntry entry);

// Look-ups import pending annotations first.
FormFieldEntry* FindFieldEntry(TTavroPdfDoc& doc, int32_t handle);  // imported fields
IPtr<IPdfDict> FindField(TTavroPdfDoc& doc, int32_t handle);        // all fields
// By its full name, "form.address.zip", else by the last part of it; 0 when there is none. `name` is a PDF text string.
int32_t FindFieldByName(TTavroPdfDoc& doc, const std::string& name);
std::string FieldNameOf(TTavroPdfDoc& doc, int32_t handle);    // in full; empty when there is none
int32_t FieldCount(TTavroPdfDoc& doc);                         // without the widgets of fields that have several
int32_t PageFieldCount(TTavroPdfDoc& doc, int32_t pageIndex);  // widgets on a page
// A value as the field has it or inherits it, resolved.
IPtr<IPdfObj> GetInheritedFieldValue(TTavroPdfDoc& doc, int32_t handle, const char* key);

// For a saved file: every field lists the kids that are still there, and one that has lost all of its own is left out.
void PruneFields(const TTavroPdfDoc& doc, const PageChoice& pages, ObjectChanges& changes);

}  // namespace tavro
