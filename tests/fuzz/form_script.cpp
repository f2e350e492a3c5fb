// Runs any bytes as the script of a field.

#include "engine/annots/scripts/form_scripts.h"

using namespace tavro;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
    TTavroPdfDoc doc;
    FormScriptsOf(doc).timeLimit = std::chrono::milliseconds(300);
    RunJavaScript(doc, "event.value = '1,5'; event.willCommit = true;" + std::string(bytes, bytes + size),
                  R"({"a.1":"2","a.2":"3/4/21","b":"Off"})");
    return 0;
}
