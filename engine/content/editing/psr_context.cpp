/*
 * Opens one page of a PDF, answers questions about its text and objects, and gathers edits to its
 * content until they are written into the document. LoadPage fills content_, text_, objects_ and
 * visible_, which refer to one another by operation index; flow, cells, shown texts, finder and
 * search text are derived from them on first use and dropped by the next load. Edits name places
 * in the content as it was loaded and end in AddEdit, which rebuilds the page's whole text from
 * what is pending for that page. edit_ outlives a load, and WriteBack moves its text into the
 * document. Follow links a freshly loaded context to the one that held the page before.
 */
#include "engine/content/editing/psr_context.h"

#include <algorithm>

#include "engine/api/text.h"
#include "engine/content/editing/followed_operations.h"
#include "engine/content/editing/line_shift.h"
#include "engine/content/editing/object_alone.h"
#include "engine/content/editing/object_edits.h"
#include "engine/content/editing/way_out.h"
#include "engine/content/operators/text_state.h"
#include "engine/content/reading/characters.h"
#include "engine/cos/lexer.h"
#include "engine/document/pages/pages.h"

namespace tavro {

namespace {

// Copying a page's content out of its file may put a line feed behind it.
std::string_view WithoutLastBlanks(std::string_view text) {
    while (!text.empty() && IsPdfSpace(static_cast<uint8_t>(text.back()))) text.remove_suffix(1);
    return text;
}

// Operations of one text may each want the same of what is around them.
void Append(std::vector<ContentChange>& changes, const std::vector<ContentChange>& more) {
    // Order is kept and equal changes go in once, also when the duplicates are both in `more`. The
    // search is linear, which suits the short lists of one edit.
    for (const ContentChange& change : more) {
        if (!std::ranges::count(changes, change)) changes.push_back(change);
    }
}

// Takes letters out of a string; what follows stays where it is.
StringEdit LeaveGap(const PsrContent& content, const PageText& page, const RunPart& part) {
    // The part counts in units of the run's text, while an edit counts in bytes of the string, so
    // both ends go through the glyph that holds the unit.
    const TextRun& run = page.Run(part.run);
    const auto from = static_cast<size_t>(part.from), to = static_cast<size_t>(part.to);
    const size_t start = run.glyphs[run.GlyphOfUnit(from)].byte;
    // A part that reaches the end of the text has no glyph behind it, so it takes the string up to
    // its last byte.
    const size_t end = to < run.text.size() ? run.glyphs[run.GlyphOfUnit(to)].byte : run.raw.size();
    const double unit = WayOfNumber(run, TextStateAt(content, run.opIndex));
    // The width of what goes is turned into a number between strings: if a number of 1 moves by
    // -0.01 and the letters took 5, the gap is 5 / -0.01 = -500. Where numbers move nothing, 0
    // avoids the division, and no gap is left.
    const double gap = unit == 0 ? 0 : (PlaceOfByte(run, end) - PlaceOfByte(run, start)) / unit;
    return {.run = part.run, .start = start, .end = end, .codes = {{.number = gap}}};
}

// The names of patterns that are gradients.
std::set<std::string, std::less<>> ShadingPatternsOf(const PageContent& page) {
    constexpr int32_t kShadingPattern = 2;
    std::set<std::string, std::less<>> names;
    const IPtr<IPdfDict> patterns = page.source.ResolveKeyDict(page.resources, "Pattern");
    // A page without a Pattern dictionary gives a null pointer, which ends the loop at once and
    // leaves the set empty.
    for (uint32_t i = 0; patterns && i < patterns->Count(); ++i) {
        const IPtr<IPdfDict> pattern = page.source.ResolveDict(patterns->ValueAt(i));
        if (page.source.RealKey(pattern, "PatternType", 0) == kShadingPattern) names.insert(patterns->KeyAt(i));
    }
    return names;
}

// The operator multiplies onto the matrix already in force instead of replacing it, so callers
// wrap it in q and Q or want it to act on what follows. The line feed keeps it apart from the next
// token.
std::string SetMatrix(const Matrix& m) {
    return SerializeOperation({m.a, m.b, m.c, m.d, m.e, m.f}, PsrOperator::Concat) + "\n";
}

}  // namespace

// Parsing empty content and making an empty PageText keeps both pointers non-null before the first
// load, since the other methods dereference them without a check. The context is known to the
// handle registry from here until its destructor runs.
PSRContext::PSRContext() : content_(ParseContentOps({})), text_(std::make_shared<PageText>()) {
    HandleRegistry::Register(this);
}

PSRContext::~PSRContext() {
    HandleRegistry::Unregister(this);
}

// Takes a page number from 1 and hands on an index from 0. Nothing of the context is touched until
// the content has been found, so after a false the page loaded before is still usable.
bool PSRContext::LoadPage(const TTavroPdfDoc& doc, int32_t page, TextOptions options, uint32_t displayFlags) {
    PageContent source;
    if (!PageContentOf(doc, page - 1, source)) return false;
    std::shared_ptr<const PsrContent> content = ParseContentOps(std::move(source.content));
    VisibleContentReader reader(ShadingPatternsOf(source));
    // The reader learns what is visible by watching the text being collected. Without the flag it
    // sees nothing, and visible_ then knows of no paint, which the methods that ask for one treat
    // as nothing found.
    if (displayFlags & kPsrLoadMeasureText) options.observer = &reader;
    text_ = CollectTextRuns(source, content, doc.cache, options);
    content_ = std::move(content);
    // Has to come after CollectTextRuns, which feeds the reader whose extents are used here, and
    // before Take, which empties the reader into visible_.
    objects_ = InterpretGraphicsOps(*content_, *text_, displayFlags, reader.Extents());
    visible_ = reader.Take();
    pageNumber_ = page;
    shown_ = source.geometry.VisibleBox();
    // From here on everything derived from the old content is dropped; a new cache needs its reset
    // here too, or it would speak of the page before. edit_ is left out on purpose, as pending
    // edits survive a load.
    moved_ = {};
    selection = measured_ = {};
    lines_.clear();
    dragged_ = {};
    bodies_.reset();
    hasFlow_ = isPrepared_ = false;
    cells_.reset();
    texts_.reset();
    finder_.reset();
    followed_.clear();
    knownTexts_.clear();
    return true;
}

// The flow is joined once per load. Several methods read flow_ directly afterwards, which is right
// only once this has been called since the load.
const TextFlow& PSRContext::Flow() {
    if (!hasFlow_) flow_ = JoinTextRuns(*text_, ReadableRuns(*text_));
    hasFlow_ = true;
    return flow_;
}

const std::vector<TextCell>& PSRContext::Cells() {
    if (!cells_) cells_ = TableCellsOf(*text_, Flow(), RulesOf(*content_));
    return *cells_;
}

// The start must not lie behind the end of the text, where substr throws; an end that is too large
// is cut off.
std::u16string PSRContext::TextOf(TextStretch stretch) {
    return Flow().text.substr(stretch.start, stretch.end - stretch.start);
}

// A stretch equal to the last dragged one stands for the pieces of that drag, which can leave out
// text between them. Any other is a single piece cut to the text: with 10 units, 8..20 becomes
// 8..10 and 12..20 becomes the empty 10..10.
std::vector<TextStretch> PSRContext::PiecesOf(TextStretch stretch) {
    if (!stretch.IsEmpty() && stretch == dragged_.all) return dragged_.pieces;
    const size_t end = std::min(stretch.end, Flow().text.size());
    return {{std::min(stretch.start, end), end}};
}

// Gives one entry in `lines` for each line feed in the result and one for what follows the last,
// so the two can be walked side by side. Text and places are gathered together by `add`, and
// `endLine` measures a line once its line feed is in.
std::u16string PSRContext::CopyOf(TextStretch stretch, std::vector<CopiedLine>& lines) {
    const auto runAt = [&](size_t place) -> const TextRun& { return text_->Run(flow_.places[place].run); };
    std::u16string text;
    std::vector<TextPlace> line;
    int32_t before = -1;  // the last run
    lines.clear();
    const auto endLine = [&] {
        const std::vector<RunPart> parts = tavro::RunPartsOf(line);
        line.clear();
        // A line that nothing on the page stands for borrows the box of the line before it, or an
        // empty one at the start, and leaves `before` alone, so the next real line is still
        // compared with the last real one.
        if (parts.empty()) {
            lines.push_back({lines.empty() ? Rect() : lines.back().box, true});
            return;
        }
        std::optional<Rect> box;
        // The box grows corner by corner, because the quad of slanted or turned text isn't
        // parallel to the axes.
        for (const TextQuad& quad : QuadsOf(*text_, parts)) {
            for (const Point& p : {quad.topLeft, quad.topRight, quad.bottomRight, quad.bottomLeft})
                box = box ? box->United({p.x, p.y, p.x, p.y}) : Rect{p.x, p.y, p.x, p.y};
        }
        lines.push_back({*box, before >= 0 && ShareBaseline(text_->Run(before), text_->Run(parts[0].run))});
        before = parts.back().run;
    };
    const auto add = [&](char16_t unit, const TextPlace& place) {
        text += unit;
        line.push_back(place);
        if (unit == u'\n') endLine();
    };
    size_t end = 0;
    // PiecesOf also makes sure that flow_ is filled, which `runAt` and the loop below rely on.
    // Between two pieces goes a tab when they share a baseline and a line feed otherwise, unless
    // the text already ends in a blank.
    for (const TextStretch& piece : PiecesOf(stretch)) {
        // Cells that aren't written one after the other
        if (!text.empty() && !IsBlank(text.back()))
            add(ShareBaseline(runAt(end - 1), runAt(piece.start)) ? u'\t' : u'\n', {});
        end = piece.end;
        for (size_t i = piece.start; i < end; ++i)
            add(flow_.places[i].endsColumn ? u'\t' : flow_.text[i], flow_.places[i]);
    }
    // What follows the last line feed has none of its own to close it.
    endLine();
    return text;
}

std::vector<RunPart> PSRContext::RunPartsOf(TextStretch stretch) {
    std::vector<TextPlace> places;
    for (const TextStretch& piece : PiecesOf(stretch)) {
        // flow_ can be read directly here: PiecesOf either has just asked for it or returns pieces
        // of a drag, which were cut from it.
        const auto first = flow_.places.begin();
        places.insert(places.end(), first + static_cast<ptrdiff_t>(piece.start),
                      first + static_cast<ptrdiff_t>(piece.end));
    }
    return tavro::RunPartsOf(places);
}

TextStretch PSRContext::SelectBetween(const Point* from, const Point* to) {
    if (!bodies_) bodies_.emplace(*text_, Flow());
    // LinesOf keeps its result by stretch alone, and a new drag can span the same stretch with
    // other pieces, so the kept result must go.
    measured_ = {};
    dragged_.pieces = bodies_->Between(from, to);
    // Starting from the first piece and not from an empty stretch keeps 0 out of the minimum:
    // pieces 40..50 and 10..20 give 10..50, not 0..50.
    dragged_.all = dragged_.pieces.empty() ? TextStretch() : dragged_.pieces[0];
    for (const TextStretch& piece : dragged_.pieces)
        dragged_.all = {std::min(dragged_.all.start, piece.start), std::max(dragged_.all.end, piece.end)};
    return dragged_.all;
}

TextStretch PSRContext::SelectAll() {
    measured_ = {};
    // Without this, a drag that spanned the whole text would go on lending its pieces to the same
    // stretch, and what it left out would be missing.
    dragged_ = {};
    return {0, Flow().text.size()};
}

std::u16string PSRContext::TextUnder(std::span<const Point> corners) {
    if (!bodies_) bodies_.emplace(*text_, Flow());
    std::u16string text;
    size_t end = 0;
    for (const TextStretch& piece : bodies_->Under(corners)) {
        // Pieces that don't adjoin in the flow get a blank between them: 0..3 "abc" and 5..8 "def"
        // become "abc def", while 0..3 and 3..6 run together.
        if (piece.start != end && !text.empty() && text.back() != u' ') text += u' ';
        end = piece.end;
        for (size_t i = piece.start; i < piece.end; ++i) {
            const char16_t unit = IsBlank(flow_.text[i]) ? u' ' : flow_.text[i];
            // Runs of blanks shrink to one and leading ones vanish; a blank left at the very end
            // is taken off after the loop.
            if (unit != u' ' || (!text.empty() && text.back() != u' ')) text += unit;
        }
    }
    if (!text.empty() && text.back() == u' ') text.pop_back();
    return text;
}

const std::vector<TextQuad>& PSRContext::LinesOf(TextStretch stretch) {
    if (stretch != measured_) lines_ = QuadsOf(*text_, RunPartsOf(stretch));
    measured_ = stretch;
    return lines_;
}

// Searches a prepared form of the flow, where origins_ holds for each prepared unit its index in
// the flow's text. The indices must ascend, as `from` is turned into a prepared position by binary
// search.
TextStretch PSRContext::Find(const SearchPattern& pattern, size_t from) {
    if (!isPrepared_) {
        origins_.clear();
        prepared_ = PrepareForSearch(Flow().text, &origins_);
        isPrepared_ = true;
    }
    auto at = static_cast<size_t>(std::lower_bound(origins_.begin(), origins_.end(), from) - origins_.begin());
    while (const auto found = pattern.Find(prepared_, at)) {
        // The end comes from the last matched unit, so a match must not be empty. With origins 0,
        // 1, 4 and a match of the first two units, it ends at 2 and is then widened to 4, or to
        // the first blank before that.
        TextStretch match{origins_[found->start], origins_[found->end - 1] + size_t{1}};
        // With the rest of its last character, and signs on it that the search passed over.
        const size_t next = found->end < origins_.size() ? origins_[found->end] : flow_.text.size();
        while (match.end < next && !IsBlank(flow_.text[match.end])) ++match.end;
        if (!RunPartsOf(match).empty()) return match;  // else it is a blank that nothing on the page stands for
        // Going on behind the rejected match is what lets the loop move forward and end.
        at = found->end;
    }
    return {};
}

// Walks forward from the beginning of the text, so it gives a match that Find also reaches when
// repeated from there: "aa" in "aaa" before 3 gives 0..2, not 1..3. The cost grows with the text
// in front of `before`.
TextStretch PSRContext::FindBackward(const SearchPattern& pattern, size_t before) {
    TextStretch last;
    for (TextStretch match = Find(pattern, 0); !match.IsEmpty() && match.end <= before;
         match = Find(pattern, match.end)) {
        last = match;
    }
    return last;
}

void PSRContext::RemoveCrossings(std::vector<StringEdit>& edits) {
    const auto isGone = [&](int32_t index) {
        const TextRun& run = text_->Run(index);
        // A run is gone when its edit puts no bytes in, at most numbers for spacing, and the
        // removed bytes cover its glyphs. Blanks and glyphs without text may stay: in "ab " with
        // one byte per letter, removing bytes 0..2 is enough.
        const auto edit = std::ranges::find(edits, index, &StringEdit::run);
        if (edit == edits.end() || !std::ranges::all_of(edit->codes, &std::string::empty, &CodePiece::bytes))
            return false;
        return std::ranges::all_of(run.glyphs, [&](const auto& glyph) {
            const bool goes = glyph.byte >= edit->start && glyph.byte < edit->end;
            return goes || glyph.unit >= run.text.size() || IsBlank(run.text[glyph.unit]);
        });
    };
    for (const auto& [op, crossedOut] : Texts().crossings) {
        if (!isGone(crossedOut)) continue;
        // Earlier edits of the strings that cross the word out are replaced by one that takes out
        // each whole string, so that a string isn't edited twice.
        std::erase_if(edits, [&, op = op](const StringEdit& edit) { return text_->Run(edit.run).opIndex == op; });
        for (size_t i = 0; i < text_->runs.size(); ++i) {
            const TextRun& run = text_->runs[i];
            if (run.opIndex == op) edits.push_back({static_cast<int32_t>(i), 0, run.raw.size(), {}});
        }
    }
}

bool PSRContext::Replace(TextStretch stretch, std::u16string_view newText, const TextEncoder& encode,
                         const OtherFontEncoder& encodeInOther) {
    // ReplaceText records here how the rest of the line moves. Rules and clips are then shifted by
    // it, and ShiftOf answers from it later, so it has to be emptied before each replacement.
    moved_ = {};
    auto strings = ReplaceText(*content_, *text_, Flow(), Cells(), stretch, newText, encode, encodeInOther, &moved_);
    if (!strings) return false;
    RemoveCrossings(*strings);
    std::vector<ContentChange> changes = MoveRulesOfLine(*content_, *text_, objects_, moved_);
    Append(changes, WidenClipsOfLine(*content_, *text_, objects_, moved_));
    return AddEdit(changes, *strings);
}

// Entries come first: with 3 entries and 10 operations, 2 is an entry, 5 is operation 5, and 10 or
// -1 is nothing. An operation whose index is below the number of entries can't be named this way.
std::optional<DisplayList::OpRange> PSRContext::RangeOf(int32_t object) const {
    const auto index = static_cast<size_t>(object);  // a negative one becomes a huge one
    if (index < objects_.ranges.size()) return objects_.ranges[index];
    if (index < content_->ops.size()) return DisplayList::OpRange{object, object};
    return {};
}

// The pointer leads into texts_ and is valid until the next LoadPage or Follow, which discard it.
const ShownText* PSRContext::TextOfObject(int32_t object) {
    const auto range = RangeOf(object);
    if (!range) return nullptr;
    const ShownTexts& texts = Texts();
    const auto op = static_cast<size_t>(range->first);
    const int32_t text = op < texts.textOfOp.size() ? texts.textOfOp[op] : -1;
    return text < 0 ? nullptr : &texts.texts[static_cast<size_t>(text)];
}

const ShownTexts& PSRContext::Texts() {
    if (!texts_) texts_ = FindShownTexts(*content_, *text_, Flow(), objects_, knownTexts_);
    return *texts_;
}

CopyingStrings PSRContext::StringsOfText(int32_t object) {
    const auto range = RangeOf(object);
    if (!range || !ShowsText(content_->ops[static_cast<size_t>(range->first)].op)) return {};
    const ShownText* text = TextOfObject(object);
    // Text that can't be read belongs to no shown text, so its one string is handled alone,
    // without a search for copies.
    if (!text) return {{range->first}, {}};
    CopyingStrings strings = StringsThatCopy(*text_, Flow(), text->stretch);
    const auto isOwn = [&](int32_t op) { return std::ranges::count(text->ops, op) > 0; };
    // The search for copies may give the text's own strings too. They are taken out and put in
    // front once, so none is listed twice.
    std::erase_if(strings.ops, isOwn);
    std::erase_if(strings.parts, [&](const RunPart& part) { return isOwn(text_->Run(part.run).opIndex); });
    strings.ops.insert(strings.ops.begin(), text->ops.begin(), text->ops.end());
    return strings;
}

int32_t PSRContext::ObjectAt(Point point, double reach, PsrObjectKind kind) {
    if (!finder_) finder_.emplace(*text_, objects_, Texts(), visible_);
    const int32_t object = finder_->At(point, reach, kind);
    const ShownText* text = object < 0 ? nullptr : TextOfObject(object);
    // Strings of one text are separate entries; giving the text's own entry makes a click on any
    // of them select the same object.
    return text ? text->object : object;
}

bool PSRContext::IsShading(int32_t object) const {
    const auto range = RangeOf(object);
    const VisibleContent::Paint* paint = range ? visible_.PaintOf(range->last) : nullptr;
    return paint && paint->isShading;
}

std::optional<Rect> PSRContext::SeenAreaOf(int32_t object) const {
    const auto range = RangeOf(object);
    const VisibleContent::Paint* paint = range ? visible_.PaintOf(range->last) : nullptr;
    if (!paint || paint->isHidden) return {};
    const Rect& clip = visible_.ClipBoxOf(*paint);
    return OpAt(range->last).op == PsrOperator::Shading ? clip.Intersected(shown_) : clip;  // has no end of its own
}

// One visible run is enough for a no. Runs in an invisible mode don't count, nor do those whose
// middle is covered by an image: with an advance of 40, size 12 and em 1, the point tested is (20,
// 3) in the run.
bool PSRContext::IsTextUnseen(int32_t object) {
    const ShownText* text = TextOfObject(object);
    const auto isSeen = [&](const TextRun& run) {
        if (run.isInvisible || !std::ranges::count(text->ops, run.opIndex)) return false;
        const Point middle = run.At(run.advance / 2, run.fontSize * run.font->em / 4);
        return visible_.CoverOf(run.opIndex, middle) != VisibleContent::Cover::Image;
    };
    // `text` is tested first because the lambda dereferences it.
    return text && std::ranges::none_of(text_->runs, isSeen);
}

// Call it after this page was loaded, as a load clears what it sets. `ops` gives for each
// operation of the old content its index here, or -1. An old entry whose last operation was 20 and
// is now 18 leads to the entry that ends at 18, or to -1 if none does.
void PSRContext::Follow(PSRContext& before) {
    const std::vector<int32_t> ops = FollowOperations(*before.content_, *content_);
    std::vector<int32_t> objectOfOp(content_->ops.size(), -1);
    for (size_t i = 0; i < objects_.ranges.size(); ++i) {
        objectOfOp[static_cast<size_t>(objects_.ranges[i].last)] = static_cast<int32_t>(i);
    }
    followed_.clear();
    for (const DisplayList::OpRange& range : before.objects_.ranges) {
        const int32_t op = ops[static_cast<size_t>(range.last)];
        followed_.push_back(op < 0 ? -1 : objectOfOp[static_cast<size_t>(op)]);
    }
    // New operations keep -1. The others carry the number of their old text, by which
    // FindShownTexts can hold them together.
    knownTexts_.assign(content_->ops.size(), -1);
    const std::vector<int32_t>& texts = before.Texts().textOfOp;
    for (size_t op = 0; op < std::min(ops.size(), texts.size()); ++op) {
        if (ops[op] >= 0) knownTexts_[static_cast<size_t>(ops[op])] = texts[op];
    }
    // Both may have been built without the known texts; the finder goes too, as it is made from
    // Texts().
    texts_.reset();
    finder_.reset();
}

int32_t PSRContext::FollowedObject(int32_t object) const {
    const auto index = static_cast<size_t>(object);
    return index < followed_.size() ? followed_[index] : -1;
}

// Goes back to the beginning of the text object, or of the content, and then forward to its end.
// The result ascends, which ShapedBy needs for its binary search and for taking the last letter
// from the back.
std::vector<int32_t> PSRContext::LettersWith(int32_t string) const {
    int32_t first = string;
    while (first > 0 && OpAt(first).op != PsrOperator::BeginText) --first;
    std::vector<int32_t> letters;
    for (int32_t op = first; op < std::ssize(content_->ops) && OpAt(op).op != PsrOperator::EndText; ++op) {
        const VisibleContent::Paint* paint = ShowsText(OpAt(op).op) ? visible_.PaintOf(op) : nullptr;
        if (paint && paint->clips) letters.push_back(op);
    }
    return letters;
}

std::vector<DisplayList::OpRange> PSRContext::ShapedBy(const DisplayList::OpRange& text) const {
    const std::vector<int32_t> letters = LettersWith(text.last);
    if (!std::ranges::binary_search(letters, text.last)) return {};
    // Letters clip until the graphics state that holds them is restored. With q at 11, Q at 13 and
    // Q at 15 after a text at 10, the depth runs 1, 0, -1, and `end` stops at 16, just behind the
    // Q that ends the clip.
    int32_t end = text.last + 1;
    for (int depth = 0; end < std::ssize(content_->ops) && depth >= 0; ++end) {
        depth += (OpAt(end).op == PsrOperator::Save) - (OpAt(end).op == PsrOperator::Restore);
    }
    std::vector<DisplayList::OpRange> shaped;
    for (const DisplayList::OpRange& range : objects_.ranges) {
        const VisibleContent::Paint* paint = visible_.PaintOf(range.last);
        // Text that does nothing but clip paints nothing, so it isn't counted as shaped.
        const bool isSeen = paint && !(ShowsText(OpAt(range.last).op) && paint->onlyClips);
        if (isSeen && range.first > letters.back() && range.last < end) shaped.push_back(range);
    }
    return shaped;
}

// Anything but text is deleted as one range. For text, its strings and its copies go, and what is
// painted in its shape goes as well once no other clipping letters of the same text object remain
// to show it.
bool PSRContext::DeleteObject(int32_t object, bool withOtherLetters) {
    const auto range = RangeOf(object);
    if (!range) return false;
    CopyingStrings text = StringsOfText(object);
    if (text.ops.empty()) return AddEdit(DeleteOperations(*content_, *text_, *range), {});
    const std::vector<DisplayList::OpRange> shaped = ShapedBy(*range);
    // Stays empty when nothing is shaped, so `withOtherLetters` then takes nothing more.
    std::vector<int32_t> others = shaped.empty() ? std::vector<int32_t>() : LettersWith(range->last);
    std::erase_if(others, [&](int32_t op) { return std::ranges::count(text.ops, op) > 0; });
    if (withOtherLetters) text.ops.insert(text.ops.end(), others.begin(), others.end());
    std::vector<ContentChange> changes;
    for (const int32_t op : text.ops) Append(changes, DeleteOperations(*content_, *text_, {op, op}));
    if (withOtherLetters || others.empty()) {
        for (const DisplayList::OpRange& part : shaped) Append(changes, DeleteOperations(*content_, *text_, part));
    }
    std::vector<StringEdit> strings;
    // Copies that are only part of a longer string are cut out of it, with a gap that keeps the
    // rest in place.
    for (const RunPart& part : text.parts) strings.push_back(LeaveGap(*content_, *text_, part));
    return AddEdit(changes, strings);
}

bool PSRContext::TransformObject(int32_t object, const Matrix& matrix) {
    const auto range = RangeOf(object);
    const std::vector<ContentChange> changes =
        range ? TransformOperations(*content_, *range, matrix) : std::vector<ContentChange>();
    return !changes.empty() && AddEdit(changes, {});
}

// Text is measured by its runs. For the rest, the entry's record gives a box in the object's own
// space, and the matrix in force takes it to the page.
Rect PSRContext::BoxOfObject(const DisplayList::OpRange& range) const {
    std::optional<Rect> box;
    const auto add = [&](const Rect& more) { box = box ? box->United(more) : more; };
    for (const TextRun& run : text_->runs) {
        if (run.opIndex == range.last) add(run.toPage.Apply(LineBoxOf(run)));
    }
    const auto entry = std::ranges::find(objects_.ranges, range.last, &DisplayList::OpRange::last);
    const VisibleContent::Paint* paint = visible_.PaintOf(range.last);
    if (box || !paint || entry == objects_.ranges.end()) return box.value_or(Rect());
    // Behind the clip that a path may also be
    const auto& [kind, data] = objects_.commands[static_cast<size_t>(entry - objects_.ranges.begin())];
    if (kind == kPsrShading) return visible_.ClipBoxOf(*paint);
    // An image fills the unit square of its matrix: with a scale of 200 by 100 and an offset of
    // 50, 60 the box becomes 50, 60 to 250, 160. It also serves a form without a known extent.
    Rect own{0, 0, 1, 1};
    if (const auto* path = static_cast<const PsrPathRecord*>(data); kind == kPsrPath || kind == kPsrClip) {
        own = {path->x0, path->y0, path->x1, path->y1};
    } else if (const auto* extent = static_cast<const float*>(data); kind == kPsrXObject && extent) {
        own = {extent[0], extent[1], extent[2], extent[3]};
    }
    return visible_.MatrixOf(*paint).Apply(own);
}

std::vector<int32_t> PSRContext::PaintingIn(const DisplayList::OpRange& range) const {
    std::vector<int32_t> ops;
    for (int32_t op = range.first; op <= range.last; ++op) {
        if (Paints(OpAt(op).op)) ops.push_back(op);
    }
    return ops;
}

bool PSRContext::MoveObject(int32_t object, const Matrix& way, const ContentCarrier& carry) {
    const auto range = RangeOf(object);
    const VisibleContent::Paint* paint = range ? visible_.PaintOf(range->last) : nullptr;
    // One sum tests six numbers, since an infinity or NaN among them makes the sum non-finite.
    if (!paint || !std::isfinite(way.a + way.b + way.c + way.d + way.e + way.f)) return false;
    std::vector<int32_t> ops = StringsOfText(object).ops;
    const bool isText = !ops.empty();
    // The matrix applied first stands on the left: content goes to the page, moves, and goes back.
    // With a page scale of 2, a move by 10 becomes x to 2x to 2x + 10 to x + 5, so 5 in the
    // content.
    const Matrix &toPage = visible_.MatrixOf(*paint), inContent = toPage * way * toPage.Inverted();
    const bool shapesOthers = !ShapedBy(*range).empty();
    std::vector<DisplayList::OpRange> parts{*range};
    if (shapesOthers) {
        parts = PaintedBy(object);
        ops = LettersWith(range->last);
    } else if (isText) {
        parts = TextsOnOneWay(*content_, ops);
    } else {
        ops = PaintingIn(*range);
    }
    // StringsOfText puts copies behind a text's own strings, while the code below takes the first
    // and last operation from the ends of the list.
    std::ranges::sort(ops);
    MovedObject moved{ops, BoxOfObject(*range), {}, paint->isMasked};
    for (const int32_t op : isText ? ops : std::vector<int32_t>()) {
        moved.before = moved.before.United(BoxOfObject({op, op}));
    }
    moved.after = way.Apply(moved.before);
    moved.isBounded = OpAt(ops[0]).op == PsrOperator::Shading;

    // Builds the object's content for a place outside the state that shapes it; nothing results if
    // the matrix there can't be inverted or `carry` refuses.
    const auto shownOutside = [&](const WayOut& out, std::span<const DisplayList::OpRange> ranges, int32_t outside) {
        std::optional<std::string> shown;
        if (out.matrix.IsInvertible()) shown = carry(ObjectAlone(*content_, *text_, ranges, outside));
        // Undoes the matrix in force at the new place: under a scale of 2 and with a move by 10, x
        // becomes (x + 10) / 2, which that scale turns into x + 10.
        const Matrix m = way * out.matrix.Inverted();
        if (shown) shown = out.leave + "q\n" + SetMatrix(m) + *shown + "\nQ\n" + out.enter;
        return shown;
    };
    std::vector<ContentChange> changes;
    if (shapesOthers) {
        int32_t text = ops.front();
        while (text > 0 && OpAt(text).op != PsrOperator::BeginText) --text;
        const uint32_t start = OpAt(text).start;
        // A copy, because `ops` grows in the loop while the last letter remains the limit that
        // tells shaped parts from text.
        const std::vector<int32_t> letters = ops;
        for (const DisplayList::OpRange& part : parts) {
            if (part.first > letters.back()) std::ranges::copy(PaintingIn(part), std::back_inserter(ops));
        }
        moved.ops = ops;
        const std::optional<WayOut> out = FindWayOut(*content_, moved, text);
        const auto shown = out ? shownOutside(*out, parts, out->own ? out->own->first : text) : std::nullopt;
        // If the object can't be shown outside, a matrix in front of the text object moves the
        // letters together with what is painted through them, and acts on until the state is
        // restored.
        if (!shown) return AddEdit({{start, start, SetMatrix(inContent)}}, {});
        // Here the new content replaces a whole range of operations, so nothing has to be deleted
        // one by one.
        if (out->own) return AddEdit({{OpAt(out->own->first).start, OpAt(out->own->last).end, *shown}}, {});
        changes = {{start, start, *shown}};
        for (const int32_t op : letters) Append(changes, DeleteOperations(*content_, *text_, {op, op}));
        for (const DisplayList::OpRange& part : parts) {
            if (part.first > letters.back()) Append(changes, DeleteOperations(*content_, *text_, part));
        }
        if (out->endsPage) Append(changes, SaveStateOfPage(*content_));
        return AddEdit(changes, {});
    }
    for (const DisplayList::OpRange& part : parts) {
        const std::optional<WayOut> out = FindWayOut(*content_, moved, part.first);
        const auto shown = !out       ? std::nullopt
                           : out->own ? shownOutside(*out, parts, out->own->first)
                                      : shownOutside(*out, {&part, 1}, part.last);
        // This content shows all parts at once, so it is the whole edit, and changes gathered for
        // earlier parts are left unused.
        if (shown && out->own) return AddEdit({{OpAt(out->own->first).start, OpAt(out->own->last).end, *shown}}, {});
        // The fallbacks expect different spaces: the one for text takes the move on the page, the
        // other the same move in content space.
        const std::vector<ContentChange> more = shown    ? PutInPlaceOf(*content_, *text_, part, *shown)
                                                : isText ? TransformShownText(*content_, *text_, part, way)
                                                         : TransformOperations(*content_, part, inContent);
        // One part that can't be moved stops the whole move before anything is recorded, so an
        // object isn't torn apart.
        if (more.empty()) return false;
        Append(changes, more);
        if (shown && out->endsPage) Append(changes, SaveStateOfPage(*content_));
    }
    return AddEdit(changes, {});
}

std::vector<DisplayList::OpRange> PSRContext::PaintedBy(int32_t object) {
    const auto range = RangeOf(object);
    if (!range) return {};
    const std::vector<DisplayList::OpRange> shaped = ShapedBy(*range);
    std::vector<int32_t> text = shaped.empty() ? StringsOfText(object).ops : LettersWith(range->last);
    if (text.empty()) return {*range};
    // Letters that only clip paint nothing themselves; they show through what they shape, which is
    // added below. PaintOf isn't null here, as LettersWith lists strings that have a paint.
    if (!shaped.empty()) std::erase_if(text, [&](int32_t op) { return visible_.PaintOf(op)->onlyClips; });
    std::vector<DisplayList::OpRange> parts = TextsOnOneWay(*content_, text);
    parts.insert(parts.end(), shaped.begin(), shaped.end());
    return parts;
}

std::optional<std::string> PSRContext::ContentOf(int32_t object) {
    const std::vector<DisplayList::OpRange> parts = PaintedBy(object);
    return parts.empty() ? std::nullopt : std::optional(ObjectAlone(*content_, *text_, parts));
}

// Builds the new edit beside the old one, so a refusal leaves edit_ as it was. Pending edits are
// taken over if they are for the same page and text; otherwise the new edit takes their place.
bool PSRContext::AddEdit(const std::vector<ContentChange>& changes, const std::vector<StringEdit>& strings) {
    Edit edit{pageNumber_, content_, {}, {}, {}};
    if (edit_.rebuiltPage == pageNumber_ && edit_.content->text == content_->text) {
        edit.changes = edit_.changes;
        edit.strings = edit_.strings;
    }
    edit.changes.insert(edit.changes.end(), changes.begin(), changes.end());
    edit.strings.insert(edit.strings.end(), strings.begin(), strings.end());
    // String edits are kept apart from the changes and spliced anew together each time, as several
    // may touch the strings of one operation.
    std::optional<std::vector<ContentChange>> all = SpliceStrings(*content_, *text_, edit.strings);
    if (!all) return false;
    all->insert(all->end(), edit.changes.begin(), edit.changes.end());
    if (!SortChanges(*all)) return false;
    edit.rebuiltText = SerializeContentOps(*content_, *all);
    edit_ = std::move(edit);
    return true;
}

bool PSRContext::WriteBack(TTavroPdfDoc& doc) {
    // Without an edit rebuiltPage is 0 and this asks for page -1, which must give null.
    TTavroPdfPage* page = doc.PageAt(edit_.rebuiltPage - 1);
    if (!page) return false;
    std::string& text = ContentWriter(*page).text;
    // Positions in the edit hold for the loaded text alone, so a page changed meanwhile is
    // refused. Blanks at the end are ignored on both sides, as they don't shift anything in front
    // of them.
    if (WithoutLastBlanks(text) != WithoutLastBlanks(edit_.content->text)) return false;
    text = std::move(edit_.rebuiltText);
    // Keeps the last operator apart from content that may be joined on behind it.
    if (!text.empty() && !IsPdfSpace(static_cast<uint8_t>(text.back()))) text += '\n';
    edit_ = {};
    return true;
}

}  // namespace tavro
