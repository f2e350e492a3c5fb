/*
 * Draws marked-up text into a box as wrapped lines, going on to further pages if need be. The tags
 * are stripped first, leaving the bare text and a style for each code unit; the layout then breaks
 * that text into lines, splits a line into runs of one style and direction, and writes them from
 * left to right. Measuring and drawing both work through the document's current font, underline
 * and origin, so these change along the way and are put back when the layout object goes out of
 * scope.
 */
#include "engine/generate/rich_text.h"

#include <algorithm>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "engine/document/pages/pages.h"
#include "engine/document/records/drawing_state.h"
#include "engine/document/records/font_records.h"
#include "engine/fonts/system/standard_fonts.h"
#include "engine/generate/content_builder.h"
#include "engine/generate/document_fonts.h"
#include "engine/generate/drawing.h"
#include "engine/generate/line_breaking.h"
#include "engine/generate/text_writing.h"
#include "platform/base/text.h"
#include "platform/base/text_direction.h"

namespace tavro {
namespace {

struct RunStyle {
    int32_t font, color;
    bool underline;
    friend bool operator==(const RunStyle&, const RunStyle&) = default;
};

// A text without its mark-up.
struct StyledText {
    // As long as styles: both grow by one in the same step, so an index into one holds for the
    // other.
    std::u16string codes;
    std::vector<RunStyle> styles;  // of each code unit
    bool rightToLeft = false;
};

class MarkupReader {
  public:
    MarkupReader(TTavroPdfDoc& doc, const RunStyle& plain) : doc_(doc), plain_(plain) {}

    StyledText Read(std::u16string_view text) {
        // The closing bracket must lie within this window, so a tag has at most 79 characters; a
        // longer one stays in the text as typed.
        constexpr size_t kLongestTag = 80;
        RunStyle style = plain_;
        for (size_t at = 0; at < text.size(); ++at) {
            // A doubled bracket stands for a single one: the first is skipped, and the second is
            // appended below without being tried as a tag.
            if (text.substr(at).starts_with(u"[[")) {
                ++at;
            } else if (text[at] == u'[') {
                const size_t length = text.substr(at + 1, kLongestTag).find(u']');
                if (length != text.npos && ApplyTag(base::EncodeUtf8(text.substr(at + 1, length)))) {
                    style = CurrentStyle();
                    // With the loop's own step this lands behind the closing bracket: in "[b]x"
                    // the length is 1, so at goes from 0 to 2 and then to 3, the x.
                    at += length + 1;
                    continue;
                }
            }
            result_.codes += text[at];
            result_.styles.push_back(style);
        }
        // Leaves the reader empty, so a reader is good for one text.
        return std::move(result_);
    }

  private:
    // False for what is no tag.
    bool ApplyTag(const std::string& tag) {
        // The assignment is also the answer. The flag holds for the whole text wherever the tag
        // stands, and there is nothing to close.
        if (tag == "rtl") return result_.rightToLeft = true;
        if (tag.starts_with('/')) {
            // Closes the latest tag of that name whatever was opened since, so tags may overlap:
            // in "[b][i]x[/b]y" the y is still italic. A closing tag without an open one stays in
            // the text.
            const auto values = open_.find(tag.substr(1));
            if (values == open_.end()) return false;
            values->second.pop_back();
            // CurrentStyle takes the presence of a name as an open tag and reads the last of its
            // values, so no empty list may stay behind.
            if (values->second.empty()) open_.erase(values);
            return true;
        }
        const size_t equals = tag.find('=');
        const std::string name = tag.substr(0, equals);
        const bool isKnown =
            equals == tag.npos ? name == "b" || name == "i" || name == "u" : name == "font" || name == "color";
        // Without an equals sign npos + 1 wraps to 0 and the tag's own name is pushed; for b, i
        // and u only the number of values counts.
        if (isKnown) open_[name].push_back(tag.substr(equals + 1));
        return isKnown;
    }

    // Starts from the plain style each time and applies the open tags, so closing a tag brings
    // back what held before it.
    RunStyle CurrentStyle() {
        RunStyle style = plain_;
        style.underline |= open_.contains("u");
        if (open_.contains("color")) style.color = ParseTrimmedInt(open_["color"].back());
        if (!open_.contains("font") && !open_.contains("b") && !open_.contains("i")) return style;
        const FontRecord& plain = doc_.fonts->fonts[static_cast<size_t>(plain_.font)];
        const std::string family = open_.contains("font") ? open_["font"].back() : plain.requestedName;
        // Bold and italic of the plain font carry over to another family, and no tag switches them
        // off.
        const bool bold = open_.contains("b") || ContainsIgnoreCase(plain.fontName, {"bold"});
        const bool italic = open_.contains("i") || SaysItalic(plain.fontName);
        if (const int32_t font = AddFontByFamily(doc_, family, bold, italic); font >= 0) style.font = font;
        return style;
    }

    TTavroPdfDoc& doc_;
    const RunStyle plain_;
    std::map<std::string, std::vector<std::string>> open_;  // the values of the tags that are not closed yet
    StyledText result_;
};

struct TextBox {
    double x, y, width, height;
    TextAlignment alignment;
};

// Works with y up, whatever the document's origin is.
class TextLayout {
  public:
    // The members are set in the order of their declaration: text_ is read with plain_, which must
    // therefore stay declared before it.
    TextLayout(TTavroPdfDoc& doc, const TextBox& box, std::u16string_view text)
        : doc_(doc),
          box_(box),
          origin_(doc.drawing->origin),
          plain_{doc.fonts->current, CurrentContentBuilder(doc)->content.state.fillColor, doc.drawing->underline},
          text_(MarkupReader(doc, plain_).Read(text)) {}
    ~TextLayout() {
        Select(plain_);
        doc_.drawing->origin = origin_;
    }

    int32_t Draw() {
        int32_t lineCount = 0;
        // The parts to measure must be views into text_.codes, because SplitRuns finds their
        // styles by address.
        const auto measure = [this](std::u16string_view part) { return WidthOf(SplitRuns(part)); };
        BeginBox();
        for (const TextLine& line : BreakIntoLines(text_.codes, box_.width, measure)) {
            // With a height of 30 and lines of 12 the baselines lie 12, 24 and 36 below the top,
            // so the third line goes on a new page. The first is drawn even where the box is too
            // low for it.
            const bool isFull = lineCount > 0 && baseline_ < bottom_ && doc_.drawing->openTemplates.empty();
            if (isFull && !NewPageForOverflow()) break;
            DrawLayoutLine(line);
            baseline_ -= LineHeight();
            ++lineCount;
        }
        // The colour has to be restored by writing to the page, which the destructor doesn't do.
        ApplyRunStyle(plain_);
        return lineCount;
    }

  private:
    struct Run {
        std::u16string text;
        RunStyle style;
        std::vector<uint8_t> levels{};
    };

    // A leading below the font size is raised to it. At size 12, a leading of 10 gives 12, one of
    // 15 gives 15, and none gives 14.4.
    double LineHeight() const {
        constexpr double kUsualLeading = 1.2;
        const DrawingState& state = *doc_.drawing;
        return state.leading > 0 ? std::max(state.leading, state.fontSize) : kUsualLeading * state.fontSize;
    }

    // The top is found under the document's own origin; only then is the origin set to 0 for the
    // drawing. Repeated on each new page, whose height may differ.
    void BeginBox() {
        doc_.drawing->origin = origin_;
        const double top = CurrentContentBuilder(doc_)->At(box_.x, box_.y).y;
        doc_.drawing->origin = 0;
        bottom_ = box_.height > 0 ? top - box_.height : 0;
        baseline_ = top - LineHeight();
    }

    bool NewPageForOverflow() {
        constexpr int32_t kMostPages = 2000;
        if (++pageCount_ > kMostPages) return false;
        ApplyRunStyle(plain_);
        if (const auto onPageBreak = doc_.drawing->onPageBreak) {
            if (onPageBreak(doc_.drawing->pageBreakData, box_.x, baseline_, 0) < 0) return false;
        } else {
            CloseOpenPage(doc_);
            AddPage(doc_);
        }
        // The callback may have left no page open.
        if (!CurrentPage(doc_)) return false;
        BeginBox();
        return true;
    }

    std::vector<Run> SplitRuns(std::u16string_view part) const {
        const auto first = static_cast<size_t>(part.data() - text_.codes.data());
        std::vector<Run> runs;
        for (size_t i = 0; i < part.size(); ++i) {
            const RunStyle& style = text_.styles[first + i];
            if (runs.empty() || runs.back().style != style) runs.push_back({u"", style});
            runs.back().text += part[i];
        }
        return runs;
    }

    std::vector<Run> RunsFromLeft(const TextLine& line) const {
        const bool isForced = text_.rightToLeft && !line.rightToLeft;
        const std::vector<uint8_t> levels = isForced ? base::DirectionLevels(line.source, true) : line.levels;
        if (levels.empty()) return SplitRuns(line.source);
        std::vector<Run> runs;
        for (const base::DirectedRun& directed : base::RunsFromLeft(levels)) {
            std::vector<Run> parts = SplitRuns(line.source.substr(directed.start, directed.end - directed.start));
            for (Run& part : parts) part.levels.assign(part.text.size(), directed.level);
            // The parts are in typed order, while the first one typed stands rightmost. The text
            // within a part is not turned here.
            if (directed.RightToLeft()) std::ranges::reverse(parts);
            std::ranges::move(parts, std::back_inserter(runs));
        }
        return runs;
    }

    void Select(const RunStyle& style) {
        doc_.fonts->current = style.font;
        doc_.drawing->underline = style.underline;
    }

    void ApplyRunStyle(const RunStyle& style) {
        Select(style);
        const std::optional<ContentBuilder> target = CurrentContentBuilder(doc_);
        if (target && target->content.state.fillColor != style.color) SetFillColor(doc_, style.color);
    }

    double WidthOf(const std::vector<Run>& runs) {
        double width = 0;
        for (const Run& run : runs) {
            Select(run.style);
            width += TextWidth(doc_, run.text);
        }
        return width;
    }

    void DrawLayoutLine(const TextLine& line) {
        const auto blanksIn = [](std::u16string_view text) {
            return static_cast<double>(std::ranges::count(text, u' '));
        };
        const bool rightToLeft = text_.rightToLeft || line.rightToLeft;
        const std::vector<Run> runs = RunsFromLeft(line);
        const double room = box_.width - WidthOf(runs), blanks = blanksIn(line.source);
        const bool isSpread = box_.alignment == TextAlignment::Justified && !line.endsParagraph && blanks > 0;
        // With 30 left over and 5 blanks, each blank grows by 6. A line that is too wide is not
        // squeezed.
        const double spacing = isSpread ? std::max(room, 0.0) / blanks : 0;
        const bool isFlushRight = box_.alignment == TextAlignment::Right || (rightToLeft && !isSpread);
        double x = box_.x + (box_.alignment == TextAlignment::Centre ? room / 2 : isFlushRight ? room : 0);
        if (isSpread) SetWordSpacing(doc_, spacing);
        for (const Run& run : runs) {
            ApplyRunStyle(run.style);
            WritePartOfText(doc_, x, baseline_, run.text, run.levels);
            x += TextWidth(doc_, run.text) + spacing * blanksIn(run.text);
        }
        if (isSpread) SetWordSpacing(doc_, 0);
    }

    TTavroPdfDoc& doc_;
    const TextBox box_;
    const int32_t origin_;
    const RunStyle plain_;
    const StyledText text_;
    double baseline_ = 0, bottom_ = 0;
    int32_t pageCount_ = 0;
};

}  // namespace

int32_t DrawRichText(TTavroPdfDoc& doc, double x, double y, double width, double height, TextAlignment alignment,
                     std::u16string_view text) {
    if (doc.fonts->current < 0 || !CurrentPage(doc)) return 0;
    return TextLayout(doc, {x, y, width, height, alignment}, text).Draw();
}

int32_t ParseTrimmedInt(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
    text = text.substr(0, text.find_last_not_of(" \t") + 1);
    const bool isNegative = text.starts_with('-');
    if (isNegative || text.starts_with('+')) text.remove_prefix(1);
    int64_t value = 0;
    for (const char digit : text) {
        if (digit < '0' || digit > '9') return 0;
        // Capping at each digit keeps long input from overflowing. The cap lies beyond both ends
        // of the result's range, so "3000000000" still comes out as 2147483647 and its negative as
        // -2147483648.
        value = std::min<int64_t>(value * 10 + (digit - '0'), UINT32_MAX);
    }
    return static_cast<int32_t>(std::clamp<int64_t>(isNegative ? -value : value, INT32_MIN, INT32_MAX));
}

}  // namespace tavro
