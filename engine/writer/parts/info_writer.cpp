#include <optional>
#include <utility>
#include <vector>

#include "engine/document/catalog.h"
#include "engine/writer/writer_parts.h"

namespace tavro {
namespace {

using KeyTable = std::vector<std::optional<int32_t>>;  // its size is a power of two

// Inserts a code into the first free slot from where its FNV-1a hash points.
void InsertKeyCode(KeyTable& table, int32_t code) {
    uint32_t hash = 0x811C9DC5;
    for (int shift = 0; shift < 32; shift += 8)
        hash = (hash ^ (static_cast<uint32_t>(code) >> shift & 0xFF)) * 16777619;
    size_t slot = (hash + 1) % table.size();
    while (table[slot]) slot = (slot + 1) % table.size();
    table[slot] = code;
}

// Our files list the standard keys in the order of a hash table that is kept at most half full.
std::vector<int32_t> OrderInfoKeyCodes(const std::vector<InfoEntry>& entries) {
    KeyTable table(4);
    for (size_t count = 0; count < entries.size(); ++count) {
        if (count >= table.size() / 2) {
            for (const std::optional<int32_t>& code : std::exchange(table, KeyTable(table.size() * 2))) {
                if (code) InsertKeyCode(table, *code);
            }
        }
        InsertKeyCode(table, entries[count].key);
    }
    std::vector<int32_t> codes;
    for (const std::optional<int32_t>& code : table) {
        if (code) codes.push_back(*code);
    }
    return codes;
}

}  // namespace

uint32_t WriteInfo(SaveContext& save) {
    const CatalogRecords& records = *save.doc.catalog;
    const IPtr<IPdfDict> info = NewPdfDict();
    for (const int32_t code : OrderInfoKeyCodes(records.info)) {
        const std::string key(InfoKeyName(code));
        if (!key.empty()) SetIfGiven(info, key.c_str(), GetInfoEntry(save.doc, code));
    }
    SetEntries(info, save.CarryEntries(records.otherInfo));
    for (const auto& [key, value] : records.customInfo) {
        if (!key.empty()) info->Set(key, NewPdfLitStr(value));
    }
    SetEntries(info, save.authored.info);
    const IPtr<IPdfDict>& usual = save.authored.usualInfo;
    for (uint32_t i = 0; i < usual->Count(); ++i) {
        if (!info->Has(usual->KeyAt(i))) info->Set(usual->KeyAt(i), usual->ValueAt(i));
    }
    return info->Count() ? save.file.Add(info) : 0;
}

}  // namespace tavro
