#include "engine/blocks/paragraphs/text_habits.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <string_view>
#include <tuple>

#include "engine/blocks/sheet/sheet_lines.h"
#include "engine/content/reading/characters.h"
#include "engine/fonts/system/substitute_font.h"
#include "platform/base/median.h"
#include "platform/base/system_fonts.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// family, the one that it stands for, size, stretch, bold, italic
using Letters = std::tuple<std::u16string, std::string, double, double, bool, bool>;

Letters LettersOf(const BlockLook& look) {
    return {look.font, look.standsFor, look.size, look.stretch, look.isBold, look.isItalic};
}

// The font with a look's letters; null where we know only those of one in its place.
std::shared_ptr<const SubstituteFont> FontOf(const BlockLook& look) {
    constexpr std::string_view kCommon[] = {"Times New Roman", "Arial",        "Courier New",
                                            "Calibri",         "Arial Narrow", "ITC Zapf Chancery"};
    const std::string family = base::EncodeUtf8(look.font);
    const bool isKnown = std::ranges::count(kCommon, family) > 0 || base::FindSystemFont(family, false, false, true);
    return isKnown ? SubstituteFont::For({family, look.isBold, look.isItalic, ""}) : nullptr;
}

double WidthOf(std::u16string_view text, const BlockLook& look, const SubstituteFont& font) {
    double width = 0;
    for (const char16_t unit : text) width += look.size * look.stretch * font.Advance(unit);
    return width;
}

// Whether a letter takes the same room wherever it stands in a word
bool IsSimple(char16_t unit) {
    constexpr char16_t kLast = 0x52F;  // of Latin, Greek and Cyrillic letters
    return unit <= kLast && base::IsLetterOrDigit(unit);
}

// Whether a sign is as wide as it is high, with the quotation marks among them
bool IsSquare(char16_t unit) {
    return IsIdeographic(unit) || (unit >= u'\u2018' && unit <= u'\u201D');
}

class SpacingFinder {
  public:
    void Add(const PageSheet& sheet, const SheetWord& word) {
        constexpr size_t kShortest = 4, kEnough = 2000;
        const std::u16string_view text = TextOfWord(sheet, word);
        const BlockLook& look = LookAt(sheet, word.start);
        if (look.isRaised || look.isLowered || !(look == LookAt(sheet, word.end - 1))) return;
        if (std::ranges::any_of(text, IsIdeographic)) {
            std::vector<double>& spacings = squares_[LettersOf(look)];
            if (text.size() < kShortest || !std::ranges::all_of(text, IsSquare)) return;
            const auto count = static_cast<double>(text.size());
            const double width = count * look.size * look.stretch;
            spacings.push_back((word.right - word.left - width) / (count - 1));
            return;
        }
        if (!std::ranges::all_of(text, IsSimple)) return;
        const auto [place, isNew] = found_.try_emplace(LettersOf(look));
        Samples& samples = place->second;
        if (isNew) samples.font = FontOf(look);
        const double width = samples.font ? WidthOf(text, look, *samples.font) : 0;
        samples.drawnWidth += word.right - word.left;
        samples.width += width;
        ++samples.words;
        if (text.size() < kShortest) return;
        samples.leastDrawn = std::min<double>(samples.leastDrawn, word.letterSpacing);
        samples.mostDrawn = std::max<double>(samples.mostDrawn, word.letterSpacing);
        if (!samples.font || samples.spacings.size() >= kEnough) return;
        // Behind the last letter there is none, but its width counts, too.
        const double count = static_cast<double>(text.size()) - 0.5;
        samples.spaced += word.letterSpacing > 0;
        samples.spacings.push_back({(word.right - word.left - width) / count, count});
        samples.widths.push_back(width / static_cast<double>(text.size()));
        if (word.blanks == 1) samples.blanks.push_back(word.blankWidth - WidthOf(u" ", look, *samples.font));
    }

    // What gives the letters the width that they have on the page.
    void Fit(BlockLook& look) const {
        look.spacing = Measured(look);
        if (look.spacing == 0) look.spacing = Drawn(look);
        // Ideographs are as wide in any font, whatever the Latin letters beside them are.
        if (look.spacing == 0 && !squares_.contains(LettersOf(look))) look.stretch *= StretchOf(look);
    }

  private:
    static constexpr size_t kLeastWords = 3;

    double Measured(const BlockLook& look) const {
        constexpr double kLeast = 0.1, kLeastShare = 0.01;  // the share is of the size
        const auto place = found_.find(LettersOf(look));
        if (place == found_.end() || place->second.spacings.size() < kLeastWords) return OfSquares(look);
        const Samples& samples = place->second;
        const double spacing = SpacingOfLine(base::MedianOf(samples.spacings), samples, look.size);
        if (std::abs(spacing) < std::max(kLeast, kLeastShare * look.size)) return 0;
        // Much more may be that of letters that are stretched. Those of typewriters are wider, and differ by more.
        const double most = 0.1 * look.size;
        if (samples.IsFixedPitch() ? std::abs(spacing) > most : !samples.AreSpaced()) return 0;
        return std::round(spacing / kStep) * kStep;
    }

    // Other letters than those of the page are narrower or wider, each by as much.
    double StretchOf(const BlockLook& look) const {
        constexpr double kLeast = 0.6, kMost = 1.6, kSame = 0.025, kPercent = 0.01;
        const auto place = found_.find(LettersOf(look));
        if (place == found_.end() || place->second.spacings.size() < kLeastWords) return 1;
        const Samples& samples = place->second;
        const double stretch = samples.StretchOfLines(WidthOf(u" ", look, *samples.font));
        if (samples.IsFixedPitch() || stretch < kLeast || stretch > kMost) return 1;
        // Letters that are kerned are a little narrower, too.
        if (std::abs(stretch - 1) < kSame) return 1;
        return std::round(stretch / kPercent) * kPercent;
    }

    // A title may be the only text of its kind, and in letters that we don't know. All its words are spaced out alike.
    double Drawn(const BlockLook& look) const {
        constexpr double kSame = 0.02;  // of the size
        const auto place = found_.find(LettersOf(look));
        if (place == found_.end()) return 0;
        const double least = place->second.leastDrawn, most = place->second.mostDrawn;
        return least > 0 && most - least < kSame * look.size ? std::round(most / kStep) * kStep : 0;
    }

    struct Samples {
        std::shared_ptr<const SubstituteFont> font;
        std::vector<base::WeightedValue> spacings;
        std::vector<double> widths;                   // of a letter in each of those words
        std::vector<double> blanks;                   // how much wider they are than ours
        double leastDrawn = HUGE_VAL, mostDrawn = 0;  // by which words are spaced on the page, in any font
        double drawnWidth = 0, width = 0;             // of all words, on the page and in our letters
        size_t words = 0, spaced = 0;                 // those whose letters stand apart on the page

        bool IsFixedPitch() const { return font->Advance(u'i') == font->Advance(u'm'); }
        // How much wider lines are on the page. Their blanks count, as they are where no line is justified.
        double StretchOfLines(double blank) const {
            std::vector<double> wider = blanks;
            const auto low = wider.begin() + std::ssize(wider) / 4;
            std::ranges::nth_element(wider, low);
            const auto count = static_cast<double>(words);
            return (drawnWidth + count * (blank + (wider.empty() ? 0 : *low))) / (width + count * blank);
        }

        // Whether letters are spaced, as drawn or by their widths: there is as much room behind narrow ones as behind
        // wide ones, with or without the last of a word.
        bool AreSpaced() const {
            constexpr double kLess = 0.25;
            if (2 * spaced > spacings.size()) return true;
            return std::min(UnevennessOf(0, false), UnevennessOf(1, false)) <
                   kLess * std::min(UnevennessOf(0, true), UnevennessOf(1, true));
        }
        double UnevennessOf(double without, bool areStretched) const {
            std::vector<base::WeightedValue> shares;
            for (size_t i = 0; i < widths.size(); ++i) {
                const auto& [spacing, count] = spacings[i];
                const double each = spacing * count / (count + 0.5 - without);
                shares.push_back({areStretched ? each / widths[i] : each, count});
            }
            const double usual = base::MedianOf(shares);
            double uneven = 0;
            for (const base::WeightedValue& share : shares) uneven += std::abs(share.value / usual - 1);
            return uneven;
        }
    };

    // Word processors space blanks as well. Where those of a font are narrower than ours, its lines would grow.
    static double SpacingOfLine(double spacing, const Samples& samples, double size) {
        constexpr double kNarrower = 0.03, kLetters = 6;  // of the size, and of a word with its blank
        if (spacing <= 0 || 2 * samples.blanks.size() < samples.spacings.size()) return spacing;
        const double wider = base::MedianOf(samples.blanks);
        return wider > -kNarrower * size ? spacing : std::max(0.0, spacing - (spacing - wider) / kLetters);
    }

    // Justified lines are wider by up to one sign, and the last ones of their paragraphs aren't.
    double OfSquares(const BlockLook& look) const {
        constexpr double kLeast = 0.03;  // of the size
        const auto place = squares_.find(LettersOf(look));
        if (place == squares_.end() || place->second.size() < kLeastWords) return 0;
        std::vector<double> spacings = place->second;
        const auto low = spacings.begin() + std::ssize(spacings) / 4;
        std::ranges::nth_element(spacings, low);
        return *low > kLeast * look.size ? std::round(*low / kStep) * kStep : 0;
    }

    static constexpr double kStep = 0.05;  // points

    std::map<Letters, Samples> found_;
    std::map<Letters, std::vector<double>> squares_;
};

// Whether a text has two letters that nearly all fonts set closer together.
bool HasClosePair(std::u16string_view text) {
    constexpr std::u16string_view kPairs[] = {u"r,", u"r.", u"y,", u"y.", u"v.", u"w,", u"w.", u"To", u"Te", u"Ta",
                                              u"Tr", u"Va", u"Ve", u"Vo", u"Wa", u"We", u"Wo", u"Yo", u"Ye", u"P,"};
    return std::ranges::any_of(kPairs, [&](std::u16string_view pair) { return text.find(pair) != text.npos; });
}

}  // namespace

void MeasureLetterSpacing(std::vector<PageSheet>& sheets) {
    SpacingFinder finder;
    for (const PageSheet& sheet : sheets) {
        for (const SheetWord& word : sheet.words) finder.Add(sheet, word);
        if (sheet.look == PageSheet::Look::Text) continue;
        for (const SheetWord& word : sheet.drawnWords) finder.Add(sheet, word);
    }
    std::map<Letters, BlockLook> fitted;  // most pages have the same letters
    for (PageSheet& sheet : sheets) {
        for (BlockLook& look : sheet.looks) {
            if (look.isRaised || look.isLowered) {
                look.spacing = 0;
            } else {
                const auto [known, isNew] = fitted.try_emplace(LettersOf(look), look);
                if (isNew) finder.Fit(known->second);
                std::tie(look.spacing, look.stretch) = std::tie(known->second.spacing, known->second.stretch);
            }
            look.standsFor.clear();
        }
    }
}

bool AreLettersSpaced(const std::vector<PageSheet>& sheets) {
    constexpr double kLeast = 0.2;  // points
    return ShareOfText(sheets, [](const BlockLook& look) { return std::abs(look.spacing) > kLeast; }) > 0.5;
}

bool AreLettersKerned(const std::vector<PageSheet>& sheets) {
    constexpr size_t kLeastWords = 5, kEnough = 500;
    constexpr double kCloser = 0.02;  // of the size of letters
    std::map<Letters, std::shared_ptr<const SubstituteFont>> fonts;
    std::vector<double> shifts;
    for (const PageSheet& sheet : sheets) {
        for (uint32_t i = 0; i < sheet.words.size() && shifts.size() < kEnough; ++i) {
            const SheetWord& word = sheet.words[i];
            const std::u16string_view text = TextOfWord(sheet, i);
            const BlockLook& look = LookOfWord(sheet, i);
            if (!HasClosePair(text) || !(look == LookAt(sheet, word.end - 1))) continue;
            const auto [font, isNew] = fonts.try_emplace(LettersOf(look));
            if (isNew) font->second = FontOf(look);
            if (!font->second) continue;
            const double spaces = look.spacing * (static_cast<double>(text.size()) - 0.5);
            shifts.push_back((word.right - word.left - spaces - WidthOf(text, look, *font->second)) / look.size);
        }
    }
    return shifts.size() >= kLeastWords && base::MedianOf(shifts) < -kCloser;
}

}  // namespace tavro
