#pragma once

#include <optional>
#include <string>

#include "app/rendering/page_objects.h"

// Changes to single objects of a page's content in the active document. Each is one edit; after it, every list of that
// page's objects is out of date. False or nothing when nothing was changed.
namespace rireriredor::pages {

tavro::Rect BoxOf(const PageObject& object);
tavro::Point MiddleOf(const PageObject& object);

// The object's text in reading order; empty when its font has no mapping to Unicode.
std::u16string ObjectText(const PageObjectList& list, const PageObject& object);

// The matrix works in the page's user space. `label` names the step for undo.
// A text takes along the other texts among the `furtherRecords` that follow it. For `series` see UndoEntry.
bool TransformObjectCommand(const std::u16string& label, int32_t page, PageObject object, const tavro::Matrix& matrix,
                            int32_t furtherRecords = 0, uint64_t series = 0);
// Replaces the occurrence of the old text that is nearest to the object. Letters that its font lacks come in another
// font, which splits the object: the result is the number of records that it has gained.
std::optional<int32_t> ReplaceObjectText(int32_t page, PageObject object, const std::u16string& oldText,
                                         const std::u16string& newText);
bool DeletePageObject(int32_t page, PageObject object);  // cannot be undone

}  // namespace rireriredor::pages
