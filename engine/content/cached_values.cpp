/*
 * Finds resources by name and shares parsed streams and loaded fonts through the object cache,
 * which gets a way to make each value and one to tell its size.
 */
#include "engine/content/cached_values.h"

namespace tavro {

IPtr<IPdfObj> FindResource(const ObjectSource& source, const IPtr<IPdfDict>& resources, const char* category,
                           std::string_view name) {
    const IPtr<IPdfDict> entries = source.ResolveKeyDict(resources, category);
    // Null if the category is missing; both it and the entry may be references.
    return entries ? source.Resolve(entries->Get(std::string(name))) : IPtr<IPdfObj>();
}

std::shared_ptr<const PsrContent> StreamContent(ObjectCache& cache, const ObjectSource& source,
                                                const IPtr<IPdfStreamObj>& stream) {
    return cache.Get<PsrContent>(
        ObjectCache::Kind::Content, stream, 0, [&] { return ParseContentOps(source.GetDecodedStream(stream)); },
        [](const PsrContent& content) { return content.Bytes(); });
}

std::shared_ptr<const PageFont> LoadedFont(ObjectCache& cache, const ObjectSource& source, const IPtr<IPdfObj>& font) {
    // Ten fonts count as 1,000,000 bytes, whatever their real size.
    constexpr size_t kFontBytes = 100'000;  // larger than the object tells; a round figure keeps the budget honest
    return cache.Get<PageFont>(
        ObjectCache::Kind::Font, font, 0, [&] { return PageFont::Load(source, AsDict(font)); },
        [](const PageFont&) { return kFontBytes; });
}

}  // namespace tavro
