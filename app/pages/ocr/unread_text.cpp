/*
 * Finds the ink of a page that no word accounts for and lays it out to be read again. Two steps
 * work in place on what has been read: one darkens the picture by its sure words, the other
 * shrinks doubtful boxes to the ink in them. FindUnreadText then drops the ink of sure words and
 * groups the rest through an InkGrid. GatheredText copies these groups into a picture of its own
 * and keeps where each came from, so that words read there can be moved back to the page. Apart
 * from the points that zoom converts, sizes are relative to the height of words.
 */
#include "app/pages/ocr/unread_text.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "app/pages/ocr/ink_shapes.h"
#include "platform/base/median.h"

namespace rireriredor::pages {
namespace {

// Cells of a page that have ink, joined with those beside them.
class InkGrid {
  public:
    // A cell is at least one pixel wide, which also rules out a division by zero. The extra column
    // and row take the pixels left over at the right and at the bottom.
    InkGrid(const GreyPicture& picture, double size)
        : size_(std::max(size, 1.0)),
          columns_(static_cast<int32_t>(picture.width / size_) + 1),
          rows_(static_cast<int32_t>(picture.height / size_) + 1),
          cells_(static_cast<size_t>(columns_) * static_cast<size_t>(rows_), kEmpty) {}

    // Ink fills what is up to `reach` cells beside it, too.
    void Mark(const Shape& shape, int32_t reach) {
        // Reach goes sideways only, so letters of one line join while lines with an empty row of
        // cells between them stay apart. The right end is exclusive, hence the - 1.
        const int32_t left = std::max(Cell(shape.left) - reach, 0),
                      right = std::min(Cell(shape.right - 1) + reach, columns_ - 1);
        for (int32_t y = Cell(shape.top); y <= Cell(shape.bottom - 1); ++y) {
            for (int32_t x = left; x <= right; ++x) At(x, y) = kInk;
        }
    }
    // Numbers the parts from 0; how many there are.
    int32_t Part() {
        // Fills from cell to cell with a stack of its own. Overwrites the ink marks with part
        // numbers, so it runs once, after the last Mark and before the first PartOf.
        int32_t parts = 0;
        std::vector<std::pair<int32_t, int32_t>> open;
        for (int32_t y = 0; y < rows_; ++y) {
            for (int32_t x = 0; x < columns_; ++x) {
                if (At(x, y) != kInk) continue;
                At(x, y) = parts;
                open.assign({{x, y}});
                while (!open.empty()) {
                    const auto [cx, cy] = open.back();
                    open.pop_back();
                    for (const auto& [nx, ny] : {std::pair{cx - 1, cy}, {cx + 1, cy}, {cx, cy - 1}, {cx, cy + 1}}) {
                        if (nx < 0 || ny < 0 || nx >= columns_ || ny >= rows_ || At(nx, ny) != kInk) continue;
                        // Numbered when it is put on the stack, not when it is taken off, so no
                        // cell is put there twice.
                        At(nx, ny) = parts;
                        open.emplace_back(nx, ny);
                    }
                }
                ++parts;
            }
        }
        return parts;
    }
    // Mark fills a solid rectangle, so one corner tells the part of the whole shape. Needs a shape
    // that was marked before Part ran.
    int32_t PartOf(const Shape& shape) { return At(Cell(shape.left), Cell(shape.top)); }

  private:
    // Negative, so that they differ from part numbers. Inside this class kInk hides the grey level
    // of the same name that FitWordsToInk compares pixels with.
    static constexpr int32_t kEmpty = -1, kInk = -2;
    int32_t Cell(int32_t pixel) const { return static_cast<int32_t>(pixel / size_); }
    int32_t& At(int32_t x, int32_t y) {
        return cells_[static_cast<size_t>(y) * static_cast<size_t>(columns_) + static_cast<size_t>(x)];
    }

    const double size_;
    const int32_t columns_, rows_;
    std::vector<int32_t> cells_;
};

// Tells letters from lines, blots and faint frames by size and by how much of the box is ink. A
// nearly solid box passes only if it is narrow, as an "l" is: 4 by 20 does, since 3 * 4 < 20.
bool IsLetter(const Shape& shape, double height) {
    constexpr double kLowest = 0.5, kHighest = 2.5, kWidest = 3, kLeastInk = 0.15, kMostInk = 0.85;
    const double area = static_cast<double>(shape.Height()) * shape.Width();
    return shape.Height() > kLowest * height && shape.Height() < kHighest * height &&
           shape.Width() < kWidest * shape.Height() && shape.ink > kLeastInk * area &&
           (shape.ink < kMostInk * area || 3 * shape.Width() < shape.Height());
}

// Around what is drawn in a word's box and in no other.
std::optional<tavro::Rect> InkOf(const ReadWord& word, std::span<const ReadWord* const> words,
                                 std::span<const Shape> shapes) {
    // Words are told apart by address, so `word` must be the very object that `words` points to.
    // Boxes fitted earlier count as they are now.
    const auto isOwn = [&](const Shape& shape) {
        return std::ranges::none_of(
            words, [&](const ReadWord* other) { return other != &word && other->box.Contains(shape.Middle()); });
    };
    std::optional<tavro::Rect> ink;
    for (const Shape& shape : shapes) {
        if (word.box.Contains(shape.Middle()) && isOwn(shape)) ink = ink ? ink->United(shape.Box()) : shape.Box();
    }
    if (word.text.size() > 1) return ink;
    // Most of a single letter may be beside its box, and its thin lines may be broken.
    constexpr double kNear = 0.4, kBroken = 0.1;  // of the height
    const double height = word.box.Height();
    // Adds the nearest shape, then looks again from the larger box. At a height of 20, the first
    // shape may be up to 8 pixels away, later ones up to 2. Each one taken must enlarge the box,
    // so this ends.
    for (double reach = ink ? kBroken * height : kNear * height; reach > 0;) {
        const tavro::Rect from = ink.value_or(word.box);
        const Shape* nearest = nullptr;
        for (const Shape& shape : shapes) {
            // Negative where the two overlap from left to right.
            const double y = shape.Middle().y, away = std::max(shape.left - from.x1, from.x0 - shape.right);
            const bool isBeside = y > word.box.y0 && y < word.box.y1 && away < reach &&
                                  from.United(shape.Box()) != from && shape.Height() <= 1.5 * height;
            if (!isBeside || !isOwn(shape)) continue;
            nearest = &shape;
            // Narrows the search to what is nearer still; it is set anew before the next round.
            reach = away;
        }
        if (!nearest) break;
        ink = ink ? ink->United(nearest->Box()) : nearest->Box();
        reach = kBroken * height;
    }
    return ink;
}

// Ink closer to a read word than a blank belongs to it: the recogniser's box may leave out a letter.
void DropInkOf(const ReadWord& word, std::vector<Shape>& shapes) {
    constexpr double kBlank = 0.25, kMargin = 0.1;  // of the height
    const double height = word.box.Height(), top = word.box.y0 - kMargin * height,
                 bottom = word.box.y1 + kMargin * height;
    double left = word.box.x0, right = word.box.x1;
    // Widens the word with each shape it takes. The ends are captured by reference, so copies that
    // the algorithm makes of this predicate share them. The rows stay fixed, or the word would
    // grow into other lines.
    const auto isNear = [&](const Shape& shape) {
        const double y = shape.Middle().y;
        if (y < top || y > bottom || std::max(shape.left - right, left - shape.right) > kBlank * height) return false;
        left = std::min<double>(left, shape.left);
        right = std::max<double>(right, shape.right);
        return true;
    };
    // Repeated, as a shape passed over early may be near once the word has grown. With a height of
    // 20 and an end at 100, a shape from 104 to 112 goes, and then one that begins at 116.
    while (std::erase_if(shapes, isNear) > 0) {
    }
}

}  // namespace

void BlackenInk(GreyPicture& picture, const std::vector<ReadLine>& lines) {
    constexpr int64_t kDarkest = 20;  // one in so many dots of a word
    constexpr int32_t kPale = 85;
    std::array<int64_t, 256> count{};
    int64_t all = 0;
    const tavro::Rect whole{0, 0, static_cast<double>(picture.width), static_cast<double>(picture.height)};
    for (const ReadLine& line : lines) {
        for (const ReadWord& word : line) {
            const tavro::Rect box = word.box.Intersected(whole);
            if (!word.IsSure() || box.IsEmpty()) continue;
            for (auto y = static_cast<int32_t>(box.y0); y < static_cast<int32_t>(box.y1); ++y) {
                for (auto x = static_cast<int32_t>(box.x0); x < static_cast<int32_t>(box.x1); ++x, ++all)
                    ++count[picture.pixels[picture.Row(y) + static_cast<size_t>(x)]];
            }
        }
    }
    int32_t ink = 0;
    // Stops at the first grey level that a twentieth of the dots reach or are darker than. Without
    // sure words `all` is 0, so ink stays 0 and the picture is left as it is.
    for (int64_t darker = count[0]; darker < all / kDarkest; darker += count[static_cast<size_t>(ink)]) ++ink;
    // Ink that is dark enough needs no change, and 0xFF would divide by zero below.
    if (ink < kPale || ink == 0xFF) return;
    // Stretches the greys from ink to white over the full range: with ink at 105, 105 becomes 0,
    // 180 becomes 127 and 255 stays.
    for (uint8_t& pixel : picture.pixels) pixel = static_cast<uint8_t>(std::max(pixel - ink, 0) * 0xFF / (0xFF - ink));
}

void FitWordsToInk(const GreyPicture& picture, std::vector<ReadLine>& lines) {
    constexpr double kHigher = 1.6, kEdge = 0.3;  // than the usual word, and of its own height
    constexpr double kSpeck = 0.1;                // of the usual height
    std::vector<base::WeightedValue> heights;
    // These point into `lines`, so words may change below but must not be added, removed or moved.
    std::vector<const ReadWord*> words;
    for (const ReadLine& line : lines) {
        for (const ReadWord& word : line) {
            // Unclear words hardly weigh, but still give a height where no word is sure.
            heights.push_back({word.box.Height(), word.IsSure() ? 1.0 : 0.01});
            words.push_back(&word);
        }
    }
    const double usual = base::MedianOf(std::move(heights));
    std::vector<Shape> shapes = ShapesOf(picture);
    std::erase_if(shapes, [&](const Shape& shape) { return std::max(shape.Width(), shape.Height()) < kSpeck * usual; });
    const auto hasInk = [&](const tavro::Rect& box, int32_t y) {
        const auto row = picture.pixels.begin() + static_cast<ptrdiff_t>(picture.Row(y));
        return std::any_of(row + static_cast<ptrdiff_t>(box.x0), row + static_cast<ptrdiff_t>(box.x1),
                           [](uint8_t pixel) { return pixel < kInk; });
    };
    const auto isHigh = [&](const tavro::Rect& box) { return box.Height() >= kHigher * usual; };
    for (ReadLine& line : lines) {
        for (size_t i = 0; i < line.size(); ++i) {
            ReadWord& word = line[i];
            const bool isLetter = word.text.size() == 1;
            if (!isHigh(word.box) && !isLetter) continue;
            // A letter stands in the rows of the words beside it.
            for (const size_t beside : {i - 1, i + 1}) {
                // For the first word i - 1 wraps round to the largest size_t, which the test
                // against line.size() turns away.
                if (!isLetter || !isHigh(word.box) || beside >= line.size() || isHigh(line[beside].box)) continue;
                const tavro::Rect rows{word.box.x0, line[beside].box.y0, word.box.x1, line[beside].box.y1};
                if (!word.box.Intersected(rows).IsEmpty()) word.box = word.box.Intersected(rows);
            }
            const std::optional<tavro::Rect> ink = InkOf(word, words, shapes);
            // Without ink of its own a word keeps its box.
            if (!ink) continue;
            word.box = *ink;
            if (!isHigh(*ink)) continue;
            // Looks for a blank row in the middle two fifths only, since gaps near the ends may
            // belong to a letter, such as the one below an i's dot. Ink from 0 to 50 is searched
            // in rows 15 to 34.
            const auto top = static_cast<int32_t>(ink->y0 + kEdge * ink->Height()),
                       bottom = static_cast<int32_t>(ink->y1 - kEdge * ink->Height());
            for (int32_t y = top; y < bottom && word.IsSure(); ++y) {
                if (!hasInk(*ink, y)) word.confidence = 0;
            }
        }
    }
}

std::vector<UnreadText> FindUnreadText(const GreyPicture& picture, float zoom, const std::vector<ReadLine>& lines) {
    constexpr double kUsualHeight = 7, kLeastHeight = 3;  // points
    std::vector<base::WeightedValue> heights;
    for (const ReadLine& line : lines) {
        for (const ReadWord& word : line) {
            // Weighted by length, so that a few long words outweigh many stray signs.
            if (word.IsSure()) heights.push_back({word.box.Height(), static_cast<double>(word.text.size())});
        }
    }
    const double scale = static_cast<double>(zoom);
    // With no sure word and a zoom of 2, this is 14 pixels. A median of 20 gives 16, and no median
    // gives less than 6.
    const double height = heights.empty() ? kUsualHeight * scale
                                          : std::max(0.8 * base::MedianOf(std::move(heights)), kLeastHeight * scale);
    std::vector<Shape> shapes = ShapesOf(picture);
    // Specks, and what is drawn
    std::erase_if(shapes, [&](const Shape& shape) {
        return std::max(shape.Width(), shape.Height()) < 0.1 * height || shape.Height() > 3 * height ||
               shape.Width() > 12 * height;
    });
    for (const ReadLine& line : lines) {
        for (const ReadWord& word : line) {
            // The ink of unclear words stays, so it is found again and can have a second reading.
            if (word.IsSure()) DropInkOf(word, shapes);
        }
    }
    // Both neighbours reach out, so up to four empty cells between them, about a letter's height,
    // are bridged: shapes in columns 3 and 8 fill 1 to 5 and 6 to 10, which touch.
    constexpr int32_t kCells = 4, kReach = 2;  // of a letter's height
    InkGrid grid(picture, height / kCells);
    for (const Shape& shape : shapes) grid.Mark(shape, kReach);
    // Every shape must be marked by now, as the part numbers serve as indices of `texts`.
    std::vector<UnreadText> texts(static_cast<size_t>(grid.Part()));
    for (const Shape& shape : shapes) {
        UnreadText& text = texts[static_cast<size_t>(grid.PartOf(shape))];
        // An empty box means that this is the first shape of its part. The box follows the shapes,
        // not the wider cells.
        text.box = text.box.IsEmpty() ? shape.Box() : text.box.United(shape.Box());
        text.letters += IsLetter(shape, height);
    }
    std::erase_if(texts, [&](const UnreadText& text) { return text.letters == 0 || text.box.Height() > 4 * height; });
    return texts;
}

GatheredText::GatheredText(const GreyPicture& picture, std::span<const UnreadText> texts) {
    constexpr int32_t kHighest = 20'000;  // pixels, which the recogniser still takes half as large again
    constexpr int32_t kMargin = 12;
    for (const UnreadText& text : texts) {
        const auto height = static_cast<int32_t>(text.box.Height());
        // Stops instead of skipping, so that piece i is always text i.
        if (gathered_.height + height + 3 * kMargin > kHighest) break;
        // A text 40 high takes rows 22 to 61 and leaves the height at 72, so the next of that size
        // begins at 94.
        const int32_t top = gathered_.height + kMargin + height / 4;
        pieces_.push_back({static_cast<int32_t>(text.box.x0), static_cast<int32_t>(text.box.y0), top, top + height});
        gathered_.height = top + height + height / 4;
        gathered_.width = std::max(gathered_.width, static_cast<int32_t>(text.box.Width()) + 4 * kMargin);
    }
    gathered_.height += kMargin;
    // Row depends on the width, so the pixels can be laid out only after the widest text is known.
    gathered_.pixels.assign(gathered_.Row(gathered_.height), 0xFF);
    for (size_t i = 0; i < pieces_.size(); ++i) {
        const Piece& piece = pieces_[i];
        constexpr int32_t kEdge = 2;  // its grey edges
        const int32_t left = std::max(piece.x - kEdge, 0),
                      right = std::min(static_cast<int32_t>(texts[i].box.x1) + kEdge, picture.width);
        for (int32_t y = piece.top - kEdge; y < piece.bottom + kEdge; ++y) {
            // Only the page's rows need a check: the margins here are wider than the edge.
            const int32_t from = y - piece.top + piece.y;
            if (from < 0 || from >= picture.height) continue;
            // The text's left side lands in column 24, two margins in, and its edge just before
            // it.
            std::copy_n(picture.pixels.data() + picture.Row(from) + left, right - left,
                        gathered_.pixels.data() + gathered_.Row(y) + 2 * kMargin + left - piece.x);
        }
    }
    // From here on x is where column 0 would lie on the page: a piece from 100 gets 76, so a word
    // in column 24 returns to 100. The copying above needs the old value.
    for (Piece& piece : pieces_) piece.x -= 2 * kMargin;
}

// Goes by the middle of a word, as its box may stick out of the rows. Between two pieces this
// gives end(), and both callers leave such words out.
std::vector<GatheredText::Piece>::const_iterator GatheredText::PieceOf(const ReadWord& word) const {
    const double middle = (word.box.y0 + word.box.y1) / 2;
    return std::ranges::find_if(pieces_, [&](const Piece& one) { return one.top <= middle && middle < one.bottom; });
}

std::vector<std::u16string> GatheredText::Texts(const std::vector<ReadLine>& lines) const {
    // A piece in which nothing was read keeps an empty text, so the indices still match. Words are
    // joined without blanks.
    std::vector<std::u16string> texts(pieces_.size());
    for (const ReadLine& line : lines) {
        for (const ReadWord& word : line) {
            const auto piece = PieceOf(word);
            if (piece != pieces_.end()) texts[static_cast<size_t>(piece - pieces_.begin())] += word.text;
        }
    }
    return texts;
}

std::vector<ReadLine> GatheredText::OnPage(const std::vector<ReadLine>& lines) const {
    std::vector<ReadLine> found;
    for (const ReadLine& line : lines) {
        const Piece* last = nullptr;
        for (ReadWord word : line) {
            const auto piece = PieceOf(word);
            if (piece == pieces_.end()) continue;
            // Starts a line whenever the piece changes, also within one line that was read across
            // two pieces. As `last` begins as null, there is a line to add to before the first
            // word.
            if (std::exchange(last, &*piece) != &*piece) found.emplace_back();
            // Moves the box by the piece's offset: with y at 500 and top at 22, down by 478.
            word.box = tavro::Matrix::Translate(piece->x, piece->y - piece->top).Apply(word.box);
            found.back().push_back(std::move(word));
        }
    }
    return found;
}

}  // namespace rireriredor::pages
