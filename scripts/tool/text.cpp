/*
 * Prints the shown text of one page or of the whole document, or the places where a phrase occurs,
 * as UTF-8 on standard output. Text walks a range of page numbers, while Find lets the engine skip
 * to the next page with a match and loads only such pages to locate each match.
 */
#include <algorithm>
#include <cstdio>
#include <string>

#include "engine/api/page_objects.h"
#include "engine/api/pages.h"
#include "engine/api/text.h"
#include "opened_file.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "verbs.h"

using namespace tavro;

void Text(Arguments arguments) {
    // A missing page number becomes 0, which stands for all pages; only an argument that cannot be
    // parsed leaves this empty.
    const auto wanted = arguments.size() > 1 ? base::ParseInteger(arguments[1]) : std::optional<int64_t>(0);
    if (!wanted) throw ToolError("a page number is needed");
    const OpenedFile file(arguments[0], arguments.size() > 2 ? arguments[2] : nullptr);
    const auto first = static_cast<int32_t>(std::max<int64_t>(*wanted, 1));
    const int32_t last = *wanted ? first : pdfPageCount(file.document);
    for (int32_t page = first; page <= last; ++page) {
        const char16_t* text = nullptr;
        uint32_t length = 0;
        if (!pdfExtractShownText(file.document, page, &text, &length)) throw ToolError("there is no such page");
        const std::string bytes = base::Utf16ToUtf8(text, length) + "\n";
        std::fwrite(bytes.data(), 1, bytes.size(), stdout);
    }
}

// Prints each match with its page and the left, bottom, right and top of its first line.
void Find(Arguments arguments) {
    const OpenedFile file(arguments[0], arguments.size() > 2 ? arguments[2] : nullptr);
    const std::u16string text = base::DecodeUtf8(arguments[1]);
    const auto length = static_cast<int32_t>(text.size());
    Handle context = pdfCreatePSRContext(file.document, 0, 0);
    int32_t page = 0;
    // The search resumes one page after the last hit, so the continue below moves on instead of
    // finding the same page again.
    while ((page = pdfFindPageWithText(file.document, page + 1, kFindIgnoreCase, text.c_str(), length)) != 0) {
        PsrCommandList objects;
        PsrFindResult match{};
        const PsrFindResult* previous = nullptr;
        if (!pdfPSRLoadPage(file.document, context, 0, nullptr, page, 0, 0, &objects)) continue;
        while (pdfPSRFindText(file.document, context, 0, kFindIgnoreCase, previous, text.c_str(), length, &match)) {
            // The next call resumes from this match and overwrites it. It is set before the quad
            // is asked for, so a match without a quad is passed over and not found for ever.
            previous = &match;
            TTextQuad quad;
            if (!pdfPSRSelectionQuad(file.document, &match, &quad)) continue;
            // The four corners are x, y pairs. Taking the least and greatest of each gives an
            // upright box for turned text too.
            const float* p = quad.points;
            std::printf("%d %.2f %.2f %.2f %.2f %s\n", page, std::min({p[0], p[2], p[4], p[6]}),
                        std::min({p[1], p[3], p[5], p[7]}), std::max({p[0], p[2], p[4], p[6]}),
                        std::max({p[1], p[3], p[5], p[7]}),
                        base::Utf16ToUtf8(match.matchText, static_cast<size_t>(match.matchLength)).c_str());
        }
    }
    pdfDeletePSRContext(&context);
}
