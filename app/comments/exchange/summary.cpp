/*
 * Turns records of comments into reports: a text that lists comments by page, the same text set as
 * a PDF, and a list of marked words. The PDF is made from the finished text: it is cut into lines,
 * and SummaryPages wraps each line and starts a page whenever the last one is full. The records
 * must come in page order, because a page heading is written wherever the page number changes.
 * Parts of other comments get no entry in the summary; struck-out words among them appear in the
 * entry of the comment that they belong to.
 */
#include "app/comments/exchange/summary.h"

#include <algorithm>
#include <memory>
#include <unordered_map>

#include "app/comments/records/comment_list.h"
#include "app/comments/records/comment_texts.h"
#include "engine/api/annotation_codes.h"
#include "engine/api/documents.h"
#include "engine/api/drawing.h"
#include "engine/api/fonts.h"
#include "engine/api/geometry.h"
#include "engine/api/pages.h"
#include "engine/api/save.h"
#include "platform/base/files.h"
#include "platform/base/foreign_text.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::comments {
namespace {

using namespace tavro;

constexpr char16_t kSummaryTitle[] = u"Comments summary: ";
constexpr int32_t kOriginTopLeft = 1;
constexpr double kPageWidth = 595, kPageHeight = 842, kMargin = 56, kLeastRightMargin = 20, kFontSize = 10,
                 kLeading = 14;
// 52 lines of 14 points take 728 of the 730 points between the upper and the lower margin. A
// change of the leading, the margin or the page height needs a new count here.
constexpr size_t kLinesOnPage = 52, kLongestLine = 92;

std::u16string Rounded(double points) {
    return base::FixedToWide(points, 0);
}

// The indent grows by four blanks with each level and stops at the fifth, so replies at depth 5
// and at depth 9 both start after 20 blanks and deep threads keep room for their words.
std::u16string ReplyEntry(const AnnotInfo& record, int depth) {
    constexpr int kDeepest = 5;
    const std::u16string indent(static_cast<size_t>(4 * std::min(depth, kDeepest)), u' ');
    return indent + u"[Reply] " + AuthorText(record.author) + u"\r\n" + indent + u"    " +
           WithLineBreaks(record.contents, u" ") + u"\r\n\r\n";
}

// What a replaced text was before, by the comment that says what it is now.
using ReplacedWords = std::unordered_map<int32_t, std::u16string>;

// One replacement may have struck out several pieces of text. Their words are joined with blanks,
// in the order of the records, under the id of the comment that they belong to; pieces without
// words are passed over so that they leave no double blanks.
ReplacedWords FindReplacedWords(std::span<const AnnotInfo> records) {
    ReplacedWords words;
    for (const AnnotInfo& record : records) {
        if (record.IsPart() && record.type == kTypeStrikeOut && !record.contents.empty())
            words[record.inReplyTo] += (words[record.inReplyTo].empty() ? u"" : u" ") + record.contents;
    }
    return words;
}

std::u16string SummaryEntry(const AnnotInfo& record, const ReplacedWords& replaced) {
    const Rect& r = record.rect;
    std::u16string text = u"[" + std::u16string(AnnotTypeName(record.type)) + u"] " + AuthorText(record.author) +
                          u"   at (" + Rounded(r.x0) + u", " + Rounded(r.y0) + u") " + Rounded(r.Width()) + u"x" +
                          Rounded(r.Height()) + u" pt\r\n";
    if (!record.subject.empty()) text += u"    Subject: " + record.subject + u"\r\n";
    if (!record.contents.empty()) text += u"    " + WithLineBreaks(record.contents, u" ") + u"\r\n";
    if (const auto words = replaced.find(record.id); words != replaced.end())
        text += u"    In place of: " + WithLineBreaks(words->second, u" ") + u"\r\n";
    return text + u"\r\n";
}

// Puts lines on pages, one below the other.
class SummaryPages {
  public:
    explicit SummaryPages(Handle document) : document_(document) {}

    // The rows after the first repeat the indent of the line, at most half of the longest line so
    // that there is room for words. The first row needs no lead, as its blanks are still in the
    // line itself. The loop runs at least once, so an empty line takes up a row too.
    bool AddWrapped(std::u16string_view line) {
        const std::u16string indent(std::min({line.find_first_not_of(u' '), line.size(), kLongestLine / 2}), u' ');
        std::u16string lead;
        do {
            // Pages begin only when a line needs one, so a text that ends on a full page adds no
            // blank page after it. This must come before the measuring below, which depends on the
            // font that BeginPage sets.
            if (lines_ % kLinesOnPage == 0 && !BeginPage()) return false;
            const size_t length = LengthThatFits(lead, line);
            const double y = kMargin + kLeading * static_cast<double>(lines_++ % kLinesOnPage);
            if (length) pdfWriteText(document_, kMargin, y, lead.append(line.substr(0, length)).c_str());
            line.remove_prefix(std::min(line.find_first_not_of(u' ', length), line.size()));
            lead = indent;
        } while (!line.empty());
        return true;
    }

  private:
    bool BeginPage() const {
        constexpr uint32_t kRegular = 400 << kFontWeightShift;
        pdfCloseOpenPage(document_);
        if (!pdfAppendPage(document_)) return false;
        pdfSetPageWidth(document_, kPageWidth);
        pdfSetPageHeight(document_, kPageHeight);
        return SetFont(document_, u"Helvetica", kRegular, kFontSize, -1) > 0;
    }

    size_t LengthThatFits(const std::u16string& lead, std::u16string_view text) const {
        constexpr double kRoom = kPageWidth - kMargin - kLeastRightMargin;
        size_t length = std::min(kLongestLine, text.size());
        // A full line of capitals, or of East Asian characters, would run over the edge of the paper.
        while (length > 2) {
            const double width = pdfTextWidth(document_, std::u16string(lead).append(text.substr(0, length)).c_str());
            if (width <= kRoom) break;
            // Shortens in proportion and measures again: 92 characters that are 700 points wide in
            // a room of 519 become 68. The upper bound makes each round shorter, so the loop ends.
            // The lower bound of 2 leaves at least one unit when the return below gives one up,
            // without which AddWrapped would not move on.
            length =
                std::clamp<size_t>(static_cast<size_t>(static_cast<double>(length) * kRoom / width), 2, length - 1);
        }
        if (length == text.size()) return length;
        // The search includes the character just after the row, so a word that ends exactly at the
        // limit stays whole. A blank in the first half is not used: with a length of 92 and the
        // last blank at 40, the word is cut at 92 instead of leaving a short row.
        const size_t blank = text.rfind(u' ', length);
        if (blank != text.npos && blank > length / 2) return blank;
        return (text[length] & 0xFC00) == 0xDC00 ? length - 1 : length;  // not within a surrogate pair
    }

    const Handle document_;
    size_t lines_ = 0;
};

}  // namespace

std::u16string BuildCommentsSummaryText(std::span<const AnnotInfo> records, const std::u16string& documentName) {
    // Replies count as comments; parts do not, just as the loop below gives them no entry.
    const auto count = std::ranges::count_if(records, [](const AnnotInfo& record) { return !record.IsPart(); });
    std::u16string text = kSummaryTitle + documentName + u"\r\n" + base::IntToWide(count) +
                          (count == 1 ? u" comment" : u" comments") + u"\r\n\r\n";
    const ReplacedWords replaced = FindReplacedWords(records);
    int32_t page = -1;
    for (const auto& [record, depth] : InThreads(records)) {
        if (record->IsPart()) continue;
        if (record->page != page) text += u"---- Page " + base::IntToWide(page = record->page) + u" ----\r\n";
        text += depth ? ReplyEntry(*record, depth) : SummaryEntry(*record, replaced);
    }
    return text;
}

bool WriteCommentsSummaryPdf(std::span<const AnnotInfo> records, const std::u16string& documentName,
                             const std::u16string& path, const Progress& progress) {
    const Handle document = pdfNewPDF();
    // Deletes the document on every way out, the early returns included.
    const std::unique_ptr<std::remove_pointer_t<Handle>, int32_t (*)(Handle)> owner(document, pdfDeleteDocument);
    if (!pdfCreateNewPDF(document, path.c_str())) return false;
    pdfSetDocInfo(document, kInfoTitle, (kSummaryTitle + documentName).c_str());
    pdfSetDocInfo(document, kInfoCreator, u"RirerIredor");
    pdfSetOrigin(document, kOriginTopLeft);
    // Single line feeds let the loop below split at one character. Tabs become blanks because
    // AddWrapped knows only blanks as indent and as places to break.
    std::u16string text = WithLineBreaks(BuildCommentsSummaryText(records, documentName), u"\n");
    std::ranges::replace(text, u'\t', u' ');
    text.pop_back();  // the empty line at the end is not worth a page
    SummaryPages pages(document);
    // The text still ends with a line feed after the last character is taken off, so no line is
    // left over when the search finds no more.
    for (size_t at = 0, end; (end = text.find(u'\n', at)) != text.npos; at = end + 1) {
        if (progress.Cancelled() || !pages.AddWrapped(std::u16string_view(text).substr(at, end - at))) return false;
    }
    pdfCloseOpenPage(document);
    return pdfCloseFile(document);
}

std::u16string BuildHighlightedText(std::span<const AnnotInfo> records, const std::u16string& documentName) {
    std::u16string text;
    for (const AnnotInfo& record : records) {
        if (!IsTextMarkupType(record.type) || record.contents.empty()) continue;
        text += u"[Page " + base::IntToWide(record.page) + u", " + AnnotTypeName(record.type) +
                (record.author.empty() ? u"" : u", ") + base::OneLine(record.author) + u"]\r\n" + record.contents +
                u"\r\n\r\n";
    }
    // The title is added last, so that a text without entries stays empty and callers can tell
    // that there is nothing to write.
    return text.empty() ? text : u"Highlighted text: " + documentName + u"\r\n\r\n" + text;
}

std::string Utf8TextFile(const std::u16string& text) {
    return "\xEF\xBB\xBF" + base::EncodeUtf8(text);
}

bool WriteUtf8TextFile(const std::u16string& path, const std::u16string& text) {
    return base::WriteFileSafely(base::EncodeUtf8(path), Utf8TextFile(text));
}

}  // namespace rireriredor::comments
