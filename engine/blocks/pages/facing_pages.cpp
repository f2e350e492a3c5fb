/*
 * Finds out whether the text column of even pages stands at another place than that of odd ones,
 * and moves the even sheets back if so. The column of a page lies between the outermost line ends
 * that enough of its lines share, and the usual column of each side gives the shift. FaceMargins
 * changes the sheets and their flags in place and returns that shift; MoveOnPaper moves finished
 * blocks by a distance that its caller gives.
 */
#include "engine/blocks/pages/facing_pages.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "engine/blocks/sheet/sheet_places.h"

namespace tavro {
namespace {

// The outermost place that many lines share; `sign` is -1 for that at the left.
std::optional<double> SharedEnd(const std::vector<SheetLine>& lines, double SheetLine::*end, double sign) {
    constexpr size_t kLeast = 3, kShare = 6;
    std::optional<double> shared;
    for (const SheetLine& line : lines) {
        const auto same = std::ranges::count_if(
            lines, [&](const SheetLine& other) { return std::abs(other.*end - line.*end) < kAtOnePlace / 2; });
        const bool isCommon = static_cast<size_t>(same) >= std::max(kLeast, lines.size() / kShare);
        // With a `sign` of -1 the product is positive for an end further left, so one comparison
        // serves both sides.
        if (isCommon && (!shared || sign * (line.*end - *shared) > 0)) shared = line.*end;
    }
    return shared;
}

std::optional<Span> ColumnOf(const PageSheet& sheet) {
    if (sheet.look != PageSheet::Look::Text || sheet.isMirrored) return {};
    const std::optional<double> left = SharedEnd(sheet.lines, &SheetLine::left, -1);
    const std::optional<double> right = SharedEnd(sheet.lines, &SheetLine::right, 1);
    if (!left || !right) return {};
    return Span{*left, *right};
}

double FindShiftOfEvenPages(const std::vector<PageSheet>& sheets, const std::vector<bool>& areEven) {
    constexpr size_t kMost = 200, kLeast = 2;  // pages, and those of each side
    constexpr double kLeastShift = 3, kEvenMargins = 0.06;
    std::array<std::vector<Span>, 2> columns;
    for (size_t i = 0; i < std::min(sheets.size(), kMost); ++i) {
        if (!IsSamePaper(sheets[i], sheets[0])) continue;
        if (const std::optional<Span> column = ColumnOf(sheets[i])) columns[areEven[i]].push_back(*column);
    }
    if (std::min(columns[0].size(), columns[1].size()) < kLeast) return 0;
    std::array<Span, 2> usual;
    for (const size_t side : {0u, 1u}) {
        usual[side] = MiddleSides(columns[side]);
        const auto alike = std::ranges::count_if(columns[side], [&](const Span& column) {
            return AreAtOnePlace(column.left, usual[side].left) || AreAtOnePlace(column.right, usual[side].right);
        });
        // One matching edge is enough for a column, but two thirds of them must match: of 10
        // columns 7 do (21 against 20), 6 don't.
        if (3 * static_cast<size_t>(alike) < 2 * columns[side].size()) return 0;
    }
    // Side 1 is that of the even pages. On paper 600 wide, odd columns from 90 to 540 and even
    // ones from 60 to 510 give -30: the even left margin equals the odd right one, and both edges
    // moved alike.
    const double shift = usual[1].left - usual[0].left;
    const bool areMirrored =
        std::abs(usual[1].left - (sheets[0].width - usual[0].right)) < kEvenMargins * sheets[0].width;
    const bool areAsWide = std::abs(usual[1].right - usual[0].right - shift) < 2 * kAtOnePlace;
    return std::abs(shift) > kLeastShift && areMirrored && areAsWide ? shift : 0;
}

// Moves a sheet to the right.
void MoveSheet(PageSheet& sheet, double distance) {
    const auto moveSides = [&](auto& left, auto& right) {
        left += static_cast<std::remove_reference_t<decltype(left)>>(distance);
        right += static_cast<std::remove_reference_t<decltype(right)>>(distance);
    };
    // Empty boxes keep their coordinates; words, lines and rules are moved without this test.
    const auto move = [&](Rect& box) {
        if (!box.IsEmpty()) moveSides(box.x0, box.x1);
    };
    for (SheetWord& word : sheet.words) moveSides(word.left, word.right);
    for (SheetLine& line : sheet.lines) moveSides(line.left, line.right);
    for (Rect& rule : sheet.rules) moveSides(rule.x0, rule.x1);
    for (SheetArea& rule : sheet.coloredRules) move(rule.box);
    for (SheetArea& area : sheet.areas) move(area.box);
    for (SheetPicture& picture : sheet.pictures) move(picture.box);
    for (SheetCells& cells : sheet.pictureRows) {
        for (double& x : cells.xs) x += distance;
    }
    for (SheetGround& ground : sheet.grounds) move(ground.box);
}

}  // namespace

double FaceMargins(std::vector<PageSheet>& sheets, std::vector<bool>& areEven) {
    const double shift = FindShiftOfEvenPages(sheets, areEven);
    for (size_t page = 0; page < sheets.size() && shift != 0; ++page) {
        // Cleared before the next line reads it, so that a picture page stays where it is. After a
        // shift the flags tell which sheets were moved.
        if (sheets[page].look != PageSheet::Look::Text) areEven[page] = false;
        if (areEven[page]) MoveSheet(sheets[page], -shift);
    }
    return shift;
}

void MoveOnPaper(std::vector<FlowBand>& bands, double distance) {
    ForEachBlock(bands, [&](FlowBlock& block) {
        // HangBeside makes the start of a picture that isn't on paper relative to its column, so
        // it needs no move here.
        if (PictureBlock* picture = block.Picture(); picture && picture->isOnPaper) picture->start += distance;
        PlacedParagraph* text = block.Text();
        if (!text) return;
        if (text->block.margin) text->block.margin->start += distance;
        for (BlockGround& ground : text->block.grounds) {
            if (ground.isOnPaper) ground.start += distance;
        }
    });
}

}  // namespace tavro
