/*
 * Turns the text of attributes and style declarations into the values of an SvgStyle.
 * ApplyPresentationAttributes gets a copy of the parent's style and changes it in place through a
 * table that pairs property names with small functions. Attributes are applied first and
 * declarations after them, so a declaration wins. For many properties a value that can't be read
 * leaves the inherited one, which is why the parsers of colours and lengths return optionals.
 * Properties that are not inherited are read straight from the node instead.
 */
#include "engine/svg/svg_style.h"

#include <algorithm>

#include "engine/cos/number_format.h"
#include "engine/svg/svg_syntax.h"
#include "platform/base/numbers.h"
#include "platform/base/text_fields.h"

namespace tavro {
namespace {

// Names are compared without regard to case. One that is not listed is no colour, so a fill or
// stroke that uses it keeps the inherited paint.
constexpr struct {
    std::string_view name;
    uint8_t red, green, blue;
} kColors[] = {{"black", 0, 0, 0},       {"white", 255, 255, 255}, {"red", 255, 0, 0},      {"green", 0, 128, 0},
               {"blue", 0, 0, 255},      {"yellow", 255, 255, 0},  {"lime", 0, 255, 0},     {"cyan", 0, 255, 255},
               {"magenta", 255, 0, 255}, {"gray", 128, 128, 128},  {"grey", 128, 128, 128}, {"silver", 192, 192, 192},
               {"maroon", 128, 0, 0},    {"navy", 0, 0, 128},      {"orange", 255, 165, 0}, {"purple", 128, 0, 128}};

// The place in the table is the blend mode of the drawing functions.
constexpr std::string_view kBlendModes[] = {
    "",    "normal",  "color",      "color-burn", "color-dodge", "darken",     "difference", "exclusion", "hard-light",
    "hue", "lighten", "luminosity", "multiply",   "overlay",     "saturation", "screen",     "soft-light"};
// As with the blend modes, the place in the table is the value stored in the style, so the order
// of the words matters: "round" is 1 for caps and for joins.
constexpr std::string_view kLineCaps[] = {"butt", "round", "square"};
constexpr std::string_view kLineJoins[] = {"miter", "round", "bevel"};

// Compares exactly, so callers trim the word, and lower its case where case should not count. The
// fallback is what the property becomes for an unknown word: the inherited value for caps and
// joins, 0 for blend modes.
template <size_t N>
int32_t PlaceIn(const std::string_view (&words)[N], std::string_view word, int32_t fallback) {
    for (size_t i = 0; i < N; ++i) {
        if (words[i] == word) return static_cast<int32_t>(i);
    }
    return fallback;
}

int32_t ParseBlendMode(std::string_view value) {
    // "Multiply" becomes 12. An unknown mode gives 0 and so replaces an inherited one.
    return PlaceIn(kBlendModes, base::ToLowerAscii(base::TrimString(value)), 0);
}

double ParseOpacity(std::string_view value) {
    // What can't be read is fully opaque; 1.7 becomes 1 and -0.2 becomes 0.
    return std::clamp(base::ParseReal(base::TrimString(value)).value_or(1), 0.0, 1.0);
}

SvgPaint ColorPaint(double red, double green, double blue) {
    // Takes parts on the scale to 255 and does not clamp them, so 300 from "rgb()" ends up above
    // 1.
    return {SvgPaintKind::Color, {red / 255, green / 255, blue / 255}};
}

std::optional<SvgPaint> LookupNamedColor(std::string_view name) {
    for (const auto& color : kColors) {
        if (base::EqualsNoCaseAsciiCStr(name, color.name)) return ColorPaint(color.red, color.green, color.blue);
    }
    return std::nullopt;
}

// "#rgb" or "#rrggbb"; what is no digit counts as 0.
std::optional<SvgPaint> ParseHexColor(std::string_view digits) {
    if (digits.size() != 3 && digits.size() != 6) return std::nullopt;
    const auto digit = [&](size_t at) { return std::max(HexDigitValue(digits[at]), 0); };
    // One digit stands for the same digit twice, and 17 times a digit does that: "#08f" gives 0,
    // 136 and 255, the same as "#0088ff".
    if (digits.size() == 3) return ColorPaint(digit(0) * 17, digit(1) * 17, digit(2) * 17);
    return ColorPaint(digit(0) * 16 + digit(1), digit(2) * 16 + digit(3), digit(4) * 16 + digit(5));
}

// The three numbers of "rgb(255, 0, 0)", on the scale to 255.
std::optional<SvgPaint> ParseRgbColor(std::string_view numbers) {
    // The commas are required, so numbers parted by blanks alone are refused. What follows a third
    // comma is ignored.
    if (std::count(numbers.begin(), numbers.end(), ',') < 2) return std::nullopt;
    double parts[3];
    for (double& part : parts) part = base::ParseReal(base::TrimString(base::TakeUpTo(numbers, ","))).value_or(0);
    return ColorPaint(parts[0], parts[1], parts[2]);
}

// The id in "url(#id)"; empty when it is no such reference.
std::string_view ParseUrlReference(std::string_view value) {
    value = base::TrimString(value);
    if (!value.starts_with("url(")) return {};
    // In "url(#a)" the bracket is at 6, so two characters are taken. Without a closing bracket the
    // count wraps round to a huge number and the rest of the text is taken.
    const std::string_view reference = base::TrimString(value.substr(4, value.find(')') - 4));
    return reference.starts_with('#') ? reference.substr(1) : std::string_view();
}

bool IsPaintServer(const SvgNode* node) {
    return node && (node->name == "lineargradient" || node->name == "radialgradient" || node->name == "pattern");
}

// What is no paint leaves the inherited one.
void ParsePaint(const SvgStyleContext& context, std::string_view value, SvgPaint& paint) {
    value = base::TrimString(value);
    if (!value.starts_with("url(")) {
        // The old content of `paint` is the parent's, so keeping it is what inherits.
        paint = ParseSvgColor(value, context.currentColor).value_or(paint);
    } else if (const SvgNode* server = context.tree.Find(ParseUrlReference(value)); IsPaintServer(server)) {
        paint = {SvgPaintKind::Server, {}, server};
    } else {
        // The reference leads to no gradient or pattern, so the colour after it counts:
        // "url(#gone) red" paints red. With no colour there, or one that can't be read, nothing is
        // painted; the inherited paint is not used here.
        const size_t close = value.find(')');
        const std::string_view fallback = close == std::string_view::npos ? "" : value.substr(close + 1);
        paint = ParseSvgColor(fallback, context.currentColor).value_or(SvgPaint{SvgPaintKind::None});
    }
}

const SvgNode* ParseMarkerReference(const SvgStyleContext& context, std::string_view value) {
    return context.tree.Find(ParseUrlReference(value), "marker");
}

// The lengths of dashes and gaps. Entries that can't be read are 0.
std::vector<double> ParseDashArray(std::string_view value, double diagonal) {
    constexpr size_t kMostDashes = 256;  // every element below copies them
    std::vector<double> dashes;
    value = base::TrimString(value);
    // An empty list means a solid line. It replaces the inherited dashes, as does any other value.
    if (value == "none") return dashes;
    while (!value.empty() && dashes.size() < kMostDashes) {
        const std::string_view length = base::TakeUpTo(value, ", ");
        // Two separators in a row leave an empty piece, which is skipped and does not count as a
        // dash of 0.
        if (!length.empty()) dashes.push_back(ParseSvgLength(length, diagonal).value_or(0));
    }
    return dashes;
}

using Context = const SvgStyleContext&;
using Value = std::string_view;

// Attributes are applied in the order of this table, so "marker" has to stand before
// "marker-start", "marker-mid" and "marker-end", or it would overwrite them. Declarations are
// applied in the order of their text.
constexpr struct {
    std::string_view name;
    void (*apply)(Context context, Value value, SvgStyle& style);
} kProperties[] = {
    {"fill", [](Context context, Value value, SvgStyle& style) { ParsePaint(context, value, style.fill); }},
    {"stroke", [](Context context, Value value, SvgStyle& style) { ParsePaint(context, value, style.stroke); }},
    {"fill-rule",
     [](Context, Value value, SvgStyle& style) {
         value = base::TrimString(value);
         // Only the two known words change the rule; for others the inherited one stays.
         style.evenOdd = value == "evenodd" || (style.evenOdd && value != "nonzero");
     }},
    {"stroke-width",
     [](Context context, Value value, SvgStyle& style) {
         style.strokeWidth = ParseSvgLength(value, context.diagonal).value_or(style.strokeWidth);
     }},
    {"stroke-linecap",
     [](Context, Value value, SvgStyle& style) {
         style.lineCap = PlaceIn(kLineCaps, base::TrimString(value), style.lineCap);
     }},
    {"stroke-linejoin",
     [](Context, Value value, SvgStyle& style) {
         style.lineJoin = PlaceIn(kLineJoins, base::TrimString(value), style.lineJoin);
     }},
    {"stroke-dasharray",
     [](Context context, Value value, SvgStyle& style) { style.dashArray = ParseDashArray(value, context.diagonal); }},
    {"stroke-dashoffset",
     [](Context context, Value value, SvgStyle& style) {
         style.dashOffset = ParseSvgLength(value, context.diagonal).value_or(style.dashOffset);
     }},
    {"vector-effect",
     [](Context, Value value, SvgStyle& style) { style.nonScalingStroke = IsSvgKeyword(value, "non-scaling-stroke"); }},
    {"mix-blend-mode", [](Context, Value value, SvgStyle& style) { style.blendMode = ParseBlendMode(value); }},
    {"fill-opacity", [](Context, Value value, SvgStyle& style) { style.fillOpacity = ParseOpacity(value); }},
    {"stroke-opacity", [](Context, Value value, SvgStyle& style) { style.strokeOpacity = ParseOpacity(value); }},
    {"opacity", [](Context, Value value, SvgStyle& style) { style.opacity = ParseOpacity(value); }},
    {"visibility",
     [](Context, Value value, SvgStyle& style) {
         // A child can be visible inside a hidden parent: a value other than "inherit", "hidden"
         // or "collapse" shows it, even an unknown one.
         if (!IsSvgKeyword(value, "inherit"))
             style.visible = !IsSvgKeyword(value, "hidden") && !IsSvgKeyword(value, "collapse");
     }},
    {"marker",
     [](Context context, Value value, SvgStyle& style) {
         style.markerStart = style.markerMid = style.markerEnd = ParseMarkerReference(context, value);
     }},
    {"marker-start",
     [](Context context, Value value, SvgStyle& style) { style.markerStart = ParseMarkerReference(context, value); }},
    {"marker-mid",
     [](Context context, Value value, SvgStyle& style) { style.markerMid = ParseMarkerReference(context, value); }},
    {"marker-end",
     [](Context context, Value value, SvgStyle& style) { style.markerEnd = ParseMarkerReference(context, value); }},
};

// "name: value" pairs of the style attribute. A value with a colon of its own makes its pair void.
std::vector<std::pair<std::string_view, std::string_view>> StyleDeclarations(const SvgNode& node) {
    // The pairs are views into the attribute's text, not copies, so they are good only as long as
    // that text is.
    std::vector<std::pair<std::string_view, std::string_view>> declarations;
    std::string_view text = GetSvgAttribute(node, "style").value_or("");
    while (!text.empty()) {
        const std::string_view declaration = base::TakeUpTo(text, ";");
        const size_t colon = declaration.find(':');
        if (colon == std::string_view::npos || declaration.find(':', colon + 1) != std::string_view::npos) continue;
        declarations.emplace_back(base::TrimString(declaration.substr(0, colon)),
                                  base::TrimString(declaration.substr(colon + 1)));
    }
    return declarations;
}

}  // namespace

std::optional<SvgPaint> ParseSvgColor(std::string_view value, const SvgColor& currentColor) {
    value = base::TrimString(value);
    if (value.empty() || base::EqualsNoCaseAsciiCStr(value, "none")) return SvgPaint{SvgPaintKind::None};
    if (value.starts_with('#')) return ParseHexColor(value.substr(1));
    // Unlike "none" and the colour names, "rgb(" is recognised in lower case only.
    if (value.starts_with("rgb(")) return ParseRgbColor(value.substr(4, value.find(')') - 4));
    if (base::EqualsNoCaseAsciiCStr(value, "currentColor")) return SvgPaint{SvgPaintKind::Color, currentColor};
    return LookupNamedColor(value);
}

std::optional<std::string_view> ReadSvgProperty(const SvgNode& node, std::string_view name) {
    std::optional<std::string_view> value = GetSvgAttribute(node, name);
    for (const auto& declaration : StyleDeclarations(node)) {
        if (declaration.first == name) value = declaration.second;
    }
    return value;
}

// A declaration counts only if it holds a reference, and the last such one wins. So
// "clip-path:url(#a);clip-path:none" still gives "a".
std::string_view ReadUrlReference(const SvgNode& node, std::string_view name) {
    std::string_view id = ParseUrlReference(GetSvgAttribute(node, name).value_or(""));
    if (!id.empty()) return id;
    for (const auto& [key, value] : StyleDeclarations(node)) {
        if (key == name && !ParseUrlReference(value).empty()) id = ParseUrlReference(value);
    }
    return id;
}

void ApplyPresentationAttributes(const SvgStyleContext& context, const SvgNode& node, SvgStyle& style) {
    // The factor on the left acts first: a point goes through the element's own transform and then
    // through the parent's. The transform is read from its attribute only, not from the style
    // declarations.
    style.transform = ParseSvgTransform(GetSvgAttribute(node, "transform").value_or("")) * style.transform;
    // Here style.opacity is still the parent's. It moves into the outer opacity and the element
    // starts again at 1, so 0.5 inside an outer 0.8 gives 0.4. This must come before the loops
    // below, which may set the element's own opacity.
    style.outerOpacity *= std::exchange(style.opacity, 1);
    for (const auto& property : kProperties) {
        if (const auto value = GetSvgAttribute(node, property.name)) property.apply(context, *value, style);
    }
    // Names must match the table exactly; unknown ones do nothing. Of repeated declarations the
    // last one that can be read tends to stay, since each works on what the one before it left.
    for (const auto& [name, value] : StyleDeclarations(node)) {
        for (const auto& property : kProperties) {
            if (property.name == name) property.apply(context, value, style);
        }
    }
}

}  // namespace tavro
