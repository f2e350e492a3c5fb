#include "engine/content/reading/text_objects.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <string>
#include <tuple>
#include <utility>

#include "engine/content/reading/amounts.h"
#include "engine/content/reading/characters.h"
#include "platform/base/text.h"
#include "platform/base/written_numbers.h"

namespace tavro {
namespace {

constexpr double kWideGap = 1.2;  // of the size of letters

Point DirectionOf(const TextRun& run) {
    return run.scale > 0 ? Point{run.toPage.a / run.scale, run.toPage.b / run.scale} : Point{1, 0};
}

// Where the letters of an object stand: along its baseline, and how high that is.
class Object {
  public:
    Object(int32_t number_, const TextRun& first) : number(number_), cell(number_), direction_(DirectionOf(first)) {
        turn = static_cast<int32_t>(std::lround(std::atan2(direction_.y, direction_.x) * 180 / M_PI));
        across = direction_.x * first.Y() - direction_.y * first.X();
    }

    void Add(const TextRun& run) {
        const double start = direction_.x * run.X() + direction_.y * run.Y();
        size = std::max<double>(size, run.size);
        for (size_t i = 0; i < run.glyphs.size(); ++i) {
            const TextGlyph& glyph = run.glyphs[i];
            if (glyph.unit >= run.UnitEnd(i)) continue;
            if (IsBlank(run.text[glyph.unit])) {
                beginsWithBlank |= text.empty();
                ++blanks_;
                continue;
            }
            AddLetter(start + glyph.start * run.scale, start + glyph.end * run.scale, run.text[glyph.unit]);
        }
        // What the next cell hides is not in its way.
        if (run.clip && turn == 0) {
            isCut |= right > run.clip->x1;
            left = std::max(left, run.clip->x0);
            right = std::min(right, run.clip->x1);
        }
    }

    // Whether this object begins where a run ends.
    bool BeginsBehind(const TextRun& run) const {
        constexpr double kNear = 0.15;  // of the size of letters
        return std::abs(left - EndOf(run)) < kNear * run.size;
    }

    // Whether a run is a currency or a point that stands within this object, as in "-₹5".
    bool HasRoomFor(const TextRun& run) const {
        return EndOf(run) < right && EndOf(run) - run.advance * run.scale > left &&
               (base::IsCurrency(run.text) || IsDecimalPoint(run.text));
    }

    bool IsEmpty() const { return left >= right; }
    bool EndsWithBlank() const { return blanks_ > 0; }
    bool EndsWithOneBlank() const { return blanks_ == 1; }
    std::pair<int32_t, double> Line() const { return {turn, std::round(across)}; }

    double left = HUGE_VAL, right = -HUGE_VAL, across = 0, size = 0;
    int32_t number, cell;   // the latter is its own number, or that of the object whose word goes on here
    int32_t turn = 0;       // in degrees
    bool isCut = false;     // by its clip
    bool hasWords = false;  // several
    bool hasGap = false;    // as between columns, and not behind a currency
    bool beginsWithBlank = false;
    std::u16string text;  // without blanks

  private:
    double EndOf(const TextRun& run) const {
        return direction_.x * run.X() + direction_.y * run.Y() + run.advance * run.scale;
    }

    void AddLetter(double from, double to, char16_t letter) {
        if (blanks_ > 0 && !word_.empty()) {
            hasWords = true;
            hasGap |= from - right > kWideGap * size && !base::IsCurrency(word_);
            word_.clear();
        }
        blanks_ = 0;
        word_ += letter;
        text += letter;
        left = std::min(left, from);
        right = std::max(right, to);
    }

    Point direction_;
    std::u16string word_;  // the last one
    size_t blanks_ = 0;    // behind it
};

// Whether the page's own content shows both runs between one BT and its ET.
bool ShareTextObject(const PageText& page, const TextRun& before, const TextRun& run) {
    if (before.opIndex < 0 || run.opIndex < before.opIndex || page.contents.empty()) return false;
    const auto ops = page.contents.back()->ops.begin();
    return std::none_of(ops + before.opIndex, ops + run.opIndex,
                        [](const PsrOp& op) { return op.op == PsrOperator::BeginText; });
}

// Texts of different cells are cut off at different places. Where a text fills its cell, its last letter may be the
// only one that has the clip.
bool ShareClip(const TextRun& before, const TextRun& run) {
    if (before.clip == run.clip || (before.clip && run.clip && *before.clip == *run.clip)) return true;
    if (!run.clip) return false;
    if (before.clip && before.clip->Intersected(*run.clip) != *run.clip) return false;
    return run.clip->Contains(Point{before.X(), before.Y()});
}

// Whether text goes on where the one before it has ended. Within a text object it may do so behind a sign that the font
// lacks: that is drawn by another one, which is not as wide.
bool IsContinued(const PageText& page, const TextRun& before, const TextRun& run) {
    constexpr double kExact = 0.05, kNear = 0.6, kIndex = 0.87, kLevel = 0.05,
                     kBesideIndex = 0.15;  // of the size of letters
    if (!ShareClip(before, run) || !ShareBaseline(before, run)) return false;
    if (run.OpSeq == before.OpSeq) return true;
    const Point direction = DirectionOf(before);
    const double way = direction.x * (run.X() - before.X()) + direction.y * (run.Y() - before.Y());
    const double gap = std::abs(way - before.advance * before.scale);
    // An index, or what stands behind one
    const auto [small, large] = std::minmax(before.size, run.size);
    if (small < kIndex * large && !ShareBaseline(before, run, kLevel) && gap < kBesideIndex * large) return true;
    return gap < kExact * run.size || (gap < kNear * run.size && ShareTextObject(page, before, run));
}

// What stands beside each other on the lines of a page.
class Neighbours {
  public:
    explicit Neighbours(std::vector<Object>& objects) : objects_(objects) {
        std::ranges::sort(objects, {}, [](const Object& one) { return std::tuple(one.Line(), one.left); });
        for (size_t i = 0; i < objects.size(); ++i) {
            if (i == 0 || objects[i].Line() != objects[i - 1].Line()) lines_.push_back(i);
        }
        for (size_t line = 0; line < lines_.size(); ++line) {
            for (size_t i = lines_[line] + 1; i < EndOf(line); ++i) Count(line, objects[i - 1], objects[i]);
        }
        // Lines that are repeated have all their edges below one another, and so may pieces of words.
        if (apart == 0 && aligned == touching_) alone += std::exchange(aligned, 0);
        if (aligned == 0) alone += repeated_;
    }

    size_t apart = 0;               // wide gaps
    size_t aligned = 0, alone = 0;  // narrow ones, by whether the lines around have an edge there, too

  private:
    size_t EndOf(size_t line) const { return line + 1 < lines_.size() ? lines_[line + 1] : objects_.size(); }

    enum class Edge { Alone, Repeated, Shared };  // behind the same text

    // Justified lines have the hyphens of divided words below each other.
    static bool IsHyphenOf(const Object& word, const Object& object) {
        constexpr double kFarthest = 0.2;  // of the size of letters
        constexpr std::u16string_view kHyphens = u"-\u00AD\u2010";
        return object.text.size() == 1 && kHyphens.find(object.text[0]) != kHyphens.npos && !object.beginsWithBlank &&
               !word.EndsWithBlank() && base::IsLetter(word.text.back()) &&
               std::abs(object.left - word.right) < kFarthest * object.size;
    }

    // Office programs draw each minus, and the hyphens of "2003-04", by themselves.
    static bool IsSignOfNumber(const Object& sign, char16_t digit) {
        constexpr std::u16string_view kSigns = u"-\u2010\u2013\u2212";
        return sign.text.size() == 1 && kSigns.find(sign.text[0]) != kSigns.npos && base::IsDigit(digit);
    }

    void Count(size_t line, const Object& left, Object& right) {
        constexpr double kTouching = 0.12;  // of the size of letters
        const bool isTouching = std::abs(right.left - left.right) < kTouching * right.size;
        const bool isOneNumber =
            isTouching && (IsSignOfNumber(left, right.text[0]) || IsSignOfNumber(right, left.text.back()));
        if (IsHyphenOf(left, right) || isOneNumber) {
            right.cell = left.cell;
            return;
        }
        if (right.left - left.right > kWideGap * right.size) {
            ++apart;
            return;
        }
        const Edge edge =
            std::max({EdgeAt(line, left, &Object::left, right.left, 1),
                      IsSideOfText(line, right) ? Edge::Alone : EdgeAt(line, left, &Object::right, right.right, 1),
                      EdgeAt(line, left, &Object::right, left.right, 0)});
        ++(edge == Edge::Shared ? aligned : edge == Edge::Repeated ? repeated_ : alone);
        if (left.isCut) return;
        touching_ += edge == Edge::Shared && isTouching;
        // A sentence goes on with a word in another font, behind a blank. A number is drawn at once.
        const bool areNumbers = IsAmount(left.text) && IsAmount(right.text);
        if (edge == Edge::Alone && !areNumbers && (isTouching || left.EndsWithOneBlank() || right.beginsWithBlank))
            right.cell = left.cell;
    }

    static constexpr double kSame = 0.2;  // points
    static constexpr size_t kLines = 2;   // above and below

    // Whether a whole line close by ends where the object does, as those of justified text do.
    bool IsSideOfText(size_t line, const Object& object) const {
        constexpr double kRagged = 1;  // points
        for (size_t other = line - std::min(line, kLines); other < std::min(line + kLines + 1, lines_.size());
             ++other) {
            const Object& whole = objects_[lines_[other]];
            if (EndOf(other) == lines_[other] + 1 && whole.hasWords && whole.turn == object.turn &&
                std::abs(whole.right - object.right) < kRagged)
                return true;
        }
        return false;
    }

    // Whether objects on the lines around have this edge. The ones that stand so far before them are compared with
    // `left`.
    Edge EdgeAt(size_t line, const Object& left, double Object::*edge, double place, size_t before) {
        constexpr double kNear = 3, kHighRow = 8;  // sizes of letters
        Edge found = Edge::Alone;
        for (size_t other = line - std::min(line, kLines); other < std::min(line + kLines + 1, lines_.size());
             ++other) {
            const Object& first = objects_[lines_[other]];
            const double distance = std::abs(first.across - left.across) / left.size;
            if (other == line || first.turn != left.turn || distance > kHighRow) continue;
            work_ += EndOf(other) - lines_[other];
            for (size_t i = lines_[other] + before; i < EndOf(other) && work_ < kMostWork; ++i) {
                if (std::abs(objects_[i].*edge - place) >= kSame) continue;
                // A long text in another cell makes a row high. Words that stand so far apart do it by chance.
                if (distance > kNear && !(IsAmount(left.text) && IsAmount(objects_[i - before].text))) continue;
                found = std::max(found, objects_[i - before].text == left.text ? Edge::Repeated : Edge::Shared);
            }
        }
        return found;
    }

    std::vector<Object>& objects_;
    std::vector<size_t> lines_;  // where they begin
    size_t repeated_ = 0, touching_ = 0;
    static constexpr size_t kMostWork = 20'000'000;
    size_t work_ = 0;
};

}  // namespace

TextObjects::TextObjects(const PageText& page, const TextFlow& flow) : objectOf_(page.runs.size()) {
    std::vector<bool> isShown(page.runs.size());
    for (const TextPlace& place : flow.places) {
        if (place.run >= 0) isShown[static_cast<size_t>(place.run)] = true;
    }
    std::vector<Object> objects;
    const TextRun* before = nullptr;
    for (size_t i = 0; i < page.runs.size(); ++i) {
        const TextRun& run = page.runs[i];
        if (!isShown[i]) continue;
        // A sign that the font lacks may be drawn last, and stand in front of the text or within it.
        const auto isSignOf = [&](const Object& object) {
            return (object.BeginsBehind(run) || object.HasRoomFor(run)) && ShareBaseline(*before, run) &&
                   ShareTextObject(page, *before, run);
        };
        if (!before || !(IsContinued(page, *before, run) || isSignOf(objects.back())))
            objects.emplace_back(static_cast<int32_t>(objects.size()) + 1, run);
        before = &run;
        objects.back().Add(run);
        objectOf_[i] = static_cast<int32_t>(objects.size());
    }
    const size_t count = objects.size();
    std::erase_if(objects, &Object::IsEmpty);
    const Neighbours neighbours(objects);
    const auto gaps = static_cast<size_t>(std::ranges::count_if(objects, &Object::hasGap));
    const auto texts = static_cast<size_t>(std::ranges::count_if(objects, &Object::hasWords));
    // Texts of several words are not placed word by word. Then few cells may stand close to each other by chance.
    // In a dictionary many do, as it changes its font all the time.
    constexpr size_t kMostAlone = 12;
    const bool hasFewAlone = neighbours.alone <= std::min(texts, kMostAlone) &&
                             4 * neighbours.alone <= neighbours.apart + neighbours.aligned + texts;
    areCells_ = !page.hasRightToLeft && 10 * gaps <= objects.size() &&
                (neighbours.aligned >= 2 * neighbours.alone || hasFewAlone);
    std::vector<int32_t> cells(count + 1);
    for (const Object& object : objects) cells[static_cast<size_t>(object.number)] = object.cell;
    for (int32_t& object : objectOf_) object = cells[static_cast<size_t>(object)];
}

}  // namespace tavro
