#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "engine/api/annotation_codes.h"
#include "engine/document/document.h"
#include "engine/document/records/annotation_records.h"

namespace tavro {

int32_t AnnotTypeFromSubtype(std::string_view subtype);
std::string_view SubtypeOfAnnotType(int32_t type);  // empty for links and for an unknown one
// The position of an icon among the standard ones of its subtype; one past them for another name, -1 without icons.
int32_t AnnotIconIndex(std::string_view subtype, std::string_view icon);
// The name of an icon by its position; the subtype's usual icon for any other position. What has no icons counts as a
// note.
std::string_view AnnotIconName(std::string_view subtype, int32_t index);

// Puts an annotation on top of a page. `object` is a number that was reserved for its dictionary; 0 gives it a new one.
AnnotRecord& AddAnnotation(TTavroPdfDoc& doc, TTavroPdfPage& page, const IPtr<IPdfDict>& dict, int32_t object = 0);
// Has to be called when an annotation's /IRT or /Parent was set after it was added.
void NoteAnnotReferences(TTavroPdfDoc& doc, const AnnotRecord& annot);

// Deleted annotations are found too. Those that wait are imported when the handle is not known yet.
AnnotRecord* FindAnnotation(TTavroPdfDoc& doc, int32_t handle);
AnnotRecord* AnnotOfObject(TTavroPdfDoc& doc, int32_t object);
// The annotations that lie on a page, from 0, in their order. Empty while they wait to be imported.
std::vector<const AnnotRecord*> PageAnnotations(const TTavroPdfDoc& doc, int32_t pageIndex);
std::string AnnotSubtype(const TTavroPdfDoc& doc, const AnnotRecord& annot);
TAnnotType AnnotType(const TTavroPdfDoc& doc, const AnnotRecord& annot);
int32_t GetAnnotType(TTavroPdfDoc& doc, int32_t handle);  // -1 when there is no such annotation, or it is deleted
int32_t AnnotCount(TTavroPdfDoc& doc);                    // deleted ones keep counting

AnnotRecord* PopupOf(TTavroPdfDoc& doc, const AnnotRecord& annot);  // null when it has none that is not deleted
// The annotation, its pop-ups, the replies to it, and theirs; deleted ones too.
std::vector<AnnotRecord*> WithDependents(TTavroPdfDoc& doc, AnnotRecord& annot);

bool DeleteAnnot(TTavroPdfDoc& doc, int32_t handle);   // with its dependents
bool RestoreAnnot(TTavroPdfDoc& doc, int32_t handle);  // and those that went with it

}  // namespace tavro
