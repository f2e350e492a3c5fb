#pragma once

#include <vector>

#include "app/shell/dialogs/dialog.h"
#include "app/shell/services/service.h"

namespace rireriredor::pages {

inline Service<bool()> HasSearchableText;  // the active document
inline Service<bool()> HasImages;          // on its pages
inline Service<bool()> MakeSearchable;     // recognises the text of its pictures; whether it has text then
inline Service<std::vector<Proposal>()> RecognisedLanguages;
inline Service<bool()> IsEditingObjects;  // the mouse is for the objects of the pages then

}  // namespace rireriredor::pages
