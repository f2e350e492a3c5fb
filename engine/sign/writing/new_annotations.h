#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/document/document.h"
#include "engine/sign/signature_fields.h"
#include "engine/sign/writing/incremental_update.h"

namespace tavro {

// Puts the annotations that were made in the document into an update of the file that it was opened from, with their
// appearances. Answers with the signature fields among them.
std::vector<SignatureField> AddNewAnnotations(TTavroPdfDoc& doc, IncrementalUpdate& update);

// Copies an object of any document into the update, with all that it refers to. Its number there.
int32_t CopyObject(const TTavroPdfDoc& doc, int32_t object, IncrementalUpdate& update);

// The name of the first signature field that was made in the document.
std::optional<std::u16string> FirstNewSignatureField(const TTavroPdfDoc& doc);
// Whether the signature field of this name was made in the document with a look of its maker's own.
bool HasOwnLook(const TTavroPdfDoc& doc, const std::u16string& name);

}  // namespace tavro
