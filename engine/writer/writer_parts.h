#pragma once

#include "engine/writer/save_context.h"

namespace tavro {

// The parts of a file, in the order in which they are written. Those that give a number give 0 when the document has
// nothing of the kind.

// Numbers what pages refer to, before anything does.
void NumberAnnotations(SaveContext& save);
void NumberLayers(SaveContext& save);
// The object that an optional-content handle names; 0 for none.
uint32_t OptionalContentNumber(const TTavroPdfDoc& doc, int32_t handle);

void WriteAnnotation(SaveContext& save, AnnotRecord& annot);
// The page's own /VP, with the viewports that were added and those of the measurements that lie on it now.
void SetViewports(SaveContext& save, const TTavroPdfPage& page, const IPtr<IPdfDict>& dict);
void WritePages(SaveContext& save, uint32_t pageTree);

uint32_t WriteOutline(SaveContext& save);
uint32_t WriteForm(SaveContext& save);
uint32_t WriteInfo(SaveContext& save);
IPtr<IPdfArray> WriteThreads(SaveContext& save);  // null without any
IPtr<IPdfDict> WriteLayers(SaveContext& save);    // gives /OCProperties; null without layers
void WriteEmbeddedFiles(SaveContext& save);       // gives each record the number of its specification

void WriteCatalog(SaveContext& save, uint32_t number, uint32_t pageTree);

}  // namespace tavro
