#pragma once

#include <string>
#include <vector>

#include "small_pdf.h"

namespace rireriredor {

struct TestPage {
    std::string content = {};
    std::string entries = {};  // of the page, for example "/Rotate 90"
};

// Pages of 612 by 792 points with Helvetica as F; objects from number 4 on, two for each page.
inline std::string PagesPdf(const std::vector<TestPage>& pages, const std::string& furtherFonts = "") {
    std::string kids;
    std::vector<std::string> objects = {"<</Type/Catalog/Pages 2 0 R>>", "",
                                        "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>"};
    for (const TestPage& page : pages) {
        const std::string number = std::to_string(objects.size() + 1), content = std::to_string(objects.size() + 2);
        kids += number + " 0 R ";
        objects.push_back("<</Type/Page/Parent 2 0 R/Resources<</Font<</F 3 0 R" + furtherFonts + ">>>>/Contents " +
                          content + " 0 R" +
                          (page.entries.find("/MediaBox") == std::string::npos ? "/MediaBox[0 0 612 792]" : "") +
                          page.entries + ">>");
        objects.push_back(PdfStreamText(page.content));
    }
    objects[1] = "<</Type/Pages/Count " + std::to_string(pages.size()) + "/Kids[" + kids + "]>>";
    return SmallPdf(objects);
}

// A line of text, its baseline at x and y.
inline std::string Line(int x, int y, const std::string& text, int size = 12) {
    return "BT /F " + std::to_string(size) + " Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + text +
           ") Tj ET\n";
}

inline std::string ThreePages() {
    return PagesPdf({{Line(72, 700, "one"), {}}, {Line(72, 700, "two"), {}}, {Line(72, 700, "three"), {}}});
}

// Pages on which what is seen and default user space differ in every way. Each has "page N" at 200 500 and a blue
// square from 300 300 to 340 340, and shows all from 150 200 to 450 600.
constexpr int kAwkwardPages = 6;
inline std::string AwkwardPages() {
    std::vector<TestPage> pages;
    for (const char* entries : {"", "/Rotate 90", "/CropBox[100 150 500 700]", "/MediaBox[-100 120 512 912]",
                                "/Rotate 180/MediaBox[50 -60 662 732]", "/Rotate 270/CropBox[120 80 520 680]"}) {
        pages.push_back(
            {Line(200, 500, "page " + std::to_string(pages.size() + 1)) + "q 0 0 1 rg 300 300 40 40 re f Q", entries});
    }
    return PagesPdf(pages);
}

}  // namespace rireriredor
