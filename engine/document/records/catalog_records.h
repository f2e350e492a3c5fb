#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "engine/api/documents.h"
#include "engine/document/records/annotation_records.h"
#include "engine/document/records/dict_entry.h"
#include "engine/document/source/source_page.h"

namespace tavro {

struct InfoEntry {
    int32_t key = kInfoAuthor;
    std::string value;  // a PDF string
};

struct NamedDest {
    std::string name;
    int32_t page = 0;  // from 1; less than that while its page is gone
    int32_t fit = kFitXYZ;
    double values[4] = {0, 0, 0, 0};
    bool isInDictionary = false;  // named by a name object, as in PDF 1.1, and not by a string
    DestinationTail destTail;
    OtherEntries other;  // of a destination that is a dictionary: all but /D
};

struct PageLabelRecord {
    int32_t firstPage = 0;  // from 0
    int32_t style = 5;      // 0 D, 1 R, 2 r, 3 A, 4 a, 5 none
    std::string prefix;
    int32_t firstNumber = 1;
};

struct DocumentScript {
    std::string name, script;
    int32_t flag = 0;
    IPtr<IPdfObj> importedAction;  // as its file has it, with the actions that follow it
    uint32_t source = 0;           // ImportSource::id of the inserted file whose fields call it
};

struct ArticleBead {
    int32_t pageIndex = -1;
    double x = 0, y = 0, width = 0, height = 0;
    int32_t importedObject = 0;  // number in the object table by which actions refer to it
};

struct ArticleThread {
    std::string title;
    std::vector<ArticleBead> beads;
    int32_t importedObject = 0;
    OtherEntries info;  // all but /Title
};

struct EmbeddedFileRecord {
    std::string name, description;
    std::string data;          // of a file that was added; GetEmbeddedFileData answers for all
    int32_t importedSpec = 0;  // a copied file specification in the object table, with the file and all about it
    std::string treeKey;       // under which its file lists it; folders of a portfolio and links go by that
    std::string relationship;
};

struct ViewerPreferences {
    int32_t flags =
        0;  // 1 HideToolbar, 2 HideMenubar, 4 HideWindowUI, 8 FitWindow, 0x10 CenterWindow, 0x20 DisplayDocTitle
    int32_t duplex = 0;  // 1 Simplex, 2 DuplexFlipShortEdge, 3 DuplexFlipLongEdge
    int32_t copies = 1;
    bool pickTrayByPdfSize = false;
    bool noPrintScaling = false;
    std::vector<int32_t> printedPages;  // that a print dialog begins with, from 1; none: all
    OtherEntries other;                 // as the file has them; what is set above counts first
};

// Marked content that was moved to another page. The structure tree stays as its file has it, and looks for it where it
// was.
struct MovedMark {
    SourcePage page;
    int32_t mark;  // its MCID
    SourcePage newPage;
    int32_t newMark;  // one that isn't there any more was put back
};

// What stands in the catalogue and the information dictionary.
struct CatalogRecords {
    std::vector<InfoEntry> info;
    OtherEntries otherInfo;  // keys without a code
    std::vector<NamedDest> namedDests;
    std::vector<PageLabelRecord> pageLabels;
    std::vector<PageLabelRecord> importedLabels;  // by the pages of their file, from its first one on
    uint32_t labelSource = 0;                     // ImportSource::id of that file
    std::vector<DocumentScript> scripts;
    std::vector<ArticleThread> threads;
    std::vector<EmbeddedFileRecord> embeddedFiles;
    std::vector<PdfDictEntry> externalFiles;  // listed among the embedded ones, but without data
    int32_t pageLayout = 6;                   // 0 SinglePage .. 5 TwoPageRight, 6 not set
    int32_t pageMode = 0;  // 0 UseNone, 1 UseOutlines, 2 UseThumbs, 3 FullScreen, 4 UseOC, 5 UseAttachments
    ViewerPreferences viewer;
    bool showsAttachments = false;  // when no page mode is set and there are no bookmarks

    // What was set here counts before what an opened file says. Texts are PDF strings.
    std::vector<std::pair<std::string, std::string>> customInfo, customEntries;  // by key; the latter in the catalogue
    std::optional<bool> trapped;
    std::string language;
    std::string tabOrder;  // of every page
    double userUnit = 1;   // of every page
    std::u16string headerFooterData;

    bool isImported = false;       // ImportCatalog has run: the document is a whole file, not just pages out of one
    int32_t structTreeRoot = 0;    // the imported structure tree in the object table
    uint32_t structureSource = 0;  // ImportSource::id of the pages that it describes
    std::vector<MovedMark> movedMarks;
    OtherEntries catalog;  // the rest of an imported catalogue: /Lang, /MarkInfo, /OpenAction, /AA, /OutputIntents, ...
    OtherEntries names;    // the name trees that no record holds
};

}  // namespace tavro
