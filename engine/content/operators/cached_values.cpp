/*
 * Reads the Matrix and BBox entries of a dictionary, and hands out parsed content and loaded fonts
 * through the object cache, passing along how to build each value and how to estimate its bytes.
 */
#include "engine/content/operators/cached_values.h"

#include "engine/fonts/font_description.h"

namespace tavro {

Matrix ReadMatrix(const ObjectSource& source, const IPtr<IPdfDict>& dict) {
    const std::vector<double> m = source.Numbers(source.ResolveKey(dict, "Matrix"));
    // Fewer than six numbers give a default Matrix, and numbers past the sixth are ignored.
    return m.size() < 6 ? Matrix() : Matrix{m[0], m[1], m[2], m[3], m[4], m[5]};
}

std::optional<Rect> ReadBBox(const ObjectSource& source, const IPtr<IPdfDict>& dict) {
    const std::vector<double> box = source.Numbers(source.ResolveKey(dict, "BBox"));
    if (box.size() < 4) return {};
    return Rect{box[0], box[1], box[2], box[3]}.Normalised();
}

std::shared_ptr<const PsrContent> StreamContent(ObjectCache& cache, const ObjectSource& source,
                                                const IPtr<IPdfStreamObj>& stream) {
    return cache.Get<PsrContent>(
        ObjectCache::Kind::Content, stream, 0, [&] { return ParseContentOps(source.GetDecodedStream(stream)); },
        [](const PsrContent& content) { return content.Bytes(); });
}

std::shared_ptr<const PageFont> LoadedFont(ObjectCache& cache, const ObjectSource& source, const IPtr<IPdfObj>& font) {
    constexpr size_t kTableBytes = 100'000;  // for widths, encodings and texts, roughly
    // The estimate adds the font program to the flat amount: a program of 400,000 bytes counts as
    // 500,000.
    return cache.Get<PageFont>(
        ObjectCache::Kind::Font, font, 0, [&] { return PageFont::Load(source, AsDict(font)); },
        [](const PageFont& loaded) { return kTableBytes + loaded.Description().programBytes; });
}

}  // namespace tavro
