/*
 * Works out how much room a line takes above and below its baseline, from the fonts of its
 * letters. BoxOfFamily gives the room for letters of size 1, measured once per family and kept.
 * BoxOfLine and BoxOfPieces scale that by the size of the letters and merge the results with
 * Include. The tight boxes need no font: they split a given distance by a fixed share.
 */
#include "engine/blocks/paragraphs/line_boxes.h"

#include <algorithm>
#include <map>
#include <memory>
#include <mutex>

#include "platform/base/system_fonts.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

constexpr double kTightBelow = 0.2;  // of the height

LineBox MeasureFamily(const std::u16string& family) {
    constexpr LineBox kUsual{0.93, 0.22};
    const std::optional<base::FontFile> file = base::FindSystemFont(base::EncodeUtf8(family), false, false);
    const std::shared_ptr<base::FontFace> face = file ? base::FontFace::Open(*file) : nullptr;
    // Without a usable font the division below has nothing to go by, so a height of 1.15 is taken.
    if (!face || face->LineHeight() <= 0) return kUsual;
    const double below = -face->Descent();
    return {(face->LineHeight() - below) / face->UnitsPerEm(), below / face->UnitsPerEm()};
}

}  // namespace

// Each side grows by itself, so the result may be higher than both: 8 and 2 with 5 and 4 give 8
// and 4.
void LineBox::Include(const LineBox& other) {
    above = std::max(above, other.above);
    below = std::max(below, other.below);
}

const LineBox& BoxOfFamily(const std::u16string& family) {
    static std::mutex lock;
    static std::map<std::u16string, LineBox> known;
    std::lock_guard guard(lock);
    const auto [place, isNew] = known.try_emplace(family);
    // Measured under the lock, so that no other thread finds the entry still empty. Entries of a
    // map stay in place, which keeps the returned reference valid when others are added.
    if (isNew) place->second = MeasureFamily(family);
    return place->second;
}

LineBox BoxOfLine(const PageSheet& sheet, const SheetLine& line) {
    LineBox box;
    const BlockLook* last = nullptr;
    for (const uint32_t word : line.words) {
        const BlockLook& look = LookOfWord(sheet, word);
        if (&look == last || sheet.words[word].picture >= 0) continue;
        last = &look;
        if (look.isRaised || look.isLowered) continue;
        const LineBox& own = BoxOfFamily(look.font);
        box.Include({look.size * own.above, look.size * own.below});
    }
    // Nothing was included if the line has only pictures and raised or lowered letters.
    if (box.Height() > 0) return box;
    const LineBox& usual = BoxOfFamily(u"Times New Roman");
    return {line.size * usual.above, line.size * usual.below};
}

LineBox BoxOfPieces(const std::vector<BlockPiece>& pieces) {
    LineBox box;
    for (const BlockPiece& piece : pieces) {
        const LineBox& own = BoxOfFamily(piece.look.font);
        if (!piece.look.isRaised && !piece.look.isLowered)
            box.Include({piece.look.size * own.above, piece.look.size * own.below});
        box.Include({piece.picture.height - piece.picture.below, piece.picture.below});
    }
    return box;
}

LineBox BoxOfTightLine(double pitch) {
    return {(1 - kTightBelow) * pitch, kTightBelow * pitch};
}
// The inverse of the above: 8 above the baseline means a pitch of 10, and so 2 below.
LineBox BoxOfTightLineAbove(double above) {
    return BoxOfTightLine(above / (1 - kTightBelow));
}

}  // namespace tavro
