#include "app/comments/records/marked_words.h"

#include <algorithm>

#include "app/annotwriters/text/page_lines.h"
#include "app/comments/records/comment_spec.h"
#include "app/comments/records/comment_texts.h"

namespace rireriredor::comments {

using namespace tavro;

std::u16string MarkedWords::Of(const AnnotInfo& mark) {
    constexpr size_t kQuad = 8;
    if (!page_ || page_->number != mark.page) {
        page_.emplace(document_, mark.page);
        text_.emplace(document_, mark.page);
    }
    std::vector<Rect> areas;
    for (size_t i = 0; i + kQuad <= mark.quadPoints.size(); i += kQuad)
        areas.push_back(BoxAroundPoints(std::span(mark.quadPoints).subspan(i, kQuad)));
    if (areas.empty()) areas.push_back(mark.rect);
    std::u16string text;
    for (const Rect& area : areas) {
        for (const tools::TextQuad& q : tools::TextLineRectsInArea(*page_, page_->fromUser.Apply(area))) {
            const Point ends[] = {{(q[0].x + q[2].x) / 2, (q[0].y + q[2].y) / 2},
                                  {(q[1].x + q[3].x) / 2, (q[1].y + q[3].y) / 2}};
            const std::vector<float> points = page_->ToUser(ends);
            std::u16string words = WithLineBreaks(text_->Between(&points[0], &points[2]).text, u" ");
            std::ranges::replace(words, u'\t', u' ');  // a wide gap of the page
            words.erase(words.find_last_not_of(u' ') + 1).erase(0, words.find_first_not_of(u' '));
            if (!words.empty()) text.append(text.empty() ? u"" : u" ").append(words);
        }
    }
    return text;
}

}  // namespace rireriredor::comments
