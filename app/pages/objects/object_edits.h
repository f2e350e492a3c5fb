#pragma once

#include <optional>
#include <string>
#include <utility>

#include "app/rendering/page_objects.h"
#include "engine/api/geometry.h"

// Changes to single objects of a page's content in the active document. Each is one edit; after it, every list of that
// page's objects is out of date. False or nothing when nothing was changed.
namespace rireriredor::pages {

tavro::Rect BoxOf(const PageObject& object);
tavro::Point MiddleOf(const PageObject& object);

// What the object shows, without blanks at its ends; empty when its font has no mapping to Unicode.
std::u16string ObjectText(const PageObjectList& list, const PageObject& object);
// Whether any text stands at a point of the page, the page's own or that of a form above or within it.
bool HasTextAt(const PageObjectList& list, tavro::Point point);
// Where the word at a point of the page stands in that text, without the signs around it: its beginning and its end.
std::pair<size_t, size_t> WordInText(const PageObjectList& list, const PageObject& object, tavro::Point point);

// Text that the page shows as a part of something else, such as a page that was put onto it. False where there is none
// that can be taken out of it. The list is as it would be then; the document is as it was.
bool FindTextOfForm(int32_t page, tavro::Point point, PageObjectList& list);

// `inForm`: the object is one that FindTextOfForm has found at that point, and is taken out with the same edit.
// The matrix works in the page's user space. `label` names the step for undo; for `series` see UndoEntry.
bool TransformObjectCommand(const std::u16string& label, int32_t page, PageObject object, const tavro::Matrix& matrix,
                            uint64_t series = 0, const std::optional<tavro::Point>& inForm = {});
// Letters that the text's font lacks come in another one. What touches the text on its line moves along.
bool ReplaceObjectText(int32_t page, PageObject object, const std::u16string& newText,
                       const std::optional<tavro::Point>& inForm = {});
bool DeletePageObject(int32_t page, PageObject object);

}  // namespace rireriredor::pages
