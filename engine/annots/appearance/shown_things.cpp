/*
 * Replays an annotation's appearance stream through the text interpreter, tallies what it paints,
 * and holds that tally against what the annotation's entries say. An observer gathers path counts,
 * colours, stroke widths, opacity and text while the operators run. WhatFormShows wraps this in
 * the object cache, so the questions after it can each ask for the tally without caring who asked
 * first. The answers tell whether a picture could be drawn anew from the entries, and which facts
 * only the picture holds.
 */
#include "engine/annots/appearance/shown_things.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "engine/annots/annotation_entries.h"
#include "engine/annots/appearance_text.h"
#include "engine/annots/free_text_entries.h"
#include "engine/annots/measurements.h"
#include "engine/api/annotation_figures.h"
#include "engine/content/operators/cached_values.h"
#include "engine/content/reading/text_interpreter.h"
#include "engine/document/annotations.h"
#include "engine/document/values/values.h"
#include "engine/fonts/system/standard_fonts.h"
#include "platform/base/system_fonts.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

using enum PsrOperator;

constexpr int32_t kBlack = 0, kWhite = 0xFFFFFF;

bool IsOneOf(PsrOperator op, std::initializer_list<PsrOperator> operators) {
    return std::ranges::count(operators, op) > 0;
}

// Opacity, blending and the matrix come from the interpreter's state, while colours, line width
// and dashes are followed here on a stack of pens. The stack is never empty: it starts with one
// pen, Q pops only what a q of the same form pushed, and EndForm takes off just what BeginForm and
// open q's put there.
class Looker final : public ContentObserver {
  public:
    ShownThings shown;

    void Operation(const PsrOp& op, const TextGState& state, const Matrix&, std::span<const TextRun> runs) override {
        FollowState(op);
        // Neither operator paints the current path, so they are noted apart from the fills and
        // strokes below.
        if (IsOneOf(op.op, {Shading, InlineImage})) shown.hasImage = true;
        // Closing a path adds no line here: a box made of one move, three lines and a close counts
        // 3, and one whose fourth side is drawn counts 4.
        lines_ += op.op == LineTo;
        curves_ += IsOneOf(op.op, {CurveTo, CurveToV, CurveToY});
        rectangles_ += op.op == Rectangle;
        const bool fills =
            IsOneOf(op.op, {Fill, FillEvenOdd, FillStroke, FillStrokeEvenOdd, CloseFillStroke, CloseFillStrokeEvenOdd});
        const bool strokes = IsOneOf(
            op.op, {Stroke, CloseStroke, FillStroke, FillStrokeEvenOdd, CloseFillStroke, CloseFillStrokeEvenOdd});
        if (fills) shown.fillColors.insert(pens_.back().fill);
        if (strokes) {
            // Widths are kept as they appear on the page: a pen of 2 under a matrix that halves
            // everything counts as 1.
            const double width = pens_.back().width * state.ctm.MeanScale();
            // The first stroke sets the thinnest width outright, because the initial 0 would win
            // against any width. The empty colour set marks that first stroke, so the colour must
            // be inserted after this line.
            shown.thinnest = shown.strokeColors.empty() ? width : std::min(shown.thinnest, width);
            shown.widest = std::max(shown.widest, width);
            shown.strokeColors.insert(pens_.back().stroke);
        }
        // Segments join the totals only when their path is painted. Those of a path that ends
        // without paint, such as one used for clipping, are dropped below.
        if (fills || strokes) {
            shown.isBlended |= state.isBlended;
            shown.isDashed |= strokes && pens_.back().isDashed;
            ++shown.paths;
            shown.lines += lines_;
            shown.curves += curves_;
            shown.rectangles += rectangles_;
        }
        // Image() is given no state, so the latest fill opacity is remembered for it.
        opacity_ = state.fillOpacity;
        if (fills || !runs.empty() || IsOneOf(op.op, {Shading, InlineImage})) NoteOpacity(state.fillOpacity);
        if (strokes) NoteOpacity(state.strokeOpacity);
        if (fills || strokes || op.op == EndPath) lines_ = curves_ = rectangles_ = 0;
        for (const TextRun& run : runs) LookAtText(run);
    }
    void Image(const Matrix&, bool) override {
        shown.hasImage = true;
        NoteOpacity(opacity_);
    }
    // The form inherits the current pen, but counts its open q from 0, so that a surplus Q inside
    // it cannot pop a pen of its caller.
    void BeginForm(const Matrix&, const std::optional<Rect>&) override {
        pens_.push_back(pens_.back());
        pens_.back().saved = 0;
    }
    void EndForm() override {
        while (pens_.back().saved) pens_.pop_back();
        // With two q left open the loop removes the pens whose count is 2 and 1. The one with 0 is
        // the copy that BeginForm made, and it goes here.
        pens_.pop_back();
    }

  private:
    struct Pen {
        int32_t stroke = kBlack, fill = kBlack;
        double width = 1;
        bool isDashed = false;
        size_t saved = 0;  // how many q stand open in its form
    };

    void FollowState(const PsrOp& op) {
        Pen& pen = pens_.back();
        // Only numbers are passed on, not names such as a pattern's. Where they make no plain
        // colour, the pen keeps its earlier one and the form counts as having an image, which
        // tells later checks that the colours are not the whole story.
        const auto setColor = [&](int32_t& color) {
            std::vector<double> components;
            for (const PsrOperand& operand : op.operands) {
                if (operand.kind == PsrOperandKind::Number) components.push_back(operand.Number());
            }
            const std::optional<int32_t> packed = PackedColor(components);
            if (packed) color = *packed;
            shown.hasImage |= !packed;
        };
        if (op.op == Save) {
            pens_.push_back(Pen(pen));
            // The push may move the vector's storage and leave `pen` dangling, so the count is
            // raised through back().
            ++pens_.back().saved;
        } else if (op.op == Restore && pen.saved) {
            pens_.pop_back();
        } else if (op.op == LineWidth) {
            pen.width = OperandNumberOr(op, 0, 1);
        } else if (op.op == Dash) {
            // "[3 2] 0 d" makes dashes, and "[] 0 d" goes back to a solid line.
            pen.isDashed = !op.operands.empty() && !op.operands[0].Items().empty();
        } else if (IsOneOf(op.op, {StrokeGray, StrokeRgb, StrokeCmyk, StrokeColor, StrokeColorN})) {
            setColor(pen.stroke);
        } else if (IsOneOf(op.op, {FillGray, FillRgb, FillCmyk, FillColor, FillColorN})) {
            setColor(pen.fill);
        }
    }

    void NoteOpacity(float opacity) { shown.opacity = std::max(shown.opacity, opacity); }

    void LookAtText(const TextRun& run) {
        // The order of codes matters: 1 then 2 gives 33, 2 then 1 gives 63. The sum wraps at 32
        // bits, and the cast keeps bytes above 127 from counting as negative. Blank runs are
        // included, as this stands before the return below.
        for (const char code : run.raw) shown.codes = 31 * shown.codes + static_cast<uint8_t>(code);
        // A blank run leaves the end of the latest text untouched, so the next gap is measured
        // from the last visible words and blanks are not counted twice.
        if (run.text.find_first_not_of(u" \t\r\n") == run.text.npos) return;
        const std::string& name = run.font && run.font->face ? run.font->face->BaseName() : shown.font;
        // Font and object number belong to the first visible text, so both must be set before the
        // text grows.
        if (shown.text.empty()) shown.font = name;
        if (shown.text.empty()) shown.fontObject = run.font ? run.font->tableObject : 0;
        // The gap depends on where the previous run ended, so it is found before the three fields
        // below move on to this run.
        shown.text += GapBefore(run);
        shown.text += run.text;
        end_ = run.toPage;
        advance_ = run.advance;
        fontSize_ = run.fontSize;
        // Weight and slant are read from the font's name. A size of 12.04 becomes 120 tenths,
        // which lets tiny differences fall together in the set.
        shown.textLooks.insert({pens_.back().fill, static_cast<int32_t>(std::lround(run.size * 10)),
                                ContainsIgnoreCase(name, {"bold", "black"}), SaysItalic(name)});
    }

    // What stands between two pieces of text as they are seen.
    const char16_t* GapBefore(const TextRun& run) const {
        constexpr double kNextLine = 0.5, kBlank = 0.15;  // in font sizes
        if (shown.text.empty() || !end_.IsInvertible()) return u"";
        // The start of this run is expressed in the previous run's own coordinates, so rotated
        // text works as well. With font size 10 and an advance of 40, a start at x = 41 joins
        // directly, one at 42 gets a blank, and one more than 5 above or below begins a new line.
        const Point start = end_.Inverted().Apply(Point{run.X(), run.Y()});
        if (std::abs(start.y) > kNextLine * fontSize_) return u"\n";
        return std::abs(start.x - advance_) > kBlank * fontSize_ ? u" " : u"";
    }

    std::vector<Pen> pens_{Pen()};
    Matrix end_;  // of the latest text
    double advance_ = 0, fontSize_ = 0;
    float opacity_ = 1;                                // with which an image is drawn
    int32_t lines_ = 0, curves_ = 0, rectangles_ = 0;  // of the path that is being made
};

// Compares the three colour bytes one by one: 0x000000 and 0x060606 are alike, 0x000000 and
// 0x000007 are not. Higher bits are ignored, so kNoColor has to be ruled out before asking.
bool IsLike(int32_t a, int32_t b) {
    constexpr int kTolerance = 6;  // colours are converted and rounded
    for (const int shift : {0, 8, 16}) {
        if (std::abs((a >> shift & 0xFF) - (b >> shift & 0xFF)) > kTolerance) return false;
    }
    return true;
}

// An empty set passes. If all expected colours are kNoColor, a single painted colour is enough to
// fail.
bool HasOnly(const std::set<int32_t>& colors, std::initializer_list<int32_t> expected) {
    return std::ranges::all_of(colors, [&](int32_t color) {
        return std::ranges::any_of(expected, [&](int32_t each) { return each != kNoColor && IsLike(color, each); });
    });
}

bool HasSome(const std::set<int32_t>& colors, int32_t wanted) {
    return std::ranges::any_of(colors, [&](int32_t color) { return IsLike(color, wanted); });
}

// Drops control characters and no-break spaces too, so the gaps and line breaks that GapBefore
// worked out do not affect a comparison of words.
std::u16string WithoutBlanks(std::u16string text) {
    std::erase_if(text, [](char16_t c) { return c <= u' ' || c == 0xA0; });
    return text;
}

bool IsFontAtHand(const std::string& baseFont) {
    if (IsStandardFamily(baseFont) || IsBase14Name(baseFont) || IsBase14Name(MapToBase14Name(baseFont, 0))) return true;
    // Cuts off the style: "Georgia-Bold" and "Georgia,Bold" are both looked up as "Georgia".
    std::string family = baseFont.substr(0, baseFont.find_first_of("-,"));
    if (base::FindSystemFont(family, false, false, true)) return true;
    for (size_t i = 1; i < family.size(); ++i) {  // "DejaVuSerif"
        const auto isUpper = [&](size_t at) { return family[at] >= 'A' && family[at] <= 'Z'; };
        // Turns "DejaVuSerif" into "Deja Vu Serif". After an insertion the same capital is met
        // again one place further on, and the test for a blank before it stops a second insertion.
        // Capitals in a row stay together, as in "MSGothic".
        if (isUpper(i) && !isUpper(i - 1) && family[i - 1] != ' ') family.insert(i, 1, ' ');
    }
    return base::FindSystemFont(family, false, false, true).has_value();
}

// Whether a path of a shape is drawn as the shape's own kind is.
bool HasShapeOf(std::string_view subtype, const ShownThings& shown, bool isCloudy) {
    // One path may be painted twice, once for its area and once for its outline.
    constexpr int32_t kFillAndStroke = 2;
    // A cloudy edge has many segments of its own, so only the number of paths is checked.
    if (isCloudy) return shown.paths <= kFillAndStroke;
    if (subtype == "Square") return shown.paths <= kFillAndStroke && !shown.curves && shown.lines <= 4 * shown.paths;
    if (subtype == "Circle") return shown.paths <= kFillAndStroke && !shown.lines && !shown.rectangles;
    if (subtype == "Polygon") return shown.paths <= kFillAndStroke && !shown.curves;
    // Ink is expected as strokes alone: a filled area suggests a stroke of varying width drawn as
    // its outline. Line and PolyLine pass here and are judged by their colours and endings.
    return subtype != "Ink" || shown.fillColors.empty();
}

bool IsOtherDrawing(const ObjectSource& source, const IPtr<IPdfDict>& annotation, std::string_view subtype,
                    const ShownThings& shown) {
    constexpr double kWidthTolerance = 0.3;
    const AnnotBorder border = ReadAnnotBorder(source, annotation);
    const int32_t color = ColorEntry(source, annotation, "C"), interior = ColorEntry(source, annotation, "IC");
    const bool isLine = subtype == "Line" || subtype == "PolyLine";
    // Where there is text, it alone decides: if the words are known, widths and colours are not
    // compared.
    if (!shown.text.empty()) {
        // A measurement's result is calculated when it is drawn, and a caption stands in /Contents.
        const std::u16string text = WithoutBlanks(shown.text);
        const bool isKnown = text == WithoutBlanks(MeasuredText(source, annotation)) ||
                             (subtype == "Line" && GetBoolOr(source.ResolveKey(annotation, "Cap"), false) &&
                              text == WithoutBlanks(AnnotTextEntry(source, annotation, "Contents")));
        return !isKnown;
    }
    // The allowance is 30 percent of the border, but at least 0.3: a width of 1 accepts 0.7 to
    // 1.3, a width of 10 accepts 7 to 13. Both the thinnest and the widest stroke must fit, so a
    // swelling line is noticed.
    const double most = kWidthTolerance * std::max(border.width, 1.0);
    const bool hasOtherWidth = !shown.strokeColors.empty() && (std::abs(shown.thinnest - border.width) > most ||
                                                               std::abs(shown.widest - border.width) > most);
    // An outline may also be drawn as an area in its colour.
    const bool lacksOutline = !isLine && subtype != "Ink" && border.width > 0 && color != kNoColor &&
                              shown.strokeColors.empty() && !shown.fillColors.empty() &&
                              !HasSome(shown.fillColors, color);
    const auto [start, end] = ReadLineEndings(source, annotation);
    // Without endings a line has no area to fill, so fills beside its strokes are something the
    // entries do not mention. Fills alone may be the line itself, drawn as an area.
    const bool hasOtherEnds = isLine && start == kEndingNone && end == kEndingNone && !shown.strokeColors.empty() &&
                              !shown.fillColors.empty();
    // Strokes must have the colour of /C, or black for a line without one. Fills may have that of
    // /IC, and for lines also that of /C or white.
    return hasOtherWidth || lacksOutline || hasOtherEnds || (shown.isDashed && border.dashes.empty()) ||
           !HasOnly(shown.strokeColors, {color == kNoColor && isLine ? kBlack : color}) ||
           !HasOnly(shown.fillColors, {interior, isLine ? color : kNoColor, isLine ? kWhite : kNoColor}) ||
           !HasShapeOf(subtype, shown, border.cloudIntensity > 0);
}

bool IsLike(const ShownThings::TextLook& look, const TFreeTextStyle& style) {
    constexpr double kLeast = 0.75, kMost = 1.35;
    // Looks hold tenths of a point: for a style of 12, sizes from 9 to 16.2 still count as the
    // same.
    const double size = look.size / 10.0 / style.size;
    return IsLike(look.color, style.color) && size >= kLeast && size <= kMost;
}

// Some programs leave the colour and size of a text box's words to its picture.
bool HasOtherLook(const ObjectSource& source, const IPtr<IPdfDict>& annotation, const ShownThings& shown) {
    // Works in two steps: all looks must agree with one of them, and then that one stands for the
    // rest against the entries' style. It is the lowest in the set's order, by colour and then
    // size, not the one drawn first.
    if (shown.textLooks.empty()) return false;
    // Producers round sizes and colours anew for each line.
    const ShownThings::TextLook& first = *shown.textLooks.begin();
    const auto isAsFirst = [&](const ShownThings::TextLook& look) {
        // At 12 points, or 120 tenths, the allowance is 3.6, so 117 to 123 pass.
        return IsLike(look.color, first.color) && std::abs(look.size - first.size) <= 0.03 * first.size &&
               look.bold == first.bold && look.italic == first.italic;
    };
    return !std::ranges::all_of(shown.textLooks, isAsFirst) || !IsLike(first, ReadFreeTextStyle(source, annotation));
}

// Whether the rich text knows each look that words have.
bool KnowsLooks(const std::vector<FreeTextPart>& parts, const ShownThings& shown) {
    // True when no words are shown, and false when there are words but no parts.
    return std::ranges::all_of(shown.textLooks, [&](const ShownThings::TextLook& look) {
        return std::ranges::any_of(parts, [&](const FreeTextPart& part) {
            return IsLike(look, part.style) && look.bold == part.style.bold && look.italic == part.style.italic;
        });
    });
}

// Whether the picture of a text box shows words in another look, or words that its entries leave out.
bool IsOtherText(const ObjectSource& source, const IPtr<IPdfDict>& annotation, const ShownThings& shown) {
    const bool isUnsaid =
        !shown.textLooks.empty() && WithoutBlanks(AnnotTextEntry(source, annotation, "Contents")).empty();
    return isUnsaid || HasOtherLook(source, annotation, shown);
}

}  // namespace

// Without a form, or with one that bears kGeneratedKey, there is no foreign look to lose.
// Otherwise the form must be free of images, its font must be at hand or reusable from the
// document, and its looks must be either uniform and like the entries' style or all known to the
// rich text.
bool KeepsTextLook(ObjectCache& cache, const ObjectSource& source, const IPtr<IPdfDict>& annotation,
                   const IPtr<IPdfStreamObj>& form) {
    if (!form || form->Has(kGeneratedKey)) return true;
    const ShownThings& shown = *WhatFormShows(cache, source, form);
    const bool hasParts = KnowsLooks(ReadFreeTextParts(source, annotation), shown);
    const bool hasFont =
        shown.text.empty() || IsFontAtHand(shown.font) || EmbeddedTextFont(cache, source, annotation, form);
    return !shown.hasImage && hasFont && (hasParts || !HasOtherLook(source, annotation, shown));
}

// The form is run from a one-line page made up for it, so the interpreter enters it as it would on
// a real page. The tally is moved out of the observer once the run is over.
std::shared_ptr<const ShownThings> WhatFormShows(ObjectCache& cache, const ObjectSource& source,
                                                 const IPtr<IPdfStreamObj>& form) {
    const auto look = [&] {
        PageContent page;
        page.source = source;
        page.content = "/Fm Do";
        const IPtr<IPdfDict> forms = NewPdfDict();
        forms->Set("Fm", form);
        page.resources = NewPdfDict();
        page.resources->Set("XObject", forms);
        Looker looker;
        CollectTextRuns(page, ParseContentOps(page.content), cache, {.observer = &looker});
        return std::make_shared<const ShownThings>(std::move(looker.shown));
    };
    // The size reported to the cache is a flat estimate, not a measure of the strings and sets
    // inside.
    return cache.Get<ShownThings>(ObjectCache::Kind::Content, form, 1, look,
                                  [](const ShownThings&) { return sizeof(ShownThings) + 256; });
}

IPtr<IPdfObj> EmbeddedTextFont(ObjectCache& cache, const ObjectSource& source, const IPtr<IPdfDict>& annotation,
                               const IPtr<IPdfStreamObj>& form) {
    const std::string wanted = base::EncodeUtf8(ReadFreeTextStyle(source, annotation).font);
    // The form is run only if the entries name a font that is not at hand, which spares the work
    // in the common case.
    const auto shown = form && !wanted.empty() && !IsFontAtHand(wanted) ? WhatFormShows(cache, source, form) : nullptr;
    // A number of 0 gives nothing to refer to, and a font that is at hand under its own name need
    // not be taken from the document.
    if (!shown || !shown->fontObject || IsFontAtHand(shown->font)) return nullptr;
    const IPtr<IPdfObj> font = NewPdfRef(shown->fontObject, 0);
    const std::u16string text = AnnotTextEntry(source, annotation, "Contents");
    // Asked for the words of /Contents rather than those in the picture, since an embedded font is
    // often a subset with just the letters once drawn.
    return AppearanceText::ServesMost(*LoadedFont(cache, source, source.Resolve(font)), text) ? font : nullptr;
}

bool HasUnseenBackground(ObjectCache& cache, const ObjectSource& source, const IPtr<IPdfDict>& annotation,
                         const IPtr<IPdfStreamObj>& form) {
    const int32_t color = ColorEntry(source, annotation, "C");
    if (color == kNoColor || !form || form->Has(kGeneratedKey)) return false;
    const ShownThings& shown = *WhatFormShows(cache, source, form);
    // An image might be what paints the background, so a form with one is not said to lack it.
    return !shown.hasImage && !HasSome(shown.fillColors, color);
}

bool HasUnseenBorder(ObjectCache& cache, const ObjectSource& source, const IPtr<IPdfDict>& annotation,
                     const IPtr<IPdfStreamObj>& form) {
    if (!form || form->Has(kGeneratedKey) || annotation->Has("BS") || annotation->Has("Border")) return false;
    const ShownThings& shown = *WhatFormShows(cache, source, form);
    // A form without words is no evidence about the border, nor is one with an image, which could
    // contain it.
    return !shown.hasImage && !shown.text.empty() && shown.strokeColors.empty();
}

int32_t UnsaidFillOfEnds(ObjectCache& cache, const ObjectSource& source, const IPtr<IPdfDict>& annotation,
                         const IPtr<IPdfStreamObj>& form) {
    const std::string subtype = source.NameKey(annotation, "Subtype");
    // Forms with kGeneratedKey are examined here too, unlike in the neighbouring questions. An /IC
    // entry already states the fill, so nothing is left to find out.
    if (!form || annotation->Has("IC") || (subtype != "Line" && subtype != "PolyLine")) return kNoColor;
    const auto [start, end] = ReadLineEndings(source, annotation);
    if (!HasAreaToFill(start) && !HasAreaToFill(end)) return kNoColor;
    const std::shared_ptr<const ShownThings> shown = WhatFormShows(cache, source, form);
    const auto isOfLine = [&](int32_t color) { return HasSome(shown->strokeColors, color); };
    // A fill like one of the strokes is the evidence, but the colour returned is that of /C, which
    // may itself be kNoColor.
    return std::ranges::any_of(shown->fillColors, isOfLine) ? ColorEntry(source, annotation, "C") : kNoColor;
}

bool ShowsMoreThanEntries(ObjectCache& cache, const ObjectSource& source, const IPtr<IPdfDict>& annotation,
                          const IPtr<IPdfStreamObj>& form) {
    constexpr std::string_view kDrawings[] = {"Square", "Circle", "Polygon", "PolyLine", "Line", "Ink"};
    constexpr std::string_view kMarks[] = {"Highlight", "Underline", "StrikeOut", "Squiggly", "Caret"};
    if (!form || form->Has(kGeneratedKey)) return false;
    const std::string subtype = source.NameKey(annotation, "Subtype");
    const ShownThings& shown = *WhatFormShows(cache, source, form);
    if (subtype == "FreeText") {
        // Besides images and differing words, a font that is neither at hand nor reusable counts,
        // as new text could not be set in it.
        return shown.hasImage || IsOtherText(source, annotation, shown) ||
               (!shown.text.empty() && !IsFontAtHand(shown.font) && !EmbeddedTextFont(cache, source, annotation, form));
    }
    if (subtype == "Text" || subtype == "FileAttachment") {
        const std::string icon = source.NameKey(annotation, "Name");
        const bool isUsual = icon.empty() || icon == "PaperClip";
        // The name is turned into an index and back. A name that does not survive this has no icon
        // of its own here, so only the form shows the right one.
        return shown.hasImage || !shown.text.empty() ||
               (!isUsual && AnnotIconName(subtype, AnnotIconIndex(subtype, icon)) != icon);
    }
    // For marks on text, colours and paths are not compared; just an image or words count as more.
    if (std::ranges::count(kMarks, subtype)) return shown.hasImage || !shown.text.empty();
    // Subtypes that are in neither list end here with false.
    return std::ranges::count(kDrawings, subtype) &&
           (shown.hasImage || IsOtherDrawing(source, annotation, subtype, shown));
}

}  // namespace tavro
