#pragma once

#include <memory>
#include <string>

namespace tavro {

// Texts and data that the flat API handed out: each holds until the same function is called again.
struct HandedOut {
    std::string message, lastMessage, pageContent, fileData, fileName, layerName, objectText, metadata, script;
    std::string fontBaseName, fontFamilyName, fontFullName, fontFilePath;
    std::u16string fileNameWide, importInfo, bookmarkTitle, areaText;
    std::shared_ptr<void> pageText;  // the runs of GetPageText
};

}  // namespace tavro
