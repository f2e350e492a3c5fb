#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "engine/document/document.h"

namespace tavro {

constexpr const char* kRenderingIntents[] = {"AbsoluteColorimetric", "Perceptual", "RelativeColorimetric",
                                             "Saturation"};

// How a device is to treat colours: by two or more samples of a function, or else as the mode says.
struct DeviceFunction {
    enum Mode { Unset, Identity /* for the transfer only */, Default } mode = Unset;
    std::string samples{};
};

struct HalftoneScreen {
    double frequency = 60, angle = 0;
    int32_t spot = 0;  // 1 line, 2 round, 3 ellipse, 4 diamond, 5 square, 6 cross, else a simple dot
};

struct SoftMaskSettings {
    int32_t form = 0;        // the handle of a template that is a transparency group
    bool luminosity = true;  // else its alpha counts
    int32_t backdrop = 0;    // 0x00BBGGRR
};

// What an extended graphics state sets. Everything may be left as it is: flags by anything but 0 and 1, the intent by
// anything but 0 to 3, the tolerances by less than 0.
struct ExtGStateSettings {
    double fillAlpha = 1, strokeAlpha = 1;  // up to 1
    int32_t blendMode = 0;                  // 0 leaves it; the others stand at TExtGStateParams
    bool alphaIsShape = false;
    int32_t fillOverprint = -1, strokeOverprint = -1, overprintMode = -1, strokeAdjustment = -1, textKnockout = -1;
    int32_t renderingIntent = -1;  // absolute, perceptual, relative, saturation
    double flatness = -1, smoothness = -1;
    bool noSoftMask = false;  // ends one that is in force

    // The following settings need objects of a document.
    std::optional<SoftMaskSettings> softMask{};
    int32_t softMaskState = 0;  // a state whose soft mask, if it has one, is taken in place of all else
    DeviceFunction transfer{}, blackGeneration{}, undercolorRemoval{};
    std::optional<HalftoneScreen> halftone{};
    bool defaultHalftone = false;
};

IPtr<IPdfDict> NewExtGState(const ExtGStateSettings& settings);

// Handles count from 1.
int32_t CreateExtGState(TTavroPdfDoc& doc, const ExtGStateSettings& settings);
bool SetExtGState(TTavroPdfDoc& doc, int32_t handle);

}  // namespace tavro
