/*
 * Checks the stream filters by themselves and then chained through a stream's dictionary. Most
 * tests make their input here, from noise that is the same in every run, encode it with the
 * engine, zlib or a small PNG encoder, and expect the decoder to give it back. Others use fixed
 * bytes. Damaged input matters as much as good input: for data that is cut short the tests expect
 * the part that could still be decoded, while impossible sizes must give an empty result.
 */
#include "engine/cos/filters.h"

#include <gtest/gtest.h>
#include <zlib.h>

#include <cstdlib>

namespace tavro {
namespace {

std::string Repeat(std::string_view text, int count) {
    std::string result;
    for (int i = 0; i < count; ++i) result += text;
    return result;
}

const std::string kText = Repeat("The quick brown fox jumps over the lazy dog. ", 3);
// The same text as another zlib writes it.
const char kDeflated[] =
    "78da0bc94855282ccd4cce56482aca2fcf5348cbaf50c82acd2d2856c82f4b2d5228014ae72456552aa4e4a7eb2984d04c3100f93c3076";

std::string FromHex(std::string_view hex) {
    return AsciiHexDecode(hex);
}

// A linear congruential generator with a fixed start, so a failure can be repeated. The upper half
// of the state is used because the low bits of such a generator repeat after a few steps. "values"
// is the number of different bytes, from 1, which gives only zeros, to 256; 0 would divide by
// zero.
std::string Noise(size_t size, unsigned values) {
    std::string result(size, '\0');
    uint32_t state = 1;
    for (char& c : result) {
        state = state * 1664525 + 1013904223;
        c = static_cast<char>((state >> 16) % values);
    }
    return result;
}

TEST(Filters, InflatesWhatCanBeRead) {
    const std::string deflated = FromHex(kDeflated);
    EXPECT_EQ(InflateBuffer(deflated), kText);
    // The last 14 bytes are the four of the checksum and ten of the compressed data, so decoding
    // stops within the text. How much comes out is left open, but it must be a true beginning of
    // it.
    const std::string half = InflateBuffer(std::string_view(deflated).substr(0, deflated.size() - 14));
    EXPECT_GT(half.size(), 20u);
    EXPECT_EQ(half, kText.substr(0, half.size()));
    std::string badChecksum = deflated;
    // The last byte belongs to the checksum, which must not cost the text that was already
    // decoded.
    badChecksum.back() ^= 1;
    EXPECT_EQ(InflateBuffer(badChecksum), kText);
    // The two bytes of the zlib header are replaced: by nothing, by two wrong ones, and by a line
    // break before a good header.
    for (const char* header : {"", "xx", "\n\x78\xda"}) EXPECT_EQ(InflateBuffer(header + deflated.substr(2)), kText);
    EXPECT_EQ(InflateBuffer(""), "");
    EXPECT_EQ(InflateBuffer("no zlib data"), "");
}

TEST(Filters, AFewBytesCannotAskForAllMemory) {
    constexpr size_t kLimit = 100'000;
    const std::string zeros(30 * kLimit, '\0');
    // 3,000,000 zeros pack into very little. The output must end exactly at the limit instead of
    // failing.
    EXPECT_EQ(InflateBuffer(DeflateBuffer(zeros, 2), kLimit).size(), kLimit);
    EXPECT_EQ(LzwDecode(LzwEncode(zeros, 1), 1, kLimit).size(), kLimit);
}

// Repetitions at every short distance, and bytes so rare that their codes are long.
TEST(Filters, InflatesEveryKindOfCodeUpToWhereItIsCut) {
    std::string sample;
    // About 300 bytes for each period: for 7, a pattern of seven bytes is repeated 42 times, so
    // that copies at distance 7 pay off.
    for (unsigned period = 1; period <= 40; ++period)
        sample += Repeat(Noise(period, 200 + period), 300 / static_cast<int>(period));
    // Only where the length so far is a multiple of 97 does a byte keep its full range; the others
    // are reduced to the values 0 to 3.
    for (const char c : Noise(30'000, 256)) sample += static_cast<char>(sample.size() % 97 ? c & 3 : c);
    // zlib makes one block of it, so that there is only one header whose bytes give nothing.
    uLongf length = compressBound(sample.size());
    // compress2 reads the length as the room there is and sets it to the bytes written, hence the
    // resize behind it.
    std::string deflated(length, '\0');
    compress2(reinterpret_cast<Bytef*>(deflated.data()), &length, reinterpret_cast<const Bytef*>(sample.data()),
              sample.size(), Z_BEST_COMPRESSION);
    deflated.resize(length);
    EXPECT_TRUE(InflateBuffer(deflated) == sample);
    size_t before = 0;
    // Starts behind the zlib header. Each further 37 bytes must yield more text, except in the
    // first 200, which may still be describing the codes.
    for (size_t size = 2; size < deflated.size(); size += 37) {
        const std::string part = InflateBuffer(deflated.substr(0, size));
        EXPECT_TRUE(sample.starts_with(part)) << size;
        EXPECT_TRUE(part.size() > before || size < 200) << size;
        before = part.size();
    }
    // "a", and then a repetition that reaches back before it.
    EXPECT_EQ(InflateBuffer(FromHex("789c4b044200")), "a");
}

TEST(Filters, DeflateRoundTrip) {
    const std::string samples[] = {"x", kText, std::string(3'000'000, 'a'), Noise(1'000'000, 256)};
    for (const std::string& sample : samples) {
        for (const int setting : {0, 1, 2, 9}) EXPECT_TRUE(InflateBuffer(DeflateBuffer(sample, setting)) == sample);
    }
    // With setting 0 even a text repeated three times grows, so the setting does reach the
    // encoder.
    EXPECT_GT(DeflateBuffer(kText, 0).size(), kText.size());
}

TEST(Filters, LzwRoundTripOfEveryLength) {
    // Few different bytes make long entries, many fill the table; the widths change at every place of the end.
    for (const unsigned values : {1u, 3u, 256u}) {
        const std::string data = Noise(6000, values);
        for (const int earlyChange : {0, 1}) {
            // Every length is tried up to 4400. An LZW table has 4096 codes, 258 of them taken
            // from the start, so noise of 256 values, which adds nearly one entry per byte, can
            // fill it before the steps widen to 97.
            for (size_t size = 0; size <= data.size(); size += size < 4400 ? 1 : 97) {
                const std::string part = data.substr(0, size);
                ASSERT_TRUE(LzwDecode(LzwEncode(part, earlyChange), earlyChange) == part) << size << " " << values;
            }
        }
    }
}

TEST(Filters, LzwOfAnotherEncoder) {
    // The example of the PDF standard.
    EXPECT_EQ(LzwDecode("\x80\x0B\x60\x50\x22\x0C\x0C\x85\x01", 1), "-----A---B");
    EXPECT_EQ(LzwDecode("\x80\x0B\x60\x50", 1), "---");  // cut short
}

// Each decoder ends at its end mark or at what it cannot read, and keeps what came before. In
// ASCII85 a last group of two characters gives one byte, as "5l" gives "A". A single hex digit
// before ">" is filled up with 0, so "4>" is "@", but before a wrong letter it is dropped. For run
// lengths, 2 means three bytes to copy, 0xFE means 257 - 254 = 3 repetitions, and 0x80 ends the
// data.
TEST(Filters, AsciiFilters) {
    const struct {
        std::string (*decode)(std::string_view);
        std::string data, expected;
    } cases[] = {
        {Ascii85Decode, "z87cURD_*#\n CBl%m&EcWB~>", std::string(4, '\0') + "Hello, filters!"},
        {Ascii85Decode, "<~87cUR~>", "Hell"},
        {Ascii85Decode, "5l~", "A"},
        {Ascii85Decode, "87cUR87z", "Hell"},  // "z" inside a group
        {Ascii85Decode, "v~", ""},
        {AsciiHexDecode, "48 65\n6C6c 4>FF", "Hell@"},
        {AsciiHexDecode, "48g5", "H"},
        {AsciiHexDecode, "4G", ""},
        {RunLengthDecode,
         std::string("\x02"
                     "abc\xFE"
                     "x\x80zz",
                     9),
         "abcxxx"},
        {RunLengthDecode,
         "\x05"
         "ab",
         "ab"},
        {RunLengthDecode, "\xFF", ""},
    };
    for (const auto& c : cases) EXPECT_EQ(c.decode(c.data), c.expected) << c.data;
}

// Filters a picture as a PNG encoder does, each row with the next type.
std::string EncodePng(const std::string& pixels, size_t rowBytes, size_t pixelBytes) {
    std::string result;
    // The byte that lies "back" places to the left, or 0 where that is before the start of the
    // row, as PNG prescribes.
    const auto at = [&](size_t row, size_t i, size_t back) {
        return i >= back ? static_cast<uint8_t>(pixels[row * rowBytes + i - back]) : 0;
    };
    for (size_t r = 0; r < pixels.size() / rowBytes; ++r) {
        const int type = static_cast<int>(r % 5);
        result += static_cast<char>(type);
        for (size_t i = 0; i < rowBytes; ++i) {
            const int a = at(r, i, pixelBytes), b = r ? at(r - 1, i, 0) : 0, c = r ? at(r - 1, i, pixelBytes) : 0;
            const int p = a + b - c;
            // The neighbour nearest to p wins, and in a tie a goes before b and b before c. With a
            // = 0, b = 15 and c = 10, p is 5, equally far from a and c, so a is taken. The decoder
            // must settle ties alike.
            const int paeth = std::abs(p - a) <= std::abs(p - b) && std::abs(p - a) <= std::abs(p - c) ? a
                              : std::abs(p - b) <= std::abs(p - c)                                     ? b
                                                                                                       : c;
            const int predicted[] = {0, a, b, (a + b) / 2, paeth};
            // The difference is kept modulo 256, and the decoder's addition wraps back in the same
            // way.
            result += static_cast<char>(at(r, i, 0) - predicted[type]);
        }
    }
    return result;
}

TEST(Filters, PngPredictorOfEveryPixelSize) {
    const struct {
        int columns, colors, bits;
    } layouts[] = {{37, 1, 8},  {37, 3, 8}, {37, 4, 8}, {37, 1, 16}, {37, 3, 16},
                   {37, 4, 16}, {37, 1, 1}, {37, 5, 8}, {5, 3, 2}};
    for (const auto& layout : layouts) {
        // Rows are filled up to whole bytes: 5 columns of 3 colours with 2 bits are 30 bits, so 4
        // bytes. A pixel of less than a byte still counts as one when looking left.
        const size_t rowBytes = static_cast<size_t>(layout.columns * layout.colors * layout.bits + 7) / 8;
        const size_t pixelBytes = static_cast<size_t>(layout.colors * layout.bits + 7) / 8;
        const std::string pixels = Noise(rowBytes * 13, 256);
        const std::string coded = EncodePng(pixels, rowBytes, pixelBytes);
        // The predictor is 12 for rows of all five types, so the type byte before each row has to
        // decide.
        EXPECT_TRUE(ApplyPredictor(coded, 12, layout.columns, layout.colors, layout.bits) == pixels)
            << layout.colors << " colours, " << layout.bits << " bits";
        // Of 13 rows this leaves nine whole ones and the tenth without its last byte, and that
        // tenth has type 4. All its other bytes must still come out.
        const std::string cut = coded.substr(0, coded.size() - rowBytes * 3 - 4);  // within a row of the last type
        EXPECT_TRUE(ApplyPredictor(cut, 12, layout.columns, layout.colors, layout.bits) ==
                    pixels.substr(0, rowBytes * 10 - 1));
    }
}

TEST(Filters, TiffPredictor) {
    // Each colour adds to the same colour of the pixel before, modulo 256: 02 + FF is 01. The
    // second row starts afresh from 070707.
    EXPECT_EQ(ApplyPredictor(FromHex("010203 010101 FF0005 070707 010101 010101"), 2, 3, 3, 8),
              FromHex("010203 020304 010309 070707 080808 090909"));
    // Samples of 16 bits are added as a whole, so 00FF + 0001 carries into the upper byte and
    // gives 0100.
    EXPECT_EQ(ApplyPredictor(FromHex("00FF 0001 FFFF"), 2, 3, 1, 16), FromHex("00FF 0100 00FF"));
    // Samples smaller than a byte stay apart: 1, then 1 + F = 0, 0 + 2 = 2 and 2 + 1 = 3, with no
    // carry into a neighbour.
    EXPECT_EQ(ApplyPredictor(FromHex("1F21"), 2, 4, 1, 4), FromHex("1023"));
    EXPECT_EQ(ApplyPredictor(FromHex("A0"), 2, 8, 1, 1), FromHex("C0"));
}

TEST(Filters, PredictorSizesAreNotTrusted) {
    const std::string data = Noise(100, 256);
    EXPECT_EQ(ApplyPredictor(data, 1, 10, 1, 8), data);
    EXPECT_EQ(ApplyPredictor(data, 5, 10, 1, 8), data);
    for (const int predictor : {2, 12}) {
        // The product of these three needs about 93 bits, more than a 64-bit integer holds.
        EXPECT_EQ(ApplyPredictor(data, predictor, INT32_MAX, INT32_MAX, INT32_MAX), "");
        EXPECT_EQ(ApplyPredictor(data, predictor, 1, INT32_MAX, 8), "");
        EXPECT_EQ(ApplyPredictor("", predictor, -1, 0, -8), "");
    }
}

TEST(Filters, ChainUsesTheParametersOfEachFilter) {
    const std::string pixels = "abcdefgh";
    // Two rows of type 1, each a first letter and three differences of 1, which make "abcd" and
    // "efgh". The literal is split because "\x01a" would be read as one longer escape.
    const std::string coded = DeflateBuffer(
        "\x01"
        "a\x01\x01\x01\x01"
        "e\x01\x01\x01",
        1);
    std::string hex;
    for (const char c : coded) {
        hex += "0123456789abcdef"[static_cast<uint8_t>(c) >> 4];
        hex += "0123456789abcdef"[c & 15];
    }
    const IPtr<IPdfStreamObj> stream = NewPdfStreamObj();
    stream->SetData(hex.data(), hex.size());
    const IPtr<IPdfDict> parameters = NewPdfDict();
    parameters->Set("Predictor", NewPdfInt(15));
    parameters->Set("Columns", NewPdfInt(4));
    const IPtr<IPdfArray> filters = NewPdfArray(), allParameters = NewPdfArray();
    for (const char* name : {"AHx", "FlateDecode"}) filters->Append(NewPdfName(name));
    // Parameters belong to filters by position, so the hex filter needs a null for the second
    // entry to reach Flate.
    allParameters->Append(NewPdfNull());
    allParameters->Append(NewPdfRef(8, 0));
    stream->Set("Filter", filters);
    stream->Set("DecodeParms", allParameters);

    // Stands in for the lookup in a document: every reference leads to the one dictionary, and
    // direct objects pass unchanged.
    const auto follow = [&](const IPtr<IPdfObj>& object) {
        return RefObjNum(object) ? IPtr<IPdfObj>(parameters) : object;
    };
    EXPECT_EQ(DecodeStreamFilters(stream, follow), pixels);

    // An image codec ends the chain and is named with its parameters, which here follow the same reference.
    filters->Append(NewPdfName("DCT"));
    allParameters->Append(NewPdfRef(8, 0));
    ImageCodec codec;
    // The result is what the filters before the codec give, still to be decoded as an image. The
    // short name in the array comes back as the full one.
    EXPECT_EQ(DecodeStreamFilters(stream, follow, &codec), pixels);
    EXPECT_EQ(codec.name, "DCTDecode");
    EXPECT_EQ(codec.parameters, parameters);
}

TEST(Filters, OneFilterWithoutArrays) {
    const IPtr<IPdfStreamObj> stream = NewPdfStreamObj();
    stream->SetData("4142>", 5);
    EXPECT_EQ(DecodeStreamFilters(stream, nullptr), "4142>");
    stream->Set("F", NewPdfLitStr("AHx"));  // a file
    EXPECT_EQ(DecodeStreamFilters(stream, nullptr), "4142>");
    stream->Set("F", NewPdfName("AHx"));
    EXPECT_EQ(DecodeStreamFilters(stream, nullptr), "AB");
    // "Filter" goes before "F", which is still set. Names are matched by case, so this one is
    // unknown and the data stays as it is.
    stream->Set("Filter", NewPdfName("asciihexdecode"));
    EXPECT_EQ(DecodeStreamFilters(stream, nullptr), "4142>");
}

}  // namespace
}  // namespace tavro
