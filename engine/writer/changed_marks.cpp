#include "engine/writer/changed_marks.h"

#include <algorithm>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "engine/content/reading/text_interpreter.h"
#include "engine/document/pages/page_content.h"
#include "engine/document/records/catalog_records.h"
#include "engine/document/source/import_source.h"

namespace tavro {
namespace {

using ShownByMark = std::map<int32_t, std::u16string>;  // by the MCID

int32_t MarkOf(const PageContent& page, const PsrOp& op) {
    if (op.mcid >= 0 || op.operands.size() < 2 || !op.operands[1].IsText()) return op.mcid;
    const IPtr<IPdfDict> lists = page.source.ResolveKeyDict(page.resources, "Properties");
    const std::string name(op.operands[1].Text());
    return static_cast<int32_t>(page.source.IntKey(page.source.ResolveKeyDict(lists, name.c_str()), "MCID", -1));
}

bool DrawsShape(PsrOperator op) {
    return (op >= PsrOperator::Stroke && op <= PsrOperator::CloseFillStrokeEvenOdd) || op == PsrOperator::Shading;
}

// The words that stand in each mark, and a sign for each picture and shape: a signature or a chart may be drawn.
ShownByMark ReadMarks(const PageContent& page, ObjectCache& cache) {
    constexpr char16_t kPicture = 0xFFFC, kShape = 0xFFFB;
    const std::shared_ptr<const PsrContent> content = ParseContentOps(page.content);
    std::vector<int32_t> open = {-1}, marks;
    ShownByMark shown;
    for (const PsrOp& op : content->ops) {
        if (op.op == PsrOperator::BeginMarked || op.op == PsrOperator::BeginMarkedProperties) {
            const int32_t mark = MarkOf(page, op);
            open.push_back(mark >= 0 ? mark : open.back());
        } else if (op.op == PsrOperator::EndMarked && open.size() > 1) {
            open.pop_back();
        } else if (op.op == PsrOperator::XObject || op.op == PsrOperator::InlineImage) {
            shown[open.back()] += kPicture;
        } else if (DrawsShape(op.op)) {
            shown[open.back()] += kShape;
        }
        marks.push_back(open.back());
    }
    const std::shared_ptr<const PageText> text = CollectTextRuns(page, content, cache);
    for (const TextRun& run : text->runs) {
        if (run.opIndex >= 0) shown[marks[static_cast<size_t>(run.opIndex)]] += run.text;
    }
    shown.erase(-1);
    return shown;
}

}  // namespace

ChangedMarks FindChangedMarks(const TTavroPdfDoc& doc, const PageChoice& pages) {
    struct Edited {
        ShownByMark before, now;
        int32_t structParents;
    };
    const std::vector<PagePlaceholder> placeholders = PagePlaceholders(doc);
    std::map<int32_t, Edited> edited;  // by the pages' placeholders
    for (const PagePlaceholder& placeholder : placeholders) {
        const int32_t index = doc.PageOfSource(placeholder.page);
        const TTavroPdfPage* page = pages.Has(index) ? doc.PageAt(index) : nullptr;
        const std::shared_ptr<ImportSource>& primary = doc.import->primary;
        if (!page || page->contentPending || !primary || primary->id != placeholder.page.source) continue;
        PageContent before, now;
        if (!IsInStructure(doc, *page) || !ReadPageContent(*primary->parser, placeholder.page.index, before) ||
            !PageContentOf(doc, index, now) || before.content == now.content) {
            continue;
        }
        edited[static_cast<int32_t>(placeholder.objectNumber)] = {ReadMarks(before, doc.cache),
                                                                  ReadMarks(now, doc.cache), page->structParents};
    }
    ChangedMarks changed;
    const auto placeholderOf = [&](const SourcePage& page) {
        const auto found = std::ranges::find(placeholders, page, &PagePlaceholder::page);
        return found == placeholders.end() ? 0 : static_cast<int32_t>(found->objectNumber);
    };
    for (const MovedMark& moved : doc.catalog->movedMarks) {
        const int32_t from = placeholderOf(moved.page), to = placeholderOf(moved.newPage);
        const auto page = edited.find(to);
        if (page == edited.end() || !page->second.now.contains(moved.newMark)) continue;
        changed.moved[{from, moved.mark}].push_back({to, moved.newMark, page->second.structParents});
        if (const auto old = edited.find(from); old != edited.end()) {
            old->second.now[moved.mark] += page->second.now[moved.newMark];
        }
    }
    for (const auto& [page, marks] : edited) {
        for (const auto& [mark, text] : marks.before) {
            const auto found = marks.now.find(mark);
            if (found == marks.now.end() || found->second != text) changed.edited[page].insert(mark);
        }
    }
    return changed;
}

}  // namespace tavro
