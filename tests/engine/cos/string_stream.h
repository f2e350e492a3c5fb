/*
 * Gives writers an IPdfStream that keeps their output as a string for comparison. It only appends:
 * seeking moves nothing, and the position is the size of the text.
 */
#pragma once

#include <string>

#include "engine/cos/stream.h"

namespace tavro {

// Collects what is written.
class StringStream final : public IPdfStream {
  public:
    uint64_t Read(void*, uint64_t) override { return 0; }
    uint64_t Write(const void* source, uint64_t count) override {
        text.append(static_cast<const char*>(source), count);
        return count;
    }
    int64_t Seek(int64_t, int) override { return Tell(); }
    int64_t Tell() override { return static_cast<int64_t>(text.size()); }
    int64_t Size() override { return Tell(); }

    std::string text;
};

}  // namespace tavro
