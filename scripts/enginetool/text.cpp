/*
 * Prints the text of one page or of all pages to standard output as UTF-8. The arguments are the
 * file, a page number and a password; the last two may be missing.
 */
#include <cstdio>
#include <string>

#include "engine/content/text_layout.h"
#include "engine/render/annotation_appearances.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "verbs.h"

void Text(Arguments arguments) {
    const auto wanted = arguments.size() > 1 ? base::ParseInteger(arguments[1]) : std::optional<int64_t>(0);
    if (!wanted) throw ToolError("a page number is needed");
    tavro::PdfParserContext file(tavro::NewFilePdfStream(arguments[0], tavro::kOpenToRead),
                                 arguments.size() > 2 ? arguments[2] : "", 0);
    if (!file.hasTrailer) throw ToolError(file.isEncrypted ? "the password does not open the file" : "not a PDF file");
    // Page 0, the default, stands for all pages. Page 3 gives first 2 and end 3, a single turn of
    // the loop.
    const auto first = static_cast<int32_t>(*wanted ? *wanted - 1 : 0);
    const int32_t end = *wanted ? first + 1 : file.GetPageCount();
    const tavro::ObjectSource source(&file);
    const tavro::OptionalContent layers(source, source.ResolveKeyDict(file.GetCatalog(), "OCProperties"));
    tavro::ObjectCache cache;
    for (int32_t page = first; page < end; ++page) {
        tavro::PageContent content;
        // A page number beyond the end is noticed only here.
        if (!ReadPageContent(file, page, content)) throw ToolError("there is no such page");
        const auto ops = tavro::ParseContentOps(std::move(content.content));
        const auto text = CollectTextRuns(content, ops, PageAnnotationForms(content, &layers), cache);
        // Each page ends with a line break, even one without text.
        const std::string bytes = base::EncodeUtf8(FlowText(*text, ReadableRuns(*text)).text) + "\n";
        std::fwrite(bytes.data(), 1, bytes.size(), stdout);
    }
}
