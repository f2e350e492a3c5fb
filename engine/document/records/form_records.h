#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "engine/cos/object.h"
#include "engine/document/api/handle_list.h"
#include "engine/document/records/dict_entry.h"

namespace tavro {

constexpr int32_t kFirstKidHandle = 0x40000000;

// One field, or one widget of a field that has several, from a file or made here. The dictionary is its state; the
// entry says where it stands in the tree of fields. Entries are never removed: see IsFieldPresent.
struct FormFieldEntry {
    IPtr<IPdfDict> FieldDict;
    int32_t Handle = 0;
    bool HasWidget = false;
    bool IsKid = false;              // no field of its own: a widget of a field, or a node that only groups fields
    int32_t SourceObjectNumber = 0;  // in the object table; 0 when the dictionary is an annotation's
    uint32_t Source = 0;             // the ImportSource::id of its file; 0 for one that was made here
    int32_t WidgetAnnotHandle = -1;
    int32_t ParentHandle = 0;
    std::vector<int32_t> KidHandles;
    int32_t DeletedWith = 0;                      // the field that was deleted, and took this entry along
    std::optional<std::u16string> TypedPassword;  // in place of /V
};

// One element of the AcroForm's /Fields
struct ImportedFieldRef {
    bool IsObject = false;  // else the handle of a widget annotation
    int32_t Number = 0;
    std::pair<uint32_t, int32_t> Place{};  // its ImportSource::id and its position in that file's /Fields
};

// What the AcroForm says for all fields.
struct FormDefaults {
    std::string appearance{};  // /DA
    int64_t alignment = 0;     // /Q
    bool needAppearances = false;
    IPtr<IPdfDict> fonts{};  // of its /DR, by the names that /DA uses; null without any
};

// What filling changes of an entry.
struct FieldState {
    IPtr<IPdfDict> entries;
    std::optional<std::u16string> typedPassword;
};

// Changes of values that are taken back together. It holds the state in which the form is not at present.
struct FieldStep {
    std::unordered_map<int32_t, FieldState> fields;
    bool needAppearances = false, valuesChanged = false;
    bool isUndone = false;
};

// One stream of a form's XML description (ISO 32000-2, Annex K).
struct XfaPacket {
    std::string name, data;
};

struct FormScripts;

constexpr uint32_t kMadeHere = UINT32_MAX;  // in place of the file that a field came from

struct FormRecords {
    HandleList<FormFieldEntry, &FormFieldEntry::Handle> Fields;  // parents before their kids
    std::vector<ImportedFieldRef> ImportedFieldRefs;
    std::vector<int32_t> CalculationOrder;  // field handles
    FormDefaults defaults;  // of the document's own file; any file may ask for appearances, or bring fonts
    std::unordered_map<std::string, std::vector<uint32_t>> usersOfFonts;  // of those: the files whose forms have them
    OtherEntries acroForm;                                                // all but /Fields, /CO and the fonts of /DR
    std::vector<XfaPacket> XfaPackets;   // made here; they are written in place of a file's /XFA
    std::vector<int32_t> importedNodes;  // objects of fields without a widget of their own, parents first

    bool valuesChanged = false;  // since the form came with its XFA data, or was given them
    std::vector<FieldStep> steps;
    std::optional<FieldStep> openStep;
    std::shared_ptr<FormScripts> scripts;

    int32_t nextHandle = 1;
    int32_t nextKidHandle = kFirstKidHandle;
};

}  // namespace tavro
