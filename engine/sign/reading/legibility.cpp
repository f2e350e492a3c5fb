/*
 * Compares a part of a page before and after something new came onto it, and tells whether its
 * text still reads the same. LettersOf lists the letters with their places in pixels and a number
 * for each word, FindCaptions marks those that belong to the signed field, and CanBeReadAsBefore
 * turns the pictures into masks and puts them to four tests, each of which can fail the whole.
 * FindCaptions has to run before the tests, which skip captions and are milder with letters below
 * the field. Letters are placed in the pixels of the page, masks from the corner of the picture,
 * so boxes pass through InPicture first.
 */
#include "engine/sign/reading/legibility.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <map>

#include "engine/content/reading/characters.h"
#include "engine/sign/reading/picture_masks.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// Up to this many pixels are let pass in the tests of digits, of pictures and of strokes. The test
// of words has its own limit in Loss::IsGrave.
constexpr size_t kFewPixels = 12;

// Dots, dashes and underscores are what one writes on.
bool IsLetter(char16_t character) {
    const int lower = character | 0x20;
    // Digits count as letters too, so they also take part in the tests of words and lines. From
    // 0x2000 to 0x2E00 there is general punctuation, arrows and box drawing, which are left out.
    return (lower >= 'a' && lower <= 'z') || base::IsDigit(character) || (character >= 0xC0 && character < 0x2000) ||
           character > 0x2E00;
}

IntRect Grown(const IntRect& box, int by) {
    return {box.x0 - by, box.y0 - by, box.x1 + by, box.y1 + by};
}

// Around the middle of both, with x and y exchanged for lines that run up or down the page.
IntRect Along(const IntRect& box, bool isUpright) {
    return isUpright ? box : IntRect{box.y0, box.x0, box.y1, box.x1};
}

// Keeps only a reference to the letters, so their list has to outlive it.
class Reading {
  public:
    Reading(const Overlaid& pictures, const std::vector<PageLetter>& letters)
        : origin_{pictures.page.box.x0, pictures.page.box.y0, 0, 0},
          letters_(letters),
          shown_(WithoutRules(EdgesOf(pictures.page))),
          left_(EdgesOf(pictures.covered)),
          changed_(DifferenceOf(pictures.page, pictures.covered)),
          new_(WithoutRules(changed_)) {
        // The page's own strokes cut what crosses them into pieces.
        Mask whole = changed_;
        // What is new is compared with plain white, which also finds the parts of it that lie on
        // ink of the same colour and so change nothing on the page. The masks are joined index by
        // index, so all three pictures must have the same size.
        const Mask drawn = DifferenceOf(pictures.alone, Bitmap(pictures.alone.box, 0xFFFFFFFF));
        for (size_t i = 0; i < whole.bits.size(); ++i) whole.bits[i] |= drawn.bits[i];
        strokes_ = StrokesOf(whole);
    }

    bool IsAsBefore() const { return AreDigitsAlone() && AreWordsLegible() && AreOthersLegible() && IsNoLineAltered(); }

  private:
    // From the pictures' own corner.
    IntRect InPicture(const IntRect& box) const {
        return {box.x0 - origin_.x0, box.y0 - origin_.y0, box.x1 - origin_.x0, box.y1 - origin_.y0};
    }

    // Nothing may stand on a digit, or where one more would belong to the number. The side of a frame is none.
    bool AreDigitsAlone() const {
        constexpr double kReach = 0.3;  // of the font's size
        // Counted over all digits together, not for each: 7 pixels at one digit and 6 at another
        // make 13, which is too many. A pixel within reach of two neighbours counts twice.
        size_t count = 0;
        for (const PageLetter& letter : letters_) {
            if (!letter.isDigit || letter.isCaption) continue;
            const int reach = static_cast<int>(kReach * letter.size), closeBy = Pixels(1);
            IntRect place = InPicture(letter.box);
            place = letter.isUpright
                        ? IntRect{place.x0 - reach, place.y0 - closeBy, place.x1 + reach, place.y1 + closeBy}
                        : IntRect{place.x0 - closeBy, place.y0 - reach, place.x1 + closeBy, place.y1 + reach};
            for (int y = std::max(place.y0, 0); y < std::min(place.y1, new_.height); ++y) {
                for (int x = std::max(place.x0, 0); x < std::min(place.x1, new_.width); ++x)
                    count += new_.At(x, y) && !IsOfFrame(x, y, letter);
            }
            if (count > kFewPixels) return false;
        }
        return true;
    }

    // Whether a straight line across the writing goes through a point, far beyond the height of a digit.
    bool IsOfFrame(int x, int y, const PageLetter& letter) const {
        // Walks from the point both ways, across the line of text, as long as the pixels are
        // changed. With a digit 20 pixels high the run must reach 44. It walks in changed_, as
        // new_ has been through WithoutRules.
        const double height = letter.isUpright ? letter.box.Height() : letter.box.Width();
        const int least = static_cast<int>(2.2 * height);
        int length = 1;
        for (const int step : {-1, 1}) {
            for (int atX = x, atY = y; length < least; ++length) {
                (letter.isUpright ? atY : atX) += step;
                if (atX < 0 || atY < 0 || atX >= changed_.width || atY >= changed_.height || !changed_.At(atX, atY))
                    break;
            }
        }
        return length >= least;
    }

    // How much of what was drawn in a box can't be seen any more.
    struct Loss {
        size_t all = 0, hidden = 0;
        // More than 45 percent, and at least 7 pixels, so that tiny marks don't decide. Of 40
        // pixels, 18 may be hidden (360 is not above 360), but not 19.
        bool IsGrave() const { return hidden > 6 && 20 * hidden > 9 * all; }
    };
    Loss LossIn(const IntRect& box, const Mask& shown) const {
        Loss loss;
        for (int y = std::max(box.y0, 0); y < std::min(box.y1, shown.height); ++y) {
            for (int x = std::max(box.x0, 0); x < std::min(box.x1, shown.width); ++x) {
                if (!shown.At(x, y)) continue;
                ++loss.all;
                // A changed pixel where an edge is still found counts as seen, since a thin line
                // across a letter leaves most of its outline.
                loss.hidden += changed_.At(x, y) && !left_.At(x, y);
            }
        }
        return loss;
    }

    // One lost letter leaves a long word as it is.
    bool AreWordsLegible() const {
        struct Word {
            int letters = 0, lost = 0;
        };
        std::map<int, Word> words;
        for (const PageLetter& letter : letters_) {
            if (!letter.isLetter || letter.isCaption) continue;
            Word& word = words[letter.word];
            ++word.letters;
            word.lost += LossIn(Grown(InPicture(letter.box), 1), shown_).IsGrave();
        }
        // More than a quarter of a word must be lost: one letter of four may go (4 > 4 is false),
        // one of three may not.
        return std::ranges::none_of(words, [](const auto& word) { return 4 * word.second.lost > word.second.letters; });
    }

    // Pictures, and letters that are drawn as such.
    bool AreOthersLegible() const {
        // Cells overlap by half, so that a loss on the border of one lies in the middle of
        // another. Half a cell must be at least one pixel, or the loops would not move on.
        const int cell = Pixels(6);
        for (int y = 0; y < shown_.height; y += cell / 2) {
            for (int x = 0; x < shown_.width; x += cell / 2) {
                const Loss loss = LossIn({x, y, x + cell, y + cell}, Others());
                if (loss.hidden > kFewPixels && loss.IsGrave()) return false;
            }
        }
        return true;
    }
    const Mask& Others() const {
        // Built on first use and then kept, which is why it is mutable. All letters are taken out,
        // with captions and punctuation, by their full glyph and 2 pixels around it, so that what
        // is left is no text known to the page.
        if (others_.bits.empty()) {
            others_ = shown_;
            for (const PageLetter& letter : letters_) {
                const IntRect box = Grown(InPicture(letter.full), 2);
                for (int y = std::max(box.y0, 0); y < std::min(box.y1, others_.height); ++y) {
                    for (int x = std::max(box.x0, 0); x < std::min(box.x1, others_.width); ++x) others_.At(x, y) = 0;
                }
            }
        }
        return others_;
    }

    // A stroke that stands on a line of text, as high as its letters, reads as one of them; and a flat one through the
    // middle strikes them out.
    bool IsNoLineAltered() const {
        for (const Stroke& stroke : strokes_) {
            // Strokes also come from ink that changed nothing, so the page itself must have
            // changed within the stroke's box as well.
            if (stroke.size <= kFewPixels || changed_.CountIn(stroke.box) <= kFewPixels) continue;
            for (const PageLetter& letter : letters_) {
                if (!letter.isLetter || letter.isCaption) continue;
                const IntRect own = Along(InPicture(letter.box), letter.isUpright),
                              other = Along(stroke.box, letter.isUpright);
                // Whoever signs writes across the letters below the field, so a stroke beside
                // those is no addition to their line. Striking them out still counts.
                if ((!letter.isBelow && JoinsLine(other, own)) || StrikesOut(other, own)) return false;
            }
        }
        return true;
    }
    static bool JoinsLine(const IntRect& stroke, const IntRect& letter) {
        // For a letter from y 80 down to its baseline at 100, the stroke must end between 96 and
        // 104, begin no higher than 73 and be at least 9 high. Sideways it must touch the letter
        // or nearly so.
        const int height = letter.Height(), closeBy = Pixels(1);
        const bool isBeside = stroke.x0 < letter.x1 + closeBy && stroke.x1 > letter.x0 - closeBy;
        const bool isOnLine = std::abs(stroke.y1 - letter.y1) <= 0.2 * height && stroke.y0 >= letter.y0 - 0.35 * height;
        return isBeside && isOnLine && stroke.Height() >= 0.45 * height;
    }
    static bool StrikesOut(const IntRect& stroke, const IntRect& letter) {
        const int height = letter.Height();
        // For the same letter: less than 9 high, more than 30 wide, wholly between 84 and 98, and
        // over more than half of the letter's width. An underline ends below that and is let pass.
        const bool isFlat = stroke.Height() < 0.45 * height && stroke.Width() > 1.5 * height;
        return isFlat && stroke.y0 > letter.y0 + 0.2 * height && stroke.y1 < letter.y1 - 0.1 * height &&
               std::min(stroke.x1, letter.x1) - std::max(stroke.x0, letter.x0) > letter.Width() / 2;
    }

    const IntRect origin_;
    const std::vector<PageLetter>& letters_;
    // The order matters: members are initialised as they are declared, and new_ is made from
    // changed_.
    const Mask shown_, left_, changed_, new_;
    mutable Mask others_{0, 0};
    std::vector<Stroke> strokes_;
};

}  // namespace

std::vector<PageLetter> LettersOf(const PageText& text, const Matrix& toPixels, const IntRect& area) {
    constexpr double kCapital = 0.72, kGap = 0.2;  // shares of the font's size
    std::vector<PageLetter> letters;
    int word = 0;
    // So far away that the first letter always begins a word.
    Point last{-1e9, -1e9};
    for (const TextRun& run : text.runs) {
        if (run.isHidden) continue;
        const Matrix toPicture = run.toPage * toPixels;
        const double size = run.fontSize * std::hypot(toPicture.c, toPicture.d);
        for (size_t unit = 0; unit < run.text.size(); ++unit) {
            const char16_t character = run.text[unit];
            const CharExtent extent = CharOffsetInRun(run, unit);
            const Point start = toPixels.Apply(run.At(extent.start, 0));
            const auto box = [&](double low, double high) {
                const Point a = run.At(extent.start, low * run.fontSize), b = run.At(extent.end, high * run.fontSize);
                return IntRect::Around(toPixels.Apply(Rect{a.x, a.y, b.x, b.y}.Normalised()));
            };
            // The gap is measured from the end of the character before, also across runs, so a
            // word that is split into several runs keeps one number. At a size of 40 pixels, more
            // than 8 begin a new word.
            if (IsBlank(character) || std::hypot(start.x - last.x, start.y - last.y) > kGap * size) ++word;
            last = toPixels.Apply(run.At(extent.end, 0));
            const PageLetter letter{.box = box(0, kCapital),
                                    .full = box(-0.3, 1),
                                    .word = word,
                                    .size = size,
                                    .isDigit = base::IsDigit(character),
                                    .isLetter = IsLetter(character),
                                    .isUpright = std::abs(toPicture.a) >= std::abs(toPicture.b)};
            // Tested only now, so that letters outside the area still move `last` and the words
            // are divided as on the whole page.
            if (!IsBlank(character) && !letter.full.Intersected(area).IsEmpty()) letters.push_back(letter);
        }
    }
    return letters;
}

// A few words that stand wholly inside. A field can also lie over a clause or a sum.
void FindCaptions(std::vector<PageLetter>& letters, const IntRect& field) {
    constexpr int kMostLetters = 80, kMostDigits = 2;
    const IntRect inside = Grown(field, Pixels(1));
    const auto isInside = [&](const PageLetter& letter) { return inside.Contains(letter.box); };
    // A letter outside that stands on the same line as one inside, less than about one font size
    // away, shows that the text runs on past the field.
    const auto continues = [&](const PageLetter& letter) {  // outside
        const IntRect own = Along(letter.box, letter.isUpright);
        return !isInside(letter) && std::ranges::any_of(letters, [&](const PageLetter& other) {
            const IntRect box = Along(other.box, other.isUpright);
            return isInside(other) && std::abs(box.y1 - own.y1) < 0.3 * letter.size && box.x0 < own.x1 + letter.size &&
                   box.x1 > own.x0 - letter.size;
        });
    };
    // With so much text inside nothing is marked at all, not even isBelow.
    if (std::ranges::count_if(letters, isInside) > kMostLetters) return;
    for (PageLetter& letter : letters) letter.isBelow = !letter.box.Intersected(field).IsEmpty();
    const auto digits =
        std::ranges::count_if(letters, [&](const auto& each) { return each.isDigit && isInside(each); });
    // A single line that runs on, or a third digit, keeps every letter in the field from being a
    // caption. The isBelow marks set above stay.
    if (digits > kMostDigits || std::ranges::any_of(letters, continues)) return;
    for (PageLetter& letter : letters) letter.isCaption = isInside(letter);
}

bool CanBeReadAsBefore(const Overlaid& pictures, const std::vector<PageLetter>& letters) {
    return Reading(pictures, letters).IsAsBefore();
}

}  // namespace tavro
