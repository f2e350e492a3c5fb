/*
 * Answers questions about the standard fonts from their names and from fixed width tables, without
 * opening a font. One group of functions tests names or maps them to standard ones.
 * ClassifyStandardFont turns a name into a StandardFace, whose number then picks the row of the
 * tables in StandardFontWidth, and the two text functions add up those widths. The order of the
 * enum, of kDefaultWidths and of the rows of the Latin tables must therefore stay in step. Nothing
 * here changes after start, so calls need no lock.
 */
#include "engine/fonts/system/standard_fonts.h"

#include <algorithm>
#include <iterator>

#include "platform/base/numbers.h"

namespace tavro {
namespace {

// The standard fonts by style: regular, bold, italic, both.
constexpr std::string_view kHelvetica[] = {"Helvetica", "Helvetica-Bold", "Helvetica-Oblique", "Helvetica-BoldOblique"};
// The place in the array is the style: bit 1 for bold, bit 2 for italic. The plain face is called
// "Times-Roman", so that name needs a row of its own in kAliases to get its other styles.
constexpr std::string_view kTimes[] = {"Times-Roman", "Times-Bold", "Times-Italic", "Times-BoldItalic"};
constexpr std::string_view kCourier[] = {"Courier", "Courier-Bold", "Courier-Oblique", "Courier-BoldOblique"};
// There is only one face, but the name is repeated because readers of kAliases take four entries
// from every row.
constexpr std::string_view kSymbol[] = {"Symbol", "Symbol", "Symbol", "Symbol"};
constexpr std::string_view kZapfDingbats[] = {"ZapfDingbats", "ZapfDingbats", "ZapfDingbats", "ZapfDingbats"};

// MapToBase14Name compares the alias as a whole and without regard to case, and the first equal
// row wins. Several rows may share one array of names.
constexpr struct {
    std::string_view alias;
    // Points to exactly four names. The length is not stored, so a shorter array would be read
    // past its end.
    const std::string_view* names;
} kAliases[] = {
    {"Helvetica", kHelvetica},   {"Arial", kHelvetica},   {"Arial MT", kHelvetica},        {"Times", kTimes},
    {"Times New Roman", kTimes}, {"Times-Roman", kTimes}, {"Courier", kCourier},           {"Courier New", kCourier},
    {"Courier-New", kCourier},   {"Symbol", kSymbol},     {"ZapfDingbats", kZapfDingbats}, {"Wingdings", kZapfDingbats},
};

// One entry for each StandardFace, in the order of the enum. It is the width of a code that the
// other tables do not cover, and for Courier and Other it is the width of every code.
constexpr uint16_t kDefaultWidths[] = {500, 600, 500, 556, 500, 500, 500, 500, 554, 788};

// The characters 32 to 126 of the Latin faces, from Helvetica on.
constexpr uint16_t kLatinWidths[][95] = {
    // Helvetica
    {278, 278, 355, 556, 556, 889, 667, 191, 333, 333, 389, 584, 278, 333,  278, 278, 556, 556, 556,
     556, 556, 556, 556, 556, 556, 556, 278, 278, 584, 584, 584, 556, 1015, 667, 667, 722, 722, 667,
     611, 778, 722, 278, 500, 667, 556, 833, 722, 778, 667, 778, 722, 667,  611, 722, 667, 944, 667,
     667, 611, 278, 278, 278, 469, 556, 333, 556, 556, 500, 556, 556, 278,  556, 556, 222, 222, 500,
     222, 833, 556, 556, 556, 556, 333, 500, 278, 556, 500, 722, 500, 500,  500, 334, 260, 334, 584},
    // Helvetica-Bold
    {278, 333, 474, 556, 556, 889, 722, 238, 333, 333, 389, 584, 278, 333, 278, 278, 556, 556, 556,
     556, 556, 556, 556, 556, 556, 556, 333, 333, 584, 584, 584, 611, 975, 722, 722, 722, 722, 667,
     611, 778, 722, 278, 556, 722, 611, 833, 722, 778, 667, 778, 722, 667, 611, 722, 667, 944, 667,
     667, 611, 333, 278, 333, 584, 556, 333, 556, 611, 556, 611, 556, 333, 611, 611, 278, 278, 556,
     278, 889, 611, 611, 611, 611, 389, 556, 333, 611, 556, 778, 556, 556, 500, 389, 280, 389, 584},
    // Times-Roman
    {250, 333, 408, 500, 500, 833, 778, 180, 333, 333, 500, 564, 250, 333, 250, 278, 500, 500, 500,
     500, 500, 500, 500, 500, 500, 500, 278, 278, 564, 564, 564, 444, 921, 722, 667, 667, 722, 611,
     556, 722, 722, 333, 389, 722, 611, 889, 722, 722, 556, 722, 667, 556, 611, 722, 722, 944, 722,
     722, 611, 333, 278, 333, 469, 500, 333, 444, 500, 444, 500, 444, 333, 500, 500, 278, 278, 500,
     278, 778, 500, 500, 500, 500, 333, 389, 278, 500, 500, 722, 500, 500, 444, 480, 200, 480, 541},
    // Times-Bold
    {250, 333, 555, 500, 500, 1000, 833, 278, 333, 333, 500, 570, 250, 333, 250, 278, 500, 500,  500,
     500, 500, 500, 500, 500, 500,  500, 333, 333, 570, 570, 570, 500, 930, 722, 667, 722, 722,  667,
     611, 778, 778, 389, 500, 778,  667, 944, 722, 778, 611, 778, 722, 556, 667, 722, 722, 1000, 722,
     722, 667, 333, 278, 333, 581,  500, 333, 500, 556, 444, 556, 444, 333, 500, 556, 278, 333,  556,
     278, 833, 556, 500, 556, 556,  444, 389, 333, 556, 500, 722, 500, 500, 444, 394, 220, 394,  520},
    // Times-Italic
    {250, 333, 420, 500, 500, 833, 778, 214, 333, 333, 500, 675, 250, 333, 250, 278, 500, 500, 500,
     500, 500, 500, 500, 500, 500, 500, 333, 333, 675, 675, 675, 500, 920, 611, 611, 667, 722, 611,
     611, 722, 722, 333, 444, 667, 556, 833, 667, 722, 611, 722, 611, 500, 556, 722, 611, 833, 611,
     556, 556, 389, 278, 389, 422, 500, 333, 500, 500, 444, 500, 444, 278, 500, 500, 278, 278, 444,
     278, 722, 500, 500, 500, 500, 389, 389, 278, 500, 444, 667, 444, 444, 389, 400, 275, 400, 541},
    // Times-BoldItalic
    {250, 389, 555, 500, 500, 833, 778, 278, 333, 333, 500, 570, 250, 333, 250, 278, 500, 500, 500,
     500, 500, 500, 500, 500, 500, 500, 333, 333, 570, 570, 570, 500, 832, 667, 667, 667, 722, 667,
     667, 722, 778, 389, 500, 667, 611, 889, 722, 722, 611, 722, 667, 556, 611, 722, 667, 889, 667,
     611, 611, 333, 278, 333, 570, 500, 333, 500, 500, 444, 500, 444, 333, 500, 556, 278, 278, 500,
     278, 778, 556, 500, 500, 500, 389, 389, 278, 556, 444, 667, 500, 444, 389, 348, 220, 348, 570},
};

// The codes 128 to 255 of the same faces, in the Windows Latin encoding.
constexpr uint16_t kUpperLatinWidths[][128] = {
    // Helvetica
    {556, 350,  222, 556,  333,  1000, 556, 556, 333, 1000, 667, 333, 1000, 350, 611, 350, 350, 222, 222, 333, 333, 350,
     556, 1000, 333, 1000, 500,  333,  944, 350, 500, 667,  278, 333, 556,  556, 556, 556, 260, 556, 333, 737, 370, 556,
     584, 333,  737, 333,  400,  584,  333, 333, 333, 556,  537, 278, 333,  333, 365, 556, 834, 834, 834, 611, 667, 667,
     667, 667,  667, 667,  1000, 722,  667, 667, 667, 667,  278, 278, 278,  278, 722, 722, 778, 778, 778, 778, 778, 584,
     778, 722,  722, 722,  722,  667,  667, 611, 556, 556,  556, 556, 556,  556, 889, 500, 556, 556, 556, 556, 278, 278,
     278, 278,  556, 556,  556,  556,  556, 556, 556, 584,  611, 556, 556,  556, 556, 500, 556, 500},
    // Helvetica-Bold
    {556, 350,  278, 556,  500,  1000, 556, 556, 333, 1000, 667, 333, 1000, 350, 611, 350, 350, 278, 278, 500, 500, 350,
     556, 1000, 333, 1000, 556,  333,  944, 350, 500, 667,  278, 333, 556,  556, 556, 556, 280, 556, 333, 737, 370, 556,
     584, 333,  737, 333,  400,  584,  333, 333, 333, 611,  556, 278, 333,  333, 365, 556, 834, 834, 834, 611, 722, 722,
     722, 722,  722, 722,  1000, 722,  667, 667, 667, 667,  278, 278, 278,  278, 722, 722, 778, 778, 778, 778, 778, 584,
     778, 722,  722, 722,  722,  667,  667, 611, 556, 556,  556, 556, 556,  556, 889, 556, 556, 556, 556, 556, 278, 278,
     278, 278,  611, 611,  611,  611,  611, 611, 611, 584,  611, 611, 611,  611, 611, 556, 611, 556},
    // Times-Roman
    {500, 350,  333, 500, 444, 1000, 500, 500, 333, 1000, 556, 333, 889, 350, 611, 350, 350, 333, 333, 444, 444, 350,
     500, 1000, 333, 980, 389, 333,  722, 350, 444, 722,  250, 333, 500, 500, 500, 500, 200, 500, 333, 760, 276, 500,
     564, 333,  760, 333, 400, 564,  300, 300, 333, 500,  453, 250, 333, 300, 310, 500, 750, 750, 750, 444, 722, 722,
     722, 722,  722, 722, 889, 667,  611, 611, 611, 611,  333, 333, 333, 333, 722, 722, 722, 722, 722, 722, 722, 564,
     722, 722,  722, 722, 722, 722,  556, 500, 444, 444,  444, 444, 444, 444, 667, 444, 444, 444, 444, 444, 278, 278,
     278, 278,  500, 500, 500, 500,  500, 500, 500, 564,  500, 500, 500, 500, 500, 500, 500, 500},
    // Times-Bold
    {500, 350,  333, 500,  500,  1000, 500, 500, 333, 1000, 556, 333, 1000, 350, 667, 350, 350, 333, 333, 500, 500, 350,
     500, 1000, 333, 1000, 389,  333,  722, 350, 444, 722,  250, 333, 500,  500, 500, 500, 220, 500, 333, 747, 300, 500,
     570, 333,  747, 333,  400,  570,  300, 300, 333, 556,  540, 250, 333,  300, 330, 500, 750, 750, 750, 500, 722, 722,
     722, 722,  722, 722,  1000, 722,  667, 667, 667, 667,  389, 389, 389,  389, 722, 722, 778, 778, 778, 778, 778, 570,
     778, 722,  722, 722,  722,  722,  611, 556, 500, 500,  500, 500, 500,  500, 722, 444, 444, 444, 444, 444, 278, 278,
     278, 278,  500, 556,  500,  500,  500, 500, 500, 570,  500, 556, 556,  556, 556, 500, 556, 500},
    // Times-Italic
    {500, 350, 333, 500, 556, 889, 500, 500, 333, 1000, 500, 333, 944, 350, 556, 350, 350, 333, 333, 556, 556, 350,
     500, 889, 333, 980, 389, 333, 667, 350, 389, 556,  250, 389, 500, 500, 500, 500, 275, 500, 333, 760, 276, 500,
     675, 333, 760, 333, 400, 675, 300, 300, 333, 500,  523, 250, 333, 300, 310, 500, 750, 750, 750, 500, 611, 611,
     611, 611, 611, 611, 889, 667, 611, 611, 611, 611,  333, 333, 333, 333, 722, 667, 722, 722, 722, 722, 722, 675,
     722, 722, 722, 722, 722, 556, 611, 500, 500, 500,  500, 500, 500, 500, 667, 444, 444, 444, 444, 444, 278, 278,
     278, 278, 500, 500, 500, 500, 500, 500, 500, 675,  500, 500, 500, 500, 500, 444, 500, 444},
    // Times-BoldItalic
    {500, 350,  333, 500,  500, 1000, 500, 500, 333, 1000, 556, 333, 944, 350, 611, 350, 350, 333, 333, 500, 500, 350,
     500, 1000, 333, 1000, 389, 333,  722, 350, 389, 611,  250, 389, 500, 500, 500, 500, 220, 500, 333, 747, 266, 500,
     606, 333,  747, 333,  400, 570,  300, 300, 333, 576,  500, 250, 333, 300, 300, 500, 750, 750, 750, 500, 667, 667,
     667, 667,  667, 667,  944, 667,  667, 667, 667, 667,  389, 389, 389, 389, 722, 722, 722, 722, 722, 722, 722, 570,
     722, 722,  722, 722,  722, 611,  611, 500, 500, 500,  500, 500, 500, 500, 722, 444, 444, 444, 444, 444, 278, 278,
     278, 278,  500, 556,  500, 500,  500, 500, 500, 570,  500, 556, 556, 556, 556, 444, 500, 444},
};

// The codes 32 to 254 of the two fonts of signs; 0 where they have none.
constexpr uint16_t kSymbolWidths[223] = {
    250, 333, 713, 500, 549, 833, 778, 439, 333, 333,  500, 549,  250, 549,  250, 278, 500, 500, 500, 500,  500,
    500, 500, 500, 500, 500, 278, 278, 549, 549, 549,  444, 549,  722, 667,  722, 612, 611, 763, 603, 722,  333,
    631, 722, 686, 889, 722, 722, 768, 741, 556, 592,  611, 690,  439, 768,  645, 795, 611, 333, 863, 333,  658,
    500, 500, 631, 549, 549, 494, 439, 521, 411, 603,  329, 603,  549, 549,  576, 521, 549, 549, 521, 549,  603,
    439, 576, 713, 686, 493, 686, 494, 480, 200, 480,  549, 0,    0,   0,    0,   0,   0,   0,   0,   0,    0,
    0,   0,   0,   0,   0,   0,   0,   0,   0,   0,    0,   0,    0,   0,    0,   0,   0,   0,   0,   0,    0,
    0,   0,   750, 620, 247, 549, 167, 713, 500, 753,  753, 753,  753, 1042, 987, 603, 987, 603, 400, 549,  411,
    549, 549, 713, 494, 460, 549, 549, 549, 549, 1000, 603, 1000, 658, 823,  686, 795, 987, 768, 768, 823,  768,
    768, 713, 713, 713, 713, 713, 713, 713, 768, 713,  790, 790,  890, 823,  549, 250, 713, 603, 603, 1042, 987,
    603, 987, 603, 494, 329, 790, 790, 786, 713, 384,  384, 384,  384, 384,  384, 494, 494, 494, 494, 0,    329,
    274, 686, 686, 686, 384, 384, 384, 384, 384, 384,  494, 494,  494};
// Like the table above, it has 254 - 32 + 1 = 223 entries, and the index is the code less 32: code
// 33 is entry 1, with a width of 974.
constexpr uint16_t kZapfDingbatsWidths[223] = {
    278, 974, 961, 974, 980, 719, 789, 790, 791, 690, 960, 939, 549, 855, 911, 933, 911, 945, 974, 755, 846, 762,  761,
    571, 677, 763, 760, 759, 754, 494, 552, 537, 577, 692, 786, 788, 788, 790, 793, 794, 816, 823, 789, 841, 823,  833,
    816, 831, 923, 744, 723, 749, 790, 792, 695, 776, 768, 792, 759, 707, 708, 682, 701, 826, 815, 789, 789, 707,  687,
    696, 689, 786, 787, 713, 791, 785, 791, 873, 761, 762, 762, 759, 759, 892, 892, 788, 784, 438, 138, 277, 415,  392,
    392, 668, 668, 0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,    0,
    0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   732, 544, 544, 910, 667, 760, 760, 776,  595,
    694, 626, 788, 788, 788, 788, 788, 788, 788, 788, 788, 788, 788, 788, 788, 788, 788, 788, 788, 788, 788, 788,  788,
    788, 788, 788, 788, 788, 788, 788, 788, 788, 788, 788, 788, 788, 788, 788, 788, 788, 788, 788, 894, 838, 1016, 458,
    748, 924, 748, 918, 927, 928, 928, 834, 873, 828, 924, 924, 917, 930, 931, 463, 883, 836, 836, 867, 867, 696,  696,
    874, 0,   874, 760, 946, 771, 865, 771, 888, 967, 888, 831, 873, 927, 970, 918};

}  // namespace

// Only the name is put in lower case, so a word with a capital would never be found. Empty words
// are passed over, since they occur in every name and would make the answer true.
bool ContainsIgnoreCase(std::string_view name, std::initializer_list<std::string_view> words) {
    const std::string lower = base::ToLowerAscii(name);
    return std::any_of(words.begin(), words.end(),
                       [&](auto word) { return !word.empty() && lower.find(word) != lower.npos; });
}

// The full words count wherever they occur. The short form "ital" is also part of other words, so
// it counts only where a new word seems to begin.
bool SaysItalic(std::string_view name) {
    if (ContainsIgnoreCase(name, {"italic", "oblique"})) return true;
    const auto isSmall = [](char c) { return c >= 'a' && c <= 'z'; };
    // Lowering ASCII letters keeps the length, so a position found in this copy is also valid in
    // the name, whose capitals are still needed below.
    const std::string lower = base::ToLowerAscii(name);
    // Goes on one character after each hit, because an early "ital" inside a word may be followed
    // by one that begins a word.
    for (size_t at = lower.find("ital"); at != lower.npos; at = lower.find("ital", at + 1)) {
        // A word begins after something that is no letter, or where a small letter is followed by
        // a capital. "Arial,Ital" passes by its comma and "ArialItal" by the step from "l" to "I".
        // In "Digital" the "ital" follows a small "g" and is small itself, so it fails. A hit at
        // the very start does not count, which also keeps the index at - 1 valid.
        const bool beginsWord = at > 0 && (!isSmall(lower[at - 1]) || (isSmall(name[at - 1]) && !isSmall(name[at])));
        if (beginsWord) return true;
    }
    return false;
}

// The comparison heeds case and takes what is left of the name as a whole, so "ArialNarrow" is
// refused although it begins with "Arial".
bool IsStandardFamily(std::string_view name) {
    constexpr std::string_view kFamilies[] = {"Arial", "Helvetica", "Times", "TimesNewRoman", "Courier", "CourierNew"};
    // Cuts off the style: "TimesNewRomanPS-BoldMT" becomes "TimesNewRomanPS". A name without a
    // comma or hyphen stays whole, since substr accepts npos as a length.
    name = name.substr(0, name.find_first_of(",-"));
    // "MT" has to go before "PS". "TimesNewRomanPSMT" loses first the one and then the other and
    // ends as "TimesNewRoman"; in the opposite order "PS" would remain and the name would not
    // match.
    for (const std::string_view ending : {"MT", "PS"}) name.remove_suffix(name.ends_with(ending) ? ending.size() : 0);
    return std::ranges::count(kFamilies, name) > 0;
}

// Looks through the standard names, not the aliases, and heeds case: "Helvetica" is found, "Arial"
// is not. Arrays that several rows share are searched more than once, which does not change the
// answer.
bool IsBase14Name(std::string_view name) {
    return std::any_of(std::begin(kAliases), std::end(kAliases),
                       [&](const auto& row) { return std::find(row.names, row.names + 4, name) != row.names + 4; });
}

std::string MapToBase14Name(std::string_view name, int style) {
    // Keeps the two style bits and drops all others, so the index below is between 0 and 3 for any
    // number: 7 becomes 3.
    style &= 3;
    for (const auto& row : kAliases) {
        // "Arial" with style 3 gives "Helvetica-BoldOblique". "Wingdings" gives "ZapfDingbats" in
        // every style.
        if (base::EqualsNoCaseAsciiCStr(row.alias, name)) return std::string(row.names[style]);
    }
    // For a family that is in no row: "Georgia" with style 2 becomes "Georgia-Italic", and with
    // style 0 it is returned unchanged.
    constexpr std::string_view kSuffixes[] = {"", "-Bold", "-Italic", "-BoldOblique"};
    return std::string(name).append(kSuffixes[style]);
}

// The first family that occurs in the name decides, so the order of the tests is the order of
// precedence. No match gives Other, for which StandardFontWidth has a single width.
StandardFace ClassifyStandardFont(std::string_view name) {
    if (ContainsIgnoreCase(name, {"zapfdingbats"})) return StandardFace::ZapfDingbats;
    if (ContainsIgnoreCase(name, {"symbol"})) return StandardFace::Symbol;
    // Returns before the style is looked at, because one width serves all Courier faces.
    if (ContainsIgnoreCase(name, {"courier"})) return StandardFace::Courier;
    const bool isBold = ContainsIgnoreCase(name, {"bold"});
    const bool isItalic = ContainsIgnoreCase(name, {"italic", "oblique"});
    // Only Times has widths of its own for the slanted faces, so all four combinations are told
    // apart here.
    if (ContainsIgnoreCase(name, {"times"})) {
        if (isItalic) return isBold ? StandardFace::TimesBoldItalic : StandardFace::TimesItalic;
        return isBold ? StandardFace::TimesBold : StandardFace::TimesRoman;
    }
    if (ContainsIgnoreCase(name, {"helvetica", "arial"})) {
        // The slanted faces have no entry in the enum and use the widths of the upright ones, so
        // isItalic plays no part.
        return isBold ? StandardFace::HelveticaBold : StandardFace::Helvetica;
    }
    return StandardFace::Other;
}

// Gives a width for every code, falling back to the default of the face. The face must be one of
// the enum's values, since its number is used as an index without a check.
uint16_t StandardFontWidth(StandardFace face, uint8_t code) {
    const auto index = static_cast<size_t>(face);
    const uint16_t otherwise = kDefaultWidths[index];
    if (face == StandardFace::Other || face == StandardFace::Courier) return otherwise;
    if (face == StandardFace::Symbol || face == StandardFace::ZapfDingbats) {
        const uint16_t* widths = face == StandardFace::Symbol ? kSymbolWidths : kZapfDingbatsWidths;
        // The range is tested before the subtraction, which would otherwise leave the table for
        // codes below 32 and for 255.
        const uint16_t width = code >= 32 && code <= 254 ? widths[code - 32] : uint16_t{0};
        // A zero in the table means no sign, and the default takes its place. Code 127 of Symbol
        // is entry 95, which is 0, so the result is 554.
        return width ? width : otherwise;
    }
    // The Latin tables begin with Helvetica, which is 2 in the enum, hence the subtraction. For
    // TimesRoman and "A", code 65, the line below reads row 4 - 2 = 2 and column 65 - 32 = 33,
    // which is 722.
    if (code >= 128) return kUpperLatinWidths[index - 2][code - 128];
    // Codes below 32 and code 127 are in neither Latin table and get the default, 500 for
    // Helvetica and 556 for its bold face.
    return code >= 32 && code <= 126 ? kLatinWidths[index - 2][code - 32] : otherwise;
}

// Adds plain widths without kerning. "AV" in Helvetica is 667 + 667 = 1334, which is 16.008 at a
// font size of 12. Empty text gives 0.
uint32_t StandardFontTextWidth(StandardFace face, std::string_view text) {
    uint32_t width = 0;
    for (char code : text) width += StandardFontWidth(face, static_cast<uint8_t>(code));
    return width;
}

int32_t StandardFontTextWidthW(StandardFace face, std::u16string_view text) {
    int32_t width = 0;
    for (char16_t unit : text) {
        // In these two ranges a UTF-16 unit has the same number as its Windows Latin code. Between
        // 128 and 159 the two differ: the euro sign is code 128 but U+20AC, so it gets the default
        // width here.
        const bool isCode = (unit >= 1 && unit <= 127) || (unit >= 160 && unit <= 255);
        // The cast is made only for units that fit a byte. Without the test U+0141 would be cut to
        // 0x41 and measured as "A". A character beyond U+FFFF consists of two units and adds the
        // default twice.
        width +=
            isCode ? StandardFontWidth(face, static_cast<uint8_t>(unit)) : kDefaultWidths[static_cast<size_t>(face)];
    }
    return width;
}

}  // namespace tavro
