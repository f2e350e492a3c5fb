#pragma once

#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>

// The JavaScript of forms, as far as it has to change when a form comes into another one. Texts are UTF-8.
namespace tavro {

using NewNames = std::unordered_map<std::string, std::string>;  // by the old ones

// What a document-level script declares for all others: functions and variables.
std::unordered_set<std::string> DeclaredNames(std::string_view script);
bool UsesAny(std::string_view script, const std::unordered_set<std::string>& names);

struct ScriptChanges {
    NewNames fields;      // the first parts of full names
    NewNames functions;   // and variables
    std::string renamer;  // a function, as FieldRenamer declares it
};
// Names of fields are replaced where they stand as plain texts. One that is put together while the script runs goes
// through the renamer.
std::string ChangedScript(std::string_view script, const ScriptChanges& changes);
// The declaration of a function that gives the new name of a field, or those of several.
std::string FieldRenamer(const std::string& name, const NewNames& fields);

}  // namespace tavro
