/*
 * Gets text and its places from one page through a text context of the engine. The constructor
 * makes the context and loads the page; unless both work, loaded_ stays false and Between and
 * FindAll return nothing. Either way of asking fills an engine record, which PieceOf copies into a
 * TextPiece.
 */
#include "app/shell/page_text.h"

#include <algorithm>

namespace rireriredor {
namespace {

constexpr size_t kMatchesOnPage = 4000;

tavro::PsrFindResult NewResult() {
    tavro::PsrFindResult result{};
    result.recordSize = sizeof result;
    return result;
}

// The points may come in any order or at a slant, so the box spans the least and greatest x (even
// places) and y (odd places).
PageSpaceRect BoxAround(const tavro::TTextQuad& quad, int32_t page) {
    const float* p = quad.points;
    const auto [left, right] = std::minmax({p[0], p[2], p[4], p[6]});
    const auto [bottom, top] = std::minmax({p[1], p[3], p[5], p[7]});
    return {page, left, bottom, right, top};
}

}  // namespace

PageText::PageText(tavro::Handle document, int32_t page)
    : document_(document), context_(tavro::pdfCreatePSRContext(document, 0, 0)), page_(page) {
    tavro::PsrCommandList unused{};
    loaded_ = context_ &&
              tavro::pdfPSRLoadPage(document, context_, 0, nullptr, page, tavro::kPsrLoadNoPathBounds, 0, &unused);
}

PageText::~PageText() {
    tavro::pdfDeletePSRContext(&context_);
}

TextPiece PageText::PieceOf(const tavro::PsrFindResult& match) const {
    TextPiece piece;
    if (match.matchText) piece.text.assign(match.matchText, static_cast<size_t>(match.matchLength));
    tavro::TTextQuad quad;
    // Lines are asked for by number until the engine has no more.
    for (int32_t line = 0; tavro::pdfPSRMatchLineQuad(&match, line, &quad); ++line) {
        piece.lines.push_back(BoxAround(quad, page_));
    }
    return piece;
}

TextPiece PageText::Between(const float* from, const float* to) const {
    tavro::PsrFindResult match = NewResult();
    return loaded_ && tavro::pdfPSRSelectText(context_, from, to, &match) ? PieceOf(match) : TextPiece();
}

std::vector<TextPiece> PageText::FindAll(const std::u16string& text, bool matchCase) const {
    std::vector<TextPiece> pieces;
    tavro::PsrFindResult match = NewResult();
    const tavro::PsrFindResult* previous = nullptr;
    // The first search has no previous match and starts afresh; each later one goes on from the
    // last. `previous` points to the same record that is filled again, so the piece must be copied
    // before the next call. The limit bounds the work on a page full of matches.
    while (loaded_ && pieces.size() < kMatchesOnPage &&
           tavro::pdfPSRFindText(document_, context_, 0, matchCase ? 0 : tavro::kFindIgnoreCase, previous, text.data(),
                                 static_cast<int32_t>(text.size()), &match)) {
        pieces.push_back(PieceOf(match));
        previous = &match;
    }
    return pieces;
}

}  // namespace rireriredor
