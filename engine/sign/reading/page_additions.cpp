#include "engine/sign/reading/page_additions.h"

#include <algorithm>
#include <map>

#include "engine/content/reading/characters.h"
#include "engine/content/reading/text_layout.h"
#include "engine/sign/reading/picture_masks.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// A letter of the signed page, in the order in which it is read.
struct Letter {
    size_t unit = 0;  // of the text
    IntRect whole;    // in pixels
    IntRect beside;   // what stands here stands in the same line, close by
    bool isCovered = false;
};

std::vector<Letter> LettersOf(const PageText& text, const TextFlow& flow, const Matrix& toPixels) {
    constexpr double kCapital = 0.72, kAscent = 0.85, kDescent = 0.25, kCloseBy = 1.5;  // shares of the font's size
    std::vector<Letter> letters;
    for (size_t unit = 0; unit < flow.text.size(); ++unit) {
        const TextPlace& place = flow.places[unit];
        if (place.run < 0 || IsBlank(flow.text[unit])) continue;
        const TextRun& run = text.Run(place.run);
        const CharExtent extent = CharOffsetInRun(run, static_cast<size_t>(place.unit));
        const auto box = [&](double reach, double low, double high) {
            const Point a = run.At(extent.start - reach * run.fontSize, low * run.fontSize),
                        b = run.At(extent.end + reach * run.fontSize, high * run.fontSize);
            return IntRect::Around(toPixels.Apply(Rect{a.x, a.y, b.x, b.y}.Normalised()));
        };
        letters.push_back({unit, box(0, -kDescent, kAscent), box(kCloseBy, 0, kCapital)});
    }
    return letters;
}

// The page's own text, and that of each field and comment by itself: they lie across each other.
TextFlow FlowOf(const PageText& text) {
    std::map<int32_t, std::vector<int32_t>> runs;
    for (const int32_t run : ReadableRuns(text)) runs[text.Run(run).annotation].push_back(run);
    TextFlow all;
    for (const auto& [annotation, own] : runs) {
        const TextFlow flow = JoinRunsInReadingOrder(text, own);
        all.text += flow.text + u'\n';
        all.places.insert(all.places.end(), flow.places.begin(), flow.places.end());
        all.places.emplace_back();
    }
    return all;
}

class Description {
  public:
    Description(PagePictures& pictures, int32_t page, const NewOnPage& added)
        : added_(added),
          page_(pictures.Open({.page = page, .forms = added.looks, .replaced = added.replaced})),
          text_(page_.Text()),
          flow_(FlowOf(*text_)),
          letters_(LettersOf(*text_, flow_, page_.ToPixels())),
          isSeen_(added.signatures.size()),
          lines_(added.signatures.size()) {
        result_.page = page + 1;
        result_.fields.assign(added.fields.begin(), added.fields.end());
        result_.comments = added.comments;
    }

    LaterOnPage Result() {
        constexpr int64_t kLargestPicture = int64_t{8} << 20;
        constexpr double kGround = 6;  // points around, to tell what stands out
        for (const IntRect& area : page_.AreasOfForms(kGround)) {
            const int rows = static_cast<int>(std::max<int64_t>(kLargestPicture / std::max(area.Width(), 1), 1));
            for (int y = area.y0; y < area.y1; y += rows)
                Look({area.x0, y, area.x1, std::min(y + rows, area.y1)}, Pixels(kGround));
        }
        for (size_t i = 0; i < added_.signatures.size(); ++i) {
            if (isSeen_[i]) result_.signatures.push_back({added_.signatures[i].field, LinesWith(lines_[i])});
        }
        result_.coveredWords = CoveredWords();
        return std::move(result_);
    }

  private:
    void Look(const IntRect& band, int margin) {
        const PagePictures::Drawn drawn = page_.Draw({band.x0, band.y0 - margin, band.x1, band.y1 + margin});
        const IntRect& box = drawn.page.box;
        const auto inPicture = [&](const IntRect& onPage) {
            const IntRect part = onPage.Intersected(band);
            return IntRect{part.x0 - box.x0, part.y0 - box.y0, part.x1 - box.x0, part.y1 - box.y0};
        };
        const PixelMask changed = DifferenceOf(drawn.page, drawn.covered);
        const SeenInk ink = InkOf(drawn.page, drawn.covered);
        result_.isCovered |= HasMany(ink.lost);
        for (Letter& letter : letters_) {
            const IntRect whole = inPicture(letter.whole);
            const size_t lost = ink.lost.CountIn(whole);
            // A full stop is small, and a sum is another one without it.
            letter.isCovered |= lost > kFewPixels || (lost > kFewPixels / 4 && 2 * lost > ink.shown.CountIn(whole));
            result_.isCovered |= letter.isCovered;
        }
        for (size_t i = 0; i < added_.signatures.size(); ++i) {
            // Without its edge, which it may share with its neighbour.
            const IntRect whole = IntRect::Around(page_.ToPixels().Apply(added_.signatures[i].place)),
                          place = IntRect{whole.x0 + 1, whole.y0 + 1, whole.x1 - 1, whole.y1 - 1}.Intersected(band);
            isSeen_[i] = isSeen_[i] || drawn.IsSeenIn(place);
            for (size_t k = 0; k < letters_.size(); ++k) {
                if (changed.CountIn(inPicture(letters_[k].beside.Intersected(place))) > kFewPixels)
                    lines_[i].insert(LineOf(letters_[k].unit));
            }
        }
    }

    // Whether many pixels are lost on one spot. All over a large page, a few here and there come together.
    static bool HasMany(const PixelMask& lost) {
        const int cell = Pixels(12);
        for (int y = 0; y < lost.height; y += cell) {
            for (int x = 0; x < lost.width; x += cell) {
                if (lost.CountIn({x, y, x + cell, y + cell}) > kFewPixels) return true;
            }
        }
        return false;
    }

    // The line of a letter, by where it begins.
    size_t LineOf(size_t unit) const {
        const auto isEnd = [&](size_t at) { return flow_.text[at] == u'\n' || flow_.places[at].endsColumn; };
        while (unit > 0 && !isEnd(unit - 1)) --unit;
        return unit;
    }

    std::vector<std::u16string> LinesWith(const std::set<size_t>& starts) const {
        std::vector<std::u16string> lines;
        for (const size_t start : starts) {
            size_t end = start;
            while (end < flow_.text.size() && flow_.text[end] != u'\n' && !flow_.places[end].endsColumn) ++end;
            // Dots and underscores are there to be signed on.
            std::u16string line = flow_.text.substr(start, end - start);
            if (std::ranges::any_of(line, base::IsLetterOrDigit)) lines.push_back(std::move(line));
        }
        return lines;
    }

    std::u16string CoveredWords() const {
        std::u16string words;
        size_t behind = 0;  // the last one, and what stands alone beside it, such as a dash
        for (size_t i = 0; i < letters_.size();) {
            size_t next = i;
            bool isCovered = false, isWord = false;
            for (; next < letters_.size() && letters_[next].unit - letters_[i].unit == next - i; ++next) {
                isCovered |= letters_[next].isCovered;
                isWord |= base::IsLetterOrDigit(flow_.text[letters_[next].unit]);
            }
            const size_t start = letters_[i].unit, end = letters_[next - 1].unit + 1;
            if (isCovered && isWord) {
                if (!words.empty()) words += start == behind + 1 ? u" " : u" ... ";
                words += flow_.text.substr(start, end - start);
            }
            if (isWord ? isCovered : start == behind + 1) behind = end;
            i = next;
        }
        return words;
    }

    const NewOnPage& added_;
    PagePictures::SignedPage page_;
    const std::shared_ptr<const PageText> text_;
    const TextFlow flow_;
    std::vector<Letter> letters_;
    std::vector<bool> isSeen_;             // of the signatures
    std::vector<std::set<size_t>> lines_;  // that each of them stands in, by where they begin
    LaterOnPage result_;
};

}  // namespace

LaterOnPage Describe(PagePictures& pictures, int32_t page, const NewOnPage& added) {
    return Description(pictures, page, added).Result();
}

}  // namespace tavro
