#pragma once

#include <cstdint>

#include "engine/document/document.h"

namespace tavro {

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
};

IPtr<IPdfDict> NewExtGState(const ExtGStateSettings& settings);

// Handles count from 1.
int32_t CreateExtGState(TTavroPdfDoc& doc, const ExtGStateSettings& settings);
bool SetExtGState(TTavroPdfDoc& doc, int32_t handle);

}  // namespace tavro
