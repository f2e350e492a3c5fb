/*
 * Reads a PDF file into a WorkingDocument, with its engine document, two page caches and a
 * description of the file. OpenWorking looks for the file, imports it, reads its structure and
 * hands the record over. The slow steps run on another thread and share one Opening with the
 * caller, so that it outlives a user who gives up. BeginOpening does this early for one file, and
 * the next OpenWorking takes that result if it fits. Further facts lie in a map by document handle
 * until CloseWorking.
 */
#include "app/shell/documents/tabs/working_document.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <map>
#include <memory>
#include <utility>

#include "app/shell/dialogs/progress.h"
#include "app/shell/documents/tabs/document_facts.h"
#include "app/shell/paths.h"
#include "app/shell/shown_names.h"
#include "engine/api/documents.h"
#include "engine/api/import_losses.h"
#include "engine/api/imports.h"
#include "engine/api/pages.h"
#include "engine/api/render.h"
#include "engine/api/signatures.h"
#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor {
namespace {

using tavro::Handle;

constexpr int32_t kBehindPages = 0x808080;
constexpr int32_t kFixedZoom = 3;
constexpr int32_t kPasswordAttempts = 3;

// Has no lock: a thread that reads a file fills `Opening::facts`, and the thread that calls
// OpenWorking stores them here.
std::map<Handle, DocumentFacts>& Facts() {
    static std::map<Handle, DocumentFacts> facts;
    return facts;
}

PasswordHook& OpenPasswordHook() {
    static PasswordHook hook;
    return hook;
}

// Gives 0 where there is no such message. Callers pass the message count from before an import,
// which is the number of the first message that the import adds.
uint32_t FlagsOfMessage(Handle document, int32_t number) {
    tavro::TPdfMessage message{};
    message.structSize = sizeof message;
    return tavro::pdfGetMessage(document, number, &message) ? message.flags : 0;
}

// The caches go before the document that they were made for. The record keeps its old document
// handle, so callers must drop or reset it.
void DeleteHandles(WorkingDocument& record) {
    if (record.hostCache) tavro::DeletePageCache(&record.hostCache);
    if (record.viewCache) tavro::DeletePageCache(&record.viewCache);
    if (record.document) tavro::pdfDeleteDocument(record.document);
}

// A document that is being opened. When the user gives up, the thread that reads it is the last to have it.
struct Opening {
    Opening() = default;
    ~Opening() { DeleteHandles(record); }
    // Two copies would delete the same handles twice.
    Opening(const Opening&) = delete;
    Opening& operator=(const Opening&) = delete;

    WorkingDocument record;
    DocumentFacts facts;
    bool isImported = false;
    OpenResult result = OpenResult::Opened;
};
using SharedOpening = std::shared_ptr<Opening>;

std::u16string OpeningText(const std::u16string& path) {
    return u"Opening " + ShownName(path) + u"...";
}

// Runs work aside from the thread of the windows, as it may have to wait for a slow disk or a file of a million parts.
// False when the user gave up.
bool RunAside(const std::u16string& path, std::function<void(Progress&)> work) {
    return RunOrLeave(u"Open", OpeningText(path), std::move(work), Appears::WhenItTakesLong);
}

// Imports the file into its document. Nothing when the user gave up.
std::optional<bool> Import(const SharedOpening& opening, const std::u16string& path, const std::string* bytes,
                           const std::string& password) {
    const Handle document = opening->record.document;
    // The bytes are only borrowed, so they are read here and not on a thread that may outlast the
    // call. The password is not used for them.
    if (bytes) return tavro::OpenImportBuffer(document, bytes->data(), static_cast<uint32_t>(bytes->size())) == 0;
    // Captures by value, since the work may go on after the user gave up; the shared `opening`
    // keeps the document alive so long.
    const bool isThere = RunAside(path, [opening, document, path, password](Progress&) {
        const char* given = password.empty() ? nullptr : password.c_str();
        opening->isImported = tavro::OpenImportFile(document, path.c_str(), 0, given) == 0;
    });
    return isThere ? std::optional(opening->isImported) : std::nullopt;
}

bool IsNamedAsPicture(const std::u16string& path) {
    constexpr std::string_view kPictures[] = {".jpg", ".jpeg", ".png", ".tif", ".tiff", ".bmp", ".gif", ".jp2"};
    return std::ranges::count(kPictures, ExtensionOf(path)) > 0;
}

// Imports with the given password first, then with what the user types. `password` is changed in
// place, so that on success the caller has the one that worked, or an empty one where the file
// opened without.
OpenResult ImportAskingForPassword(const SharedOpening& opening, const std::u16string& path, const std::string* bytes,
                                   std::string& password, Accept accept) {
    const Handle document = opening->record.document;
    // A file that has only its attachments encrypted can be read and saved without its password.
    bool opensWithout = false;
    // The last import may have had a wrong password, so the file is imported once more with none,
    // if some try opened it in spite of the password message.
    const auto giveUp = [&](OpenResult result) {
        password.clear();
        return opensWithout && Import(opening, path, bytes, password).value_or(false) ? OpenResult::Opened : result;
    };
    // With 3 attempts there are up to 4 imports here: one with the given password, then one after
    // each of three questions. At attempt 3 it gives up without a question.
    for (int32_t attempt = 0;; ++attempt) {
        const int32_t firstMessage = tavro::pdfMessageCount(document);
        const std::optional<bool> opened = Import(opening, path, bytes, password);
        if (!opened) return OpenResult::Cancelled;
        const uint32_t message = FlagsOfMessage(document, firstMessage);
        // Comes before the password check, as no password would help.
        if (message & tavro::kMessageUnknownProtection) return OpenResult::NeedsCertificate;
        if (!(message & tavro::kMessageNeedsPassword))
            return *opened ? OpenResult::Opened : IsNamedAsPicture(path) ? OpenResult::Picture : OpenResult::NotAPdf;
        opensWithout |= *opened;
        const bool mayAsk = !bytes && OpenPasswordHook() && accept == Accept::Anything;
        if (!mayAsk || attempt == kPasswordAttempts) return giveUp(OpenResult::PasswordRefused);
        password.clear();
        // An empty answer counts as giving up, or the loop would try the file without a password
        // again.
        if (!OpenPasswordHook()(path, attempt, password) || password.empty()) return giveUp(OpenResult::Cancelled);
    }
}

void DescribeFile(Handle document, const std::string& password, FileOnDisk& file) {
    file.isEncrypted = tavro::pdfImportIsEncrypted(document) > 0;
    if (file.isEncrypted) {
        tavro::TImportEncryption encryption{};
        encryption.structSize = sizeof encryption;
        if (tavro::pdfGetImportEncryption(document, &encryption)) {
            file.cipher = encryption.cipher;
            file.deniedPermissions = encryption.deniedPermissions;
        }
        // Kept for encrypted files alone: OpenDocument tries the active document's password on a
        // new file, which may need none.
        file.password = password;
    }
    file.isReadToEnd = tavro::pdfImportIsBeingRead(document) == 0;
    const tavro::TImportSignatures signatures = tavro::pdfImportKnownSignatures(document);
    file.hasSignatureFields = signatures.hasField;
    file.signatures = signatures.count;  // not every signer sets /SigFlags
    file.isCutOff = tavro::pdfImportIsCutOff(document) != 0;
}

// What the opened file holds, but for the content of its pages.
OpenResult ReadStructure(WorkingDocument& record, const std::string& password, DocumentFacts& facts,
                         const std::function<bool(int32_t page, int32_t pages)>& goesOn) {
    const Handle document = record.document;
    tavro::pdfSetImportFlags(document, tavro::kImportForEditing);
    tavro::pdfSetDocFlags(document, static_cast<uint32_t>(tavro::pdfGetDocFlags(document)) | tavro::kDocumentOnDemand);
    const int32_t pages = tavro::pdfImportPageCount(document);
    for (int32_t page = 1; page <= pages; ++page) {
        // Asked before each page, so that a cancel takes effect between two pages. The record is
        // then unfinished, and ~Opening deletes its handles.
        if (!goesOn(page, pages)) return OpenResult::Cancelled;
        tavro::pdfImportPage(document, page);
    }
    record.pageCount = tavro::pdfPageCount(document);
    if (record.pageCount < 1) return OpenResult::NoPages;
    if (tavro::pdfHasOpenPage(document)) tavro::pdfCloseOpenPage(document);

    record.viewCache = tavro::CreatePageCache(document, 2, 14, 14, kBehindPages);
    record.hostCache = tavro::CreatePageCache(document, 2, 6, 24, kBehindPages);
    if (!record.viewCache || !record.hostCache) return OpenResult::NoPages;
    tavro::PageCacheSetFitMode(record.viewCache, kFixedZoom);
    if (record.singlePage) tavro::PageCacheSetContinuous(record.viewCache, 0);

    tavro::pdfImportBookmarks(document);
    tavro::pdfImportDocInfo(document);
    tavro::pdfImportXmpPacket(document);
    facts.hasLockedAttachments = tavro::pdfImportHasLockedAttachments(document) != 0;
    facts.isReadFromDisk = tavro::pdfImportIsOnDisk(document) != 0;
    DescribeFile(document, password, record.file);
    // The largest count is compared with the pages that are there: 10 in the import, 12 stated and
    // 9 present give 3. The present pages are among the three counts, so the result is not
    // negative.
    record.file.missingPages =
        std::max({pages, tavro::pdfImportStatedPageCount(document), record.pageCount}) - record.pageCount;
    for (const int32_t page : tavro::pdfImportPagesWithLosses(document)) {
        if (page <= record.pageCount) facts.pagesWithLosses.push_back(tavro::GetPageHandle(document, page));
    }
    return OpenResult::Opened;
}

void ReadStructure(Opening& opening, const std::u16string& path, const std::string& password, Progress& progress) {
    constexpr int32_t kPagesAStep = 256;
    opening.result = ReadStructure(opening.record, password, opening.facts, [&](int32_t page, int32_t pages) {
        // Reports at pages 256, 512 and so on, so a file of 255 pages reports none, while a cancel
        // is looked for at each page.
        if (page % kPagesAStep == 0) progress.Report(OpeningText(path), page, pages);
        return !progress.Cancelled();
    });
}

OpenResult Fill(const SharedOpening& opening, const std::u16string& path, const std::string* bytes,
                std::string password, Accept accept) {
    const Handle document = opening->record.document;
    if (!tavro::pdfCreateNewPDF(document, nullptr)) return OpenResult::NotAPdf;
    const OpenResult result = ImportAskingForPassword(opening, path, bytes, password, accept);
    if (result != OpenResult::Opened) return result;
    if (accept == Accept::OnlyWhole && tavro::pdfGetRepairMode(document)) return OpenResult::Damaged;

    const bool goesOn = RunAside(
        path, [opening, path, password](Progress& progress) { ReadStructure(*opening, path, password, progress); });
    // `result` may be read only when the work has ended; after a cancel the other thread may still
    // write it.
    return goesOn ? opening->result : OpenResult::Cancelled;
}

SharedOpening NewOpening(const std::u16string& path) {
    // Serials begin at 1, so that 0 can stand for no tab, as in RestoreSession. The counter is not
    // atomic, so openings must begin on one thread.
    static uint64_t lastSerial = 0;
    auto opening = std::make_shared<Opening>();
    opening->record.file.path = base::EncodeUtf8(path);
    opening->record.serial = ++lastSerial;
    opening->record.document = tavro::pdfNewPDF();
    return opening;
}

OpenResult HandOver(Opening& opening, WorkingDocument& record) {
    // Stored while `opening` still has the handle. The exchange then leaves it with none, so that
    // its destructor deletes nothing. `record` must be empty, since its handles would be lost.
    StoreDocumentFacts(opening.record.document, opening.facts);
    record = std::exchange(opening.record, {});
    return OpenResult::Opened;
}

struct FirstFile {
    std::u16string path;
    SharedOpening opening;
    EarlyWork work;
};

std::optional<FirstFile>& TheFirstFile() {
    static std::optional<FirstFile> first;
    return first;
}

}  // namespace

std::u16string CountedPages(int32_t count) {
    return base::IntToWide(count) + (count == 1 ? u" page" : u" pages");
}

std::u16string WhyNotOpened(OpenResult result) {
    switch (result) {
        case OpenResult::Missing:
            return u"There is no such file.";
        case OpenResult::IsFolder:
            return u"It is a folder.";
        case OpenResult::NotAllowed:
            return u"You are not allowed to read it.";
        case OpenResult::Unreachable:
            return u"Its disk or network folder cannot be reached.";
        case OpenResult::Picture:
            return u"It is a picture. It can become a page of a PDF document: open that, and choose Insert, From File "
                   u"on the Edit tab.";
        case OpenResult::NoPages:
            return u"The file has no pages that can be read.";
        case OpenResult::PasswordRefused:
            return u"The password was not accepted.";
        case OpenResult::NeedsCertificate:
            return u"It is encrypted for the owners of certain certificates. This program can open only files that are "
                   u"encrypted with a password.";
        default:
            return u"It is not a PDF file, or it is damaged beyond repair.";
    }
}

OpenResult LookForFile(const std::string& path) {
    struct stat status;
    const bool isThere = stat(path.c_str(), &status) == 0;
    if (isThere && S_ISDIR(status.st_mode)) return OpenResult::IsFolder;
    if (isThere && access(path.c_str(), R_OK) == 0) return OpenResult::Opened;
    // errno is from stat, or from access where the file is there but can't be read. A file without
    // read permission gives EACCES and so NotAllowed; an error such as EIO gives Unreachable.
    switch (errno) {
        case ENOENT:
        case ENOTDIR:
        case ELOOP:
        case ENAMETOOLONG:
            return OpenResult::Missing;
        case EACCES:
        case EPERM:
            return OpenResult::NotAllowed;
        default:
            return OpenResult::Unreachable;
    }
}

void BeginOpening(const std::u16string& path) {
    const SharedOpening opening = NewOpening(path);
    // A new Opening says Opened, so the early returns below need another result. OpenWorking then
    // reads the file again in the usual way, which can ask for a password and tell what is wrong.
    opening->result = OpenResult::NotAPdf;
    const auto read = [opening, path](Progress& progress) {
        WorkingDocument& record = opening->record;
        // Taken before the content is read, so that a write during the reading can show as a newer
        // version.
        record.file.version = base::VersionOfFile(record.file.path);
        if (LookForFile(record.file.path) != OpenResult::Opened) return;
        base::RemoveAbandonedSave(record.file.path);
        if (!record.document || !tavro::pdfCreateNewPDF(record.document, nullptr)) return;
        const int32_t firstMessage = tavro::pdfMessageCount(record.document);
        if (tavro::OpenImportFile(record.document, path.c_str(), 0, nullptr) != 0) return;
        if (FlagsOfMessage(record.document, firstMessage) & tavro::kMessageNeedsPassword) return;
        ReadStructure(*opening, path, {}, progress);
    };
    TheFirstFile().emplace(path, opening, EarlyWork(u"Open", OpeningText(path), read));
}

std::u16string DamageOf(const WorkingDocument& record) {
    const int32_t found = tavro::pdfPageCount(record.document), missing = record.file.missingPages;
    const DocumentFacts* facts = FindDocumentFacts(record.document);
    // Pages with losses are among those found. With 9 found, 3 missing and 2 with losses the text
    // speaks of 12 pages, of which 7 can be read, and of 2 blank or incomplete.
    const auto lost = facts ? static_cast<int32_t>(facts->pagesWithLosses.size()) : 0, whole = found - lost;
    const std::u16string losses =
        lost ? u" " + CountedPages(lost) + (lost == 1 ? u" is" : u" are") + u" blank or incomplete." : u"";
    if (missing) {
        return u"it says it has " + CountedPages(found + missing) + u", but only " + base::IntToWide(whole) +
               u" can be read." + losses;
    }
    if (record.file.isCutOff) {
        return u"a part of the file is missing, perhaps because it was not copied or downloaded to its end. " +
               CountedPages(whole) + u" can be read, and there may have been more." + losses;
    }
    return lost ? u"parts of its pages are missing." + losses : u"";
}

OpenResult OpenWorking(const std::u16string& path, bool singlePage, WorkingDocument& record, const std::string* bytes,
                       std::string password, Accept accept) {
    CloseWorking(record);
    // It was read without any of these.
    const bool isPlain = !singlePage && !bytes && password.empty() && accept == Accept::Anything;
    if (auto first = std::exchange(TheFirstFile(), {}); first && first->path == path && isPlain) {
        if (!first->work.Wait(Appears::WhenItTakesLong)) return OpenResult::Cancelled;
        if (first->opening->result == OpenResult::Opened) return HandOver(*first->opening, record);
    }
    const SharedOpening opening = NewOpening(path);
    WorkingDocument& opened = opening->record;
    opened.singlePage = singlePage;
    const bool isAnswered = RunAside(path, [opening, isFile = !bytes](Progress&) {
        opening->record.file.version = base::VersionOfFile(opening->record.file.path);
        // For bytes in memory `result` stays Opened, as there is no file to look for.
        if (isFile) opening->result = LookForFile(opening->record.file.path);
        if (isFile) base::RemoveAbandonedSave(opening->record.file.path);
    });
    if (!isAnswered) return OpenResult::Cancelled;
    if (opening->result != OpenResult::Opened) return opening->result;
    const OpenResult result =
        opened.document ? Fill(opening, path, bytes, std::move(password), accept) : OpenResult::NotAPdf;
    return result == OpenResult::Opened ? HandOver(*opening, record) : result;
}

void CloseWorking(WorkingDocument& record) {
    // Facts go with the handle, which the engine may give to a later document. An empty record is
    // fine here: nothing is stored under null.
    Facts().erase(record.document);
    DeleteHandles(record);
    record = {};
}

std::u16string EngineLastMessage(Handle document) {
    const char* text = tavro::pdfLastMessage(document);
    // Cuts off a first word that ends in a colon: "SaveCopy: no room" gives "no room". In "No
    // room: full" a blank comes first, so that the text stays whole.
    std::string_view message = text ? text : "";
    // It begins with the call that failed, such as "SaveCopy: ".
    if (const size_t call = message.find_first_of(": ");
        message.substr(std::min(call, message.size())).starts_with(": "))
        message.remove_prefix(call + 2);
    return base::DecodeUtf8(message);
}

void StoreDocumentFacts(Handle document, const DocumentFacts& facts) {
    if (document) Facts()[document] = facts;
}

DocumentFacts* FindDocumentFacts(Handle document) {
    // The pointer holds until the document is closed, as a map does not move its entries.
    const auto found = Facts().find(document);
    return found == Facts().end() ? nullptr : &found->second;
}

bool HasPermissionsPassword(Handle document, const std::string& openedWith) {
    const bool isOpenPassword = tavro::pdfImportIsOpenPassword(document, openedWith.c_str()) != 0;
    const auto lifts = [document](const std::string& password) {
        return tavro::pdfImportIsOwnerPassword(document, password.c_str()) != 0;
    };
    // False when the password that opened the file lifts the permissions too, or when an empty one
    // does. An owner password that is not the open password as well still gives true.
    return tavro::pdfImportIsEncrypted(document) == 1 && !(isOpenPassword && lifts(openedWith)) && !lifts("");
}

void SetOpenPasswordHook(PasswordHook hook) {
    OpenPasswordHook() = std::move(hook);
}

bool HasPendingPages(Handle document) {
    return document && tavro::pdfProcessPendingPages(document, -1) > 0;
}

void FlushPendingPages(Handle document) {
    if (document) tavro::pdfProcessPendingPages(document, 0);
}

int32_t TryDrainPendingPages(Handle document, int32_t pages) {
    // At least 1, since 0 and -1 are what the two methods above pass for other ends. Without a
    // document the 0 ends the loop of ImportAnnotationsInSpareTime, which takes the result as the
    // pages left.
    return document ? tavro::pdfProcessPendingPages(document, std::max(pages, 1) | tavro::kDontWait) : 0;
}

}  // namespace rireriredor
