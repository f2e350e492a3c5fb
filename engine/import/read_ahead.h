#pragma once

#include <functional>
#include <memory>
#include <utility>

#include "engine/cos/parser_context.h"
#include "engine/import/watched_file.h"

namespace tavro {

// Reads a file once beside the work on it, for its digest, when nobody else waits for its disk. With
// `keepsCopy` its reader then goes on with the bytes in memory, or with the file when that fails. The destructor gives
// up and does not wait: the disk may never answer.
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

    bool HasEnded() const;
    void Finish() { Finisher()(); }          // waits for the end, which comes sooner then
    std::function<void()> Finisher() const;  // that wait, for whoever must not hold the document meanwhile

  private:
    struct Shared;
    std::shared_ptr<Shared> shared_;
};

}  // namespace tavro
