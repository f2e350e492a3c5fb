/*
 * Turns the words of one page into the words of a sheet. It first finds which way the text runs,
 * which gives the matrix toSheet_, and then measures the usual slope and size of the lines. With
 * these it sorts each word: into the text, among the marks on the paper, into a drawing, or into a
 * list of upright or slanted words that wait until the level text is known. The steps in Read
 * depend on each other, as each uses members that earlier ones have filled. Letters keep their
 * offsets from the flow throughout, so a sign is replaced in place and not removed.
 */
#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>
#include <set>
#include <unordered_map>

#include "engine/blocks/drawings/touching_shapes.h"
#include "engine/blocks/reader/sheet_draft.h"
#include "engine/blocks/sheet/line_break_marks.h"
#include "engine/blocks/sheet/sheet_lines.h"
#include "engine/blocks/sheet/sheet_places.h"
#include "engine/blocks/sheet/table_rules.h"
#include "engine/content/reading/characters.h"
#include "engine/content/reading/page_words.h"
#include "engine/content/reading/placed_words.h"
#include "engine/fonts/letter_shapes.h"
#include "platform/base/median.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// Watermarks are aslant, and labels of a plan: they don't tell the way up.
bool IsAslant(Point direction) {
    // Compares the shorter side of the direction with the longer one: (10, 2) is still level as 2
    // < 2.7, while (10, 3) is aslant. A direction of no length counts as not aslant.
    constexpr double kLeast = 0.27;  // 15 degrees
    const auto [least, most] = std::minmax({std::abs(direction.x), std::abs(direction.y)});
    return least > kLeast * most;
}

// Lives for one page. The geometry and the marks aren't copied and must outlive Read.
class WordReader : DraftReader {
  public:
    WordReader(SheetDraft& draft, const PageGeometry& geometry, std::span<const TextMark> marks)
        : DraftReader(draft), geometry_(geometry), marks_(marks) {}

    void Read() {
        const TextObjects objects(page_, flow_);
        ForEachWord(
            page_, flow_, [&](const PageWord& word) { TakeWord(word); }, &objects);
        // Must come first: it sets toSheet_ and brings the sizes of words to the sheet's scale,
        // which all steps below rely on.
        Orient();
        // This and FindShadows fill finder_ before the first look is asked of it.
        ReadStretches();
        FindShadows();
        // A copy of the same length as the flow's text, so one offset serves sheet_.text, looks_
        // and flow_.places alike. AddWord changes single units of it and leaves flow_.text as it
        // was.
        sheet_.text = flow_.text;
        looks_.assign(flow_.text.size(), 0);
        MeasureLines();
        for (const PageWord& word : words_) {
            // The sum stands for all four numbers: if one of them is infinite or no number, so is
            // the sum.
            if (word.size <= 0.01 || !std::isfinite(word.start.x + word.start.y + word.end.x + word.end.y)) continue;
            if (!isTextAlone_ && IsClippedAway(word)) continue;
            const Point start = toSheet_.Apply(word.start), end = toSheet_.Apply(word.end);
            const Rect box = Rect{start.x, start.y, end.x, end.y}.Normalised();
            // Stands before the test against the paper, so words of a drawing are kept even where
            // they reach beyond it.
            if (!isTextAlone_ && RunOf(word).isOfDrawing) {
                AddDrawnWord(word, box);
                continue;
            }
            // Some programs draw a sign that belongs to a letter at the paper's corner, and so below its edge.
            const bool isLostSign = box.y0 > sheet_.height - 1 && std::ranges::all_of(word.text, [](char16_t unit) {
                                        return BidiClassOf(unit) == BidiClass::Mark;
                                    });
            if (isLostSign || !Overlap(box, {0, 0, sheet_.width, sheet_.height}, word.size)) continue;
            if (const bool isAcross = IsAcross(word); isAcross || RunOf(word).isWatermark) {
                if (isTextAlone_) {
                    // AddSideways takes the height of the box as the length of the word. A slanted
                    // word that leads 30 across and 40 down gets a height of 50, its true length.
                    AddSideways(word, {box.x0, box.y0, box.x1, box.y0 + std::hypot(end.x - start.x, end.y - start.y)});
                } else if (RunOf(word).isWatermark || word.size > kLarge * usualSize_) {
                    AddMark(word, sheet_.grounds);
                } else {
                    // Whether this is a stamp can be told when all text is in the sheet, so it
                    // waits for PlaceSlantedWords.
                    slanted_.push_back({&word, box, TextTurn::None});
                }
                continue;
            }
            if (RunsUpright(word)) {
                if (isTextAlone_) {
                    AddSideways(word, box);
                } else {
                    // The sheet's y points down, so a word that ends at a smaller y runs up.
                    upright_.push_back({&word, box, end.y < start.y ? TextTurn::Up : TextTurn::Down});
                }
                continue;
            }
            if (!isTextAlone_ && IsOfCode(word)) {
                const RunFont& font = *RunOf(word).font;
                // The box of a level word is hardly more than its baseline, so it grows by the
                // font's ascent and descent to cover the bars. With an ascent of 0.8, a descent of
                // -0.2, size 20 and the baseline at 100, it reaches from 84 to 104.
                draft_.sideways.push_back(
                    {box.x0, box.y0 - font.ascent * word.size, box.x1, box.y1 - font.descent * word.size});
                AddDrawnWord(word, draft_.sideways.back());
                continue;
            }
            AddWord(word, box, start.y);
        }
        // The rules go in before PlaceUprightWords, which hands the sheet to FindGrids.
        for (const Rect& rule : ink_.rules) sheet_.rules.push_back(toSheet_.Apply(rule));
        for (const PageInk::Area& rule : ink_.coloredRules)
            sheet_.coloredRules.push_back({toSheet_.Apply(rule.box), rule.color});
        // Goes before PlaceSlantedWords, as the words that it adds to the sheet are also text on
        // which a stamp may stand.
        PlaceUprightWords();
        PlaceSlantedWords();
        // Has to wait for the last AddWord, as a single hyphen found in any word changes how those
        // at the ends of words are read.
        ReadSoftHyphens();
        // Comes last: AddMark and IsOverText work with level boxes and angles in radians, and
        // TurnMark ends both.
        for (SheetGround& ground : sheet_.grounds) TurnMark(ground);
    }

  private:
    // The text of an item may touch its number: "10." at the side, and the word behind it at a tab stop.
    void TakeWord(const PageWord& word) {
        // Adds the word to words_ and may then part it there. A line to write on is looked for
        // first; a list mark counts at the start of the text or right behind a line break.
        words_.push_back(word);
        if (const size_t length = LineToWriteOnIn(word.text); length > 0 && length < word.text.size())
            return PartLast(length);
        if (word.place > 0 && flow_.text[word.place - 1] != u'\n') return;
        const size_t length = MarkLengthOf(word.text);
        if (length == 0) return;
        // The mark is parted where another run draws what follows and that run begins there, or
        // where an ideograph follows.
        const TextPlace &last = flow_.places[word.place + length - 1], &next = flow_.places[word.place + length];
        // Ideographs have no blank in front of them. Other text is drawn for itself.
        const bool isApart = last.run != next.run && next.unit == 0;
        if (isApart || IsIdeographic(word.text[length])) PartLast(length);
    }
    // A label may touch the line behind or in front of it that is there to write on. Returns where the first of them
    // ends.
    static size_t LineToWriteOnIn(std::u16string_view text) {
        // Fewer than five underscores in a row are left in their word. "Name_____" gives 4,
        // "_____Name" gives 5 and "a____b" gives 0. A word of underscores alone gives its whole
        // length, which the callers take as nothing to part.
        constexpr size_t kLeast = 5;
        const size_t line = text.find(std::u16string(kLeast, u'_'));
        if (line == text.npos || line > 0) return line == text.npos ? 0 : line;
        return std::min(text.find_first_not_of(u'_'), text.size());
    }
    // Makes two of the last word. The second one may have further parts.
    void PartLast(size_t length) {
        // `first` refers into words_ while `second` is a copy, so `first` must not be used once
        // push_back may have moved the words.
        PageWord &first = words_.back(), second = first;
        first.text = first.text.substr(0, length);
        // The cut lies where the next letter starts in its own run, which may be another run than
        // that of the letter before it.
        const TextPlace& next = flow_.places[first.place + length];
        const TextRun& run = page_.Run(next.run);
        first.end = second.start = run.At(CharOffsetInRun(run, static_cast<size_t>(next.unit)).start, 0);
        second.text.remove_prefix(length);
        second.place += length;
        // Nothing stands between the two parts, so the second must not inherit the blank in front
        // of the whole word.
        second.followsBlank = false;
        second.blanks = 0;
        second.blankWidth = 0;
        words_.push_back(second);
        // "Name_____Date" is first parted behind "Name", then "_____Date" behind its line. It ends
        // because each part is shorter than the one before.
        if (const size_t more = LineToWriteOnIn(second.text); more > 0 && more < second.text.size()) PartLast(more);
    }

    // Each word that isn't aslant votes for one of four quarter turns, and the turn with the most
    // votes becomes the sheet's way up.
    void Orient() {
        constexpr size_t kMostAxes = 2;
        struct Direction {
            size_t words = 0, numbers = 0;
            std::set<int64_t> columns = {};  // of these numbers
        } directions[kQuarterTurns];
        const Matrix& toShown = geometry_.UserToShown();
        for (const PageWord& word : words_) {
            const Point direction = toShown.ApplyVector({word.end.x - word.start.x, word.end.y - word.start.y});
            if (IsAslant(direction)) continue;
            Direction& own = directions[QuarterTurnOf({}, {direction.x, -direction.y})];
            // Few headings that stand over narrow columns may have more letters than all that is level.
            const size_t count = CountWords(word.text);
            own.words += count;
            if (std::ranges::any_of(word.text, base::IsLetter)) continue;
            own.numbers += count;
            // Numbers along one upright axis start at nearly the same x, so the rounded places
            // tell how many such axes there are.
            own.columns.insert(std::llround(toShown.Apply(word.start).x));
        }
        // The numbers that run up beside a chart may be more than all its words.
        for (Direction* upright : {&directions[1], &directions[3]}) {
            // Numbers were counted among the words too, so this can't fall below zero. With 2
            // words and 30 numbers in one column running up, 2 votes remain, and 20 level words
            // win. Numbers in three or more columns keep their votes, as in a table that is
            // turned.
            if (upright->columns.size() <= kMostAxes) upright->words -= upright->numbers;
        }
        // The first of equals is taken, so a tie with level text, or a page without words, leaves
        // the turn at 0.
        sheet_.quarterTurn =
            static_cast<int32_t>(std::ranges::max_element(directions, {}, &Direction::words) - directions);
        sheet_.isMirrored = AreMostlyRightToLeft(words_);
        const Matrix fromShown = ShownToSheet(geometry_, sheet_.quarterTurn, sheet_.isMirrored);
        const Rect paper = fromShown.Apply(Rect{0, 0, geometry_.Width(), geometry_.Height()});
        sheet_.width = paper.Width();
        sheet_.height = paper.Height();
        // Leads from user space to the shown page and on to the sheet, in this order.
        toSheet_ = toShown * fromShown;
        finder_.scale = toSheet_.MeanScale();
        // Only the lengths are scaled here. The points start and end stay in the page's user space
        // and go through toSheet_ where a place on the sheet is needed.
        for (PageWord& word : words_) {
            word.size *= finder_.scale;
            word.blankWidth *= finder_.scale;
            word.letterSpacing *= finder_.scale;
        }
    }

    // A shadow is the same text in another colour, a little aside and drawn before.
    void FindShadows() {
        constexpr double kLeast = 0.02;  // of the size of letters
        constexpr size_t kFarthest = 400;
        // Runs from which the flow took text. A run that isn't among them may be a shadow of one
        // that is.
        std::vector<bool> isRead(page_.runs.size());
        for (const TextPlace& place : flow_.places) {
            if (place.run >= 0) isRead[static_cast<size_t>(place.run)] = true;
        }
        for (size_t i = 0; i < page_.runs.size(); ++i) {
            const TextRun& shadow = page_.runs[i];
            // The run must be drawn and yet absent from the flow, as a repeated text is.
            if (isRead[i] || shadow.isHidden || shadow.isInvisible || shadow.text.empty()) continue;
            for (size_t k = i + 1; k < std::min(i + kFarthest, page_.runs.size()); ++k) {
                const TextRun& run = page_.runs[k];
                if (!isRead[k] || run.color == shadow.color || !IsRepeated(run, shadow)) continue;
                // At size 12 the two must be more than 0.24 apart. The first repeat in another
                // colour ends the search, also if it lies too close to make a shadow.
                if (std::hypot(run.X() - shadow.X(), run.Y() - shadow.Y()) > kLeast * run.size)
                    finder_.shadowed.insert(&run);
                break;
            }
        }
    }

    void ReadStretches() {
        constexpr size_t kMost = 4;  // that people choose on one page
        std::set<double> found;
        for (const PageWord& word : words_) found.insert(LookFinder::StretchOf(RunOf(word)));
        // With five or more different stretches on a page, they are taken to come from the program
        // that set the text and not from a choice.
        finder_.knowsStretch = found.size() <= kMost;
    }

    // Expects `box` and `y` on the sheet, where y is the baseline. Upright and sideways words come
    // with the level places made up for them, while their letters are still looked up by their
    // offsets in the flow.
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
        added.letterSpacing = static_cast<float>(word.letterSpacing);
        added.followsBlank = word.followsBlank;
        // The blank has to be drawn by a run; one that merely stands in the flow's text doesn't
        // count.
        added.endsWithBlank =
            added.end < flow_.text.size() && flow_.text[added.end] == u' ' && flow_.places[added.end].run >= 0;
        added.isInvisible = word.isInvisible;
        added.cell = word.cell;
        const int32_t shownBy = RunOf(word).OpSeq;
        // The search needs textMarks in rising order of place. It finds the first one not before
        // this run's, so equality is checked next.
        const auto own = std::ranges::lower_bound(ink_.textMarks, shownBy, {}, &PageInk::Mark::place);
        if (own != ink_.textMarks.end() && own->place == shownBy) added.mark = own->mark;
        // Added once for each word, which keeps this list in step with sheet_.words.
        formulaFonts_.push_back(FormulaFontOfWord(word));
        // The boxes of marks are in user space, so the word is compared there and not on the
        // sheet. This spares the test of each letter where no mark is near.
        const Rect onPage = Rect{word.start.x, word.start.y, word.end.x, word.end.y}.Normalised();
        const bool isMarked =
            std::ranges::any_of(marks_, [&](const TextMark& mark) { return Overlap(mark.box, onPage, word.size); });
        int32_t lastRun = -1;
        uint32_t look = 0;
        for (size_t i = added.start; i < added.end; ++i) {
            const TextPlace& place = flow_.places[i];
            const TextRun& run = page_.Run(place.run);
            if (place.run != lastRun) look = finder_.Of(run);
            lastRun = place.run;
            // The order matters: IsShownSoftHyphen reads the sign that this line has put in place.
            // IsStretch goes by the flow's text, so signs already replaced don't break up a row of
            // equal ones.
            sheet_.text[i] = MeaningOfSign(run, sheet_.text[i]);
            if (IsStretch(added, i)) sheet_.text[i] = kNoLetter;
            if (IsShownSoftHyphen(added, i)) sheet_.text[i] = u'-', hasShownSoftHyphens_ = true;
            looks_[i] = isMarked ? Marked(place, look) : look;
        }
    }

    // Each letter of a word is drawn by one.
    const TextRun& RunOf(const PageWord& word) const { return page_.Run(flow_.places[word.place].run); }

    // Web pages in print keep what was scrolled out of sight.
    bool IsClippedAway(const PageWord& word) const {
        const Rect box = Rect{word.start.x, word.start.y, word.end.x, word.end.y}.Normalised();
        return !Overlap(box, ink_.ClipOf(RunOf(word)), word.size);
    }

    // Some fonts call every hyphen a soft one. Those that nobody sees have the next letter in their place.
    bool IsShownSoftHyphen(const SheetWord& word, size_t i) const {
        // A soft hyphen at the end of a word has no next letter to compare with and is left to
        // ReadSoftHyphens.
        if (sheet_.text[i] != kSoftHyphen || i + 1 == word.end) return false;
        const auto extentOf = [&](const TextPlace& place) {
            return CharOffsetInRun(page_.Run(place.run), static_cast<size_t>(place.unit));
        };
        const TextPlace &place = flow_.places[i], &next = flow_.places[i + 1];
        const CharExtent extent = extentOf(place);
        if (next.run == place.run) return extent.end > extent.start;
        const Point start = page_.Run(place.run).At(extent.start, 0),
                    following = page_.Run(next.run).At(extentOf(next).start, 0);
        const Point end = page_.Run(place.run).At(extent.end, 0);
        const double width = std::hypot(end.x - start.x, end.y - start.y);
        // In another run, the next letter must start more than half the hyphen's width away. For a
        // hyphen 4 wide, a letter 3 further on shows that it is seen, and one 1 further on that it
        // isn't.
        return width > 0 && std::hypot(following.x - start.x, following.y - start.y) > width / 2;
    }
    void ReadSoftHyphens() {
        // One visible soft hyphen within a word tells that this page uses them as plain ones, so
        // those at the ends of words become plain too.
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
        // Become the first of the row of equal signs and the place behind its last.
        size_t before = i, after = i + 1;  // of the same ones in a row
        while (before > word.start && text[before - 1] == sign) --before;
        while (after < word.end && text[after] == sign) ++after;
        const bool isFirst = before == word.start, isLast = after == word.end;
        // A word made of one repeated sign is no stretch, and the neighbours on both sides must be
        // letters of a stretched script.
        if ((isFirst && isLast) || !(isFirst || IsInStretchedWord(text[before - 1])) ||
            !(isLast || IsInStretchedWord(text[after])))
            return false;
        const TextPlace& place = flow_.places[i];
        // Where the meaning of a sign was guessed, its place between such letters is enough,
        // whatever sign it is.
        if (IsTextGuessed(page_.Run(place.run), static_cast<size_t>(place.unit))) return true;
        // The known sign isn't taken for a stretch at the start of a word. At the end it needs two
        // such letters in front of it, so a single letter with the sign stays as it is.
        if (sign != kStretch) return false;
        // Behind a single letter it belongs to an abbreviation, as that of the year.
        return !isFirst && (!isLast || (before > word.start + 1 && IsInStretchedWord(text[before - 2])));
    }

    // Most lines slope alike, also on a scan that lies askew.
    void MeasureLines() {
        std::vector<base::WeightedValue> slopes, sizes;
        for (const PageWord& word : words_) {
            const double angle = AngleOf(word);
            // What is written across the page, or sideways, tells only where there is nothing else.
            const double weight = static_cast<double>(word.text.size()) * (std::abs(angle) < kSteepestLine ? 1 : 1e-6);
            slopes.push_back({angle, weight});
            sizes.push_back({word.size, weight});
        }
        // Without words the slope and the usual size stay 0, and the median isn't asked of an
        // empty list.
        if (words_.empty()) return;
        slope_ = base::MedianOf(std::move(slopes));
        draft_.isSteep = std::abs(slope_) > kSteepestLine;
        usualSize_ = base::MedianOf(std::move(sizes));
    }
    // The angle at which letters are written. Those of a word may stand higher and lower, as in formulas.
    double AngleOf(const PageWord& word) const {
        // The first row of the matrix is the direction of the baseline. It is taken from the run
        // and not from the word's ends, which may differ in height.
        const Matrix& toPage = RunOf(word).toPage;
        const Point along = toSheet_.ApplyVector({toPage.a, toPage.b});
        return std::atan2(along.y, along.x);
    }
    void AddDrawnWord(const PageWord& word, const Rect& box) {
        const double angle = AngleOf(word);
        // The mark is turned right away, so its angle is in degrees, while `angle` stays in
        // radians.
        SheetGround mark = MarkOf(word);
        TurnMark(mark);
        draft_.drawnWords.push_back({box, word.text, IsLevelText({std::cos(angle), std::sin(angle)}),
                                     RunOf(word).isOfDrawing, std::move(mark)});
    }
    // Whether its font draws codes that only machines can read.
    bool IsOfCode(const PageWord& word) {
        const TextRun& run = RunOf(word);
        // The font's shapes are examined once, and the answer is kept for its other words.
        // Invisible text draws no bars and is read like any other.
        const auto [known, isNew] = areCodes_.try_emplace(run.font);
        if (isNew) known->second = AreBars(*run.font->face);
        return known->second && !run.isInvisible;
    }
    // Whether a word runs neither along the lines nor sideways.
    bool IsAcross(const PageWord& word) const {
        constexpr double kQuarter = std::numbers::pi / 2, kLeast = 0.09;  // 5 degrees
        // The remainder is the distance to the nearest quarter turn. With lines at 2 degrees, a
        // word at 92 is sideways and gives 0, while one at 32 gives 30 and is across.
        return std::abs(std::remainder(AngleOf(word) - slope_, kQuarter)) > kLeast;
    }

    // A word as a mark on the paper. The mark's box is level until TurnMark.
    SheetGround MarkOf(const PageWord& word) {
        const TextRun& run = RunOf(word);
        const Point start = toSheet_.Apply(word.start), end = toSheet_.Apply(word.end);
        const double angle = AngleOf(word), cosine = std::cos(angle), sine = std::sin(angle);
        // Turns the start back by the word's angle, so that its baseline is level. At 90 degrees
        // the start (50, 200) becomes along 200 and across -50.
        const double across = cosine * start.y - sine * start.x, along = cosine * start.x + sine * start.y;
        const double length = std::hypot(end.x - start.x, end.y - start.y);
        // Three quarters of the size stand above the baseline and one quarter below: 30 and 10 at
        // size 40.
        return {.box = {along, across - 0.75 * word.size, along + length, across + 0.25 * word.size},
                .watermark = {.text = std::u16string(word.text),
                              .look = sheet_.looks[finder_.Of(run)],
                              .opacity = ink_.OpacityOf(run),
                              .angle = angle}};
    }
    // The words of a line one behind the other
    void AddMark(const PageWord& word, std::vector<SheetGround>& marks) {
        SheetGround mark = MarkOf(word);
        if (!marks.empty()) {
            SheetGround& last = marks.back();
            // Only the last mark is compared, so the words of a line must come one after the
            // other. A joined mark keeps the look, opacity and angle of its first word.
            if (std::abs(last.watermark.angle - mark.watermark.angle) < 0.01 &&
                std::abs(last.box.y0 - mark.box.y0) < word.size / 2) {
                last.watermark.text += (word.followsBlank ? u" " : u"") + mark.watermark.text;
                last.box = last.box.United(mark.box);
                return;
            }
        }
        marks.push_back(std::move(mark));
    }
    // Moves the box's middle to its true place on the sheet and leaves the box level, with its
    // width and height; the angle tells the rest. The middle (200, -50) at 90 degrees comes to
    // (50, 200). It must run once for each mark, since it leaves degrees where it expects radians.
    // Grounds without text aren't touched.
    static void TurnMark(SheetGround& ground) {
        double& angle = ground.watermark.angle;
        if (ground.watermark.text.empty()) return;
        const double x = (ground.box.x0 + ground.box.x1) / 2, y = (ground.box.y0 + ground.box.y1) / 2;
        const double toX = std::cos(angle) * x - std::sin(angle) * y, toY = std::sin(angle) * x + std::cos(angle) * y;
        ground.box = Matrix::Translate(toX - x, toY - y).Apply(ground.box);
        angle *= 180 / std::numbers::pi;
    }

    // A stamp stands on the text. What else is aslant belongs to a drawing, as the labels of an axis do.
    void PlaceSlantedWords() {
        constexpr size_t kMostStamps = 5;  // the names on a plan lie over each other, too
        std::vector<SheetGround> marks;
        // For each slanted word, the index of the mark that it went into. All words of a mark thus
        // share its fate.
        std::vector<size_t> markOf;
        for (const LooseWord& word : slanted_) {
            AddMark(*word.word, marks);
            markOf.push_back(marks.size() - 1);
        }
        std::vector<bool> areStamps(marks.size());
        // With more than five marks none is tested, and all go to the drawings.
        for (size_t i = 0; i < marks.size() && marks.size() <= kMostStamps; ++i) areStamps[i] = IsOverText(marks[i]);
        for (size_t i = 0; i < slanted_.size(); ++i) {
            if (areStamps[markOf[i]]) continue;
            draft_.sideways.push_back(slanted_[i].box);
            AddDrawnWord(*slanted_[i].word, slanted_[i].box);
        }
        // The marks are moved out after the words have been sorted.
        for (size_t i = 0; i < marks.size(); ++i) {
            if (areStamps[i]) sheet_.grounds.push_back(std::move(marks[i]));
        }
    }
    // Whether a mark stands on text, before TurnMark.
    bool IsOverText(const SheetGround& mark) const {
        // Brings the left end, middle and right end of each word into the mark's level frame, by
        // the same turn as in MarkOf. One point inside the box is enough.
        const double cosine = std::cos(mark.watermark.angle), sine = std::sin(mark.watermark.angle);
        return std::ranges::any_of(sheet_.words, [&](const SheetWord& word) {
            const double y = MiddleHeightOf(word);
            const double middle = (word.left + word.right) / 2;
            return std::ranges::any_of(std::initializer_list<double>{word.left, middle, word.right}, [&](double x) {
                return mark.box.Contains({cosine * x + sine * y, cosine * y - sine * x});
            });
        });
    }

    // A single letter does so beside others alone.
    bool RunsUpright(const PageWord& word) const {
        // Takes more than one letter, and a way that leads further up or down than across and
        // further than half the size.
        const auto runs = [&](const PageWord& one) {
            const Point along = toSheet_.ApplyVector({one.end.x - one.start.x, one.end.y - one.start.y});
            return std::abs(along.y) > std::abs(along.x) && std::abs(along.y) > one.size / 2 && one.text.size() > 1;
        };
        // The neighbour must itself run upright and either share the run or start at the same x in
        // the same size.
        const auto isBeside = [&](const PageWord& other) {
            const Point from = toSheet_.Apply(other.start), to = toSheet_.Apply(word.start);
            return runs(other) && (flow_.places[other.place].run == flow_.places[word.place].run ||
                                   (std::abs(from.x - to.x) < 0.1 && std::abs(other.size - word.size) < 0.1));
        };
        if (word.text.size() > 1) return runs(word);
        // Looks at the neighbours in memory, so `word` must be an element of words_ and not a
        // copy.
        return (&word != &words_.front() && isBeside(*(&word - 1))) ||
               (&word != &words_.back() && isBeside(*(&word + 1)));
    }

    // The headings of narrow columns are text. All else that runs up or down belongs to a drawing, as labels of an axis
    // do.
    void PlaceUprightWords() {
        if (upright_.empty()) return;
        for (const TableGrid& grid : FindGrids(sheet_)) {
            constexpr size_t kMost = 1'000'000;  // times that a word is looked for in a cell: plans have more
            const std::vector<TableGrid::Cell> cells = grid.Cells();
            // 10,000 cells and 101 words are 1,010,000 tests, so such a grid is passed over and
            // its words stay with the drawings.
            if (cells.size() * upright_.size() > kMost) continue;
            for (const TableGrid::Cell& cell : cells) PlaceUprightWords(grid.BoxOf(cell));
        }
        for (const LooseWord& word : upright_) {
            const double size = word.word->size;
            // The word's box has hardly any width, so at size 10 it grows by 8 to the left and 3
            // to the right.
            draft_.sideways.push_back({word.box.x0 - size * 0.8, word.box.y0, word.box.x1 + size * 0.3, word.box.y1});
            AddDrawnWord(*word.word, word.box);
        }
    }
    void PlaceUprightWords(const Rect& cell) {
        const auto isInside = [&](const LooseWord& word) { return cell.Contains(MiddleOf(word.box)); };
        // Words outside the cell move to the front, and `others` is the tail with those inside,
        // both in their old order.
        const auto others =
            std::ranges::stable_partition(upright_, [&](const LooseWord& word) { return !isInside(word); });
        // The test for none comes first, as others[0] needs a word. A cell that is wider than
        // high, holds level words already or has words of both turns is left alone.
        const bool isMixed =
            others.empty() || cell.Height() < cell.Width() ||
            std::ranges::any_of(others, [&](const LooseWord& word) { return word.turn != others[0].turn; }) ||
            HasWords(sheet_, cell);
        if (isMixed) return;
        // Lays the words level within the same cell by swapping its sides. In a cell from (100, 0)
        // to (120, 80) the scale is 0.25. A word running up at x 110 from y 70 to 20 starts 10
        // from the bottom and lies 10 from the left. It gets left 102.5, right 115 and y 40.
        const double scale = cell.Width() / cell.Height();
        for (const LooseWord& word : others) {
            const bool isUp = word.turn == TextTurn::Up;
            const double start = isUp ? cell.y1 - word.box.y1 : word.box.y0 - cell.y0;
            const double below = isUp != sheet_.isMirrored ? word.box.x0 - cell.x0 : cell.x1 - word.box.x0;
            const double left = cell.x0 + scale * start, y = cell.y0 + below / scale;
            AddWord(*word.word, {left, y, left + scale * word.box.Height(), y}, y);
            sheet_.words.back().turn = word.turn;
        }
        // Placed words leave the list, so no later cell takes them and the rest goes to the
        // drawings. The loop above must be done by then, as `others` refers into this list.
        upright_.erase(others.begin(), others.end());
    }

    // Puts what is written sideways below the page, in a row for each of its lines.
    void AddSideways(const PageWord& word, const Rect& box) {
        constexpr double kBlank = 0.3, kRows = 3;  // in letters
        double left = 0;
        // Words whose boxes end at the same x, within half a letter, continue the row; others
        // begin a new one. On a sheet 800 high, words of size 10 get their first row at 830 and
        // the next at 860.
        if (lastSideways_ && std::abs(lastSideways_->x1 - box.x1) < word.size / 2) {
            left = sheet_.words.back().right + kBlank * word.size;
        } else {
            sidewaysRow_ = std::max(sidewaysRow_, sheet_.height) + kRows * word.size;
        }
        lastSideways_ = box;
        AddWord(word, {left, sidewaysRow_ - word.size, left + box.Height(), sidewaysRow_}, sidewaysRow_);
    }

    // Programs that set formulas have fonts of signs alone.
    FormulaFont FormulaFontOfWord(const PageWord& word) {
        // A large sign decides by itself, whatever its font.
        if (HasLargeSign(word.text)) return FormulaFont::LargeSigns;
        FormulaFont found = FormulaFont::None;
        for (size_t i = word.place; i < word.place + word.text.size(); ++i) {
            const RunFont* font = page_.Run(flow_.places[i].run).font;
            const auto [known, isNew] = knownFormulaFonts_.try_emplace(font);
            if (isNew) known->second = FormulaFontOf(font->face->Description().baseName);
            // Where the letters of a word have several fonts, the greatest value of the
            // enumeration wins. Each font's name is read once.
            found = std::max(found, known->second);
        }
        return found;
    }

    uint32_t Marked(const TextPlace& place, uint32_t plain) {
        constexpr double kAbove = 0.3;  // in letters
        const TextRun& run = page_.Run(place.run);
        const CharExtent extent = CharOffsetInRun(run, static_cast<size_t>(place.unit));
        // Tests one point for each letter, in its middle and a little above the baseline. A link
        // over half a word thus marks just the letters whose middles it covers, and a box that
        // merely touches the line marks none.
        const Point middle = run.At((extent.start + extent.end) / 2, kAbove * run.fontSize * run.font->em);
        // A copy, as other letters share the plain look. Marks of different kinds add up; of two
        // links or two highlights the later one stays.
        BlockLook look = sheet_.looks[plain];
        for (const TextMark& mark : marks_) {
            if (!mark.box.Contains(middle)) continue;
            switch (mark.kind) {
                case TextMark::Kind::Link:
                    look.link = mark.link;
                    look.linkedPage = mark.linkedPage;
                    look.linkedPoint = mark.linkedPoint;
                    break;
                case TextMark::Kind::Highlight:
                    if (!IsLight(look.color)) look.highlight = mark.color;  // or nobody could read them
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

    const PageGeometry& geometry_;
    const std::span<const TextMark> marks_;
    // Must not grow once Read sorts the words, as slanted_ and upright_ point into it.
    std::vector<PageWord> words_;
    struct LooseWord {
        const PageWord* word;
        Rect box;
        TextTurn turn;
    };
    // Words put aside in the main loop of Read, with their boxes on the sheet.
    std::vector<LooseWord> upright_, slanted_;
    std::unordered_map<const RunFont*, FormulaFont> knownFormulaFonts_;
    std::unordered_map<const RunFont*, bool> areCodes_;
    static constexpr double kLarge = 1.8;  // letters across the page that are no labels
    // The slope in radians and the size in the sheet's units, both medians from MeasureLines.
    double slope_ = 0, usualSize_ = 0;
    bool hasShownSoftHyphens_ = false;
    std::optional<Rect> lastSideways_;
    // The baseline of the last row below the page; 0 until the first one is begun.
    double sidewaysRow_ = 0;
};

}  // namespace

// The results stay in the draft. The reader and its caches end with the call, so nothing is
// carried over to the next page.
void ReadWords(SheetDraft& draft, const PageGeometry& geometry, std::span<const TextMark> marks) {
    WordReader(draft, geometry, marks).Read();
}

}  // namespace tavro
