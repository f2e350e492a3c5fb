#include "app/panels/hooks.h"

namespace rireriredor::panels {

FeatureHooks Hooks() {
    return {.name = "panels"};
}

}  // namespace rireriredor::panels
