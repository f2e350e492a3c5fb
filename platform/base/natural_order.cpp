/*
 * Orders file names by walking two of them side by side: runs of digits compare by value, other
 * characters one by one after case folding. ComesBefore compares the stems first and the endings
 * only when the stems tie. OrderChosenFiles sorts with it, but leaves alone a list that did not
 * arrive in order of letters.
 */
#include "platform/base/natural_order.h"

#include <algorithm>
#include <compare>

#include "platform/base/text.h"

namespace base {
namespace {

// The number at the front of a text, without its zeros.
std::u16string_view TakeNumber(std::u16string_view& text) {
    const size_t length = std::min(text.find_first_not_of(u"0123456789"), text.size());
    std::u16string_view number = text.substr(0, length);
    // Zeros alone leave an empty number, the smallest of all.
    number.remove_prefix(std::min(number.find_first_not_of(u'0'), length));
    text.remove_prefix(length);
    return number;
}

// Names without their endings.
std::weak_ordering Compare(std::u16string_view a, std::u16string_view b) {
    while (!a.empty() && !b.empty()) {
        if (IsDigit(a[0]) && IsDigit(b[0])) {
            const std::u16string_view left = TakeNumber(a), right = TakeNumber(b);
            // Without leading zeros the longer number is the larger, so "10" beats "2" by length
            // and no value can overflow.
            if (left.size() != right.size()) return left.size() <=> right.size();
            if (left != right) return left <=> right;
        } else {
            const auto left = FoldCase(a[0]), right = FoldCase(b[0]);
            if (left != right) return left <=> right;
            a.remove_prefix(1);
            b.remove_prefix(1);
        }
    }
    return a.size() <=> b.size();
}

// Where the ending begins, such as ".pdf".
size_t StemLength(std::u16string_view name) {
    const size_t dot = name.rfind(u'.');
    // A dot in a folder's name, as in "a.b/c", starts no ending.
    return dot == name.npos || name.find(u'/', dot) != name.npos ? name.size() : dot;
}

}  // namespace

bool ComesBefore(std::u16string_view a, std::u16string_view b) {
    // With the endings left on, "Scan 2.pdf" would come before "Scan.pdf", since a space sorts
    // below a dot.
    const size_t stemA = StemLength(a), stemB = StemLength(b);
    const std::weak_ordering order = Compare(a.substr(0, stemA), b.substr(0, stemB));
    return order != 0 ? order < 0 : Compare(a.substr(stemA), b.substr(stemB)) < 0;
}

void OrderChosenFiles(std::vector<std::u16string>& paths) {
    constexpr size_t kFewest = 3;  // two that were clicked stand in this order half of the time
    const bool isByLetters = std::ranges::is_sorted(paths) ||
                             std::ranges::is_sorted(paths, {}, [](const auto& path) { return Folded(path); });
    if (paths.size() >= kFewest && isByLetters) std::ranges::stable_sort(paths, ComesBefore);
}

}  // namespace base
