#pragma once

#include <cstdint>
#include <mutex>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/cos/object_source.h"

namespace tavro {

// Where a destination of a file leads.
struct Destination {
    int32_t page = 0;  // of the file, from 1; 0 when it leads to none
    int32_t fit = 0;   // DestFit
    double values[4] = {0, 0, 0, 0};
    std::string name;       // when it was given by name
    IPtr<IPdfArray> array;  // the explicit destination behind it; null when there is none
};

// The destinations of one file, with what they need to be found quickly. Any number of threads may ask.
class Destinations {
  public:
    explicit Destinations(PdfParserContext& file) : file_(&file) {}

    // An array, a dictionary around one, a name or a string.
    Destination Read(const IPtr<IPdfObj>& destination);
    // What follows the page in a destination. It holds no references, so that it is good in any file.
    IPtr<IPdfArray> Tail(const Destination& destination);
    // The first element of a destination array: a reference to a page, or its index. From 1; 0 for no page.
    int32_t ResolveDestinationPageRef(const IPtr<IPdfObj>& element);
    // The explicit destination that a name stands for; null when there is none.
    IPtr<IPdfObj> LookupNamedDest(const std::string& name);
    // The object number of a page, from 1; 0 for a page that has none.
    int32_t PageObject(int32_t page);

  private:
    void ReadPageObjects();
    void FindNamedDestObject(const std::string& name);
    void CacheNamedDestPairs(const IPtr<IPdfArray>& pairs);
    void ReadAllNames();

    const ObjectSource file_;
    std::recursive_mutex mutex_;  // for all that follows
    std::vector<int32_t> pageObjects_;
    std::unordered_map<int32_t, int32_t> pageOfObject_;
    std::unordered_map<std::string, IPtr<IPdfObj>> named_;
    bool allNamesRead_ = false;
};

}  // namespace tavro
