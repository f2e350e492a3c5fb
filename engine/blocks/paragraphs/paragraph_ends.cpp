/*
 * Decides whether a paragraph ends between two lines by adding up weighted signs. SignsOfEnd turns
 * what is known of the line, the next one and their places into named signs, and EndsParagraph
 * sums the weights of those that are there. Positive weights speak for an end, negative ones for
 * going on, so hardly any sign decides alone.
 */
#include "engine/blocks/paragraphs/paragraph_ends.h"

#include <cmath>

namespace tavro {

// Signs overlap on purpose of the sum: for letters of size 10, a room of 60 and a need of 5 leave
// 55, which brings 3.2, 1.2 and, being over 50, 2.3 as well. A blank behind the line raises the
// first threshold from 0.5 to 10.
EndSigns SignsOfEnd(const LineEnd& line, const LineStart& next, const LinePlace& place) {
    constexpr double kLittle = 0.05, kHalf = 0.6, kSome = 1.5, kMuch = 5;  // of the size of letters
    // Distances are measured by the letters of the next line, as its first word is what would have
    // had to fit.
    const double size = next.size;
    return {{
        {"room for the next word", 3.2, line.room - next.need > (line.isWrapped ? 1 : kLittle) * size},
        {"more room than that", 1.2, !next.isIdeograph && line.room - next.need > size},
        {"room for several words", 2.3, line.room - next.need > kMuch * size},
        {"shorter than lines around", 1.9, line.roomAmongLines - next.need > kSome * size},
        {"short among even lines", 1.8, line.isShort},
        {"end of a sentence", 2.1, line.isSentenceEnd},
        // Those are too long to tell whether they would have fitted.
        {"above an address", 3.8, line.isAboveAddress && line.room > kMuch * size},
        {"filled with dots or a line", 5.5, line.isFilled},
        // Whatever comes next: names may be long.
        {"line of a program", 2.0, line.isOfProgram && !line.isWrapped && line.room > size},
        {"statement of a program", 2.4, line.isStatement || next.isStatement},
        {"open sentence", -2.2, line.isOpen},
        {"no blank behind it", 5.5, line.isEnded},
        {"blank behind it", -1.5, line.isWrapped && line.room - next.need < size},
        {"bold beside plain", 1.3, line.isBold != next.isBold},
        {"bold above plain", 1.5, line.isBold && !next.isBold && !next.isSmallLetter && !next.isIdeograph},
        {"next is bold and short", 2.6, next.isBoldAlone && !next.isSmallLetter && !next.isIdeograph},
        {"another size", 4.2, std::abs(line.size - next.size) > 0.05 * size && !place.hasBothSizes},
        {"next begins small", -1.6, next.isSmallLetter && !next.isOfProgram},
        {"others begin small as well", 1.3, next.isSmallLetter && next.isSmallUsual && !line.isOpen},
        {"next is an ideograph", -0.5, next.isIdeograph},
        {"room among short ideographs", 4.5, next.isIdeograph && line.isAmongShort && line.room > size},
        {"next has a mark", 1.7, next.isMark && (next.isSureMark || !place.isBelowIndented)},
        {"next has a sure mark", 1.5, next.isSureMark},
        {"farther below", 2.8, place.isFarther || place.hasRoomBetween},
        {"far below", 4.0, place.isApart},
        {"both begin alike", 1.4, place.beginsAlike},
        {"both have labels", 2.8, place.areLabelled},
        {"as far below as others", -1.1, place.isAsFar},
        {"indented", 2.3, place.isIndented},
        {"hanging", 0.9, place.isHanging},
        {"outdented", 1.4, place.isOutdented && !line.isOfProgram},
        {"where first lines begin", 4.0, place.isAtFirstIndent},
        {"behind an indented line", -1.0, place.isBehindIndent},
        {"part of an enumeration", 3.5, place.isInEnumeration},
        {"tagged as one", -2.2, place.isTaggedAsOne},
        // Full lines may be stretched so much.
        {"both have tabs", 4.0,
         place.haveBothTabs && (std::abs(line.room) > kHalf * size || (place.hasRoomInColumn && !next.isSmallLetter))},
    }};
}

// A last line may be full, a title has no full stop, a quotation has other distances.
bool EndsParagraph(const LineEnd& line, const LineStart& next, const LinePlace& place) {
    // Bold above plain text adds 1.3 and 1.5, and an open sentence takes back 2.2, so 0.6 is left
    // of them.
    double sum = 0;
    for (const EndSign& sign : SignsOfEnd(line, next, place)) sum += sign.isThere ? sign.weight : 0;
    // A sum that just equals the threshold doesn't end the paragraph.
    return sum > kSureEnd;
}

}  // namespace tavro
