#pragma once

#include <cstddef>
#include <map>
#include <optional>
#include <string>

#include "engine/authoring/conformance/file_claims.h"
#include "engine/authoring/new_file.h"
#include "engine/authoring/page_stamps.h"

namespace tavro {

// What a file gets for the standards that it claims to follow, and for what callers of the flat API have added to its
// document. A save makes one of these and lets it add its parts; whatever writes the rest of the file only honours the
// fields below.
class AuthoredParts {
  public:
    // Tests the claims, and stamps the chosen pages for as long as it lives. See ClaimsForFile for `fileId` and `path`.
    AuthoredParts(TTavroPdfDoc& doc, const PageChoice& choice, const std::string& fileId, const std::string& path);
    // Writes the parts that are objects of their own. Pages, annotations and the catalogue are to be written behind it.
    void AddTo(const NewFile& file);

    bool forbidsEncryption = false, forbidsTransparencyGroups = false, needsFontPrograms = false, showsTitle = false;
    std::optional<std::string> metadata;                        // the XMP packet
    const IPtr<IPdfDict> catalog = NewPdfDict();                // in place of what an opened file has there
    const IPtr<IPdfDict> info = NewPdfDict();                   // in place of the opened file's information
    const IPtr<IPdfDict> usualInfo = NewPdfDict();              // unless the document has such entries
    const IPtr<IPdfArray> layerConfigurations = NewPdfArray();  // behind those of an opened file
    std::map<size_t, IPtr<IPdfDict>> collectionItems;           // /CI by embedded file

  private:
    void SetInfo(const TTavroPdfDoc& doc);
    void SetOutputIntents(const NewFile& file);
    void SetTrimBoxes(const NewFile& file) const;

    const FileClaims claims_;
    const PageStamps stamps_;
};

}  // namespace tavro
