/*
 * Runs the command line tool: main finds the verb in a table, checks how many arguments it got and
 * calls its function. A verb reports failure by throwing, which main turns into a message and exit
 * status 1; a normal return gives 0. Info is the one verb written here, and it asks the parser
 * directly instead of opening the file through OpenedFile.
 */
#include <cstdio>
#include <exception>
#include <span>
#include <string>

#include "engine/cos/parser_context.h"
#include "engine/document/pages/page_content.h"
#include "platform/base/memory.h"
#include "verbs.h"

namespace {

void Info(Arguments arguments) {
    const tavro::IPtr<tavro::IPdfStream> source = tavro::NewFilePdfStream(arguments[0], tavro::kOpenToRead);
    tavro::PdfParserContext file(source, arguments.size() > 1 ? arguments[1] : "", 0);
    // Without a trailer there is nothing to count or measure. The encryption flag tells a wrong
    // password from a file of another kind.
    if (!file.hasTrailer) throw ToolError(file.isEncrypted ? "the password does not open the file" : "not a PDF file");
    const int32_t pages = file.GetPageCount();
    // Eight minor versions go to a major one: 7 is printed as 1.7 and 8 as 2.0. A negative value
    // prints no line.
    if (file.headerVersion >= 0) std::printf("version: %d.%d\n", 1 + file.headerVersion / 8, file.headerVersion % 8);
    std::printf("pages: %d\n", pages);
    // Counts from 0, so this is the first page. Without one, the line with the size is left out.
    if (const tavro::IPtr<tavro::IPdfDict> page = file.GetPageDict(0)) {
        const tavro::PageGeometry shown = ReadPageGeometry(tavro::ObjectSource(&file), page);
        std::printf("size: %g x %g\n", shown.Width(), shown.Height());
    }
    std::printf("encrypted: %s\nrepaired: %s\n", file.isEncrypted ? "yes" : "no", file.repairMode ? "yes" : "no");
}

struct Verb {
    const char* name;
    const char* arguments;
    // Both without the verb itself. As main checks them first, a verb may read its first `fewest`
    // arguments untested, but must test the size for the others.
    size_t fewest, most;
    void (*run)(Arguments);
};

constexpr Verb kVerbs[] = {
    {"info", "FILE [PASSWORD]", 1, 2, Info},
    {"find", "FILE TEXT [PASSWORD]", 2, 3, Find},
    {"text", "FILE [PAGE] [PASSWORD]", 1, 3, Text},
    {"blocks", "FILE [PASSWORD]", 1, 2, Blocks},
    {"pictures", "FILE [PASSWORD]", 1, 2, Pictures},
    {"tables", "FILE [PASSWORD]", 1, 2, Tables},
    {"ends", "FILE [PASSWORD]", 1, 2, Ends},
    {"fit-ends", "FOLDER [WITHOUT-SIGN...]", 1, 40, FitEnds},
    {"render", "FILE PAGE[-LAST] DPI OUT.ppm [PASSWORD]", 4, 5, Render},
    {"image", "FILE PAGE DPI OUT.png|jpg|bmp|tif [PASSWORD]", 4, 5, Image},
    {"save", "FILE OUT.pdf [PASSWORD]", 2, 3, Save},
    {"pages", "FILE OUT.pdf delete:PAGE|move:FROM:TO|insert:FILE...", 3, 1000, Pages},
    {"decrypt", "FILE OUT.pdf [PASSWORD]", 2, 3, Decrypt},
    {"sign", "FILE OUT.pdf ID.p12 ID-PASSWORD [TIME-STAMP-URL]", 4, 5, Sign},
    {"verify", "FILE [PASSWORD]", 1, 2, Verify},
    {"time", "FILE DPI THREADS", 3, 3, TimeRendering},
};

int Usage() {
    for (const Verb& verb : kVerbs) std::fprintf(stderr, "enginetool %s %s\n", verb.name, verb.arguments);
    return 1;
}

}  // namespace

int main(int count, char** values) {
    base::SetUpHeap();
    if (count < 2) return Usage();
    // With only a verb given, the count is 2 and the span is empty.
    const Arguments arguments(values + 2, static_cast<size_t>(count - 2));
    for (const Verb& verb : kVerbs) {
        if (std::string(values[1]) != verb.name) continue;
        if (arguments.size() < verb.fewest || arguments.size() > verb.most) return Usage();
        try {
            verb.run(arguments);
            return 0;
        } catch (const std::exception& error) {
            std::fprintf(stderr, "enginetool: %s\n", error.what());
            return 1;
        }
    }
    return Usage();
}
