/*
 * Replaces glyphs in a run by the rules of a font's GSUB table, such as ligatures and forms that
 * depend on context. The constructor turns the table into lookups_ and features_, pairs of tag and
 * lookup number; the lookups hold views of the font's bytes, which must outlive the object. Apply
 * and ApplyForm pick lookups by tag, ApplyAlong moves each along the run, and ApplyAt tries its
 * subtables at one place. A context rule calls ApplyAt again for its actions, so lookups nest. The
 * Replace methods return the place to go on from, or nothing when they left the run alone.
 */
#include "engine/fonts/sfnt/glyph_substitution.h"

#include <algorithm>

#include "platform/base/byte_order.h"

namespace tavro {

namespace {

using base::FourCharacterTag;

// The subtable limit counts over all lookups together, and the growth limit holds for one pass of
// one lookup along the run.
constexpr size_t kMaxSubtables = 100000, kMaxFeatures = 10000, kMaxRunGrowth = 10000;
// Spent by each subtable, ligature and context rule that is tried, so nested lookups draw on the
// same budget as the lookup that called them.
constexpr uint32_t kMaxSteps = 5000000;
// ApplyAt refuses a depth above this, so lookups nest at most nine deep, from 0 to 8.
constexpr int kMaxDepth = 8;

// Numbers as they stand in the font. Type 3 has no name here, so such a lookup falls to the
// default in ApplyAt and changes nothing.
enum LookupType : uint32_t {
    kSingle = 1,
    kMultiple = 2,
    kLigature = 4,
    kContext = 5,
    kChainedContext = 6,
    kExtension = 7,
    kBackwards = 8,
};

// Bits of a lookup's flags. The last one is a mask: the high byte holds a number, the one class of
// marks that counts.
enum LookupFlag : uint32_t {
    kIgnoreBases = 2,
    kIgnoreLigatures = 4,
    kIgnoreMarks = 8,
    kUseMarkSet = 16,
    kMarkClass = 0xFF00,
};

// Values of the glyph class definition in GDEF. A glyph that it doesn't list has class 0 and is
// never skipped.
enum GlyphClass : uint32_t { kBase = 1, kLigatureGlyph = 2, kMark = 3 };

uint16_t U16(std::string_view data, uint64_t position) {
    return base::BigEndianReader(data, position).U16();
}

// Offsets count from the structure that holds them, so each structure is a view that begins where it does.
std::string_view At(std::string_view data, uint32_t offset) {
    // An offset of 0 means that the structure is absent. The view runs on to the end of the data,
    // as the structure's own length isn't known here.
    return offset == 0 || offset >= data.size() ? std::string_view() : data.substr(offset);
}
std::string_view Follow(std::string_view data, uint64_t position) {
    return At(data, U16(data, position));
}

// Of records in the order of the glyph that each begins with: the last one that begins with this glyph or one before
// it.
std::optional<uint32_t> FindRecord(std::string_view table, uint64_t start, uint32_t count, uint32_t size,
                                   uint16_t glyph) {
    // Ends with `low` as the number of records that begin at or before the glyph. With records at
    // 10, 20 and 30, glyph 25 gives low = 2 and so record 1; glyph 5 gives 0 and so none.
    uint32_t low = 0, high = count;
    while (low < high) {
        const uint32_t middle = (low + high) / 2;
        if (U16(table, start + uint64_t{size} * middle) <= glyph) {
            low = middle + 1;
        } else {
            high = middle;
        }
    }
    return low == 0 ? std::nullopt : std::optional<uint32_t>(low - 1);
}

// The glyph's position among all that the table covers, which other tables use as an index. Format
// 1 lists single glyphs in 2 bytes each, format 2 ranges in 6 bytes: first, last, and the index of
// the first.
std::optional<uint32_t> CoverageIndex(std::string_view coverage, uint16_t glyph) {
    const uint32_t format = U16(coverage, 0);
    if (format != 1 && format != 2) return std::nullopt;
    const uint32_t size = format == 1 ? 2 : 6;
    const std::optional<uint32_t> record = FindRecord(coverage, 4, U16(coverage, 2), size, glyph);
    if (!record) return std::nullopt;
    base::BigEndianReader reader(coverage, 4 + uint64_t{size} * *record);
    const uint16_t first = reader.U16();
    if (format == 1) return first == glyph ? record : std::nullopt;
    const uint16_t last = reader.U16(), index = reader.U16();
    // A range from 40 to 45 whose first index is 7 gives 7 + 42 - 40 = 9 for glyph 42. A glyph
    // behind the range's end lies in a gap and isn't covered.
    return glyph <= last ? std::optional<uint32_t>(index + glyph - first) : std::nullopt;
}

// Format 1 is an array of classes from a first glyph on, format 2 a sorted list of ranges.
// Whatever neither names has class 0, which is a class that rules can ask for.
uint32_t ClassOf(std::string_view classes, uint16_t glyph) {
    const uint32_t format = U16(classes, 0);
    if (format == 1) {
        const uint32_t first = U16(classes, 2), count = U16(classes, 4);
        return glyph >= first && glyph - first < count ? U16(classes, 6 + 2 * uint64_t{glyph - first}) : 0;
    }
    if (format != 2) return 0;
    const std::optional<uint32_t> record = FindRecord(classes, 4, U16(classes, 2), 6, glyph);
    if (!record) return 0;
    // Starts 2 bytes into the record, behind its first glyph, which FindRecord has already
    // compared. The end of the range is read before the class.
    base::BigEndianReader reader(classes, 6 + uint64_t{6} * *record);
    return glyph <= reader.U16() ? reader.U16() : 0;
}

// The rules for the script in no special language, or else those for any script.
std::string_view FindLanguage(std::string_view scripts, uint32_t wantedScript) {
    std::string_view script;
    // The wanted script comes second so that it overwrites what was found for DFLT.
    for (uint32_t wanted : {FourCharacterTag("DFLT"), wantedScript}) {
        for (uint32_t i = 0; i < U16(scripts, 0); ++i) {
            const uint64_t record = 2 + uint64_t{6} * i;
            if (base::BigEndianReader(scripts, record).U32() == wanted) script = Follow(scripts, record + 4);
        }
    }
    // A script without default rules gets those of its first listed language: records begin at
    // byte 4, and the offset follows a tag of 4 bytes, hence 8.
    const std::string_view standard = Follow(script, 0);
    return standard.empty() && U16(script, 2) > 0 ? Follow(script, 8) : standard;
}

}  // namespace

// What must stand around a glyph, and what is then done. The values are glyphs, their classes, or tables of glyphs.
struct GlyphSubstitution::Rule {
    // `place` is where the 16-bit values begin in the rule's data. `classes` is needed only when
    // the values are classes, and ReplaceInContext fills it in.
    struct Values {
        uint32_t count = 0;
        uint64_t place = 0;
        std::string_view classes;
    };

    // Empty when the rule doesn't fit in its table; ApplyRule then treats it as no match.
    std::string_view data;
    ValueKind kind = ValueKind::Glyphs;
    Values before, input, after;  // of `input` the first glyph is known already, unless coverages are listed
    uint32_t actionCount = 0;
    uint64_t actions = 0;

    // A chained rule puts each count right before its values, while a plain one has both of its
    // counts first, so the order of reads differs between the branches.
    Rule(std::string_view rule, uint64_t start, ValueKind valueKind, bool isChained) : data(rule), kind(valueKind) {
        base::BigEndianReader reader(data, start);
        const uint32_t known = kind == ValueKind::Coverages ? 0 : 1;
        const auto read = [&](Values& values, uint32_t less) {
            // Takes off the glyph that isn't listed without wrapping when the count is 0: an input
            // of 3 glyphs leaves 2 values to read, an input of 0 leaves none.
            values.count = std::max<uint32_t>(values.count, less) - less;
            values.place = reader.Position();
            reader.Skip(uint64_t{2} * values.count);
        };
        if (isChained) {
            before.count = reader.U16();
            read(before, 0);
            input.count = reader.U16();
            read(input, known);
            after.count = reader.U16();
            read(after, 0);
            actionCount = reader.U16();
        } else {
            input.count = reader.U16();
            actionCount = reader.U16();
            read(input, known);
        }
        actions = reader.Position();
        // Each action takes 4 bytes, a position in the input and a lookup number. Checking the end
        // of the last part covers the parts before it as well.
        if (actions + uint64_t{4} * actionCount > data.size()) data = {};
    }

    bool Matches(const Values& values, uint32_t index, uint16_t glyph) const {
        const uint16_t value = U16(data, values.place + uint64_t{2} * index);
        if (kind == ValueKind::Glyphs) return glyph == value;
        if (kind == ValueKind::Classes) return ClassOf(values.classes, glyph) == value;
        // Here the value is an offset that counts from `data`, which is why a rule of coverages
        // must be given the whole subtable.
        return CoverageIndex(At(data, value), glyph).has_value();
    }
};

// Mark sets came with version 1.2 of GDEF, so the field at byte 12 is read only from that version
// on.
GlyphSubstitution::GlyphSubstitution(const SfntTables& font, uint32_t script) {
    const std::string_view table = font.Table("GSUB"), definitions = font.Table("GDEF");
    glyphClasses_ = Follow(definitions, 4);
    markClasses_ = Follow(definitions, 10);
    if (base::BigEndianReader(definitions).U32() >= 0x00010002) markSets_ = Follow(definitions, 12);
    ReadLookups(Follow(table, 8));
    ReadFeatures(Follow(table, 6), FindLanguage(Follow(table, 4), script));
}

void GlyphSubstitution::ReadLookups(std::string_view list) {
    size_t subtables = 0;
    for (uint32_t i = 0; i < U16(list, 0); ++i) {
        base::BigEndianReader reader(Follow(list, 2 + uint64_t{2} * i));
        // Added even if its offset leads nowhere, because features and context rules name lookups
        // by their index in this list.
        Lookup& lookup = lookups_.emplace_back();
        lookup.type = reader.U16();
        lookup.flags = reader.U16();
        const uint32_t count = reader.U16();
        for (uint32_t k = 0; k < count && !reader.Short() && ++subtables < kMaxSubtables; ++k) {
            lookup.subtables.push_back(At(reader.Data(), reader.U16()));
        }
        // The number of the mark set stands behind the subtable offsets, so it must be read after
        // the loop. Set 3 has its 32-bit offset at byte 4 + 4 * 3 = 16.
        if (lookup.flags & kUseMarkSet) {
            const uint64_t place = 4 + uint64_t{4} * reader.U16();
            lookup.markSet = At(markSets_, base::BigEndianReader(markSets_, place).U32());
        }
        if (lookup.type != kExtension) continue;
        // An extension subtable only holds the real type and a 32-bit offset, counted from itself,
        // to the real subtable. Both are resolved here so that ApplyAt never has to follow them.
        // The subtables of one lookup share a type, so one field is enough.
        for (std::string_view& subtable : lookup.subtables) {
            lookup.type = U16(subtable, 2);
            subtable = At(subtable, base::BigEndianReader(subtable, 4).U32());
        }
    }
}

// Makes one row for each lookup of each feature that the language names, in the font's order.
// ApplyForm depends on that order, while Apply sorts again.
void GlyphSubstitution::ReadFeatures(std::string_view list, std::string_view language) {
    for (uint32_t i = 0; i < U16(language, 4); ++i) {
        const uint32_t feature = U16(language, 6 + uint64_t{2} * i);
        if (feature >= U16(list, 0)) continue;
        const uint64_t record = 2 + uint64_t{6} * feature;
        const uint32_t tag = base::BigEndianReader(list, record).U32();
        const std::string_view table = Follow(list, record + 4);
        for (uint32_t k = 0; k < U16(table, 2) && features_.size() < kMaxFeatures; ++k) {
            features_.push_back({tag, U16(table, 4 + uint64_t{2} * k)});
        }
    }
}

bool GlyphSubstitution::Apply(std::initializer_list<uint32_t> features, GlyphRun& run) const {
    std::vector<uint16_t> lookups;
    for (const Feature& feature : features_) {
        const bool isWanted = std::find(features.begin(), features.end(), feature.tag) != features.end();
        if (isWanted && feature.lookup < lookups_.size()) lookups.push_back(feature.lookup);
    }
    // Lookups run in the order of their numbers, not of the features, and one that several
    // features share runs once: features with 5, 2 and 2, 9 give 2, 5, 9.
    std::sort(lookups.begin(), lookups.end());
    lookups.erase(std::unique(lookups.begin(), lookups.end()), lookups.end());
    bool changed = false;
    for (uint16_t lookup : lookups) changed |= ApplyAlong(lookups_[lookup], 0, run);
    return changed;
}

// The feature's tag serves as the form too: a glyph takes part when its `form` equals the tag.
bool GlyphSubstitution::ApplyForm(uint32_t feature, GlyphRun& run) const {
    bool changed = false;
    for (const Feature& row : features_) {
        if (row.tag == feature && row.lookup < lookups_.size())
            changed |= ApplyAlong(lookups_[row.lookup], feature, run);
    }
    return changed;
}

// A form of 0 admits every glyph. Otherwise only the glyph where a rule starts must have the form;
// the others that it matches may have another.
bool GlyphSubstitution::ApplyAlong(const Lookup& lookup, uint32_t form, GlyphRun& run) const {
    const size_t longest = run.size() + kMaxRunGrowth;
    bool changed = false;
    const auto tryAt = [&](size_t at) {
        const Next next = form == 0 || run[at].form == form ? ApplyAt(lookup, run, at, 0) : std::nullopt;
        changed |= next.has_value();
        return next.value_or(at + 1);
    };
    // Goes from the end so that the glyphs after a place are already replaced when its rule looks
    // at them. The returned place isn't needed, as this type keeps the run's length.
    if (lookup.type == kBackwards) {
        for (size_t at = run.size(); at-- > 0;) tryAt(at);
    } else {
        // Going on from the returned place keeps a lookup from working on its own output. The size
        // test ends the pass when replacements have made the run too long.
        for (size_t at = 0; at < run.size() && run.size() < longest;) at = tryAt(at);
    }
    return changed;
}

bool GlyphSubstitution::IsSkipped(const Lookup& lookup, uint16_t glyph) const {
    // Bit 0 concerns direction and skips nothing, so with no other bit the class need not be
    // looked up.
    if ((lookup.flags & ~1u) == 0) return false;
    switch (ClassOf(glyphClasses_, glyph)) {
        case kBase:
            return lookup.flags & kIgnoreBases;
        case kLigatureGlyph:
            return lookup.flags & kIgnoreLigatures;
        case kMark:
            // The order matters: ignoring all marks wins over a mark set, and a set wins over a
            // mark class. With flags 0x0200 just the marks of class 2 count, and other marks are
            // skipped.
            if (lookup.flags & kIgnoreMarks) return true;
            if (lookup.flags & kUseMarkSet) return !CoverageIndex(lookup.markSet, glyph);
            return lookup.flags & kMarkClass && ClassOf(markClasses_, glyph) != lookup.flags >> 8;
        default:
            return false;
    }
}

// Whether the next glyphs that count, from `from` on in one direction, match in turn. `places` gets where they stand.
template <class Matches>
bool GlyphSubstitution::MatchSequence(const Lookup& lookup, const GlyphRun& run, size_t from, int step, uint32_t count,
                                      Matches matches, std::vector<size_t>* places) const {
    // The glyph at `from` itself isn't tested; the search starts with its neighbour. Skipped
    // glyphs neither match nor break the sequence, and a count of 0 always matches.
    size_t at = from;
    for (uint32_t i = 0; i < count; ++i) {
        do {
            at += static_cast<size_t>(step);  // wraps below 0
            if (at >= run.size()) return false;
        } while (IsSkipped(lookup, run[at].glyph));
        if (!matches(i, run[at].glyph)) return false;
        // After a failed match `places` may hold part of a sequence, so callers must drop it.
        if (places) places->push_back(at);
    }
    return true;
}

GlyphSubstitution::Next GlyphSubstitution::ApplyAt(const Lookup& lookup, GlyphRun& run, size_t at, int depth) const {
    // A nested lookup has flags of its own, so the glyph that an action points to may be one that
    // this lookup skips.
    if (at >= run.size() || depth > kMaxDepth || IsSkipped(lookup, run[at].glyph)) return std::nullopt;
    for (std::string_view table : lookup.subtables) {
        if (++steps_ > kMaxSteps) return std::nullopt;
        Next next;
        switch (lookup.type) {
            case kSingle:
                next = ReplaceSingle(table, run, at);
                break;
            case kMultiple:
                next = ReplaceWithSeveral(table, run, at);
                break;
            case kLigature:
                next = ReplaceLigature(lookup, table, run, at);
                break;
            case kContext:
            case kChainedContext:
                next = ReplaceInContext(lookup, table, run, at, depth);
                break;
            case kBackwards:
                next = ReplaceBackwards(lookup, table, run, at);
                break;
            default:
                break;
        }
        // The first subtable that applies ends the search; later ones don't see the replaced
        // glyph.
        if (next) return next;
    }
    return std::nullopt;
}

GlyphSubstitution::Next GlyphSubstitution::ReplaceSingle(std::string_view table, GlyphRun& run, size_t at) const {
    uint16_t& glyph = run[at].glyph;
    const std::optional<uint32_t> index = CoverageIndex(Follow(table, 2), glyph);
    const uint32_t format = U16(table, 0), value = U16(table, 4);  // a difference, or the count of a list
    if (!index || (format != 1 && (format != 2 || *index >= value))) return std::nullopt;
    // The sum wraps at 16 bits, which lets a difference be negative: glyph 5 with value 65534
    // becomes 3.
    glyph = format == 1 ? static_cast<uint16_t>(glyph + value) : U16(table, 6 + uint64_t{2} * *index);
    return at + 1;
}

GlyphSubstitution::Next GlyphSubstitution::ReplaceWithSeveral(std::string_view table, GlyphRun& run, size_t at) const {
    const std::optional<uint32_t> index = CoverageIndex(Follow(table, 2), run[at].glyph);
    if (!index || *index >= U16(table, 4)) return std::nullopt;
    base::BigEndianReader reader(Follow(table, 6 + uint64_t{2} * *index));
    const size_t count = reader.U16();
    // Tested before the run is touched. A count of 0 leaves the glyph as it is, and would make
    // `count - 1` below wrap.
    if (count == 0 || reader.Left() < 2 * count) return std::nullopt;
    run[at].glyph = reader.U16();
    RunGlyph more{0, run[at].form, {}};  // the first one shows the text
    run.insert(run.begin() + static_cast<ptrdiff_t>(at) + 1, count - 1, more);
    for (size_t i = 1; i < count; ++i) run[at + i].glyph = reader.U16();
    // Passes over all the new glyphs: three that replace the one at 4 stand at 4, 5 and 6, and
    // work goes on at 7.
    return at + count;
}

GlyphSubstitution::Next GlyphSubstitution::ReplaceLigature(const Lookup& lookup, std::string_view table, GlyphRun& run,
                                                           size_t at) const {
    const std::optional<uint32_t> index = CoverageIndex(Follow(table, 2), run[at].glyph);
    if (!index || *index >= U16(table, 4)) return std::nullopt;
    const std::string_view set = Follow(table, 6 + uint64_t{2} * *index);
    // Ligatures are tried in the font's order and the first match wins, so a longer one must be
    // listed before a shorter one with the same beginning.
    for (uint32_t i = 0; i < U16(set, 0) && ++steps_ < kMaxSteps; ++i) {
        const std::string_view ligature = Follow(set, 2 + uint64_t{2} * i);
        const uint32_t components = U16(ligature, 2);
        const auto isComponent = [&](uint32_t k, uint16_t glyph) {
            return glyph == U16(ligature, 4 + uint64_t{2} * k);
        };
        std::vector<size_t> places;
        // The count includes the first glyph, which the coverage has matched and the ligature
        // doesn't list. Hence one less is sought, and value 0 belongs to the second glyph.
        if (components == 0 || !MatchSequence(lookup, run, at, 1, components - 1, isComponent, &places)) continue;
        run[at].glyph = U16(ligature, 0);
        // The texts must be joined before the erasing, which moves the glyphs. Erasing then goes
        // from the back so that the places still to come stay right.
        for (size_t place : places) run[at].text += run[place].text;
        for (auto place = places.rbegin(); place != places.rend(); ++place) {
            run.erase(run.begin() + static_cast<ptrdiff_t>(*place));
        }
        // Skipped glyphs between the components stay behind the ligature and are passed over. With
        // `at` 2, components at 3 and 5 and a mark at 4, the mark moves to 3 and work goes on at 5
        // - 2 + 1 = 4.
        return (places.empty() ? at : places.back() - places.size()) + 1;
    }
    return std::nullopt;
}

GlyphSubstitution::Next GlyphSubstitution::ReplaceInContext(const Lookup& lookup, std::string_view table, GlyphRun& run,
                                                            size_t at, int depth) const {
    const uint32_t format = U16(table, 0);
    const bool isChained = lookup.type == kChainedContext;
    // This format holds a single rule with a coverage for each glyph, including the first, so
    // there is no common coverage to ask beforehand.
    if (format == 3) return ApplyRule(lookup, Rule(table, 2, ValueKind::Coverages, isChained), run, at, depth);

    std::optional<uint32_t> index = CoverageIndex(Follow(table, 2), run[at].glyph);
    if (!index || (format != 1 && format != 2)) return std::nullopt;
    std::string_view before, input, after;
    uint64_t sets = 4;
    // Rule sets are picked by the glyph's class instead of its coverage index. The class tables
    // push the sets back: a chained subtable has three and its sets from byte 10, a plain one has
    // one and its sets from byte 6.
    if (format == 2) {
        if (isChained) before = Follow(table, 4);
        input = Follow(table, isChained ? 6 : 4);
        if (isChained) after = Follow(table, 8);
        sets = isChained ? 10 : 6;
        index = ClassOf(input, run[at].glyph);
    }
    if (*index >= U16(table, sets)) return std::nullopt;
    const std::string_view set = Follow(table, sets + 2 + uint64_t{2} * *index);
    for (uint32_t i = 0; i < U16(set, 0) && ++steps_ < kMaxSteps; ++i) {
        Rule rule(Follow(set, 2 + uint64_t{2} * i), 0, format == 1 ? ValueKind::Glyphs : ValueKind::Classes, isChained);
        rule.before.classes = before;
        rule.input.classes = input;
        rule.after.classes = after;
        if (const Next next = ApplyRule(lookup, rule, run, at, depth)) return next;
    }
    return std::nullopt;
}

GlyphSubstitution::Next GlyphSubstitution::ApplyRule(const Lookup& lookup, const Rule& rule, GlyphRun& run, size_t at,
                                                     int depth) const {
    if (rule.data.empty()) return std::nullopt;
    const auto matching = [&rule](const Rule::Values& values, uint32_t skipped = 0) {
        return
            [&rule, &values, skipped](uint32_t i, uint16_t glyph) { return rule.Matches(values, i + skipped, glyph); };
    };
    // With coverages the glyph at `at` is still untested, so it is checked against value 0 and the
    // rest start at value 1. The test for an empty input also keeps `count - first` from wrapping.
    const uint32_t first = rule.kind == ValueKind::Coverages ? 1 : 0;
    if (first && (rule.input.count == 0 || !rule.Matches(rule.input, 0, run[at].glyph))) return std::nullopt;
    std::vector<size_t> places{at};
    // `before` is matched outward from `at`, so its first value is for the nearest glyph. `after`
    // starts from the last input glyph. Only input places are collected, as the actions count in
    // them.
    if (!MatchSequence(lookup, run, at, 1, rule.input.count - first, matching(rule.input, first), &places) ||
        !MatchSequence(lookup, run, at, -1, rule.before.count, matching(rule.before), nullptr) ||
        !MatchSequence(lookup, run, places.back(), 1, rule.after.count, matching(rule.after), nullptr)) {
        return std::nullopt;
    }

    size_t end = places.back() + 1;
    base::BigEndianReader actions(rule.data, rule.actions);
    for (uint32_t i = 0; i < rule.actionCount; ++i) {
        const size_t index = actions.U16(), lookupIndex = actions.U16(), size = run.size();
        if (index >= places.size() || lookupIndex >= lookups_.size()) continue;
        const size_t place = places[index];
        if (!ApplyAt(lookups_[lookupIndex], run, place, depth + 1)) continue;
        // Later actions count the glyphs as they now are.
        const auto behind = places.begin() + static_cast<ptrdiff_t>(index) + 1;
        // Say the input stands at 4, 6 and 7, and action 0 makes three glyphs of the one at 4. The
        // places become 4, 5, 6, 8, 9, and `end` goes from 8 to 10.
        if (run.size() > size) {
            const size_t added = run.size() - size;
            std::for_each(behind, places.end(), [&](size_t& later) { later += added; });
            std::vector<size_t> between(added);
            for (size_t k = 0; k < added; ++k) between[k] = place + k + 1;
            places.insert(behind, between.begin(), between.end());
            end += added;
        } else if (run.size() < size) {
            // The input places right behind this one are taken as those that vanished. With input
            // at 4, 5 and 6, a ligature of the first two leaves 4 and 5, and `end` goes from 7 to
            // 6. The lower limit of place + 1 keeps the work moving forward.
            const size_t removed = size - run.size();
            const auto kept = behind + std::min<ptrdiff_t>(static_cast<ptrdiff_t>(removed), places.end() - behind);
            std::for_each(kept, places.end(), [&](size_t& later) { later -= removed; });
            places.erase(behind, kept);
            end = std::max(end - std::min(removed, end), place + 1);
        }
    }
    // A match counts as applied whatever its actions did, so no further rule or subtable is tried
    // here.
    return end;
}

GlyphSubstitution::Next GlyphSubstitution::ReplaceBackwards(const Lookup& lookup, std::string_view table, GlyphRun& run,
                                                            size_t at) const {
    const std::optional<uint32_t> index = CoverageIndex(Follow(table, 2), run[at].glyph);
    if (!index) return std::nullopt;
    base::BigEndianReader reader(table, 4);
    // The glyphs before and after are stored alike, a count and then coverage offsets, so one loop
    // reads both. It leaves the reader at the list of replacements, which the coverage index
    // selects from.
    for (int step : {-1, 1}) {
        const uint32_t count = reader.U16();
        const uint64_t values = reader.Position();
        const auto isCovered = [&](uint32_t i, uint16_t glyph) {
            return CoverageIndex(Follow(table, values + uint64_t{2} * i), glyph).has_value();
        };
        if (!MatchSequence(lookup, run, at, step, count, isCovered, nullptr)) return std::nullopt;
        reader.Skip(uint64_t{2} * count);
    }
    if (*index >= reader.U16()) return std::nullopt;
    reader.Skip(uint64_t{2} * *index);
    run[at].glyph = reader.U16();
    return at + 1;
}

}  // namespace tavro
