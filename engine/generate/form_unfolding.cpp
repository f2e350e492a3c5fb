#include "engine/generate/form_unfolding.h"

#include <algorithm>
#include <optional>
#include <unordered_set>
#include <vector>

#include "engine/content/operators/cached_values.h"
#include "engine/content/operators/content_serializer.h"
#include "engine/content/reading/text_interpreter.h"
#include "engine/document/pages/pages.h"
#include "engine/generate/carried_content.h"

namespace tavro {
namespace {

using enum PsrOperator;

// Finds the operation of the page that shows the topmost text at a point.
class TextAtPoint final : public ContentObserver {
  public:
    TextAtPoint(const PsrContent& page, Point point) : page_(page), point_(point) {}

    void Operation(const PsrOp& op, const TextGState&, const Matrix&, std::span<const TextRun> runs) override {
        if (depth_ == 0) current_ = static_cast<size_t>(&op - page_.ops.data());
        if (!std::ranges::any_of(runs, [&](const TextRun& run) { return Covers(run); })) return;
        found = current_;
        isInForm = depth_ > 0;
    }
    void BeginForm(const Matrix&, const std::optional<Rect>&) override { ++depth_; }
    void EndForm() override { --depth_; }

    std::optional<size_t> found;
    bool isInForm = false;

  private:
    bool Covers(const TextRun& run) const {
        if (run.isHidden || !run.toPage.IsInvertible()) return false;
        const Point own = run.toPage.Inverted().Apply(point_);
        return own.x >= 0 && own.x <= run.advance && own.y >= run.font->descent * run.fontSize &&
               own.y <= run.font->ascent * run.fontSize;
    }

    const PsrContent& page_;
    const Point point_;
    size_t current_ = 0;
    int depth_ = 0;
};

constexpr const char* kDefaultSpaces[] = {"DefaultGray", "DefaultRGB", "DefaultCMYK"};

class FormUnfolding {
  public:
    FormUnfolding(TTavroPdfDoc& doc, TTavroPdfPage& page, const PageContent& source, const PsrContent& content,
                  size_t index)
        : doc_(doc), page_(page), source_(source.source), pageResources_(source.resources) {
        const IPtr<IPdfDict> forms = source_.ResolveKeyDict(pageResources_, "XObject");
        const std::string name(OperandText(content.ops[index], 0));
        form_ = forms ? AsStream(source_.Resolve(forms->Get(name))) : IPtr<IPdfStreamObj>();
        resources_ = form_ ? source_.ResolveKeyDict(form_, "Resources") : IPtr<IPdfDict>();
        for (size_t i = 0; i < index; ++i) Follow(content.ops[i]);
        if (form_) toPage_ = ReadMatrix(source_, form_) * TextStateAt(content, static_cast<int32_t>(index)).ctm;
    }

    // The form's content as it goes into the page.
    std::optional<std::string> Text() {
        if (!form_ || isInText_ || !LooksTheSame()) return {};
        const std::shared_ptr<const PsrContent> own = StreamContent(doc_.cache, source_, form_);
        std::optional<std::vector<ContentChange>> changes =
            CarryContent(doc_, page_, *own, {source_, resources_, toPage_});
        const std::optional<std::string> end = EndOf(*own);
        if (!changes || !end || !SortChanges(*changes)) return {};
        const Matrix m = ReadMatrix(source_, form_);
        std::string text = "q\n" + SerializeOperation({m.a, m.b, m.c, m.d, m.e, m.f}, Concat) + "\n";
        if (const std::optional<Rect> box = ReadBBox(source_, form_)) {
            text += SerializeOperation({box->x0, box->y0, box->Width(), box->Height()}, Rectangle) + "\nW\nn\n";
        }
        return text + SerializeContentOps(*own, *changes) + "\n" + *end + "Q";
    }

  private:
    void Follow(const PsrOp& op) {
        if (op.op == BeginText || op.op == EndText) isInText_ = op.op == BeginText;
        if (op.op == Save) saved_.push_back(states_.size());
        if (op.op == Restore && !saved_.empty()) {
            states_.resize(saved_.back());
            saved_.pop_back();
        }
        if (op.op == ExtGState) states_.emplace_back(OperandText(op, 0));
    }

    // Whether a graphics state parameter dictionary lets something shine through.
    bool Blends(const IPtr<IPdfDict>& state, bool alsoEvenly) const {
        const std::string mode = source_.NameKey(state, "BM");
        if (source_.ResolveKeyArray(state, "BM") || (!mode.empty() && mode != "Normal" && mode != "Compatible")) {
            return true;
        }
        return alsoEvenly && (source_.RealKey(state, "ca", 1) < 1 || source_.RealKey(state, "CA", 1) < 1 ||
                              source_.ResolveKeyDict(state, "SMask"));
    }

    // Whether the colours of devices mean the same on the page as in the form.
    bool SharesDevices() const {
        const IPtr<IPdfDict> outer = source_.ResolveKeyDict(pageResources_, "ColorSpace"),
                             inner = source_.ResolveKeyDict(resources_, "ColorSpace");
        return !resources_ || std::ranges::all_of(kDefaultSpaces, [&](const char* name) {
            const IPtr<IPdfObj> one = outer ? outer->Get(name) : IPtr<IPdfObj>(),
                                other = inner ? inner->Get(name) : IPtr<IPdfObj>();
            return one == other || (one && other && RefObjNum(one) && RefObjNum(one) == RefObjNum(other));
        });
    }

    // Whether a form shows itself. It ends there, which would be one level further down.
    bool ShowsItself() const {
        std::vector<IPtr<IPdfDict>> left{resources_};
        std::unordered_set<const IPdfObj*> seen;
        while (!left.empty()) {
            const IPtr<IPdfDict> objects = source_.ResolveKeyDict(left.back(), "XObject");
            left.pop_back();
            for (uint32_t i = 0; objects && i < objects->Count(); ++i) {
                const IPtr<IPdfStreamObj> shown = AsStream(source_.Resolve(objects->ValueAt(i)));
                if (!shown || !seen.insert(shown.get()).second) continue;
                if (shown.get() == form_.get()) return true;
                left.push_back(source_.ResolveKeyDict(shown, "Resources"));
            }
        }
        return false;
    }

    // A group is painted as one thing. That is the same as painting its parts, unless it is seen through, or they knock
    // each other out or blend with one another but not with what is below.
    bool LooksTheSame() const {
        if (form_->Get("OC") || form_->Get("StructParents") || form_->Get("StructParent")) return false;
        if (!SharesDevices() || ShowsItself()) return false;
        const IPtr<IPdfDict> group = source_.ResolveKeyDict(form_, "Group");
        if (!group) return true;
        if (GetBoolOr(source_.ResolveKey(group, "K"), false)) return false;
        const IPtr<IPdfDict> outer = source_.ResolveKeyDict(pageResources_, "ExtGState"),
                             inner = source_.ResolveKeyDict(resources_, "ExtGState");
        for (const std::string& name : states_) {
            if (outer && Blends(source_.ResolveDict(outer->Get(name)), true)) return false;
        }
        for (uint32_t i = 0; inner && i < inner->Count(); ++i) {
            if (Blends(source_.ResolveDict(inner->ValueAt(i)), false)) return false;
        }
        return true;
    }

    // Closes what the content leaves open; nothing when it restores a state from outside itself.
    static std::optional<std::string> EndOf(const PsrContent& content) {
        int depth = 0, marked = 0;
        bool isInText = false;
        for (const PsrOp& op : content.ops) {
            depth += (op.op == Save) - (op.op == Restore);
            marked += (op.op == BeginMarked || op.op == BeginMarkedProperties) - (op.op == EndMarked);
            if (op.op == BeginText || op.op == EndText) isInText = op.op == BeginText;
            if (depth < 0 || marked < 0) return {};
        }
        std::string end = isInText ? "ET\n" : "";
        for (; marked > 0; --marked) end += "EMC\n";
        for (; depth > 0; --depth) end += "Q\n";
        return end;
    }

    TTavroPdfDoc& doc_;
    TTavroPdfPage& page_;
    const ObjectSource source_;
    const IPtr<IPdfDict> pageResources_;
    IPtr<IPdfStreamObj> form_;
    IPtr<IPdfDict> resources_;
    Matrix toPage_;
    std::vector<std::string> states_;  // the graphics states in force
    std::vector<size_t> saved_;        // how many there were
    bool isInText_ = false;
};

}  // namespace

bool UnfoldFormAt(TTavroPdfDoc& doc, TTavroPdfPage& page, const OptionalContent& layers, Point point) {
    constexpr int kMostWithinEachOther = 8;
    bool isUnfolded = false;
    for (int i = 0; i < kMostWithinEachOther; ++i) {
        std::string& text = ContentWriter(page).text;
        PageContent source;
        if (!PageContentOf(doc, page.Index(), source)) return false;
        const std::shared_ptr<const PsrContent> content = ParseContentOps(text);
        TextAtPoint at(*content, point);
        CollectTextRuns(source, content, doc.cache, {.layers = &layers, .observer = &at});
        if (!at.found || !at.isInForm) return isUnfolded && at.found;
        const PsrOp& shown = content->ops[*at.found];
        const std::optional<std::string> own = FormUnfolding(doc, page, source, *content, *at.found).Text();
        if (!own) return false;
        text.replace(shown.start, shown.end - shown.start, *own);
        isUnfolded = true;
    }
    return false;
}

}  // namespace tavro
