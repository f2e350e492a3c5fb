/*
 * Collects the text of a page as runs by executing its content stream, the forms that it shows and
 * the extra forms of the options. One TextSession holds the result, the caches and the work that
 * is left for all streams; each TextInterpreter walks one stream, and ShowForm starts another with
 * a copy of the state. Execute lets the tracker follow an operation before anything reads its
 * state, and strings pass through ShowTextString, PlaceGlyphs and EmitTextRun. Slopes, hanging
 * signs and ticks come last, when the runs of all streams are there.
 */
#include "engine/content/reading/text_interpreter.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>
#include <unordered_map>
#include <unordered_set>

#include "engine/content/operators/cached_values.h"
#include "engine/content/reading/actual_text.h"
#include "engine/content/reading/characters.h"
#include "engine/content/reading/hanging_signs.h"
#include "engine/content/reading/sloping_lines.h"
#include "engine/content/reading/ticked_letters.h"
#include "engine/document/values/pdf_text.h"
#include "engine/image/color/color_space.h"
#include "engine/image/functions/pdf_function.h"
#include "platform/base/text.h"

namespace tavro {

namespace {

// A form may be shown a million times by forms that show each other; the page has to end all the same. Work is counted
// in operations, and text in a way that bounds its memory too.
constexpr int64_t kWorkOfPage = 20'000'000, kWorkOfResource = 25, kWorkOfRun = 24, kWorkOfGlyph = 8;

constexpr char16_t kUnknownCharacter = 0xFFFD;

// Type 3 fonts are drawn to any scale, and the box that they state may be anything. Their widths can be trusted.
void MeasureType3(RunFont& font) {
    constexpr double kUsualWidth = 0.5;
    std::string bytes(256, '\0');
    std::iota(bytes.begin(), bytes.end(), '\0');
    std::vector<TextCode> codes;
    font.face->Decode(bytes, codes);
    std::erase_if(codes, [](const TextCode& code) { return code.width == 0; });
    double sum = 0;
    for (const TextCode& code : codes) sum += std::abs(code.width);
    // The mean width counts as half an em: a mean of 2 gives an em of 4, which is above 2.5 and
    // replaces that of the font. Means between 0.2 and 1.25 leave the font's em alone, and so does
    // a font without any widths.
    const double em = codes.empty() ? 1 : sum / static_cast<double>(codes.size()) / kUsualWidth;
    if (em < 0.4 || em > 2.5) font.em = em;
    const double height = (font.ascent - font.descent) / font.em;
    // A stated box is believed when it is between 0.3 and 3 em high. One without height, upside
    // down or hundreds of em high gives way to 0.9 em above the baseline and 0.2 below.
    if (height > 0.3 && height < 3) return;
    font.ascent = 0.9 * font.em;
    font.descent = -0.2 * font.em;
}

// What stands in a text for a code of which the font does not know what it means.
std::u16string_view TextOfUnknown(const PageFont& font, const TextCode& code) {
    base::GlyphOutline outline;
    // A glyph that takes up width but whose outline has nothing in it is a blank.
    if (code.width > 0 && font.Outline(code, outline) && outline.verbs.empty()) return u" ";
    // The views point at a constant and a literal, not at temporaries, so that
    // TextSession::unknownCodes can keep them. A simple font, or one with a ToUnicode map, gives
    // no characters here, and its glyph may later be added to the letter before it.
    return font.IsComposite() && !font.HasToUnicode() ? std::u16string_view(&kUnknownCharacter, 1) : u"";
}

// What the streams of one page share.
struct TextSession {
    PageText& result;
    ObjectCache& cache;
    TextOptions options;
    // Shared by all streams and counted down from everywhere. Once it is below zero the loops over
    // operations and strings end, and what was collected until then remains the result.
    int64_t workLeft = kWorkOfPage;
    int32_t showCount = 0;
    bool isInActualText = false;    // the outermost one counts
    std::vector<size_t> waiting{};  // runs there whose first glyphs have no characters yet
    bool isInWatermark = false;
    int32_t annotation = 0;  // TextRun::annotation
    // The forms that are being shown, the outermost first. While it is empty the page's own
    // content is walked.
    std::vector<const IPdfObj*> activeForms{};
    std::unordered_set<const PsrContent*> contents{};
    // These point into the fonts of the result, so adding a font there must not move the others.
    std::unordered_map<const PageFont*, RunFont*> fonts{};
    // Graphics states hold plain pointers to these, and a state is handed on to inner forms; the
    // session therefore owns them rather than the interpreter that loaded them.
    std::vector<std::shared_ptr<const ColorSpace>> colorSpaces{};  // that states name
    std::unordered_map<const PageFont*, std::unordered_map<uint32_t, std::u16string_view>> unknownCodes{};

    // Buffers for the string that is being shown. PlaceGlyphs clears and fills them, and
    // EmitTextRun has to store their contents before the next string comes.
    std::vector<TextCode> codes{};
    std::u16string text{};
    std::vector<TextGlyph> glyphs{};
};

// Walks one content stream, the page's or a form's.
class TextInterpreter {
  public:
    TextInterpreter(TextSession& session, const ObjectSource& source, const IPtr<IPdfDict>& resources,
                    const TextGState& state, const TextInterpreter* outer = nullptr)
        : session_(session), source_(source), resources_(resources), outer_(outer), tracker_(state) {}

    void InterpretTextOps(const PsrContent& content) {
        const bool isPage = session_.activeForms.empty();
        for (const PsrOp& op : content.ops) {
            // Leaving the loop early still closes the marked content below, so that actual text is
            // applied, and a watermark or hidden content that began here does not reach into the
            // stream outside.
            if (--session_.workLeft < 0) break;
            // In a form the index stays at -1, since it would mean nothing within the page's own
            // content.
            if (isPage) ++opIndex_;
            Execute(op);
        }
        while (markedDepth_ > 0) EndMarkedContent();
    }

    void ShowForm(const IPtr<IPdfStreamObj>& form) {
        std::vector<const IPdfObj*>& active = session_.activeForms;
        // A form that shows itself, directly or by way of others, is passed over at once and not
        // repeated down to the greatest depth.
        if (active.size() >= kMaxFormDepth || std::ranges::find(active, form.get()) != active.end()) return;
        session_.workLeft -= kWorkOfResource;
        const std::shared_ptr<const PsrContent> content = StreamContent(session_.cache, source_, form);
        if (session_.contents.insert(content.get()).second) session_.result.contents.push_back(content);
        const Matrix matrix = ReadMatrix(source_, form);
        TextGState state = tracker_.state;
        state.ctm = matrix * state.ctm;
        // The box is given in the form's own space, so the form's matrix must be part of the CTM
        // before this.
        if (const std::optional<Rect> box = ReadBBox(source_, form)) ClipTo(state, state.ctm.Apply(*box));
        const bool isGroup = source_.ResolveKeyDict(form, "Group") != nullptr;
        if (isGroup) {
            // A group is painted as a whole with the fill opacity, so strokes inside begin with
            // that too. A mask in force outside affects the whole group and is kept as blending,
            // because the form may set or clear a mask of its own.
            state.strokeOpacity = state.fillOpacity;
            state.isBlended |= state.isMasked;
        }

        ContentObserver* observer = session_.options.observer;
        active.push_back(form.get());
        if (observer) observer->BeginForm(matrix, ReadBBox(source_, form));
        const bool wasInWatermark = session_.isInWatermark;
        session_.isInWatermark |= IsMadeAsWatermark(form);
        TextInterpreter inner(session_, source_, source_.ResolveKeyDict(form, "Resources"), state, this);
        // An opacity that is set inside replaces the one in the state, so the group's has to be
        // multiplied in again: in a group shown at 0.5 a "ca" of 0.4 gives 0.2. A form that is no
        // group hands on what surrounds it.
        inner.groupOpacity_ = isGroup ? state.fillOpacity : groupOpacity_;
        inner.isGroupBlended_ = isGroup ? state.isBlended : isGroupBlended_;
        inner.InterpretTextOps(*content);
        session_.isInWatermark = wasInWatermark;
        if (observer) observer->EndForm();
        active.pop_back();
    }

  private:
    void Execute(const PsrOp& op) {
        tracker_.Follow(op);
        // Copied before any text is shown, since showing moves the matrix on; the observer learns
        // where the text of this operation begins, together with the runs that it added.
        const Matrix tm = tracker_.matrices.tm;
        const size_t firstRun = session_.result.runs.size();
        if (op.op == PsrOperator::Font) SetFont();
        if (op.op == PsrOperator::ExtGState) SetGraphicsState(OperandText(op, 0));
        if (session_.options.withColors) FollowColor(op);
        FollowClip(op);
        if (ShowsText(op.op)) ShowTextArray(ShownItems(op));
        if (ContentObserver* observer = session_.options.observer) {
            observer->Operation(op, tracker_.state, tm, std::span(session_.result.runs).subspan(firstRun));
        }
        // Comes after the observer was told of the operation, so that it hears of the operator
        // first and then of the form or image. The runs of a form are therefore not among those
        // passed above.
        if (op.op == PsrOperator::XObject) ShowXObject(OperandText(op, 0));
        if (op.op == PsrOperator::BeginMarked || op.op == PsrOperator::BeginMarkedProperties) BeginMarkedContent(op);
        if (op.op == PsrOperator::EndMarked && markedDepth_ > 0) EndMarkedContent();
    }

    // Follows the clip, by the box around the path.
    void FollowClip(const PsrOp& op) {
        using enum PsrOperator;
        // The box is kept in user space and turned into page space when the path ends, by the CTM
        // of that moment.
        const auto add = [&](int first) {
            const double x = OperandNumberOr(op, first, 0), y = OperandNumberOr(op, first + 1, 0);
            path_ = path_ ? path_->United({x, y, x, y}) : Rect{x, y, x, y};
        };
        switch (op.op) {
            case MoveTo:
            case LineTo:
                return add(0);
            case CurveTo:
                // The points of the longest curve start at operands 0, 2 and 4, those of the other
                // two at 0 and 2. Control points count as well, and as a Bézier curve stays within
                // the hull of its points, the box can be too large but not too small.
                add(4);
                [[fallthrough]];
            case CurveToV:
            case CurveToY:
                add(2);
                return add(0);
            case Rectangle: {
                const double x = OperandNumberOr(op, 0, 0), y = OperandNumberOr(op, 1, 0);
                const Rect box = Rect{x, y, x + OperandNumberOr(op, 2, 0), y + OperandNumberOr(op, 3, 0)}.Normalised();
                path_ = path_ ? path_->United(box) : box;
                return;
            }
            case Clip:
            case ClipEvenOdd:
                // The operator only marks the path as a clip. As PDF has it, the clip begins with
                // the operator that paints or ends the path, so text is not cut before that.
                clips_ = true;
                return;
            default:
                // Relies on the operators that end a path standing together in the enumeration,
                // from Stroke to EndPath. Others, such as those that set a colour, leave the path
                // as it is.
                if (op.op < Stroke || op.op > EndPath) return;
                if (clips_ && path_) ClipTo(tracker_.state, tracker_.state.ctm.Apply(*path_));
                clips_ = false;
                path_.reset();
        }
    }
    // Runs and copied states point at a clip, so one that is stored is not altered: a narrower one
    // is added to the deque, which keeps its elements in place as it grows. When the new box cuts
    // nothing off, the state keeps the clip that it has.
    void ClipTo(TextGState& state, const Rect& box) {
        std::deque<Rect>& clips = session_.result.clips;
        const Rect clip = state.clip ? state.clip->Intersected(box) : box;
        if (!state.clip || !(*state.clip == clip)) state.clip = &clips.emplace_back(clip);
    }

    // An entry of the resources as it stands there, a reference too. Old files leave a form's resources to the stream
    // that shows it.
    IPtr<IPdfObj> Resource(const char* category, std::string_view name) const {
        // Charged again in every stream that is asked on the way outwards, so that deep nesting
        // with missing entries uses up the work, too.
        session_.workLeft -= kWorkOfResource;
        const IPtr<IPdfDict> entries = source_.ResolveKeyDict(resources_, category);
        const IPtr<IPdfObj> entry = entries ? entries->Get(std::string(name)) : IPtr<IPdfObj>();
        return entry || !outer_ ? entry : outer_->Resource(category, name);
    }

    RunFont* FontOf(const IPtr<IPdfObj>& entry) {
        std::shared_ptr<const PageFont> face = LoadedFont(session_.cache, source_, source_.Resolve(entry));
        // Names that lead to the same loaded font share one RunFont, whichever stream they are in.
        // The entry is passed unresolved, since the object number is read from the reference.
        RunFont*& known = session_.fonts[face.get()];
        if (known) return known;
        RunFont& font = session_.result.fonts.emplace_back();
        font.tableObject = source_.IsDocumentTable() ? RefObjNum(entry) : 0;
        font.ascent = face->Ascent();
        font.descent = face->Descent();
        font.face = std::move(face);
        if (const PageFont::Type3* type3 = font.face->AsType3()) {
            MeasureType3(font);
            // A Type 3 font none of whose procedures paints anything makes its text count as
            // invisible, in ShowTextString.
            font.isEmpty = std::ranges::none_of(type3->glyphProcedures,
                                                [&](const IPtr<IPdfStreamObj>& glyph) { return DrawsAnything(glyph); });
        }
        return known = &font;
    }

    bool DrawsAnything(const IPtr<IPdfStreamObj>& glyph) const {
        using enum PsrOperator;
        return glyph && std::ranges::any_of(StreamContent(session_.cache, source_, glyph)->ops, [](const PsrOp& op) {
                   // EndPath stands at the end of the painting operators but paints nothing, hence
                   // the open end of the range.
                   return (op.op >= Stroke && op.op < EndPath) || ShowsText(op.op) || op.op == Shading ||
                          op.op == XObject || op.op == InlineImage;
               });
    }

    void SetFont() {
        const RunFont*& font = fonts_[tracker_.state.fontAlias];
        if (!font) font = FontOf(Resource("Font", tracker_.state.fontAlias));
        tracker_.state.font = font;
    }

    const ColorSpace* SpaceOf(std::string_view name) {
        const auto [place, isNew] = colorSpaces_.try_emplace(name);
        if (!isNew) return place->second;
        IPtr<IPdfObj> entry = Resource("ColorSpace", name);
        // What the resources do not name may be a space that needs no entry, such as DeviceRGB, so
        // the name itself is loaded.
        if (!entry) entry = NewPdfName(std::string(name));
        const auto load = [&] { return ColorSpace::Load(source_, entry, resources_); };
        constexpr size_t kBytes = 4096;
        const std::shared_ptr<const ColorSpace> space =
            AsArray(entry) || RefObjNum(entry)
                ? session_.cache.Get<ColorSpace>(ObjectCache::Kind::ColorSpace, entry, 0, load,
                                                 [](const ColorSpace&) { return kBytes; })
                : load();
        session_.colorSpaces.push_back(space);
        return place->second = space.get();
    }

    void FollowColor(const PsrOp& op) {
        using enum PsrOperator;
        TextGState& state = tracker_.state;
        switch (op.op) {
            case FillGray:
            case FillRgb:
            case FillCmyk:
            case FillColorSpace:
            case FillColor:
            case FillColorN:
                return SetColor(op, state.fillSpace, state.fillColor);
            case StrokeGray:
            case StrokeRgb:
            case StrokeCmyk:
            case StrokeColorSpace:
            case StrokeColor:
            case StrokeColorN:
                return SetColor(op, state.strokeSpace, state.strokeColor);
            default:
                break;
        }
    }

    void SetColor(const PsrOp& op, const ColorSpace*& space, uint32_t& color) {
        if (op.op == PsrOperator::FillColorSpace || op.op == PsrOperator::StrokeColorSpace) {
            space = SpaceOf(OperandText(op, 0));
            // Choosing a space sets the colour to black until an operation gives components.
            color = 0;
            return;
        }
        const auto device = [](int count) { return ColorSpace::Device(count).get(); };
        if (op.op == PsrOperator::FillGray || op.op == PsrOperator::StrokeGray) {
            space = device(1);
        } else if (op.op == PsrOperator::FillRgb || op.op == PsrOperator::StrokeRgb) {
            space = device(3);
        } else if (op.op == PsrOperator::FillCmyk || op.op == PsrOperator::StrokeCmyk) {
            space = device(4);
        } else if (!space) {
            // Colour components without a space chosen before: their number tells the device
            // space, so three operands count as RGB.
            space = device(static_cast<int>(op.operands.size()));
        }
        double components[ColorSpace::kMaxComponents] = {};
        // Neither operands beyond the components of the space nor components beyond the operands
        // are read. Missing components stay 0, and a negative number of components counts as none.
        const auto count =
            std::min(static_cast<size_t>(std::max(space->ColorSpaceComponents(), 0)), op.operands.size());
        for (size_t i = 0; i < count; ++i) components[i] = op.operands[i].Number();
        // With a pattern space the operand after the components names the pattern.
        const Rgb rgb = space->GetKind() == ColorSpace::Kind::Pattern ? ColorOfPattern(OperandText(op, count))
                                                                      : space->ColorToRgb({components, count});
        // Red is in the lowest byte: red 0xFF, green 0x80 and blue 0 give 0x0080FF.
        color = rgb.r | rgb.g << 8 | rgb.b << 16;
    }

    // That in the middle of a gradient that is pale throughout. Other patterns count as black.
    Rgb ColorOfPattern(std::string_view name) {
        constexpr uint8_t kPale = 0xC8;
        const auto [place, isNew] = patterns_.try_emplace(name);
        if (!isNew) return place->second;
        const IPtr<IPdfDict> shading =
            source_.ResolveKeyDict(source_.ResolveDict(Resource("Pattern", name)), "Shading");
        const auto function = shading ? ParsePdfFunction(source_, shading->Get("Function")) : nullptr;
        const auto space = function ? ColorSpace::Load(source_, shading->Get("ColorSpace"), resources_) : nullptr;
        // The entry made above already holds this default, so a pattern that fails here or below
        // is black at its next use without being loaded again.
        if (!space) return {};
        std::vector<double> domain = source_.Numbers(source_.ResolveKey(shading, "Domain"));
        if (domain.size() < 2) domain = {0, 1};
        Rgb color;
        // The middle comes last, so that its colour is the one left when all three are pale. A
        // gradient from grey 0xF0 to grey 0x90 ends at the second part, as 0x90 is below 0xC8, and
        // gives black.
        for (const double part : {0.0, 1.0, 0.5}) {
            std::vector<double> at;
            // Two numbers of the domain belong to each input of the function, and all inputs move
            // along together. For a domain of 0 to 4 the three parts are 0, 4 and 2.
            for (size_t i = 0; i + 1 < domain.size(); i += 2) at.push_back(std::lerp(domain[i], domain[i + 1], part));
            double components[ColorSpace::kMaxComponents] = {};
            const int count = function->Evaluate(at, components);
            color = space->ColorToRgb({components, static_cast<size_t>(count)});
            if (std::min({color.r, color.g, color.b}) < kPale) return {};
        }
        return place->second = color;
    }

    // A graphics state parameter dictionary. What it does not name stays as it is.
    struct StateParameters {
        IPtr<IPdfArray> font;
        // A negative number stands for an entry that is missing, as an empty blend mode and null
        // pointers do; SetGraphicsState then keeps what the state has.
        double fillOpacity = -1, strokeOpacity = -1, lineWidth = -1;
        std::string blendMode;
        IPtr<IPdfObj> softMask;
    };

    StateParameters ReadStateParameters(std::string_view name) const {
        const IPtr<IPdfDict> dict = source_.ResolveDict(Resource("ExtGState", name));
        // A list of modes is not looked into. The word put in its place is neither of the two that
        // SetGraphicsState takes for plain painting, so the text counts as blended.
        const bool hasModes = source_.ResolveKeyArray(dict, "BM") != nullptr;
        return {source_.ResolveKeyArray(dict, "Font"),
                source_.RealKey(dict, "ca", -1),
                source_.RealKey(dict, "CA", -1),
                source_.RealKey(dict, "LW", -1),
                hasModes ? "several" : source_.NameKey(dict, "BM"),
                source_.ResolveKey(dict, "SMask")};
    }

    void SetGraphicsState(std::string_view name) {
        const auto [place, isNew] = graphicsStates_.try_emplace(name);
        if (isNew) place->second = ReadStateParameters(name);
        const StateParameters& set = place->second;
        TextGState& state = tracker_.state;
        if (set.fillOpacity >= 0) state.fillOpacity = groupOpacity_ * static_cast<float>(set.fillOpacity);
        if (set.strokeOpacity >= 0) state.strokeOpacity = groupOpacity_ * static_cast<float>(set.strokeOpacity);
        if (set.lineWidth >= 0) state.lineWidth = set.lineWidth;
        if (!set.blendMode.empty())
            state.isBlended = isGroupBlended_ || (set.blendMode != "Normal" && set.blendMode != "Compatible");
        if (set.softMask) state.isMasked = AsDict(set.softMask) != nullptr;  // else it is /None
        // The font comes last, since this return would skip whatever followed it. An array with
        // fewer than two entries lacks the font or its size and changes neither.
        if (!set.font || set.font->Size() < 2) return;
        RunFont* font = FontOf(set.font->Get(0));
        font->isOfExtGState = true;
        state.font = font;
        state.fontSize = GetRealOr(source_.Resolve(set.font->Get(1)), 0);
    }

    bool Hides(const IPtr<IPdfObj>& layer) const {
        // Without a layer, or without layers in the options, nothing is hidden.
        return layer && session_.options.layers && !session_.options.layers->IsVisible(source_, layer);
    }

    void ShowXObject(std::string_view name) {
        // Hidden forms are not walked at all and leave no runs, whereas hidden text of the stream
        // itself is kept and marked by TextRun::isHidden.
        if (hiddenFrom_ > 0) return;
        const IPtr<IPdfStreamObj> object = AsStream(source_.Resolve(Resource("XObject", name)));
        if (!object || Hides(object->Get("OC"))) return;
        if (source_.NameKey(object, "Subtype") != "Image") return ShowForm(object);
        if (ContentObserver* observer = session_.options.observer) {
            observer->Image(tracker_.state.ctm, IsOpaqueImage(object));
        }
    }

    // Programs that add watermarks note so in their form.
    bool IsMadeAsWatermark(const IPtr<IPdfStreamObj>& form) const {
        const IPtr<IPdfDict> pieces = source_.ResolveKeyDict(form, "PieceInfo");
        return source_.NameKey(source_.ResolveKeyDict(pieces, "ADBE_CompoundType"), "Private") == "Watermark";
    }

    bool IsOpaqueImage(const IPtr<IPdfStreamObj>& image) const {
        const auto has = [&](const char* key) { return source_.ResolveKey(image, key) != nullptr; };
        // The presence of a mask is enough, whatever it holds: an image counts as opaque only when
        // nothing of it can let through what is below.
        return !GetBoolOr(source_.ResolveKey(image, "ImageMask"), false) && !has("Mask") && !has("SMask") &&
               !has("SMaskInData");
    }

    void HideFrom(size_t depth) {
        // The depth is that of the marked content that hides, so that the end of content nested in
        // it does not show things again; 0 means that nothing is hidden.
        hiddenFrom_ = depth;
        if (ContentObserver* observer = session_.options.observer) observer->HideContent(depth > 0);
    }

    void BeginMarkedContent(const PsrOp& op) {
        // Counted before the operands are looked at, so that content without properties also has a
        // depth and its end is not taken for that of the content around it.
        ++markedDepth_;
        if (op.operands.size() < 2) return;
        const PsrOperand& list = op.operands[1];
        const IPtr<IPdfObj> named = list.IsText() ? Resource("Properties", list.Text()) : IPtr<IPdfObj>();
        // Only the outermost hidden layer is noted. One inside it could add nothing, and its end
        // must not make the rest visible.
        if (hiddenFrom_ == 0 && OperandText(op, 0) == "OC" && Hides(named)) HideFrom(markedDepth_);
        if (const PsrOperand* mode = list.Value("WritingMode"); mode && line_.depth == 0)
            line_ = {markedDepth_, mode->Text() == "RlTb" ? TextRun::Order::FromRight : TextRun::Order::FromLeft};
        if (!session_.isInWatermark && OperandText(op, 0) == "Artifact" && IsOfWatermark(list, named)) {
            // When a form or outer content has already set the flag, watermarkFrom_ is left alone;
            // the end of this content then does not clear what began outside.
            session_.isInWatermark = true;
            watermarkFrom_ = markedDepth_;
        }
        if (session_.isInActualText) return;

        const PsrOperand* written = list.Value("ActualText");
        const IPtr<IPdfObj> stored = source_.ResolveKey(source_.ResolveDict(named), "ActualText");
        // A text in the list itself goes before that of named properties, and if it is no string
        // the named one is not tried either.
        if (written ? written->kind != PsrOperandKind::String : !stored) return;
        session_.isInActualText = true;
        // Notes how many runs there are now, so that at the end the runs from there on are the
        // ones that this text stands for. An operation index is given only if the text is written
        // in the content itself.
        actual_ = {markedDepth_, session_.result.runs.size(), written ? opIndex_ : -1,
                   PdfTextToWide(written ? written->Text() : GetStringBytes(stored))};
        std::erase(actual_.text, u'\0');
        // Paid for in advance, since one stored text may be named by many short operations.
        session_.workLeft -= kWorkOfGlyph * static_cast<int64_t>(actual_.text.size());
    }

    bool IsOfWatermark(const PsrOperand& list, const IPtr<IPdfObj>& named) const {
        const PsrOperand* kind = list.Value("Subtype");
        return kind ? kind->Text() == "Watermark"
                    : source_.NameKey(source_.ResolveDict(named), "Subtype") == "Watermark";
    }

    void EndMarkedContent() {
        // Each depth is compared before it is counted down. It is at least 1 here, so the fields
        // that hold 0 for "none" match nothing.
        if (hiddenFrom_ == markedDepth_) HideFrom(0);
        if (watermarkFrom_ == markedDepth_) {
            session_.isInWatermark = false;
            watermarkFrom_ = 0;
        }
        if (actual_.depth == markedDepth_) {
            ApplyActualText(session_.result, actual_.firstRun, actual_.opIndex, actual_.text);
            session_.isInActualText = false;
            // Has to follow the actual text, which decides what characters the runs have; until
            // then their indices wait in the session.
            WidenLetters();
            actual_.depth = 0;
        }
        if (line_.depth == markedDepth_) line_ = {};
        --markedDepth_;
    }

    bool IsVertical() const { return tracker_.state.font->face->IsVertical(); }

    // Moves on the text matrix, in text space and along the axis of writing.
    void TextAdvance(double distance) {
        // Only the translation changes, so text that is turned or slanted moves on along its own
        // direction.
        const Point shift = tracker_.matrices.tm.ApplyVector(IsVertical() ? Point{0, distance} : Point{distance, 0});
        tracker_.matrices.tm.e += shift.x;
        tracker_.matrices.tm.f += shift.y;
    }

    void ShowTextArray(std::span<const PsrOperand> items) {
        ++session_.showCount;
        const TextGState& state = tracker_.state;
        // Text may be shown before an operation has chosen a font, but all that follows reads the
        // font of the state.
        if (!state.font) SetFont();
        for (const PsrOperand& item : items) {
            if (--session_.workLeft < 0) return;
            if (item.kind == PsrOperandKind::String) {
                ShowTextString(item.Text(), static_cast<int32_t>(&item - items.data()));
            } else {
                // Numbers count in thousandths of the font size and against the direction of
                // writing: -200 at size 10 and normal scale moves on by 2.
                TextAdvance(-item.Number() / 1000 * state.fontSize * (IsVertical() ? 1 : state.horizScale));
            }
        }
    }

    void ShowTextString(std::string_view bytes, int32_t itemIndex) {
        if (bytes.empty()) return;
        // Takes no more bytes than the remaining work can pay for, and one at least: 80 units at 8
        // a glyph leave 11 bytes. Memory thus stays bounded before anything is decoded.
        bytes = bytes.substr(0, static_cast<size_t>(session_.workLeft / kWorkOfGlyph) + 1);
        const TextGState& state = tracker_.state;
        const bool vertical = IsVertical();
        // Negative sizes and scales turn the run's own space, so that lengths in it grow the way the text is written.
        const double up = state.fontSize < 0 ? -1 : 1;
        // Size -10 with a scale of 1 gives -1, and with a scale of -1 again 1, as the two turns
        // cancel out. Vertical text is written downwards, against the y axis, hence the opposite
        // sign.
        const double forward = vertical || state.horizScale < 0 ? -up : up;
        const PageFont::Type3* type3 = state.font->face->AsType3();
        const double rise = type3 && type3->isUpsideDown ? -up : up;
        // For vertical writing the x axis of the run points down and its y axis to the right, so
        // that later steps can measure lengths along x in both kinds of writing.
        const Matrix toText = vertical ? Matrix{0, forward, up, 0, 0, state.rise}  //
                                       : Matrix{forward, 0, 0, rise, 0, state.rise};
        TextRun run;
        run.toPage = toText * tracker_.matrices.tm * state.ctm;
        run.raw = bytes;
        run.itemIndex = itemIndex;
        run.isInvisible = IsTextInvisible(state) || state.font->isEmpty;
        run.color = state.fillColor;
        constexpr uint32_t kWhite = 0xFFFFFF;
        run.isOutlined = state.renderMode == 2;
        // White letters with an outline in another colour look as if only the outline were drawn,
        // so they count as hollow as well.
        run.isHollow =
            state.renderMode == 1 || (run.isOutlined && state.fillColor == kWhite && state.strokeColor != kWhite);
        run.advance = PlaceGlyphs(bytes, AlongRun(state, vertical));
        // The remainder treats a mode that also clips like the same mode without clipping.
        if (state.renderMode % kFirstClippingMode == kStrokedText) run.color = state.strokeColor;
        EmitTextRun(run);
        // The advance is measured in the run's own space; the sign takes it back to text space,
        // where the next string has to begin.
        TextAdvance(run.advance * forward);
    }

    // Into the session's text and glyphs; the advance of them all.
    double PlaceGlyphs(std::string_view bytes, double scale) {
        const TextGState& state = tracker_.state;
        const bool vertical = IsVertical();
        session_.codes.clear();
        session_.text.clear();
        session_.glyphs.clear();
        state.font->face->Decode(bytes, session_.codes);
        const bool isPlaced = session_.codes.size() == 1;
        double start = 0;
        uint32_t byte = 0;
        for (const TextCode& code : session_.codes) {
            const double end = start + (vertical ? code.verticalAdvance : code.width) * state.fontSize * scale;
            const double untold = isPlaced ? state.font->face->UntoldExcess(code) : 0;
            // Some font programs tell no widths, either.
            const double excess = untold < code.width ? untold * state.fontSize * scale : 0;
            // The last number is where the glyph's characters begin. A glyph without any adds
            // nothing to the text, so the next one begins at the same unit.
            session_.glyphs.push_back({static_cast<float>(start), static_cast<float>(end - excess), byte,
                                       static_cast<uint32_t>(session_.text.size())});
            for (char16_t unit : TextOf(code)) {
                if (unit) AppendPlain(session_.text, unit);
            }
            // Spacing belongs to no glyph but counts in the advance, also after the last one: two
            // glyphs 5 wide with a character spacing of 1 end at 5 and 11, and the result is 12.
            start = end + (state.charSpacing + (code.isSpace ? state.wordSpacing : 0)) * scale;
            byte += code.byteCount;
            // One code may stand for many characters, so the bytes alone, which ShowTextString has
            // limited, do not bound the text.
            if (static_cast<int64_t>(session_.text.size()) * kWorkOfGlyph > session_.workLeft) break;
        }
        return start;
    }

    std::u16string_view TextOf(const TextCode& code) {
        if (!code.text.empty()) return code.text;
        const PageFont& face = *tracker_.state.font->face;
        // Remembered for each font and code, because telling a blank may take loading the outline
        // of its glyph.
        const auto [place, isNew] = session_.unknownCodes[&face].try_emplace(code.code);
        if (isNew) place->second = TextOfUnknown(face, code);
        return place->second;
    }

    void EmitTextRun(TextRun& run) {
        // A run may have more characters than glyphs or fewer; the larger number is charged, as
        // both are stored.
        const size_t length = std::max(session_.glyphs.size(), session_.text.size());
        session_.workLeft -= kWorkOfRun + kWorkOfGlyph * static_cast<int64_t>(length);
        const Matrix& m = run.toPage;
        run.font = tracker_.state.font;
        run.fontSize = std::abs(tracker_.state.fontSize);
        run.size = static_cast<float>(run.fontSize * run.font->em * std::sqrt(m.c * m.c + m.d * m.d));
        run.scale = static_cast<float>(std::sqrt(m.a * m.a + m.b * m.b));
        // The area of the matrix divided by the length along the baseline is the height at right
        // angles to it, so a slant does not count: {2, 0, 1, 2} has an upward axis about 2.24 long
        // but gives 4 / 2 = 2.
        const double height = run.scale > 0 ? std::abs(m.a * m.d - m.b * m.c) / run.scale : 0;
        if (height > 0 && !IsVertical())
            run.stretch = static_cast<float>(run.scale * std::abs(tracker_.state.horizScale) / height);
        run.OpSeq = session_.showCount;
        run.opIndex = opIndex_;
        run.isHidden = hiddenFrom_ > 0;
        run.lineOrder = line_.order;
        run.annotation = session_.annotation;
        // Annotations count from 1 and the forms in the options from 0; the page's own text has
        // annotation 0 and is not looked up.
        run.isOfDrawing =
            run.annotation > 0 && session_.options.above[static_cast<size_t>(run.annotation) - 1].isDrawing;
        run.isWatermark = session_.isInWatermark;
        run.clip = tracker_.state.clip;
        constexpr double kFarthest = 1e15;  // and what is no number is not nearer
        // The one that is added makes a huge advance count even where the scale is 0.
        const double extent = std::abs(m.e) + std::abs(m.f) + std::abs(run.advance) * (run.scale + 1) + run.size;
        // Asked in the negative so that NaN, for which every comparison is false, is dropped too.
        if (session_.glyphs.empty() || !(extent < kFarthest)) return;
        session_.result.Store(run, session_.text, session_.glyphs);
        session_.result.runs.push_back(run);
        if (GlyphsWithoutText(run) == 0) return;
        // An index and not a pointer, since the runs may move as more are added.
        session_.waiting.push_back(session_.result.runs.size() - 1);
        if (!session_.isInActualText) WidenLetters();
    }

    static size_t GlyphsWithoutText(const TextRun& run) {
        // Counts the glyphs at the beginning that end before the first character of the run.
        size_t count = 0;
        while (count < run.glyphs.size() && run.UnitEnd(count) == 0) ++count;
        return count;
    }

    void WidenLetters() {
        for (const size_t run : session_.waiting) WidenLetterBefore(run);
        session_.waiting.clear();
    }

    // The glyphs of one letter of India or Cambodia may stand in several strings. As within a string, those without
    // characters belong to the letter before them. Within actual text its end tells which these are.
    void WidenLetterBefore(size_t index) {
        constexpr size_t kMostGlyphs = 4, kMostBetween = 4;  // strings without text
        constexpr double kNear = 0.1, kHigh = 0.65;          // of the size of the letters
        std::vector<TextRun>& runs = session_.result.runs;
        const TextRun& run = runs[index];
        const std::span<const TextGlyph> glyphs = run.glyphs;
        const size_t count = GlyphsWithoutText(run);
        if (count == 0 || count > kMostGlyphs) return;
        // One run more than may stand between, since the one sought is among them: the five before
        // this one, or fewer at the beginning of the page.
        const std::span near = std::span(runs).first(index).last(std::min(index, kMostBetween + 1));
        const auto before =
            std::find_if(near.rbegin(), near.rend(), [](const TextRun& each) { return !each.text.empty(); });
        if (before == near.rend() || before->annotation != run.annotation || !before->toPage.IsInvertible()) return;
        // Measuring in the space of the earlier run makes its baseline the x axis, so that turned
        // text is compared like level text.
        const Matrix toBefore = run.toPage * before->toPage.Inverted();
        const Point start = toBefore.Apply(Point{glyphs[0].start, 0}),
                    end = toBefore.Apply(Point{glyphs[count - 1].end, 0});
        std::vector<TextGlyph> widened(before->glyphs.begin(), before->glyphs.end());
        TextGlyph& last = widened.back();
        const double em = before->fontSize * before->font->em;
        // With an em of 10 the glyphs must begin within 1 of the end of the last glyph and at most
        // 6.5 above or below its baseline. They must also reach beyond that end, so a letter can
        // only grow.
        if (std::abs(start.x - last.end) > kNear * em || std::abs(start.y) > kHigh * em || end.x <= last.end) return;
        last.end = static_cast<float>(end.x);
        session_.result.Store(*before, before->text, widened);
    }

    TextSession& session_;
    const ObjectSource source_;
    const IPtr<IPdfDict> resources_;
    const TextInterpreter* const outer_;  // of the stream that shows this one
    TextStateTracker tracker_;
    float groupOpacity_ = 1;    // which counts in all that the stream shows
    int32_t opIndex_ = -1;      // within the page's own content
    std::optional<Rect> path_;  // the box of the one that is being built
    bool clips_ = false;
    bool isGroupBlended_ = false;  // or masked; so is all that the stream shows
    // Names are kept for this stream alone, since another may give the same name to something
    // else. The keys are views, so the names that they refer to must outlive the interpreter.
    std::unordered_map<std::string_view, const RunFont*> fonts_;
    std::unordered_map<std::string_view, StateParameters> graphicsStates_;
    std::unordered_map<std::string_view, const ColorSpace*> colorSpaces_;
    std::unordered_map<std::string_view, Rgb> patterns_;

    // Depths of marked content count from 1.
    size_t markedDepth_ = 0, hiddenFrom_ = 0, watermarkFrom_ = 0;
    // A depth of 0 means that no such content is open, here as in actual_.
    struct {
        size_t depth = 0;
        TextRun::Order order = TextRun::Order::Unknown;
    } line_;
    struct {
        size_t depth = 0, firstRun = 0;
        int32_t opIndex = -1;
        std::u16string text;
    } actual_;
};

size_t CountStrings(const PsrContent& content) {
    size_t count = 0;
    // Numbers usually stand between the strings of an array, so about half of its items, rounded
    // up, are strings: five items give three.
    for (const PsrOp& op : content.ops) count += ShowsText(op.op) ? (ShownItems(op).size() + 1) / 2 : 0;
    // This is merely room set aside in advance. More runs than 20,000,000 / 24 = 833,333 could not
    // be paid for, so a huge stream does not reserve more than that.
    return std::min<size_t>(count, kWorkOfPage / kWorkOfRun);
}

// Some programs name a colour for a text box that they don't paint: what is below can be read.
bool FillsAnything(const PsrContent& content) {
    return std::ranges::any_of(content.ops, [](const PsrOp& op) {
        // Relies on the filling operators standing together in the enumeration, those that fill
        // and stroke included. A stroke alone covers nothing and does not count.
        return op.op >= PsrOperator::Fill && op.op <= PsrOperator::CloseFillStrokeEvenOdd;
    });
}

// What a field says when it is on. A single letter may be its tick: many fonts have that as "4" or "X".
bool HasWord(std::span<const TextRun> runs) {
    ptrdiff_t letters = 0;
    for (const TextRun& run : runs) letters += std::ranges::count_if(run.text, base::IsLetterOrDigit);
    // Counted over all runs together, so two letters shown one by one are a word, while "4" alone
    // or no text at all is not.
    return letters > 1;
}

}  // namespace

std::shared_ptr<const PageText> CollectTextRuns(const PageContent& page, std::shared_ptr<const PsrContent> ops,
                                                ObjectCache& cache, const TextOptions& options) {
    auto result = std::make_shared<PageText>();
    result->visibleBox = page.geometry.VisibleBox();
    result->runs.reserve(CountStrings(*ops));
    TextSession session{*result, cache, options};
    TextInterpreter(session, page.source, page.resources, {}).InterpretTextOps(*ops);
    // The observer follows the page's own content and what that shows, but not the extra forms.
    session.options.observer = nullptr;
    for (const ExtraForm& extra : options.above) {
        // Counted up even for an entry without a form, so that the number always leads back to its
        // place in the options.
        ++session.annotation;
        const size_t first = result->runs.size();
        if (extra.whiteBox && FillsAnything(*StreamContent(cache, extra.source, extra.form)))
            result->whiteBoxes.push_back({*extra.whiteBox, session.annotation});
        TextGState state;
        state.ctm = extra.toUser;
        // The page's resources are of no use to a form out of another file.
        const bool isOfPage = extra.source.File() == page.source.File();
        TextInterpreter forms(session, extra.source, isOfPage ? page.resources : IPtr<IPdfDict>(), state);
        if (extra.form) forms.ShowForm(extra.form);
        if (extra.tick && !HasWord(std::span(result->runs).subspan(first))) {
            // The form's runs are the last ones, so cutting off the end removes just these. None
            // of them is still waiting for characters, as the marked content of the form was
            // closed with its stream.
            result->runs.resize(first);
            result->ticks.push_back(*extra.tick);
        }
    }
    result->contents.push_back(std::move(ops));
    // These work on the finished page, so they come after the extra forms and see the runs of
    // annotations, too.
    SlopeRecognisedWords(*result);
    FindHangingSigns(*result);
    TickLetters(*result);
    return result;
}

}  // namespace tavro
