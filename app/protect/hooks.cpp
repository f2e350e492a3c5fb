#include "app/protect/hooks.h"

namespace rireriredor::protect {

FeatureHooks Hooks() {
    return {.name = "protect"};
}

}  // namespace rireriredor::protect
