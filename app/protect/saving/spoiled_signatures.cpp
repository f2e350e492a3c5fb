/*
 * Works out which existing signatures a save would mark as changed, and asks the user to agree
 * before it goes on. The search runs as a background save step that the user can cancel; its list
 * then goes to ConfirmSpoiledSignatures, which turns it into one warning text. The text that was
 * agreed to is kept in the active document's history, so the same warning is not shown twice in a
 * row.
 */
#include "app/protect/saving/spoiled_signatures.h"

#include <algorithm>

#include "app/protect/pending_protection.h"
#include "app/protect/validation/change_texts.h"
#include "app/shell/documents/saving/saving.h"
#include "app/shell/package.h"
#include "platform/base/numbers.h"

namespace rireriredor::protect {

using Texts = std::vector<std::u16string>;

// Only a cancelled wait gives nothing. With another outcome the list comes back as the search left
// it, which may be empty.
std::optional<SpoiledSignatures> FindSpoiledSignatures(tavro::Handle document, const tavro::TSigning& signing) {
    SpoiledSignatures spoiled;
    const Written found = SaveInBackground(ActivePath(), [&](Progress&) {
        spoiled = tavro::pdfFindSpoiledSignatures(document, signing);
        return true;
    });
    return found == Written::Cancelled ? std::nullopt : std::optional(spoiled);
}

bool ConfirmSpoiledSignatures(const SpoiledSignatures& spoiled, const char16_t* title) {
    // A reference into the history, so the assignment at the end is remembered there.
    std::u16string& agreedTo = ActiveHistory().agreedTo;
    if (spoiled.empty()) {
        // With nothing left to warn of, the earlier consent lapses, and the same warning would be
        // asked again later.
        agreedTo.clear();
        return true;
    }
    // What is done now concerns most signers alike, so each thing is said once.
    Texts outdated, others, overwritten, covered;
    const auto add = [](Texts& texts, const std::u16string& text) {
        if (!std::ranges::count(texts, text)) texts.push_back(text);
    };
    std::u16string cause;
    for (const tavro::SpoiledSignature& signature : spoiled) {
        add(signature.isOutdated ? outdated : others, signature.signer);
        // The first outdated signature that gives a cause supplies it for the whole sentence.
        if (signature.isOutdated && cause.empty()) cause = signature.cause;
        for (const std::u16string& field : signature.overwritten) add(overwritten, field);
        for (const auto& [page, words] : signature.covered)
            add(covered, u"on page " + base::IntToWide(page) + u", " + CoveredWords(words));
    }
    Texts texts;
    if (!outdated.empty()) {
        texts.push_back(u"Whoever validates this document will be told that it was changed after it was signed by " +
                        Listed(outdated) + u"." + (cause.empty() ? u"" : u' ' + cause));
    }
    if (!overwritten.empty()) {
        texts.push_back((overwritten.size() == 1 ? u"This field has" : u"These fields have") +
                        std::u16string(u" another value than when the document was signed by ") + Listed(others) +
                        u": " + Listed(overwritten) + u". Whoever validates it will be told so.");
    }
    if (!covered.empty()) {
        texts.push_back(u"Your signature covers a part of what was signed by " + Listed(others) + u": " +
                        Listed(covered) +
                        u". Whoever validates the document can read that. If you don't mean to, cancel, and place the "
                        u"box elsewhere.");
    }
    std::u16string text;
    for (const std::u16string& each : texts) text += each + u"\n\n";
    // The whole text is compared, so another signer, field or page makes the question come up
    // again.
    if (text == agreedTo) return true;  // with an earlier save
    if (!Confirm(text + u"Continue and save?", title, Tone::Warning, Enter::Declines)) return false;
    agreedTo = text;
    return true;
}

}  // namespace rireriredor::protect
