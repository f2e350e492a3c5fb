#pragma once

#include <cstdlib>
#include <filesystem>
#include <string>
#include <string_view>

#include "platform/base/files.h"

// An empty "Fonts" folder under the one that an environment variable names, for as long as the object lives.
class FontsFolder {
  public:
    explicit FontsFolder(const char* variable) : variable_(variable) {
        std::filesystem::create_directory(root_.Path() + "/Fonts");
        setenv(variable_, root_.Path().c_str(), 1);
    }
    ~FontsFolder() { unsetenv(variable_); }

    // The path of the new file.
    std::string Add(const std::string& name, std::string_view data = "font") const {
        const std::string path = root_.Path() + "/Fonts/" + name;
        return base::WriteFileSafely(path, data) ? path : "not written";
    }

  private:
    const char* variable_;
    base::TemporaryFolder root_;
};
