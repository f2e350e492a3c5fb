/*
 * Turns the letters of a formula into pieces that stand for one sign apiece. PiecesOf makes a
 * piece from each letter and finds the usual size, then hands the same list to three steps that
 * change it in place: parts of high brackets, strokes of negation and rows of dots. A joined piece
 * also takes over the places of the letters it was made of. Brackets and dots measure distances in
 * parts of the usual size, so that has to be known first. Heights grow downwards.
 */
#include "engine/blocks/formulas/formula_pieces.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "engine/blocks/formulas/formula_signs.h"
#include "engine/content/reading/characters.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

constexpr char16_t kNegation = 0x0338;

// A letter of a formula as word processors write it: a plain one with its look, in place of what mathematics has for
// each.
FormulaPart PlainLetter(const FormulaLetter& letter) {
    FormulaPart part{.text = letter.text, .look = letter.look};
    // Nobody sees those that only say what others mean, or how they look.
    std::erase_if(part.text, [](char16_t unit) {
        return (unit >= 0x2061 && unit <= 0x2064) || (unit >= 0xFE00 && unit <= 0xFE0F);
    });
    size_t end = 0;
    // `end` is where the first code point stops. Comparing it with the size lets only a text of
    // one code point be replaced, even one of two units such as U+1D465; a longer text stays as it
    // is.
    const char32_t code = part.text.empty() ? 0 : base::NextCodePoint(part.text, end);
    const std::optional<LetterOfMathematics> plain = ReadLetterOfMathematics(code);
    if (plain && end == part.text.size()) {
        part.text = plain->letter;
        part.look.isBold = plain->isBold;
        part.look.isItalic = plain->isItalic;
    }
    return part;
}

void JoinBracketPieces(FormulaPieces& pieces, double usual) {
    for (size_t i = 0; i < pieces.size(); ++i) {
        char16_t sign = WholeBracketOf(pieces[i].sign);
        if (!sign) continue;
        FormulaPiece joined = pieces[i];
        const double reach = 0.3 * usual;
        // The box grows with each part, so the search starts again after each: with a usual size
        // of 10 the reach is 3, and parts at 0 to 10, 12 to 22 and 24 to 34 join although the
        // third is too far from the first. It ends because each restart has removed a piece.
        for (size_t k = pieces.size(); k-- > i + 1;) {
            const FormulaPiece& other = pieces[k];
            const char16_t own = WholeBracketOf(other.sign);
            if (!own || std::abs(other.MiddleX() - joined.MiddleX()) > reach ||
                !Overlap(other.box.y0, other.box.y1, joined.box.y0 - reach, joined.box.y1 + reach))
                continue;
            // The blank is the middle part that left and right braces share, so another part has
            // to tell which one it is.
            if (sign == u' ') sign = own;
            joined.box = joined.box.United(other.box);
            joined.places.insert(joined.places.end(), other.places.begin(), other.places.end());
            pieces.erase(pieces.begin() + static_cast<ptrdiff_t>(k));
            k = pieces.size();
        }
        joined.sign = sign;
        joined.row[0].text = sign;
        pieces[i] = std::move(joined);
    }
}

// A stroke through the sign that it negates.
void JoinNegations(FormulaPieces& pieces) {
    constexpr std::u16string_view kNegated = u"=<>\u2264\u2265\u2208\u2282\u2286\u2261\u223C\u2248\u2203\u2223\u2225",
                                  kNegatedSigns =
                                      u"\u2260\u226E\u226F\u2270\u2271\u2209\u2284\u2288\u2262\u2241"
                                      u"\u2249\u2204\u2224\u2226";
    for (size_t i = 0; i < pieces.size(); ++i) {
        // Some programs draw a slash there.
        if (pieces[i].sign != kNegation && pieces[i].sign != u'/') continue;
        const FormulaPiece stroke = pieces[i];
        // A true negation may strike any sign but another negation. A slash may also divide, so it
        // needs one of the signs in `kNegated`. The stroke's middle must lie within the sign's
        // width.
        const auto struck = std::ranges::find_if(pieces, [&](const FormulaPiece& other) {
            const bool mayBe = stroke.sign == kNegation ? other.sign != kNegation : IsAmong(kNegated, other.sign);
            return mayBe && other.box.Contains({stroke.MiddleX(), other.MiddleY()}) &&
                   Overlap(other.box.y0, other.box.y1, stroke.box.y0, stroke.box.y1);
        });
        if (struck == pieces.end()) continue;
        // Both lists have the same order: the sixth of one, U+2208, becomes the sixth of the
        // other, U+2209. Signs without such a partner keep their text, with the stroke behind it.
        // `sign` stays that of the sign without its stroke.
        const size_t known = kNegated.find(struck->sign);
        struck->row[0].text =
            known == kNegated.npos ? struck->row[0].text + kNegation : std::u16string(1, kNegatedSigns[known]);
        struck->places.push_back(stroke.places[0]);
        // Stepping back keeps the piece that moves up from being skipped. At 0 the index wraps
        // around, and the loop's increment brings it back to 0.
        pieces.erase(pieces.begin() + static_cast<ptrdiff_t>(i--));
    }
}

// Three points below one another, or along a slope, stand for the rest of a matrix.
void JoinDots(FormulaPieces& pieces, double usual) {
    const auto isDot = [](const FormulaPiece& piece) { return piece.sign == u'.' || piece.sign == 0xB7; };
    // A step of zero height asks for the first neighbour, which a real step can't be mistaken for,
    // as it goes down by more than 0.2 of the usual size. With a size of 10 that neighbour is 2 to
    // 7 lower, and the third dot may miss the repeated step by less than 1.
    const auto next = [&](const FormulaPiece& dot, Point step) {
        return std::ranges::find_if(pieces, [&](const FormulaPiece& other) {
            const double x = other.MiddleX() - dot.MiddleX(), y = other.MiddleY() - dot.MiddleY();
            const bool isFirst = step.y == 0;
            return isDot(other) && y > 0.2 * usual && y < 0.7 * usual && std::abs(x) < 0.7 * usual &&
                   (isFirst || std::hypot(x - step.x, y - step.y) < 0.1 * usual);
        });
    };
    for (size_t i = 0; i < pieces.size(); ++i) {
        if (!isDot(pieces[i])) continue;
        const auto second = next(pieces[i], {});
        if (second == pieces.end()) continue;
        const Point step{second->MiddleX() - pieces[i].MiddleX(), second->MiddleY() - pieces[i].MiddleY()};
        const auto third = next(*second, step);
        if (third == pieces.end()) continue;
        FormulaPiece dots = pieces[i];
        dots.box = dots.box.United(second->box).United(third->box);
        dots.places.insert(dots.places.end(), {second->places[0], third->places[0]});
        dots.axis = dots.MiddleY();
        dots.isCentred = true;
        dots.weight = kWeightOfSigns;
        // A step of (0, 4) gives upright dots, (5, 4) those that fall to the right, and (-5, 4)
        // those that rise to the right.
        dots.sign = std::abs(step.x) < 0.1 * usual ? 0x22EE : step.x > 0 ? 0x22F1 : 0x22F0;
        dots.row[0].text = dots.sign;
        const Rect box = dots.box;
        // Removes the three dots and others within their box. This invalidates `second` and
        // `third`, so their boxes and places are taken before.
        std::erase_if(pieces, [&](const FormulaPiece& piece) {
            return isDot(piece) && box.Contains({piece.MiddleX(), piece.MiddleY()});
        });
        pieces.push_back(std::move(dots));
        i = 0;
    }
}

}  // namespace

// Needs at least one piece.
Rect BoxOf(const FormulaPieces& pieces) {
    Rect box = pieces.front().box;
    for (const FormulaPiece& piece : pieces) box = box.United(piece.box);
    return box;
}
double SizeOf(const FormulaPieces& pieces) {
    double size = 0;
    for (const FormulaPiece& piece : pieces) size = std::max(size, piece.size);
    return size;
}

// Ranges that only touch, such as 0 to 5 and 5 to 9, don't overlap.
bool Overlap(double from, double to, double otherFrom, double otherTo) {
    return from < otherTo && to > otherFrom;
}

FormulaPieces PiecesOf(const std::vector<FormulaLetter>& letters, double& usual) {
    FormulaPieces pieces;
    usual = 0;
    for (const FormulaLetter& letter : letters) {
        FormulaPiece& piece = pieces.emplace_back(FormulaPiece{.box = letter.ink, .y = letter.y, .size = letter.size});
        const FormulaPart plain = PlainLetter(letter);
        piece.sign = plain.text.size() == 1 ? plain.text[0] : u'\0';
        piece.axis = letter.y - kFormulaAxis * letter.size;
        piece.row = {plain};
        piece.places = {letter.place};
        piece.isItalic = plain.look.isItalic;
        piece.isBeforeBlank = letter.isBeforeBlank;
        // Only letters and digits count, so that a sum or bracket from a larger font doesn't raise
        // the usual size.
        if (piece.sign != 0 && base::IsLetterOrDigit(piece.sign)) usual = std::max(usual, letter.size);
    }
    if (usual == 0) usual = SizeOf(pieces);
    // Brackets come before negations: this step writes the text of upright lines anew from their
    // `sign`, and would wipe out a stroke already joined to U+2223.
    JoinBracketPieces(pieces, usual);
    JoinNegations(pieces);
    JoinDots(pieces, usual);
    return pieces;
}

}  // namespace tavro
