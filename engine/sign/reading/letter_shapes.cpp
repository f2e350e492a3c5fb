/*
 * Checks whether the letters that a field shows look like the characters its text claims. Read
 * draws the field, samples the ink at the place of each character and has ShapeOf bring it to a
 * common size, as shares of the whole ink. AreTrue compares these shapes with those of usual
 * fonts, which DrawUsualLetters makes once and keeps in usual_. These go through Read as well, so
 * both sides are sampled and scaled alike.
 */
#include "engine/sign/reading/letter_shapes.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <string_view>

#include "engine/annots/appearance_text.h"
#include "engine/annots/fields/widget_appearance.h"
#include "engine/generate/templates.h"
#include "engine/sign/reading/page_pictures.h"

namespace tavro {
namespace {

constexpr std::u16string_view kDigits = u"0123456789";
constexpr std::u16string_view kLetters = u"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";

bool IsDigit(char16_t character) {
    return kDigits.find(character) != kDigits.npos;
}

// Fonts draw these so much alike that one can't be told from another by itself.
bool AreAlike(char16_t a, char16_t b) {
    // ShapeOf drops size and height above the line, so capitals that differ from their small
    // letters only in size must share a group. Groups don't chain: o is like 0 and like a, but 0
    // is not like a.
    constexpr std::u16string_view kAlike[] = {u"0OoQD", u"1IlijJtfr", u"5Ss", u"2Zz", u"Cce",  u"Kk", u"Pp",
                                              u"Uu",    u"VvyY",      u"Ww",  u"Xx",  u"MmHn", u"Tt", u"8B",
                                              u"6Gb",   u"9gqy",      u"Ff",  u"hnb", u"aouq"};
    return a == b || std::ranges::any_of(kAlike, [=](std::u16string_view group) {
               return group.find(a) != group.npos && group.find(b) != group.npos;
           });
}

}  // namespace

// Samples of the place of one letter, from above its line to below it; lengths are shares of the font's size.
struct LetterShapes::Ink {
    static constexpr int kSamples = 40;  // over the font's size
    static constexpr double kDeepest = 0.3;

    // A letter half as wide as the font's size gets 20 columns. The limits of 1 and 120 keep odd
    // widths from giving no samples or far too many. Rows run downwards, from just under 1 above
    // the baseline to nearly 0.3 below it.
    Ink(double letterWidth, const std::function<double(double along, double above)>& inkAt)
        : width(std::clamp(static_cast<int>(letterWidth * kSamples), 1, 3 * kSamples)) {
        constexpr int kHeight = static_cast<int>((1 + kDeepest) * kSamples);
        for (int y = 0; y < kHeight; ++y) {
            for (int x = 0; x < width; ++x) samples.push_back(inkAt((x + 0.5) / kSamples, 1 - (y + 0.5) / kSamples));
        }
        // Relative to the darkest sample, so that pale text is measured like black. Where there is
        // no ink, 0 > 0 fails and the box stays empty.
        const double least = 0.3 * *std::ranges::max_element(samples);
        for (int y = 0; y < kHeight; ++y) {
            for (int x = 0; x < width; ++x) {
                if (At(x, y) > least) box = box.IsEmpty() ? IntRect{x, y, x + 1, y + 1} : Including(box, x, y);
            }
        }
    }
    double At(int x, int y) const { return samples[static_cast<size_t>(y * width + x)]; }
    static IntRect Including(const IntRect& box, int x, int y) {
        return {std::min(box.x0, x), std::min(box.y0, y), std::max(box.x1, x + 1), std::max(box.y1, y + 1)};
    }

    const int width;
    std::vector<double> samples;
    IntRect box{};  // of what is drawn
};

// Letters are looked at along their own line, whichever way it runs.
std::vector<LetterShapes::Letter> LetterShapes::Read(const FieldView& widget) {
    std::vector<Letter> letters;
    const auto drawn = PagePictures::DrawAlone(widget);
    if (!drawn) return letters;
    ObjectCache values;
    const auto text = TextOfAppearance(widget, values);
    for (const TextRun& run : text->runs) {
        for (size_t unit = 0; unit < run.text.size(); ++unit) {
            const char16_t character = run.text[unit];
            if (!IsDigit(character) && kLetters.find(character) == kLetters.npos) continue;
            const CharExtent extent = CharOffsetInRun(run, unit);
            const Ink ink((extent.end - extent.start) / run.fontSize, [&](double along, double above) {
                return drawn->InkAt(run.At(extent.start + along * run.fontSize, above * run.fontSize));
            });
            // ShapeOf divides by the height of the box, so an empty one must not get there.
            if (!ink.box.IsEmpty()) letters.push_back({character, ShapeOf(ink)});
        }
    }
    return letters;
}

// The shape of some ink: as high as a shape is, and in its middle.
LetterShapes::Shape LetterShapes::ShapeOf(const Ink& ink) {
    const IntRect& box = ink.box;
    // One scale for both directions keeps the proportions, so a narrow letter stays narrow. What
    // is too wide for the columns is cut off at both sides.
    const double scale = 1.0 * kRows / box.Height(), middle = (box.x0 + box.x1) / 2.0;
    const auto at = [](int column, int row) { return static_cast<size_t>(row * kColumns + column); };
    Shape sharp{}, shape{};
    for (int y = box.y0; y < box.y1; ++y) {
        for (int x = box.x0; x < box.x1; ++x) {
            // A plain cast would round -0.5 to 0 and pull ink from outside into the first column,
            // hence the floor. The limit on the row guards against rounding at the lower edge.
            const int column = static_cast<int>(std::floor(kColumns / 2.0 + (x + 0.5 - middle) * scale)),
                      row = std::min(static_cast<int>((y + 0.5 - box.y0) * scale), kRows - 1);
            if (column >= 0 && column < kColumns) sharp[at(column, row)] += static_cast<float>(ink.At(x, y));
        }
    }
    // A stroke that lies a little aside still counts for the most part.
    float sum = 0;
    for (int row = 0; row < kRows; ++row) {
        for (int column = 0; column < kColumns; ++column) {
            float& value = shape[at(column, row)];
            for (int y = std::max(row - 1, 0); y <= std::min(row + 1, kRows - 1); ++y) {
                // The cell itself weighs 4, those beside, above and below it 2, and the corners 1.
                for (int x = std::max(column - 1, 0); x <= std::min(column + 1, kColumns - 1); ++x)
                    value += sharp[at(x, y)] * static_cast<float>((x == column ? 2 : 1) * (y == row ? 2 : 1));
            }
            sum += value;
        }
    }
    // The shares then add up to 1, so neither the weight of a font nor the number of samples
    // matters, and two shapes differ by 2 at most.
    for (float& value : shape) value /= sum;
    return shape;
}

void LetterShapes::DrawUsualLetters(const FieldView& widget) {
    // With the baseline at 10, the samples reach from about 3 to 34, within the form's height of
    // 36. The pitch is wider than the size, which keeps neighbours out of each other's samples.
    constexpr double kSize = 24, kPitch = 30;
    const std::u16string all = std::u16string(kDigits) + std::u16string(kLetters);
    for (const char* font : {"Helvetica", "Helvetica-Bold", "Helvetica-BoldOblique", "Times-Roman", "Times-Italic",
                             "Times-BoldItalic", "Courier", "Courier-Oblique", "Carlito"}) {
        AppearanceText text(TextFonts(widget.source), font, all);
        ContentStreamWriter content;
        double x = 0;
        for (size_t i = 0; i < all.size(); ++i) text.Show(content, all.substr(i, 1), kSize, x += kPitch, kPitch / 3);
        const IPtr<IPdfDict> field = NewPdfDict(), looks = NewPdfDict();
        looks->Set("N", NewFormXObject(content.text, {0, 0, x + kPitch, 1.2 * kPitch}, text.Resources()));
        field->Set("AP", looks);
        // Each character gathers up to one shape from each font.
        for (const Letter& letter : Read({widget.source, field})) usual_[letter.character].push_back(letter.shape);
    }
}

float LetterShapes::Distance(const Shape& shape, char16_t character) const {
    float least = std::numeric_limits<float>::max();
    const auto known = usual_.find(character);
    // The greatest value makes a character without known shapes look farther from itself than from
    // any other.
    if (known == usual_.end()) return least;
    for (const Shape& other : known->second) {
        float distance = 0;
        for (size_t i = 0; i < shape.size(); ++i) distance += std::abs(shape[i] - other[i]);
        least = std::min(least, distance);
    }
    return least;
}

bool LetterShapes::IsOther(const Letter& letter) const {
    // Measured on 60 fonts, from book faces to a chancery hand.
    constexpr float kForDigits = 1.45F, kForLetters = 1.4F;
    const bool isDigit = IsDigit(letter.character);
    const float own = Distance(letter.shape, letter.character);
    return std::ranges::any_of(usual_, [&](const auto& known) {
        // A digit is held only against other digits, so a 1 drawn like an l is fine. A letter is
        // held against digits too, unless they are alike.
        if (isDigit ? !IsDigit(known.first) || known.first == letter.character
                    : AreAlike(known.first, letter.character))
            return false;
        // The other must be clearly nearer, not just a little. If a digit is 0.9 from its own
        // shapes and 0.6 from another's, 0.9 > 0.87 makes it the other; at 0.65 it would still
        // pass.
        return own > (isDigit ? kForDigits : kForLetters) * Distance(letter.shape, known.first);
    });
}

bool LetterShapes::AreTrue(const FieldView& widget) {
    // Drawn on the first call, with the source of that widget, and used for all later ones.
    if (usual_.empty()) DrawUsualLetters(widget);
    int letters = 0, others = 0;
    for (const Letter& letter : Read(widget)) {
        const bool isOther = IsOther(letter);
        // One wrong digit is enough, as it makes another number, while letters are weighed
        // together below.
        if (isOther && IsDigit(letter.character)) return false;
        letters += !IsDigit(letter.character);
        others += isOther;
    }
    // About a quarter of the letters may look different, as in unusual fonts. A single letter may
    // not (4 <= 3 fails), one of two may (4 <= 4), and two of six (8 <= 8).
    return 4 * others <= letters + 2;
}

}  // namespace tavro
