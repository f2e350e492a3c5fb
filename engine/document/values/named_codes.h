#pragma once

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <span>
#include <string_view>

// Codes of the records and the names under which files hold them. A code is the position of its name.
namespace tavro {

// The catalogue and its viewer preferences (ISO 32000-2, 7.7.2 and 12.2).
constexpr const char* kPageLayouts[] = {"SinglePage",     "OneColumn",   "TwoColumnLeft",
                                        "TwoColumnRight", "TwoPageLeft", "TwoPageRight"};
constexpr const char* kPageModes[] = {"UseNone", "UseOutlines", "UseThumbs", "FullScreen", "UseOC", "UseAttachments"};
constexpr const char* kDuplexModes[] = {"", "Simplex", "DuplexFlipShortEdge", "DuplexFlipLongEdge"};
constexpr const char* kViewerFlags[] = {"HideToolbar", "HideMenubar",  "HideWindowUI",  // by their bits
                                        "FitWindow",   "CenterWindow", "DisplayDocTitle"};

constexpr const char* kPageLabelStyles[] = {"D", "R", "r", "A", "a"};

// The number of names when it is none of them.
constexpr int32_t CodeOfName(std::span<const char* const> names, std::string_view name) {
    return static_cast<int32_t>(std::ranges::find(names, name) - names.begin());
}

// The names of blend modes, from 1 on: 0 leaves the mode as it is.
constexpr const char* kBlendModes[] = {"Normal",    "Color",      "ColorBurn", "ColorDodge", "Darken",     "Difference",
                                       "Exclusion", "HardLight",  "Hue",       "Lighten",    "Luminosity", "Multiply",
                                       "Overlay",   "Saturation", "Screen",    "SoftLight"};

// The kinds of destinations by DestFit, with how many numbers follow the name.
struct DestinationFit {
    std::string_view name;
    int numbers;
};
constexpr DestinationFit kDestinationFits[] = {{"XYZ", 3},  {"Fit", 0},  {"FitH", 1},  {"FitV", 1},
                                               {"FitR", 4}, {"FitB", 0}, {"FitBH", 1}, {"FitBV", 1}};

constexpr int32_t DestFitCode(std::string_view name) {  // kFitXYZ for an unknown one
    const DestinationFit* found = std::ranges::find(kDestinationFits, name, &DestinationFit::name);
    return found == std::end(kDestinationFits) ? 0 : static_cast<int32_t>(found - kDestinationFits);
}

}  // namespace tavro
