#include "app/readaloud/hooks.h"

namespace rireriredor::readaloud {

FeatureHooks Hooks() {
    return {.name = "readaloud"};
}

}  // namespace rireriredor::readaloud
