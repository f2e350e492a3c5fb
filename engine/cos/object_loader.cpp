#include "engine/cos/object_loader.h"

#include <algorithm>
#include <utility>

#include "platform/base/ciphers.h"

namespace tavro {
namespace {

// Loading one object can need others: an indirect /Length, an object stream. Real files need two or three.
constexpr size_t kMaxNestedLoads = 16;

constexpr int64_t kKeptObjectStreamBytes = int64_t{64} << 20;
constexpr int64_t kSmallObject = 16 << 10;
constexpr uint64_t kLargePicture = 16 << 10, kKeptPictureBytes = 4 << 20;

// Notes which object is being loaded, so that none asks for itself.
class LoadingGuard {
  public:
    LoadingGuard(std::vector<int32_t>& loading, int32_t objNum) : loading_(loading) { loading.push_back(objNum); }
    LoadingGuard(const LoadingGuard&) = delete;
    LoadingGuard& operator=(const LoadingGuard&) = delete;
    ~LoadingGuard() { loading_.pop_back(); }

  private:
    std::vector<int32_t>& loading_;
};

}  // namespace

ObjectLoader::ObjectLoader(PdfParserContext& owner, const IPtr<IPdfStream>& source, const std::string& password,
                           bool tryEmptyPassword)
    : StreamLengthSource(source->Size()),
      owner_(owner),
      password_(password),
      tryEmptyPassword_(tryEmptyPassword),
      resolve_([this](const IPtr<IPdfObj>& object) {
          return object && object->Type() == kPdfRef ? LoadObject(RefObjNum(object)) : object;
      }),
      source_(source),
      decodedBytesLeft_(4 * static_cast<uint64_t>(budget)) {}

ObjectLoader::~ObjectLoader() {
    base::WipeSecret(password_);
}

bool ObjectLoader::UseDeclaredTable() {
    if (!declared_) declared_ = LoadXref(source_);
    if (!declared_) return false;
    Use(*declared_);
    misleads_ |= !security_ && RefObjNum(declared_->trailer->Get("Encrypt"));
    if (!declared_->isComplete && !NeedsPassword() && TryRebuildXref()) {
        declared_->FillFrom(*scan_.table);
        owner_.repairMode = true;
    }
    return true;
}

bool ObjectLoader::UseRebuiltTable() {
    if (!std::exchange(rebuildTried_, true)) scan_ = RebuildXref(source_);
    if (!scan_.table) return false;
    Use(*scan_.table);
    objectStreamsIndexed_ = false;  // the key may be known only now
    if (!NeedsPassword()) TryRebuildXref();
    owner_.repairMode = true;
    return true;
}

void ObjectLoader::Use(const XrefTable& table) {
    xref_ = &table;
    objectCache_ = std::make_unique<LoadedObjects>();
    pictures_.clear();
    settingUpSecurity_ = true;
    SetupSecurity();
    settingUpSecurity_ = false;
}

// An /Encrypt that leads nowhere is left over by programs that take the protection off a file.
void ObjectLoader::SetupSecurity() {
    security_.reset();
    const IPtr<IPdfObj> encrypt = xref_->trailer->Get("Encrypt");
    const IPtr<IPdfDict> dict = AsDict(resolve_(encrypt));
    if (!dict) return;
    encryptObjNum_ = RefObjNum(encrypt);
    const IPtr<IPdfArray> id = AsArray(resolve_(xref_->trailer->Get("ID")));
    auto state = std::make_unique<SecurityHandlerState>();
    OpenSecurityHandler(*state, dict, id ? GetStringBytes(resolve_(id->Get(0))) : std::string(), password_,
                        tryEmptyPassword_, resolve_);
    security_ = std::move(state);
    objectStreams_.clear();  // read without the key
}

// Whether the file needs another password. Who gives one wants to know whether it is the right one, also where the
// pages could do without.
bool ObjectLoader::NeedsPassword() const {
    return security_ && !security_->ready && !(security_->PagesArePlain() && password_.empty());
}

// Null when the scan finds nothing. What is inside of object streams is added as soon as they can be decrypted.
const XrefTable* ObjectLoader::TryRebuildXref() {
    if (!std::exchange(rebuildTried_, true)) scan_ = RebuildXref(source_);
    if (!settingUpSecurity_ && !std::exchange(objectStreamsIndexed_, true)) {
        for (const int32_t streamNum : scan_.objectStreams) IndexObjectStream(streamNum);
    }
    return scan_.table.get();
}

// What stands last in the file is the newest, an object stream's content included.
void ObjectLoader::IndexObjectStream(int32_t streamNum) {
    XrefTable& table = *scan_.table;
    XrefEntry place;
    const std::shared_ptr<ObjectStream> stream = ReadObjectStream(table, streamNum);
    if (!stream || !table.Lookup(streamNum, place)) return;
    for (size_t i = 0; i < stream->ObjectNumbers().size(); ++i) {
        XrefEntry* entry = table.At(stream->ObjectNumbers()[i]);
        if (!entry || (entry->kind == XrefKind::InUse && entry->offset >= place.offset)) continue;
        *entry = {.offset = streamNum, .generation = static_cast<int32_t>(i), .kind = XrefKind::Compressed};
    }
}

IPtr<IPdfObj> ObjectLoader::GetObject(int32_t objNum, bool inPassing) {
    if (IPtr<IPdfObj> known = objectCache_->Find(objNum)) return known;
    const std::lock_guard guard(lock_);
    return LoadObject(objNum, inPassing);
}

IPtr<IPdfObj> ObjectLoader::LoadObject(int32_t objNum, bool inPassing) {
    if (IPtr<IPdfObj> known = objectCache_->Find(objNum)) return known;
    if (const auto known = pictures_.find(objNum); known != pictures_.end()) return known->second;
    XrefEntry entry;
    if (!xref_->Lookup(objNum, entry)) return {};
    if (loading_.size() == kMaxNestedLoads || std::ranges::count(loading_, objNum) > 0) return {};

    const LoadingGuard guard(loading_, objNum);
    const int64_t budgetBefore = budget;
    IPtr<IPdfObj> object = Read(*xref_, objNum);
    if (!object && xref_ == declared_.get() && TryRebuildXref()) {
        object = Read(*scan_.table, objNum);
        if (object) owner_.repairMode = misleads_ = true;
    }
    if (source_->HasReadFailed()) owner_.missedData = MissedData::ReadError;
    if (budget < 0 || decodedBytesLeft_ == 0 || hasCutObject) owner_.missedData = MissedData::OverLimit;
    // What is not kept may be read any number of times, so it has to be cheap and must not use up a budget.
    if (inPassing && budgetBefore - budget <= kSmallObject && !objectStreamsOverflowed_) {
        budget = budgetBefore;
    } else if (object) {
        Keep(objNum, object, budgetBefore);
    }
    return object;
}

// Keeps an object, but for large pictures: scrolling through a scanned book would bring all of it into memory. One that
// someone holds stays the same object; the others are read again.
void ObjectLoader::Keep(int32_t objNum, const IPtr<IPdfObj>& object, int64_t budgetBefore) {
    const IPtr<IPdfStreamObj> stream = AsStream(object);
    if (!stream || stream->DataSize() < kLargePicture || GetNameStr(stream->Get("Subtype")) != "Image") {
        return objectCache_->Keep(objNum, object);
    }
    pictures_[objNum] = object;
    budget = budgetBefore;  // it may be read any number of times
    if ((newPictureBytes_ += stream->DataSize()) < kKeptPictureBytes) return;
    std::erase_if(pictures_, [](const auto& picture) { return !picture.second->IsShared(); });
    newPictureBytes_ = 0;
}

IPtr<IPdfObj> ObjectLoader::Read(const XrefTable& table, int32_t objNum) {
    XrefEntry entry;
    if (!table.Lookup(objNum, entry)) return {};
    if (entry.kind == XrefKind::InUse) return ReadObjectAt(objNum, entry.offset);
    const std::shared_ptr<ObjectStream> stream = ReadObjectStream(table, static_cast<int32_t>(entry.offset));
    return stream ? stream->Read(objNum, entry.generation, *this) : nullptr;
}

// Empty when the object does not stand there.
IPtr<IPdfObj> ObjectLoader::ReadObjectAt(int32_t objNum, int64_t offset) {
    if (offset < 0 || offset >= source_->Size()) return {};
    source_->Seek(offset, 0);
    CosLexer lexer(source_);
    ParsedIndirectObject parsed;
    if (lexer.Peek().intValue != objNum || !ParseIndirectObject(lexer, parsed, *this)) return {};
    if (!parsed.object) return NewPdfNull();  // "7 0 obj endobj"
    if (security_ && objNum == encryptObjNum_) return parsed.object;
    const IPtr<IPdfObj> object =
        security_ ? DecryptObject(*security_, parsed.object, objNum, parsed.generation) : parsed.object;
    const IPtr<IPdfStreamObj> stream = AsStream(object);
    if (!stream || !IsLocked(*stream)) return object;
    if (security_) {
        MissedData none = MissedData::None;
        owner_.missedData.compare_exchange_strong(none, MissedData::Locked);  // the other kinds are worse
    } else {
        RemoveCryptFilter(*stream);  // left over by a program that took the protection off the file
    }
    return object;
}

std::shared_ptr<ObjectStream> ObjectLoader::ReadObjectStream(const XrefTable& table, int32_t streamNum) {
    XrefEntry entry;
    if (!table.Lookup(streamNum, entry) || entry.kind != XrefKind::InUse) return {};
    if (const auto known = objectStreams_.find(entry.offset); known != objectStreams_.end()) return known->second;
    const IPtr<IPdfStreamObj> object = AsStream(ReadObjectAt(streamNum, entry.offset));
    if (!object || !object->Has("First")) return {};
    if (objectStreamBytes_ > kKeptObjectStreamBytes) {
        objectStreams_.clear();
        objectStreamBytes_ = 0;
        objectStreamsOverflowed_ = true;
    }
    const int64_t count = GetIntOr(resolve_(object->Get("N")), 0), first = GetIntOr(resolve_(object->Get("First")), 0);
    const auto stream = std::make_shared<ObjectStream>(
        DecodeStreamFilters(object, resolve_, nullptr, &decodedBytesLeft_), count, first);
    objectStreamBytes_ += stream->DataSize();
    return objectStreams_[entry.offset] = stream;
}

int64_t ObjectLoader::IndirectLength(int32_t objNum) {
    return GetIntOr(LoadObject(objNum), -1);
}

void ObjectLoader::GoOnWithCopy(const IPtr<IPdfStream>& copy) {
    const std::lock_guard guard(lock_);
    if (copy->Size() == source_->Size()) source_ = copy;
}

int64_t ObjectLoader::FileSize() {
    const std::lock_guard guard(lock_);
    return source_->Size();
}

uint64_t ObjectLoader::ReadFile(int64_t offset, void* target, uint64_t count) {
    const std::lock_guard guard(lock_);
    source_->Seek(offset, 0);
    return source_->Read(target, count);
}

bool ObjectLoader::IsInMemory() {
    const std::lock_guard guard(lock_);
    return MemoryStreamBytes(source_) != nullptr;
}

bool ObjectLoader::ReadAllIntoMemory(int64_t limit) {
    const std::lock_guard guard(lock_);
    const IPtr<IPdfStream> memory = ReadStreamIntoMemory(source_, limit);
    if (memory) source_ = memory;
    return static_cast<bool>(memory);
}

}  // namespace tavro
