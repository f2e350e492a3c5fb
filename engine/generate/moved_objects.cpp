/*
 * Moves an object by serializing it alone, rewriting that piece for its new place and putting it
 * into content again. On the same page the context makes the move and calls back for the rewritten
 * piece. To another page the object is first deleted from its old one, then appended to the target
 * between q and Q. Either way the old page's content is read only once its resources are in the
 * document's table, since the rewriting draws on them.
 */
#include "engine/generate/moved_objects.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <unordered_set>

#include "engine/document/pages/page_content.h"
#include "engine/document/pages/pages.h"
#include "engine/document/structure.h"
#include "engine/generate/carried_content.h"
#include "engine/generate/content_builder.h"

namespace tavro {

namespace {

std::optional<std::string> Carry(TTavroPdfDoc& doc, TTavroPdfPage& page, const std::string& alone,
                                 const CarriedContent& carried) {
    const std::shared_ptr<const PsrContent> content = ParseContentOps(alone);
    auto changes = CarryContent(doc, page, *content, carried);
    return changes && SortChanges(*changes) ? std::optional(SerializeContentOps(*content, *changes)) : std::nullopt;
}

bool MoveOnPage(TTavroPdfDoc& doc, PSRContext& context, int32_t object, TTavroPdfPage& page, const Matrix& way) {
    ContentWriter(page);  // behind that its resources are in the document's table
    PageContent old;
    if (!PageContentOf(doc, page.Index(), old)) return false;
    // The page stays the same, so marks keep their numbers.
    const auto keepMark = [](int32_t mark) { return mark; };
    const auto carry = [&](const std::string& alone) {
        return Carry(doc, page, alone, {old.source, old.resources, way, keepMark});
    };
    return context.MoveObject(object, way, carry) && context.WriteBack(doc);
}

}  // namespace

bool MoveObjectToPage(TTavroPdfDoc& doc, PSRContext& context, int32_t object, TTavroPdfPage& target,
                      const Matrix& way) {
    // The context counts pages from 1, PageAt from 0.
    TTavroPdfPage* page = doc.PageAt(context.PageNumber() - 1);
    // One sum tests both shifts: an infinity or NaN in either carries into it, and inf plus -inf
    // gives NaN.
    if (!page || !way.IsInvertible() || !std::isfinite(way.e + way.f)) return false;
    if (page == &target) return MoveOnPage(doc, context, object, *page, way);
    // Has to be read before DeleteObject, which takes the object out of the context.
    const std::optional<std::string> alone = context.ContentOf(object);
    context.DropEdits();
    PageContent old;
    // Behind that, the old page's resources are in the document's table too.
    if (!alone || !context.DeleteObject(object, true) || !context.WriteBack(doc) ||
        !PageContentOf(doc, page->Index(), old)) {
        return false;
    }
    ContentStreamWriter& writer = ContentWriter(target);
    const std::shared_ptr<const PsrContent> present = ParseContentOps(writer.text);
    std::unordered_set<int32_t> taken;
    for (const PsrOp& op : present->ops) taken.insert(op.mcid);
    std::map<int32_t, int32_t> marks;
    const auto markOf = [&](int32_t mark) {
        // Several operations can share a mark. The first one calls MoveMark, and the others get
        // the number stored then, so they stay together under one new mark.
        const auto [known, isNew] = marks.try_emplace(mark, -1);
        if (isNew) known->second = MoveMark(doc, *page, mark, target, taken);
        return known->second;
    };
    const std::optional<std::string> carried = Carry(doc, target, *alone, {old.source, old.resources, way, markOf});
    if (!carried) return false;
    BeginApart(target);
    // The matrix comes before the carried operators, so their coordinates can stay in the old
    // page's user space. Q ends its effect before whatever is appended next.
    writer.text += "q\n" + SerializeOperation({way.a, way.b, way.c, way.d, way.e, way.f}, PsrOperator::Concat) + "\n" +
                   *carried + "\nQ\n";
    return true;
}

}  // namespace tavro
