#include <cstdio>
#include <string>

#include "engine/render/annotation_appearances.h"
#include "platform/base/numbers.h"
#include "verbs.h"

namespace {

void WritePpm(const tavro::Bitmap& bitmap, const char* path) {
    std::FILE* file = std::fopen(path, "wb");
    if (!file) throw ToolError("cannot write the picture");
    bool written = std::fprintf(file, "P6\n%d %d\n255\n", bitmap.box.Width(), bitmap.box.Height()) > 0;
    std::string row(static_cast<size_t>(bitmap.box.Width()) * 3, 0);
    for (int y = bitmap.box.y0; y < bitmap.box.y1; ++y) {
        const tavro::Pixel* pixel = bitmap.At(bitmap.box.x0, y);
        for (size_t i = 0; i < row.size(); i += 3, ++pixel) {
            row[i] = static_cast<char>(*pixel);
            row[i + 1] = static_cast<char>(*pixel >> 8);
            row[i + 2] = static_cast<char>(*pixel >> 16);
        }
        written &= std::fwrite(row.data(), 1, row.size(), file) == row.size();
    }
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
    if (!tavro::ReadPageContent(file, static_cast<int32_t>(*page - 1), content))
        throw ToolError("there is no such page");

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
