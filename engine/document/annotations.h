#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "engine/api/annotation_codes.h"
#include "engine/document/document.h"

namespace tavro {

int32_t AnnotTypeFromSubtype(std::string_view subtype);
// The position of an icon among the standard ones of its subtype; one past them for another name, -1 without icons.
int32_t AnnotIconIndex(std::string_view subtype, std::string_view icon);
// The other way; the subtype's usual icon for any other position. What has no icons counts as a note.
std::string_view AnnotIconName(std::string_view subtype, int32_t index);

// Imports pending annotations first. Deleted annotations are found too. The address holds until a page is deleted.
AnnotRecord* FindAnnotation(TTavroPdfDoc& doc, int32_t handle);
// The annotations that lie on a page, from 0, in their order. Empty while they wait to be imported.
std::vector<const AnnotRecord*> PageAnnotations(const TTavroPdfDoc& doc, int32_t pageIndex);
int32_t GetAnnotType(TTavroPdfDoc& doc, int32_t handle);  // -1 when there is no such annotation
int32_t AnnotCount(TTavroPdfDoc& doc);                    // deleted ones keep counting
bool DeleteAnnot(TTavroPdfDoc& doc, int32_t handle);      // with its pop-up
// Takes an annotation off the page (from 1) without deleting it.
bool RemoveAnnotFromPage(TTavroPdfDoc& doc, int32_t page, int32_t handle);
// The text of the last extra entry with the key.
std::string AnnotExtraEntryText(const AnnotRecord& annot, std::string_view key);

}  // namespace tavro
