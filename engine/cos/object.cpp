/*
 * Implements the PDF object kinds behind their interfaces, with the factories that make them and
 * the helpers that read them back. Single values are fixed when they are made, while arrays,
 * dictionaries and streams can change and hold counted references to their elements. A stream is a
 * dictionary with data attached, and each change of its data goes through the dictionary to update
 * /Length. The reading helpers compare the type code first and cast afterwards, so a code and its
 * class have to stay matched.
 */
#include "engine/cos/object.h"

#include <cstring>
#include <map>
#include <vector>

#include "engine/cos/serialize.h"
#include "engine/cos/stream.h"

namespace tavro {
namespace {

// A single value: one type code, one getter.
template <int32_t kType, class Interface, class Value>
class ValueImpl : public IPdfObj, public Interface {
  public:
    explicit ValueImpl(Value value) : value_(std::move(value)) {}
    int32_t Type() const final { return kType; }
    void Serialize(const IPtr<IPdfStream>& out) const override { SerializeObject(*this, out); }
    Value Get() const final { return value_; }

  private:
    // Const, so one value object can sit in several containers without a change through one
    // showing in another.
    const Value value_;
};

class PdfNullImpl final : public IPdfObj {
  public:
    int32_t Type() const override { return kPdfNull; }
    void Serialize(const IPtr<IPdfStream>& out) const override { SerializeObject(*this, out); }
};

using PdfBoolImpl = ValueImpl<kPdfBool, IPdfBoolVal, bool>;
using PdfRealImpl = ValueImpl<kPdfReal, IPdfRealVal, double>;
using PdfLitStrImpl = ValueImpl<kPdfString, IPdfStrVal, std::string>;
using PdfNameImpl = ValueImpl<kPdfName, IPdfNameVal, std::string>;

// Keeps the type code of its base, so whatever casts by kPdfString reaches both kinds of string;
// only IsHex tells them apart.
class PdfHexStrImpl final : public PdfLitStrImpl {
  public:
    using PdfLitStrImpl::PdfLitStrImpl;
    bool IsHex() const override { return true; }
};

// Two getters of one name need two classes between them and the object.
class IntGetter : public IPdfIntVal {
  public:
    explicit IntGetter(int64_t value) : value_(value) {}
    int64_t Get() const final { return value_; }

  private:
    const int64_t value_;
};

class RealGetter : public IPdfRealVal {
  public:
    explicit RealGetter(double value) : value_(value) {}
    double Get() const final { return value_; }

  private:
    const double value_;
};

// Two bases supply the two Get methods, which differ only in return type and so could not be
// overridden in one class. A caller has to pick a base before calling Get, since the name is
// ambiguous on this class.
class PdfIntImpl final : public IPdfObj, public IntGetter, public RealGetter {
  public:
    // The double is converted once, here. Past 2^53 it may be rounded: 9007199254740993 reads as
    // 9007199254740992 through RealGetter, but stays exact through IntGetter.
    explicit PdfIntImpl(int64_t value) : IntGetter(value), RealGetter(static_cast<double>(value)) {}
    int32_t Type() const override { return kPdfInt; }
    void Serialize(const IPtr<IPdfStream>& out) const override { SerializeObject(*this, out); }
};

class PdfRefImpl final : public IPdfObj, public IPdfRefNums {
  public:
    PdfRefImpl(int32_t objNum, uint16_t generation) : objNum_(objNum), generation_(generation) {}
    int32_t Type() const override { return kPdfRef; }
    void Serialize(const IPtr<IPdfStream>& out) const override { SerializeObject(*this, out); }
    int32_t ObjNum() const override { return objNum_; }
    uint16_t Gen() const override { return generation_; }

  private:
    const int32_t objNum_;
    const uint16_t generation_;
};

class PdfArrayImpl final : public IPdfArray {
  public:
    int32_t Type() const override { return kPdfArray; }
    void Serialize(const IPtr<IPdfStream>& out) const override { SerializeObject(*this, out); }
    void Append(const IPtr<IPdfObj>& value) override {
        if (elements_.empty()) elements_.reserve(5);  // most are rectangles, colours and destinations
        // A null object takes the place of an empty pointer, so an empty result from Get can only
        // mean an index past the end.
        elements_.push_back(value ? value : NewPdfNull());
    }
    uint64_t Size() const override { return elements_.size(); }
    IPtr<IPdfObj> Get(uint32_t index) const override {
        return index < elements_.size() ? elements_[index] : IPtr<IPdfObj>();
    }

  private:
    std::vector<IPtr<IPdfObj>> elements_;
};

struct PdfDictEntry {
    std::string key;
    IPtr<IPdfObj> value;
};

// The interface is a virtual base because PdfStreamObjImpl reaches it a second time through
// IPdfStreamObj. Without that, a stream would hold two dictionary interfaces, and the methods here
// would implement only one of them.
class PdfDictImpl : public virtual IPdfDict {
  public:
    int32_t Type() const override { return kPdfDict; }
    void Serialize(const IPtr<IPdfStream>& out) const override { SerializeObject(*this, out); }

    void Set(const std::string& key, const IPtr<IPdfObj>& value) override {
        // An empty pointer stores the null object and does not remove the key: Has then answers
        // true and Count includes it.
        IPtr<IPdfObj> stored = value ? value : NewPdfNull();
        if (PdfDictEntry* entry = Find(key)) {
            // Replacing in place keeps the key's position, so the index needs no change.
            entry->value = std::move(stored);
            return;
        }
        if (entries_.empty()) entries_.reserve(4);
        entries_.push_back({key, std::move(stored)});
        // The 65th entry builds the index; from then on each new key is added to it at once, as
        // Find no longer scans the vector.
        if (entries_.size() > kMostUnindexed) IndexNewEntries();
    }
    IPtr<IPdfObj> Get(const std::string& key) const override {
        const PdfDictEntry* entry = Find(key);
        return entry ? entry->value : IPtr<IPdfObj>();
    }
    bool Has(const std::string& key) const override { return Find(key) != nullptr; }
    uint64_t Count() const override { return entries_.size(); }
    std::string KeyAt(uint32_t index) const override {
        return index < entries_.size() ? entries_[index].key : std::string();
    }
    IPtr<IPdfObj> ValueAt(uint32_t index) const override {
        return index < entries_.size() ? entries_[index].value : IPtr<IPdfObj>();
    }
    void Remove(const std::string& key) override {
        const PdfDictEntry* entry = Find(key);
        if (!entry) return;
        // Taken as a number before the erase below, which leaves the pointer unusable.
        const auto place = static_cast<size_t>(entry - entries_.data());
        if (index_) {
            index_->erase(key);
            // The comparison counts as 0 or 1, so only positions behind the gap move up. With
            // place 2, a key at 5 goes to 4 and one at 1 stays.
            for (auto& indexed : *index_) indexed.second -= indexed.second > place;
        }
        entries_.erase(entries_.begin() + static_cast<ptrdiff_t>(place));
        // Back at 64 entries the index goes away; growing to 65 again builds it anew from the
        // start.
        if (entries_.size() <= kMostUnindexed) index_.reset();
    }

  private:
    // Destinations and resources come by the ten thousand in one dictionary.
    static constexpr size_t kMostUnindexed = 64;

    // Linear up to 64 entries, by the index above that. The pointer holds only until an entry is
    // added or removed, since either may move the entries.
    PdfDictEntry* Find(const std::string& key) const {
        if (index_) {
            const auto found = index_->find(key);
            return found == index_->end() ? nullptr : const_cast<PdfDictEntry*>(&entries_[found->second]);
        }
        for (const PdfDictEntry& entry : entries_) {
            if (entry.key == key) return const_cast<PdfDictEntry*>(&entry);
        }
        return nullptr;
    }
    void IndexNewEntries() {
        if (!index_) index_ = std::make_unique<std::map<std::string, size_t>>();
        // Keys are unique, so the index's size is also the first position it does not cover: 0 on
        // the first call, which takes in all 65 entries, and later just the newest.
        for (size_t i = index_->size(); i < entries_.size(); ++i) index_->emplace(entries_[i].key, i);
    }

    std::vector<PdfDictEntry> entries_;
    // Null while the dictionary is small. It maps to positions, not pointers, so it survives a
    // reallocation of the vector.
    std::unique_ptr<std::map<std::string, size_t>> index_;
};

class PdfStreamObjImpl final : public PdfDictImpl, public virtual IPdfStreamObj {
  public:
    int32_t Type() const override { return kPdfStream; }
    void Serialize(const IPtr<IPdfStream>& out) const override { SerializeObject(*this, out); }

    // Copies the bytes before the old data is let go, so the source may lie within the stream's
    // present data. A null pointer counts as size 0, and size 0 leaves no buffer at all.
    void SetData(const void* data, uint64_t size) override {
        if (!data) size = 0;
        std::unique_ptr<uint8_t[]> bytes(size ? new uint8_t[size] : nullptr);
        if (size) std::memcpy(bytes.get(), data, size);
        SetSharedData(std::move(bytes), size);
    }
    void SetSharedData(std::shared_ptr<const uint8_t[]> data, uint64_t size) override {
        // SharedData prefers a reader, so one left here would hide the new data.
        reader_ = nullptr;
        data_ = std::move(data);
        SetSize(size);
    }
    void SetDataReader(DataReader reader, uint64_t size) override {
        data_ = nullptr;
        reader_ = std::move(reader);
        SetSize(size);
    }
    // Takes the data or the reader, with the size, but no dictionary entries besides /Length: a
    // /Filter has to be set separately. The cast throws std::bad_cast for another implementation
    // of the interface.
    void ShareDataOf(const IPdfStreamObj& other) override {
        const auto& stream = dynamic_cast<const PdfStreamObjImpl&>(other);
        data_ = stream.data_;
        reader_ = stream.reader_;
        SetSize(stream.size_);
    }
    uint64_t DataSize() const override { return size_; }
    // A reader runs anew on each call and its result is not kept here, so callers should hold on
    // to what they get.
    std::shared_ptr<const uint8_t[]> SharedData() const override { return reader_ ? reader_() : data_; }

  private:
    // DataSize answers from size_, so setting /Length directly through the dictionary does not
    // change it.
    void SetSize(uint64_t size) {
        size_ = size;
        Set("Length", NewPdfInt(static_cast<int64_t>(size)));
    }

    std::shared_ptr<const uint8_t[]> data_;
    DataReader reader_;
    uint64_t size_ = 0;
};

// The type code tells the class, which is many times faster than asking for an interface.
template <class Class>
Class* As(const IPtr<IPdfObj>& object, int32_t type) {
    // The static cast checks nothing: every class that returns this code has to derive from Class.
    // The pointer is borrowed and counts no reference.
    return object && object->Type() == type ? static_cast<Class*>(object.get()) : nullptr;
}

}  // namespace

// Makes a new object each time, so null is recognised by its type code, not by comparing pointers.
IPtr<IPdfObj> NewPdfNull() {
    return IPtr<IPdfObj>(new PdfNullImpl);
}
IPtr<IPdfObj> NewPdfBool(bool value) {
    return IPtr<IPdfObj>(new PdfBoolImpl(value));
}
IPtr<IPdfObj> NewPdfInt(int64_t value) {
    return IPtr<IPdfObj>(new PdfIntImpl(value));
}
IPtr<IPdfObj> NewPdfReal(double value) {
    return IPtr<IPdfObj>(new PdfRealImpl(value));
}
IPtr<IPdfObj> NewPdfLitStr(const std::string& bytes) {
    return IPtr<IPdfObj>(new PdfLitStrImpl(bytes));
}
IPtr<IPdfObj> NewPdfHexStr(const std::string& bytes) {
    return IPtr<IPdfObj>(new PdfHexStrImpl(bytes));
}
IPtr<IPdfObj> NewPdfName(const std::string& text) {
    return IPtr<IPdfObj>(new PdfNameImpl(text));
}
IPtr<IPdfObj> NewPdfRef(int32_t objNum, uint16_t generation) {
    return IPtr<IPdfObj>(new PdfRefImpl(objNum, generation));
}
IPtr<IPdfArray> NewPdfArray() {
    return IPtr<IPdfArray>(new PdfArrayImpl);
}
IPtr<IPdfDict> NewPdfDict() {
    return IPtr<IPdfDict>(new PdfDictImpl);
}
IPtr<IPdfStreamObj> NewPdfStreamObj() {
    return IPtr<IPdfStreamObj>(new PdfStreamObjImpl);
}

bool GetBoolOr(const IPtr<IPdfObj>& object, bool fallback) {
    const auto* value = As<PdfBoolImpl>(object, kPdfBool);
    return value ? value->Get() : fallback;
}

int64_t GetIntOr(const IPtr<IPdfObj>& object, int64_t fallback) {
    const IntGetter* value = As<PdfIntImpl>(object, kPdfInt);
    return value ? value->Get() : fallback;
}

double GetRealOr(const IPtr<IPdfObj>& object, double fallback) {
    if (const RealGetter* whole = As<PdfIntImpl>(object, kPdfInt)) return whole->Get();
    const auto* value = As<PdfRealImpl>(object, kPdfReal);
    return value ? value->Get() : fallback;
}

// An empty name and an object that is no name give the same result.
std::string GetNameStr(const IPtr<IPdfObj>& object) {
    const auto* value = As<PdfNameImpl>(object, kPdfName);
    return value ? value->Get() : std::string();
}

std::string GetStringBytes(const IPtr<IPdfObj>& object) {
    const auto* value = As<PdfLitStrImpl>(object, kPdfString);
    return value ? value->Get() : std::string();
}

IPtr<IPdfArray> AsArray(const IPtr<IPdfObj>& object) {
    return IPtr<IPdfArray>(As<IPdfArray>(object, kPdfArray));
}

IPtr<IPdfDict> AsDict(const IPtr<IPdfObj>& object) {
    IPdfDict* dict = As<IPdfDict>(object, kPdfDict);
    // Streams carry their own type code, so they need this second try; both kinds share the
    // IPdfDict base.
    return IPtr<IPdfDict>(dict ? dict : As<IPdfDict>(object, kPdfStream));
}

IPtr<IPdfStreamObj> AsStream(const IPtr<IPdfObj>& object) {
    // A static cast cannot go down from a virtual base, hence the dynamic one. The type test
    // before it spares other objects its cost.
    return IPtr<IPdfStreamObj>(dynamic_cast<IPdfStreamObj*>(As<IPdfDict>(object, kPdfStream)));
}

int32_t RefObjNum(const IPtr<IPdfObj>& object) {
    const auto* value = As<PdfRefImpl>(object, kPdfRef);
    return value ? value->ObjNum() : 0;
}

// Given a stream's dictionary, the copy is a plain dictionary: it has the entries, /Length
// included, but no data.
IPtr<IPdfDict> CopyOfDict(const IPtr<IPdfDict>& dict) {
    const IPtr<IPdfDict> copy = NewPdfDict();
    SetEntries(copy, dict);
    return copy;
}

// Entries of the second win, and keys already present keep their place: {A 1, B 2} with {B 3, C 4}
// becomes {A 1, B 3, C 4}.
void SetEntries(const IPtr<IPdfDict>& dict, const IPtr<IPdfDict>& entries) {
    for (uint32_t i = 0; entries && i < entries->Count(); ++i) dict->Set(entries->KeyAt(i), entries->ValueAt(i));
}

}  // namespace tavro
