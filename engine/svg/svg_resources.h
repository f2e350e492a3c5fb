#pragma once

#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <tuple>
#include <unordered_map>

#include "engine/cos/object.h"
#include "engine/svg/svg.h"

namespace tavro {

// Makes the resources that the conversion of one drawing asks for.
class SvgResources {
  public:
    // Where resources are kept. Each function gives what a resource dictionary holds for the thing, or null. Without
    // `object` it holds the objects themselves; without `font` or `image` no text or image is drawn.
    struct Store {
        std::function<IPtr<IPdfObj>(const IPtr<IPdfObj>&)> object;
        std::function<IPtr<IPdfObj>()> font;
        std::function<IPtr<IPdfObj>(std::string_view file)> image;
        int32_t colorMode = 0;  // of gradients
    };

    explicit SvgResources(Store store) : store_(std::move(store)) {}

    SvgHost Host();  // refers to this object
    // The resource dictionary of converted content.
    IPtr<IPdfDict> UsedIn(std::string_view content) const;

  private:
    struct Resource {
        const char* category;
        IPtr<IPdfObj> value;
    };

    IPtr<IPdfObj> Stored(const IPtr<IPdfObj>& object) const { return store_.object ? store_.object(object) : object; }
    std::string Name(const char* category, const char* prefix, const IPtr<IPdfObj>& value);
    std::string State(double fillOpacity, double strokeOpacity, int32_t blendMode);
    std::string SoftMask(const std::string& content, const Rect& box);
    IPtr<IPdfObj> Group(const std::string& content, const Rect& box) const;

    const Store store_;
    std::unordered_map<std::string, Resource> named_;
    std::map<std::tuple<double, double, int32_t>, std::string> states_;
    std::string font_;
};

}  // namespace tavro
