/*
 * Runs the program of one glyph, a Type 2 charstring, and draws its outline with a pen. Numbers go
 * on a stack, and operators take them from there to move, draw lines and curves, count hints,
 * calculate or call subroutines. Subroutines run on the same state, so stack, hint count and step
 * count carry over from caller to callee and back. Damaged input raises no error: calls out of
 * range are skipped, missing operands draw nothing or count as 0, and what was drawn until then
 * stays.
 */
#include "engine/fonts/cff/type2_charstring.h"

#include <algorithm>
#include <cmath>

#include "platform/base/byte_order.h"

namespace tavro {

namespace {

constexpr size_t kStackSize = 513;  // the format allows 48, which some writers do not heed
// The glyph itself runs at depth 0, so ten calls can be nested; a deeper one returns at once.
constexpr int kMaxDepth = 10;
// Numbers and operators of one glyph. Subroutines that call each other could run for ever otherwise.
constexpr uint32_t kMaxSteps = 100000;
constexpr size_t kRegisters = 32;
constexpr double kLargestNumber = 1e9;  // so that no product is endless

enum Operator : int {
    kHStem = 1,
    kVStem = 3,
    kVMoveTo = 4,
    kRLineTo = 5,
    kHLineTo = 6,
    kVLineTo = 7,
    kRRCurveTo = 8,
    kCallSubr = 10,
    kReturn = 11,
    kEscape = 12,
    kEndChar = 14,
    kHStemHM = 18,
    kHintMask = 19,
    kCntrMask = 20,
    kRMoveTo = 21,
    kHMoveTo = 22,
    kVStemHM = 23,
    kRCurveLine = 24,
    kRLineCurve = 25,
    kVVCurveTo = 26,
    kHHCurveTo = 27,
    kCallGSubr = 29,
    kVHCurveTo = 30,
    kHVCurveTo = 31,
};

// The second byte, behind kEscape. These numbers overlap with those of the operators of one byte,
// so the two sets are kept apart.
enum EscapedOperator : int {
    kAnd = 3,
    kOr = 4,
    kNot = 5,
    kAbs = 9,
    kAdd = 10,
    kSub = 11,
    kDiv = 12,
    kNeg = 14,
    kEq = 15,
    kDrop = 18,
    kPut = 20,
    kGet = 21,
    kIfElse = 22,
    kRandom = 23,
    kMul = 24,
    kSqrt = 26,
    kDup = 27,
    kExch = 28,
    kIndex = 29,
    kRoll = 30,
    kHFlex = 34,
    kFlex = 35,
    kHFlex1 = 36,
    kFlex1 = 37,
};

// Serves one glyph only: neither the width flag nor the end flag is ever reset.
class Type2State {
  public:
    Type2State(const CffIndex& globalSubrs, const CffIndex& localSubrs, CharstringPen& pen, const CalledSubrs* called)
        : globalSubrs_(globalSubrs), localSubrs_(localSubrs), pen_(pen), called_(called) {}

    void Run(std::string_view code, int depth) {
        if (depth > kMaxDepth) return;
        base::BigEndianReader reader(code);
        // The steps are counted over all depths. Once they are used up, or kEndChar has been met,
        // the loops of the callers stop as well.
        while (!reader.AtEnd() && !finished_ && ++steps_ < kMaxSteps) {
            const int b = reader.U8();
            if (b == 28 || b >= 32) {
                const double number = ReadNumber(b, reader);
                if (reader.Short()) return;
                Push(number);
                continue;
            }
            // Ends this subroutine only; the caller goes on behind its call.
            if (b == kReturn) return;
            if (b == kCallSubr || b == kCallGSubr) {
                const CffIndex& subrs = b == kCallSubr ? localSubrs_ : globalSubrs_;
                if (count_ == 0) continue;
                // Subroutine numbers are stored less a bias, so that small numbers reach more of
                // them. Among 200 subroutines the bias is 107, and the operand -100 calls number
                // 7.
                const double bias = subrs.Size() < 1240 ? 107 : subrs.Size() < 33900 ? 1131 : 32768;
                const double place = std::nearbyint(Pop()) + bias;
                if (!(place >= 0 && place < subrs.Size())) continue;
                const auto index = static_cast<uint32_t>(place);
                // Marked before it runs, and only when the number is in range, so the index fits
                // lists as long as the subroutine indexes.
                if (called_) (b == kCallSubr ? called_->local : called_->global)[index] = true;
                Run(subrs[index], depth + 1);
            } else if (b == kEscape) {
                RunEscaped(reader.U8());
            } else {
                RunOperator(b, reader);
                // Operators of one byte use up the whole stack, reserved ones too. The escaped
                // ones leave their results there for later and clear it themselves where they
                // must.
                count_ = 0;
            }
        }
    }

    Type2Result result;

  private:
    // The short forms are those of dictionaries, but 255 starts a number with 16 bits of fraction:
    // 00 01 80 00 is 98304 / 65536 = 1.5.
    static double ReadNumber(int b, base::BigEndianReader& reader) {
        if (b == 28) return reader.S16();
        if (b <= 246) return b - 139;
        if (b <= 250) return (b - 247) * 256 + reader.U8() + 108;
        if (b <= 254) return -(b - 251) * 256 - reader.U8() - 108;
        return reader.S32() / 65536.0;
    }

    void Push(double value) {
        // Numbers beyond a full stack are dropped.
        if (count_ < kStackSize) stack_[count_++] = std::clamp(value, -kLargestNumber, kLargestNumber);
    }
    double Pop() { return count_ > 0 ? stack_[--count_] : 0; }

    // The first operator that clears the stack may have the glyph's width below its own operands.
    void TakeWidth(bool present) {
        if (!widthSeen_ && present && count_ > 0) {
            // The number as it stands in the charstring; nothing is added to it here. The operands
            // then move down, so that they start at stack_[0] again.
            result.width = stack_[0];
            std::copy(stack_ + 1, stack_ + count_, stack_);
            --count_;
        }
        // Set even when there was no width, so that a surplus number further on is not taken for
        // one.
        widthSeen_ = true;
    }

    void RunOperator(int op, base::BigEndianReader& reader) {
        const double* s = stack_;
        switch (op) {
            case kHStem:
            case kVStem:
            case kHStemHM:
            case kVStemHM:
            case kHintMask:
            case kCntrMask:
                // Stems come in pairs, so an odd count means that a width lies below them.
                TakeWidth(count_ % 2 == 1);
                // Numbers before a mask are stems too, whose operator may be left out. They have
                // to be counted first, as the mask has one bit for each hint: 10 hints take 2
                // bytes. A wrong count would have mask bytes run as operators.
                hints_ += count_ / 2;
                if (op == kHintMask || op == kCntrMask) reader.Skip((hints_ + 7) / 8);
                return;
            case kRMoveTo:
                TakeWidth(count_ > 2);
                if (count_ >= 2) pen_.Move(s[count_ - 2], s[count_ - 1]);
                return;
            case kHMoveTo:
                TakeWidth(count_ > 1);
                if (count_ >= 1) pen_.Move(s[count_ - 1], 0);
                return;
            case kVMoveTo:
                TakeWidth(count_ > 1);
                if (count_ >= 1) pen_.Move(0, s[count_ - 1]);
                return;
            case kEndChar:
                // Alone, or below the four operands of an accented letter.
                TakeWidth(count_ == 1 || count_ == 5);
                if (count_ >= 4) {
                    const double* a = s + count_ - 4;
                    // The operands are the accent's offset, then the codes of base and accent: 100
                    // 200 65 193 puts accent 193 at (100, 200) over letter 65. Drawing the parts
                    // is left to the caller.
                    result.accented = AccentedGlyph{a[2], a[3], {a[0], a[1]}};
                }
                finished_ = true;
                return;
            case kRLineTo:
                Lines(0, count_);
                return;
            case kHLineTo:
            case kVLineTo:
                for (size_t i = 0; i < count_; ++i) {
                    // The directions alternate: kHLineTo with 10 20 30 goes 10 across, 20 up and
                    // 30 across.
                    const bool horizontal = (op == kHLineTo) == (i % 2 == 0);
                    pen_.Line(horizontal ? s[i] : 0, horizontal ? 0 : s[i]);
                }
                return;
            case kRRCurveTo:
                Curves(0, count_);
                return;
            case kRCurveLine:
                // Each helper returns where it stopped, and the other goes on from there. Of 8
                // numbers, the first 6 are a curve and the last 2 a line.
                if (count_ >= 2) Lines(Curves(0, count_ - 2), count_);
                return;
            case kRLineCurve:
                if (count_ >= 6) Curves(Lines(0, count_ - 6), count_);
                return;
            case kVVCurveTo:
            case kHHCurveTo: {
                const size_t first = count_ % 4;  // of numbers that are too many, the lowest are left over
                // An odd number in front bends the start of the first curve only; the loop sets it
                // back to 0 for the rest.
                double across = first % 2 ? s[first - 1] : 0;
                for (size_t i = first; i + 4 <= count_; i += 4, across = 0) {
                    if (op == kHHCurveTo) {
                        pen_.Curve(s[i], across, s[i + 1], s[i + 2], s[i + 3], 0);
                    } else {
                        pen_.Curve(across, s[i], s[i + 1], s[i + 2], 0, s[i + 3]);
                    }
                }
                return;
            }
            case kVHCurveTo:
            case kHVCurveTo: {
                bool horizontal = op == kHVCurveTo;
                // Curves start horizontally and vertically in turn. A valid count is a multiple of
                // 4 or one more, so two surplus numbers are passed over at the bottom.
                for (size_t i = count_ & 2; i + 4 <= count_; i += 4, horizontal = !horizontal) {
                    // A fifth number belongs to the last curve alone and gives the coordinate of
                    // its end that is otherwise 0. With 9 numbers, the curve from place 4 takes
                    // the one at place 8.
                    const double last = i + 5 == count_ ? s[i + 4] : 0;
                    if (horizontal) {
                        pen_.Curve(s[i], 0, s[i + 1], s[i + 2], last, s[i + 3]);
                    } else {
                        pen_.Curve(0, s[i], s[i + 1], s[i + 2], s[i + 3], last);
                    }
                }
                return;
            }
            default:  // reserved
                return;
        }
    }

    // Draws as many whole lines as fit before the end, and returns the place of the first number
    // not used.
    size_t Lines(size_t i, size_t end) {
        for (; i + 2 <= end; i += 2) pen_.Line(stack_[i], stack_[i + 1]);
        return i;
    }
    size_t Curves(size_t i, size_t end) {
        for (const double* s = stack_; i + 6 <= end; i += 6) {
            pen_.Curve(s[i], s[i + 1], s[i + 2], s[i + 3], s[i + 4], s[i + 5]);
        }
        return i;
    }

    void RunEscaped(int op) {
        if (op >= kHFlex && op <= kFlex1) {
            RunFlex(op);
            count_ = 0;
            return;
        }
        const auto binary = [&](auto apply) {
            // The operand pushed last comes off first, so a is the left one for kSub and kDiv.
            const double b = Pop(), a = Pop();
            Push(apply(a, b));
        };
        switch (op) {
            case kAnd:
                return binary([](double a, double b) { return a != 0 && b != 0 ? 1.0 : 0.0; });
            case kOr:
                return binary([](double a, double b) { return a != 0 || b != 0 ? 1.0 : 0.0; });
            case kEq:
                return binary([](double a, double b) { return a == b ? 1.0 : 0.0; });
            case kAdd:
                return binary([](double a, double b) { return a + b; });
            case kSub:
                return binary([](double a, double b) { return a - b; });
            case kMul:
                return binary([](double a, double b) { return a * b; });
            case kDiv:
                return binary([](double a, double b) { return b == 0 ? 0 : a / b; });
            case kNot:
                return Push(Pop() == 0 ? 1 : 0);
            case kAbs:
                return Push(std::abs(Pop()));
            case kNeg:
                return Push(-Pop());
            case kSqrt:
                return Push(std::sqrt(std::max(Pop(), 0.0)));
            case kRandom:
                return Push(0.5);  // the same picture every time
            case kDrop:
                Pop();
                return;
            case kDup:
                if (count_ > 0) Push(stack_[count_ - 1]);
                return;
            case kExch:
                if (count_ >= 2) std::swap(stack_[count_ - 1], stack_[count_ - 2]);
                return;
            case kPut: {
                // The index lies on top of the value. A put outside the registers is ignored, and
                // a get there yields 0.
                const double index = Pop(), value = Pop();
                if (index >= 0 && index < kRegisters) registers_[static_cast<size_t>(index)] = value;
                return;
            }
            case kGet: {
                const double index = Pop();
                return Push(index >= 0 && index < kRegisters ? registers_[static_cast<size_t>(index)] : 0);
            }
            case kIfElse: {
                // The stack holds two results and then two numbers to compare: 5 9 1 2 leaves 5,
                // since 1 <= 2.
                const double b = Pop(), a = Pop(), second = Pop(), first = Pop();
                return Push(a <= b ? first : second);
            }
            case kIndex: {
                // Counts down from the top, once the index itself is gone: 0 copies the top
                // number, as does a negative index.
                const double index = std::max(Pop(), 0.0);
                return Push(index < static_cast<double>(count_) ? stack_[count_ - 1 - static_cast<size_t>(index)] : 0);
            }
            case kRoll: {
                const double shift = std::trunc(Pop()), number = Pop();
                if (!(number >= 1 && number <= static_cast<double>(count_))) return;
                const auto n = static_cast<size_t>(number);
                // Brings the shift into 0 to n - 1, so that a huge or negative one works too. With
                // n = 3, the numbers 1 2 3 become 3 1 2 for a shift of 1, and 2 3 1 for a shift of
                // -1, which turns into 2.
                const double turn = std::fmod(shift, static_cast<double>(n));
                const auto by = static_cast<ptrdiff_t>(turn < 0 ? turn + static_cast<double>(n) : turn);
                std::rotate(stack_ + count_ - n, stack_ + count_ - by, stack_ + count_);
                return;
            }
            default:
                count_ = 0;
        }
    }

    // Two curves each; how flat they may be drawn at small sizes does not matter here.
    void RunFlex(int op) {
        const double* s = stack_;
        // Kept before anything is drawn, because kHFlex1 has to end at this height.
        const double startY = pen_.y;
        if (op == kFlex && count_ >= 12) {
            Curves(0, 12);
        } else if (op == kHFlex && count_ >= 7) {
            pen_.Curve(s[0], 0, s[1], s[2], s[3], 0);
            // Takes back the only vertical step of the first curve, so the flex ends at the height
            // where it began.
            pen_.Curve(s[4], 0, s[5], -s[2], s[6], 0);
        } else if (op == kHFlex1 && count_ >= 9) {
            pen_.Curve(s[0], s[1], s[2], s[3], s[4], 0);
            // Here pen_.y is already the end of the first curve. If that lies 15 above the start
            // and s[7] is -8, the last step is -7.
            pen_.Curve(s[5], 0, s[6], s[7], s[8], startY - (pen_.y + s[7]));
        } else if (op == kFlex1 && count_ >= 11) {
            const double dx = s[0] + s[2] + s[4] + s[6] + s[8], dy = s[1] + s[3] + s[5] + s[7] + s[9];
            // The last number continues in the direction that has gone further, and the other
            // coordinate returns to its start. After 50 across and 3 up, the final step is s[10]
            // across and -3 up.
            const bool horizontal = std::abs(dx) > std::abs(dy);
            Curves(0, 6);
            pen_.Curve(s[6], s[7], s[8], s[9], horizontal ? s[10] : -dx, horizontal ? -dy : s[10]);
        }
    }

    const CffIndex& globalSubrs_;
    const CffIndex& localSubrs_;
    CharstringPen& pen_;
    // Null when nobody asks which subroutines are called.
    const CalledSubrs* called_;
    double stack_[kStackSize];
    size_t count_ = 0;
    // Zeros at first, so a register that was never put reads as 0.
    double registers_[kRegisters] = {};
    size_t hints_ = 0;
    uint32_t steps_ = 0;
    bool widthSeen_ = false;
    bool finished_ = false;
};

}  // namespace

Type2Result RunType2Charstring(std::string_view charstring, const CffIndex& globalSubrs, const CffIndex& localSubrs,
                               CharstringPen& pen, const CalledSubrs* called) {
    // A fresh state for each glyph, so no registers, hints or steps carry over from the one
    // before.
    Type2State interpreter(globalSubrs, localSubrs, pen, called);
    interpreter.Run(charstring, 0);
    return interpreter.result;
}

}  // namespace tavro
