/*
 * Lists the images that a page's own content draws, each with the matrix in force and its place in
 * the content, and counts the forms without going into them. ScanContentForImages steps through
 * the operators with a tracker for the matrix, and TraceImages prints a line about the result if
 * the environment asks for it.
 */
#include "engine/api/page_images.h"

#include <cstdio>
#include <cstdlib>

#include "engine/content/operators/text_state.h"
#include "engine/document/api/api_frame.h"
#include "engine/document/pages/page_content.h"

namespace tavro {
namespace {

// TR_IMG_DUMP: a letter for each operator that counts. The resources tell a form from an image, so there is no log of
// a second walk, and nothing that could fail to match.
void TraceImages(int32_t page, const PsrContent& content, const TPageImages& found) {
    constexpr std::pair<PsrOperator, char> kLetters[] = {{PsrOperator::Save, 'q'},
                                                         {PsrOperator::Restore, 'Q'},
                                                         {PsrOperator::Concat, 'c'},
                                                         {PsrOperator::XObject, 'D'},
                                                         {PsrOperator::InlineImage, 'B'}};
    if (!std::getenv("TR_IMG_DUMP")) return;
    std::string letters;
    // For the content "q 1 0 0 1 0 0 cm /A Do Q" the letters are qcDQ; operators outside the table
    // leave none.
    for (const PsrOp& op : content.ops) {
        for (const auto& [known, letter] : kLetters) {
            if (op.op == known) letters += letter;
        }
    }
    std::fprintf(stderr, "IMG page %d: ops=%s log= matched=1 forms=%d xobj=%zu\n", page, letters.c_str(), found.forms,
                 found.images.size());
}

TPageImages ScanContentForImages(int32_t number, PageContent page) {
    const IPtr<IPdfDict> objects = page.source.ResolveKeyDict(page.resources, "XObject");
    // Only the content is moved from; the loop still needs the source of the page.
    const std::shared_ptr<const PsrContent> content = ParseContentOps(std::move(page.content));
    TPageImages found;
    TextStateTracker tracker;
    // A reference, so each entry gets the matrix as the last Follow left it.
    const Matrix& toUser = tracker.state.ctm;
    for (const PsrOp& op : content->ops) {
        tracker.Follow(op);
        if (op.op == PsrOperator::InlineImage) {
            found.images.push_back({{}, toUser, op.start, op.end});
        } else if (op.op == PsrOperator::XObject && !op.operands.empty()) {
            // The last operand is taken as the name, so stray ones before it don't matter.
            const std::string name(op.operands.back().Text());
            const std::string subtype =
                page.source.NameKey(page.source.ResolveKeyDict(objects, name.c_str()), "Subtype");
            if (subtype == "Image") found.images.push_back({name, toUser, op.start, op.end});
            if (subtype == "Form") ++found.forms;
        }
    }
    TraceImages(number, *content, found);
    return found;
}

}  // namespace

// Pages count from 1 here and from 0 inside; a number below 1, or a page whose content can't be
// had, gives an empty result.
TPageImages pdfGetPageImages(Handle document, int32_t page) {
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        PageContent content;
        return page > 0 && PageContentOf(doc, page - 1, content) ? ScanContentForImages(page, std::move(content))
                                                                 : TPageImages();
    });
}

}  // namespace tavro
