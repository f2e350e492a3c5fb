/*
 * Finds the strongest kind of blending that content can cause, by looking at the graphics states
 * it selects and at the forms it shows. Scan walks the operators and calls ScanForm for a form,
 * which calls Scan on that form's content in turn. Results for forms are kept in the session, so a
 * form shown again is not scanned again.
 */
#include "engine/render/content/blending_scan.h"

#include "engine/content/operators/cached_values.h"

namespace tavro {

namespace {

using Scope = std::shared_ptr<const ResourceScope>;

// Callers merge these results with std::max, so the order of the Blending enumerators is part of
// the logic.
Blending BlendingOf(TBlendMode mode) {
    if (mode == TBlendMode::Normal) return Blending::None;
    return mode == TBlendMode::Multiply || mode == TBlendMode::Darken ? Blending::Darkens : Blending::Any;
}

Blending ScanForm(RenderSession& session, const Scope& around, const IPtr<IPdfStreamObj>& form, size_t depth);

Blending Scan(RenderSession& session, const Scope& scope, const PsrContent& content, size_t depth) {
    const ObjectSource& source = scope->Source();
    Blending result = Blending::None;
    // A name that the content uses ten times is looked up once. The sets hold views, so the
    // operand text must outlive the loop.
    std::unordered_set<std::string_view> states, forms;
    for (const PsrOp& op : content.ops) {
        if (op.op == PsrOperator::ExtGState && states.insert(OperandText(op, 0)).second) {
            const IPtr<IPdfDict> state = AsDict(scope->Find("ExtGState", OperandText(op, 0)));
            result = std::max(result, BlendingOf(ReadBlendMode(source, source.ResolveKey(state, "BM"))));
        } else if (op.op == PsrOperator::XObject && forms.insert(OperandText(op, 0)).second) {
            const IPtr<IPdfStreamObj> form = AsStream(scope->Find("XObject", OperandText(op, 0)));
            if (!form || source.NameKey(form, "Subtype") != "Form") continue;
            // An isolated group blends against its own empty backdrop, so the modes inside it do
            // not reach what lies behind this content.
            const bool isIsolated = GetBoolOr(source.ResolveKey(source.ResolveKeyDict(form, "Group"), "I"), false);
            if (!isIsolated) result = std::max(result, ScanForm(session, scope, form, depth + 1));
        }
    }
    return result;
}

Blending ScanForm(RenderSession& session, const Scope& around, const IPtr<IPdfStreamObj>& form, size_t depth) {
    if (depth > kMaxFormDepth) return Blending::None;
    // The entry goes in before the scan, so a form that shows itself finds None here and the
    // recursion ends.
    const auto [known, isNew] = session.formBlending.try_emplace(form.get(), Blending::None);
    if (!isNew) return known->second;
    const std::shared_ptr<const PsrContent> content = StreamContent(session.cache.Values(), around->Source(), form);
    const Blending result = Scan(session, InnerScope(around, form), *content, depth);
    // Nested scans may have added entries to the map meanwhile, so this looks the form up afresh
    // instead of using the earlier iterator.
    return session.formBlending[form.get()] = result;
}

}  // namespace

TBlendMode ReadBlendMode(const ObjectSource& source, const IPtr<IPdfObj>& value) {
    const IPtr<IPdfArray> choices = AsArray(value);
    if (!choices) return BlendModeFromName(GetNameStr(value));
    for (uint32_t i = 0; i < choices->Size(); ++i) {
        const std::string name = GetNameStr(source.Resolve(choices->Get(i)));
        const TBlendMode mode = BlendModeFromName(name);
        // Normal can also mean that the name was not recognised, so it ends the search only when
        // it was really written. An unknown name followed by Multiply gives Multiply, while Normal
        // followed by Multiply gives Normal.
        if (mode != TBlendMode::Normal || name == "Normal" || name == "Compatible") return mode;
    }
    return TBlendMode::Normal;
}

Blending ScanBlending(RenderSession& session, const Scope& scope, const PsrContent& content) {
    return Scan(session, scope, content, 0);
}

Blending ScanFormBlending(RenderSession& session, const Scope& around, const IPtr<IPdfStreamObj>& form) {
    return ScanForm(session, around, form, 0);
}

}  // namespace tavro
