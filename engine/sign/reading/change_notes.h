#pragma once

#include <algorithm>
#include <map>
#include <string>

#include "engine/sign/reading/change_rights.h"

namespace tavro {

// Of what several objects of a field say, the last counts.
enum class FieldChange { FilledIn, Overwritten };

// What a comparison has found that signers leave to others. Each note answers whether the signatures allow it here.
struct ChangeNotes {
    const ChangeRights rights;
    std::map<std::u16string, FieldChange> fields{};
    std::map<std::u16string, int32_t> signatures{};  // the fields of later ones, and the page on which each is seen
    bool hasNewComments = false, hasOtherComments = false;
    int32_t hiddenPage = 0;  // the first one, from 1, of which a new comment hides a part

    bool NoteField(const std::u16string& name, FieldChange change) {
        FieldChange& noted = fields.try_emplace(name, change).first->second;
        noted = std::max(noted, change);
        return rights.MayFillIn(name);
    }
    bool NoteNewComment() {
        hasNewComments = true;
        return rights.MayComment();
    }
    // One that was signed is different now, or gone.
    bool NoteOtherComment() {
        hasOtherComments = true;
        return rights.MayComment();
    }
};

}  // namespace tavro
