#pragma once

#include <cstdint>

#include "engine/api/handles.h"
#include "engine/api/text.h"

namespace tavro {

// An image of the page, decoded: rows from the top without padding, each pixel one gray byte or three of RGB.
struct PageImageRecord {
    const uint8_t* samples;
    int32_t size;
    int32_t reserved[6];
    int32_t bitsPerPixel;
    int32_t reserved2;
    int32_t components;
    int32_t reserved3[7];
    int32_t width, height;
    int32_t bytesPerRow;
    int32_t reserved4[20];
    uint64_t identifier;  // the same for the same image object
    int32_t reserved5[22];
};
static_assert(sizeof(PageImageRecord) == 264);

// The strings of one text-showing operation. An adjustment moves the string back, in text space.
struct TextBytesItem {
    float adjustment;
    const char* bytes;
    int32_t count;
};
struct TextCharsItem {
    float adjustment;
    const char16_t* text;
    int32_t count;
    float advance;
};

// What EnumPageContent calls; any of it can be null. The first argument is the user's own. Coordinates are those of the
// page, matrices as they are written. Pointers hold during the call.
struct PageContentHost {
    void* unused0[3];
    void (*curveToY)(void*, int32_t, double x1, double y1, double x3, double y3);
    void (*curveToV)(void*, int32_t, double x2, double y2, double x3, double y3);
    void (*curveTo)(void*, int32_t, double x1, double y1, double x2, double y2, double x3, double y3);
    void (*clip)(void*, int32_t, int32_t evenOdd, int32_t);  // -1 or 0
    void (*closePath)(void*, int32_t, int32_t);
    void* unused8[3];
    void (*lineTo)(void*, int32_t, double x, double y);
    void (*moveTo)(void*, int32_t, double x, double y);
    void (*concat)(void*, int32_t, const double* matrix);
    void (*rectangle)(void*, int32_t, double x, double y, double width, double height);
    void (*restore)(void*);  // also behind a form
    void (*save)(void*);     // also in front of a form, whose matrix follows
    void (*charSpacing)(void*, int32_t, double value);
    void* unused18[2];
    // `kind` is 1 for a font that the file describes; `style` 700 << 20 for bold, plus 1 for italic.
    void (*font)(void*, int32_t, int32_t kind, int32_t hasProgram, const char* name, int32_t style, double size,
                 const FontTextMetrics* metrics);
    void* unused21[4];
    void (*lineWidth)(void*, int32_t, double value);
    void* unused26[3];
    void (*horizontalScale)(void*, int32_t, double percent);
    void (*wordSpacing)(void*, int32_t, double value);
    void* unused31[2];
    void (*showText)(void*, const TextBytesItem* bytes, const double* textMatrix, const TextCharsItem* texts,
                     int32_t count, double advance, int32_t);
    int32_t (*image)(void*, const PageImageRecord* image, uint64_t identifier);  // negative: no more images
    void (*showBytes)(void*, int32_t, const double* textMatrix, const TextBytesItem* bytes, int32_t count,
                      double advance);
    void* unused36[3];
    void (*beginMarked)(void*, int32_t kind, int32_t, int32_t, int32_t, const void*);  // 0 BDC, 1 BMC
    void (*endMarked)(void*, int32_t, int32_t);
    void* unused41[22];
};
static_assert(sizeof(PageContentHost) == 63 * sizeof(void*));

// Tells the host about the images of the open page, or of the first one, then about its content with all forms in it.
// Nothing is called when a function of the host does not lie in readable memory.
int32_t EnumPageContent(Handle document, void* user, const PageContentHost* host, int32_t reserved);

}  // namespace tavro
