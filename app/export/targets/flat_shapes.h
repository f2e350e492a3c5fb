#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/api/geometry.h"

// The shapes of a flat OpenDocument text, as LibreOffice writes them.
namespace rireriredor::exports {

constexpr size_t kNowhere = std::string_view::npos;

// A value as it is written; empty when the tag does not have it. Names are given with their prefix.
std::string_view AttributeOf(std::string_view tag, std::string_view name);
void SetAttribute(std::string& tag, std::string_view name, const std::string& value);
void RemoveAttribute(std::string& tag, std::string_view name);
void MoveAttribute(std::string& tag, std::string_view name, double points);  // one that is a length
// "rotate (1.57) translate (2in 3in)"
void MoveTranslation(std::string& tag, double x, double y);

// The elements directly in a stretch of XML, each whole. Writer puts no comments between them.
std::vector<std::string_view> ElementsOf(std::string_view xml);

void ReplaceAll(std::string& text, std::string_view from, std::string_view to);

// A length such as "1.25in".
struct Length {
    double value = 0, perPoint = 0;  // the second is 0 for a unit that is not known
    std::string_view unit;

    double Points() const { return perPoint > 0 ? value / perPoint : 0; }
};
Length LengthOf(std::string_view text);

// Where a shape lies on its sheet.
struct ShapePlace {
    tavro::Point corner;  // the first of its text
    double angle = 0;     // anticlockwise
    double width = 0, height = 0;

    // A point in the shape's own directions, from that corner.
    tavro::Point Within(tavro::Point point) const;
    bool Has(tavro::Point point) const;
};
ShapePlace PlaceOf(std::string_view tag);

}  // namespace rireriredor::exports
