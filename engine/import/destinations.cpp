/*
 * Turns destinations of a source file, whether arrays, dictionaries or names, into a page number,
 * a fit and up to four values. Pages count from 1, and 0 means that none was found. Page objects
 * and names are read when first needed and then kept in maps guarded by one mutex. Read takes no
 * lock itself, since the lookups that it calls each take it.
 */
#include "engine/import/destinations.h"

#include <cmath>

#include "engine/document/values/name_tree.h"
#include "engine/document/values/named_codes.h"

namespace tavro {

Destination Destinations::Read(const IPtr<IPdfObj>& destination) {
    Destination result;
    IPtr<IPdfObj> value = file_.Resolve(destination);
    // The name is kept in the result even if the lookup finds nothing.
    if (value && (value->Type() == kPdfString || value->Type() == kPdfName)) {
        result.name = value->Type() == kPdfName ? GetNameStr(value) : GetStringBytes(value);
        value = LookupNamedDest(result.name);
    }
    if (const IPtr<IPdfDict> dict = AsDict(value)) value = file_.ResolveKey(dict, "D");
    const IPtr<IPdfArray> array = AsArray(value);
    if (!array || !array->Size()) return result;
    result.array = array;
    result.page = ResolveDestinationPageRef(array->Get(0));
    result.fit = DestFitCode(GetNameStr(file_.Resolve(array->Get(1))));
    // Missing numbers become 0: /FitH with 500 gives 500, 0, 0, 0.
    for (uint32_t i = 0; i < 4; ++i) result.values[i] = GetRealOr(file_.Resolve(array->Get(i + 2)), 0);
    return result;
}

IPtr<IPdfArray> Destinations::Tail(const Destination& destination) {
    constexpr uint32_t kLongest = 6;  // /FitR with its page and four numbers
    if (!destination.array || destination.array->Size() < 2) return {};
    const IPtr<IPdfArray> tail = NewPdfArray();
    for (uint32_t i = 1; i < destination.array->Size() && i < kLongest; ++i) {
        const IPtr<IPdfObj> value = file_.Resolve(destination.array->Get(i));
        // Values from kPdfArray on in the order of types give way to null, so the numbers after
        // them keep their places.
        tail->Append(value && value->Type() < kPdfArray ? value : NewPdfNull());
    }
    return tail;
}

int32_t Destinations::ResolveDestinationPageRef(const IPtr<IPdfObj>& element) {
    const std::lock_guard lock(mutex_);
    ReadPageObjects();
    // A direct number has object number 0, which ReadPageObjects leaves out of the map, so it
    // falls through to the index below.
    const auto found = pageOfObject_.find(RefObjNum(element));
    if (found != pageOfObject_.end()) return found->second + 1;
    // Some producers write the index that only a destination in another file should have.
    const double index = GetRealOr(file_.Resolve(element), -1);
    // In a file of 10 pages, index 3 is page 4, while 10, 2.5 and -1 give 0.
    const bool isPage = index >= 0 && index < static_cast<double>(pageObjects_.size()) && index == std::floor(index);
    return isPage ? static_cast<int32_t>(index) + 1 : 0;
}

int32_t Destinations::PageObject(int32_t page) {
    const std::lock_guard lock(mutex_);
    ReadPageObjects();
    return page >= 1 && static_cast<size_t>(page) <= pageObjects_.size() ? pageObjects_[static_cast<size_t>(page) - 1]
                                                                         : 0;
}

// The caller must hold the mutex, as for the other helpers below that fill the maps.
void Destinations::ReadPageObjects() {
    if (!pageObjects_.empty()) return;
    pageObjects_ = file_.File()->GetPageObjNums();
    for (size_t i = 0; i < pageObjects_.size(); ++i) {
        // If two pages share an object, the first keeps it.
        if (pageObjects_[i]) pageOfObject_.try_emplace(pageObjects_[i], static_cast<int32_t>(i));
    }
}

IPtr<IPdfObj> Destinations::LookupNamedDest(const std::string& name) {
    const std::lock_guard lock(mutex_);
    // One leaf is tried first, then all names. The flag makes sure that names which don't exist
    // cost a full read only once.
    if (!named_.count(name) && !allNamesRead_) {
        FindNamedDestObject(name);
        if (!named_.count(name)) ReadAllNames();
    }
    const auto found = named_.find(name);
    const IPtr<IPdfObj> value = found == named_.end() ? IPtr<IPdfObj>() : file_.Resolve(found->second);
    const IPtr<IPdfDict> dict = AsDict(value);
    return dict ? file_.ResolveKey(dict, "D") : value;
}

// Finds a named destination down the tree by its limits: most names are found in one leaf. All names of that leaf are
// kept.
void Destinations::FindNamedDestObject(const std::string& name) {
    // Ends the descent in a tree whose nodes lead back to themselves.
    constexpr int kMaxDepth = 64;
    IPtr<IPdfDict> node = NameTreeRoot(file_, "Dests");
    for (int depth = 0; node && depth < kMaxDepth; ++depth) {
        CacheNamedDestPairs(file_.ResolveKeyArray(node, "Names"));
        const IPtr<IPdfArray> kids = file_.ResolveKeyArray(node, "Kids");
        node = {};
        for (uint32_t i = 0; kids && !node && i < kids->Size(); ++i) {
            const IPtr<IPdfDict> kid = file_.ResolveDict(kids->Get(i));
            const IPtr<IPdfArray> limits = file_.ResolveKeyArray(kid, "Limits");
            // Without limits there is no telling where to go down. The search gives up, and
            // LookupNamedDest falls back to ReadAllNames.
            if (!limits || limits->Size() < 2) return;
            if (GetStringBytes(file_.Resolve(limits->Get(0))) <= name &&
                name <= GetStringBytes(file_.Resolve(limits->Get(1)))) {
                node = kid;
            }
        }
    }
}

void Destinations::CacheNamedDestPairs(const IPtr<IPdfArray>& pairs) {
    for (uint32_t i = 0; pairs && i + 1 < pairs->Size(); i += 2) {
        // The first entry of a name wins. Its value stays unresolved until it is asked for.
        named_.try_emplace(GetStringBytes(file_.Resolve(pairs->Get(i))), pairs->Get(i + 1));
    }
}

void Destinations::ReadAllNames() {
    allNamesRead_ = true;
    // Dictionary and tree share one map here. Names cached earlier stay, and among the new ones
    // the dictionary goes before the tree.
    const IPtr<IPdfDict> old = file_.ResolveKeyDict(file_.File()->GetCatalog(), "Dests");
    for (uint32_t i = 0; old && i < old->Count(); ++i) named_.try_emplace(old->KeyAt(i), old->ValueAt(i));
    WalkTree(file_, NameTreeRoot(file_, "Dests"), "Names",
             [this](const IPtr<IPdfObj>& key, const IPtr<IPdfObj>& value) {
                 named_.try_emplace(GetStringBytes(key), value);
             });
}

}  // namespace tavro
