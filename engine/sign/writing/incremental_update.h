#pragma once

#include <cstdint>
#include <map>
#include <string>

#include "engine/cos/parser_context.h"
#include "engine/cos/xref.h"

namespace tavro {

// New and changed objects that are written behind the bytes of a file (ISO 32000-2, 7.5.6). What cannot be done throws
// StreamError.
class IncrementalUpdate {
  public:
    // The stream holds the whole file.
    IncrementalUpdate(const IPtr<IPdfStream>& base, const std::string& password);

    PdfParserContext& File() { return file_; }  // as it is without the update
    int64_t BaseLength() const { return baseLength_; }

    int32_t Add(const IPtr<IPdfObj>& object);  // its number
    void Replace(int32_t number, const IPtr<IPdfObj>& object) { objects_[number] = object; }
    IPtr<IPdfObj> ReferenceTo(int32_t number) const;
    int64_t OffsetOf(int32_t number) const;  // in the file; of the object stream that it is in; -1 for none
    // Follows a reference to the object as it is now.
    IPtr<IPdfObj> Resolve(const IPtr<IPdfObj>& value);
    // A copy of the dictionary as it is now, to be changed and given to Replace.
    IPtr<IPdfDict> CopyOf(int32_t number);
    // Appends to the array under a key. An array that is an indirect object is replaced in the update. A direct one
    // changes its owner, and the result is true.
    bool AppendTo(IPdfDict& owner, const char* key, const IPtr<IPdfObj>& element);

    struct Written {
        std::string text;
        std::map<int32_t, size_t> offsets;  // of the objects, in the text
    };
    bool IsEmpty() const { return objects_.empty(); }
    // Writes the update, encrypted as the file is and with the kind of cross-reference section that the file ends with.
    Written Write();

  private:
    uint16_t GenerationOf(int32_t number) const;
    IPtr<IPdfDict> Trailer(int32_t size) const;
    void WriteTable(const IPtr<IPdfStream>& out, const std::map<int32_t, size_t>& offsets) const;
    void WriteStream(const IPtr<IPdfStream>& out, std::map<int32_t, size_t> offsets) const;

    const int64_t baseLength_, previous_;
    const bool endsWithLine_, endsWithStream_;
    const std::unique_ptr<XrefTable> places_;
    PdfParserContext file_;
    int32_t nextNumber_ = 0;
    std::map<int32_t, IPtr<IPdfObj>> objects_;
};

}  // namespace tavro
