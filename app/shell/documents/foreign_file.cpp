/*
 * Reads files and waits for disks on a thread that the user can leave behind. Such a thread may
 * still run after the call has returned, so the work holds its own copy of the path and shares
 * ownership of its result. The caller looks at that result only when RunOrLeave says that the work
 * has ended.
 */
#include "app/shell/documents/foreign_file.h"

#include <sys/stat.h>

#include <cerrno>
#include <chrono>
#include <memory>
#include <thread>

#include "app/shell/dialogs/progress.h"
#include "app/shell/documents/tabs/working_document.h"
#include "app/shell/paths.h"
#include "app/shell/shown_names.h"
#include "platform/base/disk_answer.h"
#include "platform/base/files.h"
#include "platform/base/text.h"

namespace rireriredor {
namespace {

struct Reading {
    std::optional<std::string> bytes;
    std::u16string problem;
};

void Read(const std::string& path, uint64_t largest, Reading& reading) {
    struct stat status {};
    if (const OpenResult found = LookForFile(path); found != OpenResult::Opened) {
        reading.problem = WhyNotOpened(found);
    } else if (stat(path.c_str(), &status) != 0 || !S_ISREG(status.st_mode)) {
        // Folders and pipes are turned away before the read, since a pipe may never come to an
        // end.
        reading.problem = u"It is no ordinary file.";
    } else if (static_cast<uint64_t>(status.st_size) > largest) {
        // The size is checked first, so that a file above the limit is never loaded.
        reading.problem = u"It is too large.";
    } else {
        reading.bytes = base::ReadWholeFile(path);
        if (!reading.bytes) reading.problem = u"It could not be read to its end.";
    }
}

}  // namespace

std::optional<std::string> ReadForeignFile(const std::u16string& path, std::u16string& problem, uint64_t largest) {
    const auto reading = std::make_shared<Reading>();
    const auto work = [reading, largest, file = base::EncodeUtf8(path)](Progress&) { Read(file, largest, *reading); };
    const bool isRead = RunOrLeave(u"Read", u"Reading " + ShownName(path) + u"...", work, Appears::WhenItTakesLong);
    // When the user has left, the thread may still be writing to the result, so neither field of
    // it is touched.
    problem = isRead ? reading->problem : u"";
    return isRead ? std::move(reading->bytes) : std::nullopt;
}

bool WaitForDisk(const std::u16string& path) {
    const auto wait = [name = base::EncodeUtf8(path)](Progress& progress) {
        // Only a timeout is asked about again. Any other answer ends the wait, even an error.
        // Looking at Cancelled lets a thread that was left behind end as well.
        constexpr std::chrono::milliseconds kPause{50};
        while (base::AskDisk(name).error == ETIMEDOUT && !progress.Cancelled()) std::this_thread::sleep_for(kPause);
    };
    return RunOrLeave(u"Waiting", u"Waiting for the disk of " + ShownName(path) + u"...", wait,
                      Appears::WhenItTakesLong);
}

bool CanReadForeignFile(const std::u16string& path, std::u16string& problem) {
    return ReadForeignFile(path, problem).has_value();
}

}  // namespace rireriredor
