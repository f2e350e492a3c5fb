#pragma once

#include <cstdint>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/api/annotations.h"

// The names (/NM) by which the copies of a document know its annotations. Many programs write none. Such an annotation
// has a stand-in, which follows from what stays the same in it, so that all copies in which nobody has changed it give
// the same. Its first change writes that name into it.
namespace tavro {

std::u16string StandInName(const TAnnotationInfo& annotation);  // from its type, page, place, creation and author
bool IsStandInName(const std::u16string& name);
// Takes a name that is free: a number behind one that is taken tells twins apart. The answer is taken from now on.
using TakenNames = std::unordered_map<std::u16string, int64_t>;  // with the last number behind each
std::u16string TakeFreeName(const std::u16string& wanted, TakenNames& taken);

// As pdfPasteAnnot, for an annotation that is moved: it keeps its name, and so do the replies to it. Its date of change
// is now. The one that was copied is deleted by the caller.
int32_t pdfMoveAnnotToPage(Handle document, const AnnotCopy& copy, int32_t page, double x, double y);

// The names of all that lies on a page, in the order of pdfGetPageAnnots.
std::vector<std::u16string> pdfGetPageAnnotNames(Handle document, int32_t page);

}  // namespace tavro
