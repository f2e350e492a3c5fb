/*
 * Builds functions from the dictionaries and streams of a document and evaluates them.
 * ParsePdfFunction runs a FunctionParser, which picks a kind by "FunctionType" and hands the
 * numbers to one of the factories; these refuse what cannot be evaluated and otherwise make one of
 * the four subclasses. Evaluate is the only way in afterwards: it clips the inputs to the domain,
 * lets the subclass compute, then clips the results to the range. A stitching function calls
 * Evaluate on its parts, so their own limits apply before its own. Nothing changes after
 * construction, so an evaluation keeps its working values on the stack.
 */
#include "engine/image/functions/pdf_function.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <utility>

#include "engine/image/functions/postscript_calculator.h"

namespace tavro {
namespace {

using FunctionPtr = std::shared_ptr<const PdfFunction>;

// Also the length of the buffer in Evaluate, which ignores inputs beyond it.
constexpr size_t kMaxInputs = 32;
// A sampled function visits 2 to the power of the inputs that lie between two samples. Beyond this many, which only an
// odd tint of that many inks has, each takes the nearer sample.
constexpr size_t kMostInterpolated = 10;
// The outermost function has depth 0, so parts down to depth 8 are read and deeper ones become
// null.
constexpr int kMaxNesting = 8;
// How many functions one description may hold, and how many samples all of them.
constexpr int kMaxParts = 1 << 16;
// Counted from the length of the data, not from the sizes that a description claims. At four bytes
// a sample this is 64 MiB.
constexpr uint64_t kMaxSamples = 1 << 24;

struct Interval {
    double low = 0, high = 1;
};

// A pair cut short counts as missing: of three numbers, index 1 would need the fourth and gets the
// fallback.
Interval PairOr(const std::vector<double>& pairs, size_t index, Interval fallback) {
    return 2 * index + 1 < pairs.size() ? Interval{pairs[2 * index], pairs[2 * index + 1]} : fallback;
}

// Limits may come in either order: 5 clipped to {3, 1} gives 3.
double Clip(double value, Interval limits) {
    const auto [low, high] = std::minmax(limits.low, limits.high);
    return value > low ? std::min(value, high) : low;  // "not a number" becomes the lower limit
}

// Where `value` of one interval lies in another.
double MapInterval(double value, Interval from, Interval to) {
    // An interval without width would divide by zero below.
    if (from.high == from.low) return to.low;
    return to.low + (value - from.low) * (to.high - to.low) / (from.high - from.low);
}

// A table of samples with linear interpolation along each input. The outputs of one grid point lie
// side by side and the first input varies fastest: sizes {2, 3} with 3 outputs give steps of 3 and
// 6 and 18 values in all.
class SampledFunction final : public PdfFunction {
  public:
    // The base class has already taken over `range`, so the number of outputs must come from
    // range_. Without a range there is one output.
    SampledFunction(std::vector<double> domain, std::vector<double> range, const SampledInfo& info)
        : PdfFunction(std::move(domain), std::move(range)), outputs_(std::max<size_t>(range_.size() / 2, 1)) {
        uint64_t step = outputs_;
        for (size_t i = 0; i < info.size.size(); ++i) {
            const double last = info.size[i] - 1;
            // The default encoding spreads the domain over the whole grid, from sample 0 to the
            // last.
            inputs_.push_back({PairOr(info.encode, i, {0, last}), last, step});
            // Far past the end of any data the exact number no longer matters.
            step = std::min(step * static_cast<uint64_t>(info.size[i]), uint64_t{1} << 31);
        }
        // After the loop `step` is the number of values in the whole table, or the cap.
        ReadSamples(info, step);
        // The largest sample: 255 for 8 bits. Computing it as a double also works for 32 bits,
        // where shifting an int would overflow.
        const double maxSample = std::ldexp(1, info.bitsPerSample) - 1;
        for (size_t j = 0; j < outputs_; ++j) {
            const Interval decode = PairOr(info.decode, j, PairOr(range_, j, {0, 1}));
            // With 8 bits and a decode pair of {-1, 1} the scale is 2 / 255, so sample 0 gives -1
            // and sample 255 gives 1.
            decode_.push_back({decode.low, (decode.high - decode.low) / maxSample});
        }
    }
    int OutputCount() const override { return static_cast<int>(outputs_); }

  protected:
    // Finds the grid point at or below the inputs, then adds up the surrounding samples by their
    // weights. Reading domain_ without a check relies on NewSampled, which demands a pair for each
    // input.
    int Compute(std::span<const double> in, std::span<double> out) const override {
        uint64_t base = 0;
        uint64_t steps[kMostInterpolated];
        double fractions[kMostInterpolated];
        size_t between = 0;  // inputs that lie between two samples
        for (size_t i = 0; i < inputs_.size(); ++i) {
            const Input& input = inputs_[i];
            const double place =
                Clip(MapInterval(in[i], {domain_[2 * i], domain_[2 * i + 1]}, input.encode), {0, input.last});
            // The place is at most `last`, so one with a fraction has a sample above it and
            // stepping up stays on the grid.
            const double floor = std::floor(place);
            base += static_cast<uint64_t>(floor) * input.step;
            if (between == kMostInterpolated) {
                if (place - floor >= 0.5) base += input.step;
            } else if (place > floor) {
                // Only inputs with a fraction take a slot. One that falls right on a sample would
                // only double the corners with weights of 0.
                steps[between] = input.step;
                fractions[between++] = place - floor;
            }
        }
        const size_t count = std::min(outputs_, out.size());
        std::fill_n(out.begin(), count, 0.0);
        // Bit i of `corner` tells whether the i-th of these inputs takes its upper sample. With
        // fractions 0.25 and 0.5, corner 2 weighs 0.75 * 0.5 = 0.375 and reads at base + steps[1].
        // The weights add up to 1; with no fractions there is a single corner of weight 1.
        for (size_t corner = 0; corner < size_t{1} << between; ++corner) {
            double weight = 1;
            uint64_t at = base;
            for (size_t i = 0; i < between; ++i) {
                const bool upper = corner >> i & 1;
                weight *= upper ? fractions[i] : 1 - fractions[i];
                if (upper) at += steps[i];
            }
            // The data may be shorter than the sizes promise. What is absent adds nothing here, as
            // a sample of 0 would.
            for (size_t j = 0; j < count && at + j < samples_.size(); ++j) out[j] += weight * samples_[at + j];
        }
        // Decoding is linear, so doing it once on the sum equals decoding every sample first.
        for (size_t j = 0; j < count; ++j) out[j] = decode_[j].first + decode_[j].scale * out[j];
        return static_cast<int>(count);
    }

  private:
    struct Input {
        Interval encode;
        double last;    // index of the last sample
        uint64_t step;  // from one sample to the next
    };
    struct Decode {
        double first, scale;
    };

    // Samples that the data does not reach count as 0.
    void ReadSamples(const SampledInfo& info, uint64_t total) {
        // Samples follow each other without padding, highest bit first. With 12 bits, the bytes AB
        // CD EF give ABC from the first two; the D left over and EF then give DEF.
        const uint64_t bits = static_cast<uint64_t>(info.bitsPerSample);
        // Bounded by the data at hand, so that huge sizes in a description do not reserve memory
        // for samples that never come.
        samples_.reserve(std::min<uint64_t>(total, info.samples.size() * 8 / bits));
        uint64_t held = 0;
        uint64_t heldBits = 0;
        for (size_t at = 0; at < info.samples.size() && samples_.size() < total;) {
            for (; heldBits < bits && at < info.samples.size(); heldBits += 8) {
                held = held << 8 | static_cast<uint8_t>(info.samples[at++]);
            }
            for (; heldBits >= bits && samples_.size() < total; heldBits -= bits) {
                // Bits already used stay in `held` above the wanted ones, and the mask cuts them
                // off.
                samples_.push_back(static_cast<float>(held >> (heldBits - bits) & ((uint64_t{1} << bits) - 1)));
            }
        }
    }

    const size_t outputs_;
    std::vector<Input> inputs_;
    std::vector<Decode> decode_;
    std::vector<float> samples_;
};

// Blends from c0 to c1 by a power of the first input; further inputs are ignored.
class ExponentialFunction final : public PdfFunction {
  public:
    ExponentialFunction(std::vector<double> domain, std::vector<double> range, std::vector<double> c0,
                        std::vector<double> c1, double exponent)
        : PdfFunction(std::move(domain), std::move(range)),
          c0_(std::move(c0)),
          c1_(std::move(c1)),
          exponent_(exponent) {
        // The shorter list is filled up with zeros so that both can be indexed alike: {0} beside
        // {1, 0.5, 0} becomes {0, 0, 0}.
        const size_t outputs = std::max({c0_.size(), c1_.size(), size_t{1}});
        c0_.resize(outputs);
        c1_.resize(outputs);
    }
    int OutputCount() const override { return static_cast<int>(c0_.size()); }

  protected:
    int Compute(std::span<const double> in, std::span<double> out) const override {
        const double x = exponent_ == 1 ? in[0] : std::pow(in[0], exponent_);
        const size_t count = std::min(c0_.size(), out.size());
        for (size_t i = 0; i < count; ++i) out[i] = c0_[i] + x * (c1_[i] - c0_[i]);
        return static_cast<int>(count);
    }

  private:
    std::vector<double> c0_, c1_;
    const double exponent_;
};

// Splits its domain at the bounds and passes the input on to the one part that covers it.
class StitchingFunction final : public PdfFunction {
  public:
    StitchingFunction(std::vector<double> domain, std::vector<double> range, std::vector<FunctionPtr> functions,
                      std::vector<double> bounds, std::vector<double> encode)
        : PdfFunction(std::move(domain), std::move(range)),
          functions_(std::move(functions)),
          bounds_(std::move(bounds)),
          encode_(std::move(encode)) {}
    // Takes the first part that exists as speaking for all of them; 0 when there is none.
    int OutputCount() const override {
        for (const FunctionPtr& function : functions_) {
            if (function) return function->OutputCount();
        }
        return 0;
    }

  protected:
    // A value on a bound belongs to the function on its right.
    int Compute(std::span<const double> in, std::span<double> out) const override {
        const double x = in[0];
        // The search stops at the last function even if there are more bounds, which keeps the
        // index valid. With bounds {0.5}, an input of 0.5 goes to part 1.
        size_t part = 0;
        while (part < bounds_.size() && part + 1 < functions_.size() && !(x < bounds_[part])) ++part;
        if (!functions_[part]) return 0;
        // The outermost pieces have no bound on one side and end at the domain instead.
        const Interval piece{part == 0 ? domain_[0] : bounds_[part - 1],
                             part < bounds_.size() ? bounds_[part] : domain_[1]};
        // With domain {0, 1}, bounds {0.5} and no encoding, 0.75 lies in the piece {0.5, 1} and
        // reaches part 1 as 0.5.
        const double mapped = MapInterval(x, piece, PairOr(encode_, part, {0, 1}));
        return functions_[part]->Evaluate({&mapped, 1}, out);
    }

  private:
    const std::vector<FunctionPtr> functions_;
    const std::vector<double> bounds_, encode_;
};

class PostScriptFunction final : public PdfFunction {
  public:
    PostScriptFunction(std::vector<double> domain, std::vector<double> range, const std::string& program)
        : PdfFunction(std::move(domain), std::move(range)), calculator_(program) {}
    // Without a range this is 0, and the calculator then returns whatever the program leaves.
    int OutputCount() const override { return static_cast<int>(range_.size() / 2); }

  protected:
    int Compute(std::span<const double> in, std::span<double> out) const override {
        return calculator_.RunPsProcedure(in, OutputCount(), out);
    }

  private:
    const PostScriptCalculator calculator_;
};

// Reads one description. Long gradients name the same parts over and over: each is read once for a depth, which also
// keeps one that names itself from growing.
class FunctionParser {
  public:
    explicit FunctionParser(const ObjectSource& source) : source_(source) {}

    FunctionPtr Parse(const IPtr<IPdfObj>& object, int depth) {
        // Every call counts, also one answered from `parsed_`, so a long list of repeated parts
        // uses up the limit too.
        if (depth > kMaxNesting || ++parts_ > kMaxParts) return nullptr;
        const IPtr<IPdfDict> dict = source_.ResolveDict(object);
        if (!dict) return nullptr;
        // The depth belongs to the key because the result depends on it: near the limit the same
        // dictionary loses its deeper parts. Parsing below adds entries, but a std::map leaves
        // `known` valid. Failures are remembered as null.
        const auto [known, isNew] = parsed_.try_emplace({dict.get(), depth}, dict, nullptr);
        if (isNew) known->second.second = ParseDictionary(dict, depth);
        return known->second.second;
    }

  private:
    FunctionPtr ParseDictionary(const IPtr<IPdfDict>& dict, int depth) {
        const std::vector<double> domain = Numbers(dict, "Domain");
        const std::vector<double> range = Numbers(dict, "Range");
        const IPtr<IPdfStreamObj> stream = AsStream(dict);
        switch (source_.IntKey(dict, "FunctionType", 0)) {
            case 0:
                return stream ? Sampled(domain, range, stream) : nullptr;
            case 2:
                // With these fallbacks the result is the power itself.
                return PdfFunction::NewExponential(domain, range, Numbers(dict, "C0", {0}), Numbers(dict, "C1", {1}),
                                                   source_.RealKey(dict, "N", 1));
            case 3:
                return Stitching(domain, range, dict, depth);
            case 4:
                return stream ? PdfFunction::NewPostScript(domain, range, source_.GetDecodedStream(stream)) : nullptr;
            default:
                return nullptr;
        }
    }

    std::vector<double> Numbers(const IPtr<IPdfDict>& dict, const char* key, std::vector<double> fallback = {}) const {
        std::vector<double> numbers = source_.Numbers(dict->Get(key));
        return numbers.empty() ? fallback : numbers;
    }

    FunctionPtr Sampled(const std::vector<double>& domain, const std::vector<double>& range,
                        const IPtr<IPdfStreamObj>& stream) {
        PdfFunction::SampledInfo info;
        info.encode = Numbers(stream, "Encode");
        info.decode = Numbers(stream, "Decode");
        for (double size : Numbers(stream, "Size")) {
            // Converting a number that does not fit would be undefined. It becomes 0 instead,
            // which NewSampled refuses; a fraction is cut off, so 2.7 gives 2.
            info.size.push_back(size >= 1 && size <= INT32_MAX ? static_cast<int32_t>(size) : 0);
        }
        // Clamped before it is narrowed to int. Zero must go before the division below; NewSampled
        // sorts out the other unusable widths.
        info.bitsPerSample = static_cast<int>(std::clamp<int64_t>(source_.IntKey(stream, "BitsPerSample", 0), 0, 64));
        // Once the limit is passed, no further stream is decoded.
        if (info.bitsPerSample == 0 || samples_ > kMaxSamples) return nullptr;
        info.samples = source_.GetDecodedStream(stream);
        // 3000 bytes count as 3000 samples of 8 bits or 2000 of 12 bits.
        samples_ += info.samples.size() * 8 / static_cast<uint64_t>(info.bitsPerSample);
        if (samples_ > kMaxSamples) return nullptr;
        return PdfFunction::NewSampled(domain, range, info);
    }

    FunctionPtr Stitching(const std::vector<double>& domain, const std::vector<double>& range,
                          const IPtr<IPdfDict>& dict, int depth) {
        const IPtr<IPdfArray> parts = source_.ResolveKeyArray(dict, "Functions");
        if (!parts) return nullptr;
        std::vector<FunctionPtr> functions;
        for (uint32_t i = 0; i < parts->Size() && parts_ < kMaxParts; ++i) {
            // A part that cannot be read still takes its place as null, or the later ones would no
            // longer match their bounds and encoding.
            functions.push_back(Parse(parts->Get(i), depth + 1));
        }
        return PdfFunction::NewStitching(domain, range, std::move(functions), Numbers(dict, "Bounds"),
                                         Numbers(dict, "Encode"));
    }

    const ObjectSource& source_;
    // Both totals run over the whole description with its nested parts.
    int parts_ = 0;
    uint64_t samples_ = 0;
    std::map<std::pair<const IPdfDict*, int>, std::pair<IPtr<IPdfDict>, FunctionPtr>> parsed_;  // holds on to its keys
};

}  // namespace

// Guarantees at least one domain pair, which lets the subclasses read domain_[0], domain_[1] and
// in[0] unchecked. The range may stay empty; results are then not clipped.
PdfFunction::PdfFunction(std::vector<double> domain, std::vector<double> range)
    : domain_(domain.size() < 2 ? std::vector<double>{0, 1} : std::move(domain)), range_(std::move(range)) {}

int PdfFunction::Evaluate(std::span<const double> in, std::span<double> out) const {
    double clipped[kMaxInputs];
    // At least one input for each domain pair, so that Compute finds all it expects even if the
    // caller gives fewer.
    const size_t inputs = std::min(kMaxInputs, std::max(in.size(), domain_.size() / 2));
    for (size_t i = 0; i < inputs; ++i) {
        const double value = i < in.size() ? in[i] : 0;
        // A missing input is clipped as well: with a domain of {1, 2} its 0 becomes 1. Inputs past
        // the domain pass as they are.
        clipped[i] = 2 * i + 1 < domain_.size() ? Clip(value, {domain_[2 * i], domain_[2 * i + 1]}) : value;
    }
    const int count = Compute({clipped, inputs}, out);
    for (size_t j = 0; j < static_cast<size_t>(count) && 2 * j + 1 < range_.size(); ++j) {
        out[j] = Clip(out[j], {range_[2 * j], range_[2 * j + 1]});
    }
    return count;
}

FunctionPtr PdfFunction::NewSampled(std::vector<double> domain, std::vector<double> range, const SampledInfo& info) {
    constexpr int kSampleBits[] = {1, 2, 4, 8, 12, 16, 24, 32};
    const size_t inputs = info.size.size();
    // A domain of fewer than two numbers counts as two, since the constructor replaces it by {0,
    // 1}. So one input may do without a domain, while two inputs need four numbers.
    if (inputs < 1 || inputs > kMaxInputs || std::max<size_t>(domain.size(), 2) < 2 * inputs) return nullptr;
    if (std::ranges::any_of(info.size, [](int32_t size) { return size < 1; })) return nullptr;
    // These widths also keep the division and the shifts in ReadSamples valid.
    if (std::ranges::find(kSampleBits, info.bitsPerSample) == std::end(kSampleBits)) return nullptr;
    return std::make_shared<SampledFunction>(std::move(domain), std::move(range), info);
}

FunctionPtr PdfFunction::NewExponential(std::vector<double> domain, std::vector<double> range, std::vector<double> c0,
                                        std::vector<double> c1, double exponent) {
    return std::make_shared<ExponentialFunction>(std::move(domain), std::move(range), std::move(c0), std::move(c1),
                                                 exponent);
}

FunctionPtr PdfFunction::NewStitching(std::vector<double> domain, std::vector<double> range,
                                      std::vector<FunctionPtr> functions, std::vector<double> bounds,
                                      std::vector<double> encode) {
    // Compute looks at part 0 in any case, so there must be one.
    if (functions.empty()) return nullptr;
    return std::make_shared<StitchingFunction>(std::move(domain), std::move(range), std::move(functions),
                                               std::move(bounds), std::move(encode));
}

FunctionPtr PdfFunction::NewPostScript(std::vector<double> domain, std::vector<double> range,
                                       const std::string& program) {
    // A program that the calculator turns down still makes a function, whose evaluations give 0
    // values.
    return std::make_shared<PostScriptFunction>(std::move(domain), std::move(range), program);
}

FunctionPtr ParsePdfFunction(const ObjectSource& source, const IPtr<IPdfObj>& object) {
    // The parser lives for this call only, so its limits and its remembered parts start afresh for
    // each description.
    return FunctionParser(source).Parse(object, 0);
}

}  // namespace tavro
