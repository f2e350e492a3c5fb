#include "engine/annots/measurements.h"

#include <cmath>

#include "engine/annots/annotation_entries.h"
#include "engine/annots/annotation_properties.h"
#include "engine/annots/appearance/kept_appearance.h"
#include "engine/cos/number_format.h"
#include "engine/document/annotations.h"
#include "engine/document/new_objects.h"
#include "engine/document/values/pdf_text.h"
#include "engine/document/values/values.h"

namespace tavro {
namespace {

constexpr double kViewportMargin = 2;
// A leader line extension (/LLE) needs a leader line length (/LL). With this length, the line stays where it is.
constexpr double kNoLeaderLength = 0.001;

IPtr<IPdfDict> NewViewport(const IPtr<IPdfObj>& name, const Rect& box) {
    const IPtr<IPdfDict> viewport = NewPdfDict();
    viewport->Set("Type", NewPdfName("Viewport"));
    viewport->Set("BBox", MakeRectArray(Rounded(box.Normalised())));
    viewport->Set("Name", name);
    return viewport;
}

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
    measure->Set("R", NewTextString(BytesToWide(ratio) + PdfTextToWide(units.x)));
    setFormat("X", units.x, factor);  // distances and areas start from its unit
    setFormat("D", units.distance, 1);
    setFormat("A", units.area, 1);
    return measure;
}

// The ticks at a line's ends point up as the page is shown, and to the right from a line that runs straight up there.
void SetTicks(const ObjectSource& table, const AnnotRecord& line, double length) {
    const std::vector<Point> ends = PointsOf(table, line.dict->Get("L"));
    if (ends.size() < 2) return;
    const Point left =
        Rotation(-line.page->Geometry().Rotate()).ApplyVector({ends[0].y - ends[1].y, ends[1].x - ends[0].x});
    const bool isLeft = (left.y > 0 || (left.y == 0 && left.x > 0)) == (length > 0);
    SetOrRemove(line.dict, "LL", length != 0 ? NewPdfReal(isLeft ? kNoLeaderLength : -kNoLeaderLength) : nullptr);
    SetOrRemove(line.dict, "LLE", length != 0 ? NewPdfReal(std::abs(length)) : nullptr);
}

}  // namespace

int32_t AddViewport(TTavroPdfDoc& doc, const std::string& name, const Rect& box) {
    TTavroPdfPage* page = doc.PageAt(doc.openPage);
    if (!page) return 0;
    page->viewports.push_back(NewViewport(NewPdfLitStr(name), box));
    return static_cast<int32_t>(page->viewports.size());
}

bool SetViewportMeasure(TTavroPdfDoc& doc, int32_t viewport, double factor, const MeasureUnits& units) {
    const TTavroPdfPage* page = doc.PageAt(doc.openPage);
    const size_t index = static_cast<size_t>(viewport) - 1;
    if (!page || index >= page->viewports.size() || !(factor > 0)) return false;
    page->viewports[index]->Set("Measure", NewMeasure(factor, units));
    return true;
}

bool SetAnnotMeasurement(TTavroPdfDoc& doc, int32_t handle, const TAnnotMeasurement& measurement) {
    AnnotRecord* annot = FindLiveAnnotation(doc, handle);
    const TAnnotType type = annot ? AnnotType(doc, *annot) : kTypeUnknown;
    const bool canMeasure = type == kTypeLine || type == kTypePolyLine || type == kTypePolygon || type == kTypeCircle;
    if (!canMeasure || !(measurement.factor > 0)) return false;
    const IPtr<IPdfDict>& dict = annot->dict;
    const std::string unit = EncodePdfText(measurement.unit);
    if (type != kTypeCircle) dict->Set("IT", NewPdfName(AnnotSubtype(doc, *annot) + "Dimension"));
    dict->Set("Measure", NewMeasure(measurement.factor, {unit, unit, EncodePdfText(measurement.areaUnit)}));
    dict->Set(kViewportKey, NewTextString(measurement.viewportName));
    SetOrRemove(dict, kLabelSizeKey, measurement.labelSize > 0 ? NewPdfReal(measurement.labelSize) : nullptr);
    if (type == kTypeLine) SetTicks(ObjectSource(&doc.objects), *annot, measurement.tickLength);
    RenewAppearance(doc, *annot, RectFit::Tight);
    return true;
}

bool GetAnnotMeasurement(const TTavroPdfDoc& doc, const AnnotRecord& annot, TAnnotMeasurement& measurement) {
    const ObjectSource table(&doc.objects);
    const IPtr<IPdfDict> measure = table.ResolveKeyDict(annot.dict, "Measure");
    if (!measure) return false;
    const auto format = [&](const char* key) {
        const IPtr<IPdfArray> formats = table.ResolveKeyArray(measure, key);
        return formats ? table.ResolveDict(formats->Get(0)) : nullptr;
    };
    measurement = {AnnotTextEntry(table, annot.dict, kViewportKey),
                   table.RealKey(format("X"), "C", 1) * table.RealKey(format("D"), "C", 1),
                   AnnotTextEntry(table, format("D"), "U"),
                   AnnotTextEntry(table, format("A"), "U"),
                   table.RealKey(annot.dict, kLabelSizeKey, 0),
                   table.RealKey(annot.dict, "LLE", 0)};
    return true;
}

std::vector<IPtr<IPdfDict>> NewViewports(const TTavroPdfDoc& doc, const TTavroPdfPage& page) {
    std::vector<IPtr<IPdfDict>> viewports = page.viewports;
    for (const AnnotRecord* annot : PageAnnotations(doc, page.Index())) {
        const IPtr<IPdfObj> name = annot->dict->Get(kViewportKey), measure = annot->dict->Get("Measure");
        if (!name || !measure) continue;
        const Rect rect = AnnotRect(ObjectSource(&doc.objects), annot->dict).value_or(Rect{});
        viewports.push_back(NewViewport(name, Grown(rect, kViewportMargin)));
        viewports.back()->Set("Measure", measure);
        viewports.back()->Set(kViewportKey, NewPdfBool(true));
    }
    return viewports;
}

}  // namespace tavro
