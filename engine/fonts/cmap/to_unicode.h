#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace tavro {

// The text behind codes or CIDs. Immutable once read; any number of threads.
class ToUnicodeMap {
  public:
    // Empty when the code is unknown; lives as long as the map.
    std::u16string_view Text(uint32_t code) const;
    // The first character of that text, or -1.
    int32_t Lookup(uint32_t code) const;
    // The codes with exactly this text, from the lowest on. Looks through the whole map.
    std::vector<uint32_t> CodesOf(std::u16string_view text) const;
    bool Empty() const { return entries_.empty(); }
    // Gives a known code another text. An empty one changes nothing.
    void Replace(uint32_t code, std::u16string_view text);

  private:
    friend ToUnicodeMap ParseToUnicodeText(std::string_view);
    friend std::shared_ptr<const ToUnicodeMap> LoadToUnicodeCMap(std::string_view);
    struct Entry {
        uint32_t code, start, length;
    };
    void ParseBfSections(std::string_view text, const std::string& kind);
    bool IsFull() const;
    void Add(uint32_t code, std::u16string_view text);
    void AddRange(uint32_t low, uint32_t high, std::u16string text);
    void Sort();
    void DropVariationSelectors();
    std::u16string_view TextOf(const Entry& entry) const {
        return std::u16string_view(texts_).substr(entry.start, entry.length);
    }

    std::vector<Entry> entries_;  // by code
    std::u16string texts_;
};

// Reads the text of a /ToUnicode stream, however broken: what makes no sense is passed over.
ToUnicodeMap ParseToUnicodeText(std::string_view text);

// Leads to Unicode from the CIDs of a character collection, named by its ordering ("GB1", "CNS1", "Japan1", "Korea1");
// read once and shared. Null for any other.
std::shared_ptr<const ToUnicodeMap> LoadToUnicodeCMap(std::string_view ordering);

}  // namespace tavro
