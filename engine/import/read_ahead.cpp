#include "engine/import/read_ahead.h"

#include <new>
#include <string>

#include "platform/base/memory.h"

namespace tavro {

std::jthread ReadAhead(IPtr<WatchedFile> file, PdfParserContext& reader, bool keepsCopy) {
    return std::jthread([file = std::move(file), &reader, keepsCopy](const std::stop_token& stop) {
        try {
            std::string copy;
            if (keepsCopy) base::ReserveBlock(copy, static_cast<size_t>(file->Size()));
            if (!file->TakeDigest(stop, keepsCopy ? &copy : nullptr) || !keepsCopy) return;
            reader.GoOnWithCopy(NewMemoryPdfStreamFromString(std::move(copy)));
            file->Close();
        } catch (const std::bad_alloc&) {
            // Without room for a copy the file itself has to do.
        }
    });
}

}  // namespace tavro
