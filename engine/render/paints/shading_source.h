#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "engine/image/functions/pdf_function.h"
#include "engine/render/content/resource_scope.h"
#include "engine/render/raster/painter.h"

namespace tavro {

// The colours of a shading: its functions, where it has some, and its colour space.
class ShadingColors {
  public:
    ShadingColors(const ResourceScope& scope, const IPtr<IPdfDict>& shading);

    bool HasFunction() const { return !functions_.empty(); }
    int Components() const { return space_->ColorSpaceComponents(); }  // of a colour without function
    // The colour for the parameters of the functions, or for the components of a colour.
    Pixel At(std::span<const double> values) const;
    // The colour outside the shading when it is used as a pattern; 0 for none.
    Pixel Background() const { return background_; }

  private:
    std::shared_ptr<const ColorSpace> space_;
    std::vector<std::shared_ptr<const PdfFunction>> functions_;
    Pixel background_ = 0;
};

// The colours over one parameter, looked up instead of evaluated for each pixel.
class ColorRamp {
  public:
    ColorRamp(const ShadingColors& colors, double low, double high);
    // A share goes from 0 to 1, from low to high.
    static int IndexOf(double share) {
        return static_cast<int>((share > 0 ? (share < 1 ? share : 1) : 0) * (kSize - 1) + 0.5);
    }
    Pixel At(double share) const { return table_[static_cast<size_t>(IndexOf(share))]; }
    const Pixel* Table() const { return table_.data(); }

  private:
    static constexpr size_t kSize = 1024;
    std::vector<Pixel> table_;
};

// What of a shading is the same wherever it is shown.
struct ShadingInfo {
    int shadingType = 0;
    ShadingColors colors;
    std::optional<ColorRamp> colorTable;  // where the colour follows from one parameter
};

// Paints a shading of any of the seven kinds; null when it is none or has nothing to show. `area` is the part of the
// page that will be asked for. As a pattern a shading has its background around it.
std::unique_ptr<PaintSource> MakeShadingSource(const ResourceScope& scope, const IPtr<IPdfObj>& shading,
                                               const Matrix& toPixels, const IntRect& area, bool asPattern);

// Kinds 4 to 7: triangles and patches, drawn into pixels at once.
Bitmap DrawMeshShading(const ObjectSource& source, const IPtr<IPdfStreamObj>& shading, const ShadingInfo& info,
                       const Matrix& toPixels, const IntRect& area);

}  // namespace tavro
