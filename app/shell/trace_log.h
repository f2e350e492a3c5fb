#pragma once

#include <cstdio>

namespace rireriredor {

// Lines for the file that an environment variable names, if it does. The file stays open until the program ends.
class TraceLog {
  public:
    explicit TraceLog(const char* variable);
    [[gnu::format(printf, 2, 3)]] void operator()(const char* format, ...) const;

  private:
    FILE* file_ = nullptr;
};

}  // namespace rireriredor
