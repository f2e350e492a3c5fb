#pragma once

#include <array>
#include <map>
#include <vector>

#include "engine/annots/fields/field_view.h"

namespace tavro {

// Compares letters with those of usual fonts. A font that comes with an update can show a 9 wherever its text has a 1.
class LetterShapes {
  public:
    // Whether what a text field's appearance draws can be read as its text. Fonts differ, and some are odd: one digit
    // that looks like another is enough for a no, and of other letters a good part.
    bool AreTrue(const FieldView& widget);

  private:
    static constexpr int kRows = 12, kColumns = 16;
    using Shape = std::array<float, kRows * kColumns>;  // how the ink of a letter is spread
    struct Letter {
        char16_t character;
        Shape shape;
    };
    struct Ink;
    static std::vector<Letter> Read(const FieldView& widget);
    static Shape ShapeOf(const Ink& ink);
    void DrawUsualLetters(const FieldView& widget);
    float Distance(const Shape& shape, char16_t character) const;  // to the nearest one
    bool IsOther(const Letter& letter) const;

    std::map<char16_t, std::vector<Shape>> usual_;
};

}  // namespace tavro
