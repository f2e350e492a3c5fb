/*
 * Limits what an element draws to its clip path, its mask or a nested viewport. The clip works
 * inside and the mask outside: the element is drawn under its clip, captured, and then shown
 * through a soft mask made from the mask's children. A clip stays in force until the next Q, so
 * each one here lies within a q and Q, written either by ApplyClipPath or by the group around it.
 */
#include "engine/svg/svg_converter.h"
#include "engine/svg/svg_syntax.h"

namespace tavro {
namespace {

// Without the attribute, "maskUnits" means the bounding box, while "maskContentUnits" and
// "clipPathUnits" mean user space.
bool CountsInBoundingBox(const SvgNode& node, std::string_view units) {
    const std::string_view usual = units == "maskUnits" ? "objectBoundingBox" : "userSpaceOnUse";
    return IsSvgKeyword(GetSvgAttribute(node, units).value_or(usual), "objectBoundingBox");
}

Matrix TransformOf(const SvgNode& node) {
    return ParseSvgTransform(GetSvgAttribute(node, "transform").value_or(""));
}

// The region of a mask in its own units, of which `whole` is 100 %.
Rect MaskRegion(const SvgNode& mask, double whole) {
    const auto length = [&](const char* name, double share) {
        // With no attributes and `whole` at 200, the region runs from -20 to 220 on both axes, a
        // tenth beyond each side.
        return ChainLength({&mask}, name, share * whole, whole);
    };
    const double x = length("x", -0.1), y = length("y", -0.1);
    return {x, y, x + length("width", 1.2), y + length("height", 1.2)};
}

}  // namespace

void SvgConverter::DrawMaskedAndClipped(const SvgNode& node, const SvgStyle& style, const std::function<void()>& draw) {
    const Matrix& userSpace = style.transform;
    const SvgNode* mask = host_.MakeSoftMask ? tree_.Find(ReadUrlReference(node, "mask"), "mask") : nullptr;
    if (!mask) return ApplyClipPath(node, userSpace, draw);
    ApplyMask(*mask, style, CaptureContent(userSpace, [&] { ApplyClipPath(node, userSpace, draw); }));
}

// A mask that cannot be applied leaves the element as it is.
void SvgConverter::ApplyMask(const SvgNode& mask, const SvgStyle& style, const Drawn& element) {
    const Matrix& userSpace = style.transform;
    const Matrix boxSpace = BoundingBoxSpace(element.objectBox) * userSpace;
    const Rect region = CountsInBoundingBox(mask, "maskUnits") ? boxSpace.Apply(MaskRegion(mask, 1))
                                                               : userSpace.Apply(MaskRegion(mask, styles_.diagonal));
    const Rect box = element.painted.Intersected(region);
    std::string state;
    // An empty box passes no target, so nothing runs, `state` stays empty and the element is
    // placed without the mask.
    FollowReference(box.IsEmpty() ? nullptr : &mask, [&] {
        const SvgStyle inside = SvgStyle::In(CountsInBoundingBox(mask, "maskContentUnits") ? boxSpace : userSpace);
        const Drawn shades = CaptureContent({}, [&] { DrawChildren(mask, inside); });
        if (!shades.content.empty()) state = host_.MakeSoftMask(shades.content, box);
    });
    if (state.empty()) return Place(element, element.content);
    // As a group, or a soft mask inside the element would replace this one. Only the group reaches the backdrop, so it
    // has the element's blend mode.
    Place(element, "q\n/" + state + " gs\n" + AsGroup(element, 1, style.blendMode) + "Q\n");
}

void SvgConverter::ApplyClipPath(const SvgNode& node, const Matrix& userSpace, const std::function<void()>& draw) {
    const SvgNode* clipPath = tree_.Find(ReadUrlReference(node, "clip-path"), "clippath");
    if (!clipPath) return draw();
    Write("q\n");
    if (CountsInBoundingBox(*clipPath, "clipPathUnits")) {
        // The box is known only once the element is drawn, but a clip acts only on what follows
        // it. So the element is captured first, and written after the clip.
        const Drawn element = CaptureContent(userSpace, draw);
        if (!element.objectBox.IsEmpty()) WriteClipPath(*clipPath, BoundingBoxSpace(element.objectBox) * userSpace);
        Place(element, element.content);
    } else {
        WriteClipPath(*clipPath, userSpace);
        draw();
    }
    Write("Q\n");
}

// All shapes make one path, which is even-odd when one of them asks for it.
void SvgConverter::WriteClipPath(const SvgNode& clipPath, const Matrix& space) {
    // The size tells later whether any shape wrote a path. W needs a path to act on, so a clip
    // path without shapes clips nothing.
    const size_t start = drawn_.content.size();
    bool evenOdd = false;
    FollowReference(&clipPath, [&] {
        const Matrix inside = TransformOf(clipPath) * space;
        for (const int32_t child : clipPath.children) WriteClipShape(tree_.At(child), inside, evenOdd);
    });
    if (drawn_.content.size() > start) Write(evenOdd ? "W* n\n" : "W n\n");
}

void SvgConverter::WriteClipShape(const SvgNode& node, const Matrix& parent, bool& evenOdd) {
    // A line encloses no area, so it adds nothing to a clip.
    if (!Admits(node) || node.name == "line") return;
    ++depth_;
    const Matrix space = TransformOf(node) * parent;
    evenOdd = evenOdd || IsSvgKeyword(ReadSvgProperty(node, "clip-rule").value_or(""), "evenodd");
    if (node.name == "g") {
        for (const int32_t child : node.children) WriteClipShape(tree_.At(child), space, evenOdd);
    } else if (node.name == "use") {
        const SvgNode* target = tree_.HrefTarget(node);
        const Matrix origin = Matrix::Translate(GetSvgNumberAttribute(node, "x"), GetSvgNumberAttribute(node, "y"));
        // `target` may be null here; FollowReference then does not run the lambda that
        // dereferences it.
        FollowReference(target, [&] { WriteClipShape(*target, origin * space, evenOdd); });
    } else {
        SvgPathWriter path(space);
        WriteSvgShape(node, path);
        Write(path.Text());
    }
    --depth_;
}

// Writes no q of its own: the clip lasts until the Q of the group that DrawNestedSvg draws in.
void SvgConverter::ClipToViewport(const SvgNode& node, double width, double height, const Matrix& space) {
    if (IsSvgKeyword(GetSvgAttribute(node, "overflow").value_or(""), "visible")) return;
    SvgPathWriter viewport(space);
    viewport.WriteRoundedRect({0, 0, width, height}, 0, 0);
    if (viewport.Text().empty()) return;
    Write(viewport.Text());
    Write("h W n\n");
}

}  // namespace tavro
