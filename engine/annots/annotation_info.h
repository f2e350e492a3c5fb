#pragma once

#include <string>

#include "engine/api/annotations.h"
#include "engine/document/document.h"
#include "engine/document/records/annotation_records.h"

namespace tavro {

TAnnotationInfo ReadAnnotInfo(TTavroPdfDoc& doc, const AnnotRecord& annot);
// What an attachment holds, or a link leads to.
std::u16string AnnotFileName(const TTavroPdfDoc& doc, const AnnotRecord& annot);
IPtr<IPdfStreamObj> AnnotFileStream(const TTavroPdfDoc& doc, const AnnotRecord& annot);  // null for none
// The file of an attachment; false when it has none, or one that cannot be decoded.
bool ReadAnnotFile(const TTavroPdfDoc& doc, const AnnotRecord& annot, std::string& bytes);

}  // namespace tavro
