#include "engine/blocks/paragraphs/paragraph_ends.h"

#include <cmath>

namespace tavro {

// No single sign is sure: a last line may be full, a title has no full stop, a quotation has other distances. The
// weights were fitted to papers whose authors' files tell where the paragraphs end.
bool EndsParagraph(const LineEnd& line, const LineStart& next, const LinePlace& place) {
    constexpr double kLittle = 0.05, kHalf = 0.6, kSome = 1.5, kMuch = 5;  // of the size of letters
    const double size = next.size;
    const struct {
        bool isThere;
        double weight;
    } signs[] = {
        {line.room - next.need > (line.isWrapped ? 1 : kLittle) * size, 3.2},  // the next word would have fitted
        {!next.isIdeograph && line.room - next.need > size, 1.2},              // even if it is a little wider
        {line.room - next.need > kMuch * size, 2.3},                           // and others behind it
        {line.roomAmongLines - next.need > kSome * size, 1.9},                 // as the lines around show
        {line.isShort, 1.8},
        {line.isSentenceEnd, 2.1},
        {line.isAboveAddress && line.room > kMuch * size, 3.8},  // too long to tell whether it would have fitted
        {line.isFilled, 5.5},
        {line.isOfProgram && !line.isWrapped && line.room > size, 2.0},  // whatever comes next: names may be long
        {line.isStatement || next.isStatement, 2.4},
        {line.isOfProgram != next.isOfProgram, 2.0},
        {line.isOpen, -2.2},
        {line.isEnded, 5.5},
        {line.isWrapped && line.room - next.need < size, -1.5},
        {line.isBold != next.isBold, 1.3},
        {line.isBold && !next.isBold && !next.isSmallLetter && !next.isIdeograph, 1.5},  // a heading
        {next.isBoldAlone && !next.isSmallLetter && !next.isIdeograph, 2.6},             // likewise
        {std::abs(line.size - next.size) > 0.05 * size && !place.hasBothSizes, 4.2},
        {next.isSmallLetter && !next.isOfProgram, -1.6},
        {next.isSmallLetter && next.isSmallUsual, 1.3},
        {next.isLabelled, 1.3},
        {next.isIdeograph, -0.5},
        {next.isIdeograph && line.isAmongShort && line.room > kHalf * size, 4.5},  // one more would mostly have fitted
        {next.isMark && (next.isSureMark || !place.isBelowIndented), 1.7},
        {next.isSureMark, 1.5},
        {place.isFarther || place.hasRoomBetween, 2.8},
        {place.isApart, 4.0},
        {place.beginsAlike, 1.4},
        {place.beginsAlike && next.isOfProgram, 1.4},
        {place.areLabelled, 2.8},
        {place.isAsFar, -1.1},
        {place.isIndented, 2.3},
        {place.isHanging, 0.9},
        {place.isOutdented && !line.isOfProgram, 1.4},
        {place.isAtFirstIndent, 4.0},
        {place.isBehindIndent, -1.0},
        {place.isInEnumeration, 3.5},
        {place.isTaggedAsOne, -2.2},
        // Full lines may be stretched so much.
        {place.haveBothTabs && (std::abs(line.room) > kHalf * size || (place.hasRoomInColumn && !next.isSmallLetter)),
         4.0},
    };
    double sum = -2.6;  // most lines are followed by their paragraph's next one
    for (const auto& [isThere, weight] : signs) sum += isThere ? weight : 0;
    return sum > 0;
}

}  // namespace tavro
