/*
 * Interprets the charstring of one Type 1 glyph and sends its outline to a pen as relative moves,
 * lines and curves. Numbers collect on an operand stack until an operator uses them; subroutines
 * run recursively on the same state. Calls to the printer's procedures pass results through a
 * second stack, from which the pop operator fetches them. Width and accent composition come back
 * in the result. Damaged input raises no error: what was drawn before it stays with the pen.
 */
#include "engine/fonts/type1/type1_charstring.h"

#include <algorithm>
#include <cmath>

#include "platform/base/byte_order.h"

namespace tavro {

namespace {

constexpr size_t kStackSize = 128;  // enough to mix six values of sixteen masters
constexpr int kMaxDepth = 20;
constexpr uint32_t kMaxSteps = 100000;  // numbers and operators of one glyph

// Two-byte operators are numbered 256 plus their second byte, so one switch serves both kinds: the
// bytes 12 7 become 263, kSbw.
enum Operator : int {
    kVMoveTo = 4,
    kRLineTo = 5,
    kHLineTo = 6,
    kVLineTo = 7,
    kRRCurveTo = 8,
    kClosePath = 9,
    kCallSubr = 10,
    kReturn = 11,
    kEscape = 12,
    kHsbw = 13,
    kEndChar = 14,
    kRMoveTo = 21,
    kHMoveTo = 22,
    kVHCurveTo = 30,
    kHVCurveTo = 31,
    kSeac = 256 + 6,
    kSbw = 256 + 7,
    kDiv = 256 + 12,
    kCallOtherSubr = 256 + 16,
    kPop = 256 + 17,
};

class Type1State {
  public:
    Type1State(const Type1Subroutines& subroutines, CharstringPen& pen) : font_(subroutines), pen_(pen) {}

    // A return or cut-off code ends only the current level, whereas `finished_` ends all of them.
    // The step count is shared by the levels too, so subroutines that call each other repeatedly
    // cannot multiply the work.
    void Run(std::string_view code, int depth) {
        if (depth > kMaxDepth) return;
        base::BigEndianReader reader(code);
        while (!reader.AtEnd() && !finished_ && ++steps_ < kMaxSteps) {
            const int b = reader.U8();
            if (b >= 32) {
                const double number = ReadNumber(b, reader);
                if (reader.Short()) return;
                Push(stack_, number);
                continue;
            }
            const int op = b == kEscape ? 256 + reader.U8() : b;
            if (reader.Short() || op == kReturn) return;
            if (op == kCallSubr) {
                // The index may be the result of a division, hence the rounding. Only the index is
                // taken off: the operands below it are meant for the subroutine.
                const double index = stack_.empty() ? -1 : std::nearbyint(Pop(stack_));
                if (index >= 0 && index < static_cast<double>(font_.subrs.size())) {
                    Run(font_.subrs[static_cast<size_t>(index)], depth + 1);
                }
            } else if (op == kDiv) {
                if (stack_.size() < 2) continue;
                // The divisor is on top and must be popped first: 300 2 div gives 150.
                const double b2 = Pop(stack_), a = Pop(stack_);
                Push(stack_, b2 == 0 ? 0 : std::clamp(a / b2, -1e9, 1e9));
            } else if (op == kCallOtherSubr) {
                CallOtherSubr();
            } else if (op == kPop) {
                // With nothing handed back this pushes 0, which keeps the number of operands as
                // the program expects.
                Push(stack_, Pop(psStack_));
            } else {
                RunOperator(op);
                // Operators that take path or metric operands empty the stack, even when they had
                // too few to act. The branches above must not, since their results are operands
                // for what follows.
                stack_.clear();
            }
        }
    }

    CharstringGlyph result;

  private:
    static double ReadNumber(int b, base::BigEndianReader& reader) {
        // One byte covers -107 to 107. Two bytes reach 1131 either way: 250 255 is 3 * 256 + 255 +
        // 108. The byte 255 introduces a signed 32-bit number.
        if (b <= 246) return b - 139;
        if (b <= 250) return (b - 247) * 256 + reader.U8() + 108;
        if (b <= 254) return -(b - 251) * 256 - reader.U8() - 108;
        return reader.S32();
    }
    static void Push(std::vector<double>& stack, double value) {
        if (stack.size() < kStackSize) stack.push_back(value);
    }
    static double Pop(std::vector<double>& stack) {
        if (stack.empty()) return 0;
        const double value = stack.back();
        stack.pop_back();
        return value;
    }

    void Move(double dx, double dy) {
        // Inside a flex the moves are only control points, so they are kept for EndFlex and the
        // pen stays put.
        if (inFlex_) {
            flexPoints_.push_back({dx, dy});
        } else {
            pen_.Move(dx, dy);
        }
    }

    void RunOperator(int op) {
        const std::vector<double>& s = stack_;
        const size_t count = s.size();
        const auto has = [count](size_t needed) { return count >= needed; };
        switch (op) {
            case kVMoveTo:
                // Moves read their operands from the top of the stack, so leftovers underneath do
                // not matter; lines and curves read from the bottom.
                if (has(1)) Move(0, s.back());
                return;
            case kRMoveTo:
                if (has(2)) Move(s[count - 2], s.back());
                return;
            case kHMoveTo:
                if (has(1)) Move(s.back(), 0);
                return;
            case kRLineTo:
                if (has(2)) pen_.Line(s[0], s[1]);
                return;
            case kHLineTo:
                if (has(1)) pen_.Line(s[0], 0);
                return;
            case kVLineTo:
                if (has(1)) pen_.Line(0, s[0]);
                return;
            case kRRCurveTo:
                if (has(6)) pen_.Curve(s[0], s[1], s[2], s[3], s[4], s[5]);
                return;
            case kVHCurveTo:
                if (has(4)) pen_.Curve(0, s[0], s[1], s[2], s[3], 0);
                return;
            case kHVCurveTo:
                if (has(4)) pen_.Curve(s[0], 0, s[1], s[2], 0, s[3]);
                return;
            case kClosePath:
                pen_.Close();
                return;
            case kHsbw:
                if (has(2)) SetBearing(s[0], 0, s[1]);
                return;
            case kSbw:
                if (has(4)) SetBearing(s[0], s[1], s[2]);
                return;
            case kSeac:
                // The accent's offset is corrected by the two side bearings: with a bearing of 50,
                // an accent bearing of 30 and a shift of 200, it lands at 220. The parts are not
                // drawn here; the caller gets their codes.
                if (has(5)) result.accented = AccentedGlyph{s[3], s[4], {bearing_ + s[1] - s[0], s[2]}};
                finished_ = true;
                return;
            case kEndChar:
                finished_ = true;
                return;
            default:  // hints, and setcurrentpoint, which says where the pen already is
                return;
        }
    }

    void SetBearing(double x, double y, double width) {
        // Kept for kSeac, which may follow and needs it for the accent's place.
        bearing_ = x;
        result.width = width;
        pen_.Move(x, y);
    }

    // Procedures of the printer's interpreter: 0 to 2 draw nearly straight curves ("flex"), 14 to 18 mix the values of
    // a multiple master font. Others, such as 3 that changes hints, hand their operands back.
    void CallOtherSubr() {
        if (stack_.size() < 2) return;
        // The procedure number lies on top, the operand count below it. Both are clamped before
        // the cast, and the count is then cut to what the stack holds.
        const auto number = static_cast<int>(std::clamp(Pop(stack_), -1.0, 1000.0));
        const auto wanted = static_cast<size_t>(std::clamp(Pop(stack_), 0.0, 1000.0));
        const size_t count = std::min(wanted, stack_.size());
        const double* operands = stack_.data() + stack_.size() - count;
        const size_t masters = font_.weightVector.size();
        psStack_.clear();
        if (number == 0) {
            EndFlex();
            // Popping takes x first and then y, which puts them on the operand stack in the order
            // setcurrentpoint expects.
            psStack_ = {pen_.y, pen_.x};
        } else if (number == 1) {
            inFlex_ = true;
            flexPoints_.clear();
        } else if (number >= 14 && number <= 18 && masters > 0) {
            static constexpr size_t kValues[] = {1, 2, 3, 4, 6};
            const size_t values = kValues[number - 14];
            if (count >= values * masters) {
                // The first master's values come first, then each value's differences for the
                // other masters. With weights 0.4 and 0.6, the operands 100 200 10 20 give 106 and
                // 212. Going backwards leaves the first value on top, to be popped first.
                for (size_t i = values; i-- > 0;) {
                    double value = operands[i];
                    const double* deltas = operands + values + i * (masters - 1);
                    for (size_t m = 1; m < masters; ++m) value += deltas[m - 1] * font_.weightVector[m];
                    psStack_.push_back(value);
                }
            }
        } else {
            // Reversed, so that successive pops restore the original order.
            psStack_.assign(std::make_reverse_iterator(operands + count), std::make_reverse_iterator(operands));
        }
        // `operands` points into this stack, so it may shrink only after the last use.
        stack_.resize(stack_.size() - count);
    }

    // The first step leads to a reference point, which lies on no curve.
    void EndFlex() {
        inFlex_ = false;
        const std::vector<Point>& d = flexPoints_;
        if (d.size() >= 7) {
            // The first two steps are joined: (50, 0) to the reference point and (-30, 5) from
            // there make a first control point at (20, 5).
            pen_.Curve(d[0].x + d[1].x, d[0].y + d[1].y, d[2].x, d[2].y, d[3].x, d[3].y);
            pen_.Curve(d[4].x, d[4].y, d[5].x, d[5].y, d[6].x, d[6].y);
        } else {
            // An incomplete flex draws nothing, but the pen still has to arrive where the
            // following relative steps begin.
            for (const Point& step : d) pen_.Move(step.x, step.y);
        }
        flexPoints_.clear();
    }

    const Type1Subroutines& font_;
    CharstringPen& pen_;
    std::vector<double> stack_, psStack_;
    std::vector<Point> flexPoints_;
    bool inFlex_ = false;
    bool finished_ = false;
    double bearing_ = 0;
    uint32_t steps_ = 0;
};

}  // namespace

CharstringGlyph RunType1Charstring(std::string_view charstring, const Type1Subroutines& subroutines,
                                   CharstringPen& pen) {
    Type1State interpreter(subroutines, pen);
    interpreter.Run(charstring, 0);
    return interpreter.result;
}

}  // namespace tavro
