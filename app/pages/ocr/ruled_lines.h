#pragma once

#include "app/pages/ocr/page_picture.h"

namespace rireriredor::pages {

// Takes the rules of tables and forms out of a level picture: the recogniser joins them with what stands beside them,
// and reads both wrong. Whether there were as many as a table has.
bool EraseRules(GreyPicture& picture, float zoom);

}  // namespace rireriredor::pages
