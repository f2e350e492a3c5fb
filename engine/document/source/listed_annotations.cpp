#include "engine/document/source/listed_annotations.h"

namespace tavro {

std::vector<IPtr<IPdfDict>> ListedAnnotations(const ObjectSource& source, const IPtr<IPdfDict>& page) {
    std::vector<IPtr<IPdfDict>> annotations;
    const IPtr<IPdfArray> listed = source.ResolveKeyArray(page, "Annots");
    for (uint32_t i = 0; listed && i < listed->Size(); ++i) {
        const IPtr<IPdfObj> entry = listed->Get(i);
        IPtr<IPdfDict> annotation;
        if (source.File() && RefObjNum(entry)) annotation = AsDict(source.File()->GetObjectInPassing(RefObjNum(entry)));
        if (!IsLink(source, annotation)) annotation = source.ResolveDict(entry);
        if (annotation) annotations.push_back(annotation);
    }
    return annotations;
}

}  // namespace tavro
