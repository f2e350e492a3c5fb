#include "engine/blocks/word_processors/head_rooms.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>
#include <vector>

#include "engine/blocks/paragraphs/line_boxes.h"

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

void SetRooms(SectionHeads& heads, bool areEvenOthers, const DocumentSection& section) {
    constexpr double kHair = 2;
    std::vector<RunningText*> all{&heads.usual};
    if (areEvenOthers) all.push_back(&heads.onEven);
    if (heads.isFirstOther) all.push_back(&heads.onFirst);
    std::vector<std::pair<const std::vector<ParagraphBlock>*, double>> tops, bottoms;
    for (RunningText* running : all) {
        running->headTop = LimitDistance(running->head, running->headTop, std::max(running->textTop, section.top));
        running->footBottom =
            LimitDistance(running->foot, running->footBottom, std::min(running->textBottom, section.bottom));
        tops.emplace_back(&running->head, running->headTop);
        bottoms.emplace_back(&running->foot, running->footBottom);
    }
    heads.headTop = DistanceOf(tops, section.top);
    heads.footBottom = DistanceOf(bottoms, section.bottom);
    for (RunningText* running : all) {
        if (!running->head.empty()) running->head[0].before += std::max(running->headTop - heads.headTop, 0.0);
        if (!running->foot.empty()) running->belowFoot = std::max(running->footBottom - heads.footBottom, 0.0);
        if (running->textTop > section.top + kHair)
            running->belowHead = std::max(running->textTop - heads.headTop - HeightOf(running->head), 0.0);
        if (running->textBottom <= section.bottom + kHair) continue;
        const double above =
            std::max(running->textBottom - heads.footBottom - running->belowFoot - HeightOf(running->foot), 0.0);
        (running->foot.empty() ? running->belowFoot : running->foot[0].before) += above;
    }
}

}  // namespace

void SetHeadRooms(DocumentBlocks& document) {
    for (DocumentSection& section : document.sections) {
        if (section.heads) SetRooms(*section.heads, document.areEvenOthers, section);
    }
}

double HeightOfFirstFoot(const DocumentSection& section) {
    if (!section.heads) return 0;
    const RunningText& running = section.heads->isFirstOther ? section.heads->onFirst : section.heads->usual;
    return running.foot.empty() ? 0 : section.heads->footBottom + running.belowFoot + HeightOf(running.foot);
}

}  // namespace tavro
