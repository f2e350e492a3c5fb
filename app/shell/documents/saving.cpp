/*
 * Writes documents to their own file, to another name or into memory, and reloads them. Serialize
 * has the engine hand over a document in pieces, and SafeSave brings pieces into the target file,
 * whether they come from Serialize or from a plain copy of the file on disk. After the active
 * document is saved, its tab is reopened from the new file, so that both hold the same. Typing is
 * committed before the active document is written, and a refused value stops the save.
 */
#include "app/shell/documents/saving.h"

#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <memory>
#include <utility>

#include "app/shell/attachments.h"
#include "app/shell/dialogs/messages.h"
#include "app/shell/dialogs/pickers.h"
#include "app/shell/documents/binding.h"
#include "app/shell/documents/safe_save.h"
#include "app/shell/documents/tabs.h"
#include "app/shell/feature_hooks.h"
#include "app/shell/paths.h"
#include "app/shell/state.h"
#include "app/shell/window/title.h"
#include "app/shell/window/wait_cursor.h"
#include "engine/api/imports.h"
#include "engine/api/pages.h"
#include "engine/api/save.h"
#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/ui/dialogs.h"

namespace rireriredor {
namespace {

using tavro::Handle;

// This hook and the two below may be unset, so each is tested before it is called; calling an
// empty std::function throws.
PreSaveHook preSaveHook;
std::function<bool()> isProtectionPending;
ProtectedWriter writeProtected;

// Imports what was left in the file while the document was only read.
void Complete(Handle document) {
    if (tavro::pdfHasOpenPage(document)) tavro::pdfCloseOpenPage(document);
    // The flag is cleared as it is read, so the catalog is imported once, however often the
    // document is completed.
    if (std::exchange(FindDocumentFacts(document)->catalogPending, false)) tavro::pdfImportCatalog(document);
}

enum class Passwords { Keep, Drop };

bool Serialize(Handle document, Passwords passwords, std::span<const int32_t> pages, const PieceWriter& write,
               std::u16string* error) {
    // An empty span gives a page count of zero; saves of the whole document pass it that way.
    const tavro::TSaveOptions options{.pages = pages.data(),
                                      .pageCount = static_cast<int32_t>(pages.size()),
                                      .keepProtection = passwords == Passwords::Keep};
    const auto take = [](void* writer, const void* bytes, uint64_t length) -> int32_t {
        return (*static_cast<const PieceWriter*>(writer))({static_cast<const char*>(bytes), length});
    };
    if (tavro::pdfSaveCopyTo(document, take, const_cast<PieceWriter*>(&write), &options)) return true;
    // The caller may leave out the error, and then gets just the result.
    if (!error) return false;
    *error = options.keepProtection && FindDocumentFacts(document)->encrypted
                 ? u"The document could not be written with its own encryption."
                 : u"The document could not be serialised.";
    // The engine's own reason goes on a line below the general sentence.
    if (const std::u16string reason = EngineLastMessage(document); !reason.empty()) *error += u"\n" + reason;
    return false;
}

bool WriteDocument(Handle document, const std::u16string& target, std::u16string* error,
                   std::span<const int32_t> pages = {}) {
    return SafeSave([&](const PieceWriter& write) { return Serialize(document, Passwords::Keep, pages, write, error); },
                    target, error);
}

bool WriteActiveDocument(const std::u16string& target, std::u16string& error, std::string& password) {
    const Handle document = ActiveDocument();
    // Asked before the document is completed or anything is written. The hook may give its own
    // reason in the error; the sentence below fills in when it gave none.
    if (preSaveHook && !preSaveHook(document, target, error)) {
        if (error.empty()) error = u"The save was stopped at your request.";
        return false;
    }
    const WaitCursor wait;
    Complete(document);
    // The protected way needs both hooks and a change of protection that is waiting; otherwise the
    // document is written with the protection it has.
    if (!isProtectionPending || !writeProtected || !isProtectionPending()) {
        return WriteDocument(document, target, &error);
    }
    // This way does not pass through WriteDocument, so the injected failure is asked for here. The
    // writer may change the password, which the caller then uses to open the new file.
    if (!IsSaveFailureInjected(&error) && writeProtected(document, target, error, password)) return true;
    if (error.empty()) error = u"The document could not be secured on save.";
    return false;
}

bool MayLosePages(const std::u16string& caption) {
    const int32_t missing = FindDocumentFacts(ActiveDocument())->missingPages;
    if (!missing) return true;
    const std::u16string pages = missing == 1 ? u"One page" : base::DecodeUtf8(base::FormatInt(missing) + " pages");
    // Enter declines, so that pages are not lost by a hasty key.
    return Confirm(pages + u" of " + ActiveFileName() +
                       u" could not be read and will NOT be in the saved file.\n\nContinue and save?",
                   caption, Tone::Warning, Enter::Declines);
}

// The new file replaces the old one under this name alone.
bool MayPartFromOtherNames(const std::u16string& path, const std::u16string& caption) {
    std::error_code isNew;
    const uintmax_t names = std::filesystem::hard_link_count(base::EncodeUtf8(path), isNew);
    // An error here mostly means that there is no file yet, so no other name either. The count
    // includes this name: 2 means that there is one more.
    if (isNew || names < 2) return true;
    return Confirm(u"The file " + FileNameOfPath(path) +
                       u" has another name on its disk (a hard link). Under that name it will stay as it is "
                       u"now.\n\nContinue and save?",
                   caption, Tone::Information);
}

// The file holds what the tab shows. When it cannot be opened, the tab goes on with the document that it has.
bool ShowSavedFile(const std::u16string& path, const std::string& password, const std::u16string& caption) {
    if (!ReopenActive(path, password)) {
        ReportError(u"The document was saved, but the saved file could not be opened again:\n" + path, caption);
        // False although the file was written: success here means saved and shown again.
        return false;
    }
    AddRecentFile(path);
    SaveActiveDocState();
    TellWhereExtractionIs(path);
    return true;
}

bool SaveActiveDocumentTo(const std::u16string& path, const std::u16string& caption) {
    // Both questions come before anything is written, so declining leaves file and document as
    // they were.
    if (!MayLosePages(caption) || !MayPartFromOtherNames(path, caption)) return false;
    std::u16string error;
    // A copy that starts as the present password. It opens the saved file below, with whatever the
    // protected writer has made of it.
    std::string password = FindDocumentFacts(ActiveDocument())->password;
    if (WriteActiveDocument(path, error, password)) return ShowSavedFile(path, password, caption);
    // Trying again helps only while the engine still has the file that it reads from; without it,
    // exporting the comments is what is left.
    const char16_t* advice =
        tavro::pdfHasLostItsFile(ActiveDocument())
            ? u"The reader needs that file to save this document, under any name. You can still save your comments: "
              u"choose Export on the Comment tab."
            : u"The file on disk was not changed. Your changes are still in the reader; try again or use Save As.";
    ReportError(caption + u" failed.\n\n" + error + u"\n\n" + advice, caption);
    return false;
}

bool ReadInPieces(const std::u16string& path, const PieceWriter& write, std::u16string& error) {
    // The "e" closes the file in programs that are started meanwhile. When opening fails the
    // pointer is null, the loop does not run and the error is set below.
    const std::unique_ptr<FILE, int (*)(FILE*)> file(std::fopen(base::EncodeUtf8(path).c_str(), "rbe"), std::fclose);
    std::string piece(size_t{1} << 20, 0);
    while (file && !std::ferror(file.get())) {
        // The end shows only after a read that came up short, so it is tested on the next round. A
        // file of 2.5 MiB gives pieces of 1, 1 and 0.5 MiB and then returns true; one of exactly 2
        // MiB gives an empty third piece first. A read error ends the loop instead, and the copy
        // fails.
        if (std::feof(file.get())) return true;
        if (!write({piece.data(), std::fread(piece.data(), 1, piece.size(), file.get())})) return false;
    }
    error = base::DecodeUtf8(base::SystemErrorText(errno));
    return false;
}

// Copies the file byte for byte, so that its signatures stay valid.
bool CopyActiveFileTo(const std::u16string& path) {
    if (!MayPartFromOtherNames(path, u"Save As")) return false;
    const WaitCursor wait;
    std::u16string error;
    if (SafeSave([&](const PieceWriter& write) { return ReadInPieces(ActivePath(), write, error); }, path, &error)) {
        // The copy has the same bytes, so the password of the present file opens it too.
        return ShowSavedFile(path, FindDocumentFacts(ActiveDocument())->password, u"Save As");
    }
    Warn(u"The document could not be saved to that location.\n" + error, u"Save As");
    return false;
}

}  // namespace

bool SaveDocument() {
    // A document without changes counts as saved, and its file is not touched.
    return CommitTyping() && HasDocument() && (!IsDocumentDirty() || SaveActiveDocumentTo(ActivePath(), u"Save"));
}

bool SaveDocumentAs(const std::u16string& givenPath) {
    if (!HasDocument() || givenPath.empty() || !CommitTyping()) return false;
    // Made absolute first, since it is compared with the paths of the tabs and may become the path
    // of this one.
    const std::u16string path = AbsolutePath(givenPath);
    // When another program has changed or removed the file, only the reader still has what it shows.
    const bool isOnDisk = !IsDocumentDirty() && IsActiveFileUnchanged();
    // Saving under its own name is a plain save, or nothing at all when the file already holds
    // what is shown.
    if (SameFile(path, ActivePath())) return isOnDisk || SaveActiveDocumentTo(ActivePath(), u"Save");
    // The active tab's own path was dealt with above, so a match here is another tab, whose file
    // would be replaced beneath it.
    for (const TabInfo& tab : Tabs()) {
        if (!SameFile(tab.path, path)) continue;
        Warn(u"That file is open in another tab. Close it first.", u"Save As");
        return false;
    }
    // An unchanged file is copied as it is; in any other case the document is written anew from
    // the reader.
    return isOnDisk ? CopyActiveFileTo(path) : SaveActiveDocumentTo(path, u"Save As");
}

bool SaveAsDialog() {
    if (!HasDocument() || !CommitTyping()) return false;
    const std::optional<std::u16string> path = ChooseSaveFile({.path = ActivePath()});
    return path && SaveDocumentAs(*path);
}

bool RevertDocument() {
    if (!HasDocument() || !CommitTyping()) return false;
    const std::u16string path = ActivePath();
    const std::u16string question = u"Discard the changes to " + FileNameOfPath(path) + u" and reload it from disk?";
    // Without changes there is nothing to lose, and the file is reloaded without a question.
    if (IsDocumentDirty() && !Ask(question, u"Revert", Tone::Question, Enter::Declines)) {
        return false;
    }
    if (ReopenActive(path, FindDocumentFacts(ActiveDocument())->password)) return true;
    Warn(u"Could not open\n" + path + u"\n\nYour changes are still in the reader.", u"Revert");
    return false;
}

bool IsActiveFileUnchanged() {
    return IsFileUnchanged(App().document.working);
}

void MarkDocumentDirty() {
    if (!HasDocument()) return;
    App().document.dirty = true;
    UpdateTitle();
    InvalidateWindow();
}

Handle CompleteDocument(int32_t tab, std::u16string* error) {
    const bool isTab = tab >= 0 && tab < TabCount();
    // Typing can be under way in the active tab alone, so the others are completed without
    // committing.
    if (isTab && (tab != ActiveTab() || CommitTyping())) {
        const Handle document = TabAt(tab).working.document;
        Complete(document);
        return document;
    }
    if (error) *error = isTab ? u"The value of a form field was refused." : u"No document.";
    return nullptr;
}

std::optional<std::string> TabBytes(int32_t tab, std::u16string* error, std::span<const int32_t> pages) {
    const Handle document = CompleteDocument(tab, error);
    std::string bytes;
    // The comma makes the lambda return true after appending, so the engine goes on to the end.
    const auto append = [&](std::string_view piece) { return bytes.append(piece), true; };
    // Bytes in memory come without the document's protection, unlike WriteTabCopy, which keeps it.
    // After a failure the pieces so far are dropped, and the caller gets nothing.
    if (!document || !Serialize(document, Passwords::Drop, pages, append, error)) return {};
    return bytes;
}

bool WriteTabCopy(int32_t tab, const std::u16string& target, std::u16string* error, std::span<const int32_t> pages) {
    const Handle document = CompleteDocument(tab, error);
    return document && WriteDocument(document, target, error, pages);
}

bool SaveTabCopyTo(int32_t tab, const std::u16string& target) {
    // For tabs in the background that have changes; the active tab is refused, so no typing has to
    // be committed.
    if (tab < 0 || tab >= TabCount() || tab == ActiveTab() || !TabAt(tab).dirty) return false;
    const DocumentFacts* facts = FindDocumentFacts(TabAt(tab).working.document);
    // A signed file is left out because writing it anew would not keep the bytes that its
    // signature covers.
    return !facts->encrypted && !facts->signedFile && WriteTabCopy(tab, target);
}

void SetPreSaveHook(PreSaveHook hook) {
    preSaveHook = std::move(hook);
}

void SetProtectedSaveHooks(std::function<bool()> pending, ProtectedWriter write) {
    isProtectionPending = std::move(pending);
    writeProtected = std::move(write);
}

}  // namespace rireriredor
