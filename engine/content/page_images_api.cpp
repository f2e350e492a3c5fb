/*
 * Lists the images that a page's own operations draw, each with the matrix that holds where it is
 * drawn. A tracker follows the operations in turn, and its matrix is read right behind the one
 * that draws. Forms are only counted, so images within them are not listed.
 */
#include "engine/api/page_images.h"

#include "engine/content/text_state.h"
#include "engine/document/api/api_frame.h"
#include "engine/document/pages/page_content.h"

namespace tavro {
namespace {

TPageImages ScanContentForImages(PageContent page) {
    const IPtr<IPdfDict> objects = page.source.ResolveKeyDict(page.resources, "XObject");
    const std::shared_ptr<const PsrContent> content = ParseContentOps(std::move(page.content));
    TPageImages found;
    TextStateTracker tracker;
    // A reference, so that each push below copies the matrix as the tracker has it by then.
    const Matrix& toUser = tracker.state.ctm;
    for (const PsrOp& op : content->ops) {
        tracker.Follow(op);
        if (op.op == PsrOperator::InlineImage) {
            found.images.push_back({{}, toUser});
        } else if (op.op == PsrOperator::XObject && !op.operands.empty()) {
            const std::string name(op.operands.back().Text());
            const std::string subtype =
                page.source.NameKey(page.source.ResolveKeyDict(objects, name.c_str()), "Subtype");
            if (subtype == "Image") found.images.push_back({name, toUser});
            if (subtype == "Form") ++found.forms;
        }
    }
    return found;
}

}  // namespace

TPageImages pdfGetPageImages(Handle document, int32_t page) {
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        PageContent content;
        // Callers count pages from 1, PageContentOf from 0. A page that can't be read gives an
        // empty result.
        return page > 0 && PageContentOf(doc, page - 1, content) ? ScanContentForImages(std::move(content))
                                                                 : TPageImages();
    });
}

}  // namespace tavro
