#pragma once

namespace rireriredor::misc {

// One message with the file of every tab; of a tab in the background as it stands now, saved or not.
void EmailAllOpenTabs();

}  // namespace rireriredor::misc
