#pragma once

#include <algorithm>
#include <map>
#include <string>
#include <utility>

#include "engine/sign/reading/change_rights.h"

namespace tavro {

// Of what several objects of a field say, the last counts.
enum class FieldChange { FilledIn, Overwritten };

inline constexpr char16_t kNoComments[] = u"A signature allows no comments, and some were made or changed.";

// What a comparison has found that signers leave to others. Each note answers whether the signatures allow it here.
struct ChangeNotes {
    const ChangeRights rights;
    std::map<std::u16string, FieldChange> fields{};
    std::map<std::u16string, std::pair<std::u16string, std::u16string>> presets{};  // what filled in fields said before
    std::map<std::u16string, int32_t> signatures{};  // the fields of later ones, and the page on which each is seen
    bool hasNewComments = false, hasOtherComments = false;
    int32_t hiddenPage = 0;  // the first one, from 1, of which a new comment hides a part
    std::u16string cause{};  // a sentence for the user: what goes further than signers allow; the first counts

    bool Refuse(const std::u16string& why) {
        if (cause.empty()) cause = why;
        return false;
    }
    bool NoteField(const std::u16string& name, FieldChange change) {
        FieldChange& noted = fields.try_emplace(name, change).first->second;
        noted = std::max(noted, change);
        return rights.MayFillIn(name) || Refuse(u"The field " + name + u" is locked by a signature, and was changed.");
    }
    bool NoteNewComment() {
        hasNewComments = true;
        return rights.MayComment() || Refuse(kNoComments);
    }
    // One that was signed is different now, or gone.
    bool NoteOtherComment() {
        hasOtherComments = true;
        return rights.MayComment() || Refuse(kNoComments);
    }
};

}  // namespace tavro
