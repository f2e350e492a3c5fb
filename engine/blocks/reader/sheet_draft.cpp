/*
 * Turns the font, size, colour and slant of a text run into a `BlockLook` and gives its index in a
 * list where equal looks share one entry. `Of` builds the look, with size and stretch rounded so
 * that tiny differences make no new ones, then passes it to `Index`. That one finds it or appends
 * it.
 */
#include "engine/blocks/reader/sheet_draft.h"

#include <algorithm>
#include <cmath>
#include <functional>

namespace tavro {
namespace {

// A hash of what differs most between looks.
uint64_t HashOf(const BlockLook& look) {
    const auto mix = [](uint64_t hash, uint64_t value) { return (hash ^ value) * 0x9E3779B97F4A7C15; };
    uint64_t hash = mix(look.color, static_cast<uint64_t>(look.highlight));
    hash = mix(hash, static_cast<uint64_t>(look.size * 2));
    return mix(hash, std::hash<std::u16string>()(look.font));
}

// Some programs lean the letters of an upright font.
bool IsSlanted(const TextRun& run) {
    constexpr double kLean = 0.15;
    const Matrix& m = run.toPage;
    // Measures the angle between the run's axes, so turned text isn't slanted: a = d = 1, b = 0, c
    // = 0.2 gives 0.2 / 1.02, about 0.196.
    const double lengths = std::hypot(m.a, m.b) * std::hypot(m.c, m.d);
    return lengths > 0 && std::abs(m.a * m.c + m.b * m.d) / lengths > kLean;
}

}  // namespace

double RoundedSize(double size) {
    return std::round(size * 2) / 2;
}

double LookFinder::StretchOf(const TextRun& run) {
    constexpr double kStep = 0.05;
    // At least one step, so never 0; 1.03 becomes 21 steps, or 1.05.
    return run.isInvisible ? 1 : std::max(std::round(run.stretch / kStep), 1.0) * kStep;
}

uint32_t LookFinder::Of(const TextRun& run) {
    const auto [known, isNew] = families_.try_emplace(run.font);
    FontFamilyLook& family = known->second;
    if (isNew) family = FamilyOfFont(*run.font->face);
    BlockLook look;
    look.font = family.family;
    look.standsFor = family.standsFor;
    look.size = RoundedSize(SizeOf(run));
    look.color = run.isInvisible ? 0 : run.color;
    if (knowsStretch) look.stretch = StretchOf(run);
    look.isShadowed = shadowed.contains(&run);
    look.isBold = family.isBold || run.isOutlined;
    look.isItalic = family.isItalic || IsSlanted(run);
    return Index(look);
}

uint32_t LookFinder::Index(const BlockLook& look) {
    if (last_ < looks_.size() && looks_[last_] == look) return last_;
    // Catches up with looks appended since the last search. Places stay right only while the list
    // just grows.
    for (size_t i = known_.size(); i < looks_.size(); ++i) known_.emplace(HashOf(looks_[i]), i);
    const auto [first, end] = known_.equal_range(HashOf(look));
    // Looks that differ only in boldness share a hash, so equality decides.
    const auto place = std::find_if(first, end, [&](const auto& one) { return looks_[one.second] == look; });
    last_ = static_cast<uint32_t>(place == end ? looks_.size() : place->second);
    if (place == end) looks_.push_back(look);
    return last_;
}

}  // namespace tavro
