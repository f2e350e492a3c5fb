#pragma once

#include <cstdint>
#include <initializer_list>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/api/geometry.h"
#include "engine/document/api/handle_registry.h"
#include "engine/document/pages/content_writer.h"
#include "engine/document/records/dict_entry.h"
#include "engine/document/source/source_page.h"

namespace tavro {

class ImportSource;
class TTavroPdfDoc;

// Entries of a page dictionary that the document holds in another way (/B belongs to the article threads). The others
// are kept as they are.
inline const std::initializer_list<std::string_view> kModelledPageEntries = {
    "Type",   "Parent",   "Resources", "MediaBox", "CropBox", "BleedBox",      "TrimBox", "ArtBox",
    "Rotate", "UserUnit", "Contents",  "Annots",   "Tabs",    "StructParents", "B"};

// A page of a document, or the drawing surface of a template. Boxes and rotation are kept as they are in the file;
// Geometry() says how the page is shown.
class TTavroPdfPage : public LObject {
  public:
    TTavroPdfPage(double width, double height);
    ~TTavroPdfPage() override;

    PageGeometry Geometry() const;
    int32_t NormalisedRotation() const;             // 0 to 359
    int32_t Index() const { return index_; }        // in the document, from 0; -1 outside
    TTavroPdfDoc* Owner() const { return owner_; }  // null outside
    int32_t Id() const { return id_; }              // from 1, for as long as the document lives; 0 for a template's

    double width, height;
    int32_t rotation = 0;
    double userUnit = 1;
    std::optional<Rect> mediaBox, cropBox, bleedBox, trimBox, artBox;
    int32_t structParents = -1;
    std::string tabs;

    // Null until something was drawn or the page's content was copied. Content that still stands in the source is
    // not here: ContentWriter(page) copies it first, PageContentOf reads it where it is.
    std::unique_ptr<ContentStreamWriter> writer;
    bool drawnOn = false;         // what came from the file is kept apart from what is drawn behind it
    int32_t resourcesObject = 0;  // in the object table: a dictionary of this page alone; 0 while there is none
    std::vector<IPtr<IPdfDict>> viewports;
    std::vector<int32_t> annotations;  // their handles, from the bottom to the top; deleted ones keep their places

    struct Thumbnail {
        int32_t width = 0, height = 0;
        std::string pixels;  // red, green and blue
    } thumbnail;
    std::vector<std::string> privateObjects;  // each in PDF syntax
    int32_t separation = 0;                   // the colour space whose plate this page is

    // Pages that came from a file
    SourcePage sourcePage;
    std::shared_ptr<ImportSource> source;  // for as long as something is pending
    bool contentPending = false;           // content, resources and `otherEntries`
    bool annotationsPending = false;
    OtherEntries otherEntries;  // /Group, /Trans, /AA, /PieceInfo, ...

  private:
    friend class TTavroPdfDoc;
    int32_t index_ = -1, id_ = 0;
    int32_t indexBeforeRemoval_ = -1;
    bool stoodForSource_ = false;  // when it was removed: it was the page that PageOfSource found
    TTavroPdfDoc* owner_ = nullptr;
};

}  // namespace tavro
