#include "engine/annots/annotation_snapshots.h"

#include "engine/annots/annotation_properties.h"
#include "engine/document/annotations.h"
#include "engine/document/values/values.h"

namespace tavro {

struct AnnotState {
    struct Member {
        int32_t handle;
        IPtr<IPdfDict> dict;  // the annotation's own, by which its document is known
        IPtr<IPdfDict> entries;
        IPtr<IPdfObj> drawnAppearance;
    };
    std::vector<Member> members;  // the annotation, and its pop-up if it had one
};

AnnotSnapshot SnapshotAnnot(TTavroPdfDoc& doc, const AnnotRecord& annot) {
    auto state = std::make_shared<AnnotState>();
    for (const AnnotRecord* member : std::initializer_list<const AnnotRecord*>{&annot, PopupOf(doc, annot)}) {
        if (member)
            state->members.push_back({member->handle, member->dict, CopyOfDict(member->dict), member->drawnAppearance});
    }
    return state;
}

bool RestoreAnnotSnapshot(TTavroPdfDoc& doc, const AnnotState& state) {
    const AnnotRecord* annot = doc.annots->Find(state.members[0].handle);
    if (!annot || annot->dict != state.members[0].dict) return false;
    const int32_t popup = state.members.size() > 1 ? state.members[1].handle : 0;
    if (const AnnotRecord* present = PopupOf(doc, *annot); present && present->handle != popup) {
        DeleteAnnot(doc, present->handle);
    }
    if (!annot->deleted) RestoreAnnot(doc, popup);
    // The dictionaries are restored in place, since the object table and the form hold them too.
    for (const AnnotState::Member& member : state.members) {
        for (auto i = static_cast<uint32_t>(member.dict->Count()); i-- > 0;) member.dict->Remove(member.dict->KeyAt(i));
        SetEntries(member.dict, member.entries);
        doc.annots->Find(member.handle)->drawnAppearance = member.drawnAppearance;
    }
    return true;
}

}  // namespace tavro
