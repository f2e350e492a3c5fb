#pragma once

// The desktop's dialogs for files, folders and colours. All give nothing when the user gave up.

#include <optional>
#include <string>
#include <vector>

#include "platform/base/geometry.h"

struct WindowHandle;

namespace rireriredor {

// The innermost open dialog, or else the main window.
WindowHandle* DialogOwner();

struct FileType {
    std::u16string label, patterns;  // "Images", "*.png;*.jpg"
};
using FileTypes = std::vector<FileType>;
FileTypes PdfFileTypes();  // PDF documents, then all files

struct FileRequest {
    std::u16string title{};
    FileTypes types = PdfFileTypes();
    std::u16string path{};       // the file or folder that is offered
    std::u16string folder{};     // where it begins, when that is not the folder of `path`
    int* type = nullptr;         // the index in `types` that is offered; gets the one chosen
    bool asksToReplace = true;   // false for a file that is added to, and where the caller asks
    bool isForDocument = false;  // it is to be saved there itself, and may replace its own file
};

std::optional<std::u16string> ChooseOpenFile(const FileRequest& request);
std::vector<std::u16string> ChooseOpenFiles(const FileRequest& request);
// A name without an extension that the dialog knows gets that of the chosen type, and so does the offered name when
// another type was chosen; one that was typed chooses its type. It asks before a file is replaced,
// and refuses one that a tab shows.
std::optional<std::u16string> ChooseSaveFile(const FileRequest& request);
std::optional<std::u16string> ChooseFolder(const FileRequest& request);

// The types' first extension, for a path that has none of theirs. Dates and numbers have dots, too.
std::u16string WithExtension(const std::u16string& path, const FileTypes& types);

// Why a command may not write a file that the user has named, in a sentence: a tab shows it. Else empty.
std::u16string WhyNotReplaced(const std::u16string& path, bool isForDocument = false);
// Asks in place of a dialog of the desktop's: refuses what a tab shows, and asks before files are replaced.
bool MayReplaceFiles(const std::vector<std::u16string>& paths, const std::u16string& caption);

// Asks before a file is replaced that has a hard link as well: there it stays as it is. Where it can only be written
// over, it changes under all its names.
bool MayPartFromOtherNames(const std::u16string& path, const std::u16string& caption);

std::u16string FolderOfWork();  // that of the document, or else of the last one
// The folder in which what is made of the document is offered: beside it, unless it was made by the program itself or
// nothing can be written there.
std::u16string FolderForCopies();

enum class PathKind { Open, Save, Folder };
std::optional<std::u16string> ChoosePath(PathKind kind, const FileRequest& request);

// The user's own colours are kept for the run.
std::optional<COLORREF> ChooseColour(COLORREF offered);

}  // namespace rireriredor
