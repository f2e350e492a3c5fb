#include "app/tools/stamps/stamp_tool.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "app/annotwriters/geometry/plane.h"
#include "app/chrome/command_names.h"
#include "app/shell/documents/foreign_file.h"
#include "app/shell/documents/tabs/working_document.h"
#include "app/shell/package.h"
#include "app/shell/services/forms.h"
#include "app/shell/settings/lost_settings.h"
#include "app/shell/shown_names.h"
#include "app/shell/window/window_chrome.h"
#include "app/tools/controller/controller.h"
#include "app/tools/controller/trace.h"
#include "app/tools/editing/preview.h"
#include "app/tools/editing/shape_edits.h"
#include "app/tools/images/clipboard_image.h"
#include "app/tools/images/image_files.h"
#include "app/tools/settings/tool_settings.h"
#include "app/tools/stamps/stamp_gallery.h"
#include "platform/base/text.h"

namespace rireriredor::tools {
namespace {

// The picture of the stamp that is being dragged open.
PerDocument<std::unique_ptr<StampPicture>> preview;

void Arm(ToolKind kind, const StampSpec& stamp, int32_t index, int32_t command) {
    SelectTool(kind, command);
    Controller().stamp = stamp;
    Controller().stampIndex = index;
    preview->reset();
}

bool IsStandardStampChosen(int32_t index) {
    return Controller().toolKind == ToolKind::Stamp && Controller().stampIndex == index;
}

void ToggleStandardStamp(int32_t index) {
    if (IsStandardStampChosen(index)) return EndTool();
    SelectStandardStamp(index, cmd::kToolStamp);
}

void CreateCustomStamp(int32_t command) {
    const std::optional<CustomStamp> stamp = CreateCustomStampDialog(command == cmd::kToolCustomStampDynamic);
    if (!stamp) return;
    std::vector<CustomStamp> stamps = LoadCustomStamps();
    stamps.push_back(*stamp);
    SaveCustomStamps(stamps);
    WarnOfLostSettings();
    if (!HasDocument()) return;
    SelectCustomStamp(*stamp, command);
    forms::SayInPassing(u"Click on the page where the stamp is to be.");
}

void TakeFromGallery(const CustomStamp& stamp) {
    if (stamp.kind != CustomStamp::Image || CanReadKeptPicture(stamp.text, u"stamp", u"Custom Stamp"))
        SelectCustomStamp(stamp, cmd::kToolStampGallery);
}

// The press that closes the gallery goes to nobody else, so one on its own button does not open it again.
void ToggleGallery() {
    if (Gallery().IsOpen()) return Gallery().Close();
    std::vector<CustomStamp> stamps = LoadCustomStamps();
    std::stable_partition(stamps.begin(), stamps.end(), [](const CustomStamp& stamp) { return stamp.favorite; });
    Gallery().Show(chrome::PlaceUnderButton("stamp"), std::move(stamps), [](int32_t index, const CustomStamp* custom) {
        if (!HasDocument()) return;
        if (custom) return TakeFromGallery(*custom);
        SelectStandardStamp(index, cmd::kToolStampGallery);
    });
    InvalidateWindow();
}

// The stamp is a third as wide as the page, unless that would make it higher than nine tenths of the page.
StampSpec ClipboardStampSpec(const std::u16string& path, SIZE pixels, int32_t pageNumber) {
    const auto stamp = [&, usual = UsualScaleOn(pageNumber)](double width, double height) {
        StampSpec spec =
            ImageStampSpec(path, width / usual, height / usual);  // it grows with the page when it is placed
        spec.text = u"Clipboard image";
        return spec;
    };
    constexpr double kLeastWidth = 24, kLeastHeight = 8, kMostOfPage = 0.9;
    const PdfRect page = ActivePage(pageNumber).bounds;
    const double width = std::max(page.Width() / 3, kLeastWidth), highest = kMostOfPage * page.Height();
    const double height = std::max(width * pixels.cy / pixels.cx, kLeastHeight);
    return height <= highest ? stamp(width, height) : stamp(std::max(highest * pixels.cx / pixels.cy, 2.0), highest);
}

std::optional<StampSpec> StampOfClipboard(int32_t page) {
    const std::optional<std::u16string> path = ClipboardImageToFile();
    const std::optional<SIZE> pixels = path ? GetImageFileSize(*path) : std::nullopt;
    if (!pixels) return std::nullopt;
    const StampSpec stamp = ClipboardStampSpec(*path, *pixels, page);
    ToolsLog("StampOfClipboard %s %dx%d nat=%.1fx%.1f", base::EncodeUtf8(*path).c_str(), pixels->cx, pixels->cy,
             static_cast<double>(stamp.width), static_cast<double>(stamp.height));
    return stamp;
}

void ArmClipboardStamp() {
    const std::optional<StampSpec> stamp = StampOfClipboard(CurrentPage());
    if (!stamp)
        return Inform(u"The clipboard does not hold an image, or there is no room for a copy of it.",
                      u"Paste Clipboard Image as Stamp");
    Arm(ToolKind::CustomStamp, *stamp, -1, cmd::kToolStampClipboard);
}

// The box of a stamp at its own size, which hangs from a corner.
PdfRect BoxHangingFrom(PdfPt corner, int32_t page, const StampSpec& stamp) {
    const double scale = UsualScaleOn(page);
    return {corner.x, corner.y - scale * stamp.height, corner.x + scale * stamp.width, corner.y};
}

Created StampShape(ToolKind kind, int32_t page, const StampSpec& stamp, const PdfRect& box) {
    Created shape = NewShape(kind, page, CurrentToolStyle());
    shape.rects = {box};
    shape.style.rotation = ViewRotation();
    shape.stamp = stamp;
    shape.stamp.opacity = static_cast<float>(shape.style.opacity);
    shape.text = SecondLineNow(shape.stamp, CurrentToolStyle().author);
    return shape;
}

void ToggleClipboardStamp() {
    if (Controller().toolCommand == cmd::kToolStampClipboard) return EndTool();
    ArmClipboardStamp();
}

}  // namespace

std::vector<PackageCommand> StampCommands() {
    const auto create = [](int32_t command) -> PackageCommand {
        return {command, [command] { CreateCustomStamp(command); }, Always, ChosenBy(command)};
    };
    return {
        {cmd::kToolStamp, ToggleStandardStamp, HasDocument, ChosenBy(cmd::kToolStamp), IsStandardStampChosen},
        create(cmd::kToolCustomStampCreate),
        create(cmd::kToolCustomStampDynamic),
        {cmd::kToolCustomStampManage, ManageStamps, Always},
        {cmd::kToolCustomStampFavorites, SetFavoriteStamps, Always},
        {cmd::kToolCustomStampPalette, ToggleGallery},
        {cmd::kToolStampGallery, ToggleGallery, HasDocument,
         [] { return Gallery().IsOpen() || IsStampKind(Controller().toolKind); }},
        // The clipboard's owner is another program, which may hang: only who wants the picture asks it.
        {cmd::kToolStampClipboard, ToggleClipboardStamp, HasDocument, ChosenBy(cmd::kToolStampClipboard)},
    };
}

StampGallery& Gallery() {
    static StampGallery gallery;
    return gallery;
}

bool CloseStampGallery() {
    const bool wasOpen = Gallery().IsOpen();
    Gallery().Close();
    return wasOpen;
}

void SelectStandardStamp(int32_t index, int32_t command) {
    if (index >= 0 && index < StandardStampCount()) Arm(ToolKind::Stamp, StandardStampAt(index), index, command);
}

void SelectCustomStamp(const CustomStamp& stamp, int32_t command) {
    Arm(ToolKind::CustomStamp, CustomStampSpec(stamp), -1, command);
}

void SelectImageStamp(const std::u16string& path, int32_t command) {
    SelectCustomStamp({CustomStamp::Image, path}, command);
}

void PaintStampPreview(const Painter& painter, const tavro::Matrix& toView, const PdfRect& box) {
    static StampSpec shown;
    StampSpec stamp = Controller().stamp;
    stamp.opacity = static_cast<float>(CurrentToolStyle().opacity);
    if (!*preview || stamp != shown) {
        *preview = std::make_unique<StampPicture>(stamp, SecondLineNow(stamp, CurrentToolStyle().author), stamp.width,
                                                  stamp.height);
        shown = stamp;
    }
    if (!box.IsEmpty()) (*preview)->Draw(painter, box, toView);
}

void PlaceStamp(int32_t page, const PdfRect& box) {
    const Created shape = StampShape(Controller().toolKind, page, Controller().stamp, box);
    const bool isImage = shape.stamp.style == StampStyle::Image;
    const std::shared_ptr<StampPicture> picture = std::move(*preview);
    const std::optional<Created> made = CreateShape(isImage ? u"Image stamp" : u"Stamp", shape);
    if (made && isImage && picture && made->style.rotation == 0)
        PaintInsteadOf(made->Handle(), [=](const Painter& painter, const tavro::Matrix& toView) {
            picture->Draw(painter, box, toView);
        });
    EndOfUse();
}

PdfRect StampBoxAt(int32_t page, const StampSpec& stamp, PdfPt point) {
    const int32_t command = Controller().toolCommand;
    const bool isSignature = command == cmd::kFillSignImage || command == cmd::kFillSignSaved;
    const PdfPt corner{point.x, point.y + (isSignature ? UsualScaleOn(page) * stamp.height : 0)};
    return PushedInto(RotationAbout(point, ViewRotation()).Apply(BoxHangingFrom(corner, page, stamp)),
                      ActivePage(page).bounds);
}

std::optional<Created> PasteImageStamp(int32_t page, PdfPt centre) {
    const std::optional<StampSpec> stamp = StampOfClipboard(page);
    if (!stamp) return std::nullopt;
    const double scale = UsualScaleOn(page);
    const PdfPt corner{centre.x - scale * stamp->width / 2, centre.y + scale * stamp->height / 2};
    const PdfRect box = RotationAbout(centre, ViewRotation()).Apply(BoxHangingFrom(corner, page, *stamp));
    return CreateShape(u"Image stamp",
                       StampShape(ToolKind::CustomStamp, page, *stamp, PushedInto(box, ActivePage(page).bounds)));
}

}  // namespace rireriredor::tools
