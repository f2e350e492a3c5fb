#include "app/shell/documents/tabs/file_on_disk.h"

#include <algorithm>
#include <filesystem>
#include <memory>
#include <vector>

#include "app/shell/dialogs/progress.h"
#include "app/shell/documents/tabs/working_document.h"
#include "app/shell/paths.h"
#include "app/shell/state.h"
#include "engine/api/imports.h"
#include "engine/api/signatures.h"
#include "platform/base/files.h"
#include "platform/base/text.h"

namespace rireriredor {
namespace {

namespace fs = std::filesystem;

// A file that was renamed or moved keeps all that a stamp has. It is looked for in its folder, in those beside the file
// and in the one above.
std::string NewNameOf(const std::string& path, const base::FileStamp& stamp) {
    int left = 20'000;  // names
    std::vector<fs::path> folders;
    const auto findIn = [&](const fs::path& folder, bool listsFolders) {
        std::error_code error, ignored;
        for (fs::directory_iterator entry(folder, error), end; !error && entry != end && left-- > 0;
             entry.increment(error)) {
            if (base::StampOfFile(entry->path().string()) == stamp) return entry->path().string();
            if (listsFolders && entry->is_directory(ignored) && !entry->is_symlink(ignored))
                folders.push_back(entry->path());
        }
        return std::string();
    };
    if (stamp == base::FileStamp()) return {};
    const fs::path own = base::Directory(path);
    std::string found = findIn(own, true);
    if (found.empty() && own.has_parent_path()) found = findIn(own.parent_path(), false);
    for (size_t i = 0; i < folders.size() && found.empty(); ++i) found = findIn(folders[i], false);
    return found;
}

// What the thread that looks at a file owns.
struct Look {
    void Run() {
        now.stamp = base::StampOfFile(path);
        isReadOnly = base::IsReadOnly(path);
        if (!base::FileExists(path)) {
            movedTo = NewNameOf(path, known.stamp);
            found = Found::Nothing;
        } else {
            found = base::IsStillThere(path, known) ? Found::Same : Found::Other;
        }
    }

    const std::string path;
    base::FileVersion known;
    base::FileVersion now{};
    bool isReadOnly = false;
    std::string movedTo{};
    Found found = Found::GivenUp;
};

std::u16string NameOf(const std::string& path) {
    return FileNameOfPath(base::DecodeUtf8(path));
}

// Nothing when the file can't be read, or the user does not wait for it (`isOver`).
std::optional<int32_t> CountHolding(const std::string& path, const std::string& password, bool& isOver) {
    struct Judged {
        std::optional<std::vector<tavro::SignatureCheckResult>> signatures;
    };
    const auto judged = std::make_shared<Judged>();
    const auto judge = [=](Progress&) {
        judged->signatures =
            tavro::pdfVerifySignatures(base::DecodePath(path).c_str(), password.c_str(), tavro::CheckDepth::Signatures);
    };
    isOver = RunOrLeave(u"RirerIredor", u"Checking the signatures of " + NameOf(path) + u"...", judge,
                        Appears::WhenItTakesLong);
    if (!isOver || !judged->signatures) return std::nullopt;
    return static_cast<int32_t>(std::ranges::count_if(*judged->signatures, [](const auto& signature) {
        return signature.hasValue && signature.verdict != tavro::Verdict::Invalid;
    }));
}

// False when the user does not wait for it.
bool Judge(WorkingDocument& record) {
    FileOnDisk& file = record.file;
    if (!file.signatures || file.holding) return true;
    const Found found = LookAtFile(record).found;
    if (found != Found::Same) return found != Found::GivenUp;
    bool isOver = true;
    file.holding = CountHolding(file.path, file.password, isOver);
    return isOver;
}

}  // namespace

FileOnDisk& FileOf(int32_t tab) {
    return tab < 0 ? App().document.working.file : TabAt(tab).working.file;
}

const base::FileVersion& KnownVersion(WorkingDocument& record) {
    base::FileVersion& version = record.file.version;
    // A large file has its digest when it was read to its end. A later one's comes with its save, if at all.
    uint64_t digest = 0;
    if (!record.file.isWritten && !version.digest && tavro::pdfImportDigest(record.document, &digest))
        version.digest = digest;
    return version;
}

LookAtFile::LookAtFile(WorkingDocument& record) {
    const auto look = std::make_shared<Look>(record.file.path, KnownVersion(record));
    if (!RunOrLeave(
            u"RirerIredor", u"Looking at " + NameOf(record.file.path) + u"...", [look](Progress&) { look->Run(); },
            Appears::WhenItTakesLong))
        return;
    found = look->found;
    now = look->now;
    isReadOnly = look->isReadOnly;
    movedTo = look->movedTo;
    if (found == Found::Same) record.file.version = look->known;
}

bool IsFileUnchanged(WorkingDocument& record) {
    return LookAtFile(record).found == Found::Same;
}

int32_t HoldingSignatures(WorkingDocument& record) {
    Judge(record);
    return record.file.holding.value_or(record.file.signatures);
}

bool JudgeSignatures(int32_t tab) {
    return Judge(tab < 0 ? App().document.working : TabAt(tab).working);
}

int32_t HoldingSignatures(int32_t tab) {
    return HoldingSignatures(tab < 0 ? App().document.working : TabAt(tab).working);
}

std::optional<int32_t> HoldingSignaturesAt(const std::u16string& path, const std::string& password) {
    bool isOver = true;
    const std::optional<int32_t> holding = CountHolding(base::EncodeUtf8(path), password, isOver);
    return isOver ? std::optional(holding.value_or(0)) : std::nullopt;
}

}  // namespace rireriredor
