#include "app/tools/signatures/fill_sign.h"

#include "app/annotwriters/geometry/plane.h"
#include "app/annotwriters/painting/figures.h"
#include "app/annotwriters/stamps/stamp_picture.h"
#include "app/chrome/commands.h"
#include "app/chrome/painter.h"
#include "app/chrome/theme.h"
#include "app/shell/dialogs/popup_menu.h"
#include "app/shell/documents/foreign_file.h"
#include "app/shell/documents/pictures.h"
#include "app/shell/package.h"
#include "app/shell/services/forms.h"
#include "app/shell/settings/settings.h"
#include "app/shell/shown_names.h"
#include "app/shell/window/window_chrome.h"
#include "app/tools/controller/controller.h"
#include "app/tools/images/image_files.h"
#include "app/tools/settings/tool_settings.h"
#include "app/tools/signatures/drawn_signature.h"
#include "app/tools/stamps/custom_stamps.h"
#include "app/tools/stamps/stamp_tool.h"
#include "platform/base/text.h"

namespace rireriredor::tools {
namespace {

constexpr char16_t kImagePathSetting[] = u"FsSigImagePath";
constexpr SIZE kFace{130, 22};  // a row of a menu is no higher
constexpr int kPrefixWidth = 60;

void ShowUnderButton(const PopupMenu& menu) {
    menu.Show(MainWindow(), chrome::PlaceUnderButton("fill-sign"));
}

// The label stands in a menu, where "&" would mark an access key and a tabulator a shortcut.
std::u16string FsSignatureLabel(const FsSignature& signature) {
    if (signature.kind == SignatureKind::Drawn)
        return base::DecodeUtf8("Drawn signature (" + std::to_string(signature.points.size()) + " points)");
    const bool isTyped = signature.kind == SignatureKind::Typed;
    std::u16string label = isTyped ? u"Typed: " : u"Image: ";
    for (const char16_t unit : isTyped ? signature.text : FileNameOfPath(signature.text))
        label.append(unit == u'&' ? 2 : 1, unit < u' ' ? u' ' : unit);
    return label;
}

void PaintSignature(const Painter& painter, const FsSignature& signature, double left) {
    constexpr double kMargin = 2;
    const PdfRect drawn = BoundsOf(signature.points);
    const double scale = std::min((kFace.cx - 2 * kMargin) / std::max(drawn.Width(), 1.0),
                                  (kFace.cy - 2 * kMargin) / std::max(drawn.Height(), 1.0));
    const tavro::Matrix toFace{scale, 0, 0, -scale, left + kMargin - scale * drawn.x0, kMargin + scale * drawn.y1};
    Created ink;
    ink.points = signature.points;
    ink.strokeSizes = signature.strokeSizes;
    for (const std::span<const PdfPt> stroke : ink.Strokes())
        painter.Stroke(PolylinePath(stroke, false, toFace), RoundPenOf(0, 1, 1));
}

// A drawn signature shows its picture, and an imported one the image.
void AddRow(PopupMenu& menu, const FsSignature& signature, const std::u16string& prefix, std::function<void()> run) {
    menu.Add(prefix + FsSignatureLabel(signature), std::move(run));
    constexpr int64_t kMostPixels = 4'000'000;  // a larger picture would hold the menu back
    const std::optional<SIZE> size =
        signature.kind == SignatureKind::Image ? GetImageFileSize(signature.text) : std::nullopt;
    const bool isImage = size && int64_t{size->cx} * size->cy <= kMostPixels;
    if (signature.kind != SignatureKind::Drawn && !isImage) return;
    const int left = prefix.empty() ? 0 : kPrefixWidth;
    menu.Face({left + kFace.cx, kFace.cy}, [=](const Painter& painter) {
        painter.Text(prefix, {4, 0, left, kFace.cy}, ChromeFont(12, painter.Dpi()), RGB(0, 0, 0));
        if (!isImage) return PaintSignature(painter, signature, left);
        const StampSpec spec = CustomStampSpec({CustomStamp::Image, signature.text});
        StampPicture(spec, {}, kFace.cx, kFace.cy).Draw(painter, RECT{left, 0, left + kFace.cx, kFace.cy});
    });
}

// Tells the user when no signature is saved.
std::vector<FsSignature> SavedSignatures(const char16_t* caption) {
    KeepSignatures();
    std::vector<FsSignature> saved = LoadFsSignatures();
    if (saved.empty()) Warn(u"No saved signature yet. Draw, type or import one under Sign.", caption);
    return saved;
}

void SignatureFromImage() {
    const std::optional<std::u16string> path = ChooseOpenFile({.title = u"Signature image",
                                                               .types = {ImageFileType(), {u"All files", u"*.*"}},
                                                               .path = ReadSettingPath(kImagePathSetting)});
    if (!path) return;
    std::u16string problem;
    if (!CanReadForeignFile(*path, problem)) {
        if (!problem.empty())
            Warn(u"The picture could not be read:\n" + ShownPath(*path) + u"\n\n" + problem, u"Signature");
        return;
    }
    if (!CanShowPicture(*path))
        return Warn(u"This file is no picture that can be put on a page:\n" + ShownPath(*path), u"Signature");
    WriteSettingPath(kImagePathSetting, *path);
    AddFsSignature(SignatureKind::Image, *path, {});
    SelectImageStamp(*path, cmd::kFillSignImage);
}

void PlaceSavedSignatureMenu() {
    std::vector<FsSignature> saved = SavedSignatures(u"Signature");
    if (saved.empty()) return;
    const auto pick = [&saved](size_t index) {
        const FsSignature signature = saved[index];
        if (signature.kind != SignatureKind::Image || CanReadKeptPicture(signature.text, u"signature", u"Signature"))
            PickSavedSignature(static_cast<int32_t>(index), cmd::kFillSignSaved);
    };
    PopupMenu menu;
    for (size_t index = 0; index < saved.size(); ++index) AddRow(menu, saved[index], {}, [=] { pick(index); });
    ShowUnderButton(menu);
}

void ManageSignatures() {
    std::vector<FsSignature> saved = SavedSignatures(u"Manage Signatures");
    if (saved.empty()) return;
    PopupMenu menu;
    for (auto signature = saved.begin(); signature != saved.end(); ++signature) {
        AddRow(menu, *signature, u"Delete: ", [&saved, signature] {
            saved.erase(signature);
            SaveFsSignatures(saved);
        });
    }
    ShowUnderButton(menu.Line().Add(u"Delete all saved signatures", [] { SaveFsSignatures({}); }));
}

// Unlike the commands, the rows of this menu do not put a tool away that is chosen already.
void FillSignMenu() {
    PopupMenu menu;
    const auto add = [&](int32_t command, std::function<void()> run) { menu.Add(CommandLabel(command), run); };
    const auto addTool = [&](int32_t command, ToolKind kind) { add(command, [=] { SelectTool(kind, command); }); };
    addTool(cmd::kFillText, ToolKind::FsText);
    addTool(cmd::kFillCheck, ToolKind::FsCheck);
    addTool(cmd::kFillCross, ToolKind::FsCross);
    addTool(cmd::kFillDot, ToolKind::FsDot);
    addTool(cmd::kFillLine, ToolKind::FsLine);
    addTool(cmd::kFillRect, ToolKind::FsRect);
    addTool(cmd::kFillRoundrect, ToolKind::FsRoundRect);
    menu.Line();
    add(cmd::kFillSignSaved, PlaceSavedSignatureMenu);
    add(cmd::kFillSignDraw, [] {
        SelectTool(ToolKind::FsSignDraw, cmd::kFillSignDraw);
        forms::SayInPassing(u"Draw the signature on the page. Esc puts the pen away.");
    });
    addTool(cmd::kFillSignType, ToolKind::FsSignType);
    add(cmd::kFillSignImage, SignatureFromImage);
    add(cmd::kFillSignManage, ManageSignatures);
    ShowUnderButton(menu);
}

}  // namespace

std::vector<PackageCommand> FillSignCommands() {
    return {{cmd::kToolFillSign, FillSignMenu},
            {cmd::kFillSignImage, SignatureFromImage, HasDocument, ChosenBy(cmd::kFillSignImage)},
            {cmd::kFillSignSaved, PlaceSavedSignatureMenu, HasDocument, ChosenBy(cmd::kFillSignSaved)},
            {cmd::kFillSignManage, ManageSignatures}};
}

}  // namespace rireriredor::tools
