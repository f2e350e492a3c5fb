#include "engine/content/editing/line_shift.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <optional>
#include <unordered_map>

#include "engine/api/page_objects.h"
#include "engine/content/editing/object_edits.h"
#include "engine/content/reading/characters.h"
#include "platform/base/text.h"
#include "platform/base/text_direction.h"

namespace tavro {
namespace {

// Parts of the size of the letters
constexpr double kTouching = 0.1, kLeastGap = 0.25;  // in front of the next column: left alone, and after a move
constexpr double kKerning = 0.3;                     // how far a letter may begin before the one in front of it ends
constexpr double kSignTolerance = 0.65;  // how far the baseline of a quotation mark or a vowel sign may be off
constexpr double kBelow = 0.45, kAbove = 0.8, kHighest = 2;  // of the middle of rules and boxes, and of their height
constexpr double kNearEnough = 0.1, kThickestLine = 0.2;
constexpr double kAlmost = 0.1;  // points

class LineMover {
  public:
    LineMover(const PsrContent& content, const PageText& page, const ReplacedPart& part,
              std::span<const StringEdit> edits, MovedLine& moved)
        : content_(content), page_(page), part_(part), cell_(part.cell), line_(page.Run(part.run)), moved_(moved) {
        for (const StringEdit& edit : edits) edits_[edit.run].push_back(&edit);
        if (!edits.empty() && IsNewText(edits[0])) newText_ = &edits[0];
    }

    std::vector<StringEdit> Run() {
        if (newText_) {
            const TextRun& run = page_.Run(newText_->run);
            newWidth_ = WidthOfCodes(run, TextStateAt(content_, run.opIndex), newText_->codes) * run.scale;
        }
        Spread();
        FindLine();
        for (auto& [run, ofRun] : edits_) std::ranges::stable_sort(ofRun, {}, &StringEdit::start);
        TextStateTracker tracker;
        double carried = 0;  // how far the text is off its old place by what was shown since it was last placed
        size_t next = 0;
        for (size_t i = 0; i < content_.ops.size(); ++i) {
            const PsrOp& op = content_.ops[i];
            tracker.Follow(op);
            if (PlacesText(op.op)) carried = 0;
            for (; next < page_.runs.size() && page_.runs[next].opIndex <= static_cast<int32_t>(i); ++next) {
                if (page_.runs[next].opIndex >= 0) carried = Place(next, tracker.state, carried);
            }
        }
        for (StringEdit& edit : leaderEdits_) moves_.push_back(std::move(edit));
        return std::move(moves_);
    }

  private:
    // How far what is in front of the new text moves, and what is behind it.
    void Spread() {
        const double growth = part_.isInvisible ? 0 : newWidth_ - part_.width;
        if (cell_.kept == KeptEdge::Right) before_ = -growth;
        if (cell_.kept == KeptEdge::Middle) before_ = -growth / 2;
        if (before_ < 0) {
            double reach = -HUGE_VAL;
            for (const LinePart& other : cell_.others) {
                if (other.start < cell_.extent.start) reach = std::max(reach, other.end);
            }
            const double gap = cell_.extent.start - reach;
            before_ = std::max(before_, std::min(0.0, std::min(gap, kTouching * line_.size) - gap));
        }
        behind_ = growth + before_;
        const auto next = std::ranges::upper_bound(cell_.others, cell_.extent.start, {}, &LinePart::start);
        moved_ = {.run = part_.run,
                  .from = cell_.extent.start,
                  .to = cell_.extent.end,
                  .next = next == cell_.others.end() ? HUGE_VAL : next->start,
                  .start = part_.start,
                  .end = part_.end,
                  .before = before_,
                  .behind = behind_,
                  .rest = {{part_.end, cell_.extent.end, behind_}}};
        MakeRoom();
    }

    // Other columns keep their place, unless the line now runs into them.
    void MakeRoom() {
        shifts_.resize(cell_.others.size());
        if (behind_ <= 0) return;
        double old = cell_.extent.end, reach = old + behind_;
        for (size_t i = 0; i < cell_.others.size(); ++i) {
            const auto& [start, end] = cell_.others[i];
            if (start < cell_.extent.start) continue;
            const double gap = start - old;
            if (start - reach >= std::min(gap, kTouching * line_.size)) return;
            shifts_[i] = reach + std::min(gap, kLeastGap * line_.size) - start;
            moved_.rest.push_back({start, end, shifts_[i]});
            old = end;
            reach = end + shifts_[i];
        }
    }

    // What a glyph stands in
    enum Zone : int32_t { kLeader = -2, kOwn = -1 };  // or one of the others
    Zone ZoneOf(LinePart glyph, char16_t unit) const {
        const double middle = (glyph.start + glyph.end) / 2;
        if (cell_.extent.Contains(middle)) return kOwn;
        const auto distance = [middle](const LinePart& part) {
            return std::max(part.start - middle, middle - part.end);
        };
        double nearest = distance(cell_.extent);
        Zone zone = kOwn;
        const auto next = std::ranges::upper_bound(cell_.others, middle, {}, &LinePart::start) - cell_.others.begin();
        for (ptrdiff_t i = std::max<ptrdiff_t>(next - 1, 0); i <= next && i < std::ssize(cell_.others); ++i) {
            const double far = distance(cell_.others[static_cast<size_t>(i)]);
            if (far >= nearest) continue;
            nearest = far;
            zone = static_cast<Zone>(i);
        }
        return nearest > 0 && IsDot(unit) ? kLeader : zone;
    }

    // A glyph at which another zone begins than that of the one before it in its run.
    struct Stop {
        size_t byte;
        Zone zone;
    };
    struct Dot {
        LinePart extent;
        int32_t run;
        size_t glyph;
    };

    void FindLine() {
        std::vector<Dot> dots;
        for (size_t i = 0; i < page_.runs.size(); ++i) {
            const TextRun& run = page_.runs[i];
            // Some producers lower a raised quotation mark to open a quotation. Vowel signs may be drawn by themselves.
            constexpr std::u16string_view kQuotes = u"\"'`´‘’‚“”„";
            const bool isSign = run.text.size() == 1 &&
                                (kQuotes.find(run.text[0]) != std::u16string_view::npos || base::IsMark(run.text[0]));
            const double tolerance = isSign ? kSignTolerance : kLineTolerance;
            if (run.opIndex < 0 || run.isHidden || !ShareBaseline(line_, run, tolerance) || IsBelow(line_, run))
                continue;
            FindStops(static_cast<int32_t>(i), dots);
        }
        std::ranges::stable_sort(dots, {}, [](const Dot& dot) { return dot.extent.start; });
        if (!cell_.isLeader) FitLeaders(dots);
    }

    static bool IsLetterAt(const TextRun& run, size_t glyph) {
        const size_t unit = glyph < run.glyphs.size() ? run.glyphs[glyph].unit : run.text.size();
        return unit < run.text.size() && base::IsLetterOrDigit(run.text[unit]);
    }

    void FindStops(int32_t index, std::vector<Dot>& dots) {
        const TextRun& run = page_.Run(index);
        std::vector<Stop>& stops = stops_[index];
        for (size_t i = 0; i < run.glyphs.size(); ++i) {
            const TextGlyph& glyph = run.glyphs[i];
            const char16_t unit = glyph.unit < run.text.size() ? run.text[glyph.unit] : u'\0';
            if (IsBlank(unit)) continue;
            const StringEdit* edit = nullptr;
            for (const StringEdit* each : EditsOf(index)) {
                if (!each->closesGap && each->start <= glyph.byte && each->end > glyph.byte) edit = each;
            }
            if (edit && edit->start != glyph.byte) continue;
            const LinePart extent{PlaceAlong(line_, run, glyph.start), PlaceAlong(line_, run, glyph.end)};
            const bool isInWord = IsLetterAt(run, i - 1) && IsLetterAt(run, i + 1);  // no dot of a leader
            const Zone zone = edit ? kOwn : ZoneOf(extent, isInWord ? u'0' : unit);
            if (!edit) GoesAlong(extent, zone);
            if (zone == kLeader) dots.push_back({extent, index, i});
            if (stops.empty() || stops.back().zone != zone) stops.push_back({stops.empty() ? 0 : glyph.byte, zone});
        }
        if (!stops.empty() || run.glyphs.empty()) return;  // else there are only blanks
        const TextGlyph& first = run.glyphs[0];
        stops.push_back({0, ZoneOf({PlaceAlong(line_, run, first.start), PlaceAlong(line_, run, first.end)}, u' ')});
    }

    // What a box covers goes with the text on it, and may be longer.
    void GoesAlong(const LinePart& glyph, Zone zone) {
        if (zone == kLeader) return;
        const double start = zone == kOwn ? part_.end : cell_.others[static_cast<size_t>(zone)].start;
        for (MovedLine::Part& part : moved_.rest) {
            if (part.start == start) part.end = std::max(part.end, glyph.end);
        }
    }

    // The dots of a leader begin behind the text in front of it and end at its number.
    void FitLeaders(std::span<const Dot> dots) {
        const auto startOf = [](const Dot& dot) { return dot.extent.start; };
        double from = -HUGE_VAL, to = HUGE_VAL;
        for (const LinePart& other : cell_.others) {
            if (other.start < cell_.extent.start) from = std::max(from, other.end);
            if (other.start > cell_.extent.start) to = std::min(to, other.start);
        }
        const auto first = std::ranges::lower_bound(dots, from - kKerning * line_.size, {}, startOf);
        const auto own = std::ranges::lower_bound(dots, cell_.extent.start, {}, startOf);
        const auto last = std::ranges::lower_bound(dots, to, {}, startOf);
        if (first < own && before_ != 0) EndLeader({first, own});
        if (own < last && behind_ != 0) BeginLeader({own, last});
    }

    static double PitchOf(std::span<const Dot> dots) {
        return dots.size() < 2
                   ? 0
                   : (dots.back().extent.start - dots[0].extent.start) / static_cast<double>(dots.size() - 1);
    }
    // More dots with the distance of the others
    std::vector<CodePiece> DotsLike(const Dot& dot, double pitch, double room) const {
        const TextRun& run = page_.Run(dot.run);
        const TextGState state = TextStateAt(content_, run.opIndex);
        const uint32_t byte = run.glyphs[dot.glyph].byte;
        CodePiece piece{.bytes = std::string(run.raw.substr(byte, run.ByteEnd(dot.glyph) - byte))};
        const double unit = WayOfNumber(run, state);
        constexpr double kNearlyOne = 0.99, kLeastPitch = 0.05;  // the last of the size of the letters
        if (unit == 0 || pitch < kLeastPitch * line_.size || room < kNearlyOne * pitch) return {};
        piece.number = (pitch / run.scale - WidthOfCodes(run, state, {&piece, 1})) / unit;
        constexpr double kMostDots = 1000;
        return {static_cast<size_t>(std::min(room / pitch + 1 - kNearlyOne, kMostDots)), piece};
    }

    void BeginLeader(std::span<const Dot> dots) {
        const double gap = dots[0].extent.start - cell_.extent.end;
        const double edge = cell_.extent.end + behind_ + std::min(gap, kLeastGap * line_.size);
        size_t kept = 0;
        while (kept < dots.size() && dots[kept].extent.start < edge - kAlmost) ++kept;
        RemoveDots(dots, 0, kept);
        if (kept > 0) return;
        const double pitch = PitchOf(dots);
        std::vector<CodePiece> codes = DotsLike(dots[0], pitch, dots[0].extent.start - edge);
        if (codes.empty()) return;
        const size_t byte = page_.Run(dots[0].run).glyphs[dots[0].glyph].byte;
        const double way = -pitch * static_cast<double>(codes.size());
        firstDot_ = AddLeaderEdit({dots[0].run, byte, byte, std::move(codes)});
        wayOfFirstDot_ = way;
    }

    void EndLeader(std::span<const Dot> dots) {
        const Dot& last = dots.back();
        const double gap = cell_.extent.start - last.extent.end;
        const double edge = cell_.extent.start + before_ - std::min(gap, kLeastGap * line_.size);
        size_t kept = dots.size();
        while (kept > 0 && dots[kept - 1].extent.end > edge + kAlmost) --kept;
        RemoveDots(dots, kept, dots.size());
        if (kept < dots.size()) return;
        const std::vector<CodePiece> more = DotsLike(last, PitchOf(dots), edge - last.extent.end);
        if (more.empty()) return;
        const TextRun& run = page_.Run(last.run);
        std::vector<CodePiece> codes(more.size() + 1, more[0]);
        AddLeaderEdit({last.run, run.glyphs[last.glyph].byte, run.ByteEnd(last.glyph), std::move(codes)});
    }

    void RemoveDots(std::span<const Dot> dots, size_t from, size_t to) {
        for (size_t i = from, end = 0; i < to; i = end) {
            for (end = i + 1; end < to && dots[end].run == dots[i].run; ++end) {
            }
            const TextRun& run = page_.Run(dots[i].run);
            // With the blanks between them
            const bool goesOn = end < dots.size() && dots[end].run == dots[i].run;
            const size_t behind = goesOn ? run.glyphs[dots[end].glyph].byte : run.ByteEnd(dots[end - 1].glyph);
            AddLeaderEdit({dots[i].run, run.glyphs[dots[i].glyph].byte, behind, {}});
        }
    }

    const StringEdit* AddLeaderEdit(StringEdit edit) {
        leaderEdits_.push_back(std::move(edit));
        edits_[leaderEdits_.back().run].push_back(&leaderEdits_.back());
        return &leaderEdits_.back();
    }

    bool IsOfLeader(const StringEdit* edit) const {
        return std::ranges::any_of(leaderEdits_, [edit](const StringEdit& each) { return &each == edit; });
    }

    const std::vector<const StringEdit*>& EditsOf(int32_t run) const {
        static const std::vector<const StringEdit*> kNone;
        const auto found = edits_.find(run);
        return found == edits_.end() ? kNone : found->second;
    }

    double ShiftOf(const TextRun& run, size_t byte, Zone zone, bool isBehindEdit) const {
        if (zone == kLeader) return 0;
        if (zone >= 0) return shifts_[static_cast<size_t>(zone)];
        const double place = PlaceAlong(line_, run, PlaceOfByte(run, byte));
        if (isBehindEdit) {
            const bool isBehind = cell_.kept == KeptEdge::Right ? place >= (part_.start + part_.end) / 2
                                                                : place > part_.end - kKerning * run.size;
            return isBehind ? behind_ : before_;
        }
        const double end = PlaceAlong(line_, run, run.advance), kerning = kKerning * run.size;
        if (place + end >= 2 * part_.end && place >= part_.end - kerning) return behind_;
        return place + end <= 2 * part_.start && end <= part_.start + kerning ? before_ : 0;
    }

    // How far a run has to be off its old place from one of its codes on; nothing when that makes no difference.
    std::optional<double> Wanted(int32_t index, const TextParameters& state, const Stop& stop) const {
        const TextRun& run = page_.Run(index);
        double growth = 0;  // in front of what decides
        size_t byte = stop.byte;
        for (const StringEdit* edit : EditsOf(index)) {
            if (edit->closesGap || edit->start < stop.byte) continue;
            if (edit->start > byte) {  // letters that stay
                if (byte == stop.byte && stop.zone == kOwn && !IsOfLeader(edit)) return before_;
                break;
            }
            if (edit == firstDot_) return wayOfFirstDot_ - growth;
            if (newText_ && IsNewText(*edit) && !IsOfLeader(edit)) {
                // Where it began is where it begins, but for what gives way in front of it.
                const TextRun& first = page_.Run(newText_->run);  // copies of it move by as much
                const double old = PlaceAlong(line_, first, PlaceOfByte(first, newText_->start));
                return part_.start - old + before_ - growth;
            }
            growth += GrowthOf(run, state, *edit);
            byte = edit->end;
        }
        if (byte >= run.raw.size()) return {};
        return ShiftOf(run, byte, stop.zone, byte > stop.byte) - growth;
    }

    static bool IsNewText(const StringEdit& edit) {
        return std::ranges::any_of(edit.codes,
                                   [](const CodePiece& piece) { return !piece.bytes.empty() || piece.number != 0; });
    }

    // On the page
    double GrowthOf(const TextRun& run, const TextParameters& state, const StringEdit& edit) const {
        const double old = PlaceOfByte(run, edit.end) - PlaceOfByte(run, edit.start);
        return (WidthOfCodes(run, state, edit.codes) - old) * run.scale;
    }

    double ClosedGap(const TextRun& run, const TextParameters& state) const {
        const std::span<const PsrOperand> items = ShownItems(content_.ops[static_cast<size_t>(run.opIndex)]);
        double number = 0;
        for (auto i = static_cast<size_t>(run.itemIndex); i > 0 && items[i - 1].Text().empty(); --i) {
            number += items[i - 1].Number();
        }
        return -number * WayOfNumber(run, state) * run.scale;
    }

    // Blanks in front of a text that moves back give way, but for one: what went back over them would count as another
    // line. Gives where they begin, and takes their width off the way.
    static size_t GiveWay(const TextRun& run, size_t start, const Stop& stop, double& way) {
        const auto isBlank = [&](size_t glyph) {
            const TextGlyph& one = run.glyphs[glyph];
            return one.byte >= start && one.unit < run.text.size() && IsBlank(run.text[one.unit]);
        };
        auto glyph = static_cast<size_t>(std::ranges::lower_bound(run.glyphs, stop.byte, {}, &TextGlyph::byte) -
                                         run.glyphs.begin());
        const double end = PlaceOfByte(run, stop.byte), wanted = way;
        while (way < 0 && glyph > 1 && isBlank(glyph - 1) && isBlank(glyph - 2)) {
            way = wanted + (end - run.glyphs[--glyph].start) * run.scale;
        }
        return glyph < run.glyphs.size() ? run.glyphs[glyph].byte : stop.byte;
    }

    // Gives how far the text behind the run is off its old place.
    double Place(size_t i, const TextParameters& state, double carried) {
        const auto index = static_cast<int32_t>(i);
        const TextRun& run = page_.runs[i];
        const std::vector<const StringEdit*>& edits = EditsOf(index);
        for (const StringEdit* edit : edits) carried += edit->closesGap ? ClosedGap(run, state) : 0;

        constexpr double kNoWay = 0.002;  // of the size of the letters
        constexpr Stop kElsewhere[] = {{0, kLeader}};
        const auto onLine = stops_.find(index);
        const bool isOnLine = onLine != stops_.end() && !onLine->second.empty();
        const double unit = WayOfNumber(run, state) * run.scale;
        auto edit = edits.begin();
        const auto pass = [&](size_t byte) {
            for (; edit != edits.end() && (*edit)->start < byte; ++edit) {
                carried += (*edit)->closesGap ? 0 : GrowthOf(run, state, **edit);
            }
        };
        for (const Stop& stop : isOnLine ? std::span<const Stop>(onLine->second) : std::span<const Stop>(kElsewhere)) {
            pass(stop.byte);
            const std::optional<double> wanted = Wanted(index, state, stop);
            if (!wanted || unit == 0 || std::abs(*wanted - carried) <= kNoWay * run.size) continue;
            double way = *wanted - carried;
            const size_t from =
                way < 0 ? GiveWay(run, edit == edits.begin() ? 0 : (*std::prev(edit))->end, stop, way) : stop.byte;
            moves_.push_back(
                {index, from, stop.byte, {{.number = std::abs(way) > kNoWay * run.size ? way / unit : 0}}});
            carried = *wanted;
        }
        pass(run.raw.size() + 1);
        return carried;
    }

    const PsrContent& content_;
    const PageText& page_;
    const ReplacedPart& part_;
    const EditedCell& cell_;
    const TextRun& line_;
    MovedLine& moved_;
    std::unordered_map<int32_t, std::vector<const StringEdit*>> edits_;  // by run
    std::unordered_map<int32_t, std::vector<Stop>> stops_;               // by run, of those on the line
    const StringEdit* newText_ = nullptr;                                // null when text only goes
    double newWidth_ = 0;
    double before_ = 0, behind_ = 0;
    std::vector<double> shifts_;  // of the other cells
    std::deque<StringEdit> leaderEdits_;
    const StringEdit* firstDot_ = nullptr;  // in front of a leader that has become longer
    double wayOfFirstDot_ = 0;
    std::vector<StringEdit> moves_;
};

bool HasMoved(const MovedLine& line) {
    return line.run >= 0 && (line.before != 0 || line.behind != 0);
}

}  // namespace

double PlaceOfByte(const TextRun& run, size_t byte) {
    const auto glyph = std::ranges::lower_bound(run.glyphs, byte, {}, &TextGlyph::byte);
    return glyph == run.glyphs.end() ? run.advance : glyph->start;
}

double WidthOfCodes(const TextRun& run, const TextParameters& state, std::span<const CodePiece> codes) {
    const bool vertical = run.font->face->IsVertical();
    const double spacing = AlongRun(state, vertical), size = run.fontSize * (vertical ? 1 : std::abs(state.horizScale));
    double width = 0;
    std::vector<TextCode> decoded;
    for (const CodePiece& piece : codes) {
        width += piece.number * WayOfNumber(run, state);
        if (!piece.fontAlias.empty()) {
            constexpr size_t kBytesOfCode = 2;
            width += piece.width * run.font->em * size +
                     static_cast<double>(piece.bytes.size() / kBytesOfCode) * state.charSpacing * spacing;
            continue;
        }
        decoded.clear();
        run.font->face->Decode(piece.bytes, decoded);
        for (const TextCode& code : decoded) {
            width += (vertical ? -code.verticalAdvance : code.width) * piece.size * size +
                     (state.charSpacing + (code.isSpace ? state.wordSpacing : 0)) * spacing;
        }
    }
    return width;
}

std::vector<StringEdit> MoveRestOfLine(const PsrContent& content, const PageText& page, const ReplacedPart& part,
                                       std::span<const StringEdit> edits, MovedLine& moved) {
    return LineMover(content, page, part, edits, moved).Run();
}

LineShift::LineShift(const PageText& page, const MovedLine& line) : line_(line) {
    if (line.run < 0) return;
    const TextRun& text = page.Run(line.run);
    const Point along{text.toPage.a / text.scale, text.toPage.b / text.scale};
    toLine_ = {along.x, -along.y, along.y, along.x, 0, 0};
    baseline_ = toLine_.Apply(text.At(0, 0)).y;
    size_ = text.size;
}

double LineShift::At(double place) const {
    const double tolerance = kNearEnough * size_;
    for (const auto& [start, end, way] : line_.rest) {
        if (place >= std::max(start, line_.end) - tolerance && place <= end + tolerance) return way;
    }
    if (place < line_.from - tolerance || place > line_.to + tolerance) return 0;
    return std::min(line_.before, line_.end + line_.behind - place);  // the new text may end earlier
}

std::optional<LineShift::Way> LineShift::Along(double way) const {
    if (way == 0) return {};
    return Way{toLine_ * Matrix::Translate(way, 0) * toLine_.Inverted()};
}

std::optional<LineShift::Way> LineShift::Of(const Rect& box) const {
    // An underline of the line above is not. A box that covers something was drawn by hand, and is higher than its
    // text.
    const double middle = (box.y0 + box.y1) / 2 - baseline_;
    const bool isOnLine = middle > -kBelow * size_ && middle < kAbove * size_ && box.Height() < kHighest * size_;
    if (!HasMoved(line_) || !isOnLine) return {};
    const double tolerance = kNearEnough * size_, edge = line_.end - tolerance;
    // What lies on the text behind is pushed on with it, as wide as it is. Were a cover to stay there, it would hide
    // the new words and show what it covers.
    for (const auto& [start, end, way] : line_.rest) {
        const double common = std::min(box.x1, end) - std::max(box.x0, start);
        const double least = box.Height() > kThickestLine * size_ ? tolerance : box.Width() / 2;
        if (box.x0 >= edge && common >= least) return Along(way);
    }
    if (box.Width() <= 0) {  // a caret, which may stand behind the last letter
        const bool isBehind = box.x0 > line_.to && box.x0 < std::min(line_.to + size_, (line_.to + line_.next) / 2);
        return Along(isBehind ? line_.behind : At(box.x0));
    }
    // A shape in front of the cell or behind it, such as a sign or a border, covers no text.
    if (box.x1 < line_.from + tolerance || box.x0 > line_.to - tolerance) return {};
    double start = At(box.x0), end = At(box.x1);
    // One that reaches beyond its text has some room for more.
    if (box.x0 < line_.from)
        start = std::min(start, std::max(line_.before, line_.from + line_.before - tolerance - box.x0));
    for (const auto& [from, to, way] : line_.rest) {
        if (to < box.x1) end = std::max(end, std::min(way, to + way + tolerance - box.x1));
    }
    if (start == end) return Along(start);
    double width = box.Width() + end - start, place = box.x0 + start;
    // What was on a word that has gone may have begun a little in front of it.
    const bool isGone = end < start && width < 2 * tolerance;
    if (isGone) {
        width = tolerance;
        place -= width / 2;
    }
    const double stretch = width / box.Width();
    return Way{toLine_ * Matrix{stretch, 0, 0, 1, place - stretch * box.x0, 0} * toLine_.Inverted(), isGone};
}

namespace {

struct PlacedPath {
    size_t entry;  // of the display list
    Matrix ctm;
    Rect box;  // along the line
};
std::vector<PlacedPath> PathsAlong(const Matrix& toLine, const PsrContent& content, const DisplayList& objects,
                                   PsrCommandKind kind) {
    std::vector<PlacedPath> paths;
    TextStateTracker tracker;
    size_t entry = 0;
    for (size_t i = 0; i < content.ops.size(); ++i) {
        tracker.Follow(content.ops[i]);
        for (; entry < objects.ranges.size() && objects.ranges[entry].last <= static_cast<int32_t>(i); ++entry) {
            const auto* path = static_cast<const PsrPathRecord*>(objects.commands[entry].data);
            const Matrix& ctm = tracker.state.ctm;
            if (objects.commands[entry].kind != kind || !path || !path->pointCount || !ctm.IsInvertible()) continue;
            paths.push_back({entry, ctm, (ctm * toLine).Apply(Rect{path->x0, path->y0, path->x1, path->y1})});
        }
    }
    return paths;
}

// Backgrounds and borders of cells reach beyond their text, and as far as those of other rows.
bool IsOfCell(const Rect& box, const MovedLine& line, std::span<const PlacedPath> paths) {
    constexpr double kSame = 0.3;  // points
    if (box.x0 > line.from - kSame && box.x1 < line.to + kSame) return false;
    return std::ranges::any_of(paths, [&](const PlacedPath& path) {
        const bool isInOtherRow = path.box.y0 > box.y1 - kSame || path.box.y1 < box.y0 + kSame;
        return isInOtherRow && std::abs(path.box.x0 - box.x0) < kSame && std::abs(path.box.x1 - box.x1) < kSame;
    });
}

bool IsFilled(const PlacedPath& path, const DisplayList& objects) {
    constexpr int32_t kStroked = 1, kClosedAndStroked = 4;
    const int32_t paint = static_cast<const PsrPathRecord*>(objects.commands[path.entry].data)->paint;
    return paint != kStroked && paint != kClosedAndStroked;
}

bool IsBox(const PlacedPath& path, const DisplayList& objects) {
    constexpr int32_t kPoints = 5;
    return IsFilled(path, objects) &&
           static_cast<const PsrPathRecord*>(objects.commands[path.entry].data)->pointCount <= kPoints;
}

// Whether a filled shape was drawn over something that the line shows there. Backgrounds come before their text.
bool CoversText(const PlacedPath& path, const DisplayList& objects, const PageText& page, const TextRun& line) {
    if (!IsFilled(path, objects)) return false;
    const double tolerance = kNearEnough * line.size;
    return std::ranges::any_of(page.runs, [&](const TextRun& run) {
        return run.opIndex >= 0 && run.opIndex < objects.ranges[path.entry].first && ShareBaseline(line, run) &&
               PlaceAlong(line, run, 0) < path.box.x1 - tolerance &&
               PlaceAlong(line, run, run.advance) > path.box.x0 + tolerance;
    });
}

// Whether a picture was drawn below a box, or may have been.
bool IsOnPicture(const PlacedPath& path, const Rect& around, const Matrix& toLine, const PsrContent& content,
                 const DisplayList& objects) {
    TextStateTracker tracker;
    int32_t op = 0;
    for (size_t entry = 0; entry < path.entry; ++entry) {
        for (; op <= objects.ranges[entry].last; ++op) tracker.Follow(content.ops[static_cast<size_t>(op)]);
        const auto& [kind, data] = objects.commands[entry];
        if (kind != kPsrXObject && kind != kPsrInlineImage && kind != kPsrShading) continue;
        Rect box;  // stays empty where its place isn't known
        if (kind == kPsrInlineImage) box = {0, 0, 1, 1};
        if (const auto* own = static_cast<const float*>(data); kind == kPsrXObject && own)
            box = {own[0], own[1], own[2], own[3]};
        const Rect common = (tracker.state.ctm * toLine).Apply(box).Intersected(around);
        if (box == Rect() || (common.Width() >= 0 && common.Height() >= 0)) return true;
    }
    return false;
}

// Whether a box stands by itself, on nothing but paper or a much larger box: nothing comes out where it gets narrower,
// and no border, heading or shaded paragraph is left with a hole.
bool IsHighlight(const PlacedPath& path, std::span<const PlacedPath> paths, const PsrContent& content,
                 const DisplayList& objects, const PageText& page, const MovedLine& line) {
    const double size = page.Run(line.run).size, near = size / 2;
    const Rect &box = path.box, around{box.x0 - near, box.y0 - near, box.x1 + near, box.y1 + near};
    const auto isWithin = [&box](const Rect& other, double gap) {
        return other.x0 < box.x1 + gap && other.x1 > box.x0 - gap && other.y0 < box.y1 + gap && other.y1 > box.y0 - gap;
    };
    const Matrix toLine = LineShift(page, line).ToLine();
    const auto isTextBelow = [&](const TextRun& run) {
        return run.opIndex >= 0 && run.opIndex < objects.ranges[path.entry].first &&
               isWithin((run.toPage * toLine).Apply(Rect{0, 0, run.advance, run.fontSize / 2}), -kNearEnough * size);
    };
    const auto isNear = [&](const PlacedPath& other) {
        const bool isGround = IsBox(other, objects) && other.box.United(around) == other.box;
        return &other != &path && !isGround && isWithin(other.box, near);
    };
    return IsBox(path, objects) && std::ranges::none_of(page.runs, isTextBelow) &&
           std::ranges::none_of(paths, isNear) && !IsOnPicture(path, around, toLine, content, objects);
}

// Whether a clip holds for some of the line's text.
bool ClipsLine(const PlacedPath& clip, const PsrContent& content, const DisplayList& objects, const PageText& page,
               const TextRun& line) {
    const int32_t first = objects.ranges[clip.entry].last + 1;
    auto end = static_cast<size_t>(first);
    for (int depth = 0; end < content.ops.size() && depth >= 0; ++end) {
        depth += (content.ops[end].op == PsrOperator::Save) - (content.ops[end].op == PsrOperator::Restore);
    }
    return std::ranges::any_of(page.runs, [&](const TextRun& run) {
        return run.opIndex >= first && run.opIndex < static_cast<int32_t>(end) && ShareBaseline(line, run);
    });
}

}  // namespace

std::vector<ContentChange> MoveRulesOfLine(const PsrContent& content, const PageText& page, const DisplayList& objects,
                                           const MovedLine& line) {
    if (!HasMoved(line)) return {};
    constexpr double kWhole = 0.999;
    const LineShift shift(page, line);
    const std::vector<PlacedPath> paths = PathsAlong(shift.ToLine(), content, objects, kPsrPath);
    std::vector<ContentChange> changes;
    for (const PlacedPath& path : paths) {
        const auto& [entry, ctm, box] = path;
        const std::optional<LineShift::Way> way = box.Width() > 0 ? shift.Of(box) : std::nullopt;
        const bool isLine = box.Height() <= kThickestLine * page.Run(line.run).size;
        // A box may cover something, also where no words are left on it.
        const bool isNarrower = way && (way->isTextGone || way->matrix.Determinant() < kWhole);
        const bool fits =
            !isNarrower || isLine || (!way->isTextGone && IsHighlight(path, paths, content, objects, page, line));
        if (!way || !fits) continue;
        if (IsOfCell(box, line, paths) && !CoversText(path, objects, page, page.Run(line.run))) continue;
        const std::vector<ContentChange> more =
            way->isTextGone ? DeleteOperations(content, page, objects.ranges[entry])
                            : TransformOperations(content, objects.ranges[entry], ctm * way->matrix * ctm.Inverted());
        changes.insert(changes.end(), more.begin(), more.end());
    }
    return changes;
}

std::vector<ContentChange> WidenClipsOfLine(const PsrContent& content, const PageText& page, const DisplayList& objects,
                                            const MovedLine& line) {
    if (!HasMoved(line)) return {};
    const LineShift shift(page, line);
    const Matrix& toLine = shift.ToLine();
    const TextRun& text = page.Run(line.run);
    const double baseline = toLine.Apply(text.At(0, 0)).y;
    std::vector<ContentChange> changes;
    for (const PlacedPath& clip : PathsAlong(toLine, content, objects, kPsrClip)) {
        const Rect& box = clip.box;
        // One may be as high as the page.
        const std::optional<LineShift::Way> way = shift.Of({box.x0, baseline, box.x1, baseline + text.size});
        if (!way || !IsBox(clip, objects)) continue;
        const Rect wide = box.United((toLine.Inverted() * way->matrix * toLine).Apply(box));
        if (wide.Width() < box.Width() + kAlmost || !ClipsLine(clip, content, objects, page, text)) continue;
        // An upright one stays upright also where its text is slanted: other lines may stand in it.
        const auto* path = static_cast<const PsrPathRecord*>(objects.commands[clip.entry].data);
        const Rect old{path->x0, path->y0, path->x1, path->y1}, now = (clip.ctm * toLine).Inverted().Apply(wide);
        const double x = now.Width() / old.Width(), y = now.Height() / old.Height();
        const Matrix grow{x, 0, 0, y, now.x0 - x * old.x0, now.y0 - y * old.y0};
        if (!grow.IsInvertible()) continue;  // it hides all
        const std::vector<ContentChange> more = TransformPath(content, objects.ranges[clip.entry], grow);
        changes.insert(changes.end(), more.begin(), more.end());
    }
    return changes;
}

}  // namespace tavro
