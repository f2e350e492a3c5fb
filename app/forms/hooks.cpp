#include "app/forms/hooks.h"

namespace rireriredor::forms {

FeatureHooks Hooks() {
    return {.name = "forms"};
}

}  // namespace rireriredor::forms
