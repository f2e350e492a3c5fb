#include "app/pages/watermark/watermark_commands.h"

#include <algorithm>

#include "app/pages/common/page_edits.h"
#include "app/pages/watermark/watermark.h"
#include "app/shell/dialogs/pickers.h"
#include "app/shell/package.h"
#include "app/shell/settings/settings.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::pages {
namespace {

constexpr int32_t kColours[] = {0x0000FF, 0x808080, 0xFF0000, 0x000000, 0x00A000};
constexpr int kImageKind = 1;

// A field that holds what was typed into it the last time.
struct RememberedField {
    const char16_t* name;
    std::u16string text;

    RememberedField(const char16_t* setting, const char16_t* otherwise)
        : name(setting), text(ReadSettingString(setting, otherwise)) {}
};

struct WatermarkFields {
    int kind = ParseFieldInt(ReadSettingString(u"wmKind", u"0"), 0) == kImageKind;
    int colour = std::clamp<int>(ParseFieldInt(ReadSettingString(u"wmColor", u"0"), 0), 0, std::ssize(kColours) - 1);
    RememberedField text{u"wmText", u"CONFIDENTIAL"}, size{u"wmSize", u"60"}, opacity{u"wmOpacity", u"30"},
        angle{u"wmAngle", u"45"}, scale{u"wmScale", u"50"};
    std::u16string imagePath = ReadSettingPath(u"wmImage"), range;
    PageList pages;

    void Remember() const {
        WriteSettingString(u"wmKind", base::IntToWide(kind));
        WriteSettingString(u"wmColor", base::IntToWide(colour));
        WriteSettingPath(u"wmImage", imagePath);
        for (const RememberedField* field : {&text, &size, &opacity, &angle, &scale}) {
            WriteSettingString(field->name, field->text);
        }
    }
};

bool RunWatermarkDialog(const std::u16string& caption, const std::u16string& accept, WatermarkFields& fields) {
    const FileTypes images{{u"Images", u"*.png;*.jpg;*.jpeg;*.bmp;*.tif;*.tiff;*.gif"}, PdfFileTypes().back()};
    Dialog dialog(caption);
    dialog.Choice(u"Type", {u"Text", u"Image"}, fields.kind);
    const auto isImage = [&] { return fields.kind == kImageKind; };
    const auto isText = [&] { return !isImage(); };
    dialog.Text(u"Text", fields.text.text).EnabledIf(isText);
    dialog.Text(u"Image file", fields.imagePath).EnabledIf(isImage);
    const auto browse = [&] {
        const auto path = ChooseOpenFile({.title = u"Image file", .types = images, .path = fields.imagePath});
        if (!path) return;
        fields.imagePath = *path;
        fields.kind = kImageKind;
    };
    dialog.Button(u"Browse...", browse).Beside();
    dialog.Text(u"Font size (pt)", fields.size.text).EnabledIf(isText);
    dialog.Choice(u"Colour", {u"Red", u"Gray", u"Blue", u"Black", u"Green"}, fields.colour).EnabledIf(isText);
    dialog.Text(u"Opacity (%)", fields.opacity.text);
    dialog.Text(u"Rotation (degrees)", fields.angle.text);
    dialog.Text(u"Image width (% of page)", fields.scale.text).EnabledIf(isImage);
    dialog.Text(u"Pages (blank = all " + base::IntToWide(PageCount()) + u")", fields.range);
    dialog.Buttons(accept);
    dialog.check = [&] {
        if (isImage() && !FileExists(fields.imagePath)) {
            return dialog.Refuse(u"Choose an image file.");
        }
        if (isText() && fields.text.text.empty()) return dialog.Refuse(u"Enter the watermark text.");
        return ReadPageRange(dialog, fields.range, PageCount(), fields.pages);
    };
    return dialog.Run();
}

std::optional<WatermarkSettings> AskWatermarkSettings(const std::u16string& caption, const std::u16string& accept) {
    WatermarkFields fields;
    if (!RunWatermarkDialog(caption, accept, fields)) return {};
    const bool isImage = fields.kind == kImageKind;
    fields.Remember();
    return WatermarkSettings{.text = isImage ? u"" : fields.text.text,
                             .imagePath = isImage ? fields.imagePath : u"",
                             .fontSize = std::clamp(ParseFieldDouble(fields.size.text, 60), 4.0, 500.0),
                             .colour = kColours[std::max(fields.colour, 0)],
                             .opacity = std::clamp(ParseFieldDouble(fields.opacity.text, 30), 0.0, 100.0) / 100,
                             .angle = ParseFieldDouble(fields.angle.text, 45),
                             .scale = std::clamp(ParseFieldDouble(fields.scale.text, 50), 1.0, 100.0) / 100,
                             .pages = fields.pages};
}

// When `change` gives false, whatever it has done is taken back.
bool ChangeWithUndo(const std::u16string& label, const PageList& pages, const std::function<bool()>& change) {
    const WaitCursor wait;
    EditScope scope(label, pages[0]);
    for (const int32_t page : pages) scope.AddPage(page);
    const KeptContent before(pages);
    if (!change()) {
        before.PutBack();
        scope.Cancel();
        return false;
    }
    before.PushUndo(label);
    return true;
}

void AddWatermarkWithUndo(const std::u16string& caption, const std::u16string& accept, bool isUpdate) {
    const std::optional<WatermarkSettings> settings = AskWatermarkSettings(caption, accept);
    if (!settings || !PrepareForPageEdit(caption)) return;
    std::u16string error;
    const bool isAdded = ChangeWithUndo(caption, isUpdate ? AllPages(ActiveDocument()) : settings->pages, [&] {
        if (isUpdate) RemoveAddedWatermarks(ActiveDocument());
        return ApplyWatermark(ActiveDocument(), *settings, error) > 0;
    });
    if (!isAdded) Warn(u"The watermark could not be added.\n" + error, caption);
}

}  // namespace

void AddWatermarkCommand() {
    AddWatermarkWithUndo(u"Add Watermark", u"Add", false);
}

void UpdateWatermarkCommand() {
    AddWatermarkWithUndo(u"Update Watermark", u"Update", true);
}

void RemoveWatermarksCommand() {
    const std::u16string caption = u"Remove Watermarks";
    if (!Ask(u"Remove every watermark from this document?", caption) || !PrepareForPageEdit(caption)) return;
    if (ChangeWithUndo(u"Remove watermarks", AllPages(ActiveDocument()),
                       [] { return RemoveAddedWatermarks(ActiveDocument()) > 0; })) {
        return;
    }
    Inform(
        u"No watermark added in this session was found.\n\n(A watermark that was already in the file when it was "
        u"opened is part of its pages and cannot be removed here.)",
        caption);
}

}  // namespace rireriredor::pages
