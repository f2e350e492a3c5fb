#pragma once

#include "app/rendering/page_objects.h"

namespace rireriredor::pages {

// Asks for another text, place, size and angle of one of the list's objects, and applies them.
void EditObjectDialog(const PageObjectList& list, PageObject object);

}  // namespace rireriredor::pages
