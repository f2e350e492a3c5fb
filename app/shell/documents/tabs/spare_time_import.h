#pragma once

namespace rireriredor {

// Reads some of the annotations that opening has left in the file, so that the first edit need not. For the timer.
void ImportAnnotationsInSpareTime();

}  // namespace rireriredor
