/*
 * Fills an annotation record from a dictionary of a file, with names turned into small codes and
 * colours packed into one integer. ReadAnnotationRecord() reads the entries common to all kinds
 * and then, for links, follows /Dest or the action to a web address, another file or a place in
 * this one. Much depends on the record's subtype: which key holds the points, which icon names are
 * standard, and whether the link is read at all. The lookups treat an unknown name like the first
 * in its list.
 */
#include "engine/import/annotation_reader.h"

#include <algorithm>
#include <span>

#include "engine/cos/object_source.h"
#include "engine/document/annotations.h"

namespace tavro {
namespace {

using Names = std::span<const std::string_view>;

// The place in this list and the two below is the code kept in the record, so the order must not
// change and new names belong at the end. OpenArrow is 5.
constexpr std::string_view kLineEndings[] = {"None",      "Butt",         "Circle",     "ClosedArrow", "Diamond",
                                             "OpenArrow", "RClosedArrow", "ROpenArrow", "Slash",       "Square"};
constexpr std::string_view kBorderStyles[] = {"S", "B", "I", "U", "D"};
constexpr std::string_view kHighlightModes[] = {"N", "I", "O", "P"};
constexpr std::string_view kMarkupSubtypes[] = {
    "Text",     "FreeText",  "Line",  "Square", "Circle", "Polygon",        "PolyLine", "Highlight", "Underline",
    "Squiggly", "StrikeOut", "Stamp", "Caret",  "Ink",    "FileAttachment", "Sound",    "Redact",    "Projection"};

// One loop fills all these texts through the member pointers; another plain text needs only a row
// here.
constexpr struct {
    const char* key;
    std::string AnnotRecord::*field;
} kTexts[] = {
    {"T", &AnnotRecord::author},          {"Contents", &AnnotRecord::contents},         {"Subj", &AnnotRecord::subject},
    {"NM", &AnnotRecord::uniqueName},     {"CreationDate", &AnnotRecord::creationDate}, {"M", &AnnotRecord::modDate},
    {"State", &AnnotRecord::reviewState}, {"StateModel", &AnnotRecord::stateModel}};

int32_t CodeOf(Names names, std::string_view name) {  // 0 when it is not there
    const auto found = std::ranges::find(names, name);
    return found == names.end() ? 0 : static_cast<int32_t>(found - names.begin());
}

std::vector<float> Floats(const ObjectSource& source, const IPtr<IPdfObj>& array) {
    const std::vector<double> numbers = source.Numbers(array);
    return {numbers.begin(), numbers.end()};
}

// A /BS dictionary hides /Border completely, even if it states no width.
void ReadBorder(const ObjectSource& source, const IPtr<IPdfDict>& annotation, AnnotRecord& record) {
    if (const IPtr<IPdfDict> style = source.ResolveKeyDict(annotation, "BS")) {
        // Only a width from /BS counts as stated; /Border below sets just the width that is shown.
        if (style->Has("W")) {
            record.hasBorderWidth = true;
            record.borderWidth = source.RealKey(style, "W", 1);
            record.shownBorderWidth = static_cast<float>(record.borderWidth);
        }
        // The name is kept beside the code, because an unknown style and S both have code 0.
        record.borderStyleName = source.NameKey(style, "S");
        record.borderStyle = CodeOf(kBorderStyles, record.borderStyleName);
    } else if (const IPtr<IPdfArray> border = source.ResolveKeyArray(annotation, "Border");
               border && border->Size() > 2) {
        // The third number is the width: [0 0 2] gives 2, and something that is no number gives 1.
        record.shownBorderWidth = static_cast<float>(GetRealOr(source.Resolve(border->Get(2)), 1));
    }
}

// The name of a file specification, be it a string or a dictionary.
std::string FileOf(const ObjectSource& source, const IPtr<IPdfObj>& specification) {
    const IPtr<IPdfObj> value = source.Resolve(specification);
    const IPtr<IPdfDict> dict = AsDict(value);
    if (!dict) return GetStringBytes(value);
    // The Unicode name wins, and /F is asked only when /UF is absent or empty.
    const std::string unicode = GetStringBytes(source.ResolveKey(dict, "UF"));
    return unicode.empty() ? GetStringBytes(source.ResolveKey(dict, "F")) : unicode;
}

void SetView(AnnotRecord& record, const Destination& destination) {
    record.destFit = destination.fit;
    std::copy(std::begin(destination.values), std::end(destination.values), record.destValues);
}

// A place in another file: neither its name nor its page says anything about this one.
void ReadRemoteDestination(Destinations& destinations, const IPtr<IPdfObj>& target, AnnotRecord& record) {
    // Only an explicit destination has a view. Its page is left out of the record, where it would
    // be taken for a page of this file.
    if (AsArray(target)) SetView(record, destinations.Read(target));
    // A named destination may be a string or a name; joining the two takes whichever it is.
    record.destName = GetStringBytes(target) + GetNameStr(target);
}

void ReadLink(const ObjectSource& source, Destinations& destinations, const IPtr<IPdfDict>& annotation,
              AnnotRecord& record) {
    record.destFit = kFitXYZ;
    // The annotation's own /Dest goes before the destination of its action, which is only asked
    // for when there is none.
    IPtr<IPdfObj> target = annotation->Get("Dest");
    if (const IPtr<IPdfDict> action = source.ResolveKeyDict(annotation, "A")) {
        const std::string type = source.NameKey(action, "S");
        if (type == "URI") {
            record.linkKind = 2;
            record.uri = GetStringBytes(source.ResolveKey(action, "URI"));
        } else if (type == "GoToR" || type == "Launch") {
            record.linkKind = 3;
            record.fileName = FileOf(source, action->Get("F"));
            // Returns here so that the place in the other file doesn't reach the code below, which
            // sets a page of this one.
            if (!target) return ReadRemoteDestination(destinations, source.ResolveKey(action, "D"), record);
        } else if (type == "GoTo" && !target) {
            target = action->Get("D");
        }
    }
    if (!target) return;
    const Destination destination = destinations.Read(target);
    record.destName = destination.name;
    SetView(record, destination);
    // Destinations count pages from 1 and the record from 0, so page 3 becomes index 2 and 0
    // becomes -1.
    record.importedDestPage.index = destination.page - 1;
}

}  // namespace

void ReadAnnotationRecord(PdfParserContext& file, Destinations& destinations, const IPtr<IPdfDict>& annotation,
                          AnnotRecord& record) {
    const ObjectSource source(&file);
    for (const auto& text : kTexts) record.*text.field = GetStringBytes(source.ResolveKey(annotation, text.key));

    const std::vector<double> rect = source.Numbers(annotation->Get("Rect"));
    if (rect.size() >= 4) record.rect = {rect[0], rect[1], rect[2], rect[3]};
    record.hasColor = ReadPackedColor(file, annotation->Get("C"), record.color);
    record.hasInteriorColor = ReadPackedColor(file, annotation->Get("IC"), record.interiorColor);
    // Tells an annotation without /F from one whose flags are 0, as both read as 0 in the next
    // step.
    record.hasFlags = annotation->Has("F");
    record.annotFlags = static_cast<int32_t>(source.IntKey(annotation, "F", 0));
    record.opacity = static_cast<float>(source.RealKey(annotation, "CA", 1));
    record.popupOpen = GetBoolOr(source.ResolveKey(annotation, "Open"), false);
    record.isMarkup = IsMarkupSubtype(record.subtypeName);

    const std::string icon = source.NameKey(annotation, "Name");
    record.iconIndex = AnnotIconIndex(record.subtypeName, icon);
    // A note whose name is the one its index stands for needs no name of its own. Any other icon
    // with an index of 0 or more keeps the name from the file, so that it isn't lost behind the
    // index.
    const bool isStandardNote = record.subtypeName == "Text" && AnnotIconName("Text", record.iconIndex) == icon;
    if (record.iconIndex >= 0 && !isStandardNote) record.iconName = icon;

    ReadBorder(source, annotation, record);
    record.highlightMode = CodeOf(kHighlightModes, source.NameKey(annotation, "H"));
    record.quadPoints = Floats(source, annotation->Get("QuadPoints"));
    // A line has its two end points in /L; the other shapes with corners use /Vertices.
    record.vertices = Floats(source, annotation->Get(record.subtypeName == "Line" ? "L" : "Vertices"));
    if (const IPtr<IPdfArray> ends = source.ResolveKeyArray(annotation, "LE")) {
        for (uint32_t i = 0; i < 2; ++i) record.lineEnds[i] = LineEndingCode(GetNameStr(source.Resolve(ends->Get(i))));
    }
    if (record.subtypeName == "Link") ReadLink(source, destinations, annotation, record);
}

// Grey is repeated three times and CMYK becomes RGB by (1 - ink) * (1 - black): [0 1 1 0] gives 1,
// 0, 0, which is packed as 0x000000FF. An empty array or another count returns false and leaves
// the colour untouched.
bool ReadPackedColor(PdfParserContext& file, const IPtr<IPdfObj>& value, int32_t& color) {
    std::vector<double> c = ObjectSource(&file).Numbers(value);
    if (c.size() == 1) c = {c[0], c[0], c[0]};
    if (c.size() == 4) c = {(1 - c[0]) * (1 - c[3]), (1 - c[1]) * (1 - c[3]), (1 - c[2]) * (1 - c[3])};
    if (c.size() != 3) return false;
    color = 0;
    // Red goes into the lowest byte, and adding 0.5 rounds to the nearest: [1 0.5 0] gives 255,
    // 128 and 0, together 0x000080FF.
    for (size_t i = 0; i < 3; ++i) color |= static_cast<int32_t>(std::clamp(c[i], 0.0, 1.0) * 255 + 0.5) << (8 * i);
    return true;
}

// Case matters, and kinds not listed, such as Link, Widget and Popup, are no markup.
bool IsMarkupSubtype(std::string_view subtype) {
    return std::find(std::begin(kMarkupSubtypes), std::end(kMarkupSubtypes), subtype) != std::end(kMarkupSubtypes);
}

int32_t LineEndingCode(std::string_view name) {
    return CodeOf(kLineEndings, name);
}

}  // namespace tavro
