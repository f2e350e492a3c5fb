/*
 * Two entry points that draw SVG, from memory or from a file, into a document; both hand their
 * work to DrawSvgContent inside ChangeDocument.
 */
#include "engine/api/svg.h"

#include "engine/document/api/api_frame.h"
#include "engine/svg/svg_drawing.h"
#include "platform/base/files.h"

namespace tavro {

int32_t pdfDrawSvgBuffer(Handle document, double x, double y, double width, double height, const void* bytes,
                         uint32_t length) {
    // A null pointer counts as empty text whatever `length` says, so nothing is read through it.
    const std::string_view svg(static_cast<const char*>(bytes), bytes ? length : 0);
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) { return DrawSvgContent(doc, svg, x, y, width, height); });
}

int32_t pdfDrawSvgFile(Handle document, double x, double y, double width, double height, const char* path) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        const std::optional<std::string> svg = base::ReadWholeFile(ByteArgument(path));
        return svg && DrawSvgContent(doc, *svg, x, y, width, height);
    });
}

}  // namespace tavro
