/*
 * Builds annotations for 3D artwork and for media files and puts them on a page. Add3DAnnot works
 * from the inside out: views and script go into the model's stream, the annotation dictionary
 * refers to that stream, and only the finished dictionary is handed to AddAnnotation, which gives
 * the handle. AddRichMediaAnnot does the same with a name tree of files. Optional texts that are
 * empty and style codes outside their lists lead to a missing key, not to an error.
 */
#include "engine/authoring/multimedia.h"

#include <algorithm>

#include "engine/annots/annotation_creation.h"
#include "engine/document/annotations.h"
#include "engine/document/new_objects.h"
#include "engine/document/objects.h"
#include "engine/document/values/values.h"

namespace tavro {
namespace {

// View3DRecord::renderMode is a position in this list, so the order must stay: 6 gives Solid.
constexpr const char* kRenderModes[] = {"BoundingBox",
                                        "HiddenWireframe",
                                        "Illustration",
                                        "ShadedIllustration",
                                        "ShadedVertices",
                                        "ShadedWireframe",
                                        "Solid",
                                        "SolidOutline",
                                        "SolidWireframe",
                                        "Transparent",
                                        "TransparentBoundingBox",
                                        "TransparentBoundingBoxOutline",
                                        "TransparentWireframe",
                                        "Vertices",
                                        "Wireframe"};
// Position 8 writes the scheme None, while -1 writes no scheme at all.
constexpr const char* kLightingSchemes[] = {"Artwork",  "Blue",  "CAD",  "Cube",    "Day", "Hard",
                                            "Headlamp", "Night", "None", "Primary", "Red", "White"};
constexpr const char* kClipStyles[] = {"W", "M", "Min", "F"};

void SetText(const IPtr<IPdfDict>& dict, const char* key, const std::string& text) {
    if (!text.empty()) dict->Set(key, NewPdfLitStr(text));
}

// Null outside the list.
const char* NameAt(std::span<const char* const> names, int32_t index) {
    // The cast turns a negative index into a huge one, so -1, the default in the records, needs no
    // test of its own.
    return static_cast<size_t>(index) < names.size() ? names[static_cast<size_t>(index)] : nullptr;
}

IPtr<IPdfObj> AddStream(TTavroPdfDoc& doc, const std::string& data, const IPtr<IPdfDict>& entries = {}) {
    const IPtr<IPdfStreamObj> stream = NewPdfStreamObj();
    SetEntries(stream, entries);
    stream->SetData(data.data(), data.size());
    return AddIndirectObject(doc, stream);
}

IPtr<IPdfDict> Write3DProjection(const View3DRecord::Projection& projection) {
    const IPtr<IPdfDict> dict = NewTypedDict("3DProjection", projection.perspective ? "P" : "O");
    if (const char* clipping = NameAt(kClipStyles, projection.clipCode)) dict->Set("CS", NewPdfName(clipping));
    if (projection.cd > 0) dict->Set("CD", NewPdfReal(projection.cd));
    if (projection.fov > 0) dict->Set("FOV", NewPdfReal(projection.fov));
    return dict;
}

IPtr<IPdfDict> Write3DBackground(int32_t color) {
    const IPtr<IPdfDict> dict = NewTypedDict("3DBG", "SC");
    dict->Set("C", MakeColorArray(color));
    return dict;
}

IPtr<IPdfDict> Write3DView(const View3DRecord& view) {
    const IPtr<IPdfDict> dict = NewTypedDict("3DView");
    SetText(dict, "XN", view.name);
    const IPtr<IPdfArray> matrix = NewPdfArray();
    for (const double number : view.matrix) matrix->Append(NewPdfReal(number));
    dict->Set("MS", NewPdfName("M"));
    // This key and the next hold the same array of 12 numbers.
    dict->Set("M", matrix);
    dict->Set("C2W", matrix);  // where readers look for it
    dict->Set("CO", NewPdfReal(view.orbit));
    if (const char* mode = NameAt(kRenderModes, view.renderMode)) dict->Set("RM", NewTypedDict("3DRenderMode", mode));
    if (const char* light = NameAt(kLightingSchemes, view.lighting))
        dict->Set("LS", NewTypedDict("3DLightingScheme", light));
    if (view.backgroundColor) dict->Set("BG", Write3DBackground(*view.backgroundColor));
    if (view.projection) dict->Set("P", Write3DProjection(*view.projection));
    return dict;
}

IPtr<IPdfObj> Add3DStream(TTavroPdfDoc& doc, const Artwork3D& artwork) {
    const IPtr<IPdfDict> entries =
        NewTypedDict("3D", artwork.modelSubtype.empty() ? "U3D" : artwork.modelSubtype.c_str());
    const IPtr<IPdfArray> views = NewPdfArray();
    for (const View3DRecord& view : artwork.views) views->Append(Write3DView(view));
    if (views->Size()) entries->Set("VA", views);
    // DV is a position in VA and means nothing without it.
    if (views->Size() && artwork.defaultView >= 0) entries->Set("DV", NewPdfInt(artwork.defaultView));
    // The script is an object of its own, so it is added to the document before the stream that
    // refers to it.
    if (!artwork.instantiateScript.empty()) entries->Set("OnInstantiate", AddStream(doc, artwork.instantiateScript));
    return AddStream(doc, artwork.model, entries);
}

IPtr<IPdfDict> Write3DActivation(const Activation3D& activation) {
    const IPtr<IPdfDict> dict = NewTypedDict("3DActivation");
    // The enums index these arrays, so their orders must match: OnPageOpen is 0 and gives PO,
    // OnPageVisible is 1 and gives PV, OnClick is 2 and gives XA.
    dict->Set("A", NewPdfName(std::array{"PO", "PV", "XA"}[activation.activateOn]));
    dict->Set("AIS", NewPdfName(activation.isLive ? "L" : "I"));
    dict->Set("D", NewPdfName(std::array{"PC", "PI", "XD"}[activation.deactivateOn]));
    dict->Set("DIS", NewPdfName(std::array{"U", "I", "L"}[activation.deactivatedState]));
    dict->Set("TB", NewPdfBool(activation.showToolbar));
    dict->Set("NP", NewPdfBool(activation.showNavigation));
    return dict;
}

}  // namespace

int32_t Add3DAnnot(TTavroPdfDoc& doc, TTavroPdfPage& page, const Rect& rect, const Artwork3D& artwork) {
    const IPtr<IPdfDict> dict = NewAnnotDictionary("3D", rect);
    SetText(dict, "NM", artwork.uniqueName);
    SetText(dict, "T", artwork.author);
    // Without a model the annotation has neither 3DD nor 3DV, but it can still have its 3DA.
    if (!artwork.model.empty()) {
        dict->Set("3DD", Add3DStream(doc, artwork));
        if (artwork.defaultView >= 0) dict->Set("3DV", NewPdfInt(artwork.defaultView));
    }
    if (artwork.activation) dict->Set("3DA", Write3DActivation(*artwork.activation));
    return AddAnnotation(doc, page, dict).handle;
}

int32_t AddRichMediaAnnot(TTavroPdfDoc& doc, TTavroPdfPage& page, const Rect& rect,
                          std::vector<RichMediaAsset> assets) {
    const IPtr<IPdfDict> dict = NewAnnotDictionary("RichMedia", rect);
    // The list came by value, so sorting leaves the caller's order alone, and assets with equal
    // names keep theirs.
    std::ranges::stable_sort(assets, {}, &RichMediaAsset::name);  // readers bisect a name tree
    const IPtr<IPdfArray> names = NewPdfArray();
    // A name tree lists keys and values in turn, so two assets give four elements. The key must be
    // the name that was sorted by.
    for (const RichMediaAsset& asset : assets) {
        names->Append(NewPdfLitStr(asset.name));
        names->Append(AddFileSpecification(doc, asset.name, asset.data));
    }
    // Without assets the annotation is still made, only without content.
    if (names->Size()) {
        const IPtr<IPdfDict> content = NewTypedDict("RichMediaContent"), tree = NewPdfDict();
        tree->Set("Names", names);
        content->Set("Assets", tree);
        dict->Set("RichMediaContent", content);
    }
    return AddAnnotation(doc, page, dict).handle;
}

}  // namespace tavro
