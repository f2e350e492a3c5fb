/*
 * Draws page stamps, headers and footers on the chosen pages for as long as a PageStamps object
 * lives, then puts the document back. Its constructor takes a snapshot of each page before
 * StampPage draws on it, and the destructor of Before restores pages, drawing state, font and
 * graphics states. StampPage opens the page and sets coordinates that follow the page as it is
 * shown, with y upwards, before it calls StampBatesNumbers and StampHeaderFooter, which fill the
 * placeholders in their texts and draw them.
 */
#include "engine/authoring/page_stamps.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>
#include <utility>
#include <vector>

#include "engine/document/pages/content_snapshot.h"
#include "engine/document/records/drawing_state.h"
#include "engine/document/records/font_records.h"
#include "engine/document/records/resource_records.h"
#include "engine/generate/document_fonts.h"
#include "engine/generate/drawing.h"
#include "engine/generate/graphics_states.h"
#include "engine/generate/line_breaking.h"
#include "engine/generate/text_writing.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

constexpr double kLineHeight = 1.2, kDegree = std::numbers::pi / 180;
constexpr int32_t kFillClosed = 3, kStrokeClosed = 4, kFilledText = 0, kStrokedText = 1;
enum StampShape : int32_t { kRectangle = 1, kRounded = 2, kCircle = 3, kEllipse = 4 };

std::u16string Digits(int64_t number, size_t atLeast = 1) {
    const std::string digits = std::to_string(number);
    // Digits(42, 6) gives 000042. The min keeps the count of zeros from wrapping below 0 when the
    // number is longer than asked, as in Digits(1234, 2).
    return base::DecodeUtf8(std::string(atLeast - std::min(atLeast, digits.size()), '0') + digits);
}

std::u16string ReplacePlaceholderNoCase(std::u16string text, std::u16string_view token, const std::u16string& value) {
    const auto isSame = [](char16_t given, char16_t lower) { return base::FoldCase(given) == base::FoldCase(lower); };
    for (size_t at = 0; at + token.size() <= text.size();) {
        const bool isHere = std::equal(token.begin(), token.end(), text.begin() + static_cast<ptrdiff_t>(at), isSame);
        if (isHere) text.replace(at, token.size(), value);
        // Going on behind the inserted value keeps a value that contains the token from being
        // replaced again without end.
        at += isHere ? value.size() : 1;
    }
    return text;
}

// A run of one letter.
std::optional<std::u16string> FormatDateToken(std::u16string_view token, const base::LocalTime& now) {
    if (token == u"yy") return Digits(now.year % 100, 2);
    if (token == u"yyyy") return Digits(now.year, 4);
    if (token == u"m" || token == u"mm") return Digits(now.month, token.size());
    if (token == u"d" || token == u"dd") return Digits(now.day, token.size());
    return std::nullopt;
}

// A date by a pattern of tokens with signs between them; nothing for any other text.
std::optional<std::u16string> FormatDate(std::u16string_view pattern, const base::LocalTime& now) {
    std::u16string date;
    for (size_t at = 0, end; at < pattern.size(); at = end) {
        // A run ends where the character changes, so dd.mm.yy is read as dd, a dot, mm, a dot, yy.
        end = std::min(pattern.find_first_not_of(pattern[at], at), pattern.size());
        const std::u16string_view run = pattern.substr(at, end - at);
        // Signs are copied, but a run of letters or digits that is no token refuses the whole
        // pattern, so that [draft] stays as it was written.
        const auto part = base::IsLetterOrDigit(run[0]) ? FormatDateToken(run, now) : std::u16string(run);
        if (!part) return std::nullopt;
        date += *part;
    }
    // A pattern of signs alone, or an empty one, comes out unchanged and counts as no date.
    return date == pattern ? std::nullopt : std::optional(date);
}

std::vector<TextLine> LinesOf(std::u16string_view text) {
    return BreakIntoLines(text, HUGE_VAL, [](std::u16string_view) { return 0.0; });
}

std::u16string StampText(const StampedPage& page, const PageStampSettings& settings) {
    // [bates] passes through here untouched, as its letters are no date tokens. The number is
    // added afterwards, so placeholders in prefix or suffix are not filled.
    const std::u16string text = FillPlaceholders(settings.text, page, base::LocalTimeNow());
    if (!settings.numbered) return text;
    // With firstNumber 100, prefix A and 6 digits, the third page gets A000102.
    const std::u16string number =
        settings.prefix +
        Digits(settings.firstNumber + page.number - 1, static_cast<size_t>(std::clamp(settings.digits, 1, 20))) +
        settings.suffix;
    const std::u16string filled = ReplacePlaceholderNoCase(text, u"[bates]", number);
    return filled != text ? filled : text.empty() ? number : text + u"\n" + number;
}

// One stamp in the current font. Shape and lines are drawn around the origin.
class Stamp {
  public:
    // TextWidth measures in the document's current font, so the font must be set before a Stamp is
    // made. The settings are kept by reference and must outlive it.
    Stamp(TTavroPdfDoc& doc, const PageStampSettings& settings, std::u16string_view text)
        : doc_(doc), settings_(settings), lines_(LinesOf(text)) {
        for (const TextLine& line : lines_) textWidth_ = std::max(textWidth_, TextWidth(doc, line.text));
        const double textHeight = static_cast<double>(lines_.size()) * kLineHeight * settings.fontSize;
        const double padding = HasShape() ? settings.fontSize / 2 : 0;
        width_ = textWidth_ + padding;
        height_ = textHeight + padding;
        // A round shape goes around the corners of the text.
        if (settings.shape == kCircle) width_ = height_ = std::hypot(textWidth_, textHeight);
        // An ellipse with the proportions of the text passes through its corners when both axes
        // grow by the root of 2: text of 100 by 20 gets about 141 by 28.
        if (settings.shape == kEllipse) {
            width_ = textWidth_ * std::numbers::sqrt2;
            height_ = textHeight * std::numbers::sqrt2;
        }
    }

    // The box around the stamp after its rotation, with the centre at the origin.
    // StampBatesNumbers places the stamp by its size, so that a turned one keeps the margin too.
    Rect TurnedBox() const { return Turn({}).Apply(Rect{-width_ / 2, -height_ / 2, width_ / 2, height_ / 2}); }

    void DrawStampAt(Point centre) {
        // Later parts cover earlier ones, so the order runs from the back to the front.
        if (HasShape()) DrawStampBox(centre);
        if (settings_.hasShadow) DrawShadow(centre);
        if (settings_.hasFill) {
            SetPaint(true, settings_.fill, settings_.fillOpacity);
            DrawStampLines(centre);
        }
        if (settings_.hasOutline) DrawOutline(centre);
    }

  private:
    bool HasShape() const {
        return settings_.shape >= kRectangle && settings_.shape <= kEllipse &&
               (settings_.shapeIsFilled || settings_.shapeHasBorder);
    }

    Matrix Turn(Point centre) const {
        const double cosine = std::cos(settings_.rotation * kDegree), sine = std::sin(settings_.rotation * kDegree);
        return {cosine, sine, -sine, cosine, centre.x, centre.y};
    }

    void SetStampOpacity(double opacity) {
        // The blend mode is in the same state as the opacity, so the first call has to write one
        // even when the opacity is 1. After that, a state is written only when the opacity
        // changes.
        const bool needsBlending = settings_.blendMode != 0 && !opacity_;
        if (opacity == opacity_.value_or(1) && !needsBlending) return;
        ExtGStateSettings state;
        state.fillAlpha = state.strokeAlpha = opacity;
        state.blendMode = settings_.blendMode;
        SetExtGState(doc_, CreateExtGState(doc_, state));
        opacity_ = opacity;
    }

    void SetPaint(bool fill, const PageStampSettings::Paint& paint, double opacity) {
        SetStampOpacity(opacity < 0 ? settings_.opacity : opacity);
        int32_t& mode = fill ? doc_.drawing->fillColorMode : doc_.drawing->strokeColorMode;
        // The colour mode lives in the document, so the paint's own mode is put there for this one
        // call and taken back below. A negative mode keeps the document's.
        const int32_t documentMode = std::exchange(mode, paint.colorMode < 0 ? mode : paint.colorMode);
        fill ? SetFillColor(doc_, paint.color) : SetStrokeColor(doc_, paint.color);
        mode = documentMode;
    }

    void DrawStampShape(int32_t paintingCode) {
        const double x = -width_ / 2, y = -height_ / 2, radius = settings_.cornerRadius;
        if (settings_.shape == kRectangle) DrawRectangle(doc_, x, y, width_, height_, paintingCode);
        if (settings_.shape == kRounded) RoundRect(doc_, x, y, width_, height_, radius, radius, paintingCode);
        if (settings_.shape >= kCircle) Ellipse(doc_, x, y, width_, height_, paintingCode);
    }

    void DrawStampBox(Point centre) {
        // RestoreGraphicsState takes back the opacity that the box has set, so opacity_ must go
        // back with it. Otherwise text that wants the box's opacity would be taken to have it
        // already.
        const std::optional<double> opacity = opacity_;
        SaveGraphicsState(doc_);
        ConcatTransform(doc_, Turn(centre));
        if (settings_.shapeIsFilled) {
            SetPaint(true, settings_.shapeFill, settings_.shapeOpacity);
            DrawStampShape(kFillClosed);
        }
        if (settings_.shapeHasBorder) {
            SetPaint(false, settings_.shapeBorder, settings_.shapeOpacity);
            SetLineWidth(doc_, settings_.borderWidth);
            DrawStampShape(kStrokeClosed);
        }
        RestoreGraphicsState(doc_);
        opacity_ = opacity;
    }

    void DrawStampLines(Point centre) {
        const double size = settings_.fontSize, lineHeight = kLineHeight * size;
        // The block of lines is centred on the origin, and 0.35 of the size moves the baselines
        // down so that the letters, not their baselines, are about in the middle. Two lines at
        // size 10 stand at 2.5 and -9.5.
        double y = static_cast<double>(lines_.size() - 1) * lineHeight / 2 - 0.35 * size;
        for (const TextLine& line : lines_) {
            const double width = TextWidth(doc_, line.text);
            const double x = settings_.alignment == 1   ? -width / 2
                             : settings_.alignment == 2 ? textWidth_ / 2 - width
                                                        : -textWidth_ / 2;
            // The shift comes before the turn, so that the lines rotate as one block around the
            // centre.
            WriteTextMatrix(doc_, Matrix::Translate(x, y) * Turn(centre), line.text);
            y -= lineHeight;
        }
    }

    void DrawShadow(Point centre) {
        SetPaint(true, settings_.shadow, settings_.shadowOpacity);
        const double angle = settings_.shadowAngle * kDegree, half = settings_.shadowSpread / 2;
        const double x = centre.x + std::cos(angle) * settings_.shadowDistance;
        const double y = centre.y + std::sin(angle) * settings_.shadowDistance;
        // A spread thickens the shadow with four more copies: spread 2 puts them 1 to the left,
        // right, below and above.
        if (half > 0) {
            for (const Point at : {Point{x - half, y}, {x + half, y}, {x, y - half}, {x, y + half}}) DrawStampLines(at);
        }
        DrawStampLines({x, y});
    }

    void DrawOutline(Point centre) {
        SetPaint(false, settings_.outline, settings_.outlineOpacity);
        SetLineWidth(doc_, settings_.outlineWidth);
        SetLineCap(doc_, settings_.lineCap);
        SetLineJoin(doc_, settings_.lineJoin);
        SetMiterLimit(doc_, settings_.miterLimit);
        if (!settings_.dashPattern.empty()) SetLineDashPattern(doc_, base::EncodeUtf8(settings_.dashPattern), 0);
        SetTextRenderMode(doc_, kStrokedText);
        DrawStampLines(centre);
        SetTextRenderMode(doc_, kFilledText);
    }

    TTavroPdfDoc& doc_;
    const PageStampSettings& settings_;
    const std::vector<TextLine> lines_;
    double textWidth_ = 0, width_ = 0, height_ = 0;
    std::optional<double> opacity_;  // that was set last
};

void StampPage(TTavroPdfDoc& doc, TTavroPdfPage& target, int32_t number, int32_t count) {
    constexpr double kHeaderGap = 12, kFooterBaseline = 14;
    const PageGeometry geometry = target.Geometry();
    const StampedPage page{geometry.Width(), geometry.Height(), number, count};
    const Rect media = target.mediaBox.value_or(Rect{});
    doc.openPage = target.Index();
    target.drawnOn = false;  // whatever was drawn before is set apart
    // Stamps count y upwards from the bottom of the page as shown. The first matrix flips that for
    // ShownToUser: on a page 800 high, y 14 becomes 786.
    ConcatTransform(
        doc, Matrix{1, 0, 0, -1, 0, page.height} * geometry.ShownToUser() * Matrix::Translate(-media.x0, -media.y0));
    target.writer->state = {};

    const AuthoringRecords& settings = *doc.authoring;
    if (settings.pageStamp.IsActive()) StampBatesNumbers(doc, page, settings.pageStamp);
    // The number is the place among the chosen pages, from 1, and not the index in the document.
    if (settings.header.enabled && number >= settings.header.firstPage) {
        StampHeaderFooter(doc, page, page.height - settings.header.fontSize - kHeaderGap, settings.header);
    }
    if (settings.footer.enabled && number >= settings.footer.firstPage) {
        StampHeaderFooter(doc, page, kFooterBaseline, settings.footer);
    }
}

}  // namespace

std::u16string FillPlaceholders(std::u16string_view given, const StampedPage& page, const base::LocalTime& now) {
    std::u16string text = ReplacePlaceholderNoCase(std::u16string(given), u"[pages]", Digits(page.count));
    text = ReplacePlaceholderNoCase(text, u"[page]", Digits(page.number));
    for (size_t open = text.find(u'['); open != text.npos; open = text.find(u'[', open + 1)) {
        const size_t close = text.find_first_of(u"[]", open + 1);
        // When a second '[' comes before the ']', the search goes on from that one, so in "[x
        // [dd]" the date is still found.
        if (close == text.npos || text[close] != u']') continue;
        if (const auto date = FormatDate(text.substr(open + 1, close - open - 1), now))
            text.replace(open, close - open + 1, *date);
    }
    return text;
}

void StampBatesNumbers(TTavroPdfDoc& doc, const StampedPage& page, const PageStampSettings& settings) {
    // A number that is asked for must not be missing for want of a font.
    if (SetFont(doc, base::EncodeUtf8(settings.fontName), 0, settings.fontSize, settings.embedFont) <= 0) {
        SetFont(doc, "Helvetica", 0, settings.fontSize, settings.embedFont);
    }
    Stamp stamp(doc, settings, StampText(page, settings));
    const Rect box = stamp.TurnedBox();
    // Gives the centre of the stamp along one side: in a room of 600 with margin 36 and size 100,
    // share 0 gives 86, 0.5 gives 300 and 1 gives 514.
    const auto place = [&](double share, double room, double size) {
        return settings.margin + size / 2 + share * (room - 2 * settings.margin - size);
    };
    SaveGraphicsState(doc);
    stamp.DrawStampAt({place(settings.across, page.width, box.Width()), place(settings.up, page.height, box.Height())});
    RestoreGraphicsState(doc);
}

void StampHeaderFooter(TTavroPdfDoc& doc, const StampedPage& page, double baseline,
                       const RunningTextSettings& settings) {
    constexpr double kMargin = 36;
    const double lineHeight = kLineHeight * settings.fontSize;
    SetFont(doc, "Helvetica", 0, settings.fontSize, true);
    SaveGraphicsState(doc);
    SetFillColor(doc, settings.color);
    // The share tells how much of the spare width lies before the text: 0 starts at the left
    // margin, 1 ends at the right one.
    for (const auto& [text, share] :
         {std::pair{&settings.left, 0.0}, {&settings.centre, 0.5}, {&settings.right, 1.0}}) {
        const std::vector<TextLine> lines = LinesOf(FillPlaceholders(*text, page, base::LocalTimeNow()));
        // More lines grow away from the edge.
        double y =
            baseline < page.height / 2 ? baseline + (static_cast<double>(lines.size()) - 1) * lineHeight : baseline;
        // In a footer of three lines at size 10 the baselines are 38, 26 and 14; a header begins
        // at its baseline and goes down.
        for (const TextLine& line : lines) {
            WriteText(doc, kMargin + share * (page.width - 2 * kMargin - TextWidth(doc, line.text)), y, line.text);
            y -= lineHeight;
        }
    }
    RestoreGraphicsState(doc);
}

struct PageStamps::Before {
    explicit Before(TTavroPdfDoc& stamped) : doc(stamped) {
        // The members are ready before this body runs, so drawing already holds the old state and
        // the document a new one; only the colour modes carry over.
        doc.drawing->fillColorMode = drawing.fillColorMode;
        doc.drawing->strokeColorMode = drawing.strokeColorMode;
    }
    ~Before() {
        for (const ContentSnapshot& page : pages) page.Restore(doc);
        *doc.drawing = std::move(drawing);
        doc.isOpen = isOpen;
        doc.openPage = openPage;
        doc.fonts->current = font;
        // Drops the graphics states that the stamps added, which lie behind those that were there
        // before.
        doc.resources->extGStates.resize(stateCount);
    }

    TTavroPdfDoc& doc;
    DrawingState drawing = std::exchange(*doc.drawing, {});
    const bool isOpen = std::exchange(doc.isOpen, true);
    const int32_t openPage = doc.openPage, font = doc.fonts->current;
    const size_t stateCount = doc.resources->extGStates.size();
    std::vector<ContentSnapshot> pages;
};

PageStamps::PageStamps(TTavroPdfDoc& doc, const PageChoice& pages) {
    // With nothing to stamp before_ stays null, and the destructor has nothing to restore.
    if (!doc.authoring->pageStamp.IsActive() && !doc.authoring->header.enabled && !doc.authoring->footer.enabled)
        return;
    before_ = std::make_unique<Before>(doc);
    int32_t number = 0;
    for (const int32_t index : pages.Order()) {
        // The snapshot must be taken before the page is drawn on, or the stamps would stay in the
        // document.
        before_->pages.emplace_back(doc, *doc.PageAt(index));
        StampPage(doc, *doc.PageAt(index), ++number, static_cast<int32_t>(pages.Order().size()));
    }
}

// Defaulted here, where Before is complete, as its unique_ptr needs. This is the moment at which
// the stamps go away.
PageStamps::~PageStamps() = default;

}  // namespace tavro
