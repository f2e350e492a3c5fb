/*
 * Lets the user select a picture on a page, copy it or save it as a file. A press or right click
 * goes through ImageSelectAt, which looks the picture up in a cache for each document and stores a
 * copy of its placement in selectedImage. Painting, copying and saving start from that copy, and
 * the pixels are read only when they are needed. A text selection goes before the picture, and
 * ForgetPageImages must be called when the document changes, since placements may then be out of
 * date.
 */
#include "app/tools/images/page_images.h"

#include <algorithm>
#include <map>
#include <utility>

#include "app/annotwriters/geometry/plane.h"
#include "app/annotwriters/painting/figures.h"
#include "app/annotwriters/painting/outline_painter.h"
#include "app/chrome/command_names.h"
#include "app/shell/dialogs/pickers.h"
#include "app/shell/dialogs/popup_menu.h"
#include "app/shell/dialogs/progress.h"
#include "app/shell/navigation/view_pixels.h"
#include "app/shell/package.h"
#include "app/tools/controller/page_view.h"
#include "app/tools/controller/trace.h"
#include "app/tools/images/image_files.h"
#include "app/tools/images/image_locator.h"
#include "engine/api/annotations.h"
#include "engine/api/picture_files.h"
#include "engine/api/placed_pictures.h"
#include "platform/base/text.h"

namespace rireriredor::tools {
namespace {

using tavro::PictureFormat;

// Looking at the 65th page empties the whole cache first; pages seen again are then located anew.
constexpr size_t kRememberedPages = 64;
constexpr char16_t kSaveTitle[] = u"Save Image As";

struct SelectedImage {
    int32_t page;
    PdfRect box;
    tavro::TPlacedImage placed;
};
// There is one selection for the whole program, while the cache is held for each document. It is a
// copy, so emptying the cache does not harm it.
std::optional<SelectedImage> selectedImage;

PerDocument<std::map<int32_t, PageImages>> pageImageCache;

// The reference lasts only until the cache is emptied, which a later call for another page can do.
const PageImages& ImagesFor(int32_t page) {
    if (!pageImageCache->contains(page)) {
        if (pageImageCache->size() >= kRememberedPages) pageImageCache->clear();
        const PageImages& found = (*pageImageCache)[page] = LocatePageImages(ActivePage(page));
        ToolsLog("ImagesFor page %d: %zu images (forms=%d)", page, found.images.size(), found.forms);
    }
    return pageImageCache->at(page);
}

// The point is in page space and the line boxes are in user space, so the point is converted
// before the test.
bool IsOnText(const AnnotPage& page, PdfPt point) {
    return std::ranges::any_of(PageLineBoxes(page.document, page.number), [&](const SelectionRect& line) {
        return line.Box().Contains(page.toUser.Apply(point));
    });
}

// Links and popups do not count, nor do hidden annotations, so a picture under a link can still be
// selected.
bool IsOnAnnotation(const AnnotPage& page, PdfPt point) {
    constexpr tavro::TAnnotType kSeeThrough[] = {tavro::kTypeFileLink, tavro::kTypePageLink, tavro::kTypeWebLink,
                                                 tavro::kTypePopup};
    return std::ranges::any_of(tavro::pdfGetPageAnnots(page.document, page.number), [&](int32_t handle) {
        tavro::TAnnotationInfo info;
        return tavro::pdfGetAnnotInfo(page.document, handle, &info) && !info.hiding &&
               !std::ranges::count(kSeeThrough, info.type) && info.rect.Contains(page.toUser.Apply(point));
    });
}

// Text and annotations win over the picture behind them.
bool ImageSelectAt(int x, int y) {
    const std::optional<PageView> view = ViewAtPoint(x, y);
    if (!view) return false;
    const PdfPt point = view->ToPage(x, y);
    const std::vector<LocatedImage>& images = ImagesFor(view->page).images;
    // The pictures are tried first, so text and annotations are searched only when one is hit. The
    // test for -1 must come before the index is cast to an unsigned type.
    const int32_t index = HitImageIndex(images, point);
    if (index < 0) return false;
    if (IsOnText(ActivePage(view->page), point)) {
        ToolsLog("ImageSelectAt (%d,%d) page %d: on text", x, y, view->page);
        return false;
    }
    if (IsOnAnnotation(ActivePage(view->page), point)) return false;
    const auto& [box, placed] = images[static_cast<size_t>(index)];
    selectedImage = {view->page, box, placed};
    ToolsLog("ImageSelectAt (%d,%d) page %d: image %d '%s' bbox=(%.1f,%.1f,%.1f,%.1f)", x, y, view->page, index,
             placed.name.c_str(), box.x0, box.y0, box.x1, box.y1);
    // A text selection left standing would make PaintSelectedImage drop the new picture at once
    // and CopySelectedImage refuse it.
    ClearSelection();
    FocusPages();
    InvalidateWindow();
    return true;
}

// Nothing when no picture is selected or its page has no view at present.
std::optional<RECT> SelectedImageRect() {
    const std::optional<PageView> view = selectedImage ? ViewOfPage(selectedImage->page) : std::nullopt;
    return view ? std::optional(view->ToView(selectedImage->box)) : std::nullopt;
}

// The image itself, whatever of it is in view. Nothing when it cannot be read, which is told, or the user gives up.
std::optional<PixelImage> SelectedImagePixels(const char16_t* title) {
    if (!selectedImage) return std::nullopt;
    tavro::TPicture picture;
    // The document and the placement are copied into the function, so it does not depend on the
    // selection while it reads. Only the result is shared by reference.
    const auto read = [&picture, document = ActiveDocument(), image = *selectedImage](Progress&) {
        picture = tavro::pdfReadPlacedImage(document, image.page, image.placed);
    };
    // Giving up ends without a message; empty pixels after a finished reading are told to the
    // user.
    if (!RunWithProgress(title, u"Reading the image...", read, Appears::WhenItTakesLong)) return std::nullopt;
    if (picture.pixels.empty()) {
        Warn(u"This image is damaged or too large to be taken out of the page.", title);
        return std::nullopt;
    }
    return PixelImage{picture.width, picture.height, std::move(picture.pixels)};
}

std::optional<std::u16string> ChooseImageFile() {
    const FileTypes types = {{u"PNG image (*.png)", u"*.png"},
                             {u"JPEG image (*.jpg)", u"*.jpg;*.jpeg"},
                             {u"Bitmap (*.bmp)", u"*.bmp"},
                             {u"GIF image (*.gif)", u"*.gif"},
                             {u"TIFF image (*.tif)", u"*.tif;*.tiff"}};
    int type = 0;
    return ChooseSaveFile({.title = kSaveTitle, .types = types, .path = u"image.png", .type = &type});
}

void SaveSelectedImageAs() {
    const std::optional<PixelImage> image = SelectedImagePixels(kSaveTitle);
    // The pixels are read first, so nobody is asked for a file name for a picture that cannot be
    // read.
    const std::optional<std::u16string> path = image ? ChooseImageFile() : std::nullopt;
    // The name decides the format: "a.gif" is written as GIF, and a name without a known ending as
    // PNG.
    if (path &&
        !tavro::pdfWritePictureFile(base::EncodeUtf8(*path), PictureFormatOf(*path).value_or(PictureFormat::Png),
                                    image->pixels.data(), image->width, image->height))
        Warn(u"The image could not be saved.", kSaveTitle);
}

bool ImageContextMenu(int x, int y) {
    const std::optional<RECT> rect = SelectedImageRect();
    // A right click inside the selected picture keeps it, even over text, where ImageSelectAt
    // would refuse. Elsewhere the picture under the point is selected first, and without one there
    // is no menu.
    if (!(rect && PtInRect(&*rect, {x, y})) && !ImageSelectAt(x, y)) return false;
    PopupMenu()
        .Add(u"Copy Image", CopySelectedImage)
        .KeyOf(cmd::kCopy)
        .Add(u"Save Image As...", SaveSelectedImageAs)
        .Line()
        .Add(u"Deselect", ClearImageSelection)
        .Show(MainWindow(), {x, y});
    return true;
}

}  // namespace

bool OnImageMouse(const MouseInput& mouse) {
    const auto [x, y] = mouse.at;
    // While a tool is active, the mouse belongs to it, and the selected picture stays as it is.
    if (!IsInDocumentArea(x, y) || features::IsToolActive()) return false;
    if (mouse.action == MouseAction::RightClick) return ImageContextMenu(x, y);
    if (mouse.action != MouseAction::Press) return false;
    // The press goes on to the shell, for a link on the picture and for a drag over the text of a scanned page.
    if (!ImageSelectAt(x, y)) ClearImageSelection();
    return false;
}

bool ClearImageSelection() {
    // Empties the selection and tells whether there was one, so the window is repainted only when
    // something changes.
    if (!std::exchange(selectedImage, std::nullopt)) return false;
    InvalidateWindow();
    return true;
}

bool CopySelectedImage() {
    // False leaves the copying to others, as when text is selected.
    if (!selectedImage || HasTextSelection()) return false;
    if (const std::optional<PixelImage> image = SelectedImagePixels(u"Copy Image")) {
        const bool copied = CopyPixelsToClipboard(*image);
        ToolsLog("CopySelectedImage %dx%d ok=%d", image->width, image->height, copied);
    } else {
        ToolsLog("CopySelectedImage: no pixels");
    }
    // Also true when the pixels could not be read, since the command was meant for the picture and
    // the user has had an answer.
    return true;
}

void PaintSelectedImage(const Painter& painter) {
    constexpr double kVeil = 0.22, kCornerSide = 7;
    if (HasTextSelection()) selectedImage.reset();  // the press has become a drag
    const std::optional<PageView> view = selectedImage ? ViewOfPage(selectedImage->page) : std::nullopt;
    if (!view) return;
    const COLORREF colour = HandleColour();
    const Pen pen = PenOf(static_cast<int32_t>(colour), 1.5);
    const std::array<PdfPt, 4> corners = CornersOf(view->toView.Apply(selectedImage->box));
    const VectorPath frame = PolylinePath(corners, true);
    painter.Fill(frame, colour, kVeil);
    painter.Stroke(frame, pen);
    // Each square grows by 3.5 from its corner to a side of 7. They are painted after the frame,
    // so their white covers its lines.
    for (const PdfPt& corner : corners) {
        const VectorPath square = PolylinePath(CornersOf(Grown(NormalizedBox(corner, corner), kCornerSide / 2)), true);
        painter.Fill(square, RGB(255, 255, 255));
        painter.Stroke(square, pen);
    }
}

void ForgetPageImages() {
    pageImageCache->clear();
    // The selected placement was taken from the page as it was, so it goes together with the
    // cache.
    ClearImageSelection();
}

}  // namespace rireriredor::tools
