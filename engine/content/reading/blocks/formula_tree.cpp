/*
 * Turns letters and lines with their places on a page into trees of fractions, roots, brackets,
 * marks and the like, and such trees into plain text. TreeFinder keeps one list of pieces:
 * constructs, from the narrowest to the widest, take what belongs to them out of the list and put
 * back one piece that holds it. What is left is split into lines and parts, and each part becomes
 * a formula. A row that can't be explained ends the whole search without a result, and so does a
 * letter that isn't used exactly once. Heights grow downwards, so what stands above has the
 * smaller y.
 */
#include "engine/content/reading/blocks/formula_tree.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <span>
#include <utility>

#include "platform/base/median.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

using Kind = FormulaPart::Kind;

// Where bars of fractions, operators and high brackets are centred, above the baseline. Lengths are parts of the size
// of letters where nothing else is said.
constexpr double kAxis = 0.25;
// How much others than letters say about where their line is: those that stand on it, those that are centred, and signs
// that are only about as high as what stands beside them.
constexpr double kSome = 1e-2, kLess = 1e-3, kLittle = 1e-4;
// MakeOperator makes operators of these even where they have no limits, unlike the small ones
// below.
constexpr std::u16string_view kOperators =
    u"\u2211\u220F\u2210\u222B\u222C\u222D\u222E\u222F\u2230\u22C0\u22C1\u22C2\u22C3\u2A00\u2A01\u2A02\u2A04\u2A06";
constexpr std::u16string_view kSmallOperators = u"\u2229\u222A\u2227\u2228\u2295\u2297";  // with limits alone
// Any opening one may be closed by any closing one, since intervals are written like "[0,1)".
constexpr std::u16string_view kOpening = u"([{\u2308\u230A\u27E8\u2329", kClosing = u")]}\u2309\u230B\u27E9\u232A";
constexpr std::u16string_view kUpright = u"|\u2016\u2223\u2225";  // brackets of both sides
// These end what an operator is about. Comma and semicolon are among them, so that a sum doesn't
// swallow the next item of a list.
constexpr std::u16string_view kRelations =
    u"=<>\u2264\u2265\u2260\u2248\u2261\u223C\u2243\u2245\u2192\u21D2\u21D4\u2190\u21D0\u2208\u2282\u2286\u221D,;";
// Some arrows are here and among the relations too. MakeAccent decides by whether letters stand
// close below.
constexpr std::u16string_view kAccents =
    u"^~`\u00B4\u00A8\u00AF\u02C6\u02C7\u02D8\u02D9\u02DA\u02DC\u0300\u0301\u0302\u0303\u0304\u0306\u0307\u0308\u030A"
    u"\u030C\u20D6\u20D7\u20DB\u2190\u2192\u2194\u2322\u23DE\u23DC\u203E";
constexpr char16_t kRoot = 0x221A, kNegation = 0x0338;

// Zero is the sign of pieces that aren't a single character, so it must be among none.
bool IsAmong(std::u16string_view signs, char16_t sign) {
    return sign != 0 && signs.find(sign) != signs.npos;
}

// Letters of mathematics have characters of their own for each of their looks, which word processors don't write.
FormulaPart PlainLetter(const FormulaLetter& letter) {
    FormulaPart part{.text = letter.text, .look = letter.look};
    std::erase_if(part.text, [](char16_t unit) { return unit >= 0x2061 && unit <= 0x2064; });  // nobody sees them
    constexpr char32_t kFirst = 0x1D400, kFirstGreek = 0x1D6A8, kFirstDigit = 0x1D7CE;
    constexpr std::u16string_view kLatin = u"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz",
                                  kGreek =
                                      u"\u0391\u0392\u0393\u0394\u0395\u0396\u0397\u0398\u0399\u039A\u039B\u039C"
                                      u"\u039D\u039E\u039F\u03A0\u03A1\u03F4\u03A3\u03A4\u03A5\u03A6\u03A7\u03A8"
                                      u"\u03A9\u2207\u03B1\u03B2\u03B3\u03B4\u03B5\u03B6\u03B7\u03B8\u03B9\u03BA"
                                      u"\u03BB\u03BC\u03BD\u03BE\u03BF\u03C0\u03C1\u03C2\u03C3\u03C4\u03C5\u03C6"
                                      u"\u03C7\u03C8\u03C9\u2202\u03F5\u03D1\u03F0\u03D5\u03F1\u03D6",
                                  kDigits = u"0123456789";
    size_t end = 0;
    // These letters lie beyond 16 bits and so take two units. Other texts get the code 0, which is
    // below all three ranges.
    const char32_t code = part.text.size() == 2 ? base::NextCodePoint(part.text, end) : 0;
    for (const auto& [first, letters] :
         {std::pair{kFirst, kLatin}, std::pair{kFirstGreek, kGreek}, std::pair{kFirstDigit, kDigits}}) {
        // Bold, slanted, and both. Others look like no other letters.
        const size_t looks = letters == kDigits ? 1 : 3;
        // U+1D44E lies 78 behind the first Latin letter: 78 / 52 is look 1, slanted alone, and 78
        // % 52 is 26, the "a". Three looks of 52 letters end at U+1D49B, so the script letters
        // behind them stay as they are.
        if (code < first || code >= first + looks * letters.size()) continue;
        const size_t look = (code - first) / letters.size();
        part.text = letters[(code - first) % letters.size()];
        part.look.isBold = look != 1;
        part.look.isItalic = look > 0;
    }
    // Unicode keeps the slanted h outside its range, as the Planck constant.
    if (part.text == u"\u210E") part = {.text = u"h", .look = {letter.look.color, false, true}};
    return part;
}

// A letter, or what has been made of several.
struct Piece {
    Rect box;
    // `y` is the baseline. Operators that have been made get a size of 0, so that they don't count
    // where the size of letters is asked for.
    double y = 0, size = 0;
    double axis = 0;         // the height on which it is centred
    bool isCentred = false;  // on that of its line: where its baseline is tells nothing
    double weight = 1;       // how much it says about where its line is
    char16_t sign = 0;       // of one that is a letter
    bool isItalic = false, isBeforeBlank = false;
    bool isInWord = false;  // behind another letter
    FormulaRow row = {};
    // The `place` of each letter in the piece. They are handed on at each step, so that
    // FindFormulaTrees can check the result against its input.
    std::vector<uint32_t> places = {};

    double MiddleX() const { return (box.x0 + box.x1) / 2; }
    double MiddleY() const { return (box.y0 + box.y1) / 2; }
};
using Pieces = std::vector<Piece>;

// There must be at least one piece.
Rect BoxOf(const Pieces& pieces) {
    Rect box = pieces.front().box;
    for (const Piece& piece : pieces) box = box.United(piece.box);
    return box;
}
// Gives 0 for no pieces and for operators alone. LineOf then takes the height of the box instead.
double SizeOf(const Pieces& pieces) {
    double size = 0;
    for (const Piece& piece : pieces) size = std::max(size, piece.size);
    return size;
}

// Ranges that just touch don't overlap. A range of a single point does if it lies truly inside the
// other, which IsBehindBar relies on.
bool Overlap(double from, double to, double otherFrom, double otherTo) {
    return from < otherTo && to > otherFrom;
}

// Cuts a text in two there.
void SplitText(FormulaRow& row, size_t part, size_t place) {
    // `place` must lie inside the text, or one half would be empty. The insertion shifts the parts
    // behind and may move the whole row, so callers have to read row[i] again instead of keeping
    // references.
    FormulaPart rest = row[part];
    rest.text.erase(0, place);
    row[part].text.resize(place);
    row.insert(row.begin() + static_cast<ptrdiff_t>(part) + 1, std::move(rest));
}

// What stands behind an operator up to the next relation is what it is about.
void FoldOperands(FormulaRow& row) {
    // Goes from the right, so that an inner operator has its operand before the outer one takes
    // both: in a sum of sums the second becomes part of the first.
    for (size_t i = row.size(); i-- > 0;) {
        // The last row of both kinds is the place of the operand, which MakeOperator and
        // MakeLimits leave empty.
        if ((row[i].kind != Kind::Operator && row[i].kind != Kind::Limits) || !row[i].rows.back().empty()) continue;
        size_t end = i + 1;
        for (; end < row.size(); ++end) {
            if (row[end].kind != Kind::Text) continue;
            const size_t place = row[end].text.find_first_of(kRelations);
            if (place == std::u16string::npos) continue;
            // "ab=c" is cut into "ab" and "=c", and `end` moves behind "ab", which still belongs
            // to the operator.
            if (place > 0) SplitText(row, end++, place);
            break;
        }
        const auto first = row.begin() + static_cast<ptrdiff_t>(i) + 1,
                   last = row.begin() + static_cast<ptrdiff_t>(end);
        row[i].rows.back().assign(std::make_move_iterator(first), std::make_move_iterator(last));
        row.erase(first, last);
    }
}

// Two upright lines are brackets. A single one means something else.
void PairLines(FormulaRow& row) {
    for (const char16_t sign : kUpright) {
        size_t count = 0;
        for (const FormulaPart& part : row)
            count += part.kind == Kind::Text ? static_cast<size_t>(std::ranges::count(part.text, sign)) : 0;
        // With another count it isn't clear which lines belong together, so they stay text.
        if (count != 2) continue;
        std::vector<size_t> lines;
        for (size_t i = 0; i < row.size(); ++i) {
            const size_t place = row[i].kind == Kind::Text ? row[i].text.find(sign) : std::u16string::npos;
            if (place == std::u16string::npos) continue;
            // The line is cut free on both sides, so that `lines` holds parts of just one sign.
            // Later cuts lie behind the first line and leave its number right.
            if (place > 0) SplitText(row, i++, place);
            if (row[i].text.size() > 1) SplitText(row, i, 1);
            lines.push_back(i);
        }
        // With nothing between them they stay text.
        if (lines[1] == lines[0] + 1) continue;
        FormulaPart brackets{.kind = Kind::Brackets, .text = {sign, sign}, .look = row[lines[0]].look};
        const auto from = row.begin() + static_cast<ptrdiff_t>(lines[0]),
                   to = row.begin() + static_cast<ptrdiff_t>(lines[1]);
        brackets.rows.emplace_back(std::make_move_iterator(from + 1), std::make_move_iterator(to));
        *from = std::move(brackets);
        row.erase(from + 1, to + 1);
    }
}

// What stands between two brackets belongs together, and a mark behind them to all of it.
void PairBrackets(FormulaRow& row) {
    std::vector<size_t> open;  // parts that begin with an opening one
    for (size_t i = 0; i < row.size(); ++i) {
        if (row[i].kind != Kind::Text) continue;
        std::u16string& text = row[i].text;
        const size_t place = std::min(text.find_first_of(kOpening), text.find_first_of(kClosing));
        if (place == text.npos) continue;
        // Cuts before the bracket. The next round finds it at the beginning of a part.
        if (place > 0) {
            SplitText(row, i, place);
            continue;
        }
        // The cut may move the row and with it `text`, so the sign is read from the row again.
        if (text.size() > 1) SplitText(row, i, 1);
        const char16_t sign = row[i].text[0];
        if (IsAmong(kOpening, sign)) {
            open.push_back(i);
            continue;
        }
        // A closing bracket without an open one stays text, and so do open ones that are left at
        // the end.
        if (open.empty()) continue;
        const size_t first = open.back();
        open.pop_back();
        FormulaPart brackets{.kind = Kind::Brackets, .text = {row[first].text[0], sign}, .look = row[first].look};
        const auto from = row.begin() + static_cast<ptrdiff_t>(first), to = row.begin() + static_cast<ptrdiff_t>(i);
        brackets.rows.emplace_back(std::make_move_iterator(from + 1), std::make_move_iterator(to));
        // Lines inside are paired now, apart from those outside: "|(|x|)|" has two of each, but
        // counted together they would be four, which PairLines leaves alone.
        PairLines(brackets.rows[0]);
        *from = std::move(brackets);
        row.erase(from + 1, to + 1);
        // The row has shrunk to here, so the search goes on behind the new part.
        i = first;
    }
    PairLines(row);
}

// Joins neighbours of the same look, so that "12" or "sin" is one text, in which TakeBase can look
// for its start. Empty texts, which are left where PlainLetter has taken out unseen signs, are
// dropped.
void Append(FormulaRow& row, FormulaPart part) {
    if (part.kind == Kind::Text && part.text.empty()) return;
    if (part.kind == Kind::Text && !row.empty() && row.back().kind == Kind::Text && row.back().look == part.look) {
        row.back().text += part.text;
    } else {
        row.push_back(std::move(part));
    }
}

// Takes off what a raised or lowered mark behind it belongs to: a letter, a number, or a word such as "sin".
FormulaRow TakeBase(FormulaRow& row) {
    // The row must not be empty, nor its last text, which Append sees to.
    FormulaPart& last = row.back();
    FormulaRow base;
    if (last.kind != Kind::Text) {
        base.push_back(std::move(last));
        row.pop_back();
        return base;
    }
    const auto kindOf = [&](char16_t unit) {
        // Digits hold together, and so do upright letters. "12" and "sin" are taken whole, but of
        // a slanted "ab" just the "b".
        return base::IsDigit(unit) ? 1 : base::IsLetter(unit) && !last.look.isItalic ? 2 : 0;
    };
    size_t start = last.text.size() - 1;
    // Keeps the two units of a character beyond 16 bits together.
    if (start > 0 && (last.text[start] & 0xFC00) == 0xDC00) --start;
    while (start > 0 && kindOf(last.text[start]) != 0 && kindOf(last.text[start - 1]) == kindOf(last.text[start]))
        --start;
    base.push_back({.text = last.text.substr(start), .look = last.look});
    last.text.resize(start);
    if (last.text.empty()) row.pop_back();
    return base;
}

// Serves for one search, as Find moves the pieces out. A piece that has just been made is the last
// of pieces_, and PutOnLine and AddPlaces rely on that.
class TreeFinder {
  public:
    TreeFinder(const std::vector<FormulaLetter>& letters, const std::vector<Rect>& rules) {
        for (const FormulaLetter& letter : letters) {
            Piece& piece = pieces_.emplace_back(Piece{.box = letter.ink, .y = letter.y, .size = letter.size});
            const FormulaPart plain = PlainLetter(letter);
            // Texts of more or less than one unit get 0, and the tests for signs pass them over.
            piece.sign = plain.text.size() == 1 ? plain.text[0] : u'\0';
            piece.axis = letter.y - kAxis * letter.size;
            piece.row = {plain};
            piece.places = {letter.place};
            piece.isItalic = plain.look.isItalic;
            piece.isBeforeBlank = letter.isBeforeBlank;
            // Letters and digits alone count here, since brackets and operators may be stretched.
            // The largest size is taken, as marks are smaller than what they belong to.
            if (piece.sign != 0 && base::IsLetterOrDigit(piece.sign)) usual_ = std::max(usual_, letter.size);
        }
        // A formula without letters or digits takes the size of its largest sign.
        if (usual_ == 0) usual_ = SizeOf(pieces_);
        // Each line is a construct to be made and, in bars_, also a border that others don't reach
        // over until then.
        for (const Rect& rule : rules) constructs_.push_back({rule.Width(), rule});
        bars_ = rules;
    }

    std::optional<std::vector<FoundFormula>> Find() {
        // Signs must be whole before anything is measured: IsHighBracket needs their full height,
        // and TakeSign later finds a sign by exactly the box that its construct has noted.
        JoinBracketPieces();
        JoinNegations();
        JoinDots();
        for (Piece& piece : pieces_) {
            const bool isHigh = IsHighBracket(piece);
            if (!isHigh && !IsAmong(kOperators, piece.sign) && !IsAmong(kOpening, piece.sign) &&
                !IsAmong(kClosing, piece.sign) && !IsAmong(kUpright, piece.sign))
                continue;
            // Where the baseline of such a sign lies differs from font to font, so its middle
            // tells its place, and it hardly counts when the line is sought.
            piece.isCentred = true;
            piece.axis = piece.MiddleY();
            piece.weight = kLittle;
            if (isHigh) piece.size = usual_;  // it is stretched
        }
        // Constructs note the box and the sign instead of a pointer, since each Take moves pieces
        // about.
        for (const Piece& piece : pieces_) {
            if (IsAmong(kOperators, piece.sign) || IsAmong(kSmallOperators, piece.sign) ||
                IsAmong(kAccents, piece.sign))
                constructs_.push_back({piece.box.Width(), piece.box, piece.sign});
        }
        FindBrackets();
        FindNames();
        // The inner ones first.
        std::ranges::stable_sort(constructs_, {}, &Construct::width);
        for (const Construct& construct : constructs_) {
            if (!Make(construct)) return {};
        }
        std::vector<FoundFormula> formulas;
        for (Pieces& line : LinesOf(std::move(pieces_))) {
            for (Pieces& part : PartsOf(std::move(line))) {
                FoundFormula formula;
                formula.box = BoxOf(part);
                for (const Piece& piece : part)
                    formula.places.insert(formula.places.end(), piece.places.begin(), piece.places.end());
                // Read before RowOf, which uses up the pieces.
                const Line own = LineOf(part);
                formula.y = own.y;
                formula.size = own.size;
                std::optional<FormulaRow> row = RowOf(std::move(part));
                if (!row) return {};
                formula.row = std::move(*row);
                formula.isPlain = std::ranges::all_of(formula.row, IsPlain);
                formulas.push_back(std::move(formula));
            }
        }
        // MakeBar has put every line here that it dealt with. Each must have its middle in the box
        // of a formula, or the search gives up.
        for (const Rect& rule : rules_) {
            const auto owner = std::ranges::find_if(formulas, [&](const FoundFormula& formula) {
                return formula.box.Contains({(rule.x0 + rule.x1) / 2, (rule.y0 + rule.y1) / 2});
            });
            if (owner == formulas.end()) return {};
            owner->rules.push_back(rule);
        }
        return formulas;
    }

  private:
    struct Construct {
        double width = 0;
        Rect box = {};                     // of its line or its sign
        char16_t sign = 0;                 // none for a line
        // No value means that these are no brackets. An empty Rect means brackets that nothing
        // closes.
        std::optional<Rect> closing = {};  // of brackets
        size_t letters = 0;                // of a name with limits
    };

    struct Line {
        double y = 0, size = 0;
    };

    static bool IsPlain(const FormulaPart& part) {
        // The rows are the lower limit, the upper limit and the operand. Limits need room that a
        // line of text doesn't have.
        if (part.kind == Kind::Operator)
            return part.rows[0].empty() && part.rows[1].empty() && std::ranges::all_of(part.rows[2], IsPlain);
        if (part.kind == Kind::LineBelow || part.kind == Kind::Brackets)
            return std::ranges::all_of(part.rows[0], IsPlain);
        // x with a raised 2 is plain, but x with a fraction as its power isn't.
        if (part.kind != Kind::Marked) return part.kind == Kind::Text;
        // What is lowered below something raised can't be in a line of text.
        return (part.rows[1].empty() || part.rows[2].empty()) && std::ranges::all_of(part.rows, [](const auto& row) {
                   return std::ranges::all_of(row, [](const FormulaPart& one) { return one.kind == Kind::Text; });
               });
    }

    // ---- Signs that are drawn in several parts

    void JoinBracketPieces() {
        for (size_t i = 0; i < pieces_.size(); ++i) {
            // A blank means a part that either side may use; the next part that is joined then
            // decides. Upright lines count as parts of themselves, so stacked ones are joined as
            // well.
            char16_t sign = WholeBracketOf(pieces_[i].sign);
            if (!sign) continue;
            Piece joined = pieces_[i];
            const double reach = 0.3 * usual_;
            for (size_t k = pieces_.size(); k-- > i + 1;) {
                const Piece& other = pieces_[k];
                const char16_t own = WholeBracketOf(other.sign);
                if (!own || std::abs(other.MiddleX() - joined.MiddleX()) > reach ||
                    !Overlap(other.box.y0, other.box.y1, joined.box.y0 - reach, joined.box.y1 + reach))
                    continue;
                if (sign == u' ') sign = own;
                joined.box = joined.box.United(other.box);
                joined.places.insert(joined.places.end(), other.places.begin(), other.places.end());
                pieces_.erase(pieces_.begin() + static_cast<ptrdiff_t>(k));
                // The box has grown and may reach parts that were passed over before, so the
                // search starts from the end again.
                k = pieces_.size();
            }
            joined.sign = sign;
            joined.row[0].text = sign;
            pieces_[i] = std::move(joined);
        }
    }

    // A stroke through the sign that it negates.
    void JoinNegations() {
        constexpr std::u16string_view kNegated =
                                          u"=<>\u2264\u2265\u2208\u2282\u2286\u2261\u223C\u2248\u2203\u2223\u2225",
                                      kNegatedSigns =
                                          u"\u2260\u226E\u226F\u2270\u2271\u2209\u2284\u2288\u2262\u2241"
                                          u"\u2249\u2204\u2224\u2226";
        for (size_t i = 0; i < pieces_.size(); ++i) {
            // Some programs draw a slash there.
            if (pieces_[i].sign != kNegation && pieces_[i].sign != u'/') continue;
            const Piece stroke = pieces_[i];
            // The combining stroke may go through any sign but another stroke. A slash must go
            // through one of the listed signs, so that a division stays one.
            const auto struck = std::ranges::find_if(pieces_, [&](const Piece& other) {
                const bool mayBe = stroke.sign == kNegation ? other.sign != kNegation : IsAmong(kNegated, other.sign);
                return mayBe && other.box.Contains({stroke.MiddleX(), other.MiddleY()}) &&
                       Overlap(other.box.y0, other.box.y1, stroke.box.y0, stroke.box.y1);
            });
            if (struck == pieces_.end()) continue;
            // Both lists run in step: "=" is first in kNegated and becomes U+2260, the first of
            // kNegatedSigns. A sign that isn't listed keeps its text and gets the stroke behind
            // it.
            const size_t known = kNegated.find(struck->sign);
            struck->row[0].text =
                known == kNegated.npos ? struck->row[0].text + kNegation : std::u16string(1, kNegatedSigns[known]);
            struck->places.push_back(stroke.places[0]);
            // Steps back, as the next piece has moved into this place. At 0 the number wraps
            // around, and `++i` brings it back to 0.
            pieces_.erase(pieces_.begin() + static_cast<ptrdiff_t>(i--));
        }
    }

    // Three points below one another, or along a slope, stand for the rest of a matrix.
    void JoinDots() {
        const auto isDot = [](const Piece& piece) { return piece.sign == u'.' || piece.sign == 0xB7; };
        const auto next = [&](const Piece& dot, Point step) {
            return std::ranges::find_if(pieces_, [&](const Piece& other) {
                const double x = other.MiddleX() - dot.MiddleX(), y = other.MiddleY() - dot.MiddleY();
                // The first search passes a step of zero and takes a dot 0.2 to 0.7 of the usual
                // size further down. A step that has been found is never level, so the second
                // search must repeat it, to within 0.1 of that size.
                const bool isFirst = step.y == 0;
                return isDot(other) && y > 0.2 * usual_ && y < 0.7 * usual_ && std::abs(x) < 0.7 * usual_ &&
                       (isFirst || std::hypot(x - step.x, y - step.y) < 0.1 * usual_);
            });
        };
        for (size_t i = 0; i < pieces_.size(); ++i) {
            if (!isDot(pieces_[i])) continue;
            const auto second = next(pieces_[i], {});
            if (second == pieces_.end()) continue;
            const Point step{second->MiddleX() - pieces_[i].MiddleX(), second->MiddleY() - pieces_[i].MiddleY()};
            const auto third = next(*second, step);
            if (third == pieces_.end()) continue;
            Piece dots = pieces_[i];
            dots.box = dots.box.United(second->box).United(third->box);
            dots.places.insert(dots.places.end(), {second->places[0], third->places[0]});
            dots.axis = dots.MiddleY();
            // The new sign has no baseline that means anything, so its middle places it.
            dots.isCentred = true;
            dots.weight = kLittle;
            // As y grows downwards, dots straight below one another give U+22EE, those that go
            // down to the right U+22F1, and to the left U+22F0.
            dots.sign = std::abs(step.x) < 0.1 * usual_ ? 0x22EE : step.x > 0 ? 0x22F1 : 0x22F0;
            dots.row[0].text = dots.sign;
            const Rect box = dots.box;
            std::erase_if(pieces_, [&](const Piece& piece) {
                return isDot(piece) && box.Contains({piece.MiddleX(), piece.MiddleY()});
            });
            pieces_.push_back(std::move(dots));
            i = 0;
        }
    }

    bool IsHighBracket(const Piece& piece) const {
        // With letters of 10, a bracket is high above 14. Lower ones stay in their rows, where
        // PairBrackets finds them in the text.
        constexpr double kHigh = 1.4;
        return piece.box.Height() > kHigh * usual_ &&
               (IsAmong(kOpening, piece.sign) || IsAmong(kClosing, piece.sign) || IsAmong(kUpright, piece.sign));
    }

    void FindBrackets() {
        // These point into pieces_, which must not change before the method ends.
        std::vector<const Piece*> high, open, loose;
        for (const Piece& piece : pieces_) {
            if (IsHighBracket(piece)) high.push_back(&piece);
        }
        std::ranges::sort(high, {}, [](const Piece* piece) { return piece->box.x0; });
        double end = -HUGE_VAL;
        for (const Piece& piece : pieces_) end = std::max(end, piece.box.x1);
        for (const Piece* piece : high) {
            const auto fits = [&](const Piece* other) {
                // An upright line is closed by its like, a closing bracket goes with any opening
                // one. Both must be centred at about the same height and be nearly equally high.
                const bool isKind =
                    IsAmong(kUpright, piece->sign) ? other->sign == piece->sign : IsAmong(kOpening, other->sign);
                return isKind && std::abs(other->MiddleY() - piece->MiddleY()) < 0.3 * usual_ &&
                       std::abs(other->box.Height() - piece->box.Height()) < 0.25 * piece->box.Height();
            };
            // The one that was opened last is asked first. An upright line is tried as a closing
            // one, and if nothing fits, it becomes an opening one itself.
            const auto opening =
                IsAmong(kOpening, piece->sign) ? open.rend() : std::find_if(open.rbegin(), open.rend(), fits);
            if (opening == open.rend()) {
                (IsAmong(kClosing, piece->sign) ? loose : open).push_back(piece);
                continue;
            }
            constructs_.push_back({piece->box.x1 - (*opening)->box.x0, (*opening)->box, (*opening)->sign, piece->box});
            // std::next(opening).base() points at the opening bracket itself. It goes together
            // with those opened after it, which can't be closed from outside this pair.
            open.erase(std::next(opening).base(), open.end());
        }
        // The cases of a function have none behind them. Intervals may have the same one on both sides.
        loose.insert(loose.end(), open.begin(), open.end());
        std::ranges::sort(loose, {}, [](const Piece* piece) { return piece->box.x0; });
        for (size_t i = 0; i < loose.size(); ++i) {
            const Piece& piece = *loose[i];
            if (piece.sign == u'{') {
                // The empty Rect says that nothing closes it. Its width reaches to the right end
                // of all pieces, so that narrower constructs behind it are made first.
                constructs_.push_back({end - piece.box.x0, piece.box, piece.sign, Rect{}});
            } else if (i + 1 < loose.size() && std::abs(loose[i + 1]->MiddleY() - piece.MiddleY()) < 0.3 * usual_) {
                // High brackets like those of "]0,1[" come to this: neither found a partner above,
                // but they are neighbours at one height. The second is then skipped.
                const Rect& closing = loose[++i]->box;
                constructs_.push_back({closing.x1 - piece.box.x0, piece.box, piece.sign, closing});
            }
        }
    }

    // "lim" and its like have what they are about below them.
    void FindNames() {
        constexpr std::u16string_view kNames[] = {u"lim", u"max", u"min", u"sup", u"inf"};
        // Takes three pieces that follow each other in the list, so this has to run before
        // constructs change its order. It only notes what may have a limit; MakeLimits looks
        // whether there is one.
        for (size_t i = 0; i + 2 < pieces_.size(); ++i) {
            std::u16string name;
            for (size_t k = i; k < i + 3 && std::abs(pieces_[k].y - pieces_[i].y) < 0.1 * pieces_[i].size; ++k)
                name += pieces_[k].sign;
            if (std::ranges::count(kNames, name) == 0) continue;
            const Rect box = pieces_[i].box.United(pieces_[i + 1].box).United(pieces_[i + 2].box);
            constructs_.push_back({.width = box.Width(), .box = box, .sign = name[0], .letters = name.size()});
        }
    }

    // ---- What constructs hold

    template <typename Test>
    Pieces Take(Test test) {
        // Both halves keep their order. Pieces are moved, so pointers and iterators into pieces_
        // don't hold after this.
        const auto rest =
            std::stable_partition(pieces_.begin(), pieces_.end(), [&](const Piece& p) { return !test(p); });
        Pieces taken(std::make_move_iterator(rest), std::make_move_iterator(pieces_.end()));
        pieces_.erase(rest, pieces_.end());
        return taken;
    }
    // Gives nothing if another construct has already taken the sign.
    std::optional<Piece> TakeSign(const Rect& box, char16_t sign) {
        Pieces taken = Take([&](const Piece& piece) { return piece.sign == sign && piece.box == box; });
        if (taken.empty()) return {};
        return std::move(taken[0]);
    }

    // The nearest line above or below a stretch, as far as it stands there. `reach` is how far away it may begin.
    // Without `isWhole` it may go on to both sides, as the limits of a sum do.
    template <typename Test>
    Pieces TakeLine(double x0, double x1, double y, bool isAbove, double reach, bool isWhole, Test mayBe) {
        const double slack = 0.05 * usual_;  // a comma behind a root isn't in it
        const auto isThere = [&](const Piece& piece) {
            // With `isWhole` the middle of a piece must lie in the stretch, otherwise it is enough
            // that they overlap.
            const bool isBeside = isWhole ? piece.MiddleX() > x0 - slack && piece.MiddleX() < x1 + slack
                                          : Overlap(piece.box.x0, piece.box.x1, x0, x1);
            return isBeside && (isAbove ? piece.MiddleY() < y : piece.MiddleY() > y) && mayBe(piece) &&
                   !IsBehindBar(piece, y);
        };
        const Piece* nearest = nullptr;
        const auto gapTo = [&](const Piece& piece) { return isAbove ? y - piece.box.y1 : piece.box.y0 - y; };
        for (const Piece& piece : pieces_) {
            if (isThere(piece) && (!nearest || gapTo(piece) < gapTo(*nearest))) nearest = &piece;
        }
        // With a reach of 0.9 and letters of 10, the nearest edge may be up to 9 away. Smaller
        // pieces count as at least half the usual size, also operators, whose size is 0.
        if (!nearest || gapTo(*nearest) > reach * std::max(nearest->size, usual_ / 2)) return {};
        // Copied, like the extents below, since Take moves away what `nearest` points at.
        const double size = nearest->size;
        // Raised marks may just not reach down to where small letters end.
        const auto extentOf = [](const Piece& piece) {
            constexpr double kAscent = 0.7, kDescent = 0.05;
            // Letters count as at least 0.7 of their size high, so that an "x" and the mark raised
            // beside it overlap. For made pieces, centred signs and accents just the ink counts.
            if (piece.sign == 0 || piece.isCentred || IsAmong(kAccents, piece.sign))
                return std::pair(piece.box.y0, piece.box.y1);
            return std::pair(std::min(piece.box.y0, piece.y - kAscent * piece.size),
                             std::max(piece.box.y1, piece.y + kDescent * piece.size));
        };
        auto [from, to] = extentOf(*nearest);
        double left = nearest->box.x0, right = nearest->box.x1;
        Pieces line;
        const auto belongs = [&](const Piece& piece) {
            // Without `isWhole` a piece may lie outside the stretch if it is within 0.7 of a
            // letter of what has been taken: below a narrow sum, the outer letters of "i=10" are
            // reached from the inner ones.
            const double hair = 0.02 * usual_, gap = 0.7 * std::max(size, piece.size);
            const bool isNext = isWhole ? isThere(piece)
                                        : mayBe(piece) && (isAbove ? piece.MiddleY() < y : piece.MiddleY() > y) &&
                                              Overlap(piece.box.x0, piece.box.x1, left - gap, right + gap);
            const auto [top, bottom] = extentOf(piece);
            return isNext && Overlap(top, bottom, from - hair, to + hair);
        };
        // Each round widens the extents, so that further pieces may belong. It ends when a round
        // takes nothing.
        for (bool grows = true; grows;) {
            Pieces more = Take(belongs);
            grows = !more.empty();
            for (Piece& piece : more) {
                const auto [top, bottom] = extentOf(piece);
                from = std::min(from, top);
                to = std::max(to, bottom);
                left = std::min(left, piece.box.x0);
                right = std::max(right, piece.box.x1);
                line.push_back(std::move(piece));
            }
        }
        return line;
    }

    // Nothing reaches over the bar of a fraction that is still to be made.
    bool IsBehindBar(const Piece& piece, double y) const {
        // A bar counts if it spans the middle of the piece and lies between that and `y`. So an
        // inner fraction, which is made first, takes nothing from beyond the outer bar. The hair
        // leaves out bars at the height of either end.
        const double hair = 0.05 * usual_;
        return std::ranges::any_of(bars_, [&](const Rect& bar) {
            const double own = (bar.y0 + bar.y1) / 2;
            return bar.x0 < piece.MiddleX() && bar.x1 > piece.MiddleX() &&
                   Overlap(own, own, std::min(y, piece.MiddleY()) + hair, std::max(y, piece.MiddleY()) - hair);
        });
    }

    // Numbers of a table that stand above and below one of its lines
    static bool HasGaps(Pieces& line) {
        constexpr double kWidest = 1.5;
        std::ranges::sort(line, {}, [](const Piece& piece) { return piece.box.x0; });
        // Being endless, this leaves the first piece without a gap before it. From then on it is
        // the right end of what has been seen.
        double reach = HUGE_VAL;
        for (const Piece& piece : line) {
            if (piece.box.x0 - reach > kWidest * std::max(piece.size, 1.0)) return true;
            reach = std::max(reach == HUGE_VAL ? -HUGE_VAL : reach, piece.box.x1);
        }
        return false;
    }

    bool Make(const Construct& construct) {
        // Names and brackets have a sign as well, so they must be asked for before the kinds that
        // are told by their sign.
        if (construct.letters > 0) return MakeLimits(construct);
        if (construct.closing) return MakeBrackets(construct);
        if (construct.sign == 0) return MakeBar(construct.box);
        return IsAmong(kAccents, construct.sign) ? MakeAccent(construct) : MakeOperator(construct);
    }

    // Puts what has been made among the others. Nothing where a row can't be explained.
    bool Add(Kind kind, std::vector<Pieces> parts, Rect box, double axis, std::u16string text = {},
             FormulaLook look = {}) {
        Piece made{.box = box, .axis = axis, .isCentred = true, .weight = kind == Kind::Operator ? kLittle : kLess};
        FormulaPart part{.kind = kind, .text = std::move(text), .look = look};
        for (Pieces& pieces : parts) {
            // Places, box and size are gathered first, as RowOf uses up the pieces.
            for (const Piece& piece : pieces) {
                made.places.insert(made.places.end(), piece.places.begin(), piece.places.end());
                made.box = made.box.United(piece.box);
                made.size = std::max(made.size, piece.size);
            }
            std::optional<FormulaRow> row = RowOf(std::move(pieces));
            if (!row) return false;
            // The rows keep the order of `parts`, and readers go by it: a fraction has its upper
            // part first, an operator its lower limit, a root its degree.
            part.rows.push_back(std::move(*row));
        }
        // The baseline that belongs to the axis: with an axis at 100 and letters of 10 it is
        // 102.5.
        made.y = axis + kAxis * made.size;
        made.row.push_back(std::move(part));
        pieces_.push_back(std::move(made));
        return true;
    }
    // The last one that was made goes on the line of what it holds.
    void PutOnLine(const Line& line) {
        // Replaces what Add took from the axis it was given, so that the piece is level with the
        // letters beside it. It now says more about the line than a fraction does, but less than a
        // letter.
        Piece& made = pieces_.back();
        made.y = line.y;
        made.size = line.size;
        made.axis = line.y - kAxis * line.size;
        made.weight = kSome;
    }
    // A sign that TakeSign took is in none of the parts that Add gets. Without its place here, the
    // check in FindFormulaTrees would fail.
    void AddPlaces(const std::vector<uint32_t>& places) {
        std::vector<uint32_t>& own = pieces_.back().places;
        own.insert(own.end(), places.begin(), places.end());
    }

    bool MakeBar(const Rect& bar) {
        constexpr double kReach = 0.9;
        const double y = (bar.y0 + bar.y1) / 2;
        rules_.push_back(bar);
        // It is being made now, so IsBehindBar must not count it any longer.
        std::erase(bars_, bar);
        // The line of a root begins at the upper right corner of its sign.
        const auto root = std::ranges::find_if(pieces_, [&](const Piece& piece) {
            return piece.sign == kRoot && std::abs(piece.box.x1 - bar.x0) < 0.2 * usual_ &&
                   std::abs(piece.box.y0 - y) < 0.2 * usual_;
        });
        if (root != pieces_.end()) return MakeRoot(root->box, bar);
        const auto any = [](const Piece&) { return true; };
        Pieces above = TakeLine(bar.x0, bar.x1, y, true, kReach, true, any);
        Pieces below = TakeLine(bar.x0, bar.x1, y, false, kReach, true, any);
        if (above.empty() && below.empty()) return false;
        double widest = 0;
        for (Pieces* part : {&above, &below}) {
            if (part->empty()) continue;
            // Pieces far apart are cells of a table, and the line isn't that of a fraction.
            if (HasGaps(*part)) return false;
            const Rect box = BoxOf(*part);
            widest = std::max(widest, box.Width());
            // The sums are twice the middles, so these may be half a letter apart.
            if (std::abs(box.x0 + box.x1 - bar.x0 - bar.x1) > usual_) return false;  // both are centred
        }
        // With letters of 10, a line that is more than 12 longer than the wider side isn't taken
        // for one of these.
        if (bar.Width() - widest > 1.2 * usual_) return false;
        if (!above.empty() && !below.empty()) {
            std::vector<Pieces> parts;
            parts.push_back(std::move(above));
            parts.push_back(std::move(below));
            return Add(Kind::Fraction, std::move(parts), bar, y);
        }
        // Letters on one side alone have been overlined or underlined.
        return Cover(above.empty() ? Kind::LineAbove : Kind::LineBelow, std::move(above.empty() ? below : above), bar);
    }

    // A line or an accent: the whole stays on the line that its letters are on.
    bool Cover(Kind kind, Pieces pieces, const Rect& box, std::u16string text = {}, FormulaLook look = {}) {
        // Measured before Add uses up the pieces.
        const Line line = LineOf(pieces);
        std::vector<Pieces> parts;
        parts.push_back(std::move(pieces));
        if (!Add(kind, std::move(parts), box, line.y - kAxis * line.size, std::move(text), look)) return false;
        PutOnLine(line);
        return true;
    }

    // `sign` is a copy, because the caller's box belongs to the piece that TakeSign moves away.
    bool MakeRoot(const Rect sign, const Rect& bar) {
        const std::optional<Piece> root = TakeSign(sign, kRoot);
        const double middle = (sign.y0 + sign.y1) / 2, slack = 0.15 * usual_;
        Pieces inside = TakeLine(bar.x0, bar.x1, (bar.y0 + bar.y1) / 2, false, 1, true,
                                 [&](const Piece& piece) { return piece.MiddleY() < sign.y1 + slack; });
        if (inside.empty()) return false;
        const double size = SizeOf(inside);
        // The degree stands over the left arm of the sign and is less than 0.8 as large as what is
        // inside. For a square root it stays empty but keeps its row.
        Pieces degree = Take([&](const Piece& piece) {
            return piece.size < 0.8 * size && piece.MiddleX() > sign.x0 - size / 2 && piece.MiddleX() < sign.x1 &&
                   piece.MiddleY() < middle + slack && piece.MiddleY() > sign.y0 - size / 2;
        });
        const Line line = LineOf(inside);
        std::vector<Pieces> parts;
        parts.push_back(std::move(degree));
        parts.push_back(std::move(inside));
        if (!Add(Kind::Root, std::move(parts), sign.United(bar), line.y - kAxis * line.size, {}, root->row[0].look))
            return false;
        PutOnLine(line);
        AddPlaces(root->places);
        return true;
    }

    // They may have several lines.
    template <typename Test>
    std::optional<Pieces> TakeLimits(const Rect& sign, bool isAbove, double reach, Test isLimit) {
        constexpr double kNext = 0.6;
        const double slack = 0.2 * usual_;
        // Starts a little inside the sign, since limits may touch it. They may also be wider than
        // the sign, so they needn't lie whole in its stretch.
        Pieces limit =
            TakeLine(sign.x0, sign.x1, isAbove ? sign.y0 + slack : sign.y1 - slack, isAbove, reach, false, isLimit);
        // An empty limit means that there is none, while no value at all means that it can't be
        // explained.
        if (limit.empty()) return limit;
        std::vector<Pieces> lines;
        while (!limit.empty()) {
            const Rect box = BoxOf(limit);
            lines.push_back(std::move(limit));
            // Further lines must be closer, and within the width of the one before.
            limit = TakeLine(box.x0, box.x1, isAbove ? box.y0 : box.y1, isAbove, kNext, true, isLimit);
        }
        if (lines.size() == 1) return std::move(lines[0]);
        // They were found going away from the sign, but the rows of a table run from the top.
        if (isAbove) std::ranges::reverse(lines);
        Pieces table;
        if (!AddTable(std::move(lines), sign.y1)) return {};
        // AddTable puts the table among the pieces. It is taken off again, since it belongs to the
        // operator.
        table.push_back(std::move(pieces_.back()));
        pieces_.pop_back();
        return table;
    }

    bool MakeOperator(const Construct& construct) {
        constexpr double kReach = 1.3, kSmaller = 0.85;
        std::optional<Piece> sign = TakeSign(construct.box, construct.sign);
        if (!sign) return true;  // within another one
        const Rect& box = sign->box;
        // Letters of full size near the sign belong to its line.
        const auto isLimit = [&](const Piece& piece) { return piece.size < kSmaller * usual_; };
        std::vector<Pieces> parts;
        // The lower limit comes first: IsPlain and RowOf count on the order below, above, operand.
        for (const bool isAbove : {false, true}) {
            std::optional<Pieces> limit = TakeLimits(box, isAbove, kReach, isLimit);
            if (!limit) return false;
            parts.push_back(std::move(*limit));
        }
        parts.emplace_back();
        // Without limits such a sign stands between letters like a plus, and goes back as it was.
        if (parts[0].empty() && parts[1].empty() && IsAmong(kSmallOperators, sign->sign)) {
            pieces_.push_back(std::move(*sign));
            return true;
        }
        if (!Add(Kind::Operator, std::move(parts), box, sign->MiddleY(), sign->row[0].text, sign->row[0].look))
            return false;
        pieces_.back().size = 0;  // it says nothing of the line's letters
        AddPlaces(sign->places);
        return true;
    }

    bool MakeLimits(const Construct& construct) {
        constexpr double kReach = 1.2, kSmaller = 0.85;
        const Rect& box = construct.box;
        const auto isOfName = [&](const Piece& piece) {
            return piece.sign != 0 && box.Contains({piece.MiddleX(), piece.MiddleY()});
        };
        // If another construct has taken the letters, nothing is left to do.
        const auto first = std::ranges::find_if(pieces_, isOfName);
        if (first == pieces_.end()) return true;
        const double size = first->size;
        Pieces below = TakeLine(box.x0, box.x1, box.y1, false, kReach, false,
                                [&](const Piece& piece) { return piece.size < kSmaller * size; });
        // Nothing has been taken yet, so that "max" without a limit stays a word.
        if (below.empty()) return true;
        Pieces name = Take(isOfName);
        const Line line = LineOf(name);
        std::vector<Pieces> parts;
        parts.push_back(std::move(name));
        parts.push_back(std::move(below));
        parts.emplace_back();
        if (!Add(Kind::Limits, std::move(parts), box, line.y - kAxis * line.size)) return false;
        PutOnLine(line);
        return true;
    }

    bool MakeAccent(const Construct& construct) {
        constexpr double kReach = 0.55;
        std::optional<Piece> sign = TakeSign(construct.box, construct.sign);
        if (!sign) return true;
        const Rect& box = sign->box;
        const double middle = sign->MiddleX();
        // First letters are sought whose middles lie under the accent. They may begin hardly
        // higher than the accent itself, or they would stand beside it.
        Pieces below = TakeLine(box.x0, box.x1, box.y1 - 0.1 * usual_, false, kReach, true,
                                [&](const Piece& piece) { return piece.box.y0 > box.y0 - 0.1 * usual_; });
        if (below.empty()) {
            // One that is wider than the accent
            below = TakeLine(middle, middle, box.y1 - 0.1 * usual_, false, kReach, false, [&](const Piece& piece) {
                return piece.box.x0 < middle && piece.box.x1 > middle && piece.box.y0 > box.y0 - 0.1 * usual_;
            });
        }
        // An arrow between two letters ends here, for example, and goes back as an ordinary sign.
        if (below.empty()) {
            pieces_.push_back(std::move(*sign));
            return true;
        }
        if (!Cover(Kind::Accent, std::move(below), box, sign->row[0].text, sign->row[0].look)) return false;
        AddPlaces(sign->places);
        return true;
    }

    bool MakeBrackets(const Construct& construct) {
        const Rect opening = construct.box;
        const bool isClosed = !construct.closing->IsEmpty();
        const std::optional<Piece> first = TakeSign(opening, construct.sign);
        // Where one bracket of the construct has gone into something else, the rest can't be
        // explained.
        if (!first) return false;
        std::optional<Piece> last;
        if (isClosed) {
            Pieces taken = Take([&](const Piece& piece) { return piece.sign != 0 && piece.box == *construct.closing; });
            if (taken.empty()) return false;
            last = std::move(taken[0]);
        }
        const double end = isClosed ? construct.closing->x0 : HUGE_VAL, slack = 0.3 * usual_;
        // What is inside may rise above the bracket or sink below it by 0.3 of the usual size.
        // Without a closing bracket it has no end on the right.
        Pieces inside = Take([&](const Piece& piece) {
            return piece.MiddleX() > opening.x0 && piece.MiddleX() < end && piece.MiddleY() > opening.y0 - slack &&
                   piece.MiddleY() < opening.y1 + slack;
        });
        if (inside.empty()) return false;
        std::u16string signs = first->row[0].text;
        // The blank stands for a bracket that isn't there, and TextOfFormula leaves it out.
        signs += last ? last->row[0].text[0] : u' ';
        std::vector<Pieces> lines = LinesOf(std::move(inside));
        if (lines.size() == 1) {
            const Line line = LineOf(lines[0]);
            // Asked before Add uses up the line. Operators alone have no size, and the brackets
            // then stay centred on their own middle.
            const bool hasLetters = SizeOf(lines[0]) > 0;
            if (!Add(Kind::Brackets, std::move(lines), opening, first->MiddleY(), std::move(signs), first->row[0].look))
                return false;
            if (hasLetters) PutOnLine(line);
        } else {
            // Several lines become a table, which is taken off the pieces again and becomes the
            // only piece inside the brackets.
            if (!AddTable(std::move(lines), first->MiddleY())) return false;
            Piece table = std::move(pieces_.back());
            pieces_.pop_back();
            table.box = table.box.United(opening);
            std::vector<Pieces> parts(1);
            parts[0].push_back(std::move(table));
            if (!Add(Kind::Brackets, std::move(parts), opening, first->MiddleY(), std::move(signs), first->row[0].look))
                return false;
        }
        AddPlaces(first->places);
        if (last) {
            AddPlaces(last->places);
            pieces_.back().box = pieces_.back().box.United(last->box);
        }
        return true;
    }

    // Columns are parted by gaps through all lines.
    bool AddTable(std::vector<Pieces> lines, double axis) {
        constexpr double kLeastGap = 0.5;
        std::vector<std::pair<double, double>> extents;
        double size = 0;
        for (const Pieces& line : lines) {
            size = std::max(size, SizeOf(line));
            for (const Piece& piece : line) extents.emplace_back(piece.box.x0, piece.box.x1);
        }
        std::ranges::sort(extents);
        std::vector<double> ends;  // of columns
        // At least one line must hold a piece.
        double reach = extents[0].second;
        for (const auto& [from, to] : extents) {
            // A column ends in the middle of a gap that no line reaches over: with letters of 10,
            // cells from 0 to 8 and from 20 to 30 give 14.
            if (from - reach > kLeastGap * size) ends.push_back((from + reach) / 2);
            reach = std::max(reach, to);
        }
        // The last column is open, so that upper_bound finds a column for each piece.
        ends.push_back(HUGE_VAL);
        std::vector<Pieces> cells;
        for (Pieces& line : lines) {
            const size_t first = cells.size();
            // A line gets a cell for each column, even an empty one, so that cell i stands in
            // column i % ends.size().
            cells.resize(first + ends.size());
            for (Piece& piece : line) {
                const auto column = std::ranges::upper_bound(ends, piece.MiddleX()) - ends.begin();
                cells[first + static_cast<size_t>(column)].push_back(std::move(piece));
            }
        }
        Rect box{HUGE_VAL, HUGE_VAL, -HUGE_VAL, -HUGE_VAL};
        for (const Pieces& cell : cells) {
            if (!cell.empty()) box = box.United(BoxOf(cell));
        }
        double starts = 0, middles = 0;  // how far they are off among the cells of a column
        // Compares each cell with the one above it. Cells of widths 10 and 5 that begin at the
        // same place differ by 0 at their starts and by 2.5 in their middles, so they aren't
        // centred.
        for (size_t i = ends.size(); i < cells.size(); ++i) {
            if (cells[i].empty() || cells[i - ends.size()].empty()) continue;
            const Rect own = BoxOf(cells[i]), above = BoxOf(cells[i - ends.size()]);
            starts += std::abs(own.x0 - above.x0);
            middles += std::abs(own.x0 + own.x1 - above.x0 - above.x1) / 2;
        }
        if (!Add(Kind::Table, std::move(cells), box, axis)) return false;
        pieces_.back().row[0].columns = static_cast<int32_t>(ends.size());
        // If both are equal, as when there was nothing to compare, the cells count as centred.
        pieces_.back().row[0].areCellsCentred = middles <= starts;
        return true;
    }

    // ---- Lines

    static Line LineOf(const Pieces& pieces) {
        constexpr double kSameSize = 0.85, kOfMarks = 1e-6;
        const double letters = SizeOf(pieces), size = letters > 0 ? letters : BoxOf(pieces).Height();
        std::vector<base::WeightedValue> lines;
        // Takes the median of the baselines, so that a few pieces that are off don't shift it.
        // Wide pieces count more, and those of at most 0.85 of the size just a millionth, so that
        // marks decide only where nothing else does.
        for (const Piece& piece : pieces) {
            const double width = std::max(piece.box.Width(), 0.01) * piece.weight;
            lines.push_back({piece.isCentred ? piece.axis + kAxis * size : piece.y,
                             piece.size > kSameSize * size ? width : kOfMarks * width});
        }
        return {base::MedianOf(std::move(lines)), size};
    }

    // From the top. Small letters are marks of the others.
    static std::vector<Pieces> LinesOf(Pieces pieces) {
        constexpr double kSmaller = 0.8, kShared = 0.1;
        const double size = SizeOf(pieces);
        struct Extent {
            double from, to;
        };
        std::vector<Extent> lines;
        // Operators have a size of 0 and must not pass for marks, since they help to tell where a
        // line is.
        const auto isSmall = [&](const Piece& piece) { return piece.size > 0 && piece.size < kSmaller * size; };
        for (const Piece& piece : pieces) {
            // A sign is as high as the letters beside it.
            const double from = std::min(piece.box.y0, piece.axis - 0.2 * size),
                         to = std::max(piece.box.y1, piece.axis + 0.2 * size);
            if (!isSmall(piece)) lines.push_back({from, to});
        }
        std::ranges::sort(lines, {}, &Extent::from);
        std::vector<Extent> joined;
        for (const Extent& line : lines) {
            // With letters of 10, two extents must share more than 1 to be one line. Lines that
            // just touch stay apart.
            if (!joined.empty() && line.from < joined.back().to - kShared * size) {
                joined.back().to = std::max(joined.back().to, line.to);
            } else {
                joined.push_back(line);
            }
        }
        std::vector<Pieces> found(joined.size());
        for (Piece& piece : pieces) {
            const double y = piece.MiddleY();
            // This is negative inside a line, so a piece goes to the line in which its middle lies
            // deepest, or else to the nearest.
            const auto distance = [&](const Extent& line) { return std::max(line.from - y, y - line.to); };
            const auto nearest = std::ranges::min_element(joined, {}, distance);
            found[static_cast<size_t>(nearest - joined.begin())].push_back(std::move(piece));
        }
        std::erase_if(found, [](const Pieces& line) { return line.empty(); });
        return found;
    }

    // "(12)", "{3a}"
    static bool IsNumber(std::span<const Piece> pieces) {
        // The pieces are the whole rest of a line, so a number must be the last thing on it:
        // "(12)x" is none.
        if (pieces.size() < 3 || pieces.size() > 8 || !IsAmong(kOpening, pieces.front().sign) ||
            !IsAmong(kClosing, pieces.back().sign) || !base::IsDigit(pieces[1].sign))
            return false;
        return std::ranges::all_of(pieces.subspan(1, pieces.size() - 2), [](const Piece& piece) {
            return base::IsLetterOrDigit(piece.sign) || piece.sign == u'.';
        });
    }

    // What stands far apart on a line. Its number may be closer.
    static std::vector<Pieces> PartsOf(Pieces line) {
        constexpr double kWidest = 1.7, kBeforeNumber = 0.8;
        const double size = SizeOf(line);
        std::ranges::sort(line, {}, [](const Piece& piece) { return piece.box.x0; });
        std::vector<Pieces> parts;
        double reach = -HUGE_VAL;
        for (size_t i = 0; i < line.size(); ++i) {
            // Endless for the first piece, so that there is a part to put it in. With letters of
            // 10, a gap above 17 begins another part, and before a number one above 8.
            const double gap = line[i].box.x0 - reach;
            if (gap > kWidest * size || (gap > kBeforeNumber * size && IsNumber(std::span(line).subspan(i))))
                parts.emplace_back();
            reach = std::max(reach, line[i].box.x1);
            parts.back().push_back(std::move(line[i]));
        }
        return parts;
    }

    enum class Place : uint8_t { On, Raised, Lowered, Unknown };
    static Place PlaceOn(const Line& line, const Piece& piece) {
        constexpr double kSameLine = 0.1, kSameAxis = 0.25, kSmaller = 0.9;
        // Negative means above the line. Centred pieces are measured by their axis and have more
        // room: 2.5 instead of 1 with letters of 10.
        const double off = piece.isCentred ? piece.axis - line.y + kAxis * line.size : piece.y - line.y;
        if (std::abs(off) < (piece.isCentred ? kSameAxis : kSameLine) * line.size) return Place::On;
        // What is off the line but about as large as its letters is no mark, and RowOf gives up.
        if (piece.size > kSmaller * line.size) return Place::Unknown;
        return off < 0 ? Place::Raised : Place::Lowered;
    }

    // Words have blanks around them, which operators and relations don't need.
    static bool IsBlankBetween(const Piece& before, const Piece& piece, double size, bool hasMarks) {
        constexpr double kBlank = 0.25, kBehindPoint = 0.35, kWide = 0.8;
        constexpr std::u16string_view kPunctuation = u",.;:";
        const double gap = piece.box.x0 - before.box.x1;
        const auto isUpright = [](const Piece& one) {
            return one.sign != 0 && base::IsLetterOrDigit(one.sign) && !one.isItalic;
        };
        const auto isPartOfText = [&](const Piece& one) {
            return one.sign == 0 || base::IsLetterOrDigit(one.sign) || IsAmong(kPunctuation, one.sign);
        };
        if (gap > (IsAmong(kPunctuation, before.sign) ? kBehindPoint : kWide) * size) return true;
        // The gap is measured from the last piece on the line, so behind marks it includes their
        // width and says little.
        if (gap < kBlank * size || hasMarks) return false;
        // An upright "if" behind "x" gets its blank from 0.25 of a letter on, a slanted "x" behind
        // "2" doesn't. Before the gap a single upright letter is no word yet, hence `isInWord`.
        const bool isWord = isUpright(piece) && base::IsLetter(piece.sign),
                   wasWord = isUpright(before) && base::IsLetter(before.sign) && before.isInWord;
        return (isWord && isPartOfText(before)) || (wasWord && isPartOfText(piece));
    }

    static std::optional<FormulaRow> RowOf(Pieces pieces) {
        FormulaRow row;
        // An empty row is a result, not a failure: limits and degrees may be absent.
        if (pieces.empty()) return row;
        const Line line = LineOf(pieces);
        std::ranges::stable_sort(pieces, {}, [](const Piece& piece) { return piece.box.x0; });
        Pieces lowered, raised;
        // Marks are gathered up to the next piece on the line or to the end, and then go to what
        // stands before them.
        const auto addMarks = [&] {
            if (lowered.empty() && raised.empty()) return true;
            // Marks at the very beginning have nothing to belong to.
            if (row.empty()) return false;
            std::optional<FormulaRow> below = RowOf(std::exchange(lowered, {})),
                                      above = RowOf(std::exchange(raised, {}));
            if (!below || !above) return false;
            FormulaPart& last = row.back();
            // Behind an operator they are its limits, written beside it, as long as these places
            // are still free. Otherwise they become marks of the whole operator.
            if (last.kind == Kind::Operator && (below->empty() || last.rows[0].empty()) &&
                (above->empty() || last.rows[1].empty())) {
                if (!below->empty()) last.rows[0] = std::move(*below);
                if (!above->empty()) last.rows[1] = std::move(*above);
                last.areLimitsBeside = true;
                return true;
            }
            // Pairs the brackets early, so that a power behind "(a+b)" belongs to all of it and
            // not to ")" alone. This may move the parts, so `last` must not be used afterwards.
            if (last.kind == Kind::Text && !last.text.empty() &&
                (IsAmong(kClosing, last.text.back()) || IsAmong(kUpright, last.text.back())))
                PairBrackets(row);
            FormulaRow base = TakeBase(row);
            row.push_back({.kind = Kind::Marked, .rows = {std::move(base), std::move(*below), std::move(*above)}});
            return true;
        };
        bool wasBeforeBlank = false, hadMarks = false;
        Piece last;
        for (Piece& piece : pieces) {
            const Place place = PlaceOn(line, piece);
            if (place == Place::Unknown) return {};
            if (place != Place::On) {
                (place == Place::Raised ? raised : lowered).push_back(std::move(piece));
                hadMarks = true;
                continue;
            }
            // Letters that lie over each other are none that can be read.
            constexpr double kShared = 0.6;
            // Slanted letters may lean over each other a little, so up to 0.6 of the narrower one
            // is allowed.
            const double shared = std::min(last.box.x1, piece.box.x1) - std::max(last.box.x0, piece.box.x0);
            if (!row.empty() && shared > kShared * std::min(last.box.Width(), piece.box.Width()) &&
                shared > 0.1 * line.size)
                return {};
            // Must come before the piece is appended, or the marks would go to that instead.
            if (!addMarks()) return {};
            if (!row.empty() && (wasBeforeBlank || IsBlankBetween(last, piece, line.size, hadMarks)))
                Append(row, {.text = u" ", .look = row.back().look});
            for (FormulaPart& part : piece.row) {
                // A mark belongs to the last letter alone, which may be an operator.
                Append(row, std::move(part));
            }
            // Made after the piece has been appended, since `isInWord` asks whether the last text
            // has grown beyond one character.
            last = {.box = piece.box,
                    .sign = piece.sign,
                    .isItalic = piece.isItalic,
                    .isInWord = row.back().kind == Kind::Text && row.back().text.size() > 1};
            wasBeforeBlank = piece.isBeforeBlank;
            hadMarks = false;
        }
        if (!addMarks()) return {};
        // Brackets come first: FoldOperands looks for relations in the texts of this row alone, so
        // that one inside brackets doesn't end an operand.
        PairBrackets(row);
        FoldOperands(row);
        return row;
    }

    // Letters and signs that are still free, and what has been made of others.
    Pieces pieces_;
    std::vector<Construct> constructs_;
    std::vector<Rect> bars_, rules_;  // lines that nothing has been made of yet, and the others
    double usual_ = 0;                // the size of letters on the line itself
};

// "a+b" needs brackets before "/2", while "12" and "ab" don't.
bool NeedsBrackets(const FormulaRow& row) {
    return row.size() > 1 || (row.size() == 1 && row[0].kind == Kind::Text && row[0].text.size() > 1 &&
                              !std::ranges::all_of(row[0].text, base::IsLetterOrDigit));
}

}  // namespace

// Gives the bracket to which a part belongs, a blank for a part that doesn't tell its side, and 0
// for other signs. 0x239E lies 3 behind the first part, and kWhole[3] is ")".
char16_t WholeBracketOf(char16_t part) {
    constexpr char16_t kFirst = 0x239B, kFirstOfOld = 0xF8EB;
    constexpr std::u16string_view kWhole = u"((()))[[[]]]{{{ }}}", kWholeOfOld = u"((([[[{{{  )))]]]}}}";
    if (part >= kFirst && part < kFirst + kWhole.size()) return kWhole[part - kFirst];
    if (part >= kFirstOfOld && part < kFirstOfOld + kWholeOfOld.size()) return kWholeOfOld[part - kFirstOfOld];
    // An upright line is a part of itself, so that JoinBracketPieces can put stacked ones
    // together.
    return IsAmong(kUpright, part) ? part : u'\0';
}

std::optional<std::vector<FoundFormula>> FindFormulaTrees(const std::vector<FormulaLetter>& letters,
                                                          const std::vector<Rect>& rules) {
    constexpr size_t kMost = 2000;
    // Pieces are compared with each other in several steps, so the work grows at least with the
    // square of their number.
    if (letters.empty() || letters.size() > kMost || rules.size() > kMost) return {};
    std::optional<std::vector<FoundFormula>> found = TreeFinder(letters, rules).Find();
    if (!found) return {};
    std::vector<uint32_t> places, own;
    for (const FoundFormula& formula : *found)
        places.insert(places.end(), formula.places.begin(), formula.places.end());
    for (const FormulaLetter& letter : letters) own.push_back(letter.place);
    std::ranges::sort(places);
    std::ranges::sort(own);
    // In the sorted lists, a letter that was lost or used twice shows as a difference, and then no
    // formula is given.
    if (places != own) return {};
    return found;
}

std::u16string TextOfFormula(const FormulaRow& formula) {
    std::u16string text;
    const auto inBrackets = [](const FormulaRow& row) {
        return NeedsBrackets(row) ? u'(' + TextOfFormula(row) + u')' : TextOfFormula(row);
    };
    for (const FormulaPart& part : formula) {
        switch (part.kind) {
            case Kind::Text:
                text += part.text;
                break;
            case Kind::Fraction:
                text += inBrackets(part.rows[0]) + u'/' + inBrackets(part.rows[1]);
                break;
            case Kind::Root:
                // The cube root of x becomes "3", the root sign and "x". For a square root the
                // first row is empty.
                text += TextOfFormula(part.rows[0]) + u'\u221A' + inBrackets(part.rows[1]);
                break;
            case Kind::Brackets:
                text += part.text[0] + TextOfFormula(part.rows[0]);
                if (part.text.back() != u' ') text += part.text.back();
                break;
            case Kind::Accent:
                text += TextOfFormula(part.rows[0]) + part.text;
                break;
            default:
                // The other kinds give their sign and then their rows in order, so x with a
                // lowered 1 and a raised 2 is "x12". Just the cells of tables get blanks between
                // them.
                text += part.text;
                for (size_t i = 0; i < part.rows.size(); ++i)
                    text += (part.kind == Kind::Table && i > 0 ? u" " : u"") + TextOfFormula(part.rows[i]);
        }
    }
    return text;
}

}  // namespace tavro
