#pragma once

#include <cstdint>

// What pdfPSRLoadPage tells about the operations of a page, in their order. All of it belongs to the context and holds
// until it loads a page again or goes. Coordinates are those of the content: "cm" entries lead to the page.
namespace tavro {

// The entries' kinds by the operators that they stand for.
enum PsrCommandKind : uint8_t {
    kPsrBeginCompat = 1,       // BX
    kPsrBeginMarked = 2,       // BDC, BMC: PsrMarkedContentRecord
    kPsrBeginText = 3,         // BT
    kPsrClip = 4,              // W, W*: PsrPathRecord
    kPsrXObject = 6,           // Do: with kPsrLoadMeasureText float[4], the box around what it paints
    kPsrInlineImage = 7,       // BI: PsrInlineImageRecord
    kPsrPath = 8,              // S, f, B, ...: PsrPathRecord
    kPsrShading = 10,          // sh
    kPsrEndCompat = 13,        // EX
    kPsrEndMarked = 14,        // EMC
    kPsrEndText = 15,          // ET
    kPsrType3Width = 16,       // d0
    kPsrType3WidthBox = 17,    // d1
    kPsrMarkPoint = 19,        // DP, MP: PsrMarkedContentRecord
    kPsrConcat = 20,           // cm: float[6]
    kPsrRestore = 22,          // Q
    kPsrSave = 23,             // q
    kPsrCharSpacing = 24,      // Tc: float
    kPsrExtGState = 25,        // gs
    kPsrFillColor = 26,        // g, rg, k, sc, scn: PsrColorRecord
    kPsrFlatness = 29,         // i: float
    kPsrFont = 30,             // Tf
    kPsrLineCap = 31,          // J: int32_t
    kPsrLineJoin = 33,         // j: int32_t
    kPsrLineWidth = 34,        // w: float
    kPsrMiterLimit = 35,       // M: float
    kPsrStrokeColor = 37,      // G, RG, K, SC, SCN: PsrColorRecord
    kPsrTextRenderMode = 40,   // Tr: int32_t
    kPsrHorizontalScale = 41,  // Tz: float, percent
    kPsrWordSpacing = 42,      // Tw: float
    kPsrText = 43,             // Tj, TJ, ', ": PsrTextRecord
};

#pragma pack(push, 1)
struct PsrCommand {
    uint8_t kind;
    const void* data;  // null for kinds without any
};
#pragma pack(pop)
static_assert(sizeof(PsrCommand) == 9);

// An entry's index is its object's name for pdfPSRDeleteObject and pdfPSRTransformObject.
struct PsrCommandList {
    int32_t count;
    const PsrCommand* commands;
};

// Rings that each fill the hole of the one before, as some producers draw a gradient, are one path.
struct PsrPathRecord {
    float x0, y0, x1, y1;  // around the points
    int32_t paint;         // 1 S, 2 B, 3 f, 4 s, 5 b, 6 f*, 7 b*, 9 B*; of a clip 3 W, 6 W*
    int32_t reserved;
    const uint8_t* verbs;  // 0 v, 1 y, 2 c, 3 h, 4 l, 5 m, 6 re
    int32_t verbCount;
    const float* points;  // pairs: 2 for v and y, 3 for c, 4 for re, 1 for l and m
    int32_t pointCount;
    int32_t evenOddClip;  // -1 for W*
};
static_assert(sizeof(PsrPathRecord) == 56);

struct PsrColorRecord {
    int32_t space;  // 0 RGB, 1 CMYK, 2 gray
    int32_t reserved;
    const float* components;
    int32_t count;
};
static_assert(sizeof(PsrColorRecord) == 24);

struct PsrInlineImageRecord {
    uint64_t reserved;
    const uint8_t* data;  // as it stands in the content
    int32_t size;
    int32_t bitsPerComponent;
    int32_t reserved1;
    int32_t space;  // 0 RGB or unknown, 1 CMYK, 2 gray, 8 indexed
    int32_t reserved2[10];
    int32_t height;
    int32_t isMask;     // -1 or 0
    int32_t reserved3;  // -1
    int32_t reserved4;
    int32_t interpolate;  // -1 or 0
    int32_t components;
    int32_t reserved5;
    int32_t reserved6;  // -1
    int32_t width;
};
static_assert(sizeof(PsrInlineImageRecord) == 112);

struct PsrMarkedContentRecord {
    int32_t mcid;      // -1 for none
    int32_t reserved;  // -1
    int32_t kind;      // 0 optional content, 3 a part of the structure, 2 any other
    int32_t reserved2[9];
    const char* tag;  // null for none
    int32_t tagLength;
};
static_assert(sizeof(PsrMarkedContentRecord) == 64);

// Measures of a text, only where the page was loaded with kPsrLoadMeasureText. Sizes are parts of the font size.
struct PsrTextMeasureRecord {
    uint64_t reserved;
    float width;         // from the first letter to the last
    float heightFactor;  // of the letters: 1 but for Type 3 fonts
    float charSpacing;
    float toPage[6];  // from parts of the font size
    const PsrColorRecord* fillColor;
    uint64_t reserved2;
    float lineWidth;
    float textMatrix[6];
    float x, y;  // where the text begins on the page
    int32_t reserved3[3];
    const PsrColorRecord* strokeColor;
    uint64_t reserved4;
    float horizontalScale;  // percent
    int32_t renderMode;
    float wordSpacing;
};
static_assert(sizeof(PsrTextMeasureRecord) == 144);

struct PsrTextRecord {
    const PsrTextMeasureRecord* measure;
    uint64_t reserved;
    float fontSize;
    int32_t entry;  // its own index in the list
    float textMatrix[6];
    uint64_t reserved2;
    int32_t reserved3;  // -1
    float width;        // as in the measure record
};
static_assert(sizeof(PsrTextRecord) == 64);

}  // namespace tavro
