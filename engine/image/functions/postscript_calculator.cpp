/*
 * Compiles the text of a PostScript program once and then runs it on a stack of numbers. The
 * Compiler flattens nested procedures into one list of tokens in which "if" and "ifelse" have
 * become forward jumps, so a run is a plain loop without recursion. That loop handles pushes and
 * jumps itself and leaves the other operators to Execute. A program over the compile limits is
 * kept as no code at all, and a run without code returns 0 values. Each run has its own stack, so
 * runs share nothing but the finished code.
 */
#include "engine/image/functions/postscript_calculator.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <string_view>

#include "engine/cos/lexer.h"
#include "platform/base/numbers.h"

namespace tavro {
namespace {

// Far more than real programs nest, keep or do. A program beyond these limits has no result.
constexpr int kMaxNesting = 32;
// The inputs of a run take up places here too.
constexpr int kMaxStack = 256;
// Braces count as words.
constexpr int kMaxWords = 1 << 18;
constexpr int kMaxSteps = 1 << 14;  // of one run; a table of colours takes some 50,000 runs

// The first three have no name in a program; the compiler alone emits them. kIf and kIfelse are
// the reverse: they have names but are replaced by jumps and never reach a run.
enum Operator : int32_t {
    kPush,
    kJump,
    kJumpIfFalse,
    kAbs,
    kAdd,
    kAtan,
    kCeiling,
    kCos,
    kCvi,
    kCvr,
    kDiv,
    kExp,
    kFloor,
    kIdiv,
    kLn,
    kLog,
    kMod,
    kMul,
    kNeg,
    kRound,
    kSin,
    kSqrt,
    kSub,
    kTruncate,
    kAnd,
    kBitshift,
    kEq,
    kFalse,
    kGe,
    kGt,
    kLe,
    kLt,
    kNe,
    kNot,
    kOr,
    kTrue,
    kXor,
    kIf,
    kIfelse,
    kCopy,
    kDup,
    kExch,
    kIndex,
    kPop,
    kRoll
};

constexpr struct {
    std::string_view name;
    Operator code;
} PsOperatorTable[] = {
    {"abs", kAbs},
    {"add", kAdd},
    {"atan", kAtan},
    {"ceiling", kCeiling},
    {"cos", kCos},
    {"cvi", kCvi},
    {"cvr", kCvr},
    {"div", kDiv},
    {"exp", kExp},
    {"floor", kFloor},
    {"idiv", kIdiv},
    {"ln", kLn},
    {"log", kLog},
    {"mod", kMod},
    {"mul", kMul},
    {"neg", kNeg},
    {"round", kRound},
    {"sin", kSin},
    {"sqrt", kSqrt},
    {"sub", kSub},
    {"truncate", kTruncate},
    {"and", kAnd},
    {"bitshift", kBitshift},
    {"eq", kEq},
    {"false", kFalse},
    {"ge", kGe},
    {"gt", kGt},
    {"le", kLe},
    {"lt", kLt},
    {"ne", kNe},
    {"not", kNot},
    {"or", kOr},
    {"true", kTrue},
    {"xor", kXor},
    {"if", kIf},
    {"ifelse", kIfelse},
    {"copy", kCopy},
    {"dup", kDup},
    {"exch", kExch},
    {"index", kIndex},
    {"pop", kPop},
    {"roll", kRoll},
};

// Ignores the case of ASCII letters. The linear search costs nothing at a run, since names are
// looked up only while compiling.
std::optional<Operator> LookupPsOperator(const std::string& word) {
    const std::string name = base::ToLowerAscii(word);
    for (const auto& row : PsOperatorTable) {
        if (row.name == name) return row.code;
    }
    return std::nullopt;
}

bool IsSpace(char c) {
    return c == ' ' || (c >= '\t' && c <= '\r' && c != '\v');
}

// Cuts off the fraction, so -2.7 gives -2, and holds numbers beyond 64 bits at the nearest end,
// because converting those directly would be undefined.
int64_t ToInteger(double value) {
    // This is 2 to the power of 63. INT64_MAX has no exact double, so the test must be against the
    // first number that no longer fits.
    constexpr double kLimit = 9223372036854775808.0;
    if (std::isnan(value)) return 0;
    if (value >= kLimit) return INT64_MAX;
    return value <= -kLimit ? INT64_MIN : static_cast<int64_t>(value);
}

// An angle from 0 up to 360. A numerator of -1 over 0 gives -90 from atan2 and so 270 here; a
// denominator of 0 needs no special case.
double Degrees(double numerator, double denominator) {
    const double angle = std::atan2(numerator, denominator) * 180 / std::numbers::pi;
    return angle < 0 ? angle + 360 : angle;
}

// A positive count shifts left, a negative one right: 12 by -2 gives 3. Taking the remainder keeps
// the shift below 64, as the language demands, and doing so before the negation avoids overflow
// for the lowest count. The unsigned type makes a right shift fill with zeros.
double ShiftBits(int64_t value, int64_t by) {
    const uint64_t bits = static_cast<uint64_t>(value);
    if (by >= 0) return static_cast<double>(static_cast<int64_t>(bits << (by % 64)));
    return static_cast<double>(bits >> (-(by % 64)));
}

// Neither too many nor too few values stop a run. Popping from an empty stack gives 0; a push onto
// a full one is dropped and leaves a mark, which stays set and makes the run fail at its end.
class Stack {
  public:
    void Push(double value) {
        if (depth_ < kMaxStack) {
            values_[depth_++] = value;
        } else {
            hasOverflowed_ = true;
        }
    }
    // Integers and truth values are stored as doubles too, the latter as 1 and 0. The type of the
    // argument picks the overload, so comparisons in Execute end up in the one for bool.
    void Push(int64_t value) { Push(static_cast<double>(value)); }
    void Push(bool value) { Push(value ? 1.0 : 0.0); }
    double Pop() { return depth_ > 0 ? values_[--depth_] : 0; }
    int64_t PopInteger() { return ToInteger(Pop()); }
    int Depth() const { return depth_; }
    bool HasOverflowed() const { return hasOverflowed_; }
    // The topmost `count` values, deepest first. The caller must make sure that so many are there.
    std::span<double> Top(int count) { return {values_ + depth_ - count, static_cast<size_t>(count)}; }

  private:
    double values_[kMaxStack];
    int depth_ = 0;
    bool hasOverflowed_ = false;
};

// With 1 2 3 on the stack, a count of 2 leaves 1 2 3 2 3. A count out of range is taken off and
// nothing else happens.
void Copy(Stack& stack) {
    const int64_t count = stack.PopInteger();
    if (count < 1 || count > stack.Depth()) return;
    // The pushes land above the window, so they do not disturb the values still to be read.
    for (double value : stack.Top(static_cast<int>(count))) stack.Push(value);
}

// Place 0 is the topmost value. A place out of range gives 0, so that the depth stays what the
// program expects.
void Index(Stack& stack) {
    const int64_t place = stack.PopInteger();
    stack.Push(place >= 0 && place < stack.Depth() ? stack.Top(static_cast<int>(place) + 1)[0] : 0.0);
}

// Turns the topmost `count` values in a circle, towards the top for a positive `by`: a b c with
// count 3 and by 1 becomes c a b.
void Roll(Stack& stack) {
    const int64_t by = stack.PopInteger();
    const int64_t count = stack.PopInteger();
    if (count < 1 || count > stack.Depth()) return;
    const std::span<double> window = stack.Top(static_cast<int>(count));
    // The double remainder brings `by` into 0 to count - 1 also when it is negative: -1 of 3
    // becomes 2, which gives b c a.
    std::rotate(window.begin(), window.end() - (by % count + count) % count, window.end());
}

// The right operand is on top, so it is popped into a variable first: 7 2 sub takes 2, then
// computes 7 - 2. Two pops within one expression would leave their order to the compiler.
void Execute(int32_t code, Stack& s) {
    double a, b;
    int64_t m, n;
    switch (code) {
        case kAbs:
            return s.Push(std::abs(s.Pop()));
        case kAdd:
            return b = s.Pop(), s.Push(s.Pop() + b);
        case kSub:
            return b = s.Pop(), s.Push(s.Pop() - b);
        case kMul:
            return b = s.Pop(), s.Push(s.Pop() * b);
        case kDiv:
            // Dividing by zero gives 0 rather than an infinity. The roots and logarithms below
            // treat operands outside their domain likewise.
            return b = s.Pop(), a = s.Pop(), s.Push(b != 0 ? a / b : 0.0);
        case kExp:
            return b = s.Pop(), s.Push(std::pow(s.Pop(), b));
        case kAtan:
            return b = s.Pop(), s.Push(Degrees(s.Pop(), b));
        case kCos:
            return s.Push(std::cos(s.Pop() * std::numbers::pi / 180));
        case kSin:
            return s.Push(std::sin(s.Pop() * std::numbers::pi / 180));
        case kNeg:
            return s.Push(-s.Pop());
        case kCeiling:
            return s.Push(std::ceil(s.Pop()));
        case kFloor:
            return s.Push(std::floor(s.Pop()));
        case kRound:
            return s.Push(std::nearbyint(s.Pop()));
        case kCvi:
        case kTruncate:
            return s.Push(s.PopInteger());
        case kSqrt:
            return b = s.Pop(), s.Push(b >= 0 ? std::sqrt(b) : 0.0);
        case kLn:
            return b = s.Pop(), s.Push(b > 0 ? std::log(b) : 0.0);
        case kLog:
            return b = s.Pop(), s.Push(b > 0 ? std::log10(b) : 0.0);
        // The one quotient that 64 bits cannot hold is that of the lowest number by -1.
        case kIdiv:
            return n = s.PopInteger(), m = s.PopInteger(),
                   s.Push(n == 0                      ? 0
                          : n == -1 && m == INT64_MIN ? INT64_MAX
                                                      : m / n);
        case kMod:
            // A remainder by -1 is 0 anyway, and for the lowest number computing it would be
            // undefined. The sign follows the left operand: -7 by 3 gives -1.
            return n = s.PopInteger(), m = s.PopInteger(), s.Push(n == 0 || n == -1 ? 0 : m % n);
        case kAnd:
            // Since truth values are 1 and 0, the bitwise form serves them as well as integers.
            return n = s.PopInteger(), s.Push(s.PopInteger() & n);
        case kOr:
            return n = s.PopInteger(), s.Push(s.PopInteger() | n);
        case kXor:
            return n = s.PopInteger(), s.Push(s.PopInteger() ^ n);
        case kBitshift:
            return n = s.PopInteger(), s.Push(ShiftBits(s.PopInteger(), n));
        case kNot:
            return s.Push(s.Pop() == 0);
        case kEq:
            return b = s.Pop(), s.Push(s.Pop() == b);
        case kNe:
            return b = s.Pop(), s.Push(s.Pop() != b);
        case kGe:
            return b = s.Pop(), s.Push(s.Pop() >= b);
        case kGt:
            return b = s.Pop(), s.Push(s.Pop() > b);
        case kLe:
            return b = s.Pop(), s.Push(s.Pop() <= b);
        case kLt:
            return b = s.Pop(), s.Push(s.Pop() < b);
        case kTrue:
            return s.Push(true);
        case kFalse:
            return s.Push(false);
        case kDup:
            return b = s.Pop(), s.Push(b), s.Push(b);
        case kExch:
            return b = s.Pop(), a = s.Pop(), s.Push(b), s.Push(a);
        case kPop:
            return static_cast<void>(s.Pop());
        case kCopy:
            return Copy(s);
        case kIndex:
            return Index(s);
        case kRoll:
            return Roll(s);
        default:
            return;
    }
}

}  // namespace

// A single pass over the text. Next cuts out words, Procedure collects them up to a closing brace
// and Word turns each into tokens.
class PostScriptCalculator::Compiler {
  public:
    explicit Compiler(const std::string& text) : text_(text) {}

    std::optional<PsProcedure> TokenizePsProgram() {
        for (std::string_view word = Next(); !word.empty() && word != "}"; word = Next()) {
            // Whatever stands before the first brace is skipped, and text behind the procedure is
            // not read.
            if (word != "{") continue;
            const PsProcedure program = Procedure(1);
            return isTooLarge_ ? std::nullopt : std::optional(program);
        }
        // A text without a procedure gives an empty one, which leaves the inputs as the results.
        return PsProcedure();
    }

  private:
    // A brace or a word; empty at the end.
    std::string_view Next() {
        if (++words_ > kMaxWords) isTooLarge_ = true;
        // Beyond a limit there are no more words. The empty word ends the loops at every level of
        // nesting, so no other way of giving up is needed.
        if (isTooLarge_) return {};
        while (at_ < text_.size() && (IsSpace(text_[at_]) || text_[at_] == '%')) {
            if (text_[at_] == '%') {
                // A comment runs to the end of its line, or of the text if no line break follows.
                at_ = std::min(text_.find_first_of("\r\n", at_), text_.size());
            } else {
                ++at_;
            }
        }
        const size_t start = at_;
        while (at_ < text_.size() && !IsSpace(text_[at_]) && text_[at_] != '%') {
            const bool isBrace = text_[at_] == '{' || text_[at_] == '}';
            // A brace needs no space around it: "{dup}" gives three words. One that follows other
            // characters ends the word and is left for the next call.
            if (isBrace && at_ > start) break;
            ++at_;
            if (isBrace) break;
        }
        return std::string_view(text_).substr(start, at_ - start);
    }

    // Reads a procedure up to the closing brace. Those inside wait until the "if" or "ifelse" behind them takes them
    // in.
    PsProcedure Procedure(int nesting) {
        PsProcedure code;
        std::vector<PsProcedure> waiting;
        for (std::string_view word = Next(); !word.empty() && word != "}"; word = Next()) {
            if (word == "{") {
                // The call below then gets no word and returns at once, which bounds the
                // recursion.
                if (nesting == kMaxNesting) isTooLarge_ = true;
                waiting.push_back(Procedure(nesting + 1));
            } else {
                Word(std::string(word), code, waiting);
            }
        }
        // Procedures that no "if" or "ifelse" has taken by now are dropped.
        return code;
    }

    static void Word(const std::string& word, PsProcedure& code, std::vector<PsProcedure>& waiting) {
        double number = 0;
        // Numbers are tried before names. A word that is neither is skipped below.
        if (IsNumberSyntax(word, number)) return code.push_back({kPush, 0, number});
        const std::optional<Operator> op = LookupPsOperator(word);
        if (!op) return;
        if (op != kIf && op != kIfelse) return code.push_back({*op, 0, 0});

        // The last procedure before "ifelse" is the else branch, so it must be taken first.
        const PsProcedure otherwise = op == kIfelse ? Take(waiting) : PsProcedure();
        const PsProcedure then = Take(waiting);
        const bool hasElse = !otherwise.empty();
        // A false condition must also pass over the jump behind the first branch, if there is one.
        // "{1} {2 3} ifelse" becomes jump-if-false 2, push 1, jump 2, push 2, push 3. Skips are
        // relative, so a finished branch can be copied into an outer one unchanged.
        code.push_back({kJumpIfFalse, static_cast<uint32_t>(then.size() + hasElse), 0});
        code.insert(code.end(), then.begin(), then.end());
        if (hasElse) code.push_back({kJump, static_cast<uint32_t>(otherwise.size()), 0});
        code.insert(code.end(), otherwise.begin(), otherwise.end());
    }

    static PsProcedure Take(std::vector<PsProcedure>& waiting) {
        // An "if" with nothing before it gets an empty branch, so it only takes its condition off
        // the stack.
        if (waiting.empty()) return {};
        PsProcedure code = std::move(waiting.back());
        waiting.pop_back();
        return code;
    }

    const std::string& text_;
    size_t at_ = 0;
    int words_ = 0;
    bool isTooLarge_ = false;
};

PostScriptCalculator::PostScriptCalculator(const std::string& program) : code_(Compiler(program).TokenizePsProgram()) {}

int PostScriptCalculator::RunPsProcedure(std::span<const double> in, int wanted, std::span<double> out) const {
    if (!code_) return 0;
    const std::span<const PsToken> code = *code_;
    Stack stack;
    // The last input ends up on top.
    for (double value : in) stack.Push(value);
    int steps = 0;
    for (size_t i = 0; i < code.size(); ++i) {
        // Jumps only lead forward, so a run ends in any case; this limits how long a single one
        // may take.
        if (++steps > kMaxSteps) return 0;
        const PsToken& token = code[i];
        switch (token.code) {
            case kPush:
                stack.Push(token.value);
                break;
            case kJump:
                // The loop adds one more, so a skip of 0 goes on with the next token.
                i += token.skip;
                break;
            case kJumpIfFalse:
                if (stack.Pop() == 0) i += token.skip;
                break;
            default:
                Execute(token.code, stack);
        }
    }
    // Values were lost on the way, so what is left cannot be trusted as a result.
    if (stack.HasOverflowed()) return 0;
    const int left = stack.Depth();
    // With `wanted` at 0 all that is left counts. A program that leaves fewer values than wanted
    // returns just those.
    const int count = std::min(wanted > 0 ? std::min(wanted, left) : left, static_cast<int>(out.size()));
    // The results are the topmost values in the order they were pushed: of five left with three
    // wanted, the lower two are ignored.
    std::ranges::copy(stack.Top(count), out.begin());
    return count;
}

}  // namespace tavro
