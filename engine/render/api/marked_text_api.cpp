/*
 * Joins the words under a list of quads, eight numbers each, with single spaces.
 */
#include "engine/api/marked_text.h"

#include "engine/content/editing/psr_context.h"
#include "engine/document/api/api_frame.h"

namespace tavro {

std::u16string pdfPSRMarkedText(Handle handle, std::span<const float> quads) {
    constexpr size_t kQuad = 8;
    std::u16string text;
    try {
        auto* context = LookupHandle<PSRContext>(handle);
        // Numbers short of a full quad are ignored: 20 of them make two quads. An unknown handle
        // gives empty text.
        for (; context && quads.size() >= kQuad; quads = quads.subspan(kQuad)) {
            const Point corners[] = {
                {quads[0], quads[1]}, {quads[2], quads[3]}, {quads[4], quads[5]}, {quads[6], quads[7]}};
            const std::u16string words = context->TextUnder(corners);
            if (!words.empty()) text.append(text.empty() ? u"" : u" ").append(words);
        }
    } catch (...) {
        // What was gathered before is still returned.
        ReportException(nullptr);
    }
    return text;
}

}  // namespace tavro
