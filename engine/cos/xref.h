#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "engine/cos/object.h"
#include "engine/cos/sparse_array.h"
#include "engine/cos/stream.h"

namespace tavro {

enum class XrefKind : uint8_t {
    Missing,  // no section names the number
    Free,
    InUse,      // at a byte offset
    Compressed  // inside an object stream
};

struct XrefEntry {
    int64_t offset = 0;      // compressed: the number of the object stream
    int32_t generation = 0;  // compressed: the index inside it
    XrefKind kind = XrefKind::Missing;
    uint16_t section = 0;  // which section of the file gave it, the newest being 0
};

// Where every object of a file lives, and the file's trailer.
class XrefTable {
  public:
    IPtr<IPdfDict> trailer;
    IPtr<IPdfObj> info;      // of the newest trailer that names an information dictionary: some programs leave it out
    bool isComplete = true;  // else entries were lost with a section, or with the end of one

    // False for an object that the file does not have.
    bool Lookup(int32_t objNum, XrefEntry& entry) const {
        const XrefEntry* found = entries_.Find(objNum);
        if (!found || (found->kind != XrefKind::InUse && found->kind != XrefKind::Compressed)) return false;
        entry = *found;
        return true;
    }
    // The place of an entry, to be written; null for a number that no object can have.
    XrefEntry* At(int32_t objNum) { return entries_.Add(objNum); }
    int32_t ObjectNumberLimit() const;
    // Takes over the objects that this table says nothing about.
    void FillFrom(const XrefTable& other);
    // The numbers of all objects as they follow each other in the file.
    std::vector<int32_t> InFileOrder() const;

  private:
    SparseArray<XrefEntry> entries_;
};

// What the file itself says: tables, streams and hybrids of both, back through all older sections. Null when the newest
// section is missing or damaged; then only a scan helps.
std::unique_ptr<XrefTable> LoadXref(const IPtr<IPdfStream>& source);

// The offset behind the last "startxref" near the end of the file; -1 without one.
int64_t FindStartXref(const IPtr<IPdfStream>& source);

// What a look through the whole file finds, whatever its cross-reference data says.
struct XrefScan {
    std::unique_ptr<XrefTable> table;    // without the objects inside of object streams; the trailer may be missing
    std::vector<int32_t> objectStreams;  // in the order of the file
    std::vector<int32_t> catalogs;       // what looks like one, likewise
};
// The table is null when the file holds no object at all, or is too large to be looked through.
XrefScan RebuildXref(const IPtr<IPdfStream>& source);

}  // namespace tavro
