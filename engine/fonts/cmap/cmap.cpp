/*
 * Turns the text of a CMap into sorted tables, then uses them to cut strings into codes and to
 * find the CID of a code or a code for a CID. ParseCMap settles the parent and copies its
 * codespace before it reads the entries, and works out the lengths by first byte last, since these
 * depend on both. Nothing changes after that, so lookups take no lock. A code without an entry is
 * sought in the parent and then further up, while the copied codespace needs no such walk.
 */
#include "engine/fonts/cmap/cmap.h"

#include <algorithm>
#include <map>
#include <utility>

#include "engine/data/predefined_cmaps.h"
#include "engine/fonts/cmap/cmap_text.h"
#include "platform/base/numbers.h"

namespace tavro {
namespace {

constexpr size_t kMaxCodespaceRanges = 256;

// An odd digit counts as a whole byte, so <123> has two. Codes are held in 32 bits, hence at most
// four.
int BytesOfDigits(int digits) {
    return std::min((digits + 1) / 2, 4);
}

// Index 0 is the first byte written, the highest one: of 0x82A0 in two bytes it is 0x82.
uint8_t ByteAt(uint32_t code, int byteCount, int index) {
    return static_cast<uint8_t>(code >> 8 * (byteCount - 1 - index));
}

// How many bytes from the first on lie within the range's bounds.
int BytesWithin(const CodespaceRange& range, std::string_view bytes) {
    // Stops at the first byte out of bounds, so a whole code fits only when the count equals the
    // range's byteCount. Bytes that end too early give a smaller count as well.
    int count = 0;
    while (count < range.byteCount && static_cast<size_t>(count) < bytes.size()) {
        const auto byte = static_cast<uint8_t>(bytes[static_cast<size_t>(count)]);
        if (byte < ByteAt(range.low, range.byteCount, count) || byte > ByteAt(range.high, range.byteCount, count))
            break;
        ++count;
    }
    return count;
}

std::string BytesOf(uint32_t code, int byteCount) {
    std::string bytes;
    for (int i = 0; i < byteCount; ++i) bytes.push_back(static_cast<char>(ByteAt(code, byteCount, i)));
    return bytes;
}

std::string_view After(std::string_view text, std::string_view key) {
    const size_t at = text.find(key);
    return at == std::string_view::npos ? std::string_view() : text.substr(at + key.size());
}

// The text in the brackets behind a key, on the same line.
std::string ReadStringAfterKey(std::string_view text, std::string_view key) {
    const std::string_view rest = After(text, key);
    // A line break before the bracket means that this line has no value. Without a closing
    // bracket, substr cuts the huge length down to the rest of the text.
    const size_t open = rest.find_first_of("(\r\n");
    if (open == std::string_view::npos || rest[open] != '(') return {};
    return std::string(rest.substr(open + 1, rest.find(')', open) - open - 1));
}

int32_t ReadIntAfterKey(std::string_view text, std::string_view key) {
    CMapSection rest(After(text, key));
    uint32_t value = 0;
    // A missing key leaves an empty text, from which no number can be taken, so it comes to 0.
    return rest.TakeNumber(value) ? static_cast<int32_t>(value) : 0;
}

// "/90ms-RKSJ-H usecmap" gives "90ms-RKSJ-H".
std::string_view UsecmapParentName(std::string_view text) {
    // Without the keyword this searches the whole text, and the next line turns the result away.
    const size_t end = text.substr(0, text.find("usecmap")).find_last_not_of(" \t\r\n");
    if (text.find("usecmap") == std::string_view::npos || end == std::string_view::npos) return {};
    const std::string_view before = text.substr(0, end + 1);
    const size_t start = before.find_last_of("/ \t\r\n");
    return start != std::string_view::npos && before[start] == '/' ? before.substr(start + 1) : std::string_view();
}

constexpr std::string_view kIdentityText =
    "1 begincodespacerange <0000> <FFFF> endcodespacerange 1 begincidrange <0000> <FFFF> 0 endcidrange";

// LoadCMap has nothing for the Identity names, so a text is parsed that maps each two-byte code to
// itself. That text names no parent, which ends the recursion.
std::shared_ptr<const CMap> LoadParent(std::string_view name) {
    return name.starts_with("Identity-") ? ParseCMap(kIdentityText) : LoadCMap(name);
}

}  // namespace

void CMap::ReadCMapHeader(std::string_view text) {
    registry = ReadStringAfterKey(text, "/Registry");
    ordering = ReadStringAfterKey(text, "/Ordering");
    supplement = ReadIntAfterKey(text, "/Supplement");
    wMode = ReadIntAfterKey(text, "/WMode");
    // Needs parent_, so ParseCMap sets that before it reads the header.
    if (ordering.empty() && parent_) ordering = parent_->ordering;
    std::string_view version = After(text, "/CMapVersion");
    version.remove_prefix(std::min(version.find_first_not_of(" \t("), version.size()));
    cmapVersion = static_cast<float>(base::ParseReal(version.substr(0, version.find_first_of(" )\r\n"))).value_or(1));
}

void CMap::ParseCMapText(std::string_view text) {
    uint32_t low = 0, high = 0, cid = 0;
    int digits = 0, ignored = 0;
    // The codespace comes first because NoteLength holds the entries against it. The limit counts
    // the ranges copied from the parent too, and a range's length is that of its lower bound.
    ForEachCMapSection(text, "codespacerange", [&](CMapSection& section) {
        while (codespaceRanges_.size() < kMaxCodespaceRanges && section.TakeHex(low, digits) &&
               section.TakeHex(high, ignored)) {
            codespaceRanges_.push_back({BytesOfDigits(digits), low, high});
        }
    });
    const auto add = [&](std::vector<CidRange>& list, uint32_t last) {
        // Bounds in the wrong order are dropped, as Order and Find count on low <= high.
        if (last < low) return;
        list.push_back({low, last, cid & 0xFFFF});
        NoteLength(low, last, BytesOfDigits(digits));
    };
    // Some writers use the sections of a /ToUnicode map here.
    for (const std::string kind : {"bf", "cid"}) {
        // The bf ranges are collected before the cid ones, so where both cover a code, Order lets
        // the cid range win. An entry that can't be read ends its section.
        ForEachCMapSection(text, kind + "range", [&](CMapSection& section) {
            while (section.TakeHex(low, digits) && section.TakeHex(high, ignored) && section.TakeValue(cid)) {
                add(cidRanges_, high);
            }
        });
        ForEachCMapSection(text, kind + "char", [&](CMapSection& section) {
            while (section.TakeHex(low, digits) && section.TakeValue(cid)) add(singleCids_, low);
        });
    }
    Order(cidRanges_);
    Order(singleCids_);
}

// Remembers the length of entries that the codespace doesn't admit, or NextCode could cut their
// codes wrongly. With <00> to <80> as the only range, the entry <8140> <817E> sets the length for
// 0x81 to 2.
void CMap::NoteLength(uint32_t low, uint32_t high, int byteCount) {
    const std::string bytes = BytesOf(low, byteCount);
    for (const CodespaceRange& range : codespaceRanges_) {
        if (range.byteCount <= byteCount && BytesWithin(range, bytes) == range.byteCount) return;
    }
    // The counter is wider than a byte because a uint8_t would wrap at 0xFF and never end the
    // loop.
    for (size_t first = ByteAt(low, byteCount, 0); first <= ByteAt(high, byteCount, 0); ++first) {
        strayLengths_[first] = static_cast<uint8_t>(byteCount);
    }
}

// Sorts ranges by code. Where entries overlap, the later one counts and the earlier one keeps the rest.
void CMap::Order(std::vector<CidRange>& ranges) {
    const auto isNotBefore = [](const CidRange& a, const CidRange& b) { return a.high >= b.low; };
    if (std::adjacent_find(ranges.begin(), ranges.end(), isNotBefore) == ranges.end()) return;
    // The pieces in the map never overlap, so their upper ends also sort them by low, and
    // lower_bound finds the first one that can touch the new range.
    std::map<uint32_t, CidRange> byHigh;
    for (const CidRange& range : ranges) {
        for (auto old = byHigh.lower_bound(range.low); old != byHigh.end() && old->second.low <= range.high;) {
            // A copy, since erase destroys the piece. Up to two rests of it go back with CIDs that
            // still fit: if 10 to 50 start at CID 100 and a later entry takes 20 to 30, then 10 to
            // 19 keep 100, and 31 to 50 start at 100 + (31 - 10) = 121.
            const CidRange cut = old->second;
            old = byHigh.erase(old);
            if (cut.low < range.low) byHigh[range.low - 1] = {cut.low, range.low - 1, cut.firstCid};
            if (cut.high > range.high) {
                byHigh[cut.high] = {range.high + 1, cut.high, cut.firstCid + (range.high + 1 - cut.low)};
            }
        }
        byHigh[range.high] = range;
    }
    ranges.clear();
    for (const auto& [high, range] : byHigh) ranges.push_back(range);
}

// The first range that holds the whole code decides. Otherwise the one that agrees with the most
// leading bytes does, the shorter at a tie: with <00> to <80> and <8140> to <9FFC>, the bytes 81
// 20 are taken as one code of two.
int CMap::LengthOfCode(std::string_view rest) const {
    int length = 0, most = -1;
    for (const CodespaceRange& range : codespaceRanges_) {
        const int within = BytesWithin(range, rest);
        if (within == range.byteCount) return range.byteCount;
        if (within < most || (within == most && range.byteCount >= length)) continue;
        most = within;
        length = range.byteCount;
    }
    // An entry outside the codespace goes before the closest range, but not before a whole fit.
    // The result is at least 1, or the loops over a string would never end.
    const int stray = strayLengths_[static_cast<uint8_t>(rest[0])];
    return stray ? stray : std::max(length, 1);
}

// Saves NextCode the search where the first byte alone settles the length. A stray entry, or
// ranges of different lengths that share the byte, leave 0.
void CMap::PrepareLengths() {
    for (int byte = 0; byte < 256; ++byte) {
        const char first = static_cast<char>(byte);
        int length = 0;
        bool isClear = strayLengths_[byte] == 0;
        for (const CodespaceRange& range : codespaceRanges_) {
            if (BytesWithin(range, {&first, 1}) == 0) continue;
            isClear = isClear && (length == 0 || length == range.byteCount);
            length = range.byteCount;
        }
        // No range takes this byte, so the bytes behind it can't change the result.
        if (length == 0) length = LengthOfCode({&first, 1});
        lengthByFirstByte_[byte] = static_cast<uint8_t>(isClear ? length : 0);
    }
}

CMap::Code CMap::NextCode(std::string_view bytes, size_t& position) const {
    const std::string_view rest = bytes.substr(position);
    const int known = lengthByFirstByte_[static_cast<uint8_t>(rest[0])];
    // A code cut off by the end of the string is taken with the bytes that are left.
    const auto length = std::min(static_cast<size_t>(known ? known : LengthOfCode(rest)), rest.size());
    Code code{.value = 0, .byteCount = static_cast<int>(length)};
    for (char byte : rest.substr(0, length)) code.value = code.value << 8 | static_cast<uint8_t>(byte);
    position += length;
    return code;
}

const CMap::CidRange* CMap::Find(const std::vector<CidRange>& ranges, uint32_t code) {
    // Finds the first range that starts behind the code. Only the one before it can hold the code,
    // because Order left the ranges sorted and apart.
    const auto behind = std::upper_bound(ranges.begin(), ranges.end(), code,
                                         [](uint32_t value, const CidRange& range) { return value < range.low; });
    if (behind == ranges.begin() || std::prev(behind)->high < code) return nullptr;
    return &*std::prev(behind);
}

int32_t CMap::CodeToCid(uint32_t code) const {
    for (const CMap* map = this; map; map = map->parent_.get()) {
        // A match here hides what the parent says. If <20> to <7E> start at CID 1, code 0x41 gives
        // 1 + 0x21 = 34.
        const CidRange* range = Find(map->singleCids_, code);
        if (!range) range = Find(map->cidRanges_, code);
        if (range) return static_cast<int32_t>(range->firstCid + (code - range->low));
    }
    return -1;
}

bool CMap::AppendCodeOf(uint32_t cid, std::string& bytes) const {
    for (const CMap* map = this; map; map = map->parent_.get()) {
        for (const auto* list : {&map->singleCids_, &map->cidRanges_}) {
            for (const CidRange& range : *list) {
                // The first test keeps the subtraction from wrapping below zero.
                if (cid < range.firstCid || cid - range.firstCid > range.high - range.low) continue;
                const uint32_t code = range.low + (cid - range.firstCid);
                if (CodeToCid(code) != static_cast<int32_t>(cid)) continue;  // has another meaning in a vertical map
                // These ranges serve for a parent's codes too, since they include the parent's
                // own.
                for (const CodespaceRange& space : codespaceRanges_) {
                    // Widened because four bytes mean a shift by 32, which is undefined for a
                    // 32-bit value. BytesOf would drop the high bytes of a code too large for the
                    // range.
                    if (uint64_t{code} >> 8 * space.byteCount != 0) continue;
                    const std::string written = BytesOf(code, space.byteCount);
                    if (BytesWithin(space, written) != space.byteCount) continue;
                    bytes += written;
                    return true;
                }
            }
        }
    }
    return false;
}

std::vector<uint16_t> CMap::SplitCodes(std::string_view bytes) const {
    std::vector<uint16_t> cids;
    for (size_t position = 0; position < bytes.size();) {
        // NextCode moves the position in any case, so a code without a CID still uses up its
        // bytes.
        const int32_t cid = CodeToCid(NextCode(bytes, position).value);
        if (cid >= 0) cids.push_back(static_cast<uint16_t>(cid));
    }
    return cids;
}

std::vector<uint32_t> CMap::SplitCodeValues(std::string_view bytes) const {
    std::vector<uint32_t> codes;
    for (size_t position = 0; position < bytes.size();) codes.push_back(NextCode(bytes, position).value);
    return codes;
}

std::shared_ptr<const CMap> LoadCMap(std::string_view name) {
    static SharedByName<CMap> loaded;
    const std::string_view text = name.starts_with("Adobe-") ? std::string_view() : LoadPredefinedCMapText(name);
    // Parsing can come back to this function for a parent's name, which works because Get holds no
    // lock while it loads.
    return text.empty() ? nullptr : loaded.Get(name, [&] { return ParseCMap(text); });
}

std::shared_ptr<const CMap> ParseCMap(std::string_view text, std::shared_ptr<const CMap> parent) {
    auto map = std::make_shared<CMap>();
    // A parent passed in goes before one that the text names.
    map->parent_ = parent ? std::move(parent) : LoadParent(UsecmapParentName(text));
    if (map->parent_) {
        map->codespaceRanges_ = map->parent_->codespaceRanges_;
        std::copy(std::begin(map->parent_->strayLengths_), std::end(map->parent_->strayLengths_), map->strayLengths_);
    }
    map->ReadCMapHeader(text);
    map->ParseCMapText(text);
    // With a parent, a map without entries of its own is still of use, for example to change only
    // the writing mode.
    if (!map->parent_ && map->cidRanges_.empty() && map->singleCids_.empty()) return nullptr;
    map->PrepareLengths();
    return map;
}

}  // namespace tavro
