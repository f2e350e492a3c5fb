#include "engine/fonts/font_program.h"

#include "engine/fonts/cff/cff_font.h"
#include "engine/fonts/sfnt/sfnt_font.h"
#include "engine/fonts/system/system_engine_font.h"
#include "engine/fonts/type1/type1_font.h"

namespace tavro {

namespace {

using Owner = std::shared_ptr<const std::string>;

// Keeps the owner of the data for as long as the font that reads it in place.
template <class Font>
std::shared_ptr<const FontProgram> OpenAs(const Owner& owner, std::string_view data) {
    struct Holder {
        Holder(const Owner& kept, std::string_view bytes) : owner(kept), font(bytes) {}
        const Owner owner;
        const Font font;
    };
    const auto holder = std::make_shared<const Holder>(owner, data);
    return holder->font.IsValid() ? std::shared_ptr<const FontProgram>(holder, &holder->font) : nullptr;
}

std::shared_ptr<const FontProgram> OpenAny(const Owner& owner, std::string_view data) {
    // Some writers leave a line end, or a few other bytes, in front of the program.
    constexpr size_t kMostBytesInFront = 4;
    for (size_t start = 0; start <= kMostBytesInFront && start < data.size(); ++start) {
        const std::string_view rest = data.substr(start);
        if (auto program = OpenAs<SfntFont>(owner, rest)) return program;
        if (auto program = rest[0] == 1 ? OpenAs<CffFont>(owner, rest) : nullptr) return program;
    }
    return OpenAs<Type1Font>(owner, data);
}

}  // namespace

std::shared_ptr<const FontProgram> FontProgram::Open(std::string data) {
    const Owner owner = std::make_shared<const std::string>(std::move(data));
    const std::shared_ptr<const FontProgram> own = OpenAny(owner, *owner);
    if (own && !MayNeedInstructions(*own)) return own;
    const std::shared_ptr<const SystemEngineFont> other = SystemEngineFont::Open(*owner);
    if (other && (!own || other->NeedsInstructions())) return other;
    return own;
}

std::shared_ptr<const FontProgram> FontProgram::OpenInPlace(std::string_view data) {
    return OpenAny(nullptr, data);
}

}  // namespace tavro
