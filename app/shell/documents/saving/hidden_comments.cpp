/*
 * Collects the names of the given tabs whose documents have hidden comments, and asks one question
 * for all of them. Without such a tab the answer is yes and nothing is shown.
 */
#include "app/shell/documents/saving/hidden_comments.h"

#include <algorithm>

#include "app/shell/dialogs/messages.h"
#include "app/shell/documents/tabs/tabs.h"
#include "app/shell/paths.h"
#include "app/shell/state.h"
#include "engine/api/loose_annotations.h"

namespace rireriredor {

bool MayHandOutComments(std::span<const int32_t> tabs, const std::u16string& caption, std::span<const int32_t> pages) {
    constexpr int32_t kAnyPage = 0;
    std::u16string names;
    for (const int32_t tab : tabs) {
        const auto hasHidden = [document = TabAt(tab).working.document](int32_t page) {
            return tavro::pdfHasHiddenComments(document, page) != 0;
        };
        // Page 0 asks about the whole document. With pages given, one hit is enough to list the
        // tab, and it is listed once.
        if (pages.empty() ? hasHidden(kAnyPage) : std::ranges::any_of(pages, hasHidden))
            names += u"\n" + FileNameOfPath(TabAt(tab).path);
    }
    return names.empty() ||
           Ask(u"The comments that you have hidden here go along, and whoever gets the file sees them:\n" + names +
                   u"\n\nGo on all the same?",
               caption, Tone::Warning, Enter::Declines);
}

}  // namespace rireriredor
