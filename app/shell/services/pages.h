#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "app/shell/dialogs/dialog.h"
#include "app/shell/services/service.h"

namespace rireriredor::pages {

inline Service<bool()> HasUnreadPages;  // whether the active document has pictures of pages, without their text
inline Service<bool(int32_t page)> IsPageUnread;       // whether this page of it is one
inline Service<bool()> MakeSearchable;                 // recognises their text; whether there is any
inline Service<std::u16string()> RecognitionLanguage;  // in which it does so
inline Service<std::vector<Proposal>()> RecognisedLanguages;
inline Service<bool()> IsEditingObjects;  // the mouse is for the objects of the pages then

}  // namespace rireriredor::pages
