#include "engine/sign/reading/shown_values.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <optional>

#include "engine/annots/fields/widget_appearance.h"
#include "engine/annots/scripts/interpreter.h"
#include "engine/content/reading/characters.h"
#include "engine/content/reading/text_layout.h"
#include "engine/data/packed_data.h"
#include "engine/document/values/name_tree.h"
#include "engine/document/values/pdf_text.h"
#include "engine/sign/reading/page_pictures.h"
#include "platform/base/text.h"
#include "platform/base/xml.h"

namespace tavro {
namespace {

std::u16string WithoutBlanks(std::u16string text) {
    std::erase_if(text, [](char16_t unit) { return unit == 0 || IsBlank(unit); });
    return text;
}

std::string Quoted(const std::u16string& text) {
    std::string quoted = "'";
    for (const char16_t unit : text) {
        char escape[8];
        std::snprintf(escape, sizeof escape, "\\u%04x", unsigned{unit});
        quoted += escape;
    }
    return quoted + "'";
}

constexpr std::chrono::milliseconds kTimeForEachScript{500};

std::u16string TextIn(const base::XmlElement& element) {
    std::u16string all;
    size_t done = 0;
    for (const base::XmlElement& child : element.children) {
        all += base::DecodeUtf8(std::string_view(element.text).substr(done, child.offset - done)) + TextIn(child);
        done = child.offset;
    }
    return all + base::DecodeUtf8(std::string_view(element.text).substr(done));
}

// A rich text (ISO 32000-2, 12.7.4.4) is what some programs show in place of the value.
bool SaysTheSameRichly(const FieldView& field) {
    const std::string rich = base::EncodeUtf8(PdfTextToWide(field.source.TextBytes(field.Inherited("RV"))));
    const std::optional<base::XmlElement> root = base::ParseXml(rich);
    return rich.empty() || (root && WithoutBlanks(TextIn(*root)) == WithoutBlanks(field.Text("V")));
}

std::u16string CaptionOf(const FieldView& button) {
    const ObjectSource& source = button.source;
    return PdfTextToWide(GetStringBytes(source.ResolveKey(source.ResolveKeyDict(button.dict, "MK"), "CA")));
}

}  // namespace

ShownValues::ShownValues() = default;
ShownValues::~ShownValues() = default;

// What the format script makes of a value. Nothing without one, and when it fails.
std::optional<std::u16string> ShownValues::Formatted(const FieldView& field, const std::u16string& value) {
    const ObjectSource& source = field.source;
    const auto textOf = [&](const IPtr<IPdfDict>& action) {
        return base::EncodeUtf8(PdfTextToWide(source.TextBytes(source.ResolveKey(action, "JS"))));
    };
    const std::string script = textOf(source.ResolveKeyDict(AsDict(field.Inherited("AA")), "F"));
    if (script.empty() || isSpent_) return std::nullopt;
    if (!interpreter_) {
        interpreter_ = std::make_unique<Interpreter>(kTimeForEachScript);
        for (const char* name : {"script/form_objects", "script/form_util", "script/form_functions"})
            interpreter_->Evaluate(std::string(PackedFile(name)));
        interpreter_->Call("formHost.setValues", "");
        interpreter_->Call("formHost.begin", "");
        // Those of the document define functions for the others.
        const IPtr<IPdfDict> names = source.ResolveKeyDict(source.File()->GetCatalog(), "Names");
        WalkTree(source, source.ResolveKeyDict(names, "JavaScript"), "Names",
                 [&](const IPtr<IPdfObj>&, const IPtr<IPdfObj>& action) {
                     if (!interpreter_->IsSpent()) interpreter_->Evaluate(textOf(source.ResolveDict(action)));
                 });
    }
    interpreter_->Call("formHost.begin", "");
    const std::string run = "Object.assign(event,{value:" + Quoted(value) + ",willCommit:true});\n" + script;
    const bool isRun = !interpreter_->IsSpent() && interpreter_->Call("eval", run).ok;
    const Interpreter::Result result = isRun ? interpreter_->Evaluate("String(event.value)") : Interpreter::Result{};
    isSpent_ = interpreter_->IsSpent();
    return result.ok ? std::optional(base::DecodeUtf8(result.text)) : std::nullopt;
}

bool ShownValues::AreSaidBy(const FieldView& widget, Overflow overflow) {
    if (!SaysTheSameRichly(widget)) return false;
    if (!AsStream(widget.NormalAppearance())) return !widget.NormalAppearance();
    if (!PagePictures::ShowsOnlyItsText(widget, overflow)) return false;
    ObjectCache values;
    const auto text = TextOfAppearance(widget, values);
    const std::u16string shown = WithoutBlanks(JoinTextRuns(*text, ReadableRuns(*text)).text),
                         value = widget.Type() == kFieldPushButton ? CaptionOf(widget) : ValueToShow(widget);
    if (shown == WithoutBlanks(value)) return true;
    if (widget.Type() == kFieldListBox) return shown.find(WithoutBlanks(value)) != std::u16string::npos;
    if (widget.Type() == kFieldText && (widget.Flags() & kFieldFlagPassword))
        return std::ranges::all_of(shown, [](char16_t unit) { return unit == u'*' || unit == u'\u2022'; });
    const std::optional<std::u16string> formatted = Formatted(widget, value);
    return formatted && shown == WithoutBlanks(*formatted);
}

bool IsInStateOfValue(const FieldView& widget) {
    const ObjectSource& source = widget.source;
    const std::string value = GetNameStr(widget.Inherited("V")), state = source.NameKey(widget.dict, "AS");
    const IPtr<IPdfDict> states = AsDict(widget.NormalAppearance());
    const bool isNamed = !value.empty() && value != kOffState && (!states || states->Has(value));
    return isNamed ? state == value : state.empty() || state == kOffState || (states && !states->Has(state));
}

}  // namespace tavro
