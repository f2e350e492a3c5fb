#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "engine/document/document.h"
#include "engine/document/records/form_records.h"
#include "engine/document/source/import_source.h"
#include "engine/import/destinations.h"
#include "engine/import/read_ahead.h"
#include "engine/import/watched_file.h"

namespace tavro {

struct CarriedScripts;

// An opened file together with what importing from it has found out so far.
class OpenedSource final : public ImportSource {
  public:
    OpenedSource(TTavroPdfDoc& doc, std::shared_ptr<PdfParserContext> reader, std::string filePath);

    void ImportPageAnnotations(TTavroPdfDoc& doc, int32_t sourcePageIndex, int32_t pageIndex) override;
    void ImportTemplateAnnotations(TTavroPdfDoc& doc, int32_t sourcePageIndex, int32_t pageIndex,
                                   const Matrix& toPage) override;
    void FinishAnnotations(TTavroPdfDoc& doc) override;
    void ImportOtherEntries(TTavroPdfDoc& doc) override;

    // The number under which copied values refer to an object of the file that the document builds itself. It holds
    // null until then.
    uint32_t ReserveObject(TTavroPdfDoc& doc, int32_t sourceObjNum);

    IPtr<WatchedFile> diskFile;  // null when the file was in memory from the start
    ReadAhead readAhead;
    std::optional<uint64_t> digestInMemory;  // of a file that was
    Destinations destinations;
    uint32_t importFlags = 0;  // those in force when the first page came
    bool cameWhole = false;    // by ImportPDFFile, and not page by page
    bool cameAsTemplates = false;
    bool outlineImported = false;
    bool catalogImported = false;
    bool layersImported = false;
    bool otherEntriesImported = false;

    // Keys are object numbers of the file.
    std::unordered_map<int32_t, int32_t> annotHandles;
    std::unordered_set<const IPdfDict*> annotations;  // that have come
    int32_t repeatedAnnotations = 0;
    std::unordered_set<int32_t> layerGroups;
    IPtr<IPdfDict> lastProperties;
    std::vector<std::pair<int32_t, IPtr<IPdfDict>>> unfinishedBookmarks;  // their handles and items

    struct Form {
        std::unordered_map<int32_t, int32_t> handles;         // 0 for a field that was not registered
        IPtr<IPdfArray> top;                                  // /Fields, or what stands for it
        std::unordered_map<int32_t, int32_t> topPositions;    // of the fields in `top`
        std::unordered_map<int32_t, int32_t> unnamedParents;  // of fields that don't name theirs
        std::unordered_map<int32_t, int32_t> kidListOwners;   // of /Kids that are objects of their own
        std::vector<int32_t> hiddenFields;                    // that neither are a widget nor have any
        std::vector<int32_t> widgets;
        std::unordered_map<std::string, std::string> renamedFonts;
        int32_t number = 0;       // of an inserted form, see kFormKey
        std::u16string above;     // the name of a field above all of its fields; empty when there is none
        int32_t aboveHandle = 0;  // and that field
        int32_t aboveObject = 0;
        std::shared_ptr<CarriedScripts> scripts;  // of an inserted file
        bool isTreeRead = false;
        bool fontsImported = false;
        bool isUnfinished = false;  // widgets came since FinishFields
    } form;

  private:
    void ImportAnnotations(TTavroPdfDoc& doc, int32_t sourcePageIndex, int32_t pageIndex, bool withWidgets,
                           const Matrix& toPage = {});
};

// How the file is encrypted that the document came from; null when it isn't.
const SecurityHandlerState* SecurityOfSource(const TTavroPdfDoc& doc);

// The file that the document reads from now; null when there is none.
OpenedSource* CurrentSource(const TTavroPdfDoc& doc);
// The file that the document itself came from, while its catalogue is still wanted; else the current one.
OpenedSource* PrimarySource(const TTavroPdfDoc& doc);

// Makes a file the document's import source. The one before is closed first, also when this fails; a failure with a
// path is reported to the document's messages.
bool OpenImportFile(TTavroPdfDoc& doc, const std::string& path, const std::string& password);
bool OpenImportBuffer(TTavroPdfDoc& doc, std::string_view bytes);
// Starts an empty document that goes on reading from the same import source.
void CreateNewPDFKeepingSource(TTavroPdfDoc& doc);
// Pages and bookmarks that still need the file keep it, in memory; the file on disk is free.
void CloseImportFile(TTavroPdfDoc& doc);

// A file of the document that could not be read, or that changed while it was read from its disk; null for none.
const ImportSource* ChangedSource(const TTavroPdfDoc& doc);

// Files of the document that were opened from a disk and not read into memory at once.
std::vector<IPtr<WatchedFile>> FilesOnDisk(const TTavroPdfDoc& doc);

// Whether the file that the document came from is still being read ahead, and what waits for the end of that and needs
// no document.
bool IsBeingRead(const TTavroPdfDoc& doc);
std::function<void()> OpenedFileFinisher(const TTavroPdfDoc& doc);
// The base::ContentDigest of the file that the document came from; nothing while that is still being read.
std::optional<uint64_t> DigestOfOpenedFile(const TTavroPdfDoc& doc);

// Takes over what the records still leave in their files, but for the content of pages. A file that came whole brings
// its catalogue; single pages go without names, labels, attachments and structure unless ImportCatalog was asked.
// For a file `withAllPages`, annotations that still wait may go on doing so when they can be written as they stand.
void CompleteImport(TTavroPdfDoc& doc, bool withAllPages = false);

}  // namespace tavro
