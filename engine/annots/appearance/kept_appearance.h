#pragma once

#include <span>
#include <vector>

#include "engine/annots/appearance/drawn_strokes.h"
#include "engine/annots/appearance/generated_appearance.h"
#include "engine/document/records/annotation_records.h"

// Keeps an annotation's /AP in step with its other entries.
namespace tavro {

// Regenerates /AP and fits /Rect to it. An appearance that shows more than the entries say stays: a stamp's picture,
// what a caller has drawn, and that of any subtype that is not drawn here.
void RenewAppearance(TTavroPdfDoc& doc, AnnotRecord& annot, RectFit fit);
// Renews an appearance for a new /CA. One that is not regenerated gets the opacity as a whole.
void RenewOpacity(TTavroPdfDoc& doc, AnnotRecord& annot, double old);
// Whether the appearance shows more than the entries say. Then it can be moved, stretched and faded, but not restyled.
// Stamps, whose drawing is always kept, do not count.
bool HasOwnPicture(const TTavroPdfDoc& doc, const AnnotRecord& annot);
// What a free text's appearance leaves out: see shown_things.h.
bool HasUnseenBackground(const TTavroPdfDoc& doc, const AnnotRecord& annot);
bool HasUnseenBorder(const TTavroPdfDoc& doc, const AnnotRecord& annot);
// Whether another program has drawn curves through the few points of an ink annotation.
bool HasSmoothStrokes(const TTavroPdfDoc& doc, const AnnotRecord& annot);
// The normal appearance, unresolved, without the transparency group that RenewOpacity has put around it.
IPtr<IPdfObj> UnfadedAppearance(const ObjectSource& source, const IPtr<IPdfDict>& annotation);
// Takes one of an ink annotation's strokes out of the picture that another program drew. False when there is none, or
// when it does not tell the strokes apart.
bool TakeDrawnStroke(const TTavroPdfDoc& doc, const AnnotRecord& annot, std::span<const std::vector<Point>> strokes,
                     size_t stroke);
// Writes down what only the present appearance says of a line's endings, before that goes.
void SayFillOfEnds(const TTavroPdfDoc& doc, const IPtr<IPdfDict>& annotation);
// Draws the smooth strokes of another program with another pen. False when there are none.
bool RepaintSmoothStrokes(TTavroPdfDoc& doc, const AnnotRecord& annot, const StrokePen& pen);
void TurnAppearance(const ObjectSource& source, const IPtr<IPdfDict>& annotation, const Matrix& turn);
bool HasGeneratedAppearance(const ObjectSource& source, const IPtr<IPdfDict>& annotation);

// Opens a template as the appearance: its handle, or -1.
int32_t CreateAnnotAP(TTavroPdfDoc& doc, int32_t handle);

}  // namespace tavro
