/*
 * Draws a document's page, or one annotation by itself, by gathering content, layers and
 * annotation appearances and passing them to RenderContentToRgb. Each document carries one Drawn
 * object, made at first use, whose render cache and list of lifted annotations serve all these
 * calls. DrawDocumentPage reads under the document's lock and gives it up as soon as the sources
 * allow.
 */
#include "engine/render/document_page.h"

#include <algorithm>
#include <mutex>
#include <optional>

#include "engine/document/records/annotation_records.h"

namespace tavro {

namespace {

// What the renderer keeps with a document.
struct Drawn {
    explicit Drawn(const TTavroPdfDoc& doc) : cache(doc.cache) {}
    RenderCache cache;
    std::vector<int32_t> liftedAnnots;  // guarded by the document's lock
};

std::shared_ptr<Drawn> DrawnOf(const TTavroPdfDoc& doc) {
    // Two threads drawing the same document could both find doc.drawn empty and each make one.
    // This mutex serves all documents and is held only for the check and the making.
    static std::mutex making;
    const std::lock_guard lock(making);
    if (!doc.drawn) doc.drawn = std::make_shared<Drawn>(doc);
    // The cast holds only as long as nothing but this function fills doc.drawn.
    return std::static_pointer_cast<Drawn>(doc.drawn);
}

}  // namespace

bool DrawDocumentPage(const TTavroPdfDoc& doc, int32_t pageIndex, const PageParts& parts,
                      const std::function<RenderOptions(const PageGeometry&)>& place, Bitmap& target) {
    // Optional, so that the lock can be released before the function ends.
    std::optional<ReadLock> lock(doc.lock);
    PageContent page;
    if (!PageContentOf(doc, pageIndex, page)) return false;
    // Geometry and source stay, as the annotations still need them.
    if (parts.annotationsAlone) page.content.clear();
    const OptionalContent layers = DocumentLayers(doc, parts.hiddenLayers, parts.annotations.printing);
    const std::shared_ptr<Drawn> drawn = DrawnOf(doc);
    AppearanceOptions shown = parts.annotations;
    // Copied while the lock is held, since drawing may go on without it.
    if (!shown.printing) shown.skipHandles = drawn->liftedAnnots;
    std::vector<ExtraForm> annotations;
    if (!parts.contentAlone) annotations = PrepareAnnotAppearances(doc, pageIndex, &layers, shown);
    // What comes from opened files can be drawn without the lock, and an edit does not wait for it.
    const bool needsTable = std::any_of(annotations.begin(), annotations.end(),
                                        [](const ExtraForm& form) { return form.source.IsDocumentTable(); });
    if (page.source.File() && !needsTable) lock.reset();

    RenderOptions options = place(page.geometry);
    // Points to a local, which outlives the render call below.
    options.layers = &layers;
    options.above = std::move(annotations);
    if (options.stripDone) {
        // By then all content has been read, and whoever takes the strips may have locks of their own.
        options.stripDone = [&lock, taker = std::move(options.stripDone)](const Bitmap& strip) {
            lock.reset();
            taker(strip);
        };
    }
    return RenderContentToRgb(std::move(page), options, drawn->cache, target);
}

void LiftAnnot(TTavroPdfDoc& doc, int32_t handle, bool lifted) {
    std::vector<int32_t>& handles = DrawnOf(doc)->liftedAnnots;
    // Erasing first keeps a handle from being listed twice, so a single call with false puts it
    // back.
    std::erase(handles, handle);
    if (lifted) handles.push_back(handle);
}

bool DrawAnnotAlone(const TTavroPdfDoc& doc, int32_t handle, const Matrix& userToPixels, const IntRect& area,
                    Pixel ground, Bitmap& target) {
    const AnnotRecord* annot = doc.annots->Find(handle);
    if (!annot || annot->PageIndex() < 0 || !userToPixels.IsInvertible()) return false;
    PageContent blank;
    blank.source = ObjectSource(&doc.objects);
    // The blank page has the pixel area as its box and no rotation, so its user space is the
    // pixels themselves.
    blank.geometry = PageGeometry(area.ToRect(), {}, 0);
    // The rotation comes from the annotation's real page, as the blank one has none.
    const AppearanceOptions options{
        .pageRotation = annot->page->Geometry().Rotate(), .form = doc.forms->defaults, .cache = &doc.cache};
    std::optional<ExtraForm> form = ReadAnnotAppearance(blank.source, annot->dict, options);
    if (!form) return false;
    form->toUser = form->toUser * userToPixels;
    RenderOptions place;
    // User space already is pixels here, so going back from shown to user is the whole way.
    place.shownToPixels = blank.geometry.ShownToUser();
    place.area = area;
    place.background = ground;
    place.above = {std::move(*form)};
    return RenderContentToRgb(blank, place, DrawnOf(doc)->cache, target);
}

}  // namespace tavro
