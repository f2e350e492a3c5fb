#pragma once

#include <atomic>
#include <memory>
#include <string>
#include <string_view>

namespace rireriredor {

// Writes a file as base::SafeFileWriter does, on a thread of its own. Who makes the bytes often holds a document
// meanwhile; a disk that has stopped answering keeps neither him nor the document once the user has given up.
class DiskWriter {
  public:
    DiskWriter(const std::u16string& target, const std::atomic<bool>* cancelled);
    ~DiskWriter();
    DiskWriter(const DiskWriter&) = delete;
    DiskWriter& operator=(const DiskWriter&) = delete;

    bool Write(std::string_view bytes);  // false when it makes no sense to go on
    bool Commit();
    std::u16string Error() const;  // in the user's words: which step failed, and why

  private:
    struct Shared;
    bool Hand(std::string block);
    template <class Condition>
    void WaitFor(Condition isMet);

    const std::shared_ptr<Shared> shared_;
    const std::atomic<bool>* const cancelled_;
    std::string block_;
};

}  // namespace rireriredor
