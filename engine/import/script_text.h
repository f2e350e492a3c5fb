#pragma once

#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

// The JavaScript of forms, as far as it has to change when a form comes into another one. Texts are UTF-8.
namespace tavro {

using NewNames = std::unordered_map<std::string, std::string>;  // by the old ones

// What a document-level script declares for all others: functions and variables.
std::unordered_set<std::string> DeclaredNames(std::string_view script);
// The plain texts in a script, such as names of fields; those that have commas between them one by one.
std::vector<std::string> TextsIn(std::string_view script);
bool UsesAny(std::string_view script, const std::unordered_set<std::string>& names);

struct ScriptChanges {
    NewNames fields{};      // the first parts of full names
    NewNames functions{};   // and variables
    std::string renamer{};  // functions, as FieldRenamer declares them: to the new names and to the old ones
    std::string former{};
    std::vector<std::string> allFields{};  // by their new names: those of the script's own form
};
// Names of fields are replaced where they stand as plain texts. One that is put together while the script runs goes
// through the renamer, and one that a field tells of itself back to what the script knows.
std::string ChangedScript(std::string_view script, const ScriptChanges& changes);
// The declaration of a function that gives the other name of a field, or those of several.
std::string FieldRenamer(const std::string& name, const NewNames& fields);

}  // namespace tavro
