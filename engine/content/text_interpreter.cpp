/*
 * Turns a page's operators into text runs with their letters, offsets and place on the page.
 * CollectTextRuns walks the page's content and then the extra forms; a string goes from Execute
 * through Show, ShowString and ShowCodes to Store, which copies the run into the result. Each form
 * gets a TextInterpreter of its own with a copy of the state, while all of them share one
 * TextSession. Operators must run in order, since each string is placed by the state that earlier
 * ones have left.
 */
#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "engine/content/cached_values.h"
#include "engine/content/form_walk.h"
#include "engine/content/page_text.h"

namespace tavro {

namespace {

constexpr size_t kMaxSavedStates = 2000;
constexpr double kWordGap = 0.125;  // parts of the font size

// What q saves, Q brings back and a form inherits. The text and line matrices are not in here:
// they belong to the interpreter, so q and Q leave them as they are.
struct TextState {
    Matrix ctm;
    double charSpacing = 0, wordSpacing = 0, horizontalScale = 1, leading = 0, size = 0, rise = 0;
    const PageFont* font = nullptr;
};

// Shared by the page and the forms in it. The buffers codes, text and offsets are overwritten
// again and again, so whatever must last has to be copied, as Store does.
struct TextSession {
    PageText& result;
    ObjectCache& cache;
    FormWalk walk{};
    int32_t showCount = 0;
    std::vector<TextCode> codes{};
    std::u16string text{};
    std::vector<float> offsets{};
};

// Walks one content stream, the page's or a form's, with all of the graphics state that text depends on.
class TextInterpreter {
  public:
    TextInterpreter(TextSession& session, const ObjectSource& source, const IPtr<IPdfDict>& resources,
                    const TextState& state)
        : session_(session), source_(source), resources_(resources), state_(state) {}

    void RunPage(const PsrContent& content) {
        for (const PsrOp& op : content.ops) {
            if (!session_.walk.Step()) return;
            // Only the page's own loop sets this. An interpreter made for a form keeps -1, so its
            // runs name no page operator.
            opIndex_ = static_cast<int32_t>(&op - content.ops.data());
            Execute(op);
        }
    }

    void ShowForm(const IPtr<IPdfStreamObj>& object) {
        const FormWalk::Inside inside(session_.walk, object.get());
        if (!inside) return;
        const FormContent form = LoadForm(session_.cache, source_, object, resources_);
        // The result shares ownership of the content, since the bytes of its runs are taken from
        // the operands in there.
        session_.result.contents.push_back(form.content);
        TextState state = state_;
        // The form's matrix applies first, then the one in force at the Do. Only the copy changes,
        // so the caller goes on with its own state.
        state.ctm = form.matrix * state.ctm;
        TextInterpreter interpreter(session_, source_, form.resources, state);
        for (const PsrOp& op : form.content->ops) {
            if (!session_.walk.Step()) return;
            interpreter.Execute(op);
        }
    }

  private:
    static Matrix MatrixOf(const PsrOp& op) {
        return {OperandNumberOr(op, 0, 0), OperandNumberOr(op, 1, 0), OperandNumberOr(op, 2, 0),
                OperandNumberOr(op, 3, 0), OperandNumberOr(op, 4, 0), OperandNumberOr(op, 5, 0)};
    }

    void Execute(const PsrOp& op) {
        const double value = OperandNumberOr(op, 0, 0);
        switch (op.op) {
            case PsrOperator::Save:
                if (saved_.size() < kMaxSavedStates) saved_.push_back(state_);
                break;
            case PsrOperator::Restore:
                if (saved_.empty()) break;
                state_ = saved_.back();
                saved_.pop_back();
                break;
            case PsrOperator::Concat:
                state_.ctm = MatrixOf(op) * state_.ctm;
                break;
            case PsrOperator::XObject:
                ShowXObject(OperandText(op, 0));
                break;
            case PsrOperator::ExtGState:
                SetFontOfState(OperandText(op, 0));
                break;
            case PsrOperator::BeginText:
                textMatrix_ = lineMatrix_ = Matrix();
                break;
            case PsrOperator::CharSpacing:
                state_.charSpacing = value;
                break;
            case PsrOperator::WordSpacing:
                state_.wordSpacing = value;
                break;
            case PsrOperator::HorizontalScaling:
                state_.horizontalScale = value / 100;
                break;
            case PsrOperator::Leading:
                state_.leading = value;
                break;
            case PsrOperator::TextRise:
                state_.rise = value;
                break;
            case PsrOperator::Font:
                SetFont(OperandText(op, 0));
                state_.size = OperandNumberOr(op, 1, 0);
                break;
            case PsrOperator::MoveText:
                MoveBy(value, OperandNumberOr(op, 1, 0));
                break;
            case PsrOperator::MoveTextSetLeading:
                // With operands 0 and -14 the leading becomes 14, and a later T* goes down by the
                // same distance.
                state_.leading = -OperandNumberOr(op, 1, 0);
                MoveBy(value, OperandNumberOr(op, 1, 0));
                break;
            case PsrOperator::TextMatrix:
                textMatrix_ = lineMatrix_ = MatrixOf(op);
                break;
            case PsrOperator::NextLine:
                MoveBy(0, -state_.leading);
                break;
            case PsrOperator::ShowText:
                Show(op, 0);
                break;
            case PsrOperator::ShowTextArray:
                Show(op, 0);
                break;
            case PsrOperator::NextLineShow:
                MoveBy(0, -state_.leading);
                Show(op, 0);
                break;
            case PsrOperator::NextLineShowSpaced:
                state_.wordSpacing = value;
                state_.charSpacing = OperandNumberOr(op, 1, 0);
                MoveBy(0, -state_.leading);
                Show(op, 2);
                break;
            default:
                break;
        }
    }

    // A new line starts from the line matrix, so the width of what was shown on the last line does
    // not shift it. Advance moves the text matrix alone for that reason.
    void MoveBy(double x, double y) { textMatrix_ = lineMatrix_ = Matrix::Translate(x, y) * lineMatrix_; }
    void Advance(double x, double y) { textMatrix_ = Matrix::Translate(x, y) * textMatrix_; }

    IPtr<IPdfObj> Find(const char* category, std::string_view name) const {
        return FindResource(source_, resources_, category, name);
    }

    const PageFont* Keep(std::shared_ptr<const PageFont> font) {
        // The result owns the font, so the plain pointers in states and runs stay valid: when the
        // vector grows, only the shared pointers move.
        session_.result.fonts.push_back(std::move(font));
        return session_.result.fonts.back().get();
    }

    void SetFont(std::string_view name) {
        // The map belongs to one interpreter, since the same name may mean another font in a
        // form's own resources.
        const auto [place, isNew] = fonts_.try_emplace(name);
        if (isNew) place->second = Keep(LoadedFont(session_.cache, source_, Find("Font", name)));
        state_.font = place->second;
    }

    void SetFontOfState(std::string_view name) {
        const auto [place, isNew] = stateFonts_.try_emplace(name);
        if (isNew) place->second = source_.ResolveKeyArray(AsDict(Find("ExtGState", name)), "Font");
        const IPtr<IPdfArray>& entry = place->second;
        // An entry without both a font and a size leaves the current font in force.
        if (!entry || entry->Size() < 2) return;
        state_.font = Keep(LoadedFont(session_.cache, source_, source_.Resolve(entry->Get(0))));
        state_.size = GetRealOr(source_.Resolve(entry->Get(1)), 0);
    }

    void ShowXObject(std::string_view name) {
        const IPtr<IPdfStreamObj> object = AsStream(Find("XObject", name));
        if (object && source_.NameKey(object, "Subtype") != "Image") ShowForm(object);
    }

    void Show(const PsrOp& op, size_t operand) {
        ++session_.showCount;
        if (operand >= op.operands.size()) return;
        const PsrOperand& shown = op.operands[operand];
        // A string before the first Tf needs a font too: LetterGap and ShowString use state_.font
        // without a check.
        if (!state_.font) SetFont({});
        letterGap_ = LetterGap(shown);
        // Must come after LetterGap, which compares with the spacing at the show operator before
        // this one.
        lastSpacing_ = state_.charSpacing;
        if (shown.kind == PsrOperandKind::String) return ShowString(shown.Text(), 0);
        int32_t stringIndex = 0;
        for (const PsrOperand& item : shown.Items()) {
            if (item.kind == PsrOperandKind::String) {
                ShowString(item.Text(), stringIndex++);
            } else {
                // The number is in thousandths of the font size and moves back: at size 10, 250
                // gives -2.5, and -250 opens a gap of 2.5.
                const double shift = -item.Number() / 1000 * state_.size;
                if (IsVertical()) {
                    Advance(0, shift);
                } else {
                    Advance(shift * state_.horizontalScale, 0);
                }
            }
        }
    }

    void ShowString(std::string_view bytes, int32_t stringIndex) {
        if (bytes.empty()) return;
        session_.codes.clear();
        state_.font->Decode(bytes, session_.codes);
        const std::span<const TextCode> codes = session_.codes;

        // Codes that stand apart are words of their own, as where a form has a box for each letter.
        const bool isApart = Spacing() - letterGap_ > kWordGap * std::abs(state_.size);
        const size_t step = isApart ? 1 : codes.size();
        size_t start = 0;
        for (size_t i = 0; i < codes.size(); i += step) {
            size_t end = start;
            for (const TextCode& code : codes.subspan(i, step)) end += code.byteCount;
            // A run of the whole string takes all of its bytes, whatever the codes add up to. A
            // single code must not reach past the end of the string.
            end = step == 1 ? std::min(end, bytes.size()) : bytes.size();
            ShowCodes(codes.subspan(i, step), bytes.substr(start, end - start), stringIndex, start);
            start = end;
        }
    }

    bool IsVertical() const { return state_.font->IsVertical(); }
    // Behind each letter, in the direction of writing.
    double Spacing() const { return (IsVertical() ? -1 : 1) * (state_.size < 0 ? -1 : 1) * state_.charSpacing; }

    // How far apart the letters of text stand that is spaced out to look wide. It is no gap between words. Where only
    // some letters stand apart the producer wrote the spaces between words that way, and the answer is 0.
    double LetterGap(const PsrOperand& shown) {
        constexpr double kWidest = 0.45;
        constexpr int kFewestByPosition = 3;
        const double size = std::abs(state_.size), spacing = Spacing();
        const std::span items = shown.kind == PsrOperandKind::String ? std::span(&shown, 1) : shown.Items();
        const auto isLong = [](const PsrOperand& item) { return item.Text().size() > 2; };
        // Without a wide letter spacing, letters can stand apart only by the numbers between very
        // short strings. One string of more than two bytes rules that out.
        if (spacing <= kWordGap * size && std::any_of(items.begin(), items.end(), isLong)) return 0;

        // The smallest gap is taken for the one between letters, as those between words are wider.
        // At size 10 without letter spacing, four single letters with -300, -800 and -300 between
        // them have gaps of 3, 8 and 3. The answer is 3, and the 8 still leaves enough room for a
        // space. If the value stays at its start, no gap was narrow enough and the answer is 0.
        double smallest = kWidest * size, shift = 0;
        int gaps = 0;
        bool isFirst = true;
        for (const PsrOperand& item : items) {
            if (item.kind != PsrOperandKind::String) {
                shift += (IsVertical() ? 1 : -1) * item.Number() / 1000 * size;
                continue;
            }
            session_.codes.clear();
            state_.font->Decode(item.Text(), session_.codes);
            // The shift is kept over an empty string, so that the numbers on both sides of it add
            // up.
            if (session_.codes.empty()) continue;
            if (!isFirst) smallest = std::min(smallest, spacing + shift);
            if (session_.codes.size() > 1) smallest = std::min(smallest, spacing);
            gaps += static_cast<int>(session_.codes.size()) - (isFirst ? 1 : 0);
            isFirst = false;
            shift = 0;
        }
        // One or two gaps count only if the letter spacing is the same as at the last show
        // operator.
        const bool isSpacedOut = gaps >= kFewestByPosition || (gaps > 0 && state_.charSpacing == lastSpacing_);
        return isSpacedOut && smallest < kWidest * size ? std::max(smallest, 0.0) : 0;
    }

    void ShowCodes(std::span<const TextCode> codes, std::string_view bytes, int32_t stringIndex, size_t rawStart) {
        const bool vertical = IsVertical();
        // Negative sizes and scales turn the run's own space, so that lengths in it grow the way the text is written.
        const double up = state_.size < 0 ? -1 : 1;
        // With size -10 and a normal scale both are -1, which turns the run by half a circle. If
        // the scale is negative too, forward is 1 and only the height is mirrored.
        const double forward = state_.horizontalScale < 0 ? -up : up;

        TextRun run;
        run.toPage = Matrix{forward, 0, 0, up, 0, state_.rise} * textMatrix_ * state_.ctm;
        // A quarter turn lets the run's x axis point down, so that vertical text can be measured
        // like a horizontal line.
        if (vertical) run.toPage = Matrix{0, -1, 1, 0, 0, 0} * run.toPage;
        run.fontSize = std::abs(state_.size);
        run.font = state_.font;
        run.raw = bytes;
        run.OpSeq = session_.showCount;
        run.opIndex = opIndex_;
        run.stringIndex = stringIndex;
        run.rawStart = static_cast<int32_t>(rawStart);

        double next = 0, end = 0;  // of the glyph and of its own width, signed, in text space
        session_.text.clear();
        session_.offsets.clear();
        for (const TextCode& code : codes) {
            const double start = next;
            const double spacing = state_.charSpacing + (code.isSpace ? state_.wordSpacing : 0);
            if (vertical) {
                end = start + code.verticalAdvance * state_.size;
                next = end + spacing;
            } else {
                // Two letters of width 0.5 at size 10 with a spacing of 1 start at 0 and 6; end is
                // then 11, and the next string begins at 12.
                end = start + code.width * state_.size * state_.horizontalScale;
                next = end + spacing * state_.horizontalScale;
            }
            AddText(code.text, start, next);
        }
        const double sign = vertical ? -up : forward;
        // The spacing behind the last letter is left out, but the letter gap is put in. The next
        // run of spaced-out text then begins right at the end of this one, and no space is seen
        // between them.
        run.advance = end * sign + letterGap_ * std::abs(vertical ? 1 : state_.horizontalScale);
        // One more offset than there are letters: the last one tells where the last letter ends.
        session_.offsets.push_back(static_cast<float>(end));
        for (float& offset : session_.offsets) offset *= static_cast<float>(sign);
        Store(run);
        if (vertical) {
            Advance(0, next);
        } else {
            Advance(next, 0);
        }
    }

    // The letters of a ligature share its width.
    void AddText(std::u16string_view text, double start, double end) {
        // Three letters from 0 to 9 start at 0, 3 and 6. A zero unit takes its share of the width
        // but is dropped from the text; CodesOf must skip it likewise, or its units would no
        // longer match the offsets.
        const double step = text.size() > 1 ? (end - start) / static_cast<double>(text.size()) : 0;
        for (size_t i = 0; i < text.size(); ++i) {
            if (text[i] == 0) continue;
            session_.text += text[i];
            session_.offsets.push_back(static_cast<float>(start + step * static_cast<double>(i)));
            session_.result.hasRightToLeft |= IsRightToLeft(text[i]);
        }
    }

    void Store(TextRun& run) {
        const auto keep = [&](const auto& values) {
            using Value = typename std::remove_cvref_t<decltype(values)>::value_type;
            auto* kept = static_cast<Value*>(
                session_.result.memory.allocate(std::max<size_t>(values.size(), 1) * sizeof(Value), alignof(Value)));
            std::copy(values.begin(), values.end(), kept);
            return kept;
        };
        run.text = {keep(session_.text), session_.text.size()};
        run.offsets = keep(session_.offsets);
        const Point end = run.End();
        // One infinite or undefined coordinate makes the whole sum so, and the run is left out.
        // ShowCodes still moves the text matrix on.
        if (std::isfinite(run.X() + run.Y() + end.x + end.y)) session_.result.runs.push_back(run);
    }

    TextSession& session_;
    const ObjectSource source_;
    const IPtr<IPdfDict> resources_;
    TextState state_;
    std::vector<TextState> saved_;
    Matrix textMatrix_, lineMatrix_;
    double letterGap_ = 0;    // of the operator that shows text
    double lastSpacing_ = 0;  // of the one before
    int32_t opIndex_ = -1;    // within the page's own content
    // The keys are views into the operands, so the content must outlive the interpreter.
    std::unordered_map<std::string_view, const PageFont*> fonts_;
    std::unordered_map<std::string_view, IPtr<IPdfArray>> stateFonts_;
};

// How many strings the content shows.
size_t CountStrings(const PsrContent& content) {
    size_t count = 0;
    for (const PsrOp& op : content.ops) {
        if (op.op < PsrOperator::ShowText || op.op > PsrOperator::NextLineShowSpaced || op.operands.empty()) continue;
        const auto items = op.operands[0].Items();
        // Strings and numbers usually take turns in an array, so five items count as three
        // strings. The count only reserves room, and a wrong one loses no text.
        count += items.empty() ? 1 : (items.size() + 1) / 2;
    }
    return count;
}

}  // namespace

std::vector<CodePlace> CodesOf(const TextRun& run) {
    std::vector<TextCode> codes;
    run.font->Decode(run.raw, codes);
    std::vector<CodePlace> places;
    // There is one place more than there are codes, for the end of the run. A ligature of two
    // letters and then a single letter, one byte each, give the bytes 0, 1, 2 and the units 0, 2,
    // 3.
    CodePlace next{0, 0};
    for (const TextCode& code : codes) {
        places.push_back(next);
        next.byte = std::min(next.byte + code.byteCount, run.raw.size());
        next.unit +=
            static_cast<size_t>(std::count_if(code.text.begin(), code.text.end(), [](char16_t c) { return c; }));
    }
    places.push_back(next);
    return places;
}

// The extra forms come after the page, so their runs follow the page's and continue its count of
// show operators. Each starts from a fresh state with its own matrix, and nothing that the page
// left in force reaches it.
std::shared_ptr<const PageText> CollectTextRuns(const PageContent& page, std::shared_ptr<const PsrContent> ops,
                                                std::span<const ExtraForm> above, ObjectCache& cache) {
    auto result = std::make_shared<PageText>();
    result->visibleBox = page.geometry.VisibleBox();
    result->runs.reserve(CountStrings(*ops));
    TextSession session{*result, cache};
    TextInterpreter(session, page.source, page.resources, TextState()).RunPage(*ops);
    for (const ExtraForm& extra : above) {
        TextState state;
        state.ctm = extra.toUser;
        TextInterpreter(session, extra.source, page.resources, state).ShowForm(extra.form);
    }
    result->contents.push_back(std::move(ops));
    return result;
}

}  // namespace tavro
