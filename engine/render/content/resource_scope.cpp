/*
 * Looks up the fonts, colour spaces and other entries that a content stream names. A lookup tries
 * the scope's own resource dictionary first and then goes outward from scope to scope. Fonts and
 * spaces found by name stay in the scope's maps, while spaces that are arrays are also shared
 * through the render cache. InnerScope chains a form's scope to the one around it.
 */
#include "engine/render/content/resource_scope.h"

namespace tavro {

namespace {

// Loaded profiles are larger than their objects tell; a round figure keeps the budget honest.
constexpr size_t kSpaceBytes = 20'000;

// Any count but 1 and 4 lands in the RGB slot, so the index stays within the three entries.
int DeviceIndex(int components) {
    return components == 1 ? 0 : components == 4 ? 2 : 1;
}

}  // namespace

ResourceScope::ResourceScope(const ObjectSource& source, const IPtr<IPdfDict>& resources, RenderCache& cache,
                             std::shared_ptr<const ResourceScope> outer)
    : source_(source), resources_(resources), cache_(cache), outer_(std::move(outer)) {
    static constexpr struct {
        int components;
        const char* name;
    } kDefaults[] = {{1, "DefaultGray"}, {3, "DefaultRGB"}, {4, "DefaultCMYK"}};
    const IPtr<IPdfDict> named = source_.ResolveKeyDict(resources_, "ColorSpace");
    for (const auto& row : kDefaults) {
        std::shared_ptr<const ColorSpace>& space = deviceSpaces_[DeviceIndex(row.components)];
        if (named && named->Has(row.name)) space = Space(source_.ResolveKey(named, row.name));
        // A default with the wrong number of components is dropped, as it would not fit the
        // numbers that the operators give: a /DefaultCMYK of 3 components gives way to the
        // device's own.
        if (!space || space->ColorSpaceComponents() != row.components) space = ColorSpace::Device(row.components);
    }
}

const std::shared_ptr<const ColorSpace>& ResourceScope::DeviceSpace(int components) const {
    return deviceSpaces_[DeviceIndex(components)];
}

IPtr<IPdfObj> ResourceScope::Find(const char* category, std::string_view name) const {
    // The entry may come from an outer scope but is resolved with this scope's source, so chained
    // scopes have to share one source; InnerScope passes it on.
    return source_.Resolve(Entry(category, name));
}

IPtr<IPdfObj> ResourceScope::Entry(const char* category, std::string_view name) const {
    const IPtr<IPdfDict> entries = source_.ResolveKeyDict(resources_, category);
    const IPtr<IPdfObj> entry = entries ? entries->Get(std::string(name)) : IPtr<IPdfObj>();
    return entry || !outer_ ? entry : outer_->Entry(category, name);
}

std::shared_ptr<const PageFont> ResourceScope::Font(std::string_view name) const {
    const auto [place, isNew] = fonts_.try_emplace(std::string(name));
    if (!isNew) return place->second;
    place->second = Font(Find("Font", name));
    TraceFont(source_.ResolveKeyDict(resources_, "Font"), name, *place->second);
    return place->second;
}

std::shared_ptr<const PageFont> ResourceScope::Font(const IPtr<IPdfObj>& font) const {
    return LoadedFont(cache_.Values(), source_, font);
}

std::shared_ptr<const ColorSpace> ResourceScope::Space(std::string_view name) const {
    // The slot is made before loading, so loading must not add to this map: a rehash would
    // invalidate `place`. A null result is kept too and is not looked for again.
    const auto [place, isNew] = spaces_.try_emplace(std::string(name));
    if (!isNew) return place->second;
    const IPtr<IPdfObj> entry = Find("ColorSpace", name);
    // An entry in the resources wins even when it is called DeviceRGB; only then do the device
    // names lead to the defaults.
    if (entry) return place->second = Space(entry);
    const int device = name == "DeviceGray" ? 1 : name == "DeviceRGB" ? 3 : name == "DeviceCMYK" ? 4 : 0;
    if (device) return place->second = DeviceSpace(device);
    return place->second = ColorSpace::Load(source_, NewPdfName(std::string(name)), resources_);
}

std::shared_ptr<const ColorSpace> ResourceScope::Space(const IPtr<IPdfObj>& space) const {
    // A plain name means what the resources say; only spaces that are objects of their own are shared.
    if (!AsArray(space)) return ColorSpace::Load(source_, space, resources_);
    return cache_.Get<ColorSpace>(
        RenderCache::Kind::ColorSpace, space, 0, [&] { return ColorSpace::Load(source_, space, resources_); },
        [](const ColorSpace&) { return kSpaceBytes; });
}

std::shared_ptr<const ResourceScope> InnerScope(const std::shared_ptr<const ResourceScope>& around,
                                                const IPtr<IPdfDict>& stream) {
    const IPtr<IPdfDict> resources = around->Source().ResolveKeyDict(stream, "Resources");
    // Sharing the scope also shares the fonts and spaces that it has already found; a new one
    // starts with empty maps.
    if (!resources || resources == around->Resources()) return around;
    return std::make_shared<const ResourceScope>(around->Source(), resources, around->Cache(), around);
}

}  // namespace tavro
