/*
 * Chooses fonts for a document by name, by file, by character and through the flat functions, then
 * looks at the font record that became current. Records and font programs are kept apart, so two
 * records can share one program and a standard font needs none. The selecting calls return the
 * record's number counted from 1, while doc.fonts->current is an index from 0. Failures show in
 * the return value and mostly in the document's last message, and leave the earlier font in place.
 */
#include "engine/generate/document_fonts.h"

#include <gtest/gtest.h>

#include "engine/api/fonts.h"
#include "engine/data/builtin_fonts.h"
#include "engine/document/records/drawing_state.h"
#include "engine/document/records/font_records.h"
#include "fonts_folder.h"
#include "platform/base/files.h"

namespace {

using namespace tavro;

class DocumentFonts : public testing::Test {
  protected:
    // Without this SetFont returns 0 for any name, as UnknownFamilyLeavesTheFont checks at its
    // end.
    void SetUp() override { doc.isOpen = true; }
    const FontRecord& Current() const { return doc.fonts->fonts.at(static_cast<size_t>(doc.fonts->current)); }

    TTavroPdfDoc doc;
};

TEST_F(DocumentFonts, StandardFontsNeedNoProgram) {
    EXPECT_EQ(SetFont(doc, "Arial", 0, 12, false), 1);
    EXPECT_EQ(SetFont(doc, "Arial", kStyleBold, 14, false), 2);
    EXPECT_EQ(Current().fontName, "Helvetica-Bold");
    // Arial and Helvetica are one standard font and share a record, which takes over the latest
    // requested name. Size 0 leaves it at 12 and doesn't take the 14 of the bold font used in
    // between.
    EXPECT_EQ(SetFont(doc, "Helvetica", 0, 0, false), 1);
    EXPECT_EQ(doc.fonts->fonts.size(), 2u);
    EXPECT_EQ(Current().size, 12);
    EXPECT_EQ(Current().requestedName, "Helvetica");
    EXPECT_TRUE(doc.fonts->programs.empty());
    // Nothing to embed for this one
    EXPECT_GT(SetFont(doc, "ZapfDingbats", 0, 12, true), 0);
    EXPECT_TRUE(Current().IsStandard() || Current().HasProgram());
}

TEST_F(DocumentFonts, EmbedsTheProgramInsideTheEngine) {
    ASSERT_EQ(SetFont(doc, "Helvetica", kStyleItalic, 10, true), 1);
    EXPECT_TRUE(Current().HasProgram());
    EXPECT_TRUE(Current().embed);
    // With a program the record is named after that program, no longer after the standard font.
    EXPECT_EQ(Current().fontName, "LiberationSans-Italic");
    EXPECT_EQ(SetFont(doc, "Arial", kStyleItalic, 10, true), 1);
    // The same face without embedding must get a record of its own, or the document would carry a
    // program nobody asked for.
    EXPECT_EQ(SetFont(doc, "Helvetica-Oblique", 0, 10, false), 2);  // not the one with a program
    EXPECT_TRUE(Current().IsStandard());
}

TEST_F(DocumentFonts, UnknownFamilyLeavesTheFont) {
    SetFont(doc, "Courier", 0, 12, false);
    // An unknown name gives -1, which differs from the 0 of a closed document.
    EXPECT_EQ(SetFont(doc, "NoSuchFont", 0, 9, false), -1);
    EXPECT_EQ(doc.messages.Last(), "SetFont: Font \"NoSuchFont\" not found!");
    EXPECT_EQ(Current().fontName, "Courier");
    doc.isOpen = false;
    EXPECT_EQ(SetFont(doc, "Times", 0, 9, false), 0);
}

TEST_F(DocumentFonts, FilesOfOneNameAreDifferentFonts) {
    const base::TemporaryFolder first, second;
    const std::string a = base::JoinPath(first.Path(), "demo.ttf"), b = base::JoinPath(second.Path(), "demo.ttf");
    ASSERT_TRUE(base::WriteFileSafely(a, LoadBuiltinFont("Arial", 0)));
    ASSERT_TRUE(base::WriteFileSafely(b, LoadBuiltinFont("Calibri", 0)));
    // The path tells the fonts apart, not the file name. Asking for the first path again, even in
    // another size, finds record 1 and loads no third program.
    EXPECT_EQ(LoadFontFile(doc, a, 10), 1);
    EXPECT_EQ(LoadFontFile(doc, b, 10), 2);
    EXPECT_EQ(Current().fontName, "Carlito");
    EXPECT_EQ(LoadFontFile(doc, a, 11), 1);
    EXPECT_EQ(doc.fonts->programs.size(), 2u);
    // Nor does the name inside a file say that it is the same.
    ASSERT_TRUE(base::WriteFileSafely(a + ".otf", LoadBuiltinFont("Calibri", 0)));
    EXPECT_EQ(LoadFontFile(doc, a + ".otf", 11), 3);
    EXPECT_EQ(LoadFontFile(doc, a, 11), 1);

    ASSERT_TRUE(base::WriteFileSafely(b + ".txt", "no font"));
    EXPECT_EQ(LoadFontFile(doc, b + ".txt", 10), 0);
    EXPECT_EQ(doc.messages.Last(), "Invalid or unsupported font: " + b + ".txt");
    EXPECT_EQ(LoadFontFile(doc, b + ".none", 10), 0);
    EXPECT_EQ(doc.messages.Last(), "Font file not found: " + b + ".none");
    // Both failures leave index 0, the record 1 chosen by the last successful call.
    EXPECT_EQ(doc.fonts->current, 0);
}

TEST_F(DocumentFonts, AProgramWithoutOutlinesIsRefused) {
    const base::TemporaryFolder folder;
    const std::string path = base::JoinPath(folder.Path(), "demo.ttf");
    std::string bitmaps(LoadBuiltinFont("Arial", 0)), variable = bitmaps;
    // Just the tag in the table directory changes, so the file stays well formed but has no glyf
    // table. The second program also gets the signature OTTO, so that it passes for an OpenType
    // font with CFF outlines.
    bitmaps.replace(bitmaps.find("glyf"), 4, "CBDT");
    variable.replace(variable.find("glyf"), 4, "CFF2").replace(0, 4, "OTTO");
    for (const std::string& program : {bitmaps, variable}) {
        ASSERT_TRUE(base::WriteFileSafely(path, program));
        EXPECT_EQ(LoadFontFile(doc, path, 10), 0);
        EXPECT_EQ(doc.messages.Last(), "Invalid or unsupported font: " + path);
    }
}

TEST_F(DocumentFonts, OtherFontsHelpOut) {
    SetFont(doc, "Helvetica", 0, 12, false);
    const int32_t current = doc.fonts->current;
    // The current font is a standard one without a program, so it counts as having no glyphs, not
    // even A below. The search therefore turns to another font for both characters.
    const int32_t common = FontCoveringChar(doc, u'\u0416', current);
    EXPECT_TRUE(FontHasGlyph(doc, common, u'\u0416'));
    EXPECT_EQ(FontCoveringChar(doc, u'A', current), common);
    EXPECT_EQ(FontCoveringChar(doc, u'A', common), common);
    EXPECT_EQ(FontCoveringChar(doc, u'\uFFFE', current), current);  // no character at all
    EXPECT_FALSE(FontHasGlyph(doc, current, u'A'));
    // An index beyond the records must give false.
    EXPECT_FALSE(FontHasGlyph(doc, 99, u'A'));
    // Searching may add records but must not switch the font in use.
    EXPECT_EQ(doc.fonts->current, current);
}

TEST_F(DocumentFonts, ScriptsHaveTheirOwnFamilies) {
    const FontsFolder folder("WINDIR");
    SetFont(doc, "Helvetica", 0, 12, false);
    // The first family of the script lacks the character, and the file of the second is no font.
    folder.Add("msgothic.ttf", LoadBuiltinFont("Courier New", 0));
    folder.Add("yugothic.ttf", "no font");
    // Any font of the system with this Hangul syllable will do; a copy under the name gulim.ttf
    // makes it the file expected for Korean.
    const auto hangul = base::FindSystemFontFor(U'\uAC00', "", false, false);
    ASSERT_TRUE(hangul);
    const std::string gulim = folder.Add("gulim.ttf", base::ReadWholeFile(hangul->path).value());
    const auto fileFor = [&](char32_t c) {
        return doc.fonts->fonts.at(static_cast<size_t>(FallbackFontForScript(doc, c))).fontFile;
    };
    EXPECT_EQ(fileFor(U'\uAC00'), gulim);
    EXPECT_NE(fileFor(U'\u3042'), gulim);  // has it too, but is not asked
    // With both Japanese files useless, some other font must still supply the character.
    EXPECT_TRUE(FontHasGlyph(doc, FallbackFontForScript(doc, U'\u3042'), U'\u3042'));
    // Cyrillic has no families of its own here and goes to the default fallback.
    EXPECT_EQ(FallbackFontForScript(doc, U'\u0416'), EnsureDefaultFallbackFont(doc));
    EXPECT_TRUE(FontHasGlyph(doc, FallbackFontForScript(doc, U'\U0001F600'), U'\U0001F600'));

    // What has failed once is not read again.
    folder.Add("yugothic.ttf", LoadBuiltinFont("Arial", 0));
    // The file is now a good font that has an A, so -1 can come just from the remembered failure.
    EXPECT_EQ(TryFallbackFamily(doc, "Yu Gothic", U'A'), -1);
    // After the whole search the font, its size and the messages are as before, since trying
    // fallbacks is no error of the caller.
    EXPECT_EQ(Current().fontName, "Helvetica");
    EXPECT_EQ(doc.drawing->fontSize, 12);
    EXPECT_EQ(doc.messages.Count(), 0);
}

TEST_F(DocumentFonts, StylesThatAFamilyLacksAreMadeUp) {
    const FontsFolder folder("WINDIR");
    // The folder offers one plain file for Impact, with Carlito inside, so bold and italic have to
    // be made up and are noted in the font name.
    folder.Add("impact.ttf", LoadBuiltinFont("Calibri", 0));
    EXPECT_EQ(SetFont(doc, "Impact", kStyleBold | kStyleItalic, 10, false), 1);
    EXPECT_EQ(Current().fontName, "Carlito-SynBold-SynItal");
    EXPECT_EQ(SetFont(doc, "Impact", 0, 10, false), 2);
    // The plain and the made-up record share one program.
    EXPECT_EQ(doc.fonts->programs.size(), 1u);
    // FindFontRecord gives an index from 0, so 1 is the record SetFont called 2.
    EXPECT_EQ(FindFontRecord(doc, "Carlito"), 1);

    const base::TemporaryFolder own;
    ASSERT_TRUE(base::WriteFileSafely(own.Path() + "/impact.otf", LoadBuiltinFont("Arial", 0)));
    doc.fonts->extraDirectories = {own.Path()};
    // The document's own directories come before the Windows folder, and an earlier answer for the
    // same name must not hide them.
    EXPECT_EQ(SetFont(doc, "Impact", 0, 10, false), 3);
    EXPECT_EQ(Current().fontName, "LiberationSans");
}

TEST_F(DocumentFonts, FlatFunctionsReadTheStyleWord) {
    const Handle handle = static_cast<LObject*>(&doc);
    // The upper bits hold a weight: 0x2BC is 700 and 0x190 is 400. A weight overrules the bold bit
    // 2, so 0x19000002 stays regular. The bits 1 and 4 are italic and underline, which makes 5
    // both.
    const struct {
        uint32_t style;
        const char* fontName;
        bool underline;
    } kCases[] = {{0x2BC00000, "Helvetica-Bold", false},
                  {0x19000002, "Helvetica", false},
                  {2, "Helvetica-Bold", false},
                  {5, "Helvetica-Oblique", true}};
    for (const auto& test : kCases) {
        EXPECT_GT(SetFont(handle, u"Arial", test.style, 10, 0), 0);
        EXPECT_EQ(Current().fontName, test.fontName) << test.style;
        EXPECT_EQ(doc.drawing->underline, test.underline);
    }
    SetFont(handle, u"Times New Roman", 1, 10, -1);
    // The rows make three records, since two of them share Helvetica-Bold; the embedded Times is
    // the fourth.
    ASSERT_EQ(pdfFontCount(handle), 4);
    TPdfFontInfo info{};
    // The call refuses a structure whose size isn't filled in. Success is -1 here and failure 0.
    EXPECT_EQ(pdfGetFontInfo(handle, 4, &info), 0);
    info.structSize = sizeof info;
    ASSERT_EQ(pdfGetFontInfo(handle, 4, &info), -1);
    EXPECT_STREQ(info.baseName, "LiberationSerif-Italic");
    EXPECT_STREQ(info.familyName, "Liberation Serif");
    EXPECT_STREQ(info.fullName, "Liberation Serif Italic");
    // The program is built in, so there is no file to name.
    EXPECT_EQ(info.filePath, nullptr);
    // These are the PDF descriptor flags for serif, nonsymbolic and italic.
    EXPECT_EQ(info.flags, 2u | 32 | 64);
    EXPECT_EQ(info.type, 1);
    EXPECT_EQ(info.isEmbedded, 1);
    // Font numbers run from 1 to the count, so both 5 and 0 are refused.
    EXPECT_EQ(pdfGetFontInfo(handle, 5, &info), 0);
    EXPECT_EQ(pdfGetFontInfo(handle, 0, &info), 0);
}

}  // namespace
