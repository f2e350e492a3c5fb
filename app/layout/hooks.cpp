/*
 * Describes the layout package by its name alone and sets no other hook.
 */
#include "app/layout/hooks.h"

namespace rireriredor::layout {

FeatureHooks Hooks() {
    return {.name = "layout"};
}

}  // namespace rireriredor::layout
