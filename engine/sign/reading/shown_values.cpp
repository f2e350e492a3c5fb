/*
 * Checks that what a form field shows says its value. AreSaidBy reads the text of the widget's
 * normal appearance and compares it without blanks, first with the value itself and then with what
 * the field's format script makes of it; NumbersIn and StandsTogether make up for the lost blanks
 * by looking at how far apart digits are drawn. IsInStateOfValue does the like for widgets with
 * named states. The interpreter is set up at the first script and shared by later fields until its
 * time is spent.
 */
#include "engine/sign/reading/shown_values.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <optional>
#include <span>
#include <vector>

#include "engine/annots/fields/widget_appearance.h"
#include "engine/annots/scripts/interpreter.h"
#include "engine/content/reading/characters.h"
#include "engine/content/reading/text_layout.h"
#include "engine/data/packed_data.h"
#include "engine/document/values/name_tree.h"
#include "engine/document/values/pdf_text.h"
#include "engine/fonts/font_description.h"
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
        // An element's text has its children cut out, and a child's offset is the byte where it
        // stood. With the text ac and a child b at offset 1, the result is abc.
        all += base::DecodeUtf8(std::string_view(element.text).substr(done, child.offset - done)) + TextIn(child);
        done = child.offset;
    }
    return all + base::DecodeUtf8(std::string_view(element.text).substr(done));
}

// A rich text (ISO 32000-2, 12.7.4.4) is what some programs show in place of the value.
bool SaysTheSameRichly(const FieldView& field) {
    const std::string rich = base::EncodeUtf8(PdfTextToWide(field.source.TextBytes(field.Inherited("RV"))));
    const std::optional<base::XmlElement> root = base::ParseXml(rich);
    // No rich text passes; one that cannot be parsed does not.
    return rich.empty() || (root && WithoutBlanks(TextIn(*root)) == WithoutBlanks(field.Text("V")));
}

// Where the letters of each number stand in a flow. `said` is the flow's text, with the blanks that belong there.
std::vector<std::vector<size_t>> NumbersIn(const TextFlow& flow, std::u16string_view said) {
    const auto isOfNumber = [](char16_t unit) {
        return (unit >= u'0' && unit <= u'9') || unit == u'.' || unit == u',';
    };
    std::vector<std::vector<size_t>> numbers(1);
    size_t place = 0;
    for (const char16_t unit : said) {
        const bool isBlank = unit == 0 || IsBlank(unit);
        // Skips what the flow has between the letters, such as places that belong to no run. Both
        // texts need the same letters in the same order, which isShown checks before it calls
        // this.
        while (!isBlank && place < flow.places.size() && (flow.places[place].run < 0 || IsBlank(flow.text[place])))
            ++place;
        if (place == flow.places.size()) break;
        if (isOfNumber(unit)) {
            numbers.back().push_back(place);
        } else if (!numbers.back().empty()) {
            numbers.emplace_back();
        }
        // A blank ends a number but uses up no place: 12 34, in a flow of the same text, gives
        // places 0 and 1, then 3 and 4.
        place += !isBlank;
    }
    return numbers;
}

// Far from the others, the first digit of a number seems to be none of its own. All may stand apart, as in a comb.
bool StandsTogether(const PageText& text, const TextFlow& flow, std::span<const size_t> number, bool isComb) {
    constexpr double kUneven = 0.5, kFar = 1.1;  // of the size of the letters
    const auto middleOf = [&](size_t place) {
        const TextRun& run = text.Run(flow.places[place].run);
        const CharExtent extent = CharOffsetInRun(run, static_cast<size_t>(flow.places[place].unit));
        return run.At((extent.start + extent.end) / 2, 0);
    };
    if (number.size() < 2) return true;
    const double size = text.Run(flow.places[number[0]].run).size;
    double least = HUGE_VAL, most = 0;
    for (size_t i = 1; i < number.size(); ++i) {
        const Point from = middleOf(number[i - 1]), to = middleOf(number[i]);
        const double step = std::hypot(to.x - from.x, to.y - from.y);
        least = std::min(least, step);
        most = std::max(most, step);
    }
    // At size 10, steps of 5.6, 5.6 and 12 differ by 6.4, more than 5, and fail. Two digits have a
    // single step and nothing to compare it with, so it may be 11 at most unless the field is a
    // comb.
    return most - least <= kUneven * size && (isComb || number.size() > 2 || most <= kFar * size);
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
    // The document's scripts are loaded once, from the file of the first field that has a script,
    // so one object serves one document.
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
    // The value is set as a literal in front of the script, and event.value is read back
    // afterwards as the result.
    const std::string run = "Object.assign(event,{value:" + Quoted(value) + ",willCommit:true});\n" + script;
    const bool isRun = !interpreter_->IsSpent() && interpreter_->Call("eval", run).ok;
    const Interpreter::Result result = isRun ? interpreter_->Evaluate("String(event.value)") : Interpreter::Result{};
    // Remembered, so that later fields get no format at once; one that shows only its formatted
    // value then counts as not saying it.
    isSpent_ = interpreter_->IsSpent();
    return result.ok ? std::optional(base::DecodeUtf8(result.text)) : std::nullopt;
}

bool ShownValues::AreSaidBy(const FieldView& widget, Overflow overflow) {
    if (!SaysTheSameRichly(widget)) return false;
    // Without an appearance there is nothing that could say otherwise; a dictionary of states in
    // its place fails.
    if (!AsStream(widget.NormalAppearance())) return !widget.NormalAppearance();
    if (!PagePictures::ShowsOnlyItsText(widget, overflow)) return false;
    ObjectCache values;
    const auto text = TextOfAppearance(widget, values);
    const TextFlow flow = JoinTextRuns(*text, ReadableRuns(*text));
    const std::u16string shown = WithoutBlanks(flow.text),
                         value = widget.Type() == kFieldPushButton ? CaptionOf(widget) : ValueToShow(widget);
    const bool isComb = widget.Flags() & kFieldFlagComb;
    const auto isShown = [&](const std::u16string& said) {
        return shown == WithoutBlanks(said) &&
               std::ranges::all_of(NumbersIn(flow, said), [&](const std::vector<size_t>& number) {
                   return StandsTogether(*text, flow, number, isComb);
               });
    };
    if (isShown(value)) return true;
    // A list box shows its other options too, so the value only has to occur among them.
    if (widget.Type() == kFieldListBox) return shown.find(WithoutBlanks(value)) != std::u16string::npos;
    // A password shows as asterisks or bullets; how many is not compared.
    if (widget.Type() == kFieldText && (widget.Flags() & kFieldFlagPassword))
        return std::ranges::all_of(shown, [](char16_t unit) { return unit == u'*' || unit == u'\u2022'; });
    const std::optional<std::u16string> formatted = Formatted(widget, value);
    return formatted && isShown(*formatted);
}

bool IsInStateOfValue(const FieldView& widget) {
    const ObjectSource& source = widget.source;
    const std::string value = NameOrString(widget.Inherited("V")), state = source.NameKey(widget.dict, "AS");
    const IPtr<IPdfDict> states = AsDict(widget.NormalAppearance());
    // For the value B, a widget that has the state B must be in it, and one that has only A and
    // Off must not be in A. Without a dictionary of states, any value but off counts as a name it
    // has.
    const bool isNamed = !value.empty() && value != kOffState && (!states || states->Has(value));
    return isNamed ? state == value : state.empty() || state == kOffState || (states && !states->Has(state));
}

}  // namespace tavro
