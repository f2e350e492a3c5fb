/*
 * Translates field names of an inserted file into those that the document uses. NameHere changes a
 * single name by the table in source.form.names, and NamesHere applies it to copied values.
 * OtherFields walks the source form to list all fields but the excluded ones. AdaptLock uses both
 * to turn a signature's lock into an explicit list of fields.
 */
#include "engine/import/field_names.h"

#include <algorithm>
#include <unordered_set>

#include "engine/cos/doc_importer.h"
#include "engine/document/new_objects.h"
#include "engine/document/values/pdf_text.h"
#include "engine/document/values/values.h"

namespace tavro {
namespace {

std::u16string TextOf(const ObjectSource& objects, const IPtr<IPdfObj>& text) {
    return PdfTextToWide(GetStringBytes(objects.Resolve(text)));
}

// Walks the form of a file from the top.
class OtherFields {
  public:
    // Sorts the exclusions into object numbers and names before the walk starts, which compares
    // each field with both. The numbers are the document's, since the value has been copied, while
    // the names are still those of the file.
    OtherFields(const TTavroPdfDoc& doc, const OpenedSource& source, const IPtr<IPdfObj>& excluded)
        : source_(source), file_(source.Objects()) {
        const ObjectSource table(&doc.objects);
        const IPtr<IPdfArray> others = table.ResolveArray(excluded);
        for (uint32_t i = 0; others && i < others->Size(); ++i) {
            const int32_t object = RefObjNum(others->Get(i));
            object ? void(objects_.insert(object)) : names_.push_back(TextOf(table, others->Get(i)));
        }
        AddAll(source.form.top, u"", 0);
    }

    IPtr<IPdfArray> list = NewPdfArray();

  private:
    // Adds the shortest list that covers the fields: a field stands for all below it unless an
    // exclusion may lie there. With "A.x" excluded, a form of A with kids x and y, and B, gives
    // "A.y" and "B". The prefix above ends with a dot, except at the top, where it is empty.
    void AddAll(const IPtr<IPdfArray>& fields, const std::u16string& above, int depth) {
        constexpr int kDeepest = 64;
        for (uint32_t i = 0; fields && i < fields->Size() && depth < kDeepest; ++i) {
            const int32_t number = RefObjNum(fields->Get(i));
            const IPtr<IPdfDict> field = file_.ResolveDict(fields->Get(i));
            const std::u16string own = field ? TextOf(file_, field->Get("T")) : u"";
            if (own.empty() || !seen_.insert(number).second) continue;
            const std::u16string name = above + own;
            // The walk runs over the source file, so its number has to be mapped before it is
            // compared with the excluded ones.
            const auto copy = static_cast<int32_t>(source_.importer->MappedObjectNumber(static_cast<uint32_t>(number)));
            // An excluded field drops out with everything below it.
            if (objects_.contains(copy) || std::ranges::count(names_, name)) continue;
            // A reference does not tell how deep its field lies, so with any of them every field
            // is opened. Names are compared with the dot, so that "AB.c" does not open "A".
            const bool mayHaveExcluded = !objects_.empty() || std::ranges::any_of(names_, [&](const auto& each) {
                return each.starts_with(name + u'.');
            });
            const IPtr<IPdfArray> kids = mayHaveExcluded ? file_.ResolveKeyArray(field, "Kids") : nullptr;
            if (HasFields(kids)) {
                AddAll(kids, name + u'.', depth + 1);
            } else {
                list->Append(NewTextString(NameHere(source_, name)));
            }
        }
    }
    // Kids without a name are mere widgets, and the field is then listed itself.
    bool HasFields(const IPtr<IPdfArray>& kids) const {
        for (uint32_t i = 0; kids && i < kids->Size(); ++i) {
            const IPtr<IPdfDict> kid = file_.ResolveDict(kids->Get(i));
            if (kid && kid->Has("T")) return true;
        }
        return false;
    }

    const OpenedSource& source_;
    const ObjectSource file_;
    std::unordered_set<int32_t> objects_, seen_;
    std::vector<std::u16string> names_;
};

}  // namespace

std::u16string NameHere(const OpenedSource& source, const std::u16string& nameInFile) {
    // Only the part before the first dot is looked up. If "Form" is "Form2" here, "Form.City"
    // becomes "Form2.City". A name without a dot is looked up whole.
    const size_t end = std::min(nameInFile.find(u'.'), nameInFile.size());
    const auto known = source.form.names->find(nameInFile.substr(0, end));
    return known == source.form.names->end() ? nameInFile : known->second + nameInFile.substr(end);
}

IPtr<IPdfObj> NamesHere(const TTavroPdfDoc& doc, const OpenedSource& source, const IPtr<IPdfObj>& fields) {
    const ObjectSource table(&doc.objects);
    // Arrays are translated element by element, nested ones too.
    if (const IPtr<IPdfArray> list = table.ResolveArray(fields)) {
        const IPtr<IPdfArray> names = NewPdfArray();
        for (uint32_t i = 0; i < list->Size(); ++i) {
            names->Append(NamesHere(doc, source, list->Get(i)));
        }
        return names;
    }
    const IPtr<IPdfObj> text = table.Resolve(fields);
    // References and other values are handed back as they came.
    if (!text || text->Type() != kPdfString) return fields;
    const std::u16string name = TextOf(table, text), here = NameHere(source, name);
    return here == name ? fields : IPtr<IPdfObj>(NewTextString(here));
}

IPtr<IPdfArray> AllFieldsBut(const TTavroPdfDoc& doc, const OpenedSource& source, const IPtr<IPdfObj>& fields) {
    return OtherFields(doc, source, fields).list;
}

void AdaptLock(const TTavroPdfDoc& doc, const OpenedSource& source, const IPtr<IPdfDict>& field) {
    const ObjectSource table(&doc.objects);
    const IPtr<IPdfDict> lock = table.ResolveKeyDict(field, "Lock");
    if (!lock) return;
    // Changes go into a copy, so that other fields that refer to the same dictionary are not
    // affected.
    const IPtr<IPdfDict> copy = CopyOfDict(lock);
    const bool isNamed = table.NameKey(lock, "Action") == "Include";
    // Any action but Include is turned around into a list of what it covers, as the document has
    // fields that the file never meant.
    copy->Set("Action", NewPdfName("Include"));
    copy->Set("Fields", isNamed ? NamesHere(doc, source, lock->Get("Fields"))
                                : IPtr<IPdfObj>(AllFieldsBut(doc, source, lock->Get("Fields"))));
    field->Set("Lock", copy);
}

}  // namespace tavro
