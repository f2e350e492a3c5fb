/*
 * Turns the flat list of bookmarks into the linked tree of an outline and returns the object
 * number of its root, or 0 when no bookmark is left. The list is filtered first, then links and
 * counts are worked out by position alone. Object numbers are reserved for the whole tree before
 * the first dictionary is written, because entries point ahead to later ones. What a bookmark
 * leads to is gathered once, then looked up for each entry.
 */
#include <unordered_map>
#include <unordered_set>

#include "engine/document/records/action_records.h"
#include "engine/document/records/outline_records.h"
#include "engine/document/values/pdf_text.h"
#include "engine/writer/writer_parts.h"

namespace tavro {
namespace {

// The entries around one entry, by position in the list; -1 for none.
struct Neighbours {
    int parent = -1, previous = -1, next = -1, first = -1, last = -1;
    int64_t shown = 0;  // entries below it that show while it is open
};

// Adds a child behind those the parent already has, so siblings stand in the order of the calls.
// After 3 and then 5 the parent has first 3 and last 5, and the two point to each other.
void Hang(std::vector<Neighbours>& all, int child, Neighbours& parent) {
    if (parent.last < 0) {
        parent.first = child;
    } else {
        all[static_cast<size_t>(parent.last)].next = child;
        all[static_cast<size_t>(child)].previous = parent.last;
    }
    parent.last = child;
}

// What bookmarks can lead to besides pages.
struct Targets {
    explicit Targets(SaveContext& save) {
        for (const ActionLink& link : save.doc.actions->links) {
            if (link.ownerKind != kOwnerOutlineEntry || link.imported) continue;
            // A bookmark may own several links. The first that yields a dictionary wins, and later
            // ones are tried only while there is none.
            IPtr<IPdfDict>& action = actions[link.ownerId];
            if (!action) action = WriteActionDict(save, link.actionNumber);
        }
        for (const NamedDest& dest : save.doc.catalog->namedDests) {
            // Destinations count pages from 1, the choice from 0. The set holds views, so the
            // names in the catalog must stay in place as long as it is used.
            if (save.choice.Has(dest.page - 1)) names.insert(dest.name);
        }
    }
    std::unordered_map<int32_t, IPtr<IPdfDict>> actions;  // by bookmark
    std::unordered_set<std::string_view> names;
};

// Tries the targets in order of precedence: a linked action, the entry's own action, a name, a
// page. An action whose target is lost falls through to the name or page, but a name that is not
// among those kept leaves the entry without a target.
void SetTarget(SaveContext& save, const Targets& targets, const OutlineEntry& entry, const IPtr<IPdfDict>& dict) {
    const IPtr<IPdfObj> page = save.PageReference(entry.page - 1);
    const auto linked = targets.actions.find(entry.handle);
    if (linked != targets.actions.end() && linked->second) {
        dict->Set("A", linked->second);
    } else if (entry.action && !save.IsLostTarget(entry.action)) {
        dict->Set("A", save.Carry(entry.action));
    } else if (!entry.destName.empty()) {
        if (targets.names.contains(entry.destName)) dict->Set("Dest", NewPdfLitStr(entry.destName));
    } else if (page) {
        dict->Set("Dest", DestinationArray(page, entry.destFit, entry.destValues, entry.destTail, true));
    }
}

// The bookmarks without those of pages that are gone, each below the nearest one left that stood above it. An excerpt
// has only those of its pages.
std::vector<OutlineEntry> EntriesLeft(const SaveContext& save) {
    std::vector<OutlineEntry> kept;
    std::unordered_map<int32_t, int32_t> keptFor;  // by handle: the entry itself, else that nearest one
    for (const OutlineEntry& entry : save.doc.outline->entries) {
        // Relies on parents standing before their children. If 2 lies under 1 and 3 under 2,
        // dropping 2 records 1 for it, so 3 moves below 1. A parent not seen yet gives 0.
        const int32_t parent = keptFor[entry.parent];
        const bool isKept = save.choice.IsExcerpt() ? save.choice.Has(entry.page - 1) : entry.page >= 0;
        keptFor[entry.handle] = isKept ? entry.handle : parent;
        if (isKept) kept.emplace_back(entry).parent = parent;
    }
    return kept;
}

}  // namespace

uint32_t WriteOutline(SaveContext& save) {
    const std::vector<OutlineEntry> entries = EntriesLeft(save);
    if (entries.empty()) return 0;

    std::unordered_map<int32_t, int> positions;
    for (size_t i = 0; i < entries.size(); ++i) positions.try_emplace(entries[i].handle, static_cast<int>(i));
    Neighbours top;
    std::vector<Neighbours> around(entries.size());
    for (size_t i = 0; i < entries.size(); ++i) {
        // A parent counts only if it stands earlier in the list. An entry that names itself or a
        // later one goes to the top too, which rules out cycles and lets the sums below run from
        // the end.
        const auto parent = positions.find(entries[i].parent);
        const int position = static_cast<int>(i);
        // An entry whose parent is missing would be unreachable: it goes to the top.
        const bool isTop = parent == positions.end() || parent->second >= position;
        if (!isTop) around[i].parent = parent->second;
        Hang(around, position, isTop ? top : around[static_cast<size_t>(parent->second)]);
    }
    // Going backwards completes each entry's sum before its parent takes it. If open A holds
    // closed B, which holds C, then B has 1, A has 1 and the top has 2.
    for (size_t i = entries.size(); i-- > 0;) {
        Neighbours& parent = around[i].parent < 0 ? top : around[static_cast<size_t>(around[i].parent)];
        parent.shown += 1 + (entries[i].open ? around[i].shown : 0);
    }

    const Targets targets(save);
    const uint32_t root = save.file.Allocate();
    std::vector<uint32_t> numbers;
    for (size_t i = 0; i < entries.size(); ++i) numbers.push_back(save.file.Allocate());
    const auto setReference = [&](const IPtr<IPdfDict>& dict, const char* key, int position) {
        if (position >= 0) dict->Set(key, Reference(numbers[static_cast<size_t>(position)]));
    };

    const IPtr<IPdfDict> rootDict = NewPdfDict();
    rootDict->Set("Type", NewPdfName("Outlines"));
    setReference(rootDict, "First", top.first);
    setReference(rootDict, "Last", top.last);
    rootDict->Set("Count", NewPdfInt(top.shown));
    save.file.Write(root, rootDict);
    for (size_t i = 0; i < entries.size(); ++i) {
        const OutlineEntry& entry = entries[i];
        const Neighbours& near = around[i];
        // The carried entries come first, so that the keys set below replace any of the same name.
        const IPtr<IPdfDict> dict = save.CarryEntries(entry.other);
        // An empty title becomes a text string with nothing but its UTF-16 byte order mark.
        dict->Set("Title", NewPdfHexStr(entry.title.empty() ? "\xFE\xFF" : Utf16ToPdfTextString(entry.title)));
        dict->Set("Parent", Reference(near.parent < 0 ? root : numbers[static_cast<size_t>(near.parent)]));
        SetTarget(save, targets, entry, dict);
        setReference(dict, "Next", near.next);
        setReference(dict, "Prev", near.previous);
        setReference(dict, "First", near.first);
        setReference(dict, "Last", near.last);
        // The sign tells readers whether the entry is open: with three entries below it, 3 when
        // open and -3 when closed. An entry without children gets no count.
        if (near.shown) dict->Set("Count", NewPdfInt(entry.open ? near.shown : -near.shown));
        if (entry.color) dict->Set("C", MakeColorArray(entry.color));
        if (entry.style) dict->Set("F", NewPdfInt(entry.style));
        save.file.Write(numbers[i], dict);
    }
    return root;
}

}  // namespace tavro
