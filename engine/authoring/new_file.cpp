/*
 * Turns page indices and layer numbers into references to objects of the file being written. What
 * has no object gives null, and AppendRadioGroups relies on that to pass over such members.
 */
#include "engine/authoring/new_file.h"

#include "engine/document/records/output_records.h"
#include "engine/document/values/values.h"

namespace tavro {

IPtr<IPdfObj> NewFile::PageReference(int32_t pageIndex) const {
    return choice.Has(pageIndex) ? Reference(pages[static_cast<size_t>(pageIndex)]) : IPtr<IPdfObj>();
}

IPtr<IPdfObj> NewFile::LayerReference(int32_t layer) const {
    // Layers count from 1; 0 wraps to the largest size_t and fails the bounds check.
    const size_t position = static_cast<size_t>(layer) - 1;
    return position < layerNumbers.size() && layerNumbers[position] ? Reference(layerNumbers[position])
                                                                    : IPtr<IPdfObj>();
}

IPtr<IPdfStreamObj> NewFile::DataStream(const std::string& data) const {
    return NewDataStream(data, doc.output->compression);
}

void AppendRadioGroups(const NewFile& file, const std::vector<std::vector<int32_t>>& groups,
                       const IPtr<IPdfArray>& list) {
    for (const std::vector<int32_t>& members : groups) {
        const IPtr<IPdfArray> group = NewPdfArray();
        for (const int32_t member : members) {
            if (const IPtr<IPdfObj> layer = file.LayerReference(member)) group->Append(layer);
        }
        // A group whose layers are all absent leaves no empty array behind.
        if (group->Size()) list->Append(group);
    }
}

}  // namespace tavro
