/*
 * Does the file work behind the page commands: it lists and opens files, puts foreign, blank or
 * picture pages into a document, and writes chosen pages to new files. New pages are appended,
 * closed and then moved to their place, while pages of another file are inserted at the position
 * directly. Passwords are taken from the tabs that are already open, so a file shown there can be
 * read again without asking. Failures come back as 0 or false, in several functions along with an
 * error text.
 */
#include "app/pages/organise/page_files.h"

#include <algorithm>
#include <filesystem>
#include <span>

#include "app/shell/package.h"
#include "engine/api/page_assembly.h"
#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::pages {
namespace {

using tavro::Handle;

// The password from the first tab that has facts and shows the same file, or an empty one when
// there is none.
std::string KnownPassword(const std::u16string& path) {
    for (const TabInfo& tab : Tabs()) {
        const DocumentFacts* facts = FindDocumentFacts(tab.document);
        if (facts && SameFile(tab.path, path)) return facts->password;
    }
    return {};
}

// Always returns false, so that a caller can set the error and leave in one statement.
bool Fail(std::u16string& error, std::u16string text) {
    error = std::move(text);
    return false;
}

// The new last page, still open.
bool AppendPage(Handle document, double width, double height) {
    // Written as a negation so that NaN is refused along with zero and negative sizes.
    if (!(width > 0 && height > 0)) return false;
    // The size is set on the document and taken up by the page appended next, so it has to be set
    // before that call. The caller must close the new page.
    tavro::pdfCloseOpenPage(document);
    tavro::pdfSetPageWidth(document, width);
    tavro::pdfSetPageHeight(document, height);
    return tavro::pdfAppendPage(document);
}

// Expects the new page to be closed. With 11 pages, position 4 moves page 11 to 4, while 11 or
// more leaves it at the end. Positions below 1 mean the front.
void MoveLastPageTo(Handle document, int32_t position) {
    const int32_t last = tavro::pdfPageCount(document);
    if (position < last) tavro::pdfMovePage(document, last, std::max(position, 1));
}

// No pages means the whole document.
bool WriteChosenPages(Handle document, std::span<const int32_t> pages, const std::u16string& path,
                      std::u16string& error) {
    const tavro::TSaveOptions options{pages.data(), static_cast<int32_t>(pages.size()), true};
    // Asked before saving, because the attempt itself could create the file and make the message
    // say the wrong thing.
    const bool exists = base::FileExists(base::EncodeUtf8(path));
    return tavro::pdfSaveCopy(document, path.c_str(), &options) ||
           Fail(error,
                (exists ? u"Could not replace " : u"Could not create ") + path + u"\n" + EngineLastMessage(document));
}

}  // namespace

std::vector<std::u16string> OtherTabPaths() {
    std::vector<std::u16string> paths;
    for (const TabInfo& tab : Tabs()) {
        // Compares tabs and not paths, so a second tab on the active file is still listed. Tabs
        // without a path have no file to read.
        if (tab.serial != TabSerial() && !tab.path.empty()) paths.push_back(tab.path);
    }
    return paths;
}

std::vector<std::u16string> ListPdfFiles(const std::u16string& folder) {
    std::vector<std::u16string> paths;
    // Two separate codes: `failure` ends the walk, with the files found so far returned, while an
    // entry whose kind can't be determined is only skipped.
    std::error_code failure, unknown;
    for (std::filesystem::directory_iterator entry(base::EncodeUtf8(folder), failure), end; !failure && entry != end;
         entry.increment(failure)) {
        const std::string& path = entry->path().native();
        if (base::Extension(path) == ".pdf" && entry->is_regular_file(unknown)) paths.push_back(base::DecodePath(path));
    }
    // Ignores case but compares character by character, so 10.pdf comes before 2.pdf.
    std::ranges::sort(paths, [](const std::u16string& a, const std::u16string& b) {
        return std::ranges::lexicographical_compare(a, b, {}, base::FoldCase, base::FoldCase);
    });
    return paths;
}

std::u16string WithoutExtension(const std::u16string& path) {
    // Looks for the last dot or separator, whichever comes later. A dot in a folder name is
    // therefore no extension: a.b/c stays whole, and a.b/c.pdf becomes a.b/c.
    const size_t last = path.find_last_of(u"./\\");
    return last != path.npos && path[last] == u'.' ? path.substr(0, last) : path;
}

// Puts the suffix in front of the extension, or at the end if there is none: out.pdf with _p3
// gives out_p3.pdf.
std::u16string InsertNameSuffix(const std::u16string& path, const std::u16string& suffix) {
    return std::u16string(path).insert(WithoutExtension(path).size(), suffix);
}

// Opens the file for import into an empty scratch document, with a password known from a tab. It
// returns 0 if that fails, so 0 doesn't tell an unreadable file from one without pages.
int32_t CountFilePages(const std::u16string& path) {
    const Handle scratch = tavro::pdfNewPDF();
    const bool isOpen = tavro::OpenImportFile(scratch, path.c_str(), 0, KnownPassword(path).c_str()) == 0;
    const int32_t count = isOpen ? tavro::pdfImportPageCount(scratch) : 0;
    tavro::pdfDeleteDocument(scratch);
    return std::max(count, 0);
}

OpenedFile::OpenedFile(const std::u16string& path) {
    // The pages are counted first, since opening would ask for a password.
    if (CountFilePages(path) > 0) OpenWorking(path, false, record_, nullptr, KnownPassword(path));
}

OpenedFile::~OpenedFile() {
    CloseWorking(record_);
}

// Returns the number of pages that came, with an empty list standing for the whole file. The
// engine's negative result means the file wasn't opened; both that and 0 fill `error` and return
// 0.
int32_t ImportPagesAt(Handle document, const std::u16string& path, const PageList& pages, int32_t position,
                      std::u16string& error) {
    const int32_t count = tavro::pdfInsertPagesOfFile(document, path.c_str(), KnownPassword(path).c_str(),
                                                      pages.empty() ? nullptr : pages.data(),
                                                      static_cast<int32_t>(pages.size()), position);
    if (count <= 0) error = (count < 0 ? u"Could not open " : u"No pages could be imported from ") + path;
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
    if (!tavro::GetImageBufferInfo(document, imageFile.data(), length, 0, &columns, &rows, nullptr, nullptr)) return 0;
    // Turns pixels into points, of which 72 make an inch: 1920 pixels at 96 dpi are 1440 points,
    // at 300 dpi 460.8. `dpi` must be positive.
    const double width = columns * 72.0 / dpi, height = rows * 72.0 / dpi;
    if (!AppendPage(document, width, height)) return 0;
    const bool isPlaced = tavro::PlaceImageBuffer(document, 0, 0, width, height, imageFile.data(), length) > 0;
    tavro::pdfCloseOpenPage(document);
    if (isPlaced) {
        MoveLastPageTo(document, position);
    } else {
        // Takes back the empty page, which is still the last one because it hasn't been moved.
        tavro::pdfDeletePage(document, tavro::pdfPageCount(document));
    }
    return isPlaced;
}

// Changes the opened target in memory and writes it as a whole to `output`, so a failed import
// leaves no file behind.
bool BuildFileWithInsertedPages(const std::u16string& source, const PageList& pages, const std::u16string& target,
                                int32_t position, const std::u16string& output, std::u16string& error) {
    const OpenedFile file(target);
    const Handle document = file.Document();
    if (!document) return Fail(error, u"Could not open " + target);
    const int32_t inserted = ImportPagesAt(document, source, pages, position, error);
    if (inserted == 0) return false;
    // `pages` has to name each page, although an empty list would import the whole file, because
    // its length is compared with what came. A partial import is given up here.
    if (inserted != std::ssize(pages) || FindDocumentFacts(document)->missingPages) {
        return Fail(error, u"Import failed while building the file");
    }
    tavro::pdfImportCatalog(document);
    return WriteChosenPages(document, {}, output, error);
}

bool ExtractPagesToFiles(const std::u16string& source, PageList pages, const std::u16string& output, bool onePerPage,
                         std::vector<std::u16string>& written, std::u16string& error) {
    const OpenedFile file(source);
    if (!file.Document()) return Fail(error, u"Could not open " + source);
    const int32_t count = tavro::pdfPageCount(file.Document());
    // The range was made for the open document, and the file on disk may have fewer pages. With 6
    // pages there, 2, 5, 9 becomes 2, 5.
    std::erase_if(pages, [count](int32_t page) { return page > count; });
    // Must come before the loop, as an empty list would end in success with no file written, and
    // callers use the first entry of `written`.
    if (pages.empty()) return Fail(error, u"Empty page range");
    const size_t inEachFile = onePerPage ? 1 : pages.size();
    // Takes one page per turn or all at once: pages 2 and 5 go to out_p2.pdf and out_p5.pdf, or
    // together to out.pdf. The first failure ends it, with the files finished by then in
    // `written`.
    for (size_t first = 0; first < pages.size(); first += inEachFile) {
        const std::u16string path =
            onePerPage ? InsertNameSuffix(output, u"_p" + base::IntToWide(pages[first])) : output;
        if (!WriteChosenPages(file.Document(), std::span(pages).subspan(first, inEachFile), path, error)) return false;
        written.push_back(path);
    }
    return true;
}

}  // namespace rireriredor::pages
