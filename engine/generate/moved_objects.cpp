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

bool MoveObjectToPage(TTavroPdfDoc& doc, PSRContext& context, int32_t object, TTavroPdfPage& target,
                      const Matrix& way) {
    const TTavroPdfPage* page = doc.PageAt(context.PageNumber() - 1);
    if (!page || page == &target || !way.IsInvertible() || !std::isfinite(way.e + way.f)) return false;
    const std::optional<std::string> alone = context.ContentOf(object);
    context.DropEdits();
    PageContent old;
    // Behind that, the old page's resources are in the document's table too.
    if (!alone || !context.DeleteObject(object) || !context.WriteBack(doc) || !PageContentOf(doc, page->Index(), old)) {
        return false;
    }
    const std::shared_ptr<const PsrContent> content = ParseContentOps(*alone);
    ContentStreamWriter& writer = ContentWriter(target);
    const std::shared_ptr<const PsrContent> present = ParseContentOps(writer.text);
    std::unordered_set<int32_t> taken;
    for (const PsrOp& op : present->ops) taken.insert(op.mcid);
    std::map<int32_t, int32_t> marks;
    const auto markOf = [&](int32_t mark) {
        const auto [known, isNew] = marks.try_emplace(mark, -1);
        if (isNew) known->second = MoveMark(doc, *page, mark, target, taken);
        return known->second;
    };
    auto changes = CarryContent(doc, target, *content, {old.source, old.resources, way, markOf});
    if (!changes || !SortChanges(*changes)) return false;
    BeginApart(target);
    writer.text += "q\n" + SerializeOperation({way.a, way.b, way.c, way.d, way.e, way.f}, PsrOperator::Concat) + "\n" +
                   SerializeContentOps(*content, *changes) + "\nQ\n";
    return true;
}

}  // namespace tavro
