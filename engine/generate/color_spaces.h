#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "engine/generate/content_builder.h"

namespace tavro {

// A colour mode is one of these, or the handle of a colour space. Any other counts as RGB.
enum DeviceColorMode : int32_t { kColorRgb = 0, kColorCmyk = 1, kColorGray = 2 };
const char* DeviceSpaceName(int32_t colorMode);
// The components of a colour from 0 to 1, out of a byte for each, the first one lowest.
std::vector<double> DeviceComponents(int32_t colorMode, int32_t color);
// Red, green and blue from 0 to 1 as a colour of that device space (ISO 32000-2, 10.4.2).
IPtr<IPdfArray> ColorInMode(const std::array<double, 3>& rgb, int32_t colorMode);

// Each kind reads the fields below its name (ISO 32000-2, 8.6.5 and 8.6.6).
struct ColorSpaceDefinition {
    enum Kind { Indexed, ICCBased, CalGray, CalRGB, Lab, DeviceN, Separation } kind = Indexed;
    int32_t baseMode = kColorRgb;  // of a palette; the alternate of inks, which has to be a device's

    // Indexed
    int32_t hival = 0;
    std::string lookup{};
    // ICCBased; without a profile it is the device's space
    int32_t components = 3;
    std::string profile{};
    // CalGray, CalRGB and Lab
    std::array<float, 3> whitePoint{0.9505f, 1, 1.089f}, gamma{1, 1, 1};
    std::optional<std::array<float, 3>> blackPoint{};
    std::array<float, 9> matrix{1, 0, 0, 0, 1, 0, 0, 0, 1};
    std::array<float, 4> range{-100, 100, -100, 100};
    // DeviceN; without a program it is the alternate space
    std::vector<std::string> names{};
    std::string tintProgram{};                                 // a PostScript calculator function with its braces
    std::vector<std::pair<std::string, int32_t>> colorants{};  // with the handles of their separations
    std::optional<int32_t> processMode{};
    std::vector<std::string> processComponents{};
    // Separation
    std::string spotName{};
    int32_t color = 0;  // at full tint, packed
};

int32_t AddColorSpace(TTavroPdfDoc& doc, const ColorSpaceDefinition& definition);  // its handle

// Sets the fill or stroke colour in any mode. `color` has a byte for each component, the first one lowest.
void WriteColor(TTavroPdfDoc& doc, ContentBuilder& target, bool fill, int32_t colorMode, int32_t color);

}  // namespace tavro
