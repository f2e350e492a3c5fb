/*
 * Lists the signature fields of a file, together with the names of top fields, the other fields
 * and signed dictionaries that belong to no page. A FieldWalk first goes down the form's tree,
 * handing name, type and enclosing object from parent to child. If forgotten fields are wanted, it
 * then compares how many byte ranges the file mentions with the signatures found, and goes through
 * all objects only if some seem to be missing. Both passes share the set of visited dictionaries,
 * so the tree has to be walked first.
 */
#include "engine/sign/signature_fields.h"

#include <algorithm>
#include <functional>
#include <string_view>
#include <unordered_set>

#include "engine/cos/object_source.h"
#include "engine/document/values/pdf_text.h"

namespace tavro {
namespace {

// Bounds the way down through /Kids and the way up through /Parent.
constexpr int kDeepestField = 64;

// How often a file says what a signature covers. That is never encrypted or packed, since the signature leaves itself
// out. Of a very large file, only the end is looked through.
int CountByteRanges(const IPtr<IPdfStream>& file) {
    constexpr std::string_view kKey = "/ByteRange";
    constexpr int64_t kMost = int64_t{96} << 20;
    constexpr size_t kBlock = size_t{1} << 20;
    const std::boyer_moore_horspool_searcher search(kKey.begin(), kKey.end());
    int count = 0;
    std::string text;
    file->Seek(std::max<int64_t>(file->Size() - kMost, 0), 0);
    while (true) {
        // The last nine bytes of a block are carried over, one fewer than the key has, so a key
        // split between two blocks is found and none is counted twice.
        const size_t kept = std::min(text.size(), kKey.size() - 1);
        text.erase(0, text.size() - kept);
        text.resize(kept + kBlock);
        text.resize(kept + file->Read(text.data() + kept, kBlock));
        // Nothing was read beyond the carried bytes: the file is at its end.
        if (text.size() == kept) return count;
        for (auto at = text.cbegin(); (at = std::search(at, text.cend(), search)) != text.cend(); ++at) ++count;
    }
}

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
        // A list that is an object of its own contains its direct entries, and so takes the place
        // of the parent's object.
        if (RefObjNum(list)) parent.container = RefObjNum(list);
        for (uint32_t i = 0; fields && i < fields->Size(); ++i) Visit(fields->Get(i), parent);
    }

    // Finds signatures that some programs add to a page, and forget in the form's list. It may have any number.
    void VisitForgotten() {
        const auto isSigned = [](const SignatureField& field) { return static_cast<bool>(field.value); };
        const IPtr<IPdfDict> rights = file_.ResolveKeyDict(file_.File()->GetCatalog(), "Perms");
        // Usage rights are a signature without a field, so they count as known and do not set off
        // the search by themselves.
        const int known = static_cast<int>(std::ranges::count_if(outline.signatureFields, isSigned)) +
                          static_cast<int>(rights && (rights->Has("UR") || rights->Has("UR3")));
        // Earlier revisions may repeat a key and raise the count. That costs a needless search but
        // adds no fields, as the tests below still apply.
        if (CountByteRanges(file_.File()->FileBytes()) <= known) return;
        for (int32_t number = 1; number < file_.File()->ObjectNumberLimit(); ++number) {
            const IPtr<IPdfDict> field = AsDict(file_.File()->GetObjectInPassing(number));
            if (!field || !field->Has("V") || seen_.contains(field.get())) continue;
            const IPtr<IPdfDict> value = file_.ResolveKeyDict(field, "V");
            if (!value || !value->Has("ByteRange") || seen_.contains(value.get())) continue;
            // Signed, but on no page: kept apart from the fields and without a name.
            if (!IsOnPage(number, field)) {
                outline.strays.push_back({u"", number, value, RefObjNum(field->Get("V"))});
                continue;
            }
            // Depth 0 makes it a top field. The type "Sig" stands in for a missing /FT, and Visit
            // adds the field's own name to that of its parents.
            Visit(NewPdfRef(number, 0), {ParentName(field), "Sig", 0, 0});
        }
    }

    FormOutline outline;

  private:
    // Takes the inherited values as a copy, so what one field changes reaches its kids but not its
    // siblings.
    void Visit(const IPtr<IPdfObj>& entry, Inherited own) {
        const IPtr<IPdfDict> field = file_.ResolveDict(entry);
        // The set of visited dictionaries ends loops in /Kids and skips a field that is listed
        // twice.
        if (!field || own.depth == kDeepestField || !seen_.insert(field.get()).second) return;
        const std::u16string partialName = PdfTextToWide(GetStringBytes(file_.ResolveKey(field, "T")));
        const bool isTop = own.depth++ == 0;
        if (isTop) outline.topNames.push_back(partialName);
        // A field "sign" below "page" becomes "page.sign"; one without a name keeps its parent's.
        if (!partialName.empty()) own.name += (own.name.empty() ? u"" : u".") + partialName;
        if (field->Has("FT")) own.type = file_.NameKey(field, "FT");
        if (RefObjNum(entry)) own.container = RefObjNum(entry);

        const IPtr<IPdfDict> value = own.type == "Sig" ? file_.ResolveKeyDict(field, "V") : nullptr;
        if (own.type != "Sig" && RefObjNum(entry)) outline.others[RefObjNum(entry)] = own.name;
        const bool isOnlyWidget = !isTop && partialName.empty();
        // A value shared by a field and its widget is reported once. An empty signature field is
        // reported too, unless it is a mere widget of its parent or a group whose named kids speak
        // for themselves.
        if (value ? seen_.insert(value.get()).second : own.type == "Sig" && !isOnlyWidget && !HasNamedKids(field)) {
            // A value written directly into the field has no number, so the object that encloses
            // it is given instead; the validation looks there for the bytes.
            const int32_t valueObject = RefObjNum(field->Get("V"));
            outline.signatureFields.push_back(
                {own.name, RefObjNum(entry), value, valueObject ? valueObject : own.container});
        }
        VisitAll(field->Get("Kids"), own);
    }

    std::u16string ParentName(IPtr<IPdfDict> field) {
        std::u16string name;
        // Climbs from the nearest parent, so each further name is put in front.
        for (int depth = 0; depth < kDeepestField && (field = file_.ResolveKeyDict(field, "Parent")); ++depth) {
            const std::u16string partial = PdfTextToWide(GetStringBytes(file_.ResolveKey(field, "T")));
            if (!partial.empty()) name = partial + (name.empty() ? u"" : u".") + name;
        }
        return name;
    }

    // Itself, or the widget that it has for its page.
    bool IsOnPage(int32_t number, const IPtr<IPdfDict>& field) {
        // The pages are gone through once, at the first question, as this is needed only for
        // forgotten fields.
        if (!hasListed_) {
            hasListed_ = true;
            for (int32_t i = 0; i < file_.File()->GetPageCount(); ++i) {
                const IPtr<IPdfArray> list = file_.ResolveKeyArray(file_.File()->GetPageDict(i), "Annots");
                for (uint32_t k = 0; list && k < list->Size(); ++k) listed_.insert(RefObjNum(list->Get(k)));
            }
        }
        if (listed_.contains(number)) return true;
        const IPtr<IPdfArray> kids = file_.ResolveKeyArray(field, "Kids");
        for (uint32_t i = 0; kids && i < kids->Size(); ++i) {
            // Zero means that the kid is no reference, and direct annotations put a zero into the
            // set as well, so it must not count as a match.
            if (RefObjNum(kids->Get(i)) && listed_.contains(RefObjNum(kids->Get(i)))) return true;
        }
        return false;
    }

    bool HasNamedKids(const IPtr<IPdfDict>& field) {
        const IPtr<IPdfArray> kids = file_.ResolveKeyArray(field, "Kids");
        for (uint32_t i = 0; kids && i < kids->Size(); ++i) {
            if (file_.ResolveKey(file_.ResolveDict(kids->Get(i)), "T")) return true;
        }
        return false;
    }

    const ObjectSource file_;
    // Holds fields and signature values alike.
    std::unordered_set<const IPdfDict*> seen_;
    std::unordered_set<int32_t> listed_;  // annotations of pages
    bool hasListed_ = false;
};

}  // namespace

FormOutline EnumSignatureFields(PdfParserContext& file, Forgotten forgotten) {
    const IPtr<IPdfDict> catalog = file.GetCatalog(), form = ObjectSource(&file).ResolveKeyDict(catalog, "AcroForm");
    FieldWalk walk(file);
    if (form) {
        // The enclosing object is the form if it has a number, or else the catalog that it is
        // written into.
        const int32_t formObject = RefObjNum(catalog->Get("AcroForm"));
        walk.VisitAll(form->Get("Fields"),
                      {u"", "", formObject ? formObject : RefObjNum(file.GetTrailer()->Get("Root")), 0});
    }
    if (forgotten == Forgotten::Wanted) walk.VisitForgotten();
    // A member is not moved on return by itself; without std::move the outline would be copied.
    return std::move(walk.outline);
}

}  // namespace tavro
