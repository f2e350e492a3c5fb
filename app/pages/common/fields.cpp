/*
 * Turns typed page ranges into sorted page lists and back, and builds dialog parts that several
 * commands use. ParsePageRange takes numbers and signs off the front of a view until nothing fits
 * any more, and whatever is left over makes the range invalid. The buttons of the file list work
 * directly on the caller's FileList, where `chosen` has to move along with the paths.
 */
#include "app/pages/common/fields.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <utility>

#include "app/shell/package.h"
#include "platform/base/digits.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::pages {
namespace {

// Takes a page number off the front; 0 when there is none.
int32_t TakePageNumber(std::u16string_view& text) {
    int32_t number = 0;
    for (; !text.empty() && text[0] >= u'0' && text[0] <= u'9'; text.remove_prefix(1)) {
        number = number * 10 + (text[0] - u'0');
        // Tested after each digit, so the number cannot overflow however many digits follow. The
        // caller refuses 0 as a first page.
        if (number > kHighestNumber) return 0;
    }
    return number;
}

bool Take(std::u16string_view& text, char16_t sign) {
    if (!text.starts_with(sign)) return false;
    text.remove_prefix(1);
    return true;
}

}  // namespace

std::optional<PageList> ParsePageRange(std::u16string_view text, int32_t pageCount) {
    std::u16string packed = base::PlainDigits(std::u16string(text));
    std::erase_if(packed, [](char16_t unit) { return unit == u' ' || unit == u'\t'; });
    // A blank text goes the same way as a typed one. With no pages it becomes "1-0", which is
    // refused below.
    if (packed.empty()) packed = u"1-" + base::IntToWide(std::min(pageCount, kHighestNumber));
    std::u16string_view rest = packed;
    PageList pages;
    do {
        // "5" gives 5 to 5. "5-" gives a last page of 0, which is less than the first and so
        // refused.
        const int32_t first = TakePageNumber(rest), last = Take(rest, u'-') ? TakePageNumber(rest) : first;
        if (first == 0 || last < first) return {};
        // With 5 pages "3-9" gives 3, 4 and 5, while "8" adds nothing and is an error only if no
        // other part gives a page.
        for (int32_t page = first; page <= std::min(last, pageCount); ++page) pages.push_back(page);
    } while (Take(rest, u',') || Take(rest, u';'));
    if (!rest.empty() || pages.empty()) return {};
    std::ranges::sort(pages);
    // Removes only neighbours that are equal, so the sorting has to come first: "7;1-3,2" ends as
    // 1, 2, 3, 7.
    pages.erase(std::unique(pages.begin(), pages.end()), pages.end());
    return pages;
}

std::u16string PageRangeText(const PageList& pages) {
    std::u16string text;
    for (size_t first = 0, next = 0; first < pages.size(); first = next) {
        // Moves `next` behind the run that starts at `first`: for 1, 2, 3, 7 it stops at index 3,
        // which gives "1-3" and then "7". The list has to be ascending.
        for (next = first + 1; next < pages.size() && pages[next] == pages[next - 1] + 1;) ++next;
        text += (text.empty() ? u"" : u", ") + base::IntToWide(pages[first]);
        if (next - first > 1) text += u"-" + base::IntToWide(pages[next - 1]);
    }
    return text;
}

bool ReadPageRange(const Dialog& dialog, const std::u16string& text, int32_t pageCount, PageList& pages) {
    std::optional<PageList> read = ParsePageRange(text, pageCount);
    if (!read) return dialog.Refuse(u"The page range is not valid: " + text);
    pages = std::move(*read);
    return true;
}

void AddPageCountNote(Dialog& dialog) {
    const int32_t count = PageCount();
    dialog.Note(u"The document has " + base::IntToWide(count) + (count == 1 ? u" page." : u" pages."));
}

// The handlers keep a reference to `list`, so it has to live as long as the dialog can call them.
void AddFileList(Dialog& dialog, const std::u16string& label, FileList& list, int rows) {
    constexpr int kRoomForPaths = 460;
    dialog.List(label, list.paths, list.chosen, rows).LabelAbove().Width(kRoomForPaths);
    const auto isChosen = [&list] { return list.chosen >= 0 && list.chosen < std::ssize(list.paths); };
    // They come behind the chosen file, and the last one is chosen then: the next ones go on there.
    const auto add = [&list, isChosen] {
        for (std::u16string& path :
             ChooseOpenFiles({.title = u"Add files", .types = list.types, .folder = list.folder})) {
            const auto isPath = [&](const std::u16string& known) { return SameFile(known, path); };
            if (list.hasEachOnce && std::ranges::any_of(list.paths, isPath)) continue;
            // With A and B in the list and A chosen, adding X and Y gives A, X, Y, B with Y
            // chosen. Without a choice the files go to the end.
            list.chosen = isChosen() ? list.chosen + 1 : static_cast<int>(list.paths.size());
            list.paths.insert(list.paths.begin() + list.chosen, std::move(path));
        }
    };
    // The index stays as it is, so the file behind the removed one becomes the chosen one.
    const auto remove = [&list] { list.paths.erase(list.paths.begin() + list.chosen); };
    dialog.Button(u"Add...", add).Beside();
    dialog.Button(u"Remove", remove).Beside().EnabledIf(isChosen);
    const auto canMove = [&list, isChosen](int step) {
        return isChosen() && list.chosen + step >= 0 && list.chosen + step < std::ssize(list.paths);
    };
    const auto move = [&list, canMove](int step) {
        if (!canMove(step)) return;
        const auto from = static_cast<size_t>(list.chosen), to = static_cast<size_t>(list.chosen + step);
        std::swap(list.paths[from], list.paths[to]);
        list.chosen += step;
    };
    dialog.Button(u"Move Up", [move] { move(-1); }).Beside().EnabledIf([canMove] { return canMove(-1); });
    dialog.Button(u"Move Down", [move] { move(1); }).Beside().EnabledIf([canMove] { return canMove(1); });
}

}  // namespace rireriredor::pages
