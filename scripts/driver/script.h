#pragma once

// Drives the running reader as its user would. The steps are told in scripts/readertool.

#include <functional>
#include <ostream>
#include <string>
#include <string_view>
#include <vector>

namespace rireriredor::driver {

// A line of a script, or code that runs when its turn has come. Like a line, the code may open a dialog, which the
// steps after it answer.
struct Step {
    Step(std::string text) : line(std::move(text)) {}
    Step(const char* text) : line(text) {}
    template <std::invocable Code>
    Step(Code run) : line("(code)"), code(std::move(run)) {}

    std::string line;
    std::function<void()> code;
};
std::vector<Step> ReadScript(std::string_view text);

struct Options {
    int patience = 60000;  // milliseconds that a step waits for its dialog
    std::ostream* output = nullptr;
    // Hears of a failure at once. When it returns, all that is open is closed, so that Play can return.
    std::function<void(const std::string& failure)> onFailure{};
};

// Runs `start`, then the steps, and the message loop with them. Gives nothing when all were done and the reader is at
// rest, and otherwise one line that says which step failed and what was on the screen.
std::string Play(const std::vector<Step>& steps, const Options& options, const std::function<void()>& start = {});

// Ends the reader without a question and without saving.
void CloseWithoutSaving();

}  // namespace rireriredor::driver
