#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/cos/filters.h"
#include "engine/cos/object.h"
#include "engine/cos/stream.h"

namespace tavro {

class ObjectLoader;
class PageTree;
struct SecurityHandlerState;

// Why something that a file holds was not given to whoever asked for it. Unlike what damage has destroyed, it is still
// in the file, and a saved file must not go without it.
enum class MissedData {
    None,
    Locked,     // an encrypted attachment of a file that was opened without its password
    ReadError,  // of the disk
    OverLimit   // of what the parser spends on one file
};

// The reader of one opened PDF source. Loads objects on demand, decrypts and keeps them, and knows the page tree. Any
// number of threads may ask at once; what it returns is shared and must not be changed. An ObjectSource follows the
// references in it.
class PdfParserContext : public std::enable_shared_from_this<PdfParserContext> {
  public:
    // A damaged file or a wrong password does not throw: it gives a context without `hasTrailer`.
    PdfParserContext(const IPtr<IPdfStream>& source, const std::string& password, int securityFlag);
    ~PdfParserContext();
    PdfParserContext(const PdfParserContext&) = delete;
    PdfParserContext& operator=(const PdfParserContext&) = delete;

    bool hasTrailer = false;
    bool isEncrypted = false;
    std::atomic<bool> repairMode{false};  // the objects were found by a look through the whole file, at once or later
    // The file breaks off, or has lost the root of its pages: there may have been more of them.
    bool isCutOff = false;
    std::atomic<MissedData> missedData{MissedData::None};
    int32_t headerVersion = -1;  // see ReadPdfHeaderVersion

    IPtr<IPdfObj> GetObject(int32_t objNum);
    // Gets an object for whoever goes through many once: a small one that was not loaded before is not kept.
    IPtr<IPdfObj> GetObjectInPassing(int32_t objNum);
    // Whether the file lists the object, without reading it.
    bool HasObject(int32_t objNum) const;

    IPtr<IPdfDict> GetTrailer() const;
    IPtr<IPdfDict> GetCatalog();
    // One past the highest object number that the file has.
    int32_t ObjectNumberLimit() const;

    int32_t GetPageCount();
    // The page with the attributes that it inherits; null past the end and for a page that a damaged file has lost.
    // Pages count from 0.
    IPtr<IPdfDict> GetPageDict(int32_t index);
    std::vector<int32_t> GetPageObjNums();  // 0 for a page written directly into /Kids, or lost
    bool GetMediaBox(int32_t index, double& x0, double& y0, double& x1, double& y1);
    bool GetPageContents(int32_t index, std::string& out);  // as far as ObjectSource::JoinStreams gives them

    const SecurityHandlerState* Security() const;
    bool IsInMemory() const;  // else it reads from the file
    // Makes the context independent of its file; false when it is larger than the limit.
    bool ReadAllIntoMemory(int64_t limit);
    // Makes it independent by a copy of the file that someone else has read, so that loads did not have to wait for it.
    void GoOnWithCopy(const IPtr<IPdfStream>& copy);
    // The bytes of the file as it was opened, whatever has its name by now. Not for longer than the context.
    IPtr<IPdfStream> FileBytes();

  private:
    void Open();
    int32_t CountPagesAnew();
    bool HasAllPages();
    void FindPages();

    const std::unique_ptr<ObjectLoader> loader_;
    const std::unique_ptr<PageTree> pages_;
};

// 0 to 7 for "%PDF-1.0" to "%PDF-1.7", 8 for version 2; -1 without such a header in the first kilobyte.
int32_t ReadPdfHeaderVersion(const IPtr<IPdfStream>& stream);

}  // namespace tavro
