#include "app/export/hooks.h"

namespace rireriredor::misc {

FeatureHooks Hooks() {
    return {.name = "misc"};
}

}  // namespace rireriredor::misc
