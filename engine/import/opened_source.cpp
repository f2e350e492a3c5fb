/*
 * Opens files to import from, keeps them readable as long as the document needs them, and lets
 * them go. An opened file becomes an OpenedSource that is both doc.import->current and an entry in
 * doc.import->sources; closing clears the first at once and the second only when nothing waits for
 * the file any more. Pages, annotations, bookmarks and catalog are copied late, so IsNeeded asks
 * for each of them what is still pending. Small files are read into memory at once, larger ones
 * are read through a WatchedFile that can tell whether they changed.
 */
#include "engine/import/opened_source.h"

#include <algorithm>
#include <filesystem>

#include "engine/api/documents.h"
#include "engine/cos/doc_importer.h"
#include "engine/cos/security.h"
#include "engine/cos/stream.h"
#include "engine/document/objects.h"
#include "engine/document/pages/pages.h"
#include "engine/document/records/outline_records.h"
#include "engine/import/catalog_import.h"
#include "engine/import/form_resources.h"
#include "engine/import/layer_import.h"
#include "engine/import/outline_import.h"
#include "platform/base/file_version.h"

namespace tavro {
namespace {

// Files up to this size are held in memory: every later look is a look into memory, and nobody can change the file
// below us or take its disk away. Opening waits for that only with small ones.
constexpr int64_t kHeldInMemory = int64_t{96} << 20, kReadAtOnce = int64_t{1} << 20;

constexpr uint32_t kMissingFile = 0x20, kBadFile = 2;  // message flags, with kMessageNeedsPassword

// Lets the importer of a source take object numbers in the document and store its copies there. It
// holds a reference, so the document has to outlive the source.
class TDocImportSink final : public IPdfImportSink {
  public:
    explicit TDocImportSink(TTavroPdfDoc& doc) : doc_(doc) {}
    uint32_t AllocateObjectNumber() override { return AppendObjectSlot(doc_); }
    void StoreObject(uint32_t objNum, const IPtr<IPdfObj>& object) override { doc_.objects.Store(objNum, object); }

  private:
    TTavroPdfDoc& doc_;
};

bool InstallImportSource(TTavroPdfDoc& doc, std::shared_ptr<PdfParserContext> reader, const std::string& path) {
    // Nothing in doc.import has changed at this point, so a failed opening leaves no source
    // behind.
    if (!reader->hasTrailer) return false;
    doc.import->current = std::make_shared<OpenedSource>(doc, std::move(reader), path);
    doc.import->hasRead = true;
    doc.import->sources.push_back(doc.import->current);
    return true;
}

// The file that the document itself came from.
const OpenedSource* OpenedFileOf(const TTavroPdfDoc& doc) {
    const ImportSource* file = doc.import->primary ? doc.import->primary.get() : doc.import->current.get();
    return static_cast<const OpenedSource*>(file);
}

uint64_t DigestInMemory(const IPtr<IPdfStream>& file) {
    base::ContentDigest digest;
    digest.Add({reinterpret_cast<const char*>(MemoryStreamBytes(file)), static_cast<size_t>(file->Size())});
    return digest.Value();
}

// True while something in the document can still be read only from this source: pictures left
// behind by the importer, pages in use or removed, the primary file's catalog and settings, or
// bookmarks not yet resolved. Removed pages count as well as those that are shown.
bool IsNeeded(const TTavroPdfDoc& doc, const std::shared_ptr<ImportSource>& source) {
    if (source->importer->HasLeftPictures()) return true;
    for (int32_t i = 0; i < doc.PageCount(); ++i) {
        if (doc.PageAt(i)->source == source) return true;
    }
    if (std::ranges::any_of(doc.RemovedPages(), [&](const auto& page) { return page->source == source; })) return true;
    const auto& opened = static_cast<const OpenedSource&>(*source);
    if (doc.import->primary == source && !(opened.catalogImported && opened.otherEntriesImported)) return true;
    return std::any_of(doc.outline->entries.begin(), doc.outline->entries.end(),
                       [&](const OutlineEntry& entry) { return entry.pendingSource == source; });
}

// Annotations hold in a saved file as they stand when all that they can lead to is there: each page of their file,
// once, and its named destinations.
bool MayAnnotationsWait(const TTavroPdfDoc& doc) {
    const auto* primary = static_cast<const OpenedSource*>(doc.import->primary.get());
    if (!primary || !(primary->cameWhole || primary->catalogImported) || RefersToAnnotations(*primary)) return false;
    int32_t count = 0;
    for (int32_t i = 0; i < doc.PageCount(); ++i) {
        const TTavroPdfPage& page = *doc.PageAt(i);
        const bool isOwn = page.sourcePage.source == primary->id;
        // PageOfSource gives one position for a page of the file. If that page stands at 2 and at
        // 5, one of the two does not match, and the annotations cannot wait. Pages of other files
        // must have theirs already.
        if (isOwn ? doc.PageOfSource(page.sourcePage) != i : page.annotationsPending) return false;
        count += isOwn;
    }
    // No page was found twice above, so an equal count means that none of the file's pages is
    // gone.
    return count == primary->parser->GetPageCount();
}

void FinishReadingAhead(ImportSource& source) {
    static_cast<OpenedSource&>(source).readAhead.Finish();
}

// A source held in memory has no file on disk that could change, and so is intact.
bool IsIntact(const ImportSource& source) {
    const IPtr<WatchedFile>& file = static_cast<const OpenedSource&>(source).diskFile;
    return !file || file->IsIntact();
}

bool HasPagesOf(const TTavroPdfDoc& doc, const ImportSource& source) {
    for (int32_t i = 0; i < source.parser->GetPageCount(); ++i) {
        if (doc.PageNumberOfSource({source.id, i})) return true;
    }
    return false;
}

// A source that is still needed frees its file on disk, unless that is as large as one that an open document would go
// on reading there. False when it cannot be read.
bool Keep(ImportSource& source) {
    const IPtr<WatchedFile>& file = static_cast<OpenedSource&>(source).diskFile;
    // A file of 100 MiB stays open on disk and counts as kept; one of 40 MiB is read into memory
    // and then closed.
    if (file && file->Size() > kHeldInMemory) return true;
    // Reading ahead uses the same file, so it has to end before that is closed. Closing comes
    // last, when all bytes are in memory.
    FinishReadingAhead(source);
    if (!source.parser->ReadAllIntoMemory(kHeldInMemory)) return false;
    if (file) file->Close();
    return true;
}

// Saves what must outlive the source and takes it off the document's lists. The caller has to pass
// a pointer of its own: a reference to primary or to an entry of sources would be emptied here
// while still in use.
void Drop(TTavroPdfDoc& doc, const std::shared_ptr<ImportSource>& source) {
    for (const auto& [objectNumber, pageIndex] : source->importer->PagePlaceholders()) {
        doc.import->closedPlaceholders.push_back({objectNumber, {source->id, pageIndex}});
    }
    // Written only if this source missed something, so that what an earlier one reported is not
    // wiped out.
    if (source->parser->missedData != MissedData::None) doc.import->missedData = source->parser->missedData;
    if (doc.import->primary == source) doc.import->primary.reset();
    std::erase(doc.import->sources, source);
}

}  // namespace

// The destinations take the reader before the body moves it into parser. The importer refers to
// both parser and sink, so it is made last.
OpenedSource::OpenedSource(TTavroPdfDoc& doc, std::shared_ptr<PdfParserContext> reader, std::string filePath)
    : destinations(*reader) {
    path = std::move(filePath);
    parser = std::move(reader);
    sink = std::make_unique<TDocImportSink>(doc);
    importer = std::make_unique<DocImporter>(*parser, *sink);
}

// Gives an object of the file its number in the document before it is copied. Asking again returns
// the same number, so references made early and the later copy agree; 0 means that none was given
// yet.
uint32_t OpenedSource::ReserveObject(TTavroPdfDoc& doc, int32_t sourceObjNum) {
    const uint32_t known = importer->MappedObjectNumber(static_cast<uint32_t>(sourceObjNum));
    if (known) return known;
    const uint32_t objNum = AppendObjectSlot(doc);
    importer->SetMappedNumber(static_cast<uint32_t>(sourceObjNum), objNum);
    return objNum;
}

void OpenedSource::ImportOtherEntries(TTavroPdfDoc& doc) {
    if (otherEntriesImported) return;
    // Marked as done before the work starts, which keeps this to one run for each source.
    otherEntriesImported = true;
    ImportLayerSettings(doc, *this);
    ImportFormSettings(doc, *this);
    ImportCatalogSettings(doc, *this);
}

OpenedSource* CurrentSource(const TTavroPdfDoc& doc) {
    return static_cast<OpenedSource*>(doc.import->current.get());
}

// The document's own file as long as its catalog has not been imported, and after that the current
// import file, which may be null.
OpenedSource* PrimarySource(const TTavroPdfDoc& doc) {
    auto* primary = static_cast<OpenedSource*>(doc.import->primary.get());
    return primary && !primary->catalogImported ? primary : CurrentSource(doc);
}

bool OpenImportFile(TTavroPdfDoc& doc, const std::string& path, const std::string& password) {
    // The earlier import file is closed even if the new one then cannot be opened.
    CloseImportFile(doc);
    std::error_code unknown;
    if (std::filesystem::is_fifo(path, unknown)) {  // it might keep the reader waiting for good
        doc.messages.ReportMessage(0, kMissingFile, "Cannot open import file: " + path);
        return false;
    }
    if (!std::filesystem::exists(path, unknown)) {
        doc.messages.ReportMessage(0, kMissingFile, "Import file not found: " + path);
        return false;
    }
    IPtr<IPdfStream> file;
    IPtr<WatchedFile> diskFile;
    try {
        // A null result leaves the file to be read from disk. Files up to 1 MiB are meant to be
        // read here; in the other case file and diskFile are the same object, and diskFile stays
        // null for all that is in memory.
        file = ReadStreamIntoMemory(NewFilePdfStream(path, kOpenToRead), kReadAtOnce);
        if (!file) file = diskFile = IPtr<WatchedFile>(new WatchedFile(path));
    } catch (const StreamError&) {
        doc.messages.ReportMessage(0, kMissingFile, "Cannot open import file: " + path);
        return false;
    }
    auto reader = std::make_unique<PdfParserContext>(file, password, true);
    // Worked out before the reader is moved away below. A file that cannot be used is reported as
    // bad, together with the reason if its protection is one.
    const SecurityHandlerState* protection = reader->Security();
    const uint32_t flags = kBadFile | (!protection                 ? 0
                                       : protection->takesPassword ? kMessageNeedsPassword
                                                                   : kMessageUnknownProtection);
    if (!InstallImportSource(doc, std::move(reader), path)) {
        doc.messages.ReportMessage(0, flags, "Import file is not a valid PDF: " + path);
        return false;
    }
    OpenedSource& source = *CurrentSource(doc);
    // Only a message: the file itself could be read, so the opening still succeeds.
    if (const SecurityHandlerState* security = source.parser->Security(); security && !security->ready) {
        doc.messages.ReportMessage(0, kMessageNeedsPassword, "The attachments need a password: " + path);
    }
    source.diskFile = diskFile;
    // Computed at once for bytes in memory. For a file on disk DigestOfOpenedFile asks the
    // WatchedFile instead.
    if (!diskFile) source.digestInMemory = DigestInMemory(file);
    if (diskFile) source.readAhead = ReadAhead(diskFile, *source.parser, diskFile->Size() <= kHeldInMemory);
    return true;
}

bool OpenImportBuffer(TTavroPdfDoc& doc, std::string_view bytes) {
    CloseImportFile(doc);
    if (bytes.empty()) return false;
    const IPtr<IPdfStream> file = NewMemoryPdfStreamFromBytes(bytes.data(), bytes.size());
    // A buffer has no path and no file on disk, so the source never counts as changed.
    return InstallImportSource(doc, std::make_unique<PdfParserContext>(file, std::string(), false), {});
}

void CreateNewPDFKeepingSource(TTavroPdfDoc& doc) {
    // This pointer keeps the source alive while CreateNewPDF clears the document that held it.
    const auto old = std::static_pointer_cast<OpenedSource>(doc.import->current);
    CreateNewPDF(doc, {});
    // Only the reading goes on: all else remembers numbers of the document that is gone.
    if (!old || !InstallImportSource(doc, std::move(old->parser), old->path)) return;
    // The constructor does not set these three, so they are handed over one by one. The importer
    // is new, and its map of object numbers starts empty.
    CurrentSource(doc)->diskFile = old->diskFile;
    CurrentSource(doc)->readAhead = std::move(old->readAhead);
    CurrentSource(doc)->digestInMemory = old->digestInMemory;
}

// Ends the use of the current import file. If something still needs it, the source stays in the
// list, in memory or on disk. If it cannot be kept, all that waits is copied now, and it is
// dropped once that leaves nothing pending.
void CloseImportFile(TTavroPdfDoc& doc) {
    const std::shared_ptr<ImportSource> source = std::move(doc.import->current);
    doc.import->current.reset();
    if (!source) return;
    if (IsNeeded(doc, source)) {
        // A file that has changed stays listed without an attempt to read the rest of it, so that
        // ChangedSource can still find it.
        if (!IsIntact(*source) || Keep(*source)) return;
        // These steps settle what IsNeeded looks for. The primary file needs both its catalog and
        // its other entries taken over before it can go.
        ImportAllAnnotations(doc);
        ResolveAllBookmarks(doc);
        if (doc.import->primary == source) ImportCatalog(doc);
        LoadAllImportedContent(doc);
        if (doc.import->primary) doc.import->primary->ImportOtherEntries(doc);
        if (IsNeeded(doc, source)) return;  // by a page whose content is too large to be copied
    }
    // What was copied from a file that is not intact may have gaps, and a save has to know.
    if (IsIntact(*source) || !HasPagesOf(doc, *source)) Drop(doc, source);
}

// The first source whose file changed, or null. The list owns it, so the pointer holds only until
// that source is dropped.
const ImportSource* ChangedSource(const TTavroPdfDoc& doc) {
    const auto changed =
        std::ranges::find_if(doc.import->sources, [](const auto& source) { return !IsIntact(*source); });
    return changed == doc.import->sources.end() ? nullptr : changed->get();
}

std::vector<IPtr<WatchedFile>> FilesOnDisk(const TTavroPdfDoc& doc) {
    std::vector<IPtr<WatchedFile>> files;
    for (const auto& source : doc.import->sources) {
        if (const auto& file = static_cast<const OpenedSource&>(*source).diskFile) files.push_back(file);
    }
    return files;
}

bool IsBeingRead(const TTavroPdfDoc& doc) {
    const OpenedSource* source = OpenedFileOf(doc);
    return source && !source->readAhead.HasEnded();
}

// An empty function when no file was opened; callers have to test it before the call.
std::function<void()> OpenedFileFinisher(const TTavroPdfDoc& doc) {
    const OpenedSource* source = OpenedFileOf(doc);
    return source ? source->readAhead.Finisher() : nullptr;
}

std::optional<uint64_t> DigestOfOpenedFile(const TTavroPdfDoc& doc) {
    const OpenedSource* source = OpenedFileOf(doc);
    if (!source) return std::nullopt;
    return source->diskFile ? source->diskFile->Digest() : source->digestInMemory;
}

const SecurityHandlerState* SecurityOfSource(const TTavroPdfDoc& doc) {
    const ImportSource* source = doc.import->primary ? doc.import->primary.get() : doc.import->current.get();
    return source ? source->parser->Security() : nullptr;
}

// Brings in what is still waiting before the document is complete. Annotations may stay behind
// only if all pages are wanted and MayAnnotationsWait agrees. Without a primary file there is no
// catalog or form left to take over.
void CompleteImport(TTavroPdfDoc& doc, bool withAllPages) {
    if (!withAllPages || !MayAnnotationsWait(doc)) ImportAllAnnotations(doc);
    ResolveAllBookmarks(doc);
    auto* primary = static_cast<OpenedSource*>(doc.import->primary.get());
    if (!primary) return;
    // The catalog comes along only if the primary file came whole; its other entries are taken
    // over in either case.
    if (primary->cameWhole && !primary->catalogImported) ImportCatalog(doc);
    primary->ImportOtherEntries(doc);
}

}  // namespace tavro
