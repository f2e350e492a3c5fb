#pragma once

#include <optional>
#include <string>

#include "engine/annots/appearance_text.h"

// The one generator of annotations' appearances, for screen, print and file. It draws from their entries alone.
namespace tavro {

enum class RectFit {
    Tight,  // the rectangle becomes what the drawing needs
    Grow,   // it only grows to hold it
    Keep    // it stays as another program has chosen it, unless that would cut something off
};

struct GeneratedAppearance {
    IPtr<IPdfStreamObj> form;  // in the page's user space; its /BBox is `rect`
    Rect rect;
    Rect inner;  // where the shape or the text itself lies
    bool isBlank = false;
};

// Draws an annotation; nothing for a kind that is not drawn here. `fonts` say whether it is to be kept or only looked
// at.
std::optional<GeneratedAppearance> GenerateAnnotAppearance(const TextFonts& fonts, const IPtr<IPdfDict>& annotation,
                                                           int pageRotation, RectFit fit = RectFit::Grow);

// A form XObject that shows another one, which fills `box`; and one that shows another as a transparency group with an
// opacity, and lets what lies below show through it.
IPtr<IPdfStreamObj> FormShowing(const char* name, const IPtr<IPdfObj>& form, const Rect& box);
constexpr char kFadedName[] = "Faded";
IPtr<IPdfStreamObj> FadedForm(const IPtr<IPdfStreamObj>& form, const Rect& box, double opacity,
                              bool multiplies = false);

}  // namespace tavro
