#include "engine/cos/parser_context.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <unordered_map>
#include <utility>

#include "engine/cos/object_parser.h"
#include "engine/cos/object_stream.h"
#include "engine/cos/page_tree.h"
#include "engine/cos/security.h"
#include "engine/cos/xref.h"

namespace tavro {
namespace {

// Loading one object can need others: an indirect /Length, an object stream. Real files need two or three.
constexpr size_t kMaxNestedLoads = 16;

constexpr int64_t kObjectStreamBudget = 64 * 1024 * 1024;

// Objects that were loaded. They stay as long as the cache, so that any thread can look them up without a lock.
class ObjectCache {
  public:
    ObjectCache() = default;
    ObjectCache(const ObjectCache&) = delete;
    ObjectCache& operator=(const ObjectCache&) = delete;
    ~ObjectCache() {
        for (const IPdfObj* object : owned_) object->Release();
    }
    IPtr<IPdfObj> Find(int32_t objNum) const {
        const Slot* slot = slots_.Find(objNum);
        return slot ? IPtr<IPdfObj>(slot->load(std::memory_order_acquire)) : IPtr<IPdfObj>();
    }
    // By one thread at a time.
    void Keep(int32_t objNum, const IPtr<IPdfObj>& object) {
        object->AddRef();
        owned_.push_back(object.get());
        slots_.Add(objNum)->store(object.get(), std::memory_order_release);
    }

  private:
    using Slot = std::atomic<IPdfObj*>;
    SparseArray<Slot> slots_;
    std::vector<const IPdfObj*> owned_;
};

// One view of where the file's objects are, with what was loaded through it.
struct FileView {
    explicit FileView(std::unique_ptr<XrefTable> table) : xref(std::move(table)) {}
    const std::unique_ptr<XrefTable> xref;
    ObjectCache cache;
};

// Notes which object is being loaded, so that none asks for itself.
class LoadingGuard {
  public:
    LoadingGuard(std::vector<int32_t>& loading, int32_t objNum) : loading_(loading), depth_(loading.size()) {
        loading.push_back(objNum);
    }
    LoadingGuard(const LoadingGuard&) = delete;
    LoadingGuard& operator=(const LoadingGuard&) = delete;
    ~LoadingGuard() { loading_.resize(std::min(loading_.size(), depth_)); }

  private:
    std::vector<int32_t>& loading_;
    const size_t depth_;
};

}  // namespace

struct PdfParserContext::State : StreamLengthSource {
    State(PdfParserContext& owner, const IPtr<IPdfStream>& stream, const std::string& givenPassword, int flag)
        : StreamLengthSource(stream->Size()),
          source(stream),
          password(givenPassword),
          tryEmptyPassword(flag == 0),
          repaired(owner.repairMode),
          pages(owner) {}

    // All of these need the lock, but for the constructing thread.
    void Open();
    IPtr<IPdfObj> Load(int32_t objNum);
    IPtr<IPdfObj> Resolve(const IPtr<IPdfObj>& object) {
        return object && object->Type() == kPdfRef ? Load(RefObjNum(object)) : object;
    }
    bool SetUpSecurity();
    bool Repair();
    int64_t IndirectLength(int32_t objNum) override { return GetIntOr(Load(objNum), -1); }

    IPtr<IPdfObj> ReadAt(int32_t objNum, const XrefEntry& entry);
    std::shared_ptr<ObjectStream> OpenObjectStream(int32_t objNum);
    void IndexObjectStreams(const std::vector<int32_t>& streamNums);
    bool FindCatalog(const std::vector<int32_t>& likely);
    bool UseCatalog(int32_t objNum);
    bool HasPages();
    void Use(std::unique_ptr<FileView> next);
    void DropObjectStreams();

    IPtr<IPdfStream> source;
    const std::string password;
    const bool tryEmptyPassword;

    std::mutex lock;
    std::vector<int32_t> loading;
    std::unordered_map<int32_t, std::shared_ptr<ObjectStream>> objectStreams;
    int64_t objectStreamBytes = 0;
    bool repairTried = false;

    // Threads may still read a view that a repair has replaced, so all stay.
    std::vector<std::unique_ptr<FileView>> views;
    FileView* view = nullptr;                   // in use by the thread that has the lock
    std::atomic<FileView*> published{nullptr};  // complete, for everyone
    std::atomic<bool>& repaired;

    std::unique_ptr<SecurityHandlerState> security;
    int32_t encryptObjNum = -1;
    bool locked = false;  // encrypted, and the password does not open it

    PageTree pages;
};

void PdfParserContext::State::Open() {
    if (std::unique_ptr<XrefTable> table = ReadXref(source)) Use(std::make_unique<FileView>(std::move(table)));
    if (!view || !SetUpSecurity() || (!locked && !HasPages())) Repair();
    published = view;
}

void PdfParserContext::State::Use(std::unique_ptr<FileView> next) {
    view = next.get();
    views.push_back(std::move(next));
    DropObjectStreams();
}

void PdfParserContext::State::DropObjectStreams() {
    objectStreams.clear();
    objectStreamBytes = 0;
}

bool PdfParserContext::State::HasPages() {
    const IPtr<IPdfDict> catalog = AsDict(Resolve(view->xref->trailer->Get("Root")));
    return catalog && AsDict(Resolve(catalog->Get("Pages")));
}

// False when the encryption dictionary cannot be read. Until it can, nothing else of the file makes sense.
bool PdfParserContext::State::SetUpSecurity() {
    locked = false;
    const IPtr<IPdfDict>& trailer = view->xref->trailer;
    const IPtr<IPdfObj> encrypt = trailer->Get("Encrypt");
    if (!encrypt || encrypt->Type() == kPdfNull) return true;
    encryptObjNum = RefObjNum(encrypt);
    const bool mayRepair = !std::exchange(repairTried, true);
    const IPtr<IPdfDict> dict = AsDict(Resolve(encrypt));
    repairTried = !mayRepair;
    locked = !dict;
    if (!dict) return false;
    const IPtr<IPdfArray> id = AsArray(Resolve(trailer->Get("ID")));
    const auto resolve = [](void* state, const IPtr<IPdfObj>& object) {
        return static_cast<State*>(state)->Resolve(object);
    };
    auto opened = std::make_unique<SecurityHandlerState>();
    locked = !OpenSecurityHandler(*opened, dict, id ? GetStringBytes(Resolve(id->Get(0))) : std::string(), password,
                                  tryEmptyPassword, resolve, this);
    security = std::move(opened);
    return true;
}

IPtr<IPdfObj> PdfParserContext::State::Load(int32_t objNum) {
    if (IPtr<IPdfObj> known = view->cache.Find(objNum)) return known;
    XrefEntry entry;
    if (!view->xref->Lookup(objNum, entry)) return {};
    if (loading.size() == kMaxNestedLoads || std::find(loading.begin(), loading.end(), objNum) != loading.end())
        return {};

    const LoadingGuard guard(loading, objNum);
    IPtr<IPdfObj> object = ReadAt(objNum, entry);
    if (!object && entry.kind == XrefKind::InUse && Repair() && view->xref->Lookup(objNum, entry)) {
        object = ReadAt(objNum, entry);
    }
    if (object) view->cache.Keep(objNum, object);
    return object;
}

IPtr<IPdfObj> PdfParserContext::State::ReadAt(int32_t objNum, const XrefEntry& entry) {
    if (entry.kind == XrefKind::Compressed) {
        const std::shared_ptr<ObjectStream> stream = OpenObjectStream(static_cast<int32_t>(entry.offset));
        return stream ? stream->Read(objNum, entry.generation) : IPtr<IPdfObj>();
    }
    if (entry.offset < 0 || entry.offset >= source->Size()) return {};
    source->Seek(entry.offset, 0);
    CosLexer lexer(source);
    ParsedIndirectObject parsed;
    if (!ParseIndirectObject(lexer, parsed, *this) || parsed.objNum != objNum) return {};
    if (!parsed.object) return NewPdfNull();  // "7 0 obj endobj"
    if (!security || objNum == encryptObjNum) return parsed.object;
    return DecryptObject(*security, parsed.object, objNum, parsed.generation);
}

std::shared_ptr<ObjectStream> PdfParserContext::State::OpenObjectStream(int32_t objNum) {
    if (const auto known = objectStreams.find(objNum); known != objectStreams.end()) return known->second;
    XrefEntry entry;
    if (!view->xref->Lookup(objNum, entry) || entry.kind != XrefKind::InUse) return {};
    const IPtr<IPdfStreamObj> object = AsStream(Load(objNum));
    if (!object || GetNameStr(object->Get("Type")) != "ObjStm") return {};
    const auto resolve = [](void* state, const IPtr<IPdfObj>& value) {
        return static_cast<State*>(state)->Resolve(value);
    };
    const auto stream = std::make_shared<ObjectStream>(*object, DecodeStreamFilters(object, resolve, this));
    if (objectStreamBytes > kObjectStreamBudget) DropObjectStreams();
    objectStreamBytes += stream->DataSize();
    objectStreams.emplace(objNum, stream);
    return stream;
}

// Finds the objects anew by looking through the whole file; once. True when that gave a usable view.
bool PdfParserContext::State::Repair() {
    if (std::exchange(repairTried, true)) return false;
    XrefScan scan = ScanForObjects(source);
    if (!scan.table) return false;
    FileView* const before = view;
    std::vector<int32_t> outerLoads = std::exchange(loading, {});
    Use(std::make_unique<FileView>(std::move(scan.table)));
    // Once a file is open, how it is protected is settled, whatever an old trailer says.
    if (!security && !published) SetUpSecurity();
    if (!locked) IndexObjectStreams(scan.objectStreams);
    const bool usable = locked || HasPages() || FindCatalog(scan.catalogs);
    loading = std::move(outerLoads);
    if (!usable && before) {
        view = before;
        DropObjectStreams();
        return false;
    }
    if (before) published = view;
    repaired = true;
    pages.Forget();
    return true;
}

// What stands last in the file is the newest, an object stream's content included.
void PdfParserContext::State::IndexObjectStreams(const std::vector<int32_t>& streamNums) {
    for (const int32_t streamNum : streamNums) {
        XrefEntry place;
        const std::shared_ptr<ObjectStream> stream = OpenObjectStream(streamNum);
        if (!stream || !view->xref->Lookup(streamNum, place)) continue;
        for (size_t i = 0; i < stream->Index().size(); ++i) {
            const int32_t objNum = stream->Index()[i].first;
            XrefEntry other;
            if (view->xref->Lookup(objNum, other) && other.kind == XrefKind::InUse && other.offset > place.offset)
                continue;
            if (XrefEntry* entry = view->xref->At(objNum)) {
                *entry = {.offset = streamNum, .generation = static_cast<int32_t>(i), .kind = XrefKind::Compressed};
            }
        }
    }
}

// For a file that has lost its trailer.
bool PdfParserContext::State::FindCatalog(const std::vector<int32_t>& likely) {
    if (std::any_of(likely.begin(), likely.end(), [&](int32_t objNum) { return UseCatalog(objNum); })) return true;
    const int32_t limit = view->xref->ObjectNumberLimit();
    for (int32_t objNum = 0; objNum < limit; ++objNum) {
        XrefEntry entry;
        if (view->xref->Lookup(objNum, entry) && entry.kind == XrefKind::Compressed && UseCatalog(objNum)) return true;
    }
    return false;
}

bool PdfParserContext::State::UseCatalog(int32_t objNum) {
    const IPtr<IPdfDict> catalog = AsDict(Load(objNum));
    if (!catalog || GetNameStr(catalog->Get("Type")) != "Catalog") return false;
    view->xref->trailer->Set("Root", NewPdfRef(objNum, 0));
    return HasPages();
}

PdfParserContext::PdfParserContext(const IPtr<IPdfStream>& source, const std::string& password, int securityFlag)
    : state_(std::make_unique<State>(*this, source, password, securityFlag)) {
    headerVersion = ReadPdfHeaderVersion(source);
    state_->Open();
    hasTrailer = state_->view && !state_->locked;
    isEncrypted = state_->locked || state_->security;
}

PdfParserContext::~PdfParserContext() = default;

IPtr<IPdfObj> PdfParserContext::GetObject(int32_t objNum) {
    if (!hasTrailer) return {};
    const FileView& view = *state_->published.load();
    if (IPtr<IPdfObj> known = view.cache.Find(objNum)) return known;
    if (!HasObject(objNum)) return {};
    const std::lock_guard guard(state_->lock);
    return state_->Load(objNum);
}

bool PdfParserContext::HasObject(int32_t objNum) const {
    XrefEntry entry;
    return hasTrailer && state_->published.load()->xref->Lookup(objNum, entry);
}

int32_t PdfParserContext::ObjectNumberLimit() const {
    return hasTrailer ? state_->published.load()->xref->ObjectNumberLimit() : 0;
}

IPtr<IPdfObj> PdfParserContext::Resolve(const IPtr<IPdfObj>& object) {
    return object && object->Type() == kPdfRef ? GetObject(RefObjNum(object)) : object;
}

IPtr<IPdfArray> PdfParserContext::ResolveArray(const IPtr<IPdfObj>& object) {
    return AsArray(Resolve(object));
}
IPtr<IPdfDict> PdfParserContext::ResolveDict(const IPtr<IPdfObj>& object) {
    return AsDict(Resolve(object));
}

IPtr<IPdfObj> PdfParserContext::ResolveKey(const IPtr<IPdfDict>& dict, const char* key) {
    return dict ? Resolve(dict->Get(key)) : IPtr<IPdfObj>();
}

IPtr<IPdfDict> PdfParserContext::ResolveKeyDict(const IPtr<IPdfDict>& dict, const char* key) {
    return AsDict(ResolveKey(dict, key));
}

IPtr<IPdfDict> PdfParserContext::GetTrailer() const {
    return hasTrailer ? state_->published.load()->xref->trailer : IPtr<IPdfDict>();
}

IPtr<IPdfDict> PdfParserContext::GetCatalog() {
    return ResolveKeyDict(GetTrailer(), "Root");
}

std::string PdfParserContext::GetDecodedStream(const IPtr<IPdfObj>& stream) {
    ImageCodec ignored;
    return GetDecodedStream(stream, ignored);
}

std::string PdfParserContext::GetDecodedStream(const IPtr<IPdfObj>& stream, ImageCodec& codec) {
    const IPtr<IPdfStreamObj> object = AsStream(Resolve(stream));
    if (!object) return {};
    const auto resolve = [](void* context, const IPtr<IPdfObj>& value) {
        return static_cast<PdfParserContext*>(context)->Resolve(value);
    };
    return DecodeStreamFilters(object, resolve, this, &codec);
}

int32_t PdfParserContext::GetPageCount() {
    return state_->pages.Count();
}
IPtr<IPdfDict> PdfParserContext::GetPageDict(int32_t index) {
    return state_->pages.Page(index);
}
std::vector<int32_t> PdfParserContext::GetPageObjNums() {
    return state_->pages.ObjectNumbers();
}

bool PdfParserContext::GetMediaBox(int32_t index, double& x0, double& y0, double& x1, double& y1) {
    double* const corners[] = {&x0, &y0, &x1, &y1};
    x0 = y0 = 0;
    x1 = 612;
    y1 = 792;
    const IPtr<IPdfArray> box = AsArray(ResolveKey(GetPageDict(index), "MediaBox"));
    if (!box || box->Size() < 4) return false;
    for (uint32_t i = 0; i < 4; ++i) *corners[i] = GetRealOr(Resolve(box->Get(i)), 0);
    return true;
}

bool PdfParserContext::GetPageContents(int32_t index, std::string& out) {
    out.clear();
    const IPtr<IPdfDict> page = GetPageDict(index);
    if (!page) return false;
    const IPtr<IPdfObj> contents = ResolveKey(page, "Contents");
    const IPtr<IPdfArray> parts = AsArray(contents);
    if (!parts) out = GetDecodedStream(contents);
    for (uint32_t i = 0; parts && i < parts->Size(); ++i) out += GetDecodedStream(parts->Get(i)) + '\n';
    return true;
}

const SecurityHandlerState* PdfParserContext::Security() const {
    return state_->security.get();
}

bool PdfParserContext::ReadAllIntoMemory(int64_t limit) {
    const std::lock_guard guard(state_->lock);
    const IPtr<IPdfStream> memory = ReadIntoMemory(state_->source, limit);
    if (memory) state_->source = memory;
    return static_cast<bool>(memory);
}

int32_t ReadPdfHeaderVersion(const IPtr<IPdfStream>& stream) {
    char text[1024];
    if (!stream) return -1;
    stream->Seek(0, 0);
    const std::string_view head(text, stream->Read(text, sizeof text));
    const size_t at = head.find("%PDF-");
    if (at == std::string_view::npos || at + 8 > head.size() || head[at + 6] != '.') return -1;
    const char major = head[at + 5], minor = head[at + 7];
    if (major == '2') return 8;
    return major == '1' && minor >= '0' && minor <= '7' ? minor - '0' : -1;
}

}  // namespace tavro
