/*
 * Turns the parsed operations of a page into a list of commands, with a data record where one is
 * needed and the range of operations behind the command. A temporary builder takes the operations
 * in order: path parts gather until a paint operation ends the path, while other operations first
 * update the tracked graphics and text state and then may emit a command. The records sit in
 * memory that the list owns, so their pointers last only as long as that memory. Text records also
 * draw on the page's text runs, matched by operation index, so operations have to arrive in
 * ascending order.
 */
#include "engine/content/display_list.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace tavro {

namespace {

// Selects the record PayloadOf builds, and so the type behind the command's untyped data pointer.
enum class Payload : uint8_t {
    None,
    Number,
    Integer,
    Matrix,
    FillColor,
    StrokeColor,
    MarkedContent,
    InlineImage,
    Text
};

struct CommandRow {
    PsrOperator op;
    PsrCommandKind kind;
    Payload payload;
};
// Several operators can share a kind, as the five fill colour operators do. An operator without a
// row, such as TextMatrix or MoveText, yields no command here, though FollowState still sees it.
// FindRow stops at the first match, so a second row for the same operator would have no effect.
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
    {PsrOperator::XObject, kPsrXObject, Payload::None},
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

// The verb is the number stored in the path record, and points is how many coordinate pairs are
// stored with it. A reader needs the same counts to walk the points array in step with the verbs.
struct PathRow {
    PsrOperator op;
    uint8_t verb, points;
};
// CurveToV and CurveToY store only the two points they are given. Their separate verbs are what
// tells a reader which control point is implied.
constexpr PathRow kPathParts[] = {
    {PsrOperator::CurveToV, 0, 2},  {PsrOperator::CurveToY, 1, 2}, {PsrOperator::CurveTo, 2, 3},
    {PsrOperator::ClosePath, 3, 0}, {PsrOperator::LineTo, 4, 1},   {PsrOperator::MoveTo, 5, 1},
    {PsrOperator::Rectangle, 6, 3},
};

struct PaintRow {
    PsrOperator op;
    int32_t code;
};
// EndPath has code 0, which makes AddPaint emit no path command, only a clip if one is waiting.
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

// Returns null for an operator that is not in the table; Add relies on this to try the tables one
// after another.
template <class Row, size_t N>
const Row* FindRow(const Row (&rows)[N], PsrOperator op) {
    const Row* found = std::find_if(std::begin(rows), std::end(rows), [op](const Row& row) { return row.op == op; });
    return found == std::end(rows) ? nullptr : found;
}

// The operators that name a device space select it: 0 for RGB, 1 for CMYK, 2 for gray. The others
// keep the current one, so FillColor after FillRgb stays in space 0.
int32_t ColorSpaceOf(PsrOperator op, int32_t current) {
    switch (op) {
        case PsrOperator::FillRgb:
        case PsrOperator::StrokeRgb:
            return 0;
        case PsrOperator::FillCmyk:
        case PsrOperator::StrokeCmyk:
            return 1;
        case PsrOperator::FillGray:
        case PsrOperator::StrokeGray:
            return 2;
        default:
            return current;
    }
}

// Rounds halves away from zero, so 2.5 gives 3. NaN and magnitudes from 2^31 up fail the
// comparison and give 0, because converting them would not be defined.
int32_t ToInteger(double value) {
    return std::abs(value) < 2147483648.0 ? static_cast<int32_t>(std::lround(value)) : 0;
}

// Taking the target as a reference to an array of six lets the compiler reject a buffer of another
// length.
void Copy(const Matrix& m, float (&target)[6]) {
    const double values[] = {m.a, m.b, m.c, m.d, m.e, m.f};
    std::transform(std::begin(values), std::end(values), target, [](double v) { return static_cast<float>(v); });
}

// Missing operands count as 0, so an operation without operands gives an all-zero matrix that
// can't be inverted. TextOf checks for that before it inverts the current matrix.
Matrix MatrixOf(const PsrOp& op) {
    return {OperandNumberOr(op, 0, 0), OperandNumberOr(op, 1, 0), OperandNumberOr(op, 2, 0),
            OperandNumberOr(op, 3, 0), OperandNumberOr(op, 4, 0), OperandNumberOr(op, 5, 0)};
}

}  // namespace

// Serves one list during one pass over the operations. It keeps references to the list and the
// text, so both must outlive it, and it writes the list's private members as a friend.
class DisplayListBuilder {
  public:
    DisplayListBuilder(DisplayList& list, const PageText& text, uint32_t flags)
        : list_(list), text_(text), flags_(flags) {
        // Must come before the first Allocate, since a default list has no memory resource.
        // Replacing the resource of a list that already has commands would leave their data
        // pointers dangling.
        list_.memory_ = std::make_unique<std::pmr::monotonic_buffer_resource>();
    }

    // Path parts and paints return early, as they neither change the tracked state nor have a row
    // in kCommands.
    void Add(int32_t index, const PsrOp& op) {
        index_ = index;
        if (const PathRow* part = FindRow(kPathParts, op.op)) return AddPathPart(*part, op);
        if (const PaintRow* paint = FindRow(kPaints, op.op)) return AddPaint(paint->code);
        // The state has to be current before the payload is built: NextLineShow moves to the next
        // line first, and its text record then reads the new position.
        FollowState(op);
        if (const CommandRow* row = FindRow(kCommands, op.op)) Emit(row->kind, index, PayloadOf(row->payload, op));
    }

  private:
    // What Save copies and Restore brings back. The text matrices are kept outside, so these two
    // leave them alone. The colour pointers are null until a colour operator runs, and they stay
    // valid in copies because the records live in the list's memory.
    struct State {
        Matrix ctm;
        const PsrColorRecord* fill = nullptr;
        const PsrColorRecord* stroke = nullptr;
        int32_t fillSpace = 2, strokeSpace = 2;
        double charSpacing = 0, wordSpacing = 0, horizontalScale = 100, lineWidth = 0, fontSize = 0, leading = 0;
        int32_t renderMode = 0;
    };
    static constexpr size_t kMaxSavedStates = 2000;

    // Returns zeroed memory, so fields that a caller doesn't set read as 0 or null. No destructor
    // ever runs for it, so T must be a plain type that is valid as all zero bytes. Room for at
    // least one element is requested even when count is 0.
    template <class T>
    T* Allocate(size_t count = 1) {
        auto* memory = list_.memory_->allocate(std::max<size_t>(count, 1) * sizeof(T), alignof(T));
        std::memset(memory, 0, count * sizeof(T));
        return static_cast<T*>(memory);
    }
    // Copies the values because AddPaint clears the vectors they come from. An empty vector gives
    // null, to be read together with a count of 0.
    template <class T>
    const T* Keep(const std::vector<T>& values) {
        if (values.empty()) return nullptr;
        T* kept = Allocate<T>(values.size());
        std::copy(values.begin(), values.end(), kept);
        return kept;
    }

    // Pushes to both vectors so that entry i of one always belongs to entry i of the other. A path
    // with MoveTo at 4, LineTo at 5 and Stroke at 6 gets the range 4 to 6; other commands start
    // and end at the current operation.
    void Emit(PsrCommandKind kind, int32_t first, const void* data) {
        list_.commands_.push_back({kind, data});
        list_.ranges_.push_back({first, index_});
    }

    void FollowState(const PsrOp& op) {
        const double value = OperandNumberOr(op, 0, 0);
        switch (op.op) {
            case PsrOperator::Save:
                if (saved_.size() < kMaxSavedStates) saved_.push_back(state_);
                break;
            case PsrOperator::Restore:
                // A Restore without a matching Save is ignored and keeps the current state.
                if (saved_.empty()) break;
                state_ = saved_.back();
                saved_.pop_back();
                break;
            case PsrOperator::Concat:
                // The new matrix goes on the left, so it applies to coordinates before the
                // existing one. With a scale of 2 in force, a translation by 10 moves the drawing
                // by 20 on the page.
                state_.ctm = MatrixOf(op) * state_.ctm;
                break;
            case PsrOperator::Clip:
            case PsrOperator::ClipEvenOdd:
                // Only noted here, because the clip belongs to the path that the next paint
                // operation ends. The values equal the paint codes of Fill and FillEvenOdd.
                clip_ = op.op == PsrOperator::Clip ? 3 : 6;
                break;
            case PsrOperator::LineWidth:
                state_.lineWidth = value;
                break;
            case PsrOperator::BeginText:
                textMatrix_ = lineMatrix_ = Matrix();
                break;
            case PsrOperator::CharSpacing:
                state_.charSpacing = value;
                break;
            case PsrOperator::WordSpacing:
                state_.wordSpacing = value;
                break;
            case PsrOperator::HorizontalScaling:
                state_.horizontalScale = value;
                break;
            case PsrOperator::TextRenderMode:
                state_.renderMode = ToInteger(value);
                break;
            case PsrOperator::Leading:
                state_.leading = value;
                break;
            case PsrOperator::Font:
                // Operand 0 is the font's name; the size comes second.
                state_.fontSize = OperandNumberOr(op, 1, 0);
                break;
            case PsrOperator::TextMatrix:
                textMatrix_ = lineMatrix_ = MatrixOf(op);
                break;
            case PsrOperator::MoveTextSetLeading:
                // A vertical move of -14 sets the leading to 14, and the same operation then falls
                // through to make the move.
                state_.leading = -OperandNumberOr(op, 1, 0);
                [[fallthrough]];
            case PsrOperator::MoveText:
                MoveTextBy(value, OperandNumberOr(op, 1, 0));
                break;
            case PsrOperator::NextLineShowSpaced:
                // The operands are word spacing, character spacing and then the string. Both
                // spacings persist for later text, and the fallthrough then moves to the next
                // line.
                state_.wordSpacing = value;
                state_.charSpacing = OperandNumberOr(op, 1, 0);
                [[fallthrough]];
            case PsrOperator::NextLineShow:
            case PsrOperator::NextLine:
                // Leading is positive downwards, so a leading of 14 lowers the line start by 14.
                MoveTextBy(0, -state_.leading);
                break;
            default:
                break;
        }
    }

    // Moves from the start of the current line, not from the end of the text shown on it, which is
    // why both matrices are set.
    void MoveTextBy(double x, double y) { textMatrix_ = lineMatrix_ = Matrix::Translate(x, y) * lineMatrix_; }

    // Builds the record for a command, or returns null when the command has none. The two colour
    // cases also store the record in the state, so later text measures can point to the same one.
    const void* PayloadOf(Payload payload, const PsrOp& op) {
        switch (payload) {
            case Payload::None:
                return nullptr;
            case Payload::Number: {
                auto* number = Allocate<float>();
                *number = static_cast<float>(OperandNumberOr(op, 0, 0));
                return number;
            }
            case Payload::Integer: {
                auto* number = Allocate<int32_t>();
                *number = ToInteger(OperandNumberOr(op, 0, 0));
                return number;
            }
            case Payload::Matrix: {
                // Copy wants an array of six, so the allocated floats are viewed as one; what is
                // returned is the address of the first.
                auto& numbers = *reinterpret_cast<float(*)[6]>(Allocate<float>(6));
                Copy(MatrixOf(op), numbers);
                return numbers;
            }
            case Payload::FillColor:
                return state_.fill = ColorOf(op, state_.fillSpace);
            case Payload::StrokeColor:
                return state_.stroke = ColorOf(op, state_.strokeSpace);
            case Payload::MarkedContent:
                return MarkedContentOf(op);
            case Payload::InlineImage:
                return InlineImageOf(op);
            case Payload::Text:
                return TextOf();
        }
        return nullptr;
    }

    void AddPathPart(const PathRow& part, const PsrOp& op) {
        // ClosePath has no points and so doesn't open a range by itself.
        if (pathStart_ < 0 && part.points > 0) pathStart_ = index_;
        verbs_.push_back(part.verb);
        double c[6];
        for (int i = 0; i < 6; ++i) c[i] = OperandNumberOr(op, i, 0);
        if (op.op == PsrOperator::Rectangle) {
            // Turns width and height into corners: 10 20 30 40 is stored as (10,20), (40,20),
            // (40,60). The fourth corner, (10,60), follows from these.
            const double x = c[0], y = c[1], right = x + c[2], top = y + c[3];
            const double corners[6] = {x, y, right, y, right, top};
            std::copy(std::begin(corners), std::end(corners), c);
        }
        for (int i = 0; i < part.points * 2; ++i) points_.push_back(static_cast<float>(c[i]));
    }

    // Coordinates are stored as the operations give them, without the current matrix. Every call
    // makes its own copy of the verbs and points.
    const PsrPathRecord* PathOf(int32_t paint, bool evenOddClip) {
        auto* path = Allocate<PsrPathRecord>();
        path->paint = paint;
        path->verbs = Keep(verbs_);
        path->verbCount = static_cast<int32_t>(verbs_.size());
        path->points = Keep(points_);
        path->pointCount = static_cast<int32_t>(points_.size() / 2);
        path->evenOddClip = evenOddClip ? -1 : 0;
        // The bounds stay zero when there are no points or the caller has asked to leave them out.
        if (points_.empty() || (flags_ & kPsrNoPathBounds)) return path;
        path->x0 = path->x1 = points_[0];
        path->y0 = path->y1 = points_[1];
        // Curve control points count as well, so the box can be larger than the curve itself. The
        // three stored corners of a rectangle are enough for its full box.
        for (size_t i = 2; i < points_.size(); i += 2) {
            path->x0 = std::min(path->x0, points_[i]);
            path->x1 = std::max(path->x1, points_[i]);
            path->y0 = std::min(path->y0, points_[i + 1]);
            path->y1 = std::max(path->y1, points_[i + 1]);
        }
        return path;
    }

    // Ends the path. A Clip followed by Fill gives two commands, kPsrClip and kPsrPath, with the
    // same range, while Clip followed by EndPath gives just the first.
    void AddPaint(int32_t code) {
        // A paint operation with no path points before it covers only itself.
        const int32_t first = pathStart_ < 0 ? index_ : pathStart_;
        if (clip_) Emit(kPsrClip, first, PathOf(clip_, clip_ == 6));
        if (code) Emit(kPsrPath, first, PathOf(code, false));
        // Without this reset the next path would inherit these points, the range start and the
        // clip.
        pathStart_ = -1;
        clip_ = 0;
        verbs_.clear();
        points_.clear();
    }

    // The space is the caller's state field and is updated in place. FillRgb with 0.2 0.4 0.6 sets
    // it to 0 and gives a record with three components; without operands the components stay null
    // and the count 0.
    const PsrColorRecord* ColorOf(const PsrOp& op, int32_t& space) {
        space = ColorSpaceOf(op.op, space);
        auto* color = Allocate<PsrColorRecord>();
        color->space = space;
        color->count = static_cast<int32_t>(op.operands.size());
        if (op.operands.empty()) return color;
        auto* components = Allocate<float>(op.operands.size());
        for (size_t i = 0; i < op.operands.size(); ++i) components[i] = static_cast<float>(op.operands[i].Number());
        color->components = components;
        return color;
    }

    const PsrMarkedContentRecord* MarkedContentOf(const PsrOp& op) {
        auto* marked = Allocate<PsrMarkedContentRecord>();
        const std::string_view tag = OperandText(op, 0);
        marked->mcid = op.mcid;
        marked->reserved = -1;
        // A marked content id decides first: any id from 0 up gives 3, even for the tag OC.
        // Without one, OC gives 0 and other tags give 2.
        marked->kind = op.mcid >= 0 ? 3 : tag == "OC" ? 0 : 2;
        if (tag.empty()) return marked;
        // The extra byte is already zero and ends the string; tagLength doesn't count it.
        auto* text = Allocate<char>(tag.size() + 1);
        std::copy(tag.begin(), tag.end(), text);
        marked->tag = text;
        marked->tagLength = static_cast<int32_t>(tag.size());
        return marked;
    }

    // Expects the dictionary as operand 0 and the image data as operand 1. With fewer operands the
    // record stays zero apart from its reserved fields.
    const PsrInlineImageRecord* InlineImageOf(const PsrOp& op) {
        auto* image = Allocate<PsrInlineImageRecord>();
        image->reserved3 = image->reserved6 = -1;
        if (op.operands.size() < 2) return image;
        const PsrOperand& dict = op.operands[0];
        const std::string_view data = op.operands[1].Text();
        // Inline images may use short or full key names; the short one wins if both are present.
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
            auto* bytes = Allocate<uint8_t>(data.size());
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
        } kSpaces[] = {{"G", "DeviceGray", 2, 1},
                       {"RGB", "DeviceRGB", 0, 3},
                       {"CMYK", "DeviceCMYK", 1, 4},
                       {"I", "Indexed", 8, 0}};
        const PsrOperand* space = value("CS", "ColorSpace");
        // A colour space given as an array is judged by its first item, so an array that starts
        // with Indexed gets space 8 and 0 components.
        if (space && !space->Items().empty()) space = &space->Items()[0];
        // A missing or unlisted name leaves both fields 0. Space 0 is also RGB, so only the
        // component count of 3 tells the two apart.
        for (const auto& row : kSpaces) {
            if (!space || (space->Text() != row.shortName && space->Text() != row.fullName)) continue;
            image->space = row.space;
            image->components = row.components;
        }
        // A mask has one bit per sample and one component, whatever its dictionary says.
        if (image->isMask) image->bitsPerComponent = image->components = 1;
        return image;
    }

    // The first and the last run of the operation; null when it shows nothing.
    std::pair<const TextRun*, const TextRun*> RunsOfOperation() {
        // Relies on runs sorted by opIndex, as nextRun_ only moves forward. With runs for
        // operations 3, 3 and 7, operation 3 gets the first two, operation 5 gets null, and the
        // third waits for 7.
        const auto& runs = text_.runs;
        while (nextRun_ < runs.size() && runs[nextRun_].opIndex < index_) ++nextRun_;
        if (nextRun_ == runs.size() || runs[nextRun_].opIndex != index_) return {};
        const TextRun* first = &runs[nextRun_];
        while (nextRun_ + 1 < runs.size() && runs[nextRun_ + 1].opIndex == index_) ++nextRun_;
        // nextRun_ stays on the last run of this operation; the next call steps past it because
        // its index is then lower.
        return {first, &runs[nextRun_]};
    }

    // Prefers the position from the page's text runs: a run's toPage includes the current matrix,
    // so multiplying by the inverse leaves the text matrix. The tracked textMatrix_ serves when
    // there is no run or no inverse.
    const PsrTextRecord* TextOf() {
        auto* text = Allocate<PsrTextRecord>();
        text->fontSize = static_cast<float>(state_.fontSize);
        // The command isn't pushed until Emit runs, so the current size is the index this text
        // will have in the list.
        text->entry = static_cast<int32_t>(list_.commands_.size());
        text->reserved3 = -1;
        const auto [first, last] = RunsOfOperation();
        if (first) text->fontSize = static_cast<float>(first->fontSize);  // its matrix has the sign
        // Text that follows other text on its line begins where that ended.
        const Matrix matrix = first && state_.ctm.IsInvertible() ? first->toPage * state_.ctm.Inverted() : textMatrix_;
        Copy(matrix, text->textMatrix);
        // Without the flag, measure stays null and width 0.
        if (flags_ & kPsrMeasureText) {
            PsrTextMeasureRecord* measure = MeasureOf(first, last, matrix);
            text->measure = measure;
            text->width = measure->width;
        }
        return text;
    }

    PsrTextMeasureRecord* MeasureOf(const TextRun* first, const TextRun* last, const Matrix& matrix) {
        auto* measure = Allocate<PsrTextMeasureRecord>();
        // A size of 0 or less is replaced by 1, since the width is divided by it.
        const double size = first && first->fontSize > 0 ? first->fontSize : 1;
        const Point origin = first ? Point{first->X(), first->Y()} : Point{textMatrix_.e, textMatrix_.f};
        if (first) {
            // The end of the last run is taken back into the first run's space and divided by the
            // size, so the width is per unit of font size: an end at 60 with size 12 gives 5. Gaps
            // between the runs are included.
            measure->width = static_cast<float>(first->toPage.Inverted().Apply(last->End()).x / size);
            measure->heightFactor = 1;
        }
        measure->charSpacing = static_cast<float>(state_.charSpacing);
        // The size is scaled in here, unlike in textMatrix below, which is stored without it.
        Copy(Matrix::Scale(size, size) * matrix * state_.ctm, measure->toPage);
        // Shares the record of the colour command in force, after any Restore; null if no colour
        // has been set.
        measure->fillColor = state_.fill;
        measure->lineWidth = static_cast<float>(state_.lineWidth);
        Copy(matrix, measure->textMatrix);
        measure->x = static_cast<float>(origin.x);
        measure->y = static_cast<float>(origin.y);
        measure->strokeColor = state_.stroke;
        measure->horizontalScale = static_cast<float>(state_.horizontalScale);
        measure->renderMode = state_.renderMode;
        measure->wordSpacing = static_cast<float>(state_.wordSpacing);
        return measure;
    }

    DisplayList& list_;
    const PageText& text_;
    const uint32_t flags_;
    int32_t index_ = 0;
    State state_;
    std::vector<State> saved_;
    Matrix textMatrix_, lineMatrix_;
    size_t nextRun_ = 0;

    // Index of the first operation that gave the open path a point, or -1 while there is none.
    int32_t pathStart_ = -1;
    int32_t clip_ = 0;  // its paint code while it waits for the path's end
    std::vector<uint8_t> verbs_;
    std::vector<float> points_;
};

// The position in content.ops becomes the operation index, which has to agree with opIndex in the
// text runs. The builder ends with this constructor, while the records stay in memory_.
DisplayList::DisplayList(const PsrContent& content, const PageText& text, uint32_t flags) {
    DisplayListBuilder builder(*this, text, flags);
    for (size_t i = 0; i < content.ops.size(); ++i) builder.Add(static_cast<int32_t>(i), content.ops[i]);
}

}  // namespace tavro
