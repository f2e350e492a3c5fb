#pragma once

#include <functional>

#include "app/annotwriters/records/shape.h"

// A signature is drawn in as many strokes as it takes. All of them are one annotation, until a pause, Enter, or another
// tool. Undo takes back one after the other.
namespace rireriredor::tools {

void HoldSignature();  // the next stroke has begun
void AddSignatureStroke(int32_t page, const std::vector<PdfPt>& points);
// Holds the strokes for HoldWith: those that come after it belong to the same signature.
std::function<void()> HoldStrokes();
bool FinishSignature();  // whether one was being drawn
// Called when the tool is put away, and before the saved signatures are shown: attempts that were undone are not among
// them.
void KeepSignatures();

}  // namespace rireriredor::tools
