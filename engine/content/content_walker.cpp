/*
 * Plays the content of a page back to a host as a series of calls. WalkContent parses the content
 * and collects its text runs, then ContentWalker goes through the operators: Walk hands each to
 * Tell, which calls the host or passes on to TellFont, TellText or TellForm, and the last calls
 * Walk again for the form's content. Show operators are paired with the collected runs by their
 * count, which goes on through forms, so both passes must meet them in the same order. WalkImages
 * stands apart and tells the images among the page's resources.
 */
#include "engine/content/content_walker.h"

#include <map>

#include "engine/content/cached_values.h"
#include "engine/content/font_text_metrics.h"
#include "engine/content/form_walk.h"
#include "engine/content/page_text.h"
#include "engine/image/image_decoder.h"

namespace tavro {

namespace {

class ContentWalker {
  public:
    ContentWalker(const PageContent& page, const PageText& text, ObjectCache& cache, const PageContentHost& host,
                  void* user)
        : source_(page.source), text_(text), cache_(cache), host_(host), user_(user) {}

    // Each call has a matrix and a stack of its own, so a form can't restore what the stream
    // around it saved. When Step refuses, the rest of this stream is left out.
    void Walk(const PsrContent& content, const IPtr<IPdfDict>& resources, const Matrix& matrix) {
        Stream stream{resources, matrix, {}};
        for (const PsrOp& op : content.ops) {
            if (!walk_.Step()) return;
            Tell(stream, op);
        }
    }

  private:
    struct Stream {
        IPtr<IPdfDict> resources;
        Matrix matrix;
        std::vector<Matrix> saved;
    };

    // Calls a function of the host, where it has one.
    template <class Function, class... Arguments>
    void Call(Function function, Arguments... arguments) {
        if (function) function(user_, arguments...);
    }

    void Tell(Stream& stream, const PsrOp& op) {
        double n[6];
        // Missing operands count as 0. Points are sent in page space, while line widths, spacings
        // and font sizes go out as written.
        for (int i = 0; i < 6; ++i) n[i] = OperandNumberOr(op, i, 0);
        const Matrix& matrix = stream.matrix;
        const Point p = matrix.Apply(Point{n[0], n[1]}), q = matrix.Apply(Point{n[2], n[3]});
        const Point r = matrix.Apply(Point{n[4], n[5]});
        switch (op.op) {
            case PsrOperator::Save:
                stream.saved.push_back(matrix);
                return Call(host_.save);
            case PsrOperator::Restore:
                if (!stream.saved.empty()) {
                    stream.matrix = stream.saved.back();
                    stream.saved.pop_back();
                }
                return Call(host_.restore);
            case PsrOperator::Concat:
                // The new matrix applies first: with a scale of 2 in force and a shift by 10
                // added, x = 1 becomes (1 + 10) * 2 = 22. The host gets the operands alone, not
                // the product.
                stream.matrix = Matrix{n[0], n[1], n[2], n[3], n[4], n[5]} * matrix;
                return Call(host_.concat, 0, n);
            case PsrOperator::MoveTo:
                return Call(host_.moveTo, 0, p.x, p.y);
            case PsrOperator::LineTo:
                return Call(host_.lineTo, 0, p.x, p.y);
            case PsrOperator::CurveTo:
                return Call(host_.curveTo, 0, p.x, p.y, q.x, q.y, r.x, r.y);
            case PsrOperator::CurveToV:
                return Call(host_.curveToV, 0, p.x, p.y, q.x, q.y);
            case PsrOperator::CurveToY:
                return Call(host_.curveToY, 0, p.x, p.y, q.x, q.y);
            case PsrOperator::Rectangle:
                return Call(host_.rectangle, 0, p.x, p.y, n[2] * matrix.a, n[3] * matrix.d);
            case PsrOperator::ClosePath:
                return Call(host_.closePath, 0, 0);
            case PsrOperator::Clip:
                return Call(host_.clip, 0, 0, 0);
            case PsrOperator::ClipEvenOdd:
                return Call(host_.clip, 0, -1, 0);
            case PsrOperator::LineWidth:
                return Call(host_.lineWidth, 0, n[0]);
            case PsrOperator::CharSpacing:
                return Call(host_.charSpacing, 0, n[0]);
            case PsrOperator::WordSpacing:
                return Call(host_.wordSpacing, 0, n[0]);
            case PsrOperator::HorizontalScaling:
                return Call(host_.horizontalScale, 0, n[0]);
            case PsrOperator::Font:
                return TellFont(FindResource(source_, stream.resources, "Font", OperandText(op, 0)), n[1]);
            case PsrOperator::NextLineShowSpaced:
                // This operator sets both spacings before it shows its text, so the host must hear
                // of them first.
                Call(host_.wordSpacing, 0, n[0]);
                Call(host_.charSpacing, 0, n[1]);
                [[fallthrough]];
            case PsrOperator::ShowText:
            case PsrOperator::ShowTextArray:
            case PsrOperator::NextLineShow:
                return TellText(matrix);
            case PsrOperator::BeginMarked:
            case PsrOperator::BeginMarkedProperties:
                return Call(host_.beginMarked, op.op == PsrOperator::BeginMarked ? 1 : 0, 0, 0, 0, nullptr);
            case PsrOperator::EndMarked:
                return Call(host_.endMarked, 0, 0);
            case PsrOperator::XObject:
                return TellForm(stream,
                                AsStream(FindResource(source_, stream.resources, "XObject", OperandText(op, 0))));
            default:
                return;
        }
    }

    void TellFont(const IPtr<IPdfObj>& object, double size) {
        const std::shared_ptr<const PageFont> font = LoadedFont(cache_, source_, object);
        // Metrics are made once for each font. The host gets a pointer to them, which stays valid
        // while others are added, since std::map doesn't move its entries.
        const auto [place, isNew] = metrics_.try_emplace(font.get());
        if (isNew) place->second = MetricsOf(*font);
        const FontTextMetrics& metrics = place->second;
        const int32_t style = (metrics.styleFlags & 1 ? 700 << 20 : 0) + (metrics.styleFlags & 2 ? 1 : 0);
        Call(host_.font, 0, metrics.isEmbedded ? 1 : 3, metrics.hasProgram ? -1 : 0, metrics.name, style, size,
             &metrics);
    }

    // The runs of the page were collected in the same order.
    void TellText(const Matrix& matrix) {
        // Counted even where no run belongs to the operator, or later texts would be paired with
        // the runs of others.
        ++showCount_;
        const std::vector<TextRun>& runs = text_.runs;
        while (nextRun_ < runs.size() && runs[nextRun_].OpSeq < showCount_) ++nextRun_;
        if (nextRun_ == runs.size() || runs[nextRun_].OpSeq != showCount_) return;
        const TextRun& first = runs[nextRun_];
        const Matrix fromPage = first.toPage.Inverted();
        bytes_.clear();
        texts_.clear();
        double end = 0;
        for (; nextRun_ < runs.size() && runs[nextRun_].OpSeq == showCount_; ++nextRun_) {
            const TextRun& run = runs[nextRun_];
            // If the run before ends at 12 and this one starts at 15, this is -3; a step back
            // gives a positive one.
            const auto adjustment = static_cast<float>(end - fromPage.Apply(Point{run.X(), run.Y()}).x);
            // The items point into the runs, and the next text clears both lists, so a host that
            // keeps them must copy.
            bytes_.push_back({adjustment, run.raw.data(), static_cast<int32_t>(run.raw.size())});
            texts_.push_back(
                {adjustment, run.text.data(), static_cast<int32_t>(run.text.size()), static_cast<float>(run.advance)});
            end = fromPage.Apply(run.End()).x;
        }
        // The host already has the matrix in force from its concat calls, so it is taken out here
        // and only the text's own part is left.
        const Matrix m = first.toPage * matrix.Inverted();
        const double textMatrix[] = {m.a, m.b, m.c, m.d, m.e, m.f};
        const auto count = static_cast<int32_t>(bytes_.size());
        Call(host_.showText, bytes_.data(), textMatrix, texts_.data(), count, end, -1);
        Call(host_.showBytes, 0, textMatrix, bytes_.data(), count, end);
    }

    void TellForm(const Stream& around, const IPtr<IPdfStreamObj>& object) {
        if (!object || source_.NameKey(object, "Subtype") == "Image") return;
        // A refused form sends nothing, not even a save. The collected runs must leave out the
        // same forms, or the counts of texts no longer match.
        const FormWalk::Inside inside(walk_, object.get());
        if (!inside) return;
        const FormContent form = LoadForm(cache_, source_, object, around.resources);
        const Matrix& m = form.matrix;
        const double matrix[] = {m.a, m.b, m.c, m.d, m.e, m.f};
        // The form stands between a save and a restore, even if its walk ends early; the concat is
        // left out for an identity matrix.
        Call(host_.save);
        if (m != Matrix()) Call(host_.concat, 0, matrix);
        Walk(*form.content, form.resources, m * around.matrix);
        Call(host_.restore);
    }

    const ObjectSource source_;
    const PageText& text_;
    ObjectCache& cache_;
    const PageContentHost& host_;
    void* const user_;
    FormWalk walk_;
    int32_t showCount_ = 0;
    size_t nextRun_ = 0;
    std::vector<TextBytesItem> bytes_;
    std::vector<TextCharsItem> texts_;
    std::map<const PageFont*, FontTextMetrics> metrics_;
};

// The object's number, or one made from its name, with the lowest bit set.
uint64_t IdentifierOf(const IPtr<IPdfObj>& entry, const std::string& name) {
    auto identifier = static_cast<uint64_t>(RefObjNum(entry));
    if (identifier == 0) {
        // For "Im" this is 73 * 131 + 109 = 9672, and the lowest bit makes it 9673.
        for (char byte : name) identifier = identifier * 131 + static_cast<uint8_t>(byte);
    }
    return identifier | 1;
}

}  // namespace

void WalkContent(const PageContent& page, ObjectCache& cache, const PageContentHost& host, void* user) {
    const auto content = ParseContentOps(page.content);
    const auto text = CollectTextRuns(page, content, {}, cache);
    ContentWalker(page, *text, cache, host, user).Walk(*content, page.resources, {});
}

void WalkImages(const PageContent& page, const PageContentHost& host, void* user) {
    const IPtr<IPdfDict> objects = page.source.ResolveKeyDict(page.resources, "XObject");
    // Goes by the resources, not by the content: an image is told once for each entry that names
    // it, drawn or not.
    for (uint32_t i = 0; objects && i < objects->Count(); ++i) {
        const IPtr<IPdfStreamObj> image = AsStream(page.source.Resolve(objects->ValueAt(i)));
        if (!image || page.source.NameKey(image, "Subtype") != "Image") continue;
        const std::shared_ptr<const Picture> picture = DecodeImageXObject(page.source, image, page.resources);
        if (!picture || picture->color.IsEmpty()) continue;
        const Raster& color = picture->color;
        PageImageRecord record{};
        // The samples belong to the picture, which this loop holds for one round only, so the host
        // must copy what it keeps.
        record.samples = color.samples.data();
        record.size = static_cast<int32_t>(color.samples.size());
        record.components = color.channels;
        record.bitsPerPixel = color.channels * 8;
        record.width = static_cast<int32_t>(color.width);
        record.height = static_cast<int32_t>(color.height);
        // Rows are packed: 100 pixels of 3 channels take 300 bytes.
        record.bytesPerRow = record.width * color.channels;
        record.identifier = IdentifierOf(objects->ValueAt(i), objects->KeyAt(i));
        // The caller must have made sure that host.image is set; a negative answer from it ends
        // the walk.
        if (host.image(user, &record, record.identifier) < 0) return;
    }
}

}  // namespace tavro
