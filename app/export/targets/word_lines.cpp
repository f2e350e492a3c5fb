/*
 * Joins the text frames of a page into one frame for a line, taking words and reading order from
 * the source page and the styles from the frames. The constructor of LineJoiner collects the
 * frames as boxes. Run then assigns words and lines to them, groups lines that share a box, writes
 * each group's text into one box and empties the others. FindWords has to come first, since
 * grouping and joining rest on what it stores in the boxes. Other shapes, such as pictures, pass
 * through in their old order.
 */
#include "app/export/targets/word_lines.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>
#include <set>

#include "app/export/office/office_package.h"
#include "app/export/targets/flat_shapes.h"
#include "platform/base/text.h"
#include "platform/base/xml.h"

namespace rireriredor::exports {
namespace {

// These names must match the styles defined in kLineStyles; ReadsLeft also recognises a joined
// line by the first.
constexpr char kReadsLeft[] = "PdfReadsLeft", kRaised[] = "PdfRaised";

// Tests single UTF-16 units: the blocks from Hebrew through Arabic and its extensions, then the
// presentation forms of both scripts. The last range ends before U+FEFF, the byte order mark.
bool IsRightToLeft(char16_t unit) {
    return (unit >= 0x0590 && unit <= 0x08FF) || (unit >= 0xFB1D && unit <= 0xFDFF) ||
           (unit >= 0xFE70 && unit <= 0xFEFC);
}
bool HasRightToLeft(const SourceWord& word) {
    return std::ranges::any_of(word.text, IsRightToLeft);
}

struct Span {
    std::string style;
    size_t letters;  // without blanks
};

// A text frame. Its shape is an index into result_, words are indexes into the page's words and
// lines into its lines, while letters is the sum over the spans.
struct Box {
    size_t shape;
    ShapePlace place;
    std::vector<Span> spans = {};
    std::vector<int32_t> words = {};
    std::set<size_t> lines = {};
    size_t letters = 0;

    // The style of a letter, counted over the box's words: where the numbers of letters differ, as with those that are
    // drawn as one, about there.
    const std::string& StyleOf(size_t letter, size_t ofAll) const {
        // Scales the position to the letters of the box. With 6 letters in the source but 5 in the
        // box, letter 3 becomes 3 * 5 / 6 = 2; with spans of 2 and 3 letters, that is the first
        // letter of the second span.
        size_t rest = ofAll > 0 ? letter * letters / ofAll : 0;
        for (const Span& span : spans) {
            if (rest < span.letters) return span.style;
            rest -= span.letters;
        }
        // Reached when the spans hold no letters. It needs at least one span, which the
        // constructor ensures.
        return spans.back().style;
    }
};

std::vector<Span> SpansOf(std::string_view shape) {
    constexpr std::string_view kSpan = "<text:span", kEnd = "</text:span>";
    std::vector<Span> spans;
    for (size_t at = 0; (at = shape.find(kSpan, at)) != kNowhere;) {
        // Without a closing tag the span runs to the end of the shape, because the failed search
        // gives the largest value.
        const size_t open = shape.find('>', at), end = std::min(shape.find(kEnd, at), shape.size());
        if (open >= end) break;
        Span span{std::string(AttributeOf(shape.substr(at, open - at), "text:style-name")), 0};
        bool isTag = false, isEntity = false;
        for (const char c : shape.substr(open + 1, end - open - 1)) {
            if (c == '<') isTag = true;
            // Decided between the switches, so that an entity counts once: in "a&amp;b" the "&" is
            // counted, "amp;" is not, and the result is 3. Continuation bytes of UTF-8 are left
            // out, so an accented letter is also one.
            const bool isLetter = !isTag && !isEntity && c != ' ' && c != '\n' && (c & 0xC0) != 0x80;
            span.letters += isLetter;
            if (c == '&') isEntity = true;
            if (c == ';') isEntity = false;
            if (c == '>') isTag = false;
        }
        spans.push_back(std::move(span));
        at = end;
    }
    return spans;
}

class LineJoiner {
  public:
    LineJoiner(const std::vector<std::string_view>& shapes, const SourcePage& page)
        : page_(page), result_(shapes.begin(), shapes.end()) {
        for (size_t i = 0; i < shapes.size(); ++i) {
            const std::string_view tag = shapes[i].substr(0, shapes[i].find('>'));
            // Only frames with a text box become boxes; the other shapes stay in result_
            // untouched.
            if (!tag.starts_with("<draw:frame") || shapes[i].find("<draw:text-box") == kNowhere) continue;
            Box box{i, PlaceOf(tag), SpansOf(shapes[i])};
            for (const Span& span : box.spans) box.letters += span.letters;
            if (!box.spans.empty()) boxes_.push_back(std::move(box));
        }
    }

    std::vector<std::string> Run(bool& isOutOfOrder) {
        FindWords();
        // Only ever raises the flag, so the caller can collect it over several pages. It is raised
        // for right-to-left text in a box that no source line claims, because its order cannot be
        // put right here.
        isOutOfOrder |= std::ranges::any_of(boxes_, [&](const Box& box) {
            return box.lines.empty() && std::ranges::any_of(base::DecodeUtf8(result_[box.shape]), IsRightToLeft);
        });
        for (std::vector<size_t>& lines : Groups()) JoinLine(lines);
        for (const Box& box : boxes_) {
            // Without source lines there is nothing to judge by, so blank frames are kept as well.
            if (box.letters == 0 && !page_.lines.empty()) result_[box.shape].clear();  // nothing but blanks
        }
        // Left until the end, because the boxes refer to their shapes by index and an earlier
        // removal would shift them.
        std::erase(result_, "");
        // Hands the shapes over, so Run can be used once for each joiner.
        return std::move(result_);
    }

  private:
    // A word is in the box whose baseline it stands on, or else in the nearest on its line, so that none gets lost.
    void FindWords() {
        constexpr double kBaseline = 0.8, kFarthest = 2;  // of a box's height, from its top; of the size of the letters
        for (size_t line = 0; line < page_.lines.size(); ++line) {
            for (const int32_t index : page_.lines[line]) {
                const SourceWord& word = page_.words[static_cast<size_t>(index)];
                if (word.isInvisible) continue;
                Box* nearest = nullptr;
                double least = HUGE_VAL;
                for (Box& box : boxes_) {
                    const tavro::Point middle = box.place.Within(word.Middle());
                    // How far the word's middle lies outside the box sideways: for a box 50 wide
                    // it is 6 at x = 56, 4 at x = -4 and 0 inside.
                    const double beside = std::max({0.0, -middle.x, middle.x - box.place.width});
                    // Adds the distance from the baseline: in a box 10 high the baseline is at 8,
                    // so a middle at y = 7.5 inside the width costs 0.5.
                    const double distance = beside + std::abs(middle.y - kBaseline * box.place.height);
                    const bool isOnLine = middle.y >= 0 && middle.y <= box.place.height;
                    // On equal distances the earlier box keeps the word. The sideways limit grows
                    // with the letters: 24 for a size of 12.
                    if (!isOnLine || beside > kFarthest * word.size || distance >= least) continue;
                    least = distance;
                    nearest = &box;
                }
                if (!nearest) continue;
                nearest->words.push_back(index);
                nearest->lines.insert(line);
            }
        }
        for (Box& box : boxes_) {
            std::ranges::sort(box.words);
            // Such a box still needs its line, so that it is joined and emptied with it; otherwise
            // its piece of the word would appear twice.
            if (box.words.empty()) AddPartOfWord(box);
        }
    }

    // A box may hold a piece of a word whose middle is in another one.
    void AddPartOfWord(Box& box) const {
        for (size_t line = 0; line < page_.lines.size(); ++line) {
            for (const int32_t index : page_.lines[line]) {
                const SourceWord& word = page_.words[static_cast<size_t>(index)];
                const tavro::Point start = box.place.Within(word.start), end = box.place.Within(word.end);
                // The start of a word may lie to the right of its end, as in a line that reads
                // left or a turned frame.
                const auto [left, right] = std::minmax(start.x, end.x);
                const double middle = box.place.width / 2;
                if (!word.isInvisible && left < middle && right > middle && start.y > 0 && start.y < box.place.height)
                    box.lines.insert(line);
            }
        }
    }

    // Lines that share no box, each alone. A box may hold the columns of a typed table, which are kept apart by blanks:
    // such lines stay as they are, unless they have to be read the other way.
    std::vector<std::vector<size_t>> Groups() const {
        std::vector<size_t> first(page_.lines.size());
        std::iota(first.begin(), first.end(), size_t{0});
        const auto firstOf = [&](size_t line) {
            while (first[line] != line) line = first[line];
            return line;
        };
        for (const Box& box : boxes_) {
            for (const size_t line : box.lines) {
                const size_t one = firstOf(*box.lines.begin()), other = firstOf(line);
                // The higher line always hangs below the lower one, so no circle can arise and
                // firstOf comes to an end.
                first[std::max(one, other)] = std::min(one, other);
            }
        }
        // Keyed by the lowest line, which keeps the groups in the order of the page.
        std::map<size_t, std::vector<size_t>> groups;
        for (size_t line = 0; line < first.size(); ++line) groups[firstOf(line)].push_back(line);
        std::vector<std::vector<size_t>> result;
        for (auto& [name, lines] : groups) {
            const auto readsLeft = [&](size_t line) {
                return std::ranges::any_of(page_.lines[line], [&](int32_t word) {
                    return HasRightToLeft(page_.words[static_cast<size_t>(word)]);
                });
            };
            // A group that is not returned keeps its frames exactly as they were.
            if (lines.size() == 1 || std::ranges::any_of(lines, readsLeft)) result.push_back(std::move(lines));
        }
        return result;
    }

    void JoinLine(const std::vector<size_t>& lines) {
        std::vector<Box*> boxes;
        for (Box& box : boxes_) {
            if (std::ranges::any_of(lines, [&](size_t line) { return box.lines.contains(line); }))
                boxes.push_back(&box);
        }
        std::vector<std::pair<int32_t, const Box*>> words;
        int rightToLeft = 0;
        for (const Box* box : boxes) {
            for (const int32_t word : box->words) {
                words.emplace_back(word, box);
                rightToLeft += HasRightToLeft(page_.words[static_cast<size_t>(word)]) ? 1 : 0;
            }
        }
        // A single box without right-to-left words already holds its line in order, so its
        // original markup is kept.
        if (boxes.empty() || (boxes.size() == 1 && rightToLeft == 0)) return;
        // The index of a word in the page is its place in the reading order, whichever box it came
        // from.
        std::ranges::sort(words);
        std::ranges::sort(boxes, {}, [&](const Box* box) { return boxes[0]->place.Within(box->place.corner).x; });
        const Box& first = *boxes.front();
        // Needs more than half of the words: 3 of 5 turn the paragraph, 2 of 4 do not.
        const bool readsLeft = 2 * rightToLeft > std::ssize(words);
        std::string& shape = result_[first.shape];
        std::string tag = shape.substr(0, shape.find('>'));
        double end = 0;
        const Box* tallest = &first;
        for (const Box* box : boxes) {
            // Measured in the first box's own directions, so the width also comes out right for a
            // turned line.
            end = std::max(end, first.place.Within(box->place.corner).x + box->place.width);
            if (box->place.height > tallest->place.height) tallest = box;
        }
        // Passed as a difference from the first frame's own width: if it is 40 wide and the line
        // ends at 100, that is 60.
        MoveAttribute(tag, "svg:width", end - first.place.width);
        // The difference in y is taken on the page, which matches the height of a frame only when
        // it is not turned. The joined frame then gets the top and height of the tallest box.
        if (first.place.angle == 0) {
            MoveAttribute(tag, "svg:y", tallest->place.corner.y - first.place.corner.y);
            MoveAttribute(tag, "svg:height", tallest->place.height - first.place.height);
        }
        const std::string paragraph = readsLeft ? std::string(" text:style-name=\"") + kReadsLeft + '"' : "";
        // The tag was cut before its ">", so that is put back here. The old content is replaced as
        // a whole.
        shape = tag + "><draw:text-box><text:p" + paragraph + ">" + TextOf(words) +
                "</text:p></draw:text-box></draw:frame>";
        for (const Box* box : boxes) {
            // Emptied, not removed, so that the indexes of the other boxes stay valid until Run
            // drops the empty shapes.
            if (box != &first) result_[box->shape].clear();
        }
    }

    // Spans of equal style in the order of reading
    std::string TextOf(const std::vector<std::pair<int32_t, const Box*>>& words) const {
        std::string xml, style;
        std::u16string text;
        // Has to run before the style changes, since it writes the collected text with the style
        // as it still is.
        const auto endSpan = [&] {
            if (!text.empty())
                xml += FillXml(R"(<text:span text:style-name="{0}">{1}</text:span>)", {style, base::XmlEscape(text)});
            text.clear();
        };
        // Kept for each box, because the words of several boxes can alternate in the reading
        // order. The totals must be complete before the first call of StyleOf, which scales by
        // them.
        std::map<const Box*, std::pair<size_t, size_t>> letters;  // passed, and all
        for (const auto& [index, box] : words)
            letters[box].second += page_.words[static_cast<size_t>(index)].text.size();
        const SourceWord* before = nullptr;
        for (const auto& [index, box] : words) {
            const SourceWord& word = page_.words[static_cast<size_t>(index)];
            auto& [passed, all] = letters[box];
            // Words that are not neighbours in the page's list also get a blank: word 6 after word
            // 4 does, word 5 after word 4 only if the source had one.
            if (before && (word.followsBlank || &word != before + 1)) text += u' ';
            if (before && IsRaised(*before, word)) {
                endSpan();
                // The outer span keeps the style from the box and the inner one adds only the
                // raising.
                xml += FillXml(
                    R"(<text:span text:style-name="{0}"><text:span text:style-name="{1}">{2}</text:span></text:span>)",
                    {box->StyleOf(passed, all), std::string(kRaised), base::XmlEscape(word.text)});
                // The letters of a raised word count too; without this the words after it would
                // get styles from too early in the box.
                passed += word.text.size();
            } else {
                for (const char16_t unit : word.text) {
                    // Asked for each letter, since the style can change within a word. A blank
                    // added before the word stays with the style of the text before it.
                    if (const std::string& own = box->StyleOf(passed++, all); own != style) {
                        endSpan();
                        style = own;
                    }
                    text += unit;
                }
            }
            before = &word;
        }
        endSpan();
        return xml;
    }

    // The mark of a footnote
    static bool IsRaised(const SourceWord& before, const SourceWord& word) {
        // After a word of size 12, a mark must be smaller than 10.44 and start more than 1.44
        // higher. The y axis points down, so higher means a smaller y.
        constexpr double kSmaller = 0.87, kHigher = 0.12;
        return !word.followsBlank && word.size < kSmaller * before.size &&
               before.end.y - word.start.y > kHigher * before.size;
    }

    const SourcePage& page_;
    std::vector<std::string> result_;
    std::vector<Box> boxes_;
};

}  // namespace

// The raised style lifts the text by 30% but leaves its size at 100%, because the style from the
// box around it already has the small size.
const char kLineStyles[] =
    R"(<style:style style:name="PdfReadsLeft" style:family="paragraph"><style:paragraph-properties )"
    R"(style:writing-mode="rl-tb" fo:text-align="start"/></style:style><style:style style:name="PdfRaised" )"
    R"(style:family="text"><style:text-properties style:text-position="30% 100%"/></style:style>)";

bool ReadsLeft(std::string_view shape) {
    return shape.find(kReadsLeft) != kNowhere;
}

std::vector<std::string> JoinLines(const std::vector<std::string_view>& shapes, const SourcePage& page,
                                   bool& isOutOfOrder) {
    // The joiner refers to the page without copying it and lives only for this call, so nothing
    // carries over between pages but the flag.
    return LineJoiner(shapes, page).Run(isOutOfOrder);
}

}  // namespace rireriredor::exports
