#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string>

#include "app/annotwriters/records/shape.h"

// Every change that the tools make in the active document. Each is one edit scope and one undo step under its label,
// and tells the user when it fails. Undo puts the very annotations back.
namespace rireriredor::tools {

// Writes a NewShape and gives it as it then reads. An outline and a Fill & Sign mark are selected, but
// not a signature, to which more strokes may come.
std::optional<Created> CreateShape(const std::u16string& label, const Created& shape);

// Changes a shape's annotations in place, be they ours or another program's. `edit` gets the shape as it is now and
// changes geometry, style, text or stamp. True also when that changes nothing, which leaves no undo step. A preview
// ends with it.
bool ApplyEdit(const Created& shape, const std::u16string& label, const std::function<void(Created&)>& edit);
bool MoveShape(const Created& shape, double dx, double dy, const std::u16string& label = u"Move");

void DeleteAnnots(const std::u16string& label, int32_t page, std::vector<int32_t> handles);
void DeleteSelection();
int32_t PageOfAll(const std::vector<Created>& shapes);  // 0 when they lie on several: they may be chosen in a list

// The undo step for annotations that were made in another way, as by pasting, inside the caller's edit scope.
void RecordCreation(const std::u16string& label, int32_t page, const std::vector<int32_t>& handles);

}  // namespace rireriredor::tools
