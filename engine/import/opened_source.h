#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/document/document.h"
#include "engine/import/destinations.h"

namespace tavro {

// An opened file together with what importing from it has found out so far.
class OpenedSource final : public ImportSource {
  public:
    OpenedSource(TTavroPdfDoc& doc, std::unique_ptr<PdfParserContext> reader, std::string filePath);

    void ImportPageAnnotations(TTavroPdfDoc& doc, int32_t sourcePageIndex, int32_t pageIndex) override;
    void ImportTemplateAnnotations(TTavroPdfDoc& doc, int32_t sourcePageIndex, int32_t pageIndex,
                                   const Matrix& toPage) override;
    void FinishAnnotations(TTavroPdfDoc& doc) override;
    void ImportOtherEntries(TTavroPdfDoc& doc) override;

    // The number under which copied values refer to an object of the file that the document builds itself. It holds
    // null until then.
    uint32_t ReserveObject(TTavroPdfDoc& doc, int32_t sourceObjNum);

    Destinations destinations;
    uint32_t importFlags = 0;                           // those in force when the first page came
    std::unordered_map<int32_t, int32_t> annotHandles;  // by object number in the file
    std::unordered_map<int32_t, int32_t> fieldHandles;  // likewise; 0 for a field that was not registered
    bool outlineImported = false;
    bool catalogImported = false;
    bool layersImported = false;
    bool otherEntriesImported = false;
    bool formFontsImported = false;
    bool fieldTreeRead = false;
    bool fieldsUnfinished = false;  // widgets came since FinishFields
    std::vector<int32_t> hiddenFields;
    std::unordered_map<int32_t, int32_t> unnamedParents;  // of fields that don't name theirs
};

// What the document reads from now; null when there is none.
OpenedSource* CurrentSource(const TTavroPdfDoc& doc);
// The file that the document itself came from, while its catalogue is still wanted; else the current one.
OpenedSource* PrimarySource(const TTavroPdfDoc& doc);

// Makes a file the document's import source. The one before is closed first, also when this fails; a failure with a
// path is reported to the document's messages.
bool OpenImportFile(TTavroPdfDoc& doc, const std::string& path, const std::string& password);
bool OpenImportBuffer(TTavroPdfDoc& doc, std::string_view bytes);
// Pages and bookmarks that still need the file keep it, in memory; the file on disk is free.
void CloseImportFile(TTavroPdfDoc& doc);

}  // namespace tavro
