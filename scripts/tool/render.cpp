#include <cstdio>
#include <string>

#include "engine/render/annotation_appearances.h"
#include "platform/base/numbers.h"
#include "verbs.h"

namespace {

void WritePpm(const tavro::Bitmap& bitmap, const char* path) {
    std::string bytes = "P6\n" + std::to_string(bitmap.box.Width()) + " " + std::to_string(bitmap.box.Height()) + "\n255\n";
    const size_t header = bytes.size();
    bytes.resize(header + bitmap.pixels.size() * 3);
    char* next = bytes.data() + header;
    for (tavro::Pixel p : bitmap.pixels) {
        *next++ = static_cast<char>(p);
        *next++ = static_cast<char>(p >> 8);
        *next++ = static_cast<char>(p >> 16);
    }
    std::FILE* file = std::fopen(path, "wb");
    if (!file) throw ToolError("cannot write the picture");
    const bool written = std::fwrite(bytes.data(), 1, bytes.size(), file) == bytes.size();
    if (std::fclose(file) != 0 || !written) throw ToolError("cannot write the picture");
}

}  // namespace

void Render(Arguments arguments) {
    const auto page = base::ParseInteger(arguments[1]);
    const auto dpi = base::ParseReal(arguments[2]);
    if (!page || !dpi || *dpi <= 0 || *dpi > 10'000) throw ToolError("a page number and a resolution are needed");

    tavro::PdfParserContext file(tavro::NewFilePdfStream(arguments[0], tavro::kOpenToRead),
                                 arguments.size() > 4 ? arguments[4] : "", 0);
    if (!file.hasTrailer) throw ToolError(file.isEncrypted ? "the password does not open the file" : "not a PDF file");
    tavro::PageContent content;
    if (!tavro::ReadPageContent(file, static_cast<int32_t>(*page - 1), content)) throw ToolError("there is no such page");

    const tavro::ObjectSource source(&file);
    const tavro::OptionalContent layers(source, source.ResolveKeyDict(file.GetCatalog(), "OCProperties"));
    tavro::RenderOptions options = tavro::OptionsForDpi(content.geometry, *dpi);
    options.layers = &layers;
    options.above = tavro::PageAnnotationForms(content, &layers);
    tavro::RenderCache cache;
    tavro::Bitmap bitmap;
    tavro::RenderPageContent(content, options, cache, bitmap);
    WritePpm(bitmap, arguments[3]);
}
