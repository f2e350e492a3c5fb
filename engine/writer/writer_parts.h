#pragma once

#include <string>

#include "engine/writer/save_context.h"

namespace tavro {

// The parts of a file, in the order in which they are written. Those that give a number give 0 when the document has
// nothing of the kind.

// Numbers what pages refer to, before anything does.
void NumberAnnotations(SaveContext& save);
void NumberLayers(SaveContext& save);
// The object that an optional-content handle names; 0 for none.
uint32_t OptionalContentNumber(SaveContext& save, int32_t handle);

// The number under which a field of the form stands in the new file; 0 when it went.
uint32_t FieldNumber(SaveContext& save, int32_t handle);

// An action, from 1, as a dictionary; null for one that cannot be written.
IPtr<IPdfDict> WriteActionDict(SaveContext& save, int32_t action);
// Gives annotations, fields, pages and the catalogue the actions that are linked to them, before those are written.
void AddLinkedActions(SaveContext& save, uint32_t catalog);
// From now on, a standard font without a program is written with one that stands in for it.
void EmbedStandardFonts(SaveContext& save);

void WriteAnnotation(SaveContext& save, AnnotRecord& annot);
// "All fields" are those of the same form to a button that empties or sends them, and to a signature that locks them.
// Where other forms have come into the document, it names which are meant.
void NameFieldsOfActions(const TTavroPdfDoc& doc, const IPtr<IPdfDict>& annotation);
// The page's own /VP, with the viewports that were added and those of the measurements that lie on it now.
void SetViewports(SaveContext& save, const TTavroPdfPage& page, const IPtr<IPdfDict>& dict);
void WritePages(SaveContext& save, uint32_t pageTree);
// Parts of a page's dictionary: its boxes, with its rotation; its content with the resources; and its group, if it has
// one.
void SetBoxes(const SaveContext& save, const TTavroPdfPage& page, const IPtr<IPdfDict>& dict);
void SetContent(SaveContext& save, const TTavroPdfPage& page, const IPtr<IPdfDict>& dict);
// The content of a page as one text; false when that is only its beginning (ObjectSource::JoinStreams).
bool ContentText(const TTavroPdfPage& page, std::string& text);
// An appearance is known by its place in the annotation, so that many programs leave out what tells a form from other
// objects.
IPtr<IPdfObj> AsForm(const IPtr<IPdfObj>& appearance);
IPtr<IPdfObj> TransparencyGroup(SaveContext& save, const TTavroPdfPage& page);

uint32_t WriteOutline(SaveContext& save);
bool KeepsXfa(const SaveContext& save);
uint32_t WriteForm(SaveContext& save);
uint32_t WriteInfo(SaveContext& save);
IPtr<IPdfArray> WriteThreads(SaveContext& save);              // null without any
IPtr<IPdfDict> WriteLayers(SaveContext& save);                // gives /OCProperties; null without layers
std::vector<uint32_t> WriteEmbeddedFiles(SaveContext& save);  // gives the numbers of their specifications

// Throws when the new file would lack what could not be read: the old one may still have it.
void RefuseLosses(const TTavroPdfDoc& doc, bool keepsLockedAttachments = false);

void WriteCatalog(SaveContext& save, uint32_t number, uint32_t pageTree);

}  // namespace tavro
