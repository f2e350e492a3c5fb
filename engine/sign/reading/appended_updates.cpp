/*
 * Walks the bytes behind the signed part once, front to back, and accepts them only as a run of
 * complete updates: objects, a cross-reference table or stream, startxref and %%EOF. The objects
 * of an update are collected on the way, and at its startxref they are held against what its
 * section lists. What one update leaves for the next is where its section begins, which objects
 * are no longer as signed, and the contents of object streams, so the order of reading matters.
 * Values are checked by a strict reader on a lexer with a position of its own, which is set before
 * each use and taken over afterwards.
 */
#include "engine/sign/reading/appended_updates.h"

#include <algorithm>
#include <charconv>
#include <map>
#include <optional>
#include <set>
#include <string_view>

#include "engine/cos/object_parser.h"
#include "engine/cos/object_source.h"
#include "engine/cos/xref.h"

namespace tavro {
namespace {

// Deeper nesting counts as malformed, which also bounds the recursion below.
constexpr int kDeepest = 500;

bool IsKeyword(const CosToken& token, std::string_view text) {
    return token.kind == CosTokenKind::Keyword && token.text == text;
}

// What a dictionary says of the stream behind it, or of the file.
struct Entries {
    // Holds the keys of other values too, so that a repeated key is noticed whatever it stands
    // for.
    std::set<std::string> keys;
    // Direct integers, and the object numbers of references without their generations.
    std::map<std::string, int64_t> numbers, references;
    std::string type;
};

// Reads a value and answers whether it is written as the standard wants it. Of a key that a dictionary has twice, some
// programs take the first value and some the last; with one and the same reference, that makes no difference.
class StrictReader {
  public:
    explicit StrictReader(CosLexer& lexer) : lexer_(lexer) {}

    // A reference is no value here: after "5" the rest of "5 0 R" is left over and refused by the
    // caller. Only dictionaries and arrays may hold one, and each looks for it itself.
    bool Value(int depth = 0) { return Value(lexer_.Next(), depth); }

    // The opening brackets have to be consumed already; the closing ones are consumed here.
    bool Dictionary(Entries& entries, int depth = 0) {
        if (depth == kDeepest) return false;
        std::map<std::string, std::pair<int64_t, int64_t>> references;
        while (true) {
            const CosToken key = lexer_.Next();
            if (key.kind == CosTokenKind::DictClose) return true;
            if (key.kind != CosTokenKind::Name) return false;
            const bool isRepeated = !entries.keys.insert(key.text).second;
            const CosToken value = lexer_.Next();
            // Behind a direct integer a name or the end has to follow, so a second integer can
            // only belong to a reference, as in /Length 12 0 R.
            if (value.kind == CosTokenKind::Integer && lexer_.Peek().kind == CosTokenKind::Integer) {
                const std::pair reference(value.intValue, lexer_.Next().intValue);
                if (!IsKeyword(lexer_.Next(), "R")) return false;
                // try_emplace keeps the first pair, to which later ones are compared: 1 0 R twice
                // passes, 1 0 R and 2 0 R do not. A key that had a direct value before is not
                // among the references, and fails as well.
                if (references.try_emplace(key.text, reference).first->second != reference ||
                    (isRepeated && !entries.references.contains(key.text))) {
                    return false;
                }
                entries.references[key.text] = value.intValue;
            } else if (isRepeated) {
                return false;
            } else if (!Value(value, depth)) {
                return false;
            } else if (value.kind == CosTokenKind::Integer) {
                entries.numbers[key.text] = value.intValue;
            } else if (key.text == "Type") {
                entries.type = value.text;
            }
        }
    }

  private:
    bool Value(const CosToken& token, int depth) {
        switch (token.kind) {
            case CosTokenKind::Name:
            case CosTokenKind::Integer:
            case CosTokenKind::Real:
            case CosTokenKind::LiteralString:
            case CosTokenKind::HexString:
                return true;
            case CosTokenKind::Keyword:
                return token.text == "true" || token.text == "false" || token.text == "null";
            case CosTokenKind::DictOpen: {
                Entries nested;
                return Dictionary(nested, depth + 1);
            }
            case CosTokenKind::ArrayOpen:
                return Array(depth + 1);
            // The end of the data comes here as well, so a dictionary or array that is never
            // closed is refused instead of read forever.
            default:
                return false;
        }
    }

    bool Array(int depth) {
        if (depth == kDeepest) return false;
        // Counts the integers directly before a token, since R needs two: [7 1 0 R] passes, while
        // [1 0 R 5 R] fails at the second R, where the count is back to 1.
        for (int integers = 0;;) {
            const CosToken token = lexer_.Next();
            if (token.kind == CosTokenKind::ArrayClose) return true;
            if (IsKeyword(token, "R") ? integers < 2 : !Value(token, depth)) return false;
            integers = token.kind == CosTokenKind::Integer ? integers + 1 : 0;
        }
    }

    CosLexer& lexer_;
};

class UpdateReader {
  public:
    UpdateReader(const IPtr<IPdfStream>& file, PdfParserContext& objects, int64_t signedLength,
                 const XrefTable& signedPlaces)
        : bytes_(reinterpret_cast<const char*>(MemoryStreamBytes(file)), static_cast<size_t>(file->Size())),
          at_(static_cast<size_t>(signedLength)),
          objects_(&objects),
          signedPlaces_(signedPlaces),
          lexer_(file) {
        // The last startxref of the signed bytes tells where their newest section begins; the
        // /Prev of the first update has to name the same place.
        const size_t last = bytes_.substr(0, at_).rfind("startxref");
        if (last != std::string_view::npos) previous_ = NumberAt(last + std::string_view("startxref").size());
    }

    bool ReadAll() {
        while (SkipSpace()) {
            if (!ReadUpdate()) return false;
        }
        // Asked only at the end, because comments and object streams raise the flag without
        // stopping the walk.
        return !isUnclear_;
    }

  private:
    // For an object in the file, its offset and generation; for a compressed one, the two fields
    // are used as the members of Section say.
    struct Place {
        int64_t offset = 0, generation = 0;
        friend bool operator==(const Place&, const Place&) = default;
    };
    struct XrefStream {
        int32_t number = 0;
        Entries entries;
    };
    // What the table of an update, or its cross-reference stream, says.
    struct Section {
        std::map<int64_t, Place> inUse;
        std::map<int64_t, Place> compressed;  // by the number of an object stream and the index in it
        // Free rows count as well: an object that an update deletes is no longer as signed, and no
        // number may have two rows.
        std::set<int64_t> named;
        Entries trailer;
    };

    bool ReadUpdate() {
        std::map<int64_t, Place> objects;
        std::map<int64_t, XrefStream> streams;  // by their offsets
        std::optional<Section> table;
        int64_t tableOffset = -1;
        while (SkipSpace()) {
            const auto start = static_cast<int64_t>(at_);
            if (Rest().starts_with("startxref")) {
                at_ += std::string_view("startxref").size();
                const int64_t newest = NumberAt(at_, &at_);
                // Not SkipSpace, which would take %%EOF for a comment and skip it.
                SkipBlanks();
                if (!Rest().starts_with("%%EOF")) return false;
                at_ += std::string_view("%%EOF").size();
                // With a table, startxref has to point to its keyword. Without one, it has to
                // point to a cross-reference stream of this very update, which is read only now,
                // when all objects are collected.
                if (table ? newest != tableOffset : !ReadXrefStream(streams, newest, table.emplace())) return false;
                const bool isListed = IsListed(objects, streams, *table, newest);
                // Only after IsListed, which compares /Prev with the old value.
                previous_ = newest;
                return isListed;
            }
            if (Rest().starts_with("xref")) {
                if (table || !ReadTable(table.emplace())) return false;
                tableOffset = start;
            } else if (!ReadObject(objects, streams)) {
                return false;
            }
        }
        // The data ended before a startxref, so the update is incomplete.
        return false;
    }

    // Checks both ways: what the section lists has to stand at its place, and what the update
    // wrote has to be listed there. On the way it marks what is no longer as signed.
    bool IsListed(const std::map<int64_t, Place>& objects, const std::map<int64_t, XrefStream>& streams,
                  const Section& main, int64_t offset) {
        const Entries& trailer = main.trailer;
        const auto number = [&](const char* key) {
            const auto found = trailer.numbers.find(key);
            return found == trailer.numbers.end() ? -1 : found->second;
        };
        if (number("Prev") != previous_ || !trailer.references.contains("Root")) return false;
        std::map<int64_t, Place> places = main.inUse, compressed = main.compressed;
        std::set<int64_t> named = main.named;
        int64_t hiddenOffset = -1;
        if (trailer.keys.contains("XRefStm")) {  // a hybrid file may hide new objects from readers of its time
            Section hidden;
            hiddenOffset = number("XRefStm");
            // /XRefStm goes with a table only, so a main section that is itself a stream is
            // refused.
            if (streams.contains(offset) || !ReadXrefStream(streams, hiddenOffset, hidden)) return false;
            // A hidden row may not contradict a row in use of the table, but may replace a free
            // one. It has to be about this update: the object, or the object stream around it, was
            // written here, or it still stands in its signed place.
            const auto isOwn = [&](int64_t object) {
                const auto packed = hidden.compressed.find(object);
                return !places.contains(object) &&
                       (objects.contains(packed == hidden.compressed.end() ? object : packed->second.offset) ||
                        (packed != hidden.compressed.end() && IsAsSigned(object, packed->second)));
            };
            if (!std::ranges::all_of(hidden.named, isOwn)) return false;
            // Nothing gets lost in merging: the check above has ruled out common numbers in use,
            // and a table has no compressed rows.
            places.merge(hidden.inUse);
            compressed.merge(hidden.compressed);
            named.merge(hidden.named);
        }
        // The set is sorted, so its last number decides: with /Size 20, 19 is the highest allowed.
        // A missing /Size reads as -1 and refuses any row.
        if (!named.empty() && *named.rbegin() >= number("Size")) return false;
        for (const int64_t object : named) {
            // A compressed row that merely repeats the signed place is no change. Any other row
            // marks its object for all later updates.
            const auto packed = compressed.find(object);
            if (packed == compressed.end() || !IsAsSigned(object, packed->second)) changed_.insert(object);
        }
        const auto isThere = [&](const auto& entry) { return StandsAt(entry.first, entry.second); };
        const auto isInside = [&](const auto& entry) { return StandsIn(entry.first, entry.second); };
        return std::ranges::all_of(places, isThere) && std::ranges::all_of(compressed, isInside) &&
               std::ranges::all_of(objects, [&](const auto& object) {
                   // An object written at 5000 with generation 0 needs a row in use with just
                   // these two numbers; a free row does not do.
                   const auto listed = places.find(object.first);
                   if (listed != places.end()) return listed->second == object.second;
                   // Not every cross-reference stream lists itself.
                   return object.second.offset == offset || object.second.offset == hiddenOffset;
               });
    }

    // Whether an object still stands where it was signed: for readers that know only one cross-reference stream, that
    // has to list what still holds.
    bool IsAsSigned(int64_t object, const Place& place) const {
        XrefEntry old;
        return !changed_.contains(object) && signedPlaces_.Lookup(static_cast<int32_t>(object), old) &&
               old.kind == XrefKind::Compressed && Place{old.offset, old.generation} == place;
    }

    // "12 0 obj"
    bool StandsAt(int64_t object, const Place& place) const {
        // The bytes have to match exactly, with single spaces. The place may lie in the signed
        // part too, as a section may repeat older rows.
        const std::string header = std::to_string(object) + ' ' + std::to_string(place.generation) + " obj";
        return object > 0 && place.offset > 0 && place.offset < std::ssize(bytes_) &&
               bytes_.substr(static_cast<size_t>(place.offset)).starts_with(header);
    }

    // Whether an object stands in an object stream at its place. Some programs go by the index alone, and others by the
    // number.
    bool StandsIn(int64_t object, const Place& place) {
        // Each object stream is decoded and checked once, when a row first names it.
        const auto [packed, isNew] = packed_.try_emplace(place.offset);
        if (isNew) {
            const IPtr<IPdfObj> stream = objects_.GetObject(static_cast<uint32_t>(place.offset));
            // The decoded data begins with /N pairs of object number and offset, and the values
            // follow.
            CosLexer lexer(NewMemoryPdfStreamFromString(objects_.GetDecodedStream(stream)));
            const int64_t count = objects_.IntKey(AsDict(stream), "N", 0);
            for (int64_t i = 0; i < std::min(count, int64_t{kMaxObjectNumber}); ++i) {
                const CosToken number = lexer.Next(), offset = lexer.Next();
                // The list stays shorter than /N then, and rows with a higher index fail below.
                if (number.kind != CosTokenKind::Integer || offset.kind != CosTokenKind::Integer) break;
                packed->second.push_back(number.intValue);
            }
            // What follows the pairs has to be well-formed values to the end. A bad one does not
            // fail this row but the whole run, through isUnclear_.
            StrictReader values(lexer);
            while (lexer.Peek().kind != CosTokenKind::End && !isUnclear_) isUnclear_ = !values.Value();
        }
        // The generation is the index here. If the pairs name objects 12 and 14, then 14 passes
        // with index 1 and fails with index 0.
        const auto index = static_cast<size_t>(place.generation);
        return index < packed->second.size() && packed->second[index] == object;
    }

    // Rows of exactly 20 bytes (ISO 32000-2, 7.5.4).
    bool ReadTable(Section& section) {
        at_ += std::string_view("xref").size();
        // Each round reads one subsection; the trailer keyword ends the loop, as it does not begin
        // with a digit.
        while (SkipBlanks() && IsDigit(Rest().front())) {
            const int64_t first = NumberAt(at_, &at_), count = NumberAt(at_, &at_);
            if (first < 0 || count < 0 || !SkipBlanks()) return false;
            // Many programs take that for a table that was meant to begin with 0, and number all its rows anew.
            if (first == 1 && Rest().substr(10).starts_with(" 65535 f")) return false;
            for (int64_t i = 0; i < count; ++i) {
                const std::string_view row = Rest().substr(0, 20);
                const auto isNumber = [&](size_t start, size_t size) {
                    return std::ranges::all_of(row.substr(start, size), IsDigit);
                };
                const std::string_view end = row.size() == 20 ? row.substr(18) : "";
                // A row looks like "0000005000 00000 n" and two bytes of line end. The end is
                // checked first because it is empty for a short row, which spares the indexing
                // behind it. Since a bad row stops the loop, a count that is far too large does no
                // harm.
                if (!(end == "\r\n" || end == " \n" || end == " \r") || row[10] != ' ' || row[16] != ' ' ||
                    !isNumber(0, 10) || !isNumber(11, 5) || (row[17] != 'n' && row[17] != 'f') ||
                    !section.named.insert(first + i).second) {
                    return false;
                }
                // Has to come before at_ moves on, as the generation is read 11 bytes behind the
                // start of the row.
                if (row[17] == 'n') section.inUse[first + i] = {NumberAt(at_), NumberAt(at_ + 11)};
                at_ += row.size();
            }
        }
        if (!Rest().starts_with("trailer")) return false;
        lexer_.Seek(static_cast<int64_t>(at_ + std::string_view("trailer").size()));
        const bool isRead =
            lexer_.Next().kind == CosTokenKind::DictOpen && StrictReader(lexer_).Dictionary(section.trailer);
        at_ = static_cast<size_t>(lexer_.Reader().Position());
        return isRead;
    }

    bool ReadObject(std::map<int64_t, Place>& objects, std::map<int64_t, XrefStream>& streams) {
        const auto offset = static_cast<int64_t>(at_);
        lexer_.Seek(offset);
        const CosToken number = lexer_.Next(), generation = lexer_.Next();
        // The same number twice in one update is refused, whatever the generations are.
        if (number.kind != CosTokenKind::Integer || generation.kind != CosTokenKind::Integer ||
            !IsKeyword(lexer_.Next(), "obj") ||
            !objects.insert({number.intValue, {offset, generation.intValue}}).second) {
            return false;
        }
        Entries entries;
        // The brackets are consumed here, and not by Value, to keep the entries: the data behind
        // needs /Length, and /Type tells a cross-reference stream.
        const bool isDictionary = lexer_.Peek().kind == CosTokenKind::DictOpen;
        if (isDictionary) lexer_.Next();
        if (isDictionary ? !StrictReader(lexer_).Dictionary(entries) : !StrictReader(lexer_).Value()) return false;
        at_ = static_cast<size_t>(lexer_.Reader().Position());
        SkipBlanks();
        if (isDictionary && Rest().starts_with("stream")) {
            if (!SkipData(entries)) return false;
            // Kept by offset, because startxref and /XRefStm name offsets and not object numbers.
            if (entries.type == "XRef") streams[offset] = {static_cast<int32_t>(number.intValue), entries};
        }
        SkipBlanks();
        if (!Rest().starts_with("endobj")) return false;
        at_ += std::string_view("endobj").size();
        return true;
    }

    // Only a true /Length ends the data at the same place for everybody.
    bool SkipData(const Entries& entries) {
        at_ += std::string_view("stream").size();
        // A line feed has to end the keyword, alone or after a carriage return. Otherwise at_ goes
        // to the end of the file, where no endstream can be found.
        at_ += Rest().starts_with("\r\n") ? 2 : Rest().starts_with('\n') ? 1 : Rest().size();
        const auto direct = entries.numbers.find("Length"), indirect = entries.references.find("Length");
        const int64_t length = direct != entries.numbers.end() ? direct->second
                               : indirect != entries.references.end()
                                   ? GetIntOr(objects_.GetObject(static_cast<uint32_t>(indirect->second)), -1)
                                   : -1;
        if (length < 0 || length > std::ssize(Rest())) return false;
        at_ += static_cast<size_t>(length);
        // One line end may stand before endstream without being counted: with a /Length of 100,
        // the keyword begins 100, 101 or 102 bytes after the start of the data.
        at_ += Rest().starts_with("\r\n") ? 2 : Rest().starts_with('\n') || Rest().starts_with('\r') ? 1 : 0;
        if (!Rest().starts_with("endstream")) return false;
        at_ += std::string_view("endstream").size();
        return true;
    }

    bool ReadXrefStream(const std::map<int64_t, XrefStream>& streams, int64_t offset, Section& section) {
        const auto found = streams.find(offset);
        const IPtr<IPdfStreamObj> stream =
            found != streams.end() ? XrefStreamAt(found->second.number, offset) : nullptr;
        if (!stream) return false;
        // The dictionary of a cross-reference stream is its trailer too; these are the entries as
        // the strict reader saw them.
        section.trailer = found->second.entries;
        const std::vector<double> widths = objects_.Numbers(stream->Get("W"));
        std::vector<double> index = objects_.Numbers(stream->Get("Index"));
        // Without /Index, the rows run from 0 up to /Size.
        if (index.empty()) index = {0, static_cast<double>(GetIntOr(stream->Get("Size"), 0))};
        // Eight bytes are what the 64 bits of a field can hold.
        const auto isWidth = [](double width) { return width >= 0 && width <= 8; };
        if (widths.size() != 3 || index.size() % 2 || !std::ranges::all_of(widths, isWidth)) return false;
        const std::string data = objects_.GetDecodedStream(stream);
        std::string_view rest = data;
        // Takes the next column off the row, highest byte first: the bytes 0x13 0x88 give 19 * 256
        // + 136 = 5000. A column of width 0 takes nothing and yields its default.
        const auto field = [&](size_t which, int64_t fallback) {
            const auto width = static_cast<size_t>(widths[which]);
            uint64_t value = 0;
            for (const char byte : rest.substr(0, width)) value = value << 8 | static_cast<uint8_t>(byte);
            rest.remove_prefix(width);
            return width ? static_cast<int64_t>(value) : fallback;
        };
        const auto rowSize = static_cast<size_t>(widths[0] + widths[1] + widths[2]);
        for (size_t i = 0; i < index.size(); i += 2) {
            for (int64_t row = 0; row < static_cast<int64_t>(index[i + 1]); ++row) {
                const int64_t object = static_cast<int64_t>(index[i]) + row;
                // Rows of no bytes would never use up the data, and the loop would run as long as
                // /Index says.
                if (!rowSize || rest.size() < rowSize || !section.named.insert(object).second) return false;
                // The order matters, since each call shortens the rest. With widths 1, 2 and 1,
                // the bytes 02 00 0F 01 put the object in object stream 15 at index 1.
                const int64_t kind = field(0, 1), where = field(1, 0), last = field(2, 0);
                if (kind > 2) return false;
                if (kind > 0) (kind == 1 ? section.inUse : section.compressed)[object] = {where, last};
            }
        }
        // Bytes left over mean that /Index and the data disagree.
        return rest.empty();
    }

    // The cross-reference stream of a section that a later one has replaced: the reader knows no object of it.
    IPtr<IPdfStreamObj> XrefStreamAt(int32_t number, int64_t offset) {
        lexer_.Seek(offset);
        ParsedIndirectObject parsed;
        StreamLengthSource lengths(std::ssize(bytes_));
        return ParseIndirectObject(lexer_, parsed, lengths) && parsed.objNum == number ? AsStream(parsed.object)
                                                                                       : nullptr;
    }

    static bool IsDigit(char byte) { return byte >= '0' && byte <= '9'; }
    // substr throws when at_ lies behind the end, so whoever moves it has to check first how much
    // is left.
    std::string_view Rest() const { return bytes_.substr(at_); }

    // -1 where no number stands.
    int64_t NumberAt(size_t position, size_t* end = nullptr) const {
        while (position < bytes_.size() && IsPdfSpace(static_cast<uint8_t>(bytes_[position]))) ++position;
        int64_t number = -1;
        // Without digits, stop stays at the start; with too many for 64 bits, it goes behind them.
        // Both give -1.
        const auto [stop, error] = std::from_chars(bytes_.data() + position, bytes_.data() + bytes_.size(), number);
        if (end) *end = static_cast<size_t>(stop - bytes_.data());
        return error == std::errc() ? number : -1;
    }

    bool SkipBlanks() {
        while (at_ < bytes_.size() && IsPdfSpace(static_cast<uint8_t>(bytes_[at_]))) ++at_;
        return at_ < bytes_.size();
    }
    // Comments too. Whoever searches a file for its objects finds them in there.
    bool SkipSpace() {
        while (SkipBlanks() && bytes_[at_] == '%') {
            const size_t end = std::min(bytes_.find_first_of("\r\n", at_), bytes_.size());
            const std::string_view comment = bytes_.substr(at_, end - at_);
            // Only raises the flag and reads on; ReadAll refuses in the end. The word obj also
            // catches endobj, and xref also startxref.
            for (const char* word : {"obj", "xref", "trailer"}) isUnclear_ |= comment.find(word) != comment.npos;
            at_ = end;
        }
        return at_ < bytes_.size();
    }

    // Only a view of the file's memory, which has to outlive the reader.
    const std::string_view bytes_;
    size_t at_;
    const ObjectSource objects_;
    const XrefTable& signedPlaces_;
    std::set<int64_t> changed_;  // by the updates that were read
    CosLexer lexer_;
    int64_t previous_ = -1;                           // where the section before this update begins
    std::map<int64_t, std::vector<int64_t>> packed_;  // the numbers in object streams
    bool isUnclear_ = false;
};

}  // namespace

bool AreUpdatesOrderly(const IPtr<IPdfStream>& file, PdfParserContext& objects, int64_t signedLength,
                       const XrefTable& signedPlaces) {
    return UpdateReader(file, objects, signedLength, signedPlaces).ReadAll();
}

}  // namespace tavro
