#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/cos/file_writer.h"
#include "engine/document/document.h"
#include "engine/document/objects.h"

namespace tavro {

// Brings objects that exist already into the file that is being written: those of the document's table, and those that
// still stand in an opened file, which are read only now. Only what something refers to is written, each object once
// and its stream data as it is.
class CarriedObjects {
  public:
    // `catalog` and `pages` are numbers in the new file; 0 for a page that is not in it.
    CarriedObjects(const TTavroPdfDoc& doc, FileWriter& file, uint32_t catalog, const std::vector<uint32_t>& pages);

    // Laid over the document's table. An entry has to be there before anything refers to its object.
    ObjectChanges changes;
    bool dropsUnusedResources = false;
    bool dropsGroups = false;  // the transparency groups of forms
    // Asked for every font dictionary: what stands for it in the new file, or null to leave it.
    std::function<IPtr<IPdfDict>(const ObjectSource& from, const IPtr<IPdfDict>& font)> replaceFont;
    // Asked for every stream in the same way. What stands for it refers to objects of the same source.
    std::function<IPtr<IPdfStreamObj>(const ObjectSource& from, const IPtr<IPdfStreamObj>& stream)> replaceStream;

    // The value with references that hold in the new file. In a dictionary, an entry that leads to nothing is left out.
    IPtr<IPdfObj> Carry(const ObjectSource& from, const IPtr<IPdfObj>& value);
    // The number in the new file; 0 for what is not there. The object is written by the next WriteWaiting.
    uint32_t NumberOf(const ObjectSource& from, uint32_t objectNumber);
    // References to an object of the document's table lead to this number, under which the caller writes it; 0 for
    // an object that is gone.
    void Replace(int32_t tableObject, uint32_t number) {
        if (tableObject) table_.numbers[static_cast<uint32_t>(tableObject)] = number;
    }

    // The number that an object of the document's table has by now; 0 when nothing has referred to it.
    uint32_t KnownNumber(int32_t tableObject) const {
        const auto known = table_.numbers.find(static_cast<uint32_t>(tableObject));
        return known == table_.numbers.end() ? 0 : known->second;
    }

    // Writes what was referred to so far, with all that it refers to.
    void WriteWaiting();

  private:
    struct Space {
        const ImportSource* import = nullptr;  // null for the document's table
        std::unordered_map<uint32_t, uint32_t> numbers;
    };
    struct Waiting {
        ObjectSource from;
        uint32_t number;
        IPtr<IPdfObj> object;
    };
    struct WrittenStream {
        ObjectSource from;
        uint32_t objectNumber, number;
    };

    IPtr<IPdfObj> ObjectOf(const ObjectSource& from, uint32_t objectNumber) const;
    Space& SpaceOf(const ObjectSource& from);
    IPtr<IPdfObj> CarryArray(const ObjectSource& from, const IPtr<IPdfArray>& array);
    IPtr<IPdfObj> CarryDict(const ObjectSource& from, const IPtr<IPdfDict>& given);
    uint32_t SameStream(const ObjectSource& from, const IPtr<IPdfStreamObj>& stream,
                        const std::vector<WrittenStream>& candidates);
    std::string DictText(const ObjectSource& from, const IPtr<IPdfStreamObj>& stream);

    const TTavroPdfDoc& doc_;
    FileWriter& file_;
    const uint32_t catalog_;
    const std::vector<uint32_t>& pages_;
    Space table_;
    std::unordered_map<const PdfParserContext*, Space> files_;
    std::deque<Waiting> waiting_;
    std::unordered_map<uint64_t, std::vector<WrittenStream>> streams_;  // by a digest of their data
    int comparing_ = 0;
};

}  // namespace tavro
