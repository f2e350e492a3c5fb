#pragma once

#include <memory>
#include <optional>
#include <string>

#include "engine/api/geometry.h"
#include "engine/cos/object_source.h"

namespace tavro {

// All that drawing or reading a page needs, wherever its objects live: an opened file (nothing is copied for looking at
// a page) or the document's own table.
struct PageContent {
    ObjectSource source;
    std::shared_ptr<const void> owner;  // keeps the source alive
    IPtr<IPdfDict> page;                // the page dictionary, where there is one
    IPtr<IPdfDict> resources;
    std::string content;  // filters undone, streams joined by a line feed
    PageGeometry geometry;
};

// A form drawn on top of a page, such as an annotation's appearance. It may come from another document.
struct ExtraForm {
    ObjectSource source;
    IPtr<IPdfStreamObj> form;
    Matrix toUser;  // from where the form's own matrix leads to the page's user space
    std::shared_ptr<const void> owner;
    bool isDrawing = false;             // a stamp, a shape, ink, a callout: what it says belongs to its picture
    std::optional<Rect> whiteBox = {};  // that hides what is below
    std::optional<Rect> tick = {};      // a field that is on, perhaps without a form: see PageText::ticks
};

// A page of an opened file, straight from its reader.
bool ReadPageContent(PdfParserContext& file, int32_t pageIndex, PageContent& result);

// How the page is shown, from its dictionary with what it inherits.
PageGeometry ReadPageGeometry(const ObjectSource& source, const IPtr<IPdfDict>& page);

class TTavroPdfDoc;

// A page of a document, from 0: out of its file while nothing has been copied, else out of the document's table. Needs
// the document's lock for reading; when `source` names a file the result stays good without it. The dictionary's
// /Annots count until the page's annotations have been imported; from then on PageAnnotations says what lies on the
// page.
bool PageContentOf(const TTavroPdfDoc& doc, int32_t pageIndex, PageContent& result);

}  // namespace tavro
