/*
 * Deletes text operations that show only invisible letters or lie wholly under pictures, along
 * with forms that show invisible text and nothing else. The page is interpreted twice: one pass
 * gathers the text runs while an observer notes invisible operations, the other collects what
 * covers what. Both searches give indices into the same parsed content. These are turned into
 * changes, rid of duplicates and applied together, so the page is written once or not at all.
 */
#include "engine/content/editing/invisible_text.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "engine/content/editing/object_edits.h"
#include "engine/content/editing/visible_content.h"
#include "engine/content/reading/text_interpreter.h"
#include "engine/document/pages/pages.h"

namespace tavro {
namespace {

// Finds the operations of the page's own content that show nothing but such text.
class InvisibleTextFinder final : public ContentObserver {
  public:
    explicit InvisibleTextFinder(const PsrContent& content) : content_(content) {}

    const std::vector<int32_t>& Found() const { return found_; }

    void Operation(const PsrOp& op, const TextGState&, const Matrix&, std::span<const TextRun> runs) override {
        using enum PsrOperator;
        // all_of holds for no runs at all, so an operation without text counts as invisible here
        // and needs the separate showsText test.
        const bool showsText = !runs.empty(), isInvisible = std::ranges::all_of(runs, &TextRun::isInvisible);
        if (depth_ == 0) {
            // The index comes from the address, so the interpreter must run over the very content
            // given to the constructor. Within a form it isn't updated and still names the
            // operation that drew the form.
            own_ = static_cast<int32_t>(&op - content_.ops.data());
            if (showsText && isInvisible) found_.push_back(own_);
            return;
        }
        hasText_ |= showsText;
        // A Do counts as a picture until a form begins.
        pictures_ += op.op == XObject;
        showsMore_ |= !isInvisible || op.op == InlineImage || op.op == Shading || (op.op >= Stroke && op.op < EndPath);
    }
    void BeginForm(const Matrix&, const std::optional<Rect>&) override {
        if (depth_++ > 0) {
            // Takes back the count for the Do of this nested form. A picture and a nested form
            // side by side give 1, 2, 1, so the outer form stays for its picture.
            --pictures_;
            return;
        }
        pictures_ = 0;
        hasText_ = showsMore_ = false;
    }
    void EndForm() override {
        if (--depth_ == 0 && hasText_ && !showsMore_ && pictures_ == 0) found_.push_back(own_);
    }

  private:
    const PsrContent& content_;
    std::vector<int32_t> found_;
    int32_t own_ = 0, depth_ = 0, pictures_ = 0;
    bool hasText_ = false, showsMore_ = false;  // of the form that the page shows
};

// Whether a picture lies over every letter.
bool IsBelowPicture(const VisibleContent& visible, const TextRun& run) {
    return std::ranges::all_of(run.glyphs, [&](const TextGlyph& glyph) {
        const Point middle = run.At((glyph.start + glyph.end) / 2, run.fontSize * run.font->em / 4);
        return visible.CoverOf(run.opIndex, middle) == VisibleContent::Cover::Image;
    });
}

std::vector<int32_t> OperationsBelowPictures(const VisibleContent& visible, const PageText& page) {
    std::map<int32_t, bool> isBelow;
    for (const TextRun& run : page.runs) {
        if (run.opIndex < 0) continue;
        bool& all = isBelow.try_emplace(run.opIndex, true).first->second;
        // One uncovered run keeps the whole operation: covered, uncovered, covered gives false,
        // and the third isn't even looked at.
        all = all && IsBelowPicture(visible, run);
    }
    std::vector<int32_t> found;
    for (const auto& [op, below] : isBelow) {
        if (below) found.push_back(op);
    }
    return found;
}

}  // namespace

bool DeleteInvisibleText(TTavroPdfDoc& doc, int32_t pageIndex) {
    PageContent page;
    if (!PageContentOf(doc, pageIndex, page)) return false;
    const std::shared_ptr<const PsrContent> content = ParseContentOps(std::move(page.content));
    InvisibleTextFinder finder(*content);
    const std::shared_ptr<const PageText> text = CollectTextRuns(page, content, doc.cache, {.observer = &finder});
    VisibleContentReader reader;
    CollectTextRuns(page, content, doc.cache, {.observer = &reader});
    std::vector<int32_t> found = OperationsBelowPictures(reader.Take(), *text);
    std::ranges::copy(finder.Found(), std::back_inserter(found));
    if (found.empty()) return false;
    std::vector<ContentChange> changes;
    for (const int32_t op : found) {
        std::ranges::move(DeleteOperations(*content, *text, {op, op}), std::back_inserter(changes));
    }
    // Several texts may have wanted the same of what is around them.
    std::ranges::stable_sort(changes, {}, &ContentChange::start);
    // An operation found by both searches gives its changes twice. Only equal neighbours are
    // dropped here, hence the sort in front.
    changes.erase(std::ranges::unique(changes).begin(), changes.end());
    if (!SortChanges(changes)) return false;
    ContentWriter(*doc.PageAt(pageIndex)).text = SerializeContentOps(*content, changes) + "\n";
    return true;
}

}  // namespace tavro
