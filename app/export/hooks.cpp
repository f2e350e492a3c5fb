/*
 * Ties the export commands to the shell: Hooks returns a table of commands with their actions,
 * some with a condition for being offered, and Init supplies the function that arranges copied
 * tables.
 */
#include "app/export/hooks.h"

#include "app/chrome/command_names.h"
#include "app/export/commands/export_commands.h"
#include "app/export/office/copied_tables.h"
#include "app/export/targets/outside_targets.h"

namespace rireriredor::exports {
namespace {

bool CanSendToEvernote() {
    return HasDocument() && !ProbeOfficeTargets().enScriptPath.empty();
}

// Fake mode stands in for the OneNote printer, but not for an open document.
bool CanSendToOneNote() {
    if (!HasDocument()) return false;
    return IsOfficeFakeMode() || !ProbeOfficeTargets().oneNotePrinter.empty();
}

void Init() {
    ArrangeTables.Offer([](const std::u16string& text, const std::vector<SelectionRect>& lines) {
        return ArrangeCopiedTables(ActiveDocument(), text, lines);
    });
}

// The number must be a value of OfficeTarget, from 0 for Word to 5 for Xps: the cast checks
// nothing.
void Export(int32_t target) {
    ExportToOffice(static_cast<OfficeTarget>(target));
}

}  // namespace

FeatureHooks Hooks() {
    return {.name = "export",
            .commands =
                {
                    {cmd::kExportOffice, [] {}},  // the button of the menu with the four below
                    {cmd::kExportWord, Export},
                    {cmd::kExportExcel, Export},
                    {cmd::kExportPowerpoint, Export},
                    {cmd::kExportXps, Export, [] { return HasDocument() && ProbeOfficeTargets().xpsPrinter; }},
                    {cmd::kShareEvernote, EvernoteCommand, CanSendToEvernote},
                    {cmd::kShareOneNote, OneNoteCommand, CanSendToOneNote},
                },
            .init = Init};
}

}  // namespace rireriredor::exports
