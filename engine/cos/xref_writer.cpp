#include "engine/cos/xref_writer.h"

#include <algorithm>
#include <string>

#include "engine/cos/serialize.h"

namespace tavro {
namespace {

constexpr int64_t kMaxOffset = 9'999'999'999;

void AppendPadded(std::string& text, int64_t value, size_t digits) {
    const std::string number = std::to_string(value);
    text.append(digits - std::min(digits, number.size()), '0');
    text += number;
}

// Always 20 bytes, so that readers can jump to any entry.
void AppendEntry(std::string& text, const XrefSlot& slot) {
    if (slot.offset > kMaxOffset) throw StreamError("The file is too large for a cross-reference table");
    AppendPadded(text, std::max<int64_t>(slot.offset, 0), 10);
    text += ' ';
    AppendPadded(text, slot.generation, 5);
    text += slot.inUse ? " n\r\n" : " f\r\n";
}

}  // namespace

uint32_t XrefSlotTable::Allocate() {
    const uint32_t objNum = next_++;
    EnsureSlot(objNum);
    slots_[objNum] = {0, 0, true};
    return objNum;
}

void XrefSlotTable::SetOffset(uint32_t objNum, int64_t offset) {
    EnsureSlot(objNum);
    slots_[objNum].offset = offset;
    slots_[objNum].inUse = true;
}

void XrefSlotTable::EnsureSlot(uint32_t objNum) {
    if (objNum >= slots_.size()) slots_.resize(size_t{objNum} + 1);
}

int64_t XrefSlotTable::WriteXrefSection(const IPtr<IPdfStream>& out) const {
    const int64_t position = out->Tell();
    std::string text = "xref\n0 " + std::to_string(slots_.size()) + "\n";
    text.reserve(text.size() + slots_.size() * 20);
    for (const XrefSlot& slot : slots_) AppendEntry(text, slot);
    WriteToStream(out, text);
    return position;
}

}  // namespace tavro
