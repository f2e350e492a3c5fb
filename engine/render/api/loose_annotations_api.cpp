/*
 * Answers calls about annotations that are shown, hidden or moved apart from the page, and draws a
 * single one over pixels that the caller already has. Changes go through ChangeDocument and
 * questions through ReadDocument. The flag hidesComments is shared: pdfHideComments sets it, and
 * the two queries give opposite answers to it, since one looks for comments that it hides and the
 * other for visible ones that paper won't show.
 */
#include "engine/api/loose_annotations.h"

#include <algorithm>

#include "engine/annots/annotation_entries.h"
#include "engine/document/annotations.h"
#include "engine/document/api/api_frame.h"
#include "engine/document/records/annotation_records.h"
#include "engine/document/source/import_source.h"
#include "engine/document/source/listed_annotations.h"
#include "engine/render/document_page.h"
#include "engine/render/raster/pixel_ops.h"

namespace tavro {
namespace {

// Whether a page has a comment that can be seen, and has none of the flags.
bool HasComment(const TTavroPdfDoc& doc, int32_t pageIndex, int64_t flags = 0) {
    // One test serves both sources below, so that a page gives the same answer before and after
    // its annotations are taken over.
    const auto isSeen = [flags](const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
        const std::string kind = source.NameKey(annotation, "Subtype");
        return CarriesRemark(kind) && kind != "Popup" &&
               !(source.IntKey(annotation, "F", 0) & (kAnnotHidden | kAnnotNoView | flags));
    };
    // The page is used unchecked: callers must pass an index from 0 that exists.
    const TTavroPdfPage& page = *doc.PageAt(pageIndex);
    if (page.annotationsPending) {
        const ObjectSource file = page.source->Objects();
        return std::ranges::any_of(ListedAnnotations(file, page.source->parser->GetPageDict(page.sourcePage.index)),
                                   [&](const IPtr<IPdfDict>& annotation) { return isSeen(file, annotation); });
    }
    return std::ranges::any_of(PageAnnotations(doc, pageIndex), [&](const AnnotRecord* annotation) {
        return isSeen(ObjectSource(&doc.objects), annotation->dict);
    });
}

}  // namespace

int32_t pdfLiftAnnot(Handle document, int32_t annotation, int32_t lifted) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        LiftAnnot(doc, annotation, lifted);
        // The result tells whether the handle is known, not whether anything changed.
        return doc.annots->Find(annotation) != nullptr;
    });
}

int32_t pdfHideComments(Handle document, int32_t hidden) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        doc.annots->hidesComments = hidden != 0;
        return true;
    });
}

int32_t pdfHasHiddenComments(Handle document, int32_t page) {
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        if (!doc.annots->hidesComments || page > doc.PageCount()) return false;
        // Zero or less means every page. With 5 pages, page 0 visits indexes 0 to 4, while page 3
        // visits index 2 alone.
        for (int32_t index = std::max(page, 1) - 1; index < (page > 0 ? page : doc.PageCount()); ++index) {
            if (HasComment(doc, index)) return true;
        }
        return false;
    });
}

int32_t pdfHasCommentsOffPaper(Handle document, int32_t page) {
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        // With the Print flag among the unwanted ones, a comment counts when it shows on the
        // screen but would be missing in print.
        return !doc.annots->hidesComments && page > 0 && page <= doc.PageCount() &&
               HasComment(doc, page - 1, kAnnotPrint);
    });
}

int32_t pdfDrawAnnot(Handle document, int32_t annotation, const Matrix& userToPixels, void* pixels, int32_t width,
                     int32_t height) {
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        // What it makes of black and of white tells what it makes of every colour between, be it translucent or
        // multiplied with what lies below.
        const IntRect area{0, 0, width, height};
        Bitmap onBlack, onWhite;
        if (!pixels || area.IsEmpty() || !DrawAnnotAlone(doc, annotation, userToPixels, area, 0xFF000000, onBlack) ||
            !DrawAnnotAlone(doc, annotation, userToPixels, area, 0xFFFFFFFF, onWhite))
            return false;
        auto* target = static_cast<uint8_t*>(pixels);
        for (size_t i = 0; i < area.PixelCount(); ++i, target += 4) {
            const Pixel dark = onBlack.pixels[i], light = onWhite.pixels[i];
            // Both grounds came through unchanged, so the annotation doesn't touch this pixel and
            // the caller's bytes stay as they are.
            if (dark == 0xFF000000 && light == 0xFFFFFFFF) continue;
            for (int channel = 0; channel < 3; ++channel) {
                // The caller's colour bytes run in the reverse order of Channel's numbers. The
                // fourth byte is not written.
                uint8_t& below = target[2 - channel];
                // The result lies between the two drawings, as far along as the old value lies
                // between 0 and 255. Half-translucent black gives 0 on black and about 127 on
                // white, so an old value of 200 becomes about 100. An opaque colour is equal in
                // both and comes out unchanged.
                below = static_cast<uint8_t>(MulShare(Channel(dark, channel), 255u - below) +
                                             MulShare(Channel(light, channel), below));
            }
        }
        return true;
    });
}

}  // namespace tavro
