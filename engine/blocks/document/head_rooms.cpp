#include "engine/blocks/document/head_rooms.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>
#include <vector>

namespace tavro {
namespace {

constexpr double kNothing = 1;  // the height of an empty head

double HeightOf(const std::vector<ParagraphBlock>& texts) {
    double height = texts.empty() ? kNothing : 0;
    for (const ParagraphBlock& text : texts) {
        height += text.before + std::max(BoxOfPieces(text.pieces).Height(), text.pitch);
        for (const std::optional<DrawnLine>& line : {text.lineAbove, text.lineBelow})
            height += line ? line->distance + line->thickness : 0;
    }
    return height;
}

// Word processors would send the text down to where the head ends: it begins a little closer to the edge of the paper
// when it is higher there than on the page. A text that reaches beside it has no say.
double LimitDistance(const std::vector<ParagraphBlock>& texts, double distance, double margin) {
    constexpr double kMost = 9;
    const double limit = margin - HeightOf(texts);
    return limit < distance && limit > distance - kMost ? std::max(limit, 0.0) : distance;
}

// How far the first of these heads or feet is from the edge of the paper. None may reach into a page's text for
// another's sake.
double DistanceOf(const std::vector<std::pair<const std::vector<ParagraphBlock>*, double>>& texts, double margin) {
    constexpr double kUsual = 36, kNarrow = 0.5;  // of the margin
    double distance = HUGE_VAL;
    for (const auto& [text, own] : texts) {
        if (!text->empty() && own > 0) distance = std::min(distance, own);
    }
    if (distance == HUGE_VAL) return std::min(kUsual, kNarrow * margin);
    return std::min(distance, std::max(margin - kNothing, 0.0));
}

void SetRooms(SectionHeads& heads, bool areEvenOthers, const DocumentMeasures& measures) {
    constexpr double kHair = 2;
    std::vector<std::pair<RunningText*, const PageBounds*>> all;
    const auto add = [&](RunningText& running, PageKind kind) {
        const PageKind own = running.foot.empty() ? PageKind::Footless : kind;
        all.emplace_back(&running, &measures.bounds[static_cast<size_t>(own)]);
    };
    add(heads.usual, PageKind::Usual);
    if (areEvenOthers) add(heads.onEven, PageKind::Even);
    if (heads.isFirstOther) add(heads.onFirst, PageKind::First);
    std::vector<std::pair<const std::vector<ParagraphBlock>*, double>> tops, bottoms;
    for (const auto& [running, room] : all) {
        running->headTop = LimitDistance(running->head, running->headTop, std::max(room->top, measures.top));
        const double below = std::max(measures.bottom, room->bottom);
        running->footBottom = LimitDistance(running->foot, running->footBottom, measures.height - below);
        tops.emplace_back(&running->head, running->headTop);
        bottoms.emplace_back(&running->foot, running->footBottom);
    }
    const double top = measures.top, bottom = std::max(measures.height - measures.bottom, 0.0);
    heads.headTop = DistanceOf(tops, top);
    heads.footBottom = DistanceOf(bottoms, bottom);
    for (const auto& [running, room] : all) {
        if (!running->head.empty()) running->head[0].before += std::max(running->headTop - heads.headTop, 0.0);
        if (!running->foot.empty()) running->belowFoot = std::max(running->footBottom - heads.footBottom, 0.0);
        if (room->top > top + kHair)
            running->belowHead = std::max(room->top - heads.headTop - HeightOf(running->head), 0.0);
        const double below = room->bottom > 0 ? measures.height - room->bottom : 0;
        if (below <= bottom + kHair) continue;
        const double above = std::max(below - heads.footBottom - running->belowFoot - HeightOf(running->foot), 0.0);
        (running->foot.empty() ? running->belowFoot : running->foot[0].before) += above;
    }
}

}  // namespace

double SetHeadRooms(HeadsOfPages& heads, const DocumentMeasures& measures) {
    for (HeadsOfPages::Part& part : heads.parts) SetRooms(part.heads, heads.areEvenOthers, measures);
    if (heads.parts.empty()) return 0;
    const SectionHeads& first = heads.parts[0].heads;
    const RunningText& running = first.isFirstOther ? first.onFirst : first.usual;
    return running.foot.empty() ? 0 : first.footBottom + running.belowFoot + HeightOf(running.foot);
}

}  // namespace tavro
