#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "app/rendering/page_objects.h"
#include "engine/api/geometry.h"

// Changes to single objects of a page's content in the active document. Each is one edit; after it, every list of that
// page's objects is out of date. False or nothing when nothing was changed.
namespace rireriredor::pages {

// An object as it was in a state of its page. Edits find it again in the present one, or change nothing.
struct PickedObject {
    std::shared_ptr<const PageObjectList> list;
    PageObject object;
};

tavro::Rect BoxOf(const PageObject& object);
tavro::Point MiddleOf(const PageObject& object);

// What an object shows, without blanks at its ends; empty when its font has no mapping to Unicode.
std::u16string ObjectText(const PageObjectList& list, const PageObject& object);
// Whether any text stands at a point of the page, the page's own or that of a form above or within it.
bool HasTextAt(const PageObjectList& list, tavro::Point point);
// Where the word at a point of the page stands in that text, without the signs around it: its beginning and its end.
std::pair<size_t, size_t> WordInText(const PageObjectList& list, const PageObject& object, tavro::Point point);

// Text that the page shows as a part of something else, such as a page that was put onto it. False where there is none
// that can be taken out of it. The list is as it would be then; the document is as it was.
bool FindTextOfForm(int32_t page, tavro::Point point, PageObjectList& list);

// What lies on a text or a picture and moves with it.
struct MarksOfObject {
    std::map<int32_t, std::vector<size_t>> lines;  // of links and marks, by annotation
    std::vector<tavro::Rect> rules;  // of the page's content: what underlines, highlights or strikes out its words
};
MarksOfObject MarksOn(const PickedObject& picked);

// `inForm`: the object is one that FindTextOfForm has found at that point, and is taken out with the same edit.
// The matrix works in the page's user space, and on the marks too. `label` names the step for undo; for `series` see
// UndoEntry.
bool TransformObjectCommand(const std::u16string& label, const PickedObject& picked, const tavro::Matrix& matrix,
                            const MarksOfObject& marks = {}, uint64_t series = 0,
                            const std::optional<tavro::Point>& inForm = {});
// Takes an object to another page, with the links and marks that lie on nothing else. `way` leads from the user space
// of its page to that of the other one. False for what can't go there.
bool MoveObjectToPage(const PickedObject& picked, int32_t page, const tavro::Matrix& way);
// Letters that the text's font lacks come in another one. What touches the text on its line moves along. The last
// `rest` letters stay: what comes in front of them belongs to the word before.
bool ReplaceObjectText(const PickedObject& text, const std::u16string& newText,
                       const std::optional<tavro::Point>& inForm = {}, size_t rest = 0);
bool DeletePageObject(const PickedObject& picked);

}  // namespace rireriredor::pages
