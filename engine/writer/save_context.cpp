#include "engine/writer/save_context.h"

#include "engine/document/values/named_codes.h"

namespace tavro {

IPtr<IPdfDict> SaveContext::CarryEntries(const IPtr<IPdfDict>& dict) {
    const IPtr<IPdfDict> copy = NewPdfDict();
    for (uint32_t i = 0; dict && i < dict->Count(); ++i) {
        const IPtr<IPdfObj> value = Carry(dict->ValueAt(i));
        if (value->Type() != kPdfNull) copy->Set(dict->KeyAt(i), value);
    }
    return copy;
}

IPtr<IPdfArray> SaveContext::CarryArray(const IPtr<IPdfDict>& dict, const char* key) {
    const IPtr<IPdfArray> array = ObjectSource(&doc.objects).ResolveKeyArray(dict, key), copy = NewPdfArray();
    for (uint32_t i = 0; array && i < array->Size(); ++i) copy->Append(Carry(array->Get(i)));
    return copy;
}

bool SaveContext::IsLostTarget(const IPtr<IPdfObj>& target) {
    const ObjectSource table(&doc.objects);
    const IPtr<IPdfDict> action = table.ResolveDict(target);
    const IPtr<IPdfArray> destination = action ? table.ResolveKeyArray(action, "D") : table.ResolveArray(target);
    const int32_t page = destination ? RefObjNum(destination->Get(0)) : 0;
    return page && !NumberOf(page);
}

IPtr<IPdfObj> DestinationArray(const IPtr<IPdfObj>& page, int32_t fit, const double (&values)[4],
                               const DestinationTail& tail, bool zeroLeaves) {
    const auto& [name, numbers] = kDestinationFits[fit > kFitXYZ && fit <= kFitBV ? fit : kFitXYZ];
    const IPtr<IPdfArray> array = NewPdfArray();
    array->Append(page);
    for (uint32_t i = 0; tail && i < tail->Size(); ++i) array->Append(tail->Get(i));
    if (tail) return array;
    array->Append(NewPdfName(std::string(name)));
    for (int i = 0; i < numbers; ++i) {
        const bool isUnchanged = zeroLeaves && numbers == 3 && values[i] == 0;
        array->Append(isUnchanged ? NewPdfNull() : NewPdfReal(values[i]));
    }
    return array;
}

}  // namespace tavro
