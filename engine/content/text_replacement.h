#pragma once

#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "engine/content/content_change.h"
#include "engine/content/text_layout.h"

namespace tavro {

// Shows another text where `places` say that one stands, with the fonts that are there. Only the operands of those
// strings change, and of them only the codes of letters that differ. Nothing when a font lacks a character or when the
// text belongs to a form or an annotation.
std::optional<std::vector<ContentChange>> ReplaceText(const PsrContent& content, const PageText& page,
                                                      std::u16string_view oldText, std::span<const TextPlace> places,
                                                      std::u16string_view newText);

}  // namespace tavro
