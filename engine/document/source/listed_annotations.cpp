/*
 * Collects a page's annotation dictionaries and tells which of them have an action that depends on
 * fields.
 */
#include "engine/document/source/listed_annotations.h"

#include <algorithm>
#include <string_view>

namespace tavro {

std::vector<IPtr<IPdfDict>> ListedAnnotations(const ObjectSource& source, const IPtr<IPdfDict>& page) {
    std::vector<IPtr<IPdfDict>> annotations;
    const IPtr<IPdfArray> listed = source.ResolveKeyArray(page, "Annots");
    for (uint32_t i = 0; listed && i < listed->Size(); ++i) {
        const IPtr<IPdfObj> entry = listed->Get(i);
        IPtr<IPdfDict> annotation;
        if (source.File() && RefObjNum(entry)) annotation = AsDict(source.File()->GetObjectInPassing(RefObjNum(entry)));
        // Only a link keeps the dictionary that was read in passing; other entries, direct ones
        // included, are resolved the usual way, and one that gives no dictionary is left out.
        if (!IsLink(source, annotation)) annotation = source.ResolveDict(entry);
        if (annotation) annotations.push_back(annotation);
    }
    return annotations;
}

bool ActsOnFields(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
    constexpr std::string_view kActions[] = {"JavaScript", "ResetForm", "SubmitForm", "Hide"};
    return std::ranges::count(kActions, source.NameKey(source.ResolveKeyDict(annotation, "A"), "S")) != 0;
}

}  // namespace tavro
