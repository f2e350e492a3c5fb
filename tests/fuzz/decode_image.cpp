// Reads any bytes as an image file, as a colour profile, and as the data of an image with each codec.

#include "engine/cos/object_parser.h"
#include "engine/image/color/color_space_kinds.h"
#include "engine/image/files/image_file.h"
#include "engine/image/image_decoder.h"

using namespace tavro;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
    const std::string_view data(reinterpret_cast<const char*>(bytes), size);
    ImageData file;
    LoadImageMemory(data, file);
    // An unreadable profile gives null. Four values are enough for profiles of one, three or four
    // channels.
    if (const ColorSpacePtr space = NewIccSpace(data)) space->ColorToRgb(std::vector{0.1, 0.5, 1.0, 0.3});

    // Each text completes the dictionary below, some with parameters of their own. A width of 399
    // isn't a multiple of 8, so one-bit rows end inside a byte.
    for (const std::string codec : {"DCT", "JPXDecode", "JBIG2Decode", "CCF/DP<</K -1/Columns 399>>", "CCF/DP<</K 1>>",
                                    "FlateDecode/CS/G/DP<</Predictor 15/Columns 399>>"}) {
        const std::string text = "<</W 399/H 400/SMaskInData 1/F/" + codec + ">>";
        CosLexer lexer(NewMemoryPdfStreamFromString(text));
        // The input's length picks the path: odd sizes ask for 100 by 100, even ones for 0.
        const uint32_t wanted = size % 2 ? 100 : 0;
        DecodeImageXObject(ObjectSource(), InlineImageToXObject(AsDict(ParseCosObject(lexer)), data), nullptr,
                           {wanted, wanted});
    }
    return 0;
}
