#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace tavro {

// The program of a PostScript calculator function, compiled once into a flat list without loops. Every value is a
// number, truth is 1 and 0, and nothing fails: a missing operand is 0, and so is an undefined result.
class PostScriptCalculator {
  public:
    explicit PostScriptCalculator(const std::string& program);

    // Runs the program on the inputs (the first one lowest) and fills `out` with the topmost values that are left:
    // `wanted` of them, or all when that is 0 or there are fewer. None from a program that is beyond all reason in
    // size.
    int RunPsProcedure(std::span<const double> in, int wanted, std::span<double> out) const;

  private:
    struct PsToken {
        int32_t code = 0;
        uint32_t skip = 0;  // jumps: how many instructions to pass over
        double value = 0;
    };
    using PsProcedure = std::vector<PsToken>;
    class Compiler;

    std::optional<PsProcedure> code_;  // none when the program is too large
};

}  // namespace tavro
