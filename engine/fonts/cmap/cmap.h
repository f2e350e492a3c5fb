#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace tavro {

// Tells how long a code is: it belongs to the range when each of its bytes lies between the bounds' bytes at its place.
struct CodespaceRange {
    int byteCount;
    uint32_t low, high;
};

// What turns the bytes shown in a composite font into CIDs. Immutable; any number of threads.
class CMap {
  public:
    struct Code {
        uint32_t value = 0;
        int byteCount = 0;
    };
    // The code at a position of the bytes, which must lie inside them; moves behind it. A code that fits no range is as
    // long as the ranges it comes closest to, so that the codes behind it stay whole.
    Code NextCode(std::string_view bytes, size_t& position) const;

    int32_t CodeToCid(uint32_t code) const;  // -1: none
    // The reverse: adds the bytes of a code that shows the CID; false when there is none.
    bool AppendCodeOf(uint32_t cid, std::string& bytes) const;

    std::vector<uint16_t> SplitCodes(std::string_view bytes) const;  // the CIDs; codes without one are left out
    std::vector<uint32_t> SplitCodeValues(std::string_view bytes) const;

    const std::vector<CodespaceRange>& CodespaceRanges() const { return codespaceRanges_; }
    bool IsVertical() const { return wMode == 1; }

    std::string registry, ordering;
    int32_t supplement = 0, wMode = 0;
    float cmapVersion = 1;

  private:
    friend std::shared_ptr<const CMap> ParseCMap(std::string_view, std::shared_ptr<const CMap>);
    struct CidRange {
        uint32_t low, high, firstCid;
    };
    static const CidRange* Find(const std::vector<CidRange>& ranges, uint32_t code);
    static void Order(std::vector<CidRange>& ranges);
    void ReadCMapHeader(std::string_view text);
    void ParseCMapText(std::string_view text);
    void NoteLength(uint32_t low, uint32_t high, int byteCount);
    int LengthOfCode(std::string_view rest) const;
    void PrepareLengths();

    std::vector<CodespaceRange> codespaceRanges_;   // those of the parent first
    std::vector<CidRange> singleCids_, cidRanges_;  // by code; a single one goes before a range
    std::shared_ptr<const CMap> parent_;            // for the codes that have no entry here
    // What a code's first byte tells: its length, 0 where the other bytes decide too; and the length of the entries
    // that begin so although the codespace has no room for them.
    uint8_t lengthByFirstByte_[256] = {}, strayLengths_[256] = {};
};

// A predefined CMap, read once and shared. Null for any other name, "Identity-H" and "Identity-V" among them: their
// CIDs are the two-byte codes themselves.
std::shared_ptr<const CMap> LoadCMap(std::string_view name);

// A CMap that a document carries as a stream. `parent` is what its /UseCMap stream came to; a CMap that it uses by name
// is found by itself. Null when it maps nothing.
std::shared_ptr<const CMap> ParseCMap(std::string_view text, std::shared_ptr<const CMap> parent = nullptr);

}  // namespace tavro
