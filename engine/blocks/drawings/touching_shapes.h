#pragma once

#include <cmath>
#include <cstddef>
#include <vector>

#include "engine/blocks/sheet/sheet_places.h"

namespace tavro {

// Images and shapes on a page that touch each other.
struct DrawnGroup {
    Rect box{HUGE_VAL, HUGE_VAL, -HUGE_VAL, -HUGE_VAL};
    size_t images = 0, shapes = 0;
    bool isDiagram = false;  // lines and arrows lead from one part to another

    void Add(const DrawnGroup& other);
};

std::vector<DrawnGroup> GroupsOf(const PageSheet& sheet, const std::vector<Rect>& images,
                                 const std::vector<Rect>& shapes);
// Makes one group of any two that belong together, until no two do.
template <class Test>
void JoinGroups(std::vector<DrawnGroup>& groups, const Test& areOne) {
    for (bool changes = true; changes;) {
        changes = false;
        for (size_t i = 0; i < groups.size(); ++i) {
            for (size_t k = groups.size(); k-- > i + 1;) {
                if (!areOne(groups[i], groups[k])) continue;
                groups[i].Add(groups[k]);
                groups.erase(groups.begin() + static_cast<ptrdiff_t>(k));
                changes = true;
            }
        }
    }
}
// Groups whose boxes overlap become one.
void MergeOverlapping(std::vector<DrawnGroup>& groups);

bool Overlap(const Rect& one, const Rect& other, double by = 0);

// How much of the width of a box its lines of text fill, how many lines there are, and how many of them begin below
// the one before.
struct TextInside {
    size_t words = 0, letters = 0, longLines = 0, lines = 0, listed = 0;
    double area = 0;
};
TextInside TextIn(const PageSheet& sheet, const Rect& box);
bool IsFramedText(const TextInside& text, double area);
// Words that are no part of a text in the box, whose line they would touch.
bool HasOtherTextBeside(const PageSheet& sheet, const Rect& box);

}  // namespace tavro
