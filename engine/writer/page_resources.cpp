/*
 * Produces the Resources value of a page. For each kind of resource, the names that the page's own
 * content uses are added to a carried copy of the imported dictionary. Where such a name is
 * already in the imported dictionary, a free one is chosen and its uses in the page's own part of
 * the content are rewritten. The content can change on the way, so it must be complete before the
 * call and be written only after it.
 */
#include <algorithm>
#include <string_view>

#include "engine/cos/lexer.h"
#include "engine/writer/writer_parts.h"

namespace tavro {
namespace {

struct Category {
    const char* key;
    // Pointers to members, because one category can draw on several lists of the page, as XObject
    // does with three.
    std::vector<std::vector<std::string> ResourceNames::*> names;
    std::vector<std::string_view> operators;  // what uses a name
    // A font is followed by its size, as in "/F1 12 Tf", so Tf has 1. The other operators stand
    // right behind the name.
    int operandsBetween;                      // the name and its operator
};

const std::array<Category, kResourceKinds>& Categories() {
    using N = ResourceNames;
    // The position in this table is also the index into save.resources, so the two have to keep
    // the same order.
    static const std::array<Category, kResourceKinds> categories = {{
        {"Font", {&N::fonts}, {"Tf"}, 1},
        {"XObject", {&N::images, &N::templates, &N::postScript}, {"Do"}, 0},
        {"ColorSpace", {&N::colorSpaces}, {"cs", "CS"}, 0},
        {"ExtGState", {&N::extGStates}, {"gs"}, 0},
        {"Shading", {&N::shadings}, {"sh"}, 0},
        {"Pattern", {&N::patterns}, {"scn", "SCN"}, 0},
        {"Properties", {&N::properties}, {"BDC"}, 0},
    }};
    return categories;
}

// Moves the position just behind the token. At the end of the text the token is empty, which
// matches no operator.
std::string_view NextToken(std::string_view text, size_t& position) {
    const auto isSpace = [&](size_t at) { return IsPdfSpace(static_cast<uint8_t>(text[at])); };
    while (position < text.size() && isSpace(position)) ++position;
    const size_t start = position;
    while (position < text.size() && !isSpace(position)) ++position;
    return text.substr(start, position - start);
}

// Whether the name that ends at `position` is used as a resource of this kind.
bool IsUse(std::string_view text, size_t position, const Category& category) {
    if (position < text.size() && !IsPdfSpace(static_cast<uint8_t>(text[position]))) return false;  // a longer name
    for (int i = 0; i < category.operandsBetween; ++i) NextToken(text, position);
    const std::string_view token = NextToken(text, position);
    return std::find(category.operators.begin(), category.operators.end(), token) != category.operators.end();
}

void RenameUses(std::string& text, size_t from, const Category& category, const std::string& oldName,
                const std::string& newName) {
    const std::string sought = "/" + oldName;
    for (size_t at = text.find(sought, from); at != std::string::npos; at = text.find(sought, at + 1)) {
        // Another kind of resource may have the same name, so only a use before an operator of
        // this category counts. The slash stays, hence at + 1.
        if (IsUse(text, at + sought.size(), category)) text.replace(at + 1, oldName.size(), newName);
    }
}

std::string FreeName(const std::string& name, const std::vector<std::string>& authored,
                     const IPtr<IPdfDict>& imported) {
    // For "F12" the prefix is "F", and F1, F2 and so on are tried. With digits only, the search
    // returns npos, npos + 1 is 0, and the prefix is empty.
    const std::string prefix = name.substr(0, name.find_last_not_of("0123456789") + 1);
    for (int number = 1;; ++number) {
        std::string candidate = prefix + std::to_string(number);
        if (!imported->Has(candidate) && std::find(authored.begin(), authored.end(), candidate) == authored.end()) {
            return candidate;
        }
    }
}

}  // namespace

IPtr<IPdfObj> PageResources(SaveContext& save, const TTavroPdfPage& page, std::string& content) {
    const ObjectSource table(&save.doc.objects);
    const IPtr<IPdfDict> imported = AsDict(table.GetObject(static_cast<uint32_t>(page.resourcesObject)));
    // Text before this offset came with the page and goes on using the imported names. Renaming
    // touches only what lies behind it, so the offset stays right from one kind to the next.
    const size_t importedLength = std::min<size_t>(page.importedLength, content.size());
    IPtr<IPdfDict> merged;
    for (size_t kind = 0; kind < kResourceKinds; ++kind) {
        const Category& category = Categories()[kind];
        std::vector<std::string> authored;
        for (const auto names : category.names) {
            authored.insert(authored.end(), (page.names.*names).begin(), (page.names.*names).end());
        }
        if (authored.empty()) continue;
        // The copy is made for the first kind that has names. A page without any can then refer to
        // the imported dictionary as a whole.
        if (!merged) merged = save.CarryEntries(imported);

        const IPtr<IPdfDict> old = table.ResolveKeyDict(imported, category.key), entries = save.CarryEntries(old);
        // Starts with all names of the page, also those whose turn is yet to come. Otherwise a use
        // renamed to one of them could be renamed a second time.
        std::vector<std::string> taken = authored;
        for (const std::string& name : authored) {
            const auto number = save.resources[kind].find(name);
            if (number == save.resources[kind].end()) continue;
            std::string newName = name;
            if (old && old->Has(name)) {
                newName = FreeName(name, taken, old);
                taken.push_back(newName);
                RenameUses(content, importedLength, category, name, newName);
            }
            entries->Set(newName, Reference(number->second));
        }
        if (entries->Count()) merged->Set(category.key, entries);
    }
    if (merged) return merged;
    const uint32_t number = imported ? save.NumberOf(page.resourcesObject) : 0;
    return number ? Reference(number) : IPtr<IPdfObj>(NewPdfDict());
}

}  // namespace tavro
