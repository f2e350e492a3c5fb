#include "app/pages/hooks.h"

namespace rireriredor::pages {

FeatureHooks Hooks() {
    return {.name = "pages"};
}

}  // namespace rireriredor::pages
