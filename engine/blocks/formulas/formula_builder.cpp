/*
 * Builds trees of formula parts from loose letters and ruled lines. Everything that holds
 * something else, such as bars, operators, accents, braces, brackets and names with limits, is
 * listed first and then made from the narrowest to the widest. Making one takes its pieces out of
 * the shared list and puts a single finished piece back, so that a wider one finds the narrower
 * ones as ready parts. What is left at the end is split into lines and formulas. A construct that
 * can't be explained makes the whole search give up, and letters that are lost or used twice have
 * the same effect.
 */
#include "engine/blocks/formulas/formula_builder.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

#include "engine/blocks/formulas/formula_lines.h"
#include "engine/blocks/formulas/formula_pieces.h"
#include "engine/blocks/formulas/formula_rows.h"
#include "engine/blocks/formulas/formula_signs.h"
#include "engine/blocks/sheet/sheet_places.h"

namespace tavro {
namespace {

using Kind = FormulaPart::Kind;

// Lengths are parts of the size of letters where nothing else is said.

class TreeFinder {
  public:
    // Nothing else here sets `usual_`, so it has to be declared before `pieces_`: its initialiser
    // would otherwise run after PiecesOf and put it back to 0.
    TreeFinder(const std::vector<FormulaLetter>& letters, const std::vector<Rect>& rules)
        : bars_(rules), pieces_(PiecesOf(letters, usual_)) {
        for (const Rect& rule : rules) constructs_.push_back({rule.Width(), rule});
    }

    // Can run only once for each finder, as it uses up the pieces.
    std::optional<std::vector<FoundFormula>> Find() {
        for (FormulaPiece& piece : pieces_) {
            if (!IsAmong(kOperators, piece.sign) && !IsBracket(piece.sign)) continue;
            // TakeLine takes the heights of centred pieces from their box alone and not from a
            // baseline.
            piece.isCentred = true;
            piece.axis = piece.MiddleY();
            piece.weight = kWeightOfSigns;
            if (IsHighBracket(piece)) piece.size = usual_;  // it is stretched
        }
        for (const FormulaPiece& piece : pieces_) {
            if (IsAmong(kOperators, piece.sign) || IsAmong(kFormulaAccents, piece.sign) || piece.sign == kBraceBelow)
                constructs_.push_back({piece.box.Width(), piece.box, piece.sign});
        }
        // Brackets and names are looked for while the pieces are still whole and in their first
        // order. Constructs keep copies of boxes, not pointers, because each Take moves the pieces
        // around.
        FindBrackets();
        FindNames();
        // The inner ones first.
        std::ranges::stable_sort(constructs_, {}, &Construct::width);
        for (const Construct& construct : constructs_) {
            if (!Make(construct)) return {};
        }
        std::vector<FoundFormula> formulas;
        for (FormulaPieces& line : LinesOf(std::move(pieces_))) {
            for (FormulaPieces& part : PartAtGaps(std::move(line))) {
                FoundFormula formula;
                formula.box = BoxOf(part);
                for (const FormulaPiece& piece : part)
                    formula.places.insert(formula.places.end(), piece.places.begin(), piece.places.end());
                // Box, places and line have to be read before RowOf, which takes the pieces away.
                const FormulaLine own = LineOf(part);
                formula.y = own.y;
                formula.size = own.size;
                std::optional<FormulaRow> row = RowOf(std::move(part));
                if (!row) return {};
                formula.row = std::move(*row);
                formula.isPlain = std::ranges::all_of(formula.row, IsPlain);
                formulas.push_back(std::move(formula));
            }
        }
        // By now each line has been through MakeBar and is in `rules_`. Its box went into the
        // piece made from it, so its middle should lie in one of the formulas; if it lies in none,
        // there is no result.
        for (const Rect& rule : rules_) {
            const auto owner = std::ranges::find_if(
                formulas, [&](const FoundFormula& formula) { return formula.box.Contains(MiddleOf(rule)); });
            if (owner == formulas.end()) return {};
            owner->rules.push_back(rule);
        }
        return formulas;
    }

  private:
    // How far from a sign its parts begin: limits and what a bar parts, and the letters of accents and braces.
    static constexpr double kReach = 1.3, kClose = 0.6;

    struct Construct {
        double width = 0;
        Rect box = {};                     // of its line or its sign
        char16_t sign = 0;                 // none for a line
        // An empty Rect means that nothing closes the bracket, as with the cases of a function. No
        // value at all means that this is no pair of brackets.
        std::optional<Rect> closing = {};  // of brackets
        size_t letters = 0;                // of a name with limits
    };

    // Goes down into operators, brackets and underlined parts, which stay plain as long as their
    // content is. An operator with limits isn't plain, nor is a fraction, a root or a table.
    static bool IsPlain(const FormulaPart& part) {
        if (part.kind == Kind::Operator)
            return part.rows[0].empty() && part.rows[1].empty() && std::ranges::all_of(part.rows[2], IsPlain);
        if (part.kind == Kind::LineBelow || part.kind == Kind::Brackets)
            return std::ranges::all_of(part.rows[0], IsPlain);
        if (part.kind != Kind::Marked) return part.kind == Kind::Text;
        // What is lowered below something raised can't be in a line of text.
        return (part.rows[1].empty() || part.rows[2].empty()) && std::ranges::all_of(part.rows, [](const auto& row) {
                   return std::ranges::all_of(row, [](const FormulaPart& one) { return one.kind == Kind::Text; });
               });
    }

    // ---- Signs that are drawn in several parts

    bool IsHighBracket(const FormulaPiece& piece) const {
        constexpr double kHigh = 1.4;
        return piece.box.Height() > kHigh * usual_ && IsBracket(piece.sign);
    }

    // Goes through the high brackets from left to right with a stack of those still open. What
    // finds no partner is collected in `loose` and gets a second chance below. The pointers hold
    // only because `pieces_` isn't changed here.
    void FindBrackets() {
        std::vector<const FormulaPiece*> high, open, loose;
        for (const FormulaPiece& piece : pieces_) {
            if (IsHighBracket(piece)) high.push_back(&piece);
        }
        std::ranges::sort(high, {}, [](const FormulaPiece* piece) { return piece->box.x0; });
        double end = -HUGE_VAL;
        for (const FormulaPiece& piece : pieces_) end = std::max(end, piece.box.x1);
        for (const FormulaPiece* piece : high) {
            // An upright bracket closes only its own sign, while others may close any opening one,
            // so half-open intervals are found. With a usual size of 10 and a height of 40, the
            // partner may be just under 3 points higher or lower and must differ by less than 10
            // in height.
            const auto fits = [&](const FormulaPiece* other) {
                const bool isKind = IsAmong(kUprightBrackets, piece->sign) ? other->sign == piece->sign
                                                                           : IsAmong(kOpeningBrackets, other->sign);
                return isKind && std::abs(other->MiddleY() - piece->MiddleY()) < 0.3 * usual_ &&
                       std::abs(other->box.Height() - piece->box.Height()) < 0.25 * piece->box.Height();
            };
            const auto opening =
                IsAmong(kOpeningBrackets, piece->sign) ? open.rend() : std::find_if(open.rbegin(), open.rend(), fits);
            if (opening == open.rend()) {
                (IsAmong(kClosingBrackets, piece->sign) ? loose : open).push_back(piece);
                continue;
            }
            constructs_.push_back({piece->box.x1 - (*opening)->box.x0, (*opening)->box, (*opening)->sign, piece->box});
            // Takes the partner off the stack and also all that were opened after it, which stand
            // within this pair and can no longer be closed.
            open.erase(std::next(opening).base(), open.end());
        }
        // The cases of a function have none behind them. Intervals may have the same one on both sides.
        loose.insert(loose.end(), open.begin(), open.end());
        std::ranges::sort(loose, {}, [](const FormulaPiece* piece) { return piece->box.x0; });
        for (size_t i = 0; i < loose.size(); ++i) {
            const FormulaPiece& piece = *loose[i];
            if (piece.sign == u'{') {
                // The width goes to the right end of all pieces, so the brace is made after the
                // narrower constructs behind it.
                constructs_.push_back({end - piece.box.x0, piece.box, piece.sign, Rect{}});
            } else if (i + 1 < loose.size() && std::abs(loose[i + 1]->MiddleY() - piece.MiddleY()) < 0.3 * usual_) {
                const Rect& closing = loose[++i]->box;
                constructs_.push_back({closing.x1 - piece.box.x0, piece.box, piece.sign, closing});
            }
        }
    }

    // "lim" and its like have what they are about below them.
    void FindNames() {
        for (size_t i = 0; i + 2 < pieces_.size(); ++i) {
            std::u16string name;
            // Stops at the first piece that isn't level with the first letter, so a raised mark
            // doesn't become part of the name.
            for (size_t k = i; k < i + 3 && AreLevel(pieces_[k], pieces_[i]); ++k) name += pieces_[k].sign;
            if (std::ranges::count(kNamesWithLimits, name) == 0) continue;
            const Rect box = pieces_[i].box.United(pieces_[i + 1].box).United(pieces_[i + 2].box);
            constructs_.push_back({.width = box.Width(), .box = box, .sign = name[0], .letters = name.size()});
        }
    }

    // ---- What constructs hold

    template <typename Test>
    FormulaPieces Take(Test test) {
        const auto rest =
            std::stable_partition(pieces_.begin(), pieces_.end(), [&](const FormulaPiece& p) { return !test(p); });
        FormulaPieces taken(std::make_move_iterator(rest), std::make_move_iterator(pieces_.end()));
        pieces_.erase(rest, pieces_.end());
        return taken;
    }
    // Finds a sign again by its look-up values, as its position may have changed. Without a value,
    // another construct has already taken it.
    std::optional<FormulaPiece> TakeSign(const Rect& box, char16_t sign) {
        FormulaPieces taken = Take([&](const FormulaPiece& piece) { return piece.sign == sign && piece.box == box; });
        if (taken.empty()) return {};
        return std::move(taken[0]);
    }

    // The nearest line above or below a stretch, as far as it stands there. `reach` is how far away it may begin.
    // Without `isWhole` it may go on to both sides, as the limits of a sum do.
    template <typename Test>
    FormulaPieces TakeLine(double x0, double x1, double y, bool isAbove, double reach, bool isWhole, Test mayBe) {
        const double slack = 0.05 * usual_;  // a comma behind a root isn't in it
        // A whole line asks for the middle of each piece to lie in the stretch. Otherwise it is
        // enough that the boxes overlap, so a limit may be wider than its sign.
        const auto isThere = [&](const FormulaPiece& piece) {
            const bool isBeside = isWhole ? piece.MiddleX() > x0 - slack && piece.MiddleX() < x1 + slack
                                          : Overlap(piece.box.x0, piece.box.x1, x0, x1);
            return isBeside && (isAbove ? piece.MiddleY() < y : piece.MiddleY() > y) && mayBe(piece) &&
                   !IsBehindBar(piece, y);
        };
        const FormulaPiece* nearest = nullptr;
        const auto gapTo = [&](const FormulaPiece& piece) { return isAbove ? y - piece.box.y1 : piece.box.y0 - y; };
        for (const FormulaPiece& piece : pieces_) {
            if (isThere(piece) && (!nearest || gapTo(piece) < gapTo(*nearest))) nearest = &piece;
        }
        // The reach grows with the letters found: at a usual size of 10, letters of size 7 may
        // begin 1.3 * 7 = 9.1 points away. Pieces of size 0, as made operators are, count as size
        // 5, or they could hardly be reached.
        if (!nearest || gapTo(*nearest) > reach * std::max(nearest->size, usual_ / 2)) return {};
        // Size, heights and sides are copied now, since the first Take below makes `nearest` point
        // to something else.
        const double size = nearest->size;
        // Raised marks may just not reach down to where small letters end.
        const auto heightsOf = [](const FormulaPiece& piece) {
            constexpr double kDescent = 0.05;
            const Span heights{piece.box.y0, piece.box.y1};
            if (piece.sign == 0 || piece.isCentred) return heights;
            return heights.United({piece.y - kLineAscent * piece.size, piece.y + kDescent * piece.size});
        };
        Span heights = heightsOf(*nearest), sides{nearest->box.x0, nearest->box.x1};
        FormulaPieces line;
        // Without `isWhole` the line may grow sideways past the stretch, but only over gaps of
        // less than 0.7 of the larger size: 4.9 points for letters of size 7.
        const auto belongs = [&](const FormulaPiece& piece) {
            const double hair = 0.02 * usual_, gap = 0.7 * std::max(size, piece.size);
            const bool isNext = isWhole ? isThere(piece)
                                        : mayBe(piece) && (isAbove ? piece.MiddleY() < y : piece.MiddleY() > y) &&
                                              Overlap(piece.box.x0, piece.box.x1, sides.left - gap, sides.right + gap);
            const auto [top, bottom] = heightsOf(piece);
            return isNext && Overlap(top, bottom, heights.left - hair, heights.right + hair);
        };
        // Each piece taken can widen the heights and sides and so bring others within reach. The
        // result is therefore in the order of finding and not from left to right.
        for (bool grows = true; grows;) {
            FormulaPieces more = Take(belongs);
            grows = !more.empty();
            for (FormulaPiece& piece : more) {
                heights = heights.United(heightsOf(piece));
                sides = sides.United({piece.box.x0, piece.box.x1});
                line.push_back(std::move(piece));
            }
        }
        return line;
    }

    // Whether the bar of a fraction that is still to be made parts a piece from a height: nothing reaches over it.
    bool IsBehindBar(const FormulaPiece& piece, double y) const {
        const double hair = 0.05 * usual_;
        return std::ranges::any_of(bars_, [&](const Rect& bar) {
            const double own = MiddleOf(bar).y;
            return bar.x0 < piece.MiddleX() && bar.x1 > piece.MiddleX() &&
                   Overlap(own, own, std::min(y, piece.MiddleY()) + hair, std::max(y, piece.MiddleY()) - hair);
        });
    }

    // The order of the questions matters: names and brackets carry a sign as well, and braces have
    // to be told apart before the accents and operators.
    bool Make(const Construct& construct) {
        if (construct.letters > 0) return MakeLimits(construct);
        if (construct.closing) return MakeBrackets(construct);
        if (construct.sign == 0) return MakeBar(construct.box);
        if (construct.sign == kBraceAbove || construct.sign == kBraceBelow) return MakeBrace(construct);
        return IsAmong(kFormulaAccents, construct.sign) ? MakeAccent(construct) : MakeOperator(construct);
    }

    // Puts what has been made among the others. `sign` is the one that says what it is. False where a row can't be
    // explained.
    bool Add(Kind kind, std::vector<FormulaPieces> parts, const Rect& box, double axis,
             const std::optional<FormulaPiece>& sign = {}) {
        FormulaPiece made{.box = box,
                          .axis = axis,
                          .isCentred = true,
                          .weight = kind == Kind::Operator ? kWeightOfSigns : kWeightOfCentred};
        FormulaPart part{.kind = kind};
        if (sign) {
            part.text = sign->row[0].text;
            part.look = sign->row[0].look;
            made.places = sign->places;
        }
        for (FormulaPieces& pieces : parts) {
            for (const FormulaPiece& piece : pieces) {
                made.places.insert(made.places.end(), piece.places.begin(), piece.places.end());
                made.box = made.box.United(piece.box);
                made.size = std::max(made.size, piece.size);
            }
            std::optional<FormulaRow> row = RowOf(std::move(pieces));
            if (!row) return false;
            part.rows.push_back(std::move(*row));
        }
        // Heights grow downwards, so the baseline lies below the axis. AddOnLine replaces this
        // with the real line of the letters.
        made.y = axis + kFormulaAxis * made.size;
        made.row.push_back(std::move(part));
        pieces_.push_back(std::move(made));
        return true;
    }
    // Adds a part that has its letters on the line around it, as a root does: it stays on that.
    bool AddOnLine(Kind kind, std::vector<FormulaPieces> parts, const Rect& box,
                   const std::optional<FormulaPiece>& sign = {}) {
        // The line has to be read before the parts are moved away. The first part of a root is its
        // degree, which is raised, so its second part gives the line.
        const FormulaLine line = LineOf(parts[kind == Kind::Root ? 1 : 0]);
        if (!Add(kind, std::move(parts), box, line.y, sign)) return false;
        FormulaPiece& made = pieces_.back();
        made.y = line.y;
        made.size = line.size;
        made.axis = line.y - kFormulaAxis * line.size;
        made.weight = kWeightOfParts;
        return true;
    }

    // Makes a root, a fraction, or a line above or below something. The bar leaves `bars_` at
    // once, so it no longer parts pieces in IsBehindBar.
    bool MakeBar(const Rect& bar) {
        const double y = MiddleOf(bar).y;
        rules_.push_back(bar);
        std::erase(bars_, bar);
        const auto root = std::ranges::find_if(pieces_, [&](const FormulaPiece& piece) {
            return piece.sign == kRoot && std::abs(piece.box.x1 - bar.x0) < 0.2 * usual_ &&
                   std::abs(piece.box.y0 - y) < 0.2 * usual_;
        });
        if (root != pieces_.end()) return MakeRoot(root->box, bar);
        const auto any = [](const FormulaPiece&) { return true; };
        FormulaPieces above = TakeLine(bar.x0, bar.x1, y, true, kReach, true, any);
        FormulaPieces below = TakeLine(bar.x0, bar.x1, y, false, kReach, true, any);
        if (above.empty() && below.empty()) return false;
        double widest = 0;
        for (FormulaPieces* part : {&above, &below}) {
            if (part->empty()) continue;
            // The part isn't moved, as it is still needed below.
            if (PartAtGaps(*part).size() > 1) return false;  // as the numbers of a table around one of its lines
            const Rect box = BoxOf(*part);
            widest = std::max(widest, box.Width());
            // The sums of both ends are compared, so the middles may differ by half the usual
            // size. At size 10, content from 20 to 60 fits a bar from 15 to 75, but not one from
            // 15 to 77.
            if (std::abs(box.x0 + box.x1 - bar.x0 - bar.x1) > usual_) return false;  // both are centred
        }
        // At size 10, a bar over content 40 points wide may be at most 52 wide.
        if (bar.Width() - widest > 1.2 * usual_) return false;
        if (!above.empty() && !below.empty()) return Add(Kind::Fraction, {std::move(above), std::move(below)}, bar, y);
        return above.empty() ? AddOnLine(Kind::LineAbove, {std::move(below)}, bar)
                             : AddOnLine(Kind::LineBelow, {std::move(above)}, bar);
    }

    // `sign` has to be a copy: the caller passes the box of a piece in `pieces_`, which TakeSign
    // then moves away.
    bool MakeRoot(const Rect sign, const Rect& bar) {
        std::optional<FormulaPiece> root = TakeSign(sign, kRoot);
        const double middle = MiddleOf(sign).y, slack = 0.15 * usual_;
        // The test of the height keeps out what stands below the foot of the sign, such as the
        // lower part of a fraction around the root.
        FormulaPieces inside = TakeLine(bar.x0, bar.x1, MiddleOf(bar).y, false, 1, true,
                                        [&](const FormulaPiece& piece) { return piece.MiddleY() < sign.y1 + slack; });
        if (inside.empty()) return false;
        const double size = SizeOf(inside);
        // The degree is what is clearly smaller than the content and stands over the left, upper
        // part of the sign. It may be empty, and the root then has an empty first row.
        FormulaPieces degree = Take([&](const FormulaPiece& piece) {
            return piece.size < kSizeOfMarks * size && piece.MiddleX() > sign.x0 - size / 2 &&
                   piece.MiddleX() < sign.x1 && piece.MiddleY() < middle + slack &&
                   piece.MiddleY() > sign.y0 - size / 2;
        });
        root->row[0].text.clear();
        return AddOnLine(Kind::Root, {std::move(degree), std::move(inside)}, sign.United(bar), root);
    }

    // The limits above or below a sign, which may have several lines.
    template <typename Test>
    std::optional<FormulaPieces> TakeLimits(const Rect& sign, bool isAbove, Test isLimit) {
        const double slack = 0.2 * usual_;
        FormulaPieces limit =
            TakeLine(sign.x0, sign.x1, isAbove ? sign.y0 + slack : sign.y1 - slack, isAbove, kReach, false, isLimit);
        if (limit.empty()) return limit;
        std::vector<FormulaPieces> lines;
        while (!limit.empty()) {
            const Rect box = BoxOf(limit);
            lines.push_back(std::move(limit));
            limit = TakeLine(box.x0, box.x1, isAbove ? box.y0 : box.y1, isAbove, kClose, true, isLimit);
        }
        if (lines.size() == 1) return std::move(lines[0]);
        // Lines above were found from the sign upwards, but a table needs them from top to bottom.
        if (isAbove) std::ranges::reverse(lines);
        return TableOf(std::move(lines), sign.y1);
    }

    bool MakeOperator(const Construct& construct) {
        std::optional<FormulaPiece> sign = TakeSign(construct.box, construct.sign);
        if (!sign) return true;  // within another one
        const Rect& box = sign->box;
        const auto isLimit = [&](const FormulaPiece& piece) { return piece.size < kSizeOfMarks * usual_; };
        std::optional<FormulaPieces> below = TakeLimits(box, false, isLimit), above = TakeLimits(box, true, isLimit);
        // The third row is empty, but it has to be there, as IsPlain reads `rows[2]` of each
        // operator.
        if (!below || !above ||
            !Add(Kind::Operator, {std::move(*below), std::move(*above), {}}, box, sign->MiddleY(), sign))
            return false;
        pieces_.back().size = 0;  // it says nothing of the line's letters
        return true;
    }

    // Unlike operators, names look for limits only below them. Without any, the letters stay
    // ordinary pieces.
    bool MakeLimits(const Construct& construct) {
        const Rect& box = construct.box;
        const auto isOfName = [&](const FormulaPiece& piece) {
            return piece.sign != 0 && box.Contains({piece.MiddleX(), piece.MiddleY()});
        };
        const auto first = std::ranges::find_if(pieces_, isOfName);
        if (first == pieces_.end()) return true;
        // Limits are measured against the name and not the usual size, since the name may itself
        // be in small letters. The size is copied before TakeLimits moves the pieces.
        const double size = first->size;
        std::optional<FormulaPieces> below =
            TakeLimits(box, false, [&](const FormulaPiece& piece) { return piece.size < kSizeOfMarks * size; });
        if (!below) return false;
        if (below->empty()) return true;
        return AddOnLine(Kind::Limits, {Take(isOfName), std::move(*below), {}}, box);
    }

    bool MakeAccent(const Construct& construct) {
        std::optional<FormulaPiece> sign = TakeSign(construct.box, construct.sign);
        if (!sign) return true;
        const Rect& box = sign->box;
        const double middle = sign->MiddleX();
        FormulaPieces below = TakeLine(box.x0, box.x1, box.y1 - 0.1 * usual_, false, kClose, true,
                                       [&](const FormulaPiece& piece) { return piece.box.y0 > box.y0 - 0.1 * usual_; });
        // The stretch shrinks to the middle of the accent, and only pieces that span this middle
        // may join, so neighbours of the wide letter stay outside.
        if (below.empty()) {
            // One that is wider than the accent
            below =
                TakeLine(middle, middle, box.y1 - 0.1 * usual_, false, kClose, false, [&](const FormulaPiece& piece) {
                    return piece.box.x0 < middle && piece.box.x1 > middle && piece.box.y0 > box.y0 - 0.1 * usual_;
                });
        }
        if (below.empty()) {
            // An accent with nothing below it goes back among the pieces as an ordinary sign, so
            // its letter isn't lost.
            pieces_.push_back(std::move(*sign));
            return true;
        }
        return AddOnLine(Kind::Accent, {std::move(below)}, box, sign);
    }

    bool MakeBrace(const Construct& construct) {
        const std::optional<FormulaPiece> sign = TakeSign(construct.box, construct.sign);
        if (!sign) return true;
        const Rect& box = sign->box;
        const bool isAbove = construct.sign == kBraceAbove;
        const auto any = [](const FormulaPiece&) { return true; };
        const double slack = 0.1 * usual_;
        // What the brace spans lies on the side away from its label, and has to be there. The
        // label is optional, has to be smaller than the content and may be wider than the brace.
        FormulaPieces inside =
            TakeLine(box.x0, box.x1, isAbove ? box.y1 - slack : box.y0 + slack, !isAbove, kClose, true, any);
        if (inside.empty()) return false;
        const double size = LineOf(inside).size;
        FormulaPieces label =
            TakeLine(box.x0, box.x1, isAbove ? box.y0 + slack : box.y1 - slack, isAbove, kClose, false,
                     [&](const FormulaPiece& piece) { return piece.size < kSizeOfMarks * size; });
        return AddOnLine(Kind::Brace, {std::move(inside), std::move(label)}, box, sign);
    }

    bool MakeBrackets(const Construct& construct) {
        const Rect &opening = construct.box, &closing = *construct.closing;
        const bool isClosed = !closing.IsEmpty();
        std::optional<FormulaPiece> signs = TakeSign(opening, construct.sign);
        if (!signs) return false;
        if (isClosed) {
            const FormulaPieces last =
                Take([&](const FormulaPiece& piece) { return piece.sign != 0 && piece.box == closing; });
            if (last.empty()) return false;
            // Both signs end up in one text, such as "()". A missing closing one becomes a space,
            // so the text keeps a place for each side.
            signs->row[0].text += last[0].row[0].text;
            signs->places.insert(signs->places.end(), last[0].places.begin(), last[0].places.end());
        } else {
            signs->row[0].text += u' ';
        }
        const double end = isClosed ? closing.x0 : HUGE_VAL, slack = 0.3 * usual_;
        FormulaPieces inside = Take([&](const FormulaPiece& piece) {
            return piece.MiddleX() > opening.x0 && piece.MiddleX() < end && piece.MiddleY() > opening.y0 - slack &&
                   piece.MiddleY() < opening.y1 + slack;
        });
        if (inside.empty()) return false;
        const Rect box = isClosed ? opening.United(closing) : opening;
        std::vector<FormulaPieces> lines = LinesOf(std::move(inside));
        // A single line with letters keeps its own baseline. A table, or content of size 0 such as
        // a lone operator, has none to offer and is centred on the brackets.
        if (lines.size() == 1 && SizeOf(lines[0]) > 0) return AddOnLine(Kind::Brackets, std::move(lines), box, signs);
        if (lines.size() > 1) {
            std::optional<FormulaPieces> table = TableOf(std::move(lines), signs->MiddleY());
            if (!table) return false;
            lines = {std::move(*table)};
        }
        return Add(Kind::Brackets, std::move(lines), box, signs->MiddleY(), signs);
    }

    // A table of these lines, whose columns are parted by gaps through all of them.
    std::optional<FormulaPieces> TableOf(std::vector<FormulaPieces> lines, double axis) {
        constexpr double kLeastGap = 0.5;
        std::vector<std::pair<double, double>> extents;
        double size = 0;
        for (const FormulaPieces& line : lines) {
            size = std::max(size, SizeOf(line));
            for (const FormulaPiece& piece : line) extents.emplace_back(piece.box.x0, piece.box.x1);
        }
        std::ranges::sort(extents);
        std::vector<double> ends;  // of columns
        double reach = extents[0].second;
        // Sorted by their left ends, extents of 0 to 12, 2 to 9 and 20 to 30 reach 12 before the
        // gap of 8. At size 10 that is more than 5, so a column ends at 16, the middle of the gap.
        for (const auto& [from, to] : extents) {
            if (from - reach > kLeastGap * size) ends.push_back((from + reach) / 2);
            reach = std::max(reach, to);
        }
        // The last column has no end, so the search below finds a column for each piece.
        ends.push_back(HUGE_VAL);
        std::vector<FormulaPieces> cells;
        for (FormulaPieces& line : lines) {
            const size_t first = cells.size();
            cells.resize(first + ends.size());
            for (FormulaPiece& piece : line) {
                const auto column = std::ranges::upper_bound(ends, piece.MiddleX()) - ends.begin();
                cells[first + static_cast<size_t>(column)].push_back(std::move(piece));
            }
        }
        Rect box{HUGE_VAL, HUGE_VAL, -HUGE_VAL, -HUGE_VAL};
        for (const FormulaPieces& cell : cells) {
            if (!cell.empty()) box = box.United(BoxOf(cell));
        }
        double starts = 0, middles = 0;  // how far they are off among the cells of a column
        // Compares each cell with the one above it. Cells from 0 to 10 and 3 to 7 differ by 3 at
        // their starts and 0 in their middles, so they are centred; with 0 to 10 and 0 to 4 it is
        // 0 and 3, so they are not. Equal sums count as centred.
        for (size_t i = ends.size(); i < cells.size(); ++i) {
            if (cells[i].empty() || cells[i - ends.size()].empty()) continue;
            const Rect own = BoxOf(cells[i]), above = BoxOf(cells[i - ends.size()]);
            starts += std::abs(own.x0 - above.x0);
            middles += std::abs(own.x0 + own.x1 - above.x0 - above.x1) / 2;
        }
        if (!Add(Kind::Table, std::move(cells), box, axis)) return {};
        // Add puts the table among the pieces, but here it is to be content of another construct,
        // so it is taken off again at once.
        FormulaPieces table{std::move(pieces_.back())};
        pieces_.pop_back();
        table[0].row[0].columns = static_cast<int32_t>(ends.size());
        table[0].row[0].areCellsCentred = middles <= starts;
        return table;
    }

    double usual_ = 0;                // the size of letters on the line itself
    std::vector<Rect> bars_, rules_;  // lines that nothing has been made of yet, and the others
    FormulaPieces pieces_;
    std::vector<Construct> constructs_;
};

}  // namespace

std::optional<std::vector<FoundFormula>> FindFormulaTrees(const std::vector<FormulaLetter>& letters,
                                                          const std::vector<Rect>& rules) {
    // Pieces are compared with each other many times, so long input is turned down before any
    // work. So are inputs with more lines than letters.
    if (letters.empty() || letters.size() > kMostCompared || rules.size() > letters.size()) return {};
    std::optional<std::vector<FoundFormula>> found = TreeFinder(letters, rules).Find();
    if (!found) return {};
    std::vector<uint32_t> places, own;
    for (const FoundFormula& formula : *found)
        places.insert(places.end(), formula.places.begin(), formula.places.end());
    for (const FormulaLetter& letter : letters) own.push_back(letter.place);
    std::ranges::sort(places);
    std::ranges::sort(own);
    // Each letter has to turn up exactly once: with places 4, 5 and 6 given, trees that hold only
    // 4 and 6 are dropped, as are those with one of them twice.
    if (places != own) return {};
    return found;
}

}  // namespace tavro
