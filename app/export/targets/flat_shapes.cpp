/*
 * Reads and changes attributes in the text of XML tags without building a tree, and works out from
 * them where a shape lies. AttributeOf returns a view into the tag, and the changing functions use
 * the offset of that view to know what to cut or replace. Such a view is stale once its tag has
 * changed. Lengths pass through LengthOf, so that callers reckon in points whatever known unit is
 * written.
 */
#include "app/export/targets/flat_shapes.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "app/export/office/office_package.h"
#include "platform/base/numbers.h"

namespace rireriredor::exports {

std::string_view AttributeOf(std::string_view tag, std::string_view name) {
    // The blank in front keeps a name from matching the end of a longer one: x does not find
    // svg:x. The 3 below counts that blank, the equals sign and the quote.
    const size_t at = tag.find(' ' + std::string(name) + "=\"");
    if (at == kNowhere) return {};
    const size_t start = at + name.size() + 3;
    return tag.substr(start, tag.find('"', start) - start);
}

// For an element a that holds an empty b, followed by an empty c, the depth after each tag is 1,
// 1, 0, 0, and a piece is cut off at each 0. Text between the top elements is skipped, and an
// element still open at the end is not returned.
std::vector<std::string_view> ElementsOf(std::string_view xml) {
    std::vector<std::string_view> elements;
    size_t start = 0, depth = 0;
    for (size_t at = xml.find('<'); at != kNowhere; at = xml.find('<', at)) {
        const size_t end = xml.find('>', at);
        if (end == kNowhere) break;
        if (depth == 0) start = at;
        const bool closes = xml[at + 1] == '/', isEmpty = xml[end - 1] == '/';
        if (closes && depth > 0) --depth;
        if (!closes && !isEmpty) ++depth;
        at = end + 1;
        if (depth == 0) elements.push_back(xml.substr(start, at - start));
    }
    return elements;
}

void ReplaceAll(std::string& text, std::string_view from, std::string_view to) {
    // The search goes on behind the new text, so a replacement that contains the old text is not
    // replaced again. The old text must not be empty, as that matches everywhere.
    for (size_t at = 0; (at = text.find(from, at)) != kNowhere; at += to.size()) text.replace(at, from.size(), to);
}

// "1.25in" gives 1.25 with 1/72 inch to a point, hence 90 points. An unknown or absent unit leaves
// perPoint at 0, which Points() turns into 0 and Moved into no change.
Length LengthOf(std::string_view text) {
    constexpr std::pair<std::string_view, double> kUnits[] = {
        {"in", 1 / 72.0}, {"cm", 2.54 / 72}, {"mm", 25.4 / 72}, {"pt", 1}};
    Length length;
    const char* const end = text.data() + text.size();
    const char* const unit = std::from_chars(text.data(), end, length.value).ptr;
    length.unit = {unit, static_cast<size_t>(end - unit)};
    for (const auto& [name, perPoint] : kUnits) {
        if (length.unit == name) length.perPoint = perPoint;
    }
    return length;
}

std::string Moved(std::string_view text, double points) {
    const Length length = LengthOf(text);
    if (length.perPoint == 0) return std::string(text);
    return base::FormatFixed(length.value + points * length.perPoint, 4) + std::string(length.unit);
}

void RemoveAttribute(std::string& tag, std::string_view name) {
    const std::string_view value = AttributeOf(tag, name);
    // Null means that the attribute is absent; one with an empty value still points into the tag
    // and is removed.
    if (!value.data()) return;
    const size_t start = static_cast<size_t>(value.data() - tag.data()) - name.size() - 3;
    tag.erase(start, name.size() + value.size() + 4);
}

void MoveAttribute(std::string& tag, std::string_view name, double points) {
    const std::string_view value = AttributeOf(tag, name);
    if (value.empty()) return;
    const auto start = static_cast<size_t>(value.data() - tag.data());
    tag.replace(start, value.size(), Moved(value, points));
}

void MoveTranslation(std::string& tag, double x, double y) {
    constexpr std::string_view kBefore = "translate (";
    // If the word is not found, npos plus its length wraps to one less than that length, which the
    // next line catches. Moving (2in 3in) by 72 and -72 points gives 3in and 2in.
    const size_t start = tag.find(kBefore) + kBefore.size(), blank = tag.find(' ', start), end = tag.find(')', start);
    if (start < kBefore.size() || blank >= end || end == kNowhere) return;
    const std::string_view text = tag;
    tag.replace(start, end - start,
                Moved(text.substr(start, blank - start), x) + ' ' + Moved(text.substr(blank + 1, end - blank - 1), y));
}

void SetAttribute(std::string& tag, std::string_view name, const std::string& value) {
    const std::string_view old = AttributeOf(tag, name);
    if (old.data()) {
        tag.replace(static_cast<size_t>(old.data() - tag.data()), old.size(), value);
    } else {
        // Goes in directly after the tag's name, so the tag must already contain a blank.
        tag.insert(tag.find(' '), FillXml(R"( {0}="{1}")", {std::string(name), value}));
    }
}

// Undoes the shape's turn, with y running down the sheet. At a quarter turn, a point 10 above the
// corner has x = 0 and y = -10 and comes out as (10, 0).
tavro::Point ShapePlace::Within(tavro::Point point) const {
    const double x = point.x - corner.x, y = point.y - corner.y;
    return {x * std::cos(angle) - y * std::sin(angle), x * std::sin(angle) + y * std::cos(angle)};
}

bool ShapePlace::Has(tavro::Point point) const {
    const tavro::Point within = Within(point);
    return within.x >= 0 && within.x <= width && within.y >= 0 && within.y <= height;
}

ShapePlace PlaceOf(std::string_view tag) {
    const auto length = [&](std::string_view name) { return LengthOf(AttributeOf(tag, name)).Points(); };
    ShapePlace place{{length("svg:x"), length("svg:y")}, 0, length("svg:width"), length("svg:height")};
    constexpr std::string_view kRotate = "rotate (", kTranslate = "translate (";
    const std::string_view transform = AttributeOf(tag, "draw:transform");
    if (const size_t at = transform.find(kRotate); at != kNowhere) {
        std::from_chars(transform.data() + at + kRotate.size(), transform.data() + transform.size(), place.angle);
    }
    if (const size_t at = transform.find(kTranslate); at != kNowhere) {
        const std::string_view way = transform.substr(at + kTranslate.size());
        // Without a second value, blank stops at the last character and y is read from an empty
        // rest as 0. Left at npos, blank + 1 would wrap to 0 and y would repeat x.
        const size_t blank = std::min(way.find(' '), way.size() - 1), end = way.find(')');
        place.corner = {LengthOf(way.substr(0, blank)).Points(),
                        LengthOf(way.substr(blank + 1, end - blank - 1)).Points()};
    }
    return place;
}

}  // namespace rireriredor::exports
