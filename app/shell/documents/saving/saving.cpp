#include "app/shell/documents/saving/saving.h"

#include <cerrno>
#include <cstdio>
#include <memory>
#include <utility>
#include <vector>

#include "app/shell/attachments.h"
#include "app/shell/dialogs/dialog.h"
#include "app/shell/dialogs/messages.h"
#include "app/shell/dialogs/pickers.h"
#include "app/shell/dialogs/progress.h"
#include "app/shell/documents/printing/printing.h"
#include "app/shell/documents/saving/agreed_replacement.h"
#include "app/shell/documents/saving/safe_save.h"
#include "app/shell/documents/tabs/binding.h"
#include "app/shell/documents/tabs/busy.h"
#include "app/shell/documents/tabs/document_facts.h"
#include "app/shell/documents/tabs/held_work.h"
#include "app/shell/documents/tabs/newer_file.h"
#include "app/shell/documents/tabs/tabs.h"
#include "app/shell/documents/tabs/working_document.h"
#include "app/shell/feature_hooks.h"
#include "app/shell/navigation/navigation.h"
#include "app/shell/paths.h"
#include "app/shell/services/protect.h"
#include "app/shell/services/tools.h"
#include "app/shell/shown_names.h"
#include "app/shell/state.h"
#include "app/shell/window/notices.h"
#include "app/shell/window/title.h"
#include "app/shell/window/wait_cursor.h"
#include "engine/api/documents.h"
#include "engine/api/imports.h"
#include "engine/api/listings.h"
#include "engine/api/pages.h"
#include "engine/api/save.h"
#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/ui/dialogs.h"
#include "platform/ui/window.h"

namespace rireriredor {
namespace {

using tavro::Handle;

// Imports what was left in the file while the document was only read. On any thread: a page that takes long to draw has
// the document for as long.
void Complete(Handle document, DocumentFacts& facts) {
    if (tavro::pdfHasOpenPage(document)) tavro::pdfCloseOpenPage(document);
    if (!facts.catalogPending) return;
    tavro::pdfImportCatalog(document);
    facts.catalogPending = false;  // not before: a save that can't create its file never comes here
}

TabRecord* TabOf(Handle document) {
    for (int32_t tab = 0; tab < TabCount(); ++tab) {
        if (TabAt(tab).working.document == document) return &TabAt(tab);
    }
    return nullptr;
}

bool IsEdited(Handle document) {
    const TabRecord* tab = TabOf(document);
    return tab && tab->edited;
}

// Options for pages that leave their document.
tavro::TSaveOptions OptionsFor(std::span<const int32_t> pages, bool keepsPasswords) {
    return {.pages = pages.data(),
            .pageCount = static_cast<int32_t>(pages.size()),
            .keepProtection = keepsPasswords,
            .layersAsShown = 1};
}

// Why the engine has written nothing.
std::u16string WithReason(Handle document, std::u16string error) {
    const std::u16string reason = EngineLastMessage(document);
    return reason.empty() ? error : error + u"\n" + reason;
}

int32_t TakeBytes(void* writer, const void* bytes, uint64_t length) {
    return (*static_cast<const PieceWriter*>(writer))({static_cast<const char*>(bytes), length});
}

// A complete document, on any thread.
bool Serialize(Handle document, const tavro::TSaveOptions& options, const PieceWriter& write, std::u16string* error) {
    if (tavro::pdfSaveCopyTo(document, TakeBytes, const_cast<PieceWriter*>(&write), &options)) return true;
    if (!error) return false;
    *error = WithReason(document, options.keepProtection && tavro::pdfImportIsEncrypted(document) > 0
                                      ? u"The document could not be written with its own encryption."
                                      : u"The document could not be written.");
    return false;
}

using Producer = std::function<bool(const PieceWriter& write)>;

std::u16string SavingText(const std::u16string& target) {
    return u"Saving " + ShownName(target) + u"...";
}

// Runs work that reads and writes the document as long as it likes, on another thread than that of the windows.
Written RunOnDocument(const std::u16string& title, const std::u16string& text,
                      const std::function<bool(Progress&)>& work) {
    const WaitCursor wait;
    const DocumentIsBusy busy;
    bool isDone = false;
    const bool goesOn = RunWithProgress(
        title, text, [&](Progress& progress) { isDone = work(progress); }, Appears::WhenItTakesLong);
    return isDone ? Written::Yes : goesOn ? Written::No : Written::Cancelled;
}

// The engine compares the whole document with its file, and keeps what it has found for the save that follows. The
// answer is there too when the user has given up meanwhile.
Written FindAnswer(const TabRecord& tab, bool isToBeSigned, tavro::UpdateAnswer& answer) {
    const tavro::TSaveOptions options{.keepProtection = 1};
    return RunOnDocument(u"Save", SavingText(tab.path), [&](Progress& progress) {
        answer = tavro::pdfCanUpdate(tab.working.document, &options, isToBeSigned);
        return !progress.Cancelled();
    });
}

// The engine compares with the file that was opened. Whoever wants to write an update asks here, and nobody else.
tavro::UpdateAnswer AnswerFor(const TabRecord& tab, bool isToBeSigned) {
    tavro::UpdateAnswer answer = tavro::UpdateAnswer::Impossible;
    if (tab.working.file.isOpenedFile) FindAnswer(tab, isToBeSigned, answer);
    return answer;
}

// Whether a save leaves the file as it is, so that its signatures stay valid. Of a file without any, or with broken
// ones, nothing is kept that was deleted.
bool KeepsFileAsItIs(Handle document) {
    TabRecord* tab = TabOf(document);
    return tab && HoldingSignatures(tab->working) && IsPossible(AnswerFor(*tab, false));
}

// `source` is about as large as what is written.
Written WriteInBackground(const std::u16string& target, const std::u16string& source, std::u16string* error,
                          const Producer& produce) {
    constexpr uint64_t kStep = 1 << 18;
    const std::u16string text = SavingText(target);
    const uint64_t expected = VersionNow(source).stamp.size;
    const Written written = SaveInBackground(target, [&](Progress& progress) {
        uint64_t done = 0, reported = 0;
        const auto produceAndReport = [&](const PieceWriter& write) {
            return produce([&](std::string_view piece) {
                done += piece.size();
                if (done - reported > kStep) {
                    reported = done;
                    progress.Report(text, static_cast<int64_t>(done), static_cast<int64_t>(std::max(done, expected)));
                }
                return !progress.Cancelled() && write(piece);
            });
        };
        return SafeSave(produceAndReport, target, error, &progress.CancelFlag());
    });
    if (written == Written::Cancelled && error) error->clear();
    return written;
}

Written WriteDocument(Handle document, const std::u16string& target, std::u16string* error,
                      Layers layers = Layers::AsSaved, WrittenHow* how = nullptr) {
    const bool isUpdate = KeepsFileAsItIs(document);
    if (how) *how = isUpdate ? WrittenHow::Updated : WrittenHow::Anew;
    if (isUpdate) {
        return WriteInBackground(target, ActivePath(), error, [&](const PieceWriter& write) {
            if (tavro::pdfHasOpenPage(document)) tavro::pdfCloseOpenPage(document);
            if (tavro::pdfSaveUpdateTo(document, TakeBytes, const_cast<PieceWriter*>(&write))) return true;
            if (error) *error = WithReason(document, u"The changes could not be written.");
            return false;
        });
    }
    DocumentFacts& facts = *FindDocumentFacts(document);
    const bool isEdited = IsEdited(document);
    return WriteInBackground(target, ActivePath(), error, [&](const PieceWriter& write) {
        Complete(document, facts);
        if (isEdited) tavro::pdfSetModifiedNow(document);
        return Serialize(document, {.keepProtection = 1, .layersAsShown = layers == Layers::AsShown}, write, error);
    });
}

// Completes the document for other writers than WriteDocument. False when the user gives up.
bool CompleteInBackground(Handle document, const std::u16string& target) {
    DocumentFacts& facts = *FindDocumentFacts(document);
    const bool isEdited = IsEdited(document);
    const auto complete = [&](Progress& progress) {
        Complete(document, facts);
        if (isEdited) tavro::pdfSetModifiedNow(document);
        return !progress.Cancelled();
    };
    return SaveInBackground(target, complete) == Written::Yes;
}

Written WriteActiveDocument(const std::u16string& target, std::u16string& error, std::string& password,
                            WrittenHow& how) {
    const Handle document = ActiveDocument();
    if (!protect::IsProtectionPending(ActiveTab()))
        return WriteDocument(document, target, &error, Layers::AsSaved, &how);
    if (IsSaveFailureInjected(&error)) return Written::No;
    if (!CompleteInBackground(document, target)) return Written::Cancelled;
    const Written written = protect::WriteProtected(document, target, error, password);
    if (error.empty()) error = u"The document could not be secured on save.";
    return written;
}

bool MayLosePages(const std::u16string& caption) {
    const int32_t missing = FileOf().missingPages;
    const std::vector<Handle>& incomplete = FindDocumentFacts(ActiveDocument())->pagesWithLosses;
    // A file that was saved since has them like that already.
    const int32_t lost = FileOf().isWritten ? 0 : static_cast<int32_t>(incomplete.size());
    if (!missing && !lost) return true;
    std::u16string text;
    if (missing) {
        const std::u16string pages = missing == 1 ? u"One page" : CountedPages(missing);
        text = pages + u" of " + ShownName(ActivePath()) + u" could not be read and will NOT be in the saved file.\n\n";
    }
    if (lost) {
        text +=
            CountedPages(lost) + u" of " + ShownName(ActivePath()) +
            u" lost their content with a part of that file, and will be blank or incomplete in the saved one, which "
            u"will look sound.\n\n";
    }
    return Confirm(text + u"Continue and save?", caption, Tone::Warning, Enter::Declines);
}

// The file holds what the tab shows. It is read anew when the document does not know all of it, or would go on from an
// older state.
enum class Reading { NotNeeded, Better, Needed };
bool FollowSavedFile(const std::u16string& path, const AgreedReplacement& replacement, WrittenHow how,
                     const std::string& password, Reading reading, const std::u16string& caption) {
    const bool isElsewhere = !SameName(path, ActivePath());
    if (isElsewhere) ShareExtractions(ActivePath(), path);
    GoOnAsSaved(path, replacement.Written().value_or(VersionNow(path)), how);
    AddRecentFile(path);
    RememberOpenedFile(path);
    SaveActiveDocState();
    TellNotice(u"Saved " + ShownName(path));  // who sees the title knows
    // The disk of the old file may be taken out now, and anybody may write over it; or the save has.
    const bool leavesDisk =
        (isElsewhere || replacement.IsWrittenOver()) && FindDocumentFacts(ActiveDocument())->isReadFromDisk;
    if (reading == Reading::NotNeeded && !leavesDisk) return true;
    if (ReopenActive(path, password, Accept::Unasked) || reading != Reading::Needed) return true;
    UpdateDirty();  // the next save would be without what was put into the file
    FileOf().password = password;
    FileOf().holding = FileOf().signatures = HoldingSignaturesAt(path, password).value_or(0);
    ReportError(u"The document was saved, but the saved file could not be opened again:\n" + ShownPath(path), caption);
    return false;
}

constexpr int kReplace = 100;

// Asks what becomes of a file that another program has written, whether or not the tab shows it.
void OfferToReplaceNewerFile(Dialog& dialog, const std::u16string& path) {
    const char16_t* since = SameName(path, ActivePath()) ? u"since it was opened here" : u"in this moment";
    dialog.Note(ShownName(path) + u" has been changed by another program " + since +
                u".\n\nReplace that version by yours? What the other program wrote will be lost. To keep both, save "
                u"yours under another name.");
    dialog.Buttons(u"Save As...");
    dialog.Answer(kReplace, u"Replace");
}

// `agreed` is what the user knows to be lost under that name. What the save costs the document is asked once for each.
enum class Costs { Asked, Agreed };
bool SaveActiveDocumentTo(const std::u16string& path, const std::u16string& caption, const base::FileVersion& agreed,
                          Costs costs = Costs::Asked) {
    if (!JudgeSignatures() || (costs == Costs::Asked && !MayLosePages(caption))) return false;
    tavro::UpdateAnswer answer = tavro::UpdateAnswer::Impossible;  // who asks for it next has it at once
    const bool mayUpdate = FileOf().isOpenedFile && HoldingSignatures();
    if (mayUpdate && FindAnswer(App().document, false, answer) != Written::Yes) return false;
    if (costs == Costs::Asked && protect::IsSaveDeclined(ActiveDocument(), path)) return false;
    std::u16string error;
    std::string password = FileOf().password;
    WrittenHow how = WrittenHow::Anew;
    // Signatures, time stamps and passwords are put into the file, and the document knows nothing of them.
    const bool opensAnew = protect::IsProtectionPending(ActiveTab());
    // The user has agreed to what became of signed comments. What becomes of them next is told from that.
    const bool isBetterOpenedAnew = answer == tavro::UpdateAnswer::ChangesSignedComments;
    const auto keepTrust = tools::KeepTrust();
    const AgreedReplacement replacement(path, agreed);
    const base::FileStamp before = VersionNow(path).stamp;
    const Written written = WriteActiveDocument(path, error, password, how);
    if (replacement.WasRefused()) {
        Dialog dialog(caption);
        const base::FileVersion now = VersionNow(path);
        OfferToReplaceNewerFile(dialog, path);
        const int chosen = dialog.Run();
        if (chosen == kReplace) return SaveActiveDocumentTo(path, caption, now, Costs::Agreed);
        return chosen == kAnswerOk && SaveAsDialog();
    }
    // Who cancels while the new file takes its place comes too late.
    if (written == Written::Yes || replacement.Written()) {
        if (keepTrust) keepTrust(path);
        const Reading reading = opensAnew ? Reading::Needed : isBetterOpenedAnew ? Reading::Better : Reading::NotNeeded;
        return FollowSavedFile(path, replacement, how, password, reading, caption);
    }
    if (written == Written::Cancelled) {
        Inform(u"The save was given up. Your changes are still in the reader.", caption);
        return false;
    }
    const bool isAsBefore = VersionNow(path).stamp == before;
    const char16_t* advice =
        !isAsBefore ? u"Your changes are still in the reader; use Save As."
        : tavro::pdfHasLostItsFile(ActiveDocument())
            ? u"The reader needs that file to save this document, under any name. You can still save your comments: "
              u"choose Export on the Comment tab."
            : u"The file on disk was not changed. Your changes are still in the reader; try again or use Save As.";
    ReportError(caption + u" failed.\n\n" + error + u"\n\n" + advice, caption);
    return false;
}

void RefuseToReplaceReadOnlyFile(Dialog& dialog) {
    dialog.Note(ShownName(ActivePath()) +
                u" is read-only and stays as it is.\n\nSave the document with your changes under another name.");
    dialog.Buttons(u"Save As...");
}

// Tells that the disk is missing. What is left there is the empty folder in which it was shown.
void TellOfMissingDisk(Dialog& dialog) {
    dialog.Note(u"The disk or network folder with " + ActiveFileName() +
                u" is not there any more.\n\nConnect it again and save once more, or save your changes elsewhere.");
    dialog.Buttons(u"Save As...");
}

// Another program has renamed or moved the file. Whoever saves it under its old name again has two of them.
void OfferToFollowFile(Dialog& dialog, const std::u16string& newPath) {
    const bool isRenamed = FolderOf(newPath) == FolderOf(ActivePath());
    dialog.Note(
        ActiveFileName() +
        (isRenamed ? u" has been renamed to " + FileNameOfPath(newPath) : u" has been moved to\n" + newPath + u"\n") +
        u" since it was opened here.\n\nSave your changes there? In its old place the document becomes a second file.");
    dialog.Buttons(u"Save There");
    dialog.Answer(kReplace, u"Save in Old Place");
}

// `isChosen` when the user has just named the file, and was asked about it.
bool SaveInPlace(bool isChosen) {
    if (!ReadToEnd(App().document.working)) return false;
    Dialog dialog(u"Save");
    int answer = kReplace;
    base::FileVersion agreed = KnownVersion(App().document.working);
    // With nothing left to save from, the user is told so.
    if (!tavro::pdfHasLostItsFile(ActiveDocument())) {
        const LookAtFile look(App().document.working);
        if (look.found == Found::GivenUp) return false;
        if (look.hasLostItsDisk) {
            TellOfMissingDisk(dialog);
            answer = dialog.Run();
        } else if (look.isReadOnly) {
            RefuseToReplaceReadOnlyFile(dialog);
            answer = dialog.Run();
        } else if (look.found == Found::Other) {
            agreed = look.now;
            OfferToReplaceNewerFile(dialog, ActivePath());
            answer = dialog.Run();
        } else if (!look.movedTo.empty() && !isChosen) {
            const std::u16string newPath = base::DecodePath(look.movedTo);
            OfferToFollowFile(dialog, newPath);
            answer = dialog.Run();
            if (answer == kAnswerOk) {
                FollowRenamedFile(newPath);
                return SaveInPlace(false);
            }
        }
    }
    if (answer == kAnswerOk) return SaveAsDialog();
    return answer == kReplace && (isChosen || MayPartFromOtherNames(ActivePath(), u"Save")) &&
           SaveActiveDocumentTo(ActivePath(), u"Save", agreed);
}

bool ReadInPieces(const std::u16string& path, const PieceWriter& write, std::u16string& error) {
    const std::unique_ptr<FILE, int (*)(FILE*)> file(std::fopen(base::EncodeUtf8(path).c_str(), "rbe"), std::fclose);
    std::string piece(size_t{1} << 20, 0);
    while (file && !std::ferror(file.get())) {
        if (std::feof(file.get())) return true;
        if (!write({piece.data(), std::fread(piece.data(), 1, piece.size(), file.get())})) return false;
    }
    error = base::DecodeUtf8(base::SystemErrorText(errno));
    return false;
}

// A document whose signatures are broken may be written over the last file that has them whole.
bool MayEndSignaturesOf(const std::u16string& target) {
    if (!JudgeSignatures()) return false;
    if (!FileOf().signatures || HoldingSignatures()) return true;
    const std::optional<int32_t> holding = HoldingSignaturesAt(target, FileOf().password);
    return holding &&
           (!*holding ||
            Confirm(
                FileNameOfPath(target) +
                    u", which is replaced now, has signatures that hold. In the file that takes its place they will "
                    u"be reported as invalid.\n\nContinue and save?",
                u"Save As", Tone::Warning, Enter::Declines));
}

// Copies the file byte for byte, so that its signatures stay valid.
bool CopyActiveFileTo(const std::u16string& path) {
    std::u16string error;
    const std::u16string source = ActivePath();
    const auto keepTrust = tools::KeepTrust();
    const AgreedReplacement replacement(path, VersionNow(path));
    const Written written = WriteInBackground(
        path, source, &error, [&](const PieceWriter& write) { return ReadInPieces(source, write, error); });
    if (written == Written::Yes || replacement.Written()) {
        if (keepTrust) keepTrust(path);
        return FollowSavedFile(path, replacement, WrittenHow::Copied, FileOf().password, Reading::NotNeeded,
                               u"Save As");
    }
    if (replacement.WasRefused()) error = u"Another program has just written that file.";
    if (written == Written::No) Warn(u"The document could not be saved to that location.\n" + error, u"Save As");
    return false;
}

}  // namespace

bool SaveDocument() {
    const HeldWork held;
    const bool wasTyping = IsTyping();
    if (!CommitTyping() || !HasDocument()) return false;
    if (!IsDocumentDirty()) return true;
    if (wasTyping) {  // while a save takes long, the window stays as it is: with what was typed
        SettleRender();
        UpdateWindow(MainWindow());
    }
    return IsMadeByProgram(ActivePath()) ? SaveAsDialog() : SaveInPlace(false);
}

bool SaveDocumentAs(const std::u16string& givenPath) {
    const HeldWork held;
    if (!HasDocument() || givenPath.empty() || !CommitTyping()) return false;
    const std::u16string path = AbsolutePath(givenPath);
    const base::FileVersion agreed = VersionNow(path);
    if (!ReadToEnd(App().document.working)) return false;
    // When another program has changed or removed the file, only the reader still has what it shows.
    const Found found = IsDocumentDirty() ? Found::Other : LookAtFile(App().document.working).found;
    if (found == Found::GivenUp) return false;
    const bool isOnDisk = found == Found::Same;
    if (SameName(path, ActivePath())) return isOnDisk || SaveInPlace(true);
    if (const std::u16string reason = WhyNotReplaced(path, true); !reason.empty()) {
        Warn(reason, u"Save As");
        return false;
    }
    if (!MayEndSignaturesOf(path)) return false;
    return isOnDisk ? CopyActiveFileTo(path) : SaveActiveDocumentTo(path, u"Save As", agreed);
}

bool SaveAsDialog() {
    const HeldWork held;
    if (!HasDocument() || !CommitTyping()) return false;
    const std::optional<std::u16string> path =
        ChooseSaveFile({.path = FolderForCopies() + u'/' + ActiveFileName(), .isForDocument = true});
    return path && SaveDocumentAs(*path);
}

bool RevertDocument() {
    HeldWork held;
    if (!HasDocument() || !CommitTyping()) return false;
    const std::u16string path = ActivePath();
    const std::u16string question = u"Discard the changes to " + ShownName(path) + u" and reload it from disk?";
    if (IsDocumentDirty() && !Ask(question, u"Revert", Tone::Question, Enter::Declines)) {
        return false;
    }
    held.Forget();  // what was being typed is among the changes
    if (ReopenActive(path, FileOf().password)) return true;
    Warn(u"Could not open\n" + ShownPath(path) + u"\n\nYour changes are still in the reader.", u"Revert");
    return false;
}

Written SaveInBackground(const std::u16string& target, const std::function<bool(Progress&)>& write) {
    return RunOnDocument(u"Save", SavingText(target), write);
}

Written WriteTabPages(int32_t tab, const std::vector<PagesFile>& files, std::u16string* error) {
    const Handle document = CompleteDocument(tab, error);
    if (!document || files.empty()) return Written::No;
    const std::optional<tavro::TProtection> protection = protect::NewProtection(tab);
    const bool isEdited = IsEdited(document);
    return SaveInBackground(files[0].path, [&](Progress& progress) {
        if (isEdited) tavro::pdfSetModifiedNow(document);
        int64_t done = 0;
        for (const auto& [path, pages] : files) {
            if (files.size() > 1) progress.Report(SavingText(path), done++, std::ssize(files));
            tavro::TSaveOptions options = OptionsFor(pages, !protection);
            if (protection) options.protection = &*protection;
            const auto produce = [&](const PieceWriter& write) {
                const auto goOn = [&](std::string_view piece) { return !progress.Cancelled() && write(piece); };
                return Serialize(document, options, goOn, error);
            };
            if (SafeSave(produce, path, error, &progress.CancelFlag())) continue;
            if (error) *error = path + u"\n" + *error;
            return false;
        }
        return true;
    });
}

Written WriteCopy(Handle document, const std::u16string& target, const tavro::TSaveOptions& options,
                  std::u16string* error) {
    return WriteInBackground(target, ActivePath(), error,
                             [&](const PieceWriter& write) { return Serialize(document, options, write, error); });
}

Written WriteExport(const std::u16string& target, const base::FileVersion& agreed, std::string_view bytes,
                    std::u16string& reason) {
    const AgreedReplacement replacement(target, agreed);
    const Written written = SaveInBackground(target, [&](Progress& progress) {
        const auto produce = [&](const PieceWriter& write) { return write(bytes); };
        return SafeSave(produce, target, nullptr, &progress.CancelFlag());
    });
    if (replacement.WasRefused()) {
        reason = ShownName(target) +
                 u" has been changed by another program meanwhile, and stays as it is now. To replace it, choose the "
                 u"command again.";
        return Written::No;
    }
    return replacement.Written() ? Written::Yes : written;
}

bool IsActiveFileUnchanged() {
    return IsFileUnchanged(App().document.working);
}

tavro::UpdateAnswer CanSaveAsUpdate(bool isToBeSigned) {
    return HasDocument() ? AnswerFor(TabAt(ActiveTab()), isToBeSigned) : tavro::UpdateAnswer::Impossible;
}

void UpdateDirty() {
    if (!HasDocument()) return;
    App().document.dirty = App().document.edited || protect::IsProtectionPending(ActiveTab());
    UpdateTitle();
    InvalidateWindow();
}

void CountAsUnsaved() {
    if (!HasDocument()) return;
    App().document.edited = true;
    ++App().document.unclaimed.forGood;  // no undo puts it on the disk
    UpdateDirty();
}

Handle CompleteDocument(int32_t tab, std::u16string* error) {
    const bool isTab = tab >= 0 && tab < TabCount();
    if (isTab && (tab != ActiveTab() || CommitTyping())) {
        const Handle document = TabAt(tab).working.document;
        Complete(document, *FindDocumentFacts(document));
        return document;
    }
    if (error) *error = isTab ? u"The value of a form field was refused." : u"No document.";
    return nullptr;
}

bool CopyTab(int32_t tab, const std::function<bool(std::string_view piece)>& write, std::u16string* error,
             std::span<const int32_t> pages) {
    const Handle document = CompleteDocument(tab, error);
    if (!document) return false;
    const Written written =
        RunOnDocument(u"Copy", u"Copying " + ShownName(TabAt(tab).path) + u"...", [&](Progress& progress) {
            const auto goOn = [&](std::string_view piece) { return write(piece) && !progress.Cancelled(); };
            return Serialize(document, OptionsFor(pages, false), goOn, error);
        });
    return written == Written::Yes;
}

std::optional<std::string> TabBytes(int32_t tab, std::u16string* error, std::span<const int32_t> pages) {
    std::string bytes;
    const auto append = [&](std::string_view piece) { return bytes.append(piece), true; };
    return CopyTab(tab, append, error, pages) ? std::optional(std::move(bytes)) : std::nullopt;
}

bool WriteTabCopy(int32_t tab, const std::u16string& target, std::u16string* error, Layers layers) {
    const Handle document = CompleteDocument(tab, error);
    if (!document) return false;
    const std::optional<tavro::TProtection> protection = protect::NewProtection(tab);
    if (!protection) return WriteDocument(document, target, error, layers) == Written::Yes;
    const tavro::TSaveOptions options{.protection = &*protection, .layersAsShown = layers == Layers::AsShown};
    return WriteCopy(document, target, options, error) == Written::Yes;
}

bool IsFileAsShown(int32_t tab) {
    TabRecord& record = TabAt(tab);
    // The user did not want a file with his changes: it goes out as it was saved.
    return IsFileUnchanged(record.working) &&
           (record.dirty || HoldingSignatures(record.working) || !tavro::pdfHasSwitchedLayers(record.working.document));
}

bool SaveTabCopyTo(int32_t tab, const std::u16string& target) {
    if (tab < 0 || tab >= TabCount() || tab == ActiveTab() || !TabAt(tab).dirty) return false;
    WorkingDocument& working = TabAt(tab).working;
    return !working.file.isEncrypted && (!HoldingSignatures(working) || KeepsFileAsItIs(working.document)) &&
           WriteTabCopy(tab, target, nullptr, Layers::AsShown);
}

}  // namespace rireriredor
