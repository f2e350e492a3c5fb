#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/api/geometry.h"
#include "engine/cos/object.h"
#include "engine/document/api/handle_list.h"
#include "engine/document/records/dict_entry.h"
#include "engine/document/source/source_page.h"

namespace tavro {

enum AnnotKind : int32_t {
    kAnnotLink = 0,
    kAnnotCircle = 1,
    kAnnotSquare = 2,
    kAnnotInk = 3,
    kAnnotLine = 4,
    kAnnotPolygon = 5,
    kAnnotPolyLine = 6,
    kAnnotTextMarkup = 7,  // and any other subtype given by name
    kAnnotCaret = 8,
    kAnnotFreeText = 9,
    kAnnotStamp = 10,
    kAnnotText = 11,
    kAnnotWatermark = 12,
    kAnnotFileAttachment = 13,
    kAnnot3D = 14,
    kAnnotRichMedia = 15,
    kAnnotPlainSquare = 16,
    kAnnotScreen = 17,
    kAnnotReview = 18,
    kAnnotImported = 19
};

// How a destination fits its page: shared by links, bookmarks, named destinations and actions.
enum DestFit : int32_t {
    kFitXYZ = 0,
    kFitPage = 1,
    kFitH = 2,
    kFitV = 3,
    kFitR = 4,
    kFitB = 5,
    kFitBH = 6,
    kFitBV = 7
};

// What follows the page in a destination, as its file has it: only here a 0 differs from "leave it as it is". Null for
// a destination that was made here.
using DestinationTail = IPtr<IPdfArray>;

// Properties that the setters have changed; their present values replace those of the annotation's dictionary.
enum AnnotChange : int32_t {
    kChangeInteriorColor = 0,
    kChangeColor = 1,
    kChangeBorderStyle = 2,
    kChangeFlags = 3,
    kChangeOpen = 4
};

struct RichMediaAsset {
    std::string name;
    std::string data;
};

// One annotation. An imported one keeps its copied dictionary; the fields beside it answer questions without looking
// into it, and changes go to `changeKeys` and `extraEntries`.
struct AnnotRecord {
    int32_t kind = kAnnotLink;
    int32_t pageIndex = 0;  // from 0; -1 once deleted or taken off its page
    int32_t handle = 0;     // imported ones count from 0
    Rect rect;              // as given: corners in any order
    bool deleted = false;   // the record stays
    int32_t pageBeforeDeletion = -1;
    std::vector<int32_t> furtherPageIndices;
    std::string subtypeName;
    int32_t ocHandle = 0;

    // Texts as PDF strings hold them.
    std::string author;  // /T; a field's name for a widget
    std::string contents, subject, uniqueName, creationDate, modDate, reviewState, stateModel;

    bool hasColor = false, hasInteriorColor = false;
    int32_t color = 0, interiorColor = 0;  // 0x00BBGGRR
    float opacity = 1.0f;
    bool hasFlags = false;
    int32_t annotFlags = 0;
    bool popupOpen = false;
    bool isMarkup = false;
    int32_t iconIndex = -1;
    std::string iconName;
    bool hasBorderWidth = false;  // given by /BS
    double borderWidth = 0;
    float shownBorderWidth = -1.0f;  // from /BS or /Border; -1 when neither says
    int32_t borderStyle = 0;         // 0 solid, 1 beveled, 2 inset, 3 underline, 4 dashed
    std::string borderStyleName;
    int32_t highlightMode = 0;  // 0 N, 1 I, 2 O, 3 P
    std::vector<float> quadPoints, vertices;
    int32_t lineEnds[2] = {0, 0};

    // Links
    int32_t linkKind = 0;  // 0 a page of this document, 2 URI, 3 another file
    int32_t destPage = 0;  // from 1, of an authored link
    int32_t destFit = kFitPage;
    double destValues[4] = {0, 0, 0, 0};
    std::string destName, uri, fileName;
    SourcePage importedDestPage;  // where an imported link leads; its dictionary says the same by a page placeholder

    // Replies and pop-ups, by handle
    bool hasInReplyTo = false;
    int32_t inReplyToHandle = 0;
    int32_t popupHandle = -1;
    int32_t parentHandle = -1;
    bool pendingPopup = false;  // write a pop-up with this annotation
    bool isReply = false;

    // Imported annotations
    IPtr<IPdfDict> importedDict;
    int32_t importedObject = 0;   // number in the object table by which other objects refer to it
    int32_t sourcePosition = -1;  // in the source page's /Annots

    // What the property setters leave for the writer
    std::vector<int32_t> changeKeys;         // AnnotChange
    std::vector<PdfDictEntry> extraEntries;  // a null object takes the entry away
    int32_t templateHandle = -1;             // its appearance
    bool needsAppearance = false;            // it has none, or one that no longer shows its properties

    // Authored annotations
    std::vector<double> points;  // x, y pairs: the first ink stroke, or the ends of a line
    std::vector<std::vector<double>> moreStrokes;
    std::string stampName, stampLanguage;
    bool noteOpen = false;
    int32_t alignment = -1;
    bool hasCalloutBox = false;
    double calloutBox[4] = {0, 0, 0, 0};
    double captionFontSize = 9.0;
    int32_t attachedFile = 0;  // from 1

    // 3D and rich media
    std::string model3D, model3DSubtype, instantiateScript;
    bool hasActivation = false;
    int32_t activateOn = 0, activatedState = 1, deactivateOn = 0, deactivatedState = 0;
    bool showToolbar = false, showNavigation = false;
    std::vector<RichMediaAsset> assets;
};

struct AnnotList : HandleList<AnnotRecord, &AnnotRecord::handle> {
    int32_t nextHandle = 1;  // one past the highest handle of an annotation or field
    int32_t nextImportedHandle = 0;
    int32_t lastHandle = 0;  // of the annotation made last
};

}  // namespace tavro
