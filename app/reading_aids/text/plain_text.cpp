#include "app/reading_aids/text/plain_text.h"

#include <algorithm>
#include <utility>

#include "app/rendering/divided_words.h"
#include "app/shell/dialogs/progress.h"
#include "app/shell/package.h"
#include "engine/api/handles.h"
#include "platform/base/text.h"
#include "platform/base/text_fields.h"

namespace rireriredor::reading_aids {
namespace {

constexpr std::u16string_view kWhitespace =
    u"\t\n\v\f\r "
    u"\u0085\u00A0\u1680\u2000\u2001\u2002\u2003\u2004\u2005\u2006\u2007\u2008\u2009\u200A\u2028\u2029\u202F\u205F"
    u"\u3000";
constexpr char16_t kCounting[] = u"Counting words...";
constexpr double kShortLine = 0.72;  // of the longest

bool IsWhitespace(char16_t c) {
    return (c <= u' ' || c > u'~') && kWhitespace.find(c) != std::u16string_view::npos;
}

std::vector<std::u16string> BuildParagraphs(std::u16string_view text) {
    std::vector<std::u16string_view> lines;
    size_t longest = 0;
    while (!text.empty()) {
        const std::u16string_view line = base::TakeUpTo(text, u"\n");
        lines.push_back(line.substr(0, line.find_last_not_of(kWhitespace) + 1));
        longest = std::max(longest, lines.back().size());
    }
    std::vector<std::u16string> paragraphs(1);
    for (std::u16string_view line : lines) {
        line.remove_prefix(std::min(line.find_first_not_of(kWhitespace), line.size()));
        paragraphs.back().append(line).append(u" ");
        const bool isShort = line.size() < static_cast<size_t>(kShortLine * static_cast<double>(longest));
        if (line.empty() || (isShort && std::u16string_view(u".!?:").find(line.back()) != std::u16string_view::npos))
            paragraphs.emplace_back();
    }
    return paragraphs;
}

// A word that is wider than a line is broken between its characters.
void WrapParagraph(std::u16string_view paragraph, int width, const TextMeasure& measure,
                   std::vector<ReflowLine>& lines) {
    std::u16string line;
    while (!paragraph.empty()) {
        const std::u16string word(base::TakeUpTo(paragraph, kWhitespace));
        if (word.empty()) continue;
        if (const std::u16string longer = line.empty() ? word : line + u' ' + word; measure(longer) <= width) {
            line = longer;
            continue;
        }
        if (!line.empty()) lines.push_back({std::exchange(line, {})});
        for (size_t position = 0; position < word.size();) {
            std::u16string character;
            base::AppendCodePoint(character, base::NextCodePoint(word, position));
            if (!line.empty() && measure(line + character) > width) lines.push_back({std::exchange(line, {})});
            line += character;
        }
    }
    if (!line.empty()) lines.push_back({line, true});
}

std::string CountLines(const TextCounts& counts) {
    return "\n    Words:  " + std::to_string(counts.words) +
           "\n    Characters (no spaces):  " + std::to_string(counts.withoutSpaces) +
           "\n    Characters (with spaces):  " + std::to_string(counts.withSpaces) +
           "\n    Lines:  " + std::to_string(counts.lines);
}

}  // namespace

void TextCounts::Add(std::u16string_view text) {
    bool inWord = false, inLine = false;
    for (const char16_t c : text) {
        withSpaces += c != u'\n' && c != u'\r';
        if (IsWhitespace(c)) {
            inWord = false;
            inLine = inLine && c != u'\n';
            continue;
        }
        ++withoutSpaces;
        words += !std::exchange(inWord, true);
        lines += !std::exchange(inLine, true);
    }
}

void ShowWordCount() {
    const tavro::Handle document = ActiveDocument();
    const int32_t pages = PageCount(), current = CurrentPage();
    TextCounts all, ofCurrent;
    const auto count = [&](Progress& progress) {
        for (int32_t page = 1; page <= pages && !progress.Cancelled(); ++page) {
            const std::u16string text = PageTextOf(document, page);
            all.Add(text);
            if (page == current) ofCurrent.Add(text);
            progress.Report(kCounting, page, pages);
        }
    };
    if (!RunWithProgress(u"Word Count", kCounting, count)) return;
    const std::string text = "Document\n    Pages:  " + std::to_string(pages) + CountLines(all) + "\n\nCurrent page (" +
                             std::to_string(current) + ")" + CountLines(ofCurrent);
    Inform(base::DecodeUtf8(text), u"Word Count");
}

std::vector<ReflowLine> BuildReflowLines(std::u16string_view text, int width, const TextMeasure& measure) {
    std::vector<ReflowLine> lines;
    for (const std::u16string& paragraph : BuildParagraphs(JoinDividedWords(text)))
        WrapParagraph(paragraph, width, measure, lines);
    return lines;
}

}  // namespace rireriredor::reading_aids
