/*
 * Rebuilds the cross-reference table of a PDF from its raw bytes, for use in place of the file's
 * own. RebuildXref loads the source into memory, and ObjectScanner collects the object headers in
 * file order, turns them into a table where the last header of a number wins, and then searches
 * the text for object streams, catalogues and trailers. The table is made twice when needed: the
 * first one resolves stream lengths, which show which headers lie inside stream data. The later
 * searches rely on the final headers and table, so the order of steps in Scan matters.
 */
#include <algorithm>
#include <array>
#include <charconv>
#include <string_view>

#include "engine/cos/object_parser.h"
#include "engine/cos/xref.h"

namespace tavro {
namespace {

// 4 GiB, the limit handed to ReadStreamIntoMemory.
constexpr int64_t kMaxScanSize = int64_t{1} << 32;

// The offset is that of the first digit of the object number, where a lexer must start to parse
// the object.
struct ObjectHeader {
    int32_t objNum;
    size_t offset;
};

// Declared lengths only: nothing is searched for.
class TableLengths : public StreamLengthSource {
  public:
    TableLengths(const IPtr<IPdfStream>& source, const XrefTable& table)
        : StreamLengthSource(source->Size()), source_(source), table_(table) {
        // The data may hold a whole PDF with "endstream" keywords of its own, so a search could
        // end too early.
        searchesForEnd = false;
    }
    // Reads the length from the object that the table gives for the number. That object is parsed
    // with this same source, so inside_ stops a length that leads to another indirect length, or
    // to itself: the inner call gets -1. A value that is not an integer gives -1 too.
    int64_t IndirectLength(int32_t objNum) override {
        XrefEntry entry;
        if (inside_ || !table_.Lookup(objNum, entry)) return -1;
        inside_ = true;
        CosLexer lexer(source_);
        lexer.Seek(entry.offset);
        ParsedIndirectObject length;
        ParseIndirectObject(lexer, length, *this);
        inside_ = false;
        return GetIntOr(length.object, -1);
    }

  private:
    const IPtr<IPdfStream> source_;
    // Must outlive this object. Scan replaces the table only after DropHeadersInsideStreams, which
    // owns the TableLengths, has returned.
    const XrefTable& table_;
    bool inside_ = false;
};

class ObjectScanner {
  public:
    // The source has to be a memory stream, as RebuildXref makes it, because bytes_ looks straight
    // into its memory.
    explicit ObjectScanner(const IPtr<IPdfStream>& source)
        : source_(source),
          bytes_(reinterpret_cast<const char*>(MemoryStreamBytes(source)), static_cast<size_t>(source->Size())) {}

    XrefScan Scan() {
        XrefScan scan;
        FindHeaders();
        // Must come before the table is made, or the cut-off version would win over the older one.
        DropCutOffUpdate();
        if (headers_.empty()) return scan;
        scan.table = TableOfHeaders();
        table_ = scan.table.get();
        // The first table still counts headers inside stream data. If some were dropped, it is
        // made anew and table_ must follow, since the assignment frees the table it pointed to.
        if (DropHeadersInsideStreams()) {
            scan.table = TableOfHeaders();
            table_ = scan.table.get();
        }
        scan.objectStreams = ObjectsThatSay("/ObjStm");
        scan.catalogs = ObjectsThatSay("/Catalog");
        scan.table->trailer = Trailer();
        return scan;
    }

  private:
    // Every "12 0 obj". What stands last in the file is the newest.
    void FindHeaders() {
        for (size_t at = bytes_.find("obj"); at != std::string_view::npos; at = bytes_.find("obj", at + 3)) {
            const uint8_t next = at + 3 < bytes_.size() ? static_cast<uint8_t>(bytes_[at + 3]) : uint8_t{' '};
            // Refuses words such as "object", but lets a digit follow directly, as in "7 0
            // obj123". The end of the file counts as white space.
            if (!IsPdfSpace(next) && !IsPdfDelimiter(next) && (next < '0' || next > '9')) continue;
            size_t position = at;
            int64_t generation, objNum;
            // Reads backwards, so the generation comes first. With "12 0 obj" at offset 100, "obj"
            // is found at 105, the generation moves position to 103 and the object number moves it
            // to 100. "endobj" fails here because no digits stand before it.
            if (!NumberBefore(position, generation) || !NumberBefore(position, objNum)) continue;
            if (objNum <= kMaxObjectNumber) headers_.push_back({static_cast<int32_t>(objNum), position});
        }
    }

    // Where a file ends in the middle of an object, an older version of it is worth more.
    void DropCutOffUpdate() {
        if (headers_.empty() || bytes_.find("endobj", headers_.back().offset) != std::string_view::npos) return;
        if (bytes_.find("trailer", headers_.back().offset) != std::string_view::npos) return;
        // Without an earlier version the damaged object stays, since a part is all there is of it.
        // With headers 1, 2, 1 the last one goes and the first becomes the newest.
        if (std::ranges::count(headers_, headers_.back().objNum, &ObjectHeader::objNum) > 1) headers_.pop_back();
    }

    // Headers are in file order, so a later version of an object overwrites the entry of an
    // earlier one.
    std::unique_ptr<XrefTable> TableOfHeaders() const {
        auto table = std::make_unique<XrefTable>();
        for (const auto& [objNum, offset] : headers_) {
            *table->At(objNum) = {.offset = static_cast<int64_t>(offset), .kind = XrefKind::InUse};
        }
        return table;
    }

    // A PDF file can lie unpacked inside another one, as an attachment. Its objects are not those of the file.
    bool DropHeadersInsideStreams() {
        TableLengths lengths(source_, *table_);
        std::vector<ObjectHeader> kept;
        for (size_t i = 0; i < headers_.size();) {
            const size_t start = headers_[i].offset;
            kept.push_back(headers_[i++]);
            const size_t next = i < headers_.size() ? headers_[i].offset : bytes_.size();
            const std::string_view text = bytes_.substr(start, next - start);
            // Parsing is needed only where "stream" appears and no "endstream" follows before the
            // next header: that header may then lie within the data. Other objects are passed over
            // cheaply.
            if (text.find("stream") == std::string_view::npos || text.find("endstream") != std::string_view::npos)
                continue;
            // If the data runs from 1000 to 9000, the headers at 1200 and 5000 are dropped and one
            // at 9020 stays. An end of 0 drops nothing.
            const size_t end = EndOfStreamData(start, lengths);
            while (i < headers_.size() && headers_[i].offset < end) ++i;
        }
        const bool dropped = kept.size() < headers_.size();
        headers_ = std::move(kept);
        return dropped;
    }

    // 0 when the stream's length is wrong.
    size_t EndOfStreamData(size_t header, TableLengths& lengths) {
        CosLexer lexer(source_);
        lexer.Seek(static_cast<int64_t>(header));
        ParsedIndirectObject parsed;
        if (!ParseIndirectObject(lexer, parsed, lengths)) return 0;
        const IPtr<IPdfStreamObj> stream = AsStream(parsed.object);
        if (!stream) return 0;
        const StreamBytes bytes(stream);  // they are a part of the file's own
        // Both pointers lie in the same memory, so their difference is the offset of the data in
        // the file.
        const size_t end = static_cast<size_t>(bytes.View().data() - bytes_.data()) + bytes.View().size();
        // The keyword has nine letters, so up to seven bytes, such as a line end, may stand
        // between the data and it.
        return bytes_.substr(end, 16).find("endstream") != std::string_view::npos ? end : 0;
    }

    // Steps back over white space and digits.
    bool NumberBefore(size_t& position, int64_t& number) const {
        size_t end = position;
        while (end > 0 && IsPdfSpace(static_cast<uint8_t>(bytes_[end - 1]))) --end;
        size_t start = end;
        while (start > 0 && bytes_[start - 1] >= '0' && bytes_[start - 1] <= '9') --start;
        // Fails without digits and for a number that does not fit into 64 bits. The position moves
        // in either case, so callers give up on the header after a failure.
        const auto [stop, error] = std::from_chars(bytes_.data() + start, bytes_.data() + end, number);
        position = start;
        return error == std::errc();
    }

    // The objects whose newest version holds a text, which their readers then check.
    std::vector<int32_t> ObjectsThatSay(std::string_view text) const {
        std::vector<int32_t> result;
        // The text can also be the start of a longer name, as "/XRef" is of "/XRefStm", and words
        // in a trailer are credited to the object before it.
        for (size_t at = bytes_.find(text); at != std::string_view::npos; at = bytes_.find(text, at + 1)) {
            const ObjectHeader* header = HeaderBefore(at);
            XrefEntry entry;
            if (!header || !table_->Lookup(header->objNum, entry)) continue;
            // The table holds the newest offset of a number, so a match in an older version is
            // passed over here.
            if (entry.offset != static_cast<int64_t>(header->offset)) continue;
            // Only one header of a number passes the check above, and its matches follow each
            // other, so comparing with the last result is enough to keep numbers unique.
            if (result.empty() || result.back() != header->objNum) result.push_back(header->objNum);
        }
        return result;
    }

    // The last header at or before the position, or null if there is none. The binary search needs
    // headers_ sorted by offset. With headers at 100 and 400, position 250 gives the one at 100.
    const ObjectHeader* HeaderBefore(size_t position) const {
        const auto next = std::upper_bound(headers_.begin(), headers_.end(), position,
                                           [](size_t at, const ObjectHeader& header) { return at < header.offset; });
        return next == headers_.begin() ? nullptr : &*(next - 1);
    }

    // The newest trailer that names a catalogue. What it lacks is taken from the others: without /Encrypt a protected
    // file would be read as if it were plain.
    IPtr<IPdfDict> Trailer() const {
        const std::vector<IPtr<IPdfDict>> candidates = Trailers();
        const auto newest = std::find_if(candidates.rbegin(), candidates.rend(),
                                         [](const IPtr<IPdfDict>& trailer) { return trailer->Has("Root"); });
        const IPtr<IPdfDict> result = NewPdfDict();
        // Fills in missing keys only, so whichever trailer is taken first has priority. Keys that
        // point to old sections, such as /Prev, are left behind.
        const auto take = [&](const IPtr<IPdfDict>& trailer) {
            for (const char* key : {"Root", "Encrypt", "ID", "Info"}) {
                if (!result->Has(key) && trailer->Has(key)) result->Set(key, trailer->Get(key));
            }
        };
        if (newest != candidates.rend()) take(*newest);
        // Goes from the newest to the oldest. If the newest trailer with /Root has no /Info, it
        // comes from the latest trailer that has one.
        std::for_each(candidates.rbegin(), candidates.rend(), take);
        // A trailer that gave /Root would also have been the place for /Encrypt, so the search is
        // for files where neither was found.
        if (!result->Has("Root") && !result->Has("Encrypt")) {
            if (const int32_t objNum = EncryptionDictionary()) result->Set("Encrypt", NewPdfRef(objNum, 0));
        }
        // Taken from the rebuilt table, not from a trailer, whose count may not match the objects
        // found.
        result->Set("Size", NewPdfInt(table_->ObjectNumberLimit()));
        return result;
    }

    // The object with the encryption dictionary, for a file that has no trailer left; 0 without one.
    int32_t EncryptionDictionary() const {
        StreamLengthSource lengths(source_->Size());
        for (const int32_t objNum : ObjectsThatSay("/Standard")) {
            const IPtr<IPdfDict> dict = Dictionary(objNum, lengths);
            // "/Standard" also begins names such as "/StandardEncoding", so the dictionary itself
            // has to confirm the match.
            if (dict && GetNameStr(dict->Get("Filter")) == "Standard" && dict->Has("U")) return objNum;
        }
        return 0;
    }

    // Null when the object cannot be parsed or holds no dictionary.
    IPtr<IPdfDict> Dictionary(int32_t objNum, StreamLengthSource& lengths) const {
        CosLexer lexer(source_);
        lexer.Seek(Offset(objNum));
        ParsedIndirectObject parsed;
        return ParseIndirectObject(lexer, parsed, lengths) ? AsDict(parsed.object) : nullptr;
    }

    // Callers pass numbers from ObjectsThatSay, which has already looked them up, so the result of
    // Lookup is not checked.
    int64_t Offset(int32_t objNum) const {
        XrefEntry entry;
        table_->Lookup(objNum, entry);
        return entry.offset;
    }

    // The trailers of tables and of cross-reference streams, in the order of the file.
    std::vector<IPtr<IPdfDict>> Trailers() const {
        // Offsets are kept beside the dictionaries because the two kinds of trailer are gathered
        // one after the other and sorted together at the end.
        std::vector<std::pair<size_t, IPtr<IPdfDict>>> found;
        CosLexer lexer(source_);
        StreamLengthSource lengths(source_->Size());
        for (size_t at = bytes_.find("trailer"); at != std::string_view::npos; at = bytes_.find("trailer", at + 7)) {
            lexer.Seek(static_cast<int64_t>(at + 7));
            if (const IPtr<IPdfDict> dict = AsDict(ParseCosObject(lexer, lengths))) found.emplace_back(at, dict);
        }
        // Without its keyword a trailer is a dictionary between objects.
        for (size_t at = bytes_.find("/Root"), tries = 8; found.empty() && at != std::string_view::npos && tries-- > 0;
             at = bytes_.find("/Root", at + 1)) {
            // Takes the first "<<" after the last "endobj" before /Root. Without such an "endobj"
            // both searches give npos, which is greater than at, and the place is skipped.
            const size_t start = bytes_.find("<<", bytes_.rfind("endobj", at));
            if (start > at) continue;
            lexer.Seek(static_cast<int64_t>(start));
            const IPtr<IPdfDict> dict = AsDict(ParseCosObject(lexer, lengths));
            if (dict && dict->Has("Root")) found.emplace_back(start, dict);
        }
        for (const int32_t objNum : ObjectsThatSay("/XRef")) {
            const IPtr<IPdfDict> dict = Dictionary(objNum, lengths);
            if (dict && GetNameStr(dict->Get("Type")) == "XRef") found.emplace_back(Offset(objNum), dict);
        }
        std::stable_sort(found.begin(), found.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
        std::vector<IPtr<IPdfDict>> result;
        for (auto& [offset, dict] : found) result.push_back(std::move(dict));
        return result;
    }

    // Keeps the memory alive that bytes_ points into.
    const IPtr<IPdfStream> source_;
    const std::string_view bytes_;
    // Sorted by offset; a number can occur several times, once for each version.
    std::vector<ObjectHeader> headers_;
    // Not owned: it points to the table in the XrefScan that Scan is filling.
    const XrefTable* table_ = nullptr;
};

}  // namespace

XrefScan RebuildXref(const IPtr<IPdfStream>& source) {
    const IPtr<IPdfStream> memory = ReadStreamIntoMemory(source, kMaxScanSize);
    // If the source could not be read into memory, the result is an empty scan.
    return memory ? ObjectScanner(memory).Scan() : XrefScan{};
}

}  // namespace tavro
