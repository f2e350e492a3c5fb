#pragma once

#include <initializer_list>
#include <string_view>

#include "engine/import/opened_source.h"

namespace tavro {

// Copies of a dictionary's entries but those that the document holds in another way.
OtherEntries CopyOtherEntries(OpenedSource& source, const IPtr<IPdfDict>& dict,
                              std::initializer_list<std::string_view> modelled);

// A destination or an action that may hold one. A page given by its index is right only as long as no page moves: the
// copy names the page itself.
IPtr<IPdfObj> CopyDestination(OpenedSource& source, const IPtr<IPdfObj>& destination);
IPtr<IPdfObj> CopyAction(OpenedSource& source, const IPtr<IPdfObj>& action);

}  // namespace tavro
