/*
 * Collects font names from resource dictionaries, without reading what the pages draw. One
 * FontCollector serves the whole run, so its visited objects, its count of stream bytes and its
 * names carry over from page to page. Each page goes on a stack with the appearances of its
 * annotations; whatever comes off gives its fonts, and its forms and patterns go back on. The
 * search ends after the last page, at the limit or on cancel.
 */
#include "engine/import/source_fonts.h"

#include <algorithm>
#include <set>
#include <unordered_set>

#include "engine/import/opened_source.h"

namespace tavro {
namespace {

// Telling a form from a picture means loading it. In a huge scan the search keeps to the pages' own fonts from here on.
constexpr uint64_t kMostStreamBytes = uint64_t{96} << 20;

// "ABCDEF+Arial" is Arial.
std::string ShownName(std::string name) {
    constexpr size_t kTag = 6;
    const auto isCapital = [](char c) { return c >= 'A' && c <= 'Z'; };
    // The size test leaves a bare "ABCDEF+" alone, since nothing would remain of it.
    if (name.size() > kTag + 1 && name[kTag] == '+' && std::all_of(name.begin(), name.begin() + kTag, isCapital)) {
        name.erase(0, kTag + 1);
    }
    // Where char is signed, bytes from 0x80 up would be negative without the cast, and would be
    // erased from names in UTF-8.
    std::erase_if(name, [](char c) { return static_cast<unsigned char>(c) < ' '; });
    return name;
}

class FontCollector {
  public:
    FontCollector(PdfParserContext& file, size_t limit) : file_(&file), limit_(limit) {}

    bool IsFull() const { return names_.size() >= limit_; }
    std::vector<std::string> Names() const { return {names_.begin(), names_.end()}; }

    void AddPage(const IPtr<IPdfDict>& page) {
        std::vector<IPtr<IPdfDict>> owners = Appearances(page);
        owners.push_back(page);
        // The page was pushed last and comes off first, so its own fonts count towards the limit
        // before those of its annotations.
        while (!owners.empty() && !IsFull()) {
            const IPtr<IPdfDict> resources = FirstVisit(owners.back()->Get("Resources"));
            owners.pop_back();
            if (!resources) continue;
            for (const IPtr<IPdfDict>& font : NewEntries(resources, "Font")) {
                const std::string name = ShownName(file_.NameKey(font, "BaseFont"));
                if (!name.empty() && !IsFull()) names_.insert(name);
            }
            // Tested after the fonts are read: owners still on the stack give theirs too, but put
            // no further owners on it.
            if (streamBytes_ > kMostStreamBytes) continue;
            for (const char* category : {"XObject", "Pattern"}) {
                for (const IPtr<IPdfDict>& owner : NewEntries(resources, category)) owners.push_back(owner);
            }
        }
    }

  private:
    // What comments and fields look like, in each of their states.
    std::vector<IPtr<IPdfDict>> Appearances(const IPtr<IPdfDict>& page) {
        std::vector<IPtr<IPdfDict>> forms;
        const IPtr<IPdfArray> annotations = file_.ResolveKeyArray(page, "Annots");
        for (uint32_t i = 0; annotations && i < annotations->Size() && !IsFull(); ++i) {
            const IPtr<IPdfDict> looks = file_.ResolveKeyDict(FirstVisit(annotations->Get(i)), "AP");
            for (uint32_t k = 0; looks && k < looks->Count(); ++k) {
                const IPtr<IPdfDict> look = FirstVisit(looks->ValueAt(k));
                // An entry of AP is either a form itself or a dictionary with one form for each
                // state, such as On and Off.
                if (AsStream(look)) forms.push_back(look);
                for (uint32_t state = 0; look && !AsStream(look) && state < look->Count(); ++state) {
                    if (IPtr<IPdfDict> form = FirstVisit(look->ValueAt(state))) forms.push_back(std::move(form));
                }
            }
        }
        return forms;
    }

    // Null for what has been looked at: pages share their resources, and forms can hold each other.
    IPtr<IPdfDict> FirstVisit(const IPtr<IPdfObj>& value) {
        const int32_t number = RefObjNum(value);
        // Direct values have the number 0 and are not recorded. A circle needs a reference
        // somewhere, so the walk still ends.
        if (number && !seen_.insert(number).second) return {};
        const IPtr<IPdfObj> object = file_.Resolve(value);
        if (const IPtr<IPdfStreamObj> stream = AsStream(object)) streamBytes_ += stream->DataSize();
        return AsDict(object);
    }

    std::vector<IPtr<IPdfDict>> NewEntries(const IPtr<IPdfDict>& resources, const char* category) {
        std::vector<IPtr<IPdfDict>> entries;
        const IPtr<IPdfDict> all = FirstVisit(resources->Get(category));
        for (uint32_t i = 0; all && i < all->Count(); ++i) {
            if (IPtr<IPdfDict> entry = FirstVisit(all->ValueAt(i))) entries.push_back(std::move(entry));
        }
        return entries;
    }

    const ObjectSource file_;
    const size_t limit_;
    std::unordered_set<int32_t> seen_;
    uint64_t streamBytes_ = 0;
    std::set<std::string> names_;
};

}  // namespace

std::vector<std::string> SourceFontNames(const TTavroPdfDoc& doc, int32_t limit, const std::atomic<bool>* cancel) {
    const OpenedSource* source = CurrentSource(doc);
    if (!source) return {};
    PdfParserContext& file = *source->parser;
    // A negative limit would turn into a huge size_t. As 0 it makes the collector full from the
    // start.
    FontCollector fonts(file, static_cast<size_t>(std::max(limit, 0)));
    for (int32_t index = 0, count = file.GetPageCount(); index < count && !fonts.IsFull(); ++index) {
        // Cancelling is not an error: the names found so far are returned.
        if (cancel && *cancel) break;
        if (const IPtr<IPdfDict> page = file.GetPageDict(index)) fonts.AddPage(page);
    }
    return fonts.Names();
}

}  // namespace tavro
