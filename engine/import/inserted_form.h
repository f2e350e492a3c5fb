#pragma once

#include <cstdint>
#include <unordered_set>

#include "engine/import/opened_source.h"

namespace tavro {

// Makes a form of its own of what comes from an inserted file.
//
// Fields with the same name are one field, and scripts find theirs by name. So a second copy of a form would take over
// the answers of the first, or add them up in its total. Where a name of its fields is in use here, or is one that a
// script asks for, one new field stands above all that comes: its "total" is "Form2.total" then. And each form has a
// number, which the file keeps: scripts see the fields of their own form alone, by the names that they know.
//
// What must always hold: no field loses its answer, and none counts in the total of another form.
// `fields` are all of the file's, by their object numbers.
void SetFormApart(TTavroPdfDoc& doc, OpenedSource& source, const std::unordered_set<int32_t>& fields);

}  // namespace tavro
