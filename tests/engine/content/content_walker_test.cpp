/*
 * Lets the walkers run over small pages and compares the calls they make with one line of text.
 * Log fills a table of callbacks that get the Log back as their user pointer and append a name and
 * numbers through Add; slots it does not set stay null. The tests cover a page with a form in it,
 * images alone, and host tables that are refused.
 */
#include "engine/content/operators/content_walker.h"

#include <gtest/gtest.h>

#include "engine/document/pages/pages.h"
#include "text_page.h"

namespace tavro {
namespace {

// Writes down what it is told.
struct Log {
    std::string text;
    PageContentHost host{};

    template <class... Numbers>
    static void Add(void* user, const char* name, Numbers... numbers) {
        std::string& log = static_cast<Log*>(user)->text;
        log += name;
        // The comma fold runs from left to right, so each number is appended before the next one
        // overwrites the buffer.
        char number[30];
        ((std::snprintf(number, sizeof number, " %g", static_cast<double>(numbers)), log += number), ...);
        log += "; ";
    }
    Log() {
        host.save = [](void* user) { Add(user, "q"); };
        host.restore = [](void* user) { Add(user, "Q"); };
        host.concat = [](void* user, int32_t, const double* m) { Add(user, "cm", m[0], m[4]); };
        host.moveTo = [](void* user, int32_t, double x, double y) { Add(user, "m", x, y); };
        host.rectangle = [](void* user, int32_t, double x, double y, double w, double h) {
            Add(user, "re", x, y, w, h);
        };
        host.charSpacing = [](void* user, int32_t, double value) { Add(user, "Tc", value); };
        host.font = [](void* user, int32_t, int32_t, int32_t, const char* name, int32_t, double size,
                       const FontTextMetrics* metrics) { Add(user, name, size, metrics->widths[int{'a'}]); };
        host.showText = [](void* user, const TextBytesItem* bytes, const double* matrix, const TextCharsItem* texts,
                           int32_t count, double advance, int32_t) {
            Add(user, "text", matrix[4], advance);
            for (int32_t i = 0; i < count; ++i) {
                Add(user, base::Utf16ToUtf8(texts[i].text, static_cast<size_t>(texts[i].count)).c_str(), bytes[i].count,
                    texts[i].adjustment);
            }
        };
        host.image = [](void* user, const PageImageRecord* image, uint64_t identifier) {
            Add(user, "image", image->width, image->components, image->size, identifier);
            // This answer ends the walk over the images, so the second good one is not told.
            return -1;
        };
    }
};

TEST(ContentWalker, TellsAboutContentAndForms) {
    TextPage page(
        "2 0 0 2 10 10 cm 5 5 m 0 0 10 20 re BT /F1 10 Tf 3 0 Td [100 (a) -500 () (b) 900] TJ 1 2 (c) \" ET /Fm Do Q",
        {PdfStreamText("1 1 m (d) Tj /Fm Do", "/Subtype/Form/Matrix[1 0 0 1 7 0]")}, "/XObject<</Fm 9 0 R>>");
    Log log;
    ContentWalker(page.page, page.cache, log.host, &log);
    // Paths come with the matrix applied: 5 5 doubled and moved by 10 is 20 20, while text keeps
    // its own matrix. At size 10 the 100 and -500 of TJ become 1 and -5, and the advance of 14 is
    // two letters of 5 and a gap of 5, less 1. In the form 1 1 becomes 26 12, the character
    // spacing of 2 still holds, and the form's call to itself is not followed.
    EXPECT_EQ(
        log.text,
        "cm 2 10; m 20 20; re 10 10 20 40; Helvetica 10 500; text 3 14; a 1 1;  0 -5; b 1 0; Tc 2; text 3 7; c 1 0; "
        "q; cm 1 7; m 26 12; text 0 7; d 1 0; Q; Q; ");
}

TEST(ContentWalker, DecodesImagesUntilTheHostHasEnough) {
    const std::string image =
        PdfStreamText("123456", "/Subtype/Image/Width 2/Height 1/BitsPerComponent 8/ColorSpace/DeviceRGB");
    const TextPage page("", {PdfStreamText("", "/Subtype/Image"), image, image},
                        "/XObject<</A 9 0 R/B 10 0 R/C 11 0 R>>");
    Log log;
    WalkImages(page.page, log.host, &log);
    EXPECT_EQ(log.text, "image 2 3 6 11; ");
}

TEST(ContentWalker, CallsNothingWhenAFunctionCannotBeThere) {
    TTavroPdfDoc doc;
    CreateNewPDF(doc, {});
    AddPage(doc);
    ContentWriter(*doc.PageAt(0)).text = "q";
    Log log;
    const Handle handle = static_cast<LObject*>(&doc);
    EXPECT_EQ(EnumPageContent(handle, &log, &log.host, 0), -1);
    EXPECT_EQ(log.text, "q; ");
    // No function can lie at address 16, so the whole table is refused and even save, which is
    // valid, is not called again.
    log.host.unused41[3] = reinterpret_cast<void*>(16);
    EXPECT_EQ(EnumPageContent(handle, &log, &log.host, 0), 0);
    EXPECT_EQ(EnumPageContent(handle, &log, nullptr, 0), 0);
    EXPECT_EQ(log.text, "q; ");
}

}  // namespace
}  // namespace tavro
