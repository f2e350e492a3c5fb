#pragma once

#include <cstdint>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/cos/object.h"
#include "engine/cos/object_parser.h"

namespace tavro {

// The decoded data of an object stream with its index. One thread at a time uses it.
class ObjectStream {
  public:
    // `count` and `first` are the stream's /N and /First. What does not parse of the index is left out.
    ObjectStream(std::string data, int64_t count, int64_t first);

    // The object at its place in the index, or wherever the index has its number; empty when it is not here.
    IPtr<IPdfObj> Read(int32_t objNum, int32_t index, StreamLengthSource& lengths);

    const std::vector<int32_t>& ObjectNumbers() const { return objectNumbers_; }
    int64_t DataSize() const { return data_->Size(); }

  private:
    IPtr<IPdfStream> data_;
    CosLexer lexer_;
    std::vector<int32_t> objectNumbers_;
    std::vector<int64_t> offsets_;                // in the data; -1 outside of it
    std::unordered_map<int32_t, size_t> places_;  // filled when an object is not at its place
};

}  // namespace tavro
