/*
 * Writes a smaller CFF program out of an existing one, for three kinds of subset that share one
 * class. It first runs the charstrings of the wanted glyphs to learn which subroutines and further
 * glyphs they use, then reads the Private DICTs, and at last lays out the new program: header,
 * names, top dictionary, strings, global subroutines, and behind them the tables that the top
 * dictionary points to. That order counts, as the later steps use members that the earlier ones
 * fill. A check that fails gives an empty string.
 */
#include "engine/fonts/cff/cff_subset.h"

#include <algorithm>
#include <initializer_list>

#include "engine/fonts/cff/cff_font.h"
#include "engine/fonts/cff/type2_charstring.h"
#include "platform/base/byte_order.h"

namespace tavro {

namespace {

constexpr char kEndChar = 14;  // a charstring that draws nothing

// Offsets count from 1, so the last one is the total length plus 1, and it decides how wide all of
// them are: 254 bytes of elements end at 255 and need one byte per offset, 255 bytes end at 256
// and need two. An index without elements is its count alone.
std::string BuildCffIndex(const std::vector<std::string>& elements) {
    size_t size = 1;
    for (const std::string& element : elements) size += element.size();
    const unsigned offsetSize = size <= 0xFF ? 1 : size <= 0xFFFF ? 2 : size <= 0xFFFFFF ? 3 : 4;
    std::string index;
    base::AppendBigEndian(index, static_cast<uint32_t>(elements.size()), 2);
    if (elements.empty()) return index;
    index.reserve(3 + (elements.size() + 1) * offsetSize + size);
    base::AppendBigEndian(index, offsetSize, 1);
    uint32_t offset = 1;
    base::AppendBigEndian(index, offset, offsetSize);
    for (const std::string& element : elements) {
        offset += static_cast<uint32_t>(element.size());
        base::AppendBigEndian(index, offset, offsetSize);
    }
    for (const std::string& element : elements) index += element;
    return index;
}

// Numbers always take five bytes, so that a dictionary's length is known before its offsets are.
std::string DictEntry(int32_t key, std::initializer_list<size_t> operands) {
    // The key is split as ParseCffDict joined it: 1236 becomes the bytes 12 and 36, while 19 stays
    // one byte.
    std::string entry;
    for (size_t operand : operands) {
        entry += '\x1D';
        base::AppendBigEndian(entry, static_cast<uint32_t>(operand), 4);
    }
    if (key >= 1200) entry += '\x0C';
    entry += static_cast<char>(key % 1200);
    return entry;
}

// Copies entries byte for byte and in their old order, which matters for a CID-keyed font: its ROS
// entry has to stay first.
std::string EntriesWithout(const CffDict& dict, std::initializer_list<int32_t> keys) {
    std::string entries;
    for (const CffDictEntry& entry : dict) {
        if (std::find(keys.begin(), keys.end(), entry.key) == keys.end()) entries += entry.bytes;
    }
    return entries;
}

// Subroutines are called by number: those that nobody calls stay as empty places.
std::string CalledOnly(const CffIndex& subrs, const std::vector<bool>& called) {
    // The count stays the same as well, because the bias that a call adds to its number depends on
    // it. Only when nothing is called can the whole index shrink to an empty one.
    std::vector<std::string> elements;
    if (std::find(called.begin(), called.end(), true) != called.end()) elements.resize(subrs.Size());
    for (uint32_t i = 0; i < elements.size(); ++i) {
        if (called[i]) elements[i] = subrs[i];
    }
    return BuildCffIndex(elements);
}

// Only the first kind closes the gaps between kept glyphs; the other two write every glyph and
// differ in the fonts they accept.
enum class SubsetKind { CidRenumbered, CidInPlace, Named };

// Good for one call of Subset, which adds to the vectors without emptying them.
class CffSubsetter {
  public:
    CffSubsetter(std::string_view data, SubsetKind kind) : data_(data), font_(data), kind_(kind) {}

    std::string Subset(const std::vector<uint16_t>& glyphs) {
        if (!font_.IsValid() || font_.IsCidKeyed() == (kind_ == SubsetKind::Named)) return {};
        CffIndex names, topDicts, strings;
        if (!ReadCffIndex(data_, static_cast<uint8_t>(data_[2]), names) ||
            !ReadCffIndex(data_, names.End(), topDicts) || !ReadCffIndex(data_, topDicts.End(), strings) ||
            !IsWhole(font_.CharStrings()) || !IsWhole(font_.GlobalSubrs())) {
            return {};
        }
        ChooseGlyphs(glyphs);
        // The other kinds write all glyphs anyway, so the count says nothing about them.
        if (kind_ == SubsetKind::CidRenumbered && written_.size() == font_.GlyphCount()) return {};
        const CffDict top = ParseCffDict(topDicts[0]);
        if (!ReadPrivateDicts(top)) return {};

        const auto stretch = [&](uint64_t from, uint64_t to) {
            return std::string(data_.substr(static_cast<size_t>(from), static_cast<size_t>(to - from)));
        };
        // The new header is four bytes long, whatever the old one was. The length is given because
        // the literal has a zero byte inside.
        const std::string head = std::string("\1\0\4\4", 4) + stretch(static_cast<uint8_t>(data_[2]), names.End());
        // The strings are copied whole, since the dictionaries and the charset refer to them by
        // number.
        const std::string middle =
            stretch(topDicts.End(), strings.End()) + CalledOnly(font_.GlobalSubrs(), calledGlobals_);
        // Breaks a circle: the positions depend on the length of the top dictionary that holds
        // them. A trial with zeros is as long as the final one, so if head, top index and middle
        // take 20, 60 and 100 bytes, the tail starts at 180.
        const size_t topSize = BuildCffIndex({TopDict(top, {})}).size();
        Places places;
        const std::string tail = WriteTail(head.size() + topSize + middle.size(), places);
        return head + BuildCffIndex({TopDict(top, places)}) + middle + tail;
    }

  private:
    struct Places {
        size_t charset = 0, select = 0, charStrings = 0, fonts = 0, privateDict = 0;
    };
    struct PrivateDict {
        std::string fontEntries;  // of the Font DICT around it
        std::string data;
        std::string subrs;
    };

    // ReadCffIndex accepts an index whose elements are cut off, but a subset is not made from one.
    bool IsWhole(const CffIndex& index) const { return index.End() <= data_.size(); }

    // Marks what the glyphs need besides themselves: subroutines, and the parts of accented letters.
    void ChooseGlyphs(std::vector<uint16_t> waiting) {
        const std::vector<CffFdRecord>& dicts = font_.FontDicts();
        calledGlobals_.resize(font_.GlobalSubrs().Size());
        for (const CffFdRecord& dict : dicts) calledLocals_.emplace_back(dict.localSubrs.Size());
        isKept_.resize(font_.GlyphCount());
        waiting.push_back(0);
        while (!waiting.empty()) {
            const uint16_t glyph = waiting.back();
            waiting.pop_back();
            // The second test also ends the loop for accented letters that name each other as
            // parts.
            if (glyph >= isKept_.size() || isKept_[glyph]) continue;
            isKept_[glyph] = true;
            const uint32_t dict = font_.FontDictOf(glyph);
            base::GlyphOutline outline;
            // The outline is thrown away; the charstring is run for the subroutines it marks and
            // the accented parts it reports.
            CharstringPen pen(Matrix{}, outline);
            const CalledSubrs called{calledGlobals_, calledLocals_[dict]};
            const Type2Result result = RunType2Charstring(font_.CharStrings()[glyph], font_.GlobalSubrs(),
                                                          dicts[dict].localSubrs, pen, &called);
            if (!result.accented) continue;
            for (double code : {result.accented->baseCode, result.accented->accentCode}) {
                const int32_t part = GlyphIndexForCode(font_, code);
                if (part >= 0) waiting.push_back(static_cast<uint16_t>(part));
            }
        }
        // Ascending, so .notdef stays first. With 3 and 7 wanted, the renumbered kind writes 0, 3
        // and 7, and old glyph 7 becomes glyph 2.
        for (uint32_t glyph = 0; glyph < isKept_.size(); ++glyph) {
            if (isKept_[glyph] || kind_ != SubsetKind::CidRenumbered) written_.push_back(glyph);
        }
    }

    bool ReadPrivateDicts(const CffDict& top) {
        CffIndex fonts;
        const bool hasFonts = font_.IsCidKeyed() && ReadCffIndex(data_, CffOffset(top, kCffFdArray), fonts);
        // Both lists are used with the same numbers below, so they must match one to one. All Font
        // DICTs are kept, which leaves the numbers from FontDictOf valid.
        if (font_.IsCidKeyed() && (!hasFonts || fonts.Size() != font_.FontDicts().size())) return false;
        for (uint32_t i = 0; i < font_.FontDicts().size(); ++i) {
            const CffDict dict = hasFonts ? ParseCffDict(fonts[i]) : top;
            PrivateDict result;
            if (hasFonts) result.fontEntries = EntriesWithout(dict, {kCffPrivate});
            const std::vector<double>* place = FindCffOperands(dict, kCffPrivate);  // size, offset
            // Tested as doubles, before the conversion to an integer, which is undefined for
            // values out of range.
            const auto isInside = [&](double value) {
                return value >= 0 && value <= static_cast<double>(data_.size());
            };
            if (!place || place->size() < 2 || !isInside((*place)[0]) || !isInside((*place)[1])) return false;
            const auto start = static_cast<uint64_t>((*place)[1]);
            base::BigEndianReader reader(data_, start);
            const CffDict own = ParseCffDict(reader.Bytes(static_cast<uint64_t>((*place)[0])));
            if (reader.Short()) return false;
            result.data = EntriesWithout(own, {kCffSubrs});
            if (FindCffOperands(own, kCffSubrs)) {
                const CffIndex& subrs = font_.FontDicts()[i].localSubrs;
                if (subrs.End() == 0 || !IsWhole(subrs)) return false;
                // The offset counts from the start of the Private DICT, and the subroutines follow
                // right behind it. So it is the length with this entry included: 30 bytes of other
                // entries and 6 for this one give 36.
                result.data += DictEntry(kCffSubrs, {result.data.size() + DictEntry(kCffSubrs, {0}).size()});
                result.subrs = CalledOnly(subrs, calledLocals_[i]);
            }
            privateDicts_.push_back(std::move(result));
        }
        return true;
    }

    // An encoding has no use here: a composite font reaches its glyphs by CID or index.
    std::string TopDict(const CffDict& top, const Places& places) const {
        std::string dict =
            EntriesWithout(top, {kCffCharset, kCffEncoding, kCffCharStrings, kCffPrivate, kCffFdArray, kCffFdSelect});
        dict += DictEntry(kCffCharset, {places.charset}) + DictEntry(kCffCharStrings, {places.charStrings});
        if (!font_.IsCidKeyed())
            return dict + DictEntry(kCffPrivate, {privateDicts_[0].data.size(), places.privateDict});
        return dict + DictEntry(kCffFdSelect, {places.select}) + DictEntry(kCffFdArray, {places.fonts});
    }

    // Writes all that the top dictionary leads to.
    std::string WriteTail(size_t start, Places& places) const {
        std::string tail;
        const auto here = [&] { return start + tail.size(); };
        places.charset = here();
        tail += Charset();
        if (font_.IsCidKeyed()) {
            places.select = here();
            // Format 0: one byte for each written glyph, the number of its Font DICT.
            tail += '\0';
            for (uint32_t glyph : written_) tail += static_cast<char>(font_.FontDictOf(glyph));
        }
        places.charStrings = here();
        std::vector<std::string> charStrings;
        for (uint32_t glyph : written_) {
            charStrings.emplace_back(isKept_[glyph] ? font_.CharStrings()[glyph] : std::string_view());
            // A charstring may not be empty, so a blank glyph gets the one operator that ends it.
            if (charStrings.back().empty()) charStrings.back() = kEndChar;
        }
        tail += BuildCffIndex(charStrings);

        std::vector<std::string> fonts;
        for (const PrivateDict& dict : privateDicts_) {
            places.privateDict = here();
            fonts.push_back(dict.fontEntries + DictEntry(kCffPrivate, {dict.data.size(), places.privateDict}));
            // Nothing may come between these two, as the offset in the Private DICT relies on it.
            // The size in the entry above leaves the subroutines out.
            tail += dict.data + dict.subrs;
        }
        places.fonts = here();
        // Written last, since the Font DICTs hold the positions of the Private DICTs.
        if (font_.IsCidKeyed()) tail += BuildCffIndex(fonts);
        return tail;
    }

    // Runs of names or CIDs that follow each other; .notdef is not among them.
    std::string Charset() const {
        // Format 2: each run is its first number and how many follow it, two bytes each. The
        // numbers 5, 6, 7 and 20 give the pairs 5, 2 and 20, 0.
        std::string charset = "\2";
        for (size_t i = 1; i < written_.size();) {
            const uint32_t first = font_.CharsetId(written_[i]);
            size_t run = 1;
            while (i + run < written_.size() && font_.CharsetId(written_[i + run]) == first + run) ++run;
            base::AppendBigEndian(charset, first, 2);
            base::AppendBigEndian(charset, static_cast<uint32_t>(run - 1), 2);
            i += run;
        }
        return charset;
    }

    std::string_view data_;
    const CffFont font_;
    const SubsetKind kind_;
    std::vector<bool> isKept_, calledGlobals_;
    std::vector<std::vector<bool>> calledLocals_;  // by Font DICT
    std::vector<uint32_t> written_;                // old glyphs in their new order
    std::vector<PrivateDict> privateDicts_;
};

}  // namespace

std::string SubsetCidCff(std::string_view cff, const std::vector<uint16_t>& glyphs) {
    return CffSubsetter(cff, SubsetKind::CidRenumbered).Subset(glyphs);
}

std::string SubsetCidCff2(std::string_view cff, const std::vector<uint16_t>& glyphs) {
    return CffSubsetter(cff, SubsetKind::CidInPlace).Subset(glyphs);
}

std::string SubsetCff(std::string_view cff, const std::vector<uint16_t>& glyphs) {
    return CffSubsetter(cff, SubsetKind::Named).Subset(glyphs);
}

}  // namespace tavro
