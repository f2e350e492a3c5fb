#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "engine/api/geometry.h"
#include "engine/cos/object_source.h"

// Appearances for annotations that came without one, made from their own entries. Each is a form that fills the
// annotation's rectangle, or null for other kinds of annotations and when there is nothing to see.
namespace tavro {

// Squares, circles, lines, ink, polygons and polylines, and the four kinds of marks on text.
bool IsShape(std::string_view subtype);
IPtr<IPdfStreamObj> GenerateShapeAppearance(const ObjectSource& source, const IPtr<IPdfDict>& annotation);

// Free text, and what has been filled into a field. For looking at: the fonts are the nearest standard ones.
IPtr<IPdfStreamObj> GenerateTextAppearance(const ObjectSource& source, const IPtr<IPdfDict>& annotation);

// The operation that sets the colour under this key; empty when it is none of 1, 3 or 4 components.
std::string AnnotColorOperator(const ObjectSource& source, const IPtr<IPdfDict>& dict, const char* key, bool stroking);
double AnnotBorderWidth(const ObjectSource& source, const IPtr<IPdfDict>& annotation);
std::optional<Rect> AnnotRect(const ObjectSource& source, const IPtr<IPdfDict>& annotation);  // normalised

}  // namespace tavro
