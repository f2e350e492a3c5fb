#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

struct z_stream_s;

namespace tavro {

// The rows of a deflated picture, unpacked a few at a time as they are asked for: the picture is never in memory twice,
// and data beyond its last row is not unpacked at all.
class InflatedRows {
  public:
    // How rows are laid out, as for the predictors of a PDF filter; from 10 on each row begins with the number of its
    // PNG filter.
    struct Layout {
        int predictor = 1;
        int columns = 1, colors = 1, bits = 8;
        uint64_t rows = 0;
    };

    // One zlib stream in any number of pieces, which have to outlive the reader.
    explicit InflatedRows(std::vector<std::string_view> pieces);
    ~InflatedRows();

    // Begins a picture, or the next pass of an interlaced one.
    void Start(const Layout& layout);
    bool AtEnd();
    // Holds until the next call. Null where the data has ended; a row that is cut short is filled with 0.
    const uint8_t* Next();
    // Whether a row was cut short or has a filter that does not exist. It is noticed some rows ahead.
    bool IsDamaged() const { return isDamaged_; }

  private:
    size_t Inflate(char* target, size_t count);
    void ReadBatch();

    const std::vector<std::string_view> pieces_;
    size_t nextPiece_ = 0;
    const std::unique_ptr<z_stream_s> stream_;
    bool hasEnded_ = false, isDamaged_ = false;
    Layout layout_;
    size_t rowBytes_ = 0;
    std::string batch_;
    size_t position_ = 0;  // of the next row in it
};

}  // namespace tavro
