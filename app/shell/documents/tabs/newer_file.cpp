#include "app/shell/documents/tabs/newer_file.h"

#include <atomic>
#include <memory>
#include <string>
#include <utility>

#include "app/shell/documents/tabs/tabs.h"
#include "app/shell/documents/tabs/working_document.h"
#include "app/shell/feature_hooks.h"
#include "app/shell/services/tools.h"
#include "app/shell/state.h"
#include "platform/base/file_version.h"
#include "platform/base/loose_threads.h"
#include "platform/ui/menu.h"

namespace rireriredor {
namespace {

constexpr DWORD kMilliseconds = 1000;  // between two looks at the file, and until it counts as left alone

// A look at the file on a thread of its own, since its disk may be slow or never answer.
struct Look {
    Look(uint64_t serial, std::string file, const base::FileVersion& version)
        : document(serial), path(std::move(file)), asked(version.stamp), known(version) {}
    void Run() {
        stamp = base::StampOfFile(path);
        isNewer = stamp != known.stamp && base::FileExists(path) && !base::IsStillThere(path, known);
        isOver = true;
    }

    const uint64_t document;  // see DocumentSerial
    const std::string path;
    const base::FileStamp asked;
    base::FileVersion known;
    base::FileStamp stamp;  // that was found
    bool isNewer = false;
    std::atomic<bool> isOver = false;
};
std::shared_ptr<Look> look;  // the present one; one that is stuck is forgotten when another tab comes
DWORD lookedAt = 0;

// The newer file that the last look found.
struct Seen {
    uint64_t document = 0;
    base::FileStamp stamp;
    bool isRefused = false;  // it could not be read, or was not whole
};
Seen seen;

// Whether the user is doing nothing that a newer document would disturb: nothing that is open or being drawn loses its
// own.
bool IsAtRest() {
    const ApplicationState& app = App();
    return IsWindowEnabled(app.window.main) && !GetCapture() && !IsMenuOpen() && !app.openEditScopes && !IsTyping() &&
           !tools::HasClosedOutline();
}

void Heed(const Look& last) {
    FileOnDisk& file = FileOf();
    if (last.document != DocumentSerial() || last.asked != file.version.stamp) return;  // saved or switched since
    if (!last.isNewer) {
        file.version = last.known;
        return;
    }
    const bool isLeftAlone = seen.document == last.document && seen.stamp == last.stamp;
    if (!isLeftAlone) seen = {last.document, last.stamp, false};
    if (!isLeftAlone || seen.isRefused || !IsAtRest()) return;
    seen.isRefused = !ReopenActive(ActivePath(), file.password, Accept::OnlyWhole);
}

}  // namespace

bool IsActiveFileNewer() {
    return HasDocument() && LookAtFile(App().document.working).found == Found::Other;
}

void ReadNewerFile() {
    if (!HasDocument() || IsDocumentDirty()) return;
    if (look && look->isOver) Heed(*std::exchange(look, nullptr));
    const bool isLooking = look && look->document == DocumentSerial();
    if (isLooking || !HasDocument() || GetTickCount() - lookedAt < kMilliseconds) return;
    lookedAt = GetTickCount();
    look = std::make_shared<Look>(DocumentSerial(), FileOf().path, KnownVersion(App().document.working));
    base::RunLoose([now = look] { now->Run(); });
}

}  // namespace rireriredor
