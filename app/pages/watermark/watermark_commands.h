#pragma once

namespace rireriredor::pages {

void AddWatermarkCommand();
void UpdateWatermarkCommand();  // on the pages that the user names
void RemoveWatermarksCommand();

}  // namespace rireriredor::pages
