#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/cos/filters.h"
#include "engine/cos/object.h"
#include "engine/cos/parser_context.h"

namespace tavro {

// The objects of a document that has no file of its own: object N is the N-th entry. Any thread may read while one
// appends.
class ObjectTable {
  public:
    ObjectTable();
    ~ObjectTable();
    ObjectTable(const ObjectTable&) = delete;
    ObjectTable& operator=(const ObjectTable&) = delete;
    uint32_t Append(const IPtr<IPdfObj>& object);  // its number, 1 or more
    void Store(uint32_t objNum, const IPtr<IPdfObj>& object);
    IPtr<IPdfObj> Get(uint32_t objNum) const;
    uint32_t Count() const;
    void Clear();

  private:
    struct State;
    const std::unique_ptr<State> state_;
};

// Reads objects the same way whether they stand in an opened file or in a document's object table. Cheap to copy.
class ObjectSource {
  public:
    ObjectSource() = default;
    explicit ObjectSource(PdfParserContext* file) : file_(file) {}
    explicit ObjectSource(const ObjectTable* table) : table_(table) {}

    // Follows one reference; anything else comes back as it is.
    IPtr<IPdfObj> Resolve(const IPtr<IPdfObj>& object) const;
    IPtr<IPdfArray> ResolveArray(const IPtr<IPdfObj>& object) const;
    IPtr<IPdfDict> ResolveDict(const IPtr<IPdfObj>& object) const;
    IPtr<IPdfObj> ResolveKey(const IPtr<IPdfDict>& dict, const char* key) const;
    IPtr<IPdfDict> ResolveKeyDict(const IPtr<IPdfDict>& dict, const char* key) const;
    IPtr<IPdfArray> ResolveKeyArray(const IPtr<IPdfDict>& dict, const char* key) const;
    IPtr<IPdfObj> GetObject(uint32_t objNum) const;
    // All filters and predictors undone; image codecs are left to the image decoders (DecodeStreamFilters).
    std::string GetDecodedStream(const IPtr<IPdfObj>& stream) const;
    std::string GetDecodedStream(const IPtr<IPdfObj>& stream, ImageCodec& codec) const;
    // A stream's decoded data for callers that would do harm with a part of it: nothing when it is locked, or too large
    // to be decoded whole.
    std::optional<std::string> GetWholeStream(const IPtr<IPdfObj>& stream) const;
    // The data of one stream, or of those of an array with a line feed between them. False when they decode to more
    // than 256 MiB; `text` is their beginning then, which may be shown but must never take their place.
    bool JoinStreams(const IPtr<IPdfObj>& streams, std::string& text) const;
    // The bytes of a text string or a text stream (ISO 32000-2, 7.9.3), which are taken off `budget`. Nothing for a
    // text that would use it up.
    std::optional<std::string> TextBytes(const IPtr<IPdfObj>& text, uint64_t& budget) const;
    std::string TextBytes(const IPtr<IPdfObj>& text) const;  // empty for one of many megabytes

    // Numbers as most callers need them: resolved, integers and reals alike.
    double RealKey(const IPtr<IPdfDict>& dict, const char* key, double fallback) const;
    int64_t IntKey(const IPtr<IPdfDict>& dict, const char* key, int64_t fallback) const;
    std::string NameKey(const IPtr<IPdfDict>& dict, const char* key) const;
    std::vector<double> Numbers(const IPtr<IPdfObj>& array) const;

    PdfParserContext* File() const { return file_; }
    bool IsDocumentTable() const { return !file_; }
    friend bool operator==(const ObjectSource&, const ObjectSource&) = default;

  private:
    PdfParserContext* file_ = nullptr;
    const ObjectTable* table_ = nullptr;
};

}  // namespace tavro
