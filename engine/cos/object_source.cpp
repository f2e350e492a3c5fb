/*
 * Looks up PDF objects by number, in an opened file or in an in-memory table, and turns what it
 * finds into containers, numbers, text or decoded data. References pass through Resolve to
 * GetObject, which alone chooses between file and table. The table holds its reader-writer lock
 * for one call at a time, so its contents may change between Count and Get. Reads that must be
 * bounded take a byte budget, and one that reaches zero marks the result as incomplete.
 */
#include "engine/cos/object_source.h"

#include <mutex>
#include <shared_mutex>

#include "engine/cos/security.h"
#include "platform/base/system.h"

namespace tavro {

struct ObjectTable::State {
    mutable base::SharedLock lock;
    std::vector<IPtr<IPdfObj>> objects;
};

ObjectTable::ObjectTable() : state_(std::make_unique<State>()) {}
// Defined here, where State is complete, because the unique_ptr has to delete it.
ObjectTable::~ObjectTable() = default;

uint32_t ObjectTable::Append(const IPtr<IPdfObj>& object) {
    const std::unique_lock guard(state_->lock);
    state_->objects.push_back(object);
    return static_cast<uint32_t>(state_->objects.size());
}

// Numbers outside the table are ignored: with three entries, 0 and 4 change nothing. `old` is
// declared before the guard and so destroyed after it, which keeps the release of the replaced
// object from holding up readers.
void ObjectTable::Store(uint32_t objNum, const IPtr<IPdfObj>& object) {
    IPtr<IPdfObj> old = object;  // goes after the lock
    const std::unique_lock guard(state_->lock);
    if (objNum > 0 && objNum <= state_->objects.size()) state_->objects[objNum - 1].swap(old);
}

IPtr<IPdfObj> ObjectTable::Get(uint32_t objNum) const {
    const std::shared_lock guard(state_->lock);
    return objNum > 0 && objNum <= state_->objects.size() ? state_->objects[objNum - 1] : IPtr<IPdfObj>();
}

uint32_t ObjectTable::Count() const {
    const std::shared_lock guard(state_->lock);
    return static_cast<uint32_t>(state_->objects.size());
}

// Frees the vector outside the lock, as Store does. Numbering starts at 1 again, so a number kept
// from before may name another object.
void ObjectTable::Clear() {
    std::vector<IPtr<IPdfObj>> old;
    const std::unique_lock guard(state_->lock);
    state_->objects.swap(old);
}

IPtr<IPdfObj> ObjectSource::GetObject(uint32_t objNum) const {
    if (file_) return file_->GetObject(static_cast<int32_t>(objNum));
    return table_ ? table_->Get(objNum) : IPtr<IPdfObj>();
}

// No second hop is made here, so references that point at each other cannot loop.
IPtr<IPdfObj> ObjectSource::Resolve(const IPtr<IPdfObj>& object) const {
    if (!object || object->Type() != kPdfRef) return object;
    return GetObject(static_cast<uint32_t>(RefObjNum(object)));
}

IPtr<IPdfArray> ObjectSource::ResolveArray(const IPtr<IPdfObj>& object) const {
    return AsArray(Resolve(object));
}
IPtr<IPdfDict> ObjectSource::ResolveDict(const IPtr<IPdfObj>& object) const {
    return AsDict(Resolve(object));
}

IPtr<IPdfObj> ObjectSource::ResolveKey(const IPtr<IPdfDict>& dict, const char* key) const {
    return dict ? Resolve(dict->Get(key)) : IPtr<IPdfObj>();
}

IPtr<IPdfDict> ObjectSource::ResolveKeyDict(const IPtr<IPdfDict>& dict, const char* key) const {
    return AsDict(ResolveKey(dict, key));
}

IPtr<IPdfArray> ObjectSource::ResolveKeyArray(const IPtr<IPdfDict>& dict, const char* key) const {
    return AsArray(ResolveKey(dict, key));
}

std::string ObjectSource::GetDecodedStream(const IPtr<IPdfObj>& stream) const {
    ImageCodec ignored;
    return GetDecodedStream(stream, ignored);
}

std::string ObjectSource::GetDecodedStream(const IPtr<IPdfObj>& stream, ImageCodec& codec) const {
    const auto resolve = [this](const IPtr<IPdfObj>& value) { return Resolve(value); };
    return DecodeStreamFilters(AsStream(Resolve(stream)), resolve, &codec);
}

// A value that is no stream gives an empty string, which callers must keep apart from nothing.
std::optional<std::string> ObjectSource::GetWholeStream(const IPtr<IPdfObj>& stream) const {
    uint64_t budget = kMaxDecodedSize;
    const IPtr<IPdfStreamObj> whole = AsStream(Resolve(stream));
    if (whole && IsLocked(*whole)) return std::nullopt;
    return whole ? TextBytes(whole, budget) : std::string();
}

std::optional<std::string> ObjectSource::TextBytes(const IPtr<IPdfObj>& text, uint64_t& budget) const {
    const IPtr<IPdfObj> value = Resolve(text);
    std::string bytes;
    if (const IPtr<IPdfStreamObj> stream = AsStream(value)) {
        const auto resolve = [this](const IPtr<IPdfObj>& entry) { return Resolve(entry); };
        bytes = DecodeStreamFilters(stream, resolve, nullptr, &budget);
    } else if (budget > 0) {
        bytes = GetStringBytes(value);
        budget -= std::min<uint64_t>(budget, bytes.size());
    }
    // Using up the budget exactly counts as too much, since zero cannot tell a full fit from a
    // cut. With 10 left, a string of 9 bytes comes back and leaves 1; one of 10 gives nothing.
    return budget > 0 ? std::optional(std::move(bytes)) : std::nullopt;
}

bool ObjectSource::JoinStreams(const IPtr<IPdfObj>& streams, std::string& text) const {
    const IPtr<IPdfArray> parts = ResolveArray(streams);
    // One stream can be named any number of times, and joining takes room for the text and for its copy.
    uint64_t budget = kMaxDecodedSize / 2;
    const auto resolve = [this](const IPtr<IPdfObj>& value) { return Resolve(value); };
    const auto decode = [&](const IPtr<IPdfObj>& part) {
        return DecodeStreamFilters(AsStream(Resolve(part)), resolve, nullptr, &budget);
    };
    text = decode(parts ? parts->Get(0) : streams);
    // The parts share one budget, so the loop ends with the part that uses it up.
    for (uint32_t i = 1; parts && i < parts->Size() && budget > 0; ++i) {
        text += '\n';
        std::string next = decode(parts->Get(i));
        // The line feed is already in `text` and moves with it: "ab" plus line feed against
        // "cdefg" swaps the two, then inserts those three bytes in front, so the order holds.
        if (next.size() > text.size()) {  // the longer one stays where it is
            text.swap(next);
            text.insert(0, next);
        } else {
            text += next;
        }
    }
    return budget > 0;
}

std::string ObjectSource::TextBytes(const IPtr<IPdfObj>& text) const {
    uint64_t budget = 16 << 20;
    return TextBytes(text, budget).value_or("");
}

double ObjectSource::RealKey(const IPtr<IPdfDict>& dict, const char* key, double fallback) const {
    return GetRealOr(ResolveKey(dict, key), fallback);
}

// A whole number is often written as a real.
int64_t ObjectSource::IntKey(const IPtr<IPdfDict>& dict, const char* key, int64_t fallback) const {
    const IPtr<IPdfObj> value = ResolveKey(dict, key);
    const double real = GetRealOr(value, static_cast<double>(fallback));
    // The bounds keep the cast defined, as int64_t ends near 9.22e18, and NaN fails both
    // comparisons. A real 12.7 becomes 12.
    const bool fits = value && value->Type() == kPdfReal && real > -9e18 && real < 9e18;
    return fits ? static_cast<int64_t>(real) : GetIntOr(value, fallback);
}

std::string ObjectSource::NameKey(const IPtr<IPdfDict>& dict, const char* key) const {
    return GetNameStr(ResolveKey(dict, key));
}

std::vector<double> ObjectSource::Numbers(const IPtr<IPdfObj>& array) const {
    std::vector<double> result;
    const IPtr<IPdfArray> elements = ResolveArray(array);
    // An element that is no number becomes 0 instead of being dropped, so later ones keep their
    // index: [1 /A 3] gives 1, 0, 3.
    for (uint32_t i = 0; elements && i < elements->Size(); ++i)
        result.push_back(GetRealOr(Resolve(elements->Get(i)), 0));
    return result;
}

}  // namespace tavro
