/*
 * Tests the JBIG2 decoder, mostly with data encoded on the spot. Pictures are grids of bits; the
 * encoder turns them into arithmetic-coded data through the MQ coder, small writers wrap that in
 * segment headers, and the decoded page has to equal the grid. Both sides must agree on the
 * contexts bit by bit, so one encoder takes all parts of a segment in the order in which they are
 * decoded, and its contexts live as long as it does. Huffman text is written out as bits, while
 * fax data and further Huffman streams come from files.
 */
#include "engine/image/jbig2/jbig2.h"

#include <gtest/gtest.h>
#include <zlib.h>

#include <functional>
#include <map>

#include "engine/image/jbig2/jbig2_regions.h"
#include "mq_encoder.h"
#include "platform/base/files.h"

namespace tavro {
namespace {

// A picture as a test sees it: rows of bits, white all around.
struct Pixels {
    int width, height;
    std::vector<uint8_t> bits;

    Pixels(int w, int h) : width(w), height(h), bits(static_cast<size_t>(w * h)) {}
    // Places outside read as white, so the encoder can form contexts at the borders without checks
    // of its own.
    uint8_t At(int x, int y) const {
        return x < 0 || y < 0 || x >= width || y >= height ? 0 : bits[static_cast<size_t>(y * width + x)];
    }
    // Places outside are dropped, so a picture may be drawn partly off the page.
    void Set(int x, int y, int bit) {
        if (x >= 0 && y >= 0 && x < width && y < height) bits[static_cast<size_t>(y * width + x)] = bit != 0;
    }
    void Draw(const Pixels& other, int left, int top) {
        for (int y = 0; y < other.height; ++y) {
            for (int x = 0; x < other.width; ++x) Set(left + x, top + y, At(left + x, top + y) | other.At(x, y));
        }
    }
    friend bool operator==(const Pixels&, const Pixels&) = default;
    // GoogleTest calls this to show the pictures when a comparison fails.
    friend void PrintTo(const Pixels& pixels, std::ostream* out) {
        for (int y = 0; y < pixels.height; ++y) {
            *out << '\n';
            for (int x = 0; x < pixels.width; ++x) *out << (pixels.At(x, y) ? 'X' : '.');
        }
    }
};

// Shapes with edges, some noise, and rows that repeat.
Pixels Drawing(int width, int height, uint32_t seed = 1) {
    Pixels pixels(width, height);
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            // A linear congruential generator: the same seed gives the same noise on each run.
            seed = seed * 1664525 + 1013904223;
            // y / 3 * 3 makes groups of three rows alike, apart from the noise, so that typical
            // prediction has rows to skip.
            const int dx = x - width / 2, dy = y / 3 * 3 - height / 2;
            // The != turns pixels over: in every eleventh row about one in 16, those where the top
            // four bits of seed are 0.
            pixels.Set(x, y, (dx * dx + dy * dy < width * height / 8) != (y % 11 == 0 && seed >> 28 == 0));
        }
    }
    return pixels;
}

Pixels Decode(const std::string& data, int width, int height, const std::string& globals = "") {
    std::vector<uint8_t> bits;
    Pixels pixels(width, height);
    EXPECT_TRUE(DecodeJbig2(data, globals, static_cast<uint32_t>(width), static_cast<uint32_t>(height), bits));
    // Rows take whole bytes with the leftmost pixel in the highest bit, so 77 pixels need 10
    // bytes. An empty result leaves the picture white instead of reading past the end.
    for (int y = 0; y < height && !bits.empty(); ++y) {
        for (int x = 0; x < width; ++x)
            pixels.Set(x, y, bits[static_cast<size_t>((width + 7) / 8 * y + x / 8)] >> (7 - x % 8) & 1);
    }
    return pixels;
}

// Big-endian. Bytes beyond the fourth are written as zeros, since a shift by 32 or more would be
// undefined; Number(0, 11) relies on that.
std::string Number(uint32_t value, int bytes) {
    std::string result;
    while (bytes-- > 0) result += bytes < 4 ? static_cast<char>(value >> 8 * bytes) : '\0';
    return result;
}

// The header is the segment's number, its type, the count of references in the top three bits of a
// byte, the references, the page 1 and the length of the data. References are one byte each and at
// most four fit this short form: one reference gives the count byte 0x20.
std::string Segment(uint32_t number, int type, const std::string& data, const std::string& references = "") {
    return Number(number, 4) + static_cast<char>(type) + static_cast<char>(references.size() << 5) + references +
           "\x01" + Number(static_cast<uint32_t>(data.size()), 4) + data;
}

// The 11 zeros are two resolutions of 4 bytes, a byte of flags and 2 bytes for striping: a white
// page of known height whose regions are joined by or.
std::string Page(int width, int height) {
    return Segment(0, 48,
                   Number(static_cast<uint32_t>(width), 4) + Number(static_cast<uint32_t>(height), 4) + Number(0, 11));
}

// 17 bytes stand before the data of a region. Negative places wrap to large unsigned numbers. The
// values of combine are 0 or, 1 and, 2 xor, 3 xnor, 4 replace.
std::string RegionHeader(int width, int height, int x = 0, int y = 0, int combine = 0) {
    std::string header;
    for (const int value : {width, height, x, y}) header += Number(static_cast<uint32_t>(value), 4);
    return header + static_cast<char>(combine);
}

struct Place {
    int dx, dy;
};

std::string PlaceBytes(const std::vector<Place>& places) {
    std::string result;
    for (const Place& place : places) result += {static_cast<char>(place.dx), static_cast<char>(place.dy)};
    return result;
}

// With twelve adaptive pixels just these four neighbours stay fixed, which again makes a context
// of 16 bits. They come last, so they take the bits 12 to 15.
std::vector<Place> Extended(std::vector<Place> adaptive) {
    adaptive.insert(adaptive.end(), {{-1, 0}, {-1, -1}, {0, -1}, {1, -1}});
    return adaptive;
}

// Writes pictures the way the standard draws its templates, pixel by pixel.
class Encoder {
  public:
    void Generic(const Pixels& pixels, int shape, const std::vector<Place>& adaptive, bool typical = false) {
        const auto& a = adaptive;
        // A place's position in its list is its bit in the context, so the order must not change.
        // All four lists are built whatever the shape, and other shapes than 0 may bring a single
        // adaptive pixel; a[0] then stands in for a[1] to a[3], which would lie past the end.
        const std::vector<Place> templates[4] = {
            {{-1, 0},
             {-2, 0},
             {-3, 0},
             {-4, 0},
             a[0],
             {2, -1},
             {1, -1},
             {0, -1},
             {-1, -1},
             {-2, -1},
             shape ? a[0] : a[1],
             shape ? a[0] : a[2],
             {1, -2},
             {0, -2},
             {-1, -2},
             shape ? a[0] : a[3]},
            {{-1, 0},
             {-2, 0},
             {-3, 0},
             a[0],
             {2, -1},
             {1, -1},
             {0, -1},
             {-1, -1},
             {-2, -1},
             {2, -2},
             {1, -2},
             {0, -2},
             {-1, -2}},
            {{-1, 0}, {-2, 0}, a[0], {1, -1}, {0, -1}, {-1, -1}, {-2, -1}, {1, -2}, {0, -2}, {-1, -2}},
            {{-1, 0}, {-2, 0}, {-3, 0}, {-4, 0}, a[0], {1, -1}, {0, -1}, {-1, -1}, {-2, -1}, {-3, -1}}};
        // The contexts in which the flag for a repeated row is coded, one for each template. They
        // belong to the same set as those of the pixels and adapt along with them.
        constexpr size_t kTypical[] = {0x9B25, 0x0795, 0x00E5, 0x0195};
        bool wasSame = false;
        for (int y = 0; y < pixels.height; ++y) {
            if (typical) {
                bool isSame = true;
                // The row above the first one is white, so a blank first row counts as repeated.
                for (int x = 0; x < pixels.width; ++x) isSame = isSame && pixels.At(x, y) == pixels.At(x, y - 1);
                // The flag tells a change, not the state itself: rows that are same, same,
                // different give 1, 0, 1.
                mq.Encode(generic[kTypical[shape]], isSame != wasSame);
                wasSame = isSame;
                if (isSame) continue;
            }
            for (int x = 0; x < pixels.width; ++x) {
                size_t context = 0, bit = 0;
                for (const Place& place : a.size() == 12 ? Extended(a) : templates[shape])
                    context |= size_t{pixels.At(x + place.dx, y + place.dy)} << bit++;
                mq.Encode(generic[context], pixels.At(x, y));
            }
        }
    }

    // Codes pixels with the help of a similar picture: the pixel x, y lies over x - dx, y - dy of
    // the reference. A context joins pixels already coded with reference pixels on all sides, 4 +
    // 9 bits for shape 0 and 4 + 6 for shape 1. With shape 1 adaptive is not used.
    void Refinement(const Pixels& pixels, const Pixels& reference, int dx, int dy, int shape,
                    const std::vector<Place>& adaptive, bool typical = false) {
        const std::vector<Place> own[2] = {{{-1, 0}, {1, -1}, {0, -1}, adaptive[0]},
                                           {{-1, 0}, {1, -1}, {0, -1}, {-1, -1}}};
        const std::vector<Place> under[2] = {
            {{1, 1}, {0, 1}, {-1, 1}, {1, 0}, {0, 0}, {-1, 0}, {1, -1}, {0, -1}, adaptive[1]},
            {{1, 1}, {0, 1}, {1, 0}, {0, 0}, {-1, 0}, {0, -1}}};
        const auto isPlain = [&](int x, int y) {
            int black = 0;
            for (int i = 0; i < 9; ++i) black += reference.At(x - dx + i % 3 - 1, y - dy + i / 3 - 1);
            // 0 or 9 black pixels out of 9 mean that the reference has one colour all around this
            // place.
            return black % 9 == 0 && pixels.At(x, y) == reference.At(x - dx, y - dy);
        };
        const auto isOneColour = [&](int x, int y) {
            int black = 0;
            for (int i = 0; i < 9; ++i) black += reference.At(x - dx + i % 3 - 1, y - dy + i / 3 - 1);
            return black % 9 == 0;
        };
        bool wasTypical = false;
        for (int y = 0; y < pixels.height; ++y) {
            bool isTypical = typical;
            // A row is typical if its pixels agree with the reference wherever that has one colour
            // all around. Other pixels do not matter, as they are coded anyway.
            for (int x = 0; x < pixels.width; ++x) isTypical = isTypical && (!isOneColour(x, y) || isPlain(x, y));
            // Bit 8 for shape 0 and bit 7 for shape 1 is the reference pixel right underneath, so
            // this is the context where it alone is black.
            if (typical) mq.Encode(refinement[shape ? 0x80 : 0x100], isTypical != wasTypical);
            wasTypical = isTypical;
            for (int x = 0; x < pixels.width; ++x) {
                // The decoder takes such pixels from the reference, so writing them would put the
                // two sides out of step.
                if (isTypical && isOneColour(x, y)) continue;
                size_t context = 0, bit = 0;
                for (const Place& place : own[shape]) context |= size_t{pixels.At(x + place.dx, y + place.dy)} << bit++;
                for (const Place& place : under[shape]) {
                    context |= size_t{reference.At(x - dx + place.dx, y - dy + place.dy)} << bit++;
                }
                mq.Encode(refinement[context], pixels.At(x, y));
            }
        }
    }

    // Numbers by the name of what they mean; each kind has its own contexts.
    void Integer(const char* kind, int value) { IntegerBits(kind, value < 0, static_cast<uint32_t>(std::abs(value))); }
    // A minus sign before 0 is no number, which leaves that code free as the out-of-band mark.
    void OutOfBand(const char* kind) { IntegerBits(kind, true, 0); }
    // The bits go out from the top, each in a context made of a leading 1 and the bits before it.
    // Id 2 with length 2 writes 1 in context 1, then 0 in context 3. The 512 contexts suffice for
    // lengths up to 9.
    void SymbolId(uint32_t id, int length) {
        std::vector<MqContext>& contexts = integers["id"];
        contexts.resize(512);
        size_t previous = 1;
        for (int i = length - 1; i >= 0; --i) {
            mq.Encode(contexts[previous], id >> i & 1);
            previous = previous << 1 | (id >> i & 1);
        }
    }

    MqEncoder mq;

  private:
    void IntegerBits(const char* kind, bool isNegative, uint32_t value) {
        // Each range has a prefix of ones and then a fixed number of bits for the distance from
        // its first value. 25 lies in the third range: sign 0, prefix 110, then 25 - 20 = 5 in six
        // bits, 000101.
        constexpr struct {
            uint32_t first;
            int bits;
        } kRanges[] = {{0, 2}, {4, 4}, {20, 6}, {84, 8}, {340, 12}, {4436, 32}};
        std::vector<MqContext>& contexts = integers[kind];
        contexts.resize(512);
        size_t previous = 1;
        const auto write = [&](int bit) {
            mq.Encode(contexts[previous], bit);
            const size_t next = previous << 1 | static_cast<size_t>(bit);
            // Up to eight bits the context is the whole history behind a leading 1. After that it
            // keeps the last eight bits, and the 256 holds it in the upper half, so the index
            // stays below 512.
            previous = previous < 256 ? next : (next & 511) | 256;
        };
        int range = 0;
        while (range < 5 && value >= kRanges[range + 1].first) ++range;
        write(isNegative);
        for (int i = 0; i < range; ++i) write(1);
        // The last range is known after five ones and has no closing 0.
        if (range < 5) write(0);
        for (int i = kRanges[range].bits - 1; i >= 0; --i) write((value - kRanges[range].first) >> i & 1);
    }

    // Sixteen bits of generic context and thirteen of refinement. They are not reset between
    // calls: bitmaps coded one after another in a segment go on with what the earlier ones taught.
    std::vector<MqContext> generic = std::vector<MqContext>(65536), refinement = std::vector<MqContext>(8192);
    std::map<std::string, std::vector<MqContext>> integers;
};

// The usual places of the adaptive pixels, by shape: four for shape 0, one for each of the others.
const std::vector<Place> kUsual[4] = {{{3, -1}, {-3, -1}, {2, -2}, {-2, -2}}, {{3, -1}}, {{2, -1}}, {{2, -1}}};
const std::vector<Place> kUsualRefinement = {{-1, -1}, {-1, -1}};

std::string GenericSegment(const Pixels& pixels, int shape, const std::vector<Place>& adaptive, bool typical,
                           int type = 38, int x = 0, int y = 0, int combine = 0) {
    Encoder encoder;
    encoder.Generic(pixels, shape, adaptive, typical);
    // The flags hold the shape in bits 1 and 2, typical prediction in bit 3 and the twelve
    // adaptive pixels in bit 4; shape 2 with typical prediction is 0x0C. Bit 0 stays clear, which
    // means arithmetic coding. Type 38 is drawn at once, while 36 is kept for a later segment.
    return Segment(1, type,
                   RegionHeader(pixels.width, pixels.height, x, y, combine) +
                       static_cast<char>(shape << 1 | typical << 3 | (adaptive.size() == 12) << 4) +
                       PlaceBytes(adaptive) + encoder.mq.Finish());
}

TEST(Jbig2, GenericRegionsOfEveryShape) {
    const Pixels pixels = Drawing(77, 60);
    // Far places, among them -128, the lowest that a signed byte can hold.
    const std::vector<Place> unusual[4] = {
        {{-5, 0}, {7, -9}, {2, -2}, {-128, -128}}, {{-20, 0}}, {{127, -1}}, {{5, -3}}};
    for (int shape = 0; shape < 4; ++shape) {
        for (const bool typical : {false, true}) {
            for (const auto& adaptive : {kUsual[shape], unusual[shape]}) {
                EXPECT_EQ(Decode(Page(77, 60) + GenericSegment(pixels, shape, adaptive, typical), 77, 60), pixels)
                    << "shape " << shape << " typical " << typical;
            }
        }
    }
}

TEST(Jbig2, RegionsAreCombinedWithThePage) {
    const Pixels first = Drawing(50, 40), second = Drawing(31, 27, 5);
    // In the order of the numbers that a region header uses for them.
    const std::function<int(int, int)> ops[] = {[](int a, int b) { return a | b; }, [](int a, int b) { return a & b; },
                                                [](int a, int b) { return a ^ b; },
                                                [](int a, int b) { return !(a ^ b); }, [](int, int b) { return b; }};
    for (const Place& corner : {Place{0, 0}, Place{3, 5}, Place{-7, -2}, Place{30, 20}}) {
        for (int op = 0; op < 5; ++op) {
            Pixels expected = first;
            for (int y = 0; y < second.height; ++y) {
                for (int x = 0; x < second.width; ++x) {
                    const int px = corner.dx + x, py = corner.dy + y;
                    // Parts of the second picture beyond the page vanish in Set, so the corner 30,
                    // 20 shows just its upper left part.
                    expected.Set(px, py, ops[op](first.At(px, py), second.At(x, y)));
                }
            }
            // Places count from the page's corner; those left of it wrap round and are not drawn.
            if (corner.dx < 0) expected = first;
            const std::string data = Page(50, 40) + GenericSegment(first, 0, kUsual[0], false) +
                                     GenericSegment(second, 2, kUsual[2], false, 38, corner.dx, corner.dy, op);
            EXPECT_EQ(Decode(data, 50, 40), expected) << op << " at " << corner.dx;
        }
    }
}

TEST(Jbig2, RefinesRegionsAndThePage) {
    const Pixels before = Drawing(61, 45), after = Drawing(61, 45, 9);
    for (const bool ofPage : {false, true}) {
        // Bit 0 is the shape and bit 1 typical prediction; variants 4 and 5 move the adaptive
        // pixels.
        for (int variant = 0; variant < 6; ++variant) {
            const int shape = variant & 1;
            const bool typical = variant & 2;
            const std::vector<Place> adaptive = variant < 4 ? kUsualRefinement : std::vector<Place>{{-3, 0}, {9, 5}};
            Encoder encoder;
            encoder.Refinement(after, before, 0, 0, shape, adaptive, typical);
            // The region replaces what is on the page, as joining by or would leave black pixels
            // of the first picture behind. Adaptive places are written for shape 0 alone.
            const std::string body = RegionHeader(61, 45, 0, 0, 4) + static_cast<char>(shape | typical << 1) +
                                     (shape ? "" : PlaceBytes(adaptive)) + encoder.mq.Finish();
            // Without a reference the refinement starts from the page, so the first picture must
            // be drawn there (38). Otherwise it is kept aside (36) and named by its number 1.
            const std::string data = Page(61, 45) + GenericSegment(before, 1, kUsual[1], false, ofPage ? 38 : 36) +
                                     Segment(2, 42, body, ofPage ? "" : "\x01");
            EXPECT_EQ(Decode(data, 61, 45), after) << variant << ofPage;
        }
    }
}

// Two symbols, and a third that is made of the first by refinement.
std::string SymbolDictionary(const std::vector<Pixels>& symbols) {
    Encoder encoder;
    int height = 0;
    for (const Pixels& symbol : symbols) {
        // Each symbol has a height class of its own: the height as a step from the class before,
        // the width as a step from 0, the bitmap, then out of band to end the class.
        encoder.Integer("dh", symbol.height - height);
        height = symbol.height;
        encoder.Integer("dw", symbol.width);
        encoder.Generic(symbol, 0, kUsual[0]);
        encoder.OutOfBand("dw");
    }
    // Export flags are run lengths that begin with the symbols left out: none left out, then all
    // of them exported.
    encoder.Integer("ex", 0);
    encoder.Integer("ex", static_cast<int>(symbols.size()));
    const uint32_t count = static_cast<uint32_t>(symbols.size());
    return Segment(1, 0,
                   Number(0, 2) + PlaceBytes(kUsual[0]) + Number(count, 4) + Number(count, 4) + encoder.mq.Finish());
}

TEST(Jbig2, TextRegionsWithEveryCorner) {
    const std::vector<Pixels> symbols = {Drawing(9, 11), Drawing(20, 13, 3), Drawing(5, 14, 4)};
    Pixels refined = Drawing(22, 12, 8);
    const std::string globals = SymbolDictionary(symbols);
    for (int variant = 0; variant < 8; ++variant) {
        const int corner = variant & 3;
        const bool isTransposed = variant & 4;
        // Corner 0 is bottom left, 1 top left, 2 bottom right and 3 top right.
        const bool isRight = corner & 2, isBottom = !(corner & 1);
        Pixels expected(120, 90);
        Encoder encoder;
        encoder.Integer("dt", 0);
        int strip = 0, firstS = 0;
        for (const int t : {28, 60}) {  // strips of four rows
            // Counted in strips of four: 28 / 4 = 7, then (60 - 28) / 4 = 8.
            encoder.Integer("dt", (t - strip) / 4);
            strip = t;
            int s = 0;
            for (int i = 0; i < 4; ++i) {
                const bool isRefined = i == 3;
                const Pixels& symbol = isRefined ? refined : symbols[static_cast<size_t>(i)];
                if (i == 0) {
                    // The first place of a strip is a step from the first place of the strip
                    // before: 26, then 30 - 26 = 4.
                    encoder.Integer("fs", 24 + t / 10 - firstS);
                    s = firstS = 24 + t / 10;
                } else {
                    encoder.Integer("ds", i - 2 + 3);  // the region takes 3 away again
                    s += i - 2;
                }
                encoder.Integer("it", i);
                // Two bits suffice for three symbols. The fourth instance is symbol 1 again, this
                // time refined.
                encoder.SymbolId(static_cast<uint32_t>(isRefined ? 1 : i), 2);
                encoder.Integer("ri", isRefined);
                if (isRefined) {
                    // Symbol 1 is 20 x 13 and the refined one 22 x 12, which gives the steps 2 and
                    // -1.
                    encoder.Integer("rdw", 2);
                    encoder.Integer("rdh", -1);
                    encoder.Integer("rdx", 1);
                    encoder.Integer("rdy", -2);
                    // The offsets add half of the size steps, rounded down: 1 + (2 >> 1) = 2 and
                    // -2 + (-1 >> 1) = -3.
                    encoder.Refinement(refined, symbols[1], 2, -3, 0, kUsualRefinement);
                }
                const int length = (isTransposed ? symbol.height : symbol.width) - 1;
                const bool isAtEnd = isTransposed ? isBottom : isRight;
                // s is the place of the named corner. If that corner lies at the far end in the
                // direction of writing, the symbol's length is added before drawing, otherwise
                // after it. Either way s ends on the symbol's last pixel.
                if (isAtEnd) s += length;
                const int x = isTransposed ? t + i : s, y = isTransposed ? s : t + i;
                // Draw wants the upper left corner, so right and bottom corners are moved back by
                // the size less one.
                expected.Draw(symbol, isRight ? x - symbol.width + 1 : x, isBottom ? y - symbol.height + 1 : y);
                if (!isAtEnd) s += length;
            }
            encoder.OutOfBand("ds");
        }
        // Bit 1 turns refinement on, bits 2 and 3 give strips of 1 << 2 rows, then come corner and
        // transposition. The offset -3 is written in five bits as 32 - 3 = 29.
        const uint32_t flags = static_cast<uint32_t>(2 | 2 << 2 | corner << 4 | isTransposed << 6 | (32 - 3) << 10);
        const std::string region = Segment(2, 6,
                                           RegionHeader(120, 90) + Number(flags, 2) + PlaceBytes(kUsualRefinement) +
                                               Number(8, 4) + encoder.mq.Finish(),
                                           "\x01");
        EXPECT_EQ(Decode(Page(120, 90) + region, 120, 90, globals), expected) << variant;
    }
}

// Makes bytes of the digits, highest bit first, and ignores spaces: 1110 000 gives the single byte
// 0xE0, with the missing bit as 0.
std::string Bits(std::string_view text) {
    std::string result;
    int count = 0;
    for (const char c : text) {
        if (c == '|') count = (count + 7) / 8 * 8;  // on to a whole byte
        if (c != '0' && c != '1') continue;
        if (count % 8 == 0) result += '\0';
        if (c == '1') result.back() = static_cast<char>(result.back() | 0x80 >> count % 8);
        ++count;
    }
    return result;
}

TEST(Jbig2, HuffmanCodedText) {
    // Symbols of 3 and 5 pixels, 4 high, side by side in one plain bitmap.
    const std::string dictionary = Number(1, 2) + Number(2, 4) + Number(2, 4) +
                                   Bits(
                                       "1110 000"             // height 4
                                       "1110 000 110 111111"  // width 3, then 2 more, then no more
                                       "0 0000|"              // the bitmap is not compressed
                                       "11110001 10110001 11110001 10111111"
                                       "0 0000 0 0010");  // export both
    std::string lengths = "0000 0001";                    // code lengths are written with one code, for the length 1
    // There are 35 lengths of four bits. Just the second is not 0, so its code is the single bit
    // 0, and each symbol below gets a code of length 1 with it.
    for (int i = 2; i < 35; ++i) lengths += "0000";
    const std::string text = RegionHeader(12, 6) + Number(1 | 1 << 4, 2) + Number(0, 2) + Number(3, 4) +
                             Bits(lengths +
                                  "0 0|"               // the symbols' codes are 0 and 1
                                  "0 0"                // from -1 to row 0
                                  "00 0000001 0"       // at 1 the first symbol, up to 3
                                  "00 1 1"             // 1 further the second, up to 8
                                  "01"                 // the strip ends
                                  "10 0"               // two rows down
                                  "00 0000010 0 01");  // 2 further right than the strip before
    const Pixels pixels = Decode(Page(12, 6) + Segment(1, 0, dictionary) + Segment(2, 6, text, "\x01"), 12, 6);
    // The third symbol stands at column 3 of row 2, overlaps both others and is joined to them by
    // or.
    const char* expected[] = {".XXXX...X...", ".X.XX...X...", ".XXXXX..X...",
                              ".X.XXXXXX...", "...XXX......", "...X.X......"};
    for (int y = 0; y < 6; ++y) {
        for (int x = 0; x < 12; ++x) EXPECT_EQ(pixels.At(x, y), expected[y][x] != '.') << x << " " << y;
    }
}

TEST(Jbig2, Halftones) {
    // Five patterns of 4 x 4 with more and more black, on a grid that is turned a little.
    Encoder patternEncoder;
    Pixels all(20, 4);
    for (int i = 0; i < 5; ++i) {
        // Pattern i has i whole rows of black.
        for (int k = 0; k < i * 4; ++k) all.Set(i * 4 + k % 4, k / 4, 1);
    }
    // The adaptive pixel lies one pattern's width to the left, at the same place of the
    // neighbouring pattern. The segment does not carry it, so it has to be this one.
    patternEncoder.Generic(all, 1, {{-4, 0}});
    const std::string patterns =
        Segment(1, 16, std::string("\x02\x04\x04", 3) + Number(4, 4) + patternEncoder.mq.Finish());

    constexpr int kGrid = 9, kStepX = 4 * 256 + 30, kStepY = 100, kX = -300, kY = 700;
    const auto valueAt = [](int row, int column) { return (row * 3 + column) % 5; };
    Encoder encoder;
    Pixels expected(40, 36);
    // The grid's values go out as bit planes, highest first, in Gray code: 3 is 011 and becomes
    // 010. Five patterns need three planes, and all share one encoder's contexts.
    for (int plane = 2; plane >= 0; --plane) {
        Pixels bits(kGrid, kGrid);
        for (int i = 0; i < kGrid * kGrid; ++i) {
            const int value = valueAt(i / kGrid, i % kGrid);
            bits.Set(i % kGrid, i / kGrid, (value ^ value >> 1) >> plane & 1);
        }
        encoder.Generic(bits, 3, kUsual[3]);
    }
    for (int row = 0; row < kGrid; ++row) {
        for (int column = 0; column < kGrid; ++column) {
            Pixels pattern(4, 4);
            for (int k = 0; k < valueAt(row, column) * 4; ++k) pattern.Set(k % 4, k / 4, 1);
            // The grid counts in 256ths of a pixel and the shift rounds down. Row 0, column 1 lies
            // at (-300 + 1054) >> 8 = 2 and (700 - 100) >> 8 = 2.
            expected.Draw(pattern, (kX + row * kStepY + column * kStepX) >> 8,
                          (kY + row * kStepX - column * kStepY) >> 8);
        }
    }
    std::string body = RegionHeader(40, 36) + static_cast<char>(3 << 1) + Number(kGrid, 4) + Number(kGrid, 4);
    body += Number(static_cast<uint32_t>(kX), 4) + Number(kY, 4) + Number(kStepX, 2) + Number(kStepY, 2) +
            encoder.mq.Finish();
    EXPECT_EQ(Decode(Page(40, 36) + patterns + Segment(2, 22, body, "\x01"), 40, 36), expected);
}

TEST(Jbig2, FaxCodedRegionOfUnknownLength) {
    const std::string fax = base::ReadWholeFile(std::string(TEST_DATA) + "/group4.fax").value_or("");
    // Flag bit 0 means fax coding, which has no adaptive places to write.
    std::string segment = Segment(1, 38, RegionHeader(2700, 136) + "\x01" + fax);
    const std::string known = Page(2700, 136) + segment;
    const Pixels pixels = Decode(known, 2700, 136);
    EXPECT_EQ(pixels.At(0, 0), 0);
    EXPECT_EQ(pixels.At(1, 0), 1);
    EXPECT_GT(std::count(pixels.bits.begin(), pixels.bits.end(), 1), 50000);

    // The same as an arithmetic region, whose end is found by its marker.
    const Pixels small = Drawing(33, 20);
    std::string open = GenericSegment(small, 0, kUsual[0], true);
    // The length stands behind 4 bytes of number and one each for type, references and page. All
    // ones mean that it is not known.
    open.replace(7, 4, "\xFF\xFF\xFF\xFF");
    // An open region is followed by its count of rows. The region after it repeats the picture,
    // and joined by or it changes nothing if it is read from the right place.
    EXPECT_EQ(Decode(Page(33, 20) + open + Number(20, 4) + GenericSegment(small, 3, kUsual[3], false), 33, 20), small);
}

TEST(Jbig2, DamagedDataEnds) {
    const std::vector<Pixels> symbols = {Drawing(9, 11), Drawing(20, 13, 3)};
    const std::string whole =
        Page(50, 40) + SymbolDictionary(symbols) + GenericSegment(Drawing(50, 40), 0, kUsual[0], true);
    uint32_t state = 3;
    // The results do not matter here: it is enough that each call comes back. In odd rounds
    // undamaged segments serve as globals as well.
    for (int round = 0; round < 500; ++round) {
        std::string data = whole;
        for (int i = 0; i < 3; ++i) {
            state = state * 1664525 + 1013904223;
            data[(state >> 8) % data.size()] = static_cast<char>(state >> 24);
        }
        std::vector<uint8_t> bits;
        DecodeJbig2(data, round % 2 ? whole : "", 50, 40, bits);
    }
    std::vector<uint8_t> bits;
    EXPECT_FALSE(DecodeJbig2("", "", 50, 40, bits));
    EXPECT_FALSE(DecodeJbig2(whole, "", UINT32_MAX, UINT32_MAX, bits));
    EXPECT_FALSE(DecodeJbig2(whole, "", 0, 40, bits));

    // A region without rows may still claim to be as wide as it likes.
    std::string wide = GenericSegment(Drawing(50, 0), 0, kUsual[0], false);
    // The region's width is the first field after the 11 bytes of segment header.
    wide.replace(11, 4, "\xFF\xFF\xFF\xFF");
    EXPECT_EQ(Decode(Page(50, 40) + wide, 50, 40), Pixels(50, 40));
}

TEST(Jbig2, TwelveAdaptivePixels) {
    std::vector<Place> adaptive;
    // Places in the same row lie to the left, the others two or four rows up, so all of them are
    // decoded before the pixel that needs them.
    for (int i = 0; i < 12; ++i) adaptive.push_back({i % 3 == 0 ? -2 - i : 7 - i, -(i % 3) * 2});
    EXPECT_EQ(Decode(Page(77, 60) + GenericSegment(Drawing(77, 60), 0, adaptive, false), 77, 60), Drawing(77, 60));
}

// Blank paper is skipped many pixels at a time: specks have to come out wherever they fall in such a stretch.
TEST(Jbig2, SpecksOnBlankPaper) {
    Pixels pixels(1003, 120);
    // 337 and 1003 have no common divisor, so the 60 specks fall in 60 different columns, on even
    // rows.
    for (int i = 0; i < 60; ++i) pixels.Set(i * 337 % 1003, 2 * i, 1);
    // The last pixel of a row that is otherwise blank, in a byte that is used just for three
    // pixels.
    pixels.Set(1002, 61, 1);
    for (int shape = 0; shape < 4; ++shape) {
        EXPECT_TRUE(Decode(Page(1003, 120) + GenericSegment(pixels, shape, kUsual[shape], false), 1003, 120) == pixels)
            << shape;
    }
}

// Values from both ends of the lines of the standard tables, refined symbols, and symbols made of several. The sums are
// those of the pictures that another decoder makes of these files.
TEST(Jbig2, StandardHuffmanTablesAndRefinements) {
    for (const auto& [name, sum] : {std::pair{"text-a", 0x558A7BFEu},
                                    {"text-b", 0xC0DD0AEBu},
                                    {"text-c", 0xB9E0A1D8u},
                                    {"aggregates", 0x87BB3010u}}) {
        std::vector<uint8_t> bits;
        ASSERT_TRUE(DecodeJbig2(*base::ReadWholeFile(TEST_DATA "/huffman-" + std::string(name) + ".jb2"), "", 12000,
                                1600, bits));
        // The sum covers the packed rows, 1500 bytes each, as the decoder delivers them.
        EXPECT_EQ(crc32_z(0, bits.data(), bits.size()), sum) << name;
    }
}

}  // namespace
}  // namespace tavro
