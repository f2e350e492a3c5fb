#pragma once

#include <string>
#include <unordered_set>

#include "app/comments/records/annot_info.h"

namespace rireriredor::comments {

// The names by which programs that exchange comments know them: /NM, or for a comment without one a name that follows
// from what stays the same in it, so that every copy of the document gives the same.
class CommentNames {
  public:
    std::u16string NameOf(const AnnotInfo& record);  // another one each time, unless the record has its own

  private:
    std::unordered_set<std::u16string> given_;
};

}  // namespace rireriredor::comments
