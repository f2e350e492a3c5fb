#include "app/tools/signatures/fill_sign.h"

#include "app/shell/dialogs/popup_menu.h"
#include "app/shell/package.h"
#include "app/tools/controller/controller.h"
#include "app/tools/settings/tool_settings.h"
#include "app/tools/stamps/custom_stamps.h"
#include "app/tools/stamps/stamp_tool.h"
#include "platform/base/text.h"

namespace rireriredor::tools {
namespace {

constexpr char16_t kImagePathSetting[] = u"FsSigImagePath";

void ShowAtPointer(const PopupMenu& menu) {
    menu.Show(MainWindow(), PointerInWindow());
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

// Tells the user when no signature is saved.
std::vector<FsSignature> SavedSignatures(const char16_t* caption) {
    std::vector<FsSignature> saved = LoadFsSignatures();
    if (saved.empty()) Warn(u"No saved signature yet. Draw, type or import one under Sign.", caption);
    return saved;
}

void SignatureFromImage() {
    const std::optional<std::u16string> path = ChooseOpenFile({.title = u"Signature image",
                                                               .types = {ImageFileType(), {u"All files", u"*.*"}},
                                                               .path = ReadSettingString(kImagePathSetting, {})});
    if (!path) return;
    WriteSettingString(kImagePathSetting, *path);
    AddFsSignature(SignatureKind::Image, *path, {});
    SelectImageStamp(*path, cmd::kFillSignImage);
}

void PlaceSavedSignatureMenu() {
    const std::vector<FsSignature> saved = SavedSignatures(u"Signature");
    if (saved.empty()) return;
    PopupMenu menu;
    int32_t count = 0;
    for (const FsSignature& signature : saved)
        menu.Add(FsSignatureLabel(signature), [index = count++] { PickSavedSignature(index, cmd::kFillSignSaved); });
    ShowAtPointer(menu);
}

void ManageSignatures() {
    std::vector<FsSignature> saved = SavedSignatures(u"Manage Signatures");
    if (saved.empty()) return;
    PopupMenu menu;
    for (auto signature = saved.begin(); signature != saved.end(); ++signature) {
        menu.Add(u"Delete: " + FsSignatureLabel(*signature), [&saved, signature] {
            saved.erase(signature);
            SaveFsSignatures(saved);
        });
    }
    ShowAtPointer(menu.Line().Add(u"Delete all saved signatures", [] { SaveFsSignatures({}); }));
}

// Unlike the commands, the rows of this menu do not put a tool away that is chosen already.
void FillSignMenu() {
    const auto tool = [](ToolKind kind, int32_t command) { return [=] { SelectTool(kind, command); }; };
    ShowAtPointer(PopupMenu()
                      .Add(u"Add Text", tool(ToolKind::FsText, cmd::kFillText))
                      .Add(u"Check Mark", tool(ToolKind::FsCheck, cmd::kFillCheck))
                      .Add(u"Cross", tool(ToolKind::FsCross, cmd::kFillCross))
                      .Add(u"Dot", tool(ToolKind::FsDot, cmd::kFillDot))
                      .Add(u"Line", tool(ToolKind::FsLine, cmd::kFillLine))
                      .Add(u"Rectangle", tool(ToolKind::FsRect, cmd::kFillRect))
                      .Add(u"Rounded Rectangle", tool(ToolKind::FsRoundRect, cmd::kFillRoundrect))
                      .Line()
                      .Add(u"Place Saved Signature...", PlaceSavedSignatureMenu)
                      .Add(u"Draw Signature", tool(ToolKind::FsSignDraw, cmd::kFillSignDraw))
                      .Add(u"Type Signature", tool(ToolKind::FsSignType, cmd::kFillSignType))
                      .Add(u"Signature from Image...", SignatureFromImage)
                      .Add(u"Manage Signatures...", ManageSignatures));
}

}  // namespace

std::vector<PackageCommand> FillSignCommands() {
    return {{cmd::kToolFillSign, FillSignMenu},
            {cmd::kFillSignImage, SignatureFromImage, HasDocument, ChosenBy(cmd::kFillSignImage)},
            {cmd::kFillSignSaved, PlaceSavedSignatureMenu, HasDocument, ChosenBy(cmd::kFillSignSaved)},
            {cmd::kFillSignManage, ManageSignatures}};
}

}  // namespace rireriredor::tools
