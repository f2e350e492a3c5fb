/*
 * Turns the handles that callers hold into positions in the lists of doc.resources, with -1 for a
 * handle that names no record.
 */
#include "engine/document/resources.h"

#include "engine/document/records/resource_records.h"

namespace tavro {
namespace {

template <class Record>
int32_t IndexOf(const std::vector<Record>& records, int32_t handle) {
    return handle >= 1 && static_cast<size_t>(handle) <= records.size() ? handle - 1 : -1;
}

}  // namespace

int32_t FindImage(const TTavroPdfDoc& doc, int32_t handle) {
    const std::vector<ImageRecord>& images = doc.resources->images;
    // On an empty list handle 0 becomes 0 again, which IndexOf turns into -1.
    return IndexOf(images, handle ? handle : static_cast<int32_t>(images.size()));
}

int32_t FindColorSpace(const TTavroPdfDoc& doc, int32_t handle) {
    // Handle 3 is the first colour space: 3 - 3 + 1 = 1, which IndexOf turns into position 0.
    const int32_t index =
        handle < kFirstColorSpaceHandle ? -1 : IndexOf(doc.resources->colorSpaces, handle - kFirstColorSpaceHandle + 1);
    return index >= 0 && doc.resources->colorSpaces[static_cast<size_t>(index)].deleted ? -1 : index;
}

int32_t FindExtGState(const TTavroPdfDoc& doc, int32_t handle) {
    return IndexOf(doc.resources->extGStates, handle);
}

}  // namespace tavro
