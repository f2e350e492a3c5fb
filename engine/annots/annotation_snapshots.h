#pragma once

#include "engine/api/annotations.h"
#include "engine/document/document.h"
#include "engine/document/records/annotation_records.h"

namespace tavro {

// What an annotation and its pop-up say and show at one moment, for undo. False when it belongs to another document.
AnnotSnapshot SnapshotAnnot(TTavroPdfDoc& doc, const AnnotRecord& annot);
bool RestoreAnnotSnapshot(TTavroPdfDoc& doc, const AnnotState& state);

}  // namespace tavro
