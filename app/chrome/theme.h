#pragma once

// Colours and measures of the window. Colours are 0x00BBGGRR, lengths physical pixels.

#include <cstdint>

#include "platform/base/geometry.h"

namespace rireriredor {

struct Palette {
    COLORREF background, text, secondaryText, hoverFill, pressedFill, border, separator, accent;
};

bool IsDarkMode();
void SetDarkMode(bool dark);  // repaints nothing
// The light or the dark palette as dialogs and tools use it, whatever the skin.
const Palette& BasePalette();
// The palette in force, with the skin's accent.
const Palette& CurrentPalette();

// Skins 0 to 9 are given, 10 is the user's own colour. An index out of range means 0.
constexpr int32_t kSkinCount = 11, kCustomSkin = 10;
COLORREF SkinColor(int32_t skin);
int32_t CurrentSkin();
void SetSkin(int32_t skin);
void SetCustomSkinColor(COLORREF colour);  // changed where it is too dark to tell from text, or too light for white

// What the chrome itself paints with.
struct ChromeColours {
    COLORREF window, text, secondaryText, disabledText, hover, pressed, border, separator;
    COLORREF band;    // caption, tab row, rail, status bar
    COLORREF accent;  // the chosen tab, the File button: the skin's, as far as letters can be read in it
    COLORREF accentHover;
    COLORREF onAccent;  // letters on those two
    COLORREF picture;   // icons
};
const ChromeColours& CurrentChromeColours();

COLORREF Mix(COLORREF from, COLORREF to, double share);  // share 0 gives `from`, 1 `to`

// A length at 96 dpi in pixels.
constexpr int ScaleToDpi(int length, int dpi) {
    return (dpi * length + 48) / 96;
}

}  // namespace rireriredor
