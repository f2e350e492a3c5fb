#include "engine/blocks/pages/hung_blocks.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>
#include <utility>

#include "engine/blocks/pages/picture_places.h"

namespace tavro {

void HangGround(const PageSheet& sheet, int32_t index, std::vector<FlowBand>& bands) {
    const SheetGround& ground = sheet.grounds[static_cast<size_t>(index)];
    BlockGround hung{sheet.page,
                     index,
                     ground.watermark,
                     ground.frame,
                     ground.box.Width(),
                     ground.box.Height(),
                     ground.box.x0,
                     ground.box.y0,
                     ground.isPage || ground.isDrawnMark || !ground.IsPicture()};
    if (hung.isOnPaper && sheet.isMirrored) {
        hung.start = sheet.width - ground.box.x1;
        hung.watermark.angle = 180 - hung.watermark.angle;
    }
    ParagraphBlock* target = nullptr;
    double nearest = HUGE_VAL;
    size_t count = 0;
    for (FlowBand& band : bands) {
        for (FlowColumn& column : band.columns) {
            for (FlowBlock& block : column.blocks) {
                if (!block.IsOwnText()) continue;
                const double aside =
                    std::max({0.0, column.sides.left - ground.box.x1, ground.box.x0 - column.sides.right});
                const double distance = std::max({0.0, block.top - ground.box.y1, ground.box.y0 - block.bottom});
                const double own = hung.isOnPaper ? (count++ == 1 ? 0 : 1) : aside + distance;
                if (own >= nearest) continue;
                nearest = own;
                target = &block.Text()->block;
                if (hung.isOnPaper) continue;
                hung.start = ground.box.x0 - column.sides.left;
                hung.offset = ground.box.y0 - block.top;
            }
        }
    }
    if (!target && !hung.watermark.text.empty() && !bands.empty()) {
        // Below tables and pictures a line that nobody sees holds it.
        FlowColumn& column = bands.back().columns.back();
        FlowBlock& line = column.blocks.emplace_back();
        line.top = line.bottom = column.blocks.size() > 1 ? (&line - 1)->bottom : 0;
        line.Text()->lines = 1;
        target = &line.Text()->block;
        target->pitch = 1;
        target->isPitchExact = true;
    }
    if (target) target->grounds.push_back(std::move(hung));
}

void HangBeside(FlowBlock block, FlowColumn& column, double pageTop) {
    PictureBlock& picture = *block.Picture();
    if (picture.isOnPaper) {
        // On the nearest text. A first one of several lines may go on from the page before.
        const auto distanceTo = [&](const FlowBlock& other) {
            constexpr double kFar = 1e5;
            const bool mayGoOn = &other == &column.blocks.front() && other.Text() && other.Text()->lines > 1;
            return other.Text() ? std::abs(other.top - block.top) + (mayGoOn ? kFar : 0) : HUGE_VAL;
        };
        auto text = std::ranges::min_element(column.blocks, {}, distanceTo);
        // Among tables it hangs behind the first one: the last may end on the next page.
        if (text != column.blocks.end() && !text->Text()) text = column.blocks.begin() + 1;
        block.bottom = block.top =
            text == column.blocks.begin() ? std::max(block.top, pageTop) : std::prev(text)->bottom;
        column.blocks.insert(text, std::move(block));
        return;
    }
    constexpr double kLeast = 0.5;  // of the size of letters: the line above may reach down to it
    // Another picture may stand beside it, too.
    auto place = std::ranges::find_if(column.blocks, [&](const FlowBlock& other) {
        return !other.Table() && !other.IsHung() &&
               other.bottom > block.top + kLeast * (other.Text() ? other.Text()->size : 0);
    });
    if (place == column.blocks.end()) return column.blocks.push_back(std::move(block));
    // It counts from where the text above ends: the room between is that paragraph's.
    // Above the first text it may reach into the margin.
    const bool isFirst = place == column.blocks.begin();
    const double top = isFirst ? std::max(std::min(place->top, block.top), pageTop) : std::prev(place)->bottom;
    picture.start -= column.sides.left;
    picture.offset = isFirst ? block.top - top : std::max(block.top - top, 0.0);
    block.bottom = block.top = top;
    column.blocks.insert(place, std::move(block));
}

void HangOnPaper(std::vector<FlowBlock> hung, double y, std::vector<FlowBand>& bands) {
    FlowPlace place = NearestPlace(bands, [&](const FlowColumn& column, size_t i, bool isFirst) {
        constexpr double kFar = 1e5;
        const FlowBlock& block = column.blocks[i];
        return std::abs(block.top - y) + (isFirst ? kFar : 0) + (block.IsOwnText() ? 0 : 2 * kFar);
    });
    if (!place.blocks) {
        if (bands.empty()) bands.emplace_back().columns.emplace_back();
        place.blocks = &bands.back().columns.back().blocks;
    }
    const double top = place.Top();
    for (FlowBlock& block : hung) block.top = block.bottom = top;
    place.blocks->insert(place.blocks->begin() + static_cast<ptrdiff_t>(place.index),
                         std::make_move_iterator(hung.begin()), std::make_move_iterator(hung.end()));
}

void HangAcross(const PageSheet& sheet, const DocumentMeasures& measures, std::vector<FlowBand>& bands) {
    if (bands.size() < 2) return;
    for (const bool isAtFoot : {true, false}) {
        const auto band = isAtFoot ? std::prev(bands.end()) : bands.begin();
        const auto beside = isAtFoot ? std::prev(band) : std::next(band);
        const auto isEmpty = [](const FlowColumn& column) { return column.blocks.empty(); };
        if (beside->columns.size() < 2 || std::ranges::any_of(beside->columns, isEmpty) || band->columns.size() != 1 ||
            !band->columns[0].notes.empty() || band->columns[0].blocks.size() != 1)
            continue;
        FlowBlock& figure = band->columns[0].blocks[0];
        if (!figure.Picture() || figure.IsHung()) continue;
        // It hangs on a text that is on this page also when the lines are a little longer or shorter.
        std::vector<FlowBlock>& blocks = beside->columns[0].blocks;
        const auto text = std::find_if(blocks.rbegin(), blocks.rend(), std::mem_fn(&FlowBlock::IsOwnText));
        if (text == blocks.rend() || std::next(text) == blocks.rend()) continue;
        PictureBlock& picture = *figure.Picture();
        PutOnPaper(sheet, picture);
        picture.isAcross = true;
        picture.align = ParagraphBlock::Align::Start;
        if (isAtFoot) {
            // Notes come below it.
            const double notes = std::ranges::max(beside->columns, {}, &FlowColumn::notesHeight).notesHeight;
            picture.offset = std::min(picture.offset, measures.bottom - notes - picture.height);
            for (FlowColumn& column : beside->columns)
                column.notesHeight += std::max(figure.bottom - column.blocks.back().bottom - notes, 0.0);
        }
        figure.top = figure.bottom = std::next(text)->bottom;
        blocks.insert(std::prev(text.base()), std::move(figure));
        bands.erase(band);
        return;
    }
}

void HangNote(PlacedParagraph note, std::vector<FlowBand>& bands) {
    FlowBlock block = TextBlockOf(std::move(note));
    std::vector<FlowBlock>* blocks = nullptr;
    for (FlowBand& band : bands) {
        for (FlowColumn& column : band.columns) {
            if (!blocks || (!column.blocks.empty() && column.blocks.front().top < block.top)) blocks = &column.blocks;
        }
    }
    if (!blocks) blocks = &bands.emplace_back(FlowBand{{FlowColumn{}}}).columns[0].blocks;
    const auto isText = std::mem_fn(&FlowBlock::IsOwnText);
    const auto last = std::find_if(blocks->rbegin(), blocks->rend(), isText);
    if (last == blocks->rend()) return blocks->push_back(std::move(block));
    const auto end = std::prev(last.base());
    auto place = std::find_if(blocks->begin(), end,
                              [&](const FlowBlock& other) { return isText(other) && other.bottom > block.top; });
    if (place == blocks->begin() && place != end) place = std::find_if(std::next(place), end, isText);
    while (IsWithinFrame(*blocks, static_cast<size_t>(place - blocks->begin()))) --place;
    // The room above that text is its own, as with pictures.
    const double top = place == blocks->begin() ? place->top : std::prev(place)->bottom;
    block.Text()->block.margin->offset = block.top - top;
    block.top = block.bottom = top;
    blocks->insert(place, std::move(block));
}

}  // namespace tavro
