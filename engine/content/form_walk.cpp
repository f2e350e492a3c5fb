/*
 * Loads what is needed to walk through a form, and bounds the walk. Inside puts a form on the
 * stack of active ones while its content is followed, and draws on the same count of operations as
 * Step().
 */
#include "engine/content/form_walk.h"

#include <algorithm>

#include "engine/content/cached_values.h"

namespace tavro {

IPtr<IPdfObj> FindResource(const ObjectSource& source, const IPtr<IPdfDict>& resources, const char* category,
                           std::string_view name) {
    const IPtr<IPdfDict> entries = source.ResolveKeyDict(resources, category);
    return entries ? source.Resolve(entries->Get(std::string(name))) : IPtr<IPdfObj>();
}

FormContent LoadForm(ObjectCache& cache, const ObjectSource& source, const IPtr<IPdfStreamObj>& form,
                     const IPtr<IPdfDict>& around) {
    FormContent result{StreamContent(cache, source, form), {}, source.ResolveKeyDict(form, "Resources")};
    if (!result.resources) result.resources = around;
    const std::vector<double> m = source.Numbers(source.ResolveKey(form, "Matrix"));
    // Without six numbers the matrix keeps its default.
    if (m.size() >= 6) result.matrix = {m[0], m[1], m[2], m[3], m[4], m[5]};
    return result;
}

FormWalk::Inside::Inside(FormWalk& walk, const void* form)
    : walk_(walk), isAllowed_([&] {
          constexpr size_t kMaxDepth = 28;
          return walk.active_.size() < kMaxDepth &&
                 std::find(walk.active_.begin(), walk.active_.end(), form) == walk.active_.end();
      }()) {
    // Entering costs something even when a form is empty; otherwise forms that only show others
    // would hardly use up the count. At 50 each, 20,000,000 operations allow 400,000 forms.
    constexpr int64_t kCost = 50;  // of showing a form, in operations
    if (!isAllowed_) return;
    walk_.operationsLeft_ -= kCost;
    walk_.active_.push_back(form);
}

FormWalk::Inside::~Inside() {
    // A refused form was never pushed. Popping for it would take off the form around it.
    if (isAllowed_) walk_.active_.pop_back();
}

}  // namespace tavro
