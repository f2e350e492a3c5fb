#include "engine/api/pictures.h"

#include <algorithm>

#include "engine/render/page_renderer.h"
#include "engine/render/raster/pixel_ops.h"
#include "engine/svg/svg.h"

namespace tavro {
namespace {

constexpr int32_t kLargestSide = 4096;

// A page in memory whose resources come as its content asks for them.
class PicturePage {
  public:
    PicturePage(int32_t width, int32_t height) {
        page_.resources = NewPdfDict();
        page_.geometry = PageGeometry({0, 0, double(width), double(height)}, {}, 0);
    }

    bool Draw(std::string_view svg, uint32_t color) {
        SvgHost host;
        for (uint32_t i = 0; i < 3; ++i) host.currentColor[i] = (color >> (8 * i) & 255) / 255.0;
        host.MakeExtGState = [this](double fillOpacity, double strokeOpacity, int32_t) {
            return AddState(fillOpacity, strokeOpacity);
        };
        host.MakeGroup = [this](const std::string& content, const Rect& box, double opacity, int32_t) {
            return "q\n/" + AddState(opacity, opacity) + " gs\n/" + AddGroup(content, box) + " Do\nQ\n";
        };
        const Rect& box = page_.geometry.VisibleBox();
        return ConvertSvgToContent(svg, 0, 0, box.Width(), box.Height(), host, page_.content);
    }

    const PageContent& Page() const { return page_; }

  private:
    std::string AddState(double fillOpacity, double strokeOpacity) {
        const IPtr<IPdfDict> state = NewPdfDict();
        state->Set("ca", NewPdfReal(fillOpacity));
        state->Set("CA", NewPdfReal(strokeOpacity));
        return Add("ExtGState", state);
    }

    // It finds its resources where the page has them.
    std::string AddGroup(const std::string& content, const Rect& box) {
        const IPtr<IPdfStreamObj> form = NewPdfStreamObj();
        form->SetData(content.data(), content.size());
        form->Set("Subtype", NewPdfName("Form"));
        const IPtr<IPdfArray> corners = NewPdfArray();
        for (const double side : {box.x0, box.y0, box.x1, box.y1}) corners->Append(NewPdfReal(side));
        form->Set("BBox", corners);
        const IPtr<IPdfDict> group = NewPdfDict();
        group->Set("S", NewPdfName("Transparency"));
        group->Set("I", NewPdfBool(true));
        form->Set("Group", group);
        return Add("XObject", form);
    }

    std::string Add(const char* category, const IPtr<IPdfObj>& resource) {
        IPtr<IPdfDict> entries = AsDict(page_.resources->Get(category));
        if (!entries) page_.resources->Set(category, entries = NewPdfDict());
        const std::string name = "R" + std::to_string(entries->Count());
        entries->Set(name, resource);
        return name;
    }

    PageContent page_;
};

// Blue, green, red: the order that bitmaps of the desktop have.
Pixel WithRedLast(Pixel p) {
    return (p & 0xFF00FF00) | Channel(p, 0) << 16 | Channel(p, 2);
}

}  // namespace

int32_t RenderSvgPicture(const char* svg, size_t length, uint32_t color, int32_t width, int32_t height,
                         uint32_t* pixels) try {
    if (!svg || !pixels || width < 1 || height < 1 || width > kLargestSide || height > kLargestSide) return 0;
    PicturePage picture(width, height);
    if (!picture.Draw({svg, length}, color)) return 0;

    // For the working memory in it: the objects of a picture are not seen again.
    static RenderCache cache(size_t{1} << 20);
    RenderOptions options = OptionsForDpi(picture.Page().geometry, 72);
    options.background = 0;
    options.exactEdges = true;
    Bitmap bitmap;
    RenderContentToRgb(picture.Page(), options, cache, bitmap);
    std::transform(bitmap.pixels.begin(), bitmap.pixels.end(), pixels, WithRedLast);
    return -1;
} catch (...) {
    return 0;
}

}  // namespace tavro
