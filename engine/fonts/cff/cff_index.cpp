/*
 * Takes apart the two building blocks of a CFF program, indexes of byte strings and dictionaries
 * of numbers, without copying the bytes. ReadCffIndex checks the frame of an index and keeps views
 * into the data, from which an element is cut only when it is asked for. ParseCffDict collects
 * operands until an operator ends the entry, and the lookups then search these entries by key. The
 * views last only as long as the data does.
 */
#include "engine/fonts/cff/cff_index.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "platform/base/byte_order.h"
#include "platform/base/numbers.h"

namespace tavro {

namespace {

// Nibbles that spell a number: digits, a point, exponents and a minus.
double ReadRealOperand(base::BigEndianReader& reader) {
    // High nibble first: the bytes 1A 5C 3F spell 1.5E-3, which is 0.0015. Nibble 13 adds nothing,
    // and a text that is no number gives 0.
    std::string text;
    for (bool done = false; !done && !reader.AtEnd();) {
        const uint8_t byte = reader.U8();
        for (int nibble : {byte >> 4, byte & 15}) {
            if (nibble == 15) {
                done = true;
                break;
            }
            static constexpr const char* kSpelling[] = {"0", "1", "2", "3", "4",  "5", "6", "7",
                                                        "8", "9", ".", "E", "E-", "",  "-"};
            text += kSpelling[nibble];
        }
    }
    return base::ParseReal(text).value_or(0);
}

}  // namespace

uint64_t CffIndex::Offset(uint32_t element) const {
    return base::BigEndianReader(offsets_, uint64_t{element} * offsetSize_).Uint(offsetSize_);
}

std::string_view CffIndex::operator[](uint32_t element) const {
    if (element >= count_) return {};
    // Offsets count from 1: with offsets 1, 4 and 6, element 1 is the two bytes from place 3. The
    // table has one offset more than there are elements, so the last element has an end too.
    const uint64_t start = Offset(element), end = std::min<uint64_t>(Offset(element + 1), elements_.size() + 1);
    if (start < 1 || end <= start) return {};
    return elements_.substr(static_cast<size_t>(start - 1), static_cast<size_t>(end - start));
}

bool ReadCffIndex(std::string_view data, uint64_t position, CffIndex& index) {
    // Emptied first, so that a failure leaves a size and an end of 0.
    index = CffIndex();
    base::BigEndianReader reader(data, position);
    const uint32_t count = reader.U16();
    if (reader.Short()) return false;
    if (count == 0) {
        index.end_ = reader.Position();
        return true;
    }
    const unsigned offsetSize = reader.U8();
    if (offsetSize < 1 || offsetSize > 4) return false;
    index.offsets_ = reader.Bytes(uint64_t{offsetSize} * (count + 1));
    if (reader.Short()) return false;
    index.offsetSize_ = offsetSize;
    index.count_ = count;
    // A last offset that is no offset costs the last element only.
    const uint64_t size = std::max({index.Offset(count), index.Offset(count - 1), uint64_t{1}});
    // This may lie past the data, since an index that is cut short is still accepted with what is
    // left of its elements. Callers who need all of it compare End() with the data's size.
    index.end_ = reader.Position() + size - 1;
    index.elements_ = reader.Bytes(std::min(size - 1, reader.Left()));
    return true;
}

CffDict ParseCffDict(std::string_view bytes) {
    CffDict dict;
    std::vector<double> operands;
    base::BigEndianReader reader(bytes);
    size_t start = 0;
    while (!reader.AtEnd()) {
        const int b = reader.U8();
        if (b <= 21) {
            const int32_t key = b == 12 ? 1200 + reader.U8() : b;
            if (reader.Short()) break;
            const auto end = static_cast<size_t>(reader.Position());
            // The bytes take in operands and operator, so an entry can be copied to another
            // dictionary unchanged.
            dict.push_back({key, std::move(operands), bytes.substr(start, end - start)});
            operands.clear();
            start = end;
            continue;
        }
        double value = 0;
        if (b == 28) {
            value = reader.S16();
        } else if (b == 29) {
            value = reader.S32();
        } else if (b == 30) {
            value = ReadRealOperand(reader);
        } else if (b >= 32 && b <= 246) {
            value = b - 139;
        } else if (b >= 247 && b <= 250) {
            value = (b - 247) * 256 + reader.U8() + 108;
        } else if (b >= 251 && b <= 254) {
            value = -(b - 251) * 256 - reader.U8() - 108;
        } else {
            continue;  // reserved
        }
        // A number cut off by the end is dropped, as are operands with no operator behind them.
        if (reader.Short()) break;
        operands.push_back(value);
    }
    return dict;
}

const std::vector<double>* FindCffOperands(const CffDict& dict, int32_t key) {
    const auto found = std::find_if(dict.begin(), dict.end(), [key](const CffDictEntry& e) { return e.key == key; });
    return found == dict.end() ? nullptr : &found->operands;
}

double CffNumber(const CffDict& dict, int32_t key, double fallback) {
    const std::vector<double>* operands = FindCffOperands(dict, key);
    return operands && !operands->empty() ? operands->front() : fallback;
}

uint64_t CffOffset(const CffDict& dict, int32_t key) {
    const double value = CffNumber(dict, key, 0);
    return value > 0 && value < 4294967296.0 ? static_cast<uint64_t>(std::llround(value)) : 0;
}

}  // namespace tavro
