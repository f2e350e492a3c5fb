#pragma once

#include <mutex>
#include <string>

#include "engine/api/handles.h"

namespace rireriredor::protect {

// A document of the package's own, for looking at a file on disk or copying it. It collects the engine's messages.
class EngineDocument {
  public:
    EngineDocument();
    ~EngineDocument();
    EngineDocument(const EngineDocument&) = delete;
    EngineDocument& operator=(const EngineDocument&) = delete;

    bool OpenSourceFile(const std::u16string& path, const std::string& password);
    // Opens the file and imports all that it holds.
    bool ImportSourceFile(const std::u16string& path, const std::string& password, std::u16string& error);
    // The text, and below it the messages since the last call.
    std::u16string ComposeEngineError(const std::u16string& text);

    const tavro::Handle handle;

  private:
    static int32_t CollectEngineMessage(void* self, int32_t code, const char* text, uint32_t flags);

    std::mutex lock_;
    std::string messages_;
};

}  // namespace rireriredor::protect
