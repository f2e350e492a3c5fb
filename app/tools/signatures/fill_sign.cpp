#include "app/tools/signatures/fill_sign.h"

#include "app/chrome/commands.h"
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
    addTool(cmd::kFillSignDraw, ToolKind::FsSignDraw);
    addTool(cmd::kFillSignType, ToolKind::FsSignType);
    add(cmd::kFillSignImage, SignatureFromImage);
    add(cmd::kFillSignManage, ManageSignatures);
    ShowAtPointer(menu);
}

}  // namespace

std::vector<PackageCommand> FillSignCommands() {
    return {{cmd::kToolFillSign, FillSignMenu},
            {cmd::kFillSignImage, SignatureFromImage, HasDocument, ChosenBy(cmd::kFillSignImage)},
            {cmd::kFillSignSaved, PlaceSavedSignatureMenu, HasDocument, ChosenBy(cmd::kFillSignSaved)},
            {cmd::kFillSignManage, ManageSignatures}};
}

}  // namespace rireriredor::tools
