#pragma once

#include <span>
#include <string>

#include "engine/content/editing/display_list.h"

namespace tavro {

// Content that shows an object by itself, as it looks on its page: with the settings, clips and marked content around
// it. Resources keep the names that they have there, marked content its numbers. Texts are the ranges of TextsOnOneWay.
// Of the marked content only what begins behind `outside`, an operation.
std::string ObjectAlone(const PsrContent& content, const PageText& page, std::span<const DisplayList::OpRange> ranges,
                        int32_t outside = -1);

}  // namespace tavro
