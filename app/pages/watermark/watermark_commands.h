#pragma once

namespace rireriredor::pages {

void AddWatermarkCommand();
void UpdateWatermarkCommand();  // the new one takes the place of all that were added
void RemoveWatermarksCommand();

}  // namespace rireriredor::pages
