#include "engine/import/script_text.h"

#include <algorithm>
#include <map>
#include <vector>

#include "platform/base/text_fields.h"

namespace tavro {
namespace {

struct Token {
    enum Kind : char { Name, Text, Sign, Other } kind;
    size_t start, end;
};

bool IsNamePart(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_' || c == '$' ||
           static_cast<unsigned char>(c) >= 0x80;
}

// Where a quoted text or a regular expression ends: at its closing sign, or at the end of the line for anything but a
// template.
size_t EndOfQuoted(std::string_view script, size_t start, char close) {
    bool isInSet = false;  // of a regular expression, where a slash is itself
    for (size_t i = start + 1; i < script.size(); ++i) {
        if (script[i] == '\\') {
            ++i;
        } else if (close == '/' && (script[i] == '[' || script[i] == ']')) {
            isInSet = script[i] == '[';
        } else if (script[i] == close && !isInSet) {
            return i + 1;
        } else if (script[i] == '\n' && close != '`') {
            return i;
        }
    }
    return script.size();
}

// Whether a slash divides what stands before it, and does not begin a regular expression.
bool EndsOperand(std::string_view script, const std::vector<Token>& tokens) {
    constexpr std::string_view kBeforeExpressions[] = {"return", "typeof", "case", "in",
                                                       "of",     "delete", "void", "else"};
    if (tokens.empty()) return false;
    const std::string_view last = script.substr(tokens.back().start, tokens.back().end - tokens.back().start);
    if (tokens.back().kind == Token::Sign) return last == ")" || last == "]" || last == "}";
    return tokens.back().kind != Token::Name || !std::ranges::count(kBeforeExpressions, last);
}

std::vector<Token> TokensOf(std::string_view script) {
    std::vector<Token> tokens;
    for (size_t i = 0; i < script.size();) {
        const char c = script[i];
        const std::string_view two = script.substr(i, 2);
        if (c == ' ' || c == '\t' || c == '\r' || c == '\n' || c == '\f' || c == '\v') {
            ++i;
            continue;
        }
        if (two == "//" || two == "/*") {
            const size_t end = two == "//" ? script.find_first_of("\r\n", i) : script.find("*/", i + 2);
            i = end == script.npos ? script.size() : two == "//" ? end : end + 2;
            continue;
        }
        Token token{Token::Sign, i, i + 1};
        if (IsNamePart(c)) {
            token.kind = c >= '0' && c <= '9' ? Token::Other : Token::Name;
            while (token.end < script.size() && IsNamePart(script[token.end])) ++token.end;
        } else if (c == '"' || c == '\'' || c == '`') {
            token = {c == '`' ? Token::Other : Token::Text, i, EndOfQuoted(script, i, c)};
        } else if (c == '/' && !EndsOperand(script, tokens)) {
            token = {Token::Other, i, EndOfQuoted(script, i, c)};
        }
        tokens.push_back(token);
        i = token.end;
    }
    return tokens;
}

std::string Quoted(std::string_view text) {
    std::string quoted = "\"";
    for (const char c : text) {
        if (c == '"' || c == '\\') quoted += '\\';
        quoted += c == '\n' ? "\\n" : c == '\r' ? "\\r" : std::string(1, c);
    }
    return quoted + '"';
}

std::string ListOf(const std::vector<std::string>& texts) {
    std::string list;
    for (const std::string& text : texts) list += (list.empty() ? "" : ", ") + Quoted(text);
    return "[" + list + "]";
}

// The full names of fields with commas between them, below one more field.
std::string RenamedFields(std::string_view names, const std::string& above) {
    std::string renamed;
    for (size_t start = 0; start <= names.size();) {
        const size_t end = std::min(names.find(',', start), names.size());
        const size_t first = std::min(names.find_first_not_of(' ', start), end);
        renamed += names.substr(start, first - start);
        if (first < end) renamed += above + '.';
        renamed += names.substr(first, end + 1 - first);
        start = end + 1;
    }
    return renamed;
}

class Script {
  public:
    explicit Script(std::string_view text)
        : text_(text), tokens_(TokensOf(text)), closing_(Size(), Size()), opening_(Size(), Size()) {
        std::vector<size_t> open;
        for (size_t i = 0; i < Size(); ++i) {
            if (Depth(i) > 0) open.push_back(i);
            if (Depth(i) >= 0 || open.empty()) continue;
            closing_[open.back()] = i;
            opening_[i] = open.back();
            open.pop_back();
        }
    }

    size_t Size() const { return tokens_.size(); }
    bool Is(size_t i, std::string_view word) const { return i < Size() && Word(i) == word; }
    bool IsName(size_t i) const { return i < Size() && tokens_[i].kind == Token::Name; }
    std::string_view Word(size_t i) const { return text_.substr(tokens_[i].start, tokens_[i].end - tokens_[i].start); }

    // A name that means a variable or a function, and not a member of something.
    bool IsVariable(size_t i) const {
        if (!IsName(i)) return false;
        const bool isMember = i > 0 && Is(i - 1, ".") && !(i > 1 && Is(i - 2, "this"));
        const bool isKey = i > 0 && Is(i + 1, ":") && (Is(i - 1, "{") || Is(i - 1, ","));
        return !isMember && !isKey;
    }
    // The bracket that closes the one at `open`; Size() when it is missing.
    size_t Closing(size_t open) const { return closing_[open]; }
    int Depth(size_t i) const {
        if (Is(i, "(") || Is(i, "[") || Is(i, "{")) return 1;
        return Is(i, ")") || Is(i, "]") || Is(i, "}") ? -1 : 0;
    }

    void Replace(size_t i, std::string by) { edits_.push_back({tokens_[i].start, Word(i).size(), std::move(by)}); }
    void InsertBefore(size_t i, std::string text) { edits_.push_back({tokens_[i].start, 0, std::move(text)}); }
    std::string Edited() {
        std::ranges::stable_sort(edits_, {}, &Edit::position);
        std::string result;
        size_t done = 0;
        for (const auto& [position, length, by] : edits_) {
            result.append(text_.substr(done, position - done)) += by;
            done = position + length;
        }
        return result.append(text_.substr(done));
    }

    // Where something like "this.getField(...)" begins that ends before `end`; Size() for anything else.
    size_t StartOfMembers(size_t end) const {
        size_t start = end - 1;
        if (Is(start, ")") && opening_[start] < Size() && opening_[start] > 0) start = opening_[start] - 1;
        if (start + 1 != end && !Is(start, "getField")) return Size();
        while (start > 1 && IsName(start) && Is(start - 1, ".")) start -= 2;
        return IsName(start) ? start : Size();
    }
    // Whether the value of a member is read, and not set or called.
    bool IsRead(size_t member) const {
        const bool isSet = Is(member + 1, "=") && !Is(member + 2, "=");
        return member > 1 && Is(member - 1, ".") && !isSet && !Is(member + 1, "(");
    }

    // Whether fields are named by texts alone, between two tokens.
    bool HasOnlyTexts(size_t first, size_t end) const {
        for (size_t i = first; i < end; ++i) {
            const bool isText = tokens_[i].kind == Token::Text && Word(i).find('\\') == std::string_view::npos;
            const bool isList = Is(i, "new") || Is(i, "Array") || Is(i, ",") || Depth(i);
            if (!isText && !isList) return false;
        }
        return true;
    }
    // Only a text in place of a list has commas between names; a name may have commas of its own.
    void RenameFields(size_t first, size_t end, bool isList, const ScriptChanges& changes) {
        if (first >= end) return;
        if (!HasOnlyTexts(first, end)) {
            InsertBefore(first, changes.renamer + (isList ? "(AFMakeArrayFromList(" : "("));
            return InsertBefore(end, isList ? "))" : ")");
        }
        for (size_t i = first; i < end; ++i) {
            if (tokens_[i].kind != Token::Text) continue;
            const std::string_view word = Word(i);
            if (word.size() <= 2) continue;
            const std::string names(word.substr(1, word.size() - 2));
            const bool areSeveral = isList && first + 1 == end;
            Replace(i, word[0] + (areSeveral ? RenamedFields(names, changes.above) : changes.above + '.' + names) +
                           word[0]);
        }
    }

  private:
    struct Edit {
        size_t position, length;
        std::string by;
    };
    const std::string_view text_;
    const std::vector<Token> tokens_;
    std::vector<size_t> closing_, opening_;
    std::vector<Edit> edits_;
};

// Functions that take the names of fields, from `firstArgument` on.
constexpr struct {
    std::string_view name;
    int firstArgument;
} kTakeFields[] = {{"getField", 0}, {"resetForm", 0}, {"AFSimple_Calculate", 1}};

}  // namespace

std::unordered_set<std::string> DeclaredNames(std::string_view text) {
    const Script script(text);
    std::unordered_set<std::string> names;
    int depth = 0;
    bool isList = false;  // of variables
    for (size_t i = 0; i < script.Size(); depth += script.Depth(i++)) {
        if (depth) continue;
        const bool isDeclaration = script.Is(i, "var") || script.Is(i, "let") || script.Is(i, "const");
        isList = isDeclaration || (isList && !script.Is(i, ";"));
        const bool isNamed = script.Is(i, "function") || isDeclaration || (isList && script.Is(i, ","));
        if (isNamed && script.IsName(i + 1)) names.emplace(script.Word(i + 1));
        const bool isSet = script.Is(i + 1, "=") && !script.Is(i + 2, "=") && !script.Is(i + 2, ">");
        if (isSet && script.IsVariable(i)) names.emplace(script.Word(i));
    }
    return names;
}

bool UsesAny(std::string_view text, const std::unordered_set<std::string>& names) {
    if (names.empty()) return false;
    const Script script(text);
    for (size_t i = 0; i < script.Size(); ++i) {
        if (script.IsVariable(i) && names.contains(std::string(script.Word(i)))) return true;
    }
    return false;
}

std::string ChangedScript(std::string_view text, const ScriptChanges& changes) {
    if (changes.above.empty() && changes.functions.empty() && changes.allFields.empty()) return std::string(text);
    Script script(text);
    for (size_t i = 0; i < script.Size(); ++i) {
        if (!script.IsName(i)) continue;
        const auto renamed = changes.functions.find(std::string(script.Word(i)));
        if (renamed != changes.functions.end() && script.IsVariable(i)) script.Replace(i, renamed->second);
        const auto* takes =
            std::ranges::find(kTakeFields, script.Word(i), &std::remove_cvref_t<decltype(*kTakeFields)>::name);
        const bool tellsName = script.Is(i, "name") || script.Is(i, "targetName");
        if (tellsName && script.IsRead(i) && !changes.above.empty()) {
            const size_t start = script.StartOfMembers(i - 1);
            if (start == script.Size()) continue;
            script.InsertBefore(start, changes.former + "(");
            script.Replace(i, std::string(script.Word(i)) + ")");
        }
        const bool isValue = script.Is(i, "getField") && !script.Is(i + 1, "(") && !script.Is(i + 1, "=");
        if (isValue && script.IsVariable(i) && !changes.above.empty()) {  // "var f = this.getField;"
            if (script.Is(i - 1, ".")) script.Replace(i - 2, ""), script.Replace(i - 1, "");
            script.Replace(i, "(function (name) { return getField(" + changes.renamer + "(name)); })");
        }
        if (takes == std::end(kTakeFields) || !script.Is(i + 1, "(")) continue;
        const size_t end = script.Closing(i + 1);
        if (script.Is(i, "resetForm") && end == i + 2 && !changes.allFields.empty())
            script.InsertBefore(end, ListOf(changes.allFields));
        if (changes.above.empty()) continue;
        size_t first = i + 2;
        for (int argument = 0; argument < takes->firstArgument && first < end; ++first)
            argument += script.Is(first, ",");
        if (end < script.Size()) script.RenameFields(first, end, takes->firstArgument > 0, changes);
    }
    return script.Edited();
}

std::vector<std::string> TextsIn(std::string_view text) {
    const Script script(text);
    std::vector<std::string> texts;
    for (size_t i = 0; i < script.Size(); ++i) {
        std::string_view word = script.Word(i);
        if (word.size() < 2 || (word[0] != '"' && word[0] != '\'')) continue;
        for (word = word.substr(1, word.size() - 2); !word.empty();) {
            std::string_view part = base::TakeUpTo(word, ",");
            part.remove_prefix(std::min(part.find_first_not_of(' '), part.size()));
            texts.emplace_back(part);
        }
    }
    return texts;
}

std::string FieldRenamers(const ScriptChanges& changes) {
    const auto& [functions, above, renamer, former, allFields] = changes;
    return "function " + renamer + "(names) {\n" + "    if (names instanceof Array) return names.map(" + renamer +
           ");\n" + "    if (names === undefined) return names;\n" +
           "    return String(names).replace(/^(?=.)(?!(.*[.])?" + above + "[.])/, \"" + above + ".\");\n" + "}\n" +
           "function " + former + "(name) {\n" + "    return name === undefined ? name : String(name).replace(/^" +
           above + "[.]/, \"\");\n" + "}\n";
}

}  // namespace tavro
