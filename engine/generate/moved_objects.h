#pragma once

#include "engine/content/editing/psr_context.h"
#include "engine/document/document.h"

namespace tavro {

// Moves an object of the page that the context has loaded, with all that makes its look: on that page among what lies
// above and below it, or to another one, above all that is there. The matrix leads from the user space of the one page
// to that of the other. False when it can't go there; both pages' content may have changed by then.
bool MoveObjectToPage(TTavroPdfDoc& doc, PSRContext& context, int32_t object, TTavroPdfPage& target, const Matrix& way);

}  // namespace tavro
