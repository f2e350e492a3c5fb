#pragma once

#include <string>

#include "app/view/page_objects.h"

// Changes to single objects of a page's content in the active document. Each is one edit; after it, every list of that
// page's objects is out of date. False when nothing was changed.
namespace rireriredor::pages {

tavro::Rect BoxOf(const PageObject& object);
tavro::Point MiddleOf(const PageObject& object);

// In reading order; empty when its font does not tell.
std::u16string ObjectText(const PageObjectList& list, const PageObject& object);

// The matrix works in the page's user space. `label` names the step for undo.
bool TransformObjectCommand(const std::u16string& label, int32_t page, PageObject object, const tavro::Matrix& matrix);
// Of several places that have the old text, the one nearest to the object.
bool ReplaceObjectText(int32_t page, PageObject object, const std::u16string& oldText, const std::u16string& newText);
bool DeletePageObject(int32_t page, PageObject object);  // cannot be undone

}  // namespace rireriredor::pages
