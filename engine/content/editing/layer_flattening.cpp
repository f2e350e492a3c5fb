/*
 * Rewrites content so that what hidden layers enclose is gone and the marks of known layers become
 * plain ones. A first pass over the operations notes for each whether it is hidden and replaces
 * the marks. A second pass removes hidden paths, text, pictures and shadings, but leaves
 * operations that only set state. Both add to one list of changes, which is applied at the end;
 * without a layer mark there are none, and the second pass is spared.
 */
#include "engine/content/editing/layer_flattening.h"

#include <algorithm>
#include <iterator>
#include <memory>
#include <vector>

#include "engine/content/editing/object_edits.h"
#include "engine/content/operators/content_serializer.h"
#include "engine/content/reading/text_interpreter.h"

namespace tavro {
namespace {

using enum PsrOperator;

constexpr const char* kPlainMark = "/Span BMC";  // its end stays where it is

class Flattener {
  public:
    Flattener(const PageContent& page, const OptionalContent& layers, ObjectCache& cache)
        : page_(page), layers_(layers), cache_(cache), content_(ParseContentOps(page.content)) {}

    std::optional<std::string> Flatten(const IPtr<IPdfDict>& groups) {
        FindHidden(groups);
        if (changes_.empty()) return {};  // no layer begins here
        // Has to wait until isHidden_ is complete, as hidden text looks ahead for visible text
        // behind it.
        for (size_t i = 0; i < isHidden_.size(); ++i) Follow(i);
        return SortChanges(changes_) ? std::optional(SerializeContentOps(*content_, changes_)) : std::nullopt;
    }

  private:
    const PsrOp& At(size_t index) const { return content_->ops[index]; }
    void Replace(const PsrOp& op, std::string text) { changes_.push_back({op.start, op.end, std::move(text)}); }

    void FindHidden(const IPtr<IPdfDict>& groups) {
        std::vector<bool> marks;  // those that are open: whether they hide
        int hiding = 0;
        for (const PsrOp& op : content_->ops) {
            if (op.op == BeginMarked || op.op == BeginMarkedProperties) {
                const bool isLayer = op.op == BeginMarkedProperties && OperandText(op, 0) == "OC";
                const IPtr<IPdfObj> group = isLayer ? groups->Get(std::string(OperandText(op, 1))) : nullptr;
                // Marks that hide nothing are pushed too, so that each end finds its own
                // beginning. A plain mark within a hidden layer leaves hiding at 1 when it ends,
                // and the layer's end brings it to 0.
                marks.push_back(group && !layers_.IsVisible(page_.source, group));
                hiding += marks.back();
                // A property list may tell the text that it holds.
                if (group || (hiding > 0 && op.op == BeginMarkedProperties)) Replace(op, kPlainMark);
            } else if (op.op == EndMarked && !marks.empty()) {
                hiding -= marks.back();
                marks.pop_back();
            }
            isHidden_.push_back(hiding > 0);
        }
    }

    void Follow(size_t index) {
        const PsrOp& op = At(index);
        if (IsPartOfPath(op)) {
            if (!isInPath_) pathStart_ = index;
            isInPath_ = op.op < Stroke || op.op > EndPath;
            // The painting operator alone decides whether the path is hidden, and then all from
            // pathStart_ on goes. EndPath paints nothing, so a path that ends with it stays, as it
            // may set a clip.
            if (isHidden_[index] && op.op >= Stroke && op.op < EndPath) Delete(pathStart_, index, PageText());
        } else if (!isHidden_[index]) {
            return;
        } else if (ShowsText(op.op)) {
            // Visible text behind relies on where this one ends, so only this case needs the
            // measured runs.
            if (HasVisibleTextBehind(index)) return Delete(index, index, Text());
            Replace(op, BeforeShowing(op));
        } else if (op.op == XObject || op.op == Shading || op.op == InlineImage || op.op == MarkPoint ||
                   op.op == MarkPointProperties) {
            // Hidden operations of other kinds, such as saved states or matrices, stay, since
            // visible content behind may depend on them.
            Replace(op, {});
        }
    }

    void Delete(size_t first, size_t last, const PageText& text) {
        const DisplayList::OpRange range{static_cast<int32_t>(first), static_cast<int32_t>(last)};
        std::vector<ContentChange> changes = DeleteOperations(*content_, text, range);
        if (ShowsText(At(first).op)) changes.resize(1);  // marked content is dealt with here
        std::ranges::move(changes, std::back_inserter(changes_));
    }

    // Whether visible text goes on behind a hidden one on the same line, and begins where that ends.
    bool HasVisibleTextBehind(size_t index) const {
        // Hidden text, visible text gives true; with an operation between them that places text
        // anew, it gives false.
        while (++index < isHidden_.size() && !PlacesText(At(index).op)) {
            if (ShowsText(At(index).op) && !isHidden_[index]) return true;
        }
        return false;
    }

    const PageText& Text() {
        // Interpreting the page is put off until some hidden text needs it, and then done once.
        if (!text_) text_ = CollectTextRuns(page_, content_, cache_);
        return *text_;
    }

    const PageContent& page_;
    const OptionalContent& layers_;
    ObjectCache& cache_;
    const std::shared_ptr<const PsrContent> content_;
    std::vector<bool> isHidden_;  // by operation
    std::vector<ContentChange> changes_;
    std::shared_ptr<const PageText> text_;
    size_t pathStart_ = 0;
    bool isInPath_ = false;
};

}  // namespace

std::optional<std::string> FlattenLayers(const PageContent& page, const OptionalContent& layers, ObjectCache& cache) {
    const IPtr<IPdfDict> groups = page.source.ResolveKeyDict(page.resources, "Properties");
    // Without entries in Properties no mark can name a group, so the content isn't even parsed.
    return groups && groups->Count() ? Flattener(page, layers, cache).Flatten(groups) : std::nullopt;
}

}  // namespace tavro
