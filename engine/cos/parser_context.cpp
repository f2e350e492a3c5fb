/*
 * Opens a PDF and answers for its objects and pages by handing the work to an ObjectLoader and a
 * PageTree. The constructor runs Open, which first takes the cross-reference table that the file
 * declares and turns to one rebuilt by a scan when pages are missing; the count of readable pages
 * then helps to decide between the two. `hasTrailer` is the gate: GetTrailer, GetCatalog and
 * HasObject give nothing while it is false, and the page tree reads through them. PageTree keeps
 * its leaves, so a change of table or /Root has to be followed by Forget.
 */
#include "engine/cos/parser_context.h"

#include <algorithm>

#include "engine/cos/object_loader.h"
#include "engine/cos/object_source.h"
#include "engine/cos/page_tree.h"
#include "engine/cos/xref.h"

namespace tavro {
namespace {

// A stream with a place of its own in a file that others read at the same time.
class SharedFile final : public IPdfStream {
  public:
    explicit SharedFile(ObjectLoader& loader) : loader_(loader), size_(loader.FileSize()) {}

    uint64_t Read(void* target, uint64_t count) override {
        const uint64_t done = loader_.ReadFile(position_, target, count);
        position_ += static_cast<int64_t>(done);
        return done;
    }
    uint64_t Write(const void*, uint64_t) override { return 0; }
    // An origin other than 0 and 1 counts from the end: Seek(-24, 2) in 1000 bytes goes to 976.
    int64_t Seek(int64_t offset, int origin) override {
        return position_ = offset + (origin == 0 ? 0 : origin == 1 ? position_ : size_);
    }
    int64_t Tell() override { return position_; }
    int64_t Size() override { return size_; }

  private:
    ObjectLoader& loader_;
    const int64_t size_;
    int64_t position_ = 0;
};

}  // namespace

PdfParserContext::PdfParserContext(const IPtr<IPdfStream>& source, const std::string& password, int securityFlag)
    : headerVersion(ReadPdfHeaderVersion(source)),
      loader_(std::make_unique<ObjectLoader>(*this, source, password, securityFlag == 0)),
      pages_(std::make_unique<PageTree>(*this)) {
    Open();
    isEncrypted = loader_->Security() != nullptr;
    // GetCatalog looks at `hasTrailer` itself, which keeps its old value until the right side is
    // worked out.
    hasTrailer = hasTrailer && !loader_->NeedsPassword() && GetCatalog();
    // FindPages may have set the flag for a rebuilt table that Open then gave up; without repair
    // mode it is dropped again.
    isCutOff = repairMode && (isCutOff || FindStartXref(source) < 0);
    if (!hasTrailer) pages_->Forget();
}

// Defined here because unique_ptr needs the complete ObjectLoader and PageTree to delete them.
PdfParserContext::~PdfParserContext() = default;

// What the file says of itself holds as long as it leads to all its pages. Else a scan has its chance to do better.
void PdfParserContext::Open() {
    hasTrailer = loader_->UseDeclaredTable();
    if (loader_->NeedsPassword()) return;
    const int32_t declared = CountPagesAnew();
    // Kept for the way back: `repairMode` has to tell which table is in use in the end.
    const bool wasRepaired = repairMode, misleads = loader_->TableMisleads();
    if (hasTrailer && !misleads && HasAllPages()) return;

    if (!loader_->UseRebuiltTable()) return;
    // Must come before pages are counted, as without it neither the trailer nor an object can be
    // reached.
    hasTrailer = true;
    const bool isLocked = loader_->NeedsPassword();
    if (isLocked && misleads) return;
    if (!isLocked && CountPagesAnew() == 0 && !HasAllPages()) FindPages();
    const int32_t rebuilt = isLocked ? 0 : pages_->CountReadable();
    // A tie goes to the declared table unless that one misleads: with 5 pages each way it comes
    // back, but a misleading one needs 6 against 5. With no declared page the rebuilt table stays.
    if (declared > 0 && (misleads ? declared > rebuilt : declared >= rebuilt)) {
        repairMode = wasRepaired;
        loader_->UseDeclaredTable();
        pages_->Forget();
    }
}

int32_t PdfParserContext::CountPagesAnew() {
    pages_->Forget();
    return pages_->CountReadable();
}

// A file of form data has none on purpose.
bool PdfParserContext::HasAllPages() {
    const IPtr<IPdfDict> catalog = GetCatalog();
    const int32_t found = pages_->CountReadable();
    const ObjectSource objects(this);
    // A missing /Count becomes -1, which the comparison below lets pass. With a /Count of 10, 9
    // readable pages are too few and 12 are enough.
    const int64_t claimed = GetIntOr(objects.ResolveKey(objects.ResolveKeyDict(catalog, "Pages"), "Count"), -1);
    if (found > 0) return found == pages_->Count() && found >= claimed;
    return (catalog && catalog->Has("FDF")) || (claimed == 0 && pages_->Count() == 0);
}

// Finds the pages of a file that has lost its trailer, its catalogue or the root of its page tree.
void PdfParserContext::FindPages() {
    const IPtr<IPdfDict> trailer = GetTrailer();
    IPtr<IPdfDict> best = GetCatalog();
    const auto isCatalog = [&](const IPtr<IPdfDict>& dict) {
        return dict && (GetNameStr(dict->Get("Type")) == "Catalog" || (!dict->Has("Type") && dict->Has("Pages")));
    };
    if (!isCatalog(best)) best = nullptr;
    // Shared by both searches below. Objects that are no catalogue do not use up a try.
    int triesLeft = 16;  // each walks a page tree
    const auto leadsToPages = [&](int32_t objNum) {
        const IPtr<IPdfDict> catalog = AsDict(GetObject(objNum));
        if (!isCatalog(catalog) || --triesLeft < 0) return false;
        // The first catalogue is remembered even if it leads to no page, so that its other entries
        // can go into the new one.
        if (!best) best = catalog;
        trailer->Set("Root", NewPdfRef(objNum, 0));
        return CountPagesAnew() > 0;
    };
    // Both searches go from back to front, since updates of a PDF are appended and the later
    // catalogue is the newer one.
    if (std::any_of(loader_->LikelyCatalogs().rbegin(), loader_->LikelyCatalogs().rend(), leadsToPages)) return;
    const std::vector<int32_t> objNums = loader_->Table().InFileOrder();
    if (std::any_of(objNums.rbegin(), objNums.rend(), leadsToPages)) return;

    const IPtr<IPdfDict> root = pages_->MakeRoot(objNums);
    if (!root) return;
    const IPtr<IPdfDict> catalog = NewPdfDict();
    // Copied first, so that /Type and /Pages below replace the old values. The old catalogue is
    // shared and stays unchanged.
    for (uint32_t i = 0; best && i < best->Count(); ++i) catalog->Set(best->KeyAt(i), best->ValueAt(i));
    catalog->Set("Type", NewPdfName("Catalog"));
    catalog->Set("Pages", root);
    trailer->Set("Root", catalog);
    isCutOff = true;
    pages_->Forget();
}

IPtr<IPdfObj> PdfParserContext::GetObject(int32_t objNum) {
    return HasObject(objNum) ? loader_->GetObject(objNum) : nullptr;
}

IPtr<IPdfObj> PdfParserContext::GetObjectInPassing(int32_t objNum) {
    return HasObject(objNum) ? loader_->GetObject(objNum, true) : nullptr;
}

bool PdfParserContext::HasObject(int32_t objNum) const {
    XrefEntry entry;
    return hasTrailer && loader_->Table().Lookup(objNum, entry);
}

int32_t PdfParserContext::ObjectNumberLimit() const {
    return hasTrailer ? loader_->Table().ObjectNumberLimit() : 0;
}

IPtr<IPdfDict> PdfParserContext::GetTrailer() const {
    return hasTrailer ? loader_->Table().trailer : IPtr<IPdfDict>();
}

IPtr<IPdfDict> PdfParserContext::GetCatalog() {
    return ObjectSource(this).ResolveKeyDict(GetTrailer(), "Root");
}

int32_t PdfParserContext::GetPageCount() {
    return pages_->Count();
}
IPtr<IPdfDict> PdfParserContext::GetPageDict(int32_t index) {
    return pages_->GetPageDict(index);
}
std::vector<int32_t> PdfParserContext::GetPageObjNums() {
    return pages_->ObjectNumbers();
}

bool PdfParserContext::GetMediaBox(int32_t index, double& x0, double& y0, double& x1, double& y1) {
    double* const corners[] = {&x0, &y0, &x1, &y1};
    // These corners remain when the result is false.
    x0 = y0 = 0;
    x1 = 612;
    y1 = 792;
    const ObjectSource objects(this);
    const IPtr<IPdfArray> box = objects.ResolveKeyArray(GetPageDict(index), "MediaBox");
    if (!box || box->Size() < 4) return false;
    // The corners come in the order of the file, not sorted; one that is no number becomes 0.
    for (uint32_t i = 0; i < 4; ++i) *corners[i] = GetRealOr(objects.Resolve(box->Get(i)), 0);
    return true;
}

bool PdfParserContext::GetPageContents(int32_t index, std::string& out) {
    out.clear();
    const IPtr<IPdfDict> page = GetPageDict(index);
    if (!page) return false;
    const ObjectSource objects(this);
    objects.JoinStreams(page->Get("Contents"), out);
    if (objects.ResolveKeyArray(page, "Contents")) out += '\n';
    return true;
}

const SecurityHandlerState* PdfParserContext::Security() const {
    return loader_->Security();
}

bool PdfParserContext::IsInMemory() const {
    return loader_->IsInMemory();
}

bool PdfParserContext::ReadAllIntoMemory(int64_t limit) {
    return loader_->ReadAllIntoMemory(limit);
}

void PdfParserContext::GoOnWithCopy(const IPtr<IPdfStream>& copy) {
    loader_->GoOnWithCopy(copy);
}

IPtr<IPdfStream> PdfParserContext::FileBytes() {
    return IPtr<IPdfStream>(new SharedFile(*loader_));
}

int32_t ReadPdfHeaderVersion(const IPtr<IPdfStream>& stream) {
    char text[1024];
    if (!stream) return -1;
    stream->Seek(0, 0);
    const std::string_view head(text, stream->Read(text, sizeof text));
    const size_t at = head.find("%PDF-");
    // The header may stand behind other bytes, but must have its minor digit within what was read.
    // "%PDF-1.4" gives 4, "%PDF-1.9" gives -1.
    if (at == std::string_view::npos || at + 8 > head.size() || head[at + 6] != '.') return -1;
    const char major = head[at + 5], minor = head[at + 7];
    if (major == '2') return 8;
    return major == '1' && minor >= '0' && minor <= '7' ? minor - '0' : -1;
}

}  // namespace tavro
