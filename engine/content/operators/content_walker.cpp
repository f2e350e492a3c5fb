/*
 * Reports the content and the images of a page to callbacks of a host. ContentWalker parses the
 * page text and lets CollectTextRuns drive a HostCaller, which turns operations into calls: path
 * points already mapped to the page, and shown text both as bytes and as characters. WalkImages
 * works apart from that: it goes through the XObject resources and hands over each decoded image
 * until the host stops it. The user pointer goes back to the host unchanged as the first argument.
 */
#include "engine/content/operators/content_walker.h"

#include <map>

#include "engine/content/reading/font_text_metrics.h"
#include "engine/content/reading/text_interpreter.h"
#include "engine/image/image_decoder.h"

namespace tavro {

namespace {

class HostCaller final : public ContentObserver {
  public:
    HostCaller(const PageContentHost& host, void* user) : host_(host), user_(user) {}

    // A form reaches the host as a save, its matrix unless that is the identity, and the restore
    // from EndForm, so the pair stays balanced. The rectangle is not passed on.
    void BeginForm(const Matrix& m, const std::optional<Rect>&) override {
        const double matrix[] = {m.a, m.b, m.c, m.d, m.e, m.f};
        Call(host_.save);
        if (m != Matrix()) Call(host_.concat, 0, matrix);
    }
    void EndForm() override { Call(host_.restore); }

    void Operation(const PsrOp& op, const TextGState& state, const Matrix& tm, std::span<const TextRun> runs) override {
        double n[6];
        // Missing operands and those that are not numbers read as 0, so the points below can be
        // computed for whatever operator comes.
        for (int i = 0; i < 6; ++i) n[i] = OperandNumberOr(op, i, 0);
        const Matrix& matrix = state.ctm;
        const Point p = matrix.Apply(Point{n[0], n[1]}), q = matrix.Apply(Point{n[2], n[3]});
        const Point r = matrix.Apply(Point{n[4], n[5]});
        switch (op.op) {
            case PsrOperator::Save:
                return Call(host_.save);
            case PsrOperator::Restore:
                return Call(host_.restore);
            case PsrOperator::Concat:
                // The operands go out as they are, while path points already have the current
                // matrix applied. A host that applies both would transform its paths twice.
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
                // -1 asks for the even-odd rule, where Clip passes 0 for nonzero winding.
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
                // The operand is only a resource name, so the font and its size come from the
                // state.
                return TellFont(*state.font->face, state.fontSize);
            case PsrOperator::NextLineShowSpaced:
                // This operator also sets both spacings, so the host hears of them before the
                // text.
                Call(host_.wordSpacing, 0, state.wordSpacing);
                Call(host_.charSpacing, 0, state.charSpacing);
                [[fallthrough]];
            case PsrOperator::ShowText:
            case PsrOperator::ShowTextArray:
            case PsrOperator::NextLineShow:
                return ShowTextOperation(op, state, tm, runs);
            case PsrOperator::BeginMarked:
            case PsrOperator::BeginMarkedProperties:
                return Call(host_.beginMarked, op.op == PsrOperator::BeginMarked ? 1 : 0, 0, 0, 0, nullptr);
            case PsrOperator::EndMarked:
                return Call(host_.endMarked, 0, 0);
            default:
                return;
        }
    }

  private:
    // Calls a function of the host, where it has one.
    template <class Function, class... Arguments>
    void Call(Function function, Arguments... arguments) {
        if (function) function(user_, arguments...);
    }

    void TellFont(const PageFont& font, double size) {
        if (!host_.font) return;
        // Metrics are worked out once for each face and kept under its address. Elements of a
        // std::map do not move, so the pointer given to the host holds as long as this object.
        const auto [place, isNew] = metrics_.try_emplace(&font);
        if (isNew) place->second = MetricsOf(font);
        const FontTextMetrics& metrics = place->second;
        // Flag 1 puts 700 into the bits from 20 up, flag 2 sets the lowest bit; both together give
        // 734003201.
        const int32_t style = (metrics.styleFlags & 1 ? 700 << 20 : 0) + (metrics.styleFlags & 2 ? 1 : 0);
        Call(host_.font, 0, metrics.isEmbedded ? 1 : 3, metrics.hasProgram ? -1 : 0, metrics.name, style, size,
             &metrics);
    }

    void ShowTextOperation(const PsrOp& op, const TextGState& state, const Matrix& tm, std::span<const TextRun> runs) {
        const std::span<const PsrOperand> items = ShownItems(op);
        // Without anything to show there is no call, except for an array operator, which is
        // reported even with a count of 0.
        if (items.empty() && op.op != PsrOperator::ShowTextArray) return;
        // With size -12 and scale 1 the sign is -1, and a run advance of 30 counts as -30.
        const double sign = state.fontSize * state.horizScale < 0 ? -1 : 1;  // that a run's own space takes away
        bytes_.clear();
        texts_.clear();
        double adjustment = 0, total = 0;
        for (const PsrOperand& item : items) {
            // Numbers are thousandths of the font size: -250 at size 12 and scale 1 gives -3.
            // Several in a row add up until the next string, and a string itself adds 0.
            adjustment += item.Number() / 1000 * state.fontSize * state.horizScale;
            if (item.kind != PsrOperandKind::String) continue;
            // Runs must come in the order of the items, as only the first one left is compared. A
            // string without a run is still reported, with no characters and no advance, so both
            // lists keep the same length.
            const bool hasRun = !runs.empty() && runs[0].itemIndex == &item - items.data();
            const std::u16string_view text = hasRun ? runs[0].text : u"";
            const double advance = hasRun ? sign * runs[0].advance : 0;
            runs = runs.subspan(hasRun);
            const auto shift = static_cast<float>(adjustment);
            bytes_.push_back({shift, item.Text().data(), static_cast<int32_t>(item.Text().size())});
            texts_.push_back({shift, text.data(), static_cast<int32_t>(text.size()), static_cast<float>(advance)});
            // An adjustment pulls back, so it is subtracted: advance 30 with adjustment -3 adds
            // 33. The exchange clears it, so that it counts for one string only.
            total += advance - std::exchange(adjustment, 0);
        }
        const double textMatrix[] = {tm.a, tm.b, tm.c, tm.d, tm.e, tm.f};
        const auto count = static_cast<int32_t>(bytes_.size());
        // Both lists are refilled by the next text operation and point to text owned elsewhere, so
        // a host has to copy what it wants to keep.
        Call(host_.showText, bytes_.data(), textMatrix, texts_.data(), count, total, -1);
        Call(host_.showBytes, 0, textMatrix, bytes_.data(), count, total);
    }

    // Held by reference, so the host has to outlive this object.
    const PageContentHost& host_;
    void* const user_;
    // Members rather than locals, so that their storage is reused from one text operation to the
    // next.
    std::vector<TextBytesItem> bytes_;
    std::vector<TextCharsItem> texts_;
    std::map<const PageFont*, FontTextMetrics> metrics_;
};

// The object's number, or one made from its name, with the lowest bit set.
uint64_t IdentifierOf(const IPtr<IPdfObj>& entry, const std::string& name) {
    auto identifier = static_cast<uint64_t>(RefObjNum(entry));
    // An entry without a number is told apart by its key: "AB" gives 65 * 131 + 66 = 8581. Long
    // names wrap around, which is defined for unsigned values.
    if (identifier == 0) {
        for (char byte : name) identifier = identifier * 131 + static_cast<uint8_t>(byte);
    }
    // The bit keeps the result from being 0; object 6 becomes 7.
    return identifier | 1;
}

}  // namespace

void ContentWalker(const PageContent& page, ObjectCache& cache, const PageContentHost& host, void* user) {
    HostCaller caller(host, user);
    CollectTextRuns(page, ParseContentOps(page.content), cache, {.observer = &caller});
}

void WalkImages(const PageContent& page, const PageContentHost& host, void* user) {
    const IPtr<IPdfDict> objects = page.source.ResolveKeyDict(page.resources, "XObject");
    for (uint32_t i = 0; objects && i < objects->Count(); ++i) {
        const IPtr<IPdfStreamObj> image = AsStream(page.source.Resolve(objects->ValueAt(i)));
        // Forms are passed over and not entered, so images that only a form's own resources name
        // are not reported.
        if (!image || page.source.NameKey(image, "Subtype") != "Image") continue;
        const std::shared_ptr<const Picture> picture = DecodeImageXObject(page.source, image, page.resources);
        // An image that cannot be decoded is skipped and the walk goes on.
        if (!picture || picture->color.IsEmpty()) continue;
        const Raster& color = picture->color;
        PageImageRecord record{};
        // The samples still belong to the picture, which this loop lets go after the call.
        record.samples = color.samples.data();
        record.size = static_cast<int32_t>(color.samples.size());
        record.components = color.channels;
        // Eight bits a channel and no padding between rows: 100 pixels of 3 channels are 24 bits
        // each and 300 bytes a row.
        record.bitsPerPixel = color.channels * 8;
        record.width = static_cast<int32_t>(color.width);
        record.height = static_cast<int32_t>(color.height);
        record.bytesPerRow = record.width * color.channels;
        record.identifier = IdentifierOf(objects->ValueAt(i), objects->KeyAt(i));
        // A negative answer ends the walk; the remaining images are not decoded.
        if (host.image(user, &record, record.identifier) < 0) return;
    }
}

}  // namespace tavro
