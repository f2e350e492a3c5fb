#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/api/geometry.h"

// What the recogniser says of a picture, and what several readings of it say together.
namespace rireriredor::pages {

struct ReadWord {
    tavro::Rect box;  // in pixels, y down
    std::u16string text;
    double confidence;                     // in per cent
    std::optional<bool> isConfirmed = {};  // of numbers: whether another reading says the same

    // What is read out of a picture, or of a page that stands on its head, is mostly below.
    static constexpr double kSure = 60;
    bool IsSure() const { return confidence >= kSure; }
};
using ReadLine = std::vector<ReadWord>;  // never empty

// The words of its table in lines, also unclear ones.
std::vector<ReadLine> ReadTsvLines(std::string_view table);

// Adds the sure words of another reading where there is none yet, each to the line that it belongs to. Unclear ones
// give way to them. Lines are level.
void AddMissingWords(std::vector<ReadLine>& lines, const std::vector<ReadLine>& other);

}  // namespace rireriredor::pages
