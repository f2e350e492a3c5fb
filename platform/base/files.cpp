/*
 * Takes paths apart, asks the system about files, and replaces files so that an interruption
 * leaves a whole copy. SafeFileWriter writes into a temporary file beside the target, and Commit
 * flushes it and renames it over the target. If the folder does not allow that for an existing
 * file, the new content goes to a temporary file that is then copied over the old content. Targets
 * such as devices are written directly. Write comes before Commit; a writer destroyed without
 * Commit removes its temporary file. Locks on temporary files tell a save at work from one that
 * was broken off, which the functions at the end look for.
 */
#include "platform/base/files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <functional>
#include <utility>

#include "platform/base/file_access.h"
#include "platform/base/memory.h"
#include "platform/base/numbers.h"
#include "platform/base/system.h"
#include "platform/base/user_folders.h"

namespace base {
namespace {

constexpr std::string_view kSeparators = "/\\";

// Where a symbolic link leads, also when nothing is there yet.
std::string FollowLinks(std::string path) {
    // Ends the walk when links lead in a circle. For anything that is no link readlink fails,
    // which is the usual way out.
    constexpr int kMostLinks = 40;
    for (int i = 0; i < kMostLinks; ++i) {
        char link[PATH_MAX];
        const ssize_t length = readlink(path.c_str(), link, sizeof link);
        if (length <= 0) break;
        const std::string next(link, static_cast<size_t>(length));
        const size_t slash = path.rfind('/');
        // A relative link counts from the folder in which it lies: "/a/link" with the content
        // "../b" gives "/a/../b".
        path = next.starts_with('/') || slash == std::string::npos ? next : path.substr(0, slash + 1) + next;
    }
    return path;
}

// Says that a process is at work on a temporary file, until its last descriptor is closed. The byte lies behind any
// content, since some network drives let nobody read what is locked. Not every file system has locks.
bool Lock(int file) {
    struct flock range {};
    range.l_type = F_WRLCK;
    range.l_whence = SEEK_SET;
    range.l_start = off_t{1} << 62;
    range.l_len = 1;
    // This kind of lock belongs to the open file and not to the process. A duplicated descriptor
    // holds it too, and closing some other descriptor of the same file does not give it up.
    return fcntl(file, F_OFD_SETLK, &range) == 0;
}

// Whether the name still leads to the opened file. lstat keeps a link of that name from counting
// as the file it points to.
bool IsNamed(int file, const std::string& path) {
    struct stat opened, named;
    return fstat(file, &opened) == 0 && lstat(path.c_str(), &named) == 0 && opened.st_dev == named.st_dev &&
           opened.st_ino == named.st_ino;
}

// A hidden name beside the target. The target's own name is left out: it may be as long as a name can be.
std::string NameBeside(const std::string& target, uint64_t number) {
    char name[32];
    std::snprintf(name, sizeof name, ".~tr%016llx.tmp", static_cast<unsigned long long>(number));
    // Without a slash rfind gives npos, and npos + 1 is 0: the prefix is empty and the name is
    // relative, like the target.
    return target.substr(0, target.rfind('/') + 1) + name;
}

// The name that this computer always tries first for this target, so that a save finds what a killed one has left. The
// locks of another computer may not be seen here.
std::string UsualNameBeside(const std::string& target) {
    // A name that is too long may come back without its final zero; the last byte is kept out of
    // reach for that.
    char computer[256] = "";
    gethostname(computer, sizeof computer - 1);
    return NameBeside(target, std::hash<std::string>()(FileName(target) + '/' + computer));
}

void RemoveAbandoned(const std::string& path) {
    // A write lock needs a descriptor open for writing, hence O_RDWR.
    const int file = open(path.c_str(), O_RDWR | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
    if (file < 0) return;
    // The name is checked after the lock is held. Between open and lock another process may have
    // removed this file and made its own under the same name, and unlink would take that one.
    if (Lock(file) && IsNamed(file, path)) unlink(path.c_str());
    close(file);
}

int CreateFile(const std::string& path, mode_t mode) {
    return open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, mode);
}

// Creates a file and locks it. Also fails when somebody who tidies up has come between.
int CreateLockedFile(const std::string& path, mode_t mode) {
    const int file = CreateFile(path, mode);
    if (file < 0) return file;
    // Only a lock held by somebody else counts as taken. Where the file system has no locks, Lock
    // fails with another error and the file is used without one.
    const bool isTaken = !Lock(file) && (errno == EAGAIN || errno == EACCES);
    if (!isTaken && IsNamed(file, path)) return file;
    close(file);
    // To the caller this looks like a name already in use, so it goes on to a random one.
    errno = EEXIST;
    return -1;
}

// "letter (note).pdf" in the folder.
std::string NameWithNote(const std::string& target, const std::string& folder, const std::string& note) {
    // Extension gives lower case, so only its length is used: "letter.PDF" splits into "letter"
    // and ".PDF" with its own spelling.
    const std::string name = FileName(target), stem = name.substr(0, name.size() - Extension(name).size());
    return JoinPath(folder, stem + " (" + note + ")" + name.substr(stem.size()));
}

// The name of a new file that somebody has to find if the program ends now. In the cache, files of many folders lie
// side by side.
std::string NameWhileSaved(const std::string& target, const std::string& folder) {
    // The hash of the whole target path keeps two files of the same name from different folders
    // apart.
    char place[16] = "";
    if (folder != Directory(target))
        std::snprintf(place, sizeof place, " %08x", static_cast<unsigned>(std::hash<std::string>()(target)));
    return NameWithNote(target, folder, std::string("being saved") + place);
}

std::string FreeName(const std::string& target, const std::string& folder, const std::string& note) {
    std::string path = NameWithNote(target, folder, note);
    // After "letter (note).pdf" come "letter (note 2).pdf" and so on, up to 999.
    for (int number = 2; FileExists(path) && number < 1000; ++number)
        path = NameWithNote(target, folder, note + " " + FormatInt(number));
    return path;
}

bool IsOutOfRoom(int error) {
    return error == ENOSPC || error == EDQUOT || error == EFBIG;
}

// Copies a file over the old content of another, from its beginning. `isTouched` is set when that is no longer what it
// was.
bool CopyInto(int source, int target, bool& isTouched) {
    struct stat from, to;
    if (fstat(source, &from) != 0 || fstat(target, &to) != 0) return false;
    // A full disk is found out before anything is lost, where the file system can tell.
    if (from.st_size > to.st_size && fallocate(target, FALLOC_FL_KEEP_SIZE, 0, from.st_size) != 0 && IsOutOfRoom(errno))
        return false;
    std::string piece(size_t{1} << 20, '\0');
    for (off_t done = 0; done < from.st_size;) {
        const ssize_t got = pread(source, piece.data(), piece.size(), done);
        if (got < 0 && errno == EINTR) continue;
        // A source that ends before its stated size is a failure, since the target would be left
        // with a mixture of old and new.
        if (got <= 0) return false;
        for (ssize_t put = 0; put < got;) {
            const ssize_t count = pwrite(target, piece.data() + put, static_cast<size_t>(got - put), done + put);
            if (count < 0 && errno == EINTR) continue;
            if (count <= 0) return false;
            isTouched = true;
            put += count;
        }
        done += got;
    }
    // An empty source never enters the loop, but ftruncate still changes the target.
    isTouched = true;
    // Cuts off what a longer old content leaves behind. The data has to reach the disk before the
    // caller deletes the source.
    return ftruncate(target, from.st_size) == 0 && fsync(target) == 0;
}

void FlushFolderOf(const std::string& path) {
    const size_t slash = path.rfind('/');
    const std::string folder = slash == std::string::npos ? "." : path.substr(0, slash + 1);
    const int handle = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (handle < 0) return;
    fsync(handle);  // some file systems have no such thing for folders
    close(handle);
}

}  // namespace

std::string FileName(std::string_view path) {
    // Without a separator npos + 1 is 0, and the whole path is the name. "a/" has an empty name.
    return std::string(path.substr(path.find_last_of(kSeparators) + 1));
}

std::string Directory(std::string_view path) {
    const size_t separator = path.find_last_of(kSeparators);
    if (separator == std::string_view::npos) return ".";
    // Keeps the root: for "/a" the separator is at 0, and the result is "/" instead of nothing.
    return std::string(path.substr(0, std::max<size_t>(separator, 1)));
}

std::string Extension(std::string_view path) {
    const std::string name = FileName(path);
    const size_t dot = name.rfind('.');
    // ".profile" and "name." have no extension; "a.tar.gz" has ".gz".
    if (dot == std::string::npos || dot == 0 || dot + 1 == name.size()) return {};
    return ToLowerAscii(std::string_view(name).substr(dot));
}

std::string JoinPath(std::string_view directory, std::string_view name) {
    std::string result(directory);
    if (!result.empty() && kSeparators.find(result.back()) == std::string_view::npos) result += '/';
    return result.append(name);
}

bool FileExists(const std::string& path) {
    struct stat status;
    return stat(path.c_str(), &status) == 0 && !S_ISDIR(status.st_mode);
}

bool IsReadOnly(const std::string& path) {
    using std::filesystem::perms;
    constexpr perms kWrite = perms::owner_write | perms::group_write | perms::others_write;
    std::error_code ignored;
    const std::filesystem::file_status status = std::filesystem::status(path, ignored);
    // To the system administrator every file can be written.
    return std::filesystem::exists(status) &&
           ((status.permissions() & kWrite) == perms::none || access(path.c_str(), W_OK) != 0);
}

bool SamePath(const std::string& a, const std::string& b) {
    struct stat first, second;
    // When one of them cannot be found, only equal spelling makes them the same.
    if (stat(a.c_str(), &first) != 0 || stat(b.c_str(), &second) != 0) return a == b;
    return first.st_dev == second.st_dev && first.st_ino == second.st_ino;
}

FileStamp StampOfFile(const std::string& path) {
    struct stat status;
    if (stat(path.c_str(), &status) != 0) return {};
    return {status.st_ino, static_cast<uint64_t>(status.st_size),
            int64_t{status.st_mtim.tv_sec} * 1'000'000'000 + status.st_mtim.tv_nsec};
}

uint64_t DiskOf(const std::string& path) {
    struct stat folder;
    // Asks the folder and not the file, so there is an answer for a missing file too. 0 means that
    // the folder cannot be reached either.
    return stat(Directory(FollowLinks(path)).c_str(), &folder) == 0 ? folder.st_dev : 0;
}

std::optional<std::string> ReadWholeFile(const std::string& path) {
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0) return std::nullopt;
    struct stat status;
    // The size is only a first guess: files under /proc state 0 and still have content.
    const size_t expected = fstat(file, &status) == 0 && status.st_size > 0 ? static_cast<size_t>(status.st_size) : 0;
    std::string content;
    size_t filled = 0;
    for (;;) {
        // One byte more than expected tells the end of the file without growing.
        if (filled == content.size()) {
            // For 10000 expected bytes the room is 10001, and the read after the last byte returns
            // 0. If the file has grown and fills it, the next size is 2 * 10001 + 4096 = 24098.
            const size_t size = std::max(expected + 1, filled * 2 + 4096);
            ReserveBlock(content, size);
            content.resize(size);
        }
        const ssize_t count = read(file, content.data() + filled, content.size() - filled);
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) {
            close(file);
            return std::nullopt;
        }
        if (count == 0) break;
        filled += static_cast<size_t>(count);
    }
    close(file);
    content.resize(filled);
    return content;
}

std::string SystemErrorText(int errorNumber) {
    const char* text = strerrordesc_np(errorNumber);
    return text ? text : "error " + FormatInt(errorNumber);
}

// Where the sticky bit is set, nobody replaces the files of others.
bool MayBeReplaced(const std::string& path) {
    const std::string target = FollowLinks(path), directory = Directory(target);
    struct stat file, folder;
    if (stat(target.c_str(), &file) != 0 || stat(directory.c_str(), &folder) != 0) return true;
    const uid_t user = geteuid();
    // In such a folder only root, the owner of the file and the owner of the folder may rename
    // over it.
    const bool isOfOthers = (folder.st_mode & S_ISVTX) && user != 0 && user != file.st_uid && user != folder.st_uid;
    return !isOfOthers && access(directory.c_str(), W_OK) == 0;
}

SafeFileWriter::SafeFileWriter(const std::string& target) : target_(target) {
    Open();
}

void SafeFileWriter::Open() {
    struct stat status;
    const bool exists = stat(target_.c_str(), &status) == 0;
    if (exists && S_ISDIR(status.st_mode)) return Fail(EISDIR);
    // Renaming would replace even a file that may not be written.
    if (exists && access(target_.c_str(), W_OK) != 0) return Fail(errno);
    // A device or pipe would be lost if a file were renamed over it. `temporary_` equal to
    // `target_` marks direct writing, and Flush, Commit and the destructor go by that.
    if (exists && !S_ISREG(status.st_mode)) {
        temporary_ = target_;
        file_ = open(target_.c_str(), O_WRONLY | O_CLOEXEC);
        return file_ < 0 ? Fail(errno) : void();
    }
    // The rename shall replace the file at the end of the links, and not the link itself.
    target_ = FollowLinks(target_);
    std::optional<FileAccess> old;
    if (exists) old.emplace(target_, status);
    hasOldFile_ = exists;
    // Reports failure through `file_` and errno, which the lines after each call read.
    const auto create = [this](const std::string& neighbour, mode_t mode) {
        temporary_ = UsualNameBeside(neighbour);
        RemoveAbandoned(temporary_);
        file_ = CreateLockedFile(temporary_, mode);
        if (uint64_t number = 0; file_ < 0 && errno == EEXIST) {  // another process is saving the same file
            if (!RandomBytes(&number, sizeof number)) return void(errno = EAGAIN);
            temporary_ = NameBeside(neighbour, number);
            file_ = CreateFile(temporary_, mode);
        }
    };
    // An old file's common rights hold from the first moment, so nobody can open the new one who
    // could not open the old one. A new file gets 0666 less the umask.
    create(target_, old ? old->CommonMode() : 0666);
    if (file_ < 0 && MayBeWrittenOver(errno)) {
        isBeside_ = false;
        // `status` is filled here, because MayBeWrittenOver is true only with an old file. The
        // copy in the cache is for the user alone.
        create(JoinPath(CacheFolderFor(static_cast<uint64_t>(status.st_size)), FileName(target_)), 0600);
    }
    if (file_ < 0) return Fail(errno);
    // A file that is written over keeps its own rights, so the copy in the cache does not get
    // them.
    if (!old || !isBeside_ || old->GiveTo(file_)) return;
    Fail(errno);
    // With `file_` at -1 neither Commit nor the destructor touches the file again.
    close(std::exchange(file_, -1));
    unlink(std::exchange(temporary_, {}).c_str());
}

SafeFileWriter::~SafeFileWriter() {
    if (file_ < 0) return;
    close(file_);
    if (temporary_ != target_) unlink(temporary_.c_str());
}

void SafeFileWriter::Fail(int error) {
    // The first error stays; what fails later is often only its consequence.
    if (!error_.empty()) return;
    errorNumber_ = error;
    error_ = "Cannot write " + target_ + ": " + SystemErrorText(error);
}

// Whether an error means the folder, and not the file.
bool SafeFileWriter::MayBeWrittenOver(int error) const {
    return hasOldFile_ && (error == EACCES || error == EPERM || error == EROFS || error == EBUSY);
}

void SafeFileWriter::WriteOver(int source) {
    const std::string plain = NameWhileSaved(target_, Directory(temporary_));
    // An earlier interrupted save may hold this name, and the rename below would replace it. It is
    // moved to a free name first.
    if (FileExists(plain)) KeepInterruptedSave(plain, target_);
    // The copy gets its findable name, and the folder is flushed, before the first byte of the
    // target changes. If the program ends in between, FindInterruptedSave can find the whole
    // content.
    if (rename(temporary_.c_str(), plain.c_str()) == 0) temporary_ = plain;
    FlushFolderOf(temporary_);
    const int file = open(target_.c_str(), O_WRONLY | O_CLOEXEC);
    bool isTouched = false;
    // EIO is for a failure that left errno at 0.
    if (file < 0 || source < 0 || !CopyInto(source, file, isTouched)) Fail(errno ? errno : EIO);
    if (file >= 0 && close(file) != 0) Fail(errno);
    // The copy is kept only when the target was changed and the writing failed. In all other cases
    // either the old or the new content is whole in the target.
    if (!error_.empty() && isTouched) {
        rescued_ = temporary_;
        error_ += ". It is damaged now, and what was to be written is whole in " + rescued_;
    } else {
        unlink(temporary_.c_str());
    }
}

bool SafeFileWriter::Write(const void* data, uint64_t size) {
    const auto* next = static_cast<const char*>(data);
    while (size > 0 && error_.empty()) {
        // Linux writes a little less than 2 GiB in one call at most. The loop goes on after any
        // smaller count.
        const ssize_t count = write(file_, next, static_cast<size_t>(std::min<uint64_t>(size, 1 << 30)));
        if (count < 0 && errno == EINTR) continue;
        if (count <= 0) {
            Fail(count == 0 ? ENOSPC : errno);
            break;
        }
        next += count;
        size -= static_cast<uint64_t>(count);
    }
    return error_.empty();
}

bool SafeFileWriter::Flush() {
    // fsync fails on pipes and many devices, so targets written directly are left out.
    if (error_.empty() && temporary_ != target_ && fsync(file_) != 0) Fail(errno);
    return error_.empty();
}

bool SafeFileWriter::Commit(const std::function<bool()>& mayReplace) {
    if (!error_.empty() || file_ < 0) return false;
    if (temporary_ == target_) {
        if (close(std::exchange(file_, -1)) != 0) Fail(errno);
        return error_.empty();
    }
    Flush();
    // The duplicate keeps the lock while `file_` is closed, so no other process takes the file for
    // abandoned before the rename. It is also the source for WriteOver.
    const int lock = fcntl(file_, F_DUPFD_CLOEXEC, 0);
    // Network drives may report a failed write only at closing, so this comes before the old file
    // is replaced.
    if (close(std::exchange(file_, -1)) != 0) Fail(errno);
    // Asked after the slow flush and right before the replacement, so the answer is as fresh as it
    // can be. A refusal ends in ECANCELED, and the target stays as it was.
    if (error_.empty() && mayReplace && !mayReplace()) Fail(ECANCELED);
    if (error_.empty() && (!isBeside_ || rename(temporary_.c_str(), target_.c_str()) != 0)) {
        // The rename can also be refused after the temporary file could be made, for example with
        // EBUSY for a file that is a mount point.
        !isBeside_ || MayBeWrittenOver(errno) ? WriteOver(lock) : Fail(errno);
    }
    if (lock >= 0) close(lock);
    if (error_.empty()) {
        // Without this the rename itself could be lost when the power fails.
        FlushFolderOf(target_);
    } else if (rescued_.empty()) {
        unlink(temporary_.c_str());
    }
    return error_.empty();
}

void RemoveAbandonedSave(const std::string& target) {
    RemoveAbandoned(UsualNameBeside(FollowLinks(target)));
}

std::string FindInterruptedSave(const std::string& givenTarget) {
    const std::string target = FollowLinks(givenTarget);
    std::vector<std::string> folders = CacheFolders();
    folders.push_back(Directory(target));
    for (const std::string& folder : folders) {
        const std::string copy = NameWhileSaved(target, folder);
        const int file = open(copy.c_str(), O_RDWR | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
        if (file < 0) continue;
        // EAGAIN and EACCES mean that another process is still saving. Any other failure of the
        // lock counts as abandoned, since the file system may have no locks.
        const bool isAbandoned = Lock(file) || (errno != EAGAIN && errno != EACCES);
        close(file);
        if (isAbandoned) return copy;
    }
    return {};
}

std::string KeepInterruptedSave(const std::string& copy, const std::string& target) {
    const std::string kept = FreeName(target, Directory(copy), "not saved");
    // After a failed rename the copy still has its old name, so that one is returned.
    return rename(copy.c_str(), kept.c_str()) == 0 ? kept : copy;
}

bool WriteFileSafely(const std::string& path, std::string_view data, std::string* error) {
    SafeFileWriter writer(path);
    // When Write fails, Commit is not called, and the writer's destructor removes the temporary
    // file.
    const bool done = writer.Write(data.data(), data.size()) && writer.Commit();
    if (error) *error = writer.Error();
    return done;
}

}  // namespace base
