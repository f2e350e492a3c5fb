/*
 * Reads a page as a sheet of words, pictures and grounds, and later writes parts of that sheet as
 * PNG or JPEG. pdfReadSheet gathers text, ink and annotation marks and lets MakeSheet arrange
 * them. pdfWriteSheetPicture and pdfWriteSheetGround take such a sheet back, choose which ink
 * belongs in the picture and leave the drawing to WritePart. Boxes are in the sheet's own
 * coordinates, which may be turned or mirrored against the page, so they must come from the same
 * sheet that is passed along.
 */
#include "engine/api/page_blocks.h"

#include <algorithm>
#include <cmath>

#include "engine/annots/annotation_entries.h"
#include "engine/api/render.h"
#include "engine/blocks/reader/sheet_reader.h"
#include "engine/blocks/sheet/sheet_places.h"
#include "engine/content/reading/corrected_text.h"
#include "engine/content/reading/page_words.h"
#include "engine/document/api/api_frame.h"
#include "engine/document/held_back_fields.h"
#include "engine/import/structure_tags.h"
#include "engine/render/document_page.h"
#include "engine/render/page_marks.h"
#include "engine/render/raster/target_bitmap.h"
#include "engine/render/text_of_page.h"
#include "platform/base/jpeg.h"
#include "platform/base/png.h"

namespace tavro {

int32_t pdfReadSheet(Handle document, int32_t number, Sheet* sheet, bool isTextAlone) {
    if (!sheet) return 0;
    *sheet = {};
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        // Pages count from 1 here and from 0 inside the document.
        const TTavroPdfPage* const record = doc.PageAt(number - 1);
        if (!record) return false;
        const PageGeometry geometry = record->Geometry();
        // The ink is collected while the text is read, and the annotations are added afterwards.
        // Both must be done before MakeSheet looks at it.
        PageInk ink(geometry.VisibleBox());
        const std::shared_ptr<const PageText> page = TextOfPage(doc, number - 1, true, &ink, true, !isTextAlone);
        if (!page) return false;
        PageMarks marks = MarksOfPage(doc, number - 1);
        ink.AddAnnotations(marks.drawings, marks.covers, marks.strokes, marks.fields);
        const std::vector<int32_t> runs = ReadableRuns(*page);
        // Passed as a function because it means reading the page a second time, which happens when
        // MakeSheet calls it.
        const auto readVisible = [&] {
            VisibleContentReader reader;
            TextOfPage(doc, number - 1, false, &reader);
            return reader.Take();
        };
        *sheet = MakeSheet(*page, JoinCorrectedRuns(*page, runs), ink, geometry, marks.texts, isTextAlone, readVisible);
        const GlyphCount count = CountGlyphs(*page, runs);
        sheet->page = number;
        // The comments are moved out last, when nothing else needs the marks.
        sheet->comments = std::move(marks.comments);
        sheet->glyphs = count.all;
        sheet->unreadable = count.unreadable;
        return true;
    });
}

int32_t pdfReadTags(Handle document, std::vector<ContentTag>* tags) {
    if (!tags) return 0;
    // Emptied first, so that a failed call doesn't leave the tags of an earlier one.
    tags->clear();
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        *tags = ReadStructureTags(doc);
        return true;
    });
}

namespace {

// What isn't there is white: programs that make the picture smaller mix it with what is beside it.
void DivideByAlpha(std::vector<uint8_t>& rgba) {
    for (size_t i = 0; i < rgba.size(); ++i) {
        // For any byte of a pixel, i | 3 is the index of its alpha: bytes 4 to 7 all find byte 7.
        // Alpha itself is not changed, so the order of the loop doesn't matter. A colour of 64 at
        // alpha 128 becomes 64 * 255 / 128 = 127, and the limit of 255 catches colours above their
        // alpha.
        const int alpha = rgba[i | 3];
        if (i % 4 < 3) rgba[i] = static_cast<uint8_t>(alpha > 0 ? std::min(rgba[i] * 255 / alpha, 255) : 255);
    }
}

bool HasWords(const Sheet& sheet, const Rect& box) {
    return std::ranges::any_of(sheet.words, [&](const SheetWord& word) {
        // The test point is the middle of the word, a little above its baseline, since y grows
        // downwards. Words that belong to a picture don't count.
        return word.picture < 0 && box.Contains({(word.left + word.right) / 2, word.y - 0.3 * word.size});
    });
}

// What fills most of its box lets words be read below it, as a marker does on paper. But what blackens them stays
// black.
void MakeSheer(Bitmap& drawn) {
    // kOpaque is the top bit of alpha, so a pixel counts as filled from 128 on. kColored finds a
    // channel of 64 or more, and kPaper is met when all three are at least 240.
    constexpr Pixel kHalf = 0x7F7F7F7F, kOpaque = 0x80000000, kColored = 0x00C0C0C0, kPaper = 0x00F0F0F0;
    const auto isFilled = [](Pixel pixel) { return (pixel & kOpaque) != 0; };
    // A thin outline covers less than half of its box and hides little, so it keeps its strength.
    if (2 * std::ranges::count_if(drawn.pixels, isFilled) < std::ssize(drawn.pixels)) return;
    for (Pixel& pixel : drawn.pixels) {
        // Near-white vanishes, near-black is not touched, and the rest loses half of its colour
        // and alpha together. The mask removes bits that the shift carries into the next channel:
        // 0xFFFFFF00 becomes 0x7F7F7F00.
        if (pixel & kColored) pixel = (pixel & kPaper) == kPaper ? 0 : pixel >> 1 & kHalf;
    }
}

// Where the letters begin that stand on a page as text. Some are raised or lowered.
std::vector<Rect> PlacesOfTexts(const Sheet& sheet, const Matrix& toPixels) {
    constexpr double kAside = 0.1, kOff = 0.75;  // of their size
    // Word positions are mirrored with the sheet, but the picture is drawn unmirrored, so they are
    // flipped back first.
    const Matrix toPage = sheet.isMirrored ? Matrix{-1, 0, 0, 1, sheet.width, 0} : Matrix();
    std::vector<Rect> places;
    for (const SheetWord& word : sheet.drawnWords) {
        // A word of size 10 gets 1 unit more on either side and reaches 7.5 above and below its
        // baseline.
        const double aside = kAside * word.size, off = kOff * word.size;
        places.push_back(
            (toPage * toPixels).Apply(Rect{word.left - aside, word.y - off, word.right + aside, word.y + off}));
    }
    return places;
}

// With a `comment` it is that alone, without what lies below.
int32_t WritePart(Handle document, const Sheet& sheet, const Rect& box, ShownInk ink, const SheetPictureFormat& format,
                  std::string* file, const SheetGround* comment = nullptr, bool isLaid = false) {
    constexpr double kMostPixels = 32e6;
    if (!file || box.IsEmpty()) return 0;
    file->clear();
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        // Large boxes get a lower resolution so that the bitmap stays near 32 million pixels. A
        // box of 612 by 792 at 600 dpi would need a zoom of 8.33 and gets 8.13, about 585 dpi.
        const double zoom = std::min(format.dpi / 72, std::sqrt(kMostPixels / (box.Width() * box.Height())));
        const auto pixels = [&](double length) {
            return std::max(1, static_cast<int32_t>(std::lround(length * zoom)));
        };
        // The picture reads as the page does, also where the sheet is mirrored.
        const Rect shown = sheet.isMirrored ? Rect{sheet.width - box.x1, box.y0, sheet.width - box.x0, box.y1} : box;
        const IntRect area{0, 0, pixels(box.Width()), pixels(box.Height())};
        const auto place = [&](const PageGeometry& geometry) {
            RenderOptions options;
            const Matrix toPixels =
                Matrix::Translate(-shown.x0, -shown.y0) * Matrix::Scale(area.x1 / box.Width(), area.y1 / box.Height());
            // The box was flipped above, so no mirroring is asked for here. The scale comes from
            // the rounded pixel counts, which lets the box fill the area to its edges.
            options.shownToPixels = ShownToSheet(geometry, sheet.quarterTurn, false) * toPixels;
            options.area = area;
            options.ink = ink;
            if (isLaid) options.withoutText = PlacesOfTexts(sheet, toPixels);
            // A transparent ground keeps the page from showing through a comment's picture.
            if (comment) options.background = 0;
            return options;
        };
        PageParts parts;
        parts.annotationsAlone = comment;
        parts.annotations.skipHandles = HeldBackWidgets(doc);
        // The picture reaches a point farther than its comment, but for the edges of the page. It also has the frames
        // of what was typed there. Other grounds leave drawings to theirs, but for those on a picture.
        const auto isOwn = [&](std::string_view subtype, const Rect& rect) {
            constexpr double kPoint = 1, kNoise = 0.05;
            const PageGeometry geometry = doc.PageAt(sheet.page - 1)->Geometry();
            const Matrix toSheet = geometry.UserToShown() * ShownToSheet(geometry, sheet.quarterTurn, sheet.isMirrored);
            // Cut to the visible page first, because the boxes of the sheet end there too.
            const Rect own = toSheet.Apply(rect.Intersected(geometry.VisibleBox()));
            const auto isBelow = [&](const SheetPicture& picture) { return IsWithin(own, picture.box); };
            // In a ground that is no comment, a drawing is kept when it lies within one of the
            // sheet's pictures.
            if (!comment) return !IsDrawing(subtype) || std::ranges::any_of(sheet.pictures, isBelow);
            // Together with the test below, the two rectangles must nearly coincide. For an
            // annotation from 100 to 200, a box from 99 to 201 fits, and one from 90 to 210
            // belongs to something larger. Ink strokes may share one box, so they are matched by
            // kind.
            const bool isIt = comment->hasStrokes ? subtype == "Ink"
                                                  : IsDrawing(subtype) && IsWithin(box, Around(own, kPoint + kNoise));
            return IsWithin(own, Around(box, kNoise)) && (isIt || subtype == "FreeText");
        };
        // The filter applies when the box is that of a ground. Other pictures take the annotations
        // as they come.
        if (std::ranges::count(sheet.grounds, box, &SheetGround::box) > 0) parts.annotations.takes = isOwn;
        Bitmap drawn;
        if (!DrawDocumentPage(doc, sheet.page - 1, parts, place, drawn)) return false;
        if (comment && comment->isInFront && !comment->isOpaque && HasWords(sheet, box)) MakeSheer(drawn);
        const int32_t pixel = comment ? 4 : 3;  // bytes
        // One row serves the whole picture: each call of rowAt overwrites it, so a row must be
        // used before the next is asked for.
        std::vector<uint8_t> samples(static_cast<size_t>(area.x1) * static_cast<size_t>(pixel));
        TargetBitmap row{samples.data(), area.x1, 1, area.x1 * pixel, comment ? kPixelsRgba : kPixelsRgb};
        const auto rowAt = [&](int32_t y) -> const uint8_t* {
            // The shift by -y brings row y of the drawing into the single row of the target.
            row.Put(drawn, 0, -y);
            if (comment) DivideByAlpha(samples);
            return row.pixels;
        };
        const auto write = [&](const void* data, size_t size) {
            file->append(static_cast<const char*>(data), size);
            return true;
        };
        if (!format.isJpeg)
            return base::EncodePng({area.x1, area.y1, zoom * 72, zoom * 72, comment != nullptr}, rowAt, write);
        return base::EncodeJpeg(
            {.width = static_cast<uint32_t>(area.x1), .height = static_cast<uint32_t>(area.y1)},
            [&](uint32_t y) { return rowAt(static_cast<int32_t>(y)); }, write);
    });
}

// A picture may reach over the end of a line that stays text beside it. That of a whole page shows the words
// that come behind it.
bool IsBelowText(const Sheet& sheet, const Rect& box) {
    const auto hasOwnWords = [&](const SheetPicture& picture) { return picture.box == box && !picture.words.empty(); };
    // A picture with this very box that has words of its own keeps them, as they would otherwise
    // be lost from both picture and text.
    return sheet.look == Sheet::Look::Text && std::ranges::none_of(sheet.pictures, hasOwnWords) && HasWords(sheet, box);
}

}  // namespace

int32_t pdfWriteSheetPicture(Handle document, const Sheet& sheet, const Rect& box, const SheetPictureFormat& format,
                             std::string* file) {
    // Slanted text in the box turns this off, and the picture is then drawn with all its ink.
    const bool isBelowText = IsBelowText(sheet, box) && !HasTextAslant(sheet, box);
    return WritePart(document, sheet, box, isBelowText ? ShownInk::WithoutLevelText : ShownInk::All, format, file);
}

int32_t pdfWriteSheetGround(Handle document, const Sheet& sheet, const SheetGround& ground,
                            const SheetPictureFormat& format, std::string* file) {
    const bool isLaid = sheet.look == Sheet::Look::Tangled;
    // The first case that fits wins. A tangled sheet keeps all ink and has the places of its texts
    // left out instead, which isLaid asks of WritePart.
    const ShownInk ink = isLaid                                              ? ShownInk::All
                         : ground.isPage                                     ? ShownInk::ImagesAlone
                         : ground.isDrawnMark                                ? ShownInk::SheerShapesAlone
                         : ground.isArea || HasTextAslant(sheet, ground.box) ? ShownInk::WithoutText
                                                                             : ShownInk::WithoutLevelText;
    return WritePart(document, sheet, ground.box, ink, format, file, ground.isComment ? &ground : nullptr, isLaid);
}

}  // namespace tavro
