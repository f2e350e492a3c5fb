/*
 * Runs the desktop's dialogs for files, folders and colours, and checks a path for saving before
 * the caller gets it. Choose turns a FileRequest into the dialog's structure and the dialog's
 * buffer into a list of paths, of which the pickers for a single file take the first. A path to
 * save to then passes further checks: the disk must respond, the ending must suit the type, no
 * other tab may show the file, and the user must agree to part from a hard link. A refusal at one
 * of these steps looks to the caller like a cancelled dialog.
 */
#include "app/shell/dialogs/pickers.h"

#include <algorithm>
#include <memory>

#include "app/shell/dialogs/messages.h"
#include "app/shell/documents/foreign_file.h"
#include "app/shell/documents/tabs/active.h"
#include "app/shell/documents/tabs/tabs.h"
#include "app/shell/paths.h"
#include "app/shell/settings/remembered.h"
#include "app/shell/shown_names.h"
#include "platform/base/disk_answer.h"
#include "platform/base/files.h"
#include "platform/base/natural_order.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/ui/dialogs.h"
#include "platform/ui/program.h"

namespace rireriredor {
namespace {

constexpr size_t kAnswerRoom = size_t{1} << 20;  // characters: many thousand names

std::vector<std::u16string> Choose(BOOL (*show)(OPENFILENAMEW*), const FileRequest& request, DWORD flags) {
    // The first dialog begins beside the document, and later ones where the last one ended.
    static bool hasEnded = false;
    std::u16string filter, answer = request.path, folder = request.folder;
    // The folder of the work is suggested only while no dialog has been accepted in this run, and
    // only when the request names no folder and its path has no slash.
    if (!hasEnded && folder.empty() && answer.find(u'/') == answer.npos && HasDocument()) folder = FolderOfWork();
    // Label and patterns take turns, with a null after each. The null at the end of the string
    // itself is the second one in a row, which ends the list.
    for (const FileType& type : request.types) filter += type.label + u'\0' + type.patterns + u'\0';
    // The dialog reads the offered path from the front of the buffer into which it writes its
    // answer. The added room is all nulls, so the list read below has an end.
    answer.resize(answer.size() + kAnswerRoom);
    OPENFILENAMEW dialog;
    dialog.hwndOwner = DialogOwner();
    dialog.lpstrFilter = filter.c_str();
    // The dialog counts the types from 1 and the request from 0: index 1 goes in as 2 and comes
    // back as 1.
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

    // The buffer holds either one path, or a folder and then the names in it, with a null after
    // each and an empty name last. "/a", "x.pdf", "y.pdf" becomes /a/x.pdf and /a/y.pdf. After a
    // lone "/a/x.pdf" the next name is empty, the loop adds nothing, and the first text is itself
    // the path.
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

bool IsOfType(const std::string& extension, const FileType& type) {
    // The star and the semicolon make this a match of whole patterns: ".jp" is looked for as
    // "*.jp;", which "*.png;*.jpg;" does not contain. The pattern "*.*" matches no ordinary
    // extension, so "All files" does not count as knowing one.
    return !extension.empty() &&
           (base::EncodeUtf8(type.patterns) + ";").find("*" + extension + ";") != std::string::npos;
}

// An ending that was typed says more than the type that the dialog happened to show, and chooses another. Some desktops
// leave the offered one when another type is chosen: then this is false.
bool AgreesWithType(const std::u16string& path, const FileRequest& request) {
    const std::string extension = ExtensionOf(path);
    if (IsOfType(extension, request.types[static_cast<size_t>(*request.type)])) return true;
    // Say "a.png" was offered and the type changed to JPEG: if "a.png" comes back, its ending is
    // still the offered one, so the type wins and the caller changes the name. If "a.gif" comes
    // back, it was typed, and a type that lists *.gif becomes the chosen one. An ending that no
    // type lists is accepted and leaves the type alone.
    if (extension == ExtensionOf(request.path)) return false;
    const auto typed = std::ranges::find_if(request.types, [&](const auto& type) { return IsOfType(extension, type); });
    if (typed != request.types.end()) *request.type = static_cast<int>(typed - request.types.begin());
    return true;
}

}  // namespace

std::u16string FolderOfWork() {
    std::vector<std::u16string> files = ReadRecentFiles();
    if (HasDocument() && !IsMadeByProgram(ActivePath())) files = {ActivePath()};
    // The first of the recent files decides when no document is open or the open one was made by
    // the program; without recent files it is the documents folder.
    return files.empty() ? desktop::DocumentsFolder()
                         : base::DecodePath(base::Directory(base::EncodeUtf8(files.front())));
}

std::u16string FolderForCopies() {
    const std::u16string folder = FolderOfWork();
    // The flag is shared, and the name copied, because the question may outlast the wait for it: a
    // reference to a local variable could then dangle. The flag counts only if the answer came in
    // time; a disk that stays silent is treated like one that can't be written to.
    const auto isReadOnly = std::make_shared<bool>(false);
    const std::string name = base::EncodeUtf8(folder);
    const bool isAnswered = base::AskDisk(name, [isReadOnly, name] { *isReadOnly = base::IsReadOnly(name); });
    return isAnswered && !*isReadOnly ? folder : desktop::DocumentsFolder();
}

FileTypes PdfFileTypes() {
    return {{u"PDF documents", u"*.pdf"}, {u"All files", u"*.*"}};
}

std::optional<std::u16string> ChooseOpenFile(const FileRequest& request) {
    return First(Choose(GetOpenFileNameW, request, OFN_FILEMUSTEXIST));
}

std::vector<std::u16string> ChooseOpenFiles(const FileRequest& request) {
    std::vector<std::u16string> paths = Choose(GetOpenFileNameW, request, OFN_FILEMUSTEXIST | OFN_ALLOWMULTISELECT);
    base::OrderChosenFiles(paths);
    return paths;
}

std::optional<std::u16string> ChooseSaveFile(const FileRequest& request) {
    auto path = First(Choose(GetSaveFileNameW, request, request.asksToReplace ? OFN_OVERWRITEPROMPT : 0));
    const std::u16string caption = request.title.empty() ? u"Save As" : request.title;
    if (path && !WaitForDisk(*path)) return std::nullopt;
    if (path && request.type && !AgreesWithType(*path, request)) {
        // The dialog has not asked about the new name.
        *path = WithExtension(WithoutExtension(*path), {request.types[static_cast<size_t>(*request.type)]});
        // The changed name needs the whole row of questions. A name that the dialog returned
        // unchanged has had its overwrite prompt there, and needs just the checks for tabs and
        // hard links below.
        return !request.asksToReplace || MayReplaceFiles({*path}, caption) ? path : std::nullopt;
    }
    if (!path || !request.asksToReplace) return path;
    if (const std::u16string reason = WhyNotReplaced(*path, request.isForDocument); !reason.empty()) {
        Warn(reason, caption);
        return std::nullopt;
    }
    return MayPartFromOtherNames(*path, caption) ? path : std::nullopt;
}

std::u16string WithExtension(const std::u16string& path, const FileTypes& types) {
    const std::string extension = base::Extension(base::EncodeUtf8(path));
    std::string patterns;
    for (const FileType& type : types) patterns += base::EncodeUtf8(type.patterns) + ";";
    // From "*.png;*.jpg;" the text between the first star and the first semicolon is ".png". So
    // "plan" becomes "plan.png", "b.jpg" stays, and "v1.2" becomes "v1.2.png", as ".2" is in no
    // pattern. An empty path stays empty.
    if (path.empty() || (!extension.empty() && patterns.find("*" + extension + ";") != patterns.npos)) return path;
    return path + base::DecodeUtf8(patterns.substr(1, patterns.find(';') - 1));
}

std::u16string WhyNotReplaced(const std::u16string& path, bool isForDocument) {
    const base::DiskAnswer file = base::AskDisk(base::EncodeUtf8(path));
    for (const TabInfo& tab : Tabs()) {
        const bool isActive = tab.serial == TabSerial();
        // Equal paths are enough. Otherwise the files themselves are compared, which can find one
        // file under two names; when the disk gives an error for `path`, as for a file that is not
        // there yet, only the spelling counts.
        const bool isSame =
            tab.path == path || (!file.error && file.IsSameAs(base::AskDisk(base::EncodeUtf8(tab.path))));
        // The active tab is passed over only when the document itself is being saved. A copy
        // written over it is refused like a file in any other tab.
        if ((isActive && isForDocument) || !isSame) continue;
        return isActive ? u"Choose a different file: the copy cannot replace the open document."
                        : ShownName(path) + u" is open in another tab. Close it first.";
    }
    return {};
}

bool MayReplaceFiles(const std::vector<std::u16string>& paths, const std::u16string& caption) {
    std::vector<std::u16string> replaced;
    for (const std::u16string& path : paths) {
        // All refusals come before the one question, so nobody agrees to replace some files and
        // then learns that another of them stops the command.
        if (!WaitForDisk(path)) return false;
        if (const std::u16string reason = WhyNotReplaced(path); !reason.empty()) {
            Warn(reason, caption);
            return false;
        }
        if (FileExists(path)) replaced.push_back(path);
    }
    if (replaced.empty()) return true;
    const std::u16string first = ShownName(replaced[0]);
    // The first file is named and the others are counted: three existing files give "a.pdf and 2
    // more of the files already exist". The questions about hard links follow only after a Yes,
    // and the first No ends them.
    return Ask(replaced.size() == 1 ? first + u" already exists.\nDo you want to replace it?"
                                    : first + u" and " + base::IntToWide(std::ssize(replaced) - 1) +
                                          u" more of the files already exist.\nDo you want to replace them?",
               caption, Tone::Warning, Enter::Declines) &&
           std::ranges::all_of(replaced,
                               [&](const std::u16string& path) { return MayPartFromOtherNames(path, caption); });
}

bool MayPartFromOtherNames(const std::u16string& path, const std::u16string& caption) {
    const std::string name = base::EncodeUtf8(path);
    const base::DiskAnswer answer = base::AskDisk(name);
    // st_nlink counts the names of the file, so below 2 there is no other name to part from. A
    // file that the disk reports an error for passes unasked as well.
    if (answer.error || answer.status.st_nlink < 2 || !base::MayBeReplaced(name)) return true;
    return Confirm(u"The file " + ShownName(path) +
                       u" has another name on its disk (a hard link). Under that name it will stay as it is "
                       u"now.\n\nContinue and save?",
                   caption, Tone::Information);
}

std::optional<std::u16string> ChooseFolder(const FileRequest& request) {
    return First(Choose(GetFolderNameW, request, 0));
}

std::optional<std::u16string> ChoosePath(PathKind kind, const FileRequest& request) {
    if (kind == PathKind::Folder) return ChooseFolder(request);
    return kind == PathKind::Save ? ChooseSaveFile(request) : ChooseOpenFile(request);
}

std::optional<COLORREF> ChooseColour(COLORREF offered) {
    // ChooseColorW reads and writes sixteen colours through the pointer to this vector, so it must
    // not be shorter.
    static std::vector<COLORREF> own(16, RGB(255, 255, 255));
    CHOOSECOLORW dialog;
    dialog.hwndOwner = DialogOwner();
    dialog.rgbResult = offered;
    dialog.lpCustColors = own.data();
    dialog.Flags = CC_RGBINIT | CC_FULLOPEN;
    return ChooseColorW(&dialog) ? std::optional(dialog.rgbResult) : std::nullopt;
}

}  // namespace rireriredor
