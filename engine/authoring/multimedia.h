#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/document/document.h"

// New annotations that show 3D artwork and other media (ISO 32000-2, 13). Each function gives a handle. Texts are PDF
// text strings.
namespace tavro {

struct View3DRecord {
    struct Projection {
        bool perspective = true;
        int32_t clipCode = -1;   // /CS: 0 W, 1 M, 2 Min, 3 F
        double cd = 0, fov = 0;  // /CD and /FOV; 0 for none
    };
    std::string name;
    std::array<double, 12> matrix{1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0};  // from the camera to the world
    double orbit = 0;
    int32_t renderMode = -1, lighting = -1;  // positions among the standard's names in the order of the alphabet
    std::optional<Projection> projection;
    std::optional<int32_t> backgroundColor;
};
struct Activation3D {
    enum { OnPageOpen, OnPageVisible, OnClick } activateOn = OnPageOpen;
    bool isLive = false;  // else only instantiated
    enum { OnPageClose, OnPageInvisible, OnCommand } deactivateOn = OnPageClose;
    enum { Uninstantiated, Instantiated, Live } deactivatedState = Uninstantiated;
    bool showToolbar = false, showNavigation = false;
};
struct Artwork3D {
    std::string model, modelSubtype;  // U3D unless it says otherwise
    std::string uniqueName, author, instantiateScript;
    std::vector<View3DRecord> views;
    int32_t defaultView = -1;
    std::optional<Activation3D> activation;
};
int32_t Add3DAnnot(TTavroPdfDoc& doc, TTavroPdfPage& page, const Rect& rect, const Artwork3D& artwork);

struct RichMediaAsset {
    std::string name, data;
};
int32_t AddRichMediaAnnot(TTavroPdfDoc& doc, TTavroPdfPage& page, const Rect& rect, std::vector<RichMediaAsset> assets);

}  // namespace tavro
