#pragma once

#include <cstdint>
#include <unordered_map>
#include <unordered_set>

#include "engine/cos/object_source.h"

namespace tavro {

// Which layers of a document show. Immutable once made; any number of threads.
class OptionalContent {
  public:
    OptionalContent() = default;  // everything shows
    // As the file's default configuration has it, on the screen or, with `printing`, on paper.
    OptionalContent(const ObjectSource& source, const IPtr<IPdfDict>& properties, bool printing = false);

    // Layers by object number that the user has switched.
    void SetVisible(int32_t layerObjNum, bool visible) { switched_[layerObjNum] = visible; }

    // Whether content marked with this group or membership dictionary shows. `object` as the file has it: groups are
    // known by their reference.
    bool IsVisible(const ObjectSource& source, const IPtr<IPdfObj>& object) const;

  private:
    bool IsGroupVisible(const IPtr<IPdfObj>& reference) const;
    bool IsMemberVisible(const ObjectSource& source, const IPtr<IPdfDict>& membership) const;
    bool Evaluate(const ObjectSource& source, const IPtr<IPdfObj>& expression, int depth) const;

    bool baseVisible_ = true;
    std::unordered_set<int32_t> exceptions_;  // to the base state
    std::unordered_map<int32_t, bool> switched_;
};

}  // namespace tavro
