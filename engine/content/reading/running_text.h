#pragma once

#include <vector>

#include "engine/content/reading/line_joints.h"

namespace tavro {

// A sentence that goes on over several lines is one text on each of them, however wide a gap in it is: the lines beside
// it run across that. `lines` go from the top.
void JoinRunningText(std::vector<JoinedLine>& lines);

}  // namespace tavro
