#pragma once

#include <functional>
#include <optional>
#include <string_view>
#include <vector>

#include "engine/document/document.h"
#include "engine/document/records/form_records.h"
#include "engine/render/page_renderer.h"

namespace tavro {

// Where the picture goes, and what is to stay out of it.
struct AppearanceOptions {
    int pageRotation = 0;                   // which annotations with the NoRotate flag don't follow
    bool printing = false;                  // annotations for the screen stay away, and those without the Print flag
    bool printsWhatIsFilledIn = false;      // but not fields that the user has filled in
    bool withTicks = false;                 // fields that are on have ExtraForm::tick, whatever they draw
    bool skipTextAnnots = false;            // Text annotations stay away
    bool skipComments = false;              // so does all that carries a remark, but not fields and links
    bool skipAuthoredAppearances = false;   // and those that were made here or show a template
    std::vector<int32_t> skipHandles = {};  // and these
    std::function<bool(std::string_view kind, const Rect&)> takes = {};  // when set, all that it does not take
    FormDefaults form{};           // for fields and texts that come without an appearance
    ObjectCache* cache = nullptr;  // for their fonts
};

// A form moved and stretched so that it fills a rectangle of the page; nothing when either is empty.
std::optional<ExtraForm> FormInRect(const ObjectSource& source, const IPtr<IPdfStreamObj>& form, const Rect& rect);

// The annotation as a form that fills its rectangle; nothing when it is hidden or there is nothing to see.
std::optional<ExtraForm> ReadAnnotAppearance(const ObjectSource& source, const IPtr<IPdfDict>& annotation,
                                             const AppearanceOptions& options = {});

// All annotations of a page, in the order in which they lie on it.
std::vector<ExtraForm> PrepareAnnotAppearances(const PageContent& page, const OptionalContent* layers,
                                               const AppearanceOptions& options = {});

// Prepares a page of a document, from 0, with the annotations that it has now. Comments that the user has hidden are
// neither drawn nor read.
std::vector<ExtraForm> PrepareAnnotAppearances(const TTavroPdfDoc& doc, int32_t pageIndex,
                                               const OptionalContent* layers = nullptr,
                                               const AppearanceOptions& options = {});

}  // namespace tavro
