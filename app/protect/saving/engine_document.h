#pragma once

#include <string>

#include "engine/api/handles.h"

namespace rireriredor::protect {

// A document of the package's own, for looking at a file on disk.
class EngineDocument {
  public:
    EngineDocument();
    ~EngineDocument();
    EngineDocument(const EngineDocument&) = delete;
    EngineDocument& operator=(const EngineDocument&) = delete;

    bool OpenSourceFile(const std::u16string& path, const std::string& password);

    const tavro::Handle handle;
};

}  // namespace rireriredor::protect
