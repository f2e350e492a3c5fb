#include "app/tools/settings/tool_settings.h"

namespace rireriredor::tools {

void LoadToolSettings() {}

void SaveToolSettings() {}

std::vector<FsSignature> LoadFsSignatures() {
    return {};
}

void AddFsSignature(SignatureKind, const std::u16string&, const std::vector<PdfPt>&) {}

}  // namespace rireriredor::tools
