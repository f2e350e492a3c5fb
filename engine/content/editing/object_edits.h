#pragma once

#include <vector>

#include "engine/content/editing/display_list.h"
#include "engine/content/operators/content_serializer.h"

namespace tavro {

// What surrounds an object stays as it was: clips that it makes, the settings that it leaves behind, the place of text
// that goes on after it.

bool IsPartOfPath(const PsrOp& op);  // or clips to one
bool Paints(PsrOperator op);

// Takes the operations of an object out of a page.
std::vector<ContentChange> DeleteOperations(const PsrContent& content, const PageText& page,
                                            DisplayList::OpRange range);
// Puts other content in the place of an object, outside text objects; of text this is a range of TextsOnOneWay.
std::vector<ContentChange> PutInPlaceOf(const PsrContent& content, const PageText& page, DisplayList::OpRange range,
                                        const std::string& other);
// Operations that show text, as ranges of those that go on where the one before ends, and so move together.
std::vector<DisplayList::OpRange> TextsOnOneWay(const PsrContent& content, std::vector<int32_t> ops);
// The text matrix with which a text operation begins.
Matrix TextMatrixAt(const PsrContent& content, const PageText& page, int32_t op);
// The path itself with other points.
std::vector<ContentChange> TransformPath(const PsrContent& content, DisplayList::OpRange range, const Matrix& matrix);
// Draws operations through a matrix; text with the whole text object that it is in. Nothing where that would change
// what is drawn later: for text that clips it, and for a text object that restores a state from outside itself.
std::vector<ContentChange> TransformOperations(const PsrContent& content, DisplayList::OpRange range,
                                               const Matrix& matrix);
// Draws one of TextsOnOneWay through a matrix, and no other text. The matrix works in the page's user space.
std::vector<ContentChange> TransformShownText(const PsrContent& content, const PageText& page,
                                              DisplayList::OpRange range, const Matrix& matrix);

}  // namespace tavro
