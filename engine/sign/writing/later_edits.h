#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/document/document.h"
#include "engine/sign/signature_fields.h"
#include "engine/sign/writing/incremental_update.h"

namespace tavro {

// What was done to a document since it was opened, as far as it concerns its comments and fields.
struct LaterEdits {
    std::vector<SignatureField> newSignatureFields;
    std::vector<std::u16string> filledFields;  // in full
    bool changesForm = false;                  // these fields, or how others look
    bool changesComments = false;
    std::vector<int32_t> changedComments;  // those of the file that are different or gone, by their numbers there
};

// Puts what was done to comments and fields into an update of the file which the document was opened from. Throws
// StreamError when it cannot be written there.
LaterEdits AddLaterEdits(const TTavroPdfDoc& doc, IncrementalUpdate& update);

// Copies an object of any document into the update, with all that it refers to. Its number there.
int32_t CopyObject(const TTavroPdfDoc& doc, int32_t object, IncrementalUpdate& update);

// The name of the first signature field that was made in the document.
std::optional<std::u16string> FirstNewSignatureField(const TTavroPdfDoc& doc);
// Whether the signature field of this name was made in the document with a look of its maker's own.
bool HasOwnLook(const TTavroPdfDoc& doc, const std::u16string& name);

}  // namespace tavro
