#include "engine/cos/doc_importer.h"

#include <algorithm>

#include "engine/cos/lexer.h"
#include "engine/cos/object_source.h"

namespace tavro {

// A container whose copy is under way. References lead from object to object without end, so the copy keeps its own
// stack. Numbers are still given in the order in which a reader of the file would meet the references.
struct DocImporter::Copying {
    explicit Copying(const IPtr<IPdfObj>& source) : fromArray(AsArray(source)), fromDict(AsDict(source)) {
        if (fromArray) toArray = NewPdfArray();
        if (source->Type() == kPdfDict) toDict = NewPdfDict();
        if (source->Type() == kPdfStream) toDict = NewPdfStreamObj();
    }
    IPtr<IPdfObj> Copy() const { return fromArray ? IPtr<IPdfObj>(toArray) : IPtr<IPdfObj>(toDict); }
    uint64_t Size() const { return fromArray ? fromArray->Size() : fromDict->Count(); }

    IPtr<IPdfArray> fromArray, toArray;
    IPtr<IPdfDict> fromDict, toDict;
    uint32_t number = 0;   // in the source; 0 for a direct value, as the next one
    uint32_t storeAt = 0;  // the copy's own object number
    uint32_t next = 0;
};

DocImporter::DocImporter(PdfParserContext& source, IPdfImportSink& sink) : source_(source), sink_(sink) {}

IPtr<IPdfObj> DocImporter::DeepCopyObject(const IPtr<IPdfObj>& object) {
    std::vector<Copying> open;
    IPtr<IPdfObj> copy = CopyValue(object, open);
    Finish(open);
    return copy;
}

uint32_t DocImporter::MapObjectNumber(uint32_t sourceObjNum) {
    std::vector<Copying> open;
    const uint32_t objNum = MapReference(sourceObjNum, open);
    Finish(open);
    return objNum;
}

uint32_t DocImporter::MappedObjectNumber(uint32_t sourceObjNum) const {
    const auto known = numbers_.find(sourceObjNum);
    return known == numbers_.end() ? 0 : known->second;
}

// The copy of one value. A container comes back empty; Finish fills it.
IPtr<IPdfObj> DocImporter::CopyValue(const IPtr<IPdfObj>& value, std::vector<Copying>& open) {
    switch (value ? value->Type() : kPdfNull) {
        case kPdfNull:
            return NewPdfNull();
        case kPdfArray:
        case kPdfDict:
        case kPdfStream:
            open.emplace_back(value);
            return open.back().Copy();
        case kPdfRef: {
            const uint32_t objNum = MapReference(static_cast<uint32_t>(RefObjNum(value)), open);
            return NewPdfRef(static_cast<int32_t>(objNum), 0);
        }
        default:
            return value;  // never changed in place
    }
}

uint32_t DocImporter::MapReference(uint32_t sourceObjNum, std::vector<Copying>& open) {
    const auto [entry, isNew] = numbers_.try_emplace(sourceObjNum, 0);
    if (!isNew) return entry->second;
    const uint32_t objNum = entry->second = sink_.AllocateObjectNumber();

    if (const int32_t page = SourcePage(sourceObjNum); page >= 0) {
        pagePlaceholders_[objNum] = page;
        sink_.StoreObject(objNum, NewPdfNull());
        return objNum;
    }
    // An object that is only a reference stands for its target. Not every reader would follow it in a saved file.
    uint32_t target = sourceObjNum;
    IPtr<IPdfObj> object = source_.GetObject(static_cast<int32_t>(target));
    for (int hops = 0; RefObjNum(object); ++hops) {
        target = static_cast<uint32_t>(RefObjNum(object));
        const bool leadsOn = hops < 8 && SourcePage(target) < 0;
        object = leadsOn ? ObjectSource(&source_).Resolve(object) : nullptr;
    }
    const IPtr<IPdfDict> dict = AsDict(object);
    const bool isPageTree = dict && GetNameStr(dict->Get("Type")) == "Pages";
    if (!object || isPageTree) {
        sink_.StoreObject(objNum, NewPdfNull());
    } else if (dict || object->Type() == kPdfArray) {
        open.emplace_back(object);
        open.back().number = target;
        open.back().storeAt = objNum;
    } else {
        sink_.StoreObject(objNum, object);
    }
    return objNum;
}

// The index of the page with this object number; -1 when it is none.
int32_t DocImporter::SourcePage(uint32_t sourceObjNum) {
    if (sourcePages_.empty()) {
        const std::vector<int32_t> pages = source_.GetPageObjNums();
        for (size_t i = 0; i < pages.size(); ++i) {
            sourcePages_.try_emplace(static_cast<uint32_t>(pages[i]), static_cast<int32_t>(i));
        }
    }
    const auto page = sourcePages_.find(sourceObjNum);
    return page == sourcePages_.end() ? -1 : page->second;
}

void DocImporter::Finish(std::vector<Copying>& open) {
    while (!open.empty()) {
        const size_t top = open.size() - 1;  // `open` grows while a value is copied
        const uint32_t i = open[top].next++;
        if (i == open[top].Size()) {
            const Copying done = std::move(open[top]);
            open.pop_back();
            if (const IPtr<IPdfStreamObj> stream = AsStream(done.fromDict)) {
                CopyData(stream, done.number, *AsStream(done.toDict));
            }
            if (done.storeAt != 0) sink_.StoreObject(done.storeAt, done.Copy());
        } else if (const IPtr<IPdfArray> from = open[top].fromArray) {
            const IPtr<IPdfArray> to = open[top].toArray;
            to->Append(CopyValue(from->Get(i), open));
        } else {
            const IPtr<IPdfDict> dict = open[top].fromDict, to = open[top].toDict;
            const std::string key = dict->KeyAt(i);
            // A stream gets its length with its data.
            if (key != "Length" || dict->Type() != kPdfStream) to->Set(key, CopyValue(dict->ValueAt(i), open));
        }
    }
}

void DocImporter::CopyData(const IPtr<IPdfStreamObj>& from, uint32_t sourceObjNum, IPdfStreamObj& to) {
    constexpr uint64_t kLarge = 16 << 10;
    const bool isPicture = from->DataSize() >= kLarge && GetNameStr(from->Get("Subtype")) == "Image";
    const std::shared_ptr<PdfParserContext> file =
        isPicture && sourceObjNum && !source_.IsInMemory() ? source_.weak_from_this().lock() : nullptr;
    if (!file) return to.ShareDataOf(*from);
    hasLeftPictures_ = true;
    const auto read = [file, sourceObjNum, size = from->DataSize()]() -> std::shared_ptr<const uint8_t[]> {
        const IPtr<IPdfStreamObj> picture = AsStream(file->GetObject(static_cast<int32_t>(sourceObjNum)));
        // The file may have changed on its disk.
        return picture && picture->DataSize() == size ? picture->SharedData() : nullptr;
    };
    to.SetDataReader(read, from->DataSize());
}

std::string DocImporter::PageContentText(const IPtr<IPdfDict>& page) {
    std::string text;
    if (!ObjectSource(&source_).JoinStreams(page ? page->Get("Contents") : nullptr, text)) throw ContentTooLarge();
    return text;
}

// A page's media box with its corners in order. A page without one is shown as Letter paper.
std::vector<double> DocImporter::MediaBox(const IPtr<IPdfDict>& page) {
    const std::vector<double> box = ObjectSource(&source_).Numbers(page->Get("MediaBox"));
    if (box.size() != 4) return {0, 0, 612, 792};
    return {std::min(box[0], box[2]), std::min(box[1], box[3]), std::max(box[0], box[2]), std::max(box[1], box[3])};
}

uint32_t DocImporter::AddObject(const IPtr<IPdfObj>& object) {
    const uint32_t objNum = sink_.AllocateObjectNumber();
    sink_.StoreObject(objNum, object);
    return objNum;
}

uint32_t DocImporter::PageToFormXObject(int32_t pageIndex, std::vector<double>& box) {
    box = {0, 0, 612, 792};
    const IPtr<IPdfDict> page = source_.GetPageDict(pageIndex);
    if (!page) return 0;
    std::string content = PageContentText(page);
    box = MediaBox(page);
    const IPtr<IPdfArray> corners = NewPdfArray();
    for (const double value : box) corners->Append(NewPdfReal(value));
    const IPtr<IPdfObj> resources = page->Get("Resources");

    const IPtr<IPdfStreamObj> form = NewPdfStreamObj();
    form->Set("Type", NewPdfName("XObject"));
    form->Set("Subtype", NewPdfName("Form"));
    form->Set("FormType", NewPdfInt(1));
    form->Set("BBox", corners);
    form->Set("Resources", resources ? DeepCopyObject(resources) : IPtr<IPdfObj>(NewPdfDict()));
    if (!content.empty()) {
        content = DeflateBuffer(content, 6);
        form->Set("Filter", NewPdfName("FlateDecode"));
    }
    form->SetData(content.data(), content.size());
    return AddObject(form);
}

bool DocImporter::LoadPageContent(int32_t pageIndex, uint32_t& resourcesObjNum, std::string& content,
                                  std::vector<double>& box) {
    resourcesObjNum = 0;
    content.clear();
    box = {0, 0, 612, 792};
    const IPtr<IPdfDict> page = source_.GetPageDict(pageIndex);
    if (!page) return false;
    content = PageContentText(page);
    box = MediaBox(page);
    const IPtr<IPdfDict> resources = ObjectSource(&source_).ResolveKeyDict(page, "Resources");
    resourcesObjNum = AddObject(resources ? DeepCopyObject(resources) : IPtr<IPdfObj>(NewPdfDict()));
    // What is added behind it must not run into its last operator.
    if (!content.empty() && !IsPdfSpace(static_cast<uint8_t>(content.back()))) content += '\n';
    return true;
}

}  // namespace tavro
