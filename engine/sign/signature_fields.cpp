#include "engine/sign/signature_fields.h"

#include <algorithm>
#include <unordered_set>

#include "engine/cos/object_source.h"
#include "engine/document/values/pdf_text.h"

namespace tavro {
namespace {

constexpr int kDeepestField = 64;

class FieldWalk {
  public:
    explicit FieldWalk(PdfParserContext& file) : file_(&file) {}

    struct Inherited {
        std::u16string name;
        std::string type;
        int32_t container = 0;  // the object that the list of fields stands in
        int depth = 0;
    };

    void VisitAll(const IPtr<IPdfObj>& list, Inherited parent) {
        const IPtr<IPdfArray> fields = file_.ResolveArray(list);
        if (RefObjNum(list)) parent.container = RefObjNum(list);
        for (uint32_t i = 0; fields && i < fields->Size(); ++i) Visit(fields->Get(i), parent);
    }

    // Some programs add a signature to its page and forget the form's list. Their update gives its objects the highest
    // numbers, so only the last ones are looked through, however many a file has.
    void VisitForgotten() {
        constexpr int32_t kLast = 200;
        const int32_t limit = file_.File()->ObjectNumberLimit();
        for (int32_t number = std::max(limit - kLast, 1); number < limit; ++number) {
            const IPtr<IPdfDict> widget = AsDict(file_.File()->GetObjectInPassing(number));
            if (!widget || seen_.contains(widget.get()) || GetNameStr(widget->Get("FT")) != "Sig") continue;
            const IPtr<IPdfArray> annotations = file_.ResolveKeyArray(file_.ResolveKeyDict(widget, "P"), "Annots");
            for (uint32_t i = 0; widget->Has("V") && annotations && i < annotations->Size(); ++i) {
                if (RefObjNum(annotations->Get(i)) == number) Visit(annotations->Get(i), {});
            }
        }
    }

    FormOutline outline;

  private:
    void Visit(const IPtr<IPdfObj>& entry, Inherited own) {
        const IPtr<IPdfDict> field = file_.ResolveDict(entry);
        if (!field || own.depth == kDeepestField || !seen_.insert(field.get()).second) return;
        const std::u16string partialName = PdfTextToWide(GetStringBytes(file_.ResolveKey(field, "T")));
        const bool isTop = own.depth++ == 0;
        if (isTop) outline.topNames.push_back(partialName);
        if (!partialName.empty()) own.name += (own.name.empty() ? u"" : u".") + partialName;
        if (field->Has("FT")) own.type = file_.NameKey(field, "FT");
        if (RefObjNum(entry)) own.container = RefObjNum(entry);

        const IPtr<IPdfDict> value = own.type == "Sig" ? file_.ResolveKeyDict(field, "V") : nullptr;
        if (own.type != "Sig" && RefObjNum(entry)) outline.others[RefObjNum(entry)] = own.name;
        const bool isOnlyWidget = !isTop && partialName.empty();
        if (value ? seen_.insert(value.get()).second : own.type == "Sig" && !isOnlyWidget && !HasNamedKids(field)) {
            const int32_t valueObject = RefObjNum(field->Get("V"));
            outline.signatureFields.push_back(
                {own.name, RefObjNum(entry), value, valueObject ? valueObject : own.container});
        }
        VisitAll(field->Get("Kids"), own);
    }

    bool HasNamedKids(const IPtr<IPdfDict>& field) {
        const IPtr<IPdfArray> kids = file_.ResolveKeyArray(field, "Kids");
        for (uint32_t i = 0; kids && i < kids->Size(); ++i) {
            if (file_.ResolveKey(file_.ResolveDict(kids->Get(i)), "T")) return true;
        }
        return false;
    }

    const ObjectSource file_;
    std::unordered_set<const IPdfDict*> seen_;
};

}  // namespace

FormOutline EnumSignatureFields(PdfParserContext& file) {
    const IPtr<IPdfDict> catalog = file.GetCatalog(), form = ObjectSource(&file).ResolveKeyDict(catalog, "AcroForm");
    if (!form) return {};
    const int32_t formObject = RefObjNum(catalog->Get("AcroForm"));
    FieldWalk walk(file);
    walk.VisitAll(form->Get("Fields"),
                  {u"", "", formObject ? formObject : RefObjNum(file.GetTrailer()->Get("Root")), 0});
    if (file.GetTrailer()->Has("Prev")) walk.VisitForgotten();
    return std::move(walk.outline);
}

}  // namespace tavro
