/*
 * Finds out from a file's own cross-reference data where its objects are. LoadXref takes the
 * offset behind the last "startxref" and gives it to an XrefReader, which follows the Prev entries
 * to ever older sections. Each section is a table or a stream, and both end in Store, where the
 * first entry for a number wins. Damage in the newest section gives null; damage further back
 * keeps what was read and clears isComplete. The methods of XrefTable then work on the entries
 * collected.
 */
#include <algorithm>
#include <array>
#include <charconv>
#include <set>
#include <string>
#include <tuple>

#include "engine/cos/filters.h"
#include "engine/cos/object_parser.h"
#include "engine/cos/xref.h"

namespace tavro {
namespace {

// section_ has 16 bits. Stopping here lets it reach 65535 but not wrap to 0, which would pass an
// old section off as the newest.
constexpr size_t kMaxSections = 0xFFFF;

// Reads the chain of sections from the newest to the oldest. The first entry of a number counts, in its section as
// among sections: other programs read it so, and a file must not say one thing here and another there.
class XrefReader {
  public:
    explicit XrefReader(const IPtr<IPdfStream>& source)
        : source_(source), table_(std::make_unique<XrefTable>()), lengths_(source->Size()) {}

    // Can be called once, as it gives the table away.
    std::unique_ptr<XrefTable> Read(int64_t newest) {
        std::set<int64_t> visited;
        // Some producers write "/Prev 0" for "none".
        for (int64_t offset = newest; offset != 0 && visited.insert(offset).second; ++section_) {
            const IPtr<IPdfDict> trailer = section_ < kMaxSections ? ReadXrefSection(offset) : nullptr;
            if (!trailer) {
                table_->isComplete = false;
                break;
            }
            // The newest section comes first, so its trailer stays. The information dictionary may
            // come from an older one.
            if (!table_->trailer) table_->trailer = trailer;
            if (!table_->info) table_->info = trailer->Get("Info");
            // A Prev that is not an integer becomes -1, which ReadXrefSection refuses, and so the
            // table is marked incomplete. A missing Prev is a regular end.
            offset = trailer->Has("Prev") ? GetIntOr(trailer->Get("Prev"), -1) : 0;
        }
        return table_->trailer ? std::move(table_) : nullptr;
    }

  private:
    // The section's trailer; null when it is damaged.
    IPtr<IPdfDict> ReadXrefSection(int64_t offset) {
        if (offset < 0 || offset >= source_->Size()) return {};
        source_->Seek(offset, 0);
        CosLexer lexer(source_);
        // A cross-reference stream is an indirect object and begins with its number, such as "12 0
        // obj"; a table begins with the word xref.
        if (lexer.Peek().kind == CosTokenKind::Integer) return ReadXrefStream(lexer);
        const IPtr<IPdfDict> trailer = ReadXrefTable(lexer);
        // A hybrid file hides objects from readers of its time: the table lists them as free, the stream has them.
        const int64_t hidden = trailer ? GetIntOr(trailer->Get("XRefStm"), 0) : 0;
        if (hidden > 0) {
            // Lets Store replace the free entries that the table has just given. If the stream
            // turns out damaged, the table still counts.
            hidden_ = true;
            lexer.Seek(std::min(hidden, source_->Size()));
            if (!ReadXrefStream(lexer)) table_->isComplete = false;
            hidden_ = false;
        }
        return trailer;
    }

    void Store(int64_t first, int64_t index, XrefEntry entry) {
        // The subtraction avoids an overflow of first + index. From 8388600 on, index 7 is the
        // last that fits.
        if (first < 0 || first > kMaxObjectNumber || index > kMaxObjectNumber - first) return;
        const int64_t objNum = first + index;
        XrefEntry* stored = table_->At(static_cast<int32_t>(objNum));
        // Elsewhere a free entry is final: it says that a newer section deleted the object, and an
        // older offset must not bring it back. The section has to match, so that the stream of an
        // older hybrid cannot undo a newer deletion.
        const bool replaces = hidden_ && stored->section == section_ && stored->kind == XrefKind::Free;
        if (stored->kind != XrefKind::Missing && !replaces) return;
        entry.section = section_;
        *stored = entry;
    }

    // Expects "xref", any number of subsections with their first number and count, then "trailer"
    // and its dictionary. Anything else makes the section damaged.
    IPtr<IPdfDict> ReadXrefTable(CosLexer& lexer) {
        const CosToken start = lexer.Next();
        if (start.kind != CosTokenKind::Keyword || start.text != "xref") return {};
        CosToken token = lexer.Next();
        while (token.kind == CosTokenKind::Integer) {
            const CosToken count = lexer.Next();
            if (count.kind != CosTokenKind::Integer) return {};
            if (!Subsection(lexer, token.intValue, count.intValue)) return {};
            token = lexer.Next();
        }
        if (token.kind != CosTokenKind::Keyword || token.text != "trailer") return {};
        return AsDict(ParseCosObject(lexer, lengths_));
    }

    // The reader is moved to the first digit beforehand, because FixedEntry counts its columns
    // from there.
    bool Subsection(CosLexer& lexer, int64_t first, int64_t count) {
        uint8_t byte;
        while (lexer.Reader().Peek(byte) && IsPdfSpace(byte)) lexer.Reader().Get(byte);
        for (int64_t i = 0; i < count; ++i) {
            XrefEntry entry;
            // The fixed form is tried first, as it takes a row in one read without splitting it
            // into tokens.
            if (!FixedEntry(lexer, entry) && !LooseEntry(lexer, entry)) return false;
            Store(first, i, entry);
        }
        return true;
    }

    // "0000000016 00000 n" and two bytes of line end.
    static bool FixedEntry(CosLexer& lexer, XrefEntry& entry) {
        std::array<char, 20> row;
        const int64_t start = lexer.Reader().Position();
        const bool isWhole = lexer.Reader().GetBytes(row.data(), row.size()) == row.size();
        int64_t offset = 0;
        int32_t generation = 0;
        // Columns 0 to 9 hold the offset, 11 to 15 the generation, 17 the letter. Comparing where
        // from_chars stopped makes sure that the whole field was a number. A row of 19 bytes fails
        // at column 19, where the next row already begins.
        if (isWhole && row[10] == ' ' && row[16] == ' ' && IsPdfSpace(static_cast<uint8_t>(row[18])) &&
            IsPdfSpace(static_cast<uint8_t>(row[19])) &&
            std::from_chars(row.data(), row.data() + 10, offset).ptr == row.data() + 10 &&
            std::from_chars(row.data() + 11, row.data() + 16, generation).ptr == row.data() + 16) {
            return MakeEntry(offset, generation, row[17], entry);
        }
        // Back to the start of the row, for LooseEntry to read it again.
        lexer.Seek(start);
        return false;
    }

    // Reads an entry's three fields with any spacing: rows of 19 or 21 bytes are common.
    static bool LooseEntry(CosLexer& lexer, XrefEntry& entry) {
        const CosToken offset = lexer.Next();
        const CosToken generation = lexer.Next();
        const CosToken kind = lexer.Next();
        if (offset.kind != CosTokenKind::Integer || generation.kind != CosTokenKind::Integer) return false;
        if (kind.kind != CosTokenKind::Keyword || kind.text.size() != 1) return false;
        uint8_t byte;
        while (lexer.Reader().Peek(byte) && IsPdfSpace(byte)) lexer.Reader().Get(byte);
        return MakeEntry(offset.intValue, static_cast<int32_t>(generation.intValue), kind.text[0], entry);
    }

    static bool MakeEntry(int64_t offset, int32_t generation, char kind, XrefEntry& entry) {
        if (kind != 'n' && kind != 'f') return false;
        // No object stands at the start of a file; unused numbers are often written like this.
        const bool inUse = kind == 'n' && offset > 0;
        entry = {.offset = offset, .generation = generation, .kind = inUse ? XrefKind::InUse : XrefKind::Free};
        return true;
    }

    IPtr<IPdfDict> ReadXrefStream(CosLexer& lexer) {
        ParsedIndirectObject parsed;
        if (!ParseIndirectObject(lexer, parsed, lengths_)) return {};
        const IPtr<IPdfStreamObj> stream = AsStream(parsed.object);
        if (!stream || GetNameStr(stream->Get("Type")) != "XRef") return {};

        // A width that W does not give stays 1.
        std::array<int64_t, 3> widths{1, 1, 1};
        if (const IPtr<IPdfArray> w = AsArray(stream->Get("W"))) {
            for (uint32_t i = 0; i < 3 && i < w->Size(); ++i) widths[i] = GetIntOr(w->Get(i), 0);
        }
        // A field is collected in 64 bits, so 8 bytes are the most it can hold.
        if (std::any_of(widths.begin(), widths.end(), [](int64_t width) { return width < 0 || width > 8; })) return {};
        const auto rowSize = static_cast<size_t>(widths[0] + widths[1] + widths[2]);
        // Rows without bytes would use up no data, and a huge count would keep the loop running on
        // nothing.
        if (rowSize == 0) return {};

        // The allowance is a member and is passed by pointer, so the sections share one of 8388607
        // * 16 bytes instead of each getting its own.
        const std::string data = DecodeStreamFilters(stream, nullptr, nullptr, &decodedBytesLeft_);
        std::string_view rest = data;
        const auto readRows = [&](int64_t first, int64_t count) {
            for (int64_t i = 0; i < count; ++i) {
                if (rest.size() < rowSize) return false;
                Store(first, i, StreamEntry(rest, widths));
                rest.remove_prefix(rowSize);
            }
            return true;
        };
        const IPtr<IPdfArray> index = AsArray(stream->Get("Index"));
        // Without a usable Index the rows count from object 0 up to Size.
        bool isWhole = (index && index->Size() >= 2) || readRows(0, GetIntOr(stream->Get("Size"), 0));
        for (uint32_t i = 0; index && i + 1 < index->Size(); i += 2) {
            // Unlike &&, this still calls readRows after a failure. A last number without a
            // partner is ignored.
            isWhole &= readRows(GetIntOr(index->Get(i), 0), GetIntOr(index->Get(i + 1), 0));
        }
        if (!isWhole) table_->isComplete = false;
        // Too few rows can be a wrong count. With half a row left over, none of them is to be believed.
        return isWhole || rest.empty() ? stream : nullptr;
    }

    // Fields are big-endian. With widths 1, 2 and 1 the bytes 01 03 E8 00 give kind 1, offset 1000
    // and generation 0. For kind 2 the same fields hold the number of the object stream and the
    // index inside it.
    static XrefEntry StreamEntry(std::string_view row, const std::array<int64_t, 3>& widths) {
        std::array<uint64_t, 3> fields{};
        for (size_t field = 0; field < 3; ++field) {
            for (int64_t i = 0; i < widths[field]; ++i) {
                fields[field] = fields[field] << 8 | static_cast<uint8_t>(row[0]);
                row.remove_prefix(1);
            }
        }
        // A first field of no width means kind 1, as the PDF standard has it. Kinds other than 1
        // and 2 count as free.
        const uint64_t kind = widths[0] == 0 ? 1 : fields[0];
        XrefEntry entry{.offset = static_cast<int64_t>(fields[1]), .generation = static_cast<int32_t>(fields[2])};
        entry.kind = kind == 1 ? XrefKind::InUse : kind == 2 ? XrefKind::Compressed : XrefKind::Free;
        return entry;
    }

    const IPtr<IPdfStream> source_;
    std::unique_ptr<XrefTable> table_;
    StreamLengthSource lengths_;
    uint64_t decodedBytesLeft_ = uint64_t{kMaxObjectNumber} * 16;
    uint16_t section_ = 0;
    bool hidden_ = false;  // reading the stream of a hybrid section
};

}  // namespace

// Limit counts whole blocks of 4096, so the end is searched backwards from there. With 5000 as the
// highest number it starts at 8192 and comes down to 5001. Free entries count as well.
int32_t XrefTable::ObjectNumberLimit() const {
    int32_t limit = entries_.Limit();
    const XrefEntry* last = nullptr;
    while (limit > 0 && !((last = entries_.Find(limit - 1)) && last->kind != XrefKind::Missing)) --limit;
    return limit;
}

// Numbers listed here as free stay free, and free entries of the other table are not taken.
// Trailer, info and isComplete remain as they are.
void XrefTable::FillFrom(const XrefTable& other) {
    const int32_t limit = other.ObjectNumberLimit();
    for (int32_t objNum = 0; objNum < limit; ++objNum) {
        XrefEntry entry;
        if (other.Lookup(objNum, entry) && At(objNum)->kind == XrefKind::Missing) *At(objNum) = entry;
    }
}

std::vector<int32_t> XrefTable::InFileOrder() const {
    std::vector<std::tuple<int64_t, int32_t, int32_t>> places;  // offset, index in an object stream, number
    const int32_t limit = ObjectNumberLimit();
    for (int32_t objNum = 0; objNum < limit; ++objNum) {
        XrefEntry entry, container;
        if (!Lookup(objNum, entry)) continue;
        if (entry.kind == XrefKind::InUse) {
            places.emplace_back(entry.offset, -1, objNum);
        } else if (Lookup(static_cast<int32_t>(entry.offset), container)) {
            // A compressed object sorts at the place of its object stream, by its index. If stream
            // 7 at offset 500 holds objects 3 and 4, the order is 7, 3, 4, since the stream itself
            // has index -1. Objects whose stream cannot be found are left out.
            places.emplace_back(container.offset, entry.generation, objNum);
        }
    }
    std::ranges::sort(places);
    std::vector<int32_t> objNums;
    for (const auto& place : places) objNums.push_back(std::get<2>(place));
    return objNums;
}

// Disks and mails fill files up with zeros, any number of them.
static int64_t SizeWithoutPadding(const IPtr<IPdfStream>& source) {
    std::array<char, 4096> piece;
    for (int64_t end = source->Size(); end > 0;) {
        // Goes backwards piece by piece until one has a byte other than zero. Of 10000 bytes with
        // data up to 5000, the piece from 5904 is all zeros, and the one from 1808 finds its last
        // byte at 3191, which gives 5000.
        const int64_t start = std::max<int64_t>(end - std::ssize(piece), 0);
        source->Seek(start, 0);
        const std::string_view bytes(piece.data(), source->Read(piece.data(), static_cast<size_t>(end - start)));
        const size_t last = bytes.find_last_not_of('\0');
        if (last != bytes.npos) return start + static_cast<int64_t>(last) + 1;
        end = start;
    }
    return 0;
}

int64_t FindStartXref(const IPtr<IPdfStream>& source) {
    constexpr int64_t kLongestEnd = 1024;
    const int64_t size = SizeWithoutPadding(source);
    std::string tail(static_cast<size_t>(std::min(size, kLongestEnd)), '\0');
    source->Seek(size - static_cast<int64_t>(tail.size()), 0);
    tail.resize(source->Read(tail.data(), tail.size()));
    // A file changed by appending has several of these, and the last belongs to the newest
    // section.
    const size_t keyword = tail.rfind("startxref");
    if (keyword == std::string::npos) return -1;
    const size_t digits = tail.find_first_not_of("\t\n\r ", keyword + 9);
    int64_t offset = -1;
    // Without digits offset keeps its -1. Whether the number lies inside the file is checked by
    // ReadXrefSection.
    if (digits != std::string::npos) std::from_chars(tail.data() + digits, tail.data() + tail.size(), offset);
    return offset;
}

std::unique_ptr<XrefTable> LoadXref(const IPtr<IPdfStream>& source) {
    const int64_t newest = FindStartXref(source);
    return newest < 0 ? nullptr : XrefReader(source).Read(newest);
}

}  // namespace tavro
