/*
 * Finds pages in PDF files, open tabs and pictures, and puts them into a document or a new file.
 * FindPages describes them as a PageSource, TakeSnapshot fixes their content once the pages are
 * chosen, and ImportPagesAt inserts them. The content comes from `bytes` in memory, else from the
 * unnamed copy on disk, else from the file at `path`. Slow reading and copying runs through
 * RunOrLeave, and such work shares ownership of its results, since the function that started it
 * may return first.
 */
#include "app/pages/organise/page_sources.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "app/chrome/outline.h"
#include "app/shell/dialogs/progress.h"
#include "app/shell/documents/foreign_file.h"
#include "app/shell/documents/saving/saving.h"
#include "app/shell/documents/tabs/document_facts.h"
#include "app/shell/package.h"
#include "app/shell/services/protect.h"
#include "app/shell/shown_names.h"
#include "engine/api/documents.h"
#include "engine/api/fields.h"
#include "engine/api/imports.h"
#include "engine/api/listings.h"
#include "engine/api/page_assembly.h"
#include "engine/api/pages.h"
#include "engine/api/save.h"
#include "engine/api/signatures.h"
#include "engine/api/templates.h"
#include "platform/base/disk_answer.h"
#include "platform/base/files.h"
#include "platform/base/folder_entries.h"
#include "platform/base/jpeg.h"
#include "platform/base/natural_order.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::pages {
namespace {

using tavro::Handle;

// The new last page, still open.
bool AppendPage(Handle document, double width, double height) {
    // Written as a negation so that a width or height that is not a number is refused, too.
    if (!(width > 0 && height > 0)) return false;
    tavro::pdfCloseOpenPage(document);
    // The size has to be set first, as pdfAppendPage is given none.
    tavro::pdfSetPageWidth(document, width);
    tavro::pdfSetPageHeight(document, height);
    return tavro::pdfAppendPage(document);
}

// Needs the new page to be the last one. With 10 pages, position 3 moves page 10 to 3, while 10 or
// more leaves it where it is. Positions below 1 count as 1.
void MoveLastPageTo(Handle document, int32_t position) {
    const int32_t last = tavro::pdfPageCount(document);
    if (position < last) tavro::pdfMovePage(document, last, std::max(position, 1));
}

// The pages that a picture file is inserted as, and how far they are.
struct Picture {
    // Builds a PDF document from the picture in memory and keeps only its saved bytes. Whatever
    // fails on the way, `source.bytes` stays empty, and PagesOfPicture takes that as the sign of
    // failure.
    void Read(Progress& progress, const std::u16string& text) {
        const std::unique_ptr<void, decltype(&tavro::pdfDeleteDocument)> owner(tavro::pdfNewPDF(),
                                                                               &tavro::pdfDeleteDocument);
        const Handle document = owner.get();
        if (!tavro::pdfCreateNewPDF(document, nullptr)) return;
        // Returning false is how the user's cancelling reaches pdfAppendImagePages. A single page
        // gets no progress report, since there would be no steps to show.
        const auto goesOn = [&](int32_t done, int32_t pages) {
            if (pages > 1) progress.Report(text, done, pages);
            return !progress.Cancelled();
        };
        source.pageCount = tavro::pdfAppendImagePages(document, file.data(), file.size(), goesOn);
        // Only a note for the user: the pages that could be made are still used.
        if (base::IsJpegCutOff(file)) source.damage = u"The picture is cut off: a part of it is missing.";
        uint64_t length = 0;
        const void* bytes = source.pageCount > 0 ? tavro::pdfSaveCopyToMemory(document, &length) : nullptr;
        // Copies the bytes while the temporary document still exists, as `owner` deletes it on
        // return.
        if (bytes) source.bytes.emplace(static_cast<const char*>(bytes), length);
    }

    const std::string file;
    PageSource source;
};

// Scans take a second each to be packed. `problem` is cleared when the user gives up.
std::optional<PageSource> PagesOfPicture(const std::u16string& path, std::u16string& problem) {
    std::u16string notRead;
    std::optional<std::string> file = ReadForeignFile(path, notRead);
    if (!file) {
        problem = notRead;
        return {};
    }
    // The picture and the text are captured by value, so the work needs no local variable of this
    // function, which returns at once when the user gives up.
    const auto picture = std::make_shared<Picture>(std::move(*file), PageSource{.path = path});
    const std::u16string text = u"Reading " + ShownName(path) + u"...";
    const auto read = [picture, text](Progress& progress) { picture->Read(progress, text); };
    if (!RunOrLeave(u"Insert Pages", text, read, Appears::WhenItTakesLong)) {
        problem.clear();
        return {};
    }
    // Without bytes `problem` is left as the caller set it, so the reason that FindPages has put
    // there reaches the user.
    return picture->source.bytes ? std::optional(std::move(picture->source)) : std::nullopt;
}

// `thing` begins with its own space and is in the singular: 1 gives "1 bookmark", 3 gives "3
// bookmarks". Zero or less gives an empty text, which RemarkOnPagesOf drops.
std::u16string CountOf(int64_t count, const char16_t* thing) {
    return count > 0 ? base::IntToWide(count) + thing + (count == 1 ? u"" : u"s") : std::u16string();
}

// What is larger is not taken into memory, and the document reads from it when it needs to.
constexpr uint64_t kLarge = uint64_t{96} << 20;

// A stick may be gone when the document is saved. Without room for a copy the file itself has to do. False when the
// user gave up.
bool CopyLargeFile(PageSource& source, uint64_t size) {
    const auto copy = std::make_shared<base::UnnamedFile>(size);
    const auto isWhole = std::make_shared<bool>(false);
    const std::u16string text = u"Copying " + FileNameOfPath(source.path) + u"...";
    const auto work = [copy, isWhole, text, path = base::EncodeUtf8(source.path)](Progress& progress) {
        *isWhole = copy->CopyFrom(path, [&](int64_t done, int64_t total) {
            progress.Report(text, done, total);
            return !progress.Cancelled();
        });
    };
    // Only this false stops the insertion. When the copy did not become whole, `source.copy` stays
    // null and ImportPagesAt reads from `path`.
    if (!RunOrLeave(u"Insert Pages", text, work, Appears::WhenItTakesLong)) return false;
    if (*isWhole) source.copy = copy;
    return true;
}

// Copies a tab into memory, or onto the disk as soon as it is large: what was inserted since the last save counts, too.
bool CopyTabInto(PageSource& source, int32_t tab, const PageList& pages, uint64_t sizeOfFile, std::u16string& problem) {
    std::string bytes;
    // Collects the pieces in memory until the next one would pass kLarge, then moves to disk. With
    // 90 MiB held and 10 MiB coming, the 90 are written first, then the 10, so the order is kept.
    // From then on `source.copy` is set and later pieces go straight to it. A failed write returns
    // false to CopyTab.
    const auto write = [&](std::string_view piece) {
        if (!source.copy && bytes.size() + piece.size() > kLarge) {
            source.copy = std::make_shared<base::UnnamedFile>(std::max<uint64_t>(sizeOfFile, 2 * kLarge));
            if (!source.copy->Write(std::exchange(bytes, {}))) return false;
        }
        return source.copy ? source.copy->Write(piece) : (bytes.append(piece), true);
    };
    if (!CopyTab(tab, write, &problem, pages)) return false;
    // Content that went to disk must not set `bytes` as well, because ImportPagesAt prefers
    // `bytes` and would find them empty.
    if (!source.copy) source.bytes = std::move(bytes);
    return true;
}

// Notes what stays behind in the document.
PageSource SourceWith(Handle document, PageSource source) {
    source.remark = RemarkOnPagesOf(document);
    source.attachedFiles = AttachedFilesOf(document);
    source.hasTags = tavro::pdfImportIsTagged(document) == 1;
    return source;
}

}  // namespace

FileTypes PageFileTypes() {
    FileTypes types = PdfFileTypes();
    // The joint entry has to stay first, since FilesOfFolder takes its patterns from there.
    types.insert(types.begin(),
                 {u"PDF documents and pictures", u"*.pdf;*.jpg;*.jpeg;*.png;*.tif;*.tiff;*.bmp;*.gif;*.jp2"});
    return types;
}

std::vector<std::u16string> OtherTabPaths() {
    std::vector<std::u16string> paths;
    for (const TabInfo& tab : Tabs()) {
        // A tab without a path has no file that could be named, and is left out.
        if (tab.serial != TabSerial() && !tab.path.empty()) paths.push_back(tab.path);
    }
    return paths;
}

// The result is an index into Tabs(), so it holds only until tabs are opened, closed or reordered.
int32_t TabShowing(const std::u16string& path) {
    const std::vector<TabInfo> tabs = Tabs();
    const auto tab = std::ranges::find_if(tabs, [&](const TabInfo& each) { return SameFile(each.path, path); });
    return tab == tabs.end() ? -1 : static_cast<int32_t>(tab - tabs.begin());
}

std::optional<FolderFiles> FilesOfFolder(const std::u16string& folder, std::u16string& problem) {
    struct Look {
        FolderFiles files;
        int error = 0;
    };
    // Shared with the work, which may go on after this function has returned. The results are read
    // only when RunOrLeave reports that it was not left.
    const auto look = std::make_shared<Look>();
    const auto read = [look, folder, own = base::EncodeUtf8(ActivePath())](Progress&) {
        // The added semicolon ends the last pattern like the others. Searching for "*.tif;" then
        // finds that very pattern and not the beginning of "*.tiff;", and "*.jp2;" is found
        // although it comes last.
        const std::string readable = base::EncodeUtf8(PageFileTypes()[0].patterns) + ";";
        for (const std::string& path : base::EntriesOf(base::EncodeUtf8(folder), &look->error)) {
            const std::string extension = base::Extension(path);
            if (extension.empty() || !base::FileExists(path) || base::SamePath(path, own)) continue;
            if (extension == ".pdf") {
                look->files.documents.push_back(base::DecodePath(path));
            } else {
                look->files.pictures += readable.find("*" + extension + ";") != readable.npos;
            }
        }
        std::ranges::sort(look->files.documents, base::ComesBefore);
    };
    problem.clear();
    if (!RunOrLeave(u"Insert Pages", u"Reading the folder...", read, Appears::WhenItTakesLong)) return {};
    if (look->error) problem = base::DecodeUtf8(base::SystemErrorText(look->error)) + u".";
    // A folder that could be read but holds nothing suitable gives an empty FolderFiles, not a
    // missing one.
    return look->error ? std::nullopt : std::optional(std::move(look->files));
}

// Inserts at the length that the path has without its extension: "a/b.pdf" with "_p3" becomes
// "a/b_p3.pdf".
std::u16string InsertNameSuffix(const std::u16string& path, const std::u16string& suffix) {
    return std::u16string(path).insert(WithoutPdfExtension(path).size(), suffix);
}

// Opens the file at `path`, or a temporary copy of the tab that shows it, so that unsaved edits
// are included. On failure the document stays null and `problem_` tells why, except after a
// cancel, when it stays empty.
OpenedFile::OpenedFile(const std::u16string& path, Passwords passwords) {
    const int32_t tab = TabShowing(path);
    std::u16string file = path;
    std::string password;
    if (tab >= 0) {
        snapshot_.emplace();
        file = base::DecodePath(base::JoinPath(snapshot_->Path(), "tab.pdf"));
        const std::optional<tavro::TProtection> protection = protect::NewProtection(tab);
        // The copy is opened with the owner password of the newly set protection. Where there is
        // none or it is empty, the password that copies of this tab have is used.
        password =
            protection && *protection->ownerPassword ? protection->ownerPassword : protect::PasswordOfCopies(tab);
        if (!WriteTabCopy(tab, file, &problem_)) return;
    }
    const bool isAsked = passwords == Passwords::Asked;
    const OpenResult result =
        OpenWorking(file, false, record_, nullptr, password, isAsked ? Accept::Anything : Accept::Unasked);
    // Without a question the user never had a chance to type a password, so a refusal is put as a
    // need for one.
    if (result == OpenResult::PasswordRefused && !isAsked) {
        problem_ = kNeedsPassword;
    } else if (result != OpenResult::Opened && result != OpenResult::Cancelled) {
        problem_ = WhyNotOpened(result);
    }
}

OpenedFile::~OpenedFile() {
    // Runs before the members are destroyed, so the copy is closed before `snapshot_`, the folder
    // around it, goes.
    CloseWorking(record_);
}

std::u16string AttachedFilesOf(Handle document) {
    const auto files = tavro::pdfListImportAttachments(document);
    // A missing list counts as no files.
    return CountOf(files ? std::ssize(*files) : 0, u" attached file");
}

std::u16string RemarkOnPagesOf(Handle document) {
    std::vector<std::u16string> things = {
        CountOf(tavro::pdfImportKnownSignatures(document).count, u" digital signature"),
        CountOf(std::ssize(ReadOutline(document)), u" bookmark"), AttachedFilesOf(document)};
    if (tavro::pdfImportIsTagged(document) == 1) things.push_back(u"the tags that screen readers use");
    // Must come before the joining, which sets commas and "and" by position. One signature, no
    // bookmarks and 2 files give "Only pages are inserted, without 1 digital signature and 2
    // attached files."
    std::erase(things, u"");
    std::u16string text = things.empty() ? u"" : u"Only pages are inserted, without ";
    for (size_t i = 0; i < things.size(); ++i)
        text += (i == 0 ? u"" : i + 1 == things.size() ? u" and " : u", ") + things[i];
    return text + (things.empty() ? u"" : u".");
}

std::optional<PageSource> FindPages(const std::u16string& path, Passwords passwords, std::u16string& problem) {
    // A tab is described from its live document, without opening the file. Its content is copied
    // only in TakeSnapshot, so edits made until then count.
    if (const int32_t tab = TabShowing(path); tab >= 0) {
        const TabInfo info = Tabs()[static_cast<size_t>(tab)];
        return SourceWith(info.document, {.path = path, .pageCount = info.pageCount});
    }
    const OpenedFile file(path, passwords);
    problem = file.Problem();
    if (!file.Document()) {
        // Only a file that is no PDF is tried as a picture. A password, a cancel or another
        // failure ends here with the problem as it is.
        if (problem != WhyNotOpened(OpenResult::NotAPdf) && problem != WhyNotOpened(OpenResult::Picture)) return {};
        // A file named .pdf keeps the reason it was refused for. The new text is set before the
        // attempt and stays when the picture cannot be read either.
        if (ExtensionOf(path) != ".pdf") {
            problem =
                u"It is neither a PDF file nor a JPEG, PNG, TIFF, GIF or BMP picture, or it is damaged or too large.";
        }
        return PagesOfPicture(path, problem);
    }
    const std::u16string damage = DamageOf(file.Record());
    // The file is closed on return. The path and the password are kept so that ImportPagesAt can
    // open it again.
    return SourceWith(file.Document(), {.path = path,
                                        .pageCount = tavro::pdfPageCount(file.Document()),
                                        .password = file.Record().file.password,
                                        .damage = damage.empty() ? damage : u"It is damaged: " + damage});
}

// Fixes the content by the kind of source. The bytes of a picture are complete already, a file of
// up to 96 MiB is left to be read from its path, a larger one is copied to disk, and a tab is
// always copied. A false with `problem` unchanged means that the user gave up or the disk was not
// waited for.
bool TakeSnapshot(PageSource& source, std::u16string& problem) {
    const int32_t tab = TabShowing(source.path);
    if (tab < 0 && source.bytes) return true;
    if (tab < 0 && !WaitForDisk(source.path)) return false;
    const auto size = static_cast<uint64_t>(base::AskDisk(base::EncodeUtf8(source.path)).status.st_size);
    if (tab < 0) return size <= kLarge || CopyLargeFile(source, size);
    // Only a whole document tells which fields its scripts mean.
    const bool isWhole = std::ssize(source.pages) == source.pageCount ||
                         tavro::pdfHasFormFields(Tabs()[static_cast<size_t>(tab)].document);
    // `source.pages` stays as it is here, because the page numbers of a whole copy are still those
    // of the tab.
    if (isWhole) return CopyTabInto(source, tab, {}, size, problem);
    const PageList pages = std::exchange(source.pages, {});  // the copy has no others
    if (!CopyTabInto(source, tab, pages, size, problem)) return false;
    // The copy is numbered anew from 1. Pages 4, 6 and 9 of 12 become a source of 3 pages with an
    // empty list, which means all of them. An empty list had meant all before, and then the count
    // stays.
    if (!pages.empty()) source.pageCount = static_cast<int32_t>(pages.size());
    return true;
}

int32_t ImportPagesAt(Handle document, const PageSource& source, int32_t position) {
    // A null list with a count of 0 asks for every page.
    const int32_t* pages = source.pages.empty() ? nullptr : source.pages.data();
    const auto wanted = static_cast<int32_t>(source.pages.size());
    const std::u16string path = source.copy ? base::DecodePath(source.copy->Path()) : source.path;
    // The two calls take their arguments in different orders: `position` comes before the list for
    // a buffer, but last for a file.
    const int32_t count = source.bytes ? tavro::pdfInsertPagesOfBuffer(document, source.bytes->data(),
                                                                       source.bytes->size(), position, pages, wanted)
                                       : tavro::pdfInsertPagesOfFile(document, path.c_str(), source.password.c_str(),
                                                                     pages, wanted, position);
    if (DocumentFacts* facts = FindDocumentFacts(document))
        facts->isReadFromDisk |= tavro::pdfImportIsOnDisk(document) != 0;
    // A negative result is a failure and counts as no pages.
    return std::max(count, 0);
}

int32_t InsertBlankPageAt(Handle document, int32_t position, double width, double height) {
    if (!AppendPage(document, width, height)) return 0;
    tavro::pdfCloseOpenPage(document);
    MoveLastPageTo(document, position);
    return 1;
}

int32_t InsertImagePageAt(Handle document, int32_t position, std::string_view imageFile, int32_t dpi) {
    const auto length = static_cast<uint32_t>(imageFile.size());
    int32_t columns = 0, rows = 0;
    // Asked before a page is appended, so an unreadable picture leaves the document untouched.
    if (!tavro::GetImageBufferInfo(document, imageFile.data(), length, 0, &columns, &rows, nullptr, nullptr)) return 0;
    // A point is 1/72 inch: 2550 columns at 300 dpi are 612 points. `dpi` must be above 0.
    const double width = columns * 72.0 / dpi, height = rows * 72.0 / dpi;
    if (!AppendPage(document, width, height)) return 0;
    const bool isPlaced = tavro::PlaceImageBuffer(document, 0, 0, width, height, imageFile.data(), length) > 0;
    tavro::pdfCloseOpenPage(document);
    if (isPlaced) {
        MoveLastPageTo(document, position);
    } else {
        // The page has not been moved yet, so it is still the last one. Deleting it leaves no
        // blank page behind.
        tavro::pdfDeletePage(document, tavro::pdfPageCount(document));
    }
    return isPlaced;
}

// Changes the opened target in memory first and writes it only when everything has arrived. The
// target is const, but its document is not: after a failure it may hold some of the pages, so it
// should not be used for another attempt.
Written WriteWithInsertedPages(const OpenedFile& target, const PageSource& source, int32_t position,
                               const std::u16string& output, std::u16string& error) {
    const Handle document = target.Document();
    const auto fail = [&](std::u16string text) {
        error = std::move(text);
        return Written::No;
    };
    if (const std::u16string damage = DamageOf(target.Record()); !damage.empty()) {
        return fail(u"The target is damaged: " + damage + u" To insert pages there all the same, open it first.");
    }
    // An empty list stands for the whole source: 8 pages without a list want 8, while the list 2
    // and 5 wants 2.
    const int32_t wanted = source.pages.empty() ? source.pageCount : static_cast<int32_t>(source.pages.size());
    const Written inserted = SaveInBackground(output, [&](Progress& progress) {
        // The catalog is imported only after all pages have come. Fewer pages than wanted make the
        // whole step fail, and WriteCopy is not reached.
        const bool isWhole = ImportPagesAt(document, source, position) == wanted;
        if (isWhole) tavro::pdfImportCatalog(document);
        if (isWhole) tavro::pdfSetModifiedNow(document);
        return isWhole && !progress.Cancelled();
    });
    if (inserted != Written::Yes) {
        // A cancel is passed on without an error text, so callers can stay silent about it.
        return inserted == Written::No ? fail(u"Not all pages could be inserted.") : inserted;
    }
    return WriteCopy(document, output, {.keepProtection = true}, &error);
}

}  // namespace rireriredor::pages
