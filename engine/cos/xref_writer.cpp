/*
 * Writes classic cross-reference sections and the fields of cross-reference streams. XrefSlotTable
 * hands out object numbers, takes the offset of each object as it is written, and finally writes
 * its slots as one section, so the offsets must be set before that.
 */
#include "engine/cos/xref_writer.h"

#include <algorithm>
#include <string>

#include "engine/cos/serialize.h"

namespace tavro {
namespace {

// The largest number with ten digits, the width of the offset field.
constexpr int64_t kMaxOffset = 9'999'999'999;

void AppendPadded(std::string& text, int64_t value, size_t digits) {
    const std::string number = std::to_string(value);
    // The minimum keeps the unsigned subtraction from wrapping when the number is longer than the
    // field. 42 in ten digits gets eight zeros.
    text.append(digits - std::min(digits, number.size()), '0');
    text += number;
}

}  // namespace

bool IsOfSection(std::string_view key) {
    constexpr std::string_view kOfSection[] = {"Size",   "Prev",    "XRefStm",      "Type",
                                               "W",      "Index",   "Filter",       "DecodeParms",
                                               "Length", "FFilter", "FDecodeParms", "DL"};
    return std::ranges::count(kOfSection, key) > 0;
}

void WriteXrefEntry(const IPtr<IPdfStream>& out, int64_t offset, uint16_t generation, bool inUse) {
    // Checked before anything is written, so a failure leaves no partial entry.
    if (offset > kMaxOffset) throw StreamError("The file is too large for a cross-reference table");
    std::string text;
    AppendPadded(text, std::max<int64_t>(offset, 0), 10);
    text += ' ';
    AppendPadded(text, generation, 5);
    // 10 digits, a space, 5 digits, a space, the letter and two line-end bytes make 20.
    WriteToStream(out, text + (inUse ? " n\r\n" : " f\r\n"));
}

// Highest byte first: 0x1234 with width 3 gives 00 12 34. Bytes beyond the width are cut off, and
// the width may be at most 8.
void AppendXrefField(std::string& rows, uint64_t value, int width) {
    while (width-- > 0) rows += static_cast<char>(value >> (8 * width));
}

uint32_t XrefSlotTable::Allocate() {
    const uint32_t objNum = next_++;
    EnsureSlot(objNum);
    // In use from now on, with offset 0 until SetOffset is called.
    slots_[objNum] = {0, 0, true};
    return objNum;
}

void XrefSlotTable::SetOffset(uint32_t objNum, int64_t offset) {
    EnsureSlot(objNum);
    slots_[objNum].offset = offset;
    slots_[objNum].inUse = true;
}

void XrefSlotTable::EnsureSlot(uint32_t objNum) {
    // Only grows. The sum is done in size_t so that the highest number does not wrap to 0.
    if (objNum >= slots_.size()) slots_.resize(size_t{objNum} + 1);
}

int64_t XrefSlotTable::WriteXrefSection(const IPtr<IPdfStream>& out) const {
    // Taken before writing, because "startxref" must point to the "xref" keyword.
    const int64_t position = out->Tell();
    WriteToStream(out, "xref\n0 " + std::to_string(slots_.size()) + "\n");
    for (const XrefSlot& slot : slots_) WriteXrefEntry(out, slot.offset, slot.generation, slot.inUse);
    return position;
}

}  // namespace tavro
