/*
 * Turns a form model into XFDF, FDF or CSV text, built in memory and returned as strings. The
 * writers start from WrittenFields, which settles which fields count and in what order, so a
 * header row and a value row made from the same model line up cell by cell. XFDF first grows a
 * tree from the dotted names, while FDF lists the full names flat. Cells pass through CellText for
 * the decimal sign and CsvCell for quoting. CombinedSheet keeps its columns and rows between calls
 * to Add, and Text evens out their lengths at the end.
 */
#include "app/forms/data/form_data.h"

#include <algorithm>
#include <cstdio>
#include <list>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "engine/api/fields.h"
#include "platform/base/text.h"
#include "platform/base/xml.h"

namespace rireriredor::forms {
namespace {

using namespace std::string_view_literals;

bool IsPassword(const FormField& field) {
    return field.type == tavro::kFieldText && field.flags & tavro::kFieldFlagPassword;
}

// One level of a dotted field name. The names are views into the model's fields, so the model has
// to outlive the tree. The children sit in a list because childByName points at them, and a list
// doesn't move its elements as it grows.
struct XfdfFieldNode {
    std::u16string_view name;
    std::vector<std::u16string> values{};
    std::list<XfdfFieldNode> children{};
    std::unordered_map<std::u16string_view, XfdfFieldNode*> childByName{};
};

// Walks down from the root and creates the levels that are missing: "a.b" and "a.c" share the node
// "a". A node can hold values and children at once, when both "a" and "a.b" are fields.
void InsertXfdfFieldNode(XfdfFieldNode& root, std::u16string_view name, std::vector<std::u16string> values) {
    constexpr int kMaxDepth = 32;  // deeper field names keep their dots, which means the same
    XfdfFieldNode* node = &root;
    // With `<=`, a name that ends in a dot still gets its last, empty level; after a last part
    // without a dot, start is size + 1 and the loop ends.
    for (size_t start = 0, depth = 1; start <= name.size(); ++depth) {
        // Without a further dot, find gives npos, and npos - start is still more than what is
        // left, so substr takes the whole rest.
        const std::u16string_view head =
            name.substr(start, depth < kMaxDepth ? name.find(u'.', start) - start : name.npos);
        XfdfFieldNode*& child = node->childByName[head];
        if (!child) child = &node->children.emplace_back(XfdfFieldNode{head});
        node = child;
        start += head.size() + 1;
    }
    node->values = std::move(values);
}

// An apostrophe can stay: attributes stand in double quotes.
std::string XmlEscapeFormText(std::u16string_view text) {
    std::string escaped;
    // Escapes the pieces between the apostrophes and puts these back untouched; what follows the
    // last one is escaped after the loop.
    for (size_t end; (end = text.find(u'\'')) != text.npos; text.remove_prefix(end + 1)) {
        escaped += base::XmlEscape(text.substr(0, end)) + '\'';
    }
    return escaped + base::XmlEscape(text);
}

void WriteXfdfFieldNode(const XfdfFieldNode& node, std::string& out, size_t depth) {
    const std::string indent(2 * depth, ' ');
    out += indent + "<field name=\"" + XmlEscapeFormText(node.name) + "\">\n";
    for (const std::u16string& value : node.values)
        out += indent + "  <value>" + XmlEscapeFormText(value) + "</value>\n";
    for (const XfdfFieldNode& child : node.children) WriteXfdfFieldNode(child, out, depth + 1);
    out += indent + "</field>\n";
}

// The mask limits the number to four hex digits, which fits the buffer as long as `digits` is at
// most 7.
std::string Hex(unsigned value, int digits) {
    char text[8];
    std::snprintf(text, sizeof text, "%0*X", digits, value & 0xFFFF);
    return text;
}

// Plain ASCII becomes a literal in parentheses. One unit from 0x80 up turns the whole text into
// hexadecimal UTF-16 behind the mark FEFF: "é" gives <FEFF00E9>. Surrogate pairs need no special
// care, as they are written unit by unit.
std::string PdfTextString(std::u16string_view text) {
    std::string out;
    if (std::ranges::any_of(text, [](char16_t unit) { return unit >= 0x80; })) {
        for (const char16_t unit : text) out += Hex(unit, 4);
        return "<FEFF" + out + '>';
    }
    for (const char16_t unit : text) {
        // A bare line break inside a PDF literal is read as \n whatever it was, so a carriage
        // return survives only as an escape.
        if (std::u16string_view(u"()\\\r\n").find(unit) != text.npos) out += '\\';
        out += unit == u'\r' ? 'r' : unit == u'\n' ? 'n' : static_cast<char>(unit);
    }
    return '(' + out + ')';
}

std::string PdfNameLiteral(std::string_view bytes) {
    std::string out = "/";
    for (const char c : bytes) {
        const bool isPlain = c > ' ' && c <= '~' && std::string_view("#%()/<>[]{}").find(c) == bytes.npos;
        // "A B" becomes /A#20B. The cast keeps a byte from 0x80 up from being sign-extended, which
        // would give four digits instead of two.
        out += isPlain ? std::string(1, c) : '#' + Hex(static_cast<uint8_t>(c), 2);
    }
    return out;
}

std::string FdfValue(const FormModel& model, const FormField& field) {
    if (field.HasStates()) {
        // The value of a group is the state of the first of its namesakes that is on; with none on
        // it is /Off.
        for (const size_t index : Namesakes(model, field)) {
            const FormField& button = model.fields[index];
            if (!button.isOn) continue;
            // The state's own bytes go out unchanged when the export value is the same, as
            // encoding the text anew might give other bytes.
            const bool isState = button.onStateExport == button.onState;
            return PdfNameLiteral(isState ? button.onStateBytes : base::EncodeUtf8(button.onStateExport));
        }
        return "/Off";
    }
    const std::vector<std::u16string> values = FieldValueList(model, field);
    if (values.size() <= 1) return PdfTextString(values.empty() ? u"" : values.front());
    std::string list = "[";
    for (const std::u16string& value : values) list += PdfTextString(value) + ' ';
    return list + ']';
}

// A spreadsheet would run such a cell, whoever has typed it.
bool LooksLikeFormula(std::u16string_view text) {
    constexpr std::u16string_view kDigits = u"0123456789", kSigns = u"=+-@ \t\r\n";
    // For a text of blanks only, find_first_not_of gives npos, and min turns this into removing
    // everything.
    text.remove_prefix(std::min(text.find_first_not_of(u" \t\r\n"), text.size()));
    if (text.empty() || u"=+-@"sv.find(text.front()) == text.npos) return false;
    if (text.find_first_not_of(kSigns) == text.npos) return false;  // a cell that is struck out
    // A sign with no digit behind it, as in "-abc", counts as a formula; "-1.200,50" goes on to
    // the check below and passes, while "-2+3" is caught there by its second sign.
    if (text.front() == u'=' || text.front() == u'@' || text.find_first_of(kDigits) == text.npos) return true;
    // Amounts and telephone numbers keep their sign: "+49 (0)30 123-456".
    constexpr std::ptrdiff_t kShortestTelephone = 6;
    const auto digits = std::ranges::count_if(text, [&](char16_t unit) { return kDigits.find(unit) != text.npos; });
    const bool isTelephone = text.front() == u'+' && digits >= kShortestTelephone;
    const auto isOther = [&](char16_t unit) {
        return kDigits.find(unit) == text.npos && u"., "sv.find(unit) == text.npos &&
               !(isTelephone && u"()/-\u2013\u00A0"sv.find(unit) != text.npos);
    };
    return std::ranges::any_of(text.substr(1), isOther);
}

std::u16string CellWithout(const FormField& column) {
    return column.HasStates() ? u"Off" : u"";
}

// What `values` has for the column's name.
std::u16string CellOf(const FormField& column, const FormModel& values) {
    // The column may come from another form, so the name is looked up in `values`, and the
    // password check looks at the field found there.
    const auto found = values.byName.find(column.name);
    if (found == values.byName.end()) return CellWithout(column);
    const FormField& field = values.fields[found->second.front()];
    return IsPassword(field) ? u"" : CellText(values, field, u'.');
}

}  // namespace

// The pointers lead into model.fields and hold only while that stays unchanged. Fields that are
// left out are skipped before their name is noted, so they don't block a later namesake.
std::vector<const FormField*> WrittenFields(const FormModel& model) {
    std::vector<const FormField*> written;
    std::unordered_set<std::u16string_view> names;
    for (const FormField& field : model.fields) {
        if (field.name.empty() || !field.HasValue() || IsPassword(field)) continue;
        if (names.insert(field.name).second) written.push_back(&field);
    }
    return written;
}

std::string WriteFormsXfdf(const FormModel& model, std::u16string_view href) {
    XfdfFieldNode root;
    for (const FormField* field : WrittenFields(model)) {
        std::vector<std::u16string> values = FieldValueList(model, *field);
        if (values.empty()) values.emplace_back();  // nothing is chosen, where a field without a value says nothing
        InsertXfdfFieldNode(root, field->name, std::move(values));
    }
    std::string out =
        "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
        "<xfdf xmlns=\"http://ns.adobe.com/xfdf/\" xml:space=\"preserve\">\n";
    if (!href.empty()) out += "  <f href=\"" + XmlEscapeFormText(href) + "\"/>\n";
    out += "  <fields>\n";
    // The root is only a holder without a name, so writing starts with its children.
    for (const XfdfFieldNode& node : root.children) WriteXfdfFieldNode(node, out, 2);
    return out + "  </fields>\n</xfdf>\n";
}

std::string WriteFormsFdf(const FormModel& model, std::u16string_view href) {
    std::string out = "%FDF-1.2\n1 0 obj\n<< /FDF << /Fields [\n";
    for (const FormField* field : WrittenFields(model)) {
        out += "<< /T " + PdfTextString(field->name) + " /V " + FdfValue(model, *field) + " >>\n";
    }
    out += "]\n";
    if (!href.empty()) out += "/F " + PdfTextString(href) + '\n';
    return out + ">> >>\nendobj\ntrailer\n<< /Root 1 0 R >>\n%%EOF\n";
}

bool IsAmount(const FormField& field) {
    return field.numberFormat && !field.HasStates();
}

// Only amounts get the decimal sign asked for; "1.5" in a plain text field stays as it is.
std::u16string CellText(const FormModel& model, const FormField& field, char16_t decimalSign) {
    const std::u16string text = FieldValueText(model, field);
    return IsAmount(field) ? WithDecimalSign(text, decimalSign) : text;
}

std::string CsvCell(std::u16string_view text, char separator) {
    // The apostrophe is added before quoting, so it ends up inside the quotes.
    const std::string bytes = (LooksLikeFormula(text) ? "'" : "") + base::EncodeUtf8(text);
    // Some programs expect semicolons between the cells where others write commas.
    const std::string special = std::string("\"\r\n") + separator + (separator == ',' ? ";" : "");
    if (bytes.find_first_of(special) == bytes.npos) return bytes;
    std::string cell = "\"";
    // Doubles the quotes within: a"b becomes "a""b".
    for (const char c : bytes) cell.append(c == '"' ? 2 : 1, c);
    return cell + '"';
}

std::string CsvRow(const std::vector<std::u16string>& cells, char separator) {
    std::string row;
    for (const std::u16string& cell : cells) row += CsvCell(cell, separator) + separator;
    // Drops the separator behind the last cell; a row without cells has none to drop.
    if (!row.empty()) row.pop_back();
    return row + "\r\n";
}

std::string CsvHeaderRow(const FormModel& columns) {
    std::vector<std::u16string> cells;
    for (const FormField* column : WrittenFields(columns)) cells.push_back(column->name);
    return CsvRow(cells, ',');
}

std::string CsvValueRow(const FormModel& columns, const FormModel& values) {
    std::vector<std::u16string> cells;
    for (const FormField* column : WrittenFields(columns)) cells.push_back(CellOf(*column, values));
    return CsvRow(cells, ',');
}

std::vector<std::u16string> CombinedSheet::Add(std::u16string_view fileName, const FormModel& form) {
    std::vector<std::u16string> added;
    for (const FormField* field : WrittenFields(form)) {
        // A name that is already known keeps its column and the filler of the form that brought it
        // first.
        if (!names_.insert(field->name).second) continue;
        columns_.push_back({field->name, CellWithout(*field)});
        added.push_back(field->name);
    }
    // Built after the new columns are in place, so this row has a cell for each column known by
    // now. Rows from earlier calls stay shorter.
    std::vector<std::u16string>& row = rows_.emplace_back();
    row.emplace_back(fileName);
    for (const Column& column : columns_) {
        const auto found = form.byName.find(column.name);
        row.push_back(found == form.byName.end() ? column.cellWithout
                                                 : CellOf(form.fields[found->second.front()], form));
    }
    return added;
}

std::string CombinedSheet::Text() const {
    std::vector<std::u16string> headings{u"File"};
    for (const Column& column : columns_) headings.push_back(column.name);
    std::string text = CsvRow(headings, ',');
    // Copies the row to fill it up. Cell 0 is the file name, so cell n belongs to columns_[n - 1]:
    // with three columns, a row of two cells gets the fillers of columns_[1] and columns_[2].
    for (std::vector<std::u16string> row : rows_) {
        while (row.size() <= columns_.size()) row.push_back(columns_[row.size() - 1].cellWithout);
        text += CsvRow(row, ',');
    }
    return text;
}

}  // namespace rireriredor::forms
