#include "app/shell/paths.h"

#include <filesystem>

#include "platform/base/files.h"
#include "platform/base/text.h"

namespace rireriredor {

std::u16string FileNameOfPath(const std::u16string& path) {
    const size_t separator = path.find_last_of(u"/\\");
    return separator == std::u16string::npos ? path : path.substr(separator + 1);
}

bool SameFile(const std::u16string& a, const std::u16string& b) {
    return a == b || base::SamePath(base::EncodeUtf8(a), base::EncodeUtf8(b));
}

std::u16string AbsolutePath(const std::u16string& path) {
    std::error_code error;
    const std::filesystem::path absolute = std::filesystem::absolute(base::EncodeUtf8(path), error);
    if (error) return path;
    // Behind a symbolic link ".." leads elsewhere than the text says.
    const std::string plain = absolute.lexically_normal().string();
    const bool isOther = base::FileExists(absolute.string()) && !base::SamePath(plain, absolute.string());
    return base::DecodePath(isOther ? absolute.string() : plain);
}

}  // namespace rireriredor
