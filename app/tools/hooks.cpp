#include "app/tools/hooks.h"

namespace rireriredor::tools {

FeatureHooks Hooks() {
    return {.name = "tools"};
}

}  // namespace rireriredor::tools
