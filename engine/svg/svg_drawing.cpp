#include "engine/svg/svg_drawing.h"

#include "engine/content/content_ops.h"
#include "engine/generate/content_builder.h"
#include "engine/generate/graphics_states.h"
#include "engine/generate/page_resources.h"
#include "engine/generate/templates.h"
#include "engine/svg/svg.h"

namespace tavro {
namespace {

// Makes the resources that a drawing asks for, on the page that it is drawn on.
class SvgTarget {
  public:
    SvgTarget(TTavroPdfDoc& doc, TTavroPdfPage& page) : doc_(doc), page_(page) {}

    std::string AddState(double fillOpacity, double strokeOpacity, int32_t blendMode) {
        ExtGStateSettings settings;
        settings.fillAlpha = fillOpacity;
        settings.strokeAlpha = strokeOpacity;
        settings.blendMode = blendMode;
        const int32_t handle = CreateExtGState(doc_, settings);
        return ResourceName(doc_, page_, "ExtGState", "GS",
                            doc_.resources.extGStates[static_cast<size_t>(handle) - 1].object);
    }

    std::string AddGroup(const std::string& content, const Rect& box, double opacity, int32_t blendMode) {
        const IPtr<IPdfDict> group = NewPdfDict();
        group->Set("S", NewPdfName("Transparency"));
        group->Set("CS", NewPdfName("DeviceRGB"));
        group->Set("I", NewPdfBool(true));
        const IPtr<IPdfStreamObj> form = NewFormXObject(content, box, UsedIn(content));
        form->Set("Group", group);
        const auto object = static_cast<int32_t>(doc_.objects.Append(form));
        return "q\n/" + AddState(opacity, opacity, blendMode) + " gs\n/" +
               ResourceName(doc_, page_, "XObject", "Tpl", object) + " Do\nQ\n";
    }

  private:
    // What the content of a group names; it was made for the page.
    IPtr<IPdfDict> UsedIn(const std::string& content) const {
        const IPtr<IPdfDict> all = AsDict(doc_.objects.Get(static_cast<uint32_t>(page_.resourcesObject)));
        const IPtr<IPdfDict> used = NewPdfDict();
        const std::shared_ptr<const PsrContent> parsed = ParseContentOps(content);
        for (const PsrOp& op : parsed->ops) {
            const char* category = op.op == PsrOperator::ExtGState ? "ExtGState"
                                   : op.op == PsrOperator::XObject ? "XObject"
                                                                   : nullptr;
            if (!category || !all) continue;
            const std::string name(OperandText(op, 0));
            if (!used->Has(category)) used->Set(category, NewPdfDict());
            AsDict(used->Get(category))->Set(name, AsDict(all->Get(category))->Get(name));
        }
        return used;
    }

    TTavroPdfDoc& doc_;
    TTavroPdfPage& page_;
};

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
    SvgTarget resources(doc, target->page);
    SvgHost host;
    host.MakeExtGState = [&](auto... settings) { return resources.AddState(settings...); };
    host.MakeGroup = [&](const std::string& content, const Rect& extent, double opacity, int32_t blendMode) {
        return resources.AddGroup(content, extent, opacity, blendMode);
    };
    std::string content;
    if (!ConvertSvgToContent(svg, box.x0, box.y0, box.Width(), box.Height(), host, content)) return false;
    target->content.text += "q\n" + content + "\nQ\n";
    return true;
}

}  // namespace tavro
