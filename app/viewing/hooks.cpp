/*
 * Gives this feature's hooks, which consist of a name alone.
 */
#include "app/viewing/hooks.h"

namespace rireriredor::view {

FeatureHooks Hooks() {
    return {.name = "view"};
}

}  // namespace rireriredor::view
