#include "engine/annots/scripts/interpreter.h"

#include <quickjs.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <ctime>
#include <new>
#include <utility>

#include "platform/base/text.h"

namespace {

thread_local tavro::Interpreter* running = nullptr;

class Turn {
  public:
    explicit Turn(tavro::Interpreter* interpreter) : outer_(std::exchange(running, interpreter)) {}
    ~Turn() { running = outer_; }
    Turn(const Turn&) = delete;
    Turn& operator=(const Turn&) = delete;

  private:
    tavro::Interpreter* const outer_;
};

// How far the clocks here are ahead of UTC, in milliseconds.
double ClockOffset(double utc) {
    const auto seconds = static_cast<time_t>(std::floor(utc / 1000));
    tm local{};
    return localtime_r(&seconds, &local) ? static_cast<double>(local.tm_gmtoff) * 1000 : 0;
}

std::string TextOf(JSContext* context, JSValueConst value) {
    size_t length = 0;
    const char* text = JS_ToCStringLen(context, &length, value);
    if (!text) {
        JS_FreeValue(context, JS_GetException(context));
        return {};
    }
    std::string copy(text, length);
    JS_FreeCString(context, text);
    return copy;
}

// askUser(text, icon, buttons)
JSValue AskUser(JSContext* context, JSValueConst, int, JSValueConst* arguments) {
    int32_t icon = 0, buttons = 0;
    JS_ToInt32(context, &icon, arguments[1]);
    JS_ToInt32(context, &buttons, arguments[2]);
    const tavro::TFormQuestion question{base::DecodeUtf8(TextOf(context, arguments[0])),
                                        static_cast<tavro::TFormIcon>(std::clamp(icon, 0, 3)),
                                        static_cast<tavro::TFormButtons>(std::clamp(buttons, 0, 3))};
    auto& interpreter = *static_cast<tavro::Interpreter*>(JS_GetContextOpaque(context));
    return JS_NewInt32(context, interpreter.AskUser(question));
}

// Where in the code the statement is that has failed, by the outermost call: "    at <eval> (script:3:12)". Lines are
// counted by their "\n".
size_t PlaceOfFailure(const std::string& code, const std::string& stack) {
    const size_t call = stack.rfind("at <eval> (script:");
    if (call == stack.npos) return stack.npos;
    size_t line = 0, column = 0;
    const char *text = stack.data() + stack.find(':', call) + 1, *end = stack.data() + stack.size();
    text = std::from_chars(text, end, line).ptr;
    if (text != end) std::from_chars(text + 1, end, column);
    size_t place = 0;
    for (; line > 1; --line) {
        place = code.find('\n', place);
        if (place++ == code.npos) return code.npos;
    }
    return std::min(place + column, code.size());
}

}  // namespace

// The interpreter's own sources call these; cmake/fetch_quickjs.cmake puts the calls in.
extern "C" {

// Whether the script that runs on this thread is out of time. `work` says how much was done since the last question, in
// letters that were compared or the like.
int script_must_stop(unsigned work) {
    constexpr unsigned kWorkBetweenLooks = 1 << 20;
    thread_local unsigned done = 0;
    if (!running || (done += work + 1) < kWorkBetweenLooks) return running && running->IsSpent();
    done = 0;
    return running->IsOutOfTime();
}

// The UTC at which the clocks here show `local`, both in milliseconds since 1970. An hour that they show twice is the
// first one; one that they leave out goes on from before the change (ECMA-262, 21.4.1.26).
double script_utc_of(double local) {
    constexpr double kDay = 86'400'000, kLastTime = 8.64e15;
    if (!(std::abs(local) <= kLastTime + kDay)) return local;
    const double before = ClockOffset(local - kDay), after = ClockOffset(local + kDay);
    const bool isAfter = ClockOffset(local - before) != before && ClockOffset(local - after) == after;
    return local - (isAfter ? after : before);
}

}  // extern "C"

namespace tavro {

// Knows every block, so that all of them can go at once. The runtime's own way of ending insists that nothing is left,
// which does not hold after it has run out of memory.
struct Interpreter::Memory {
    struct alignas(std::max_align_t) Block {
        Block *previous, *next;
        size_t size;
    };

    ~Memory() {
        while (ring.next != &ring) Release(ring.next);
    }
    void Release(Block* block) {
        block->previous->next = block->next;
        block->next->previous = block->previous;
        used -= sizeof(Block) + block->size;
        std::free(block);
    }
    // Programs err where they handle that nothing is left. So small blocks go on coming beyond the limit, and the
    // script ends before it has used them up.
    bool MayHave(size_t others, size_t size) {
        constexpr size_t kSmall = 64 << 10, kReserve = kMemoryLimit;
        wasExhausted |= size > kMemoryLimit || others + size > kMemoryLimit;
        return !wasExhausted || (size <= kSmall && others + size <= kMemoryLimit + kReserve);
    }
    static void* Resize(JSMallocState* state, void* data, size_t size) {
        Memory& memory = *static_cast<Memory*>(state->opaque);
        Block* const old = data ? static_cast<Block*>(data) - 1 : nullptr;
        const size_t others = memory.used - (old ? sizeof(Block) + old->size : 0);
        Block* block = nullptr;
        if (size == 0) {
            if (old) memory.Release(old);
        } else if (!(old && size <= old->size) && !memory.MayHave(others, size)) {
            return nullptr;
        } else if ((block = static_cast<Block*>(std::realloc(old, sizeof(Block) + size)))) {
            if (!data) *block = {&memory.ring, memory.ring.next, 0};
            block->previous->next = block->next->previous = block;
            block->size = size;
            memory.used = others + sizeof(Block) + size;
        }
        state->malloc_size = memory.used;  // the collector goes by it
        return block ? block + 1 : nullptr;
    }

    Block ring{&ring, &ring, 0};
    size_t used = 0;
    bool wasExhausted = false;
};

Interpreter::Interpreter(std::chrono::milliseconds timeLimit)
    : timeLimit_(timeLimit), memory_(std::make_unique<Memory>()) {
    constexpr size_t kStackLimit = 512 << 10;
    static const JSMallocFunctions kFunctions = {
        [](JSMallocState* state, size_t size) { return Memory::Resize(state, nullptr, size ? size : 1); },
        [](JSMallocState* state, void* data) { Memory::Resize(state, data, 0); }, Memory::Resize,
        [](const void* data) { return data ? (static_cast<const Memory::Block*>(data) - 1)->size : 0; }};
    runtime_ = JS_NewRuntime2(&kFunctions, memory_.get());
    context_ = runtime_ ? JS_NewContextRaw(runtime_) : nullptr;
    if (!context_) throw std::bad_alloc();
    JS_SetContextOpaque(context_, this);
    JS_SetMaxStackSize(runtime_, kStackLimit);
    // Form scripts predate the newer parts of the language: big numbers, typed arrays, proxies and promises stay out.
    for (const auto add :
         {JS_AddIntrinsicBaseObjects, JS_AddIntrinsicDate, JS_AddIntrinsicEval, JS_AddIntrinsicStringNormalize,
          JS_AddIntrinsicRegExp, JS_AddIntrinsicJSON, JS_AddIntrinsicMapSet}) {
        add(context_);
    }
    const JSValue global = JS_GetGlobalObject(context_);
    JS_SetPropertyStr(context_, global, "askUser", JS_NewCFunction(context_, ::AskUser, "askUser", 3));
    JS_FreeValue(context_, global);
    JS_SetInterruptHandler(
        runtime_, [](JSRuntime*, void* self) { return static_cast<Interpreter*>(self)->IsOutOfTime() ? 1 : 0; }, this);
}

Interpreter::~Interpreter() = default;

bool Interpreter::IsOutOfTime() {
    constexpr std::chrono::milliseconds kBetweenLooks{50};
    const auto now = std::chrono::steady_clock::now();
    if (now >= deadline_ || memory_->wasExhausted) isSpent_ = true;
    if (!isSpent_ && host_ && host_->mayGoOn && now >= nextLook_) {
        isSpent_ = !host_->mayGoOn();
        nextLook_ = std::chrono::steady_clock::now() + kBetweenLooks;
    }
    return isSpent_;
}

// The time that the user takes to answer is not the script's. One who only ever asks has to end as well.
int32_t Interpreter::AskUser(const TFormQuestion& question) {
    constexpr int kMostQuestions = 20;
    if (!host_ || !host_->ask) return question.buttons == kFormYesNo ? kFormAnswerNo : kFormAnswerCancel;
    if (++questions_ > kMostQuestions) isSpent_ = true;
    if (isSpent_) return kFormAnswerCancel;
    const auto start = std::chrono::steady_clock::now();
    const int32_t answer = host_->ask(question);
    deadline_ += std::chrono::steady_clock::now() - start;
    return answer;
}

template <class Run>
Interpreter::Result Interpreter::Guarded(Run run) {
    JS_UpdateStackTop(runtime_);
    deadline_ = std::chrono::steady_clock::now() + timeLimit_;
    questions_ = 0;
    const Turn turn(this);  // to the end: the text of a value can be a script's own work
    JSValue value = run();
    Result result{!JS_IsException(value), {}};
    if (!result.ok) {
        value = JS_GetException(context_);
        const JSValue stack = JS_IsError(context_, value) ? JS_GetPropertyStr(context_, value, "stack") : JS_UNDEFINED;
        if (JS_IsString(stack)) result.stack = TextOf(context_, stack);
        JS_FreeValue(context_, stack);
    }
    if (!JS_IsUndefined(value) && !JS_IsNull(value)) {
        size_t length = 0;
        if (const char* text = JS_ToCStringLen(context_, &length, value)) {
            result.text.assign(text, length);
            JS_FreeCString(context_, text);
        } else {
            result.ok = false;
            JS_FreeValue(context_, JS_GetException(context_));
        }
    }
    JS_FreeValue(context_, value);
    isSpent_ |= memory_->wasExhausted;
    if (isSpent_) return {false, memory_->wasExhausted ? "out of memory" : "interrupted"};
    return result;
}

Interpreter::Result Interpreter::Evaluate(const std::string& code) {
    return Guarded([&] { return JS_Eval(context_, code.c_str(), code.size(), "script", JS_EVAL_TYPE_GLOBAL); });
}

bool Interpreter::Parses(const std::string& code) {
    constexpr int kOnlyRead = JS_EVAL_TYPE_GLOBAL | JS_EVAL_FLAG_COMPILE_ONLY;
    return Guarded([&] {
               const JSValue function = JS_Eval(context_, code.c_str(), code.size(), "script", kOnlyRead);
               if (JS_IsException(function)) return function;
               JS_FreeValue(context_, function);
               return JS_UNDEFINED;
           })
        .ok;
}

void Interpreter::EvaluateAll(const std::string& code) {
    const auto end = std::chrono::steady_clock::now() + timeLimit_;
    const auto isOver = [&] { return isSpent_ || std::chrono::steady_clock::now() > end; };
    for (std::string rest = code; !rest.empty();) {
        const Result result = Evaluate(rest);
        if (result.ok) return;
        // Behind the end of the statement. From within a block or a bracket, the rest could not be read.
        size_t next = PlaceOfFailure(rest, result.stack);
        do {
            next = next == rest.npos ? next : rest.find_first_of(";}\r\n", next);
            if (next == rest.npos || isOver()) return;
            ++next;
        } while (!Parses(rest.substr(next)));
        rest.erase(0, next);
    }
}

Interpreter::Result Interpreter::Call(const std::string& function, const std::string& argument) {
    return Guarded([&] {
        const JSValue callee = JS_Eval(context_, function.c_str(), function.size(), "script", JS_EVAL_TYPE_GLOBAL);
        if (JS_IsException(callee)) return callee;
        JSValue text = JS_NewStringLen(context_, argument.data(), argument.size());
        const JSValue result = JS_IsException(text) ? text : JS_Call(context_, callee, JS_UNDEFINED, 1, &text);
        JS_FreeValue(context_, text);
        JS_FreeValue(context_, callee);
        return result;
    });
}

}  // namespace tavro
