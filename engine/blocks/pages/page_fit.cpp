/*
 * Works out how far the blanks between the blocks of a page must be cut so that its content ends
 * within its bounds. The constructor of `PageFitter` gathers the blanks and the height in excess,
 * and `Fit` then turns both into one upper limit for blanks. The blocks keep their places here,
 * but pictures in the bands may be scaled down.
 */
#include "engine/blocks/pages/page_fit.h"

#include <algorithm>
#include <cmath>
#include <functional>

namespace tavro {
namespace {

// By how much a block becomes higher.
double GrowthOf(const FlowBlock& block) {
    constexpr double kBorder = 0.5;
    if (const PlacedTable* table = block.Table()) {
        double height = kBorder;
        for (const TableRowBlock& row : table->block.rows) height += row.height;
        return std::max(height - (block.bottom - block.top), 0.0);
    }
    // A single line has no pitch that could make it higher. Ten lines at a pitch of 14 need 9 * 14
    // = 126, so a box 120 high grows by 6.
    if (!block.IsOwnText() || block.Text()->lines < 2) return 0;
    const PlacedParagraph& text = *block.Text();
    const double pitch = text.block.isPitchExact ? text.block.pitch : std::max(text.block.pitch, text.tightest);
    return std::max(static_cast<double>(text.lines - 1) * pitch - (text.bottom - text.top), 0.0);
}

class PageFitter {
  public:
    PageFitter(std::vector<FlowBand>& bands, const PageBounds& room, bool endsThere) : bands_(bands) {
        double first = HUGE_VAL, last = -1;
        for (FlowBand& band : bands) {
            double top = HUGE_VAL, bottom = -1, grown = 0;
            for (FlowColumn& column : band.columns) {
                double own = 0;
                for (const FlowBlock& block : column.blocks) {
                    if (block.Picture() && block.Picture()->isOnPaper) continue;
                    top = std::min(top, block.top);
                    bottom = std::max(bottom, block.bottom);
                    own += GrowthOf(block);
                }
                // Columns stand side by side, so the one that grows most counts: 5 and 12 make 12,
                // not 17.
                grown = std::max(grown, own);
            }
            if (bottom < 0) continue;
            if (last >= 0) rooms_.push_back(top - last);
            first = std::min(first, top);
            last = bottom;
            excess_ += grown;
            if (band.columns.size() > 1) continue;
            AddRoomsBetween(band.columns[0].blocks, endsThere);
        }
        if (last < 0) return;
        rooms_.push_back(first - room.top);
        // With bounds from 50 to 750, a last bottom of 740 and a growth of 25, the excess is 25 +
        // 740 - 50 - 700 = 15.
        excess_ += last - std::min(first, room.top) - (room.bottom - room.top);
    }

    // Returns the height to which higher blanks are to be cut, or `HUGE_VAL` where none need be.
    double Fit(double letters) {
        constexpr double kHair = 2, kWide = 4, kEnough = 0.8;  // the last two of the size of letters
        if (rooms_.empty()) return HUGE_VAL;
        std::ranges::sort(rooms_, std::greater());
        double missing = excess_ + kHair;
        // A wide one, as above the address at the foot of a title page, has enough for letters that are a little higher
        // in another font, and nobody sees it.
        const double more = excess_ + kEnough * letters;
        if (rooms_[0] > std::max(kWide * letters, 2 * more)) missing = more;
        if (missing <= 0) return HUGE_VAL;
        // Texts never touch, even on a page that can't be held.
        constexpr double kMost = 0.7;
        double all = 0;
        for (const double room : rooms_) all += std::max(room, 0.0);
        if (missing > kMost * all) ShrinkPictures(missing - kMost * all);
        missing = std::min(missing, kMost * all);
        // The highest blanks are lowered first, down to the next one, then together. For blanks of
        // 30, 20 and 5 with 16 missing, the first step gives 10, and the other 6 come from two
        // blanks: the limit is 20 - 6 / 2 = 17.
        for (size_t i = 0; i < rooms_.size() && rooms_[i] > 0; ++i) {
            const double next = i + 1 < rooms_.size() ? std::max(rooms_[i + 1], 0.0) : 0;
            const double given = static_cast<double>(i + 1) * (rooms_[i] - next);
            if (given >= missing) return rooms_[i] - missing / static_cast<double>(i + 1);
            missing -= given;
        }
        return HUGE_VAL;  // there is none
    }

  private:
    void AddRoomsBetween(const std::vector<FlowBlock>& blocks, bool endsThere) {
        const FlowBlock* above = nullptr;
        for (const FlowBlock& block : blocks) {
            if (block.IsHung()) continue;
            if (above) {
                const double between = block.top - above->bottom;
                rooms_.push_back(between);
                // What stood beside a picture comes below it.
                if (endsThere && (block.Picture() || above->Picture())) excess_ += std::max(-between, 0.0);
            }
            above = &block;
        }
    }

    // Both sides shrink by one factor, which keeps the proportions. At a total height of 200, 10
    // missing give 0.95, but 50 give 0.9, and the rest stays missing.
    void ShrinkPictures(double missing) {
        constexpr double kLeast = 0.9;
        std::vector<PictureBlock*> pictures;
        double height = 0;
        ForEachBlock(bands_, [&](FlowBlock& block) {
            if (!block.Picture() || block.IsHung()) return;
            pictures.push_back(block.Picture());
            height += pictures.back()->height;
        });
        if (height <= 0) return;
        const double scale = std::max(1 - missing / height, kLeast);
        for (PictureBlock* picture : pictures) {
            picture->width *= scale;
            picture->height *= scale;
        }
    }

    std::vector<FlowBand>& bands_;
    // Negative where blocks overlap; such rooms count as 0 when blanks are shared out.
    std::vector<double> rooms_;
    // Negative while the page has height to spare.
    double excess_ = 0;
};

}  // namespace

double FitIntoPage(std::vector<FlowBand>& bands, const PageBounds& room, double letters, bool endsThere) {
    return PageFitter(bands, room, endsThere).Fit(letters);
}

}  // namespace tavro
