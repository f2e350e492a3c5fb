#pragma once

#include <cstdint>
#include <stdexcept>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/cos/parser_context.h"

namespace tavro {

// How a DocImporter writes into the document that it copies to.
class IPdfImportSink {
  public:
    virtual ~IPdfImportSink() = default;
    virtual uint32_t AllocateObjectNumber() = 0;
    virtual void StoreObject(uint32_t objNum, const IPtr<IPdfObj>& object) = 0;
};

// A page's content cannot be decoded whole. It can be shown in part and saved as it stands, but not changed.
class ContentTooLarge : public std::runtime_error {
  public:
    ContentTooLarge() : std::runtime_error("The content of the page is too large to be changed") {}
};

// Copies object graphs out of one source, each object once. References to pages of the source become placeholders that
// the writer fills, so that a copied value never drags the page tree along. The data of large pictures stays in a
// source that is read from its disk, and the copies read it there.
class DocImporter {
  public:
    DocImporter(PdfParserContext& source, IPdfImportSink& sink);

    IPtr<IPdfObj> DeepCopyObject(const IPtr<IPdfObj>& object);
    uint32_t MapObjectNumber(uint32_t sourceObjNum);           // copies on first use
    uint32_t MappedObjectNumber(uint32_t sourceObjNum) const;  // 0 when it has not been copied
    // The caller provides the object itself: references to it lead to that number from now on.
    void SetMappedNumber(uint32_t sourceObjNum, uint32_t objNum) { numbers_[sourceObjNum] = objNum; }

    // The following three functions throw ContentTooLarge, before they have copied anything.
    std::string PageContentText(const IPtr<IPdfDict>& page);
    // A page as a Form XObject in the target; 0 when there is no such page.
    uint32_t PageToFormXObject(int32_t pageIndex, std::vector<double>& box);
    bool LoadPageContent(int32_t pageIndex, uint32_t& resourcesObjNum, std::string& content, std::vector<double>& box);

    bool HasLeftPictures() const { return hasLeftPictures_; }  // the copies need the source

    // Placeholder object number to source page index.
    const std::unordered_map<uint32_t, int32_t>& PagePlaceholders() const { return pagePlaceholders_; }

  private:
    struct Copying;
    IPtr<IPdfObj> CopyValue(const IPtr<IPdfObj>& value, std::vector<Copying>& open);
    uint32_t MapReference(uint32_t sourceObjNum, std::vector<Copying>& open);
    void Finish(std::vector<Copying>& open);
    void CopyData(const IPtr<IPdfStreamObj>& from, uint32_t sourceObjNum, IPdfStreamObj& to);
    int32_t SourcePage(uint32_t sourceObjNum);
    std::vector<double> MediaBox(const IPtr<IPdfDict>& page);
    uint32_t AddObject(const IPtr<IPdfObj>& object);

    PdfParserContext& source_;
    IPdfImportSink& sink_;
    std::unordered_map<uint32_t, uint32_t> numbers_;
    std::unordered_map<uint32_t, int32_t> pagePlaceholders_;
    std::unordered_map<uint32_t, int32_t> sourcePages_;  // object number to index; filled on first use
    bool hasLeftPictures_ = false;
};

}  // namespace tavro
