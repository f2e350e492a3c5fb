/*
 * Turns the words, ink and marks of one page into a PageSheet, laid out so that its main text runs
 * level from left to right. Each word is a range of the sheet's text, and a second array holds the
 * index of a look for each unit of that text, so a step that adds text must add a look as well.
 * The steps share these arrays and run in a fixed order: words are turned and placed, baselines
 * levelled, blanks settled, and then the ink gives pictures, underlines, highlights and signs.
 * Last of all the looks are packed into runs.
 */
#include "engine/content/reading/blocks/sheet_reader.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>
#include <optional>
#include <unordered_map>

#include "engine/content/reading/blocks/check_boxes.h"
#include "engine/content/reading/blocks/divided_words.h"
#include "engine/content/reading/blocks/drawings.h"
#include "engine/content/reading/blocks/font_family.h"
#include "engine/content/reading/blocks/formula_words.h"
#include "engine/content/reading/blocks/formulas.h"
#include "engine/content/reading/blocks/fractions.h"
#include "engine/content/reading/blocks/inline_pictures.h"
#include "engine/content/reading/blocks/shaded_texts.h"
#include "engine/content/reading/blocks/sheet_lines.h"
#include "engine/content/reading/characters.h"
#include "engine/content/reading/page_words.h"
#include "engine/content/reading/placed_words.h"
#include "platform/base/median.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

constexpr int32_t kTurns = 4;
constexpr double kWordGap = 0.12;  // of the size of letters

// By how many quarters a page has to be turned to the right for a line with this direction, y down, to run along.
int32_t TurnOf(Point direction) {
    // The larger part of the direction decides, and a tie counts as level. Text that runs up the
    // page, with a negative y, needs one quarter to the right.
    if (std::abs(direction.x) >= std::abs(direction.y)) return direction.x >= 0 ? 0 : 2;
    return direction.y < 0 ? 1 : 3;
}

// As watermarks are, and labels of a plan: they don't tell the way up.
bool IsAslant(Point direction) {
    // Compares the smaller part of the direction with the larger: (10, 2) is still level, (10, 3)
    // is aslant, and a word without length is not.
    constexpr double kLeast = 0.27;  // 15 degrees
    const auto [least, most] = std::minmax({std::abs(direction.x), std::abs(direction.y)});
    return least > kLeast * most;
}

// To the nearest half: 10.2 gives 10 and 10.3 gives 10.5. Small differences in size would
// otherwise each make a look of their own.
double RoundedSize(double size) {
    return std::round(size * 2) / 2;
}

// Gives each different look one index in the sheet's list. Looks are only ever added, so an index
// stays good. To change the look of some text, callers copy the look, change the copy and ask for
// its index; a change in the list itself would reach all text that shares it.
class LookFinder {
  public:
    explicit LookFinder(std::vector<BlockLook>& looks) : looks_(looks) {}

    uint32_t Of(const TextRun& run) {
        const FontFamilyLook& family = FamilyOf(*run.font);
        BlockLook look;
        look.font = family.family;
        look.size = RoundedSize(run.size);
        // Letters that aren't drawn get colour 0, whatever was set for them. Outlined ones count
        // as bold.
        look.color = run.isInvisible ? 0 : run.color;
        look.isBold = family.isBold || run.isOutlined;
        look.isItalic = family.isItalic || IsSlanted(run);
        return Index(look);
    }

    uint32_t Index(const BlockLook& look) {
        // Neighbouring text mostly has the same look, and this spares it the search. The first
        // test matters while the list is still empty.
        if (last_ < looks_.size() && looks_[last_] == look) return last_;
        // Brings the map up to date with all looks added since the last search, among them the one
        // that the previous call appended.
        for (size_t i = known_.size(); i < looks_.size(); ++i) known_.emplace(HashOf(looks_[i]), i);
        const auto [first, end] = known_.equal_range(HashOf(look));
        const auto place = std::find_if(first, end, [&](const auto& one) { return looks_[one.second] == look; });
        // The index of a new look is the size of the list before it is added, so this has to come
        // first.
        last_ = static_cast<uint32_t>(place == end ? looks_.size() : place->second);
        if (place == end) looks_.push_back(look);
        return last_;
    }

  private:
    // Of what differs most.
    static uint64_t HashOf(const BlockLook& look) {
        // Sizes are halves, so twice the size is a whole number. Looks that differ only in weight,
        // slant or link share a hash, and the full comparison in Index tells them apart.
        const auto mix = [](uint64_t hash, uint64_t value) { return (hash ^ value) * 0x9E3779B97F4A7C15; };
        uint64_t hash = mix(look.color, static_cast<uint64_t>(look.highlight));
        hash = mix(hash, static_cast<uint64_t>(look.size * 2));
        return mix(hash, std::hash<std::u16string>()(look.font));
    }

    const FontFamilyLook& FamilyOf(const RunFont& font) {
        // Fonts are known by their address, and each is examined once. References into this map
        // stay valid when it grows.
        const auto [place, isNew] = families_.try_emplace(&font);
        if (isNew) place->second = FamilyOfFont(*font.face);
        return place->second;
    }

    // Some programs lean the letters of an upright font.
    static bool IsSlanted(const TextRun& run) {
        // Measures how far the two axes of the letters are from a right angle, so turned text
        // isn't taken for slanted. The limit is about 8.6 degrees. A matrix without extent gives
        // false.
        constexpr double kLean = 0.15;
        const Matrix& m = run.toPage;
        const double lengths = std::hypot(m.a, m.b) * std::hypot(m.c, m.d);
        return lengths > 0 && std::abs(m.a * m.c + m.b * m.d) / lengths > kLean;
    }

    std::vector<BlockLook>& looks_;
    std::unordered_multimap<uint64_t, size_t> known_;  // their places
    std::unordered_map<const RunFont*, FontFamilyLook> families_;
    uint32_t last_ = 0;
};

// Works on one page and hands its sheet out by moving it, so Make can run only once. Some members
// hold references to others, so it must not be copied or moved either.
class SheetMaker {
  public:
    SheetMaker(const PageText& page, const TextFlow& flow, const PageInk& ink, const PageGeometry& geometry,
               std::span<const TextMark> marks, bool isTextAlone)
        : page_(page),
          flow_(flow),
          ink_(ink),
          geometry_(geometry),
          marks_(marks),
          isTextAlone_(isTextAlone),
          finder_(sheet_.looks) {}

    // The order of the steps is binding. Fractions need the rules, marks need the fractions,
    // blanks need to know what is raised or lowered, and the looks are packed when nothing changes
    // them any more.
    PageSheet Make() {
        const TextObjects objects(page_, flow_);
        ForEachWord(
            page_, flow_, [&](const PageWord& word) { TakeWord(word); }, &objects);
        Orient();
        // A copy that may be changed and grows at its end. Up to the length of the flow's text
        // both share their indices.
        sheet_.text = flow_.text;
        looks_.assign(flow_.text.size(), 0);
        std::vector<Rect> sideways;
        MeasureLines();
        for (const PageWord& word : words_) {
            // One infinite or undefined coordinate makes the whole sum so, and a single test finds
            // it. Such words would spoil the medians and boxes.
            if (word.size <= 0.01 || !std::isfinite(word.start.x + word.start.y + word.end.x + word.end.y)) continue;
            // When only the text is wanted, hidden and stamped words are kept as well, since no
            // picture will show them.
            if (!isTextAlone_ && IsClippedAway(word)) continue;
            const Point start = toSheet_.Apply(word.start), end = toSheet_.Apply(word.end);
            // Runs along the baseline from start to end, so for level words it has no height. The
            // test for sideways words below builds on that.
            const Rect box = Rect{start.x, start.y, end.x, end.y}.Normalised();
            if (!isTextAlone_ && IsOfDrawing(word)) {
                drawnWords_.emplace_back(box, word.text);
                continue;
            }
            // Some programs draw a sign that belongs to a letter at the paper's corner, and so below its edge.
            const bool isLostSign = box.y0 > sheet_.height - 1 && std::ranges::all_of(word.text, [](char16_t unit) {
                                        return BidiClassOf(unit) == BidiClass::Mark;
                                    });
            // A word may stick out by one size of its letters before it is dropped, as the box
            // leaves out the letters' height.
            if (isLostSign || box.x1 < -word.size || box.x0 > sheet_.width + word.size || box.y1 < -word.size ||
                box.y0 > sheet_.height + word.size)
                continue;
            if (const bool isAcross = IsAcross(word); isAcross || IsOfWatermark(word)) {
                if (isTextAlone_) {
                    AddSideways(word, {box.x0, box.y0, box.x1, box.y0 + std::hypot(end.x - start.x, end.y - start.y)});
                } else if (IsOfWatermark(word) || word.size > kLarge * usualSize_) {
                    AddToWatermark(word, start, end);
                } else {
                    sideways.push_back(box);  // the labels of an axis
                    drawnWords_.emplace_back(box, word.text);
                }
                continue;
            }
            // More than one unit and a box taller than wide: the word runs up or down the page.
            if (box.Height() > box.Width() && box.Height() > word.size / 2 && word.text.size() > 1) {
                if (isTextAlone_) AddSideways(word, box);
                // The box of such a word is hardly wider than a line, so it is widened by about
                // the height of its letters. It then counts as a shape from which pictures are
                // built.
                sideways.push_back({box.x0 - word.size * 0.8, box.y0, box.x1 + word.size * 0.3, box.y1});
                drawnWords_.emplace_back(box, word.text);
                continue;
            }
            AddWord(word, box, start.y);
        }
        LevelLines();
        LevelInitials();
        // On the sheet before FindFractions, which looks for bars among them.
        for (const Rect& rule : ink_.rules) sheet_.rules.push_back(toSheet_.Apply(rule));
        fractions_ = FindFractions(sheet_);
        LevelMarks();
        ReadItemSigns();
        ReadSoftHyphens();
        SetBlanks();
        AddInk(std::move(sideways));
        // Bars of fractions are gone from the rules by now; else they could pass for underlines of
        // what stands above.
        FindUnderlines();
        KeepGrounds();
        FindHighlights();
        AddPictureWords();
        if (!isTextAlone_) formulas_.AddPictures();
        AddCheckBoxes();
        StoreLooks();
        PlaceWatermarks();
        return std::move(sheet_);
    }

  private:
    // The text of an item may touch its number: "10." at the side, and the word behind it at a tab stop.
    void TakeWord(const PageWord& word) {
        words_.push_back(word);
        // Only a word at the start of a line can carry the number of an item.
        if (word.place > 0 && flow_.text[word.place - 1] != u'\n') return;
        const size_t length = MarkLengthOf(word.text);
        if (length == 0) return;
        const TextPlace &last = flow_.places[word.place + length - 1], &next = flow_.places[word.place + length];
        // A negative run means that nothing on the page drew the unit, and so there is no place at
        // which to cut.
        if (last.run < 0 || next.run < 0) return;
        // Ideographs have no blank in front of them. Other text is drawn for itself.
        const bool isApart = last.run != next.run && next.unit == 0;
        if (!isApart && !IsIdeographic(word.text[length])) return;
        PageWord &mark = words_.back(), text = word;
        mark.text = word.text.substr(0, length);
        const TextRun& run = page_.Run(next.run);
        // The cut lies where the next unit starts in its own run. The mark ends there and the text
        // begins there.
        mark.end = text.start = run.At(CharOffsetInRun(run, static_cast<size_t>(next.unit)).start, 0);
        text.text.remove_prefix(length);
        text.place += length;
        // No blank stood between them in the text. SetBlanks decides from the gap whether there is
        // one.
        text.followsBlank = false;
        text.blanks = 0;
        text.blankWidth = 0;
        // The mark was changed in place before this, as adding a word may move the others and end
        // the reference.
        words_.push_back(text);
    }

    void Orient() {
        // Few headings that stand over narrow columns may have more letters than all that is level.
        size_t words[kTurns] = {};
        int64_t rightToLeft = 0, others = 0;
        const Matrix& toShown = geometry_.UserToShown();
        for (const PageWord& word : words_) {
            const Point direction = toShown.ApplyVector({word.end.x - word.start.x, word.end.y - word.start.y});
            // Each word votes for one of the four turns with the number of words in it; slanted
            // ones abstain.
            if (!IsAslant(direction)) words[TurnOf(direction)] += CountWords(word.text);
            for (const char16_t unit : word.text) {
                if (IsRightToLeft(unit)) {
                    ++rightToLeft;
                } else if (base::IsLetterOrDigit(unit) && unit > u'9') {
                    // Digits and most signs below the letters are used by both kinds of script, so
                    // they don't count.
                    ++others;
                }
            }
        }
        // With equal votes the smallest turn wins, and a page without words stays as it is.
        sheet_.quarterTurn = static_cast<int32_t>(std::ranges::max_element(words) - words);
        // A page with mostly right-to-left letters is mirrored, so that the later steps find its
        // lines running with growing x like all others.
        sheet_.isMirrored = rightToLeft > others;
        sheet_.width = geometry_.Width();
        sheet_.height = geometry_.Height();
        // For one or three quarters the sides change places. ShownToSheet is given the unturned
        // geometry and allows for this itself.
        if (sheet_.quarterTurn % 2) std::swap(sheet_.width, sheet_.height);
        toSheet_ = toShown * ShownToSheet(geometry_, sheet_.quarterTurn, sheet_.isMirrored);
    }

    void AddWord(const PageWord& word, const Rect& box, double y) {
        SheetWord& added = sheet_.words.emplace_back();
        added.left = static_cast<float>(box.x0);
        added.right = static_cast<float>(box.x1);
        added.y = static_cast<float>(y);
        added.size = static_cast<float>(word.size);
        added.start = static_cast<uint32_t>(word.place);
        added.end = static_cast<uint32_t>(word.place + word.text.size());
        added.blankWidth = static_cast<float>(word.blankWidth);
        added.blanks = word.blanks;
        added.followsBlank = word.followsBlank;
        added.isInvisible = word.isInvisible;
        added.cell = word.cell;
        // The marks are searched by halving, so the ink must list them in rising order of place.
        // Only an exact match counts.
        if (const int32_t run = flow_.places[word.place].run; run >= 0) {
            const int32_t place = page_.Run(run).OpSeq;
            const auto mark = std::ranges::lower_bound(ink_.textMarks, place, {}, &PageInk::Mark::place);
            if (mark != ink_.textMarks.end() && mark->place == place) added.mark = mark->mark;
        }
        // Kept in step with the words: each added word adds one entry.
        formulaFonts_.push_back(FormulaFontOfWord(word));
        // The marks are in the coordinates of the page, not of the sheet, so the word is compared
        // before it is turned.
        const Rect onPage = Rect{word.start.x, word.start.y, word.end.x, word.end.y}.Normalised();
        std::vector<const TextMark*> marks;
        for (const TextMark& mark : marks_) {
            // A first, rough choice with one size of letters to spare. Marked then tests each
            // letter by itself.
            const double reach = word.size;
            if (mark.box.x0 < onPage.x1 + reach && mark.box.x1 > onPage.x0 - reach && mark.box.y0 < onPage.y1 + reach &&
                mark.box.y1 > onPage.y0 - reach)
                marks.push_back(&mark);
        }
        int32_t lastRun = -1;
        uint32_t look = 0;
        for (size_t i = added.start; i < added.end; ++i) {
            const TextPlace& place = flow_.places[i];
            if (place.run >= 0) {
                const TextRun& run = page_.Run(place.run);
                // Looked up only when the run changes. A unit without a run, such as a blank,
                // keeps the look of the one before it.
                if (place.run != lastRun) look = finder_.Of(run);
                lastRun = place.run;
                sheet_.text[i] = MeaningOfSign(run.font->face->Description(), sheet_.text[i]);
                if (IsStretch(added, i)) sheet_.text[i] = kNoLetter;
                if (IsShownSoftHyphen(added, i)) sheet_.text[i] = u'-', hasShownSoftHyphens_ = true;
            }
            looks_[i] = marks.empty() || place.run < 0 ? look : Marked(place, look, marks);
        }
    }

    // What a stamp says belongs to its picture.
    bool IsOfDrawing(const PageWord& word) const {
        const int32_t run = flow_.places[word.place].run;
        // Without an annotation the text belongs to the page itself, even if it lies over a
        // drawing.
        if (run < 0 || page_.Run(run).annotation == 0) return false;
        const Point middle{(word.start.x + word.end.x) / 2, (word.start.y + word.end.y) / 2};
        return std::ranges::any_of(ink_.drawings, [&](const Rect& box) { return box.Contains(middle); });
    }

    // Web pages in print keep what was scrolled out of sight.
    bool IsClippedAway(const PageWord& word) const {
        const int32_t run = flow_.places[word.place].run;
        if (run < 0) return false;
        const Rect box = Rect{word.start.x, word.start.y, word.end.x, word.end.y}.Normalised();
        const Rect& clip = ink_.ClipOf(page_.Run(run).OpSeq);
        // The box is only a baseline, so the word counts as hidden when it is more than one size
        // of its letters away from what is visible.
        const double reach = word.size;
        return box.x1 + reach < clip.x0 || box.x0 - reach > clip.x1 || box.y1 + reach < clip.y0 ||
               box.y0 - reach > clip.y1;
    }

    // Some fonts call every hyphen a soft one. Within a line that can't be seen.
    bool IsShownSoftHyphen(const SheetWord& word, size_t i) const {
        // At the end of a word a soft hyphen may be a real one, so it isn't decided here.
        // ReadSoftHyphens does that when all words are known.
        if (sheet_.text[i] != kSoftHyphen || i + 1 == word.end) return false;
        const TextPlace& place = flow_.places[i];
        const CharExtent extent = CharOffsetInRun(page_.Run(place.run), static_cast<size_t>(place.unit));
        // A hyphen with a width of its own takes up room within the line, and so must be shown.
        return extent.end > extent.start;
    }
    void ReadSoftHyphens() {
        // One shown within a word proves that the font uses this sign for all hyphens. Those at
        // the ends of words are then changed as well.
        if (!hasShownSoftHyphens_) return;
        for (const SheetWord& word : sheet_.words) {
            char16_t& last = sheet_.text[word.end - 1];
            if (last == kSoftHyphen) last = u'-';
        }
    }

    // Arabic lines are stretched within their words, and some programs don't say what that sign is.
    bool IsStretch(const SheetWord& word, size_t i) const {
        const std::u16string_view text = flow_.text;
        const char16_t sign = text[i];
        // Widened to the whole row of equal signs and read from the flow's text: in the sheet's
        // text AddWord has already replaced the earlier ones of the row.
        size_t before = i, after = i + 1;  // of the same ones in a row
        while (before > word.start && text[before - 1] == sign) --before;
        while (after < word.end && text[after] == sign) ++after;
        const bool isFirst = before == word.start, isLast = after == word.end;
        // A word of nothing but this sign is no stretch. Otherwise each neighbour there is must be
        // a letter of a script that stretches.
        if ((isFirst && isLast) || !(isFirst || IsInStretchedWord(text[before - 1])) ||
            !(isLast || IsInStretchedWord(text[after])))
            return false;
        const TextPlace& place = flow_.places[i];
        // Where the sign's meaning was only guessed, its place among such letters is enough. A
        // known sign has to be the stretch itself.
        if (IsTextGuessed(page_.Run(place.run), static_cast<size_t>(place.unit))) return true;
        if (sign != kStretch) return false;
        // Behind a single letter it belongs to an abbreviation, as that of the year.
        return !isFirst && (!isLast || (before > word.start + 1 && IsInStretchedWord(text[before - 2])));
    }

    // Most lines slope alike, also on a scan that lies askew.
    void MeasureLines() {
        constexpr double kSteepest = 0.26;  // 15 degrees
        std::vector<base::WeightedValue> slopes, sizes;
        for (const PageWord& word : words_) {
            const double angle = AngleOf(word);
            // What is written across the page, or sideways, tells only where there is nothing else.
            const double weight = static_cast<double>(word.text.size()) * (std::abs(angle) < kSteepest ? 1 : 1e-6);
            slopes.push_back({angle, weight});
            sizes.push_back({word.size, weight});
        }
        // Slope and usual size stay 0 on a page without words.
        if (words_.empty()) return;
        slope_ = base::MedianOf(std::move(slopes));
        usualSize_ = base::MedianOf(std::move(sizes));
    }
    // As its letters are written. Those of a word may stand higher and lower, as in formulas.
    double AngleOf(const PageWord& word) const {
        const int32_t run = flow_.places[word.place].run;
        // Nothing is known of such a word, so it is taken to follow the lines and is never found
        // to be across.
        if (run < 0) return slope_;
        const Matrix& toPage = page_.Run(run).toPage;
        const Point along = toSheet_.ApplyVector({toPage.a, toPage.b});
        return std::atan2(along.y, along.x);
    }
    // Neither along the lines nor sideways.
    bool IsAcross(const PageWord& word) const {
        constexpr double kQuarter = std::numbers::pi / 2, kLeast = 0.09;  // 5 degrees
        // The distance to the nearest quarter turn. A word at 90 degrees to the lines gives 0 and
        // is no watermark for that; one at 45 degrees gives 45 and is across.
        return std::abs(std::remainder(AngleOf(word) - slope_, kQuarter)) > kLeast;
    }
    bool IsOfWatermark(const PageWord& word) const {
        const int32_t run = flow_.places[word.place].run;
        return run >= 0 && page_.Run(run).isWatermark;
    }

    // The words of a line one behind the other. Its box is level; it is turned when all are known.
    void AddToWatermark(const PageWord& word, Point start, Point end) {
        const int32_t run = flow_.places[word.place].run;
        if (run < 0) return;
        const double angle = AngleOf(word), cosine = std::cos(angle), sine = std::sin(angle);
        // Turns the coordinates so that the slanted line runs level. All words of one line then
        // have the same distance across, and their boxes can be united.
        const double across = cosine * start.y - sine * start.x, along = cosine * start.x + sine * start.y;
        const double length = std::hypot(end.x - start.x, end.y - start.y);
        const Rect box{along, across - 0.75 * word.size, along + length, across + 0.25 * word.size};
        if (!sheet_.grounds.empty()) {
            SheetGround& last = sheet_.grounds.back();
            // The same angle and less than half a letter between the lines: the word continues the
            // last watermark. Only the last is tried, so the words have to come in order.
            if (std::abs(last.watermark.angle - angle) < 0.01 && std::abs(last.box.y0 - box.y0) < word.size / 2) {
                last.watermark.text += (word.followsBlank ? u" " : u"") + std::u16string(word.text);
                last.box = last.box.United(box);
                return;
            }
        }
        sheet_.grounds.push_back({.box = box,
                                  .watermark = {.text = std::u16string(word.text),
                                                .look = sheet_.looks[finder_.Of(page_.Run(run))],
                                                .opacity = ink_.OpacityOf(page_.Run(run).OpSeq),
                                                .angle = angle}});
    }
    void PlaceWatermarks() {
        for (SheetGround& ground : sheet_.grounds) {
            double& angle = ground.watermark.angle;
            // Grounds without text aren't watermarks, and their boxes already lie where they
            // belong.
            if (ground.watermark.text.empty()) continue;
            const double x = (ground.box.x0 + ground.box.x1) / 2, y = (ground.box.y0 + ground.box.y1) / 2;
            // Turns the middle of the level box back: at 90 degrees (100, -20) goes to (20, 100).
            // The box is moved there but stays level, and the angle, now in degrees, says how it
            // is turned.
            const double toX = std::cos(angle) * x - std::sin(angle) * y,
                         toY = std::sin(angle) * x + std::cos(angle) * y;
            ground.box = Matrix::Translate(toX - x, toY - y).Apply(ground.box);
            angle *= 180 / std::numbers::pi;
        }
    }

    // Below the page, a row for each of its lines.
    void AddSideways(const PageWord& word, const Rect& box) {
        constexpr double kBlank = 0.3, kRows = 3;  // in letters
        double left = 0;
        // Right edges less than half a letter apart mean the same line, so the word goes behind
        // the last one with a small blank.
        if (lastSideways_ && std::abs(lastSideways_->x1 - box.x1) < word.size / 2) {
            left = sheet_.words.back().right + kBlank * word.size;
        } else {
            // On a height of 800 with letters of 10, the first row stands at 830 and the next at
            // 860, so none meets the text of the page or another row.
            sidewaysRow_ = std::max(sidewaysRow_, sheet_.height) + kRows * word.size;
        }
        lastSideways_ = box;
        // The height of a word that runs down the page becomes its width here.
        AddWord(word, {left, sidewaysRow_ - word.size, left + box.Height(), sidewaysRow_}, sidewaysRow_);
    }

    // Programs that set formulas have fonts of signs alone.
    FormulaFont FormulaFontOfWord(const PageWord& word) {
        FormulaFont found = FormulaFont::None;
        for (size_t i = word.place; i < word.place + word.text.size(); ++i) {
            const int32_t run = flow_.places[i].run;
            if (run < 0) continue;
            const RunFont* font = page_.Run(run).font;
            const auto [known, isNew] = knownFormulaFonts_.try_emplace(font);
            if (isNew) known->second = FormulaFontOf(font->face->Description().baseName);
            // The largest value among the fonts of the word wins, so the order of FormulaFont's
            // values matters.
            found = std::max(found, known->second);
        }
        return found;
    }

    uint32_t Marked(const TextPlace& place, uint32_t plain, const std::vector<const TextMark*>& marks) {
        constexpr double kAbove = 0.3;  // in letters
        const TextRun& run = page_.Run(place.run);
        const CharExtent extent = CharOffsetInRun(run, static_cast<size_t>(place.unit));
        // A point in the middle of the letter, a little above its baseline, decides whether a mark
        // covers it. A mark that only touches the letter has no effect.
        const Point middle = run.At((extent.start + extent.end) / 2, kAbove * run.fontSize * run.font->em);
        BlockLook look = sheet_.looks[plain];
        // Kinds of marks add up. Of two links or two highlights over one letter, the later in the
        // list stays.
        for (const TextMark* mark : marks) {
            if (!mark->box.Contains(middle)) continue;
            switch (mark->kind) {
                case TextMark::Kind::Link:
                    look.link = mark->link;
                    look.linkedPage = mark->linkedPage;
                    look.linkedPoint = mark->linkedPoint;
                    break;
                case TextMark::Kind::Highlight:
                    look.highlight = mark->color;
                    break;
                case TextMark::Kind::Underline:
                    look.isUnderlined = true;
                    break;
                case TextMark::Kind::StrikeOut:
                    look.isStruck = true;
                    break;
            }
        }
        return finder_.Index(look);
    }

    // Those of a page that was scanned askew run up or down. Else each would be cut into several.
    void LevelLines() {
        constexpr double kMost = 0.1, kLeast = 0.001;
        std::vector<SheetWord>& words = sheet_.words;
        std::vector<base::WeightedValue> slopes;
        for (size_t i = 1; i < words.size(); ++i) {
            const double along = words[i].left - words[i - 1].left;
            // Only steps to the right between words with a blank between them count, and longer
            // ones count more. That leaves out the jumps to the next line.
            if (words[i].followsBlank && along > 0) slopes.push_back({(words[i].y - words[i - 1].y) / along, along});
        }
        const double slope = base::MedianOf(std::move(slopes));
        // Below the first limit there is nothing to gain, and above the second it is no askew
        // scan.
        if (std::abs(slope) < kLeast || std::abs(slope) > kMost) return;
        for (SheetWord& word : words) {
            // Both shifts are taken from the old place before either is applied. With a slope of
            // 0.02, a word at 500 moves up by 10. For such small angles this is as good as a turn.
            const double down = slope * word.left, along = slope * word.y;
            word.y -= static_cast<float>(down);
            word.left += static_cast<float>(along);
            word.right += static_cast<float>(along);
        }
    }

    // A large letter that begins a chapter reaches down into the lines beside it: it is one of the first word, and the
    // lines begin below it.
    void LevelInitials() {
        constexpr double kLarger = 1.7, kNear = 0.9, kSameTop = 0.6, kCapital = 0.7, kLeastDrop = 0.8;
        std::vector<SheetWord>& words = sheet_.words;
        for (size_t i = 0; i + 1 < words.size(); ++i) {
            SheetWord &initial = words[i], &next = words[i + 1];
            const double size = next.size, gap = next.left - initial.right;
            // The upper edges of capitals, at 0.7 of the size. An initial of 40 on a baseline of
            // 121 and text of 10 on 100 both begin at 93, and so belong together.
            const double top = initial.y - kCapital * initial.size, nextTop = next.y - kCapital * size;
            const auto text = std::u16string_view(sheet_.text).substr(initial.start, initial.end - initial.start);
            // Two units allow for a quotation mark beside the letter. Since the initial must reach
            // down by 0.8 of the text's size, a large first letter on the same baseline isn't
            // touched.
            if (text.size() > 2 || std::ranges::none_of(text, base::IsLetterOrDigit) || initial.size < kLarger * size ||
                std::abs(gap) > kNear * size || std::abs(top - nextTop) > kSameTop * size ||
                initial.y - next.y < kLeastDrop * size)
                continue;
            const double bottom = initial.y + kCapital * size, side = initial.right + 2 * size;
            for (size_t k = i + 2; k < words.size() && words[k].y > next.y - size && words[k].y < bottom; ++k) {
                // Lines beside the initial are indented by its width. Moving their first words to
                // its left side makes them begin where the lines below do.
                const bool beginsLine = words[k].y > words[k - 1].y + size / 2 && words[k].left < side;
                if (beginsLine) words[k].left = initial.left;
            }
            for (uint32_t unit = initial.start; unit < initial.end; ++unit) {
                // The initial takes the size of the text; isInitial alone still tells what it was.
                BlockLook look = sheet_.looks[looks_[unit]];
                look.size = RoundedSize(size);
                looks_[unit] = finder_.Index(look);
            }
            initial.isInitial = true;
            initial.y = next.y;
            initial.size = next.size;
            // Ends at the next word, less any blank that was drawn, so that SetBlanks sees no gap
            // within the first word.
            initial.right = next.left - (next.blanks > 0 ? next.blankWidth : 0);
        }
    }

    // LibreOffice's font of signs stands for two others, whose codes are the same. In front of an item they are mostly
    // those of Wingdings.
    void ReadItemSigns() {
        constexpr double kLeastGap = 0.42;                           // of the size of letters
        constexpr char16_t kBullet = 0xF0B7, kPlainBullet = 0x2022;  // Symbol's, and for signs that nobody knows
        const std::vector<SheetWord>& words = sheet_.words;
        for (size_t i = 0; i + 1 < words.size(); ++i) {
            const SheetWord &sign = words[i], &next = words[i + 1];
            // The code as it was drawn. In the sheet's text AddWord may have replaced it already.
            const char16_t unit = flow_.text[sign.start];
            // The sign must be a single one from this range, first on its line, and have a word
            // behind it.
            const bool isAlone = sign.end == sign.start + 1 && unit >= 0xF020 && unit <= 0xF0FF && unit != kBullet &&
                                 (i == 0 || std::abs(words[i - 1].y - sign.y) > sign.size / 2) &&
                                 std::abs(next.y - sign.y) < sign.size / 2;
            const int32_t run = flow_.places[sign.start].run;
            if (!isAlone || run < 0 ||
                page_.Run(run).font->face->Description().baseName.find("OpenSymbol") == std::string::npos)
                continue;
            char16_t& shown = sheet_.text[sign.start];
            // A wide gap behind the sign shows that it stands in front of an item. If no meaning
            // is found, the raw code would remain, and the line below puts a plain bullet in its
            // place.
            if (next.left - sign.right > kLeastGap * sign.size) shown = MeaningOfSign(SignFont::Wingdings, unit);
            if (shown == unit) shown = kPlainBullet;
        }
    }

    // Marks of footnotes, exponents and indices stand off the line that they belong to. Word processors make them
    // smaller by themselves.
    void LevelMarks() {
        constexpr double kSmaller = 0.87, kLeast = 0.1, kMost = 0.7, kNear = 0.3;  // the last of the larger letters
        std::vector<SheetWord>& words = sheet_.words;
        std::vector<size_t> parts(words.size());  // of fractions: what stands above a bar is no exponent of the rest
        size_t part = 0;
        for (const Fraction& fraction : fractions_) {
            for (const WordIndices* side : {&fraction.above, &fraction.below}) {
                ++part;
                for (const uint32_t i : *side) parts[i] = part;
            }
        }
        const auto belongs = [&](const SheetWord& mark, const SheetWord& other) {
            // Words outside all fractions have part 0. Those above and below a bar have different
            // numbers, so neither side can become the other's exponent.
            if (parts[static_cast<size_t>(&mark - words.data())] != parts[static_cast<size_t>(&other - words.data())])
                return false;
            const double offset = std::abs(mark.y - other.y), height = other.size;
            const double gap = std::max(mark.left - other.right, other.left - mark.right);
            // Next to letters of 12, a mark must be smaller than 10.4 and stand between 1.2 and
            // 8.4 off their line. Less is chance, more is another line.
            return mark.size < kSmaller * height && offset > kLeast * height && offset < kMost * height &&
                   gap < kNear * height;
        };
        // What stands within brackets is none of theirs, however high they are.
        const auto isSign = [&](const SheetWord& other, std::u16string_view signs) {
            return other.end == other.start + 1 && signs.find(sheet_.text[other.start]) != signs.npos;
        };
        for (size_t i = 0; i < words.size(); ++i) {
            constexpr uint32_t kLongest = 12;
            SheetWord& word = words[i];
            // Marks are short. A longer word in small letters is text of its own.
            if (word.end - word.start > kLongest) continue;
            const SheetWord* base = nullptr;
            // The word in front is preferred, as marks mostly follow what they belong to. The one
            // behind is tried only if that fails.
            if (i > 0 && belongs(word, words[i - 1]) && !isSign(words[i - 1], u"([{")) base = &words[i - 1];
            if (!base && i + 1 < words.size() && belongs(word, words[i + 1]) && !isSign(words[i + 1], u")]}"))
                base = &words[i + 1];
            if (!base) continue;
            // Has to be read before the word is moved to the line of its base.
            const bool isRaised = word.y < base->y;
            for (uint32_t unit = word.start; unit < word.end; ++unit) {
                BlockLook look = sheet_.looks[looks_[unit]];
                (isRaised ? look.isRaised : look.isLowered) = true;
                look.size = RoundedSize(base->size);
                looks_[unit] = finder_.Index(look);
            }
            // With its new place and size the mark looks like ordinary text, so a second mark
            // directly behind it finds its base here.
            word.y = base->y;
            word.size = base->size;
        }
    }

    // Programs draw a blank for each place where a word could be divided, and the letters over it.
    void SetBlanks() {
        constexpr double kLeast = 0.1, kLeastDrawn = 0.04, kLeastInMark = 0.18, kSameLine = 0.3, kNear = 0.3;
        const auto isLowered = [&](const SheetWord& word) { return sheet_.looks[looks_[word.start]].isLowered; };
        for (size_t i = 1; i < sheet_.words.size(); ++i) {
            const SheetWord& before = sheet_.words[i - 1];
            SheetWord& word = sheet_.words[i];
            // The first word of a line has no neighbour to measure from and keeps what was read.
            if (std::abs(word.y - before.y) > kSameLine * word.size) continue;
            // The distance whichever of the two stands first, and negative where they overlap.
            const double gap = std::max(word.left - before.right, before.left - word.right);
            // The letters of an index are upright and slanted ones in turn, with some room between them.
            const double least = word.size * (word.blanks == 0 && isLowered(before) && isLowered(word) ? kLeastInMark
                                              : word.followsBlank                                      ? kLeastDrawn
                                                                                                       : kLeast);
            // With letters of 10, a gap of 0.7 is a blank if one was drawn there, as 0.4 is enough
            // then, but not otherwise, where it takes 1.0.
            word.followsBlank = gap > least;
            // The mark of a footnote, and the rest of a stretched word. A mark that stands closer to the next word is
            // its own, as numbers of sentences are.
            const SheetWord* const next = i + 1 < sheet_.words.size() ? &sheet_.words[i + 1] : nullptr;
            const bool isOfNext = next && std::abs(next->y - word.y) <= kSameLine * word.size &&
                                  std::max(next->left - word.right, word.left - next->right) < gap;
            const bool isMark = sheet_.looks[looks_[word.start]].isRaised && word.blanks == 0 && !isOfNext;
            const bool isStretched = sheet_.text[before.end - 1] == kNoLetter || sheet_.text[word.start] == kNoLetter;
            // Overrides the measured gap: a raised mark without a drawn blank, and the rest of a
            // stretched word, join what stands before them unless the gap is wide.
            if ((isMark || isStretched) && gap < kNear * word.size) word.followsBlank = false;
            // A drawn blank may reach under the next word. It counts only as far as there is room.
            word.blankWidth = static_cast<float>(std::clamp<double>(word.blankWidth, 0, std::max(gap, 0.0)));
            if (word.blankWidth <= 0 || !word.followsBlank) word.blanks = 0;
            // Several blanks in less than 0.6 of a letter are one to the eye.
            if (word.blanks > 1 && gap < 0.6 * word.size) word.blanks = 1;
        }
    }

    // Order matters here too. Check boxes are taken out before the shapes become pictures, and
    // fractions and drawn signs are settled before pictures are sought. The given shapes are the
    // boxes of sideways words.
    void AddInk(std::vector<Rect> shapes) {
        const auto placed = [&](const Rect& box) { return toSheet_.Apply(box); };
        std::vector<Rect> images;
        for (const PageInk::Area& area : ink_.areas) sheet_.areas.push_back({placed(area.box), area.color});
        // Formulas are still read as text, but no shape or image is added.
        if (isTextAlone_) {
            std::vector<Rect> none;
            formulas_.Read(fractions_, none, none);
            return;
        }
        for (const Rect& image : ink_.images) images.push_back(placed(image));
        for (const Rect& shape : ink_.shapes) shapes.push_back(placed(shape));
        checkBoxes_ = TakeCheckBoxes(sheet_, shapes);
        std::vector<Rect> boxes;
        for (const Rect& box : ink_.boxes) boxes.push_back(placed(box));
        const std::vector<Rect> charts = BoxesOfCharts(sheet_, boxes, shapes);
        for (const Rect& box : HollowBoxes(sheet_, boxes)) shapes.push_back(box);
        shapes.insert(shapes.end(), charts.begin(), charts.end());
        std::vector<Rect> fields;
        for (const Rect& field : ink_.fields) fields.push_back(placed(field));
        std::vector<Rect> squares;
        for (const Rect& square : ink_.squares) squares.push_back(placed(square));
        std::vector<Rect> formulas = FindFormulas(sheet_, formulaFonts_);
        for (const Rect& box : FindHighBrackets(sheet_, fractions_)) {
            // A bracket that overlaps a known formula is part of it and gets no box of its own.
            if (std::ranges::none_of(formulas, [&](const Rect& one) { return !one.Intersected(box).IsEmpty(); }))
                formulas.push_back(box);
        }
        // Fractions name their words by index, so they are sought afresh when Read returns true.
        if (formulas_.Read(fractions_, formulas, shapes)) fractions_ = FindFractions(sheet_);
        WriteFractions(formulas);
        AddDrawnSigns(shapes, std::move(squares));
        FindPictures(sheet_, images, shapes, formulas, fields);
        for (const auto& [box, text] : drawnWords_) {
            const Point middle{(box.x0 + box.x1) / 2, (box.y0 + box.y1) / 2};
            const auto picture = std::ranges::find_if(
                sheet_.pictures, [&](const SheetPicture& one) { return one.box.Contains(middle); });
            // Words that lie in no picture are dropped here: they were kept aside only to describe
            // one.
            if (picture != sheet_.pictures.end()) AddWordsTo(*picture, text);
        }
        for (const auto& [box, mark] : ink_.inkMarks) {
            const Rect own = placed(box);
            const Point middle{(own.x0 + own.x1) / 2, (own.y0 + own.y1) / 2};
            for (SheetPicture& picture : sheet_.pictures) {
                // The first mark whose middle lies in a picture stays; later ones don't replace
                // it.
                if (picture.mark < 0 && picture.box.Contains(middle)) picture.mark = mark;
            }
        }
    }

    // Behind the next word on its line. Says the same of the word that follows it.
    bool HasBlankBefore(const Fraction& fraction) {
        constexpr double kBlank = 0.15, kSameLine = 0.2;  // of the size of letters
        double before = HUGE_VAL, behind = HUGE_VAL;
        SheetWord* next = nullptr;
        for (SheetWord& word : sheet_.words) {
            if (std::abs(word.y - fraction.y) > kSameLine * word.size) continue;
            // Gaps in sizes of letters. A small overlap is allowed, as bars often reach a little
            // beyond their numbers.
            const double left = (fraction.bar.x0 - word.right) / word.size,
                         right = (word.left - fraction.bar.x1) / word.size;
            if (left > -kBlank) before = std::min(before, left);
            if (right < -kBlank || right > behind) continue;
            behind = right;
            next = &word;
        }
        // A side effect that the caller counts on: the nearest word to the right learns whether a
        // blank parts it from the fraction.
        if (next) next->followsBlank = behind > kBlank;
        // With nothing to the left the distance is infinite, which counts as a blank.
        return before > kBlank;
    }

    // "1/2" for a fraction within a line. What would mean something else when it is written like that is a formula, and
    // so are those that belong to one.
    void WriteFractions(std::vector<Rect>& formulas) {
        std::vector<SheetWord>& words = sheet_.words;
        std::vector<std::pair<uint32_t, Rect>> slashes;  // before which word, and where
        for (const Fraction& fraction : fractions_) {
            const Rect& bar = fraction.bar;
            const Point middle{(bar.x0 + bar.x1) / 2, (bar.y0 + bar.y1) / 2};
            // Formulas show their own fractions. As the list grows in this loop, a fraction inside
            // one that was just added is skipped, too.
            if (std::ranges::any_of(formulas, [&](const Rect& formula) { return formula.Contains(middle); })) continue;
            if (!fraction.isPlain) {
                formulas.push_back(fraction.box);
                continue;
            }
            const auto place = [&](const WordIndices& part, double from, double to) {
                // Shares the space evenly among the words. For a bar from 100 to 110 the upper
                // part gets 100 to 104, the slash 104 to 106 and the lower part 106 to 110.
                const double step = (to - from) / static_cast<double>(part.size());
                for (size_t i = 0; i < part.size(); ++i) {
                    SheetWord& word = words[part[i]];
                    word.left = static_cast<float>(from + step * static_cast<double>(i));
                    word.right = static_cast<float>(word.left + step);
                    word.y = static_cast<float>(fraction.y);
                    word.followsBlank &= i > 0;
                }
            };
            // Asked before the parts move onto the line, where they would be taken for the
            // neighbours.
            const bool followsBlank = HasBlankBefore(fraction);
            place(fraction.above, bar.x0, bar.x0 + 0.4 * bar.Width());
            place(fraction.below, bar.x0 + 0.6 * bar.Width(), bar.x1);
            words[fraction.above[0]].followsBlank = followsBlank;
            slashes.emplace_back(fraction.below[0],
                                 Rect{bar.x0 + 0.4 * bar.Width(), bar.y0, bar.x0 + 0.6 * bar.Width(), bar.y1});
            // The bar has become a slash and must not be read again as a line or an underline.
            std::erase(sheet_.rules, bar);
        }
        // From the last word to the first: each insertion shifts only what comes after it, so the
        // indices still to be used stay right.
        std::ranges::sort(slashes, std::greater(), &std::pair<uint32_t, Rect>::first);
        for (const auto& [next, box] : slashes) {
            InsertSign(next, box, u'/');
            // InsertSign puts a blank before the word behind the sign. A slash has none on either
            // side.
            words[next].followsBlank = words[next + 1].followsBlank = false;
        }
    }

    // Signs that are drawn in front of words: slides have small balls and triangles there, forms boxes to tick.
    void AddDrawnSigns(std::vector<Rect>& shapes, std::vector<Rect> squares) {
        constexpr double kLeast = 0.15, kMost = 0.8, kFarthest = 2.5, kMiddle = 0.3;  // of the size of letters
        constexpr size_t kMostShapes = 500;
        constexpr char16_t kBullet = 0x2022, kEmptyBox = 0x2610, kCrossedBox = 0x2612;
        // Each word is compared with every shape, and a page with this many is a drawing rather
        // than a list.
        if (shapes.size() + squares.size() > kMostShapes) return;
        const std::vector<SheetWord>& words = sheet_.words;
        for (size_t i = 0; i < words.size(); ++i) {
            // A copy, since inserting a sign may move the words while the tests below still use
            // this one.
            const SheetWord word = words[i];
            // Where the word in front ends, or -1 if this is the first on its line.
            const double before = i > 0 && std::abs(words[i - 1].y - word.y) < word.size / 2 ? words[i - 1].right : -1;
            const auto isBefore = [&](const Rect& box) {
                const double gap = word.left - box.x1, middle = word.y - kMiddle * word.size;
                // The shape must stand at half the height of the letters, at most 2.5 letters in
                // front, and behind any word that comes before.
                return std::abs((box.y0 + box.y1) / 2 - middle) < kMiddle * word.size && gap > 0 &&
                       gap < kFarthest * word.size && (before < 0 || before > word.left || before < box.x0 + 1);
            };
            const auto isBullet = [&](const Rect& box) {
                return std::max(box.Width(), box.Height()) < kMost * word.size &&
                       std::min(box.Width(), box.Height()) > kLeast * word.size && isBefore(box);
            };
            // Squares come first and may stand in the middle of a line, as in forms. Balls count
            // only at its start.
            if (const auto square = std::ranges::find_if(squares, isBefore); square != squares.end()) {
                const Rect box{square->x0 - 1, square->y0 - 1, square->x1 + 1, square->y1 + 1};
                const auto isInside = [&](const Rect& mark) {
                    return mark.x0 > box.x0 && mark.x1 < box.x1 && mark.y0 > box.y0 && mark.y1 < box.y1;
                };
                std::erase_if(sheet_.rules, isInside);
                // Any shape inside makes the box a crossed one. The index steps over the new sign,
                // and the loop then steps over its word.
                InsertSign(i++, *square, std::erase_if(shapes, isInside) > 0 ? kCrossedBox : kEmptyBox);
                // Each square serves one word only.
                squares.erase(square);
            } else if (const auto shape = std::ranges::find_if(shapes, isBullet); before < 0 && shape != shapes.end()) {
                InsertSign(i++, *shape, kBullet);
                std::erase_if(shapes, isBullet);  // several make up a ball
            }
        }
    }
    void InsertSign(size_t next, const Rect& box, char16_t sign) {
        std::vector<SheetWord>& words = sheet_.words;
        // Starts as a copy of the word behind, so line, size, cell and the blank in front carry
        // over.
        SheetWord mark = words[next];
        mark.left = static_cast<float>(box.x0);
        mark.right = static_cast<float>(box.x1);
        // The sign's text goes behind all other text. No range of another word changes, but the
        // sign has no place in the flow.
        mark.start = static_cast<uint32_t>(sheet_.text.size());
        mark.end = mark.start + 1;
        mark.mark = -1;
        sheet_.text += sign;
        // Read before the insertion, after which the index means the sign itself.
        looks_.push_back(looks_[words[next].start]);
        words[next].followsBlank = true;
        words.insert(words.begin() + static_cast<ptrdiff_t>(next), mark);
        formulaFonts_.insert(formulaFonts_.begin() + static_cast<ptrdiff_t>(next), FormulaFont::None);
    }

    void AddPictureWords() {
        std::vector<Rect> boxes;
        for (const SheetPicture& picture : sheet_.pictures) boxes.push_back(picture.box);
        const std::vector<InlinePicture> found = FindInlinePictures(sheet_, boxes);
        // From the back, so that the places found for earlier pictures aren't shifted.
        for (auto inlined = found.rbegin(); inlined != found.rend(); ++inlined) {
            SheetPicture& picture = sheet_.pictures[inlined->picture];
            picture.isWord = true;
            SheetWord& word = InsertSign(kPictureSign, picture.box, *inlined);
            word.mark = picture.mark;
            word.picture = static_cast<int32_t>(inlined->picture);
        }
    }

    // Boxes to tick are signs of the text: so people can tick them.
    void AddCheckBoxes() {
        constexpr char16_t kEmpty = 0x2610, kTicked = 0x2612;
        std::vector<Rect> boxes;
        for (const CheckBox& one : checkBoxes_) boxes.push_back(one.box);
        // A tick may have been drawn as a letter. What stands within a box goes, since the sign
        // replaces both.
        std::erase_if(sheet_.words, [&](const SheetWord& word) {
            return std::ranges::any_of(boxes, [&](const Rect& box) { return box.Contains(MiddleOfWord(word)); });
        });
        const std::vector<InlinePicture> found = FindInlinePictures(sheet_, boxes);
        for (auto inlined = found.rbegin(); inlined != found.rend(); ++inlined) {
            const CheckBox& box = checkBoxes_[inlined->picture];
            SheetWord& sign = InsertSign(box.isTicked ? kTicked : kEmpty, box.box, *inlined);
            // People need room around a box, so there is a blank on either side however narrow the
            // gap is.
            sign.followsBlank = true;
            const size_t next = static_cast<size_t>(&sign - sheet_.words.data()) + 1;
            if (next < sheet_.words.size()) sheet_.words[next].followsBlank = true;
        }
    }

    SheetWord& InsertSign(char16_t sign, const Rect& box, const InlinePicture& place) {
        std::vector<SheetWord>& words = sheet_.words;
        SheetWord word;
        word.left = static_cast<float>(box.x0);
        word.right = static_cast<float>(box.x1);
        word.y = static_cast<float>(place.y);
        word.size = static_cast<float>(place.size);
        word.start = static_cast<uint32_t>(sheet_.text.size());
        word.end = word.start + 1;
        sheet_.text += sign;
        // Looks like the word named as its model. An index beyond the words means that there is
        // none, and then a plain look of the right size is used.
        looks_.push_back(place.like < words.size()
                             ? looks_[words[place.like].start]
                             : finder_.Index({.font = u"Times New Roman", .size = RoundedSize(word.size)}));
        const auto added = words.insert(words.begin() + static_cast<ptrdiff_t>(place.word), word);
        // The sign parts two words that were neighbours, so the blank is measured anew for it and
        // for the word behind.
        const auto followsBlank = [&](auto one) {
            return one != words.begin() && one != words.end() &&
                   std::abs(one->left - std::prev(one)->right) > kWordGap * one->size;
        };
        added->followsBlank = followsBlank(added);
        if (std::next(added) != words.end()) std::next(added)->followsBlank = followsBlank(std::next(added));
        // Good only until the next word is added or removed.
        return *added;
    }

    static bool IsLight(uint32_t color) {
        // All three parts of the colour must be at least 200 of 255; a strong yellow, with little
        // blue, isn't light.
        constexpr uint32_t kLight = 0xC8;
        return (color & 0xFF) >= kLight && (color >> 8 & 0xFF) >= kLight && (color >> 16 & 0xFF) >= kLight;
    }

    // Light letters can only be read on the colour that they stand on, where that is known.
    void KeepGrounds() {
        for (const SheetWord& word : sheet_.words) {
            if (!IsLight(sheet_.looks[looks_[word.start]].color)) continue;
            const Point middle{(word.left + word.right) / 2, word.y - 0.3 * word.size};
            // Grounds without text of their own lie behind the words and stay visible, so light
            // letters on them can keep their colour.
            const bool isOnPicture = std::ranges::any_of(sheet_.grounds, [&](const SheetGround& one) {
                return one.watermark.text.empty() && one.box.Contains(middle);
            });
            if (isOnPicture) continue;
            // Searched from the last one drawn, as that lies on top and is the one seen.
            const auto ground = std::find_if(sheet_.areas.rbegin(), sheet_.areas.rend(),
                                             [&](const SheetArea& area) { return area.box.Contains(middle); });
            for (uint32_t i = word.start; i < word.end; ++i) {
                BlockLook look = sheet_.looks[looks_[i]];
                // White on dark blue keeps its colour and gets the blue as highlight. White on a
                // light or unknown ground would vanish, and turns to colour 0.
                if (ground != sheet_.areas.rend() && !IsLight(ground->color)) {
                    look.highlight = ground->color;
                } else {
                    look.color = 0;
                }
                looks_[i] = finder_.Index(look);
            }
        }
    }

    TextColumn ExtentOfLetter(uint32_t i) const {
        const TextPlace& place = flow_.places[i];
        const TextRun& run = page_.Run(place.run);
        const CharExtent extent = CharOffsetInRun(run, static_cast<size_t>(place.unit));
        const double start = toSheet_.Apply(run.At(extent.start, 0)).x, end = toSheet_.Apply(run.At(extent.end, 0)).x;
        // On a mirrored sheet the end of a letter lies left of its start, so the two are put in
        // order.
        return {std::min(start, end), std::max(start, end)};
    }

    // A rule below letters or through them, as long as they are, belongs to them. It may go on below the blank behind
    // them, and below the one in front where other words come before.
    void FindUnderlines() {
        constexpr size_t kMostRules = 2000;
        constexpr double kNearest = 0.03, kFarthest = 0.3, kSameEnd = 2, kThickest = 0.15, kWidestBlank = 0.7;
        // Each rule is compared with every word. With this many the page is a drawing, and its
        // rules stay as they are.
        if (sheet_.rules.size() > kMostRules) return;
        std::erase_if(sheet_.rules, [&](const Rect& rule) {
            if (rule.Width() < 2 * rule.Height()) return false;
            // The extent of the letters that the rule covers, and the end of the last letter in
            // front of it.
            double left = HUGE_VAL, right = -HUGE_VAL, size = 0, before = -HUGE_VAL;
            bool isThrough = false;
            std::vector<uint32_t> letters;
            for (const SheetWord& word : sheet_.words) {
                // Measured down from the baseline. For letters of 10 on 100, a rule at 102 lies
                // under them and one at 97 goes through them.
                const double below = (rule.y0 + rule.y1) / 2 - word.y;
                const bool isUnder = below > kNearest * word.size && below < kFarthest * word.size;
                const bool crosses = below < -0.15 * word.size && below > -0.4 * word.size;
                // Thick bars and rules that end before the word are out at once.
                if (!(isUnder || crosses) || rule.Height() > kThickest * word.size || word.left > rule.x1) continue;
                if (word.right < rule.x0) {
                    before = std::max<double>(before, word.right);
                    continue;
                }
                for (uint32_t i = word.start; i < word.end; ++i) {
                    if (flow_.places[i].run < 0) continue;
                    const TextColumn letter = ExtentOfLetter(i);
                    const double middle = (letter.left + letter.right) / 2;
                    if (middle < rule.x0) before = std::max(before, letter.right);
                    if (middle < rule.x0 || middle > rule.x1) continue;
                    left = std::min(left, letter.left);
                    right = std::max(right, letter.right);
                    letters.push_back(i);
                    isThrough |= crosses;
                    size = std::max<double>(size, word.size);
                }
            }
            // The rule may go on under the blank behind the letters. With letters of 10 that
            // allows 7: an end 5 beyond the last letter is fine, one 10 beyond it makes it a line
            // of its own.
            const double blank = std::max(kSameEnd, kWidestBlank * size);
            // In front it gets as much only where other letters end right at its start, and so a
            // blank lies between. At the start of a line it has to begin with the letters.
            const double inFront = rule.x0 - before < kSameEnd ? blank : kSameEnd;
            if (letters.empty() || left - rule.x0 > inFront || rule.x1 - right > blank) return false;
            for (const uint32_t i : letters) {
                BlockLook look = sheet_.looks[looks_[i]];
                (isThrough ? look.isStruck : look.isUnderlined) = true;
                looks_[i] = finder_.Index(look);
            }
            // The rule now lives on in the looks and leaves the list, so it isn't read as a line a
            // second time.
            return true;
        });
    }

    // Words that are marked with a colour have an area of their own behind them.
    void FindHighlights() {
        constexpr size_t kMostAreas = 2000;
        struct Extent {
            double left = HUGE_VAL, right = -HUGE_VAL, size = 0;
        };
        // The same kind of limit as for underlines, as each word may be compared with every area.
        if (sheet_.areas.empty() || sheet_.areas.size() > kMostAreas) return;
        std::vector<Extent> extents(sheet_.areas.size());
        // One more than the index of the topmost area, with 0 for none.
        std::vector<size_t> behind;  // each word
        for (const SheetWord& word : sheet_.words) {
            const Point middle{(word.left + word.right) / 2, word.y - 0.3 * word.size};
            size_t i = sheet_.areas.size();
            while (i > 0 && !sheet_.areas[i - 1].box.Contains(middle)) --i;
            behind.push_back(i);
            if (i == 0) continue;
            // All words on an area are gathered first. Whether it fits closely can be told only
            // from their whole extent, so the looks are set in a second pass.
            Extent& extent = extents[i - 1];
            extent = {std::min<double>(extent.left, word.left), std::max<double>(extent.right, word.right),
                      std::max<double>(extent.size, word.size)};
        }
        for (size_t w = 0; w < behind.size(); ++w) {
            if (behind[w] == 0) continue;
            const SheetArea& area = sheet_.areas[behind[w] - 1];
            const Extent& extent = extents[behind[w] - 1];
            // An area much larger than its words is the ground of a box or a page, not a
            // highlight, and white marks nothing.
            if (area.color == 0xFFFFFF || !HugsWords(area, extent.left, extent.right, extent.size)) continue;
            for (uint32_t i = sheet_.words[w].start; i < sheet_.words[w].end; ++i) {
                BlockLook look = sheet_.looks[looks_[i]];
                look.highlight = area.color;
                looks_[i] = finder_.Index(look);
            }
        }
    }

    // A blank looks like what stands around it, and is plain between a marked word and others.
    void StoreLooks() {
        for (size_t w = 1; w < sheet_.words.size(); ++w) {
            const SheetWord &before = sheet_.words[w - 1], &word = sheet_.words[w];
            // Signs and pictures have their text behind all others.
            if (std::max(before.end, word.end) > flow_.text.size()) continue;
            // Levelling and signs may have broken the order of the text. Only a true gap between
            // two words in order can be filled.
            if (before.end > word.start || before.end == before.start || word.end == word.start) continue;
            // An underlined word before a plain one gives a plain blank, and so does a plain word
            // before an underlined one. Between words of the same look the blank is like both.
            const uint32_t last = looks_[before.end - 1], next = looks_[word.start];
            const BlockLook& look = sheet_.looks[last];
            const bool isMarked = look.isUnderlined || look.isStruck || look.highlight >= 0 || !look.link.empty() ||
                                  look.linkedPage || look.isBold || look.isItalic;
            std::fill(looks_.begin() + before.end, looks_.begin() + word.start, last != next && isMarked ? next : last);
        }
        // Only the places where the look changes are stored; each entry holds up to the next.
        for (uint32_t i = 0; i < looks_.size(); ++i) {
            if (sheet_.lookStarts.empty() || sheet_.lookStarts.back().look != looks_[i])
                sheet_.lookStarts.push_back({i, looks_[i]});
        }
    }

    const PageText& page_;
    const TextFlow& flow_;
    const PageInk& ink_;
    const PageGeometry& geometry_;
    const std::span<const TextMark> marks_;
    const bool isTextAlone_;
    // Stands before finder_ and formulas_, which are built with references to it. Members are made
    // in the order in which they are declared.
    PageSheet sheet_;
    LookFinder finder_;
    // From the page's own coordinates to the sheet's, as set by Orient. Nothing may be placed
    // before that.
    Matrix toSheet_;
    std::vector<PageWord> words_;
    std::vector<uint32_t> looks_;  // of each unit
    std::unordered_map<const RunFont*, FormulaFont> knownFormulaFonts_;
    // InsertSign for drawn signs keeps it in step with the words, up to and including AddInk.
    std::vector<FormulaFont> formulaFonts_;  // of each word
    std::vector<Fraction> fractions_;
    FormulaWords formulas_{page_, flow_, toSheet_, sheet_, looks_, formulaFonts_};
    static constexpr double kLarge = 1.8;  // letters across the page that are no labels
    // The slope is an angle in radians and the size a median, both set by MeasureLines.
    double slope_ = 0, usualSize_ = 0;
    std::vector<CheckBox> checkBoxes_;
    bool hasShownSoftHyphens_ = false;
    std::vector<std::pair<Rect, std::u16string_view>> drawnWords_;  // that belong to pictures: stamps, slanted labels
    std::optional<Rect> lastSideways_;
    double sidewaysRow_ = 0;
};

}  // namespace

// The turn must not be negative, as it picks a matrix. One quarter takes (x, y) to (height - y,
// x), so text that ran up the page now runs to the right.
Matrix ShownToSheet(const PageGeometry& geometry, int32_t quarterTurn, bool isMirrored) {
    const double width = geometry.Width(), height = geometry.Height();
    const Matrix turns[kTurns] = {{}, {0, 1, -1, 0, height, 0}, {-1, 0, 0, -1, width, height}, {0, -1, 1, 0, 0, width}};
    const Matrix& turn = turns[quarterTurn % kTurns];
    // The mirror comes after the turn and flips the sheet about its own width, which is the page's
    // height when it was turned by an odd number of quarters.
    return isMirrored ? turn * Matrix{-1, 0, 0, 1, quarterTurn % 2 ? height : width, 0} : turn;
}

// With isTextAlone, words that would go into pictures are kept as text, and no pictures are
// sought. The arguments are only referred to, and so must last for the call.
PageSheet MakeSheet(const PageText& page, const TextFlow& flow, const PageInk& ink, const PageGeometry& geometry,
                    std::span<const TextMark> marks, bool isTextAlone) {
    return SheetMaker(page, flow, ink, geometry, marks, isTextAlone).Make();
}

}  // namespace tavro
