#include "engine/fonts/font_program.h"

#include "engine/fonts/cff_font.h"
#include "engine/fonts/sfnt_font.h"
#include "engine/fonts/type1_font.h"

namespace tavro {

namespace {

// Keeps the data for as long as the font that reads it in place.
template <class Font>
struct Holder {
    Holder(std::string bytes, std::string_view view) : data(std::move(bytes)), font(data.empty() ? view : data) {}
    const std::string data;
    const Font font;
};

template <class Font>
std::shared_ptr<const FontProgram> Hold(std::string data, std::string_view view, bool (*isUsable)(const Font&)) {
    const auto holder = std::make_shared<const Holder<Font>>(std::move(data), view);
    return isUsable(holder->font) ? std::shared_ptr<const FontProgram>(holder, &holder->font) : nullptr;
}

// Either of the two holds the program.
std::shared_ptr<const FontProgram> OpenAny(std::string data, std::string_view view) {
    const std::string start((data.empty() ? view : data).substr(0, 4));
    if (start == std::string_view("\0\1\0\0", 4) || start == "true" || start == "OTTO" || start == "ttcf") {
        return Hold<SfntFont>(std::move(data), view, [](const SfntFont& font) { return font.HasGlyphs(); });
    }
    if (start.size() == 4 && start[0] == 1 && start[3] >= 1 && start[3] <= 4) {
        return Hold<CffFont>(std::move(data), view, [](const CffFont& font) { return font.IsValid(); });
    }
    return Hold<Type1Font>(std::move(data), view, [](const Type1Font& font) { return font.IsValid(); });
}

}  // namespace

std::shared_ptr<const FontProgram> FontProgram::Open(std::string data) {
    return OpenAny(std::move(data), {});
}

std::shared_ptr<const FontProgram> FontProgram::OpenInPlace(std::string_view data) {
    return OpenAny({}, data);
}

}  // namespace tavro
