/*
 * Builds font files out of separate tables and takes single fonts out of collections.
 * FontOfCollection finds the font with SfntTables, CopyTables makes copies of its tables, and
 * AssembleSfnt lays them out again behind a new directory. The checksums are filled in as the file
 * grows, that of the whole file last.
 */
#include "engine/fonts/sfnt/sfnt_writer.h"

#include <algorithm>
#include <bit>

#include "engine/fonts/sfnt/sfnt_font.h"

namespace tavro {

namespace {

constexpr size_t kChecksumAdjustment = 8;  // in the head table
constexpr uint32_t kWholeFileChecksum = 0xB1B0AFBA;

// The sum of the words from `start` on; the text's length is a multiple of four.
uint32_t Checksum(std::string_view data, size_t start = 0) {
    base::BigEndianReader reader(data, start);
    uint32_t sum = 0;
    while (!reader.AtEnd()) sum += reader.U32();
    return sum;
}

}  // namespace

std::string AssembleSfnt(uint32_t version, std::vector<SfntTable> tables) {
    // Readers may search the directory by halves, so the tags must be in order. The stable sort
    // keeps tables of the same tag in the order given.
    std::stable_sort(tables.begin(), tables.end(), [](const auto& a, const auto& b) { return a.tag < b.tag; });
    const auto count = static_cast<uint32_t>(tables.size());
    const uint32_t largestPower = std::bit_floor(std::max(count, 1u));

    std::string file;
    base::AppendBigEndian(file, version, 4);
    base::AppendBigEndian(file, count, 2);
    // These three fields help a binary search. Ten tables have 8 as the largest power of two,
    // which gives 128, 3 and 32. The min below makes the last field 0 rather than a wrapped number
    // when there are no tables.
    base::AppendBigEndian(file, 16 * largestPower, 2);
    base::AppendBigEndian(file, static_cast<uint32_t>(std::countr_zero(largestPower)), 2);
    base::AppendBigEndian(file, 16 * count - std::min(16 * largestPower, 16 * count), 2);
    // Room for the directory is made first, so that each table's position is final when its record
    // is written.
    file.resize(12 + size_t{16} * count);
    size_t record = 12, head = 0;
    for (SfntTable& table : tables) {
        const size_t position = file.size();
        if (table.tag == "head" && table.data.size() >= kChecksumAdjustment + 4) {
            // Checksums are defined with this field at zero, so it is cleared before the table is
            // summed.
            base::StoreBigEndian(table.data, kChecksumAdjustment, 0, 4);
            head = position;
        }
        file += table.data;
        // Pads to a multiple of four, as Checksum reads whole words: 5 bytes take up 8. The record
        // still states the unpadded length.
        file.resize((file.size() + 3) / 4 * 4);
        file.replace(record, 4, table.tag);
        base::StoreBigEndian(file, record + 4, Checksum(file, position), 4);
        base::StoreBigEndian(file, record + 8, static_cast<uint32_t>(position), 4);
        base::StoreBigEndian(file, record + 12, static_cast<uint32_t>(table.data.size()), 4);
        record += 16;
    }
    // Must come last, since the sum covers the finished directory too. Position 0 can stand for
    // "no head table" because the directory takes up the start of the file.
    if (head) base::StoreBigEndian(file, head + kChecksumAdjustment, kWholeFileChecksum - Checksum(file), 4);
    return file;
}

std::vector<SfntTable> CopyTables(const SfntTables& font) {
    std::vector<SfntTable> tables;
    size_t size = 0;
    for (const SfntTables::Record& record : font.Records()) {
        size += record.data.size();
        // Checked before the copy is made, so a file of 1000 bytes never yields more than 2000
        // bytes of table data.
        if (size > 2 * font.File().size()) return {};
        tables.push_back({std::string(record.tag), std::string(record.data)});
    }
    return tables;
}

std::string FontOfCollection(std::string data, uint32_t index) {
    if (!data.starts_with("ttcf")) return data;
    if (index >= base::BigEndianReader(data, 8).U32()) return {};
    const SfntTables font(data, index);
    std::vector<SfntTable> tables = CopyTables(font);
    return tables.empty() ? std::string() : AssembleSfnt(font.Version(), std::move(tables));
}

}  // namespace tavro
