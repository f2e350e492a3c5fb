#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/fonts/sfnt/sfnt_font.h"

namespace tavro {

struct RunGlyph {
    uint16_t glyph = 0;
    uint32_t form = 0;    // the one feature of its kind that the glyph takes part in
    std::u16string text;  // what it shows
};
using GlyphRun = std::vector<RunGlyph>;  // in the order of the text

// The rules by which an OpenType font replaces glyphs, for one script. Rules that don't fit in their table count as
// absent.
class GlyphSubstitution {
  public:
    GlyphSubstitution(const SfntTables& font, uint32_t script);

    // Applies features together, one rule after the other along the run. Whether anything changed.
    bool Apply(std::initializer_list<uint32_t> features, GlyphRun& run) const;
    // The same for the glyphs that have this form.
    bool ApplyForm(uint32_t feature, GlyphRun& run) const;

  private:
    struct Lookup {
        uint32_t type = 0, flags = 0;
        std::string_view markSet;  // the only marks that count; empty without such a limit
        std::vector<std::string_view> subtables;
    };
    struct Feature {
        uint32_t tag;
        uint16_t lookup;
    };
    enum class ValueKind { Glyphs, Classes, Coverages };
    struct Rule;

    void ReadLookups(std::string_view list);
    void ReadFeatures(std::string_view list, std::string_view language);
    bool ApplyAlong(const Lookup& lookup, uint32_t form, GlyphRun& run) const;

    // Each gives the place where work goes on when the rule applied at `at`.
    using Next = std::optional<size_t>;
    Next ApplyAt(const Lookup& lookup, GlyphRun& run, size_t at, int depth) const;
    Next ReplaceSingle(std::string_view table, GlyphRun& run, size_t at) const;
    Next ReplaceWithSeveral(std::string_view table, GlyphRun& run, size_t at) const;
    Next ReplaceLigature(const Lookup& lookup, std::string_view table, GlyphRun& run, size_t at) const;
    Next ReplaceInContext(const Lookup& lookup, std::string_view table, GlyphRun& run, size_t at, int depth) const;
    Next ReplaceBackwards(const Lookup& lookup, std::string_view table, GlyphRun& run, size_t at) const;
    Next ApplyRule(const Lookup& lookup, const Rule& rule, GlyphRun& run, size_t at, int depth) const;

    bool IsSkipped(const Lookup& lookup, uint16_t glyph) const;
    template <class Matches>
    bool MatchSequence(const Lookup& lookup, const GlyphRun& run, size_t from, int step, uint32_t count,
                       Matches matches, std::vector<size_t>* places) const;

    std::vector<Lookup> lookups_;
    std::vector<Feature> features_;
    std::string_view glyphClasses_, markClasses_, markSets_;
    mutable uint32_t steps_ = 0;  // damaged rules may lead to each other any number of times
};

}  // namespace tavro
