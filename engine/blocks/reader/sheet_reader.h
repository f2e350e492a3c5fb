#pragma once

#include <functional>
#include <span>
#include <string>

#include "engine/blocks/sheet/page_sheet.h"
#include "engine/content/editing/visible_content.h"
#include "engine/content/reading/page_ink.h"
#include "engine/content/reading/text_layout.h"

namespace tavro {

// What annotations do to the text below them, in the page's user space.
struct TextMark {
    enum class Kind : uint8_t { Link, Highlight, Underline, StrikeOut } kind = Kind::Link;
    Rect box;
    uint32_t color = 0;
    std::string link = {};
    int32_t linkedPage = 0;
    Point linkedPoint = {};  // on that page as it is shown
};

// Whether text that isn't level may stand in a box for itself: watermarks, and the headings of narrow columns. Else
// what is aslant belongs to a drawing.
bool HasTextAslant(const Sheet& sheet, const Rect& box);

// `readVisible` is asked on few pages, as it reads the page once more.
PageSheet MakeSheet(const PageText& page, const TextFlow& flow, const PageInk& ink, const PageGeometry& geometry,
                    std::span<const TextMark> marks, bool isTextAlone,
                    const std::function<VisibleContent()>& readVisible);

// Leads from the page as it is shown, y down, to the sheet.
Matrix ShownToSheet(const PageGeometry& geometry, int32_t quarterTurn, bool isMirrored);

}  // namespace tavro
