/*
 * Tells whether a document's file is still the one that was last read or written here, and how
 * many of its signatures hold. Slow work runs behind RunOrLeave on shared state, and its results
 * reach the document's record only when the wait was not left. Judging goes in steps: read the
 * file to its end, compare it with the known version, then count, and keep the count in the
 * record. HeedEndOfReading gets the same late facts by looking now and then, without waiting.
 */
#include "app/shell/documents/tabs/file_on_disk.h"

#include <algorithm>
#include <atomic>
#include <filesystem>
#include <memory>
#include <utility>
#include <vector>

#include "app/shell/dialogs/progress.h"
#include "app/shell/documents/tabs/document_facts.h"
#include "app/shell/documents/tabs/tabs.h"
#include "app/shell/documents/tabs/working_document.h"
#include "app/shell/feature_hooks.h"
#include "app/shell/paths.h"
#include "app/shell/state.h"
#include "engine/api/imports.h"
#include "engine/api/signatures.h"
#include "platform/base/files.h"
#include "platform/base/loose_threads.h"
#include "platform/base/text.h"

namespace rireriredor {
namespace {

namespace fs = std::filesystem;

// A file that was renamed or moved keeps all that a stamp has. It is looked for in its folder, in those beside the file
// and in the one above.
std::string NewNameOf(const std::string& path, const base::FileStamp& stamp) {
    // One budget for all folders together: if the file's own folder has 5,000 names, 15,000 are
    // left for the others.
    int left = 20'000;  // names
    std::vector<fs::path> folders;
    // Only the first call collects folders, so the search goes one level down and no further.
    // Links to folders are left out. A failure to tell whether an entry is a folder goes to
    // `ignored`, since one in `error` would end the walk.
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
    // An empty stamp would match the first entry whose stamp is empty, too.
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
        now = base::VersionOfFile(path);
        isReadOnly = base::IsReadOnly(path);
        if (!base::FileExists(path)) {
            // A lost disk is told apart from a lost file, and the search for a new name is made
            // only for the latter.
            hasLostItsDisk = base::HasLostItsDisk(path, known);
            if (!hasLostItsDisk) movedTo = NewNameOf(path, known.stamp);
            found = Found::Nothing;
        } else {
            found = base::IsStillThere(path, known) ? Found::Same : Found::Other;
        }
    }

    // make_shared fills this and `known` by their position, so the two have to stay first and in
    // this order.
    const std::string path;
    base::FileVersion known;
    base::FileVersion now{};
    bool hasLostItsDisk = false, isReadOnly = false;
    std::string movedTo{};
    Found found = Found::GivenUp;
};

std::u16string NameOf(const std::string& path) {
    return FileNameOfPath(base::DecodeUtf8(path));
}

// How many signatures of a file hold. Nothing when it can't be read, or the user does not wait for it (`isOver`).
std::optional<int32_t> CountHolding(const std::string& path, const std::string& password, bool& isOver) {
    struct Judged {
        std::optional<std::vector<tavro::SignatureCheckResult>> signatures;
    };
    // Shared, since the check may still write its result after the user has left.
    const auto judged = std::make_shared<Judged>();
    const auto judge = [=](Progress&) {
        judged->signatures =
            tavro::pdfVerifySignatures(base::DecodePath(path).c_str(), password.c_str(), tavro::CheckDepth::Signatures);
    };
    isOver = RunOrLeave(u"RirerIredor", u"Checking the signatures of " + NameOf(path) + u"...", judge,
                        Appears::WhenItTakesLong);
    if (!isOver || !judged->signatures) return std::nullopt;
    // A field without a value doesn't count, and a verdict counts unless it is Invalid: of one
    // valid, one invalid and one unsigned field, 1 holds.
    return static_cast<int32_t>(std::ranges::count_if(*judged->signatures, [](const auto& signature) {
        return signature.hasValue && signature.verdict != tavro::Verdict::Invalid;
    }));
}

// What is known of the signatures once the file was read to its end.
struct LateFind {
    explicit LateFind(uint64_t serial) : document(serial) {}
    void Look(tavro::Handle handle) {
        isRead = !tavro::pdfImportIsBeingRead(handle);
        if (isRead) signatures = tavro::pdfImportKnownSignatures(handle);
        if (isRead) isOnDisk = tavro::pdfImportIsOnDisk(handle) != 0;
        // Set last: HeedEndOfReading reads the other fields from another thread once it sees this.
        // It is set even when the file is still being read, so that a later look can follow.
        isOver = true;
    }

    const uint64_t document;  // see DocumentSerial
    tavro::TImportSignatures signatures;
    bool isRead = false, isOnDisk = true;
    std::atomic<bool> isOver = false;
};

void Heed(const LateFind& find, WorkingDocument& record) {
    FileOnDisk& file = record.file;
    file.isReadToEnd = true;
    if (DocumentFacts* facts = FindDocumentFacts(record.document)) facts->isReadFromDisk = find.isOnDisk;
    const bool isKnown =
        file.hasSignatureFields == find.signatures.hasField && file.signatures == find.signatures.count;
    // After a save the record describes the saved file, while these signatures are those of the
    // file that was opened.
    if (isKnown || file.isWritten) return;
    file.hasSignatureFields = find.signatures.hasField;
    file.signatures = find.signatures.count;
    if (&record != &App().document.working) return;
    features::OnDocChanged();
    InvalidateWindow();
}

// False when the user does not wait for it.
bool Judge(WorkingDocument& record) {
    if (!ReadToEnd(record)) return false;
    FileOnDisk& file = record.file;
    if (!file.signatures || file.holding) return true;
    const Found found = LookAtFile(record).found;
    // A file that was replaced or is gone leaves `holding` empty, so HoldingSignatures counts all
    // signatures as holding. Only a wait that was left is a failure.
    if (found != Found::Same) return found != Found::GivenUp;
    bool isOver = true;
    // When the file can't be read this stays empty, and the next call tries again.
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
    // After a save the engine's digest would still be that of the file that was opened, and would
    // not fit the new version.
    if (!record.file.isWritten && !version.digest && tavro::pdfImportDigest(record.document, &digest))
        version.digest = digest;
    return version;
}

bool ReadToEnd(WorkingDocument& record) {
    if (record.file.isReadToEnd) return true;
    const auto find = std::make_shared<LateFind>(record.serial);
    const auto read = [find, document = record.document](Progress&) {
        tavro::pdfImportFinishReading(document);
        find->Look(document);
    };
    if (!RunOrLeave(u"RirerIredor", u"Reading " + NameOf(record.file.path) + u"...", read, Appears::WhenItTakesLong))
        return false;
    // Changes the record and may redraw the window, so it is done here after the wait, not in the
    // work.
    Heed(*find, record);
    return true;
}

void HeedEndOfReading() {
    constexpr DWORD kMilliseconds = 300;  // between two looks
    static std::shared_ptr<LateFind> find;
    static DWORD lookedAt = 0;
    const uint64_t document = HasDocument() ? DocumentSerial() : 0;
    if (find && find->document != document) find.reset();  // one whose disk does not answer, too
    if (!document || FileOf().isReadToEnd) return;
    // Takes the finished look away before using it. If the file was not read to its end by then,
    // the code goes on below and may start another.
    if (find && find->isOver) {
        const std::shared_ptr<LateFind> last = std::exchange(find, nullptr);
        if (last->isRead) return Heed(*last, App().document.working);
    }
    // The unsigned difference stays right when the tick count wraps: from 4294967196 to 100 it is
    // 200, still too early for another look.
    if (find || GetTickCount() - lookedAt < kMilliseconds) return;
    lookedAt = GetTickCount();
    find = std::make_shared<LateFind>(document);
    // The thread shares ownership of the look, so one that is stuck can be forgotten above without
    // being freed under it.
    base::RunLoose([now = find, handle = ActiveDocument()] { now->Look(handle); });
}

LookAtFile::LookAtFile(WorkingDocument& record) {
    const auto look = std::make_shared<Look>(record.file.path, KnownVersion(record));
    if (!RunOrLeave(
            u"RirerIredor", u"Looking at " + NameOf(record.file.path) + u"...", [look](Progress&) { look->Run(); },
            Appears::WhenItTakesLong))
        return;
    found = look->found;
    now = look->now;
    hasLostItsDisk = look->hasLostItsDisk;
    isReadOnly = look->isReadOnly;
    movedTo = look->movedTo;
    // Only a file with the same content hands its version back. After Other the record goes on
    // comparing with what was read or written here last.
    if (found == Found::Same) record.file.version = look->known;
}

// A wait that was left counts as changed, too.
bool IsFileUnchanged(WorkingDocument& record) {
    return LookAtFile(record).found == Found::Same;
}

// The result of Judge is not needed: with 3 signatures of which 2 were found to hold this gives 2,
// and without a count it gives 3.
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
    // There is no record with a number of signatures to fall back on here, so an unreadable file
    // gives 0, and only a wait that was left gives nothing.
    return isOver ? std::optional(holding.value_or(0)) : std::nullopt;
}

}  // namespace rireriredor
