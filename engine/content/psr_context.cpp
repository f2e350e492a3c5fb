/*
 * Keeps one page parsed for searching, pointing and editing. A load replaces content, runs and
 * display list together; the flow of the text and its form for searches are made from them at
 * first use and dropped by the next load. Changes leave the loaded content as it is: they gather
 * in an edit, which a load doesn't clear, until WriteBack applies them to the text they were
 * counted in and puts the result into the document.
 */
#include "engine/content/psr_context.h"

#include <algorithm>
#include <limits>

#include "engine/content/object_edits.h"
#include "engine/content/text_replacement.h"
#include "engine/cos/lexer.h"
#include "engine/document/pages.h"

namespace tavro {

namespace {

// Copying a page's content out of its file may put a line feed behind it.
std::string_view WithoutLastBlanks(std::string_view text) {
    while (!text.empty() && IsPdfSpace(static_cast<uint8_t>(text.back()))) text.remove_suffix(1);
    return text;
}

}  // namespace

PSRContext::PSRContext() : content_(ParseContentOps({})), text_(std::make_shared<PageText>()) {
    HandleRegistry::Register(this);
}

PSRContext::~PSRContext() {
    HandleRegistry::Unregister(this);
}

bool PSRContext::LoadPage(const TTavroPdfDoc& doc, int32_t page, std::span<const ExtraForm> above,
                          uint32_t displayFlags) {
    PageContent source;
    // Nothing of the context has changed yet, so a failed load leaves the earlier page in use.
    if (!PageContentOf(doc, page - 1, source)) return false;
    std::shared_ptr<const PsrContent> content = ParseContentOps(std::move(source.content));
    text_ = CollectTextRuns(source, content, above, doc.cache);
    content_ = std::move(content);
    objects_ = DisplayList(*content_, *text_, displayFlags);
    pageNumber_ = page;
    selection = measured_ = {};
    // An empty stretch now equals `measured_`, and LinesOf would hand out the old page's lines for
    // it.
    lines_.clear();
    hasFlow_ = isPrepared_ = false;
    return true;
}

const TextFlow& PSRContext::Flow() {
    if (!hasFlow_) flow_ = FlowText(*text_, ReadableRuns(*text_));
    hasFlow_ = true;
    return flow_;
}

size_t PSRContext::TextLength() {
    return Flow().text.size();
}

std::u16string PSRContext::TextOf(TextStretch stretch) {
    return Flow().text.substr(stretch.start, stretch.end - stretch.start);
}

std::vector<RunPart> PSRContext::PartsOf(TextStretch stretch) {
    // TextLength makes the flow, which the next line reads directly. In a text of 40 units a
    // stretch from 5 to 90 becomes 5 to 40, and one from 50 on becomes empty.
    const size_t end = std::min(stretch.end, TextLength()), start = std::min(stretch.start, end);
    return tavro::PartsOf(std::span(flow_.places).subspan(start, end - start));
}

const std::vector<TextQuad>& PSRContext::LinesOf(TextStretch stretch) {
    if (stretch != measured_) lines_ = QuadsOf(*text_, PartsOf(stretch));
    measured_ = stretch;
    return lines_;
}

TextStretch PSRContext::Find(const SearchPattern& pattern, size_t from) {
    if (!isPrepared_) {
        origins_.clear();
        prepared_ = PrepareForSearch(Flow().text, &origins_);
        isPrepared_ = true;
    }
    // `from` counts in the flow's text, the pattern in the prepared one. With origins 0, 1, 4, 5 a
    // `from` of 2 starts at prepared unit 2, whose origin is 4.
    auto at = static_cast<size_t>(std::lower_bound(origins_.begin(), origins_.end(), from) - origins_.begin());
    while (const auto found = pattern.Find(prepared_, at)) {
        // The end is taken from the last unit found, since the next one may stand further on: with
        // those origins, units 0 and 1 give a match from 0 to 2, not to 4.
        const TextStretch match{origins_[found->start], origins_[found->end - 1] + size_t{1}};
        if (!PartsOf(match).empty()) return match;  // else it is a blank that nothing on the page stands for
        at = found->end;
    }
    return {};
}

TextStretch PSRContext::FindBackward(const SearchPattern& pattern, size_t before) {
    TextStretch last;
    // Goes through the matches from the start, each search beginning where the last match ended.
    // The first one that reaches beyond `before` ends the walk.
    for (TextStretch match = Find(pattern, 0); !match.IsEmpty() && match.end <= before;
         match = Find(pattern, match.end)) {
        last = match;
    }
    return last;
}

size_t PSRContext::PositionAt(Point point) {
    // Another line costs more than another place on the same one.
    constexpr double kAcross = 8;
    const TextFlow& flow = Flow();
    double nearest = std::numeric_limits<double>::max();
    int32_t nearestRun = -1;
    double along = 0;
    Matrix toRun;
    for (size_t i = 0; i < flow.places.size(); ++i) {
        const int32_t index = flow.places[i].run;
        // Each run is measured where its places begin; a negative run is text that no run on the
        // page stands for.
        if (index < 0 || (i > 0 && flow.places[i - 1].run == index)) continue;
        const TextRun& run = text_->runs[static_cast<size_t>(index)];
        toRun = run.toPage.Inverted();
        const Point p = toRun.Apply(point);
        const double outsideX = std::max({0.0, -p.x, p.x - run.advance});
        const double outsideY =
            std::max({0.0, run.font->Descent() * run.fontSize - p.y, p.y - run.font->Ascent() * run.fontSize});
        // The point was measured in the run's own space, which makes turned text as easy as level
        // text. The lengths of the matrix's axes bring both distances back to page units.
        const double distance = std::hypot(outsideX * std::hypot(run.toPage.a, run.toPage.b),
                                           kAcross * outsideY * std::hypot(run.toPage.c, run.toPage.d));
        if (distance >= nearest) continue;
        nearest = distance;
        nearestRun = index;
        along = p.x;
    }
    // Between the letters of that run: in front of one whose middle lies behind the point.
    size_t position = 0;
    for (size_t i = 0; i < flow.places.size(); ++i) {
        const TextPlace& place = flow.places[i];
        if (place.run != nearestRun || place.run < 0) continue;
        const float* offsets = text_->runs[static_cast<size_t>(place.run)].offsets + place.unit;
        const bool isPast = along > (offsets[0] + offsets[1]) / 2;
        const bool readsLeft = IsRightToLeft(flow.text[i]);
        // Left-to-right text stops at the first letter whose middle is not passed, right-to-left
        // text at the first one that is. For a letter from 0 to 10, a point at 4 gives the place
        // in front of it, one at 6 goes on to the next.
        if (isPast == readsLeft) return i;
        position = i + 1;
    }
    return position;
}

bool PSRContext::ReplaceSelection(std::u16string_view newText) {
    if (selection.IsEmpty()) return false;
    const std::u16string oldText = TextOf(selection);
    auto changes = ReplaceText(*content_, *text_, oldText,
                               std::span(flow_.places).subspan(selection.start, oldText.size()), newText);
    return changes && AddChanges(std::move(*changes));
}

std::optional<DisplayList::OpRange> PSRContext::RangeOf(int32_t object) const {
    if (object < 0 || static_cast<size_t>(object) >= std::max(objects_.Ranges().size(), content_->ops.size()))
        return {};
    const auto index = static_cast<size_t>(object);
    if (index < objects_.Ranges().size()) return objects_.Ranges()[index];
    return DisplayList::OpRange{object, object};
}

bool PSRContext::DeleteObject(int32_t object) {
    const auto range = RangeOf(object);
    return range && AddChanges(DeleteOperations(*content_, *text_, *range));
}

bool PSRContext::TransformObject(int32_t object, const Matrix& matrix) {
    const auto range = RangeOf(object);
    if (!range) return false;
    std::vector<ContentChange> changes = TransformOperations(*content_, *range, matrix);
    return !changes.empty() && AddChanges(std::move(changes));
}

bool PSRContext::AddChanges(std::vector<ContentChange> changes) {
    // Changes hold places in the content text, so earlier ones are kept only for the same page
    // with the same text. Otherwise the new edit takes the place of a waiting one: write that back
    // first.
    const bool goesOn = edit_.page == pageNumber_ && edit_.content->text == content_->text;
    Edit edit{pageNumber_, content_, goesOn ? edit_.changes : std::vector<ContentChange>()};
    edit.changes.insert(edit.changes.end(), changes.begin(), changes.end());
    // Sorting works on a copy, so that refused changes leave the waiting edit whole.
    if (!SortChanges(edit.changes)) return false;
    edit_ = std::move(edit);
    return true;
}

bool PSRContext::WriteBack(TTavroPdfDoc& doc) {
    TTavroPdfPage* page = doc.PageAt(edit_.page - 1);
    if (!page) return false;
    std::string& text = ContentWriter(*page).text;
    const std::string& loaded = edit_.content->text;
    // The page may have got other content since it was loaded, and the places of the changes would
    // not fit it.
    if (WithoutLastBlanks(text) != WithoutLastBlanks(loaded)) return false;

    text = ApplyChanges(loaded, edit_.changes);
    if (!text.empty() && !IsPdfSpace(static_cast<uint8_t>(text.back()))) text += '\n';
    // `content_` still holds the text from before. Load the page again before changing it further,
    // or the comparison above will refuse the next edit.
    edit_ = {};
    return true;
}

}  // namespace tavro
