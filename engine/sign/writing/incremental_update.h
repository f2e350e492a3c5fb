#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "engine/cos/parser_context.h"
#include "engine/cos/xref.h"

namespace tavro {

// New and changed objects that are written behind the bytes of a file (ISO 32000-2, 7.5.6). What cannot be done throws
// StreamError.
class IncrementalUpdate {
  public:
    // `file` holds the whole file. Where its first `keptLength` bytes are one by themselves, the update takes the place
    // of all updates behind them: it has what they changed, and nothing of what they had and nobody refers to any more.
    IncrementalUpdate(const IPtr<IPdfStream>& file, const std::string& password, int64_t keptLength = 0);

    PdfParserContext& File() { return file_; }          // the whole file, as it is without the update
    int64_t BaseLength() const { return baseLength_; }  // of what the update is written behind

    int32_t Add(const IPtr<IPdfObj>& object);  // its number
    void Replace(int32_t number, const IPtr<IPdfObj>& object) { objects_[number] = object; }
    // Forgets an object to which nothing refers now.
    void Forget(int32_t number) { objects_.erase(number); }
    IPtr<IPdfObj> ReferenceTo(int32_t number) const;
    int64_t OffsetOf(int32_t number) const;  // in the kept bytes; of the object stream that it is in; -1 for none
    // Follows a reference to the object as it is now.
    IPtr<IPdfObj> Resolve(const IPtr<IPdfObj>& value);
    // A copy of the dictionary as it is now, to be changed and given to Replace.
    IPtr<IPdfDict> CopyOf(int32_t number);
    // Appends to the array under a key. An array that is an indirect object is replaced in the update. A direct one
    // changes its owner, and the result is true.
    bool AppendTo(IPdfDict& owner, const char* key, const IPtr<IPdfObj>& element);

    using Offsets = std::map<int32_t, int64_t>;  // of objects, in the whole new file
    // Writes the update, encrypted as the file is and with the kind of cross-reference section that the kept bytes end
    // with. Nothing when they say all.
    Offsets Write(const IPtr<IPdfStream>& out);

  private:
    IncrementalUpdate(const IPtr<IPdfStream>& file, const IPtr<IPdfStream>& kept, const std::string& password);
    void TakeOverFrom(const XrefTable& now);
    std::vector<int32_t> NeededObjects();
    uint16_t GenerationOf(int32_t number) const;
    IPtr<IPdfObj> WithTrueReferences(const IPtr<IPdfObj>& value) const;
    IPtr<IPdfDict> Trailer(int32_t size) const;
    int32_t SizeWith(const Offsets& offsets) const;
    // Both ways to write answer with the offset that "startxref" is to name. `begin` is that of the update's first
    // byte.
    int64_t WriteTable(const IPtr<IPdfStream>& out, Offsets offsets, int64_t begin) const;
    int64_t WriteStream(const IPtr<IPdfStream>& out, const Offsets& offsets, int64_t begin) const;

    const int64_t baseLength_, previous_;
    const bool endsWithLine_, endsWithStream_;
    const std::unique_ptr<XrefTable> places_;  // in the kept bytes
    PdfParserContext file_;
    int32_t nextNumber_ = 0;
    std::map<int32_t, IPtr<IPdfObj>> objects_;
    std::map<int32_t, uint16_t> generations_;  // of those that the updates behind the kept bytes have brought
};

}  // namespace tavro
