#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/api/handles.h"

// Drawings that are made once and placed many times, and images.
namespace tavro {

// Everything that is drawn goes into the new template until pdfEndTemplate. Its handle, from 1.
int32_t pdfBeginTemplate(Handle document, double width, double height);
// A template for a drawing that is placed with an opacity: it holds for the whole, not for each part that covers
// another.
int32_t pdfBeginGroupTemplate(Handle document, double width, double height);
int32_t pdfEndTemplate(Handle document);
double pdfTemplateWidth(Handle document, int32_t handle);
double pdfTemplateHeight(Handle document, int32_t handle);
// A size of 0 or less is the template's own.
int32_t pdfPlaceTemplate(Handle document, int32_t handle, double x, double y, double width, double height);

// The mark is a text of the caller's, and stays with the template when the document is saved and opened again.
int32_t pdfMarkWatermarkTemplate(Handle document, int32_t handle, const char* mark = nullptr);
// The marks of what a page, from 1, draws of such templates, in their order; also of those that came with a file.
std::vector<std::string> pdfGetWatermarks(Handle document, int32_t page);
// Takes the placements of templates with this mark, or without one those of all marked templates, off a page, from 1,
// or off every page with -1; how many there were. -1 when there is no such page.
int32_t pdfRemoveWatermark(Handle document, int32_t page, const char* mark = nullptr);

// PNG, JPEG, BMP, GIF, TIFF and JPEG 2000, drawn into a box. The image's number, from 1; 0 on failure.
int32_t PlaceImageFile(Handle document, double x, double y, double width, double height, const char16_t* path);
int32_t PlaceImageBuffer(Handle document, double x, double y, double width, double height, const void* bytes,
                         uint32_t length);
// The size in pixels, the bits of a pixel, and whether it has colours. What is not wanted may be null.
int32_t GetImageFileInfo(Handle document, const char16_t* path, int32_t* width, int32_t* height, int32_t* bitsPerPixel,
                         int32_t* hasColor);
int32_t GetImageBufferInfo(Handle document, const void* bytes, uint32_t length, int32_t reserved, int32_t* width,
                           int32_t* height, int32_t* bitsPerPixel, int32_t* hasColor);

}  // namespace tavro
