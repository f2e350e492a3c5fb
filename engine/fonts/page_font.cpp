#include "engine/fonts/page_font.h"

#include "engine/fonts/composite_font.h"
#include "engine/fonts/simple_font.h"

namespace tavro {

std::shared_ptr<const PageFont> PageFont::Load(const ObjectSource& source, const IPtr<IPdfDict>& font) {
    const bool isComposite =
        source.NameKey(font, "Subtype") == "Type0" || source.ResolveKeyArray(font, "DescendantFonts");
    if (isComposite) return std::make_shared<const CompositeFont>(source, font);
    return std::make_shared<const SimpleFont>(source, font);
}

}  // namespace tavro
