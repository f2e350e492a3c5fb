#pragma once

#include <cstdint>

#include "engine/api/annotations.h"
#include "engine/document/document.h"

// What undo, and cut and paste, need beside deleting and restoring. The flat API says what each does.
namespace tavro {

AnnotSnapshot SnapshotAnnot(TTavroPdfDoc& doc, const AnnotRecord& annot);
bool RestoreAnnotSnapshot(TTavroPdfDoc& doc, const AnnotState& state);

int32_t AnnotPlace(const AnnotRecord& annot);
bool SetAnnotPlace(TTavroPdfDoc& doc, int32_t handle, int32_t place);
bool ArrangeAnnot(TTavroPdfDoc& doc, int32_t handle, TAnnotArrangement arrangement);

AnnotCopy CopyAnnot(TTavroPdfDoc& doc, AnnotRecord& annot);
int32_t PasteAnnot(TTavroPdfDoc& doc, const CopiedAnnot& copy, TTavroPdfPage& page, Point corner);

}  // namespace tavro
