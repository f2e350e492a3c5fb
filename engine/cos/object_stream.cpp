/*
 * Splits the decoded data of an object stream into objects on demand. The constructor reads the
 * number and offset pairs at the front into two parallel vectors; Read picks an entry, moves the
 * same lexer to its offset and parses one object there.
 */
#include "engine/cos/object_stream.h"

#include <algorithm>

#include "engine/cos/sparse_array.h"

namespace tavro {

ObjectStream::ObjectStream(std::string data, int64_t count, int64_t first)
    : data_(NewMemoryPdfStreamFromString(std::move(data))), lexer_(data_) {
    const int64_t size = data_->Size();
    for (int64_t i = 0; i < std::min<int64_t>(count, kMaxObjectNumber); ++i) {
        const CosToken objNum = lexer_.Next();
        const CosToken offset = lexer_.Next();
        if (objNum.kind != CosTokenKind::Integer || offset.kind != CosTokenKind::Integer) break;
        // Subtracting `first` from the size avoids a sum that could overflow. With 100 bytes and
        // `first` 20, offset 79 becomes 99, while 80 becomes -1.
        const bool isInside = first >= 0 && offset.intValue >= 0 && first <= size && offset.intValue < size - first;
        objectNumbers_.push_back(static_cast<int32_t>(objNum.intValue));
        offsets_.push_back(isInside ? first + offset.intValue : -1);
    }
}

IPtr<IPdfObj> ObjectStream::Read(int32_t objNum, int32_t index, StreamLengthSource& lengths) {
    // A negative index turns into a huge one, fails the size check and leads to the lookup by
    // number.
    auto place = static_cast<size_t>(index);
    if (place >= objectNumbers_.size() || objectNumbers_[place] != objNum) {
        if (places_.empty()) {
            // If a number is listed twice, the later entry wins.
            for (size_t i = 0; i < objectNumbers_.size(); ++i) places_[objectNumbers_[i]] = i;
        }
        const auto found = places_.find(objNum);
        if (found == places_.end()) return {};
        place = found->second;
    }
    if (offsets_[place] < 0) return {};
    lexer_.Seek(offsets_[place]);
    return ParseCosObject(lexer_, lengths);
}

}  // namespace tavro
