#include "engine/import/read_ahead.h"

#include <algorithm>
#include <new>
#include <string>

#include "platform/base/memory.h"

namespace tavro {
namespace {

constexpr size_t kPiece = 1 << 20;

IPtr<IPdfStream> ReadInPieces(IPdfStream& file, const std::stop_token& stop) {
    const auto size = static_cast<size_t>(file.Size());
    std::string bytes;
    base::ReserveBlock(bytes, size);
    while (bytes.size() < size) {
        const size_t start = bytes.size(), count = std::min(kPiece, size - start);
        bytes.resize(start + count);
        if (stop.stop_requested() || file.Read(bytes.data() + start, count) != count) return {};
    }
    return NewMemoryPdfStreamFromString(std::move(bytes));
}

}  // namespace

std::jthread ReadAhead(IPtr<IPdfStream> file, PdfParserContext& reader) {
    return std::jthread([file = std::move(file), &reader](const std::stop_token& stop) {
        try {
            if (const IPtr<IPdfStream> copy = ReadInPieces(*file, stop)) reader.GoOnWithCopy(copy);
        } catch (const std::bad_alloc&) {
            // Without room for a copy the file itself has to do.
        }
    });
}

}  // namespace tavro
