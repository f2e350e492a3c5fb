#pragma once

#include <span>
#include <string>
#include <vector>

#include "app/pages/ocr/page_picture.h"
#include "app/pages/ocr/read_words.h"

// The ink of a page that looks like text and is in no word yet.
namespace rireriredor::pages {

// Makes ink black, by the words that have been read. On photographs it is as grey as shadows are.
void BlackenInk(GreyPicture& picture, const std::vector<ReadLine>& lines);

// The recogniser often gives a single letter a box that begins in the gap before it and is far too high. Gives such
// words the box of their ink. Those that are still too high were read out of two lines at once, as where a table's rows
// are set closer than its other columns: they count as unclear.
void FitWordsToInk(const GreyPicture& picture, std::vector<ReadLine>& lines);

struct UnreadText {
    tavro::Rect box;  // of a word or of several in a row, in pixels
    int32_t letters = 0;
};
std::vector<UnreadText> FindUnreadText(const GreyPicture& picture, float zoom, const std::vector<ReadLine>& lines);

// Gathers such texts, each on a line of its own: the recogniser overlooks what stands far from other text, and misreads
// it.
class GatheredText {
  public:
    GatheredText(const GreyPicture& picture, std::span<const UnreadText> texts);

    const GreyPicture& Picture() const { return gathered_; }
    // How many of them had room, from the first on.
    size_t Count() const { return pieces_.size(); }
    // What was read in the gathered texts, with boxes on the page.
    std::vector<ReadLine> OnPage(const std::vector<ReadLine>& lines) const;
    // What was read in each of them.
    std::vector<std::u16string> Texts(const std::vector<ReadLine>& lines) const;

  private:
    struct Piece {
        int32_t x, y, top, bottom;  // the corner on the page, and its rows here
    };
    std::vector<Piece>::const_iterator PieceOf(const ReadWord& word) const;

    GreyPicture gathered_;
    std::vector<Piece> pieces_;
};

}  // namespace rireriredor::pages
