#include "app/write/hooks.h"

namespace rireriredor::write {

FeatureHooks Hooks() {
    return {.name = "write"};
}

}  // namespace rireriredor::write
