#pragma once

#include <memory>
#include <set>
#include <string>
#include <tuple>

#include "engine/cos/object_source.h"
#include "engine/document/object_cache.h"

namespace tavro {

// What an appearance stream paints, in plain numbers.
struct ShownThings {
    struct TextLook {
        int32_t color, size;  // 0x00BBGGRR, and tenths of a point
        bool bold, italic;
        auto operator<=>(const TextLook&) const = default;
    };
    std::set<int32_t> strokeColors, fillColors;  // of paths
    double thinnest = 0, widest = 0;             // of their strokes
    bool isDashed = false;                       // some of them
    int32_t paths = 0, lines = 0, curves = 0, rectangles = 0;
    std::u16string text;  // with blanks and line breaks where they are seen
    uint32_t codes = 0;   // a sum of its letters as the fonts number them
    std::set<TextLook> textLooks;
    std::string font;        // that of the first text, without a subset tag
    int32_t fontObject = 0;  // and its number, when it stands in the document's own table
    bool hasImage = false;   // or a shading or a pattern
    bool isBlended = false;  // some path is painted with a blend mode
    float opacity = 0;       // of what is the most opaque
};
std::shared_ptr<const ShownThings> WhatFormShows(ObjectCache& cache, const ObjectSource& source,
                                                 const IPtr<IPdfStreamObj>& form);

// The embedded font in which a free text's appearance is set, when it serves for most of its contents and this computer
// does not have the one that the entries name; else null.
IPtr<IPdfObj> EmbeddedTextFont(ObjectCache& cache, const ObjectSource& source, const IPtr<IPdfDict>& annotation,
                               const IPtr<IPdfStreamObj>& form);

// Whether a free text has a background (/C) that its appearance, `form`, leaves out: some programs keep another colour
// there.
bool HasUnseenBackground(ObjectCache& cache, const ObjectSource& source, const IPtr<IPdfDict>& annotation,
                         const IPtr<IPdfStreamObj>& form);

// Whether an appearance leaves out the border that a free text has by the standard when its entries do not mention one.
bool HasUnseenBorder(ObjectCache& cache, const ObjectSource& source, const IPtr<IPdfDict>& annotation,
                     const IPtr<IPdfStreamObj>& form);

// The colour of a line's endings when its appearance, `form`, alone says that they are filled like the line itself: for
// long this program drew them so. Without an appearance they are open.
int32_t UnsaidFillOfEnds(ObjectCache& cache, const ObjectSource& source, const IPtr<IPdfDict>& annotation,
                         const IPtr<IPdfStreamObj>& form);

// Whether an annotation's appearance, `form`, shows more than its other entries say: a tablet's swelling stroke, the
// result beside a line, words in several styles. Drawn anew from the entries, that would be lost.
bool ShowsMoreThanEntries(ObjectCache& cache, const ObjectSource& source, const IPtr<IPdfDict>& annotation,
                          const IPtr<IPdfStreamObj>& form);

// Whether a free text that is drawn anew with other words looks as `form` does in all others.
bool KeepsTextLook(ObjectCache& cache, const ObjectSource& source, const IPtr<IPdfDict>& annotation,
                   const IPtr<IPdfStreamObj>& form);

}  // namespace tavro
