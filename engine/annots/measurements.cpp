/*
 * Turns the geometry of lines, polylines, polygons and circles into text in the units of their
 * /Measure dictionary, and writes and reads that dictionary with the settings of its label.
 * SetAnnotMeasurement is the centre: it takes the measured text under the old scale, replaces the
 * entries, then renews the contents by comparing with the old text, and last the appearance.
 * Viewports are kept with the page and counted from 1. NewViewports adds to them one for each
 * annotation that has a viewport name and a measure.
 */
#include "engine/annots/measurements.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <span>

#include "engine/annots/annotation_entries.h"
#include "engine/annots/annotation_properties.h"
#include "engine/annots/appearance/kept_appearance.h"
#include "engine/annots/appearance/shown_things.h"
#include "engine/api/annotation_figures.h"
#include "engine/cos/number_format.h"
#include "engine/document/annotations.h"
#include "engine/document/new_objects.h"
#include "engine/document/values/pdf_date.h"
#include "engine/document/values/pdf_text.h"
#include "engine/document/values/values.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

constexpr double kViewportMargin = 2;
// A leader line extension (/LLE) needs a leader line length (/LL). With this length, the line stays where it is.
constexpr double kNoLeaderLength = 0.001;

// The name comes as an object, so that AddViewport can pass a new string and NewViewports an
// annotation's own entry.
IPtr<IPdfDict> NewViewport(const IPtr<IPdfObj>& name, const Rect& box) {
    const IPtr<IPdfDict> viewport = NewPdfDict();
    viewport->Set("Type", NewPdfName("Viewport"));
    viewport->Set("BBox", MakeRectArray(Rounded(box.Normalised())));
    viewport->Set("Name", name);
    return viewport;
}

// The whole scale goes into /X, while /D and /A convert by 1. With a factor of 0.5 a length of 72
// becomes 36, and an area of 100 becomes 100 * 0.5 * 0.5 = 25. MeasuredText and
// GetAnnotMeasurement rely on this division of work.
IPtr<IPdfDict> NewMeasure(double factor, const MeasureUnits& units) {
    const IPtr<IPdfDict> measure = NewPdfDict();
    const auto setFormat = [&](const char* key, const std::string& unit, double conversion) {
        const IPtr<IPdfArray> formats = NewPdfArray();
        formats->Append(BuildNumberFormat(unit, conversion));
        measure->Set(key, formats);
    };
    measure->Set("Type", NewPdfName("Measure"));
    measure->Set("Subtype", NewPdfName("RL"));
    const std::string ratio = "1 = " + FormatRealPattern("0.########", factor) + " ";
    // The unit is already encoded as PDF text, so it is decoded first and the joined text encoded
    // as one.
    measure->Set("R", NewTextString(BytesToWide(ratio) + PdfTextToWide(units.x)));
    setFormat("X", units.x, factor);  // distances and areas start from its unit
    setFormat("D", units.distance, 1);
    setFormat("A", units.area, 1);
    return measure;
}

// The length of an open path: (0, 0), (3, 4), (3, 10) gives 5 + 6 = 11. Fewer than two points give
// 0.
double LengthOf(std::span<const Point> points) {
    double length = 0;
    for (size_t i = 1; i < points.size(); ++i)
        length += std::hypot(points[i].x - points[i - 1].x, points[i].y - points[i - 1].y);
    return length;
}

// The shoelace formula. For (0, 0), (4, 0), (4, 3) the terms are 0, 12 and 0, so the area is 6.
// The remainder in the index joins the last corner to the first, and the absolute value makes the
// direction irrelevant.
double AreaOf(std::span<const Point> corners) {
    double twice = 0;
    for (size_t i = 0; i < corners.size(); ++i) {
        const Point &a = corners[i], &b = corners[(i + 1) % corners.size()];
        twice += a.x * b.y - b.x * a.y;
    }
    return std::abs(twice) / 2;
}

// A value in the units of a number format array (ISO 32000-2, 12.9.2), such as feet and inches.
std::u16string InUnits(const ObjectSource& source, const IPtr<IPdfArray>& formats, double value) {
    constexpr int64_t kUsualPrecision = 100;
    std::vector<IPtr<IPdfDict>> units;
    for (uint32_t i = 0; formats && i < formats->Size(); ++i) units.push_back(source.ResolveDict(formats->Get(i)));
    // One entry that is no dictionary spoils the whole array, since each conversion builds on the
    // one before.
    if (units.empty() || std::ranges::count(units, nullptr)) return {};
    // First everything goes into the last and smallest unit. With conversions 1 and 12, 15.999
    // feet become 191.988 inches; at one decimal that is rounded to 192.0, and the loop below
    // splits it into 16 feet and 0.0 inches.
    for (const IPtr<IPdfDict>& unit : units) value *= source.RealKey(unit, "C", 1);
    const std::string fraction = source.NameKey(units.back(), "F");
    // At least 1, so that the logarithm below is defined and not negative.
    const int64_t precision = std::max<int64_t>(source.IntKey(units.back(), "D", kUsualPrecision), 1);
    const bool isWhole = fraction == "R" || fraction == "T";
    // The precision is a denominator: 100 gives two decimals, 10 gives one, 1 gives none. "R"
    // rounds to whole numbers and "T" cuts off, so neither shows decimals.
    const int decimals = isWhole ? 0 : static_cast<int>(std::clamp(std::round(std::log10(precision)), 0.0, 9.0));
    if (fraction == "T") value = std::floor(value);
    // Rounded only in the last unit, 15 feet and 11.9 inches would be 15 feet and 12 inches.
    if (const double step = std::pow(10, decimals); units.size() > 1) value = std::round(value * step) / step;

    std::u16string text;
    // How many of the last unit make one of the current unit. For yards, feet and inches with
    // conversions 3 and 12 behind the first, it starts at 36, then becomes 12 and 1.
    double inLastUnits = 1;
    for (size_t i = 1; i < units.size(); ++i) inLastUnits *= source.RealKey(units[i], "C", 1);
    for (size_t i = 0; i < units.size(); ++i) {
        // Keeps a quotient that should be 16 but comes out a hair below it from being cut to 15.
        constexpr double kNoise = 1e-9;
        const IPtr<IPdfDict>& format = units[i];
        // An entry that is present counts even if it is empty; only a missing one gets the usual
        // text.
        const auto label = [&](const char* key, const char16_t* usual) {
            return format->Has(key) ? AnnotTextEntry(source, format, key) : usual;
        };
        const bool isLast = i + 1 == units.size();
        // Units before the last show whole numbers only. A conversion of 0 or less would make the
        // division meaningless, so they show 0 then.
        const double shown = isLast ? value : (inLastUnits > 0 ? std::floor(value / inLastUnits + kNoise) : 0);
        std::u16string number = base::FixedToWide(shown, isLast ? decimals : 0);
        if (const size_t point = number.find(u'.'); point != number.npos) number.replace(point, 1, label("RD", u"."));
        const std::u16string unit = label("U", u""), before = label("PS", u" "), behind = label("SS", u" ");
        if (!text.empty()) text += u' ';
        // With /O as "P" the unit stands first, followed by /SS and the number. Otherwise the
        // number comes first, then /PS and the unit, so 5 with the unit ft reads "5 ft".
        text += source.NameKey(format, "O") == "P" ? unit + behind + number : number + before + unit;
        if (isLast) break;
        // What is left for the smaller units. The tolerance above may have rounded up a little too
        // far, which would leave a tiny negative rest.
        value = std::max(value - shown * inLastUnits, 0.0);
        inLastUnits /= source.RealKey(units[i + 1], "C", 1);
    }
    return text;
}

// Whether a line has leader lines, also those of other programs.
bool HasLeaderLines(const ObjectSource& table, const IPtr<IPdfDict>& line) {
    // SetTicks writes a length of 0.001 only to make the extension valid. The threshold of 0.002
    // leaves that out, so our own ticks do not count as leader lines.
    return std::abs(table.RealKey(line, "LL", 0)) > 2 * kNoLeaderLength;
}

// The tolerance is relative to the factor of `b`, which must be positive. The area unit is not
// compared, so an area in hectares does not by itself make another scale.
bool IsSameScale(const TAnnotMeasurement& a, const TAnnotMeasurement& b) {
    constexpr double kTolerance = 1e-6;
    return a.unit == b.unit && std::abs(a.factor - b.factor) <= kTolerance * b.factor;
}

// The ticks at a line's ends point up as the page is shown, and to the right from a line that runs up there.
void SetTicks(const ObjectSource& table, const AnnotRecord& line, double length) {
    const std::vector<Point> ends = PointsOf(table, line.dict->Get("L"));
    if (ends.size() < 2) return;
    // The direction of the line, turned a quarter to the left and then into the view in which its
    // label is upright. For a line from (0, 0) to (10, 0) on an unturned page that is (0, 10),
    // which points up.
    const Point left = Rotation(-LabelRotation(table, line.dict, line.page->Geometry().Rotate()))
                           .ApplyVector({ends[0].y - ends[1].y, ends[1].x - ends[0].x});
    // The sign of /LL chooses the side, with positive to the left of the line. In the example a
    // length of 5 gives 0.001 and a length of -5 gives -0.001; /LLE is 5 both times, as it may not
    // be negative.
    const bool isLeft = LeadsUp(left) == (length > 0);
    SetOrRemove(line.dict, "LL", length != 0 ? NewPdfReal(isLeft ? kNoLeaderLength : -kNoLeaderLength) : nullptr);
    SetOrRemove(line.dict, "LLE", length != 0 ? NewPdfReal(std::abs(length)) : nullptr);
}

}  // namespace

// Returns the viewport's number on the open page, which SetViewportMeasure takes; 0 means that no
// page is open.
int32_t AddViewport(TTavroPdfDoc& doc, const std::string& name, const Rect& box) {
    TTavroPdfPage* page = doc.PageAt(doc.openPage);
    if (!page) return 0;
    page->viewports.push_back(NewViewport(NewPdfLitStr(name), box));
    return static_cast<int32_t>(page->viewports.size());
}

bool SetViewportMeasure(TTavroPdfDoc& doc, int32_t viewport, double factor, const MeasureUnits& units) {
    const TTavroPdfPage* page = doc.PageAt(doc.openPage);
    // The number 0 wraps around to the largest size_t and so fails the range check, as do negative
    // numbers.
    const size_t index = static_cast<size_t>(viewport) - 1;
    // Put this way, the test on the factor refuses NaN as well as 0 and negative values.
    if (!page || index >= page->viewports.size() || !(factor > 0)) return false;
    page->viewports[index]->Set("Measure", NewMeasure(factor, units));
    return true;
}

// Gives the empty text for an annotation without /Measure, which is how SetAnnotMeasurement
// recognises one that was not measured before.
std::u16string MeasuredText(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
    const IPtr<IPdfDict> measure = source.ResolveKeyDict(annotation, "Measure");
    if (!measure) return {};
    const std::string subtype = source.NameKey(annotation, "Subtype");
    const IPtr<IPdfArray> perUnit = source.ResolveKeyArray(measure, "X");
    // Only the first entry of /X matters: it leads from user space to the unit from which /D and
    // /A go on.
    const double factor = perUnit ? source.RealKey(source.ResolveDict(perUnit->Get(0)), "C", 1) : 1;
    if (subtype == "Line" || subtype == "PolyLine") {
        const std::vector<Point> points = PointsOf(source, annotation->Get(subtype == "Line" ? "L" : "Vertices"));
        return InUnits(source, source.ResolveKeyArray(measure, "D"), LengthOf(points) * factor);
    }
    double area = 0;
    if (subtype == "Polygon") area = AreaOf(PointsOf(source, annotation->Get("Vertices")));
    if (subtype == "Circle") {
        // The circle is measured along the middle of its border, half a width inside its outer
        // edge. A ring of 10 by 10 gives pi / 4 * 100, about 78.54.
        const Rect ring = Grown(AnnotInnerRect(source, annotation), -ReadAnnotBorder(source, annotation).width / 2);
        area = std::numbers::pi / 4 * ring.Width() * ring.Height();
    }
    // An area has two dimensions, so the factor counts twice: 78.54 at a factor of 0.5 gives about
    // 19.63.
    return InUnits(source, source.ResolveKeyArray(measure, "A"), area * factor * factor);
}

// `before` is the measured text from before the change, so callers have to fetch it while the old
// entries are still there. Only that beginning is replaced; a remark behind it stays.
void RenewMeasuredContents(const ObjectSource& source, const IPtr<IPdfDict>& annotation, std::u16string_view before) {
    const std::u16string contents = AnnotTextEntry(source, annotation, "Contents");
    // Contents that begin otherwise were written by somebody and are left alone. Every text starts
    // with an empty `before`, so in that case only empty contents are filled.
    if (!contents.starts_with(before) || (before.empty() && !contents.empty())) return;
    const std::u16string remark = contents.substr(before.size());
    // The beginning may fit by chance: with "12 m" before, the contents "12 mm" leave "m", which
    // shows that it is another text. In "12 m (wall)" the rest begins with a space and is kept.
    if (!remark.empty() && base::IsLetterOrDigit(remark[0])) return;
    annotation->Set("Contents", NewTextString(MeasuredText(source, annotation) + remark));
}

// Looks in the order of reliability: our own entry, then the caption of a line, then the text in a
// picture made elsewhere. 0 means that there is no label.
double MeasureLabelSize(const TTavroPdfDoc& doc, const IPtr<IPdfDict>& annotation) {
    constexpr double kUsualCaption = 9;
    const ObjectSource table(&doc.objects);
    // Our own entry decides even when it is 0. Without it and without a measure there is nothing
    // to look for, and the default is 0.
    if (annotation->Has(kLabelSizeKey) || !annotation->Has("Measure"))
        return table.RealKey(annotation, kLabelSizeKey, 0);
    if (GetBoolOr(table.ResolveKey(annotation, "Cap"), false))
        return table.RealKey(annotation, kCaptionSizeKey, kUsualCaption);
    // Other programs have no such entry, only their picture.
    const IPtr<IPdfStreamObj> form = AsStream(table.Resolve(UnfadedAppearance(table, annotation)));
    const auto shown = form && !form->Has(kGeneratedKey) ? WhatFormShows(doc.cache, table, form) : nullptr;
    // Sizes of text looks are in tenths: 90 is a size of 9. The first look stands for the whole
    // label.
    return shown && !shown->textLooks.empty() ? shown->textLooks.begin()->size / 10.0 : 0;
}

double LabelRotation(const ObjectSource& source, const IPtr<IPdfDict>& annotation, int pageRotation) {
    // The mask keeps the quarter turns within 0 to 3, also for negative entries: -1 becomes 3, or
    // 270 degrees. The sum with the page's rotation is not reduced and may exceed 360.
    return pageRotation + 90.0 * static_cast<double>(source.IntKey(annotation, kLabelTurnsKey, 0) & 3);
}

// The same unit serves for /X and /D, as the factor leads straight to the unit that is shown.
IPtr<IPdfDict> MeasureOf(const TAnnotMeasurement& measurement) {
    const std::string unit = EncodePdfText(measurement.unit);
    return NewMeasure(measurement.factor, {unit, unit, EncodePdfText(measurement.areaUnit)});
}

bool SetAnnotMeasurement(TTavroPdfDoc& doc, int32_t handle, const TAnnotMeasurement& measurement) {
    AnnotRecord* annot = FindLiveAnnotation(doc, handle);
    // An unknown handle gets the unknown type and is refused below, before `annot` is used.
    const TAnnotType type = annot ? AnnotType(doc, *annot) : kTypeUnknown;
    const bool canMeasure = type == kTypeLine || type == kTypePolyLine || type == kTypePolygon || type == kTypeCircle;
    if (!canMeasure || !(measurement.factor > 0)) return false;
    const IPtr<IPdfDict>& dict = annot->dict;
    const ObjectSource table(&doc.objects);
    // Must be read before /Measure is replaced, or RenewMeasuredContents could not find the old
    // text in the contents.
    const std::u16string before = MeasuredText(table, dict);
    // What is not changed keeps the units of other programs, such as hectares, or feet with inches.
    if (TAnnotMeasurement now; !GetAnnotMeasurement(doc, *annot, now) || !IsSameScale(now, measurement)) {
        // Gives intents such as LineDimension or PolygonDimension; the standard has none for
        // circles.
        if (type != kTypeCircle) dict->Set("IT", NewPdfName(AnnotSubtype(doc, *annot) + "Dimension"));
        dict->Set("Measure", MeasureOf(measurement));
        dict->Set(kViewportKey, NewTextString(measurement.viewportName));
    }
    // A caption that the line already has is kept with its own size as long as a label is wanted.
    // Otherwise the caption entries go and our own size entry takes their place.
    const bool keepsCaption = measurement.labelSize > 0 && GetBoolOr(table.ResolveKey(dict, "Cap"), false);
    if (!keepsCaption) {
        for (const char* key : {"Cap", kCaptionSizeKey}) dict->Remove(key);
        // Without a label that has to be said, or the text in another program's picture would count as one.
        const bool saysSize = measurement.labelSize > 0 || !HasGeneratedAppearance(table, dict);
        SetOrRemove(dict, kLabelSizeKey, saysSize ? NewPdfReal(std::max(measurement.labelSize, 0.0)) : nullptr);
    }
    // No turn is the default, so the entry is removed instead of being written as 0.
    SetOrRemove(dict, kLabelTurnsKey, measurement.labelTurns & 3 ? NewPdfInt(measurement.labelTurns & 3) : nullptr);
    // Real leader lines use the same entries as the ticks, so they must not be overwritten.
    if (type == kTypeLine && !HasLeaderLines(table, dict)) SetTicks(table, *annot, measurement.tickLength);
    RenewMeasuredContents(table, dict, before);
    RenewAppearance(doc, *annot, RectFit::Tight);
    dict->Set("M", NewPdfLitStr(FormatPdfDateNow()));
    return true;
}

// Leaves `measurement` as it was when there is no measure.
bool GetAnnotMeasurement(const TTavroPdfDoc& doc, const AnnotRecord& annot, TAnnotMeasurement& measurement) {
    const ObjectSource table(&doc.objects);
    const IPtr<IPdfDict> measure = table.ResolveKeyDict(annot.dict, "Measure");
    if (!measure) return false;
    // Only the first, largest unit of each array is read; for feet with inches that is feet.
    const auto format = [&](const char* key) {
        const IPtr<IPdfArray> formats = table.ResolveKeyArray(measure, key);
        return formats ? table.ResolveDict(formats->Get(0)) : nullptr;
    };
    // The factor is the product of both conversions, from user space to the unit of /X and on to
    // the first unit of /D. For a measure of ours the second is 1.
    measurement = {AnnotTextEntry(table, annot.dict, kViewportKey),
                   table.RealKey(format("X"), "C", 1) * table.RealKey(format("D"), "C", 1),
                   AnnotTextEntry(table, format("D"), "U"),
                   AnnotTextEntry(table, format("A"), "U"),
                   MeasureLabelSize(doc, annot.dict),
                   table.RealKey(annot.dict, "LLE", 0),
                   static_cast<int32_t>(table.IntKey(annot.dict, kLabelTurnsKey, 0) & 3)};
    return true;
}

// Starts from a copy of the page's list, so the page itself gets no more viewports by this call.
std::vector<IPtr<IPdfDict>> NewViewports(const TTavroPdfDoc& doc, const TTavroPdfPage& page) {
    std::vector<IPtr<IPdfDict>> viewports = page.viewports;
    for (const AnnotRecord* annot : PageAnnotations(doc, page.Index())) {
        const IPtr<IPdfObj> name = annot->dict->Get(kViewportKey), measure = annot->dict->Get("Measure");
        if (!name || !measure) continue;
        const Rect rect = AnnotRect(ObjectSource(&doc.objects), annot->dict).value_or(Rect{});
        // The margin makes the viewport a little larger than the annotation, so that its edges lie
        // inside.
        viewports.push_back(NewViewport(name, Grown(rect, kViewportMargin)));
        viewports.back()->Set("Measure", measure);
        // Marks a viewport that was made from an annotation, as against those from the page's own
        // list. In an annotation the same key holds the viewport's name.
        viewports.back()->Set(kViewportKey, NewPdfBool(true));
    }
    return viewports;
}

}  // namespace tavro
