#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>

namespace tavro {

class IPdfStream;

// Root of everything that is shared by counting references. The count starts at 0; the factory that hands an object
// out takes the first reference.
class RefCounted {
  public:
    virtual ~RefCounted() = default;
    void AddRef() const noexcept { count_.fetch_add(1, std::memory_order_relaxed); }
    void Release() const noexcept {
        if (count_.fetch_sub(1, std::memory_order_acq_rel) == 1) delete this;
    }
    bool IsShared() const noexcept { return count_.load(std::memory_order_acquire) > 1; }

  protected:
    RefCounted() = default;
    RefCounted(const RefCounted&) = delete;
    RefCounted& operator=(const RefCounted&) = delete;

  private:
    mutable std::atomic<int32_t> count_{0};
};

// Owns one reference. Empty means "there is no object", which is not the PDF null object.
template <class T>
class IPtr {
  public:
    IPtr() noexcept = default;
    IPtr(std::nullptr_t) noexcept {}
    explicit IPtr(T* object) noexcept : object_(object) { AddRef(); }
    IPtr(const IPtr& other) noexcept : object_(other.object_) { AddRef(); }
    IPtr(IPtr&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
    template <class U, class = std::enable_if_t<std::is_convertible_v<U*, T*>>>
    IPtr(const IPtr<U>& other) noexcept : object_(other.get()) {
        AddRef();
    }
    ~IPtr() { ReleaseObject(); }

    IPtr& operator=(const IPtr& other) noexcept {
        IPtr(other).swap(*this);
        return *this;
    }
    IPtr& operator=(IPtr&& other) noexcept {
        if (this != &other) IPtr(std::move(other)).swap(*this);
        return *this;
    }

    void swap(IPtr& other) noexcept { std::swap(object_, other.object_); }
    T* get() const noexcept { return object_; }
    T* operator->() const noexcept { return object_; }
    T& operator*() const noexcept { return *object_; }
    explicit operator bool() const noexcept { return object_ != nullptr; }
    friend bool operator==(const IPtr& a, const IPtr& b) noexcept { return a.object_ == b.object_; }
    friend bool operator==(const IPtr& a, std::nullptr_t) noexcept { return a.object_ == nullptr; }

  private:
    void AddRef() const noexcept {
        if (object_) object_->AddRef();
    }
    void ReleaseObject() noexcept {
        if (object_) object_->Release();
    }
    T* object_ = nullptr;
};

enum PdfObjType : int32_t {
    kPdfNull = 0,
    kPdfBool = 1,
    kPdfInt = 2,
    kPdfReal = 3,
    kPdfString = 4,
    kPdfName = 5,
    kPdfArray = 6,
    kPdfDict = 7,
    kPdfStream = 8,  // also answers every dictionary operation
    kPdfRef = 9
};

class IPdfObj : public RefCounted {
  public:
    virtual int32_t Type() const = 0;
    // Writes the object's PDF text.
    virtual void Serialize(const IPtr<IPdfStream>& out) const = 0;
};

class IPdfArray : public IPdfObj {
  public:
    virtual void Append(const IPtr<IPdfObj>& value) = 0;
    virtual uint64_t Size() const = 0;
    virtual IPtr<IPdfObj> Get(uint32_t index) const = 0;  // empty past the end
};

// Entries keep the order in which their keys were first set.
class IPdfDict : public IPdfObj {
  public:
    virtual void Set(const std::string& key, const IPtr<IPdfObj>& value) = 0;
    virtual IPtr<IPdfObj> Get(const std::string& key) const = 0;
    virtual bool Has(const std::string& key) const = 0;
    virtual uint64_t Count() const = 0;
    virtual std::string KeyAt(uint32_t index) const = 0;
    virtual IPtr<IPdfObj> ValueAt(uint32_t index) const = 0;
    virtual void Remove(const std::string& key) = 0;
};

// A stream's data is held as it stands in the file, filters not undone. Both setters keep /Length in step.
class IPdfStreamObj : public virtual IPdfDict {
  public:
    virtual void SetData(const void* data, uint64_t size) = 0;
    // Takes data without a copy: for bytes that nobody changes any more, such as those of an opened file.
    virtual void SetSharedData(std::shared_ptr<const uint8_t[]> data, uint64_t size) = 0;
    // Reads the data whenever somebody asks for it, from bytes that stay where they are.
    using DataReader = std::function<std::shared_ptr<const uint8_t[]>()>;
    virtual void SetDataReader(DataReader reader, uint64_t size) = 0;
    virtual void ShareDataOf(const IPdfStreamObj& other) = 0;  // by whichever way that has it
    virtual uint64_t DataSize() const = 0;
    virtual std::shared_ptr<const uint8_t[]> SharedData() const = 0;  // null when it is empty or cannot be read
};

// The data of a stream, which stays as long as this does. Empty for no stream, and where the data cannot be read.
class StreamBytes {
  public:
    StreamBytes() = default;
    explicit StreamBytes(const IPtr<IPdfStreamObj>& stream) {
        if (stream) *this = StreamBytes(*stream);
    }
    explicit StreamBytes(const IPdfStreamObj& stream)
        : bytes_(stream.SharedData()), size_(bytes_ ? stream.DataSize() : 0) {}
    std::string_view View() const { return {reinterpret_cast<const char*>(bytes_.get()), size_}; }

  private:
    std::shared_ptr<const uint8_t[]> bytes_;
    uint64_t size_ = 0;
};

// What the single values answer; reached by a dynamic cast. Integers answer IPdfRealVal too.
class IPdfBoolVal {
  public:
    virtual ~IPdfBoolVal() = default;
    virtual bool Get() const = 0;
};
class IPdfIntVal {
  public:
    virtual ~IPdfIntVal() = default;
    virtual int64_t Get() const = 0;
};
class IPdfRealVal {
  public:
    virtual ~IPdfRealVal() = default;
    virtual double Get() const = 0;
};
class IPdfStrVal {
  public:
    virtual ~IPdfStrVal() = default;
    virtual std::string Get() const = 0;
    virtual bool IsHex() const { return false; }  // how it is written, nothing else
};
class IPdfNameVal {
  public:
    virtual ~IPdfNameVal() = default;
    virtual std::string Get() const = 0;
};
class IPdfRefNums {
  public:
    virtual ~IPdfRefNums() = default;
    virtual int32_t ObjNum() const = 0;
    virtual uint16_t Gen() const = 0;
};

IPtr<IPdfObj> NewPdfNull();
IPtr<IPdfObj> NewPdfBool(bool value);
IPtr<IPdfObj> NewPdfInt(int64_t value);
IPtr<IPdfObj> NewPdfReal(double value);
IPtr<IPdfObj> NewPdfLitStr(const std::string& bytes);
IPtr<IPdfObj> NewPdfHexStr(const std::string& bytes);
IPtr<IPdfObj> NewPdfName(const std::string& text);
IPtr<IPdfObj> NewPdfRef(int32_t objNum, uint16_t generation);
IPtr<IPdfArray> NewPdfArray();
IPtr<IPdfDict> NewPdfDict();
IPtr<IPdfStreamObj> NewPdfStreamObj();

// Typed getters: an empty pointer or a value of another kind gives the default. References are not followed.
bool GetBoolOr(const IPtr<IPdfObj>& object, bool fallback);
int64_t GetIntOr(const IPtr<IPdfObj>& object, int64_t fallback);  // integers only
double GetRealOr(const IPtr<IPdfObj>& object, double fallback);   // integers too
std::string GetNameStr(const IPtr<IPdfObj>& object);
std::string GetStringBytes(const IPtr<IPdfObj>& object);

// The object seen as a container; empty when it is none. A stream counts as a dictionary.
IPtr<IPdfArray> AsArray(const IPtr<IPdfObj>& object);
IPtr<IPdfDict> AsDict(const IPtr<IPdfObj>& object);
IPtr<IPdfStreamObj> AsStream(const IPtr<IPdfObj>& object);
// The number of an indirect reference; 0 for anything else.
int32_t RefObjNum(const IPtr<IPdfObj>& object);

// A dictionary of its own with the same entries, whose values are shared; an empty one for null.
IPtr<IPdfDict> CopyOfDict(const IPtr<IPdfDict>& dict);
// Sets every entry of `entries`, which may be null.
void SetEntries(const IPtr<IPdfDict>& dict, const IPtr<IPdfDict>& entries);

}  // namespace tavro
