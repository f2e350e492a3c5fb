#include "engine/import/structure_tags.h"

#include <algorithm>
#include <string_view>
#include <tuple>
#include <unordered_map>
#include <unordered_set>

#include "engine/document/objects.h"
#include "engine/document/records/authoring_records.h"
#include "engine/document/records/catalog_records.h"
#include "engine/document/structure.h"
#include "engine/document/values/pdf_text.h"
#include "engine/document/values/values.h"
#include "engine/import/opened_source.h"

namespace tavro {
namespace {

// Elements within a paragraph (ISO 32000-2, 14.8.4.7).
constexpr std::string_view kInline[] = {"Span",  "Quote", "Note", "Reference", "BibEntry", "Code",     "Link",
                                        "Annot", "Ruby",  "RB",   "RT",        "RP",       "Warichu",  "WT",
                                        "WP",    "Em",    "Sub",  "Lbl",       "Strong",   "NonStruct"};

class TagReader {
  public:
    // Pages by the objects that stand for them.
    TagReader(const ObjectSource& objects, std::unordered_map<int32_t, int32_t> pages)
        : table_(objects), pages_(std::move(pages)) {}

    std::vector<ContentTag> Read(const IPtr<IPdfDict>& root) {
        roles_ = table_.ResolveKeyDict(root, "RoleMap");
        std::vector<Element> open{{root, {}}};
        std::unordered_set<const IPdfDict*> seen{root.get()};
        while (!open.empty()) {
            const Element element = std::move(open.back());
            open.pop_back();
            const IPtr<IPdfArray> array = table_.ResolveKeyArray(element.dict, "K");
            for (uint32_t i = array ? static_cast<uint32_t>(array->Size()) : 1; i-- > 0;) {
                const IPtr<IPdfObj> kid = array ? array->Get(i) : element.dict->Get("K");
                const IPtr<IPdfDict> dict = table_.ResolveDict(kid);
                if (!dict) {
                    Add(element.tag, GetIntOr(table_.Resolve(kid), -1));
                } else if (dict->Has("MCID")) {
                    ContentTag tag = element.tag;
                    if (dict->Has("Pg")) tag.page = PageOf(dict);
                    // Marks of forms count by themselves.
                    if (!dict->Has("Stm")) Add(tag, table_.IntKey(dict, "MCID", -1));
                } else if (dict->Has("S") && seen.insert(dict.get()).second) {
                    open.push_back({dict, TagOf(dict, element.tag)});
                }
            }
        }
        std::ranges::sort(tags_, {}, [](const ContentTag& tag) { return std::tuple(tag.page, tag.mark); });
        return std::move(tags_);
    }

  private:
    struct Element {
        IPtr<IPdfDict> dict;
        ContentTag tag;  // what it gives its kids
    };

    int32_t PageOf(const IPtr<IPdfDict>& dict) const {
        const auto page = pages_.find(RefObjNum(dict->Get("Pg")));
        return page == pages_.end() ? 0 : page->second;
    }

    std::string RoleOf(const IPtr<IPdfDict>& dict) const {
        constexpr int kMostSteps = 8;
        std::string role = table_.NameKey(dict, "S");
        for (int i = 0; roles_ && i < kMostSteps && roles_->Has(role.c_str()); ++i) {
            const std::string next = table_.NameKey(roles_, role.c_str());
            if (next.empty() || next == role) break;
            role = next;
        }
        return role;
    }

    ContentTag TagOf(const IPtr<IPdfDict>& dict, const ContentTag& parent) {
        ContentTag tag = parent;
        if (dict->Has("Pg")) tag.page = PageOf(dict);
        if (dict->Has("Alt")) tag.alternate = PdfTextToWide(table_.TextBytes(dict->Get("Alt")));
        const std::string role = RoleOf(dict);
        if (std::ranges::count(kInline, role)) return tag;
        tag.block = ++blocks_;
        const bool isLevel = role.size() == 2 && role[0] == 'H' && role[1] >= '1' && role[1] <= '6';
        tag.heading = isLevel ? role[1] - '0' : role == "H" || role == "Title" ? 1 : 0;
        return tag;
    }

    void Add(ContentTag tag, int64_t mark) {
        constexpr int64_t kMostMarks = 1'000'000;
        if (mark < 0 || mark > kMostMarks || tag.page < 1) return;
        tag.mark = static_cast<int32_t>(mark);
        tags_.push_back(std::move(tag));
    }

    const ObjectSource table_;
    IPtr<IPdfDict> roles_;
    const std::unordered_map<int32_t, int32_t> pages_;
    std::vector<ContentTag> tags_;
    int32_t blocks_ = 0;
};

}  // namespace

std::vector<ContentTag> ReadStructureTags(const TTavroPdfDoc& doc) {
    if (!doc.authoring->structure.elements.empty()) return {};
    std::unordered_map<int32_t, int32_t> pages;
    // The tree comes into the document when the rest of its catalogue does, before anything is changed.
    if (doc.catalog->structTreeRoot) {
        const IPtr<IPdfDict> root = AsDict(doc.objects.Get(static_cast<uint32_t>(doc.catalog->structTreeRoot)));
        for (const PagePlaceholder& placeholder : PagePlaceholders(doc)) {
            const TTavroPdfPage* page = doc.PageAt(doc.PageOfSource(placeholder.page));
            if (page && IsInStructure(doc, *page))
                pages[static_cast<int32_t>(placeholder.objectNumber)] = page->Index() + 1;
        }
        return root ? TagReader(ObjectSource(&doc.objects), std::move(pages)).Read(root) : std::vector<ContentTag>();
    }
    const OpenedSource* source = PrimarySource(doc);
    if (!source || source->catalogImported || source->cameAsTemplates) return {};
    const IPtr<IPdfDict> root = source->Objects().ResolveKeyDict(source->parser->GetCatalog(), "StructTreeRoot");
    if (!root) return {};
    const std::vector<int32_t> objects = source->parser->GetPageObjNums();
    for (size_t i = 0; i < objects.size(); ++i) {
        const int32_t page = doc.PageOfSource({source->id, static_cast<int32_t>(i)});
        if (objects[i] && page >= 0) pages[objects[i]] = page + 1;
    }
    return TagReader(source->Objects(), std::move(pages)).Read(root);
}

}  // namespace tavro
