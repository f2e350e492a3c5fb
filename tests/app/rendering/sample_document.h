#pragma once

#include <string>
#include <vector>

#include "app/rendering/document_view.h"
#include "opened_pdf.h"
#include "small_pdf.h"

// Pages of the same size, each with a colour of its own: red tells the page, blue its right half.
inline std::string ColouredPages(int count, int width = 60, int height = 80, const std::string& entries = "") {
    std::string kids;
    std::vector<std::string> objects = {"<</Type/Catalog/Pages 2 0 R>>", ""};
    for (int i = 1; i <= count; ++i) {
        const std::string page = std::to_string(objects.size() + 1), content = std::to_string(objects.size() + 2);
        kids += page + " 0 R ";
        objects.push_back("<</Type/Page/Parent 2 0 R/MediaBox[0 0 " + std::to_string(width) + " " +
                          std::to_string(height) + "]" + entries + "/Contents " + content + " 0 R>>");
        const std::string red = std::to_string(i / 255.0);
        objects.push_back(PdfStreamText(red + " 0 0 rg 0 0 9999 9999 re f " + red + " 0 1 rg " +
                                        std::to_string(width / 2) + " 0 9999 9999 re f"));
    }
    objects[1] = "<</Type/Pages/Count " + std::to_string(count) + "/Kids[" + kids + "]>>";
    return SmallPdf(objects);
}

// A document with its store and a view on it, as a window has them.
struct ShownDocument : OpenedPdf {
    ShownDocument(const std::string& file, int32_t width, int32_t height,
                  const rireriredor::PageStoreConfig& config = {})
        : OpenedPdf(file), pageCache(tavro::CreatePageCache(document, 2, 14, 14, 0x808080)) {
        const int32_t count = tavro::pdfPageCount(document);
        isOpen = store.Start(document, count, config) && view.Init(pageCache, &store, count, width, height, 0x808080);
    }
    ~ShownDocument() {
        store.Stop();
        tavro::DeletePageCache(&pageCache);
    }

    // The frame once every page in it is there.
    rireriredor::ComposedFrame Settled(int32_t scroll, float zoom, int32_t rotation = 0) {
        rireriredor::ComposedFrame frame;
        view.Compose(scroll, zoom, rotation, &frame);
        std::vector<int32_t> pages;
        view.VisiblePages(scroll, &pages);
        for (int32_t page : pages) store.RenderNow(page, zoom, rotation, 0, -1, 20000);
        view.Compose(scroll, zoom, rotation, &frame);
        return frame;
    }

    tavro::Handle pageCache;
    rireriredor::PageStore store;
    rireriredor::DocumentView view;
};
