#include "app/annotwriters/text/page_lines.h"

#include "app/annotwriters/geometry/plane.h"
#include "app/rendering/page_text.h"

namespace rireriredor::tools {

std::vector<PdfRect> FindTextInTextShape(const AnnotPage& page, const Created& shape, const std::u16string& text) {
    std::vector<PdfRect> matches;
    if (!IsTextKind(shape.kind) || text.empty()) return matches;
    for (const TextPiece& match : PageText(page.document, page.number).FindAll(text, false)) {
        for (const SelectionRect& line : match.lines) {
            const PdfRect box = page.fromUser.Apply(line.Box());
            if (shape.Box().Contains(ToShapeFrame(shape, CentreOf(box)))) matches.push_back(box);
        }
    }
    return matches;
}

}  // namespace rireriredor::tools
