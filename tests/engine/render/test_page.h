/*
 * Builds a one-page PDF in memory from a few strings, renders it and compares single pixels. A
 * Case holds the strings and the colours expected at certain spots; Check makes a TestPage of
 * each, which parses the file in its constructor and draws it in Render. Colours are compared as
 * hex text, so a failure prints them readably.
 */
#pragma once

#include <gtest/gtest.h>

#include "engine/render/annotation_appearances.h"
#include "engine/render/page_renderer.h"
#include "engine/render/raster/pixel_ops.h"

namespace tavro {

// A file whose only page is 40 x 40 points, one pixel each. Further objects start with number 10. Without a
// cross-reference table the reader finds the objects by itself.
class TestPage {
  public:
    // The resources go inside the page's resource dictionary, the entries into the page itself.
    // Object 19 is listed as a layer that is off, so a test can hide content by defining it.
    // Objects 1 to 4 are taken.
    TestPage(const std::string& content, const std::string& resources, const std::string& objects = "",
             const std::string& entries = "")
        : file_(Stream("%PDF-1.7\n1 0 obj <</Type/Catalog/Pages 2 0 R/OCProperties <</D<</OFF[19 0 R]>>>>>> endobj\n"
                       "2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj\n"
                       "3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 40 40]/Contents 4 0 R/Resources<<" +
                       resources + ">>" + entries + ">> endobj\n" + StreamObject(4, "", content) + objects +
                       "trailer <</Root 1 0 R>>\n"),
                "", 0) {
        EXPECT_TRUE(ReadPageContent(file_, 0, page_));
    }

    // The length counts the data alone, without the line break before endstream.
    static std::string StreamObject(int number, const std::string& entries, const std::string& data) {
        return std::to_string(number) + " 0 obj <<" + entries + "/Length " + std::to_string(data.size()) +
               ">> stream\n" + data + "\nendstream endobj\n";
    }
    static std::string Form(int number, const std::string& entries, const std::string& data) {
        return StreamObject(number, "/Subtype/Form/BBox[0 0 40 40]" + entries, data);
    }

    Bitmap Render(double dpi = 72, RenderCache* cache = nullptr) {
        const ObjectSource source(&file_);
        const OptionalContent layers(source, source.ResolveKeyDict(file_.GetCatalog(), "OCProperties"));
        RenderOptions options = OptionsForDpi(page_.geometry, dpi);
        // The options keep a pointer to the layers, so both have to live until the rendering is
        // done.
        options.layers = &layers;
        options.above = PrepareAnnotAppearances(page_, &layers);
        RenderCache own;
        Bitmap bitmap;
        // Without a cache from the caller each call starts with an empty one, so nothing carries
        // over from an earlier rendering.
        EXPECT_TRUE(RenderContentToRgb(page_, options, cache ? *cache : own, bitmap));
        return bitmap;
    }
    PageContent& Page() { return page_; }

  private:
    static IPtr<IPdfStream> Stream(const std::string& text) {
        return NewMemoryPdfStreamFromBytes(text.data(), text.size());
    }
    PdfParserContext file_;
    PageContent page_;
};

inline std::string Hex(Pixel p) {
    // Six digits and the closing zero take 7 of the 8 bytes. Alpha is left out.
    char text[8];
    std::snprintf(text, sizeof text, "%02X%02X%02X", Channel(p, 0), Channel(p, 1), Channel(p, 2));
    return text;
}

inline std::string Repeated(const std::string& text, int times) {
    std::string all;
    for (int i = 0; i < times; ++i) all += text;
    return all;
}

struct Spot {
    int x, y;  // in points, y up
    const char* color;
};

struct Case {
    const char* name;
    std::string content, resources, objects;
    std::vector<Spot> spots;
    std::string pageEntries{};
};

inline void Check(const std::vector<Case>& cases) {
    for (const Case& c : cases) {
        const Bitmap bitmap = TestPage(c.content, c.resources, c.objects, c.pageEntries).Render();
        for (const Spot& spot : c.spots) {
            // Points count upwards, bitmap rows downwards: y = 0 is row 39. This holds at the
            // default 72 dpi, one pixel per point.
            EXPECT_EQ(Hex(*bitmap.At(spot.x, 39 - spot.y)), spot.color) << c.name << " at " << spot.x << ", " << spot.y;
        }
    }
}

constexpr const char *kWhite = "FFFFFF", *kBlack = "000000", *kRed = "FF0000", *kGreen = "00FF00", *kBlue = "0000FF";

}  // namespace tavro
