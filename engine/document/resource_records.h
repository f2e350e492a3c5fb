#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/api/geometry.h"
#include "engine/document/page.h"
#include "engine/document/source_page.h"

namespace tavro {

struct ImageRecord {
    std::string resourceName;  // "Im" and its number
    int32_t handle = 0;        // from 1
    uint32_t width = 0, height = 0;
    int32_t bitsPerComponent = 8;
    int32_t components = 3;
    bool isJpeg = false;  // `data` is the file as it was read
    std::string data;
    std::string filterName;  // `data` is encoded with it already
    bool invertedCmyk = false;
    std::string alphaPlane;  // 8 bits for each pixel; empty when opaque
    std::vector<int32_t> colorKeyMask;
    std::vector<double> decode;
    bool interpolate = false;
    int32_t ocHandle = 0;
    bool hasRenderingIntent = false;
    int32_t renderingIntent = 0;
    int32_t compression = 1;
    double placedWidth = 0, placedHeight = 0;  // the largest size at which it was drawn
    int32_t objectNumber = 0, softMaskObjectNumber = 0;
};

// A Form XObject: drawn through the API on a page of its own, or made from a page of an opened file.
struct TemplateRecord {
    int32_t handle = 0;
    int32_t importedObject = 0;  // in the object table
    SourcePage sourcePage;
    Rect bbox{0, 0, 612, 792};
    std::string resourceName;  // "Tpl" and its handle
    int32_t ocHandle = 0;
    bool authored = false;
    bool deleted = false;
    bool watermark = false;
    std::unique_ptr<TTavroPdfPage> page;
    bool hasMatrix = false;
    Matrix matrix;
    bool transparencyGroup = false, isolated = false, knockout = false;
    int32_t groupColorSpace = 0;
    int32_t objectNumber = 0;
};

struct ColorSpaceRecord {
    int32_t handle = 0;
    std::string resourceName;
    int32_t kind = 0;  // 0 Indexed, 1 ICCBased, 2 CalGray, 3 CalRGB, 4 Lab, 5 DeviceN, 6 Separation
    int32_t components = 0;
    int32_t baseMode = 0;  // 1 CMYK, 2 grey, else RGB
    int32_t baseHandle = -1;
    int32_t hival = 0;
    std::string lookup, profile;
    double whitePoint[3] = {0, 0, 0};
    bool hasBlackPoint = false;
    double blackPoint[3] = {0, 0, 0};
    double gamma[3] = {1, 1, 1};
    double matrix[9] = {1, 0, 0, 0, 1, 0, 0, 0, 1};
    double range[4] = {-100, 100, -100, 100};
    int32_t alternateMode = 0;
    std::string tintProgram;
    std::vector<std::string> colorantNames;
    std::vector<int32_t> colorantHandles;
    bool hasProcess = false;
    int32_t processMode = 0;
    std::vector<std::string> processComponents;
    std::string spotName;
    uint32_t color = 0;  // the first component in the low byte
    bool deleted = false;
    int32_t arrayNumber = 0, iccStreamNumber = 0, functionNumber = 0;
};

struct TransferRecord {
    int32_t mode = 0;  // 1 identity, 2 default
    std::vector<uint8_t> samples;
    int32_t objectNumber = 0;
};

struct ExtGStateRecord {
    std::string resourceName;  // "GS" and its handle
    int32_t handle = 0;
    double fillAlpha = 1, strokeAlpha = 1;
    int32_t blendMode = 0;
    bool alphaIsShape = false, softMaskNone = false;
    int32_t fillOverprint = -1, strokeOverprint = -1, overprintMode = -1, strokeAdjustment = -1, textKnockout = -1;
    int32_t renderingIntent = -1;
    double flatness = -1, smoothness = -1;
    bool hasSoftMask = false;
    int32_t softMaskTemplate = 0;
    bool luminosity = false;
    int32_t backdropColor = 0;
    TransferRecord transfer, blackGeneration, undercolorRemoval;
    bool hasHalftone = false;
    double halftoneFrequency = 0, halftoneAngle = 0;
    int32_t halftoneSpot = 0, halftoneMode = 0;
    int32_t objectNumber = 0;
};

struct ShadingRecord {
    std::string resourceName;  // "SH" and its handle
    int32_t handle = 0;
    int32_t type = 2;  // 2 axial, 3 radial
    std::vector<double> coordinates;
    double startColor[3] = {0, 0, 0}, endColor[3] = {0, 0, 0};
    int32_t colorMode = 0;
    bool extendStart = false, extendEnd = false;
    int32_t objectNumber = 0;
};

struct PatternRecord {
    std::string resourceName;  // "Pt" and its handle
    int32_t handle = 0;
    std::unique_ptr<TTavroPdfPage> page;  // the cell of a tiling pattern
    double xStep = 1, yStep = 1;
    int32_t paintType = 1, tilingType = 1;
    int32_t shading = 0;  // handle; 0 for a tiling pattern
    bool hasMatrix = false;
    Matrix matrix;
    int32_t objectNumber = 0;
};

// What content drawn through the API names. Every list's next handle is one past the highest that was given out.
struct ResourceRecords {
    std::vector<ImageRecord> images;
    std::vector<TemplateRecord> templates;
    std::vector<ColorSpaceRecord> colorSpaces;
    std::vector<ExtGStateRecord> extGStates;
    std::vector<ShadingRecord> shadings;
    std::vector<PatternRecord> patterns;
    int32_t nextTemplate = 1, nextExtGState = 1, nextShading = 1, nextPattern = 1;
};

}  // namespace tavro
