#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/api/geometry.h"
#include "engine/cos/object_source.h"
#include "engine/document/source/source_page.h"

namespace tavro {

class DocImporter;
class IPdfImportSink;
class TTavroPdfDoc;

// An opened file from which pages came. It lives for as long as a page, a bookmark or the catalogue of the document
// still depends on it, whatever is opened meanwhile. Its reader serves any number of threads; copying needs the
// document's lock.
class ImportSource {
  public:
    virtual ~ImportSource();
    // Brings the annotations and form fields of a source page into the document, onto the page at `pageIndex`.
    virtual void ImportPageAnnotations(TTavroPdfDoc& doc, int32_t sourcePageIndex, int32_t pageIndex) = 0;
    // Brings the annotations of a source page that is drawn on another page as a template; `toPage` leads from one to
    // the other.
    virtual void ImportTemplateAnnotations(TTavroPdfDoc& doc, int32_t sourcePageIndex, int32_t pageIndex,
                                           const Matrix& toPage) = 0;
    // Called when the last of the waiting pages has its annotations.
    virtual void FinishAnnotations(TTavroPdfDoc& doc) = 0;
    // Copies what no record of the document holds: the rest of the catalogue, of the form and of the layer settings.
    virtual void ImportOtherEntries(TTavroPdfDoc& doc) = 0;

    ObjectSource Objects() const { return ObjectSource(parser.get()); }

    const uint32_t id;                         // never used twice in a process
    std::string path;                          // empty when it came from memory
    std::shared_ptr<PdfParserContext> parser;  // also held by what was copied but left its data there
    std::unique_ptr<IPdfImportSink> sink;
    std::unique_ptr<DocImporter> importer;
    bool hasBroughtScripts = false;  // those at the level of the document

  protected:
    ImportSource();
};

// What the scripts of all fields, or those of the document, may decode to. A few bytes can name one stream any number
// of times. A script beyond this is saved but does not run.
constexpr uint64_t kScriptBudget = uint64_t{128} << 20;

struct ImportRecords {
    uint32_t flags = 0x0FFFFFFE;  // what an import takes
    bool hasRead = false;         // some file has been the import source
    std::shared_ptr<ImportSource> current;
    // The file that the document was opened from: the one that its first page came from. Its catalogue is the
    // document's.
    std::shared_ptr<ImportSource> primary;
    int32_t versionCode = -1;           // the latest PDF version among the files that pages came from
    std::vector<int32_t> pendingPages;  // page indices whose annotations are still to come
    size_t pendingCursor = 0;
    bool processingPending = false;
    uint64_t fieldScriptBudget = kScriptBudget;
    MissedData missedData = MissedData::None;            // in a source that is gone
    std::vector<std::shared_ptr<ImportSource>> sources;  // the current one and those that something depends on
    std::vector<PagePlaceholder> closedPlaceholders;     // of sources that are gone
};

}  // namespace tavro
