/*
 * Looks up breaks with one ICU iterator, opened over the caller's text and shared by both lookups.
 * They move that iterator although they are const, so one object can't serve two threads at once.
 * Without an iterator, LastUpTo goes by blanks and FirstFrom gives the end of the text.
 */
#include "platform/base/text_breaks.h"

#include <unicode/ubrk.h>
#include <unicode/uchar.h>

namespace base {

struct TextBreaks::State {
    std::u16string_view text;
    UBreakIterator* places = nullptr;  // null when there is no memory for it
};

TextBreaks::TextBreaks(std::u16string_view text, Kind kind) : state_(std::make_unique<State>()) {
    UErrorCode error = U_ZERO_ERROR;
    state_->text = text;
    state_->places = ubrk_open(kind == Kind::Line ? UBRK_LINE : UBRK_WORD, "", text.data(),
                               static_cast<int32_t>(text.size()), &error);
    if (U_SUCCESS(error)) return;
    ubrk_close(state_->places);
    state_->places = nullptr;
}

TextBreaks::~TextBreaks() {
    ubrk_close(state_->places);
}

size_t TextBreaks::LastUpTo(size_t place) const {
    if (place >= state_->text.size()) return state_->text.size();
    // With no blank before the place, npos + 1 wraps to 0. In "ab cd", place 4 gives 3, behind the
    // blank.
    if (!state_->places) return state_->text.substr(0, place).find_last_of(u' ') + 1;
    // ubrk_preceding looks strictly before its argument, so one is added to let the place itself
    // count: with a break at 5, place 5 asks before 6 and gets 5. FirstFrom takes one off for the
    // same reason.
    const int32_t last = ubrk_preceding(state_->places, static_cast<int32_t>(place) + 1);
    return last == UBRK_DONE ? 0 : static_cast<size_t>(last);
}

size_t TextBreaks::FirstFrom(size_t place) const {
    if (place == 0) return 0;
    const int32_t first =
        state_->places ? ubrk_following(state_->places, static_cast<int32_t>(place) - 1) : int32_t{UBRK_DONE};
    return first == UBRK_DONE ? state_->text.size() : static_cast<size_t>(first);
}

bool IsOfUnspacedWords(char16_t unit) {
    const int32_t breaks = u_getIntPropertyValue(unit, UCHAR_LINE_BREAK);
    return breaks == U_LB_COMPLEX_CONTEXT || breaks == U_LB_IDEOGRAPHIC || breaks == U_LB_CONDITIONAL_JAPANESE_STARTER;
}

}  // namespace base
