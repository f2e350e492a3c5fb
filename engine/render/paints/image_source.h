#pragma once

#include <memory>

#include "engine/image/image_decoder.h"
#include "engine/render/content/resource_scope.h"
#include "engine/render/raster/painter.h"

namespace tavro {

// Where an image stands on the page: the unit square of its matrix. Images along the axes are widened to whole pixels,
// so that the strips of a scan meet without a seam.
class ImagePlacement {
  public:
    explicit ImagePlacement(const Matrix& unitToPixels);

    bool IsAligned() const { return isAligned_; }
    IntRect Area() const { return area_; }
    PolygonList Outline() const;  // of an image that is not aligned
    const Matrix& ToPixels() const { return toPixels_; }
    // Its size in pixels, along its own edges.
    double Width() const { return std::hypot(toPixels_.a, toPixels_.b); }
    double Height() const { return std::hypot(toPixels_.c, toPixels_.d); }

  private:
    Matrix toPixels_;
    IntRect area_;
    bool isAligned_;
};

// The decoded image at a size that suits the place; null when it cannot be read.
std::shared_ptr<const Picture> LoadPicture(const ResourceScope& scope, const IPtr<IPdfStreamObj>& image,
                                           const ImagePlacement& placement, bool isInline);

// `area` is the part of the page that will be asked for.
std::unique_ptr<PaintSource> MakeImageSource(std::shared_ptr<const Picture> picture, const ImagePlacement& placement,
                                             const IntRect& area);
// A stencil lets a colour or pattern through.
std::unique_ptr<PaintSource> MakeStencilSource(std::shared_ptr<const Picture> picture, const ImagePlacement& placement,
                                               const IntRect& area, Pixel color,
                                               std::shared_ptr<const PaintSource> pattern);

}  // namespace tavro
