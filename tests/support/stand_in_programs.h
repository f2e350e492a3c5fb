#pragma once

#include <sys/stat.h>

#include <cstdlib>
#include <optional>
#include <string>

#include "platform/base/files.h"

// An environment variable for the length of a scope.
class ScopedVariable {
  public:
    ScopedVariable(const char* name, const std::string& value) : name_(name) {
        if (const char* old = getenv(name)) old_ = old;
        setenv(name, value.c_str(), 1);
    }
    ~ScopedVariable() { old_ ? setenv(name_, old_->c_str(), 1) : unsetenv(name_); }
    ScopedVariable(const ScopedVariable&) = delete;
    ScopedVariable& operator=(const ScopedVariable&) = delete;

  private:
    const char* name_;
    std::optional<std::string> old_;
};

// Shell scripts that stand before the real programs on PATH. In a script, $HERE is their folder.
class StandInPrograms {
  public:
    std::string Add(const std::string& name, const std::string& script) const {
        const std::string path = Path(name);
        base::WriteFileSafely(path, "#!/bin/sh\nHERE='" + folder_.Path() + "'\n" + script + "\n");
        chmod(path.c_str(), 0700);
        return path;
    }
    // Adds a program that leaves its arguments, one a line, in the file NAME.arguments, and then does `rest`.
    std::string AddRecorder(const std::string& name, const std::string& rest = "") const {
        return Add(name, "printf '%s\\n' \"$@\" > \"$HERE/new\"; mv \"$HERE/new\" \"$0.arguments\"\n" + rest);
    }
    std::string Path(const std::string& name) const { return base::JoinPath(folder_.Path(), name); }
    std::optional<std::string> Arguments(const std::string& name) const {
        return base::ReadWholeFile(Path(name + ".arguments"));
    }

  private:
    base::TemporaryFolder folder_;
    ScopedVariable path_{"PATH", folder_.Path() + ":" + getenv("PATH")};
};
