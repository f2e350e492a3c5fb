#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "engine/api/geometry.h"
#include "engine/content/content_ops.h"
#include "engine/cos/object_source.h"
#include "engine/document/object_cache.h"

namespace tavro {

// An entry of a stream's resources, references followed.
IPtr<IPdfObj> FindResource(const ObjectSource& source, const IPtr<IPdfDict>& resources, const char* category,
                           std::string_view name);

// A form as the stream that shows it sees it.
struct FormContent {
    std::shared_ptr<const PsrContent> content;
    Matrix matrix;
    IPtr<IPdfDict> resources;
};
// `around` are the resources of the stream that shows it: old files leave a form's own to the page.
FormContent LoadForm(ObjectCache& cache, const ObjectSource& source, const IPtr<IPdfStreamObj>& form,
                     const IPtr<IPdfDict>& around);

// What the streams of one page share. A form may be shown a million times by forms that show each other; the page has
// to end all the same.
class FormWalk {
  public:
    // Holds while a form is walked through. False for one that is inside itself, or too deep.
    class Inside {
      public:
        Inside(FormWalk& walk, const void* form);
        ~Inside();
        Inside(const Inside&) = delete;
        Inside& operator=(const Inside&) = delete;
        explicit operator bool() const { return isAllowed_; }

      private:
        FormWalk& walk_;
        const bool isAllowed_;
    };
    // Counts an operation; false when there were too many.
    bool Step() { return --operationsLeft_ >= 0; }

  private:
    int64_t operationsLeft_ = 20'000'000;
    std::vector<const void*> active_;
};

}  // namespace tavro
