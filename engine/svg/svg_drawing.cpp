#include "engine/svg/svg_drawing.h"

#include "engine/document/new_objects.h"
#include "engine/document/records/drawing_state.h"
#include "engine/generate/content_builder.h"
#include "engine/generate/document_fonts.h"
#include "engine/generate/font_objects.h"
#include "engine/generate/page_resources.h"
#include "engine/generate/placed_images.h"
#include "engine/generate/templates.h"
#include "engine/svg/svg_resources.h"

namespace tavro {
namespace {

// A drawing is not cut at its box, so its form reaches as far as the largest page.
constexpr double kLargestPage = 14400;

SvgResources::Store StoreIn(TTavroPdfDoc& doc) {
    SvgResources::Store store;
    store.object = [&doc](const IPtr<IPdfObj>& object) -> IPtr<IPdfObj> { return AddIndirectObject(doc, object); };
    store.font = [&doc]() -> IPtr<IPdfObj> { return NewPdfRef(FontObject(doc, AddStandardFont(doc, "Helvetica")), 0); };
    store.image = [&doc](std::string_view file) -> IPtr<IPdfObj> {
        const int32_t image = AddImage(doc, file);
        if (image == 0) return nullptr;
        return NewPdfRef(doc.resources->images[static_cast<size_t>(image) - 1].object, 0);
    };
    store.colorMode = doc.drawing->fillColorMode;
    return store;
}

// A size that is not given follows from the other one, or from the drawing.
void CompleteSize(std::string_view svg, double& width, double& height) {
    double ownWidth = 0, ownHeight = 0;
    if ((width > 0 && height > 0) || !GetSvgInfo(svg, ownWidth, ownHeight)) return;
    const double scale = width > 0 ? width / ownWidth : height > 0 ? height / ownHeight : 1;
    width = ownWidth * scale;
    height = ownHeight * scale;
}

}  // namespace

bool DrawSvgContent(TTavroPdfDoc& doc, std::string_view svg, double x, double y, double width, double height) {
    std::optional<ContentBuilder> target = CurrentContentBuilder(doc);
    if (!target) return false;
    CompleteSize(svg, width, height);
    const Rect box = target->BoxAt(x, y, width, height);
    SvgResources resources(StoreIn(doc));
    std::string content;
    if (!ConvertSvgToContent(svg, box.x0, box.y0, box.Width(), box.Height(), resources.Host(), content)) return false;
    // As a form of its own: patterns are placed in the space of their content stream, whatever matrix is in force.
    const Rect reach{box.x0 - kLargestPage, box.y0 - kLargestPage, box.x1 + kLargestPage, box.y1 + kLargestPage};
    const IPtr<IPdfDict> used = resources.UsedIn(content);
    const IPtr<IPdfStreamObj> form = NewFormXObject(content, reach, used);
    // The drawing's own alpha would replace the one in force; that of a transparency group is multiplied by it. Not
    // isolated, since its blend modes are to meet the page.
    if (used->Has("ExtGState")) {
        const IPtr<IPdfDict> group = NewPdfDict();
        group->Set("S", NewPdfName("Transparency"));
        form->Set("Group", group);
    }
    const auto object = static_cast<int32_t>(doc.objects.Append(form));
    target->content(ResourceName(doc, target->page, "XObject", "Tpl", object), "Do");
    return true;
}

}  // namespace tavro
