#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/cos/object_parser.h"
#include "engine/cos/object_stream.h"
#include "engine/cos/parser_context.h"
#include "engine/cos/security.h"
#include "engine/cos/xref.h"

namespace tavro {

// Objects that were loaded. They stay as long as the cache, so that any thread can look them up without a lock.
class LoadedObjects {
  public:
    IPtr<IPdfObj> Find(int32_t objNum) const {
        const Slot* slot = slots_.Find(objNum);
        return slot ? IPtr<IPdfObj>(slot->load(std::memory_order_acquire)) : IPtr<IPdfObj>();
    }
    // Only one thread at a time may call this.
    void Keep(int32_t objNum, const IPtr<IPdfObj>& object) {
        owned_.push_back(object);
        slots_.Add(objNum)->store(object.get(), std::memory_order_release);
    }

  private:
    using Slot = std::atomic<IPdfObj*>;
    SparseArray<Slot> slots_;
    std::vector<IPtr<IPdfObj>> owned_;
};

// The part of a parser context that reads objects from their places in the file, decrypts and keeps them.
//
// The table that a file was opened with is never replaced: what has been read stays true, and threads read it without a
// lock. An object that is not where the table says is looked for by a scan of the whole file, which is made once.
class ObjectLoader : private StreamLengthSource {
  public:
    // Tells `owner` of repairs and of data that it could not give.
    ObjectLoader(PdfParserContext& owner, const IPtr<IPdfStream>& source, const std::string& password,
                 bool tryEmptyPassword);
    ~ObjectLoader() override;

    // Choose the table, before other threads know of the file: the one that the file has, or that of the scan. False
    // when there is none; then all stays as it was.
    bool UseDeclaredTable();
    bool UseRebuiltTable();

    const XrefTable& Table() const { return *xref_; }
    const std::vector<int32_t>& LikelyCatalogs() const { return scan_.catalogs; }
    const SecurityHandlerState* Security() const { return security_.get(); }  // null: the file is not encrypted
    bool NeedsPassword() const;
    // An object was not where the file's own table says.
    bool TableMisleads() const { return misleads_; }

    IPtr<IPdfObj> GetObject(int32_t objNum, bool inPassing = false);
    bool IsInMemory();
    bool ReadAllIntoMemory(int64_t limit);
    void GoOnWithCopy(const IPtr<IPdfStream>& copy);
    int64_t FileSize();
    uint64_t ReadFile(int64_t offset, void* target, uint64_t count);

  private:
    void Use(const XrefTable& table);
    void SetupSecurity();
    const XrefTable* TryRebuildXref();
    void IndexObjectStream(int32_t streamNum);

    IPtr<IPdfObj> LoadObject(int32_t objNum, bool inPassing = false);
    void Keep(int32_t objNum, const IPtr<IPdfObj>& object, int64_t budgetBefore);
    IPtr<IPdfObj> Read(const XrefTable& table, int32_t objNum);
    IPtr<IPdfObj> ReadObjectAt(int32_t objNum, int64_t offset);
    std::shared_ptr<ObjectStream> ReadObjectStream(const XrefTable& table, int32_t streamNum);
    int64_t IndirectLength(int32_t objNum) override;

    PdfParserContext& owner_;
    std::string password_;
    const bool tryEmptyPassword_;
    const ObjectResolver resolve_;

    // Set while the file is opened.
    std::unique_ptr<XrefTable> declared_;
    const XrefTable* xref_ = nullptr;
    std::unique_ptr<LoadedObjects> objectCache_;
    std::unique_ptr<SecurityHandlerState> security_;
    int32_t encryptObjNum_ = -1;
    bool settingUpSecurity_ = false;

    std::mutex lock_;  // for all that follows
    IPtr<IPdfStream> source_;
    std::vector<int32_t> loading_;
    std::unordered_map<int32_t, IPtr<IPdfObj>> pictures_;  // large ones, which do not stay
    uint64_t newPictureBytes_ = 0;
    std::unordered_map<int64_t, std::shared_ptr<ObjectStream>> objectStreams_;  // by their offsets
    int64_t objectStreamBytes_ = 0;
    bool objectStreamsOverflowed_ = false;
    uint64_t decodedBytesLeft_;  // streams that push each other out could be decoded again for every object
    bool rebuildTried_ = false;
    bool objectStreamsIndexed_ = false;
    bool misleads_ = false;
    XrefScan scan_;
};

}  // namespace tavro
