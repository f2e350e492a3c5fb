/*
 * Picks the type of an embedded file from a fixed table by the extension of its name.
 */
#include "engine/document/values/mime_types.h"

#include <string_view>

#include "platform/base/files.h"

namespace tavro {
namespace {

constexpr struct {
    std::string_view extension;
    const char* type;
} kTypes[] = {{".pdf", "application/pdf"}, {".xml", "text/xml"},    {".txt", "text/plain"},
              {".csv", "text/csv"},        {".html", "text/html"},  {".json", "application/json"},
              {".jpg", "image/jpeg"},      {".jpeg", "image/jpeg"}, {".png", "image/png"},
              {".tif", "image/tiff"},      {".tiff", "image/tiff"}};

}  // namespace

// The result points to a string literal and is not null, so the caller has nothing to free.
const char* MimeTypeForFileName(const std::string& name) {
    const std::string extension = base::Extension(name);
    for (const auto& known : kTypes) {
        // Compares exactly, so an entry needs its dot and the very spelling that base::Extension
        // returns.
        if (known.extension == extension) return known.type;
    }
    return "application/octet-stream";
}

}  // namespace tavro
