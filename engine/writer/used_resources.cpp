#include "engine/writer/used_resources.h"

#include <algorithm>
#include <unordered_set>
#include <vector>

#include "engine/cos/lexer.h"
#include "engine/document/source/import_source.h"
#include "engine/document/values/values.h"

namespace tavro {
namespace {

constexpr const char* kDrawnCategories[] = {"XObject", "Pattern", "Shading", "Properties"};

using Names = std::unordered_set<std::string>;

// Whatever looks like a name counts, also in strings and inline images: one too many does no harm, and no damage to
// the content can hide one.
void CollectNames(std::string_view content, Names& names) {
    const auto endsName = [](char c) {
        return IsPdfSpace(static_cast<uint8_t>(c)) || IsPdfDelimiter(static_cast<uint8_t>(c));
    };
    for (size_t at = content.find('/'); at != content.npos; at = content.find('/', at + 1)) {
        const std::string name(content.begin() + at + 1,
                               std::find_if(content.begin() + at + 1, content.end(), endsName));
        names.insert(name);
        if (name.find('#') != name.npos) names.insert(CosLexer(NewMemoryPdfStreamFromString("/" + name)).Next().text);
    }
}

// The content of a form, a tiling pattern or the glyphs of a Type 3 font.
std::optional<std::string> ContentOf(const ObjectSource& from, const IPtr<IPdfDict>& owner) {
    if (AsStream(owner)) return from.GetWholeStream(owner);
    std::string content;
    uint64_t budget = kMaxDecodedSize;
    const IPtr<IPdfDict> glyphs = from.ResolveKeyDict(owner, "CharProcs");
    for (uint32_t i = 0; glyphs && i < glyphs->Count(); ++i) {
        content += from.TextBytes(glyphs->ValueAt(i), budget).value_or("") + "\n";
    }
    return budget > 0 ? std::optional(std::move(content)) : std::nullopt;
}

bool HasContent(const ObjectSource& from, const IPtr<IPdfDict>& dict) {
    if (!dict) return false;
    return AsStream(dict) ? from.NameKey(dict, "Subtype") == "Form" || dict->Has("TilingType") : dict->Has("CharProcs");
}

// Whether content names none of its resources and is no text: another program may know its filter.
bool IsUnreadable(const ObjectSource& from, const IPtr<IPdfDict>& resources, std::string_view content,
                  const Names& names) {
    for (uint32_t i = 0; i < resources->Count(); ++i) {
        const IPtr<IPdfDict> entries = from.ResolveDict(resources->ValueAt(i));
        if (entries && std::ranges::any_of(names, [&](const std::string& name) { return entries->Has(name); }))
            return false;
    }
    return !names.contains("W") /* of an inline image */ &&
           std::ranges::any_of(content, [](char c) { return c > 0 && c < '\t'; });
}

// A content stream without /Resources uses those of the content that invokes it.
bool CollectInheritedNames(const ObjectSource& from, const IPtr<IPdfDict>& resources, Names& names) {
    std::unordered_set<std::string> seen;
    for (size_t known = 0; known != names.size();) {
        known = names.size();
        for (const char* category : {"XObject", "Pattern", "Font"}) {
            const IPtr<IPdfDict> entries = from.ResolveKeyDict(resources, category);
            if (!entries) continue;
            for (const std::string& name : std::vector(names.begin(), names.end())) {
                if (!entries->Has(name) || !seen.insert(category + name).second) continue;
                const IPtr<IPdfDict> owner = from.ResolveDict(entries->Get(name));
                if (!HasContent(from, owner)) continue;
                const IPtr<IPdfDict> own = from.ResolveKeyDict(owner, "Resources");
                if (own && own->Count()) continue;
                const std::optional<std::string> content = ContentOf(from, owner);
                if (!content) return false;
                CollectNames(*content, names);
            }
        }
    }
    return true;
}

}  // namespace

bool MayHaveUnusedResources(const TTavroPdfDoc& doc, const PageChoice& pages) {
    const std::shared_ptr<ImportSource>& opened = doc.import->primary;
    if (!opened || pages.IsExcerpt() || !doc.RemovedPages().empty()) return true;
    for (int32_t i = 0; i < doc.PageCount(); ++i) {
        if (!doc.PageAt(i)->contentPending || doc.PageAt(i)->source != opened) return true;
    }
    return doc.PageCount() != opened->parser->GetPageCount();
}

IPtr<IPdfObj> UsedResources(const ObjectSource& from, const IPtr<IPdfObj>& value,
                            const std::function<std::optional<std::string>()>& content) {
    const IPtr<IPdfDict> resources = from.ResolveDict(value);
    const auto hasEntries = [&](const char* category) {
        const IPtr<IPdfDict> entries = from.ResolveKeyDict(resources, category);
        return entries && entries->Count();
    };
    if (!resources || std::ranges::none_of(kDrawnCategories, hasEntries)) return value;
    Names names;
    const std::optional<std::string> text = content();
    if (!text) return value;
    CollectNames(*text, names);
    if (IsUnreadable(from, resources, *text, names) || !CollectInheritedNames(from, resources, names)) return value;
    std::vector<std::string> sorted(names.begin(), names.end());
    std::ranges::sort(sorted);

    IPtr<IPdfDict> copy;
    for (const char* category : kDrawnCategories) {
        const IPtr<IPdfDict> entries = from.ResolveKeyDict(resources, category), used = NewPdfDict();
        if (!entries) continue;
        for (const std::string& name : sorted) {
            if (entries->Has(name)) used->Set(name, entries->Get(name));
        }
        if (used->Count() == entries->Count()) continue;
        if (!copy) copy = CopyOfDict(resources);
        copy->Set(category, used);
    }
    return copy ? IPtr<IPdfObj>(copy) : value;
}

IPtr<IPdfObj> UsedResourcesOf(const ObjectSource& from, const IPtr<IPdfDict>& owner) {
    const IPtr<IPdfObj> resources = owner->Get("Resources");
    return HasContent(from, owner) ? UsedResources(from, resources, [&] { return ContentOf(from, owner); }) : resources;
}

}  // namespace tavro
