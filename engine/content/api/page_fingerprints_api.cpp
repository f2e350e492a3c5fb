/*
 * Hashes what a page draws, so that pages can be compared by short values instead of by their
 * contents. DrawnParts reads the page in its constructor, going down into forms, and gathers
 * hashes of the contents and of the pictures; Fingerprint then joins them. The order of drawing
 * counts, since each hash is appended to those before it.
 */
#include "engine/api/page_fingerprints.h"

#include <cmath>
#include <set>
#include <utility>

#include "engine/content/operators/cached_values.h"
#include "engine/content/operators/text_state.h"
#include "engine/document/api/api_frame.h"
#include "engine/document/pages/page_content.h"
#include "platform/base/hash.h"

namespace tavro {
namespace {

// Reads what a page draws, with all that its forms draw.
class DrawnParts {
  public:
    explicit DrawnParts(PageContent page) : source_(page.source), sheet_(page.geometry.VisibleBox()) {
        Read(std::move(page.content), page.resources, {}, 0);
    }

    TPageFingerprint Fingerprint() const {
        constexpr double kMostOfThePage = 0.5;
        TPageFingerprint result;
        // The operators name a picture only by its resource name, so its own bytes are hashed too;
        // without them, pages that differ only in a picture would look the same.
        if (!operations_.empty()) result.content = base::HashText(operations_ + pictures_);
        // Areas are added up as drawn, overlaps included. A sheet of 600 by 800 has 480000, so
        // pictures need 240000: one drawn at 600 by 500 has 300000 and sets this hash.
        if (pictureArea_ >= kMostOfThePage * sheet_.Width() * sheet_.Height() && !pictures_.empty())
            result.pictures = base::HashText(pictures_);
        return result;
    }

  private:
    void Read(std::string text, const IPtr<IPdfDict>& resources, const Matrix& toPage, size_t depth) {
        // For blank text the search gives npos, and npos + 1 wraps to 0, which leaves nothing.
        text.resize(text.find_last_not_of(" \r\n\t") + 1);  // a copied content ends with a line feed more
        if (text.empty()) return;
        operations_ += base::HashText(text);
        const IPtr<IPdfDict> objects = source_.ResolveKeyDict(resources, "XObject");
        const std::shared_ptr<const PsrContent> content = ParseContentOps(std::move(text));
        TextGState start;
        start.ctm = toPage;
        TextStateTracker tracker(start);
        for (const PsrOp& op : content->ops) {
            tracker.Follow(op);
            if (op.op == PsrOperator::InlineImage) AddPicture(content->Source(op), tracker.state.ctm);
            if (op.op != PsrOperator::XObject || !objects) continue;
            const IPtr<IPdfObj> object = objects->Get(std::string(OperandText(op, 0)));
            const IPtr<IPdfStreamObj> stream = AsStream(source_.Resolve(object));
            // Marked before it is read, so a form that draws itself ends here, and a picture drawn
            // twice adds its area once.
            if (!stream || !seen_.insert(RefObjNum(object)).second) continue;
            if (source_.NameKey(stream, "Subtype") == "Image") {
                AddPicture(StreamBytes(stream).View(), tracker.state.ctm);
            } else if (depth < kMaxFormDepth) {
                const IPtr<IPdfDict> own = source_.ResolveKeyDict(stream, "Resources");
                Read(source_.GetDecodedStream(stream), own ? own : resources,
                     ReadMatrix(source_, stream) * tracker.state.ctm, depth + 1);
            }
        }
    }

    void AddPicture(std::string_view bytes, const Matrix& toPage) {
        pictures_ += base::HashText(bytes);
        // A picture fills the unit square, so the determinant is the area it covers on the page.
        pictureArea_ += std::abs(toPage.Determinant());
    }

    ObjectSource source_;
    Rect sheet_;
    std::set<int32_t> seen_;  // a form can be drawn any number of times
    std::string operations_, pictures_;
    double pictureArea_ = 0;
};

}  // namespace

TPageFingerprint pdfGetPageFingerprint(Handle document, int32_t page) {
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        PageContent content;
        return page > 0 && PageContentOf(doc, page - 1, content) ? DrawnParts(std::move(content)).Fingerprint()
                                                                 : TPageFingerprint();
    });
}

}  // namespace tavro
