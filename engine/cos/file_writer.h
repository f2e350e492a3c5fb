#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/cos/object.h"
#include "engine/cos/xref_writer.h"

namespace tavro {

enum class FileLayout {
    Classic,  // every object by itself and a cross-reference table
    Compact   // small objects packed into object streams; not for encrypted files
};

// One file while it is written, front to back: gives out object numbers and keeps where each object begins.
class FileWriter {
  public:
    // The stream has to be empty.
    FileWriter(IPtr<IPdfStream> out, std::string_view version, FileLayout layout,
               std::span<const std::string> comments = {});

    uint32_t Allocate() { return slots_.Allocate(); }
    // Every number that was given out is written once, in any order.
    void Write(uint32_t number, const IPtr<IPdfObj>& object);
    uint32_t Add(const IPtr<IPdfObj>& object);  // its number

    // Entries that the dictionary with this number gets when it is written, whoever writes it.
    IPtr<IPdfDict> ExtraEntries(uint32_t number);
    // For an encrypted file whose /EncryptMetadata is false.
    void LeaveMetadataPlain() { isMetadataPlain_ = true; }
    // For a file that has nothing but locked attachments encrypted.
    void KeepLockedAttachments() { hasLockedAttachments_ = true; }

    // The cross-reference data and the end of the file. `trailer` has /Root and what else belongs there.
    void Finish(const IPtr<IPdfDict>& trailer);

  private:
    struct PackedPlace {
        uint32_t stream = 0;  // number of the object stream; 0 for an object that stands by itself
        uint16_t index = 0;
    };
    void WritePlain(uint32_t number, const IPtr<IPdfObj>& object);
    void Pack(uint32_t number, const IPtr<IPdfObj>& object);
    void WritePacked();
    int64_t WriteCrossReferenceStream(const IPtr<IPdfDict>& trailer);

    const IPtr<IPdfStream> out_;
    const FileLayout layout_;
    bool isMetadataPlain_ = false, hasLockedAttachments_ = false;
    std::unordered_map<uint32_t, IPtr<IPdfDict>> extraEntries_;
    XrefSlotTable slots_;
    IPtr<IPdfStream> packedText_;
    std::vector<std::pair<uint32_t, int64_t>> packed_;  // number and offset in the text
    std::vector<PackedPlace> places_;                   // by object number
};

IPtr<IPdfObj> Reference(uint32_t number);  // to an object of the new file

}  // namespace tavro
