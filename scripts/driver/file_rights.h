#pragma once

namespace rireriredor::driver {

// No file is locked for root, as whom tests may run. From now on this thread, and those that it starts, obey its rights
// like everybody else's.
void ObeyFileRights();

}  // namespace rireriredor::driver
