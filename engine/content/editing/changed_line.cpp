#include "engine/content/editing/changed_line.h"

#include <algorithm>
#include <cmath>

#include "engine/content/operators/text_state.h"
#include "engine/content/reading/characters.h"

namespace tavro {
namespace {

class LineFitter : PlacedText {
  public:
    LineFitter(const EditedText& edited, const TextChange& change)
        : PlacedText(edited.page, edited.flow), edited_(edited), change_(change) {}

    std::optional<ReplacedPart> Fit(std::vector<StringEdit>& edits) const {
        std::optional<ReplacedPart> part = PartOf(edits);
        if (part && part->isInvisible) {
            FitIntoOldPlace(*part, HasOnlyGapBehind(change_.end), edits);
        } else {
            KeepGapOfSpacing(edits);
        }
        return part;
    }

    // What a column gets more whose characters are placed one by one stands below the last one that was there, and
    // moves the next ones down. They move up where it gets less.
    std::optional<std::vector<StringEdit>> EditsForColumn() const {
        const size_t old = change_.end - change_.start, last = change_.end - 1;
        const double pitch = change_.text.size() != old ? PitchOfColumn(last) : 0;
        if (pitch == 0) return {};
        std::vector<StringEdit> edits;
        for (size_t i = 0; i < old; ++i) {
            const TextRun* const run = RunAt(change_.start + i);
            if (!run || run->text.size() != 1 || !CanChange(*run)) return {};
            edits.push_back({flow_.places[change_.start + i].run, 0, run->raw.size(), {}});
            if (i >= change_.text.size()) {  // what else its operator shows keeps its place
                const double way = WayOfNumber(*run, TextStateAt(edited_.content, run->opIndex));
                if (way == 0) return {};
                edits.back().codes.push_back({.number = run->advance / way});
                continue;
            }
            if (!EncodeWord(edited_, *run, change_.text.substr(i, 1), edits.back().codes)) return {};
        }
        const TextRun& run = *RunAt(last);
        if (!CanChange(run)) return {};
        if (old == 0) edits.push_back({flow_.places[last].run, run.raw.size(), run.raw.size(), {}});
        const TextGState state = TextStateAt(edited_.content, run.opIndex);
        const double unit = WayOfNumber(run, state), step = pitch / (run.fontSize * run.font->em);
        double width = old == 0 ? run.advance : WidthOfCodes(run, state, edits.back().codes);
        const size_t kept = std::min(old, change_.text.size());
        double depth = step * static_cast<double>(old - kept);
        for (const char16_t character : std::u16string_view(change_.text).substr(kept)) {
            std::vector<CodePiece> codes;
            if (unit == 0 || !EncodeWord(edited_, run, std::u16string_view(&character, 1), codes)) return {};
            depth -= step;
            edits.back().codes.push_back({.number = -width / unit});
            for (CodePiece& piece : codes) piece.rise = depth;
            width = WidthOfCodes(run, state, codes);
            std::ranges::move(codes, std::back_inserter(edits.back().codes));
        }
        for (size_t place = change_.end; RunAt(place) && PitchOfColumn(place) > 0; ++place) {
            const TextRun& next = *RunAt(place);
            if (!CanChange(next)) return {};
            CodePiece lower{.bytes = std::string(next.raw), .rise = depth};
            edits.push_back({flow_.places[place].run, 0, next.raw.size(), {std::move(lower)}});
        }
        return edits;
    }

  private:
    // How far a glyph reaches: from its beginning to that of the next one.
    CharExtent ExtentAt(const TextRun& line, size_t place) const {
        const TextRun& run = *RunAt(place);
        const size_t glyph = run.GlyphOfUnit(static_cast<size_t>(flow_.places[place].unit));
        const double start = PlaceAlong(line, run, run.glyphs[glyph].start);
        if (glyph + 1 < run.glyphs.size()) return {start, PlaceAlong(line, run, run.glyphs[glyph + 1].start)};
        const TextRun& last = page_.runs[static_cast<size_t>(&run - page_.runs.data()) + SilentRunsBehind(run)];
        return {start, PlaceAlong(line, last, last.advance - ExcessAtEnd(last) * last.fontSize)};
    }

    // What gives way to the new text on its line; nothing when the old one stood on several.
    std::optional<ReplacedPart> PartOf(std::span<const StringEdit> edits) const {
        const std::vector<RunPart> parts = PartsIn(change_.start, change_.end);
        const int32_t index = !parts.empty()   ? parts[0].run
                              : !edits.empty() ? edits[0].run
                                               : flow_.places[change_.start - 1].run;
        const TextRun& line = page_.Run(index);
        const auto isOnLine = [&](const TextRun* run) { return run && ShareBaseline(line, *run); };
        const TextStretch around = LineAround(change_.start);
        const bool isInsertion = change_.start == change_.end;
        ReplacedPart part{index, HUGE_VAL, -HUGE_VAL};
        part.cell = CellAround(page_, flow_, edited_.cells, PlaceOfCell());
        if (ReadsLeft(around)) part.cell.kept = KeptEdge::Right;
        part.isInvisible = line.isInvisible;
        const auto add = [&](double place) {
            part.start = std::min(part.start, place);
            part.end = std::max(part.end, place);
        };
        for (size_t place = change_.start; place < change_.end; ++place) {
            if (RunAt(place)) {
                if (!isOnLine(RunAt(place))) return {};
                add(ExtentAt(line, place).start);
                add(ExtentAt(line, place).end);
            } else if (isOnLine(RunAt(place - 1)) && isOnLine(RunAt(place + 1))) {
                const CharExtent one = ExtentAt(line, place - 1), other = ExtentAt(line, place + 1);
                add(std::min(one.end, other.end));
                add(std::max(one.start, other.start));
            }
        }
        if (isInsertion) add(PlaceAlong(line, line, PlaceOfByte(line, edits[0].start)));
        if (!edits.empty() && edits[0].run == index && edits[0].end == line.raw.size())
            part.end -= GapOfSpacing(line) * line.scale;
        part.width = part.end - part.start;
        const bool losesFirst = change_.text.empty() && !IsLetterAt(change_.start - 1);
        if (losesFirst) part.width += KerningAt(line, change_.end);
        if (isInsertion && part.cell.kept == KeptEdge::Left) part.width += KerningAt(line, change_.start);
        for (size_t place = around.start; place < around.end; ++place) {
            if (!isOnLine(RunAt(place)) || (place >= change_.start && place < change_.end)) continue;
            const CharExtent kept = ExtentAt(line, place);
            const double middle = (kept.start + kept.end) / 2;
            if (middle > part.start && middle < part.end) part.width -= kept.end - kept.start;
        }
        return part.start < HUGE_VAL ? std::optional(part) : std::nullopt;
    }

    // The letter whose cell changes: one of those that do or, where none do, of the text that gets more.
    size_t PlaceOfCell() const {
        for (size_t place = change_.start; place < change_.end; ++place) {
            if (IsLetterAt(place)) return place;
        }
        const size_t before = change_.start - 1, behind = change_.end;
        // A blank between a word and a number that reads the other way is in the cell of neither.
        const bool opensNumber = change_.start > 0 && IsLetterAt(behind) && !IsLetterAt(before) &&
                                 behind < change_.corrected.end &&
                                 flow_.places[behind].readsLeft != flow_.places[before].readsLeft;
        const bool isBehind = RunAt(behind) && (change_.start <= change_.corrected.start || !RunAt(before) ||
                                                opensNumber || OpensWord(change_));
        return isBehind || !RunAt(before) ? behind : before;
    }

    // How much further than usual two letters of a word stand from one another. What is put in between them has no part
    // in that.
    double KerningAt(const TextRun& line, size_t place) const {
        constexpr double kNarrowest = -0.3, kWidest = 0.125;  // of the size of the letters; else it is a blank
        const TextRun *before = RunAt(place - 1), *behind = RunAt(place);
        if (!before || !behind || before == behind || !ShareBaseline(*before, *behind)) return 0;
        const double kerning = ExtentAt(line, place).start - ExtentAt(line, place - 1).end;
        return kerning > kNarrowest * line.size && kerning < kWidest * line.size ? kerning : 0;
    }

    // Some producers make the gap between two words of one string by its character spacing. How wide it is along the
    // run; else 0.
    double GapOfSpacing(const TextRun& run) const {
        const auto isGap = [&](size_t place) {
            return !RunAt(place) && RunAt(place - 1) == &run && RunAt(place + 1) == &run;
        };
        size_t place = 1;
        while (place < flow_.text.size() && !isGap(place)) ++place;
        if (place >= flow_.text.size()) return 0;
        const TextGState state = TextStateAt(edited_.content, run.opIndex);
        return state.charSpacing * AlongRun(state, run.font->face->IsVertical());
    }

    // The gap that character spacing makes belongs behind the last letter of a word, and not between new ones.
    void KeepGapOfSpacing(std::vector<StringEdit>& edits) const {
        if (edits.empty() || edits[0].closesGap) return;
        const TextRun& run = page_.Run(edits[0].run);
        const double unit = WayOfNumber(run, TextStateAt(edited_.content, run.opIndex));
        const double gap = unit == 0 ? 0 : GapOfSpacing(run) / unit;
        if (gap == 0) return;
        const size_t last = change_.end - 1;
        const bool isGapBehind =
            change_.start < change_.end && RunAt(last) == &run && !RunAt(change_.end) && RunAt(change_.end + 1) == &run;
        std::vector<CodePiece> codes = SingleCodes(run, edits[0].codes);
        std::erase_if(codes, [](const CodePiece& piece) { return piece.bytes.empty() && piece.number == 0; });
        for (size_t i = 0; i < codes.size(); ++i) {
            const bool isLast = i + 1 == codes.size();
            if (!codes[i].bytes.empty() && !(isLast && isGapBehind)) codes[i].number -= gap;
        }
        if (codes.empty() && isGapBehind) codes.push_back({.number = gap});
        if (!codes.empty() && RunAt(change_.start - 1) == &run) codes.insert(codes.begin(), {.number = -gap});
        edits[0].codes = std::move(codes);
    }

    // Whether no blank parts a word from the next one, but a gap as wide.
    bool HasOnlyGapBehind(size_t end) const {
        constexpr double kWidest = 0.6;  // of the size of the letters
        const TextRun *last = RunAt(end - 1), *next = RunAt(end + 1);
        return last && next && !RunAt(end) && ShareBaseline(*last, *next) &&
               ExtentAt(*last, end + 1).start - ExtentAt(*last, end - 1).end < kWidest * last->size;
    }

    // The picture of a word does not grow with the text that lies over it, whose last letter would fill a gap behind
    // it.
    void FitIntoOldPlace(const ReplacedPart& part, bool hasOnlyGapBehind, std::vector<StringEdit>& edits) const {
        if (edits.empty() || edits[0].closesGap) return;
        const TextRun& run = page_.Run(edits[0].run);
        const TextGState state = TextStateAt(edited_.content, run.opIndex);
        const double width = WidthOfCodes(run, state, edits[0].codes), unit = WayOfNumber(run, state);
        if (width <= 0 || unit == 0) return;
        std::vector<CodePiece> codes = SingleCodes(run, edits[0].codes);
        const double room = part.width / run.scale, last = WidthOfCodes(run, state, {&codes.back(), 1});
        const double kept = hasOnlyGapBehind && width > room && room > last ? last : 0;
        const double excess = (width - room) / (width - kept);
        constexpr double kWidestGap = 0.08;  // of the size of the letters; wider ones count as blanks
        double rest = 0;
        for (CodePiece& piece : codes) {
            if (kept > 0 && &piece == &codes.back()) break;
            const double way = -excess * WidthOfCodes(run, state, {&piece, 1});
            const double taken = std::min(way, kWidestGap * run.fontSize * std::abs(state.horizScale));
            piece.number += taken / unit;
            rest += way - taken;
        }
        codes.back().number += rest / unit;
        edits[0].codes = std::move(codes);
    }

    // Letters of another font stay together.
    static std::vector<CodePiece> SingleCodes(const TextRun& run, std::span<const CodePiece> pieces) {
        std::vector<CodePiece> codes;
        for (const CodePiece& piece : pieces) {
            std::vector<TextCode> decoded;
            if (piece.fontAlias.empty()) run.font->face->Decode(piece.bytes, decoded);
            size_t byte = 0;
            for (const TextCode& code : decoded) {
                codes.push_back({.bytes = piece.bytes.substr(byte, code.byteCount), .size = piece.size});
                byte += code.byteCount;
            }
            if (decoded.empty()) {
                codes.push_back(piece);
            } else {
                codes.back().number = piece.number;
            }
        }
        return codes;
    }

    // How far the characters of such a column are apart, along the height of a run; else 0.
    double PitchOfColumn(size_t place) const {
        constexpr double kFarthest = 2.5, kAside = 0.5;
        const TextRun* const run = RunAt(place);
        const auto isCharacter = [](const TextRun& one) { return one.text.size() == 1 && IsIdeographic(one.text[0]); };
        for (const size_t beside : {place - 1, place + 1}) {
            const TextRun* const other = RunAt(beside);
            if (!run || !other || !isCharacter(*run) || !isCharacter(*other) || ShareBaseline(*run, *other)) continue;
            const Point way = run->toPage.Inverted().Apply(Point{other->X(), other->Y()});
            if (std::abs(way.x) < kAside * run->fontSize && std::abs(way.y) < kFarthest * run->fontSize)
                return std::abs(way.y);
        }
        return 0;
    }

    const EditedText& edited_;
    const TextChange& change_;
};

}  // namespace

std::optional<ReplacedPart> FitIntoLine(const EditedText& edited, const TextChange& change,
                                        std::vector<StringEdit>& edits) {
    return LineFitter(edited, change).Fit(edits);
}

std::optional<std::vector<StringEdit>> EditsForColumn(const EditedText& edited, const TextChange& change) {
    return LineFitter(edited, change).EditsForColumn();
}

}  // namespace tavro
