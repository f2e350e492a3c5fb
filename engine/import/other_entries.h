#pragma once

#include "engine/import/opened_source.h"

namespace tavro {

// A destination or an action that may hold one. A page given by its index is right only as long as no page moves: the
// copy names the page itself.
IPtr<IPdfObj> CopyDestination(OpenedSource& source, const IPtr<IPdfObj>& destination);
IPtr<IPdfObj> CopyAction(OpenedSource& source, const IPtr<IPdfObj>& action);

}  // namespace tavro
