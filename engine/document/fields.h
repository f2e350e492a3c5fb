#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/document/document.h"
#include "engine/document/objects.h"
#include "engine/document/pages/page_choice.h"
#include "engine/document/records/annotation_records.h"
#include "engine/document/records/form_records.h"

namespace tavro {

// Adds a field and gives it its handle; 0 without a dictionary. Of `entry` the caller fills what says where the field
// stands.
int32_t RegisterField(TTavroPdfDoc& doc, FormFieldEntry entry);

// A widget is in the document while its annotation lies on a page, and a field with kids while one of them is. So
// fields go and come back with their pages.
bool IsFieldPresent(const TTavroPdfDoc& doc, const FormFieldEntry& entry);
int32_t PageOfField(const TTavroPdfDoc& doc, const FormFieldEntry& entry);           // from 0; -1 without a widget
std::u16string FullFieldName(const TTavroPdfDoc& doc, const FormFieldEntry& entry);  // "form.address.zip"
// The field whose value a widget shows, and the widgets of a field. Often the two are one entry.
FormFieldEntry& FieldOf(TTavroPdfDoc& doc, FormFieldEntry& entry);
std::vector<FormFieldEntry*> WidgetsOf(TTavroPdfDoc& doc, FormFieldEntry& entry);

// Look-ups import pending annotations first, and find what is present.
FormFieldEntry* FindFieldEntry(TTavroPdfDoc& doc, int32_t handle);
IPtr<IPdfDict> FindField(TTavroPdfDoc& doc, int32_t handle);
// Finds a field by its full name, else by the last part of it; 0 when there is none. `name` is a PDF text string.
int32_t FindFieldByName(TTavroPdfDoc& doc, const std::string& name);
std::string FieldNameOf(TTavroPdfDoc& doc, int32_t handle);  // in full, as such a string; empty when there is none
std::vector<int32_t> FieldHandles(TTavroPdfDoc& doc);        // without the widgets of fields that have several
int32_t FieldCount(TTavroPdfDoc& doc);
std::vector<int32_t> PageWidgets(TTavroPdfDoc& doc, int32_t pageIndex);
// A value as the field has it or inherits it, resolved.
IPtr<IPdfObj> GetInheritedFieldValue(TTavroPdfDoc& doc, int32_t handle, const char* key);

// Deletes a field with its widgets and all below it, and puts it back.
bool DeleteField(TTavroPdfDoc& doc, int32_t handle);
bool RestoreField(TTavroPdfDoc& doc, int32_t handle);

// A signature covers the bytes of its own file: where its pages go into another one, only what it showed does.
bool HoldsSignature(const ObjectSource& objects, const IPtr<IPdfDict>& field);
bool IsLeftAsPicture(const TTavroPdfDoc& doc, const AnnotRecord& widget, const PageChoice& pages);

// Fits the fields to a saved file: each lists the kids that are still there, and one that has lost all of its own is
// left out.
void PruneFields(const TTavroPdfDoc& doc, const PageChoice& pages, ObjectChanges& changes);

}  // namespace tavro
