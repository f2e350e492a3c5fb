/*
 * Works out how content taken from a form or another page must be changed to stand in a page's own
 * content. One pass over the parsed operations collects replacements as ranges of the old text,
 * while the objects behind renamed resources are registered with the page. The content itself
 * isn't touched; the caller applies the changes. Marks get new numbers, patterns new matrices, and
 * inline images that need a colour space resource become image XObjects. If a shown form depends
 * on names from outside itself, the whole attempt yields nothing.
 */
#include "engine/generate/carried_content.h"

#include <algorithm>
#include <map>
#include <string>
#include <utility>

#include "engine/content/operators/cached_values.h"
#include "engine/document/values/values.h"
#include "engine/generate/page_resources.h"

namespace tavro {
namespace {

using enum PsrOperator;

// Where an operation names a resource: its operand and the key of the resource dictionary.
struct ResourceUse {
    PsrOperator op;
    // Counted from 0. Marked content gives its tag first and its properties second, hence the 1 in
    // those rows.
    size_t operand;
    const char* category;
    const char* prefix;  // of new names
};
// Patterns are missing here on purpose: a new name isn't enough for them, as their matrix changes
// too, so CarryPattern handles them.
constexpr ResourceUse kUses[] = {
    {Font, 0, "Font", "F"},
    {ExtGState, 0, "ExtGState", "GS"},
    {XObject, 0, "XObject", "X"},
    {Shading, 0, "Shading", "Sh"},
    {FillColorSpace, 0, "ColorSpace", "CS"},
    {StrokeColorSpace, 0, "ColorSpace", "CS"},
    {BeginMarkedProperties, 1, "Properties", "MC"},
    {MarkPointProperties, 1, "Properties", "MC"},
};

std::string NameText(const std::string& name) {
    return SerializeOperand(PsrOperand::OfText(PsrOperandKind::Name, name));
}

// A tiling pattern is a stream and a shading pattern a plain dictionary. The stream's entries are
// copied one by one and its data is shared, since a copy of the dictionary alone would lose the
// tiles.
IPtr<IPdfDict> CopyOfPattern(const IPtr<IPdfDict>& pattern) {
    const IPtr<IPdfStreamObj> tiles = AsStream(pattern);
    if (!tiles) return CopyOfDict(pattern);
    const IPtr<IPdfStreamObj> copy = NewPdfStreamObj();
    for (uint32_t i = 0; i < tiles->Count(); ++i) copy->Set(tiles->KeyAt(i), tiles->ValueAt(i));
    copy->ShareDataOf(*tiles);
    return copy;
}

// Serves for one content only: Carry moves the collected changes out at its end. It holds
// references to its arguments, so they have to outlive it.
class ContentCarrier {
  public:
    ContentCarrier(TTavroPdfDoc& doc, TTavroPdfPage& page, const CarriedContent& carried)
        : doc_(doc), page_(page), carried_(carried), source_(carried.source) {}

    std::optional<std::vector<ContentChange>> Carry(const PsrContent& content) {
        for (const PsrOp& op : content.ops) {
            // A pattern is named by the last operand, after any colour components, as in "0.2 0.4
            // 0.6 /P1 scn". With numbers alone it is an ordinary colour and needs no change.
            const bool isPattern = (op.op == FillColorN || op.op == StrokeColorN) && !op.operands.empty() &&
                                   op.operands.back().kind == PsrOperandKind::Name;
            if (op.mcid >= 0) Renumber(op);
            if (isPattern) CarryPattern(op.operands.back());
            if (op.op == InlineImage) CarryInlineImage(op);
            const auto use = std::ranges::find(kUses, op.op, &ResourceUse::op);
            // A resource that can't be renamed ends the pass, and the changes gathered so far are
            // dropped, so the caller never gets a partly changed content.
            if (use != std::end(kUses) && use->operand < op.operands.size() && !Rename(op.operands[use->operand], *use))
                return {};
        }
        return std::move(changes_);
    }

  private:
    // Gives the entry as it stands, without resolving a reference, because NameOf needs the object
    // number in it. Null when the category or the name is missing.
    IPtr<IPdfObj> Entry(const char* category, std::string_view name) const {
        const IPtr<IPdfDict> entries = source_.ResolveKeyDict(carried_.resources, category);
        return entries ? entries->Get(std::string(name)) : IPtr<IPdfObj>();
    }

    void Renumber(const PsrOp& op) {
        const int32_t mark = carried_.markOf(op.mcid);
        for (const PsrOperand& operand : op.operands) {
            const std::span<const PsrOperand> items = operand.Items();
            if (operand.kind != PsrOperandKind::Dictionary) continue;
            // Items alternate between key and value, and the bound leaves out a last key without a
            // value.
            for (size_t i = 0; i + 1 < items.size(); i += 2) {
                if (items[i].Text() != "MCID") continue;
                // The range runs from the key to the end of its value, so both go together. If
                // mark 3 becomes 12, "/MCID 3" turns into "/MCID 12"; with a negative new mark the
                // pair disappears and the other properties stay.
                changes_.push_back({items[i].start, items[i + 1].end, mark < 0 ? "" : "/MCID " + std::to_string(mark)});
            }
        }
    }

    // Old files leave a form's resources to the stream that shows it, where they have other names from now on.
    bool BorrowsNames(const IPtr<IPdfObj>& object) const {
        const IPtr<IPdfStreamObj> stream = AsStream(source_.Resolve(object));
        return stream && source_.NameKey(stream, "Subtype") != "Image" && !source_.ResolveKeyDict(stream, "Resources");
    }

    bool Rename(const PsrOperand& name, const ResourceUse& use) {
        const IPtr<IPdfObj> entry = Entry(use.category, name.Text());
        if (name.kind != PsrOperandKind::Name || !entry) return true;  // a device's colours, or the page's own
        // The category is part of the key, since a font and an XObject may share a name. The first
        // use leaves the alias empty and fills it below; later uses repeat it, and fill and stroke
        // colour spaces share theirs.
        std::string& alias = names_[{use.category, std::string(name.Text())}];
        if (alias.empty()) {
            if (use.op == XObject && BorrowsNames(entry)) return false;
            alias = NameOf(entry, use.category, use.prefix);
        }
        changes_.push_back({name.start, name.end, NameText(alias)});
        return true;
    }

    std::string NameOf(const IPtr<IPdfObj>& entry, const char* category, const char* prefix) {
        // The page's resources refer to objects by number. A reference already has one, while an
        // object written directly in the old resources is first added to the document to get it.
        const int32_t number = RefObjNum(entry) ? RefObjNum(entry) : static_cast<int32_t>(doc_.objects.Append(entry));
        return ResourceName(doc_, page_, category, prefix, number);
    }

    // A pattern lies in the space of the page or form that uses it, whatever transformations are in force.
    void CarryPattern(const PsrOperand& name) {
        const IPtr<IPdfDict> pattern = source_.ResolveDict(Entry("Pattern", name.Text()));
        if (!pattern) return;
        std::string& alias = names_[{"Pattern", std::string(name.Text())}];
        if (alias.empty()) {
            // The pattern's own matrix applies first, then the way to the page: a shift by 10
            // followed by a scaling by 2 shifts by 20 on the page.
            const Matrix m = ReadMatrix(source_, pattern) * carried_.way;
            // The matrix is set on a copy, because the original may still be used in its old
            // place, where the old matrix is right.
            const IPtr<IPdfDict> moved = CopyOfPattern(pattern);
            moved->Set("Matrix", MakeRealArray({m.a, m.b, m.c, m.d, m.e, m.f}));
            alias = NameOf(moved, "Pattern", "P");
        }
        changes_.push_back({name.start, name.end, NameText(alias)});
    }

    // Only an image XObject can refer to the objects of a colour space.
    void CarryInlineImage(const PsrOp& op) {
        const IPtr<IPdfStreamObj> image = InlineImageObject(op);
        const IPtr<IPdfObj> space = Entry("ColorSpace", source_.NameKey(image, "ColorSpace"));
        // Without an entry under that name, the image can stay inline as it is.
        if (!space) return;
        image->Set("Subtype", NewPdfName("Image"));
        image->Set("ColorSpace", space);
        // Replaces the whole inline image, data included, with a name and the operator that shows
        // it.
        changes_.push_back({op.start, op.end, NameText(NameOf(image, "XObject", "X")) + " Do"});
    }

    TTavroPdfDoc& doc_;
    TTavroPdfPage& page_;
    const CarriedContent& carried_;
    const ObjectSource& source_;
    std::map<std::pair<std::string, std::string>, std::string> names_;  // by category and old name
    std::vector<ContentChange> changes_;
};

}  // namespace

std::optional<std::vector<ContentChange>> CarryContent(TTavroPdfDoc& doc, TTavroPdfPage& page,
                                                       const PsrContent& content, const CarriedContent& carried) {
    return ContentCarrier(doc, page, carried).Carry(content);
}

}  // namespace tavro
