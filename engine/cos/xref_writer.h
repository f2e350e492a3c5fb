#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "engine/cos/stream.h"

namespace tavro {

struct XrefSlot {
    int64_t offset = 0;
    uint16_t generation = 0;
    bool inUse = false;
};

// Whether an entry of a trailer belongs to its own cross-reference section, or to the stream that it stands in. All
// others say something of the file.
bool IsOfSection(std::string_view key);

// Always 20 bytes, so that readers can jump to any entry. Throws StreamError for an offset of more than ten digits.
void WriteXrefEntry(const IPtr<IPdfStream>& out, int64_t offset, uint16_t generation, bool inUse);

// One field of a row of a cross-reference stream.
void AppendXrefField(std::string& rows, uint64_t value, int width);

// The object numbers of one file that is being written, and where each object begins.
class XrefSlotTable {
  public:
    XrefSlotTable() : slots_{{0, 65535, false}} {}

    uint32_t Allocate();  // 1, 2, 3, ...
    void SetOffset(uint32_t objNum, int64_t offset);
    // Makes free slots up to the number.
    void EnsureSlot(uint32_t objNum);
    uint32_t Size() const { return static_cast<uint32_t>(slots_.size()); }  // what the trailer calls /Size
    const std::vector<XrefSlot>& Slots() const { return slots_; }

    // Writes the whole table as one classic section and returns its position for "startxref".
    int64_t WriteXrefSection(const IPtr<IPdfStream>& out) const;

  private:
    std::vector<XrefSlot> slots_;
    uint32_t next_ = 1;
};

}  // namespace tavro
