#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "engine/cos/lexer.h"
#include "engine/cos/object.h"

namespace tavro {

// The decoded data of an object stream with its index. One thread at a time uses it.
class ObjectStream {
  public:
    // Reads the index; what does not parse is left out.
    ObjectStream(const IPdfDict& dict, std::string data);

    // The object at its place in the index, or wherever the index has its number; empty when it is not here.
    IPtr<IPdfObj> Read(int32_t objNum, int32_t index);

    const std::vector<std::pair<int32_t, int64_t>>& Index() const { return index_; }  // number, offset in the data
    int64_t DataSize() const { return data_->Size(); }

  private:
    IPtr<IPdfStream> data_;
    CosLexer lexer_;
    std::vector<std::pair<int32_t, int64_t>> index_;
};

}  // namespace tavro
