#pragma once

#include <vector>

namespace tavro {

struct SheetLine;

// How far lines of a size are apart within a paragraph, all over a document.
class LinePitches {
  public:
    void Add(const std::vector<SheetLine>& lines);
    void Finish();
    double Of(double size) const;
    // Where only lines that stand alone have a size, nothing tells more of it than how high their letters are.
    double OfLine(double size, double height) const;

  private:
    struct Sample {
        double size, pitch, weight;
    };
    std::vector<Sample> samples_;
    std::vector<Sample> usual_;  // by size
    double ratio_ = 1.2;
};

}  // namespace tavro
