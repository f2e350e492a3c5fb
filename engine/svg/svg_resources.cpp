/*
 * Hands the converter callbacks that turn what a drawing needs into resource objects and give back
 * the names to write in the content. The names go into one shared table, from which UsedIn later
 * picks those that a piece of content mentions. A group or a tile gets its own dictionary from its
 * content at the moment it is made, so the names inside it must exist before it does.
 */
#include "engine/svg/svg_resources.h"

#include "engine/generate/graphics_states.h"
#include "engine/generate/templates.h"

namespace tavro {

SvgHost SvgResources::Host() {
    SvgHost host;
    host.DefaultFontName = [this] {
        // A null font leaves the name empty, so the next call asks the store again; a name once
        // made is reused.
        if (font_.empty() && store_.font) font_ = Name("Font", "F", store_.font());
        return font_;
    };
    host.MakeExtGState = [this](auto... settings) { return State(settings...); };
    host.MakeImage = [this](std::string_view file) {
        return store_.image ? Name("XObject", "Im", store_.image(file)) : "";
    };
    host.MakeGroup = [this](const std::string& content, const Rect& box, double opacity, int32_t blendMode) {
        // q and Q keep the group's opacity and blend mode from what is drawn after it.
        return "q\n/" + State(opacity, opacity, blendMode) + " gs\n/" + Name("XObject", "Tpl", Group(content, box)) +
               " Do\nQ\n";
    };
    host.MakeShadingPattern = [this](const Gradient& gradient, const Matrix& matrix) {
        return Name("Pattern", "Pt", Stored(NewShadingPattern(gradient, matrix, store_.colorMode)));
    };
    host.MakeTilingPattern = [this](const std::string& cell, double width, double height, const Matrix& matrix) {
        return Name("Pattern", "Pt", Stored(NewTilingPattern(cell, width, height, matrix, UsedIn(cell))));
    };
    host.MakeSoftMask = [this](const std::string& content, const Rect& box) { return SoftMask(content, box); };
    return host;
}

// The converter ends every name with a blank. Text that happens to hold a name only adds an entry that is not needed.
IPtr<IPdfDict> SvgResources::UsedIn(std::string_view content) const {
    // Bounds what is copied for each lookup. A name longer than this would not be found.
    constexpr size_t kLongestName = 16;
    const IPtr<IPdfDict> used = NewPdfDict();
    for (size_t at = 0; (at = content.find('/', at)) != std::string_view::npos;) {
        const std::string_view rest = content.substr(++at, kLongestName);
        const auto found = named_.find(std::string(rest.substr(0, rest.find(' '))));
        if (found == named_.end()) continue;
        const auto& [category, value] = found->second;
        if (!used->Has(category)) used->Set(category, NewPdfDict());
        AsDict(used->Get(category))->Set(found->first, value);
    }
    return used;
}

std::string SvgResources::Name(const char* category, const char* prefix, const IPtr<IPdfObj>& value) {
    if (!value) return {};
    // The number counts entries of all categories, as in F1, GS2, Im3, and stays unique because
    // entries are never removed.
    return named_.emplace(prefix + std::to_string(named_.size() + 1), Resource{category, value}).first->first;
}

std::string SvgResources::State(double fillOpacity, double strokeOpacity, int32_t blendMode) {
    // Equal settings share one state. Name adds to named_, not to states_, so the reference stays
    // valid until the assignment below.
    std::string& name = states_[{fillOpacity, strokeOpacity, blendMode}];
    if (!name.empty()) return name;
    ExtGStateSettings settings;
    settings.fillAlpha = fillOpacity;
    settings.strokeAlpha = strokeOpacity;
    settings.blendMode = blendMode;
    return name = Name("ExtGState", "GS", Stored(NewExtGState(settings)));
}

std::string SvgResources::SoftMask(const std::string& content, const Rect& box) {
    const IPtr<IPdfDict> state = NewExtGState({});
    state->Set("SMask", NewLuminosityMask(Group(content, box)));
    return Name("ExtGState", "GS", Stored(state));
}

IPtr<IPdfObj> SvgResources::Group(const std::string& content, const Rect& box) const {
    const IPtr<IPdfStreamObj> form = NewFormXObject(content, box, UsedIn(content));
    form->Set("Group", NewIsolatedGroup());
    return Stored(form);
}

}  // namespace tavro
