#include "engine/annots/annotation_names.h"

#include <algorithm>
#include <cmath>

#include "engine/annots/annotation_entries.h"
#include "engine/api/annotation_names.h"
#include "engine/document/annotations.h"
#include "engine/document/values/pdf_text.h"
#include "platform/base/hash.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

constexpr std::u16string_view kStandInPrefix = u"tavro-";

TAnnotationInfo WhatStaysTheSame(const TTavroPdfDoc& doc, const AnnotRecord& annot) {
    const ObjectSource table(&doc.objects);
    TAnnotationInfo info;
    info.type = AnnotType(doc, annot);
    info.page = annot.PageIndex() + 1;
    info.rect = ShownAnnotRect(table, annot.dict, annot.page ? annot.page->Geometry().Rotate() : 0);
    info.author = AnnotTextEntry(table, annot.dict, "T");
    info.creationDate = NarrowPdfText(GetStringBytes(table.ResolveKey(annot.dict, "CreationDate")));
    return info;
}

}  // namespace

std::u16string StandInName(const TAnnotationInfo& annotation) {
    // Programs round a place differently, but not by more than a tenth of a point.
    const auto rounded = [](double number) {
        // Tenths of a point: 72.04 gives 720 and 72.06 gives 721. The remainder keeps huge numbers
        // within what llround can return; infinities and NaN count as 0.
        return std::isfinite(number) ? std::llround(std::fmod(number, 1e9) * 10) : 0;
    };
    const Rect& r = annotation.rect;
    const int64_t numbers[] = {annotation.type, annotation.page, rounded(r.x0),
                               rounded(r.y0),   rounded(r.x1),   rounded(r.y1)};
    std::string what(reinterpret_cast<const char*>(numbers), sizeof numbers);
    what += annotation.creationDate + '\n' + base::EncodeUtf8(annotation.author);
    return std::u16string(kStandInPrefix) + base::DecodeUtf8(base::HashText(what));
}

bool IsStandInName(const std::u16string& name) {
    return name.starts_with(kStandInPrefix);
}

std::u16string TakeFreeName(const std::u16string& wanted, TakenNames& taken) {
    const auto [place, isFree] = taken.try_emplace(wanted, 1);
    int64_t& number = place->second;  // it stays where it is when the table grows
    std::u16string name = wanted;
    if (!isFree) {
        // Wanting the name a three times gives a, a-2 and a-3; a number that is already taken is
        // passed over.
        do name = wanted + u"-" + base::IntToWide(++number);
        while (!taken.try_emplace(name, 1).second);
    }
    return name;
}

std::vector<std::u16string> PageAnnotNames(const TTavroPdfDoc& doc, int32_t pageIndex) {
    const std::vector<const AnnotRecord*> annots = PageAnnotations(doc, pageIndex);
    std::vector<std::u16string> names;
    for (const AnnotRecord* annot : annots)
        names.push_back(AnnotTextEntry(ObjectSource(&doc.objects), annot->dict, "NM"));
    TakenNames taken;
    for (const std::u16string& name : names) taken.emplace(name, 1);
    for (size_t i = 0; i < annots.size(); ++i) {
        if (names[i].empty()) names[i] = TakeFreeName(StandInName(WhatStaysTheSame(doc, *annots[i])), taken);
    }
    return names;
}

std::u16string StandInNameOf(const TTavroPdfDoc& doc, const AnnotRecord& annot) {
    const std::vector<const AnnotRecord*> annots = PageAnnotations(doc, annot.PageIndex());
    // Compares addresses: the record itself must be passed, not a copy.
    const auto place = std::ranges::find(annots, &annot) - annots.begin();
    return place == std::ssize(annots) ? u"" : PageAnnotNames(doc, annot.PageIndex())[static_cast<size_t>(place)];
}

}  // namespace tavro
