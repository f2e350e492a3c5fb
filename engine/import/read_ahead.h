#pragma once

#include <memory>
#include <utility>

#include "engine/cos/parser_context.h"
#include "engine/import/watched_file.h"

namespace tavro {

// Reads a file once beside the work on it, for its digest. With `keepsCopy` its reader then goes on with the bytes in
// memory, or with the file when that fails. The destructor gives up and does not wait: the disk may never answer.
class ReadAhead {
  public:
    ReadAhead() = default;
    ReadAhead(IPtr<WatchedFile> file, PdfParserContext& reader, bool keepsCopy);
    ~ReadAhead();
    ReadAhead(ReadAhead&&) = default;
    ReadAhead& operator=(ReadAhead&& other) noexcept {
        std::swap(shared_, other.shared_);
        return *this;
    }

    void Finish();  // waits for the end

  private:
    struct Shared;
    std::shared_ptr<Shared> shared_;
};

}  // namespace tavro
