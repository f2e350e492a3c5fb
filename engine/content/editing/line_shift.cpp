#include "engine/content/editing/line_shift.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <unordered_map>

#include "engine/api/page_objects.h"
#include "engine/content/editing/object_edits.h"

namespace tavro {
namespace {

// Parts of the size of the letters
constexpr double kWordGap = 0.125, kColumnGap = 0.8;
constexpr double kTimesWordGap = 2.5;    // behind a full stop justified lines have wider gaps than between other words
constexpr double kLeastGap = 0.25;       // that a longer text leaves in front of the next column
constexpr double kKerning = 0.3;         // how far a letter may begin before the one in front of it ends
constexpr double kSignTolerance = 0.65;  // how far the baseline of a single sign may be off
constexpr double kBelow = 0.45, kAbove = 1.2, kNearEnough = 0.1;  // of rules
constexpr double kNothing = 0.01;                                 // of a rule's width

class LineMover {
  public:
    LineMover(const PsrContent& content, const PageText& page, const ReplacedPart& part,
              std::span<const StringEdit> edits, MovedLine& moved)
        : content_(content), page_(page), part_(part), line_(page.Run(part.run)), moved_(moved) {
        for (const StringEdit& edit : edits) edits_[edit.run].push_back(&edit);
        for (auto& [run, ofRun] : edits_) std::ranges::stable_sort(ofRun, {}, &StringEdit::start);
        if (!edits.empty() && IsNewText(edits[0])) newText_ = &edits[0];
    }

    std::vector<StringEdit> Run() {
        if (newText_) {
            const TextRun& run = page_.Run(newText_->run);
            newWidth_ = WidthOfCodes(run, TextStateAt(content_, run.opIndex), newText_->codes) * run.scale;
        }
        FindFollowers();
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
        return std::move(moves_);
    }

  private:
    // Where a run begins and ends, as the line is read.
    struct Extent {
        double start, end;
    };
    Extent ExtentOf(const TextRun& run) const {
        const double start = PlaceAlong(line_, run, 0), end = PlaceAlong(line_, run, run.advance);
        return part_.keepsRight ? Extent{-end, -start} : Extent{start, end};
    }

    struct Neighbour {
        Extent extent;
        size_t run;
    };

    // The least gap that is one between columns.
    double ColumnGap(std::span<const Neighbour> line) const {
        double wordGap = kColumnGap * line_.size, reach = HUGE_VAL;
        for (const Neighbour& one : line) {
            const double gap = one.extent.start - reach;
            if (gap > kWordGap * line_.size) wordGap = std::min(wordGap, gap);
            reach = reach == HUGE_VAL ? one.extent.end : std::max(reach, one.extent.end);
        }
        const bool hasWords = wordGap < kColumnGap * line_.size;
        return std::max(kColumnGap * line_.size, hasWords ? kTimesWordGap * wordGap : 0);
    }

    // The runs that move along, and how far.
    void FindFollowers() {
        const double edge = part_.keepsRight ? -part_.start : part_.end;
        double reach = edge;
        std::vector<Neighbour> line, neighbours;
        for (size_t i = 0; i < page_.runs.size(); ++i) {
            const TextRun& run = page_.runs[i];
            // Some producers lower a raised quotation mark to open a quotation.
            const double tolerance = run.glyphs.size() == 1 ? kSignTolerance : kLineTolerance;
            if (run.opIndex < 0 || run.isHidden || !ShareBaseline(line_, run, tolerance)) continue;
            const Extent extent = ExtentOf(run);
            line.push_back({extent, i});
            if (edits_.contains(static_cast<int32_t>(i))) reach = std::max(reach, extent.end);
            const bool isBehind = extent.start + extent.end >= 2 * edge && extent.start >= edge - kKerning * run.size;
            if (isBehind) neighbours.push_back({extent, i});
        }
        const auto startOf = [](const Neighbour& one) { return one.extent.start; };
        std::ranges::sort(line, {}, startOf);
        std::ranges::sort(neighbours, {}, startOf);
        const double columnGap = ColumnGap(line);
        shifts_.resize(page_.runs.size());
        size_t next = 0;
        for (; next < neighbours.size() && neighbours[next].extent.start - reach <= columnGap; ++next) {
            reach = std::max(reach, neighbours[next].extent.end);
            shifts_[neighbours[next].run] = Shift();
        }
        moved_ = part_.keepsRight ? MovedLine{part_.run, -reach, part_.start, Shift(), true}
                                  : MovedLine{part_.run, part_.end, reach, Shift(), false};
        if (!part_.keepsRight) MakeRoom(std::span(neighbours).subspan(next), reach, columnGap);
    }

    // Other columns keep their place, unless the line now runs into them.
    void MakeRoom(std::span<const Neighbour> others, double reach, double columnGap) {
        double shift = Shift();
        for (const auto& [extent, run] : others) {
            const double gap = extent.start - reach;
            if (gap > columnGap) shift = std::max(0.0, shift - gap + kLeastGap * line_.size);
            if (shift <= 0) break;
            reach = std::max(reach, extent.end);
            shifts_[run] = shift;
        }
    }

    // How far what follows moves on the page, along the line.
    double Shift() const {
        if (part_.isInvisible) return 0;
        const double growth = newWidth_ - part_.width;
        return part_.keepsRight ? -growth : growth;
    }

    // How far a run has to begin from its old place; nothing when that makes no difference.
    std::optional<double> Wanted(size_t index, const TextParameters& state) const {
        const TextRun& run = page_.runs[index];
        const auto found = edits_.find(static_cast<int32_t>(index));
        const double wanted = shifts_[index];
        if (found == edits_.end()) return wanted;
        double growth = 0;  // in front of what decides
        size_t byte = 0;
        for (const StringEdit* edit : found->second) {
            if (edit->closesGap) continue;
            if (IsNewText(*edit)) {
                // Where it began is where it begins, or in a line that reads to the left, where it ends.
                const TextRun& first = page_.Run(newText_->run);  // copies of it move by as much
                const double old = PlaceAlong(line_, first, PlaceOfByte(first, newText_->start));
                return part_.start - old + (part_.keepsRight ? Shift() : 0) - growth;
            }
            if (edit->start > byte) break;  // letters that stay
            growth += GrowthOf(run, state, *edit);
            byte = edit->end;
        }
        if (byte >= run.raw.size()) return {};
        const double place = PlaceAlong(line_, run, PlaceOfByte(run, byte));
        const bool isBehind =
            part_.keepsRight ? place < (part_.start + part_.end) / 2 : place > part_.end - kKerning * run.size;
        return (isBehind ? Shift() : 0) - growth;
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

    // Gives how far the text behind the run is off its old place.
    double Place(size_t index, const TextParameters& state, double carried) {
        const TextRun& run = page_.runs[index];
        const auto found = edits_.find(static_cast<int32_t>(index));
        const std::vector<const StringEdit*> none;
        const std::vector<const StringEdit*>& edits = found == edits_.end() ? none : found->second;
        for (const StringEdit* edit : edits) carried += edit->closesGap ? ClosedGap(run, state) : 0;

        constexpr double kNoWay = 0.002;  // of the size of the letters
        const std::optional<double> wanted = Wanted(index, state);
        const double unit = WayOfNumber(run, state) * run.scale;
        if (wanted && unit != 0 && std::abs(*wanted - carried) > kNoWay * run.size) {
            moves_.push_back({static_cast<int32_t>(index), 0, 0, {{.number = (*wanted - carried) / unit}}});
            carried = *wanted;
        }
        for (const StringEdit* edit : edits) carried += edit->closesGap ? 0 : GrowthOf(run, state, *edit);
        return carried;
    }

    const PsrContent& content_;
    const PageText& page_;
    const ReplacedPart& part_;
    const TextRun& line_;
    MovedLine& moved_;
    std::unordered_map<int32_t, std::vector<const StringEdit*>> edits_;  // by run
    const StringEdit* newText_ = nullptr;                                // null when text only goes
    double newWidth_ = 0;
    std::vector<double> shifts_;  // by run
    std::vector<StringEdit> moves_;
};

}  // namespace

double PlaceAlong(const TextRun& line, const TextRun& run, double along) {
    const Point point = run.At(along, 0);
    return line.scale > 0 ? (line.toPage.a * point.x + line.toPage.b * point.y) / line.scale : point.x;
}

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
            width += (vertical ? -code.verticalAdvance : code.width) * size +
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
    if (line_.kept && std::abs(place - *line_.kept) <= tolerance) return 0;
    return place >= line_.from - tolerance && place <= line_.to + tolerance ? line_.by : 0;
}

std::optional<Matrix> LineShift::Of(const Rect& box) const {
    if (line_.run < 0 || line_.by == 0 || box.Width() <= 0) return {};
    // A shape in front of the line or behind it, such as a sign, covers no text.
    const double tolerance = kNearEnough * size_;
    if (line_.isLeftward ? box.x1 < line_.from + tolerance : box.x0 > line_.to - tolerance) return {};
    const bool isOnLine = box.y0 > baseline_ - kBelow * size_ && box.y1 < baseline_ + kAbove * size_;
    const double start = At(box.x0), end = At(box.x1);
    if (!isOnLine || (start == 0 && end == 0)) return {};
    double stretch = (box.Width() + end - start) / box.Width();
    if (stretch < kNothing) stretch = 0;
    return toLine_ * Matrix{stretch, 0, 0, 1, box.x0 + start - stretch * box.x0, 0} * toLine_.Inverted();
}

std::vector<ContentChange> MoveRulesOfLine(const PsrContent& content, const PageText& page, const DisplayList& objects,
                                           const MovedLine& line) {
    if (line.run < 0 || line.by == 0) return {};
    const LineShift shift(page, line);
    std::vector<ContentChange> changes;
    TextStateTracker tracker;
    size_t entry = 0;
    for (size_t i = 0; i < content.ops.size(); ++i) {
        tracker.Follow(content.ops[i]);
        for (; entry < objects.ranges.size() && objects.ranges[entry].last <= static_cast<int32_t>(i); ++entry) {
            const auto* path = static_cast<const PsrPathRecord*>(objects.commands[entry].data);
            const Matrix& ctm = tracker.state.ctm;
            if (objects.commands[entry].kind != kPsrPath || !path || !path->pointCount || !ctm.IsInvertible()) continue;
            const std::optional<Matrix> change =
                shift.Of((ctm * shift.ToLine()).Apply(Rect{path->x0, path->y0, path->x1, path->y1}));
            if (!change) continue;
            const std::vector<ContentChange> more =
                change->IsInvertible()
                    ? TransformOperations(content, objects.ranges[entry], ctm * *change * ctm.Inverted())
                    : DeleteOperations(content, page, objects.ranges[entry]);
            changes.insert(changes.end(), more.begin(), more.end());
        }
    }
    return changes;
}

std::vector<ContentChange> WidenClipsOfLine(const PsrContent& content, const PageText& page, const MovedLine& line) {
    if (line.run < 0 || line.by == 0) return {};
    const LineShift shift(page, line);
    const double start = line.from + std::min(line.by, 0.0), end = line.to + std::max(line.by, 0.0);
    struct Clip {
        const PsrOp* rectangle;
        Matrix toLine;
    };
    std::vector<std::vector<Clip>> clips(1);  // by depth of saved states
    TextStateTracker tracker;
    const int32_t text = page.Run(line.run).opIndex;
    for (int32_t i = 0; i < text; ++i) {
        const PsrOp& op = content.ops[static_cast<size_t>(i)];
        tracker.Follow(op);
        if (op.op == PsrOperator::Save) clips.emplace_back();
        if (op.op == PsrOperator::Restore && clips.size() > 1) clips.pop_back();
        const PsrOp* before = i > 0 ? &op - 1 : nullptr;
        const bool clipsToRectangle = (op.op == PsrOperator::Clip || op.op == PsrOperator::ClipEvenOdd) && before &&
                                      before->op == PsrOperator::Rectangle && (i == 1 || !IsPartOfPath(*(before - 1)));
        if (clipsToRectangle) {
            clips.back().push_back({before, tracker.state.ctm * shift.ToLine()});
        }
    }
    std::vector<ContentChange> changes;
    for (const std::vector<Clip>& ofDepth : clips) {
        for (const auto& [rectangle, toLine] : ofDepth) {
            const auto number = [op = rectangle](int i) { return OperandNumberOr(*op, i, 0); };
            const Rect own = Rect{number(0), number(1), number(0) + number(2), number(1) + number(3)}.Normalised();
            Rect box = toLine.Apply(own);
            // What was hidden before stays so.
            const double tolerance = kNearEnough * page.Run(line.run).size;
            const bool wasWhole = line.from >= box.x0 - tolerance && line.to <= box.x1 + tolerance;
            if (!wasWhole || (start >= box.x0 && end <= box.x1) || !toLine.IsInvertible()) continue;
            box.x0 = std::min(box.x0, start);
            box.x1 = std::max(box.x1, end);
            const Rect wide = toLine.Inverted().Apply(box);
            changes.push_back({rectangle->start, rectangle->end,
                               SerializeOperation({wide.x0, wide.y0, wide.Width(), wide.Height()}, rectangle->op)});
        }
    }
    return changes;
}

}  // namespace tavro
