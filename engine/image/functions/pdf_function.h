#pragma once

#include <memory>
#include <span>
#include <string>
#include <vector>

#include "engine/cos/object_source.h"

namespace tavro {

// A function object of a document: m numbers to n numbers. Prepared when it is made and immutable; evaluation neither
// allocates nor fails and any number of threads may evaluate at once.
class PdfFunction {
  public:
    static constexpr int kMaxOutputs = 32;

    virtual ~PdfFunction() = default;

    // Fills `out` from its front and returns how many values there are, at most out.size(). 0 means that the function
    // has no result for this input. Missing inputs count as 0.
    int Evaluate(std::span<const double> in, std::span<double> out) const;

    // 0 when only an evaluation can tell.
    virtual int OutputCount() const = 0;

    // A domain or range holds one pair of limits for each value. Null when the description makes no function.
    struct SampledInfo {
        std::vector<double> encode, decode;
        std::vector<int32_t> size;  // samples along each input
        int bitsPerSample = 8;
        std::string samples;
    };
    static std::shared_ptr<const PdfFunction> NewSampled(std::vector<double> domain, std::vector<double> range,
                                                         const SampledInfo& info);
    static std::shared_ptr<const PdfFunction> NewExponential(std::vector<double> domain, std::vector<double> range,
                                                             std::vector<double> c0, std::vector<double> c1,
                                                             double exponent);
    // A missing part is a null entry: inputs that fall to it have no result.
    static std::shared_ptr<const PdfFunction> NewStitching(std::vector<double> domain, std::vector<double> range,
                                                           std::vector<std::shared_ptr<const PdfFunction>> functions,
                                                           std::vector<double> bounds, std::vector<double> encode);
    static std::shared_ptr<const PdfFunction> NewPostScript(std::vector<double> domain, std::vector<double> range,
                                                            const std::string& program);

  protected:
    PdfFunction(std::vector<double> domain, std::vector<double> range);
    // `in` is clipped to the domain and has at least one value for each pair of it.
    virtual int Compute(std::span<const double> in, std::span<double> out) const = 0;

    const std::vector<double> domain_;
    const std::vector<double> range_;
};

// Reads a function dictionary or stream, or a reference to one. Null when it is none.
std::shared_ptr<const PdfFunction> ParsePdfFunction(const ObjectSource& source, const IPtr<IPdfObj>& object);

}  // namespace tavro
