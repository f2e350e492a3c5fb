/*
 * Makes link and watermark annotations and puts them on pages through AddAnnotation, whose handle
 * the Add functions return. A link's goal goes under Dest when it is a place in this document, and
 * under A when an action has to open an address or another file.
 */
#include "engine/authoring/annotations.h"

#include <algorithm>

#include "engine/annots/annotation_creation.h"
#include "engine/document/annotations.h"
#include "engine/document/new_objects.h"
#include "engine/document/objects.h"
#include "engine/document/pages/pages.h"
#include "engine/document/values/values.h"

namespace tavro {
namespace {

// SetNamed gets these together with the mode, so their order has to match the values of
// LinkHighlightMode.
constexpr const char* kHighlightModes[] = {"N", "I", "O", "P"};

// The three zeros are needed because a viewer draws a border one point wide around a link that has
// no Border entry.
IPtr<IPdfDict> NewLink(const Rect& rect, const char* key, const IPtr<IPdfObj>& target) {
    const IPtr<IPdfDict> link = NewAnnotDictionary("Link", rect);
    const IPtr<IPdfArray> border = NewPdfArray();
    for (int i = 0; i < 3; ++i) border->Append(NewPdfInt(0));
    link->Set("Border", border);
    link->Set(key, target);
    return link;
}

IPtr<IPdfDict> NewAction(const char* kind, const char* key, const std::string& text) {
    const IPtr<IPdfDict> action = NewTypedDict("Action");
    action->Set("S", NewPdfName(kind));
    action->Set(key, NewPdfLitStr(text));
    return action;
}

// `page` is a reference for a page of this document and a number for one of another file. Without
// a view the result is [page /Fit].
IPtr<IPdfArray> NewDestination(const IPtr<IPdfObj>& page, const DestinationTail& view) {
    const IPtr<IPdfArray> destination = NewPdfArray();
    destination->Append(page);
    for (uint32_t i = 0; view && i < view->Size(); ++i) destination->Append(view->Get(i));
    if (!view) destination->Append(NewPdfName("Fit"));
    return destination;
}

}  // namespace

int32_t AddPageLink(TTavroPdfDoc& doc, TTavroPdfPage& page, const Rect& rect, const TTavroPdfPage& target,
                    const DestinationTail& view) {
    // The link names its target by object number, not by page index, so the target needs a
    // placeholder object first.
    const IPtr<IPdfArray> destination = NewDestination(NewPdfRef(AddPagePlaceholder(doc, target), 0), view);
    return AddAnnotation(doc, page, NewLink(rect, "Dest", destination)).handle;
}

int32_t AddNamedLink(TTavroPdfDoc& doc, TTavroPdfPage& page, const Rect& rect, const std::string& destination) {
    return AddAnnotation(doc, page, NewLink(rect, "Dest", NewPdfLitStr(destination))).handle;
}

int32_t AddWebLink(TTavroPdfDoc& doc, TTavroPdfPage& page, const Rect& rect, const std::string& uri) {
    const IPtr<IPdfDict> link = NewLink(rect, "A", NewAction("URI", "URI", uri));
    const LinkHighlightMode mode = doc.annotDefaults->linkHighlightMode;
    // Inverting is what PDF assumes when H is absent, so that mode isn't written.
    if (mode != kLinkInverted) SetNamed(link, "H", kHighlightModes, mode);
    return AddAnnotation(doc, page, link).handle;
}

int32_t AddFileLink(TTavroPdfDoc& doc, TTavroPdfPage& page, const Rect& rect, const std::string& fileName) {
    const IPtr<IPdfDict> action = NewAction("GoToR", "F", fileName);
    // A reference can't lead into another file, so the page is given by its number, counted from
    // 0: [0 /Fit] shows the whole first page.
    action->Set("D", NewDestination(NewPdfInt(0), {}));
    return AddAnnotation(doc, page, NewLink(rect, "A", action)).handle;
}

int32_t AddWatermarkAnnot(TTavroPdfDoc& doc, TTavroPdfPage& page, const Rect& rect) {
    return AddAnnotation(doc, page, NewAnnotDictionary("Watermark", rect)).handle;
}

bool ShowAnnotOnPage(TTavroPdfDoc& doc, int32_t handle, TTavroPdfPage& page) {
    // Has to come before the checks, which look at the page's list of annotations.
    ImportPendingAnnotations(doc, page);
    if (GetAnnotType(doc, handle) < 0 || std::ranges::count(page.annotations, handle)) return false;
    page.annotations.push_back(handle);
    return true;
}

}  // namespace tavro
