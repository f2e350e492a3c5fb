#pragma once

#include "app/rendering/page_objects.h"
#include "engine/api/geometry.h"

namespace rireriredor::pages {

// Asks for another text, place, size and angle of one of the list's objects, and applies them. The word at the point
// is the one that typing replaces. `isOfForm`: the list is one of FindTextOfForm.
void EditObjectDialog(const PageObjectList& list, PageObject object, tavro::Point point, bool isOfForm = false);

}  // namespace rireriredor::pages
