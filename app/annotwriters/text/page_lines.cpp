#include "app/annotwriters/text/page_lines.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "app/annotwriters/geometry/plane.h"
#include "app/rendering/page_text.h"
#include "engine/api/text.h"

namespace rireriredor::tools {
namespace {

constexpr PdfRect kWholeLine{0, 0, 1, 1};

// A matrix for each line of text, from the unit square (x along the text) to the line in page space.
std::vector<tavro::Matrix> LinesOf(const AnnotPage& page) {
    std::vector<tavro::Matrix> lines;
    for (const tavro::TTextQuad& quad : PageText(page.document, page.number).LineQuads()) {
        const std::vector<PdfPt> p = page.FromUser(quad.points);
        const PdfPt topLeft = p[0], bottomRight = p[2], origin = p[3];
        const tavro::Matrix line{bottomRight.x - origin.x,
                                 bottomRight.y - origin.y,
                                 topLeft.x - origin.x,
                                 topLeft.y - origin.y,
                                 origin.x,
                                 origin.y};
        if (line.IsInvertible()) lines.push_back(line);
    }
    return lines;
}

TextQuad PieceOf(const tavro::Matrix& line, const PdfRect& piece) {
    TextQuad quad = QuadOfBox(piece);
    for (PdfPt& corner : quad) corner = line.Apply(corner);
    return quad;
}

bool RunsAlongAnAxis(const tavro::Matrix& line) {
    return std::min(std::abs(line.a), std::abs(line.b)) < 0.01 * std::hypot(line.a, line.b);
}

}  // namespace

std::vector<TextQuad> TextQuadsOfBoxes(const AnnotPage& page, std::span<const PdfRect> boxes) {
    const std::vector<tavro::Matrix> lines = LinesOf(page);
    std::vector<TextQuad> pieces;
    for (const PdfRect& box : boxes) {
        const auto line = std::ranges::find_if(lines, [&](const tavro::Matrix& each) {
            return kWholeLine.Contains(each.Inverted().Apply(CentreOf(box)));
        });
        if (line == lines.end()) {
            pieces.push_back(QuadOfBox(box));
            continue;
        }
        // The box around slanted text is larger than the text.
        const PdfRect piece = line->Inverted().Apply(box);
        pieces.push_back(PieceOf(*line, RunsAlongAnAxis(*line) ? piece : piece.Intersected(kWholeLine)));
    }
    return pieces;
}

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
