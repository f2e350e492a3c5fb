/*
 * Unpacks a zlib stream in batches of whole rows and hands out pointers into the current batch.
 * Start sets the layout; Next asks AtEnd, which calls ReadBatch once the batch is used up, and
 * that inflates and undoes the predictor. The zlib state runs on through batches and further calls
 * of Start, so rows can only be taken in order.
 */
#include "engine/image/inflated_rows.h"

#include <zlib.h>

#include <algorithm>

#include "engine/cos/filters.h"

namespace tavro {
namespace {

constexpr size_t kBatchBytes = 256 << 10;  // stays in the processor's cache

}  // namespace

InflatedRows::InflatedRows(std::vector<std::string_view> pieces)
    : pieces_(std::move(pieces)), stream_(std::make_unique<z_stream>()) {
    // The checksum comes too late to be of use.
    hasEnded_ = inflateInit(stream_.get()) != Z_OK || inflateValidate(stream_.get(), 0) != Z_OK;
}

InflatedRows::~InflatedRows() {
    inflateEnd(stream_.get());
}

void InflatedRows::Start(const Layout& layout) {
    layout_ = layout;
    rowBytes_ = static_cast<size_t>((int64_t{layout.columns} * layout.colors * layout.bits + 7) / 8);
    // One row of zeros that counts as already read. It is the row above the first one for the PNG
    // filters, and it makes AtEnd fetch a batch.
    batch_.assign(rowBytes_, '\0');
    position_ = rowBytes_;
}

bool InflatedRows::AtEnd() {
    if (position_ == batch_.size() && layout_.rows > 0 && !hasEnded_) ReadBatch();
    return position_ == batch_.size();
}

const uint8_t* InflatedRows::Next() {
    if (AtEnd()) return nullptr;
    position_ += rowBytes_;
    return reinterpret_cast<const uint8_t*>(batch_.data()) + position_ - rowBytes_;
}

size_t InflatedRows::Inflate(char* target, size_t count) {
    z_stream& zlib = *stream_;
    zlib.next_out = reinterpret_cast<Bytef*>(target);
    zlib.avail_out = static_cast<uInt>(count);
    while (!hasEnded_ && zlib.avail_out > 0) {
        for (; zlib.avail_in == 0 && nextPiece_ < pieces_.size(); ++nextPiece_) {
            zlib.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(pieces_[nextPiece_].data()));
            zlib.avail_in = static_cast<uInt>(pieces_[nextPiece_].size());
        }
        // Everything but Z_OK ends the stream: its regular end, damage, or no more input. What was
        // written until then still counts.
        hasEnded_ = inflate(&zlib, Z_NO_FLUSH) != Z_OK;
    }
    return count - zlib.avail_out;
}

// PNG filters look at the row before: it goes in front of the batch as a row without a filter.
void InflatedRows::ReadBatch() {
    const bool hasFilters = layout_.predictor >= 10;
    const size_t coded = rowBytes_ + (hasFilters ? 1 : 0), start = hasFilters ? coded : 0;
    // Rows of 300 bytes take 301 with the filter number, so 870 fit into a batch. A row longer
    // than the batch size comes alone.
    const size_t rows = std::min<uint64_t>(layout_.rows, std::max<size_t>(kBatchBytes / coded, 1));
    layout_.rows -= rows;
    // Leaves a 0 for "no filter" and the last row handed out, together `start` bytes.
    if (hasFilters) batch_.replace(0, batch_.size() - rowBytes_, 1, '\0');
    batch_.resize(start + rows * coded);
    const size_t size = Inflate(batch_.data() + start, rows * coded);
    batch_.resize(start + size);
    isDamaged_ = isDamaged_ || size < rows * coded;
    for (size_t at = start; hasFilters && at < batch_.size(); at += coded) {
        isDamaged_ = isDamaged_ || static_cast<uint8_t>(batch_[at]) > 4;
    }
    batch_ = ApplyPredictor(std::move(batch_), layout_.predictor, layout_.columns, layout_.colors, layout_.bits);
    // Rounds up to whole rows, which fills a row that was cut short with 0.
    batch_.resize((batch_.size() + rowBytes_ - 1) / rowBytes_ * rowBytes_);
    // Skips the row from the batch before, which has been handed out already.
    position_ = hasFilters ? rowBytes_ : 0;
}

}  // namespace tavro
