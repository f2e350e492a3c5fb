/*
 * Turns the annotations of a page into placed forms for the renderer, each with a matrix that fits
 * it into its rectangle. Both PrepareAnnotAppearances overloads complete a copy of the options,
 * walk the annotations in page order, drop those on invisible layers and hand the rest to
 * ReadAnnotAppearance. That function filters by kind, flags and the caller's callback, then takes
 * the stored appearance or generates one, and places it through FormInRect. A page whose
 * annotations are still pending is read from its source file, any other from the document's own
 * records.
 */
#include "engine/render/annotation_appearances.h"

#include <algorithm>

#include "engine/annots/annotation_entries.h"
#include "engine/annots/appearance/generated_appearance.h"
#include "engine/annots/fields/field_view.h"
#include "engine/annots/fields/widget_appearance.h"
#include "engine/document/annotations.h"
#include "engine/document/source/import_source.h"
#include "engine/document/source/listed_annotations.h"
#include "engine/render/content/resource_scope.h"

namespace tavro {

namespace {

// Push buttons, hints and defaults are often kept from the paper on purpose. That a form's maker has forgotten the flag
// for all others is more common.
bool IsFilledIn(const FieldView& field) {
    const TFieldType type = field.Type();
    // A calculated field is often read-only, yet its value comes from what the user typed
    // elsewhere, so it isn't ruled out by the flag below.
    const bool isCalculated = field.source.ResolveKeyDict(AsDict(field.Inherited("AA")), "C") != nullptr;
    if ((field.Flags() & kFieldFlagReadOnly) && !isCalculated) return false;
    if (type == kFieldSignature) return AsDict(field.Inherited("V")) != nullptr;
    // A value equal to the default counts as untouched: V "Ann" with DV "Ann" is not filled in, V
    // "Bob" with DV "Ann" is.
    if (type == kFieldText || field.HasOptions())
        return !field.Text("V").empty() && field.Texts("V") != field.Texts("DV");
    // Fields with states count whether they are on or off.
    return field.HasStates();
}

bool IsHidden(const ObjectSource& source, const IPtr<IPdfDict>& annotation, const std::string& kind,
              const AppearanceOptions& options) {
    const int64_t flags = source.IntKey(annotation, "F", 0);
    if (flags & kAnnotHidden) return true;
    // On the screen the Print flag has no say, and neither have the rules below.
    if (!options.printing) return (flags & kAnnotNoView) != 0;
    // This comes before NoView is looked at: an annotation with both flags stays off the screen
    // but is printed.
    if (flags & kAnnotPrint) return false;
    const bool isSeen = !(flags & kAnnotNoView) && kind == "Widget";
    // A text field with neither flag and a typed value is printed when the option is set. With
    // NoView it stays away, whatever it holds.
    return !(options.printsWhatIsFilledIn && isSeen && IsFilledIn({source, annotation}));
}

bool IsTicked(const FieldView& field) {
    return field.HasStates() && field.IsOn();
}

// Other colours mark what is below them.
std::optional<Rect> WhiteBoxOf(const ObjectSource& source, const IPtr<IPdfDict>& annotation, std::string_view kind) {
    constexpr int32_t kWhite = 0xFFFFFF;
    // The two kinds keep their fill under different keys. Any other kind has no white box.
    const char* const ground = kind == "Square" ? "IC" : kind == "FreeText" ? "C" : nullptr;
    if (!ground || ColorEntry(source, annotation, ground) != kWhite || AnnotOpacity(source, annotation) < 1) return {};
    return AnnotInnerRect(source, annotation);
}

}  // namespace

std::optional<ExtraForm> FormInRect(const ObjectSource& source, const IPtr<IPdfStreamObj>& form, const Rect& rect) {
    // Callers get nothing rather than a form with a useless matrix.
    const std::optional<Matrix> place = PlaceInRect(source, form, rect);
    if (!place) return {};
    ExtraForm result;
    result.source = source;
    result.form = form;
    result.toUser = *place;
    return result;
}

std::optional<ExtraForm> ReadAnnotAppearance(const ObjectSource& source, const IPtr<IPdfDict>& annotation,
                                             const AppearanceOptions& options) {
    const std::string kind = AnnotKind(source, annotation);
    if (!annotation || kind == "Popup" || IsHidden(source, annotation, kind, options)) return {};
    if ((options.skipTextAnnots && kind == "Text") || (options.skipComments && CarriesRemark(kind))) return {};
    IPtr<IPdfStreamObj> form = AsStream(source.Resolve(ShownAppearance(source, annotation)));
    std::optional<Rect> rect = AnnotRect(source, annotation);
    // The callback judges the rectangle of the annotation itself, before a generated appearance
    // can replace it. Without a rectangle there is nothing to ask about, and the annotation is
    // dropped.
    if (options.takes && !(rect && options.takes(kind, *rect))) return {};
    const TextFonts fonts(source, options.form.fonts, options.cache);
    if (kind == "Widget") {
        // For fields the generated form wins over the stored one, which stays in use when nothing
        // is generated.
        if (const auto generated = GenerateWidgetAppearance(fonts, annotation, options.form)) form = generated;
    } else if (!form && !source.ResolveKeyDict(source.ResolveKeyDict(annotation, "AP"), "N")) {
        // Where there are appearances for other states, this one is meant to show nothing.
        if (const auto generated = GenerateAnnotAppearance(fonts, annotation, options.pageRotation)) {
            // Returning here also keeps a blank result from being placed as a form.
            if (generated->isBlank) return {};
            form = generated->form;
            rect = generated->rect;
        }
    }
    std::optional<ExtraForm> placed = form && rect ? FormInRect(source, form, *rect) : std::nullopt;
    if (placed) placed->isDrawing = IsDrawing(kind);
    if (placed) placed->whiteBox = WhiteBoxOf(source, annotation, kind);
    // The turn is applied after the placement, in page space, around the rectangle that the form
    // now fills.
    if (placed && StaysUpright(source, annotation))
        placed->toUser = placed->toUser * KeepUpright(*rect, options.pageRotation);
    if (options.withTicks && kind == "Widget" && rect && IsTicked({source, annotation})) {
        // A field that is on but draws nothing still yields an entry. Its form is then null, so
        // users of the result must look at the tick on its own.
        if (!placed) placed.emplace();
        placed->tick = rect;
    }
    return placed;
}

std::vector<ExtraForm> PrepareAnnotAppearances(const PageContent& page, const OptionalContent* layers,
                                               const AppearanceOptions& options) {
    AppearanceOptions own = options;
    own.pageRotation = page.geometry.Rotate();
    // Without a file behind the source, the caller's own form defaults stay in force.
    if (PdfParserContext* file = page.source.File()) {
        own.form = ReadFormDefaults(page.source, page.source.ResolveKeyDict(file->GetCatalog(), "AcroForm"));
    }
    std::vector<ExtraForm> forms;
    for (const IPtr<IPdfDict>& annotation : ListedAnnotations(page.source, page.page)) {
        if (layers && annotation->Has("OC") && !layers->IsVisible(page.source, annotation->Get("OC"))) continue;
        if (auto form = ReadAnnotAppearance(page.source, annotation, own)) forms.push_back(std::move(*form));
    }
    return forms;
}

std::vector<ExtraForm> PrepareAnnotAppearances(const TTavroPdfDoc& doc, int32_t pageIndex,
                                               const OptionalContent* layers, const AppearanceOptions& options) {
    const TTavroPdfPage* page = doc.PageAt(pageIndex);
    if (!page) return {};
    AppearanceOptions own = options;
    own.cache = &doc.cache;
    // The document can add to what the caller skips but not bring back what the caller left out.
    own.skipComments |= doc.annots->hidesComments;
    // The records aren't filled yet, so the list comes from the page dictionary in the source
    // file. The other overload then sets rotation and form defaults from that file.
    if (page->annotationsPending) {
        PageContent content;
        content.source = page->source->Objects();
        content.page = page->source->parser->GetPageDict(page->sourcePage.index);
        content.geometry = page->Geometry();
        return PrepareAnnotAppearances(content, layers, own);
    }
    std::vector<ExtraForm> forms;
    const ObjectSource table(&doc.objects);
    own.pageRotation = page->Geometry().Rotate();
    own.form = doc.forms->defaults;
    for (const AnnotRecord* annot : PageAnnotations(doc, pageIndex)) {
        // What remains is imported annotations that still show their own appearance.
        if (options.skipAuthoredAppearances && (!annot->imported || annot->drawnAppearance)) continue;
        if (std::ranges::count(options.skipHandles, annot->handle)) continue;
        const IPtr<IPdfDict>& dict = annot->dict;
        if (layers && dict->Has("OC") && !layers->IsVisible(table, dict->Get("OC"))) continue;
        if (auto form = ReadAnnotAppearance(table, dict, own)) forms.push_back(std::move(*form));
    }
    return forms;
}

}  // namespace tavro
