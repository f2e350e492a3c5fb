#include "engine/document/objects.h"
#include "engine/import/opened_source.h"
#include "engine/import/page_import.h"

namespace tavro {
namespace {

// Pairs of coordinates, or lists of them.
IPtr<IPdfArray> MapPoints(const ObjectSource& source, const IPtr<IPdfArray>& points, const Matrix& toPage) {
    const IPtr<IPdfArray> result = NewPdfArray();
    const std::vector<double> numbers = source.Numbers(points);
    for (size_t i = 0; i + 1 < numbers.size(); i += 2) {
        const Point p = toPage.Apply(Point{numbers[i], numbers[i + 1]});
        result->Append(NewPdfReal(p.x));
        result->Append(NewPdfReal(p.y));
    }
    return result;
}

template <class Number>
void MapPoints(std::vector<Number>& points, const Matrix& toPage) {
    for (size_t i = 0; i + 1 < points.size(); i += 2) {
        const Point p = toPage.Apply(Point{static_cast<double>(points[i]), static_cast<double>(points[i + 1])});
        points[i] = static_cast<Number>(p.x);
        points[i + 1] = static_cast<Number>(p.y);
    }
}

void MoveAnnotation(const ObjectSource& source, AnnotRecord& record, const Matrix& toPage) {
    record.rect = toPage.Apply(record.rect.Normalised());
    MapPoints(record.quadPoints, toPage);
    MapPoints(record.vertices, toPage);
    const IPtr<IPdfDict>& dict = record.importedDict;
    for (const char* key : {"Rect", "QuadPoints", "Vertices", "L", "CL"}) {
        if (const IPtr<IPdfArray> points = source.ResolveKeyArray(dict, key)) {
            dict->Set(key, MapPoints(source, points, toPage));
        }
    }
    if (const IPtr<IPdfArray> strokes = source.ResolveKeyArray(dict, "InkList")) {
        const IPtr<IPdfArray> moved = NewPdfArray();
        for (uint32_t i = 0; i < strokes->Size(); ++i) {
            const IPtr<IPdfArray> stroke = source.ResolveArray(strokes->Get(i));
            if (stroke) moved->Append(MapPoints(source, stroke, toPage));
        }
        dict->Set("InkList", moved);
    }
}

}  // namespace

void OpenedSource::ImportTemplateAnnotations(TTavroPdfDoc& doc, int32_t sourcePageIndex, int32_t pageIndex,
                                             const Matrix& toPage) {
    if (!(doc.import.flags & kImportAnnotations)) return;
    const size_t first = doc.annots.Count();
    ImportAnnotations(doc, sourcePageIndex, pageIndex, doc.import.flags & kImportFields);
    FinishAnnotations(doc);
    for (size_t i = first; i < doc.annots.Count(); ++i)
        MoveAnnotation(ObjectSource(&doc.objects), doc.annots[i], toPage);
}

}  // namespace tavro
