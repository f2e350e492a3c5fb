#include "app/shell/documents/foreign_file.h"

#include <sys/stat.h>

#include <memory>

#include "app/shell/dialogs/progress.h"
#include "app/shell/documents/tabs/working_document.h"
#include "app/shell/paths.h"
#include "app/shell/shown_names.h"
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
        reading.problem = u"It is no ordinary file.";
    } else if (static_cast<uint64_t>(status.st_size) > largest) {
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
    problem = isRead ? reading->problem : u"";
    return isRead ? std::move(reading->bytes) : std::nullopt;
}

bool CanReadForeignFile(const std::u16string& path, std::u16string& problem) {
    return ReadForeignFile(path, problem).has_value();
}

}  // namespace rireriredor
