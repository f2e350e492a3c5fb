#include "engine/cos/object_stream.h"

#include <algorithm>

#include "engine/cos/object_parser.h"

namespace tavro {

ObjectStream::ObjectStream(const IPdfDict& dict, std::string data)
    : data_(NewMemoryPdfStreamFromString(std::move(data))), lexer_(data_) {
    const int64_t count = GetIntOr(dict.Get("N"), 0);
    const int64_t first = GetIntOr(dict.Get("First"), 0);
    for (int64_t i = 0; i < count; ++i) {
        const CosToken objNum = lexer_.Next();
        const CosToken offset = lexer_.Next();
        if (objNum.kind != CosTokenKind::Integer || offset.kind != CosTokenKind::Integer) break;
        const bool isInside =
            first >= 0 && offset.intValue >= 0 && first <= data_->Size() && offset.intValue <= data_->Size() - first;
        index_.emplace_back(static_cast<int32_t>(objNum.intValue), isInside ? first + offset.intValue : -1);
    }
}

IPtr<IPdfObj> ObjectStream::Read(int32_t objNum, int32_t index) {
    if (index < 0 || static_cast<size_t>(index) >= index_.size() ||
        index_[static_cast<size_t>(index)].first != objNum) {
        const auto found = std::find_if(index_.begin(), index_.end(), [&](const auto& e) { return e.first == objNum; });
        if (found == index_.end()) return {};
        index = static_cast<int32_t>(found - index_.begin());
    }
    const int64_t offset = index_[static_cast<size_t>(index)].second;
    if (offset < 0) return {};
    lexer_.Seek(offset);
    return ParseCosObject(lexer_);
}

}  // namespace tavro
