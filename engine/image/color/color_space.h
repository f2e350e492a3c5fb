#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>

#include "engine/cos/object_source.h"

namespace tavro {

struct Rgb {
    uint8_t r = 0, g = 0, b = 0;
    friend bool operator==(const Rgb&, const Rgb&) = default;
};

// The colours of filled shapes, shadings and pictures alike, so that the same colour looks the same in all of them.
// Immutable once loaded and shared by any number of threads. Results are 8-bit sRGB.
class ColorSpace {
  public:
    enum class Kind {
        DeviceGray,
        DeviceRgb,
        DeviceCmyk,
        CalGray,
        CalRgb,
        Lab,
        IccBased,
        Indexed,
        Separation,
        DeviceN,
        Pattern
    };
    static constexpr int kMaxComponents = 32;

    // A colour space as content, pictures and shadings name it: a name (also one of the resources' /ColorSpace
    // entries, and the short names of inline images), an array, or a reference to either. /DefaultGray, /DefaultRGB and
    // /DefaultCMYK of the resources stand in for the device spaces. `resources` may be empty. Null when it is none.
    //
    // Loading reads profiles and tables, so keep the result with its object.
    static std::shared_ptr<const ColorSpace> Load(const ObjectSource& source, const IPtr<IPdfObj>& object,
                                                  const IPtr<IPdfDict>& resources);
    // The device space of 1, 3 or 4 components; anything else counts as 3.
    static const std::shared_ptr<const ColorSpace>& Device(int components);

    virtual ~ColorSpace() = default;

    Kind GetKind() const { return kind_; }
    // How many numbers make a colour. A pattern space has those of its underlying space, 0 without one.
    int ColorSpaceComponents() const { return components_; }
    // Pattern: the space of an uncoloured pattern's colour. Indexed: the space of its table. Else null.
    virtual const std::shared_ptr<const ColorSpace>& Base() const;
    // The colour /None of separations: it leaves no mark on the page.
    virtual bool PaintsNothing() const { return false; }

    // Whether colours are sRGB as they are.
    virtual bool IsSrgb() const { return false; }

    struct Limits {
        double low = 0, high = 1;
    };
    // What a component runs over, which is also what the samples of a picture spread over without a /Decode array.
    virtual Limits ComponentLimits(int index) const;
    // The colour that "cs" sets.
    virtual void InitialColor(std::span<double> components) const;

    // Components outside their limits are clipped, missing ones count as 0.
    virtual Rgb ColorToRgb(std::span<const double> components) const = 0;
    // A row of colours with 8 bits a component, 0 to 255 standing for each component's limits (in an Indexed space: the
    // index itself). Writes 3 bytes a colour. The first call may prepare a table.
    virtual void RowToRgb(const uint8_t* samples, size_t count, uint8_t* rgb) const = 0;
    // Converts colours one by one, with nothing prepared: for small pictures.
    virtual void FewToRgb(const uint8_t* samples, size_t count, uint8_t* rgb) const { RowToRgb(samples, count, rgb); }

  protected:
    ColorSpace(Kind kind, int components) : kind_(kind), components_(components) {}
    double ClippedComponent(std::span<const double> components, int index) const;

  private:
    const Kind kind_;
    const int components_;
};

}  // namespace tavro
