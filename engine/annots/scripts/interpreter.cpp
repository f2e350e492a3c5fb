#include "engine/annots/scripts/interpreter.h"

#include <quickjs.h>

#include <cmath>
#include <cstdlib>
#include <ctime>
#include <new>
#include <utility>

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
    static void* Resize(JSMallocState* state, void* data, size_t size) {
        Memory& memory = *static_cast<Memory*>(state->opaque);
        Block* const old = data ? static_cast<Block*>(data) - 1 : nullptr;
        const size_t others = memory.used - (old ? sizeof(Block) + old->size : 0);
        Block* block = nullptr;
        if (size == 0) {
            if (old) memory.Release(old);
        } else if (size > kMemoryLimit || others + size > kMemoryLimit) {
            memory.wasExhausted = true;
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
    JS_SetInterruptHandler(
        runtime_, [](JSRuntime*, void* self) { return static_cast<Interpreter*>(self)->IsOutOfTime() ? 1 : 0; }, this);
}

Interpreter::~Interpreter() = default;

bool Interpreter::IsOutOfTime() {
    if (std::chrono::steady_clock::now() < deadline_) return false;
    isSpent_ = true;
    return true;
}

template <class Run>
Interpreter::Result Interpreter::Guarded(Run run) {
    JS_UpdateStackTop(runtime_);
    deadline_ = std::chrono::steady_clock::now() + timeLimit_;
    const Turn turn(this);  // to the end: the text of a value can be a script's own work
    JSValue value = run();
    Result result{!JS_IsException(value), {}};
    if (!result.ok) value = JS_GetException(context_);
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
    if (isSpent_) return {false, "interrupted"};
    isSpent_ = memory_->wasExhausted;
    return isSpent_ ? Result{false, "out of memory"} : result;
}

Interpreter::Result Interpreter::Evaluate(const std::string& code) {
    return Guarded([&] { return JS_Eval(context_, code.c_str(), code.size(), "script", JS_EVAL_TYPE_GLOBAL); });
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
