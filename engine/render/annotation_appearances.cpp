#include "engine/render/annotation_appearances.h"

#include <algorithm>
#include <span>

#include "engine/document/annotations.h"
#include "engine/generate/templates.h"

namespace tavro {

namespace {

constexpr int32_t kHidden = 2, kPrint = 4, kNoView = 32;

std::vector<double> Numbers(const ObjectSource& source, const IPtr<IPdfDict>& dict, const char* key) {
    return source.Numbers(source.ResolveKey(dict, key));
}

bool IsHidden(int32_t flags, bool printing) {
    return (flags & kHidden) != 0 || (printing ? (flags & kPrint) == 0 : (flags & kNoView) != 0);
}

// The operator for a colour with 1, 3 or 4 components; empty for any other count.
std::string_view AnnotColorOperator(size_t components, bool stroking) {
    switch (components) {
        case 1:
            return stroking ? "G" : "g";
        case 3:
            return stroking ? "RG" : "rg";
        case 4:
            return stroking ? "K" : "k";
        default:
            return {};
    }
}

double AnnotBorderWidth(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
    if (const IPtr<IPdfDict> style = source.ResolveKeyDict(annotation, "BS"); style && style->Has("W")) {
        return std::max(0.0, source.RealKey(style, "W", 0));
    }
    const std::vector<double> border = Numbers(source, annotation, "Border");
    return border.size() >= 3 ? std::max(0.0, border[2]) : 1;
}

void AddEllipse(ContentStreamWriter& content, const Rect& r) {
    const double cx = (r.x0 + r.x1) / 2, cy = (r.y0 + r.y1) / 2, rx = r.Width() / 2, ry = r.Height() / 2;
    constexpr double kArc = 0.5522847498307936;  // 4 (sqrt 2 - 1) / 3
    const double kx = rx * kArc, ky = ry * kArc;
    content({cx - rx, cy}, "m");
    content({cx - rx, cy + ky, cx - kx, cy + ry, cx, cy + ry}, "c");
    content({cx + kx, cy + ry, cx + rx, cy + ky, cx + rx, cy}, "c");
    content({cx + rx, cy - ky, cx + kx, cy - ry, cx, cy - ry}, "c");
    content({cx - kx, cy - ry, cx - rx, cy - ky, cx - rx, cy}, "c");
    content({}, "h");
}

// False when there are not even two points.
bool AddLines(ContentStreamWriter& content, const std::vector<double>& coordinates) {
    if (coordinates.size() < 4) return false;
    for (size_t i = 0; i + 1 < coordinates.size(); i += 2) {
        content({coordinates[i], coordinates[i + 1]}, i == 0 ? "m" : "l");
    }
    return true;
}

bool AddInk(ContentStreamWriter& content, const ObjectSource& source, const IPtr<IPdfArray>& strokes) {
    bool any = false;
    content({1}, "J")({1}, "j");
    for (uint32_t i = 0; strokes && i < strokes->Size(); ++i) {
        if (!AddLines(content, source.Numbers(strokes->Get(i)))) continue;
        content({}, "S");
        any = true;
    }
    return any;
}

// The outline of the shape and the operator that paints it; false when there is nothing to see.
bool AddShape(ContentStreamWriter& content, const ObjectSource& source, const IPtr<IPdfDict>& annotation,
              const Rect& inner, bool stroke, bool fill) {
    const std::string kind = source.NameKey(annotation, "Subtype");
    const std::string_view paint = stroke && fill ? "B" : fill ? "f" : "S";
    if (kind == "Square") {
        content({inner.x0, inner.y0, inner.Width(), inner.Height()}, "re");
    } else if (kind == "Circle") {
        AddEllipse(content, inner);
    } else if (kind == "Polygon") {
        if (!AddLines(content, Numbers(source, annotation, "Vertices"))) return false;
        content({}, "h");
    } else if (kind == "PolyLine") {
        if (!AddLines(content, Numbers(source, annotation, "Vertices"))) return false;
        content({}, "S");
        return true;
    } else if (kind == "Line") {
        std::vector<double> line = Numbers(source, annotation, "L");
        line.resize(std::min<size_t>(line.size(), 4));
        if (!stroke || !AddLines(content, line)) return false;
        content({}, "S");
        return true;
    } else if (kind == "Ink") {
        return stroke && AddInk(content, source, source.ResolveKeyArray(annotation, "InkList"));
    } else {
        return false;
    }
    content({}, paint);
    return true;
}

IPtr<IPdfArray> NumberArray(std::initializer_list<double> numbers) {
    IPtr<IPdfArray> array = NewPdfArray();
    for (double number : numbers) array->Append(NewPdfReal(number));
    return array;
}

// Resources with one graphics state that makes everything as transparent as the annotation says.
IPtr<IPdfDict> OpacityResources(double opacity) {
    IPtr<IPdfDict> state = NewPdfDict(), states = NewPdfDict(), resources = NewPdfDict();
    state->Set("ca", NewPdfReal(opacity));
    state->Set("CA", NewPdfReal(opacity));
    states->Set("Opacity", state);
    resources->Set("ExtGState", states);
    return resources;
}

IPtr<IPdfArray> ColorArray(bool hasColor, int32_t color) {
    IPtr<IPdfArray> array = NewPdfArray();
    if (!hasColor) return array;
    for (int shift : {0, 8, 16}) array->Append(NewPdfReal((color >> shift & 0xFF) / 255.0));
    return array;
}

// An imported annotation's dictionary with what was changed since it came.
IPtr<IPdfDict> CurrentDict(const AnnotRecord& annot) {
    if (annot.changeKeys.empty() && annot.extraEntries.empty()) return annot.importedDict;
    const IPtr<IPdfDict> dict = NewPdfDict();
    for (uint32_t i = 0; i < annot.importedDict->Count(); ++i) {
        dict->Set(annot.importedDict->KeyAt(i), annot.importedDict->ValueAt(i));
    }
    for (int32_t key : annot.changeKeys) {
        if (key == 0) dict->Set("IC", ColorArray(annot.hasInteriorColor, annot.interiorColor));
        if (key == 1) dict->Set("C", ColorArray(annot.hasColor, annot.color));
        if (key == 2) {
            const IPtr<IPdfDict> border = NewPdfDict();
            border->Set("W", NewPdfReal(annot.borderWidth));
            dict->Set("BS", border);
        }
    }
    for (const PdfDictEntry& entry : annot.extraEntries) dict->Set(entry.key, entry.value);
    return dict;
}

IPtr<IPdfStreamObj> TemplateForm(const TTavroPdfDoc& doc, int32_t handle) {
    const TemplateRecord* record = FindTemplate(doc, handle);
    return record ? AsStream(doc.objects.Get(static_cast<uint32_t>(record->object))) : nullptr;
}

}  // namespace

IPtr<IPdfStreamObj> SelectAnnotAppearance(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
    const IPtr<IPdfObj> normal = source.ResolveKey(source.ResolveKeyDict(annotation, "AP"), "N");
    if (const IPtr<IPdfStreamObj> single = AsStream(normal)) return single;
    const IPtr<IPdfDict> states = AsDict(normal);
    if (!states || states->Count() == 0) return {};
    std::string state = source.NameKey(annotation, "AS");
    if (state.empty()) state = "Off";
    return AsStream(source.Resolve(states->Has(state) ? states->Get(state) : states->ValueAt(0)));
}

IPtr<IPdfStreamObj> GenerateShapeAppearance(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
    const std::vector<double> corners = Numbers(source, annotation, "Rect");
    if (corners.size() < 4) return {};
    const Rect rect = Rect{corners[0], corners[1], corners[2], corners[3]}.Normalised();
    const std::vector<double> border = Numbers(source, annotation, "C"), interior = Numbers(source, annotation, "IC");
    const std::string_view borderOp = AnnotColorOperator(border.size(), true),
                           interiorOp = AnnotColorOperator(interior.size(), false);
    const double width = AnnotBorderWidth(source, annotation);
    const bool stroke = !borderOp.empty() && width > 0, fill = !interiorOp.empty();
    if (!stroke && !fill) return {};

    ContentStreamWriter content;
    const double opacity = source.RealKey(annotation, "CA", 1);
    if (opacity < 1) content({}, "/Opacity gs");
    if (fill) content(interior, interiorOp);
    if (stroke) content(border, borderOp)({width}, "w");
    const double inset = stroke ? width / 2 : 0;
    const Rect inner{rect.x0 + inset, rect.y0 + inset, rect.x1 - inset, rect.y1 - inset};
    if (inner.IsEmpty() || !AddShape(content, source, annotation, inner, stroke, fill)) return {};

    IPtr<IPdfStreamObj> form = NewPdfStreamObj();
    form->Set("Subtype", NewPdfName("Form"));
    form->Set("BBox", NumberArray({rect.x0, rect.y0, rect.x1, rect.y1}));
    if (opacity < 1) form->Set("Resources", OpacityResources(opacity));
    form->SetData(content.text.data(), content.text.size());
    return form;
}

std::optional<ExtraForm> FormInRect(const ObjectSource& source, const IPtr<IPdfStreamObj>& form, const Rect& rect) {
    const std::vector<double> box = Numbers(source, form, "BBox"), m = Numbers(source, form, "Matrix");
    if (box.size() < 4) return {};
    const Matrix matrix = m.size() < 6 ? Matrix() : Matrix{m[0], m[1], m[2], m[3], m[4], m[5]};
    const Rect drawn = matrix.Apply(Rect{box[0], box[1], box[2], box[3]}), target = rect.Normalised();
    if (drawn.IsEmpty() || target.IsEmpty()) return {};

    const double scaleX = target.Width() / drawn.Width(), scaleY = target.Height() / drawn.Height();
    ExtraForm result;
    result.source = source;
    result.form = form;
    result.toUser = {scaleX, 0, 0, scaleY, target.x0 - drawn.x0 * scaleX, target.y0 - drawn.y0 * scaleY};
    return result;
}

std::optional<ExtraForm> ReadAnnotAppearance(const ObjectSource& source, const IPtr<IPdfDict>& annotation,
                                             const AppearanceOptions& options) {
    const auto flags = options.flags.value_or(static_cast<int32_t>(source.IntKey(annotation, "F", 0)));
    const std::string kind = source.NameKey(annotation, "Subtype");
    if (!annotation || IsHidden(flags, options.printing) || kind == "Popup") return {};
    if (options.skipTextAnnots && kind == "Text") return {};
    IPtr<IPdfStreamObj> form = SelectAnnotAppearance(source, annotation);
    if (!form) form = GenerateShapeAppearance(source, annotation);
    const std::vector<double> corners = Numbers(source, annotation, "Rect");
    if (!form || (corners.size() < 4 && !options.rect)) return {};
    return FormInRect(source, form,
                      options.rect ? *options.rect : Rect{corners[0], corners[1], corners[2], corners[3]});
}

std::vector<ExtraForm> PrepareAnnotAppearances(const PageContent& page, const OptionalContent* layers,
                                               const AppearanceOptions& options) {
    std::vector<ExtraForm> forms;
    const IPtr<IPdfArray> annotations = page.source.ResolveKeyArray(page.page, "Annots");
    for (uint32_t i = 0; annotations && i < annotations->Size(); ++i) {
        const IPtr<IPdfDict> annotation = page.source.ResolveDict(annotations->Get(i));
        if (!annotation) continue;
        if (layers && annotation->Has("OC") && !layers->IsVisible(page.source, annotation->Get("OC"))) continue;
        if (auto form = ReadAnnotAppearance(page.source, annotation, options)) forms.push_back(std::move(*form));
    }
    return forms;
}

std::vector<ExtraForm> PrepareAnnotAppearances(const TTavroPdfDoc& doc, int32_t pageIndex,
                                               const OptionalContent* layers, const AppearanceOptions& options) {
    const TTavroPdfPage* page = doc.PageAt(pageIndex);
    if (!page) return {};
    if (page->annotationsPending) {
        PageContent content;
        content.source = ObjectSource(page->source->parser.get());
        content.page = page->source->parser->GetPageDict(page->sourcePage.index);
        return PrepareAnnotAppearances(content, layers, options);
    }
    std::vector<ExtraForm> forms;
    const ObjectSource table(&doc.objects);
    for (const AnnotRecord* annot : PageAnnotations(doc, pageIndex)) {
        std::optional<ExtraForm> form;
        if (annot->templateHandle >= 0) {
            const IPtr<IPdfStreamObj> shown = TemplateForm(doc, annot->templateHandle);
            if (shown && !options.skipAuthoredAppearances) form = FormInRect(table, shown, annot->rect);
        } else if (annot->importedDict) {
            AppearanceOptions own = options;
            own.rect = annot->rect;
            if (annot->hasFlags) own.flags = annot->annotFlags;
            const IPtr<IPdfDict> dict = CurrentDict(*annot);
            const bool isShown = !layers || !dict->Has("OC") || layers->IsVisible(table, dict->Get("OC"));
            if (isShown) form = ReadAnnotAppearance(table, dict, own);
        }
        if (form) forms.push_back(std::move(*form));
    }
    return forms;
}

}  // namespace tavro
