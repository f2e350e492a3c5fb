#include <gtest/gtest.h>

#include "engine/api/pictures.h"

namespace tavro {
namespace {

// A drawing of 4 x 4 units as a letter for the middle of each: r, g, b or k for the strongest colour or black, in
// capitals when it is opaque, and a dot for nothing. Rows are parted by blanks.
std::string Letters(const std::string& elements) {
    constexpr size_t kUnit = 10, kSide = 4 * kUnit;
    const std::string svg = "<svg viewBox='0 0 4 4'>" + elements + "</svg>";
    std::vector<uint32_t> pixels(kSide * kSide);
    if (!RenderSvgPicture(svg.data(), svg.size(), 0, kSide, kSide, pixels.data())) return "no picture";
    std::string letters;
    for (size_t y = kUnit / 2; y < kSide; y += kUnit) {
        if (!letters.empty()) letters += ' ';
        for (size_t x = kUnit / 2; x < kSide; x += kUnit) {
            const uint32_t pixel = pixels[y * kSide + x], alpha = pixel >> 24;
            const uint32_t parts[] = {1, pixel >> 16 & 255, pixel >> 8 & 255, pixel & 255};
            const auto strongest = std::max_element(parts, parts + 4) - parts;
            letters += alpha < 10 ? '.' : (alpha > 245 ? "KRGB" : "krgb")[strongest];
        }
    }
    return letters;
}

TEST(SvgPictures, ShowGradientsPatternsClipsMasksAndMarkers) {
    const std::string stops = "<stop stop-color='red'/><stop style='stop-color: blue'/>";
    const std::string all = "<rect width='4' height='4' ";
    const struct {
        std::string elements, letters;
    } rows[] = {
        {"<linearGradient id='s'>" + stops + "</x><linearGradient id='g' href='#s' x2='0' y2='100%'/>" + all +
             "fill='url(#g)'/>",
         "RRRR RRRR BBBB BBBB"},
        {"<radialGradient id='g'>" + stops + "</x>" + all + "fill='url(#g)'/>", "BBBB BRRB BRRB BBBB"},
        {"<linearGradient id='g'><stop stop-color='lime'/><stop stop-color='lime' stop-opacity='0'/></x>"
         "<path d='M0 .5H4' fill='none' stroke='url(#g)'/>",
         "gggg .... .... ...."},
        {"<pattern id='p' x='1' width='2' height='2' patternUnits='userSpaceOnUse'><rect width='1' height='1' "
         "fill='red'/></x>" +
             all + "fill='url(#p)'/>",
         ".R.R .... .R.R ...."},
        {"<pattern id='p' width='.5' height='1' viewBox='0 0 20 40'><rect width='10' height='10'/></x>" + all +
             "fill='url(#p)'/>",
         "K.K. .... .... ...."},
        {"<clipPath id='c' transform='translate(1)'><path d='M0 0H3V3H0zM1 1H2V2H1z' clip-rule='evenodd'/></x>" + all +
             "style='clip-path: url(#c)'/>",
         ".KKK .K.K .KKK ...."},
        // The upper left quarter of a group that is turned by a quarter is its upper right one.
        {"<clipPath id='c' clipPathUnits='objectBoundingBox'><rect width='.5' height='.5'/></x>"
         "<g clip-path='url(#c)' opacity='.5' transform='rotate(90 2 2)'>" +
             all + "/></g>",
         "..kk ..kk .... ...."},
        {"<mask id='m'><rect width='4' height='1' fill='white'/><rect y='1' width='4' height='1' fill='gray'/></x>"
         "<mask id='n' maskContentUnits='objectBoundingBox'><rect width='.5' height='1' fill='white'/></x>"
         "<g mask='url(#m)'>" +
             all + "mask='url(#n)' fill='red'/></g>",
         "RR.. rr.. .... ...."},
        // The marker's own top stays on the left hand of the path.
        {"<marker id='m' orient='auto' refY='1' markerUnits='userSpaceOnUse'><rect width='1' height='1' "
         "fill='blue'/></x>"
         "<path d='M0 1H2V3' fill='none' marker-start='url(#m)' marker-end='url(#m)'/>",
         "B... .... .... ..B."},
    };
    for (const auto& row : rows) EXPECT_EQ(Letters(row.elements), row.letters) << row.elements;
}

}  // namespace
}  // namespace tavro
