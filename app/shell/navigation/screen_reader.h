#pragma once

namespace rireriredor {

// Screen readers get the text of the current page, and hear when it is another one. The page is read on a thread of its
// own, and not at all while none of them runs. To be called now and then.
void TellScreenReadersOfPage();
void ReadPageToThemAnew();  // an edit has changed it, perhaps

}  // namespace rireriredor
