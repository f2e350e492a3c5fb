/*
 * Derives the colours that the window paints with from a light or dark palette and a skin. One
 * static Theme holds the mode, the chosen skin and the results. The setters change an input and
 * run Rebuild, which works out the palette and chrome colours anew and hands some of them to the
 * desktop controls; the getters read what is stored. CurrentPalette and CurrentChromeColours
 * return references into that Theme, so a later setter changes what a kept reference shows.
 */
#include "app/chrome/theme.h"

#include <array>
#include <cmath>

#include "platform/ui/program.h"

namespace rireriredor {
namespace {

constexpr Palette kLight = {0xFAFAFA, 0x1C1A1A, 0x645C5C, 0xFEE9ED, 0xFED6DD, 0xE6E2E2, 0xD4CECE, 0x595652};
constexpr Palette kDark = {0x242020, 0xF0ECEC, 0xC0B6B6, 0x54343A, 0x6E404A, 0x3A3434, 0x484040, 0x141212};

constexpr double kLeastLuminance = 0.12, kLeastOnWhite = 2.5;  // of a colour of the user's own
constexpr double kLegible = 4.5, kLively = 7;  // contrasts: of text, and of pictures that must not look disabled

struct Theme {
    bool dark = false;
    int32_t skin = 0;
    std::array<COLORREF, kSkinCount> skins = {RGB(0x7C, 0x3A, 0xED),
                                              RGB(0x4F, 0x46, 0xE5),
                                              RGB(0x25, 0x63, 0xEB),
                                              RGB(0x0D, 0x94, 0x88),
                                              RGB(0x16, 0xA3, 0x4A),
                                              RGB(0xD9, 0x77, 0x06),
                                              RGB(0xEA, 0x58, 0x0C),
                                              RGB(0xDC, 0x26, 0x26),
                                              RGB(0xDB, 0x27, 0x77),
                                              RGB(0x47, 0x55, 0x69),
                                              0x0047CB};
    Palette palette = kLight;
    ChromeColours chrome{};
};

// Runs from 0 for black to 1 for white, since the three weights add up to 1.
double Luminance(COLORREF colour) {
    const auto linear = [](int value) {
        const double v = value / 255.0;
        return v <= 0.04045 ? v / 12.92 : std::pow((v + 0.055) / 1.055, 2.4);
    };
    return 0.2126 * linear(GetRValue(colour)) + 0.7152 * linear(GetGValue(colour)) + 0.0722 * linear(GetBValue(colour));
}

// The lighter colour must come first: white against black gives 1.05 / 0.05 = 21, and swapped
// arguments give less than 1.
double Contrast(COLORREF light, COLORREF dark) {
    return (Luminance(light) + 0.05) / (Luminance(dark) + 0.05);
}

// A colour as much lighter as it takes to be told from a dark ground.
COLORREF Lightened(COLORREF colour, COLORREF ground, double contrast) {
    COLORREF light = colour;
    // Each step mixes from the given colour, not from the last mix, so step 18 is 90 percent
    // white. If the contrast isn't reached by then, that last mix is returned.
    for (int step = 1; step <= 18 && Contrast(light, ground) < contrast; ++step) {
        light = Mix(colour, RGB(255, 255, 255), 0.05 * step);
    }
    return light;
}

// A colour as much darker as it takes to be read on a light ground.
COLORREF Darkened(COLORREF colour, COLORREF ground, double contrast) {
    COLORREF shown = colour;
    for (int step = 1; step <= 18 && Contrast(ground, shown) < contrast; ++step) shown = Mix(colour, 0, 0.05 * step);
    return shown;
}

// Hover and pressed fills are given for the first skin; the others take the same share of their colour.
void Rebuild(Theme& theme) {
    constexpr COLORREF kWhite = RGB(255, 255, 255), kBlack = 0;
    const bool dark = theme.dark;
    const COLORREF skin = theme.skins[static_cast<size_t>(theme.skin)];
    // Copied afresh each time, because the fills and the accent are overwritten further down.
    theme.palette = dark ? kDark : kLight;
    ChromeColours& chrome = theme.chrome;
    chrome.window = theme.palette.background;
    chrome.text = theme.palette.text;
    chrome.secondaryText = theme.palette.secondaryText;
    chrome.disabledText = dark ? RGB(0x62, 0x62, 0x6C) : RGB(0xA8, 0xA8, 0xB0);
    chrome.border = theme.palette.border;
    chrome.separator = theme.palette.separator;
    chrome.band = dark ? RGB(0x26, 0x26, 0x2B) : RGB(0xF1, 0xF1, 0xF4);
    // The band is the harder ground: darker than the window in light mode, lighter than it in dark
    // mode. An accent that is legible on the band is therefore legible on the window too, and so
    // are the onAccent letters on the accent.
    chrome.accent =
        dark ? Lightened(Mix(skin, kWhite, 0.15), chrome.band, kLegible) : Darkened(skin, chrome.band, kLegible);
    chrome.accentHover = Mix(chrome.accent, dark ? kWhite : kBlack, 0.12);
    chrome.onAccent = dark ? chrome.window : kWhite;
    chrome.picture = dark ? Lightened(Mix(skin, kWhite, 0.38), chrome.window, kLively) : Mix(skin, kBlack, 0.12);
    chrome.hover = theme.palette.hoverFill;
    chrome.pressed = theme.palette.pressedFill;
    if (!theme.skin) {
        chrome.picture = dark ? RGB(0xA7, 0x8B, 0xFA) : RGB(0x6D, 0x28, 0xD9);
    } else {
        chrome.hover = Mix(dark ? chrome.window : kWhite, skin, dark ? 0.24 : 0.12);
        chrome.pressed = Mix(dark ? chrome.window : kWhite, skin, dark ? 0.40 : 0.24);
    }
    theme.palette.hoverFill = chrome.hover;
    theme.palette.pressedFill = chrome.pressed;
    theme.palette.accent = dark ? chrome.accent : skin;

    desktop::Colours controls = desktop::DefaultColours(dark);
    controls.hover = chrome.hover;
    controls.pressed = chrome.pressed;
    controls.accent = chrome.accent;
    desktop::SetColours(controls);
}

// Rebuild takes the Theme as an argument and must not call Current: the first call runs it while
// the static is still being initialised.
Theme& Current() {
    static Theme theme = [] {
        Theme first;
        Rebuild(first);
        return first;
    }();
    return theme;
}

size_t ValidSkin(int32_t skin) {
    return skin < 0 || skin >= kSkinCount ? 0 : static_cast<size_t>(skin);
}

}  // namespace

// Channels are mixed one by one and rounded: from 0 to 255 at share 0.05 gives 12.75, so 13. Keep
// the share within 0 to 1, or a channel can leave its byte.
COLORREF Mix(COLORREF from, COLORREF to, double share) {
    const auto channel = [&](int a, int b) { return static_cast<int>(std::lround(a + (b - a) * share)); };
    return RGB(channel(GetRValue(from), GetRValue(to)), channel(GetGValue(from), GetGValue(to)),
               channel(GetBValue(from), GetBValue(to)));
}

bool IsDarkMode() {
    return Current().dark;
}

void SetDarkMode(bool dark) {
    Current().dark = dark;
    Rebuild(Current());
}

const Palette& BasePalette() {
    return IsDarkMode() ? kDark : kLight;
}

const Palette& CurrentPalette() {
    return Current().palette;
}

const ChromeColours& CurrentChromeColours() {
    return Current().chrome;
}

COLORREF SkinColor(int32_t skin) {
    return Current().skins[ValidSkin(skin)];
}

int32_t CurrentSkin() {
    return Current().skin;
}

void SetSkin(int32_t skin) {
    Current().skin = static_cast<int32_t>(ValidSkin(skin));
    Rebuild(Current());
}

void SetCustomSkinColor(COLORREF colour) {
    COLORREF light = colour;
    // Black passes at step 8 as RGB(102, 102, 102); at step 7 its luminance is still about 0.10.
    for (int step = 1; step <= 18 && Luminance(light) < kLeastLuminance; ++step) {
        light = Mix(colour, RGB(255, 255, 255), 0.05 * step);
    }
    // White letters stand on it, and its own letters on white.
    COLORREF shown = light;
    // White stops at step 8 as RGB(153, 153, 153), a contrast of about 2.8; step 7 gives about
    // 2.4.
    for (int step = 1; step <= 18 && Contrast(RGB(255, 255, 255), shown) < kLeastOnWhite; ++step) {
        shown = Mix(light, 0, 0.05 * step);
    }
    Current().skins[kCustomSkin] = shown;
    // While another skin is in force the colour is just stored; SetSkin rebuilds when this one is
    // chosen.
    if (Current().skin == kCustomSkin) Rebuild(Current());
}

}  // namespace rireriredor
