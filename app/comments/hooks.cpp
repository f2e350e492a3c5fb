#include "app/comments/hooks.h"

namespace rireriredor::comments {

FeatureHooks Hooks() {
    return {.name = "comments"};
}

}  // namespace rireriredor::comments
