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
    NewNames functions{};   // and variables
    std::string above{};    // the new field above all that the script knows; empty when there is none
    std::string renamer{};  // functions, as FieldRenamers declares them: to the new names and to the old ones
    std::string former{};
    std::vector<std::string> allFields{};  // those at the top of the script's own form
};
// Names of fields are completed where they stand as plain texts. One that is put together while the script runs goes
// through the renamer, and one that a field tells of itself back to what the script knows.
std::string ChangedScript(std::string_view script, const ScriptChanges& changes);
std::string FieldRenamers(const ScriptChanges& changes);

}  // namespace tavro
