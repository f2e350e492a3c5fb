#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

namespace tavro {

// An array of byte strings in a CFF font, read in place.
class CffIndex {
  public:
    CffIndex() = default;

    uint32_t Size() const { return count_; }
    std::string_view operator[](uint32_t element) const;  // empty past the end, or when its offsets are damaged
    uint64_t End() const { return end_; }                 // the position behind the index

  private:
    friend bool ReadCffIndex(std::string_view data, uint64_t position, CffIndex& index);
    uint64_t Offset(uint32_t element) const;

    std::string_view offsets_, elements_;
    uint32_t count_ = 0;
    unsigned offsetSize_ = 1;
    uint64_t end_ = 0;
};

bool ReadCffIndex(std::string_view data, uint64_t position, CffIndex& index);

// Operators of dictionaries; 1200 more for those of two bytes.
enum CffKey : int32_t {
    kCffCharset = 15,
    kCffEncoding = 16,
    kCffCharStrings = 17,
    kCffPrivate = 18,
    kCffSubrs = 19,
    kCffDefaultWidthX = 20,
    kCffNominalWidthX = 21,
    kCffFontMatrix = 1207,
    kCffRos = 1230,
    kCffFdArray = 1236,
    kCffFdSelect = 1237,
};

struct CffDictEntry {
    int32_t key = 0;
    std::vector<double> operands;
    std::string_view bytes;  // the entry as it stands
};
using CffDict = std::vector<CffDictEntry>;

CffDict ParseCffDict(std::string_view bytes);
// The first entry counts. Null when there is none.
const std::vector<double>* FindCffOperands(const CffDict& dict, int32_t key);
double CffNumber(const CffDict& dict, int32_t key, double fallback);
uint64_t CffOffset(const CffDict& dict, int32_t key);  // 0 when it is missing or negative

}  // namespace tavro
