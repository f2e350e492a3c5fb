#include "engine/content/reading/text_line.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <span>

#include "engine/content/reading/characters.h"
#include "platform/base/text.h"

namespace tavro {

namespace {

// Gaps between glyphs, in parts of the size of the letters
constexpr float kWordGap = 0.125F, kNarrowestWordGap = 0.06F;
constexpr float kLeastLetterGap = 0.02F, kWidestLetterGap = 0.45F;
constexpr float kWidestStretch = 0.18F;  // between the letters of a line that is stretched to its full width
constexpr float kMarkOffset = 0.4F;      // how far the origin of a mark may lie beside its letter
constexpr float kApart = 1000;

// The gap in front of each piece; kApart at the beginning, at blanks and where the text goes back.
std::vector<float> GapsOf(const TextLine& line) {
    std::vector<float> gaps(line.size(), kApart);
    float reach = line[0].end;  // a mark may end before its letter does
    for (size_t i = 1; i < line.size(); ++i) {
        const LinePiece &before = line[i - 1], &piece = line[i];
        const float em = std::max(before.em, piece.em);
        const float gap = em > 0 && !piece.isJoined ? (piece.start - reach) / em : 0;
        const bool goesBack = gap < -1 && piece.end < before.start - em;
        if (!goesBack && !IsBlank(before.first) && !IsBlank(piece.first)) gaps[i] = gap;
        reach = goesBack || IsBlank(before.first) ? piece.end : std::max(reach, piece.end);
    }
    return gaps;
}

// How far apart the letters stand of a stretch in which none touch, if it is spaced out to look wide; else 0.
float LetterGap(const TextLine& line, std::span<const float> gaps, size_t from, size_t to) {
    constexpr int kEnoughEvidence = 6, kWithinString = 3, kBetweenLetters = 2;
    std::vector<float> narrow;
    int evidence = 0;
    for (size_t i = from; i < to; ++i) {
        if (gaps[i] >= (IsNeverSpacedOut(line[i].first) ? kWidestStretch : kWidestLetterGap)) continue;
        narrow.push_back(gaps[i]);
        // Formulas and rows of digits have blanks between single characters.
        if (line[i - 1].run == line[i].run) {
            evidence += kWithinString;
        } else if (base::IsLetter(line[i - 1].first) && base::IsLetter(line[i].first)) {
            evidence += kBetweenLetters;
        }
    }
    if (evidence < kEnoughEvidence) return 0;
    const auto middle = narrow.begin() + static_cast<ptrdiff_t>((narrow.size() - 1) / 2);
    std::nth_element(narrow.begin(), middle, narrow.end());
    // Words of one letter in ordinary text: they are no further from their neighbours than from each other.
    const auto isLikeLetterGap = [&](float gap) { return gap > kWordGap && gap < *middle + kWordGap; };
    const bool isAmongWords = isLikeLetterGap(gaps[from]) || (to < gaps.size() && isLikeLetterGap(gaps[to - 1]));
    return isAmongWords ? 0 : *middle;
}

// A long line that is set tight may have no gap as wide as a blank, and still many between its words.
float WordGapOf(const TextLine& line, std::span<const float> gaps) {
    constexpr size_t kLongLine = 25, kLongWord = 12;
    const auto needsNoGaps = [](const LinePiece& piece) { return IsBlank(piece.first) || IsIdeographic(piece.first); };
    if (line.size() < kLongLine || std::ranges::any_of(line, needsNoGaps)) return kWordGap;
    const auto count = [&](float least) {
        return static_cast<size_t>(std::ranges::count_if(gaps, [least](float gap) { return gap > least; }));
    };
    const bool isTight =
        count(kWordGap) * kLongLine < line.size() && count(kNarrowestWordGap) * kLongWord > line.size();
    return isTight ? kNarrowestWordGap : kWordGap;
}

// Some producers write the hyphen that divides a word by itself, and in a justified line a little apart.
bool EndsInLooseHyphen(const TextLine& line, std::span<const float> gaps) {
    constexpr float kWidest = 0.2F;  // a blank in front of a dash is wider
    constexpr std::u16string_view kHyphens = u"-\u00AD\u2010";
    const LinePiece &letter = line[line.size() - 2], &hyphen = line.back();
    return kHyphens.find(hyphen.first) != kHyphens.npos && hyphen.run != letter.run && base::IsLetter(letter.first) &&
           gaps.back() < kWidest;
}

bool StandsOn(const LinePiece& accent, const LinePiece& letter) {
    return accent.Middle() > letter.start && accent.Middle() < letter.end && letter.count == 1 &&
           base::IsLetter(letter.first) && !CombiningAccent(letter.first);
}

// A stroke that TeX draws before the sign that it negates, and below it.
bool IsStrokeOf(const LinePiece& stroke, const LinePiece& sign) {
    constexpr char16_t kStroke = 0x0338;
    constexpr float kSamePlace = 0.1F;
    return stroke.first == kStroke && sign.count == 1 && !IsBlank(sign.first) && !base::IsLetterOrDigit(sign.first) &&
           std::abs(sign.start - stroke.start) < kSamePlace * sign.em;
}

bool IsMark(const LinePiece& piece) {
    // Arabic vowel signs have forms of their own that count as letters, and stand for a blank with the sign.
    const std::u16string parts = piece.first >= 0xFB00 ? Decomposition(piece.first) : std::u16string();
    return BidiClassOf(parts.size() > 1 && parts[0] == u' ' ? parts[1] : piece.first) == BidiClass::Mark;
}

float Distance(const LinePiece& mark, const LinePiece& letter) {
    return std::max({0.0F, letter.start - mark.Middle(), mark.Middle() - letter.end});
}

// Reverses every stretch of at least a level.
void ReverseFrom(uint8_t level, std::vector<uint8_t>& levels, TextLine& line) {
    for (size_t from = 0, to = 0; from < levels.size(); from = ++to) {
        while (to < levels.size() && levels[to] >= level) ++to;
        std::reverse(line.begin() + static_cast<ptrdiff_t>(from), line.begin() + static_cast<ptrdiff_t>(to));
        std::reverse(levels.begin() + static_cast<ptrdiff_t>(from), levels.begin() + static_cast<ptrdiff_t>(to));
    }
}

// What belongs to a number becomes a digit, and a mark what its letter is.
std::vector<BidiClass> ClassesOf(const TextLine& line) {
    std::vector<BidiClass> classes;
    for (const LinePiece& piece : line) classes.push_back(IsMark(piece) ? BidiClass::Mark : BidiClassOf(piece.first));
    const auto is = [&](size_t i, BidiClass kind) { return i < classes.size() && classes[i] == kind; };
    // Behind Arabic letters a per cent or currency sign is read like a word.
    const bool isArabic = std::ranges::any_of(line, [](const LinePiece& piece) {
        return IsRightToLeft(piece.first) && piece.first >= 0x0600 && (piece.first < 0xFB1D || piece.first > 0xFB4F);
    });
    for (size_t i = 0; i < classes.size(); ++i) {
        const bool digitLeft = is(i - 1, BidiClass::Digit), digitRight = is(i + 1, BidiClass::Digit);
        if (classes[i] == BidiClass::NumberSeparator && digitLeft && digitRight) classes[i] = BidiClass::Digit;
        if (classes[i] == BidiClass::NumberSign && (digitLeft || (digitRight && !isArabic))) {
            classes[i] = BidiClass::Digit;
        }
        if (classes[i] != BidiClass::Mark) continue;
        classes[i] = IsRightToLeft(line[i].first) ? BidiClass::RightToLeft : i ? classes[i - 1] : BidiClass::Neutral;
    }
    return classes;
}

// The levels of the bidirectional algorithm as far as they can be told from the outcome: 0 and 2 are read from left to
// right, 1 from right to left.
std::vector<uint8_t> LevelsOf(std::span<const BidiClass> classes, std::optional<bool> known,
                              std::optional<bool> usual) {
    constexpr BidiClass kLeft = BidiClass::LeftToRight, kRight = BidiClass::RightToLeft;
    const auto isStrong = [](BidiClass kind) { return kind == kLeft || kind == kRight; };
    const auto leftmost = std::ranges::find_if(classes, isStrong);
    const auto rightmost = std::find_if(classes.rbegin(), classes.rend(), isStrong);
    // A line mostly begins or ends in its own direction. Where its ends disagree, it goes as the text around it, or
    // else the letters decide.
    constexpr ptrdiff_t kFew = 6;  // of the other direction are a name or a quotation
    const auto rightToLeft = std::ranges::count(classes, kRight), leftToRight = std::ranges::count(classes, kLeft);
    const auto guess = [&] {
        if (leftmost == classes.end()) return usual.value_or(false);
        if (*leftmost == *rightmost)
            return *leftmost == kRight ||
                   (usual.value_or(false) ? 2 * rightToLeft > leftToRight : rightToLeft > 2 * leftToRight);
        if (!usual) return rightToLeft > leftToRight;
        return *usual ? kFew * rightToLeft > leftToRight : rightToLeft > kFew * leftToRight;
    };
    const bool readsLeft = known ? *known : guess();
    const BidiClass base = readsLeft ? kRight : kLeft;

    std::vector<uint8_t> levels(classes.size(), readsLeft ? 1 : 0);
    BidiClass onLeft = base;
    for (size_t from = 0; from < classes.size();) {
        if (isStrong(classes[from])) {
            onLeft = classes[from];
            levels[from++] = onLeft == kRight ? 1 : readsLeft ? 2 : 0;
            continue;
        }
        size_t to = from;
        while (to < classes.size() && !isStrong(classes[to])) ++to;
        const BidiClass onRight = to < classes.size() ? classes[to] : base;
        const bool isInside = onLeft != base && onRight != base;
        size_t lastDigit = from;
        for (size_t i = from; i < to; ++i) lastDigit = classes[i] == BidiClass::Digit ? i + 1 : lastDigit;
        for (size_t i = from; i < to; ++i) {
            const bool isDigit = classes[i] == BidiClass::Digit;
            if (readsLeft) {  // numbers behind a Latin word go with it
                levels[i] = isDigit || isInside || (onLeft == kLeft && i < lastDigit) ? 2 : 1;
            } else if (isInside) {
                levels[i] = isDigit ? 2 : 1;
            }
        }
        from = to;
    }
    return levels;
}

// Brackets in right-to-left text are drawn mirrored. Some files name them by their shape and some by their meaning: one
// that opens has a blank before it, one that closes behind it.
void TurnBrackets(TextLine& line) {
    constexpr std::u16string_view kPairs = u"()[]{}<>«»‹›";
    const auto isEdge = [&](size_t i) {
        return i >= line.size() || !(base::IsLetterOrDigit(line[i].first) || IsMark(line[i]));
    };
    std::vector<size_t> brackets;
    int turned = 0;
    for (size_t i = 0; i < line.size(); ++i) {
        const size_t kind = line[i].readsLeft ? kPairs.find(line[i].first) : kPairs.npos;
        if (kind == kPairs.npos) continue;
        brackets.push_back(i);
        turned += (isEdge(i - 1) - isEdge(i + 1)) * (kind % 2 ? 1 : -1);
    }
    if (turned <= 0) return;
    for (size_t i : brackets) line[i].first = kPairs[kPairs.find(line[i].first) ^ 1];
}

}  // namespace

void InsertBlanks(TextLine& line) {
    if (line.size() < 2) return;
    std::vector<float> gaps = GapsOf(line);
    for (size_t from = 0, to = 0; from < gaps.size(); from = ++to) {
        while (to < gaps.size() && gaps[to] >= kLeastLetterGap) ++to;
        const float letterGap = to - from > 2 ? LetterGap(line, gaps, from, to) : 0;
        for (size_t i = from; i < to; ++i) {
            gaps[i] -= letterGap;
            if (i == 0 || IsBlank(line[i - 1].first) || IsBlank(line[i].first)) gaps[i] = 0;
        }
    }
    if (EndsInLooseHyphen(line, gaps)) gaps.back() = 0;
    const auto isBlank = [wordGap = WordGapOf(line, gaps)](float gap) { return gap > wordGap; };
    size_t from = line.size(), to = from + static_cast<size_t>(std::ranges::count_if(gaps, isBlank));
    line.resize(to);
    while (from < to) {
        line[--to] = line[--from];
        if (isBlank(gaps[from])) line[--to] = {};
    }
}

void FindColumns(TextLine& line) {
    constexpr float kWide = 2, kWideAmongWords = 0.8F, kTimesWordGap = 2.5F;
    struct Gap {
        size_t blank;
        float width, beyondBlanks;  // in parts of the size of the letters
    };
    std::vector<Gap> gaps;
    for (size_t from = 1, to = 0; from < line.size(); from = to + 1) {
        to = from;
        float drawn = 0;
        while (to < line.size() && IsBlank(line[to].first)) {
            drawn += line[to].end - line[to].start;
            ++to;
        }
        if (to == from || to == line.size() || IsBlank(line[from - 1].first)) continue;
        const LinePiece &before = line[from - 1], &behind = line[to];
        const float em = std::max(before.em, behind.em);
        const float width = std::max(behind.start - before.end, before.start - behind.end);
        if (em > 0) gaps.push_back({from, width / em, (width - drawn) / em});
    }
    float wordGap = std::numeric_limits<float>::max();
    for (const Gap& gap : gaps) wordGap = std::min(wordGap, gap.width);
    for (const Gap& gap : gaps) {
        line[gap.blank].endsColumn =
            gap.beyondBlanks > kWide || (gap.beyondBlanks > kWideAmongWords && gap.width > kTimesWordGap * wordGap);
    }
}

void CombineAccents(TextLine& line) {
    constexpr char16_t kDotlessI = 0x0131, kDotlessJ = 0x0237;
    constexpr float kNoWidth = 0.02F;  // of the size of letters
    for (size_t i = 0; i < line.size(); ++i) {
        if (i + 1 < line.size() && IsStrokeOf(line[i], line[i + 1])) {
            std::swap(line[i], line[i + 1]);
            ++i;
            line[i].start = line[i].end = line[i - 1].end;
            continue;
        }
        const char16_t mark = line[i].count == 1 ? CombiningAccent(line[i].first) : u'\0';
        // A combining character without a width already stands behind its letter.
        const bool hasWidth = line[i].end - line[i].start > kNoWidth * line[i].em;
        if (!mark || (mark == line[i].first && !hasWidth)) continue;
        if (i + 1 < line.size() && StandsOn(line[i], line[i + 1])) {
            std::swap(line[i], line[i + 1]);
            ++i;
        } else if (i == 0 || !StandsOn(line[i], line[i - 1])) {
            continue;
        }
        LinePiece &letter = line[i - 1], &accent = line[i];
        accent.first = mark;
        accent.start = accent.end = letter.end;
        if (letter.first == kDotlessI) letter.first = u'i';
        if (letter.first == kDotlessJ) letter.first = u'j';
    }
}

void SortByPlace(TextLine& line) {
    // A mark is drawn just before or just behind its letter. It goes to the side where it is read after it.
    std::vector<std::pair<float, LinePiece>> sorted;
    for (size_t from = 0, to = 0; from < line.size(); from = ++to) {
        while (to < line.size() && IsMark(line[to])) ++to;
        const LinePiece *before = from > 0 ? &line[from - 1] : nullptr,
                        *behind = to < line.size() ? &line[to] : nullptr;
        const bool isDrawnLeftwards = before && behind && behind->Middle() < before->Middle();
        for (size_t i = from; i < to; ++i) {
            LinePiece mark = line[isDrawnLeftwards ? to - 1 - (i - from) : i];
            const bool readsLeft = IsRightToLeft(mark.first);
            const LinePiece* letter = before ? before : behind;
            if (before && behind) {
                const float nearer = Distance(mark, *before) - Distance(mark, *behind);
                const bool isClear = std::abs(nearer) > kMarkOffset * mark.em;
                letter = (isClear ? nearer > 0 : readsLeft && !isDrawnLeftwards) ? behind : before;
            }
            const float key = letter ? std::nextafter(letter->Middle(), readsLeft ? -HUGE_VALF : HUGE_VALF) : 0;
            if (letter) mark.start = letter->start, mark.end = letter->end;
            sorted.emplace_back(key, mark);
        }
        if (behind) sorted.emplace_back(behind->Middle(), *behind);
    }
    std::ranges::stable_sort(sorted, {}, [](const auto& entry) { return entry.first; });
    line.clear();
    for (size_t i = 0; i < sorted.size(); ++i) {
        // A blank that other glyphs are drawn over keeps nothing apart.
        const LinePiece& piece = sorted[i].second;
        const auto isUnder = [&](size_t other) {
            return other < sorted.size() && !IsBlank(sorted[other].second.first) &&
                   piece.Middle() > sorted[other].second.start && piece.Middle() < sorted[other].second.end;
        };
        if (!IsBlank(piece.first) || !(isUnder(i - 1) || isUnder(i + 1))) line.push_back(piece);
    }
}

void OrderForReading(TextLine& line, std::optional<bool> readsLeft, std::optional<bool> pageReadsLeft) {
    std::vector<uint8_t> levels = LevelsOf(ClassesOf(line), readsLeft, pageReadsLeft);
    ReverseFrom(2, levels, line);
    ReverseFrom(1, levels, line);
    for (size_t i = 0; i < line.size(); ++i) line[i].readsLeft = levels[i] == 1;
    std::erase_if(line, [](const LinePiece& piece) { return IsDirectionMark(piece.first); });
    if (!readsLeft) TurnBrackets(line);
}

}  // namespace tavro
