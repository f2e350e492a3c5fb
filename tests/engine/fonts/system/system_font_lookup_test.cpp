/*
 * Looks up font files by family and style, in the Windows fonts folder, in given directories and
 * among the system's fonts. The tests fill temporary folders with files whose names decide the
 * match. A name with a path in it must not lead out of the folder, even where such a file exists.
 */
#include "engine/fonts/system/system_font_lookup.h"

#include <gtest/gtest.h>

#include "engine/data/builtin_fonts.h"
#include "fonts_folder.h"

namespace {

using namespace tavro;

TEST(SystemFontLookup, FindsTheFileOfAFamily) {
    const FontsFolder folder("WINDIR");
    for (const char* name : {"georgia.ttf", "GEORGIAB.TTF", "foosans.ttf", "../outside.ttf"}) folder.Add(name);
    // The bold flag describes the file found, not the request: Georgia in bold italic falls back
    // to the regular file and reports false. Case is ignored, and "Foo Sans" matches without its
    // space.
    const struct {
        const char* family;
        int style;
        const char* file;
        bool bold;
    } rows[] = {
        {"georgia", kStyleBold, "GEORGIAB.TTF", true},
        {"Georgia", kStyleBold | kStyleItalic, "georgia.ttf", false},
        {"Foo Sans", kStyleBold, "foosans.ttf", false},
        {"Liberation Serif", kStyleBold, "LiberationSerif-Bold.ttf", true},  // the system knows this one
        {"No Such Family", 0, "", false},
        {"../outside", 0, "", false},
        {"", 0, "", false},
    };
    for (const auto& row : rows) {
        const base::FontFile file = FindSystemFontFile(row.family, row.style);
        EXPECT_EQ(base::FileName(file.path), row.file) << row.family;
        EXPECT_EQ(file.bold, row.bold) << row.family;
    }
}

TEST(SystemFontLookup, SearchesFoldersBeforeThoseBelowThem) {
    const base::TemporaryFolder first, second, linked;
    std::filesystem::create_directories(first.Path() + "/a/b");
    // other.ttf can be reached just through this link, so finding nothing for "Other" shows that
    // links aren't followed.
    std::filesystem::create_directory_symlink(linked.Path(), first.Path() + "/link");
    for (const std::string& path : {first.Path() + "/a/b/verdanai.OTF", first.Path() + "/a/demo.ttf",
                                    second.Path() + "/DEMO.ttc", linked.Path() + "/other.ttf"}) {
        ASSERT_TRUE(base::WriteFileSafely(path, "font"));
    }
    // A missing folder and an empty name are passed over, and the closing slash must not be
    // doubled in the result.
    const std::string folders[] = {"/no/such/folder", "", first.Path(), second.Path() + "/"};
    EXPECT_EQ(FindFontInDirectories(folders, "Verdana", kStyleItalic).path, first.Path() + "/a/b/verdanai.OTF");
    // The first folder has demo.ttf one level down, the second has DEMO.ttc directly, and the
    // direct one wins despite the order of the list.
    EXPECT_EQ(FindFontInDirectories(folders, "Demo", 0).path, second.Path() + "/DEMO.ttc");
    EXPECT_EQ(FindFontInDirectories(folders, "Other", 0).path, "");
    EXPECT_EQ(FindFontInDirectories(folders, "a/demo", 0).path, "");
}

TEST(SystemFontLookup, ReadsFontsByTheirFileNames) {
    const FontsFolder folder("SystemRoot");
    folder.Add("times.ttf", "installed");
    folder.Add("calibriz.ttf", "");
    folder.Add("../outside.ttf");
    EXPECT_EQ(ReadWindowsFontFile("times.ttf"), "installed");
    // An empty file counts as absent, so the built-in font answers; the z in the name stands for
    // bold italic.
    EXPECT_TRUE(ReadWindowsFontFile("calibriz.ttf") == LoadBuiltinFont("Calibri", kStyleBold | kStyleItalic));
    EXPECT_FALSE(ReadWindowsFontFile("dejavusans.ttf").empty());
    for (const char* name : {"", "none.ttf", "../outside.ttf"}) EXPECT_EQ(ReadWindowsFontFile(name), "") << name;
}

}  // namespace
