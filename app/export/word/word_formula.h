#pragma once

#include <cstdint>
#include <string>

#include "engine/api/formula.h"

namespace rireriredor::exports {

// A formula as an equation of a text: the element m:oMath (ISO/IEC 29500-1, 22.1). `size` is that of its letters, and
// `highlight` the colour behind them, or -1.
std::string FormulaXml(const tavro::FormulaRow& formula, double size, int64_t highlight = -1);

}  // namespace rireriredor::exports
