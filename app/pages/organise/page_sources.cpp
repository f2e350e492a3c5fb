#include "app/pages/organise/page_sources.h"

#include <algorithm>
#include <filesystem>
#include <memory>

#include "app/shell/dialogs/progress.h"
#include "app/shell/documents/saving/saving.h"
#include "app/shell/documents/tabs/document_facts.h"
#include "app/shell/package.h"
#include "app/shell/services/protect.h"
#include "engine/api/documents.h"
#include "engine/api/imports.h"
#include "engine/api/listings.h"
#include "engine/api/outline.h"
#include "engine/api/page_assembly.h"
#include "engine/api/pages.h"
#include "engine/api/save.h"
#include "engine/api/templates.h"
#include "platform/base/files.h"
#include "platform/base/jpeg.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::pages {
namespace {

using tavro::Handle;

// The new last page, still open.
bool AppendPage(Handle document, double width, double height) {
    if (!(width > 0 && height > 0)) return false;
    tavro::pdfCloseOpenPage(document);
    tavro::pdfSetPageWidth(document, width);
    tavro::pdfSetPageHeight(document, height);
    return tavro::pdfAppendPage(document);
}

void MoveLastPageTo(Handle document, int32_t position) {
    const int32_t last = tavro::pdfPageCount(document);
    if (position < last) tavro::pdfMovePage(document, last, std::max(position, 1));
}

// The number at the front of a text, without its zeros.
std::u16string_view TakeNumber(std::u16string_view& text) {
    const size_t length = std::min(text.find_first_not_of(u"0123456789"), text.size());
    std::u16string_view number = text.substr(0, length);
    number.remove_prefix(std::min(number.find_first_not_of(u'0'), length));
    text.remove_prefix(length);
    return number;
}

// "Scan 2" comes before "Scan 10".
bool ComesBefore(std::u16string_view a, std::u16string_view b) {
    const auto isDigit = [](char16_t unit) { return unit >= u'0' && unit <= u'9'; };
    while (!a.empty() && !b.empty()) {
        if (isDigit(a[0]) && isDigit(b[0])) {
            const std::u16string_view left = TakeNumber(a), right = TakeNumber(b);
            if (left.size() != right.size()) return left.size() < right.size();
            if (left != right) return left < right;
        } else {
            const auto left = base::FoldCase(a[0]), right = base::FoldCase(b[0]);
            if (left != right) return left < right;
            a.remove_prefix(1);
            b.remove_prefix(1);
        }
    }
    return a.size() < b.size();
}

// Scans take a second each to be packed. `problem` is cleared when the user gives up.
std::optional<PageSource> PagesOfPicture(const std::u16string& path, std::u16string& problem) {
    PageSource source{.path = path};
    const auto read = [&](Progress&) {
        const std::optional<std::string> file = base::ReadWholeFile(base::EncodeUtf8(path));
        const std::unique_ptr<void, decltype(&tavro::pdfDeleteDocument)> owner(tavro::pdfNewPDF(),
                                                                               &tavro::pdfDeleteDocument);
        const Handle document = owner.get();
        if (!file || !tavro::pdfCreateNewPDF(document, nullptr)) return;
        source.pageCount = tavro::pdfAppendImagePages(document, file->data(), file->size());
        if (base::IsJpegCutOff(*file)) source.remark = u"The picture is cut off: a part of it is missing.";
        uint64_t length = 0;
        const void* bytes = source.pageCount > 0 ? tavro::pdfSaveCopyToMemory(document, &length) : nullptr;
        if (bytes) source.bytes.emplace(static_cast<const char*>(bytes), length);
    };
    if (!RunWithProgress(u"Insert Pages", u"Reading " + FileNameOfPath(path) + u"...", read,
                         Appears::WhenItTakesLong)) {
        problem.clear();
        return {};
    }
    return source.bytes ? std::optional(std::move(source)) : std::nullopt;
}

}  // namespace

FileTypes PageFileTypes() {
    FileTypes types = PdfFileTypes();
    types.insert(types.begin(),
                 {u"PDF documents and pictures", u"*.pdf;*.jpg;*.jpeg;*.png;*.tif;*.tiff;*.bmp;*.gif;*.jp2"});
    return types;
}

std::vector<std::u16string> OtherTabPaths() {
    std::vector<std::u16string> paths;
    for (const TabInfo& tab : Tabs()) {
        if (tab.serial != TabSerial() && !tab.path.empty()) paths.push_back(tab.path);
    }
    return paths;
}

int32_t TabShowing(const std::u16string& path) {
    const std::vector<TabInfo> tabs = Tabs();
    const auto tab = std::ranges::find_if(tabs, [&](const TabInfo& each) { return SameFile(each.path, path); });
    return tab == tabs.end() ? -1 : static_cast<int32_t>(tab - tabs.begin());
}

FolderFiles FilesOfFolder(const std::u16string& folder) {
    FolderFiles files;
    const std::string readable = base::EncodeUtf8(PageFileTypes()[0].patterns) + ";";
    std::error_code failure, unknown;
    for (std::filesystem::directory_iterator entry(base::EncodeUtf8(folder), failure), end; !failure && entry != end;
         entry.increment(failure)) {
        const std::string &path = entry->path().native(), extension = base::Extension(path);
        if (extension.empty() || !entry->is_regular_file(unknown)) continue;
        if (extension == ".pdf") {
            files.documents.push_back(base::DecodePath(path));
        } else {
            files.pictures += readable.find("*" + extension + ";") != readable.npos;
        }
    }
    std::erase_if(files.documents, [](const std::u16string& path) { return SameFile(path, ActivePath()); });
    std::ranges::sort(files.documents, ComesBefore);
    return files;
}

std::u16string InsertNameSuffix(const std::u16string& path, const std::u16string& suffix) {
    return std::u16string(path).insert(WithoutPdfExtension(path).size(), suffix);
}

OpenedFile::OpenedFile(const std::u16string& path, Passwords passwords) {
    const int32_t tab = TabShowing(path);
    std::u16string file = path;
    std::string password;
    if (tab >= 0) {
        snapshot_.emplace();
        file = base::DecodePath(base::JoinPath(snapshot_->Path(), "tab.pdf"));
        const std::optional<tavro::TProtection> protection = protect::NewProtection(tab);
        password =
            protection && *protection->ownerPassword ? protection->ownerPassword : protect::PasswordOfCopies(tab);
        if (!WriteTabCopy(tab, file, &problem_)) return;
    }
    const bool isAsked = passwords == Passwords::Asked;
    const OpenResult result =
        OpenWorking(file, false, record_, nullptr, password, isAsked ? Accept::Anything : Accept::Unasked);
    if (result == OpenResult::PasswordRefused && !isAsked) {
        problem_ = kNeedsPassword;
    } else if (result != OpenResult::Opened && result != OpenResult::Cancelled) {
        problem_ = WhyNotOpened(result);
    }
}

OpenedFile::~OpenedFile() {
    CloseWorking(record_);
}

std::u16string RemarkOnPagesOf(Handle document) {
    const auto countOf = [](int64_t count, const char16_t* thing) {
        return count > 0 ? base::IntToWide(count) + thing + (count == 1 ? u"" : u"s") : std::u16string();
    };
    const auto attachments = tavro::pdfListImportAttachments(document);
    const std::u16string bookmarks = countOf(tavro::pdfBookmarkCount(document), u" bookmark"),
                         files = countOf(attachments ? std::ssize(*attachments) : 0, u" attached file");
    const std::u16string things = bookmarks + (bookmarks.empty() || files.empty() ? u"" : u" and ") + files;
    return things.empty() ? things : u"Only pages are inserted, without " + things + u".";
}

std::optional<PageSource> FindPages(const std::u16string& path, Passwords passwords, std::u16string& problem) {
    if (const int32_t tab = TabShowing(path); tab >= 0) {
        const TabInfo info = Tabs()[static_cast<size_t>(tab)];
        return PageSource{.path = path, .pageCount = info.pageCount, .remark = RemarkOnPagesOf(info.document)};
    }
    const OpenedFile file(path, passwords);
    problem = file.Problem();
    if (!file.Document()) {
        const bool isOther = ExtensionOf(path) != ".pdf";
        if (isOther && problem == WhyNotOpened(OpenResult::NotAPdf)) {
            problem =
                u"It is neither a PDF file nor a JPEG, PNG, TIFF, GIF or BMP picture, or it is damaged or too large.";
        }
        return PagesOfPicture(path, problem);
    }
    std::u16string remark = RemarkOnPagesOf(file.Document());
    if (const std::u16string damage = DamageOf(file.Record()); !damage.empty()) {
        remark = u"It is damaged: " + damage + (remark.empty() ? u"" : u" ") + remark;
    }
    return PageSource{.path = path,
                      .pageCount = tavro::pdfPageCount(file.Document()),
                      .password = file.Record().file.password,
                      .remark = remark};
}

bool TakeSnapshot(PageSource& source, std::u16string& problem) {
    const int32_t tab = TabShowing(source.path);
    if (tab < 0) return true;
    // Only a whole document has the fields that show on no page, which its scripts may use.
    const bool isWhole = std::ssize(source.pages) == source.pageCount;
    source.bytes = TabBytes(tab, &problem, isWhole ? PageList() : source.pages);
    if (!source.pages.empty()) source.pageCount = static_cast<int32_t>(source.pages.size());
    source.pages.clear();  // the copy has no others
    return source.bytes.has_value();
}

int32_t ImportPagesAt(Handle document, const PageSource& source, int32_t position) {
    const int32_t* pages = source.pages.empty() ? nullptr : source.pages.data();
    const auto wanted = static_cast<int32_t>(source.pages.size());
    const int32_t count = source.bytes ? tavro::pdfInsertPagesOfBuffer(document, source.bytes->data(),
                                                                       source.bytes->size(), position, pages, wanted)
                                       : tavro::pdfInsertPagesOfFile(document, source.path.c_str(),
                                                                     source.password.c_str(), pages, wanted, position);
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
    const double width = columns * 72.0 / dpi, height = rows * 72.0 / dpi;
    if (!AppendPage(document, width, height)) return 0;
    const bool isPlaced = tavro::PlaceImageBuffer(document, 0, 0, width, height, imageFile.data(), length) > 0;
    tavro::pdfCloseOpenPage(document);
    if (isPlaced) {
        MoveLastPageTo(document, position);
    } else {
        tavro::pdfDeletePage(document, tavro::pdfPageCount(document));
    }
    return isPlaced;
}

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
    const int32_t wanted = source.pages.empty() ? source.pageCount : static_cast<int32_t>(source.pages.size());
    const Written inserted = SaveInBackground(output, [&](Progress& progress) {
        const bool isWhole = ImportPagesAt(document, source, position) == wanted;
        if (isWhole) tavro::pdfImportCatalog(document);
        return isWhole && !progress.Cancelled();
    });
    if (inserted != Written::Yes) {
        return inserted == Written::No ? fail(u"Not all pages could be inserted.") : inserted;
    }
    return WriteCopy(document, output, {.keepProtection = true}, &error);
}

}  // namespace rireriredor::pages
