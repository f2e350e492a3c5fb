/*
 * Turns a page's parsed operations into a list of commands, each with an optional record and the
 * range of operations it came from. One pass hands the operations to a builder in order: path
 * parts are gathered until a painting operator packs them, while the others update the state and
 * yield a command if the table has one. Fills that look like the rings or steps of a gradient are
 * merged into one entry, so recent commands may still change until something else ends the run.
 * The records live in the list's own arena.
 */
#include "engine/content/editing/display_list.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>

#include "engine/api/page_objects.h"
#include "engine/api/text.h"
#include "engine/content/operators/text_state.h"

namespace tavro {

namespace {

// Which record PayloadOf builds for a command. With None the command has a null pointer, and its
// range still tells which operation it came from.
enum class Payload : uint8_t {
    None,
    Number,
    Integer,
    Matrix,
    FillColor,
    StrokeColor,
    MarkedContent,
    InlineImage,
    Extent,
    Text
};

struct CommandRow {
    PsrOperator op;
    PsrCommandKind kind;
    Payload payload;
};
// Several operators can share a kind: the five that set a fill colour all become kPsrFillColor. An
// operator in none of the three tables gets no command, yet Add still follows its effect on the
// state.
constexpr CommandRow kCommands[] = {
    {PsrOperator::BeginCompat, kPsrBeginCompat, Payload::None},
    {PsrOperator::EndCompat, kPsrEndCompat, Payload::None},
    {PsrOperator::BeginMarked, kPsrBeginMarked, Payload::MarkedContent},
    {PsrOperator::BeginMarkedProperties, kPsrBeginMarked, Payload::MarkedContent},
    {PsrOperator::EndMarked, kPsrEndMarked, Payload::None},
    {PsrOperator::MarkPoint, kPsrMarkPoint, Payload::MarkedContent},
    {PsrOperator::MarkPointProperties, kPsrMarkPoint, Payload::MarkedContent},
    {PsrOperator::BeginText, kPsrBeginText, Payload::None},
    {PsrOperator::EndText, kPsrEndText, Payload::None},
    {PsrOperator::XObject, kPsrXObject, Payload::Extent},
    {PsrOperator::InlineImage, kPsrInlineImage, Payload::InlineImage},
    {PsrOperator::Shading, kPsrShading, Payload::None},
    {PsrOperator::Type3Width, kPsrType3Width, Payload::None},
    {PsrOperator::Type3WidthBox, kPsrType3WidthBox, Payload::None},
    {PsrOperator::Concat, kPsrConcat, Payload::Matrix},
    {PsrOperator::Save, kPsrSave, Payload::None},
    {PsrOperator::Restore, kPsrRestore, Payload::None},
    {PsrOperator::ExtGState, kPsrExtGState, Payload::None},
    {PsrOperator::Flatness, kPsrFlatness, Payload::Number},
    {PsrOperator::LineCap, kPsrLineCap, Payload::Integer},
    {PsrOperator::LineJoin, kPsrLineJoin, Payload::Integer},
    {PsrOperator::LineWidth, kPsrLineWidth, Payload::Number},
    {PsrOperator::MiterLimit, kPsrMiterLimit, Payload::Number},
    {PsrOperator::FillGray, kPsrFillColor, Payload::FillColor},
    {PsrOperator::FillRgb, kPsrFillColor, Payload::FillColor},
    {PsrOperator::FillCmyk, kPsrFillColor, Payload::FillColor},
    {PsrOperator::FillColor, kPsrFillColor, Payload::FillColor},
    {PsrOperator::FillColorN, kPsrFillColor, Payload::FillColor},
    {PsrOperator::StrokeGray, kPsrStrokeColor, Payload::StrokeColor},
    {PsrOperator::StrokeRgb, kPsrStrokeColor, Payload::StrokeColor},
    {PsrOperator::StrokeCmyk, kPsrStrokeColor, Payload::StrokeColor},
    {PsrOperator::StrokeColor, kPsrStrokeColor, Payload::StrokeColor},
    {PsrOperator::StrokeColorN, kPsrStrokeColor, Payload::StrokeColor},
    {PsrOperator::Font, kPsrFont, Payload::None},
    {PsrOperator::CharSpacing, kPsrCharSpacing, Payload::Number},
    {PsrOperator::WordSpacing, kPsrWordSpacing, Payload::Number},
    {PsrOperator::HorizontalScaling, kPsrHorizontalScale, Payload::Number},
    {PsrOperator::TextRenderMode, kPsrTextRenderMode, Payload::Integer},
    {PsrOperator::ShowText, kPsrText, Payload::Text},
    {PsrOperator::ShowTextArray, kPsrText, Payload::Text},
    {PsrOperator::NextLineShow, kPsrText, Payload::Text},
    {PsrOperator::NextLineShowSpaced, kPsrText, Payload::Text},
};

struct PathRow {
    PsrOperator op;
    uint8_t verb, points;
};
// The verb tells how many points belong to it, so verbs and points can lie in two separate arrays.
// A rectangle is one verb with four points, its corners.
constexpr PathRow kPathParts[] = {
    {PsrOperator::CurveToV, 0, 2},  {PsrOperator::CurveToY, 1, 2}, {PsrOperator::CurveTo, 2, 3},
    {PsrOperator::ClosePath, 3, 0}, {PsrOperator::LineTo, 4, 1},   {PsrOperator::MoveTo, 5, 1},
    {PsrOperator::Rectangle, 6, 4},
};

struct PaintRow {
    PsrOperator op;
    int32_t code;
};
// The code ends up in the path's record. EndPath has 0, which EmitPaintCommands takes as nothing
// to paint, so such a path leaves a clip command or none at all.
constexpr PaintRow kPaints[] = {
    {PsrOperator::Stroke, 1},
    {PsrOperator::FillStroke, 2},
    {PsrOperator::Fill, 3},
    {PsrOperator::CloseStroke, 4},
    {PsrOperator::CloseFillStroke, 5},
    {PsrOperator::FillEvenOdd, 6},
    {PsrOperator::CloseFillStrokeEvenOdd, 7},
    {PsrOperator::FillStrokeEvenOdd, 9},
    {PsrOperator::EndPath, 0},
};

// Null when the table lacks the operator; Add relies on that to tell path parts, painting and the
// rest apart.
template <class Row, size_t N>
const Row* FindRow(const Row (&rows)[N], PsrOperator op) {
    const Row* found = std::find_if(std::begin(rows), std::end(rows), [op](const Row& row) { return row.op == op; });
    return found == std::end(rows) ? nullptr : found;
}

// A clip code must not be 0, because clip_ uses 0 for no clip that waits.
constexpr int32_t kFill = 3, kEvenOddFill = 6, kNonzeroClip = 3, kEvenOddClip = 6;
constexpr int32_t kRgbSpace = 0, kCmykSpace = 1, kGraySpace = 2, kIndexedSpace = 8;

struct DeviceColorRow {
    PsrOperator op;
    int32_t space, components;
};
constexpr DeviceColorRow kDeviceColors[] = {
    {PsrOperator::FillGray, kGraySpace, 1}, {PsrOperator::StrokeGray, kGraySpace, 1},
    {PsrOperator::FillRgb, kRgbSpace, 3},   {PsrOperator::StrokeRgb, kRgbSpace, 3},
    {PsrOperator::FillCmyk, kCmykSpace, 4}, {PsrOperator::StrokeCmyk, kCmykSpace, 4},
};

// Rounds to the nearest integer. NaN and magnitudes from 2147483648 up fail the comparison and
// give 0 instead of an undefined cast.
int32_t ToInteger(double value) {
    return std::abs(value) < 2147483648.0 ? static_cast<int32_t>(std::lround(value)) : 0;
}

void Copy(const Matrix& m, float (&target)[6]) {
    const double values[] = {m.a, m.b, m.c, m.d, m.e, m.f};
    std::transform(std::begin(values), std::end(values), target, [](double v) { return static_cast<float>(v); });
}

// Keeps what has to last from one operation to the next: the state, the unfinished path, a waiting
// clip and the fills that may be a gradient. Add has to get the operations in ascending order,
// because RunsOfOperation never goes back, and EndGradient has to follow the last one. The list,
// the text and the extents are held by reference and must outlive the builder.
class DisplayListBuilder {
  public:
    DisplayListBuilder(DisplayList& list, const PageText& text, const XObjectExtents& extents, uint32_t flags)
        : list_(list), text_(text), extents_(extents), flags_(flags) {
        list_.arena = std::make_unique<std::pmr::monotonic_buffer_resource>();
    }

    void Add(int32_t index, const PsrOp& op) {
        index_ = index;
        // Path parts and painting return before EndGradient below, because a gradient can go on
        // across them; EmitPaintCommands decides whether it does.
        if (const PathRow* part = FindRow(kPathParts, op.op)) return AddPathPart(*part, op);
        if (const PaintRow* paint = FindRow(kPaints, op.op)) return EmitPaintCommands(paint->code);
        FollowState(op);
        const CommandRow* row = FindRow(kCommands, op.op);
        // Apart from paths and fills, a run survives only changes of the fill colour, so its areas
        // share one matrix and their boxes can be compared. This has to come before PayloadOf: a
        // text record keeps the list's length as its entry, and EndSteps can shorten the list.
        if (!row || row->kind != kPsrFillColor) EndGradient();
        if (row) EmitCommand(row->kind, index, PayloadOf(row->payload, op));
    }

    // Ends what may be a gradient that consists of many plain areas. People take it for one picture.
    void EndGradient() {
        // Rings come first: EndSteps copies packed paths and moves commands, so the merged rings
        // must be in their record, and their index out of use, by then.
        EndRings();
        EndSteps();
    }

  private:
    // Ends a gradient that is drawn as rings. Their shared edges count twice, so that the even-odd rule gives the whole
    // area.
    void EndRings() {
        if (rings_.areSeveral) {
            // Take a ring from outline A to B, one from B to C, and a disc C. A point in the disc
            // lies within A, two copies of B and two of C: five outlines, an odd number, so it is
            // filled.
            list_.commands[static_cast<size_t>(rings_.entry)].data = PackPath(rings_.path, kEvenOddFill, false);
        }
        rings_.entry = -1;
        rings_.areSeveral = false;
    }

    // Areas that touch and whose colours change evenly from one to the next are one entry.
    void EndSteps() {
        constexpr size_t kLeastSteps = 12;
        // Taking the entries out ends the run on each path through this method, also where nothing
        // is merged.
        const std::vector<int32_t> entries = std::exchange(steps_.entries, {});
        // Short runs, and those that end in the colour they began with, stay separate entries. An
        // empty run returns at the first test, before the colours are read, which may be null
        // then.
        if (entries.size() < kLeastSteps || IsAlike(*steps_.first, *steps_.last)) return;
        PathParts all;
        for (const int32_t entry : entries) {
            const auto& path = *static_cast<const PsrPathRecord*>(list_.commands[static_cast<size_t>(entry)].data);
            all.verbs.insert(all.verbs.end(), path.verbs, path.verbs + path.verbCount);
            all.points.insert(all.points.end(), path.points, path.points + 2 * path.pointCount);
        }
        const auto whole = static_cast<size_t>(entries.front());
        // The first step becomes the whole area. Steps may lie on each other: with the nonzero
        // rule, overlapping outlines that turn the same way stay filled, where the even-odd rule
        // could cut holes.
        list_.commands[whole].data = PackPath(all, kFill, false);
        list_.ranges[whole].last = list_.ranges[static_cast<size_t>(entries.back())].last;
        // Closes the gaps in place and keeps the colour changes between the steps; commands and
        // ranges have to move together. If steps stood at 4, 6 and 8 and colours at 5 and 7, the
        // area would stay at 4 and the colours would end up at 5 and 6.
        size_t kept = whole + 1;
        auto step = entries.begin() + 1;
        for (size_t i = kept; i < list_.commands.size(); ++i) {
            if (step != entries.end() && static_cast<size_t>(*step) == i) {
                ++step;
                continue;
            }
            list_.commands[kept] = list_.commands[i];
            list_.ranges[kept++] = list_.ranges[i];
        }
        list_.commands.resize(kept);
        list_.ranges.resize(kept);
    }

    static bool IsAlike(const PsrColorRecord& one, const PsrColorRecord& other) {
        return std::equal(one.components, one.components + one.count, other.components, other.components + other.count);
    }

    void AddStep(int32_t entry) {
        // IsNextStep compares colours and bounds, so no run begins while the fill colour is
        // unknown or the records have no bounds.
        const bool isKnown = paint_.fill && paint_.fill->components && !(flags_ & kPsrLoadNoPathBounds);
        if (!isKnown) return;
        // Replacing the whole struct also drops the last change of colour, by which the new run
        // would otherwise be measured.
        if (steps_.entries.empty()) steps_ = {{}, paint_.fill, nullptr, {}};
        steps_.last = paint_.fill;
        steps_.entries.push_back(entry);
    }

    // Whether an area, which has no entry yet, is one more step.
    bool IsNextStep(const PsrPathRecord& area) {
        constexpr float kRounding = 0.009F, kUneven = 0.6F, kLargest = 0.2F, kGap = 0.2F;
        if (steps_.entries.empty()) return false;
        const PsrColorRecord *before = steps_.last, *now = paint_.fill;
        if (!now || now->space != before->space || now->count != before->count || !now->components) return false;
        std::vector<float> change(static_cast<size_t>(now->count));
        for (size_t i = 0; i < change.size(); ++i) {
            change[i] = now->components[i] - before->components[i];
            // The second area has no earlier change to match, so only kLargest limits it. After
            // that the tolerance is 0.009 plus 60 percent of the last change: after a change of
            // 0.05 it is 0.039, so the next may lie between 0.011 and 0.089.
            const float usual = steps_.change.empty() ? change[i] : steps_.change[i];
            if (std::abs(change[i]) > kLargest || std::abs(change[i] - usual) > kRounding + kUneven * std::abs(usual)) {
                return false;
            }
        }
        // Stored before the places are compared. If those don't fit, the caller ends the run and
        // AddStep resets this.
        steps_.change = std::move(change);
        const auto last = static_cast<size_t>(steps_.entries.back());
        const auto &a = *static_cast<const PsrPathRecord*>(list_.commands[last].data), &b = area;
        // The slack follows the shorter side of the new area. Take bars from 0 to 10 and from 10
        // to 20: the slack is 2 and they share no width, so their heights count. 50 beside 50 goes
        // on, 50 beside 30 ends the run.
        const float gap = kGap * std::min(b.x1 - b.x0, b.y1 - b.y0);
        const float sharedX = std::min(a.x1, b.x1) - std::max(a.x0, b.x0),
                    sharedY = std::min(a.y1, b.y1) - std::max(a.y0, b.y0);
        const auto areEven = [gap](float a0, float a1, float b0, float b1) {
            return std::abs(a0 - b0) <= gap && std::abs(a1 - b1) <= gap;
        };
        // Side by side they are equally high, which the bars of a chart aren't.
        return sharedX >= -gap && sharedY >= -gap && (sharedX > gap || areEven(a.y0, a.y1, b.y0, b.y1)) &&
               (sharedY > gap || areEven(a.x0, a.x1, b.x0, b.x1));
    }

    // What the graphics state has beside the text state.
    struct Paint {
        // Null until an operator sets a colour. The records stay in the arena, so saving and
        // restoring a Paint copies just pointers.
        const PsrColorRecord* fill = nullptr;
        const PsrColorRecord* stroke = nullptr;
        int32_t fillSpace = kGraySpace, strokeSpace = kGraySpace;
        double lineWidth = 0;
    };

    struct PathParts {
        std::vector<uint8_t> verbs;
        std::vector<float> points;
        // Where the last subpath begins
        size_t lastVerb = 0, lastPoint = 0;

        void Append(const PathParts& more) {
            // Both offsets need the sizes from before the insertion, so they are set first.
            lastVerb = verbs.size() + more.lastVerb;
            lastPoint = points.size() + more.lastPoint;
            verbs.insert(verbs.end(), more.verbs.begin(), more.verbs.end());
            points.insert(points.end(), more.points.begin(), more.points.end());
        }
        // Whether the other path begins with the very subpath that ends this one, in verbs and
        // points. A path with a single subpath has no hole, hence the test of lastVerb. Numbers
        // have to be equal, not just close.
        bool HasHoleFilledBy(const PathParts& other) const {
            const auto begins = [](const auto& values, const auto& all, size_t from) {
                return values.size() - from <= all.size() &&
                       std::equal(values.begin() + static_cast<ptrdiff_t>(from), values.end(), all.begin());
            };
            return lastVerb > 0 && begins(verbs, other.verbs, lastVerb) && begins(points, other.points, lastPoint);
        }
        void Clear() {
            verbs.clear();
            points.clear();
            lastVerb = lastPoint = 0;
        }
    };

    template <class T>
    T* ArenaAlloc(size_t count = 1) {
        // Zeroed memory lets methods skip fields: what they don't set reads as 0 or null. The
        // arena runs no destructors, so T has to be plain data.
        auto* memory = list_.arena->allocate(std::max<size_t>(count, 1) * sizeof(T), alignof(T));
        std::memset(memory, 0, count * sizeof(T));
        return static_cast<T*>(memory);
    }
    template <class T>
    const T* Keep(const std::vector<T>& values) {
        // Readers have to go by the count that is stored beside the pointer, as no values means
        // null.
        if (values.empty()) return nullptr;
        T* kept = ArenaAlloc<T>(values.size());
        std::copy(values.begin(), values.end(), kept);
        return kept;
    }

    void EmitCommand(PsrCommandKind kind, int32_t first, const void* data) {
        // A command and its range share one index, so both lists must grow together. The range
        // ends at the current operation; for a path it begins where the path did.
        list_.commands.push_back({kind, data});
        list_.ranges.push_back({first, index_});
    }

    void FollowState(const PsrOp& op) {
        tracker_.Follow(op);
        // Colours and line width need a stack of their own beside the tracker. A Restore without a
        // Save leaves them as they are.
        if (op.op == PsrOperator::Save) saved_.push_back(paint_);
        if (op.op == PsrOperator::Restore && !saved_.empty()) {
            paint_ = saved_.back();
            saved_.pop_back();
        }
        if (op.op == PsrOperator::LineWidth) paint_.lineWidth = OperandNumberOr(op, 0, 0);
        if (op.op == PsrOperator::Clip) clip_ = kNonzeroClip;
        if (op.op == PsrOperator::ClipEvenOdd) clip_ = kEvenOddClip;
    }

    const void* PayloadOf(Payload payload, const PsrOp& op) {
        switch (payload) {
            case Payload::None:
                return nullptr;
            case Payload::Number: {
                auto* number = ArenaAlloc<float>();
                *number = static_cast<float>(OperandNumberOr(op, 0, 0));
                return number;
            }
            case Payload::Integer: {
                auto* number = ArenaAlloc<int32_t>();
                *number = ToInteger(OperandNumberOr(op, 0, 0));
                return number;
            }
            case Payload::Matrix: {
                // This is the operation's own matrix; the tracker has already followed it, so its
                // state can't be used here.
                auto& numbers = *reinterpret_cast<float(*)[6]>(ArenaAlloc<float>(6));
                Copy(MatrixOperands(op), numbers);
                return numbers;
            }
            case Payload::FillColor:
                // The record also becomes the current colour, which IsNextStep compares and text
                // measures point to.
                return paint_.fill = ColorOf(op, paint_.fillSpace);
            case Payload::StrokeColor:
                return paint_.stroke = ColorOf(op, paint_.strokeSpace);
            case Payload::MarkedContent:
                return MarkedContentOf(op);
            case Payload::InlineImage:
                return InlineImageOf(op);
            case Payload::Extent:
                return ExtentOf();
            case Payload::Text:
                return TextOf();
        }
        return nullptr;
    }

    void AddPathPart(const PathRow& part, const PsrOp& op) {
        // ClosePath has no points and begins no path, so the range starts at the first part with
        // coordinates.
        if (pathStart_ < 0 && part.points > 0) pathStart_ = index_;
        // Marks where the newest subpath begins, which is where HasHoleFilledBy starts to compare.
        if (op.op == PsrOperator::MoveTo || op.op == PsrOperator::Rectangle) {
            path_.lastVerb = path_.verbs.size();
            path_.lastPoint = path_.points.size();
        }
        path_.verbs.push_back(part.verb);
        // There is room for eight numbers because a rectangle becomes four corners: 10 20 30 40
        // gives (10, 20), (40, 20), (40, 60) and (10, 60).
        std::array<double, 8> c{};
        for (int i = 0; i < 6; ++i) c[static_cast<size_t>(i)] = OperandNumberOr(op, i, 0);
        if (op.op == PsrOperator::Rectangle) {
            const double x = c[0], y = c[1], right = x + c[2], top = y + c[3];
            c = {x, y, right, y, right, top, x, top};
        }
        for (size_t i = 0; i < part.points * size_t{2}; ++i) path_.points.push_back(static_cast<float>(c[i]));
    }

    const PsrPathRecord* PackPath(const PathParts& parts, int32_t paint, bool evenOddClip) {
        const std::vector<float>& points = parts.points;
        auto* path = ArenaAlloc<PsrPathRecord>();
        path->paint = paint;
        path->verbs = Keep(parts.verbs);
        path->verbCount = static_cast<int32_t>(parts.verbs.size());
        path->points = Keep(points);
        path->pointCount = static_cast<int32_t>(points.size() / 2);
        // Flags in these records are -1 for true and 0 for false.
        path->evenOddClip = evenOddClip ? -1 : 0;
        if (points.empty() || (flags_ & kPsrLoadNoPathBounds)) return path;
        // The bounds include the control points of curves, so they can be larger than the curve
        // itself. They are in the path's own coordinates, without the current matrix.
        path->x0 = path->x1 = points[0];
        path->y0 = path->y1 = points[1];
        for (size_t i = 2; i < points.size(); i += 2) {
            path->x0 = std::min(path->x0, points[i]);
            path->x1 = std::max(path->x1, points[i]);
            path->y0 = std::min(path->y0, points[i + 1]);
            path->y1 = std::max(path->y1, points[i + 1]);
        }
        return path;
    }

    void EmitPaintCommands(int32_t code) {
        const int32_t first = pathStart_ < 0 ? index_ : pathStart_;
        // A stroke, or a clip that waits for this path, keeps a fill from being part of a
        // gradient.
        const bool onlyFills = (code == kFill || code == kEvenOddFill) && !clip_;
        if (onlyFills && rings_.entry >= 0 && rings_.path.HasHoleFilledBy(path_)) {
            // A further ring gets no command of its own: its parts join those of the first, whose
            // range grows. The record is packed anew in EndRings.
            rings_.path.Append(path_);
            list_.ranges[static_cast<size_t>(rings_.entry)].last = index_;
            rings_.areSeveral = true;
        } else {
            EndRings();
            const PsrPathRecord* path = code ? PackPath(path_, code, false) : nullptr;
            // The path is packed before this because IsNextStep needs its bounds, and the old run
            // has to end before new commands are appended. A plain fill has a code other than 0,
            // so the path isn't null here.
            if (!onlyFills || !IsNextStep(*path)) EndSteps();
            if (clip_) EmitCommand(kPsrClip, first, PackPath(path_, clip_, clip_ == kEvenOddClip));
            if (code) EmitCommand(kPsrPath, first, path);
            if (onlyFills) {
                // Valid because EndSteps has already shortened the list. The swap then hands over
                // the parts for comparison with the next fill, and Clear below empties what came
                // back.
                rings_.entry = static_cast<int32_t>(list_.commands.size()) - 1;
                std::swap(rings_.path, path_);
                AddStep(rings_.entry);
            }
        }
        pathStart_ = -1;
        clip_ = 0;
        path_.Clear();
    }

    const PsrColorRecord* ColorOf(const PsrOp& op, int32_t& space) {
        const DeviceColorRow* device = FindRow(kDeviceColors, op.op);
        auto* color = ArenaAlloc<PsrColorRecord>();
        // Writing through the reference keeps the space in Paint, where Save and Restore carry it
        // along with the colour.
        color->space = space = device ? device->space : space;
        color->count = device ? device->components : static_cast<int32_t>(op.operands.size());
        // The components stay null here, which AddStep and IsNextStep test for.
        if (color->count == 0) return color;
        auto* components = ArenaAlloc<float>(static_cast<size_t>(color->count));
        for (int i = 0; i < color->count; ++i) components[i] = static_cast<float>(OperandNumberOr(op, i, 0));
        color->components = components;
        return color;
    }

    const PsrMarkedContentRecord* MarkedContentOf(const PsrOp& op) {
        auto* marked = ArenaAlloc<PsrMarkedContentRecord>();
        const std::string_view tag = OperandText(op, 0);
        marked->mcid = op.mcid;
        marked->reserved = -1;
        // A content ID decides before the tag does: OC gives 0 only without one.
        marked->kind = op.mcid >= 0 ? 3 : tag == "OC" ? 0 : 2;
        if (tag.empty()) return marked;
        // The extra byte stays zero from ArenaAlloc and ends the string; tagLength leaves it out.
        auto* text = ArenaAlloc<char>(tag.size() + 1);
        std::copy(tag.begin(), tag.end(), text);
        marked->tag = text;
        marked->tagLength = static_cast<int32_t>(tag.size());
        return marked;
    }

    const PsrInlineImageRecord* InlineImageOf(const PsrOp& op) {
        auto* image = ArenaAlloc<PsrInlineImageRecord>();
        image->reserved3 = image->reserved6 = -1;
        // The dictionary and the data come as two operands. With fewer, the image has no size and
        // no data.
        if (op.operands.size() < 2) return image;
        const PsrOperand& dict = op.operands[0];
        const std::string_view data = op.operands[1].Text();
        // Keys of inline images may be short or full; the short one wins where both are present.
        const auto value = [&](const char* abbreviated, const char* full) {
            const PsrOperand* found = dict.Value(abbreviated);
            return found ? found : dict.Value(full);
        };
        const auto integer = [&](const char* abbreviated, const char* full) {
            const PsrOperand* found = value(abbreviated, full);
            return found ? ToInteger(found->Number()) : 0;
        };
        const auto flag = [&](const char* abbreviated, const char* full) {
            const PsrOperand* found = value(abbreviated, full);
            return found && found->Bool() ? -1 : 0;
        };
        if (!data.empty()) {
            auto* bytes = ArenaAlloc<uint8_t>(data.size());
            std::copy(data.begin(), data.end(), bytes);
            image->data = bytes;
            image->size = static_cast<int32_t>(data.size());
        }
        image->width = integer("W", "Width");
        image->height = integer("H", "Height");
        image->bitsPerComponent = integer("BPC", "BitsPerComponent");
        image->isMask = flag("IM", "ImageMask");
        image->interpolate = flag("I", "Interpolate");

        static constexpr struct {
            std::string_view shortName, fullName;
            int32_t space, components;
        } kSpaces[] = {{"G", "DeviceGray", kGraySpace, 1},
                       {"RGB", "DeviceRGB", kRgbSpace, 3},
                       {"CMYK", "DeviceCMYK", kCmykSpace, 4},
                       {"I", "Indexed", kIndexedSpace, 0}};
        const PsrOperand* space = value("CS", "ColorSpace");
        // A space given as an array goes by its first item, so [/Indexed /DeviceRGB 255 ...]
        // counts as Indexed.
        if (space && !space->Items().empty()) space = &space->Items()[0];
        for (const auto& row : kSpaces) {
            if (!space || (space->Text() != row.shortName && space->Text() != row.fullName)) continue;
            image->space = row.space;
            image->components = row.components;
        }
        // This has to come after the lookups, because it overrides them: a mask has one bit per
        // pixel whatever its dictionary says.
        if (image->isMask) image->bitsPerComponent = image->components = 1;
        return image;
    }

    const float* ExtentOf() {
        // The caller's extents are keyed by the operation's index; where there is none, the
        // command gets a null record.
        const auto found = extents_.find(index_);
        if (found == extents_.end()) return nullptr;
        const auto [x0, y0, x1, y1] = found->second;
        const auto f = [](double value) { return static_cast<float>(value); };
        return Keep<float>({f(x0), f(y0), f(x1), f(y1)});
    }

    // The first and the last run of the operation; null when it shows nothing.
    std::pair<const TextRun*, const TextRun*> RunsOfOperation() {
        // Needs runs in ascending order of opIndex, so that one pass serves the whole page.
        // nextRun_ stops at the operation's last run; a second call for the same operation would
        // give that one as both first and last.
        const auto& runs = text_.runs;
        while (nextRun_ < runs.size() && runs[nextRun_].opIndex < index_) ++nextRun_;
        if (nextRun_ == runs.size() || runs[nextRun_].opIndex != index_) return {};
        const TextRun* first = &runs[nextRun_];
        while (nextRun_ + 1 < runs.size() && runs[nextRun_ + 1].opIndex == index_) ++nextRun_;
        return {first, &runs[nextRun_]};
    }

    const PsrTextRecord* TextOf() {
        const TextGState& state = tracker_.state;
        const auto [first, last] = RunsOfOperation();
        auto* text = ArenaAlloc<PsrTextRecord>();
        text->fontSize = static_cast<float>(first ? first->fontSize : state.fontSize);  // a run's matrix has the sign
        // The index this text's command is about to get, as EmitCommand appends it right after.
        text->entry = static_cast<int32_t>(list_.commands.size());
        text->reserved3 = -1;
        // Text that follows other text on its line begins where that ended.
        const Matrix matrix =
            first && state.ctm.IsInvertible() ? first->toPage * state.ctm.Inverted() : tracker_.matrices.tm;
        // Taking the current matrix out of a run's page matrix leaves the text matrix. Without a
        // run, or with a matrix that can't be inverted, the tracker's own is used.
        Copy(matrix, text->textMatrix);
        if (flags_ & kPsrLoadMeasureText) {
            text->measure = MeasureOf(first, last, matrix);
            text->width = text->measure->width;
        }
        return text;
    }

    const PsrTextMeasureRecord* MeasureOf(const TextRun* first, const TextRun* last, const Matrix& matrix) {
        const TextGState& state = tracker_.state;
        auto* measure = ArenaAlloc<PsrTextMeasureRecord>();
        // Width is divided by this, so 1 is used where there is no run or its size isn't positive.
        const double size = first && first->fontSize > 0 ? first->fontSize : 1;
        if (first) {
            // The end of the last run is brought from the page into the space of the first, so
            // several runs count as one width. It is in units of the font size: an end at 60 with
            // size 12 gives 5.
            measure->width = static_cast<float>(first->toPage.Inverted().Apply(last->At(last->advance, 0)).x / size);
            measure->heightFactor = static_cast<float>(first->font->em);
        }
        measure->charSpacing = static_cast<float>(state.charSpacing);
        // Scaling by the size comes first, so that one unit of this matrix is the font size, as it
        // is for the width.
        Copy(Matrix::Scale(size, size) * matrix * state.ctm, measure->toPage);
        measure->fillColor = paint_.fill;
        measure->lineWidth = static_cast<float>(paint_.lineWidth);
        Copy(matrix, measure->textMatrix);
        measure->x = static_cast<float>(first ? first->X() : matrix.e);
        measure->y = static_cast<float>(first ? first->Y() : matrix.f);
        measure->strokeColor = paint_.stroke;
        // A factor in the state, a percentage in the record: 1 becomes 100.
        measure->horizontalScale = static_cast<float>(state.horizScale * 100);
        measure->renderMode = state.renderMode;
        measure->wordSpacing = static_cast<float>(state.wordSpacing);
        return measure;
    }

    DisplayList& list_;
    const PageText& text_;
    const XObjectExtents& extents_;
    const uint32_t flags_;
    int32_t index_ = 0;
    TextStateTracker tracker_;
    Paint paint_;
    std::vector<Paint> saved_;
    size_t nextRun_ = 0;

    int32_t pathStart_ = -1;
    int32_t clip_ = 0;  // its paint code while it waits for the path's end
    PathParts path_;

    // Some producers draw a gradient as rings, each of which fills the hole of the one before. They are one entry.
    struct {
        int32_t entry = -1;  // the last path, while only colours have followed it
        bool areSeveral = false;
        PathParts path;
    } rings_;
    // Others draw one in steps: areas beside or on each other.
    struct {
        std::vector<int32_t> entries;
        // EndSteps compares the two to see whether the colour changed over the run; the next area
        // is measured against the last.
        const PsrColorRecord *first = nullptr, *last = nullptr;
        std::vector<float> change;  // from one colour to the next
    } steps_;
};

}  // namespace

DisplayList InterpretGraphicsOps(const PsrContent& content, const PageText& text, uint32_t flags,
                                 const XObjectExtents& extents) {
    DisplayList list;
    DisplayListBuilder builder(list, text, extents, flags);
    for (size_t i = 0; i < content.ops.size(); ++i) builder.Add(static_cast<int32_t>(i), content.ops[i]);
    // A gradient may reach the last operation, and then nothing follows that would end it.
    builder.EndGradient();
    return list;
}

}  // namespace tavro
