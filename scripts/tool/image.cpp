/*
 * Writes one page of a PDF as a picture file. The numbers and the ending are checked before the
 * document is opened, so a wrong argument costs no work, and what fails is thrown as ToolError for
 * main to print.
 */
#include "engine/api/page_output.h"
#include "opened_file.h"
#include "platform/base/files.h"
#include "platform/base/numbers.h"

// The ending of the file's name tells its format.
void Image(Arguments arguments) {
    constexpr struct {
        const char* ending;
        tavro::TImageType type;
    } kTypes[] = {{".png", tavro::kImagePng}, {".jpg", tavro::kImageJpeg}, {".jpeg", tavro::kImageJpeg},
                  {".bmp", tavro::kImageBmp}, {".tif", tavro::kImageTiff}, {".tiff", tavro::kImageTiff}};
    const auto page = base::ParseInteger(arguments[1]), dpi = base::ParseInteger(arguments[2]);
    // Missing numbers are ruled out before they are read, and the upper limits keep both within
    // int32_t for the casts below.
    if (!page || !dpi || *page < 1 || *page > INT32_MAX || *dpi < 1 || *dpi > 10'000)
        throw ToolError("a page number and a resolution are needed");
    const std::string ending = base::Extension(arguments[3]);
    for (const auto& [known, type] : kTypes) {
        if (ending != known) continue;
        const OpenedFile file(arguments[0], arguments.size() > 4 ? arguments[4] : nullptr);
        if (!tavro::RenderPageToImage(file.document, static_cast<int32_t>(*page),
                                      base::DecodeUtf8(arguments[3]).c_str(), static_cast<int32_t>(*dpi), 0, 0, 0, 0, 0,
                                      type)) {
            // The call tells only that it failed, so the message names both causes.
            throw ToolError("there is no such page, or its picture cannot be written");
        }
        return;
    }
    throw ToolError("the picture's name must end in .png, .jpg, .bmp or .tif");
}
