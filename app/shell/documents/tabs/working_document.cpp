#include "app/shell/documents/tabs/working_document.h"

#include <algorithm>
#include <map>
#include <memory>
#include <utility>

#include "app/shell/dialogs/progress.h"
#include "app/shell/documents/tabs/document_facts.h"
#include "app/shell/paths.h"
#include "engine/api/documents.h"
#include "engine/api/imports.h"
#include "engine/api/outline.h"
#include "engine/api/pages.h"
#include "engine/api/render.h"
#include "engine/api/signatures.h"
#include "platform/base/files.h"
#include "platform/base/text.h"

namespace rireriredor {
namespace {

using tavro::Handle;

constexpr int32_t kBehindPages = 0x808080;
constexpr int32_t kFixedZoom = 3;
constexpr int32_t kPasswordAttempts = 3;

std::map<Handle, DocumentFacts>& Facts() {
    static std::map<Handle, DocumentFacts> facts;
    return facts;
}

PasswordHook& OpenPasswordHook() {
    static PasswordHook hook;
    return hook;
}

uint32_t FlagsOfMessage(Handle document, int32_t number) {
    tavro::TPdfMessage message{};
    message.structSize = sizeof message;
    return tavro::pdfGetMessage(document, number, &message) ? message.flags : 0;
}

// Not on the thread of the windows, which may have to wait for a slow disk or a file of a million parts.
bool RunAside(const std::u16string& path, const std::function<void(Progress&)>& work) {
    return RunWithProgress(u"Open", u"Opening " + FileNameOfPath(path) + u"...", work, Appears::WhenItTakesLong);
}

bool Import(Handle document, const std::u16string& path, const std::string* bytes, const std::string& password) {
    if (bytes) return tavro::OpenImportBuffer(document, bytes->data(), static_cast<uint32_t>(bytes->size())) == 0;
    bool isOpen = false;
    RunAside(path, [&](Progress&) {
        isOpen = tavro::OpenImportFile(document, path.c_str(), 0, password.empty() ? nullptr : password.c_str()) == 0;
    });
    return isOpen;
}

OpenResult ImportAskingForPassword(Handle document, const std::u16string& path, const std::string* bytes,
                                   std::string& password, Accept accept) {
    // A file that has only its attachments encrypted can be read without its password, but not saved.
    bool opensWithout = false;
    const auto giveUp = [&](OpenResult result) {
        password.clear();
        return opensWithout && Import(document, path, bytes, password) ? OpenResult::Opened : result;
    };
    for (int32_t attempt = 0;; ++attempt) {
        const int32_t firstMessage = tavro::pdfMessageCount(document);
        const bool opened = Import(document, path, bytes, password);
        const uint32_t message = FlagsOfMessage(document, firstMessage);
        if (message & tavro::kMessageUnknownProtection) return OpenResult::NeedsCertificate;
        if (!(message & tavro::kMessageNeedsPassword)) return opened ? OpenResult::Opened : OpenResult::NotAPdf;
        opensWithout |= opened;
        const bool mayAsk = !bytes && OpenPasswordHook() && accept == Accept::Anything;
        if (!mayAsk || attempt == kPasswordAttempts) return giveUp(OpenResult::PasswordRefused);
        password.clear();
        if (!OpenPasswordHook()(path, attempt, password) || password.empty()) return giveUp(OpenResult::Cancelled);
    }
}

DocumentFacts ReadFacts(Handle document, const std::string& password) {
    DocumentFacts facts;
    facts.encrypted = tavro::pdfImportIsEncrypted(document) > 0;
    if (facts.encrypted) {
        tavro::TImportEncryption encryption{};
        encryption.structSize = sizeof encryption;
        if (tavro::pdfGetImportEncryption(document, &encryption)) {
            facts.cipher = encryption.cipher;
            facts.deniedPermissions = encryption.deniedPermissions;
        }
        facts.password = password;
    }
    facts.signedFile = tavro::pdfImportSignatureCount(document) > 0;  // not every signer sets /SigFlags
    facts.isCutOff = tavro::pdfImportIsCutOff(document) != 0;
    return facts;
}

// What the opened file holds, but for the content of its pages.
OpenResult ReadStructure(WorkingDocument& record, const std::string& password, DocumentFacts& facts,
                         const std::function<bool(int32_t page, int32_t pages)>& goesOn) {
    const Handle document = record.document;
    tavro::pdfSetImportFlags(document, tavro::kImportForEditing);
    tavro::pdfSetDocFlags(document, static_cast<uint32_t>(tavro::pdfGetDocFlags(document)) | tavro::kDocumentOnDemand);
    const int32_t pages = tavro::pdfImportPageCount(document);
    for (int32_t page = 1; page <= pages; ++page) {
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
    facts = ReadFacts(document, password);
    facts.missingPages =
        std::max({pages, tavro::pdfImportStatedPageCount(document), record.pageCount}) - record.pageCount;
    record.hasOutline = tavro::pdfBookmarkCount(document) > 0;
    return OpenResult::Opened;
}

OpenResult Fill(WorkingDocument& record, const std::u16string& path, const std::string* bytes, std::string password,
                Accept accept) {
    if (!tavro::pdfCreateNewPDF(record.document, nullptr)) return OpenResult::NotAPdf;
    OpenResult result = ImportAskingForPassword(record.document, path, bytes, password, accept);
    if (result != OpenResult::Opened) return result;
    if (accept == Accept::OnlyWhole && tavro::pdfGetRepairMode(record.document)) return OpenResult::Damaged;

    DocumentFacts facts;
    const bool goesOn = RunAside(path, [&](Progress& progress) {
        constexpr int32_t kPagesAStep = 256;
        const std::u16string text = u"Opening " + FileNameOfPath(path) + u"...";
        result = ReadStructure(record, password, facts, [&](int32_t page, int32_t pages) {
            if (page % kPagesAStep == 0) progress.Report(text, page, pages);
            return !progress.Cancelled();
        });
    });
    if (!goesOn) return OpenResult::Cancelled;
    if (result == OpenResult::Opened) StoreDocumentFacts(record.document, facts);
    return result;
}

}  // namespace

std::u16string WhyNotOpened(OpenResult result) {
    switch (result) {
        case OpenResult::Missing:
            return u"There is no such file, or you are not allowed to read it.";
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

OpenResult OpenWorking(const std::u16string& path, bool singlePage, WorkingDocument& record, const std::string* bytes,
                       std::string password, Accept accept) {
    CloseWorking(record);
    record.singlePage = singlePage;
    record.pathUtf8 = base::EncodeUtf8(path);
    record.stamp = base::StampOfFile(record.pathUtf8);
    OpenResult result = OpenResult::Missing;
    if (bytes || base::FileExists(record.pathUtf8)) {
        static uint64_t lastSerial = 0;
        record.serial = ++lastSerial;
        record.document = tavro::pdfNewPDF();
        result = record.document ? Fill(record, path, bytes, std::move(password), accept) : OpenResult::NotAPdf;
    }
    if (result != OpenResult::Opened) CloseWorking(record);
    return result;
}

void CloseWorking(WorkingDocument& record) {
    if (record.hostCache) tavro::DeletePageCache(&record.hostCache);
    if (record.viewCache) tavro::DeletePageCache(&record.viewCache);
    if (record.document) {
        Facts().erase(record.document);
        tavro::pdfDeleteDocument(record.document);
    }
    record = {};
}

bool IsFileUnchanged(const WorkingDocument& record) {
    return base::StampOfFile(record.pathUtf8) == record.stamp;
}

std::u16string EngineLastMessage(Handle document) {
    const char* text = tavro::pdfLastMessage(document);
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
    const auto found = Facts().find(document);
    return found == Facts().end() ? nullptr : &found->second;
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

int32_t DrainPendingPages(Handle document, int32_t pages) {
    return document ? tavro::pdfProcessPendingPages(document, std::max(pages, 1)) : 0;
}

int32_t TryDrainPendingPages(Handle document, int32_t pages) {
    return document ? tavro::pdfProcessPendingPages(document, std::max(pages, 1) | tavro::kDontWait) : 0;
}

}  // namespace rireriredor
