#pragma once

#include <cstdint>
#include <map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "engine/cos/object_source.h"

namespace tavro {

// Which layers of a document show. Immutable once made; any number of threads.
class OptionalContent {
  public:
    OptionalContent() = default;  // everything shows
    // As the file's default configuration has it, on the screen or, with `printing`, on paper.
    OptionalContent(const ObjectSource& source, const IPtr<IPdfDict>& properties, bool printing = false);

    // Shows or hides a layer that the user has switched.
    void SetVisible(const ObjectSource& source, int32_t layerObjNum, bool visible) {
        switched_[{source.File(), layerObjNum}] = visible;
    }

    // Whether content marked with this group or membership dictionary shows. `object` as the file has it: groups are
    // known by their reference.
    bool IsVisible(const ObjectSource& source, const IPtr<IPdfObj>& object) const;
    bool IsGroupVisible(const ObjectSource& source, int32_t layerObjNum) const;

  private:
    bool IsMemberVisible(const ObjectSource& source, const IPtr<IPdfDict>& membership) const;
    bool Evaluate(const ObjectSource& source, const IPtr<IPdfObj>& expression, int& stepsLeft) const;

    const PdfParserContext* file_ = nullptr;  // whose configuration it is
    bool baseVisible_ = true;
    std::unordered_set<int32_t> exceptions_;                                // to the base state
    std::map<std::pair<const PdfParserContext*, int32_t>, bool> switched_;  // null for the document's own table
};

class TTavroPdfDoc;

// Every layer of the document, under its number in the file that it came from and in the document's table. `hidden`
// names further ones that do not show, from 1.
OptionalContent DocumentLayers(const TTavroPdfDoc& doc, const std::vector<int32_t>& hidden = {}, bool printing = false);

}  // namespace tavro
