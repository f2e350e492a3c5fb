#pragma once

#include <algorithm>
#include <map>
#include <set>
#include <string>
#include <utility>

#include "engine/sign/reading/change_rights.h"
#include "engine/sign/reading/page_additions.h"

namespace tavro {

// Of what several objects of a field say, the last counts.
enum class FieldChange { FilledIn, Overwritten };

inline constexpr char16_t kNoComments[] = u"A signature allows no comments, and some were made or changed.";

// What a comparison has found that signers leave to others. Each note answers whether the signatures allow it here.
struct ChangeNotes {
    const ChangeRights rights;
    std::map<std::u16string, FieldChange> fields{};
    std::map<std::u16string, std::pair<std::u16string, std::u16string>> presets{};  // what filled in fields said before
    std::set<std::u16string> signatures{};                                          // the fields of later ones
    std::map<int32_t, NewOnPage> pages{};                                           // from 0
    bool hasNewComments = false, hasOtherComments = false;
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
    // Notes that a comment which was signed is different now, or gone.
    bool NoteOtherComment() {
        hasOtherComments = true;
        return rights.MayComment() || Refuse(kNoComments);
    }
};

}  // namespace tavro
