#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

#include "engine/content/operators/cached_values.h"
#include "engine/fonts/page_font.h"
#include "engine/image/color/color_space.h"
#include "engine/render/render_cache.h"

namespace tavro {

// Where a content stream finds what it names: its own resources, in the file or document that it comes from. What has
// been found once is at hand; a scope belongs to one render.
class ResourceScope {
  public:
    // What the resources lack is looked for in `outer`: some producers leave a form's fonts and images to the page.
    ResourceScope(const ObjectSource& source, const IPtr<IPdfDict>& resources, RenderCache& cache,
                  std::shared_ptr<const ResourceScope> outer = nullptr);

    const ObjectSource& Source() const { return source_; }
    const IPtr<IPdfDict>& Resources() const { return resources_; }
    RenderCache& Cache() const { return cache_; }

    // An entry such as Find("XObject", "Im1"), references followed.
    IPtr<IPdfObj> Find(const char* category, std::string_view name) const;
    // An entry as the file has it, which may be a reference.
    IPtr<IPdfObj> Entry(const char* category, std::string_view name) const;

    std::shared_ptr<const PageFont> Font(std::string_view name) const;
    std::shared_ptr<const PageFont> Font(const IPtr<IPdfObj>& font) const;
    // Null when there is no such space.
    std::shared_ptr<const ColorSpace> Space(std::string_view name) const;
    std::shared_ptr<const ColorSpace> Space(const IPtr<IPdfObj>& space) const;
    // What the operators for gray, RGB and CMYK use; /DefaultRGB and its like stand in for the device's own.
    const std::shared_ptr<const ColorSpace>& DeviceSpace(int components) const;

  private:
    const ObjectSource source_;
    const IPtr<IPdfDict> resources_;
    RenderCache& cache_;
    const std::shared_ptr<const ResourceScope> outer_;
    std::shared_ptr<const ColorSpace> deviceSpaces_[3];
    mutable std::unordered_map<std::string, std::shared_ptr<const PageFont>> fonts_;
    mutable std::unordered_map<std::string, std::shared_ptr<const ColorSpace>> spaces_;
};

// The scope of a form or pattern that is named in `around`.
std::shared_ptr<const ResourceScope> InnerScope(const std::shared_ptr<const ResourceScope>& around,
                                                const IPtr<IPdfDict>& stream);

}  // namespace tavro
