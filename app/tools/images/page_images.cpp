#include "app/tools/images/page_images.h"

namespace rireriredor::tools {

bool OnImageMouse(UINT, int, int) {
    return false;
}

bool ClearImageSelection() {
    return false;
}

bool CopySelectedImage() {
    return false;
}

void PaintSelectedImage(HDC) {}

}  // namespace rireriredor::tools
