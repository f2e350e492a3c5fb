/*
 * Maps an event to its dictionary key for a kind of owner. Kinds become single bits, so that one
 * row can serve several: kAnnots is 16 | 2, or 18, for fields and annotations. kOwnerOutlineEntry
 * and kOwnerAnnotationToo have no bit in any row.
 */
#pragma once

#include <cstdint>

#include "engine/document/records/action_records.h"

namespace tavro {

constexpr uint32_t OwnerBit(int32_t kind) {
    return 1u << kind;
}
constexpr uint32_t kWidgets = OwnerBit(kOwnerField), kAnnots = kWidgets | OwnerBit(kOwnerAnnotation);
constexpr uint32_t kPages = OwnerBit(kOwnerPage), kDocument = OwnerBit(kOwnerDocument);

// Under which key of /AA its owners have an event; /A itself for kEventActivate.
struct EventKey {
    ActionEvent event;
    uint32_t owners;
    const char* key;
};
// A lookup needs the owner as well: C is kEventCalculate on a field but a closing page on a page,
// and kEventPageOpened is PO on an annotation but O on a page. Pages have O and C twice, so a
// search by key from the top meets kEventPageOpen and kEventPageClose first.
constexpr EventKey kEventKeys[] = {{kEventPageOpen, kPages, "O"},       {kEventPageClose, kPages, "C"},
                                   {kEventActivate, kAnnots, "A"},      {kEventEnter, kAnnots, "E"},
                                   {kEventExit, kAnnots, "X"},          {kEventMouseDown, kAnnots, "D"},
                                   {kEventFocus, kAnnots, "Fo"},        {kEventBlur, kAnnots, "Bl"},
                                   {kEventKeystroke, kWidgets, "K"},    {kEventFormat, kWidgets, "F"},
                                   {kEventCalculate, kWidgets, "C"},    {kEventValidate, kWidgets, "V"},
                                   {kEventPageVisible, kWidgets, "PV"}, {kEventPageInvisible, kWidgets, "PI"},
                                   {kEventPageOpened, kAnnots, "PO"},   {kEventPageClosed, kAnnots, "PC"},
                                   {kEventPageOpened, kPages, "O"},     {kEventPageClosed, kPages, "C"},
                                   {kEventWillClose, kDocument, "WC"},  {kEventWillSave, kDocument, "WS"},
                                   {kEventDidSave, kDocument, "DS"},    {kEventWillPrint, kDocument, "WP"},
                                   {kEventDidPrint, kDocument, "DP"}};

}  // namespace tavro
