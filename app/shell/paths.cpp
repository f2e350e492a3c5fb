/*
 * Takes paths apart, joins them and compares them. They are UTF-16 here, and pass through UTF-8
 * for the base functions and the disk. FileExists, SameFile, SameName and AbsolutePath ask the
 * disk, so their answers hold for that moment.
 */
#include "app/shell/paths.h"

#include <algorithm>
#include <cerrno>
#include <filesystem>

#include "platform/base/disk_answer.h"
#include "platform/base/files.h"
#include "platform/base/text.h"
#include "platform/base/user_folders.h"

namespace rireriredor {
namespace {

constexpr char32_t kFirstByte = 0xDC80, kFirstPrivate = 0xF780, kCount = 0x80;

std::u16string Moved(std::u16string_view path, char32_t from, char32_t to) {
    std::u16string moved;
    for (size_t i = 0; i < path.size();) {
        const char32_t character = base::NextCodePoint(path, i);
        // 0xDC85 becomes 0xF785 on the way to the settings and is turned back on the way out.
        // 0xDD00 lies just behind the 128 characters and stays.
        const bool isMoved = character >= from && character < from + kCount;
        base::AppendCodePoint(moved, isMoved ? character - from + to : character);
    }
    return moved;
}

}  // namespace

std::u16string FileNameOfPath(const std::u16string& path) {
    const size_t separator = path.find_last_of(u"/\\");
    return separator == std::u16string::npos ? path : path.substr(separator + 1);
}

std::u16string FolderOf(const std::u16string& path) {
    return base::DecodePath(base::Directory(base::EncodeUtf8(path)));
}

std::u16string InFolder(const std::u16string& folder, const std::u16string& name) {
    return base::DecodePath(base::JoinPath(base::EncodeUtf8(folder), base::EncodeUtf8(name)));
}

std::string ExtensionOf(const std::u16string& path) {
    return base::Extension(base::EncodeUtf8(path));
}

std::u16string WithoutExtension(const std::u16string& path) {
    // In "/a.b/file" the name begins at 5 and the last dot is at 2, so it belongs to the folder
    // and the path stays whole. In ".profile" both are 0, and the name stays too.
    const size_t name = path.size() - FileNameOfPath(path).size(), dot = path.rfind(u'.');
    return dot == std::u16string::npos || dot <= name ? path : path.substr(0, dot);
}

bool FileExists(const std::u16string& path) {
    return base::AskDisk(base::EncodeUtf8(path)).IsFile();
}

bool SameFile(const std::u16string& a, const std::u16string& b) {
    return a == b || base::AskDisk(base::EncodeUtf8(a)).IsSameAs(base::AskDisk(base::EncodeUtf8(b)));
}

bool SameName(const std::u16string& a, const std::u16string& b) {
    // Equal paths and different files are settled here, so what follows deals with one file that
    // is written in two ways.
    if (a == b || !SameFile(a, b)) return a == b;
    const std::filesystem::path first = base::EncodeUtf8(a), second = base::EncodeUtf8(b);
    std::error_code unknown;
    // With a single hard link both paths must lead to the same name. From two links on, the
    // resolved paths have to tell.
    return std::filesystem::hard_link_count(first, unknown) < 2 ||
           std::filesystem::canonical(first, unknown) == std::filesystem::canonical(second, unknown);
}

std::u16string WithoutPdfExtension(const std::u16string& path) {
    constexpr size_t kLength = 4;
    const std::u16string name = FileNameOfPath(path);
    // A file called just ".pdf" has four characters and keeps them, since nothing would be left of
    // its name.
    const bool has = name.size() > kLength && base::Extension(base::EncodeUtf8(name)) == ".pdf";
    return path.substr(0, path.size() - (has ? kLength : 0));
}

std::u16string StemForCopies(const std::u16string& path) {
    constexpr size_t kLongestName = 255, kRoomForEnding = 40;  // bytes
    const std::u16string stem = WithoutPdfExtension(path);
    // Counting begins at the name, as the limit is for the name and not for its folders.
    size_t end = stem.size() - FileNameOfPath(stem).size();
    for (size_t next = end, bytes = 0; end < stem.size(); end = next) {
        base::NextCodePoint(stem, next);
        bytes += base::EncodeUtf8(stem.substr(end, next - end)).size();
        // The name may take 255 - 40 = 215 bytes, and is cut between whole characters. Of a letter
        // with two bytes 107 fit, which makes 214; the next would make 216.
        if (bytes > kLongestName - kRoomForEnding) break;
    }
    return stem.substr(0, end);
}

bool IsMadeByProgram(const std::u16string& path) {
    const auto isAbove = [file = base::EncodeUtf8(path)](const std::string& cache) {
        // The slash keeps neighbours out: with a cache in "/c/app", "/c/app2/x" is not in it.
        return file.starts_with(cache + "/");
    };
    return std::ranges::any_of(base::CacheFolders(), isAbove);
}

std::u16string AbsolutePath(const std::u16string& path) {
    std::error_code error;
    const std::filesystem::path absolute = std::filesystem::absolute(base::EncodeUtf8(path), error);
    if (error) return path;
    // Behind a symbolic link ".." leads elsewhere than the text says.
    const std::string plain = absolute.lexically_normal().string();
    // When normalising has changed nothing there is no second file to compare, and the made-up
    // answer ENOENT spares the disk the question.
    const base::DiskAnswer given = plain == absolute ? base::DiskAnswer{.error = ENOENT} : base::AskDisk(absolute);
    // For "/a/link/../f" the plain text is "/a/f". If the link leads to "/b/c", the file is
    // "/b/f", and the path keeps its "..".
    const bool isOther = given.IsFile() && !given.IsSameAs(base::AskDisk(plain));
    return base::DecodePath(isOther ? absolute.string() : plain);
}

std::u16string PathForSettings(std::u16string_view path) {
    return Moved(path, kFirstByte, kFirstPrivate);
}

std::u16string PathFromSettings(std::u16string_view path) {
    return Moved(path, kFirstPrivate, kFirstByte);
}

}  // namespace rireriredor
