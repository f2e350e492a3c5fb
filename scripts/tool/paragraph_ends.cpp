/*
 * Measures and tunes the weights that decide whether a line ends a paragraph, against tagged
 * documents where the answer is known. A line counts as an end if the weights of its signs add up
 * to more than kSureEnd. Ends prints these sums for one file; FitEnds gathers the lines of a
 * folder, and EndFitter fits weights to them and counts what is still read wrongly. Both hear of
 * the lines through WatchWeighedLines, which has to be set before BlocksOf runs.
 */
#include "engine/blocks/paragraphs/paragraph_ends.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <vector>

#include "document_blocks.h"
#include "engine/blocks/paragraphs/paragraphs.h"
#include "platform/base/text.h"
#include "verbs.h"

using namespace tavro;

namespace {

// A line of a tagged document. Each document is in one of the parts that are left out by turns.
struct KnownLine {
    std::vector<size_t> signs;  // that are there
    bool isEnd;
    size_t part;
};
constexpr size_t kParts = 5;

class EndFitter {
  public:
    // The signs are asked for with empty input, as only their names and weights matter here. A
    // sign named in `without` gets weight 0, which keeps it out of the fitting and the table.
    EndFitter(std::vector<KnownLine> lines, Arguments without) : lines_(std::move(lines)) {
        for (const EndSign& sign : SignsOfEnd({}, {}, {})) {
            const bool isOut =
                std::ranges::any_of(without, [&](const char* name) { return name == std::string(sign.name); });
            usual_.push_back(isOut ? 0 : sign.weight);
        }
        // The threshold becomes one more sign that each line has. So it is fitted like the others,
        // and a line is an end when its whole sum is above 0.
        usual_.push_back(-kSureEnd);
        for (KnownLine& line : lines_) line.signs.push_back(usual_.size() - 1);
    }

    // The likeliest weights by all lines but those of a part, which stay near those that there are. `without` is 0.
    std::vector<double> Fit(size_t partLeftOut, size_t without) const {
        constexpr int kRounds = 12;
        constexpr double kHold = 4;  // as many lines as a weight has to have against it before it gives way
        std::vector<double> weights = usual_;
        // An index past the end leaves no sign out; Print passes the size for that.
        if (without < weights.size()) weights[without] = 0;
        std::vector<double> sums;
        for (const KnownLine& line : lines_) sums.push_back(SumOf(line, weights));
        // For each sign, the lines that have it, without the part left out. The sums of that part
        // are not kept up below, but nothing reads them either.
        std::vector<std::vector<size_t>> having(weights.size());
        for (size_t i = 0; i < lines_.size(); ++i) {
            for (const size_t sign : lines_[i].signs) {
                if (lines_[i].part != partLeftOut) having[sign].push_back(i);
            }
        }
        for (int round = 0; round < kRounds; ++round) {
            for (size_t sign = 0; sign < weights.size(); ++sign) {
                if (sign == without || usual_[sign] == 0) continue;
                // The first and second derivative of the logistic loss, with a square penalty that
                // pulls the weight back to its usual value. The weights take their Newton steps
                // one after another.
                double slope = kHold * (weights[sign] - usual_[sign]), bend = kHold;
                for (const size_t i : having[sign]) {
                    // A sum of 0 gives a likelihood of 0.5. If that line is an end, it adds -0.5
                    // to the slope and 0.25 to the bend; alone, with the weight still at its usual
                    // value, it raises the weight by 0.5 / 4.25, about 0.12.
                    const double likely = 1 / (1 + std::exp(-sums[i]));
                    slope += likely - (lines_[i].isEnd ? 1 : 0);
                    bend += likely * (1 - likely);
                }
                // The bend is at least kHold, so this does not divide by zero. The limit keeps one
                // round from throwing a weight far off.
                const double step = std::clamp(slope / bend, -1.0, 1.0);
                weights[sign] -= step;
                // The next sign must see the sums with this step already taken.
                for (const size_t i : having[sign]) sums[i] -= step;
            }
        }
        return weights;
    }

    // How many lines are read wrongly by weights that know nothing of their documents.
    size_t CountFaults(size_t without) const {
        size_t faults = 0;
        // Each part is judged by weights fitted to the other four, so one call costs five fits.
        for (size_t part = 0; part < kParts; ++part) {
            const std::vector<double> weights = Fit(part, without);
            for (const KnownLine& line : lines_) faults += line.part == part && IsWrong(line, weights);
        }
        return faults;
    }

    void Print() const {
        const size_t none = usual_.size();
        // No line is in part kParts, so this fit uses them all.
        const std::vector<double> fitted = Fit(kParts, none);
        const auto wrong = std::ranges::count_if(lines_, [&](const KnownLine& line) { return IsWrong(line, usual_); });
        const size_t least = CountFaults(none);
        const auto still = std::ranges::count_if(lines_, [&](const KnownLine& line) { return IsWrong(line, fitted); });
        std::printf("%zu lines, %td of them wrong; %td when fitted to them, %zu when fitted to other documents\n\n",
                    lines_.size(), wrong, still, least);
        std::printf("weight  fitted   lines  wrong without it\n");
        const EndSigns signs = SignsOfEnd({}, {}, {});
        // The threshold has no entry in `signs`, so it is printed after the loop, with its minus
        // turned back.
        for (size_t i = 0; i < signs.size(); ++i) {
            const auto there = std::ranges::count_if(
                lines_, [&](const KnownLine& line) { return std::ranges::count(line.signs, i) > 0; });
            if (usual_[i] == 0) continue;
            // The last column is what leaving the sign out costs: 120 faults without it against
            // 100 with it give +20. Below zero, the lines are read better without it.
            std::printf("%6.1f  %6.1f  %6td  %+6td  %s\n", usual_[i], fitted[i], there,
                        static_cast<ptrdiff_t>(CountFaults(i)) - static_cast<ptrdiff_t>(least), signs[i].name);
        }
        std::printf("%6.1f  %6.1f          kSureEnd\n", kSureEnd, -fitted.back());
    }

  private:
    static double SumOf(const KnownLine& line, const std::vector<double>& weights) {
        double sum = 0;
        for (const size_t sign : line.signs) sum += weights[sign];
        return sum;
    }
    static bool IsWrong(const KnownLine& line, const std::vector<double>& weights) {
        // A sum of exactly 0 is not an end, and Ends has to draw the line at the same place.
        return (SumOf(line, weights) > 0) != line.isEnd;
    }

    std::vector<KnownLine> lines_;
    std::vector<double> usual_;  // with that of all lines at the end
};

}  // namespace

void Ends(Arguments arguments) {
    WatchWeighedLines([](const WeighedLine& line) {
        double sum = -kSureEnd;
        std::string names;
        for (const EndSign& sign : line.signs) {
            if (!sign.isThere) continue;
            sum += sign.weight;
            names += std::string(names.empty() ? "" : ", ") + sign.name;
        }
        // Where the tags do not tell, nothing is marked as wrong.
        const bool isWrong = line.isEnd && *line.isEnd != (sum > 0);
        std::printf("%s%+5.1f %s | %s\n", isWrong ? "WRONG " : "", sum, base::EncodeUtf8(line.text).c_str(),
                    names.c_str());
    });
    // The blocks are dropped; the call is made for the lines that the watcher hears of meanwhile.
    BlocksOf(arguments[0], arguments.size() > 1 ? arguments[1] : nullptr);
}

void FitEnds(Arguments arguments) {
    std::vector<std::filesystem::path> files;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(arguments[0])) {
        if (entry.path().extension() == ".pdf") files.push_back(entry.path());
    }
    // The iterator promises no order, and a file's place decides its part, so the sorting keeps
    // the results the same from run to run.
    std::ranges::sort(files);
    std::vector<KnownLine> lines;
    for (size_t i = 0; i < files.size(); ++i) {
        WatchWeighedLines([&](const WeighedLine& line) {
            if (!line.isEnd) return;
            // The whole file goes into one part, so that no document is judged by weights fitted
            // to its own lines. File 7 falls into part 2.
            KnownLine& known = lines.emplace_back(KnownLine{{}, *line.isEnd, i % kParts});
            // The position serves as the sign's index, so the signs must come in the same order as
            // in EndFitter's constructor.
            for (size_t sign = 0; sign < line.signs.size(); ++sign) {
                if (line.signs[sign].isThere) known.signs.push_back(sign);
            }
        });
        try {
            BlocksOf(files[i].c_str(), nullptr);
        } catch (const ToolError& error) {
            // A file that does not open is named and passed over, and the others still count.
            std::fprintf(stderr, "%s: %s\n", files[i].c_str(), error.what());
        }
    }
    if (lines.empty()) throw ToolError("no tagged document has lines there");
    EndFitter(std::move(lines), arguments.subspan(1)).Print();
}
