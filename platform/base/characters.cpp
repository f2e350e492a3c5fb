/*
 * Answers questions about characters from ICU's Unicode data, in the coarser terms of this layer.
 * Each of the two normalizers is fetched once, at its first use, and its absence is not reported:
 * Decomposition then answers with nothing, and Composed gives the text back unchanged.
 */
#include "platform/base/characters.h"

#include <unicode/uchar.h>
#include <unicode/unorm2.h>

#include <iterator>

namespace base {

BidiClass BidiClassOf(char32_t character) {
    switch (u_charDirection(static_cast<UChar32>(character))) {
        case U_LEFT_TO_RIGHT:
            return BidiClass::LeftToRight;
        case U_RIGHT_TO_LEFT:
        case U_RIGHT_TO_LEFT_ARABIC:
            return BidiClass::RightToLeft;
        case U_EUROPEAN_NUMBER:
        case U_ARABIC_NUMBER:
            return BidiClass::Digit;
        case U_EUROPEAN_NUMBER_SEPARATOR:
        case U_COMMON_NUMBER_SEPARATOR:
            return BidiClass::NumberSeparator;
        case U_EUROPEAN_NUMBER_TERMINATOR:
            return BidiClass::NumberSign;
        case U_DIR_NON_SPACING_MARK:
            return BidiClass::Mark;
        // Spaces, most punctuation and the invisible direction controls end up here.
        default:
            return BidiClass::Neutral;
    }
}

std::u16string Decomposition(char32_t character) {
    // The syllables must be turned away before ICU is asked, because it would split them into
    // their letters. Below 0xA0 no character has a decomposition.
    const bool isSyllable = character >= 0xAC00 && character < 0xD7A4;
    if (character < 0xA0 || isSyllable) return {};
    static const UNormalizer2* const plain = [] {
        UErrorCode error = U_ZERO_ERROR;
        const UNormalizer2* normalizer = unorm2_getNFKDInstance(&error);
        return U_SUCCESS(error) ? normalizer : nullptr;
    }();
    char16_t parts[32];  // the longest has 18
    UErrorCode error = U_ZERO_ERROR;
    const int32_t length = plain ? unorm2_getDecomposition(plain, static_cast<UChar32>(character), parts,
                                                           static_cast<int32_t>(std::size(parts)), &error)
                                 : -1;
    // ICU gives a negative length for a character that has no decomposition.
    return length > 0 && U_SUCCESS(error) ? std::u16string(parts, static_cast<size_t>(length)) : std::u16string();
}

// Joins each mark with the last unit of the result, so marks can pile up on one letter: "a" and
// U+0302 become U+00E2, and a following U+0301 turns that into U+1EA5. A mark that finds no
// partner is appended as it is.
std::u16string Composed(std::u16string_view text) {
    static const UNormalizer2* const composing = [] {
        UErrorCode error = U_ZERO_ERROR;
        const UNormalizer2* normalizer = unorm2_getNFCInstance(&error);
        return U_SUCCESS(error) ? normalizer : nullptr;
    }();
    std::u16string result;
    for (const char16_t unit : text) {
        const bool isMark = unit >= 0x300 && unit < 0x370;
        const UChar32 composed =
            isMark && composing && !result.empty() ? unorm2_composePair(composing, result.back(), unit) : -1;
        // A negative value means that the pair has no composed form; one beyond 0xFFFF would not
        // fit into the single unit that is replaced.
        if (composed >= 0 && composed < 0x10000) {
            result.back() = static_cast<char16_t>(composed);
        } else {
            result += unit;
        }
    }
    return result;
}

bool IsDecimalDigit(char16_t unit) {
    return u_isdigit(unit) != 0;
}

bool BelongsToLast(char16_t unit) {
    if (unit < 0x300) return false;
    // The second half of a surrogate pair, 0xDC00 to 0xDFFF, has to be caught here, since ICU's
    // property describes whole characters.
    if ((unit & 0xFC00) == 0xDC00) return true;
    const int32_t kind = u_getIntPropertyValue(unit, UCHAR_GRAPHEME_CLUSTER_BREAK);
    return kind == U_GCB_EXTEND || kind == U_GCB_SPACING_MARK || kind == U_GCB_ZWJ;
}

}  // namespace base
