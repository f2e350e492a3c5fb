#pragma once

#include <vector>

#include "engine/sign/reading/field_changes.h"

namespace tavro {

// Compares what lies on the pages of two revisions.
class AnnotationChanges {
  public:
    AnnotationChanges(Revisions& revisions, ChangeNotes& notes, PagePictures& pictures, FieldChanges& fields)
        : revisions_(revisions), notes_(notes), pictures_(pictures), fields_(fields) {}

    // Finds out which annotation of today's page is which (see Revisions); first for all pages.
    void MatchPage(int32_t page, const IPtr<IPdfDict>& old, const IPtr<IPdfDict>& later);
    // False when more was done there than signing, filling in and commenting.
    bool AllowsPage(int32_t page);

  private:
    struct Listed {
        IPtr<IPdfObj> old, later;        // entries of the lists; null where there is none
        int32_t index = -1, place = -1;  // in the older one, and in today's
    };

    bool AllowsOrder(const std::vector<Listed>& listed);
    bool Allows(int32_t page, const Listed& listed);
    bool AllowsNew(int32_t page, const IPtr<IPdfObj>& entry, const IPtr<IPdfDict>& annotation);
    bool AllowsNewComment(int32_t page, const IPtr<IPdfDict>& annotation);

    Revisions& revisions_;
    ChangeNotes& notes_;
    PagePictures& pictures_;
    FieldChanges& fields_;
    std::vector<std::vector<Listed>> pages_;
};

}  // namespace tavro
