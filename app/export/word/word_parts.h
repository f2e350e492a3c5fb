#pragma once

#include <string>

#include "engine/api/page_blocks.h"

// The parts of a Word document beside its text.
namespace rireriredor::exports {

std::string BuildStylesXml(const tavro::DocumentBlocks& document);
// What the fonts are like, for programs that lack them.
std::string BuildFontTableXml(const tavro::DocumentBlocks& document);
std::string BuildNumberingXml(const tavro::DocumentBlocks& document);
std::string BuildSettingsXml(const tavro::DocumentBlocks& document);

}  // namespace rireriredor::exports
