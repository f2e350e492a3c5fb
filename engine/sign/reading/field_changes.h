#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/annots/fields/field_view.h"
#include "engine/document/records/form_records.h"
#include "engine/sign/reading/change_notes.h"
#include "engine/sign/reading/later_changes.h"
#include "engine/sign/reading/letter_shapes.h"
#include "engine/sign/reading/page_pictures.h"
#include "engine/sign/reading/revisions.h"
#include "engine/sign/reading/shown_values.h"

namespace tavro {

// Compares the interactive forms of two revisions and what their fields look like. What it answers false to goes
// further than filling in and signing.
class FieldChanges {
  public:
    // `signatures` are those of today's file which were made later.
    FieldChanges(Revisions& revisions, ChangeNotes& notes, PagePictures& pictures,
                 std::span<const KnownSignature> signatures);

    void MatchFields();  // see Revisions
    bool AllowsForm();

    struct Widget {
        IPtr<IPdfDict> old, later;     // null where there was none
        IPtr<IPdfObj> entry;           // of today's list
        int32_t page = 0, index = -1;  // in the older list
    };
    bool AllowsWidget(const Widget& widget);
    bool AllowsNewWidget(const Widget& widget);

    // What a text without an appearance is drawn with.
    bool HasSameFonts();

  private:
    void MatchLists(const IPtr<IPdfObj>& old, const IPtr<IPdfObj>& later, int depth);
    bool AllowsList(const IPtr<IPdfObj>& old, const IPtr<IPdfObj>& later, const std::u16string& parent, int depth);
    bool AllowsField(const IPtr<IPdfDict>& old, const IPtr<IPdfDict>& later, const std::u16string& name);
    bool AllowsNewField(const IPtr<IPdfDict>& field, int depth);

    // What may differ in a field besides what is judged by itself.
    const std::vector<std::string_view>& KeysOfField(const FieldView& was, const FieldView& is);
    bool HasSameEntries(const IPtr<IPdfDict>& old, const IPtr<IPdfDict>& later,
                        const std::vector<std::string_view>& exceptions);

    bool HasSameValue(const IPtr<IPdfObj>& old, const IPtr<IPdfObj>& later);
    bool KeepsResources(const IPtr<IPdfObj>& old, const IPtr<IPdfObj>& later);

    const KnownSignature* LaterSignatureOf(const IPtr<IPdfDict>& field) const;
    bool AllowsSignature(const Widget& widget, const KnownSignature& signature);
    std::optional<ExtraForm> AddLook(const Widget& widget);  // to what the page has got

    bool AllowsValue(const FieldView& old, const FieldView& later, const std::u16string& name, const Widget& widget);
    bool LooksAlike(const FieldView& was, const FieldView& is, const Widget& widget);
    bool AllowsFilledIn(const FieldView& old, const FieldView& later, const std::u16string& name, const Widget& widget);
    bool ShowsValue(const FieldView& was, const FieldView& is, const Widget& widget);
    bool IsDrawnOtherwise(const FieldView& old, const FieldView& later);
    bool IsDrawnForForm(const FieldView& old, const FieldView& later, int32_t page);
    static bool IsDrawnAsTick(const FieldView& widget);
    bool HasKnownFonts(const FieldView& widget);
    bool HasTrueLetters(const FieldView& widget);
    bool StandsUpright(const FieldView& widget, int32_t page);
    bool Uncovers(const Widget& widget);
    bool NoteField(const Widget& widget, const std::u16string& name, FieldChange change);

    Revisions& revisions_;
    ChangeNotes& notes_;
    PagePictures& pictures_;
    const std::span<const KnownSignature> signatures_;
    const IPtr<IPdfDict> oldForm_, form_;
    const FormDefaults oldDefaults_, defaults_;
    std::optional<bool> hasSameFonts_;
    ObjectCache fonts_;  // of today's file
    ShownValues values_;
    LetterShapes letters_;
};

}  // namespace tavro
