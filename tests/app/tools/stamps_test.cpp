/*
 * Checks stamps and saved signatures from choosing one to finding it on the page and in the file.
 * The tests work through the reader's own commands, dialogs and gallery, using small pictures that
 * are red on the left and blue on the right, so that a turned or mirrored one shows in its pixels.
 * Custom stamps and signatures are kept in the settings, apart from any document, and the tests
 * both fill these lists directly and read them back after using the dialogs. A step that picks
 * from the gallery needs an earlier step to have opened it.
 */
#include <filesystem>

#include "annotating.h"
#include "app/shell/navigation/view_pixels.h"
#include "app/shell/settings/preferences.h"
#include "app/shell/settings/settings.h"
#include "app/tools/settings/tool_settings.h"
#include "app/tools/stamps/stamp_gallery.h"
#include "app/tools/stamps/stamp_tool.h"
#include "engine/api/picture_files.h"
#include "platform/ui/window.h"

namespace rireriredor::tools {
namespace {

constexpr COLORREF kRed = RGB(255, 0, 0), kBlue = RGB(0, 0, 255);

// Red on the left, blue on the right.
PixelImage TwoColours(int32_t width, int32_t height) {
    PixelImage image{width, height, {}};
    // The pixels follow each other row by row as red, green and blue bytes without padding, so i %
    // width is the column. At a width of 60, columns 0 to 29 are red and 30 to 59 blue; with an
    // odd width the blue part is one column wider.
    for (int32_t i = 0; i < width * height; ++i) {
        const COLORREF colour = i % width < width / 2 ? kRed : kBlue;
        image.pixels.insert(image.pixels.end(), {GetRValue(colour), 0, GetBValue(colour)});
    }
    return image;
}

// Adds picture files and gallery clicks to the common fixture.
class Stamping : public Annotating {
  protected:
    // Returns the full path, so that a test can put it straight into the step that names the file
    // in a dialog.
    std::string WritePicture(const std::string& name, int32_t width, int32_t height) const {
        tavro::pdfWritePictureFile(Path(name), tavro::PictureFormat::Png, TwoColours(width, height).pixels.data(),
                                   width, height);
        return Path(name);
    }
    // The cell is looked up when the step runs, not when it is made, because the gallery opens
    // only during an earlier step of the same Run. An index with no cell throws instead of
    // clicking elsewhere.
    static driver::Step Pick(size_t cell) {
        return [cell] {
            const RECT rect = Gallery().Cells().at(cell).rect;
            SendMessageW(Gallery().Window(), WM_LBUTTONDOWN, MK_LBUTTON, MAKELPARAM(rect.left, rect.top));
        };
    }
};

TEST_F(Stamping, AStampFromTheGalleryIsSavedUnderItsNameWithItsText) {
    const std::string path = Open(PagesToAnnotate());
    Run({"command f-tool-stamp-gallery", Pick(0), "page 1 click 50 200", "command f-tool-stamp 6",
         "page 1 drag 50 100 130 90"});
    EXPECT_FALSE(Gallery().IsOpen());
    ASSERT_EQ(Shapes().size(), 2u);
    // A click puts the stamp's top left corner at the point, in its own size of 190 by 52. A drag
    // gives only the width: 80 wide makes about 22 high, although the mouse went down by just 10.
    EXPECT_TRUE(IsAbout(Shapes()[0].Box(), {50, 148, 240, 200}));
    EXPECT_TRUE(IsAbout(Shapes()[1].Box(), {50, 78, 130, 100}));
    EXPECT_EQ(InfoOf(Shapes()[0]).iconName, "Approved");
    EXPECT_NE(InfoOf(Shapes()[1]).iconName, "Draft");
    Run({"command f-file-save"});
    EXPECT_TRUE(IsSoundPdf(path));
    for (const std::string& text : {std::string("APPROVED"), std::string("VOID"), base::EncodeUtf8(AuthorName())})
        EXPECT_NE(TextOfPdf(path).find(text), std::string::npos) << text;
}

TEST_F(Stamping, ADoubleClickPlacesOne) {
    Open(PagesToAnnotate());
    // The tool stays active after the first stamp, so the second click of the pair could place
    // another one on top of it.
    Run({"command f-tool-keep-selected", "command f-tool-stamp 6", "page 1 click 50 150 double"});
    EXPECT_EQ(Shapes().size(), 1u);
}

TEST_F(Stamping, TheGalleryListsFavouritesFirstAndClosesOnAnythingElse) {
    Open(PagesToAnnotate());
    // The favourite is saved second and its file does not exist, yet it has to come before the
    // plain one and still be listed by its file name. The two custom stamps take cells 22 and 23,
    // after the built-in ones.
    SaveCustomStamps({{CustomStamp::Text, u"plain"}, {CustomStamp::Image, u"/gone/logo.png", true}});
    for (const char* closing : {"key Esc", "command f-tool-custom-stamp-palette"}) {
        Run({"command f-tool-stamp-gallery"});
        ASSERT_EQ(Gallery().Cells().size(), 24u);
        EXPECT_EQ(Gallery().Cells()[22].label, u"\u2605 logo.png");
        // A COLORREF holds blue in its high byte, so this is red 2E, green 6D and blue B4.
        EXPECT_EQ(ui_test::Screenshot(Gallery().Window()).At(170, 210), 0xB46D2Eu) << "the sixth, a blue one";
        Run({closing});
        EXPECT_FALSE(Gallery().IsOpen()) << closing;
    }
    Run({"command f-tool-stamp-gallery",
         [] { SendMessageW(GetCapture(), WM_RBUTTONDOWN, MK_RBUTTON, MAKELPARAM(-5, 20)); }});
    EXPECT_FALSE(Gallery().IsOpen() || IsToolActive());
    Run({"command f-tool-stamp-gallery", Pick(23)});
    EXPECT_EQ(Controller().stamp.text, u"plain");
}

TEST_F(Stamping, EscInTheGalleryLeavesAloneWhatIsBeingTyped) {
    Open(PagesToAnnotate());
    Run({"command f-tool-typewriter", "page 1 click 50 150", "type one", "command f-tool-stamp-gallery", "key Esc"});
    EXPECT_FALSE(Gallery().IsOpen());
    // The Esc closed only the gallery. Had it ended the typing as well, the second word would not
    // have joined the first.
    Run({"type two", "key Ctrl+Enter"});
    EXPECT_EQ(OnlyShape().text, u"onetwo");
}

TEST_F(Stamping, CustomStampsAreMadeKeptAndDeleted) {
    const std::string path = Open(PagesToAnnotate());
    // The first OK comes with no text, so it must bring the message and leave the dialog open for
    // a second try.
    Run({"command f-tool-custom-stamp-dynamic", "press OK", "expect Enter a stamp text", "press OK",
         "set Stamp text = Оплачено", "press OK", "page 1 click 50 200", "command f-file-save"});
    EXPECT_NE(TextOfPdf(path).find("Оплачено"), std::string::npos);
    const CustomStamp huge{CustomStamp::Text, std::u16string(5000, u'x')};
    SaveCustomStamps({huge, {CustomStamp::Text, u"old"}, LoadCustomStamps().at(0)});
    // After the deletion the favourite button acts on the entry that moved up into the gap, the
    // dynamic stamp, and not on the one before it. The text of 5000 letters has to come through
    // the settings whole.
    Run({"command f-tool-custom-stamp-manage", "set #101 = [text] old", "press Delete", "press Toggle Favorite",
         "key Esc"});
    EXPECT_EQ(LoadCustomStamps(), (std::vector<CustomStamp>{huge, {CustomStamp::Dynamic, u"Оплачено", true}}));
}

TEST_F(Stamping, AnImageStandsUprightKeepsItsProportionsAndNeedsItsFileNoMore) {
    Open(PagesToAnnotate("/Rotate 90/CropBox[20 30 390 290]"));
    const std::string picture = WritePicture("flat.png", 60, 10);
    Run({"command f-tool-custom-stamp-create", "set #103 = " + picture, "press OK", "page 1 click 100 50"});
    // The file is gone before the stamp is moved and drawn again, so its pixels can only come from
    // the document.
    std::remove(picture.c_str());
    // The page is shown turned by 90, so a picture of 60 by 10 has to lie on it 24 wide and 144
    // high to look upright, still 6 to 1.
    EXPECT_TRUE(IsAbout(InfoOf(OnlyShape()).rect, {100, 50, 124, 194}));
    // Whoever gets the file learns nothing of this computer's folders.
    const int32_t stamp = OnlyShape().Handle();
    for (const std::u16string& text : {InfoOf(OnlyShape()).contents, InfoOf(OnlyShape()).subject,
                                       tavro::pdfGetAnnotPrivateText(ActiveDocument(), stamp)}) {
        EXPECT_NE(text.find(u"flat.png"), text.npos);
        EXPECT_EQ(text.find(u'/'), text.npos);
    }
    Run({"page 1 drag 110 100 210 100"});
    EXPECT_EQ(PixelAt(1, 210, 70), kRed);
    EXPECT_EQ(PixelAt(1, 210, 170), kBlue);
}

TEST_F(Stamping, ANewStampHangsFromTheClickAndASignatureStandsThereHoweverTheViewIsTurned) {
    Open(PagesToAnnotate("/Rotate 90"));
    SetZoom(1);
    const std::string picture = WritePicture("flat.png", 60, 10);
    const struct {
        std::vector<driver::Step> steps;
        // A pointer to the member that should meet the click: a stamp hangs below it by its top
        // edge, a signature stands on it with its bottom edge.
        LONG RECT::*edge;
    } commands[] = {
        {{"command f-tool-custom-stamp-create", "set #103 = " + picture, "press OK"}, &RECT::top},
        {{"command f-fs-sign-image", "file " + picture}, &RECT::bottom},
    };
    for (int turns = 0; turns < 4; ++turns, RotateView(90)) {
        for (const auto& [steps, edge] : commands) {
            Run(steps);
            Run({"page 1 click 200 150", "key Esc"});
            // The rectangle is taken from page to window coordinates, so left, top and bottom mean
            // what is seen at each of the four turns.
            const RECT seen = ClientMapping(1)->ToView(InfoOf(OnlyShape()).rect);
            const POINT click = Reader::Point(1, 200, 150);
            EXPECT_TRUE(std::abs(seen.left - click.x) < 4 && std::abs(seen.*edge - click.y) < 4) << turns;
            const ui_test::Pixels pixels = ui_test::Screenshot(Window());
            EXPECT_EQ(pixels.At(seen.left + 10, seen.top + 12), kRed) << turns;
            EXPECT_EQ(pixels.At(seen.right - 10, seen.top + 12), kBlue) << turns;
            // Without this the next round would have two shapes, and OnlyShape could not tell
            // which one is meant.
            Undo();
        }
    }
}

TEST_F(Stamping, AnImageThatCannotBeReadIsReportedAndLeavesNothing) {
    Open(PagesToAnnotate());
    WritePicture("whole.png", 8, 8);
    // The signature and header chunk of a PNG take 33 bytes, so this cut falls inside the header.
    // The JPEG below keeps its headers and lacks only the pixels, so reading the size alone is not
    // enough to accept it.
    Write("cut.png", Read("whole.png").substr(0, 30));
    tavro::pdfWritePictureFile(Path("whole.jpg"), tavro::PictureFormat::Jpeg, TwoColours(8, 8).pixels.data(), 8, 8);
    Write("cut.jpg", Read("whole.jpg").substr(0, Read("whole.jpg").find("\xFF\xDA")));  // where its pixels begin
    Write("text.jpg", "no picture");
    for (const char* name : {"cut.png", "cut.jpg", "text.jpg", "missing.png"}) {
        // After the message the dialog is still open and has to be cancelled, and nothing may be
        // added to the list.
        Run({"command f-tool-custom-stamp-create", "set #103 = " + Path(name), "press OK",
             "expect no picture that a stamp can show", "press OK", "press Cancel"});
    }
    EXPECT_TRUE(LoadCustomStamps().empty());
}

TEST_F(Stamping, AStampStaysInTheListWhileItsPictureIsAway) {
    Open(PagesToAnnotate());
    WritePicture("moved.png", 8, 8);
    Run({"command f-tool-custom-stamp-create", "set #103 = " + Path("moved.png"), "press OK", "key Esc"});
    ASSERT_EQ(LoadCustomStamps().size(), 1u);
    std::filesystem::rename(Path("moved.png"), Path("elsewhere.png"));
    // The stamp is the last cell. Its index is worked out only when the step runs, since the
    // gallery has to be open to count the cells, and the step that Pick returns is then run at
    // once.
    const auto pick = [] { Pick(Gallery().Cells().size() - 1).code(); };
    Run({"command f-tool-stamp-gallery", pick, "expect can't be read now", "press OK"});
    EXPECT_FALSE(IsToolActive());
    std::filesystem::rename(Path("elsewhere.png"), Path("moved.png"));
    Run({"command f-tool-stamp-gallery", pick, "page 1 click 200 150"});
    EXPECT_EQ(Shapes().size(), 1u);
}

TEST_F(Stamping, TheClipboardsPictureBecomesAStampThatFitsThePage) {
    Open(PagesToAnnotate());
    CopyText(u"words");
    Run({"command f-tool-stamp-clipboard", "expect does not hold an image", "press OK"});
    CopyPixelsToClipboard(TwoColours(10, 100));
    Run({"command f-tool-stamp-clipboard"});
    // The 30 by 10 picture below becomes 133.3 wide. At that width this tall one would be 1333
    // high, so here the height sets the limit and the width follows.
    EXPECT_EQ(Controller().stamp.height, 270);
    CopyPixelsToClipboard(TwoColours(30, 10));
    // Giving the command a second time must leave the stamp ready to place and not put the tool
    // away, as the click still has to place exactly one.
    Run({"command f-tool-stamp-clipboard", "command f-tool-stamp-clipboard", "page 1 click 50 200"});
    EXPECT_TRUE(IsAbout(OnlyShape().Box(), {50, 155.6, 183.3, 200}));
    EXPECT_EQ(PixelAt(1, 70, 180), kRed);
}

TEST_F(Stamping, APictureThatWasCopiedLastIsPastedAThirdAsWideAsAnyPage) {
    Open(SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 2400 1600]/Annots[<</Subtype/Square/Rect[20 20 99 99]>>]>>"}));
    Run({"page 1 click 20 50", "key Ctrl+C", "key Esc"});
    CopyPixelsToClipboard(TwoColours(30, 10));
    Run({"page 1 click 1000 800", "key Ctrl+V"});
    ASSERT_EQ(Shapes().size(), 2u);
    // A third of 2400 is 800, and 3 to 1 makes that about 267 high. Pasting centres the picture on
    // the last click at (1000, 800), while the stamp tool below hangs it from the click.
    EXPECT_TRUE(IsAbout(Shapes()[1].Box(), {600, 667, 1400, 933}, 4));
    Run({"command f-tool-stamp-clipboard", "page 1 click 100 1500"});
    EXPECT_TRUE(IsAbout(Shapes()[2].Box(), {100, 1233, 900, 1500}, 4));
    // The square is copied after the picture this time, so the paste has to give a square.
    // Whichever was copied last counts.
    Run({"key Esc", "page 1 click 20 50", "key Ctrl+C", "key Ctrl+V"});
    EXPECT_EQ(Shapes().back().type, tavro::kTypeSquare);
}

TEST_F(Stamping, WordsThatWereCopiedAfterAPictureGoIntoTheTextThatWasJustBegun) {
    Open(PagesToAnnotate());
    CopyPixelsToClipboard(TwoColours(30, 10));
    CopyText(u"words");
    Run({"command f-tool-typewriter", "page 1 click 50 100", "key Ctrl+V", "type , and more", "key Ctrl+Enter"});
    EXPECT_EQ(OnlyShape().text, u"words, and more");
}

TEST_F(Stamping, APictureThatIsPastedWhileObjectsAreEditedCanBeMoved) {
    Open(PagesToAnnotate());
    CopyPixelsToClipboard(TwoColours(30, 10));
    Run({"command f-edit-text", "key Ctrl+V"});
    // The place where the picture lands is not assumed. The drag starts from its real centre and
    // moves only sideways.
    const PdfPt middle = CentreOf(OnlyShape().Box());
    const std::string from = std::to_string(middle.x) + " " + std::to_string(middle.y);
    Run({"page 1 drag " + from + " " + std::to_string(middle.x + 50) + " " + std::to_string(middle.y)});
    EXPECT_NEAR(CentreOf(OnlyShape().Box()).x, middle.x + 50, 2);
}

TEST_F(Stamping, SignaturesOfEachKindAreKeptAndPlacedAgain) {
    Open(PagesToAnnotate());
    Run({"command f-fs-sign-saved", "expect No saved signature yet", "press OK"});
    Run({"command f-tool-fill-sign", "press Draw Signature", "page 1 drag 20 20 40 40 60 20", "key Esc", "key Esc",
         "command f-fs-sign-type", "page 1 click 200 60", "key Ctrl+A", "type A&B", "key Ctrl+Enter",
         "command f-fs-sign-image", "file " + WritePicture("name.png", 40, 10), "key Esc"});
    // The list has the newest first: image, typed, then drawn at index 2. The number of points is
    // part of the label that the menu shows later.
    const std::string drawn = "Drawn signature (" + std::to_string(LoadFsSignatures().at(2).points.size()) + " points)";
    Restart();
    Open(PagesToAnnotate(), "other.pdf");
    // The ampersand in the typed name marks a shortcut letter in Windows menus, so it shows in a
    // label only if it was escaped there.
    Run({"command f-fs-sign-saved", "press " + drawn, "page 1 click 20 20", "key Esc", "command f-fs-sign-saved",
         "press Typed: A&B", "page 1 click 200 200", "key Esc", "command f-fs-sign-saved", "press Image: name.png",
         "page 1 click 200 100"});
    ASSERT_EQ(Shapes().size(), 3u);
    // The drawn strokes span 40 by 20 and are enlarged to 150 by 75 with the lower left corner at
    // the click, so the proportions stay 2 to 1.
    EXPECT_TRUE(IsAbout(Shapes()[0].Box(), {20, 20, 170, 95}, 6));
    EXPECT_EQ(Shapes()[1].text, u"A&B");
    EXPECT_EQ(PixelAt(1, 220, 120), kRed);

    Run({"command f-fs-sign-manage", "press Delete: Typed: A&B"});
    ASSERT_EQ(LoadFsSignatures().size(), 2u);
    EXPECT_EQ(LoadFsSignatures()[1].kind, SignatureKind::Drawn);
    Run({"command f-fs-sign-manage", "press Delete all saved signatures"});
    // The word passed in comes back only if the setting no longer exists, so the stored points are
    // really removed and not just left out of the list.
    EXPECT_EQ(ReadSettingString(u"FsSig1Pts", u"gone"), u"gone");
}

TEST_F(Stamping, APictureThatCannotBeReadIsNoSignature) {
    Open(PagesToAnnotate());
    SaveFsSignatures({});
    const std::string picture = WritePicture("name.png", 40, 10);
    base::WriteFileSafely(Path("photo.heic"), "ftypheic");
    Run({"command f-fs-sign-image", "file " + Path("photo.heic"),
         "expect This file is no picture that can be put on a page", "press OK"});
    EXPECT_TRUE(LoadFsSignatures().empty() && !IsToolActive());
    Run({"command f-fs-sign-image", "file " + picture, "key Esc"});
    ASSERT_EQ(LoadFsSignatures().size(), 1u);
    std::filesystem::resize_file(picture, std::filesystem::file_size(picture) / 2);
    // The first round has a file cut in half and the second none at all. Removing it again after
    // the last round does no harm, since a missing file is no error there. The signature stays in
    // the list both times.
    for (int isGone = 0; isGone < 2; ++isGone, std::filesystem::remove(picture)) {
        Run({"command f-fs-sign-saved", "press Image: name.png", "expect can't be read now", "press OK"});
        EXPECT_TRUE(LoadFsSignatures().size() == 1 && !IsToolActive());
    }
}

TEST_F(Stamping, TenSignaturesAreKeptAndNoneTwice) {
    // Eleven different letters are added, the last one twice. The repeated k is kept once, the
    // newest comes first, and a, the oldest, falls out to leave ten.
    for (const char16_t letter : std::u16string(u"abcdefghijkk")) AddFsSignature(SignatureKind::Typed, {letter}, {});
    std::u16string kept;
    for (const FsSignature& signature : LoadFsSignatures()) kept += signature.text;
    EXPECT_EQ(kept, u"kjihgfedcb");
}

}  // namespace
}  // namespace rireriredor::tools
