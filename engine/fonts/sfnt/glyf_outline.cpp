/*
 * Reads glyph outlines from the glyf table and turns them into moves, lines and quadratic curves.
 * GlyfTables finds a glyph's bytes and metrics; GlyfLoader gathers the points of a glyph in font
 * units, calling itself for the components of composites, and emits them scaled once all are in.
 * Components append to one shared list of points, so a composite transforms its part by
 * remembering where that part began. The origin is shared as well and is overwritten by every
 * glyph loaded, which is why a composite sets it last.
 */
#include "engine/fonts/sfnt/glyf_outline.h"

#include <algorithm>
#include <cmath>

namespace tavro {

namespace {

constexpr int kMaxDepth = 8;
// Limits of one outline with all its components: composites may refer to each other any number of times.
constexpr uint32_t kMaxGlyphs = 2000;
constexpr size_t kMaxPoints = 200000;

enum PointFlag : uint8_t { kOnCurve = 1, kXShort = 2, kYShort = 4, kRepeat = 8, kXSame = 16, kYSame = 32 };

enum ComponentFlag : uint16_t {
    kWordArguments = 0x0001,
    kArgumentsAreOffsets = 0x0002,
    kHasScale = 0x0008,
    kMoreComponents = 0x0020,
    kHasTwoScales = 0x0040,
    kHasMatrix = 0x0080,
    kUseItsMetrics = 0x0200,
    kScaledOffset = 0x0800,
};

struct GlyfPoint {
    double x = 0, y = 0;
    bool onCurve = false;
};

class GlyfLoader {
  public:
    explicit GlyfLoader(const GlyfTables& tables) : tables_(tables) {}

    bool Load(uint32_t glyph, int depth) {
        // The depth stops glyphs that contain themselves, and the count stops wide nesting: ten
        // references on each of eight levels would already mean 100 million glyphs.
        if (glyph >= tables_.glyphCount || depth > kMaxDepth || ++glyphs_ > kMaxGlyphs) return false;
        const std::string_view data = tables_.GlyphData(glyph);
        if (data.empty()) {
            // A glyph without data is a blank, which is a success with no points.
            origin_ = 0;
            return true;
        }
        base::BigEndianReader reader(data);
        const int16_t contours = reader.S16(), xMin = reader.S16();
        reader.Skip(6);
        int32_t bearing = xMin;
        // When the table has no bearing for the glyph, the value stays xMin and the origin becomes
        // 0. With an xMin of 50 and a bearing of 30 the origin is 20, so the leftmost point comes
        // to lie on 30.
        tables_.LeftBearing(glyph, bearing);
        const double origin = xMin - bearing;
        if (contours < 0) return ReadComposite(reader, depth, origin);
        origin_ = origin;
        return ReadSimple(reader, static_cast<uint32_t>(contours));
    }

    void Emit(double scale, base::GlyphOutline& outline) const {
        size_t start = 0;
        for (size_t end : ends_) {
            EmitContour(start, end, scale, outline);
            start = end;
        }
    }

  private:
    bool ReadSimple(base::BigEndianReader& reader, uint32_t contours) {
        const size_t base = points_.size();
        std::vector<size_t> ends;
        for (uint32_t i = 0; i < contours; ++i) {
            // The file numbers points within the glyph. Adding the base makes the ends count in
            // the shared list, where earlier components already stand.
            ends.push_back(base + reader.U16() + 1);
            if (reader.Short() || (i > 0 && ends[i] < ends[i - 1])) return false;
        }
        const size_t count = ends.empty() ? 0 : ends.back() - base;
        // This comes before anything is sized by the count, which the file alone decides.
        if (base + count > kMaxPoints) return false;
        reader.Skip(reader.U16());  // instructions

        flags_.clear();
        while (flags_.size() < count && !reader.Short()) {
            const uint8_t flag = reader.U8();
            const size_t repeats = flag & kRepeat ? reader.U8() : 0;
            // A repeat count of 3 stands for four points in all. It is cut at the number of
            // points, so the flags cannot outgrow them.
            flags_.insert(flags_.end(), std::min(repeats + 1, count - flags_.size()), flag);
        }
        if (reader.Short()) return false;
        points_.resize(base + count);
        // Coordinates are differences from the point before, all x first and then all y. The
        // second flag has two meanings: for a one-byte difference it is the sign, set for plus;
        // otherwise it says that the value stays and no bytes follow.
        const auto readAxis = [&](uint8_t shortFlag, uint8_t sameFlag, double GlyfPoint::*axis) {
            int32_t value = 0;
            for (size_t i = 0; i < count; ++i) {
                if (flags_[i] & shortFlag) {
                    const int32_t delta = reader.U8();
                    value += flags_[i] & sameFlag ? delta : -delta;
                } else if (!(flags_[i] & sameFlag)) {
                    value += reader.S16();
                }
                points_[base + i].*axis = value;
            }
        };
        readAxis(kXShort, kXSame, &GlyfPoint::x);
        readAxis(kYShort, kYSame, &GlyfPoint::y);
        if (reader.Short()) {
            // The half-read points go again, so that the list and the contour ends stay in step
            // and a composite can carry on with its other parts.
            points_.resize(base);
            return false;
        }
        for (size_t i = 0; i < count; ++i) points_[base + i].onCurve = flags_[i] & kOnCurve;
        ends_.insert(ends_.end(), ends.begin(), ends.end());
        return true;
    }

    bool ReadComposite(base::BigEndianReader& reader, int depth, double origin) {
        const size_t base = points_.size();
        bool any = false;
        for (uint16_t flags = kMoreComponents; flags & kMoreComponents;) {
            flags = reader.U16();
            const uint16_t glyph = reader.U16();
            int32_t first = 0, second = 0;
            if (flags & kArgumentsAreOffsets) {
                // Offsets are signed, point numbers are not.
                first = flags & kWordArguments ? reader.S16() : reader.S8();
                second = flags & kWordArguments ? reader.S16() : reader.S8();
            } else {
                first = flags & kWordArguments ? reader.U16() : reader.U8();
                second = flags & kWordArguments ? reader.U16() : reader.U8();
            }
            // Fixed point with 14 bits of fraction: 0x4000 is 1 and 0x2000 is 0.5.
            const auto fraction = [&] { return reader.S16() / 16384.0; };
            double xx = 1, xy = 0, yx = 0, yy = 1;  // x' = xx x + yx y
            if (flags & kHasScale) {
                xx = yy = fraction();
            } else if (flags & kHasTwoScales) {
                xx = fraction();
                yy = fraction();
            } else if (flags & kHasMatrix) {
                xx = fraction();
                xy = fraction();
                yx = fraction();
                yy = fraction();
            }
            // A component that is cut short is dropped with all that would follow, while those
            // before it stay.
            if (reader.Short()) break;

            const size_t start = points_.size();
            if (!Load(glyph, depth + 1)) {
                // Once the limit is passed, every level gives up. Any other failure leaves out
                // just this component.
                if (glyphs_ > kMaxGlyphs) return false;
                continue;
            }
            any = true;
            // The component has just been loaded, so origin_ is still its own. It has to be read
            // before the next one overwrites it.
            if (flags & kUseItsMetrics) origin = origin_;
            for (size_t i = start; i < points_.size(); ++i) {
                const GlyfPoint p = points_[i];
                points_[i].x = xx * p.x + yx * p.y;
                points_[i].y = xy * p.x + yy * p.y;
            }
            double dx = first, dy = second;
            if (!(flags & kArgumentsAreOffsets)) {  // a point of the component lies on one of those before it
                // The first number counts from the start of this composite, the second from the
                // start of the component, whose points are already transformed. If 10 points stand
                // before it, the numbers 3 and 0 move the component so that point 10 falls on
                // point 3. A number out of range leaves it unmoved.
                const size_t anchor = base + static_cast<size_t>(first), own = start + static_cast<size_t>(second);
                if (anchor >= start || own >= points_.size()) continue;
                dx = points_[anchor].x - points_[own].x;
                dy = points_[anchor].y - points_[own].y;
            } else if (flags & kScaledOffset) {
                // The offset is scaled along with the component: at half size, 100 becomes 50.
                dx *= std::hypot(xx, xy);
                dy *= std::hypot(yx, yy);
            }
            for (size_t i = start; i < points_.size(); ++i) {
                points_[i].x += dx;
                points_[i].y += dy;
            }
        }
        origin_ = origin;
        return any;
    }

    // Two control points in a row have a point of the curve halfway between them.
    void EmitContour(size_t start, size_t end, double scale, base::GlyphOutline& outline) const {
        const size_t count = end - start;
        // A single point encloses nothing; such contours often serve as anchors for components.
        if (count < 2) return;
        const auto point = [&](size_t i) {
            GlyfPoint p = points_[start + i % count];
            p.x = (p.x - origin_) * scale;
            p.y *= scale;
            return p;
        };
        const auto middle = [](const GlyfPoint& p, const GlyfPoint& q) {
            return GlyfPoint{(p.x + q.x) / 2, (p.y + q.y) / 2, true};
        };
        const auto add = [&](base::OutlineVerb verb, std::initializer_list<GlyfPoint> points) {
            outline.verbs.push_back(verb);
            for (const GlyfPoint& p : points) outline.points.insert(outline.points.end(), {p.x, p.y});
        };
        size_t first = 0;
        while (first < count && !point(first).onCurve) ++first;
        // A curve has to start on a point that it passes through. Where a contour has none, the
        // middle between its last and first control points serves.
        const bool allOff = first == count;
        if (allOff) first = 0;
        const GlyfPoint origin = allOff ? middle(point(count - 1), point(0)) : point(first);
        add(base::OutlineVerb::Move, {origin});
        // A start that is one of the points has been used up by the move, while a made-up middle
        // leaves them all to be visited.
        for (size_t i = allOff ? 0 : 1; i < count; ++i) {
            const GlyfPoint p = point(first + i);
            if (p.onCurve) {
                add(base::OutlineVerb::Line, {p});
                continue;
            }
            const bool last = i + 1 == count;
            // Behind the last point the contour returns to its start, which is on the curve in
            // either case, so a final control point closes it. For A on, B and C off and D on,
            // this gives a curve by B to the middle of B and C, then one by C to D.
            const GlyfPoint next = last ? origin : point(first + i + 1);
            if (next.onCurve) {
                add(base::OutlineVerb::Quad, {p, next});
                ++i;
            } else {
                add(base::OutlineVerb::Quad, {p, middle(p, next)});
            }
        }
    }

    const GlyfTables& tables_;
    std::vector<GlyfPoint> points_;
    std::vector<size_t> ends_;  // of the contours, one past their last point
    std::vector<uint8_t> flags_;
    // Glyphs are placed by their side bearing, so this x comes to lie on 0.
    double origin_ = 0;
    uint32_t glyphs_ = 0;
};

}  // namespace

uint32_t GlyfTables::AdvanceWidth(uint32_t glyph) const {
    // Glyphs past the long entries share the width of the last: with 3 entries, glyph 10 reads the
    // one at byte 8. Without any entry the subtraction below would wrap.
    if (longMetrics == 0) return 0;
    return base::BigEndianReader(hmtx, uint64_t{4} * std::min(glyph, longMetrics - 1)).U16();
}

bool GlyfTables::LeftBearing(uint32_t glyph, int32_t& bearing) const {
    // After the four-byte entries of width and bearing come bare bearings of two bytes: with 3
    // entries, glyph 5 has its own at byte 16.
    const uint64_t position =
        glyph < longMetrics ? uint64_t{4} * glyph + 2 : uint64_t{4} * longMetrics + uint64_t{2} * (glyph - longMetrics);
    // The bearing passed in stays untouched here, and Load relies on that for its fallback.
    if (position + 2 > hmtx.size()) return false;
    bearing = base::BigEndianReader(hmtx, position).S16();
    return true;
}

std::string_view GlyfTables::GlyphData(uint32_t glyph) const {
    base::BigEndianReader reader(loca, uint64_t{glyph} * (longLoca ? 4 : 2));
    // The short form stores half of each offset.
    const auto next = [&] { return longLoca ? uint64_t{reader.U32()} : uint64_t{2} * reader.U16(); };
    const uint64_t start = next();
    if (reader.Short() || start >= glyf.size()) return {};
    uint64_t end = next();
    // A missing or backward end gives the rest of the table. Equal offsets mean a blank glyph and
    // come out empty.
    if (reader.Short() || end < start) end = glyf.size();
    return glyf.substr(static_cast<size_t>(start), static_cast<size_t>(end - start));
}

// Gives the places of the glyph numbers within a composite's data, each two bytes behind its
// flags. Empty for simple glyphs; a component that runs past the end is left out.
std::vector<size_t> ComponentPlaces(std::string_view glyphData) {
    std::vector<size_t> places;
    base::BigEndianReader reader(glyphData);
    if (reader.S16() >= 0) return places;
    reader.Skip(8);
    for (uint16_t flags = kMoreComponents; flags & kMoreComponents;) {
        flags = reader.U16();
        const uint64_t place = reader.Position();
        // The glyph number takes two bytes, and its two arguments take four as words or two as
        // bytes.
        reader.Skip(flags & kWordArguments ? 6 : 4);
        reader.Skip(flags & kHasScale ? 2 : flags & kHasTwoScales ? 4 : flags & kHasMatrix ? 8 : 0);
        if (reader.Position() > glyphData.size()) break;
        places.push_back(static_cast<size_t>(place));
    }
    return places;
}

uint32_t GlyphOfMetrics(const GlyfTables& tables, uint32_t glyph) {
    const std::string_view data = tables.GlyphData(glyph);
    for (size_t place : ComponentPlaces(data)) {
        base::BigEndianReader component(data, place - 2);
        // The last component with the flag wins, as in ReadComposite, but this looks one level
        // deep and does not follow that component's own parts.
        if (component.U16() & kUseItsMetrics) glyph = component.U16();
    }
    return glyph;
}

bool GetTrueTypeGlyphOutline(const GlyfTables& tables, uint32_t glyph, double scale, base::GlyphOutline& outline) {
    GlyfLoader loader(tables);
    const bool read = loader.Load(glyph, 0);
    // What was read is emitted even after a failure, so the outline may hold part of a glyph when
    // the result is false. It is added to what the outline already holds.
    loader.Emit(scale, outline);
    return read;
}

}  // namespace tavro
