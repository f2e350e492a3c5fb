/*
 * Checks how a glyph name becomes text: from known names, from uni or u with hexadecimal digits,
 * and from parts joined by underscores, with anything after a dot dropped.
 */
#include "engine/fonts/encoding/glyph_names.h"

#include <gtest/gtest.h>

namespace {

using namespace tavro;

TEST(GlyphNames, StandForCharacters) {
    // The number is 0 when a name stands for several characters or for none, so only the text
    // tells "f_f_i" from an unknown name. Half surrogates, values past 10FFFF, too few digits and
    // a capital U give nothing.
    const struct {
        const char* name;
        uint32_t character;
        const char16_t* text;
    } rows[] = {
        {"A", 'A', u"A"},
        {"quoteright", 0x2019, u"\u2019"},
        {"ccaron", 0x10D, u"\u010D"},
        {"twosuperior", 0xB2, u"\u00B2"},
        {"ffi", 0xFB03, u"\uFB03"},
        {"alpha", 0x3B1, u"\u03B1"},
        {"dotlessj", 0x237, u"\u0237"},
        {"lessorequalslant", 0x2A7D, u"\u2A7D"},
        {"harpoonleftright", 0x21CC, u"\u21CC"},
        {"Aring.alt1", 0xC5, u"\u00C5"},
        {"uni00E9.sc", 0xE9, u"\u00E9"},
        {"u1F600", 0x1F600, u"\U0001F600"},
        {"f_f_i", 0, u"ffi"},
        {"uni00410042", 0, u"AB"},
        {"dalethatafpatah", 0, u"\u05D3\u05B2"},
        {".notdef", 0, u""},
        {"uni0000", 0, u""},
        {"uniD800", 0, u""},
        {"uniE9", 0, u""},
        {"u110000", 0, u""},
        {"U00E9", 0, u""},
        {"5", 0, u""},
        {"", 0, u""},
    };
    for (const auto& row : rows) {
        EXPECT_EQ(GlyphNameToUnicode(row.name), row.character) << row.name;
        EXPECT_EQ(GlyphNameToText(row.name), row.text) << row.name;
    }
}

}  // namespace
