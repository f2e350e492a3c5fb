#include "app/chrome/cursors.h"

namespace rireriredor {

HCURSOR LoadAppCursorOr(int, int systemCursor) {
    return LoadCursorW(nullptr, systemCursor);
}

}  // namespace rireriredor
