#include "app/protect/saving/spoiled_signatures.h"

#include "app/shell/documents/saving/saving.h"
#include "app/shell/package.h"

namespace rireriredor::protect {

std::optional<SpoiledSignatures> FindSpoiledSignatures(tavro::Handle document, const tavro::TSigning& signing) {
    SpoiledSignatures spoiled;
    const Written found = SaveInBackground(ActivePath(), [&](Progress&) {
        spoiled = tavro::pdfFindSpoiledSignatures(document, signing);
        return true;
    });
    return found == Written::Cancelled ? std::nullopt : std::optional(spoiled);
}

bool ConfirmSpoiledSignatures(const SpoiledSignatures& spoiled, const char16_t* title) {
    if (spoiled.empty()) return true;
    std::u16string text = u"Whoever validates this document will be told that it was changed after it was signed by ";
    for (size_t i = 0; i < spoiled.size(); ++i) text += (i ? u", " : u"") + spoiled[i].signer;
    text += u".";
    if (!spoiled[0].cause.empty()) text += u" " + spoiled[0].cause;
    return Confirm(text + u"\n\nContinue and save?", title, Tone::Warning, Enter::Declines);
}

}  // namespace rireriredor::protect
