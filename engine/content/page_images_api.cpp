#include "engine/api/page_images.h"

#include "engine/content/content_ops.h"
#include "engine/document/api/api_frame.h"
#include "engine/document/pages/page_content.h"

namespace tavro {
namespace {

Matrix MatrixOperand(const PsrOp& op) {
    constexpr size_t kNumbers = 6;
    const auto isNumber = [](const PsrOperand& operand) { return operand.kind == PsrOperandKind::Number; };
    if (op.operands.size() < kNumbers || !std::ranges::all_of(op.operands.last(kNumbers), isNumber)) return {};
    const std::span<const PsrOperand> m = op.operands.last(kNumbers);
    return {m[0].Number(), m[1].Number(), m[2].Number(), m[3].Number(), m[4].Number(), m[5].Number()};
}

TPageImages ScanContentForImages(PageContent page) {
    const IPtr<IPdfDict> objects = page.source.ResolveKeyDict(page.resources, "XObject");
    const std::shared_ptr<const PsrContent> content = ParseContentOps(std::move(page.content));
    TPageImages found;
    Matrix toUser;
    std::vector<Matrix> saved;
    for (const PsrOp& op : content->ops) {
        if (op.op == PsrOperator::Save) {
            saved.push_back(toUser);
        } else if (op.op == PsrOperator::Restore && !saved.empty()) {
            toUser = saved.back();
            saved.pop_back();
        } else if (op.op == PsrOperator::Concat) {
            toUser = MatrixOperand(op) * toUser;
        } else if (op.op == PsrOperator::InlineImage) {
            found.images.push_back({{}, toUser});
        } else if (op.op == PsrOperator::XObject && !op.operands.empty()) {
            const std::string name(op.operands.back().Text());
            const std::string subtype =
                page.source.NameKey(page.source.ResolveKeyDict(objects, name.c_str()), "Subtype");
            if (subtype == "Image") found.images.push_back({name, toUser});
            if (subtype == "Form") ++found.forms;
        }
    }
    return found;
}

}  // namespace

TPageImages pdfGetPageImages(Handle document, int32_t page) {
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        PageContent content;
        return page > 0 && PageContentOf(doc, page - 1, content) ? ScanContentForImages(std::move(content))
                                                                 : TPageImages();
    });
}

}  // namespace tavro
