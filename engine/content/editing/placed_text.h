#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/content/finding/text_selection.h"

namespace tavro {

// A stretch of a page's text and what is to stand there.
struct TextChange {
    size_t start = 0, end = 0;
    std::u16string text = {};
    TextStretch corrected = {};  // the text of which it is a part
    // The letters in front of and behind the changed ones, while only these are to change.
    std::optional<std::pair<std::u16string, std::u16string>> besideJoined = {};
};

// A page's text by its places, with the runs that show it.
class PlacedText {
  public:
    PlacedText(const PageText& page, const TextFlow& flow) : page_(page), flow_(flow) {}

    std::u16string_view TextOf(size_t start, size_t end) const {
        return std::u16string_view(flow_.text).substr(start, end - start);
    }
    std::vector<RunPart> PartsIn(size_t start, size_t end) const;
    // Null outside the text and at blanks that were put in.
    const TextRun* RunAt(size_t place) const;
    bool IsLetterAt(size_t place) const;
    TextStretch LineAround(size_t place) const;
    // Whether a line is read from right to left, as most of its letters are.
    bool ReadsLeft(TextStretch line) const;
    // The glyphs that stand for another text than their own, of which a run is a part.
    const ActualText* ActualTextOf(const TextRun* run) const;
    // A vowel sign that is drawn in front of its letter has the text of both, and the letter stands behind it in a
    // string without any.
    size_t SilentRunsBehind(const TextRun& run) const;
    bool CanChange(const TextRun& run) const;  // not the text of forms and annotations
    // Whether what no letter gives way to comes in front of a word, and not behind what stands before that.
    bool OpensWord(const TextChange& change) const;

  protected:
    const PageText& page_;
    const TextFlow& flow_;

  private:
    bool EndsLine(size_t place) const;
};

bool IsCapital(char16_t unit);
// Whether a text has a script whose letters change their places or their shapes beside others: Hindi, Thai, Khmer and
// their like.
bool IsReordered(std::u16string_view text);
// How much narrower the last letter of a run is than the file says, in parts of its size.
double ExcessAtEnd(const TextRun& run);
// Office programs make small capitals by size: how large those behind an initial are against it. Else 1.
double ScaleOfSmallCapitals(const TextRun& initial, const TextRun& next);

}  // namespace tavro
