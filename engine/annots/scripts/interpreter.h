#pragma once

#include <chrono>
#include <cstddef>
#include <memory>
#include <string>

#include "engine/api/fields.h"

struct JSContext;
struct JSRuntime;

namespace tavro {

// A JavaScript interpreter for code that nobody vouches for. It has the language and nothing else: no files, no
// network, no processes. Only `askUser(text, icon, buttons)` leads out of it, to its host. Global variables stay from
// one evaluation to the next.
class Interpreter {
  public:
    static constexpr size_t kMemoryLimit = size_t{64} << 20;
    static constexpr std::chrono::milliseconds kTimeLimit{3000};

    explicit Interpreter(std::chrono::milliseconds timeLimit = kTimeLimit);
    ~Interpreter();
    Interpreter(const Interpreter&) = delete;
    Interpreter& operator=(const Interpreter&) = delete;

    // Who is asked while a script runs. It has to live until the next call, or null takes its place.
    void SetHost(const TFormScriptHost* host) { host_ = host; }

    struct Result {
        bool ok = false;
        std::string text;     // of the last expression, empty for undefined and null; else of the exception
        std::string stack{};  // where the exception came from, the innermost call first
    };
    // Runs a script. What it declares with let, const and class stays as well.
    Result Evaluate(const std::string& code);
    // Runs a script, and behind a statement that fails goes on with the next one, as long as the time of one script
    // lasts.
    void EvaluateAll(const std::string& code);
    // The function that an expression gives, called with a text.
    Result Call(const std::string& function, const std::string& argument);

    // An evaluation ran into a limit, and may have left anything half done.
    bool IsSpent() const { return isSpent_; }
    bool IsOutOfTime();
    int32_t AskUser(const TFormQuestion& question);  // one of TFormAnswer

  private:
    struct Memory;
    bool Parses(const std::string& code);
    template <class Run>
    Result Guarded(Run run);

    const std::chrono::milliseconds timeLimit_;
    std::chrono::steady_clock::time_point deadline_, nextLook_;  // at what the host says
    const TFormScriptHost* host_ = nullptr;
    int questions_ = 0;  // of the script that runs
    bool isSpent_ = false;
    const std::unique_ptr<Memory> memory_;
    JSRuntime* runtime_ = nullptr;
    JSContext* context_ = nullptr;
};

}  // namespace tavro
