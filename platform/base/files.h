#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace base {

// Paths are native, UTF-8, with "/". What cuts a path accepts "\" too.
std::string FileName(std::string_view path);
std::string Directory(std::string_view path);  // without the last separator; "." when there is none
std::string Extension(std::string_view path);  // lower case with its dot, or empty
std::string JoinPath(std::string_view directory, std::string_view name);

bool FileExists(const std::string& path);
bool IsReadOnly(const std::string& path);  // for this user, or by its mode for everybody; false for no file
// Whether two paths name one file on disk, however they are written.
bool SamePath(const std::string& a, const std::string& b);
// Changes when the file is written or replaced; all 0 when there is no file.
struct FileStamp {
    uint64_t inode = 0, size = 0;
    int64_t nanoseconds = 0;
    friend bool operator==(const FileStamp&, const FileStamp&) = default;
};
FileStamp StampOfFile(const std::string& path);
// The disk that a file of that name is on, or would be written to; 0 when there is no such folder. Where a disk was
// mounted, another one shows up once it has gone.
uint64_t DiskOf(const std::string& path);
std::optional<std::string> ReadWholeFile(const std::string& path);

std::string SystemErrorText(int errorNumber);

// False where a file can only be written over, as in many folders of others.
bool MayBeReplaced(const std::string& file);

// Writes a file so that the old one stays until the new one is complete on disk: a temporary file beside the target,
// every write checked, flushed, renamed over it. Symbolic links are followed; rights are kept as FileAccess says. What
// a killed process has left of the same target is removed. A device or a pipe is written straight away. After the first
// failure nothing more is written.
//
// In folders of others a file may often be written and not replaced. Then the new one is copied into it once it is
// complete, and until that is done lies under a plain name, beside the target or in the user's cache: see
// FindInterruptedSave.
class SafeFileWriter {
  public:
    explicit SafeFileWriter(const std::string& target);
    ~SafeFileWriter();  // removes what was not committed
    SafeFileWriter(const SafeFileWriter&) = delete;
    SafeFileWriter& operator=(const SafeFileWriter&) = delete;

    bool Write(const void* data, uint64_t size);
    bool Flush();  // to the disk; Commit does so too
    // `mayReplace` looks at the target last, right before the new file takes its place. When it says no, nothing is
    // replaced, and ErrorNumber() is ECANCELED.
    bool Commit(const std::function<bool()>& mayReplace = {});
    const std::string& TemporaryPath() const { return temporary_; }
    const std::string& Error() const { return error_; }  // in plain words, after a failure
    int ErrorNumber() const { return errorNumber_; }     // the same as errno; 0 before
    // Where the new file is whole after a failure that has left a damaged target. Else empty.
    const std::string& RescuedPath() const { return rescued_; }

  private:
    void Open();
    void Fail(int error);
    bool MayBeWrittenOver(int error) const;
    void WriteOver(int source);

    std::string target_, temporary_, error_, rescued_;
    bool hasOldFile_ = false, isBeside_ = true;
    int file_ = -1, errorNumber_ = 0;
};

// A killed process may have left a file as large as what it was to write. For whoever opens that target next.
void RemoveAbandonedSave(const std::string& target);

// Where the new file lies whole that a killed process was copying into the target, which may be damaged. Else empty.
std::string FindInterruptedSave(const std::string& target);
// Gives such a copy the name of a file of its own, so that it is found once. Returns where it is then.
std::string KeepInterruptedSave(const std::string& copy, const std::string& target);

bool WriteFileSafely(const std::string& path, std::string_view data, std::string* error = nullptr);

// Where temporary folders are made. Other users can write there too.
std::string SystemTemporaryFolder();

// A folder of the user's own (mode 0700) that goes with the object. Files in it are created exclusively.
class TemporaryFolder {
  public:
    TemporaryFolder();
    ~TemporaryFolder();
    TemporaryFolder(const TemporaryFolder&) = delete;
    TemporaryFolder& operator=(const TemporaryFolder&) = delete;
    const std::string& Path() const { return path_; }  // empty when none could be made

  private:
    std::string path_;
};

// The folder of the user's settings, made when missing.
std::string ConfigFolder();
// The folder for what can be made again or is needed only for a while.
std::string CacheFolder();

}  // namespace base
