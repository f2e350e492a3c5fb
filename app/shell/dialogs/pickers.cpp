#include "app/shell/dialogs/pickers.h"

#include <algorithm>
#include <filesystem>

#include "app/shell/dialogs/messages.h"
#include "app/shell/documents/tabs/active.h"
#include "app/shell/paths.h"
#include "platform/base/text.h"
#include "platform/ui/dialogs.h"

namespace rireriredor {
namespace {

constexpr size_t kAnswerRoom = size_t{1} << 20;  // characters: many thousand names

std::vector<std::u16string> Ask(BOOL (*show)(OPENFILENAMEW*), const FileRequest& request, DWORD flags) {
    // The first dialog begins beside the document, and later ones where the last one ended.
    static bool hasEnded = false;
    std::u16string filter, answer = request.path, folder = request.folder;
    if (!hasEnded && folder.empty() && answer.find(u'/') == answer.npos && HasDocument()) {
        folder = FolderOf(ActivePath());
    }
    for (const FileType& type : request.types) filter += type.label + u'\0' + type.patterns + u'\0';
    answer.resize(answer.size() + kAnswerRoom);
    OPENFILENAMEW dialog;
    dialog.hwndOwner = DialogOwner();
    dialog.lpstrFilter = filter.c_str();
    dialog.nFilterIndex = request.type ? static_cast<DWORD>(*request.type + 1) : 1;
    dialog.lpstrFile = answer.data();
    dialog.nMaxFile = static_cast<DWORD>(answer.size());
    dialog.lpstrInitialDir = folder.c_str();
    if (!request.title.empty()) dialog.lpstrTitle = request.title.c_str();
    dialog.lpstrDefExt = u"";
    dialog.Flags = flags;
    if (!show(&dialog)) return {};
    hasEnded = true;
    if (request.type) *request.type = static_cast<int>(dialog.nFilterIndex) - 1;

    const std::u16string first = answer.c_str();
    std::vector<std::u16string> paths;
    for (const char16_t* name = &answer[first.size() + 1]; *name; name += std::u16string_view(name).size() + 1) {
        paths.push_back(first + (first.ends_with(u'/') ? u"" : u"/") + name);
    }
    if (paths.empty()) paths.push_back(first);
    return paths;
}

std::optional<std::u16string> First(const std::vector<std::u16string>& paths) {
    return paths.empty() ? std::nullopt : std::optional(paths.front());
}

}  // namespace

FileTypes PdfFileTypes() {
    return {{u"PDF documents", u"*.pdf"}, {u"All files", u"*.*"}};
}

std::optional<std::u16string> ChooseOpenFile(const FileRequest& request) {
    return First(Ask(GetOpenFileNameW, request, OFN_FILEMUSTEXIST));
}

std::vector<std::u16string> ChooseOpenFiles(const FileRequest& request) {
    return Ask(GetOpenFileNameW, request, OFN_FILEMUSTEXIST | OFN_ALLOWMULTISELECT);
}

std::optional<std::u16string> ChooseSaveFile(const FileRequest& request) {
    const auto path = First(Ask(GetSaveFileNameW, request, request.asksToReplace ? OFN_OVERWRITEPROMPT : 0));
    const std::u16string caption = request.title.empty() ? u"Save As" : request.title;
    return path && request.asksToReplace && !MayPartFromOtherNames(*path, caption) ? std::nullopt : path;
}

bool MayPartFromOtherNames(const std::u16string& path, const std::u16string& caption) {
    std::error_code isNew;
    const uintmax_t names = std::filesystem::hard_link_count(base::EncodeUtf8(path), isNew);
    if (isNew || names < 2) return true;
    return Confirm(u"The file " + FileNameOfPath(path) +
                       u" has another name on its disk (a hard link). Under that name it will stay as it is "
                       u"now.\n\nContinue and save?",
                   caption, Tone::Information);
}

std::optional<std::u16string> ChooseFolder(const FileRequest& request) {
    return First(Ask(GetFolderNameW, request, 0));
}

std::optional<std::u16string> ChoosePath(PathKind kind, const FileRequest& request) {
    if (kind == PathKind::Folder) return ChooseFolder(request);
    return kind == PathKind::Save ? ChooseSaveFile(request) : ChooseOpenFile(request);
}

std::optional<COLORREF> ChooseColour(COLORREF offered) {
    static std::vector<COLORREF> own(16, RGB(255, 255, 255));
    CHOOSECOLORW dialog;
    dialog.hwndOwner = DialogOwner();
    dialog.rgbResult = offered;
    dialog.lpCustColors = own.data();
    dialog.Flags = CC_RGBINIT | CC_FULLOPEN;
    return ChooseColorW(&dialog) ? std::optional(dialog.rgbResult) : std::nullopt;
}

}  // namespace rireriredor
