/*
 * Gathers what is known of the active document into rows of labels and texts. After a save it asks
 * a second engine document, opened from the saved file or else from the tab's bytes, since the
 * working one still reads the file it was opened from. Page size, page count, bookmarks and layers
 * come from the working document in either case, and encryption from the file's record. The disk
 * is asked before the engine is, and a user who won't wait for it, or for the saved file, gets an
 * empty result.
 */
#include "app/shell/documents/tabs/document_properties.h"

#include <algorithm>

#include "app/chrome/outline.h"
#include "app/shell/dialogs/progress.h"
#include "app/shell/documents/saving/saving.h"
#include "app/shell/documents/tabs/disk_of_tab.h"
#include "app/shell/documents/tabs/tabs.h"
#include "app/shell/documents/tabs/working_document.h"
#include "app/shell/paths.h"
#include "app/shell/state.h"
#include "engine/api/contents.h"
#include "engine/api/documents.h"
#include "engine/api/imports.h"
#include "engine/api/listings.h"
#include "engine/api/render.h"
#include "platform/base/foreign_text.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor {
namespace {

std::u16string InfoText(tavro::Handle document, tavro::InfoKey key) {
    const std::u16string text = tavro::pdfGetImportInfoText(document, key);
    // Without a zero, find gives npos and substr keeps the whole text.
    return text.substr(0, text.find(u'\0'));  // some producers write the zero that ends their string
}

// D:20240131093000+01'00' becomes 2024-01-31 09:30:00.
std::u16string InfoDate(tavro::Handle document, tavro::InfoKey key) {
    const std::u16string text = InfoText(document, key);
    // The prefix and fourteen digits make 16 characters. A shorter date such as D:20240131 is
    // shown as it stands, and so is one without the prefix. The offset behind the seconds is
    // dropped, not added to the time.
    if (text.size() < 16 || !text.starts_with(u"D:")) return text;
    const auto part = [&](size_t at, size_t length) { return text.substr(at, length); };
    return part(2, 4) + u"-" + part(6, 2) + u"-" + part(8, 2) + u" " + part(10, 2) + u":" + part(12, 2) + u":" +
           part(14, 2);
}

std::u16string Version(tavro::Handle document) {
    const int32_t version = tavro::pdfImportPdfVersion(document);
    if (version < 0) return u"-";
    // The number is the minor version of PDF 1, except that 20 means 2.0: 4 gives PDF-1.4, and 8
    // is held down to PDF-1.7.
    return version == 20 ? u"PDF-2.0" : u"PDF-1." + base::IntToWide(std::min(version, 7));
}

// A negative answer reads as No, just like zero.
std::u16string YesNo(int32_t answer) {
    return answer > 0 ? u"Yes" : u"No";
}

std::u16string PageSize(tavro::Handle document) {
    tavro::PageGeometry page;
    if (!tavro::GetPageGeometry(document, 1, &page)) return u"-";
    // Points become inches: a first page of 612 by 792 points gives [8.50 * 11.00 inch]. A view
    // turned by 90 or 270 degrees swaps the two, one turned by 180 doesn't.
    double width = page.Width() / 72, height = page.Height() / 72;
    if (App().document.rotation % 180) std::swap(width, height);
    return base::DecodeUtf8("[" + base::FormatFixed(width, 2) + " * " + base::FormatFixed(height, 2) + " inch]");
}

// The file as it was saved last. A document that lives on after a save still reads the one that it was opened from.
class SavedFile {
  public:
    // Null when the user does not wait for the disk.
    static std::shared_ptr<SavedFile> Of(TabRecord& tab) {
        // Shared with the work below, which may still be running when the user has left and this
        // has returned null. For the same reason the work holds copies of the path, version and
        // password, not references into the tab.
        const auto saved = std::make_shared<SavedFile>();
        const auto open = [saved, path = tab.path, known = KnownVersion(tab.working),
                           password = tab.working.file.password](Progress&) mutable {
            // Leaves isOpen_ false, so that OpenCopy gets its turn once the wait is over.
            if (!base::IsStillThere(base::EncodeUtf8(path), known)) return;
            saved->isOpen_ = tavro::pdfCreateNewPDF(saved->document_, nullptr) &&
                             tavro::OpenImportFile(saved->document_, path.c_str(), 0, password.c_str()) == 0;
        };
        if (!RunOrLeave(u"Properties", u"Reading " + FileNameOfPath(tab.path) + u"...", open, Appears::WhenItTakesLong))
            return nullptr;
        // Another program has put another file there.
        if (!saved->isOpen_) saved->OpenCopy();
        // May be not null and still not open, when the copy failed as well; Or then falls back on
        // the document it is given.
        return saved;
    }
    SavedFile() : document_(tavro::pdfNewPDF()) {}
    // The handle belongs to this object alone, which is why it can't be copied: two owners would
    // delete it twice.
    ~SavedFile() { tavro::pdfDeleteDocument(document_); }
    SavedFile(const SavedFile&) = delete;
    SavedFile& operator=(const SavedFile&) = delete;

    tavro::Handle Or(tavro::Handle opened) const { return isOpen_ ? document_ : opened; }

  private:
    void OpenCopy() {
        // Takes the bytes of the active tab, so Of has to be called with that one. They are kept
        // in a member because the engine is given a pointer to them: the destructor deletes the
        // document before the members go.
        bytes_ = TabBytes(ActiveTab()).value_or("");
        isOpen_ = tavro::pdfCreateNewPDF(document_, nullptr) &&
                  tavro::OpenImportBuffer(document_, bytes_.data(), static_cast<uint32_t>(bytes_.size())) == 0;
    }

    const tavro::Handle document_;
    std::string bytes_;
    bool isOpen_ = false;
};

std::vector<std::u16string> FontNames(tavro::Handle document) {
    constexpr int32_t kMostFonts = 400;
    std::vector<std::u16string> names;
    // Writes to names by reference, so it must have ended when RunWithProgress returns. That is
    // why it gets the cancel flag and no wait that can be left, as RunOrLeave offers. Whatever the
    // engine returns is listed, up to 400 fonts.
    const auto find = [&](const Progress& progress) {
        for (const std::string& name : tavro::pdfListImportFonts(document, kMostFonts, &progress.CancelFlag()))
            names.push_back(base::DecodeUtf8(name));
    };
    RunWithProgress(u"Properties", u"Looking for fonts...", find, Appears::WhenItTakesLong);
    return names;
}

}  // namespace

ui::DocumentProperties ReadDocumentProperties() {
    ApplicationState& app = App();
    // Comes first because the engine calls below run on this thread and may read from the disk.
    if (!app.hasDocument || !DoesDiskAnswer(app.document.working)) return {};
    const WorkingDocument& working = app.document.working;
    const std::shared_ptr<SavedFile> saved = working.file.isWritten ? SavedFile::Of(app.document) : nullptr;
    if (working.file.isWritten && !saved) return {};
    // Without a save since the file was last read, the working document itself describes the file,
    // and no second one is opened.
    const tavro::Handle document = saved ? saved->Or(working.document) : working.document;
    const bool isEncrypted = working.file.isEncrypted;
    const std::u16string version = Version(document);
    const auto info = [&](tavro::InfoKey key) { return base::OneLine(InfoText(document, key)); };
    ui::DocumentProperties properties;
    properties.description = {{u"File", app.document.path},
                              {u"PDF Version", version},
                              {u"Fast Web View", YesNo(tavro::pdfImportIsLinearized(document) != 0)},
                              {u"Tagged PDF", YesNo(tavro::pdfImportIsTagged(document))},
                              {u"Page Size", PageSize(working.document)},
                              {u"Pages", base::IntToWide(working.pageCount)},
                              {u"Title", info(tavro::kInfoTitle)},
                              {u"Subject", info(tavro::kInfoSubject)},
                              {u"Creator", info(tavro::kInfoCreator)},
                              {u"Author", info(tavro::kInfoAuthor)},
                              {u"Producer", info(tavro::kInfoProducer)},
                              {u"Keywords", info(tavro::kInfoKeywords)}};
    properties.dates = {{u"Last Modified", InfoDate(document, tavro::kInfoModDate)},
                        {u"Created", InfoDate(document, tavro::kInfoCreationDate)}};
    properties.security = {{u"Security Method", isEncrypted ? u"Password Security" : u"No Security"},
                           {u"Encrypted", YesNo(isEncrypted)},
                           {u"XFA Form", YesNo(tavro::pdfImportHasXfa(document))},
                           {u"Portfolio", YesNo(tavro::pdfImportIsPortfolio(document))}};
    properties.fonts = FontNames(document);
    // The page mode is derived from whether the outline has entries, not read from the file.
    const bool hasBookmarks = !ReadOutline(working.document).empty();
    properties.advanced = {{u"PDF Version", version},
                           {u"Page Mode", hasBookmarks ? u"Bookmarks Panel and Page" : u"Page Only"},
                           {u"Layers", base::IntToWide(tavro::pdfLayerCount(working.document))},
                           {u"Repair Mode", tavro::pdfGetRepairMode(document) ? u"On" : u"Off"}};
    return properties;
}

}  // namespace rireriredor
