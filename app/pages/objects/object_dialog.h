#pragma once

#include "app/pages/objects/object_edits.h"
#include "engine/api/geometry.h"

namespace rireriredor::pages {

// Asks for another text, place, size and angle of an object, and applies them. The word at the point is the one that
// typing replaces. `isOfForm`: the object's list is one of FindTextOfForm.
void EditObjectDialog(const PickedObject& picked, tavro::Point point, bool isOfForm = false);

}  // namespace rireriredor::pages
